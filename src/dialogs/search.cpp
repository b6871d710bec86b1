/*
 * Searches the cells and lists the matches, so that people can go through them while they edit the
 * sheet. A search replaces the matches and tells the lazy list how many rows it has; the texts are
 * made when a row is drawn. Moving the cursor in the list leads to cursor_changed, which goes to
 * the cell or says why it can't. The notebook has one page for what to look for and one for the
 * matches, and turning it decides whether the dialog takes ranges from the sheet.
 */
#include "base/text.h"
#include "core/formula/range_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/followed_range.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet.h"
#include "core/value/cell_name.h"
#include "core/workbook/selection.h"
#include "dialogs/dialogs.h"
#include "dialogs/search_fields.h"
#include "gui/cell_editing.h"
#include "gui/keyboard.h"
#include "gui/range_selection.h"
#include "gui/sheet_tabs.h"
#include "widgets/lazy_list.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

namespace
{

// The cells may change, move or go meanwhile: a match is where its cell is now, looked at anew whenever its row is drawn.
struct Match {
    // Held by pointer, so that the followed range keeps its address when the vector grows. It
    // yields no place once the cell is gone.
    std::unique_ptr<FollowedRange> cell;
    SearchLocus locus;
};

struct SearchDialog : SearchFields {
    // The index of a match is its row in the list, so the two must change together.
    std::vector<Match> matches;
    Ref<QuadrelLazyList> list;

    void search();
    void cursor_changed();
    void go_back() { move(-1); }
    void go_on() { move(1); }

    void move(int rows);
    int row() const; // of the cursor; -1: none
    void show_cell(int row, int column, GValue *value) const;
    GtkTreeView *view() const { return GTK_TREE_VIEW(widget("matches")); }
};

// The order of the columns in the list, all of them text.
enum Column { SHEET, CELL, TYPE, CONTENT, COLUMN_COUNT };

} // namespace

// The place of the match goes before the type of the cell: a match in a result is called that,
// whatever the result is.
static const char *type_of(const Match &match, const Cell *cell)
{
    if (match.locus != SRL_CONTENTS)
        return match.locus == SRL_VALUE ? _("Result") : _("Comment");
    // Tested before the value, because a cell with a formula has a value as well.
    if (cell && cell_has_expr(cell))
        return _("Expression");
    // A cell that is missing or has no value counts as empty and ends at the default.
    switch (cell && cell->value ? cell->value->type : VALUE_EMPTY) {
    case VALUE_STRING:
        return _("String");
    case VALUE_INTEGER:
        return _("Integer");
    case VALUE_FLOAT:
        return _("Number");
    default:
        return _("Other value");
    }
}

static std::string content_of(const Match &match, const GlobalRange &place, const Cell *cell)
{
    // Comments are found by position and can belong to an empty place, so this comes before the
    // test for a cell.
    if (match.locus == SRL_COMMENT) {
        const auto *comment = static_cast<QdlComment *>(cell_has_comment_pos(place.sheet, &place.range.start));
        const char *text = comment ? cell_comment_text_get(comment) : nullptr;
        return text ? text : "";
    }
    if (!cell)
        return "";
    // For a formula such as =1+1, a match in the result shows 2, one in the contents what was
    // typed.
    return match.locus == SRL_VALUE ? cell_get_shown_text(cell) : cell_get_entered_text(cell);
}

void SearchDialog::show_cell(int index, int column, GValue *value) const
{
    const Match &match = matches[size_t(index)];
    const auto place = match.cell->get();
    // The row of a deleted cell stays blank. It isn't taken out, which would shift the rows behind
    // it away from their matches.
    if (!place)
        return;
    const CellPos &pos = place->range.start;
    const Cell *cell = sheet_cell_get(place->sheet, pos.col, pos.row);
    switch (column) {
    case SHEET:
        g_value_set_string(value, place->sheet->name_unquoted.c_str());
        break;
    case CELL:
        g_value_set_string(value, cell_coord_name(pos.col, pos.row));
        break;
    case TYPE:
        g_value_set_string(value, type_of(match, cell));
        break;
    default:
        g_value_set_string(value, content_of(match, *place, cell).c_str());
    }
}

// The path is null when there is no cursor. Otherwise it is the caller's to free, and in a list
// without children its first index is the row.
int SearchDialog::row() const
{
    GtkTreePath *path;
    gtk_tree_view_get_cursor(view(), &path, nullptr);
    const Owned<GtkTreePath, gtk_tree_path_free> owned(path);
    return path ? gtk_tree_path_get_indices(path)[0] : -1;
}

// Why the cursor doesn't go to a match: the list alone shows what is there. Empty: it goes.
static std::string hidden_by(const std::optional<GlobalRange> &match)
{
    // The first reason that applies is given, and the order matters: without a place there is no
    // sheet to ask.
    if (!match)
        return _("The cell is gone.");
    const Sheet *sheet = match->sheet;
    const CellPos &pos = match->range.start;
    if (!sheet->visibility)
        return text_printf(_("The sheet \"%s\" is hidden."), sheet->name_unquoted.c_str());
    // Rows are counted from 0 inside and from 1 for people, so row 4 is shown as 5.
    return sheet_row_is_filtered(sheet, pos.row) ? text_printf(_("A filter hides row %d."), pos.row + 1) : "";
}

void SearchDialog::cursor_changed()
{
    const int at = row(), last = int(matches.size()) - 1;
    // With three matches, the first row allows only Next, the last only Previous and the middle
    // one both. Without a cursor the row is -1, and both are off.
    gtk_widget_set_sensitive(widget("prev_button"), at > 0);
    gtk_widget_set_sensitive(widget("next_button"), at >= 0 && at < last);
    const bool is_match = at >= 0 && at <= last;
    const auto place = is_match ? matches[size_t(at)].cell->get() : std::nullopt;
    const std::string reason = is_match ? hidden_by(place) : "";
    gtk_label_set_text(GTK_LABEL(widget("not_shown")), reason.c_str());
    // The label is already set here, so the reason for staying, or its absence, is seen in either
    // case.
    if (!is_match || !reason.empty())
        return;
    const GtkWidget *guru = wbcg_edit_get_guru(wbcg);
    // Typing is finished only if no other dialog has the sheet. If what was typed can't be
    // accepted, the sheet stays where it is.
    if ((guru && guru != dialog) || !wbcg_finish_typing(wbcg)) // another dialog is for the cell where it began
        return;
    // The sheet is changed first, because the view asked for below is that of the current one.
    if (wbcg_cur_sheet(wbcg) != place->sheet)
        wb_view_sheet_focus(wbcg->wb_view, place->sheet);
    sv_go_to(wb_control_cur_sheet_view(wbcg), place->range);
    // Noted after the move, so that it is the selection of the match and not the one before.
    known_selection = selection_to_string(wb_control_cur_sheet_view(wbcg), true);
}

// Goes by 1 or -1 and passes over deleted cells: from row 4, with 5 and 6 deleted, it goes on to
// 7. If no match is left in that direction, the cursor stays. Matches that are merely hidden
// aren't passed over, and cursor_changed says why they can't be seen.
void SearchDialog::move(int rows)
{
    int target = row() + rows;
    while (target >= 0 && target < int(matches.size()) && !matches[size_t(target)].cell->get())
        target += rows; // it was deleted
    if (target < 0 || target >= int(matches.size()))
        return;
    gtk_widget_grab_focus(GTK_WIDGET(view()));
    tree_view_select_row(view(), target);
}

// Without what everybody knows: their sheet is the one that is shown.
static std::string searched_ranges(const SearchReplace &request)
{
    std::string names;
    for (const OwnedValue &value : global_range_list_parse(request.curr_sheet, request.range_text.c_str())) {
        Range range;
        range_init_value(&range, value.get());
        const Sheet *sheet = value->v_range.a.sheet;
        // Ranges on the current sheet are named without it and the others with it, as in "A1:B2,
        // Sheet2!C3".
        names += names.empty() ? "" : ", ";
        names += OwnedText(global_range_name(sheet == request.curr_sheet ? nullptr : sheet, &range)).get();
    }
    return names;
}

// Reads the fields and replaces the old matches with the new ones. If the fields can't be read,
// the old matches and their list stay.
void SearchDialog::search()
{
    SearchReplace request;
    if (!read(request, false))
        return;
    // The list is emptied before the matches, since show_cell uses a row as an index without
    // testing it. For the same reason the new number of rows is set after the matches are in
    // place.
    quadrel_lazy_list_set_rows(list.get(), 0);
    matches.clear();
    // One more than this is asked for: if 100,001 are found there are more than can be listed, and
    // the extra one is dropped.
    constexpr size_t MOST = 100'000;
    std::vector<SearchFilterResult> found =
        search_filter_matching(request, search_collect_candidates(request, request.curr_sheet, MOST + 1));
    const bool is_cut = found.size() > MOST;
    if (is_cut)
        found.resize(MOST);
    for (const SearchFilterResult &match : found)
        matches.push_back(
            {std::make_unique<FollowedRange>(match.ep.sheet, Range{match.ep.eval, match.ep.eval}), match.locus});
    quadrel_lazy_list_set_rows(list.get(), int(matches.size()));
    // A search that gave up can't say that there is nothing. It has its own message, and the flag
    // is read after the filter has run.
    set_shown("nothing_found", matches.empty() && !request.comp_search.gave_up);
    gtk_label_set_text(GTK_LABEL(widget("nothing_found")),
                       request.scope == SRS_RANGE
                           ? text_printf(_("Nothing was found in %s."), searched_ranges(request).c_str()).c_str()
                           : _("Nothing was found."));
    set_shown("more_found", is_cut);
    set_shown("given_up", request.comp_search.gave_up);

    auto *notebook = GTK_NOTEBOOK(widget("notebook"));
    // This turns the page through page_turned, which lets go of the sheet before the first match
    // is shown.
    gtk_notebook_set_current_page(notebook, gtk_notebook_page_num(notebook, widget("matches_tab")));
    gtk_widget_grab_focus(GTK_WIDGET(view()));
    if (!matches.empty())
        tree_view_select_row(view(), 0);
    // Selecting the first row has led here already. With no matches there is no row to select, and
    // this call turns the buttons off and clears the old reason.
    cursor_changed();
    gtk_window_present(GTK_WINDOW(dialog)); // Enter may have come from the sheet
}

// People leave the dialog open while they correct what it has found: beside the matches, the cells are theirs. Its other page
// takes a range.
static void page_turned(GtkNotebook *, GtkWidget *page, guint, SearchDialog *dialog)
{
    WorkbookControlGUI *wbcg = dialog->wbcg;
    // The handler runs before the notebook has turned, so the new page is taken from the argument
    // and not from the notebook.
    const bool shows_matches = page == dialog->widget("matches_tab");
    // Lets go of the sheet only if this dialog holds it; another dialog's hold isn't touched. A
    // selection of a range under way is stopped before that.
    if (shows_matches && wbcg_edit_get_guru(wbcg) == dialog->dialog) {
        if (wbcg->rangesel)
            scg_rangesel_stop(wbcg->rangesel, false);
        wbcg_edit_detach_guru(wbcg);
        wbcg_stay_on_page(wbcg); // a click on a tab had turned the page alone
    } else if (!shows_matches && !wbcg_edit_get_guru(wbcg) && wbcg_finish_typing(wbcg)) {
        // The sheet is taken again only if no other dialog has it and what was being typed could
        // be finished.
        wbcg_edit_attach_guru_with_unfocused_rs(wbcg, dialog->dialog, dialog->range);
        dialog->take_selection(); // people have worked on since the last search
    }
}

// What is typed or pasted beside the matches is the next thing to look for, also behind Ctrl+F, which would search the list itself.
static gboolean typed(GtkWidget *, GdkEventKey *event, SearchDialog *dialog)
{
    // Keys such as the arrows have no character and give 0. That isn't printable, so they stay
    // with the list, as does the space.
    const gunichar letter = gdk_keyval_to_unicode(event->keyval);
    // Shift isn't among these, so capitals count as plain typing.
    const guint modifiers = event->state & (GDK_CONTROL_MASK | GDK_MOD1_MASK);
    // Ctrl must be held without Alt. Lower case is compared, so Caps Lock makes no difference.
    const auto is_with_ctrl = [&](gunichar key) {
        return modifiers == GDK_CONTROL_MASK && g_unichar_tolower(letter) == key;
    };
    const bool is_find = is_with_ctrl('f');
    if (!is_find && !is_with_ctrl('v') && (modifiers || !g_unichar_isgraph(letter)))
        return false;
    gtk_notebook_set_current_page(GTK_NOTEBOOK(dialog->widget("notebook")), 0);
    gtk_widget_grab_focus(dialog->search_text); // which marks what was looked for last
    // Ctrl+F has done its work by moving the focus and isn't passed on. A letter or Ctrl+V goes to
    // the entry, where it replaces the marked text.
    return is_find || gtk_widget_event(dialog->search_text, reinterpret_cast<GdkEvent *>(event));
}

// Of fixed height and width: a million matches aren't measured.
static void add_column(GtkTreeView *view, const char *title, int column, int width)
{
    GtkCellRenderer *renderer = gtk_cell_renderer_text_new();
    // Line breaks within a cell would make its row taller; in this mode a text stays on one line
    // and is cut with an ellipsis.
    g_object_set(renderer, "single-paragraph-mode", true, "ellipsize", PANGO_ELLIPSIZE_END, nullptr);
    GtkTreeViewColumn *added = gtk_tree_view_column_new_with_attributes(title, renderer, "text", column, nullptr);
    // The fixed height mode of the view demands this of each of its columns.
    gtk_tree_view_column_set_sizing(added, GTK_TREE_VIEW_COLUMN_FIXED);
    gtk_tree_view_column_set_fixed_width(added, width);
    gtk_tree_view_column_set_resizable(added, true);
    gtk_tree_view_append_column(view, added);
}

void dialog_search(WorkbookControlGUI *wbcg)
{
    auto *dialog =
        window_dialog_new<SearchDialog>(wbcg, {"search-dialog", "search.ui", "search_dialog", "sect-data-modify"});
    if (!dialog)
        return;
    dialog->make_entries();
    // The list calls this for a single field when it needs it, so a long list costs no texts in
    // advance.
    dialog->list = Ref(
        quadrel_lazy_list_new([dialog](int row, int column, GValue *value) { dialog->show_cell(row, column, value); },
                              std::vector<GType>(COLUMN_COUNT, G_TYPE_STRING)));
    GtkTreeView *view = dialog->view();
    add_column(view, _("Sheet"), SHEET, 80);
    add_column(view, _("Cell"), CELL, 60);
    add_column(view, _("Type"), TYPE, 80);
    add_column(view, _("Content"), CONTENT, 180);
    // Set after the columns, all of which have a fixed width by now, as this mode requires.
    gtk_tree_view_set_fixed_height_mode(view, true);
    gtk_tree_view_set_model(view, GTK_TREE_MODEL(dialog->list.get()));

    // The view's own search would take the letters that the handler below sends to the search
    // field.
    gtk_tree_view_set_enable_search(view, false);
    g_signal_connect(view, "key-press-event", G_CALLBACK(typed), dialog);
    dialog->on<&SearchDialog::cursor_changed>(view, "cursor-changed");
    // Enter in the list goes to the next match. The result of true ends the signal, so the view's
    // own handling doesn't follow.
    static constexpr auto enter = +[](GtkTreeView *, gboolean, SearchDialog *dialog) -> gboolean {
        dialog->go_on();
        return true; // a double click chooses its row, and no more
    };
    g_signal_connect(view, "select-cursor-row", G_CALLBACK(enter), dialog);
    dialog->clicked<&SearchDialog::go_back>("prev_button");
    dialog->clicked<&SearchDialog::go_on>("next_button");
    dialog->clicked<&SearchDialog::search>("search_button");
    // Before the first search there is nothing to move through; cursor_changed turns the buttons
    // on later.
    gtk_widget_set_sensitive(dialog->widget("prev_button"), false);
    gtk_widget_set_sensitive(dialog->widget("next_button"), false);
    dialog->set_shown("nothing_found", false);
    dialog->set_shown("more_found", false);
    dialog->set_shown("given_up", false);
    // The dialog opens on the page that takes ranges, so it is attached to the sheet at once. Page
    // turns are answered from the next line on.
    wbcg_edit_attach_guru_with_unfocused_rs(wbcg, dialog->dialog, dialog->range);
    g_signal_connect(dialog->widget("notebook"), "switch-page", G_CALLBACK(page_turned), dialog);
    dialog->show();
    gtk_widget_grab_focus(dialog->search_text);
}
