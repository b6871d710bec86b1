// The cells that a person has typed or picked for a tool.

#pragma once

#include "widgets/expr_entry.h"

std::optional<GlobalRange> entry_range(QdlExprEntry *entry, Sheet *sheet); // none unless it is one range

// For tools that work on one sheet alone: true, after saying so at the entry, when its cells are those of another one.
bool entry_is_elsewhere(QdlExprEntry *entry, Sheet *sheet);
