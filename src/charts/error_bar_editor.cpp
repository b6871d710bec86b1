/*
 * Builds the page for one error bar property of a series and applies each change at once. The
 * handlers of the looks write to the page's record and, if there is one, to the bar, then tell the
 * series; choosing a kind creates or removes the bar itself through the property. The record thus
 * carries the chosen looks over times without a bar. It is shared by all handlers as a plain
 * pointer and lives until the root widget is destroyed.
 */
#include "charts/error_bar.h"
#include "widgets/color_combo.h"
#include "widgets/dialog_layout.h"
#include "widgets/pixmap_combo.h"

#include <glib/gi18n-lib.h>

namespace
{
// What the page shows. Without a bar, it is what the next one will be like.
struct ErrorBarPage {
    // Weak, since the page owns neither the series nor the bar and either may go while it is open.
    Weak<OvgSeries> series;
    std::string property;
    Weak<OvgErrorBar> bar; // the series' own, or null
    OvgErrorBarSides display = OVG_ERROR_BAR_BOTH;
    OvColor color = OV_COLOR_BLACK;
    double width = 5, line_width = 1;
    // Kept for the life of the page, because parts are looked up by name again whenever the kind
    // changes.
    Ref<GtkBuilder> gui;
    // Not owned and may be null, in which case there are no editors. Otherwise it has to last as
    // long as editors can still be added.
    OvgDataAllocator *dalloc;
    // Null where none has been made; add_editors fills just these places.
    GtkWidget *editors[2] = {}; // of the errors up and down
};
} // namespace

static void changed(ErrorBarPage *page)
{
    // The series may be gone while its widgets still send signals.
    if (!page->series)
        return;
    ovg_object_request_update(page->series.get());
    ovg_object_emit_changed(page->series.get(), false);
}

static void take_bar(ErrorBarPage *page)
{
    OvgErrorBar *bar = nullptr;
    // Reading an object property gives a new reference. It is returned below once the weak one is
    // set, so that the series alone decides how long the bar lives.
    g_object_get(page->series.get(), page->property.c_str(), &bar, nullptr);
    page->bar = bar;
    if (bar)
        g_object_unref(bar);
}

// ---- Looks

static void width_changed(GtkSpinButton *spin, ErrorBarPage *page)
{
    // Remembered even without a bar: type_chosen gives the value to the next one.
    page->width = gtk_spin_button_get_value(spin);
    if (page->bar)
        page->bar->width = float(page->width);
    changed(page);
}

static void line_width_changed(GtkSpinButton *spin, ErrorBarPage *page)
{
    page->line_width = gtk_spin_button_get_value(spin);
    if (page->bar)
        page->bar->style->line.width = float(page->line_width);
    changed(page);
}

static void color_changed(OvComboColor *, OvColor color, gboolean, gboolean, gboolean, ErrorBarPage *page)
{
    page->color = color;
    if (page->bar)
        page->bar->style->line.color = color;
    changed(page);
}

static void display_changed(OvComboPixmaps *, int display, ErrorBarPage *page)
{
    // The ids in the combo are the enum's own values, as add_display_combo enters them.
    page->display = OvgErrorBarSides(display);
    if (page->bar)
        page->bar->display = page->display;
    changed(page);
}

// ---- The kind of errors

static void show_parts(ErrorBarPage *page, bool shown)
{
    gtk_widget_set_visible(layout_widget(page->gui.get(), "values_box"), shown);
    gtk_widget_set_visible(layout_widget(page->gui.get(), "style_box"), shown);
}

static void add_editors(ErrorBarPage *page)
{
    GtkGrid *grid = GTK_GRID(layout_widget(page->gui.get(), "values_table"));
    // Needs a bar, whose errors_dim tells the dimensions: the errors upwards go in row 0, those
    // downwards in the next dimension and row 1. Editors that exist are kept, so changing from
    // absolute to percent doesn't build them anew.
    for (const int i : {0, 1})
        if (!page->editors[i]) {
            page->editors[i] = ovg_data_allocator_editor(page->dalloc, OVG_DATASET(page->series.get()),
                                                         page->bar->errors_dim + i, OVG_DATA_KIND_VECTOR);
            if (!page->editors[i])
                continue;
            gtk_widget_set_hexpand(page->editors[i], true);
            gtk_widget_show(page->editors[i]);
            gtk_grid_attach(grid, page->editors[i], 1, i, 1, 1);
        }
}

static void remove_bar(ErrorBarPage *page)
{
    // The editors go before the data they edit. Each pointer is cleared before its widget is
    // destroyed, so add_editors can make a new one later.
    for (GtkWidget *&editor : page->editors)
        if (editor)
            gtk_widget_destroy(std::exchange(editor, nullptr));
    // The data has to be cleared while the bar is still there, since only the bar knows its
    // dimensions. Taking the property away first would leave the errors in the series.
    if (page->bar)
        for (const int i : {0, 1})
            ovg_dataset_set_dim(OVG_DATASET(page->series.get()), page->bar->errors_dim + i, nullptr);
    // The first null is the new value, the second ends the list of properties.
    g_object_set(page->series.get(), page->property.c_str(), nullptr, nullptr);
    page->bar = nullptr;
}

static void type_chosen(GtkComboBox *combo, ErrorBarPage *page)
{
    if (!page->series)
        return;
    // The combo's entries must stand in the order of the enum. With nothing selected GTK reports
    // -1, which becomes 0, no error bar.
    const auto type = OvgErrorBarKind(std::clamp(gtk_combo_box_get_active(combo), 0, int(OVG_ERROR_BAR_PERCENT)));
    if (type == OVG_ERROR_BAR_NONE)
        remove_bar(page);
    else {
        if (!page->bar) {
            // The new bar is filled in completely before the series gets it, so the series doesn't
            // see a half-made one. This reference ends with the block.
            const Ref bar(static_cast<OvgErrorBar *>(g_object_new(ovg_error_bar_get_type(), nullptr)));
            bar->display = page->display;
            bar->width = float(page->width);
            bar->style->line.width = float(page->line_width);
            bar->style->line.color = page->color;
            bar->type = type;
            g_object_set(page->series.get(), page->property.c_str(), bar.get(), nullptr);
            // Read back from the series, so that later changes reach the bar it really holds, be
            // it this object or a copy.
            take_bar(page);
        }
        // The series didn't take the bar, so there is nothing to edit.
        if (!page->bar)
            return;
        // Also reached with a bar that was there before; then only its kind changes, and looks and
        // data stay.
        page->bar->type = type;
        add_editors(page);
    }
    show_parts(page, page->bar.get());
    changed(page);
}

// ---- The page

static void add_display_combo(ErrorBarPage *page, bool horizontal)
{
    const std::string direction = horizontal ? "h" : "v";
    GtkWidget *combo = ov_combo_pixmaps_new(4);
    const auto add = [combo](const std::string &name, int id, const char *tip) {
        ov_combo_pixmaps_add_icon(reinterpret_cast<OvComboPixmaps *>(combo),
                                  ("quadrel-bar-" + name + "-symbolic").c_str(), id, tip);
    };
    // The direction is part of the icon's name: "h" and "plus" give "hplus". The empty choice
    // looks the same both ways and has no letter.
    add("none", OVG_ERROR_BAR_NO_SIDE, _("No error bar displayed"));
    add(direction + "plus", OVG_ERROR_BAR_POSITIVE, _("Positive error bar displayed"));
    add(direction + "minus", OVG_ERROR_BAR_NEGATIVE, _("Negative error bar displayed"));
    add(direction + "both", OVG_ERROR_BAR_BOTH, _("Full error bar displayed"));
    // Selected before the handler is connected, so that opening the page isn't taken for a change
    // by the user. The other widgets below follow the same order.
    ov_combo_pixmaps_select_id(reinterpret_cast<OvComboPixmaps *>(combo), page->display);
    g_signal_connect(combo, "changed", G_CALLBACK(display_changed), page);
    gtk_widget_set_halign(combo, GTK_ALIGN_START);
    gtk_widget_show(combo);
    gtk_grid_attach(GTK_GRID(layout_widget(page->gui.get(), "style_table")), combo, 1, 0, 1, 1);
}

static void add_color_combo(ErrorBarPage *page)
{
    GtkWidget *combo =
        ov_combo_color_new(nullptr, _("Automatic"), OV_COLOR_BLACK, ov_color_group_fetch("color", nullptr));
    auto *colors = reinterpret_cast<OvComboColor *>(combo);
    ov_combo_color_set_instant_apply(colors, false);
    ov_combo_color_set_allow_alpha(colors, true);
    ov_combo_color_set_color(colors, page->color);
    g_signal_connect(combo, "color_changed", G_CALLBACK(color_changed), page);
    gtk_widget_set_halign(combo, GTK_ALIGN_START);
    gtk_widget_show(combo);
    gtk_grid_attach(GTK_GRID(layout_widget(page->gui.get(), "style_table")), combo, 1, 3, 1, 1);
    // The combo is made here in code, so its label is tied to it here as well; the label's
    // shortcut key then leads to the combo.
    gtk_label_set_mnemonic_widget(GTK_LABEL(layout_widget(page->gui.get(), "color_label")), combo);
}

GtkWidget *ovg_error_bar_prefs(OvgSeries *series, const char *property, bool horizontal, OvgDataAllocator *dalloc,
                               QdlCmdContext *cc)
{
    g_return_val_if_fail(IS_OVG_SERIES(series), nullptr);
    // Owned here until the end, so the early return below frees it.
    auto page = std::make_unique<ErrorBarPage>();
    page->gui = qdl_glade_xml_new(cc, "ovg-error-bar-prefs.ui", nullptr, nullptr);
    if (!page->gui)
        return nullptr;
    page->series = series;
    page->property = property;
    page->dalloc = dalloc;
    // Needs the series and the property's name, both set above. An existing bar then replaces the
    // defaults in the record before any widget reads them.
    take_bar(page.get());
    if (const OvgErrorBar *bar = page->bar.get()) {
        page->display = bar->display;
        page->color = bar->style->line.color;
        page->width = bar->width;
        page->line_width = bar->style->line.width;
    }
    const auto widget = [&](const char *id) { return layout_widget(page->gui.get(), id); };
    add_display_combo(page.get(), horizontal);
    add_color_combo(page.get());
    const auto fill_spin = [&](const char *id, double value, void (*handler)(GtkSpinButton *, ErrorBarPage *)) {
        gtk_spin_button_set_value(GTK_SPIN_BUTTON(widget(id)), value);
        g_signal_connect(widget(id), "value_changed", G_CALLBACK(handler), page.get());
    };
    fill_spin("width", page->width, width_changed);
    fill_spin("line_width", page->line_width, line_width_changed);
    GtkWidget *kinds = widget("category_combo");
    // Set before its handler is connected; otherwise type_chosen would run while the page is still
    // being built.
    gtk_combo_box_set_active(GTK_COMBO_BOX(kinds), page->bar ? page->bar->type : OVG_ERROR_BAR_NONE);
    g_signal_connect(kinds, "changed", G_CALLBACK(type_chosen), page.get());
    // Without a bar there are no dimensions to edit yet; type_chosen adds the editors when it
    // makes one.
    if (page->bar)
        add_editors(page.get());
    show_parts(page.get(), page->bar.get());

    GtkWidget *root = widget("ovg_error_bar_prefs");
    // Hands the record over to the root widget, whose end deletes it. The handlers connected above
    // hold the same pointer and rely on this.
    g_signal_connect(root, "destroy", G_CALLBACK(+[](GtkWidget *, ErrorBarPage *page) { delete page; }),
                     page.release());
    return root;
}
