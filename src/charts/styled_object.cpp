/*
 * A style that is set goes through a fixed course: it is copied, the class's init_style fills in
 * the copy, "style-changed" goes out, and only then does the copy replace the old style. Themes
 * play a part only while the object has a graph. Joining one overwrites the whole style, and
 * fill-ins after that go through init_style. The second abstract class adds a padding whose
 * changes are announced as changes of size.
 */
#include "charts/styled_object.h"

#include "base/property.h"
#include "charts/persist.h"
#include "charts/style_editor.h"
#include "charts/theme.h"

// Zero until the class is set up, which GObject does before the first object exists.
static guint style_changed_signal;

static OvgStyledObjectClass *class_of(const OvgStyledObject *obj)
{
    return object_class<OvgStyledObjectClass>(obj);
}

OvgStyle *ovg_styled_object_get_style(const OvgStyledObject *obj)
{
    g_return_val_if_fail(IS_OVG_STYLED_OBJECT(obj), nullptr);
    return obj->style.get();
}

bool ovg_styled_object_set_style(OvgStyledObject *obj, const OvgStyle *style)
{
    g_return_val_if_fail(IS_OVG_STYLED_OBJECT(obj), false);
    g_return_val_if_fail(IS_OVG_STYLE(style), false);
    if (obj->style.get() == style)
        return false;
    // init_style writes into the style it gets, so it works on a copy and the caller's stays as it
    // was. It runs before the comparison below, so that a size coming from the theme counts too.
    const Ref copy(ovg_style_dup(style));
    ovg_styled_object_apply_theme(obj, copy.get());
    g_signal_emit(obj, style_changed_signal, 0, obj->style.get()); // still the old one
    // Must come before the swap: afterwards both sides would be the same style.
    const bool size = ovg_style_is_different_size(obj->style.get(), copy.get());
    obj->style = copy;
    return size;
}

void ovg_styled_object_apply_theme(OvgStyledObject *obj, OvgStyle *style)
{
    g_return_if_fail(IS_OVG_STYLED_OBJECT(obj));
    // Without a graph the style stays as it is; parent_changed catches up once there is one.
    if (ovg_object_get_graph(obj))
        class_of(obj)->init_style(obj, style);
}

OvgStyle *ovg_styled_object_get_auto_style(const OvgStyledObject *obj)
{
    g_return_val_if_fail(IS_OVG_STYLED_OBJECT(obj), nullptr);
    // The automatic flags are forced on a copy and never reach the object's own style. Without a
    // graph the copy comes back flagged but not filled in.
    OvgStyle *style = ovg_style_dup(obj->style.get());
    ovg_style_force_auto(style);
    ovg_styled_object_apply_theme(const_cast<OvgStyledObject *>(obj), style);
    return style;
}

// Announces the current style without the copy, the fill-in and the size check of
// ovg_styled_object_set_style.
void ovg_styled_object_style_changed(OvgStyledObject *obj)
{
    g_return_if_fail(IS_OVG_STYLED_OBJECT(obj));
    g_signal_emit(obj, style_changed_signal, 0, obj->style.get());
}

static void parent_changed(OvgObject *object, bool was_set)
{
    auto *obj = static_cast<OvgStyledObject *>(object);
    if (was_set && ovg_object_get_graph(obj)) {
        // Replaces everything, not only what is automatic. init_style follows, so that the parts
        // the class uses are set on the final style.
        ovg_theme_fillin_style(ovg_object_get_theme(obj), obj->style.get(), obj, 0, true);
        ovg_styled_object_apply_theme(obj, obj->style.get());
    }
    object_parent_class<OvgStyledObject, OvgObjectClass>()->parent_changed(object, was_set);
}

static void fill_styled_object(OvgStyledObjectClass *klass)
{
    klass->parent_changed = parent_changed;
    klass->editor = [](OvgObject *obj, OvgDataAllocator *, QdlCmdContext *cc) {
        return ovg_styled_object_editor(static_cast<OvgStyledObject *>(obj), cc, nullptr);
    };
    // For classes that don't bring their own. Index 0 also lets the theme's palette hook run.
    klass->init_style = [](OvgStyledObject *obj, OvgStyle *style) {
        style->active_parts = OVG_STYLE_OUTLINE | OVG_STYLE_FILL;
        ovg_theme_fillin_style(ovg_object_get_theme(obj), style, obj, 0, false);
    };
    style_changed_signal = g_signal_new("style-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST,
                                        offsetof(OvgStyledObjectClass, style_changed), nullptr, nullptr, nullptr,
                                        G_TYPE_NONE, 1, ovg_style_get_type());
    object_class_properties<OvgStyledObject>(
        klass, {{persistent(property_object("style", ovg_style_get_type())),
                 [](OvgStyledObject *obj, const GValue *value) {
                     auto *style = static_cast<OvgStyle *>(g_value_get_object(value));
                     // Setting the property also emits the object's general change, with the size
                     // answer; a direct call of ovg_styled_object_set_style sends only
                     // "style-changed".
                     ovg_object_emit_changed(obj, ovg_styled_object_set_style(obj, style));
                 },
                 [](OvgStyledObject *obj, GValue *value) { g_value_set_object(value, obj->style.get()); }}});
}

GType ovg_styled_object_get_type()
{
    static const GType type = object_class_register<OvgStyledObject, OvgStyledObjectFields, OvgStyledObjectClass>(
        "OvgStyledObject", ovg_object_get_type(), fill_styled_object, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

double ovg_outlined_object_get_pad(const OvgOutlinedObject *obj)
{
    g_return_val_if_fail(IS_OVG_OUTLINED_OBJECT(obj), 0);
    return obj->padding_pts;
}

GType ovg_outlined_object_get_type()
{
    // Setting the padding reports a change of size each time, since it lies between outline and
    // contents.
    static const GType type = object_class_register<OvgOutlinedObject, OvgOutlinedObjectFields, OvgOutlinedObjectClass>(
        "OvgOutlinedObject", ovg_styled_object_get_type(),
        [](OvgOutlinedObjectClass *klass) {
            // The default isn't what a new object has, so a file always says it.
            object_class_properties<OvgOutlinedObject>(
                klass,
                {Property<OvgOutlinedObject>::field<&OvgOutlinedObjectFields::padding_pts>(
                    persistent(property_double("padding_pts", 0), OVG_PARAM_SAVE_ALWAYS))},
                [](OvgOutlinedObject *obj) { ovg_object_emit_changed(obj, true); });
        },
        nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}
