// The engine on GLPK.

#include "base/own.h"
#include "tools/solver_engine.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <vector>

#include <glpk.h>

namespace
{
// A programme while it is being described. The three vectors run in parallel, one place for each
// coefficient, and reach the library only in `solve`. Place 0 is padding that the library never
// reads, so the number of coefficients is the size less one.
struct Program {
    Owned<glp_prob, glp_delete_prob> lp;
    // Taken from the parameters by `init`; `set_option` doesn't change it.
    bool scales;
    // The coefficients; the library counts them from 1.
    std::vector<int> rows = {0}, columns = {0};
    std::vector<double> values = {0};
    double deadline = 0; // by solver_clock; 0: none
};
} // namespace

static Program *program_of(void *program)
{
    return static_cast<Program *>(program);
}
static glp_prob *lp_of(void *program)
{
    return program_of(program)->lp.get();
}
// Tells whether the results are to be read from the integer search or from the simplex, which the
// library stores apart.
static bool has_integers(void *program)
{
    return glp_get_num_int(lp_of(program)) > 0;
}

// New columns of the library are fixed at zero, so each one must be given bounds here or its
// variable could never move. The output is switched off for the library as a whole, not for this
// programme alone.
static void *init(const SolverParameters *params)
{
    glp_term_out(GLP_OFF);
    glp_prob *lp = glp_create_prob();
    auto *program = new Program{Owned<glp_prob, glp_delete_prob>(lp), params->automatic_scaling};
    glp_add_cols(lp, params->n_variables);
    if (params->n_constraints > 0) // the library ends the program when it is asked for none
        glp_add_rows(lp, params->n_constraints);
    // GLP_LO reads only the lower bound, 0; GLP_FR reads neither.
    for (int i = 1; i <= params->n_variables; ++i)
        glp_set_col_bnds(lp, i, params->assume_non_negative ? GLP_LO : GLP_FR, 0, 0);
    return program;
}

// Only collects. Row 0 and variable 2 are kept as 1 and 3. The same place given twice would be two
// entries, which the library refuses when the matrix is loaded.
static void set_constr_mat(void *handle, int variable, int row, double value)
{
    Program *program = program_of(handle);
    program->rows.push_back(row + 1);
    program->columns.push_back(variable + 1);
    program->values.push_back(value);
}

// The kinds stand in the order of the constraint types: at most, at least, equal. The right side
// is passed as both bounds, and the library reads the one that the kind calls for: "at most 10"
// becomes GLP_UP with 10.
static void set_constr(void *program, int row, SolverConstraintType type, double right_side)
{
    static const int kinds[] = {GLP_UP, GLP_LO, GLP_FX};
    if (type > SOLVER_EQ)
        puts("Error");
    else
        glp_set_row_bnds(lp_of(program), row + 1, kinds[type], right_side, right_side);
}

// A boolean is an integer between 0 and 1. These bounds replace those from `init`, so it holds for
// free variables too.
static void set_bool(void *program, int variable)
{
    glp_set_col_kind(lp_of(program), variable + 1, GLP_IV);
    glp_set_col_bnds(lp_of(program), variable + 1, GLP_DB, 0, 1);
}

// What is left for the next stage. With the deadline at 100 and the clock at 98.5, that is 1500. A
// deadline already past gives 1, and the upper limit keeps the conversion to int from overflowing.
// Without a deadline, INT_MAX is the library's own way to say no limit.
static int milliseconds_left(const Program *program)
{
    return program->deadline > 0 ? int(std::clamp((program->deadline - solver_clock()) * 1000, 1.0, double(INT_MAX)))
                                 : INT_MAX;
}

// The simplex and the integer search report in the same codes, so one mapping serves both.
static SolverStatus status_of(int status)
{
    switch (status) {
    case GLP_OPT:
        return SOLVER_OPTIMAL;
    case GLP_INFEAS:
    case GLP_NOFEAS:
        return SOLVER_INFEASIBLE;
    case GLP_UNBND:
        return SOLVER_UNBOUNDED;
    default:
        puts("Error: w_glpk_simplex_solve");
        return SOLVER_INFEASIBLE;
    }
}

// Must follow a simplex run that ended optimal: without its presolver, the library starts the
// search from that basis. The deadline is shared, so if the simplex used 4 seconds of 10, about
// 6000 milliseconds remain here.
static SolverStatus solve_integers(Program *program, const std::function<void()> &while_busy)
{
    glp_iocp options;
    glp_init_iocp(&options);
    options.tm_lim = milliseconds_left(program);
    // A lambda without captures can serve as a C callback; the function to call travels through
    // `cb_info`. The pointer stays good because the search ends before this method returns.
    options.cb_func = [](glp_tree *, void *function) { (*static_cast<const std::function<void()> *>(function))(); };
    options.cb_info = const_cast<std::function<void()> *>(&while_busy);
    if (glp_intopt(program->lp.get(), &options) == GLP_ETMLIM)
        return SOLVER_MAX_TIME;
    return status_of(glp_mip_status(program->lp.get()));
}

// Loads the matrix, solves without regard to integers, then searches for integers if there are
// some. `while_busy` is called only during that search, not during the simplex.
static SolverStatus solve(void *handle, const std::function<void()> &while_busy)
{
    Program *program = program_of(handle);
    glp_prob *lp = program->lp.get();
    glp_load_matrix(lp, int(program->values.size()) - 1, program->rows.data(), program->columns.data(),
                    program->values.data());
    // Scaling works on the coefficients, so it has to come after they are loaded.
    if (program->scales)
        glp_scale_prob(lp, GLP_SF_AUTO);
    glp_smcp options;
    glp_init_smcp(&options);
    options.tm_lim = milliseconds_left(program);
    if (glp_simplex(lp, &options) == GLP_ETMLIM)
        return SOLVER_MAX_TIME;
    const SolverStatus status = status_of(glp_get_status(lp));
    // If the problem without the integer conditions has no optimum, its verdict stands and no
    // search is made.
    return status == SOLVER_OPTIMAL && has_integers(program) ? solve_integers(program, while_busy) : status;
}

static bool set_option(void *program, SolverOption option, const bool *, const double *start, const int *count)
{
    switch (option) {
    case SOLVER_OPTION_SCALING:  // known since `init`
    case SOLVER_OPTION_MAX_ITER: // time alone ends it
        return true;
    case SOLVER_OPTION_MAX_TIME:
        // Started at 50 with 30 seconds allowed, the run must end at 80. A count of 0 or less
        // means no limit, and then `start` isn't read.
        program_of(program)->deadline = *count > 0 ? *start + *count : 0;
        return true;
    }
    return false;
}

// Rows and columns share this. A variable with two bounds, such as a boolean, gets both on one
// line.
static void print_bounds(int kind, double low, double high)
{
    if (kind == GLP_FX)
        printf(" = %g\n", low);
    else if (kind == GLP_FR)
        puts(" free");
    else
        printf("%s%s\n", kind != GLP_UP ? (" >= " + std::to_string(low)).c_str() : "",
               kind != GLP_LO ? (" <= " + std::to_string(high)).c_str() : "");
}

// The coefficients come from the vectors, not from the library, which has no matrix before
// `solve`. So the model can be printed at any time.
static void print(void *handle)
{
    const Program *program = program_of(handle);
    glp_prob *lp = program->lp.get();
    printf("%s:", glp_get_obj_dir(lp) == GLP_MAX ? "Maximize" : "Minimize");
    for (int i = 1; i <= glp_get_num_cols(lp); ++i)
        printf(" %+g x%d", glp_get_obj_coef(lp, i), i);
    puts("");
    for (int row = 1; row <= glp_get_num_rows(lp); ++row) {
        printf("row %d:", row);
        for (size_t i = 1; i < program->values.size(); ++i)
            if (program->rows[i] == row)
                printf(" %+g x%d", program->values[i], program->columns[i]);
        print_bounds(glp_get_row_type(lp, row), glp_get_row_lb(lp, row), glp_get_row_ub(lp, row));
    }
    // Rows without bounds and free variables both end in "free". A boolean counts as integer here,
    // and its bounds show the difference.
    for (int i = 1; i <= glp_get_num_cols(lp); ++i) {
        printf("x%d%s", i, glp_get_col_kind(lp, i) == GLP_CV ? "" : " integer");
        print_bounds(glp_get_col_type(lp, i), glp_get_col_lb(lp, i), glp_get_col_ub(lp, i));
    }
}

// The operations take indices from 0 and add 1 for the library. Duals are read from the simplex
// result even if the model has integers, as the integer search yields none.
const SolverAlgorithm glpk_algorithm = {
    .init = init,
    .destroy = [](void *program) { delete program_of(program); },
    .set_obj_fn = [](void *program, int variable,
                     double value) { glp_set_obj_coef(lp_of(program), variable + 1, value); },
    .set_constr_mat = set_constr_mat,
    .set_constr = set_constr,
    .set_maxim = [](void *program) { glp_set_obj_dir(lp_of(program), GLP_MAX); },
    .set_minim = [](void *program) { glp_set_obj_dir(lp_of(program), GLP_MIN); },
    .set_int = [](void *program, int variable) { glp_set_col_kind(lp_of(program), variable + 1, GLP_IV); },
    .set_bool = set_bool,
    .solve = solve,
    .get_value_of_obj_fn =
        [](void *program) {
            return has_integers(program) ? glp_mip_obj_val(lp_of(program)) : glp_get_obj_val(lp_of(program));
        },
    .get_solution =
        [](void *program, int variable) {
            return has_integers(program) ? glp_mip_col_val(lp_of(program), variable + 1)
                                         : glp_get_col_prim(lp_of(program), variable + 1);
        },
    .get_dual = [](void *program, int row) { return glp_get_row_dual(lp_of(program), row + 1); },
    .get_iterations = [](void *) { return -1; },
    .set_option = set_option,
    .print = print,
};
