#include "core/sheet/colrow.h"

#include "core/sheet/sheet.h"
#include "core/workbook/application.h"

#include <algorithm>
#include <cmath>

void colrow_compute_pixels_from_pts(ColRowInfo *cri, const Sheet *sheet, bool horizontal)
{
    const double scale = sheet->last_zoom_factor_used * qdl_app_display_dpi_get(horizontal) / 72;
    cri->size_pixels = std::max(int(cri->size_pts * scale + 0.5), int(cri->margin_a + cri->margin_b));
}

bool colrow_is_default(const ColRowInfo *cri)
{
    g_return_val_if_fail(cri != nullptr, false);
    return cri->pos < 0;
}

void colrow_copy(ColRowInfo *dst, const ColRowInfo *src)
{
    dst->size_pts = src->size_pts;
    dst->size_pixels = src->size_pixels;
    dst->margin_a = src->margin_a;
    dst->margin_b = src->margin_b;
    dst->outline_level = src->outline_level;
    dst->is_collapsed = src->is_collapsed;
    dst->hard_size = src->hard_size;
    dst->visible = src->visible;
}
