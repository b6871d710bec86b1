/*
 * Turns rows of delimited text into cells, either directly in a sheet or in a region to be pasted.
 * Each field is first read by itself, with the format that was chosen for its column or is set in
 * its cell. Fields whose meaning may depend on their neighbours are also handed to a
 * `TextColumns`, which settles them after the last row. Limits that were met are noted in the
 * parse options for the caller.
 */
#include "core/file/text_cells.h"

#include "core/file/text_columns.h"
#include "core/file/text_field.h"
#include "core/file/text_forms.h"
#include "core/format/recognise.h"
#include "core/format/typed_digits.h"
#include "core/formula/name.h"
#include "core/sheet/cell_store.h"
#include "core/style/sheet_style.h"
#include "core/workbook/workbook.h"

#include <algorithm>

static bool is_imported(const StfParseOptions *po, size_t column)
{
    // Columns beyond those described are imported: with three described, the field at index 4 is
    // taken.
    return column >= po->columns.size() || po->columns[column].is_imported;
}

// "= oak" is a remark: nobody has defined such a name.
static void put_formula(Cell *cell, const std::string &text)
{
    cell_set_text(cell, text.c_str());
    const auto is_unknown = [](const QdlExpr *node) {
        return node->oper == QDL_EXPR_OP_NAME && node->name.named_expr->is_placeholder;
    };
    // The text is entered as if typed, and only then is the expression searched. One undefined
    // name anywhere in it turns the whole cell back into plain text.
    if (cell_has_expr(cell) && qdl_expr_find(cell->base.expression, is_unknown))
        cell_set_value(cell, value_new_string(text.c_str()));
}

static bool is_look(const StyleFormat *chosen)
{
    // General and text formats don't count, nor does a missing one.
    return chosen && !style_format_is_general(chosen) && chosen->family != FMT_TEXT;
}

// The format that was chosen for a column says what its fields are. But whole days tell it by themselves; 20270105 may be one.
static Value *value_in_column(const std::string &text, StyleFormat *chosen, const QdlDateConventions *date_conv)
{
    if (!style_format_is_date(chosen))
        return stf_field_value(text, chosen, date_conv);
    // "20270105" is tried as "2027-01-05". If that is no day, the digits go on to be read like any
    // other text.
    if (text.size() == 8 && are_digits(text)) {
        const std::string day = text.substr(0, 4) + "-" + text.substr(4, 2) + "-" + text.substr(6);
        if (OwnedValue value(stf_field_value(day, nullptr, date_conv)); value->type != VALUE_STRING)
            return value.release();
    }
    OwnedValue value(stf_field_value(text, nullptr, date_conv));
    // The chosen format is the second resort: it is used only where the text means nothing without
    // it.
    return value->type == VALUE_STRING ? stf_field_value(text, chosen, date_conv) : value.release();
}

// Where numbers were chosen, "1/2" is a half: the others of the column needn't tell.
static bool is_chosen_fraction(const std::string &text, const Value *value, const StyleFormat *chosen)
{
    return is_look(chosen) && stf_is_pair(text) && value->fmt && !style_format_is_date(value->fmt);
}

bool stf_parse_sheet(StfParseOptions *parseoptions, std::string_view data, Sheet *sheet, int start_col, int start_row,
                     const std::function<void()> &row_done)
{
    g_return_val_if_fail(parseoptions != nullptr, false);
    g_return_val_if_fail(IS_SHEET(sheet), false);
    // Nothing mentions `locale` again. It is there for as long as it lives, which includes the
    // settling at the end.
    const TypingLocale locale(parseoptions->locale ? parseoptions->locale->c_str() : nullptr);
    TextColumns columns(parseoptions->locale.has_value());
    const auto forms = std::make_shared<TextForms>();
    const auto put = [&](int col, int row, const std::string &text) {
        Cell *cell = sheet_cell_fetch(sheet, col, row);
        // Needs a text that isn't empty, which the caller below sees to. Formulas go no further,
        // so they take no part in the settling of columns.
        if (text[0] == '=')
            return put_formula(cell, text);
        StyleFormat *format = mstyle_get_format(cell_get_mstyle(cell));
        cell_set_value(cell, value_in_column(text, format, cell_date_conv(cell)));
        // Text cells and chosen fractions are final as they are, so the column has no say in them.
        if (format->family != FMT_TEXT && !is_chosen_fraction(text, cell->value, format))
            columns.add(col, cell, text, format);
        if (style_format_is_general(format))
            forms->add(cell->value, text);
    };
    int row = start_row;
    const bool parsed = stf_parse_each_row(parseoptions, data, [&](const StfRow &cells) {
        // The rows that fit stay in the sheet, and the flag tells the caller that more were there.
        if (row >= SHEET_MAX_ROWS) {
            parseoptions->rows_dropped = true;
            return false;
        }
        int col = start_col;
        for (size_t i = 0; i < cells.size(); ++i) {
            // A skipped column takes no room: with the second of three left out, the third lands
            // right beside the first.
            if (!is_imported(parseoptions, i))
                continue;
            if (col >= SHEET_MAX_COLS) {
                if (!parseoptions->columns_dropped)
                    g_warning("There are more columns of data than there is room for in the sheet.  Extra columns will "
                              "be ignored.");
                // Also keeps the warning above to a single time. Only the rest of this row is
                // dropped; the next rows are still read.
                parseoptions->columns_dropped = true;
                break;
            }
            if (cells[i].size() > VALUE_LONGEST_TEXT) {
                parseoptions->has_too_long_text = true;
                return false;
            }
            // An empty field leaves its cell as it was, but still takes up a column.
            if (!cells[i].empty())
                put(col, row, cells[i]);
            ++col;
        }
        ++row;
        if (row_done)
            row_done();
        return true;
    });
    // Must wait for the last row, since a field further down can decide how those above it are
    // read.
    columns.settle(workbook_date_conv(sheet->workbook), forms.get());
    sheet->text_forms = forms;
    return parsed;
}

// "1/15" in a cell that shows days, which reads as it would elsewhere.
static bool is_yearless_day(const std::string &text, StyleFormat *format, const QdlDateConventions *date_conv)
{
    if (!format || !style_format_is_date(format))
        return false;
    const OwnedValue there(stf_field_value(text, format, date_conv)), plain(stf_field_value(text, nullptr, date_conv));
    // True only if the text alone gives a day without a year and the cell's format leads to the
    // same value.
    return plain->type != VALUE_STRING && plain->fmt && style_format_lacks_year(plain->fmt) &&
           value_equal(plain.get(), there.get());
}

CellRegion *stf_parse_region(StfParseOptions *parseoptions, std::string_view data, const Sheet *sheet,
                             const CellPos &corner)
{
    g_return_val_if_fail(parseoptions != nullptr, nullptr);
    const TypingLocale locale(parseoptions->locale ? parseoptions->locale->c_str() : nullptr);
    const QdlDateConventions *date_conv = sheet ? workbook_date_conv(sheet->workbook) : nullptr;
    const auto chosen_for = [&](size_t column) -> StyleFormat * {
        StyleFormat *chosen =
            column < parseoptions->columns.size() ? parseoptions->columns[column].format.get() : nullptr;
        // General counts as no choice, so that the format of the destination cell is asked
        // instead.
        return chosen && !style_format_is_general(chosen) ? chosen : nullptr;
    };
    const auto format_at = [&](int col, int row) -> StyleFormat * {
        const CellPos pos = {corner.col + col, corner.row + row};
        // Null without a sheet, or where the region would reach past its edge.
        return sheet && pos.col < SHEET_MAX_COLS && pos.row < SHEET_MAX_ROWS
                   ? mstyle_get_format(sheet_style_get(sheet, pos.col, pos.row))
                   : nullptr;
    };
    TextColumns columns(parseoptions->locale.has_value());
    OwnedRegion region(cellregion_new(nullptr));
    // Starts at one, so that a region is a column wide even if no field is imported.
    region->cols = 1;
    region->rows = 0;
    const bool parsed = stf_parse_each_row(parseoptions, data, [&](const StfRow &cells) {
        int col = 0;
        for (size_t i = 0; i < cells.size(); ++i) {
            if (!is_imported(parseoptions, i))
                continue;
            if (cells[i].size() > VALUE_LONGEST_TEXT) {
                parseoptions->has_too_long_text = true;
                return false;
            }
            Owned<Cell, cell_destroy> cell(cell_new());
            cell->pos = {col, region->rows};
            // `i` counts the fields of the text and `col` those imported. They differ after a
            // skipped column, so the choice goes by `i` and the destination by `col`.
            StyleFormat *chosen = chosen_for(i), *format = chosen ? chosen : format_at(col, region->rows);
            if (!chosen && is_yearless_day(cells[i], format, date_conv)) // the others tell its year
                chosen = format;
            cell->value =
                chosen ? value_in_column(cells[i], chosen, date_conv) : stf_field_value(cells[i], format, date_conv);
            // A chosen format lets the column decide only if it is a look and the field no
            // fraction. Without a choice, only cells with a general format or none take part.
            if (chosen ? is_look(chosen) && !is_chosen_fraction(cells[i], cell->value, chosen)
                       : !format || style_format_is_general(format))
                columns.add(col, cell.get(), cells[i], chosen);
            // The region takes the cell over. The cell itself doesn't move, so the pointer that
            // `columns` was given holds until the settling.
            region->content.push_back({col++, region->rows, std::move(cell), {}});
        }
        region->cols = std::max(region->cols, col);
        ++region->rows;
        return true;
    });
    if (region->content.size() > 1) // a single one is pasted: it is what it would be if it were typed
        columns.settle(date_conv, nullptr);
    // On failure the region is freed here; otherwise the caller owns it.
    return parsed && !parseoptions->has_too_long_text ? region.release() : nullptr;
}
