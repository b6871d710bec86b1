#include "gui/cursor_item.h"

#include "canvas/paint.h"
#include "core/command/cmd_fill.h"
#include "core/command/cmd_paste.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/data_block.h"
#include "core/sheet/merge.h"
#include "core/sheet/paste_region.h"
#include "core/workbook/selection.h"
#include "gui/context_menu.h"
#include "gui/grid_canvas.h"
#include "gui/grid_item.h"
#include "gui/scrolling.h"
#include "gui/status_area.h"
#include "gui/workbook_control_gui.h"
#include "widgets/dialog.h"
#include "widgets/images.h"
#include "widgets/popup_menu.h"
#include "widgets/tooltip.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{

enum HandlePlace { HANDLE_NONE, HANDLE_AT_BOTTOM, HANDLE_AT_TOP, HANDLE_AT_TOP_EDGE };

} // namespace

namespace
{
struct ItemCursorFields {
    SheetControlGUI *scg = nullptr;
    ItemCursorStyle style = ITEM_CURSOR_SELECTION;
    Range bound = {};
    cairo_rectangle_int_t place = {}; // in canvas pixels; what lies far outside the pane is left out
    bool handle_at_top = false;
    int held_button = 0;
    GdkPoint press = {};             // where the button went down, in canvas pixels
    bool goes_on_from_cells = false; // the press before this one was on a cell
    std::optional<Range> clicked;    // what the frame was around when it was clicked
    std::optional<GdkRGBA> color;

    int phase = 0; // of the marching dashes
    Timer animation;

    // Of a frame that follows a drag.
    int grab_col = 0, grab_row = 0; // where the range was taken, from its first cell
    Range fill_source = {};
    int fill_col_step = 1, fill_row_step = 1;
    GtkWidget *tip = nullptr;
};
} // namespace

struct ItemCursor : OvCanvasItem, ItemCursorFields {};

static QdlCanvas *gcanvas_of(const OvCanvasItem *item)
{
    return reinterpret_cast<QdlCanvas *>(item->canvas);
}

static int width_of(const Range &r)
{
    return r.end.col - r.start.col + 1;
}

static int height_of(const Range &r)
{
    return r.end.row - r.start.row + 1;
}

// ---- Its place

static void redraw_outline(const ItemCursor *ic)
{
    const auto [x, y, w, h] = ic->place;
    ov_canvas_request_redraw(ic->canvas, x - 2, y - 2, x + 3, y + h + 3);
    ov_canvas_request_redraw(ic->canvas, x - 2, y - 2, x + w + 5, y + 5);
    ov_canvas_request_redraw(ic->canvas, x + w - 3, y - 4, x + w + 5, y + h + 5);
    ov_canvas_request_redraw(ic->canvas, x - 2, y + h - 3, x + w + 5, y + h + 5);
}

static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    auto *ic = static_cast<ItemCursor *>(item);
    const QdlCanvas *gcanvas = gcanvas_of(item);
    const CellPos first = gcanvas->top_left, last = gcanvas->last_partial;
    redraw_outline(ic);
    const int col = std::max(ic->bound.start.col, first.col - 1), row = std::max(ic->bound.start.row, first.row - 1);
    ic->place = {
        gcanvas->top_left_px.col + scg_colrow_distance_get(ic->scg, true, first.col, col),
        gcanvas->top_left_px.row + scg_colrow_distance_get(ic->scg, false, first.row, row),
        std::max(0, scg_colrow_distance_get(ic->scg, true, col, std::min(ic->bound.end.col, last.col + 1) + 1)),
        std::max(0, scg_colrow_distance_get(ic->scg, false, row, std::min(ic->bound.end.row, last.row + 1) + 1))};
    const int extra = ic->style == ITEM_CURSOR_SELECTION ? 2 : 0;
    item->x1 = ic->place.x - 1;
    item->y1 = ic->place.y - 1;
    item->x2 = ic->place.x + ic->place.width + extra + 3;
    item->y2 = ic->place.y + ic->place.height + extra + 3;
    redraw_outline(ic);
    static_cast<OvCanvasItemClass *>(g_type_class_peek(ov_canvas_item_get_type()))->update(item, i2w_dx, i2w_dy, flags);
}

bool item_cursor_bound_set(ItemCursor *ic, const Range *bound)
{
    g_return_val_if_fail(ic != nullptr, false);
    g_return_val_if_fail(range_is_sane(bound), false);
    if (range_equal(&ic->bound, bound))
        return false;
    ic->bound = *bound;
    ov_canvas_item_request_update(ic);
    return true;
}

void item_cursor_reposition(ItemCursor *ic)
{
    ov_canvas_item_request_update(ic);
}

void item_cursor_set_visibility(ItemCursor *ic, bool visible)
{
    visible ? ov_canvas_item_show(ic) : ov_canvas_item_hide(ic);
}

// ---- Drawing

// Where the handle is that fills the neighbours: at the bottom, unless only the top can be seen.
static HandlePlace handle_place(const ItemCursor *ic)
{
    const QdlCanvas *gcanvas = gcanvas_of(ic);
    const int last = ic->bound.end.row, first = ic->bound.start.row;
    if (last <= gcanvas->last_whole.row)
        return HANDLE_AT_BOTTOM;
    if (const QdlCanvas *main = scg_pane(ic->scg, 0);
        gcanvas->pane->index >= 2 && main->top_left.row <= last && last <= main->last_whole.row)
        return HANDLE_AT_BOTTOM;
    return first < gcanvas->top_left.row    ? HANDLE_NONE
           : first == gcanvas->top_left.row ? HANDLE_AT_TOP_EDGE
                                            : HANDLE_AT_TOP;
}

static void lines(cairo_t *cr, std::initializer_list<GdkPoint> points)
{
    for (const GdkPoint &p : points)
        cairo_line_to(cr, p.x + 0.5, p.y + 0.5);
    cairo_stroke(cr);
}

// A frame that leaves a gap where the handle is; `out`: how far it lies outside the range.
static void frame(cairo_t *cr, const GdkRectangle &r, int out, HandlePlace handle)
{
    const int gap = handle == HANDLE_AT_BOTTOM || handle == HANDLE_AT_TOP ? 4 : 0;
    const int left = r.x - out, top = r.y - out, right = r.x + r.width + out, bottom = r.y + r.height + out;
    const int stop_x = r.x + r.width + 1 - gap;
    if (handle == HANDLE_AT_TOP || handle == HANDLE_AT_TOP_EDGE)
        lines(cr, {{right, r.y + 3}, {right, bottom}, {left, bottom}, {left, top}, {stop_x, top}});
    else
        lines(cr, {{right, r.y + r.height + 1 - gap}, {right, top}, {left, top}, {left, bottom}, {stop_x, bottom}});
}

static void draw_handle(cairo_t *cr, int x, int y, HandlePlace handle)
{
    if (handle == HANDLE_NONE)
        return;
    const int above = handle == HANDLE_AT_TOP_EDGE ? -1 : 2; // of the sheet's first visible row nothing is seen above
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_rectangle(cr, x - 3, y - above - 1, 7, above + 5);
    cairo_fill(cr);
    cairo_set_source_rgb(cr, 0, 0, 0);
    if (handle == HANDLE_AT_TOP_EDGE) {
        cairo_rectangle(cr, x - 2, y + 1, 2, 4);
        cairo_rectangle(cr, x + 1, y + 1, 2, 4);
    } else {
        for (const int dx : {-2, 1})
            for (const int dy : {-2, 1})
                cairo_rectangle(cr, x + dx, y + dy, 2, 2);
    }
    cairo_fill(cr);
}

// Black with white between, so that it is seen on every background.
static void draw_selection(ItemCursor *ic, cairo_t *cr, const GdkRectangle &r)
{
    const HandlePlace handle = handle_place(ic);
    ic->handle_at_top = handle == HANDLE_AT_TOP || handle == HANDLE_AT_TOP_EDGE;
    cairo_set_line_width(cr, 1);
    for (const int out : {0, 1, -1}) {
        cairo_set_source_rgb(cr, out == 0, out == 0, out == 0);
        frame(cr, r, out, handle);
    }
    const int corner = ic->handle_at_top ? r.y : r.y + r.height;
    draw_handle(cr, r.x + r.width, corner, handle);
}

static void draw_frame(const ItemCursor *ic, cairo_t *cr, const GdkRectangle &r)
{
    const int width = ic->style == ITEM_CURSOR_ANTED ? 2 : 3;
    const double shift = width % 2 ? 0.5 : 1;
    cairo_set_line_width(cr, width);
    cairo_rectangle(cr, r.x + shift, r.y + shift, r.width, r.height);
    static constexpr unsigned char checkers[] = {0x55, 0xaa, 0x55, 0xaa, 0x55, 0xaa, 0x55, 0xaa};
    static constexpr double dash = 4;
    switch (ic->style) {
    case ITEM_CURSOR_AUTOFILL:
    case ITEM_CURSOR_DRAG: {
        static const OwnedSurface stipple(paint_stipple_new(checkers, 8, 8));
        cairo_set_source_surface(cr, stipple.get(), 0, 0);
        cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_REPEAT);
        cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_NEAREST);
        break;
    }
    case ITEM_CURSOR_EXPR_RANGE:
        if (ic->color)
            gdk_cairo_set_source_rgba(cr, &*ic->color);
        break;
    default:
        cairo_set_source_rgb(cr, 0.78, 0.78, 0.78);
        cairo_stroke_preserve(cr);
        cairo_set_source_rgb(cr, 0.2, 0.2, 0.2);
        cairo_set_dash(cr, &dash, 1, ic->phase * dash);
    }
    cairo_stroke(cr);
}

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    auto *ic = static_cast<ItemCursor *>(item);
    const Range seen = {gcanvas_of(ic)->top_left, gcanvas_of(ic)->last_partial};
    if (!range_overlap(&seen, &ic->bound)) // it is beside the pane, or hidden beyond its edge
        return;
    cairo_rectangle_int_t area;
    cairo_region_get_extents(region, &area);
    // Frames can be millions of pixels long; what lies outside the area isn't drawn, but its dashes stay where they are.
    const int margin = 16;
    const int x0 = std::max(ic->place.x, ic->place.x + (area.x - margin - ic->place.x) / 8 * 8);
    const int y0 = std::max(ic->place.y, ic->place.y + (area.y - margin - ic->place.y) / 8 * 8);
    const int x1 = std::min(ic->place.x + ic->place.width, area.x + area.width + margin);
    const int y1 = std::min(ic->place.y + ic->place.height, area.y + area.height + margin);
    const GdkRectangle r = {x0, y0, std::max(x1 - x0, 0), std::max(y1 - y0, 0)};
    cairo_set_antialias(cr, CAIRO_ANTIALIAS_NONE);
    ic->style == ITEM_CURSOR_SELECTION ? draw_selection(ic, cr, r) : draw_frame(ic, cr, r);
}

static void march(ItemCursor *ic)
{
    static constexpr auto step = +[](void *data) -> gboolean {
        auto *ic = static_cast<ItemCursor *>(data);
        ic->phase = !ic->phase;
        redraw_outline(ic);
        return true;
    };
    ic->animation = Timer(150, step, ic);
}

// ---- Filling

// Where the data beside the range ends: the neighbours are filled up to there. The same with columns and rows exchanged.
static std::optional<int> fill_target(const Sheet *sheet, const Range &r, bool down)
{
    const int beyond = (down ? r.end.row : r.end.col) + 1;
    const auto is_empty = [&](int across, int along) {
        return down ? sheet_is_cell_empty(sheet, across, along) : sheet_is_cell_empty(sheet, along, across);
    };
    const auto jump = [&](int across) {
        return down ? sheet_find_boundary_vertical(sheet, across, r.end.row, across, 1, true)
                    : sheet_find_boundary_horizontal(sheet, r.end.col, across, across, 1, true);
    };
    const int first = down ? r.start.col : r.start.row, last = down ? r.end.col : r.end.row;
    const int limit_across = down ? SHEET_MAX_COLS : SHEET_MAX_ROWS,
              limit_along = down ? SHEET_MAX_ROWS : SHEET_MAX_COLS;
    if (beyond >= limit_along)
        return {};
    int guide = first - 1;
    if (guide < 0 || is_empty(guide, beyond))
        guide = last + 1;
    if (guide >= limit_across || is_empty(guide, beyond))
        return {};
    int target = jump(guide);
    if (target < beyond)
        return {};
    for (int across = first; across <= last; ++across) {
        int stop = jump(across);
        if (!is_empty(across, stop) && is_empty(across, stop - 1))
            --stop; // other data begins there
        target = std::min(target, stop);
    }
    return target < beyond ? std::nullopt : std::optional(target);
}

static void fill_along_neighbours(ItemCursor *ic, const Range &r, bool down)
{
    const Sheet *sheet = ic->scg->sheet;
    if (sheet_is_region_empty(sheet, &r))
        return;
    if (const auto target = fill_target(sheet, r, down))
        (void)cmd_autofill(ic->scg->wbc, ic->scg->sheet, false, r.start.col, r.start.row, width_of(r), height_of(r),
                           down ? r.end.col : *target, down ? *target : r.end.row, false);
}

static void follow(ItemCursor *ic, const Range &bound, int col, int row)
{
    scg_make_cell_visible(ic->scg, col, row, false, true);
    if (scg_special_cursor_bound_set(ic->scg, &bound))
        ov_canvas_update_now(ic->canvas);
}

// The frame grows towards the pointer, on the side where that is farther away, by whole copies of the source.
static bool fill_to(QdlCanvas *, int col, int row, void *data)
{
    auto *ic = static_cast<ItemCursor *>(data);
    const Range source = ic->fill_source;
    Range bound = source;
    const auto grow = [](int *start, int *end, int to, int step) {
        if (to < *start)
            *start -= step * ((*start - to) / step);
        else if (to > *end)
            *end += step * ((to - *end) / step);
    };
    const int h = std::max(col - source.end.col, source.start.col - col),
              v = std::max(row - source.end.row, source.start.row - row);
    if (v > h) {
        grow(&bound.start.row, &bound.end.row, row, ic->fill_row_step);
        col = std::clamp(col, source.start.col, source.end.col);
    } else {
        grow(&bound.start.col, &bound.end.col, col, ic->fill_col_step);
        row = std::clamp(row, source.start.row, source.end.row);
    }
    follow(ic, bound, col, row);
    return false;
}

static void tip_destroy(ItemCursor *ic)
{
    if (GtkWidget *tip = std::exchange(ic->tip, nullptr))
        gtk_widget_destroy(gtk_widget_get_toplevel(tip));
}

static void drag_end(ItemCursor *ic, guint32 time)
{
    qdl_canvas_slide_stop(gcanvas_of(ic));
    qdl_simple_canvas_ungrab(ic, time);
    tip_destroy(ic);
    wbcg_set_status_text(scg_get_wbcg(ic->scg), "");
}

static void fill_dropped(ItemCursor *ic, const GdkEventButton *event)
{
    SheetControlGUI *scg = ic->scg;
    const Range bound = ic->bound, source = ic->fill_source;
    drag_end(ic, event->time);
    const bool inverse = bound.start.col < source.start.col || bound.start.row < source.start.row;
    const bool count_on = event->state & GDK_CONTROL_MASK;
    scg_special_cursor_stop(scg);
    if (!range_equal(&bound, &source))
        (void)cmd_autofill(scg->wbc, scg->sheet, count_on, bound.start.col, bound.start.row, width_of(source),
                           height_of(source), bound.end.col, bound.end.row, inverse);
}

// ---- Moving and copying

static bool move_to(QdlCanvas *, int col, int row, void *data)
{
    auto *ic = static_cast<ItemCursor *>(data);
    const int w = width_of(ic->bound), h = height_of(ic->bound);
    const int left = std::clamp(col - ic->grab_col, 0, SHEET_MAX_COLS - w);
    const int top = std::clamp(row - ic->grab_row, 0, SHEET_MAX_ROWS - h);
    const Range bound = {{left, top}, {left + w - 1, top + h - 1}};
    if (!ic->tip)
        ic->tip = quadrel_create_tooltip();
    gtk_label_set_text(GTK_LABEL(ic->tip), range_name(&bound));
    quadrel_position_tooltip(ic->tip, true);
    gtk_widget_show_all(gtk_widget_get_toplevel(ic->tip));
    follow(ic, bound, col, row);
    return false;
}

namespace
{

enum DropAction {
    DROP_CANCEL = 1,
    DROP_MOVE,
    DROP_COPY,
    DROP_COPY_FORMATS,
    DROP_COPY_VALUES,
    DROP_SHIFT_DOWN_COPY,
    DROP_SHIFT_RIGHT_COPY,
    DROP_SHIFT_DOWN_MOVE,
    DROP_SHIFT_RIGHT_MOVE
};

// The frame stays where the cells were dropped until it is decided what becomes of them.
struct Drop {
    Ref<SheetControlGUI> scg;
    Range target;

    ~Drop()
    {
        if (scg->pane[0].is_active && scg->pane[0].cursor.special)
            scg_special_cursor_stop(scg.get());
    }
    bool may_overwrite() const;
    void run(int action) const;
};

bool Drop::may_overwrite() const
{
    return sv_is_region_empty_or_selected(scg->view, &target) ||
           quadrel_dialog_question_yes_no(wbcg_toplevel(scg_get_wbcg(scg.get())),
                                          _("The cells dragged will overwrite the contents of the\n"
                                            "existing cells in that range.  Do you want me to replace\n"
                                            "the contents in this region?"),
                                          true);
}

void Drop::run(int action) const
{
    if (action == DROP_CANCEL || !scg->wbc || !scg->view || !may_overwrite())
        return;
    if (action > DROP_COPY_VALUES) {
        g_warning("Operation not yet implemented.");
        return;
    }
    const bool moves = action == DROP_MOVE;
    if (!(moves ? sv_selection_cut(scg->view, scg->wbc) : sv_selection_copy(scg->view, scg->wbc)))
        return;
    const PasteTarget pt = {scg->sheet, target,
                            action == DROP_COPY_FORMATS  ? PASTE_FORMATS
                            : action == DROP_COPY_VALUES ? PASTE_AS_VALUE
                                                         : PASTE_ALL};
    cmd_paste(scg->wbc, &pt);
}

} // namespace

static void moved_dropped(ItemCursor *ic, const GdkEventButton *event)
{
    SheetControlGUI *scg = ic->scg;
    drag_end(ic, event->time);
    const auto drop = std::make_shared<Drop>(Ref<SheetControlGUI>::share(scg), ic->bound);
    const Range *source = selection_first_range(scg->view, nullptr, nullptr);
    if (source && !range_equal(source, &ic->fill_source)) // an undo has selected other cells meanwhile
        return;
    if (source && range_equal(source, &drop->target)) {
        if (event->button == 3) // the hand wasn't steady
            scg_context_menu(scg, reinterpret_cast<const GdkEvent *>(event), false, false);
        return;
    }
    if (event->button != 3) {
        drop->run(event->state & GDK_CONTROL_MASK ? DROP_COPY : DROP_MOVE);
        return;
    }
    static const std::vector<PopupMenuElement> elements = {
        {N_("_Move"), nullptr, 0, 0, DROP_MOVE},
        {N_("_Copy"), "gtk-copy", 0, 0, DROP_COPY},
        {N_("Copy _Formats"), nullptr, 0, 0, DROP_COPY_FORMATS},
        {N_("Copy _Values"), nullptr, 0, 0, DROP_COPY_VALUES},
        {"", nullptr, 0, 0, 0},
        {N_("Shift _Down and Copy"), nullptr, 0, 1, DROP_SHIFT_DOWN_COPY},
        {N_("Shift _Right and Copy"), nullptr, 0, 1, DROP_SHIFT_RIGHT_COPY},
        {N_("Shift Dow_n and Move"), nullptr, 0, 1, DROP_SHIFT_DOWN_MOVE},
        {N_("Shift Righ_t and Move"), nullptr, 0, 1, DROP_SHIFT_RIGHT_MOVE},
        {"", nullptr, 0, 0, 0},
        {N_("C_ancel"), nullptr, 0, 0, DROP_CANCEL},
    };
    quadrel_create_popup_menu(
        elements,
        [drop](const PopupMenuElement &element) {
            drop->run(element.index);
            return true;
        },
        0, 1, reinterpret_cast<const GdkEvent *>(event));
}

// ---- Events

// How far around the frame and its handle the pointer catches them: less in a small cell, which is to be reached, too.
static GdkPoint reach(const ItemCursor *ic, const GdkPoint &p, int most, int part)
{
    const QdlCanvas *gcanvas = gcanvas_of(ic);
    const auto size = [&](bool is_cols, int index) {
        return scg_colrow_distance_get(ic->scg, is_cols, index, index + 1);
    };
    return {std::min(size(true, qdl_canvas_find_col(gcanvas, p.x, nullptr)) / part, most),
            std::min(size(false, qdl_canvas_find_row(gcanvas, p.y, nullptr)) / part, most)};
}

static bool on_handle(const ItemCursor *ic, const GdkPoint &p)
{
    const auto [x, y, width, height] = ic->place;
    const GdkPoint near = reach(ic, p, 8, 2);
    return std::abs(p.x - (x + width)) <= near.x && std::abs(p.y - (ic->handle_at_top ? y : y + height)) <= near.y;
}

static bool on_frame(const ItemCursor *ic, const GdkPoint &p)
{
    const auto [x, y, width, height] = ic->place;
    const GdkPoint near = reach(ic, p, 4, 4);
    const auto within = [&](int dx, int dy) {
        return p.x >= x - dx && p.x <= x + width + dx && p.y >= y - dy && p.y <= y + height + dy;
    };
    return within(near.x, near.y) && !within(-near.x - 1, -near.y - 1);
}

static double point(OvCanvasItem *item, double, double, int cx, int cy, OvCanvasItem **actual_item)
{
    const auto *ic = static_cast<ItemCursor *>(item);
    const WorkbookControlGUI *wbcg = scg_get_wbcg(ic->scg);
    if (ic->style == ITEM_CURSOR_ANTED || ic->style == ITEM_CURSOR_EXPR_RANGE || !wbcg || wbcg_edit_get_guru(wbcg) ||
        wbcg_is_editing(wbcg))
        return G_MAXDOUBLE;
    if (!on_frame(ic, {cx, cy}) && !on_handle(ic, {cx, cy}))
        return G_MAXDOUBLE;
    *actual_item = item;
    return 0;
}

static GdkPoint pixel_at(const OvCanvasItem *item, double x, double y)
{
    GdkPoint p;
    ov_canvas_w2c(item->canvas, x, y, &p.x, &p.y);
    return {std::max(p.x, 0), std::max(p.y, 0)};
}

static constexpr GdkEventMask DRAG_EVENTS =
    GdkEventMask(GDK_POINTER_MOTION_MASK | GDK_BUTTON_RELEASE_MASK | GDK_BUTTON_PRESS_MASK);

// The drag begins: a frame of its own follows the pointer from here on. What was pressed decides what the drag does: the
// first motion of a quick hand can be reported far from there.
static void drag_begin(ItemCursor *ic, const GdkEventMotion *event)
{
    SheetControlGUI *scg = ic->scg;
    QdlCanvas *gcanvas = gcanvas_of(ic);
    const GdkPoint p = ic->press;
    const int button = std::exchange(ic->held_button, 0);
    const bool fills = button != 3 && on_handle(ic, p);
    qdl_simple_canvas_ungrab(ic, event->time);
    scg_special_cursor_start(scg, fills ? ITEM_CURSOR_AUTOFILL : ITEM_CURSOR_DRAG, button);

    ItemCursor *special = gcanvas->pane->cursor.special;
    const Range bound = ic->bound;
    special->held_button = button;
    special->fill_source = bound;
    if (!sheet_merge_get_overlap(scg->sheet, &bound).empty()) {
        special->fill_col_step = width_of(bound);
        special->fill_row_step = height_of(bound);
    }
    special->grab_col =
        std::clamp(qdl_canvas_find_col(gcanvas, p.x, nullptr) - bound.start.col, 0, width_of(bound) - 1);
    special->grab_row =
        std::clamp(qdl_canvas_find_row(gcanvas, p.y, nullptr) - bound.start.row, 0, height_of(bound) - 1);
    if (scg_special_cursor_bound_set(scg, &bound))
        ov_canvas_update_now(gcanvas);
    qdl_simple_canvas_grab(special, DRAG_EVENTS, nullptr, event->time);
    qdl_canvas_slide_init(gcanvas);
}

// The button went up where it went down. The frame lies half on its neighbours, and a click means what is below it.
static void clicked(ItemCursor *ic, GdkEvent *event)
{
    ic->clicked = ic->bound;
    if (!on_handle(ic, ic->press))
        item_grid_click(gcanvas_of(ic)->pane->grid_item, &event->button);
    if (event->button.button == 3) // which may also drag: then there is another menu where it ends
        scg_context_menu(ic->scg, event, false, false);
}

// What the double click began on counts: its first click may have moved the frame below the pointer, or away from it.
static void double_clicked(ItemCursor *ic, const GdkEventButton &event)
{
    if (ic->goes_on_from_cells)
        wbcg_edit_start(scg_get_wbcg(ic->scg), false, false);
    else if (event.button != 3)
        fill_along_neighbours(ic, ic->clicked.value_or(ic->bound), !(event.state & GDK_MOD1_MASK));
}

static gboolean selection_event(ItemCursor *ic, GdkEvent *event)
{
    const auto shape = [&](double x, double y) {
        qdl_widget_set_cursor_type(GTK_WIDGET(ic->canvas),
                                   on_handle(ic, pixel_at(ic, x, y)) ? GDK_CROSSHAIR : GDK_ARROW);
        return true;
    };
    const auto let_go = [&](guint32 time) {
        ic->held_button = 0;
        qdl_simple_canvas_ungrab(ic, time);
    };
    const GdkEventButton &button = event->button;
    switch (event->type) {
    case GDK_ENTER_NOTIFY:
        return shape(event->crossing.x, event->crossing.y);
    case GDK_MOTION_NOTIFY:
        if (!ic->held_button)
            return shape(event->motion.x, event->motion.y);
        if (const GdkPoint p = pixel_at(ic, event->motion.x, event->motion.y);
            std::abs(p.x - ic->press.x) > QDL_TREMBLE || std::abs(p.y - ic->press.y) > QDL_TREMBLE)
            drag_begin(ic, &event->motion);
        return true;
    case GDK_BUTTON_PRESS:
        if (button.button > 3)
            return false;
        if (ic->held_button)
            return true;
        ic->held_button = int(button.button);
        ic->press = pixel_at(ic, button.x, button.y);
        ic->goes_on_from_cells = std::exchange(gcanvas_of(ic)->pane->cells_pressed, false);
        wbcg_focus_cur_scg(scg_get_wbcg(ic->scg));
        qdl_simple_canvas_grab(ic, DRAG_EVENTS, nullptr, button.time);
        return true;
    case GDK_2BUTTON_PRESS:
        if (ic->held_button != int(button.button))
            return true;
        let_go(button.time);
        double_clicked(ic, button);
        return true;
    case GDK_BUTTON_RELEASE:
        if (ic->held_button == int(button.button)) {
            let_go(button.time);
            clicked(ic, event);
        }
        return true;
    default:
        return false;
    }
}

static gboolean drag_event(ItemCursor *ic, GdkEvent *event)
{
    const bool fills = ic->style == ITEM_CURSOR_AUTOFILL;
    switch (event->type) {
    case GDK_BUTTON_PRESS:
        return true;
    case GDK_MOTION_NOTIFY:
        qdl_canvas_handle_motion(gcanvas_of(ic), ic->canvas, &event->motion, QDL_SLIDE_HORIZONTAL | QDL_SLIDE_VERTICAL,
                                 fills ? fill_to : move_to, ic);
        return true;
    case GDK_BUTTON_RELEASE:
        if (int(event->button.button) == ic->held_button)
            fills ? fill_dropped(ic, &event->button) : moved_dropped(ic, &event->button);
        return true;
    case GDK_KEY_PRESS: // Escape, during the drag
        if (ic->canvas->grab_item != ic)
            return false;
        drag_end(ic, event->key.time);
        scg_special_cursor_stop(ic->scg);
        return true;
    default:
        return false;
    }
}

static gboolean event(OvCanvasItem *item, GdkEvent *event)
{
    auto *ic = static_cast<ItemCursor *>(item);
    switch (ic->style) {
    case ITEM_CURSOR_SELECTION:
        return selection_event(ic, event);
    case ITEM_CURSOR_AUTOFILL:
    case ITEM_CURSOR_DRAG:
        return drag_event(ic, event);
    default:
        return false;
    }
}

// ---- The item

GType item_cursor_get_type()
{
    static const GType type = object_class_register<ItemCursor, ItemCursorFields, OvCanvasItemClass>(
        "ItemCursor", ov_canvas_item_get_type(),
        [](OvCanvasItemClass *klass) {
            klass->update = update;
            klass->draw = draw;
            klass->point = point;
            klass->event = event;
            klass->destroy = [](OvCanvasItem *item) {
                static_cast<ItemCursor *>(item)->animation.stop();
                static_cast<OvCanvasItemClass *>(g_type_class_peek(ov_canvas_item_get_type()))->destroy(item);
            };
        },
        tip_destroy);
    return type;
}

ItemCursor *item_cursor_new(OvCanvasGroup *group, SheetControlGUI *scg, ItemCursorStyle style, int button,
                            const char *color)
{
    auto *ic = static_cast<ItemCursor *>(ov_canvas_item_new(group, item_cursor_get_type(), "visible", true, nullptr));
    ic->scg = scg;
    ic->style = style;
    ic->held_button = button;
    GdkRGBA parsed;
    if (color && gdk_rgba_parse(&parsed, color))
        ic->color = parsed;
    if (style == ITEM_CURSOR_ANTED)
        march(ic);
    return ic;
}
