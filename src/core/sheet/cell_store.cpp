/*
 * Keeps the cells of a sheet in pages, walks over them, and puts values, formulas and typed text
 * into them. A cell with a record stands in the page of its column and segment of rows; a constant
 * that fills a range needs no records, so a reader asks for the record first and then for the
 * filling. Walks that may change cells first have records made for such places, while those that
 * just look get a passing cell. Typed text is judged by what stands in and above its cell before
 * it is stored; spans, recalculation and status follow. A cell's position, its flags and the
 * counts of its page must agree, apart from the moment in which cells are shifted.
 */
#include "core/sheet/cell_store.h"

#include "core/format/quantity.h"
#include "core/format/recognise.h"
#include "core/format/typed_date.h"
#include "core/format/typed_number.h"
#include "core/formula/dep_container.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/formula/typed_text.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_update.h"
#include "core/sheet/text_span.h"
#include "core/style/sheet_style.h"
#include "core/style/validation.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <bitset>
#include <map>
#include <ranges>

// ---- Finding, making and removing

Cell *sheet_record_get(const Sheet *sheet, int col, int row)
{
    const auto *page = sheet->cells.page(colrow_segment(row), col);
    return page ? page->cells[row % COLROW_SEGMENT_SIZE] : nullptr;
}

// Makes records for a filled place, although the sheet is const, so that the caller gets a cell
// that lasts. To look without that cost, use sheet_cell_look.
Cell *sheet_cell_get(const Sheet *sheet, int col, int row)
{
    Cell *cell = sheet_record_get(sheet, col, row);
    if (cell || !sheet_filled_value(sheet, col, row))
        return cell;
    sheet_give_records(sheet, {{col, row}, {col, row}});
    return sheet_record_get(sheet, col, row);
}

// What it returns for a filled place comes from `passing` and stands in no page: don't keep it,
// and don't change it in the hope of changing the sheet.
Cell *sheet_cell_look(const Sheet *sheet, int col, int row, PassingCell &passing)
{
    if (Cell *cell = sheet_record_get(sheet, col, row))
        return cell;
    const Value *constant = sheet_filled_value(sheet, col, row);
    return constant ? passing.show(sheet, col, row, constant) : nullptr;
}

// Null just for a place off the sheet, which sheet_cell_new refuses.
Cell *sheet_cell_fetch(Sheet *sheet, int col, int row)
{
    Cell *cell = sheet_cell_get(sheet, col, row);
    return cell ? cell : sheet_cell_new(sheet, col, row);
}

// The place must be free, and a filled one isn't: sheet_cell_add_to_hash refuses a cell where
// sheet_cell_get finds one.
Cell *sheet_cell_new(Sheet *sheet, int col, int row)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(col >= 0, nullptr);
    g_return_val_if_fail(col < SHEET_MAX_COLS, nullptr);
    g_return_val_if_fail(row >= 0, nullptr);
    g_return_val_if_fail(row < SHEET_MAX_ROWS, nullptr);
    Cell *cell = cell_new();
    cell->base.sheet = sheet;
    cell->pos = {col, row};
    cell->value = value_new_empty();
    sheet_cell_add_to_hash(sheet, cell);
    return cell;
}

void sheet_cell_add_to_hash(Sheet *sheet, Cell *cell)
{
    const auto [col, row] = cell->pos;
    g_return_if_fail(col < SHEET_MAX_COLS);
    g_return_if_fail(row < SHEET_MAX_ROWS);
    g_return_if_fail(!(cell->base.flags & CELL_IN_SHEET));
    g_return_if_fail(!sheet_cell_get(sheet, col, row));
    // The records of column and row come first: removal and the spans reach the row through the
    // cell and use it without a check for null.
    sheet_col_fetch(sheet, col);
    sheet_row_fetch(sheet, row);
    if (cell->rendered_value)
        rendered_value_destroy(std::exchange(cell->rendered_value, nullptr));

    auto &page = cell_page_fetch(sheet->cells.segments, col, row);
    page.cells[row % COLROW_SEGMENT_SIZE] = cell;
    // The page's own count tells sheet_cell_remove_from_hash when its last cell has gone; the
    // sheet's count is kept apart from it.
    ++page.count;
    ++sheet->cells.count;
    cell->base.flags |= CELL_IN_SHEET;
    if (sheet_merge_is_corner(sheet, &cell->pos))
        cell->base.flags |= CELL_MERGE_CORNER;
}

// Takes the cell out but doesn't destroy it: it belongs to the caller then, who may add it again
// or pass it to cell_destroy.
void sheet_cell_remove_from_hash(Sheet *sheet, Cell *cell)
{
    g_return_if_fail(cell->base.flags & CELL_IN_SHEET);
    ColRowInfo *row = cell_row_info(cell);
    if (row->spans)
        cell_unregister_span(cell);
    row->needs_respan = true; // a text beside it may flow over its place now
    if (dependent_is_linked(&cell->base))
        dependent_unlink(&cell->base);
    if (cell_is_array(cell))
        cell_set_array_result(cell, nullptr);
    // A reference to the owning pointer in the store, not a copy, so that the reset below leaves
    // null there. Later lookups then find no page, and whoever kept a plain pointer to the page
    // must not use it any more.
    auto &page = sheet->cells.segments[colrow_segment(cell->pos.row)][cell->pos.col];
    page->cells[cell->pos.row % COLROW_SEGMENT_SIZE] = nullptr;
    if (--page->count == 0)
        page.reset();
    --sheet->cells.count;
    // Without CELL_IN_SHEET the cell can be added again. Whether it is the corner of a merge
    // depends on its place, and is found anew then.
    cell->base.flags &= ~(CELL_IN_SHEET | CELL_MERGE_CORNER);
}

// The order matters: spans go first, while the cells are still where the spans expect them; then
// each cell gets its new position, and last the pages move. Between these two steps a cell's
// position and its page disagree, so nothing may look up a cell by its position there.
void sheet_cells_shift(Sheet *sheet, const ColRowShift &shift)
{
    const Range moved = shift.concerned();
    colrow_foreach(sheet->rows, moved.start.row, moved.end.row, [](ColRowInfo *ri) {
        row_destroy_span(ri);
        ri->needs_respan = true;
        return false;
    });
    sheet_each_record(sheet, moved, [&](Cell *cell) {
        if (cell_is_array(cell))
            cell_set_array_result(cell, nullptr);
        if (cell->rendered_value)
            rendered_value_destroy(std::exchange(cell->rendered_value, nullptr));
        int &place = shift.is_cols ? cell->pos.col : cell->pos.row;
        // If the shift's offset at row 7 is 2, the cell gets row 9. The corner flag is then judged
        // by the new position, so the merges must already have been shifted.
        place += shift.offset(place);
        cell->base.flags &= ~CELL_MERGE_CORNER;
        if (sheet_merge_is_corner(sheet, &cell->pos))
            cell->base.flags |= CELL_MERGE_CORNER;
    });
    shift.each_stretch([&](int first, int last, int offset) {
        cell_pages_move(sheet->cells.segments, shift.is_cols, first, last, offset);
    });
}

void sheet_cell_remove(Sheet *sheet, Cell *cell, bool redraw)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(IS_SHEET(sheet));
    if (redraw) {
        // Both calls need the cell in its place, so they come before it is taken out.
        sheet_redraw_cell(cell);
        sheet_flag_status_update_cell(cell);
    }
    // The readers of a marked formula are marked already.
    const bool readers_know = dependent_is_linked(&cell->base) && dependent_needs_recalc(&cell->base);
    // Readers are collected while the cell is still linked and in its place. With
    // recursive_dirty_enabled off none is queued here, and the caller has to see to them.
    if (sheet->workbook->recursive_dirty_enabled && !readers_know)
        for (Dependent *reader : cell_collect_deps(cell))
            dependent_queue_recalc(reader);
    sheet_cell_remove_from_hash(sheet, cell);
    cell_destroy(cell);
}

// ---- Walking

// The columns of one segment of rows in which cells stand.
static int occupied_columns(const CellStore &store, int segment, int start_col, int end_col, uint8_t *cols)
{
    // `cols` needs room for every column asked for, and column numbers must fit into a byte, that
    // is, not exceed 255.
    int count = 0;
    if (size_t(segment) < store.segments.size()) {
        const auto &columns = store.segments[segment];
        // A segment may hold fewer columns than the range. One without any has size 0, so the end
        // becomes -1 and the loop doesn't run.
        end_col = std::min(end_col, int(columns.size()) - 1);
        for (int col = start_col; col <= end_col; ++col)
            if (columns[col])
                cols[count++] = uint8_t(col);
    }
    return count;
}

static bool row_is_passed_over(const ColRowInfo *ri, CellWalkFlags flags)
{
    // A row without a record is never passed over. The two flags differ: one skips whatever isn't
    // seen, the other only what a filter hides.
    return ri &&
           ((flags & CELL_WALK_SKIP_HIDDEN && !ri->is_seen()) || (flags & CELL_WALK_SKIP_FILTERED && ri->filtered));
}

static std::bitset<SHEET_MAX_COLS> hidden_columns(const Sheet *sheet)
{
    std::bitset<SHEET_MAX_COLS> hidden;
    colrow_foreach(sheet->cols, 0, SHEET_MAX_COLS - 1, [&](const ColRowInfo *ci) {
        hidden[ci->pos] = !ci->is_seen();
        return false;
    });
    return hidden;
}

// Every position of a range, also those without a cell.
static Value *visit_positions(Sheet *sheet, CellWalkFlags flags, const Range &range,
                              const std::bitset<SHEET_MAX_COLS> &hidden, const CellWalkHandler &handler)
{
    // One for the whole walk, so a handler must not keep the cell of a filled place after it
    // returns. It comes into play where the caller asked only to look; otherwise the places have
    // records by now.
    PassingCell passing;
    for (int row = range.start.row; row <= range.end.row; ++row) {
        const ColRowInfo *ri = sheet_row_get(sheet, row);
        if (row_is_passed_over(ri, flags))
            continue;
        for (int col = range.start.col; col <= range.end.col; ++col) {
            if (ri && hidden[col]) // a row without a record is visited whole
                continue;
            // The handler gets null where there is neither a record nor a filling. The first
            // result that isn't null ends the walk and is returned.
            if (Value *result = handler(sheet, col, row, sheet_cell_look(sheet, col, row, passing)))
                return result;
        }
    }
    return nullptr;
}

// The existing cells of a range in which some are filled, only to look at.
static Value *look_at_existing(Sheet *sheet, CellWalkFlags flags, const Range &range,
                               const std::bitset<SHEET_MAX_COLS> &hidden, const CellWalkHandler &handler)
{
    Value *result = nullptr;
    int row = -1;
    bool is_passed_over = false;
    sheet_has_cell(sheet, range, [&](Cell *cell) {
        // Asked again whenever the row changes, so it is right in whatever order the cells come,
        // and cheap while they come row by row.
        if (cell->pos.row != row) {
            row = cell->pos.row;
            is_passed_over = row_is_passed_over(sheet_row_get(sheet, row), flags);
        }
        // An empty cell that waits for recalculation isn't skipped: its value may be something
        // else once it is calculated.
        if (is_passed_over || hidden[cell->pos.col] ||
            (flags & CELL_WALK_SKIP_EMPTY && cell_is_empty(cell) && !dependent_needs_recalc(&cell->base)))
            return false;
        result = handler(sheet, cell->pos.col, row, cell);
        return result != nullptr;
    });
    return result;
}

// Returns the handler's first result that isn't null, or null after the last cell. The corners may
// come in any order. Three ways lead through the range: position by position if places without a
// cell count, over records and fillings together if the caller only looks and there are fillings,
// and else page by page over the records.
Value *sheet_foreach_cell_in_range(Sheet *sheet, CellWalkFlags flags, int start_col, int start_row, int end_col,
                                   int end_row, const CellWalkHandler &handler)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(handler != nullptr, nullptr);
    Range range = {{start_col, start_row}, {end_col, end_row}};
    range_normalize(&range);
    range_ensure_sanity(&range);
    const std::bitset<SHEET_MAX_COLS> hidden =
        flags & CELL_WALK_SKIP_HIDDEN ? hidden_columns(sheet) : std::bitset<SHEET_MAX_COLS>();
    // Has to come before the walk over pages below, which sees records alone and would miss every
    // filled place.
    if (!(flags & CELL_WALK_LOOK))
        sheet_give_records(sheet, range);

    if (!(flags & (CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY)))
        return visit_positions(sheet, flags, range, hidden, handler);
    if (flags & CELL_WALK_LOOK && sheet->cells.filled_pages)
        return look_at_existing(sheet, flags, range, hidden, handler);

    // Every cell is looked up when its turn comes: the handler may have removed it, and its whole page with it. Whether it
    // is empty shows without a look at the value, which lies elsewhere in memory: there is but one empty value.
    const Value *const empty = value_new_empty();
    // sheet_cell_add_to_hash gives each cell's row a record, so no cell stands below the last row
    // in use.
    const int last_row = std::min(range.end.row, sheet->rows.max_used);
    for (int row = range.start.row; row <= last_row;) {
        uint8_t cols[SHEET_MAX_COLS];
        const int segment = colrow_segment(row);
        // Found once for each segment: a cell that the handler adds in a column without a page may
        // be missed until the next segment.
        const int count = occupied_columns(sheet->cells, segment, range.start.col, range.end.col, cols);
        // Were a segment 100 rows long, rows 150 to 320 would go in three rounds: 150 to 199, 200
        // to 299, 300 to 320. A segment without pages in these columns has a count of 0 and is
        // left in one step.
        const int segment_end = std::min(last_row, (segment + 1) * COLROW_SEGMENT_SIZE - 1);
        for (; count && row <= segment_end; ++row) {
            if (flags & (CELL_WALK_SKIP_HIDDEN | CELL_WALK_SKIP_FILTERED) &&
                row_is_passed_over(sheet_row_get(sheet, row), flags))
                continue;
            for (int i = 0; i < count; ++i) {
                const int col = cols[i];
                const auto *page = sheet->cells.segments[segment][col].get();
                Cell *cell = page ? page->cells[row % COLROW_SEGMENT_SIZE] : nullptr;
                if (!cell || hidden[col] ||
                    (flags & CELL_WALK_SKIP_EMPTY && (!cell->value || cell->value == empty) &&
                     !dependent_needs_recalc(&cell->base)))
                    continue;
                if (Value *result = handler(sheet, col, row, cell))
                    return result;
            }
        }
        row = segment_end + 1;
    }
    return nullptr;
}

std::vector<EvalPos> sheet_cells(Sheet *sheet, int start_col, int start_row, int end_col, int end_row, bool comments)
{
    g_return_val_if_fail(IS_SHEET(sheet), std::vector<EvalPos>());
    const Range range = {{start_col, start_row}, {end_col, end_row}};
    std::vector<EvalPos> cells;
    sheet_look_at_cells(sheet, range, [&](const Cell *cell) { cells.push_back({cell->pos, sheet, nullptr}); });
    if (comments && !sheet->sheet_objects.empty())
        for (SheetObject *comment : sheet_objects_get(sheet, &range, cell_comment_get_type())) {
            const CellPos pos = sheet_object_get_range(comment)->start;
            // A comment on an existing cell is left out, as its place is in the list already.
            if (PassingCell passing; !sheet_cell_look(sheet, pos.col, pos.row, passing))
                cells.push_back({pos, sheet, nullptr});
        }
    return cells;
}

// Cells that have records but are empty don't count as content, so this can be true where
// sheet_record_get finds cells.
bool sheet_is_region_empty(const Sheet *sheet, const Range *region)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    return !sheet_has_cell(sheet, *region, [](const Cell *cell) { return !cell_is_empty(cell); });
}

bool sheet_is_cell_empty(const Sheet *sheet, int col, int row)
{
    const Value *value = sheet_cell_get_value(sheet, col, row);
    return !value || value->type == VALUE_EMPTY;
}

// Makes no record, and so suits mere reading. The value still belongs to the cell or the filling;
// null means that neither is there.
const Value *sheet_cell_get_value(const Sheet *sheet, int col, int row)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    const Cell *cell = sheet_record_get(sheet, col, row);
    return cell ? cell->value : sheet_filled_value(sheet, col, row);
}

// A cell that stands alone in the last column or row doesn't give the area its beginning.
static int extent_start(int index, int count)
{
    // With 256 columns, 254 and 255 become 0, while 253 stays. get_extent begins its search at
    // count - 2, so a sheet in which nothing was found gets a start of 0, too.
    return index >= count - 2 ? 0 : index;
}

static Range get_extent(const Sheet *sheet, bool spans_and_merges, bool objects)
{
    // Turned inside out, so that the first union sets both corners: the start can only get
    // smaller, the end only larger.
    Range extent = {{SHEET_MAX_COLS - 2, SHEET_MAX_ROWS - 2}, {0, 0}};
    const auto widen = [&](const Range &r) { range_union(&extent, &extent, &r); };
    g_return_val_if_fail(IS_SHEET(sheet), Range());

    // Fillings go before records: calculating their spans may make records, whose spans the walk
    // below then finds. That walk alone wouldn't see a filling without records.
    for (const auto &[filled, constant] : sheet_fillings(sheet, whole_sheet)) {
        if (constant->type == VALUE_EMPTY)
            continue;
        widen(filled);
        // Gives records to those whose texts flow over others.
        if (spans_and_merges && (sheet->display_formulas || !value_is_numeric(constant)))
            rows_calc_spans(const_cast<Sheet *>(sheet), filled.start.row, filled.end.row);
    }
    sheet_each_record(sheet, whole_sheet, [&](const Cell *cell) {
        if (cell_is_empty(cell))
            return;
        widen({cell->pos, cell->pos});
        if (!spans_and_merges)
            return;
        if (const Range *merged = sheet_merge_is_corner(sheet, &cell->pos)) {
            widen(*merged);
            return;
        }
        ColRowInfo *ri = cell_row_info(cell);
        // Old spans would give a wrong width, so they are brought up to date before they are read.
        // A text in column 2 that flows on to column 4 widens the extent to 4.
        if (ri->needs_respan && ri->is_seen())
            row_calc_spans(ri, cell->base.sheet);
        if (const CellSpanInfo *span = ri->spans ? row_span_get(ri, cell->pos.col) : nullptr)
            widen({{span->left, cell->pos.row}, {span->right, cell->pos.row}});
    });
    if (objects)
        for (const SheetObject *so : sheet->sheet_objects)
            widen(so->anchor.cell_bound);

    extent.start = {extent_start(extent.start.col, SHEET_MAX_COLS), extent_start(extent.start.row, SHEET_MAX_ROWS)};
    return extent;
}

Range sheet_get_extent(const Sheet *sheet, bool spans_and_merges)
{
    return get_extent(sheet, spans_and_merges, true);
}

// Asks for no spans and so never calculates any, which sheet_get_extent may do although its sheet
// is const.
Range sheet_get_extent_of_cells(const Sheet *sheet)
{
    return get_extent(sheet, false, false);
}

// ---- Changing contents, with what follows

static void contents_changed(Cell *cell)
{
    // The setters for a single cell end here. sheet_range_set_text doesn't: it queues and flags
    // once for its whole range.
    sheet_cell_calc_span(cell, SPAN_UPDATE_SPANS);
    cell_queue_recalc(cell);
    sheet_flag_status_update_cell(cell);
}

void sheet_cell_set_value(Cell *cell, Value *v)
{
    cell_set_value(cell, v);
    contents_changed(cell);
}

void sheet_cell_set_expr(Cell *cell, QdlExpr *expr)
{
    cell_set_expr(cell, expr);
    contents_changed(cell);
}

// With its own format; null where a formula stands, as a total ends its list.
static const Value *typed_value_at(const Sheet *sheet, int col, int row)
{
    // The row may be -1, when look_before asks what is above row 0. The record is needed besides
    // the value, because only it tells whether a formula stands there.
    const Cell *cell = row >= 0 && row < SHEET_MAX_ROWS ? sheet_record_get(sheet, col, row) : nullptr;
    const Value *value = row >= 0 && row < SHEET_MAX_ROWS ? sheet_cell_get_value(sheet, col, row) : nullptr;
    return value && value->fmt && !(cell && cell_has_expr(cell)) ? value : nullptr;
}

// By which a text is read that is typed there: that of the value there. In a list "12:02" is minutes, too, below 11:45.3 and 1:02:10.5:
// nobody would see that it isn't. Borrowed; null without any.
static StyleFormat *look_before(const Sheet *sheet, const CellPos &pos)
{
    const Validation *rule = mstyle_get_validation(sheet_style_get(sheet, pos.col, pos.row));
    if (rule && rule->type == VALIDATION_TYPE_IN_LIST) // its values are what they are alone
        return nullptr;
    // What stands in the cell itself goes before the list above it, even if its value has no
    // format and the answer is null.
    if (!sheet_is_cell_empty(sheet, pos.col, pos.row))
        return sheet_cell_get_value(sheet, pos.col, pos.row)->fmt;
    StyleFormat *minutes = nullptr;
    int count = 0; // of the times directly above
    // Goes up until it has seen two times and one of them begins with minutes, or until something
    // else comes. With 1:02:10.5 directly above and 11:45.3 over it, the first leaves `minutes`
    // null, the second sets it, and the count of 2 is enough. A single time above gives a count of
    // 1, and so null.
    for (const Value *value; count < 2 || !minutes; ++count) {
        value = typed_value_at(sheet, pos.col, pos.row - count - 1);
        if (!value || !format_is_of_stopwatch(value->fmt))
            break;
        if (!minutes && format_begins_with_minutes(value->fmt))
            minutes = value->fmt;
    }
    return count > 1 ? minutes : nullptr;
}

// What is typed there. "EUR 2026" with nothing above it is a heading, and no amount.
static std::string text_for_cell(const Sheet *sheet, const CellPos &pos, const char *text)
{
    const Value *old = sheet_cell_get_value(sheet, pos.col, pos.row);
    // All must hold: no number is there to be replaced, the format is General, and nothing stands
    // above. In row 0 "EUR 2026" becomes "'EUR 2026"; below a filled cell it stays as typed. The
    // test for row 0 keeps the last one from asking for row -1.
    const bool is_heading = is_currency_with_year(text) && !(old && value_type_is_number(old->type)) &&
                            style_format_is_general(mstyle_get_format(sheet_style_get(sheet, pos.col, pos.row))) &&
                            (pos.row == 0 || sheet_is_cell_empty(sheet, pos.col, pos.row - 1));
    return (is_heading ? "'" : "") + std::string(text);
}

void sheet_cell_set_text(Cell *cell, const char *text, PangoAttrList *markup)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(text != nullptr);
    g_return_if_fail(!cell_is_partial_array(cell));
    // This and look_before judge by the old value, so both must run before cell_set_text replaces
    // it.
    const std::string typed = text_for_cell(cell->base.sheet, cell->pos, text);
    cell_set_text(cell, typed.c_str(), look_before(cell->base.sheet, cell->pos));
    const OwnedFormat format(markup ? style_format_new_markup(markup, true) : nullptr);
    const bool is_plain = !format || format->format == "@"; // no letter has a look of its own
    // Markup goes only to what was read as text: a number or a date keeps the format that it got
    // from reading.
    if (!is_plain && cell->value->type == VALUE_STRING)
        value_set_fmt(cell->value, format.get());
    contents_changed(cell);
}

// The formula for a cell in which some of its references leave the sheet: those become invalid.
static OwnedExpr expr_at_edge(const QdlExpr *expr, Sheet *sheet, const CellPos &pos)
{
    const QdlExprRewriteInfo info = {.kind = QDL_EXPR_REWRITE_RELOCATE, .pos = {pos, sheet, nullptr}};
    return OwnedExpr(qdl_expr_rewrite(expr, &info));
}

static void fill_with_typed(Sheet *sheet, const Range &range, const Value *typed)
{
    // The variants have to be collected before sheet_fill overwrites the old values from which
    // their formats are taken.
    std::vector<std::pair<Range, OwnedValue>> money;
    sheet_look_at_cells(sheet, range, [&](const Cell *cell) {
        OwnedValue own(value_dup(typed));
        value_look_alike(own.get(), cell->value);
        if (own->fmt == typed->fmt)
            return;
        // Despite its name, the place directly above this cell. If the last run ends there with
        // the same format, it grows by one: rows 3, 4 and 5 of a column become one range and a
        // single sheet_fill. If cells come in another order, there are more ranges, with the same
        // result.
        const CellPos below = {cell->pos.col, cell->pos.row - 1};
        if (!money.empty() && money.back().first.end == below && money.back().second->fmt == own->fmt)
            money.back().first.end = cell->pos;
        else
            money.emplace_back(Range{cell->pos, cell->pos}, std::move(own));
    });
    // The plain value goes everywhere first and the variants over it; the other way round they
    // would be lost.
    sheet_fill(sheet, range, typed);
    for (const auto &[part, own] : money)
        sheet_fill(sheet, part, own.get());
}

static void fill_with_formula(Sheet *sheet, const Range &range, QdlExpr *expr)
{
    Range inside = whole_sheet;
    // Narrows `inside` to the positions from which no reference leaves the sheet: one to the
    // column on the left rules out column 0. Cells inside share the expression as it is, and only
    // those outside need a rewritten one.
    qdl_expr_get_boundingbox(expr, &inside);
    for (int row = range.start.row; row <= range.end.row; ++row)
        for (int col = range.start.col; col <= range.end.col; ++col) {
            const bool is_inside = range_contains(&inside, col, row);
            const OwnedExpr cut = is_inside ? nullptr : expr_at_edge(expr, sheet, {col, row});
            cell_set_expr(sheet_cell_fetch(sheet, col, row), cut ? cut.get() : expr);
        }
}

// The text is read as typed at pos->eval, but once for each cell format in the range, and stored
// piece by piece. Where the result is a formula, every cell gets a record; a constant goes in as a
// filling.
void sheet_range_set_text(const ParsePos *pos, const Range *range, const char *text)
{
    g_return_if_fail(pos != nullptr);
    g_return_if_fail(range != nullptr);
    g_return_if_fail(text != nullptr);
    Sheet *sheet = pos->sheet;
    const QdlDateConventions *date_conv = workbook_date_conv(pos->wb);
    // This and the typed text depend on what stands at pos->eval now, so both are settled before
    // the first piece is filled.
    StyleFormat *look = look_before(sheet, pos->eval);
    const std::string typed = text_for_cell(sheet, pos->eval, text);
    // Each cell gets what Enter alone would store there: "1-2" is a text where texts are expected, and else a day.
    std::map<StyleFormat *, std::pair<OwnedValue, OwnedExpr>> read;
    // A piece of style may reach beyond the range, and is cut to it first.
    sheet_style_each_piece(sheet, range, [&](const QdlStyle *style, const Range &piece) {
        Range part;
        if (!range_intersection(&part, range, &piece))
            return;
        StyleFormat *own = mstyle_get_format(style);
        auto &[value, expr] = read[own];
        // Both are null just after `read` has made the entry: this format hasn't come up yet.
        // Later pieces with the same format use what was read then.
        if (!value && !expr) {
            const TypedInput input =
                parse_text_value_or_expr(pos, typed.c_str(), format_for_text(text, own, look, date_conv), date_conv);
            value.reset(input.value);
            expr.reset(input.expr);
            if (value && style_format_is_general(own))
                value_show_hours(value.get());
        }
        if (expr)
            fill_with_formula(sheet, part, expr.get());
        else if (style_format_is_general(own))
            fill_with_typed(sheet, part, value.get());
        else
            sheet_fill(sheet, part, value.get());
    });

    // The fill has also reached the covered cells of merges, which must stay empty: only the
    // corner keeps its content. This has to follow the filling.
    for (const Range &merged : sheet_merge_get_overlap(sheet, range))
        sheet_each_cell(sheet, merged, [&](Cell *cell) {
            if (!(cell->pos == merged.start))
                cell_set_value(cell, value_new_empty());
        });
    sheet_region_queue_recalc(sheet, range);
    sheet_flag_status_update_range(sheet, range);
}

void sheet_flag_status_update_cell(const Cell *cell)
{
    for (SheetView *sv : std::views::reverse(cell->base.sheet->sheet_views))
        sv_flag_status_update_pos(sv, &cell->pos);
}

void sheet_flag_status_update_range(const Sheet *sheet, const Range *range)
{
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        sv_flag_status_update_range(sv, range);
}

// Charts and lists show what they read as its cells do.
static void tell_readers_of_looks(const Sheet *sheet, const Range &range)
{
    if (!sheet->deps)
        return;
    std::vector<Dependent *> told;
    // Readers are only collected here and evaluated when this walk is over. Cells and names are
    // left out, since a change of looks doesn't change their values.
    sheet->deps->readers.each(range, 0, [&](Dependent *reader) {
        Dependent *dep = dependent_to_notify(reader);
        if (!dependent_is_cell(dep) && dependent_type(dep) != DEPENDENT_NAME)
            told.push_back(dep);
    });
    // One reader may turn up several times, and std::unique drops only neighbours that are equal;
    // sorting makes them neighbours, so each is evaluated once.
    std::ranges::sort(told);
    told.erase(std::unique(told.begin(), told.end()), told.end());
    for (Dependent *dep : told) {
        // No value has changed that would have marked the reader, so it is marked here before it
        // is evaluated.
        dep->flags |= DEPENDENT_NEEDS_RECALC;
        dependent_eval(dep);
    }
}

// Call it once the new formats are in place: the readers are evaluated at once, and would else
// show the old ones.
void sheet_flag_format_update_range(const Sheet *sheet, const Range *range)
{
    tell_readers_of_looks(sheet, *range);
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        sv_flag_format_update_range(sv, range);
}
