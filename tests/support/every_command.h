// Every command there is, with a workbook in which each has something to do.

#pragma once

#include "core/command/cmd_analysis.h"
#include "support/test_book.h"

#include <span>

struct EveryCommand {
    const char *what; // as the user sees it
    void (*run)(TestBook &book);
};
std::span<const EveryCommand> every_command();

constexpr const char *command_contents = "[Data]\n"
                                         "12  |     | =A1+A2     | x\n"
                                         "5   | =A2 | =SUM(A1:B2)\n"
                                         "    |     | =$A$1+B3\n"
                                         "merged | covered\n"
                                         "\n"
                                         "    | =C3 | 7\n"
                                         "100\n"
                                         "[Other]\n"
                                         "=Data!A1 | =Data!B2 | =SUM(Data!A1:D3)";
void fill_for_commands(TestBook &book); // what texts can't say: formats, comments, groups, names

void format(TestBook &book, bool has_style, bool has_borders);
void comment(TestBook &book, const char *place, const char *text);
// A small analysis tool: three wide columns of texts, with a comment, over whatever was there.
std::shared_ptr<AnalysisOutput> run_tool(TestBook &book, AnalysisOutputKind kind, const char *place,
                                         bool fails = false);
