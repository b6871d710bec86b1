// What people know about quantities: a price times a count is a price, a day less a day is a number of days, and times add up
// beyond midnight. Whoever shows a result that nobody has formatted asks here: formulas, charts, the status bar, pasted sums.

#pragma once

#include "core/format/format.h"

#include <climits>

enum class QuantityKind : uint8_t {
    NUMBER, // also whatever nothing is known about
    PERCENTAGE,
    AMOUNT, // of money
    DAY,
    MOMENT, // a day with its time
    TIME,   // of day, or how long something takes
    CLOCK,  // "2:30 PM", certainly a time of day
    DURATION,
    FRACTION, // "5 1/2"
    OTHER     // a format that says more than these, such as "0 kg"
};

struct Quantity {
    QuantityKind kind = QuantityKind::NUMBER;
    StyleFormat *format = nullptr; // in which it was seen, borrowed; null: in none
    StyleFormat *time = nullptr;   // likewise, of a moment that was made from a day and a time
    StyleFormat *bare = nullptr;   // of a format with a unit, what others may take over: "0.00 €" of "0.00 € net"
    const char *unit = "";         // likewise, "kWh"
    bool speaks_of_tax = false;    // likewise, "£ plus VAT"
    StyleFormat *code = nullptr;   // of a plain number whose digits are looked at one by one, such as "01067"
    // Decimals that every operand shows, and that one of them shows, -1 where there is no number; of times, those of their seconds,
    // and -1 without seconds. Of fractions, `most` is the largest denominator.
    int least = INT_MAX, most = -1;
    double written = 0;          // a number that stands in the formula itself; 0: none does
    bool may_count_days = false; // a whole number that stands in a cell, or one day less another
    bool may_have_days = false;  // of a time: one was added, or it is made of a list, in which there may be longer ones
    bool takes_day = false;      // one is subtracted in it: with another one it gives a time between both
    // How often a day's 24 hours, 1440 minutes or 86400 seconds are among the factors of a result: once in "A1*24", and -1 times in
    // "1/24", which is an hour.
    int parts_of_day = 0;
    bool has_count = false;     // a plain number above one is in it, which can't be a share
    bool are_days = false;      // several, whose sum is none
    bool is_result = false;     // of an operation
    bool is_other_size = false; // than what it was made of, unlike the best and the mean of alikes
    bool has_no_unit = false;   // since those of its parts differ: $5 and € 6 are neither 11 dollars nor euros
};

enum class QuantityOperation : uint8_t {
    ALIKE, // the largest, the average: what all of them are
    TOTAL, // the sum of many, the mean distance between them
    ADD,
    SUBTRACT,
    MULTIPLY,
    DIVIDE
};

bool value_is_above_one(const Value *value); // or below minus one: it may be a count, and is hardly a share
// The format of a number that looks like one, whatever it was made of: a test over prices gives no price, nor do dollars and euros
// together. Borrowed.
StyleFormat *style_format_plain();
// What a cell with this format and value holds. The value may be null.
Quantity quantity_of(StyleFormat *format, const Value *value);
// For ALIKE and TOTAL, `left` is what came out so far.
Quantity quantity_result(QuantityOperation operation, Quantity left, Quantity right);
// A new reference, or null for the general format.
StyleFormat *quantity_format(const Quantity &quantity);

// "0.00%" for "0.##%", which shows only the decimals that there are. A new reference, also where nothing changes.
StyleFormat *format_with_all_decimals(const StyleFormat *format);

// Whether numbers in both formats are the same thing: euros and euros, but neither euros and francs nor prices and days.
bool quantity_is_same(StyleFormat *one, StyleFormat *other);
// What becomes of a cell's own format where that of its neighbour, which is another thing, gets other decimals or thousands
// separators. A new reference.
StyleFormat *format_follow_neighbour(StyleFormat *own, StyleFormat *before, StyleFormat *after);

// What the look of a typed number is for others: "$18" and "10%" have no decimals, but other prices and shares have some. A new
// reference.
StyleFormat *format_of_typed_look(StyleFormat *typed);
// A number that somebody has worked out for the place of another one, or null, looks like that: half of $17 is $8.50.
void value_take_place(Value *number, const Value *before);

// "13" typed over "$12.50" is $13.00, and "1300" over "1,250" is 1,300. `before`, what was there, may be null.
void value_look_alike(Value *typed, const Value *before);

void quantity_shutdown();
