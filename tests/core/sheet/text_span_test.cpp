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

// Turns column indices from 0 into letters, so 2 and 4 give "C-E".
static std::string columns(int left, int right)
{
    return {char('A' + left), '-', char('A' + right)};
}

TEST(TextSpan, IsntFoundForHiddenRows)
{
    const TestBook book("a text that is wider than its column\na text that is wider than its column");
    Sheet *sheet = book.sheet();
    colrow_set_visibility(sheet, false, false, 0, 0);
    rows_calc_spans(sheet, 0, 1);
    EXPECT_EQ(book.cell("A1")->rendered_value, nullptr);
    // Column B is asked, not A: a span is found there only if the text of A really flows into it.
    EXPECT_NE(row_span_get(sheet_row_get(sheet, 1), 1), nullptr);
    // Showing the row again has to make its spans due, or the next calculation would still find
    // none.
    colrow_set_visibility(sheet, false, true, 0, 0);
    rows_calc_spans(sheet, 0, 1);
    EXPECT_NE(row_span_get(sheet_row_get(sheet, 0), 1), nullptr);
}

TEST(TextSpan, FlowsOverEmptyNeighboursOnly)
{
    // The word "long" stands for the wide text. A centred text needs room on both sides, and with
    // one side blocked it takes what the other offers: x in B leaves C-D. With D hidden, the text
    // reaches F, as D adds no width. Justified texts and numbers stay in their own cell.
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
        {"| | 1.23456789012345E+17", HALIGN_LEFT, "C-C"},
    };
    for (const auto &c : cases) {
        std::string row = c.row;
        // The row with the number has no "long" in it and is used as it stands.
        if (const size_t place = row.find("long"); place != std::string::npos)
            row.replace(place, 4, "a text that is wider than two columns");
        TestBook book(row.c_str());
        Sheet *sheet = book.sheet();
        QdlStyle *style = mstyle_new();
        mstyle_set_align_h(style, c.align);
        const Range range = {{2, 0}, {2, 0}};
        sheet_apply_style(sheet, &range, style);
        ColRowInfo *ri = sheet_row_fetch(sheet, 0);
        // This first pass renders the text, so that its width is known when the columns are sized
        // to it below.
        row_calc_spans(ri, sheet);
        // Two neighbours hold the text, one is too narrow for it.
        const int width = cell_rendered_width(book.cell("C1"));
        // With C at 30 pixels and the others at half the text plus 10, two neighbours make width +
        // 50, enough for the text. One makes width / 2 + 40, too little for a text wider than 80.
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
    // A1:C2 becomes one region, so C2 holds a text but is covered, and its text must not flow out
    // over D2.
    sheet_merge_add(book.sheet(), &merged, false, nullptr);
    ColRowInfo *ri = sheet_row_fetch(book.sheet(), 1);
    row_calc_spans(ri, book.sheet());
    EXPECT_EQ(row_span_get(ri, 2), nullptr);
    // Setting a text must not create the span either, and the row is not calculated again here.
    sheet_cell_set_text(book.cell("C2"), "another text that is wider than two columns", nullptr);
    EXPECT_EQ(row_span_get(ri, 2), nullptr);
}

// A grid that paints only what it is asked to: of whom the text is that is seen in each column of the first row.
namespace
{
constexpr int COLUMNS = 10;
// Holds what was last painted in each column, and which columns were asked to be painted since.
struct PaintedFields {
    std::string seen[COLUMNS];
    bool is_due[COLUMNS];
};
struct Painted : SheetControl, PaintedFields {};
} // namespace

static void request(SheetControl *sc, int first, int last)
{
    // A redraw may reach beyond the ten columns, so its end is cut off here. Rows are ignored, as
    // the test edits the first one alone.
    for (int col = first; col <= std::min(last, COLUMNS - 1); ++col)
        static_cast<Painted *>(sc)->is_due[col] = true;
}

static GType painted_get_type()
{
    // The type is registered once, on first use. Both redraw calls end in request, so neither a
    // range nor a full redraw goes unseen.
    static const GType type = object_class_register<Painted, PaintedFields, SheetControlClass>(
        "Painted", sheet_control_get_type(), [](SheetControlClass *klass) {
            klass->redraw_range = [](SheetControl *sc, const Range *r) { request(sc, r->start.col, r->end.col); };
            klass->redraw_all = [](SheetControl *sc, bool) { request(sc, 0, COLUMNS - 1); };
        });
    return type;
}

static std::string text_at(const Sheet *sheet, int col)
{
    const CellPos pos = {col, 0};
    // A span comes first, then the corner of a merged region, then the cell itself. The column
    // number goes before the text, so that equal texts from two cells are told apart.
    const CellSpanInfo *span = row_span_get(sheet_row_get(sheet, 0), col);
    const Range *merged = sheet_merge_contains_pos(sheet, &pos);
    Cell *cell = span ? span->cell : sheet_cell_get(sheet, merged ? merged->start.col : col, 0);
    return cell ? std::to_string(cell->pos.col) + cell_get_rendered_text(cell) : "";
}

// Whatever a change does to a row, the cells that aren't painted again look as they did.
TEST(TextSpan, IsPaintedWhereverItReachesNowOrDidBefore)
{
    TestBook book("x");
    Sheet *sheet = book.sheet();
    for (int col = 0; col < COLUMNS; ++col) {
        sheet_col_set_size_pixels(sheet, col, 64, true);
        QdlStyle *style = mstyle_new();
        // Even columns align left and odd ones right, so texts flow both ways and can meet in the
        // same gap.
        mstyle_set_align_h(style, col % 2 ? HALIGN_RIGHT : HALIGN_LEFT);
        const Range range = {{col, 0}, {col, 0}};
        sheet_apply_style(sheet, &range, style);
    }
    auto *grid = static_cast<Painted *>(g_object_new(painted_get_type(), nullptr));
    sv_attach_control(wb_view_cur_sheet_view(book.wbv), grid); // which takes it over
    grid->wbc = book.wbc;
    // Nothing has been painted yet, so the whole row is made due before the first comparison.
    request(grid, 0, COLUMNS - 1);
    unsigned state = 1;
    for (int step = 0; step < 1000; ++step) {
        // A fixed start makes each run take the same steps, so a failing step can be repeated.
        // Unsigned overflow wraps, as the generator needs.
        state = state * 1103515245 + 12345;
        // At most 8, so that the pair with its right neighbour stays within the ten columns.
        const int col = int(state >> 16) % (COLUMNS - 1);
        const Range pair = {{col, 0}, {col + 1, 0}};
        const char *const texts[] = {"", "x", "wider than two columns", "a text that is wider than three columns"};
        // One case in eight merges or splits, one removes a cell, and six set a text. The regions
        // are held in a list of their own, as the loop takes them off the sheet. There can be two:
        // B:C overlaps both A:B and C:D.
        switch (const std::vector<Range> merged = sheet_merge_get_overlap(sheet, &pair); (state >> 24) % 8) {
        case 0:
            if (merged.empty()) {
                (void)sheet_merge_add(sheet, &pair, true, nullptr);
                sheet_range_calc_spans(sheet, &pair, SPAN_UPDATE_RERENDER);
            }
            for (const Range &region : merged) {
                (void)sheet_merge_remove(sheet, &region);
                sheet_range_calc_spans(sheet, &region, SPAN_UPDATE_RERENDER);
            }
            break;
        case 1:
            if (Cell *cell = sheet_cell_get(sheet, col, 0))
                sheet_cell_remove(sheet, cell, true);
            break;
        default:
            sheet_cell_set_text(sheet_cell_fetch(sheet, col, 0), texts[(state >> 20) % 4], nullptr);
        }
        // Calculating spans may itself ask for repaints, so it has to come before the due columns
        // are read.
        rows_calc_spans(sheet, 0, 0); // as grids do before they paint
        for (int i = 0; i < COLUMNS; ++i) {
            if (std::exchange(grid->is_due[i], false))
                grid->seen[i] = text_at(sheet, i);
            // Every column is compared, due or not: one whose text changed without a redraw still
            // shows the old one and fails here.
            ASSERT_EQ(grid->seen[i], text_at(sheet, i)) << "step " << step << ", column " << char('A' + i);
        }
    }
}
