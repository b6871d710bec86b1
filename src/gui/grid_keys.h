// The keys on the grid: moving, picking ranges, editing, and what is typed, which goes to the edit line.

#pragma once

#include "gui/grid_canvas.h"

void grid_keys_fill(QdlCanvasClass *klass);
