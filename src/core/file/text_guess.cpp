#include "core/file/text_parse.h"
#include "core/format/recognise.h"

#include <algorithm>
#include <map>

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

// Where a separator stands in a text, a time or an address: "Hello!", "10:30", "http://", "C:\a", and beside others "Lee, Ann".
static bool is_punctuation(std::string_view record, size_t at, bool has_others)
{
    const char next = at + 1 < record.size() ? record[at + 1] : '\0';
    switch (record[at]) {
    case '!':
        return next == ' ' || !next;
    case ':':
        return next == '\\' || record.substr(at).starts_with("://") ||
               (at > 0 && g_ascii_isdigit(record[at - 1]) && g_ascii_isdigit(next));
    case '\\':
        return record.find(":\\") != record.npos || record.find("\\\\") != record.npos;
    case ',':
        return next == ' ' &&
               (has_others || (record.find(',') == at &&
                               OwnedValue(format_match_number(std::string(record).c_str(), nullptr, nullptr))));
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

// No number is torn in two; beside a stronger separator none of another country either, "Tea;1,80". But "1,200" may be two, as
// they are saved. "$1,200" isn't, nor is "Rent 1,200.00" or "Rent   1,200".
static Word word_around(std::string_view record, size_t separator, bool has_stronger)
{
    const char c = record[separator];
    if (c != ',' && c != ' ')
        return {};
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
    const auto is_number = [](std::string_view text) {
        return OwnedValue(format_match_number(std::string(text).c_str(), nullptr, nullptr)) != nullptr;
    };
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
        if (word_around(record.text, record.separators[0], false).separators == Role::BELONGS_TO_NUMBER)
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
static bool is_heading_with_commas(const StfRecord &record)
{
    return !record.separators.empty() && record.text[record.separators[0]] == ',' && !record.text.ends_with(',') &&
           record.text.find_first_of("\t;|") == record.text.npos && record.text.find(", ") == record.text.npos &&
           word_around(record.text, record.separators[0], false).separators == Role::PARTS;
}

namespace
{
// A text divided in one way, and how well that suits it.
struct Division {
    StfParseOptions options;
    size_t usual = 0;       // how many separators a record has
    ptrdiff_t agreeing = 0; // records that have as many
    ptrdiff_t records = 0;
    bool moves_cells = false; // in a record whose texts stand apart, one is missing
    bool tears = false;       // it stands in numbers or times, too
};
} // namespace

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

    std::vector<size_t> counts;
    bool is_table = separator[0] == ' ' && are_values_two(po, data);
    bool may_all_group = true, before_blanks = true;
    while (!data.empty() && counts.size() < ENOUGH) {
        StfRecord record = stf_parse_take_record(&any, data);
        if (record.text.empty())
            continue;
        std::erase_if(record.separators, [&](size_t at) { return !record.text.substr(at).starts_with(separator); });
        is_table |= counts.empty() && is_heading_with_commas(record);
        const bool has_stronger = record.text.find_first_of(";|") != record.text.npos;
        const bool stands_apart = is_lined_up(record.text);
        size_t count = 0;
        Word word;
        for (const size_t at : record.separators) {
            if (at >= word.end && !is_table)
                word = word_around(record.text, at, has_stronger);
            if (word.separators == Role::BELONGS_TO_NUMBER ||
                is_punctuation(record.text, at, has_stronger || stands_apart)) {
                division.tears = true;
                continue;
            }
            ++count;
            may_all_group &= word.separators == Role::MAY_GROUP_DIGITS;
            before_blanks &= at + 1 == record.text.size() || record.text[at + 1] == ' ';
        }
        counts.push_back(count);
    }
    // A list of amounts, of which only the large ones have commas.
    if (counts.empty() || (may_all_group && std::ranges::adjacent_find(counts, std::not_equal_to()) != counts.end()))
        return division;
    const auto middle = counts.begin() + ptrdiff_t(std::min((counts.size() + 1) / 2, counts.size() - 1));
    std::ranges::nth_element(counts, middle);
    division.usual = *middle;
    division.records = std::ssize(counts);
    division.agreeing = division.usual > 0 ? std::ranges::count(counts, division.usual) : 0;
    if (before_blanks && !is_named_table && division.agreeing * 2 <= division.records) // "Dear Ann," begins a letter
        division.agreeing = 0;
    division.moves_cells = runs && std::ranges::any_of(counts, [&](size_t count) { return count < division.usual; });
    return division;
}

// The figures behind an empty cell would move into the columns of others: only where a text stands tells its column. Null where
// that doesn't divide all lines.
static OwnedParseOptions fixed_columns(std::string_view data, size_t count)
{
    OwnedParseOptions fixed(stf_parse_options_new());
    fixed->parsetype = PARSE_TYPE_FIXED;
    stf_parse_options_fixed_autodiscover(fixed.get(), data);
    const std::vector<StfRow> rows = stf_parse_general(fixed.get(), data, SHEET_MAX_ROWS);
    const bool is_divided = std::ranges::none_of(rows, [](const StfRow &row) {
        return std::ranges::any_of(row, [](const std::string &text) { return text.find("  ") != text.npos; });
    });
    return is_divided && fixed->splitpositions.size() == count ? std::move(fixed) : nullptr;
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
    // With the blanks behind all others, it leaves numbers and times whole: "Ann, $1,250.50", "Tea: 8:30".
    if (best.tears)
        if (Division division = divide(data, best.options.separator_chars + ' ', is_named_table);
            division.usual == best.usual && division.agreeing >= best.agreeing)
            best = std::move(division);
    // Texts are full of the others: hardly two records have equally many where words are listed.
    if (best.agreeing == 0)
        for (const auto &[separator, runs] : {std::pair{"!", false}, {" ", true}, {"  ", true}, {" ", false}})
            if (Division division = divide(data, separator, is_named_table, runs);
                (blanks_part || separator[0] != ' ') && division.agreeing > best.agreeing &&
                division.agreeing * 10 >= division.records * 9)
                best = std::move(division);
    // Single ones stand within texts where wide ones line up the columns: "5 Jan 2027   Rent".
    if (best.options.separator_chars == " ")
        if (Division wide = divide(data, "  ", is_named_table, true);
            wide.agreeing == wide.records && fixed_columns(data, wide.usual + 1))
            best = std::move(wide);
    if (best.moves_cells)
        if (OwnedParseOptions fixed = fixed_columns(data, best.usual + 1))
            return fixed.release();
    if (best.agreeing > 0)
        *po = std::move(best.options);
    return po.release();
}

// ---- Columns of fixed width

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
    return position < int(line.size()) && line[size_t(position)];
}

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
