// The commands that the context menu of every sheet object offers.

#pragma once

#include <vector>

struct SheetControl;
struct SheetObject;

// The objects that are selected on a grid, whose floor fills it in.
extern std::vector<SheetObject *> (*objects_selected_on)(const SheetControl *sc);

void object_actions_init(); // enters them into the menus
