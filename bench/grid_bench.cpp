// What a person waits for at the window of a sheet with a million cells: a page that is painted, the next page, a key.

#include "core/sheet/cell_store.h"
#include "core/start.h"
#include "core/style/sheet_style.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "gui/grid_canvas.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"

#include <benchmark/benchmark.h>

#include <gdk/gdkkeysyms.h>

// `set` gets a new style and fills in only what the range is to have. Both corners belong to the
// range.
static void format(Sheet *sheet, const Range &range, auto &&set)
{
    QdlStyle *style = mstyle_new();
    set(style);
    sheet_style_apply_range(sheet, &range, style);
}

// 60 rows by 25 columns of it are seen; every second row has a background, every fifth one a line below.
static SheetControlGUI *grid()
{
    // One window serves all benchmarks and keeps the cursor, the scroll position and the typed
    // cells of the one before, so each has to set up what it relies on.
    static SheetControlGUI *scg = [] {
        qdl_common_init(false);
        Workbook *wb = workbook_new_with_sheets(1);
        Sheet *sheet = wb->sheets.front();
        // 40,000 rows by 25 columns make the million. Columns 0, 5, 10, 15 and 20 hold a text, the
        // others numbers in steps of an eighth.
        for (int row = 0; row < 40000; ++row)
            for (int col = 0; col < 25; ++col)
                cell_set_value(sheet_cell_fetch(sheet, col, row),
                               col % 5 ? value_new_float(row * 7919 % 65537 / 8.0 + col) : value_new_string("a word"));
        format(sheet, {{0, 0}, {24, 39999}}, [](QdlStyle *style) { mstyle_set_format_text(style, "#,##0.00"); });
        // Only the first 2,000 rows are decorated. Rows 0, 10, 20 and so on are also bold with a
        // line below; row 12 has just the background.
        for (int row = 0; row < 2000; row += 2)
            format(sheet, {{0, row}, {24, row}}, [&](QdlStyle *style) {
                mstyle_set_pattern(style, 1);
                mstyle_set_color(style, MSTYLE_COLOR_BACK, style_color_new_i8(230, 240, 250));
                if (row % 10 == 0) {
                    mstyle_set_font_bold(style, true);
                    mstyle_set_border(
                        style, MSTYLE_BORDER_BOTTOM,
                        style_border_fetch(STYLE_BORDER_THIN, style_color_new_i8(0, 0, 0), STYLE_BORDER_HORIZONTAL));
                }
            });
        WorkbookControlGUI *wbcg = workbook_control_gui_new(nullptr, wb);
        // Larger than the 1600 by 1020 pixels that paint_a_page draws, to leave room for what
        // surrounds the cells.
        gtk_window_resize(wbcg_toplevel(wbcg), 1700, 1250);
        // Handles what is pending without blocking and sleeps a millisecond, 300 times over, so
        // that showing, resizing and short timers are done before a benchmark starts.
        for (int i = 0; i < 300; ++i, g_usleep(1000))
            while (g_main_context_iteration(nullptr, false))
                ;
        return wbcg_cur_scg(wbcg);
    }();
    return scg;
}

static void paint_all_windows()
{
    // Paints at once what is marked for painting, instead of at the next frame, so that it falls
    // within the measured time. GTK has deprecated the call, hence the silenced warning.
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    gdk_window_process_all_updates();
    G_GNUC_END_IGNORE_DEPRECATIONS
}

static void paint_a_page(benchmark::State &state)
{
    SheetControlGUI *scg = grid();
    // Another benchmark may have left the sheet scrolled down.
    scg_set_top_row(scg, 0);
    GtkWidget *canvas = GTK_WIDGET(scg_pane(scg, 0));
    cairo_surface_t *surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 25 * 64, 60 * 17);
    cairo_t *cr = cairo_create(surface);
    for (auto _ : state)
        gtk_widget_draw(canvas, cr);
    cairo_destroy(cr);
    cairo_surface_destroy(surface);
    // The last whole row is an index from 0, so one more is the number of rows when the page
    // starts at the top. The counters tell whether the page had the intended size.
    state.counters["rows"] = scg_pane(scg, 0)->last_whole.row + 1;
    state.counters["columns"] = scg_pane(scg, 0)->last_whole.col + 1;
}

// The texts of each page are seen for the first time.
static void go_to_the_next_page(benchmark::State &state)
{
    SheetControlGUI *scg = grid();
    for (auto _ : state) {
        scg_queue_movement(scg, scg_cursor_move, 60, false, false);
        // Runs the queued movement here; the loop gives the main loop no chance to do it.
        scg_run_queued_movement(scg);
        paint_all_windows();
        // Turns back before the 40,000 filled rows end. From row 0 in steps of 60, the 651st step
        // reaches row 39,060 and is the first to pass the limit.
        if (scg->view->edit_pos.row > 39000) {
            state.PauseTiming();
            sv_selection_reset(scg->view);
            sv_selection_add_pos(scg->view, 0, 0);
            scg_set_top_row(scg, 0);
            state.ResumeTiming();
        }
    }
}

static void press(GtkWidget *toplevel, guint keyval)
{
    GdkEvent *event = gdk_event_new(GDK_KEY_PRESS);
    // gdk_event_free drops a reference to the window, so the event needs one of its own. The
    // toplevel must be realized, or there is no window.
    event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(toplevel)));
    event->key.keyval = keyval;
    // GTK asks a key event for its device, and a new event has none.
    gdk_event_set_device(event, gdk_seat_get_keyboard(gdk_display_get_default_seat(gdk_display_get_default())));
    gtk_main_do_event(event);
    gdk_event_free(event);
}

static void type_a_key(benchmark::State &state)
{
    SheetControlGUI *scg = grid();
    // Keys sent to the toplevel go to the widget with the focus, which must be the grid.
    scg_take_focus(scg);
    GtkWidget *toplevel = scg_get_wbcg(scg)->toplevel;
    int typed = 0;
    for (auto _ : state) {
        press(toplevel, GDK_KEY_a);
        paint_all_windows();
        // Escape gives up the edit after 20 letters, so the text stays short and the cost of a key
        // does not grow with the number of rounds.
        if (++typed % 20 == 0)
            press(toplevel, GDK_KEY_Escape);
    }
    // Leaves no edit open for the next benchmark.
    press(toplevel, GDK_KEY_Escape);
}

static void enter_a_number(benchmark::State &state)
{
    SheetControlGUI *scg = grid();
    scg_take_focus(scg);
    GtkWidget *toplevel = scg_get_wbcg(scg)->toplevel;
    for (auto _ : state) {
        press(toplevel, GDK_KEY_7);
        press(toplevel, GDK_KEY_Return);
        paint_all_windows();
    }
}

// Where there is no display, there is nothing to measure.
static const bool registered = [] {
    const std::pair<const char *, void (*)(benchmark::State &)> benchmarks[] = {
        {"paint_a_page", paint_a_page},
        {"go_to_the_next_page", go_to_the_next_page},
        {"type_a_key", type_a_key},
        {"enter_a_number", enter_a_number},
    };
    if (gtk_init_check(nullptr, nullptr))
        for (const auto &[name, function] : benchmarks)
            benchmark::RegisterBenchmark(name, function)->Unit(benchmark::kMillisecond);
    return true;
}();
