// Runs of analysis tools, as if their dialogs had been filled in.

#pragma once

#include "base/text.h"
#include "core/command/cmd_analysis.h"
#include "core/command/command.h"
#include "core/sheet/cell_store.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <cmath>

inline AnalysisOutput range_output(Sheet *sheet, const Range &r)
{
    AnalysisOutput dao;
    dao.kind = DAO_RANGE;
    dao.sheet = sheet;
    dao.start_col = r.start.col;
    dao.start_row = r.start.row;
    dao.cols = range_width(&r);
    dao.rows = range_height(&r);
    return dao;
}

// Whether the command was refused. `specs` come back as the engine leaves them.
template <class Specs>
bool run_tool(TestBook &book, AnalysisEngine engine, const std::shared_ptr<Specs> &specs, const AnalysisOutput &output)
{
    return refused(cmd_analysis_tool(book.wbc, std::make_shared<AnalysisOutput>(output), specs, engine));
}

// What a range of the first sheet says, one line a row: "label | 1.5 | #N/A". Numbers have 12 digits; what is left of a
// difference by rounding alone counts as 0.
inline std::string table(const TestBook &book, const Range &r)
{
    std::string text;
    for (int row = r.start.row; row <= r.end.row; ++row)
        for (int col = r.start.col; col <= r.end.col; ++col) {
            const Value *value = sheet_cell_get_value(book.sheet(), col, row);
            if (value && (value->type == VALUE_FLOAT || value->type == VALUE_INTEGER)) {
                const double number = value_get_as_float(value);
                text += text_printf("%.12g", std::fabs(number) < 1e-15 ? 0 : number);
            } else if (value) {
                text += value_peek_string(value);
            }
            text += col < r.end.col ? " | " : "\n";
        }
    return text;
}

// The newest command can be taken back, and done again.
inline void expect_undone_and_redone(TestBook &book, const std::string &before)
{
    const std::string after = snapshot(book.wb);
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
    command_redo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), after);
}
