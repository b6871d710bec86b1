#include "charts/error_bar.h"

GType ovg_error_bar_get_type()
{
    static const GType type =
        object_class_register<OvgErrorBar, OvgErrorBarFields, OvgErrorBarClass>("OvgErrorBar", G_TYPE_OBJECT, nullptr);
    return type;
}
