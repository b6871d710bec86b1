// What would be lost if a file were all that is left of a workbook. The title's mark, closing and Save As ask it here.

#pragma once

#include "base/flags.h"
#include "core/file/file_format.h"

#include <string>

enum LostContents {
    LOST_NOTHING = 0,
    LOST_VALUES = 0x1, // nothing can read them back
    LOST_FORMULAS = 0x2,
    LOST_FORMATS = 0x4, // that somebody chose
    LOST_SHEETS = 0x8,  // all but the one that is shown
    LOST_OBJECTS = 0x10,
    LOST_COMMENTS = 0x20
};
FLAG_OPERATORS(LostContents)

// Of what the workbook holds now, in a file that this saver writes.
LostContents contents_lost_in_file(const WorkbookView *wbv, const QdlFileSaver *fs);
std::string lost_contents_named(LostContents lost); // as people call them, with commas between
