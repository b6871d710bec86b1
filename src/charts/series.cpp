/*
 * Holds a chart's series: its data by dimension, its legend flag, its colour index and the points
 * that look different. Data arrives through the dataset interface, where dim_set rechecks validity
 * and passes shared dimensions on to the plot's series, while dim_changed marks the series as
 * stale and asks for an update. Points come and go through the role table, which keeps `overrides`
 * sorted by index, and the binary search in the lookups relies on that order. A drawn point is
 * first turned into its place in the data vector, as overrides are kept by place. The series needs
 * its plot before it can take dimensions.
 */
#include "charts/series.h"

#include "base/property.h"
#include "charts/persist.h"
#include "charts/series_editor.h"
#include "charts/theme.h"

#include <glib/gi18n-lib.h>

// Drops const as well, because the dataset callbacks receive a const set and yet hand out a slot
// that can be written.
static OvgSeries *series_of(const void *object)
{
    return static_cast<OvgSeries *>(const_cast<void *>(object));
}

OvgPlot *ovg_series_get_plot(const OvgSeries *series)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), nullptr);
    return series->plot;
}

bool ovg_series_is_valid(const OvgSeries *series)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), false);
    return series->is_valid;
}

bool ovg_series_has_legend(const OvgSeries *series)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), false);
    return series->has_legend;
}

unsigned ovg_series_num_elements(const OvgSeries *series)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), 0);
    return series->num_elements;
}

// Gives the list itself, so there is no null to return for a wrong type, and the caller must pass
// a real series. Adding, removing or renumbering a point changes the list under whoever is walking
// it.
const std::vector<OvgSeriesElement *> &ovg_series_get_overrides(const OvgSeries *series)
{
    return series->overrides;
}

// `index` is a place in the data, not the number of a drawn point. The search needs the list in
// order: with overrides at 2 and 5, asking for 4 stops at the 5, and as that isn't 4 the answer is
// null.
OvgSeriesElement *ovg_series_get_element(const OvgSeries *series, int index)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), nullptr);
    const auto found =
        std::lower_bound(series->overrides.begin(), series->overrides.end(), index,
                         [](const OvgSeriesElement *element, int index) { return element->index < index; });
    return found != series->overrides.end() && (*found)->index == index ? *found : nullptr;
}

// A point keeps its look when others are left out: it is known by the place of its number.
static OvDataVector *numbers_of(const OvgSeries *series)
{
    // Takes the first required dimension that holds a vector and passes over required ones that
    // are empty or hold something else. Slots are one ahead of dimensions because slot 0 is the
    // name. Without a plot the loop doesn't start and the result is null.
    for (unsigned dim = 0; series->plot && dim < series->plot->desc.num_dim; ++dim)
        if (OvData *data = series->values[dim + 1].data.get();
            series->plot->desc.dim[dim].priority == OVG_DIM_REQUIRED && IS_OV_DATA_VECTOR(data))
            return static_cast<OvDataVector *>(data);
    return nullptr;
}

// Translates the drawn point into its place before looking it up. If two numbers before it are
// left out, drawn point 2 sits at place 4, and the override wanted is the one with index 4.
// Without a vector, number and place are taken to be the same.
OvgSeriesElement *ovg_series_get_override(const OvgSeries *series, unsigned point)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), nullptr);
    // Spares the search for the numbers and the place when no point differs, as this is asked
    // point by point.
    if (series->overrides.empty())
        return nullptr;
    OvDataVector *numbers = numbers_of(series);
    return ovg_series_get_element(series, numbers ? ov_data_vector_get_place(numbers, int(point)) : int(point));
}

// ---- Data

OvDataScalar *ovg_series_get_name(const OvgSeries *series)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), nullptr);
    return static_cast<OvDataScalar *>(ovg_dataset_get_dim(OVG_DATASET_CONST(series), -1));
}

void ovg_series_set_name(OvgSeries *series, OvDataScalar *name)
{
    ovg_dataset_set_dim(OVG_DATASET(series), -1, name);
}

void ovg_series_set_dim(OvgSeries *series, int dim_i, OvData *value)
{
    ovg_dataset_set_dim(OVG_DATASET(series), dim_i, value);
}

// Valid means that the required dimensions of the plot have data; what that data contains isn't
// looked at. It needs the plot, whose description says which dimensions are required.
void ovg_series_check_validity(OvgSeries *series)
{
    g_return_if_fail(IS_OVG_SERIES(series));
    g_return_if_fail(IS_OVG_PLOT(series->plot));
    const OvgPlotDesc &desc = series->plot->desc;
    series->is_valid = true;
    for (unsigned dim = 0; dim < desc.num_dim; ++dim)
        if (desc.dim[dim].priority == OVG_DIM_REQUIRED && !series->values[dim + 1].data)
            series->is_valid = false;
}

// Carries the name from its data slot to the object. An empty slot, or data that isn't a scalar,
// passes null as the name.
static void take_name(OvgSeries *series)
{
    OvData *name = series->values[0].data.get();
    ovg_object_set_name(series,
                        IS_OV_DATA_SCALAR(name) ? ov_data_scalar_get_str(static_cast<OvDataScalar *>(name)) : nullptr);
}

// Expects the new data to be in its slot already, since it reads it from there.
static void dim_set(OvgDataset *set, int dim_i, OvData *)
{
    OvgSeries *series = series_of(set);
    g_return_if_fail(IS_OVG_PLOT(series->plot));
    // The name is settled first: it has no entry in the plot's description, so -1 must not reach
    // `desc.dim` below.
    if (dim_i < 0) {
        take_name(series);
        return;
    }
    ovg_series_check_validity(series);
    if (!series->plot->desc.dim[dim_i].is_shared)
        return;
    // An own reference keeps the data alive while the loop rewrites slots that may be holding it.
    const Ref<OvData> data = series->values[dim_i + 1].data;
    // A shared dimension may also be a required one, so the validity of the series that receive it
    // is worked out again.
    for (OvgSeries *other : series->plot->series) {
        ovg_dataset_set_dim_internal(OVG_DATASET(other), dim_i, data.get(), ovg_object_get_graph(series));
        ovg_series_check_validity(other);
    }
}

static void dim_changed(OvgDataset *set, int dim_i)
{
    OvgSeries *series = series_of(set);
    if (dim_i < 0) {
        take_name(series);
        return;
    }
    // Only the first change since the last update is announced, as the update set in fill_series
    // clears the flag again. Three edits before one update give one signal, though the update
    // itself is requested each time.
    if (!std::exchange(series->needs_recalc, true))
        ovg_object_emit_changed(series, false);
    if (object_class<OvgSeriesClass>(series)->dim_changed)
        object_class<OvgSeriesClass>(series)->dim_changed(series, dim_i);
    if (dim_i == 0 && series->plot && series->plot->vary_style_by_element) // its points' names
        ovg_object_emit_names_changed(series);
    ovg_object_request_update(series);
}

static void fill_dataset(OvgDatasetIface *iface)
{
    iface->get_elem = [](const OvgDataset *set, int dim_i) -> OvgDatasetElement * {
        OvgSeries *series = series_of(set);
        g_return_val_if_fail(dim_i >= -1, nullptr);
        // Slot 0 is the name, so -1 leads to slot 0 and dimension 2 to slot 3. A series without a
        // plot has no slots, and then even the name fails this check.
        g_return_val_if_fail(dim_i + 1 < int(series->values.size()), nullptr);
        return &series->values[dim_i + 1];
    };
    // With a plot of two dimensions there are three slots and the range is -1 to 1. Without a plot
    // it is -1 to -2, so a loop from first to last has nothing to do.
    iface->dims = [](const OvgDataset *set, int *first, int *last) {
        *first = -1;
        *last = int(series_of(set)->values.size()) - 2; // below the first while it has no plot
    };
    iface->set_dim = dim_set;
    iface->dim_changed = dim_changed;
}

// ---- Looks

void ovg_series_set_index(OvgSeries *series, int index, bool is_manual)
{
    g_return_if_fail(IS_OVG_SERIES(series));
    // A negative index only gives up the manual choice and, if there was one, asks the plot for a
    // cardinality update. The old index stays in place here.
    if (index < 0) {
        if (std::exchange(series->index_is_manual, false) && series->plot)
            ovg_plot_request_cardinality_update(series->plot);
        return;
    }
    // An index set by hand outlasts automatic ones: after a manual 4, a call with 1 and
    // `is_manual` false changes nothing.
    if (is_manual)
        series->index_is_manual = true;
    else if (series->index_is_manual)
        return;
    series->index = index;
    // The colours are picked by the index, so the theme is applied only after the new one is
    // stored.
    ovg_styled_object_apply_theme(series, series->style.get());
    ovg_styled_object_style_changed(series);
}

// Points have colours of their own where the plot says so, otherwise those of their series.
static void colour_point(OvgStyle *style, const OvgSeries *series, unsigned point)
{
    // With varying colours the points count on from the plot's own number: for an `index_num` of
    // 2, point 3 gets colour 5. Otherwise all points share the index of the series.
    const bool varies = series->plot && series->plot->vary_style_by_element;
    ovg_theme_fillin_style(ovg_object_get_theme(series), style, series,
                           varies ? int(series->plot->index_num + point) : series->index, false);
}

OvgStyle *ovg_series_point_style(const OvgSeries *series, unsigned point)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), nullptr);
    const OvgSeriesElement *element = ovg_series_get_override(series, point);
    // Works on a copy, so the colouring below doesn't reach the style of the series or of the
    // override.
    OvgStyle *style = ovg_style_dup(element ? element->style.get() : series->style.get());
    colour_point(style, series, point);
    return style;
}

// ---- Points that differ

int ovg_series_get_valid_element_index(const OvgSeries *series, int old_index, int desired_index)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), -1);
    OvDataVector *numbers = numbers_of(series);
    // `end` is the place of the last drawn point, which lies beyond `last` when earlier numbers
    // are left out.
    const int last = int(series->num_elements) - 1, end = numbers ? ov_data_vector_get_place(numbers, last) : last;
    const auto exists = [end](int index) { return 0 <= index && index <= end; };
    const auto is_left_out = [&](int index) { return numbers && ov_data_vector_find_place(numbers, index) < 0; };
    // The search keeps to the direction of the request, so stepping down onto a taken place goes
    // on downwards.
    const int step = desired_index > old_index ? 1 : -1;
    // With points 0 to 4 and overrides at 0 and 1, a new point, asked for with old -1 and desired
    // 0, lands on 2. When the search leaves the range, the old index is returned, which for a new
    // point is -1 and means that none is free.
    while (exists(desired_index) && (is_left_out(desired_index) || ovg_series_get_element(series, desired_index)))
        desired_index += step;
    return exists(desired_index) ? desired_index : old_index;
}

// Puts the element where its index belongs, which keeps the list fit for the binary search. Its
// index must be final by then.
static void insert_override(OvgSeries *series, OvgSeriesElement *element)
{
    auto &overrides = series->overrides;
    overrides.insert(std::upper_bound(overrides.begin(), overrides.end(), element->index,
                                      [](int index, const OvgSeriesElement *other) { return index < other->index; }),
                     element);
}

static const OvgObjectRole roles[] = {
    {.id = N_("Point"),
     .child_type = "OvgSeriesElement",
     .priority = 0,
     .allowed_positions = OVG_POS_SPECIAL,
     .initial_position = OVG_POS_SPECIAL,
     .naming_rule = OVG_NAMING_BY_ROLE,
     .may_add =
         [](const OvgObject *parent) {
             // No point can be added where the class names no element type, or where no place is
             // free.
             return object_class<OvgSeriesClass>(parent)->element_type != 0 &&
                    ovg_series_get_valid_element_index(series_of(parent), -1, 0) >= 0;
         },
     .allocate =
         [](OvgObject *parent) {
             const GType type = object_class<OvgSeriesClass>(parent)->element_type;
             auto *element =
                 static_cast<OvgSeriesElement *>(g_object_new(type ? type : ovg_series_element_get_type(), nullptr));
             // The -1 for "none free" becomes 0, so a new point doesn't start with a negative
             // index.
             element->index = std::max(ovg_series_get_valid_element_index(series_of(parent), -1, 0), 0);
             return static_cast<OvgObject *>(element);
         },
     .post_add =
         [](OvgObject *parent, OvgObject *child) {
             auto *element = static_cast<OvgSeriesElement *>(child);
             // The point starts with a copy of the series' style, so later changes to it leave the
             // series alone.
             element->style = Ref(ovg_style_dup(series_of(parent)->style.get()));
             insert_override(series_of(parent), element);
         },
     .pre_remove =
         [](OvgObject *parent, OvgObject *child) {
             std::erase(series_of(parent)->overrides, static_cast<OvgSeriesElement *>(child));
         }},
};

static void set_point_index(OvgSeriesElement *element, const GValue *value)
{
    element->index = g_value_get_int(value);
    ovg_styled_object_apply_theme(element, element->style.get());
    ovg_styled_object_style_changed(element);
    if (IS_OVG_SERIES(element->parent)) {
        // The element's new index may break the order, so it is taken out by its pointer, which
        // needs no order, and put in again at its new place.
        std::erase(series_of(element->parent)->overrides, element);
        insert_override(series_of(element->parent), element);
    }
    ovg_object_emit_changed(element, false);
}

// ---- The classes

static void set_has_legend(OvgSeries *series, const GValue *value)
{
    const bool has_legend = g_value_get_boolean(value);
    // The legend's entries depend on this flag, so the plot is asked to count again, but only when
    // the value really changes.
    if (std::exchange(series->has_legend, has_legend) != has_legend && series->plot)
        ovg_plot_request_cardinality_update(series->plot);
    ovg_object_emit_changed(series, false);
}

static void fill_series(OvgSeriesClass *klass)
{
    klass->notify_via_parent = true;
    // Clears what dim_changed has set; without this, later changes of the data would no longer be
    // announced.
    klass->update = [](OvgObject *obj) { series_of(obj)->needs_recalc = false; };
    klass->editor = series_editor;
    klass->init_style = [](OvgStyledObject *obj, OvgStyle *style) {
        const OvgSeries *series = series_of(obj);
        // The plot decides which parts of the style are in use, and these are also the parts that
        // a style writes to a file.
        if (series->plot)
            style->active_parts = series->plot->desc.style_fields;
        ovg_theme_fillin_style(ovg_object_get_theme(series), style, series, series->index, false);
    };
    ovg_object_register_roles(klass, roles, std::size(roles));
    object_class_properties<OvgSeries>(
        klass, {{persistent(property_boolean("has-legend", true)), set_has_legend,
                 [](OvgSeries *series, GValue *value) { g_value_set_boolean(value, series->has_legend); }}});
}

GType ovg_series_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<OvgSeries, OvgSeriesFields, OvgSeriesClass>(
            "OvgSeries", ovg_styled_object_get_type(), fill_series,
            [](OvgSeries *series) { ovg_dataset_finalize(OVG_DATASET(series)); });
        // The interface is added before the type is first handed out, so no series can be made
        // without it.
        object_class_implement<OvgDatasetIface>(made, ovg_dataset_get_type(), fill_dataset);
        return made;
    }();
    return type;
}

static void fill_element(OvgSeriesElementClass *klass)
{
    klass->notify_via_parent = true;
    klass->editor = series_element_editor;
    // A new point looks like its series, which it has been given already.
    klass->parent_changed = [](OvgObject *obj, bool was_set) {
        if (was_set)
            ovg_styled_object_apply_theme(static_cast<OvgStyledObject *>(obj),
                                          static_cast<OvgStyledObject *>(obj)->style.get());
        // Calls the handler of OvgObject itself, so one installed by a class in between is not run
        // from here.
        static_cast<OvgObjectClass *>(g_type_class_peek(ovg_object_get_type()))->parent_changed(obj, was_set);
    };
    klass->init_style = [](OvgStyledObject *obj, OvgStyle *style) {
        // The colours come from the series, so a point without one can't be given a style here.
        g_return_if_fail(IS_OVG_SERIES(obj->parent));
        const OvgSeries *series = series_of(obj->parent);
        style->active_parts = series->style->active_parts;
        colour_point(style, series, unsigned(static_cast<OvgSeriesElement *>(obj)->index));
    };
    object_class_properties<OvgSeriesElement>(
        klass, {{persistent(property_int("index", 0), OVG_PARAM_SAVE_ALWAYS), set_point_index,
                 [](OvgSeriesElement *element, GValue *value) { g_value_set_int(value, element->index); }}});
}

GType ovg_series_element_get_type()
{
    static const GType type = object_class_register<OvgSeriesElement, OvgSeriesElementFields, OvgSeriesElementClass>(
        "OvgSeriesElement", ovg_styled_object_get_type(), fill_element);
    return type;
}
