/*
 * Checks how text becomes cells and cells become text. The TextParse tests hand strings to the
 * guessing of options and to the parser, and compare rows, separators or values. The TextFormat
 * and TextExport tests mostly go through whole workbooks: import_text opens a string as a.csv,
 * after_a_round also types into A9 and exports again, and save_and_open goes over a file on disk.
 * Many expectations depend on the country, which SessionIn and CommaLocale set for the scope they
 * stand in. Wizards and command_ask are global, so the tests that set them have to reset them.
 */
#include "base/text.h"
#include "core/command/question.h"
#include "core/command/text_to_columns.h"
#include "core/file/open_save.h"
#include "core/file/text_format.h"
#include "core/format/captured_date.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell_draw.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/style/sheet_style.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"
#include "support/comma_locale.h"
#include "support/fuzz.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gsf/gsf-input-memory.h>

#include <numeric>

using testing::ElementsAre;

// Rows as "a|b|c", one a line.
static std::string parsed(StfParseOptions *po, std::string_view data)
{
    std::string text;
    // At most 100 rows are asked for, which is more than the texts given here have. Fields are
    // joined by "|" and a row ends with a line feed, so an empty line gives a bare "\n" and an
    // empty field shows as "||".
    for (const StfRow &row : stf_parse_general(po, data, 100)) {
        for (size_t i = 0; i < row.size(); ++i)
            text += (i ? "|" : "") + row[i];
        text += "\n";
    }
    return text;
}

TEST(TextParse, DividesSeparatedValues)
{
    // A separator at the end of a line opens no further field, as "c," gives just "c", while one
    // in the middle or at the start does: "1,,2" gives "1||2". An empty line is a row without
    // fields, but an empty text has no rows. A quote that is never properly closed stays a letter,
    // so "Old one keeps its quote and its line ends where it should.
    const struct {
        const char *data, *rows;
        bool duplicates = false, doubled = true;
    } cases[] = {
        {"a, b ,c,\r\n\r\n1,,2", "a|b|c\n\n1||2\n"},
        {"monitor 27\",1,say \"hi\"", "monitor 27\"|1|say \"hi\"\n"}, // a quote opens a text only where a field begins
        {" \"x,y\"z,=\"01\"", "x,yz|=\"01\"\n"},
        {"\"a\"\"b\",c", "a\"b|c\n"},
        {"\"a\"\"b\",c", "ab|c\n", false, false},
        {"a,,,b\n,a", "a|b\n|a\n", true},
        {"a,\"open\nto the end", "a|\"open\nto the end\n"}, // no other row is lost to it
        {"\"Old one,1\n\"New\" one,2\n\"two\nlines\",3", "\"Old one|1\nNew one|2\ntwo\nlines|3\n"},
        {"\"a\r\nb\rc\",d\r\n", "a\nb\nc|d\n"},
        {"a::b,c", "a|b|c\n"},
        {"1ä2,©¤", "1|2|©¤\n"}, // one of the bytes of "ä" is in the others too
        {"", ""},
    };
    for (const auto &c : cases) {
        StfParseOptions po;
        po.parsetype = PARSE_TYPE_CSV;
        // Single characters and longer separators are given apart. "ä" is C3 A4 in UTF-8 and "¤"
        // is C2 A4, so a search for single bytes would cut "¤" in two.
        stf_parse_options_csv_set_separators(&po, ",ä", {"::"});
        // With duplicates on, a run of separators counts as one: "a,,,b" gives two fields. The one
        // at the start of ",a" still has an empty field before it.
        po.duplicates = c.duplicates;
        // Decides what two quotes inside a quoted text mean. If set, "a""b" gives a"b; if not, the
        // first of them closes the text and what follows is joined on, which gives ab.
        po.indicator_2x_is_single = c.doubled;
        EXPECT_EQ(parsed(&po, c.data), c.rows) << c.data;
    }
    // The guess sees lone quotes as whole fields and has to remember that for the parsing. The
    // same options must still let a quote open a text that runs over two lines, as "a\nb" does in
    // the last row.
    const OwnedParseOptions po(stf_parse_options_guess("Tea\t1\n\"\t2\n\"\t3\n")); // ditto marks
    EXPECT_EQ(parsed(po.get(), "Tea\t1\n\"\t2\n\"\t3\n\"a\nb\"\t4\n"), "Tea|1\n\"|2\n\"|3\na\nb|4\n");
    EXPECT_EQ(parsed(po.get(), "Tea\t1\t\"\n\"\t2\t\"\nHam\t3\tx\n\"\t4"), "Tea|1|\"\n\"|2|\"\nHam|3|x\n\"|4\n");
}

TEST(TextParse, DividesFixedColumns)
{
    StfParseOptions po;
    po.parsetype = PARSE_TYPE_FIXED;
    // Positions may come in any order and more than once; they are kept sorted and without
    // repeats. They count characters, not bytes: the cuts at 3 and 7 give abc, defg and hij, and
    // "äöü" is three characters though it takes six bytes.
    for (int position : {7, 3, 7})
        stf_parse_options_fixed_splitpositions_add(&po, position);
    EXPECT_EQ(parsed(&po, "abcdefghij\näöüxyz"), "abc|defg|hij\näöü|xyz\n");
    // Finding columns replaces the positions set before. In these lines the second field starts at
    // 3, the numbers end before 12 and the last field starts at 13. The cut at 6 lies after "bbb",
    // the longest text of its column, so that "333", which starts at 9, stays whole. The -1 stands
    // for the open end of the last column.
    stf_parse_options_fixed_autodiscover(&po, "aa bbb     1 zz\ncc dd     22 yy\nee f     333 xx");
    EXPECT_THAT(po.splitpositions, ElementsAre(3, 6, 13, -1));
    stf_parse_options_fixed_autodiscover(&po, "temp      21.5   9\npress   1013.2  10  ok\n\nhum       45.2  11  ok");
    EXPECT_EQ(parsed(&po, "press   1013.2  10  ok"), "press|1013.2|10|ok\n");
    stf_parse_options_fixed_autodiscover(&po, "Taken in May.  By the river.\ntemp    21\npress  998");
    EXPECT_THAT(po.splitpositions, ElementsAre(-1)); // a title's sentences are no columns
    // The positions are found in three lines and then used on a line that was not among them.
    // There "set" fills 13 to 15 and "1020.00" starts at 17, so a cut that merely suits "pc" and
    // would fall at 15 tears the new row.
    stf_parse_options_fixed_autodiscover(
        &po, "Glue, white  L      1.73\nOil 1 l      can   12.00\nOak door     pc  1551.96");
    EXPECT_EQ(parsed(&po, "Oak door     pc  1551.96\nTable top    set 1020.00"),
              "Oak door|pc|1551.96\nTable top|set|1020.00\n");
}

TEST(TextParse, GuessesSeparators)
{
    core_start();
    // Pairs of a text and the separators that should be guessed for it, where "" means that lines
    // stay whole. What counts is whether a character divides the lines in a sensible way, not how
    // often it occurs: in "12,50;Rent, power" the commas belong to a number and a phrase, and ";"
    // wins. Several pairs differ in little: "1,200\n2,350\n3,120" is divided, but "£1,200\n£2,350"
    // is not, since the currency sign shows that these are amounts.
    const std::pair<const char *, const char *> cases[] = {
        {"a\tb\tc\nd\te\tf", "\t"},
        {"a;b\nc;d", ";"},
        {"a,b\nc\nd", ","},
        {"", ""},
        {"word", ""},
        {"12,50;Rent, power\n-3,00;Bread\n7:10,00;Wine", ";"},
        {"x,a;b;c\ny,d\nz,e;f", ","},
        {"1,\"two\nlines, here\"\n2,\"one; line\"", ","},
        {"Ann,\"Tel: 1\nFax: 2\nWeb: x\"\nBob,\"Tel: 3\nFax: 4\nWeb: y\"", ","},
        {"\"Tel: 1\nFax: 2\nWeb: x\";Ann\n\"Tel: 3\nFax: 4\nWeb: y\";Bob", ";"},
        {"09:00\tTalk, tea\n10:30\tWalk", "\t"},
        {"a, b|1\nc|2\nd, e, f|3", "|"},
        {"10:30\n11:45", ""},
        {"http://a.de/b\nhttps://c.de/d", ""},
        {"C:\\a.jpg\nC:\\b.jpg", ""},
        {"photos:/home/ann\nmusic:/srv", ":"},
        {"ann:x:12:5:/home/ann\nbob:x:7:11:/home/bob", ":"},
        {"#REF!\nHello!", ""},
        {"\n\n\na;b\n\n\n1;2", ";"},
        {"Name, first name;Born\nLee, Ann;1980", ";"},
        {"Lee, Ann\nMay, Bob", ","},
        {"Mon: soup, ham, fish\nTue: pizza\nWed: rice, peas, jam\nThu: stew, tea, pie", ":"},
        {"December 28, 2026\nJanuary 4, 2027", ""},
        {"Date, Steps\nJan 1, 8200\nJan 2, 7450\nJan 3, 9120", ","},
        {"Dear Ann,\nRent $1,250 from May\nThanks, Bob", ""},
        {"At:,Sold\n$5,200\n$7,300\n$8,250\n$9,100", ","},
        {"1 2 3\n4 5 6", " "},
        {"Amount\n1,200.00\n950.00\n12,345.67", ""},
        {"1,200\n2,350\n3,120", ","},
        {"Month Sales\nJan 25\nFeb 70\nMar 112", " "}, // of which Jan 25 is a day
        {"Guests 2026\nMay 3\nnobody yet\nJune 12", ""},
        {"1,200.25\n2,350.50", ","}, // as two columns of numbers are saved
        {"£1,200\n£2,350", ""},
        {"$1,250/mo\n$1,400/mo", ""},
        {"Rent 1,250\nFood 1,300", " "},
        {"May 4, 2026, Lions, 5:2\nMay 9, 2026, Eagles, 1:1", ""},
        {"Dear Ann,\nplease pay by May 31, 2026.\nThanks, Bob", ""},
        {"Dear Ann,\nI owe you $1,250.\nYours,", ""},
        {"12,\n15,\n18", ","},
        {"Mon-Fri:8:00-18:00\nSat:9:00-14:00", ""},
        {"8:00 AM Breakfast\n9:30 AM Meeting\n1:00 PM Lunch", ""},
        {"0,101.32\n1,101.35", ","},
        {"Milk\nEggs, ten\nBread\nTea, green\nApples", ""},
        {"\"Tea\";\"1,80\"\n\"Coffee\";\"2,50\"", ";"},
        {"Sales 2026\n\nQuarter,Sales\nQ1,250\nQ2,310", ","},
        {"Day, Reason, Hours\n1, Fault, 3.5\n2, Grid; informed, 0.4\n3, Yaw, 2.1", ","},
        {"To do\nCall Ann\nPay rent\nBuy new shoes\nSleep", ""}};
    // The options live until the end of the whole statement, so their separators can be compared
    // without keeping the object.
    for (const auto &[data, separators] : cases)
        EXPECT_EQ(OwnedParseOptions(stf_parse_options_guess(data))->separator_chars, separators) << data;
    // Text known to come from a table gives the comma more weight, yet amounts still have to stay
    // whole, even those like "Rent 1,250.50" that have a word before them.
    for (const char *amounts : {"Rent $1,250/mo\nFood $1,400/mo", "Rent 1,250.50\nFood 1,300.00"})
        EXPECT_EQ(OwnedParseOptions(stf_parse_options_guess(amounts, STF_FROM_TABLE))->separator_chars, "") << amounts;
    // "101,250" could be one number, but the heading "Room,Guests" has a comma as well and no
    // digits. So the column of guests holds 250 and 300, and the title above, without any comma,
    // must not speak against it.
    const char *const table = "Hotel guests\nRoom,Guests\nRoom 101,250\nMain Street 12,300";
    EXPECT_EQ(OwnedParseOptions(stf_parse_options_guess(table, STF_FROM_TABLE))->separator_chars, ",");
    // Names and phone numbers have the same count of blanks in both of their lines. That alone
    // must not make columns of them, wherever the text comes from.
    for (const char *list : {"Ann Lee\nBob Fox", "617 555 0101\n617 555 0102"})
        for (const StfOrigin origin : {STF_FROM_TABLE, STF_FROM_CLIPBOARD})
            EXPECT_EQ(OwnedParseOptions(stf_parse_options_guess(list, origin))->separator_chars, "") << list;
}

// Wherever people write them. "#" is the value.
TEST(TextParse, TearsNoValueInLettersAndLists)
{
    core_start();
    // Eight texts with seven values each make 56 cases. They cover letters, lists and notes, with
    // the value at the start, in the middle and at the end of a line.
    for (std::string text :
         {"Dear Ann,\nit will be #.\nThanks, Bob", "Hi Bob,\n# is fine\nYours,", "Plan:\nTea #\nMilk\nBread #",
          "Mon: #\nTue: closed\nWed: #", "Tea, #\nMilk,#\nJam, #\nSalt, #",
          "- # for Ann\n- # for Bob\n- nothing for Eve", "Tea #\nMilk #\nOlive oil #", "# Breakfast\n# Lunch\n# Tea"})
        for (const std::string value :
             {"1,250", "$1,250.50", "8:30", "8:30-12:00", "1:00 PM", "May 31, 2026", "5/31/2026"}) {
            std::string whole = text;
            // Each "#" is replaced in turn, and the search goes on behind the inserted value. The
            // template itself stays as it was, because its "#" signs are counted below.
            for (size_t at = 0; (at = whole.find('#', at)) != whole.npos; at += value.size())
                whole.replace(at, 1, value);
            const std::string rows = parsed(OwnedParseOptions(stf_parse_options_guess(whole)).get(), whole);
            size_t wanted = size_t(std::ranges::count(text, '#')), found = 0;
            // A torn value has a "|" inside, as in "1|250", and is not found. So the count equals
            // the number of "#" signs only if each value came through in one field; other cuts in
            // the line are allowed.
            for (size_t at = 0; (at = rows.find(value, at)) != rows.npos; at += value.size())
                ++found;
            EXPECT_EQ(found, wanted) << rows;
        }
}

TEST(TextParse, DividesWhatBlanksLineUp)
{
    core_start();
    using Rows = std::vector<StfRow>;
    // Each text comes with the rows it should start with; a case may list fewer than the text has.
    // {} is an empty line and "" an empty cell before a filled one, while empty cells at the end
    // of a row are left out. In "Apple     12", "New York   5" and "Salt 3 kg  7" the numbers end
    // at the same place, so that edge makes the column, and neither the blank in "New York" nor
    // the 3 in the middle does.
    const std::pair<const char *, Rows> cases[] = {
        {"     5    20.83   50.6\n123456     1.00 -150.6\n", {{"5", "20.83", "50.6"}, {"123456", "1.00", "-150.6"}}},
        {"Apple  12\nMelon   5", {{"Apple", "12"}, {"Melon", "5"}}},
        {"Apple     12\nNew York   5\nSalt 3 kg  7", {{"Apple", "12"}, {"New York", "5"}, {"Salt 3 kg", "7"}}},
        {"5 Jan 2027   Rent  1,200.00\n12 Feb 2027  Gas      85.10",
         {{"5 Jan 2027", "Rent", "1,200.00"}, {"12 Feb 2027", "Gas", "85.10"}}},
        {"  5  10 100\n 12 200  30", {{"5", "10", "100"}, {"12", "200", "30"}}},
        {"Monday     8:00 - 12:00\nThursday   10:30 - 18:00",
         {{"Monday", "8:00 - 12:00"}, {"Thursday", "10:30 - 18:00"}}},
        {"  PID TTY          TIME CMD\n 1234 pts/0    00:00:00 bash\n 5678 pts/0    00:00:01 top",
         {{"PID", "TTY", "TIME", "CMD"}, {"1234", "pts/0", "00:00:00", "bash"}, {"5678", "pts/0", "00:00:01", "top"}}},
        {"Our trip to Rome 2026\nHotel        420.00\nOlive oil      9.50\nTea            3.20\nBread          "
         "2.10\nJam   "
         "         4.00\n"
         "Rice           2.20\nFish           9.90\nEggs           3.10\nSalt           0.50\nBus            7.00",
         {{"Our trip to Rome 2026"}, {"Hotel", "420.00"}, {"Olive oil", "9.50"}}},
        {"Toilet paper 14.90\nOlive oil    7.90\nMilk         2.50\nSea salt     1.10\nTea          3.20\nBread        "
         "2.10\n"
         "Jam          4.00\nRice         2.20\nFish         9.90\nEggs         3.10",
         {{"Toilet paper", "14.90"}, {"Olive oil", "7.90"}}},
        {"Milk            2.50\nBread           3.20\nTea             1.10\nToilet paper 1004.90\nJam             "
         "4.00\n"
         "Salt            0.50\nRice            2.20\nEggs            3.10\nFish            9.90\nOil             7.00",
         {{"Milk", "2.50"}, {"Bread", "3.20"}, {"Tea", "1.10"}, {"Toilet paper", "1004.90"}}},
        {"Name      Qty Price\nAnna      12 3.5\nChristina 7 10.25",
         {{"Name", "Qty", "Price"}, {"Anna", "12", "3.5"}, {"Christina", "7", "10.25"}}},
        // An empty cell among them moves none of the others.
        {"Name     Amount  Price\n"
         "Apple        10   1.00\n"
         "             12   3.50\n"
         "Fig          13   4.75\n"
         "Plum         14   6.00\n"
         "Kiwi         15   7.25\n"
         "Lime         16   8.50\n"
         "Date         17   9.75\n"
         "Nut          18  11.00\n"
         "Bean         19  12.25\n",
         {{"Name", "Amount", "Price"}, {"Apple", "10", "1.00"}, {"", "12", "3.50"}, {"Fig", "13", "4.75"}}},
        {"Window frame        40  B891  Dan Smith\n"
         "Paint, red 5 l          B640  Bo Li\n"
         "Putty               73  B424  Anna Berg\n"
         "Nails              105  K119  Ivo\n"
         "Lock                 8  A433  Eva\n"
         "Tape                89  K448  Eva\n"
         "Putty              107  B520  Anna Berg\n"
         "Ladder              63  K817  Eva\n"
         "Nails                2  A292  Ivo\n"
         "Tape                44  B672  Eva\n",
         {{"Window frame", "40", "B891", "Dan Smith"}, {"Paint, red 5 l", "", "B640", "Bo Li"}}},
        {"Date   Details  Money out  Money in\n01/12  Rent        853.31\n02/12  Refund                 930.43\n",
         {{"Date", "Details", "Money out", "Money in"},
          {"01/12", "Rent", "853.31"},
          {"02/12", "Refund", "", "930.43"}}},
        {"      Mon Tue Wed\nAnn     8   8\nBob         8\nCindy   8       4\n",
         {{"", "Mon", "Tue", "Wed"}, {"Ann", "8", "8"}, {"Bob", "", "8"}, {"Cindy", "8", "", "4"}}},
        {"Time  Line Platform\n08:05 12          3\n08:15 M7          1\n",
         {{"Time", "Line", "Platform"}, {"08:05", "12", "3"}, {"08:15", "M7", "1"}}},
        {"Club 2026\n\nNr   Port        Price\n1042 Rotterdam    3.74\n1043 Den Bosch  118.96\n",
         {{"Club 2026"}, {}, {"Nr", "Port", "Price"}, {"1042", "Rotterdam", "3.74"}, {"1043", "Den Bosch", "118.96"}}},
        {"Hotel guests\nYear Guests\n2000 108\n2001 13\n", {{"Hotel", "guests"}, {"Year", "Guests"}, {"2000", "108"}}},
        {"Item          Price\nPaint          4.90\nNails 3 in   118.08\nGarden hose 3 129.98\n",
         {{"Item", "Price"}, {"Paint", "4.90"}, {"Nails 3 in", "118.08"}, {"Garden hose 3", "129.98"}}},
        {"Ann     617 555 0101\nDr. Fox 617 555 0102\n", {{"Ann", "617 555 0101"}, {"Dr. Fox", "617 555 0102"}}},
        {"Name        Hours    Amount\nAnn            12.5    250.00\nBob             8.0     "
         "60.00\n-----------------------------\nAll prices with tax\n",
         {{"Name", "Hours", "Amount"}, {"Ann", "12.5", "250.00"}, {"Bob", "8.0", "60.00"}}},
        {"Mon  10:00 - 18:00\nTue  10:00 - 18:00\n", {{"Mon", "10:00 - 18:00"}, {"Tue", "10:00 - 18:00"}}},
        {"Ann Lee   12.50\nChristina Berg   1.00\nBob   13.00\n", {{"Ann Lee", "12.50"}, {"Christina Berg", "1.00"}}},
        // Commas that group digits divide nothing.
        {"Item        Amount\nRent    $1,200.00\nSalary  12,345,678\n",
         {{"Item", "Amount"}, {"Rent", "$1,200.00"}, {"Salary", "12,345,678"}}},
        {"Rent 1,200.00\nFood 1,350.50\n", {{"Rent", "1,200.00"}, {"Food", "1,350.50"}}},
        {"Lee, Ann    1980\nRay, Bob J.  975", {{"Lee, Ann", "1980"}, {"Ray, Bob J.", "975"}}},
        // Totals, letterheads and letters have no say in where the columns are.
        {"Smith Roofing             Page 1\n"
         "Pos  Work    Hours   Price\n"
         "1    Gutter   4.95   48.87\n"
         "2    Tiles   82.86   84.30\n"
         "Total to be paid  7,227.01\n",
         {{"Smith Roofing", "", "", "Page 1"},
          {"Pos", "Work", "Hours", "Price"},
          {"1", "Gutter", "4.95", "48.87"},
          {"2", "Tiles", "82.86", "84.30"},
          {"Total to be paid", "", "", "7,227.01"}}},
        {"Dear Ann,\n\nthis is what came in and went out. If\nanything is missing, please tell me.\n\n"
         "Day  Details    Paid out  Paid in\n1/5  Coach        382.50\n2/5  Cake sale               68.40\n\n"
         "I have to close the books on Friday.\nBest wishes, Bob\n",
         {{"Dear Ann,"},
          {},
          {"this is what came in and went out. If"},
          {"anything is missing, please tell me."},
          {},
          {"Day", "Details", "Paid out", "Paid in"},
          {"1/5", "Coach", "382.50"},
          {"2/5", "Cake sale", "", "68.40"}}},
        {"Sheet 12        Bristol\nFamily  Weight  Signed\n------  ------  ------\n1-2      42.76  Al\n",
         {{"Sheet 12", "", "Bristol"},
          {"Family", "Weight", "Signed"},
          {"------", "------", "------"},
          {"1-2", "42.76", "Al"}}},
        {"Smith,John     168.50   Tel: 1\nLee,Ann        161.25   Tel: 2\n",
         {{"Smith,John", "168.50", "Tel: 1"}, {"Lee,Ann", "161.25", "Tel: 2"}}},
        {"Item          Price\nSoup           4.50\nLamb chop     14.50\nTotal         19.00\nPlease pay to account "
         "12345678\n",
         {{"Item", "Price"},
          {"Soup", "4.50"},
          {"Lamb chop", "14.50"},
          {"Total", "19.00"},
          {"Please pay to account 12345678"}}},
        {"Coffee     2.50\nTea        2.00\nHot chocolate 3.50\nWater      1.80\n",
         {{"Coffee", "2.50"}, {"Tea", "2.00"}, {"Hot chocolate", "3.50"}, {"Water", "1.80"}}},
        {"Ann          12\nBob           9\nChristopher Wilson 14\nCy            7\n",
         {{"Ann", "12"}, {"Bob", "9"}, {"Christopher Wilson", "14"}, {"Cy", "7"}}},
        {"Item        Stock\nBolts       1,250\nNuts          850\nWashers, stainless 1,250\n",
         {{"Item", "Stock"}, {"Bolts", "1,250"}, {"Nuts", "850"}, {"Washers, stainless", "1,250"}}},
        {"Ng, Max             1976-07-15\nSchwarzenberger, Alexandra 1991-08-24\nMeier, Vera         1964-07-25\n",
         {{"Ng, Max", "1976-07-15"}, {"Schwarzenberger, Alexandra", "1991-08-24"}, {"Meier, Vera", "1964-07-25"}}},
        {"Mon | Ann    8:00  12:00\nTue | Bob    9:00  13:00\n",
         {{"Mon | Ann", "8:00", "12:00"}, {"Tue | Bob", "9:00", "13:00"}}},
        {"Mon:  Ann     8:00  12:00\nTue:  Bob     9:00  13:00\n",
         {{"Mon:", "Ann", "8:00", "12:00"}, {"Tue:", "Bob", "9:00", "13:00"}}},
        {"Soup; bread           4.50\nFish; chips           9.50\nTea; cake             3.20\n",
         {{"Soup; bread", "4.50"}, {"Fish; chips", "9.50"}, {"Tea; cake", "3.20"}}},
        {"12/02/2026; VISA  TESCO; -23.40\n13/02/2026; VISA  ASDA; -8.40\n",
         {{"12/02/2026", "VISA  TESCO", "-23.40"}, {"13/02/2026", "VISA  ASDA", "-8.40"}}},
        {"12/02/2026; VISA  TESCO\n13/02/2026; VISA  ASDA\n",
         {{"12/02/2026", "VISA  TESCO"}, {"13/02/2026", "VISA  ASDA"}}},
        {"12/02/2026;VISA  TESCO;-23.40\n13/02/2026;VISA  ASDA;-8.40\n",
         {{"12/02/2026", "VISA  TESCO", "-23.40"}, {"13/02/2026", "VISA  ASDA", "-8.40"}}},
        {"Name     Phone no.     Shifts\nAnn Lee  07700 900123       3\nBob Fox  07700 900456      12\n",
         {{"Name", "Phone no.", "Shifts"}, {"Ann Lee", "07700 900123", "3"}}},
        {"Item          Left   Balance\nSign \"Open\"          -$ 12.50\nLamp             3    $ 4.00\n",
         {{"Item", "Left", "Balance"}, {"Sign \"Open\"", "", "-$ 12.50"}, {"Lamp", "3", "$ 4.00"}}},
        // Texts that are too long for their column push the others to the right. Titles and notes have no say in that.
        {"Order of 13/07/2026\n\n"
         "Article       Pack    Count\n"
         "Milk          1 l        20\n"
         "Paint, white  -           4\n"
         "Compressor with two hoses  box        1\n"
         "Sugar         25 kg       3\n"
         "Please pay to account 12345678\n",
         {{"Order of 13/07/2026"},
          {},
          {"Article", "Pack", "Count"},
          {"Milk", "1 l", "20"},
          {"Paint, white", "-", "4"},
          {"Compressor with two hoses", "box", "1"},
          {"Sugar", "25 kg", "3"},
          {"Please pay to account 12345678"}}},
        {"Date      Text                  Paid out   Paid in\n01/12/26  Rent                    390.30\n"
         "02/12/26  Hotel Alpenblick, 3 nights  2,843.40\n11/12/26  Refund                            57.59\n"
         "14/12/26  Power                    34.79\n15/12/26  Wages                          2,047.69\n",
         {{"Date", "Text", "Paid out", "Paid in"},
          {"01/12/26", "Rent", "390.30"},
          {"02/12/26", "Hotel Alpenblick, 3 nights", "2,843.40"},
          {"11/12/26", "Refund", "", "57.59"}}},
        {"Member            Trainer           Fee\nAnn Smith         Bob Nowak         126.00\n"
         "Karl van der Berg Bob Huber         130.00\nZoe O'Neill       Olaf Huber         13.00\n",
         {{"Member", "Trainer", "Fee"},
          {"Ann Smith", "Bob Nowak", "126.00"},
          {"Karl van der Berg", "Bob Huber", "130.00"}}},
        // Titles are known again on the next page, and what they count is in no sum.
        {"Cash book                  Page   1\n\nDay    No  Text        Amount   Balance\n"
         "05/01  1   Rent        479.74    479.74\n06/01  2   Food        265.19    744.93\n\n"
         "Cash book                  Page   2\n\nDay    No  Text        Amount   Balance\n"
         "07/01  3   Power     1,950.74  2,695.67\n                     12,695.67\n",
         {{"Cash book", "", "", "Page   1"},
          {},
          {"Day", "No", "Text", "Amount", "Balance"},
          {"05/01", "1", "Rent", "479.74", "479.74"},
          {"06/01", "2", "Food", "265.19", "744.93"},
          {},
          {"Cash book", "", "", "Page   2"},
          {},
          {"Day", "No", "Text", "Amount", "Balance"},
          {"07/01", "3", "Power", "1,950.74", "2,695.67"},
          {"", "", "", "12,695.67"}}},
        {"Start date End date   Client\n12/04/2027 12/18/2027 City Council\n12/11/2027 12/19/2027 Magistrates\n",
         {{"Start date", "End date", "Client"}, {"12/04/2027", "12/18/2027", "City Council"}}},
        {"Profit and loss                      31/12/2026\n"
         "\n"
         "Account               2025          2026\n"
         "Rent             12,000.00     12,600.00\n"
         "Wages            85,420.10     91,033.55\n"
         "Postage             612.40        588.20\n"
         "\n"
         "Profit and loss                      31/12/2026\n"
         "\n"
         "Account               2025          2026\n"
         "Insurance         2,310.00      2,402.00\n",
         {{"Profit and loss                      31/12/2026"},
          {},
          {"Account", "2025", "2026"},
          {"Rent", "12,000.00", "12,600.00"}}},
        {"Debtors at 31/12/2026\n\nCustomer     30 days    60 days\nBaker         125.40       2.00\n"
         "Lee            8.00      12.50\n\nDebtors at 31/12/2026\n\nCustomer     30 days    60 days\n"
         "Miller        10.00      20.00\n",
         {{"Debtors at 31/12/2026"},
          {},
          {"Customer", "30 days", "60 days"},
          {"Baker", "125.40", "2.00"},
          {"Lee", "8.00", "12.50"},
          {},
          {"Debtors at 31/12/2026"}}},
        {"Cash book   Page   1\n\nItem    Amount EUR\nBaker   125.40 EUR\nLee       8.00 EUR\n\n"
         "Cash book   Page   2\n\nItem    Amount EUR\nMiller   10.00 EUR\n",
         {{"Cash book", "Page   1"}, {}, {"Item", "Amount", "EUR"}, {"Baker", "125.40", "EUR"}}},
        {"04/05/2026          28\n\nCycling   river     20 km\nRunning   park       8 km\n\n"
         "06/05/2026          29\n\nCycling   river     20 km\nRowing    club       9 km\n",
         {{"04/05/2026", "", "28"}, {}, {"Cycling", "river", "20 km"}}},
        {"Opening balance                 1,250.00\n\nDate   Text       Amount   Balance\n"
         "01/12  Rent       479.74    770.26\n05/12  Food        65.10    705.16\n",
         {{"Opening balance", "", "", "1,250.00"}, {}, {"Date", "Text", "Amount", "Balance"}}},
        {"01/11  Rent  650.00\n\n01/12  Rent  650.00\n03/12  Food   65.00\n",
         {{"01/11", "Rent", "650.00"}, {}, {"01/12", "Rent", "650.00"}}},
        {"Bus    2.40\n\nBus    2.40\nLunch  8.50\nBus    2.40\n",
         {{"Bus", "2.40"}, {}, {"Bus", "2.40"}, {"Lunch", "8.50"}}},
        {"Bus    2.40\n\nLunch  8.50\nBus    2.40\n\nLunch  8.50\nCoffee 1.90\n",
         {{"Bus", "2.40"}, {}, {"Lunch", "8.50"}, {"Bus", "2.40"}}},
        {"Carried over           125.40\n\n02/12  Bus               2.40\n02/12  Bus               2.40\n"
         "03/12  Lunch             8.50\n",
         {{"Carried over", "", "125.40"}, {}, {"02/12", "Bus", "2.40"}}},
        {"Room  Guest                 Due Notes\n1     Smith, J             0.00 pays on 31/12\n"
         "1     Miller, Ann         37.00\n2     O'Brien, Sean    1,204.50 late arrival\n"
         "2     Lee, Jo              0.00\n\nRoom  Guest                 Due Notes\n"
         "3     Pratt, Ann          74.00 key 14 lost\n",
         {{"Room", "Guest", "Due", "Notes"},
          {"1", "Smith, J", "0.00", "pays on 31/12"},
          {"1", "Miller, Ann", "37.00"}}},
        {"Night  Bar      Floor    Kitchen\nMon    Ann      Chidi    Jo\nTue    Marianne Ewa      Ann\n"
         "Wed    Ewa      Jo       Chidi\n",
         {{"Night", "Bar", "Floor", "Kitchen"}, {"Mon", "Ann", "Chidi", "Jo"}, {"Tue", "Marianne", "Ewa", "Ann"}}},
        {"Name               Amount  Paid\nAnn Miller         50.00   cash\nJoe van Berg       100.00  card\n"
         "Long & Sons Baker  1250.00 card\nUna Voss           25.00   cash\n",
         {{"Name", "Amount", "Paid"},
          {"Ann Miller", "50.00", "cash"},
          {"Joe van Berg", "100.00", "card"},
          {"Long & Sons Baker", "1250.00", "card"}}},
        {"Time   Home         Guests\nWeek 5\n18:00  City Alders  North\n20:00  Saint John   Blue Rock\nWeek 6\n"
         "9:30   Blue Rock    City Alders\n",
         {{"Time", "Home", "Guests"},
          {"Week 5"},
          {"18:00", "City Alders", "North"},
          {"20:00", "Saint John", "Blue Rock"},
          {"Week 6"}}},
        {"Name              Phone            Paid\nAnn Berg          0421 55 43 21   12.50\n"
         "Kindergarten Regenbogen 0421 55 43 22  8.00\nBob Li            0421 55 43 23  100.00\n",
         {{"Name", "Phone", "Paid"},
          {"Ann Berg", "0421 55 43 21", "12.50"},
          {"Kindergarten Regenbogen", "0421 55 43 22", "8.00"},
          {"Bob Li", "0421 55 43 23", "100.00"}}},
        {"\"Main St  5\"\n\"High Rd  17\"\n", {{"Main St  5"}, {"High Rd  17"}}}, // as it is saved
        {"a  \"b c\"\n\"d e f\" g h", {{"a", "", "b c"}, {"d e f", "g", "h"}}},   // as it is exported
        {"\"To do\" \"by Ann\"\n\"Pay the rent\" Ben", {{"To do", "by Ann"}, {"Pay the rent", "Ben"}}}};
    // The guess sees the whole text, but only as many rows are parsed as the case lists. This lets
    // a long table be checked by its first lines, while the later ones still have their say in
    // where the columns are.
    for (const auto &[text, rows] : cases)
        EXPECT_EQ(stf_parse_general(OwnedParseOptions(stf_parse_options_guess(text)).get(), text, int(rows.size())),
                  rows)
            << text;
}

// Where numbers have a comma, it still parts the values of the files that the program saves.
TEST(TextParse, TellsDecimalCommasFromSeparators)
{
    core_start();
    const CommaLocale locale;
    // A comma may be a decimal sign here, so "1,5\n2,5" stays whole. "1,2,3" can't be one number,
    // "0.1,0.2" has its decimals behind points, and "2026-12-01,3" has a day before the comma:
    // these are divided. In "Year,Visitors" the heading decides, although "2025,15" alone could be
    // a number.
    const std::pair<const char *, const char *> cases[] = {{"a,\"1,5\"\nb,2", ","},
                                                           {"1,2,3\n4,5,6", ","},
                                                           {"688,109,857\n434,802,747", ","},
                                                           {"1,5\n2,5", ""},
                                                           {"C:\\photos\\a.jpg\nC:\\photos\\b.jpg", ""},
                                                           {"\"1,5\"", ""},
                                                           {"1,5;a,b\n2;c", ";"},
                                                           {"a;b,Ann\nc,\nd;e,\n", ","},
                                                           {"2026-12-01,3\n2026-12-02,4", ","},
                                                           {"0.1,0.2,0.3", ","},
                                                           {"10:01,3.5\n10:02,3.7", ","},
                                                           {"-1.234,50 €\n3,00 €", ""},
                                                           {"Hallo,\n\nGold: 88,20 €\nSilber: 1,55 €", ":"},
                                                           {"1 234,50\n2 345,60", ""},
                                                           {"Milch 1,5l\nMehl 0,25kg\nZucker 500g", " "},
                                                           {"Zeit Ort\n10:30 Bonn\n11:45 Trier", " "},
                                                           {"Mai 26\n1 234,50\n980,00\nHaus 2\n2 345,60", ""},
                                                           {"Tag Gewicht\n1 101,2\n2 100,8\n3 99,9", " "},
                                                           {"2025 123,5\n2026 119,5", " "},
                                                           {"Year,Visitors\n2025,15\n2026,17\n2027,9\n", ","}};
    for (const auto &[data, separators] : cases)
        EXPECT_EQ(OwnedParseOptions(stf_parse_options_guess(data))->separator_chars, separators) << data;
    // Nor does a decimal one where blanks part the columns.
    const std::pair<const char *, const char *> tables[] = {
        {"Artikel    Preis      Summe\nTee         0,45   1.234,50\nTrauben     2,60      -1,80\n",
         "Artikel|Preis|Summe\nTee|0,45|1.234,50\nTrauben|2,60|-1,80\n"},
        {"Kaffee 2,50\nTee 1,80\n", "Kaffee|2,50\nTee|1,80\n"},
        {"Anna, 12,50 €\nBob, 8,00 €\nKim, 7,25 €\n", "Anna|12,50 €\nBob|8,00 €\nKim|7,25 €\n"},
        {"Milch:1,20\nBrot:2,50\n", "Milch|1,20\nBrot|2,50\n"},
        {"3x1,5\n5x2,5\n5x4\n", "3x1,5\n5x2,5\n5x4\n"},
        {"Tag\tFehlt\n1\t-\n2\t-\n", "Tag|Fehlt\n1|-\n2|-\n"},
        {"Kaffee 2,-\nKuchen 3,50\n", "Kaffee|2,-\nKuchen|3,50\n"},
        {"Tee, Kanne 4,50\nSaft, Glas 3,20\n", "Tee|Kanne 4,50\nSaft|Glas 3,20\n"},
        {"Tee: 8:30\nSaft: 19:00\n", "Tee|8:30\nSaft|19:00\n"},
        {"Bar, 2,5 kg\nCafé, 5 kg\nMarkt,10 kg\nHof, 7,5 kg\n", "Bar|2,5 kg\nCafé|5 kg\nMarkt,10 kg\nHof|7,5 kg\n"},
        {"Horta 38°31,9'N 28°37,4'W\nLajes 38°23,9'N 28°15,4'W\n",
         "Horta|38°31,9'N|28°37,4'W\nLajes|38°23,9'N|28°15,4'W\n"},
        {"Milch 1,5 l\nBrot\nKäse\nEier, zehn\n", "Milch 1,5 l\nBrot\nKäse\nEier, zehn\n"}};
    // Compares rows, not separators, because a cut may need more than one character to decide it.
    // In "Bar, 2,5 kg" the comma with a blank behind it divides and the one between digits
    // doesn't; by the same rule "Markt,10 kg" stays in one piece.
    for (const auto &[data, rows] : tables)
        EXPECT_EQ(parsed(OwnedParseOptions(stf_parse_options_guess(data)).get(), data), rows);
    // Set inside the scope of the comma locale and undone before it. The blank before "EUR"
    // belongs to the amount and must not divide it.
    const SessionIn germany("de_DE");
    EXPECT_EQ(OwnedParseOptions(stf_parse_options_guess("-97,20 EUR\n12,50 EUR"))->separator_chars, "");
}

TEST(TextParse, LeavesNumbersWholeThatBlanksGroup)
{
    core_start();
    const SessionIn france("fr_FR");
    // A blank may group digits or part two columns, and the rest of the table has to tell which.
    // "Dome 8 mm" was sold 2 times at 995, which makes the 1990 in the last column, so "2 995" is
    // two fields there. In "Total 1 930,00" nothing else in the table has a column where the 1
    // stands, so the number stays whole. A line such as "SIRET 123 456 789 00012" fits no column
    // and is left in one piece.
    const std::pair<const char *, const char *> cases[] = {
        {"Mois       Loyer   Courses\nJanvier 1 250,00    340,00 €\nMars      980,50  1 120,00 €\n",
         "Mois|Loyer|Courses\nJanvier|1 250,00|340,00 €\nMars|980,50|1 120,00 €\n"},
        {"Lyon  522 250\nParis 2 102 650\n", "Lyon|522 250\nParis|2 102 650\n"},
        {"Loyer   850,00\nGaz      90,00\nTotal 1 930,00\n", "Loyer|850,00\nGaz|90,00\nTotal|1 930,00\n"},
        {"Loyer   850,00\nGaz     190,00\nEau     145,00\nSIRET 123 456 789 00012\n",
         "Loyer|850,00\nGaz|190,00\nEau|145,00\nSIRET 123 456 789 00012\n"},
        {"Chaise             495:-\nTable            2 495:-\nRayon en bois de pin 2 495:-\n",
         "Chaise|495:-\nTable|2 495:-\nRayon en bois de pin|2 495:-\n"},
        {"Article           Vente  Prix   Somme\n"
         "Pile 312              2  45       90\n"
         "Filter Cerustop       4  89      356\n"
         "Dome 8 mm             2 995     1990\n"
         "Tuyau                 3  15       45\n",
         "Article|Vente|Prix|Somme\nPile 312|2|45|90\nFilter Cerustop|4|89|356\nDome 8 mm|2|995|1990\nTuyau|3|15|45\n"},
        {"Colle   7 274,30\nScie    7 703,38\nClous  12  65,62\n", "Colle|7|274,30\nScie|7|703,38\nClous|12|65,62\n"}};
    for (const auto &[data, rows] : cases)
        EXPECT_EQ(parsed(OwnedParseOptions(stf_parse_options_guess(data)).get(), data), rows);
    const SessionIn portugal("pt_PT"); // which has two ways to group them
    // Both "1 250,00" and "13 330,00" have to be known as one number, the first with one digit
    // before the blank and the second with two.
    const char *const statement =
        "03/12/2026  Mercearia     1 250,00    4 310,50\n05/12/2026  Hotel Faro      980,50   13 330,00\n";
    EXPECT_EQ(parsed(OwnedParseOptions(stf_parse_options_guess(statement)).get(), statement),
              "03/12/2026|Mercearia|1 250,00|4 310,50\n05/12/2026|Hotel Faro|980,50|13 330,00\n");
}

TEST(TextParse, ReadsWhatWasWrittenInAnotherLocale)
{
    core_start();
    // The session has its own locale, while the options name the one that the text was written in.
    // The three fields need that second one: day before month, and a comma before the decimals.
    const CommaLocale installed(LC_MESSAGES);
    const std::string data = "24.12.2004;3/4/2005;1.234,5";
    const OwnedParseOptions options(stf_parse_options_guess(data.c_str()));
    options->locale = "de_DE";
    const OwnedRegion region(stf_parse_region(options.get(), data, nullptr, {0, 0}));
    ASSERT_EQ(region->content.size(), 3u);
    // 38345 is 24 December 2004 and 38445 is 3 April 2005, a hundred days later. Read with the
    // month first, "3/4/2005" would give 38415 instead.
    const double expected[] = {38345, 38445, 1234.5};
    for (size_t i = 0; i < 3; ++i)
        EXPECT_EQ(value_get_as_float(region->content[i].cell->value), expected[i]);
    // The same text read after the import gives 4 March again, so the locale of the options holds
    // for the import alone and is put back when it ends.
    const OwnedValue here(format_match("3/4/2005", nullptr, nullptr));
    EXPECT_EQ(value_get_as_int(here.get()), 38415); // in March
}

// Shown as in the country.
TEST(TextParse, TheDaysOfAColumnHaveOneOrder)
{
    core_start();
    // Gives the values of a one-column text as they are shown, with a "'" before those that stayed
    // texts. The format is the one that the import gave to the value, so the result tells both how
    // a day was read and how it looks.
    const auto column = [](const std::string &data) {
        StfParseOptions po;
        po.parsetype = PARSE_TYPE_CSV;
        const OwnedRegion region(stf_parse_region(&po, data, nullptr, {0, 0}));
        std::vector<std::string> texts;
        for (const CellCopy &copy : region->content)
            texts.push_back((copy.cell->value->type == VALUE_STRING ? "'" : "") +
                            format_value(copy.cell->value->fmt, copy.cell->value, nullptr, -1, nullptr));
        return texts;
    };
    // 23 can't be a month, so the whole column has the day first and "12/05/2026" is 12 May. It is
    // shown in the order of the session, as 05/12/2026.
    EXPECT_THAT(column("Day\n12/05/2026\n23/12/2026 10:30"), ElementsAre("'Day", "05/12/2026", "12/23/2026 10:30"));
    // Here one line needs the day first and another the month first. No order fits both, so the
    // country's own is used and the line that doesn't fit it stays a text.
    EXPECT_THAT(column("12/05/2026\n23/12/2026\n12/23/2026"), ElementsAre("12/05/2026", "'23/12/2026", "12/23/2026"));
    EXPECT_THAT(column("5/6\n7/8"), ElementsAre("'5/6", "'7/8")); // perhaps sizes
    EXPECT_THAT(column("11/01\n12/01"), ElementsAre("11/01", "12/01"));
    EXPECT_THAT(column("5/6"), ElementsAre("5/6"));
    // Reads a column for which a format was chosen and gives its days counted from 5 January 2027,
    // whose number is 46392. So 0 and 19 are the 5th and the 24th of January.
    const auto looking = [](const char *format, const char *data) {
        StfParseOptions po;
        po.parsetype = PARSE_TYPE_CSV;
        po.columns.emplace_back(true, OwnedFormat(style_format_new_XL(format, false)));
        const OwnedRegion region(stf_parse_region(&po, data, nullptr, {0, 0}));
        std::vector<double> days;
        for (const CellCopy &copy : region->content)
            days.push_back(value_get_as_float(copy.cell->value) - 46392); // after 5 January 2027
        return days;
    };
    // "24/01/2027" can only have the day first, and this outweighs the order in the chosen format.
    // The 05/01 above it follows and is 5 January, also under "m/d/yy".
    for (const char *format : {"m/d/yy", "d-mmm-yy", "dd/mm/yyyy"})
        EXPECT_THAT(looking(format, "05/01/2027\n24/01/2027"), ElementsAre(0, 19)) << format;
    EXPECT_THAT(looking("dd/mm/yyyy", "01/05/2027\n01/24/2027"), ElementsAre(0, 19));
    // Either order is possible for both lines, so the chosen format decides: these are the 5th and
    // 6th of January, not the first of May and of June.
    EXPECT_THAT(looking("dd/mm/yyyy", "05/01/2027\n06/01/2027"), ElementsAre(0, 1)) << "as it was chosen";
    EXPECT_THAT(looking("m/d/yy", "20270105\n20270124"), ElementsAre(0, 19));
    const SessionIn britain("en_GB");
    // This format puts the year first and says nothing about days with slashes, so the country's
    // order is used, which is day first in Britain. Under "m/d/yy" in the next line the format
    // does say something, and it wins over the country.
    EXPECT_THAT(looking("yyyy-mm-dd", "05/01/2027\n06/01/2027"), ElementsAre(0, 1));
    EXPECT_THAT(looking("m/d/yy", "01/05/2027\n01/06/2027"), ElementsAre(0, 1));
    EXPECT_THAT(column("12/05/2026\n12/23/2026"), ElementsAre("05/12/2026", "23/12/2026"));
    EXPECT_THAT(column("12/05/2026\n11/04/2026"), ElementsAre("12/05/2026", "11/04/2026")); // both are possible
}

TEST(TextParse, AChosenFormatSaysWhatFieldsAre)
{
    core_start();
    // Each case has a format chosen for the column, the fields, and how they look in that format.
    // Under "mm:ss" the field 3:25 is 3 minutes and 25 seconds; taken for hours it would show as
    // 25:00. Under "0.00" the field 1/2 is a half and under "d-mmm" such a field is a day. Where
    // "d/m/yy" leaves 25/12 unchanged it is still a text, since a day would show its year.
    for (const auto &[format, data, shown] : {std::tuple("mm:ss", "3:25\n12:40", "03:25 12:40"),
                                              {"# ?/?", "1/2\n3/4\n1/3", " 1/2  3/4  1/3"},
                                              {"0.00", "1/2\n3/4", "0.50 0.75"},
                                              {"0", "1-2\n2-3", "1-2 2-3"}, // results
                                              {"d-mmm", "5/6\n7/8", "6-May 8-Jul"},
                                              {"d/m/yy", "1/2\n13/2\n25/12", "1/2 13/2 25/12"}, // of another country
                                              {"h:mm", "2026-12-14T14:02:00\n2026-12-15T09:10:00", "14:02 9:10"}}) {
        StfParseOptions po;
        po.parsetype = PARSE_TYPE_CSV;
        po.columns.emplace_back(true, OwnedFormat(style_format_new_XL(format, false)));
        const OwnedRegion region(stf_parse_region(&po, data, nullptr, {0, 0}));
        std::string text;
        // The column's chosen format is used here, not the one of the value, because the question
        // is what a person would see after choosing it.
        for (const CellCopy &copy : region->content)
            text += (text.empty() ? "" : " ") +
                    format_value(po.columns[0].format.get(), copy.cell->value, nullptr, -1, nullptr);
        EXPECT_EQ(text, shown) << format;
    }
}

TEST(TextParse, DaysOfOneYearStayInItAlsoWhereDaysWereChosen)
{
    const TestBook book("");
    const OwnedFormat look(style_format_new_XL("m/d/yyyy", false));
    // Ten cells get the format, more than the six lines need, so that each of the pasted values
    // meets a cell that shows days.
    const Range cells = {{0, 0}, {0, 9}};
    sheet_style_apply_range(book.sheet(), &cells, mstyle_new_with_format(look.get()));
    StfParseOptions chosen, pasted; // where the cells show days
    chosen.columns.emplace_back(true, OwnedFormat(style_format_ref(look.get())));
    // Two ways to say that days are wanted: the options name the format of the column, or the
    // cells that the text goes into have it already. Both have to give the same result.
    for (StfParseOptions *po : {&chosen, &pasted}) {
        po->parsetype = PARSE_TYPE_CSV;
        const OwnedRegion region(stf_parse_region(po, "1/15\n2/30\n4/20\n7/10\n10/9\n12/28", book.sheet(), {0, 0}));
        std::vector<double> days;
        for (const CellCopy &copy : region->content)
            if (copy.cell->value->type != VALUE_STRING) // the 30th of February
                days.push_back(value_get_as_float(copy.cell->value));
        // "2/30" is no day and stays a text, so five of the six lines count. Their order in the
        // year is the order of the lines, so a line that was given another year than its
        // neighbours would break the sorting.
        EXPECT_EQ(days.size(), 5);
        EXPECT_TRUE(std::ranges::is_sorted(days));
    }
}

TEST(TextFormat, SavedSheetComesBack)
{
    // The first row and the first column of the book are empty and don't get into the file, so "x"
    // from B2 becomes the first field. Within the filled part each row is written with its three
    // fields, the empty ones too, as "1.5,," shows. The day is written with the year first, which
    // has one meaning in each country.
    const TestBook book("\n | x | | he said \"hi\"\n | 1.5\n\n | 3/4/2005 | 4111111111111111 | 10:30");
    sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 1, 3), "two\nlines", nullptr);
    const CellPos beside = {6, 9}; // what floats there, such as charts, gives the file no rows
    cell_set_comment(book.sheet(), &beside, "Ann", "A note");
    const ScratchFolder folder;
    const std::string uri = *ov_filename_to_uri((folder / "a.csv").c_str());
    const Ref cc = recording_context_new();
    QdlCmdContext *context = QDL_CMD_CONTEXT(cc.get());
    ASSERT_TRUE(wb_view_save_as(book.wbv, qdl_file_saver_for_id("Quadrel_stf:stf_csv"), uri.c_str(), context));
    EXPECT_EQ(folder.read("a.csv"),
              "x,,\"he said \"\"hi\"\"\"\n1.5,,\n\"two\nlines\",,\n2005-03-04,4111111111111111,10:30\n");

    // No opener is named, so the file has to be recognised before it is read. What stood in B4 is
    // now in A3, because the empty row and column were left out.
    const Ref ioc(quadrel_io_context_new(context));
    WorkbookView *wbv = wb_view_new_from_uri(uri.c_str(), nullptr, ioc.get(), nullptr);
    ASSERT_TRUE(wbv);
    const Sheet *sheet = wb_view_cur_sheet(wbv);
    EXPECT_EQ(sheet->name_unquoted, "a.csv");
    EXPECT_STREQ(value_peek_string(sheet_cell_get(sheet, 0, 2)->value), "two\nlines");
    EXPECT_EQ(sheet_cell_get(sheet, 0, 1)->value->type, VALUE_FLOAT);
    workbook_unref(wb_view_workbook(wbv));
}

// Saves the book's sheet, and gives the file's text and the first row's numbers when it is opened again.
static std::pair<std::string, std::vector<double>> save_and_open(const TestBook &book)
{
    const ScratchFolder folder;
    const std::string uri = *ov_filename_to_uri((folder / "a.csv").c_str());
    const Ref cc = recording_context_new();
    QdlCmdContext *context = QDL_CMD_CONTEXT(cc.get());
    EXPECT_TRUE(wb_view_save_as(book.wbv, qdl_file_saver_for_id("Quadrel_stf:stf_csv"), uri.c_str(), context));
    const Ref ioc(quadrel_io_context_new(context));
    WorkbookView *wbv = wb_view_new_from_uri(uri.c_str(), nullptr, ioc.get(), nullptr);
    const Sheet *sheet = wb_view_cur_sheet(wbv);
    std::vector<double> numbers;
    // Goes on until a column has no cell in the first row, so an empty cell ends the list. A text
    // in that row counts as 0.
    for (int col = 0; const Cell *cell = sheet_cell_get(sheet, col, 0); ++col)
        numbers.push_back(value_get_as_float(cell->value));
    workbook_unref(wb_view_workbook(wbv));
    // The result is put together before the folder goes out of scope, so the file can still be
    // read here.
    return {folder.read("a.csv"), numbers};
}

TEST(TextFormat, TimesAndDaysKeepWhatTheyAre)
{
    // What is written has to say more than the cell shows, or the number would come back as
    // another one. 95.3 seconds shown as minutes are written with an hour, "0:01:35.300", so that
    // 1:35 can't be taken for hours. 46380.4375 shows "10:30" only, but its day is written too:
    // .4375 of 24 hours is 10.5. 1.25 days are 30 hours.
    const struct {
        double number;
        const char *format, *text;
    } cases[] = {{95.3 / 86400, "mm:ss.0", "0:01:35.300\n"},
                 {46380.4375, "h:mm", "\"2026-12-24 10:30:00\"\n"}, // only its hour is shown
                 {46380, "yyyy-mm-dd h:mm", "\"2026-12-24 00:00:00\"\n"},
                 {1.25, "[h]:mm", "30:00\n"},
                 {-5, "d/m/yy", "-5\n"}, // no day of any calendar
                 {1e10, "d/m/yy", "10000000000\n"}};
    for (const auto &[number, format, text] : cases) {
        const TestBook book("0");
        Value *value = value_new_float(number);
        value_set_fmt(value, OwnedFormat(style_format_new_XL(format, false)).get());
        cell_set_value(sheet_cell_fetch(book.sheet(), 0, 0), value);
        const auto [saved, numbers] = save_and_open(book);
        EXPECT_EQ(saved, text);
        // 1e-8 of a day is a little under a thousandth of a second, which is as exact as the three
        // written decimals of a second.
        EXPECT_THAT(numbers, ElementsAre(testing::DoubleNear(number, 1e-8)));
    }
}

TEST(TextFormat, WholeNumbersSideBySideStayTwoWhereNumbersHaveAComma)
{
    // The book is filled before the locale changes. The file then holds "2025,15", which could be
    // read as one number with decimals, so the import has to find two whole numbers side by side.
    const TestBook book("2025 | 15");
    const CommaLocale locale;
    EXPECT_THAT(save_and_open(book).second, ElementsAre(2025, 15));
}

// Opens a string as a file a.csv without going over the disk, and lets the caller look at the
// workbook. The opener is named, so this doesn't test how a format is recognised. The workbook is
// released as soon as look returns, so nothing may keep a pointer into it. The result is the
// notice that the import left, or "" if there was none.
static std::string import_text(const std::string &data, const std::function<void(const Workbook *wb)> &look)
{
    core_start();
    const Ref input(gsf_input_memory_new_clone(reinterpret_cast<const guint8 *>(data.data()), gsf_off_t(data.size())));
    gsf_input_set_name(input.get(), "a.csv");
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(recording_context_new().get())));
    WorkbookView *wbv =
        wb_view_new_from_input(input.get(), qdl_file_opener_for_id("Quadrel_stf:stf_csvtab"), ioc.get(), nullptr);
    EXPECT_TRUE(wbv);
    if (!wbv)
        return "";
    look(wb_view_workbook(wbv));
    workbook_unref(wb_view_workbook(wbv));
    return ioc->info ? error_text(ioc->info.get()) : "";
}

// Opens a file, types a text into A9, and gives what is then saved.
static std::string after_a_round(const std::string &text, const char *typed)
{
    std::string saved;
    import_text(text, [&](const Workbook *wb) {
        // Row index 8 is A9. Files with fewer lines get empty lines up to there, which is why the
        // expected texts have runs of "\n" before the last one. A file with nine lines has its
        // last one replaced.
        sheet_cell_set_text(sheet_cell_fetch(wb->sheets[0], 0, 8), typed, nullptr);
        // The typed text may be a formula, and the export writes its result, so the results have
        // to be up to date first.
        workbook_recalc(const_cast<Workbook *>(wb));
        StfExportOptions options = {TERMINATOR_LF, ',', {wb->sheets[0]}, QUOTING_WHEN_NEEDED, '"', {}, {}, {}, {}};
        // Collects the pieces in a string and says that writing went well. The separator is a
        // comma whatever the file had before, and quotes are used only where they are needed.
        options.write_func = [&](std::string_view piece) { return saved += piece, true; };
        EXPECT_TRUE(stf_export(options));
    });
    return saved;
}

TEST(TextFormat, AllDigitsOfAFileStay)
{
    // -9007199254740993 is one more than 2 to the power of 53, from where a double no longer holds
    // each whole number, and "007" would lose its zeros. They have to come out digit by digit, yet
    // A8+A7 below still has to add 1067 and 7 to 1074.
    const std::string shipments = "12345678901234567\n-9007199254740993\n00000012345678901\n4111111111111111\n"
                                  "'s-Hertogenbosch\n+4917012345678\n007\n01067\n";
    EXPECT_EQ(after_a_round(shipments, "=A8+A7"), shipments + "1074\n"); // these are numbers
    EXPECT_EQ(after_a_round("16:9\n1E5\n2004-12-24\n1500000000000000000\n", "x"),
              "16:9\n1E5\n2004-12-24\n1500000000000000000\n\n\n\n\nx\n");
    const std::string marks = "005.1\n823.914\n005.133\n\n\n\n\n\n005.2\n";
    EXPECT_EQ(after_a_round(marks, "005.74"), "005.1\n823.914\n005.133\n\n\n\n\n\n005.74\n");
    // The two numbers have nine and eleven digits, so no common width can bring the zeros back.
    // The new one has to keep its zero for itself, as the format of the cells stays General.
    const std::string phones = "034317123\n01712345678\n\n\n\n\n\n\n";
    EXPECT_EQ(after_a_round(phones, "0343171234"), phones + "0343171234\n");
    import_text(phones, [](const Workbook *wb) { // who types another one there has its digits alone
        EXPECT_TRUE(style_format_is_general(mstyle_get_format(sheet_style_get(wb->sheets.front(), 0, 0))));
    });
    // These codes do have one width, five digits. The ninth line is replaced by another code,
    // which has to come out with the zero that was typed.
    const std::string codes = "01067\n10115\n\n\n\n\n\n\n01069\n"; // one that is typed there keeps its zero, too
    EXPECT_EQ(after_a_round(codes, "01099"), "01067\n10115\n\n\n\n\n\n\n01099\n");
}

TEST(TextFormat, AnAmountMayHaveItsSignBehindIt)
{
    // "1,234.50-" and "0.25+" are numbers, and their sum is -1234.25. "4.5+" and "1.50-2.50-" in
    // the same column are not, and they go back as they stood.
    EXPECT_EQ(after_a_round("\"1,234.50-\"\n0.25+\n4.5+\n1.50-2.50-\n", "=A1+A2"),
              "-1234.5\n0.25\n4.5+\n1.50-2.50-\n\n\n\n\n-1234.25\n");
    EXPECT_EQ(after_a_round("34-\n\"1,050-\"\n12.5-\n7-24-\n100.00-\n", "=SUM(A1:A3)"),
              "-34\n-1050\n-12.5\n7-24-\n-100\n\n\n\n-1096.5\n");
    // Amounts in brackets are negative: -1100, 900 and -250 make -450. "(a)" adds nothing to the
    // sum.
    EXPECT_EQ(after_a_round("\"(1,100)\"\n900\n(250)\n(a)\n", "=SUM(A1:A4)"),
              "\"(1,100)\"\n900\n(250)\n(a)\n\n\n\n\n-450\n");
    EXPECT_EQ(after_a_round("(250)\n(30)\n\n\n\n\n\n\n900\n", "x"), // in place of the only other number
              "-250\n-30\n\n\n\n\n\n\nx\n");
    // Without any other amount in the column, small numbers in brackets are only marks, so the sum
    // is 0. The first case of this kind above has larger ones and a plain number beside them.
    EXPECT_EQ(after_a_round("(1)\n(2)\n", "=SUM(A1:A2)"), "(1)\n(2)\n\n\n\n\n\n\n0\n"); // paragraphs
    EXPECT_EQ(after_a_round("2-\n4711-\n", "x"), "2-\n4711-\n\n\n\n\n\n\nx\n");         // a mark and a code
    // "1,250-" and "300-" add up to -1550. "149.-" is a price without cents and no negative
    // number, so it goes back with its sign.
    EXPECT_EQ(after_a_round("\"1,250-\"\n300-\n149.-\n", "=SUM(A1:A2)"), "-1250\n-300\n149.-\n\n\n\n\n\n-1550\n");
    EXPECT_EQ(after_a_round("62704-\n10001-\n62134\n", "x"), "62704-\n10001-\n62134\n\n\n\n\n\nx\n"); // post codes
    EXPECT_EQ(after_a_round("0464\n437\n313-\n51\n189-\n", "x"),
              "0464\n437\n-313\n51\n-189\n\n\n\nx\n");                                                // the plant above
    EXPECT_EQ(after_a_round("1-99\n100-\n1-99\n250-\n", "x"), "1-99\n100-\n1-99\n250-\n\n\n\n\nx\n"); // from so many on
    EXPECT_EQ(after_a_round("2026-06-01 - 2026-06-30\n437\n313-\n51\n", "x"),
              "\"2026-06-01 - 2026-06-30\"\n437\n-313\n51\n\n\n\n\nx\n");
    EXPECT_EQ(after_a_round("1200-\n5600-\n3400\n", "x"), "-1200\n-5600\n3400\n\n\n\n\n\nx\n");
    // The ordinary blank, the no-break one and the narrow no-break one have to be read alike as
    // the sign between thousands, since files from different programs have any of them.
    for (const std::string blank : {" ", "\u00a0", "\u202f"}) {
        const SessionIn france("fr_FR");
        EXPECT_EQ(after_a_round("1" + blank + "300-\n2" + blank + "524-\n", "x"), "-1300\n-2524\n\n\n\n\n\n\nx\n");
    }
    const SessionIn germany("de_DE");
    EXPECT_EQ(after_a_round("Vase;149,-;2-\n", "x"),
              "Vase,149,2-\n,,\n,,\n,,\n,,\n,,\n,,\n,,\nx,,\n"); // a price and a mark
}

TEST(TextFormat, ThePointsOfAColumnMeanOneThing)
{
    // "0.525" can't have a point between thousands, so the points of this column stand before
    // decimals. In this country that is no way to write a number, so the lines stay texts; read
    // the other way, 12.000 would turn into 12000.
    const CommaLocale locale;
    EXPECT_EQ(after_a_round("0.525\n-1.250\n12.000\n", "x"), "0.525\n-1.250\n12.000\n\n\n\n\n\nx\n");
    // "1,250.500" has both signs, and the last one has to be the decimal one. That settles what
    // "985.125" means as well.
    const std::string freight = "\"1,250.500\"\n985.125\n\n\n\n\n\n\n";
    EXPECT_EQ(after_a_round(freight, "x"), freight + "x\n");
    std::string parcels = "0.525\n";
    // Twelve lines that fit the country's way of writing thousands stand against the one that
    // doesn't. The last of them, row index 12, still has to be a text: the majority doesn't count.
    for (int i = 0; i < 12; ++i)
        parcels += "1.250\n";
    import_text(parcels, [](const Workbook *wb) {
        EXPECT_EQ(sheet_cell_get_value(wb->sheets.front(), 0, 12)->type, VALUE_STRING);
    });
    // Here each number can have a point between thousands, so they are 1250 and 12000 with the sum
    // 13250. In the next case "1,299.00" fits no number of this country and stays a text by
    // itself, without changing the others.
    EXPECT_EQ(after_a_round("1.250\n12.000\n", "=A1+A2"), "1250\n12000\n\n\n\n\n\n\n13250\n");
    EXPECT_EQ(after_a_round("1.250\n12.000\n\"1,299.00\"\n", "=A1+A2"), "1250\n12000\n\"1,299.00\"\n\n\n\n\n\n13250\n");
}

TEST(TextFormat, ACurrencyBesideAYearHeadsAColumnWithoutMoney)
{
    const SessionIn germany("de_DE");
    // "EUR" with the present year could be an amount or a heading. Above a bare 1200 it is a
    // heading and so a text; above "EUR 950", which is money for certain, it is an amount like its
    // neighbour.
    const std::string year = "EUR " + std::to_string(present_year());
    for (const auto &[below, type] : {std::pair("\n1200\n", VALUE_STRING), {"\nEUR 950\n", VALUE_INTEGER}})
        import_text(year + below, [&](const Workbook *wb) {
            EXPECT_EQ(sheet_cell_get_value(wb->sheets.front(), 0, 0)->type, type) << below;
        });
}

TEST(TextFormat, AmongMinutesWithTenthsNoTimeIsInHours)
{
    // The tenths in two of the lines show that these are minutes and seconds, so 12:02 is 722
    // seconds and not twelve hours. 705.3, 722 and 598.1 make 2025.4; the factor 86400 turns days
    // into seconds.
    const std::string laps = "11:45.3\n12:02\n9:58.1\n\n\n\n\n\n";
    EXPECT_EQ(after_a_round(laps, "=SUM(A1:A3)*86400"), laps + "2025.4\n");
    // 1.25, 0.75, 2 and 0.5 make 4.5, and twice that is 9. "3/4" taken for a day would add a
    // number of more than forty thousand.
    const std::string hours = "\"1 1/4\"\n3/4\n2\n1/2\n\n\n\n\n"; // nor is any fraction a day
    EXPECT_EQ(after_a_round(hours, "=SUM(A1:A4)*2"), hours + "9\n");
    EXPECT_EQ(after_a_round("10:15\n10:58\n42:30.5\n4:10.2\n", "=A1"),
              "10:15\n10:58\n42:30.5\n4:10.2\n\n\n\n\n10:15\n");
    import_text("1/2\n3/4\n5/16\n", [](const Workbook *wb) { // inches
        EXPECT_EQ(sheet_cell_get_value(wb->sheets.front(), 0, 2)->type, VALUE_STRING);
    });
}

TEST(TextExport, NumbersOfOrdinarySizeAreWrittenInFull)
{
    // The sum 500000 and 0.00001 are written without an exponent, while very large and very small
    // numbers have one. 2 to the power of 60 comes out with sixteen digits, rounded, because it is
    // a result and not something that stood in a file.
    const TestBook book("200,000 | 300,000 | =A1+B1 | 0.00001 | =1/3 | 1e300 | -1.5e-20 | =2^60");
    EXPECT_EQ(save_and_open(book).first,
              "200000,300000,500000,0.00001,0.3333333333333333,1e+300,-1.5e-20,1.152921504606847e+18\n");
}

TEST(TextExport, CodesBesideCountsAreNoDecimals)
{
    // Without quotes "50667,12" would be one number with decimals in this country. The quotes show
    // that the codes are texts; "Tea" needs none, since no number can begin with it. The 0 in the
    // expected list is the text "EUR1" read as a number.
    const SessionIn germany("de_DE");
    const TestBook book("'EUR1 | 12\n'50667 | 12\n'+4917 | 7\nTea | 3");
    const auto [saved, numbers] = save_and_open(book);
    EXPECT_EQ(saved, "\"EUR1\",12\n\"50667\",12\n\"+4917\",7\nTea,3\n");
    EXPECT_THAT(numbers, ElementsAre(0, 12)); // a pallet
}

TEST(TextFormat, RowsGrowForLineBreaks)
{
    // Three lines of text against one: the first row has to be more than twice as high as the
    // second.
    import_text("Ann,\"1 High Street\nLeeds\nEngland\"\nBob,York\n", [](const Workbook *wb) {
        const Sheet *sheet = wb->sheets[0];
        EXPECT_GT(sheet_row_get_info(sheet, 0)->size_pixels, 2 * sheet_row_get_info(sheet, 1)->size_pixels);
    });
}

TEST(TextFormat, OnlyAnEqualsSignBeginsAFormula)
{
    import_text("+1-617-555-0100,@anna,- Milk,-5,+3,=\"0\"&1,= oak", [](const Workbook *wb) {
        std::string values;
        for (int col = 0; col < 7; ++col) {
            const Value *value = sheet_cell_get(wb->sheets[0], col, 0)->value;
            // A text is marked with "|" and anything else with "#", so the string tells type and
            // value at once. "-5" and "+3" are numbers, a phone number and "@anna" are texts, and
            // ="0"&1 was computed to the text 01. "= oak" begins like a formula but is none, and
            // is kept as it stands.
            values += value_peek_string(value) + std::string(value->type == VALUE_STRING ? "|" : "#");
        }
        EXPECT_EQ(values, "+1-617-555-0100|@anna|- Milk|-5#3#01|= oak|");
    });
}

TEST(TextFormat, TimesOfInstrumentsAreTimesAndLookTheSame)
{
    // The "Z" doesn't move the time to that of the session, so the first two lines are equal and
    // the formula gives TRUE. The line with month 13 is no day and has to come out unchanged, as
    // do the parts of a second.
    const std::string log = "2004-12-24T18:30:00Z\n2004-12-24T18:30\n2004-12-24T06:00:00.250\n2004-13-24T06:00:00\n"
                            "2004-12-24T06:00:00+01:00\n10:11:12.123456\n\n\n";
    EXPECT_EQ(after_a_round(log, "=A1=A2"), log + "TRUE\n");
}

TEST(TextFormat, TheFirstLineMayNameTheSeparator)
{
    // The first line is an instruction and gives no row. It also outweighs the comma, which stays
    // inside the first field.
    import_text("sep=|\r\na,b|c\r\n", [](const Workbook *wb) {
        EXPECT_STREQ(value_peek_string(sheet_cell_get_value(wb->sheets.front(), 0, 0)), "a,b");
        EXPECT_STREQ(value_peek_string(sheet_cell_get_value(wb->sheets.front(), 1, 0)), "c");
    });
}

// As a list it would stay whole.
TEST(TextFormat, RowsOfATableMayHaveAnyLength)
{
    // The lines have between one and four fields. The name a.csv says that this is a table, so the
    // comma divides them although their lengths differ, and "Eve" is found in the second column
    // without the blank before it.
    import_text("Lee, Ann, 12 Hill Road\nRay, Bob\nFox\nOak, Eve, 7 Main Street, Boston\n", [](const Workbook *wb) {
        EXPECT_STREQ(value_peek_string(sheet_cell_get_value(wb->sheets.front(), 1, 3)), "Eve");
    });
}

TEST(TextFormat, DaysOfAFileHaveOneOrder)
{
    const std::string below = ",\n,\n,\n,\n,\n,\nx,\n";
    // 23/12 shows that the second column has the day first. The first column could be read either
    // way and follows it, so 3/4 is 3 April. Days that were read against the country's order are
    // written with the year first, which no reader can mix up.
    EXPECT_EQ(after_a_round("3/4/2026,12/05/2026\n5/4/2026,23/12/2026\n", "x"),
              "2026-04-03,2026-05-12\n2026-04-05,2026-12-23\n" + below);
    // 3/24 needs the month first and 23/12 the day first, so each column has its own order. The
    // first one agrees with the country and goes back as it stood.
    EXPECT_EQ(after_a_round("3/24/2026,12/05/2026\n5/4/2026,23/12/2026\n", "x"), // two writers
              "3/24/2026,2026-05-12\n5/4/2026,2026-12-23\n" + below);
    EXPECT_EQ(after_a_round("05/05/2026,\"13/05/2026 08:00\"\n13/05/2026,\"06/05/2026 08:00\"\n",
                            "x"), // the first is one in both
              "2026-05-05,\"2026-05-13 08:00:00\"\n2026-05-13,\"2026-05-06 08:00:00\"\n" + below);
}

TEST(TextFormat, OtherColumnsThanThoseDaysGoBackAsTheyStood)
{
    // 24/01 makes the second column one of another country, and it is written with the year first.
    // The amounts, percentages and times beside it have to keep their own look, such as the zero
    // in 08:30.
    EXPECT_EQ(
        after_a_round("x,05/01/2027,$1.20,20%,08:30\n,24/01/2027,$12.50,5%,09:15\n,,,,\n,,,,\n,,,,\n,,,,\n,,,,\n,,,,\n",
                      "y"),
        "x,2027-01-05,$1.20,20%,08:30\n,2027-01-24,$12.50,5%,09:15\n,,,,\n,,,,\n,,,,\n,,,,\n,,,,\n,,,,\ny,,,,\n");
}

TEST(TextFormat, DaysGoBackAsTheyStood)
{
    const SessionIn germany("de_DE");
    const std::string days = "24.12.2026\n9.1.2027\n\"17. juni\"\n9/12/2026\n\n\n\n\n"; // a street and an invoice
    // The day typed without a year gets the nearest one and is written in full. The street "17.
    // juni" and the number "9/12/2026" above it are texts and don't change.
    EXPECT_EQ(after_a_round(days, "5.1."), days + "05.01." + std::to_string(nearest_year(1)) + "\n");
    EXPECT_EQ(after_a_round(days, "=A1+1"), days + "25.12.2026\n");
    // 3/13 and 14/1 don't fit one order, so the column holds no days. A sum of texts is 0, which
    // shows that none of them was turned into a number.
    const std::string seats = "14/1\n3/13\n2/5\n\n\n\n\n\n";
    EXPECT_EQ(after_a_round(seats, "=SUM(A1:A3)"), seats + "0\n");
    const SessionIn sweden("sv_SE");
    // 24/12 and 31/12 can only be days, with the day first, as this country has it. Their column
    // therefore has no other sense, although a slash is also used in fractions.
    import_text("24/12\n31/12\n6/1\n", [](const Workbook *wb) {
        EXPECT_EQ(sheet_cell_get_value(wb->sheets.front(), 0, 1)->type, VALUE_INTEGER);
    });
}

TEST(TextFormat, WhatIsNewLooksAsItIsShown)
{
    // A column of a file, what is typed below it, and how that is written. The new value takes on
    // the look of the column where this loses nothing: 12/1/26 gets a year with four digits and
    // 6:05 a zero in front, as 09:02 has one. If the look would hide a part of it, as with the
    // seconds in 13:30:15, that part is written all the same.
    const struct {
        const char *file, *typed, *written;
    } cases[] = {
        {"\"Dec 2026\"\n12/24/2026\n", "12/31/2026", "12/31/2026"}, // the month stands above its days
        {"\"10 %\"\n19%\n$5\n", "7%", "7%"},
        {"11/28/2026\n", "12/1/26", "12/1/2026"},
        {"\"Dec 24\"\n", "1/6/2027", "1/6/2027"}, // keeps its year
        {"12/24/26\n", "5/3/1948", "5/3/1948"},
        {"\"12/25/2026 0:00\"\n", "12/26/2026 13:30:15", "\"12/26/2026 13:30:15\""},
        {"\"12/25/2026 0:00\"\n\"12/25/2026 1:00\"\n", "12/26/2026 13:30", "\"12/26/2026 13:30\""},
        {"12-14\n5/1\n3a\n", "4/2", "4/2"}, // houses
        {"0-0\n1-3\n", "2-1", "2-1"},       // results
        {"18:20\n09:02\n", "6:05", "06:05"},
        {"12/14\n5/1\n", "4/2", "4/2"},
        {"\"2026-03-04 11:30\"\n", "3/5/2026 9:15", "\"2026-03-05 09:15\""},
    };
    for (const auto &c : cases) {
        // Adds line feeds until there are eight, so that A9 is the line after the file's last one.
        // strchr with 0 finds the end of the string, which closes the range to count in. A file of
        // two lines gets six more.
        const std::string file = c.file + std::string(size_t(8 - std::count(c.file, strchr(c.file, 0), '\n')), '\n');
        EXPECT_EQ(after_a_round(file, c.typed), file + c.written + "\n");
    }
}

TEST(TextFormat, ResultsAreWrittenAsEveryProgramReadsThem)
{
    const std::string empty = ",\n,\n,\n,\n,\n,\n", prices = "x,$12.00\nx,$10.00\n" + empty; // else "$4.00", but 3.3333
    // 12/3 is 4, and it is written as a bare number without the currency of the cell it comes
    // from.
    EXPECT_EQ(after_a_round(prices, "=B1/3"), prices + "4,\n");
    const std::string year = std::to_string(nearest_year(1)),
                      days = "x,12/24\nx,1/5\n" + empty; // "1/5" would be a text
    // B2 is 5 January, so the formula gives the 6th. A computed day is written with its year in
    // front, though the days of the file have none and go back that way.
    EXPECT_EQ(after_a_round(days, "=B2+1"), days + year + "-01-06,\n");
    EXPECT_EQ(after_a_round("1/5\n\n\n\n\n\n\n\n12/24\n", "x"), "1/5\n\n\n\n\n\n\n\nx\n"); // perhaps a flat
}

// They go back into the file as they stood.
TEST(TextFormat, TwoNumbersAreADayWhereTheirColumnHasOneForSure)
{
    EXPECT_EQ(after_a_round("10-12\n45-47\n", "x"), "10-12\n45-47\n\n\n\n\n\n\nx\n");
    EXPECT_EQ(after_a_round("5/6\n07/08\n10/24\n", "x"), "5/6\n07/08\n10/24\n\n\n\n\n\nx\n");
    EXPECT_EQ(after_a_round("5/6\n7/8\n", "9/10"), "5/6\n7/8\n\n\n\n\n\n\n9/10\n"); // one that is typed there, too
    // In the first column 12/24 can only be a day, so 12/5 is one too, and they lie 19 days apart.
    // The sizes beside them don't become days, since 36/38 can't be one and the other column has
    // no say in theirs.
    import_text("Day,Size\n12/5,8-11\n12/24,36/38\n12/27-12/29,5/6", [](const Workbook *wb) {
        const Sheet *sheet = wb->sheets.front();
        EXPECT_EQ(value_get_as_int(sheet_cell_get_value(sheet, 0, 2)) -
                      value_get_as_int(sheet_cell_get_value(sheet, 0, 1)),
                  19);
        for (int row = 1; row < 4; ++row)
            EXPECT_EQ(sheet_cell_get_value(sheet, 1, row)->type, VALUE_STRING);
    });
    // The optional holds the session until the end of the round, so the country is set for the
    // import below and put back before the next round.
    for (const bool in_germany : {false, true}) { // "12/20" and "20.12."
        std::optional<SessionIn> germany;
        if (in_germany)
            germany.emplace("de_DE");
        std::string year; // its days follow one another, whatever today is
        // The twentieth of each month, written in the country's order. 20 can't be a month, so the
        // order is certain; what is left to find is one year for the twelve lines, and with two
        // different ones a later day would come before an earlier one.
        for (int month = 1; month <= 12; ++month)
            year += in_germany ? text_printf("20.%d.\n", month) : text_printf("%d/20\n", month);
        import_text(year.c_str(), [](const Workbook *wb) {
            for (int row = 1; row < 12; ++row)
                EXPECT_LT(value_get_as_int(sheet_cell_get_value(wb->sheets.front(), 0, row - 1)),
                          value_get_as_int(sheet_cell_get_value(wb->sheets.front(), 0, row)));
        });
    }
}

// Of the first column: 't' for a text and 'd' for a day or a number.
static std::string types(const std::string &text)
{
    // Counts line feeds to know how many rows to look at, so the text has to end with one for its
    // last line to be included.
    std::string types;
    import_text(text, [&](const Workbook *wb) {
        for (int row = 0; row < std::ranges::count(text, '\n'); ++row)
            types += sheet_cell_get_value(wb->sheets.front(), 0, row)->type == VALUE_STRING ? 't' : 'd';
    });
    return types;
}

TEST(TextFormat, PositionsAreNoDays)
{
    const SessionIn germany("de_DE");
    // One part that can't belong to a day makes texts of the whole column if the lines look like
    // numbering: 01.13. has no month, and 2.5.0 has no day. In "32.1.26" between two good days it
    // is taken for a slip, and the neighbours stay days.
    EXPECT_EQ(types("1.2.9\n1.2.10\n1.2.11\n"), "ttt");
    EXPECT_EQ(types("2.5.0\n2.3.27\n2.2.8\n"), "ttt");
    EXPECT_EQ(types("01.12.\n01.13.\n01.14.\n"), "ttt");
    EXPECT_EQ(types("12.1.26\n32.1.26\n13.1.26\n"), "dtd"); // a slip
    EXPECT_NE(types("28.02.\n29.02.\n01.03.\n"), "ttt");    // a birthday
    // 1 December 1895 lies before 1900, where the numbers of days begin, so it stays a text while
    // the days around it don't.
    EXPECT_EQ(types("1.2.2027\n1.12.1895\n1.3.27\n"), "dtd");
    EXPECT_EQ(types("4/12/4\n4. Dezember 2026\n26/12/4 8:30\n"), "tdt");    // no year has one digit
    EXPECT_EQ(types("1,892,122\n336,465\n1,5\n"), "ttd");                   // thousands of another country
    import_text("Dez 14\nDez 21\nDez 28\nJan 4\n", [](const Workbook *wb) { // not of 2014
        // The weeks run on over the end of the year: 28 December and 4 January have to be seven
        // days apart, so the last line belongs to the year after the others.
        const auto day = [&](int row) { return value_get_as_int(sheet_cell_get_value(wb->sheets.front(), 0, row)); };
        EXPECT_EQ(day(1) - day(0), 7);
        EXPECT_EQ(day(3) - day(2), 7);
    });
}

TEST(TextFormat, ShelfMarksAreNoDays)
{
    // One letter for each line of the file. A few lines that can't be days make texts of the good
    // ones as well, unless those are days beyond doubt: "28-1-10" falls with its neighbours, but
    // "2020-09-01" holds while "0000-00-00" below it is a text. The same lines can come out
    // differently from country to country, because the order of day and month decides which of
    // them are possible.
    const struct {
        const char *country, *file, *types;
    } cases[] = {
        {"da_DK", "15-45-6\n15-5-11\n28-40-2\n28-1-10\n3-17-22\n41-3-8\n7-30-1\n52-6-19\n", "tttttttt"},
        {"en_GB", "12/3/9\n12/3/10\n12/3/11\n", "ttt"}, // plots
        {"en_GB", "17/12/50\n175/10/20\n156/6/1\n116/3/25\n", "tttt"},
        {"en_GB", "20-45-45\n12-05-11\n40-47-84\n", "ttt"}, // banks
        {"en_GB", "3/17/22\n7/30/11\n15/45/6\n28/40/2\n", "tttt"},
        {"en_US", "3/17/22\n15/45/6\n28/40/2\n", "ttt"},
        {"sv_SE", "15-05-11\n15-45-16\n28-40-12\n", "ttt"},
        {"da_DK", "2020-9-1\n1989-35-2\n1989-40-12\n", "ttt"},
        {"da_DK", "2020-09-01\n0000-00-00\n2019-00-00\n", "dtt"}, // unknown days
        {"da_DK", "2020-09-01\n24-12-2011\n28-40-2\n15-45-6\n15-5-11\n24/12/11\n", "ddtttd"},
        {"da_DK", "24-12-11\n32-12-11\n26-12-11\n", "dtd"}, // a slip
        {"da_DK", "24-12-2011\n31-02-2011\n32-12-2011\n", "dtt"},
        {"da_DK", "05-12-11\n12-24-11\n12-25-11\n", "dtt"}, // of another country
        {"en_GB", "12/05/11\n12/24/11\n12/25/11\n", "ddd"},
        {"sv_SE", "26-12-07\n26-12-08\n26-13-32\n26-14-33\n", "ddtt"}, // slips of these years
        {"da_DK", "2026-9-1\n2026-35-2\n2026-41-12\n", "ttt"},
    };
    for (const auto &c : cases) {
        // Lives for one round, so each case starts from the country it names.
        const SessionIn country(c.country);
        EXPECT_EQ(types(c.file), c.types) << c.country << '\n' << c.file;
    }
}

TEST(TextFormat, FormulasAreComputedWhenAFileIsOpened)
{
    // The formula stands above the numbers it needs, so it can be computed only after the whole
    // file was read: twice the sum of 1 and 20 is 42.
    import_text("=SUM(B:B)*2\n,1\n,20", [](const Workbook *wb) {
        EXPECT_STREQ(value_peek_string(sheet_cell_get_value(wb->sheets.front(), 0, 0)), "42");
    });
}

TEST(TextFormat, WhatASheetCannotHoldIsDroppedWithANotice)
{
    std::string wide, high;
    for (int i = 0; i < 300; ++i)
        wide += std::to_string(i) + ",";
    for (int i = 0; i < 70000; ++i)
        high += "x\n";
    // A sheet holds 256 columns and 65536 rows. The lines "x\n" are two characters long, so the
    // third text fills the sheet exactly, and the empty line after it is nothing that could be
    // lost: no notice is due. The other two texts go over the edge, one with 300 columns and one
    // with 70000 rows.
    const struct {
        std::string data;
        int cols, rows;
        const char *notice;
    } cases[] = {
        {"", 0, 0, ""},
        {wide + "\n" + wide, 256, 2, "Some columns of data were dropped since they exceeded the available sheet size."},
        {high.substr(0, size_t(2 * 65536)) + "\n\n", 1, 65536, ""},
        {high, 1, 65536, "Some rows of data were dropped since they exceeded the available sheet size."},
    };
    for (const auto &[data, cols, rows, notice] : cases)
        EXPECT_EQ(import_text(data,
                              [&](const Workbook *wb) {
                                  const Sheet *sheet = wb->sheets.front();
                                  // The count shows that no cells were made for what was dropped,
                                  // and the next line that the last possible one was filled. With
                                  // no columns there is no last cell, so the first condition ends
                                  // the check.
                                  EXPECT_EQ(sheet->cells.count, size_t(cols) * size_t(rows));
                                  EXPECT_TRUE(!cols || sheet_cell_get(sheet, cols - 1, rows - 1));
                              }),
                  notice);
}

TEST(TextFormat, IsKnownByNameAndByContent)
{
    core_start();
    // The name and the content are asked apart. The ending may be in capitals, but "csv" without a
    // point is no ending. A zero byte near the start speaks against a text, while one after 80
    // letters doesn't, and neither does one in a file that starts with the byte order mark FF FE.
    // A PDF file starts with readable letters and is refused all the same.
    const struct {
        const char *name;
        std::string data;
        bool by_name, by_content;
    } cases[] = {
        {"DATA.TSV", "a", true, true},        {"notes.txt", std::string("a\0b", 3), true, false},
        {"csv", "a,b", false, true},          {"a.csv.bak", std::string(80, 'x') + std::string(1, '\0'), false, true},
        {"empty", "", false, true},           {"utf16", std::string("\xff\xfex\0", 4), false, true},
        {"bill", "%PDF-1.7\n", false, false},
    };
    QdlFileOpener *opener = qdl_file_opener_for_id("Quadrel_stf:stf_csvtab");
    for (const auto &[name, data, by_name, by_content] : cases) {
        const Ref input(
            gsf_input_memory_new_clone(reinterpret_cast<const guint8 *>(data.data()), gsf_off_t(data.size())));
        gsf_input_set_name(input.get(), name);
        EXPECT_EQ(qdl_file_opener_probe(opener, input.get(), FILE_PROBE_FILE_NAME), by_name) << name;
        EXPECT_EQ(qdl_file_opener_probe(opener, input.get(), FILE_PROBE_CONTENT), by_content) << name;
    }
}

// A person who chooses ';', leaves the second column out, and wants the third one with two decimals.
static std::optional<StfImport> choose_semicolons(QdlCmdContext *, const char *, bool, const char *, const char *,
                                                  std::string_view data)
{
    // Stands in for the dialog and gives what it would return: the text, its number of lines and
    // the options. The columns are described in the order of the fields, and a false drops the
    // field, so "1;x;2" gives 1 and 2, the latter shown as 2.00.
    StfImport import = {std::string(data), int(std::ranges::count(data, '\n')), OwnedParseOptions(new StfParseOptions)};
    import.parseoptions->parsetype = PARSE_TYPE_CSV;
    import.parseoptions->separator_chars = ";";
    for (const auto &[is_imported, format] : {std::pair{true, "General"}, {false, "0.0"}, {true, "0.00"}})
        import.parseoptions->columns.emplace_back(is_imported, OwnedFormat(style_format_new_XL(format, false)));
    return import;
}

static std::optional<StfImport> leave_first_line(QdlCmdContext *window, const char *encoding, bool fixed_encoding,
                                                 const char *locale, const char *source, std::string_view data)
{
    // The import has its own copy of the text, so data is still whole when its first line feed is
    // looked up. The line is cut from the copy, and lines_before tells that the rest began one
    // line further down.
    std::optional<StfImport> import = choose_semicolons(window, encoding, fixed_encoding, locale, source, data);
    import->text.erase(0, data.find('\n') + 1);
    import->lines_before = 1;
    return import;
}

TEST(TextFormat, AColumnIsDividedIntoSeveral)
{
    // The texts to divide stand in column B, and C holds values that are in the way. The results
    // need two columns and four rows, C1:D4, so "stays" in C5 lies just outside and must survive.
    TestBook book(" | 1;x;2 | old\n | | old\n | ;;=B1\n\n | | stays");
    cell_set_value(sheet_cell_fetch(book.sheet(), 1, 3), value_new_string("two\nlines;;3"));
    const std::string before = snapshot(book.wb);
    const Ref cc = recording_context_new();
    SheetView *sv = wb_view_cur_sheet_view(book.wbv);
    stf_set_wizards({choose_semicolons, nullptr});
    const auto divide = [&](int last_col) {
        // The whole column is selected, as by a click on its heading, so the used part has to be
        // found before the size of the results is known.
        sv_go_to(sv, {{1, 0}, {last_col, SHEET_MAX_ROWS - 1}});
        stf_text_to_columns(book.wbc, QDL_CMD_CONTEXT(cc.get()));
    };
    divide(2);
    EXPECT_THAT(cc->errors, ElementsAre(testing::HasSubstr("at a time, not 2")));
    EXPECT_EQ(snapshot(book.wb), before);
    // The question names the range that would be overwritten. A no has to leave the workbook
    // exactly as it was, which the snapshot shows.
    command_ask = [](WorkbookControl *, const char *question) {
        EXPECT_STREQ(question, "Something stands in C1:D4 already. Replace it?");
        return false;
    };
    divide(1);
    EXPECT_EQ(snapshot(book.wb), before);
    // With nobody to ask, the next call goes ahead and replaces what is there.
    command_ask = nullptr;
    divide(1);
    EXPECT_EQ(cc->errors.size(), 1u);
    // At the sheet's edge there is no room for the results.
    const std::string divided = snapshot(book.wb);
    sv_go_to(sv, {{SHEET_MAX_COLS - 1, 0}, {SHEET_MAX_COLS - 1, 3}});
    stf_text_to_columns(book.wbc, QDL_CMD_CONTEXT(cc.get()));
    EXPECT_EQ(cc->errors.size(), 2u);
    EXPECT_EQ(snapshot(book.wb), divided);
    stf_set_wizards({});
    // Row 2 had nothing to divide, and the "old" beside it is replaced by an empty cell. "=B1"
    // comes from a text and stays one, with no formula made of it. The line feed in B4 becomes a
    // blank, because each cell has to be one line for the parser.
    const char *expected[4][2] = {{"1", "2"}, {"", ""}, {"", "=B1"}, {"two lines", "3"}};
    for (int row = 0; row < 4; ++row)
        for (int col = 0; col < 2; ++col)
            EXPECT_EQ(book.value((col_name(col + 2) + std::to_string(row + 1)).c_str()), expected[row][col]) << row;
    EXPECT_EQ(cell_get_rendered_text(book.cell("D1")), "2.00");
    book.type("D1", std::string(50'000, 'x').c_str());
    EXPECT_EQ(cell_get_rendered_text(book.cell("D1")).size(), 50'000u) << "though less can be seen";
    EXPECT_EQ(book.value("C5"), "stays");

    TestBook people("Name;City\nAnn;Bonn");
    sv_go_to(wb_view_cur_sheet_view(people.wbv), {{0, 0}, {0, 1}});
    stf_set_wizards({leave_first_line, nullptr});
    stf_text_to_columns(people.wbc, QDL_CMD_CONTEXT(cc.get()));
    stf_set_wizards({});
    EXPECT_EQ(people.value("B1") + people.value("B2"), "Ann");
}

// Where a person has the last word. Giving up opens nothing, and is no error.
TEST(TextFormat, ColumnsThatBlanksLineUpAreShownBeforeAFileOpens)
{
    core_start();
    // Static, because the function below captures nothing and so can still reach it.
    static std::string shown;
    const auto look = [](QdlCmdContext *, const char *, const char *source,
                         std::string_view) -> std::optional<StfImport> {
        shown += source;
        // Returning nothing means that the person gave up, so no workbook comes of it, and the
        // check below wants no error either.
        return std::nullopt;
    };
    stf_set_wizards({nullptr, nullptr, look});
    for (const auto &[name, text] : {std::pair{"a.txt", "Ann      12\nBob       7\n"},
                                     {"b.txt", "Lee,Ann   12,5\nFox,Bob    7,5\n"},
                                     {"c.txt", "Ann\tLee   B\nBob\tFox   C\n"},
                                     {"d.csv", "Ann,12\nBob,7\n"},
                                     {"e.txt", "Dear Ann,\nsee you.  Bob\n"},
                                     {"f.csv", "\"Main St  5\"\n\"High Rd  17\"\n"}}) {
        const Ref input(gsf_input_memory_new_clone(reinterpret_cast<const guint8 *>(text), gsf_off_t(strlen(text))));
        gsf_input_set_name(input.get(), name);
        const Ref cc = recording_context_new();
        const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(cc.get())));
        WorkbookView *wbv = wb_view_new_from_input(input.get(), nullptr, ioc.get(), nullptr);
        // A file is either shown to the person or opened at once. Tabs, the ending .csv and the
        // sentences of a letter don't lead to the question.
        EXPECT_EQ(wbv != nullptr, shown.find(name) == shown.npos);
        EXPECT_FALSE(quadrel_io_error_occurred(ioc.get()));
        if (wbv)
            workbook_unref(wb_view_workbook(wbv));
    }
    stf_set_wizards({});
    // The names stand here once each and in this order, so no file was asked about twice.
    EXPECT_EQ(shown, "a.txtb.txt");
}

TEST(TextFormat, AQuoteThatACellLeavesOpenStaysInIt)
{
    TestBook book("");
    // Each cell is a text of its own. If the open quote in the first one were joined with the next
    // lines, it would swallow "b" and find its end in a later cell. Closed quotes still work, so
    // "e;f" is one field, while the lone quote before g stays a letter. The middle field is the
    // one that choose_semicolons drops.
    const char *texts[] = {"\"word; ; open", "b; ;c", "12\" screw; ;d", "\"e;f\"; ;\"g"};
    for (int row = 0; row < 4; ++row)
        cell_set_value(sheet_cell_fetch(book.sheet(), 0, row), value_new_string(texts[row]));
    const Ref cc = recording_context_new();
    stf_set_wizards({choose_semicolons, nullptr});
    sv_go_to(wb_view_cur_sheet_view(book.wbv), {{0, 0}, {0, 3}});
    stf_text_to_columns(book.wbc, QDL_CMD_CONTEXT(cc.get()));
    stf_set_wizards({});
    const char *expected[4][2] = {{"\"word", "open"}, {"b", "c"}, {"12\" screw", "d"}, {"e;f", "\"g"}};
    for (int row = 0; row < 4; ++row)
        for (int col = 0; col < 2; ++col)
            EXPECT_EQ(book.value(cell_coord_name(col + 1, row)), expected[row][col]);
}

TEST(TextFormat, CancelledExportKeepsTheFile)
{
    const TestBook book("1");
    const ScratchFolder folder;
    folder.write("a.txt", "old");
    const Ref cc = recording_context_new();
    // No wizard is set at this point, so nobody chooses options and the export is given up. The
    // old file must not have been emptied before that is known.
    EXPECT_FALSE(wb_view_save_as(book.wbv, qdl_file_saver_for_id("Quadrel_stf:stf_assistant"),
                                 ov_filename_to_uri((folder / "a.txt").c_str())->c_str(), QDL_CMD_CONTEXT(cc.get())));
    EXPECT_EQ(folder.read("a.txt"), "old");
}

TEST(TextExport, WritesOtherCharacterSets)
{
    const TestBook book("ä | b");
    std::string text;
    StfExportOptions options;
    options.terminator_type = TERMINATOR_CRLF;
    options.cell_separator = ';';
    options.quoting_mode = QUOTING_ALWAYS;
    options.quoting_char = '\'';
    options.sheet_list = {book.sheet()};
    options.charset = "UTF-16";
    options.write_func = [&](std::string_view piece) { return text += piece, true; };
    ASSERT_TRUE(stf_export(options));
    const OwnedText back(g_convert(text.data(), gssize(text.size()), "UTF-8", "UTF-16", nullptr, nullptr, nullptr));
    EXPECT_STREQ(back.get(), "'ä';'b'\r\n");

    // The function that collects the pieces adds to the same string, so it has to be emptied
    // between exports.
    text.clear();
    const TestBook german("straße | 5 €");
    options.sheet_list = {german.sheet()};
    options.charset = "ASCII";
    options.transliterate_mode = TRANSLITERATE_ON;
    ASSERT_TRUE(stf_export(options));
    EXPECT_EQ(text, "'strasse';'5 EUR'\r\n");
    EXPECT_TRUE(stf_export_can_transliterate());

    const TestBook chinese("漢字 | cafés | ?\n漢 | ½€"); // of which no locale knows similar letters
    options.sheet_list = {chinese.sheet()};
    options.quoting_mode = QUOTING_WHEN_NEEDED;
    // ISO-8859-1 has "é" and "½" but neither the Chinese letters nor "€". Without similar letters
    // three cells lose something; with them "€" becomes EUR and two are left. The cell that holds
    // a real "?" is not counted.
    const std::pair<StfTransliterateMode, const char *> modes[] = {{TRANSLITERATE_OFF, "??;caf\xe9s;?\r\n?;\xbd?;\r\n"},
                                                                   {TRANSLITERATE_ON, "??;caf\xe9s;?\r\n?;\xbd"
                                                                                      "EUR;\r\n"}};
    for (const auto &[mode, expected] : modes) {
        text.clear();
        options.charset = "ISO-8859-1";
        options.transliterate_mode = mode;
        int lossy_cells;
        ASSERT_TRUE(stf_export(options, &lossy_cells));
        EXPECT_EQ(text, expected);
        EXPECT_EQ(lossy_cells, mode == TRANSLITERATE_OFF ? 3 : 2);
    }
}

TEST(TextExport, WritesWhatCellsShowAlsoWhereTheirColumnIsNarrow)
{
    const TestBook book("-1234567.5 | 46380");
    // The part for negative numbers shows them in red and without a minus. A text has no colours,
    // so the export has to add the sign, or -1234567.5 would turn positive.
    cell_set_format(book.cell("A1"), "#,##0.00;[Red]#,##0.00");
    cell_set_format(book.cell("B1"), "yyyy-mm-dd");
    // Twenty pixels are too narrow for either value, so painting leaves "#" marks in the rendered
    // text. The assertion makes sure of that, since otherwise the export could pass without having
    // to avoid them.
    for (const char *place : {"A1", "B1"}) { // painted, with marks in place of the numbers
        Cell *cell = book.cell(place);
        sheet_col_set_size_pixels(book.sheet(), cell->pos.col, 20, true);
        cell_render_value(cell, true);
        RGB16 color;
        int x, y;
        ASSERT_TRUE(
            cell_calc_layout(cell, cell->rendered_value, 1, 20 * PANGO_SCALE, 20 * PANGO_SCALE, -1, &color, &x, &y));
        ASSERT_EQ(cell_get_rendered_text(cell)[0], '#');
    }
    std::string text;
    StfExportOptions options = {TERMINATOR_LF, ';', {book.sheet()}, QUOTING_NEVER, '"'};
    options.write_func = [&](std::string_view piece) { return text += piece, true; };
    options.format_mode = true;
    ASSERT_TRUE(stf_export(options));
    EXPECT_EQ(text, "-1,234,567.50;2026-12-24\n");
}

// Few programs read the narrow blank that some countries have between thousands.
TEST(TextExport, WritesBlanksInNumbersThatOthersRead)
{
    core_start();
    const SessionIn session("fr_FR");
    // The number is typed without a blank and gets one from its format. The narrow blank in the
    // second cell was put there by a person and is no part of a number, so it stays.
    TestBook book("2649,00 € | a\u202fb");
    cell_set_format(book.cell("A1"), "#,##0.00 €");
    std::string text;
    StfExportOptions options = {TERMINATOR_LF, '\t', {book.sheet()}, QUOTING_NEVER, '"'};
    options.write_func = [&](std::string_view piece) { return text += piece, true; };
    options.format_mode = true;
    ASSERT_TRUE(stf_export(options));
    EXPECT_EQ(text, "2\u00a0649,00 €\ta\u202fb\n");
    // Copied cells have to read like exported ones; only the line feed at the end differs.
    const Range both = {{0, 0}, {1, 0}};
    const OwnedRegion copied(clipboard_copy_range(book.sheet(), &both));
    EXPECT_EQ(*cellregion_to_string(copied.get()) + "\n", text);
}

TEST(TextExport, SaysHowManyCellsHaveLostLetters)
{
    const TestBook book("漢字 | 漢 | a");
    const ScratchFolder folder;
    const Ref cc = recording_context_new();
    stf_set_wizards({nullptr, [](QdlCmdContext *, Workbook *wb) -> std::optional<StfExportOptions> {
                         return StfExportOptions{TERMINATOR_LF, ';', {wb->sheets[0]}, QUOTING_NEVER,
                                                 '"',           {},  "ISO-8859-1"};
                     }});
    // The save succeeds although letters were lost, because the person chose the character set.
    // The message comes on top and counts cells, not letters: 漢字 is one of the two.
    EXPECT_TRUE(wb_view_save_as(book.wbv, qdl_file_saver_for_id("Quadrel_stf:stf_assistant"),
                                ov_filename_to_uri((folder / "a.txt").c_str())->c_str(), QDL_CMD_CONTEXT(cc.get())));
    stf_set_wizards({});
    EXPECT_EQ(folder.read("a.txt"), "??;?;a\n");
    EXPECT_THAT(cc->errors, ElementsAre(testing::HasSubstr("2 cells have letters that ISO-8859-1 doesn't have")));
}

TEST(TextFormat, OlderProgramsWroteTheLettersOfTheCountry)
{
    const SessionIn poland("pl_PL");
    std::string text;
    // The bytes are not valid UTF-8, so the suggested encoding can't be right and the country has
    // to help. B9 is "ą" in Windows-1250 but "š" in ISO-8859-2, so the result tells the two apart.
    EXPECT_STREQ(qdl_guess_encoding("\xa3\xb9kowa", "UTF-8", &text), "WINDOWS-1250");
    EXPECT_EQ(text, "Łąkowa");
}

TEST(TextFormat, TakesAnyInput)
{
    const std::vector<std::string> seeds = {
        "a,b,\"c \"\"d\"\"\n e\"\r\n1,2.5,2024-02-29\r,,=A1+1\n", "x\ty\t-3%\n'1\t$4.50\tTRUE\n",
        "aa bbb     1 zz\ncc dd     22 yy\nee f     333 xx", "ä;ö;1,5\nü;\xe4;12:30\n"};
    fuzz(seeds, [](const std::string &input) {
        import_text(input, [](const Workbook *) {});
        std::string text;
        ASSERT_TRUE(qdl_guess_encoding(input, nullptr, &text));
        // Cuts the text at its first zero byte. If there is none, find gives the largest number
        // and the size stays.
        text.resize(std::min(text.size(), text.find('\0')));
        const OwnedParseOptions po(stf_parse_options_guess(text));
        // Blanks at the edges of fields have to survive, or neither of the two comparisons below
        // could hold.
        stf_parse_options_set_trim_spaces(po.get(), STF_TRIM_NEVER);

        // What separated values say is said again when each of them is put in quotes.
        const std::vector<StfRow> rows = stf_parse_general(po.get(), text, INT_MAX);
        std::string again;
        for (const StfRow &row : rows) {
            // Puts each field in quotes and doubles the quotes inside, so a"b becomes "a""b".
            // Separators and line feeds within a field then have no meaning of their own.
            for (size_t i = 0; i < row.size(); ++i) {
                again += i ? ",\"" : "\"";
                for (const char c : row[i])
                    again.append(c == '"' ? 2 : 1, c);
                again += '"';
            }
            again += '\n';
        }
        stf_parse_options_set_type(po.get(), PARSE_TYPE_CSV);
        // What the guess found out about titles belongs to the first text. The new one has other
        // lines, so this is set back before it is parsed with plain commas.
        po->titles = 0;
        po->separator_chars = ",";
        EXPECT_EQ(stf_parse_general(po.get(), again, INT_MAX), rows);

        // Fixed columns divide a line, and nothing of it is lost.
        stf_parse_options_set_type(po.get(), PARSE_TYPE_FIXED);
        stf_parse_options_fixed_autodiscover(po.get(), text);
        std::vector<StfRow> lines = stf_parse_general(po.get(), text, INT_MAX);
        // Joins the fields of a line into one again. As nothing is trimmed, the result has to
        // equal the undivided line, character by character.
        for (StfRow &row : lines)
            row = {std::accumulate(row.begin(), row.end(), std::string())};
        EXPECT_EQ(lines, stf_parse_lines(po.get(), text, INT_MAX, false));
    });
}

TEST(TextFormat, WhatNoCellCanHoldIsRefusedWithAMessage)
{
    const Ref cc = recording_context_new();
    const ScratchFolder folder;
    const auto open = [&](const std::string &text) {
        const std::string uri = *ov_filename_to_uri(folder.write("big.csv", text).c_str());
        const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(cc.get())));
        WorkbookView *wbv = wb_view_new_from_uri(uri.c_str(), nullptr, ioc.get(), nullptr);
        if (quadrel_io_error_occurred(ioc.get()))
            quadrel_io_error_display(ioc.get());
        return wbv;
    };
    TestBook other("kept");
    StfParseOptions po; // pasted cells
    po.parsetype = PARSE_TYPE_CSV;
    po.separator_chars = "\t";
    // One character more than a cell can hold. The whole region is refused, not just the field,
    // and the flag in the options tells the caller why.
    EXPECT_EQ(stf_parse_region(&po, "a\t" + std::string(VALUE_LONGEST_TEXT + 1, 'x'), nullptr, {}), nullptr);
    EXPECT_TRUE(po.has_too_long_text);

    // The first line is fine, so the failure comes when a part was read already. One message is
    // expected, and the other workbook has to keep its value.
    EXPECT_EQ(open("a\n" + std::string(VALUE_LONGEST_TEXT + 1, 'x') + "\n"), nullptr);
    ASSERT_EQ(cc->errors.size(), 1u);
    EXPECT_THAT(cc->errors[0], testing::HasSubstr("too long for a cell"));
    EXPECT_EQ(other.value("A1"), "kept");

    std::string doubled = "ab\n"; // formulas that double a text give an error before memory ends
    // A1 has two letters and each row doubles the one above, so A30 would need 2 to the power of
    // 30, more than a thousand million. The limit for a text has to stop this, and the error goes
    // down the chain to row index 29.
    for (int row = 1; row < 30; ++row)
        doubled += "=A" + std::to_string(row) + "&A" + std::to_string(row) + "\n";
    WorkbookView *wbv = open(doubled);
    ASSERT_NE(wbv, nullptr);
    Workbook *wb = wb_view_workbook(wbv);
    EXPECT_EQ(sheet_cell_get_value(wb->sheets.front(), 0, 29)->type, VALUE_ERROR);
    workbook_unref(wb);
}
