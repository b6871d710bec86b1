#include "charts/style.h"

#include "charts/persist.h"

#include <utility>

GType ovg_style_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<OvgStyle, OvgStyleFields, OvgStyleClass>("OvgStyle", G_TYPE_OBJECT, nullptr);
        object_class_implement<OvgPersistIface>(made, ovg_persist_get_type(), [](OvgPersistIface *iface) {
            iface->dom_load = [](OvgPersist *, xmlNode *) { return true; };
            iface->dom_save = [](const OvgPersist *, xmlNode *) {};
            iface->sax_save = [](const OvgPersist *, GsfXMLOut *) {};
        });
        return made;
    }();
    return type;
}

OvgStyle *ovg_style_new()
{
    return static_cast<OvgStyle *>(g_object_new(ovg_style_get_type(), nullptr));
}

OvgStyle *ovg_style_dup(const OvgStyle *src)
{
    g_return_val_if_fail(IS_OVG_STYLE(src), nullptr);
    OvgStyle *style = ovg_style_new();
    ovg_style_assign(style, src);
    return style;
}

void ovg_style_assign(OvgStyle *dst, const OvgStyle *src)
{
    g_return_if_fail(IS_OVG_STYLE(dst));
    g_return_if_fail(IS_OVG_STYLE(src));
    if (dst == src)
        return;
    static_cast<OvgStyleFields &>(*dst) = *src;
    dst->marker.marker_object = Ref(ov_marker_dup(src->marker.marker_object.get()));
}

void ovg_style_force_auto(OvgStyle *style)
{
    g_return_if_fail(IS_OVG_STYLE(style));
    style->marker = {};
    style->font.auto_scale = true;
    style->fill.auto_back = style->fill.auto_fore = true;
    style->line.auto_color = style->outline.auto_color = true;
}

bool ovg_style_is_different_size(const OvgStyle *a, const OvgStyle *b)
{
    return !a || !b || a->outline.dash != b->outline.dash || a->outline.width != b->outline.width ||
           a->line.width != b->line.width || a->fill.type != b->fill.type ||
           !ov_font_eq(a->font.font.get(), b->font.font.get());
}

static bool is_visible(const OvgStyleLine &line)
{
    return line.width >= 0 && ov_color_alpha(line.color) != 0 && line.dash != OV_LINE_NONE;
}

bool ovg_style_is_outline_visible(const OvgStyle *style)
{
    g_return_val_if_fail(IS_OVG_STYLE(style), false);
    return is_visible(style->outline);
}

bool ovg_style_is_line_visible(const OvgStyle *style)
{
    g_return_val_if_fail(IS_OVG_STYLE(style), false);
    return is_visible(style->line);
}
