#include "core/file/text_parse.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstring>

// ---- Separators

namespace
{
struct Separator {
    char letter;
    bool parts_numbers;  // it stands in none, so that a comma between two of them may be a decimal one
    bool is_last_resort; // texts are full of it
};
} // namespace

static constexpr Separator separators[] = {{'\t', true, false}, {',', false, false}, {':', false, false},
                                           {';', true, false},  {'|', true, false},  {'!', false, true},
                                           {' ', false, true}};

static const Separator *separator_of(char letter) // or null
{
    const auto found = std::ranges::find(separators, letter, &Separator::letter);
    return found == std::end(separators) ? nullptr : found;
}

static bool parts_numbers(char letter)
{
    const Separator *separator = separator_of(letter);
    return separator && separator->parts_numbers;
}

// Some programs name the separator in a first line, "sep=;", which is no part of the table.
size_t stf_separator_line(std::string_view text)
{
    constexpr std::string_view beginning = "sep=";
    const size_t end = text.find_first_of("\r\n");
    if (!text.starts_with(beginning) || end != beginning.size() + 1)
        return 0;
    return end + (text.substr(end).starts_with("\r\n") ? 2 : 1);
}

// A number with a decimal comma, such as "-1.234,50 €": groups of three digits before it, digits alone behind it.
static bool is_decimal(std::string_view field)
{
    constexpr size_t LONGEST_UNIT = 5; // on either side
    const size_t first = field.find_first_of("0123456789"), last = field.find_last_of("0123456789");
    const size_t comma = field.find(',');
    if (comma == std::string_view::npos || last == std::string_view::npos || first > comma || last < comma ||
        first > LONGEST_UNIT || field.size() - last - 1 > LONGEST_UNIT || field.find(',', comma + 1) != field.npos ||
        field.find("  ") != field.npos || field.find('"') != field.npos)
        return false;
    // "Tea 1,80" is two things, and so is "B2,7".
    if (std::ranges::any_of(field.substr(0, first), [](char c) { return g_ascii_islower(c); }))
        return false;
    if ((first > 0 && g_ascii_isalpha(field[first - 1])) ||
        (last + 1 < field.size() && g_ascii_isalpha(field[last + 1])))
        return false;
    const auto are_digits = [](std::string_view text) {
        return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
    };
    std::string_view whole = field.substr(first, comma - first);
    while (whole.size() > 4 && strchr(". '", whole[whole.size() - 4]) && are_digits(whole.substr(whole.size() - 3)))
        whole.remove_suffix(4);
    return are_digits(whole) && are_digits(field.substr(comma + 1, last - comma));
}

// How many commas group the digits of a number such as "-$1,234,567.80"; 0 when it is none, or where numbers have decimal commas.
static int grouping_commas(std::string_view word)
{
    constexpr size_t GROUP = 3;
    if (format_get_arg_sep() != ',')
        return 0;
    const size_t first = std::min(word.find_first_of("0123456789"), word.size());
    if (std::ranges::any_of(word.substr(0, first), [](char c) { return g_ascii_isalpha(c); }))
        return 0;
    word.remove_prefix(first);
    if (word.starts_with('0'))
        return 0;
    const auto count_digits = [&] { return std::min(word.find_first_not_of("0123456789"), word.size()); };
    if (count_digits() > GROUP)
        return 0;
    int commas = 0;
    for (word.remove_prefix(count_digits()); word.starts_with(','); ++commas) {
        word.remove_prefix(1);
        if (count_digits() != GROUP)
            return 0;
        word.remove_prefix(GROUP);
    }
    if (word.starts_with('.')) {
        word.remove_prefix(1);
        word.remove_prefix(count_digits());
    }
    return word.find_first_of(",.0123456789") == word.npos ? commas : 0;
}

static bool begins_with_currency(std::string_view word)
{
    return word.starts_with('$') || (!word.empty() && guchar(word[0]) >= 0x80); // "£1,200"
}

namespace
{
// Within numbers, where they separate nothing.
struct NumberCounts {
    int commas = 0;
    int groups = 0;            // of these, what groups digits
    int groups_in_amounts = 0; // of these, in "Rent 1,200.00" or "Rent   1,200"; but "Room 101,250" may be two columns
    int blanks = 0;            // "1 234,50 €"
};
} // namespace

// In a field, where blanks may part them from others and from words: "Tea  0,45  5,40", "Birne 2,50".
static NumberCounts count_in_numbers(std::string_view field)
{
    if (is_decimal(field)) {
        const int groups = grouping_commas(field);
        return {1, groups, begins_with_currency(field) ? groups : 0, int(std::ranges::count(field, ' '))};
    }
    NumberCounts found;
    const bool has_words = field.find(' ') != field.npos;
    bool is_lined_up = false;
    while (!field.empty()) {
        const std::string_view word = field.substr(0, field.find(' '));
        const int groups = grouping_commas(word);
        found.commas += is_decimal(word) ? 1 : groups;
        found.groups += groups;
        if (is_lined_up || begins_with_currency(word) || (has_words && word.find('.') != word.npos))
            found.groups_in_amounts += groups;
        is_lined_up = word.empty();
        field.remove_prefix(std::min(word.size() + 1, field.size()));
    }
    return found;
}

namespace
{
// How often each character separates in a record. Where columns are lined up by blanks, a run of them is one separator; where
// their texts have blanks, too, only a wider one is.
struct SeparatorCounts {
    std::array<int, 256> letters = {};
    int blank_runs = 0, wide_blanks = 0;
    bool has_groups_alone = true; // as commas
};
} // namespace

// Where a quoted text ends that begins here, at its last quote; or npos.
static size_t quoted_end(std::string_view text, size_t start)
{
    size_t end = text.find('"', start + 1);
    while (end != std::string_view::npos && text.substr(end + 1).starts_with('"')) // two stand for one
        end = text.find('"', end + 2);
    return end;
}

// Of one record, which is taken from the text. It ends at the end of a line, but not within quotes; nothing separates there.
static SeparatorCounts count_separators(std::string_view &text, bool has_commas_in_numbers)
{
    SeparatorCounts found;
    std::array<int, 256> &counts = found.letters;
    int commas_in_numbers = 0, groups = 0, groups_in_amounts = 0, spaced_commas = 0;
    std::string field; // between separators that part numbers; a quoted text is a letter of it
    const auto end_field = [&] {
        field.erase(field.find_last_not_of(' ') + 1);
        const NumberCounts numbers = count_in_numbers(field);
        commas_in_numbers += numbers.commas;
        groups += numbers.groups;
        groups_in_amounts += numbers.groups_in_amounts;
        counts[' '] -= numbers.blanks;
        found.blank_runs -= numbers.blanks;
        field.clear();
    };
    const auto is_digit_at = [&](size_t at) { return at < text.size() && g_ascii_isdigit(text[at]); };
    const auto ends_at = [&](size_t at) {
        return at >= text.size() || strchr("\r\n", text[at]) || separator_of(text[at]);
    };
    bool begins = true; // a field, where a quote opens a text
    size_t i = 0;
    for (; i < text.size() && text[i] != '\n' && text[i] != '\r'; ++i) {
        const char c = text[i];
        // Behind a blank it may also be said of a word.
        const bool may_open = c == '"' && (begins || text[i - 1] == ' ');
        if (const size_t end = may_open ? quoted_end(text, i) : text.npos;
            end != text.npos && (begins || ends_at(end + 1))) {
            field += '"';
            i = end;
            begins = false;
            continue;
        }
        const bool is_in_time = c == ':' && is_digit_at(i - 1) && is_digit_at(i + 1);
        const bool ends_sentence = c == '!' && (i + 1 == text.size() || strchr(" \r\n", text[i + 1])); // or "#REF!"
        if (!is_in_time && !ends_sentence)
            ++counts[guchar(c)];
        if (c == ' ' && !field.empty() && !ends_at(i + 1)) { // the last one of a run between two columns
            ++found.blank_runs;
            found.wide_blanks += text[i - 1] == ' ';
        }
        spaced_commas += text.substr(i).starts_with(", ");
        begins = separator_of(c) && (begins || c != ' ');
        if (parts_numbers(c))
            end_field();
        else if (c != ' ' || !field.empty())
            field += c;
    }
    end_field();
    found.has_groups_alone = counts[','] == groups;
    const bool has_other_separator = counts[';'] || counts['|'];
    if (has_other_separator || (has_commas_in_numbers && format_get_arg_sep() != ','))
        counts[','] -= commas_in_numbers;
    else if (has_commas_in_numbers)
        counts[','] -= groups_in_amounts;
    if (has_other_separator) // "Lee, Ann;1980"
        counts[','] -= spaced_commas;
    text.remove_prefix(std::min(i + (text.substr(i).starts_with("\r\n") ? 2 : 1), text.size()));
    return found;
}

// Whether the first record names several columns, as in "Year,Visitors": then no comma below it is one of a number.
static bool has_heading_with_commas(std::string_view text)
{
    const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
    return std::ranges::none_of(line, parts_numbers) && line.find(", ") == line.npos &&
           count_separators(text, true).letters[','] > 0;
}

StfParseOptions *stf_parse_options_guess(std::string_view data)
{
    g_return_val_if_fail(data.data() != nullptr, nullptr);
    OwnedParseOptions po(stf_parse_options_new());
    po->parsetype = PARSE_TYPE_CSV;
    if (const size_t line = stf_separator_line(data)) {
        po->separator_chars = data[data.find_first_of("\r\n") - 1];
        return po.release();
    }

    struct Candidate {
        std::string separator; // of several blanks: a text, not characters
        bool is_run, is_last_resort;
        std::vector<int> counts = {};  // in each record
        int fewest_lined_up = INT_MAX; // in a record whose texts stand apart
    };
    std::vector<Candidate> candidates;
    for (const char letter : {'\t', format_get_arg_sep(), format_get_col_sep()})
        candidates.push_back({{letter}, false, false});
    for (const Separator &separator : separators) {
        if (separator.letter == ' ') {
            candidates.push_back({" ", true, true});
            candidates.push_back({"  ", true, true});
        }
        candidates.push_back({{separator.letter}, false, separator.is_last_resort});
    }
    data = data.substr(0, data.find('\0'));
    const auto skip_empty_lines = [&] { data.remove_prefix(std::min(data.find_first_not_of("\r\n"), data.size())); };
    skip_empty_lines();
    const std::string_view all = data;
    const bool has_commas_in_numbers = !has_heading_with_commas(data);
    bool has_groups_alone = true;
    for (int record = 1; !data.empty() && record < SHEET_MAX_ROWS; ++record) {
        const bool is_indented = data.starts_with(' ');
        const SeparatorCounts found = count_separators(data, has_commas_in_numbers);
        has_groups_alone &= found.has_groups_alone;
        for (Candidate &candidate : candidates) {
            const int count = !candidate.is_run                ? found.letters[guchar(candidate.separator[0])]
                              : candidate.separator.size() > 1 ? found.wide_blanks
                                                               : found.blank_runs;
            candidate.counts.push_back(count);
            if (found.wide_blanks > 0 || (is_indented && found.blank_runs == 0)) // a title has single blanks
                candidate.fewest_lined_up = std::min(candidate.fewest_lined_up, count);
        }
        skip_empty_lines();
    }

    // The separator on which most records agree; of several, the first. Where words are listed, hardly two records have equally
    // many of the last resorts.
    ptrdiff_t most = 0;
    const Candidate *best = nullptr;
    int best_count = 0;
    for (Candidate &candidate : candidates) {
        std::vector<int> &list = candidate.counts;
        // A list of amounts, of which only the large ones have commas.
        if (candidate.separator == "," && has_groups_alone &&
            std::ranges::adjacent_find(list, std::not_equal_to()) != list.end())
            continue;
        if (list.empty() || (candidate.is_last_resort && best && !best->is_last_resort))
            break;
        const auto middle = list.begin() + ptrdiff_t(std::min((list.size() + 1) / 2, list.size() - 1));
        std::ranges::nth_element(list, middle);
        const int usual = *middle;
        const ptrdiff_t agreeing = usual > 0 ? std::ranges::count(list, usual) : 0;
        const bool suffices = !candidate.is_last_resort || agreeing * 10 >= std::ssize(list) * 9;
        if (agreeing > most && suffices) {
            most = agreeing;
            best = &candidate;
            best_count = usual;
        }
    }
    if (!best)
        return po.release();
    if (best->is_run && best->fewest_lined_up < best_count) {
        // The figures behind an empty cell would move into the columns of others: only where a text stands tells its column.
        OwnedParseOptions fixed(stf_parse_options_new());
        fixed->parsetype = PARSE_TYPE_FIXED;
        stf_parse_options_fixed_autodiscover(fixed.get(), all);
        const std::vector<StfRow> rows = stf_parse_general(fixed.get(), all, SHEET_MAX_ROWS);
        const bool is_divided = std::ranges::none_of(rows, [](const StfRow &row) {
            return std::ranges::any_of(row, [](const std::string &text) { return text.find("  ") != text.npos; });
        });
        if (is_divided && std::ssize(fixed->splitpositions) == best_count + 1)
            return fixed.release();
    }
    (best->separator.size() > 1 ? po->separator_strings.emplace_back() : po->separator_chars) = best->separator;
    po->duplicates = best->is_run;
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
    for (size_t i = 0; filled > 0 && i <= longest; ++i)
        if (starts[i] == filled || ends[i] == filled)
            edges.push_back(int(i));
    return edges;
}

// Between two edges there may be a left and a right column, with more than one space between them in every line. Gives
// the middle of the last line's gap, or -1.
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
    return middle;
}

// Where two or more spaces lie below each other in all lines, of which some are shorter, there are two columns; none of
// their edges need be straight. Gives what the edges don't part yet.
static std::vector<int> unparted_gutters(const std::vector<Spaces> &lines, const std::vector<int> &edges)
{
    constexpr int NARROWEST = 2;
    size_t longest = 0, shared = 0; // what stands farther right is the end of a single line, mostly a title
    for (const Spaces &line : lines) {
        shared = std::max(shared, std::min(longest, line.size()));
        longest = std::max(longest, line.size());
    }
    Spaces blank(shared, true);
    for (const Spaces &line : lines)
        for (size_t i = 0; i < std::min(shared, line.size()); ++i)
            blank[i] = blank[i] && line[i];
    std::vector<int> middles;
    for (int at = 0, start = 0; at < int(shared); ++at) {
        if (blank[size_t(at)])
            continue;
        const bool is_parted = std::ranges::any_of(edges, [&](int edge) { return edge >= start && edge <= at; });
        if (start > 0 && at - start >= NARROWEST && !is_parted)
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
