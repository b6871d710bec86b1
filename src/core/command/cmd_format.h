// Commands that change the looks of the selection.

#pragma once

#include "base/outcome.h"

struct FormatTemplate;
struct QdlStyle;
struct StyleBorder;
struct WorkbookControl;

// Merges the partial style over the selected cells and draws the borders, eight by StyleBorderLocation; both may be null,
// and so may each border. Takes over the style and the references to the borders, not the array. Without a name the
// command says what it changes.
Outcome cmd_selection_format(WorkbookControl *wbc, QdlStyle *style, StyleBorder *const *borders, const char *opt_name);

Outcome cmd_selection_autoformat(WorkbookControl *wbc, FormatTemplate *ft); // takes it over
