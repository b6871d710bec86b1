/*
 * Tests the data that charts read from cells: vectors, scalars and matrices, each made of an
 * expression and a sheet. A test usually fills a workbook from text, ties data or a whole chart to
 * a sheet, runs commands such as typing, filtering, inserting, pasting or undoing, and then
 * compares the values or the text of the expression. Data can be made from text alone, but needs a
 * sheet before its cells can be read. Checkboxes stand beside the charts in many tests because
 * their links to cells have to follow the same changes.
 */
#include "objects/chart_data.h"

#include "base/text.h"
#include "charts/axis.h"
#include "charts/graph.h"
#include "charts/persist.h"
#include "charts/series.h"
#include "core/command/cmd_fill_template.h"
#include "core/command/cmd_hide.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_object_delete.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_sheet.h"
#include "core/command/cmd_workbook.h"
#include "core/command/command.h"
#include "core/command/object_clipboard.h"
#include "core/file/file_format.h"
#include "core/file/open_save.h"
#include "core/file/xml_format.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/io/xml_node.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/filter.h"
#include "core/sheet/print_info.h"
#include "core/style/sheet_style.h"
#include "core/style/validation.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "objects/control_toggle.h"
#include "objects/graph_object.h"
#include "objects/object_view.h"
#include "office/uri.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/stub_renderer.h"
#include "support/test_book.h"

#include <gmock/gmock.h>

#include <cfloat>
#include <cmath>

// Reads the text as an expression seen from the book's first sheet and ties the data to that
// sheet, without which its cells couldn't be read. The caller gets the only reference held here.
static Ref<OvDataVector> vector_over(const TestBook &book, const char *text)
{
    ParsePos pos;
    OvData *data = qdl_ov_data_vector_new_expr(
        book.sheet(), qdl_expr_parse_str_simple(text, parse_pos_init_sheet(&pos, book.sheet())));
    qdl_ov_data_set_sheet(data, book.sheet());
    return Ref(static_cast<OvDataVector *>(data));
}

TEST(ChartData, VectorsEndWithTheirLastValue)
{
    // The apostrophe makes a cell text. "15" still counts as a number among the heights, while
    // "8-10", which could be read as a day, gives HUGE_VAL.
    const TestBook estimated("12\n'15\n'8-10"); // no day among heights
    const auto heights = vector_over(estimated, "A1:A3");
    EXPECT_EQ(ov_data_vector_get_values(heights.get())[1], 15);
    EXPECT_EQ(ov_data_vector_get_values(heights.get())[2], HUGE_VAL);
    TestBook book("1\nx\n3\n\n#N/A");
    // Makes the sheet ten rows long, though column A ends earlier.
    book.type("B10", "8");
    const auto column = vector_over(book, "A1:A10");
    // Until the values are read, the length is that of the range. Reading them cuts off the empty
    // cell and the error at the end, and the same question gives 3 below, so the order of these
    // calls matters.
    EXPECT_EQ(ov_data_vector_get_len(column.get()), 10);
    EXPECT_TRUE(std::isnan(ov_data_vector_get_value(column.get(), 1)));
    const double *values = ov_data_vector_get_values(column.get());
    EXPECT_EQ(ov_data_vector_get_len(column.get()), 3);
    EXPECT_EQ(values[0], 1);
    // A text within the vector keeps its place. The array marks it with HUGE_VAL, while asking for
    // the single value gives NaN; neither takes part in the minimum and maximum.
    EXPECT_EQ(values[1], HUGE_VAL);
    EXPECT_EQ(values[2], 3);
    double minimum, maximum;
    ov_data_vector_get_minmax(column.get(), &minimum, &maximum);
    EXPECT_EQ(minimum, 1);
    EXPECT_EQ(maximum, 3);
    EXPECT_EQ(ov_data_vector_get_str(column.get(), 1), "x");
    // A range may also lie along a row, and a plain constant is a vector of one.
    EXPECT_EQ(ov_data_vector_get_len(vector_over(book, "A1:B1").get()), 2);
    EXPECT_EQ(ov_data_vector_get_len(vector_over(book, "5").get()), 1);
}

TEST(ChartData, LeavesOutWhatAFilterHides)
{
    TestBook book("Town | Sales\nBonn | 5\nKiel | 70\nJena | 3\nUlm | 40");
    const auto names = vector_over(book, "A2:A5"), sales = vector_over(book, "B2:B5");
    // Writes each name with its number, read both singly and from the array. The two ways have to
    // leave out the same rows, and both vectors have to stay equally long, or names would meet the
    // wrong numbers.
    const auto seen = [&] {
        workbook_recalc(book.wb);
        std::string text;
        EXPECT_EQ(ov_data_vector_get_len(names.get()), ov_data_vector_get_len(sales.get()));
        for (int i = 0; i < ov_data_vector_get_len(sales.get()); ++i)
            text += ov_data_vector_get_str(names.get(), unsigned(i)) + " " +
                    text_printf("%g/%g ", ov_data_vector_get_value(sales.get(), unsigned(i)),
                                ov_data_vector_get_values(sales.get())[i]);
        return text;
    };
    EXPECT_EQ(seen(), "Bonn 5/5 Kiel 70/70 Jena 3/3 Ulm 40/40 ");
    // Columns and rows count from 0, so this is A1:B5 with its headings, and column 1 of the
    // filter holds the sales.
    const Range table = {{0, 0}, {1, 4}};
    QdlFilter *filter = qdl_filter_new(book.sheet(), &table);
    qdl_filter_set_condition(filter, 1, qdl_filter_condition_new_single(FILTER_OP_GT, value_new_int(30)), true);
    EXPECT_EQ(seen(), "Kiel 70/70 Ulm 40/40 ");
    (void)cmd_colrow_hide(book.wbc, book.sheet(), false, {{2, 2}}, {}, ""); // within the list
    // Kiel passes the filter, but its row has been hidden by hand within the filtered list, and
    // that counts as well.
    EXPECT_EQ(seen(), "Ulm 40/40 ");
    command_undo(book.wbc);
    EXPECT_EQ(seen(), "Kiel 70/70 Ulm 40/40 ");
    qdl_filter_set_condition(filter, 1, qdl_filter_condition_new_single(FILTER_OP_GT, value_new_int(300)), true);
    // With no row left the vectors are empty, which must not be taken for a range that couldn't be
    // read.
    EXPECT_EQ(seen(), "");
    qdl_filter_set_condition(filter, 1, nullptr, true);
    EXPECT_EQ(seen(), "Bonn 5/5 Kiel 70/70 Jena 3/3 Ulm 40/40 ");
    for (const auto &data : {names, sales})
        qdl_ov_data_set_sheet(data.get(), nullptr);
}

TEST(ChartData, DrawsHiddenRowsWhereNamesWouldMeetTheNumbersOfOthers)
{
    // The second sheet has the same towns, once along its first row and once down the column
    // below. No filter there hides any of them.
    TestBook book("[Sales]\nTown | Sales | Goal\nBonn | 5 | 6\nKiel | 70 | 71\nJena | 3 | 4\nUlm | 40 | 41\n"
                  "[Towns]\nBonn | Kiel | Jena | Ulm\nBonn\nKiel\nJena\nUlm");
    StubChart c;
    OvgSeries *series = c.add_series(c.add_plot(), {});
    const AttachedGraph attached(c.graph.get(), book.sheet());
    // Text that holds no expression, such as an empty one, takes the dimension away.
    const auto show = [&](int dim, const char *text) {
        ParsePos pos;
        QdlExpr *expr = qdl_expr_parse_str_simple(text, parse_pos_init_sheet(&pos, book.sheet()));
        ovg_series_set_dim(series, dim, expr ? qdl_ov_data_vector_new_expr(book.sheet(), expr) : nullptr);
    };
    // Looked up anew at each use, because show() replaces the data of a dimension.
    const auto vector = [&](int dim) {
        return static_cast<OvDataVector *>(ovg_dataset_get_dim(OVG_DATASET(series), dim));
    };
    // Formulas first, then the chart: only after its update has the series settled which rows it
    // leaves out.
    const auto drawn = [&] {
        workbook_recalc(book.wb);
        ovg_graph_force_update(c.graph.get());
        std::string text;
        for (int i = 0; i < ov_data_vector_get_len(vector(1)); ++i)
            text += (vector(0) ? ov_data_vector_get_str(vector(0), unsigned(i)) : "") +
                    text_printf(" %g, ", ov_data_vector_get_values(vector(1))[i]);
        return text;
    };
    const char *const all = "Bonn 5, Kiel 70, Jena 3, Ulm 40, ", *const seen = "Kiel 70, Ulm 40, ";

    show(0, "A2:A5");
    show(1, "B2:B5");
    ASSERT_EQ(drawn(), all);
    // A look of its own for the fourth point, Ulm, counted from 0 while all rows are shown.
    auto *look_of_ulm = static_cast<OvgSeriesElement *>(ovg_object_add_by_name(series, "Point", nullptr));
    g_object_set(look_of_ulm, "index", 3, nullptr);
    const Range table = {{0, 0}, {2, 4}};
    QdlFilter *filter = qdl_filter_new(book.sheet(), &table);
    qdl_filter_set_condition(filter, 1, qdl_filter_condition_new_single(FILTER_OP_GT, value_new_int(30)), true);
    EXPECT_EQ(drawn(), seen);
    // With Bonn and Jena hidden Ulm is drawn as the second point, and its look has to move along
    // to 1.
    EXPECT_EQ(ovg_series_get_override(series, 1), look_of_ulm);
    EXPECT_EQ(ovg_series_get_valid_element_index(series, -1, 0), 1) << "Kiel";
    EXPECT_EQ(ovg_series_get_valid_element_index(series, 1, 2), 1) << "Jena is hidden, Ulm has a look";

    // These names aren't hidden along with the numbers. Four names beside two numbers would put
    // Bonn next to Kiel's 70, so all rows are drawn, and Ulm's look is at 3 again.
    for (const char *names : {"Towns!A2:A5", "Towns!A1:D1", "{\"Bonn\";\"Kiel\";\"Jena\";\"Ulm\"}"}) {
        show(0, names);
        EXPECT_EQ(drawn(), all) << names;
        EXPECT_EQ(ovg_series_get_override(series, 3), look_of_ulm);
        show(0, "A2:A5");
        EXPECT_EQ(drawn(), seen);
    }
    // The same holds for the errors. Those in the filtered rows go with them, and a single
    // constant has no rows that could mismatch, but four values from another sheet bring all rows
    // back.
    for (const auto &[errors, expected] : {std::pair("C2:C5", seen), {"5", seen}, {"Towns!A2:A5", all}}) {
        show(2, errors);
        EXPECT_EQ(drawn(), expected) << errors;
    }
    show(2, "");
    EXPECT_EQ(drawn(), seen);

    ParsePos pos;
    const auto name_towns = [&](const char *text) {
        parse_pos_init_sheet(&pos, book.sheet());
        (void)cmd_define_name(book.wbc, "towns_shown", &pos, qdl_expr_parse_str_simple(text, &pos));
    };
    name_towns("$A$2:$A$5");
    show(0, "towns_shown");
    EXPECT_EQ(drawn(), seen);
    // The name now means other cells, while the series still holds the same expression. What is
    // hidden has to be decided from what the name means at the moment.
    name_towns("Towns!$A$2:$A$5");
    EXPECT_EQ(drawn(), all);
}

TEST(ChartData, LeavesOutTheEmptyPlacesWithinATable)
{
    // Column C is empty in all three rows. March has a number just in the second series, and April
    // just in the first, whose row is therefore longer.
    TestBook book("Jan | Feb |  | Mar | Apr\n5 | 6 |  |  | 8\n1 | 2 |  | 4\n");
    StubChart c;
    OvgPlot *plot = c.add_plot();
    OvgSeries *first = c.add_series(plot, {}), *second = c.add_series(plot, {});
    const AttachedGraph attached(c.graph.get(), book.sheet());
    const auto show = [&](OvgSeries *series, int dim, const char *text) {
        ParsePos pos;
        QdlExpr *expr = qdl_expr_parse_str_simple(text, parse_pos_init_sheet(&pos, book.sheet()));
        ovg_series_set_dim(series, dim, qdl_ov_data_vector_new_expr(book.sheet(), expr));
    };
    const auto drawn = [&] {
        workbook_recalc(book.wb);
        ovg_graph_force_update(c.graph.get());
        std::string text;
        const auto vector = [](OvgSeries *series, int dim) {
            return static_cast<OvDataVector *>(ovg_dataset_get_dim(OVG_DATASET(series), dim));
        };
        const auto value = [&](OvgSeries *series, int i) {
            // The values are read before the length, because reading them shortens the vector to
            // its last value. The second series ends at March, so April lies past its end and
            // becomes NaN.
            const double *values = ov_data_vector_get_values(vector(series, 1));
            return i < ov_data_vector_get_len(vector(series, 1)) ? values[i] : NAN;
        };
        for (int i = 0; i < ov_data_vector_get_len(vector(first, 0)); ++i)
            text += ov_data_vector_get_str(vector(first, 0), unsigned(i)) +
                    text_printf(" %g %g, ", value(first, i), value(second, i));
        return text;
    };
    show(first, 0, "A1:E1");
    show(first, 1, "A2:E2");
    show(second, 1, "A3:E3");
    // Column C is left out as neither the names nor a series have anything there. March stays,
    // since the second series has a 4.
    EXPECT_EQ(drawn(), "Jan 5 1, Feb 6 2, Mar nan 4, Apr 8 nan, ") << "a missing reading keeps its place";
    book.type("C3", "3");
    // One number anywhere brings the place back for the names and both series, here with an empty
    // name.
    EXPECT_EQ(drawn(), "Jan 5 1, Feb 6 2,  nan 3, Mar nan 4, Apr 8 nan, ");
    command_undo(book.wbc);
    EXPECT_EQ(drawn(), "Jan 5 1, Feb 6 2, Mar nan 4, Apr 8 nan, ");
    book.type("C1", "new");
    // A name without any number is enough as well.
    EXPECT_EQ(drawn(), "Jan 5 1, Feb 6 2, new nan nan, Mar nan 4, Apr 8 nan, ");
}

TEST(ChartData, FollowsItsCellsAndOutlivesItsSheet)
{
    TestBook book("[One]\n1\n2\n[Two]");
    int changes = 0;
    // A reference to a whole column is cut to the rows that the sheet uses, so its length is 2 and
    // not 65536.
    const auto column = vector_over(book, "One!A1:A65536");
    // The plus turns the lambda into a plain function pointer, and the swapped connection hands it
    // the address of the counter as its first argument.
    g_signal_connect_swapped(column.get(), "changed", G_CALLBACK(+[](int *changes) { ++*changes; }), &changes);
    EXPECT_EQ(ov_data_vector_get_len(column.get()), 2);
    book.type("One!A3", "7");
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(ov_data_vector_get_values(column.get())[2], 7);
    // Makes the data remember a length, which the next change of the sheet outdates without a
    // signal to the data.
    ov_data_vector_get_len(column.get());
    book.type("One!B5000", "1"); // no change of its own, but the sheet is longer when the values are read
    ov_data_vector_get_values(column.get());
    // Off its sheet the data still has to bear being told of a change and asked for its length.
    qdl_ov_data_set_sheet(column.get(), nullptr);
    ov_data_emit_changed(column.get());
    ov_data_vector_get_len(column.get());
    qdl_ov_data_set_sheet(column.get(), book.sheet("Two"));
    // The expression names its sheet, so it reads One!A3 although the data now belongs to Two.
    EXPECT_EQ(ov_data_vector_get_values(column.get())[2], 7);
    workbook_sheet_delete(book.sheet("One"));
    EXPECT_EQ(ov_data_vector_get_len(column.get()), 1); // #REF!
}

TEST(ChartData, AxesNameDaysAsTheWorkbookDoes)
{
    for (const bool from_1904 : {false, true}) {
        TestBook book;
        // The two ways of counting days differ by 1462, so an axis that ignored the workbook's
        // choice would be four years and a day off.
        workbook_set_1904(book.wb, from_1904);
        book.type("A1", "2024-02-28");
        book.type("A2", "2024-03-02");
        StubChart c;
        const auto days = vector_over(book, "A1:A2");
        // The series takes over the reference it is given, and days needs to keep its own for the
        // minimum below.
        ovg_series_set_dim(c.add_series(c.add_plot(), {}), 1, static_cast<OvData *>(g_object_ref(days.get())));
        OvgAxis *axis = c.axis(OVG_AXIS_Y);
        g_object_set(axis, "assigned-format-string-XL", "d/m/yyyy", nullptr);
        // Fixes the start of the axis on the first day, so that the first tick has a known label.
        ovg_dataset_set_dim(OVG_DATASET(axis), AXIS_ELEM_MIN,
                            ov_data_scalar_val_new(ov_data_vector_get_value(days.get(), 0)));
        ovg_graph_force_update(c.graph.get());
        EXPECT_EQ(axis->ticks.front().label, "28/2/2024") << from_1904;
    }
}

TEST(ChartData, TitlesFollowTheirCell)
{
    TestBook book("before\n7");
    const Ref<OvData> data(static_cast<OvData *>(g_object_new(qdl_ov_data_scalar_get_type(), nullptr)));
    auto *title = static_cast<OvDataScalar *>(data.get());
    // The text is set before there is a sheet; the cell is looked up once the data has one.
    ov_data_from_str(title, "A1");
    qdl_ov_data_set_sheet(title, book.sheet());
    EXPECT_STREQ(ov_data_scalar_get_str(title), "before");
    book.type("A1", "after");
    EXPECT_STREQ(ov_data_scalar_get_str(title), "after");
    ov_data_from_str(title, "A2"); // as its editor does
    EXPECT_STREQ(ov_data_scalar_get_str(title), "7");
    // A title shows a number as its cell does: with the percent sign, as a date, with as many
    // digits as fit, and without an exponent for eleven digits.
    for (const auto &[cell, text] :
         {std::pair{"5%", "5%"}, {"3/1/2024", "3/1/2024"}, {"=1/3", "0.33333333"}, {"12345678901", "12345678901"}}) {
        book.type("A2", cell);
        EXPECT_STREQ(ov_data_scalar_get_str(title), text);
    }
    ov_data_from_str(title, "2*A3");
    book.type("A3", "20%");
    // The result of a formula takes its format from the cell that it reads, so twice 20% isn't
    // 0.4.
    EXPECT_STREQ(ov_data_scalar_get_str(title), "40%");
    qdl_ov_data_set_sheet(title, nullptr);
}

// As a file has it: texts come before there is a sheet.
TEST(ChartData, WaitsForItsSheet)
{
    TestBook book("1 | 2 | 4\n5 | x | 7");
    const Ref data(static_cast<OvDataMatrix *>(g_object_new(qdl_ov_data_matrix_get_type(), nullptr)));
    // Without a sheet the text is merely kept. It can already be copied and compared, and it is
    // resolved when the sheet arrives.
    EXPECT_TRUE(ov_data_from_str(data.get(), "A1:C2"));
    const Ref copy(ov_data_dup(data.get()));
    EXPECT_TRUE(ov_data_eq(data.get(), copy.get()));
    qdl_ov_data_set_sheet(data.get(), book.sheet());
    const OvDataMatrixSize size = ov_data_matrix_get_size(data.get());
    // Two rows and three columns in one number: 2 * 10 + 3.
    EXPECT_EQ(size.rows * 10 + size.columns, 23);
    // The array goes row by row, so 5 is the third cell of the second row, and the text x at 4 is
    // not a number.
    EXPECT_EQ(ov_data_matrix_get_values(data.get())[5], 7);
    EXPECT_TRUE(std::isnan(ov_data_matrix_get_values(data.get())[4]));
    EXPECT_EQ(ov_data_matrix_get_value(data.get(), 1, 2), 7);
    EXPECT_EQ(ov_data_as_str(data.get()), "A1:C2");
}

TEST(ChartData, ChartsKeepItInFilesAndCopies)
{
    TestBook book("3\n4");
    const Ref graph(ovg_graph_new());
    OvgObject *chart = ovg_object_add_by_name(graph.get(), "Chart", nullptr);
    OvgObject *title = ovg_object_add_by_name(chart, "Title", nullptr);
    // Column 0, row 1, both absolute: $A$2.
    const CellRef ref = {book.sheet(), 0, 1, false, false};
    ovg_dataset_set_dim(OVG_DATASET(title), 0, qdl_ov_data_scalar_new_expr(book.sheet(), qdl_expr_new_cellref(&ref)));
    const Ref so(sheet_object_graph_new(graph.get()));
    sheet_object_set_sheet(so.get(), book.sheet());
    // Copied after the chart got its sheet. The copy stands on none until the next line, and has
    // to find the same cell from there.
    const Ref copy(sheet_object_dup(so.get()));
    sheet_object_set_sheet(copy.get(), book.sheet());
    for (const SheetObject *object : {so.get(), copy.get()}) {
        const auto &data = ovg_graph_get_data(sheet_object_graph_get_ovg(object));
        ASSERT_EQ(data.size(), 1u);
        EXPECT_EQ(ov_data_as_str(data[0]), "Sheet1!$A$2");
        EXPECT_EQ(ov_data_scalar_get_value(static_cast<OvDataScalar *>(data[0])), 4);
    }
    // The copy has a graph of its own, so later changes to one don't reach the other.
    EXPECT_NE(sheet_object_graph_get_ovg(copy.get()), graph.get());
}

TEST(ChartData, ComesBackWithTheColumnsInWhichTheChartStood)
{
    TestBook book("1 | 3\n2 | 4");
    const Ref graph(ovg_graph_new());
    OvgObject *title = ovg_object_add_by_name(ovg_object_add_by_name(graph.get(), "Chart", nullptr), "Title", nullptr);
    const CellRef ref = {book.sheet(), 1, 1, false, false};
    ovg_dataset_set_dim(OVG_DATASET(title), 0, qdl_ov_data_scalar_new_expr(book.sheet(), qdl_expr_new_cellref(&ref)));
    const Ref so(sheet_object_graph_new(graph.get()));
    // The chart stands on B1:B2 and its title reads B2, so deleting column B takes away both the
    // chart and the cell it reads.
    const Range place = {{1, 0}, {1, 1}};
    SheetObjectAnchor anchor;
    sheet_object_anchor_init(&anchor, &place, nullptr, nullptr, SO_DIR_UNTRACKED);
    sheet_object_set_anchor(so.get(), &anchor);
    sheet_object_set_sheet(so.get(), book.sheet());

    cmd_delete_cols(book.wbc, book.sheet(), 1, 1);
    EXPECT_FALSE(so->sheet);
    command_undo(book.wbc);
    // Undoing has to bring back the reference as well as the chart. A title left with a lost
    // reference would show an error for good.
    EXPECT_EQ(ov_data_as_str(ovg_dataset_get_dim(OVG_DATASET(title), 0)), "Sheet1!$B$2");
}

TEST(ChartData, IsReadOnItsSheetByACopyElsewhereAlsoWhenItWasAwayMeanwhile)
{
    // The heading in A1 is cut and pasted into another workbook, and that is undone there.
    // Meanwhile the chart's title refers to the other workbook and has to come back to this one.
    TestBook book("[Data]\nPrice\n4\n[Other]"), elsewhere;
    const Ref graph(ovg_graph_new());
    OvgObject *title = ovg_object_add_by_name(graph.get(), "Title", nullptr);
    const CellRef ref = {book.sheet(), 0, 0, false, false};
    ovg_dataset_set_dim(OVG_DATASET(title), 0, qdl_ov_data_scalar_new_expr(book.sheet(), qdl_expr_new_cellref(&ref)));
    const Ref so(sheet_object_graph_new(graph.get()));
    const Range place = {{4, 4}, {5, 5}}, heading = {{0, 0}, {0, 0}};
    SheetObjectAnchor anchor;
    sheet_object_anchor_init(&anchor, &place, nullptr, nullptr, SO_DIR_UNTRACKED);
    sheet_object_set_anchor(so.get(), &anchor);
    (void)sheet_object_set_sheet(so.get(), book.sheet());

    SheetView *sv = wb_control_cur_sheet_view(book.wbc);
    qdl_app_clipboard_cut_copy(book.wbc, true, sv, &heading, false);
    const PasteTarget away = {elsewhere.sheet(), heading, PASTE_ALL}, other = {book.sheet("Other"), place, PASTE_ALL};
    cmd_paste(elsewhere.wbc, &away);
    command_undo(elsewhere.wbc);
    // The chart is anchored on E5:F6, so copying these cells copies it too.
    qdl_app_clipboard_cut_copy(book.wbc, false, sv, &place, false);
    cmd_paste(book.wbc, &other);
    ASSERT_EQ(book.sheet("Other")->sheet_objects.size(), 1u);
    const SheetObject *copy = book.sheet("Other")->sheet_objects[0];
    // The copy is on another sheet but still reads the original cell: A1 wasn't among the copied
    // cells.
    EXPECT_EQ(ov_data_as_str(ovg_graph_get_data(sheet_object_graph_get_ovg(copy)).at(0)), "Data!$A$1");
}

namespace
{
// A plot type that isn't registered until the test does so, and is therefore unknown when the file
// is read.
struct LostPlot : OvgPlot {};
} // namespace

// As when the plot types are switched off, and later on again.
TEST(ChartData, FollowsItsCellsWhileItsPlotWaitsForAModule)
{
    TestBook book("1\n2\n3");
    sheet_object_graph_init();
    const char *const file =
        "<OvgObject type=\"OvgGraph\"><OvgObject role=\"Chart\"><OvgObject role=\"Plot\" type=\"LostPlot\">"
        "<OvgObject role=\"Series\"><data><dimension id=\"1\" type=\"QdlOvDataVector\">Sheet1!$A$1:$A$3</dimension>"
        "</data></OvgObject></OvgObject></OvgObject></OvgObject>";
    const Owned<xmlDoc, xmlFreeDoc> doc(xmlReadMemory(file, int(strlen(file)), nullptr, nullptr, 0));
    const Ref graph(static_cast<OvgGraph *>(ovg_object_new_from_xml(nullptr, xmlDocGetRootElement(doc.get()))));
    const Ref so(sheet_object_graph_new(graph.get()));
    (void)sheet_object_set_sheet(so.get(), book.sheet());
    // Moves the cells while the plot is still unknown: A1:A3 becomes A2:A4. The copy is made now,
    // and the second insertion reaches just the chart that stands on the sheet.
    cmd_insert_rows(book.wbc, book.sheet(), 0, 1);
    const Ref copy(sheet_object_dup(so.get()));
    cmd_insert_rows(book.wbc, book.sheet(), 0, 1);
    (void)sheet_object_set_sheet(copy.get(), book.sheet());
    // Writes the chart as a file would have it and returns the text within, since a plot of an
    // unknown type has no data to ask. The element isn't part of the document's tree and has to be
    // freed by hand.
    const auto kept = [&](const SheetObject *so) {
        xmlNode *element = ovg_object_write_xml(sheet_object_graph_get_ovg(so), doc.get());
        const std::string text = xml_node_get_cstr(element, nullptr).value_or("");
        xmlFreeNode(element);
        return text;
    };
    EXPECT_THAT(kept(so.get()), testing::HasSubstr("Sheet1!$A$3:$A$5"));
    EXPECT_THAT(kept(copy.get()), testing::HasSubstr("Sheet1!$A$2:$A$4")); // it stood nowhere meanwhile

    // From here on the type exists, and what was kept of the file can be made into a real plot.
    object_class_derive<LostPlot, OvgPlotClass>("LostPlot", stub_plot_get_type(), nullptr);
    ovg_read_again();
    ASSERT_EQ(graph->charts[0]->plots.size(), 1u);
    OvData *values = ovg_dataset_get_dim(OVG_DATASET(graph->charts[0]->plots[0]->series[0]), 1);
    // The third value is still 3, so the new series reads the cells where they are after both
    // insertions, not where the file had them.
    EXPECT_EQ(ov_data_vector_get_values(static_cast<OvDataVector *>(values))[2], 3);
    // What stood in for the plot must not leave its own data behind in the graph.
    EXPECT_EQ(ovg_graph_get_data(graph.get()).size(), 1u);
}

// A chart's title reads each cell in turn, as a checkbox does.
static void show_cells(Sheet *sheet, const std::vector<const char *> &cells)
{
    // The graph gets one title for each cell. Its data is later listed with the last title first,
    // so for two cells data[1] belongs to the first of them.
    const Ref graph(ovg_graph_new());
    ParsePos pos;
    parse_pos_init_sheet(&pos, sheet);
    for (const char *cell : cells) {
        OvgObject *title = ovg_object_add_by_name(graph.get(), "Title", nullptr);
        ovg_dataset_set_dim(OVG_DATASET(title), 0,
                            qdl_ov_data_scalar_new_expr(sheet, qdl_expr_parse_str_simple(cell, &pos)));
    }
    (void)sheet_object_set_sheet(Ref(sheet_object_graph_new(graph.get())).get(), sheet);
    // The checkbox is linked to the first cell alone. It is put on the sheet after the chart but
    // comes before it in sheet_objects: 0 is the checkbox and 1 the chart, as the tests below
    // expect.
    const Ref box(static_cast<SheetObject *>(g_object_new(sheet_widget_checkbox_get_type(), nullptr)));
    sheet_widget_checkbox_set_link(box.get(), OwnedExpr(qdl_expr_parse_str_simple(cells[0], &pos)).get());
    (void)sheet_object_set_sheet(box.get(), sheet);
}

TEST(ChartData, WhatIsCopiedWithItsSheetReadsTheCopy)
{
    // Two ways to get a second sheet out of Marks. A duplicate takes all of it, so its total is on
    // the copy; the template ends at D9, and what lies beyond, such as F9, is still read on Marks.
    const struct {
        const char *way;
        void (*copy)(TestBook &book);
        const char *total; // outside the template
    } ways[] = {
        {"a duplicate", [](TestBook &book) { (void)cmd_clone_sheet(book.wbc, book.sheet("Marks")); }, "Copy!$F$9"},
        {"a template",
         [](TestBook &book) {
             const auto cells = [&](int col, int row, int end_col, int end_row) {
                 const Range range = {{col, row}, {end_col, end_row}};
                 return OwnedValue(value_new_cellrange_r(book.sheet("Marks"), &range));
             };
             std::vector<OwnedValue> fields, data;
             // One field, A1, and one cell of data, E1 with its 8, so the merge makes a single new
             // sheet.
             fields.push_back(cells(0, 0, 0, 0));
             data.push_back(cells(4, 0, 4, 0));
             (void)cmd_merge_data(book.wbc, book.sheet("Marks"), cells(0, 0, 3, 8), std::move(fields), std::move(data));
         },
         "Marks!$F$9"}};
    for (const auto &[way, copy, total] : ways) {
        SCOPED_TRACE(way);
        TestBook book("[Marks]\n1 | =Marks!A1*2 | =Other!A1 |  | 8\n[Other]\n5");
        Sheet *marks = book.sheet("Marks");
        marks->print_info->orientation = PRINT_LANDSCAPE;
        show_cells(marks, {"Marks!$A$1", "Other!$A$1", "Marks!$F$9"});
        // The choices are in A1:A4 and the cell that they restrict is B2, both within what is
        // copied. The list names its sheet, so it has to be turned to the copy as well.
        const Range list = {{0, 0}, {0, 3}}, field = {{1, 1}, {1, 1}};
        QdlStyle *style = mstyle_new();
        mstyle_set_validation(style, validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE,
                                                    "", "", qdl_expr_new_constant(value_new_cellrange_r(marks, &list)),
                                                    nullptr, true, true));
        sheet_style_apply_range(marks, &field, style);
        copy(book);
        // The new sheet may stand before or after Other, depending on the way it was made. Marks
        // is first in both cases.
        Sheet *made = book.wb->sheets[book.wb->sheets[1] == book.sheet("Other") ? 2 : 1];
        // Both ways name the new sheet differently; with one name the expected texts below can be
        // shared.
        const SheetChange change = {.place = made->index_in_wb, .name = "Copy"};
        workbook_sheet_rename(book.wb, {&change, 1});
        // Tells the sheets apart: the copy's formula doubles the 30 of its own A1, C1 still reads
        // Other, and the original keeps 1 * 2.
        book.type("Copy!A1", "30");
        EXPECT_EQ(book.value("Copy!B1"), "60");
        EXPECT_EQ(book.value("Copy!C1"), "5");
        EXPECT_EQ(book.value("Marks!B1"), "2");
        const Validation *rule = mstyle_get_validation(sheet_style_get(made, 1, 1));
        EXPECT_EQ(rule->expr[0]->constant->v_range.a.sheet, made);
        EXPECT_EQ(made->print_info->orientation, PRINT_LANDSCAPE);
        ASSERT_EQ(made->sheet_objects.size(), 2u);
        const auto read = [&] {
            std::vector<std::string> texts;
            for (OvData *data : ovg_graph_get_data(sheet_object_graph_get_ovg(made->sheet_objects[1])))
                texts.push_back(ov_data_as_str(data));
            texts.push_back(control_attributes(made->sheet_objects[0]).back().second);
            return texts;
        };
        // The titles come last one first, then the link of the checkbox, which leaves out the name
        // of its own sheet.
        EXPECT_EQ(read(), (std::vector<std::string>{total, "Other!$A$1", "Copy!$A$1", "$A$1"}));

        (void)cmd_insert_cols(book.wbc, made, 0, 1);
        const std::vector<std::string> moved = read();
        EXPECT_EQ(moved.back(), "$B$1");
        // Takes everything back, the rename and the new sheet included, and then does it all
        // again.
        while (!book.wb->undo_commands.empty())
            command_undo(book.wbc);
        EXPECT_EQ(book.wb->sheets.size(), 2u);
        while (!book.wb->redo_commands.empty())
            command_redo(book.wbc);
        // read() still looks through the same pointer, so redoing has to bring back that very
        // sheet with its objects. The inserted column then puts the doubled number into C1.
        EXPECT_EQ(read(), moved);
        EXPECT_EQ(book.value("Copy!C1"), "60");
    }
}

// Each workbook has an undo list of its own.
TEST(ChartData, WhatIsDeletedFollowsOtherWorkbooksUntilItComesBack)
{
    TestBook prices("3\n5"), orders;
    show_cells(orders.sheet(), {("[" + std::string(workbook_get_uri(prices.wb)) + "]Sheet1!$A$2").c_str()});
    // A copy of the list, since deleting the objects empties the one of the sheet. The pointers
    // stay usable because the command keeps the objects for undoing.
    const std::vector<SheetObject *> objects = orders.sheet()->sheet_objects;
    ASSERT_EQ(objects.size(), 2u);
    (void)cmd_objects_delete(orders.wbc, objects, nullptr);
    EXPECT_TRUE(orders.sheet()->sheet_objects.empty());
    (void)cmd_insert_rows(prices.wbc, prices.sheet(), 0, 1);
    (void)cmd_delete_rows(prices.wbc, prices.sheet(), 2, 1);
    // The objects come back while the cell is still deleted, so at this point their reference is
    // lost. The other workbook's undo has to reach them after that.
    command_undo(orders.wbc);
    command_undo(prices.wbc); // gives back what both have lost
    auto *title = static_cast<OvDataScalar *>(ovg_graph_get_data(sheet_object_graph_get_ovg(objects[1])).at(0));
    EXPECT_EQ(ov_data_scalar_get_value(title), 5);
    // The row inserted above is not undone, so the 5 that was in A2 is now in A3.
    EXPECT_THAT(control_attributes(objects[0]).back().second, testing::EndsWith("Sheet1!$A$3"));
}

TEST(ChartData, OfAWorkbookInTheSameFolderIsReadFromTheCopyInACopiedFolder)
{
    const ScratchFolder folder;
    const auto uri = [&](const char *name) { return *ov_filename_to_uri((folder / name).c_str()); };
    const auto cc = recording_context_new();
    const auto save = [&](const TestBook &book, const char *name) {
        EXPECT_TRUE(
            wb_view_save_as(book.wbv, qdl_file_saver_get_default(), uri(name).c_str(), QDL_CMD_CONTEXT(cc.get())));
        book.wb->file_format_level = FILE_FL_NEW; // else it joins the recent files
    };
    {
        // Both workbooks are closed at the end of this block, so that the files are read from disk
        // afterwards and not found open.
        TestBook prices("3"), orders;
        save(prices, "prices.quadrel");
        // The reference is given with the full address of the file in the first folder.
        show_cells(orders.sheet(), {("[" + uri("prices.quadrel") + "]Sheet1!$A$1").c_str()});
        save(orders, "orders.quadrel");
    }
    std::filesystem::create_directory(folder / "next");
    for (const char *name : {"prices.quadrel", "orders.quadrel"})
        std::filesystem::copy_file(folder / name, folder.path / "next" / name);
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(cc.get())));
    // Opens the copied orders, whose prices exist in both folders.
    Workbook *next =
        wb_view_workbook(wb_view_new_from_uri(uri("next/orders.quadrel").c_str(), nullptr, ioc.get(), nullptr));
    const std::vector<SheetObject *> &objects = next->sheets[0]->sheet_objects;
    // The file next to the opened one is meant, so an address written in the old folder must not
    // lead back there.
    const std::string meant = "[" + uri("next/prices.quadrel") + "]Sheet1!$A$1";
    EXPECT_EQ(control_attributes(objects.at(0)).back().second, meant);
    EXPECT_EQ(ov_data_as_str(ovg_graph_get_data(sheet_object_graph_get_ovg(objects.at(1))).at(0)), meant);
    next->file_format_level = FILE_FL_NEW;
    workbook_unref(next);
}

// Copies either the cells A1:J100 with the objects that stand on them, or the objects alone. The
// clipboard handles these as different contents, so the tests try both.
static void copy_chart(const TestBook &book, bool with_cells)
{
    SheetView *sv = wb_view_cur_sheet_view(book.wbv);
    const Range all = {{0, 0}, {9, 99}};
    if (with_cells)
        qdl_app_clipboard_cut_copy(book.wbc, false, sv, &all, false);
    else
        qdl_app_clipboard_cut_copy_obj(book.wbc, false, sv, book.sheet()->sheet_objects);
}

TEST(ChartData, WhatIsOnTheClipboardFollowsItsCells)
{
    for (const bool with_cells : {false, true}) {
        TestBook book("3\n5");
        Sheet *sheet = book.sheet();
        show_cells(sheet, {"Sheet1!$A$2"});
        copy_chart(book, with_cells);
        (void)cmd_insert_rows(book.wbc, sheet, 0, 1);
        // Inserting a row must not empty the clipboard.
        ASSERT_TRUE(qdl_app_clipboard_contents_get());
        std::string texts;
        for (SheetObject *so : qdl_app_clipboard_contents_get()->objects) {
            // What is on the clipboard isn't touched: a copy of each object is put on the sheet
            // and asked there, as pasting would do.
            const Ref pasted(sheet_object_dup(so));
            (void)sheet_object_set_sheet(pasted.get(), sheet);
            texts += IS_SHEET_OBJECT_GRAPH(so)
                         ? ov_data_as_str(ovg_graph_get_data(sheet_object_graph_get_ovg(pasted.get())).at(0)) + " "
                         : control_attributes(pasted.get()).back().second + " ";
        }
        EXPECT_EQ(texts, "Sheet1!$A$3 $A$3 ");
        // The clipboard belongs to the whole program and would otherwise reach into the next
        // round, when this workbook is gone.
        qdl_app_clipboard_clear(true);
    }
}

TEST(ChartData, WhatIsCopiedWithItsCellsReadsTheCopies)
{
    object_views_init();
    for (const char *way : {"to another sheet", "to another program", "from a sheet that has gone since"}) {
        SCOPED_TRACE(way);
        const bool to_other_program = strstr(way, "program"), has_gone = strstr(way, "gone");
        // The other program has a sheet called Marks too, so references by name could wrongly find
        // cells there.
        TestBook book("[Marks]\n1 | 2 | 3\n\n4\n[Other]\n5"), peer("[Marks]\n7");
        Sheet *marks = book.sheet("Marks");
        // A3 lies within the copied cells A1:C4 and F9 outside them, so the two references have to
        // fare differently.
        show_cells(marks, {"Marks!$A$3", "Marks!$F$9"});
        const Range copied = {{0, 0}, {2, 3}};
        OwnedRegion region(clipboard_copy_range(marks, &copied));
        // The copied cells have been taken already, so their reference stays at A3 within the
        // copy. The one to F9 points at the living sheet and moves to F10.
        cmd_insert_rows(book.wbc, marks, 0, 1); // what was copied is no other for that
        if (has_gone)
            workbook_sheet_delete(marks);
        TestBook &target = to_other_program ? peer : book;
        Sheet *sheet = target.sheet(to_other_program ? "Marks" : "Other");
        // Goes through the written form, as between two programs, where no pointer to a sheet can
        // survive.
        if (to_other_program)
            region.reset(xml_cellregion_read(QDL_CMD_CONTEXT(target.wbc), sheet,
                                             xml_cellregion_write(nullptr, region.get()).value_or("")));
        // Pasted at D10, the copied A3 lands two rows further down, in D12. Had the inserted row
        // counted, it would be D13.
        const Range place = {{3, 9}, {3, 9}};
        const PasteTarget pt = {sheet, place, PASTE_ALL};
        ASSERT_FALSE(refused(cmd_paste_copy(target.wbc, &pt, region.get())));
        // The references must also be right after redoing, which pastes a second time.
        command_undo(target.wbc);
        command_redo(target.wbc);
        ASSERT_EQ(sheet->sheet_objects.size(), 2u);
        const auto data = ovg_graph_get_data(sheet_object_graph_get_ovg(sheet->sheet_objects[1]));
        EXPECT_EQ(ov_data_as_str(data[1]), to_other_program ? "$D$12" : "Other!$D$12");
        EXPECT_EQ(control_attributes(sheet->sheet_objects[0]).back().second, "$D$12");
        // Shows that the title is tied to the pasted cell and doesn't merely name it.
        target.type(to_other_program ? "D12" : "Other!D12", "30");
        EXPECT_EQ(ov_data_scalar_get_value(static_cast<OvDataScalar *>(data[1])), 30);
        if (!to_other_program) {
            // F9 can't be read once its sheet has gone, and must not turn into a cell of the new
            // sheet.
            EXPECT_EQ(ov_data_as_str(data[0]), has_gone ? "#REF!" : "Marks!$F$10") << "that wasn't copied";
        }
    }
}

TEST(ChartData, AChartOutlivesTheWorkbookFromWhichItWasCopied)
{
    object_views_init();
    for (const bool with_cells : {false, true}) {
        TestBook target("7\n8");
        {
            // This workbook is closed before anything is pasted, so the clipboard has to hold all
            // that the chart needs.
            TestBook book("3\n5");
            show_cells(book.sheet(), {"Sheet1!$A$2"});
            copy_chart(book, with_cells);
        }
        const PasteTarget pt = {target.sheet(), {{0, 9}, {0, 9}}, PASTE_ALL};
        cmd_paste(target.wbc, &pt);
        const auto &objects = target.sheet()->sheet_objects;
        // Searched for by its type, because a checkbox was copied along with it.
        const auto chart = std::ranges::find_if(objects, [](SheetObject *so) { return IS_SHEET_OBJECT_GRAPH(so); });
        ASSERT_NE(chart, objects.end());
        auto *data = static_cast<OvDataScalar *>(ovg_graph_get_data(sheet_object_graph_get_ovg(*chart)).at(0));
        EXPECT_EQ(ov_data_scalar_get_value(data), 5);
        // Pasted at A10, the copy of A2 stands in A11. With cells the chart reads it and follows
        // the 6; without them it keeps the 5 it had when its workbook closed.
        target.type("A11", "6"); // the copy of what it reads
        EXPECT_EQ(ov_data_scalar_get_value(data), with_cells ? 6 : 5);
        qdl_app_clipboard_clear(true);
    }
}

TEST(ChartData, AWholeColumnIsCopiedWithWhatIsFilledOfIt)
{
    object_views_init();
    // The copied rows end at 4. If the column has nothing below, the copy holds all of it and the
    // chart reads the copy. With a 9 in A20 part of the data would be missing, so the chart goes
    // on reading the original column.
    for (const auto &[further_down, shown] : {std::pair{"", "Other!$A$1:$A$4"}, std::pair{"9", "Marks!$A:$A"}}) {
        TestBook book("[Marks]\n1\n2\n[Other]\n5");
        book.type("Marks!A20", further_down);
        show_cells(book.sheet("Marks"), {"Marks!$A$1", "Marks!$A$1:$A$65536"});
        const Range copied = {{0, 0}, {2, 3}};
        const OwnedRegion region(clipboard_copy_range(book.sheet("Marks"), &copied));
        const PasteTarget pt = {book.sheet("Other"), {{0, 0}, {0, 0}}, PASTE_ALL};
        ASSERT_FALSE(refused(cmd_paste_copy(book.wbc, &pt, region.get())));
        SheetObject *chart = book.sheet("Other")->sheet_objects[1];
        // The last title comes first, so this is the whole column and not A1.
        EXPECT_EQ(ov_data_as_str(ovg_graph_get_data(sheet_object_graph_get_ovg(chart))[0]), shown);
    }
}

TEST(ChartData, AChartTakesItsValuesToAnotherProgram)
{
    object_views_init();
    TestBook book("Day | Sum | 6\n2026-12-01 | 4\n2026-12-02 |\n2026-12-03 | 5.5"), peer("7");
    show_cells(book.sheet(), {"B1", "C1"});
    // A region without cells: the chart travels alone, and its references would mean nothing in
    // the other workbook.
    const OwnedRegion region(cellregion_new(book.sheet()));
    region->objects.push_back(sheet_object_dup(book.sheet()->sheet_objects[1]));
    const OwnedRegion read(xml_cellregion_read(QDL_CMD_CONTEXT(peer.wbc), peer.sheet(),
                                               xml_cellregion_write(nullptr, region.get()).value_or("")));
    const PasteTarget pt = {peer.sheet(), {{0, 0}, {0, 0}}, PASTE_ALL};
    ASSERT_FALSE(refused(cmd_paste_copy(peer.wbc, &pt, read.get())));
    const auto data = ovg_graph_get_data(sheet_object_graph_get_ovg(peer.sheet()->sheet_objects[0]));
    // B1 and C1 are empty in the other workbook, so Sum and 6 can't have been read there and must
    // have come with the chart.
    EXPECT_STREQ(ov_data_scalar_get_str(static_cast<OvDataScalar *>(data[1])), "Sum");
    EXPECT_EQ(ov_data_scalar_get_value(static_cast<OvDataScalar *>(data[0])), 6);

    // Names are as people see them, but "1 Dec" as a number would be a day of this year.
    book.type("A5", "2011-12-01");
    const Range fifth = {{0, 4}, {0, 4}};
    QdlStyle *short_day = mstyle_new();
    // Shows the day without its year. As a name that is what people see, but as a number it has to
    // be written with the year, 12/1/2011, to give the same day when read again.
    mstyle_set_format_text(short_day, "d mmm");
    sheet_apply_style(book.sheet(), &fifth, short_day);
    const struct {
        const char *cells;
        int dimension; // of a series: names or numbers
        const char *values;
    } vectors[] = {{"A2:A4", 0, "{\"2026-12-01\",\"2026-12-02\",\"2026-12-03\"}"},
                   {"B2:B4", 1, "{4,\"\",5.5}"},
                   {"A4:A5", 0, "{\"2026-12-03\",\"1 Dec\"}"},
                   {"A4:A5", 1, "{\"2026-12-03\",\"12/1/2011\"}"}};
    for (const auto &c : vectors) {
        StubChart chart;
        OvgSeries *series = chart.add_series(chart.add_plot(), {});
        ParsePos pos;
        parse_pos_init_sheet(&pos, book.sheet());
        OvData *vector = qdl_ov_data_vector_new_expr(book.sheet(), qdl_expr_parse_str_simple(c.cells, &pos));
        ovg_series_set_dim(series, c.dimension, vector);
        // Replaces the reference to cells by the values themselves, as text that can be read back.
        // An empty cell becomes "" and keeps its place: {4,"",5.5}.
        qdl_ov_data_keep_values(chart.graph.get(), vector);
        EXPECT_EQ(ov_data_as_str(vector), c.values);
        EXPECT_GT(ov_data_vector_get_values(static_cast<OvDataVector *>(vector))[0], 0) << "a day is still a number";
    }
}

TEST(ChartData, GoneFromTheClipboardWhenItsSheetComesBack)
{
    for (const bool with_cells : {false, true}) {
        TestBook book("[One]\n3\n5\n[Two]\n1");
        show_cells(book.sheet(), {"One!$A$2"});
        // Remembers the objects by their pointers, to tell below whether the same ones come back
        // and not copies of them.
        const std::vector<SheetObject *> before = book.sheet()->sheet_objects;
        copy_chart(book, with_cells);
        SheetReorganisation change;
        change.sheets.push_back({.place = 0, .is_deleted = true});
        (void)cmd_reorganize_sheets(book.wbc, std::move(change));
        // Cleared while the sheet is deleted: what the clipboard gives up must not take along the
        // objects that undoing still needs.
        qdl_app_clipboard_clear(true);
        command_undo(book.wbc);
        // The sheet is looked up anew after the undo, and has to hold the same objects in the same
        // order.
        EXPECT_EQ(book.sheet("One")->sheet_objects, before);
    }
}
