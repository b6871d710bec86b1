/*
 * Carries calls from the model to a window through the operations in the control's class. A
 * control first gets its view by wb_control_set_view, and wb_control_init_state then shows it the
 * sheets; its workbook and current sheet are found through that view. An operation that is missing
 * from the class is skipped, or answered with a fixed default where a result is needed. Adding a
 * sheet does more than pass the call on: for the current sheet it also brings the rest of the
 * window up to date.
 */
#include "core/workbook/workbook_control.h"

#include "core/workbook/application.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/undo_list.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

static void clipboard_modified(WorkbookControl *wbc)
{
    // What can be pasted depends on the clipboard, so only this group of the menu is looked at
    // again.
    wb_control_menu_state_update(wbc, WBC_MENU_PASTE_SPECIAL);
}

static void workbook_control_end(WorkbookControl *wbc)
{
    // A control that ends before it was given a view has nothing to detach from.
    if (wbc->wb_view)
        wb_view_detach_control(wbc);
}

GType workbook_control_get_type()
{
    static const GType type = object_class_register<WorkbookControl, WorkbookControlFields, WorkbookControlClass>(
        "WorkbookControl", ov_doc_control_get_type(),
        [](WorkbookControlClass *klass) {
            // The connection is made for each control as it is constructed. It is swapped, so the
            // handler gets the control as its first argument in place of the application.
            G_OBJECT_CLASS(klass)->constructed = [](GObject *object) {
                // Controls can exist without an application; these don't hear of the clipboard.
                if (qdl_app_get_app())
                    static_cast<WorkbookControl *>(object)->clipboard_changed =
                        Connection(qdl_app_get_app(), "clipboard_modified", G_CALLBACK(clipboard_modified), object,
                                   G_CONNECT_SWAPPED);
            };
        },
        workbook_control_end, G_TYPE_FLAG_ABSTRACT);
    return type;
}

WorkbookView *wb_control_view(const WorkbookControl *wbc)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), nullptr);
    return wbc->wb_view;
}

Workbook *wb_control_workbook(const WorkbookControl *wbc)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), nullptr);
    // The control keeps no pointer to the workbook, so the answer follows the view.
    return wb_view_workbook(wbc->wb_view);
}

Sheet *wb_control_cur_sheet(const WorkbookControl *wbc)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), nullptr);
    return wb_view_cur_sheet(wbc->wb_view);
}

SheetView *wb_control_cur_sheet_view(const WorkbookControl *wbc)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), nullptr);
    return wb_view_cur_sheet_view(wbc->wb_view);
}

void wb_control_set_view(WorkbookControl *wbc, WorkbookView *optional_view, Workbook *optional_wb)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL(wbc));
    // A control that has a view must be detached from it before it can take another.
    g_return_if_fail(wbc->wb_view == nullptr);
    // The view is made only when none was given; `optional_wb` is ignored otherwise.
    wb_view_attach_control(optional_view ? optional_view : workbook_view_new(optional_wb), wbc);
}

// Needs the view from wb_control_set_view, as the workbook is reached through it. The class's own
// init_state runs last and finds the sheets already added.
void wb_control_init_state(WorkbookControl *wbc)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL(wbc));
    command_setup_combos(wbc);
    // Sheets are added in workbook order. Those that are hidden, or that have no sheet view for
    // this view, are left out.
    for (const Sheet *sheet : wb_control_workbook(wbc)->sheets)
        if (SheetView *sv = sheet_get_view(sheet, wbc->wb_view); sv && sheet->visibility)
            wb_control_sheet_add(wbc, sv);
    if (auto *init = object_class<WorkbookControlClass>(wbc)->init_state)
        init(wbc);
}

// ---- The operations

void wb_control_update_title(WorkbookControl *wbc)
{
    auto *update = object_class<WorkbookControlClass>(wbc)->update_title;
    if (!update)
        return;
    const Workbook *wb = wb_control_workbook(wbc);
    // A changed workbook is marked in front, as in "*Book1.quadrel". The text is a temporary that
    // ends with this call, so an operation that wants to keep it must copy it.
    update(wbc, ((workbook_is_dirty(wb) ? "*" : "") + workbook_shown_name(wb)).c_str());
}

void wb_control_sheet_add(WorkbookControl *wbc, SheetView *sv)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL(wbc));
    auto *add = object_class<WorkbookControlClass>(wbc)->sheet_add;
    if (!add)
        return;
    add(wbc, sv);
    Sheet *sheet = sv_sheet(sv);
    // For a sheet in the background, adding it is enough. The rest describes the current sheet,
    // and is sent here because a new window hasn't been told any of it.
    if (wb_control_cur_sheet(wbc) != sheet)
        return;
    WorkbookView *wbv = wb_control_view(wbc);
    wb_control_sheet_focus(wbc, sheet);
    wb_view_selection_desc(wbv, true, wbc);
    wb_view_edit_line_set(wbv, wbc);
    wb_control_auto_expr_value(wbc);
    // Null asks for the whole current format of the view, not for a list of changes.
    wb_control_style_feedback(wbc, nullptr);
    wb_control_menu_state_sheet_prefs(wbc, sheet);
    wb_control_menu_state_update(wbc, WBC_MENU_ALL);
    wb_control_update_action_sensitivity(wbc);
}

WorkbookControl *wb_control_wrapper_new(WorkbookControl *wbc, WorkbookView *wbv, Workbook *wb, void *extra)
{
    auto *make = object_class<WorkbookControlClass>(wbc)->wrapper_new;
    // Null tells the caller that this class can't make another control of its kind.
    return make ? make(wbc, wbv, wb, extra) : nullptr;
}

bool wb_control_claim_selection(WorkbookControl *wbc)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), false);
    auto *claim = object_class<WorkbookControlClass>(wbc)->claim_selection;
    // A class without this operation has nothing to claim, and that counts as success.
    return claim ? claim(wbc) : true;
}

ValidationStatus wb_control_validation_msg(WorkbookControl *wbc, ValidationStyle style, const char *title,
                                           const char *msg)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), VALIDATION_STATUS_INVALID_DISCARD);
    auto *ask = object_class<WorkbookControlClass>(wbc)->validation_msg;
    // With nobody to ask, the invalid input is discarded; it isn't let through.
    return ask ? ask(wbc, style, title, msg) : VALIDATION_STATUS_INVALID_DISCARD;
}

// The others only call the operation of the control's class, where there is one.
#define DISPATCH(name, parameters, arguments)                                \
    void wb_control_##name parameters                                        \
    {                                                                        \
        if (auto *operation = object_class<WorkbookControlClass>(wbc)->name) \
            operation arguments;                                             \
    }

// The first argument names both the function and the member of WorkbookControlClass, so the two
// must be spelled alike. A new operation needs the member, a declaration in the header and a line
// here. Unlike the functions above, these don't check the type of the control, so it must not be
// null.
DISPATCH(prefs_update, (WorkbookControl * wbc), (wbc))
DISPATCH(style_feedback, (WorkbookControl * wbc, const QdlStyle *changes), (wbc, changes))
DISPATCH(zoom_feedback, (WorkbookControl * wbc), (wbc))
DISPATCH(edit_line_set, (WorkbookControl * wbc, const char *text), (wbc, text))
DISPATCH(selection_descr_set, (WorkbookControl * wbc, const char *text), (wbc, text))
DISPATCH(auto_expr_value, (WorkbookControl * wbc), (wbc))
DISPATCH(update_action_sensitivity, (WorkbookControl * wbc), (wbc))
DISPATCH(sheet_remove, (WorkbookControl * wbc, Sheet *sheet), (wbc, sheet))
DISPATCH(sheet_rename, (WorkbookControl * wbc, Sheet *sheet), (wbc, sheet))
DISPATCH(sheet_focus, (WorkbookControl * wbc, Sheet *sheet), (wbc, sheet))
DISPATCH(sheet_move, (WorkbookControl * wbc, Sheet *sheet, int new_pos), (wbc, sheet, new_pos))
DISPATCH(sheet_remove_all, (WorkbookControl * wbc), (wbc))
DISPATCH(undo_redo_truncate, (WorkbookControl * wbc, int n, bool is_undo), (wbc, n, is_undo))
DISPATCH(undo_redo_pop, (WorkbookControl * wbc, bool is_undo), (wbc, is_undo))
DISPATCH(undo_redo_push, (WorkbookControl * wbc, bool is_undo, const char *text, void *key), (wbc, is_undo, text, key))
DISPATCH(undo_redo_labels, (WorkbookControl * wbc, const char *undo, const char *redo), (wbc, undo, redo))
DISPATCH(menu_state_update, (WorkbookControl * wbc, WbcMenuState flags), (wbc, flags))
DISPATCH(menu_state_sheet_prefs, (WorkbookControl * wbc, const Sheet *sheet), (wbc, sheet))
DISPATCH(menu_state_sheet_count, (WorkbookControl * wbc), (wbc))
DISPATCH(paste_from_selection, (WorkbookControl * wbc, const PasteTarget *pt), (wbc, pt))
