// What an input method composes on the grid, such as an accent or a Chinese word. It stands in the edit line while it grows.

#pragma once

#include "gui/grid_canvas.h"

#include <functional>
#include <string>

void input_method_fill(QdlCanvasClass *klass);

// What is being composed is dropped, or becomes part of the text, but for an accent that waits for its letter.
void grid_composition_cancel(QdlCanvas *gcanvas);
void grid_composition_end(QdlCanvas *gcanvas);
// The same where the entry doesn't hold the composed text. `reset` is the input method's.
void entry_composition_end(GtkEntry *entry, const std::string &composed, const std::function<void()> &reset);
