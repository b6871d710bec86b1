/*
 * Combines several source ranges into a block of formulas, which apply one function to the cells
 * that belong together by position, by row labels, by column labels or by both. A `Plan` cuts the
 * sources to what is filled and gathers their labels. It is built once to tell the size and again
 * to write, so both steps follow the same rules. Writing chooses one of three writers by the label
 * flags, and they end in `write_call`, which makes the formula for one cell of output from its
 * references.
 */
#include "tools/consolidate.h"

#include "base/text.h"
#include "core/format/calendar_names.h"
#include "core/format/typed_digits.h"
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/range_text.h"
#include "core/formula/recalc.h"
#include "core/sheet/rows_seen.h"
#include "tools/tool_table.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <map>

namespace
{

// A row or a column of a source.
struct Line {
    // Points into the vector in which the labels were looked for, which must outlive the line and
    // stay unchanged. `index` counts in the sheet, not within the source.
    const GlobalRange *source;
    int index;
};

// As people sort them. Errors differ by their texts. The flat 50 is the same as a text beside "12a".
struct LabelOrder {
    bool operator()(const OwnedValue &a, const OwnedValue &b) const
    {
        if (a->type == VALUE_ERROR && b->type == VALUE_ERROR)
            return strcmp(a->v_err.mesg->str, b->v_err.mesg->str) < 0;
        // Kept in locals, because `left` and `right` may point to them.
        const OwnedValue a_number = number_of(a.get()), b_number = number_of(b.get());
        const Value *left = a_number ? a_number.get() : a.get(), *right = b_number ? b_number.get() : b.get();
        return value_cmp(&left, &right) < 0;
    }
    static OwnedValue number_of(const Value *label) // null for what isn't a text of digits, or has a 0 before them
    {
        const std::string_view text = label->type == VALUE_STRING ? label->v_str->str : "";
        // Any nine digits fit an `int`. "0" counts as a number, while "007" remains a text.
        constexpr size_t LONGEST = 9;
        return OwnedValue(text.size() <= LONGEST && text.starts_with('0') == (text == "0") && are_digits(text)
                              ? value_new_int(atoi(label->v_str->str))
                              : nullptr);
    }
};
using Labels = std::vector<std::pair<OwnedValue, std::vector<Line>>>; // in order

struct Size {
    int cols, rows;
};

// What a run writes with.
struct Output {
    AnalysisOutput *dao;
    QdlFunc *func;
};

} // namespace

// ---- Sources

// Of whole columns and rows only what is filled.
static std::vector<GlobalRange> finite_sources(const QdlConsolidate &specs)
{
    // A copy, so the ranges in `specs` stay as they were given.
    std::vector<GlobalRange> sources = specs.src;
    if (specs.top_labels) // a title may stand above them
        for (GlobalRange &source : sources)
            source = tool_filled_part({source}).front();
    std::erase_if(sources, [](GlobalRange &source) { return !range_clip_to_finite(&source.range, source.sheet); });
    return sources;
}

// The greatest width and height may come from different ranges: 3 by 1 and 2 by 5 cells give 3 by
// 5. No ranges give 0 by 0.
static Size bounding_box(const std::vector<GlobalRange> &ranges)
{
    Size size = {0, 0};
    for (const GlobalRange &r : ranges)
        size = {std::max(size.cols, range_width(&r.range)), std::max(size.rows, range_height(&r.range))};
    return size;
}

// Null when nothing is seen there.
static OwnedValue label_at(const Sheet *sheet, int col, int row)
{
    Cell *cell = sheet_cell_get(sheet, col, row);
    // A label may be the result of a formula, which must be computed before it is read.
    if (cell)
        cell_bring_up_to_date(cell);
    // A row hidden by a filter counts as unlabelled, which keeps it out of the result.
    return OwnedValue(cell_is_blank(cell) || sheet_row_is_filtered(sheet, row) ? nullptr : value_dup(cell->value));
}

// From 1 on; 0 for what names no month.
static int month_of(const Value *label)
{
    // Case is ignored, and names count both in the language in use and in English: "MAR" and
    // "March" give 3.
    const char *text = label->type == VALUE_STRING ? label->v_str->str : "";
    const std::string folded = text_casefold(text);
    for (const CalendarNames names : {SHORT_MONTH_NAMES, MONTH_NAMES, SHORT_MONTH_NAMES_ALONE, MONTH_NAMES_ALONE})
        for (int i = 0; i < calendar_names_count(names); ++i)
            if (folded == text_casefold(calendar_name(names, i)) ||
                folded == text_casefold(calendar_name_in_english(names, i)))
                return i + 1;
    return 0;
}

// The rows (`of_rows`) or columns of all sources by their labels. `skip`: this many at the start have none.
static Labels find_labels(const std::vector<GlobalRange> &sources, bool of_rows, int skip)
{
    // Equal labels, from different sources or twice in one, gather their lines under one entry,
    // which keeps the label met first.
    std::map<OwnedValue, std::vector<Line>, LabelOrder> found;
    for (const GlobalRange &source : sources) {
        const Range &r = source.range;
        const int first = of_rows ? r.start.row : r.start.col, last = of_rows ? r.end.row : r.end.col;
        // With labels on both sides `skip` is 1, because the corner cell belongs to neither.
        for (int i = first + skip; i <= last; ++i)
            if (OwnedValue label =
                    of_rows ? label_at(source.sheet, r.start.col, i) : label_at(source.sheet, i, r.start.row))
                found[std::move(label)].push_back({&source, i});
    }
    Labels labels;
    while (!found.empty()) {
        // Keys inside a map are constant. Taking out the node allows the owned label to be moved.
        auto node = found.extract(found.begin());
        labels.emplace_back(std::move(node.key()), std::move(node.mapped()));
    }
    const auto month = [](const Labels::value_type &entry) { return month_of(entry.first.get()); };
    // Goes by month if each label names one: "Apr", "Feb", "Jan" become "Jan", "Feb", "Apr".
    // Labels for the same month, such as "Mar" and "March", keep their order.
    if (std::ranges::all_of(labels, month)) // a year doesn't begin with April
        std::ranges::stable_sort(labels, {}, month);
    return labels;
}

// ---- Formulas

static QdlExpr *reference(Sheet *sheet, int col, int row)
{
    CellRef ref;
    cellref_init(&ref, sheet, col, row, false);
    return qdl_expr_new_cellref(&ref);
}

static void write_call(const Output &out, int col, int row, const std::vector<QdlExpr *> &args)
{
    // Where nothing contributes, the cell of output isn't written.
    if (args.empty())
        return;
    QdlExpr *call = qdl_expr_new_funcall(out.func, args);
    dao_set_cell_expr(out.dao, col, row, call);
}

// What stands at the same place of each range goes together. Not every range reaches everywhere.
static void write_by_position(const Output &out, const std::vector<GlobalRange> &ranges)
{
    const Size size = bounding_box(ranges);
    for (int row = 0; row < size.rows; ++row)
        for (int col = 0; col < size.cols && dao_cell_is_visible(out.dao, col, row); ++col) {
            // For A1:A3 and C1:C2 the third row of output takes A3 alone. A hidden row contributes
            // nothing but still takes up its place.
            std::vector<QdlExpr *> args;
            for (const auto &[sheet, r] : ranges)
                if (r.start.col + col <= r.end.col && r.start.row + row <= r.end.row &&
                    !sheet_row_is_filtered(sheet, r.start.row + row))
                    args.push_back(reference(sheet, r.start.col + col, r.start.row + row));
            write_call(out, col, row, args);
        }
}

// One row (`of_rows`) or column of output for each label.
static void write_by_label(const Output &out, const QdlConsolidate &specs, const Labels &labels, bool of_rows)
{
    AnalysisOutput *dao = out.dao;
    // The output moves past the labels, which then stand at -1. Further down it moves on by one
    // for each label, so write_by_position() can count from 0.
    if (specs.copy_labels)
        ++(of_rows ? dao->offset_col : dao->offset_row);
    for (const auto &[label, lines] : labels) {
        if (specs.copy_labels)
            dao_set_cell_value(dao, of_rows ? -1 : 0, of_rows ? 0 : -1, value_dup(label.get()));
        std::vector<GlobalRange> parts;
        for (const auto &[source, index] : lines) {
            const Range &r = source->range;
            // Leaves out the label itself. If "North" stands in A2 and A5 of a source that reaches
            // to column D, its parts are B2:D2 and B5:D5, and the first formula takes B2 and B5.
            parts.push_back({source->sheet, of_rows ? Range{{r.start.col + 1, index}, {r.end.col, index}}
                                                    : Range{{index, r.start.row + 1}, {index, r.end.row}}});
        }
        write_by_position(out, parts);
        ++(of_rows ? dao->offset_row : dao->offset_col);
    }
}

static void write_by_both_labels(const Output &out, const QdlConsolidate &specs, const Labels &row_labels,
                                 const Labels &col_labels)
{
    AnalysisOutput *dao = out.dao;
    // The source is part of the key, because the same column can have different labels in two
    // sources.
    std::map<std::pair<const GlobalRange *, int>, size_t> output_cols; // of the sources' columns
    int number = 0;
    for (const auto &[label, lines] : col_labels) {
        for (const auto &[source, col] : lines)
            output_cols[{source, col}] = size_t(number);
        // Raised before the label is written, since column 0 is kept for the row labels.
        ++number;
        if (specs.copy_labels)
            dao_set_cell_value(dao, number, 0, value_dup(label.get()));
    }
    if (specs.copy_labels)
        dao->offset_col = dao->offset_row = 1;
    int row = 0;
    for (const auto &[label, lines] : row_labels) {
        if (specs.copy_labels)
            dao_set_cell_value(dao, -1, row, value_dup(label.get()));
        // One list of references for each column of output. Lines with the same row label add to
        // the same lists; a column without a label isn't in `output_cols` and is passed over.
        std::vector<std::vector<QdlExpr *>> args(col_labels.size());
        for (const auto &[source, source_row] : lines)
            for (int col = source->range.start.col + 1; col <= source->range.end.col; ++col)
                if (const auto found = output_cols.find({source, col}); found != output_cols.end())
                    args[found->second].push_back(reference(source->sheet, col, source_row));
        for (size_t col = 0; col < args.size(); ++col)
            write_call(out, int(col), row, args[col]);
        ++row;
    }
}

// ---- The engine

namespace
{
// The sources as they are cut up, for telling the size and for writing alike.
struct Plan {
    explicit Plan(const QdlConsolidate &specs) : sources(finite_sources(specs))
    {
        const bool both = specs.left_labels && specs.top_labels;
        // Must come before the labels are looked for: their lines point to elements of `sources`,
        // which erasing would move.
        if (!both) // a line that is nothing but its label has nothing to say
            std::erase_if(sources, [&](const GlobalRange &source) {
                return (specs.left_labels && range_width(&source.range) == 1) ||
                       (specs.top_labels && range_height(&source.range) == 1);
            });
        if (specs.left_labels)
            row_labels = find_labels(sources, true, both);
        if (specs.top_labels)
            col_labels = find_labels(sources, false, both);
    }
    std::vector<GlobalRange> sources;
    Labels row_labels, col_labels;
};
} // namespace

static Size output_size(const QdlConsolidate &specs, const Plan &plan)
{
    Size size = bounding_box(plan.sources);
    // The column of labels is no data. Sources of 3 by 10 and 4 by 5 cells with 6 different row
    // labels give 3 columns and 6 rows, or 4 columns if the labels are copied.
    if (specs.left_labels)
        size = {size.cols - 1, int(plan.row_labels.size())};
    // With both kinds of labels the rows have been counted by label already; otherwise the line of
    // labels comes off the height.
    if (specs.top_labels)
        size = {int(plan.col_labels.size()), specs.left_labels ? size.rows : size.rows - 1};
    return {size.cols + (specs.copy_labels && specs.left_labels), size.rows + (specs.copy_labels && specs.top_labels)};
}

static Outcome fit_output(AnalysisOutput *dao, QdlConsolidate &specs)
{
    const Plan plan(specs);
    const Size size = output_size(specs, plan);
    // Decides before `size` is used, which means nothing for an empty plan.
    specs.is_empty = plan.sources.empty() || (specs.left_labels && plan.row_labels.empty()) ||
                     (specs.top_labels && plan.col_labels.empty());
    return specs.is_empty ? Outcome::REFUSED : tool_adjust(dao, size.cols, size.rows, finite_sources(specs));
}

static void write(AnalysisOutput *dao, const QdlConsolidate &specs)
{
    Workbook *wb = dao->sheet->workbook;
    QdlFunc *func = qdl_func_lookup(specs.function.c_str(), wb);
    // An unknown function name gets a placeholder, so that the formulas can be written all the
    // same.
    const Output out = {dao, func ? func : qdl_func_add_placeholder(wb, specs.function.c_str(), "")};
    const Plan plan(specs);
    if (specs.left_labels && specs.top_labels)
        write_by_both_labels(out, specs, plan.row_labels, plan.col_labels);
    else if (specs.left_labels)
        write_by_label(out, specs, plan.row_labels, true);
    else if (specs.top_labels)
        write_by_label(out, specs, plan.col_labels, false);
    else
        write_by_position(out, plan.sources);
    dao_redraw_respan(dao);
}

Outcome tool_consolidate_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor)
{
    auto &specs = *static_cast<QdlConsolidate *>(data);
    if (const auto result =
            dao_common_step(dao, step, descriptor, N_("Consolidating to (%s)"), _("Data Consolidation")))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT)
        return fit_output(dao, specs);
    write(dao, specs);
    return Outcome::DONE;
}
