#include "charts/axis_view.h"

#include "charts/renderer.h"

OvgViewPadding ovg_axis_view_padding_request(OvgView *, const OvgViewAllocation *)
{
    return {};
}

GType ovg_axis_view_get_type()
{
    static const GType type =
        object_class_derive<OvgAxisView, OvgAxisViewClass>("OvgAxisView", ovg_view_get_type(), [](OvgAxisViewClass *klass) {
            klass->size_request = [](OvgView *view, OvgViewRequisition *req) { ovg_view_size_child_request(view, req); };
        });
    return type;
}
