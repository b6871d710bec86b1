// The controller of a main window, which shows one workbook view: a page for each sheet, the edit line above them and the
// status area below.
//
// The view holds a reference to the controller, which lives as long as its window: closing the window lets the view go,
// and with its last window the workbook. Menus and toolbars are those of a class that derives from this one; it fills the
// operations that depend on them and gives the window with wbcg_set_toplevel while it is constructed.
//
// A controller changes its own widgets between wbcg_ui_update_begin and wbcg_ui_update_end; handlers of their signals do
// nothing meanwhile.
//
// Toolbars and the row above the sheet have the style class "quadrel-bar", which keeps them low.
//
// What belongs to the window but is a subject of its own has its own header: cell_editing.h, sheet_tabs.h, status_area.h,
// closing.h, file_dialogs.h.

#pragma once

#include "core/workbook/workbook_control.h"
#include "gui/cell_editing.h"

#include <gtk/gtk.h>

#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

struct QdlFileSaver;
struct SheetControl;
struct SheetControlGUI;

struct WorkbookControlGUIFields {
    GtkWidget *toplevel = nullptr;             // the window; all widgets below belong to it, and are null with it
    GtkWidget *table = nullptr;                // the edit area, above the notebook
    GtkWidget *notebook = nullptr;             // null until there is a sheet
    GtkWidget *selection_descriptor = nullptr; // shows where the selection is, and takes a place to go to
    GtkWidget *cancel_button = nullptr, *ok_button = nullptr, *func_button = nullptr;
    GtkWidget *progress_bar = nullptr, *auto_expr_label = nullptr, *status_text = nullptr; // of the status area

    std::unordered_set<SheetControlGUI *> grids; // of all its sheets; they outlive it at times, and are told

    CellEditing edit_line;
    SheetControlGUI *rangesel = nullptr; // the grid that picks a range for a formula

    bool updating_ui = false;
    bool end_mode = false;
    bool is_fullscreen = false;
    // The toolbars and the like that a toggle action shows and hides, by the action's name.
    std::unordered_map<std::string, Ref<GtkWidget>> visibility_widgets;

    struct {
        bool enabled = false;
        bool prompt = false;
        int minutes = 0;
        Timer timer;
    } autosave;
    Owned<PangoFontDescription, pango_font_description_free> font_desc; // of the headers; null until it is asked for
    Connection font_changed;
    QdlFileSaver *current_saver = nullptr; // of the last Save As in this window
    Timer first_showing, first_tabs;
    Connection history_changed;
    struct {
        double x, y;
    } wheel = {0, 0}; // parts of steps that it has turned
    std::optional<std::vector<Owned<GdkEvent, gdk_event_free>>> waiting_keys; // while it is at work: see keyboard.h
};
struct WorkbookControlGUI : WorkbookControl, WorkbookControlGUIFields {};

// An operation that a class leaves out does nothing.
struct WorkbookControlGUIClass : WorkbookControlClass {
    void (*markup_changed)(WorkbookControlGUI *wbcg); // of the signal "markup-changed"
    void (*set_transient)(WorkbookControlGUI *wbcg, GtkWindow *window);
    void (*create_status_area)(WorkbookControlGUI *wbcg, GtkWidget *progress_bar, GtkWidget *status_text,
                               GtkWidget *auto_expr_frame);
    void (*actions_sensitive)(WorkbookControlGUI *wbcg, bool actions, bool object_actions, bool font_actions);
    void (*set_zoom_label)(WorkbookControlGUI *wbcg, const char *text);
    void (*reload_recent_file_menu)(WorkbookControlGUI *wbcg);
    void (*set_action_sensitivity)(WorkbookControlGUI *wbcg, const char *action, bool sensitive);
    // Without a prefix the label is the suffix. With one it is both, and the action is sensitive when there is a suffix.
    void (*set_action_label)(WorkbookControlGUI *wbcg, const char *action, const char *prefix, const char *suffix,
                             const char *new_tip);
    void (*set_toggle_action_state)(WorkbookControlGUI *wbcg, const char *action, bool state);
    // A part of the window was shown or hidden.
    void (*toggled_by_user)(WorkbookControlGUI *wbcg, GtkToggleAction *action);
};

GType workbook_control_gui_get_type();
inline bool IS_WORKBOOK_CONTROL_GUI(const void *object)
{
    return object_is_a(object, workbook_control_gui_get_type());
}
inline WorkbookControlGUI *WORKBOOK_CONTROL_GUI(void *control)
{
    return static_cast<WorkbookControlGUI *>(static_cast<GObject *>(control));
}

// The class of new windows. The program gives it; without, windows have no menus.
extern GType (*wbcg_window_type)();
extern std::string x_geometry; // of the first window; empty for the usual one

// Shows a window on the view; without a view, on a new one of the workbook, whose reference it takes over; without either
// on a new workbook. It appears with the next turn of the main loop. The view owns the controller.
WorkbookControlGUI *workbook_control_gui_new(WorkbookView *optional_view, Workbook *optional_wb);

void wbcg_show_state(WorkbookControlGUI *wbcg); // of its view, in menus and toolbars

void wbcg_set_toplevel(WorkbookControlGUI *wbcg, GtkWidget *window); // once, by the class that makes the window
// The controller ends with its workbook, before its window. A class with a window does this first when it ends.
void wbcg_destroy_window(WorkbookControlGUI *wbcg);
GtkWindow *wbcg_toplevel(const WorkbookControlGUI *wbcg);
Sheet *wbcg_cur_sheet(const WorkbookControlGUI *wbcg);
SheetControlGUI *wbcg_cur_scg(const WorkbookControlGUI *wbcg); // the grid of the current sheet, or null
// The grid in front, or null. While ranges are picked, it may be another sheet's.
SheetControlGUI *wbcg_shown_scg(const WorkbookControlGUI *wbcg);
Sheet *wbcg_focus_cur_scg(WorkbookControlGUI *wbcg); // gives the keys to the grid that is shown; its sheet, or null
inline bool wbcg_is_editing(const WorkbookControlGUI *wbcg)
{
    return wbcg->editing_sheet;
}

// Whether pointing at cells picks a range for the text that is being typed.
bool wbcg_rangesel_possible(const WorkbookControlGUI *wbcg);

bool wbcg_ui_update_begin(WorkbookControlGUI *wbcg); // false when one is under way
void wbcg_ui_update_end(WorkbookControlGUI *wbcg);

const PangoFontDescription *wbcg_get_font_desc(WorkbookControlGUI *wbcg);

void wbcg_zoom_step(WorkbookControlGUI *wbcg, bool larger); // of the sheet in front

void wbcg_toggle_visibility(WorkbookControlGUI *wbcg, GtkToggleAction *action);
void wbcg_copy_toolbar_visibility(WorkbookControlGUI *new_wbcg, WorkbookControlGUI *wbcg);
void wbcg_show_named_widget(WorkbookControlGUI *wbcg, const char *action, bool visible);

// The operations of the class.
void wbcg_set_transient(WorkbookControlGUI *wbcg, GtkWindow *window);
void wbcg_actions_sensitive(WorkbookControlGUI *wbcg, bool actions, bool object_actions, bool font_actions);
void wbcg_reload_recent_file_menu(WorkbookControlGUI *wbcg);
void wbcg_set_action_sensitivity(WorkbookControlGUI *wbcg, const char *action, bool sensitive);
void wbcg_set_action_label(WorkbookControlGUI *wbcg, const char *action, const char *prefix, const char *suffix,
                           const char *new_tip);
void wbcg_set_toggle_action_state(WorkbookControlGUI *wbcg, const char *action, bool state);

// The dialogs that the window opens by itself. The dialogs' floor fills them in; what is null can't be chosen.
struct WindowDialogs {
    void (*sheet_order)(WorkbookControlGUI *wbcg);
    std::optional<std::string> (*get_password)(GtkWindow *parent, const char *file_name);
    bool (*autosave_prompt)(WorkbookControlGUI *wbcg); // whether to save now
    // On what is selected in the current sheet.
    void (*paste_special)(WorkbookControlGUI *wbcg);
    void (*insert_cells)(WorkbookControlGUI *wbcg);
    void (*delete_cells)(WorkbookControlGUI *wbcg);
    void (*cell_format)(WorkbookControlGUI *wbcg);
    void (*col_width)(WorkbookControlGUI *wbcg);
    void (*row_height)(WorkbookControlGUI *wbcg);
    void (*cell_comment)(WorkbookControlGUI *wbcg);
    void (*hyperlink)(WorkbookControlGUI *wbcg);
};
extern WindowDialogs window_dialogs;

// At the program's start: what the floors below want of windows.
void workbook_control_gui_init();
