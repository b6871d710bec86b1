/*
 * Carries out the commands of the Data menu and lists them for the window. Sorting, filters and
 * outlines work out here which table or group the selection means, then pass it to the core; other
 * entries open dialogs or call one function. One menu entry both adds and removes filters:
 * switch_filter() looks for a filter at the cursor, then beside it, and adds one only if neither
 * search succeeds. Outline commands go through act_on_outline(), which may hand them to a dialog
 * to be run from there.
 */
#include "app/actions.h"

#include "core/command/cmd_group.h"
#include "core/command/cmd_hide.h"
#include "core/command/cmd_sort.h"
#include "core/command/text_to_columns.h"
#include "core/file/text_format.h"
#include "core/formula/range_text.h"
#include "core/formula/recalc.h"
#include "core/io/refusal.h"
#include "core/prefs/prefs.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet_update.h"
#include "core/sheet/sort.h"
#include "core/workbook/sheet_view.h"
#include "dialogs/dialogs.h"
#include "gui/file_dialogs.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Sorting by the selected columns, from left to right

static void sort_rows(WorkbookControlGUI *wbcg, bool descending)
{
    const Range *selected = first_selected_range(wbcg, _("Sort"));
    if (!selected)
        return;
    // Copies the range, so that clipping and narrowing it leave the selection as it is.
    SortData data = {wbcg_cur_sheet(wbcg), *selected, {}, true, qdl_app_prefs->sort_default_retain_formats};
    if (!range_clip_to_finite(&data.range, data.sheet))
        return;
    // Keys are counted from the left edge of the range: columns B to D give 0, 1 and 2, all in the
    // same direction. The range must be clipped before its width is used.
    for (int i = 0; i < range_width(&data.range); ++i)
        data.clauses.push_back({i, descending, qdl_app_prefs->sort_default_by_case});
    // The table is settled first, because the heading rows are looked for at its top. Moving the
    // start below them keeps them out of the sort.
    data.range = sort_table(data.sheet, data.range);
    data.range.start.row += sort_heading_rows(data.sheet, data.range);
    (void)cmd_sort(wbcg, std::move(data));
}

// ---- Filters. Adding and removing them isn't undone.

static void remove_filter(QdlFilter *filter)
{
    // Detached from the sheet before it is freed, so the sheet isn't left with a dangling pointer.
    // The caller's pointer is dead afterwards.
    qdl_filter_remove(filter);
    qdl_filter_free(filter);
}

// Of the table that some columns belong to, which may be empty at its end. A heading stands above each of them.
static int last_row_of_table(const Sheet *sheet, Range table)
{
    const int heading = table.start.row;
    // Widens the table over neighbouring headings, so that the end is judged by all its columns.
    // With C selected and headings in A to E, a longer column E counts too. Only this copy of the
    // range widens, not the caller's.
    while (table.start.col > 0 && !sheet_is_cell_empty(sheet, table.start.col - 1, heading))
        --table.start.col;
    while (table.end.col < SHEET_MAX_COLS - 1 && !sheet_is_cell_empty(sheet, table.end.col + 1, heading))
        ++table.end.col;
    // Nothing is left after trimming, so the table ends at its heading; add_filter() then sees a
    // single row and guesses the region instead.
    if (range_trim(sheet, &table, false))
        return heading;
    return last_row_above_totals(sheet, {{table.start.col, heading + 1}, table.end}, heading + 1);
}

// A merged cell that is selected alone is one cell: the lowest one on its left, beside which the table's headings end.
static Range chosen_cells(const Sheet *sheet, const Range &selected)
{
    const Range *merged = sheet_merge_is_corner(sheet, &selected.start);
    if (!merged || *merged != selected)
        return selected;
    // A merged A1:C2 becomes A2.
    const CellPos cell = {selected.start.col, selected.end.row};
    return {cell, cell};
}

static void add_filter(WorkbookControlGUI *wbcg)
{
    const Range *selected = first_selected_range(wbcg, _("Add Filter"));
    if (!selected)
        return;
    Sheet *sheet = wbcg_cur_sheet(wbcg);
    Range region = chosen_cells(sheet, *selected);
    // A range that clipping changed reached past the used part of the sheet, so its last row has
    // to be found. A range that stays the same is taken as selected.
    if (const Range whole = region;
        range_clip_to_finite(&region, sheet) && region != whole) // of whole columns, the table is meant
        region.end.row = last_row_of_table(sheet, region);
    // A single row can't be a table with its heading, so the region around it is guessed. If one
    // row is still all there is, the command is refused before an existing filter is touched.
    if (region.start.row == region.end.row)
        sheet_filter_guess_region(sheet, &region);
    if (region.start.row == region.end.row)
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbcg), _("A filter needs more than one row."));
    else {
        // One that is there already, and that the selection alone didn't touch, would lie below the new one.
        for (QdlFilter *filter : std::vector(sheet->filters))
            if (qdl_filter_overlaps_range(filter, &region))
                remove_filter(filter);
        // Comes after the overlapping filters are gone. The loop runs over a copy of the list,
        // because removing a filter changes the sheet's own.
        qdl_filter_new(sheet, &region);
    }
}

// With the cursor on a note beside a filtered table, on a row added to it, on its totals or on the empty row below, that table's
// filter is meant. Another table gets one of its own, and one of which only some columns had buttons gets them all.
static QdlFilter *filter_beside(const SheetView *sv)
{
    const Range cursor = chosen_cells(sv->sheet, sv->selections.front());
    // Several selected rows name their own table, so add_filter() is left to deal with them.
    if (cursor.start.row != cursor.end.row)
        return nullptr;
    Range around = cursor;
    sheet_filter_guess_region(sv->sheet, &around);
    const Range row = {around.start, {around.end.col, cursor.end.row}};
    const bool is_table = around.start.row != around.end.row && !sheet_is_region_empty(sv->sheet, &row);
    // Without a table, a margin of one cell to the left, right and above is searched, kept within
    // the sheet: D10 gives C9:E10. The row below is left out, so a filter that begins under the
    // cursor isn't taken.
    if (!is_table)
        around = {{std::max(cursor.start.col - 1, 0), std::max(cursor.start.row - 1, 0)},
                  {std::min(cursor.end.col + 1, SHEET_MAX_COLS - 1), cursor.end.row}};
    const auto &filters = sv->sheet->filters;
    const auto found = std::ranges::find_if(filters, [&](const QdlFilter *filter) {
        const Range table = qdl_filter_table(filter), all = qdl_filter_table(filter, true);
        // A filter on B1:C9 inside a table A1:D9 is such a part. It is passed over here, so
        // switch_filter() goes on to add_filter(), which removes it as overlapping before it makes
        // the full one.
        const bool is_part = is_table && table != around && range_contained(&table, &around);
        return range_overlap(&all, &around) && !is_part;
    });
    return found == filters.end() ? nullptr : *found;
}

static void switch_filter(WorkbookControlGUI *wbcg)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbcg);
    QdlFilter *filter = sv_first_selection_in_filter(sv);
    // The neighbourhood is searched only when the selection itself isn't in a filter.
    if (filter || (filter = filter_beside(sv)))
        remove_filter(filter);
    else
        add_filter(wbcg);
    // Reached after adding, removing and a refusal alike.
    workbooks_recalc();
    sheet_update(wbcg_cur_sheet(wbcg));
}

// ---- Outlines

// Acts on columns or on rows, as the selection says; a person decides where it doesn't.
static void act_on_outline(WorkbookControlGUI *wbcg, const char *command_name,
                           std::function<void(WorkbookControlGUI *, bool is_cols)> action)
{
    const Range *r = first_selected_range(wbcg, command_name);
    if (!r)
        return;
    const bool has_whole_rows = range_is_full(r, true), has_whole_columns = range_is_full(r, false);
    // Columns C:E give true and rows 4:7 false. A block such as B2:C5 is neither and the whole
    // sheet is both, so for these the dialog asks and receives the action to run.
    if (has_whole_rows != has_whole_columns)
        action(wbcg, has_whole_columns);
    else if (GtkWidget *dialog = dialog_col_row(wbcg, command_name, std::move(action)))
        gtk_widget_show(dialog);
}

static void show_detail(WorkbookControlGUI *wbcg, bool show)
{
    const char *name = show ? _("Show Detail") : _("Hide Detail");
    act_on_outline(wbcg, name, [name, show](WorkbookControlGUI *wbcg, bool is_cols) {
        // Asked for again rather than captured, since the action may run from the dialog, when the
        // selection can have changed.
        const Range *r = first_selected_range(wbcg, name);
        if (!r)
            return;
        const Sheet *sheet = wbcg_cur_sheet(wbcg);
        const int last = is_cols ? r->end.col : r->end.row, first = is_cols ? r->start.col : r->start.row;
        // A range that can't be grouped any more already is a group. Otherwise the loop looks for
        // a group's button at the last and then the first selected index, and acts if that group
        // isn't yet in the wanted state.
        const bool is_group = !sheet_colrow_can_group(sheet, r, is_cols);
        // Of a closed group only the row with its button can be selected.
        for (const int index : {last, first})
            if (const int end = is_group ? -1 : group_with_button_at(sheet, is_cols, index);
                end >= 0 && sheet_colrow_get_info(sheet, end, is_cols)->hidden == show)
                return (void)cmd_selection_outline_change(wbcg, is_cols, index, INT_MAX);
        // Neither a whole group nor a usable button was selected, so there is nothing to open or
        // close.
        if (!is_group)
            return qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbcg), _("Select all rows or columns of one group first."));
        // With the rows that a filter hides now.
        const ColRowVisList group =
            colrow_get_outline_toggle(wbcg_cur_sheet(wbcg), is_cols, show, is_cols ? r->start.col : r->start.row,
                                      is_cols ? r->end.col : r->end.row);
        (void)cmd_colrow_hide(wbcg, wbcg_cur_sheet(wbcg), is_cols, show ? ColRowVisList() : group,
                              show ? group : ColRowVisList(), name);
    });
}

static void group(WorkbookControlGUI *wbcg, bool group)
{
    // The same path serves both directions; the flag picks the title and tells the command whether
    // to group or to ungroup.
    act_on_outline(wbcg, group ? _("Group") : _("Ungroup"), [group](WorkbookControlGUI *wbcg, bool is_cols) {
        (void)cmd_selection_group(wbcg, is_cols, group);
    });
}

ActionTable data_actions()
{
    // The texts are only marked here and translated when make_action() builds the action. No row
    // names a group, so all stay in ACTIONS_ORDINARY and can't be chosen during editing. The empty
    // second list means that this menu has no toggles.
    return {
        {
            {"DataSort", "view-sort-ascending", N_("_Sort..."), nullptr,
             N_("Sort the selected rows or columns by several keys"), dialog_cell_sort},
            {"DataShuffle", nullptr, N_("Sh_uffle..."), nullptr, N_("Put cells, rows or columns into a random order"),
             dialog_shuffle},
            {"DataValidate", nullptr, N_("_Validate..."), nullptr,
             N_("Choose what may be typed into the selected cells"), with(dialog_cell_format, PAGE_VALIDATION)},
            {"DataTextToColumns", nullptr, N_("_Text to Columns..."), nullptr,
             N_("Part the texts of a column into several columns"),
             [](WorkbookControlGUI *wbcg) { stf_text_to_columns(wbcg, QDL_CMD_CONTEXT(wbcg)); }},
            {"DataConsolidate", nullptr, N_("_Consolidate..."), nullptr, N_("Combine several tables into one"),
             dialog_consolidate},

            {"DataOutlineHideDetail", "quadrel-hide-detail", N_("_Hide Detail"), nullptr, N_("Close an outline group"),
             [](WorkbookControlGUI *wbcg) { show_detail(wbcg, false); }},
            {"DataOutlineShowDetail", "quadrel-show-detail", N_("_Show Detail"), nullptr, N_("Open an outline group"),
             [](WorkbookControlGUI *wbcg) { show_detail(wbcg, true); }},
            {"DataOutlineGroup", "quadrel-group", N_("_Group..."), nullptr, N_("Make the selection an outline group"),
             [](WorkbookControlGUI *wbcg) { group(wbcg, true); }},
            {"DataOutlineUngroup", "quadrel-ungroup", N_("_Ungroup..."), nullptr,
             N_("Take the selection out of its outline group"), [](WorkbookControlGUI *wbcg) { group(wbcg, false); }},

            {"DataAutoFilter", "quadrel-auto-filter", N_("Add _Auto Filter"), nullptr, N_("Add a filter"),
             switch_filter},
            {"DataFilterShowAll", nullptr, N_("_Show All"), nullptr, N_("Show all rows that filters have hidden"),
             [](WorkbookControlGUI *wbcg) { filter_show_all(wbcg_cur_sheet(wbcg)); }},
            {"DataFilterAdvancedfilter", nullptr, N_("Advanced _Filter..."), nullptr,
             N_("Filter rows by criteria in other cells"), dialog_advanced_filter},
            {"DataImportText", "document-open", N_("Import _Text File..."), nullptr, N_("Read tables from a text file"),
             with(gui_file_open, "Quadrel_stf:stf_assistant")},

            {"SortAscending", "view-sort-ascending", N_("Sort Ascending"), nullptr,
             N_("Sort the selected cells, and no others, by their first column, smallest first"),
             [](WorkbookControlGUI *wbcg) { sort_rows(wbcg, false); }},
            {"SortDescending", "view-sort-descending", N_("Sort Descending"), nullptr,
             N_("Sort the selected cells, and no others, by their first column, largest first"),
             [](WorkbookControlGUI *wbcg) { sort_rows(wbcg, true); }},
        },
        {}};
}
