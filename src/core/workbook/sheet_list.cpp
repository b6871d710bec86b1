/*
 * Keeps a workbook's ordered list of sheets, the place stored in each sheet and the map from
 * case-folded names, which have to agree with one another. Whatever alters the order does so
 * inside an OrderChange, which unlinks the formulas that span sheets and links them again once the
 * list is settled; views and controls are told separately. For a batch of SheetChange entries,
 * workbook_sheet_rename_check judges the names as a whole without changing anything, and the
 * functions after it each apply one kind of field.
 */
#include "core/workbook/sheet_list.h"

#include "base/text.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/replaced_cells.h"
#include "core/style/hyperlink.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/protection.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/undo_list.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <charconv>
#include <utility>

// ---- Finding

int workbook_sheet_count(const Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), 0);
    return int(wb->sheets.size());
}

Sheet *workbook_sheet_by_index(const Workbook *wb, int i)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), nullptr);
    // A negative index passes this check and quietly gives null below; one past the end is logged
    // as a caller's mistake.
    g_return_val_if_fail(int(wb->sheets.size()) > i, nullptr);
    return i < 0 ? nullptr : wb->sheets[i];
}

Sheet *workbook_sheet_by_name(const Workbook *wb, const char *name)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), nullptr);
    g_return_val_if_fail(name != nullptr, nullptr);
    const auto found = wb->sheet_hash.find(text_casefold(name));
    return found == wb->sheet_hash.end() ? nullptr : found->second;
}

// Cuts "(3)" off a name and returns the 3; without such a counter the name stays and the answer is 1.
static int strip_counter(std::string &name)
{
    g_return_val_if_fail(!name.empty(), 1);
    const size_t open = name.rfind('(');
    // "Sheet()" has nothing between its parentheses and counts as a name without a counter.
    if (name.back() != ')' || open == std::string::npos || open + 2 >= name.size())
        return 1;
    int number;
    const char *end = name.data() + name.size() - 1;
    const auto [stop, error] = std::from_chars(name.data() + open + 1, end, number);
    // from_chars would take a minus sign, so a digit must come first, and it must stop exactly at
    // the closing parenthesis, which rules out "(3a)". The error is tested before the number,
    // which stays unset when the digits overflow.
    if (!g_ascii_isdigit(name[open + 1]) || error != std::errc() || stop != end || number >= G_MAXINT - 1)
        return 1;
    name.resize(open);
    return number;
}

// With handle_counter a counter already in the base is continued: if "Sheet(3)" is taken,
// "Sheet(4)" is tried next, and a taken "Data" leads to "Data(2)". Without it the number is simply
// appended, starting at 1. Unless always_suffix is set, a base that is still free comes back
// unchanged.
std::string workbook_sheet_get_free_name(const Workbook *wb, const char *base, bool always_suffix, bool handle_counter)
{
    g_return_val_if_fail(wb != nullptr, "");
    if (!always_suffix && !workbook_sheet_by_name(wb, base))
        return base;
    std::string stem = base;
    const int start = handle_counter ? strip_counter(stem) : 0;
    // One more candidate is tried than there are sheets, so they can't all be taken. The count
    // runs in 64 bits because the start may lie close to the largest int.
    for (int64_t i = int64_t(start) + 1; i <= int64_t(start) + 1 + int(wb->sheets.size()); ++i) {
        const std::string number = std::to_string(i);
        const std::string name = handle_counter ? stem + "(" + number + ")" : stem + number;
        if (!workbook_sheet_by_name(wb, name.c_str()))
            return name;
    }
    g_warning("There is trouble at the mill.");
    return std::string(base) + " (2)";
}

// ---- The order of the sheets

namespace
{
// While the order changes, those who read a row of sheets are linked nowhere. Afterwards they may read other sheets.
class OrderChange {
public:
    // Must be constructed before the list is touched. Two of these must not be nested, because the
    // inner destructor would link the formulas and clear the flag while the outer change is still
    // going on.
    explicit OrderChange(Workbook *wb) : wb(wb)
    {
        g_return_if_fail(!wb->being_reordered);
        wb->being_reordered = true;
        for (Dependent *dep : wb->order_dependents)
            if (dependent_is_linked(dep))
                dependent_unlink(dep);
    }
    ~OrderChange()
    {
        g_return_if_fail(wb->being_reordered);
        // A dependent that lost its expression during the change has nothing to link and is passed
        // over.
        for (Dependent *dep : wb->order_dependents)
            if (!dependent_is_linked(dep) && dep->expression)
                dependent_link(dep);
        // The flag falls only after all links are back, and before recalculation is queued and the
        // signal goes out, so those who react find the change finished.
        wb->being_reordered = false;
        for (Dependent *dep : wb->order_dependents)
            if (wb->recursive_dirty_enabled)
                dependent_queue_recalc(dep);
            else
                dep->flags |= DEPENDENT_NEEDS_RECALC;
        if (!wb->during_destruction)
            g_signal_emit_by_name(wb, "sheet_order_changed");
    }

private:
    Workbook *wb;
};
} // namespace

static void renumber(Workbook *wb)
{
    for (size_t i = 0; i < wb->sheets.size(); ++i)
        wb->sheets[i]->index_in_wb = int(i);
}

// The position counts in the list without the sheet, and is therefore its final index: in A B C D,
// placing A at 2 first leaves B C D and then gives B C A D. The stored index must be right on
// entry, since it decides which entry is erased.
static void place(Workbook *wb, Sheet *sheet, int position)
{
    wb->sheets.erase(wb->sheets.begin() + sheet->index_in_wb);
    wb->sheets.insert(wb->sheets.begin() + position, sheet);
    renumber(wb);
}

static void tell_place(Workbook *wb, Sheet *sheet)
{
    workbook_each_control(wb, [&](WorkbookControl *wbc) { wb_control_sheet_move(wbc, sheet, sheet->index_in_wb); });
}

static void attach_at(Workbook *wb, Sheet *new_sheet, size_t place)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    g_return_if_fail(IS_SHEET(new_sheet));
    g_return_if_fail(new_sheet->workbook == wb);
    // Asked before the sheet goes in, so that the answer is about the workbook without it; the
    // titles need an update only when a clean workbook becomes dirty.
    const bool makes_dirty = new_sheet->modified && !workbook_is_dirty(wb); // a copy comes changed
    {
        // The block ends the change before the views hear of the sheet, so they meet it numbered,
        // findable by name and with formulas linked.
        OrderChange change(wb);
        wb->sheets.insert(wb->sheets.begin() + place, new_sheet);
        renumber(wb);
        wb->sheet_hash[new_sheet->name_case_insensitive] = new_sheet;
    }
    workbook_each_view(wb, [&](WorkbookView *wbv) { wb_view_sheet_add(wbv, new_sheet); });
    if (makes_dirty)
        workbook_each_control(wb, wb_control_update_title);
}

void workbook_sheet_attach(Workbook *wb, Sheet *new_sheet, const Sheet *insert_after)
{
    attach_at(wb, new_sheet, insert_after ? size_t(insert_after->index_in_wb) + 1 : wb->sheets.size());
}

void workbook_sheet_attach_at(Workbook *wb, Sheet *new_sheet, int place)
{
    // A negative place becomes a huge size_t and so also lands at the end.
    attach_at(wb, new_sheet, std::min(size_t(place), wb->sheets.size()));
}

// Views that show the sheet turn to another one.
static void focus_other(Workbook *wb, const Sheet *sheet, Sheet *other)
{
    workbook_each_view(wb, [&](WorkbookView *wbv) {
        if (wb_view_cur_sheet(wbv) == sheet)
            wb_view_sheet_focus(wbv, other);
    });
}

// References to a sheet that leaves, in formulas that span several, become #REF!.
static void invalidate_references(Workbook *wb, const Sheet *sheet)
{
    const QdlExprRewriteInfo rwinfo = {.kind = QDL_EXPR_REWRITE_SHEET, .sheet = sheet};
    // The loop runs over a copy, so it stays valid if setting an expression alters the set of
    // dependents. Formulas on the leaving sheet itself are left alone, and a null from the rewrite
    // means there is nothing to set.
    for (Dependent *dep : std::vector<Dependent *>(wb->order_dependents.begin(), wb->order_dependents.end()))
        if (OwnedExpr changed{dep->expression && dep->sheet != sheet ? qdl_expr_rewrite(dep->expression, &rwinfo)
                                                                     : nullptr})
            dependent_set_expr(dep, changed.get());
}

static void end_views(Sheet *sheet)
{
    qdl_app_clipboard_leave_sheet(sheet);
    // The loop ends only because detaching takes the view off this list. The pointer is fetched
    // first, as the reference is given up after the view has left.
    while (!sheet->sheet_views.empty()) {
        SheetView *sv = sheet->sheet_views.back();
        sheet_detach_view(sv);
        g_object_unref(sv);
    }
}

// The order matters: windows let go of the sheet first, then its views end, and only then does the
// list change. The callback runs with the sheet out of the list and the name map but the spanning
// formulas still unlinked; they are linked when the guard goes out of scope. The callback may
// destroy the sheet, so nothing after it may touch the sheet.
bool workbook_sheet_leave(Sheet *sheet, const std::function<void()> &leave)
{
    Workbook *wb = sheet->workbook;
    replaced_cells_put_back(sheet);
    const bool has_neighbour = workbook_sheet_hide_controls(wb, sheet);
    if (!wb->during_destruction)
        focus_other(wb, sheet, nullptr); // only the last sheet is still shown
    end_views(sheet);
    OrderChange change(wb);
    invalidate_references(wb, sheet);
    wb->sheets.erase(wb->sheets.begin() + sheet->index_in_wb);
    renumber(wb);
    // Marks the sheet as standing in no list; renumber no longer reaches it.
    sheet->index_in_wb = -1;
    wb->sheet_hash.erase(sheet->name_case_insensitive);
    leave();
    return has_neighbour;
}

void workbook_sheet_detach(Workbook *wb, Sheet *sheet, bool recalc)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(sheet->workbook == wb);
    g_return_if_fail(workbook_sheet_by_name(wb, sheet->name_unquoted.c_str()) == sheet);
    const bool has_neighbour = workbook_sheet_leave(sheet, [sheet] { sheet_destroy(sheet); });
    // No neighbour means that no sheet is left or that the workbook is being destroyed; either way
    // there is nothing worth recalculating.
    if (recalc && has_neighbour)
        workbook_recalc_all(wb);
}

Sheet *workbook_sheet_add(Workbook *wb, const Sheet *insert_after, bool make_dirty)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), nullptr);
    // The name always gets a number and gaps are filled: beside "Sheet1" and "Sheet3" the new one
    // becomes "Sheet2".
    Sheet *sheet = sheet_new(wb, workbook_sheet_get_free_name(wb, _("Sheet"), true, false).c_str());
    workbook_sheet_attach(wb, sheet, insert_after);
    if (make_dirty)
        sheet_set_dirty(sheet, true);
    g_signal_emit_by_name(wb, "sheet_added");
    return sheet;
}

static void forget_commands(Workbook *wb)
{
    workbook_forget_commands(wb, true);
    workbook_forget_commands(wb, false);
    workbook_each_control(wb, command_setup_combos);
}

// The sheet before it, or else the one after it; hidden ones are passed over as long as there is another.
static Sheet *neighbour_of(const Workbook *wb, const Sheet *sheet)
{
    const int place = sheet->index_in_wb, count = int(wb->sheets.size());
    for (int i = place - 1; i >= 0; --i)
        if (wb->sheets[i]->visibility)
            return wb->sheets[i];
    for (int i = place + 1; i < count; ++i)
        if (wb->sheets[i]->visibility)
            return wb->sheets[i];
    // Only hidden sheets remain here, so the nearest one before is taken, or else the one after. A
    // lone sheet has no neighbour and gives null.
    if (place > 0)
        return wb->sheets[place - 1];
    return place + 1 < count ? wb->sheets[place + 1] : nullptr;
}

void workbook_sheet_delete(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(IS_WORKBOOK(sheet->workbook));
    // Kept in a local because the sheet is destroyed before the workbook is last used.
    Workbook *wb = sheet->workbook;
    // A pristine sheet leaves the command lists as they are; its views are still turned away,
    // later, by workbook_sheet_hide_controls.
    if (!sheet_is_pristine(sheet)) {
        forget_commands(wb);
        focus_other(wb, sheet, neighbour_of(wb, sheet));
        forget_commands(wb); // turning away may have ended an edit
    }
    sheet_deps_destroy(sheet);
    workbook_sheet_detach(wb, sheet, true);
    workbook_set_dirty(wb, true);
    g_signal_emit_by_name(wb, "sheet_deleted");
}

// The direction is an offset from the present index: -1 takes a sheet from 2 to 1, while from 0 it
// leads off the list and the answer is false with nothing changed.
bool workbook_sheet_move(Sheet *sheet, int direction)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    Workbook *wb = sheet->workbook;
    const int position = sheet->index_in_wb + direction;
    if (position < 0 || position >= int(wb->sheets.size()))
        return false;
    {
        OrderChange change(wb);
        place(wb, sheet, position);
    }
    tell_place(wb, sheet);
    sheet_set_dirty(sheet, true);
    return true;
}

bool workbook_sheet_hide_controls(Workbook *wb, Sheet *sheet)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), true);
    g_return_val_if_fail(IS_SHEET(sheet), true);
    g_return_val_if_fail(sheet->workbook == wb, true);
    g_return_val_if_fail(workbook_sheet_by_name(wb, sheet->name_unquoted.c_str()) == sheet, true);
    // Grids leave editing before any view turns away. Counting down by index keeps the remaining
    // positions good should a control or view drop out on the way.
    for (size_t v = sheet->sheet_views.size(); v-- > 0;)
        for (size_t c = sheet->sheet_views[v]->controls.size(); c-- > 0;)
            sc_mode_edit(sheet->sheet_views[v]->controls[c]);
    // While the workbook is being destroyed no view is turned to another sheet, and the answer is
    // false even if others remain.
    Sheet *neighbour = wb->during_destruction ? nullptr : neighbour_of(wb, sheet);
    if (neighbour)
        focus_other(wb, sheet, neighbour);
    workbook_each_control(wb, [&](WorkbookControl *wbc) { wb_control_sheet_remove(wbc, sheet); });
    return neighbour;
}

void workbook_sheet_unhide_controls(Workbook *wb, Sheet *sheet)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    g_return_if_fail(IS_SHEET(sheet));
    workbook_each_view(wb, [&](WorkbookView *wbv) { wb_view_sheet_add(wbv, sheet); });
}

// ---- Several sheets at once

Outcome workbook_sheet_reorder(Workbook *wb, const std::vector<Sheet *> &new_order)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), Outcome::REFUSED);
    if (new_order.empty())
        return Outcome::REFUSED;
    OrderChange change(wb);
    int position = 0;
    for (Sheet *sheet : new_order) {
        if (!sheet)
            continue;
        if (sheet->index_in_wb != position) {
            place(wb, sheet, position);
            tell_place(wb, sheet);
        }
        ++position;
    }
    return Outcome::DONE;
}

Outcome workbook_sheet_reorder_by_idx(Workbook *wb, const std::vector<int> &new_order)
{
    // All indices are turned into sheets before the first move, because moving changes what an
    // index means. A negative index becomes null and is skipped.
    std::vector<Sheet *> sheets;
    for (int i : new_order)
        sheets.push_back(workbook_sheet_by_index(wb, i));
    return workbook_sheet_reorder(wb, sheets);
}

static Sheet *sheet_there(const Workbook *wb, int place)
{
    // Unlike workbook_sheet_by_index this accepts a place past the end without a log entry, as a
    // change may name a place that is still empty.
    return place >= 0 && place < int(wb->sheets.size()) ? wb->sheets[size_t(place)] : nullptr;
}

// What is wrong with the name of one change beside the others; null: nothing.
static const char *fault_in_name(const Workbook *wb, std::span<const SheetChange> changes, const SheetChange &change)
{
    const char *name = change.name->c_str();
    // Validity comes first, since the name is case-folded further down.
    if (!g_utf8_validate(name, -1, nullptr))
        return _("The sheet's name isn't valid UTF-8.");
    if (!*name)
        return _("A sheet's name needs at least one letter.");
    const Sheet *holder = workbook_sheet_by_name(wb, name);
    // A taken name is fine if its holder is renamed or deleted in the same batch. With A at 0 and
    // B at 1, the changes 0 to "B" and 1 to "A" pass, because each holder gives its name up.
    if (holder && std::ranges::none_of(changes, [&](const SheetChange &other) {
            return other.place == holder->index_in_wb && (other.name || other.is_deleted);
        }))
        return _("There is already a sheet named '%s'.");
    const bool is_twice = std::ranges::any_of(changes, [&](const SheetChange &other) {
        // Another change's invalid name is skipped here, as it is reported when its own turn
        // comes.
        return &other != &change && other.name && g_utf8_validate(other.name->c_str(), -1, nullptr) &&
               text_casefold(*other.name) == text_casefold(name);
    });
    return is_twice ? _("Two sheets can't both be named '%s'.") : nullptr;
}

bool workbook_sheet_rename_check(const Workbook *wb, std::span<const SheetChange> changes, QdlCmdContext *cc)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), false);
    // All places are checked before any name. -1 is allowed, as it stands for a sheet that comes
    // in.
    for (const SheetChange &change : changes)
        if (change.place < -1 || change.place >= int(wb->sheets.size())) {
            g_warning("Invalid sheet index %i", change.place);
            return false;
        }
    for (const SheetChange &change : changes)
        if (const char *fault = change.name ? fault_in_name(wb, changes, change) : nullptr) {
            qdl_cmd_context_refuse(cc, text_printf(fault, change.name->c_str()));
            return false;
        }
    return true;
}

void workbook_sheet_rename(Workbook *wb, std::span<const SheetChange> changes)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    std::vector<Sheet *> renamed;
    // Built before the first renaming and written after the last, so it spans the whole batch.
    const CellLinks links(wb);
    for (const SheetChange &change : changes)
        if (Sheet *sheet = change.name ? sheet_there(wb, change.place) : nullptr) {
            renamed.push_back(sheet);
            sheet_rename(sheet, change.name->c_str());
        }
    // Sheets may have exchanged their names, and then each renaming took the other's entry away.
    wb->sheet_hash.clear();
    for (Sheet *sheet : wb->sheets)
        wb->sheet_hash[sheet->name_case_insensitive] = sheet;
    if (!renamed.empty()) {
        links.write();
        workbook_links_renamed(wb);
        workbook_links_follow(wb);
    }
    // Controls hear of the new names only now, when every sheet has its final one and the name map
    // is whole again.
    for (Sheet *sheet : renamed) {
        sheet_set_dirty(sheet, true);
        workbook_each_control(wb, [&](WorkbookControl *wbc) { wb_control_sheet_rename(wbc, sheet); });
    }
}

void workbook_sheet_recolor(const Workbook *wb, std::span<const SheetChange> changes)
{
    for (const SheetChange &change : changes)
        if (Sheet *sheet = change.colors ? sheet_there(wb, change.place) : nullptr)
            sheet_set_tab_color(sheet, style_color_ref(change.colors->back.get()),
                                style_color_ref(change.colors->text.get()));
}

void workbook_sheet_change_visibility(const Workbook *wb, std::span<const SheetChange> changes)
{
    for (const SheetChange &change : changes)
        if (Sheet *sheet = change.is_visible ? sheet_there(wb, change.place) : nullptr)
            sheet_set_visibility(sheet, *change.is_visible);
}

void workbook_sheet_change_protection(const Workbook *wb, std::span<const SheetChange> changes)
{
    bool has_changed = false;
    for (const SheetChange &change : changes)
        if (Sheet *sheet = change.is_protected ? sheet_there(wb, change.place) : nullptr)
            has_changed |= std::exchange(sheet->is_protected, *change.is_protected) != *change.is_protected;
    if (has_changed)
        workbook_protection_changed(wb);
}
