#include "core/file/text_lined_up.h"

#include "core/file/text_words.h"
#include "core/format/recognise.h"
#include "core/format/typed_digits.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <ranges>
#include <set>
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
// not beside a day or a time: "2027-01-05,13.5". Among texts that wide blanks part, "2.08,23" is one, too, a time in Sweden.
static bool is_comma_of_number(std::string_view record, size_t comma)
{
    static constexpr char parts[] = "0123456789.,'", bounds[] = " \t;|,";
    if (comma == 0 || !g_ascii_isdigit(record[comma - 1]))
        return false;
    const size_t begin = record.find_last_not_of(parts, comma) + 1;
    const size_t end = std::min(record.find_first_not_of(parts, comma), record.size());
    std::string_view number = record.substr(begin, end - begin);
    while (!number.empty() && strchr(".,'", number.back())) // "38°31,9'N"
        number.remove_suffix(1);
    const auto is_moment = [](std::string_view text) {
        const OwnedValue value = read(text);
        return value && value->fmt && style_format_is_date_or_time(value->fmt);
    };
    const size_t word = record.find_last_of(bounds, comma - 1) + 1;
    const std::string_view before = record.substr(word, comma - word), behind = record.substr(comma + 1);
    return number.size() < record.size() && begin + number.size() > comma + 1 &&
           (read(number) || (number.find(',') == number.rfind(',') && is_lined_up(record))) && !is_moment(before) &&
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

// The first line with commas tells, if most below it have as many. Of a file that is named a table any line does, also alone.
static bool has_heading_with_commas(const StfParseOptions &po, std::string_view data, bool is_named_table)
{
    const auto is_letter = [](char c) { return g_ascii_isalpha(c) || guchar(c) >= 0x80; };
    size_t commas = 0;
    bool has_title = false;
    ptrdiff_t records = 0, alike = 0;
    for (size_t count = 0; !data.empty() && count < ENOUGH; ++count) {
        const StfRecord record = stf_parse_take_record(&po, data);
        const bool is_between_words = std::ranges::any_of(record.separators, [&](size_t at) {
            return at > 0 && at + 1 < record.text.size() && is_letter(record.text[at - 1]) &&
                   is_letter(record.text[at + 1]);
        });
        if (is_named_table && is_between_words)
            return true;
        if (commas > 0) {
            ++records;
            alike += record.separators.size() == commas;
        } else if (is_heading_with_commas(record, is_named_table) &&
                   (!has_title || record.text.find_first_of("0123456789") == record.text.npos)) {
            commas = record.separators.size();
        } else {
            has_title |= !record.separators.empty(); // it may have commas, too
        }
    }
    return commas > 0 && alike * 2 >= records;
}

namespace
{
// A text divided in one way, and how well that suits it.
struct Division {
    std::string separator;
    StfParseOptions options;
    size_t usual = 0;       // how many separators a record has
    ptrdiff_t agreeing = 0; // records that have as many
    ptrdiff_t records = 0;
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

// Tabs, semicolons or bars in most lines. In others they stand in a text.
static bool has_stronger_separators(std::string_view data)
{
    const StfParseOptions plain;
    ptrdiff_t records = 0, with_some = 0;
    for (size_t count = 0; !data.empty() && count < ENOUGH; ++count) {
        const std::string_view text = stf_parse_take_record(&plain, data).text;
        records += !text.empty();
        with_some += text.find_first_of("\t;|") != text.npos;
    }
    return with_some * 2 > records;
}

// `runs`: several in a row are one, where blanks line up the columns.
static Division divide(std::string_view data, const std::string &separator, bool is_named_table, bool runs = false)
{
    Division division;
    division.separator = separator;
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
    bool has_blanks = false;
    const bool is_table = separator[0] == ' '
                              ? are_values_two(po, data)
                              : separator[0] == ',' && has_heading_with_commas(po, data, is_named_table);
    const bool has_stronger = has_stronger_separators(data);
    bool may_all_group = true, before_blanks = true, ends_lines = true;
    while (!data.empty() && counts.size() < ENOUGH) {
        StfRecord record = stf_parse_take_record(&any, data);
        if (record.text.empty())
            continue;
        std::erase_if(record.separators, [&](size_t at) { return !record.text.substr(at).starts_with(separator); });
        all_counts.push_back(record.separators.size());
        has_blanks |= std::ranges::any_of(record.separators,
                                          [&](size_t at) { return record.text.substr(at + 1).starts_with(' '); });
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
    return division;
}

// ---- What suits a text

static bool has_numbers_below_first(std::string_view data)
{
    const StfParseOptions plain;
    bool has_numbers = true;
    for (stf_parse_take_record(&plain, data); !data.empty() && has_numbers;) {
        const std::string_view text = stf_parse_take_record(&plain, data).text;
        has_numbers = text.empty() || text.find_first_of("0123456789") != text.npos;
    }
    return has_numbers;
}

// "Olive oil 3.20" is a row whose name has a blank, "Sales in May 2026" a title.
static bool ends_in_amount(std::string_view text)
{
    const std::string_view last = text.substr(text.rfind(' ') + 1);
    const bool is_year = last.size() == 4 && (last.starts_with("19") || last.starts_with("20")) && are_digits(last);
    return !is_year && read(last);
}

// `a "b c"`, as a program writes it that parts cells by blanks.
static bool has_quoted_texts(std::string_view data)
{
    for (size_t at = data.find('"'); at != data.npos; at = data.find('"', at + 1))
        if (at == 0 || strchr(" \r\n", data[at - 1]))
            return true;
    return false;
}

// Whether each line is one text between quotes, as a program writes a column of texts.
static bool are_quoted_whole(std::string_view data)
{
    const StfParseOptions plain;
    while (!data.empty()) {
        StfTokenKind kind;
        const std::string_view text = stf_parse_take_record(&plain, data).text;
        if (!text.empty() && (stf_parse_next_token(text, &plain, &kind) < text.size() || kind != TOKEN_KIND_QUOTED))
            return false;
    }
    return true;
}

// Where no two blanks stand side by side, nothing is lined up, and each of them may part two cells. Titles may stand above a table with
// numbers.
static Division divide_at_single_blanks(std::string_view data, bool is_named_table)
{
    constexpr int MOST_TITLES = 3, FEWEST_ROWS = 3;
    if (data.find("  ") != data.npos)
        return {};
    const StfParseOptions plain;
    std::set<ptrdiff_t> blanks; // in the titles: a row has others
    for (int above = 0, titles = 0; above <= MOST_TITLES && !data.empty(); ++above) {
        const bool is_table = above == 0 || has_numbers_below_first(data);
        Division division = divide(data, " ", is_named_table, true);
        std::string_view below = data;
        const std::string_view first = stf_parse_take_record(&plain, below).text;
        int lines = 1;
        for (; below.starts_with('\n') || below.starts_with('\r'); ++lines)
            stf_parse_take_record(&plain, below);
        const bool is_title = lines > 1 && division.records > FEWEST_ROWS && has_numbers_below_first(below);
        if (is_table && !is_title && division.agreeing == division.records && division.spared == 0 &&
            (above == 0 || division.records >= FEWEST_ROWS) && !blanks.contains(ptrdiff_t(division.usual))) {
            division.options.titles = titles;
            return division;
        }
        if (ends_in_amount(first))
            return {};
        if (!is_title)
            blanks.insert(std::ranges::count(first, ' '));
        titles += lines;
        data = below;
    }
    return {};
}

static constexpr double SOME_ROWS = 0.25, MOST_ROWS = 0.75;

// Of the rows that these options part, or of all where they part none, those in which wide blanks stand between two texts of a cell.
static double part_with_gaps(StfParseOptions *po, std::string_view data)
{
    constexpr int SOME = 1000;
    const auto has_gap = [](const std::string &cell) {
        const size_t gap = cell.find("  ", cell.find_first_not_of(' '));
        return gap != cell.npos && !strchr(".!?:", cell[gap - 1]) && cell.find_first_not_of(' ', gap) != cell.npos;
    };
    std::vector<StfRow> rows = stf_parse_general(po, data, SOME);
    const size_t least = po->separator_chars.empty() ? 1 : 2; // cells: titles have one
    std::erase_if(rows, [&](const StfRow &row) { return row.size() < least; });
    if (least > 1 && !rows.empty() && std::ranges::none_of(rows.front(), has_gap)) // "Name,Town,Paid"
        return 0;
    const auto with_gaps =
        std::ranges::count_if(rows, [&](const StfRow &row) { return std::ranges::any_of(row, has_gap); });
    return with_gaps > 1 ? double(with_gaps) / double(rows.size()) : 0;
}

// Whether texts behind wide blanks begin or end below each other, unlike the names in "7;John  Smith;Leeds".
static bool are_below_each_other(std::string_view data)
{
    const StfParseOptions plain;
    std::map<int, ptrdiff_t> begins, ends;
    ptrdiff_t lines = 0;
    stf_parse_each_line(&plain, data, int(ENOUGH), [&](std::string_view line) {
        const std::vector<StfWord> words = stf_words(line, {});
        bool is_behind_gap = false;
        for (size_t i = 1; i < words.size(); ++i) {
            const bool has_gap = words[i].begin - words[i - 1].end > 1;
            is_behind_gap |= has_gap;
            begins[words[i].begin] += has_gap;
            ends[words[i].end] += is_behind_gap && (i + 1 == words.size() || words[i + 1].begin - words[i].end > 1);
        }
        lines += is_behind_gap;
    });
    const auto are_most = [&](const std::map<int, ptrdiff_t> &places) {
        return !places.empty() && std::ranges::max(places | std::views::values) * 2 > lines;
    };
    return are_most(begins) || are_most(ends);
}

bool stf_is_lined_up(StfParseOptions *po, std::string_view data, StfOrigin origin)
{
    const std::string &separators = po->separator_chars;
    if (po->parsetype == PARSE_TYPE_FIXED || separators.find(' ') != separators.npos ||
        std::ranges::count(po->separator_strings, "  "))
        return true;
    const bool is_surely_separated =
        separators == "\t" || (origin == STF_FROM_TABLE && !separators.empty()) || are_quoted_whole(data);
    return !is_surely_separated && part_with_gaps(po, data) >= (separators.empty() ? SOME_ROWS : MOST_ROWS) &&
           (separators.empty() || are_below_each_other(data));
}

// "VISA  TESCO" between semicolons or bars isn't lined up, unless blanks make more columns than they. But with a blank behind them they
// may stand in a text, "Soup; bread     4.50", where no whole piece between them is a value.
static bool parts_more_than_blanks(const Division &division, std::string_view data)
{
    if (division.separator != ";" && division.separator != "|")
        return division.separator == "\t";
    const StfParseOptions plain;
    std::vector<size_t> counts;
    ptrdiff_t marks = 0, with_blanks = 0, with_values = 0;
    stf_parse_each_line(&plain, data, int(ENOUGH), [&](std::string_view line) {
        counts.push_back(stf_texts(stf_words(line, {})).size());
        bool has_value = false;
        for (size_t begin = 0, end; begin <= line.size(); begin = end + 1) {
            end = std::min(line.find(division.separator, begin), line.size());
            has_value |= read(line.substr(begin, end - begin)) != nullptr;
            marks += end < line.size();
            with_blanks += line.substr(std::min(end + 1, line.size())).starts_with(' ');
        }
        with_values += has_value;
    });
    const bool may_be_texts = with_blanks * 2 > marks && with_values * 2 < std::ssize(counts);
    return !may_be_texts && !counts.empty() && division.usual + 1 >= usual_of(std::move(counts)).first;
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
    if (are_quoted_whole(data))
        return po.release();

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
        best = divide(data, best.separator + ' ', is_named_table);
    if (best.spared * (best.is_written ? 2 : 10) >= best.separators)
        best = {};
    // "Huber,Karl      168,50" has its comma in all lines, but wide blanks part the columns.
    Division torn;
    if (best.agreeing > 0 && blanks_part && !is_named_table && !parts_more_than_blanks(best, data) &&
        part_with_gaps(&best.options, data) >= MOST_ROWS && are_below_each_other(data))
        std::swap(best, torn);
    if (best.agreeing == 0 && blanks_part)
        best = divide_at_single_blanks(data, is_named_table);
    if (best.agreeing == 0 && blanks_part && (!has_quoted_texts(data) || part_with_gaps(po.get(), data) > 0) &&
        stf_parse_options_line_up(po.get(), data))
        return po.release();
    if (best.agreeing == 0 && !torn.separator.starts_with(':')) // "Mon:  Soup     Chicken"
        std::swap(best, torn);
    // Texts are full of the others: hardly two records have equally many where words are listed.
    if (best.agreeing == 0)
        for (const auto &[separator, runs] : {std::pair{"!", false}, {"  ", true}, {" ", true}, {" ", false}})
            if (Division division = divide(data, separator, is_named_table, runs);
                (blanks_part || separator[0] != ' ') && division.agreeing > best.agreeing &&
                division.agreeing * 10 >= division.records * 9 && division.spared * 7 <= division.separators)
                best = std::move(division);
    if (best.agreeing == 0)
        std::swap(best, torn);
    if (best.agreeing > 0)
        *po = std::move(best.options);
    return po.release();
}
