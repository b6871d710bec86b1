#include "core/command/cmd_object_raise.h"

#include "core/command/command.h"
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
    Ref<SheetObject> so;
    CmdObjectRaiseSelector dir;
    int above; // how many others lay above it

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

// A single step passes over what covers nothing: comments, and what lies in hidden columns or rows.
static int beyond_unseen(SheetObject *so, int positions)
{
    if (abs(positions) != 1)
        return positions;
    const std::vector<SheetObject *> &objects = so->sheet->sheet_objects;
    size_t place = std::ranges::find(objects, so) - objects.begin() - positions;
    const auto is_unseen = [](const SheetObject *other) {
        return IS_CELL_COMMENT(other) || is_filter_button(other) || !(other->flags & SO_FLAG_VISIBLE);
    };
    for (const int step = positions; place < objects.size() && is_unseen(objects[place]); place -= step)
        positions += step;
    return positions;
}

Outcome CmdObjectRaise::redo(WorkbookControl *)
{
    above = count_above(so.get());
    sheet_object_adjust_stacking(so.get(), beyond_unseen(so.get(), raise_kinds[dir].positions));
    return Outcome::DONE;
}

Outcome CmdObjectRaise::undo(WorkbookControl *)
{
    int moved = 1;
    while (const int distance = moved ? count_above(so.get()) - above : 0)
        moved = sheet_object_adjust_stacking(so.get(), distance); // less far, where it passes over buttons
    return Outcome::DONE;
}

Outcome cmd_object_raise(WorkbookControl *wbc, SheetObject *so, CmdObjectRaiseSelector dir)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET_OBJECT(so), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdObjectRaise>();
    cmd->sheet = sheet_object_get_sheet(so);
    cmd->so = Ref<SheetObject>::share(so);
    cmd->dir = dir;
    cmd->descriptor = _(raise_kinds[dir].descriptor);
    return command_push_undo(wbc, std::move(cmd));
}
