#include "core/sheet/solver_param.h"

#include "core/formula/range_text.h"
#include "core/sheet/sheet.h"

SolverParameters *solver_param_new()
{
    return new SolverParameters;
}

void solver_param_destroy(SolverParameters *params)
{
    delete params;
}

// It names its cells by their places alone, which are the same on the other sheet.
SolverParameters *solver_lp_copy(const SolverParameters *src, Sheet *)
{
    return new SolverParameters(*src);
}

std::optional<Range> solver_input_range(Sheet *sheet)
{
    Range range;
    const char *text = sheet->solver_parameters->input_entry_str.c_str();
    return own_range_parse(sheet, text, &range) ? std::optional(range) : std::nullopt;
}

std::string write_constraint_str(int lhs_col, int lhs_row, int rhs_col, int rhs_row, SolverConstraintType type,
                                 int cols, int rows)
{
    const auto cells = [&](int col, int row) {
        const Range range = {{col, row}, {col + cols - 1, row + rows - 1}};
        return std::string(range_name(&range));
    };
    static const char *const operators[] = {"≤", "≥", "=", "Int", "Bool"};
    const std::string left = cells(lhs_col, lhs_row) + " " + operators[type] + " ";
    return solver_has_right_side(type) ? left + cells(rhs_col, rhs_row) : left;
}

void solver_shift(Sheet *sheet, bool is_cols, int first, int count)
{
    SolverParameters &params = *sheet->solver_parameters;
    const auto index = [&](CellPos &pos) -> int & { return is_cols ? pos.col : pos.row; };
    if (index(params.target_cell) >= first) {
        index(params.target_cell) += count;
        const int limit = colrow_count(is_cols);
        if (index(params.target_cell) < first || index(params.target_cell) >= limit)
            params.target_cell = {-1, -1}; // gone with its column or row
    }
    if (std::optional<Range> inputs = solver_input_range(sheet); inputs && index(inputs->start) >= first) {
        index(inputs->start) += count;
        index(inputs->end) += count;
        const bool is_gone = index(inputs->start) < first;
        params.input_entry_str = is_gone ? "" : OwnedText(global_range_name(sheet, &*inputs)).get();
    }
    std::erase_if(params.constraints, [&](SolverConstraint &c) {
        for (CellPos *side : {&c.lhs, &c.rhs})
            if (index(*side) >= first && (side == &c.lhs || solver_has_right_side(c.type))) {
                index(*side) += count;
                if (index(*side) < first)
                    return true;
            }
        c.str = write_constraint_str(c.lhs.col, c.lhs.row, c.rhs.col, c.rhs.row, c.type, c.cols, c.rows);
        return false;
    });
}

void solver_move_range(Sheet *sheet, const Range *origin, int col_offset, int row_offset)
{
    CellPos &target = sheet->solver_parameters->target_cell;
    Range moved = {target, target};
    if (range_contains(origin, target.col, target.row))
        target = range_translate(&moved, col_offset, row_offset) ? CellPos{-1, -1} : moved.start;
}
