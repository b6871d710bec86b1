/*
 * Builds changed copies of expressions when the sheets, names or cells they refer to move, go away
 * or come back. The entry points pass the leaves of a tree to a function that answers a new node,
 * or null where the leaf stays. For `qdl_expr_rewrite` this is `rewrite_leaf`: it lets
 * `follow_leaf` choose the treatment by `info.kind`, then sees to the originals of broken
 * references. References that follow cells go through `Move`, which turns them into absolute
 * places, moves those and writes them as seen from where the expression will stand. A repair later
 * swaps originals back in by their change number, and `qdl_expr_as_it_was` mixes an old tree with
 * the present one for an undo.
 */
#include "core/formula/rewrite.h"

#include "core/formula/dependent.h"
#include "core/formula/name.h"
#include "core/formula/other_leaves.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"

// A new node that the caller owns. It has to be a node, since null tells the callers that the leaf
// stays as it is.
static QdlExpr *invalid()
{
    return qdl_expr_new_constant(value_new_error_REF(nullptr));
}

// ---- References that lose a sheet or a workbook

bool rewrite_loses(const QdlExprRewriteInfo &info, const Sheet *sheet)
{
    // A reference that names no sheet loses none, and under any other kind of rewrite the answer
    // is no.
    return sheet && ((info.kind == QDL_EXPR_REWRITE_SHEET && sheet == info.sheet) ||
                     (info.kind == QDL_EXPR_REWRITE_WORKBOOK && sheet->workbook == info.workbook));
}

static QdlExpr *invalidate_range(const RangeRef &range, const QdlExprRewriteInfo &info)
{
    const bool first = rewrite_loses(info, range.a.sheet), second = rewrite_loses(info, range.b.sheet);
    if (!first && !second)
        return nullptr;
    // Here at least one corner is lost, so `first == second` means both. A corner without a sheet
    // has no second sheet to fall back on, and a lost workbook takes the neighbours along.
    if (info.kind == QDL_EXPR_REWRITE_WORKBOOK || !range.a.sheet || !range.b.sheet || first == second)
        return invalid();
    // The range spans several sheets and loses the one at its end.
    RangeRef rest = range;
    // A reference into the copy `rest`, so the assignment below replaces the lost corner's sheet
    // there; its column and row stay.
    Sheet *&end = first ? rest.a.sheet : rest.b.sheet;
    const int other = (first ? rest.b.sheet : rest.a.sheet)->index_in_wb;
    // One step towards the other end. In a range from sheet 1 to sheet 4, losing sheet 1 gives 2
    // to 4, and losing sheet 4 gives 1 to 3. This needs the leaving sheet to have its index still;
    // a negative one ends in #REF!.
    const int neighbour = end->index_in_wb + (end->index_in_wb < other ? 1 : -1);
    const std::vector<Sheet *> &sheets = end->workbook->sheets;
    if (end->index_in_wb < 0 || neighbour < 0 || neighbour >= int(sheets.size()))
        return invalid();
    end = sheets[neighbour];
    return qdl_expr_new_constant(value_new_cellrange_unsafe(&rest.a, &rest.b));
}

static QdlExpr *invalidate_name(const QdlExpr *node, const QdlExprRewriteInfo &info)
{
    const QdlNamedExpr *nexpr = node->name.named_expr;
    // The name goes down with the sheet or workbook it belongs to. One that was already removed is
    // replaced as well, whatever is being lost.
    if (!nexpr->active ||
        (info.kind == QDL_EXPR_REWRITE_SHEET ? nexpr->pos.sheet == info.sheet : nexpr->pos.wb == info.workbook))
        return invalid();
    if (rewrite_loses(info, node->name.sheet_scope)) // written in front of a name that lives on
        return qdl_expr_new_name(node->name.named_expr, nullptr, node->name.workbook_scope);
    return nullptr;
}

// ---- Names that are looked up again, and references that get a sheet

static QdlExpr *look_up_again(const QdlExpr *node, const QdlExprRewriteInfo &info)
{
    // These are copies, so changing `sheet_scope` below leaves the node alone. Without `info.text`
    // every name is looked up again, otherwise just those spelled like it.
    auto [nexpr, sheet_scope, workbook_scope] = node->name;
    if (info.text && strcmp(nexpr->name.c_str(), info.text))
        return nullptr;
    // One that was removed may have outlived its workbook; another one waits for it.
    if (!nexpr->active || !nexpr->pos.wb)
        return nullptr;
    // Where the search starts depends on what was written in front of the name: a copied sheet
    // gives way to the one at `name_pos`, another sheet is searched itself, and any other scope
    // means the workbook of the name. A bare name starts at `name_pos`, unless it belongs to a
    // different workbook.
    ParsePos pos = info.name_pos;
    const bool is_copied = sheet_scope && sheet_scope == info.copied;
    if (is_copied)
        sheet_scope = pos.sheet;
    else if (IS_SHEET(sheet_scope))
        parse_pos_init_sheet(&pos, sheet_scope);
    else if (sheet_scope || workbook_scope)
        pos = {{0, 0}, nullptr, nexpr->pos.wb};
    else if (nexpr->pos.wb !=
             (pos.sheet ? pos.sheet->workbook : pos.wb)) // it came from there, and says so when written
        pos = {{0, 0}, nexpr->pos.sheet, nexpr->pos.wb};
    QdlNamedExpr *meant = expr_name_fetch(&pos, nexpr->name.c_str());
    // A name that isn't found leaves the node as it is. For a copied scope a new node is needed
    // even if the same name is found, because the sheet in front of it has changed.
    return meant && (meant != nexpr || is_copied) ? qdl_expr_new_name(meant, sheet_scope, workbook_scope) : nullptr;
}

static QdlExpr *bring_home(const QdlExpr *node, Sheet *home)
{
    if (node->oper == QDL_EXPR_OP_CELLREF && !node->ref.sheet) {
        CellRef ref = node->ref;
        ref.sheet = home;
        return qdl_expr_new_cellref(&ref);
    }
    if (node->oper != QDL_EXPR_OP_CONSTANT || node->constant->type != VALUE_CELLRANGE ||
        node->constant->v_range.a.sheet)
        return nullptr;
    RangeRef range = node->constant->v_range;
    // The second corner may stay without a sheet: it is then read as on the sheet of the first, as
    // `follow_corners` does.
    range.a.sheet = home;
    return qdl_expr_new_constant(value_new_cellrange_unsafe(&range.a, &range.b));
}

// ---- References that follow a move

QdlExprRelocateInfo relocation_by_shift(Sheet *sheet, const ColRowShift &shift, const Range &within)
{
    const int offset = shift.is_insert ? shift.total() : -shift.total();
    // The result points at `shift`, which therefore has to live as long as the result is used.
    QdlExprRelocateInfo move = {.origin_sheet = sheet, .target_sheet = sheet, .shift = &shift};
    (shift.is_cols ? move.col_offset : move.row_offset) = offset;
    // The shift decides the extent in its own direction, `within` the one across. For columns
    // shifted in rows 5 to 10, the strip has the columns from `concerned` and the rows 5 to 10.
    move.origin = shift.concerned();
    auto &[start, end] = move.origin;
    (shift.is_cols ? start.row : start.col) = shift.is_cols ? within.start.row : within.start.col;
    (shift.is_cols ? end.row : end.col) = shift.is_cols ? within.end.row : within.end.col;
    return move;
}

QdlExprRelocateInfo relocation_off_sheet(Sheet *sheet, const Range &range)
{
    // Offsets as large as the sheet leave no cell a place on it: column 0 would land on
    // SHEET_MAX_COLS, one past the last. `relocated_range` then answers none for what lies wholly
    // in `range`, and such references become #REF!.
    return {.origin = range,
            .origin_sheet = sheet,
            .target_sheet = sheet,
            .col_offset = SHEET_MAX_COLS,
            .row_offset = SHEET_MAX_ROWS};
}

bool relocation_shifts_all(const QdlExprRelocateInfo &move)
{
    // Looks across the direction of the shift. If columns shift in some rows only, a column as
    // such hasn't moved, and `follow_free` must leave its index alone.
    return move.shift && range_is_full(&move.origin, !move.shift->is_cols);
}

CellPos relocation_offset(const QdlExprRelocateInfo &move, const CellPos &pos)
{
    // A block moves by one offset. In a shift the offset depends on the column or row, so it is
    // asked for the position at hand, and the other direction stays at 0.
    if (!move.shift)
        return {move.col_offset, move.row_offset};
    return move.shift->is_cols ? CellPos{move.shift->offset(pos.col), 0} : CellPos{0, move.shift->offset(pos.row)};
}

std::optional<Range> relocated_range(const QdlExprRelocateInfo &move, const Range &range)
{
    Range moved = range;
    auto &[start, end] = moved;
    // A block takes along just those ranges that lie wholly in it: if B2:C3 moves two columns to
    // the right, B2:C3 becomes D2:E3 while B2:D3 stays. `moved` is untouched when the first test
    // fails, and none means that the target is off the sheet.
    if (!move.shift)
        return range_contained(&range, &move.origin) && range_translate(&moved, move.col_offset, move.row_offset)
                   ? std::nullopt
                   : std::optional(moved);
    const Range &strip = move.origin;
    const bool is_cols = move.shift->is_cols;
    // A range that sticks out of the strip sideways would be torn apart, so it stays: with columns
    // shifting in rows 5 to 10, one over rows 3 to 7 keeps its place.
    if (is_cols ? start.row < strip.start.row || end.row > strip.end.row
                : start.col < strip.start.col || end.col > strip.end.col)
        return range;
    // References into `moved`: what is assigned to them below is what gets returned. An empty
    // `run` means that nothing of the range is left.
    int &first = is_cols ? start.col : start.row, &last = is_cols ? end.col : end.row;
    const auto run = move.shift->follow({first, last});
    if (!run)
        return {};
    first = run->first;
    last = run->last;
    return moved;
}

namespace
{

// Both corners of a range, or one cell twice.
struct Corners {
    CellRef a, b;
};

// One move, seen from one expression.
struct Move {
    explicit Move(const QdlExprRewriteInfo &info) : info(info) {}

    // The members are initialised in the order they stand in, and the later ones read the earlier:
    // `expression_offset` needs `expression_moves`, which needs `move` and `in_name`. As `info`
    // and `move` are references, a Move must not outlive the info it was made from.
    const QdlExprRewriteInfo &info;
    const QdlExprRelocateInfo &move = info.relocate;
    const bool in_name = info.kind == QDL_EXPR_REWRITE_RELOCATE_NAME;
    // What isn't a cell stands nowhere, though its references are seen from A1.
    const bool expression_moves = !in_name && !(info.pos.dep && !dependent_is_cell(info.pos.dep)) &&
                                  info.pos.sheet == move.origin_sheet &&
                                  range_contains(&move.origin, info.pos.eval.col, info.pos.eval.row);
    const CellPos expression_offset = expression_moves ? relocation_offset(move, info.pos.eval) : CellPos{0, 0};

    CellPos place(const CellRef &ref) const;
    int follow_free(bool is_cols, int index, bool is_relative) const;
    CellRef seen(const CellRef &ref, const CellPos &place, Sheet *sheet) const;
    std::optional<Corners> follow(const Corners &corners, bool cells_move = true) const;
    std::optional<Corners> follow_corners(const RangeRef &range, bool cells_move = true) const;
    QdlExpr *follow_cell(const CellRef &ref) const;
    QdlExpr *follow_range(const RangeRef &range) const;
    QdlExpr *follow_name(const QdlExpr *node) const;
    QdlExpr *see_original(QdlExpr *original) const;
};

} // namespace

// What a reference means. A name has no place of its own: its relative parts are taken as they are.
CellPos Move::place(const CellRef &ref) const
{
    // The result may lie off the sheet: an offset of -3 seen from column 1 gives -2. `follow`
    // checks for that before it uses the range.
    const CellPos &pos = info.pos.eval;
    return {ref.col_relative && !in_name ? pos.col + ref.col : ref.col,
            ref.row_relative && !in_name ? pos.row + ref.row : ref.row};
}

// The column or row of a corner in a name, where the other corner is an offset, or this one.
int Move::follow_free(bool is_cols, int index, bool is_relative) const
{
    // A relative index in a name is an offset without a place, so it can't follow. An absolute one
    // does when whole columns or rows shift in its direction, and it is held at the last one if it
    // would land beyond.
    const bool follows = !is_relative && relocation_shifts_all(move) && move.shift->is_cols == is_cols;
    return follows ? std::min(move.shift->landing(index), colrow_count(is_cols) - 1) : index;
}

// A reference to this place from where the expression then stands.
CellRef Move::seen(const CellRef &ref, const CellPos &place, Sheet *sheet) const
{
    const CellPos &pos = info.pos.eval;
    const Sheet *expression_sheet = expression_moves ? move.target_sheet : info.pos.sheet;
    // A chart names its own sheet, too: a copy of it on another one goes on to read there.
    const bool is_chart = info.pos.dep && !dependent_is_cell(info.pos.dep);
    // A sheet that was written stays written, even if it is the expression's own. A return from
    // another sheet is different: the way there may have added the name, so it is dropped again
    // where the expression stands on that sheet.
    const bool is_written = ref.sheet && (!move.is_return || move.origin_sheet == move.target_sheet || is_chart);
    // Relative parts are measured from the new place of the expression. If a formula moves from
    // column 2 by 3 to column 5 and reads column 1, which stays, the offset is 1 - 2 - 3 = -4, and
    // 5 - 4 is column 1 again.
    return {is_written || sheet != expression_sheet ? sheet : nullptr,
            ref.col_relative && !in_name ? place.col - pos.col - expression_offset.col : place.col,
            ref.row_relative && !in_name ? place.row - pos.row - expression_offset.row : place.row, ref.col_relative,
            ref.row_relative};
}

// None when all cells between the corners are gone. Without `cells_move` they are where they were.
std::optional<Corners> Move::follow(const Corners &corners, bool cells_move) const
{
    const auto &[a, b] = corners;
    const CellPos first = place(a), second = place(b);
    const bool free_cols = in_name && (a.col_relative || b.col_relative);
    const bool free_rows = in_name && (a.row_relative || b.row_relative);
    Range range = {first, second};
    range_normalize(&range);
    if (free_cols) // it may be any column
        range = {{0, range.start.row}, {SHEET_MAX_COLS - 1, range.end.row}};
    if (free_rows)
        range = {{range.start.col, 0}, {range.end.col, SHEET_MAX_ROWS - 1}};
    // A relative reference can point past an edge of the sheet. It names no cells then, and the
    // callers that rewrite it make it #REF!.
    if (!range_contained(&range, &whole_sheet))
        return {};

    // The sheet of the first corner counts for both, so callers pass corners on one sheet;
    // `follow_corners` splits a range over several.
    Sheet *sheet = a.sheet ? a.sheet : info.pos.sheet;
    cells_move &= sheet == move.origin_sheet;
    // `stays` goes with a shift: `move.shift` is read here without a test. Keeping the corners as
    // written lets a relative reference travel with its expression, so the start must not fall
    // below 0: with an offset of -2, a range from column 1 would start at -1.
    if (info.stays && cells_move) {
        const bool is_relative =
            move.shift->is_cols ? a.col_relative && b.col_relative : a.row_relative && b.row_relative;
        const bool is_on_sheet =
            range.start.col + expression_offset.col >= 0 && range.start.row + expression_offset.row >= 0;
        if (is_relative && is_on_sheet && (*info.stays)(range))
            return corners;
    }
    // Neither side moves, so neither the places nor the offsets to them change.
    if (!cells_move && !expression_moves)
        return corners;
    const std::optional<Range> moved = cells_move ? relocated_range(move, range) : range;
    if (!moved)
        return {};
    // A range that is just partly in the moved area stays on its sheet, even when it was shortened
    // or stretched there.
    Sheet *arrived = cells_move && range_contained(&range, &move.origin) ? move.target_sheet : sheet;
    // The untouched corners let the callers see that nothing changed. If the expression moves, its
    // offsets have to be worked out anew even for cells that stay. With a free direction `range`
    // was widened to the whole sheet, so that it is equal says nothing about an absolute corner.
    if (arrived == sheet && *moved == range && !expression_moves && !free_cols && !free_rows)
        return corners;
    // The corners may be written in any order, so each goes by the edge on which it stood. In
    // D1:B4 the first corner has the last column and the first row, and takes `moved->end.col` and
    // `moved->start.row`.
    const auto follow_corner = [&](const CellRef &ref, const CellPos &pos) {
        const int col = pos.col == range.start.col ? moved->start.col : moved->end.col;
        const int row = pos.row == range.start.row ? moved->start.row : moved->end.row;
        return seen(ref,
                    {free_cols ? follow_free(true, pos.col, ref.col_relative || !cells_move) : col,
                     free_rows ? follow_free(false, pos.row, ref.row_relative || !cells_move) : row},
                    arrived);
    };
    return Corners{follow_corner(a, first), follow_corner(b, second)};
}

// A range over several sheets is left by cells that move on one of them. A sheet that returns takes its place at an end again.
std::optional<Corners> Move::follow_corners(const RangeRef &range, bool cells_move) const
{
    const auto &[a, b] = range;
    CellRef end = b;
    if (!end.sheet)
        end.sheet = a.sheet;
    std::optional<Corners> moved;
    if (end.sheet == a.sheet) {
        moved = follow({a, end}, cells_move);
    } else {
        // An origin sheet without a workbook is one that is outside while its cells go back. Only
        // then do the ends follow the cells; otherwise they are merely seen anew from the
        // expression. Each end is followed as a single cell, since `follow` knows one sheet.
        const bool sheet_returns = cells_move && move.origin_sheet && !move.origin_sheet->workbook;
        const auto first = follow({a, a}, sheet_returns), last = follow({end, end}, sheet_returns);
        if (first && last)
            moved = {first->a, last->a};
    }
    // The sheet was filled in above for the computation. Left in, it would look like a change to
    // `follow_range` and be written into the formula.
    if (moved && !b.sheet)
        moved->b.sheet = nullptr;
    return moved;
}

QdlExpr *Move::follow_cell(const CellRef &ref) const
{
    const std::optional<Corners> moved = follow({ref, ref});
    if (!moved)
        return invalid();
    if (cellref_equal(&moved->a, &ref))
        return nullptr;
    if (!info.latest)
        return qdl_expr_new_cellref(&moved->a);
    // Formulas that come to the same reference share one node. `latest` keeps a hold on it of its
    // own, and the caller gets another one.
    OwnedExpr &latest = *info.latest;
    if (!latest || !cellref_equal(&latest->ref, &moved->a))
        latest.reset(qdl_expr_new_cellref(&moved->a));
    return qdl_expr_ref(latest.get());
}

QdlExpr *Move::follow_range(const RangeRef &range) const
{
    // A sheet in the second corner alone has no meaning here: the check reports it and leaves the
    // node unchanged.
    g_return_val_if_fail(range.a.sheet || !range.b.sheet, nullptr);
    const std::optional<Corners> moved = follow_corners(range);
    if (!moved)
        return invalid();
    if (cellref_equal(&moved->a, &range.a) && cellref_equal(&moved->b, &range.b))
        return nullptr;
    // The position is the one after the move, because the relative parts in `moved` are offsets
    // from there.
    return qdl_expr_new_constant(value_new_cellrange(&moved->a, &moved->b, info.pos.eval.col + expression_offset.col,
                                                     info.pos.eval.row + expression_offset.row));
}

// The names' own expressions follow the cells, so a name goes on to mean what it meant. Only a formula that moves to
// another sheet may find another name there, as if it had been typed there. It goes on to read what moves along.
QdlExpr *Move::follow_name(const QdlExpr *node) const
{
    const QdlNamedExpr *nexpr = node->name.named_expr;
    if (!nexpr->active)
        return invalid();
    if (!expression_moves || move.origin_sheet == move.target_sheet)
        return nullptr;
    // The name as it is found from the target sheet, or null if the node can stay as it is.
    OwnedExpr there(expr_name_on_sheet(node, move.origin_sheet, move.target_sheet, move.target_sheet));
    if (!info.pos.dep) // what may be typed in a cell: the whole list, not its own row
        return there.release();
    const auto cells = expr_name_cells(node, info.pos, leaf_is_single());
    // If the cells that the name gives this formula don't all move along, there is nothing to
    // follow, and the name is taken as it is understood on the target sheet.
    if (!cells || cells->sheet != move.origin_sheet || !range_contained(&cells->read, &move.origin))
        return there.release();
    // Within one workbook the name's own expression follows the cells if all of them move, so the
    // name can stay, provided that the target sheet still finds the same one. Failing any of this,
    // the formula gets a plain reference to the moved cells.
    const bool name_follows = move.origin_sheet->workbook == move.target_sheet->workbook &&
                              range_contained(&cells->all, &move.origin) && (!there || there->name.named_expr == nexpr);
    if (name_follows)
        return there.release();
    return qdl_expr_new_reference(
        *relocated_range(move, cells->read),
        {info.pos.eval.col + expression_offset.col, info.pos.eval.row + expression_offset.row}, cells->by_col,
        cells->by_row);
}

// What a broken reference was, as it is seen from where the expression then stands. It means the same cells: whoever repairs
// it does so when these are where they were.
QdlExpr *Move::see_original(QdlExpr *original) const
{
    if (original->oper == QDL_EXPR_OP_CELLREF) {
        // With `cells_move` false the absolute places stay, and just the offsets and the sheet are
        // written for the expression's new place. If the original points off the sheet, it is kept
        // as it was.
        const auto seen = follow({original->ref, original->ref}, false);
        return seen ? qdl_expr_new_cellref(&seen->a) : qdl_expr_ref(original);
    }
    if (original->oper != QDL_EXPR_OP_CONSTANT)
        return qdl_expr_ref(original);
    OwnedValue value(value_dup(original->constant));
    if (value->type == VALUE_CELLRANGE)
        if (const auto seen = follow_corners(value->v_range, false))
            value->v_range = {seen->a, seen->b};
    // A reference can break more than once, so an original may have an original itself. Each keeps
    // the number of its own change, by which its repair finds it.
    return qdl_expr_new_broken(value.release(), original->original ? see_original(original->original) : nullptr,
                               original->change);
}

// ---- Trees

// What stood some columns to the left stands as many rows above now, whichever of the two directions was absolute. An absolute
// reference means that very cell.
static CellRef turned(const CellRef &ref, const CellPos &from, const CellPos &to)
{
    // If both parts are relative they swap: one column to the left, (-1, 0), becomes one row
    // above, (0, -1). With a relative column -2 and the absolute row 4, seen from row 6, the row
    // lies 2 above; turned to a formula in column 10 it is the absolute column 8, with the
    // relative row -2.
    if (ref.col_relative == ref.row_relative)
        return ref.col_relative ? CellRef{ref.sheet, ref.row, ref.col, true, true} : ref;
    return ref.col_relative ? CellRef{ref.sheet, to.col + ref.row - from.row, ref.col, false, true}
                            : CellRef{ref.sheet, ref.row, to.row + ref.col - from.col, true, false};
}

static bool names_a_cell(const CellRef &ref) // relative ones are seen to when the expression arrives
{
    // Turning can push an absolute part off the sheet: two rows above becomes two columns to the
    // left, which from column 0 is -2. `turn` makes that #REF!.
    return (ref.col_relative || (ref.col >= 0 && ref.col < SHEET_MAX_COLS)) &&
           (ref.row_relative || (ref.row >= 0 && ref.row < SHEET_MAX_ROWS));
}

static QdlExpr *turn(const QdlExpr *node, const CellPos &from, const CellPos &to)
{
    if (node->oper == QDL_EXPR_OP_CELLREF) {
        const CellRef ref = turned(node->ref, from, to);
        return names_a_cell(ref) ? qdl_expr_new_cellref(&ref) : invalid();
    }
    if (node->oper != QDL_EXPR_OP_CONSTANT || node->constant->type != VALUE_CELLRANGE)
        return nullptr;
    const CellRef a = turned(node->constant->v_range.a, from, to), b = turned(node->constant->v_range.b, from, to);
    return names_a_cell(a) && names_a_cell(b) ? qdl_expr_new_constant(value_new_cellrange_unsafe(&a, &b)) : invalid();
}

static bool is_broken_here(const QdlExpr *node, const QdlExprRewriteInfo &info);

static QdlExpr *follow_leaf(const QdlExpr *node, const QdlExprRewriteInfo &info)
{
    switch (info.kind) {
    case QDL_EXPR_REWRITE_REPAIR:
        if (node->oper != QDL_EXPR_OP_CONSTANT || !node->original || node->change != info.change)
            return nullptr;
        // Either way the mark of this change goes: the original returns, or, if the node has since
        // come to mean something else, its present value stays without an original.
        return is_broken_here(node, info) ? qdl_expr_ref(node->original)
                                          : qdl_expr_new_constant(value_dup(node->constant));
    case QDL_EXPR_REWRITE_NAME:
        return node->oper == QDL_EXPR_OP_NAME ? look_up_again(node, info) : nullptr;
    case QDL_EXPR_REWRITE_OTHER_NAME:
        return node->oper == QDL_EXPR_OP_NAME && node->name.named_expr == info.from
                   ? qdl_expr_new_name(info.to, nullptr, nullptr)
                   : nullptr;
    case QDL_EXPR_REWRITE_TURN:
        return turn(node, info.turned_from, info.turned_to);
    case QDL_EXPR_REWRITE_HOME:
        return bring_home(node, info.home);
    default:
        break;
    }
    const bool moves = info.kind == QDL_EXPR_REWRITE_RELOCATE || info.kind == QDL_EXPR_REWRITE_RELOCATE_NAME;
    switch (node->oper) {
    case QDL_EXPR_OP_CELLREF:
        if (moves)
            return Move(info).follow_cell(node->ref);
        return rewrite_loses(info, node->ref.sheet) ? invalid() : nullptr;
    case QDL_EXPR_OP_CONSTANT:
        if (node->constant->type != VALUE_CELLRANGE)
            return nullptr;
        return moves ? Move(info).follow_range(node->constant->v_range)
                     : invalidate_range(node->constant->v_range, info);
    case QDL_EXPR_OP_NAME:
        return moves ? Move(info).follow_name(node) : invalidate_name(node, info);
    default:
        return nullptr;
    }
}

// Whether the reverse of a move makes of a constant what stood there before.
static bool leads_back(const QdlExpr *now, const QdlExpr *before, const QdlExprRewriteInfo &info)
{
    // Without a reverse move to try, just an untouched node counts as leading back.
    if (!info.broken->back)
        return now == before;
    const OwnedExpr followed(follow_leaf(now, {.kind = info.kind, .pos = info.pos, .relocate = *info.broken->back}));
    const QdlExpr *found = followed ? followed.get() : now;
    // The operators are compared first, because a node that isn't a constant has no value to
    // compare. A cell reference that became #REF! therefore doesn't lead back.
    return found->oper == before->oper && value_equal(found->constant, before->constant);
}

// What takes the place of a node that has none below it; null: it stays. A broken reference goes on to keep its original.
static QdlExpr *rewrite_leaf(const QdlExpr *node, const QdlExprRewriteInfo &info)
{
    OwnedExpr followed(follow_leaf(node, info));
    // The answer of a repair is final. The steps below would wrap it in the original again.
    if (info.kind == QDL_EXPR_REWRITE_REPAIR)
        return followed.release();
    // The node was broken before. Its new value has to be wrapped again, or the original would be
    // lost; and if the formula moves, the original needs new offsets even where the value itself
    // stays.
    if (node->oper == QDL_EXPR_OP_CONSTANT && node->original) {
        const Move move(info);
        const bool stands_elsewhere = info.kind == QDL_EXPR_REWRITE_RELOCATE && move.expression_moves;
        if (followed || stands_elsewhere)
            followed.reset(qdl_expr_new_broken(
                value_dup((followed ? followed.get() : node)->constant),
                stands_elsewhere ? move.see_original(node->original) : qdl_expr_ref(node->original), node->change));
    }
    if (!info.broken)
        return followed.release();
    const QdlExpr *now = followed ? followed.get() : node;
    // A range can need its original although it didn't change. If A1:B2 moves onto D1:E2, a range
    // D1:E2 stays, but the reverse move would carry it off to A1:B2.
    const bool may_break = now->oper == QDL_EXPR_OP_CONSTANT && (followed || now->constant->type == VALUE_CELLRANGE);
    if (may_break && !leads_back(now, node, info)) {
        // With `keep_places` the node goes on to show the old places. A cell is written as a range
        // of one cell then, since a broken node holds a value.
        Value *left = !info.broken->keep_places           ? value_dup(now->constant)
                      : node->oper == QDL_EXPR_OP_CELLREF ? value_new_cellrange_unsafe(&node->ref, &node->ref)
                                                          : value_dup(node->constant);
        followed.reset(qdl_expr_new_broken(left, qdl_expr_ref(const_cast<QdlExpr *>(node)), info.broken->change));
        // Tells the caller that something now depends on a repair under this number.
        info.broken->any = true;
    }
    return followed.release();
}

static std::optional<RangeRef> reads(const QdlExpr *leaf)
{
    // A cell counts as a range with equal corners, so that it can be compared with the one-cell
    // range that `keep_places` leaves.
    if (leaf->oper == QDL_EXPR_OP_CELLREF)
        return RangeRef{leaf->ref, leaf->ref};
    return leaf->oper == QDL_EXPR_OP_CONSTANT && leaf->constant->type == VALUE_CELLRANGE
               ? std::optional(leaf->constant->v_range)
               : std::nullopt;
}

// Whether the change left this of the original. A shortened reference may have been copied since: further down it names other
// cells, and goes on to. One that never was shortened, for it was read later, has followed the cells back.
static bool is_broken_here(const QdlExpr *node, const QdlExprRewriteInfo &info)
{
    // An error has no cells by which to tell, and without `broken` there is no move to test with.
    // Beyond this point `broken->back` has to be set.
    if (!info.broken || node->constant->type == VALUE_ERROR)
        return true;
    const auto followed = [&](const QdlExpr *leaf, const QdlExprRelocateInfo &move) {
        QdlExpr *next = follow_leaf(leaf, {.kind = QDL_EXPR_REWRITE_RELOCATE, .pos = info.pos, .relocate = move});
        return OwnedExpr(next ? next : qdl_expr_ref(const_cast<QdlExpr *>(leaf)));
    };
    const auto is_same = [](const QdlExpr *a, const QdlExpr *b) {
        const auto x = reads(a), y = reads(b);
        return x ? y && rangeref_equal(&*x, &*y) : !y;
    };
    // One of two tests is enough: both come out alike under `info.relocate`, or the node is just
    // what `back` makes of the original. If `back` deletes rows 9 and 10, an original A1:A10 gives
    // A1:A8, which matches a node A1:A8; one that reads A3:A10 by now fails this test.
    return is_same(followed(node, info.relocate).get(), followed(node->original, info.relocate).get()) ||
           is_same(node, followed(node->original, *info.broken->back).get());
}

// `rwinfo` must not be null, and its position is where the expression stands before the move, as
// the offset is added to it here.
QdlExpr *qdl_expr_rewrite(const QdlExpr *expr, const QdlExprRewriteInfo *rwinfo)
{
    g_return_val_if_fail(expr != nullptr, nullptr);
    return with_other_leaves(expr, [&](const QdlExpr *node) { return rewrite_leaf(node, *rwinfo); });
}

static QdlExpr *replace_reference(const QdlExpr *node, const ReferenceSuccessor &successor)
{
    if (node->oper == QDL_EXPR_OP_CELLREF) {
        const std::optional<RangeRef> next = successor({node->ref, node->ref});
        // A cell is offered as a range of one cell, and the first corner of the answer is what
        // counts.
        return next ? qdl_expr_new_cellref(&next->a) : nullptr;
    }
    if (node->oper != QDL_EXPR_OP_CONSTANT)
        return nullptr;
    const auto next = node->constant->type == VALUE_CELLRANGE ? successor(node->constant->v_range) : std::nullopt;
    // The originals follow too, at any depth. Otherwise a later repair would bring back a
    // reference to what was replaced. This also holds for a node that shows an error and has no
    // range to replace.
    QdlExpr *original = node->original ? replace_reference(node->original, successor) : nullptr;
    if (!next && !original)
        return nullptr;
    Value *value = next ? value_new_cellrange_unsafe(&next->a, &next->b) : value_dup(node->constant);
    if (!node->original)
        return qdl_expr_new_constant(value);
    // The change number is kept, since the repair looks for it.
    return qdl_expr_new_broken(value, original ? original : qdl_expr_ref(node->original), node->change);
}

QdlExpr *qdl_expr_replace_references(const QdlExpr *expr, const ReferenceSuccessor &successor)
{
    return with_other_leaves(expr, [&](const QdlExpr *node) { return replace_reference(node, successor); });
}

// ---- What an undo puts back

static bool reads_elsewhere(const QdlExpr *leaf, const Sheet *sheet, const Workbook *home)
{
    const auto is_elsewhere = [&](const CellRef &ref) {
        const Sheet *read = ref.sheet ? ref.sheet : sheet; // null in a name of the whole workbook
        return read && read->workbook != home;
    };
    switch (leaf->oper) {
    case QDL_EXPR_OP_CELLREF:
        return is_elsewhere(leaf->ref);
    case QDL_EXPR_OP_CONSTANT:
        // A range goes by the sheet of its first corner. Any other constant counts when it has an
        // original, that is, when it is a broken reference.
        return leaf->constant->type == VALUE_CELLRANGE ? is_elsewhere(leaf->constant->v_range.a)
                                                       : leaf->original != nullptr;
    case QDL_EXPR_OP_NAME:
        return leaf->name.named_expr->pos.wb != home && !(sheet && leaf->name.named_expr->pos.wb == sheet->workbook);
    default:
        return false;
    }
}

QdlExpr *qdl_expr_as_it_was(QdlExpr *old, const QdlExpr *now, const Sheet *sheet, const Workbook *home)
{
    if (!home)
        return qdl_expr_ref(old);
    std::vector<const QdlExpr *> leaves;
    // This walk just collects: with null for each leaf nothing is replaced. The pointers belong to
    // `now`, which outlives them here.
    with_other_leaves(now, [&](const QdlExpr *node) -> QdlExpr * {
        leaves.push_back(node);
        return nullptr;
    });
    size_t count = 0;
    // Leaves are paired by their order in the two trees. If the old formula was A1+X, with X in
    // another workbook, and now reads #REF!+Y, the result is A1+Y: the own reference as it was,
    // the foreign one as it has become.
    OwnedExpr was(with_other_leaves(old, [&](const QdlExpr *node) -> QdlExpr * {
        const QdlExpr *present = count < leaves.size() ? leaves[count] : nullptr;
        ++count;
        return present && present != node && reads_elsewhere(node, sheet, home)
                   ? qdl_expr_ref(const_cast<QdlExpr *>(present))
                   : nullptr;
    }));
    // Different numbers of leaves mean that the trees don't correspond and the pairs were wrong.
    // The mixed tree is dropped then, and the old one is taken whole.
    return was && count == leaves.size() ? was.release() : qdl_expr_ref(old);
}
