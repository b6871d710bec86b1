/*
 * Keeps the expressions inside validation rules right when cells move, are copied or come back, or
 * when names have to be looked up again. Rules live in cell styles, so each job walks the style
 * pieces of a sheet, works out new rules and applies them only after the walk. relocate_on() does
 * this for moves and hands back the old rules, from which validations_unrelocate() can restore
 * them. rewrite_on() serves requests that don't depend on the place of the cell. Rules are shared
 * by reference count and replaced instead of edited, since other cells may hold the same one.
 */
#include "core/style/validation_relocate.h"

#include "core/formula/dep_container.h"
#include "core/formula/eval_pos.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <array>
#include <unordered_map>
#include <unordered_set>

using OwnedValidation = Owned<Validation, validation_unref>;

static bool has_formula(const Validation *rule)
{
    // Plain limits such as 10 are expressions too, so they count here.
    return rule && (rule->expr[0] || rule->expr[1]);
}

static void set_rule(Sheet *sheet, const Range &range, Validation *rule)
{
    // The style holds nothing but the rule, so the rest of the cells' looks stays. It is handed
    // over to the sheet, while the caller keeps its own reference to the rule.
    QdlStyle *style = mstyle_new();
    mstyle_set_validation(style, validation_ref(rule));
    sheet_style_apply_range(sheet, &range, style);
}

static bool alike(const QdlExpr *a, const QdlExpr *b)
{
    return a == b || (a && b && qdl_expr_equal(a, b));
}

// From where a rule must be seen to tell whether it changes alike in all cells of a range. Those that are deleted don't count.
// When one run of columns or rows comes in or goes away, the ends tell for what lies between.
static std::vector<CellPos> viewpoints(const Sheet *sheet, const Range &range, const QdlExprRelocateInfo &info)
{
    const ColRowShift *shift = info.shift;
    // Unless columns or rows shift on this very sheet and the range lies in the part that moves,
    // two opposite corners are enough. Only the start is tested, because relocate_on() has already
    // split the ranges at the border of that part.
    if (!shift || sheet != info.origin_sheet || !range_contains(&info.origin, range.start.col, range.start.row))
        return {range.start, range.end};
    std::vector<CellPos> staying;
    const auto [first, last] =
        shift->is_cols ? std::pair(range.start.col, range.end.col) : std::pair(range.start.row, range.end.row);
    for (int i = first; i <= last; ++i)
        if (shift->offset(i) != ColRowShift::GONE)
            staying.push_back(shift->is_cols ? CellPos{i, range.start.row} : CellPos{range.start.col, i});
    // An example: in columns 2 to 5 and rows 0 to 9, column 3 is deleted. Columns 2, 4 and 5 stay,
    // of which 2 and 5 are kept as the ends, both seen from row 0. The other corner, column 5 in
    // row 9, is added below. If all columns are deleted, the list stays empty.
    if (shift->list().size() == 1 && staying.size() > 2)
        staying = {staying.front(), staying.back()};
    if (!staying.empty()) // and the other corner
        staying.push_back(shift->is_cols ? CellPos{staying.back().col, range.end.row}
                                         : CellPos{range.end.col, staying.back().row});
    return staying;
}

// Takes over both expressions, either of which may be null. Everything else is copied from the old
// rule.
static OwnedValidation with_expressions(const Validation *rule, QdlExpr *first, QdlExpr *second)
{
    return OwnedValidation(validation_new(rule->style, rule->type, rule->op, rule->title.c_str(), rule->msg.c_str(),
                                          first, second, rule->allow_blank, rule->use_dropdown));
}

// Null when it stays as it is. A relative reference that would have to change differently from cell to cell stays, too.
static OwnedValidation follow(const Validation *rule, Sheet *sheet, const Range &range, const QdlExprRelocateInfo &info,
                              BrokenReferences *broken)
{
    const std::vector<CellPos> places = viewpoints(sheet, range, info);
    // Tells whether both corners of a range that the rule reads carry an equal rule themselves.
    // The requests below hold its address, so it has to outlive them.
    const std::function<bool(const Range &)> has_same_rule = [&](const Range &read) {
        return std::ranges::all_of(std::array{read.start, read.end}, [&](const CellPos &pos) {
            const Validation *there = mstyle_get_validation(sheet_style_get(sheet, pos.col, pos.row));
            return there && validation_equal(there, rule);
        });
    };
    const bool has_neighbours = info.shift && sheet == info.origin_sheet;
    QdlExpr *followed[2] = {};
    bool changes = false;
    for (int i = 0; i < 2; ++i) {
        if (!rule->expr[i])
            continue;
        const auto seen_from = [&](const CellPos &pos) {
            const QdlExprRewriteInfo request = {.kind = QDL_EXPR_REWRITE_RELOCATE,
                                                .pos = {pos, sheet, nullptr},
                                                .relocate = info,
                                                .broken = broken,
                                                .stays = has_neighbours ? &has_same_rule : nullptr};
            return OwnedExpr(qdl_expr_rewrite(rule->expr[i].get(), &request));
        };
        // Without a place to look from, `first` is null, which also keeps the next statement from
        // stepping past the start of an empty list.
        OwnedExpr first = places.empty() ? nullptr : seen_from(places.front());
        // All places must give the same new expression. If the first one has to change and the
        // last one doesn't, or does so differently, no single expression fits the whole range and
        // the old one is kept.
        const bool is_one = first && std::all_of(places.begin() + 1, places.end(), [&](const CellPos &pos) {
                                return alike(first.get(), seen_from(pos).get());
                            });
        // The two expressions are decided separately, so one may follow while the other stays. The
        // one that stays needs a reference of its own, since the new rule takes it over.
        followed[i] = is_one ? first.release() : qdl_expr_ref(rule->expr[i].get());
        changes |= is_one;
    }
    // Built even if nothing has changed, because it owns the two expressions and releases them
    // when it is dropped.
    OwnedValidation successor = with_expressions(rule, followed[0], followed[1]);
    return changes ? std::move(successor) : nullptr;
}

// Whether none of it is on the sheet afterwards.
static bool leaves_sheet(const Range &part, const QdlExprRelocateInfo &info)
{
    // The start stands for the whole part, which lies either inside or outside the origin after
    // the split.
    if (!range_contains(&info.origin, part.start.col, part.start.row))
        return false;
    if (!info.shift)
        return !range_contains(&whole_sheet, part.start.col + info.col_offset, part.start.row + info.row_offset);
    const bool is_cols = info.shift->is_cols;
    // The start and the place just after the end are followed. If both land at the same index,
    // nothing between them is left; for columns 3 to 4, these are the landings of 3 and 5. A start
    // that lands past the last column or row has been pushed off the sheet.
    const int before = info.shift->landing(is_cols ? part.start.col : part.start.row);
    const int after = info.shift->landing((is_cols ? part.end.col : part.end.row) + 1);
    return before == after || before >= colrow_count(is_cols);
}

static bool has_formulas(const Sheet *sheet)
{
    bool any = false;
    // Goes through the styles without their places, so that sheets without such rules are spared
    // the walk over all pieces.
    sheet_style_foreach(sheet, [&](const QdlStyle *style) { any |= has_formula(mstyle_get_validation(style)); });
    return any;
}

// Collects the rules, works out all successors and then applies them. With `is_own`, the old rules
// go to `old`. In other workbooks a changed sheet is marked as dirty instead, and its old rules go
// to `of_partner` if that is given.
static void relocate_on(Sheet *sheet, const QdlExprRelocateInfo &info, BrokenReferences *broken, bool is_own,
                        std::vector<OldValidation> &old, std::vector<OldValidation> *of_partner = nullptr)
{
    if (!has_formulas(sheet))
        return;
    std::vector<OldValidation> present;
    sheet_style_each_piece(sheet, nullptr, [&](const QdlStyle *style, const Range &piece) {
        Validation *rule = mstyle_get_validation(style);
        if (!has_formula(rule))
            return;
        const bool moves = sheet == info.origin_sheet && range_overlap(&info.origin, &piece);
        // Pieces are cut at the border of the moving part, since the cells inside and outside of
        // it may need different expressions. Parts that leave the sheet are dropped here: they get
        // no successor and aren't kept in `old`.
        for (const Range &part : moves ? range_split_ranges(info.origin, piece) : std::vector{piece})
            if (!moves || !leaves_sheet(part, info))
                present.push_back({sheet, part, OwnedValidation(validation_ref(rule))});
    });
    // A rule that goes to another workbook may find another name there, and comes back with its own.
    const auto leaves = [&](const OldValidation &kept) {
        return !info.is_return && sheet == info.origin_sheet && info.origin_sheet != info.target_sheet &&
               range_contained(&kept.range, &info.origin);
    };
    std::vector<OwnedValidation> next; // of all, before any of them changes
    // follow() compares rules with those in the cells they read. If some were replaced already,
    // neighbours that had equal rules would no longer look alike. The results stand at the same
    // index as their pieces in `present`.
    for (const OldValidation &kept : present)
        next.push_back(follow(kept.rule.get(), sheet, kept.range, info, is_own || leaves(kept) ? nullptr : broken));
    // Cells with one rule go on to share one.
    std::unordered_map<const Validation *, std::vector<OwnedValidation>> successors;
    for (size_t i = 0; i < present.size(); ++i) {
        OldValidation &kept = present[i];
        OwnedValidation &followed = next[i];
        const bool belongs_here = is_own || leaves(kept);
        if (!followed) {
            // One that couldn't follow may well do so when the cells move back.
            if (belongs_here)
                old.push_back(std::move(kept));
            continue;
        }
        // Sorted by the old rule, so comparing the expressions is enough: all other settings come
        // from that rule. If a rule on three pieces becomes one expression on two of them and
        // another on the third, there are two successors, and the two pieces share the first. The
        // old rules stay alive meanwhile in the lists that hold them, so their addresses remain
        // good as keys.
        std::vector<OwnedValidation> &shared = successors[kept.rule.get()];
        const auto known = std::ranges::find_if(shared, [&](const OwnedValidation &successor) {
            return alike(successor->expr[0].get(), followed->expr[0].get()) &&
                   alike(successor->expr[1].get(), followed->expr[1].get());
        });
        if (known != shared.end())
            followed.reset(validation_ref(known->get()));
        else
            shared.emplace_back(validation_ref(followed.get()));
        set_rule(sheet, kept.range, followed.get());
        if (belongs_here)
            old.push_back(std::move(kept));
        else if (of_partner)
            of_partner->push_back(std::move(kept));
        if (!is_own)
            sheet_set_dirty(sheet, true);
    }
}

void validations_follow_copy(const QdlExprRelocateInfo &info)
{
    std::vector<OldValidation> old; // nothing to go back to
    // Only the sheet that received the copy is visited. It counts as its own, so no broken
    // references are reported and the dirty flag isn't touched.
    relocate_on(info.target_sheet, info, nullptr, true, old);
}

std::vector<OldValidation> validations_relocate(const QdlExprRelocateInfo &info, BrokenReferences *broken,
                                                const Workbook *home, const Workbook *partner,
                                                std::vector<OldValidation> *of_partner)
{
    std::vector<OldValidation> old;
    // Rules on any sheet of any open workbook may read the cells that move. The result holds the
    // old rules of `home`, and those that move to another sheet with their cells. Of the rest,
    // only those of `partner` are kept, and only the ones that changed.
    for (Workbook *wb : qdl_app_workbook_list())
        for (Sheet *sheet : wb->sheets)
            relocate_on(sheet, info, broken, wb == home, old, wb == partner ? of_partner : nullptr);
    return old;
}

void validations_follow(const Workbook *reader, const QdlExprRelocateInfo &info, BrokenReferences *broken)
{
    std::vector<OldValidation> none; // that belong to the workbook in which they move
    // Nothing in this workbook counts as its own, so sheets that change become dirty and broken
    // references are passed on.
    for (Sheet *sheet : reader->sheets)
        relocate_on(sheet, info, broken, false, none);
}

static void rewrite_on(Sheet *sheet, const QdlExprRewriteInfo &request)
{
    std::vector<std::pair<Range, OwnedValidation>> whole;
    std::unordered_map<const Validation *, OwnedValidation> successors; // null for those that stay
    sheet_style_each_piece(sheet, nullptr, [&](const QdlStyle *style, const Range &piece) {
        const Validation *rule = mstyle_get_validation(style);
        if (!has_formula(rule))
            return;
        // The request is the same for all cells, so each rule is rewritten once, however many
        // pieces have it. The new entry starts as null and stays so if nothing changes, which
        // makes later pieces with this rule pass by.
        const auto [known, is_new] = successors.try_emplace(rule);
        if (is_new) {
            QdlExpr *given[2] = {};
            for (int i = 0; i < 2; ++i)
                given[i] = rule->expr[i] ? qdl_expr_rewrite(rule->expr[i].get(), &request) : nullptr;
            if (!given[0] && !given[1])
                return;
            // If only one of the two was rewritten, the other is carried over from the old rule;
            // otherwise the new rule would lose it.
            for (int i = 0; i < 2; ++i)
                if (!given[i] && rule->expr[i])
                    given[i] = qdl_expr_ref(rule->expr[i].get());
            known->second = with_expressions(rule, given[0], given[1]);
        }
        if (known->second)
            whole.emplace_back(piece, OwnedValidation(validation_ref(known->second.get())));
    });
    for (const auto &[range, rule] : whole)
        set_rule(sheet, range, rule.get());
}

void validations_repair(const QdlExprRewriteInfo &request)
{
    // Nothing is kept for going back, and the sheets aren't marked as dirty here.
    for (const Workbook *wb : qdl_app_workbook_list())
        for (Sheet *sheet : wb->sheets)
            if (has_formulas(sheet))
                rewrite_on(sheet, request);
}

void validations_look_up_names(const Sheet *source, Sheet *copy)
{
    QdlExprRewriteInfo request = {.kind = QDL_EXPR_REWRITE_NAME, .copied = source};
    // Names are looked up from the copy, whereas `copied` tells from which sheet the rules came.
    parse_pos_init_sheet(&request.name_pos, copy);
    if (has_formulas(copy))
        rewrite_on(copy, request);
}

std::vector<OldValidation> validations_now(const std::vector<OldValidation> &old)
{
    std::vector<OldValidation> now;
    // Each range had a single rule, so its top left cell is asked for the whole. Sheets that no
    // longer exist and cells without a rule are left out, so the result can be shorter than `old`
    // and its indexes needn't match.
    for (const auto &[sheet, range, rule] : old)
        if (Validation *present = IS_SHEET(sheet)
                                      ? mstyle_get_validation(sheet_style_get(sheet, range.start.col, range.start.row))
                                      : nullptr)
            now.push_back({sheet, range, OwnedValidation(validation_ref(present))});
    return now;
}

void validations_unrelocate(std::vector<OldValidation> old, const Workbook *home)
{
    // Goes backwards, so that where ranges overlap the rule that was kept first is applied last
    // and wins. Each entry is released as soon as it is done.
    for (; !old.empty(); old.pop_back()) {
        const auto &[sheet, range, rule] = old.back();
        if (!IS_SHEET(sheet))
            continue;
        const Validation *now = mstyle_get_validation(sheet_style_get(sheet, range.start.col, range.start.row));
        QdlExpr *was[2] = {};
        bool is_same = true;
        for (int i = 0; i < 2; ++i)
            if (QdlExpr *expr = rule->expr[i].get()) {
                // The old expression is worked out against the one that is in the cell now. If
                // there is none to compare with, it is taken as it was.
                was[i] = now && now->expr[i] ? qdl_expr_as_it_was(expr, now->expr[i].get(), sheet, home)
                                             : qdl_expr_ref(expr);
                is_same &= alike(was[i], expr);
            }
        const OwnedValidation followed = with_expressions(rule.get(), was[0], was[1]);
        // If nothing differs, the old rule itself goes back, so that the cells share it again
        // instead of getting an equal copy. The copy has taken over both expressions in any case
        // and releases them.
        set_rule(sheet, range, is_same ? rule.get() : followed.get());
    }
}

std::vector<KeptValidation> validations_leave(Sheet *sheet)
{
    std::vector<KeptValidation> kept;
    sheet_style_each_piece(sheet, nullptr, [&](const QdlStyle *style, const Range &piece) {
        Validation *rule = mstyle_get_validation(style);
        if (!has_formula(rule))
            return;
        // The rules remain on the sheet; only references to them are collected. The expressions
        // are kept as seen from the top left cell of each piece.
        kept.push_back({{sheet, piece, OwnedValidation(validation_ref(rule))}, {}});
        for (int i = 0; i < 2; ++i)
            if (QdlExpr *expr = rule->expr[i].get())
                kept.back().expr[i].keep(OwnedExpr(qdl_expr_ref(expr)), sheet, piece.start);
    });
    return kept;
}

void validations_come_back(std::vector<KeptValidation> kept)
{
    for (auto &[old, expr] : kept) {
        OwnedExpr now[2] = {expr[0].take(), expr[1].take()};
        // Rules whose expressions come back unchanged are still right on the sheet, so only the
        // others are applied again.
        if (alike(now[0].get(), old.rule->expr[0].get()) && alike(now[1].get(), old.rule->expr[1].get()))
            continue;
        const OwnedValidation followed = with_expressions(old.rule.get(), now[0].release(), now[1].release());
        set_rule(old.sheet, old.range, followed.get());
    }
}
