/*
 * Takes the record of a sheet from its making through naming and showing to its end.
 * sheet_new_with_type fills a new record or one that stood for an absent sheet, and sheet_destroy
 * empties it again, dependencies before cells. set_name derives the stored forms of a name
 * together, while sheet_rename also keeps the workbook's sheet_hash in step. What changes the look
 * of cells first drops or redoes their rendered texts, then reaches the controls through
 * sheet_views.
 */
#include "core/sheet/sheet.h"

#include "base/text.h"
#include "core/formula/past_moves.h"
#include "core/formula/relocate.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/followed_range.h"
#include "core/sheet/print_info.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/scenario.h"
#include "core/sheet/sheet_update.h"
#include "core/sheet/solver_param.h"
#include "core/style/sheet_style.h"
#include "core/style/style_font.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"

#include <algorithm>
#include <cmath>
#include <ranges>

static GType sheet_get_type()
{
    static const GType type = object_class_register<Sheet, SheetFields, SheetClass>("Sheet", G_TYPE_OBJECT, nullptr);
    return type;
}

// ---- Names

std::string sheet_name_quote(const char *name_unquoted)
{
    g_return_val_if_fail(name_unquoted != nullptr, "");
    g_return_val_if_fail(name_unquoted[0] != 0, "");
    // Quotes are needed unless the name starts with a letter and goes on with letters and digits
    // alone: Sheet1 stays as it is, 1st becomes '1st' and Bob's becomes 'Bob\'s'. A character that
    // gets a backslash is no letter or digit, so it forces the quotes too.
    bool quote = !g_unichar_isalpha(g_utf8_get_char(name_unquoted));
    std::string quoted = "'";
    for (const char *p = name_unquoted; *p; p = g_utf8_next_char(p)) {
        quote |= !g_unichar_isalnum(g_utf8_get_char(p));
        if (*p == '\'' || *p == '\\')
            quoted += '\\';
        quoted.append(p, size_t(g_utf8_next_char(p) - p));
    }
    return quote ? quoted + "'" : name_unquoted;
}

// Touches the sheet alone. For a sheet that sheet_hash lists, the caller takes out the old key
// before this and enters the new one after it, since name_case_insensitive is the key.
static void set_name(Sheet *sheet, const char *name)
{
    std::string copy = name; // `name` may be the sheet's own
    sheet->name_quoted = sheet_name_quote(copy.c_str());
    sheet->name_unquoted_collate_key = OwnedText(g_utf8_collate_key(copy.c_str(), -1)).get();
    sheet->name_case_insensitive = text_casefold(copy);
    sheet->name_unquoted = std::move(copy);
}

const char *sheet_quoted_name(const Sheet *sheet)
{
    return sheet->name_quoted.c_str();
}

void sheet_rename(Sheet *sheet, const char *new_name)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(new_name != nullptr);
    // While several sheets exchange their names, the old one may stand for another sheet already.
    auto &by_name = sheet->workbook->sheet_hash;
    // Say X is called a and Y is called b, and they swap. Renaming X puts it under b; renaming Y
    // then finds X under b and must leave that entry, or X would be lost from the table.
    const auto old = by_name.find(sheet->name_case_insensitive);
    if (old != by_name.end() && old->second == sheet)
        by_name.erase(old);
    // Has to come before set_name, while the sheet still carries its old name.
    past_name_note(sheet, new_name);
    set_name(sheet, new_name);
    // A sheet outside the workbook's list gets no entry here, so a lookup by name can't find it
    // through this call.
    if (sheet->index_in_wb >= 0)
        by_name[sheet->name_case_insensitive] = sheet;
    for (SheetView *sv : sheet->sheet_views)
        sv->edit_content_changed = true;
    followed_ranges_rename(sheet);
}

// ---- Beginning and end

Sheet *absent_sheet_new(const char *name)
{
    // The signature isn't set, so IS_SHEET is false for this record until sheet_new_with_type
    // takes it over. An empty name is left unset because sheet_name_quote refuses one.
    auto *sheet = static_cast<Sheet *>(g_object_new(sheet_get_type(), nullptr));
    if (*name)
        set_name(sheet, name);
    qdl_app_keep_dead_sheet(sheet);
    return sheet;
}

void absent_sheet_rename(Sheet *sheet, const char *name)
{
    set_name(sheet, name);
}

Sheet *sheet_new(Workbook *wb, const char *name)
{
    return sheet_new_with_type(wb, name, SHEET_DATA);
}

// In points: as many digits as the standard width holds of 10 points.
static double usual_col_width()
{
    // Grows with the font but never shrinks below 48: a size of 8 or 10 gives 48, a size of 12
    // gives 57.6.
    return 48 * std::max(1.0, qdl_app_prefs->defaultfont_size / 10.);
}

// In points: enough for the default font, with the grid line below it.
static double usual_row_height(const Sheet *sheet)
{
    const OwnedStyle style(sheet_style_default(sheet));
    const OwnedFont font(mstyle_get_font(style.get(), sheet->context.get(), 1));
    // The font height is in pixels and 72 points make an inch. At 96 dots per inch a height of 19
    // gives 20 * 72 / 96 = 15 points; a height of 16 or less gives the minimum, 12.75.
    return std::max(12.75, (font->height + 1) * 72 / qdl_app_display_dpi_get(false));
}

Sheet *sheet_new_with_type(Workbook *wb, const char *name, SheetKind type)
{
    g_return_val_if_fail(wb != nullptr, nullptr);
    g_return_val_if_fail(name != nullptr, nullptr);
    Sheet *sheet = absent_sheet_take(wb, name);
    if (sheet) { // whoever refers to it from elsewhere stays
        QdlDepContainer *deps = sheet->deps;
        QdlNamedExprCollection *names = sheet->names;
        // Replaces the fields but not the GObject part or the address, so pointers held elsewhere
        // still lead here. It would null deps and names as well, hence they are carried across.
        static_cast<SheetFields &>(*sheet) = SheetFields();
        sheet->deps = deps;
        sheet->names = names;
    } else {
        sheet = static_cast<Sheet *>(g_object_new(sheet_get_type(), nullptr));
    }
    // Set early because functions called further down, such as sheet_set_zoom_factor, turn back
    // when IS_SHEET fails.
    sheet->signature = SHEET_SIGNATURE;
    sheet->workbook = wb;
    set_name(sheet, name);
    sheet->print_info.reset(print_info_new());
    sheet->solver_parameters.reset(solver_param_new());
    sheet_col_set_default_size_pts(sheet, usual_col_width());
    if (!sheet->deps)
        sheet->deps = qdl_dep_container_new();
    // The default style and the context must both be there before usual_row_height, which gets its
    // font from them.
    sheet_style_init(sheet);
    sheet->context = Ref(qdl_pango_context_get());
    sheet_row_set_default_size_pts(sheet, usual_row_height(sheet));
    // Forced, because last_zoom_factor_used starts at 1: with a preferred zoom of 1 the call would
    // otherwise return before working out pixel sizes.
    sheet_set_zoom_factor(sheet, qdl_app_prefs->gui_window_zoom, true, false); // nobody sees it yet

    sheet->sheet_type = type;
    sheet->display_formulas = type == SHEET_XLM;
    sheet->hide_grid = sheet->hide_col_header = sheet->hide_row_header = type == SHEET_OBJECT;
    return sheet;
}

// Nobody reads the cells any more, so they end without telling anyone.
static void destroy_contents(Sheet *sheet)
{
    // sheet_deps_destroy must have run, so that no dependency still points at a cell destroyed
    // here.
    g_return_if_fail(sheet->deps == nullptr);
    // The list is emptied before the first filter is freed, so the loop walks a vector that
    // nothing else can reach through the sheet.
    for (QdlFilter *filter : std::exchange(sheet->filters, {}))
        qdl_filter_free(filter);
    sheet->merged.reset();
    sheet_each_record(sheet, whole_sheet, [](Cell *cell) {
        cell->base.flags &= ~CELL_IN_SHEET;
        cell_destroy(cell);
    });
    // Up to here the store still holds pointers to destroyed cells; no cell may be looked up
    // between the walk and this line.
    sheet->cells = {};
    sheet->cols = ColRowCollection(SHEET_MAX_COLS);
    sheet->rows = ColRowCollection(SHEET_MAX_ROWS);
}

void sheet_destroy(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    sheet->print_info.reset();
    sheet_objects_clear(sheet, nullptr, G_TYPE_NONE);
    if (!sheet->sheet_objects.empty())
        g_warning("There is a problem with sheet objects");
    sheet->solver_parameters.reset();
    scenario_free_all(sheet->scenarios);
    sheet_deps_destroy(sheet);
    destroy_contents(sheet);
    sheet_style_shutdown(sheet);
    sheet->tab_color.reset();
    sheet->tab_text_color.reset();
    sheet->context = {};
    // Comes after the steps that work on a live sheet. From here on IS_SHEET is false.
    sheet->signature = 0;
    // An idle callback waiting with this sheet as its data would otherwise run on the emptied
    // record.
    g_idle_remove_by_data(sheet);
    qdl_app_keep_dead_sheet(sheet);
}

// ---- Changed or not

void sheet_set_dirty(Sheet *sheet, bool is_dirty)
{
    g_return_if_fail(IS_SHEET(sheet));
    // A sheet that was modified loses pristine at the next call, even one that marks it
    // unmodified. So after a change and a save, sheet_is_pristine stays false although modified is
    // false again.
    if (sheet->modified)
        sheet->pristine = false;
    // Worked out before the lines below change either state. The titles are updated when the first
    // change makes an unmodified workbook dirty, not at each later one.
    const bool is_news = is_dirty && !sheet->modified && !workbook_is_dirty(sheet->workbook);
    sheet->modified = is_dirty;
    if (is_dirty)
        workbook_has_changed(sheet->workbook);
    if (is_news)
        workbook_each_control(sheet->workbook, wb_control_update_title);
}

bool sheet_is_pristine(const Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    return sheet->pristine && !sheet->modified;
}

// ---- How it is shown

static void each_control(const Sheet *sheet, auto &&function)
{
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        for (SheetControl *sc : std::views::reverse(sv->controls))
            function(sc);
}

// The windows in which this sheet is the one in front.
static void each_window_showing(const Sheet *sheet, auto &&function)
{
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        if (sv->wbv->current_sheet == sheet)
            for (WorkbookControl *wbc : std::views::reverse(sv->wbv->controls))
                function(wbc);
}

// The cell's text is laid out anew when it is next drawn.
static void forget_text(Cell *cell)
{
    if (!cell->rendered_value)
        return;
    // Neighbouring texts may spill differently once this one is laid out anew, so the row's spans
    // are flagged too.
    cell_row_info(cell)->needs_respan = true;
    rendered_value_destroy(std::exchange(cell->rendered_value, nullptr));
}

void sheet_set_zoom_factor(Sheet *sheet, double factor, bool force, bool update)
{
    g_return_if_fail(IS_SHEET(sheet));
    // Keeps the zoom between 10% and 500%. fmax ignores a NaN, which therefore ends as 0.1.
    factor = std::fmin(std::fmax(factor, 0.1), 5.0);
    if (!force && std::fabs(factor - sheet->last_zoom_factor_used) < 0.0001)
        return;
    sheet->last_zoom_factor_used = factor;
    for (const bool is_cols : {false, true}) {
        ColRowCollection &infos = is_cols ? sheet->cols : sheet->rows;
        colrow_compute_pixels_from_pts(&infos.default_info, sheet, is_cols);
        // Rows and columns with a record of their own need new pixel sizes too; the others follow
        // default_info.
        colrow_foreach(infos, 0, infos.max_used, [&](ColRowInfo *cri) {
            colrow_compute_pixels_from_pts(cri, sheet, is_cols);
            return false;
        });
    }
    sheet_each_record(sheet, whole_sheet, forget_text);
    each_control(sheet, sc_set_zoom_factor);
    if (!update)
        return;
    // These flags tell sheet_update_only_grid what to do, so they come before it. The position {0,
    // 0} takes in objects from the first cell on.
    sheet->priv.recompute_spans = true;
    sheet->priv.recompute_visibility = true;
    sheet->priv.reposition_objects = {0, 0};
    sheet_update_only_grid(sheet);
    each_window_showing(sheet, [](WorkbookControl *wbc) { wb_control_zoom_feedback(wbc); });
}

// Menus change just where this sheet is in front, but each of its controls is adjusted. Resizing
// comes before redrawing, so the drawing uses the new sizes.
void sheet_adjust_preferences(const Sheet *sheet, bool redraw, bool resize)
{
    g_return_if_fail(IS_SHEET(sheet));
    each_window_showing(sheet, [&](WorkbookControl *wbc) { wb_control_menu_state_sheet_prefs(wbc, sheet); });
    each_control(sheet, [&](SheetControl *sc) {
        sc_adjust_preferences(sc);
        if (resize)
            sc_resize(sc, false);
        if (redraw)
            sc_redraw_all(sc, true);
    });
}

// Doesn't flip hide_zero: the caller has set it already. Zeros without a rendered text are left
// out, as they have nothing outdated to redo.
void sheet_toggle_hide_zeros(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    sheet_each_record(sheet, whole_sheet, [](Cell *cell) {
        if (cell->rendered_value && cell_is_zero(cell))
            cell_render_value(cell, true);
    });
    sheet_adjust_preferences(sheet, true, false);
}

void sheet_toggle_show_formula(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    sheet_each_record(sheet, whole_sheet, [](Cell *cell) {
        // Constants are skipped because the setting concerns formulas. Their texts are dropped
        // rather than made at once, unlike in sheet_toggle_hide_zeros.
        if (cell_has_expr(cell))
            forget_text(cell);
    });
    sheet_adjust_preferences(sheet, true, false);
}

void sheet_set_visibility(Sheet *sheet, bool visible)
{
    g_return_if_fail(sheet != nullptr);
    // Without this an unchanged setting would still mark the sheet as modified.
    if (sheet->visibility == visible)
        return;
    sheet->visibility = visible;
    sheet_set_dirty(sheet, true);
    if (visible)
        workbook_sheet_unhide_controls(sheet->workbook, sheet);
    else
        workbook_sheet_hide_controls(sheet->workbook, sheet);
}

void sheet_set_tab_color(Sheet *sheet, StyleColor *tab_color, StyleColor *text_color)
{
    g_return_if_fail(IS_SHEET(sheet));
    // Null takes the colour away. The loop then tells each window of the workbook, since the tab
    // shows even where another sheet is in front.
    sheet->tab_color.reset(tab_color);
    sheet->tab_text_color.reset(text_color);
    for (WorkbookView *wbv : std::views::reverse(sheet->workbook->wb_views))
        for (WorkbookControl *wbc : std::views::reverse(wbv->controls))
            wb_control_sheet_rename(wbc, sheet);
}

// ---- Views

void sheet_attach_view(Sheet *sheet, SheetView *sv)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(IS_SHEET_VIEW(sv));
    // A view shows one sheet at a time: it must go through sheet_detach_view before it is attached
    // elsewhere.
    g_return_if_fail(sv->sheet == nullptr);
    sheet->sheet_views.push_back(sv);
    sv->sheet = sheet;
}

void sheet_detach_view(SheetView *sv)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(IS_SHEET(sv->sheet));
    std::erase(sv->sheet->sheet_views, sv);
    sv->sheet = nullptr;
}

SheetView *sheet_get_view(const Sheet *sheet, const WorkbookView *wbv)
{
    if (!sheet)
        return nullptr;
    // Searched from the end, so the view attached last would win. A null sheet or one without a
    // matching view gives null.
    const auto found = std::find_if(sheet->sheet_views.rbegin(), sheet->sheet_views.rend(),
                                    [&](const SheetView *sv) { return sv->wbv == wbv; });
    return found == sheet->sheet_views.rend() ? nullptr : *found;
}
