/*
 * Shows the pages of a finished job in a modal window and waits in a main loop of its own until
 * that window is destroyed. One Preview on the stack of print_preview_run holds the state, and the
 * signal handlers get its address. Buttons, keys and the page field change the page through go_to
 * and the zoom through set_zoom, which adjust the widgets and queue a redraw; draw then paints the
 * paper and the page from that state. The caller's answer is a flag that the Print button sets
 * before it closes the window.
 */
#include "print/print_preview.h"

#include "base/own.h"
#include "base/text.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

static constexpr int desk = 12; // pixels around the paper

namespace
{

// The job is borrowed and must outlive the window. The widgets belong to the window, so these
// pointers are dead once it is destroyed; only wants_print is read after that.
struct Preview {
    const SheetPrintJob *job;
    int page = 0;
    double zoom = 0; // pixels in a point; 0: the page fits into the window
    bool wants_print = false;
    GtkWidget *window, *paper, *number, *back, *forward, *fit;
    GMainLoop *loop;
};

} // namespace

static const PrintForm &form_of(const Preview *p)
{
    return *p->job->pages[size_t(p->page)].form;
}

// When the page is to fit, the tighter direction decides, after the desk is taken off on both
// sides. A page of 595 by 842 points in 619 by 445 pixels gives the smaller of 595/595 and
// 421/842, so 0.5. The floor of 0.05 keeps the scale positive while the widget is still smaller
// than its desk.
static double shown_zoom(const Preview *p)
{
    const int width = gtk_widget_get_allocated_width(p->paper), height = gtk_widget_get_allocated_height(p->paper);
    return p->zoom > 0
               ? p->zoom
               : std::max(std::min((width - 2 * desk) / form_of(p).width, (height - 2 * desk) / form_of(p).height),
                          0.05);
}

// Windows place letters on whole pixels, which crowds small ones. So a page that is shown smaller than it is gets drawn finer.
static void draw_page(cairo_t *cr, const Preview *p, double zoom, int width, int height)
{
    constexpr int FINER = 3;
    if (zoom >= 1) {
        cairo_scale(cr, zoom, zoom);
        print_one_page(p->job, cr, size_t(p->page));
        return;
    }
    double scale, vertical;
    cairo_surface_get_device_scale(cairo_get_target(cr), &scale, &vertical);
    // With a device scale of 1 and a zoom of 0.5, the image has three pixels for one of the
    // window, the page is drawn into it at 1.5, and painting at 1/3 brings it back to 0.5.
    scale *= FINER;
    const Owned<cairo_surface_t, cairo_surface_destroy> fine(
        cairo_image_surface_create(CAIRO_FORMAT_ARGB32, int(width * scale), int(height * scale)));
    const Owned<cairo_t, cairo_destroy> page(cairo_create(fine.get()));
    cairo_scale(page.get(), zoom * scale, zoom * scale);
    print_one_page(p->job, page.get(), size_t(p->page));
    cairo_scale(cr, 1 / scale, 1 / scale);
    cairo_set_source_surface(cr, fine.get(), 0, 0);
    // The filter belongs to the source pattern, so it can only be set once the image is the
    // source.
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_GOOD);
    cairo_paint(cr);
}

static void draw(GtkWidget *paper, cairo_t *cr, Preview *p)
{
    cairo_set_source_rgba(cr, 0, 0, 0, 0.12); // the desk is a little darker than the window
    cairo_paint(cr);
    const double zoom = shown_zoom(p), width = form_of(p).width * zoom, height = form_of(p).height * zoom;
    // Whole pixels, so that the edge of the paper stays sharp.
    cairo_translate(cr, int((gtk_widget_get_allocated_width(paper) - width) / 2),
                    int((gtk_widget_get_allocated_height(paper) - height) / 2));
    cairo_set_source_rgba(cr, 0, 0, 0, 0.25); // its shadow
    cairo_rectangle(cr, -1, -1, width + 3, height + 3);
    cairo_fill(cr);
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_rectangle(cr, 0, 0, width, height);
    // The path is kept for the clip, which stops a page from drawing onto the desk.
    cairo_fill_preserve(cr);
    cairo_clip(cr);
    draw_page(cr, p, zoom, int(std::ceil(width)), int(std::ceil(height)));
}

// A fixed zoom asks for the paper and its desk, and the window scrolls when that is too much: 595
// points at zoom 2 need 1190 + 24 pixels. With -1 the request is withdrawn, and the widget follows
// the window again.
static void size_paper(const Preview *p)
{
    gtk_widget_set_size_request(p->paper, p->zoom > 0 ? int(form_of(p).width * p->zoom) + 2 * desk : -1,
                                p->zoom > 0 ? int(form_of(p).height * p->zoom) + 2 * desk : -1);
}

// Callers may pass a page that doesn't exist, as go_back does on the first one: it is clamped. The
// job must have a page, or the upper limit would be -1. The size is set anew because the next page
// may lie on other paper.
static void go_to(Preview *p, int page)
{
    const int last = int(p->job->pages.size()) - 1;
    p->page = std::clamp(page, 0, last);
    size_paper(p);
    gtk_entry_set_text(GTK_ENTRY(p->number), std::to_string(p->page + 1).c_str());
    gtk_widget_set_sensitive(p->back, p->page > 0);
    gtk_widget_set_sensitive(p->forward, p->page < last);
    gtk_widget_queue_draw(p->paper);
}

// Zero or less means that the page fits; other values are held between 0.1 and 5 pixels in a
// point.
static void set_zoom(Preview *p, double zoom)
{
    p->zoom = zoom > 0 ? std::clamp(zoom, 0.1, 5.0) : 0;
    size_paper(p);
    gtk_widget_set_sensitive(p->fit, p->zoom > 0);
    gtk_widget_queue_draw(p->paper);
}

static void print(Preview *p)
{
    // Set before the window goes, since its destruction ends the loop after which the flag is
    // returned.
    p->wants_print = true;
    gtk_widget_destroy(p->window);
}

static void go_back(Preview *p)
{
    go_to(p, p->page - 1);
}
static void go_forward(Preview *p)
{
    go_to(p, p->page + 1);
}
static void zoom_in(Preview *p)
{
    // Starts from what is seen, not from p->zoom, which is 0 while the page fits: a fitted 0.5
    // becomes a fixed 0.625.
    set_zoom(p, shown_zoom(p) * 1.25);
}
static void zoom_out(Preview *p)
{
    set_zoom(p, shown_zoom(p) / 1.25);
}
static void zoom_to_fit(Preview *p)
{
    set_zoom(p, 0);
}

static gboolean key_pressed(GtkWidget *, const GdkEventKey *event, Preview *p)
{
    // Shift may be held, because many keyboards need it for a plus. The handler runs before the
    // focused widget gets the key, so Home and End turn pages even in the page field, while digits
    // go on to it.
    if (event->state & gtk_accelerator_get_default_mod_mask() & ~GDK_SHIFT_MASK)
        return false;
    switch (event->keyval) {
    case GDK_KEY_Escape:
        gtk_widget_destroy(p->window);
        return true;
    case GDK_KEY_Page_Up:
        go_back(p);
        return true;
    case GDK_KEY_Page_Down:
        go_forward(p);
        return true;
    case GDK_KEY_Home:
        go_to(p, 0);
        return true;
    case GDK_KEY_End:
        go_to(p, int(p->job->pages.size()) - 1);
        return true;
    case GDK_KEY_plus:
    case GDK_KEY_KP_Add:
        zoom_in(p);
        return true;
    case GDK_KEY_minus:
    case GDK_KEY_KP_Subtract:
        zoom_out(p);
        return true;
    default:
        return false;
    }
}

static GtkWidget *button_new(Preview *p, const char *icon, const char *tip, void (*clicked)(Preview *))
{
    GtkWidget *button = gtk_button_new_from_icon_name(icon, GTK_ICON_SIZE_BUTTON);
    gtk_widget_set_tooltip_text(button, tip);
    gtk_widget_set_focus_on_click(button, false);
    g_signal_connect_swapped(button, "clicked", G_CALLBACK(clicked), p);
    return button;
}

static GtkWidget *toolbar_new(Preview *p)
{
    GtkWidget *bar = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6);
    gtk_container_set_border_width(GTK_CONTAINER(bar), 6);
    const auto add = [&](GtkWidget *widget) { gtk_container_add(GTK_CONTAINER(bar), widget); };
    const auto gap = [&] {
        // Empty labels that expand share the spare width, which pushes the three groups of buttons
        // apart.
        GtkWidget *space = gtk_label_new(nullptr);
        gtk_widget_set_hexpand(space, true);
        add(space);
    };
    add(button_new(p, "document-print-symbolic", _("Print"), print));
    gap();
    add(p->back = button_new(p, "go-previous-symbolic", _("Previous page"), go_back));
    p->number = gtk_entry_new();
    gtk_entry_set_width_chars(GTK_ENTRY(p->number), 4);
    gtk_entry_set_max_width_chars(GTK_ENTRY(p->number), 4);
    gtk_entry_set_alignment(GTK_ENTRY(p->number), 1);
    g_signal_connect_swapped(p->number, "activate", G_CALLBACK(+[](Preview *preview) {
                                 // Text that is no number counts as 0, becomes page -1 and ends on
                                 // the first page; go_to then writes the real number back into the
                                 // field.
                                 go_to(preview, atoi(gtk_entry_get_text(GTK_ENTRY(preview->number))) - 1);
                             }),
                             p);
    add(p->number);
    add(gtk_label_new(text_printf(_("of %d"), int(p->job->pages.size())).c_str()));
    add(p->forward = button_new(p, "go-next-symbolic", _("Next page"), go_forward));
    gap();
    add(button_new(p, "zoom-out-symbolic", _("Smaller"), zoom_out));
    add(button_new(p, "zoom-in-symbolic", _("Larger"), zoom_in));
    add(p->fit = button_new(p, "zoom-fit-best-symbolic", _("Whole page"), zoom_to_fit));
    return bar;
}

// A page is read best with all the room that there is.
static void cover_main_window(GtkWindow *window)
{
    GtkWindow *main_window = gtk_window_get_transient_for(window);
    if (!main_window)
        return gtk_window_set_default_size(window, 480, 600);
    // The parent may itself be a dialog: the window at the end of the chain is the one to cover.
    while (GtkWindow *parent = gtk_window_get_transient_for(main_window))
        main_window = parent;
    int x, y, width, height;
    gtk_window_get_position(main_window, &x, &y);
    gtk_window_get_size(main_window, &width, &height);
    gtk_window_set_default_size(window, width, height);
    gtk_window_move(window, x, y);
}

bool print_preview_run(GtkWindow *parent, const SheetPrintJob *job)
{
    g_return_val_if_fail(job != nullptr && !job->pages.empty(), false);
    Preview p = {job};
    p.window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWindow *window = GTK_WINDOW(p.window);
    gtk_window_set_title(window, _("Print Preview"));
    gtk_window_set_modal(window, true);
    gtk_window_set_transient_for(window, parent);
    gtk_window_set_destroy_with_parent(window, true);
    cover_main_window(window);

    GtkWidget *box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0), *scroller = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_container_add(GTK_CONTAINER(p.window), box);
    p.paper = gtk_drawing_area_new();
    gtk_container_add(GTK_CONTAINER(box), toolbar_new(&p));
    gtk_container_add(GTK_CONTAINER(box), scroller);
    gtk_container_add(GTK_CONTAINER(scroller), p.paper);
    gtk_widget_set_vexpand(scroller, true);
    g_signal_connect(p.paper, "draw", G_CALLBACK(draw), &p);
    g_signal_connect(p.window, "key-press-event", G_CALLBACK(key_pressed), &p);

    const Owned<GMainLoop, g_main_loop_unref> loop(g_main_loop_new(nullptr, false));
    // Tied to the destruction and not to a button, so that Escape, Print, the title bar and a
    // vanishing parent all end the loop.
    g_signal_connect_swapped(p.window, "destroy", G_CALLBACK(g_main_loop_quit), loop.get());
    // Both calls need the widgets that toolbar_new has stored.
    go_to(&p, 0);
    set_zoom(&p, 0);
    gtk_widget_show_all(p.window);
    gtk_widget_grab_focus(scroller);
    g_main_loop_run(loop.get());
    return p.wants_print;
}
