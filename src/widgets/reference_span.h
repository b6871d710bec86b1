// How a reference that is picked on a sheet comes to stand in a text that is being typed: which part of the text it replaces,
// how it is written, and how F4 changes it. The entry (expr_entry.h) keeps a span and does to its text what these say.
//
// Positions are counted in characters. `sheet` is the one that the entry belongs to; a reference without a sheet stands there.

#pragma once

#include "base/flags.h"
#include "core/value/range.h"

#include <string>
#include <vector>

enum QdlExprEntryFlags {
    QDL_EE_SINGLE_RANGE = 0x01,   // the text is one range and nothing else
    QDL_EE_ABS_COL = 0x02,        // references have absolute columns
    QDL_EE_ABS_ROW = 0x04,        // and rows
    QDL_EE_FULL_COL = 0x08,       // what is picked becomes whole columns
    QDL_EE_FULL_ROW = 0x10,       // or rows
    QDL_EE_SHEET_OPTIONAL = 0x20, // references to the entry's own sheet don't name it
    QDL_EE_FORMULA_ONLY = 0x40,   // there are references only in a formula
    QDL_EE_OWN_WORKBOOK = 0x80,   // cells of another workbook are no range: where cells will be changed
    QDL_EE_MASK = 0xff
};
FLAG_OPERATORS(QdlExprEntryFlags)

struct ReferenceSpan {
    int text_start = 0, text_end = 0; // equal where a reference would be inserted
    RangeRef ref = {};                // kept as seen from A1; only `is_valid` gives it a meaning
    bool is_valid = false;            // a reference was found there, or picked
};

// One of those that a text holds.
struct FoundReference {
    int start, end;
    RangeRef ref; // as seen from A1
    std::string text;
};
std::vector<FoundReference> references_in(const char *text, QdlExprEntryFlags flags, Sheet *sheet);

void reference_span_clear(ReferenceSpan *span, QdlExprEntryFlags flags);
void reference_span_flags_changed(ReferenceSpan *span, QdlExprEntryFlags flags);

// Finds the reference at the cursor; where there is none, the word or the place that a picked one would replace.
void reference_span_find(ReferenceSpan *span, const char *text, int cursor, QdlExprEntryFlags flags, Sheet *sheet);

// Whether a new reference may follow what stands before the cursor.
bool reference_may_follow(const char *text, int cursor);
// Whether one is still to come there: what stands before the cursor asks for it, and nothing behind it can be meant.
bool reference_is_missing(const char *text, int cursor);

// Takes a picked range. False when it is the one that stands there already.
bool reference_span_pick(ReferenceSpan *span, Sheet *picked_sheet, const Range *range, QdlExprEntryFlags flags,
                         Sheet *sheet);

// The next one of A1, $A$1, A$1, $A1, as far as the flags leave a choice. False when they leave none.
bool reference_span_cycle(ReferenceSpan *span, QdlExprEntryFlags flags);

// The reference as it is written: whole columns or rows, and a merged region as its corner.
RangeRef reference_span_written(const ReferenceSpan *span, QdlExprEntryFlags flags, Sheet *sheet);
std::string reference_span_text(const ReferenceSpan *span, QdlExprEntryFlags flags, Sheet *sheet);
