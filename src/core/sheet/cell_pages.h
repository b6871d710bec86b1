// Pages of one column and 128 rows, for what belongs to single cells: a full column costs little for each of them, and
// empty parts of a sheet nothing.

#pragma once

#include "core/sheet/colrow.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>
#include <vector>

template <class Slot>
struct CellPage {
    std::array<Slot, COLROW_SEGMENT_SIZE> cells = {};
    int count = 0; // of those that hold something
};

// By segment of rows, then by column as far as there are pages; null where there are none.
template <class Slot>
using CellPages = std::vector<std::vector<std::unique_ptr<CellPage<Slot>>>>;

// The page of a place, made when there is none. Whoever fills a slot counts it.
template <class Slot>
CellPage<Slot> &cell_page_fetch(CellPages<Slot> &pages, int col, int row)
{
    const size_t segment = colrow_segment(row);
    if (pages.size() <= segment)
        pages.resize(segment + 1);
    auto &columns = pages[segment];
    if (columns.size() <= size_t(col))
        columns.resize(col + 1);
    if (!columns[col])
        columns[col] = std::make_unique<CellPage<Slot>>();
    return *columns[col];
}

// Moves columns or rows where nothing stands in their way.
template <class Slot>
void cell_pages_move(CellPages<Slot> &pages, bool is_cols, int first, int last, int offset)
{
    if (is_cols) {
        for (auto &columns : pages) {
            const int end = std::min(last + 1, int(columns.size()));
            if (end <= first)
                continue;
            if (offset > 0)
                columns.resize(std::max(columns.size(), size_t(std::min(end + offset, SHEET_MAX_COLS))));
            for (int done = 0; done < end - first; ++done) {
                const int from = offset > 0 ? end - 1 - done : first + done;
                if (columns[from])
                    columns[from + offset] = std::move(columns[from]);
            }
        }
        return;
    }
    const int end = std::min(last + 1, int(pages.size()) * COLROW_SEGMENT_SIZE);
    if (end <= first)
        return;
    if (offset > 0)
        pages.resize(std::max(pages.size(), size_t(colrow_segment(std::min(end + offset, SHEET_MAX_ROWS) - 1) + 1)));
    // From the side to which they go, so that each arrives where nothing stands any more.
    for (int done = 0; done < end - first;) {
        const int row = offset > 0 ? end - 1 - done : first + done;
        const int segment = colrow_segment(row), place = row % COLROW_SEGMENT_SIZE;
        const int run = std::min(end - first - done, offset > 0 ? place + 1 : COLROW_SEGMENT_SIZE - place);
        for (size_t col = 0; col < pages[segment].size(); ++col) {
            auto &page = pages[segment][col];
            for (int i = 0; page && i < run; ++i) {
                const int from = offset > 0 ? row - i : row + i, to = from + offset;
                Slot &slot = page->cells[from % COLROW_SEGMENT_SIZE];
                if (!slot)
                    continue;
                auto &columns = pages[colrow_segment(to)];
                if (columns.size() <= col)
                    columns.resize(col + 1);
                if (!columns[col])
                    columns[col] = std::make_unique<CellPage<Slot>>();
                columns[col]->cells[to % COLROW_SEGMENT_SIZE] = std::exchange(slot, {});
                ++columns[col]->count;
                if (--page->count == 0)
                    page.reset();
            }
        }
        done += run;
    }
}
