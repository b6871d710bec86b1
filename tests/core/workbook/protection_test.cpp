/*
 * Enters =2*35 in A1 and over A2:B2, hides the contents of A1:A2 and switches protection on and
 * off, through the workbook view and then through a sheet command. After each switch a helper
 * visits the places where a formula can be read and returns the names of those that gave it away.
 * Under protection that text must be empty, otherwise it must name them all.
 */
#include "core/command/cmd_cell.h"
#include "core/command/cmd_sheet.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <ranges>

// Where a person could read the formulas of A1 and of A2:B2.
static std::string places_that_tell(TestBook &book)
{
    std::string places;
    const auto look = [&](const char *place, const std::string &text) {
        // The formula contains 35 and its result, 70, does not, so a hit means that the formula
        // itself was read.
        if (text.find("35") != text.npos)
            places += std::string(place) + " ";
    };
    const auto is_line = [](const std::string &call) { return call.starts_with("edit_line_set"); };
    // The newest such call is taken without a check, so the edit line must have been set before.
    look("line", *std::ranges::find_if(book.wbc->calls | std::views::reverse, is_line));
    book.sheet()->display_formulas = true;
    for (const char *cell : {"A1", "B2"}) {
        look("entered", book.entered(cell));
        look("shown", cell_get_shown_text(book.cell(cell)));
    }
    const Range all = area("A1:B2");
    const OwnedRegion copied(clipboard_copy_range(book.sheet(), &all));
    look("text", *cellregion_to_string(copied.get()));
    book.sheet()->display_formulas = false;
    SearchReplaceCellResult found;
    if (search_replace_cell(request("35", ""), {{0, 0}, book.sheet(), nullptr}, false, found))
        places += "search ";
    copy(book, "A1:B2");
    TestBook other;
    paste(other, "A1");
    look("pasted", other.entered("A1") + other.entered("B2"));
    // Whether the formula is hidden or not, its result must arrive: 2*35 gives 70 in both cells.
    EXPECT_EQ(other.value("A1") + " " + other.value("B2"), "70 70");
    return places;
}

TEST(Protection, HidesFormulasWhereverTheyAreSeen)
{
    TestBook book("=2*35");
    select(book, {"A2:B2"});
    (void)cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=2*35", true);
    select(book, {"A1"});
    // B2 lies outside this range but shares the formula entered over A2:B2, so it must not tell
    // either.
    const Range corners = area("A1:A2");
    QdlStyle *style = mstyle_new();
    mstyle_set_content_hidden(style, true);
    sheet_apply_style(book.sheet(), &corners, style);

    // "entered shown" stands here twice, for A1 and then for B2.
    const std::string everywhere = "line entered shown entered shown text search pasted ";
    const auto change_window = [&](bool is_protected) {
        book.wbv->is_protected = is_protected;
        wb_view_prefs_update(book.wbv);
    };
    const auto change_sheet = [&](bool is_protected) {
        SheetReorganisation change;
        change.sheets.push_back({.place = 0, .is_protected = is_protected});
        (void)cmd_reorganize_sheets(book.wbc, std::move(change));
    };
    const std::function<void(bool)> changes[] = {change_window, change_sheet};
    for (const auto &change : changes) {
        change(true);
        EXPECT_EQ(places_that_tell(book), "");
        change(false);
        EXPECT_EQ(places_that_tell(book), everywhere);
    }
    for (const auto &change : changes) {
        change(true);
        copy(book, "A1");
        change(false);
        EXPECT_TRUE(qdl_app_clipboard_is_empty()) << "it would give results where formulas are expected";
    }
}
