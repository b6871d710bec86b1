/*
 * Builds the menu for a press on cells or on column or row headers, and runs the chosen row's
 * function. One table ties labels to functions and gives each row two sets of bits: where it is
 * shown, and what makes it insensitive. The entry point ends any edit, works out both sets for the
 * present press and selection, and hands them with the table to the pop-up. The choice comes back
 * as an index into the same table.
 */
#include "gui/context_menu.h"

#include "core/command/cmd_cell.h"
#include "core/command/cmd_format.h"
#include "core/command/cmd_hide.h"
#include "core/command/cmd_paste.h"
#include "core/style/style.h"
#include "core/style/style_row.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "gui/workbook_control_gui.h"
#include "widgets/popup_menu.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

static void cut(WorkbookControlGUI *wbcg)
{
    sv_selection_cut(wb_control_cur_sheet_view(wbcg), wbcg);
}

static void copy(WorkbookControlGUI *wbcg)
{
    sv_selection_copy(wb_control_cur_sheet_view(wbcg), wbcg);
}

static void paste(WorkbookControlGUI *wbcg)
{
    cmd_paste_to_selection(wbcg, wb_control_cur_sheet_view(wbcg), PASTE_ALL);
}

static void clear_contents(WorkbookControlGUI *wbcg)
{
    (void)cmd_selection_clear(wbcg, CLEAR_VALUES);
}

// Both choices are template arguments, so that each variant is a plain function without further
// parameters and fits `Row::run`.
template <bool is_cols, bool visible>
static void show(WorkbookControlGUI *wbcg)
{
    (void)cmd_selection_colrow_hide(wbcg, is_cols, visible);
}

static void remove_links(WorkbookControlGUI *wbcg)
{
    // The new style sets nothing but the link, and sets that to null.
    QdlStyle *style = mstyle_new();
    mstyle_set_hlink(style, nullptr);
    (void)cmd_selection_format(wbcg, style, nullptr, _("Remove Hyperlink"));
}

namespace
{
// Bits, to be combined: a press on cells with a link gives 1 + 8 = 9, which shares a bit with rows
// for CELLS and CELLS_WITH_LINK, but none with CELLS_WITHOUT_LINK (16).
enum ShownFor { ALL = 0, CELLS = 1, ROWS = 2, COLUMNS = 4, CELLS_WITH_LINK = 8, CELLS_WITHOUT_LINK = 16 };
enum Obstacle { NO_DIALOG = 1, NOTHING_COPIED = 2, ALL_ROWS_SELECTED = 4, ALL_COLUMNS_SELECTED = 8 };

struct Row {
    const char *label = "", *icon = nullptr; // an empty label: a separator
    void (*run)(WorkbookControlGUI *wbcg) = nullptr;
    ShownFor shown_for = ALL;
    int obstacles = 0; // any of which makes it insensitive
};
} // namespace

// A dialog that isn't there can't be chosen.
static std::vector<Row> menu_rows()
{
    // The dialogs are read anew for each menu, and a null one ends up as a null `run`.
    const WindowDialogs &dialogs = window_dialogs;
    return {
        {N_("Cu_t"), "gtk-cut", cut},
        {N_("_Copy"), "gtk-copy", copy},
        {N_("_Paste"), "gtk-paste", paste},
        {N_("Paste _Special"), nullptr, dialogs.paste_special, ALL, NOTHING_COPIED},
        {},
        {N_("_Insert Cells..."), nullptr, dialogs.insert_cells, CELLS},
        {N_("_Delete Cells..."), "gtk-delete", dialogs.delete_cells, CELLS},
        {N_("_Insert Column(s)"), "Quadrel_ColumnAdd", dialogs.insert_cells, COLUMNS, ALL_COLUMNS_SELECTED},
        {N_("_Delete Column(s)"), "Quadrel_ColumnDelete", dialogs.delete_cells, COLUMNS, ALL_COLUMNS_SELECTED},
        {N_("_Insert Row(s)"), "Quadrel_RowAdd", dialogs.insert_cells, ROWS, ALL_ROWS_SELECTED},
        {N_("_Delete Row(s)"), "Quadrel_RowDelete", dialogs.delete_cells, ROWS, ALL_ROWS_SELECTED},
        {N_("Clear Co_ntents"), "gtk-clear", clear_contents},
        {N_("Edit Co_mment..."), "Quadrel_CommentEdit", dialogs.cell_comment},
        {},
        {N_("_Format Cells..."), "gtk-properties", dialogs.cell_format},
        {N_("Column _Width..."), "Quadrel_ColumnSize", dialogs.col_width, COLUMNS},
        {N_("_Hide"), "Quadrel_ColumnHide", show<true, false>, COLUMNS},
        {N_("_Unhide"), "Quadrel_ColumnUnhide", show<true, true>, COLUMNS},
        {N_("_Row Height..."), "Quadrel_RowSize", dialogs.row_height, ROWS},
        {N_("_Hide"), "Quadrel_RowHide", show<false, false>, ROWS},
        {N_("_Unhide"), "Quadrel_RowUnhide", show<false, true>, ROWS},
        {N_("_Hyperlink"), "Quadrel_Link_Add", dialogs.hyperlink, CELLS_WITHOUT_LINK},
        {N_("Edit _Hyperlink"), "Quadrel_Link_Edit", dialogs.hyperlink, CELLS_WITH_LINK},
        {N_("_Remove Hyperlink"), "Quadrel_Link_Delete", remove_links, CELLS_WITH_LINK},
    };
}

static int obstacles_of(const SheetView *sv)
{
    // This bit is in every result, so a row that carries NO_DIALOG is insensitive whatever is
    // selected.
    int found = NO_DIALOG;
    // Cells that were cut count as not copied, which bars Paste Special; plain Paste names no
    // obstacle and stays available.
    if (qdl_app_clipboard_is_empty() || qdl_app_clipboard_is_cut())
        found |= NOTHING_COPIED;
    for (const Range &r : sv->selections) {
        // A range from the first row to the last leaves no room to insert or delete rows. Each
        // range is tested alone: two that only together cover all rows don't count.
        if (r.start.row == 0 && r.end.row == SHEET_MAX_ROWS - 1)
            found |= ALL_ROWS_SELECTED;
        if (r.start.col == 0 && r.end.col == SHEET_MAX_COLS - 1)
            found |= ALL_COLUMNS_SELECTED;
    }
    return found;
}

static bool has_link(const SheetView *sv)
{
    // One range with a link in it is enough, even if other selected cells have none.
    return std::ranges::any_of(sv->selections,
                               [&](const Range &r) { return sheet_style_region_contains_link(sv->sheet, &r); });
}

void scg_context_menu(SheetControlGUI *scg, const GdkEvent *event, bool is_col, bool is_row)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // What is being typed is stored first, since the commands work on the sheet's cells. If it
    // can't be accepted, no menu opens.
    if (!wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
        return;
    // A column header takes precedence over a row header, and links are looked up only for a press
    // on cells.
    const int pressed = is_col                ? COLUMNS
                        : is_row              ? ROWS
                        : has_link(scg->view) ? CELLS | CELLS_WITH_LINK
                                              : CELLS | CELLS_WITHOUT_LINK;
    const std::vector<Row> rows = menu_rows();
    std::vector<PopupMenuElement> elements;
    // The index is the row's position plus one: Cut gets 1, and Insert Cells, after the first
    // separator, gets 6. Every row must therefore add exactly one element. Rows without a function
    // get 0.
    for (const Row &row : rows)
        elements.push_back({row.label, row.icon, row.shown_for, row.run ? row.obstacles : NO_DIALOG,
                            row.run ? int(elements.size()) + 1 : 0});
    // The closure holds a reference to the control and its own copy of the rows, because the
    // choice may come after this function has returned.
    const auto choose = [scg = Ref<SheetControlGUI>::share(scg), rows](const PopupMenuElement &element) {
        // The commands act on the window's current sheet, so a choice is dropped if the window is
        // gone or shows another sheet by then.
        if (WorkbookControlGUI *wbcg = scg_get_wbcg(scg.get()); wbcg && wbcg_cur_scg(wbcg) == scg.get())
            rows[size_t(element.index) - 1].run(wbcg);
        return true;
    };
    quadrel_create_popup_menu(elements, choose, pressed, obstacles_of(scg->view), event);
}
