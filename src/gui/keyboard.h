// Where the keyboard goes in a main window: one rule for all its bars.
//
// The keys belong to the sheet, and while a cell is edited to where it is typed into, the grid or the edit line. A control in the
// bars (the name box, the toolbars' entries and buttons) borrows them. They go back when it is done, when Escape gives it up, and
// when a tab is pressed; whoever handles one of these calls wbcg_return_keys. Escape is handled here.
//
// What stands in such a control when the keys leave it doesn't count: it shows again what is so. What is being typed into a cell
// stays, with its marked letters, so that the toolbar can format them.

#pragma once

struct WorkbookControlGUI;

void wbcg_return_keys(WorkbookControlGUI *wbcg);

void keyboard_connect(WorkbookControlGUI *wbcg); // to its window, which was just given to it
