// Labels: titles of graphs, charts, legends and axes. The text is data, in dimension 0.

#pragma once

#include "charts/dataset.h"
#include "charts/styled_object.h"

struct OvgLabelFields {
    OvgDatasetElement text;
    bool allow_markup = false; // property "allow-markup", persistent; texts are drawn plainly
};
struct OvgLabel : OvgOutlinedObject, OvgLabelFields {};
struct OvgLabelClass : OvgOutlinedObjectClass {};

G_BEGIN_DECLS

GType ovg_label_get_type();
inline bool IS_OVG_LABEL(const void *object)
{
    return object_is_a(object, ovg_label_get_type());
}

G_END_DECLS
