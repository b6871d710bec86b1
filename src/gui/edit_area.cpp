/*
 * Builds the row with the name box, the buttons and the edit line, and turns what is done there
 * into a jump or a step of editing. The handlers keep nothing themselves: they get the
 * WorkbookControlGUI, which also holds the widgets made here. Those of the name box, the formula
 * button and the edit line ask whether a cell is being edited, then start or finish that, and go
 * no further when it is refused. The entry in wbcg->edit_line has to exist before edit_area_new is
 * called.
 */
#include "gui/edit_area.h"

#include "core/command/name_box.h"
#include "core/formula/dep_container.h"
#include "core/formula/dependent.h"
#include "core/formula/expr.h"
#include "core/sheet/cell_store.h"
#include "core/value/cell_name.h"
#include "core/workbook/summary.h"
#include "core/workbook/workbook.h"
#include "gui/keyboard.h"
#include "widgets/entry_width.h"
#include "widgets/expr_entry.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

// ---- The name box

static void go_to_place(GtkEntry *entry, WorkbookControlGUI *wbcg)
{
    const std::string place = gtk_entry_get_text(entry); // the box shows where the cursor is once the keys have left it
    // What was being typed into a cell is accepted before the cursor leaves it. If it is refused,
    // there is no jump, and the edit goes on.
    if (wbcg_is_editing(wbcg) && !wbcg_edit_finish(wbcg, WBC_EDIT_ACCEPT))
        return;
    if (!wbcg_edit_guru_refuses(wbcg)) // the dialog is for the cells where it began
        wb_control_parse_and_jump(wbcg, place.c_str());
    // The keys go back to the sheet also when the dialog kept the jump from happening.
    wbcg_return_keys(wbcg);
    wb_view_selection_desc(wbcg->wb_view, true, wbcg);
}

static GtkWidget *place_entry_new(WorkbookControlGUI *wbcg)
{
    GtkWidget *entry = gtk_entry_new();
    gtk_widget_set_tooltip_text(entry, _("A cell or a name to go to"));
    atk_object_set_name(gtk_widget_get_accessible(entry), _("Cell or name"));
    // The last cell has the highest column and row, so its name is as long as any. Half its width
    // is added for longer names: 60 pixels become 90.
    const char *last_cell = cell_coord_name(SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1);
    entry_set_text_width(entry, text_width(entry, last_cell) * 3 / 2);
    g_signal_connect(entry, "activate", G_CALLBACK(go_to_place), wbcg);
    entry_is_replaced(entry);
    return entry;
}

// ---- The buttons

static void reject(WorkbookControlGUI *wbcg)
{
    wbcg_edit_finish_in_place(wbcg, WBC_EDIT_REJECT);
}
static void accept(WorkbookControlGUI *wbcg)
{
    wbcg_edit_finish_in_place(wbcg, WBC_EDIT_ACCEPT);
}

// A formula that is there already is kept, and anything else gives way to a lone "=". In
// "=SUM(A1)", of 8 letters, the text cursor goes to 7, before the parenthesis; after a new "=" it
// stands at 1. If the edit can't start, the entry stays untouched.
static void begin_formula(WorkbookControlGUI *wbcg)
{
    if (wbcg_is_editing(wbcg))
        return;
    GtkEntry *entry = wbcg_get_entry(wbcg);
    const bool is_formula = gtk_entry_get_text(entry)[0] == '=';
    if (!wbcg_edit_start(wbcg, !is_formula, true))
        return;
    // The assignment is part of the argument, so `unfilled` is set before the entry tells its
    // listeners of the change.
    if (!is_formula)
        gtk_entry_set_text(entry, (wbcg->edit_line.unfilled = "=").c_str());
    // Within the last parenthesis, or after the sign.
    gtk_editable_set_position(GTK_EDITABLE(entry), gtk_entry_get_text_length(entry) - (is_formula ? 1 : 0));
}

// Equal parts of formulas become one, to see how much that would save.
static void share_expressions(const Workbook *wb)
{
    // One sharer serves all sheets, so that equal parts are found across them too. It has to live
    // until its counts are read.
    const Owned<ExprTreeSharer, expr_tree_sharer_destroy> sharer(expr_tree_sharer_new());
    for (const Sheet *sheet : wb->sheets)
        sheet_each_record(sheet, whole_sheet, [&](Cell *cell) {
            // The cells take what the sharer returns: this changes the workbook's expressions, and
            // doesn't merely count them.
            if (cell_has_expr(cell))
                cell->base.expression = expr_tree_sharer_share(sharer.get(), cell->base.expression);
        });
    int nodes_in, nodes_stored;
    expr_tree_sharer_counts(sharer.get(), &nodes_in, &nodes_stored);
    g_warning("Nodes in: %d, nodes stored: %d.", nodes_in, nodes_stored);
}

// For engineers: what the levels of the command line ask for.
static void dump_state(WorkbookControlGUI *wbcg)
{
    const Workbook *wb = wb_control_workbook(wbcg);
    if (quadrel_debugging > 3)
        summary_info_dump(workbook_metadata(wb));
    if (dependency_debugging > 0) {
        printf("Dependencies\n");
        qdl_dep_container_dump(wbcg_cur_sheet(wbcg)->deps);
    }
    if (expression_sharing_debugging > 0)
        share_expressions(wb);
}

static GtkWidget *add_button(WorkbookControlGUI *wbcg, GtkWidget *box, const char *icon, const char *tooltip,
                             void (*clicked)(WorkbookControlGUI *))
{
    GtkWidget *button = gtk_button_new_from_icon_name(icon, GTK_ICON_SIZE_BUTTON);
    gtk_button_set_relief(GTK_BUTTON(button), GTK_RELIEF_NONE);
    gtk_widget_set_tooltip_text(button, tooltip);
    if (tooltip)
        atk_object_set_name(gtk_widget_get_accessible(button), tooltip);
    // Without focus of its own, a clicked button doesn't take the keys away from the text that is
    // being typed.
    gtk_widget_set_can_focus(button, false);
    // Swapped, so that the handler gets `wbcg` as its first argument and needs no other.
    g_signal_connect_swapped(button, "clicked", G_CALLBACK(clicked), wbcg);
    gtk_container_add(GTK_CONTAINER(box), button);
    return button;
}

// ---- The edit line

// A click into it begins to edit the cell.
static gboolean edit_line_entered(GtkWidget *, GdkEvent *, WorkbookControlGUI *wbcg)
{
    // False lets GTK go on with its own handling of the focus. If the cell can't be edited, the
    // focus goes back to the sheet.
    if (!wbcg_is_editing(wbcg) && !wbcg_edit_start(wbcg, false, true))
        wbcg_focus_cur_scg(wbcg);
    return false;
}

// A text that is dropped there is typed into the cell.
static void text_dropped(GtkWidget *entry, GdkDragContext *context, int, int, GtkSelectionData *, guint, guint time,
                         WorkbookControlGUI *wbcg)
{
    // This runs before the entry's own handler, which inserts the text once the cell is being
    // edited.
    if (wbcg_is_editing(wbcg) || wbcg_edit_start(wbcg, false, true))
        return;
    // With the entry's handler kept out, nobody else would end the drag. It is reported as failed,
    // and the source is not to delete its data.
    g_signal_stop_emission_by_name(entry, "drag-data-received");
    gtk_drag_finish(context, false, false, time);
}

GtkWidget *edit_area_new(WorkbookControlGUI *wbcg)
{
    GtkWidget *area = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
    gtk_style_context_add_class(gtk_widget_get_style_context(area), "quadrel-bar");
    wbcg->selection_descriptor = place_entry_new(wbcg);
    gtk_container_add(GTK_CONTAINER(area), wbcg->selection_descriptor);

    wbcg->cancel_button = add_button(wbcg, area, "process-stop-symbolic", _("Reject what was typed"), reject);
    wbcg->ok_button = add_button(wbcg, area, "object-select-symbolic", _("Accept what was typed"), accept);
    wbcg->func_button = add_button(wbcg, area, "quadrel-equal-symbolic", _("Type a formula"), begin_formula);
    // Nothing has been typed yet that could be accepted or rejected.
    gtk_widget_set_sensitive(wbcg->cancel_button, false);
    gtk_widget_set_sensitive(wbcg->ok_button, false);
    // Each part of dump_state asks for its own level: a general level of 10 brings the button and
    // the summary, a dependency level of 1 alone just the dependencies.
    if (quadrel_debugging > 9 || dependency_debugging > 0 || expression_sharing_debugging > 0)
        add_button(wbcg, area, "dialog-information-symbolic", nullptr, dump_state);

    // The edit line is a box around the entry proper: the box is packed, but name and signals
    // belong to the entry within.
    GtkWidget *line = GTK_WIDGET(static_cast<GtkBox *>(wbcg->edit_line.entry));
    atk_object_set_name(gtk_widget_get_accessible(GTK_WIDGET(wbcg_get_entry(wbcg))), _("Contents of the cell"));
    g_signal_connect(wbcg_get_entry(wbcg), "focus-in-event", G_CALLBACK(edit_line_entered), wbcg);
    g_signal_connect(wbcg_get_entry(wbcg), "drag-data-received", G_CALLBACK(text_dropped), wbcg);
    // Packed from the end and expanding, the line gets all the width that the name box and the
    // buttons leave.
    gtk_box_pack_end(GTK_BOX(area), line, true, true, 0);
    gtk_widget_set_hexpand(area, true);
    gtk_widget_show_all(area);
    return area;
}
