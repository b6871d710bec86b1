#include "core/sheet/colrow_store.h"

#include "core/sheet/sheet.h"

static ColRowInfo *find(const ColRowCollection &infos, int index)
{
    if (index > infos.max_used)
        return nullptr;
    const auto &segment = infos.segments[colrow_segment(index)];
    return segment ? segment->info[index % COLROW_SEGMENT_SIZE].get() : nullptr;
}

static ColRowInfo *fetch(ColRowCollection &infos, int index)
{
    if (ColRowInfo *cri = find(infos, index))
        return cri;
    if (infos.segments.size() <= size_t(colrow_segment(index)))
        infos.segments.resize(colrow_segment(index) + 1);
    auto &segment = infos.segments[colrow_segment(index)];
    if (!segment)
        segment = std::make_unique<ColRowSegment>();
    auto cri = std::make_unique<ColRowInfo>();
    colrow_copy(cri.get(), &infos.default_info);
    cri->pos = index;
    cri->needs_respan = true;
    infos.max_used = std::max(infos.max_used, index);
    return (segment->info[index % COLROW_SEGMENT_SIZE] = std::move(cri)).get();
}

ColRowInfo *sheet_col_get(const Sheet *sheet, int col)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(col >= 0 && col < SHEET_MAX_COLS, nullptr);
    return find(sheet->cols, col);
}

ColRowInfo *sheet_row_get(const Sheet *sheet, int row)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(row >= 0 && row < SHEET_MAX_ROWS, nullptr);
    return find(sheet->rows, row);
}

const ColRowInfo *sheet_col_get_info(const Sheet *sheet, int col)
{
    const ColRowInfo *cri = sheet_col_get(sheet, col);
    return cri ? cri : &sheet->cols.default_info;
}

const ColRowInfo *sheet_row_get_info(const Sheet *sheet, int row)
{
    const ColRowInfo *cri = sheet_row_get(sheet, row);
    return cri ? cri : &sheet->rows.default_info;
}

ColRowInfo *sheet_col_fetch(Sheet *sheet, int col)
{
    return fetch(sheet->cols, col);
}

ColRowInfo *sheet_row_fetch(Sheet *sheet, int row)
{
    return fetch(sheet->rows, row);
}

void sheet_col_set_default_size_pts(Sheet *sheet, double width_pts)
{
    sheet->cols.default_info.size_pts = float(width_pts);
    colrow_compute_pixels_from_pts(&sheet->cols.default_info, sheet, true);
}

void sheet_row_set_default_size_pts(Sheet *sheet, double height_pts)
{
    sheet->rows.default_info.size_pts = float(height_pts);
    colrow_compute_pixels_from_pts(&sheet->rows.default_info, sheet, false);
}
