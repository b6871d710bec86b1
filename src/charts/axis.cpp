/*
 * Works out the range and ticks of an axis from the plots that use it and from what a person has
 * fixed. Changes to plots or scale request an update, which gathers the data's ranges, lets the
 * scale choose bounds and steps, and then makes the ticks; each step reads what the one before
 * left in the axis. Fixed entries are kept apart from automatic ones, and ovg_axis_get_entry
 * decides between them, so removing a fixed value uncovers the automatic one. Plots are not owned,
 * so a plot has to be taken off the axis before it goes. The rest offers titles, grid lines,
 * properties and the five bounds as data.
 */
#include "charts/axis.h"

#include "base/property.h"
#include "charts/axis_scale.h"
#include "charts/axis_view.h"
#include "charts/grid.h"
#include "charts/persist.h"
#include "charts/plot.h"
#include "charts/theme.h"
#include "office/maths.h"

#include <glib/gi18n-lib.h>

#include <cmath>

// Takes const and other pointers alike and checks nothing. Going through void is right only while
// the object's base stands at the very start of OvgAxis.
static OvgAxis *axis_of(const void *object)
{
    return static_cast<OvgAxis *>(const_cast<void *>(object));
}

// ---- What it tells

OvgAxisType ovg_axis_get_atype(const OvgAxis *axis)
{
    g_return_val_if_fail(IS_OVG_AXIS(axis), OVG_AXIS_UNKNOWN);
    return axis->type;
}

OvgAxisPosition ovg_axis_get_pos(const OvgAxis *axis)
{
    g_return_val_if_fail(IS_OVG_AXIS(axis), OVG_AXIS_AT_LOW);
    return axis->pos;
}

bool ovg_axis_is_discrete(const OvgAxis *axis)
{
    g_return_val_if_fail(IS_OVG_AXIS(axis), false);
    return axis->discrete;
}

double ovg_axis_get_entry(const OvgAxis *axis, unsigned i, bool *is_user_set)
{
    // Written before the checks, so that the caller has a defined answer even when one of them
    // fails.
    if (is_user_set)
        *is_user_set = false;
    g_return_val_if_fail(IS_OVG_AXIS(axis), ov_nan);
    g_return_val_if_fail(i < AXIS_ELEM_MAX_ENTRY, ov_nan);
    // Categories can't begin or end elsewhere: a bound that was fixed for numbers waits until there are some again.
    const bool is_bound = i == AXIS_ELEM_MIN || i == AXIS_ELEM_MAX;
    OvData *data = axis->source[i].data.get();
    // On an axis of categories a fixed minimum of 5 is passed over here but kept in source; a
    // fixed step still counts.
    if (IS_OV_DATA_SCALAR(data) && !(axis->discrete && is_bound)) {
        const double value = ov_data_scalar_get_value(static_cast<OvDataScalar *>(data));
        // Data that yields no finite number, such as an error, counts as not set, and the
        // automatic value is used.
        if (std::isfinite(value)) {
            if (is_user_set)
                *is_user_set = true;
            return value;
        }
    }
    return axis->auto_values[i];
}

bool ovg_axis_get_bounds(const OvgAxis *axis, double *minima, double *maxima)
{
    g_return_val_if_fail(IS_OVG_AXIS(axis), false);
    g_return_val_if_fail(minima != nullptr, false);
    g_return_val_if_fail(maxima != nullptr, false);
    *minima = ovg_axis_get_entry(axis, AXIS_ELEM_MIN, nullptr);
    *maxima = ovg_axis_get_entry(axis, AXIS_ELEM_MAX, nullptr);
    // Both bounds are written even when the answer is false. Equal bounds, as from 3 to 3, are no
    // range, and neither is a pair with a NaN.
    return std::isfinite(*minima) && std::isfinite(*maxima) && *minima < *maxima;
}

const std::vector<OvgAxisTick> &ovg_axis_get_ticks(const OvgAxis *axis)
{
    // A reference into the axis. An update, a new format or switching the labels replaces the
    // ticks, so it must not be kept across those.
    return axis->ticks;
}

OvDataVector *ovg_axis_get_labels(const OvgAxis *axis, OvgPlot **plot)
{
    if (plot)
        *plot = nullptr;
    g_return_val_if_fail(IS_OVG_AXIS(axis), nullptr);
    // One plot may have named categories while another brought numbers. The names are then still
    // stored, but they don't apply and are withheld.
    if (!axis->discrete)
        return nullptr;
    if (plot)
        *plot = axis->labels_plot;
    return axis->labels.get();
}

// ---- Plots that use it

const std::vector<OvgPlot *> &ovg_axis_contributors(const OvgAxis *axis)
{
    return axis->contributors;
}

static bool contributes(const OvgAxis *axis, const OvgPlot *plot)
{
    return std::find(axis->contributors.begin(), axis->contributors.end(), plot) != axis->contributors.end();
}

void ovg_axis_add_contributor(OvgAxis *axis, OvgPlot *plot)
{
    g_return_if_fail(IS_OVG_AXIS(axis));
    // A plot stands in the list once; adding it again is a caller's error and changes nothing.
    g_return_if_fail(!contributes(axis, plot));
    // The order matters to gather_ranges: the first in the list settles how unnamed categories
    // lie, and wins when two plots reach equally far.
    axis->contributors.insert(axis->contributors.begin(), plot);
    ovg_object_request_update(axis);
}

void ovg_axis_del_contributor(OvgAxis *axis, OvgPlot *plot)
{
    g_return_if_fail(IS_OVG_AXIS(axis));
    g_return_if_fail(contributes(axis, plot));
    std::erase(axis->contributors, plot);
    // These pointers are dropped at once, without waiting for the update, since the plot may be
    // gone by then. The names go with the plot that gave them.
    if (axis->min_source_plot == plot)
        axis->min_source_plot = nullptr;
    if (axis->max_source_plot == plot)
        axis->max_source_plot = nullptr;
    if (axis->labels_plot == plot) {
        axis->labels_plot = nullptr;
        axis->labels = {};
    }
    ovg_object_request_update(axis);
}

void ovg_axis_clear_contributors(OvgAxis *axis)
{
    g_return_if_fail(IS_OVG_AXIS(axis));
    // Walks over a copy, because a plot that lets go of the axis takes itself out of contributors.
    for (OvgPlot *plot : std::vector(axis->contributors))
        ovg_plot_axis_clear(plot, 1 << axis->type);
}

void ovg_axis_bound_changed(OvgAxis *axis, OvgPlot *)
{
    g_return_if_fail(IS_OVG_AXIS(axis));
    // The range is gathered anew and not just widened: a plot that shrank may have been the one
    // that held the extreme.
    ovg_object_request_update(axis);
}

static void gather_ranges(OvgAxis *axis)
{
    axis->labels = {};
    axis->labels_plot = axis->min_source_plot = axis->max_source_plot = nullptr;
    // Holds until one plot brings numbers; a single such plot makes the whole axis numeric.
    axis->discrete = true;
    // The two start the wrong way round so that the first plot with real bounds replaces both.
    // Without plots they stay so, with the minimum above the maximum.
    axis->data_min = DBL_MAX;
    axis->data_max = -DBL_MAX;
    axis->plot_format = {};

    // One record serves all the plots in turn. Its format is read after the loop, and stays null
    // when there are no plots.
    OvgPlotBoundInfo bounds = {};
    for (OvgPlot *plot : axis->contributors) {
        OvData *labels = ovg_plot_get_axis_bounds(plot, axis->type, &bounds);
        // Categories lie as the plot wants it that names them; without names, as the first one does.
        const bool has_labels = IS_OV_DATA_VECTOR(labels) && !axis->labels;
        // With names from the second plot only, the first plot's choice is written first and the
        // second's then replaces it.
        if (!bounds.is_discrete)
            axis->discrete = false;
        else if (has_labels || plot == axis->contributors[0])
            axis->ticks_centered = bounds.center_on_ticks;
        if (bounds.is_discrete && has_labels) {
            // The names are borrowed from the plot, so the axis takes a reference of its own.
            // Later plots with names no longer count.
            axis->labels = Ref<OvDataVector>::share(static_cast<OvDataVector *>(labels));
            axis->labels_plot = plot;
        }
        // Minimum and maximum may come from different plots: 2 to 8 and 5 to 12 give 2 from the
        // one and 12 from the other. Each brings its logical limit along. On a tie the plot nearer
        // the front stays, and a NaN never wins.
        if (axis->data_min > bounds.minimum) {
            axis->data_min = bounds.minimum;
            axis->logical_min = bounds.logical_minimum;
            axis->min_source_plot = plot;
        }
        if (axis->data_max < bounds.maximum) {
            axis->data_max = bounds.maximum;
            axis->logical_max = bounds.logical_maximum;
            axis->max_source_plot = plot;
        }
    }
    axis->plot_format = CountedFormat::share(bounds.fmt);
}

static void choose_bounds(OvgAxis *axis)
{
    // A fixed bound is handed to the scale in place of the data's, so that the automatic bound at
    // the other end and the steps suit what will be shown.
    const auto wanted = [axis](OvgAxisElem elem, double from_data) {
        bool is_user_set;
        const double entry = ovg_axis_get_entry(axis, elem, &is_user_set);
        return is_user_set ? entry : from_data;
    };
    double *automatic = axis->auto_values;
    axis_scale_of(axis)->choose_bounds(axis, wanted(AXIS_ELEM_MIN, axis->data_min),
                                       wanted(AXIS_ELEM_MAX, axis->data_max), automatic);
    // Rounding outwards must not pass what the data can mean: with a logical maximum of 100, an
    // automatic 110 is cut back to 100. A limit that isn't finite is no limit. Only automatic
    // values are held, so a person may still fix a bound beyond it.
    if (std::isfinite(axis->logical_min) && automatic[AXIS_ELEM_MIN] < axis->logical_min)
        automatic[AXIS_ELEM_MIN] = axis->logical_min;
    if (std::isfinite(axis->logical_max) && automatic[AXIS_ELEM_MAX] > axis->logical_max)
        automatic[AXIS_ELEM_MAX] = axis->logical_max;
}

static void update(OvgObject *obj)
{
    OvgAxis *axis = axis_of(obj);
    // The old results are put aside first, since the steps below overwrite them and the comparison
    // at the end needs them.
    const double old_min = axis->auto_values[AXIS_ELEM_MIN], old_max = axis->auto_values[AXIS_ELEM_MAX];
    const std::vector<OvgAxisTick> old_ticks = std::move(axis->ticks);
    gather_ranges(axis);
    choose_bounds(axis);
    axis->ticks = axis_make_ticks(axis);
    // An axis of categories reports each update without comparing. One of numbers does so only
    // when its bounds or ticks differ, which spares the chart a new layout when the data moved
    // within the same range.
    if (axis->discrete || axis->auto_values[AXIS_ELEM_MIN] != old_min || axis->auto_values[AXIS_ELEM_MAX] != old_max ||
        axis->ticks != old_ticks)
        ovg_object_emit_changed(axis, true);
}

// ---- Its title

static void place_label(const OvgAxis *axis, OvgObject *label)
{
    const bool is_x = axis->type == OVG_AXIS_X;
    // Every type but X is treated as upright. An axis in the middle has its title on the same side
    // as one at the high end.
    const OvgObjectPos side =
        axis->pos == OVG_AXIS_AT_LOW ? (is_x ? OVG_POS_SOUTH : OVG_POS_WEST) : (is_x ? OVG_POS_NORTH : OVG_POS_EAST);
    ovg_object_set_pos(label, side | OVG_POS_ALIGN_CENTER);
}

static void set_position(OvgAxis *axis, int pos)
{
    const bool changed = axis->pos != pos;
    // Written before the loop, because place_label reads the new side from the axis.
    axis->pos = OvgAxisPosition(pos);
    for (OvgObject *label : ovg_object_get_children(axis, ovg_object_find_role_by_name(axis, "Label")))
        place_label(axis, label);
    ovg_object_emit_changed(axis, changed);
}

static bool may_add_lines(const OvgObject *parent, const char *role_id)
{
    const OvgAxisType type = axis_of(parent)->type;
    // Only these three types take grid lines, and only one child for each role.
    return (type == OVG_AXIS_X || type == OVG_AXIS_Y || type == OVG_AXIS_RADIAL) &&
           ovg_object_get_children(parent, ovg_object_find_role_by_name(parent, role_id)).empty();
}

// The ids are also looked up by name in this file, so they have to agree with those calls. A title
// starts at the bottom and is moved to the axis's side once added. Both grids are of one child
// type, told apart by "is-minor", which is set on adding; a minor grid is refused on an axis of
// categories, which has nothing between its steps.
static const OvgObjectRole roles[] = {
    {.id = N_("Label"),
     .child_type = "OvgLabel",
     .priority = 0,
     .allowed_positions = OVG_POS_COMPASS,
     .initial_position = OVG_POS_SOUTH | OVG_POS_ALIGN_CENTER,
     .naming_rule = OVG_NAMING_BY_ROLE,
     .post_add = [](OvgObject *parent, OvgObject *child) { place_label(axis_of(parent), child); },
     .user = -1},
    {.id = N_("MinorGrid"),
     .child_type = "OvgGridLine",
     .priority = 0,
     .allowed_positions = OVG_POS_SPECIAL,
     .initial_position = OVG_POS_SPECIAL,
     .naming_rule = OVG_NAMING_BY_ROLE,
     .may_add =
         [](const OvgObject *parent) { return !axis_of(parent)->discrete && may_add_lines(parent, "MinorGrid"); },
     .post_add = [](OvgObject *, OvgObject *child) { g_object_set(child, "is-minor", TRUE, nullptr); },
     .user = -1},
    {.id = N_("MajorGrid"),
     .child_type = "OvgGridLine",
     .priority = 1,
     .allowed_positions = OVG_POS_SPECIAL,
     .initial_position = OVG_POS_SPECIAL,
     .naming_rule = OVG_NAMING_BY_ROLE,
     .may_add = [](const OvgObject *parent) { return may_add_lines(parent, "MajorGrid"); },
     .post_add = [](OvgObject *, OvgObject *child) { g_object_set(child, "is-minor", FALSE, nullptr); },
     .user = -1},
};

// ---- Properties

static const char *const position_names[] = {"low", "middle", "high"};

static void set_scale(OvgAxis *axis, const char *name)
{
    // Set before the search, so a null or unknown name gives the first scale. Case does not
    // matter.
    axis->scale = &axis_scales[0];
    for (const OvgAxisScale &scale : axis_scales)
        if (name && g_ascii_strcasecmp(scale.name, name) == 0)
            axis->scale = &scale;
    ovg_object_request_update(axis);
}

static void set_format(OvgAxis *axis, const char *text)
{
    // A null text means no format of the axis's own.
    CountedFormat fmt(text ? ov_format_new_from_XL(text, false) : nullptr);
    // Formats are compared, not pointers, as each call may make a new object for the same text.
    const bool changed = !ov_format_eq(fmt.get(), axis->user_format.get());
    if (changed) {
        axis->user_format = fmt;
        // The data's ranges don't depend on the format, so they are not gathered again. Ticks come
        // second because they need the new bounds and steps.
        choose_bounds(axis); // times have steps of their own
        axis->ticks = axis_make_ticks(axis);
    }
    ovg_object_emit_changed(axis, changed);
}

// A property that is just a field. The axis needs another size when the value is a new one and `matters`.
template <auto of, auto matters>
static Property<OvgAxis> look(GParamSpec *spec)
{
    using T = std::remove_reference_t<decltype(of(std::declval<OvgAxis *>()))>;
    // The function `of` yields a reference to the field, so one pair of setter and getter serves
    // each type, and the field's type decides how the value is read.
    return {persistent(spec),
            [](OvgAxis *axis, const GValue *value) {
                const T old = std::exchange(of(axis), property_value<T>(value));
                // Asked after the new value is stored, so `matters` sees the axis as it now is. A
                // value that stays the same is still reported, but without a new size.
                ovg_object_emit_changed(axis, old != of(axis) && matters(axis));
            },
            [](OvgAxis *axis, GValue *value) { property_value_set<T>(value, of(axis)); }};
}

// Makes three properties for one kind of tick, named after it: "major" gives "major-tick-in",
// "major-tick-out" and "major-tick-size-pts".
template <OvgAxisTickLook OvgAxisFields::*ticks>
static std::vector<Property<OvgAxis>> tick_properties(const std::string &kind, bool out, int most_pts, int pts)
{
    static constexpr auto is_in = [](OvgAxis *axis) -> bool & { return (axis->*ticks).in; };
    static constexpr auto is_out = [](OvgAxis *axis) -> bool & { return (axis->*ticks).out; };
    static constexpr auto size = [](OvgAxis *axis) -> int & { return (axis->*ticks).size_pts; };
    // Ticks inside the plot's area take no room beside it, so switching them only calls for
    // drawing.
    static constexpr auto never = [](OvgAxis *) { return false; };
    // Outward ticks take room only if they have a length. In the same way a new length matters
    // only while they point outwards: from 4 to 6 points the axis grows, but not if its ticks only
    // point in.
    static constexpr auto if_long = [](OvgAxis *axis) { return (axis->*ticks).size_pts > 0; };
    return {look<is_in, never>(property_boolean((kind + "-tick-in").c_str())),
            look<is_out, if_long>(property_boolean((kind + "-tick-out").c_str(), out)),
            look<size, is_out>(property_int((kind + "-tick-size-pts").c_str(), 0, most_pts, pts))};
}

static void fill_properties(OvgAxisClass *klass)
{
    const auto text = [](const char *name, const char *initial) {
        return persistent(g_param_spec_string(name, nullptr, nullptr, initial, GParamFlags(0)));
    };
    object_class_properties<OvgAxis>(
        klass,
        {{property_int("type", -1, 5, -1),
          [](OvgAxis *axis, const GValue *value) {
              const auto type = OvgAxisType(g_value_get_int(value));
              // The exchange stores the new type and gives back the old one, so writing the same
              // type asks for no new size.
              ovg_object_emit_changed(axis, std::exchange(axis->type, type) != type);
          },
          [](OvgAxis *axis, GValue *value) { g_value_set_int(value, axis->type); }},
         {property_int("pos", -1, 1, -1),
          [](OvgAxis *axis, const GValue *value) { set_position(axis, g_value_get_int(value)); },
          [](OvgAxis *axis, GValue *value) { g_value_set_int(value, axis->pos); }},
         {text("pos_str", "low"),
          [](OvgAxis *axis, const GValue *value) {
              // The same field as "pos", under a name; of the two only this one is marked
              // persistent.
              const char *name = g_value_get_string(value);
              for (int i = 0; name && i < 3; ++i)
                  if (g_ascii_strcasecmp(name, position_names[i]) == 0)
                      set_position(axis, i + OVG_AXIS_AT_LOW);
          },
          [](OvgAxis *axis, GValue *value) { g_value_set_string(value, position_names[axis->pos - OVG_AXIS_AT_LOW]); }},
         {persistent(property_boolean("invert-axis")),
          [](OvgAxis *axis, const GValue *value) {
              const bool inverted = g_value_get_boolean(value);
              // The outermost labels change places, and with them the room that each needs.
              ovg_object_emit_changed(axis, std::exchange(axis->inverted, inverted) != inverted);
          },
          [](OvgAxis *axis, GValue *value) { g_value_set_boolean(value, axis->inverted); }},
         {text("map-name", "linear"),
          [](OvgAxis *axis, const GValue *value) { set_scale(axis, g_value_get_string(value)); },
          [](OvgAxis *axis, GValue *value) {
              // An axis whose scale was never set tells the name of the first one, which is also
              // what set_scale falls back to.
              g_value_set_string(value, (axis->scale ? axis->scale : &axis_scales[0])->name);
          }},
         {persistent(property_boolean("major-tick-labeled", true)),
          [](OvgAxis *axis, const GValue *value) {
              const bool labeled = g_value_get_boolean(value);
              const bool changed = std::exchange(axis->major_tick_labeled, labeled) != labeled;
              if (changed)
                  axis->ticks = axis_make_ticks(axis);
              ovg_object_emit_changed(axis, changed);
          },
          [](OvgAxis *axis, GValue *value) { g_value_set_boolean(value, axis->major_tick_labeled); }},
         {text("assigned-format-string-XL", "General"),
          [](OvgAxis *axis, const GValue *value) { set_format(axis, g_value_get_string(value)); },
          [](OvgAxis *axis, GValue *value) {
              // Without a format of its own the value is left as it came, not filled with the
              // default's name.
              if (axis->user_format)
                  g_value_set_string(value, ov_format_as_XL(axis->user_format.get(), false).c_str());
          }}});
    // The initial values repeat those of the fields major and minor in OvgAxisFields. The two have
    // to agree, or a new axis would differ from its declared defaults.
    object_class_properties<OvgAxis>(klass, tick_properties<&OvgAxisFields::major>("major", true, 20, 4));
    object_class_properties<OvgAxis>(klass, tick_properties<&OvgAxisFields::minor>("minor", false, 15, 2));
}

// ---- The class

static void fill_class(OvgAxisClass *klass)
{
    klass->view_type = ovg_axis_view_get_type();
    klass->update = update;
    klass->editor = axis_editor;
    klass->init_style = [](OvgStyledObject *obj, OvgStyle *style) {
        // Only lines and font can be styled, so the theme has no fill or marker to provide.
        style->active_parts = OVG_STYLE_LINE | OVG_STYLE_FONT;
        ovg_theme_fillin_style(ovg_object_get_theme(obj), style, obj, 0, false);
    };
    ovg_object_register_roles(klass, roles, std::size(roles));
    fill_properties(klass);
}

static void fill_dataset(OvgDatasetIface *iface)
{
    iface->get_elem = [](const OvgDataset *set, int dim_i) -> OvgDatasetElement * {
        // Points into the axis's own array, so it is valid as long as the axis is. An index
        // outside 0 to 4 gives null.
        return 0 <= dim_i && dim_i < AXIS_ELEM_MAX_ENTRY ? &axis_of(set)->source[dim_i] : nullptr;
    };
    // The last index is included, so it is one less than AXIS_ELEM_MAX_ENTRY.
    iface->dims = [](const OvgDataset *, int *first, int *last) {
        *first = AXIS_ELEM_MIN;
        *last = AXIS_ELEM_MAX_ENTRY - 1;
    };
    iface->dim_changed = [](OvgDataset *set, int) {
        // Run at once and not requested, so the automatic values already suit the new entry when
        // the change is told.
        update(axis_of(set));
        // Told in any case: update compares automatic bounds and ticks, and a fixed crossing
        // point, for one, need not show in either.
        ovg_object_emit_changed(axis_of(set), true);
    };
}

GType ovg_axis_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<OvgAxis, OvgAxisFields, OvgAxisClass>(
            "OvgAxis", ovg_styled_object_get_type(), fill_class, [](OvgAxis *axis) {
                // The plots let go first, while the axis is still whole, so that none keeps a
                // pointer to it; then its data is given up.
                ovg_axis_clear_contributors(axis);
                ovg_dataset_finalize(OVG_DATASET(axis));
            });
        // The interface is added in the same initialiser, before the type is handed out, so no
        // axis can be made without it.
        object_class_implement<OvgDatasetIface>(made, ovg_dataset_get_type(), fill_dataset);
        return made;
    }();
    return type;
}
