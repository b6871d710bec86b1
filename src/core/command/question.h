// What a person is asked before a command deletes what they may not think of. The command asks by itself: it may come from a menu,
// from "Repeat" or from a module.

#pragma once

#include <string>

struct WorkbookControl;

// Without windows nobody is asked, and it goes on.
inline bool (*command_ask)(WorkbookControl *wbc, const char *question) = nullptr;

inline bool command_may(WorkbookControl *wbc, const std::string &question)
{
    return !command_ask || command_ask(wbc, question.c_str());
}
