/*
 * Carries out additions, deletions, renamings and other changes to a workbook's sheets as one
 * undoable step, and duplicates a sheet as another. cmd_reorganize_sheets translates the request
 * into places that hold once the deletions are done, notes for each change what takes it back, and
 * pushes the command; renaming a single sheet goes the same way. Both commands hold on to the
 * sheets that they add or remove, so undo and redo deal with the same ones. The steps of redo
 * depend on their order, and undo starts from the last of them.
 */
#include "core/command/cmd_sheet.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/sheet_copy.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/kept_sheets.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Reorganising

namespace
{
// `changes` and `back` run in parallel: the same index means the same sheet. Deleted sheets are in
// neither.
struct CmdReorganizeSheets : QdlCommand {
    Workbook *wb;
    // By places after the deletion, where the sheets that come in stand behind all others.
    std::vector<SheetChange> changes, back;
    std::vector<int> new_order;
    std::vector<int> deleted; // old places
    // Each is filled in the first run and used again by later ones.
    KeptSheets made, gone;

    size_t kept() const override { return gone.weight(); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void delete_sheets();
};
} // namespace

void CmdReorganizeSheets::delete_sheets()
{
    if (deleted.empty())
        return;
    // The list is complete before take_away, because the old places in `deleted` hold only until
    // the first sheet leaves.
    if (gone.get().empty())
        for (const int index : deleted)
            gone.add(wb->sheets[size_t(index)]);
    gone.take_away();
    workbook_recalc_all(wb);
}

static Outcome reorder(Workbook *wb, const std::vector<int> &order)
{
    // Undo inverts an empty order into an empty one, so this covers both directions.
    if (order.empty())
        return Outcome::DONE;
    return workbook_sheet_reorder_by_idx(wb, order);
}

// Whoever asked for a sheet goes on there.
static void show_made(const KeptSheets &made, WorkbookControl *wbc)
{
    // Of several new sheets the first counts; if it is hidden, the view stays where it was.
    if (!made.get().empty() && made.get().front()->visibility)
        wb_view_sheet_focus(wb_control_view(wbc), made.get().front());
}

Outcome CmdReorganizeSheets::redo(WorkbookControl *wbc)
{
    workbook_set_dirty(wb, true);
    delete_sheets();
    // Comes after the deletion and before new sheets are made, so that a name given up by one
    // sheet is free for another.
    workbook_sheet_rename(wb, changes);
    const bool is_first_run = !made.bring_back();
    // Counted before the loop adds any. With 3 sheets left, the changes for places 3 and 4 each
    // make a sheet, in that order, so that the steps below find them at those places.
    const int present = int(wb->sheets.size());
    for (const SheetChange &change : changes)
        if (is_first_run && change.place >= present) {
            const std::string name =
                change.name ? *change.name : workbook_sheet_get_free_name(wb, _("Sheet"), true, false);
            made.add(sheet_new(wb, name.c_str()));
            workbook_sheet_attach(wb, made.get().back(), nullptr);
        }
    workbook_sheet_recolor(wb, changes);
    workbook_sheet_change_protection(wb, changes);
    workbook_sheet_change_visibility(wb, changes);
    // Comes last, since the changes above go by the places before the reordering.
    if (refused(reorder(wb, new_order)))
        return Outcome::REFUSED;
    show_made(made, wbc);
    return Outcome::DONE;
}

Outcome CmdReorganizeSheets::undo(WorkbookControl *)
{
    workbook_set_dirty(wb, true);
    // Inverts the order: {2, 0, 1} turns ABC into CAB, and its inverse {1, 2, 0} turns that into
    // ABC again. It has to run first, as `back` knows the places before the reordering.
    std::vector<int> old_order(new_order.size());
    for (size_t i = 0; i < old_order.size(); ++i)
        old_order[size_t(new_order[i])] = int(i);
    if (refused(reorder(wb, old_order)))
        return Outcome::REFUSED;
    workbook_sheet_change_protection(wb, back);
    workbook_sheet_change_visibility(wb, back);
    workbook_sheet_recolor(wb, back);
    // New sheets leave before the old names return, and deleted ones come back after that:
    // otherwise two sheets could claim one name for a while.
    made.take_away();
    workbook_sheet_rename(wb, back);
    if (gone.bring_back())
        workbook_recalc_all(wb);
    return Outcome::DONE;
}

// A single kind of change gives its own text; two kinds, such as a renaming and a new tab color,
// give the general one. It must run while new sheets still have the place -1.
static std::string describe(const SheetReorganisation &reorganisation)
{
    const auto count = [&](auto says) { return int(std::ranges::count_if(reorganisation.sheets, says)); };
    const int added = count([](const SheetChange &change) { return change.place == -1; });
    const int deleted = count([](const SheetChange &change) { return change.is_deleted; });
    // A new sheet that comes with a name counts as appended, not as renamed.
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
    // Only what the change sets is noted, as it is before the command runs; undo leaves the rest
    // alone.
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
    // Names are checked while the places are still those of the request.
    if (!workbook_sheet_rename_check(wb, reorganisation.sheets, QDL_CMD_CONTEXT(wbc)))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdReorganizeSheets>();
    cmd->wb = wb;
    cmd->descriptor = describe(reorganisation);
    for (SheetChange &change : reorganisation.sheets)
        if (change.is_deleted) {
            cmd->deleted.push_back(change.place);
        } else {
            // Must come before the move, which empties the change.
            cmd->back.push_back(reverse(wb, change));
            cmd->changes.push_back(std::move(change));
        }
    // A deletion counts as much as a thousand changes: two changes and one deletion give 1003.
    cmd->size = int(cmd->changes.size() + 1000 * cmd->deleted.size()) + 1;
    const int kept_sheets = int(wb->sheets.size() - cmd->deleted.size());

    // Needs the full list of deletions, hence the second loop. With places 1 and 2 of five
    // deleted, place 4 becomes 2, and the first new sheet gets 3.
    const auto after_deletion = [&](int place) {
        return place - int(std::ranges::count_if(cmd->deleted, [&](int gone) { return gone < place; }));
    };
    int next_new = kept_sheets;
    for (size_t i = 0; i < cmd->changes.size(); ++i) {
        int &place = cmd->changes[i].place;
        place = place == -1 ? next_new++ : after_deletion(place);
        cmd->back[i].place = place;
    }
    // Starts over, so that the first -1 in the order means the first new sheet among the changes.
    // With four sheets and place 1 deleted, {-1, 0, 3, 2} becomes {3, 0, 2, 1}.
    next_new = kept_sheets;
    for (const int place : reorganisation.new_order)
        cmd->new_order.push_back(place == -1 ? next_new++ : after_deletion(place));
    return command_push_undo(wbc, std::move(cmd));
}

Outcome cmd_rename_sheet(WorkbookControl *wbc, Sheet *sheet, const char *old_name, const char *new_name)
{
    g_return_val_if_fail(new_name != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(sheet != nullptr || old_name != nullptr, Outcome::REFUSED);
    // The old name matters only when no sheet is given.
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
struct CmdCloneSheet : QdlCommand { // its `sheet` stays null: the copy is shown, not the one that it is of
    Sheet *original;
    KeptSheets made;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdCloneSheet::redo(WorkbookControl *wbc)
{
    // Only the first run duplicates; a redo brings back the very sheet that undo took away.
    if (!made.bring_back()) {
        made.add(sheet_dup(original));
        workbook_sheet_attach(original->workbook, made.get().back(), original);
        frozen_panes_restore(made.get().back(), frozen_panes_save(original));
    }
    workbook_set_dirty(original->workbook, true);
    show_made(made, wbc);
    return Outcome::DONE;
}

Outcome CmdCloneSheet::undo(WorkbookControl *)
{
    made.take_away();
    return Outcome::DONE;
}

// Takes the sheet that is shown by then, not `original`. As redo shows the copy, repeating at once
// duplicates the copy.
void CmdCloneSheet::repeat(WorkbookControl *wbc) const
{
    (void)cmd_clone_sheet(wbc, wb_control_cur_sheet(wbc));
}

Outcome cmd_clone_sheet(WorkbookControl *wbc, Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdCloneSheet>();
    cmd->original = sheet;
    cmd->descriptor = text_printf(_("Duplicating %s"), sheet->name_unquoted.c_str());
    return command_push_undo(wbc, std::move(cmd));
}
