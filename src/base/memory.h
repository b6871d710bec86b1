// Linux promises more memory than there is, and ends the program that uses it. Whoever is about to take very much asks first.

#pragma once

#include <cstdint>

bool memory_suffices(uint64_t bytes); // for so many bytes more
