/*
 * Checks how the names of cells, columns and rows are written and read, and which typed text
 * counts as a formula. rangeref_parse returns the place where it stopped, so a test sees how much
 * was taken. Relative references come back as offsets from the cell that reads them, which is why
 * the tests fix that cell first.
 */
#include "core/formula/reference_text.h"
#include "core/formula/typed_text.h"
#include "core/sheet/cell.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(ReferenceNames, CountColumnsInLetters)
{
    // The letters have no zero: after Z (25) comes AA (26), and ZZ is 26 * 26 + 26 - 1 = 701.
    std::string names;
    for (int col : {0, 25, 26, 255, 701, 702})
        names += std::string(col_name(col)) + " ";
    EXPECT_EQ(names, "A Z AA IV ZZ AAA ");
    EXPECT_STREQ(cols_name(0, 2), "A:C");
    EXPECT_STREQ(cols_name(1, 1), "B");
    EXPECT_STREQ(rows_name(0, 2), "1:3");
    EXPECT_STREQ(cell_coord_name(1, 6), "B7");
}

TEST(ReferenceNames, AreReadUpToTheEndOfTheSheet)
{
    struct {
        const char *text;
        int col, row; // -1: refused
    } const cases[] = {
        {"iv65536", 255, 65535}, {"$B$5", 1, 4},           {"IW1", -1, -1}, {"A0", -1, -1},  {"A01", -1, -1},
        {"A65537", -1, -1},      {"A99999999999", -1, -1}, {"A", -1, -1},   {"A1x", -1, -1}, {"", -1, -1},
    };
    for (const auto &c : cases) {
        // A refused text has to leave the position as it was, hence the start at -1.
        CellPos pos = {-1, -1};
        EXPECT_EQ(cellpos_parse(c.text, &pos, true) != nullptr, c.col >= 0) << c.text;
        EXPECT_EQ(pos, (CellPos{c.col, c.row})) << c.text;
    }
}

TEST(ReferenceNames, KnowTheFormWithBrackets)
{
    const CellPos here = {2, 2}; // C3
    // The comma has core_start run before the pointer to the conventions is read.
    const QdlExprConventions &convs = *(core_start(), qdl_expr_conventions_default);
    const ParsePos seen = {here, nullptr, nullptr};
    // From C3, R[1]C4 is one row down and column 4 itself, so $D4. The last bracket may be
    // missing. R3C2 is taken for column R, row 3, and C2 is left over. "-" stands for a refusal,
    // as with column 257 of 256.
    struct {
        const char *text, *cell;
    } const cases[] = {
        {"R[-1]C[+1]", "D2"}, {"R[1]C4", "$D4"}, {"R[1]C[-1", "B4"}, {"R3C2", "R3"},      {"RC", "-"},
        {"R[]C[1]", "-"},     {"R[1]C0", "-"},   {"R[1]C257", "-"},  {"R[1]C[256]", "-"}, {"R[x]C1", "-"},
    };
    for (const auto &c : cases) {
        CellRef ref;
        std::string cell = "-";
        if (cellref_parse(&ref, c.text, &here)) {
            cell.clear();
            cellref_as_string(cell, &convs, &ref, &seen, true);
        }
        EXPECT_EQ(cell, c.cell) << c.text;
    }
}

TEST(ReferenceNames, StopWhereTheReferenceEnds)
{
    TestBook book("[One]\n[Q1]\n[It's]");
    const ParsePos b2 = {{1, 1}, book.sheet("One"), book.wb};
    // What can't be used is given back: A1:B is A1 with :B left, and A:C5 is the columns A to C
    // with 5 left. There is no sheet Nowhere, so nothing of that text is taken.
    struct {
        const char *text, *rest;
    } const cases[] = {
        {"A1:", ":"},        {"A1:B", ":B"},   {"A:C5", "5"},     {"3:5+1", "+1"},
        {"Q1:Q4", ""},       {"One!A1", ""},   {"one:q1!A1", ""}, {"Nowhere!A1", "Nowhere!A1"},
        {"'It\\'s'!A1", ""}, {"sum(", "sum("},
    };
    for (const auto &c : cases) {
        RangeRef ref;
        EXPECT_STREQ(rangeref_parse(&ref, c.text, &b2), c.rest) << c.text;
    }
    RangeRef ref;
    rangeref_parse(&ref, "A1", &b2);
    // Seen from B2, A1 is one column and one row back; a single cell fills both ends.
    EXPECT_TRUE(ref.a.col == -1 && ref.a.row == -1 && cellref_equal(&ref.a, &ref.b));
    rangeref_parse(&ref, "Q1:Q4", &b2);
    // There is a sheet Q1, too, but without ! behind it Q1 is a cell.
    EXPECT_EQ(ref.a.sheet, nullptr);
}

TEST(TypedText, BeginsAFormulaInSeveralWays)
{
    // =, @ and + are dropped, while - stays as part of the formula. A signed number by itself is
    // no formula, and with several numbers their form decides: +120-80-45-30 is one,
    // +1-555-123-4567 isn't.
    struct {
        const char *text, *formula; // null: none
    } const cases[] = {
        {"=A1", "A1"},
        {"@A1", "A1"},
        {"+A1", "A1"},
        {"-A1", "-A1"},
        {"-5", nullptr},
        {"+5", nullptr},
        {"-5+3", "-5+3"},
        {"--5", nullptr},
        {"+-0.3", nullptr},
        {"+", ""},
        {"word", nullptr},
        {"+49 (0)30/1234567", nullptr},
        {"+1-555-123-4567", nullptr},
        {"+43/664/1234567", nullptr},
        {"+120/4/1000", "120/4/1000"},
        {"+500-120-80", "500-120-80"},
        {"+250-300-400", "250-300-400"},
        {"+120-80-45-30", "120-80-45-30"},
        {"-$5.50", nullptr},
        {"-$A5", "-$A5"},
        {"- ring back", nullptr},
        {"+ frame", nullptr},
        {"- e-mail Ann", nullptr},
        {"- A4 paper", nullptr},
        {"- 2 eggs", nullptr},
        {"- 555-1234", nullptr},
        {"-15 °C", nullptr},
        {"-15°C", nullptr},
        {"+44 20", nullptr},
        {"-1,250 kg", nullptr},
        {"-10 % discount", nullptr},
        {"-10%*A1", "-10%*A1"},
        {"-5e3*A1", "-5e3*A1"},
        {"- ", "- "},
        {"- 120 - 80", "- 120 - 80"},
        {"- B2*3", "- B2*3"},
        {"- 10-20 %", nullptr},
        {"- 120/4 + 80", "- 120/4 + 80"},
        {"+ Sheet2!A2", " Sheet2!A2"},
        {"+ A1*2-", " A1*2-"},
    };
    // Null and an empty text differ here: + begins a formula, +5 doesn't.
    for (const auto &c : cases)
        EXPECT_STREQ(qdl_expr_char_start_p(c.text), c.formula) << c.text;

    TestBook book("12 | =1+ | word | =A1+1");
    EXPECT_EQ(book.cell("A1")->value->type, VALUE_INTEGER);
    // =1+ can't be parsed and stays as text; D1 is 12 + 1.
    EXPECT_EQ(book.value("B1") + book.value("C1") + book.value("D1"), "=1+word13");
}
