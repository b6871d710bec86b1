// One sheet as text, with all that a file holds of it: for a command that takes it away and may have to bring it back.
// Fillings stay what they are.

#pragma once

#include "core/sheet/cell_region.h"

struct KeptSheet {
    std::string text;
    std::vector<FilledCopy> fillings;
};

KeptSheet xml_sheet_keep(Sheet *sheet); // which is about to go: its fillings are taken off it
// Into a new sheet of that name, which stands in its workbook. References to other sheets need these to be there.
void xml_sheet_bring_back(const KeptSheet &kept, Sheet *sheet);
