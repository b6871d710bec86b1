// Solves the linear programme that stands in a sheet's solver parameters, and writes reports about it.
//
// Formulas aren't read: the coefficients are what the target and the sides of the constraints change by when one input after
// the other goes from 0 to 1. Where they aren't linear, the cells differ from the model at its solution, which is then none. A run
// leaves the best values in the input cells, or what stood there before when there are none.

#pragma once

#include "base/flags.h"
#include "tools/solver_engine.h"

#include <memory>
#include <optional>

struct WorkbookControl;

// The lowest and highest value of one input that keep every constraint while the others stay at the solution, and the target's
// value at each.
struct SolverLimits {
    double lower_limit = 0, lower_result = 0, upper_limit = 0, upper_result = 0;
};

struct SolverVariable {
    CellPos pos;
    std::string name = {}; // a label beside or above it
    double obj_coeff = 0;
    double initial_value = 0, optimal_value = 0;
    SolverLimits limits = {};
};

// One relation between two cells, or Int or Bool for an input.
struct SolverRow {
    SolverConstraint constraint;
    std::string name = {};
    std::vector<double> coefficients = {}; // one for each variable; empty for Int and Bool
    double bound = 0;                      // what their sum is compared with
    double lhs = 0, rhs = 0, slack = 0;    // after the run
    double shadow_price = 0;
};

struct SolverResults {
    SolverStatus status = SOLVER_RUNNING;
    bool ilp = false;                      // some variables must be integers
    std::vector<SolverVariable> variables; // row by row
    std::vector<SolverRow> rows;
    std::string target_name;
    double initial_value_of_obj_fn = 0, value_of_obj_fn = 0;
    double obj_constant = 0; // the target's value while all variables are 0
    int n_nonzeros_in_mat = 0, n_nonzeros_in_obj = 0;
    int n_iterations = 0;
    double time_user = 0, time_system = 0, time_real = 0; // seconds
};

extern const char solver_max_time_err[]; // to be translated

// None when the model can't be built. Why is then in `error`, translated, unless there is no more to say than that. `while_busy` is
// called now and then while the engine works; the cells are then as before the run, and must stay so.
std::unique_ptr<SolverResults> solver(
    WorkbookControl *wbc, Sheet *sheet, std::string *error, const std::function<void()> &while_busy = [] {});

enum SolverReports {
    REPORT_ANSWER = 1,
    REPORT_SENSITIVITY = 2, // this one and the next only without integers
    REPORT_LIMITS = 4,
    REPORT_PERFORMANCE = 8,
    REPORT_PROGRAM = 16,
    REPORT_DUAL_PROGRAM = 32
};
FLAG_OPERATORS(SolverReports)

// Each on a new sheet. Answers what went wrong, translated, or null.
const char *solver_reports(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results, SolverReports wanted);
