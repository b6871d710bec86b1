// The margins of a page as a person sets them, and the small picture of the page with its lines. Lengths are points.
//
// Four lines are measured from the paper's edges; the cells begin below that of the header, and end above that of the footer.

#pragma once

#include <array>

enum PageLine { LINE_LEFT, LINE_RIGHT, LINE_HEADER, LINE_FOOTER, LINE_CELLS_TOP, LINE_CELLS_BOTTOM, PAGE_LINES };

struct PageMargins {
    double width = 0, height = 0;                  // of the paper, as the page lies on it
    std::array<double, PAGE_LINES> distances = {}; // the last two: from the header's line, and from the footer's
};

double page_margin_most(const PageMargins &page, PageLine line); // how far the line can go
// The cells stay where they are when the header or the footer moves, as long as there is room.
void page_margin_set(PageMargins *page, PageLine line, double distance);

// The picture is a square. It has the page in its middle.
inline constexpr int page_picture_size = 170;
struct PagePicture {
    double scale, x1, y1, x2, y2;
};
PagePicture page_picture(const PageMargins &page);
double page_picture_place(const PageMargins &page, PageLine line); // x of an upright line, y of one that lies
