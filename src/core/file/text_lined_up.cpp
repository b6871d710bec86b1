#include "core/file/text_lined_up.h"

#include "core/file/text_words.h"
#include "core/format/format.h"
#include "core/format/recognise.h"
#include "core/format/typed_digits.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <map>
#include <ranges>
#include <set>
#include <span>
#include <utility>

static constexpr int ENOUGH = 1000;             // lines that are looked at
static constexpr size_t MOST_OUTSIDE = 20;      // of them above a table, and below it
static constexpr ptrdiff_t MOST_LETTERHEAD = 1; // of these with as many texts as the rows

namespace
{

class Line {
public:
    Line(std::string_view text, const std::vector<int> &columns) : words(stf_words(text, columns))
    {
        letters.resize(words.empty() ? 0 : size_t(words.back().end));
        for (const StfWord &word : words)
            std::fill(letters.begin() + word.begin, letters.begin() + word.end, true);
    }
    int length() const { return int(letters.size()); }
    bool is_blank(int at) const { return at < 0 || at >= length() || !letters[size_t(at)]; }
    // The words that begin between two places.
    std::span<const StfWord> part(int begin, int end) const
    {
        const auto from = std::ranges::lower_bound(words, begin, {}, &StfWord::begin);
        return {from, std::ranges::lower_bound(from, words.end(), end, {}, &StfWord::begin)};
    }

    std::vector<StfWord> words;

private:
    std::vector<bool> letters;
};

// The texts on both sides of a border.
struct Pair {
    std::string left, right;
    int right_begin, right_end;
    bool is_first;    // of all lines
    bool is_wide;     // with two blanks or more between them, unless those end a sentence
    std::string code; // "000 000 0000" where they stand in what may be a telephone number
};

} // namespace

static bool has_wide_blanks(const Line &line)
{
    return stf_texts(line.words).size() > 1;
}

static bool is_value(const std::string &text)
{
    return OwnedValue(format_match_number(text.c_str(), nullptr, nullptr)) != nullptr;
}

using Places = std::map<int, ptrdiff_t>; // how many texts begin or end at each

static int usual_place(const Places &places)
{
    return std::ranges::max_element(places, {}, &Places::value_type::second)->first;
}

using Letters = std::vector<ptrdiff_t>; // how many lines have one at each place

// A heading may reach into a gutter from the right, and have single blanks itself. Gives the end of the widest part without letters.
static Letters::iterator widest_blank(Letters::iterator begin, Letters::iterator end)
{
    const ptrdiff_t fewest = *std::min_element(begin, end);
    auto widest = begin;
    for (ptrdiff_t width = 0; begin != end;) {
        const auto from = std::find(begin, end, fewest);
        begin = std::find_if(from, end, [&](ptrdiff_t count) { return count != fewest; });
        if (begin - from >= std::max<ptrdiff_t>(width, 1)) {
            width = begin - from;
            widest = begin;
        }
    }
    return widest;
}

// Where texts stand that few lines have: money in among payments. Of some lines the texts are too long for their columns, but these lie
// alone within the gutter, below a heading, below each other, or as the one number of a whole row.
static std::pair<int, int> seldom_filled(std::span<const Line> lines, int begin, int end, int next)
{
    std::pair<int, int> place = {end, begin};
    std::set<int> begins, ends;
    int count = 0;
    bool has_heading = false, is_number_in_row = false;
    for (const Line &line : lines) {
        const auto texts = stf_texts(line.words);
        const auto is_filled = [&](int from, int to) {
            return std::ranges::any_of(std::views::iota(from, to), [&](int at) { return !line.is_blank(at); });
        };
        if (end < next && !is_filled(end, next)) // what stands there may belong to the next column
            continue;
        for (size_t i = 0; i < texts.size(); ++i) {
            const int from = texts[i].front().begin, to = texts[i].back().end;
            if (from < begin || to > end)
                continue;
            place = {std::min(place.first, from), std::max(place.second, to)};
            has_heading |= &line == &lines.front();
            is_number_in_row = i > 0 && i + 1 < texts.size() && is_value(stf_text_of(texts[i]));
            begins.insert(from);
            ends.insert(to);
            ++count;
        }
    }
    const bool is_column = has_heading || (count > 1 ? begins.size() == 1 || ends.size() == 1 : is_number_in_row);
    return is_column ? place : std::pair(end, end);
}

// `begin_of`: from where on a line's letters count.
static Letters letters_of(std::span<const Line> lines, const std::function<int(size_t line)> &begin_of)
{
    Letters letters(size_t(std::ranges::max(lines, {}, &Line::length).length()));
    for (size_t n = 0; n < lines.size(); ++n)
        for (int i = begin_of(n); i < lines[n].length(); ++i)
            letters[size_t(i)] += !lines[n].is_blank(i);
    return letters;
}

static std::vector<size_t> text_counts(std::span<const Line> lines)
{
    std::vector<size_t> counts;
    std::ranges::transform(lines, std::back_inserter(counts),
                           [](const Line &line) { return stf_texts(line.words).size(); });
    return counts;
}

// How many texts most lines have.
static size_t usual_count(std::vector<size_t> counts)
{
    std::ranges::nth_element(counts, counts.begin() + std::ssize(counts) / 2);
    return counts[counts.size() / 2];
}

// A text that is too long for its column pushes those behind it to the right of where most others stand. Such lines have no say in where
// the columns are.
static std::vector<Line> without_pushed(std::span<const Line> lines)
{
    const size_t usual = usual_count(text_counts(lines));
    std::vector<Places> begins(usual), ends(usual);
    for (const Line &line : lines)
        if (const auto texts = stf_texts(line.words); texts.size() == usual)
            for (size_t i = 0; i < usual; ++i) {
                ++begins[i][texts[i].front().begin];
                ++ends[i][texts[i].back().end];
            }
    const auto is_pushed = [&](const Line &line) {
        const auto texts = stf_texts(line.words);
        for (size_t i = 1; i < usual && texts.size() == usual; ++i) {
            const int begin = usual_place(begins[i]), end = usual_place(ends[i]);
            const bool are_lined_up = begins[i].at(begin) > 1 || ends[i].at(end) > 1;
            if (are_lined_up && texts[i - 1].back().end + 1 >= begin && texts[i].front().begin > begin &&
                texts[i].back().end > end)
                return true;
        }
        return false;
    };
    std::vector<Line> others = {lines.front()};
    std::ranges::remove_copy_if(lines.subspan(1), std::back_inserter(others), is_pushed);
    return others.size() * 3 > lines.size() * 2 ? others : std::vector<Line>(lines.begin(), lines.end());
}

// Behind each place where nearly no row has a letter, and others have. A total or a group's name may reach over several columns: a line
// with fewer texts than most is no row, and only has a say in where within a gutter the border is.
static std::vector<int> possible_borders(std::span<const Line> lines)
{
    const std::vector<size_t> counts = text_counts(lines);
    const size_t usual = usual_count(counts);
    const auto begin_of = [&](size_t n) { return lines[n].words.front().begin; };
    const bool is_indented = lines.size() > 1 && begin_of(0) > begin_of(1); // headings, but none of the first column
    const auto is_row = [&](size_t n) {
        return counts[n] >= usual || (n == 0 && is_indented && counts[n] + 1 == usual);
    };
    Letters letters = letters_of(lines, [&](size_t n) { return is_row(n) ? 0 : INT_MAX; });
    Letters all = letters_of(lines, [&](size_t n) { // of a total its amount
        return is_row(n) || (n == 0 && is_indented) ? 0
               : counts[n] > 1                      ? stf_texts(lines[n].words).back().front().begin
                                                    : INT_MAX;
    });
    const ptrdiff_t slips = std::ssize(lines) / 10;
    const bool has_headings = is_row(0) && stf_text_of(lines[0].words).find_first_of("0123456789") == std::string::npos;
    for (int i = 0; has_headings && i < lines[0].length(); ++i) // which are no slips
        letters[size_t(i)] += lines[0].is_blank(i) ? 0 : slips;
    const auto is_text = [&](ptrdiff_t count) { return count > slips; };
    std::vector<int> borders;
    const auto add_between = [&](ptrdiff_t from, ptrdiff_t to) {
        if (from < to)
            borders.push_back(int(widest_blank(all.begin() + from, all.begin() + to) - all.begin()));
    };
    const auto begin = letters.begin(), end = letters.end();
    for (auto at = std::find_if(begin, end, is_text); at != end;) {
        const auto gutter = std::find_if_not(at, end, is_text);
        at = std::find_if(gutter, end, is_text);
        const auto next = std::find_if_not(at, end, is_text);
        const auto [from, to] = seldom_filled(lines, int(gutter - begin), int(at - begin), int(next - begin));
        if (from < to)
            add_between(gutter - begin, from);
        if (at != end)
            add_between(from < to ? to : gutter - begin, at - begin);
    }
    return borders;
}

// With "0" for every digit, and "+" for any sign.
static std::string shape_of(std::string text)
{
    std::ranges::replace_if(
        text, [](char c) { return g_ascii_isdigit(c); }, '0');
    if (text[0] == '-')
        text[0] = '+';
    return text;
}

static bool is_moment(const std::string &text)
{
    const OwnedValue value(format_match_number(text.c_str(), nullptr, nullptr));
    return value && value->fmt && style_format_is_date_or_time(value->fmt);
}

// The words around a border that are made of digits, with a single blank between each two of them.
static std::string code_around(const Line &line, int border)
{
    constexpr ptrdiff_t SHORTEST = 7;
    static constexpr char post_code[] = "000 00";
    const auto is_part = [](const StfWord &word) {
        return word.text.find_first_not_of("0123456789 +-/()") == word.text.npos && !is_moment(std::string(word.text));
    };
    const auto right = std::ranges::lower_bound(line.words, border, {}, &StfWord::begin);
    if (right == line.words.begin() || right == line.words.end() || !is_part(*right))
        return "";
    auto begin = right, end = right + 1;
    while (begin != line.words.begin() && is_part(begin[-1]) && begin[-1].end + 1 == begin->begin)
        --begin;
    while (end != line.words.end() && is_part(*end) && end[-1].end + 1 == end->begin)
        ++end;
    const std::string code = shape_of(stf_text_of({begin, end}));
    return begin != right && (std::ranges::count(code, '0') >= SHORTEST || code == post_code) ? code : "";
}

static std::vector<Pair> pairs_beside(std::span<const Line> lines, int border, int begin, int end)
{
    std::vector<Pair> pairs;
    for (const Line &line : lines) {
        const auto left = line.part(begin, border), right = line.part(border, end);
        if (left.empty() || right.empty() || !line.is_blank(border - 1))
            continue;
        const std::string text = stf_text_of(left);
        const bool ends_sentence =
            strchr(".!?:", text.back()) && text.size() > 1 && !g_ascii_isdigit(text.end()[-2]); // "04.01."
        pairs.push_back({text, stf_text_of(right), right.front().begin, right.back().end, &line == &lines.front(),
                         right.front().begin - left.back().end > 1 && !ends_sentence, code_around(line, border)});
    }
    return pairs;
}

// Whether nearly all are one value with both sides: "Jan  5", "6:30 PM", "0421 554321". Two blanks part a day from its time.
static bool are_one(const std::vector<Pair> &rows)
{
    const auto whole = [](const Pair &row) { return row.left + ' ' + row.right; };
    const auto is_one = [&](const Pair &row) { return is_value(whole(row)) || is_telephone(whole(row)); };
    const auto is_apart = [&](const Pair &row) { return row.is_wide && (is_value(row.left) || !is_value(whole(row))); };
    return !std::ranges::all_of(rows, is_apart) && std::ranges::count_if(rows, is_one) * 10 >= std::ssize(rows) * 9;
}

static bool are_codes(const std::vector<Pair> &rows)
{
    std::map<std::string, ptrdiff_t> codes;
    for (const Pair &row : rows)
        codes[row.code] += !row.code.empty();
    const auto begins_code = [](const Pair &row) {
        return row.left.size() > 1 && row.left[0] == '0' && are_digits(row.left);
    };
    return std::ranges::max(codes | std::views::values) * 2 >= std::ssize(rows) ||
           std::ranges::any_of(rows, begins_code);
}

// Whether single blanks part values from others all the way down: below headings on one side, and in front of words that are no units.
// In a table whose other columns stand farther apart, one blank may part the pieces of a telephone number.
static bool are_beside_values(const std::vector<Pair> &rows, int border, bool is_first, bool has_heading, bool is_wide)
{
    constexpr size_t LONGEST_UNIT = 3;
    const auto is_before_word = [&](const Pair &row) {
        const bool is_word = g_ascii_isalpha(row.right[0]) || guchar(row.right[0]) >= 0x80;
        const bool is_long = std::min(row.right.find(' '), row.right.size()) > LONGEST_UNIT;
        const bool is_amount = is_first || row.left.find_first_of(".,") != row.left.npos; // unlike "50667 Cologne"
        return is_word && row.right_begin == border && ((is_long && is_amount) || is_moment(row.left)) &&
               !is_moment(row.left + ' ' + row.right.substr(0, 2)); // "11:00 AM"
    };
    const bool are_left = std::ranges::all_of(rows, is_value, &Pair::left),
               are_right = std::ranges::all_of(rows, is_value, &Pair::right);
    if (has_heading)
        return is_wide && are_left && are_right ? !are_codes(rows) : are_left || are_right;
    std::set<std::string> words; // units are few
    std::ranges::transform(rows, std::inserter(words, words.end()), &Pair::right);
    const bool are_words = words.size() * 2 > rows.size() && std::ranges::all_of(rows, is_before_word);
    return are_left && (are_words || (are_right && !is_wide && !are_codes(rows)));
}

static bool parts_columns(std::span<const Line> lines, int border, int begin, int end)
{
    constexpr size_t SOME = 200;
    const std::span some = lines.first(std::min(lines.size(), SOME));
    std::vector<Pair> rows = pairs_beside(some, border, begin, end);
    if (some.size() == 1)
        return rows.empty() || rows[0].is_wide;
    // Where no line fills both but the headings, each fills one of them: money in, or money out.
    const auto is_filled = [&](int from, int to) {
        return std::ranges::any_of(some.subspan(1), [&](const Line &line) { return !line.part(from, to).empty(); });
    };
    if (rows.empty() || (rows.size() == 1 && rows[0].is_first))
        return (rows.size() == 1 && rows[0].is_wide) ||
               (begin > 0 && is_filled(begin, border) && is_filled(border, end));

    std::map<int, ptrdiff_t> ends; // of the texts at the right, whether something stands at their left or not
    for (const Line &line : some)
        if (const auto right = line.part(border, end); !right.empty())
            ++ends[right.back().end];
    const bool has_heading = rows[0].is_first && !is_value(rows[0].left) && !is_value(rows[0].right);
    if (has_heading && rows[0].is_wide && (rows[0].right_begin == border || ends[rows[0].right_end] > 1))
        return true;
    if (has_heading)
        rows.erase(rows.begin());
    if (are_one(rows))
        return false;
    const auto is_lined_up = [&](const Pair &row) {
        return row.is_wide && (row.right_begin == border || ends[row.right_end] * 2 > std::ssize(rows));
    };
    const bool are_many = rows.size() > 1 && rows.size() * 2 >= some.size(); // else words, by chance below each other
    const bool is_wide = std::ranges::count_if(some, has_wide_blanks) * 2 > std::ssize(some);
    return std::ranges::any_of(rows, is_lined_up) ||
           (are_many && are_beside_values(rows, border, begin == 0, has_heading, is_wide));
}

// The blanks between two cells: one, or at least two in nearly all lines.
static int gap_between(std::span<const Line> lines, const std::vector<int> &columns)
{
    constexpr size_t SOME = 200;
    ptrdiff_t pairs = 0, wide = 0;
    for (const Line &line : lines.first(std::min(lines.size(), SOME)))
        for (const int column : columns)
            if (!line.is_blank(column) && line.is_blank(column - 1) && line.words.front().begin < column) {
                ++pairs;
                wide += line.is_blank(column - 2);
                if (&line == &lines.front() && wide < pairs) // its headings
                    return 1;
            }
    return wide * 10 >= pairs * 9 ? 2 : 1;
}

static size_t most_last_digits(std::span<const std::string_view> texts)
{
    size_t most = 0;
    for (const std::string_view text : texts)
        if (const std::string_view last = stf_words(text, {}).back().text; are_digits(last))
            most = std::max(most, last.size());
    return most;
}

// "12 3.5" above "7 10.25": that these are two isn't told by how they are lined up.
static bool holds_several_values(std::span<const Line> lines, int begin, int end, bool are_apart)
{
    constexpr size_t SOME = 20;
    size_t usual = 0;
    std::set<std::string> codes, shapes;
    for (const Line &line : lines.subspan(1, std::min(lines.size() - 1, SOME))) {
        const auto cell = line.part(begin, end);
        const auto is_number = [](const StfWord &word) { // unlike "01423" of a telephone number
            const bool is_code = word.text.size() > 1 && word.text[0] == '0' && are_digits(word.text);
            return !is_code && is_value(std::string(word.text));
        };
        if (cell.size() < 2 || (usual > 0 && cell.size() != usual) || !std::ranges::all_of(cell, is_number) ||
            is_value(stf_text_of(cell)))
            return false;
        usual = cell.size();
        codes.insert(code_around(line, cell[1].begin));
        shapes.insert(shape_of(stf_text_of(cell)));
    }
    const bool are_coordinates =
        are_apart && lines.size() > 2 && shapes.size() == 1; // "05 35 55", while other columns stand farther apart
    return usual > 0 && !are_coordinates && (codes.size() > 1 || codes.contains(""));
}

static std::vector<int> columns_of(std::span<const Line> lines)
{
    std::vector<int> columns;
    const std::vector<int> borders = possible_borders(lines);
    for (size_t i = 0; i < borders.size(); ++i)
        if (parts_columns(lines, borders[i], columns.empty() ? 0 : columns.back(),
                          i + 1 < borders.size() ? borders[i + 1] : INT_MAX))
            columns.push_back(borders[i]);
    const bool are_apart = !columns.empty() && gap_between(lines, columns) > 1;
    for (size_t i = 0; i <= columns.size(); ++i)
        if (holds_several_values(lines, i > 0 ? columns[i - 1] : 0, i < columns.size() ? columns[i] : INT_MAX,
                                 are_apart))
            return {};
    return columns;
}

static bool has_wide_border(const Line &line, const std::vector<int> &columns)
{
    return std::ranges::any_of(columns, [&](int column) {
        const auto right = line.part(column, INT_MAX);
        return !right.empty() && line.is_blank(column - 1) && right.data() != line.words.data() &&
               right.front().begin - right.data()[-1].end > 1;
    });
}

// Whether the first line is one of the table: its cells begin or end below each other with those of most others.
static bool has_its_first_line(std::span<const Line> lines, const std::vector<int> &columns)
{
    constexpr size_t SOME = 20;
    if (lines.size() == 1)
        return true;
    const auto is_wide = [&](const Line &line) { return has_wide_border(line, columns); };
    if (has_wide_blanks(lines.front()) &&
        std::ranges::count_if(lines, is_wide) * 4 > std::ssize(lines)) // no letter's date
        return true;
    const std::span rows = lines.subspan(1, std::min(lines.size() - 1, SOME));
    for (size_t i = 0; i < columns.size(); ++i) {
        const int end = i + 1 < columns.size() ? columns[i + 1] : INT_MAX;
        const auto cell = lines.front().part(columns[i], end);
        if (cell.empty() || !lines.front().is_blank(columns[i] - 1))
            return false;
        const auto is_below = [&](const Line &row) {
            const auto other = row.part(columns[i], end);
            return !other.empty() && (other.front().begin == cell.front().begin || other.back().end == cell.back().end);
        };
        const auto is_filled = [&](const Line &row) { return !row.part(columns[i], end).empty(); };
        const ptrdiff_t below = std::ranges::count_if(rows, is_below), filled = std::ranges::count_if(rows, is_filled);
        const bool is_letter = below < 2 && rows.size() > 2 && has_wide_blanks(lines.front());
        if (is_letter || below * 2 < filled)
            return false;
    }
    return true;
}

// Whether wide blanks stand within a cell.
static bool holds_wide_blanks(std::span<const Line> lines, const std::vector<int> &columns)
{
    for (const Line &line : lines)
        for (size_t i = 0; i <= columns.size(); ++i) {
            const auto cell = line.part(i > 0 ? columns[i - 1] : 0, i < columns.size() ? columns[i] : INT_MAX);
            if (!cell.empty() && stf_texts(cell).size() > 1)
                return true;
        }
    return false;
}

// Where the texts begin of lines that all have as many.
static std::vector<int> begins_of_texts(std::span<const Line> lines)
{
    const size_t count = stf_texts(lines.front().words).size();
    std::vector<int> begins(count - 1, INT_MAX);
    for (const Line &line : lines) {
        const auto texts = stf_texts(line.words);
        if (texts.size() != count)
            return {};
        for (size_t i = 1; i < count; ++i)
            begins[i - 1] = std::min(begins[i - 1], texts[i].front().begin);
    }
    for (size_t i = 1; i < begins.size(); ++i)
        begins[i] = std::max(begins[i], begins[i - 1] + 1);
    return begins;
}

// "2 350,00" may be two pieces at 350,00. That is so where a digit stands on both sides in all lines, and is one number not in all.
static std::vector<int> quantities_beside_prices(const std::vector<std::string_view> &texts)
{
    std::vector<Line> lines;
    std::map<int, ptrdiff_t> places; // of the digits behind a blank, and how many lines have one number there
    for (const std::string_view text : texts)
        for (const StfWord &word : lines.emplace_back(text, std::vector<int>()).words)
            if (const size_t blank = word.text.find(' '); blank != word.text.npos && blank > 0 &&
                                                          g_ascii_isdigit(word.text[blank - 1]) &&
                                                          g_ascii_isdigit(word.text[blank + 1]))
                ++places[word.begin + int(blank) + 1];
    std::vector<int> columns;
    for (const auto &[place, whole] : places) {
        ptrdiff_t filled = 0, both = 0;
        for (const Line &line : lines)
            if (!line.is_blank(place + 2)) {
                ++filled;
                both += !line.is_blank(place - 2);
            }
        if (whole < filled && both == filled)
            columns.push_back(place);
    }
    return columns;
}

static std::vector<StfUsualCell> usual_cells(std::span<const Line> lines, const std::vector<int> &splitpositions)
{
    std::vector<StfUsualCell> usual;
    int begin = 0;
    for (const int next : splitpositions) {
        Places ends, words;
        ptrdiff_t count = 0;
        for (const Line &line : lines)
            if (const auto cell = line.part(begin, next < 0 ? INT_MAX : next); !cell.empty()) {
                const bool has_digit = cell.front().text.find_first_of("0123456789") != std::string_view::npos;
                ++ends[cell.back().end];
                ++words[has_digit ? int(cell.size()) : 0];
                ++count;
            }
        const int end = count > 0 ? usual_place(ends) : 0;
        usual.push_back({ends[end] * 2 >= count ? end : 0, count > 0 ? usual_place(words) : 0});
        begin = next;
    }
    return usual;
}

// "1 930,00" may be the only amount that reaches so far to the left: its column begins there, as it ends where others do.
static void keep_numbers_whole(std::span<const Line> lines, const std::vector<StfUsualCell> &cells,
                               std::vector<int> &splitpositions)
{
    int before = 0;
    for (size_t i = 0; splitpositions[i] >= 0; before = splitpositions[i++])
        for (const Line &line : lines) {
            const auto left = line.part(before, splitpositions[i]);
            if (!left.empty() && left.back().begin > before && left.back().end == cells[i + 1].end &&
                left.back().text.find(' ') != std::string_view::npos)
                splitpositions[i] = left.back().begin;
        }
}

// What stands beside each other in a line: "a|0.0" for "Bus   12.40".
static std::string kinds_of(std::string_view line)
{
    std::string kinds;
    const std::vector<StfWord> words = stf_words(line, {});
    for (const StfText text : stf_texts(words)) {
        const std::string shape = stf_title_shape(stf_text_of(text));
        const bool has_letters = std::ranges::any_of(shape, [](char c) { return g_ascii_isalpha(c); });
        kinds += (kinds.empty() ? "" : "|") + (has_letters ? "a" : shape);
    }
    return kinds;
}

// "0.0" of "Bus   12.40"
static std::string shape_of_end(std::string_view line)
{
    const std::vector<StfWord> words = stf_words(line, {});
    return words.empty() ? "" : stf_title_shape(words.back().text);
}

// Of a row: amounts, days, "20 km". Years may be headings, and so may three whole numbers, which hardly come again in a row: "36 37 38".
static bool has_values(std::string_view line)
{
    constexpr size_t YEAR = 4;
    const std::vector<StfWord> words = stf_words(line, {});
    int values = 0, whole = 0;
    for (const StfText part : stf_texts(words)) {
        const std::string text = stf_text_of(part);
        const size_t end = std::min(text.find_first_not_of("0123456789"), text.size());
        const bool is_year = (text.starts_with("19") || text.starts_with("20")) && end == YEAR &&
                             (text.size() == YEAR || text[YEAR] == ' '); // "2026 %"
        const std::string before = text.substr(0, text.find_first_of("0123456789"));
        if (is_year || before == text || std::ranges::any_of(before, [](char c) { return g_ascii_isalpha(c); }))
            continue;
        ++values;
        whole += end == text.size();
    }
    return values > whole || (values > 0 && values < 3);
}

// Whether a line comes again as headings. The text has pages then, each of which may have titles, too. Unlike a row that comes again, such
// as the same fare, headings end unlike any row, or have no values and stand each time below a title that is like no row.
static bool heads_pages(const std::vector<std::string_view> &texts, size_t line)
{
    std::set<std::string> titles;
    std::ranges::transform(std::span(texts).first(line), std::inserter(titles, titles.end()), stf_title_shape);
    const std::string_view above = texts[line > 0 ? line - 1 : line];
    const std::string end = shape_of_end(texts[line]), title = stf_title_shape(above), kinds = kinds_of(above);
    bool comes_again = false, ends_like_row = false, has_title = true;
    bool is_title_like_row = kinds_of(texts[line]) == kinds;
    for (size_t i = line + 1; i < texts.size(); ++i)
        if (texts[i] == texts[line]) {
            comes_again = true;
            has_title &= stf_title_shape(texts[i - 1]) == title;
        } else if (!titles.contains(stf_title_shape(texts[i]))) {
            ends_like_row |= shape_of_end(texts[i]) == end;
            is_title_like_row |= kinds_of(texts[i]) == kinds;
        }
    return comes_again && (!ends_like_row || (has_title && !is_title_like_row && !has_values(texts[line])));
}

// An empty line parts titles and notes from the table: also letterheads and page numbers, which have texts at both sides, if their letters
// would close columns. Gives its first line and the one behind it.
static std::pair<size_t, size_t> find_table(std::span<const Line> lines, const std::vector<std::string_view> &texts,
                                            const std::vector<bool> &behind_empty)
{
    const size_t count = lines.size();
    const auto is_edge = [&](size_t i) { return i == 0 || i == count || behind_empty[i]; };
    const std::vector<size_t> counts = text_counts(lines);
    const auto leaves_no_row = [&](size_t first, size_t end) {
        const auto begin = counts.begin(), from = begin + ptrdiff_t(first), to = begin + ptrdiff_t(end);
        const size_t usual = std::max<size_t>(usual_count({from, to}), 2);
        const auto is_row = [&](size_t count) { return count >= usual; };
        return std::count_if(begin, from, is_row) <= MOST_LETTERHEAD && std::none_of(to, counts.end(), is_row);
    };
    const auto comes_again = [&](size_t line) {
        const std::string shape = stf_title_shape(texts[line]);
        const auto rest = texts | std::views::drop(line + 1);
        return std::ranges::find(rest, shape, stf_title_shape) != rest.end();
    };
    std::pair<size_t, size_t> best = {0, count};
    size_t most = columns_of(lines).size();
    for (size_t first = 0; first <= MOST_OUTSIDE && first + 2 < count; ++first)
        for (size_t end = count; is_edge(first) && end > first + 1 && end + MOST_OUTSIDE >= count; --end) {
            if (!is_edge(end) || !leaves_no_row(first, end))
                continue;
            const size_t columns = columns_of(lines.subspan(first, end - first)).size();
            const size_t usual = usual_count({counts.begin() + ptrdiff_t(first), counts.begin() + ptrdiff_t(end)});
            const auto is_above = [&](size_t line) {
                const bool is_like_table = stf_title_shape(texts[line]) == stf_title_shape(texts[first]);
                return counts[line] < usual || (!is_like_table && heads_pages(texts, first) && comes_again(line));
            };
            const bool is_title = end == best.second && first > best.first &&
                                  std::ranges::all_of(std::views::iota(best.first, first), is_above);
            if (columns > most || (is_title && columns == most)) {
                best = {first, end};
                most = columns;
            }
        }
    return best;
}

// "----  ------  -----" below the headings draws the columns. Above a total there may be another line, which begins farther right.
static bool are_drawn(std::string_view text, const std::vector<StfWord> &rule)
{
    return rule.size() > 1 && text.find_first_not_of(" -=_") == text.npos && rule.front().begin <= 1;
}

static void take_drawn(StfParseOptions *po, const std::vector<StfWord> &rule, int titles)
{
    int gap = INT_MAX;
    po->splitpositions.clear();
    for (size_t i = 1; i < rule.size(); ++i) {
        po->splitpositions.push_back(rule[i].begin);
        gap = std::min(gap, rule[i].begin - rule[i - 1].end);
    }
    po->splitpositions.push_back(-1);
    po->gap = std::min(gap, 2);
    po->has_pages = false;
    po->titles = titles;
    po->parsetype = PARSE_TYPE_FIXED;
}

bool stf_parse_options_line_up(StfParseOptions *po, std::string_view data)
{
    constexpr size_t WIDEST = 2000;
    std::vector<std::string_view> texts;
    std::vector<int> numbers;        // of these, which hold more than dashes
    std::vector<bool> behind_empty;  // lines
    int number = 0, drawn_below = 0; // which line
    std::vector<StfWord> rule;
    bool is_text = false, is_behind_empty = false;
    const ptrdiff_t step = 1 + std::ranges::count(data, '\n') / ENOUGH; // the largest numbers may stand at the end
    stf_parse_each_line(po, data, SHEET_MAX_ROWS, [&](std::string_view text) {
        if (++number > ENOUGH / 10 && number % step > 0)
            return;
        is_text |= text.size() > WIDEST;
        is_behind_empty |= text.find_first_not_of(' ') == text.npos;
        if (text.find_first_not_of(" -=_+|") != text.npos) {
            texts.push_back(text);
            numbers.push_back(number - 1);
            behind_empty.push_back(std::exchange(is_behind_empty, false));
        } else if (std::vector<StfWord> words = stf_words(text, {}); rule.empty() && are_drawn(text, words)) {
            rule = std::move(words);
            drawn_below = numbers.empty() ? 0 : numbers.back();
        }
    });
    if (is_text || texts.empty())
        return false;
    std::vector<Line> lines;
    const std::vector<int> parted = rule.empty() ? quantities_beside_prices(texts) : std::vector<int>();
    for (const std::string_view text : texts)
        lines.emplace_back(text, parted);
    if (!rule.empty()) {
        take_drawn(po, rule, drawn_below);
        po->cells = usual_cells(lines, po->splitpositions);
        po->last_digits = most_last_digits(texts);
        return true;
    }
    auto [first, end] = find_table(lines, texts, behind_empty);
    const bool has_pages = heads_pages(texts, first);
    std::set<std::string> titles;
    std::ranges::transform(std::span(texts).first(first), std::inserter(titles, titles.end()), stf_title_shape);
    for (size_t i = end; has_pages && i-- > first + 1;)
        if (texts[i] == texts[first] || titles.contains(stf_title_shape(texts[i]))) {
            lines.erase(lines.begin() + ptrdiff_t(i));
            texts.erase(texts.begin() + ptrdiff_t(i));
            numbers.erase(numbers.begin() + ptrdiff_t(i));
            --end;
        }
    const std::span all(lines);
    for (size_t above = first; above <= first + MOST_OUTSIDE && above < end; ++above) {
        std::span table = all.subspan(above, end - above);
        const bool is_wide = std::ranges::count_if(table, has_wide_blanks) * 2 >= std::ssize(table);
        for (size_t notes = 0; is_wide && notes < MOST_OUTSIDE && table.size() > 2 && !has_wide_blanks(table.back());
             ++notes)
            table = table.first(table.size() - 1);
        const std::vector<Line> rows = without_pushed(table);
        if (std::vector<int> columns = columns_of(rows); !columns.empty() && has_its_first_line(rows, columns)) {
            if (std::vector<int> begins = begins_of_texts(table); !begins.empty() && holds_wide_blanks(table, columns))
                columns = std::move(begins);
            po->has_pages = has_pages;
            po->titles = above > 0 ? numbers[above] : 0;
            po->gap = gap_between(rows, columns);
            po->last_digits = most_last_digits(std::span(texts).subspan(above, table.size()));
            columns.push_back(-1);
            po->cells = usual_cells(all.subspan(above, end - above), columns);
            keep_numbers_whole(all.subspan(above, end - above), po->cells, columns);
            po->splitpositions = std::move(columns);
            po->parsetype = PARSE_TYPE_FIXED;
            return true;
        }
        if (has_wide_blanks(lines[above]) || table.size() < 3)
            break;
    }
    return false;
}

// ---- Edges in which all lines agree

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
    parseoptions->gap = 0;
}
