// Choosing a worksheet function from its group, from all of them, or from those that were used last.

#pragma once

#include "core/formula/function.h"
#include "gui/workbook_control_gui.h"

// Hands the choice to the dialog of the arguments; nothing when none was made.
void dialog_function_select(WorkbookControlGUI *wbcg);

// The function goes to the front of the recent ones, of which so many are kept.
std::vector<QdlFunc *> recent_functions_add(std::vector<QdlFunc *> recent, QdlFunc *func, int most);

// A function's help with the places that are set off from the rest, in characters.
struct FunctionHelp {
    enum Style { SYNTAX, ARGUMENT, NOTE_MARK, NOTE };
    struct Span {
        Style style;
        int start, end;
    };
    std::string text;
    std::vector<Span> spans;
};
FunctionHelp function_help(const char *syntax, const char *description);
