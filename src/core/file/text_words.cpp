#include "core/file/text_words.h"

#include "core/format/typed_digits.h"

#include <algorithm>
#include <cstring>
#include <iterator>

static bool are_digits_at(std::string_view text, size_t at, size_t count)
{
    return text.size() >= at + count && are_digits(text.substr(at, count));
}

// Whether the blank at the end of a word stands within a number: "1 250,00", "2 495:-" and "12 000 kr", but not "2025 123,5".
static bool groups_digits(std::string_view line, size_t word, size_t blank)
{
    constexpr size_t GROUP = 3;
    const auto is_blank = [](const std::string &mark) { return !mark.empty() && !strchr(".,'", mark[0]); };
    const std::string &point = format_get_decimal();
    std::string_view before = line.substr(word, blank - word);
    const size_t group = before.rfind(' ') + 1; // there may be several
    const size_t first = group > 0 ? group : std::min(before.find_first_of("0123456789"), before.size());
    const std::string_view signs = before.substr(0, group > 0 ? 0 : first), digits = before.substr(first);
    if (!(is_blank(format_get_thousand()) || is_blank(format_get_thousand_besides())) || digits.size() > GROUP ||
        !are_digits(digits) || signs.find_first_not_of("+-$(") != signs.npos || !are_digits_at(line, blank + 1, GROUP))
        return false;
    const std::string_view behind = line.substr(blank + 1 + GROUP);
    return behind.empty() || behind[0] == ' ' || behind.starts_with(point) || behind.starts_with(":-");
}

// "- 551,12", "€ 12", "-€ 1.229,59"
static bool is_sign_of_number(std::string_view line, size_t word, size_t blank)
{
    static constexpr std::string_view signs[] = {"-", "+", "(", "$", "€", "£", "¥", "EUR", "USD", "GBP", "CHF"};
    const auto behind_signs = [&](size_t at) {
        const auto begins = [&](std::string_view sign) {
            return line.substr(std::min(at, line.size())).starts_with(sign);
        };
        for (auto sign = std::begin(signs); sign != std::end(signs);)
            if (sign = std::ranges::find_if(signs, begins); sign != std::end(signs))
                at += sign->size();
        return at;
    };
    return blank < line.size() && behind_signs(word) == blank && are_digits_at(line, behind_signs(blank + 1), 1);
}

std::vector<StfWord> stf_words(std::string_view line, const std::vector<int> &columns)
{
    std::vector<StfWord> words;
    int position = 0;
    for (size_t at = 0; at < line.size();) {
        const size_t begin = std::min(line.find_first_not_of(' ', at), line.size());
        position += int(begin - at);
        if (begin == line.size())
            break;
        size_t end = std::min(line.find(' ', begin), line.size());
        const auto behind = [&] { return position + int(g_utf8_strlen(&line[begin], gssize(end - begin))); };
        const bool is_behind_number = begin > 1 && g_ascii_isdigit(line[begin - 2]); // "3,50 € 12,00 €"
        const auto goes_on = [&] {
            return groups_digits(line, begin, end) || (!is_behind_number && is_sign_of_number(line, begin, end));
        };
        const auto is_range = [&] { return line.substr(end).starts_with(" - ") && line.substr(end + 3, 1) != " "; };
        while ((is_range() || goes_on()) && std::ranges::find(columns, behind() + 1) == columns.end())
            end = std::min(line.find(' ', end + (is_range() ? 3 : 1)), line.size());
        words.push_back({position, behind(), line.substr(begin, end - begin)});
        position = words.back().end;
        at = end;
    }
    return words;
}

std::string stf_text_of(StfText words)
{
    const char *const begin = words.front().text.data();
    return {begin, words.back().text.data() + words.back().text.size()};
}

std::vector<StfText> stf_texts(StfText line)
{
    const auto is_wide = [](const StfWord &word, const StfWord &next) { return next.begin - word.end > 1; };
    std::vector<StfText> texts;
    for (auto begin = line.begin(); begin != line.end();) {
        const auto last = std::adjacent_find(begin, line.end(), is_wide);
        texts.emplace_back(begin, last == line.end() ? last : last + 1);
        begin += std::ssize(texts.back());
    }
    return texts;
}

std::string stf_title_shape(std::string_view line)
{
    std::string shape;
    for (const char c : line)
        if (const char kind = g_ascii_isdigit(c) ? '0' : c; (kind != '0' && kind != ' ') || !shape.ends_with(kind))
            shape += kind;
    return shape;
}

// "-5", "$5", "€9,98"
static bool is_amount(std::string_view word)
{
    const std::string_view signs = word.substr(0, word.find_first_of("0123456789"));
    return signs.size() < word.size() && std::ranges::none_of(signs, [](char c) { return g_ascii_isalpha(c); });
}

// Above a table only wide blanks part texts. Each stands in the column that has its middle. Where there are pages, numbers and days stay
// with the text before them, so that no sum counts these.
void stf_divide_title(const StfParseOptions *po, std::string_view line, StfRow &row)
{
    const std::vector<StfWord> words = stf_words(line, {});
    int before = 0;
    for (const StfText text : stf_texts(words)) {
        const int begin = text.front().begin, end = text.back().end, middle = (begin + end) / 2;
        size_t column = 0;
        while (po->gap > 0 && !row.empty() && po->splitpositions[column] >= 0 && po->splitpositions[column] <= middle)
            ++column;
        if (po->has_pages && !row.empty() && std::ranges::all_of(text, is_amount, &StfWord::text)) {
            row.back().append(size_t(begin - before), ' ');
        } else {
            row.resize(std::max(column, row.size()) + 1);
        }
        row.back() += stf_text_of(text);
        before = end;
    }
}

// A word that stands in two columns belongs to that with more of it, and a number, which grows to the left, to the second one. The first
// word of a row does so only where it's a number that ends below others: a total.
static size_t column_of(const StfParseOptions *po, const StfWord &word, size_t column, bool is_first)
{
    const std::vector<int> &columns = po->splitpositions;
    while (columns[column] >= 0 && columns[column] <= word.begin)
        ++column;
    const int next = columns[column];
    if (next < 0 || next >= word.end)
        return column;
    const bool belongs_to_next = is_amount(word.text) ? !is_first || word.end == po->cells[column + 1].end
                                                      : !is_first && word.end - next > next - word.begin;
    return column + belongs_to_next;
}

// By how much a text that is too long for its column has pushed those behind it to the right: taken back, all of them begin or end below
// others, as they don't where they stand.
static int push_of(const StfParseOptions *po, size_t column, int end, std::span<const StfText> behind)
{
    constexpr int MOST = 100;
    const std::vector<int> &columns = po->splitpositions;
    if (columns[column] < 0 || end < columns[column])
        return 0;
    const auto fits = [&](const StfText &text, int push) {
        for (size_t i = column + 1; i < columns.size(); ++i)
            if (text.front().begin - push == columns[i - 1] || text.back().end - push == po->cells[i].end)
                return true;
        return false;
    };
    for (int push = 0; push < MOST; ++push)
        if (std::ranges::all_of(behind, [&](const StfText &text) { return fits(text, push); }))
            return push;
    return 0;
}

// Where a line has as many texts as there are columns, each has one, else each stands where it begins. Where wide blanks part the cells,
// a single one does so only
// - before a number that ends below others;
// - behind a text that fills its column, before what begins the next one;
// - behind a text that is too long for its column, before what has as many words as the cells below it, unless it ends the line with more
//   digits than others: "Pay to account 12345678".
void stf_divide_by_words(const StfParseOptions *po, std::string_view line, StfRow &row)
{
    constexpr size_t SHORT = 5;
    const size_t most_digits = po->last_digits > 0 ? std::max(po->last_digits, SHORT) : 0;
    const std::vector<int> &columns = po->splitpositions;
    std::vector<StfWord> words = stf_words(line, columns);
    std::vector<int> borders = columns;
    for (size_t i = 1; i < po->cells.size(); ++i) { // "2 995" may be two, each of which ends below others
        const auto may_be_two = [&](const StfWord &word) {
            return word.begin < po->cells[i - 1].end && word.end == po->cells[i].end;
        };
        if (std::ranges::any_of(words, may_be_two))
            borders.push_back(po->cells[i - 1].end + 1);
    }
    if (borders.size() > columns.size())
        words = stf_words(line, borders);
    const std::vector<StfText> texts = stf_texts(words);
    if (texts.size() == columns.size()) {
        std::ranges::transform(texts, std::back_inserter(row), stf_text_of);
        return;
    }
    const bool is_row = (po->gap == 1 ? words.size() : texts.size() * 2) > columns.size(); // no total or letterhead
    size_t column = 0;
    int before = 0; // where the last word has ended
    row.emplace_back();
    for (size_t i = 0; i < texts.size(); ++i) {
        const StfText text = texts[i];
        const int push = is_row && i > 0 ? push_of(po, column, before, std::span(texts).subspan(i)) : 0;
        for (StfWord &word : std::span(words).subspan(size_t(text.data() - words.data()))) {
            word.begin -= push;
            word.end -= push;
        }
        for (StfText rest = text; !rest.empty();) {
            const auto &[begin, end, word] = rest.front();
            const bool is_number = is_amount(word), begins_text = rest.size() == text.size();
            const bool is_behind_long = !begins_text && columns[column] >= 0 && columns[column] <= before;
            const size_t here = is_behind_long ? column + 1 : column_of(po, rest.front(), column, before == 0);
            const StfUsualCell &below = po->cells[here];
            const bool is_code = end == words.back().end && are_digits(word) && word.size() > most_digits;
            const bool begins_column =
                column == 0 || text.front().begin <= columns[column - 1]; // unlike a total's "VAT 20 %"
            const bool is_like_others = begins_column && is_number && int(rest.size()) == below.words && !is_code;
            const bool fills_column = texts.size() > 1 && begins_column && begin == columns[column] &&
                                      before + 1 == begin && is_number == (below.words > 0);
            const bool is_lined_up =
                fills_column || (is_number && std::ranges::count(rest, below.end, &StfWord::end) > 0);
            const bool begins_cell =
                here > column && (begins_text || (is_behind_long ? is_like_others : po->gap == 1 || is_lined_up));
            if (begins_cell) {
                row.resize(here + 1);
                column = here;
            }
            const StfText part = rest.first(begins_cell && is_behind_long ? rest.size() : 1);
            if (!row[column].empty())
                row[column].append(size_t(std::max(begin - before, 1)), ' ');
            row[column] += stf_text_of(part);
            before = part.back().end;
            rest = rest.subspan(part.size());
        }
    }
}
