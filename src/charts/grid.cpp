#include "charts/grid.h"

#include "core/base/property.h"

GType ovg_grid_get_type()
{
    static const GType type =
        object_class_derive<OvgGrid, OvgGridClass>("OvgGrid", ovg_styled_object_get_type(), nullptr);
    return type;
}

GType ovg_grid_line_get_type()
{
    static const GType type = object_class_register<OvgGridLine, OvgGridLineFields, OvgGridLineClass>(
        "OvgGridLine", ovg_styled_object_get_type(), [](OvgGridLineClass *klass) {
            object_class_properties<OvgGridLine>(
                klass, {Property<OvgGridLine>::field<&OvgGridLineFields::is_minor>(property_boolean("is_minor"))},
                [](OvgGridLine *line) { ovg_object_emit_changed(line, false); });
        });
    return type;
}

bool ovg_grid_line_is_minor(const OvgGridLine *line)
{
    g_return_val_if_fail(IS_OVG_GRID_LINE(line), false);
    return line->is_minor;
}
