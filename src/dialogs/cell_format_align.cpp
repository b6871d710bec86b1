/*
 * Shows the alignment, wrapping, indent and rotation of the folded style and takes up what the
 * person changes there. The alignment buttons, the wrap box and the indent write into `result` and
 * then call fmt_dialog_changed; the rotation goes into `state->rotation` instead. The spin button
 * is the hub of the rotation: a point on the canvas only sets its value, and its handler stores
 * the number and redraws the control. Handlers look at `enable_edit`, because filling the widgets
 * can emit the same signals as the person does.
 */
#include "dialogs/cell_format.h"

#include "canvas/canvas.h"
#include "canvas/geometry.h"
#include "canvas/shape.h"
#include "core/numeric/special.h"
#include "widgets/fields.h"
#include "widgets/turned_text.h"

#include <glib/gi18n-lib.h>

#include <cmath>

// ---- Alignment

static const struct {
    const char *id;
    StyleHAlignFlags align;
} horizontal[] = {{"halign_left", HALIGN_LEFT},
                  {"halign_center", HALIGN_CENTER},
                  {"halign_right", HALIGN_RIGHT},
                  {"halign_general", HALIGN_GENERAL},
                  {"halign_justify", HALIGN_JUSTIFY},
                  {"halign_fill", HALIGN_FILL},
                  {"halign_center_across_selection", HALIGN_CENTER_ACROSS_SELECTION}};

static const struct {
    const char *id;
    StyleVAlignFlags align;
} vertical[] = {{"valign_top", VALIGN_TOP},
                {"valign_center", VALIGN_CENTER},
                {"valign_bottom", VALIGN_BOTTOM},
                {"valign_justify", VALIGN_JUSTIFY}};

// The indent is open for left and right alignment alone. An `align` of 0, which stands for cells
// that differ, has neither bit and closes it as well.
static void allow_indent(CellFormatState *state, StyleHAlignFlags align)
{
    for (const char *id : {"halign_indent", "halign_indent_label"})
        gtk_widget_set_sensitive(state->widget(id), align & (HALIGN_LEFT | HALIGN_RIGHT));
}

static void horizontal_chosen(CellFormatState *state, StyleHAlignFlags align)
{
    mstyle_set_align_h(state->result.get(), align);
    allow_indent(state, align);
}

static void vertical_chosen(CellFormatState *state, StyleVAlignFlags align)
{
    mstyle_set_align_v(state->result.get(), align);
}

// `current` is 0 where the cells differ.
template <auto chosen, class Buttons, class Align>
static void fill_alignments(CellFormatState *state, const Buttons &buttons, Align current)
{
    constexpr auto toggled = +[](GtkToggleButton *button, CellFormatState *state) {
        // A radio group emits "toggled" twice for one choice, for the button that goes up and for
        // the one that goes down; only the latter counts.
        if (!state->enable_edit || !gtk_toggle_button_get_active(button))
            return;
        chosen(state, Align(GPOINTER_TO_INT(g_object_get_data(G_OBJECT(button), "align"))));
        fmt_dialog_changed(state);
    };
    // A radio button cannot be released by itself, only by pressing another one of its group. So
    // where the cells differ, the button that radio_group_none gives is pressed, and the loop
    // finds no entry equal to 0.
    if (!current)
        gtk_toggle_button_set_active(radio_group_none(state->widget(buttons[0].id)), true);
    for (const auto &[id, align] : buttons) {
        GtkWidget *button = state->widget(id);
        g_object_set_data(G_OBJECT(button), "align", GINT_TO_POINTER(align));
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(button), align == current);
        g_signal_connect(button, "toggled", G_CALLBACK(toggled), state);
    }
}

static void wrap_toggled(GtkToggleButton *button, CellFormatState *state)
{
    if (!state->enable_edit)
        return;
    mstyle_set_wrap_text(state->result.get(), gtk_toggle_button_get_active(button));
    fmt_dialog_changed(state);
}

static void indent_changed(GtkSpinButton *spin, CellFormatState *state)
{
    const int indent = gtk_spin_button_get_value_as_int(spin);
    // The stored indent is replaced only while editing is on, as the test otherwise stops at its
    // first half. A signal that brings the same whole number is no change.
    if (!state->enable_edit || std::exchange(state->indent, indent) == indent)
        return;
    mstyle_set_indent(state->result.get(), indent);
    fmt_dialog_changed(state);
}

// ---- The rotation control: a text that turns in a half circle of ticks, and follows the pointer

constexpr double PIVOT_X = 15, PIVOT_Y = 100;
constexpr int TICKS = 13, TICK_DEGREES = 15;

int rotation_at(double x, double y)
{
    // y grows downwards on the canvas, hence PIVOT_Y - y. Points left of the pivot count as
    // straight above or below it, which keeps the result between -90 and 90: 65,50 gives 45
    // degrees, and 0,150 gives -90.
    return int(quadrel_fake_round(std::atan2(PIVOT_Y - y, std::max(x - PIVOT_X, 0.0)) * 180 / G_PI));
}

namespace
{
struct Point {
    double x, y;
};

// Belongs to the canvas widget, which deletes it through its object data; `state` is only
// borrowed.
struct RotationControl {
    CellFormatState *state;
    OvCanvasItem *ticks[TICKS], *pointer, *text;
};
} // namespace

static Point point_at(double degrees, double distance)
{
    const double angle = degrees * G_PI / 180;
    return {PIVOT_X + distance * std::cos(angle), PIVOT_Y - distance * std::sin(angle)};
}

static void show_rotation(const RotationControl *control)
{
    const int rotation = control->state->rotation;
    // A tick turns green only when the rotation is exactly its angle: 30 lights tick 8, as (8 - 6)
    // * 15 = 30, and 20 lights none.
    for (int i = 0; i < TICKS; ++i)
        ov_canvas_item_set(control->ticks[i], "fill_color",
                           (i - TICKS / 2) * TICK_DEGREES == rotation ? "green" : "black", nullptr);
    double text_width;
    g_object_get(control->text, "text_width", &text_width, nullptr);
    // The text starts at the pivot, so the line begins where the text ends and goes to 72, short
    // of the ticks at 80.
    const Point from = point_at(rotation, text_width), to = point_at(rotation, 72);
    OvCanvasPoints *points = ov_canvas_points_from({from.x, from.y, to.x, to.y});
    ov_canvas_item_set(control->pointer, "points", points, nullptr);
    ov_canvas_points_free(points);
    ov_canvas_item_set(control->text, "angle", double(rotation), nullptr);
}

static void rotation_changed(GtkSpinButton *spin, const RotationControl *control)
{
    CellFormatState *state = control->state;
    const int rotation = gtk_spin_button_get_value_as_int(spin);
    // The new rotation has to be stored before show_rotation, which reads it from the state and
    // not from the spin button.
    if (state->enable_edit && std::exchange(state->rotation, rotation) != rotation)
        fmt_dialog_changed(state);
    show_rotation(control);
}

static gboolean rotation_pointed(GtkWidget *canvas, GdkEvent *event, GtkSpinButton *spin)
{
    GdkModifierType state = {};
    gdk_event_get_state(event, &state);
    const bool is_dragged =
        event->type == GDK_MOTION_NOTIFY && state & (GDK_BUTTON1_MASK | GDK_BUTTON2_MASK | GDK_BUTTON3_MASK);
    // Motion counts only with a button held. The spin button passes the value on to
    // rotation_changed, so pointing and typing take the same path.
    if (event->type == GDK_BUTTON_PRESS || is_dragged) {
        double x, y;
        gdk_event_get_coords(event, &x, &y);
        ov_canvas_window_to_world(reinterpret_cast<OvCanvas *>(canvas), x, y, &x, &y);
        gtk_spin_button_set_value(spin, rotation_at(x, y));
    }
    return true;
}

static void fill_rotation(CellFormatState *state)
{
    GtkWidget *widget = state->widget("rotate_canvas"), *spin = state->widget("rotate_spinner");
    auto *canvas = reinterpret_cast<OvCanvas *>(widget);
    OvCanvasGroup *root = ov_canvas_root(canvas);
    // The pivot at 100 lies midway between 14 and 186. Ticks 80 away with a radius of at most 4
    // reach from 16 to 184, and to 99 across.
    ov_canvas_set_scroll_region(canvas, 0, 14, 100, 186); // all that is seen of it
    ov_canvas_item_new(root, ov_canvas_rect_get_type(), "x2", 100.0, "y2", 200.0, "fill_color", "white", nullptr);

    auto *control = new RotationControl{state, {}, nullptr, nullptr};
    g_object_set_data_full(G_OBJECT(widget), "control", control,
                           [](void *control) { delete static_cast<RotationControl *>(control); });
    for (int i = 0; i < TICKS; ++i) {
        const auto [x, y] = point_at((i - TICKS / 2) * TICK_DEGREES, 80);
        const double radius = i % 3 == 0 ? 4 : 3;
        control->ticks[i] =
            ov_canvas_item_new(root, ov_canvas_ellipse_get_type(), "x1", x - radius, "y1", y - radius, "x2", x + radius,
                               "y2", y + radius, "outline_color", "black", "width_pixels", 1u, nullptr);
    }
    control->pointer =
        ov_canvas_item_new(root, ov_canvas_line_get_type(), "fill_color", "black", "width_units", 2.0, nullptr);
    control->text = ov_canvas_item_new(root, turned_text_get_type(), "text", _("Text"), "scale", 1.3, "x", PIVOT_X, "y",
                                       PIVOT_Y, "anchor", GTK_ANCHOR_WEST, "fill_color", "black", nullptr);
    // Needs all the items: it colours the ticks, asks the text for its width and gives the pointer
    // its first points.
    show_rotation(control);
    g_signal_connect(spin, "value-changed", G_CALLBACK(rotation_changed), control);
    for (const char *signal : {"button-press-event", "motion-notify-event", "button-release-event"})
        g_signal_connect(widget, signal, G_CALLBACK(rotation_pointed), spin);
}

// ---- The page

void fmt_dialog_init_align_page(CellFormatState *state)
{
    const QdlStyle *style = state->style.get();
    const StyleHAlignFlags h = state->is_mixed(MSTYLE_ALIGN_H) ? StyleHAlignFlags(0) : mstyle_get_align_h(style);
    fill_alignments<horizontal_chosen>(state, horizontal, h);
    fill_alignments<vertical_chosen>(state, vertical,
                                     state->is_mixed(MSTYLE_ALIGN_V) ? StyleVAlignFlags(0) : mstyle_get_align_v(style));
    state->show_tick("align_wrap", MSTYLE_WRAP_TEXT, mstyle_get_wrap_text);
    g_signal_connect(state->widget("align_wrap"), "toggled", G_CALLBACK(wrap_toggled), state);

    auto *indent = GTK_SPIN_BUTTON(state->widget("halign_indent"));
    if (state->is_mixed(MSTYLE_INDENT))
        spin_show_none(indent);
    else
        gtk_spin_button_set_value(indent, mstyle_get_indent(style));
    // Read back from the spin button, which may have limited the number to its range, so that
    // indent_changed compares with what the widget holds.
    state->indent = gtk_spin_button_get_value_as_int(indent);
    g_signal_connect(indent, "value-changed", G_CALLBACK(indent_changed), state);
    allow_indent(state, h);
    fill_rotation(state);
}
