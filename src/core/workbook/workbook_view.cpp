#include "core/workbook/workbook_view.h"

#include "core/sheet/sheet.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"

static void workbook_view_end(WorkbookView *wbv)
{
    while (!wbv->controls.empty()) {
        WorkbookControl *wbc = wbv->controls.back();
        wb_view_detach_control(wbc);
        g_object_unref(wbc);
    }
}

GType workbook_view_get_type()
{
    static const GType type = object_class_register<WorkbookView, WorkbookViewFields, WorkbookViewClass>(
        "WorkbookView", G_TYPE_OBJECT, nullptr, workbook_view_end);
    return type;
}

WorkbookView *workbook_view_new(Workbook *wb)
{
    if (!wb)
        wb = workbook_new();
    auto *wbv = static_cast<WorkbookView *>(g_object_new(workbook_view_get_type(), nullptr));
    workbook_attach_view(wb, wbv);
    for (Sheet *sheet : wb->sheets)
        wb_view_sheet_add(wbv, sheet);
    return wbv;
}

Workbook *wb_view_workbook(const WorkbookView *wbv)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), nullptr);
    return wbv->wb;
}

Sheet *wb_view_cur_sheet(const WorkbookView *wbv)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), nullptr);
    return wbv->current_sheet;
}

SheetView *wb_view_cur_sheet_view(const WorkbookView *wbv)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), nullptr);
    return wbv->current_sheet_view;
}

void wb_view_sheet_add(WorkbookView *wbv, Sheet *new_sheet)
{
    SheetView *sv = sheet_view_new(new_sheet, wbv);
    if (!wbv->current_sheet) {
        wbv->current_sheet = new_sheet;
        wbv->current_sheet_view = sv;
    }
}

void wb_view_attach_control(WorkbookView *wbv, WorkbookControl *wbc)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL(wbc));
    g_return_if_fail(wbc->wb_view == nullptr);
    wbv->controls.push_back(wbc);
    wbc->wb_view = wbv;
}

void wb_view_detach_control(WorkbookControl *wbc)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL(wbc));
    std::erase(wbc->wb_view->controls, wbc);
    wbc->wb_view = nullptr;
}
