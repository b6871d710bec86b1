// What a test uses of this checkout and of its build. The folders stand in one source alone: in the command lines of
// all tests they would keep the compiler's cache from serving several checkouts.

#pragma once

#include <string>

std::string source_path(const std::string &name); // "data/icons"
std::string build_path(const std::string &name);  // "bin/padrow"
