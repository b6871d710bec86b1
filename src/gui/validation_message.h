// What a window says about a value that validation refuses, or about a formula that can't be read.

#pragma once

#include "core/workbook/workbook_control.h"

// Asks what to do with it.
ValidationStatus wbcg_validation_msg(WorkbookControl *wbc, ValidationStyle style, const char *title, const char *msg);
