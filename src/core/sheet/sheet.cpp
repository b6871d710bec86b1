#include "core/sheet/sheet.h"

#include "core/formula/dependent.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"

#include <algorithm>

static GType sheet_get_type()
{
    static const GType type = object_class_register<Sheet, SheetFields, SheetClass>("Sheet", G_TYPE_OBJECT, nullptr);
    return type;
}

std::string sheet_name_quote(const char *name)
{
    g_return_val_if_fail(name != nullptr && *name, "");
    bool quote = !g_unichar_isalpha(g_utf8_get_char(name));
    std::string quoted = "'";
    for (const char *p = name; *p; p = g_utf8_next_char(p)) {
        quote |= !g_unichar_isalnum(g_utf8_get_char(p));
        if (*p == '\'' || *p == '\\')
            quoted += '\\';
        quoted.append(p, size_t(g_utf8_next_char(p) - p));
    }
    return quote ? quoted + "'" : name;
}

static void set_name(Sheet *sheet, const char *name)
{
    std::string copy = name; // `name` may be the sheet's own
    sheet->name_quoted = sheet_name_quote(copy.c_str());
    sheet->name_unquoted_collate_key = OwnedText(g_utf8_collate_key(copy.c_str(), -1)).get();
    sheet->name_case_insensitive = OwnedText(g_utf8_casefold(copy.c_str(), -1)).get();
    sheet->name_unquoted = std::move(copy);
}

Sheet *sheet_new(Workbook *wb, const char *name)
{
    return sheet_new_with_type(wb, name, SHEET_DATA);
}

static void default_record(ColRowInfo &info, unsigned margin)
{
    info.pos = -1;
    info.margin_a = info.margin_b = margin;
    info.visible = true;
}

Sheet *sheet_new_with_type(Workbook *wb, const char *name, SheetKind type)
{
    g_return_val_if_fail(wb != nullptr, nullptr);
    g_return_val_if_fail(name != nullptr, nullptr);
    auto *sheet = static_cast<Sheet *>(g_object_new(sheet_get_type(), nullptr));
    sheet->signature = SHEET_SIGNATURE;
    sheet->workbook = wb;
    sheet->sheet_type = type;
    set_name(sheet, name);
    default_record(sheet->cols.default_info, 2);
    default_record(sheet->rows.default_info, 0);
    sheet_col_set_default_size_pts(sheet, 48);
    sheet_row_set_default_size_pts(sheet, 12.75);
    sheet->deps = qdl_dep_container_new();
    return sheet;
}

void sheet_destroy(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    while (!sheet->sheet_views.empty()) {
        SheetView *sv = sheet->sheet_views.back();
        sheet_detach_view(sv);
        g_object_unref(sv);
    }
    std::vector<Cell *> cells;
    sheet_each_cell(sheet, {{0, 0}, {SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1}},
                    [&](Cell *cell) { cells.push_back(cell); });
    for (Cell *cell : cells) {
        sheet_cell_remove_from_hash(sheet, cell);
        cell_destroy(cell);
    }
    qdl_dep_container_free(sheet->deps);
    sheet->deps = nullptr;
    sheet->signature = 0;
    qdl_app_keep_dead_sheet(sheet);
}

void sheet_set_dirty(Sheet *sheet, bool is_dirty)
{
    g_return_if_fail(IS_SHEET(sheet));
    if (sheet->modified)
        sheet->pristine = false;
    sheet->modified = is_dirty;
}

void sheet_attach_view(Sheet *sheet, SheetView *sv)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(IS_SHEET_VIEW(sv));
    sheet->sheet_views.push_back(sv);
    sv->sheet = sheet;
}

void sheet_detach_view(SheetView *sv)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    std::erase(sv->sheet->sheet_views, sv);
    sv->sheet = nullptr;
}

SheetView *sheet_get_view(const Sheet *sheet, const WorkbookView *wbv)
{
    if (!sheet)
        return nullptr;
    auto found = std::find_if(sheet->sheet_views.rbegin(), sheet->sheet_views.rend(),
                              [&](const SheetView *sv) { return sv->wbv == wbv; });
    return found == sheet->sheet_views.rend() ? nullptr : *found;
}
