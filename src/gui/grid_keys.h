// The keys on the grid: moving, picking ranges, editing, and what is typed, which goes to the edit line through the input
// method.

#pragma once

#include "gui/grid_canvas.h"

#include <functional>
#include <string>

void grid_keys_fill(QdlCanvasClass *klass);

// What an input method is composing is dropped, or becomes part of the text, but for an accent that waits for its letter.
void grid_composition_cancel(QdlCanvas *gcanvas);
void grid_composition_end(QdlCanvas *gcanvas);
// The same where the entry doesn't hold the composed text. `reset` is the input method's.
void entry_composition_end(GtkEntry *entry, const std::string &composed, const std::function<void()> &reset);
