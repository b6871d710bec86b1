/*
 * Cuts text into rows of cells, either by separators and quotes or at fixed positions, as a
 * StfParseOptions says. The parsers work on a view of the text that each step shortens from the
 * front: a row takes cells, a cell takes tokens, and next_token measures one token without moving
 * the view. Functions that read whole texts stop at the first NUL. Only stf_parse_each_row checks
 * that the text is UTF-8 before the character steps rely on it. The options are shared by all
 * steps and have to stay unchanged while a text is parsed, since quote and first bytes are worked
 * out beforehand.
 */
#include "core/file/text_parse.h"

#include "core/file/text_words.h"

#include <algorithm>
#include <array>
#include <set>

// ---- Options

StfParseOptions *stf_parse_options_new()
{
    // The caller owns the result and gives it back through stf_parse_options_free, which takes
    // null as well.
    return new StfParseOptions;
}

void stf_parse_options_free(StfParseOptions *po)
{
    delete po;
}

void stf_parse_options_set_type(StfParseOptions *parseoptions, StfParseType parsetype)
{
    g_return_if_fail(parseoptions != nullptr);
    g_return_if_fail(parsetype == PARSE_TYPE_CSV || parsetype == PARSE_TYPE_FIXED);
    parseoptions->parsetype = parsetype;
}

// Keeps the list sorted by falling length, because terminator_length takes the first match: "\r\n"
// has to be tried before "\r", or the "\n" would be left over as an empty line. Among equal
// lengths the newest comes first. A terminator added twice is listed twice.
void stf_parse_options_add_line_terminator(StfParseOptions *parseoptions, const char *terminator)
{
    g_return_if_fail(parseoptions != nullptr);
    g_return_if_fail(terminator != nullptr && *terminator != 0);
    std::vector<std::string> &list = parseoptions->terminators;
    list.insert(list.begin(), terminator);
    std::ranges::stable_sort(list, std::greater(), &std::string::size);
}

// Takes out one entry at most; a terminator that is not listed changes nothing.
void stf_parse_options_remove_line_terminator(StfParseOptions *parseoptions, const char *terminator)
{
    g_return_if_fail(parseoptions != nullptr);
    g_return_if_fail(terminator != nullptr && *terminator != 0);
    std::vector<std::string> &list = parseoptions->terminators;
    if (const auto found = std::ranges::find(list, terminator); found != list.end())
        list.erase(found);
}

// Without terminators a whole text is one line, until others are added.
void stf_parse_options_clear_line_terminator(StfParseOptions *parseoptions)
{
    g_return_if_fail(parseoptions != nullptr);
    parseoptions->terminators.clear();
}

void stf_parse_options_set_trim_spaces(StfParseOptions *parseoptions, int trim_spaces)
{
    g_return_if_fail(parseoptions != nullptr);
    parseoptions->trim_spaces = trim_spaces;
}

// Null `chars` means no single characters. The title count is dropped only when the separators
// really change, so setting the same ones again keeps it.
void stf_parse_options_csv_set_separators(StfParseOptions *parseoptions, const char *chars,
                                          const std::vector<std::string> &strings)
{
    g_return_if_fail(parseoptions != nullptr);
    // A copy, so `chars` may point into the options' own string that is overwritten below.
    const std::string letters = chars ? chars : "";
    if (letters != parseoptions->separator_chars || strings != parseoptions->separator_strings)
        parseoptions->titles = 0;
    parseoptions->separator_chars = letters;
    parseoptions->separator_strings = strings;
}

void stf_parse_options_csv_set_stringindicator(StfParseOptions *parseoptions, gunichar stringindicator)
{
    g_return_if_fail(parseoptions != nullptr);
    g_return_if_fail(stringindicator != '\0');
    parseoptions->stringindicator = stringindicator;
}

void stf_parse_options_csv_set_indicator_2x_is_single(StfParseOptions *parseoptions, bool indicator_2x)
{
    g_return_if_fail(parseoptions != nullptr);
    parseoptions->indicator_2x_is_single = indicator_2x;
}

void stf_parse_options_csv_set_duplicates(StfParseOptions *parseoptions, bool duplicates)
{
    g_return_if_fail(parseoptions != nullptr);
    parseoptions->duplicates = duplicates;
}

void stf_parse_options_fixed_splitpositions_clear(StfParseOptions *parseoptions)
{
    g_return_if_fail(parseoptions != nullptr);
    // The -1 closes the list and stands for "up to the line's end". The other functions here keep
    // it last, with the real positions rising before it.
    parseoptions->splitpositions = {-1};
    // With a gap of 0 stf_parse_each_row cuts at the positions themselves and no longer asks
    // stf_divide_by_words.
    parseoptions->gap = parseoptions->titles = 0;
}

void stf_parse_options_fixed_splitpositions_add(StfParseOptions *parseoptions, int position)
{
    g_return_if_fail(parseoptions != nullptr);
    g_return_if_fail(position >= 0);
    std::vector<int> &list = parseoptions->splitpositions;
    parseoptions->gap = parseoptions->titles = 0;
    // The search leaves out the closing -1, so `place` can be dereferenced even when no position
    // is large enough. With {5, 12, -1}, adding 8 stops at 12 and gives {5, 8, 12, -1}; adding 20
    // stops at the -1 and goes before it; adding 12 finds itself and inserts nothing. The list
    // must not be empty.
    const auto place = std::find_if(list.begin(), list.end() - 1, [&](int p) { return p >= position; });
    if (*place != position)
        list.insert(place, position);
}

void stf_parse_options_fixed_splitpositions_remove(StfParseOptions *parseoptions, int position)
{
    g_return_if_fail(parseoptions != nullptr);
    // Also protects the closing -1 from being erased.
    g_return_if_fail(position >= 0);
    std::erase(parseoptions->splitpositions, position);
    parseoptions->gap = parseoptions->titles = 0;
}

int stf_parse_options_fixed_splitpositions_count(const StfParseOptions *parseoptions)
{
    return int(parseoptions->splitpositions.size());
}

int stf_parse_options_fixed_splitpositions_nth(const StfParseOptions *parseoptions, int n)
{
    // An `n` outside the list throws std::out_of_range; a negative one does too, as it becomes a
    // huge size_t.
    return parseoptions->splitpositions.at(size_t(n));
}

// ---- Tokens

static size_t char_length(std::string_view text)
{
    // The lead byte tells the length in bytes. The minimum keeps a character that is cut off by
    // the end of the view from reaching past it. The text must not be empty.
    return std::min(text.size(), size_t(g_utf8_skip[guchar(text[0])]));
}

static std::string quote_of(const StfParseOptions *po)
{
    // g_unichar_to_utf8 writes up to six bytes and no closing NUL, hence the length from its
    // result.
    char text[6];
    return std::string(text, size_t(g_unichar_to_utf8(po->stringindicator, text)));
}

// How long the terminator is with which a text begins; 0 when there is none.
static size_t terminator_length(const StfParseOptions *po, std::string_view text)
{
    // The first match is the longest one, thanks to the order in which
    // stf_parse_options_add_line_terminator keeps the list.
    for (const std::string &terminator : po->terminators)
        if (text.starts_with(terminator))
            return terminator.size();
    return 0;
}

// Strings go before single characters: with "||" and '|' both set, "||a" gives 2. Strings are
// tried in the order given, not by length, so one that begins another has to stand after it. Gives
// 0 when no separator is there.
static size_t separator_length(const StfParseOptions *po, std::string_view text)
{
    for (const std::string &separator : po->separator_strings)
        if (!separator.empty() && text.starts_with(separator))
            return separator.size();
    const std::string_view character = text.substr(0, text.empty() ? 0 : char_length(text));
    return !character.empty() && po->separator_chars.find(character) != std::string::npos ? character.size() : 0;
}

// Gives the length in bytes of the token at the front of a text that must not be empty. Quotes are
// tried first, then terminators, then separators, so a character with two roles takes the earlier
// one.
static size_t next_token(std::string_view text, const StfParseOptions *po, const std::string &quote, StfTokenKind *kind)
{
    if (text.starts_with(quote)) {
        *kind = TOKEN_KIND_QUOTED;
        // The closing quote is sought only up to the first '\n' then, whatever the terminators
        // are.
        const std::string_view reach = po->quotes_end_with_line ? text.substr(0, text.find('\n')) : text;
        for (size_t end = reach.find(quote, quote.size()); end != std::string_view::npos;) {
            end += quote.size();
            // A quote right after the closing one makes a pair, and the search goes on behind
            // both. In "a""b" with its outer quotes the first hit is at 2, the pair ends at 4, the
            // next hit is at 5, and the length is 6. Without pairs the token would end at 3.
            if (!po->indicator_2x_is_single || !reach.substr(end).starts_with(quote))
                return end;
            end = reach.find(quote, end + quote.size());
        }
        // Without a closing quote on the line, the quote is an ordinary character and what follows
        // is read afresh.
        if (po->quotes_end_with_line) {
            *kind = TOKEN_KIND_PLAIN;
            return quote.size();
        }
        *kind = TOKEN_KIND_OPEN_QUOTE;
        return text.size();
    }
    if (const size_t length = terminator_length(po, text)) {
        *kind = TOKEN_KIND_LINE_END;
        return length;
    }
    if (const size_t length = separator_length(po, text)) {
        *kind = TOKEN_KIND_SEPARATOR;
        return length;
    }
    *kind = TOKEN_KIND_PLAIN;
    return char_length(text);
}

size_t stf_parse_next_token(std::string_view text, const StfParseOptions *parseoptions, StfTokenKind *kind)
{
    g_return_val_if_fail(parseoptions != nullptr, 0);
    g_return_val_if_fail(!text.empty(), 0);
    return next_token(text, parseoptions, quote_of(parseoptions), kind);
}

namespace
{

// The bytes with which anything but an ordinary character may begin. Most text has none of them and is taken in one go.
class Stops {
public:
    explicit Stops(const std::vector<std::string> &texts) { add(texts); }
    void add(const std::vector<std::string> &texts)
    {
        for (const std::string &text : texts)
            if (!text.empty())
                stops[guchar(text[0])] = true;
    }
    void add_chars(const std::string &chars)
    {
        for (const char *c = chars.c_str(); *c; c = g_utf8_next_char(c))
            stops[guchar(*c)] = true;
    }
    // A hit only may begin something, as the first byte is all that is compared; callers still
    // have to ask next_token or terminator_length. Gives the text's size where nothing is found.
    // Going byte by byte is enough, since in UTF-8 a lead byte never occurs inside a character.
    size_t find(std::string_view text, size_t from) const
    {
        while (from < text.size() && !stops[guchar(text[from])])
            ++from;
        return from;
    }

private:
    std::array<bool, 256> stops = {};
};

// What the options say, worked out once for a whole text.
struct Grammar {
    explicit Grammar(const StfParseOptions *options)
        : po(options), quote(quote_of(options)), line_ends(options->terminators), stops(options->terminators)
    {
        stops.add(options->separator_strings);
        stops.add_chars(options->separator_chars + quote);
    }
    // Borrowed: the options have to outlive the Grammar.
    const StfParseOptions *po;
    std::string quote;
    // `line_ends` is for lines, where quotes and separators mean nothing; `stops` has their first
    // bytes as well.
    Stops line_ends, stops;
};

} // namespace

// ---- Cells

static void trim(const StfParseOptions *po, std::string &cell)
{
    size_t start = 0, end = cell.size();
    if (po->trim_spaces & STF_TRIM_LEADING)
        while (start < end && g_unichar_isspace(g_utf8_get_char(cell.c_str() + start)))
            start = size_t(g_utf8_next_char(cell.c_str() + start) - cell.c_str());
    if (po->trim_spaces & STF_TRIM_TRAILING)
        while (end > start) {
            const char *last = g_utf8_prev_char(cell.c_str() + end);
            if (!g_unichar_isspace(g_utf8_get_char(last)))
                break;
            end = size_t(last - cell.c_str());
        }
    // The tail goes first, because erasing the front would shift `end`. In a cell of blanks alone
    // `start` has already reached `end`, and nothing remains.
    cell.erase(end);
    cell.erase(0, start);
}

// What stands between quotes. Where two quote characters mean one, they are always in pairs here.
static void append_quoted(const Grammar &grammar, std::string &cell, std::string_view text)
{
    if (grammar.po->indicator_2x_is_single)
        for (size_t at; (at = text.find(grammar.quote)) != std::string_view::npos;) {
            // Of each pair one quote is copied and both are skipped: a""b first gives a" and
            // leaves b.
            cell += text.substr(0, at + grammar.quote.size());
            text.remove_prefix(std::min(at + 2 * grammar.quote.size(), text.size()));
        }
    cell += text;
}

// Ditto marks take neither the rows below them nor the cells beside them. A text of several lines is closed, and no word follows;
// where tabs part the cells, none stands in it, nor does one begin with a tab.
static bool is_quoted_text(const StfParseOptions *po, std::string_view text, std::string_view rest)
{
    // `text` still has its quotes here. Tabs count as parting the cells only where they come first
    // among the separator characters.
    const bool has_tabs = po->separator_chars.starts_with('\t');
    if (text.find_first_of("\r\n") == text.npos)
        return !(has_tabs && text.substr(1).starts_with('\t'));
    // Any byte from 0x80 up belongs to a character outside ASCII and is taken for a letter.
    const bool goes_on = !rest.empty() && (g_ascii_isalnum(rest[0]) || guchar(rest[0]) >= 0x80);
    const bool is_blank = text.find_first_not_of("\"\r\n") == text.npos; // from the end of a row to the next one
    return !goes_on && !(has_tabs && (is_blank || text.find('\t') != text.npos));
}

// Within a cell every line ends alike, whichever program has written it.
static void unify_line_ends(std::string &cell)
{
    // "\r\n" shrinks to one "\n" and a lone "\r" is swapped for one, so "a\r\nb\rc" becomes
    // "a\nb\nc".
    for (size_t at = 0; (at = cell.find('\r', at)) != std::string::npos; ++at)
        cell.replace(at, cell.compare(at, 2, "\r\n") == 0 ? 2 : 1, "\n");
}

// `separator`: with which the cell has ended; empty where the row has.
static std::string take_csv_cell(const Grammar &grammar, std::string_view &text, std::string_view &separator)
{
    const StfParseOptions *po = grammar.po;
    const size_t quote = grammar.quote.size();
    std::string cell;
    separator = {};
    bool after_quotes = false;
    // Quotes open only where the cell has nothing but blanks so far, or directly behind other
    // quotes. Elsewhere they are part of the text.
    const auto may_open = [&] { return after_quotes || cell.find_first_not_of(" \t") == std::string::npos; };
    for (bool ended = false; !ended;) {
        const size_t plain = grammar.stops.find(text, 0);
        cell += text.substr(0, plain);
        // Plain text behind the closing quote ends the chance for another quoted part.
        after_quotes &= plain == 0;
        text.remove_prefix(plain);
        if (text.empty())
            break;
        StfTokenKind kind;
        size_t length = next_token(text, po, grammar.quote, &kind);
        // A refused quote counts as one plain character, and the text behind it is read again.
        // With commas, 27",5" would otherwise swallow the separator; so it gives the cells 27" and
        // 5".
        if (kind == TOKEN_KIND_OPEN_QUOTE ||
            (kind == TOKEN_KIND_QUOTED &&
             !(may_open() && is_quoted_text(po, text.substr(0, length), text.substr(length))))) { // 27" opens none
            kind = TOKEN_KIND_PLAIN;
            length = quote;
        }
        after_quotes = kind == TOKEN_KIND_QUOTED;
        switch (kind) {
        case TOKEN_KIND_PLAIN:
        case TOKEN_KIND_OPEN_QUOTE:
            cell += text.substr(0, length);
            break;
        case TOKEN_KIND_QUOTED:
            append_quoted(grammar, cell, text.substr(quote, length - 2 * quote));
            break;
        case TOKEN_KIND_LINE_END:
            // The `continue` also skips the remove_prefix below, so the terminator is still there
            // for take_csv_row to find.
            ended = true;
            continue; // it belongs to the line
        case TOKEN_KIND_SEPARATOR:
            ended = true;
            // A view into the caller's data, from which stf_parse_take_record works out the
            // offset.
            separator = text.substr(0, length);
            break;
        }
        text.remove_prefix(length);
    }
    // Swallows the rest of a run, so "a;;;b" gives two cells; `separator` stays the first of the
    // run. Terminators are asked first, lest a character that is also a separator carry the cell
    // over into the next row.
    if (po->duplicates)
        while (!text.empty() && !terminator_length(po, text) && separator_length(po, text))
            text.remove_prefix(separator_length(po, text));
    trim(po, cell);
    unify_line_ends(cell);
    return cell;
}

// Takes a row with its terminator, and gives its text without that.
template <typename Handler>
static std::string_view take_csv_row(const Grammar &grammar, std::string_view &data, const Handler &handle_cell)
{
    const StfParseOptions *po = grammar.po;
    const std::string_view begin = data;
    // Blanks that line up the columns may stand before the first one, too.
    while (po->duplicates && po->trim_spaces & STF_TRIM_LEADING && data.starts_with(' ') && separator_length(po, data))
        data.remove_prefix(separator_length(po, data));
    size_t terminator = 0;
    std::string_view separator;
    // An empty line gives no cells, and a separator right before the line's end adds no empty one.
    // `terminator` stays 0 where the data ends without one.
    while (!data.empty() && !(terminator = terminator_length(po, data))) {
        std::string cell = take_csv_cell(grammar, data, separator);
        handle_cell(std::move(cell), separator);
    }
    // Measured before the terminator is removed. Leading blanks, quotes and separators are still
    // in this text.
    const std::string_view text = begin.substr(0, begin.size() - data.size());
    data.remove_prefix(terminator);
    return text;
}

// Takes a line, and gives it without its terminator.
static std::string_view take_line(const StfParseOptions *po, const Stops &line_ends, std::string_view &data)
{
    size_t end = line_ends.find(data, 0), terminator = 0;
    // A stop that turns out to be no terminator is stepped over. With "\r\n" alone, "a\rb\r\nc"
    // stops at 1, goes on to 3, and gives "a\rb" with "c" left.
    while (end < data.size() && !(terminator = terminator_length(po, data.substr(end))))
        end = line_ends.find(data, end + 1);
    const std::string_view line = data.substr(0, end);
    data.remove_prefix(end + terminator);
    return line;
}

// Each cell ends at its split position, which counts from the line's start; the last one takes what is left.
static void divide_fixed_line(const StfParseOptions *po, std::string_view line, StfRow &row)
{
    // `row` must come in empty, as its size picks the split position. Positions count characters,
    // not bytes, and `position` runs on from cell to cell: {3, 5, -1} cuts "abcdefg" into "abc",
    // "de" and "fg". A short line gives fewer cells.
    for (int position = 0; !line.empty();) {
        const int end = row.size() < po->splitpositions.size() ? po->splitpositions[row.size()] : -1;
        size_t length = end < 0 ? line.size() : 0;
        for (; length < line.size() && position < end; ++position)
            length += char_length(line.substr(length));
        trim(po, row.emplace_back(line.substr(0, length)));
        line.remove_prefix(length);
    }
}

static std::string_view to_first_nul(std::string_view data)
{
    return data.substr(0, data.find('\0'));
}

static bool stf_parse_options_valid(const StfParseOptions *po)
{
    g_return_val_if_fail(po != nullptr, false);
    if (po->parsetype == PARSE_TYPE_CSV && po->stringindicator == '\0') {
        g_warning("STF: Cannot have \\0 as string indicator");
        return false;
    }
    if (po->parsetype == PARSE_TYPE_FIXED && po->splitpositions.empty()) {
        g_warning("STF: No splitpositions in struct");
        return false;
    }
    return true;
}

// Hands over one row after another until the handler gives false. The result is false only for
// unusable options or text that is not UTF-8; stopping early or dropping rows still gives true.
bool stf_parse_each_row(StfParseOptions *parseoptions, std::string_view data,
                        const std::function<bool(StfRow &row)> &handler)
{
    g_return_val_if_fail(parseoptions != nullptr, false);
    g_return_val_if_fail(stf_parse_options_valid(parseoptions), false);
    data = to_first_nul(data);
    g_return_val_if_fail(g_utf8_validate(data.data(), gssize(data.size()), nullptr), false);
    const Grammar grammar(parseoptions);
    // People choose among more columns than a sheet has, and are told of those for which there is no room.
    const size_t most_cells = parseoptions->columns.size() + 4 * SHEET_MAX_COLS;
    std::set<std::string> titles;
    StfRow row;
    for (int count = 1; !data.empty(); ++count) {
        if (count > SHEET_MAX_ROWS) {
            // Line ends left over at the limit are no loss, so neither the warning nor
            // `rows_dropped` is due.
            if (data.find_first_not_of("\r\n") == data.npos) // nothing but empty lines
                break;
            g_warning("Too many rows in data to parse: %d", count);
            parseoptions->rows_dropped = true;
            break;
        }
        // The handler may have moved the row away; clearing brings it back to a known state.
        row.clear();
        if (count <= parseoptions->titles) {
            const std::string_view line = take_line(parseoptions, grammar.line_ends, data);
            stf_divide_title(parseoptions, line, row);
            // Keeps the shapes of the titles, by which the same lines are known again further down
            // in fixed text.
            if (parseoptions->has_pages)
                titles.insert(stf_title_shape(line));
        } else if (parseoptions->parsetype == PARSE_TYPE_CSV) {
            take_csv_row(grammar, data, [&](std::string &&cell, std::string_view) {
                // Cells beyond the limit are still parsed but not kept, so that the next row
                // begins at the right place.
                if (row.size() < most_cells)
                    row.push_back(std::move(cell));
            });
        } else {
            const std::string_view line = take_line(parseoptions, grammar.line_ends, data);
            const bool is_title = !titles.empty() && titles.contains(stf_title_shape(line)); // of another page
            if (parseoptions->gap > 0 && is_title)
                stf_divide_title(parseoptions, line, row);
            else if (parseoptions->gap > 0 && !line.empty())
                stf_divide_by_words(parseoptions, line, row);
            else
                divide_fixed_line(parseoptions, line, row);
        }
        if (!handler(row))
            break;
    }
    return true;
}

// Gives an empty list when the options or the text are refused, just as for empty data. The limit
// is checked after a row has been stored.
std::vector<StfRow> stf_parse_general(StfParseOptions *po, std::string_view data, int max_rows)
{
    std::vector<StfRow> rows;
    stf_parse_each_row(po, data, [&](StfRow &row) {
        rows.push_back(std::move(row));
        return int(rows.size()) < max_rows;
    });
    return rows;
}

StfRecord stf_parse_take_record(const StfParseOptions *po, std::string_view &data)
{
    StfRecord record;
    // take_csv_row moves `data` on, so the start is kept to count the separators' byte offsets
    // from. "a,b\nc" gives the text "a,b" and the offset 1, and leaves "c".
    const char *begin = data.data();
    record.text = take_csv_row(Grammar(po), data, [&](const std::string &, std::string_view separator) {
        if (!separator.empty())
            record.separators.push_back(size_t(separator.data() - begin));
    });
    // A last separator with only blanks from there to the end parts nothing. "a b  " with blanks
    // as separators has offsets 1 and 3, and 3 is dropped.
    if (po->duplicates && !record.separators.empty() &&
        record.text.find_first_not_of(' ', record.separators.back()) == record.text.npos)
        record.separators.pop_back();
    return record;
}

// ---- Lines

void stf_parse_each_line(const StfParseOptions *po, std::string_view data, int max_lines,
                         const std::function<void(std::string_view line)> &handler)
{
    // Quotes have no meaning for lines: a terminator between quotes ends a line here, though it
    // may not end a row.
    const Stops line_ends(po->terminators);
    data = to_first_nul(data);
    for (int number = 1; !data.empty() && number < max_lines; ++number)
        handler(take_line(po, line_ends, data));
}

std::vector<StfRow> stf_parse_lines(const StfParseOptions *po, std::string_view data, int max_lines, bool with_numbers)
{
    std::vector<StfRow> rows;
    stf_parse_each_line(po, data, max_lines, [&](std::string_view line) {
        StfRow &row = rows.emplace_back();
        // The new row is already counted, so numbers begin at 1.
        if (with_numbers)
            row.push_back(std::to_string(rows.size()));
        row.emplace_back(line);
    });
    return rows;
}

size_t stf_parse_find_line(const StfParseOptions *po, std::string_view data, int line)
{
    const Stops line_ends(po->terminators);
    data = to_first_nul(data);
    std::string_view rest = data;
    for (; line > 0 && !rest.empty(); --line)
        take_line(po, line_ends, rest);
    return data.size() - rest.size();
}
