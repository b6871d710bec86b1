// Autoformat templates: how to style a table, by its edges and at intervals.

#pragma once

#include "core/base/own.h"
#include "core/value/range.h"

#include <vector>

struct FormatTemplate;
struct QdlCmdContext;

void format_template_free(FormatTemplate *ft);
FormatTemplate *format_template_clone(const FormatTemplate *ft);
using OwnedTemplate = Owned<FormatTemplate, format_template_free>;

// Whether the template fits into each of the regions; says why when it doesn't.
bool format_template_check_valid(const FormatTemplate *ft, const std::vector<Range> &regions, QdlCmdContext *cc);
void format_template_apply_to_sheet_regions(const FormatTemplate *ft, Sheet *sheet, const std::vector<Range> &regions);
