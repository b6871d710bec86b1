// Delimited text: how it is divided into rows and cells. What becomes of them is the matter of text_cells.h.
//
// Texts are UTF-8, and end at their first NUL byte if they have one. Positions count characters.

#pragma once

#include "core/format/format.h"
#include "core/value/position.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum StfParseType { PARSE_TYPE_NONE = 1, PARSE_TYPE_CSV = 2, PARSE_TYPE_FIXED = 4 };
enum StfTrimType { STF_TRIM_NEVER = 0, STF_TRIM_LEADING = 2, STF_TRIM_TRAILING = 4 };

// What becomes of a column.
struct StfColumn {
    bool is_imported = true;
    OwnedFormat format; // null: as each cell suggests
};

// What most cells of a fixed column have in common.
struct StfUsualCell {
    int end;   // where they end; 0: anywhere
    int words; // how many; 0: they don't begin with a number
};

struct StfParseOptions {
    StfParseType parsetype = PARSE_TYPE_NONE;
    int trim_spaces = STF_TRIM_LEADING | STF_TRIM_TRAILING;
    std::vector<std::string> terminators = {"\r\n", "\n", "\r"}; // the longest first
    std::optional<std::string> locale; // in which numbers and dates are written; none: the user's

    // Separated values
    std::vector<std::string> separator_strings;
    std::string separator_chars; // each of them separates
    gunichar stringindicator = '"';
    bool indicator_2x_is_single = true; // within quotes, two quote characters stand for one
    bool duplicates = false;            // separators in a row count as one
    bool quotes_end_with_line = false;  // each line is a text of its own, and a quote that it doesn't close is a letter

    std::vector<int> splitpositions = {-1}; // of fixed columns, in order; -1 comes last
    int gap = 0; // so many blanks begin a cell there, and no word is cut; 0: each line is cut wherever that is
    std::vector<StfUsualCell> cells; // with a gap: of each column
    size_t last_digits = 0;          // with a gap: the most that end a row
    bool has_pages = false;          // with a gap: the titles come again
    int titles = 0; // lines above the table, in which only wide blanks part cells; who chooses columns means all lines

    std::vector<StfColumn> columns; // those behind them are imported, too

    bool columns_dropped = false, rows_dropped = false; // there was more than a sheet can hold
    bool has_too_long_text = false;                     // which no cell can hold: parsing has stopped there
};
StfParseOptions *stf_parse_options_new();
void stf_parse_options_free(StfParseOptions *po);
using OwnedParseOptions = Owned<StfParseOptions, stf_parse_options_free>;

void stf_parse_options_set_type(StfParseOptions *po, StfParseType type);
void stf_parse_options_add_line_terminator(StfParseOptions *po, const char *terminator);
void stf_parse_options_remove_line_terminator(StfParseOptions *po, const char *terminator);
void stf_parse_options_clear_line_terminator(StfParseOptions *po);
void stf_parse_options_set_trim_spaces(StfParseOptions *po, int trim_spaces);
void stf_parse_options_csv_set_separators(StfParseOptions *po, const char *chars,
                                          const std::vector<std::string> &strings);
void stf_parse_options_csv_set_stringindicator(StfParseOptions *po, gunichar stringindicator); // not 0
void stf_parse_options_csv_set_indicator_2x_is_single(StfParseOptions *po, bool indicator_2x);
void stf_parse_options_csv_set_duplicates(StfParseOptions *po, bool duplicates);
void stf_parse_options_fixed_splitpositions_clear(StfParseOptions *po);
void stf_parse_options_fixed_splitpositions_add(StfParseOptions *po, int position);
void stf_parse_options_fixed_splitpositions_remove(StfParseOptions *po, int position);
int stf_parse_options_fixed_splitpositions_count(const StfParseOptions *po); // with the -1
int stf_parse_options_fixed_splitpositions_nth(const StfParseOptions *po, int n);

enum StfOrigin {
    STF_FROM_TEXT,
    STF_FROM_TABLE, // its file says that it is no letter or list, though each of its rows may have another number of cells
    STF_FROM_CLIPBOARD
};
// Options that suit a text: most of its rows get the same number of cells, and no number is torn in two. A first line that does
// nothing but name the separator isn't to be read: this is its length with its end, or 0.
StfParseOptions *stf_parse_options_guess(std::string_view data, StfOrigin origin = STF_FROM_TEXT);
size_t stf_separator_line(std::string_view text);
// Whether blanks part the columns that these options make, or stand between texts as if they did: nobody but a person knows.
bool stf_is_lined_up(StfParseOptions *po, std::string_view data, StfOrigin origin);
// The columns in which the lines of a text agree.
void stf_parse_options_fixed_autodiscover(StfParseOptions *po, std::string_view data);

enum StfTokenKind {
    TOKEN_KIND_PLAIN = 1,
    TOKEN_KIND_QUOTED,     // with both quotes
    TOKEN_KIND_OPEN_QUOTE, // to the end of the text
    TOKEN_KIND_LINE_END,
    TOKEN_KIND_SEPARATOR
};
// The length in bytes of the token with which a text begins; it isn't empty.
size_t stf_parse_next_token(std::string_view text, const StfParseOptions *po, StfTokenKind *kind);

using StfRow = std::vector<std::string>;
// Row after row, until `handler` answers false. At most as many rows as a sheet has. False when the options can't work.
bool stf_parse_each_row(StfParseOptions *po, std::string_view data, const std::function<bool(StfRow &row)> &handler);
std::vector<StfRow> stf_parse_general(StfParseOptions *po, std::string_view data, int max_rows);

// A row of separated values as it stands in the text, and where its separators begin. Blanks at its ends are none.
struct StfRecord {
    std::string_view text;
    std::vector<size_t> separators;
};
StfRecord stf_parse_take_record(const StfParseOptions *po, std::string_view &data); // which isn't empty

// Whole lines without their terminators, fewer than `max_lines`; in rows of one cell, or of two with the line's number.
void stf_parse_each_line(const StfParseOptions *po, std::string_view data, int max_lines,
                         const std::function<void(std::string_view line)> &handler);
std::vector<StfRow> stf_parse_lines(const StfParseOptions *po, std::string_view data, int max_lines, bool with_numbers);
size_t stf_parse_find_line(const StfParseOptions *po, std::string_view data, int line); // where it begins
