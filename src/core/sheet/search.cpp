/*
 * Finds and replaces text in cells, formulas, their results and comments. A request has to pass
 * search_replace_verify first, which compiles the pattern that all matching relies on and checks
 * the groups of the new text. Collecting gives positions in search order, each once; a position is
 * then tested for its contents, its value and its comment. Numbers take the longest path, because
 * one may be found as it was entered, as bare digits or as it is shown. Replacing works out the
 * new text and leaves the writing to the caller.
 */
#include "core/sheet/search.h"

#include "base/text.h"
#include "core/format/format_parts.h"
#include "core/format/format_render.h"
#include "core/format/quantity.h"
#include "core/format/recognise.h"
#include "core/format/typed_digits.h"
#include "core/formula/eval_pos.h"
#include "core/formula/range_text.h"
#include "core/formula/typed_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_object.h"
#include "core/style/sheet_style.h"
#include "core/workbook/protection.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <tuple>
#include <unordered_map>

// ---- The request

static std::string with_blanks(std::string text, std::string_view blank)
{
    // The kind that equals `blank` is skipped, as it would be replaced by itself. With an empty
    // `blank` the position stays where the gap has closed, and the next search goes on from there.
    for (const std::string_view space : SPACES)
        for (size_t at = 0; space != blank && (at = text.find(space, at)) != text.npos; at += blank.size())
            text.replace(at, space.size(), blank);
    return text;
}

// A blank stands for any kind of them, as what was copied from another program may have, and so does an apostrophe: some countries
// write one between thousands that keyboards lack.
static std::string quoted(const std::string &text, OvRegFlags flags)
{
    static constexpr std::pair<char, std::string_view> any_kind[] = {{' ', "[ \u00a0\u2009\u202f]"},
                                                                     {'\'', "['\u2019]"}};
    std::string pattern;
    // All blanks become plain ones first, so that one class for the plain one covers them.
    quadrel_regexp_quote(pattern, with_blanks(text, " ").c_str(), flags);
    // Each class contains its own mark, so `at` has to jump over the whole class, or the loop
    // would find the same mark for ever.
    for (const auto &[mark, any] : any_kind)
        for (size_t at = 0; (at = pattern.find(mark, at)) != pattern.npos; at += any.size())
            pattern.replace(at, 1, any);
    return pattern;
}

static bool compile(SearchReplace &sr, bool repl)
{
    const OvRegFlags flags = sr.ignore_case ? OV_REG_ICASE : OvRegFlags();
    const std::string pattern = sr.is_regexp ? sr.search_text : quoted(sr.search_text, flags);
    // A pattern's new text without $ and backslash can be put in as it stands. `repl` is asked
    // first, because a mere search may have no new text.
    sr.plain_replace = !sr.is_regexp || (repl && sr.replace_text->find_first_of("$\\") == std::string::npos);
    return ov_regcomp(&sr.comp_search, pattern.c_str(), flags) == OV_REG_NOERROR;
}

// What is wrong with the groups and backslashes of the new text, or null.
static const char *fault_in_replacement(const SearchReplace &sr)
{
    const std::string &text = *sr.replace_text;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '$' && text[i] != '\\')
            continue;
        // Reading by way of c_str() gives a 0 behind the last character, which is a fault after
        // either mark. Both characters are used up here, so a $ behind a backslash starts no
        // group.
        const char next = text.c_str()[++i];
        if (text[i - 1] == '\\' && !next)
            return _("Invalid trailing backslash in replacement.");
        if (text[i - 1] == '$' && (next < '1' || next > '9' || unsigned(next - '0') > sr.comp_search.re_nsub))
            return _("Invalid $-specification in replacement.");
    }
    return nullptr;
}

std::optional<std::string> search_replace_verify(SearchReplace &sr, bool repl)
{
    if (sr.search_text.empty())
        return _("Search string must not be empty.");
    // compile and fault_in_replacement read the new text without asking, so it has to be there by
    // then.
    if (repl && !sr.replace_text)
        return _("Replacement string must be set.");
    if (sr.scope == SRS_RANGE) {
        if (sr.range_text.empty())
            return _("You must specify a range to search.");
        const std::vector<OwnedValue> ranges = global_range_list_parse(sr.curr_sheet, sr.range_text.c_str());
        const auto is_elsewhere = [&](const OwnedValue &range) {
            return range_is_elsewhere(range.get(), sr.curr_sheet);
        };
        // A search may look at ranges elsewhere; a replacement may not.
        if (ranges.empty() || (repl && std::ranges::any_of(ranges, is_elsewhere)))
            return _("The search range is invalid.");
    }
    if (!compile(sr, repl))
        return _("Invalid search pattern.");
    if (repl && !sr.plain_replace)
        if (const char *fault = fault_in_replacement(sr))
            return fault;
    return std::nullopt;
}

// ---- One text

// `is_number`: all digits are one word, whatever stands between them: "180" isn't in 2,180.00, but in 180.00.
static bool is_whole_word(std::string_view text, const OvRegmatch &match, bool is_number)
{
    static constexpr char digits[] = "0123456789";
    const std::string_view before = text.substr(0, size_t(match.start)), behind = text.substr(size_t(match.end)),
                           found = text.substr(before.size(), size_t(match.end - match.start));
    if (is_number && found.find_first_of(digits) != found.npos) {
        // Zeros behind the decimal separator don't count: 180 is whole in 180.00, but not in
        // 180.50, where the 5 is found.
        const char *others = behind.starts_with(format_get_decimal()) ? digits + 1 : digits;
        if (before.find_first_of(digits) != before.npos || behind.find_first_of(others) != behind.npos)
            return false;
    }
    const auto is_word = text_is_in_word;
    // An empty match is no word. The neighbours are looked at only where there are any, as
    // stepping back from the start would leave the text.
    return !found.empty() && !(match.start && is_word(g_utf8_prev_char(found.data()))) &&
           !(!behind.empty() && is_word(behind.data()));
}

// Who looks for "250.00" or "0 €" has written a whole amount, and doesn't mean the end of 1,250.00 or 10 €.
static bool is_meant(const SearchReplace &sr, std::string_view text, const OvRegmatch &match, bool is_number)
{
    const std::string &wanted = sr.search_text;
    const bool begins_number =
        !sr.is_regexp && g_ascii_isdigit(wanted[0]) && wanted.find_first_not_of("0123456789") != wanted.npos;
    // In "1,250.00" the first digit is at 0 and "250.00" at 2, so that isn't meant. A plain "250"
    // consists of digits alone and skips this test.
    if (is_number && begins_number && text.find_first_of("0123456789") < size_t(match.start))
        return false;
    return !sr.match_words || is_whole_word(text, match, is_number);
}

static bool find(const SearchReplace &sr, std::string_view text, size_t from, std::vector<OvRegmatch> &groups)
{
    // Later calls get the whole text with an offset, and the groups still count from its
    // beginning. A pattern that gave up is taken for no match, without a warning.
    const OvRegError result = from == 0 ? ov_regexec(&sr.comp_search, text.data(), groups.size(), groups.data())
                                        : ov_regexec_next(&sr.comp_search, text, from, groups.size(), groups.data());
    if (result != OV_REG_NOERROR && result != OV_REG_NOMATCH && !sr.comp_search.gave_up)
        g_warning("Unexpected error code from regexec: %d.", result);
    return result == OV_REG_NOERROR;
}

bool search_match_string(const SearchReplace &sr, const char *text, bool is_number)
{
    g_return_val_if_fail(sr.comp_search.pattern, false);
    const std::string_view whole = text; // which ends in a 0
    std::vector<OvRegmatch> match(1);
    size_t from = 0;
    while (find(sr, whole, from, match)) {
        if (is_meant(sr, whole, match[0], is_number))
            return true;
        // An empty match at the very end leaves no character to step over.
        if (!text[match[0].start])
            return false;
        // Goes on one character behind the start, not behind the end, since matches may overlap:
        // as a whole word, "a a" fails at 1 in "ba a a", but is right at 3.
        from = g_utf8_next_char(text + match[0].start) - text;
    }
    return false;
}

// The new text with the groups of this match.
static std::string replacement(const SearchReplace &sr, const char *text, const std::vector<OvRegmatch> &groups)
{
    if (sr.plain_replace)
        return *sr.replace_text;
    std::string result;
    for (const char *p = sr.replace_text->c_str(); *p; ++p)
        if (*p == '$') {
            // Relies on fault_in_replacement: behind the $ stands the digit of a group that
            // exists, so the index stays within `groups`.
            const OvRegmatch &group = groups[*++p - '0'];
            // A group that took no part in the match has a negative start and adds nothing.
            if (group.start >= 0)
                result.append(text + group.start, text + group.end);
        } else {
            result += *p == '\\' ? *++p : *p;
        }
    return result;
}

// In capitals when all letters of `model` are, with capital initials when all its words have them.
static std::string in_case_of(std::string_view model, std::string text)
{
    bool any_letter = false, all_upper = true, capitalised = true, in_word = false;
    // `model` lies within a longer text, so its size has to end the loop, not a 0.
    for (const char *p = model.data(); p < model.data() + model.size(); p = g_utf8_next_char(p)) {
        const gunichar c = g_utf8_get_char(p);
        const bool is_letter = g_unichar_isalpha(c);
        if (is_letter) {
            any_letter = true;
            all_upper &= bool(g_unichar_isupper(c));
            capitalised &= in_word ? g_unichar_islower(c) : g_unichar_isupper(c);
        }
        in_word = is_letter;
    }
    if (!any_letter)
        return text;
    // Asked before the initials, since a lone "A" passes both tests: it turns "bc" into "BC".
    if (all_upper)
        return OwnedText(g_utf8_strup(text.c_str(), -1)).get();
    return capitalised ? qdl_utf8_strcapital(text) : text;
}

// Copies what lies between the matches and replaces those that are meant. `pieces` gets the place
// and length of each in the old text, then the length of the new piece. No result means that
// nothing was replaced, which isn't the same as a text that has become empty.
std::optional<std::string> search_replace_string(const SearchReplace &sr, const char *text,
                                                 std::vector<ReplacedPiece> *pieces, bool is_number)
{
    g_return_val_if_fail(sr.comp_search.pattern, std::nullopt);
    g_return_val_if_fail(sr.replace_text, std::nullopt);
    const std::string_view whole = text;
    std::vector<OvRegmatch> groups(sr.comp_search.re_nsub + 1);
    std::string result;
    size_t done = 0; // what stands before is in the result
    size_t from = 0;
    bool replaced = false;
    while (find(sr, whole, from, groups)) {
        const OvRegmatch match = groups[0];
        if (!is_meant(sr, whole, match, is_number)) {
            if (!text[match.start])
                break;
            // `done` stays behind, so what is passed over here gets copied before the next
            // replacement or at the end.
            from = g_utf8_next_char(text + match.start) - text;
            continue;
        }
        std::string piece = replacement(sr, text, groups);
        if (sr.preserve_case)
            piece = in_case_of({text + match.start, size_t(match.end - match.start)}, std::move(piece));
        result.append(text + done, text + match.start) += piece;
        if (pieces)
            pieces->push_back({size_t(match.start), size_t(match.end - match.start), piece.size()});
        done = from = match.end;
        replaced = true;
        // An empty match would be found at the same place again, so it is the last one.
        if (match.start == match.end || !text[from])
            break;
    }
    if (!replaced)
        return std::nullopt;
    return result + (text + done);
}

// ---- Where to look

// `function(sheet, range)` for all of which the request speaks. Ranges may overlap.
static void each_part(const SearchReplace &sr, const Sheet *sheet, auto &&function)
{
    const std::vector<Sheet *> &sheets = sheet->workbook->sheets;
    if (sr.scope == SRS_SHEET)
        return function(const_cast<Sheet *>(sheet), whole_sheet);
    if (sr.scope == SRS_WORKBOOK) {
        for (Sheet *each : sheets)
            function(each, whole_sheet);
        return;
    }
    // References are read as seen from the request's current sheet, whatever `sheet` is.
    EvalPos here;
    eval_pos_init_sheet(&here, sr.curr_sheet);
    for (const OwnedValue &value : global_range_list_parse(sr.curr_sheet, sr.range_text.c_str())) {
        Sheet *first, *last;
        Range range;
        rangeref_normalize(&value->v_range, &here, &first, &last, &range);
        // A reference over several sheets may name the later one first. All between them are
        // taken, from the workbook they belong to.
        const auto [from, to] = std::minmax(first->index_in_wb, last->index_in_wb);
        for (int i = from; i <= to; ++i)
            function(first->workbook->sheets[size_t(i)], range);
    }
}

// `function(cells)` for parts of fillings in which all cells match.
static void each_filled_match(const SearchReplace &sr, Sheet *sheet, const Range &range, auto &&function)
{
    for (const auto &[filled, constant] : sheet_fillings(sheet, range))
        sheet_style_each_piece(sheet, &filled, [&](const QdlStyle *, const Range &piece) { // whose format they share
            Range alike;
            // A piece of one style may reach beyond the filling, so it is cut to that. Then value
            // and format are the same throughout, and the first cell answers for all.
            range_intersection(&alike, &piece, &filled);
            if (SearchReplaceCellResult result; search_replace_cell(sr, {alike.start, sheet, nullptr}, false, result))
                function(alike);
        });
}

// The first so many of them.
static void add_filled_matches(std::vector<EvalPos> &cells, const SearchReplace &sr, Sheet *sheet, const Range &range,
                               size_t most)
{
    std::vector<CellPos> first;
    const auto cut = [&] {
        const auto place = [&](const CellPos &pos) {
            return sr.by_row ? std::pair(pos.row, pos.col) : std::pair(pos.col, pos.row);
        };
        if (first.size() <= most)
            return;
        // This brings the right positions to the front, but in no order; put_in_order sorts them
        // later.
        std::ranges::nth_element(first, first.begin() + ptrdiff_t(most), {}, place);
        first.resize(most);
    };
    each_filled_match(sr, sheet, range, [&](const Range &alike) {
        // Within a column, cells come from the top down in both orders, so no more than `most` of
        // one part can be among the first. This relies on parts that are one column wide.
        const size_t count = std::min(size_t(range_height(&alike)), most);
        for (int i = 0; i < int(count); ++i)
            first.push_back({alike.start.col, alike.start.row + i});
        // Cuts now and then, so that the list stays short: with `most` at 100, once it has at
        // least 404 positions.
        if (first.size() / 4 > most)
            cut();
    });
    cut();
    for (const CellPos &pos : first)
        cells.push_back({pos, sheet, nullptr});
}

// Sheets by name, and each position once: ranges may overlap, and name sheets of several workbooks.
static void put_in_order(std::vector<EvalPos> &cells, bool by_row)
{
    std::vector<Sheet *> sheets;
    for (const EvalPos &ep : cells)
        if (sheets.empty() || sheets.back() != ep.sheet)
            sheets.push_back(ep.sheet);
    // The pointer tells apart sheets whose names have equal keys, and brings repeated ones side by
    // side, as unique needs them.
    std::ranges::sort(sheets, {}, [](Sheet *s) { return std::tie(s->name_unquoted_collate_key, s); });
    const auto repeated = std::ranges::unique(sheets);
    sheets.erase(repeated.begin(), repeated.end());
    std::unordered_map<const Sheet *, uint64_t> rank;
    for (size_t i = 0; i < sheets.size(); ++i)
        rank[sheets[i]] = i;

    // Sheet, major and minor index in one number, which sorts a million cells quickly.
    std::vector<uint64_t> keys;
    keys.reserve(cells.size());
    for (const EvalPos &ep : cells) {
        const auto col = uint64_t(ep.eval.col), row = uint64_t(ep.eval.row);
        // By row, rank 1, row 2 and column 3 give 1 << 32 | 2 << 16 | 3, which is read back below
        // as major 2 and minor 3. Rows and columns have to be below 65536, or they would run into
        // each other.
        keys.push_back(rank[ep.sheet] << 32 | (by_row ? row << 16 | col : col << 16 | row));
    }
    std::ranges::sort(keys);
    keys.erase(std::ranges::unique(keys).begin(), keys.end());
    cells.clear();
    for (const uint64_t key : keys) {
        const int major = int(key >> 16 & 0xffff), minor = int(key & 0xffff);
        cells.push_back({by_row ? CellPos{minor, major} : CellPos{major, minor}, sheets[key >> 32], nullptr});
    }
}

// `most_filled`: of fillings only so many, and only those that match.
static std::vector<EvalPos> collect(const SearchReplace &sr, const Sheet *sheet, std::optional<size_t> most_filled)
{
    std::vector<EvalPos> cells;
    each_part(sr, sheet, [&](Sheet *part, const Range &range) {
        const auto add = [&](const Cell *cell) {
            if (sr.scope != SRS_RANGE || !cell_is_empty(cell))
                cells.push_back({cell->pos, part, nullptr});
        };
        if (most_filled) {
            sheet_each_record(part, range, add);
            add_filled_matches(cells, sr, part, range, *most_filled);
        } else {
            sheet_look_at_cells(part, range, add);
        }
        if (part->sheet_objects.empty())
            return;
        // A comment may sit on a cell that the walk above didn't give, so it adds its own
        // position. put_in_order drops those that are there already.
        for (const SheetObject *comment : sheet_objects_get(part, &range, cell_comment_get_type())) {
            const CellPos &pos = comment->anchor.cell_bound.start;
            if (sr.scope != SRS_RANGE || !sheet_is_cell_empty(part, pos.col, pos.row))
                cells.push_back({pos, part, nullptr});
        }
    });
    put_in_order(cells, sr.by_row);
    return cells;
}

std::vector<EvalPos> search_collect_cells(const SearchReplace &sr, Sheet *sheet)
{
    return collect(sr, sheet, std::nullopt);
}

// Stored cells come untested, those of fillings only where they match, so the caller still has to
// test each position.
std::vector<EvalPos> search_collect_candidates(const SearchReplace &sr, const Sheet *sheet, size_t most_filled)
{
    return collect(sr, sheet, most_filled);
}

uint64_t search_count_filled_matches(const SearchReplace &sr, const Sheet *sheet)
{
    uint64_t count = 0;
    each_part(sr, sheet, [&](Sheet *part, const Range &range) {
        // Adds up heights without listing any position, so the size of a filling doesn't matter.
        each_filled_match(sr, part, range, [&](const Range &alike) { count += uint64_t(range_height(&alike)); });
    });
    return count;
}

// ---- One cell

// 7.5% and 12.50 kg, but no 12/24/2026.
static bool is_one_number(const Cell *cell)
{
    return cell_is_number(cell) && cell->value->type != VALUE_BOOLEAN &&
           !style_format_is_date_or_time(cell_get_format(cell));
}

// As it is seen: "$1,234.50" for 1234.5. The blanks between its digits may be left out, or all but the `digits`, where it has such.
static bool matches_shown_number(const SearchReplace &sr, const Cell *cell, const std::string &digits)
{
    const std::string seen = cell_get_shown_text(cell);
    const bool is_number = is_one_number(cell);
    // Without its blanks, "1 250 kg" is found by 1250, too. Empty `digits` are skipped, as a
    // pattern that matches an empty text would be found there.
    return search_match_string(sr, seen.c_str(), is_number) ||
           search_match_string(sr, with_blanks(seen, "").c_str(), is_number) ||
           (!digits.empty() && search_match_string(sr, digits.c_str(), is_number));
}

// The day in which the year that was searched is replaced, as "2.1.27" for "2.1.26"; empty where it has another one.
static std::optional<std::string> replace_year(const SearchReplace &sr, const Cell *cell)
{
    constexpr size_t YEAR = 4;
    StyleFormat *const look = cell_get_format(cell);
    if (sr.search_text.size() != YEAR || !are_digits(sr.search_text) || !style_format_is_date(look))
        return {};
    // In this form the year is the one place with four digits in a row, so the search can't hit
    // the month or the day.
    const OwnedFormat whole(style_format_new_XL("yyyy-mm-dd", false));
    const QdlDateConventions *date_conv = cell_date_conv(cell);
    const std::string text = format_value(whole.get(), cell->value, nullptr, -1, date_conv);
    const auto changed = search_replace_string(sr, text.c_str(), nullptr, true);
    // When the changed text can't be read as a day, there is no result.
    const OwnedValue day(changed ? format_match_number(changed->c_str(), whole.get(), date_conv) : nullptr);
    if (!day)
        return {};
    const double before = value_get_as_float(cell->value);
    // The day alone has lost the time, which is added again: 46023.75, moved on by a year to
    // 46388, ends as 46388.75.
    const OwnedValue moment(value_new_float(value_get_as_float(day.get()) + before - std::floor(before)));
    value_set_fmt(moment.get(), look);
    return number_get_entered_text(moment.get(), mstyle_get_format(cell_get_mstyle(cell)), date_conv);
}

// A constant number has other looks than the one in which it is entered: "5/1" may be seen as "5/1/2026", and $1,200.00 is typed
// as 1200. `text`, the new one, is made in such a look where there is none yet, or where it would be no number any more.
static void replace_in_other_looks(const SearchReplace &sr, const Cell *cell, const std::string &entered,
                                   const std::string &bare, std::optional<std::string> &text)
{
    // Tries one look and sets `text` if that works. `sign` is a minus that the look itself lacks.
    const auto replace_in = [&](const std::string &look, bool is_day, const std::string &sign = "") {
        std::vector<ReplacedPiece> parts;
        const std::optional<std::string> changed = search_replace_string(sr, look.c_str(), &parts, is_one_number(cell));
        const auto is_mark = [&](const ReplacedPiece &part) { // nobody typed the "." of 1.250, or its "%"
            return look.substr(part.place, part.removed).find_first_of("0123456789") == look.npos;
        };
        if (!changed || (!is_day && std::ranges::any_of(parts, is_mark)))
            return;
        const bool is_whole = parts.size() == 1 && parts[0].removed == look.size();
        const bool becomes_day = !bare.empty() && cell_reads_as_number(cell, *changed, true); // "5-7" for "$5"
        // A number with its sign is the best result. Otherwise the change is taken without the
        // sign if it reads as a number, or if the whole look was replaced by something that
        // doesn't read as a day.
        if (cell_reads_as_number(cell, sign + *changed, is_day))
            text = sign + *changed;
        else if ((is_whole && !becomes_day) || cell_reads_as_number(cell, *changed, is_day))
            text = changed; // nobody means its look who takes the "-" out of telephone numbers
    };
    static constexpr char digits[] = "0123456789";
    // Without any digit `first` is the length of the text, and `typed` comes out empty.
    const size_t first = std::min(entered.find_first_of(digits), entered.size());
    const std::string typed = entered.substr(first, entered.find_last_of(digits) + 1 - first); // "8.50" of "-$8.50"
    // The bare number goes first; the typed digits are tried while there is still no number. The
    // pattern ^8 finds nothing in "-$8.50" or "-8.5", but does in "8.50": with 9 that becomes
    // "9.50", and the sign makes it "-9.50".
    for (const auto &[look, sign] : {std::pair(bare, ""), std::pair(typed, bare.starts_with('-') ? "-" : "")})
        if (!bare.empty() && (!text || !cell_reads_as_number(cell, *text, false)))
            replace_in(look, false, sign);
    // What came from the entered looks stands. The shown number, and after it the year, are asked
    // when those gave nothing.
    if (text)
        return;
    if (const std::string shown = cell_get_shown_number(cell); !shown.empty())
        replace_in(shown, style_format_is_date_or_time(cell_get_format(cell)));
    if (!text)
        text = replace_year(sr, cell);
}

// Nobody typed the apostrophe of "'-25.50", which is a text where people write -25,50. But +48601234567 has to keep its plus.
// Nor that of "'2.112" there, where its point becomes a comma.
static bool becomes_number(const Cell *cell, const std::string &text, const std::string &changed)
{
    if (!cell_reads_as_number(cell, changed, false))
        return false;
    // Where the comma is the decimal separator, "2,112" has it at 1, and "2.112" had its point
    // there: this change made the number.
    const size_t decimal = changed.find(format_get_decimal());
    if (decimal < text.size() && text[decimal] != changed[decimal] && (text[decimal] == '.' || text[decimal] == ','))
        return true;
    const bool is_telephone = changed.starts_with('+') && decimal == changed.npos;
    // An old text that already read as a number had its apostrophe in order to stay a text, so it
    // keeps it.
    return qdl_expr_char_start_p(text.c_str()) && !is_telephone && !cell_reads_as_number(cell, text, false) &&
           !cell_reads_as_number(cell, text, true);
}

// Where 8.5 is found in $8.50, and 9 takes its place, the last zero doesn't go on behind that.
static void leave_last_zeros(const SearchReplace &sr, const std::string &number, SearchReplaceCellResult &res)
{
    const size_t point = number.find(format_get_decimal());
    const auto has_decimals = [point](const ReplacedPiece &piece) { // else the point alone is replaced: 8.50 by 8:50
        return piece.place <= point && point + 1 < piece.place + piece.removed;
    };
    if (point == number.npos || std::ranges::none_of(res.pieces, has_decimals))
        return;
    const size_t end = std::min(number.find_first_not_of("0123456789", point + 1), number.size());
    // With 8.5 replaced by 9, "$8.50" would become "$90". Its point is at 2 and its last digit
    // other than 0 at 3, so "$8.5" is searched instead and gives "$9". When all decimals are
    // zeros, the point goes, too.
    const size_t last = number.find_last_not_of('0', end - 1);
    std::vector<ReplacedPiece> pieces;
    const auto text = search_replace_string(sr, (number.substr(0, last + (last != point)) + number.substr(end)).c_str(),
                                            &pieces, true);
    // Counts only when matches of the same lengths were found: 8.50 isn't in "$8.5", and then the
    // first result stands.
    if (std::ranges::equal(pieces, res.pieces, {}, &ReplacedPiece::removed, &ReplacedPiece::removed))
        res.new_text = text;
}

// The comma of 1,250 and the bar of 3/4 belong to the number's look: who replaces such marks alone means those of texts. So does
// who would leave a part of a fraction that is no number.
static bool means_texts(const Cell *cell, const std::string &number, const SearchReplaceCellResult &res)
{
    const bool is_fraction = quantity_of(cell_get_format(cell), cell->value).kind == QuantityKind::FRACTION;
    const auto is_mark = [&](const ReplacedPiece &piece) {
        const std::string old = number.substr(piece.place, piece.removed);
        return old == format_get_thousand() || (is_fraction && old == "/");
    };
    const bool is_whole = res.pieces.size() == 1 && res.pieces[0].removed == number.size();
    // Needs at least one piece, since all_of is true for none; it is asked only after a
    // replacement. A fraction replaced as a whole may become anything.
    return std::ranges::all_of(res.pieces, is_mark) ||
           (is_fraction && !is_whole && !cell_reads_as_number(cell, *res.new_text, false));
}

bool search_replace_cell(const SearchReplace &sr, const EvalPos &ep, bool repl, SearchReplaceCellResult &res)
{
    res = {};
    const auto [col, row] = ep.eval;
    PassingCell passing;
    const Cell *cell = sheet_cell_look(ep.sheet, col, row, passing);
    // Taken from the sheet's records, not from `cell`, and set before any return, as
    // search_filter_matching passes it on even when the contents don't match.
    res.cell = sheet_record_get(ep.sheet, col, row);
    if (!cell)
        return false;
    const bool is_formula = cell_has_expr(cell);
    // A hidden formula isn't searched, or a match would give it away.
    if (is_formula ? cell_hides_formula(cell) : cell_is_empty(cell))
        return false;
    const bool is_text = !is_formula && cell->value->type == VALUE_STRING;
    if (!(is_formula ? sr.search_expressions : is_text ? sr.search_strings : sr.search_other_values))
        return false;

    res.old_text = cell_get_entered_text(cell);
    // The apostrophe says that a text follows; it is no part of it.
    const bool quoted = !is_formula && res.old_text[0] == '\'';
    const char *text = res.old_text.c_str() + quoted;
    const std::string bare = cell_get_bare_number(cell);
    const bool is_number = !is_formula && is_one_number(cell);
    if (repl)
        res.new_text = search_replace_string(sr, text, &res.pieces, is_number);
    // The order matters: a change of mere marks is dropped, then left-over zeros go, and then the
    // other looks are tried if there is still no number. Days and booleans skip the first two
    // steps.
    if (repl && !is_formula && !is_text) {
        if (is_number && res.new_text && means_texts(cell, text, res))
            res.new_text.reset();
        if (is_number)
            leave_last_zeros(sr, text, res);
        replace_in_other_looks(sr, cell, text, bare, res.new_text);
    }
    // The apostrophe was left out of the search and comes back here unless a number is meant:
    // "'008" changed to 007 stays a text.
    if (res.new_text && quoted && !becomes_number(cell, text, *res.new_text))
        res.new_text->insert(0, 1, '\'');
    const bool found = repl ? res.new_text.has_value()
                            : search_match_string(sr, text, is_number) ||
                                  (!is_formula && !is_text && matches_shown_number(sr, cell, bare));
    if (found && repl)
        res.cell = sheet_cell_get(ep.sheet, col, row);
    return found;
}

bool search_replace_comment(const SearchReplace &sr, const EvalPos &ep, bool repl, SearchReplaceCommentResult &res)
{
    res = {};
    if (!sr.search_comments)
        return false;
    res.comment = static_cast<QdlComment *>(cell_has_comment_pos(ep.sheet, &ep.eval));
    if (!res.comment)
        return false;
    // A comment without a text is searched like an empty one.
    res.old_text = res.comment->text.value_or("");
    if (!repl)
        return search_match_string(sr, res.old_text.c_str());
    res.new_text = search_replace_string(sr, res.old_text.c_str());
    return res.new_text.has_value();
}

bool search_replace_value(const SearchReplace &sr, const EvalPos &ep)
{
    // Only results of formulas are asked for here; a constant was already searched as contents.
    const Cell *cell = sr.search_expression_results ? sheet_record_get(ep.sheet, ep.eval.col, ep.eval.row) : nullptr;
    return cell && cell_has_expr(cell) && cell->value &&
           (search_match_string(sr, value_peek_string(cell->value), is_one_number(cell)) || // with every digit
            matches_shown_number(sr, cell, ""));
}

std::vector<SearchFilterResult> search_filter_matching(const SearchReplace &sr, const std::vector<EvalPos> &cells)
{
    std::vector<SearchFilterResult> found;
    // One position can give up to three results, in the order contents, value, comment.
    for (const EvalPos &ep : cells) {
        SearchReplaceCellResult cell;
        SearchReplaceCommentResult comment;
        if (search_replace_cell(sr, ep, false, cell))
            found.push_back({ep, cell.cell, nullptr, SRL_CONTENTS});
        if (search_replace_value(sr, ep))
            found.push_back({ep, cell.cell, nullptr, SRL_VALUE});
        if (search_replace_comment(sr, ep, false, comment))
            found.push_back({ep, nullptr, comment.comment, SRL_COMMENT});
    }
    return found;
}
