/*
 * Provides the actions that change how a sheet or its window is shown: zoom, frozen panes,
 * outlines, headers, grid and full screen. view_actions returns two lists, plain actions and
 * toggles. Most toggles are instances of one template, which flips a flag of the current sheet,
 * marks the workbook as changed and calls a function that brings the display in line.
 */
#include "app/actions.h"

#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "gui/grid_canvas.h"
#include "gui/grid_objects.h"

#include <glib/gi18n-lib.h>

// ---- Frozen panes

// The columns left of the cursor and the rows above it stay, as far as they are visible. Where the cursor gives no place to
// cut, the middle of the window does.
static void freeze_panes(WorkbookControlGUI *wbcg)
{
    // One action both freezes and thaws, depending on the state of the view.
    SheetControlGUI *scg = wbcg_cur_scg(wbcg);
    SheetView *sv = wb_control_cur_sheet_view(wbcg);
    scg_mode_edit(scg);
    workbook_set_dirty(wb_control_workbook(wbcg), true); // its file has the panes
    // Without positions the call thaws the panes that are there.
    if (sv_is_frozen(sv))
        return sv_freeze_panes(sv, nullptr, nullptr);

    const QdlCanvas *cells = scg_pane(scg, 0);
    const CellPos first = cells->top_left, last = cells->last_whole;
    // The part from `frozen` up to, but without, `unfrozen` stays in place. With columns 2 to 11
    // and rows 4 to 23 visible and the cursor at column 5, row 9, columns 2 to 4 and rows 4 to 8
    // stay.
    CellPos frozen = first, unfrozen = sv->edit_pos;
    const bool is_visible =
        unfrozen.col >= first.col && unfrozen.col <= last.col && unfrozen.row >= first.row && unfrozen.row <= last.row;
    // A cursor out of sight or in the first visible cell leaves nothing to cut off. The middle is
    // taken then: for columns 2 to 11 and rows 4 to 23 that is column 6, row 13. A cursor in the
    // first column or row alone freezes in the other direction only, for which both positions get
    // 0.
    if (!is_visible || (unfrozen.col == first.col && unfrozen.row == first.row))
        unfrozen = {(first.col + last.col) / 2, (first.row + last.row) / 2};
    else if (unfrozen.col == first.col)
        frozen.col = unfrozen.col = 0; // rows alone
    else if (unfrozen.row == first.row)
        frozen.row = unfrozen.row = 0;
    // Fails when only one cell is wholly visible, as its middle is that cell again and there would
    // be nothing to freeze.
    g_return_if_fail(unfrozen.col > frozen.col || unfrozen.row > frozen.row);
    sv_freeze_panes(sv, &frozen, &unfrozen);
}

// ---- How a sheet is displayed. This isn't undone, but it is saved with the sheet.

static void redraw(Sheet *sheet)
{
    // This and the next two give one call with different arguments a form that takes only a sheet,
    // as the toggle template needs it.
    sheet_adjust_preferences(sheet, true, false);
}
static void adjust_headers(Sheet *sheet)
{
    sheet_adjust_preferences(sheet, false, false);
}
static void adjust_outlines(Sheet *sheet)
{
    sheet_adjust_preferences(sheet, true, true);
}

template <bool is_cols>
static void turn_outlines(Sheet *sheet)
{
    // The direction is brought up to date first, and the sheet is then adjusted to it. False is
    // for row outlines, true for column outlines.
    sheet_adjust_outline_dir(sheet, is_cols);
    adjust_outlines(sheet);
}

// Flag and follower are template arguments, so each menu item gets a plain function of its own
// without data to carry along.
template <bool SheetFields::*flag, void (*follow)(Sheet *)>
static void toggle(WorkbookControlGUI *wbcg, GtkToggleAction *)
{
    // The flag is flipped and not read from the toggle. If the window's own update of the toggle
    // came through, the sheet would end up with the opposite of what it shows.
    if (wbcg->updating_ui)
        return;
    Sheet *sheet = wbcg_cur_sheet(wbcg);
    g_return_if_fail(IS_SHEET(sheet));
    // Must come before the follower, which works from the new value.
    sheet->*flag = !(sheet->*flag);
    workbook_set_dirty(sheet->workbook, true);
    follow(sheet);
}

static void toggle_full_screen(WorkbookControlGUI *wbcg, GtkToggleAction *)
{
    GtkWindow *window = wbcg_toplevel(wbcg);
    // Only asks for the change. is_fullscreen is set in window_state_changed, once the window
    // reports its new state.
    wbcg->is_fullscreen ? gtk_window_unfullscreen(window) : gtk_window_fullscreen(window);
}

ActionTable view_actions()
{
    return {
        {
            {"ViewNew", nullptr, N_("_New Window..."), nullptr, N_("Open another window on this workbook"),
             dialog_new_view},
            {"ViewFreezeThawPanes", nullptr, N_("_Freeze Panes"), nullptr, N_("Freeze the top left of the sheet"),
             freeze_panes},
            {"ViewZoom", nullptr, N_("_Zoom..."), nullptr, N_("Choose how large this sheet is shown"),
             on_sheet(dialog_zoom)},
            {"ViewZoomIn", "zoom-in", N_("Zoom _In"), "<control>plus", N_("Increase the zoom to make things larger"),
             [](WorkbookControlGUI *wbcg) { wbcg_zoom_step(wbcg, true); }},
            {"ViewZoomOut", "zoom-out", N_("Zoom _Out"), "<control>minus",
             N_("Decrease the zoom to make things smaller"),
             [](WorkbookControlGUI *wbcg) { wbcg_zoom_step(wbcg, false); }},
        },
        {
            {"SheetDisplayOutlines", nullptr, N_("Display _Outlines"), "<control>8",
             N_("Toggle whether or not to display outline groups"),
             toggle<&SheetFields::display_outlines, adjust_outlines>},
            {"SheetOutlineBelow", nullptr, N_("Outlines _Below"), nullptr,
             N_("Toggle whether to display row outlines on top or bottom"),
             toggle<&SheetFields::outline_symbols_below, turn_outlines<false>>},
            {"SheetOutlineRight", nullptr, N_("Outlines _Right"), nullptr,
             N_("Toggle whether to display column outlines on the left or right"),
             toggle<&SheetFields::outline_symbols_right, turn_outlines<true>>},
            {"SheetDisplayFormulas", nullptr, N_("Display _Formulas"), "<control>quoteleft",
             N_("Display the value of a formula or the formula itself"),
             toggle<&SheetFields::display_formulas, sheet_toggle_show_formula>},
            {"SheetHideZeros", nullptr, N_("Hide _Zeros"), nullptr,
             N_("Toggle whether or not to display zeros as blanks"),
             toggle<&SheetFields::hide_zero, sheet_toggle_hide_zeros>},
            {"SheetHideGridlines", nullptr, N_("Hide _Gridlines"), nullptr,
             N_("Toggle whether or not to display gridlines"), toggle<&SheetFields::hide_grid, redraw>},
            {"SheetHideColHeader", nullptr, N_("Hide _Column Headers"), nullptr,
             N_("Toggle whether or not to display column headers"),
             toggle<&SheetFields::hide_col_header, adjust_headers>},
            {"SheetHideRowHeader", nullptr, N_("Hide _Row Headers"), nullptr,
             N_("Toggle whether or not to display row headers"), toggle<&SheetFields::hide_row_header, adjust_headers>},
            {"ViewStatusbar", nullptr, N_("View _Statusbar"), nullptr, N_("Toggle visibility of statusbar"),
             wbcg_toggle_visibility, true},
            {"ViewFullScreen", "view-fullscreen", N_("F_ull Screen..."), "<alt>1", N_("in or out"), toggle_full_screen},
        }};
}
