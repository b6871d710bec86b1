/*
 * Builds the pattern and range entries, keeps the scope in step with the cells selected on the
 * sheet, and turns the fields into a search request. make_entries has to come first, since the
 * other two methods use the entries it creates. take_selection can then run again at later
 * selections, and known_selection tells it whether it has run before and whether anything is new.
 * read checks the request and complains at the field that causes the trouble.
 */
#include "dialogs/search_fields.h"

#include "core/formula/range_text.h"
#include "core/sheet/merge.h"
#include "core/workbook/selection.h"
#include "gui/sheet_control_gui.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

static GtkWidget *attach_entry(GtkWidget *grid, GtkWidget *entry)
{
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach(GTK_GRID(grid), entry, 1, 0, 1, 1);
    return entry;
}

// A merged area counts as one cell when it is the whole selection: with B2:C3 merged, B2:C3 alone
// gives true, B2:C3 plus D5 false. The list of selections must not be empty.
static bool is_one_cell_selected(const SheetView *sv)
{
    const Range &first = sv->selections.front(), *merged = sheet_merge_is_corner(sv->sheet, &first.start);
    return sv->selections.size() == 1 && (range_is_singleton(&first) || (merged && range_equal(merged, &first)));
}

void SearchFields::make_entries()
{
    search_text = attach_entry(widget("search_table"), gtk_entry_new());
    quadrel_editable_enters(window(), search_text);
    GtkWidget *entry = attach_entry(widget("scope_table"), qdl_expr_entry_new(wbcg, true));
    range = QDL_EXPR_ENTRY(entry);
    quadrel_editable_enters(window(), entry);
    qdl_expr_entry_set_flags(range, QdlExprEntryFlags(0), QDL_EE_MASK);
    qdl_link_button_and_entry(GTK_TOGGLE_BUTTON(widget("scope_range")), GTK_WIDGET(qdl_expr_entry_get_entry(range)));
    take_selection();
}

// Beside the open dialog people select cells for other reasons, but whole columns hardly ever.
static bool has_whole_columns(const SheetView *sv)
{
    return std::ranges::any_of(sv->selections, [](const Range &r) { return range_height(&r) == SHEET_MAX_ROWS; });
}

// Who corrects what was found goes on in the same range. Beside a column that was chosen, people work in the others.
static bool is_at_work_in(const SheetView *sv, const char *ranges)
{
    const std::vector<OwnedValue> places = global_range_list_parse(sv->sheet, ranges);
    const auto is_column = [sv](const OwnedValue &place) {
        const RangeRef &ref = place->v_range;
        // Last row minus first row of a full column is one less than its height. A reference
        // without a sheet is taken as this one.
        return (!ref.a.sheet || ref.a.sheet == sv->sheet) && ref.b.row - ref.a.row == SHEET_MAX_ROWS - 1;
    };
    // all_of holds for an empty list, hence the first test. With column A as the range, a lone
    // cell C5 passes here; with A1:A9 it has to pass the test below, where each selected area must
    // lie within one of the places.
    return (!places.empty() && is_one_cell_selected(sv) && std::ranges::all_of(places, is_column)) ||
           std::ranges::all_of(sv->selections, [&](const Range &r) {
               const OwnedValue selected(value_new_cellrange_r(sv->sheet, &r));
               return std::ranges::any_of(places, [&](const OwnedValue &place) {
                   return global_range_contained(sv->sheet, selected.get(), place.get());
               });
           });
}

void SearchFields::take_selection()
{
    const SheetView *sv = wb_control_cur_sheet_view(wbcg);
    const std::string selected = selection_to_string(sv, true);
    const bool is_first = known_selection.empty();
    if (selected == known_selection || (!is_first && is_active("scope_workbook")))
        return;
    if (!is_first && is_active("scope_range") && !has_whole_columns(sv) &&
        is_at_work_in(sv, qdl_expr_entry_get_text(range)))
        return;
    // Set only after the early returns, so a selection that was passed over is judged afresh next
    // time.
    known_selection = selected;
    qdl_expr_entry_load_from_text(range, selected.c_str());
    GtkWidget *focus = gtk_window_get_focus(window());
    // On opening, B2:B9 chooses the range. Later on B2:B9 only turns an active range back into the
    // sheet, and it takes a full column to choose the range.
    if (is_first ? !is_one_cell_selected(sv) : has_whole_columns(sv)) // whoever selects a column means that column
        set_active("scope_range", true);
    else if (is_active("scope_range"))
        set_active("scope_sheet", true);
    if (focus) // the range's button has taken it
        gtk_widget_grab_focus(focus);
}

bool SearchFields::read(SearchReplace &request, bool replace)
{
    // The widget is looked up first, so an id that this dialog's layout lacks reads as off.
    const auto is_on = [&](const char *id) { return layout_widget(layout.get(), id) && is_active(id); };
    request.search_text = gtk_entry_get_text(GTK_ENTRY(search_text));
    request.is_regexp = is_active("search_type_regexp");
    request.scope = is_active("scope_workbook") ? SRS_WORKBOOK : is_active("scope_range") ? SRS_RANGE : SRS_SHEET;
    request.range_text = qdl_expr_entry_get_text(range);
    // While cells can be picked, a click on a tab turns the page alone.
    request.curr_sheet = request.scope == SRS_RANGE ? wbcg_cur_sheet(wbcg) : wbcg_shown_scg(wbcg)->sheet;
    request.ignore_case = is_active("ignore_case");
    request.match_words = is_active("match_words");
    request.search_strings = is_active("search_string");
    request.search_other_values = is_active("search_other");
    request.search_expressions = is_active("search_expr");
    request.search_expression_results = !replace && is_on("search_expr_results");
    request.search_comments = is_active("search_comments");
    request.by_row = is_active("row_major");
    if (const auto wrong = search_replace_verify(request, replace)) {
        // The field at fault is found by asking for less: if the request passes with a sheet as
        // scope, the range was wrong; if it passes as a plain search, the replacement was;
        // otherwise it is the pattern. The exchange leaves SRS_SHEET behind, so a request that
        // failed must be read again before use.
        const bool is_range =
            std::exchange(request.scope, SRS_SHEET) == SRS_RANGE && !search_replace_verify(request, replace);
        const bool is_replacement = !is_range && replace && !search_replace_verify(request, false);
        field_complain(is_range         ? GTK_WIDGET(qdl_expr_entry_get_entry(range))
                       : is_replacement ? replace_text
                                        : search_text,
                       wrong->c_str());
        return false;
    }
    // When replacing, search_expression_results was forced to false above, so that box alone
    // doesn't count as a choice.
    if (!request.search_strings && !request.search_other_values && !request.search_expressions &&
        !request.search_expression_results && !request.search_comments) {
        quadrel_notice(window(), GTK_MESSAGE_ERROR, _("You must select some cell types to search."));
        return false;
    }
    return true;
}
