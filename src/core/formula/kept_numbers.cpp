/*
 * Keeps the numbers read from ranges of columns between kept_numbers_begin and kept_numbers_end,
 * so that formulas with overlapping ranges don't read the same cells again. A request evaluates
 * the cells that are new to it, lets the matching numbers grow downwards, and gets back a pair of
 * positions in them. Sums and sorted sets are then made from such positions, and finished answers
 * are remembered beside them. Nothing here notices that a cell has changed: kept_numbers_forget
 * has to be called for that.
 */
#include "core/formula/kept_numbers.h"

#include "core/formula/expr.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"

#include <algorithm>
#include <unordered_map>

// ---- The numbers of some columns

static unsigned last_number;

KeptNumbers::KeptNumbers(const EvalPos *ep, CollectFlags flags, int first_row)
    : number(++last_number), first_row(first_row), next_row(first_row), collector(ep, flags)
{
    // The collector notes the row of each number in this object's own list, so the object must
    // stay at its address.
    collector.rows = &rows;
}

bool KeptNumbers::sum(int from, int to, Wide *total, double *magnitudes)
{
    // Entry i covers the numbers 0 to i, and entries are added only as far as they are asked for.
    // For 3, -4, 5 the sums are 3, -1, 4 and the magnitudes 3, 7, 12, so positions 1 to 3 give 4 -
    // 3 = 1 and 12 - 3 = 9.
    for (size_t i = sums.size(); i < size_t(to); ++i) {
        const Sum before = i ? sums.back() : Sum{};
        const double x = collector.numbers[i], next = before.sum + x;
        sums.push_back({next, before.errors + wide_sum_error(before.sum, x, next), before.magnitudes + std::fabs(x)});
    }
    const auto up_to = [&](int count) { return count ? Wide(sums[count - 1].sum, sums[count - 1].errors) : Wide(); };
    *total = up_to(to);
    *magnitudes = (to ? sums[to - 1].magnitudes : 0) - (from ? sums[from - 1].magnitudes : 0);
    if (from == 0)
        return true;
    const Wide before = up_to(from);
    *total -= before;
    // False when the difference is too small beside what was subtracted, as too few digits are
    // left, or when it isn't finite. With 65536 before the range, the total has to be at least 1
    // in size.
    return std::isfinite(total->high) && std::fabs(total->high) >= std::fabs(before.high) * 0x1p-16;
}

// Formulas in a column ask about ranges that differ little from one to the next, or that are all the same.
const OrderedNumbers &KeptNumbers::ordered(int from, int to)
{
    constexpr size_t MOST = 4;
    const auto distance = [&](const Ordered &known) { return std::abs(known.from - from) + std::abs(known.to - to); };
    const auto nearest = std::ranges::min_element(in_order, {}, distance);
    // The distance is how many numbers would have to be added or removed. Going from 0-100 to
    // 1-101 takes 2, within the limit of 25, so the known set is changed; otherwise a new one is
    // built and may push out the oldest.
    if (nearest == in_order.end() || distance(*nearest) > (to - from) / 4) {
        if (in_order.size() == MOST)
            in_order.erase(in_order.begin());
        return in_order.emplace_back(from, to, OrderedNumbers({data() + from, data() + to})).numbers;
    }
    // These are references, so the loops below also move the recorded bounds along with the set.
    auto &[first, last, numbers] = *nearest;
    while (first > from)
        numbers.add(data()[--first]);
    while (last < to)
        numbers.add(data()[last++]);
    while (first < from)
        numbers.remove(data()[first++]);
    while (last > to)
        numbers.remove(data()[--last]);
    return numbers;
}

size_t KeptNumbers::size() const
{
    size_t bytes =
        collector.numbers.capacity() * sizeof(double) + rows.capacity() * sizeof(int) + sums.capacity() * sizeof(Sum);
    for (const Ordered &known : in_order)
        bytes += 2 * sizeof(double) * size_t(known.to - known.from);
    return bytes;
}

// ---- All that is kept

namespace
{
struct Columns {
    const Sheet *sheet;
    int first, last;
    CollectFlags flags;

    bool operator==(const Columns &) const = default;
};
struct ColumnsHash {
    size_t operator()(const Columns &columns) const
    {
        return (std::hash<const Sheet *>()(columns.sheet) + size_t(columns.first << 8 | columns.last)) * 0x9E3779B1u +
               size_t(columns.flags);
    }
};
} // namespace

class KeptRanges {
public:
    KeptRange range(const EvalPos *ep, Sheet *sheet, const Range &range, CollectFlags flags);
    void forget();

    bool is_active = false;

private:
    std::shared_ptr<KeptNumbers> find(const Columns &columns, int row) const;
    int first_row_for(const Columns &columns, const Range &range) const;
    void limit(const Columns &but, KeptNumbers &grown);

    // One key can have several, with different first rows. They are shared, so numbers in use
    // survive being dropped here.
    std::unordered_map<Columns, std::vector<std::shared_ptr<KeptNumbers>>, ColumnsHash> kept;
    size_t bytes = 0;
};
// Inside the class the same name means the map, outside it this object.
static KeptRanges kept;

namespace
{
struct QuestionHash {
    size_t operator()(const KeptQuestion &question) const
    {
        uint64_t hash = 0;
        for (const uint64_t word : question)
            hash = (hash ^ word) * 0x9E3779B97F4A7C15u + (hash >> 29);
        return size_t(hash ^ hash >> 32);
    }
};
} // namespace
static std::unordered_map<KeptQuestion, KeptAnswer, QuestionHash> answers;

const KeptAnswer *kept_answer(const KeptQuestion &question)
{
    const auto known = answers.find(question);
    // The pointer is good until the answers are cleared, by forgetting or by an addition that
    // finds them full.
    return known == answers.end() ? nullptr : &known->second;
}

void kept_answer_add(KeptQuestion question, const KeptAnswer &answer)
{
    constexpr size_t MOST = 1 << 14;
    if (answers.size() == MOST)
        answers.clear();
    // An answer that is already known stays as it is.
    answers.emplace(std::move(question), answer);
}

void KeptRanges::forget()
{
    if (kept.empty()) // no answer without numbers
        return;
    answers = {};
    kept = {};
    bytes = 0;
}

std::shared_ptr<KeptNumbers> KeptRanges::find(const Columns &columns, int row) const
{
    const auto found = kept.find(columns);
    if (found != kept.end())
        for (auto numbers = found->second.rbegin(); numbers != found->second.rend(); ++numbers)
            if ((*numbers)->can_go_on_from(row))
                return *numbers;
    return nullptr;
}

// Beyond that, some of it goes. Which, is left to chance: formulas that go round more ranges than there is room for would
// otherwise find each of them gone when its turn comes.
void KeptRanges::limit(const Columns &but, KeptNumbers &grown)
{
    constexpr size_t MOST_BYTES = 64 << 20;
    static size_t chance;
    const size_t size = grown.size();
    bytes += size - std::exchange(grown.counted_size, size);
    // The numbers just served are never dropped, so there has to be a second entry; that also lets
    // the search for a bucket below come to an end.
    while (bytes > MOST_BYTES && kept.size() > 1) {
        size_t bucket = ++chance * 7919 % kept.bucket_count();
        const auto another = [&] {
            return std::find_if(kept.begin(bucket), kept.end(bucket),
                                [&](const auto &entry) { return !(entry.first == but); });
        };
        while (another() == kept.end(bucket))
            bucket = (bucket + 1) % kept.bucket_count();
        const auto gone = kept.find(another()->first);
        for (const auto &numbers : gone->second)
            bytes -= numbers->counted_size;
        kept.erase(gone);
    }
}

// Evaluates what is marked in a range, as whoever reads it would: up to the first error, whose row is then the last one.
// False when a value is still to come.
static bool bring_up_to_date(Sheet *sheet, Range &range, CollectFlags flags)
{
    // Also those that are empty as yet: a formula of a circle may get its first value later.
    const CellWalkFlags walk =
        (collect_walk_flags(flags) & ~CELL_WALK_SKIP_EMPTY) | CELL_WALK_EXISTING | CELL_WALK_LOOK;
    bool is_open = false;
    sheet_foreach_cell_in_range(
        sheet, walk, range.start.col, range.start.row, range.end.col, range.end.row,
        [&](Sheet *, int, int row, Cell *cell) -> Value * {
            if (flags & COLLECT_IGNORE_SUBTOTALS && cell_has_expr(cell) &&
                qdl_expr_containts_subtotal(cell->base.expression))
                return nullptr;
            // A cell that is being calculated belongs to a circle and must not be started again;
            // it counts as open below.
            if (!(cell->base.flags & DEPENDENT_BEING_CALCULATED))
                cell_bring_up_to_date(cell);
            is_open = cell->base.flags & (DEPENDENT_BEING_CALCULATED | DEPENDENT_NEEDS_RECALC);
            if (!is_open && (!cell->value || cell->value->type != VALUE_ERROR || flags & COLLECT_PASS_ERRORS))
                return nullptr;
            // Tells the caller where to stop reading. The walk ends for an open cell as well, and
            // the return value tells the two apart.
            range.end.row = row;
            return value_terminate_err;
        });
    return !is_open;
}

// Where formulas are worked out from the bottom up, each asks about a range that begins a row higher. So what is ready above
// the first row is taken along, as many rows as there are from there on.
int KeptRanges::first_row_for(const Columns &columns, const Range &range) const
{
    const auto found = kept.find(columns);
    if (found == kept.end() || std::ranges::none_of(found->second, [&](const auto &numbers) {
            return range.start.row < numbers->first_row && numbers->first_row <= range.end.row;
        }))
        return range.start.row;
    // With numbers kept from row 100 and rows 99 to 120 asked for, the height is 22 and rows 77 to
    // 98 are looked at. If the cell in row 90 isn't ready or holds a text, the numbers begin at
    // row 91.
    Range above = {{range.start.col, std::max(range.start.row - range_height(&range), 0)},
                   {range.end.col, range.start.row - 1}};
    int first = above.start.row;
    sheet_each_record(columns.sheet, above, [&](const Cell *cell) {
        if (cell->base.flags & (DEPENDENT_BEING_CALCULATED | DEPENDENT_NEEDS_RECALC) ||
            (cell->value && cell->value->type != VALUE_INTEGER && cell->value->type != VALUE_FLOAT))
            first = cell->pos.row + 1;
    });
    return first;
}

KeptRange KeptRanges::range(const EvalPos *ep, Sheet *sheet, const Range &range, CollectFlags flags)
{
    if (!is_active || flags & COLLECT_STRINGS_AS_DATES) // which depend on the reader's workbook
        return {};
    const Columns columns = {sheet, range.start.col, range.end.col, flags};
    std::shared_ptr<KeptNumbers> numbers = find(columns, range.start.row);
    Range added = range;
    if (numbers)
        added.start.row = numbers->next_row;
    if (added.start.row <= range.end.row && !(numbers && numbers->error)) {
        // All that is new must be up to date first: evaluating it may ask for these very numbers.
        if (!bring_up_to_date(sheet, added, flags) || !is_active)
            return {};
        // Looked up again, because evaluating the cells may have made, extended or dropped numbers
        // for these columns.
        numbers = find(columns, range.start.row);
        if (!numbers)
            numbers =
                kept[columns].emplace_back(std::make_shared<KeptNumbers>(ep, flags, first_row_for(columns, range)));
        added.start.row = numbers->next_row;
        if (added.start.row <= added.end.row && !numbers->error) {
            const OwnedValue area(value_new_cellrange_r(sheet, &added));
            numbers->error.reset(numbers->collector.read(ep, area.get()));
            // Behind an error nothing more is read, and the error's row is then the one before
            // next_row.
            numbers->next_row = numbers->error ? numbers->collector.row + 1 : added.end.row + 1;
        }
    }
    limit(columns, *numbers);
    // With an error in row 7 next_row is 8: a range down to row 7 gives the error, one that ends
    // in row 6 still gets its numbers.
    if (numbers->error && range.end.row >= numbers->next_row - 1)
        return {numbers, 0, 0, numbers->error.get()};
    const auto &rows = numbers->rows;
    // Gives the position of the first number in this row or below it. With numbers in rows 2, 5,
    // 5, 9, the range of rows 3 to 5 gets the positions 1 and 3, the second being the one behind
    // its last number.
    const auto place = [&](int row) {
        return row == numbers->first_row  ? 0
               : row >= numbers->next_row ? int(rows.size())
                                          : int(std::ranges::lower_bound(rows, row) - rows.begin());
    };
    return {numbers, place(range.start.row), place(range.end.row + 1)};
}

KeptRange kept_range(const EvalPos *ep, Sheet *sheet, const Range &range, CollectFlags flags)
{
    return kept.range(ep, sheet, range, flags);
}

void kept_numbers_begin()
{
    kept.forget();
    kept.is_active = true;
}

void kept_numbers_end()
{
    kept.forget();
    kept.is_active = false;
}

void kept_numbers_forget()
{
    // Keeping stays switched on, so later requests start collecting afresh.
    kept.forget();
}
