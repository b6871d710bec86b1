#include "core/sheet/sort.h"

#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"

#include <algorithm>
#include <cstring>
#include <numeric>

int sort_data_length(const SortData *data)
{
    return data->top ? range_height(&data->range) : range_width(&data->range);
}

SortPermutation sort_permute_invert(const SortPermutation &perm)
{
    SortPermutation inverse(perm.size());
    for (size_t i = 0; i < perm.size(); ++i)
        inverse[perm[i]] = int(i);
    return inverse;
}

// ---- Finding the order

namespace {

// What is compared of one cell, read once: collating two texts anew for each comparison costs far more.
struct Key {
    enum Rank { VALUE, ERROR, EMPTY } rank = EMPTY;
    const Value *value = nullptr;
    OwnedText collated;
};

struct Item {
    int index;
    const Key *keys; // one for each clause
};

} // namespace

static Key make_key(const Value *v, bool case_sensitive)
{
    if (!v || v->type == VALUE_EMPTY)
        return {};
    if (v->type == VALUE_ERROR)
        return {Key::ERROR, v, {}};
    if (v->type != VALUE_STRING)
        return {Key::VALUE, v, {}};
    const OwnedText folded(case_sensitive ? nullptr : g_utf8_casefold(v->v_str->str, -1));
    return {Key::VALUE, v, OwnedText(g_utf8_collate_key(folded ? folded.get() : v->v_str->str, -1))};
}

// Less than 0: a comes first. Empty cells come last in both directions.
static int compare_keys(const Key &a, const Key &b, const SortClause &clause)
{
    if (a.rank == Key::EMPTY || b.rank == Key::EMPTY)
        return (a.rank == Key::EMPTY) - (b.rank == Key::EMPTY);
    int order = a.rank - b.rank;
    if (!order && a.collated && b.collated) {
        order = strcmp(a.collated.get(), b.collated.get());
    } else if (!order) {
        const ValueCompareResult result = value_compare(a.value, b.value, clause.case_sensitive);
        order = result == VALUE_COMPARE_LESS ? -1 : result == VALUE_COMPARE_GREATER;
    }
    return clause.descending ? -order : order;
}

static SortPermutation find_order(const SortData *data)
{
    const auto &clauses = data->clauses;
    const CellPos &start = data->range.start;
    SortPermutation perm(sort_data_length(data));
    std::iota(perm.begin(), perm.end(), 0);
    std::vector<int> places; // of what takes part
    for (const int i : perm)
        if (!(data->top ? sheet_row_is_hidden(data->sheet, start.row + i)
                        : sheet_col_is_hidden(data->sheet, start.col + i)))
            places.push_back(i);

    std::vector<Key> keys;
    keys.reserve(places.size() * clauses.size());
    std::vector<Item> items;
    for (const int i : places) {
        items.push_back({i, keys.data() + keys.size()});
        for (const SortClause &clause : clauses)
            keys.push_back(make_key(data->top ? sheet_cell_get_value(data->sheet, start.col + clause.offset, start.row + i)
                                              : sheet_cell_get_value(data->sheet, start.col + i, start.row + clause.offset),
                                    clause.case_sensitive));
    }
    std::sort(items.begin(), items.end(), [&](const Item &a, const Item &b) {
        for (size_t i = 0; i < clauses.size(); ++i)
            if (const int order = compare_keys(a.keys[i], b.keys[i], clauses[i]))
                return order < 0;
        return a.index < b.index;
    });
    for (size_t i = 0; i < places.size(); ++i)
        perm[places[i]] = items[i].index;
    return perm;
}

// ---- Moving

namespace {

// Where each row or column of the range goes.
struct Move {
    const SortData *data;
    SortPermutation to;

    int &index(CellPos &pos) const { return data->top ? pos.row : pos.col; }
    int start() const { return data->top ? data->range.start.row : data->range.start.col; }
    CellPos place(CellPos pos) const
    {
        index(pos) = start() + to[index(pos) - start()];
        return pos;
    }
    Range strip(int i) const
    {
        Range r = data->range;
        index(r.start) = index(r.end) = start() + i;
        return r;
    }
};

} // namespace

static void restore_cut_formulas(SortData *data)
{
    for (const SortData::CutFormula &cut : std::exchange(data->cut, {}))
        if (Cell *cell = sheet_cell_get(data->sheet, cut.pos.col, cut.pos.row))
            cell_set_expr(cell, cut.expr.get());
}

// References that leave the sheet from the cell's new place become invalid.
static void link_at_new_place(SortData *data, Cell *cell)
{
    QdlExprRewriteInfo info = {QDL_EXPR_REWRITE_RELOCATE, {}};
    info.relocate = {{cell->pos, data->sheet, &cell->base}, data->range, data->sheet, data->sheet, 0, 0};
    const OwnedExpr old(qdl_expr_ref(cell->base.expression));
    cell_relocate(cell, &info);
    if (cell->base.expression != old.get())
        data->cut.push_back({cell->pos, OwnedExpr(qdl_expr_ref(old.get()))});
}

static void move_cells(SortData *data, const Move &move)
{
    std::vector<Cell *> moving;
    sheet_each_cell(data->sheet, data->range, [&](Cell *cell) {
        if (!(move.place(cell->pos) == cell->pos))
            moving.push_back(cell);
    });
    for (Cell *cell : moving)
        sheet_cell_remove_from_hash(data->sheet, cell);
    for (Cell *cell : moving) {
        cell->pos = move.place(cell->pos);
        sheet_cell_add_to_hash(data->sheet, cell);
    }
    for (Cell *cell : moving)
        if (cell_has_expr(cell))
            link_at_new_place(data, cell);
}

static void move_comments(const Move &move)
{
    if (move.data->sheet->sheet_objects.empty())
        return;
    for (SheetObject *so : sheet_objects_get(move.data->sheet, &move.data->range, cell_comment_get_type())) {
        const CellPos pos = move.place(so->anchor.cell_bound.start);
        cell_comment_set_cell(static_cast<QdlComment *>(so), &pos);
    }
}

static void move_formats(const Move &move)
{
    Sheet *sheet = move.data->sheet;
    const int last = sort_data_length(move.data) - 1;
    const StyleList formats = sheet_style_get_list(sheet, &move.data->range);
    if (std::all_of(formats.begin(), formats.end(), [&](const StyleRegion &region) {
            CellPos start = region.range.start, end = region.range.end;
            return move.index(start) == 0 && move.index(end) == last;
        }))
        return; // all look the same
    std::vector<std::pair<CellPos, StyleList>> moving;
    for (int i = 0; i <= last; ++i)
        if (move.to[i] != i) {
            const Range strip = move.strip(i);
            moving.push_back({move.place(strip.start), sheet_style_get_list(sheet, &strip)});
        }
    for (const auto &[corner, styles] : moving)
        sheet_style_set_list(sheet, &corner, false, styles);
}

void sort_position(SortData *data, const SortPermutation &perm)
{
    if (std::is_sorted(perm.begin(), perm.end()))
        return;
    const Move move = {data, sort_permute_invert(perm)};
    restore_cut_formulas(data);
    move_cells(data, move);
    move_comments(move);
    if (!data->retain_formats)
        move_formats(move);
    sheet_region_queue_recalc(data->sheet, &data->range);
    sheet_flag_status_update_range(data->sheet, &data->range);
    sheet_range_calc_spans(data->sheet, &data->range, SPAN_UPDATE_SPANS | SPAN_UPDATE_RERENDER);
}

SortPermutation sort_contents(SortData *data)
{
    SortPermutation perm = find_order(data);
    sort_position(data, perm);
    return perm;
}
