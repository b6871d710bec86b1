#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_update.h"
#include "core/sheet/text_span.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/sheet_view.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static std::string columns(int left, int right)
{
    return {char('A' + left), '-', char('A' + right)};
}

TEST(TextSpan, FlowsOverEmptyNeighboursOnly)
{
    const struct {
        const char *row; // the text stands in C
        StyleHAlignFlags align;
        const char *span;
        int hidden = -1;
    } cases[] = {
        {"| | long", HALIGN_GENERAL, "C-E"},
        {"| | long", HALIGN_LEFT, "C-F", 3},
        {"| | long | | x", HALIGN_LEFT, "C-D"},
        {"| | long | x", HALIGN_LEFT, "C-C"},
        {"| | long", HALIGN_RIGHT, "A-C"},
        {"x | | long", HALIGN_RIGHT, "B-C"},
        {"| | long", HALIGN_CENTER, "B-D"},
        {"| x | long", HALIGN_CENTER, "C-D"},
        {"| x | long | x", HALIGN_CENTER, "C-C"},
        {"| | long", HALIGN_JUSTIFY, "C-C"},
        {"| | 123456789012345678", HALIGN_LEFT, "C-C"},
    };
    for (const auto &c : cases) {
        std::string row = c.row;
        if (const size_t place = row.find("long"); place != std::string::npos)
            row.replace(place, 4, "a text that is wider than two columns");
        TestBook book(row.c_str());
        Sheet *sheet = book.sheet();
        QdlStyle *style = mstyle_new();
        mstyle_set_align_h(style, c.align);
        const Range range = {{2, 0}, {2, 0}};
        sheet_apply_style(sheet, &range, style);
        ColRowInfo *ri = sheet_row_fetch(sheet, 0);
        row_calc_spans(ri, sheet);
        // Two neighbours hold the text, one is too narrow for it.
        const int width = cell_rendered_width(book.cell("C1"));
        for (int col = 0; col < 8; ++col)
            sheet_col_set_size_pixels(sheet, col, col == 2 ? 30 : width / 2 + 10, true);
        if (c.hidden >= 0)
            colrow_set_visibility(sheet, true, false, c.hidden, c.hidden);
        row_calc_spans(ri, sheet);
        const CellSpanInfo *span = row_span_get(ri, 2);
        EXPECT_EQ(span ? columns(span->left, span->right) : "C-C", c.span) << c.row << ", " << c.align;
    }
}

TEST(TextSpan, StaysInsideWhereOtherCellsCoverIt)
{
    TestBook book("x\n | | a text that is wider than two columns"); // as files may have it
    const Range merged = {{0, 0}, {2, 1}};
    sheet_merge_add(book.sheet(), &merged, false, nullptr);
    ColRowInfo *ri = sheet_row_fetch(book.sheet(), 1);
    row_calc_spans(ri, book.sheet());
    EXPECT_EQ(row_span_get(ri, 2), nullptr);
    sheet_cell_set_text(book.cell("C2"), "another text that is wider than two columns", nullptr);
    EXPECT_EQ(row_span_get(ri, 2), nullptr);
}

namespace
{
// A grid that notes which cells of the first row it has to draw anew.
struct RedrawnFields {
    std::string redrawn;
};
struct Redrawn : SheetControl, RedrawnFields {};
} // namespace

static GType redrawn_get_type()
{
    static const GType type = object_class_register<Redrawn, RedrawnFields, SheetControlClass>(
        "Redrawn", sheet_control_get_type(), [](SheetControlClass *klass) {
            klass->redraw_range = [](SheetControl *sc, const Range *r) {
                static_cast<Redrawn *>(sc)->redrawn = columns(r->start.col, r->end.col);
            };
        });
    return type;
}

TEST(TextSpan, NeighbourIsRedrawnWithTheTextThatFlowsOverIt)
{
    TestBook book("a text that is wider than three columns of the usual width");
    Sheet *sheet = book.sheet();
    for (int col = 0; col < 8; ++col)
        sheet_col_set_size_pixels(sheet, col, 64, true);
    ColRowInfo *ri = sheet_row_fetch(sheet, 0);
    row_calc_spans(ri, sheet);
    const std::string reach = columns(0, row_span_get(ri, 0)->right);
    auto *grid = static_cast<Redrawn *>(g_object_new(redrawn_get_type(), nullptr));
    sv_attach_control(wb_view_cur_sheet_view(book.wbv), grid); // which takes it over
    grid->wbc = book.wbc;
    for (const char *text : {"x", ""}) {
        sheet_cell_set_text(sheet_cell_fetch(sheet, 1, 0), text, nullptr);
        EXPECT_EQ(grid->redrawn, reach) << "after typing '" << text << "'";
    }
}

// What one change does to the spans of a row is what computing them all anew gives.
TEST(TextSpan, StaysUpToDateWhileTyping)
{
    TestBook book("x");
    Sheet *sheet = book.sheet();
    for (int col = 0; col < 10; ++col) {
        sheet_col_set_size_pixels(sheet, col, 64, true);
        QdlStyle *style = mstyle_new();
        mstyle_set_align_h(style, col % 2 ? HALIGN_RIGHT : HALIGN_LEFT);
        const Range range = {{col, 0}, {col, 0}};
        sheet_apply_style(sheet, &range, style);
    }
    ColRowInfo *ri = sheet_row_fetch(sheet, 0);
    const auto spans = [&] {
        std::string all;
        for (int col = 0; col < 10; ++col) {
            const CellSpanInfo *span = row_span_get(ri, col);
            all += span ? char('A' + span->cell->pos.col) : '.';
        }
        return all;
    };
    row_calc_spans(ri, sheet);
    unsigned state = 1;
    for (int step = 0; step < 300; ++step) {
        state = state * 1103515245 + 12345;
        const int col = int(state >> 16) % 10;
        const char *const texts[] = {"", "x", "wider than two columns", "a text that is wider than three columns"};
        sheet_cell_set_text(sheet_cell_fetch(sheet, col, 0), texts[(state >> 24) % 4], nullptr);
        const std::string kept = spans();
        row_calc_spans(ri, sheet);
        ASSERT_EQ(kept, spans()) << "step " << step << ", column " << char('A' + col);
    }
}
