// Charts and form controls that were copied together with cells read the copies of these. While they wait on the clipboard, their
// references to such cells stay as they are, wherever the cells go, and count from the region's base.

#pragma once

#include "core/value/range.h"

#include <functional>
#include <optional>
#include <vector>

struct Dependent;
struct QdlExpr;
struct SheetObject;

// Where the copy of a range is; none where it wasn't copied as a whole.
using CopiedRange = std::function<std::optional<Range>(const Range &)>;

// References to what was copied from `sheet` become references to the copies on `home`; those without a sheet mean the first, and
// then the second. Null: no sheet; the copies are named without one. The expression is seen from A1. Null when nothing changes.
QdlExpr *qdl_expr_read_copies(const QdlExpr *expr, const Sheet *sheet, Sheet *home, const CopiedRange &copied);

// The same for all that an object reads. On a sheet it follows the copies from here on. Without a sheet it goes to another program,
// where the other cells aren't: charts take along what these show.
void sheet_object_read_copies(SheetObject *so, const Sheet *sheet, Sheet *home, const CopiedRange &copied);

// By what an object reads cells. The objects' floor fills it in.
extern std::vector<Dependent *> (*sheet_object_dependents)(const SheetObject *so);
extern void (*sheet_object_keep_values)(SheetObject *so, Dependent *dep); // where that is a chart's
