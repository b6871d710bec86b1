/*
 * Puts the results of a tool on a sheet: in a given range, on a new sheet or in a new workbook.
 * The output area is first fitted to the results, then prepared and cleared, and then filled
 * through the cell functions, whose columns and rows count from the area's corner plus the current
 * offsets. Writes that fall outside are dropped silently, so a tool may write its whole table
 * without checking. dao_redraw_respan closes a run, bringing the area up to date and turning
 * formulas into values if these are wanted.
 */
#include "tools/dao.h"

#include "base/places.h"
#include "base/text.h"
#include "core/command/command.h"
#include "core/format/format.h"
#include "core/format/quantity.h"
#include "core/formula/eval_pos.h"
#include "core/formula/format_suggest.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"
#include "core/value/cell_name.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cstdarg>

const char tool_overlap_err[] = N_("The output range overlaps with the input ranges.");

// Both ends belong to the range: start_col 2 with 3 cols covers columns 2 to 4.
static Range area_of(const AnalysisOutput *dao)
{
    return {{dao->start_col, dao->start_row}, {dao->start_col + dao->cols - 1, dao->start_row + dao->rows - 1}};
}

static bool is_new(const AnalysisOutput *dao)
{
    return dao->kind == DAO_NEW_SHEET || dao->kind == DAO_NEW_WORKBOOK;
}
// A chosen single cell stands for the corner of an output that may grow; a larger choice is a
// limit.
static bool is_single_cell(const AnalysisOutput *dao)
{
    return dao->cols == 1 && dao->rows == 1;
}

// ---- The steps of a run

void dao_adjust(AnalysisOutput *dao, int cols, int rows)
{
    // Taken before the first fit, which changes cols and would make the same question come out
    // differently for the rows.
    const bool grows = is_single_cell(dao);
    // A negative size leaves the present one alone, and 0 becomes 1. For 5 wanted columns, a
    // single cell grows to 5, while a choice of 3 stays at 3; for 2 wanted, that choice shrinks to
    // 2. The sheet's edge limits them all.
    const auto fit = [&](int &size, int wanted, int room) {
        if (wanted >= 0)
            size = std::max(1, grows ? wanted : std::min(size, wanted));
        size = std::min(size, room);
    };
    fit(dao->cols, cols, SHEET_MAX_COLS - dao->start_col);
    fit(dao->rows, rows, SHEET_MAX_ROWS - dao->start_row);
    dao->has_known_size = true;
}

// Of whole columns, what is joined to the results: an older, longer list. Another table farther down stays.
static int joined_rows(const AnalysisOutput *dao)
{
    Range next = area_of(dao);
    do
        next.start.row = ++next.end.row;
    while (next.end.row < SHEET_MAX_ROWS && !sheet_is_region_empty(dao->sheet, &next));
    return next.end.row - dao->start_row;
}

// Fits the area to the results and refuses if it would overwrite the input. The choice is
// remembered first, since dao_adjust replaces it: it decides whether room is lacking and how much
// is to be cleared.
Outcome tool_adjust(AnalysisOutput *dao, int cols, int rows, const std::vector<GlobalRange> &input)
{
    const bool is_cell = is_single_cell(dao);
    const int chosen_cols = dao->cols, chosen_rows = dao->rows;
    dao->lacks_room = !is_cell && (cols > chosen_cols || rows > chosen_rows);
    dao_adjust(dao, cols, rows);
    if (dao->kind == DAO_RANGE && dao->clear && !is_cell) { // also what a longer list has left there
        dao->cols = chosen_cols;
        // A choice that reaches the sheet's last row is cut to what joined_rows finds; a shorter
        // one is cleared in full. The columns are set before, as joined_rows looks at their whole
        // width.
        dao->rows = dao->start_row + chosen_rows < SHEET_MAX_ROWS ? chosen_rows : joined_rows(dao);
    }
    const GlobalRange area = {dao->sheet, area_of(dao)};
    // Tested with the final area, so input that would merely be cleared counts as covered, too.
    // New sheets can't hold any input.
    dao->covers_input = dao->kind == DAO_RANGE && std::ranges::any_of(input, [&](const GlobalRange &r) {
                            return global_range_overlap(&area, &r);
                        });
    return done_if(!dao->covers_input);
}

// The format needs one %s for the place and is translated here, so callers pass it untranslated.
void dao_command_descriptor(const AnalysisOutput *dao, const char *format, std::string *result)
{
    g_return_if_fail(result != nullptr);
    const Range area = area_of(dao);
    const std::string place = dao->kind == DAO_NEW_SHEET      ? _("New Sheet")
                              : dao->kind == DAO_NEW_WORKBOOK ? _("New Workbook")
                                                              : cmd_range_to_str_utility(dao->sheet, &area);
    *result = text_printf(_(format), place.c_str());
}

// Replaces a size that dao_adjust has fitted: on a new sheet the area is all of it, and only the
// sheet's edge limits the writes.
static void use_whole_sheet(AnalysisOutput *dao, Sheet *sheet)
{
    dao->sheet = sheet;
    dao->start_col = dao->start_row = 0;
    dao->cols = SHEET_MAX_COLS;
    dao->rows = SHEET_MAX_ROWS;
}

void dao_prepare_output(AnalysisOutput *dao, const char *name)
{
    if (dao->kind == DAO_NEW_SHEET) {
        Workbook *wb = wb_control_workbook(dao->wbc);
        const std::string free_name =
            workbook_sheet_get_free_name(wb, text_printf(_("%s (1)"), name).c_str(), false, true);
        use_whole_sheet(dao, sheet_new(wb, free_name.c_str()));
        workbook_sheet_attach(wb, dao->sheet, nullptr);
    } else if (dao->kind == DAO_NEW_WORKBOOK) {
        // Under the 1900 and 1904 systems the same number stands for days 1462 apart, so the new
        // workbook must count like the old one.
        Workbook *wb = workbook_new();
        // Dates are copied as numbers.
        workbook_set_1904(wb, workbook_date_conv(wb_control_workbook(dao->wbc))->use_1904);
        use_whole_sheet(dao, sheet_new(wb, name));
        workbook_sheet_attach(wb, dao->sheet, nullptr);
        // Only now, as the old control was still needed for the date system. Later steps reach the
        // new workbook through it.
        dao->wbc = wb_control_wrapper_new(dao->wbc, nullptr, wb, nullptr);
    } else if (is_single_cell(dao) && !dao->has_known_size) {
        // Nobody has said how large the results are, so the area opens up to the sheet's end;
        // otherwise place_of would drop all but one cell of a range. After dao_adjust, one by one
        // is a real size and stays.
        dao->rows = SHEET_MAX_ROWS - dao->start_row;
        dao->cols = SHEET_MAX_COLS - dao->start_col;
    }
    dao->offset_col = dao->offset_row = 0;
}

Outcome dao_format_output(AnalysisOutput *dao)
{
    // A sheet made for the output has nothing to clear.
    if (is_new(dao))
        return Outcome::DONE;
    const Range area = area_of(dao);
    // Checked before anything is cleared, so that a refusal leaves the sheet as it was.
    if (dao->kind == DAO_RANGE && sheet_range_splits_region(dao->sheet, &area, nullptr, QDL_CMD_CONTEXT(dao->wbc)))
        return Outcome::REFUSED;
    // Merged cells are undone in any case; values, formats and comments go only as the options
    // say.
    SheetClearFlags flags = CLEAR_NO_ARRAY_CHECK | CLEAR_MERGES;
    if (dao->clear)
        flags |= CLEAR_VALUES | CLEAR_RECALC_DEPS;
    if (!dao->retain_format)
        flags |= CLEAR_FORMATS;
    if (!dao->retain_comments)
        flags |= CLEAR_COMMENTS;
    sheet_clear_region(dao->sheet, area.start.col, area.start.row, area.end.col, area.end.row, flags,
                       QDL_CMD_CONTEXT(dao->wbc));
    return Outcome::DONE;
}

// Handles the steps that are alike for the tools. No result means that the step is the tool's own,
// such as sizing the output or writing it.
std::optional<Outcome> dao_common_step(AnalysisOutput *dao, AnalysisEngineStep step, std::string *descriptor,
                                       const char *descriptor_format, const char *name)
{
    switch (step) {
    case ENGINE_STEP_DESCRIBE:
        dao_command_descriptor(dao, descriptor_format, descriptor);
        return Outcome::DONE;
    case ENGINE_STEP_PREPARE_OUTPUT:
        dao_prepare_output(dao, name);
        return Outcome::DONE;
    case ENGINE_STEP_FORMAT_OUTPUT:
        return dao_format_output(dao);
    case ENGINE_STEP_FINAL_CHECK:
    case ENGINE_STEP_CLEAN_UP:
        return Outcome::DONE;
    default:
        return std::nullopt;
    }
}

// ---- Cells

// The place on the sheet, or none when a write there is dropped. Comments pass their position with the offsets taken off.
static std::optional<CellPos> place_of(const AnalysisOutput *dao, int col, int row)
{
    // Only a range is limited by its size; in other kinds of output the sheet's edge is the one
    // limit.
    if (dao->kind == DAO_RANGE && (col >= dao->cols || row >= dao->rows))
        return {};
    const CellPos pos = {dao->start_col + col, dao->start_row + row};
    if (pos.col < 0 || pos.row < 0 || pos.col >= SHEET_MAX_COLS || pos.row >= SHEET_MAX_ROWS)
        return {};
    return pos;
}

static std::optional<CellPos> place_with_offsets(const AnalysisOutput *dao, int col, int row)
{
    return place_of(dao, col + dao->offset_col, row + dao->offset_row);
}

bool dao_cell_is_visible(const AnalysisOutput *dao, int col, int row)
{
    return place_with_offsets(dao, col, row).has_value();
}

// Takes over the value. If the place is outside, OwnedValue frees it here, so callers needn't look
// first.
void dao_set_cell_value(AnalysisOutput *dao, int col, int row, Value *v)
{
    OwnedValue value(v);
    if (const auto pos = place_with_offsets(dao, col, row))
        sheet_cell_set_value(sheet_cell_fetch(dao->sheet, pos->col, pos->row), value.release());
}

void dao_copy_value(AnalysisOutput *dao, int col, int row, const Value *value, const Sheet *sheet, const CellPos &pos)
{
    // The copy is changed below, while the source's value must keep its own format.
    Value *copy = value_dup(value);
    if (value_type_is_number(copy->type)) {
        StyleFormat *of_style = mstyle_get_format(sheet_style_get(sheet, pos.col, pos.row));
        const Value *current = sheet_cell_get_value(sheet, pos.col, pos.row);
        // A format set on the source cell goes before the one that the value carries. Only if
        // neither exists is the cell's current value turned to.
        if (!style_format_is_general(of_style))
            value_set_fmt(copy, of_style);
        else if (!copy->fmt)
            value_take_place(copy, current);
    }
    dao_set_cell_value(dao, col, row, copy);
}

void dao_copy_cell(AnalysisOutput *dao, int col, int row, const Sheet *sheet, const CellPos &pos)
{
    Cell *cell = sheet_cell_get(sheet, pos.col, pos.row);
    // A cell that doesn't exist still writes an empty value, so that nothing older remains at the
    // target.
    if (!cell)
        return dao_set_cell_value(dao, col, row, value_new_empty());
    // Before the value is read, as a formula may not have been computed since its last change.
    cell_bring_up_to_date(cell);
    dao_copy_value(dao, col, row, cell->value, sheet, pos);
}

void dao_set_cell_expr(AnalysisOutput *dao, int col, int row, QdlExpr *expr)
{
    const OwnedExpr owned(expr);
    if (const auto pos = place_with_offsets(dao, col, row))
        sheet_cell_set_expr(sheet_cell_fetch(dao->sheet, pos->col, pos->row), expr);
}

void dao_set_cell(AnalysisOutput *dao, int col, int row, const char *text)
{
    dao_set_cell_value(dao, col, row, text ? value_new_string(text) : value_new_empty());
}

void dao_set_cell_printf(AnalysisOutput *dao, int col, int row, const char *format, ...)
{
    va_list args;
    va_start(args, format);
    dao_set_cell_value(dao, col, row, value_new_string_nocopy(g_strdup_vprintf(format, args)));
    va_end(args);
}

void dao_set_cell_float(AnalysisOutput *dao, int col, int row, double v)
{
    dao_set_cell_value(dao, col, row, value_new_float(v));
}

void dao_set_cell_int(AnalysisOutput *dao, int col, int row, int v)
{
    dao_set_cell_value(dao, col, row, value_new_int(v));
}

void dao_set_cell_na(AnalysisOutput *dao, int col, int row)
{
    dao_set_cell_value(dao, col, row, value_new_error_NA(nullptr));
}

void dao_set_cell_float_na(AnalysisOutput *dao, int col, int row, double v, bool is_valid)
{
    is_valid ? dao_set_cell_float(dao, col, row, v) : dao_set_cell_na(dao, col, row);
}

// Adds no offsets, unlike the functions for values: the position counts from the area's corner.
void dao_set_cell_comment(AnalysisOutput *dao, int col, int row, const char *text)
{
    if (const auto pos = place_of(dao, col, row))
        cell_set_comment(dao->sheet, &*pos, nullptr, text);
}

// ---- Looks

// Gives the part of the rectangle that there is room for.
static std::optional<Range> apply(AnalysisOutput *dao, Range r, OwnedStyle style)
{
    const Range area = area_of(dao);
    r.start.col += dao->offset_col + dao->start_col;
    r.end.col += dao->offset_col + dao->start_col;
    r.start.row += dao->offset_row + dao->start_row;
    r.end.row += dao->offset_row + dao->start_row;
    Range visible;
    const bool is_empty = r.start.col > r.end.col || r.start.row > r.end.row;
    if (is_empty || !range_overlap(&r, &area) || !range_intersection(&visible, &r, &area))
        return {};
    sheet_apply_style(dao->sheet, &visible, style.release());
    return visible;
}

// Counts from the area's corner without the offsets, and doesn't cut the rectangle to the area's
// size.
static void apply_as_is(AnalysisOutput *dao, Range r, OwnedStyle style)
{
    if (range_translate(&r, dao->start_col, dao->start_row))
        return;
    sheet_apply_style(dao->sheet, &r, style.release());
}

void dao_set_italic(AnalysisOutput *dao, int col1, int row1, int col2, int row2)
{
    OwnedStyle style(mstyle_new());
    mstyle_set_font_italic(style.get(), true);
    apply(dao, {{col1, row1}, {col2, row2}}, std::move(style));
}

// Numbers that stand there as constants get the format on their value as well, replacing one that
// dao_copy_value gave them. So this belongs after the writing of such cells; formulas have the
// style alone.
void dao_set_format(AnalysisOutput *dao, int col1, int row1, int col2, int row2, StyleFormat *format)
{
    if (const auto numbers = apply(dao, {{col1, row1}, {col2, row2}}, OwnedStyle(mstyle_new_with_format(format))))
        sheet_each_cell(dao->sheet, *numbers, [&](Cell *cell) {
            if (!cell_has_expr(cell) && cell_is_number(cell))
                value_set_fmt(cell->value, format);
        });
}

void dao_suit_format(AnalysisOutput *dao, int col, int row, const QdlExpr *expr)
{
    const auto pos = place_with_offsets(dao, col, row);
    // A format that was set on purpose stays; only a general one gives way to the suggestion.
    if (!pos || !style_format_is_general(mstyle_get_format(sheet_style_get(dao->sheet, pos->col, pos->row))))
        return;
    EvalPos ep;
    eval_pos_init(&ep, dao->sheet, &*pos);
    // Passes col and row as they came, because the offsets are added again further down; those of
    // pos would be moved twice.
    if (const OwnedFormat suggested(auto_style_format_suggest(expr, &ep)); suggested)
        dao_set_format(dao, col, row, col, row, suggested.get());
}

void dao_set_percent(AnalysisOutput *dao, int col1, int row1, int col2, int row2)
{
    dao_set_format(dao, col1, row1, col2, row2, style_format_default_percentage());
}

void dao_set_date(AnalysisOutput *dao, int col1, int row1, int col2, int row2)
{
    dao_set_format(dao, col1, row1, col2, row2, style_format_default_date());
}

void dao_set_colors(AnalysisOutput *dao, int col1, int row1, int col2, int row2, StyleColor *fore, StyleColor *back)
{
    OwnedStyle style(mstyle_new());
    mstyle_set_color(style.get(), MSTYLE_COLOR_FORE, fore);
    mstyle_set_color(style.get(), MSTYLE_COLOR_BACK, back);
    mstyle_set_pattern(style.get(), 1);
    apply(dao, {{col1, row1}, {col2, row2}}, std::move(style));
}

void dao_set_align(AnalysisOutput *dao, int col1, int row1, int col2, int row2, StyleHAlignFlags h, StyleVAlignFlags v)
{
    OwnedStyle style(mstyle_new());
    mstyle_set_align_h(style.get(), h);
    mstyle_set_align_v(style.get(), v);
    apply(dao, {{col1, row1}, {col2, row2}}, std::move(style));
}

void dao_set_bold(AnalysisOutput *dao, int col1, int row1, int col2, int row2)
{
    OwnedStyle style(mstyle_new());
    mstyle_set_font_bold(style.get(), true);
    apply_as_is(dao, {{col1, row1}, {col2, row2}}, std::move(style));
}

void dao_set_underlined(AnalysisOutput *dao, int col1, int row1, int col2, int row2)
{
    OwnedStyle style(mstyle_new());
    mstyle_set_font_uline(style.get(), UNDERLINE_SINGLE);
    apply_as_is(dao, {{col1, row1}, {col2, row2}}, std::move(style));
}

// ---- Columns, rows, and the end

void dao_autofit_these_columns(const AnalysisOutput *dao, int from, int to)
{
    // Works on a copy, so the caller's area stays. With start_col 3, columns 1 to 2 become a start
    // at 4 and a width of 2.
    AnalysisOutput columns = *dao;
    columns.start_col += from;
    columns.cols = to - from + 1;
    dao_autofit_columns(&columns);
}

// Empty for new sheets, which have no earlier widths or heights to return to. The list starts at
// the area's first column or row, and dao_set_colrow_state_list puts it back from there, so the
// corner must not move in between.
ColRowStateList dao_get_colrow_state_list(const AnalysisOutput *dao, bool is_cols)
{
    if (dao->kind != DAO_RANGE)
        return {};
    const Range area = area_of(dao);
    return is_cols ? colrow_get_states(dao->sheet, true, area.start.col, area.end.col)
                   : colrow_get_states(dao->sheet, false, area.start.row, area.end.row);
}

void dao_set_colrow_state_list(AnalysisOutput *dao, bool is_cols, const ColRowStateList &list)
{
    if (dao->kind == DAO_RANGE)
        colrow_set_states(dao->sheet, is_cols, is_cols ? dao->start_col : dao->start_row, list);
}

void dao_convert_to_values(AnalysisOutput *dao)
{
    if (dao->put_formulas)
        return;
    // The conversion keeps the value that a cell has at that moment, so the new formulas must be
    // computed first.
    workbook_recalc(dao->sheet->workbook);
    sheet_each_record(dao->sheet, area_of(dao), [](Cell *cell) {
        if (cell_has_expr(cell))
            cell_convert_expr_to_value(cell);
    });
}

// The redrawing comes last, so that it shows the cells after dao_convert_to_values has dealt with
// their formulas.
void dao_redraw_respan(AnalysisOutput *dao)
{
    const Range area = area_of(dao);
    sheet_range_calc_spans(dao->sheet, &area, SPAN_UPDATE_SPANS | SPAN_UPDATE_RENDER);
    sheet_region_queue_recalc(dao->sheet, &area);
    dao_convert_to_values(dao);
    sheet_redraw_range(dao->sheet, &area);
}

// ---- Reports

void dao_append_date(std::string &buf)
{
    const time_t now = time(nullptr);
    // asctime_r needs room for at least 26 bytes.
    char text[32];
    buf += asctime_r(localtime(&now), text);
}

// Fills the first three rows of the first column; a report's own content starts below them.
void dao_write_header(AnalysisOutput *dao, const char *tool_name, const char *title, const Sheet *sheet)
{
    dao_set_cell_printf(dao, 0, 0, "%s %s %s %s", _("Quadrel "), tool_name, QUADREL_VERSION, title);
    dao_set_cell_printf(dao, 0, 1, "%s [%s]%s", _("Worksheet:"),
                        ov_uri_shown(workbook_get_uri(sheet->workbook)).c_str(), sheet->name_unquoted.c_str());
    std::string created = _("Report Created: ");
    dao_append_date(created);
    dao_set_cell(dao, 0, 2, created.c_str());
    dao_set_bold(dao, 0, 0, 0, 2);
}

// The first text on the way from a cell to the sheet's edge.
static std::string label_towards_edge(const Sheet *sheet, CellPos pos, int step_col, int step_row)
{
    // Begins beside the cell, not on it, and one of the steps is 0. Numbers, booleans and empty
    // cells are passed over: from C3, with a number in B3 and "North" in A3, the way to the left
    // gives "North".
    for (pos.col += step_col, pos.row += step_row; pos.col >= 0 && pos.row >= 0;
         pos.col += step_col, pos.row += step_row) {
        const Value *value = sheet_cell_get_value(sheet, pos.col, pos.row);
        if (value && value->type != VALUE_EMPTY && value->type != VALUE_FLOAT && value->type != VALUE_INTEGER &&
            value->type != VALUE_BOOLEAN)
            return value_peek_string(value);
    }
    return {};
}

// With "North" to the left and "Sales" above, the name is "North Sales"; with no text either way,
// it is the cell's own name.
std::string dao_find_name(const Sheet *sheet, int col, int row)
{
    const std::string row_label = label_towards_edge(sheet, {col, row}, -1, 0);
    const std::string col_label = label_towards_edge(sheet, {col, row}, 0, -1);
    if (row_label.empty() && col_label.empty())
        return cell_coord_name(col, row);
    return row_label.empty() ? col_label : row_label + " " + col_label;
}

// Gives a new value that can be passed on to dao_set_cell_value, which takes it over.
Value *dao_number_instead_of(const Value *before, double number)
{
    Value *value = value_new_float(number);
    value_take_place(value, before);
    return value;
}
