#include "core/file/text_parse.h"

#include <algorithm>
#include <array>
#include <cmath>

// ---- Separators

// The commas that are neither quoted nor a decimal separator: those of "1,5" are, those of "1,2,3" aren't.
static int separating_commas(std::string_view line)
{
    const auto after_digits = [&](size_t i, int step) { // what follows at least one digit
        const size_t start = i;
        while (i < line.size() && g_ascii_isdigit(line[i]))
            i += size_t(step);
        return i == start ? ',' : i < line.size() ? line[i] : ' ';
    };
    int count = 0;
    bool is_quoted = false;
    for (size_t i = 0; i < line.size(); ++i)
        if (line[i] == '"')
            is_quoted = !is_quoted;
        else if (line[i] == ',' && !is_quoted)
            count += after_digits(i + 1, 1) == ',' || after_digits(i - 1, -1) == ',';
    return count;
}

StfParseOptions *stf_parse_options_guess(std::string_view data)
{
    g_return_val_if_fail(data.data() != nullptr, nullptr);
    OwnedParseOptions po(stf_parse_options_new());
    po->parsetype = PARSE_TYPE_CSV;

    // How often each candidate stands in each line.
    const char candidates[] = {'\t', format_get_arg_sep(), format_get_col_sep(), ',', ':', ';', '|', '!', ' '};
    constexpr size_t semicolon = 5;
    const bool has_decimal_comma = format_get_arg_sep() != ',';
    std::array<std::vector<int>, std::size(candidates)> counts;
    stf_parse_each_line(po.get(), data, SHEET_MAX_ROWS, [&](std::string_view line) {
        std::array<int, 256> found = {};
        for (const char c : line)
            ++found[guchar(c)];
        if (found[','] && (has_decimal_comma || found[';']))
            found[','] = separating_commas(line);
        for (size_t i = 0; i < counts.size(); ++i)
            counts[i].push_back(found[guchar(candidates[i])]);
    });
    if (counts.front().empty())
        return po.release();
    // The count in the line that comes after such a part of all lines, sorted by that count.
    const auto count_at = [](std::vector<int> &list, double quantile) {
        const size_t index = std::min(size_t(std::ceil(quantile * double(list.size()))), list.size() - 1);
        std::ranges::nth_element(list, list.begin() + ptrdiff_t(index));
        return list[index];
    };

    if (const int tabs = count_at(counts[0], 0.2); tabs >= 1 && tabs >= count_at(counts[1], 0.2) - 1) {
        po->separator_chars = candidates[0];
        return po.release();
    }
    // In how many lines a candidate stands as often as in the middle one.
    const auto agreeing = [&](std::vector<int> &list) {
        const int usual = count_at(list, 0.5);
        return usual > 0 ? std::ranges::count(list, usual) : 0;
    };
    size_t chosen = 1;
    while (chosen < counts.size() && count_at(counts[chosen], 0.5) == 0)
        ++chosen;
    if (chosen < semicolon &&
        agreeing(counts[semicolon]) > agreeing(counts[chosen])) // texts hold commas and colons, too
        chosen = semicolon;
    if (chosen < counts.size())
        po->separator_chars = candidates[chosen];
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
    edges.push_back(-1);
    parseoptions->splitpositions = edges;
}
