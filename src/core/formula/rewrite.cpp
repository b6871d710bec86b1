#include "core/formula/rewrite.h"

#include "core/formula/dependent.h"
#include "core/formula/name.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"

static QdlExpr *invalid()
{
    return qdl_expr_new_constant(value_new_error_REF(nullptr));
}

// ---- References that lose a sheet or a workbook

bool rewrite_loses(const QdlExprRewriteInfo &info, const Sheet *sheet)
{
    return sheet && ((info.kind == QDL_EXPR_REWRITE_SHEET && sheet == info.sheet) ||
                     (info.kind == QDL_EXPR_REWRITE_WORKBOOK && sheet->workbook == info.workbook));
}

static QdlExpr *invalidate_range(const RangeRef &range, const QdlExprRewriteInfo &info)
{
    const bool first = rewrite_loses(info, range.a.sheet), second = rewrite_loses(info, range.b.sheet);
    if (!first && !second)
        return nullptr;
    if (info.kind == QDL_EXPR_REWRITE_WORKBOOK || !range.a.sheet || !range.b.sheet || first == second)
        return invalid();
    // The range spans several sheets and loses the one at its end.
    RangeRef rest = range;
    Sheet *&end = first ? rest.a.sheet : rest.b.sheet;
    const int other = (first ? rest.b.sheet : rest.a.sheet)->index_in_wb;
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
    const auto &[nexpr, sheet_scope, workbook_scope] = node->name;
    if (info.name.text && strcmp(nexpr->name.c_str(), info.name.text))
        return nullptr;
    // One that was removed may have outlived its workbook; another one waits for it.
    if (!nexpr->active || !nexpr->pos.wb)
        return nullptr;
    ParsePos pos = info.name.pos;
    if (IS_SHEET(sheet_scope))
        parse_pos_init_sheet(&pos, sheet_scope);
    else if (sheet_scope || workbook_scope)
        pos = {{0, 0}, nullptr, nexpr->pos.wb};
    QdlNamedExpr *meant = expr_name_fetch(&pos, nexpr->name.c_str());
    return meant && meant != nexpr ? qdl_expr_new_name(meant, sheet_scope, workbook_scope) : nullptr;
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
    range.a.sheet = home;
    return qdl_expr_new_constant(value_new_cellrange_unsafe(&range.a, &range.b));
}

// ---- References that follow a move

QdlExprRelocateInfo relocation_by_shift(Sheet *sheet, const ColRowShift &shift)
{
    const int offset = shift.is_insert ? shift.total() : -shift.total();
    return {{},    shift.concerned(), sheet, sheet, shift.is_cols ? offset : 0, shift.is_cols ? 0 : offset, nullptr,
            &shift};
}

CellPos relocation_offset(const QdlExprRelocateInfo &info, const CellPos &pos)
{
    if (!info.shift)
        return {info.col_offset, info.row_offset};
    return info.shift->is_cols ? CellPos{info.shift->offset(pos.col), 0} : CellPos{0, info.shift->offset(pos.row)};
}

namespace
{

enum Outcome { UNCHANGED, EXPRESSION_MOVED, CELL_MOVED, INVALID };

struct MovedRef {
    Outcome outcome;
    CellRef ref;
};

struct Both {
    bool cols, rows;
};

// What one corner of a range owes to the other one.
struct Corner {
    Both whole = {}; // whole columns hold every row, whatever comes in or goes away among them; whole rows every column
    Both end = {};   // the last column or row of several, which stays at the sheet's edge where it would leave
};

// One move, seen from one expression.
struct Move {
    const QdlExprRelocateInfo &info;
    const bool in_name;
    // What isn't a cell stands nowhere, though its references are seen from A1.
    const bool expression_moves = !in_name && !(info.pos.dep && !dependent_is_cell(info.pos.dep)) &&
                                  info.pos.sheet == info.origin_sheet &&
                                  range_contains(&info.origin, info.pos.eval.col, info.pos.eval.row);
    const CellPos expression_offset = expression_moves ? relocation_offset(info, info.pos.eval) : CellPos{0, 0};

    CellPos place(const CellRef &ref) const;
    Corner corner(const CellRef &ref, const CellRef &other) const;
    MovedRef follow(const CellRef &ref, const Corner &corner = {}, bool cells_move = true) const;
    bool stretches(const CellRef &unchanged) const;
    QdlExpr *follow_range(const RangeRef &range) const;
    QdlExpr *follow_name(const QdlExpr *node) const;
    QdlExpr *see_lost(QdlExpr *lost) const;
};

} // namespace

// Whether the move takes along the column or row that one part of a reference means.
static bool is_inside(int place, int first, int last, bool unknown, int count)
{
    return unknown ? first == 0 && last == count - 1 : first <= place && place <= last;
}

// What a reference means. A name has no place of its own: its relative parts are taken as they are.
CellPos Move::place(const CellRef &ref) const
{
    const CellPos &pos = info.pos.eval;
    return {ref.col_relative && !in_name ? pos.col + ref.col : ref.col,
            ref.row_relative && !in_name ? pos.row + ref.row : ref.row};
}

Corner Move::corner(const CellRef &ref, const CellRef &other) const
{
    const CellPos here = place(ref), there = place(other);
    Range range = {here, there};
    range_normalize(&range);
    return {{range_is_full(&range, true), range_is_full(&range, false)}, {here.col > there.col, here.row > there.row}};
}

// Cells that are deleted go farther than a sheet is long, and take the end of a range along.
static int shifted(int place, int offset, bool is_end, int count)
{
    return is_end && offset < count ? std::min(place + offset, count - 1) : place + offset;
}

// Without `cells_move` the reference goes on to mean the cell where it was.
MovedRef Move::follow(const CellRef &ref, const Corner &corner, bool cells_move) const
{
    const CellPos &pos = info.pos.eval;
    const Range &origin = info.origin;
    const bool free_col = corner.whole.cols || (in_name && ref.col_relative);
    const bool free_row = corner.whole.rows || (in_name && ref.row_relative);
    auto [col, row] = place(ref);
    const auto off_sheet = [&] {
        return (!free_col && (col < 0 || col >= SHEET_MAX_COLS)) || (!free_row && (row < 0 || row >= SHEET_MAX_ROWS));
    };
    if (off_sheet())
        return {INVALID, ref};

    Sheet *sheet = ref.sheet ? ref.sheet : info.pos.sheet;
    const bool cell_moves = cells_move && sheet == info.origin_sheet &&
                            is_inside(col, origin.start.col, origin.end.col, free_col, SHEET_MAX_COLS) &&
                            is_inside(row, origin.start.row, origin.end.row, free_row, SHEET_MAX_ROWS);
    if (!cell_moves && !expression_moves)
        return {UNCHANGED, ref};
    if (cell_moves) {
        const CellPos offset = relocation_offset(info, {col, row});
        col = free_col ? col : shifted(col, offset.col, corner.end.cols, SHEET_MAX_COLS);
        row = free_row ? row : shifted(row, offset.row, corner.end.rows, SHEET_MAX_ROWS);
        if (off_sheet())
            return {INVALID, ref};
    }

    // As seen from where the expression then stands.
    CellRef moved = ref;
    moved.col = ref.col_relative && !in_name ? col - pos.col - expression_offset.col : col;
    moved.row = ref.row_relative && !in_name ? row - pos.row - expression_offset.row : row;
    Sheet *cell_sheet = cell_moves ? info.target_sheet : sheet;
    const Sheet *expression_sheet = expression_moves ? info.target_sheet : info.pos.sheet;
    const bool is_written = ref.sheet && (!info.is_return || info.origin_sheet == info.target_sheet);
    moved.sheet = is_written || cell_sheet != expression_sheet ? cell_sheet : nullptr;
    if (cellref_equal(&moved, &ref))
        return {UNCHANGED, ref};
    return {cell_moves ? CELL_MOVED : EXPRESSION_MOVED, moved};
}

// A range of which only one corner moves grows or shrinks with it, when the other one lies in the way of the move.
bool Move::stretches(const CellRef &unchanged) const
{
    if (info.origin_sheet != info.target_sheet || (info.col_offset && info.row_offset) || info.leaves_rows)
        return false;
    const bool along_row = info.col_offset;
    const bool relative = along_row ? unchanged.row_relative : unchanged.col_relative;
    const int eval = along_row ? info.pos.eval.row : info.pos.eval.col;
    const int place = (along_row ? unchanged.row : unchanged.col) + (relative ? eval : 0);
    const Range &origin = info.origin;
    return along_row ? is_inside(place, origin.start.row, origin.end.row, in_name && relative, SHEET_MAX_ROWS)
                     : is_inside(place, origin.start.col, origin.end.col, in_name && relative, SHEET_MAX_COLS);
}

QdlExpr *Move::follow_range(const RangeRef &range) const
{
    g_return_val_if_fail(range.a.sheet || !range.b.sheet, nullptr);
    RangeRef full = range;
    if (!full.b.sheet)
        full.b.sheet = full.a.sheet;
    const Corner first = corner(full.a, full.b), second = corner(full.b, full.a);
    const bool spans_sheets = full.a.sheet != full.b.sheet; // then cells that move on one of them leave it as it is
    const bool sheet_returns = spans_sheets && !IS_SHEET(info.origin_sheet); // and takes its place at an end again
    MovedRef a = follow(full.a, first, !spans_sheets || sheet_returns),
             b = follow(full.b, second, !spans_sheets || sheet_returns);
    if (a.outcome == INVALID || b.outcome == INVALID)
        return invalid();
    if (a.outcome == UNCHANGED && b.outcome == UNCHANGED)
        return nullptr;
    if (!sheet_returns && ((a.outcome == CELL_MOVED && b.outcome == UNCHANGED && !stretches(full.b)) ||
                           (b.outcome == CELL_MOVED && a.outcome == UNCHANGED && !stretches(full.a)))) {
        a = follow(full.a, first, false);
        b = follow(full.b, second, false);
        if (a.outcome == UNCHANGED && b.outcome == UNCHANGED)
            return nullptr;
    }
    if (a.ref.sheet != b.ref.sheet && !spans_sheets)
        return invalid();
    if (!range.b.sheet)
        b.ref.sheet = nullptr;
    return qdl_expr_new_constant(value_new_cellrange(&a.ref, &b.ref, info.pos.eval.col + expression_offset.col,
                                                     info.pos.eval.row + expression_offset.row));
}

// The names' own expressions follow the cells, so a name goes on to mean what it meant. Only a formula that moves to
// another sheet may find another name there, as if it had been typed there.
QdlExpr *Move::follow_name(const QdlExpr *node) const
{
    const auto &[nexpr, sheet_scope, workbook_scope] = node->name;
    if (!nexpr->active)
        return invalid();
    if (!expression_moves || info.origin_sheet == info.target_sheet || sheet_scope || workbook_scope)
        return nullptr;
    ParsePos pos;
    parse_pos_init_sheet(&pos, info.target_sheet);
    if (QdlNamedExpr *found = expr_name_lookup(&pos, nexpr->name.c_str()); found && !found->is_placeholder)
        return qdl_expr_new_name(found, info.target_sheet, nullptr);
    if (nexpr->is_placeholder)
        return qdl_expr_new_name(expr_name_fetch(&pos, nexpr->name.c_str()), nullptr, nullptr);
    return qdl_expr_new_name(nexpr, nexpr->pos.sheet, nexpr->pos.sheet ? nullptr : nexpr->pos.wb);
}

// What a constant has lost, as it is seen from where the expression then stands. It means the same cells: whoever gives it
// back does so when these are where they were.
QdlExpr *Move::see_lost(QdlExpr *lost) const
{
    if (lost->oper == QDL_EXPR_OP_CELLREF) {
        const CellRef seen = follow(lost->ref, {}, false).ref;
        return qdl_expr_new_cellref(&seen);
    }
    if (lost->oper != QDL_EXPR_OP_CONSTANT)
        return qdl_expr_ref(lost);
    OwnedValue value(value_dup(lost->constant));
    if (value->type == VALUE_CELLRANGE) {
        auto &[a, b] = value->v_range;
        const RangeRef full = {a, {b.sheet ? b.sheet : a.sheet, b.col, b.row, b.col_relative, b.row_relative}};
        a = follow(full.a, corner(full.a, full.b), false).ref;
        const CellRef end = follow(full.b, corner(full.b, full.a), false).ref;
        b = {b.sheet ? end.sheet : nullptr, end.col, end.row, end.col_relative, end.row_relative};
    }
    return qdl_expr_new_remainder(value.release(), lost->lost ? see_lost(lost->lost) : nullptr, lost->change);
}

// ---- Trees

static QdlExpr *reference(const CellRef &ref, OwnedExpr *latest)
{
    if (!latest)
        return qdl_expr_new_cellref(&ref);
    if (!*latest || !cellref_equal(&(*latest)->ref, &ref))
        latest->reset(qdl_expr_new_cellref(&ref));
    return qdl_expr_ref(latest->get());
}

// What stood some columns to the left stands as many rows above now, whichever of the two directions was absolute. An absolute
// reference means that very cell.
static CellRef turned(const CellRef &ref, const CellPos &from, const CellPos &to)
{
    if (ref.col_relative == ref.row_relative)
        return ref.col_relative ? CellRef{ref.sheet, ref.row, ref.col, true, true} : ref;
    return ref.col_relative ? CellRef{ref.sheet, to.col + ref.row - from.row, ref.col, false, true}
                            : CellRef{ref.sheet, ref.row, to.row + ref.col - from.col, true, false};
}

static bool names_a_cell(const CellRef &ref) // relative ones are seen to when the expression arrives
{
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

static QdlExpr *follow_leaf(const QdlExpr *node, const QdlExprRewriteInfo &info)
{
    if (info.kind == QDL_EXPR_REWRITE_GIVE_BACK)
        return node->oper == QDL_EXPR_OP_CONSTANT && node->lost && node->change == info.change
                   ? qdl_expr_ref(node->lost)
                   : nullptr;
    if (info.kind == QDL_EXPR_REWRITE_NAME)
        return node->oper == QDL_EXPR_OP_NAME ? look_up_again(node, info) : nullptr;
    if (info.kind == QDL_EXPR_REWRITE_OTHER_NAME)
        return node->oper == QDL_EXPR_OP_NAME && node->name.named_expr == info.other_name.from
                   ? qdl_expr_new_name(info.other_name.to, nullptr, nullptr)
                   : nullptr;
    if (info.kind == QDL_EXPR_REWRITE_TURN)
        return turn(node, info.turn.from, info.turn.to);
    if (info.kind == QDL_EXPR_REWRITE_HOME)
        return bring_home(node, info.home);
    const bool in_name = info.kind == QDL_EXPR_REWRITE_RELOCATE_NAME;
    const bool moves = info.kind == QDL_EXPR_REWRITE_RELOCATE || in_name;
    switch (node->oper) {
    case QDL_EXPR_OP_CELLREF: {
        if (!moves)
            return rewrite_loses(info, node->ref.sheet) ? invalid() : nullptr;
        const MovedRef moved = Move{info.relocate, in_name}.follow(node->ref);
        if (moved.outcome == INVALID)
            return invalid();
        return moved.outcome == UNCHANGED ? nullptr : reference(moved.ref, info.relocate.latest);
    }
    case QDL_EXPR_OP_CONSTANT:
        if (node->constant->type != VALUE_CELLRANGE)
            return nullptr;
        return moves ? Move{info.relocate, in_name}.follow_range(node->constant->v_range)
                     : invalidate_range(node->constant->v_range, info);
    case QDL_EXPR_OP_NAME:
        return moves ? Move{info.relocate, in_name}.follow_name(node) : invalidate_name(node, info);
    default:
        return nullptr;
    }
}

// Whether the reverse of a move makes of a constant what stood there before.
static bool leads_back(const QdlExpr *now, const QdlExpr *before, const QdlExprRewriteInfo &info)
{
    if (!info.losses->back)
        return now == before;
    QdlExprRewriteInfo reverse = info;
    reverse.relocate = *info.losses->back;
    reverse.relocate.pos = info.relocate.pos;
    const OwnedExpr followed(follow_leaf(now, reverse));
    const QdlExpr *found = followed ? followed.get() : now;
    return found->oper == before->oper && value_equal(found->constant, before->constant);
}

// What takes the place of a node that has none below it; null: it stays. A constant goes on to keep what it has lost.
static QdlExpr *rewrite_leaf(const QdlExpr *node, const QdlExprRewriteInfo &info)
{
    OwnedExpr followed(follow_leaf(node, info));
    if (info.kind == QDL_EXPR_REWRITE_GIVE_BACK)
        return followed.release();
    if (node->oper == QDL_EXPR_OP_CONSTANT && node->lost) {
        const bool is_move = info.kind == QDL_EXPR_REWRITE_RELOCATE;
        const bool stands_elsewhere = is_move && Move{info.relocate, false}.expression_moves;
        if (followed || stands_elsewhere)
            followed.reset(qdl_expr_new_remainder(value_dup((followed ? followed.get() : node)->constant),
                                                  stands_elsewhere ? Move{info.relocate, false}.see_lost(node->lost)
                                                                   : qdl_expr_ref(node->lost),
                                                  node->change));
    }
    if (!info.losses)
        return followed.release();
    const QdlExpr *now = followed ? followed.get() : node;
    const bool may_lose = now->oper == QDL_EXPR_OP_CONSTANT && (followed || now->constant->type == VALUE_CELLRANGE);
    if (may_lose && !leads_back(now, node, info)) {
        followed.reset(qdl_expr_new_remainder(value_dup(now->constant), qdl_expr_ref(const_cast<QdlExpr *>(node)),
                                              info.losses->change));
        info.losses->lost_any = true;
    }
    return followed.release();
}

// A node like this one over what has become of the nodes below it; null where they all stay.
static QdlExpr *rebuild(const QdlExpr *node, QdlExpr *const *changed)
{
    const std::span<QdlExpr *const> old = qdl_expr_children(node);
    if (std::all_of(changed, changed + old.size(), [](const QdlExpr *child) { return !child; }))
        return nullptr;
    std::vector<QdlExpr *> children(changed, changed + old.size());
    for (size_t i = 0; i < old.size(); ++i)
        if (!children[i])
            children[i] = qdl_expr_ref(old[i]);
    switch (node->oper) {
    case QDL_EXPR_OP_FUNCALL:
        return qdl_expr_new_funcall(node->call.func, std::move(children));
    case QDL_EXPR_OP_SET:
        return qdl_expr_new_set(std::move(children));
    case QDL_EXPR_OP_ARRAY:
        return qdl_expr_new_array(0, 0, node->array.cols, node->array.rows, children[0]);
    default:
        return expr_op_is_binary(node->oper) ? qdl_expr_new_binary(children[0], node->oper, children[1])
                                             : qdl_expr_new_unary(node->oper, children[0]);
    }
}

// Calls `leaf(node)` for each node that has none below it, in the order in which they are written.
template <class Function>
static QdlExpr *rewrite(const QdlExpr *expr, Function &&leaf)
{
    struct Open {
        const QdlExpr *node;
        size_t visited; // of the nodes below it
    };
    // Kept between calls, because whole sheets are rewritten formula by formula.
    static std::vector<Open> open;
    static std::vector<QdlExpr *> results; // for each node that is done, what takes its place, or null
    open.assign(1, {expr, 0});
    results.clear();
    while (!open.empty()) {
        const auto [node, visited] = open.back();
        const std::span<QdlExpr *const> below = qdl_expr_children(node);
        if (visited < below.size()) {
            ++open.back().visited;
            open.push_back({below[visited], 0});
            continue;
        }
        open.pop_back();
        QdlExpr *result = below.empty() ? leaf(node) : rebuild(node, results.data() + results.size() - below.size());
        results.resize(results.size() - below.size());
        results.push_back(result);
    }
    return results.back();
}

QdlExpr *qdl_expr_rewrite(const QdlExpr *expr, const QdlExprRewriteInfo *rwinfo)
{
    g_return_val_if_fail(expr != nullptr, nullptr);
    return rewrite(expr, [&](const QdlExpr *node) { return rewrite_leaf(node, *rwinfo); });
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
        return leaf->lost || (leaf->constant->type == VALUE_CELLRANGE && is_elsewhere(leaf->constant->v_range.a));
    case QDL_EXPR_OP_NAME:
        return leaf->name.named_expr->pos.wb != home;
    default:
        return false;
    }
}

QdlExpr *qdl_expr_as_it_was(QdlExpr *old, const QdlExpr *now, const Sheet *sheet, const Workbook *home)
{
    std::vector<const QdlExpr *> leaves;
    rewrite(now, [&](const QdlExpr *node) -> QdlExpr * {
        leaves.push_back(node);
        return nullptr;
    });
    size_t count = 0;
    OwnedExpr was(rewrite(old, [&](const QdlExpr *node) -> QdlExpr * {
        const QdlExpr *present = count < leaves.size() ? leaves[count] : nullptr;
        ++count;
        return present && present != node && reads_elsewhere(node, sheet, home)
                   ? qdl_expr_ref(const_cast<QdlExpr *>(present))
                   : nullptr;
    }));
    return was && count == leaves.size() ? was.release() : qdl_expr_ref(old);
}
