/*
 * Shows one laid-out page in a scrolling GTK widget, and swaps in another when asked.
 * page_view_show makes a short page at once and a long one in another thread; take_what_is_ready,
 * run by a timer in the main loop, hands the finished one to take. From there lay_out fits it to
 * the widget's width, draw paints the part that is seen, and pointer events go on to the document,
 * whose clicked links come out as a signal. While coming is valid, the page on screen is about to
 * be replaced, and its links and scroll position no longer count.
 */
#include "helpview/page_view.h"

#include "base/object.h"
#include "helpview/page_attributes.h"
#include "helpview/style_sheet.h"

#include <cmath>

static guint link_clicked_signal;

static PageView *page_view(GtkWidget *widget)
{
    return reinterpret_cast<PageView *>(widget);
}

static GtkAdjustment *vertical(PageView *view)
{
    return gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(view));
}

static GtkAdjustment *horizontal(PageView *view)
{
    return gtk_scrollable_get_hadjustment(GTK_SCROLLABLE(view));
}

// The height at which a part of the page begins: at the element of that name, or at the next one that takes up room.
static std::optional<int> part_top(const litehtml::element::ptr &element, const std::string &name, bool &reached)
{
    for (const char *attribute : {"id", "name"})
        if (const char *value = element->get_attr(attribute); value && value == name)
            reached = true;
    // Once reached is true it stays so for the rest of the walk: an empty anchor of height 0 has
    // no place of its own, and the paragraph after it gives the height.
    if (reached && !element->is_white_space() && element->get_position().height > 0)
        return element->get_placement().y;
    for (size_t i = 0; i < element->get_children_count(); i++)
        if (const std::optional<int> top = part_top(element->get_child(i), name, reached))
            return top;
    return std::nullopt;
}

static void go_to_beginning(PageView *view)
{
    if (view->place) {
        // place is a share of the page's height, so it is of use at another width too: 0.25 of a
        // page 4000 high is 1000.
        gtk_adjustment_set_value(vertical(view), std::round(*view->place * view->page.document->height()));
        // size_allocate compares this with the scroll position to tell whether anyone has scrolled
        // since.
        view->part_top = gtk_adjustment_get_value(vertical(view));
        return;
    }
    const OwnedText unescaped(g_uri_unescape_string(view->part.c_str(), nullptr));
    // The name is tried as written, then with its % escapes resolved; when neither is found, the
    // page stays where it is.
    for (const char *name : {view->part.c_str(), static_cast<const char *>(unescaped.get())}) {
        bool reached = false;
        if (const std::optional<int> top =
                name && *name ? part_top(view->page.document->root(), name, reached) : std::nullopt) {
            gtk_adjustment_set_value(vertical(view), *top);
            break;
        }
    }
    view->part_top = gtk_adjustment_get_value(vertical(view)); // the page's end may be nearer
}

// ---- What is read stays in sight when the page gets narrower or wider, and its lines break elsewhere.

namespace
{
struct ReadingPlace {
    litehtml::element::ptr element; // null on an empty page
    litehtml::position before;      // where it was
    double top;                     // of what was seen
};
} // namespace

// The first word, or picture, that is seen.
static ReadingPlace reading_place(PageView *view)
{
    ReadingPlace place = {nullptr, {}, gtk_adjustment_get_value(vertical(view))};
    litehtml::element::ptr within = view->page.document ? view->page.document->root() : nullptr;
    // Goes down one level at a time, to the first child that has height and ends below the upper
    // edge, until no child does.
    while (within) {
        place.element = std::exchange(within, nullptr);
        for (size_t i = 0; i < place.element->get_children_count() && !within; i++)
            if (const litehtml::element::ptr child = place.element->get_child(int(i));
                child->get_position().height > 0 && child->get_placement().bottom() > place.top)
                within = child;
    }
    if (place.element)
        place.before = place.element->get_placement();
    return place;
}

static void return_to(PageView *view, const ReadingPlace &place)
{
    if (!place.element || place.top <= 0)
        return;
    const litehtml::position now = place.element->get_placement();
    // A paragraph at 1000, 200 high, with 1050 at the upper edge, has 50 of it hidden. If it now
    // lies at 800 and is 400 high, 50 becomes 100 and the view goes to 900. A distance below 0,
    // when the element began under the edge, isn't scaled.
    double below = place.top - place.before.y;
    if (below > 0 && place.before.height > 0)
        below *= double(now.height) / place.before.height;
    gtk_adjustment_set_value(vertical(view), now.y + below);
}

static void lay_out(PageView *view)
{
    GtkWidget *widget = GTK_WIDGET(view);
    auto &[canvas, document, width] = view->page;
    if (!document || gtk_widget_get_allocated_width(widget) <= 1) // not on screen yet
        return;
    canvas->view.width = gtk_widget_get_allocated_width(widget);
    canvas->view.height = gtk_widget_get_allocated_height(widget);
    // media_changed stands first so that it is asked even when the width is the same. Without a
    // change in either, the old layout stays.
    if (document->media_changed() || width != canvas->view.width)
        document->render(width = canvas->view.width);
    // The size also sets how far the adjustments can go, so scrolling to a place must come after
    // this.
    gtk_layout_set_size(GTK_LAYOUT(view), document->width(), document->height());
    gtk_widget_queue_draw(widget);
}

static constexpr auto parent_class = object_parent_class<PageView, GtkWidgetClass>;

static void size_allocate(GtkWidget *widget, GtkAllocation *allocation)
{
    PageView *view = page_view(widget);
    // The parent stores the new allocation, so the sizes are compared, and the reading place
    // taken, before it is called.
    const bool breaks_anew = allocation->width != gtk_widget_get_allocated_width(widget);
    const bool resized = breaks_anew || allocation->height != gtk_widget_get_allocated_height(widget);
    const ReadingPlace place = resized ? reading_place(view) : ReadingPlace();
    parent_class()->size_allocate(widget, allocation);
    if (!resized || !view->page.document)
        return;
    lay_out(view);
    if (place.top == view->part_top && !view->coming.valid()) // nobody has scrolled, and the part is this page's
        go_to_beginning(view);
    else if (breaks_anew) // a new height comes and goes with the lower scroll bar whenever the page scrolls
        return_to(view, place);
}

// The renderer looks at each word of the page whenever it draws. So blocks far from what is seen are left out meanwhile:
// nothing that floats out of them reaches so far.
static void leave_out_far_blocks(litehtml::element &parent, int top, int bottom,
                                 std::vector<litehtml::element::ptr> &left_out)
{
    constexpr int far = 2000; // pixels
    for (size_t i = 0; i < parent.get_children_count(); ++i) {
        const litehtml::element::ptr block = parent.get_child(int(i));
        const bool in_flow = block->get_float() == litehtml::float_none && !block->is_positioned();
        if (!in_flow || block->get_display() != litehtml::display_block || block->skip())
            continue;
        const litehtml::position place = block->get_placement();
        // With 5000 to 5600 in sight, a block that ends at 2900 is left out and one that ends at
        // 3100 stays. One that stays but is higher than 2000 is searched for blocks within it to
        // leave out.
        if (place.bottom() < top - far || place.top() > bottom + far) {
            block->skip(true);
            left_out.push_back(block);
        } else if (place.height > far) {
            leave_out_far_blocks(*block, top, bottom, left_out);
        }
    }
}

static gboolean draw(GtkWidget *widget, cairo_t *cr)
{
    PageView *view = page_view(widget);
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_paint(cr);
    GdkRectangle area;
    const auto &[canvas, document, width] = view->page;
    if (!document || !gdk_cairo_get_clip_rectangle(cr, &area))
        return false;
    const litehtml::position clip(area.x, area.y, area.width, area.height);
    // The clip is relative to the widget, the blocks to the page; the scroll position turns one
    // into the other.
    const int top = int(gtk_adjustment_get_value(vertical(view)));
    std::vector<litehtml::element::ptr> left_out;
    leave_out_far_blocks(*document->root(), top + area.y, top + area.y + area.height, left_out);
    canvas->begin(cr);
    document->draw(reinterpret_cast<litehtml::uint_ptr>(cr), -int(gtk_adjustment_get_value(horizontal(view))),
                   -int(gtk_adjustment_get_value(vertical(view))), &clip);
    canvas->end();
    // Left set, the mark would keep these blocks hidden after scrolling to them.
    for (const litehtml::element::ptr &block : left_out)
        block->skip(false);
    return false;
}

static void set_pointer(PageView *view)
{
    const bool is_link = view->page.canvas && view->page.canvas->cursor == "pointer";
    const Ref pointer(gdk_cursor_new_from_name(gtk_widget_get_display(GTK_WIDGET(view)), view->coming.valid()
                                                                                             ? "progress"
                                                                                         : is_link ? "pointer"
                                                                                                   : "default"));
    if (GdkWindow *window = gtk_layout_get_bin_window(GTK_LAYOUT(view)))
        gdk_window_set_cursor(window, pointer.get());
}

// Passes a place of the pointer on to the page, which may then look different and want another pointer.
static void tell(PageView *view, double x, double y,
                 bool (litehtml::document::*what)(int, int, int, int, litehtml::position::vector &))
{
    if (!view->page.document)
        return;
    litehtml::position::vector changed;
    // The event counts from the page's corner, since the layout's inner window moves with
    // scrolling; the document also wants the place in view: y 1200 with 1000 scrolled away is 200.
    if ((view->page.document.get()->*what)(x, y, x - gtk_adjustment_get_value(horizontal(view)),
                                           y - gtk_adjustment_get_value(vertical(view)), changed))
        gtk_widget_queue_draw(GTK_WIDGET(view));
    set_pointer(view);
}

static gboolean moved(GtkWidget *widget, GdkEventMotion *event)
{
    tell(page_view(widget), event->x, event->y, &litehtml::document::on_mouse_over);
    return false;
}

static gboolean pressed(GtkWidget *widget, GdkEventButton *event)
{
    gtk_widget_grab_focus(widget);
    // A double click also sends an event of its own type besides its two presses, which would
    // count as a third.
    if (event->button == GDK_BUTTON_PRIMARY && event->type == GDK_BUTTON_PRESS)
        tell(page_view(widget), event->x, event->y, &litehtml::document::on_lbutton_down);
    return false;
}

static gboolean released(GtkWidget *widget, GdkEventButton *event)
{
    PageView *view = page_view(widget);
    if (event->button != GDK_BUTTON_PRIMARY)
        return false;
    tell(view, event->x, event->y, &litehtml::document::on_lbutton_up);
    // Only now: whoever follows the link replaces the page that the click went through. Its links don't count any more
    // when another one is coming.
    const std::string url = view->page.canvas ? std::exchange(view->page.canvas->clicked, {}) : "";
    if (!url.empty() && !view->coming.valid())
        g_signal_emit(view, link_clicked_signal, 0, url.c_str());
    return false;
}

static gboolean key_pressed(GtkWidget *widget, GdkEventKey *event)
{
    PageView *view = page_view(widget);
    const bool back = event->keyval == GDK_KEY_Up || event->keyval == GDK_KEY_Left;
    const bool down = event->keyval == GDK_KEY_Up || event->keyval == GDK_KEY_Down;
    if (!back && !down && event->keyval != GDK_KEY_Right)
        return parent_class()->key_press_event(widget, event);
    GtkAdjustment *adjustment = down ? vertical(view) : horizontal(view);
    const double step = gtk_adjustment_get_step_increment(adjustment);
    gtk_adjustment_set_value(adjustment, gtk_adjustment_get_value(adjustment) + (back ? -step : step));
    return true;
}

GType page_view_get_type()
{
    static const GType type = object_class_register<PageView, PageViewFields, PageViewClass>(
        "PageView", GTK_TYPE_LAYOUT,
        [](PageViewClass *klass) {
            GtkWidgetClass *widget_class = GTK_WIDGET_CLASS(klass);
            widget_class->size_allocate = size_allocate;
            widget_class->draw = draw;
            widget_class->motion_notify_event = moved;
            widget_class->button_press_event = pressed;
            widget_class->button_release_event = released;
            widget_class->key_press_event = key_pressed;
            link_clicked_signal = g_signal_new("link-clicked", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr,
                                               nullptr, nullptr, G_TYPE_NONE, 1, G_TYPE_STRING);
        },
        [](PageView *view) {
            // The timer holds a bare pointer to the view and must not run after it is gone.
            if (view->waiting)
                g_source_remove(view->waiting);
        });
    return type;
}

GtkWidget *page_view_new()
{
    auto *view = static_cast<PageView *>(g_object_new(page_view_get_type(), nullptr));
    auto *widget = reinterpret_cast<GtkWidget *>(view);
    view->styles.load_master_stylesheet(default_style_sheet);
    gtk_widget_set_can_focus(widget, true);
    gtk_widget_add_events(widget, GDK_POINTER_MOTION_MASK | GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK);
    return widget;
}

static MadePage make(std::unique_ptr<HtmlCanvas> canvas, const std::string &text, litehtml::context *styles)
{
    MadePage page = {std::move(canvas), nullptr};
    page.document = litehtml::document::createFromUTF8(page_with_attributes(text, page.canvas->page).c_str(),
                                                       page.canvas.get(), styles);
    // A widget that has no size yet has a width of 1; then rendering is left to lay_out. Otherwise
    // the noted width spares lay_out a second rendering, unless the width has changed meanwhile.
    if (page.canvas->view.width > 1)
        page.document->render(page.width = page.canvas->view.width);
    return page;
}

static void to_the_top(PageView *view)
{
    gtk_adjustment_set_value(vertical(view), 0);
    gtk_adjustment_set_value(horizontal(view), 0);
}

static void take(PageView *view, MadePage page)
{
    std::swap(view->page, page);
    // To the top before the layout, so a part that isn't found leaves the page at its start; to
    // the part only after it, when the heights are known.
    to_the_top(view);
    lay_out(view);
    go_to_beginning(view);
}

static gboolean take_what_is_ready(void *data)
{
    auto *view = static_cast<PageView *>(data);
    const auto is_ready = [](std::future<MadePage> &page) {
        return page.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    };
    // Only finished pages are thrown away, as the destructor of a std::async future waits for its
    // thread.
    std::erase_if(view->old, is_ready);
    if (view->coming.valid() && is_ready(view->coming)) {
        take(view, view->coming.get());
        set_pointer(view);
    }
    if (view->coming.valid() || !view->old.empty())
        return G_SOURCE_CONTINUE;
    // 0 tells page_view_show to start a new timer next time, and the view's end that none is left
    // to remove.
    view->waiting = 0;
    return G_SOURCE_REMOVE;
}

std::optional<double> page_view_place(PageView *view)
{
    // While another page is coming, the scroll position still belongs to the one before, so the
    // place that was asked for is given.
    if (!view->page.document || view->coming.valid())
        return view->place;
    // The share that go_to_beginning multiplies again; at least 1 keeps an empty page from
    // dividing by 0.
    return gtk_adjustment_get_value(vertical(view)) / std::max(view->page.document->height(), 1);
}

void page_view_show(PageView *view, const std::string &text, const std::string &file, const std::string &part,
                    std::optional<double> place)
{
    constexpr size_t large = 100'000; // what takes longer than people notice
    view->part = part;
    view->place = place;
    if (file == view->file && text == view->text) {
        // If the same page is still being made, the part and place noted above wait until take
        // uses them.
        if (view->page.document && !view->coming.valid()) {
            to_the_top(view);
            go_to_beginning(view);
        }
        return;
    }
    view->file = file;
    view->text = text;
    // Moved aside instead of overwritten: assigning to a running std::async future would wait here
    // for its thread. The timer that was started for it still runs and clears it away.
    if (view->coming.valid())
        view->old.push_back(std::move(view->coming));
    auto canvas = std::make_unique<HtmlCanvas>(GTK_WIDGET(view), file);
    canvas->view.width = gtk_widget_get_allocated_width(GTK_WIDGET(view));
    canvas->view.height = gtk_widget_get_allocated_height(GTK_WIDGET(view));
    if (text.size() < large) {
        take(view, make(std::move(canvas), text, &view->styles));
    } else {
        // The thread gets its own copy of the text and owns the canvas, but shares the view's
        // style sheets.
        view->coming = std::async(std::launch::async, make, std::move(canvas), text, &view->styles);
        if (!view->waiting)
            view->waiting = g_timeout_add(20, take_what_is_ready, view);
    }
    set_pointer(view);
}
