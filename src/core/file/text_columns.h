// What the fields of a delimited text say about each other.
//
// - The format that a person chose for a column is its look. It says in which order its days are where both are possible, unless
//   its year comes first or a country was chosen, too.
// - Its days are read in one order: in that of the country, unless only the other one has all of a column. Where either has, it
//   follows the columns beside it: who writes 23/12/2026 there means the 5th of December by 05/12/2026.
// - Two numbers are a day only where nearly all of their column are, and one of them, such as 24/12 or 01/10, is nothing else, or days
//   were chosen: "5/6" may be a class.
// - Days without their year are in the nearest one, as if they were typed, but all in the present one where they follow one another
//   only there.
// - "Dec 14" is a month of 2014 where days stand before their month, but the 14th of December where its column has "Dec 2".
// - "1.2.10" is no day where more than a few of its column are such as 1.2.9: positions of an offer, or versions. Nor is "15-5-11"
//   beside 15-45-6, a shelf mark. But where all others are of these years, "16.12.6" is a slip.
// - "1.250" is no thousand where its column has "0.525" or "21.5", which were written with another country's point, nor has "1,250"
//   decimals where it has "1,892,122".
// - Who writes "100,00-", or "300-" and "1.200-", writes "34-" as well. In other files that may be a mark, and in no column of codes,
//   such as "0711-" or "62704-", is anything below 0.
// - "12:02" is minutes and seconds where most of its column have tenths, as "11:45.3", and "3/4" no day where it has "1 1/4".
// - "EUR 2026" heads a column that has no amounts of money.
// - "(250)" is below 0 in a column that has other numbers. Elsewhere it may count paragraphs.

#pragma once

#include "core/format/format.h"
#include "core/value/date.h"

#include <map>
#include <string>
#include <vector>

struct Cell;
class TextForms;

using TextFields = std::vector<std::pair<Cell *, std::string>>;

class TextColumns {
public:
    explicit TextColumns(bool has_country) : has_country(has_country) {}
    // The cell has the field's value, as it is read alone. `chosen`: the column's format, or null.
    void add(int col, Cell *cell, const std::string &text, const StyleFormat *chosen);
    // When all are there. `forms` may be null.
    void settle(const QdlDateConventions *date_conv, TextForms *forms);

private:
    struct Column {
        bool is_exchanged = false; // as the chosen format has it
        TextFields exchanged;      // its whole dates in the other order
        TextFields pairs;
        size_t no_days = 0; // of the pairs
        bool has_day = false;
        bool are_days = false;                      // as it was chosen
        TextFields yearless;                        // other days that lack their year
        TextFields months;                          // "Dec 14"
        std::map<std::string, TextFields> numbered; // by their shape: days in figures, and what looks like them
        TextFields thousands;
        size_t no_thousands = 0;
        bool has_fraction = false;     // such as "0.525" or "1,250.500", which is never a slip
        TextFields thousandths;        // "1,250" where a comma is the decimal one
        bool has_millions = false;     // "1,892,122" there
        OwnedFormat minutes, fraction; // of "11:45.3" and of "1 1/4", if there are any
        size_t with_tenths = 0;
        TextFields times; // of hours and minutes, or of minutes and seconds
        TextFields in_brackets;
        bool has_number = false; // of any other kind but a day
        TextFields signs_behind; // that may be marks
        size_t large_behind = 0; // numbers with their sign behind that are no marks
        uint32_t lengths = 0;    // of whole numbers: a bit for each count of digits; the first one: they have marks
        bool is_code = false;    // one of them, or a range
        bool has_nought = false; // at the front
        bool is_begun = false;   // its heading, perhaps "0-30", has gone by
        TextFields heading;      // "EUR 2026"
        bool has_money = false;
    };
    void add_number(Column &column, Cell *cell, const std::string &text);
    void settle_signs(const QdlDateConventions *date_conv) const;
    void settle_order(const QdlDateConventions *date_conv, TextForms *forms) const;

    bool has_country; // that was chosen
    std::vector<Column> columns;
    bool has_sign_behind = false;
};
