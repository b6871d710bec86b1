/*
 * Shows a button for each field of an auto-filter and, when it is pressed, a list of choices below
 * it. A view starts without a button; its first painting orders one, and pressing that runs
 * open_list. The list's state belongs to its pop-up window and dies with it. Mouse, touch and keys
 * all end in choose, which closes the window first and then has the condition set or asked for.
 * filter_view_init has to run before views of such fields are made, as it tells their class how to
 * make them.
 */
#include "objects/filter_view.h"

#include "base/text.h"
#include "canvas/canvas.h"
#include "canvas/widget.h"
#include "objects/filter_choices.h"
#include "objects/object_view.h"
#include "widgets/compact.h"
#include "widgets/expr_entry.h"
#include "widgets/pop_up.h"
#include "widgets/tree_rows.h"
#include "widgets/typed_row.h"

#include <algorithm>
#include <optional>
#include <utility>

// Asks the user for a condition: a custom one if is_expr is true, else a top 10. The present
// condition is null if there is none. While this pointer is null, those two choices do nothing.
void (*filter_view_ask)(SheetControl *sc, QdlFilter *filter, int index, bool is_expr,
                        const QdlFilterCondition *current);

namespace
{
// A sheet may have thousands, so each has its button only from the time when it is first seen.
struct FilterCanvasViewFields {
    // Null until make_button has run, so whoever uses it has to test it.
    GtkWidget *arrow = nullptr; // in the button
    // Set as soon as the button is on order, so that further paintings don't order a second one.
    Timer making;
};
struct FilterCanvasView : OvCanvasWidget, FilterCanvasViewFields {};
struct FilterCanvasViewClass : OvCanvasWidgetClass {};
} // namespace

// Counts the values alone; the general choices come on top.
constexpr int VALUES_WITHOUT_SCROLLING = 10;
constexpr int LONGEST_LABEL = 50; // characters; of longer ones the start is shown

static QdlFilterField *field_of(SheetObjectView *view)
{
    return static_cast<QdlFilterField *>(sheet_object_view_get_so(view));
}

// ---- The list

namespace
{

// Lives as long as its window. The filter may go while the list is open.
struct DropDown {
    // Holds the field even if it leaves the sheet; its pointer to the filter is then tested by
    // apply.
    Ref<QdlFilterField> field;
    SheetControl *control;
    FilterChoices choices;
    GtkWidget *window = nullptr;
    GtkTreeView *list = nullptr;
    std::optional<GdkPoint> opening_press = {}; // on the screen, until a mouse button is released over the list
    TypedRow typed = {};
};

} // namespace

// Destroying the window also deletes the drop-down that hangs on it, so nothing may use the
// pointer after this call.
static void close_list(DropDown *drop_down)
{
    pop_up_ungrab(drop_down->window);
    gtk_widget_destroy(drop_down->window);
}

static void apply(QdlFilterField *field, SheetControl *control, const FilterChoice &choice)
{
    QdlFilter *filter = field->filter;
    if (!filter)
        return;
    // The condition is set by the field's place in the filter, which is looked up now and not kept
    // from the time when the list was opened.
    const int index =
        int(std::ranges::find(filter->fields, Ref<QdlFilterField>::share(field)) - filter->fields.begin());
    OwnedFilterCondition cond;
    switch (choice.kind) {
    case FILTER_CHOICE_CUSTOM:
    case FILTER_CHOICE_TOP_10:
        // The answer is dealt with by whoever asks, so nothing is set here.
        if (filter_view_ask)
            filter_view_ask(control, filter, index, choice.kind == FILTER_CHOICE_CUSTOM, field->cond.get());
        return;
    case FILTER_CHOICE_VALUE:
        // The condition gets a value of its own, as the choice still owns this one.
        cond = qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_dup(choice.value.get()));
        break;
    case FILTER_CHOICE_BLANKS:
        cond = qdl_filter_condition_new_single(FILTER_OP_BLANKS, nullptr);
        break;
    case FILTER_CHOICE_NON_BLANKS:
        cond = qdl_filter_condition_new_single(FILTER_OP_NON_BLANKS, nullptr);
        break;
    // The condition stays empty, which takes the present one away.
    case FILTER_CHOICE_ALL:
        break;
    }
    qdl_filter_set_condition(filter, unsigned(index), std::move(cond), true);
    sheet_show_filtered(filter->sheet);
}

static void choose(DropDown *drop_down, GtkTreePath *path)
{
    // Everything needed later is taken out first, because closing the list deletes the drop-down.
    // The list has one row for each choice in the same order, so the index in the path fits both.
    // The window goes before the condition is applied, as that may open a dialog while the pop-up
    // still holds the pointer and keys.
    const Ref field = drop_down->field;
    SheetControl *control = drop_down->control;
    const FilterChoice choice = std::move(drop_down->choices.rows[size_t(gtk_tree_path_get_indices(path)[0])]);
    close_list(drop_down);
    apply(field.get(), control, choice);
}

static gboolean list_released(GtkWidget *list, const GdkEventButton *event, DropDown *drop_down)
{
    // The press that opened the list is passed along, so that letting go of it can be told from
    // choosing a row.
    if (!pop_up_release_chooses(list, &drop_down->opening_press, event))
        return true;
    Owned<GtkTreePath, gtk_tree_path_free> path;
    GtkTreePath *found = nullptr;
    // Anything outside the rows, such as a release below the last one, is left to GTK.
    if (event->window != gtk_tree_view_get_bin_window(GTK_TREE_VIEW(list)) ||
        !gtk_tree_view_get_path_at_pos(GTK_TREE_VIEW(list), int(event->x), int(event->y), &found, nullptr, nullptr,
                                       nullptr))
        return false;
    // Owned from here on, so it is freed after the list itself is gone. True then keeps GTK from
    // going on with the destroyed list.
    path.reset(found);
    choose(drop_down, found);
    return true;
}

static void row_touched(GtkTreeView *, GtkTreePath *path, GtkTreeViewColumn *, DropDown *drop_down)
{
    choose(drop_down, path);
}

static gboolean window_pressed(GtkWidget *window, const GdkEvent *event, DropDown *drop_down)
{
    // A press outside closes the list and goes no further; one inside is passed on to the rows.
    const bool is_outside = pop_up_pressed_outside(window, event);
    if (is_outside)
        close_list(drop_down);
    return is_outside;
}

// The pointer selects rows, too: keys go on from there. Enter or space chooses.
static gboolean key_pressed(GtkWidget *, GdkEventKey *event, DropDown *drop_down)
{
    if (event->keyval == GDK_KEY_Escape) {
        close_list(drop_down);
        return true;
    }
    GtkTreeView *list = drop_down->list;
    // Typed text comes first: a key that it takes never reaches the test for choosing.
    if (drop_down->typed.takes(list, event))
        return true;
    const bool chooses = pop_up_key_chooses(event);
    // A key that neither types nor chooses, such as an arrow, ends the text begun so far.
    if (!chooses)
        drop_down->typed.forget();
    GtkTreeModel *model;
    GtkTreeIter iter;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(list), &model, &iter))
        return drop_down->typed.is_begun(); // no row begins so
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_model_get_path(model, &iter));
    // Hovering moves the selection but not the cursor. The cursor is put there first, and false
    // then lets GTK move it on from that row.
    if (!chooses) {
        gtk_tree_view_set_cursor(list, path.get(), nullptr, false);
        return false;
    }
    choose(drop_down, path.get());
    return true;
}

static GtkWidget *list_new(const FilterChoices &choices)
{
    const Ref store(gtk_list_store_new(1, G_TYPE_STRING));
    // Used both for the rows and for measuring them, so that the width fits what is shown.
    const auto seen = [](const FilterChoice &choice) { return std::string(text_cut(choice.label, 1000)); };
    for (const FilterChoice &choice : choices.rows)
        gtk_list_store_insert_with_values(store.get(), nullptr, -1, 0, seen(choice).c_str(), -1);
    GtkWidget *list = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store.get()));
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(list), false);
    // GTK's own search would compete for the keys that TypedRow handles.
    gtk_tree_view_set_enable_search(GTK_TREE_VIEW(list), false);
    gtk_tree_view_set_hover_selection(GTK_TREE_VIEW(list), true);
    // A tap activates its row and so reaches row_touched; a mouse click is dealt with on release
    // before that.
    gtk_tree_view_set_activate_on_single_click(GTK_TREE_VIEW(list), true);
    GtkCellRenderer *text = gtk_cell_renderer_text_new();
    g_object_set(text, "single-paragraph-mode", true, nullptr);
    GtkTreeViewColumn *column = gtk_tree_view_column_new_with_attributes("ID", text, "text", 0, nullptr);
    gtk_tree_view_append_column(GTK_TREE_VIEW(list), column);

    // GTK itself looks only at the first rows before it shows a list. The widest text is among the longest.
    std::vector<std::pair<long, const FilterChoice *>> longest;
    for (const FilterChoice &choice : choices.rows)
        longest.push_back({g_utf8_strlen(choice.label.c_str(), -1), &choice});
    // Measures at most 50 texts, whatever the length of the list. After the partial sort the
    // longest is in front, and there is one for sure, as the general choices are always offered.
    const auto measured = longest.begin() + long(std::min<size_t>(longest.size(), 50));
    std::ranges::partial_sort(longest, measured, std::greater(), &std::pair<long, const FilterChoice *>::first);
    if (longest.front().first > LONGEST_LABEL)
        g_object_set(text, "ellipsize", PANGO_ELLIPSIZE_END, "width-chars", LONGEST_LABEL, nullptr);
    int width = 0, gap;
    for (auto choice = longest.begin(); choice != measured; ++choice) {
        int needed;
        // Lends the renderer that will show the rows, so the font is the right one; the column
        // sets the text anew for each row.
        g_object_set(text, "text", seen(*choice->second).c_str(), nullptr);
        gtk_cell_renderer_get_preferred_width(text, list, &needed, nullptr);
        width = std::max(width, needed);
    }
    gtk_widget_style_get(list, "horizontal-separator", &gap, nullptr);
    // The mode with fixed heights works only with columns of fixed width, so this has to come
    // before it.
    gtk_tree_view_column_set_sizing(column, GTK_TREE_VIEW_COLUMN_FIXED);
    gtk_tree_view_column_set_fixed_width(column, width + gap);
    gtk_tree_view_column_set_expand(column, true);
    gtk_tree_view_set_fixed_height_mode(GTK_TREE_VIEW(list), true); // there may be tens of thousands
    return list;
}

// A long list shows its first values and scrolls.
static GtkWidget *list_frame_new(GtkWidget *list, const FilterChoices &choices)
{
    GtkWidget *frame = gtk_frame_new(nullptr), *contents = list;
    size_t rows_shown = choices.rows.size();
    if (choices.value_count > VALUES_WITHOUT_SCROLLING) {
        // With three general choices in front, 11 values give a window of 3 + 10 = 13 rows; 10
        // values are shown whole.
        rows_shown = size_t(choices.first_value + VALUES_WITHOUT_SCROLLING);
        contents = gtk_scrolled_window_new(nullptr, nullptr);
        // The bar is always there and beside the rows instead of over them, so that it covers no
        // text and counts in the window's width.
        gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(contents), GTK_POLICY_AUTOMATIC, GTK_POLICY_ALWAYS);
        gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(contents), false);
        gtk_scrolled_window_set_propagate_natural_width(GTK_SCROLLED_WINDOW(contents), true);
        gtk_container_add(GTK_CONTAINER(contents), list);
    }
    // The height follows from the number of rows; -1 leaves the width to the contents.
    gtk_widget_set_size_request(contents, -1, int(rows_shown) * tree_view_row_height(GTK_TREE_VIEW(list)));
    gtk_frame_set_shadow_type(GTK_FRAME(frame), GTK_SHADOW_OUT);
    gtk_container_add(GTK_CONTAINER(frame), contents);
    return frame;
}

// Below the header cell, at whose bottom right the button is, and ending where that ends; but on the screen.
static void place_below(GtkWidget *window, GtkWidget *button)
{
    int x, y;
    GtkAllocation place;
    gtk_widget_get_allocation(button, &place);
    // The button's bottom right corner on the screen. Its allocation is relative to the window it
    // is drawn in, so the two go together.
    gdk_window_get_root_coords(gtk_widget_get_window(button), place.x + place.width, place.y + place.height, &x, &y);
    GtkRequisition size;
    gtk_widget_get_preferred_size(window, nullptr, &size);
    // With the corner at (500, 300) a list 120 wide goes to (380, 299): flush on the right, and
    // overlapping the button by one pixel.
    move_within(monitor_of(button), window, x - size.width, y - 1);
}

static void open_list(GtkWidget *button, SheetObjectView *view)
{
    QdlFilterField *field = field_of(view);
    const SheetControl *control = object_view_pane(view)->control;
    WorkbookControl *wbc = control ? control->wbc : nullptr;
    // What is being typed counts among the choices, and its row may be hidden next.
    if (wbc && wbc->editing_sheet && !expr_entry_window.wbcg_edit_finish(wbc, WBC_EDIT_ACCEPT))
        return;
    if (!field->filter)
        return;
    // The column within the filter: a button in column D of a filter that starts in B has the
    // index 2.
    const int index = sheet_object_get_range(field)->start.col - field->filter->r.start.col;
    // Nobody owns it until it is attached to the window below, so there must be no return in
    // between.
    auto *drop_down = new DropDown{Ref<QdlFilterField>::share(field), object_view_pane(view)->control,
                                   filter_choices(field->filter, index)};
    const FilterChoices &choices = drop_down->choices;
    GtkWidget *window = drop_down->window = gtk_window_new(GTK_WINDOW_POPUP);
    GtkWidget *list = list_new(choices);
    drop_down->list = GTK_TREE_VIEW(list);
    const Owned<GdkEvent, gdk_event_free> event(gtk_get_current_event());
    // Without an event, or with one that has no place, there is no press to wait for.
    if (double press_x, press_y; event && gdk_event_get_root_coords(event.get(), &press_x, &press_y))
        drop_down->opening_press = {int(press_x), int(press_y)};
    GtkWidget *frame = list_frame_new(list, choices);
    gtk_container_add(GTK_CONTAINER(window), frame);
    gtk_window_set_attached_to(GTK_WINDOW(window), button);
    gtk_window_set_screen(GTK_WINDOW(window), gtk_widget_get_screen(button));
    g_object_set_data_full(G_OBJECT(window), "drop-down", drop_down,
                           [](gpointer data) { delete static_cast<DropDown *>(data); });
    g_signal_connect(list, "button-release-event", G_CALLBACK(list_released), drop_down);
    g_signal_connect(list, "row-activated", G_CALLBACK(row_touched), drop_down); // a finger releases no button
    g_signal_connect(window, "button-press-event", G_CALLBACK(window_pressed), drop_down);
    g_signal_connect(window, "touch-event", G_CALLBACK(window_pressed), drop_down);
    g_signal_connect(window, "key-press-event", G_CALLBACK(key_pressed), drop_down);

    // The contents are shown first, as hidden ones don't count in the size that place_below asks
    // for. The window itself comes after it has been placed, so it doesn't jump.
    gtk_widget_show_all(frame);
    place_below(window, button);
    gtk_widget_show(window);
    gtk_widget_grab_focus(list); // which selects the first row
    // Undoes that first selection: the list starts at the row of the present condition, or with
    // none selected if no row stands for it.
    if (choices.selected >= 0) {
        const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(choices.selected, -1));
        gtk_tree_view_set_cursor(GTK_TREE_VIEW(list), path.get(), nullptr, false);
    } else {
        gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)));
    }
    // Without the grab a press elsewhere wouldn't arrive here and the list would stay open, so it
    // is closed at once.
    if (!pop_up_grab(window))
        close_list(drop_down);
}

// ---- The button

static gboolean draw_arrow(GtkWidget *arrow, cairo_t *cr, SheetObjectView *view)
{
    const bool has_condition = bool(field_of(view)->cond);
    const double width = gtk_widget_get_allocated_width(arrow), height = gtk_widget_get_allocated_height(arrow);
    // Half the shorter side: in 12 by 10 the triangle is 10 wide and 5 high, around the middle.
    const double size = std::min(width, height) / 2;
    cairo_translate(cr, width / 2, height / 2);
    // Turns the tip from pointing down to pointing right.
    if (has_condition)
        cairo_rotate(cr, -G_PI / 2);
    cairo_move_to(cr, -size, -size / 2);
    cairo_line_to(cr, size, -size / 2);
    cairo_line_to(cr, 0, size / 2);
    cairo_close_path(cr);
    cairo_set_source_rgb(cr, 0, 0, 0);
    if (has_condition) { // the yellow alone wouldn't stand out
        cairo_set_line_width(cr, 1);
        // Keeps the path, which the fill below needs once more.
        cairo_stroke_preserve(cr);
        cairo_set_source_rgb(cr, 1, 1, 0xE0 / 255.0);
    }
    cairo_fill(cr);
    return true;
}

static void set_bounds(SheetObjectView *view, const double coords[4], bool visible)
{
    auto *item = reinterpret_cast<OvCanvasItem *>(view);
    if (!visible) {
        ov_canvas_item_hide(item);
        return;
    }
    // A square in the bottom right corner of the cell, but no wider than the cell. From (100, 40)
    // to (180, 60), a size of 20 puts it at x 160; in a column only 12 wide it starts at 100 and
    // is 12 wide.
    const double size = std::min(coords[3] - coords[1], double(LARGEST_FILTER_BUTTON)),
                 x = std::max(coords[2] - size, coords[0]);
    ov_canvas_item_set(item, "x", x, "y", coords[3] - size, "width", coords[2] - x, "height", size + 1, nullptr);
    ov_canvas_item_show(item);
    // The condition may have changed while the bounds stayed the same, and the arrow shows it.
    if (GtkWidget *arrow = reinterpret_cast<FilterCanvasView *>(view)->arrow)
        gtk_widget_queue_draw(arrow);
}

// Themes make buttons larger than a cell, and dark ones make them black, as the arrow is. The sheet is white paper in each.
static void dress_button(GtkWidget *button)
{
    widget_add_css(button, R"(
        button { min-width: 0; min-height: 0; padding: 2px; background: #f4f4f4; border-color: #b0b0b0; box-shadow: none; }
        button:hover { background: #ffffff; }
        button:active { background: #d8d8d8; }
        )");
}

static gboolean make_button(FilterCanvasView *view)
{
    // The item may have been destroyed between the order and this call.
    if (view->item_state & OV_CANVAS_ITEM_DESTROYED)
        return G_SOURCE_REMOVE;
    GtkWidget *button = gtk_button_new();
    view->arrow = gtk_drawing_area_new();
    dress_button(button);
    // The keyboard stays with the sheet when the button is clicked.
    gtk_widget_set_can_focus(button, false);
    gtk_container_add(GTK_CONTAINER(button), view->arrow);
    g_signal_connect(view->arrow, "draw", G_CALLBACK(draw_arrow), view);
    g_signal_connect(button, "pressed", G_CALLBACK(open_list), view);
    gtk_widget_show_all(button);
    // From here on the view has its widget, and update and draw stop asking for one.
    ov_canvas_item_set(view, "widget", button, nullptr);
    return G_SOURCE_REMOVE;
}

static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    object_parent_class<FilterCanvasView, OvCanvasItemClass>()->update(item, i2w_dx, i2w_dy, flags);
    if (!static_cast<FilterCanvasView *>(item)->widget) // nothing but a painting brings the button
        ov_canvas_item_request_redraw(item);
}

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    auto *view = static_cast<FilterCanvasView *>(item);
    if (!view->widget && !view->making) // before the next frame: while one is painted, no widget may come in
        view->making = Timer::idle(G_SOURCE_FUNC(make_button), view, G_PRIORITY_HIGH_IDLE);
    object_parent_class<FilterCanvasView, OvCanvasItemClass>()->draw(item, cr, region);
}

static GType filter_canvas_view_get_type()
{
    // The parent's functions for updating and drawing are replaced, but each replacement calls the
    // one it replaced.
    static const GType type = object_view_class<set_bounds>(
        object_class_register<FilterCanvasView, FilterCanvasViewFields, FilterCanvasViewClass>(
            "FilterCanvasView", ov_canvas_widget_get_type(), [](FilterCanvasViewClass *klass) {
                klass->update = update;
                klass->draw = draw;
            }));
    return type;
}

static SheetObjectView *new_view(SheetObject *so, void *container)
{
    return object_view_follow(ov_canvas_item_new(static_cast<ObjectPane *>(container)->object_group,
                                                 filter_canvas_view_get_type(), "size_pixels", false, nullptr),
                              so);
}

void filter_view_init()
{
    // The reference to the class is kept for good, so the class stays loaded with this function in
    // it.
    static_cast<SheetObjectClass *>(g_type_class_ref(qdl_filter_field_get_type()))->new_view = new_view;
}
