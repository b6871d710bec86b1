// References as text.

#pragma once

#include "core/formula/print.h"
#include "core/value/cell_name.h"

#include <string>

// These return the place behind what they read, or null. The results are set only on success.
const char *cellref_parse(CellRef *ref, const char *text, const CellPos *pos); // also R[1]C[-1]
// These two return `start` when it doesn't begin with a reference.
const char *rangeref_parse(RangeRef *ref, const char *start, const ParsePos *pp);
const char *qdl_1_0_rangeref_parse(RangeRef *ref, const char *start, const ParsePos *pp); // that of files
const char *sheetref_parse(const char *text, Sheet **sheet, const Workbook *wb, bool allow_3d);
// "[name]", with the place behind it; null when the text doesn't begin so.
const char *workbookref_parse(const char *text, std::string *name);

void cellref_as_string(std::string &out, const QdlExprConventions *convs, const CellRef *ref, const ParsePos *pp,
                       bool no_sheetname);
void rangeref_as_string(std::string &out, const QdlExprConventions *convs, const RangeRef *ref, const ParsePos *pp);
