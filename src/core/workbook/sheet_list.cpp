#include "core/workbook/sheet_list.h"

#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_view.h"

#include <glib/gi18n-lib.h>

Sheet *workbook_sheet_by_name(const Workbook *wb, const char *name)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), nullptr);
    g_return_val_if_fail(name != nullptr, nullptr);
    auto found = wb->sheet_hash.find(OwnedText(g_utf8_casefold(name, -1)).get());
    return found == wb->sheet_hash.end() ? nullptr : found->second;
}

void workbook_sheet_attach(Workbook *wb, Sheet *new_sheet, const Sheet *insert_after)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    g_return_if_fail(IS_SHEET(new_sheet));
    g_return_if_fail(new_sheet->workbook == wb);
    const auto place = insert_after ? wb->sheets.begin() + insert_after->index_in_wb + 1 : wb->sheets.end();
    wb->sheets.insert(place, new_sheet);
    for (size_t i = 0; i < wb->sheets.size(); ++i)
        wb->sheets[i]->index_in_wb = int(i);
    wb->sheet_hash[new_sheet->name_case_insensitive] = new_sheet;
    for (WorkbookView *wbv : wb->wb_views)
        wb_view_sheet_add(wbv, new_sheet);
}

Sheet *workbook_sheet_add(Workbook *wb, const Sheet *insert_after, bool make_dirty)
{
    std::string name;
    for (int i = int(wb->sheets.size()) + 1; name.empty() || workbook_sheet_by_name(wb, name.c_str()); ++i)
        name = _("Sheet") + std::to_string(i);
    Sheet *sheet = sheet_new(wb, name.c_str());
    workbook_sheet_attach(wb, sheet, insert_after);
    if (make_dirty)
        sheet_set_dirty(sheet, true);
    return sheet;
}
