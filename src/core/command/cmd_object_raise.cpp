#include "core/command/cmd_object_raise.h"

#include "core/command/command.h"
#include "core/command/object_changes.h"
#include "core/sheet/comment.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_object.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <functional>

namespace
{
struct CmdObjectRaise : QdlCommand {
    std::vector<Ref<SheetObject>> objects;
    CmdObjectRaiseSelector dir;
    std::vector<std::pair<SheetObject *, int>> moved; // in turn, and how many others lay above each

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

static const struct {
    const char *descriptor;
    int positions;
} raise_kinds[] = {
    {N_("Pull Object to the Front"), 0x3fffffff},
    {N_("Pull Object Forward"), 1},
    {N_("Push Object Backward"), -1},
    {N_("Push Object to the Back"), -0x40000000},
};

// The buttons of filters come and go with them, and don't count.
static bool is_filter_button(const SheetObject *so)
{
    return object_is_a(so, qdl_filter_field_get_type());
}

static int count_above(const SheetObject *so)
{
    const std::vector<SheetObject *> &objects = so->sheet->sheet_objects;
    return int(std::count_if(objects.begin(), std::ranges::find(objects, so), std::not_fn(is_filter_button)));
}

// A single step passes over what covers nothing: comments, and what lies in hidden columns or rows. 0: the next that is seen is
// raised as well, and has come to the end of its way.
static int step_beyond_unseen(const SheetObject *so, int step, const std::vector<Ref<SheetObject>> &raised)
{
    const std::vector<SheetObject *> &objects = so->sheet->sheet_objects;
    const auto is_unseen = [](const SheetObject *other) {
        return IS_CELL_COMMENT(other) || is_filter_button(other) || !(other->flags & SO_FLAG_VISIBLE);
    };
    int positions = step;
    size_t place = std::ranges::find(objects, so) - objects.begin() - step;
    for (; place < objects.size() && is_unseen(objects[place]); place -= step)
        positions += step;
    return place < objects.size() && std::ranges::count(raised, objects[place], &Ref<SheetObject>::get) ? 0 : positions;
}

// Those that are raised together keep their order: each goes where the one before it makes room.
Outcome CmdObjectRaise::redo(WorkbookControl *)
{
    const int positions = raise_kinds[dir].positions;
    std::vector<SheetObject *> in_turn;
    for (SheetObject *so : objects.front()->sheet->sheet_objects) // the topmost first
        if (std::ranges::count(objects, so, &Ref<SheetObject>::get))
            in_turn.push_back(so);
    if (dir == CMD_OBJECT_PULL_TO_FRONT || dir == CMD_OBJECT_PUSH_BACKWARD)
        std::ranges::reverse(in_turn);
    moved.clear();
    for (SheetObject *so : in_turn) {
        moved.emplace_back(so, count_above(so));
        sheet_object_adjust_stacking(so, abs(positions) == 1 ? step_beyond_unseen(so, positions, objects) : positions);
    }
    return Outcome::DONE;
}

Outcome CmdObjectRaise::undo(WorkbookControl *)
{
    for (; !moved.empty(); moved.pop_back()) {
        const auto [so, above] = moved.back();
        int moved_back = 1;
        while (const int distance = moved_back ? count_above(so) - above : 0)
            moved_back = sheet_object_adjust_stacking(so, distance); // less far, where it passes over buttons
    }
    return Outcome::DONE;
}

Outcome cmd_object_raise(WorkbookControl *wbc, const std::vector<SheetObject *> &objects, CmdObjectRaiseSelector dir)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(!objects.empty() && IS_SHEET_OBJECT(objects.front()), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdObjectRaise>();
    cmd->sheet = sheet_object_get_sheet(objects.front());
    cmd->objects = objects_share(objects);
    cmd->dir = dir;
    cmd->descriptor = _(raise_kinds[dir].descriptor);
    return command_push_undo(wbc, std::move(cmd));
}
