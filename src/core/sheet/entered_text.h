// The contents of a cell as a person would edit them. Typing the text again gives the same contents.

#pragma once

#include "core/value/position.h"

#include <string>

std::string cell_get_entered_text(const Cell *cell);
