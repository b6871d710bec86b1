/*
 * Builds the property pages of a series and of a single point as GTK notebooks. The series gets a
 * page with a field for its name and for the dimensions of its plot, which the data allocator
 * edits directly in the dataset, and its class and the styled object add pages of their own. A
 * point gets a page with its index only if its class supplies an editor. Widgets are filled before
 * their signals are connected, so opening a page changes nothing.
 */
#include "charts/series_editor.h"

#include "base/text.h"
#include "charts/series.h"
#include "charts/style_editor.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

#include <cmath>

// ---- Series: their data

static void add_dimension(GtkGrid *grid, int *line, OvgSeries *series, int dim, const char *form, const char *name,
                          OvgDataKind kind, OvgDataAllocator *dalloc)
{
    // `form` holds the markup and the mnemonic underscore, and only `name` is escaped: "(_%s):"
    // with "Name" gives "(_Name):" with N as the key.
    GtkWidget *label = gtk_label_new(nullptr);
    const OwnedText markup(g_markup_printf_escaped(form, name));
    gtk_label_set_markup_with_mnemonic(GTK_LABEL(label), markup.get());
    gtk_label_set_xalign(GTK_LABEL(label), 0);
    gtk_grid_attach(grid, label, 0, *line, 1, 1);
    // Without an editor the label stands alone, and the line is still used up, so the next row
    // doesn't land on it.
    if (GtkWidget *editor = ovg_data_allocator_editor(dalloc, OVG_DATASET(series), dim, kind)) {
        gtk_widget_set_hexpand(editor, true);
        gtk_grid_attach(grid, editor, 1, *line, 1, 1);
        gtk_label_set_mnemonic_widget(GTK_LABEL(label), editor);
        qdl_setup_label_atk(label, editor);
    }
    ++*line;
}

static void legend_toggled(GtkToggleButton *button, OvgSeries *series)
{
    g_object_set(series, "has-legend", gtk_toggle_button_get_active(button), nullptr);
}

static GtkWidget *data_page(OvgSeries *series, OvgDataAllocator *dalloc)
{
    GtkGrid *grid = GTK_GRID(gtk_grid_new());
    gtk_grid_set_row_spacing(grid, 6);
    gtk_grid_set_column_spacing(grid, 12);
    gtk_container_set_border_width(GTK_CONTAINER(grid), 12);
    int line = 0;
    add_dimension(grid, &line, series, -1, "(_%s):", _("Name"), OVG_DATA_KIND_SCALAR, dalloc);

    // Relies on the caller having checked that there is a plot.
    const OvgPlotDesc &desc = series->plot->desc;
    const auto separate = [&] {
        gtk_grid_attach(grid, gtk_separator_new(GTK_ORIENTATION_HORIZONTAL), 0, line++, 2, 1);
    };
    // One pass for the series' own dimensions and one for those it shares. Hidden dimensions are
    // left out of the first pass only, and brackets mark what isn't required.
    const auto add_all = [&](bool shared) {
        for (unsigned i = 0; i < desc.num_dim; ++i) {
            const OvgSeriesDimDesc &dim = desc.dim[i];
            if (dim.is_shared != shared || (!shared && dim.priority == OVG_DIM_HIDDEN))
                continue;
            add_dimension(grid, &line, series, int(i),
                          dim.priority == OVG_DIM_REQUIRED ? "_%s:" : "(_%s):", _(dim.name),
                          dim.val_type == OVG_DIM_MATRIX ? OVG_DATA_KIND_MATRIX : OVG_DATA_KIND_VECTOR, dalloc);
        }
    };
    add_all(false);
    if (std::any_of(desc.dim, desc.dim + desc.num_dim, [](const OvgSeriesDimDesc &dim) { return dim.is_shared; })) {
        separate();
        add_all(true);
    }
    separate();
    GtkWidget *legend = gtk_check_button_new_with_mnemonic(_("Show in Le_gend"));
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(legend), ovg_series_has_legend(series));
    // Connected after the button got its state, so that doesn't count as a click. The connection
    // ends with the series, should the page outlive it.
    g_signal_connect_object(legend, "toggled", G_CALLBACK(legend_toggled), series, GConnectFlags(0));
    gtk_grid_attach(grid, legend, 0, line, 2, 1);
    gtk_widget_show_all(GTK_WIDGET(grid));
    return GTK_WIDGET(grid);
}

GtkWidget *series_editor(OvgObject *obj, OvgDataAllocator *dalloc, QdlCmdContext *cc)
{
    // Static, so the same variable serves the notebooks of all series, one after another.
    static unsigned last_page;
    auto *series = static_cast<OvgSeries *>(obj);
    g_return_val_if_fail(series->plot != nullptr, nullptr);
    GtkWidget *notebook = gtk_notebook_new();
    if (object_class<OvgSeriesClass>(series)->populate_editor)
        object_class<OvgSeriesClass>(series)->populate_editor(series, notebook, dalloc, cc);
    // Put in front once the class has added its pages, so the data come first whatever the class
    // adds.
    gtk_notebook_prepend_page(GTK_NOTEBOOK(notebook), data_page(series, dalloc), gtk_label_new(_("Data")));
    ovg_styled_object_editor(series, cc, notebook);
    ovg_style_handle_notebook(notebook, &last_page);
    return notebook;
}

// ---- Points

static void index_chosen(GtkSpinButton *spin, OvgSeriesElement *element)
{
    const int wanted = int(gtk_spin_button_get_value(spin));
    if (wanted == element->index || !IS_OVG_SERIES(element->parent))
        return;
    // The wanted place may be taken or left out. From 3, a step up to a taken 4 ends at 5 if that
    // is free; if nothing is free above, the result is 3 again.
    const int index =
        ovg_series_get_valid_element_index(static_cast<OvgSeries *>(element->parent), element->index, wanted);
    g_object_set(element, "index", index, nullptr);
    // Setting the button calls this function once more, and that call stops at the first test,
    // because the element has this index by now.
    if (index != wanted)
        gtk_spin_button_set_value(spin, index);
}

GtkWidget *series_element_editor(OvgObject *obj, OvgDataAllocator *, QdlCmdContext *cc)
{
    static unsigned last_page;
    auto *element = static_cast<OvgSeriesElement *>(obj);
    const auto gtk_editor = object_class<OvgSeriesElementClass>(element)->gtk_editor;
    // Without an editor of its own a point has no settings page and no field for its index, only
    // what the styled object offers.
    GtkWidget *own = gtk_editor ? gtk_editor(element, cc) : nullptr;
    if (!own)
        return ovg_styled_object_editor(element, cc, nullptr);

    GtkWidget *spin = gtk_spin_button_new_with_range(0, G_MAXINT, 1);
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(spin), element->index);
    g_signal_connect_object(spin, "value_changed", G_CALLBACK(index_chosen), element, GConnectFlags(0));
    GtkWidget *row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 12);
    gtk_container_add(GTK_CONTAINER(row), gtk_label_new(_("Index:")));
    gtk_container_add(GTK_CONTAINER(row), spin);
    gtk_widget_show_all(row);
    GtkWidget *page = gtk_box_new(GTK_ORIENTATION_VERTICAL, 6);
    gtk_container_set_border_width(GTK_CONTAINER(page), 12);
    gtk_container_add(GTK_CONTAINER(page), row);
    gtk_container_add(GTK_CONTAINER(page), own);
    // Shows the page but not what is inside it: the row was shown above, and `own` stays as its
    // maker left it.
    gtk_widget_show(page);

    GtkWidget *notebook = gtk_notebook_new();
    ovg_styled_object_editor(element, cc, notebook);
    gtk_notebook_append_page(GTK_NOTEBOOK(notebook), page, gtk_label_new(_("Settings")));
    ovg_style_handle_notebook(notebook, &last_page);
    return notebook;
}
