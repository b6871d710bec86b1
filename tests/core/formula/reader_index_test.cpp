/*
 * Checks the index from ranges to their readers in two ways: a random history compared with a
 * plain list that is searched from end to end, and nested ranges visited under markings. The
 * readers are empty dependents, used only for their addresses. They are declared before the index,
 * so that they outlive it.
 */
#include "core/formula/reader_index.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

// The index against a plain list, through a long history of formulas that come and go. Few places are shared by many
// readers, as in running totals, windows that slide, and whole columns.
TEST(ReaderIndex, FindsWhoReadsACell)
{
    std::mt19937 random(4);
    const auto upto = [&](int n) { return int(random() % n); };
    std::vector<Dependent> readers(400);
    struct Entry {
        Range range;
        Dependent *dep;
    };
    std::vector<Entry> entered;
    ReaderIndex index;
    for (int step = 0; step < 6000; ++step) {
        // Even thousands of steps add in 60 of 100 cases and odd ones in 40, so the index grows
        // and shrinks in turn. Below 40 entries it only adds.
        if (entered.size() < 40 || upto(100) < (step / 1000 % 2 ? 40 : 60)) {
            const int col = upto(6), row = upto(600);
            const Range kinds[] = {{{col, 0}, {col, row}},
                                   {{col, row}, {col, row + 9}},
                                   {{col, 0}, {col, SHEET_MAX_ROWS - 1}},
                                   {{0, row}, {SHEET_MAX_COLS - 1, row}},
                                   {{col, row}, {col, row}},
                                   {{3, 3}, {3, 3}}};
            const Entry entry = {kinds[upto(6)], &readers[upto(400)]};
            index.add(entry.range, entry.dep);
            const auto same = [&](const Entry &e) { return e.range == entry.range && e.dep == entry.dep; };
            if (std::none_of(entered.begin(), entered.end(), same)) // a second time it changes nothing
                entered.push_back(entry);
        } else {
            const size_t i = upto(int(entered.size()));
            index.remove(entered[i].range, entered[i].dep);
            // A pair that is gone may be removed again without effect on the rest.
            index.remove(entered[i].range, entered[i].dep);
            entered.erase(entered.begin() + i);
        }
        if (step % 20)
            continue;
        const CellPos from = {upto(6), upto(700)};
        const Range asked = {from, {from.col + upto(2), from.row + upto(2) * upto(300)}};
        // A reader entered under several ranges is reported once for each of them, which a plain
        // set would hide.
        std::multiset<Dependent *> expected, found;
        for (const Entry &entry : entered)
            if (range_overlap(&entry.range, &asked))
                expected.insert(entry.dep);
        index.each(asked, 0, [&](Dependent *dep) { found.insert(dep); });
        ASSERT_EQ(found, expected) << range_name(&asked) << " after " << step;
    }
}

TEST(ReaderIndex, VisitsARangeOnceUnderOneMarking)
{
    std::vector<Dependent> totals(1001);
    ReaderIndex index;
    for (int row = 1; row <= 1000; ++row)
        index.add({{0, 0}, {0, row}}, &totals[row]);
    const auto visited = [&](int row, uint32_t marking) {
        int count = 0;
        index.each({{0, row}, {0, row}}, marking, [&](Dependent *) { ++count; });
        return count;
    };
    // Range n ends at row n, so 601 to 1000 hold row 601, which makes 400. These are now marked
    // with 7: row 700 finds nothing new, and row 0 only the other 600.
    EXPECT_EQ(visited(601, 7), 400);
    EXPECT_EQ(visited(700, 7), 0);
    EXPECT_EQ(visited(0, 7), 600);
    index.add({{0, 0}, {0, 900}}, &totals[0]); // a new reader isn't marked yet
    // The range down to 900 had a reader already, and the mark belongs to the range: both
    // totals[900] and totals[0] are visited.
    EXPECT_EQ(visited(0, 7), 2);
    EXPECT_EQ(visited(601, 8), 401);
    // Marking 0 visits whatever fits, marked or not.
    EXPECT_EQ(visited(601, 0), 401);
}
