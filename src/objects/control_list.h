// The list and the combo: they offer the texts of a range of cells, and another cell has the number of the chosen one, from 1.

#pragma once

#include "objects/control.h"

enum ControlListLink { CONTROL_LIST_CONTENT, CONTROL_LIST_OUTPUT };

GType sheet_widget_list_base_get_type(); // of both; abstract
GType sheet_widget_list_get_type();
GType sheet_widget_combo_get_type();
