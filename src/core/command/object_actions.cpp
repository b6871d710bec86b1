/*
 * Fills the context menu shared by sheet objects: each action widens the clicked object to the
 * selection where it belongs to it, then hands that list to an undoable command or to the
 * clipboard.
 */
#include "core/command/object_actions.h"

#include "core/command/cmd_object_delete.h"
#include "core/command/cmd_object_raise.h"
#include "core/command/object_clipboard.h"
#include "core/sheet/sheet_object.h"
#include "core/workbook/sheet_control.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

std::vector<SheetObject *> (*objects_selected_on)(const SheetControl *sc);

// The menu of one that is selected speaks of all that are.
static std::vector<SheetObject *> meant(SheetObject *so, const SheetControl *sc)
{
    // As long as the hook is unset, the action falls back to the clicked object alone.
    std::vector<SheetObject *> selected = objects_selected_on ? objects_selected_on(sc) : std::vector<SheetObject *>();
    // With A and B selected, the menu of A acts on both, but that of C on C alone.
    return std::ranges::count(selected, so) ? selected : std::vector{so};
}

template <CmdObjectRaiseSelector direction>
static void raise(SheetObject *so, SheetControl *sc)
{
    (void)cmd_object_raise(sc_wbc(sc), meant(so, sc), direction);
}

template <bool is_cut>
static void to_clipboard(SheetObject *so, SheetControl *sc)
{
    qdl_app_clipboard_cut_copy_obj(sc_wbc(sc), is_cut, sc_view(sc), meant(so, sc));
}

void object_actions_init()
{
    // The assignment replaces the whole list, so a second call doubles nothing. N_ only marks the
    // labels for translation.
    sheet_object_common_actions = {
        {},
        {nullptr, N_("_Order"), 1, nullptr},
        {nullptr, N_("Pul_l to Front"), 0, raise<CMD_OBJECT_PULL_TO_FRONT>},
        {nullptr, N_("Pull _Forward"), 0, raise<CMD_OBJECT_PULL_FORWARD>},
        {nullptr, N_("Push _Backward"), 0, raise<CMD_OBJECT_PUSH_BACKWARD>},
        {nullptr, N_("Pus_h to Back"), 0, raise<CMD_OBJECT_PUSH_TO_BACK>},
        {nullptr, nullptr, -1, nullptr},
        {},
        {"gtk-cut", nullptr, 0, to_clipboard<true>},
        {"gtk-copy", nullptr, 0, to_clipboard<false>},
        {"gtk-delete", nullptr, 0,
         [](SheetObject *so, SheetControl *sc) { (void)cmd_objects_delete(sc_wbc(sc), meant(so, sc), nullptr); }},
    };
}
