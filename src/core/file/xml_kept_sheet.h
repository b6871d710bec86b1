// One sheet as text, with all that a file holds of it: for a command that takes it away and may have to bring it back.

#pragma once

#include "core/value/position.h"

#include <string>

std::string xml_sheet_keep(Sheet *sheet);
// Into a new sheet of that name, which stands in its workbook. References to other sheets need these to be there.
void xml_sheet_bring_back(const std::string &kept, Sheet *sheet);
