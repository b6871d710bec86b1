// The canvas and its items as assistive programs see them.
//
// The canvas has one accessible child, the root group. Every item has an accessible object that tells its place on the
// screen, its position among its siblings and its states, and that can give it the keyboard focus.

#pragma once

#include <glib-object.h>

GType canvas_accessible_get_type();      // for the canvas's widget class
GType canvas_item_accessible_get_type(); // implements AtkComponent
void canvas_item_accessible_register();  // makes it the accessible object of every item
