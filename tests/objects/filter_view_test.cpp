// The drop-down button of an auto-filter's column and its list.

#include "canvas/widget.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet_update.h"
#include "core/style/style.h"
#include "objects/filter_choices.h"
#include "objects/filter_view.h"
#include "objects/object_view.h"
#include "support/canvas_window.h"
#include "support/main_loop.h"
#include "support/object_pane.h"
#include "support/private_display.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{
// Column A holds plum, apple, a blank, plum and 7 below its header, column B a blank, 2, 3, 10 and
// 2. Each has one blank and one value that comes twice, and the tests count on both.
class FilterList : public testing::Test {
protected:
    FilterList() : book("Name | n\nplum\napple | 2\n | 3\nplum | 10\n7 | 2") {}

    QdlFilter *filter_on(const Range &r) { return qdl_filter_new(book.sheet(), &r); }

    TestBook book;
};
} // namespace

TEST_F(FilterList, OffersEachValueOnceAndBlanksWhereThereAreSome)
{
    QdlFilter *filter = filter_on({{0, 0}, {1, 5}});
    // Row 3 is the only one with apple. It is hidden here, and apple must still be offered.
    colrow_set_visibility(book.sheet(), false, false, 2, 2);
    const auto labels = [&](int index) {
        std::string all;
        for (const FilterChoice &choice : filter_choices(filter, index).rows)
            all += choice.label + "|";
        return all;
    };
    EXPECT_EQ(labels(0), "(All)|(Top 10...)|(Custom...)|7|apple|plum|(Blanks...)|(Non Blanks...)|");
    EXPECT_EQ(labels(1), "(All)|(Top 10...)|(Custom...)|2|3|10|(Blanks...)|(Non Blanks...)|");
    qdl_filter_remove(filter);
    qdl_filter_free(filter);
    // Now B2 is the header, and B3:B6 hold no blank, so both entries about blanks are left out.
    // The index counts from the filter's own first column, so 0 means B.
    filter = filter_on({{1, 1}, {1, 5}});
    EXPECT_EQ(labels(0), "(All)|(Top 10...)|(Custom...)|2|3|10|");
}

// Each value that is offered, with the rows that it shows; "?" when the list then says something else.
static std::string rows_of_choices(QdlFilter *filter)
{
    const FilterChoices choices = filter_choices(filter, 0);
    std::string all;
    for (int i = choices.first_value; i < choices.first_value + choices.value_count; ++i) {
        const FilterChoice &choice = choices.rows[size_t(i)];
        // The condition gets a copy, since choice goes on owning its value. Each condition
        // replaces the one before; the last stays on the filter.
        qdl_filter_set_condition(filter, 0,
                                 qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_dup(choice.value.get())), true);
        all += choice.label + ":";
        for (int row = 1; row <= filter->r.end.row; ++row)
            all += sheet_row_is_hidden(filter->sheet, row) ? "" : " " + std::to_string(row + 1);
        // The list is built again under the condition just set, and must mark the entry that the
        // condition came from. That also needs the order to stay the same while rows are hidden.
        all += filter_choices(filter, 0).selected == i ? "|" : "?|";
    }
    return all;
}

TEST(FilterChoices, ReadAsTheCellsDoAndShowAllTheirRows)
{
    // Some cells must fall together: 0.1+0.2 with 0.3 in spite of its last bits, the text '5 with
    // 5 and $5.00, xyz with XYZ. Others must stay apart: a?b shows row 18 alone and not aXb in row
    // 19, so the question mark does not act as a pattern.
    TestBook book("head\n2004-01-05\n50%\n$5.00\n5\n=0.1+0.2\n0.3\n=1/0\n'5\n~a*\n=1=1\n'TRUE\n1.001\n1.002\n0.5\n"
                  "xyz\nXYZ\na?b\naXb\n~*\n7.25\n8.25\n1.001");
    const auto format = [&](const Range &cells, const char *text) {
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, text);
        sheet_apply_style(book.sheet(), &cells, style);
    };
    // 1.001 and 1.002 both read 1.0 and share an entry. Row 23 holds 1.001 without this format and
    // comes along, as its value is that of row 13.
    format({{0, 12}, {0, 13}}, "0.0");
    format({{0, 20}, {0, 21}}, "h:mm"); // of different days
    const Range column = {{0, 0}, {0, 22}};
    QdlFilter *filter = qdl_filter_new(book.sheet(), &column);
    EXPECT_EQ(rows_of_choices(filter),
              "0.3: 6 7|50%: 3 15|1.0: 13 14 23|$5.00: 4 5 9|6:00: 21 22|2004-01-05: 2|a?b: 18|aXb: 19|"
              "TRUE: 11 12|xyz: 16 17|~*: 20|~a*: 10|#DIV/0!: 8|");
}

// A text that means another number, read again: thousands, a zero that has a sign of its own, a day without its year.
TEST(FilterChoices, ShowTheirRowsWhateverTheTextMeans)
{
    // With "0.0," 1234 reads 1.2, which read back is not 1234, so the label alone cannot find the
    // row. Cells that look alike share an entry: with "mmm" the January days of 2004 and 2005 give
    // rows 2 3 4. The order is by value, not by label: 1:30 is 1.5 / 24 = 0.0625 and comes before
    // 7.50%.
    const struct {
        const char *format, *cells, *rows; // below the header, for each choice
    } cases[] = {
        {"0.0,", "1234\n2345", "1.2: 2|2.3: 3|"},
        {"#,##0.00;(#,##0.00);\"-\"", "0.004\n0", "-: 3|0.00: 2|"},
        {"0.00", "-0.004\n0\n0.004", "0.00: 2 3 4|"},
        {"ddd d mmm", "2004-01-05\n2004-07-06", "Mon 5 Jan: 2|Tue 6 Jul: 3|"},
        {"ddd/mmm/yyyy", "2004-01-05\n2004-07-06", "Mon/Jan/2004: 2|Tue/Jul/2004: 3|"},
        {"mmm", "2004-01-05\n2004-01-06\n2005-01-07\n2004-07-06", "Jan: 2 3 4|Jul: 5|"},
        {"d mmm", "2004-01-05\n2004-01-06\n2005-01-05", "5 Jan: 2 4|6 Jan: 3|"},
        {"General", "$3\n$2.75\n$4.50\n$5", "$2.75: 3|$3: 2|$4.50: 4|$5: 5|"},
        {"General", "8%\n7.5%\n1:30:20\n1:30", "1:30: 5|1:30:20: 4|7.50%: 3|8%: 2|"},
        {"General", "12/28/2004\n12/28", "12/28/2004: 2|12/28: 3|"}, // of the present year
    };
    for (const auto &c : cases) {
        TestBook book((std::string("head\n") + c.cells).c_str());
        // Room for a header and four cells; shorter cases end in blanks, which are not among the
        // values.
        const Range column = {{0, 0}, {0, 4}};
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, c.format);
        sheet_apply_style(book.sheet(), &column, style);
        EXPECT_EQ(rows_of_choices(qdl_filter_new(book.sheet(), &column)), c.rows) << c.format;
    }
}

TEST_F(FilterList, SelectsWhatTheConditionSays)
{
    QdlFilter *filter = filter_on({{0, 0}, {1, 5}});
    const auto selected = [&](int index, OwnedFilterCondition cond) {
        qdl_filter_set_condition(filter, unsigned(index), std::move(cond), false);
        const FilterChoices choices = filter_choices(filter, index);
        return choices.selected < 0 ? "none" : choices.rows[size_t(choices.selected)].label;
    };
    const auto single = [](QdlFilterOp op, Value *v) { return qdl_filter_condition_new_single(op, v); };
    EXPECT_EQ(selected(0, nullptr), "(All)");
    EXPECT_EQ(selected(0, single(FILTER_OP_EQUAL, value_new_string("plum"))), "plum");
    // Another case is enough to make the condition a custom one, though xyz and XYZ share an entry
    // in a list.
    EXPECT_EQ(selected(0, single(FILTER_OP_EQUAL, value_new_string("Plum"))), "(Custom...)");
    EXPECT_EQ(selected(0, single(FILTER_OP_NOT_EQUAL, value_new_string("plum"))), "(Custom...)");
    EXPECT_EQ(selected(1, single(FILTER_OP_EQUAL, value_new_string("10"))), "10");
    EXPECT_EQ(selected(1, qdl_filter_condition_new_bucket(false, false, 5)), "(Top 10...)");
    EXPECT_EQ(selected(1, single(FILTER_OP_NON_BLANKS, nullptr)), "(Non Blanks...)");
    const Range full = {{1, 1}, {1, 5}};
    filter = qdl_filter_new(book.sheet(), &full);
    // There is no blank in B3:B6, hence no (Blanks...) entry to mark, and (Custom...) is not
    // marked instead.
    EXPECT_EQ(selected(0, single(FILTER_OP_BLANKS, nullptr)), "none");
}

// Goes down through containers with a single child. An empty one ends the search with null, as
// GTK's type checks are false for null.
static GtkWidget *list_in(GtkWidget *widget)
{
    if (GTK_IS_TREE_VIEW(widget))
        return widget;
    return GTK_IS_BIN(widget) ? list_in(gtk_bin_get_child(GTK_BIN(widget))) : nullptr;
}

// The list that is open, or null.
static GtkWidget *open_list()
{
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (GList *l = windows.get(); l; l = l->next)
        if (gtk_window_get_window_type(GTK_WINDOW(l->data)) == GTK_WINDOW_POPUP &&
            gtk_widget_get_visible(GTK_WIDGET(l->data)))
            if (GtkWidget *list = list_in(GTK_WIDGET(l->data)))
                return list;
    return nullptr;
}

static void release_over(GtkWidget *list, int row)
{
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(row, -1));
    GdkRectangle area;
    // The area is in the coordinates of the bin window, so the event must name that window.
    // Without a column x is 0, and the point lies 2 pixels inside the row's corner.
    gtk_tree_view_get_cell_area(GTK_TREE_VIEW(list), path.get(), nullptr, &area);
    GdkEvent event = {};
    event.button.type = GDK_BUTTON_RELEASE;
    event.button.window = gtk_tree_view_get_bin_window(GTK_TREE_VIEW(list));
    event.button.x = area.x + 2;
    event.button.y = area.y + 2;
    event.button.button = 1;
    gboolean handled = false;
    g_signal_emit_by_name(list, "button-release-event", &event, &handled);
}

TEST_F(FilterList, AppliesWhatIsChosen)
{
    use_private_display(); // only one window can hold the pointer
    CanvasWindow seen(300, 200);
    TestPane pane(seen.root);
    object_views_init();
    QdlFilter *filter = filter_on({{0, 0}, {1, 5}});
    for (const auto &field : filter->fields)
        sheet_object_new_view(field.get(), &pane);
    auto *item = reinterpret_cast<OvCanvasWidget *>(filter->fields[1]->views.front());
    ASSERT_TRUE(run_until([&] { return item->widget; })); // it comes without anything else being painted
    seen.settle();
    // Letting go over a row must both apply it and close the list. For column B, rows 0 to 2 are
    // the fixed entries, 3 to 5 the values 2, 3 and 10, and 6 and 7 the entries about blanks.
    const auto choose = [&](int row) {
        g_signal_emit_by_name(item->widget, "pressed");
        seen.settle();
        GtkWidget *list = open_list();
        ASSERT_TRUE(list);
        release_over(list, row);
        EXPECT_FALSE(open_list());
    };
    const auto hidden_rows = [&] {
        std::string rows;
        for (int row = 0; row < 6; ++row)
            rows += sheet_row_is_hidden(book.sheet(), row) ? "x" : "-";
        return rows;
    };
    // 2 stands in B3 and B6, so rows 2, 4 and 5 go.
    choose(3); // the value 2
    EXPECT_EQ(hidden_rows(), "-x-xx-");
    seen.settle();
    choose(7); // not blank
    EXPECT_EQ(hidden_rows(), "-x----");
    choose(0);
    EXPECT_EQ(hidden_rows(), "------");

    g_signal_emit_by_name(item->widget, "pressed");
    GtkWidget *list = open_list();
    ASSERT_TRUE(list);
    const Owned<GtkTreePath, gtk_tree_path_free> three(gtk_tree_path_new_from_indices(4, -1));
    gtk_tree_selection_select_path(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)),
                                   three.get()); // as the pointer does
    // list is held by reference, so once the loop below assigns a new one, the keys go to the new
    // pop-up. They are sent to its window, not to the tree view.
    const auto press = [&](guint key) {
        GdkEvent event = {};
        event.key.type = GDK_KEY_PRESS;
        event.key.window = gtk_widget_get_window(gtk_widget_get_toplevel(list));
        event.key.keyval = key;
        gboolean handled = false;
        g_signal_emit_by_name(gtk_widget_get_toplevel(list), "key-press-event", &event, &handled);
    };
    press(GDK_KEY_Return);
    EXPECT_EQ(hidden_rows(), "-xx-xx");
    choose(0);

    // What is typed leads to the row that begins so; where there is none, nothing is chosen.
    item = reinterpret_cast<OvCanvasWidget *>(filter->fields[0]->views.front());
    book.type("A3", "green plum");
    for (const auto &[typed, hidden] : {std::pair("green pl", "-x-xxx"), {"green x", "------"}}) {
        choose(0);
        g_signal_emit_by_name(item->widget, "pressed");
        list = open_list();
        ASSERT_TRUE(list);
        for (const char *letter = typed; *letter; ++letter)
            press(guint(*letter));
        press(GDK_KEY_Return);
        EXPECT_EQ(hidden_rows(), hidden) << typed;
    }
    press(GDK_KEY_Escape);
    item = reinterpret_cast<OvCanvasWidget *>(filter->fields[1]->views.front());

    const char *wide = "MMMMMMMMMMMMMM"; // fewer letters than "(Non Blanks...)"
    book.type("B6", wide);
    g_signal_emit_by_name(item->widget, "pressed");
    list = open_list();
    ASSERT_TRUE(list);
    int needed;
    // Measured with the list's own font. The column may be wider than the text, but not narrower.
    pango_layout_get_pixel_size(Ref(gtk_widget_create_pango_layout(list, wide)).get(), &needed, nullptr);
    EXPECT_GE(gtk_tree_view_column_get_fixed_width(gtk_tree_view_get_column(GTK_TREE_VIEW(list), 0)), needed);
    qdl_filter_remove(filter);
    qdl_filter_free(filter);
    // The list was still open when its filter went. Row 3 is the value 2, and choosing it now must
    // hide nothing.
    release_over(list, 3);
    EXPECT_EQ(hidden_rows(), "------") << "the filter was gone";
}
