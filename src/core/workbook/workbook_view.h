// A view of a workbook: which sheet is shown, and how its windows look. The windows are its controls.

#pragma once

#include "base/object.h"
#include "base/own.h"
#include "core/formula/owned_expr.h"
#include "core/value/position.h"

#include <optional>
#include <string>
#include <vector>

struct QdlStyle;
struct WorkbookControl;
void mstyle_unref(QdlStyle *style);

struct WorkbookViewFields {
    Workbook *wb = nullptr;
    std::vector<WorkbookControl *> controls; // a reference each
    Sheet *current_sheet = nullptr;
    SheetView *current_sheet_view = nullptr;
    bool show_horizontal_scrollbar = true;
    bool show_vertical_scrollbar = true;
    bool show_notebook_tabs = true;
    bool do_auto_completion = true;
    bool is_protected = false;
    int preferred_width = 0, preferred_height = 0;
    // What the status bar computes of the selection: a call without arguments, its label, and the result with it.
    OwnedExpr auto_expr;
    std::string auto_expr_desc;
    std::optional<std::string> auto_expr_value_as_string;
    Owned<QdlStyle, mstyle_unref> current_format; // of the edit cell
};
typedef struct WorkbookView WorkbookView;
struct WorkbookView : GObject, WorkbookViewFields {};
struct WorkbookViewClass : GObjectClass {};

GType workbook_view_get_type();
inline bool IS_WORKBOOK_VIEW(const void *object)
{
    return object_is_a(object, workbook_view_get_type());
}

// Every control of the view, the last first. One may leave while it is told.
template <class Function>
void wb_view_each_control(const WorkbookView *wbv, Function &&function)
{
    const std::vector<WorkbookControl *> controls = wbv->controls;
    for (size_t i = controls.size(); i-- > 0;)
        function(controls[i]);
}

WorkbookView *workbook_view_new(Workbook *wb); // null: of a new workbook
Workbook *wb_view_workbook(const WorkbookView *wbv);
Sheet *wb_view_cur_sheet(const WorkbookView *wbv);
SheetView *wb_view_cur_sheet_view(const WorkbookView *wbv);
bool wb_view_is_protected(const WorkbookView *wbv, bool check_sheet);

void wb_view_sheet_add(WorkbookView *wbv, Sheet *new_sheet);
void wb_view_sheet_focus(WorkbookView *wbv, Sheet *sheet); // null: none
void wb_view_attach_control(WorkbookView *wbv, WorkbookControl *wbc);
void wb_view_detach_control(WorkbookControl *wbc);

void wb_view_set_attribute(WorkbookView *wbv, const char *name, const char *value);
void wb_view_preferred_size(WorkbookView *wbv, int width, int height);
void wb_view_prefs_update(WorkbookView *wbv);

// Tell one control, or all of them when it is null.
void wb_view_edit_line_set(WorkbookView *wbv, WorkbookControl *wbc);
void wb_view_selection_desc(WorkbookView *wbv, bool use_pos, WorkbookControl *wbc);
void wb_view_format_feedback(WorkbookView *wbv, bool display);
void wb_view_menus_update(WorkbookView *wbv);
void wb_view_auto_expr(WorkbookView *wbv, const char *descr, const char *func_name);
void wb_view_auto_expr_recalc(WorkbookView *wbv);
