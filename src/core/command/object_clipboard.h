// Sheet objects on their way to the clipboard.

#pragma once

#include <vector>

struct SheetObject;
struct SheetView;
struct WorkbookControl;

// What can't be copied stays where it is, also when it was to be cut.
void qdl_app_clipboard_cut_copy_obj(WorkbookControl *wbc, bool is_cut, SheetView *sv,
                                    const std::vector<SheetObject *> &objects);
