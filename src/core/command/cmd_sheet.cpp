#include "core/command/cmd_sheet.h"

#include "base/text.h"
#include "core/file/xml_kept_sheet.h"
#include "core/formula/dependent.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet_copy.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Reorganising

namespace
{
struct DeletedSheet {
    int index;
    Sheet *sheet; // what is left of it
    KeptSheet contents;
    std::vector<Owned<Cell, cell_destroy>> links; // its cells that read other workbooks, which go on meanwhile
    std::vector<Owned<QdlNamedExpr, expr_name_unref>> names{}; // that it had for itself
    uint64_t change = 0;                                       // under which references to it are given back
};

struct CmdReorganizeSheets : QdlCommand {
    Workbook *wb;
    SheetReorganisation change; // by places after the deletion
    std::vector<int> deleted;   // old places, the last first
    std::vector<std::optional<std::string>> old_names;
    std::vector<OwnedColor> old_colors_back, old_colors_fore;
    std::vector<bool> old_locks, old_visibility;
    int kept_sheets; // how many there are after the deletion
    int new_sheets;
    std::vector<DeletedSheet> deleted_sheets_data; // the first first

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void delete_sheets();
    void restore_sheets();
};
} // namespace

static std::vector<Owned<Cell, cell_destroy>> links_of(Sheet *sheet)
{
    std::vector<Owned<Cell, cell_destroy>> links;
    for (const Dependent *dep : sheet_dependents(sheet))
        if (dependent_is_cell(dep) && dep->flags & DEPENDENT_GOES_INTERBOOK) {
            Cell *link = links.emplace_back(cell_copy(reinterpret_cast<const Cell *>(dep))).get();
            cell_copy_follow(link, sheet, DEPENDENT_SAVED_CELL);
        }
    return links;
}

static void bring_links_back(const DeletedSheet &data)
{
    for (const auto &link : data.links)
        if (Cell *cell = sheet_cell_get(data.sheet, link->pos.col, link->pos.row)) {
            dependent_set_expr(&cell->base, link->base.expression);
            dependent_link(&cell->base);
            dependent_queue_recalc(&cell->base);
        }
}

// Whoever used a name of the sheet uses it again.
static void bring_names_back(const DeletedSheet &data)
{
    const ParsePos scope = {{0, 0}, data.sheet, data.sheet->workbook};
    for (const auto &name : data.names)
        if (QdlNamedExpr *back = expr_name_defined(&scope, name->name.c_str()))
            expr_name_replace(name.get(), back);
}

void CmdReorganizeSheets::delete_sheets()
{
    if (deleted.empty())
        return;
    std::vector<Sheet *> going;
    for (const int index : deleted)
        going.push_back(wb->sheets[size_t(index)]);
    deleted_sheets_data.clear();
    for (Sheet *sheet : going) {
        DeletedSheet &data =
            deleted_sheets_data.emplace_back(sheet->index_in_wb, sheet, xml_sheet_keep(sheet), links_of(sheet));
        if (sheet->names)
            for (const auto &[text, nexpr] : sheet->names->names)
                data.names.emplace_back(expr_name_ref(nexpr));
    }

    workbook_forget_commands(wb, true); // they may refer to the sheets
    workbook_each_control(wb, command_setup_combos);
    for (DeletedSheet &data : deleted_sheets_data) {
        data.change = sheet_deps_destroy(data.sheet);
        workbook_sheet_detach(wb, data.sheet, false);
    }
    std::ranges::reverse(deleted_sheets_data);
    workbook_recalc_all(wb);
}

void CmdReorganizeSheets::restore_sheets()
{
    std::vector<Sheet *> back;
    for (const DeletedSheet &data : deleted_sheets_data) {
        Sheet *sheet = sheet_new_again(data.sheet, wb);
        const bool is_only = wb->sheets.empty(); // all had been replaced
        workbook_sheet_attach(wb, sheet, is_only ? nullptr : wb->sheets[size_t(std::max(data.index - 1, 0))]);
        if (data.index == 0 && !is_only)
            workbook_sheet_move(sheet, -1);
        back.push_back(sheet);
    }
    for (size_t i = 0; i < back.size(); ++i) // they may refer to each other
        xml_sheet_bring_back(deleted_sheets_data[i].contents, back[i]);
    for (const DeletedSheet &data : deleted_sheets_data) {
        bring_links_back(data);
        losses_give_back(data.change); // the latest first
    }
    for (const DeletedSheet &data : deleted_sheets_data)
        bring_names_back(data);
    deleted_sheets_data.clear();
    if (!back.empty())
        workbook_recalc_all(wb);
}

static std::vector<StyleColor *> borrowed(const std::vector<OwnedColor> &colors)
{
    std::vector<StyleColor *> list;
    for (const OwnedColor &color : colors)
        list.push_back(color.get());
    return list;
}

static Outcome reorder(Workbook *wb, const std::vector<int> &order)
{
    if (order.empty())
        return Outcome::DONE;
    return workbook_sheet_reorder_by_idx(wb, order);
}

Outcome CmdReorganizeSheets::redo(WorkbookControl *wbc)
{
    workbook_set_dirty(wb, true);
    delete_sheets();
    if (refused(workbook_sheet_rename(wb, change.changed_names, change.new_names, QDL_CMD_CONTEXT(wbc))))
        return Outcome::REFUSED;
    for (size_t i = 0; i < change.changed_names.size(); ++i)
        if (change.changed_names[i] == -1) {
            const std::string name =
                change.new_names[i] ? *change.new_names[i] : workbook_sheet_get_free_name(wb, _("Sheet"), true, false);
            workbook_sheet_attach(wb, sheet_new(wb, name.c_str()), nullptr);
        }
    if ((!change.color_changed.empty() &&
         refused(workbook_sheet_recolor(wb, change.color_changed, borrowed(change.new_colors_fore),
                                        borrowed(change.new_colors_back)))) ||
        (!change.protection_changed.empty() &&
         refused(workbook_sheet_change_protection(wb, change.protection_changed, change.new_locks))) ||
        (!change.visibility_changed.empty() &&
         refused(workbook_sheet_change_visibility(wb, change.visibility_changed, change.new_visibility))))
        return Outcome::REFUSED;
    return reorder(wb, change.new_order);
}

Outcome CmdReorganizeSheets::undo(WorkbookControl *wbc)
{
    workbook_set_dirty(wb, true);
    std::vector<int> old_order(change.new_order.size());
    for (size_t i = 0; i < old_order.size(); ++i)
        old_order[size_t(change.new_order[i])] = int(i);
    if (refused(reorder(wb, old_order)))
        return Outcome::REFUSED;
    if ((!change.protection_changed.empty() &&
         refused(workbook_sheet_change_protection(wb, change.protection_changed, old_locks))) ||
        (!change.visibility_changed.empty() &&
         refused(workbook_sheet_change_visibility(wb, change.visibility_changed, old_visibility))) ||
        (!change.color_changed.empty() &&
         refused(
             workbook_sheet_recolor(wb, change.color_changed, borrowed(old_colors_fore), borrowed(old_colors_back)))))
        return Outcome::REFUSED;
    for (int i = 0; i < new_sheets; ++i)
        if (Sheet *sheet = workbook_sheet_by_index(wb, kept_sheets))
            command_undo_sheet_delete(sheet);
    if (refused(workbook_sheet_rename(wb, change.changed_names, old_names, QDL_CMD_CONTEXT(wbc))))
        return Outcome::REFUSED;
    restore_sheets();
    return Outcome::DONE;
}

static std::string describe(const SheetReorganisation &change, int new_sheets)
{
    int mask = 0;
    const int names = int(change.changed_names.size());
    mask |= change.new_order.empty() ? 0 : 0x1;
    mask |= names == 0 ? 0 : new_sheets == 0 ? 0x2 : new_sheets == names ? 0x4 : 0x6;
    mask |= change.color_changed.empty() ? 0 : 0x8;
    mask |= change.protection_changed.empty() ? 0 : 0x10;
    mask |= change.deleted_sheets.empty() ? 0 : change.deleted_sheets.size() == 1 ? 0x60 : 0x20;
    mask |= change.visibility_changed.empty() ? 0 : 0x80;
    switch (mask) {
    case 0:
        return "Nothing to do?";
    case 0x1:
        return _("Reordering Sheets");
    case 0x2:
        return _("Renaming Sheets");
    case 0x4:
        return text_printf(_("Appending %i Sheets"), new_sheets);
    case 0x8:
        return _("Changing Tab Colors");
    case 0x10:
        return _("Changing Sheet Protection");
    case 0x20:
        return _("Delete sheets");
    case 0x60:
        return _("Delete a sheet");
    case 0x80:
        return _("Changing Sheet Visibility");
    default:
        return _("Reorganizing Sheets");
    }
}

// From places before the deletion to those after it. New sheets, -1, come at the end, in their order.
static void renumber(std::vector<int> &places, const std::vector<int> &deleted, int kept_sheets, bool with_new)
{
    int next_new = kept_sheets;
    for (int &place : places)
        if (place == -1)
            place = with_new ? next_new++ : -1;
        else
            place -= int(std::ranges::count_if(deleted, [&](int gone) { return gone < place; }));
}

Outcome cmd_reorganize_sheets(WorkbookControl *wbc, SheetReorganisation change)
{
    Workbook *wb = wb_control_workbook(wbc);
    if (!workbook_sheet_rename_check(wb, change.changed_names, change.new_names, change.deleted_sheets,
                                     QDL_CMD_CONTEXT(wbc)))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdReorganizeSheets>();
    cmd->wb = wb;
    for (const int place : change.changed_names) {
        const Sheet *sheet = workbook_sheet_by_index(wb, place);
        cmd->old_names.push_back(sheet ? std::optional(sheet->name_unquoted) : std::nullopt);
    }
    for (const int place : change.color_changed) {
        const Sheet *sheet = workbook_sheet_by_index(wb, place);
        cmd->old_colors_back.emplace_back(sheet ? style_color_ref(sheet->tab_color.get()) : nullptr);
        cmd->old_colors_fore.emplace_back(sheet ? style_color_ref(sheet->tab_text_color.get()) : nullptr);
    }
    for (const int place : change.protection_changed) {
        const Sheet *sheet = workbook_sheet_by_index(wb, place);
        cmd->old_locks.push_back(sheet && sheet->is_protected);
    }
    for (const int place : change.visibility_changed) {
        const Sheet *sheet = workbook_sheet_by_index(wb, place);
        cmd->old_visibility.push_back(!sheet || sheet->visibility);
    }
    cmd->new_sheets = int(std::ranges::count(change.changed_names, -1));
    cmd->descriptor = describe(change, cmd->new_sheets);
    cmd->size =
        int(change.color_changed.size() + change.changed_names.size() + 1000 * change.deleted_sheets.size()) + 1;

    cmd->deleted = change.deleted_sheets;
    std::ranges::sort(cmd->deleted, std::greater());
    cmd->kept_sheets = int(wb->sheets.size() - cmd->deleted.size());
    renumber(change.changed_names, cmd->deleted, cmd->kept_sheets, false);
    for (std::vector<int> *places :
         {&change.new_order, &change.color_changed, &change.protection_changed, &change.visibility_changed})
        renumber(*places, cmd->deleted, cmd->kept_sheets, true);
    cmd->change = std::move(change);
    return command_push_undo(wbc, std::move(cmd));
}

Outcome cmd_rename_sheet(WorkbookControl *wbc, Sheet *sheet, const char *old_name, const char *new_name)
{
    g_return_val_if_fail(new_name != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(sheet != nullptr || old_name != nullptr, Outcome::REFUSED);
    if (!sheet)
        sheet = workbook_sheet_by_name(wb_control_workbook(wbc), old_name);
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    SheetReorganisation change;
    change.changed_names = {sheet->index_in_wb};
    change.new_names = {new_name};
    return cmd_reorganize_sheets(wbc, std::move(change));
}

// ---- Duplicating

namespace
{
struct CmdCloneSheet : QdlCommand {
    Sheet *new_sheet = nullptr; // that the last run made

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdCloneSheet::redo(WorkbookControl *)
{
    new_sheet = sheet_dup(sheet);
    workbook_sheet_attach(sheet->workbook, new_sheet, sheet);
    for (const SheetView *sv : sheet->sheet_views)
        if (sv_is_frozen(sv))
            sv_freeze_panes(sheet_get_view(new_sheet, sv->wbv), &sv->frozen_top_left, &sv->unfrozen_top_left);
    workbook_set_dirty(sheet->workbook, true);
    return Outcome::DONE;
}

Outcome CmdCloneSheet::undo(WorkbookControl *)
{
    return done_if(command_undo_sheet_delete(std::exchange(new_sheet, nullptr)));
}

void CmdCloneSheet::repeat(WorkbookControl *wbc) const
{
    (void)cmd_clone_sheet(wbc, wb_control_cur_sheet(wbc));
}

Outcome cmd_clone_sheet(WorkbookControl *wbc, Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdCloneSheet>();
    cmd->sheet = sheet;
    cmd->descriptor = text_printf(_("Duplicating %s"), sheet->name_unquoted.c_str());
    return command_push_undo(wbc, std::move(cmd));
}
