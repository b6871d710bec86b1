#include "core/command/cmd_sheet.h"

#include "base/text.h"
#include "core/command/command.h"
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
    // By places after the deletion, where the sheets that come in stand behind all others.
    std::vector<SheetChange> changes, back;
    std::vector<int> new_order;
    std::vector<int> deleted;                      // old places, the last first
    int kept_sheets;                               // how many there are after the deletion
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

static Outcome reorder(Workbook *wb, const std::vector<int> &order)
{
    if (order.empty())
        return Outcome::DONE;
    return workbook_sheet_reorder_by_idx(wb, order);
}

Outcome CmdReorganizeSheets::redo(WorkbookControl *)
{
    workbook_set_dirty(wb, true);
    delete_sheets();
    workbook_sheet_rename(wb, changes);
    for (const SheetChange &change : changes)
        if (change.place >= kept_sheets) {
            const std::string name =
                change.name ? *change.name : workbook_sheet_get_free_name(wb, _("Sheet"), true, false);
            workbook_sheet_attach(wb, sheet_new(wb, name.c_str()), nullptr);
        }
    workbook_sheet_recolor(wb, changes);
    workbook_sheet_change_protection(wb, changes);
    workbook_sheet_change_visibility(wb, changes);
    return reorder(wb, new_order);
}

Outcome CmdReorganizeSheets::undo(WorkbookControl *)
{
    workbook_set_dirty(wb, true);
    std::vector<int> old_order(new_order.size());
    for (size_t i = 0; i < old_order.size(); ++i)
        old_order[size_t(new_order[i])] = int(i);
    if (refused(reorder(wb, old_order)))
        return Outcome::REFUSED;
    workbook_sheet_change_protection(wb, back);
    workbook_sheet_change_visibility(wb, back);
    workbook_sheet_recolor(wb, back);
    for (const SheetChange &change : changes)
        if (Sheet *sheet = change.place >= kept_sheets ? workbook_sheet_by_index(wb, kept_sheets) : nullptr)
            command_undo_sheet_delete(sheet);
    workbook_sheet_rename(wb, back);
    restore_sheets();
    return Outcome::DONE;
}

static std::string describe(const SheetReorganisation &reorganisation)
{
    const auto count = [&](auto says) { return int(std::ranges::count_if(reorganisation.sheets, says)); };
    const int added = count([](const SheetChange &change) { return change.place == -1; });
    const int deleted = count([](const SheetChange &change) { return change.is_deleted; });
    const struct {
        bool is_done;
        std::string text;
    } parts[] = {
        {!reorganisation.new_order.empty(), _("Reordering Sheets")},
        {count([](const SheetChange &change) { return change.place >= 0 && change.name; }) > 0, _("Renaming Sheets")},
        {added > 0, text_printf(_("Appending %i Sheets"), added)},
        {count([](const SheetChange &change) { return change.colors.has_value(); }) > 0, _("Changing Tab Colors")},
        {count([](const SheetChange &change) { return change.is_protected.has_value(); }) > 0,
         _("Changing Sheet Protection")},
        {deleted > 0, deleted == 1 ? _("Delete a sheet") : _("Delete sheets")},
        {count([](const SheetChange &change) { return change.is_visible.has_value(); }) > 0,
         _("Changing Sheet Visibility")},
    };
    std::string text;
    for (const auto &part : parts)
        if (part.is_done)
            text = text.empty() ? part.text : _("Reorganizing Sheets");
    return text.empty() ? "Nothing to do?" : text;
}

// What takes a change back.
static SheetChange reverse(const Workbook *wb, const SheetChange &change)
{
    SheetChange back = {change.place};
    const Sheet *sheet = workbook_sheet_by_index(wb, change.place);
    if (!sheet) // it goes again
        return back;
    if (change.name)
        back.name = sheet->name_unquoted;
    if (change.colors)
        back.colors = {OwnedColor(style_color_ref(sheet->tab_color.get())),
                       OwnedColor(style_color_ref(sheet->tab_text_color.get()))};
    if (change.is_protected)
        back.is_protected = sheet->is_protected;
    if (change.is_visible)
        back.is_visible = sheet->visibility;
    return back;
}

Outcome cmd_reorganize_sheets(WorkbookControl *wbc, SheetReorganisation reorganisation)
{
    Workbook *wb = wb_control_workbook(wbc);
    if (!workbook_sheet_rename_check(wb, reorganisation.sheets, QDL_CMD_CONTEXT(wbc)))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdReorganizeSheets>();
    cmd->wb = wb;
    cmd->descriptor = describe(reorganisation);
    for (SheetChange &change : reorganisation.sheets)
        if (change.is_deleted) {
            cmd->deleted.push_back(change.place);
        } else {
            cmd->back.push_back(reverse(wb, change));
            cmd->changes.push_back(std::move(change));
        }
    cmd->size = int(cmd->changes.size() + 1000 * cmd->deleted.size()) + 1;
    std::ranges::sort(cmd->deleted, std::greater());
    cmd->kept_sheets = int(wb->sheets.size() - cmd->deleted.size());

    const auto after_deletion = [&](int place) {
        return place - int(std::ranges::count_if(cmd->deleted, [&](int gone) { return gone < place; }));
    };
    int next_new = cmd->kept_sheets;
    for (size_t i = 0; i < cmd->changes.size(); ++i) {
        int &place = cmd->changes[i].place;
        place = place == -1 ? next_new++ : after_deletion(place);
        cmd->back[i].place = place;
    }
    next_new = cmd->kept_sheets;
    for (const int place : reorganisation.new_order)
        cmd->new_order.push_back(place == -1 ? next_new++ : after_deletion(place));
    return command_push_undo(wbc, std::move(cmd));
}

Outcome cmd_rename_sheet(WorkbookControl *wbc, Sheet *sheet, const char *old_name, const char *new_name)
{
    g_return_val_if_fail(new_name != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(sheet != nullptr || old_name != nullptr, Outcome::REFUSED);
    if (!sheet)
        sheet = workbook_sheet_by_name(wb_control_workbook(wbc), old_name);
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    SheetReorganisation renaming;
    renaming.sheets.push_back({.place = sheet->index_in_wb, .name = new_name});
    return cmd_reorganize_sheets(wbc, std::move(renaming));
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
