/*
 * Builds the help window and moves it from page to page. A link or a toolbar button first has
 * remember_place note how far the present page was scrolled, then changes the history, and then
 * calls load, which finds, reads and shows the page. This order matters, because remember_place
 * writes into the visit that the history holds as current. The file in viewer.shown is the one
 * from which the next path is looked up, so load sets it for each page it shows.
 */
#include "helpview/viewer.h"

#include "base/places.h"
#include "helpview/page.h"

#include <cstring>

static constexpr const char *index_page = "help-index.html", *missing_page = "doc-not-installed.html";

std::string first_page(int argc, char **argv)
{
    // Anything but exactly one argument leads to the index.
    if (argc != 2)
        return qdl_help_file(index_page);
    std::string page = argv[1];
    const size_t colon = page.find(':');
    if (colon != std::string::npos) // "file://" and a path
        page.erase(0, std::min(colon + 3, page.size()));
    return page;
}

static void load(Viewer &viewer, const Visit &visit)
{
    const std::string &path = visit.page;
    // The path is looked up from the page still on show, so viewer.shown may change only after
    // this.
    PagePlace place = page_find(path, viewer.shown);
    std::optional<std::string> text = page_read(place.file);
    if (!text) {
        g_printerr("Could not open %s\n", path.c_str());
        // The replacement has no part to begin with, and its own file becomes the one from which
        // links are followed. If it can't be read either, a heading built in here is shown.
        place = {qdl_help_file(missing_page), {}};
        text = page_read(place.file);
    }
    viewer.shown = place.file;
    page_view_show(viewer.view, text.value_or("<h1>Help is not installed</h1>"), place.file, place.part, visit.place);
    gtk_widget_grab_focus(GTK_WIDGET(viewer.view)); // so that the keys scroll the page
}

// Before another page comes.
static void remember_place(Viewer &viewer)
{
    // This needs at least one visit in the history; without a current one the first is taken.
    viewer.history.pages[viewer.history.current.value_or(0)].place = page_view_place(viewer.view);
}

static void link_clicked(PageView *, const char *url, Viewer *viewer)
{
    remember_place(*viewer);
    const std::string path = page_path(url);
    // The way to the page may lead through the folder of this one, so the history keeps where it ended.
    const PagePlace place = page_find(path, viewer->shown);
    // File "/doc/b.html" with part "top" is kept as "/doc/b.html#top", so going back finds the
    // same part again.
    const std::string page = place.part.empty() ? place.file : place.file + "#" + place.part;
    history_follow(viewer->history, page);
    // A new visit carries no place, so the page begins at its part and not where it was once left.
    load(*viewer, {page});
}

static void back(Viewer &viewer)
{
    remember_place(viewer);
    // Without an earlier visit the page stays as it is and only a message is logged.
    if (const Visit *visit = history_back(viewer.history))
        load(viewer, *visit);
    else
        g_message("no more pages back!");
}

static void forward(Viewer &viewer)
{
    remember_place(viewer);
    if (const Visit *visit = history_forward(viewer.history))
        load(viewer, *visit);
}

static void home(Viewer &viewer)
{
    remember_place(viewer);
    // The index is added as a visit of its own, and load then takes it from the end of the list.
    history_append(viewer.history, qdl_help_file(index_page));
    load(viewer, viewer.history.pages.back());
}

using Action = void (*)(Viewer &);

// The buttons stand in the toolbar in the order of this table; a new one needs only a row here.
static const struct {
    const char *label, *tooltip, *picture;
    Action action;
} items[] = {
    {"Back", "Go back a page", "back.png", back},
    {"Forward", "Next page", "forward.png", forward},
    {"Home", "Go to the help index", "home.png", home},
};

static GtkWidget *make_toolbar(Viewer &viewer)
{
    GtkWidget *toolbar = gtk_toolbar_new();
    gtk_toolbar_set_style(GTK_TOOLBAR(toolbar), GTK_TOOLBAR_BOTH);
    gtk_container_set_border_width(GTK_CONTAINER(toolbar), 5);
    for (const auto &item : items) {
        GtkToolItem *button =
            gtk_tool_button_new(gtk_image_new_from_file(qdl_help_file(item.picture).c_str()), item.label);
        gtk_tool_item_set_tooltip_text(button, item.tooltip);
        // One handler serves all the buttons, so each carries its function as data. The handler
        // must cast it back to the same Action type before the call.
        g_object_set_data(G_OBJECT(button), "action", reinterpret_cast<void *>(item.action));
        g_signal_connect(button, "clicked", G_CALLBACK(+[](GtkWidget *button, Viewer *viewer) {
                             reinterpret_cast<Action>(g_object_get_data(G_OBJECT(button), "action"))(*viewer);
                         }),
                         &viewer);
        gtk_toolbar_insert(GTK_TOOLBAR(toolbar), button, -1);
    }
    GtkToolItem *space = gtk_separator_tool_item_new();
    gtk_separator_tool_item_set_draw(GTK_SEPARATOR_TOOL_ITEM(space), false);
    gtk_toolbar_insert(GTK_TOOLBAR(toolbar), space, -1);
    return toolbar;
}

void viewer_open(Viewer &viewer, const std::string &page)
{
    viewer.window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_title(GTK_WINDOW(viewer.window), "Help viewer");
    gtk_window_set_default_size(GTK_WINDOW(viewer.window), 800, 600);

    GtkWidget *view = page_view_new();
    viewer.view = reinterpret_cast<PageView *>(view);
    g_signal_connect(view, "link-clicked", G_CALLBACK(link_clicked), &viewer);
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    // The vertical bar is always there, so the width left for the page doesn't change with the
    // page's length.
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_ALWAYS);
    gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(scrolled), false); // a finger must hit the bar
    // A GtkLayout scrolls by itself, so it goes in without a viewport between.
    gtk_container_add(GTK_CONTAINER(scrolled), view);

    GtkWidget *rows = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    gtk_box_pack_start(GTK_BOX(rows), make_toolbar(viewer), false, false, 0);
    gtk_box_pack_start(GTK_BOX(rows), scrolled, true, true, 0);
    gtk_container_add(GTK_CONTAINER(viewer.window), rows);

    // The first visit must be in the history before a click can arrive, because remember_place
    // writes into it.
    viewer.history.pages = {{page}};
    gtk_widget_show_all(viewer.window); // a large page comes later
    load(viewer, {page});
}
