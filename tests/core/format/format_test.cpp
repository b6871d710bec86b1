/*
 * Checks both directions of number formatting: a number and a format string give the text in a
 * cell, and text typed into a cell gives a value that may bring its own format. Most tests run a
 * table of cases through a few small helpers, which parse a format, show a number with it, or
 * describe in one string what was recognised. Tests that depend on a country hold a SessionIn
 * object for as long as its separators, words and date order are needed. Formats that outlive a
 * change of country, and formats asked for again by the same string, are part of what is tested.
 * The last tests go through a real sheet cell and ask for the text that editing it would offer,
 * which must lead back to the same value.
 */
#include "base/text.h"
#include "core/format/format_list.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/rendered_value.h"
#include "core/value/date.h"
#include "support/comma_locale.h"
#include "support/processor_time.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <clocale>

// Starts the core on each call, so a test that reaches the formats through this helper needs no
// setup of its own. The false means that the string is in the stored form, with a point for
// decimals and a comma for thousands, whatever the country; a German's own spelling is read with
// true further down.
static OwnedFormat format_of(const char *text)
{
    core_start();
    return OwnedFormat(style_format_new_XL(text, false));
}

// The value carries no format of its own, so the one passed here decides everything. A width of -1
// sets no limit; a width of 0 or more is counted in characters and matters to General and to a
// fill such as "0*-".
static std::string shown(double number, const char *format, double width = -1)
{
    const OwnedFormat fmt = format_of(format);
    const OwnedValue value(number == int(number) ? value_new_int(int(number)) : value_new_float(number));
    return format_value(fmt.get(), value.get(), nullptr, width, nullptr);
}

// Covers sections, scaling, rounding, percent, exponents, fractions and conditions for plain
// numbers. The rows are independent of one another, so a new one can stand anywhere.
TEST(NumberFormat, ShowsNumbers)
{
    // Trailing commas scale by a thousand each: 1234567 is "1,235" as "0," and "1.23" as
    // "#,##0.00,,". Rounding goes by the decimal digits and not by the binary value: 1.005 is
    // stored slightly below itself, yet "0.00" must give "1.01". Sixteen significant digits are
    // kept and zeros follow, so 123456789012345678 ends in 5700.
    const struct {
        // A negative number that rounds to zero loses its sign and its section: -0.004 as
        // "0.00_);[Red](0.00);-" is "0.00 ", not "(0.00)". Where the section has no digits to
        // round, the sign still chooses it, so -0.4 as "owned" or "owed" is "owed".
        double number;
        // In a fraction, whatever rounds up to a whole is carried: 1.999 in quarters is nearest to
        // 8/4, so "# ?/4" gives 2, and four spaces take the place of the fraction to keep a column
        // aligned.
        const char *format, *text;
    } cases[] = {
        {-5, "0.00", "-5.00"},
        {-5, "0.00;(0.00)", "(5.00)"},
        {0, "0;-0;\"zero\"", "zero"},
        {-3, "0.00;;", ""},
        {1234567, "#,##0", "1,234,567"},
        {1234567, "0,", "1,235"},
        {1234567, "#,##0.00,,", "1.23"},
        {1500, "0.0,\"K\"", "1.5K"},
        {2e10, "0,", "20,000,000"},
        {0.5, "#.##", ".5"},
        {1.5, "0.0#", "1.5"},
        {1.5, "0.?\?", "1.5 "},
        {5, "0.", "5."},
        {59, "0.#######", "59"}, // which has lost a decimal by the toolbar
        {0, "0.##", "0"},
        {0, "#.##", "."},
        {5000, "0.\" kg\"", "5000. kg"},
        {5, "?00", " 05"},
        {50, "?00", "50"},
        {1.005, "0.00", "1.01"},
        {2.675, "0.00", "2.68"},
        {0.145, "0.00", "0.15"},
        {12, "0,000", "0012"},
        {0.123, "0.0%", "12.3%"},
        {0.025, "0.0 %", "2.5 %"},
        {0.19, "0\\ %", "19 %"},
        {0.123, "%0", "%12"},
        {12345.678, "0.00E+00", "1.23E+04"},
        {12345.678, "##0.0E+0", "1.2E+04"},
        {0.75, "# ?/?", " 3/4"},
        {1.5, "# ?/4", "1 2/4"},
        {2, "# ?/?", "2    "},
        {1.5, "?/?", "3/2"},
        {123456789012345678., "0", "123456789012345700"},
        {4111111111111111, "0", "4111111111111111"},
        {9007199254740991, "#,##0.00", "9,007,199,254,740,991.00"},
        {0.1234567890123456789, "0.000000000000000000000", "0.123456789012345700000"},
        {-5, "0.00\" USD\"", "-5.00 USD"},
        {-7, "[$AUD] #,##0", "-AUD 7"},
        {5, "0.00[Red]", "5.00"},
        {7, "[=1]\"Yes\";[=0]\"No\";0", "7"},
        {3, "[=1]0\" day\";0\" days\"", "3 days"},
        {-50, "[>=100]0;0", "-50"}, // a debt isn't shown as money owned
        {-50, "[<100]0;0.0,\"k\"", "-50"},
        {-50, "[=1]0\" day\";0\" days\"", "-50 days"},
        {-50, "[>0]0;(0)", "(50)"},
        {-2.8e-17, "0.00", "0.00"}, // 0.3 - 0.2 - 0.1
        {-0.004, "0.00_);[Red](0.00);-", "0.00 "},
        {-5, "0 \"zł\";[Red]0 \"zł\"", "-5 zł"}, // no colour is seen here
        {-5, "0;0", "5"},
        {-0.4, "0;[Red]0", "0"},
        {-0.004, "0.0%", "-0.4%"},
        {-0.4, "\"owned\";\"owed\"", "owed"},
        {-1e-12, "[h]:mm", "0:00"},
        {-0.0004, "+0.0%;-0.0%;0.0%", "0.0%"}, // no rise
        {5.77, "[<4]\"weak\"", "5.77"},
        {-3, "[<10]\"cold\";\"warm\"", "cold"},
        {1.999, "# ?/4", "2    "},
        {0.96, "?/?", "1/1"},
        {5551234567, "(000) 000-0000", "(555) 123-4567"},
        {78051120, "000-00-0000", "078-05-1120"},
        {-1234567.5, "# ### ##0.00", "-1 234 567.50"},
        {12, "# ### ##0", "12"},
        {1.005, "0.00E+00", "1.01E+00"},
        {1234.5, "#,##0.00 [$€-407]", "1,234.50 €"},
        {1234.5, "#,##0.00[$€-407]", "1,234.50€"},
        {5, "\"Dear \"@", "Dear 5"},
        {-5, "0\" kg; net\"", "-5 kg; net"},
        {-5.5, "General\" kg\"", "-5.5 kg"},
        {0, "# ?/?", "0    "},
    };
    // The number and the format are added to the message because all rows fail at the same source
    // line and couldn't be told apart otherwise.
    for (const auto &c : cases)
        EXPECT_EQ(shown(c.number, c.format), c.text) << c.number << " as " << c.format;
    // The star repeats the character after it until the width is reached: one digit and nine
    // dashes make ten characters.
    EXPECT_EQ(shown(5, "0*-", 10), "5---------");
    // The largest double has 309 digits before the point, and a hundred times it is no longer a
    // finite double, so the percent form can't come from a plain multiplication. The size is a
    // lower bound because the percent form needs more characters than the other.
    for (const char *largest : {"0", "0%"}) // which have no next number, or none in percent
        EXPECT_GE(shown(std::numeric_limits<double>::max(), largest).size(), 309u);
}

TEST(NumberFormat, ShowsDatesAndTimes)
{
    // The letters "mm" mean minutes beside hours or seconds and a month elsewhere, even within one
    // format: 38415.4375 as "hh:mm dd/mm/yyyy" is "10:30 04/03/2005", with 30 minutes first and
    // March later. As "h mmmm" it is "10 March", since four letters are a month's name even after
    // an hour.
    const struct {
        // Negative numbers have no day and no half of a day, so formats with a date or AM/PM give
        // "#VALUE!", while "h:mm" shows -0.25 as "-6:00". A tiny negative such as -1e-12 counts as
        // zero, which is 12/31/1899. A number far beyond the calendar, such as 1e10, is "#VALUE!"
        // too.
        double number;
        // Brackets make a unit run on instead of starting again: 1.5 days are "36:00" as "[h]:mm".
        // The smallest unit shown is the one that is rounded, so 105 seconds are "1:45" as
        // "[mm]:ss" but "2 mins" when minutes stand alone.
        const char *format, *text;
    } cases[] = {
        {40000, "dddd, mmmm d, yyyy", "Monday, July 6, 2009"},
        {40000, "dd.mm.yyyy", "06.07.2009"},
        {40000, "mmmmm-yy", "J-09"},
        {0.25, "hh:mm:ss", "06:00:00"},
        {0.5, "h:mm AM/PM", "12:00 PM"},
        {0, "h:mm AM/PM", "12:00 AM"},
        {0.25, "h AM", "6 AM"},
        {0.75, "h AM", "6 "},
        {1.5, "[h]:mm", "36:00"},
        {-0.25, "[hh]:mm", "-6:00"},
        {105 / 86400., "[mm]:ss", "1:45"},
        {10 / 1440. + 30.5 / 86400, "mm:ss.0", "10:30.5"},
        {1e10, "d/m/yy", "#VALUE!"},
        {-1400.24, "m/d/yyyy", "#VALUE!"}, // a debt is no day, least of all that of as much money owned
        {-0.25, "h:mm AM/PM", "#VALUE!"},
        {-50, "dd.mm.yyyy;[Red]dd.mm.yyyy", "#VALUE!"},
        {-1, "mmm-yy", "#VALUE!"},
        {-1e-12, "m/d/yyyy h:mm", "12/31/1899 0:00"},
        {40000.5, "[h]:mm d", "960012:00 1"},
        {105 / 86400., "[m]\" mins\"", "2 mins"},
        {38415.4375, "h AM/PM, m/d/yyyy", "10 AM, 3/4/2005"},
        {38415.4375, "hh:mm dd/mm/yyyy", "10:30 04/03/2005"},
        {38415.4375, "mm-ss", "30-00"},
        {38415.4375, "h mmmm", "10 March"},
        {-0.25, "h:mm", "-6:00"},
        {0.75, "h:mm a/p", "6:00 p"},
        {40000, "mm,dd,yyyy", "07,06,2009"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(shown(c.number, c.format), c.text) << c.number << " as " << c.format;
}

// The width is a wish and not a hard limit: decimals are given up first, so 3.14159 in five
// characters is "3.142", but a whole number isn't cut. 100000 keeps its six digits in a width of
// five, and 12345678 in three becomes "1.23457e+07", which is wider still.
TEST(NumberFormat, GeneralFitsTheWidth)
{
    // Rounding may reach the whole number: 2461378.5 needs nine characters, so in eight it becomes
    // "2461379", and 0.001 in three is "0".
    const struct {
        double number, width;
        const char *text;
    } cases[] = {
        {123456789, 5, "1e+08"},
        {100000, 5, "100000"},
        {1000000, 5, "1e+06"},
        {12345678, 3, "1.23457e+07"},
        {0, 5, "0"},
        {0.001, 3, "0"},
        {3.14159, -1, "3.14159"},
        {3.14159, 5, "3.142"},
        {1e-10, 8, "1e-10"},
        {-12345678, 1, "-1.23457e+07"},
        {0.75, 1, "1"},
        {-0.5, 2, "-1"},
        {2461378.5, 8, "2461379"},
        {100000.45, 8, "100000.5"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(shown(c.number, "General", c.width), c.text) << c.number << " in " << c.width;
}

TEST(NumberFormat, OnlyNumbersThatAreMeantHaveTheColour)
{
    // There is a single section with a condition, so a number that doesn't meet it has no section
    // of its own. Such a number falls back to General and must not take the colour along.
    const OwnedFormat marks = format_of("[Red][<4]General");
    for (const int mark : {3, 4}) {
        // Null at the start, so that a mark without a colour can be told from one that got it.
        StyleColor *color = nullptr;
        // Both marks show the same plain digits, which leaves the colour as the one difference
        // between 3 and 4.
        EXPECT_EQ(format_value(marks.get(), OwnedValue(value_new_int(mark)).get(), &color, -1, nullptr),
                  std::to_string(mark));
        // The colour that was handed back is owned here, so it is wrapped to be released after the
        // comparison; for 4 the wrapper holds null.
        EXPECT_EQ(OwnedColor(color) != nullptr, mark < 4);
    }
}

// Looks at the parsed sections themselves and not at the text they produce, because a wrong split
// can still show many numbers correctly.
TEST(NumberFormat, SplitsSections)
{
    // A semicolon between two quotation marks is text. The mark before the c has no partner and
    // quotes nothing, so the semicolon after it separates, and the sections are "a;b"0, then the c
    // with its lone mark, then d.
    const OwnedFormat quoted = format_of("\"a;b\"0;\"c;d"); // the last quotation mark is alone
    EXPECT_EQ(quoted->sections.size(), 3u);
    EXPECT_EQ(quoted->sections[0].format, "\"a;b\"0");
    const OwnedFormat less = format_of("[<-5]0");
    // Numbers that meet a condition of less than -5 are negative without exception, so the section
    // speaks for the sign and the minus is suppressed, as in the second section of "0;(0)".
    EXPECT_TRUE(less->sections[0].suppress_minus && less->sections[0].restriction_value == -5);
    // Five sections are more than positive, negative, zero and text need, and the fifth must still
    // be parsed, without a condition made up for it.
    const OwnedFormat red = format_of("[Red]0.00;0;0;0;0");
    // The colour is taken out of the section's text and kept in its own field, so code that reads
    // the format must not look for "[Red]" there.
    EXPECT_EQ(red->sections[0].format, "0.00");
    // A colour channel has 16 bits here, so full red is 0xffff and not 0xff.
    EXPECT_EQ(red->sections[0].color->color.red, 0xffff);
    EXPECT_EQ(red->sections[4].restriction_type, RESTRICT_NONE);
    // The word General is recognised in whatever case it is written.
    EXPECT_EQ(format_of("gENERAL")->family, FMT_GENERAL);
}

// A day is counted from another one in some workbooks, and moves when it is pasted there; a time doesn't.
TEST(NumberFormat, KnowsDaysFromTimes)
{
    const struct {
        const char *format;
        // The two flags are independent: "d/m h:mm" has both and "0\" days\"" has neither. Letters
        // in quotes don't count, so the quoted m in the row with hours and minutes makes no month
        // of it.
        bool is_date, is_time;
    } cases[] = {
        {"h:mm AM/PM", false, true}, {"[m]:ss", false, true},  {"h\" hours, m minutes\"", false, true},
        {"mm/yy", true, false},      {"d/m h:mm", true, true}, {"0\" days\"", false, false},
    };
    for (const auto &c : cases) {
        const OwnedFormat fmt = format_of(c.format);
        // The date is asked of the whole format, the time of its first section.
        EXPECT_EQ(style_format_is_date(fmt.get()), c.is_date) << c.format;
        EXPECT_EQ(fmt->sections[0].has_time, c.is_time) << c.format;
    }
}

// Reads attributes from a string and writes them again from the parsed markup alone, so an
// attribute that is lost, reordered or spelled otherwise on the way shows up as a different
// string.
TEST(NumberFormat, RichTextComesBack)
{
    const char *text = "@[bold=1:0:3][family=Sans:0:9][color=ffx00x80:1:2][underline=double:4:5][strikethrough=1:5:6]";
    const OwnedFormat read = format_of(text);
    // The markup still belongs to the format that was read, which has to stay alive here, and true
    // is passed with it. The test of the text format below passes false with a list made on the
    // spot.
    const OwnedFormat written(style_format_new_markup(read->markup, true));
    EXPECT_EQ(written->format, text);
}

// The family and its details are what a format dialog or a toolbar can work with. Adding and
// removing a decimal edits the string itself, so it also works on formats of an unknown family,
// such as "0 \"units\"".
TEST(NumberFormat, IsClassifiedAndChanged)
{
    const struct {
        const char *format;
        FormatFamily family;
        // These numbers tell something about the format where its family uses them. For General,
        // for times and for unknown formats they stay at 2 and 1, even for "0 \"units\"", which
        // has no decimals at all.
        int decimals, currency;
        // In a fraction the denominator takes the part of the decimals: sixteenths become
        // thirty-seconds or eighths, and halves can't get coarser. In the accounting format the
        // question marks of the zero section change along with the decimals, so that the dash
        // stays in line with the digits above and below it.
        const char *more, *fewer; // decimals; null when it can't
    } cases[] = {
        {"#,##0.00", FMT_NUMBER, 2, 0, "#,##0.000", "#,##0.0"},
        {"\"$\"#,##0.00", FMT_CURRENCY, 2, 1, "\"$\"#,##0.000", "\"$\"#,##0.0"},
        {"#,##0.00 \"€\"", FMT_CURRENCY, 2, 4, "#,##0.000 \"€\"", "#,##0.0 \"€\""},
        {"[$AUD] #,##0", FMT_CURRENCY, 0, 13, "[$AUD] #,##0.0", nullptr},
        {"#,##0.00_);[Red](#,##0.00)", FMT_NUMBER, 2, 0, "#,##0.000_);[Red](#,##0.000)", "#,##0.0_);[Red](#,##0.0)"},
        {"0.000%", FMT_PERCENTAGE, 3, 1, "0.0000%", "0.00%"},
        {"0E+00", FMT_SCIENTIFIC, 0, 1, "0.0E+00", nullptr},
        {"# ?/16", FMT_FRACTION, 0, 1, "# ?/32", "# ?/8"},
        {"# ?/2", FMT_FRACTION, 0, 1, "# ?/4", nullptr},
        {"General", FMT_GENERAL, 2, 1, "0.0", "0.#######"},
        {"0 \"units\"", FMT_UNKNOWN, 2, 1, "0.0 \"units\"", nullptr},
        {"[h]:mm:ss", FMT_TIME, 2, 1, nullptr, nullptr},
        {"_(\"$\"* #,##0.00_);_(\"$\"* (#,##0.00);_(\"$\"* \"-\"?\?_);_(@_)", FMT_ACCOUNTING, 2, 1,
         "_(\"$\"* #,##0.000_);_(\"$\"* (#,##0.000);_(\"$\"* \"-\"??\?_);_(@_)",
         "_(\"$\"* #,##0.0_);_(\"$\"* (#,##0.0);_(\"$\"* \"-\"?_);_(@_)"},
        {"0.\" kg\"", FMT_UNKNOWN, 2, 1, "0.0\" kg\"", "0\" kg\""},
        {"[$ABCD]0", FMT_UNKNOWN, 2, 1, "[$ABCD]0.0", nullptr},
        {"", FMT_UNKNOWN, 2, 1, nullptr, nullptr},
    };
    for (const auto &c : cases) {
        const OwnedFormat fmt = format_of(c.format);
        EXPECT_EQ(fmt->family, c.family) << c.format;
        EXPECT_EQ(fmt->family_info.num_decimals, c.decimals) << c.format;
        EXPECT_EQ(fmt->family_info.currency_symbol_index, c.currency) << c.format;
        // Each call gives a new format or null and leaves the one passed in as it was, so both can
        // start from the same format.
        const OwnedFormat more(format_add_decimal(fmt.get())), fewer(format_remove_decimal(fmt.get()));
        // EXPECT_STREQ takes null pointers and finds null equal to null alone, so a refused change
        // is told from an empty string.
        EXPECT_STREQ(more ? more->format.c_str() : nullptr, c.more) << c.format;
        EXPECT_STREQ(fewer ? fewer->format.c_str() : nullptr, c.fewer) << c.format;
    }
    // General has no digits to put a comma between, so switching the thousands on has to choose a
    // whole format, with two decimals.
    EXPECT_EQ(OwnedFormat(format_toggle_thousands(format_of("General").get()))->format, "#,##0.00");
}

// Puts the outcome of typing into one string, so that the tables can compare everything at once:
// "nothing" for text that isn't recognised, an apostrophe before a value that is a string, and the
// format after "as" if the value brought one. "1,234" becomes "1234 as #,##0", and "12 " becomes
// "12".
static std::string typed(const char *text, const char *cell_format = nullptr)
{
    // A cell without a format of its own is General, so the matcher is given a format either way.
    const OwnedFormat cur = format_of(cell_format ? cell_format : "General");
    const OwnedValue value(format_match(text, cur.get(), nullptr));
    // Null means that the cell would keep the text as it was typed; this isn't the same as a
    // recognised string, which "123" gives in a cell with the format "@".
    if (!value)
        return "nothing";
    std::string result = value->type == VALUE_STRING ? "'" : "";
    // The format is removed from a copy, because the bare value is wanted here and the original's
    // format below. The copy is a temporary that lives to the end of this statement, by which time
    // its text has been appended to the result.
    result += value_peek_string(OwnedValue([&] {
                                    Value *bare = value_dup(value.get());
                                    value_set_fmt(bare, nullptr);
                                    return bare;
                                }())
                                    .get());
    return value->fmt ? result + " as " + value->fmt->format : result;
}

// Whoever is born on "12/6/48" isn't born yet.
TEST(TypedText, ShowsAYearThatIsFarAheadInFull)
{
    core_start();
    // A GDate on the stack holds random bytes until it is cleared, and GLib's functions expect a
    // cleared or valid one.
    GDate today;
    g_date_clear(&today, 1);
    g_date_set_time_t(&today, time(nullptr));
    // 12/6 is a valid day in either order, December 6 or June 12, so the same text serves both
    // countries.
    for (const char *country : {"en_US", "en_GB"}) {
        const SessionIn session(country);
        // The distances are counted from today, so the test doesn't age. In 2026 the texts would
        // end in 28, 46 and 86: two years ahead the short year is clear enough, twenty years ahead
        // it must be shown in full, and 86 is a year in the past.
        for (const auto &[ahead, in_full] : {std::pair(2, false), {20, true}, {-40, false}}) {
            const std::string text = text_printf("12/6/%02d", (g_date_get_year(&today) + ahead) % 100);
            const OwnedValue day(format_match(text.c_str(), nullptr, nullptr));
            // The next line reads the format through the value, so the test has to stop here if
            // there is none.
            ASSERT_TRUE(day) << text;
            EXPECT_EQ(day->fmt->format.ends_with("/yyyy"), in_full) << country << ": " << text;
        }
    }
}

// Each row gives a text, the format of the cell it is typed into and what becomes of it. The rows
// that give "nothing" matter as much as the others: a part number, a score or a telephone number
// that turned into a number would lose what was typed.
TEST(TypedText, IsRecognised)
{
    // The cell's format settles what the text alone leaves open. "3/4/2005" is March 4, 38415, in
    // a General cell, but "3/4/05" in a cell with "d/m/yyyy" is April 3, 38445. "90:00" under
    // "mm:ss" is ninety minutes, 0.0625 of a day, while "36:00" in a General cell is 36 hours, 1.5
    // days.
    const struct {
        // A leading zero has to survive: "01067" becomes 1067 together with the format "00000",
        // which shows it again. In a cell that already has "00000", the ten digits of "0343171234"
        // would come back without their zero, so they stay a text.
        const char *text, *cell_format, *result;
    } cases[] = {
        {"12 ", nullptr, "12"},
        {"12\n", nullptr, "12"}, // not the year 2012
        {"1e3", nullptr, "1000"},
        {"25E09", nullptr, "nothing"}, // a batch's number
        {"0E105", nullptr, "nothing"},
        {"1E+05", nullptr, "100000"},
        {"2E05", "0.00E+00", "200000"},
        {"3000000000", nullptr, "3000000000"},
        {"true", nullptr, "TRUE"},
        {"#N/A", nullptr, "#N/A"},
        {"#n/a", nullptr, "nothing"},
        {"#UNKNOWN!", nullptr, "nothing"},
        {"Infinity", nullptr, "nothing"},
        {"nan", nullptr, "nothing"},
        {"1,234", nullptr, "1234 as #,##0"},
        {"1,234.50", nullptr, "1234.5 as #,##0.00"},
        {"12%", nullptr, "0.12 as 0%"},
        {"-0.5%", nullptr, "-0.005 as 0.00%"},
        {"3/4/2005", nullptr, "38415 as m/d/yyyy"},
        {"3-4-2005", nullptr, "38415 as mm-dd-yyyy"},
        {"5-Mar-05", nullptr, "38416 as d-mmm-yy"},
        {"1 1/2", nullptr, "1.5 as # ?/?"},
        {"8 1/4%", nullptr, "0.0825 as 0.00#%"},
        {"130 /80", nullptr, "nothing"}, // blood pressure
        {"0221 470/1", nullptr, "nothing"},
        {"0221 478/4000", nullptr, "nothing"},
        {"1,234.50-", nullptr, "-1234.5 as #,##0.00"},
        {"4711-", nullptr, "nothing"},
        {"12 15/16", nullptr, "12.9375 as # ?/??"},
        {"61:05.2", nullptr, "0.0424212962962963 as [mm]:ss.0"},
        {"0:59.96", nullptr, "0.000693981481481482 as mm:ss.00"},
        {"1/2", "# ?/?", "0.5 as # ?/?"},
        {"3/2", "?/?", "1.5 as ?/?"},
        {"10:30", nullptr, "0.4375 as h:mm"},
        {"10:30 pm", nullptr, "0.9375 as h:mm AM/PM"},
        {"12:00 AM", nullptr, "0 as h:mm AM/PM"},
        {"36:00", nullptr, "1.5 as [h]:mm"},
        {"-6:00", nullptr, "-0.25 as [h]:mm"},
        {"10:61", nullptr, "nothing"},
        {"1:234.5", nullptr, "nothing"},
        {"2/30/2005", nullptr, "nothing"},
        {"04.03.2005", "dd.mm.yyyy", "38415 as dd.mm.yyyy"},
        {"May12x", nullptr, "nothing"},
        {"'123", nullptr, "'123"},
        {"123", "@", "'123"},
        {"12", "0.00", "12"},
        {"10 AM, 3/4/2005", "h AM/PM, m/d/yyyy", "38415.4166666667 as h AM/PM, m/d/yyyy"},
        {"-$4.00", nullptr, "-4 as \"$\"#,##0.00"},
        {"-AUD 7", "[$AUD] #,##0", "-7 as [$AUD] #,##0"},
        {"-May 5", nullptr, "nothing"},
        {"3/4/05", "d/m/yyyy", "38445 as d/m/yyyy"},
        {"3000000000/2", "# ?/?", "1500000000 as # ?/?"},
        {"120/80", nullptr, "nothing"},
        {"13/14", nullptr, "nothing"},
        {"1/2", "0.00", "0.5 as 0.00"},
        {"1/2", "# ?/?\" kg\"", "0.5 as # ?/?\" kg\""},
        {"13/16", "# ?/?", "0.8125 as # ?/??"},
        {"0x1F", nullptr, "nothing"},
        {"($7.00)", nullptr, "-7 as \"$\"#,##0.00_);(\"$\"#,##0.00)"},
        {"(1,234)", nullptr, "-1234 as #,##0_);(#,##0)"},
        {"(5)", nullptr, "nothing"},
        {"0,125", nullptr, "nothing"}, // no groups of thousands
        {"1234,567", nullptr, "nothing"},
        {"(5)", "0.00", "-5 as #,##0_);(#,##0)"},
        {"(12.50)", nullptr, "-12.5 as #,##0.00_);(#,##0.00)"},
        {"Mon", "ddd", "nothing"},
        {"2005-03-04", nullptr, "38415 as yyyy-mm-dd"},
        {"2005-03-14", nullptr, "38425 as yyyy-mm-dd"},
        {"2005-03-4", nullptr, "38415 as yyyy-mm-d"},
        {"2005-3-4", nullptr, "38415 as yyyy-mm-dd"},
        {"5 kg", "General\" kg\"", "5 as General\" kg\""},
        {"90:00", "[mm]:ss", "0.0625 as [mm]:ss"},
        {"90:00", "mm:ss", "0.0625 as mm:ss"},
        {"1:30", "mm:ss.0", "0.00104166666666667 as mm:ss.0"},
        {"5 kg", "0.00\" kg\"", "5 as 0.00\" kg\""}, // as a text it would be missing in the sum
        {"1,234.5kg", "0\" kg\"", "1234.5 as 0\" kg\""},
        {"5.5 m2", "0\" m2\"", "5.5 as 0\" m2\""},
        {"CHF -5", "[$CHF] #,##0.00", "-5 as [$CHF] #,##0.00"},
        {"-\u20ac45.90", "#,##0.00 [$\u20ac-1]", "-45.9 as #,##0.00 [$\u20ac-1]"},
        {"1,250 CHF", "[$CHF] #,##0.00", "1250 as [$CHF] #,##0.00"},
        {"\u20ac 45.50", "[$EUR] #,##0.00", "45.5 as [$EUR] #,##0.00"},
        {"CHF 012", "#,##0.00 \"CHF\"", "nothing"}, // a car
        {"kg 5", "0.00\" kg\"", "nothing"},
        {"5M", "0.0,,\"M\"", "nothing"},
        {"5 kgs", "0.00\" kg\"", "nothing"},
        {"01067", nullptr, "1067 as 00000"},
        {"0343171234", "00000", "nothing"},       // as a number it would lose its zero there
        {"0171234567", "00000000000", "nothing"}, // or get another one
        {"01", "000", "1 as 000"},
        {"1067", "00000", "1067 as 00000"},
        {"005.133", nullptr, "5.133 as 000.000"}, // a shelf mark
        {"0.50", nullptr, "0.5"},
        {"+4930123456", nullptr, "4930123456 as +0"},
        {"4111111111111111", nullptr, "4.11111111111111e+15 as 0"},
        {"61109010140000071219812874", nullptr, "nothing"}, // no number holds all of an account's
        {"6000000000000000000000000", nullptr, "6e+24"},
        {"555-1234", "000-0000", "nothing"}, // not the number 5551234, nor a sum of its parts
    };
    // typed calls format_of first, so the core is running before the first text is matched.
    for (const auto &c : cases)
        EXPECT_EQ(typed(c.text, c.cell_format), c.result) << c.text;
}

TEST(TypedText, StaysATextBeforeTheFirstDay)
{
    core_start();
    // Days are counted from January 1, 1904, which is then day 0. The other tests pass null and
    // get the count in which 0 is December 31, 1899.
    const QdlDateConventions from_1904 = {.use_1904 = true};
    // May 1903 would need a negative day, which no date format can show, so the text isn't turned
    // into a number.
    EXPECT_FALSE(OwnedValue(format_match("5/14/1903", nullptr, &from_1904)));
    // January 2 is one day after the start, hence 1.
    EXPECT_EQ(value_get_as_int(OwnedValue(format_match("1/2/1904", nullptr, &from_1904)).get()), 1);
}

// The value is the number nearest to the digits, as if they stood in a formula.
TEST(TypedText, GivesTheExactNumber)
{
    const struct {
        const char *text, *cell_format;
        double number;
    } cases[] = {
        {"4.81", "0.00", 4.81},         {"-1,652.81", nullptr, -1652.81}, {"35%", nullptr, 0.35},
        {"0.1234%", nullptr, 0.001234}, {"1.5E3", "0.00E+00", 1500},      {"1e-310", nullptr, 1e-310},
    };
    // The text goes through the matcher and not through a C++ conversion, so that signs,
    // thousands, percent and exponents are covered as well. 1e-310 lies below the smallest normal
    // double and must not be refused or become zero.
    for (const auto &c : cases) {
        const OwnedFormat cur = format_of(c.cell_format ? c.cell_format : "General");
        const OwnedValue value(format_match(c.text, cur.get(), nullptr));
        ASSERT_TRUE(value) << c.text;
        // EXPECT_EQ allows no tolerance. "35%" has to be the very double that 0.35 is in source
        // code, and reading 35 and then multiplying by a rounded 0.01 could end on a neighbour of
        // it.
        EXPECT_EQ(value_get_as_float(value.get()), c.number) << c.text;
    }
}

TEST(TypedText, IsReadAndShownAsInGermany)
{
    // Held for the whole test, so that the format exists before the country changes. A row below
    // asks for "0.000" again and must get German separators from it: "1,234" is then a little over
    // one, not over a thousand.
    const OwnedFormat from_a_file = format_of("0.000"); // known before the locale was
    // Has to come after the format above and to live until the end, since the checks below depend
    // on its country.
    const SessionIn german("de_DE");
    // The list offered for currencies carries the country's symbol, in its place after the number,
    // while the separators stay in the stored form.
    EXPECT_EQ(cell_formats(FMT_CURRENCY)[2], "#,##0 \"€\"_);[Red](#,##0 \"€\")");
    const struct {
        // The result is what typed makes of the text, with the value in German spelling and the
        // format in stored form. The last field is what the cell shows, or null if nothing was
        // recognised.
        const char *text, *cell_format, *result, *shown;
    } cases[] = {
        {"1,5", nullptr, "1,5", "1,5"},
        {"1.5", nullptr, "nothing", nullptr},
        {"1,234", "0.000", "1,234 as 0.000", "1,234"},
        {"1.234,5", nullptr, "1234,5 as #,##0.00", "1.234,50"},
        {"12,5%", nullptr, "0,125 as 0.00%", "12,50%"},
        {"-1.234,50 €", nullptr, "-1234,5 as #,##0.00 \"€\"", "-1.234,50 €"},
        {"12€", nullptr, "12 as #,##0 \"€\"", "12 €"},
        {"4/3/2005", nullptr, "38415 as d/m/yyyy", "4/3/2005"},
        {"10:30,5", nullptr, "0,0072974537037037 as mm:ss.0", "10:30,5"},
        {"04.03.2005", nullptr, "38415 as dd.mm.yyyy", "04.03.2005"},
        {"4-3-2005", nullptr, "38415 as dd-mm-yyyy", "04-03-2005"},
    };
    for (const auto &c : cases) {
        // The first check is on the value and the format, the second on the display; a format
        // could be right in its stored form and still be shown with the wrong separators.
        EXPECT_EQ(typed(c.text, c.cell_format), c.result) << c.text;
        const OwnedFormat cur = format_of(c.cell_format ? c.cell_format : "General");
        const OwnedValue value(format_match(c.text, cur.get(), nullptr));
        if (value) {
            // Without a format in the call, the value's own is used, and "1,5", which has none, is
            // shown as General.
            EXPECT_EQ(format_value(nullptr, value.get(), nullptr, -1, nullptr), c.shown);
        }
    }

    // What a German types into the format dialog.
    const OwnedFormat date(style_format_new_XL("dd.mm.yyyy", true));
    // Given back in the local form, the date reads as it was typed.
    EXPECT_EQ(style_format_as_XL(date.get(), true), "dd.mm.yyyy");
    EXPECT_EQ(date->format, "dd.mm.yyyy") << "also for those who write it otherwise";
    // What stands in the brackets is a symbol and not digits, so the point of "kr." stays while
    // the points and commas of the number are swapped.
    EXPECT_EQ(style_format_delocalize("[$kr.-406] #.##0,00"), "[$kr.-406] #,##0.00");
    const OwnedValue day(format_match("04.03.2005", date.get(), nullptr));
    ASSERT_TRUE(day);
    EXPECT_EQ(format_value(nullptr, day.get(), nullptr, -1, nullptr), "04.03.2005");
    // Localising a stored format and reading it back must give the same string. The samples have
    // what could be swapped by mistake: escaped points, a point inside a condition, and a point
    // and a comma inside quotes.
    for (const char *text : {"#,##0.00", "dd\\.mm\\.yyyy", "[>=0.5][Red]0.0;0", "0.0\" a.b,c\""})
        EXPECT_EQ(style_format_delocalize(style_format_str_as_XL(text, true).c_str()), text);
    // The comma is the decimal sign here, so it can't separate arguments too.
    EXPECT_EQ(format_get_arg_sep(), ';');
    EXPECT_EQ(format_get_col_sep(), '\\');
    // Neither the last point nor a year was typed. The year then depends on today, so the
    // comparison stops after the six characters of the day and the month.
    const OwnedValue without_last_dot(format_match("6.12", date.get(), nullptr));
    EXPECT_EQ(format_value(date.get(), without_last_dot.get(), nullptr, -1, nullptr).substr(0, 6), "06.12.");
}

TEST(TypedText, TellsTelephonesFromThousands)
{
    // In French, spaces part the thousands, so a telephone number in groups of three looks like an
    // amount.
    const SessionIn session("fr_FR");
    // This number and "+12 500 000 000" below have the same plus and the same groups, so the
    // digits have to tell them apart: one ends in round zeros and the other doesn't.
    EXPECT_EQ(typed("+48 123 456 789"), "nothing");
    for (const char *amount : {"48 123 456", "+48 123 456", "+12 500 000 000"})
        EXPECT_NE(typed(amount), "nothing") << amount;
}

TEST(TypedText, TellsReaisFromDollars)
{
    // "R$" contains the sign of the cell's dollar format. Matching that sign alone would turn
    // reais into dollars, so the value must bring a format with the whole symbol.
    const SessionIn session("pt_BR");
    EXPECT_EQ(typed("45 R$", "\"$\"#,##0.00"), "45 as \"R$\" #,##0");
}

// The spaces between thousands aren't on the keyboard, and one before a unit parts no thousands.
TEST(NumberFormat, IsTypedWithSpacesBetweenThousands)
{
    // These calls don't go through format_of, so the core is started here, before the first
    // session.
    core_start();
    for (const char *country : {"fr_FR", "es_MX"}) {
        const SessionIn session(country);
        // Taken from the session because the two countries part thousands alike but don't share a
        // decimal sign.
        const std::string point = format_get_decimal();
        // A plain space from the keyboard counts as the separator between thousands when it stands
        // inside the digits, and the one before the euro sign stays a space.
        EXPECT_EQ(style_format_delocalize(("# ##0" + point + "00 €").c_str()), "#,##0.00 €") << country;
        // Spaces that separate something else must come back unchanged: before a fraction, between
        // the parts of a date, and between fixed groups of zeros, which are the pattern of a
        // number such as a telephone's.
        for (const char *text : {"# ?/?", "0 €", "0.0,\" k\"", "dd mmm yyyy", "000 00", "000 000 00"})
            EXPECT_EQ(style_format_delocalize(style_format_str_as_XL(text, true).c_str()), text) << country;
    }
}

// Letters without quotes are the unit or the word that they look like, and days and years have the letters of the country.
TEST(NumberFormat, IsTypedWithWordsOfItsOwn)
{
    core_start();
    const struct {
        // The same letter depends on the country and its neighbours: "TT" is the day in German but
        // "tt" the hour in Swedish. "h" alone after digits is a unit and gets quotes, while in
        // "[h]:mm" it stays the hour. Polish "gg" is the hour in a time, but a "g" after a number
        // is a gram or another unit, and is quoted.
        const char *country, *typed, *format;
    } cases[] = {
        {"de_DE", "#.##0,00 EUR", "#,##0.00 \"EUR\""},
        {"de_AT", "#.##0,00 EUR", "#,##0.00 \"EUR\""},
        {"pt_PT", "# ##0,00 €", "#,##0.00 €"},
        {"pt_PT", "000 000 000", "000 000 000"},
        {"de_DE", "0,0 kWh;-0,0 m³;keine", "0.0 \"kWh\";-0.0 \"m³\";\"keine\""},
        {"de_DE", "0,0000 €/kWh", "0.0000 €/\"kWh\""},
        {"de_DE", "0,0 l/100 km", "0.0 \"l/100\" \"km\""},
        {"de_DE", "0,0 h", "0.0 \"h\""},
        {"de_DE", "0,0\" h; net\";0", "0.0\" h; net\";0"},
        {"de_DE", "0,00E+00", "0.00E+00"},
        {"de_DE", "# ?/16", "# ?/16"},
        {"de_DE", "TT.MM.JJJJ hh:mm Uhr", "dd.mm.yyyy hh:mm \"Uhr\""},
        {"de_DE", "T. MMMM JJ", "d. mmmm yy"},
        {"de_DE", "yyyy-mm-ddThh:mm", "yyyy-mm-dd\"T\"hh:mm"},
        {"de_DE", "[hh]:mm", "[hh]:mm"},
        {"de_DE", "[h]:mm;[Rot]-[h]:mm;[WEIß]0", "[h]:mm;[Red]-[h]:mm;[White]0"},
        {"nl_NL", "[uu]:mm", "[hh]:mm"},
        {"fr_FR", "jj/mm/aaaa", "dd/mm/yyyy"},
        {"en_US", "h:mm AM/PM", "h:mm AM/PM"},
        {"fr_FR", "h:mm AM", "h:mm AM"},
        {"fr_FR", "mm:ss.00", "mm:ss.00"},
        {"en_US", "[Red]general", "[Red]General"},
        {"ja_JP", "yyyy年m月d日", "yyyy\"年\"m\"月\"d\"日\""},
        {"pl_PL", "d mmmm rrrr r.", "d mmmm yyyy \"r.\""},
        {"pl_PL", "dd.mm.rrrr gg:mm", "dd.mm.yyyy hh:mm"},
        {"pl_PL", "# ##0 g", "#,##0 \"g\""},
        {"de_DE", "mm:ss.00", "mm:ss.00"},
        {"de_DE", "RE-0000", "\"RE\"-0000"},
        {"de_DE", "Nr.000", "\"Nr.\"000"},
        {"fr_FR", "0 sur 20", "0 \"sur\" \"20\""},
        {"de_DE", "0,00 €/100 g", "0.00 €\"/100\" \"g\""},
        {"sv_SE", "tt:mm", "hh:mm"},
        {"sv_SE", "Standard", "General"},
    };
    // Each row gets a session of its own, which ends before the next one begins, so no country's
    // words are left over for the next row.
    for (const auto &c : cases) {
        const SessionIn session(c.country);
        EXPECT_EQ(style_format_delocalize(c.typed), c.format) << c.country;
    }
}

// A week after the 28th is "04/01/2027" then.
TEST(TypedText, ADayThatFitsSeveralFormsHasThatOfItsCountry)
{
    core_start();
    // Both days fit "d/m/yyyy" as well as a longer form. Two digits in each place choose
    // "dd/mm/yyyy", while the single 5 can't have come from "dd" and keeps the shorter one.
    const SessionIn session("fr_FR");
    for (const auto &[typed, format] : {std::pair("28/12/2026", "dd/mm/yyyy"), {"5/12/2026", "d/m/yyyy"}})
        EXPECT_EQ(OwnedValue(format_match(typed, nullptr, nullptr))->fmt->format, format);
}

TEST(TypedText, AShortYearStandsWhereTheCountryHasIt)
{
    core_start();
    // The order of the parts comes from the country and not from the cell's format: "28-12-26"
    // typed in the Netherlands into a "yyyy-mm-dd" cell is December 28, 2026. Where the first part
    // can't be a day, as in "98/12/28", it is the year.
    for (const auto &[country, format, typed, shown] : {std::tuple("nl_NL", "yyyy-mm-dd", "28-12-26", "2026-12-28"),
                                                        {"nl_NL", "yyyy-mm-dd", "3-2-27", "2027-02-03"},
                                                        {"en_GB", "yyyy/mm/dd", "03/02/27", "2027/02/03"},
                                                        {"en_GB", "yyyy/mm/dd", "98/12/28", "1998/12/28"},
                                                        {"sv_SE", "yyyy-mm-dd", "26-12-28", "2026-12-28"},
                                                        {"sv_SE", "d/m yyyy", "26-12-07", "7/12 2026"},
                                                        {"en_US", "m/d/yy", "12-28-26", "12/28/26"},
                                                        {"it_IT", "dd/mm/yyyy", "31-12-26", "31/12/2026"}}) {
        const SessionIn session(country);
        // The cell's format serves twice: as a hint for reading the text and then, instead of the
        // value's own format, for showing the result.
        const OwnedFormat look(style_format_new_XL(format, false));
        const OwnedValue value(format_match(typed, look.get(), nullptr));
        ASSERT_TRUE(value) << typed;
        EXPECT_EQ(format_value(look.get(), value.get(), nullptr, -1, nullptr), shown) << country << " " << typed;
    }
}

// What people type there, what they then see, and that it means the same when it is typed again.
TEST(TypedText, IsReadAndShownAsInEachCountry)
{
    core_start();
    const struct {
        const char *country;
        // The inner array has a fixed size and countries with fewer texts leave the rest zeroed,
        // so a null text marks the end. A country with more than 28 texts needs a larger size.
        struct {
            const char *text;
            // Written as a day plus a part of a day, so that the row can be checked by hand: 46380
            // is December 24, 2026, 12.5 / 24 is half past twelve, and 485 / 1440 is 8:05, the
            // 485th minute. Since 0 stands for a text, an amount of zero or midnight without a
            // date can't be a row.
            double value; // 0: it is only a text
            const char *shown;
        } typed[28];
    } countries[] = {
        {"de_DE",
         {{"3,5 %", 0.035, "3,50%"},
          {"50\u00a0%", 0.5, "50%"},
          {"24.12.2026 12:30", 46380 + 12.5 / 24, "24.12.2026 12:30"},
          {"24.12.26 12:30", 46380 + 12.5 / 24, "24.12.26 12:30"},
          {"24.12.26  9:00", 46380 + 9. / 24, "24.12.26 9:00"},
          {"1.234,5 %", 12.345, "1.234,50%"},
          {"24. Dezember 2026", 46380, "24. Dezember 2026"},
          {"3. M\u00c4RZ 2027", 46449, "3. M\u00e4rz 2027"},
          {"1.2.27", 46419, "01.02.27"},
          {"1.2.3", 0, nullptr}, // a chapter
          {"31.4.27", 0, nullptr},
          {"\u20ac 12", 12, "12 \u20ac"},
          {"1.234,56 EUR", 1234.56, "1.234,56 \u20ac"},
          {"\u20ac 1.250,-", 1250, "1.250,00 \u20ac"},
          {"-\u20ac3", -3, "-3 \u20ac"},
          {"12 $", 0, nullptr},
          {"08:05", 485 / 1440., "08:05"},
          {"8:05", 485 / 1440., "8:05"},
          {"24. Dez. 2026", 46380, "24. Dez 2026"},
          {"Dezember 2026", 46357, "Dezember 2026"},
          {"Dez 26", 46357, "Dez 26"},
          {"24. Dez. 26", 46380, "24. Dez 26"},
          {"17. Mrz 26", 46098, "17. M\u00e4r 26"},
          {"24.Dezember 2026", 46380, "24. Dezember 2026"},
          {"24.Dez.26", 46380, "24. Dez 26"},
          {"2.Stock", 0, nullptr},
          {" 24.12.2026", 46380, "24.12.2026"},
          {"50\u202f% ", 0.5, "50%"}}},
        {"fr_FR",
         {{"24/12/2026 12:30", 46380 + 12.5 / 24, "24/12/2026 12:30"},
          {"01/02/27", 46419, "01/02/27"},
          {"24 d\u00e9cembre 2026", 46380, "24 d\u00e9cembre 2026"},
          {"24 December 2026", 46380, "24 d\u00e9cembre 2026"},
          {"1\u202f234,56\u00a0\u20ac", 1234.56, "1\u202f234,56 \u20ac"},
          {"3,5\u202f%", 0.035, "3,50%"},
          {"24 d\u00e9c 2026", 46380, "24 d\u00e9c. 2026"},
          {"7 fév. 2026", 46060, "7 févr. 2026"},
          {"7 avr. 2026", 46119, "7 avril 2026"},
          {"24.12.2026 10:30", 46380.4375, "24.12.2026 10:30"}}},
        {"en_US",
         {{"12/24/2026 8:30 PM", 46380 + 20.5 / 24, "12/24/2026 8:30 PM"},
          {"December 24, 2026", 46380, "December 24, 2026"},
          {"Dec 24, 2026", 46380, "Dec 24, 2026"},
          {"USD 1,234.50", 1234.5, "$1,234.50"},
          {"50 %", 0.5, "50%"},
          {"24.12.26", 0, nullptr},
          {"Jan-26", 46023, "Jan-26"}, // a month is its first day, whenever it is typed
          {"24-Dec-26", 46380, "24-Dec-26"},
          {"Dec 2026", 46357, "Dec 2026"},
          {"7:30pm", 19.5 / 24, "7:30 PM"},
          {"7 pm", 19 / 24., "7 PM"},
          {"7 p", 0, nullptr},
          {"2:15:30.5 PM", 51330.5 / 86400, "2:15:30.500 PM"},
          {"12/14/2026 2:15:30.5 PM", 46370 + 51330.5 / 86400, "12/14/2026 2:15:30.500 PM"},
          {"24 Dec 26", 46380, "24 Dec 26"},
          {"Sept. 5, 2026", 46270, "Sep 5, 2026"},
          {"December 24 2026", 46380, "December 24 2026"},
          {"24-December-2026", 46380, "24-December-2026"},
          {"12/24/2026 7 pm", 46380 + 19 / 24., "12/24/2026 7 PM"},
          {"12 10:30", 0, nullptr}, // a bus and its time
          {"10:30 ", 0.4375, "10:30"}}},
        {"en_GB",
         {{"Mar-26", 46082, "Mar-26"},
          {"24-Dec-26", 46380, "24-Dec-26"},
          {"Dec 26", 46357, "Dec 26"},
          {"Dec/26", 46357, "Dec/26"},
          {"Dec 2026 10:30", 0, nullptr}}},
        {"pl_PL", {{"lis/26", 0, nullptr}}}, // where days have no slashes
        {"nb_NO",
         {{"24.12.2026", 46380, "24.12.2026"},
          {"24. des. 2026", 46380, "24. des. 2026"},
          {"1234,50 kr", 1234.5, "kr 1\u202f234,50"},
          {"45kr", 45, "kr 45"},
          {"45,50kr", 45.5, "kr 45,50"},
          {"012KR", 0, nullptr}}},
        {"da_DK", {{"kr. 1.234,50", 1234.5, "kr. 1.234,50"}}},
        {"fr_CA", {{"5/3/2026", 46086, "5/3/2026"}}},
        {"lv_LV", {{"5/3/2026", 46086, "5/3/2026"}}},
        {"de_AT",
         {{"24.12.2026", 46380, "24.12.2026"}, {"1.2.27", 46419, "01.02.27"}, {"1.234,56", 1234.56, "1\u202f234,56"}}},
        {"fr_CH", {{"24.12.2026", 46380, "24.12.2026"}}},
        {"pt_PT",
         {{"1 250", 1250, "1.250"},
          {"1\u00a0250,50 €", 1250.5, "1.250,50 €"},
          {"1.250.400,5", 1250400.5, "1.250.400,50"},
          {"1.250 400", 0, nullptr}, // two numbers
          {"912 345 678", 0, nullptr},
          {"+351\u00a0912\u00a0345\u00a0678", 0, nullptr},
          {"250 000 000", 250e6, "250.000.000"},
          {"912 345 678,50", 912345678.5, "912.345.678,50"},
          {"nov/26", 46327, "nov/26"},
          {"Jan./2027", 46388, "jan/2027"},
          {"janeiro/2026", 46023, "janeiro/2026"},
          {"set/7", 0, nullptr},
          {"set/123", 0, nullptr},
          {"15 de Dezembro de 2026", 46371, "15 de dezembro de 2026"},
          {"25 de Abril", 0, nullptr}}}, // a street
        {"es_ES", {{"15 de diciembre de 2026", 46371, "15 de diciembre de 2026"}, {"Diciembre de 2026", 0, nullptr}}},
        {"pt_BR", {{"1 250", 0, nullptr}, {"1.250", 1250, "1.250"}}},
        {"sv_SE",
         {{"06-04", 0, nullptr},
          {"kr 12", 12, "12 kr"},
          {"kr12", 0, nullptr},
          {"1 750:-", 1750, "1\u202f750,00"},
          {"\u22121,9", -1.9, "-1,9"},
          {"2026-12-24 08:05", 46380 + 485 / 1440., "2026-12-24 08:05"}}},
        {"ru_RU", {{"Май 2026", 46143, "май 2026"}, {"7 мая 2026", 46149, "7 мая 2026"}}},
        {"en_IN",
         {{"12,34,567.25", 1234567.25, "1,234,567.25"}, {"1,234,567", 1234567, "1,234,567"}, {"1,2,345", 0, nullptr}}},
        {"ja_JP", {{"2026\u5e7412\u670824\u65e5", 46380, "2026\u5e7412\u670824\u65e5"}}},
    };
    for (const auto &country : countries) {
        // The session covers the reading, the showing and the second reading of each text of the
        // country.
        const SessionIn session(country.country);
        for (const auto &c : country.typed) {
            // The first null text ends the list of this country.
            if (!c.text)
                break;
            const OwnedValue value(format_match(c.text, nullptr, nullptr));
            // Tests for recognition in both directions: a chapter such as "1.2.3" must give no
            // value, and an amount must give one. A failure ends the whole test, so the countries
            // after it aren't tried.
            ASSERT_EQ(bool(value), c.value != 0) << c.text;
            if (!value)
                continue;
            // A few units in the last place are allowed, because the expected number is itself a
            // rounded sum or quotient.
            EXPECT_DOUBLE_EQ(value_get_as_float(value.get()), c.value) << c.text;
            const std::string shown = format_value(nullptr, value.get(), nullptr, -1, nullptr);
            EXPECT_EQ(shown, c.shown) << c.text;
            // What is shown has to be readable in the same country and to hold the full value.
            // That is why "2:15:30.5 PM" comes back with its fraction of a second: without it the
            // second reading would give another time.
            const OwnedValue again(format_match(shown.c_str(), nullptr, nullptr));
            // Compared without tolerance, unlike the first reading, since both values come from
            // the matcher.
            EXPECT_TRUE(again && value_get_as_float(again.get()) == value_get_as_float(value.get())) << shown;
        }
    }
}

TEST(NumberFormat, AmountsKeepTheirSignWhenAnotherFormIsChosen)
{
    // The session is set before a format is parsed, so the core has to be started first.
    core_start();
    const struct {
        const char *country, *amount, *in_red;
    } cases[] = {{"pl_PL", "#,##0.00 \"zł\"", "#,##0.00 \"zł\";[Red]#,##0.00 \"zł\""},
                 {"sv_SE", "#,##0 \"kr\"", "#,##0 \"kr\";[Red]#,##0 \"kr\""},
                 {"en_US", "\"$\"#,##0", "$#,##0;[Red]$#,##0"},
                 {"en_US", "[$PLN] #,##0", "[$PLN] #,##0;[Red][$PLN] #,##0"}};
    for (const auto &c : cases) {
        const SessionIn session(c.country);
        const OwnedFormat amount = format_of(c.amount);
        // A copy, so that the change below doesn't reach into the existing format.
        FormatCharacteristics info = amount->family_info;
        // Stands for negative amounts in red without a minus, which gives the format a second
        // section.
        info.negative_fmt = 1;
        // The new string is built from the family and these details alone and never sees the old
        // string. The symbol, its side and the space beside it therefore have to be found in the
        // details, for PLN or "zł" as well as for the dollar.
        const OwnedFormat in_red(style_format_build(amount->family, &info));
        ASSERT_TRUE(in_red) << c.amount;
        EXPECT_EQ(in_red->format, c.in_red);
    }
}

// What the keys for today and now insert, and what new dates look like.
TEST(NumberFormat, DefaultsFollowTheCountry)
{
    core_start();
    const struct {
        const char *country, *date, *time, *both;
    } cases[] = {{"de_DE", "24.12.2026", "08:05", "24.12.2026 08:05"},
                 {"fr_FR", "24/12/2026", "08:05", "24/12/2026 08:05"},
                 {"en_US", "12/24/26", "8:05 AM", "12/24/26 8:05"}};
    for (const auto &c : cases) {
        const SessionIn session(c.country);
        // One moment, December 24, 2026 at 8:05, is shown with all three defaults, so a difference
        // comes from the format and not from the value.
        const OwnedValue now(value_new_float(46380 + 485 / 1440.));
        // Asks for each default format while the session is in place, since the same call gives
        // another format in another country.
        const auto shown = [&](const StyleFormat *format) {
            return format_value(format, now.get(), nullptr, -1, nullptr);
        };
        // The defaults don't need the same style: in the United States the time alone has AM, and
        // the date with the time has none.
        EXPECT_EQ(shown(style_format_default_date()), c.date);
        EXPECT_EQ(shown(style_format_default_time()), c.time);
        EXPECT_EQ(shown(style_format_default_date_time()), c.both);
    }
}

// A day and a month mean the nearest such day: at most six months back, five ahead.
TEST(TypedText, MonthsWithoutAYearAreNear)
{
    core_start();
    // The matcher goes by the real date, so the test has to ask for it too and can't name a fixed
    // year.
    const time_t now = time(nullptr);
    struct tm today;
    localtime_r(&now, &today);
    // All twelve months are tried, so both ends of the span are met whenever the test runs.
    for (int month = 1; month <= 12; ++month) {
        const OwnedValue value(format_match((std::to_string(month) + "/2").c_str(), nullptr, nullptr));
        GDate date;
        // A day without a time is held as an integer, which is why v_int can be read directly.
        datetime_serial_to_g(&date, value->v_int, nullptr);
        // Months from today to the date that was read. tm_year counts from 1900 and tm_mon from 0,
        // so in October 2026 a March 2027 gives 12 + 2 - 9 = 5, the furthest that is allowed.
        const int ahead = (g_date_get_year(&date) - today.tm_year - 1900) * 12 + month - 1 - today.tm_mon;
        // From -6 to 5 there are twelve months, so for each month exactly one year fits.
        EXPECT_TRUE(ahead >= -6 && ahead <= 5) << month;
        // A month and a year without a day must not borrow today's day, which a shorter month may
        // not have.
        EXPECT_NE(typed((std::to_string(month) + "-05").c_str(), "mm-yy"), "nothing") << "on the 31st as well";
        const OwnedValue dashed(format_match((std::to_string(month) + "-2").c_str(), nullptr, nullptr));
        EXPECT_EQ(dashed->v_int, value->v_int) << "the same day, however it is written";
    }
}

// A megabyte between the symbol and the digit of what could be an amount.
TEST(TypedText, LongTextsAreReadAtOnce)
{
    // Matching that tried the digit again from every space would need time that grows with the
    // square of the length. The check is on how the time grows and not on seconds, so a slow
    // machine doesn't matter.
    EXPECT_TRUE(time_grows_with_size(500'000, [](int length) {
        EXPECT_EQ(typed(("$" + std::string(size_t(length), ' ') + "5").c_str(), "\"$\"#,##0.00"), "nothing");
    }));
}

// Rich text whose attributes can't be written has the text format's name, not its place.
TEST(NumberFormat, TheTextFormatStaysOne)
{
    core_start();
    // Kept until the end of the test, so that it still exists when the format "@" is asked for
    // below.
    const OwnedFormat plain(style_format_new_markup(pango_attr_list_new(), false));
    // Had the cell's format been taken for something other than text, the digits could be read as
    // a number and lose their zeros.
    EXPECT_EQ(typed("007", "@"), "'007");
}

// Opening a cell for editing and confirming it changes nothing.
TEST(EnteredText, KeepsTheValue)
{
    // The second text is what the editor would offer. It may differ from what was typed, as
    // "12.50%" does from "12.5%", but typing it must give the same value. An apostrophe has to
    // come back where the text alone would be read as a number, an error or a formula.
    const struct {
        const char *typed, *text;
    } cases[] = {
        {"3.14159", "3.14159"},
        {"12.5%", "12.50%"},
        {"0.1234%", "0.1234%"}, // shown as "0.12%"
        {"3/4/2005", "3/4/2005"},
        {"'123", "'123"},
        {"'#N/A", "'#N/A"},
        {"'=x", "'=x"},
        {"abc", "abc"},
        {"3.141592653589793", "3.141592653589793"},
        {"10:30:15", "10:30:15"},
        {"=1+2", "=1+2"},
        {"1,234.567", "1,234.567"},
        {"=3.141592653589793*0.1", "=3.141592653589793*0.1"},
    };
    for (const auto &c : cases) {
        // A new book for each row, so that no format from the row before has an influence on how
        // the next text is read.
        TestBook book;
        Cell *cell = sheet_cell_fetch(book.sheet(), 0, 0);
        sheet_cell_set_text(cell, c.typed, nullptr);
        const std::string text = cell_get_entered_text(cell);
        EXPECT_EQ(text, c.text);
        // Setting the text again replaces the cell's value, so the old one has to be copied to be
        // compared afterwards.
        const OwnedValue before(value_dup(cell->value));
        sheet_cell_set_text(cell, text.c_str(), nullptr);
        // A formula is accepted if the cell still has an expression, since its text was already
        // compared above.
        EXPECT_TRUE(value_equal(before.get(), cell->value) || cell_has_expr(cell)) << c.typed;
    }
}

// The same in a cell that shows its value in another way than it was typed.
TEST(EnteredText, KeepsTheValueUnderAnyFormat)
{
    // The cell's format may hide part of the value, and the text for editing must not. 26.5 hours
    // under "h:mm" would lose a day, so the text is "26:30", and day 2005 under "yyyy" gives the
    // whole date in June 1905 and not just the year.
    const struct {
        // The quarter seconds in two of the rows are finer than their time is usually written, and
        // have to appear in the text with three decimals.
        double value;
        const char *own, *shown, *text; // the formats of the value and of the cell
    } cases[] = {
        {0, "#", "#", "0"},
        {0, "0;-0;;@", "0;-0;;@", "0"},
        {2, nullptr, "[h]", "48"},
        {1.25 / 24, nullptr, "[h]:mm", "1:15"}, // calculated, and pasted as a value
        {26.5 / 24, nullptr, "h:mm", "26:30"},
        {2005, nullptr, "yyyy", "6/27/1905"},
        {0.47916666666666663, "h:mm", "General", "11:30"},
        {1.4999999999999996, "\"$\"#,##0.00", "General", "$1.50"},
        {0.1, nullptr, "@", "0.1"},
        {38445, "d/m/yyyy", "General", "4/3/2005"}, // typed where the day comes first
        {38345.25 + .25 / 86400, "yyyy-mm-dd\"T\"hh:mm:ss.00\"Z\"", "General", "2004-12-24 06:00:00.250"},
        {.25 + .25 / 86400, "h:mm", "General", "6:00:00.250"},
    };
    for (const auto &c : cases) {
        TestBook book;
        Cell *cell = sheet_cell_fetch(book.sheet(), 0, 0);
        // A value without a format of its own gets none below; the General made for it here merely
        // fills the variable.
        const OwnedFormat own = format_of(c.own ? c.own : "General"), shown = format_of(c.shown);
        QdlStyle *style = mstyle_new();
        // This is the cell's format, which is separate from the one the value may carry; a row can
        // have either, both or two that disagree.
        mstyle_set_format(style, shown.get());
        const Range range = {{0, 0}, {0, 0}};
        // The style isn't released here once it has been handed to the sheet.
        sheet_apply_style(book.sheet(), &range, style);
        Value *value = value_new_float(c.value);
        if (c.own)
            value_set_fmt(value, own.get());
        // The value goes directly into the cell and not by way of a text, so nothing is recognised
        // and no format is chosen along the way. The cell takes it over, and it isn't released
        // here.
        cell_set_value(cell, value);
        EXPECT_EQ(cell_get_entered_text(cell), c.text) << c.value << " as " << c.shown;
    }
}
