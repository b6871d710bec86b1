/*
 * Lets sheets be moved by dragging their tabs, and opens files that are dropped on the window.
 * tab_let_drag equips a single tab, wbcg_accept_drops the window around them. drag_begin creates
 * an arrow and attaches it to the dragged tab, show_marker places it during motion, and drag_end
 * destroys it. Drops on a tab and beside the tabs meet in drop_on_tab, which learns the source
 * from the drag context and not from the data received.
 */
#include "gui/tab_drag.h"

#include "gui/file_dialogs.h"
#include "gui/sheet_control_gui.h"
#include "gui/sheet_tabs.h"
#include "office/uri.h"
#include "widgets/editable_label.h"
#include "widgets/pictures.h"

#include <algorithm>
#include <cstring>

// What is dragged is the tab from which the drag began, as GTK knows it. No address travels in the data: other programs
// could send any.
static const GtkTargetEntry tab_target = {const_cast<char *>("QUADREL_SHEET"), GTK_TARGET_SAME_APP, 1};

static int page_of_label(const WorkbookControlGUI *wbcg, const GtkWidget *label)
{
    // Labels are compared by address, so a tab that belongs to another window gives -1.
    const std::vector<SheetControlGUI *> pages = wbcg_pages(wbcg);
    const auto found = std::ranges::find(pages, label, &SheetControlGUI::label);
    return found == pages.end() ? -1 : int(found - pages.begin());
}

static GtkWidget *label_at(const WorkbookControlGUI *wbcg, int x)
{
    GtkWidget *label = nullptr;
    for (const SheetControlGUI *scg : wbcg_pages(wbcg)) {
        if (!gtk_widget_get_mapped(scg->label)) // scrolled out of the row
            continue;
        // Remembered before the test, so that a point to the right of all tabs yields the last
        // visible one. With right edges at 80, 150 and 200, x = 100 finds the second tab and x =
        // 500 the third. Null comes back only when no tab is mapped.
        label = scg->label;
        GtkAllocation place;
        gtk_widget_get_allocation(label, &place);
        if (x <= place.x + place.width)
            break;
    }
    return label;
}

// The tab that is dragged; null when something else is.
static GtkWidget *dragged_tab(GdkDragContext *context)
{
    // GTK knows the source widget only for drags that began in this program; for others it is
    // null.
    GtkWidget *source = gtk_drag_get_source_widget(context);
    return source && IS_EDITABLE_LABEL(source) ? source : nullptr;
}

// An arrow between the tabs shows where the sheet will stand.
static GtkWidget *marker_of(GtkWidget *tab)
{
    // Present from drag_begin to drag_end, null at other times.
    return static_cast<GtkWidget *>(g_object_get_data(G_OBJECT(tab), "arrow"));
}

static gboolean draw_marker(GtkWidget *, cairo_t *cr, GdkPixbuf *picture)
{
    gdk_cairo_set_source_pixbuf(cr, picture, 0, 0);
    cairo_paint(cr);
    // True stops the signal, so GTK does not draw its own window content over the picture.
    return true;
}

// The picture of the tab is carried above the pointer, so that the names below it can be read.
static void carry_picture(GtkWidget *tab, GdkDragContext *context)
{
    const int width = gtk_widget_get_allocated_width(tab), height = gtk_widget_get_allocated_height(tab);
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        gdk_window_create_similar_surface(gtk_widget_get_window(tab), CAIRO_CONTENT_COLOR, width, height));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    // The surface has no transparency and the tab need not paint all of it, so the background of
    // the window is laid down first.
    gtk_render_background(gtk_widget_get_style_context(gtk_widget_get_toplevel(tab)), cr.get(), 0, 0, width, height);
    gtk_widget_draw(tab, cr.get());
    // The offset places the picture relative to the pointer. A tab of 80 by 20 gets -40 and -40:
    // it is centred sideways and covers the strip from 40 to 20 pixels above the pointer.
    cairo_surface_set_device_offset(surface.get(), -width / 2.0, -2.0 * height);
    gtk_drag_set_icon_surface(context, surface.get());
}

static void drag_begin(GtkWidget *tab, GdkDragContext *context, WorkbookControlGUI *)
{
    carry_picture(tab, context);
    GdkPixbuf *picture = qdl_app_get_pixbuf("sheet_move_marker");
    GtkWidget *marker = gtk_window_new(GTK_WINDOW_POPUP);
    gtk_widget_set_app_paintable(marker, true);
    g_signal_connect_object(marker, "draw", G_CALLBACK(draw_marker), picture, GConnectFlags(0));
    gtk_window_resize(GTK_WINDOW(marker), gdk_pixbuf_get_width(picture), gdk_pixbuf_get_height(picture));
    gtk_widget_set_size_request(marker, gdk_pixbuf_get_width(picture), gdk_pixbuf_get_height(picture));
    gtk_widget_realize(marker);
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        gdk_cairo_surface_create_from_pixbuf(picture, 1, nullptr));
    const Owned<cairo_region_t, cairo_region_destroy> shape(gdk_cairo_region_create_from_surface(surface.get())),
        nothing(cairo_region_create());
    gtk_widget_shape_combine_region(marker, shape.get());
    gtk_widget_input_shape_combine_region(marker, nothing.get()); // the drop is meant for the tab below it
    // GTK keeps a toplevel window alive until it is destroyed, so the tab's data carries a
    // function that does it. It runs when the entry is cleared or replaced, and also when the tab
    // itself goes away in the middle of a drag.
    g_object_set_data_full(G_OBJECT(tab), "arrow", marker,
                           [](void *marker) { gtk_widget_destroy(static_cast<GtkWidget *>(marker)); });
}

static void drag_end(GtkWidget *tab, GdkDragContext *, WorkbookControlGUI *)
{
    // Clearing the entry destroys the marker through the function given in drag_begin.
    g_object_set_data(G_OBJECT(tab), "arrow", nullptr);
}

// `receiver`: the tab itself, or the window, where it is beside all tabs.
static bool show_marker(GtkWidget *target, GtkWidget *receiver, GdkDragContext *context, guint time,
                        WorkbookControlGUI *wbcg)
{
    GtkWidget *source = dragged_tab(context), *marker = source ? marker_of(source) : nullptr;
    const int from = source ? page_of_label(wbcg, source) : -1, to = page_of_label(wbcg, target);
    if (!marker)
        return false;
    // A tab of another window has no page here, and a sheet cannot be moved onto itself. The
    // status 0 tells the source that a drop is refused at this place.
    if (from < 0 || from == to) {
        gtk_widget_hide(marker);
        gdk_drag_status(context, GdkDragAction(0), time);
        return false;
    }
    int x, y;
    gdk_window_get_origin(gtk_widget_get_parent_window(target), &x, &y);
    GtkAllocation place;
    gtk_widget_get_allocation(target, &place);
    // The sheet takes the target's place, so the arrow stands on the far side as seen from the
    // source. Dragging A onto C in A B C gives B C A, with the arrow at the right edge of C;
    // dragging C onto A gives C A B, with the arrow at the left edge of A. Allocations are
    // relative to the parent window, whose origin turns them into screen positions.
    gtk_window_move(GTK_WINDOW(marker), x + place.x + (from < to ? place.width : 0), y + place.y);
    gtk_widget_show(marker);
    // drag_leave compares this with the widget that is left.
    g_object_set_data(G_OBJECT(marker), "receiver", receiver);
    gdk_drag_status(context, GDK_ACTION_MOVE, time);
    return true;
}

static gboolean motion_over_tab(GtkWidget *tab, GdkDragContext *context, int, int, guint time, WorkbookControlGUI *wbcg)
{
    return show_marker(tab, tab, context, time, wbcg);
}

// The next receiver is told before the one that is left.
static void drag_leave(GtkWidget *receiver, GdkDragContext *context, guint, WorkbookControlGUI *)
{
    // On the way from tab A to tab B, the motion over B has already stored B as receiver when A is
    // left. A then no longer matches and the arrow stays; hiding it without the comparison would
    // make it vanish at every crossing.
    GtkWidget *source = dragged_tab(context);
    if (GtkWidget *marker = source ? marker_of(source) : nullptr)
        if (g_object_get_data(G_OBJECT(marker), "receiver") == receiver)
            gtk_widget_hide(marker);
}

// The receiver asks the drag for its tab, but GTK wants to see some data.
static void drag_data_get(GtkWidget *, GdkDragContext *, GtkSelectionData *data, guint, guint, WorkbookControlGUI *)
{
    gtk_selection_data_set(data, gtk_selection_data_get_target(data), 8, reinterpret_cast<const guchar *>(""), 1);
}

static void drop_on_tab(GtkWidget *target, GdkDragContext *context, WorkbookControlGUI *wbcg)
{
    const GtkWidget *source = dragged_tab(context);
    const int from = source ? page_of_label(wbcg, source) : -1, to = page_of_label(wbcg, target);
    if (from < 0) {
        g_warning("Not yet implemented!"); // a sheet from another window
        return;
    }
    // A drop on the tab's own place changes nothing. Both page numbers have to be valid before
    // they are turned into sheets.
    if (from != to && to >= 0)
        wbcg_move_sheet_onto(wbcg, wbcg_page_scg(wbcg, from)->sheet, wbcg_page_scg(wbcg, to)->sheet);
}

static void tab_received(GtkWidget *target, GdkDragContext *context, int, int, GtkSelectionData *, guint, guint,
                         WorkbookControlGUI *wbcg)
{
    drop_on_tab(target, context, wbcg);
}

void tab_let_drag(GtkWidget *tab, WorkbookControlGUI *wbcg)
{
    // A drag can start with the left or the right button. The tab is both source and destination,
    // for the same single target.
    gtk_drag_source_set(tab, GdkModifierType(GDK_BUTTON1_MASK | GDK_BUTTON3_MASK), &tab_target, 1, GDK_ACTION_MOVE);
    gtk_drag_dest_set(tab, GTK_DEST_DEFAULT_ALL, &tab_target, 1, GDK_ACTION_MOVE);
    const std::pair<const char *, GCallback> handlers[] = {
        {"drag-begin", G_CALLBACK(drag_begin)},       {"drag-end", G_CALLBACK(drag_end)},
        {"drag-motion", G_CALLBACK(motion_over_tab)}, {"drag-leave", G_CALLBACK(drag_leave)},
        {"drag-data-get", G_CALLBACK(drag_data_get)}, {"drag-data-received", G_CALLBACK(tab_received)},
    };
    // The window outlives its tabs. Watching it would compare each new handler with those of all other tabs.
    for (const auto &[signal, handler] : handlers)
        g_signal_connect(tab, signal, handler, wbcg);
}

// ---- Drags over the whole window

static void open_dropped_files(WorkbookControlGUI *wbcg, const GtkSelectionData *data)
{
    if (gtk_selection_data_get_length(data) <= 0)
        return;
    // Copied by its length, since the data is bytes with a count, while the splitting below wants
    // a terminated string.
    const std::string text(reinterpret_cast<const char *>(gtk_selection_data_get_data(data)),
                           size_t(gtk_selection_data_get_length(data)));
    // Opening a file may close this window. The reference keeps the object alive through the loop,
    // and toplevel is tested before each further file.
    const auto kept = Ref<WorkbookControlGUI>::share(wbcg);
    for (const std::string &uri : ov_file_split_uris(text.c_str()))
        if (wbcg->toplevel)
            gui_file_read(wbcg, uri.c_str(), nullptr, nullptr);
}

static void window_received(GtkWidget *, GdkDragContext *context, int x, int, GtkSelectionData *data, guint, guint,
                            WorkbookControlGUI *wbcg)
{
    // gdk_atom_name returns a new string, which has to be released.
    const OwnedText target(gdk_atom_name(gtk_selection_data_get_target(data)));
    if (strcmp(target.get(), tab_target.target) == 0) {
        if (GtkWidget *label = label_at(wbcg, x))
            drop_on_tab(label, context, wbcg);
    } else if (strcmp(target.get(), "text/uri-list") == 0) {
        open_dropped_files(wbcg, data);
    } else {
        g_warning("Unknown target type '%s'!", target.get());
    }
}

static gboolean window_motion(GtkWidget *window, GdkDragContext *context, int x, int, guint time,
                              WorkbookControlGUI *wbcg)
{
    // Beside the tabs only the horizontal position counts. The window is passed as receiver,
    // because it is the widget that will get the matching drag-leave.
    GtkWidget *label = dragged_tab(context) ? label_at(wbcg, x) : nullptr;
    return label ? show_marker(label, window, context, time, wbcg) : true;
}

void wbcg_accept_drops(WorkbookControlGUI *wbcg)
{
    // File lists may come from any program, tabs only from this one. Files are usually offered as
    // a copy and tabs as a move, so both actions are accepted.
    const GtkTargetEntry targets[] = {{const_cast<char *>("text/uri-list"), 0, 0}, tab_target};
    gtk_drag_dest_set(wbcg->toplevel, GTK_DEST_DEFAULT_ALL, targets, G_N_ELEMENTS(targets),
                      GdkDragAction(GDK_ACTION_COPY | GDK_ACTION_MOVE));
    // Unlike the handlers of a tab, these are tied to wbcg and are disconnected when it is
    // finalized, even if the widget lives on.
    g_signal_connect_object(wbcg->toplevel, "drag-data-received", G_CALLBACK(window_received), wbcg, GConnectFlags(0));
    g_signal_connect_object(wbcg->toplevel, "drag-motion", G_CALLBACK(window_motion), wbcg, GConnectFlags(0));
    g_signal_connect_object(wbcg->toplevel, "drag-leave", G_CALLBACK(drag_leave), wbcg, GConnectFlags(0));
}
