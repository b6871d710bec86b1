/*
 * Builds the notebook in which a person edits one axis of a chart, and writes what is chosen
 * straight to the axis. The rows for bounds work on the dimensions of the axis's dataset, where
 * null means automatic; scale, side, looks and number format go through object properties. Widgets
 * are filled from the axis before their handlers are connected, so opening the editor changes
 * nothing. The other way round, the "changed" signal of the axis refreshes the bounds that are
 * automatic.
 */
#include "charts/axis_scale.h"
#include "charts/style_editor.h"
#include "widgets/dialog_layout.h"
#include "widgets/format_selector.h"

#include <glib/gi18n-lib.h>

#include <cmath>

// ---- Bounds and steps: each automatic or fixed

namespace
{
// Belongs to the check button of its line and is deleted with it. The axis is held weakly because
// it may go before the dialog does, so the toggle handler tests it first.
struct BoundRow {
    Weak<OvgAxis> axis;
    OvgAxisElem elem;
    GtkWidget *editor; // or null
    Connection axis_changed;
};
} // namespace

// A row for which the allocator gave no editor is skipped here, so callers needn't ask.
static void show_text(const BoundRow *row, const std::string &text)
{
    if (row->editor)
        g_object_set(row->editor, "text", text.c_str(), nullptr);
}

static void automatic_toggled(GtkToggleButton *check, BoundRow *row)
{
    const bool is_automatic = gtk_toggle_button_get_active(check);
    if (row->editor)
        gtk_widget_set_sensitive(row->editor, !is_automatic);
    // Without the axis there is still a widget to grey out, but nothing to write to.
    if (!row->axis)
        return;
    // The lambda reads auto_values anew at each call, so the call after the dimension is set picks
    // up whatever that has changed.
    OvgDataset *set = OVG_DATASET(row->axis.get());
    const auto shown = [row] { return axis_entry_text(row->axis.get(), row->elem, row->axis->auto_values[row->elem]); };
    // What is shown holds from now on.
    const std::string text = shown();
    // The number is read back from the text instead of being taken from auto_values, so the fixed
    // bound is the one a person sees: an automatic 0.30000000000000004 is fixed as 0.3. Text that
    // gives no number leaves the dimension null.
    const std::optional<double> value = axis_entry_read(row->axis.get(), row->elem, text.c_str());
    ovg_dataset_set_dim(set, row->elem, is_automatic || !value ? nullptr : ov_data_scalar_val_new(*value));
    show_text(row, is_automatic ? shown() : text);
}

static void add_bound_row(GtkGrid *grid, int line, OvgAxis *axis, OvgAxisElem elem, const char *caption,
                          OvgDataAllocator *dalloc)
{
    // The editor is tied to the same dataset and element, so what is typed there needs no handler
    // here.
    auto *row = new BoundRow{
        Weak(axis), elem, ovg_data_allocator_editor(dalloc, OVG_DATASET(axis), elem, OVG_DATA_KIND_SCALAR), {}};
    GtkWidget *check = gtk_check_button_new_with_mnemonic((std::string(_(caption)) + ":").c_str());
    // Handlers find the row under this key, and the destroy function ends it together with the
    // button.
    g_object_set_data_full(G_OBJECT(check), "row", row, [](void *row) { delete static_cast<BoundRow *>(row); });
    gtk_grid_attach(grid, check, 0, line, 1, 1);
    if (row->editor) {
        gtk_widget_set_hexpand(row->editor, true);
        gtk_grid_attach(grid, row->editor, 1, line, 1, 1);
    }

    // No data means automatic. A plain scalar is rewritten in the axis's own format; data of
    // another type keeps the text that the editor itself gave it.
    OvData *data = ovg_dataset_get_dim(OVG_DATASET(axis), elem);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(check), !data);
    if (!data) {
        if (row->editor)
            gtk_widget_set_sensitive(row->editor, false);
        show_text(row, axis_entry_text(axis, elem, axis->auto_values[elem]));
    } else if (object_is_a(data, ov_data_scalar_val_get_type()))
        show_text(row, axis_entry_text(axis, elem, ov_data_scalar_get_value(static_cast<OvDataScalar *>(data))));

    g_signal_connect(check, "toggled", G_CALLBACK(automatic_toggled), row);
    // The plus sign turns the lambda into a plain function pointer, which the cast in G_CALLBACK
    // needs.
    row->axis_changed =
        Connection(axis, "changed", G_CALLBACK(+[](OvgAxis *axis, gboolean, GtkToggleButton *check) {
                       const auto *row = static_cast<BoundRow *>(g_object_get_data(G_OBJECT(check), "row"));
                       // A fixed bound is left alone, or the automatic value would overwrite what
                       // a person has typed.
                       if (gtk_toggle_button_get_active(check))
                           show_text(row, axis_entry_text(axis, row->elem, axis->auto_values[row->elem]));
                   }),
                   check);
}

static GtkWidget *bounds_page(OvgAxis *axis, OvgDataAllocator *dalloc)
{
    // Categories use the same elements with other meanings: the major tick is the distance between
    // ticks, the minor one that between labels. N_ only marks the captions; add_bound_row
    // translates them.
    static const struct {
        OvgAxisElem elem;
        const char *caption;
    } of_numbers[] = {{AXIS_ELEM_MIN, N_("M_in")},
                      {AXIS_ELEM_MAX, N_("Ma_x")},
                      {AXIS_ELEM_MAJOR_TICK, N_("Ma_jor Ticks")},
                      {AXIS_ELEM_MINOR_TICK, N_("Mi_nor Ticks")},
                      {AXIS_ELEM_CROSS_POINT, N_("C_ross")}},
      of_categories[] = {{AXIS_ELEM_MAJOR_TICK, N_("Categories between _ticks")},
                         {AXIS_ELEM_MINOR_TICK, N_("Categories between _labels")},
                         {AXIS_ELEM_CROSS_POINT, N_("C_ross at category #")}};
    GtkWidget *grid = gtk_grid_new();
    gtk_grid_set_row_spacing(GTK_GRID(grid), 6);
    gtk_grid_set_column_spacing(GTK_GRID(grid), 12);
    gtk_container_set_border_width(GTK_CONTAINER(grid), 12);
    GtkWidget *heading = gtk_label_new(_("Automatic"));
    gtk_widget_set_halign(heading, GTK_ALIGN_START);
    gtk_grid_attach(GTK_GRID(grid), heading, 0, 0, 1, 1);
    int line = 0;
    // A generic lambda, as the two tables differ in length and so in type.
    const auto add = [&](const auto &rows) {
        for (const auto &[elem, caption] : rows)
            add_bound_row(GTK_GRID(grid), ++line, axis, elem, caption, dalloc);
    };
    if (axis->discrete)
        add(of_categories);
    else
        add(of_numbers);
    gtk_widget_show_all(grid);
    return grid;
}

// ---- Scale, side and ticks

static void scale_chosen(GtkComboBox *combo, OvgAxis *axis)
{
    const int chosen = gtk_combo_box_get_active(combo);
    // The combo is filled in the order of axis_scales, so its index is also that of the scale.
    // With nothing chosen it is -1, and the name sent is empty. The name goes out untranslated,
    // unlike the text in the combo.
    const bool is_scale = 0 <= chosen && chosen < int(std::size(axis_scales));
    g_object_set(axis, "map-name", is_scale ? axis_scales[chosen].name : "", nullptr);
}

// Connected to the low button alone: when that goes off, the side is high.
static void side_chosen(GtkToggleButton *low, OvgAxis *axis)
{
    g_object_set(axis, "pos-str", gtk_toggle_button_get_active(low) ? "low" : "high", nullptr);
}

// The builder names a widget by its id in the layout, and these ids are the property names of the
// axis. Both must be renamed together.
static void look_toggled(GtkToggleButton *button, OvgAxis *axis)
{
    g_object_set(axis, gtk_buildable_get_name(GTK_BUILDABLE(button)), gtk_toggle_button_get_active(button), nullptr);
}

static void fill_details(GtkBuilder *layout, OvgAxis *axis)
{
    // Connecting through the axis object drops the handler once the axis is gone.
    const auto connect = [&](GtkWidget *widget, const char *signal, auto handler) {
        g_signal_connect_object(widget, signal, G_CALLBACK(handler), axis, GConnectFlags(0));
    };
    // Categories have a scale of their own, whatever is set on the axis, so there is none to
    // choose.
    if (axis->discrete) {
        gtk_widget_hide(layout_widget(layout, "map_type_box"));
        gtk_widget_hide(layout_widget(layout, "minor_tick_box"));
    } else {
        GtkWidget *combo = layout_widget(layout, "map_type_combo");
        for (const OvgAxisScale &scale : axis_scales) {
            gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(combo), _(scale.name));
            if (axis_scale_of(axis) == &scale)
                gtk_combo_box_set_active(GTK_COMBO_BOX(combo), int(&scale - axis_scales));
        }
        connect(combo, "changed", scale_chosen);
    }
    GtkWidget *low = layout_widget(layout, "axis_low");
    const bool is_low = axis->pos == OVG_AXIS_AT_LOW;
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(is_low ? low : layout_widget(layout, "axis_high")), true);
    connect(low, "toggled", side_chosen);

    for (const char *property :
         {"invert-axis", "major-tick-labeled", "major-tick-out", "major-tick-in", "minor-tick-out", "minor-tick-in"}) {
        GtkWidget *button = layout_widget(layout, property);
        // Must be a gboolean, which is as wide as an int: g_object_get writes that many bytes
        // through the pointer.
        gboolean is_set;
        g_object_get(axis, property, &is_set, nullptr);
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(button), is_set);
        connect(button, "toggled", look_toggled);
    }
}

// ---- How numbers are written

static GtkWidget *format_page(OvgAxis *axis)
{
    GtkWidget *selector = number_format_selector_new();
    // A general format says nothing about the numbers, so that of the plot is shown in its place,
    // as ovg_axis_get_format does for the labels.
    OvFormat *fmt = axis->user_format.get();
    if (!fmt || style_format_is_general(fmt))
        fmt = axis->plot_format.get();
    if (fmt)
        number_format_selector_set_style_format(reinterpret_cast<NumberFormatSelector *>(selector), fmt);
    g_signal_connect_object(selector, "number_format_changed",
                            G_CALLBACK(+[](GtkWidget *, const char *code, OvgAxis *axis) {
                                g_object_set(axis, "assigned-format-string-XL", code, nullptr);
                            }),
                            axis, GConnectFlags(0));
    gtk_container_set_border_width(GTK_CONTAINER(selector), 12);
    gtk_widget_show(selector);
    return selector;
}

// Gives null for a circular axis and when the layout can't be loaded. The object must be an axis,
// as the cast doesn't check it.
GtkWidget *axis_editor(OvgObject *obj, OvgDataAllocator *dalloc, QdlCmdContext *cc)
{
    // Shared by all axis editors and static because the notebook gets its address, which must
    // outlive this call.
    static unsigned last_page;
    auto *axis = static_cast<OvgAxis *>(obj);
    if (axis->type == OVG_AXIS_CIRCULAR)
        return nullptr;
    Ref<GtkBuilder> layout = qdl_glade_xml_new(cc, "ovg-axis-prefs.ui", "axis_pref_box", nullptr);
    if (!layout)
        return nullptr;
    // Pages are put in front in reverse: Details first, then Bounds, which so ends up before it.
    GtkWidget *notebook = gtk_notebook_new();
    fill_details(layout.get(), axis);
    gtk_notebook_prepend_page(GTK_NOTEBOOK(notebook), layout_widget(layout.get(), "axis_pref_box"),
                              gtk_label_new(_("Details")));
    ovg_styled_object_editor(axis, cc, notebook);
    gtk_notebook_prepend_page(GTK_NOTEBOOK(notebook), bounds_page(axis, dalloc), gtk_label_new(_("Bounds")));
    if (!axis->discrete)
        gtk_notebook_append_page(GTK_NOTEBOOK(notebook), format_page(axis), gtk_label_new(_("Format")));
    // The notebook keeps the builder until it is destroyed itself; the local reference ends with
    // this function.
    g_object_set_data_full(G_OBJECT(notebook), "gui", g_object_ref(layout.get()), g_object_unref);
    ovg_style_handle_notebook(notebook, &last_page);
    return notebook;
}
