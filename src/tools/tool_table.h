// What the statistical tools have in common: input that is cut into variables, and tables of formulas about them.
//
// Results are formulas wherever they can be, so that they follow the input. They are written as text, in a fixed syntax: a dot
// in numbers, a semicolon between arguments:
//
//     dao_set_formula(dao, 1, 2, "AVERAGE(" + r + ")-TINV(0.05;" + tool_number(n) + ")")
//
// A function whose module is off gives #NAME?.

#pragma once

#include "core/value/value.h"
#include "tools/dao.h"

#include <unordered_map>

enum ToolGrouping { GROUP_BY_ROW, GROUP_BY_COL, GROUP_BY_AREA, GROUP_BY_BIN }; // a variable for each

// With what the parameters of most tools begin. `err` is for the dialog; 1 to 3: rows, columns or areas differ in size.
struct AnalysisToolSpecs {
    int err = 0;
    std::vector<GlobalRange> input;
    int group_by = GROUP_BY_COL;
    bool labels = false; // the first cell of each variable is its name
};

// ---- Input. Nothing here changes what it is given: a redo reads the same parameters again.

std::vector<GlobalRange> tool_input(const std::vector<OwnedValue> &ranges, Sheet *sheet); // those that lie on one sheet
std::vector<GlobalRange> tool_split_input(const std::vector<GlobalRange> &input, int group_by);
// Why nothing can be computed from it, translated, or null. Dialogs ask this before an engine runs.
const char *tool_input_complaint(const AnalysisToolSpecs &specs);
bool tool_ranges_equal_size(const std::vector<GlobalRange> &ranges);               // as many cells in each
std::string tool_size_complaint(int err);                                          // of the grouped tools
GlobalRange tool_skip_label(const GlobalRange &r, const AnalysisToolSpecs &specs); // without the cell that names it

// ---- Formulas

// As dao_adjust, for results that are computed from their input's cells. Refused when they would cover those.
Outcome tool_adjust(AnalysisOutput *dao, int cols, int rows, const std::vector<GlobalRange> &input);

std::string tool_reference(const GlobalRange &r); // Sheet1!$A$1:$B$2
std::string tool_number(double v);                // all digits
// Puts texts in place of names: "AVERAGE({r})" with a reference for r. All names must be among the texts.
std::string tool_formula(std::string_view pattern, const std::unordered_map<std::string, std::string> &texts);
std::string tool_cell(const AnalysisOutput *dao, int col, int row); // a cell of the output, relative
void dao_set_formula(AnalysisOutput *dao, int col, int row, const std::string &formula); // without "="

// ---- Texts. Those of a list stand in one translated text, each after the separator with which that begins.

void tool_write_column_text(AnalysisOutput *dao, int col, int row, const char *texts);
void tool_write_row_text(AnalysisOutput *dao, int col, int row, const char *texts);
std::string tool_variable_name(int group_by, int index); // "Column 3"
// What a variable is called: what its first cell says, or the name above.
void tool_write_label(AnalysisOutput *dao, int col, int row, const GlobalRange &r, const AnalysisToolSpecs &specs,
                      int index);
