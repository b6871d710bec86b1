// The last colours that a person mixed. All choosers that ask for the same name and context share one group, and so
// offer the colours of each other.
//
// Signal: "history-changed" (), also when the colour was the newest one before.

#pragma once

#include "base/object.h"
#include "office/color.h"

#include <array>
#include <string>

struct OvColorGroupFields {
    std::string name;
    const void *context = nullptr;  // where the name holds: a window, a view, or everywhere. Only its address counts.
    std::array<OvColor, 8> history; // from the oldest to the newest; black to begin with
};
struct OvColorGroup : GObject, OvColorGroupFields {};
struct OvColorGroupClass : GObjectClass {};
GType ov_color_group_get_type();

// The group of that name, which is made when there is none; without a name always a new one. The caller owns a
// reference.
OvColorGroup *ov_color_group_fetch(const char *name, const void *context);
OvColorGroup *ov_color_group_find(const char *name, const void *context); // not owned; null when there is none

void ov_color_group_add_color(OvColorGroup *group, OvColor color);
