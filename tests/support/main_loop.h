// What the program does by itself in a test: after an event, or in time.

#pragma once

#include <functional>

void run_pending(); // what waits now
// And what follows from it, until nothing has come for so long: windows are laid out and painted a frame later.
void run_until_quiet(double seconds = 0.02);
bool run_until(const std::function<bool()> &holds, double seconds = 10); // whether it came to hold
void run_for(double seconds); // on the clock: for what the program does after a time
