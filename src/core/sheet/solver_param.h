// What the solver is asked to do on a sheet.

#pragma once

#include "core/value/range.h"

#include <optional>
#include <string>
#include <vector>

struct QdlExprRelocateInfo;

enum SolverProblemType { SOLVER_MINIMIZE, SOLVER_MAXIMIZE, SOLVER_EQUAL_TO };
enum SolverModelType { SOLVER_LP, SOLVER_QP, SOLVER_NLP };
enum SolverConstraintType { SOLVER_LE, SOLVER_GE, SOLVER_EQ, SOLVER_INT, SOLVER_BOOL };

// One row or column of cells, related one by one to as many on the right.
struct SolverConstraint {
    CellPos lhs, rhs; // the first cells
    int rows, cols;
    SolverConstraintType type;
    std::string str; // as the dialog shows it
    bool operator==(const SolverConstraint &) const = default;
};
inline bool solver_has_right_side(SolverConstraintType type)
{
    return type <= SOLVER_EQ;
}

struct SolverParameters {
    SolverProblemType problem_type = SOLVER_MAXIMIZE;
    CellPos target_cell = {-1, -1}; // a place, not a cell: cells come and go
    std::string input_entry_str;    // the changing cells, as typed
    std::vector<SolverConstraint> constraints;
    int max_time_sec = 0;
    int max_iter = 0;
    SolverModelType model_type = SOLVER_LP;
    bool assume_non_negative = true;
    bool assume_discrete = false;
    bool automatic_scaling = false;
    bool show_iter = false;
    bool answer_report = false;
    bool sensitivity_report = false;
    bool limits_report = false;
    bool performance_report = false;
    bool program_report = false;
    bool dual_program_report = false;
    bool add_scenario = false;
    std::string scenario_name = "Optimal";
    int algorithm = 1;
    // How many there were in the last run; a constraint counts once for each of its cells.
    int n_variables = 0;
    int n_constraints = 0, n_int_constraints = 0, n_bool_constraints = 0, n_total_constraints = 0;
};

SolverParameters *solver_param_new();
void solver_param_destroy(SolverParameters *params);
SolverParameters *solver_lp_copy(const SolverParameters *src, Sheet *new_sheet);
// The changing cells, which are cells of the sheet itself; none when the text names none.
std::optional<Range> solver_input_range(Sheet *sheet);
std::string write_constraint_str(int lhs_col, int lhs_row, int rhs_col, int rhs_row, SolverConstraintType type,
                                 int cols, int rows);

// After cells have moved on their sheet, by the rule for every range: `relocated_range`.
void solver_relocate(const QdlExprRelocateInfo &move);
