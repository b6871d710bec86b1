#include "core/workbook/workbook.h"

#include "core/command/command.h"
#include "core/formula/relocate.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook_view.h"

static void workbook_end(Workbook *wb)
{
    wb->during_destruction = true;
    command_list_release(wb->redo_commands);
    command_list_release(wb->undo_commands);
    workbook_deps_destroy(wb);
    for (Sheet *sheet : std::vector(wb->sheets))
        sheet_destroy(sheet);
    while (!wb->wb_views.empty()) {
        WorkbookView *wbv = wb->wb_views.back();
        workbook_detach_view(wbv);
        g_object_unref(wbv);
    }
    qdl_app_workbook_list_remove(wb);
}

GType workbook_get_type()
{
    static const GType type = object_class_register<Workbook, WorkbookFields, WorkbookClass>(
        "Workbook", ov_doc_get_type(), nullptr, workbook_end);
    return type;
}

Workbook *workbook_new()
{
    auto *wb = static_cast<Workbook *>(g_object_new(workbook_get_type(), nullptr));
    qdl_app_workbook_list_add(wb);
    return wb;
}

Workbook *workbook_new_with_sheets(int sheet_count)
{
    Workbook *wb = workbook_new();
    for (int i = 0; i < sheet_count; ++i)
        workbook_sheet_add(wb, nullptr, false);
    return wb;
}

void workbook_unref(Workbook *wb)
{
    g_object_unref(wb);
}

const QdlDateConventions *workbook_date_conv(const Workbook *wb)
{
    g_return_val_if_fail(wb != nullptr, nullptr);
    return &wb->date_conv;
}

Value *workbook_foreach_cell_in_range(const EvalPos *pos, const Value *cell_range, CellWalkFlags flags,
                                      const CellWalkHandler &handler)
{
    Sheet *first, *last;
    Range range;
    rangeref_normalize(&cell_range->v_range, pos, &first, &last, &range);
    return sheet_foreach_cell_in_range(first, flags, range.start.col, range.start.row, range.end.col, range.end.row,
                                       handler);
}

void workbook_attach_view(Workbook *wb, WorkbookView *wbv)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    wb->wb_views.push_back(wbv);
    wbv->wb = wb;
}

void workbook_detach_view(WorkbookView *wbv)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    std::erase(wbv->wb->wb_views, wbv);
    wbv->wb = nullptr;
}
