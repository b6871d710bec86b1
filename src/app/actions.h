// What the menus, toolbars and keys of a main window can do.
//
// Each menu is a file with the table of its actions and what they do. An action's name is the key by which the description of
// the menus and toolbars (data/GNOME_Quadrel-ketran.xml) places it, and by which the window changes it. There, too, stand the
// actions that no menu shows: a key works only for an action that is placed somewhere.

#pragma once

#include "core/command/command.h"
#include "gui/workbook_control_gui.h"

#include <functional>
#include <type_traits>
#include <vector>

// When an action can be chosen.
enum ActionGroup {
    ACTIONS_ORDINARY,  // not while a cell or an object is edited
    ACTIONS_OBJECT,    // also while an object is edited: they aren't about the selected cells
    ACTIONS_FONT,      // also while a cell is edited
    ACTIONS_FILE,      // always, but for dialogs that take ranges; what is typed into a cell is accepted first
    ACTIONS_PERMANENT, // always
    ACTION_GROUPS
};

using ActionFunction = std::function<void(WorkbookControlGUI *wbcg)>;

struct Action {
    const char *name;
    const char *icon;        // its name in the icon theme without "-symbolic", or null
    const char *label;       // with a mnemonic
    const char *accelerator; // or null
    const char *tooltip;     // or null
    ActionFunction run;
    ActionGroup group = ACTIONS_ORDINARY;
};
struct ToggleAction {
    const char *name, *icon, *label, *accelerator, *tooltip;
    void (*run)(WorkbookControlGUI *wbcg, GtkToggleAction *action);
    bool is_active = false; // to begin with
    ActionGroup group = ACTIONS_ORDINARY;
};
struct ActionTable {
    std::vector<Action> actions;
    std::vector<ToggleAction> toggles;
};

// The same actions, in another group.
std::vector<Action> of_group(ActionGroup group, std::vector<Action> actions);

// Repeat does an action again that goes on from what is selected, not what came of it: after a command that it has made.
template <void (*action)(WorkbookControlGUI *)>
void repeat_by(WorkbookControlGUI *wbcg)
{
    command_repeat_by(wbcg, [](WorkbookControl *wbc) { action(WORKBOOK_CONTROL_GUI(wbc)); });
}

// Calls a dialog with more than the window: on the current sheet, and with what else it wants to know.
template <class... More>
ActionFunction on_sheet(void (*dialog)(WorkbookControlGUI *, Sheet *, More...), std::type_identity_t<More>... more)
{
    return [=](WorkbookControlGUI *wbcg) { dialog(wbcg, wbcg_cur_sheet(wbcg), more...); };
}
template <class More>
ActionFunction with(void (*dialog)(WorkbookControlGUI *, More), std::type_identity_t<More> more)
{
    return [=](WorkbookControlGUI *wbcg) { dialog(wbcg, more); };
}

ActionTable file_actions();
ActionTable edit_actions();
ActionTable view_actions();
ActionTable insert_actions();
ActionTable drawing_actions();
ActionTable format_actions();
ActionTable tools_actions();
ActionTable data_actions();
ActionTable help_actions();

// The range that a command works on; null, after saying so, when several are selected.
const Range *first_selected_range(WorkbookControlGUI *wbcg, const char *command_name);

// Adds all actions to the groups, by ActionGroup.
void wbcg_register_actions(WorkbookControlGUI *wbcg, GtkActionGroup *const groups[ACTION_GROUPS]);
