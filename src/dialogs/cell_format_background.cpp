/*
 * Edits background colour, pattern and pattern colour, and keeps a sample cell in step with them.
 * `back.style` is a complete style that holds what the sample shows; the callbacks first change it
 * and then call back_style_changed, which copies the elements that apply into `result` and hands
 * the style to the sample. Callbacks also run while the page is being filled, and then
 * `back.style` is brought up to date but `result` is left alone.
 */
#include "canvas/canvas.h"
#include "core/style/sheet_style.h"
#include "dialogs/cell_format.h"
#include "widgets/preview_grid.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// By the number of the pattern.
static constexpr GroupButton patterns[] = {{"gp_solid", 1},
                                           {"gp_75grey", 2},
                                           {"gp_50grey", 3},
                                           {"gp_25grey", 4},
                                           {"gp_125grey", 5},
                                           {"gp_625grey", 6},
                                           {"gp_horiz", 7},
                                           {"gp_vert", 8},
                                           {"gp_diag", 9},
                                           {"gp_rev_diag", 10},
                                           {"gp_diag_cross", 11},
                                           {"gp_thick_diag_cross", 12},
                                           {"gp_thin_horiz", 13},
                                           {"gp_thin_vert", 14},
                                           {"gp_thin_rev_diag", 15},
                                           {"gp_thin_diag", 16},
                                           {"gp_thin_horiz_cross", 17},
                                           {"gp_thin_diag_cross", 18},
                                           {"gp_small_circle", 19},
                                           {"gp_semi_circle", 20},
                                           {"gp_thatch", 21},
                                           {"gp_large_circles", 22},
                                           {"gp_bricks", 23},
                                           {"gp_foreground_solid", 24}};

// The three elements make one look: they are applied together, but for those that nobody has chosen and on which the cells
// differ.
static void back_style_changed(CellFormatState *state, std::initializer_list<MStyleElementType> chosen)
{
    const QdlStyle *shown = state->back.style.get();
    g_return_if_fail(shown != nullptr);
    fmt_dialog_changed(state);
    // While the page is being filled the grid does not exist yet, since add_sample comes last;
    // this return keeps the final line from touching it.
    if (!state->enable_edit)
        return;
    // If the cells differ in their background and a pattern colour is chosen, the pattern colour
    // goes into `result`, and so does the pattern where the cells agree on it, while each cell
    // keeps its own background.
    for (const MStyleElementType element : {MSTYLE_PATTERN, MSTYLE_COLOR_BACK, MSTYLE_COLOR_PATTERN})
        if (!state->is_mixed(element) || std::ranges::count(chosen, element))
            mstyle_replace_element(shown, state->result.get(), element);
    ov_canvas_item_set(state->back.grid, "default-style", shown, nullptr);
}

static void cb_back_preview_color(OvComboColor *, OvColor color, gboolean, gboolean, gboolean is_default,
                                  CellFormatState *state)
{
    g_return_if_fail(color != 0);
    QdlStyle *shown = state->back.style.get();
    mstyle_set_color(shown, MSTYLE_COLOR_BACK, is_default ? style_color_auto_back() : style_color_new_ov(color));
    // A colour needs a pattern to be seen. While no button is pressed, `current_index` is that of
    // the first one, gp_solid, so picking a colour gives a solid fill; clearing gives 0, which no
    // button has.
    mstyle_set_pattern(shown, is_default ? 0 : state->back.patterns.current_index);
    back_style_changed(state, {MSTYLE_COLOR_BACK, MSTYLE_PATTERN});
}

static void cb_pattern_preview_color(OvComboColor *, OvColor color, gboolean, gboolean, gboolean is_default,
                                     CellFormatState *state)
{
    mstyle_set_color(state->back.style.get(), MSTYLE_COLOR_PATTERN,
                     is_default ? sheet_style_get_auto_pattern_color(state->sheet) : style_color_new_ov(color));
    back_style_changed(state, {MSTYLE_COLOR_PATTERN});
}

static void pattern_chosen(CellFormatState *state)
{
    // Relies on the group having set `current_index` before it calls this.
    mstyle_set_pattern(state->back.style.get(), state->back.patterns.current_index);
    back_style_changed(state, {MSTYLE_PATTERN});
}

static void add_sample(CellFormatState *state)
{
    GtkWidget *widget = ov_canvas_new();
    auto *canvas = reinterpret_cast<OvCanvas *>(widget);
    gtk_widget_set_size_request(widget, 120, 60);
    ov_canvas_set_scroll_region(canvas, -1, -1, 120, 60);
    // One column of 120 and one row of 60 fill the canvas, so the sample is a single cell.
    state->back.grid = static_cast<PreviewGrid *>(ov_canvas_item_new(
        ov_canvas_root(canvas), preview_grid_get_type(), "render-gridlines", false, "default-col-width", 120u,
        "default-row-height", 60u, "default-style", state->back.style.get(), nullptr));
    gtk_container_add(GTK_CONTAINER(state->widget("back_sample_frame")), widget);
}

void fmt_dialog_init_background_page(CellFormatState *state)
{
    BackgroundPage &page = state->back;
    // The style has to exist before the pickers are made, because their callbacks write into it
    // and are told the first colour too.
    page.style.reset(mstyle_new_default());
    page.patterns.state = state;
    page.patterns.changed = pattern_chosen;
    OvComboColor *background =
        fmt_color_picker_new(state, {"back_color_group", "back_color_hbox", "back_color_label", N_("Clear Background"),
                                     N_("Background"), MSTYLE_COLOR_BACK, cb_back_preview_color});
    fmt_color_picker_new(state, {"pattern_color_group", "pattern_color_hbox", "pattern_color_label", N_("Automatic"),
                                 N_("Pattern"), MSTYLE_COLOR_PATTERN, cb_pattern_preview_color});
    const int pattern = state->is_mixed(MSTYLE_PATTERN) ? -1 : mstyle_get_pattern(state->style.get());
    fmt_group_fill(&page.patterns, patterns, pattern);
    // With pattern 0, or none in common, a stored background colour is not what all the cells
    // show. A style with pattern 0 and a red background therefore comes up as "Clear Background"
    // and not as red.
    if (pattern <= 0)
        ov_combo_color_set_color_to_default(background);
    add_sample(state);
}
