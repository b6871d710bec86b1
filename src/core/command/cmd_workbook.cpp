#include "core/command/cmd_workbook.h"

#include "core/base/text.h"
#include "core/formula/expr.h"
#include "core/formula/name.h"
#include "core/io/cmd_context.h"
#include "core/sheet/print_info.h"
#include "core/sheet/sheet.h"
#include "core/workbook/summary.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

// ---- Names

namespace
{
struct CmdDefineNameFields {
    ParsePos pp;
    std::string name;
    OwnedExpr expr; // to be installed; after the command ran, what it replaced, if anything
};
} // namespace

static bool cmd_define_name_undo(QdlCommand *, WorkbookControl *);
static bool cmd_define_name_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdDefineName, cmd_define_name_undo, cmd_define_name_redo, nullptr)

static bool cmd_define_name_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdDefineName *>(cmd);
    if (QdlNamedExpr *nexpr = expr_name_defined(&me->pp, me->name.c_str())) {
        OwnedExpr old(qdl_expr_ref(nexpr->expr));
        expr_name_set_expr(nexpr, me->expr.release());
        me->expr = std::move(old);
        return false;
    }
    std::string error;
    if (expr_name_add(&me->pp, me->name.c_str(), me->expr.release(), &error, true))
        return false;
    qdl_cmd_context_error_invalid(QDL_CMD_CONTEXT(wbc), _("Name"), error.c_str());
    return true;
}

// A new name stays as one that nobody defined: what was stored of formulas that use it finds it again after a redo.
static bool cmd_define_name_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdDefineName *>(cmd);
    QdlNamedExpr *nexpr = expr_name_defined(&me->pp, me->name.c_str());
    g_return_val_if_fail(nexpr != nullptr, true);
    OwnedExpr current(qdl_expr_ref(nexpr->expr));
    if (me->expr)
        expr_name_set_expr(nexpr, me->expr.release());
    else
        expr_name_downgrade_to_placeholder(nexpr);
    me->expr = std::move(current);
    return false;
}

bool cmd_define_name(WorkbookControl *wbc, const char *name, const ParsePos *pp, QdlExpr *expr)
{
    OwnedExpr owned(expr);
    g_return_val_if_fail(name != nullptr, true);
    g_return_val_if_fail(pp != nullptr, true);
    g_return_val_if_fail(expr != nullptr, true);
    if (expr_name_check_for_loop(name, expr)) {
        qdl_cmd_context_error_invalid(QDL_CMD_CONTEXT(wbc), name, _("has a circular reference"));
        return true;
    }
    const QdlNamedExpr *nexpr = expr_name_defined(pp, name);
    const bool is_new = !nexpr;
    if (!is_new && qdl_expr_equal(expr, nexpr->expr))
        return false; // nothing would change
    auto *me = CmdDefineName_new();
    me->sheet = wb_control_cur_sheet(wbc);
    me->pp = *pp;
    me->name = name;
    me->expr = std::move(owned);
    me->descriptor = text_printf(is_new ? _("Define Name %s") : _("Update Name %s"), name);
    return command_push_undo(wbc, me);
}

namespace
{
struct CmdRemoveNameFields {
    ParsePos pp; // its scope, and where its expression is seen from
    std::string name;
    OwnedExpr expr;
};
struct CmdRescopeNameFields {
    ParsePos pp; // where it is
    std::string name;
    Sheet *target; // where it goes; after the command ran, where it came from
};
} // namespace

static bool cmd_remove_name_undo(QdlCommand *, WorkbookControl *);
static bool cmd_remove_name_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdRemoveName, cmd_remove_name_undo, cmd_remove_name_redo, nullptr)

// The name stays as one that formulas use and nobody defined, so that undo finds them again.
static bool cmd_remove_name_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdRemoveName *>(cmd);
    QdlNamedExpr *nexpr = expr_name_defined(&me->pp, me->name.c_str());
    g_return_val_if_fail(nexpr != nullptr, true);
    me->expr.reset(qdl_expr_ref(nexpr->expr));
    expr_name_downgrade_to_placeholder(nexpr);
    return false;
}

static bool cmd_remove_name_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdRemoveName *>(cmd);
    return !expr_name_add(&me->pp, me->name.c_str(), me->expr.release(), nullptr, true);
}

bool cmd_remove_name(WorkbookControl *wbc, const QdlNamedExpr *nexpr)
{
    g_return_val_if_fail(nexpr != nullptr, true);
    auto *me = CmdRemoveName_new();
    me->sheet = wb_control_cur_sheet(wbc);
    me->pp = nexpr->pos;
    me->name = nexpr->name.c_str();
    me->descriptor = text_printf(_("Remove Name %s"), me->name.c_str());
    return command_push_undo(wbc, me);
}

static bool cmd_rescope_name_run(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdRescopeName, cmd_rescope_name_run, cmd_rescope_name_run, nullptr)

static bool cmd_rescope_name_run(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdRescopeName *>(cmd);
    QdlNamedExpr *nexpr = expr_name_defined(&me->pp, me->name.c_str());
    g_return_val_if_fail(nexpr != nullptr, true);
    if (const auto error = expr_name_set_scope(nexpr, me->target)) {
        qdl_cmd_context_error_invalid(QDL_CMD_CONTEXT(wbc), _("Name"), error->c_str());
        return true;
    }
    std::swap(me->pp.sheet, me->target);
    return false;
}

bool cmd_rescope_name(WorkbookControl *wbc, const QdlNamedExpr *nexpr, Sheet *sheet)
{
    g_return_val_if_fail(nexpr != nullptr, true);
    auto *me = CmdRescopeName_new();
    me->sheet = wb_control_cur_sheet(wbc);
    me->pp = nexpr->pos;
    me->name = nexpr->name.c_str();
    me->target = sheet;
    me->descriptor = text_printf(_("Move Name %s"), me->name.c_str());
    return command_push_undo(wbc, me);
}

// ---- Zoom

namespace
{
struct CmdZoomFields {
    std::vector<Sheet *> sheets;
    double new_factor;
    std::vector<double> old_factors;
};
} // namespace

static bool cmd_zoom_undo(QdlCommand *, WorkbookControl *);
static bool cmd_zoom_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdZoom, cmd_zoom_undo, cmd_zoom_redo, nullptr)

static bool cmd_zoom_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdZoom *>(cmd);
    for (Sheet *sheet : me->sheets)
        sheet_set_zoom_factor(sheet, me->new_factor, false, true);
    return false;
}

static bool cmd_zoom_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdZoom *>(cmd);
    for (size_t i = 0; i < me->sheets.size(); ++i)
        sheet_set_zoom_factor(me->sheets[i], me->old_factors[i], false, true);
    return false;
}

bool cmd_zoom(WorkbookControl *wbc, const std::vector<Sheet *> &sheets, double factor)
{
    g_return_val_if_fail(wbc != nullptr, true);
    g_return_val_if_fail(!sheets.empty(), true);
    auto *me = CmdZoom_new();
    me->sheets = sheets;
    me->new_factor = factor;
    std::string names;
    for (const Sheet *sheet : sheets) {
        me->old_factors.push_back(sheet->last_zoom_factor_used);
        names += (names.empty() ? "" : ", ") + sheet->name_unquoted;
    }
    me->descriptor = text_printf(_("Zoom %s to %.0f%%"), cmd_list_text_cut(names).c_str(), factor * 100);
    return command_push_undo(wbc, me);
}

// ---- The summary of the document

using OwnedSummaryItem = Owned<SummaryItem, summary_item_free>;

namespace
{
struct CmdChangeSummaryFields {
    std::vector<OwnedSummaryItem> new_info;
    std::vector<OwnedSummaryItem> old_info; // an empty text for what wasn't there
};
} // namespace

static bool cmd_change_summary_undo(QdlCommand *, WorkbookControl *);
static bool cmd_change_summary_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdChangeSummary, cmd_change_summary_undo, cmd_change_summary_redo, nullptr)

static bool set_summary(WorkbookControl *wbc, const std::vector<OwnedSummaryItem> &items)
{
    Workbook *wb = wb_control_workbook(wbc);
    for (const OwnedSummaryItem &item : items)
        workbook_add_summary_info(wb, summary_item_copy(item.get()));
    workbook_set_dirty(wb, true);
    return false;
}

static bool cmd_change_summary_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    return set_summary(wbc, static_cast<CmdChangeSummary *>(cmd)->new_info);
}

static bool cmd_change_summary_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    return set_summary(wbc, static_cast<CmdChangeSummary *>(cmd)->old_info);
}

bool cmd_change_summary(WorkbookControl *wbc, std::vector<SummaryItem *> changes)
{
    if (changes.empty())
        return false;
    auto *me = CmdChangeSummary_new();
    const Workbook *wb = wb_control_workbook(wbc);
    for (SummaryItem *item : changes) {
        SummaryItem *old = summary_item_by_name(item->name.c_str(), wb->summary_info.get());
        me->new_info.emplace_back(item);
        me->old_info.emplace_back(old ? old : summary_item_new_string(item->name.c_str(), ""));
    }
    me->size = int(changes.size());
    me->descriptor = _("Changing summary info");
    return command_push_undo(wbc, me);
}

// ---- Print settings

using OwnedPrintInfo = Owned<PrintInformation, print_info_free>;

namespace
{
struct CmdPrintSetupFields {
    OwnedPrintInfo new_pi;
    std::vector<OwnedPrintInfo> old_pi; // of each sheet; filled by the first run
};
} // namespace

static bool cmd_print_setup_undo(QdlCommand *, WorkbookControl *);
static bool cmd_print_setup_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdPrintSetup, cmd_print_setup_undo, cmd_print_setup_redo, nullptr)

static std::vector<Sheet *> sheets_of(const CmdPrintSetup *me, const WorkbookControl *wbc)
{
    return me->sheet ? std::vector<Sheet *>{me->sheet} : wb_control_workbook(wbc)->sheets;
}

static bool cmd_print_setup_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdPrintSetup *>(cmd);
    const bool is_first = me->old_pi.empty();
    for (Sheet *sheet : sheets_of(me, wbc)) {
        sheet_set_dirty(sheet, true);
        OwnedPrintInfo old(print_info_dup(me->new_pi.get()));
        sheet->print_info.swap(old);
        if (is_first)
            me->old_pi.push_back(std::move(old));
    }
    return false;
}

static bool cmd_print_setup_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdPrintSetup *>(cmd);
    const std::vector<Sheet *> sheets = sheets_of(me, wbc);
    g_return_val_if_fail(me->old_pi.size() == sheets.size(), true);
    for (size_t i = 0; i < sheets.size(); ++i) {
        sheet_set_dirty(sheets[i], true);
        sheets[i]->print_info.reset(print_info_dup(me->old_pi[i].get()));
    }
    return false;
}

bool cmd_print_setup(WorkbookControl *wbc, Sheet *sheet, const PrintInformation *pi)
{
    auto *me = CmdPrintSetup_new();
    me->sheet = sheet;
    me->size = 10;
    me->new_pi.reset(print_info_dup(pi));
    me->descriptor =
        sheet ? text_printf(_("Page Setup For %s"), sheet->name_unquoted.c_str()) : _("Page Setup For All Sheets");
    return command_push_undo(wbc, me);
}
