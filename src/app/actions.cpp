/*
 * Turns the tables of menu actions into GtkActions and puts them into the window's action groups.
 * wbcg_register_actions() first adds the menus themselves, then asks each menu's function for its
 * table and passes the rows to add_action() or add_toggle(). Both build the action with
 * make_action(), connect it to the row's function and add it with its key. A table lives for one
 * turn of the loop, so what a handler needs later is copied.
 */
#include "app/actions.h"

#include "core/io/cmd_context.h"
#include "core/workbook/selection.h"
#include "gui/keyboard.h"

#include <glib/gi18n-lib.h>

// They only name menus.
static const struct {
    // N_ only marks a label for translation; wbcg_register_actions() looks it up when it makes the
    // menu.
    const char *name, *label;
} menus[] = {
    {"MenuFile", N_("_File")},
    {"MenuEdit", N_("_Edit")},
    {"MenuEditClear", N_("C_lear")},
    {"MenuEditDelete", N_("_Delete")},
    {"MenuEditSheet", N_("S_heet")},
    {"MenuEditSelect", N_("_Select")},
    {"MenuEditFill", N_("F_ill")},
    {"MenuView", N_("_View")},
    {"MenuViewWindows", N_("_Windows")},
    {"MenuViewToolbars", N_("_Toolbars")},
    {"MenuInsert", N_("_Insert")},
    {"MenuInsertNames", N_("_Names")},
    {"MenuInsertDrawing", N_("_Drawing")},
    {"MenuInsertSpecial", N_("S_pecial")},
    {"MenuFormat", N_("F_ormat")},
    {"MenuFormatColumn", N_("C_olumn")},
    {"MenuFormatRow", N_("_Row")},
    {"MenuFormatSheet", N_("_Sheet")},
    {"MenuTools", N_("_Tools")},
    {"MenuToolsScenarios", N_("Sce_narios")},
    {"MenuToolStatisticalAnalysis", N_("Statistical Anal_ysis")},
    {"MenuANOVA", N_("_ANOVA")},
    {"MenuToolForecast", N_("F_orecast")},
    {"MenuToolTTest", N_("Two _Means")},
    {"MenuData", N_("_Data")},
    {"MenuFilter", N_("_Filter")},
    {"MenuOutline", N_("_Group and Outline")},
    {"MenuExternalData", N_("Get _External Data")},
    {"MenuHelp", N_("_Help")},
};

const Range *first_selected_range(WorkbookControlGUI *wbcg, const char *command_name)
{
    // The window doubles as the command context, through which a refusal is reported.
    return selection_first_range(wb_control_cur_sheet_view(wbcg), QDL_CMD_CONTEXT(wbcg), command_name);
}

// A template, because Action and ToggleAction share these field names but no base type.
template <class Row>
static Ref<GtkAction> make_action(GType type, const Row &row)
{
    const auto translated = [](const char *text) {
        return text && *text ? _(text) : text;
    }; // "" has a meaning of its own there
    const std::string icon = row.icon ? std::string(row.icon) + "-symbolic" : "";
    return Ref(GTK_ACTION(g_object_new(type, "name", row.name, "label", translated(row.label), "tooltip",
                                       translated(row.tooltip), "icon-name", row.icon ? icon.c_str() : nullptr,
                                       "always-show-image", true, nullptr)));
}

static void add_action(WorkbookControlGUI *wbcg, GtkActionGroup *group, const Action &row)
{
    // Lives on the heap as long as the signal connection; the closure's notifier deletes it. It
    // holds its own copy of the function, since the row is gone by the time the action is chosen.
    struct Call {
        WorkbookControlGUI *wbcg;
        ActionFunction run;
        bool accepts_edit;
    };
    const Ref<GtkAction> action = make_action(GTK_TYPE_ACTION, row);
    g_signal_connect_data(
        action.get(), "activate", G_CALLBACK(+[](GtkAction *, Call *call) {
            // For the file group, typing must be finished successfully first, or the action
            // doesn't run. Other groups run at once.
            if (!call->accepts_edit || wbcg_finish_typing(call->wbcg))
                call->run(call->wbcg);
        }),
        new Call{wbcg, row.run, row.group == ACTIONS_FILE},
        [](void *call, GClosure *) { delete static_cast<Call *>(call); }, GConnectFlags(0));
    gtk_action_group_add_action_with_accel(group, action.get(), row.accelerator);
}

static void add_toggle(WorkbookControlGUI *wbcg, GtkActionGroup *group, const ToggleAction &row)
{
    const Ref<GtkAction> action = make_action(GTK_TYPE_TOGGLE_ACTION, row);
    // Set before the handler is connected, because a change of state emits "activate" and would
    // run the function during setup.
    gtk_toggle_action_set_active(GTK_TOGGLE_ACTION(action.get()), row.is_active);
    // Swapped, so the function gets the window first and the action second. The connection ends
    // with the window object.
    g_signal_connect_object(action.get(), "activate", G_CALLBACK(row.run), wbcg, G_CONNECT_SWAPPED);
    gtk_action_group_add_action_with_accel(group, action.get(), row.accelerator);
}

std::vector<Action> of_group(ActionGroup group, std::vector<Action> actions)
{
    // Works on the by-value parameter, so the caller's own table keeps its groups.
    for (Action &action : actions)
        action.group = group;
    return actions;
}

void wbcg_register_actions(WorkbookControlGUI *wbcg, GtkActionGroup *const groups[ACTION_GROUPS])
{
    for (const auto &[name, label] : menus) {
        const Ref menu(gtk_action_new(name, _(label), nullptr, nullptr));
        gtk_action_group_add_action(groups[ACTIONS_PERMANENT], menu.get());
    }
    for (const auto table : {file_actions, edit_actions, view_actions, insert_actions, drawing_actions, format_actions,
                             tools_actions, data_actions, help_actions}) {
        const ActionTable rows = table();
        for (const Action &row : rows.actions)
            add_action(wbcg, groups[row.group], row);
        for (const ToggleAction &row : rows.toggles)
            add_toggle(wbcg, groups[row.group], row);
    }
}
