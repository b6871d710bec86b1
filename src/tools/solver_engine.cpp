/*
 * Holds what the engines have in common: the clock that deadlines are measured by, and the two
 * lists from which an engine is chosen for linear or quadratic models. The lists hold only
 * addresses of tables, so they don't depend on the order in which the files set up their data. The
 * quadratic engine keeps no programme: its operations ignore the handle and print their arguments.
 */
#include "tools/solver_engine.h"

#include <glib.h>

#include <cstdio>

// The clock is monotonic, so setting the time of day during a run moves no deadline. Only
// differences between two readings mean anything.
double solver_clock()
{
    return double(g_get_monotonic_time()) / G_USEC_PER_SEC;
}

const SolverAlgorithm *const lp_algorithm[3] = {&lp_solve_algorithm, &glpk_algorithm, nullptr};
const SolverAlgorithm *const qp_algorithm[2] = {&qp_dummy_algorithm, nullptr};

// There is no engine for quadratic models yet. This one says what it is asked, and solves nothing.
const SolverAlgorithm qp_dummy_algorithm = {
    .init = [](const SolverParameters *) -> void * {
        puts("w_qp_dummy_init");
        return nullptr;
    },
    .destroy = [](void *) { puts("w_qp_dummy_delete"); },
    .set_obj_fn = [](void *, int variable, double value) { printf("w_qp_dummy_set_obj_fn %d, %g\n", variable, value); },
    .set_constr_mat = [](void *, int variable, int row,
                         double value) { printf("w_qp_dummy_set_constr_mat %d, %d, %g\n", variable, row, value); },
    .set_constr = [](void *, int row, SolverConstraintType type,
                     double value) { printf("w_qp_dummy_set_constr %d, %d, %g\n", row, type, value); },
    .set_maxim = [](void *) { puts("w_qp_set_maxim"); },
    .set_minim = [](void *) { puts("w_qp_set_minim"); },
    .set_int = [](void *, int variable) { printf("w_qp_dummy_set_int %d\n", variable); },
    .set_bool = [](void *, int variable) { printf("w_qp_dummy_set_bool %d\n", variable); },
    .solve =
        [](void *, const std::function<void()> &) {
            puts("w_qp_dummy_solve");
            // With this verdict a caller has no reason to take the zeros returned below for a
            // solution.
            return SOLVER_INFEASIBLE;
        },
    .get_value_of_obj_fn =
        [](void *) {
            puts("w_qp_dummy_get_value_of_obj_fn");
            return 0.0;
        },
    .get_solution =
        [](void *, int variable) {
            printf("w_qp_dummy_get_solution %d\n", variable);
            return 0.0;
        },
    .get_dual =
        [](void *, int row) {
            printf("w_qp_dummy_get_dual %d\n", row);
            return 0.0;
        },
    .get_iterations = [](void *) { return 0; },
    .set_option =
        [](void *, SolverOption option, const bool *, const double *, const int *) {
            printf("w_qp_dummy_set_option %d\n", option);
            return true;
        },
    .print = [](void *) { puts("w_qp_dummy_print"); },
};
