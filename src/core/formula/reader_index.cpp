/*
 * Files dependents under the cells and ranges they read and takes them out again. ReaderIndex puts
 * a single cell into a page and a larger range into the band with exactly its columns; the band
 * finds or makes a place for its rows, and the ReaderSet there takes the dependent. Removal goes
 * the same way and gives up what has become empty, except a band, which stays until columns move.
 * While a band has ranges, a change to their rows must end in sum_up or sort, since searches skip
 * whole groups by those sums.
 */
#include "core/formula/reader_index.h"

#include "core/sheet/colrow_shift.h"

#include <bit>

// ---- Sets

ReaderSet::~ReaderSet()
{
    if (is_table())
        delete table();
}

// Each kilobyte of memory gets a stretch of the table somewhere; within it neighbours stay neighbours.
size_t ReaderSet::home(const Dependent *dep, size_t mask)
{
    const size_t place = reinterpret_cast<uintptr_t>(dep) >> 4;
    // A stretch is 64 slots of 16 bytes each. With 64 slots or fewer the mask cuts the multiplied
    // part off: place 0x53 under mask 7 gives slot 3, whichever kilobyte it lies in.
    return (((place >> 6) * 0x9E3779B97F4A7C15u >> 32 << 6) + (place & 63)) & mask;
}

// `slot_count` must be a power of two, for the mask, and leave a slot null, or the probing here
// and in add and remove would not end.
void ReaderSet::resize(Table *table, size_t slot_count)
{
    const std::vector<Dependent *> old = std::exchange(table->slots, std::vector<Dependent *>(slot_count));
    const size_t mask = slot_count - 1;
    for (Dependent *dep : old) {
        if (!dep)
            continue;
        size_t i = home(dep, mask);
        while (table->slots[i])
            i = (i + 1) & mask;
        table->slots[i] = dep;
    }
}

void ReaderSet::add(Dependent *dep)
{
    const auto alone = reinterpret_cast<uintptr_t>(dep);
    if (!word)
        word = alone;
    if (word == alone)
        return;
    if (!is_table()) {
        // The first member stands in slot 0 whatever its home is; only the resize below puts it
        // where a search will look.
        auto *made = new Table{1, {reinterpret_cast<Dependent *>(word), nullptr}};
        word = reinterpret_cast<uintptr_t>(made) + 1;
        resize(made, 4);
    }
    Table *members = table();
    // Two members fit into 4 slots, the third makes them 8. This comes before the search, so
    // adding a member again can enlarge the table too.
    if ((members->count + 1) * 2 > members->slots.size())
        resize(members, members->slots.size() * 2);
    const size_t mask = members->slots.size() - 1;
    size_t i = home(dep, mask);
    for (; members->slots[i]; i = (i + 1) & mask)
        if (members->slots[i] == dep)
            return;
    members->slots[i] = dep;
    ++members->count;
}

void ReaderSet::remove(Dependent *dep)
{
    if (!is_table()) {
        if (word == reinterpret_cast<uintptr_t>(dep))
            word = 0;
        return;
    }
    Table *members = table();
    std::vector<Dependent *> &slots = members->slots;
    const size_t mask = slots.size() - 1;
    size_t gap = home(dep, mask);
    for (; slots[gap] != dep; gap = (gap + 1) & mask)
        if (!slots[gap])
            return;
    // Whoever stands behind the gap only because its own slot was taken moves up.
    for (size_t i = (gap + 1) & mask; slots[i]; i = (i + 1) & mask)
        if (((i - home(slots[i], mask)) & mask) >= ((i - gap) & mask)) {
            // It may move only if its home isn't behind the gap, or searches from there would miss
            // it. With the gap at 3, an entry at 5 with home 2 moves (3 >= 2), one with home 4
            // stays (1 < 2). Its old slot is the next gap.
            slots[gap] = slots[i];
            gap = i;
        }
    slots[gap] = nullptr;
    if (--members->count == 0) {
        delete members;
        word = 0;
    } else if (members->count * 8 < slots.size()) {
        // Shrinks below an eighth and leaves the table less than a quarter full, so the next add
        // doesn't enlarge it again at once. A single member left over stays in a table.
        resize(members, slots.size() / 2);
    }
}

// ---- Ranges

static uint32_t rows_key(int first_row, int last_row)
{
    // Both rows must fit into 16 bits. Keys sort by first row, then by last.
    return uint32_t(first_row) << 16 | uint32_t(last_row);
}

void ReaderBand::add(int first_row, int last_row, Dependent *dep)
{
    const uint32_t free_place = free_places.empty() ? uint32_t(readers.size()) : free_places.back();
    // A range that is already there keeps its place, and `free_place` then goes unused.
    const auto [found, is_new] = places.try_emplace(rows_key(first_row, last_row), free_place);
    const size_t place = found->second;
    if (is_new) {
        if (!free_places.empty())
            free_places.pop_back();
        else
            readers.emplace_back();
        if (rows.empty())
            rows.emplace_back();
        rows[0].resize(readers.size());
    }
    readers[place].add(dep);
    // The marking goes back to 0 even for a known range: its new reader isn't marked yet, and a
    // search under the present marking would pass it over.
    rows[0][place] = {uint16_t(first_row), uint16_t(last_row), 0};
    sum_up(place);
}

void ReaderBand::remove(int first_row, int last_row, Dependent *dep)
{
    const auto found = places.find(rows_key(first_row, last_row));
    if (found == places.end())
        return;
    const size_t place = found->second;
    readers[place].remove(dep);
    if (readers[place])
        return;
    places.erase(found);
    if (places.empty()) {
        readers.clear();
        rows.clear();
        free_places.clear();
        return;
    }
    free_places.push_back(uint32_t(place));
    // The place stays, as none, so that the numbers of the others in `places` hold. The next new
    // range takes it.
    rows[0][place] = {};
    sum_up(place);
}

// Brings the groups above a range up to date.
void ReaderBand::sum_up(size_t place)
{
    for (size_t level = 1; rows[level - 1].size() > GROUP; ++level) {
        if (level == rows.size()) { // grown over one group: the first of the new level comes too
            rows.emplace_back(1);
            // The new level has only group 0 so far. With the 17th range, place 16 belongs to
            // group 1, so the first sixteen must be summed up separately.
            sum_up(0);
        }
        place /= GROUP;
        const std::vector<Rows> &below = rows[level - 1];
        if (rows[level].size() <= place)
            rows[level].resize(place + 1);
        // Begins from none, so that a group can also shrink, and with marking 0, so that a search
        // goes down to what has changed. Empty places leave minimum and maximum as they are.
        Rows &sum = rows[level][place] = {};
        for (size_t i = place * GROUP; i < std::min((place + 1) * GROUP, below.size()); ++i) {
            sum.first = std::min(sum.first, below[i].first);
            sum.last = std::max(sum.last, below[i].last);
        }
    }
}

void ReaderBand::sort()
{
    vain = 0;
    std::vector<std::pair<uint32_t, uint32_t>> order; // by what the rows are, and the old place
    for (size_t i = 0; i < rows[0].size(); ++i)
        if (const Rows &range = rows[0][i]; range.first <= range.last)
            order.emplace_back(rows_key(range.first, range.last), uint32_t(i));
    std::sort(order.begin(), order.end());
    std::vector<ReaderSet> moved(order.size());
    std::vector<Rows> sorted(order.size());
    // Places are numbered anew without the empty ones, so the map, the readers and the rows must
    // change together. All markings start at 0 again.
    places.clear();
    for (size_t i = 0; i < order.size(); ++i) {
        const auto [key, old_place] = order[i];
        moved[i] = std::move(readers[old_place]);
        sorted[i] = {uint16_t(key >> 16), uint16_t(key), 0};
        places.emplace(key, uint32_t(i));
    }
    readers = std::move(moved);
    free_places.clear();
    rows.clear();
    rows.push_back(std::move(sorted));
    // One call for each group of sixteen is enough, as it sums up all sixteen and the levels
    // above.
    for (size_t i = 0; i < readers.size(); i += GROUP)
        sum_up(i);
}

// Takes along the ends of a range. What reaches from edge to edge stays.
template <class Index>
static void shift_ends(Index &start, Index &end, const ColRowShift &shift)
{
    if (start == 0 && end == colrow_count(shift.is_cols) - 1)
        return;
    // Each end moves by its own offset, so a range grows when something is inserted inside it: 3
    // to 10 becomes 3 to 12 if only what follows 5 moves by two.
    start = Index(start + shift.offset(start));
    end = Index(end + shift.offset(end));
}

void ReaderBand::shift(const ColRowShift &shift)
{
    if (rows.empty())
        return;
    for (Rows &range : rows[0])
        if (range.first <= range.last)
            shift_ends(range.first, range.last, shift);
    // Needed even if the order is still right: `places` has the old rows as keys until it is
    // rebuilt here.
    sort();
}

// ---- All places

void ReaderIndex::add(const Range &range, Dependent *dep)
{
    const auto [col, row] = range.start;
    if (!range_is_singleton(&range)) {
        for (ReaderBand *band : bands_over[col])
            if (band->first_col == col && band->last_col == range.end.col)
                return band->add(row, range.end.row, dep);
        ReaderBand *band = bands.emplace_back(std::make_unique<ReaderBand>(col, range.end.col)).get();
        // Entered under every column it covers, so that a search in a single column finds it
        // without going through all bands.
        for (int covered = col; covered <= range.end.col; ++covered)
            bands_over[covered].push_back(band);
        return band->add(row, range.end.row, dep);
    }
    const size_t segment = colrow_segment(row);
    if (pages.size() <= segment)
        pages.resize(segment + 1);
    if (pages[segment].size() <= size_t(col))
        pages[segment].resize(col + 1);
    auto &page = pages[segment][col];
    if (!page)
        page = std::make_unique<CellPage<ReaderSet>>();
    ReaderSet &cell = page->cells[row % COLROW_SEGMENT_SIZE];
    // Counts cells that have readers, not the readers, so it must come before the add, while the
    // cell still shows whether it was empty.
    page->count += !cell;
    cell.add(dep);
}

void ReaderIndex::remove(const Range &range, Dependent *dep)
{
    const auto [col, row] = range.start;
    if (!range_is_singleton(&range)) {
        for (ReaderBand *band : bands_over[col])
            if (band->first_col == col && band->last_col == range.end.col)
                return band->remove(row, range.end.row, dep);
        return;
    }
    const size_t segment = colrow_segment(row);
    if (pages.size() <= segment || pages[segment].size() <= size_t(col) || !pages[segment][col])
        return;
    auto &page = pages[segment][col];
    ReaderSet &cell = page->cells[row % COLROW_SEGMENT_SIZE];
    // An empty cell isn't in the count; going on would lower it a second time and could drop a
    // page that others still use.
    if (!cell)
        return;
    cell.remove(dep);
    if (!cell && --page->count == 0)
        page.reset();
}

void ReaderIndex::shift(const ColRowShift &shift)
{
    shift.each_stretch(
        [&](int first, int last, int offset) { cell_pages_move(pages, shift.is_cols, first, last, offset); });
    if (!shift.is_cols) {
        for (const auto &band : bands)
            band->shift(shift);
        return;
    }
    // These are bare pointers to the bands, so they go before empty bands are deleted, and are
    // entered again under the new columns.
    bands_over = {};
    std::erase_if(bands, [](const auto &band) { return band->empty(); });
    for (const auto &band : bands) {
        shift_ends(band->first_col, band->last_col, shift);
        for (int covered = band->first_col; covered <= band->last_col; ++covered)
            bands_over[covered].push_back(band.get());
    }
}
