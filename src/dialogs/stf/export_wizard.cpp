/*
 * Asks which sheets of a workbook go into a text file, in which order and in which format, and
 * returns the answers as export options. The wizard lives on the stack of stf_export_dialog(),
 * which fills the list, connects the signals and runs the dialog. The list store holds both the
 * marks and the order, so options() has only to walk it from top to bottom. Changes of marks,
 * letters or page end in show_state(), which works out afresh what can be pressed. Only next() on
 * the second page sets the result; otherwise none is returned.
 */
#include "core/sheet/cell_store.h"
#include "core/workbook/workbook.h"
#include "dialogs/stf/import_wizard.h"
#include "gui/workbook_control_gui.h"
#include "widgets/charmap_selector.h"
#include "widgets/dialog.h"
#include "widgets/dialog_layout.h"
#include "widgets/fields.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

namespace
{
// Columns of the list store. EXPORT is the mark that the person changes, EXPORTABLE is fixed when
// the list is filled.
enum { EXPORT, NAME, SHEET, EXPORTABLE, COLUMNS };
// One past the nine characters in options(), whose indexes run from 0 to 8; the two have to change
// together.
constexpr int OTHER_SEPARATOR = 9;  // in the combo
// Added to a row number and then clamped in move(), so it has to be large, yet far enough from the
// limit of int for the sum not to overflow.
constexpr int TO_THE_END = 1 << 20; // more rows than there are

struct ExportWizard {
    GtkWidget *widget(const char *id) const { return layout_widget(layout.get(), id); }
    int chosen(const char *id) const { return gtk_combo_box_get_active(GTK_COMBO_BOX(widget(id))); }
    // 0 for an empty entry, which show_state() takes as a missing letter.
    gunichar letter(const char *entry) const { return g_utf8_get_char(gtk_entry_get_text(GTK_ENTRY(widget(entry)))); }
    GtkEntry *quote_entry() const { return GTK_ENTRY(gtk_bin_get_child(GTK_BIN(widget("format_quotechar")))); }
    template <auto function>
    void on(void *object, const char *signal)
    {
        // The lambda captures nothing and so can serve as a C callback, with the method fixed at
        // compile time. Swapping puts the wizard first, and the signal's other arguments are
        // ignored.
        g_signal_connect_data(object, signal, G_CALLBACK(+[](ExportWizard *self) { (self->*function)(); }), this,
                              nullptr, G_CONNECT_SWAPPED);
    }

    bool fill_sheets(const Workbook *wb);
    template <class Function>
    void each_sheet(Function &&function);
    int marked();
    void mark_all(bool mark);
    void toggle(const char *path);
    void move(int by);
    void selection_changed();
    void show_state();
    void separator_changed();
    void next();
    void back();
    StfExportOptions options();

    Ref<GtkBuilder> layout;
    GtkDialog *dialog;
    GtkListStore *sheets;
    GtkTreeView *list;
    CharmapSelector *charsets;
    // exportable counts the sheets with content and stays as fill_sheets() left it. Page 0 is the
    // list of sheets, page 1 the format.
    int exportable = 0, page = 0;
    std::optional<StfExportOptions> result; // once it is finished
};
} // namespace

// ---- Which sheets

template <class Function>
void ExportWizard::each_sheet(Function &&function)
{
    // Visits the rows in their present order. The function may set values in its row but must not
    // remove it, since the same iterator then leads to the next one.
    GtkTreeIter iter;
    auto *model = GTK_TREE_MODEL(sheets);
    for (bool more = gtk_tree_model_get_iter_first(model, &iter); more; more = gtk_tree_model_iter_next(model, &iter)) {
        gboolean is_marked, can_export;
        gpointer sheet;
        gtk_tree_model_get(model, &iter, EXPORT, &is_marked, SHEET, &sheet, EXPORTABLE, &can_export, -1);
        function(&iter, static_cast<Sheet *>(sheet), is_marked, can_export);
    }
}

bool ExportWizard::fill_sheets(const Workbook *wb)
{
    sheets = gtk_list_store_new(COLUMNS, G_TYPE_BOOLEAN, G_TYPE_STRING, G_TYPE_POINTER, G_TYPE_BOOLEAN);
    gtk_tree_view_set_model(list, GTK_TREE_MODEL(sheets));
    // The view holds a reference of its own, so the pointer kept here stays good as long as the
    // view has this model.
    g_object_unref(sheets);
    for (Sheet *sheet : wb->sheets) {
        const Range extent = sheet_get_extent(sheet, true);
        // A sheet without content is listed too, but without a mark and with no way to get one.
        const bool has_content = !sheet_is_region_empty(sheet, &extent);
        GtkTreeIter row;
        gtk_list_store_insert_with_values(sheets, &row, -1, EXPORT, has_content, NAME, sheet->name_unquoted.c_str(),
                                          SHEET, sheet, EXPORTABLE, has_content, -1);
        // With one selected row at a time, the last sheet with content ends up selected.
        if (has_content)
            gtk_tree_selection_select_iter(gtk_tree_view_get_selection(list), &row);
        exportable += has_content;
    }
    return exportable;
}

int ExportWizard::marked()
{
    int count = 0;
    each_sheet([&](GtkTreeIter *, Sheet *, bool is_marked, bool) { count += is_marked; });
    return count;
}

void ExportWizard::mark_all(bool mark)
{
    // Rows without content are passed over, so that the number of marks can reach exportable but
    // not exceed it.
    each_sheet([&](GtkTreeIter *row, Sheet *, bool, bool can_export) {
        if (can_export)
            gtk_list_store_set(sheets, row, EXPORT, mark, -1);
    });
    show_state();
}

void ExportWizard::toggle(const char *path)
{
    GtkTreeIter row;
    gboolean is_marked;
    if (!gtk_tree_model_get_iter_from_string(GTK_TREE_MODEL(sheets), &row, path))
        return;
    gtk_tree_model_get(GTK_TREE_MODEL(sheets), &row, EXPORT, &is_marked, -1);
    // The renderer only reports the click; the check changes on the screen because the store does.
    // Rows that can't be exported don't get here, as their renderer is not activatable.
    gtk_list_store_set(sheets, &row, EXPORT, !is_marked, -1);
    show_state();
}

// Moves the selected row by so many places, at most to an end of the list.
void ExportWizard::move(int by)
{
    GtkTreeModel *model = GTK_TREE_MODEL(sheets);
    GtkTreeIter row;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(list), nullptr, &row))
        return;
    const int from = tree_selection_get_row(gtk_tree_view_get_selection(list)),
              last = gtk_tree_model_iter_n_children(model, nullptr) - 1;
    // With five rows and row 3 selected, TO_THE_END gives 4 and its negative gives 0.
    const int to = std::clamp(from + by, 0, last);
    GtkTreeIter other;
    gtk_tree_model_iter_nth_child(model, &other, nullptr, to);
    // The side depends on the direction. In A B C D, moving B down by one has to put it after C;
    // before C it would stay where it is.
    if (to < from)
        gtk_list_store_move_before(sheets, &row, &other);
    else if (to > from)
        gtk_list_store_move_after(sheets, &row, &other);
    // The same row remains selected, so the selection need not emit "changed" although the row's
    // place is another one.
    selection_changed();
}

void ExportWizard::selection_changed()
{
    const int row = tree_selection_get_row(gtk_tree_view_get_selection(list));
    const int last = gtk_tree_model_iter_n_children(GTK_TREE_MODEL(sheets), nullptr) - 1;
    for (const char *up : {"sheet_up", "sheet_top"})
        gtk_widget_set_sensitive(widget(up), row > 0);
    // Without a selection the row is negative and the four buttons are insensitive; in a list of
    // one row they are as well.
    for (const char *down : {"sheet_down", "sheet_bottom"})
        gtk_widget_set_sensitive(widget(down), row >= 0 && row < last);
}

// ---- The pages

void ExportWizard::show_state()
{
    // Counted anew from the store on each call, so there is no second count to keep in step with
    // the marks.
    const int count = marked();
    gtk_notebook_set_current_page(GTK_NOTEBOOK(widget("text-export-notebook")), page);
    gtk_widget_set_sensitive(widget("sheet_select_all"), count < exportable);
    gtk_widget_set_sensitive(widget("sheet_select_none"), count > 0);
    // A separator from the combo needs no letter, a custom one does. The quote character is
    // required whatever the quoting mode.
    const bool has_letters = (chosen("format_separator") != OTHER_SEPARATOR || letter("format_custom")) &&
                             *gtk_entry_get_text(quote_entry());
    gtk_widget_set_sensitive(widget("button-next"), page == 0 ? count > 0 : has_letters);
    // With a single exportable sheet the dialog starts on the second page, and there is nothing to
    // choose on the first.
    gtk_widget_set_sensitive(widget("button-back"), page == 1 && exportable > 1);
    gtk_button_set_label(GTK_BUTTON(widget("button-next")), page == 0 ? _("_Next") : _("_Finish"));
}

void ExportWizard::separator_changed()
{
    const bool is_custom = chosen("format_separator") == OTHER_SEPARATOR;
    gtk_widget_set_sensitive(widget("format_custom"), is_custom);
    if (is_custom)
        focus_on_entry(GTK_ENTRY(widget("format_custom")));
    // The custom entry counts for the Finish button only while it is in use, so changing the combo
    // can allow or prevent finishing.
    show_state();
}

void ExportWizard::next()
{
    if (page == 0) {
        page = 1;
        show_state();
        gtk_widget_grab_focus(widget("button-next")); // a list would open at Enter
        return;
    }
    // Read from the widgets before the response is sent, as stf_export_dialog() only passes on
    // what is stored here.
    result = options();
    gtk_dialog_response(dialog, GTK_RESPONSE_OK);
}

void ExportWizard::back()
{
    page = 0;
    show_state();
}

StfExportOptions ExportWizard::options()
{
    StfExportOptions made;
    each_sheet([&](GtkTreeIter *, Sheet *sheet, bool is_marked, bool) {
        // The order of the rows becomes the order of the export. The store keeps bare pointers,
        // hence the check before one is handed on.
        if (is_marked && IS_SHEET(sheet))
            made.sheet_list.push_back(sheet);
    });
    // These two tables follow the order of the entries in their combos. The combos are set to
    // their first entry before the dialog runs, so that there is an index to look up.
    static constexpr StfTerminatorType terminators[] = {TERMINATOR_LF, TERMINATOR_CR, TERMINATOR_CRLF};
    static constexpr StfQuotingMode quoting[] = {QUOTING_WHEN_NEEDED, QUOTING_ALWAYS, QUOTING_NEVER};
    made.terminator_type = terminators[chosen("format_termination")];
    made.quoting_mode = quoting[chosen("format_quote")];
    // No table here: the combo's entries have to stand in the order of the enumeration's values.
    made.transliterate_mode = StfTransliterateMode(chosen("format_transliterate"));
    made.format_mode = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(widget("format_preserve")));
    made.quoting_char = g_utf8_get_char(gtk_entry_get_text(quote_entry()));
    const int separator = chosen("format_separator");
    // Index 4, for example, is the comma. A custom letter isn't 0 here, because show_state() keeps
    // Finish insensitive until there is one.
    made.cell_separator = separator == OTHER_SEPARATOR ? letter("format_custom") : gunichar(" \t!:,-|;/"[separator]);
    made.charset = charmap_selector_get_encoding(charsets);
    return made;
}

static void add_columns(ExportWizard *wizard)
{
    GtkCellRenderer *mark = gtk_cell_renderer_toggle_new();
    // Both attributes are read from the row: "active" shows the mark, and "activatable" refuses
    // clicks on sheets without content.
    gtk_tree_view_append_column(wizard->list,
                                gtk_tree_view_column_new_with_attributes(_("Export"), mark, "active", EXPORT,
                                                                         "activatable", EXPORTABLE, nullptr));
    gtk_tree_view_append_column(wizard->list, gtk_tree_view_column_new_with_attributes(
                                                  _("Sheet"), gtk_cell_renderer_text_new(), "text", NAME, nullptr));
    // Dragging rows is left to GTK, which changes the store itself; the exported order follows
    // without further code.
    gtk_tree_view_set_reorderable(wizard->list, true);
    g_signal_connect(
        mark, "toggled",
        G_CALLBACK(+[](GtkCellRenderer *, const char *path, ExportWizard *wizard) { wizard->toggle(path); }), wizard);
}

std::optional<StfExportOptions> stf_export_dialog(QdlCmdContext *window, Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), std::nullopt);
    if (!IS_WORKBOOK_CONTROL_GUI(window))
        return std::nullopt;
    GtkWindow *parent = wbcg_toplevel(WORKBOOK_CONTROL_GUI(window));
    ExportWizard wizard;
    wizard.layout = qdl_glade_xml_new(window, "dialog-stf-export.ui", nullptr, nullptr);
    if (!wizard.layout)
        return std::nullopt;
    wizard.dialog = GTK_DIALOG(wizard.widget("text-export"));
    wizard.list = GTK_TREE_VIEW(wizard.widget("sheet_list"));
    add_columns(&wizard);
    // Needs the list widget set above. The dialog is destroyed by hand, since a toplevel window is
    // not destroyed just because its builder is released.
    if (!wizard.fill_sheets(wb)) {
        gtk_widget_destroy(GTK_WIDGET(wizard.dialog));
        quadrel_notice(parent, GTK_MESSAGE_ERROR, _("This workbook does not contain any exportable content."));
        return std::nullopt;
    }
    // True becomes page 1: with one sheet to export, which is marked already, the choice of sheets
    // is skipped.
    wizard.page = wizard.exportable == 1;
    for (const char *combo : {"format_termination", "format_separator", "format_quote", "format_quotechar"})
        gtk_combo_box_set_active(GTK_COMBO_BOX(wizard.widget(combo)), 0);
    const bool can_transliterate = stf_export_can_transliterate();
    // The first entry when transliteration is possible, otherwise the second, with the combo
    // insensitive so that it stays there.
    gtk_combo_box_set_active(GTK_COMBO_BOX(wizard.widget("format_transliterate")), !can_transliterate);
    gtk_widget_set_sensitive(wizard.widget("format_transliterate"), can_transliterate);
    GtkWidget *charsets = charmap_selector_new(CHARMAP_SELECTOR_FROM_UTF8);
    wizard.charsets = reinterpret_cast<CharmapSelector *>(charsets);
    gtk_grid_attach(GTK_GRID(wizard.widget("format_table")), charsets, 1, 5, 1, 1);
    gtk_widget_show_all(charsets);

    // The callbacks are passed with a leading plus, which makes them function pointers; G_CALLBACK
    // could not cast the lambda objects themselves.
    const auto clicked = [&](const char *id, auto function) {
        g_signal_connect_swapped(wizard.widget(id), "clicked", G_CALLBACK(function), &wizard);
    };
    clicked(
        "sheet_select_all", +[](ExportWizard *self) { self->mark_all(true); });
    clicked(
        "sheet_select_none", +[](ExportWizard *self) { self->mark_all(false); });
    clicked(
        "sheet_up", +[](ExportWizard *self) { self->move(-1); });
    clicked(
        "sheet_down", +[](ExportWizard *self) { self->move(1); });
    clicked(
        "sheet_top", +[](ExportWizard *self) { self->move(-TO_THE_END); });
    clicked(
        "sheet_bottom", +[](ExportWizard *self) { self->move(TO_THE_END); });
    clicked(
        "button-next", +[](ExportWizard *self) { self->next(); });
    clicked(
        "button-back", +[](ExportWizard *self) { self->back(); });
    clicked(
        "cancel_button", +[](ExportWizard *self) { gtk_dialog_response(self->dialog, GTK_RESPONSE_CANCEL); });
    // Connected only after fill_sheets() has selected a row, which is why selection_changed() is
    // called once by hand below.
    wizard.on<&ExportWizard::selection_changed>(gtk_tree_view_get_selection(wizard.list), "changed");
    wizard.on<&ExportWizard::selection_changed>(wizard.sheets, "row-deleted"); // what ends a drag
    wizard.on<&ExportWizard::separator_changed>(wizard.widget("format_separator"), "changed");
    wizard.on<&ExportWizard::show_state>(wizard.widget("format_custom"), "changed");
    wizard.on<&ExportWizard::show_state>(wizard.quote_entry(), "changed");
    gtk_widget_set_sensitive(wizard.widget("format_custom"), false);
    wizard.selection_changed();
    // Has to come before show_state(): a notebook does not switch to a page whose child is hidden,
    // and the dialog may start on the second one.
    gtk_widget_show_all(gtk_dialog_get_content_area(wizard.dialog));
    wizard.show_state();
    gtk_widget_grab_focus(wizard.widget("button-next"));

    quadrel_dialog_run(parent, wizard.dialog);
    // Still empty after a cancel or a closed window, as next() did not get to store anything.
    return std::move(wizard.result);
}
