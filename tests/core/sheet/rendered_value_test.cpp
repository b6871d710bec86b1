/*
 * Checks the text, colour, indent and size that a cell gets when it is rendered. The tests set a
 * column width, a style or a sheet option, render the cell with cell_render_value, and then read
 * its RenderedValue. Widths are in pixels and decide whether a number is shortened, so each new
 * width is followed by a new rendering. Other tests cover oversized rich text, zoom, and input
 * that is turned into text after it was typed.
 */
#include "core/format/format.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/style/sheet_style.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <functional>

// What a cell shows in a column of 60 pixels, with what else was set: "text; formula".
static std::string shown(const char *typed, const std::function<void(Sheet *, QdlStyle *)> &prepare)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    sheet_col_set_size_pixels(sheet, 0, 60, true);
    QdlStyle *style = mstyle_new();
    // Blue has no red in it, so a full red component further down can only come from the number
    // format.
    mstyle_set_color(style, MSTYLE_COLOR_FORE, style_color_new_name("blue"));
    prepare(sheet, style);
    const Range a1 = {{0, 0}, {0, 0}};
    sheet_style_apply_range(sheet, &a1, style);
    Cell *cell = sheet_cell_fetch(sheet, 0, 0);
    sheet_cell_set_text(cell, typed, nullptr);
    // A formula has no result to show until it has been calculated, so this comes before the
    // rendering.
    workbook_recalc(book.wb);
    cell_render_value(cell, true);

    const RenderedValue *rv = cell->rendered_value;
    std::string facts = rendered_value_get_text(rv);
    facts += rv->variable_width ? "; by width" : "";
    facts += rv->display_formula ? "; formula" : "";
    facts += cell_get_render_color(cell).red == 0xffff ? "; red" : "";
    facts += rv->indent_left ? "; indent left" : rv->indent_right ? "; indent right" : "";
    return facts;
}

TEST(RenderedValue, FollowsTheStyleAndTheSheet)
{
    // Makes a prepare function that sets just the number format. The inner lambda copies the
    // pointer, which stays valid because the callers pass string literals.
    const auto format = [](const char *text) {
        return [=](Sheet *, QdlStyle *style) { mstyle_set_format_text(style, text); };
    };
    // General shortens 1234567.891 to what 60 pixels hold, while 0.00 keeps its two decimals. In
    // [Red][<6]0.00 the number fails the condition, so it falls back to the look of General
    // without the colour, but 5 meets it. With 0;[Red]0 the second part shows -5 as a red 5
    // without a sign. Showing formulas changes =1+1 but not the constant 2.
    const struct {
        const char *typed;
        std::function<void(Sheet *, QdlStyle *)> prepare;
        const char *shown;
    } cases[] = {
        {"1234567.891", format("General"), "1234568; by width"},
        {"1234567.891", format("0.00"), "1234567.89"},
        {"1234567.891", format("[Red][<6]0.00"), "1234568; by width"},
        {"5", format("[Red][<6]0.00"), "5.00; red"},
        {"12.5%", format("General"), "12.50%"},
        {"1234567.891",
         [](Sheet *sheet, QdlStyle *) {
             // Merged with B1, the cell has the room of both columns, so no digit has to go.
             const Range two_columns = {{0, 0}, {1, 0}};
             sheet_merge_add(sheet, &two_columns, true, nullptr);
         },
         "1234567.891; by width"},
        {"=1+1", [](Sheet *sheet, QdlStyle *) { sheet->display_formulas = true; }, "=1+1; formula"},
        {"2", [](Sheet *sheet, QdlStyle *) { sheet->display_formulas = true; }, "2; by width"},
        {"0", [](Sheet *sheet, QdlStyle *) { sheet->hide_zero = true; }, ""},
        {"-5", format("0;[Red]0"), "5; red"},
        {"5", format("0;[Red]0"), "5"},
        {"5",
         [](Sheet *, QdlStyle *style) {
             mstyle_set_align_h(style, HALIGN_RIGHT);
             mstyle_set_indent(style, 2);
         },
         "5; by width; indent right"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(shown(c.typed, c.prepare), c.shown) << c.typed;
}

// Prices may come when the columns of the totals have long had their width.
TEST(RenderedValue, ResultsGiveUpTheLookOfPricesWhereItHasNoRoom)
{
    TestBook book("=B1*12 | 0");
    const auto shows = [&](const char *typed, int pixels) {
        book.type("B1", ""); // a price typed over another one takes its currency
        book.type("B1", typed);
        sheet_col_set_size_pixels(book.sheet(), 0, pixels, true);
        cell_render_value(book.cell("A1"), true);
        return std::string(rendered_value_get_text(book.cell("A1")->rendered_value));
    };
    // 1250.50 * 12 is exactly 15006, so in 60 pixels the currency, the comma and the zeros can go
    // without changing the amount.
    EXPECT_EQ(shows("$1250.50", 200), "$15,006.00");
    EXPECT_EQ(shows("$1250.50", 60), "15006");
    // 1250.33 * 12 is 15003.96. Without its currency it fits into 60 pixels with both decimals.
    EXPECT_EQ(shows("$1250.33", 60), "15003.96");
    EXPECT_EQ(shows("$1250.33", 45), "$15,003.96"); // "15004" would be another amount
    EXPECT_EQ(shows("1,250.33", 45), "15,003.96");
    // 1250.333 * 12 is 15003.996, which two decimals would turn into 15004.00 as well, so nothing
    // more is lost.
    EXPECT_EQ(shows("1,250.333", 45), "15004"); // it would be rounded anyway
    // 25:30 is 1.0625 days, and twelve times that is 12.75 days or 306 hours. A time keeps its
    // format even where it is too wide.
    EXPECT_EQ(shows("25:30", 20), "306:00");    // 12.75 would be something else
}

// The "+" of an exponent is wider than the digits by which the room is counted.
TEST(RenderedValue, LongNumbersFitEveryColumn)
{
    TestBook book("123456789012");
    Cell *cell = book.cell("A1");
    // Tries every width, because the number of digits that fit changes at widths that depend on
    // the font.
    for (int pixels = 55; pixels < 120; ++pixels) {
        sheet_col_set_size_pixels(book.sheet(), 0, pixels, true);
        cell_render_value(cell, true);
        EXPECT_LT(cell_rendered_width(cell), pixels) << rendered_value_get_text(cell->rendered_value);
    }
}

TEST(RenderedValue, TextsFromFilesAskForNoMoreThanIsSeen)
{
    TestBook book;
    Cell *cell = sheet_cell_fetch(book.sheet(), 0, 0);
    const OwnedFormat markup(style_format_new_XL("@[size=67108864:0:4]", false));
    sheet_cell_set_text(cell, "wide", markup->markup);
    cell_render_value(cell, true);
    EXPECT_LT(cell_rendered_height(cell), 4000);

    // So many line breaks would make 60001 lines. The layout has to stop at 1000.
    sheet_cell_set_value(cell, value_new_string(std::string(60000, '\n').c_str()));
    cell_render_value(cell, true);
    EXPECT_LE(pango_layout_get_line_count(cell->rendered_value->layout.get()), 1000);
}

TEST(RenderedValue, RichTextKeepsItsLookAtEveryZoom)
{
    TestBook book;
    Cell *cell = sheet_cell_fetch(book.sheet(), 0, 0);
    const OwnedFormat markup(style_format_new_XL("@[size=30720:0:4]", false));
    sheet_cell_set_text(cell, "wide", markup->markup);
    cell_render_value(cell, true);
    // Taken before the zoom changes. A height of more than two default rows shows that the size in
    // the markup was really used.
    const int width = cell_rendered_width(cell), plain_height = sheet_row_get_default_size_pixels(book.sheet());
    EXPECT_GT(cell_rendered_height(cell), 2 * plain_height);

    sheet_set_zoom_factor(book.sheet(), 2, false, false);
    cell_render_value(cell, true);
    // Twice the zoom should give twice the width. The tolerance of 8 pixels leaves room for the
    // rounding of glyph sizes.
    EXPECT_NEAR(cell_rendered_width(cell), 2 * width, 8);
}

TEST(RenderedValue, WhatWasTypedStaysWhenItIsToBeAText)
{
    TestBook book("002745\n12/24/2026\n7.5");
    QdlStyle *text = mstyle_new();
    // The format becomes text only after the typing, when 002745 could already have lost its zeros
    // as a number and the date could have become a day count. Both the shown and the entered text
    // must still be what was typed.
    mstyle_set_format_text(text, "@");
    const Range column = {{0, 0}, {0, 2}};
    sheet_apply_style(book.sheet(), &column, text);
    for (const auto &[place, typed] : {std::pair("A1", "002745"), {"A2", "12/24/2026"}, {"A3", "7.5"}}) {
        EXPECT_EQ(cell_get_rendered_text(book.cell(place)), typed);
        EXPECT_EQ(book.entered(place), typed);
    }
}
