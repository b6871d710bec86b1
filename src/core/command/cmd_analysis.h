// The command through which every analysis tool writes its results.
//
// A tool is one function, its engine, which is called for each step of a run with the tool's own parameters. Only the
// last two steps change cells, and the command has then saved what undo needs. Redo brings back what they wrote.

#pragma once

#include "base/outcome.h"
#include "core/command/analysis_output.h"

#include <memory>
#include <string>

enum AnalysisEngineStep {
    ENGINE_STEP_SIZE_OUTPUT,    // checks the input, and fits the output's size to it
    ENGINE_STEP_DESCRIBE,       // writes the command's descriptor
    ENGINE_STEP_PREPARE_OUTPUT, // makes the new sheet or workbook
    ENGINE_STEP_FINAL_CHECK,
    ENGINE_STEP_FORMAT_OUTPUT, // clears the area
    ENGINE_STEP_COMPUTE,
    ENGINE_STEP_CLEAN_UP // the command has ended
};

// What one step finds out for another stands in `specs`; `descriptor` is null but for ENGINE_STEP_DESCRIBE.
using AnalysisEngine = Outcome (*)(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor);

// The command shares the two records with its caller, who may use them for another run after a failure. A new workbook
// is no change of this one: then there is nothing to undo and the answer is a refusal, but `dao->done` is set.
Outcome cmd_analysis_tool(WorkbookControl *wbc, std::shared_ptr<AnalysisOutput> dao, std::shared_ptr<void> specs,
                          AnalysisEngine engine);
