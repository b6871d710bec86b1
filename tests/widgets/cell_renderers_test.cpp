// Lists whose cells hold formulas, and the panel that says where results go.

#include "base/places.h"
#include "support/folders.h"
#include "support/main_loop.h"
#include "support/test_book.h"
#include "widgets/cell_renderers.h"
#include "widgets/output_selector.h"

#include <gtest/gtest.h>

// What happened, in order, as words with a space behind each. It and the grid are static because
// the callbacks are plain functions without captures.
static std::string events;
static SheetControl *grid;

// A window's grid, as far as entries need one.
class WithGrid : public testing::Test {
protected:
    WithGrid()
    {
        gtk_init(nullptr, nullptr);
        // Registered once for all tests, since GLib refuses a second type of the same name while
        // the fixture is built anew for each test.
        static const GType type =
            g_type_register_static_simple(sheet_control_get_type(), "TestGridOfCells", sizeof(SheetControlClass),
                                          nullptr, sizeof(SheetControl), nullptr, GTypeFlags(0));
        events.clear();
        grid = static_cast<SheetControl *>(g_object_new(type, nullptr));
        grid->sheet = book.sheet();
        grid->wbc = book.wbc;
        // Stands in for the window: entries ask here for the current grid and report here when
        // picking begins, with an entry, or ends, with null.
        expr_entry_window.wbcg_cur_scg = [](WorkbookControl *) { return grid; };
        expr_entry_window.wbcg_set_entry = [](WorkbookControl *, QdlExprEntry *entry) {
            events += entry ? "picks " : "done ";
        };
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    }
    ~WithGrid() override
    {
        // The widgets go first, while the grid and the functions they may call still exist; the
        // functions are cleared last so that no later test finds them.
        gtk_widget_destroy(window);
        g_object_unref(grid);
        expr_entry_window = {};
    }
    void show(GtkWidget *widget)
    {
        gtk_container_add(GTK_CONTAINER(window), widget);
        gtk_widget_show_all(window);
        // Lets GTK handle what showing the window has queued, so that the list is laid out before
        // a cell is edited.
        run_pending();
    }

    TestBook book;
    GtkWidget *window;
};

namespace
{
class FormulaCells : public WithGrid {
protected:
    FormulaCells()
    {
        GtkListStore *store = gtk_list_store_new(1, G_TYPE_STRING);
        for (const char *text : {"A1", "A2"})
            gtk_list_store_insert_with_values(store, nullptr, -1, 0, text, -1);
        list = GTK_TREE_VIEW(gtk_tree_view_new_with_model(GTK_TREE_MODEL(store)));
        // The list view holds its own reference to the model.
        g_object_unref(store);
        renderer = static_cast<QuadrelCellRendererExprEntry *>(
            reinterpret_cast<GtkCellRendererText *>(quadrel_cell_renderer_expr_entry_new(book.wbc)));
        g_object_set(renderer, "editable", true, nullptr);
        // Only notes the path and the new text. The model is not changed, so the rows read "A1"
        // and "A2" again at each edit.
        g_signal_connect(renderer, "edited", G_CALLBACK(+[](GtkCellRenderer *, const char *path, const char *text) {
                             events += std::string("edited ") + path + " " + text + " ";
                         }),
                         nullptr);
        gtk_tree_view_insert_column_with_attributes(list, -1, "Formula", GTK_CELL_RENDERER(renderer), "text", 0,
                                                    nullptr);
        show(GTK_WIDGET(list));
    }
    QdlExprEntry *edit(const char *row)
    {
        // Forgets earlier events, so that a test sees those of this edit alone.
        events.clear();
        GtkTreePath *path = gtk_tree_path_new_from_string(row);
        // The last argument starts the editing at once, and the renderer then holds the entry that
        // is returned; it is null if no editing began.
        gtk_tree_view_set_cursor(list, path, gtk_tree_view_get_column(list, 0), true);
        gtk_tree_path_free(path);
        return renderer->entry.get();
    }

    GtkTreeView *list;
    QuadrelCellRendererExprEntry *renderer;
};
} // namespace

TEST_F(FormulaCells, AreStoredWithEnterAndKeptWithEscape)
{
    QdlExprEntry *entry = edit("1");
    ASSERT_TRUE(entry);
    EXPECT_STREQ(qdl_expr_entry_get_text(entry), "A2");
    gtk_entry_set_text(qdl_expr_entry_get_entry(entry), "B2");
    g_signal_emit_by_name(entry->entry, "activate");
    // Picking ends before the text is reported, and the entry is gone afterwards.
    EXPECT_EQ(events, "picks done edited 1 B2 ");
    EXPECT_FALSE(renderer->entry);

    entry = edit("0");
    // Does by hand what Escape leads to: the mark has to be set before editing is said to be done,
    // or the text would be stored. No "edited" follows.
    entry->editing_canceled = true;
    gtk_cell_editable_editing_done(GTK_CELL_EDITABLE(entry));
    gtk_cell_editable_remove_widget(GTK_CELL_EDITABLE(entry));
    EXPECT_EQ(events, "picks done ");
}

TEST_F(FormulaCells, AreStoredWhenThePersonGoesElsewhere)
{
    const auto leave = [](QdlExprEntry *entry) {
        GdkEvent *event = gdk_event_new(GDK_FOCUS_CHANGE);
        // The event owns a reference to its window, which freeing the event gives back, so one is
        // added here. A new event is zeroed, and its "in" field therefore means that the focus was
        // lost.
        event->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(entry->entry)));
        gtk_widget_send_focus_change(entry->entry, event);
        gdk_event_free(event);
    };
    // The entry is still the focus widget of its own window, so the edit goes on and nothing is
    // stored.
    leave(edit("0")); // to another window, where a range may be picked
    ASSERT_TRUE(renderer->entry);
    EXPECT_EQ(events, "picks ");
    // Now the focus leaves the entry within the window, which ends the edit; the text is reported
    // even though it is unchanged.
    gtk_window_set_focus(GTK_WINDOW(window), nullptr);
    if (renderer->entry) // GTK says so itself when the window is the active one
        leave(renderer->entry.get());
    EXPECT_EQ(events, "picks done edited 0 A1 ");
}

TEST_F(FormulaCells, NameTheSheetUnlessTheFormulaStandsThere)
{
    const auto picked = [&] {
        QdlExprEntry *entry = edit("0");
        Range range;
        range_init(&range, 2, 2, 2, 2);
        // Finds the part of the text that the range replaces, so it has to come before the range
        // is loaded; here all of "A1" gives way.
        qdl_expr_expr_find_range(entry);
        qdl_expr_entry_load_from_range(entry, grid->sheet, &range);
        return std::string(qdl_expr_entry_get_text(entry));
    };
    EXPECT_EQ(picked(), "Sheet1!C3");
    // The sheet where the formula is being edited is the one picked from, so its name can be left
    // out.
    book.wbc->editing_sheet = grid->sheet;
    EXPECT_EQ(picked(), "C3");
    // Put back before the book goes away.
    book.wbc->editing_sheet = nullptr;
}

TEST_F(WithGrid, PicturesStandInTheirCells)
{
    const Ref<GtkCellRenderer> toggle = Ref<GtkCellRenderer>::sink(quadrel_cell_renderer_toggle_new());
    gtk_cell_renderer_set_padding(toggle.get(), 2, 2);
    gtk_cell_renderer_set_alignment(toggle.get(), 0.5, 0.5);
    const GdkRectangle area = {0, 0, 100, 30};
    int x, y, width, height;
    // Without a picture only the padding is left, 2 on each side, so width and height are 4 and
    // the sum is 4*100 + 4.
    GTK_CELL_RENDERER_GET_CLASS(toggle.get())->get_size(toggle.get(), window, &area, &x, &y, &width, &height);
    EXPECT_EQ(width * 100 + height, 404);
    const Ref picture(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 16, 16));
    g_object_set(toggle.get(), "pixbuf", picture.get(), nullptr);
    GTK_CELL_RENDERER_GET_CLASS(toggle.get())->get_size(toggle.get(), window, &area, &x, &y, &width, &height);
    // The size is 16 + 2*2 = 20, and centring gives (100 - 20) / 2 = 40 and (30 - 20) / 2 = 5.
    EXPECT_EQ(std::to_string(width) + "x" + std::to_string(height) + " at " + std::to_string(x) + "," +
                  std::to_string(y),
              "20x20 at 40,5");
}

TEST_F(WithGrid, ResultsGoWhereTheyAreSent)
{
    // The panel loads its layout from the data folder, so the folder of the sources is set just
    // while it is built, and put back before a check can end the test.
    const std::string data_dir = std::exchange(quadrel_data_dir, source_path("data"));
    QdlDao *gdao = QDL_DAO(qdl_dao_new(book.wbc, nullptr));
    quadrel_data_dir = data_dir;
    ASSERT_TRUE(gdao->gui);
    gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(gdao));
    // Shows the panel alone, not its children as gtk_widget_show_all would; a hidden "in place"
    // choice has to stay hidden.
    gtk_widget_show(GTK_WIDGET(gdao));
    gtk_widget_show(window);
    EXPECT_FALSE(gtk_widget_get_visible(GTK_WIDGET(gdao->inplace)));
    EXPECT_FALSE(gtk_widget_get_sensitive(gdao->retain_format));
    static int changes;
    // A static variable is initialized only once, so it is set again for a repeated run.
    changes = 0;
    g_signal_connect(gdao, "readiness-changed", G_CALLBACK(+[] { ++changes; }), nullptr);

    AnalysisOutput output;
    EXPECT_TRUE(qdl_dao_get_data(gdao, &output));
    EXPECT_EQ(output.kind, DAO_NEW_SHEET);
    EXPECT_TRUE(output.put_formulas);
    // A new sheet sets no bounds to the results; a range does, as the last check shows.
    EXPECT_FALSE(qdl_dao_is_finite(gdao));

    // Also switches the choice to the output range, which is why the format option becomes
    // available and one change is reported.
    qdl_dao_focus_output_range(gdao);
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), gdao->output_entry->entry);
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(gtk_widget_get_sensitive(gdao->retain_format));
    qdl_expr_entry_load_from_text(gdao->output_entry, "foo");
    EXPECT_FALSE(qdl_dao_is_ready(gdao));
    changes = 0;
    qdl_expr_entry_load_from_text(gdao->output_entry, "B3:A1");
    // Loading a text may report more than one change, so only the least number is checked.
    EXPECT_GE(changes, 1);
    qdl_dao_set_put(gdao, true, false);
    EXPECT_TRUE(qdl_dao_get_data(gdao, &output));
    EXPECT_EQ(output.kind, DAO_RANGE);
    EXPECT_EQ(output.sheet, book.sheet());
    // The corners are given in reverse and get sorted to A1:B3, 2 columns and 3 rows, which makes
    // 23.
    EXPECT_EQ(output.cols * 10 + output.rows, 23);
    EXPECT_FALSE(output.put_formulas);
    EXPECT_TRUE(qdl_dao_is_finite(gdao));
}
