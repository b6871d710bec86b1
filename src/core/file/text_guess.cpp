#include "core/file/text_parse.h"

#include <algorithm>
#include <cmath>

// ---- Separators

// How often a character stands in the line that comes after such a part of all lines, sorted by that count.
static int count_at(const std::vector<StfRow> &lines, char c, double quantile)
{
    if (lines.empty())
        return 0;
    std::vector<int> counts;
    for (const StfRow &line : lines)
        counts.push_back(int(std::ranges::count(line.front(), c)));
    std::ranges::sort(counts);
    const size_t index = size_t(std::ceil(quantile * double(counts.size())));
    return counts[std::min(index, counts.size() - 1)];
}

StfParseOptions *stf_parse_options_guess(std::string_view data)
{
    g_return_val_if_fail(data.data() != nullptr, nullptr);
    OwnedParseOptions po(stf_parse_options_new());
    const std::vector<StfRow> lines = stf_parse_lines(po.get(), data, SHEET_MAX_ROWS, false);
    po->parsetype = PARSE_TYPE_CSV;
    const int tabs = count_at(lines, '\t', 0.2);
    if (tabs >= 1 && tabs >= count_at(lines, format_get_arg_sep(), 0.2) - 1) {
        po->separator_chars = "\t";
        return po.release();
    }
    for (const char c : {format_get_arg_sep(), format_get_col_sep(), ':', ';', '|', '!', ' '})
        if (count_at(lines, c, 0.5) > 0) {
            po->separator_chars = c;
            break;
        }
    return po.release();
}

// ---- Columns of fixed width

// A line by what matters here: which of its characters are spaces.
using Spaces = std::vector<bool>;

static Spaces spaces_of(const std::string &line)
{
    Spaces spaces;
    for (const char *p = line.c_str(); *p; p = g_utf8_next_char(p))
        spaces.push_back(*p == ' ');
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
    for (const StfRow &line : stf_parse_lines(parseoptions, data, SHEET_MAX_ROWS, false))
        lines.push_back(spaces_of(line.front()));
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
