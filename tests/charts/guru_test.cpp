/*
 * Drives the chart dialog as a person would, by buttons, rows and menu items, and reads the
 * outcome from its tree and from the graph handed to the callback. OpenGuru opens the dialog over
 * a window and finds its widgets. Without a graph the dialog starts at the choice of a type; with
 * one it goes straight to customizing. Where the tree matters, the tests compare the text of
 * names(), which checks order, numbering and selection at once.
 */
#include "charts/guru.h"

#include "base/places.h"
#include "charts/axis.h"
#include "charts/persist.h"
#include "support/folders.h"
#include "support/main_loop.h"
#include "support/stub_renderer.h"
#include "support/test_book.h"
#include "support/widget_by_id.h"

#include <gtest/gtest.h>

namespace
{
// A guru over a window, with two types of plots to choose from.
struct OpenGuru {
    explicit OpenGuru(OvgGraph *graph = nullptr)
    {
        gtk_init(nullptr, nullptr);
        core_start();
        // Set before the dialog is made and put back by the destructor, so that later tests find
        // the folder they expect.
        quadrel_data_dir = source_path("data");
        stub_plot_offer();
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        gtk_widget_show(window);
        // The callback shares the graph, so result stays valid after the dialog is gone, and stays
        // null if no graph is reported. It captures this, so an OpenGuru must not be copied or
        // moved.
        dialog = ovg_guru(graph, nullptr, nullptr, GTK_WINDOW(window),
                          [this](OvgGraph *graph) { result = Ref<OvgGraph>::share(graph); });
    }
    ~OpenGuru()
    {
        gtk_widget_destroy(window);
        quadrel_data_dir = data_dir;
    }

    void click(const char *id) const { gtk_button_clicked(GTK_BUTTON(widget(id))); }
    GtkWidget *order(const char *id) const
    {
        // The search starts at the submenu because a GTK menu hangs in a window of its own, not
        // inside the dialog.
        return widget_by_id(gtk_menu_item_get_submenu(GTK_MENU_ITEM(widget("precedence_menu"))), id);
    }
    GtkWidget *widget(const char *id) const { return widget_by_id(dialog, id); }
    GtkTreeView *tree() const { return GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(widget("attr_window")))); }

    // The names in the tree, depth first, the chosen one in brackets.
    std::string names() const
    {
        std::string text;
        // GTK takes a plain function here, so the lambda cannot capture and gets its two pointers
        // as a pair. The temporary pair lives until the end of the whole statement, past the last
        // call.
        gtk_tree_model_foreach(
            gtk_tree_view_get_model(tree()),
            [](GtkTreeModel *model, GtkTreePath *, GtkTreeIter *row, void *data) -> gboolean {
                const auto &[self, text] = *static_cast<std::pair<const OpenGuru *, std::string *> *>(data);
                char *name;
                gtk_tree_model_get(model, row, 0, &name, -1);
                // gtk_tree_model_get hands out a fresh copy of the text, which has to be freed for
                // each row.
                const OwnedText owned(name);
                const bool chosen = gtk_tree_selection_iter_is_selected(gtk_tree_view_get_selection(self->tree()), row);
                *text += std::string(text->empty() ? "" : " ") + (chosen ? "[" : "") + name + (chosen ? "]" : "");
                // True would end the walk at this row.
                return false;
            },
            std::make_unique<std::pair<const OpenGuru *, std::string *>>(this, &text).get());
        return text;
    }
    // Takes a GTK path, counted from zero at each level: "0:0:4" is the graph, its first chart and
    // that chart's fifth child.
    void choose(const char *path) const
    {
        const Owned<GtkTreePath, gtk_tree_path_free> place(gtk_tree_path_new_from_string(path));
        gtk_tree_selection_select_path(gtk_tree_view_get_selection(tree()), place.get());
    }

    GtkWidget *window, *dialog;
    Ref<OvgGraph> result;
    // Members are set up before the constructor body runs, so this still catches the old folder.
    const std::string data_dir = quadrel_data_dir;
};

struct PlainPlot : OvgPlot {}; // has no axes
} // namespace

TEST(ChartGuru, MakesAChartOfTheChosenType)
{
    OpenGuru guru;
    EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(guru.dialog)), "Step 1 of 2: Select Chart Type");
    guru.click("button_navigate");
    EXPECT_EQ(guru.names(), "[Graph] Chart1 Grid1 X-Axis1 Y-Axis1 Stub1");
    guru.click("button_navigate");
    EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(guru.dialog)), "Step 1 of 2: Select Chart Type");

    // Another type takes the place of the first.
    run_pending(); // until the pictures have their places
    const Owned<GdkEvent, gdk_event_free> right(gdk_event_new(GDK_KEY_PRESS));
    // gdk_event_free drops a reference to the window, so the event needs one of its own.
    right->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(guru.dialog)));
    right->key.keyval = GDK_KEY_Right;
    gboolean taken = false;
    // The signal goes straight to the canvas, so keyboard focus plays no part. Its return value
    // lands in taken, and true means that the key was used.
    g_signal_emit_by_name(gtk_bin_get_child(GTK_BIN(guru.widget("canvas_container"))), "key-press-event", right.get(),
                          &taken);
    EXPECT_TRUE(taken);
    guru.click("button_navigate");
    EXPECT_EQ(guru.names(), "Graph Chart1 Grid1 X-Axis1 Y-Axis1 [Stub1]");
    guru.click("button_ok");
    ASSERT_TRUE(guru.result);
    // Exactly one plot shows that the second type replaced the first instead of joining it.
    EXPECT_EQ(guru.result->charts[0]->plots.size(), 1u);
}

TEST(ChartGuru, ChangesACopy)
{
    StubChart c;
    c.add_series(c.add_plot(), {1, 2});
    c.add_title("Sales");
    const std::string before = ovg_object_as_text(c.graph.get());
    // The original has to stay as it was after either button; with OK the change reaches the
    // caller only through result. The second round deletes the title again, which works only if
    // the first left the original whole.
    for (const char *end : {"button_cancel", "button_ok"}) {
        OpenGuru guru(c.graph.get());
        EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(guru.dialog)), "Customize Chart");
        EXPECT_FALSE(gtk_widget_get_visible(guru.widget("button_navigate")));
        EXPECT_EQ(guru.names(), "[Graph] Chart1 Title1 Grid1 X-Axis1 Y-Axis1 Stub1 Series1");
        // The title stands before the grid and the axes, so it is child 0 of the chart. Deleting
        // it moves the choice to its parent.
        guru.choose("0:0:0");
        guru.click("delete");
        EXPECT_EQ(guru.names(), "Graph [Chart1] Grid1 X-Axis1 Y-Axis1 Stub1 Series1");
        guru.click(end);
        EXPECT_EQ(ovg_object_as_text(c.graph.get()), before);
        EXPECT_EQ(bool(guru.result), g_str_equal(end, "button_ok"));
    }
}

TEST(ChartGuru, AddsAndMovesWhatIsChosen)
{
    StubChart c;
    c.add_plot();
    OvgPlot *second = c.add_plot();
    // Only the second plot gets a series, so the tree shows that children travel with their plot.
    ovg_plot_new_series(second);
    OpenGuru guru(c.graph.get());
    // Children 0 to 2 are the grid and the axes and 3 is Stub1, so 4 is Stub2.
    guru.choose("0:0:4");
    gtk_menu_item_activate(GTK_MENU_ITEM(guru.order("first_precedence")));
    EXPECT_EQ(guru.names(), "Graph Chart1 Grid1 X-Axis1 Y-Axis1 [Stub2] Series1 Stub1");
    // Stub2 is the first of the plots and cannot go further up, although the axes still stand
    // before it.
    EXPECT_FALSE(gtk_widget_get_sensitive(guru.order("inc_precedence")));
    gtk_menu_item_activate(GTK_MENU_ITEM(guru.order("dec_precedence")));
    EXPECT_EQ(guru.names(), "Graph Chart1 Grid1 X-Axis1 Y-Axis1 Stub1 [Stub2] Series1");

    const Owned<GList, g_list_free> additions(
        gtk_container_get_children(GTK_CONTAINER(gtk_menu_item_get_submenu(GTK_MENU_ITEM(guru.widget("add_menu"))))));
    // With a plot chosen the first entry adds a series, which becomes the new choice. The menu is
    // read only now because its entries depend on the choice.
    gtk_menu_item_activate(GTK_MENU_ITEM(additions->data));
    EXPECT_EQ(guru.names(), "Graph Chart1 Grid1 X-Axis1 Y-Axis1 Stub1 Stub2 Series1 [Series2]");
}

TEST(ChartGuru, StaysWithWhatIsChosenWhileAxesComeAndGo)
{
    // Derives from the plain plot class and sets nothing but the name, from which the tree makes
    // "Plain1".
    const GType plain =
        object_class_derive<PlainPlot, OvgPlotClass>("PlainPlot", ovg_plot_get_type(), [](OvgPlotClass *klass) {
            klass->type_name = [](const OvgObject *) { return "Plain"; };
        });
    StubChart c;
    ovg_object_add_by_name(c.chart, "Plot", static_cast<OvgObject *>(g_object_new(plain, nullptr)));
    c.add_plot();
    OpenGuru guru(c.graph.get());
    EXPECT_EQ(guru.names(), "[Graph] Chart1 Plain1 Stub1");
    guru.choose("0:0:1");
    // The first plot decides whether the chart has axes. Once Stub1 leads, the grid and two axes
    // appear before it and its path moves from "0:0:1" to "0:0:3", so the choice has to follow the
    // object and not the path.
    gtk_menu_item_activate(GTK_MENU_ITEM(guru.order("inc_precedence")));
    EXPECT_EQ(guru.names(), "Graph Chart1 Grid1 X-Axis1 Y-Axis1 [Stub1] Plain1");
    gtk_menu_item_activate(GTK_MENU_ITEM(guru.order("dec_precedence")));
    EXPECT_EQ(guru.names(), "Graph Chart1 Plain1 [Stub1]");
    guru.choose("0:0:0");
    guru.click("delete");
    EXPECT_EQ(guru.names(), "Graph [Chart1] Grid1 X-Axis1 Y-Axis1 Stub1");
}

TEST(ChartGuru, ANewTitleWaitsForItsText)
{
    StubChart c;
    c.add_title("Sales");
    OpenGuru guru(c.graph.get());
    // Fetched at each call, so that it is the notebook of whatever is chosen at that moment.
    const auto pages = [&guru] { return GTK_NOTEBOOK(gtk_bin_get_child(GTK_BIN(guru.widget("prop_alignment")))); };
    guru.choose("0:0:0");
    // GTK takes -1 as the last page. Leaving page 0 here gives the check at the end its meaning.
    gtk_notebook_set_current_page(pages(), -1); // its font
    guru.choose("0:0");
    const Owned<GList, g_list_free> additions(
        gtk_container_get_children(GTK_CONTAINER(gtk_menu_item_get_submenu(GTK_MENU_ITEM(guru.widget("add_menu"))))));
    for (GList *item = additions.get(); item; item = item->next)
        if (g_str_equal(gtk_menu_item_get_label(GTK_MENU_ITEM(item->data)), "Title")) {
            gtk_menu_item_activate(GTK_MENU_ITEM(item->data));
            // Adding a part can change the menu, so the list is not walked any further.
            break;
        }
    EXPECT_EQ(gtk_notebook_get_current_page(pages()), 0);
}

TEST(ChartGuru, ShowsTheTopOfWhatIsChosen)
{
    StubChart c;
    c.add_plot();
    OpenGuru guru(c.graph.get());
    guru.choose("0:0:1");
    GtkAdjustment *scrolled = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(guru.widget("prop_alignment")));
    // The value is 40 in a range from 0 to 500 with 100 visible, so the view counts as scrolled
    // whatever its real size.
    gtk_adjustment_configure(scrolled, 40, 0, 500, 1, 10, 100); // as on a small screen
    guru.choose("0:0:2");
    EXPECT_EQ(gtk_adjustment_get_value(scrolled), 0);
}

TEST(ChartGuru, OffersAgainWhatWasDeleted)
{
    StubChart c;
    c.add_plot();
    OpenGuru guru(c.graph.get());
    guru.choose("0:0:1");
    // Read anew each time, since the entries change with the parts that exist. g_list_free frees
    // the list alone and leaves the menu items to their menu.
    const auto additions = [&guru] {
        return Owned<GList, g_list_free>(gtk_container_get_children(
            GTK_CONTAINER(gtk_menu_item_get_submenu(GTK_MENU_ITEM(guru.widget("add_menu"))))));
    };
    const unsigned count = g_list_length(additions().get());
    gtk_menu_item_activate(GTK_MENU_ITEM(additions()->data));
    EXPECT_EQ(guru.names(), "Graph Chart1 Grid1 X-Axis1 [MajorGrid1] Y-Axis1 Stub1");
    // Deleting the grid lines moves the choice back to X-Axis1, so both counts are taken for the
    // same part.
    guru.click("delete");
    EXPECT_EQ(g_list_length(additions().get()), count);
}
