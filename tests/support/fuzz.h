// Fuzz runs: a reader gets damaged copies of good input until its time is up.
//
//     TEST(MyReader, TakesAnyInput)
//     {
//         fuzz({"a good file", "another"}, [](const std::string &input) { my_read(input); });
//     }
//
// The inputs come in the same order in every run. A run takes QUADREL_FUZZ_SECONDS, 3 unless set. It ends at the first
// input at which the reader crashes, hangs or fails an expectation. That input is then in the file that the run names,
// and QUADREL_FUZZ_INPUT=FILE reads it alone.

#pragma once

#include <functional>
#include <string>
#include <vector>

void fuzz(const std::vector<std::string> &seeds, const std::function<void(const std::string &)> &read);
