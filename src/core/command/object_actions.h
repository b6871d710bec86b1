// The commands that the context menu of every sheet object offers.

#pragma once

void object_actions_init(); // enters them into the menus
