/*
 * Computes moving averages, exponential smoothing, ranks and Fourier series as values, in a block
 * of columns for each variable. An engine describes its output in a Transform and passes it to run
 * with a write function. The sizing step must come first: it reads the numbers into the specs,
 * where the writing step finds them. Write functions count cells from the corner of their own
 * block, as run moves the column offset along.
 */
#include "tools/transforms.h"

#include "core/numeric/wide.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <bit>
#include <numbers>
#include <numeric>

namespace
{
// What run must know of a tool's output. The columns and headings must match what its write
// function fills.
struct Transform {
    const char *name, *description;
    int columns, headings; // of each variable; rows of headings
    bool keeps_places;     // what belongs to a number stands as far down as the number does
};
} // namespace

// Where a cell between the numbers holds none, there is no result either.
static void write_gaps(AnalysisOutput *dao, const DataSet &set, int columns)
{
    // Marks the places above the last number that hold none: with numbers at places 0 and 2, place
    // 1 is marked, in row 2 below the heading. The places must ascend without repeats, or next
    // would get stuck.
    for (int place = 0, next = 0; next < int(set.places.size()); ++place) {
        if (place == set.places[next]) {
            ++next;
            continue;
        }
        for (int col = 0; col < columns; ++col)
            dao_set_cell_na(dao, col, place + 1);
    }
}

// Of averages, and of their errors in the next column.
static void write_formats(AnalysisOutput *dao, const DataSet &set, bool has_errors)
{
    const int last_row = set.places.empty() ? 0 : set.places.back() + 1;
    dao_set_format_of(dao, 0, 1, 0, last_row, set.mean_format);
    if (has_errors)
        dao_set_format_of(dao, 1, 1, 1, last_row, set.distance_format);
}

// `write` puts one variable into its columns.
template <class Specs>
static Outcome run(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor,
                   const Transform &tool, void (*write)(AnalysisOutput *dao, const DataSet &set, const Specs &specs))
{
    if (const auto result = dao_common_step(dao, step, descriptor, tool.description, _(tool.name)))
        return *result;
    auto &specs = *static_cast<Specs *>(data);
    if (step == ENGINE_STEP_SIZE_OUTPUT) {
        tool_take_variables(specs);
        specs.data = data_set_list_read(specs, SKIP_MISSING);
        // A tool that keeps places needs rows down to its last number, the others one for each
        // number: places 0, 1 and 4 take 5 rows or 3.
        size_t longest = 0;
        for (const DataSet &set : specs.data)
            longest = std::max(longest, tool.keeps_places && !set.places.empty() ? size_t(set.places.back()) + 1
                                                                                 : set.values.size());
        return tool_adjust(dao, tool.columns * int(specs.data.size()), tool.headings + int(longest), specs.variables);
    }
    for (const DataSet &set : specs.data) {
        if (!dao_cell_is_visible(dao, 0, 0))
            break;
        write(dao, set, specs);
        dao->offset_col += tool.columns;
    }
    dao->offset_col = 0;
    return Outcome::DONE;
}

// ---- Moving averages

static void write_moving_average(AnalysisOutput *dao, const DataSet &set, const MovingAverageToolSpecs &specs)
{
    // Must be at least 1, which the dialog checks. It counts numbers, not cells, so gaps don't
    // shorten it.
    const size_t interval = specs.interval;
    dao_set_cell(dao, 0, 0, set.label.c_str());
    if (specs.std_errors)
        dao_set_cell(dao, 1, 0, _("Standard Error"));
    dao_set_italic(dao, 0, 0, specs.std_errors, 0);

    Wide sum, squares; // of the last `interval` numbers, and of as many errors
    std::vector<double> errors(set.values.size());
    write_gaps(dao, set, specs.std_errors ? 2 : 1);
    for (size_t i = 0; i < set.values.size(); ++i) {
        const int row = set.places[i] + 1;
        // The window slides instead of being added up anew: for 4, 6, 8, 10 and an interval of 3,
        // the fourth step turns 18 into 28, then 24, and the average is 8.
        sum += set.values[i];
        if (i >= interval)
            sum -= set.values[i - interval];
        const bool is_full = i + 1 >= interval;
        const double average = double(sum) / double(interval);
        dao_set_cell_float_na(dao, 0, row, average, is_full);
        if (!specs.std_errors)
            continue;
        errors[i] = is_full ? (set.values[i] - average) * (set.values[i] - average) : 0;
        squares += errors[i];
        if (i >= interval)
            squares -= errors[i - interval];
        // Needs a full interval of errors, the first of which comes with the first average: for 3,
        // averages start at the third number, errors at the fifth. Rounding could leave the
        // running sum just below zero, hence the limit.
        dao_set_cell_float_na(dao, 1, row, std::sqrt(std::max(0.0, double(squares)) / double(interval)),
                              i + 2 >= 2 * interval);
    }
    write_formats(dao, set, specs.std_errors);
}

Outcome analysis_tool_moving_average_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                            std::string *descriptor)
{
    const int columns = static_cast<MovingAverageToolSpecs *>(specs)->std_errors ? 2 : 1;
    return run(dao, specs, step, descriptor, {N_("Moving Average"), N_("Moving Average (%s)"), columns, 1, true},
               write_moving_average);
}

// ---- Exponential smoothing

static void write_smoothed(AnalysisOutput *dao, const DataSet &set, const ExpSmoothingToolSpecs &specs)
{
    dao_set_cell(dao, 0, 0, set.label.c_str());
    dao_set_italic(dao, 0, 0, 0, 0);
    double forecast = 0;
    std::vector<double> errors; // squared; the first has no forecast
    write_gaps(dao, set, specs.std_errors ? 2 : 1);
    for (size_t i = 0; i < set.values.size(); ++i) {
        const int row = set.places[i] + 1;
        // The first number serves as the forecast of the second. After that, the forecast moves
        // toward the latest number: 10 and 20 with a factor of 0.2 give 10 + 0.8 * 10 = 18 for the
        // third.
        if (i == 1)
            forecast = set.values[0];
        else if (i > 1)
            forecast += (1 - specs.damp_fact) * (set.values[i - 1] - forecast);
        dao_set_cell_float_na(dao, 0, row, forecast, i > 0);
        if (!specs.std_errors)
            continue;
        // Takes the three errors before this number, whose own is added only below. Starting at
        // the fifth number leaves out the entry of the first, which was made without a forecast.
        const double mean = i > 3 ? (errors[i - 1] + errors[i - 2] + errors[i - 3]) / 3 : 0;
        dao_set_cell_float_na(dao, 1, row, std::sqrt(mean), i > 3);
        errors.push_back((set.values[i] - forecast) * (set.values[i] - forecast));
    }
    write_formats(dao, set, specs.std_errors);
}

Outcome analysis_tool_exponential_smoothing_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                                   std::string *descriptor)
{
    const int columns = static_cast<ExpSmoothingToolSpecs *>(specs)->std_errors ? 2 : 1;
    return run(dao, specs, step, descriptor,
               {N_("Exponential Smoothing"), N_("Exponential Smoothing (%s)"), columns, 1, true}, write_smoothed);
}

// ---- Ranks

static void write_ranks(AnalysisOutput *dao, const DataSet &set, const RankingToolSpecs &specs)
{
    const std::vector<double> &values = set.values;
    const int count = int(values.size());
    // The second heading is empty here and gets the variable's name next.
    tool_write_row_text(dao, 0, 0, _("/Point//Rank/Percentile"));
    dao_set_cell(dao, 1, 0, set.label.c_str());
    std::vector<int> points(count);
    std::iota(points.begin(), points.end(), 0);
    // Sorts indexes instead of numbers, as the place of each is still needed. The largest comes
    // first; equal ones stay in the order of the input.
    std::ranges::stable_sort(points, std::greater(), [&](int point) { return values[point]; });
    for (int first = 0, end; first < count; first = end) { // equal numbers
        for (end = first + 1; end < count && values[points[end]] == values[points[first]];)
            ++end;
        for (int i = first; i < end; ++i) {
            dao_set_cell_int(dao, 0, i + 1, set.places[points[i]] + 1);
            dao_set_cell_float(dao, 1, i + 1, values[points[i]]);
            // For 9, 7, 7, 3 the sevens have first 1 and end 3: both rank 2, or 2.5 when ties are
            // averaged.
            dao_set_cell_float(dao, 2, i + 1, first + 1 + (specs.av_ties ? (end - first - 1) / 2.0 : 0));
            dao_set_cell_float(dao, 3, i + 1, 1 - first / (count - 1.0));
        }
    }
    dao_set_format_of(dao, 1, 1, 1, count, set.mean_format);
    dao_set_percent(dao, 3, 1, 3, count);
}

Outcome analysis_tool_ranking_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor)
{
    return run(dao, specs, step, descriptor, {N_("Ranks"), N_("Ranks (%s)"), 4, 1, false}, write_ranks);
}

// ---- Fourier analysis

using Complex = std::complex<double>;

// Transforms the numbers at even and at odd positions, reached by doubling the stride, into the
// two halves of out and combines them there in pairs. The count must be a power of two, and out
// must not overlap in, which is still read after out is partly written.
static void transform(const Complex *in, size_t count, size_t stride, Complex *out, bool inverse)
{
    if (count == 1) {
        *out = *in;
        return;
    }
    const size_t half = count / 2;
    transform(in, half, 2 * stride, out, inverse);
    transform(in + stride, half, 2 * stride, out + half, inverse);
    // Halving at each level divides the forward result by the count: 8 numbers pass three levels,
    // which makes 1/8. The inverse goes unscaled and so restores the numbers.
    const double angle = (inverse ? 1 : -1) * std::numbers::pi / double(half), scale = inverse ? 1 : 0.5;
    for (size_t k = 0; k < half; ++k) {
        const Complex even = out[k], odd = std::polar(1.0, angle * double(k)) * out[k + half];
        out[k] = (even + odd) * scale;
        out[k + half] = (even - odd) * scale;
    }
}

std::vector<Complex> fourier_transform(const std::vector<Complex> &numbers, bool inverse)
{
    g_return_val_if_fail(std::has_single_bit(numbers.size()), std::vector<Complex>());
    std::vector<Complex> result(numbers.size());
    transform(numbers.data(), numbers.size(), 1, result.data(), inverse);
    return result;
}

static void write_fourier(AnalysisOutput *dao, const DataSet &set, const FourierToolSpecs &specs)
{
    std::vector<Complex> numbers(set.values.begin(), set.values.end());
    // Fills up with zeros to the next power of two, 5 numbers to 8. An empty set becomes a single
    // zero, as fourier_transform rejects a size of 0.
    numbers.resize(std::bit_ceil(std::max<size_t>(1, numbers.size())));
    const std::vector<Complex> result = fourier_transform(numbers, specs.inverse);
    dao_set_cell(dao, 0, 0, set.label.c_str());
    tool_write_row_text(dao, 0, 1, _("/Real/Imaginary"));
    dao_set_italic(dao, 0, 0, 1, 1);
    for (size_t i = 0; i < set.values.size(); ++i) {
        dao_set_cell_float(dao, 0, int(i) + 2, result[i].real());
        dao_set_cell_float(dao, 1, int(i) + 2, result[i].imag());
    }
}

Outcome analysis_tool_fourier_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor)
{
    return run(dao, specs, step, descriptor, {N_("Fourier Series"), N_("Fourier Series (%s)"), 2, 2, false},
               write_fourier);
}
