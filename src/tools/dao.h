// What an analysis tool does with its output: telling its size, and writing cells, looks and comments.
//
// Positions are relative to the output's area and to `offset_col` and `offset_row`, which a tool moves along while it writes
// several tables. What falls outside a chosen range, or off the sheet, is dropped, so a tool writes its table without asking
// how large the area is. Values are taken over.

#pragma once

#include "core/command/cmd_analysis.h"
#include "core/sheet/colrow.h"
#include "core/style/style.h"

#include <optional>

struct QdlExpr;

// ---- The steps of a run

// How many columns and rows the tool needs; -1 leaves a number alone. A single cell grows to that, a larger range is cut.
void dao_adjust(AnalysisOutput *dao, int cols, int rows);
// As dao_adjust, for results that are computed from `input`. Refused, with `covers_input` set, when a chosen range would take
// a part of that.
Outcome tool_adjust(AnalysisOutput *dao, int cols, int rows, const std::vector<GlobalRange> &input);
extern const char tool_overlap_err[]; // says so; to be translated
// `format` has one %s, for where it goes.
void dao_command_descriptor(const AnalysisOutput *dao, const char *format, std::string *result);
// Makes the new sheet or workbook, and settles the area. `name`: what a new sheet is called.
void dao_prepare_output(AnalysisOutput *dao, const char *name);
// Clears the area. Refused when that would cut an array formula or a merged region.
Outcome dao_format_output(AnalysisOutput *dao);

// The steps that are alike for most tools; the others (and ENGINE_STEP_COMPUTE) answer none.
std::optional<Outcome> dao_common_step(AnalysisOutput *dao, AnalysisEngineStep step, std::string *descriptor,
                                       const char *descriptor_format, const char *name);

// ---- Cells

bool dao_cell_is_visible(const AnalysisOutput *dao, int col, int row); // whether a write there would land
void dao_set_cell_value(AnalysisOutput *dao, int col, int row, Value *v);
// A copy that looks as it would in cell `pos` of a sheet. The second one takes what stands there.
void dao_copy_value(AnalysisOutput *dao, int col, int row, const Value *value, const Sheet *sheet, const CellPos &pos);
void dao_copy_cell(AnalysisOutput *dao, int col, int row, const Sheet *sheet, const CellPos &pos);
void dao_set_cell_expr(AnalysisOutput *dao, int col, int row, QdlExpr *expr);
void dao_set_cell(AnalysisOutput *dao, int col, int row, const char *text); // null: empties it
void dao_set_cell_printf(AnalysisOutput *dao, int col, int row, const char *format, ...)
    __attribute__((format(printf, 4, 5)));
void dao_set_cell_float(AnalysisOutput *dao, int col, int row, double v);
void dao_set_cell_int(AnalysisOutput *dao, int col, int row, int v);
void dao_set_cell_na(AnalysisOutput *dao, int col, int row);
void dao_set_cell_float_na(AnalysisOutput *dao, int col, int row, double v, bool is_valid);
void dao_set_cell_comment(AnalysisOutput *dao, int col, int row, const char *text); // without the offsets

// ---- Looks of a rectangle: its first and last column and row

void dao_set_italic(AnalysisOutput *dao, int col1, int row1, int col2, int row2);
void dao_set_percent(AnalysisOutput *dao, int col1, int row1, int col2, int row2);
void dao_set_date(AnalysisOutput *dao, int col1, int row1, int col2, int row2);
// Of numbers that stand there already: they are also edited like that.
void dao_set_format(AnalysisOutput *dao, int col1, int row1, int col2, int row2, StyleFormat *format);
// A cell in the general format gets the one that suits this formula's result, as when it is typed: a mean of days is a day.
void dao_suit_format(AnalysisOutput *dao, int col, int row, const QdlExpr *expr);
void dao_set_colors(AnalysisOutput *dao, int col1, int row1, int col2, int row2, StyleColor *fore, StyleColor *back);
void dao_set_align(AnalysisOutput *dao, int col1, int row1, int col2, int row2, StyleHAlignFlags h, StyleVAlignFlags v);
// These two don't know the offsets, and aren't cut to the area.
void dao_set_bold(AnalysisOutput *dao, int col1, int row1, int col2, int row2);
void dao_set_underlined(AnalysisOutput *dao, int col1, int row1, int col2, int row2);

// ---- Columns, rows, and the end

void dao_autofit_these_columns(const AnalysisOutput *dao, int from, int to);        // without the offsets
ColRowStateList dao_get_colrow_state_list(const AnalysisOutput *dao, bool is_cols); // empty unless a range was chosen
void dao_set_colrow_state_list(AnalysisOutput *dao, bool is_cols, const ColRowStateList &list);

// The last thing that a tool does which writes formulas: lays the texts out anew, and leaves values if the person chose those.
void dao_redraw_respan(AnalysisOutput *dao);
void dao_convert_to_values(AnalysisOutput *dao);

// ---- Reports

void dao_write_header(AnalysisOutput *dao, const char *tool_name, const char *title, const Sheet *sheet); // three rows
void dao_append_date(std::string &buf); // and the time; ends the line
// What a cell is called on its sheet: the texts to its left and above it, or else its place.
std::string dao_find_name(const Sheet *sheet, int col, int row);

// A number to take the place of a value, shown the way that one was: 4.5% becomes 4.36%. Null is no value.
Value *dao_number_instead_of(const Value *before, double number);
