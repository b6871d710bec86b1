/*
 * Remembers, as text, the expressions and validation rules outside some sheets that refer to them,
 * and parses that text again once sheets of those names are back. The first pass keeps the text of
 * each such expression, the second adds the text that the deletion left, and the last one restores
 * only where that second text still stands. Calling them in another order would make this
 * comparison meaningless. Validation rules have no second text and are recognised by their address
 * instead.
 */
#include "core/command/outside_references.h"

#include "core/formula/dependent.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/style/sheet_style.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <map>

// As it stands now; null when it has gone.
static const QdlExpr *expression_of(const OutsideReference &reference)
{
    // The reference holds the name itself, so it can still be asked here whether it is active
    // after it has been removed.
    if (reference.name)
        return reference.name->active ? reference.name->expr : nullptr;
    const auto &[eval, sheet, wb] = reference.pp;
    if (!IS_SHEET(sheet))
        return nullptr;
    // `dep` is a bare pointer that nothing here keeps alive, so it is first looked up among the
    // dependents that the sheet has now and followed only when found there.
    if (reference.dep) {
        const std::vector<Dependent *> present = sheet_dependents(sheet);
        return std::ranges::find(present, reference.dep) == present.end() ? nullptr : reference.dep->expression;
    }
    const Cell *cell = sheet_cell_get(sheet, eval.col, eval.row);
    // Within an array formula the expression is that of the corner, whichever of its cells is
    // asked.
    const QdlExpr *array = cell_is_array(cell);
    return array ? array->array.corner_expr : cell ? cell->base.expression : nullptr;
}

// Relative references are written as seen from `pp`, and put_back() parses them from the same
// place, so they come out pointing at the same cells. What has gone gives an empty text.
static std::string text_of(const OutsideReference &reference)
{
    const QdlExpr *expr = expression_of(reference);
    return expr ? qdl_expr_as_string(expr, &reference.pp, qdl_expr_conventions_default) : "";
}

// By its cells or its names.
static bool refers_to(const QdlExpr *expr, const std::vector<Sheet *> &sheets)
{
    const auto is_one = [&](const Sheet *sheet) { return std::ranges::find(sheets, sheet) != sheets.end(); };
    return expr && (std::ranges::any_of(qdl_expr_referenced_sheets(expr), is_one) ||
                    qdl_expr_find(expr, [&](const QdlExpr *node) {
                        // A name counts when it is scoped to one of the sheets or positioned on
                        // one. What the name itself refers to isn't followed here; outside names
                        // are collected as entries of their own.
                        return node->oper == QDL_EXPR_OP_NAME &&
                               (is_one(node->name.sheet_scope) || is_one(node->name.named_expr->pos.sheet));
                    }));
}

// The texts are written as seen from the first cell of the sheet, not from the piece. put_back()
// has to parse them from there too, or relative references would move.
static void collect_rules(Sheet *sheet, const std::vector<Sheet *> &sheets, std::vector<OutsideRule> &rules)
{
    const ParsePos pp = {{0, 0}, sheet, sheet->workbook};
    sheet_style_each_piece(sheet, nullptr, [&](const QdlStyle *style, const Range &piece) {
        Validation *rule = mstyle_get_validation(style);
        if (!rule || (!refers_to(rule->expr[0].get(), sheets) && !refers_to(rule->expr[1].get(), sheets)))
            return;
        // Holding a reference to the rule keeps its address from being used for another one, so
        // comparing pointers later is enough to recognise it.
        OutsideRule &kept = rules.emplace_back(sheet, piece, Owned<Validation, validation_unref>(validation_ref(rule)));
        for (int i = 0; i < 2; ++i)
            if (rule->expr[i])
                kept.texts[i] = qdl_expr_as_string(rule->expr[i].get(), &pp, qdl_expr_conventions_default);
    });
}

OutsideReferences outside_references_to(const std::vector<Sheet *> &sheets)
{
    OutsideReferences references;
    // Tests before it writes: only expressions that refer to the sheets get a text and are kept.
    const auto collect = [&](OutsideReference reference) {
        if (!refers_to(expression_of(reference), sheets))
            return;
        reference.text = text_of(reference);
        references.expressions.push_back(std::move(reference));
    };
    const auto collect_names = [&](const QdlNamedExprCollection *names) {
        if (names)
            for (const auto &[text, nexpr] : names->names)
                collect({nexpr->pos, {}, Owned<QdlNamedExpr, expr_name_unref>(expr_name_ref(nexpr))});
    };
    for (Workbook *wb : qdl_app_workbook_list()) {
        collect_names(wb->names);
        for (Sheet *sheet : wb->sheets) {
            if (std::ranges::find(sheets, sheet) != sheets.end())
                continue;
            collect_names(sheet->names);
            for (Dependent *dep : sheet_dependents(sheet)) {
                // A cell is remembered by its place alone and looked up anew each time; other
                // dependents have to be remembered by pointer as well.
                const ParsePos pp = {dependent_pos(dep), sheet, wb};
                collect({pp, {}, nullptr, dependent_is_cell(dep) ? nullptr : dep});
            }
            collect_rules(sheet, sheets, references.rules);
        }
    }
    return references;
}

// Belongs right after the sheets have gone. An edit made before this call would be taken for the
// work of the deletion and be overwritten on restoring.
void outside_references_broke(OutsideReferences &references)
{
    for (OutsideReference &reference : references.expressions)
        reference.broken = text_of(reference);
}

static void put_back(OutsideReference &reference)
{
    // With "Data!A1+1" turned into "#REF!+1", the old text returns only if "#REF!+1" is still
    // there; if somebody has typed 5 since, the 5 stays.
    if (text_of(reference) != reference.broken)
        return;
    OwnedExpr expr(qdl_expr_parse_str_simple(reference.text.c_str(), &reference.pp));
    if (!expr)
        return; // this one was saved under another name
    // The name takes the expression over, hence release(). The branches for `dep` and for a plain
    // cell only lend it, and `expr` lets go of it at the end.
    if (reference.name)
        return expr_name_set_expr(reference.name.get(), expr.release());
    if (reference.dep) {
        // Linked only after the new expression is set, as the links follow from what it reads;
        // then it is queued to be computed.
        dependent_set_expr(reference.dep, expr.get());
        dependent_link(reference.dep);
        return dependent_queue_recalc(reference.dep);
    }
    const auto &[eval, sheet, wb] = reference.pp;
    Cell *cell = sheet_cell_get(sheet, eval.col, eval.row);
    if (const QdlExpr *part = cell_is_array(cell)) {
        // An array is set as a whole, counted from `eval` as its corner: 3 columns and 2 rows from
        // column 1, row 4 end at column 3, row 5.
        const Range array = {eval, {eval.col + part->array.cols - 1, eval.row + part->array.rows - 1}};
        cell_set_array_formula(sheet, eval.col, eval.row, array.end.col, array.end.row, expr.release());
        sheet_region_queue_recalc(sheet, &array);
    } else {
        sheet_cell_set_expr(cell, expr.get());
    }
}

using SharedRules = std::map<std::pair<const Sheet *, const Validation *>, Owned<Validation, validation_unref>>;

// Cells with one rule share one again.
static void put_back(const OutsideRule &kept, SharedRules &shared)
{
    if (!IS_SHEET(kept.sheet))
        return;
    const Validation *old = kept.rule.get();
    const auto &[col, row] = kept.range.start;
    // Only the first cell of the piece is looked at. If it has another rule by now, the whole
    // piece is left alone.
    if (mstyle_get_validation(sheet_style_get(kept.sheet, col, row)) != old)
        return;
    // The first piece of a rule creates the new one and the others find it here: a rule on three
    // pieces gives one new rule and three styles that hold it. The sheet is part of the key
    // because the texts are parsed for that sheet.
    Owned<Validation, validation_unref> &rule = shared[{kept.sheet, old}];
    if (!rule) {
        const ParsePos pp = {{0, 0}, kept.sheet, kept.sheet->workbook};
        QdlExpr *expr[2] = {};
        for (int i = 0; i < 2; ++i)
            if (!kept.texts[i].empty())
                expr[i] = qdl_expr_parse_str_simple(kept.texts[i].c_str(), &pp);
        // All but the expressions comes from the old rule. An expression without a text, or with
        // one that can't be parsed, is null.
        rule.reset(validation_new(old->style, old->type, old->op, old->title.c_str(), old->msg.c_str(), expr[0],
                                  expr[1], old->allow_blank, old->use_dropdown));
    }
    QdlStyle *style = mstyle_new();
    // The style gets a reference of its own, since the map keeps its one for the pieces still to
    // come.
    mstyle_set_validation(style, validation_ref(rule.get()));
    sheet_style_apply_range(kept.sheet, &kept.range, style);
}

void outside_references_restore(OutsideReferences references)
{
    for (OutsideReference &reference : references.expressions)
        put_back(reference);
    SharedRules shared;
    for (const OutsideRule &rule : references.rules)
        put_back(rule, shared);
}
