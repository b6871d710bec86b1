/*
 * Creates, copies and frees a sheet's solver settings, and keeps them in step when its cells move.
 * The target, the changing cells and the constraints are held as places or text, so
 * `solver_relocate` must carry all three along. A constraint with two sides is taken apart into
 * pairs of cells and joined again where both sides still run on. One may therefore come out as
 * several, or as none, each with its text written anew.
 */
#include "core/sheet/solver_param.h"

#include "core/formula/range_text.h"
#include "core/formula/rewrite.h"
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
    // Indexed by `SolverConstraintType`, so both must keep the same order.
    static const char *const operators[] = {"≤", "≥", "=", "Int", "Bool"};
    const std::string left = cells(lhs_col, lhs_row) + " " + operators[type] + " ";
    return solver_has_right_side(type) ? left + cells(rhs_col, rhs_row) : left;
}

static std::optional<CellPos> relocated_cell(const QdlExprRelocateInfo &move, const CellPos &pos)
{
    const auto moved = relocated_range(move, {pos, pos});
    return moved ? std::optional(moved->start) : std::nullopt;
}

// What is related one by one stays so, also where other cells have come in on one side.
static std::vector<SolverConstraint> relocated_pairs(const QdlExprRelocateInfo &move, const SolverConstraint &c)
{
    std::vector<SolverConstraint> parts;
    // One of `cols` and `rows` is 1, so `i` runs along the other.
    for (int i = 0; i < c.cols * c.rows; ++i) {
        const int col = i % c.cols, row = i / c.cols;
        const auto lhs = relocated_cell(move, {c.lhs.col + col, c.lhs.row + row});
        const auto rhs = relocated_cell(move, {c.rhs.col + col, c.rhs.row + row});
        // A pair that has lost either cell says nothing any more and is dropped; the others stay.
        if (!lhs || !rhs)
            continue;
        const auto goes_on = [&](const CellPos &first, const CellPos &next) {
            const SolverConstraint &part = parts.back();
            return c.rows > 1 ? next == CellPos{first.col, first.row + part.rows}
                              : next == CellPos{first.col + part.cols, first.row};
        };
        // Both sides must run on. If A1:A3 ≤ C1:C3 has only C2:C3 pushed down by one, A2 follows
        // A1 but C3 doesn't follow C1: the parts are A1 ≤ C1 and A2:A3 ≤ C3:C4.
        if (!parts.empty() && goes_on(parts.back().lhs, *lhs) && goes_on(parts.back().rhs, *rhs))
            ++(c.rows > 1 ? parts.back().rows : parts.back().cols);
        else
            parts.push_back({*lhs, *rhs, 1, 1, c.type, ""});
    }
    return parts;
}

void solver_relocate(const QdlExprRelocateInfo &move)
{
    Sheet *sheet = move.origin_sheet;
    SolverParameters &params = *sheet->solver_parameters;
    // A negative column means that there is no target, and a target that is lost becomes just
    // that.
    if (params.target_cell.col >= 0)
        params.target_cell = relocated_cell(move, params.target_cell).value_or(CellPos{-1, -1});
    if (const std::optional<Range> inputs = solver_input_range(sheet)) {
        const std::optional<Range> moved = relocated_range(move, *inputs);
        // Text whose cells stay put is left as it was typed.
        if (moved != inputs)
            params.input_entry_str = moved ? OwnedText(global_range_name(sheet, &*moved)).get() : "";
    }
    // The list is emptied first, as the loop fills it again while it goes through the old one.
    for (const SolverConstraint &c : std::exchange(params.constraints, {})) {
        std::vector<SolverConstraint> followed;
        const Range left = {c.lhs, {c.lhs.col + c.cols - 1, c.lhs.row + c.rows - 1}};
        // Int and Bool have no partner cells to keep in line, so their left side moves as one
        // range.
        if (solver_has_right_side(c.type))
            followed = relocated_pairs(move, c);
        else if (const auto moved = relocated_range(move, left))
            followed = {{moved->start, c.rhs, range_height(&*moved), range_width(&*moved), c.type, ""}};
        for (SolverConstraint &part : followed) {
            part.str = write_constraint_str(part.lhs.col, part.lhs.row, part.rhs.col, part.rhs.row, part.type,
                                            part.cols, part.rows);
            params.constraints.push_back(std::move(part));
        }
    }
}
