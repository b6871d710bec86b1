/*
 * Gathers doubles for a worksheet function by walking its argument and letting the flags decide
 * about each value. `read` starts the walk, which calls `collect_number`; this appends to the
 * collector, passes over the value, or returns an error that ends the walk. Further calls of
 * `read` add to the same list, so several arguments can share one collector.
 */
#include "core/formula/number_collector.h"

#include "base/memory.h"
#include "core/formula/call.h"
#include "core/value/date.h"
#include "core/workbook/workbook.h"

#include <climits>
#include <cmath>

NumberCollector::NumberCollector(const EvalPos *ep, CollectFlags flags)
    : flags(flags), date_conv(ep->sheet ? workbook_date_conv(ep->sheet->workbook) : nullptr)
{
}

// False when the machine lacks the memory for more. What is made of the numbers takes some, too.
static bool has_room(const std::vector<double> &numbers)
{
    // Memory is looked at only when the next number must enlarge a full vector of at least
    // 1,048,576. For exactly that many it asks for 6 * 8 * 1,048,576 bytes, 48 MiB. A full vector
    // of INT_MAX / 2 or more is refused whatever the memory.
    constexpr size_t FEW = 1 << 20;
    const size_t count = numbers.size();
    return count < numbers.capacity() || count < FEW ||
           (count < INT_MAX / 2 && memory_suffices(6 * sizeof(double) * count));
}

static Value *collect_number(const EvalPos *ep, const Value *value, void *closure)
{
    auto *all = static_cast<NumberCollector *>(closure);
    const CollectFlags flags = all->flags;
    all->row = ep->eval.row;
    Treatment what = Treatment::COUNTED;
    double number = 0;
    switch (value ? value->type : VALUE_EMPTY) {
    // A null value comes here too. Unless blanks are ignored, it adds a 0.
    case VALUE_EMPTY:
        what = flags & COLLECT_IGNORE_BLANKS ? Treatment::SKIPPED : Treatment::COUNTED;
        break;
    case VALUE_BOOLEAN:
        what = treatment(flags, COLLECT_IGNORE_BOOLS, COLLECT_BOOLS_AS_NUMBERS);
        number = value_get_as_float(value);
        break;
    case VALUE_INTEGER:
    case VALUE_FLOAT:
        number = value_get_as_float(value);
        break;
    case VALUE_STRING:
        if (flags & COLLECT_STRINGS_AS_DATES) {
            // A serial of 0 is taken as failure and ends in #VALUE!. The flags that ignore strings
            // or count them as zero have no say here.
            number = datetime_value_to_serial(value, all->date_conv);
            what = number == 0 ? Treatment::REFUSED : Treatment::COUNTED;
        } else {
            what = treatment(flags, COLLECT_IGNORE_STRINGS, COLLECT_ZERO_STRINGS);
        }
        break;
    case VALUE_ERROR:
        if (!(flags & COLLECT_PASS_ERRORS))
            return value_new_error_str(ep, value->v_err.mesg);
        [[fallthrough]];
    case VALUE_CELLRANGE:
    case VALUE_ARRAY:
        what = treatment(flags, COLLECT_IGNORE_ERRORS, COLLECT_ZERO_ERRORS);
        break;
    default:
        g_warning("Trouble in callback_function_collect. (%d)", value->type);
        what = Treatment::SKIPPED;
    }
    if (what == Treatment::REFUSED)
        return value_new_error_VALUE(ep);
    if (what == Treatment::SKIPPED) {
        if (!(flags & COLLECT_KEEP_PLACES))
            return nullptr;
        // NaN holds the place, so that numbers of two ranges still pair up by index: 4, TRUE, 6
        // with booleans ignored gives 4, NaN, 6.
        number = NAN;
    }
    if (!has_room(all->numbers))
        return value_new_error_NUM(ep);
    all->numbers.push_back(number);
    if (all->rows)
        all->rows->push_back(all->row);
    return nullptr;
}

CellWalkFlags collect_walk_flags(CollectFlags flags)
{
    CellWalkFlags walk = CELL_WALK_ALL;
    if (flags & COLLECT_IGNORE_BLANKS && !(flags & COLLECT_KEEP_PLACES)) // a blank that isn't visited has no place
        walk |= CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY;
    if (flags & COLLECT_IGNORE_SUBTOTALS)
        walk |= CELL_WALK_SKIP_FILTERED;
    return walk;
}

Value *NumberCollector::read(const EvalPos *ep, const Value *value)
{
    if (numbers.empty())
        numbers.reserve(20);
    return function_iterate_do_value(ep, collect_number, this, value, false, collect_walk_flags(flags));
}
