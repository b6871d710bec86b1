// Who reads which cells of a sheet: what stands behind linking, queueing and relocating. Everybody else asks
// dependent.h.
//
// A place is entered once, however many read it. Single cells stand in pages like those of the cell store. Ranges stand
// in bands, one for each pair of first and last column, so that a cell is compared only with ranges that cover its
// column.

#pragma once

#include "core/formula/dependent.h"
#include "core/sheet/cell_pages.h"

#include <algorithm>
#include <array>
#include <memory>
#include <unordered_map>
#include <vector>

class ColRowShift;

// A set of dependents. Most places have one reader, and then the set is the pointer to it; more stand in a hash table
// that keeps neighbours in memory together.
class ReaderSet {
public:
    ReaderSet() = default;
    ReaderSet(ReaderSet &&other) noexcept : word(std::exchange(other.word, 0)) {}
    ReaderSet &operator=(ReaderSet &&other) noexcept
    {
        std::swap(word, other.word);
        return *this;
    }
    ~ReaderSet();

    explicit operator bool() const { return word; } // whether there is anybody
    void add(Dependent *dep);                       // once, however often it is added
    void remove(Dependent *dep);

    template <class Function>
    void each(Function &&function) const
    {
        if (!is_table()) {
            if (word)
                function(reinterpret_cast<Dependent *>(word));
            return;
        }
        for (Dependent *dep : table()->slots)
            if (dep)
                function(dep);
    }

private:
    struct Table {
        size_t count;
        std::vector<Dependent *> slots; // a power of two, at least half of them null
    };
    bool is_table() const { return word & 1; }
    Table *table() const { return reinterpret_cast<Table *>(word - 1); }
    static size_t home(const Dependent *dep, size_t mask);
    static void resize(Table *table, size_t slot_count);

    uintptr_t word = 0; // a dependent, or a table and 1
};

// The ranges over one run of columns that have readers.
//
// The rows that they cover are summed up for each sixteen of them, for each sixteen of those groups, and so on.
// Formulas are mostly linked in the order in which they stand, so neighbours cover much the same, and a search meets few
// ranges in vain. When it meets too many, the ranges are sorted.
//
// A search for readers to be marked comes with the number of the present marking. Until somebody who was marked has
// been evaluated, that number stays, and a range that was visited under it is passed over: its readers are marked. So
// the running totals of a column are visited once in all, not once for each cell that they add up. 0 visits every
// range.
class ReaderBand {
public:
    ReaderBand(int first_col, int last_col) : first_col(first_col), last_col(last_col) {}

    void add(int first_row, int last_row, Dependent *dep);
    void remove(int first_row, int last_row, Dependent *dep);
    void shift(const ColRowShift &shift);
    bool empty() const { return rows.empty(); }

    // Calls `function(range, readers)` for the ranges that overlap the rows.
    template <class Function>
    void each(int first_row, int last_row, uint32_t marking, Function &function)
    {
        if (rows.empty())
            return;
        if (vain > 32 * readers.size())
            sort();
        for (size_t i = 0; i < rows.back().size(); ++i)
            visit(rows.size() - 1, i, first_row, last_row, marking, function);
    }

    int first_col, last_col;

private:
    static constexpr size_t GROUP = 16;
    struct Rows {
        uint16_t first = UINT16_MAX, last = 0; // as it stands here: none
        uint32_t marking = 0;                  // under which all of it was visited last
    };
    void sum_up(size_t place);
    void sort();

    // Whether nothing here is left to be visited under this marking.
    template <class Function>
    bool visit(size_t level, size_t place, int first_row, int last_row, uint32_t marking, Function &function)
    {
        Rows &covered = rows[level][place];
        if (covered.first > covered.last || (marking && covered.marking == marking))
            return true;
        if (covered.first > last_row || covered.last < first_row) {
            ++vain;
            return false;
        }
        bool complete = true;
        if (level == 0) {
            function(Range{{first_col, covered.first}, {last_col, covered.last}}, readers[place]);
        } else {
            const size_t end = std::min((place + 1) * GROUP, rows[level - 1].size());
            for (size_t i = place * GROUP; i < end; ++i)
                complete &= visit(level - 1, i, first_row, last_row, marking, function);
        }
        if (complete)
            covered.marking = marking;
        return complete;
    }

    std::vector<ReaderSet> readers;                // of each range; empty where one went
    std::vector<std::vector<Rows>> rows;           // of each range, of each sixteen, and so on up to at most sixteen
    std::unordered_map<uint32_t, uint32_t> places; // of the ranges, by their rows
    std::vector<uint32_t> free_places;
    size_t vain = 0; // steps of searches, since the last sorting, that led to nothing
};

class ReaderIndex {
public:
    void add(const Range &range, Dependent *dep);
    void remove(const Range &range, Dependent *dep); // nothing when it isn't there
    // Takes the places along with columns or rows that move, and the ends of ranges that lie there. Nobody may read a cell
    // that goes away, or begin or end a range there, but for whole columns and rows. They stay as they are, and no other
    // range may become one of them.
    void shift(const ColRowShift &shift);

    // Calls `function(range, readers)` for each place that has readers and overlaps the range.
    template <class Function>
    void each_place(const Range &range, uint32_t marking, Function &&function)
    {
        if (range.start.col == range.end.col) {
            for (ReaderBand *band : bands_over[range.start.col])
                band->each(range.start.row, range.end.row, marking, function);
        } else {
            for (const auto &band : bands)
                if (band->first_col <= range.end.col && band->last_col >= range.start.col)
                    band->each(range.start.row, range.end.row, marking, function);
        }
        for (int first = range.start.row; first <= range.end.row;) {
            const size_t segment = colrow_segment(first);
            if (segment >= pages.size())
                return;
            const int last = std::min(range.end.row, int(segment + 1) * COLROW_SEGMENT_SIZE - 1);
            for (int col = range.start.col; col <= range.end.col && col < int(pages[segment].size()); ++col)
                if (const auto *page = pages[segment][col].get())
                    for (int row = first; row <= last; ++row)
                        if (const ReaderSet &cell = page->cells[row % COLROW_SEGMENT_SIZE])
                            function(Range{{col, row}, {col, row}}, cell);
            first = last + 1;
        }
    }

    // Calls `function(dep)` for everyone who reads any cell of the range, for some more than once.
    template <class Function>
    void each(const Range &range, uint32_t marking, Function &&function)
    {
        each_place(range, marking, [&](const Range &, const ReaderSet &readers) { readers.each(function); });
    }

private:
    CellPages<ReaderSet> pages;
    std::vector<std::unique_ptr<ReaderBand>> bands;
    std::array<std::vector<ReaderBand *>, SHEET_MAX_COLS> bands_over; // by column
};
