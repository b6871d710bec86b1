#include "core/workbook/application.h"

#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/print.h"
#include "core/numeric/special.h"
#include "core/plugin/plugin.h"
#include "core/sheet/cell.h"
#include "core/sheet/sheet.h"
#include "core/style/format.h"
#include "core/value/value.h"
#include "office/office.h"

#include <algorithm>

static std::vector<Workbook *> workbooks;
static std::vector<Sheet *> dead_sheets;

const std::vector<Workbook *> &qdl_app_workbook_list()
{
    return workbooks;
}

void qdl_app_workbook_list_add(Workbook *wb)
{
    workbooks.insert(workbooks.begin(), wb);
}

void qdl_app_workbook_list_remove(Workbook *wb)
{
    std::erase(workbooks, wb);
}

double qdl_app_display_dpi_get(bool)
{
    return 96;
}

void qdl_app_keep_dead_sheet(Sheet *sheet)
{
    dead_sheets.push_back(sheet);
}

// The modules of the core, in the order in which they start and the one in which they stop.
static void (*const starts[])() = {libovessa_init,       mathfunc_init,   qdl_string_init, number_format_init,
                                   value_init,           parse_util_init, expr_init,       cell_init,
                                   dependent_types_init, functions_init};
static void (*const stops[])() = {functions_shutdown,     dependent_types_shutdown, cell_shutdown,
                                  expr_shutdown,          parse_util_shutdown,      value_shutdown,
                                  number_format_shutdown, qdl_string_shutdown,      libovessa_shutdown};

void qdl_common_init(bool)
{
    for (auto *start : starts)
        start();
}

void qdl_shutdown()
{
    plugins_shutdown();
    for (Sheet *sheet : dead_sheets)
        g_object_unref(sheet);
    dead_sheets.clear();
    for (auto *stop : stops)
        stop();
}
