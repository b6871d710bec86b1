/*
 * Opens a window that jumps to a place in the workbook, typed in an entry or picked from a tree of
 * defined names. Typed text goes through a check that enables the button, and the button makes the
 * jump. Selecting a name jumps at once and then writes the place into the entry. The tree is
 * filled once, on opening, so a row can outlast its name, and the name is looked up again before
 * it is used.
 */
#include "core/command/name_box.h"
#include "core/formula/name.h"
#include "core/formula/range_text.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/fields.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <map>

namespace
{

struct GoToDialog : WindowDialog {
    // Created in code and placed in the grid of the layout, so it is kept here and not found by an
    // id.
    GtkWidget *entry = nullptr;

    void text_changed();
    void go();
    void select_row();
};

// The first two are shown, the last two carry pointers. A heading row has no NAMED_EXPR, and a
// name row has no SCOPE.
enum Column { NAME, SCOPE, SHEET, NAMED_EXPR, COLUMN_COUNT };

} // namespace

void GoToDialog::text_changed()
{
    // The text is parsed as seen from the current sheet. Only success matters here, and the value
    // is freed at the end of the scope.
    const OwnedValue range(global_range_parse(wbcg_cur_sheet(wbcg), gtk_entry_get_text(GTK_ENTRY(entry))));
    gtk_widget_set_sensitive(widget("go_button"), bool(range));
}

void GoToDialog::go()
{
    // A copy, because the entry's own string does not outlast a change of its text.
    const std::string place = gtk_entry_get_text(GTK_ENTRY(entry));
    if (wb_control_parse_and_jump(wbcg, place.c_str()))
        gtk_widget_grab_focus(entry); // with its text selected: the next place is typed over it
}

// A name may have been removed in another window.
static bool is_there(const QdlNamedExpr *nexpr, const QdlNamedExprCollection *names)
{
    // The pointer is only compared, not followed, so this works for a name that is gone. A null
    // collection counts as empty.
    return names && std::ranges::any_of(names->names, [&](const auto &entry) { return entry.second == nexpr; });
}

void GoToDialog::select_row()
{
    GtkTreeModel *model;
    GtkTreeIter iter;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(widget("names_view"))), &model,
                                         &iter))
        return;
    Sheet *sheet;
    const QdlNamedExpr *nexpr;
    // Columns that were not set read as null: the sheet for the workbook's rows, the name for
    // headings.
    gtk_tree_model_get(model, &iter, SHEET, &sheet, NAMED_EXPR, &nexpr, -1);
    if (sheet && !IS_SHEET(sheet))
        return;
    if (nexpr && !is_there(nexpr, sheet ? sheet->names : wb_control_workbook(wbcg)->names))
        return;
    if (nexpr) {
        ParsePos pp;
        // A name of a sheet is written as seen from that sheet, a name of the workbook as seen
        // from the current one.
        parse_pos_init_sheet(&pp, sheet ? sheet : wbcg_cur_sheet(wbcg));
        const std::string place = expr_name_as_string(nexpr, &pp, qdl_expr_conventions_default);
        // The entry changes only after a jump that worked. Setting it runs text_changed(), which
        // brings the button up to date.
        if (wb_control_parse_and_jump(wbcg, place.c_str()))
            gtk_entry_set_text(GTK_ENTRY(entry), place.c_str());
    } else if (sheet && sheet->visibility) {
        // Reached from the heading of a sheet. The heading of the workbook has no sheet and does
        // nothing, nor does a sheet whose visibility is zero.
        wb_view_sheet_focus(wbcg->wb_view, sheet);
    }
}

// A row for the scope, and its names below it.
static void add_scope(GtkTreeStore *store, const char *title, Sheet *sheet, const QdlNamedExprCollection *names)
{
    GtkTreeIter scope;
    // Without a parent the row stands at the top level; it then serves as the parent of the names.
    // It is there even when the scope has none.
    gtk_tree_store_insert_with_values(store, &scope, nullptr, -1, SCOPE, title, SHEET, sheet, -1);
    if (!names)
        return;
    // The map puts the names in order, as the store itself does no sorting. Hidden ones are left
    // out.
    std::map<std::string, QdlNamedExpr *> sorted;
    for (const auto &[name, nexpr] : names->names)
        if (!nexpr->hidden)
            sorted[name] = nexpr;
    for (const auto &[name, nexpr] : sorted)
        gtk_tree_store_insert_with_values(store, nullptr, &scope, -1, NAME,
                                          (sheet ? sheet->name_unquoted + "!" + name : name).c_str(), SHEET, sheet,
                                          NAMED_EXPR, nexpr, -1);
}

void dialog_goto_cell(WorkbookControlGUI *wbcg)
{
    auto *dialog =
        window_dialog_new<GoToDialog>(wbcg, {"goto-dialog", "goto.ui", "goto_dialog", "sect-worksheets-viewing"});
    if (!dialog)
        return;
    dialog->entry = gtk_entry_new();
    gtk_widget_set_hexpand(dialog->entry, true);
    gtk_grid_attach(GTK_GRID(dialog->widget("names")), dialog->entry, 1, 0, 1, 1);
    quadrel_editable_enters(dialog->window(), dialog->entry);

    const Ref store(gtk_tree_store_new(COLUMN_COUNT, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_POINTER, G_TYPE_POINTER));
    const Workbook *wb = wb_control_workbook(wbcg);
    add_scope(store.get(), _("Workbook Level"), nullptr, wb->names);
    for (Sheet *sheet : wb->sheets)
        add_scope(store.get(), sheet->name_unquoted.c_str(), sheet, sheet->names);
    auto *view = GTK_TREE_VIEW(dialog->widget("names_view"));
    // The view takes its own reference, so the store lives on when the local one is dropped.
    gtk_tree_view_set_model(view, GTK_TREE_MODEL(store.get()));
    tree_view_add_name_column(view, _("Sheet"), SCOPE, 160);
    tree_view_add_name_column(view, _("Cell"), NAME, 100);
    gtk_tree_view_expand_all(view);
    // Done before select_row() is connected, so that opening the window does not jump anywhere.
    gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(view));

    // Set by hand, since the entry starts empty and has not yet raised a change.
    gtk_widget_set_sensitive(dialog->widget("go_button"), false);
    dialog->on<&GoToDialog::text_changed>(dialog->entry, "changed");
    dialog->on<&GoToDialog::select_row>(gtk_tree_view_get_selection(view), "changed");
    dialog->clicked<&GoToDialog::go>("go_button");
    dialog->show();
    gtk_widget_grab_focus(dialog->entry);
}
