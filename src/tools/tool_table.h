// What the statistical tools have in common: input that is cut into variables, and tables of formulas about them.
//
// Results are formulas wherever they can be, so that they follow the input. They are written as patterns in a fixed syntax, a
// dot in numbers and a semicolon between arguments. Names in braces stand for cells, of whatever workbook, or for other patterns:
//
//     dao_set_formula(dao, 1, 2, "AVERAGE({r})-TINV(0.05;{n})", {{"r", range}, {"n", "COUNT({r})"}})
//
// A function whose module is off gives #NAME?.

#pragma once

#include "core/value/value.h"
#include "tools/dao.h"

#include <optional>
#include <unordered_map>
#include <variant>

enum ToolGrouping { GROUP_BY_ROW, GROUP_BY_COL, GROUP_BY_AREA, GROUP_BY_BIN }; // a variable for each

// With what the parameters of most tools begin. `err` is for the dialog; 1 to 3: rows, columns or areas differ in size.
struct AnalysisToolSpecs {
    int err = 0;
    std::vector<GlobalRange> input;
    int group_by = GROUP_BY_COL;
    bool labels = false; // the first cell of each variable is its name
    // The input as it is cut up, and which column, row or area of it each is, from 1 on: tool_take_variables.
    std::vector<GlobalRange> variables;
    std::vector<int> numbers;
};

// ---- Input

std::vector<GlobalRange> tool_input(const std::vector<OwnedValue> &ranges, Sheet *sheet); // those that lie on one sheet
// Whole columns and rows end where the last of them is filled, so that they stay equally long. A title above the headings of
// columns is no part of them.
std::vector<GlobalRange> tool_filled_part(std::vector<GlobalRange> ranges);
// The variables of the filled part.
std::vector<GlobalRange> tool_split_input(const std::vector<GlobalRange> &input, int group_by);
// What a filter hides doesn't count. Formulas can't leave it out, so that their values stay then.
bool tool_has_filtered_rows(const GlobalRange &r);
// Sets the variables of a tool: those in which a number is seen. The others hold names, or nothing.
void tool_take_variables(AnalysisToolSpecs &specs);
// The same as tool_adjust for formulas about the variables. Those that were selected up to the sheet's end get it back, so that
// later readings count, too, unless the results stand there.
Outcome tool_adjust_formulas(AnalysisOutput *dao, int cols, int rows, std::vector<GlobalRange> &variables,
                             const std::vector<GlobalRange> &input);
// Why nothing can be computed from it, translated, or null. Dialogs ask this before an engine runs.
const char *tool_input_complaint(const AnalysisToolSpecs &specs);
bool tool_ranges_equal_size(const std::vector<GlobalRange> &ranges);               // as many cells in each
std::string tool_size_complaint(int err);                                          // of the grouped tools
GlobalRange tool_skip_label(const GlobalRange &r, const AnalysisToolSpecs &specs); // without the cell that names it

// ---- Formulas

using ToolNames = std::unordered_map<std::string, std::variant<std::string, GlobalRange>>;

std::string tool_number(double v);                                  // all digits
std::string tool_cell(const AnalysisOutput *dao, int col, int row); // a cell of the output, relative
// Without "=". All names in the pattern must be known. `alike`: a pattern whose result looks as this one's should, for formulas
// that don't tell that themselves; empty: a plain number.
void dao_set_formula(AnalysisOutput *dao, int col, int row, const std::string &pattern, const ToolNames &names = {},
                     const std::optional<std::string> &alike = {});

// ---- Texts. Those of a list stand in one translated text, each after the separator with which that begins.

void tool_write_column_text(AnalysisOutput *dao, int col, int row, const char *texts);
void tool_write_row_text(AnalysisOutput *dao, int col, int row, const char *texts);
std::string tool_variable_name(int group_by, int index); // "Column 3"
// What the first cell of a range says, as it says it: the result follows that cell. `otherwise`: when it is empty.
void tool_write_name(AnalysisOutput *dao, int col, int row, const GlobalRange &r, const std::string &otherwise);
// What the variable of that index is called: what its first cell says, or the name above.
void tool_write_label(AnalysisOutput *dao, int col, int row, const AnalysisToolSpecs &specs, size_t index);
