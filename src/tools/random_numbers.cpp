/*
 * Holds the list of distributions and the engine that fills cells with numbers drawn from them.
 * Each list entry pairs a test for its parameters with a function that draws one number; a
 * discrete distribution draws places in a table of values instead. The sizing step reads and
 * checks that table, and the writing step needs it to turn places into values. Drawn numbers are
 * kept in the specs, so writing again repeats them.
 */
#include "tools/random_numbers.h"

#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/numeric/random.h"
#include "core/sheet/cell_store.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

// ---- Distributions

static bool any(double, double)
{
    // Also used for the discrete distribution, whose table is checked by read_table() instead.
    return true;
}
static bool in_order(double a, double b)
{
    // Equal bounds are allowed; a uniform distribution then gives that one number each time.
    return a <= b;
}
static bool first_above_0(double a, double)
{
    return a > 0;
}
static bool both_above_0(double a, double b)
{
    return a > 0 && b > 0;
}
static bool probability(double p, double)
{
    return p >= 0 && p <= 1;
}
static bool probability_above_0(double p, double)
{
    return p > 0 && p <= 1;
}

// Gives a generator with one parameter the two-parameter form that the list needs. The generator
// is a template argument, so each use is a plain function that fits the pointer.
template <double (*random)(double)>
static double of_one(double a, double)
{
    return random(a);
}

template <double (*random)(double p, int count)>
static double of_count(double p, double count)
{
    // The cast loses nothing for entries marked as counts, because the dialog reads those as whole
    // numbers.
    return random(p, int(count));
}

static double uniform(double from, double to)
{
    // Stretches a number between 0 and 1 over the interval: 0.25 between 10 and 20 gives 12.5.
    return random_01() * (to - from) + from;
}
static double uniform_integer(double from, double to)
{
    // The + 1 makes the upper bound as likely as the others. From 1 to 6, 0.99 gives floor(5.94) +
    // 1 = 6. Bounds with a fraction are rounded down first, so 1.5 to 3.7 means 1 to 3.
    return std::floor(random_01() * (std::floor(to) - std::floor(from) + 1)) + std::floor(from);
}
static double normal(double mean, double deviation)
{
    return random_normal() * deviation + mean;
}
static double landau(double, double)
{
    return random_landau();
}

const std::vector<RandomDistribution> &random_distributions()
{
    // Built once, on the first call; specs keep pointers into it, so it must not change
    // afterwards. The flags at the end of an entry are, in order, range, count and whole numbers.
    // The discrete entry has no function for drawing, which is why draw() must look at the range
    // flag first.
    static const std::vector<RandomDistribution> distributions = {
        {N_("Uniform"), N_("_Lower Bound:"), N_("_Upper Bound:"), in_order, uniform},
        {N_("Uniform Integer"), N_("_Lower Bound:"), N_("_Upper Bound:"), in_order, uniform_integer},
        {N_("Normal"), N_("Mea_n:"), N_("S_tandard Deviation:"), any, normal},
        {N_("Discrete"), N_("Value And _Probability Input Range:"), nullptr, any, nullptr, true},
        {N_("Bernoulli"), N_("_p Value:"), nullptr, probability_above_0, of_one<random_bernoulli>, false, false, true},
        {N_("Beta"), N_("a Va_lue:"), N_("_b Value:"), both_above_0, random_beta},
        {N_("Binomial"), N_("_p Value:"), N_("N_umber of Trials:"), probability_above_0, of_count<random_binomial>,
         false, true},
        {N_("Cauchy"), N_("a Va_lue:"), nullptr, first_above_0, of_one<random_cauchy>},
        {N_("Chisq"), N_("_nu Value:"), nullptr, first_above_0, of_one<random_chisq>},
        {N_("Exponential"), N_("_b Value:"), nullptr, first_above_0, of_one<random_exponential>},
        {N_("Exponential Power"), N_("a Va_lue:"), N_("_b Value:"), both_above_0, random_exppow},
        {N_("F"), N_("nu_1 Value:"), N_("nu_2 Value:"), both_above_0, random_fdist},
        {N_("Gamma"), N_("a Va_lue:"), N_("_b Value:"), both_above_0, random_gamma},
        {N_("Gaussian Tail"), N_("a Va_lue:"), N_("Si_gma"), both_above_0, random_gaussian_tail},
        {N_("Geometric"), N_("_p Value:"), nullptr, probability, of_one<random_geometric>},
        {N_("Gumbel (Type I)"), N_("a Va_lue:"), N_("_b Value:"), both_above_0, random_gumbel1},
        {N_("Gumbel (Type II)"), N_("a Va_lue:"), N_("_b Value:"), both_above_0, random_gumbel2},
        {N_("Landau"), nullptr, nullptr, any, landau},
        {N_("Laplace"), N_("a Va_lue:"), nullptr, first_above_0, of_one<random_laplace>},
        {N_("Levy alpha-Stable"), N_("c Va_lue:"), N_("al_pha:"), both_above_0, random_levy},
        {N_("Logarithmic"), N_("_p Value:"), nullptr, probability, of_one<random_logarithmic>},
        {N_("Logistic"), N_("a Va_lue:"), nullptr, first_above_0, of_one<random_logistic>},
        {N_("Lognormal"), N_("_Zeta Value:"), N_("Si_gma"), both_above_0, random_lognormal},
        {N_("Negative Binomial"), N_("_p Value:"), N_("N_umber of Failures"), probability_above_0,
         of_count<random_negbinom>, false, true},
        {N_("Pareto"), N_("a Va_lue:"), N_("_b Value:"), both_above_0, random_pareto},
        {N_("Poisson"), N_("_Lambda:"), nullptr, first_above_0, of_one<random_poisson>},
        {N_("Rayleigh"), N_("Si_gma:"), nullptr, first_above_0, of_one<random_rayleigh>},
        {N_("Rayleigh Tail"), N_("a Va_lue:"), N_("Si_gma:"), both_above_0, random_rayleigh_tail},
        {N_("Student t"), N_("_nu Value:"), nullptr, first_above_0, of_one<random_tdist>},
        {N_("Weibull"), N_("a Va_lue:"), N_("_b Value:"), both_above_0, random_weibull}};
    return distributions;
}

// ---- The table of a discrete distribution

// Answers what is wrong with it, or null.
static const char *read_table(RandomToolSpecs &specs)
{
    const auto &[sheet, range] = specs.table;
    // Starts afresh, as a second sizing would otherwise append the table to itself.
    specs.values.clear();
    specs.cumulative.clear();
    double sum = 0;
    for (int row = range.start.row; row <= range.end.row; ++row) {
        // Values stand in the first column of the range, their probabilities in the column to the
        // right.
        Cell *probability = sheet_cell_get(sheet, range.start.col + 1, row),
             *value = sheet_cell_get(sheet, range.start.col, row);
        // Formulas may be waiting for recalculation, and their old results must not be used.
        for (Cell *cell : {probability, value})
            if (cell)
                cell_bring_up_to_date(cell);
        if (!probability || !cell_is_number(probability))
            return _("The probability input range contains a non-numeric value.\nAll probabilities must be "
                     "non-negative numbers.");
        if (value_get_as_float(probability->value) < 0)
            return _(
                "The probability input range contains a negative number.\nAll probabilities must be non-negative!");
        if (cell_is_empty(value))
            return _("None of the values in the value range may be empty!");
        // Running sums turn each probability into a stretch of the line from 0 to the total; its
        // end is what is stored.
        sum += value_get_as_float(probability->value);
        specs.cumulative.push_back(sum);
        // A copy, so the table doesn't depend on what the cells hold later.
        specs.values.emplace_back(value_dup(value->value));
    }
    // Negative numbers were refused above, so a sum of 0 means that each one is 0. It would be the
    // divisor below.
    if (sum == 0)
        return _("The probabilities may not all be 0!");
    // The probabilities needn't add up to 1. Weights of 1, 1 and 2 have the sums 1, 2 and 4, which
    // become 0.25, 0.5 and 1.
    for (double &probability : specs.cumulative)
        probability /= sum;
    return nullptr;
}

static double draw(const RandomToolSpecs &specs)
{
    if (!specs.distribution->par1_is_range)
        return specs.distribution->draw(specs.par1, specs.par2);
    // Finds the first stretch that ends at or above the random number: with 0.25, 0.5 and 1, a 0.3
    // gives place 1. The last end is the sum divided by itself, exactly 1, so a number up to 1
    // finds a place.
    return double(std::ranges::lower_bound(specs.cumulative, random_01()) - specs.cumulative.begin());
}

// ---- The engine

static void write_numbers(AnalysisOutput *dao, RandomToolSpecs &specs)
{
    // No more is drawn than the output has room for.
    const int cols = std::min(specs.variables, dao->cols), rows = std::min(specs.count, dao->rows);
    // Numbers from an earlier run are used again instead of drawing new ones. The loop below then
    // counts on the block having the same size.
    if (specs.drawn.empty())
        for (int i = 0; i < cols * rows; ++i)
            specs.drawn.push_back(draw(specs));
    for (int i = 0; i < cols * rows; ++i) {
        const double number = specs.drawn[i];
        // Fills one column after the other: with 10 rows, number 23 goes to column 2, row 3, both
        // counted from 0.
        const int col = i / rows, row = i % rows;
        // The number is a place in `values` here. The cell gets a copy, as the original is needed
        // for other cells and for writing again.
        if (specs.distribution->par1_is_range)
            dao_set_cell_value(dao, col, row, value_dup(specs.values[size_t(number)].get()));
        else if (specs.distribution->draws_int)
            dao_set_cell_int(dao, col, row, int(number));
        else
            dao_set_cell_float(dao, col, row, number);
    }
}

Outcome tool_random_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor)
{
    auto &specs = *static_cast<RandomToolSpecs *>(data);
    if (const auto result = dao_common_step(dao, step, descriptor, N_("Random Numbers (%s)"), _("Random Numbers")))
        return *result;
    // Steps that dao_common_step() answered have already returned, so whatever is not writing is
    // treated as sizing.
    if (step == ENGINE_STEP_COMPUTE) {
        write_numbers(dao, specs);
        return Outcome::DONE;
    }
    // One column for each variable, one row for each number.
    dao_adjust(dao, specs.variables, specs.count);
    // The table is read while sizing, so a bad one is reported and refused in that step and not in
    // the middle of writing.
    const char *complaint = specs.distribution->par1_is_range ? read_table(specs) : nullptr;
    if (complaint)
        qdl_cmd_context_error_calc(QDL_CMD_CONTEXT(dao->wbc), complaint);
    return done_if(!complaint);
}
