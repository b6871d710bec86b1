// Sheets as delimited text.

#pragma once

#include "core/value/position.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum StfTerminatorType { TERMINATOR_LF = 1, TERMINATOR_CR = 2, TERMINATOR_CRLF = 4, TERMINATOR_TYPE_UNKNOWN = 8 };
enum StfQuotingMode { QUOTING_NEVER = 0, QUOTING_WHEN_NEEDED = 1, QUOTING_ALWAYS = 2, QUOTING_MODE_UNKNOWN = 8 };
enum StfTransliterateMode { TRANSLITERATE_ON, TRANSLITERATE_OFF, TRANSLITERATE_MODE_UNKNOWN };

// Receives each piece of the text; false ends the export.
using StfExportWriteFunc = std::function<bool(std::string_view text)>;

// The first six must be set.
struct StfExportOptions {
    StfTerminatorType terminator_type = TERMINATOR_TYPE_UNKNOWN;
    gunichar cell_separator = 0;
    std::vector<Sheet *> sheet_list; // one after the other
    StfQuotingMode quoting_mode = QUOTING_MODE_UNKNOWN;
    gunichar quoting_char = 0;
    StfExportWriteFunc write_func;
    std::optional<std::string> charset; // none: UTF-8
    StfTransliterateMode transliterate_mode = TRANSLITERATE_MODE_UNKNOWN;
    // As displayed; otherwise the bare values, whose numbers read back the same. Of these, dates are 2005-03-04 10:30:00, since no
    // other program knows what 38415.4375 is.
    bool format_mode = false;
};

// Writes the used area of each sheet. True when all of it was written; `lossy_cells`, which may be null, is then how many cells
// have lost letters that the character set lacks.
bool stf_export(const StfExportOptions &export_options, int *lossy_cells = nullptr);
// Whether letters that a character set lacks can be replaced by similar ones.
bool stf_export_can_transliterate();
