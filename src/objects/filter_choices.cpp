/*
 * Gathers the rows of the drop-down list for one column of a filter: general choices, the values
 * of the column, and choices about blanks if there are any. The cells are brought up to date,
 * reduced to those that differ in value or format, and sorted; then those that read alike are
 * merged into one row each. The sort has to come before the merging, as the first cell gives a row
 * its label. The row for the present condition is looked up last, when all rows are in place.
 */
#include "objects/filter_choices.h"

#include "base/text.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/workbook/workbook.h"
#include "office/regex.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace
{
// Hashes the value alone, though the comparison below also looks at the format. That is sound, as
// cells that compare equal have equal values; 0.5 and the same number shown as 50% merely share a
// hash.
struct HashContents {
    size_t operator()(const Cell *cell) const { return value_hash(cell->value); }
};
struct ReadAlike {
    bool operator()(const Cell *a, const Cell *b) const
    {
        return value_equal(a->value, b->value) && cell_get_format(a) == cell_get_format(b);
    }
};
} // namespace

static int index_of(const FilterChoices &choices, FilterChoiceKind kind)
{
    // Gives -1 for a kind that isn't offered, such as blanks in a column that is full.
    const auto found = std::ranges::find(choices.rows, kind, &FilterChoice::kind);
    return found == choices.rows.end() ? -1 : int(found - choices.rows.begin());
}

static int row_of_condition(const FilterChoices &choices, const QdlFilterCondition *cond,
                            const QdlDateConventions *date_conv)
{
    if (!cond || cond->op[0] == FILTER_OP_NONE)
        return index_of(choices, FILTER_CHOICE_ALL);
    if (cond->op[0] == FILTER_OP_BLANKS)
        return index_of(choices, FILTER_CHOICE_BLANKS);
    if (cond->op[0] == FILTER_OP_NON_BLANKS)
        return index_of(choices, FILTER_CHOICE_NON_BLANKS);
    // The mask leaves only the kind of the operator, so its variants share one row.
    if ((cond->op[0] & FILTER_OP_TYPE_MASK) == FILTER_OP_TOP_N)
        return index_of(choices, FILTER_CHOICE_TOP_10);
    // Only a lone "equals" can stand for one of the values; with a second operator it is a custom
    // condition.
    if (cond->op[0] == FILTER_OP_EQUAL && cond->op[1] == FILTER_OP_NONE && cond->value[0]) {
        const Value *operand = cond->value[0].get();
        // A text that reads as a number finds the row of that number, too: "12" matches 12.
        const OwnedValue number(
            operand->type == VALUE_STRING ? format_match_number(operand->v_str->str, nullptr, date_conv) : nullptr);
        // Keeps to the rows of values, as the general ones hold none to compare with.
        for (int row = choices.first_value; row < choices.first_value + choices.value_count; ++row) {
            const Value *v = choices.rows[size_t(row)].value.get();
            if (value_compare(v, operand, true) == VALUE_COMPARE_EQUAL ||
                (number && value_compare(v, number.get(), true) == VALUE_COMPARE_EQUAL))
                return row;
        }
    }
    // Also the end for a value that the column no longer holds.
    return index_of(choices, FILTER_CHOICE_CUSTOM);
}

// What a condition compares with for this value, which reads as in its cell: a star in a text is no more than a star.
static OwnedValue operand_for(const Value *v, StyleFormat *format, const std::string &plain)
{
    if (v->type != VALUE_STRING && v->type != VALUE_ERROR) {
        // The format is set on a copy, since the original belongs to the cell.
        OwnedValue number(value_dup(v));
        value_set_fmt(number.get(), format);
        return number;
    }
    return OwnedValue(value_new_string(quadrel_quote_XL(plain).c_str()));
}

// What reads alike once, and as its first cell. The condition is made from the value, so that it holds for all its cells: a text
// that reads as a number stands for both, and the text of an error for the error.
static std::vector<FilterChoice> value_choices(const std::vector<const Cell *> &cells,
                                               const QdlDateConventions *date_conv)
{
    std::vector<FilterChoice> choices;
    std::unordered_map<std::string, size_t> places; // by label, and by the plain text of the value; both folded
    for (const Cell *cell : cells) {
        const Value *v = cell->value;
        StyleFormat *format = cell_get_format(cell);
        const std::string plain = OwnedText(value_get_as_string(v)).get();
        std::string label = v->type == VALUE_STRING ? plain : format_value(format, v, nullptr, -1, date_conv);
        bool is_offered = false;
        for (const std::string &text : {plain, label})
            if (const auto same = places.find(text_casefold(text)); same != places.end() && !is_offered) {
                // First asks whether the row's condition already covers this value. If not, but a
                // condition made from this value would cover the row's, the row takes over the
                // wider one and keeps its label and place.
                OwnedValue &held = choices[same->second].value;
                is_offered = qdl_filter_value_equals(v, format, held.get(), date_conv);
                if (!is_offered && qdl_filter_value_equals(held.get(), format, v, date_conv)) {
                    held = operand_for(v, format, plain);
                    is_offered = true;
                }
            }
        if (is_offered)
            continue;
        // If -5 shows as a red 5 and there is a 5 already, its row is labelled -5.
        if (label.empty() || places.contains(text_casefold(label))) // hidden by its format, or negative by its colour
            label = plain;
        // A text that is already known stays with its earlier row, since emplace doesn't
        // overwrite.
        places.emplace(text_casefold(label), choices.size());
        places.emplace(text_casefold(plain), choices.size());
        choices.push_back({label, FILTER_CHOICE_VALUE, operand_for(v, format, plain)});
    }
    return choices;
}

FilterChoices filter_choices(const QdlFilter *filter, int index)
{
    FilterChoices choices;
    const auto offer = [&](const char *label, FilterChoiceKind kind) { choices.rows.push_back({label, kind, {}}); };
    offer(_("(All)"), FILTER_CHOICE_ALL);
    offer(_("(Top 10...)"), FILTER_CHOICE_TOP_10);
    offer(_("(Custom...)"), FILTER_CHOICE_CUSTOM);

    const Range table = qdl_filter_table(filter);
    // The first row of the table holds the header and is no value. With nothing below it, the
    // loops are skipped.
    const int col = table.start.col + index, first_row = table.start.row + 1, last_row = table.end.row;
    int filled = 0;
    std::unordered_set<const Cell *, HashContents, ReadAlike> distinct;
    std::vector<const Cell *> cells;
    if (first_row <= last_row) {
        const Range column = {{col, first_row}, {col, last_row}};
        sheet_each_record(filter->sheet, column, cell_bring_up_to_date); // all first: values are replaced
        sheet_each_cell(filter->sheet, column, [&](const Cell *cell) {
            if (cell_is_blank(cell))
                return;
            // Counts repeated values as well, for the comparison with the number of rows further
            // down.
            ++filled;
            if (distinct.insert(cell).second)
                cells.push_back(cell);
        });
    }
    // Of "Junior" and "junior" the upper one comes first.
    std::ranges::stable_sort(cells, [](const Cell *a, const Cell *b) {
        if (a->value->type == VALUE_STRING && b->value->type == VALUE_STRING)
            return value_compare(a->value, b->value, false) == VALUE_COMPARE_LESS;
        return value_cmp(&a->value, &b->value) < 0;
    });
    const QdlDateConventions *date_conv = workbook_date_conv(filter->sheet->workbook);
    std::vector<FilterChoice> values = value_choices(cells, date_conv);
    choices.first_value = int(choices.rows.size());
    choices.value_count = int(values.size());
    std::ranges::move(values, std::back_inserter(choices.rows));

    // With 10 rows and 9 filled cells there is a blank, so both choices make sense.
    if (filled < last_row - first_row + 1) {
        offer(_("(Blanks...)"), FILTER_CHOICE_BLANKS);
        offer(_("(Non Blanks...)"), FILTER_CHOICE_NON_BLANKS);
    }
    choices.selected = row_of_condition(choices, qdl_filter_get_condition(filter, unsigned(index)), date_conv);
    return choices;
}
