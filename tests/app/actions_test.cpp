#include "app/app_window.h"
#include "app/toolbar.h"
#include "core/command/cmd_comment.h"
#include "core/command/cmd_format.h"
#include "core/format/format_list.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "gui/grid_canvas.h"
#include "gui/sheet_control_gui.h"
#include "support/answer_next.h"
#include "support/private_display.h"

#include <gmock/gmock.h>

#include <cmath>

TEST(Toolbar, ShowsTheLooksOfTheCellUnderTheCursor)
{
    AppWindow window("1 | 2");
    window.choose("FontBold");
    window.choose("AlignCenter");
    window.choose("FontDoubleUnderline");
    window.enter(window.wbc()->combos->font_size.get(), "12.26");
    EXPECT_DOUBLE_EQ(mstyle_get_font_size(window.style()), 12.25);
    window.select("B1");
    EXPECT_FALSE(window.is_on("FontBold") || window.is_on("AlignCenter") || window.is_on("FontDoubleUnderline"));
    const size_t commands = window.book.wb->undo_commands.size();
    window.select("A1");
    EXPECT_TRUE(window.is_on("FontBold") && window.is_on("AlignCenter"));
    EXPECT_STREQ(ov_action_combo_text_get_entry(window.wbc()->combos->font_size.get()), "12.25");
    EXPECT_EQ(window.book.wb->undo_commands.size(), commands); // showing changes nothing
}

TEST(Toolbar, RefusesSizesThatNoFontHas)
{
    AppWindow window("1");
    for (const char *typed : {"0.9", "401", "nan", "x", ""})
        EXPECT_EQ(window.enter(window.wbc()->combos->font_size.get(), typed), "10") << typed;
    EXPECT_TRUE(window.book.wb->undo_commands.empty());
    EXPECT_EQ(window.enter(window.wbc()->combos->zoom.get(), "150 percent"), "150%");
    EXPECT_EQ(window.enter(window.wbc()->combos->zoom.get(), "large"), "150%");
}

TEST(Toolbar, UndoesDownToTheChosenCommand)
{
    AppWindow window;
    window.type("1\n2\n3\na_b\n");
    EXPECT_STREQ(gtk_action_get_label(window.action("Undo")), "_Undo : Typing \"a__b\" in Sheet1!A4");
    OvActionComboStack *undo = window.wbc()->combos->undo.get();
    undo->last_selection = window.book.wb->undo_commands[2].get(); // as its list does
    gtk_action_activate(undo);
    EXPECT_EQ(window.book.value("A1") + window.book.value("A2"), "1");
    EXPECT_EQ(window.book.wb->redo_commands.size(), 3u);
}

TEST(Toolbar, DrawsBordersByPreset)
{
    const struct {
        int preset;
        const char *corner, *inside;
    } cases[] = {
        // Of the corner B2 and of C3 within B2:D4: top, bottom, left, right. A line between two cells belongs to the later one.
        {0, "0010", "0000"},
        {3, "1010", "1010"},
        {4, "1010", "0000"},
        {5, "5050", "0000"},
        {10, "1000", "0000"}};
    for (const auto &[preset, corner, inside] : cases) {
        AppWindow window;
        window.select("B2:D4");
        ov_action_combo_pixmaps_select_id(window.wbc()->combos->borders.get(), preset);
        gtk_action_activate(window.wbc()->combos->borders.get());
        const auto edges = [&](int col, int row) {
            std::string types;
            for (const auto edge : {MSTYLE_BORDER_TOP, MSTYLE_BORDER_BOTTOM, MSTYLE_BORDER_LEFT, MSTYLE_BORDER_RIGHT}) {
                const StyleBorder *border = mstyle_get_border(sheet_style_get(window.book.sheet(), col, row), edge);
                types += std::to_string(border ? border->line_type : 0);
            }
            return types;
        };
        EXPECT_EQ(edges(1, 1), corner) << preset;
        EXPECT_EQ(edges(2, 2), inside) << preset;
    }
}

TEST(FormatActions, ChosenAgainTakeTheAlignmentAway)
{
    AppWindow window("x");
    window.choose("AlignLeft");
    EXPECT_EQ(mstyle_get_align_h(window.style()), HALIGN_LEFT);
    window.choose("AlignLeft");
    EXPECT_EQ(mstyle_get_align_h(window.style()), HALIGN_GENERAL);
    const size_t commands = window.book.wb->undo_commands.size();
    window.choose("AlignBottom"); // where it is already
    EXPECT_EQ(window.book.wb->undo_commands.size(), commands);
    EXPECT_TRUE(window.is_on("AlignBottom"));
    window.choose("AlignTop");
    window.choose("AlignTop");
    EXPECT_EQ(mstyle_get_align_v(window.style()), VALIGN_BOTTOM);
}

TEST(FormatActions, CountTheDecimalsThatAreSeen)
{
    AppWindow window;
    window.type("5%\n12.5%\n=A1+A2\n");
    window.select("A3");
    const auto shown = [&] { return cell_get_rendered_text(window.book.cell("A3")); };
    EXPECT_EQ(shown(), "17.5%");
    window.choose("FormatIncreasePrecision");
    EXPECT_EQ(shown(), "17.50%");
    window.choose("FormatDecreasePrecision");
    window.choose("FormatDecreasePrecision");
    EXPECT_EQ(shown(), "18%");

    const struct {
        const char *typed, *more, *fewer;
    } cases[] = {{"5.25", "5.250", "5.3"},
                 {"=1/3", "0.3333333", "0.33333"},
                 {"5", "5.0", "5"},
                 {"=1/80000", "1.250E-05", "1.3E-05"}};
    for (const auto &c : cases)
        for (const bool is_more : {true, false}) {
            AppWindow other;
            other.type((std::string(c.typed) + "\n").c_str());
            other.select("A1");
            other.choose(is_more ? "FormatIncreasePrecision" : "FormatDecreasePrecision");
            EXPECT_EQ(cell_get_rendered_text(other.book.cell("A1")), is_more ? c.more : c.fewer) << c.typed;
        }
    for (const bool is_more : {true, false}) { // a column is selected from its heading on
        AppWindow other;
        other.type("Price\n5.25\n");
        other.select("A1:A9");
        other.choose(is_more ? "FormatIncreasePrecision" : "FormatDecreasePrecision");
        EXPECT_EQ(cell_get_rendered_text(other.book.cell("A2")), is_more ? "5.250" : "5.3");
    }
    AppWindow money;
    money.type("Price\n$1250.50\n");
    money.select("A1:A9");
    money.choose("FormatWithThousands");
    EXPECT_EQ(cell_get_rendered_text(money.book.cell("A2")), "$1250.50");
}

TEST(FormatActions, ForDecimalsLeaveOtherCurrenciesSharesAndDaysWhatTheyAre)
{
    AppWindow window;
    const auto shown = [&](const char *place) { return cell_get_rendered_text(window.book.cell(place)); };
    const struct {
        const char *place, *typed, *format, *after;
    } cells[] = {{"A1", "1234.5", "$#,##0.0", "$1,234.50"},
                 {"A2", "60", "[$CHF] #,##0.0", "CHF 60.00"},
                 {"A3", "70", "$0", "$70.00"},
                 {"A4", "0.22", "0%", "22.0%"},
                 {"A5", "1", "yyyy-mm-dd", "1900-01-01"},
                 {"A6", "=A2*2", nullptr, "CHF 120.00"},
                 {"A7", "1.0612", "0.0000", "1.06120"},
                 {"A8", "417", "00000", "00417"},
                 {"A9", "1.0612", nullptr, "1.0612"},
                 {"A10", "=A1+A2", nullptr, "1294.5"}}; // dollars and francs
    for (const auto &c : cells) {
        window.select(c.place);
        window.type((std::string(c.typed) + "\n").c_str());
        if (!c.format)
            continue;
        window.select(c.place);
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, c.format);
        (void)cmd_selection_format(window.wbcg, style, nullptr, nullptr);
    }
    window.select("A1:A10");
    window.choose("FormatIncreasePrecision");
    for (const auto &c : cells)
        EXPECT_EQ(shown(c.place), c.after);
    window.choose("FormatWithThousands");
    EXPECT_EQ(shown("A1") + shown("A6"), "$1234.50CHF 120.00");
    window.choose("FormatDecreasePrecision");
    EXPECT_EQ(shown("A2") + shown("A4"), "CHF 60.022%");
    window.select("A10");
    window.choose("FormatIncreasePrecision");
    EXPECT_EQ(shown("A10"), "1294.50");
}

TEST(FormatActions, ForDecimalsBeginWithTheNumbersBelowASelectedHeading)
{
    AppWindow window("Rate | Price\n12.25 | 1\n3.5 | 2");
    window.select("A1:A65536");
    window.choose("FormatIncreasePrecision");
    EXPECT_EQ(cell_get_rendered_text(window.book.cell("A2")), "12.250");
    window.select("A1:B3");
    window.choose("FormatDecreasePrecision");
    EXPECT_EQ(cell_get_rendered_text(window.book.cell("A2")), "12.25");
}

TEST(FormatActions, MergingAsksBeforeContentsAreLost)
{
    AppWindow window("one | two\n\n | three");
    for (const auto &[range, answer, after] :
         {std::tuple("A1:B1", GTK_RESPONSE_NO, "two"), {"A1:B1", GTK_RESPONSE_YES, ""}}) {
        window.select(range);
        answer_next(answer);
        window.choose("MergeAndCenter");
        EXPECT_EQ(window.book.value("B1"), after);
        EXPECT_EQ(window.is_on("MergeAndCenter"), answer == GTK_RESPONSE_YES);
    }
    window.select("B3:C4"); // nothing is lost
    window.choose("FormatMergeCells");
    EXPECT_EQ(window.book.value("B3"), "three");
    EXPECT_EQ(window.book.wb->undo_commands.size(), 2u);
}

TEST(FormatActions, MergeAndCenterIsOnWhereItWasDone)
{
    AppWindow window("Title");
    window.select("A1:C1");
    window.choose("MergeAndCenter");
    window.select("A2");
    EXPECT_FALSE(window.is_on("MergeAndCenter"));
    window.select("A1");
    EXPECT_TRUE(window.is_on("MergeAndCenter"));
    EXPECT_EQ(window.book.wb->undo_commands.size(), 1u);
    window.choose("MergeAndCenter");
    EXPECT_FALSE(window.is_on("MergeAndCenter"));
    EXPECT_TRUE(sheet_merge_get_overlap(window.book.sheet(), &window.view()->selections.front()).empty());
}

TEST(FormatActions, IndentUpToTwenty)
{
    AppWindow window("x");
    window.choose("AlignCenter");
    for (int i = 0; i < 21; ++i)
        window.choose("FormatIncreaseIndent");
    EXPECT_EQ(mstyle_get_indent(window.style()), 20);
    EXPECT_EQ(mstyle_get_align_h(window.style()), HALIGN_LEFT);
}

TEST(FormatActions, HaveTheirKeys)
{
    AppWindow window("0.5");
    const struct {
        guint key;
        std::string format;
    } cases[] = {{GDK_KEY_percent, "0%"},
                 {GDK_KEY_asciicircum, "0.00E+00"},
                 {GDK_KEY_numbersign, cell_formats(FMT_DATE)[0]},
                 {GDK_KEY_at, cell_formats(FMT_TIME)[0]}};
    for (const auto &[key, format] : cases) {
        window.key(key, GDK_CONTROL_MASK | GDK_SHIFT_MASK);
        window.settle();
        EXPECT_EQ(style_format_as_XL(mstyle_get_format(window.style()), false), format);
    }
}

TEST(ViewActions, ZoomInStepsOfFifteen)
{
    const struct {
        int from, in, out;
    } cases[] = {{100, 115, 85}, {90, 100, 85}, {395, 400, 385}, {400, 400, 385}, {25, 40, 10}, {10, 25, 10}};
    AppWindow window;
    const auto zoom = [&](int from, const char *action) {
        sheet_set_zoom_factor(window.book.sheet(), from / 100.0, false, false);
        window.choose(action);
        return int(std::lround(window.book.sheet()->last_zoom_factor_used * 100));
    };
    for (const auto &[from, in, out] : cases) {
        EXPECT_EQ(zoom(from, "ViewZoomIn"), in) << from;
        EXPECT_EQ(zoom(from, "ViewZoomOut"), out) << from;
    }
}

TEST(ViewActions, FreezeWhereTheCursorIs)
{
    const struct {
        const char *cursor;
        CellPos frozen, unfrozen;
    } cases[] = {// C5 to H20 are in view.
                 {"E10", {2, 4}, {4, 9}},
                 {"C10", {0, 4}, {0, 9}},
                 {"C5", {2, 4}, {4, 11}},
                 {"Z99", {2, 4}, {4, 11}}};
    for (const auto &[cursor, frozen, unfrozen] : cases) {
        AppWindow window;
        window.select(cursor);
        QdlCanvas *cells = scg_pane(wbcg_cur_scg(window.wbcg), 0);
        cells->top_left = {2, 4};
        cells->last_whole = {7, 19};
        workbook_set_dirty(window.book.wb, false);
        window.choose("ViewFreezeThawPanes");
        EXPECT_TRUE(workbook_is_dirty(window.book.wb)); // its file has them
        EXPECT_TRUE(cellpos_equal(&window.view()->frozen_top_left, &frozen)) << cursor;
        EXPECT_TRUE(cellpos_equal(&window.view()->unfrozen_top_left, &unfrozen)) << cursor;
        window.choose("ViewFreezeThawPanes");
        EXPECT_FALSE(sv_is_frozen(window.view())) << cursor;
    }
}

TEST(EditActions, FillOnFromWhatIsThere)
{
    const struct {
        const char *text, *range, *place, *value;
    } cases[] = {{"1\n2", "A1:A10", "A10", "10"}, {"1 | 2 | 3", "A1:C5", "C5", "3"}, {"1 | 2", "A1:E1", "E1", "5"}};
    for (const auto &[text, range, place, value] : cases) {
        AppWindow window(text);
        window.select(range);
        window.choose("EditFillAutofill");
        EXPECT_EQ(window.book.value(place), value) << range;
    }
}

TEST(EditActions, AreRepeatedWithWhatIsSelectedThen)
{
    AppWindow window("1 | 10 | 1.5 | 2.345\n2 | 20\n\n | total");
    window.select("A1:A3");
    window.choose("EditFillAutofill");
    window.select("B1:B3");
    window.choose("Repeat");
    EXPECT_EQ(window.book.value("B3") + " " + window.book.value("B4"), "30 total");
    window.select("C1");
    window.choose("FormatIncreasePrecision");
    window.select("D1");
    window.choose("Repeat");
    window.choose("Repeat");
    EXPECT_STREQ(cell_get_rendered_text(sheet_cell_get(window.book.sheet(), 3, 0)).c_str(), "2.34500");
    const std::string before = snapshot(window.book.wb);
    window.choose("CreateRectangle"); // no cell is meant
    window.choose("Repeat");
    EXPECT_EQ(snapshot(window.book.wb), before);
}

TEST(EditActions, SaysWhenNothingIsLeftToFill)
{
    AppWindow window("new\nold");
    window.select("A1:A2");
    static bool told;
    told = false;
    const guint timer = g_timeout_add(
        20,
        [](void *) -> gboolean {
            if (GtkDialog *dialog = modal_dialog()) {
                told = true;
                gtk_dialog_response(dialog, GTK_RESPONSE_CLOSE);
            }
            return true;
        },
        nullptr);
    window.choose("EditFillAutofill");
    g_source_remove(timer);
    EXPECT_TRUE(told);
    EXPECT_EQ(window.book.value("A2"), "old");
}

TEST(EditActions, ClearAllCanBeUndoneWithTheComment)
{
    AppWindow window("1");
    constexpr CellPos pos = {0, 0};
    cmd_set_comment(window.wbcg, window.book.sheet(), &pos, "why");
    window.choose("EditClearAll");
    EXPECT_TRUE(window.book.sheet()->sheet_objects.empty() && window.book.value("A1").empty());
    window.choose("Undo");
    EXPECT_EQ(window.book.value("A1"), "1");
    EXPECT_EQ(window.book.sheet()->sheet_objects.size(), 1u);
}

TEST(EditActions, CutAndPasteWorkOnTheTextThatIsTyped)
{
    use_private_display(); // there is one clipboard
    AppWindow window("1 | 2");
    window.choose("EditCopy");
    window.select("B1");
    window.type("abc");
    gtk_editable_select_region(GTK_EDITABLE(wbcg_get_entry(window.wbcg)), 0, 2);
    window.key(GDK_KEY_x, GDK_CONTROL_MASK);
    EXPECT_EQ(window.edit_line(), "c");
    window.key(GDK_KEY_Return);
    EXPECT_EQ(window.book.value("A1") + window.book.value("B1"), "1c");
}

TEST(DataActions, SortBelowTheHeader)
{
    AppWindow window("Name | Age\nMia | 40\nLeo | 30\nAda | 50");
    window.select("A1:B4");
    window.choose("SortAscending");
    EXPECT_EQ(window.book.value("A1") + window.book.value("A2") + window.book.value("B2"), "NameAda50");
    window.choose("SortDescending");
    EXPECT_EQ(window.book.value("A2"), "Mia");
}

TEST(DataActions, FilterTheTableAroundTheCursor)
{
    AppWindow window("Name | Age\nMia | 40\nLeo | 30");
    window.choose("DataAutoFilter");
    ASSERT_EQ(window.book.sheet()->filters.size(), 1u);
    EXPECT_STREQ(gtk_action_get_label(window.action("DataAutoFilter")), "Remove _Auto Filter");
    EXPECT_FALSE(gtk_action_is_sensitive(window.action("DataFilterShowAll")));
    qdl_filter_set_condition(window.book.sheet()->filters[0], 0,
                             qdl_filter_condition_new_single(FILTER_OP_BLANKS, nullptr), true);
    sheet_update(window.book.sheet());
    EXPECT_TRUE(sheet_row_is_hidden(window.book.sheet(), 1));
    window.choose("DataFilterShowAll");
    EXPECT_FALSE(sheet_row_is_hidden(window.book.sheet(), 1));
    EXPECT_FALSE(gtk_action_is_sensitive(window.action("DataFilterShowAll")));
    window.choose("DataAutoFilter");
    EXPECT_TRUE(window.book.sheet()->filters.empty());

    window.choose("DataAutoFilter");
    window.select("C3"); // beside the table
    window.choose("DataAutoFilter");
    EXPECT_TRUE(window.book.sheet()->filters.empty());

    window.select("A1");
    window.choose("DataAutoFilter");
    window.book.type("C4", "City");
    window.book.type("C5", "Oslo");
    window.select("C4"); // another table, at its corner
    window.choose("DataAutoFilter");
    EXPECT_EQ(window.book.sheet()->filters.size(), 2u);

    AppWindow whole(" | Name | Age | | note\n | Mia | 40\n | Leo | 30\n | all | =SUM(C2:C3)\n | | | | late");
    for (const auto &[columns, filter] : {std::pair("A1:IV65536", "A1:E3"), std::pair("A1:C65536", "A1:C3")}) {
        whole.select(columns);
        whole.choose("DataAutoFilter");
        ASSERT_EQ(whole.book.sheet()->filters.size(), 1u);
        EXPECT_STREQ(range_name(&whole.book.sheet()->filters[0]->r), filter);
        whole.choose("DataAutoFilter"); // takes it away
    }

    AppWindow totals("Name | Age\nMia | 40\nLeo | 30\nall | =SUM(B2:B3)\nmean | =B4/2");
    for (const char *place : {"A4", "A5"}) {
        totals.select("A1");
        totals.choose("DataAutoFilter");
        ASSERT_EQ(totals.book.sheet()->filters.size(), 1u) << place;
        EXPECT_STREQ(range_name(&totals.book.sheet()->filters[0]->r), "A1:B3");
        totals.select(place);
        totals.choose("DataAutoFilter");
        EXPECT_TRUE(totals.book.sheet()->filters.empty()) << place;
    }

    AppWindow apart("Name | Age\nMia | 40\nLeo | 30\n\nall | =SUM(B2:B3)\nmean | =B5/2");
    apart.choose("DataAutoFilter");
    apart.select("A4"); // where the cursor is once the rows that were found are deleted
    apart.choose("DataAutoFilter");
    EXPECT_TRUE(apart.book.sheet()->filters.empty());
}

TEST(DataActions, AMergedHeadingIsOneCellOfTheTableToFilter)
{
    AppWindow window("Region | Sales\n | Units | Price\nNorth | 4 | 5\nSouth | 6 | 7");
    for (const Range &merged : {Range{{0, 0}, {0, 1}}, Range{{1, 0}, {2, 0}}})
        ASSERT_FALSE(refused(sheet_merge_add(window.book.sheet(), &merged, true, nullptr)));
    for (const auto &[heading, filter] : {std::pair("A1:A2", "A2:C4"), std::pair("B1:C1", "A1:C4")}) {
        window.select(heading);
        window.choose("DataAutoFilter");
        ASSERT_EQ(window.book.sheet()->filters.size(), 1u);
        EXPECT_STREQ(range_name(&window.book.sheet()->filters[0]->r), filter);
        window.choose("DataAutoFilter");
        EXPECT_TRUE(window.book.sheet()->filters.empty());
    }
}

TEST(InsertActions, TodayIsTypedIntoTheCell)
{
    AppWindow window;
    window.choose("InsertCurrentDate");
    window.type("\n=A1>46000\n");
    EXPECT_EQ(window.book.value("A2"), "TRUE");
    window.choose("InsertCurrentDate");
    window.key(GDK_KEY_Right); // as after what is typed, to the next cell
    window.type("=A3>46000\n");
    EXPECT_EQ(window.book.value("B3"), "TRUE");
}

TEST(InsertActions, TodayJoinsWhatIsBeingTyped)
{
    AppWindow window;
    window.type("on ");
    window.choose("InsertCurrentDate");
    EXPECT_THAT(window.edit_line(), testing::MatchesRegex("on [0-9]+/[0-9]+/[0-9]+"));
}

TEST(InsertActions, SumGoesOnWithItsRange)
{
    AppWindow window("1\n2\n\n");
    window.select("A3");
    window.choose("AutoSum");
    window.type("A1:A2\n");
    EXPECT_EQ(window.book.value("A3"), "3");
    window.select("A3");
    window.choose("AutoSum");
    window.type(",7\n");
    EXPECT_EQ(window.book.value("A3"), "10");
    window.select("A1:A3"); // as if it were to add up these
    window.choose("AutoSum");
    window.type("\n");
    EXPECT_EQ(window.book.value("A1"), "1");
}
