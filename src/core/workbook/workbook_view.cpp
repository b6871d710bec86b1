/*
 * Keeps what one view shows of its workbook: the current sheet with its sheet view, the style of
 * the edit cell, and the figure computed from the selection. A change goes into the fields first
 * and is then passed on to the controls, which wb_view_each_control walks. wb_view_sheet_focus is
 * the widest path: it switches the sheet and then refreshes the descriptions, the edit line, the
 * style, the menus and the figure, which read the new sheet view. The expression of the figure has
 * to be set before a sheet becomes current, because the recalculation insists on having one.
 */
#include "core/workbook/workbook_view.h"

#include "base/text.h"
#include "core/format/format_render.h"
#include "core/formula/call.h"
#include "core/formula/expr.h"
#include "core/formula/format_suggest.h"
#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/rows_seen.h"
#include "core/style/sheet_style.h"
#include "core/value/cell_name.h"
#include "core/workbook/protection.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// The walk goes over a copy of the list, so detaching may shorten the real one meanwhile. The
// list's reference is given up last, when the control no longer points to this view.
static void workbook_view_end(WorkbookView *wbv)
{
    wb_view_each_control(wbv, [](WorkbookControl *wbc) {
        wb_control_sheet_remove_all(wbc);
        wb_view_detach_control(wbc);
        g_object_unref(wbc);
    });
    if (wbv->wb)
        workbook_detach_view(wbv);
}

GType workbook_view_get_type()
{
    // The type is registered on the first call only; later calls return the stored number.
    static const GType type = object_class_register<WorkbookView, WorkbookViewFields, WorkbookViewClass>(
        "WorkbookView", G_TYPE_OBJECT, nullptr, workbook_view_end);
    return type;
}

WorkbookView *workbook_view_new(Workbook *wb)
{
    if (!wb)
        wb = workbook_new();
    g_return_val_if_fail(wb != nullptr, nullptr);
    auto *wbv = static_cast<WorkbookView *>(g_object_new(workbook_view_get_type(), nullptr));
    // The preference decides for the first view of a workbook only. For a further one it is
    // overwritten below with the setting of the first view.
    wbv->do_auto_completion = qdl_app_use_auto_complete();
    // This is read before the new view is attached, so the front of the list is a view that was
    // there already.
    if (!wb->wb_views.empty()) { // a further window looks as the first one does
        const WorkbookView *first = wb->wb_views.front();
        wbv->show_horizontal_scrollbar = first->show_horizontal_scrollbar;
        wbv->show_vertical_scrollbar = first->show_vertical_scrollbar;
        wbv->show_notebook_tabs = first->show_notebook_tabs;
        wbv->do_auto_completion = first->do_auto_completion;
        wbv->is_protected = first->is_protected;
    }
    workbook_attach_view(wb, wbv);
    // It must stand before the sheets are added: the first sheet added becomes current and starts
    // a recalculation, which requires an expression. There is no current sheet yet, so nothing is
    // computed here.
    wb_view_auto_expr(wbv, _("Sum"), "sum");
    for (Sheet *sheet : wb->sheets)
        wb_view_sheet_add(wbv, sheet);
    // Adding made the first sheet current even if it is hidden. With a hidden A and a visible B, A
    // is current after the loop and the focus then moves to B. If A is visible, the call below
    // returns at once; if no sheet is visible, A stays current.
    const auto shown =
        std::find_if(wb->sheets.begin(), wb->sheets.end(), [](Sheet *sheet) { return sheet->visibility; });
    if (shown != wb->sheets.end())
        wb_view_sheet_focus(wbv, *shown);
    return wbv;
}

Workbook *wb_view_workbook(const WorkbookView *wbv)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), nullptr);
    return wbv->wb;
}

Sheet *wb_view_cur_sheet(const WorkbookView *wbv)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), nullptr);
    return wbv->current_sheet;
}

SheetView *wb_view_cur_sheet_view(const WorkbookView *wbv)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), nullptr);
    return wbv->current_sheet_view;
}

// A protected view counts whatever `check_sheet` says; the protection of the current sheet counts
// only when it is asked for.
bool wb_view_is_protected(const WorkbookView *wbv, bool check_sheet)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), false);
    return wbv->is_protected || (check_sheet && wbv->current_sheet && wbv->current_sheet->is_protected);
}

// ---- Sheets

void wb_view_sheet_add(WorkbookView *wbv, Sheet *new_sheet)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    SheetView *sv = sheet_get_view(new_sheet, wbv); // a sheet that was hidden has kept its view
    if (!sv)
        sv = sheet_view_new(new_sheet, wbv);
    // The first sheet becomes current whether it is visible or not. Both fields are set before the
    // three calls, which read them. With `false` the style is recorded without telling the
    // controls.
    if (!wbv->current_sheet) {
        wbv->current_sheet = new_sheet;
        wbv->current_sheet_view = sv;
        wb_view_format_feedback(wbv, false);
        wb_view_menus_update(wbv);
        wb_view_auto_expr_recalc(wbv);
    }
    // A hidden sheet gets its view as well, but no control is told to add it.
    if (new_sheet->visibility)
        wb_view_each_control(wbv, [&](WorkbookControl *wbc) { wb_control_sheet_add(wbc, sv); });
}

void wb_view_sheet_focus(WorkbookView *wbv, Sheet *sheet)
{
    // Besides saving work this ends a recursion: the field changes before the controls are told,
    // so a control that answers by focusing the same sheet gets no further than here.
    if (wbv->current_sheet == sheet)
        return;
    g_return_if_fail(sheet == nullptr || sheet->index_in_wb >= 0);
    wbv->current_sheet = sheet;
    wb_view_each_control(wbv, [&](WorkbookControl *wbc) { wb_control_sheet_focus(wbc, sheet); });
    // What follows reads the sheet view, not the sheet, and would describe the former sheet if it
    // came before this line.
    wbv->current_sheet_view = sheet_get_view(sheet, wbv);
    // With `true` the text names the edit cell, or the selected range if that has a name, instead
    // of giving the size of the selection.
    wb_view_selection_desc(wbv, true, nullptr);
    wb_view_edit_line_set(wbv, nullptr);
    wb_view_format_feedback(wbv, true);
    wb_view_menus_update(wbv);
    wb_view_auto_expr_recalc(wbv);
    if (sheet)
        wb_view_each_control(wbv, wb_control_zoom_feedback);
}

// ---- Controls and settings

void wb_view_attach_control(WorkbookView *wbv, WorkbookControl *wbc)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    g_return_if_fail(IS_WORKBOOK_CONTROL(wbc));
    // A control belongs to one view at a time and must be detached before it can join another.
    g_return_if_fail(wbc->wb_view == nullptr);
    // No reference is added here: the list takes over the caller's, and workbook_view_end gives it
    // up.
    wbv->controls.push_back(wbc);
    wbc->wb_view = wbv;
    if (wbv->wb)
        wb_control_update_title(wbc);
}

// Cuts the link on both sides but leaves the reference alone. Whoever detaches a control has to
// release what the list held, as workbook_view_end does.
void wb_view_detach_control(WorkbookControl *wbc)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL(wbc));
    g_return_if_fail(IS_WORKBOOK_VIEW(wbc->wb_view));
    std::erase(wbc->wb_view->controls, wbc);
    wbc->wb_view = nullptr;
}

void wb_view_set_attribute(WorkbookView *wbv, const char *name, const char *value)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    g_return_if_fail(name != nullptr);
    g_return_if_fail(value != nullptr);
    // Ties the full attribute name, prefix included, to the field that it sets. A further setting
    // needs only a line here, as long as it is a bool of WorkbookViewFields.
    static const struct {
        const char *name;
        bool WorkbookViewFields::*field;
    } attributes[] = {
        {"WorkbookView::show_horizontal_scrollbar", &WorkbookViewFields::show_horizontal_scrollbar},
        {"WorkbookView::show_vertical_scrollbar", &WorkbookViewFields::show_vertical_scrollbar},
        {"WorkbookView::show_notebook_tabs", &WorkbookViewFields::show_notebook_tabs},
        {"WorkbookView::do_auto_completion", &WorkbookViewFields::do_auto_completion},
        {"WorkbookView::is_protected", &WorkbookViewFields::is_protected},
    };
    for (const auto &attribute : attributes)
        if (strcmp(attribute.name, name) == 0) {
            // Only the word TRUE, in upper or lower case, switches a setting on. "true" gives
            // true, while "1" and "yes" give false without a warning.
            wbv->*attribute.field = g_ascii_strcasecmp(value, "TRUE") == 0;
            return;
        }
    g_warning("WorkbookView unknown arg '%s'", name);
}

void wb_view_preferred_size(WorkbookView *wbv, int width, int height)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    wbv->preferred_width = width;
    wbv->preferred_height = height;
}

void wb_view_prefs_update(WorkbookView *wbv)
{
    wb_view_each_control(wbv, wb_control_prefs_update);
    workbook_protection_changed(wbv->wb);
}

// ---- The status bar's expression

void wb_view_auto_expr(WorkbookView *wbv, const char *descr, const char *func_name)
{
    wbv->auto_expr_desc = std::string(descr); // a copy first: it may be the old one
    // The stored call only says which function to use. Its arguments depend on the selection, so
    // wb_view_auto_expr_recalc makes them anew each time.
    wbv->auto_expr.reset(qdl_expr_new_funcall(qdl_func_lookup(func_name, nullptr), {}));
    if (wbv->current_sheet)
        wb_view_auto_expr_recalc(wbv);
}

// As a cell would show it.
static std::string shown_like_its_cells(Value *result, const QdlExpr *call, const EvalPos &pos)
{
    // The call is needed with its arguments, since the result takes its looks from them; the
    // stored call has none.
    value_look_like_operands(result, call, &pos);
    // A text, an error or a number without a format has nothing to be formatted with and is shown
    // plainly.
    if (!result->fmt || !value_type_is_number(result->type))
        return value_peek_string(result);
    const std::string text = format_value(result->fmt, result, nullptr, -1, workbook_date_conv(pos.sheet->workbook));
    // A format may pad with spaces, which would stand oddly behind the label. For "  12 " begin is
    // 2 and end is 3, so two characters from position 2 are kept. If nothing but spaces came out,
    // the plain value is shown instead.
    const size_t begin = text.find_first_not_of(' '), end = text.find_last_not_of(' ');
    return begin == std::string::npos ? value_peek_string(result) : text.substr(begin, end + 1 - begin);
}

// Turns the selection into arguments for the stored function, evaluates it and hands the controls
// one line of text, such as "Sum=42".
void wb_view_auto_expr_recalc(WorkbookView *wbv)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    g_return_if_fail(wbv->auto_expr != nullptr);
    if (!wbv->current_sheet_view)
        return;
    // Inserting at the front reverses the order in which selection_apply reports the ranges.
    std::vector<Range> selected;
    selection_apply(
        wbv->current_sheet_view, [&](SheetView *, const Range *range) { selected.insert(selected.begin(), *range); },
        false);
    // The figure stands beside the cells that are visible, and speaks of them.
    if (const std::vector<Range> visible = sheet_ranges_visible(wbv->current_sheet, selected); !visible.empty())
        selected = visible;
    std::vector<QdlExpr *> args;
    for (const Range &range : selected)
        args.push_back(qdl_expr_new_constant(value_new_cellrange_r(wbv->current_sheet, &range)));
    EvalPos pos;
    eval_pos_init_sheet(&pos, wbv->current_sheet);
    // This names the stored call without arguments; the arguments reach the function as a separate
    // list.
    FunctionEvalInfo ei = {&pos, wbv->auto_expr.get()};
    // Built from the same argument expressions that the function gets below. It has to last until
    // the text is made, because shown_like_its_cells looks at the operands.
    const OwnedExpr call(qdl_expr_new_funcall(wbv->auto_expr->call.func, args));
    OwnedValue result(function_call_with_list(&ei, int(args.size()), args.data(), QDL_EXPR_EVAL_SCALAR));
    // A missing result replaces the whole text, label included.
    wbv->auto_expr_value_as_string =
        result ? wbv->auto_expr_desc + "=" + shown_like_its_cells(result.get(), call.get(), pos) : _("Internal ERROR");
    wb_view_each_control(wbv, wb_control_auto_expr_value);
    workbook_paint_read_results(wbv->wb);
}

// ---- What the controls show

void wb_view_format_feedback(WorkbookView *wbv, bool display)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    const SheetView *sv = wbv->current_sheet_view;
    if (!sv)
        return;
    const QdlStyle *style = sheet_style_get(sv_sheet(sv), sv->edit_pos.col, sv->edit_pos.row);
    StyleFormat *own = mstyle_get_format(style), *shown = own;
    // General says nothing about looks, so the format that came with the cell's value is shown
    // instead, if there is one. A format that was set on the cell itself takes precedence.
    if (style_format_is_general(own)) {
        const Cell *cell = sheet_cell_get(sv_sheet(sv), sv->edit_pos.col, sv->edit_pos.row);
        if (cell && cell->value && cell->value->fmt)
            shown = cell->value->fmt;
    }
    // With nothing borrowed from the value, the style itself is kept under a reference. The same
    // pointer as last time means that the controls know it already, so they are not told again.
    if (style_format_equal(shown, own)) {
        if (style == wbv->current_format.get())
            return;
        wbv->current_format.reset(mstyle_ref(style));
    } else {
        // The format goes into a copy, because the style came from the sheet and changing it would
        // change the cells that use it.
        wbv->current_format.reset(mstyle_copy(style));
        mstyle_set_format(wbv->current_format.get(), shown);
    }
    if (display)
        wb_view_each_control(wbv, [](WorkbookControl *wbc) { wb_control_style_feedback(wbc, nullptr); });
}

void wb_view_menus_update(WorkbookView *wbv)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    if (!wbv->current_sheet)
        return;
    wb_view_each_control(wbv, [&](WorkbookControl *wbc) {
        wb_control_menu_state_update(wbc, WBC_MENU_ALL);
        wb_control_menu_state_sheet_prefs(wbc, wbv->current_sheet);
        wb_control_update_action_sensitivity(wbc);
    });
}

// Sends the text to `one`, or to the controls of the view if that is null. The pointer passed on
// is good only while `text` lives, which covers these calls.
static void tell(WorkbookView *wbv, WorkbookControl *one, void (*dispatch)(WorkbookControl *, const char *),
                 const std::string &text)
{
    if (one)
        dispatch(one, text.c_str());
    else
        wb_view_each_control(wbv, [&](WorkbookControl *wbc) { dispatch(wbc, text.c_str()); });
}

void wb_view_edit_line_set(WorkbookView *wbv, WorkbookControl *wbc)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    const SheetView *sv = wbv->current_sheet_view;
    if (!sv || (!wbc && wbv->controls.empty())) // a cell that nobody sees needs no record
        return;
    std::string text;
    // Without a cell the text stays empty, which clears the edit line.
    if (const Cell *cell = sheet_cell_get(sv_sheet(sv), sv->edit_pos.col, sv->edit_pos.row)) {
        text = cell_get_entered_text(cell);
        // A part of an array shows the size of the whole and its own place in it. For the text T
        // in an array of 2 rows and 3 columns, at y 1 and x 0, this gives {T}(2,3)[1][0].
        if (const QdlExpr *part = cell_is_array(cell); part && !text.empty())
            text = text_printf("{%s}(%d,%d)[%d][%d]", text.c_str(), part->array.rows, part->array.cols, part->array.y,
                               part->array.x);
    }
    tell(wbv, wbc, wb_control_edit_line_set, text);
}

static std::string selection_text(const SheetView *sv, bool use_pos)
{
    // There must be a selection; wb_view_selection_desc checks that before it calls.
    const Range &range = sv->selections.front();
    // A merged area that is selected exactly counts as one cell, although its range spans several.
    const Range *merged = sheet_merge_is_corner(sv_sheet(sv), &range.start);
    if (use_pos || range_is_singleton(&range) || (merged && *merged == range)) {
        const char *name = sheet_names_check(sv_sheet(sv), &range);
        return name ? name : cellpos_as_string(&sv->edit_pos);
    }
    // Rows are tested first, so a selection of full height is given in columns only: three whole
    // columns are "3C", and the whole sheet is counted in columns, too. Two full rows are "2R",
    // and 3 rows by 2 columns are "3R x 2C".
    const int rows = range_height(&range), cols = range_width(&range);
    if (rows == SHEET_MAX_ROWS)
        return text_printf(_("%dC"), cols);
    if (cols == SHEET_MAX_COLS)
        return text_printf(_("%dR"), rows);
    return text_printf(_("%dR x %dC"), rows, cols);
}

void wb_view_selection_desc(WorkbookView *wbv, bool use_pos, WorkbookControl *wbc)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    const SheetView *sv = wbv->current_sheet_view;
    if (!sv)
        return;
    g_return_if_fail(!sv->selections.empty());
    tell(wbv, wbc, wb_control_selection_descr_set, selection_text(sv, use_pos));
}
