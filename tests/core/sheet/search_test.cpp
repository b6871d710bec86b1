// Search and replace: what matches, what a text becomes, and which cells are visited.

#include "core/format/format.h"
#include "core/formula/reference_text.h"
#include "core/sheet/comment.h"
#include "core/sheet/search.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/workbook/workbook.h"
#include "support/comma_locale.h"
#include "support/processor_time.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// Makes a request that looks at texts, other values and formulas, but doesn't turn on results or
// comments. Without a replacement replace_text stays unset, which is not the same as an empty
// replacement: search_replace_verify refuses it when it is asked to check for replacing.
static SearchReplace looking_for(const char *text, const char *replacement = nullptr)
{
    SearchReplace sr;
    sr.search_text = text;
    if (replacement)
        sr.replace_text = replacement;
    sr.search_strings = sr.search_other_values = sr.search_expressions = true;
    return sr;
}

TEST(Search, ReplacesInATextWhatMatches)
{
    // Without r, signs like . and $1 mean themselves. With it, a group that took no part gives
    // nothing, so b becomes <>. An empty match counts once at the start of "abc", and not at all
    // where whole words are asked for. ^ and \b look at the whole text and not at the rest after a
    // match, so "aaa" becomes "baa". Vowel signs belong to the word, so काम isn't found within
    // कामों. When case is kept, Ab gives Don'T, AB gives DON'T, and aB takes the replacement as it
    // is.
    const struct {
        const char *options, *search, *replacement, *text, *result; // r: pattern, i: any case, c: keep case, w: words
    } cases[] = {
        {"", "a.b", "x", "a.b axb", "x axb"},
        {"r", "a.b", "x", "a.b axb", "x x"},
        {"r", "(a)(b)", "$2$1", "ab", "ba"},
        {"", "a", "$1\\", "abc", "$1\\bc"},
        {"r", "(a)|b", "<$1>", "ab", "<a><>"},
        {"r", "x*", "-", "abc", "-abc"},
        {"r", "^a", "b", "aaa", "baa"},
        {"r", "\\ba", "b", "aa a", "ba b"},
        {"w", "cat", "dog", "concat cat", "concat dog"},
        {"w", "cat", "dog", "cat concat", "dog concat"},
        {"rw", "x*", "-", "a xx", "a -"},
        {"w", "काम", "x", "कामों काम", "कामों x"},
        {"r", "(\\w+) (\\w+)", "$2 $1", "größer als groß", "als größer groß"},
        {"i", "AB", "x", "ab aB", "x x"},
        {"ic", "ab", "don't", "Ab AB aB", "Don'T DON'T don't"},
        {"", "\u00e9", "e", "\u00e9t\u00e9", "ete"},
        {"", "nothing", "x", "text", nullptr},
    };
    for (const auto &c : cases) {
        SearchReplace sr = looking_for(c.search, c.replacement);
        // strchr gives a pointer, which counts as true when the letter is among the options.
        sr.is_regexp = strchr(c.options, 'r');
        sr.ignore_case = strchr(c.options, 'i');
        sr.preserve_case = strchr(c.options, 'c');
        sr.match_words = strchr(c.options, 'w');
        ASSERT_FALSE(search_replace_verify(sr, true)) << c.search;
        // A text without a match gives no value at all, not the unchanged text, so a caller can
        // tell that there is nothing to write.
        EXPECT_EQ(search_replace_string(sr, c.text), c.result ? std::optional<std::string>(c.result) : std::nullopt)
            << c.search;
        // Searching alone has to agree with replacing on whether there is a match.
        EXPECT_EQ(search_match_string(sr, c.text), c.result != nullptr) << c.search;
    }
}

TEST(Search, KnowsTheCapitalsOfTurkish)
{
    core_start();
    const SessionIn turkish("tr_TR");
    for (const auto &[text, is_found] : {std::pair("İSTANBUL", true), {"ISTANBUL", false}}) {
        SearchReplace sr = looking_for("istanbul");
        sr.ignore_case = true;
        ASSERT_FALSE(search_replace_verify(sr, false));
        EXPECT_EQ(search_match_string(sr, text), is_found) << text;
    }
}

TEST(Search, ReplacesAHundredThousandTimesAtOnce)
{
    SearchReplace sr = looking_for("a", "bc");
    ASSERT_FALSE(search_replace_verify(sr, true));
    // Each replacement is longer than its match, so the text grows all the way. Time must grow
    // with the length and not with its square, which copying the whole text for each match would
    // cause.
    EXPECT_TRUE(time_grows_with_size(50'000, [&](int length) {
        EXPECT_EQ(search_replace_string(sr, std::string(size_t(length), 'a').c_str())->size(), 2 * size_t(length));
    }));
}

TEST(Search, SaysWhatIsWrongWithARequest)
{
    const TestBook book, other;
    // Names a sheet in another open workbook by its address.
    const std::string elsewhere = "A1,[" + std::string(workbook_get_uri(other.wb)) + "]Sheet1!A1";
    // A null range searches the sheet, so no range text is checked. $3 is refused because the
    // pattern has only two groups, and a lone $ or a backslash at the end because nothing follows
    // it. In the last case the backslash makes the $ an ordinary sign, so $3 no longer means a
    // group and the request is accepted.
    const struct {
        const char *search, *replacement, *range, *message;
    } cases[] = {
        {"", nullptr, nullptr, "Search string must not be empty."},
        {"a", nullptr, nullptr, "Replacement string must be set."},
        {"a", "b", "", "You must specify a range to search."},
        {"a", "b", "no range", "The search range is invalid."},
        {"a", "b", elsewhere.c_str(), "The search range is invalid."}, // only to look there is all right
        {"(a", "b", nullptr, "Invalid search pattern."},
        {"(a)(b)", "$3", nullptr, "Invalid $-specification in replacement."},
        {"(a)(b)", "$", nullptr, "Invalid $-specification in replacement."},
        {"a", "b\\", nullptr, "Invalid trailing backslash in replacement."},
        {"(a)(b)", "\\$3$2", "A1:B2", nullptr},
    };
    for (const auto &c : cases) {
        SearchReplace sr = looking_for(c.search, c.replacement);
        sr.is_regexp = true;
        sr.curr_sheet = book.sheet();
        sr.scope = c.range ? SRS_RANGE : SRS_SHEET;
        sr.range_text = c.range ? c.range : "";
        EXPECT_EQ(search_replace_verify(sr, true), c.message ? std::optional<std::string>(c.message) : std::nullopt);
    }
}

TEST(Search, VisitsEachCellOnceSheetsByName)
{
    // Zoo comes first in the workbook but Ark comes first by name, which tells the two orders
    // apart.
    const TestBook book("[Zoo]\n1 | 2\n3 | 4\n | | 9\n[Ark]\n5");
    Sheet *sheet = book.sheet("Zoo");
    const CellPos d1 = {3, 0};
    // D1 has only a comment and no cell, but it has to be visited too, since comments can be
    // searched.
    cell_set_comment(sheet, &d1, nullptr, "on no cell");
    // Lists the places in the order of the visit, with "Ark!" before those that aren't on Zoo.
    const auto visited = [&](SearchReplaceScope scope, const char *range, bool by_row) {
        SearchReplace sr = looking_for("x");
        sr.scope = scope;
        sr.range_text = range;
        sr.curr_sheet = sheet;
        sr.by_row = by_row;
        std::string places;
        for (const EvalPos &ep : search_collect_cells(sr, sheet))
            places += (ep.sheet == sheet ? "" : "Ark!") + std::string(cellpos_as_string(&ep.eval)) + " ";
        return places;
    };
    EXPECT_EQ(visited(SRS_WORKBOOK, "", true), "Ark!A1 A1 B1 D1 A2 B2 C3 ");
    EXPECT_EQ(visited(SRS_SHEET, "", false), "A1 A2 B1 B2 C3 D1 ");
    // B2 lies in both ranges but comes only once, with the first of them.
    EXPECT_EQ(visited(SRS_RANGE, "A1:B2,B2:C3", true), "A1 B1 A2 B2 C3 ");
    // A span of sheets means the same whichever end is written first.
    for (const char *both : {"Zoo:Ark!A1", "Ark:Zoo!A1"})
        EXPECT_EQ(visited(SRS_RANGE, both, true), "Ark!A1 A1 ") << both;
}

TEST(Search, TellsSheetsOfOneNameApart)
{
    const TestBook book("1"), other("2");
    workbook_set_uri(other.wb, "file:///other.quadrel");
    SearchReplace sr = looking_for("x");
    sr.scope = SRS_RANGE;
    sr.range_text = "A1,[file:///other.quadrel]Sheet1!A1";
    sr.curr_sheet = book.sheet();
    // Both books have a Sheet1 with an A1. If cells were told apart by sheet name and position
    // alone, one of the two would be dropped as a duplicate.
    EXPECT_EQ(search_collect_cells(sr, book.sheet()).size(), 2u);
}

TEST(Search, FindsResultsAsTheyAreSeen)
{
    TestBook book("12/24/2026 | | =1/3");
    book.type("B1", "=A1+1");
    // B1 shows 12/25/2026, and its number is 46381, one more than that of A1. 0.3333 is part of
    // what C1 shows. Each text must be found in just one cell, by its look or by its number.
    for (const char *text : {"12/25/2026", "0.3333", "46381"}) {
        SearchReplace sr = looking_for(text);
        sr.search_expression_results = true;
        ASSERT_FALSE(search_replace_verify(sr, false));
        EXPECT_EQ(search_filter_matching(sr, search_collect_cells(sr, book.sheet())).size(), 1u) << text;
    }
    TestBook money("1234.5");
    QdlStyle *style = mstyle_new();
    mstyle_set_format(style, OwnedFormat(style_format_new_XL("#,##0.00", false)).get());
    sheet_apply_style(money.sheet(), &whole_sheet, style);
    // The cell can be found by what it shows, 1,234.50, and by what was entered, 1234.5.
    for (const char *text : {"1,234.50", "1234.5"}) {
        SearchReplace sr = looking_for(text);
        ASSERT_FALSE(search_replace_verify(sr, false));
        EXPECT_EQ(search_filter_matching(sr, search_collect_cells(sr, money.sheet())).size(), 1u) << text;
    }
}

TEST(Search, FindsNumbersWithAndWithoutTheirBlanks)
{
    core_start();
    const SessionIn session("fr_FR");
    TestBook book("698 052 059\n12500");
    for (const char *text : {"698 052 059", "698052059", "052", "698\u202f052\u202f059", "698\u202f052\u00a0059"}) {
        SearchReplace sr = looking_for(text);
        ASSERT_FALSE(search_replace_verify(sr, false));
        EXPECT_EQ(search_filter_matching(sr, search_collect_cells(sr, book.sheet())).size(), 1u) << text;
    }
    const SessionIn switzerland("de_CH"); // which writes 1\u2019296.00
    // Made after the switch to Swiss, so that the typed apostrophe is read as the sign that groups
    // digits.
    TestBook till("1'296.00");
    SearchReplace sr = looking_for("1'296");
    ASSERT_FALSE(search_replace_verify(sr, false));
    EXPECT_EQ(search_filter_matching(sr, search_collect_cells(sr, till.sheet())).size(), 1u);
}

TEST(Search, LooksAtWhatWasAskedFor)
{
    const TestBook book("'123 | 123 | =100+23 | x");
    Sheet *sheet = book.sheet();
    const CellPos d1 = {3, 0};
    cell_set_comment(sheet, &d1, nullptr, "no 123");
    // Turns on just the options given as pointers to members, then lists each match as its cell
    // followed by the number of its locus. "A10" is therefore A1 with locus 0.
    const auto found = [&](auto... options) {
        SearchReplace sr;
        sr.search_text = "123";
        ((sr.*options = true), ...);
        EXPECT_FALSE(search_replace_verify(sr, false));
        std::string places;
        for (const SearchFilterResult &match : search_filter_matching(sr, search_collect_cells(sr, sheet)))
            places += cellpos_as_string(&match.ep.eval) + std::to_string(match.locus) + " ";
        return places;
    };
    EXPECT_EQ(found(&SearchReplace::search_strings), "A10 ");
    // C1 isn't found by its formula, because =100+23 doesn't contain 123. Only its result does,
    // which has a locus of its own below.
    EXPECT_EQ(found(&SearchReplace::search_other_values, &SearchReplace::search_expressions), "B10 ");
    EXPECT_EQ(found(&SearchReplace::search_expression_results, &SearchReplace::search_comments), "C11 D12 ");

    SearchReplace sr = looking_for("12", "4");
    ASSERT_FALSE(search_replace_verify(sr, true));
    SearchReplaceCellResult result;
    EXPECT_TRUE(search_replace_cell(sr, {{0, 0}, sheet, nullptr}, true, result));
    // The apostrophe is part of the old and the new text. Without it 43 would be read as a number
    // when it is entered.
    EXPECT_EQ(result.old_text + " " + *result.new_text, "'123 '43"); // it stays a text
}
