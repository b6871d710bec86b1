// Commands that change sheet objects and comments.

#pragma once

#include "core/command/command.h"

struct SheetObject;
struct SheetObjectAnchor;

bool cmd_objects_delete(WorkbookControl *wbc, const std::vector<SheetObject *> &objects, const char *name); // or null
bool cmd_objects_move(WorkbookControl *wbc, const std::vector<SheetObject *> &objects,
                      std::vector<SheetObjectAnchor> anchors, bool objects_created, const char *name);

enum CmdObjectRaiseSelector { CMD_OBJECT_PULL_TO_FRONT, CMD_OBJECT_PULL_FORWARD, CMD_OBJECT_PUSH_BACKWARD, CMD_OBJECT_PUSH_TO_BACK };
bool cmd_object_raise(WorkbookControl *wbc, SheetObject *so, CmdObjectRaiseSelector dir);

// Takes over nothing; the style is an object of the charts.
bool cmd_object_format(WorkbookControl *wbc, SheetObject *so, GObject *orig_style);
bool cmd_so_graph_config(WorkbookControl *wbc, SheetObject *so, GObject *new_graph, GObject *old_graph);

bool cmd_set_comment(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text);
