/*
 * Runs a two-factor analysis of variance over a range of cells and writes a summary and a table of
 * variances, with or without replication. The engine is called step by step: the sizing step
 * checks the range, reads it into `specs.cells`, indexed by row level, column level and
 * observation, and asks for the room that the output takes. The writing step works from these
 * stored cells and labels, so sizing must have succeeded first on the same specs. Sums of squares
 * are built up in `Wide` and turn into `double` on the way to the output.
 */
#include "base/text.h"
#include "core/io/cmd_context.h"
#include "core/numeric/distribution.h"
#include "core/numeric/range_stat.h"
#include "core/numeric/wide.h"
#include "tools/anova.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Reading

enum { TOO_SMALL = 3, TOO_FEW_COLUMNS, TOO_FEW_ROWS, NO_MULTIPLE };

// Puts into words the code that sizing left in `specs.err`.
std::string anova_complaint(const AnovaTwoFactorToolSpecs &specs)
{
    switch (specs.err) {
    case TOO_SMALL:
        return specs.labels
                   ? _("The given input range should contain at least two columns and two rows of data and the labels.")
                   : _("The given input range should contain at least two columns and two rows of data.");
    case TOO_FEW_COLUMNS:
        return specs.labels ? _("The given input range should contain at least two columns of data and the labels.")
                            : _("The given input range should contain at least two columns of data.");
    case TOO_FEW_ROWS:
        return specs.labels ? _("The given input range should contain at least two rows of data and the labels.")
                            : _("The given input range should contain at least two rows of data.");
    case NO_MULTIPLE:
        return _("The number of data rows must be a multiple of the replication number.");
    default:
        return text_printf(_("An unexpected error has occurred: %d."), specs.err);
    }
}

// Gives 0 for a usable size, otherwise one of the codes above. `cols` and `rows` count the data
// without the labels.
static int size_fault(int cols, int rows, int replication)
{
    if (replication == 1)
        return cols < 2 || rows < 2 ? TOO_SMALL : 0;
    // Divisibility comes first, so that the last division is exact. With two columns and 3 rows to
    // a level, 7 rows give NO_MULTIPLE, 3 rows are a single level and give TOO_FEW_ROWS, and 6
    // rows pass.
    return rows % replication ? NO_MULTIPLE : cols < 2 ? TOO_FEW_COLUMNS : rows / replication < 2 ? TOO_FEW_ROWS : 0;
}

// Fills the labels, cells and formats anew, so a second run on the same specs adds nothing to the
// first. The data rows must already be known to be a multiple of `replication`, or the last block
// would reach below the range.
static void read(AnovaTwoFactorToolSpecs &specs, const GlobalRange &input)
{
    Range data = input.range;
    data.start.col += specs.labels;
    data.start.row += specs.labels;
    // Reads a stretch of one column, be it a label or the observations of one combination of
    // levels. Missing values are skipped, so the result can be shorter than the stretch, or empty.
    const auto read_part = [&](int col, int first_row, int last_row, bool is_label, const std::string &name) {
        return data_set_read({input.sheet, {{col, first_row}, {col, last_row}}}, SKIP_MISSING, is_label, name);
    };
    specs.row_labels.clear();
    specs.col_labels.clear();
    specs.cells.clear();
    for (int col = data.start.col; col <= data.end.col; ++col) {
        const std::string name = tool_variable_name(GROUP_BY_COL, col - data.start.col + 1);
        const int row = input.range.start.row;
        specs.col_labels.push_back(specs.labels ? read_part(col, row, row, true, name).label : name);
    }
    // With labels, 3 rows to a level and a range that starts in row 0, the blocks begin in rows 1,
    // 4, 7 and so on. A level has its label in the first row of its block.
    for (int row = data.start.row; row <= data.end.row; row += specs.replication) {
        const std::string name = tool_variable_name(GROUP_BY_ROW, int(specs.cells.size()) + 1);
        specs.row_labels.push_back(specs.labels ? read_part(input.range.start.col, row, row, true, name).label : name);
        auto &cells = specs.cells.emplace_back();
        for (int col = data.start.col; col <= data.end.col; ++col)
            cells.push_back(read_part(col, row, row + specs.replication - 1, false, "").values);
    }
    const DataSet all = data_set_read({input.sheet, data}, SKIP_MISSING, false, "");
    specs.format = all.mean_format;
    specs.sum_format = all.distance_format;
}

// A row or column without a number holds names, or nothing, or is hidden by a filter.
static void leave_out_empty(AnovaTwoFactorToolSpecs &specs)
{
    auto &rows = specs.cells;
    const auto is_empty = [](const std::vector<double> &values) { return values.empty(); };
    // From the end, so that erasing doesn't shift the indices still to come. The label goes with
    // its row, which keeps both lists in step.
    for (size_t row = rows.size(); row-- > 0;)
        if (std::ranges::all_of(rows[row], is_empty)) {
            rows.erase(rows.begin() + ptrdiff_t(row));
            specs.row_labels.erase(specs.row_labels.begin() + ptrdiff_t(row));
        }
    // Columns are judged by the rows that are left. With no row left the test holds for any
    // column, so the columns go too and the next size check sees zero of both.
    for (size_t col = specs.col_labels.size(); col-- > 0;)
        if (std::ranges::all_of(rows, [&](const auto &row) { return row[col].empty(); })) {
            for (auto &row : rows)
                row.erase(row.begin() + ptrdiff_t(col));
            specs.col_labels.erase(specs.col_labels.begin() + ptrdiff_t(col));
        }
}

// Looks for combinations of levels without a number. variances_of() needs at least one in each,
// since it takes their mean.
static bool is_any_empty(const std::vector<std::vector<std::vector<double>>> &cells)
{
    return std::ranges::any_of(cells, [](const auto &row) {
        return std::ranges::any_of(row, [](const std::vector<double> &values) { return values.empty(); });
    });
}

// Refused when the input can't be used.
static Outcome take_input(AnalysisOutput *dao, AnovaTwoFactorToolSpecs &specs)
{
    const std::vector<GlobalRange> input = tool_filled_part({specs.input});
    const Range &r = input.front().range;
    specs.err = size_fault(range_width(&r) - specs.labels, range_height(&r) - specs.labels, specs.replication);
    if (specs.err)
        return Outcome::REFUSED;
    read(specs, input.front());
    leave_out_empty(specs);
    const int cols = int(specs.col_labels.size()), levels = int(specs.row_labels.size());
    // Measured again without the empty lines. Whole levels were dropped, so the rows still divide
    // evenly and just a shortage can come out.
    specs.err = size_fault(cols, levels * specs.replication, specs.replication);
    if (specs.err)
        return Outcome::REFUSED;
    if (is_any_empty(specs.cells)) {
        qdl_cmd_context_error_calc(QDL_CMD_CONTEXT(dao->wbc),
                                   specs.replication == 1
                                       ? _("The input range contains non-numeric data.")
                                       : _("One of the factor combinations does not contain any observations!"));
        return Outcome::REFUSED;
    }
    // The room must match what the writers fill. Without replication the last line is number cols
    // + levels + 11, counted from 0, so 3 and 4 levels take 19 lines. With replication the summary
    // needs cols + 2 columns, for names and totals, which can be more than the 7 of the table of
    // variances.
    return specs.replication == 1 ? tool_adjust(dao, 7, cols + levels + 12, input)
                                  : tool_adjust(dao, std::max(cols + 2, 7), 6 * levels + 18, input);
}

// ---- Computing

namespace
{
struct Sums {
    int count = 0;
    Wide sum = 0, squares = 0;

    void take(Wide x)
    {
        ++count;
        sum += x;
        squares += x * x;
    }
    // The part of the squares that the mean accounts for. For 1, 2 and 3 it is 6 * 6 / 3 = 12, and
    // the squares add up to 14: the 2 between them is the spread around the mean. At least one
    // value must have been taken.
    Wide explained() const { return sum * sum / count; }
};

// One line of the table of variances.
struct Source {
    Wide ss;
    int df;
};

// The first four add up to `total`: exactly in degrees of freedom, and but for rounding in sums of
// squares.
struct Variances {
    Source rows, columns, interaction, within, total;
};
} // namespace

// Cells with fewer observations than others are filled up with their mean for the sums of squares; they count for no freedom.
static Variances variances_of(const std::vector<std::vector<std::vector<double>>> &cells)
{
    size_t largest = 0;
    for (const auto &row : cells)
        for (const std::vector<double> &values : row)
            largest = std::max(largest, values.size());

    int observations = 0;
    Sums all;
    std::vector<Sums> columns(cells.front().size());
    Wide by_row = 0, by_column = 0, by_cell = 0;
    for (const auto &row : cells) {
        Sums whole_row;
        for (size_t col = 0; col < row.size(); ++col) {
            const std::vector<double> &values = row[col];
            observations += int(values.size());
            const Wide mean = wide_mean(values.data(), int(values.size()));
            Sums cell;
            for (size_t i = 0; i < largest; ++i) {
                // A mean adds nothing to the spread within its cell. If 4 and 6 are filled up to
                // three values with a 5, the squares are 77, less 15 * 15 / 3 = 75 leaves 2, the
                // same as for the two alone.
                const Wide x = i < values.size() ? Wide(values[i]) : mean;
                for (Sums *sums : {&cell, &whole_row, &columns[col], &all})
                    sums->take(x);
            }
            by_cell += cell.explained();
        }
        by_row += whole_row.explained();
    }
    for (const Sums &column : columns)
        by_column += column.explained();

    // The limit grows with the data: where the squares add up to 100, a rest up to 1e-26 becomes
    // 0, and so does a negative one. Otherwise a trace of rounding could pass for an error
    // variance and give a huge F.
    const auto difference = [&](Wide a, Wide b) { // what is left of rounding is nothing
        const Wide rest = a - b;
        return double(rest) > 1e-28 * double(all.squares) ? rest : Wide(0);
    };
    const int rows = int(cells.size()) - 1, cols = int(columns.size()) - 1;
    Variances v;
    // Take single values, 1 and 2 in the first row, 3 and 6 in the second. Together they explain
    // 12 * 12 / 4 = 36, the rows 4.5 + 40.5 = 45, the columns 8 + 32 = 40 and the cells 50. That
    // leaves 9 for rows, 4 for columns, 50 + 36 - 85 = 1 for interaction, 0 within and 14 in
    // total.
    v.rows = {difference(by_row, all.explained()), rows};
    v.columns = {difference(by_column, all.explained()), cols};
    v.interaction = {difference(by_cell + all.explained(), by_row + by_column), rows * cols};
    // The same as the observations less the number of cells: 12 observations in 2 by 2 cells leave
    // 8. Without replication it is 0, and interaction serves as the error.
    v.within = {difference(all.squares, by_cell), observations - 1 - rows - cols - rows * cols};
    v.total = {difference(all.squares, all.explained()), observations - 1};
    return v;
}

// ---- Writing

static void write_source(AnalysisOutput *dao, int row, const Source &source)
{
    dao_set_cell_float(dao, 1, row, double(source.ss));
    dao_set_cell_int(dao, 2, row, source.df);
}

// Not finite when there are no degrees of freedom, so callers pass `df > 0` along as the mark of
// validity.
static double mean_square(const Source &source)
{
    return double(source.ss) / source.df;
}

// The lines from `row` on: `tested` against `error`, which follows them.
static void write_tests(AnalysisOutput *dao, int row, const std::vector<Source> &tested, const Source &error,
                        double alpha)
{
    for (const Source &source : tested) {
        // F needs an error variance that isn't zero. The critical value further down doesn't: it
        // depends on `alpha` and the degrees of freedom, and is shown even where the data fit
        // exactly.
        const bool has_f = source.df > 0 && error.df > 0 && double(error.ss) != 0;
        const double f = has_f ? mean_square(source) / mean_square(error) : 0;
        write_source(dao, row, source);
        dao_set_cell_float_na(dao, 3, row, mean_square(source), source.df > 0);
        dao_set_cell_float_na(dao, 4, row, f, has_f);
        dao_set_cell_float_na(dao, 5, row, pf(f, source.df, error.df, false, false), has_f);
        dao_set_cell_float_na(dao, 6, row, qf(alpha, source.df, error.df, false, false), source.df > 0 && error.df > 0);
        ++row;
    }
    write_source(dao, row, error);
    dao_set_cell_float_na(dao, 3, row, mean_square(error), error.df > 0);
}

// Count, sum, average and variance, along a row or down a column.
static void write_figures(AnalysisOutput *dao, int col, int row, const AnovaTwoFactorToolSpecs &specs,
                          const std::vector<double> &values, bool down)
{
    const int n = int(values.size());
    double sum = 0, average = 0, variance = 0;
    // The functions return 0 on success, hence the negation.
    const bool has_sum = !range_sum(values.data(), n, &sum), has_average = !range_average(values.data(), n, &average);
    const bool has_variance = !range_var_est(values.data(), n, &variance);
    dao_set_cell_int(dao, col, row, n);
    const struct {
        double figure;
        bool is_valid;
        SharedFormat format;
    } figures[] = {
        {sum, has_sum, specs.sum_format}, {average, has_average, specs.format}, {variance, has_variance, {}}};
    for (const auto &[figure, is_valid, format] : figures) {
        ++(down ? row : col);
        dao_set_cell_float_na(dao, col, row, figure, is_valid);
        dao_set_format_of(dao, col, row, col, row, format);
    }
}

// The observations of one level of each factor, or of all levels (-1).
static std::vector<double> observations(const AnovaTwoFactorToolSpecs &specs, int row, int col)
{
    const int last_row = row < 0 ? int(specs.row_labels.size()) - 1 : row;
    const int last_col = col < 0 ? int(specs.col_labels.size()) - 1 : col;
    std::vector<double> all;
    for (int i = std::max(row, 0); i <= last_row; ++i)
        for (int j = std::max(col, 0); j <= last_col; ++j)
            all.insert(all.end(), specs.cells[i][j].begin(), specs.cells[i][j].end());
    return all;
}

static void write_without_replication(AnalysisOutput *dao, const AnovaTwoFactorToolSpecs &specs)
{
    const int rows = int(specs.row_labels.size()), cols = int(specs.col_labels.size());
    dao_set_cell(dao, 0, 0, _("Anova: Two-Factor Without Replication"));
    tool_write_row_text(dao, 0, 2, _("/SUMMARY/Count/Sum/Average/Variance"));
    for (int i = 0; i < rows; ++i) {
        dao_set_cell(dao, 0, 3 + i, specs.row_labels[i].c_str());
        write_figures(dao, 1, 3 + i, specs, observations(specs, i, -1), false);
    }
    for (int i = 0; i < cols; ++i) {
        dao_set_cell(dao, 0, rows + 4 + i, specs.col_labels[i].c_str());
        write_figures(dao, 1, rows + 4 + i, specs, observations(specs, -1, i), false);
    }

    const int top = rows + cols + 6;
    const Variances v = variances_of(specs.cells);
    tool_write_column_text(dao, 0, top, _("/ANOVA/Source of Variation/Rows/Columns/Error/Total"));
    tool_write_row_text(dao, 1, top + 1, _("/SS/df/MS/F/P-value/F critical"));
    write_tests(dao, top + 2, {v.rows, v.columns}, v.interaction, specs.alpha); // which can't be told from errors
    write_source(dao, top + 5, v.total);

    dao_set_italic(dao, 1, 2, 4, 2);
    dao_set_italic(dao, 1, top + 1, 6, top + 1);
    dao_set_italic(dao, 0, 0, 0, top + 5);
}

static void write_with_replication(AnalysisOutput *dao, const AnovaTwoFactorToolSpecs &specs)
{
    const int rows = int(specs.row_labels.size()), cols = int(specs.col_labels.size());
    dao_set_cell(dao, 0, 0, _("Anova: Two-Factor With Replication"));
    dao_set_cell(dao, 0, 2, _("SUMMARY"));
    for (int col = 0; col <= cols; ++col)
        dao_set_cell(dao, col + 1, 2, col < cols ? specs.col_labels[col].c_str() : _("Total"));
    for (int row = 0; row <= rows; ++row) {
        // A block is six lines high: its label, four figures and a blank line. The one after the
        // last level holds the totals.
        const int top = 6 * row + 3;
        dao_set_cell(dao, 0, top, row < rows ? specs.row_labels[row].c_str() : _("Total"));
        tool_write_column_text(dao, 0, top + 1, _("/Count/Sum/Average/Variance"));
        // The last column pools the columns and the last block the rows, so their corner describes
        // all observations.
        for (int col = 0; col <= cols; ++col)
            write_figures(dao, col + 1, top + 1, specs,
                          observations(specs, row < rows ? row : -1, col < cols ? col : -1), true);
    }

    const int top = 6 * rows + 10;
    const Variances v = variances_of(specs.cells);
    tool_write_column_text(dao, 0, top, _("/ANOVA/Source of Variation/Rows/Columns/Interaction/Within"));
    tool_write_row_text(dao, 1, top + 1, _("/SS/df/MS/F/P-value/F critical"));
    write_tests(dao, top + 2, {v.rows, v.columns, v.interaction}, v.within, specs.alpha);
    dao_set_cell(dao, 0, top + 7, _("Total"));
    write_source(dao, top + 7, v.total);

    dao_set_italic(dao, 0, 2, cols + 1, 2);
    dao_set_italic(dao, 0, top + 1, 6, top + 1);
    dao_set_italic(dao, 0, 0, 0, top + 7);
}

Outcome analysis_tool_anova_two_factor_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step,
                                              std::string *descriptor)
{
    auto &specs = *static_cast<AnovaTwoFactorToolSpecs *>(data);
    if (step == ENGINE_STEP_PREPARE_OUTPUT) {
        dao_prepare_output(dao, _("Anova"));
        return Outcome::DONE;
    }
    // N_() marks the text for translation but leaves it untranslated here.
    const char *description = specs.replication == 1 ? N_("Two Factor ANOVA (%s), no replication")
                                                     : N_("Two Factor ANOVA (%s),  with replication");
    if (const auto result = dao_common_step(dao, step, descriptor, description, _("Two Factor ANOVA")))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT)
        return take_input(dao, specs);
    if (specs.replication == 1)
        write_without_replication(dao, specs);
    else
        write_with_replication(dao, specs);
    return Outcome::DONE;
}
