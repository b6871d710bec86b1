/*
 * Checks the corrections made to typed text: second capitals, names of days and first letters of
 * sentences. Most cases call the corrector directly with one string; a few type into a cell, where
 * the text already there counts as well. Features and exceptions are set by free functions and
 * apply to all text alike, so their order relative to the checks matters.
 */
#include "core/command/autocorrect.h"
#include "core/sheet/cell_store.h"
#include "support/comma_locale.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// In this session neither the full stop after "attrib" nor the question mark starts a sentence, so
// the words behind them keep their small letters. The table below has capitals after such marks.
TEST(Autocorrect, KnowsSentencesWhereItKnowsAbbreviations)
{
    core_start();
    const SessionIn session("fr_FR");
    EXPECT_EQ(autocorrect_tool("Toile, attrib. à Boudin ? école normande"), "Toile, attrib. à Boudin ? école normande");
}

// Many rows are there for what must stay: file names, addresses, Roman numerals, units,
// abbreviations and formulas, which begin with = or +. A leading minus alone makes no formula, so
// "- THe milk" is corrected.
TEST(Autocorrect, CorrectsWhatIsTyped)
{
    const struct {
        const char *typed, *text;
    } cases[] = {
        {"THe TWo WOrds", "The Two Words"},
        {"THE ThE T.V. I AM", "THE ThE T.V. I AM"},
        {"I THink", "I THink"},
        {"ÄÖl und ÖL", "Äöl und ÖL"},
        {"TUesday and tuesday", "Tuesday and Tuesday"},
        {"MOnday monday monday", "Monday Monday monday"},
        {"sundays", "Sundays"},
        {"blue4sunday, menu-friday.pdf, https://a.org/sunday: open (monday)!",
         "blue4sunday, menu-friday.pdf, https://a.org/sunday: open (Monday)!"},
        {"monday@example.org, friday.txt, until tuesday.", "monday@example.org, friday.txt, until Tuesday."},
        {"monday-friday, closed saturday/sunday", "Monday-Friday, closed Saturday/Sunday"},
        {"ABi, OEm and BOoks", "ABi, Oem and Books"},
        {"PCs of 3 GHz, VSt and USt (UStG), ABc12", "PCs of 3 GHz, VSt and USt (UStG), ABc12"},
        {"MRs Miller, ROom12", "Mrs Miller, Room12"},
        {"XVe siècle, VIb, 2 VIllas, IJmuiden", "XVe siècle, VIb, 2 Villas, IJmuiden"},
        {"It rains. über uns!", "It rains. Über uns!"},
        {"Kiste Mineralw. medium", "Kiste Mineralw. medium"},
        {"Really? yes! ok. no", "Really? Yes! Ok. no"},
        {"evtl. morgen, incl. tax", "evtl. morgen, incl. tax"},
        {"Hauptstr. links", "Hauptstr. links"},
        {"from 24. dec. to hrly. rates incl. tax", "from 24. dec. to hrly. rates incl. tax"},
        {"=[monday.quadrel]Sheet1!A1&\"TVs\"", "=[monday.quadrel]Sheet1!A1&\"TVs\""},
        {"+[monday.quadrel]Sheet1!A1", "+[monday.quadrel]Sheet1!A1"}, // the cell was pointed at
        {"- THe milk", "- The milk"},
        {"", ""},
    };
    TestBook book;
    (void)autocorrect_get_feature(AUTOCORRECT_REPLACE); // reads the preferences
    // These two words explain rows of the table: "ABi" keeps both capitals while "OEm" doesn't,
    // and "hrly." ends no sentence.
    autocorrect_set_exceptions(AUTOCORRECT_INITIAL_CAPS_EXCEPTIONS, {"ABi"});
    autocorrect_set_exceptions(AUTOCORRECT_FIRST_LETTER_EXCEPTIONS, {"hrly"});
    for (const auto &c : cases)
        EXPECT_EQ(autocorrect_tool(c.typed), c.text);
    book.type("A1", "on monday");
    EXPECT_EQ(book.value("A1"), "on Monday");
    // Setting the text directly leaves it uncorrected. Typing the same text again then changes
    // nothing, neither NOx nor the day, although "on monday" was corrected in this cell before.
    sheet_cell_set_text(book.cell("A1"), "NOx on monday", nullptr); // from a file
    book.type("A1", "NOx on monday");
    EXPECT_EQ(book.value("A1"), "NOx on monday");

    autocorrect_set_feature(AUTOCORRECT_INITIAL_CAPS, false);
    autocorrect_set_feature(AUTOCORRECT_DAY_NAMES, false);
    EXPECT_EQ(autocorrect_tool("MOnday monday"), "MOnday monday");
    // The settings don't belong to the book and would stay off for whatever runs later in this
    // process.
    autocorrect_set_feature(AUTOCORRECT_INITIAL_CAPS, true);
    autocorrect_set_feature(AUTOCORRECT_DAY_NAMES, true);
}
