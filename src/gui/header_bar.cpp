/*
 * Draws the bar of column or row names beside the cells and turns presses on it into selecting,
 * sizing, folding of outlines and the context menu. One item serves both directions: positions are
 * kept along and across the bar and swapped when they meet the canvas. item_bar_calc_size has to
 * run before the first drawing, as it makes the fonts and the depths that drawing and hit tests
 * use. A press starts either a selection, kept in `select_anchor`, or a sizing, kept in
 * `resize_index`; motion follows whichever is set, and release ends it. Sizes reach the sheet
 * through commands when a drag ends, while painting shows the size under way.
 */
#include "gui/header_bar.h"

#include "base/text.h"
#include "core/command/cmd_colrow_size.h"
#include "core/command/cmd_group.h"
#include "core/prefs/prefs.h"
#include "core/sheet/colrow_store.h"
#include "core/value/cell_name.h"
#include "core/workbook/selection.h"
#include "gui/context_menu.h"
#include "gui/grid_canvas.h"
#include "gui/grid_objects.h"
#include "gui/range_selection.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"
#include "widgets/fields.h"
#include "widgets/images.h"
#include "widgets/tooltip.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

namespace
{
// Everything here goes along the bar, where the columns or rows follow each other, and across it.
struct ItemBarFields {
    QdlCanvas *gcanvas = nullptr;
    bool is_cols = false;
    Owned<PangoFontDescription, pango_font_description_free> normal_font, bold_font;
    int indent = 0;         // how deep the outline is, across the bar
    int thickness = 1;      // of the names below it
    // -1 when there is none. Of use for its sign; where the selection goes on from is left to
    // scg_colrow_select.
    int select_anchor = -1; // where a selection began that is being dragged

    // -1 when none is being sized. While it is set, paint takes `resize_size` in place of the
    // sheet's own size.
    int resize_index = -1; // its division was pressed
    // The size so far, and the pixel where the column or row begins: the line being dragged is at
    // their sum.
    int resize_size = 0, resize_origin = 0;
    bool guides_shown = false; // and is being dragged
    OwnedTip tip;
};
} // namespace

// The canvas item comes first because GObject expects an instance to begin with its parent's
// structure.
struct ItemBar : OvCanvasItem, ItemBarFields {};

static SheetControlGUI *scg_of(const ItemBar *ib)
{
    return ib->gcanvas->scg;
}

static const Sheet *sheet_of(const ItemBar *ib)
{
    return scg_of(ib)->sheet;
}

static const ColRowCollection &collection(const ItemBar *ib)
{
    return ib->is_cols ? sheet_of(ib)->cols : sheet_of(ib)->rows;
}

static int last_index(const ItemBar *ib)
{
    return colrow_count(ib->is_cols) - 1;
}

static const ColRowInfo *info_of(const ItemBar *ib, int index)
{
    return sheet_colrow_get_info(sheet_of(ib), index, ib->is_cols);
}

static int first_visible(const ItemBar *ib)
{
    return ib->is_cols ? ib->gcanvas->top_left.col : ib->gcanvas->top_left.row;
}

static int first_pixel(const ItemBar *ib)
{
    return ib->is_cols ? ib->gcanvas->top_left_px.col : ib->gcanvas->top_left_px.row;
}

// ---- Sizes

static int line_height(PangoContext *context, const PangoFontDescription *font)
{
    const Owned<PangoFontMetrics, pango_font_metrics_unref> metrics(
        pango_context_get_metrics(context, font, pango_language_from_string("C")));
    // Added in Pango's units and rounded once, so that two roundings do not add up to a pixel.
    return PANGO_PIXELS(pango_font_metrics_get_ascent(metrics.get()) + pango_font_metrics_get_descent(metrics.get()));
}

// So that the number of a standard row has room in it, however large the window's letters are.
static void limit_height(PangoContext *context, PangoFontDescription *font, const Sheet *sheet)
{
    constexpr double least = 12.75; // points: a person may make all rows lower than any letter
    // At 96 dpi and a zoom of 1, a default of 12.75 points gives 17 pixels, of which 16 are left
    // for the letters. A font 20 pixels high is then set to 16/20 of its size.
    const double row = std::max(sheet_row_get_default_size_pts(sheet), least) * sheet->last_zoom_factor_used *
                       qdl_app_display_dpi_get(false) / 72;
    const double room = row - 1; // the line's
    if (const int height = line_height(context, font); height > room)
        pango_font_description_set_size(font, int(pango_font_description_get_size(font) * room / height));
}

int item_bar_calc_size(ItemBar *ib)
{
    const Sheet *sheet = sheet_of(ib);
    const double zoom = sheet->last_zoom_factor_used;
    PangoContext *context = gtk_widget_get_pango_context(GTK_WIDGET(ib->canvas));
    // It measures at the screen's resolution; the letters grow and shrink with the rows, which may have another.
    const double screen_dpi = pango_cairo_context_get_resolution(context);
    // A context without a resolution of its own reports a value that is not positive; then the
    // zoom alone counts.
    const double letters = zoom * (screen_dpi > 0 ? 72 * qdl_app_dpi_to_pixels() / screen_dpi : 1);
    ib->normal_font.reset(pango_font_description_copy(wbcg_get_font_desc(scg_get_wbcg(scg_of(ib)))));
    pango_font_description_set_size(ib->normal_font.get(),
                                    int(pango_font_description_get_size(ib->normal_font.get()) * letters));
    // Before the bold font is copied, so that both get the limited size.
    limit_height(context, ib->normal_font.get(), sheet);
    ib->bold_font.reset(pango_font_description_copy(ib->normal_font.get()));
    pango_font_description_set_weight(ib->bold_font.get(), PANGO_WEIGHT_BOLD);

    if (ib->is_cols) {
        // Measured with the bold font, in which selected names are drawn: the bar need not change
        // when the selection does.
        ib->thickness = line_height(context, ib->bold_font.get()) + 4;
    } else {
        // As many digits as the last row's name has, all of them eights: a last row named 65536
        // would be measured as 88888.
        const std::string widest(strlen(row_name(SHEET_MAX_ROWS - 1)), '8');
        ib->thickness = 10 + qdl_measure_string(context, ib->bold_font.get(), widest.c_str());
    }
    const int level = sheet->display_outlines ? collection(ib).max_outline_level : 0;
    const double scale = zoom * qdl_app_display_dpi_get(ib->is_cols) / 72;
    // At a zoom of 1 and 96 dpi the scale is 4/3; two levels then give 14 * 3 * 4/3 + 5.5, cut to
    // 61. There is one strip more than there are levels, for the button that folds the deepest
    // one. The layout has changed even if the sum has not, hence the request for an update.
    ib->indent = level > 0 ? int(14 * (level + 1) * scale + 5 + 0.5) : 0;
    ov_canvas_item_request_update(ib);
    return ib->indent + ib->thickness;
}

const PangoFontDescription *item_bar_normal_font(const ItemBar *ib)
{
    return ib->normal_font.get();
}

int item_bar_indent(const ItemBar *ib)
{
    return ib->indent;
}

int item_bar_group_size(const ItemBar *ib, int max_outline)
{
    // The inverse of the indent in item_bar_calc_size: with an indent of 61 and two levels, 59 / 3
    // gives strips of 19 pixels. If the sheet has levels but does not display them, the indent is
    // 0 and the result is 0 or -1, so callers have to test for a positive size before they divide
    // by it or draw.
    return max_outline > 0 ? (ib->indent - 2) / (max_outline + 1) : 0;
}

static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    const auto *ib = static_cast<ItemBar *>(item);
    // The bar has no end of its own. Half of the largest int leaves room for adding to it.
    const int depth = ib->indent + ib->thickness, length = G_MAXINT / 2;
    item->x1 = item->y1 = 0;
    item->x2 = ib->is_cols ? length : depth;
    item->y2 = ib->is_cols ? depth : length;
    object_parent_class<ItemBar, OvCanvasItemClass>()->update(item, i2w_dx, i2w_dy, flags);
}

// ---- Drawing

namespace
{

struct Place { // along the bar, across it
    double along, across, length, depth;
};

class BarPainter {
public:
    // The style context is the widget's own: it is saved here and put back by the destructor, so
    // painters must not outlive the drawing they were made for.
    BarPainter(ItemBar *ib, cairo_t *cr) : ib(ib), cr(cr), style(gtk_widget_get_style_context(GTK_WIDGET(ib->canvas)))
    {
        gtk_style_context_save(style);
        text = color("theme_fg_color", {0.2, 0.2, 0.2, 1});
        back = color("theme_bg_color", {0.93, 0.93, 0.93, 1});
        line = color("borders", {0.7, 0.7, 0.7, 1});
        tint = color("theme_selected_bg_color", {0.2, 0.5, 0.9, 1});
    }
    ~BarPainter() { gtk_style_context_restore(style); }
    void paint(int end);

private:
    GdkRGBA color(const char *name, GdkRGBA otherwise) const
    {
        // A theme need not define these names; then the given colour is used.
        GdkRGBA found;
        return gtk_style_context_lookup_color(style, name, &found) ? found : otherwise;
    }
    ColRowSelectionType selection(int index) const;
    void rectangle(const Place &place) const;
    void point(double along, double across) const;
    void cell(ColRowSelectionType state, const char *name, const Place &place, bool marked) const;
    void outline(int index, const Place &place, int before, int next) const;
    void button(double along, double across, int size, bool collapsed) const;

    ItemBar *ib;
    cairo_t *cr;
    GtkStyleContext *style;
    GdkRGBA text, back, line, tint;
};

ColRowSelectionType BarPainter::selection(int index) const
{
    const SheetControlGUI *scg = scg_of(ib);
    // While objects are selected or edited, the bar does not show the cells' selection.
    if (scg_is_among_objects(scg))
        return COL_ROW_NO_SELECTION;
    return ib->is_cols ? sv_selection_col_type(scg->view, index) : sv_selection_row_type(scg->view, index);
}

void BarPainter::rectangle(const Place &p) const
{
    ib->is_cols ? cairo_rectangle(cr, p.along, p.across, p.length, p.depth)
                : cairo_rectangle(cr, p.across, p.along, p.depth, p.length);
}

void BarPainter::point(double along, double across) const
{
    // With no current point cairo begins a new path here, so the first call after a stroke only
    // sets where the line starts.
    ib->is_cols ? cairo_line_to(cr, along, across) : cairo_line_to(cr, across, along);
}

// The more of the column or row is selected, the more it is tinted.
void BarPainter::cell(ColRowSelectionType state, const char *name, const Place &place, bool marked) const
{
    const Place inside = {place.along + 1, place.across, place.length, place.depth}; // its first pixel is a line's
    gdk_cairo_set_source_rgba(cr, &back);
    rectangle(inside);
    cairo_fill(cr);
    if (state != COL_ROW_NO_SELECTION) {
        cairo_set_source_rgba(cr, tint.red, tint.green, tint.blue, state == COL_ROW_FULL_SELECTION ? 0.55 : 0.25);
        rectangle(inside);
        cairo_fill(cr);
    }
    gdk_cairo_set_source_rgba(cr, &line); // goes on between the cells
    // On the first pixel after this cell, which is why `inside` leaves out its own first one: the
    // line drawn by the cell before stays.
    rectangle({place.along + place.length, place.across, 1, place.depth});
    if (sheet_of(ib)->hide_grid) // which else has a line there
        rectangle({place.along, place.across + place.depth - 1, place.length, 1});
    cairo_fill(cr);

    const Ref layout(gtk_widget_create_pango_layout(GTK_WIDGET(ib->canvas), name));
    pango_layout_set_font_description(layout.get(),
                                      state == COL_ROW_NO_SELECTION ? ib->normal_font.get() : ib->bold_font.get());
    int width, height;
    pango_layout_get_pixel_size(layout.get(), &width, &height);
    const int room_x = int(ib->is_cols ? place.length : place.depth),
              room_y = int(ib->is_cols ? place.depth : place.length);
    cairo_save(cr);
    // A name wider than its column is cut at both sides alike, as the centring below then begins
    // before the cell.
    rectangle(place);
    cairo_clip(cr);
    if (marked) // a row that passed a filter
        gdk_cairo_set_source_rgba(cr, &tint);
    else
        gdk_cairo_set_source_rgba(cr, &text);
    cairo_move_to(cr, (ib->is_cols ? place.along : place.across) + (room_x - width) / 2,
                  (ib->is_cols ? place.across : place.along) + (room_y - height) / 2);
    pango_cairo_show_layout(cr, layout.get());
    cairo_restore(cr);
    cairo_new_path(cr); // the text leaves a point, from which the outline would begin
}

void BarPainter::button(double along, double across, int size, bool collapsed) const
{
    gdk_cairo_set_source_rgba(cr, &line);
    cairo_set_line_width(cr, 1);
    // Half a pixel in, a line one pixel wide fills whole pixels instead of blurring over two.
    rectangle({along + 0.5, across + 0.5, size - 1.0, size - 1.0});
    cairo_stroke(cr);
    if (size < 10) // no room for a sign
        return;
    gdk_cairo_set_source_rgba(cr, &text);
    // `size / 2` is a division of integers, so that the bars begin on whole pixels: a button of 15
    // has its middle at 7, and the sign's bar is 9 by 2 pixels, from 3 and from 6.
    const double x = ib->is_cols ? along : across, y = ib->is_cols ? across : along, middle = size / 2;
    cairo_rectangle(cr, x + 3, y + middle - 1, size - 6, 2);
    if (collapsed)
        cairo_rectangle(cr, x + middle - 1, y + 3, 2, size - 6);
    cairo_fill(cr);
}

// A bracket for each level that the column or row is in, open towards its cells at the end with the button. `before` and `next`:
// the levels of its neighbours.
void BarPainter::outline(int index, const Place &place, int before, int next) const
{
    // Also ends here when outlines are not displayed, as the strip's size is then not positive.
    const int group = item_bar_group_size(ib, collection(ib).max_outline_level), tick = std::min(group, 4);
    if (tick < 1)
        return;
    // With strips of 19 pixels the first bracket runs at 3, the second at 22, the third at 41.
    const int base = int(group * 0.2), level = int(info_of(ib, index)->outline_level);
    const bool at_end = ib->is_cols ? sheet_of(ib)->outline_symbols_right : sheet_of(ib)->outline_symbols_below;
    const double start = place.along, end = place.along + place.length, middle = start + int(place.length) / 2;

    gdk_cairo_set_source_rgba(cr, &text);
    cairo_set_line_width(cr, 2);
    double across = base;
    for (int i = 1; i <= level; ++i, across += group) {
        // The bracket closes at the end away from the button. With buttons after the group that is
        // its first column: for levels 0, 1, 2, 1 the second closes level 1, and the third runs on
        // through level 1 and closes level 2. With buttons in front, the level that follows
        // decides instead.
        if (at_end ? i > before : next < i) {
            point(at_end ? end : start, across);
            point(middle, across);
            point(middle, across + tick);
        } else {
            // The first visible one begins a pixel earlier, so that the bracket reaches the edge
            // when it comes from outside.
            point(start - (index == first_visible(ib) ? 1 : 0), across);
            point(end, across);
        }
        cairo_stroke(cr);
    }

    if (const int end_of_group = group_with_button_at(sheet_of(ib), ib->is_cols, index); end_of_group >= 0) {
        // No larger than the strip, the cell or 15 pixels. Small ones are moved further across, by
        // what they lack of 6.
        const int size = std::min({group, int(place.length), 15});
        button(at_end ? start : end - size, level * group + 2 + std::max(6 - size, 0), size,
               info_of(ib, end_of_group)->hidden);
    } else if (level > 0) {
        // The loop has left `across` one strip beyond the last bracket: a short mark there stands
        // for a member of the deepest group.
        point(middle, across);
        point(middle, across + tick);
        cairo_stroke(cr);
    }
}

void BarPainter::paint(int end)
{
    gdk_cairo_set_source_rgba(cr, &back);
    cairo_paint(cr);
    int index = first_visible(ib);
    // The neighbour's level counts even when it is hidden or scrolled away; otherwise a bracket
    // would close at the edge of the view as if the group began there.
    int before = index > 0 ? int(info_of(ib, index - 1)->outline_level) : 0;
    for (int along = first_pixel(ib); index <= last_index(ib) && along <= end; ++index) {
        const ColRowInfo *info = info_of(ib, index);
        if (info->is_seen()) {
            // While a line is dragged the cell is shown in its new size and those after it move
            // along, although the sheet is still unchanged.
            const int size = index == ib->resize_index ? ib->resize_size : info->size_pixels;
            const Place place = {double(along), double(ib->indent), double(size), double(ib->thickness)};
            cell(selection(index), ib->is_cols ? col_name(index) : row_name(index), place, info->in_filter);
            outline(index, place, before, index < last_index(ib) ? int(info_of(ib, index + 1)->outline_level) : 0);
            along += size;
        }
        // Done for hidden ones, too, as the next one is compared with its true neighbour.
        before = int(info->outline_level);
    }
}

} // namespace

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    auto *ib = static_cast<ItemBar *>(item);
    cairo_rectangle_int_t area;
    cairo_region_get_extents(region, &area);
    g_return_if_fail(ib->normal_font != nullptr);
    // Just the far edge of the region matters: painting begins at the first visible column or row,
    // because positions are summed up from there.
    BarPainter(ib, cr).paint(ib->is_cols ? area.x + area.width : area.y + area.height);
}

// ---- The pointer

namespace
{

struct Hit {
    int index = -1;        // none there
    bool division = false; // the pointer is on the line after it, by which it is sized
    int end = 0;           // where that line is
};

} // namespace

static Hit hit_test(const ItemBar *ib, int along)
{
    const WorkbookControlGUI *wbcg = scg_get_wbcg(scg_of(ib));
    // While a dialog or a formula may take a range, no division is reported, so that a press near
    // a line picks the column instead of sizing it.
    const bool can_resize = wbcg && !wbcg_edit_get_guru(wbcg) && !wbcg_rangesel_possible(wbcg);
    int before = first_visible(ib) - 1, total = first_pixel(ib);
    // The line at the very start of the bar belongs to the last one seen before it, which may be
    // several indexes back when some are hidden.
    while (before >= 0 && !info_of(ib, before)->is_seen())
        --before;
    for (int index = before + 1; index <= last_index(ib); ++index) {
        const ColRowInfo *info = info_of(ib, index);
        if (!info->is_seen())
            continue;
        const int start = total, size = info->size_pixels;
        total += size;
        if (along >= total) {
            before = index;
            continue;
        }
        // A size of 20 gives a reach of 4: the last 3 pixels size this one, and the first 4 the
        // one before. A size of 8 gives 2, which leaves pixels 2 to 6 for pressing.
        const int reach = std::clamp(size / 4, 1, 4); // the middle of a low row is to be pressed, too
        if (can_resize && total - along < reach)
            return {index, true, total};
        // Hidden ones in between add no pixels, so this start is also where the one before ends.
        if (can_resize && before >= 0 && along - start < reach)
            return {before, true, start};
        return {index, false, total};
    }
    // Beyond the last one, a few pixels still belong to its line; further out nothing is hit.
    return can_resize && along - total < 4 ? Hit{before, true, total} : Hit{};
}

// The pointer's place, along the bar and across it, in canvas pixels.
static std::pair<int, int> place_of(const ItemBar *ib, double world_x, double world_y)
{
    int x, y;
    ov_canvas_w2c(ib->canvas, world_x, world_y, &x, &y);
    return ib->is_cols ? std::pair(x, y) : std::pair(y, x);
}

static GdkCursorType resize_shape(const ItemBar *ib)
{
    return ib->is_cols ? GDK_SB_H_DOUBLE_ARROW : GDK_SB_V_DOUBLE_ARROW;
}

static void set_cursor(const ItemBar *ib, double x, double y)
{
    const auto [along, across] = place_of(ib, x, y);
    // Over the outline the pointer keeps its usual shape, since a press there folds levels.
    const bool resizes = across >= ib->indent && hit_test(ib, along).division;
    qdl_widget_set_cursor_type(GTK_WIDGET(ib->canvas), resizes ? resize_shape(ib) : GDK_LEFT_PTR);
}

static void grab(ItemBar *ib, GdkCursorType shape, guint32 time)
{
    const Ref cursor(gdk_cursor_new_for_display(gtk_widget_get_display(GTK_WIDGET(ib->canvas)), shape));
    qdl_simple_canvas_grab(ib, GdkEventMask(GDK_POINTER_MOTION_MASK | GDK_BUTTON_RELEASE_MASK), cursor.get(), time);
}

// ---- Sizing

static void tip_update(const ItemBar *ib)
{
    // Undoes the zoom and the resolution: 64 pixels at a zoom of 1 and 96 dpi are 48 points.
    const double points =
        ib->resize_size / sheet_of(ib)->last_zoom_factor_used * 72 / qdl_app_display_dpi_get(!ib->is_cols);
    gtk_label_set_text(GTK_LABEL(ib->tip.get()),
                       text_printf(ib->is_cols ? _("Width: %.2f pts (%d pixels)") : _("Height: %.2f pts (%d pixels)"),
                                   points, ib->resize_size)
                           .c_str());
}

static void resize_begin(ItemBar *ib, const Hit &hit)
{
    // Nothing is grabbed yet and no guides are shown: a press without motion must leave the size
    // as it is. The size is set before the tip is made, which reads it.
    ib->resize_index = hit.index;
    ib->resize_size = info_of(ib, hit.index)->size_pixels;
    // Fixed for the whole drag, so that the new size is simply the pointer's place less this.
    ib->resize_origin = hit.end - ib->resize_size;
    if (!ib->tip) {
        ib->tip.reset(quadrel_create_tooltip());
        tip_update(ib);
        quadrel_position_tooltip(ib->tip.get(), ib->is_cols);
        gtk_widget_show_all(gtk_widget_get_toplevel(ib->tip.get()));
    }
}

static void resize_move(ItemBar *ib, int along, guint32 time)
{
    SheetControlGUI *scg = scg_of(ib);
    // The first motion makes the press a drag; from here on `guides_shown` tells release and the
    // key handler that there is a grab to end.
    if (!ib->guides_shown) {
        ib->guides_shown = true;
        scg_colrow_resize_start(scg, ib->is_cols, ib->resize_index);
        grab(ib, resize_shape(ib), time);
    }
    const ColRowInfo *info = info_of(ib, ib->resize_index);
    // One pixel must remain between the margins. With margins of 2 and 2 the least is 5, even if
    // the pointer is dragged back beyond the start.
    const int least = int(info->margin_a + info->margin_b) + 1;
    ib->resize_size = std::max(along - ib->resize_origin, least);
    tip_update(ib);
    scg_colrow_resize_move(scg, ib->is_cols, ib->resize_origin + ib->resize_size);
    ov_canvas_request_redraw(ib->canvas, 0, 0, G_MAXINT, G_MAXINT);
}

// All others get the size, too, when it is one of several that are wholly selected.
static void set_size(const ItemBar *ib, int index, int pixels)
{
    const SheetControlGUI *scg = scg_of(ib);
    if (sv_is_full_colrow_selected(scg->view, ib->is_cols, index))
        (void)workbook_cmd_resize_selected_colrow(scg->wbc, scg->sheet, ib->is_cols, pixels);
    else
        (void)cmd_resize_colrow(scg->wbc, scg->sheet, ib->is_cols, {{index, index}}, pixels);
}

// 0: nothing changes; -1: as its contents need.
static void resize_end(ItemBar *ib, int new_size)
{
    // Taken back before anything else, so a second call finds nothing to do. After a double press
    // has set the size, the release that follows ends here.
    const int index = std::exchange(ib->resize_index, -1);
    if (index < 0)
        return;
    if (std::exchange(ib->guides_shown, false))
        scg_colrow_resize_stop(scg_of(ib));
    ib->tip.reset();
    if (new_size != 0)
        set_size(ib, index, new_size);
    ov_canvas_request_redraw(ib->canvas, 0, 0, G_MAXINT, G_MAXINT);
}

// ---- Events

static bool extend_selection(QdlCanvas *gcanvas, int col, int row, void *data)
{
    const bool is_cols = static_cast<ItemBar *>(data)->is_cols;
    // Passed as if Shift were held, which makes it extend the selection that the press began.
    scg_colrow_select(gcanvas->scg, is_cols, is_cols ? col : row, GDK_SHIFT_MASK);
    return true;
}

static gboolean motion(ItemBar *ib, const GdkEventMotion *event)
{
    if (ib->resize_index >= 0)
        resize_move(ib, place_of(ib, event->x, event->y).first, event->time);
    else if (ib->select_anchor >= 0)
        qdl_canvas_handle_motion(ib->gcanvas, ib->canvas, event,
                                 ib->is_cols ? QDL_SLIDE_HORIZONTAL : QDL_SLIDE_VERTICAL, extend_selection, ib);
    else
        set_cursor(ib, event->x, event->y);
    return true;
}

static gboolean press(ItemBar *ib, const GdkEventButton *event)
{
    SheetControlGUI *scg = scg_of(ib);
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    const bool has_guru = wbcg_edit_get_guru(wbcg);
    const auto [along, across] = place_of(ib, event->x, event->y);
    // Tested before the cells are returned to, because a press on a division must not end the
    // waiting of a new object.
    const Hit hit = hit_test(ib, along);
    const bool makes_room = scg->new_object && hit.division; // which goes on waiting
    if (!has_guru && !makes_room)
        scg_leave_for_cells(scg);
    if (hit.index < 0)
        return false;
    if (across < ib->indent) {
        const int group = item_bar_group_size(ib, collection(ib).max_outline_level);
        // The strip that was pressed gives the depth, counted from 0: at 25 pixels across with
        // strips of 19 it is 1. What is being typed has to be stored first, as its cell may become
        // hidden; if that fails, nothing is folded.
        if (group > 0 && wbcg_edit_store_before_hiding(wbcg))
            (void)cmd_selection_outline_change(wbcg, ib->is_cols, hit.index, across / group);
    } else if (event->button == 3) {
        if (!has_guru) {
            // A press inside the selection keeps it, so that the menu works on several columns or
            // rows at once.
            if (!sv_is_colrow_selected(scg->view, hit.index, ib->is_cols))
                scg_colrow_select(scg, ib->is_cols, hit.index, event->state);
            scg_context_menu(scg, reinterpret_cast<const GdkEvent *>(event), ib->is_cols, !ib->is_cols);
        }
    } else if (hit.division) {
        resize_begin(ib, hit);
    } else if ((!has_guru || wbcg_edit_entry_redirect_p(wbcg)) &&
               scg_colrow_select(scg, ib->is_cols, hit.index, event->state) &&
               gtk_widget_get_mapped(GTK_WIDGET(ib->canvas))) { // the end of editing may show another page
        // Set when the selection has succeeded and the bar is still shown; otherwise motion would
        // drag a selection that was not begun.
        ib->select_anchor = hit.index;
        qdl_canvas_slide_init(ib->gcanvas);
        grab(ib, GDK_LEFT_PTR, event->time);
    }
    return true;
}

static gboolean release(ItemBar *ib, const GdkEventButton *event)
{
    qdl_canvas_slide_stop(ib->gcanvas);
    // Both are read before resize_end clears `guides_shown`, and the grab is released just where a
    // drag had taken one.
    const bool selected = std::exchange(ib->select_anchor, -1) >= 0, resized = ib->guides_shown;
    if (selected || resized)
        qdl_simple_canvas_ungrab(ib, event->time);
    if (selected) { // no more to come: the size gives way to the cell's name, and dialogs read what was picked
        wb_view_selection_desc(scg_of(ib)->view->wbv, true, nullptr);
        qdl_expr_entry_signal_update(wbcg_get_entry_logical(scg_get_wbcg(scg_of(ib))), true);
    }
    // A press without a drag passes 0: the tip goes and the size stays.
    if (ib->resize_index >= 0)
        resize_end(ib, resized ? ib->resize_size : 0);
    return true;
}

static gboolean event(OvCanvasItem *item, GdkEvent *event)
{
    auto *ib = static_cast<ItemBar *>(item);
    switch (event->type) {
    case GDK_KEY_PRESS: // Escape, while a border is dragged
        if (!ib->guides_shown)
            return false;
        qdl_simple_canvas_ungrab(ib, event->key.time);
        resize_end(ib, 0);
        return true;
    case GDK_ENTER_NOTIFY:
        set_cursor(ib, event->crossing.x, event->crossing.y);
        return true;
    case GDK_MOTION_NOTIFY:
        return motion(ib, &event->motion);
    case GDK_BUTTON_PRESS:
        return event->button.button <= 3 && press(ib, &event->button);
    case GDK_2BUTTON_PRESS:
        // The second press of the pair has already begun a sizing if it was on a line, and this
        // ends it with the size that the contents need. Elsewhere `resize_index` is -1 and the
        // call does nothing.
        if (event->button.button < 3)
            resize_end(ib, -1);
        return event->button.button <= 3;
    case GDK_BUTTON_RELEASE:
        return event->button.button <= 3 && release(ib, &event->button);
    default:
        return false;
    }
}

// ---- The item

GType item_bar_get_type()
{
    // Registered at the first call; later ones get the same type.
    static const GType type = object_class_register<ItemBar, ItemBarFields, OvCanvasItemClass>(
        "ItemBar", ov_canvas_item_get_type(), [](OvCanvasItemClass *klass) {
            klass->update = update;
            klass->draw = draw;
            klass->event = event;
            klass->point = [](OvCanvasItem *item, double, double, int, int, OvCanvasItem **actual_item) {
                *actual_item = item;
                // No distance: a point within the item's bounds counts as on it, including places
                // with no name.
                return 0.0;
            };
        });
    return type;
}

ItemBar *item_bar_new(OvCanvasGroup *group, QdlCanvas *gcanvas, bool is_col_header)
{
    // The item exists before it knows its pane or direction, so nothing that reads `gcanvas` may
    // run until both are set below. The fonts are still missing then; item_bar_calc_size makes
    // them.
    auto *ib = static_cast<ItemBar *>(ov_canvas_item_new(group, item_bar_get_type(), "visible", true, nullptr));
    ib->gcanvas = gcanvas;
    ib->is_cols = is_col_header;
    return ib;
}
