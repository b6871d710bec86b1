// Commands that change the looks of the selection.

#pragma once

#include "base/outcome.h"

struct FormatTemplate;
struct QdlStyle;
struct StyleFormat;
struct StyleBorder;
struct WorkbookControl;

// Merges the partial style over the selected cells and draws the borders, eight by StyleBorderLocation; both may be null,
// and so may each border. Takes over the style and the references to the borders, not the array. Without a name the
// command says what it changes.
Outcome cmd_selection_format(WorkbookControl *wbc, QdlStyle *style, StyleBorder *const *borders, const char *opt_name);

// Gives the selected cells the format `after`, which has other decimals or thousands separators than `before`, that of the
// cursor's cell. What is another thing, such as francs among euros, shares or days, stays that and only follows in these.
Outcome cmd_selection_change_format(WorkbookControl *wbc, StyleFormat *before, StyleFormat *after,
                                    const char *opt_name);

Outcome cmd_selection_autoformat(WorkbookControl *wbc, FormatTemplate *ft); // takes it over
