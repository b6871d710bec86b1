/*
 * Builds a frequency table: one column of bins, then for each variable its counts and, if asked
 * for, shares and running shares. The sizing step does all the reckoning: it reads the numbers,
 * takes the bins from cells or makes them, and counts. The writing step only lays out what the
 * specs then hold, so it needs a successful sizing step before it. Bins must stand in ascending
 * order until the counting is over; sorting them by frequency comes last.
 */
#include "tools/histogram.h"

#include "base/text.h"
#include "core/format/format_list.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/numeric/noise.h"
#include "core/sheet/rows_seen.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

// ---- Bins, the lowest first. The last one takes whatever is left.

static bool use_given_bins(HistogramToolSpecs &specs)
{
    // Only rows that are not filtered out are counted, so the default names run on without gaps.
    int number = 0;
    for (const GlobalRange &cells : tool_split_input({*specs.bin}, GROUP_BY_ROW)) {
        if (sheet_row_is_filtered(cells.sheet, cells.range.start.row))
            continue;
        const DataSet row =
            data_set_read(cells, SKIP_MISSING, specs.bin_labels, tool_variable_name(GROUP_BY_BIN, ++number));
        // A row with no number or with several has no clear limit, and one such row refuses the
        // whole list.
        if (row.values.size() != 1)
            return false;
        specs.bins.push_back({.limit = row.values[0], .label = row.label, .text_label = specs.bin_labels});
    }
    // count() goes upwards from bin to bin, but the cells may come in any order. Of two equal
    // limits the first takes the numbers and the second gets 0.
    std::ranges::stable_sort(specs.bins, {}, &HistogramBin::limit);
    specs.bins.push_back({.limit = INFINITY, .label = _("More"), .text_label = true});
    return true;
}

// The same, then more and more exact.
static std::vector<SharedFormat> formats_like(StyleFormat *format)
{
    // The plainest format comes first, because format_of() takes the first one that serves. Each
    // entry holds a reference of its own.
    std::vector formats = {SharedFormat(style_format_ref(format))};
    if (style_format_is_date(format)) {
        for (StyleFormat *exact : {style_format_default_date(), style_format_default_date_time()})
            formats.emplace_back(style_format_ref(exact));
    } else if (style_format_is_date_or_time(format)) {
        formats.emplace_back(style_format_new_XL("[h]:mm:ss", false));
    } else {
        constexpr size_t MOST = 5; // a third has no last decimal
        // Up to four formats follow, each with one more decimal: 0.0 leads to 0.00000. A null
        // means that no decimal could be added; it ends the loop and is taken off again below.
        while (formats.size() < MOST && formats.back())
            formats.emplace_back(format_add_decimal(formats.back().get()));
        if (!formats.back())
            formats.pop_back();
    }
    return formats;
}

static const QdlDateConventions *dates_of(const HistogramToolSpecs &specs)
{
    return workbook_date_conv(specs.input.front().sheet->workbook);
}

// Limits look like the data, but none is rounded to another one: a 2.4 that means 2.35 would make the counts look wrong.
static SharedFormat format_of(const HistogramToolSpecs &specs, const std::vector<double> &limits)
{
    const auto found = std::ranges::find_if(specs.data, [](const DataSet &set) { return bool(set.format); });
    if (found == specs.data.end())
        return {};
    const std::vector<SharedFormat> formats = formats_like(found->format.get());
    // Writes each limit as text and reads it back. With the format 0.0 a limit of 2.35 comes back
    // 0.05 off, far more than the tolerance, so 0.00 is tried next. Text that can't be read back
    // doesn't count against a format.
    const auto says_all = [&](const SharedFormat &format) {
        return std::ranges::all_of(limits, [&](double limit) {
            const OwnedValue value(value_new_float(limit));
            const std::string text = format_value(format.get(), value.get(), nullptr, -1, dates_of(specs));
            const OwnedValue read(format_match_number(text.c_str(), format.get(), dates_of(specs)));
            return !read || std::abs(value_get_as_float(read.get()) - limit) <= 1e-9 * std::abs(limit);
        });
    };
    const auto exact = std::ranges::find_if(formats, says_all);
    // When even the last format loses something, as with 1/3, the most exact one has to do.
    return exact == formats.end() ? formats.back() : *exact;
}

static std::string bound_label(const HistogramToolSpecs &specs, const char *text, double bound)
{
    const OwnedValue value(value_new_float(bound));
    // The bound is checked on its own, so its label may show more or fewer decimals than the
    // limits in the column.
    const SharedFormat format = format_of(specs, {bound});
    return text_printf(
        text, format_value(format ? format.get() : style_format_general(), value.get(), nullptr, -1, dates_of(specs))
                  .c_str());
}

static bool make_bins(HistogramToolSpecs &specs)
{
    enum { MOST_BINS = SHEET_MAX_ROWS };
    std::optional<double> least, greatest;
    for (const DataSet &set : specs.data)
        for (const double value : set.values) {
            least = std::min(value, least.value_or(value));
            greatest = std::max(value, greatest.value_or(value));
        }
    // A given bound wins over the data; with neither there is nothing to measure, and it is 0.
    const double upper = specs.max.value_or(greatest.value_or(0)), lower = specs.min.value_or(least.value_or(0));
    // Equal bounds pass: the limits then coincide, and the first bin that ends there takes the
    // numbers of that value.
    if (upper < lower)
        return false;
    specs.n = std::min<int>(specs.n, MOST_BINS);
    // Numbers below the lower bound get a bin of their own. Being strict, it leaves the bound
    // itself to the next bin.
    specs.bins.push_back(
        {.limit = lower, .label = bound_label(specs, _("<%s"), lower), .strict = true, .text_label = true});
    const double noise = rounding_noise * std::max(std::abs(upper), std::abs(lower));
    // Counts down from the upper bound so that the last limit is that bound with nothing
    // subtracted. For 0 to 10 and n = 4 the limits are 2.5, 5, 7.5 and 10; with the two open bins
    // that makes six.
    for (int i = specs.n - 1; i >= 0; --i)
        specs.bins.push_back({.limit = without_rounding(upper - i * ((upper - lower) / specs.n), noise)});
    specs.bins.push_back({.limit = INFINITY, .label = bound_label(specs, _(">%s"), upper), .text_label = true});
    return true;
}

// What looks like a limit is one: 0.1 + 0.2 belongs to the bin that ends with 0.3.
static void count(HistogramToolSpecs &specs)
{
    if (specs.data.size() > SHEET_MAX_COLS)
        specs.data.resize(SHEET_MAX_COLS); // there is no column for the others
    for (DataSet &set : specs.data) {
        // In sorted numbers each bin is one stretch that starts where the bin before it ended.
        // With the limits 2.5 and 5 and then infinity, the numbers 1, 2.5, 3, 12 give 2, 1 and 1.
        std::ranges::sort(set.values);
        auto value = set.values.begin();
        for (HistogramBin &bin : specs.bins) {
            // An infinite limit gets no noise, since adding infinities of opposite sign would give
            // NaN.
            const double noise = std::isfinite(bin.limit) ? rounding_noise * std::abs(bin.limit) : 0;
            const auto end = bin.strict ? std::lower_bound(value, set.values.end(), bin.limit - noise)
                                        : std::upper_bound(value, set.values.end(), bin.limit + noise);
            bin.counts.push_back(int(end - value));
            value = end;
        }
    }
    // Whole count lists are compared, so the first variable decides and the next ones only break
    // ties: {3, 1} comes before {2, 9}. This must follow the loop above, which needs ascending
    // limits.
    if (specs.pareto)
        std::ranges::stable_sort(specs.bins, std::greater(), &HistogramBin::counts);
}

static Outcome size_output(AnalysisOutput *dao, HistogramToolSpecs &specs)
{
    tool_take_variables(specs);
    specs.data = data_set_list_read(specs, SKIP_MISSING);
    // Both ways of getting bins append, so leftovers of an earlier sizing would be counted twice.
    specs.bins.clear();
    specs.err = specs.bin          ? (use_given_bins(specs) ? 0 : HISTOGRAM_BAD_BINS)
                : make_bins(specs) ? 0
                                   : HISTOGRAM_BAD_BOUNDS;
    if (specs.err)
        return Outcome::REFUSED;
    // Comes before the size is worked out, as it may drop variables that have no column.
    count(specs);
    std::vector<GlobalRange> input = specs.variables;
    if (specs.bin)
        input.push_back(tool_filled_part({*specs.bin}).front());
    // The flags add as 0 or 1. Two variables with percentages, labels and six bins need 1 + 2 * 2
    // = 5 columns and 6 + 1 + 1 = 8 rows.
    return tool_adjust(dao, 1 + int(specs.data.size()) * (1 + specs.percentage + specs.cumulative),
                       int(specs.bins.size()) + 1 + specs.labels, input);
}

// ---- The table

static void write_bins(AnalysisOutput *dao, const HistogramToolSpecs &specs, int head)
{
    if (!specs.bin || !specs.bin_labels)
        dao_set_cell(dao, 0, head, _("Bin"));
    // Bins with a text label stay out, so the infinite last limit has no say in the number format.
    std::vector<double> limits;
    for (int row = head + 1; const HistogramBin &bin : specs.bins) {
        if (bin.text_label) {
            dao_set_cell(dao, 0, row++, bin.label.c_str());
        } else {
            dao_set_cell_float(dao, 0, row++, bin.limit);
            limits.push_back(bin.limit);
        }
    }
    dao_set_format_of(dao, 0, head + 1, 0, head + int(specs.bins.size()), format_of(specs, limits));
    dao_set_italic(dao, 0, 0, 0, head + int(specs.bins.size()));
}

// Into the columns from the output's offset on.
static void write_variable(AnalysisOutput *dao, const HistogramToolSpecs &specs, int head, size_t variable)
{
    const DataSet &set = specs.data[variable];
    // Offset of the last column: the cumulative one is column 1 without percentages and column 2
    // with them.
    const int last = specs.percentage + specs.cumulative;
    if (specs.labels)
        dao_set_cell(dao, 0, 0, set.label.c_str());
    dao_set_cell(dao, 0, head, _("Frequency"));
    if (specs.percentage)
        dao_set_cell(dao, 1, head, _("%"));
    if (specs.cumulative)
        dao_set_cell(dao, last, head, _("Cumulative %"));
    int row = head, sum = 0;
    // The running sum follows the bins as they stand, so after a Pareto sort it adds up from the
    // most frequent one.
    for (const HistogramBin &bin : specs.bins) {
        const int count = bin.counts[variable];
        sum += count;
        dao_set_cell_int(dao, 0, ++row, count);
        if (specs.percentage)
            dao_set_cell_float(dao, 1, row, count / double(set.values.size()));
        if (specs.cumulative)
            dao_set_cell_float(dao, last, row, sum / double(set.values.size()));
    }
    dao_set_percent(dao, 1, head + 1, last, row);
    dao_set_italic(dao, 0, head, last, head);
}

static void write_table(AnalysisOutput *dao, const HistogramToolSpecs &specs)
{
    const int head = specs.labels;
    write_bins(dao, specs, head);
    // Column 0 holds the bins. Each variable then writes from its own column 0, and the offset
    // moves on by the width of one variable.
    dao->offset_col = 1;
    for (size_t i = 0; i < specs.data.size() && dao_cell_is_visible(dao, 0, 0); ++i) {
        write_variable(dao, specs, head, i);
        dao->offset_col += 1 + specs.percentage + specs.cumulative;
    }
    dao->offset_col = 0;
}

Outcome analysis_tool_histogram_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step,
                                       std::string *descriptor)
{
    auto &specs = *static_cast<HistogramToolSpecs *>(data);
    if (const auto result = dao_common_step(dao, step, descriptor, N_("Histogram (%s)"), _("Histogram")))
        return *result;
    // The steps that dao_common_step() answers never get here; what is left is sizing or writing.
    if (step == ENGINE_STEP_SIZE_OUTPUT)
        return size_output(dao, specs);
    write_table(dao, specs);
    return Outcome::DONE;
}
