/*
 * Works out how far a margin line can go, moves it, and maps it from points into a small square
 * picture. page_picture gives the scale and the corners of the page, and page_picture_place
 * measures from those corners. The distances in PageMargins are what the functions share.
 */
#include "dialogs/page_margins.h"

#include <algorithm>

double page_margin_most(const PageMargins &page, PageLine line)
{
    const auto &d = page.distances;
    if (line == LINE_LEFT || line == LINE_RIGHT)
        return d[line] + std::max(page.width - d[LINE_LEFT] - d[LINE_RIGHT], 0.0);
    const double rest = page.height - d[LINE_HEADER] - d[LINE_FOOTER] - d[LINE_CELLS_TOP] - d[LINE_CELLS_BOTTOM];
    // The header can also use up the band below it, which page_margin_set shrinks. With a height
    // of 800 and 30, 30, 40 and 40 taken, 660 are free, so the header can go to 30 + 40 + 660 =
    // 730.
    const double own_band = line == LINE_HEADER ? d[LINE_CELLS_TOP] : line == LINE_FOOTER ? d[LINE_CELLS_BOTTOM] : 0;
    return d[line] + own_band + std::max(rest, 0.0);
}

void page_margin_set(PageMargins *page, PageLine line, double distance)
{
    auto &d = page->distances;
    if (line == LINE_HEADER || line == LINE_FOOTER) {
        double &band = d[line == LINE_HEADER ? LINE_CELLS_TOP : LINE_CELLS_BOTTOM];
        // Needs the old distance, so it comes before the line is set: 40 + 30 - 50 leaves a band
        // of 20.
        band = std::max(band + d[line] - distance, 0.0);
    }
    d[line] = distance;
}

PagePicture page_picture(const PageMargins &page)
{
    // The longer side becomes 150. The 1.0 prevents a division by zero for a page without a size.
    const double scale = 150 / std::max({page.width, page.height, 1.0});
    const double x = int((page_picture_size - page.width * scale) / 2),
                 y = int((page_picture_size - page.height * scale) / 2);
    return {scale, x, y, x + page.width * scale, y + page.height * scale};
}

double page_picture_place(const PageMargins &page, PageLine line)
{
    const auto &d = page.distances;
    const auto [scale, x1, y1, x2, y2] = page_picture(page);
    switch (line) {
    case LINE_LEFT:
        return std::min(x1 + d[line] * scale, x2);
    case LINE_RIGHT:
        return std::max(x2 - d[line] * scale, x1);
    case LINE_HEADER:
        return std::min(y1 + d[line] * scale, y2);
    case LINE_FOOTER:
        return std::max(y2 - d[line] * scale, y1);
    case LINE_CELLS_TOP:
        return y1 + (d[LINE_HEADER] + d[line]) * scale;
    default:
        return y2 - (d[LINE_FOOTER] + d[LINE_CELLS_BOTTOM]) * scale;
    }
}
