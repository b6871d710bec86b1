// Commands that change sheet objects and comments.

#pragma once

#include "core/command/command.h"

struct SheetObject;
struct SheetObjectAnchor;

Outcome cmd_objects_delete(WorkbookControl *wbc, const std::vector<SheetObject *> &objects,
                           const char *name); // or null
// What can't be copied stays where it is, also when it was to be cut.
void qdl_app_clipboard_cut_copy_obj(WorkbookControl *wbc, bool is_cut, SheetView *sv,
                                    const std::vector<SheetObject *> &objects);
// The anchors are the objects' other places: new ones for a drag, the old ones when the objects have already moved. With
// `objects_created` the objects are new and already on the sheet; undo takes them away.
Outcome cmd_objects_move(WorkbookControl *wbc, const std::vector<SheetObject *> &objects,
                         std::vector<SheetObjectAnchor> anchors, bool objects_created, const char *name);

enum CmdObjectRaiseSelector {
    CMD_OBJECT_PULL_TO_FRONT,
    CMD_OBJECT_PULL_FORWARD,
    CMD_OBJECT_PUSH_BACKWARD,
    CMD_OBJECT_PUSH_TO_BACK
};
Outcome cmd_object_raise(WorkbookControl *wbc, SheetObject *so, CmdObjectRaiseSelector dir);

// The object already has its new style, an object of the charts, and its new text; these are the ones that it had. What can't
// hold a text has none.
Outcome cmd_object_format(WorkbookControl *wbc, SheetObject *so, GObject *orig_style, const char *orig_text = nullptr);

// Gives a chart object another chart. The objects' floor says how.
Outcome cmd_so_graph_config(WorkbookControl *wbc, SheetObject *so, GObject *new_graph, GObject *old_graph);
extern void (*cmd_so_graph_set)(SheetObject *so, GObject *graph);

// An empty text removes the comment.
Outcome cmd_set_comment(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text);
