// The keys on the grid: moving, picking ranges, editing, and what is typed, which goes to the edit line through the input
// method.

#pragma once

#include "gui/grid_canvas.h"

void grid_keys_fill(QdlCanvasClass *klass);

// Drops a text that is being composed.
void grid_composition_cancel(QdlCanvas *gcanvas);
