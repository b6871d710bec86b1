/*
 * Puts the field that edits one piece of a chart's data into a window and compares what is typed
 * with what the dataset holds. Text reaches the dataset when the field is hidden or loses the
 * focus, but not when its dialog is destroyed, so each test writes, leaves the field in one of
 * these ways and then reads the dataset. The last test also picks cells in the grid while the
 * field takes them.
 */
#include "charts/dataset.h"
#include "core/formula/parser.h"
#include "core/sheet/cell_store.h"
#include "objects/chart_data.h"
#include "support/real_window.h"
#include "support/stub_renderer.h"
#include "widgets/expr_entry.h"

#include <gtest/gtest.h>

namespace
{
// The field for the text of a chart's title, in a dialog.
struct TitleField : RealWindow {
    explicit TitleField(OvData *text) : title(OVG_DATASET(chart.add("Title")))
    {
        // The data is set before the field is made, so that the field starts out with it.
        ovg_dataset_set_dim(title, 0, text);
        field = ovg_data_allocator_editor(OVG_DATA_ALLOCATOR(wbcg), title, 0, OVG_DATA_KIND_SCALAR);
        gtk_container_add(GTK_CONTAINER(dialog), field);
        gtk_widget_show_all(dialog);
        settle();
    }
    void write(const char *text) const { gtk_entry_set_text(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(field)), text); }
    // What the dataset holds now, not what the field shows. "none" stands for no data at all.
    std::string text() const
    {
        OvData *data = ovg_dataset_get_dim(title, 0);
        return data ? ov_data_as_str(data) : "none";
    }

    // Stands before the title, which is made from it in the constructor's initialiser list.
    StubChart chart;
    OvgDataset *title;
    GtkWidget *dialog = gtk_window_new(GTK_WINDOW_TOPLEVEL), *field;
};
} // namespace

TEST(ChartDataField, StoresWhatWasTypedWhenItsPageIsLeft)
{
    const struct {
        // What is typed, what the dataset then holds as an expression, and what a new field makes
        // of that. Text is stored in quotes, and an expression is shown with "=" so that it can be
        // told from text.
        const char *typed, *stored, *shown_again;
    } cases[] = {{"Sales", "\"Sales\"", "Sales"},
                 {"sum(", "\"sum(\"", "sum("},
                 {"2020-2024", "\"2020-2024\"", "2020-2024"},
                 {"km/h", "\"km/h\"", "km/h"},
                 {"100%", "\"100%\"", "100%"},
                 {"\"B2\"", "\"B2\"", "\"B2\""},
                 {"=1+1", "1+1", "=1+1"},
                 {"Q1", "\"Q1\"", "Q1"}, // there is nothing in that cell
                 {"B2", "Sheet1!$B$2", "Sheet1!$B$2"},
                 {"$Q$1", "Sheet1!$Q$1", "Sheet1!$Q$1"},
                 {" ", "none", ""}};
    for (const auto &[typed, stored, shown_again] : cases) {
        TitleField f(nullptr);
        // Column 1 and row 1 count from 0, so this fills B2. That makes "B2" a reference while
        // "Q1" stays text; "$Q$1" is one even though its cell is empty, because of its dollar
        // signs.
        sheet_cell_set_text(sheet_cell_fetch(wbcg_cur_sheet(f.wbcg), 1, 1), "Heading", nullptr);
        f.write(typed);
        // Turning to another page of a dialog hides the field in the same way.
        gtk_widget_hide(f.field);
        EXPECT_EQ(f.text(), stored);
        // A second field on the same data shows what comes back. It is in no container, so the Ref
        // has to take the floating reference and release it.
        const Ref again = Ref<GtkWidget>::sink(
            ovg_data_allocator_editor(OVG_DATA_ALLOCATOR(f.wbcg), f.title, 0, OVG_DATA_KIND_SCALAR));
        EXPECT_STREQ(qdl_expr_entry_get_text(QDL_EXPR_ENTRY(again.get())), shown_again);
        gtk_widget_destroy(f.dialog);
    }
}

TEST(ChartDataField, ShowsABoundFromAFileAsItWasTyped)
{
    RealWindow w;
    StubChart chart;
    chart.add_plot();
    OvgDataset *axis = OVG_DATASET(chart.axis(OVG_AXIS_Y));
    ParsePos pos;
    Sheet *sheet = wbcg_cur_sheet(w.wbcg);
    // A lone number is shown without the "=" that "1+1" gets in the test above, though both are
    // stored as expressions.
    for (const char *bound : {"350", "0.5"}) {
        ovg_dataset_set_dim(
            axis, 1,
            qdl_ov_data_scalar_new_expr(sheet, qdl_expr_parse_str(bound, parse_pos_init_sheet(&pos, sheet),
                                                                  QdlExprParseFlags(0), qdl_expr_conventions_default,
                                                                  nullptr)));
        const Ref field =
            Ref<GtkWidget>::sink(ovg_data_allocator_editor(OVG_DATA_ALLOCATOR(w.wbcg), axis, 1, OVG_DATA_KIND_SCALAR));
        EXPECT_STREQ(qdl_expr_entry_get_text(QDL_EXPR_ENTRY(field.get())), bound);
    }
}

TEST(ChartDataField, LeavesAloneWhatNobodyTouched)
{
    TitleField f(ov_data_scalar_str_new("1+1"));
    // Leaving the field without a change must not write its text back, which would read the data
    // anew.
    gtk_widget_hide(f.field);
    EXPECT_EQ(f.text(), "1+1"); // not 2
    gtk_widget_show(f.field);
    f.write("other");
    gtk_widget_destroy(f.dialog); // cancelled
    EXPECT_EQ(f.text(), "1+1");
}

TEST(ChartDataField, StoresWhatWasTypedWhenAnotherFieldIsUsed)
{
    TitleField f(nullptr);
    GdkEvent *event = gdk_event_new(GDK_FOCUS_CHANGE); // there is no window manager that would give the focus
    // Freeing the event also releases its window, so the event needs a reference of its own.
    event->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(f.dialog)));
    event->focus_change.in = true;
    gtk_widget_event(f.dialog, event);
    gdk_event_free(event);
    // The field has to have the focus first, or taking it away further down would be no change and
    // store nothing.
    gtk_widget_grab_focus(f.field);
    f.write("Sales");
    gtk_window_set_focus(GTK_WINDOW(f.dialog), nullptr);
    EXPECT_EQ(f.text(), "\"Sales\"");
    gtk_widget_destroy(f.dialog);
}

TEST(ChartDataField, APickedCellReplacesWhatIsSelectedWhole)
{
    TitleField f(nullptr);
    auto *entry = QDL_EXPR_ENTRY(f.field);
    // Makes the dialog the window's guru and the field its entry, so that a click on a cell goes
    // into the field.
    wbcg_edit_attach_guru(f.wbcg, f.dialog);
    wbcg_set_entry(f.wbcg, entry);
    f.write("Sales of 2015");
    gtk_editable_set_position(GTK_EDITABLE(qdl_expr_entry_get_entry(entry)), -1);
    f.click("B2"); // no reference can follow that
    EXPECT_STREQ(gtk_entry_get_text(qdl_expr_entry_get_entry(entry)), "Sales of 2015");
    // With everything selected, the reference takes the place of the text and doesn't have to fit
    // behind it.
    gtk_editable_select_region(GTK_EDITABLE(qdl_expr_entry_get_entry(entry)), 0, -1);
    f.click("B2");
    EXPECT_STREQ(gtk_entry_get_text(qdl_expr_entry_get_entry(entry)), "Sheet1!$B$2");
    // The window lets go of the dialog and its entry before these are destroyed.
    wbcg_edit_detach_guru(f.wbcg);
    gtk_widget_destroy(f.dialog);
}
