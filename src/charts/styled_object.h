// Chart objects with a style, and those with an outline around their contents.
//
// The style belongs to the object. Whoever wants another sets one: the object copies it, fills in what is automatic from
// its graph's theme, and tells its views.

#pragma once

#include "charts/object.h"
#include "charts/style.h"

struct OvgStyledObjectFields {
    Ref<OvgStyle> style{ovg_style_new()}; // property "style", persistent
};
struct OvgStyledObject : OvgObject, OvgStyledObjectFields {};
struct OvgStyledObjectClass : OvgObjectClass {
    // Says which parts of a style the class uses, and has the theme fill it in.
    void (*init_style)(OvgStyledObject *obj, OvgStyle *style);
    void (*style_changed)(OvgStyledObject *obj, OvgStyle *style); // of the signal "style-changed"
};

struct OvgOutlinedObjectFields {
    double padding_pts = 7.086614173228346; // 2.5 mm between outline and contents; property "padding_pts", persistent
};
struct OvgOutlinedObject : OvgStyledObject, OvgOutlinedObjectFields {};
struct OvgOutlinedObjectClass : OvgStyledObjectClass {};

G_BEGIN_DECLS

GType ovg_styled_object_get_type(); // both are abstract
GType ovg_outlined_object_get_type();
inline bool IS_OVG_STYLED_OBJECT(const void *object)
{
    return object_is_a(object, ovg_styled_object_get_type());
}
inline bool IS_OVG_OUTLINED_OBJECT(const void *object)
{
    return object_is_a(object, ovg_outlined_object_get_type());
}

OvgStyle *ovg_styled_object_get_style(const OvgStyledObject *obj); // borrowed
// Copies the style; answers whether the object may need another size.
bool ovg_styled_object_set_style(OvgStyledObject *obj, const OvgStyle *style);
void ovg_styled_object_apply_theme(OvgStyledObject *obj, OvgStyle *style);
OvgStyle *ovg_styled_object_get_auto_style(const OvgStyledObject *obj); // new: how it looks when all is automatic
void ovg_styled_object_style_changed(OvgStyledObject *obj);
double ovg_outlined_object_get_pad(const OvgOutlinedObject *obj); // points

G_END_DECLS
