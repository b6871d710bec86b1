/*
 * Shows the text that is being typed on top of its cell, with a text cursor and blue frames around
 * the reference at that cursor. The text itself stays in the GtkEntry of the edit line: its
 * signals lead to text_changed, which asks the canvas for an update, and update lays the text out
 * and sizes the item. Drawing and clicks then rely on the layout, the box and the offsets that
 * were left by this. Positions come in three kinds, letters in the entry, bytes in the whole text
 * and bytes in the part that is laid out, and have to be converted between them.
 */
#include "gui/edit_item.h"

#include "core/formula/typed_text.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/style/fill_pattern.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/style/style_font.h"
#include "core/workbook/sheet_view.h"
#include "gui/grid_canvas.h"
#include "gui/grid_item.h"
#include "gui/grid_objects.h"
#include "gui/input_method.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"
#include "widgets/images.h"
#include "widgets/reference_span.h"

#include <algorithm>
#include <cmath>

using OwnedAttrs = Owned<PangoAttrList, pango_attr_list_unref>;

namespace
{

struct ItemEditFields {
    SheetControlGUI *scg = nullptr;
    CellPos pos = {};                    // the edited cell
    Owned<QdlStyle, mstyle_unref> style; // a copy of its style
    Ref<PangoLayout> layout;
    // Whoever takes an index from the layout adds this, and whoever asks the layout for a place
    // takes it away.
    size_t laid_out_from = 0; // the byte of the text with which the layout begins
    // A text that is higher than the editor: where the layout stands, and what is at the editor's upper edge.
    int text_y = 0;
    // Together with `top_y` this holds the view still from one layout to the next. It counts in
    // the whole text, so it stays valid when the layout begins elsewhere.
    size_t top = 0; // a byte of that line
    int top_y = 0;  // where the line begins
    bool cursor_shown = true;
    Timer blink;
    std::array<Weak<ItemCursor>, 4> ref_cursors; // around the reference at the text cursor, one for each pane
    bool highlights_disabled = false;
    Connection markup_changed, text_changed, cursor_moved;
};

} // namespace
struct ItemEdit : OvCanvasItem, ItemEditFields {};

static WorkbookControlGUI *wbcg_of(const ItemEdit *ie)
{
    return scg_get_wbcg(ie->scg);
}

static GtkEntry *entry_of(const ItemEdit *ie)
{
    return wbcg_get_entry(wbcg_of(ie));
}

static const QdlCanvas *gcanvas_of(const ItemEdit *ie)
{
    return reinterpret_cast<const QdlCanvas *>(ie->canvas);
}

// ---- The reference at the text cursor

static void highlight_end(ItemEdit *ie)
{
    for (Weak<ItemCursor> &cursor : ie->ref_cursors)
        if (ItemCursor *item = cursor.get()) {
            // Emptied first, so that nothing that runs during the destruction finds the dying item
            // here.
            cursor = nullptr;
            ov_canvas_item_destroy(reinterpret_cast<OvCanvasItem *>(item));
        }
}

static void highlight_update(ItemEdit *ie)
{
    if (ie->highlights_disabled)
        return;
    QdlExprEntry *entry = wbcg_of(ie)->edit_line.entry;
    Range r;
    Sheet *sheet;
    qdl_expr_expr_find_range(entry);
    // A reference to another sheet gets no frame: these panes don't show its cells.
    if (!qdl_expr_entry_get_rangesel(entry, &r, &sheet) || sheet != ie->scg->sheet) {
        highlight_end(ie);
        return;
    }
    // The pane's index is its place in the array. A frame is made when it is first needed, and
    // later ones just move it.
    scg_each_pane(ie->scg, [&](QdlPane *pane) {
        Weak<ItemCursor> &cursor = ie->ref_cursors[size_t(pane->index)];
        if (!cursor)
            cursor = item_cursor_new(ov_canvas_root(pane->gcanvas), ie->scg, ITEM_CURSOR_EXPR_RANGE, 0, "blue");
        item_cursor_bound_set(cursor.get(), &r);
    });
}

void item_edit_disable_highlight(ItemEdit *ie)
{
    g_return_if_fail(ie != nullptr);
    highlight_end(ie);
    // The flag stops highlight_update, not highlight_end, so frames can still be removed while it
    // is set.
    ie->highlights_disabled = true;
}

void item_edit_enable_highlight(ItemEdit *ie)
{
    g_return_if_fail(ie != nullptr);
    // This draws nothing yet: the frames come back with the next change of the text or move of its
    // cursor.
    ie->highlights_disabled = false;
}

// ---- Laying out

static PangoAttribute *over(PangoAttribute *attribute, guint start, guint end)
{
    attribute->start_index = start;
    attribute->end_index = end;
    return attribute;
}

// A proposal is shown after what was typed, in exchanged colours.
static void mark_proposal(const ItemEdit *ie, PangoAttrList *attributes, guint typed)
{
    const RGB16 text = mstyle_get_color(ie->style.get(), MSTYLE_COLOR_FORE)->color,
                back = mstyle_get_color(ie->style.get(), MSTYLE_COLOR_BACK)->color;
    // Up to G_MAXUINT means up to the end of the text, so the length of the proposal needn't be
    // known.
    pango_attr_list_insert(attributes,
                           over(pango_attr_background_new(text.red, text.green, text.blue), typed, G_MAXUINT));
    pango_attr_list_insert(attributes,
                           over(pango_attr_foreground_new(back.red, back.green, back.blue), typed, G_MAXUINT));
}

static OwnedAttrs attributes_of(const ItemEdit *ie, const std::string &text, const std::string &typed)
{
    const QdlCanvas *gcanvas = gcanvas_of(ie);
    // While the input method composes, its own attributes are used instead of the markup and the
    // style.
    if (gcanvas->preedit_chars > 0) {
        OwnedAttrs attributes(pango_attr_list_new());
        // The input method's place is counted in letters, Pango's in bytes: after two letters of
        // two bytes each, start 2 becomes byte 4.
        const char *start = g_utf8_offset_to_pointer(typed.c_str(), gcanvas->preedit_start);
        const char *end = g_utf8_offset_to_pointer(start, gcanvas->preedit_chars);
        if (gcanvas->preedit_attributes)
            pango_attr_list_splice(attributes.get(), gcanvas->preedit_attributes.get(), int(start - typed.c_str()),
                                   int(end - start));
        return attributes;
    }
    PangoAttrList *markup = wbcg_edit_get_markup(wbcg_of(ie), true);
    // The markup is copied, since the list is changed below and the edit still needs its own.
    OwnedAttrs attributes(markup ? pango_attr_list_copy(markup) : mstyle_generate_attrs_full(ie->style.get()));
    // The layout has the font that the cell is drawn with. It stands in where the cell's own isn't there.
    static constexpr auto is_own_family = +[](PangoAttribute *attribute, void *family) -> gboolean {
        return attribute->klass->type == PANGO_ATTR_FAMILY &&
               !strcmp(reinterpret_cast<PangoAttrString *>(attribute)->value, static_cast<char *>(family));
    };
    // The filter takes the matching attributes out and returns them as a new list, which is freed
    // at once. Other families, chosen for a part of the text, stay.
    OwnedAttrs(pango_attr_list_filter(attributes.get(), is_own_family,
                                      const_cast<char *>(mstyle_get_font_name(ie->style.get()))));
    if (text.size() > typed.size())
        mark_proposal(ie, attributes.get(), guint(typed.size()));
    // The attribute has no limits set, so the zoom applies to the whole text.
    pango_attr_list_insert_before(attributes.get(), pango_attr_scale_new(ie->scg->sheet->last_zoom_factor_used));
    return attributes;
}

// In the whole text.
static size_t cursor_index(const ItemEdit *ie)
{
    // GTK counts letters, Pango bytes. A proposal comes after the typed text, so the index holds
    // for the displayed text as well.
    const char *text = gtk_entry_get_text(entry_of(ie));
    return size_t(g_utf8_offset_to_pointer(text, gtk_editable_get_position(GTK_EDITABLE(entry_of(ie)))) - text);
}

// What can be seen of a text around its cursor, when a page has so many letters and lines: the page before the cursor, which
// stands in the last line that is shown, and the one after it. The part begins where it began `before` as long as it can: with
// another beginning its lines would break elsewhere, below the eyes of who clicks into it.
static std::pair<size_t, size_t> part_in_sight(const std::string &text, size_t cursor, size_t letters, size_t lines,
                                               size_t before)
{
    // Both go in steps of whole pages, so that the part doesn't shift with each letter. With pages
    // of 100, place 250 gives 100 to 400, and place 150 gives 0 to 300. A page must not be 0.
    const auto begin_of = [](size_t place, size_t page) { return place / page > 1 ? (place / page - 1) * page : 0; };
    const auto end_of = [](size_t place, size_t page) { return (place / page + 2) * page; };
    size_t start = begin_of(cursor, letters), end = std::min(end_of(cursor, letters), text.size());
    const size_t cursor_line = size_t(std::count(text.begin(), text.begin() + ptrdiff_t(cursor), '\n'));
    const size_t first_line = begin_of(cursor_line, lines), last_line = end_of(cursor_line, lines);
    // The limits in letters are narrowed to those in lines; `at` is the byte where a line begins.
    // Setting `end` to it also ends the loop in the next round.
    for (size_t line = 0, at = 0; at < end; ++line) {
        if (line == first_line)
            start = std::max(start, at);
        if (line == last_line)
            end = at;
        // Without another line break find returns npos, and adding 1 wraps that to 0.
        at = text.find('\n', at) + 1;
        if (at == 0)
            break;
    }
    // With pages of 100 letters and a beginning at 100, a cursor at 350 is 250 away and keeps it;
    // at 400 the distance is 300, and the part begins anew at 300. The first test also keeps
    // `before` within a text that has become shorter, which the counting relies on.
    if (before <= cursor && cursor - before < 3 * letters &&
        size_t(std::count(text.begin() + ptrdiff_t(before), text.begin() + ptrdiff_t(cursor), '\n')) < 3 * lines)
        start = before;
    // Bytes of the form 10xxxxxx continue a letter in UTF-8. A limit that falls within a letter
    // moves on to the next one, since Pango needs whole letters.
    const auto whole_letter = [&](size_t at) {
        while (at < text.size() && (text[at] & 0xc0) == 0x80)
            ++at;
        return at;
    };
    return {whole_letter(start), whole_letter(end)};
}

// Of a long text only what can be seen is laid out.
static void set_text(ItemEdit *ie)
{
    const std::string typed = gtk_entry_get_text(entry_of(ie)), text = wbcg_edit_get_display_text(wbcg_of(ie));
    PangoLayout *layout = ie->layout.get();
    int line_height;
    // An empty text without attributes gives the plain height of a line in the layout's font.
    pango_layout_set_attributes(layout, nullptr);
    pango_layout_set_text(layout, "", 0);
    pango_layout_get_pixel_size(layout, nullptr, &line_height);
    // This keeps the divisions below from a divisor of 0 and the page from growing huge with a
    // tiny font.
    line_height = std::max(line_height, 4);
    // Five letters are reckoned for each line height of width. A canvas of 800 by 600 pixels with
    // lines of 20 gives 201 columns and 31 lines, thus pages of 6231 letters.
    const int columns =
        gtk_widget_get_allocated_width(GTK_WIDGET(ie->canvas)) * 5 / line_height + 1; // of narrow letters
    const int lines = gtk_widget_get_allocated_height(GTK_WIDGET(ie->canvas)) / line_height + 1;
    const auto [start, end] =
        part_in_sight(text, cursor_index(ie), size_t(columns) * size_t(lines), size_t(lines), ie->laid_out_from);
    const OwnedAttrs attributes = attributes_of(ie, text, typed);
    // The attributes count from the beginning of the whole text, the layout from `start`. With a
    // start of 100, bytes 120 to 130 become 20 to 30.
    if (start > 0)
        pango_attr_list_update(attributes.get(), 0, int(start), 0);
    pango_attr_list_insert(attributes.get(), pango_attr_insert_hyphens_new(false)); // they would look typed
    pango_layout_set_text(layout, text.c_str() + start, int(end - start));
    pango_layout_set_attributes(layout, attributes.get());
    ie->laid_out_from = start;
}

// Of a byte of the whole text, in the layout.
static PangoRectangle place_of(const ItemEdit *ie, size_t byte)
{
    PangoRectangle place;
    // Both are made signed before the subtraction, which would wrap otherwise. A byte before the
    // laid out part gets the place of its first letter.
    pango_layout_index_to_pos(ie->layout.get(), std::max(int(byte) - int(ie->laid_out_from), 0), &place);
    pango_extents_to_pixels(&place, nullptr);
    return place;
}

// The text moves no further than it must.
static void keep_cursor_in_sight(ItemEdit *ie, int text_height)
{
    // Reads the box of the item, so layout has to set that first.
    const int height = int(ie->y2 - ie->y1) + 1;
    const PangoRectangle cursor = place_of(ie, cursor_index(ie));
    // First the line that was at the upper edge is put back where it was; then the text goes down
    // if the cursor would be above the editor.
    int y = std::max(ie->top_y - place_of(ie, ie->top).y, -cursor.y);
    // And up if the cursor would be below it. In an editor of 100 pixels, a cursor line at 180
    // with a height of 20 gives -100, which makes it the lowest line in sight.
    y = std::min(y, height - cursor.y - cursor.height);
    // No gap is left below a text that is higher than the editor, and a lower one stays at 0.
    ie->text_y = std::min(std::max(y, height - text_height), 0);
    // What is at the upper edge now is noted for the next time. `top_y` is negative when that line
    // is partly cut off.
    int index, trailing;
    pango_layout_xy_to_index(ie->layout.get(), 0, -ie->text_y * PANGO_SCALE, &index, &trailing);
    ie->top = ie->laid_out_from + size_t(index);
    ie->top_y = ie->text_y + place_of(ie, ie->top).y;
}

// The editor takes in the columns to the right, and then more lines, as the text needs them.
static void layout(ItemEdit *ie)
{
    const SheetControlGUI *scg = ie->scg;
    const QdlCanvas *gcanvas = gcanvas_of(ie);
    set_text(ie);
    pango_layout_set_wrap(ie->layout.get(), PANGO_WRAP_WORD_CHAR);
    // Without a width the lines don't wrap: this tells how much room the text would like to have.
    pango_layout_set_width(ie->layout.get(), -1);
    int width, height;
    pango_layout_get_pixel_size(ie->layout.get(), &width, &height);

    const ColRowInfo *info = sheet_col_get_info(scg->sheet, ie->pos.col);
    int col = ie->pos.col, row = ie->pos.row;
    int available = info->size_pixels - int(info->margin_a) - 1;
    // A text of 150 pixels in columns of 64 with a margin of 2 starts with 61, then has 125 and
    // 189: it takes in two more columns. The column after the last whole one may still be added.
    while (available < width && col <= gcanvas->last_whole.col && col < SHEET_MAX_COLS - 1) {
        ++col;
        available += scg_colrow_distance_get(scg, true, col, col + 1);
    }
    // In a merged cell the editor covers at least the whole of it, however short the text is.
    if (const Range *merged = sheet_merge_is_corner(scg->sheet, &ie->pos)) {
        col = std::max(col, merged->end.col);
        row = merged->end.row;
    }
    const int x1 = gcanvas->top_left_px.col + scg_colrow_distance_get(scg, true, gcanvas->top_left.col, ie->pos.col);
    const int y1 = gcanvas->top_left_px.row + scg_colrow_distance_get(scg, false, gcanvas->top_left.row, ie->pos.row);
    int x2 = x1 + scg_colrow_distance_get(scg, true, ie->pos.col, col + 1) - 1;
    const int edge = gcanvas->top_left_px.col + gtk_widget_get_allocated_width(GTK_WIDGET(ie->canvas));
    // No more room to the right: the text now wraps at the pane's edge, and its height is measured
    // again.
    if (x2 >= edge) {
        x2 = edge;
        // At least 1, since Pango takes a negative width for none at all and wouldn't wrap.
        pango_layout_set_width(ie->layout.get(), std::max(x2 - x1 + 1 - int(info->margin_a), 1) * PANGO_SCALE);
        pango_layout_get_pixel_size(ie->layout.get(), &width, &height);
    }
    const int cell_height = scg_colrow_distance_get(scg, false, ie->pos.row, row + 1) - 2;
    const int bottom = gcanvas->top_left_px.row + gtk_widget_get_allocated_height(GTK_WIDGET(ie->canvas)) - 1;
    // As high as the text, but not beyond the pane's bottom, and in any case as high as the cell.
    // A text of 60 pixels over a cell of 20 reaches 59 below y1 if the pane has room for it.
    ov_canvas_update_bbox(ie, x1, y1, x2, y1 + std::max(std::min(height - 1, bottom - y1), cell_height));
    keep_cursor_in_sight(ie, height);
}

static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    object_parent_class<ItemEdit, OvCanvasItemClass>()->update(item, i2w_dx, i2w_dy, flags);
    // The style is missing until item_edit_new has put it in; an update before that has nothing to
    // lay out.
    if (auto *ie = static_cast<ItemEdit *>(item); ie->style)
        layout(ie);
}

// ---- Drawing

static GdkPoint text_origin(const ItemEdit *ie)
{
    int height;
    pango_layout_get_pixel_size(ie->layout.get(), nullptr, &height);
    // Text that doesn't fit goes where keep_cursor_in_sight put it, and the alignment counts for
    // the rest: with 20 pixels to spare, the text moves down by 20 at the bottom, by 10 in the
    // centre and by 0 otherwise.
    const int room = int(ie->y2 - ie->y1) - height + 1;
    const StyleVAlignFlags align = mstyle_get_align_v(ie->style.get());
    const int down = room < 0 ? ie->text_y : align == VALIGN_BOTTOM ? room : align == VALIGN_CENTER ? room / 2 : 0;
    return {int(ie->x1) + int(sheet_col_get_info(ie->scg->sheet, ie->pos.col)->margin_a), int(ie->y1) + down};
}

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    const auto *ie = static_cast<ItemEdit *>(item);
    if (!quadrel_background_set_gc(ie->style.get(), cr, false))
        cairo_set_source_rgb(cr, 1, 1, 0.878); // pale yellow: this isn't in the cell yet
    cairo_rectangle(cr, ie->x1, ie->y1, ie->x2 - ie->x1, ie->y2 - ie->y1);
    cairo_fill(cr);
    // The clip keeps lines that were moved out of sight from being painted over the neighbouring
    // cells.
    cairo_rectangle(cr, ie->x1, ie->y1, ie->x2 - ie->x1 + 1, ie->y2 - ie->y1 + 1);
    cairo_clip(cr);
    const GdkPoint origin = text_origin(ie);
    rgb16_set_source(mstyle_get_color(ie->style.get(), MSTYLE_COLOR_FORE)->color, cr);
    cairo_move_to(cr, origin.x, origin.y);
    pango_cairo_show_layout(cr, ie->layout.get());
    if (!ie->cursor_shown)
        return;
    // Drawn after the text and in its colour, which is still the source, as a bar one pixel wide.
    const PangoRectangle place = place_of(ie, cursor_index(ie));
    cairo_rectangle(cr, origin.x + place.x, origin.y + place.y, 1, place.height);
    cairo_fill(cr);
}

// ---- Events

// The letter at a place of the canvas, or the next one in that line. False beside the line.
static bool find_letter(const ItemEdit *ie, int x, int y, int *index, int *trailing)
{
    // The height is held within the text, so a click above or below it means the first or last
    // line. The width isn't, which is how a place beside the line is told. Even then Pango sets
    // index and trailing to the nearest end, and press relies on that.
    const GdkPoint origin = text_origin(ie);
    int height;
    pango_layout_get_pixel_size(ie->layout.get(), nullptr, &height);
    return pango_layout_xy_to_index(ie->layout.get(), (x - origin.x) * PANGO_SCALE,
                                    std::clamp(y - origin.y, 0, std::max(height - 1, 0)) * PANGO_SCALE, index,
                                    trailing);
}

// The editor may cover more of other cells than its text does. Who clicks there means the cell where the formula lacks a
// reference, and otherwise the text, to go on with it.
static bool means_covered_cell(const ItemEdit *ie, int x, int y)
{
    const QdlCanvas *gcanvas = gcanvas_of(ie);
    const CellPos cell = {qdl_canvas_find_col(gcanvas, x, nullptr), qdl_canvas_find_row(gcanvas, y, nullptr)};
    const Range *merged = sheet_merge_is_corner(ie->scg->sheet, &ie->pos);
    // The edited cell itself, with all that is merged into it, belongs to the editor.
    if (merged ? range_contains(merged, cell.col, cell.row) : cell == ie->pos)
        return false;
    if (item_grid_makes_double_click(gcanvas->pane->grid_item, cell)) // the first click has put letters there
        return true;
    const WorkbookControlGUI *wbcg = wbcg_of(ie);
    // Three things must come together: the place is beside the text, a reference can be picked
    // now, and a dialog is open or the formula lacks a reference at its cursor.
    int index, trailing;
    return !find_letter(ie, x, y, &index, &trailing) && wbcg_rangesel_possible(wbcg) &&
           (wbcg_edit_get_guru(wbcg) || reference_is_missing(gtk_entry_get_text(entry_of(ie)),
                                                             gtk_editable_get_position(GTK_EDITABLE(entry_of(ie)))));
}

static double point(OvCanvasItem *item, double, double, int cx, int cy, OvCanvasItem **actual_item)
{
    // The largest distance tells the canvas that the item isn't hit, and the click goes to what
    // lies below; 0 is a hit.
    if (cx < item->x1 || cx >= item->x2 || cy < item->y1 || cy >= item->y2 ||
        means_covered_cell(static_cast<ItemEdit *>(item), cx, cy))
        return G_MAXDOUBLE;
    *actual_item = item;
    return 0;
}

// A click puts the text cursor there. What is being composed belongs to the text before.
static gboolean press(ItemEdit *ie, const GdkEventButton *event)
{
    int x, y, index, trailing;
    ov_canvas_w2c(ie->canvas, event->x, event->y, &x, &y);
    find_letter(ie, x, y, &index, &trailing);
    const char *text = gtk_entry_get_text(entry_of(ie)); // a proposal after it has no places of its own
    // The layout may show a proposal that the entry doesn't have: a click on it counts as one at
    // the end of what was typed.
    const size_t place = std::min(ie->laid_out_from + size_t(index), strlen(text));
    // Trailing counts the letters to go on from the index: on the right half of the third letter
    // the position is 2 + 1 = 3.
    int position = int(g_utf8_pointer_to_offset(text, text + place)) + trailing;
    auto *gcanvas = const_cast<QdlCanvas *>(gcanvas_of(ie));
    if (gcanvas->preedit_chars > 0) {
        // Start and length are taken before the composition ends, since that may shorten the text.
        // With a start of 4 and a length that falls from 10 to 9, a click at 7 becomes 6, but none
        // goes back beyond 4.
        const int start = gcanvas->preedit_start, length = gtk_entry_get_text_length(entry_of(ie));
        grid_composition_end(gcanvas);
        if (position > start) // an accent is gone
            position = std::max(position - (length - gtk_entry_get_text_length(entry_of(ie))), start);
    }
    gtk_editable_set_position(GTK_EDITABLE(entry_of(ie)), position);
    return true;
}

static gboolean event(OvCanvasItem *item, GdkEvent *event)
{
    auto *ie = static_cast<ItemEdit *>(item);
    // Other buttons aren't handled here.
    if (event->type == GDK_BUTTON_PRESS && event->button.button == 1)
        return press(ie, &event->button);
    if (event->type == GDK_ENTER_NOTIFY) {
        qdl_widget_set_cursor_type(GTK_WIDGET(ie->canvas), GDK_XTERM);
        return true;
    }
    return false;
}

// ---- The item

static void item_edit_end(ItemEdit *ie)
{
    highlight_end(ie);
    // An item can end before item_edit_new has given it its `scg`. The pointer's shape is set
    // anew, as the editor had changed it to the one for text.
    if (ie->scg && ie->scg->outer_table)
        scg_set_display_cursor(ie->scg);
}

GType item_edit_get_type()
{
    static const GType type = object_class_register<ItemEdit, ItemEditFields, OvCanvasItemClass>(
        "ItemEdit", ov_canvas_item_get_type(),
        [](OvCanvasItemClass *klass) {
            klass->update = update;
            klass->draw = draw;
            klass->point = point;
            klass->event = event;
        },
        item_edit_end);
    return type;
}

// Runs for a changed text, for a moved cursor, and once when the editor is made. A text that
// doesn't begin like an expression has no references to frame. The layout is asked for each time,
// since the cursor's move alone can shift what is in sight.
static void text_changed(ItemEdit *ie)
{
    if (qdl_expr_char_start_p(gtk_entry_get_text(entry_of(ie))))
        highlight_update(ie);
    else
        highlight_end(ie);
    ov_canvas_item_request_update(ie);
}

static void connect_entry(ItemEdit *ie)
{
    WorkbookControlGUI *wbcg = wbcg_of(ie);
    static constexpr auto changed = +[](void *, ItemEdit *ie) { text_changed(ie); };
    // A cursor that moves is shown at once, even if it was just blinked away. The signal passes
    // the property as well, hence one argument more than for the others.
    static constexpr auto moved = +[](void *, void *, ItemEdit *ie) {
        ie->cursor_shown = true;
        text_changed(ie);
    };
    // New markup can change the size of the text but not its references, so the frames are left
    // alone.
    static constexpr auto markup = +[](void *, ItemEdit *ie) { ov_canvas_item_request_update(ie); };
    ie->markup_changed = Connection(wbcg, "markup-changed", G_CALLBACK(markup), ie);
    ie->text_changed = Connection(wbcg->edit_line.entry, "changed", G_CALLBACK(changed), ie);
    ie->cursor_moved = Connection(entry_of(ie), "notify::cursor-position", G_CALLBACK(moved), ie, G_CONNECT_AFTER);
}

static void start_blinking(ItemEdit *ie)
{
    gboolean blinks;
    int period;
    g_object_get(gtk_widget_get_settings(GTK_WIDGET(ie->canvas)), "gtk-cursor-blink", &blinks, "gtk-cursor-blink-time",
                 &period, nullptr);
    // A redraw is enough here, because blinking changes nothing in the layout. True keeps the
    // timer running.
    static constexpr auto tick = +[](void *data) -> gboolean {
        auto *ie = static_cast<ItemEdit *>(data);
        ie->cursor_shown = !ie->cursor_shown;
        ov_canvas_item_request_redraw(ie);
        return true;
    };
    // Without blinking there is no timer, and the cursor stays shown. The floor of 100
    // milliseconds keeps a tiny setting from redrawing without pause.
    if (blinks)
        ie->blink = Timer(guint(std::max(period, 100)), tick, ie);
}

// The order matters: `scg` leads to the entry and the sheet, the style is looked up at `pos`, and
// the font needs the style.
ItemEdit *item_edit_new(OvCanvasGroup *group, SheetControlGUI *scg, const CellPos &pos)
{
    auto *ie = static_cast<ItemEdit *>(ov_canvas_item_new(group, item_edit_get_type(), "visible", true, nullptr));
    ie->scg = scg;
    ie->pos = pos;
    ie->style.reset(mstyle_copy(sheet_style_get(scg->sheet, ie->pos.col, ie->pos.row)));
    PangoContext *context = scg->sheet->context.get();
    ie->layout = Ref(pango_layout_new(context));
    // Pango copies the description, so the font can be released at the end of this statement.
    pango_layout_set_font_description(ie->layout.get(),
                                      OwnedFont(scg_get_style_font(context, scg->sheet, ie->style.get()))->font_descr);
    connect_entry(ie);
    // The entry may hold a text already, for which no signal will come: the first round is made by
    // hand.
    text_changed(ie);
    start_blinking(ie);
    return ie;
}
