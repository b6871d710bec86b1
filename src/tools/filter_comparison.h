// How an auto-filter's comparisons are offered: by their place in a list that also has "begins with", "contains" and the like.

#pragma once

#include "core/sheet/filter.h"

struct QdlDateConventions;

struct FilterComparison {
    QdlFilterOp op = FILTER_OP_NONE;
    OwnedValue value;
};

FilterComparison filter_comparison_read(int choice, const char *text, StyleFormat *format,
                                        const QdlDateConventions *date_conv);
int filter_comparison_choice(QdlFilterOp op, const Value *value); // the reverse; 0: none
