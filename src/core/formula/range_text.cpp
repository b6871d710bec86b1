#include "core/formula/range_text.h"

#include "core/formula/expr.h"
#include "core/formula/parser.h"
#include "core/style/style.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"

// ---- Reading

// "A1" or "A1:B2"; `strict` for what follows one position, and what follows two.
static bool read_range(const char *text, Range *r, bool strict_single, bool strict_pair)
{
    const char *end = cellpos_parse(text, &r->start, false);
    if (!end)
        return false;
    if (*end == ':')
        return cellpos_parse(end + 1, &r->end, strict_pair);
    r->end = r->start;
    return !strict_single || !*end;
}

bool parse_range(const char *text, Range *r)
{
    return read_range(text, r, true, true);
}

Value *range_parse(Sheet *sheet, const char *text, bool strict)
{
    g_return_val_if_fail(text != nullptr, nullptr);
    Range range;
    return read_range(text, &range, strict, strict) ? value_new_cellrange_r(sheet, &range) : nullptr;
}

static OwnedExpr parse(Sheet *sheet, const char *text, QdlExprParseFlags flags)
{
    ParsePos pos;
    return OwnedExpr(qdl_expr_parse_str(text, parse_pos_init_sheet(&pos, sheet),
                                        QDL_EXPR_PARSE_NEED_SHEET | QDL_EXPR_PARSE_NAMES_AS_STRINGS | flags,
                                        qdl_expr_conventions_default, nullptr));
}

Value *global_range_parse(Sheet *sheet, const char *text)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(text != nullptr, nullptr);
    const OwnedExpr expr = parse(sheet, text, QDL_EXPR_PARSE_DEFAULT);
    return expr ? qdl_expr_get_range(expr.get()) : nullptr;
}

bool own_range_parse(Sheet *sheet, const char *text, Range *range)
{
    OwnedValue value(global_range_parse(sheet, text));
    if (const char *mark = strrchr(text, '!'); !value && mark)
        value.reset(global_range_parse(sheet, mark + 1));
    if (!value)
        return false;
    range_init_value(range, value.get());
    range_normalize(range);
    return true;
}

std::vector<OwnedValue> global_range_list_parse(Sheet *sheet, const char *text)
{
    std::vector<OwnedValue> ranges;
    g_return_val_if_fail(IS_SHEET(sheet), ranges);
    g_return_val_if_fail(text != nullptr, ranges);
    const OwnedExpr expr = parse(sheet, text, QDL_EXPR_PARSE_MULTI);
    if (!expr)
        return ranges;
    QdlExpr *const single = expr.get();
    for (const QdlExpr *member : expr->oper == QDL_EXPR_OP_SET ? qdl_expr_children(single) : std::span(&single, 1)) {
        ranges.emplace_back(qdl_expr_get_range(member));
        if (!ranges.back())
            return {};
    }
    return ranges;
}

// ---- Asking the sheet

static bool same_kind(const Cell *a, const Cell *b)
{
    const auto kind = [](const Cell *cell) {
        const ValueType type = cell->value ? cell->value->type : VALUE_EMPTY;
        return type == VALUE_BOOLEAN || type == VALUE_INTEGER ? VALUE_FLOAT : type;
    };
    return kind(a) == kind(b);
}

bool range_has_header(const Sheet *sheet, const Range *r, bool top, bool ignore_styles)
{
    if (top ? r->start.row >= r->end.row : r->start.col >= r->end.col)
        return false;
    const int last = top ? r->end.col : r->end.row;
    for (int i = top ? r->start.col : r->start.row; i <= last; ++i) {
        const Cell *header = top ? sheet_cell_get(sheet, i, r->start.row) : sheet_cell_get(sheet, r->start.col, i);
        const Cell *next =
            top ? sheet_cell_get(sheet, i, r->start.row + 1) : sheet_cell_get(sheet, r->start.col + 1, i);
        if (!header || !next)
            continue;
        if (!same_kind(header, next))
            return true;
        if (!ignore_styles && !mstyle_equal(cell_get_mstyle(header), cell_get_mstyle(next)))
            return true;
    }
    return false;
}

bool global_range_contained(const Sheet *sheet, const Value *a, const Value *b)
{
    g_return_val_if_fail(a != nullptr, false);
    g_return_val_if_fail(b != nullptr, false);
    if (a->type != VALUE_CELLRANGE || b->type != VALUE_CELLRANGE)
        return false;
    const RangeRef &inner = a->v_range, &outer = b->v_range;
    const Sheet *inner_sheet = inner.a.sheet ? inner.a.sheet : sheet;
    const Sheet *outer_sheet = outer.a.sheet ? outer.a.sheet : sheet;
    if (inner_sheet != outer_sheet || (inner.b.sheet && inner.b.sheet != inner_sheet) ||
        (outer.b.sheet && outer.b.sheet != outer_sheet))
        return false;
    return inner.a.row >= outer.a.row && inner.b.row <= outer.b.row && inner.a.col >= outer.a.col &&
           inner.b.col <= outer.b.col;
}

bool range_clip_to_finite(Range *r, const Sheet *sheet)
{
    const bool all_cols = r->end.col >= SHEET_MAX_COLS - 2, all_rows = r->end.row >= SHEET_MAX_ROWS - 2;
    if (!all_cols && !all_rows)
        return true;
    const Range used = sheet_get_extent(sheet, false);
    const Range clipped = {r->start, {all_cols ? used.end.col : r->end.col, all_rows ? used.end.row : r->end.row}};
    if (!range_valid(&clipped))
        return false;
    *r = clipped;
    return true;
}

bool range_trim(const Sheet *sheet, Range *r, bool cols)
{
    int last = (cols ? r->start.col : r->start.row) - 1;
    const int before_start = last;
    sheet_each_cell(sheet, *r, [&](const Cell *cell) {
        if (!cell_is_empty(cell))
            last = std::max(last, cols ? cell->pos.col : cell->pos.row);
    });
    (cols ? r->end.col : r->end.row) = last;
    return last == before_start;
}

Value *global_range_list_foreach(const std::vector<OwnedValue> &list, const EvalPos *ep, CellWalkFlags flags,
                                 const CellWalkHandler &handler)
{
    for (const OwnedValue &range : list)
        if (Value *result = workbook_foreach_cell_in_range(ep, range.get(), flags, handler))
            return result;
    return nullptr;
}
