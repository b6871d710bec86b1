// Where the keyboard goes in a main window: one rule for all its bars.
//
// The keys belong to the sheet, and while a cell is edited to where it is typed into, the grid or the edit line. A control in the
// bars (the name box, the toolbars' entries and buttons) borrows them. They go back when it is done, when Escape gives it up, and
// when a tab is pressed; whoever handles one of these calls wbcg_return_keys. Escape is handled here.
//
// What stands in such a control when the keys leave it doesn't count: it shows again what is so. What is being typed into a cell
// stays, with its marked letters, so that the toolbar can format them.
//
// F2 takes them from the grid into the text that is being typed, and in a formula back, where the arrows point at cells. Letters
// that are typed beside a dialog on the edit line are for that dialog. While the window is at work, they wait until it is done.

#pragma once

#include <gdk/gdk.h>

struct WorkbookControlGUI;

void wbcg_return_keys(WorkbookControlGUI *wbcg);

// Before something is done with the whole workbook: what is being typed into a cell or a tab counts. False when it was refused.
bool wbcg_finish_typing(WorkbookControlGUI *wbcg);

// Enter, Tab and Escape on the grid and in the edit line: they store or give up what is typed, and the cursor steps on. Beside a
// dialog on the edit line they are for its field. False for other keys, and where there is nothing to end.
bool wbcg_take_end_key(WorkbookControlGUI *wbcg, GdkEventKey *event);
guint plain_key(guint key); // those of the number pad mean what they are named after

void wbcg_set_at_work(WorkbookControlGUI *wbcg, bool at_work); // it takes no clicks meanwhile

void keyboard_connect(WorkbookControlGUI *wbcg); // to its window, which was just given to it
