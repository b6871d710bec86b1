/*
 * Checks regular expressions, spreadsheet-like wildcards and quoting. A pattern is first compiled
 * into an OvRegexp by ov_regcomp or quadrel_regcomp_XL, and ov_regexec then searches a text with
 * it and fills the slots it is given. The same record can be compiled again for the next pattern.
 * Errors come back as codes, which ov_regerror turns into text.
 */
#include "office/regex.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

static std::string slots(const std::vector<OvRegmatch> &match)
{
    std::string text;
    for (const OvRegmatch &slot : match)
        text += "(" + std::to_string(slot.start) + "," + std::to_string(slot.end) + ")";
    return text;
}

TEST(Regex, FillsOneSlotForEachGroup)
{
    // Slot 0 is the whole match and slot n is group n; groups that took no part and slots beyond
    // the last group get -1. Offsets count bytes: in xÄö the match starts after one byte and spans
    // two letters of two bytes, hence (1,5). Of the alternatives a|ab the first that fits wins,
    // not the longest, unless OV_REG_WHOLE demands the entire text.
    struct {
        const char *pattern, *text;
        OvRegFlags compile, match;
        size_t count;
        const char *found; // null: no match
    } const cases[] = {
        {"b(c)", "abc", {}, {}, 3, "(1,3)(2,3)(-1,-1)"},
        {"(x)|(y)", "y", {}, {}, 3, "(0,1)(-1,-1)(0,1)"},
        {"(x)?(y)?(z)?a", "ya", {}, {}, 4, "(0,2)(-1,-1)(0,1)(-1,-1)"},
        {"b(c)", "abc", {}, {}, 1, "(1,3)"},
        {"b(c)", "abc", {}, {}, 0, ""},
        {"ä.", "xÄö", OV_REG_ICASE, {}, 1, "(1,5)"},
        {"ä.", "xÄö", {}, {}, 1, nullptr},
        {"^b$", "a\nb\nc", {}, {}, 1, nullptr},
        {"^b$", "a\nb\nc", OV_REG_NEWLINE, {}, 1, "(2,3)"},
        {"^a", "a", {}, OV_REG_NOTBOL, 1, nullptr},
        {"a$", "a", {}, OV_REG_NOTEOL, 1, nullptr},
        {"a|ab", "ab", {}, {}, 1, "(0,1)"},
        {"a|ab", "ab", OV_REG_WHOLE, {}, 1, "(0,2)"},
        {"a|ab", "abc", OV_REG_WHOLE, {}, 1, nullptr},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(std::string(c.pattern) + " in " + c.text);
        OvRegexp regexp;
        ASSERT_EQ(ov_regcomp(&regexp, c.pattern, c.compile), OV_REG_NOERROR);
        // Starts with values that no case expects, so a slot left unwritten shows up.
        std::vector<OvRegmatch> match(c.count, {7, 7});
        EXPECT_EQ(ov_regexec(&regexp, c.text, c.count, match.data(), c.match),
                  c.found ? OV_REG_NOERROR : OV_REG_NOMATCH);
        if (c.found) {
            EXPECT_EQ(slots(match), c.found);
        }
    }
}

TEST(Regex, TellsWhatIsWrongWithAPattern)
{
    const std::pair<const char *, OvRegError> cases[] = {
        {"a\\", OV_REG_EESCAPE},    {"a{3,2}", OV_REG_BADBR},    {"[a", OV_REG_EBRACK},    {"[[:x:]]", OV_REG_ECTYPE},
        {"[b-a]", OV_REG_ERANGE},   {"*a", OV_REG_BADRPT},       {"a)", OV_REG_EPAREN},    {"(?#a", OV_REG_EPAREN},
        {"(a)\\2", OV_REG_ESUBREG}, {"(?<=a*)b", OV_REG_BADPAT}, {"a\xff", OV_REG_BADPAT},
    };
    for (const auto &[pattern, code] : cases) {
        OvRegexp regexp;
        EXPECT_EQ(ov_regcomp(&regexp, pattern), code) << pattern;
        // A record whose compilation failed must be refused, not searched with.
        EXPECT_EQ(ov_regexec(&regexp, "a", 0, nullptr), OV_REG_INVARG) << pattern;
    }

    OvRegexp regexp;
    const OvRegError code = ov_regcomp(&regexp, "a(");
    // The pattern has two characters, so the missing bracket is noticed at its end, offset 2. The
    // offset belongs to the record's latest error and is gone after the ov_regexec call below.
    EXPECT_EQ(ov_regerror(code, &regexp), "unbalanced () at offset 2     ");
    EXPECT_EQ(ov_regerror(code, nullptr), "unbalanced ()");
    ov_regexec(&regexp, "a", 0, nullptr);
    EXPECT_EQ(ov_regerror(code, &regexp), "unbalanced ()");
    EXPECT_EQ(ov_regerror(18, nullptr), "unknown error code");
}

TEST(Regex, SurvivesTextsThatAreHardToMatch)
{
    OvRegexp regexp;
    OvRegmatch match;
    ASSERT_EQ(ov_regcomp(&regexp, "(?:a|b)*c"), OV_REG_NOERROR);
    // Repeats the group 50000 times, which must neither exhaust the stack nor count as too hard.
    // The final c makes the end 50001.
    const std::string long_text = std::string(50000, 'a') + "c";
    EXPECT_EQ(ov_regexec(&regexp, long_text.c_str(), 1, &match), OV_REG_NOERROR);
    EXPECT_EQ(match.end, 50001);
    EXPECT_EQ(ov_regexec(&regexp, "c\xff", 1, &match), OV_REG_INVARG);

    ASSERT_EQ(ov_regcomp(&regexp, "(a+)+$"), OV_REG_NOERROR);
    // The run of 60 letters can be split between the two plus signs in 2^59 ways, and all fail at
    // the b. The search has to give up with an error instead of trying them.
    EXPECT_EQ(ov_regexec(&regexp, (std::string(60, 'a') + "b").c_str(), 1, &match), OV_REG_ESPACE);
    EXPECT_TRUE(regexp.gave_up);

    ASSERT_EQ(ov_regcomp(&regexp, "^(\\w+\\s?)+$"), OV_REG_NOERROR);
    const gint64 begin = g_get_monotonic_time();
    // Giving up and finding no match are both accepted here; what counts is the time of all 5000
    // searches together.
    for (int i = 0; i < 5000; ++i) // none of which takes long by itself
        EXPECT_NE(ov_regexec(&regexp, "all of them end with a stop.", 0, nullptr), OV_REG_NOERROR);
    EXPECT_LT(g_get_monotonic_time() - begin, 10 * G_USEC_PER_SEC);

    ASSERT_EQ(quadrel_regcomp_XL(&regexp, "*a*a*a*a**a*b", OV_REG_WHOLE), OV_REG_NOERROR);
    // Five stretches of any length in a row could be tried in a huge number of ways, yet the
    // answer has to be a definite no match rather than giving up.
    EXPECT_EQ(ov_regexec(&regexp, std::string(2000, 'a').c_str(), 0, nullptr), OV_REG_NOMATCH);
    EXPECT_EQ(ov_regexec(&regexp, "aaaaab", 0, nullptr), OV_REG_NOERROR);
}

TEST(Regex, WildcardsMeanWhatPeopleType)
{
    // A star stands for any run of characters, line breaks included, and a question mark for
    // exactly one, even if it has two bytes like ö. A tilde makes the next character literal and
    // is dropped at the end of a pattern. Thus a*b? finds axxbz inside xaxxbz9, but doesn't cover
    // the whole text.
    struct {
        const char *pattern, *text;
        bool anywhere, whole;
    } const cases[] = {
        {"a*b?", "acb1", true, true}, {"a*b?", "xaxxbz9", true, false}, {"a*", "banana", true, false},
        {"a*z", "a\nz", false, true}, {"100~*", "100*", true, true},    {"100~*", "1000", false, false},
        {"~?", "what?", true, false}, {"~?", "what", false, false},     {"~~", "~", true, true},
        {"a~", "a", true, true},      {"[x]", "[x]", true, true},       {"[x]", "x", false, false},
        {"?", "ö", true, true},       {"~ö", "Ö", true, true},          {"1+1", "1+1", true, true},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(std::string(c.pattern) + " in " + c.text);
        OvRegexp regexp;
        ASSERT_EQ(quadrel_regcomp_XL(&regexp, c.pattern, OV_REG_ICASE), OV_REG_NOERROR);
        EXPECT_EQ(ov_regexec(&regexp, c.text, 0, nullptr) == OV_REG_NOERROR, c.anywhere);
        ASSERT_EQ(quadrel_regcomp_XL(&regexp, c.pattern, OV_REG_ICASE | OV_REG_WHOLE), OV_REG_NOERROR);
        EXPECT_EQ(ov_regexec(&regexp, c.text, 0, nullptr) == OV_REG_NOERROR, c.whole);
    }
}

TEST(Regex, QuotedTextMatchesItself)
{
    // Closing ] and } stay unquoted, since they mean nothing without an opening one.
    const char all[] = "1+1=2 $()*+.?[\\^{|a]b} größe";
    std::string quoted;
    quadrel_regexp_quote(quoted, all);
    EXPECT_EQ(quoted, "1\\+1=2 \\$\\(\\)\\*\\+\\.\\?\\[\\\\\\^\\{\\|a]b} größe");
    OvRegexp regexp;
    OvRegmatch match;
    ASSERT_EQ(ov_regcomp(&regexp, quoted.c_str()), OV_REG_NOERROR);
    EXPECT_EQ(ov_regexec(&regexp, all, 1, &match), OV_REG_NOERROR);
    EXPECT_EQ(match.end, int(strlen(all)));
}
