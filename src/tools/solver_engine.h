// The libraries that solve linear programmes, behind one table of operations each.
//
// Variables and rows are counted from 0, in the order of the sheet. A programme is made by `init` for the numbers of variables
// and rows that the parameters give, described by the other operations in any order, and solved once.

#pragma once

#include "core/sheet/solver_param.h"

#include <functional>

enum SolverStatus {
    SOLVER_RUNNING, // the engine gave no verdict
    SOLVER_OPTIMAL,
    SOLVER_UNBOUNDED,
    SOLVER_INFEASIBLE,
    SOLVER_FAILURE,
    SOLVER_MAX_ITER,
    SOLVER_MAX_TIME
};

enum SolverOption {
    SOLVER_OPTION_SCALING = 1, // bool
    SOLVER_OPTION_MAX_ITER,    // int
    SOLVER_OPTION_MAX_TIME     // int: seconds in all; double: when the run began, by solver_clock
};

struct SolverAlgorithm {
    void *(*init)(const SolverParameters *params); // the programme, or null
    void (*destroy)(void *program);
    void (*set_obj_fn)(void *program, int variable, double coefficient);
    void (*set_constr_mat)(void *program, int variable, int row, double coefficient); // once for each place
    void (*set_constr)(void *program, int row, SolverConstraintType type, double right_side);
    void (*set_maxim)(void *program);
    void (*set_minim)(void *program);
    void (*set_int)(void *program, int variable);
    void (*set_bool)(void *program, int variable);
    SolverStatus (*solve)(void *program, const std::function<void()> &while_busy); // calls it now and then, as it can
    double (*get_value_of_obj_fn)(void *program);
    double (*get_solution)(void *program, int variable);
    double (*get_dual)(void *program, int row);
    int (*get_iterations)(void *program); // -1 when the engine doesn't count
    // False: it can't.
    bool (*set_option)(void *program, SolverOption option, const bool *flag, const double *number, const int *count);
    void (*print)(void *program); // the model, to the standard output
};

double solver_clock(); // seconds

extern const SolverAlgorithm lp_solve_algorithm, glpk_algorithm, qp_dummy_algorithm;

// What `algorithm` of the parameters counts in, for linear and for quadratic models. The last row is empty.
extern const SolverAlgorithm *const lp_algorithm[3];
extern const SolverAlgorithm *const qp_algorithm[2];
