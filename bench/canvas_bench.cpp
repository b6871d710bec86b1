// What a canvas with ten thousand items costs: moving one, picking one, painting all, scrolling.

#include "canvas/canvas.h"
#include "canvas/shape.h"

#include <benchmark/benchmark.h>

// Squares in 100 columns and 100 rows, which fill a window of 800 by 600 pixels at the top of a whole sheet.
struct Field {
    OvCanvas *canvas;
    std::vector<OvCanvasItem *> items;
};

// Built on the first call, which must come after GTK has found a display, and shared from then on:
// a square that one benchmark moves stays moved for the next.
static Field &field()
{
    static Field field = [] {
        GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
        Field made{reinterpret_cast<OvCanvas *>(ov_canvas_new()), {}};
        gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(made.canvas));
        ov_canvas_set_scroll_region(made.canvas, 0, 0, 1e6, 6e6);
        for (int i = 0; i < 10000; ++i) {
            // Item 250 is in column 50 of row 2, at x = 400 and y = 12. Squares of 5 pixels at
            // steps of 8 and 6 leave gaps of 3 and 1 between them.
            const double x = i % 100 * 8, y = i / 100 * 6;
            made.items.push_back(ov_canvas_item_new(ov_canvas_root(made.canvas), ov_canvas_rect_get_type(), "x1", x,
                                                    "y1", y, "x2", x + 5, "y2", y + 5, "fill_color", "red", nullptr));
        }
        gtk_widget_show_all(window);
        while (gtk_events_pending())
            gtk_main_iteration();
        ov_canvas_update_now(made.canvas);
        return made;
    }();
    return field;
}

static void move_one_item(benchmark::State &state)
{
    Field &f = field();
    size_t i = 0;
    int moves = 0;
    for (auto _ : state) {
        ov_canvas_item_move(f.items[i], ++moves % 2 ? 3 : -3, 0);
        ov_canvas_update_now(f.canvas);
        // Taking the update area also empties it; otherwise the region to paint would pile up from
        // round to round, as no main loop runs here.
        cairo_region_destroy(gdk_window_get_update_area(gtk_layout_get_bin_window(f.canvas))); // as if it were painted
        // 7919 and 10,000 have no common factor, so each item has its turn before one comes again.
        i = (i + 7919) % f.items.size();
    }
}

static void pick_an_item(benchmark::State &state)
{
    Field &f = field();
    int i = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(ov_canvas_get_item_at(f.canvas, i % 800, i % 600));
        // 480,000 is 800 times 600. The second point is (719, 119), in the gap between two squares
        // as first laid out, so a pick that meets none is measured too.
        i = (i + 7919) % 480000;
    }
}

static void paint_all_items(benchmark::State &state)
{
    Field &f = field();
    cairo_surface_t *surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 800, 600);
    cairo_t *cr = cairo_create(surface);
    for (auto _ : state)
        gtk_widget_draw(GTK_WIDGET(f.canvas), cr);
    cairo_destroy(cr);
    cairo_surface_destroy(surface);
}

static void scroll_down_a_sheet(benchmark::State &state)
{
    Field &f = field();
    int row = 0;
    for (auto _ : state) {
        // Wraps at the height of the scroll region: after 59 steps the row is 5,900,000 and the
        // 60th returns to 0.
        row = (row + 100000) % 6000000;
        ov_canvas_scroll_to(f.canvas, 0, row);
        ov_canvas_request_redraw(f.canvas, 0, 0, G_MAXINT, G_MAXINT);
    }
}

// Where there is no display, there is nothing to measure.
static const bool registered = [] {
    const std::pair<const char *, void (*)(benchmark::State &)> benchmarks[] = {
        {"move_one_item", move_one_item},
        {"pick_an_item", pick_an_item},
        {"paint_all_items", paint_all_items},
        {"scroll_down_a_sheet", scroll_down_a_sheet},
    };
    // Runs before main, so the benchmarks are known when the library starts. Without a display
    // field() is never called.
    if (gtk_init_check(nullptr, nullptr))
        for (const auto &[name, function] : benchmarks)
            benchmark::RegisterBenchmark(name, function)->Unit(benchmark::kMicrosecond);
    return true;
}();
