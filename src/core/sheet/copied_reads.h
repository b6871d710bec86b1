// What was copied together with cells reads the copies of these: charts, form controls and formulas. While charts and controls wait
// on the clipboard, their references to such cells stay as they are, wherever the cells go, and count from the region's base.
//
// Formulas do so by themselves where they refer to cells from their own place, as long as the copies stand like the originals.
// Where a filter hides rows, in the source or where the copies go, their references to copied columns follow the rows.
//
// A name whose cells were copied along arrives on another sheet as a reference to the copies; any other keeps its meaning.

#pragma once

#include "core/sheet/colrow.h"
#include "core/value/range.h"

#include <functional>
#include <optional>
#include <vector>

struct CellRegion;
struct Dependent;
struct QdlExpr;
struct SheetObject;

// Where the copy of a range is; none where it wasn't copied as a whole.
using CopiedRange = std::function<std::optional<Range>(const Range &)>;

// Where a row, or a range, of the region's sheet stands in it, as if the rows that a filter hid weren't there. None: not all that is
// seen of the range was copied. Of columns and rows to the sheet's end, what is filled counts.
int copied_row(const CellRegion *cr, int row);
std::optional<Range> copied_cells(const CellRegion *cr, const Range &range);

// References to what was copied from `sheet` become references to the copies on `home`; those without a sheet mean the first, and
// then the second. Null: no sheet; the copies are named without one. The expression is seen from A1. Null when nothing changes.
QdlExpr *qdl_expr_read_copies(const QdlExpr *expr, const Sheet *sheet, Sheet *home, const CopiedRange &copied);

// What takes the place of a name; null: it stays. `is_single`: of a column or row of cells the formula reads its own one there.
using NameSuccessor = std::function<QdlExpr *(const QdlExpr *name, bool is_single)>;
QdlExpr *qdl_expr_replace_names(const QdlExpr *expr, const NameSuccessor &successor); // null when nothing changes

// Where the rows are that a formula reads; none: as far from it as before, since they weren't copied with it.
using RowsRead = std::function<std::optional<ColRowIndex>(const RangeRef &ref, const ColRowIndex &read)>;
// Whether a formula in `from_col` reads at least one of the columns by this reference.
bool reads_columns(const RangeRef &ref, int from_col, int first, int last);
// For a formula that stood in one row and now stands in another. What it reads from its own place goes to the rows that `rows`
// says, and of absolute rows those for which `follows` is true. Null when nothing changes.
QdlExpr *qdl_expr_follow_rows(const QdlExpr *expr, int from_row, int to_row, const RowsRead &rows,
                              const std::function<bool(const CellRef &)> &follows);

// Reads copies in all that an object reads. On a sheet it follows the copies from here on. Without a sheet it goes to another program,
// where the other cells aren't: charts take along what these show.
void sheet_object_read_copies(SheetObject *so, const Sheet *sheet, Sheet *home, const CopiedRange &copied);

// Before an object moves to another sheet: it goes on reading the cells of `sheet`, which it didn't have to name until now.
void sheet_object_name_sheet(SheetObject *so, Sheet *sheet);

// By what an object reads cells. The objects' floor fills it in.
extern std::vector<Dependent *> (*sheet_object_dependents)(const SheetObject *so);
extern void (*sheet_object_keep_values)(SheetObject *so, Dependent *dep); // where that is a chart's
