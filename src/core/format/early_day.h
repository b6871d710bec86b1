// Days before 1900. No number stands for them, so they are texts; but their calendar is that of 400 years later, and there they
// can be sorted and continued like others.

#pragma once

#include "core/value/value.h"

// The day, or the month, 400 years later, in the format in which the text writes it. Null for every other text.
Value *early_day_read(const char *text, const QdlDateConventions *date_conv);
// Where it stands among such days: the earlier, the farther below nothing. 0 for every other text.
int early_day_place(const char *text, const QdlDateConventions *date_conv);
// Back again: a text, or a number with its format from 1900 on.
Value *early_day_written(const Value *later, const QdlDateConventions *date_conv);
