// Starting programs, and telling which program a window belongs to.

#pragma once

#include "panel/tvl/windows.h"

// A program with its arguments. Empty when there is none.
using Command = std::vector<std::string>;

// Whether a running program is what a command starts. It may have been given files besides.
bool tvl_launch_is_run_of(const Command &running, const Command &command);

// The command in a desktop file's "Exec" value, without the places for files.
Command tvl_launch_command(const char *exec);

// A command given as words.
Command tvl_launch_command(Command words);

// Ends a program's start-up when its first window appears.
void tvl_launch_monitor_display(TvlWindowList *windows);

Command tvl_launch_get_binary_for_window(gulong window);
gulong tvl_launch_get_window_for_binary(const Command &program); // 0 when it has none

// Whether a program was started and has shown no window yet. After 15 seconds nothing more is expected of it.
bool tvl_launch_startup_is_pending(const Command &program);

// Starts a program with start-up notification. A person is told when that fails.
void tvl_launch_program(const Command &program);
