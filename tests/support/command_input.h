// What commands work on, made from places as a person writes them ("B2" or "B2:C5"): selections, the clipboard, ranges as
// values, searches and scenarios.

#pragma once

#include "core/command/cmd_paste.h"
#include "core/sheet/scenario.h"
#include "core/sheet/search.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"
#include "support/area.h"
#include "support/test_book.h"

// Drops the old selection, then adds the areas in the order given; the start of an area goes in
// twice, its end once.
inline void select(TestBook &book, std::initializer_list<const char *> areas)
{
    SheetView *sv = wb_control_cur_sheet_view(book.wbc);
    sv_selection_reset(sv);
    for (const char *text : areas) {
        const auto &[start, end] = area(text);
        sv_selection_add_range(sv, start.col, start.row, start.col, start.row, end.col, end.row);
    }
}

// Differs from cut only in the flag; both take the range from the sheet view that is current.
inline void copy(TestBook &book, const char *from)
{
    const Range r = area(from);
    qdl_app_clipboard_cut_copy(book.wbc, false, wb_control_cur_sheet_view(book.wbc), &r, false);
}

// Goes to book.sheet() alone. To paste elsewhere a caller fills a PasteTarget itself.
inline void paste(TestBook &book, const char *to, PasteFlags flags = PASTE_ALL)
{
    const PasteTarget pt = {book.sheet(), area(to), flags};
    cmd_paste(book.wbc, &pt);
}

inline void cut(TestBook &book, const char *from)
{
    const Range r = area(from);
    qdl_app_clipboard_cut_copy(book.wbc, true, wb_control_cur_sheet_view(book.wbc), &r, false);
}

inline OwnedValue cells(const TestBook &book, const char *text)
{
    const Range r = area(text);
    return OwnedValue(value_new_cellrange_r(book.sheet(), &r));
}

// Looks in four kinds of content at once. A request that does not verify fails the test but is
// still returned.
inline SearchReplace request(const char *search, const char *replace)
{
    SearchReplace sr;
    sr.search_text = search;
    sr.replace_text = replace;
    sr.search_strings = sr.search_other_values = sr.search_expressions = sr.search_comments = true;
    EXPECT_EQ(search_replace_verify(sr, true), std::nullopt);
    return sr;
}

// The caller owns the result and holds it in a unique_ptr, say. The value from cells() lives only
// until the call ends. The place also serves as the fourth argument, as text.
inline Scenario *scenario(const TestBook &book, const char *place)
{
    Scenario *made = nullptr;
    scenario_add_new("Best", cells(book, place).get(), place, "", book.sheet(), &made);
    return made;
}
