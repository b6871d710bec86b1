/*
 * Lets the person set borders by pressing edge buttons or by clicking on a sample of the
 * selection. An edge in `border.edges` has its own line type, colour and flags; the line type and
 * colour chosen on the page enter it only when it is pressed. Clicks on the sample go through
 * border_under and edge_press to the same buttons that lead to edge_toggled, and the presets press
 * several of them. fmt_dialog_borders turns the touched edges into borders. The page is filled in
 * order: edges, then the sample lines that copy their look, then show_edges.
 */
#include "dialogs/cell_format.h"

#include "canvas/canvas.h"
#include "canvas/geometry.h"
#include "canvas/shape.h"
#include "core/style/sheet_style.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// The index is cast back to StyleBorderType in edge_take_current_format, so it has to be the enum
// value itself.
static constexpr GroupButton line_types[] = {{"line_pattern_none", STYLE_BORDER_NONE},
                                             {"line_pattern_medium_dash_dot_dot", STYLE_BORDER_MEDIUM_DASH_DOT_DOT},
                                             {"line_pattern_hair", STYLE_BORDER_HAIR},
                                             {"line_pattern_slant", STYLE_BORDER_SLANTED_DASH_DOT},
                                             {"line_pattern_dotted", STYLE_BORDER_DOTTED},
                                             {"line_pattern_medium_dash_dot", STYLE_BORDER_MEDIUM_DASH_DOT},
                                             {"line_pattern_dash_dot_dot", STYLE_BORDER_DASH_DOT_DOT},
                                             {"line_pattern_medium_dash", STYLE_BORDER_MEDIUM_DASH},
                                             {"line_pattern_dash_dot", STYLE_BORDER_DASH_DOT},
                                             {"line_pattern_medium", STYLE_BORDER_MEDIUM},
                                             {"line_pattern_dashed", STYLE_BORDER_DASHED},
                                             {"line_pattern_thick", STYLE_BORDER_THICK},
                                             {"line_pattern_thin", STYLE_BORDER_THIN},
                                             {"line_pattern_double", STYLE_BORDER_DOUBLE}};

// By StyleBorderLocation.
static constexpr const char *edge_buttons[STYLE_BORDER_EDGE_MAX] = {
    "top_border",      "bottom_border", "left_border",         "right_border",
    "rev_diag_border", "diag_border",   "inside_horiz_border", "inside_vert_border"};

// ---- The sample: one cell, two, or two by two, between 10 and 140 across and 10 and 90 down

constexpr int EVERY = SELECTED_CELL | SELECTED_ROWS | SELECTED_COLUMNS | SELECTED_BOTH;
// SELECTED_BOTH is a bit of its own, 8, and not rows and columns together, 6, so it has to be
// named in both masks.
constexpr int WITH_ROWS = SELECTED_ROWS | SELECTED_BOTH, WITH_COLUMNS = SELECTED_COLUMNS | SELECTED_BOTH;

// An edge may have several lines, since a diagonal is drawn in each cell. In two by two, the line
// from corner to corner crosses two cells and two short ones serve the others, so three lines make
// one direction.
static constexpr struct {
    double x1, y1, x2, y2;
    int masks; // the selections that have this line
    StyleBorderLocation place;
} sample_lines[SAMPLE_LINES] = {{10, 10, 140, 10, EVERY, STYLE_BORDER_TOP},
                                {10, 90, 140, 90, EVERY, STYLE_BORDER_BOTTOM},
                                {10, 10, 10, 90, EVERY, STYLE_BORDER_LEFT},
                                {140, 10, 140, 90, EVERY, STYLE_BORDER_RIGHT},
                                {10, 50, 140, 50, WITH_ROWS, STYLE_BORDER_HORIZ},
                                {75, 10, 75, 90, WITH_COLUMNS, STYLE_BORDER_VERT},
                                {10, 10, 140, 90, SELECTED_CELL | SELECTED_BOTH, STYLE_BORDER_REV_DIAG},
                                {10, 90, 140, 10, SELECTED_CELL | SELECTED_BOTH, STYLE_BORDER_DIAG},
                                {10, 10, 140, 50, SELECTED_ROWS, STYLE_BORDER_REV_DIAG},
                                {10, 50, 140, 90, SELECTED_ROWS, STYLE_BORDER_REV_DIAG},
                                {10, 50, 140, 10, SELECTED_ROWS, STYLE_BORDER_DIAG},
                                {10, 90, 140, 50, SELECTED_ROWS, STYLE_BORDER_DIAG},
                                {10, 10, 75, 90, SELECTED_COLUMNS, STYLE_BORDER_REV_DIAG},
                                {75, 10, 140, 90, SELECTED_COLUMNS, STYLE_BORDER_REV_DIAG},
                                {10, 90, 75, 10, SELECTED_COLUMNS, STYLE_BORDER_DIAG},
                                {75, 90, 140, 10, SELECTED_COLUMNS, STYLE_BORDER_DIAG},
                                {10, 50, 75, 90, SELECTED_BOTH, STYLE_BORDER_REV_DIAG},
                                {75, 10, 140, 50, SELECTED_BOTH, STYLE_BORDER_REV_DIAG},
                                {10, 50, 75, 10, SELECTED_BOTH, STYLE_BORDER_DIAG},
                                {75, 90, 140, 50, SELECTED_BOTH, STYLE_BORDER_DIAG}};

// Where the cells around the sample begin.
static constexpr struct {
    // Three points make one bent line with its corner in the middle: the first runs from 5,10 to
    // 10,10 and up to 10,5.
    double x1, y1, x2, y2, x3, y3;
    int masks;
} corner_ticks[] = {{5, 10, 10, 10, 10, 5, EVERY},          {145, 10, 140, 10, 140, 5, EVERY},
                    {5, 90, 10, 90, 10, 95, EVERY},         {145, 90, 140, 90, 140, 95, EVERY},
                    {70, 9, 75, 9, 75, 5, WITH_COLUMNS},    {80, 9, 75, 9, 75, 5, WITH_COLUMNS},
                    {70, 91, 75, 91, 75, 95, WITH_COLUMNS}, {80, 91, 75, 91, 75, 95, WITH_COLUMNS},
                    {9, 45, 9, 50, 5, 50, WITH_ROWS},       {9, 55, 9, 50, 5, 50, WITH_ROWS},
                    {141, 45, 141, 50, 145, 50, WITH_ROWS}, {141, 55, 141, 50, 145, 50, WITH_ROWS}};

StyleBorderLocation border_under(int selection_mask, double x, double y)
{
    // Up to 5 inside an outer line, or anywhere beyond it, the click means that line. Corners go
    // to the first test that fits: 12,12 is left, and 138,12 is top, as the right side is asked
    // last.
    if (x <= 15)
        return STYLE_BORDER_LEFT;
    if (y <= 15)
        return STYLE_BORDER_TOP;
    if (y >= 85)
        return STYLE_BORDER_BOTTOM;
    if (x >= 135)
        return STYLE_BORDER_RIGHT;
    const bool has_rows = selection_mask & WITH_ROWS, has_columns = selection_mask & WITH_COLUMNS;
    // Where the inner lines cross, at 75,50, the vertical one wins because it is asked first.
    if (has_columns && x > 70 && x < 80)
        return STYLE_BORDER_VERT;
    if (has_rows && y > 45 && y < 55)
        return STYLE_BORDER_HORIZ;
    // In the cell that was hit, its quarters decide between the diagonals.
    if (has_columns && x > 75)
        x -= 65;
    // Cells are 65 wide and 40 high when split, so the second one is moved onto the first. In two
    // by two, 120,80 becomes 55,40, which is lower right and means STYLE_BORDER_REV_DIAG.
    if (has_rows && y > 50)
        y -= 40;
    const bool is_right = x >= (has_columns ? 37.5 : 75), is_upper = y < (has_rows ? 25 : 50);
    // STYLE_BORDER_DIAG rises from lower left to upper right, through the two quarters where both
    // flags agree. In a single cell, 110,30 is right and upper and gives it; 40,30 is left and
    // upper and gives the other.
    return is_right == is_upper ? STYLE_BORDER_DIAG : STYLE_BORDER_REV_DIAG;
}

static void add_line(OvCanvasGroup *root, std::vector<double> coords)
{
    OvCanvasPoints *points = ov_canvas_points_from(coords);
    ov_canvas_item_new(root, ov_canvas_line_get_type(), "points", points, "width_pixels", 0u, "fill_color", "gray63",
                       nullptr);
    ov_canvas_points_free(points);
}

static void fill_sample(CellFormatState *state, OvCanvas *canvas)
{
    OvCanvasGroup *root = ov_canvas_root(canvas);
    ov_canvas_set_scroll_region(canvas, 0, 0, 150, 100);
    ov_canvas_item_new(root, ov_canvas_rect_get_type(), "x2", 150.0, "y2", 100.0, "fill_color", "white", nullptr);
    for (const auto &[x1, y1, x2, y2, x3, y3, masks] : corner_ticks)
        if (masks & state->selection_mask)
            add_line(root, {x1, y1, x2, y2, x3, y3});
    for (int i = 0; i < SAMPLE_LINES; ++i) {
        const auto &[x1, y1, x2, y2, masks, place] = sample_lines[i];
        if (!(masks & state->selection_mask))
            continue;
        OvCanvasPoints *points = ov_canvas_points_from({x1, y1, x2, y2});
        // Colour and dash are copied from the edge, so init_border_button must have filled it
        // before.
        const BorderEdge &edge = state->border.edges[place];
        auto *line = static_cast<QuadrelDashedCanvasLine *>(ov_canvas_item_new(
            root, quadrel_dashed_canvas_line_get_type(), "points", points, "fill_color_rgba", edge.rgba, nullptr));
        quadrel_dashed_canvas_line_set_dash_index(line, edge.line_type);
        // Kept under the same index as in `sample_lines`, by which each_line finds the place of a
        // line. Entries that were skipped stay null.
        state->border.lines[i] = line;
        ov_canvas_points_free(points);
    }
}

template <class Function>
static void each_line(const BorderEdge *edge, Function &&function)
{
    // Reaches the edge through its `state`, which must be set even for an edge without a button.
    for (int i = 0; i < SAMPLE_LINES; ++i)
        if (QuadrelDashedCanvasLine *line = edge->state->border.lines[i]; line && sample_lines[i].place == edge->place)
            function(line);
}

static void show_edges(CellFormatState *state)
{
    for (const BorderEdge &edge : state->border.edges)
        each_line(&edge, [&](OvCanvasItem *line) {
            edge.is_selected ? ov_canvas_item_show(line) : ov_canvas_item_hide(line);
        });
    fmt_dialog_changed(state);
}

// ---- Choosing

// The edge takes the line and the colour that are chosen. True when that makes it look different.
static bool edge_take_current_format(BorderEdge *edge)
{
    const BorderPage &page = edge->state->border;
    // Set even if nothing looks different: a touched edge is applied to all the cells.
    edge->is_set = true;
    bool changed = false;
    // An automatic edge looks different only when the chosen colour is not automatic; any other
    // edge is judged by its rgba alone.
    if (edge->is_auto_color ? !page.is_auto_color : edge->rgba != page.rgba) {
        edge->is_auto_color = page.is_auto_color;
        changed = true;
    }
    // Not counted as a change by itself: between two automatic colours the number is brought up to
    // date quietly.
    if (edge->rgba != page.rgba) {
        edge->rgba = page.rgba;
        each_line(edge, [&](OvCanvasItem *line) { ov_canvas_item_set(line, "fill_color_rgba", edge->rgba, nullptr); });
    }
    // A mixed edge holds STYLE_BORDER_INCONSISTENT, which no line button carries, so its first
    // press always counts as a change of look.
    if (const auto type = StyleBorderType(page.line_types.current_index); edge->line_type != type) {
        edge->line_type = type;
        each_line(edge, [&](QuadrelDashedCanvasLine *line) { quadrel_dashed_canvas_line_set_dash_index(line, type); });
        changed = true;
    }
    return changed;
}

// A line that only gets another look stays.
static void edge_toggled(GtkToggleButton *button, BorderEdge *edge)
{
    edge->is_selected = gtk_toggle_button_get_active(button);
    // A thin edge is on and thick is chosen: the click releases the button, the edge takes thick,
    // and the button is pressed again. That calls this handler once more, which finds nothing new
    // and shows the edges. With thin still chosen, the edge goes off at once.
    if (edge_take_current_format(edge) && !edge->is_selected)
        gtk_toggle_button_set_active(button, true);
    else
        show_edges(edge->state);
}

static void edge_press(BorderEdge *edge)
{
    // The format is taken before the button is toggled. edge_toggled then finds nothing new and
    // leaves the button as it was set here; otherwise it would press a released one again.
    if (edge_take_current_format(edge) && edge->is_selected)
        fmt_dialog_changed(edge->state);
    else if (edge->button)
        gtk_toggle_button_set_active(edge->button, !gtk_toggle_button_get_active(edge->button));
}

static gboolean border_event(GtkWidget *canvas, const GdkEventButton *event, CellFormatState *state)
{
    if (event->button != 1)
        return false;
    double x, y;
    ov_canvas_window_to_world(reinterpret_cast<OvCanvas *>(canvas), event->x, event->y, &x, &y);
    BorderEdge *edge = &state->border.edges[border_under(state->selection_mask, x, y)];
    edge_press(edge);
    if (event->type != GDK_BUTTON_PRESS) // a double click comes after its two presses, and counts as two more
        edge_press(edge);
    return true;
}

static void clear_edges(GtkButton *, CellFormatState *state)
{
    // Releasing a button whose edge takes a new look makes edge_toggled press it again, so a
    // second release is needed. A button that is already up emits nothing, and its edge stays
    // untouched.
    for (const BorderEdge &edge : state->border.edges)
        for (int press = 0; press < 2 && edge.button; ++press) // the first one may only change its look
            gtk_toggle_button_set_active(edge.button, false);
}

template <StyleBorderLocation first, StyleBorderLocation last>
static void set_edges(GtkButton *, CellFormatState *state)
{
    for (int place = first; place <= last; ++place)
        if (GtkToggleButton *button = state->border.edges[size_t(place)].button) {
            // Pressing a button that is already down emits nothing, so it is released first to
            // make the edge take the chosen format. If edge_toggled presses it again by itself,
            // the next line has no effect; either way the edge ends up on.
            gtk_toggle_button_set_active(button, false);
            gtk_toggle_button_set_active(button, true);
        }
}

static void cb_border_color(OvComboColor *, OvColor color, gboolean, gboolean, gboolean is_default,
                            CellFormatState *state)
{
    // No edge changes here, so nothing is reported as a change.
    state->border.rgba = color;
    state->border.is_auto_color = is_default;
}

// ---- The page

// `border`: what all selected cells have there, or null.
static void init_border_button(CellFormatState *state, StyleBorderLocation place, GtkWidget *button,
                               const StyleBorder *border)
{
    BorderEdge &edge = state->border.edges[place];
    edge.state = state;
    edge.place = place;
    edge.line_type = border ? border->line_type : STYLE_BORDER_INCONSISTENT;
    edge.rgba = border ? style_color_as_ov(border->color) : 0;
    edge.is_auto_color = !border || border->color->is_auto;
    // A mixed edge counts as having a line: its button starts pressed and the sample shows it.
    edge.is_selected = edge.line_type != STYLE_BORDER_NONE;
    if (!button)
        return;
    edge.button = GTK_TOGGLE_BUTTON(button);
    fmt_button_add_picture(button);
    gtk_toggle_button_set_active(edge.button, edge.is_selected);
    // Connected only after the button has its first state. edge_toggled does not look at
    // `enable_edit` and would mark the edge as touched. The address of the edge stays good because
    // the edges lie in an array inside the state.
    g_signal_connect(button, "toggled", G_CALLBACK(edge_toggled), &edge);
}

// The line type that starts out pressed: the first real line that the cells share, passing over
// mixed edges and those without a line. With no line on top, a mixed bottom and a dashed left
// side, it is dashed. Thin is the fallback, so that the first press on an edge draws something.
static StyleBorderType first_line_type(const CellFormatState *state)
{
    for (int place = STYLE_BORDER_TOP; place <= STYLE_BORDER_REV_DIAG; ++place)
        if (const StyleBorder *border = state->borders[size_t(place)].get();
            border && border->line_type != STYLE_BORDER_NONE)
            return border->line_type;
    return STYLE_BORDER_THIN;
}

void fmt_dialog_init_border_page(CellFormatState *state)
{
    state->border.line_types.state = state;
    // Has to come before the loop below, which moves the borders out of the state that
    // first_line_type reads.
    fmt_group_fill(&state->border.line_types, line_types, first_line_type(state));
    fmt_color_picker_new(state, {"border_color_group", "border_color_hbox", "border_color_label", N_("Automatic"),
                                 N_("Border"), MSTYLE_ELEMENT_UNSET, cb_border_color});
    for (int i = 0; i < STYLE_BORDER_EDGE_MAX; ++i) {
        // Released at the end of each turn; the edge keeps copies of the line type and colour, not
        // the border.
        const OwnedBorder border = std::move(state->borders[size_t(i)]);
        init_border_button(state, StyleBorderLocation(i), layout_widget(state->layout.get(), edge_buttons[i]),
                           border.get());
    }
    // The inside preset sets both inner lines and is shown only for two by two. With rows or
    // columns alone, the single inner line has its own button.
    constexpr struct {
        const char *id;
        int masks;
        void (*pressed)(GtkButton *, CellFormatState *);
    } presets[] = {{"no_border", EVERY, clear_edges},
                   {"outline_border", EVERY, set_edges<STYLE_BORDER_TOP, STYLE_BORDER_RIGHT>},
                   {"inside_border", SELECTED_BOTH, set_edges<STYLE_BORDER_HORIZ, STYLE_BORDER_VERT>}};
    for (const auto &[id, masks, pressed] : presets)
        if (GtkWidget *button = layout_widget(state->layout.get(), id)) {
            fmt_button_add_picture(button);
            g_signal_connect(button, "clicked", G_CALLBACK(pressed), state);
            state->set_shown(id, masks & state->selection_mask);
        }
    state->set_shown("inside_horiz_border", state->selection_mask & WITH_ROWS);
    state->set_shown("inside_vert_border", state->selection_mask & WITH_COLUMNS);

    GtkWidget *sample = state->widget("border_sample");
    g_signal_connect(sample, "button-press-event", G_CALLBACK(border_event), state);
    // The lines are created visible, so show_edges has to follow to hide those of edges that are
    // off.
    fill_sample(state, reinterpret_cast<OvCanvas *>(sample));
    show_edges(state);
}

std::array<StyleBorder *, STYLE_BORDER_EDGE_MAX> fmt_dialog_borders(const CellFormatState *state)
{
    std::array<StyleBorder *, STYLE_BORDER_EDGE_MAX> borders = {};
    for (const BorderEdge &edge : state->border.edges) {
        if (!edge.is_set)
            continue;
        StyleColor *color =
            edge.is_auto_color ? sheet_style_get_auto_pattern_color(state->sheet) : style_color_new_ov(edge.rgba);
        // A touched edge that is off becomes a border of type STYLE_BORDER_NONE, which takes the
        // line away. Null would mean untouched and leave the line in the cells.
        borders[edge.place] = style_border_fetch(edge.is_selected ? edge.line_type : STYLE_BORDER_NONE, color,
                                                 style_border_get_orientation(edge.place));
    }
    return borders;
}
