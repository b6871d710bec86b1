// The command that changes the looks and the text of a sheet object.

#pragma once

#include "base/outcome.h"

#include <glib-object.h>

struct SheetObject;
struct WorkbookControl;

// The object already has its new style, an object of the charts, and its new text; these are the ones that it had. What can't
// hold a text has none.
Outcome cmd_object_format(WorkbookControl *wbc, SheetObject *so, GObject *orig_style, const char *orig_text = nullptr);
