/*
 * Turns what is chosen and typed in the autofilter dialogs into a filter condition, and shows an
 * existing condition in them again. Two functions translate between a row in the list of
 * comparisons and an operator with its value; `FilterDialog` adds what depends on the column, such
 * as its format, its texts and the year of its days. `dialog_auto_filter` fills one of two forms,
 * for comparisons or for a count. Its OK button reads the form and hands a condition to `apply`,
 * or complains at a field and leaves the dialog open. The sheet can change meanwhile, so the
 * column's place and format are looked up when needed.
 */
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/workbook/workbook.h"
#include "dialogs/window_dialog.h"
#include "tools/filter_comparison.h"
#include "tools/tools.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>
#include <functional>

// ---- Comparisons

namespace
{

// In the order in which they are offered. Texts are compared as patterns, in which a star stands for anything.
const struct {
    // The place in this table is the row in the combo box, so both must keep the same order. Row
    // 7, for example, is EQUAL with a star before the text: cells that end with it.
    QdlFilterOp op;
    bool star_before, star_after;
} comparisons[] = {
    {FILTER_OP_NONE, false, false},   {FILTER_OP_EQUAL, false, false},    {FILTER_OP_NOT_EQUAL, false, false},
    {FILTER_OP_GT, false, false},     {FILTER_OP_GTE, false, false},      {FILTER_OP_LT, false, false},
    {FILTER_OP_LTE, false, false},    {FILTER_OP_EQUAL, true, false},     {FILTER_OP_NOT_EQUAL, true, false},
    {FILTER_OP_EQUAL, false, true},   {FILTER_OP_NOT_EQUAL, false, true}, {FILTER_OP_EQUAL, true, true},
    {FILTER_OP_NOT_EQUAL, true, true}};

} // namespace

// An empty text, or a choice of 0, -1 or beyond the table, gives an empty comparison. Without
// stars the text is first tried as a value in `format`. If that fails, or if stars are wanted, it
// becomes a text pattern.
FilterComparison filter_comparison_read(int choice, const char *text, StyleFormat *format,
                                        const QdlDateConventions *date_conv)
{
    if (!*text || choice < 1 || choice >= int(std::size(comparisons)))
        return {};
    const auto &[op, star_before, star_after] = comparisons[choice];
    if (!star_before && !star_after)
        if (Value *value = format_match(text, format, date_conv))
            return {op, OwnedValue(value)};
    std::string pattern = text; // the dialog shows a stored pattern with its stars
    if (star_before && !pattern.starts_with('*'))
        pattern.insert(0, "*");
    // A star that is there already isn't doubled: "abc" and "abc*" both become "abc*". In "abc~*"
    // the star is a literal one, so another follows it. A lone "*" gets a second, by which
    // filter_comparison_choice() tells it from a plain comparison.
    if (star_after && !(pattern.size() > 1 && pattern.ends_with('*') && !pattern.ends_with("~*")))
        pattern += '*';
    return {op, OwnedValue(value_new_string(pattern.c_str()))};
}

// The way back from a stored condition: under EQUAL, "*abc" gives row 7, "abc*" row 9 and "abc"
// row 1. Stars count for EQUAL and NOT_EQUAL alone, as the table has no patterns for other
// operators. What isn't found gives row 0.
int filter_comparison_choice(QdlFilterOp op, const Value *value)
{
    bool star_before = false, star_after = false;
    if (value && value->type == VALUE_STRING && (op == FILTER_OP_EQUAL || op == FILTER_OP_NOT_EQUAL)) {
        const std::string_view text = value_peek_string(value);
        star_before = text.size() > 1 && text.starts_with('*');
        star_after = text.size() > 1 && text.ends_with('*') && !text.ends_with("~*");
    }
    const auto found = std::ranges::find_if(comparisons, [&](const auto &comparison) {
        return comparison.op == op && comparison.star_before == star_before && comparison.star_after == star_after;
    });
    return found == std::end(comparisons) ? 0 : int(found - comparisons);
}

// ---- The dialogs

namespace
{

struct FilterDialog : WindowDialog {
    Ref<QdlFilterField> field; // columns may come in before it while the dialog is open, and the filter may end

    // How the column's values are written, which typed ones follow.
    StyleFormat *format() const
    {
        // Asked at each call, because the column may have moved. The first cell below the header
        // speaks for the column.
        const CellPos &header = sheet_object_get_anchor(field.get())->cell_bound.start;
        return mstyle_get_format(sheet_style_get(sheet, header.col, header.row + 1));
    }
    const QdlDateConventions *dates() const { return workbook_date_conv(sheet->workbook); }
    StyleFormat *format_in_column(const Range &cells, const char *text) const;
    FilterComparison comparison(const char *choice, const char *value) const;

    void accept_expression();
    void accept_count();
    void unit_changed();
    void first_comparison_changed();

    void apply(OwnedFilterCondition condition);
    int chosen(const char *id) const { return gtk_combo_box_get_active(GTK_COMBO_BOX(widget(id))); }
    void choose(const char *id, int row) const { gtk_combo_box_set_active(GTK_COMBO_BOX(widget(id)), row); }
};

} // namespace

void FilterDialog::apply(OwnedFilterCondition condition)
{
    // Without a condition, or once the field has no sheet any more, the filter is left alone and
    // the dialog just closes.
    if (QdlFilter *filter = condition && field->sheet ? field->filter : nullptr) {
        // Searched by identity, since an index remembered from the opening would be wrong after
        // columns came in before it.
        const auto place = std::ranges::find(filter->fields, field.get(), &Ref<QdlFilterField>::get);
        qdl_filter_set_condition(filter, unsigned(place - filter->fields.begin()), std::move(condition), true);
        sheet_show_filtered(sheet);
    }
    close();
}

// The first and the last day of some cells.
static std::optional<std::pair<double, double>> days_between(const Sheet *sheet, const Range &cells)
{
    std::optional<std::pair<double, double>> days;
    sheet_look_at_cells(sheet, cells, [&](const Cell *cell) {
        if (!cell_is_number(cell) || !style_format_is_date(cell_get_format(cell)))
            return;
        const double day = std::floor(value_get_as_float(cell->value));
        if (day < 1) // an empty cell that is read
            return;
        // `value_or` returns a copy, so `first` and `last` keep their values while `days` is
        // assigned.
        const auto &[first, last] = days.value_or(std::pair(day, day));
        days = {std::min(first, day), std::max(last, day)};
    });
    return days;
}

static bool has_text(const Sheet *sheet, const Range &cells, const std::function<bool(std::string_view text)> &is_it)
{
    bool found = false;
    sheet_look_at_cells(sheet, cells, [&](const Cell *cell) {
        found |= cell->value->type == VALUE_STRING && is_it(value_peek_string(cell->value));
    });
    return found;
}

// That of the first cell by whose look the text reads otherwise, such as "3/4" below "2" and "1 1/2".
StyleFormat *FilterDialog::format_in_column(const Range &cells, const char *text) const
{
    StyleFormat *const own = format();
    StyleFormat *found = own;
    if (field->sheet)
        sheet_look_at_cells(sheet, cells, [&](const Cell *cell) {
            // After the first format that differs from the column's own, the remaining cells
            // change nothing.
            if (found == own && cell->value->fmt)
                found = format_for_text(text, own, cell->value->fmt, dates());
        });
    return found;
}

// "3-14" is a part where the column has that text, and an apostrophe marks nothing where others begin with one: "'s-Gravenweg". "20/07" is
// meant in the year of the column's days, such as last season's, unless it would leave none of them by far: "less than 5/01" for what is
// due in December.
FilterComparison FilterDialog::comparison(const char *choice, const char *value) const
{
    const CellPos &header = sheet_object_get_anchor(field.get())->cell_bound.start;
    const Range cells = {{header.col, header.row + 1},
                         {header.col, field->sheet ? qdl_filter_table(field->filter).end.row : header.row + 1}};
    FilterComparison read =
        filter_comparison_read(chosen(choice), text(value), format_in_column(cells, text(value)), dates());
    if (!read.value || !field->sheet)
        return read;
    const std::string_view written = text(value);
    const auto as_written = [&] { return FilterComparison{read.op, OwnedValue(value_new_string(text(value)))}; };
    if (read.value->type == VALUE_STRING) {
        const auto has_apostrophe = [](std::string_view text) { return text.starts_with('\''); };
        // Reading took the apostrophe for a mark and dropped it. It is put back if a text in the
        // column begins with one too.
        const bool lost_it = has_apostrophe(written) && written.substr(1) == value_peek_string(read.value.get());
        return lost_it && has_text(sheet, cells, has_apostrophe) ? as_written() : std::move(read);
    }
    // Greater and less keep the number or date that was read, even where the column has the typed
    // text.
    if ((read.op == FILTER_OP_EQUAL || read.op == FILTER_OP_NOT_EQUAL) &&
        has_text(sheet, cells, [&](std::string_view text) { return text == written; }))
        return as_written();
    // What is left is no text. Its year is replaced just when none was typed and the value is a
    // day.
    const StyleFormat *typed = read.value->fmt;
    GDate day, first, last;
    if (!typed || !style_format_lacks_year(typed) || !datetime_value_to_g(&day, read.value.get(), dates()))
        return read;
    const auto days = days_between(sheet, cells);
    if (!days)
        return read;
    datetime_serial_to_g(&first, int(days->first), dates());
    datetime_serial_to_g(&last, int(days->second), dates());
    const GDateYear year = g_date_get_year(&first);
    // The column's days must lie in a single year, and the typed day must exist in it: 29 February
    // stays as read if that isn't a leap year.
    if (year != g_date_get_year(&last) || !g_date_valid_dmy(g_date_get_day(&day), g_date_get_month(&day), year))
        return read;
    g_date_set_year(&day, year);
    // The fraction is the time of day, which is carried over to the new date.
    const double moment = value_get_as_float(read.value.get()),
                 there = datetime_g_to_serial(&day, dates()) + moment - std::floor(moment);
    // How far the moved day lies past the column's days, on the side where nothing would match.
    // With days from 1 to 31 December 2023, "less than 5/01" would move to 5 January 2023, 330
    // days before the first, so the year stays as read. Equality gives 0 and takes the column's
    // year.
    const double beyond = read.op == FILTER_OP_GT || read.op == FILTER_OP_GTE   ? there - days->second
                          : read.op == FILTER_OP_LT || read.op == FILTER_OP_LTE ? days->first - there
                                                                                : 0;
    if (constexpr double HALF_A_YEAR = 183; beyond > HALF_A_YEAR)
        return read;
    // The format needs a reference of its own, because `reset` frees the old value before the new
    // one is given its format.
    const OwnedFormat format(style_format_ref(read.value->fmt));
    read.value.reset(value_new_float(there));
    value_set_fmt(read.value.get(), format.get());
    return read;
}

void FilterDialog::accept_expression()
{
    // A comparison whose value is empty comes back as none, as if it hadn't been chosen. The
    // reverse, a value without a comparison, is complained about below.
    FilterComparison first = comparison("op0", "value0"), second = comparison("op1", "value1");
    for (const auto &[comparison, value] : {std::pair{"op0", "value0"}, {"op1", "value1"}})
        if (*text(value) && chosen(comparison) <= 0)
            return field_complain(widget(comparison), _("Choose how the values are compared with this one."));
    // A second condition can't stand alone. With neither, the dialog closes and the filter stays
    // as it is.
    if (first.op == FILTER_OP_NONE && second.op != FILTER_OP_NONE)
        field_complain(widget("value0"), _("The first condition is missing."));
    else if (first.op == FILTER_OP_NONE)
        close();
    else if (second.op == FILTER_OP_NONE)
        apply(qdl_filter_condition_new_single(first.op, first.value.release()));
    else
        apply(qdl_filter_condition_new_double(first.op, first.value.release(), is_active("and_button"), second.op,
                                              second.value.release()));
}

// No cell equals two values: a second one is wanted beside the first. Any other second condition narrows; a text can contain two
// others.
void FilterDialog::first_comparison_changed()
{
    const bool is_equal = chosen("op0") == filter_comparison_choice(FILTER_OP_EQUAL, nullptr);
    // Once a second comparison has been chosen, the buttons stay as they are.
    if (chosen("op1") <= 0)
        set_active(is_equal ? "or_button" : "and_button", true);
}

void FilterDialog::accept_count()
{
    // Row 0 means top in the first list and items in the second.
    apply(qdl_filter_condition_new_bucket(chosen("top_vs_bottom_option_menu") == 0,
                                          chosen("item_vs_percentage_option_menu") == 0,
                                          gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(widget("item_count")))));
}

void FilterDialog::unit_changed()
{
    // GTK pulls a value that lies outside into the new range: 250 items become 100 when the unit
    // changes to percent.
    gtk_spin_button_set_range(GTK_SPIN_BUTTON(widget("item_count")), 1,
                              chosen("item_vs_percentage_option_menu") == 0 ? 500 : 100);
}

static void show_expression(FilterDialog *dialog, const QdlFilterCondition *current)
{
    const auto entered = [dialog](const Value *value) {
        if (value->type != VALUE_INTEGER && value->type != VALUE_FLOAT)
            return format_value(nullptr, value, nullptr, -1, dialog->dates());
        // Works on a copy, which gets the column's date or time format if the number has none. The
        // stored condition isn't touched.
        const OwnedValue number(value_dup(value));
        if (!value->fmt && style_format_is_date_or_time(dialog->format()))
            value_set_fmt(number.get(), dialog->format());
        return number_get_entered_text(number.get(), dialog->format(), dialog->dates());
    };
    // Connected before anything is chosen, so that choosing "op0" also sets the and/or buttons.
    // "op1" is set first because the handler looks at it.
    dialog->on<&FilterDialog::first_comparison_changed>(dialog->widget("op0"), "changed");
    dialog->choose("op1", 0);
    dialog->choose("op0", 0);
    if (current && (current->op[0] & FILTER_OP_TYPE_MASK) == 0) {
        static constexpr const char *ids[2][2] = {{"op0", "value0"}, {"op1", "value1"}};
        for (int i = 0; i < 2 && current->op[i] != FILTER_OP_NONE; ++i) {
            dialog->choose(ids[i][0], filter_comparison_choice(current->op[i], current->value[i].get()));
            if (const Value *value = current->value[i].get())
                gtk_entry_set_text(GTK_ENTRY(dialog->widget(ids[i][1])), entered(value).c_str());
        }
        // Comes last, since choosing "op0" above has already set a button by its own rule.
        if (current->op[1] != FILTER_OP_NONE)
            dialog->set_active(current->is_and ? "and_button" : "or_button", true);
    }
    dialog->clicked<&FilterDialog::accept_expression>("ok_button");
}

static void show_count(FilterDialog *dialog, const QdlFilterCondition *current)
{
    const bool is_count =
        current && current->op[0] != FILTER_OP_NONE && (current->op[0] & FILTER_OP_TYPE_MASK) == FILTER_OP_TOP_N;
    // Connected first, and the unit is chosen before the count is set, so that the range is right
    // by then: 300 items would be cut down to 100 under the range for percent.
    dialog->on<&FilterDialog::unit_changed>(dialog->widget("item_vs_percentage_option_menu"), "changed");
    // Bit 0 of the operator stands for bottom and bit 1 for percent; `&&` turns either into row 0
    // or 1.
    dialog->choose("top_vs_bottom_option_menu", is_count && (current->op[0] & 1));
    dialog->choose("item_vs_percentage_option_menu", is_count && (current->op[0] & 2));
    if (is_count)
        gtk_spin_button_set_value(GTK_SPIN_BUTTON(dialog->widget("item_count")), current->count);
    dialog->clicked<&FilterDialog::accept_count>("ok_button");
    gtk_widget_grab_focus(dialog->widget("item_count")); // Enter in a combo would only open it
}

void dialog_auto_filter(WorkbookControlGUI *wbcg, QdlFilter *filter, int index, bool is_expr,
                        const QdlFilterCondition *current)
{
    // One that is open for another column gives way.
    if (GtkWindow *open = quadrel_dialog_raise_if_exists(wbcg_toplevel(wbcg), "autofilter"))
        gtk_widget_destroy(GTK_WIDGET(open));
    // Both forms share one key, so a dialog of either kind replaces the other.
    auto *dialog = window_dialog_new<FilterDialog>(
        wbcg,
        {"autofilter", is_expr ? "autofilter-expression.ui" : "autofilter-top10.ui", "dialog", "sect-data-modify"});
    if (!dialog)
        return;
    dialog->ends_with(filter->sheet);
    dialog->field = filter->fields[size_t(index)];
    (is_expr ? show_expression : show_count)(dialog, current);
    dialog->show();
    dialog_guard_fields(dialog->window());
}
