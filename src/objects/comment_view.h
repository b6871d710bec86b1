// The mark of a comment: a small red triangle in the top right corner of its cell. Resting on it shows the comment after a
// while, a click at once, and a double click opens the dialog.

#pragma once

#include "core/value/position.h"

struct SheetControl;

void comment_view_init();

// Opens the dialog in which a cell's comment is written. The floor of the dialogs fills it in.
extern void (*comment_view_edit)(SheetControl *sc, const CellPos *pos);
