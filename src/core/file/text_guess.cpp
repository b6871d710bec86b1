#include "core/file/text_parse.h"
#include "core/format/recognise.h"

#include <algorithm>
#include <map>
#include <tuple>

// ---- Separators

static constexpr size_t ENOUGH = 1000; // records that are looked at

// Some programs name the separator in a first line, "sep=;", which is no part of the table.
size_t stf_separator_line(std::string_view text)
{
    constexpr std::string_view beginning = "sep=";
    const size_t end = text.find_first_of("\r\n");
    if (!text.starts_with(beginning) || end != beginning.size() + 1)
        return 0;
    return end + (text.substr(end).starts_with("\r\n") ? 2 : 1);
}

// A line by what matters here: which of its characters are spaces.
using Spaces = std::vector<bool>;

static Spaces spaces_of(std::string_view line)
{
    Spaces spaces;
    for (const char c : line)
        if ((guchar(c) & 0xc0) != 0x80) // a character begins
            spaces.push_back(c == ' ');
    return spaces;
}

static bool is_space(const Spaces &line, int position)
{
    return position >= 0 && position < int(line.size()) && line[size_t(position)];
}

// What stands above a table, in none of its columns: no word begins or ends where the last cell of the table's first full line does.
static bool is_title(const Spaces &line, const Spaces &of_table)
{
    int cell = int(of_table.size());
    while (cell > 0 && !(is_space(of_table, cell - 1) && is_space(of_table, cell - 2)))
        --cell;
    const bool begins_cell = cell > 0 && cell < int(line.size()) && !is_space(line, cell) && is_space(line, cell - 1);
    return line.size() != of_table.size() && !begins_cell;
}

// Whether wide blanks part columns. Those beside a comma only align them.
static bool is_lined_up(std::string_view record)
{
    const size_t wide = record.find("  ", record.find_first_not_of(' '));
    const size_t next = record.find_first_not_of(' ', wide);
    return next != record.npos && record[wide - 1] != ',' && record[next] != ',';
}

static OwnedValue read(std::string_view text)
{
    return OwnedValue(format_match_number(std::string(text).c_str(), nullptr, nullptr));
}

// "January 5, 2027", but not 8,200 visitors on the first: "Jan 1, 8200".
static bool is_day(std::string_view text)
{
    constexpr int YEAR_2100 = 73051;
    const OwnedValue value = read(text);
    return value && value->fmt && style_format_is_date(value->fmt) && value_get_as_int(value.get()) < YEAR_2100;
}

// From the word before this place to the one behind it, without the marks around them.
static std::string_view words_around(std::string_view record, size_t at, bool with_another_before)
{
    const auto is_mark = [](char c) { return c == ' ' || (g_ascii_ispunct(c) && c != '$' && c != '-'); };
    size_t begin = at == 0 ? 0 : record.find_last_of(' ', at - 1) + 1;
    if (with_another_before && begin > 1)
        begin = record.find_last_of(' ', begin - 2) + 1;
    size_t end =
        std::min(record.find(' ', std::min(record.find_first_not_of(' ', at + 1), record.size())), record.size());
    while (begin < at && is_mark(record[begin]))
        ++begin;
    while (end > at + 1 && is_mark(record[end - 1]))
        --end;
    return record.substr(begin, end - begin);
}

// "1:00 PM", "14. April" and "7 250", but neither "2027-01-05 8:00" nor "2,50 EUR".
static bool is_blank_in_value(std::string_view record, size_t at)
{
    const std::string_view both = words_around(record, at, false);
    const size_t blank = both.find(' ');
    const OwnedValue value = blank == both.npos ? nullptr : read(both);
    if (!value)
        return false;
    const bool are_two = read(both.substr(0, blank)) && read(both.substr(blank + 1));
    return (value->fmt && style_format_is_date_or_time(value->fmt)) != are_two;
}

// Where a separator stands in a text, a time or an address: "Hello!", "10:30", "http://", "C:\a", and beside others "Lee, Ann".
static bool is_punctuation(std::string_view record, size_t at, bool has_others)
{
    const char next = at + 1 < record.size() ? record[at + 1] : '\0';
    const bool is_behind_digit = at > 0 && g_ascii_isdigit(record[at - 1]);
    const bool is_price = is_behind_digit && next == '-' && (at + 2 == record.size() || record[at + 2] == ' '); // "2,-"
    switch (record[at]) {
    case '!':
        return next == ' ' || !next;
    case ':':
        return next == '\\' || record.substr(at).starts_with("://") || is_price ||
               (is_behind_digit && g_ascii_isdigit(next));
    case '\\':
        return record.find(":\\") != record.npos || record.find("\\\\") != record.npos;
    case ',':
        return is_price || (next == ' ' && (has_others || is_day(words_around(record, at, true))));
    default:
        return false;
    }
}

namespace
{
enum class Role { PARTS, MAY_GROUP_DIGITS, BELONGS_TO_NUMBER };

struct Word {
    size_t end = 0;
    Role separators = Role::PARTS; // those in it
};
} // namespace

// "1.234,50" or "1 234,50", as other countries write it that have a decimal comma, too.
static bool has_groups_before_comma(std::string_view number)
{
    const size_t comma = number.find(','), first = number.find_first_of(".' ");
    if (first < comma && first > 3) // "2025 123,5"
        return false;
    for (size_t at = first; at != number.npos; at = number.find_first_of(".' ", at + 1))
        if (at > comma || std::min(number.find_first_of(".' ,", at + 1), number.size()) != at + 4)
            return false;
    return comma != number.npos;
}

// In what no program has written, digits on both sides of a comma are one number wherever they stand, "Rent 1,250" and "3x1,5", but
// not beside a day or a time: "2027-01-05,13.5".
static bool is_comma_of_number(std::string_view record, size_t comma)
{
    static constexpr char parts[] = "0123456789.,'", bounds[] = " \t;|,";
    if (comma == 0 || !g_ascii_isdigit(record[comma - 1]))
        return false;
    const size_t begin = record.find_last_not_of(parts, comma) + 1;
    const size_t end = std::min(record.find_first_not_of(parts, comma), record.size());
    std::string_view number = record.substr(begin, end - begin);
    while (number.ends_with('.') || number.ends_with(','))
        number.remove_suffix(1);
    const auto is_moment = [](std::string_view text) {
        const OwnedValue value = read(text);
        return value && value->fmt && style_format_is_date_or_time(value->fmt);
    };
    const size_t word = record.find_last_of(bounds, comma - 1) + 1;
    const std::string_view before = record.substr(word, comma - word), behind = record.substr(comma + 1);
    return number.size() < record.size() && begin + number.size() > comma + 1 &&
           number.find(',') == number.rfind(',') && read(number) && !is_moment(before) &&
           !is_moment(behind.substr(0, behind.find_first_of(bounds)));
}

// No number is torn in two; beside a stronger separator none of another country either, "Tea;1,80". But "1,200" may be two, as
// they are saved. "$1,200" isn't, nor is "Rent 1,200.00" or "Rent   1,200".
static Word word_around(std::string_view record, size_t separator, bool has_stronger, bool is_named_table)
{
    const char c = record[separator];
    if (c != ',' && c != ' ')
        return {};
    if (c == ',' && !is_named_table && is_comma_of_number(record, separator))
        return {separator + 1, Role::BELONGS_TO_NUMBER};
    const char *bounds = c == ',' ? " \t;|" : ""; // "1 234,50 €" is all of a record
    const size_t begin = record.find_last_of(bounds, separator) + 1;
    const size_t end = std::min(record.find_first_of(bounds, separator), record.size());
    const std::string_view word = record.substr(begin, end - begin);
    const size_t first = word.find_first_of("0123456789"), last = word.find_last_of("0123456789");
    if (last == word.npos || (c == ',' && (first + begin > separator || last + begin < separator)))
        return {end};
    // Signs and any money may stand beside the digits.
    const std::string_view before = word.substr(0, first), behind = word.substr(last + 1);
    const auto is_text = [](char c) { return g_ascii_isalnum(c) || c == '"' || c == ','; };
    const std::string number(word.substr(first, last + 1 - first));
    const bool is_decimal = number.find(',') == number.rfind(',') &&
                            number.find_first_not_of("0123456789,.' ") == number.npos &&
                            (has_stronger || (format_get_arg_sep() != ',' && has_groups_before_comma(number)));
    const auto is_number = [](std::string_view text) { return read(text) != nullptr; };
    // A unit may touch its number: "$1,250/mo", and "1,5kg" where the comma is a decimal one.
    const bool has_unit = c == ',' && (format_get_arg_sep() != ',' || before.ends_with('$')) &&
                          behind.find_first_of("\",") == behind.npos;
    const bool has_text = std::ranges::any_of(before, is_text) || (std::ranges::any_of(behind, is_text) && !has_unit);
    if (!is_number(word) && (has_text || !(is_decimal || is_number(number)))) // "97,20 EUR" is one
        return {end};
    const bool is_amount =
        is_decimal || std::ranges::any_of(before, [](char c) { return c == '$' || guchar(c) >= 0x80; }) ||
        (word.size() < record.size() && number.find('.') != number.npos) || record.substr(0, begin).ends_with("  ");
    return {end,
            c == ',' && format_get_arg_sep() == ',' && !is_amount ? Role::MAY_GROUP_DIGITS : Role::BELONGS_TO_NUMBER};
}

// Which kinds of characters follow each other: "a 0" in "Jan 25".
static std::string shape_of(std::string_view record)
{
    std::string shape;
    for (const char c : record) {
        const bool is_letter = g_ascii_isalpha(c) || guchar(c) >= 0x80;
        const char kind = g_ascii_isdigit(c) ? '0' : is_letter ? 'a' : c;
        if (!shape.ends_with(kind))
            shape += kind;
    }
    return shape;
}

// "Jan 25" may be a day and "8 120" a number, but not where "Feb 70" or "9 95" stands below them: then blanks part all of them. A
// single one among hundreds is a slip, but one month of a year may well have 34 visitors.
static bool are_values_two(const StfParseOptions &po, std::string_view data)
{
    struct Kind {
        int values = 0, others = 0;
    };
    std::map<std::string, Kind> kinds; // by shape
    for (size_t count = 0; !data.empty() && count < ENOUGH; ++count) {
        const StfRecord record = stf_parse_take_record(&po, data);
        if (record.separators.empty())
            continue;
        if (word_around(record.text, record.separators[0], false, true).separators == Role::BELONGS_TO_NUMBER)
            ++kinds[shape_of(record.text)].values;
        else if (count > 0) // no heading
            ++kinds[shape_of(record.text)].others;
    }
    return std::ranges::any_of(kinds, [](const auto &kind) {
        const auto &[values, others] = kind.second;
        return values > 0 && others * 100 > values + others;
    });
}

// "Year,Visitors": then no comma below it is one of a number. But "Dear Ann," begins a letter.
static bool is_heading_with_commas(const StfRecord &record, bool is_named_table)
{
    return !record.separators.empty() && record.text[record.separators[0]] == ',' && !record.text.ends_with(',') &&
           record.text.find_first_of("\t;|") == record.text.npos && record.text.find(", ") == record.text.npos &&
           word_around(record.text, record.separators[0], false, is_named_table).separators == Role::PARTS &&
           !is_punctuation(record.text, record.separators[0], false);
}

// Of a file that is named a table any line tells: there may be others above its headings.
static bool has_heading_with_commas(const StfParseOptions &po, std::string_view data, bool is_named_table)
{
    const auto is_letter = [](char c) { return g_ascii_isalpha(c) || guchar(c) >= 0x80; };
    bool is_first = true;
    for (size_t count = 0; !data.empty() && count < ENOUGH; ++count) {
        const StfRecord record = stf_parse_take_record(&po, data);
        if (record.text.empty())
            continue;
        const bool is_between_words = std::ranges::any_of(record.separators, [&](size_t at) {
            return at > 0 && at + 1 < record.text.size() && is_letter(record.text[at - 1]) &&
                   is_letter(record.text[at + 1]);
        });
        if ((is_named_table && is_between_words) || (is_first && is_heading_with_commas(record, is_named_table)))
            return true;
        if (!is_named_table)
            return false;
        is_first = false;
    }
    return false;
}

namespace
{
// A text divided in one way, and how well that suits it.
struct Division {
    StfParseOptions options;
    size_t usual = 0;       // how many separators a record has
    ptrdiff_t agreeing = 0; // records that have as many
    ptrdiff_t records = 0;
    bool moves_cells = false;          // in a record whose texts stand apart, one is missing, or has a blank
    size_t separators = 0, spared = 0; // in all records, and of these such as stand within a number, a day or a time
    bool is_written = false;           // by a program: as many in most records, without a blank behind any
};
} // namespace

// The count that stands in the middle of all, and how many there are of it.
static std::pair<size_t, ptrdiff_t> usual_of(std::vector<size_t> counts)
{
    const auto middle = counts.begin() + ptrdiff_t(std::min((counts.size() + 1) / 2, counts.size() - 1));
    std::ranges::nth_element(counts, middle);
    const size_t usual = *middle;
    return {usual, usual > 0 ? std::ranges::count(counts, usual) : 0};
}

// `runs`: several in a row are one, where blanks line up the columns.
static Division divide(std::string_view data, const std::string &separator, bool is_named_table, bool runs = false)
{
    Division division;
    StfParseOptions &po = division.options;
    po.parsetype = PARSE_TYPE_CSV;
    (separator.size() > 1 ? po.separator_strings.emplace_back() : po.separator_chars) = separator;
    po.duplicates = runs;

    // A text between quotes is one whichever character parts it from those before it.
    StfParseOptions any;
    any.parsetype = PARSE_TYPE_CSV;
    any.separator_strings = po.separator_strings;
    any.separator_chars = po.separator_chars + (runs ? "" : "\t,;|:");
    any.duplicates = runs;

    std::vector<size_t> counts, all_counts; // the second one with those in numbers, days and times
    std::vector<Spaces> lines;
    bool has_blanks = false;
    const bool is_table = separator[0] == ' '
                              ? are_values_two(po, data)
                              : separator[0] == ',' && has_heading_with_commas(po, data, is_named_table);
    bool may_all_group = true, before_blanks = true, ends_lines = true;
    while (!data.empty() && counts.size() < ENOUGH) {
        StfRecord record = stf_parse_take_record(&any, data);
        if (record.text.empty())
            continue;
        std::erase_if(record.separators, [&](size_t at) { return !record.text.substr(at).starts_with(separator); });
        all_counts.push_back(record.separators.size());
        lines.push_back(spaces_of(record.text));
        has_blanks |= std::ranges::any_of(record.separators,
                                          [&](size_t at) { return record.text.substr(at + 1).starts_with(' '); });
        const bool has_stronger = record.text.find_first_of(";|") != record.text.npos;
        const bool stands_apart = is_lined_up(record.text);
        size_t count = 0;
        Word word;
        for (const size_t at : record.separators) {
            if (at >= word.end && !is_table)
                word = word_around(record.text, at, has_stronger, is_named_table);
            if (!is_table && (word.separators == Role::BELONGS_TO_NUMBER ||
                              (separator == " " && is_blank_in_value(record.text, at)) ||
                              is_punctuation(record.text, at, has_stronger || stands_apart)))
                continue;
            ++count;
            may_all_group &= word.separators == Role::MAY_GROUP_DIGITS;
            ends_lines &= at + 1 == record.text.size();
            before_blanks &= at + 1 == record.text.size() || record.text[at + 1] == ' ';
        }
        counts.push_back(count);
        division.separators += record.separators.size();
        division.spared += record.separators.size() - count;
    }
    // A list of amounts, of which only the large ones have commas.
    if (counts.empty() || (may_all_group && std::ranges::adjacent_find(counts, std::not_equal_to()) != counts.end()))
        return division;
    division.records = std::ssize(counts);
    division.is_written = !has_blanks && usual_of(all_counts).second * 2 > division.records;
    std::tie(division.usual, division.agreeing) = usual_of(counts);
    const bool has_gap = std::find(counts.begin(), counts.end() - 1, 0) != counts.end() - 1; // unlike "12," above "15"
    if (!is_named_table &&
        ((ends_lines && has_gap) || (before_blanks && division.agreeing * 2 <= division.records))) // "Dear Ann,"
        division.agreeing = 0;
    const auto table = std::ranges::find(counts, division.usual);
    const bool has_title = table != counts.end() && is_title(lines[0], lines[size_t(table - counts.begin())]);
    division.moves_cells = runs && std::any_of(has_title ? table : counts.begin(), counts.end(),
                                               [&](size_t count) { return count != division.usual; });
    return division;
}

// ---- Columns of fixed width

// Where the first column begins: all lines may be indented.
static size_t first_text(const std::vector<Spaces> &lines)
{
    ptrdiff_t first = PTRDIFF_MAX;
    for (const Spaces &line : lines)
        if (const auto text = std::ranges::find(line, false); text != line.end())
            first = std::min(first, text - line.begin());
    return first == PTRDIFF_MAX ? 0 : size_t(first);
}

// Where all lines begin or end a run of spaces.
static std::vector<int> common_edges(const std::vector<Spaces> &lines)
{
    size_t longest = 0;
    int filled = 0;
    for (const Spaces &line : lines) {
        longest = std::max(longest, line.size());
        filled += !line.empty();
    }
    std::vector<int> starts(longest + 1), ends(longest + 1), edges;
    for (const Spaces &line : lines)
        for (size_t i = 0, start = 0; i < line.size(); ++i) {
            if (!line[i])
                continue;
            if (i == 0 || !line[i - 1])
                start = i;
            if (i + 1 < line.size() && !line[i + 1]) { // a run at the line's end says nothing
                ++starts[start];
                ++ends[i + 1];
            }
        }
    for (size_t i = first_text(lines) + 1; filled > 0 && i <= longest; ++i) // before the first column there is none
        if (starts[i] == filled || ends[i] == filled)
            edges.push_back(int(i));
    return edges;
}

// Between two edges there may be a left and a right column, with more than one space between them in every line. Gives
// the middle of the last line's gap, or -1 where that would cut the text of another.
static int find_gap(const std::vector<Spaces> &lines, int begin, int end)
{
    int middle = -1;
    for (const Spaces &line : lines) {
        if (is_space(line, begin) || is_space(line, end - 1))
            return -1;
        int start = -1, length = 0;
        for (int i = begin; i < end; ++i)
            if (is_space(line, i)) {
                if (!is_space(line, i - 1)) {
                    start = i;
                    length = 0;
                }
                ++length;
            }
        if (length <= 1)
            return -1;
        middle = start + length / 2;
    }
    const bool cuts_text = std::ranges::any_of(lines, [&](const Spaces &line) { return !is_space(line, middle); });
    return cuts_text ? -1 : middle;
}

// Where two or more spaces lie below each other in all lines, of which some are shorter, there are two columns; none of
// their edges need be straight. A single one parts them, too, where the first line and most others have more around it:
// "m²     12,50" above "PAK 1.551,96". Gives what the edges don't part yet.
static std::vector<int> unparted_gutters(const std::vector<Spaces> &lines, const std::vector<int> &edges)
{
    size_t longest = 0, shared = 0; // what stands farther right is the end of a single line, mostly a title
    for (const Spaces &line : lines) {
        shared = std::max(shared, std::min(longest, line.size()));
        longest = std::max(longest, line.size());
    }
    Spaces blank(shared, true);
    for (const Spaces &line : lines)
        for (size_t i = 0; i < std::min(shared, line.size()); ++i)
            blank[i] = blank[i] && line[i];
    const auto begins_column = [&](int gap) {
        const auto next = std::ranges::upper_bound(edges, gap);
        const auto gutter =
            std::find(blank.begin() + gap + 1, blank.end(), true); // the column ends there at the latest
        const int end = std::min(next == edges.end() ? int(longest) : *next, int(gutter - blank.begin()));
        const auto is_wide = [&](const Spaces &line) { return is_space(line, gap - 1) || is_space(line, gap + 1); };
        const auto is_filled = [&](const Spaces &line) {
            for (int at = gap; at < std::min(end, int(line.size())); ++at)
                if (!line[size_t(at)])
                    return true;
            return false;
        };
        return is_wide(lines.front()) && std::ranges::count_if(lines, is_wide) * 2 > std::ssize(lines) &&
               std::ranges::count_if(lines, is_filled) * 2 > std::ssize(lines);
    };
    std::vector<int> middles;
    for (int at = 0, start = 0; at < int(shared); ++at) {
        if (blank[size_t(at)])
            continue;
        const bool is_parted = std::ranges::any_of(edges, [&](int edge) { return edge >= start && edge <= at; });
        if (start > 0 && !is_parted && (at - start > 1 || (at - start == 1 && begins_column(start))))
            middles.push_back((start + at) / 2);
        start = at + 1;
    }
    return middles;
}

void stf_parse_options_fixed_autodiscover(StfParseOptions *parseoptions, std::string_view data)
{
    g_return_if_fail(parseoptions != nullptr);
    std::vector<Spaces> lines;
    stf_parse_each_line(parseoptions, data, SHEET_MAX_ROWS,
                        [&](std::string_view line) { lines.push_back(spaces_of(line)); });
    std::vector<int> edges = common_edges(lines);

    for (size_t i = 0; i + 1 < edges.size(); ++i)
        if (const int gap = find_gap(lines, edges[i], edges[i + 1]); gap > edges[i])
            edges.insert(edges.begin() + ptrdiff_t(++i), gap);

    for (size_t i = 0; i + 1 < edges.size();) {
        const bool is_blank = std::ranges::all_of(lines, [&](const Spaces &line) {
            for (int at = edges[i]; at < edges[i + 1]; ++at)
                if (at < int(line.size()) && !line[size_t(at)])
                    return false;
            return true;
        });
        is_blank ? void(edges.erase(edges.begin() + ptrdiff_t(i))) : void(++i);
    }
    const std::vector<int> gutters = unparted_gutters(lines, edges);
    edges.insert(edges.end(), gutters.begin(), gutters.end());
    std::ranges::sort(edges);
    edges.push_back(-1);
    parseoptions->splitpositions = edges;
}

// Where a line lacks a cell, the others stand in the columns of the full lines, whose cells are `gap` spaces apart: each column begins
// where all of them leave room before it, and cuts no text of another line. Null where there is no such place. `room`: the longest text
// may leave fewer spaces behind it.
static OwnedParseOptions columns_of_full_lines(std::string_view data, size_t count, int gap, int room)
{
    struct Cells {
        int begin = INT_MAX, end = 0;
    };
    OwnedParseOptions fixed(stf_parse_options_new());
    fixed->parsetype = PARSE_TYPE_FIXED;
    std::vector<Spaces> lines;
    std::vector<Cells> columns(count);
    stf_parse_each_line(fixed.get(), data, SHEET_MAX_ROWS, [&](std::string_view text) {
        const Spaces &line = lines.emplace_back(spaces_of(text));
        std::vector<Cells> cells;
        for (int i = 0; i < int(line.size()); ++i)
            if (!is_space(line, i)) {
                if (cells.empty() || i - cells.back().end >= gap)
                    cells.push_back({i, i});
                cells.back().end = i + 1;
            }
        for (size_t i = 0; i < count && cells.size() == count; ++i)
            columns[i] = {std::min(columns[i].begin, cells[i].begin), std::max(columns[i].end, cells[i].end)};
    });
    for (size_t i = 1; i < count; ++i) {
        int place = columns[i].begin;
        const auto cuts_text = [&](const Spaces &line) {
            int left = place, right = place;
            while (is_space(line, left - 1))
                --left;
            while (is_space(line, right))
                ++right;
            return left > 0 && right < int(line.size()) && right - left < room;
        };
        while (place >= columns[i - 1].end && std::ranges::any_of(lines, cuts_text))
            --place;
        if (place == INT_MAX || place < columns[i - 1].end)
            return nullptr;
        stf_parse_options_fixed_splitpositions_add(fixed.get(), place);
    }
    return fixed;
}

static size_t count_straight_columns(std::string_view data)
{
    StfParseOptions fixed;
    stf_parse_options_fixed_autodiscover(&fixed, data);
    return fixed.splitpositions.size();
}

// ---- What suits a text

// "5 Jan 2027", "8:00 - 12:00" and "0171 1234567", but not 12 3.5. A heading doesn't tell.
static bool has_texts_with_blanks(std::string_view data)
{
    const auto is_plain_number = [](std::string_view word) {
        const bool is_code = word[0] == '0' && word.size() > 1 && g_ascii_isdigit(word[1]);
        return !is_code && word.find_first_of("0123456789") != word.npos &&
               word.find_first_not_of("0123456789.,-") == word.npos;
    };
    static constexpr char blanks[] = " \r\n";
    for (size_t at = data.find(' ', data.find('\n')); at < data.size(); at = data.find(' ', at + 1)) {
        const size_t next = std::min(data.find_first_not_of(' ', at), data.size());
        const size_t before = data.find_last_of(blanks, at - 1) + 1,
                     end = std::min(data.find_first_of(blanks, next), data.size());
        if (next == at + 1 && before < at && next < end &&
            !(is_plain_number(data.substr(before, at - before)) && is_plain_number(data.substr(next, end - next))))
            return true;
        at = next;
    }
    return false;
}

StfParseOptions *stf_parse_options_guess(std::string_view data, StfOrigin origin)
{
    g_return_val_if_fail(data.data() != nullptr, nullptr);
    OwnedParseOptions po(stf_parse_options_new());
    po->parsetype = PARSE_TYPE_CSV;
    if (const size_t line = stf_separator_line(data)) {
        po->separator_chars = data[data.find_first_of("\r\n") - 1];
        return po.release();
    }
    data = data.substr(0, data.find('\0'));

    const bool is_named_table = origin == STF_FROM_TABLE;
    // Lists of names and telephone numbers are pasted, often beside filled cells.
    const bool blanks_part = origin == STF_FROM_TEXT || data.find("  ") != data.npos;

    // The separator on which most records agree; of several, the first.
    Division best;
    for (const char letter : {'\t', format_get_arg_sep(), format_get_col_sep(), ',', ';', '|', ':'})
        if (Division division = divide(data, {letter}, is_named_table); division.agreeing > best.agreeing)
            best = std::move(division);
    // One that stands within numbers and times, too, parts cells where a blank is behind it, "Ann, $1,250.50", "Tea: 8:30", or where
    // a program has written them. Else they are left whole: "Dear Ann," and "Rent $1,250".
    if (best.spared > 0 && !best.is_written)
        best = divide(data, best.options.separator_chars + ' ', is_named_table);
    if (best.spared * (best.is_written ? 2 : 10) >= best.separators)
        best = {};
    // Texts are full of the others: hardly two records have equally many where words are listed.
    if (best.agreeing == 0)
        for (const auto &[separator, runs] : {std::pair{"!", false}, {" ", true}, {"  ", true}, {" ", false}})
            if (Division division = divide(data, separator, is_named_table, runs);
                (blanks_part || separator[0] != ' ') && division.agreeing > best.agreeing &&
                division.agreeing * 10 >= division.records * 9 && division.spared * 7 <= division.separators)
                best = std::move(division);
    // Single ones stand within texts where wide ones line up the columns: "5 Jan 2027   Rent".
    if (best.options.separator_chars == " " && has_texts_with_blanks(data))
        if (Division wide = divide(data, "  ", is_named_table, true);
            wide.agreeing == wide.records && count_straight_columns(data) == wide.usual + 1)
            best = std::move(wide);
    const int gap = best.options.separator_chars == " " ? 1 : 2;
    for (int room = gap; best.moves_cells && room > 0; --room)
        if (OwnedParseOptions fixed = columns_of_full_lines(data, best.usual + 1, gap, room))
            return fixed.release();
    if (best.agreeing > 0)
        *po = std::move(best.options);
    return po.release();
}
