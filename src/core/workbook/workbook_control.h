// The abstract window of a workbook view: the table of operations through which the model drives its windows.
//
// The main window implements them; a control of the tests records them. An operation that a class leaves out does nothing.
// Every control is a command context, too: commands report their errors through it.

#pragma once

#include "base/flags.h"
#include "base/object.h"
#include "base/own.h"
#include "core/style/validation.h"
#include "core/workbook/workbook_view.h"
#include "office/office.h"

struct PasteTarget;

// Groups of menu items that depend on the state of the view.
enum WbcMenuState {
    // Each group has a bit of its own, so one call can refresh several of them.
    WBC_MENU_INSERT_COLUMNS = 0x001,
    WBC_MENU_INSERT_ROWS = 0x002,
    WBC_MENU_INSERT_CELLS = 0x004,
    WBC_MENU_OUTLINE_DETAIL = 0x008,
    WBC_MENU_PASTE_SPECIAL = 0x010,
    WBC_MENU_PAGE_SETUP = 0x020,
    WBC_MENU_REPLACE = 0x040,
    WBC_MENU_DEFINE_NAMES = 0x080,
    WBC_MENU_CONSOLIDATE = 0x100,
    WBC_MENU_FREEZE_PANES = 0x200,
    WBC_MENU_AUTO_FILTER = 0x400,
    // The sum of the eleven bits above, 0x001 to 0x400. A further group would take 0x800, and this
    // would have to become 0xfff, or a full update would pass it by.
    WBC_MENU_ALL = 0x7ff
};
// In plain C++, joining two of the flags gives an int, which can't be passed as WbcMenuState
// without a cast.
FLAG_OPERATORS(WbcMenuState)

struct WorkbookControlFields {
    // Null until wb_control_set_view; the end of the control detaches it only if it is set.
    WorkbookView *wb_view = nullptr;
    Sheet *editing_sheet = nullptr; // in which a cell is being edited; null: none is
    // To the application's "clipboard_modified"; stays unset when there was no application at
    // construction.
    Connection clipboard_changed;
};
struct WorkbookControl : OvDocControl, WorkbookControlFields {};
// A subclass fills in the members it supports; the callers test each for null before using it.
// Three of them return something, and their wrappers have a default for a missing one: null for
// wrapper_new, true for claim_selection and VALIDATION_STATUS_INVALID_DISCARD for validation_msg.
struct WorkbookControlClass : OvDocControlClass {
    WorkbookControl *(*wrapper_new)(WorkbookControl *wbc, WorkbookView *wbv, Workbook *wb, void *extra);
    // Called after the visible sheets were added, so it can rely on them.
    void (*init_state)(WorkbookControl *wbc);
    // The title comes ready to show, with the mark for unsaved changes; it is valid only during
    // the call.
    void (*update_title)(WorkbookControl *wbc, const char *title);
    void (*prefs_update)(WorkbookControl *wbc);
    void (*style_feedback)(WorkbookControl *wbc, const QdlStyle *changes); // null: the view's current format
    void (*zoom_feedback)(WorkbookControl *wbc);
    void (*edit_line_set)(WorkbookControl *wbc, const char *text);
    void (*selection_descr_set)(WorkbookControl *wbc, const char *text);
    void (*auto_expr_value)(WorkbookControl *wbc);
    void (*update_action_sensitivity)(WorkbookControl *wbc);
    // Gets the sheet view, where the other sheet operations get the sheet. If it is the current
    // one, focus, edit line, format and menu state follow right after, so the sheet must be ready
    // for them when this returns.
    void (*sheet_add)(WorkbookControl *wbc, SheetView *sv);
    void (*sheet_remove)(WorkbookControl *wbc, Sheet *sheet);
    void (*sheet_rename)(WorkbookControl *wbc, Sheet *sheet);
    void (*sheet_focus)(WorkbookControl *wbc, Sheet *sheet);
    void (*sheet_move)(WorkbookControl *wbc, Sheet *sheet, int new_pos);
    // Also sent when the workbook closes, while its sheets still exist; afterwards the control
    // must not hold on to any of them.
    void (*sheet_remove_all)(WorkbookControl *wbc);
    void (*undo_redo_truncate)(WorkbookControl *wbc, int n, bool is_undo);
    void (*undo_redo_pop)(WorkbookControl *wbc, bool is_undo);
    void (*undo_redo_push)(WorkbookControl *wbc, bool is_undo, const char *text, void *key);
    void (*undo_redo_labels)(WorkbookControl *wbc, const char *undo, const char *redo); // null: there is none
    void (*menu_state_update)(WorkbookControl *wbc, WbcMenuState flags);
    void (*menu_state_sheet_prefs)(WorkbookControl *wbc, const Sheet *sheet);
    void (*menu_state_sheet_count)(WorkbookControl *wbc);
    // False means that the selection couldn't be had.
    bool (*claim_selection)(WorkbookControl *wbc);
    void (*paste_from_selection)(WorkbookControl *wbc, const PasteTarget *pt);
    // The answer decides what becomes of the input that failed the validation.
    ValidationStatus (*validation_msg)(WorkbookControl *wbc, ValidationStyle style, const char *title, const char *msg);
};

GType workbook_control_get_type(); // abstract
inline bool IS_WORKBOOK_CONTROL(const void *object)
{
    return object_is_a(object, workbook_control_get_type());
}

WorkbookView *wb_control_view(const WorkbookControl *wbc);
// Found through the view, so the control must have one.
Workbook *wb_control_workbook(const WorkbookControl *wbc);
Sheet *wb_control_cur_sheet(const WorkbookControl *wbc);
SheetView *wb_control_cur_sheet_view(const WorkbookControl *wbc);

// Gives the control its view, or a new one of `optional_wb`, or of a new workbook.
void wb_control_set_view(WorkbookControl *wbc, WorkbookView *optional_view, Workbook *optional_wb);
// To be called once the view is set: it fills the control with the visible sheets, then lets the
// class add its own.
void wb_control_init_state(WorkbookControl *wbc);

// May return null, so the result has to be checked.
WorkbookControl *wb_control_wrapper_new(WorkbookControl *wbc, WorkbookView *wbv, Workbook *wb, void *extra);
// Puts the title together from the workbook's present state, so it has to be called after a change
// of name or dirty state, not before.
void wb_control_update_title(WorkbookControl *wbc);
void wb_control_prefs_update(WorkbookControl *wbc);
void wb_control_style_feedback(WorkbookControl *wbc, const QdlStyle *changes);
void wb_control_zoom_feedback(WorkbookControl *wbc);
void wb_control_edit_line_set(WorkbookControl *wbc, const char *text);
void wb_control_selection_descr_set(WorkbookControl *wbc, const char *text);
void wb_control_auto_expr_value(WorkbookControl *wbc);
void wb_control_update_action_sensitivity(WorkbookControl *wbc);
// For the current sheet of the view, this also sends everything that the window shows about it.
void wb_control_sheet_add(WorkbookControl *wbc, SheetView *sv);
void wb_control_sheet_remove(WorkbookControl *wbc, Sheet *sheet);
void wb_control_sheet_rename(WorkbookControl *wbc, Sheet *sheet);
void wb_control_sheet_focus(WorkbookControl *wbc, Sheet *sheet);
void wb_control_sheet_move(WorkbookControl *wbc, Sheet *sheet, int new_pos);
void wb_control_sheet_remove_all(WorkbookControl *wbc);
void wb_control_undo_redo_truncate(WorkbookControl *wbc, int n, bool is_undo);
void wb_control_undo_redo_pop(WorkbookControl *wbc, bool is_undo);
void wb_control_undo_redo_push(WorkbookControl *wbc, bool is_undo, const char *text, void *key);
void wb_control_undo_redo_labels(WorkbookControl *wbc, const char *undo, const char *redo);
// The flags name the groups to look at again, not the state they are to have.
void wb_control_menu_state_update(WorkbookControl *wbc, WbcMenuState flags);
void wb_control_menu_state_sheet_prefs(WorkbookControl *wbc, const Sheet *sheet);
void wb_control_menu_state_sheet_count(WorkbookControl *wbc);
bool wb_control_claim_selection(WorkbookControl *wbc);
void wb_control_paste_from_selection(WorkbookControl *wbc, const PasteTarget *pt);
ValidationStatus wb_control_validation_msg(WorkbookControl *wbc, ValidationStyle style, const char *title,
                                           const char *msg);
