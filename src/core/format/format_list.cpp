/*
 * Fills the lists of built-in formats for the current locale, finds out to which family a format
 * text belongs, and builds or slightly changes formats. Classification tries regular expressions
 * and then the lists, and stores what it finds as characteristics; the building functions turn
 * these back into text. Both directions have to agree, because a change of decimals or grouping
 * goes through the characteristics only if they rebuild the very same format, and otherwise edits
 * the text section by section. Lists, home formats and home currency are filled together, as they
 * depend on one locale.
 */
#include "core/format/format_list.h"

#include "base/text.h"
#include "core/format/format_parts.h"
#include "core/format/format_reader.h"
#include "office/regex.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <climits>
#include <cstring>
#include <langinfo.h>

static constexpr int NUM_ZEROS = 30; // as many decimals as a format can have

// ---- The built-in formats

static std::vector<std::string> lists[FMT_TEXT + 1];
static std::string home_symbol, home_code; // "kr" and "SEK": the table knows only the code

// Three ways for each number of decimals: plain, negative amounts in parentheses, and the same in
// red. "_)" leaves the width of a parenthesis behind positive amounts, so that the digits stay
// aligned. The third way is also the shared money format, which is picked by its index, so the
// order counts.
static std::vector<std::string> currency_formats(const std::string &before, const std::string &after)
{
    std::vector<std::string> list;
    for (const char *digits : {"#,##0", "#,##0.00"}) {
        const std::string amount = before + digits + after;
        list.push_back(amount);
        list.push_back(amount + "_);(" + amount + ")");
        list.push_back(amount + "_);[Red](" + amount + ")");
    }
    return list;
}

// Four sections, for positive, negative, zero and text. `blanks` stands behind the dash of the
// zero section in place of the decimals. The "account" pattern expects just this shape, with the
// same symbol in the first three sections.
static std::string accounting_format(const std::string &before, const char *digits, const char *blanks,
                                     const std::string &after)
{
    return "_(" + before + digits + after + "_);_(" + before + "(" + digits + ")" + after + ";_(" + before + "\"-\"" +
           blanks + after + "_);_(@_)";
}

static std::vector<std::string> date_formats(bool month_first)
{
    // A row holds the same kind of date for month first and for day first, so an index means the
    // same in both. Row 0 is the default date where the locale has no home format.
    static const char *const by_order[][2] = {{"m/d/yy", "d/m/yy"},
                                              {"m/d/yyyy", "d/m/yyyy"},
                                              {"d-mmm-yy", "d-mmm-yy"},
                                              {"d-mmm-yyyy", "d-mmm-yyyy"},
                                              {"d-mmm", "d-mmm"},
                                              {"mm-d", "d-mm"},
                                              {"mmm/d", "d/mmm"},
                                              {"mm/d", "d/mm"},
                                              {"mm/dd/yy", "dd/mm/yy"},
                                              {"mm/dd/yyyy", "dd/mm/yyyy"},
                                              {"mmm/dd/yy", "dd/mmm/yy"},
                                              {"mmm/dd/yyyy", "dd/mmm/yyyy"},
                                              {"mmm/ddd/yy", "ddd/mmm/yy"},
                                              {"mmm/ddd/yyyy", "ddd/mmm/yyyy"},
                                              {"mm/ddd/yy", "ddd/mm/yy"},
                                              {"mm/ddd/yyyy", "ddd/mm/yyyy"},
                                              {"mmm-yy", "mmm-yy"},
                                              {"mmm-yyyy", "mmm-yyyy"},
                                              {"mmmm-yy", "mmmm-yy"},
                                              {"mmmm-yyyy", "mmmm-yyyy"},
                                              {"m/d/yy h:mm", "d/m/yy h:mm"},
                                              {"m/d/yyyy h:mm", "d/m/yyyy h:mm"}};
    std::vector<std::string> list;
    for (const auto &texts : by_order)
        list.push_back(texts[month_first ? 0 : 1]);
    for (const char *text : {"yyyy/mm/d", "yyyy/mmm/d", "yyyy/mm/dd", "yyyy/mmm/dd", "yyyy-mm-d", "yyyy-mmm-d",
                             "yyyy-mm-dd", "yyyy-mmm-dd", "yy", "yyyy", "mmmmm", "mmmmm-yy"})
        list.push_back(text);
    return list;
}

// How the locale itself writes a date, such as "dd.mm.yyyy"; empty when it writes more than numbers. The year has four digits
// also where the locale is from a time in which two were enough.
static std::string home_date_format()
{
    // What the codes of strftime become. "%F" is a whole date at once.
    static constexpr struct {
        char letter;
        const char *code;
    } codes[] = {{'d', "dd"}, {'e', "d"}, {'m', "mm"}, {'y', "yyyy"}, {'Y', "yyyy"}, {'F', "yyyy-mm-dd"}};
    std::string format;
    // Traced: "%d.%m.%Y" gives "dd.mm.yyyy", and "%-d/%m/%y" gives "dd/mm/yyyy".
    for (const char *p = format_home_date(); *p; ++p) {
        if (*p == '%') {
            // Steps over the flags to the letter itself. Behind a lone "%" at the end that is the
            // closing null, which matches no code, so the function returns before the loop could
            // run past it.
            p += strspn(p + 1, "-_0EO") + 1; // how it is filled up
            const auto *code = std::ranges::find(codes, *p, [](const auto &c) { return c.letter; });
            // A point in the locale's text and the day before the month are enough for the numeric
            // form; otherwise there is no home format.
            if (code == std::end(codes)) // it writes names: "24. des. 2026", and people "24.12.2026"
                return strchr(format_home_date(), '.') && !format_month_before_day() ? "dd.mm.yyyy" : "";
            format += code->code;
        } else if (strchr(" .:/-", *p)) {
            format += *p;
        } else { // such as the characters for year, month and day
            // Neighbouring characters share one pair of quotes, which also keeps the bytes of one
            // character together: "%Y年%m月%d日" becomes yyyy"年"mm"月"dd"日".
            if (format.ends_with('"'))
                format.pop_back();
            else
                format += '"';
            (format += *p) += '"';
        }
    }
    return format;
}

// Without its year and what parts it from the rest: "dd.mm." and "dd/mm".
static std::string without_year(std::string date)
{
    const size_t year = date.find("yyyy");
    // With the year in front everything up to the month or day goes, so "yyyy-mm-dd" leaves
    // "mm-dd".
    if (year == 0)
        return date.substr(std::min(date.find_first_of("md"), date.size()));
    date.erase(year);
    // Drops a separator that only led to the year, as in "dd/mm/". A point stays, as in "dd.mm.",
    // and so does a closing quote, whose pair would be broken otherwise.
    while (!date.empty() && !strchr(".\"md", date.back()))
        date.pop_back();
    return date;
}

// Where a date begins with the month, the built-in formats are the country's own.
static HomeFormats home;

static void find_home_formats()
{
    // Cleared first, so that nothing of the former locale remains when the function returns early.
    home = {};
    const std::string date = home_date_format();
    if (date.empty() || date.starts_with('m'))
        return;
    home.date = date;
    // H, T, R and k are the codes of a 24-hour clock. Without them the time stays empty, and
    // home_date_formats writes it with AM/PM.
    if (strpbrk(nl_langinfo(T_FMT), "HTRk"))
        home.time = "hh:mm"; // also where people write "12.30", which may be an amount
}

static std::vector<std::string> home_date_formats()
{
    if (home.date.empty())
        return {};
    std::vector<std::string> list = {home.date, without_year(home.date)};
    // Takes two of the four letters out of a copy: "dd.mm.yyyy" becomes "dd.mm.yy".
    if (const size_t year = home.date.find("yyyy"); year != std::string::npos)
        list.push_back(std::string(home.date).erase(year, 2));
    if (home.date.find('.') != std::string::npos)
        list.push_back("d. mmmm yyyy");
    list.push_back("d mmmm yyyy");
    list.push_back(home.date + " " + (home.time.empty() ? "h:mm AM/PM" : home.time));
    return list;
}

static void add_new(std::vector<std::string> &list, const std::vector<std::string> &texts)
{
    // New texts go to the end, so the positions that other code relies on keep their meaning. A
    // second copy of a text could never be found by built_in, which stops at the first.
    for (const std::string &text : texts)
        if (!text.empty() && !std::ranges::count(list, text))
            list.push_back(text);
}

static void fill_lists()
{
    // The lists are assigned and not extended, so a call for another locale starts over.
    lists[FMT_GENERAL] = {"General"};
    lists[FMT_NUMBER] = {"0",
                         "0.00",
                         "#,##0",
                         "#,##0.00",
                         "#,##0_);(#,##0)",
                         "#,##0_);[Red](#,##0)",
                         "#,##0.00_);(#,##0.00)",
                         "#,##0.00_);[Red](#,##0.00)",
                         "0.0"};
    lists[FMT_PERCENTAGE] = {"0%", "0.00%"};
    lists[FMT_FRACTION] = {"# ?/?", "# ?\?/?\?", "# ??\?/??\?", "# ?/2",  "# ?/4",
                           "# ?/8", "# ?/16",    "# ?/10",      "# ?/100"};
    lists[FMT_SCIENTIFIC] = {"0.00E+00", "##0.0E+0"};
    lists[FMT_TEXT] = {"@"};

    bool precedes, space;
    // Symbol and code have to come from the same locale, because currency_row goes from the one to
    // the other.
    home_symbol = format_get_currency(&precedes, &space);
    home_code = format_currency_code();
    // In quotes the letters of a symbol aren't read as codes of the format.
    const std::string symbol = "\"" + home_symbol + "\"";
    const std::string before = precedes ? symbol + (space ? " " : "") : "";
    const std::string after = precedes ? "" : (space ? " " : "") + symbol;
    lists[FMT_CURRENCY] = currency_formats(before, after);

    // "* " repeats the blank until the cell is full, which pushes symbol and number to opposite
    // edges. Either the part before or the part after is empty, depending on the side of the
    // symbol.
    const std::string fill_before = precedes ? before + "* " : "", fill_after = precedes ? "" : "* " + after;
    lists[FMT_ACCOUNTING] = {
        accounting_format(fill_before, "#,##0", "", fill_after), accounting_format("* ", "#,##0", "", ""),
        accounting_format(fill_before, "#,##0.00", "??", fill_after), accounting_format("* ", "#,##0.00", "??", "")};

    const bool month_first = format_month_before_day();
    lists[FMT_DATE] = date_formats(month_first);
    // Has to run before home_date_formats, which builds on what it finds.
    find_home_formats();
    add_new(lists[FMT_DATE], home_date_formats());
    // Element 4 is the shared date with time, which is picked by its index, so texts can't be
    // inserted before it.
    lists[FMT_TIME] = {"h:mm AM/PM", "h:mm:ss AM/PM", "h:mm",  "h:mm:ss", month_first ? "m/d/yy h:mm" : "d/m/yy h:mm",
                       "[h]:mm",     "[h]:mm:ss",     "mm:ss", "mm:ss.0", "[mm]:ss",
                       "[ss]"};
    if (!home.time.empty())
        add_new(lists[FMT_TIME], {home.time, home.time + ":ss"});
}

void cell_formats_follow_locale()
{
    fill_lists();
}

const std::vector<std::string> &cell_formats(FormatFamily family)
{
    static const std::vector<std::string> none;
    if (family < FMT_GENERAL || family > FMT_TEXT)
        return none;
    // An empty General list is the sign that nothing has been filled yet or that the shutdown has
    // cleared it. The lists are returned by reference, so what a caller sees in them changes with
    // the locale.
    if (lists[FMT_GENERAL].empty())
        fill_lists();
    return lists[family];
}

const HomeFormats &cell_formats_home()
{
    (void)cell_formats(FMT_GENERAL);
    // The call before it fills the lists if need be, and `home` along with them.
    return home;
}

// ---- The patterns by which a format is known again

#define SYMBOL "\"[^\"]+\"|\\$|£|¥|€|\\[\\$.{1,3}-?[0-9]{0,3}\\]"

namespace
{
// Index of the rows in `patterns`, which have to stand in the same order.
enum { SIMPLE_NUMBER, RED_NUMBER, BRACKETS_NUMBER, PERCENT_SCIENCE, FRACTION, ACCOUNT, PATTERN_COUNT };
} // namespace

// The functions below use the groups by their numbers, and \1, \4 and \6 demand that a later
// section repeats the text of an earlier one. Adding a group therefore shifts both.
static struct {
    const char *name, *text;
    OvRegexp regexp;
} patterns[PATTERN_COUNT] = {
    {"simple number", "^((" SYMBOL ") ?)?(#,##)?0(\\.0{1,30})?( ?(" SYMBOL "))?$", {}},
    {"red number", "^(.*);\\[[Rr][Ee][Dd]\\]\\1$", {}},
    {"brackets number", "^(.*)_\\);(\\[[Rr][Ee][Dd]\\])?\\(\\1\\)$", {}},
    {"percent and science", "^0(\\.0{1,30})?( ?%|E\\+00)$", {}},
    {"fraction", "^#\\\\? (\\?+)/(\\?+|[1-9]\\d*)$", {}},
    {"account",
     "^_\\((((.*)\\* {1,2})?)(#,##0(\\.0{1,30})?)((\\* "
     "{1,2}(.*))?)_\\);_\\(\\1\\(\\4\\)\\6;_\\(\\1\"-\"\\?{0,30}\\6_\\);"
     "_\\(@_\\)$",
     {}},
};

void currency_date_format_init()
{
    fill_lists();
    for (auto &p : patterns)
        if (const OvRegError error = ov_regcomp(&p.regexp, p.text); error != OV_REG_NOERROR)
            g_warning("Error in regcomp() for %s, please report the bug [%s] [%s]", p.name,
                      ov_regerror(error, &p.regexp).c_str(), p.text);
}

void currency_date_format_shutdown()
{
    for (auto &p : patterns)
        ov_regfree(&p.regexp);
    for (auto &list : lists)
        list.clear();
}

namespace
{
// What the groups of a pattern matched.
struct Match {
    // The whole match and up to nine groups; the "account" pattern has eight.
    OvRegmatch groups[10];
    // Borrowed, so the text has to outlive the match.
    const std::string *text;

    bool has(int group) const { return groups[group].start >= 0; }
    size_t length(int group) const { return has(group) ? size_t(groups[group].end - groups[group].start) : 0; }
    std::string operator[](int group) const
    {
        return has(group) ? text->substr(size_t(groups[group].start), length(group)) : "";
    }
    // The group includes the point: ".00" has the length 3 and gives 2. A group that took no part
    // gives 0.
    int decimals(int group) const { return length(group) ? int(length(group)) - 1 : 0; }
};
} // namespace

static bool matches(int pattern, const std::string &text, Match &match)
{
    // Compiles all the patterns at the first use if the init hasn't been called before.
    if (!patterns[pattern].regexp.pattern)
        currency_date_format_init();
    match.text = &text;
    return ov_regexec(&patterns[pattern].regexp, text.c_str(), std::size(match.groups), match.groups) == OV_REG_NOERROR;
}

// ---- Which currency a symbol stands for

// "€" out of "[$€-407]", "CHF" out of "\"CHF\"".
static std::string bare_symbol(const std::string &symbol)
{
    if (symbol.starts_with("[$"))
        return symbol.substr(2, symbol.find_first_of("-]", 2) - 2);
    // A lone quote has no partner to take off and is returned as it is.
    return symbol.size() > 1 && symbol.front() == '"' ? symbol.substr(1, symbol.size() - 2) : symbol;
}

static int row_of(const std::string &symbol)
{
    // A null symbol ends the table.
    for (int row = 0; currency_symbols[row].symbol; ++row)
        if (currency_symbols[row].symbol == symbol)
            return row;
    return -1;
}

// Currencies that were renewed since have another code today.
static std::string code_in_table(const std::string &code)
{
    static const std::string renewed[][2] = {
        {"AFN", "AFA"}, {"AZN", "AZM"}, {"BGN", "BGL"}, {"BYN", "BYR"}, {"GHS", "GHC"}, {"MGA", "MGF"},
        {"MRU", "MRO"}, {"MZN", "MZM"}, {"RON", "ROL"}, {"RSD", "YUM"}, {"RUB", "RUR"}, {"SRD", "SRG"},
        {"STN", "STD"}, {"TJS", "TJR"}, {"TMT", "TMM"}, {"TRY", "TRL"}, {"VES", "VEB"}, {"ZMW", "ZMK"}};
    for (const auto &[today, in_table] : renewed)
        if (code == today)
            return in_table;
    return code;
}

// Goes from the closest match to the loosest: an entry with exactly this text, one with the same
// bare symbol on the side where it was written, one on the other side, and at last the locale's
// own symbol. The result is -1 when none of them fits.
int currency_row(const std::string &symbol, bool precedes)
{
    const std::string bare = bare_symbol(symbol);
    // A symbol in brackets is looked for as a whole, so that entries differing only in the number
    // behind the "-" are kept apart; a quoted one loses its quotes first.
    if (const int row = row_of(symbol.starts_with("[$") ? symbol : bare); row >= 0)
        return row;
    // Starts at row 1, because index 0 means no currency.
    for (const bool side : {precedes, !precedes})
        for (int row = 1; currency_symbols[row].symbol; ++row)
            if (currency_symbols[row].precedes == side && bare_symbol(currency_symbols[row].symbol) == bare)
                return row;
    // For "kr" in a Swedish locale the code SEK leads to the row "[$SEK]", if the table has one.
    return bare == home_symbol ? row_of("[$" + code_in_table(home_code) + "]") : -1;
}

CurrencySign currency_sign(int row)
{
    const CurrencySymbol &currency = currency_symbols[row];
    CurrencySign sign = {currency.symbol, bare_symbol(currency.symbol), currency.precedes, currency.has_space};
    (void)cell_formats(FMT_CURRENCY); // which know the country's
    // The country's own symbol is used only if reading it leads back to this row. If it finds
    // another row first, the table's code stays, as the format would otherwise be classified with
    // a different currency.
    if (sign.shown == code_in_table(home_code) && currency_row(home_symbol, false) == row) {
        sign.code = "\"" + home_symbol + "\"";
        // This also replaces the side and the space by those of the locale.
        sign.shown = format_get_currency(&sign.precedes, &sign.has_space);
    }
    return sign;
}

// ---- Classification

static FormatFamily simple_number(const std::string &text, FormatCharacteristics *info)
{
    Match m;
    // Groups 2 and 6 are the symbols before and behind the number, 3 is the grouping and 4 the
    // decimals. The characteristics have room for one symbol only, so a text with both is refused.
    if (!matches(SIMPLE_NUMBER, text, m) || (m.has(2) && m.has(6)))
        return FMT_UNKNOWN;
    const bool has_symbol = m.has(2) || m.has(6);
    const int row = has_symbol ? currency_row(m[m.has(2) ? 2 : 6], m.has(2)) : 0;
    if (row < 0)
        return FMT_UNKNOWN;
    info->currency_symbol_index = row;
    info->thousands_sep = m.has(3);
    info->num_decimals = m.decimals(4);
    return has_symbol ? FMT_CURRENCY : FMT_NUMBER;
}

static FormatFamily number_with_negatives(const std::string &text, FormatCharacteristics *info)
{
    Match m;
    int style = 0;
    // Both patterns demand that the negative section repeats the positive one, which simple_number
    // then reads by itself. The style is the value that style_format_number takes: "0_);[Red](0)"
    // gives 3.
    if (matches(RED_NUMBER, text, m))
        style = 1;
    else if (matches(BRACKETS_NUMBER, text, m))
        style = m.has(2) ? 3 : 2;
    const FormatFamily family = style ? simple_number(m[1], info) : FMT_UNKNOWN;
    if (family != FMT_UNKNOWN)
        info->negative_fmt = style;
    return family;
}

static FormatFamily account(const std::string &text, FormatCharacteristics *info)
{
    Match m;
    // Group 3 is the symbol before the fill, group 8 the one behind it.
    if (!matches(ACCOUNT, text, m) || (m.has(3) && m.has(8)))
        return FMT_UNKNOWN;
    const bool precedes = !m.has(8);
    std::string symbol = m[precedes ? 3 : 8];
    // A blank between symbol and fill is captured along with the symbol and would spoil the
    // lookup.
    while (symbol.ends_with(' '))
        symbol.pop_back();
    while (symbol.starts_with(' '))
        symbol.erase(0, 1);
    const int row = currency_row(symbol, precedes);
    if (row < 0)
        return FMT_UNKNOWN;
    info->currency_symbol_index = row;
    info->num_decimals = m.decimals(5);
    return FMT_ACCOUNTING;
}

static FormatFamily built_in(const std::string &text, FormatCharacteristics *info)
{
    for (int family = FMT_GENERAL; family <= FMT_TEXT; ++family) {
        const std::vector<std::string> &list = cell_formats(FormatFamily(family));
        for (size_t i = 0; i < list.size(); ++i) {
            // The families are searched in their order and the first hit counts, so "h:mm" is a
            // time, but "m/d/yy h:mm", which is in both lists, is a date.
            if (!qdl_ascii_strcase_equal(text, _(list[i].c_str())))
                continue;
            // The earlier steps would have taken it otherwise. As an unknown format it can still
            // be changed through its text.
            if (family == FMT_CURRENCY || family == FMT_ACCOUNTING) // a currency that isn't in the table
                return FMT_UNKNOWN;
            info->list_element = int(i);
            if (family == FMT_DATE) {
                info->date_has_days = list[i].find('d') != std::string::npos;
                info->date_has_months = list[i].find('m') != std::string::npos;
            }
            return FormatFamily(family);
        }
    }
    return FMT_UNKNOWN;
}

FormatFamily cell_format_classify(const StyleFormat *fmt, FormatCharacteristics *info)
{
    g_return_val_if_fail(fmt != nullptr, FMT_GENERAL);
    g_return_val_if_fail(info != nullptr, FMT_GENERAL);
    *info = {};
    const std::string &text = fmt->format;
    if (text.empty())
        return FMT_UNKNOWN;
    if (qdl_ascii_strcase_equal(text, "General"))
        return FMT_GENERAL;
    // Rich text has its attributes in brackets behind the "@"; a lone "@" goes on and is found in
    // the list of text formats.
    if (text.starts_with("@["))
        return FMT_MARKUP;

    // Each step writes to `info` only when it succeeds, so the next one still starts from the
    // defaults.
    for (auto *step : {simple_number, number_with_negatives})
        if (const FormatFamily family = step(text, info); family != FMT_UNKNOWN)
            return family;
    Match m;
    if (matches(PERCENT_SCIENCE, text, m)) {
        info->num_decimals = m.decimals(1);
        return m[2].ends_with('%') ? FMT_PERCENTAGE : FMT_SCIENTIFIC;
    }
    if (account(text, info) == FMT_ACCOUNTING)
        return FMT_ACCOUNTING;
    if (matches(FRACTION, text, m)) {
        const bool by_digits = m[2][0] == '?';
        info->num_decimals = by_digits ? int(m.length(1)) : 0;
        info->fraction_denominator =
            by_digits ? 0 : int(std::min<gint64>(g_ascii_strtoll(m[2].c_str(), nullptr, 10), INT_MAX));
        return FMT_FRACTION;
    }
    return built_in(text, info);
}

// ---- Building a format from what a person chose

static std::string with_decimals(const char *whole, int decimals)
{
    // "0" with 2 decimals gives "0.00"; with none there is no point either.
    return decimals > 0 ? whole + ("." + std::string(size_t(decimals), '0')) : whole;
}

// The caller owns the reference that it returns, and so do the callers of the building functions
// below.
static StyleFormat *canonical(const std::string &text)
{
    return style_format_new_XL(text.c_str(), false);
}

// The patterns accept at most 30 decimals, so a format with more wouldn't be recognised again. The
// macro makes the function that uses it return null.
#define CHECK_DECIMALS(fmt)                                  \
    g_return_val_if_fail((fmt)->num_decimals >= 0, nullptr); \
    g_return_val_if_fail((fmt)->num_decimals <= NUM_ZEROS, nullptr)

StyleFormat *style_format_number(const FormatCharacteristics *fmt)
{
    CHECK_DECIMALS(fmt);
    std::string amount = with_decimals(fmt->thousands_sep ? "#,##0" : "0", fmt->num_decimals);
    // Index 0 means no currency. With grouping, 2 decimals and the negative style 3 the result is
    // then "#,##0.00_);[Red](#,##0.00)".
    if (fmt->currency_symbol_index != 0) {
        const CurrencySign currency = currency_sign(fmt->currency_symbol_index);
        const char *space = currency.has_space ? " " : "";
        amount = currency.precedes ? currency.code + space + amount : amount + space + currency.code;
    }

    switch (fmt->negative_fmt) {
    case 0:
        return canonical(amount);
    case 1:
        return canonical(amount + ";[Red]" + amount);
    case 2:
        return canonical(amount + "_);(" + amount + ")");
    case 3:
        return canonical(amount + "_);[Red](" + amount + ")");
    }
    g_warn_if_reached();
    return nullptr;
}

StyleFormat *style_format_account(const FormatCharacteristics *fmt)
{
    CHECK_DECIMALS(fmt);
    const CurrencySign currency = currency_sign(fmt->currency_symbol_index);
    const std::string number = with_decimals("#,##0", fmt->num_decimals), blanks(size_t(fmt->num_decimals), '?');
    // A symbol in brackets has its own syntax and stays as it is; any other is quoted, as in the
    // built-in accounting formats.
    const std::string symbol = currency.code.starts_with('[') ? currency.code : "\"" + currency.shown + "\"";
    const char *space = currency.has_space ? " " : "";
    if (currency.precedes) {
        // The first blank is the one that the fill repeats, the second the currency's own. The
        // "account" pattern allows for both.
        const std::string s = symbol + "* " + space;
        return canonical("_(" + s + number + "_);_(" + s + "(" + number + ");_(" + s + "\"-\"" + blanks + "_);_(@_)");
    }
    const std::string s = std::string("* ") + space + symbol;
    return canonical("_(" + number + s + "_);_((" + number + ")" + s + ";_(\"-\"" + blanks + s + "_);_(@_)");
}

StyleFormat *style_format_percent(const FormatCharacteristics *fmt)
{
    CHECK_DECIMALS(fmt);
    return canonical(with_decimals("0", fmt->num_decimals) + "%");
}

StyleFormat *style_format_science(const FormatCharacteristics *fmt)
{
    CHECK_DECIMALS(fmt);
    return canonical(with_decimals("0", fmt->num_decimals) + "E+00");
}

StyleFormat *style_format_fraction(const FormatCharacteristics *fmt)
{
    // A denominator of 0 or 1 means that digits are counted instead, and then at least one is
    // needed.
    if (fmt->fraction_denominator > 1)
        return canonical("# ?/" + std::to_string(fmt->fraction_denominator));
    g_return_val_if_fail(fmt->num_decimals > 0, nullptr);
    g_return_val_if_fail(fmt->num_decimals <= NUM_ZEROS, nullptr);
    const std::string digits(size_t(fmt->num_decimals), '?');
    return canonical("# " + digits + "/" + digits);
}

StyleFormat *style_format_build(FormatFamily family, const FormatCharacteristics *info)
{
    switch (family) {
    case FMT_GENERAL:
    case FMT_TEXT:
        return canonical(cell_formats(family)[0]);
    case FMT_NUMBER: {
        // Works on a copy without a currency, because the default index is 1 and would turn the
        // number into an amount.
        FormatCharacteristics plain = *info;
        plain.currency_symbol_index = 0;
        return style_format_number(&plain);
    }
    case FMT_CURRENCY:
        return style_format_number(info);
    case FMT_ACCOUNTING:
        return style_format_account(info);
    case FMT_PERCENTAGE:
        return style_format_percent(info);
    case FMT_SCIENTIFIC:
        return style_format_science(info);
    default:
        return nullptr;
    }
}

// ---- Changing a format a little

// Whether the characteristics tell all of the format. A currency that isn't in the table, or stands in an unusual
// place, is kept by changing the text instead.
static bool told_by_characteristics(const StyleFormat *fmt)
{
    // The same text yields the same record, so comparing pointers is enough. "0 %" is classified
    // as a percentage but rebuilt as "0%", so its characteristics don't tell all. A family that
    // can't be built gives null, which is never equal.
    const OwnedFormat rebuilt(style_format_build(fmt->family, &fmt->family_info));
    return rebuilt.get() == fmt;
}

// Changes each section by itself; null when the change applies to none.
static StyleFormat *change_sections(const std::string &text, bool (*change)(std::string &section))
{
    // The reader decides where a section ends, and each is put back with a ";", the last of which
    // is taken off at the end. With one more decimal "0;-0" becomes "0.0;-0.0".
    std::string result;
    bool changed = false;
    FormatReader reader(text.c_str());
    do {
        const char *begin = reader.place();
        while (reader.next().kind != FormatPieceKind::END)
            ;
        std::string section(begin, reader.place());
        // `|=` still calls `change` when an earlier section has changed already; `||` would leave
        // the rest as they were.
        changed |= change(section);
        result += section + ';';
    } while (reader.next_section());
    result.pop_back();
    return changed ? canonical(result) : nullptr;
}

// The places of the decimal point and of the last 0 before it.
static void find_digits(const std::string &text, size_t &point, size_t &last_zero)
{
    // Each stays npos if nothing is found. The search ends at the first point, so a 0 among the
    // decimals isn't taken for the last one before it. Seconds with decimals carry their point
    // inside their own piece.
    point = last_zero = std::string::npos;
    FormatReader reader(text.c_str());
    for (FormatPiece piece; point == std::string::npos && (piece = reader.next()).kind != FormatPieceKind::END;) {
        const auto place = size_t(piece.all.data() - text.data());
        if (piece.kind == FormatPieceKind::POINT || piece.decimals > 0)
            point = place + piece.all.find('.');
        else if (piece.kind == FormatPieceKind::DIGITS && piece.all.find('0') != std::string_view::npos)
            last_zero = place + piece.all.rfind('0');
    }
}

static bool add_decimal(std::string &section)
{
    size_t point, last_zero;
    find_digits(section, point, last_zero);
    if (point != std::string::npos) {
        section.insert(point + 1, "0");
        return true;
    }
    // The decimals go right behind the digits and before what follows them: "0%" becomes "0.0%".
    if (last_zero != std::string::npos) {
        section.insert(last_zero + 1, ".0");
        return true;
    }
    FormatReader reader(section.c_str());
    // Without digits only seconds behind a colon can take a decimal: "h:mm:ss" becomes
    // "h:mm:ss.0". The insertion may move the text on which the reader works, so the function has
    // to return right after it.
    for (FormatPiece piece, before; (piece = reader.next()).kind != FormatPieceKind::END; before = piece)
        if (piece.kind == FormatPieceKind::SECOND && before.all == ":") {
            section.insert(size_t(reader.place() - section.c_str()), ".0");
            return true;
        }
    return false;
}

static bool remove_decimal(std::string &section)
{
    size_t point, last_zero;
    find_digits(section, point, last_zero);
    if (point == std::string::npos)
        return false;
    const auto is_digit = [&](size_t i) { return i < section.size() && (section[i] == '0' || section[i] == '#'); };
    // While two places follow the point one of them goes, "0.00" becoming "0.0"; the last one
    // takes the point along, "0.0" becoming "0". Behind a point at the very end section[point + 1]
    // is the closing null, which std::string allows to be read.
    if (is_digit(point + 1) && is_digit(point + 2))
        section.erase(point + 1, 1);
    else // "0.0" and "0.", with a text behind them or not
        section.erase(point, is_digit(point + 1) || section[point + 1] == '?' ? 2 : 1);
    return true;
}

static bool toggle_grouping(std::string &section)
{
    FormatReader reader(section.c_str());
    // Changes one run of digits at most, the first that has a 0: "0.00" becomes "#,##0.00", and
    // that becomes "0.00" again.
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;) {
        const auto place = size_t(piece.all.data() - section.data());
        if (piece.kind != FormatPieceKind::DIGITS)
            continue;
        if (section.compare(place, 5, "#,##0") == 0) {
            section.replace(place, 5, "0");
            return true;
        }
        if (const size_t zero = piece.all.find('0'); zero != std::string_view::npos) {
            section.replace(place + zero, 1, "#,##0");
            return true;
        }
    }
    return false;
}

StyleFormat *format_toggle_thousands(const StyleFormat *fmt)
{
    FormatCharacteristics info = fmt->family_info;
    info.thousands_sep = !info.thousands_sep;
    switch (fmt->family) {
    case FMT_GENERAL:
        // The default index is 1 and would add a currency. General thus becomes "#,##0.00", with
        // the default of 2 decimals.
        info.currency_symbol_index = 0;
        return style_format_number(&info);
    case FMT_NUMBER:
    case FMT_CURRENCY:
        return told_by_characteristics(fmt) ? style_format_number(&info)
                                            : change_sections(fmt->format, toggle_grouping);
    case FMT_ACCOUNTING:
        // style_format_account groups the digits in any case, so thousands_sep doesn't alter its
        // text.
        return told_by_characteristics(fmt) ? style_format_account(&info) : nullptr;
    default:
        return nullptr;
    }
}

static StyleFormat *change_denominator(const StyleFormat *fmt, bool add)
{
    FormatCharacteristics info = fmt->family_info;
    const int d = info.fraction_denominator;
    if (d < 2) {
        if (add ? info.num_decimals >= 5 : info.num_decimals < 2)
            return nullptr;
        info.num_decimals += add ? 1 : -1;
        return style_format_fraction(&info);
    }
    // A power of two has a single bit set, which d - 1 clears. So 8 goes to 16 or 4, and 100 goes
    // to 1000 or 10, while 3 can't be changed. The limits keep d * 2 and d * 10 within an int, and
    // no step leads below 2.
    const bool power_of_two = (d & (d - 1)) == 0;
    if (add && power_of_two && d < 1 << 30)
        info.fraction_denominator = d * 2;
    else if (add && d % 10 == 0 && d <= 214748364)
        info.fraction_denominator = d * 10;
    else if (!add && power_of_two && d > 2)
        info.fraction_denominator = d / 2;
    else if (!add && d % 10 == 0 && d > 10)
        info.fraction_denominator = d / 10;
    else
        return nullptr;
    return style_format_fraction(&info);
}

static StyleFormat *change_decimals(const StyleFormat *fmt, bool add)
{
    const auto change = add ? add_decimal : remove_decimal;
    switch (fmt->family) {
    case FMT_NUMBER:
    case FMT_CURRENCY:
    case FMT_ACCOUNTING:
    case FMT_PERCENTAGE:
    case FMT_SCIENTIFIC: {
        FormatCharacteristics info = fmt->family_info;
        // A text that the characteristics don't fully describe is edited itself, so that the rest
        // of it isn't lost.
        if (!told_by_characteristics(fmt))
            return change_sections(fmt->format, change);
        info.num_decimals += add ? 1 : -1;
        // Null tells the caller that there is nothing to change, here at either end of the range
        // from 0 to 30.
        return info.num_decimals < 0 || info.num_decimals > NUM_ZEROS ? nullptr
                                                                      : style_format_build(fmt->family, &info);
    }
    case FMT_FRACTION:
        return change_denominator(fmt, add);
    case FMT_GENERAL:
        // General has no digits that could be edited, so a fixed text takes its place: one decimal
        // more gives "0.0", one less gives "0.#######".
        return change_sections(add ? "0" : "0.########", change);
    case FMT_UNKNOWN:
        return change_sections(fmt->format, change);
    default:
        return nullptr;
    }
}

StyleFormat *format_add_decimal(const StyleFormat *fmt)
{
    return change_decimals(fmt, true);
}

StyleFormat *format_remove_decimal(const StyleFormat *fmt)
{
    return change_decimals(fmt, false);
}
