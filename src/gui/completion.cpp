/*
 * Looks for proposals in idle time, a slice per call. The abstract type holds the text and the
 * idle source; its subclass supplies `search_step`, which says whether to be called again. For
 * sheets, two row cursors move away from the edited cell, up and down, and keep their places
 * between slices.
 */
#include "gui/completion.h"

#include "core/sheet/cell.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"

GType complete_get_type()
{
    static const GType type = object_class_register<Complete, CompleteFields, CompleteClass>(
        "Complete", G_TYPE_OBJECT, nullptr, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

void complete_start(Complete *complete, const char *text)
{
    g_return_if_fail(complete != nullptr);
    g_return_if_fail(text != nullptr);
    complete->text = text;
    static constexpr auto step = +[](void *data) -> gboolean {
        return object_class<CompleteClass>(data)->search_step(static_cast<Complete *>(data));
    };
    // A search that is still running isn't started twice: it reads the new text at its next step.
    if (!complete->search)
        complete->search = Timer::idle(step, complete);
}

// ---- Through a column

static constexpr int ROWS_AT_ONCE = 50; // in each direction
static constexpr int FARTHEST = 1024;   // rows between the two ends of the search

namespace
{

struct CompleteSheetFields {
    Sheet *sheet = nullptr;
    int col = 0;
    int up = 0, down = 0; // the rows to look at next; a longer text goes on from here
};
struct CompleteSheet : Complete, CompleteSheetFields {};

} // namespace

static bool proposes(const CompleteSheet *complete, int row)
{
    const Cell *cell = sheet_cell_get(complete->sheet, complete->col, row);
    // Only constant texts are proposed, not results of formulas. The comparison below is exact, so
    // case matters.
    if (!cell || cell_has_expr(cell) || !cell->value || cell->value->type != VALUE_STRING)
        return false;
    const char *text = value_peek_string(cell->value);
    if (!std::string_view(text).starts_with(complete->text))
        return false;
    complete->proposal_fn(text, complete->proposal_data);
    return true;
}

static bool search_column(Complete *base)
{
    auto *complete = static_cast<CompleteSheet *>(base);
    // The size is in bytes: "ab" starts no search, "abc" does.
    if (complete->text.size() <= 2 || !sheet_col_get(complete->sheet, complete->col))
        return false;
    // A match returns before the cursor moves, so a longer text tests that same row again first.
    // Up to 50 rows above come before any below: a match 40 rows up wins over one right beneath.
    for (int i = 0; i < ROWS_AT_ONCE && complete->up >= 0; ++i, --complete->up)
        if (proposes(complete, complete->up))
            return false;
    for (int i = 0; i < ROWS_AT_ONCE && complete->down < SHEET_MAX_ROWS; ++i, ++complete->down)
        if (proposes(complete, complete->down))
            return false;
    // Away from the sheet's edges the distance starts at 2 and grows by 100 a slice: 1002 after
    // ten slices goes on, 1102 after eleven ends the search.
    return complete->down - complete->up <= FARTHEST;
}

static GType complete_sheet_get_type()
{
    static const GType type = object_class_register<CompleteSheet, CompleteSheetFields, CompleteClass>(
        "CompleteSheet", complete_get_type(), [](CompleteClass *klass) { klass->search_step = search_column; });
    return type;
}

Complete *complete_sheet_new(Sheet *sheet, int col, int row, CompleteMatchNotify function, void *data)
{
    auto *complete = static_cast<CompleteSheet *>(g_object_new(complete_sheet_get_type(), nullptr));
    complete->proposal_fn = function;
    complete->proposal_data = data;
    complete->sheet = sheet;
    complete->col = col;
    // The edited row itself is skipped, so the cell can't propose its own old text.
    complete->up = row - 1;
    complete->down = row + 1;
    return complete;
}
