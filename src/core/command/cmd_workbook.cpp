/*
 * Builds the undoable commands for defined names, zoom, the document's summary and print settings.
 * The functions that callers use fill a command with what it needs and pass it to
 * command_push_undo, which runs redo once and lists the command if that succeeds. Names are looked
 * up by position and text when a command runs, and their expressions wander between the name and
 * the command. Zoom, summary and print settings keep old and new values side by side and write the
 * one or the other.
 */
#include "core/command/cmd_workbook.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/formula/expr.h"
#include "core/formula/name.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/kept_links.h"
#include "core/sheet/print_info.h"
#include "core/sheet/sheet.h"
#include "core/workbook/summary.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

// ---- Names

namespace
{
struct CmdDefineName : QdlCommand {
    ParsePos pp;
    std::string name;
    KeptExpr expr; // to be installed; after the command ran, what it replaced, if anything

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdDefineName::redo(WorkbookControl *wbc)
{
    // `expr` serves both directions. When a name is changed from 5 to 8, it holds 8 before the
    // redo, 5 after it, and 8 again after the undo.
    if (QdlNamedExpr *nexpr = expr_name_defined(&pp, name.c_str())) {
        // Referenced before the name gets its new expression, so that the old one outlives the
        // replacement.
        OwnedExpr old(qdl_expr_ref(nexpr->expr));
        expr_name_set_expr(nexpr, expr.take().release());
        expr.keep(std::move(old), sheet, nexpr->pos.eval);
        return Outcome::DONE;
    }
    std::string error;
    // Nothing is put back into `expr` here; that it is empty tells undo that the name was new.
    if (expr_name_add(&pp, name.c_str(), expr.take().release(), &error, true))
        return Outcome::DONE;
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), error);
    return Outcome::REFUSED;
}

// A new name stays as one that nobody defined: what was stored of formulas that use it finds it again after a redo.
Outcome CmdDefineName::undo(WorkbookControl *)
{
    QdlNamedExpr *nexpr = expr_name_defined(&pp, name.c_str());
    g_return_val_if_fail(nexpr != nullptr, Outcome::REFUSED);
    OwnedExpr current(qdl_expr_ref(nexpr->expr));
    // Copied before the name changes, so that the expression is kept with the position it was seen
    // from as a definition.
    const CellPos seen_from = nexpr->pos.eval;
    if (expr)
        expr_name_set_expr(nexpr, expr.take().release());
    else
        expr_name_downgrade_to_placeholder(nexpr);
    // What undo has taken off the name is what the next redo installs.
    expr.keep(std::move(current), sheet, seen_from);
    return Outcome::DONE;
}

Outcome cmd_define_name(WorkbookControl *wbc, const char *name, const ParsePos *pp, QdlExpr *expr)
{
    // Owned first, so that the early returns below free it, also the one for an unchanged
    // expression.
    OwnedExpr owned(expr);
    g_return_val_if_fail(name != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(pp != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(expr != nullptr, Outcome::REFUSED);
    if (expr_name_check_for_loop(name, expr)) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), text_printf(_("'%s' has a circular reference"), name));
        return Outcome::REFUSED;
    }
    const QdlNamedExpr *nexpr = expr_name_defined(pp, name);
    const bool is_new = !nexpr;
    // Asked for new names alone; an existing one keeps its name and just gets another expression.
    if (const auto complaint = is_new ? expr_name_complaint(pp, name) : std::nullopt) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), *complaint);
        return Outcome::REFUSED;
    }
    // DONE doesn't mean here that a command was listed: the newest one on the undo list is still
    // the one from before.
    if (!is_new && qdl_expr_equal(expr, nexpr->expr))
        return Outcome::DONE; // nothing would change
    auto cmd = std::make_unique<CmdDefineName>();
    // This is the sheet to show after a run, not the scope of the name, which is in `pp`.
    cmd->sheet = wb_control_cur_sheet(wbc);
    cmd->pp = *pp;
    cmd->name = name;
    cmd->expr.keep(std::move(owned), cmd->sheet, pp->eval);
    cmd->descriptor = text_printf(is_new ? _("Define Name %s") : _("Update Name %s"), name);
    return command_push_undo(wbc, std::move(cmd));
}

namespace
{
struct CmdRemoveName : QdlCommand {
    ParsePos pp; // its scope, and where its expression is seen from
    std::string name;
    // Empty until redo has taken the definition off the name; undo hands it back.
    KeptExpr expr;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
struct CmdRescopeName : QdlCommand {
    ParsePos pp; // where it is
    std::string name;
    Sheet *target; // where it goes; after the command ran, where it came from

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override { return redo(wbc); }
};
} // namespace

// The name stays as one that formulas use and nobody defined, so that undo finds them again.
Outcome CmdRemoveName::redo(WorkbookControl *)
{
    QdlNamedExpr *nexpr = expr_name_defined(&pp, name.c_str());
    g_return_val_if_fail(nexpr != nullptr, Outcome::REFUSED);
    // The reference must be taken before the downgrade, after which the name no longer has this
    // definition.
    expr.keep(OwnedExpr(qdl_expr_ref(nexpr->expr)), sheet, pp.eval);
    expr_name_downgrade_to_placeholder(nexpr);
    return Outcome::DONE;
}

Outcome CmdRemoveName::undo(WorkbookControl *)
{
    // No place for an error text is given, so a failure shows just as a refusal.
    return done_if(expr_name_add(&pp, name.c_str(), expr.take().release(), nullptr, true));
}

Outcome cmd_remove_name(WorkbookControl *wbc, const QdlNamedExpr *nexpr)
{
    g_return_val_if_fail(nexpr != nullptr, Outcome::REFUSED);
    auto cmd = std::make_unique<CmdRemoveName>();
    cmd->sheet = wb_control_cur_sheet(wbc);
    // Position and text are copied because each run looks the name up again instead of holding on
    // to `nexpr`.
    cmd->pp = nexpr->pos;
    cmd->name = nexpr->name.c_str();
    cmd->descriptor = text_printf(_("Remove Name %s"), cmd->name.c_str());
    return command_push_undo(wbc, std::move(cmd));
}

Outcome CmdRescopeName::redo(WorkbookControl *wbc)
{
    QdlNamedExpr *nexpr = expr_name_defined(&pp, name.c_str());
    g_return_val_if_fail(nexpr != nullptr, Outcome::REFUSED);
    if (const auto error = expr_name_set_scope(nexpr, target)) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), *error);
        return Outcome::REFUSED;
    }
    // After a move from a sheet to the workbook, pp.sheet is null and `target` is that sheet, so
    // the same code moves the name back as undo and forth again as redo. A refused move returns
    // before the swap, and both fields still fit.
    std::swap(pp.sheet, target);
    return Outcome::DONE;
}

Outcome cmd_rescope_name(WorkbookControl *wbc, const QdlNamedExpr *nexpr, Sheet *sheet)
{
    g_return_val_if_fail(nexpr != nullptr, Outcome::REFUSED);
    auto cmd = std::make_unique<CmdRescopeName>();
    cmd->sheet = wb_control_cur_sheet(wbc);
    cmd->pp = nexpr->pos;
    cmd->name = nexpr->name.c_str();
    cmd->target = sheet;
    cmd->descriptor = text_printf(_("Move Name %s"), cmd->name.c_str());
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Zoom

namespace
{
struct CmdZoom : QdlCommand {
    std::vector<Sheet *> sheets;
    double new_factor;
    // Parallel to `sheets`: undo gives sheet i the factor at i, so both lists must keep the same
    // length and order.
    std::vector<double> old_factors;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdZoom::redo(WorkbookControl *)
{
    for (Sheet *sheet : sheets)
        sheet_set_zoom_factor(sheet, new_factor, false, true);
    return Outcome::DONE;
}

Outcome CmdZoom::undo(WorkbookControl *)
{
    for (size_t i = 0; i < sheets.size(); ++i)
        sheet_set_zoom_factor(sheets[i], old_factors[i], false, true);
    return Outcome::DONE;
}

Outcome cmd_zoom(WorkbookControl *wbc, const std::vector<Sheet *> &sheets, double factor)
{
    g_return_val_if_fail(wbc != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(!sheets.empty(), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdZoom>();
    cmd->sheets = sheets;
    cmd->new_factor = factor;
    std::string names;
    for (const Sheet *sheet : sheets) {
        cmd->old_factors.push_back(sheet->last_zoom_factor_used);
        names += (names.empty() ? "" : ", ") + sheet->name_unquoted;
    }
    // A factor of 1 is 100%: with 0.75 and the sheets A and B this reads "Zoom A, B to 75%". Just
    // the names are cut, so the percentage stays readable.
    cmd->descriptor = text_printf(_("Zoom %s to %.0f%%"), cmd_list_text_cut(names).c_str(), factor * 100);
    return command_push_undo(wbc, std::move(cmd));
}

// ---- The summary of the document

using OwnedSummaryItem = Owned<SummaryItem, summary_item_free>;

namespace
{
struct CmdChangeSummary : QdlCommand {
    std::vector<OwnedSummaryItem> new_info;
    std::vector<OwnedSummaryItem> old_info; // an empty text for what wasn't there

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

static Outcome set_summary(WorkbookControl *wbc, const std::vector<OwnedSummaryItem> &items)
{
    Workbook *wb = wb_control_workbook(wbc);
    // The workbook gets copies, as the command needs its items again for the next undo or redo.
    for (const OwnedSummaryItem &item : items)
        workbook_add_summary_info(wb, summary_item_copy(item.get()));
    // Marked here, because update_after_action marks nothing for a command without a sheet.
    workbook_set_dirty(wb, true);
    return Outcome::DONE;
}

Outcome CmdChangeSummary::redo(WorkbookControl *wbc)
{
    return set_summary(wbc, new_info);
}

Outcome CmdChangeSummary::undo(WorkbookControl *wbc)
{
    return set_summary(wbc, old_info);
}

Outcome cmd_change_summary(WorkbookControl *wbc, std::vector<SummaryItem *> changes)
{
    // An empty list counts as done and leaves no step to undo.
    if (changes.empty())
        return Outcome::DONE;
    auto cmd = std::make_unique<CmdChangeSummary>();
    const Workbook *wb = wb_control_workbook(wbc);
    for (SummaryItem *item : changes) {
        SummaryItem *old = summary_item_by_name(item->name.c_str(), wb->summary_info.get());
        cmd->new_info.emplace_back(item);
        cmd->old_info.emplace_back(old ? old : summary_item_new_string(item->name.c_str(), ""));
    }
    // Each changed item weighs one in the undo budget.
    cmd->size = int(changes.size());
    cmd->descriptor = _("Changing summary info");
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Print settings

using OwnedPrintInfo = Owned<PrintInformation, print_info_free>;

namespace
{
struct CmdPrintSetup : QdlCommand {
    OwnedPrintInfo new_pi;
    OwnedPrintInfo before;              // null, or what has changed to `new_pi`: only that is set
    // Entry i belongs to sheet i of sheets_of.
    std::vector<OwnedPrintInfo> old_pi; // of each sheet; filled by the first run

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    std::vector<Sheet *> sheets_of(const WorkbookControl *wbc) const;
};
} // namespace

std::vector<Sheet *> CmdPrintSetup::sheets_of(const WorkbookControl *wbc) const
{
    // Without a sheet the workbook's list is read anew at each run; `old_pi` relies on its order
    // being that of the first run.
    return sheet ? std::vector<Sheet *>{sheet} : wb_control_workbook(wbc)->sheets;
}

Outcome CmdPrintSetup::redo(WorkbookControl *wbc)
{
    // Old records are stored once. A later redo follows an undo that has put copies of them back,
    // so they still fit.
    const bool is_first = old_pi.empty();
    for (Sheet *sheet : sheets_of(wbc)) {
        sheet_set_dirty(sheet, true);
        // Up to the swap, `old` is the record being made. With `before` it starts as the sheet's
        // own and takes over just the differences: if the scale alone went from 100 to 80, a sheet
        // gets 80 and keeps its own margins. Without `before` it is a copy of `new_pi` as a whole.
        OwnedPrintInfo old(print_info_dup(before ? sheet->print_info.get() : new_pi.get()));
        if (before)
            print_info_take_changes(old.get(), *before, *new_pi);
        // From here on `old` does hold the former record, which is freed at the end of the turn
        // unless it is stored.
        sheet->print_info.swap(old);
        if (is_first)
            old_pi.push_back(std::move(old));
    }
    return Outcome::DONE;
}

Outcome CmdPrintSetup::undo(WorkbookControl *wbc)
{
    const std::vector<Sheet *> sheets = sheets_of(wbc);
    // Without a record for each sheet the pairing by position would fail, so nothing is touched.
    g_return_val_if_fail(old_pi.size() == sheets.size(), Outcome::REFUSED);
    for (size_t i = 0; i < sheets.size(); ++i) {
        sheet_set_dirty(sheets[i], true);
        // A copy again, so that `old_pi` can serve another undo.
        sheets[i]->print_info.reset(print_info_dup(old_pi[i].get()));
    }
    return Outcome::DONE;
}

static Outcome set_up_print(WorkbookControl *wbc, Sheet *sheet, const PrintInformation *before,
                            const PrintInformation *pi)
{
    auto cmd = std::make_unique<CmdPrintSetup>();
    cmd->sheet = sheet;
    // A fixed weight in the undo budget, whatever the number of sheets.
    cmd->size = 10;
    cmd->new_pi.reset(print_info_dup(pi));
    cmd->before.reset(before ? print_info_dup(before) : nullptr);
    cmd->descriptor =
        sheet ? text_printf(_("Page Setup For %s"), sheet->name_unquoted.c_str()) : _("Page Setup For All Sheets");
    return command_push_undo(wbc, std::move(cmd));
}

Outcome cmd_print_setup(WorkbookControl *wbc, Sheet *sheet, const PrintInformation *pi)
{
    return set_up_print(wbc, sheet, nullptr, pi);
}

Outcome cmd_print_setup_changes(WorkbookControl *wbc, const PrintInformation *before, const PrintInformation *after)
{
    return set_up_print(wbc, nullptr, before, after);
}
