#include "core/workbook/workbook_control.h"

#include "core/workbook/workbook.h"

GType workbook_control_get_type()
{
    static const GType type = object_class_register<WorkbookControl, WorkbookControlFields, WorkbookControlClass>(
        "WorkbookControl", ov_doc_control_get_type(), nullptr, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

WorkbookView *wb_control_view(const WorkbookControl *wbc)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), nullptr);
    return wbc->wb_view;
}

Workbook *wb_control_workbook(const WorkbookControl *wbc)
{
    return wb_view_workbook(wb_control_view(wbc));
}

Sheet *wb_control_cur_sheet(const WorkbookControl *wbc)
{
    return wb_view_cur_sheet(wb_control_view(wbc));
}

SheetView *wb_control_cur_sheet_view(const WorkbookControl *wbc)
{
    return wb_view_cur_sheet_view(wb_control_view(wbc));
}
