#include "core/command/cmd_replace.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/command/question.h"
#include "core/format/format.h"
#include "core/formula/eval_pos.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/formula/typed_text.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/comment.h"
#include "core/sheet/autofit.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/search.h"
#include "core/sheet/sheet_object.h"
#include "core/style/hyperlink.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

using OwnedMarkup = Owned<PangoAttrList, pango_attr_list_unref>;

namespace
{
struct ReplacedText {
    EvalPos pos;
    bool is_comment;
    std::string old_text, new_text;
    OwnedValue old_value = nullptr; // of a constant: its text may show less than it holds
    bool is_array = false;          // an array formula of one cell, which stays one
    OwnedMarkup markup = nullptr;   // of the new text's letters; or null
    Ref<QdlHLink> old_link = {};    // or null
};

struct CmdSearchReplace : QdlCommand {
    std::vector<ReplacedText> cells; // in the order in which they were changed
    std::vector<std::pair<Sheet *, RangeSizes>> old_sizes;

    size_t kept() const override { return kept_weight(cells); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void autofit();
    void update_sheets(WorkbookControl *wbc) const;
    bool replace_in_cell(const SearchReplace &sr, const EvalPos &pos);
    bool replace_in_comment(const SearchReplace &sr, const EvalPos &pos);
};
} // namespace

void CmdSearchReplace::autofit()
{
    std::vector<std::pair<Sheet *, std::vector<Range>>> changed;
    for (const ReplacedText &change : cells) {
        const EvalPos &pos = change.pos;
        if (change.is_comment)
            continue;
        if (changed.empty() || changed.back().first != pos.sheet)
            changed.push_back({pos.sheet, {}});
        changed.back().second.push_back({pos.eval, pos.eval});
    }
    old_sizes.clear();
    for (const auto &[sheet, ranges] : changed) {
        old_sizes.push_back({sheet, range_sizes_save(sheet, whole_sheet)});
        sheet_autofit(sheet, ranges);
    }
}

// Who looks at one of the changed sheets stays there.
void CmdSearchReplace::update_sheets(WorkbookControl *wbc) const
{
    std::vector<Sheet *> changed;
    for (const ReplacedText &change : cells)
        if (changed.empty() || changed.back() != change.pos.sheet)
            changed.push_back(change.pos.sheet);
    std::ranges::stable_partition(changed, [shown = wb_control_cur_sheet(wbc)](Sheet *s) { return s != shown; });
    for (Sheet *sheet : changed)
        update_after_action(sheet, wbc);
}

static void put_text_into_cell(const ReplacedText &change, const std::string &text)
{
    const auto &[col, row] = change.pos.eval;
    Cell *cell = sheet_cell_fetch(change.pos.sheet, col, row);
    hlink_follow_text(cell, text);
    sheet_cell_set_text(cell, text.c_str(), change.markup.get());
    if (!change.is_array || !cell_has_expr(cell))
        return;
    cell_set_array_formula(change.pos.sheet, col, row, col, row, qdl_expr_ref(cell->base.expression));
    cell_queue_recalc(cell);
}

static void put_text(const ReplacedText &change, const std::string &text)
{
    if (!change.is_comment)
        put_text_into_cell(change, text);
    else if (SheetObject *comment = cell_has_comment_pos(change.pos.sheet, &change.pos.eval))
        cell_comment_text_set(static_cast<QdlComment *>(comment), text.c_str());
    else
        g_warning("Undo/redo broken.");
}

Outcome CmdSearchReplace::redo(WorkbookControl *wbc)
{
    for (const ReplacedText &change : cells)
        put_text(change, change.new_text);
    autofit();
    update_sheets(wbc);
    return Outcome::DONE;
}

Outcome CmdSearchReplace::undo(WorkbookControl *wbc)
{
    for (size_t i = cells.size(); i-- > 0;) {
        const ReplacedText &change = cells[i];
        const CellPos &at = change.pos.eval;
        if (change.old_value)
            sheet_cell_set_value(sheet_cell_fetch(change.pos.sheet, at.col, at.row), value_dup(change.old_value.get()));
        else
            put_text(change, change.old_text);
        if (change.old_link)
            sheet_hlink_set(change.pos.sheet, {at, at}, change.old_link.get());
    }
    for (const auto &[sheet, sizes] : old_sizes)
        range_sizes_restore(sheet, sizes);
    update_sheets(wbc);
    return Outcome::DONE;
}

static bool is_text(const Cell *cell)
{
    return !cell_has_expr(cell) && cell->value && cell->value->type == VALUE_STRING;
}

namespace
{
enum Reading { READ_AS_TEXT, READ_AS_VALUE, READ_AS_FORMULA, READ_WITH_UNKNOWN_NAME };
} // namespace

// What a text would be if it were typed into that cell.
static Reading reading_of(const Cell *cell, const char *text)
{
    ParsePos pos;
    parse_pos_init_cell(&pos, cell);
    const TypedInput input =
        parse_text_value_or_expr(&pos, text, mstyle_get_format(cell_get_mstyle(cell)), cell_date_conv(cell));
    const OwnedExpr expr(input.expr);
    const OwnedValue value(input.value);
    if (expr)
        return expr_unknown_names(expr.get()) != UNKNOWN_NONE ? READ_WITH_UNKNOWN_NAME : READ_AS_FORMULA;
    return value && value->type == VALUE_STRING ? READ_AS_TEXT : READ_AS_VALUE;
}

// Whether a text begins like a formula, but would only be a text in that cell. One that was such a text before, as "=see there",
// stays one, and so does all that stands in a cell for texts. Where 0 becomes "-", nobody means a formula. Where "-" goes, =C1-B1 would
// have a name that doesn't exist.
static bool is_unreadable(const Cell *cell, const char *text)
{
    if (!qdl_expr_char_start_p(text) || (*text != '=' && !cell_has_expr(cell)))
        return false;
    const bool is_for_texts = mstyle_get_format(cell_get_mstyle(cell))->family == FMT_TEXT;
    if (is_text(cell) && (is_for_texts || qdl_expr_char_start_p(cell->value->v_str->str)))
        return false;
    const Reading reading = reading_of(cell, text);
    return reading == READ_AS_TEXT || (reading == READ_WITH_UNKNOWN_NAME && cell_has_expr(cell) &&
                                       expr_unknown_names(cell->base.expression) == UNKNOWN_NONE);
}

// "OD -2.00-0.50" without its "OD " is no sum: only who types begins a formula with a sign.
static bool would_calculate(const Cell *cell, const std::string &text)
{
    return !cell_has_expr(cell) && !text.starts_with('=') && reading_of(cell, text.c_str()) == READ_AS_FORMULA;
}

static int ask(const SearchReplace &sr, const SearchReplaceQuestion &question)
{
    return sr.query_func ? sr.query_func(question) : 0;
}

// What a text that can't be read becomes; none: the cell stays as it is.
static std::optional<std::string> replacement_for_unreadable(const SearchReplace &sr, const std::string &text)
{
    std::string escaped = "=#";
    switch (sr.error_behaviour) {
    case SRE_ERROR: // which names itself
        qdl_strescape(escaped, text);
        return escaped;
    case SRE_STRING:
        return "'" + text;
    case SRE_SKIP:
    case SRE_QUERY:
        return std::nullopt;
    case SRE_FAIL: // found before anything was changed
        g_warn_if_reached();
    }
    return std::nullopt;
}

// The look of the letters that stay; those that are new look like the first that they replace. Null without any.
static OwnedMarkup markup_after(const SearchReplaceCellResult &found)
{
    const StyleFormat *format = found.cell->value ? found.cell->value->fmt : nullptr;
    if (!format || !format->markup)
        return nullptr;
    const auto moved = [&](guint place) {
        size_t shifted = place;
        for (const auto &[begin, removed, added] : found.pieces)
            if (place >= begin + removed)
                shifted += added - removed;
            else if (place > begin)
                return guint(shifted - place + begin + added);
        return guint(shifted);
    };
    OwnedMarkup result(pango_attr_list_new());
    GSList *attributes = pango_attr_list_get_attributes(format->markup);
    for (const GSList *each = attributes; each; each = each->next) {
        auto *attribute = static_cast<PangoAttribute *>(each->data);
        attribute->start_index = moved(attribute->start_index);
        attribute->end_index = moved(attribute->end_index);
        if (attribute->start_index < attribute->end_index)
            pango_attr_list_insert(result.get(), pango_attribute_copy(attribute));
    }
    g_slist_free_full(attributes, GDestroyNotify(pango_attribute_destroy));
    return result;
}

// Answers false when the user stops.
bool CmdSearchReplace::replace_in_cell(const SearchReplace &sr, const EvalPos &pos)
{
    SearchReplaceCellResult found;
    if (!search_replace_cell(sr, pos, true, found) || !found.new_text || cell_is_partial_array(found.cell))
        return true;
    std::string text = *found.new_text;
    if (would_calculate(found.cell, text))
        text.insert(0, "'");
    if (is_unreadable(found.cell, text.c_str())) {
        const std::optional<std::string> instead = replacement_for_unreadable(sr, text);
        if (!instead)
            return true;
        text = *instead;
    } else if (sr.query) {
        const int answer = ask(sr, {SearchReplaceQuestion::CHANGE_CELL, found.cell, pos.sheet, pos.eval,
                                    found.old_text.c_str(), text.c_str()});
        if (answer != 0)
            return answer > 0;
    }
    cells.push_back({pos, false, found.old_text, text,
                     OwnedValue(cell_has_expr(found.cell) ? nullptr : value_dup(found.cell->value)),
                     cell_is_array(found.cell) != nullptr, markup_after(found),
                     Ref<QdlHLink>::share(mstyle_get_hlink(cell_get_mstyle(found.cell)))});
    if (changed_cells.empty() || changed_cells.back().sheet != pos.sheet)
        changed_cells.push_back({pos.sheet, {}, CellGuard(), FILTERED_INCLUDED}); // it has looked by itself
    changed_cells.back().ranges.push_back({pos.eval, pos.eval});
    links->add(found.cell);
    put_text(cells.back(), text);
    return true;
}

bool CmdSearchReplace::replace_in_comment(const SearchReplace &sr, const EvalPos &pos)
{
    SearchReplaceCommentResult found;
    if (!search_replace_comment(sr, pos, true, found) || !found.new_text)
        return true;
    if (sr.query) {
        const int answer = ask(sr, {SearchReplaceQuestion::CHANGE_COMMENT, nullptr, pos.sheet, pos.eval,
                                    found.old_text.c_str(), found.new_text->c_str()});
        if (answer != 0)
            return answer > 0;
    }
    cells.push_back({pos, true, found.old_text, *found.new_text});
    cell_comment_text_set(found.comment, found.new_text->c_str());
    return true;
}

// Where one bad text is to stop everything, all are tried first.
static bool would_fail(const SearchReplace &sr, const std::vector<EvalPos> &positions)
{
    if (sr.error_behaviour != SRE_FAIL)
        return false;
    for (const EvalPos &pos : positions) {
        SearchReplaceCellResult found;
        if (!search_replace_cell(sr, pos, true, found) || !found.new_text ||
            !is_unreadable(found.cell, found.new_text->c_str()))
            continue;
        ask(sr, {SearchReplaceQuestion::UNREADABLE, found.cell, pos.sheet, pos.eval, found.old_text.c_str(),
                 found.new_text->c_str()});
        return true;
    }
    return false;
}

static bool would_change(const SearchReplace &sr, const EvalPos &pos)
{
    SearchReplaceCellResult cell;
    SearchReplaceCommentResult comment;
    return (search_replace_cell(sr, pos, true, cell) && cell.new_text) ||
           (search_replace_comment(sr, pos, true, comment) && comment.new_text);
}

// It changes cells as it asks about them, so it finds out by itself whether it may.
static bool would_change_locked(const SearchReplace &sr, const std::vector<EvalPos> &positions, WorkbookControl *wbc)
{
    return std::ranges::any_of(positions, [&](const EvalPos &pos) {
        if (!pos.sheet->is_protected && !wb_control_view(wbc)->is_protected)
            return false;
        const Range range = {pos.eval, pos.eval};
        return would_change(sr, pos) && cmd_check_range_locked(pos.sheet, &range, wbc);
    });
}

// Takes out what filters hide. Answers the names of the sheets where texts stay for that reason, but for the one that people
// look at: there they see the filter.
static std::string leave_filtered(const SearchReplace &sr, std::vector<EvalPos> &positions, const Sheet *shown)
{
    std::vector<const Sheet *> unseen;
    std::erase_if(positions, [&](const EvalPos &pos) {
        if (!sheet_row_is_filtered(pos.sheet, pos.eval.row))
            return false;
        if (pos.sheet != shown && std::ranges::find(unseen, pos.sheet) == unseen.end() && would_change(sr, pos))
            unseen.push_back(pos.sheet);
        return true;
    });
    std::string names;
    for (const Sheet *sheet : unseen)
        names += (names.empty() ? "\"" : ", \"") + sheet->name_unquoted + "\"";
    return names;
}

Outcome cmd_search_replace(WorkbookControl *wbc, Sheet *sheet, const SearchReplace &sr)
{
    // Filled cells get records of their own when they change.
    constexpr uint64_t SIZE = 4; // of a change with all that undo keeps of it, in cells
    if (cells_exceed_memory(SIZE * search_count_filled_matches(sr, sheet), 0, QDL_CMD_CONTEXT(wbc)))
        return Outcome::REFUSED;
    std::vector<EvalPos> positions = search_collect_candidates(sr, sheet, SHEET_MAX_COLS * SHEET_MAX_ROWS);
    const size_t all = positions.size();
    const std::string unseen = leave_filtered(sr, positions, sheet);
    if (would_fail(sr, positions) || would_change_locked(sr, positions, wbc))
        return Outcome::REFUSED;
    // Asked before: replacing once more would find the new texts, too.
    if (!unseen.empty() &&
        !command_may(wbc, text_printf(_("Filters hide rows of %s. What they hold stays as it is. Replace the rest?"),
                                      unseen.c_str())))
        return Outcome::REFUSED;
    const UndoableChange change(wb_control_workbook(wbc));
    auto cmd = std::make_unique<CmdSearchReplace>();
    cmd->links.emplace();
    for (const EvalPos &pos : positions)
        if (!cmd->replace_in_cell(sr, pos) || !cmd->replace_in_comment(sr, pos))
            break;
    cmd->links->follow();
    cmd->autofit();
    cmd->update_sheets(wbc);
    cmd->descriptor = _("Search and Replace");
    const bool has_changed = !cmd->cells.empty();
    if (has_changed)
        command_register_undo(wbc, std::move(cmd));
    if (sr.comp_search.gave_up)
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                               _("Some texts stay as they are: this pattern takes too long for them."));
    const auto is_part_found = [&](const EvalPos &pos) {
        const Cell *cell = sheet_cell_get(pos.sheet, pos.eval.col, pos.eval.row);
        return cell && cell_is_partial_array(cell) && would_change(sr, pos);
    };
    if (std::ranges::any_of(positions, is_part_found))
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), _("Formulas that fill several cells stay as they are."));
    // Who was asked about each place, or wants formulas that would break to stay, has an answer.
    if (!has_changed && !sr.comp_search.gave_up &&
        std::ranges::none_of(positions, [&](const EvalPos &pos) { return would_change(sr, pos); }))
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                               text_printf(positions.size() < all
                                               ? _("\"%s\" was not found in the rows that are shown.")
                                               : _("\"%s\" was not found."),
                                           sr.search_text.c_str()));
    return Outcome::DONE;
}
