// How a sheet that was read from a text file is written into one again.
//
// What nobody has changed goes back as it stood: "3 May" may be a street, "9/12/2026" an invoice, and a program wrote "19%" that
// reads it again. What is new in a column with such fields is written as it is shown, days and times like the others there, where that
// reads as the same number. A column of results has the form that every program reads, and so has one whose days or amounts are
// written as in another country: nobody could read them again here.

#pragma once

#include "core/format/format.h"
#include "core/value/value.h"

#include <map>
#include <set>
#include <string>
#include <vector>

struct Cell;

// The fields of the file that have a look of their own.
class TextForms {
public:
    void add(const Value *value, const std::string &text);
    const std::string *find(const Value *value) const; // null when the file hasn't it
    bool has_moments_like(const Value *value) const;
    void add_of_other_country(const Value *value); // a day with its month first there, or the other way round
    bool is_of_other_country(const Value *value) const;

private:
    std::set<std::pair<double, std::string>> of_other_country;   // by number and format
    std::set<std::string> moments;                               // their formats
    std::map<std::pair<double, std::string>, std::string> texts; // by number and format
};

enum class DateKind { NONE, DAY, MOMENT, TIME };

class SheetAsText {
public:
    explicit SheetAsText(Sheet *sheet);
    // Empty for what the file doesn't tell: that has the form that every program reads.
    std::string text(const Cell *number) const;

private:
    const std::string *field(const Cell *number) const; // of the file, where the cell still has its look; or null

    const TextForms *file;                                 // or null
    std::set<int> columns;                                 // that have fields of the file with a look of their own
    std::set<int> with_numbers;                            // that have others than "(250)"
    std::map<std::pair<int, char>, OwnedFormat> pairs;     // of "5/6" and "5-6", by their columns and marks
    std::map<std::pair<int, DateKind>, OwnedFormat> dates; // of other days, of moments and of times
};
