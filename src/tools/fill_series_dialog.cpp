/*
 * Asks for a number or date series and hands the answers to fill_series_engine. When the dialog
 * opens, the first selected range chooses the direction and fills the start, stop and step fields,
 * before the handlers on those fields are connected. From then on the widgets hold the state:
 * obstacle() tells from them what is still lacking, and run() reads them afresh into a
 * FillSeriesSpecs. Besides the widgets only `format` passes from the selection to run(), which
 * uses it when it suits the start that was typed.
 */
#include "core/format/quantity.h"
#include "core/format/recognise.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/rows_seen.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "tools/fill_series.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct FillSeriesDialog : ToolDialogState {
    void run() override;
    const char *obstacle() override;
    void type_changed() { gtk_widget_set_sensitive(widget("table_date_unit"), is_active("type_date")); }
    void take_selection(const Range &selected);
    std::optional<double> number(const char *id) const;

    Counted<StyleFormat, style_format_ref, style_format_unref> format; // of the cell with which the selection starts
};
} // namespace

// Gives nothing when the text can't be read as a number. Dates are read with the workbook's own
// date convention.
std::optional<double> FillSeriesDialog::number(const char *id) const
{
    double number;
    if (entry_to_float_with_format(GTK_ENTRY(widget(id)), &number, false, nullptr, workbook_date_conv(sheet->workbook)))
        return {};
    return number;
}

const char *FillSeriesDialog::obstacle()
{
    if (const char *text = output_obstacle())
        return text;
    if (!number("start_entry"))
        return _("The series needs a start.");
    const bool has_step = number("step_entry").has_value(), has_stop = number("stop_entry").has_value();
    // A finite output limits the series by itself, so a step or a stop is enough. Otherwise both
    // are needed to tell how many terms there are.
    if (qdl_dao_is_finite(gdao))
        return has_step || has_stop ? nullptr : _("The series needs a step or a stop.");
    return has_step && has_stop ? nullptr : _("Without a range, the series needs a step and a stop.");
}

void FillSeriesDialog::run()
{
    // number() gives nothing for a field it can't read, so without this check a mistyped step or
    // stop would pass for one left out.
    for (const char *id : {"step_entry", "stop_entry"})
        if (entry_is_no_number(GTK_ENTRY(widget(id)), nullptr, workbook_date_conv(sheet->workbook)))
            return;
    auto specs = std::make_shared<FillSeriesSpecs>();
    // The result is cast straight to the enum, so the ids must stand in the order of SeriesType.
    // The same holds for the units below.
    specs->type = SeriesType(quadrel_glade_group_value(layout.get(), {"type_linear", "type_growth", "type_date"}));
    specs->date_unit = SeriesDateUnit(
        quadrel_glade_group_value(layout.get(), {"unit_day", "unit_weekday", "unit_month", "unit_year"}));
    specs->is_cols = is_active("series_in_rows");
    // Dereferenced without a test: this relies on obstacle(), which complains as long as there is
    // no start.
    specs->start = *number("start_entry");
    specs->step = number("step_entry");
    specs->stop = number("stop_entry");
    // As a cell does, the series takes the look of what is typed. That of a selected day isn't for another number.
    const OwnedValue typed(format_match(gtk_entry_get_text(GTK_ENTRY(widget("start_entry"))), nullptr,
                                        workbook_date_conv(sheet->workbook)));
    if (typed && typed->fmt)
        specs->format = decltype(format)(format_of_typed_look(typed->fmt));
    // The cell's format wins only if both are dates or neither is. With a date cell selected and a
    // plain 5 typed, is_day is false and the date format is left out; a currency format would be
    // taken.
    const bool is_day = specs->format && style_format_is_date(specs->format.get());
    if (format && !style_format_is_general(format.get()) && style_format_is_date(format.get()) == is_day)
        specs->format = format;
    (void)run_engine(specs, fill_series_engine);
}

// What stands at both ends of the selection says how to go on.
void FillSeriesDialog::take_selection(const Range &selected)
{
    // A single cell, like any square, counts as a row.
    const bool is_row = range_width(&selected) >= range_height(&selected);
    set_active(is_row ? "series_in_rows" : "series_in_cols", true);
    CellPos first = selected.start, last = first;
    int steps;
    if (is_row) {
        last.col = selected.end.col;
        steps = last.col - first.col;
    } else {
        // Hidden rows don't count as steps: of rows 2 to 10 with four hidden, five are seen, which
        // makes four steps. The ends move to the first and last seen row.
        const ColRowIndexList rows = sheet_rows_seen(sheet, first.row, selected.end.row);
        if (rows.empty())
            return;
        first.row = rows.front().first;
        last.row = rows.back().last;
        steps = rows_count(rows) - 1;
    }
    // Fills the field and returns the cell only if it holds a number; otherwise the field stays as
    // it is.
    const auto show = [&](const char *id, const CellPos &pos) {
        const Cell *cell = sheet_cell_get(sheet, pos.col, pos.row);
        if (!cell || !cell_is_number(cell))
            return static_cast<const Cell *>(nullptr);
        const std::string text =
            number_get_entered_text(cell->value, cell_get_format(cell), workbook_date_conv(sheet->workbook));
        gtk_entry_set_text(GTK_ENTRY(widget(id)), text.c_str());
        return cell;
    };
    const Cell *start = show("start_entry", first), *stop = show("stop_entry", last);
    if (start) {
        format = decltype(format)(cell_get_format_of_series(start));
        set_active("type_date", style_format_is_date(format.get()));
    }
    // With 3 and 11 at the ends of five columns the step is (11 - 3) / 4 = 2. For a single cell
    // `steps` is 0, and the test prevents the division.
    if (start && stop && steps > 0)
        float_to_entry(GTK_ENTRY(widget("step_entry")),
                       (value_get_as_float(stop->value) - value_get_as_float(start->value)) / steps);
}

void dialog_fill_series(WorkbookControlGUI *wbcg)
{
    auto *dialog = dialog_tool_new<FillSeriesDialog>(
        wbcg, wb_control_cur_sheet(wbcg), {"fill-series-dialog", "fill-series.ui", "Fill_series", "sect-data-entry"});
    if (!dialog)
        return;
    qdl_dao_set_put(dialog->gdao, false, false);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(dialog->gdao->retain_format), true); // the range is the person's own
    if (const Range *selected = selection_first_range(wb_control_cur_sheet_view(wbcg), nullptr, nullptr)) {
        dialog->take_selection(*selected);
        dialog->dialog_tool_preset_to_range();
    }
    for (const char *id : {"start_entry", "step_entry", "stop_entry"})
        dialog->updates_on(id, "changed");
    // Connected after the selection has set the type, so type_changed() is called once by hand to
    // bring the date units in line.
    dialog->on<&FillSeriesDialog::type_changed>(dialog->widget("type_date"), "toggled");
    dialog->type_changed();
    dialog->update_sensitivity();
    dialog->show();
    focus_on_entry(GTK_ENTRY(dialog->widget("start_entry")));
}
