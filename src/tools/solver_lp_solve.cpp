// The engine on lp_solve.

#include "base/own.h"
#include "tools/solver_engine.h"

#include <algorithm>
#include <vector>

#include <lpsolve/lp_lib.h>

namespace
{
// One variable's coefficients, in two parallel vectors that the library takes as they are.
struct Column {
    std::vector<int> rows; // 0 is the objective
    std::vector<double> values;
};

// The programme with its columns, which stay here until `solve` passes them on. `rows` is kept
// because the library lists the values of the rows ahead of those of the variables.
struct Program {
    Owned<lprec, delete_lp> lp;
    int rows;
    // Handed over as a whole: the library takes single values in time that grows with the size of the model.
    std::vector<Column> columns;
    double deadline = 0; // by solver_clock; 0: none
};
} // namespace

static Program *program_of(void *program)
{
    return static_cast<Program *>(program);
}
static lprec *lp_of(void *program)
{
    return program_of(program)->lp.get();
}

// Gives null if the library can't make the model. Its columns start with a lower bound of 0 and no
// upper one, so non-negative variables need nothing more and only the others are unbounded.
static void *init(const SolverParameters *params)
{
    Owned<lprec, delete_lp> lp(make_lp(params->n_constraints, params->n_variables));
    if (!lp)
        return nullptr;
    if (!params->assume_non_negative)
        for (int i = 1; i <= params->n_variables; ++i)
            set_unbounded(lp.get(), i);
    return new Program{std::move(lp), params->n_constraints, std::vector<Column>(size_t(params->n_variables))};
}

// Row 0 is the objective, so callers shift the rows of the sheet by one: its row 2 arrives here as
// 3. `variable` still counts from 0 and must be below the number given to `init`.
static void add_value(void *program, int variable, int row, double value)
{
    Column &column = program_of(program)->columns[size_t(variable)];
    column.rows.push_back(row);
    column.values.push_back(value);
}

// The table follows the order of the constraint types. Types past SOLVER_EQ have no right side to
// set, so they are logged and the row is left as it was.
static void set_constr(void *program, int row, SolverConstraintType type, double right_side)
{
    static const int types[] = {LE, GE, EQ};
    if (type > SOLVER_EQ) {
        g_warning("unexpected contraint type %d", type);
        return;
    }
    set_constr_type(lp_of(program), row + 1, types[type]);
    set_rh(lp_of(program), row + 1, right_side);
}

// Both bounds are set, as the variable may have been unbounded by `init`.
static void set_bool(void *program, int variable)
{
    lprec *lp = lp_of(program);
    set_int(lp, variable + 1, TRUE);
    set_upbo(lp, variable + 1, 1);
    set_lowbo(lp, variable + 1, 0);
}

// The library's list holds the objective at 0, then the rows, then the variables. With 3 rows,
// variable 0 is found at 4.
static double solution(void *program, int variable)
{
    return get_var_primalresult(lp_of(program), program_of(program)->rows + variable + 1);
}

// Without rows, the library takes its largest number for the best one.
static bool is_beyond_all_bounds(Program *program)
{
    for (int i = 0; i < int(program->columns.size()); ++i)
        if (is_infinite(program->lp.get(), solution(program, i)))
            return true;
    return false;
}

// Hands over the columns, sets the time limit and the callback, then runs the library. The columns
// carry the objective as well, in row 0, so nothing is complete before that loop.
static SolverStatus solve(void *handle, const std::function<void()> &while_busy)
{
    Program *program = program_of(handle);
    lprec *lp = program->lp.get();
    set_verbose(lp, NEUTRAL);
    for (size_t i = 0; i < program->columns.size(); ++i) {
        Column &column = program->columns[i];
        if (!column.rows.empty()) // the library reads a column of nothing all the same
            set_columnex(lp, int(i) + 1, int(column.rows.size()), column.values.data(), column.rows.data());
    }
    // The limit is in whole seconds: 12.7 left becomes 12. It is at least 1, because 0 would mean
    // no limit to the library.
    if (program->deadline > 0)
        set_timeout(lp, std::max(1L, long(program->deadline - solver_clock())));
    // The library calls this while it works; anything but FALSE would stop the run. The function
    // passed along need only live until `solve` returns.
    const auto call = [](lprec *, void *function) -> int {
        (*static_cast<const std::function<void()> *>(function))();
        return FALSE; // it goes on
    };
    put_abortfunc(lp, call, const_cast<std::function<void()> *>(&while_busy));
    // The function around this line has the same name in the same namespace; the single argument
    // selects the library's.
    switch (const int result = ::solve(lp)) {
    case OPTIMAL:
        // An optimum is believed only if its values are finite.
        return is_beyond_all_bounds(program) ? SOLVER_UNBOUNDED : SOLVER_OPTIMAL;
    case SUBOPTIMAL: // it had to stop: as nothing else limits it, for the time
        return program->deadline > 0 ? SOLVER_MAX_TIME : SOLVER_MAX_ITER;
    case INFEASIBLE:
    case NOFEASFOUND:
        return SOLVER_INFEASIBLE;
    case UNBOUNDED:
        return SOLVER_UNBOUNDED;
    case TIMEOUT:
        return SOLVER_MAX_TIME;
    case RUNNING:
        return SOLVER_RUNNING;
    default:
        // Other codes within this range fail without a message; only numbers outside it are
        // logged.
        if (result > NOFEASFOUND || result < -5)
            g_warning("unknown result from lp_solve_solve '%d'", result);
        return SOLVER_FAILURE;
    }
}

static bool set_option(void *program, SolverOption option, const bool *, const double *start, const int *count)
{
    switch (option) {
    case SOLVER_OPTION_SCALING: // it always scales
        return true;
    case SOLVER_OPTION_MAX_ITER:
        set_scalelimit(lp_of(program), *count);
        return true;
    case SOLVER_OPTION_MAX_TIME:
        // An absolute time, so that what is left can be worked out when the run starts: 50 and 30
        // give 80. For a count of 0 or less there is no deadline, and `start` isn't read.
        program_of(program)->deadline = *count > 0 ? *start + *count : 0;
        return true;
    }
    return false;
}

// clang-format off
const SolverAlgorithm lp_solve_algorithm = {
    .init = init,
    .destroy = [](void *program) { delete program_of(program); },
    .set_obj_fn = [](void *program, int variable, double value) { add_value(program, variable, 0, value); },
    .set_constr_mat = [](void *program, int variable, int row, double value) { add_value(program, variable, row + 1, value); },
    .set_constr = set_constr,
    .set_maxim = [](void *program) { set_maxim(lp_of(program)); },
    .set_minim = [](void *program) { set_minim(lp_of(program)); },
    .set_int = [](void *program, int variable) { set_int(lp_of(program), variable + 1, TRUE); },
    .set_bool = set_bool,
    .solve = solve,
    .get_value_of_obj_fn = [](void *program) { return get_var_primalresult(lp_of(program), 0); },
    .get_solution = solution,
    .get_dual = [](void *program, int row) { return get_var_dualresult(lp_of(program), row + 1); },
    .get_iterations = [](void *program) { return int(get_total_iter(lp_of(program))); },
    .set_option = set_option,
    .print = [](void *program) { print_lp(lp_of(program)); },
};
// clang-format on
