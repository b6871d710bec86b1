// Search and replace: what a person looks for, the cells in which to look, and what is found or changed in one of them.
//
// A request is filled in, then checked with search_replace_verify, which compiles its pattern; only then do the other
// functions take it. Nothing here changes a cell: whoever replaces stores the new texts.

#pragma once

#include "core/sheet/cell.h"
#include "office/regex.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

struct QdlComment;

enum SearchReplaceScope { SRS_WORKBOOK, SRS_SHEET, SRS_RANGE };

// What becomes of a new text that looks like a formula and can't be read.
enum SearchErrorBehaviour {
    SRE_FAIL,  // nothing is replaced anywhere
    SRE_SKIP,  // the cell stays as it is
    SRE_QUERY, // the user is asked
    SRE_ERROR, // the cell gets a formula that gives an error
    SRE_STRING // the cell gets it as a text
};

struct SearchReplaceQuestion {
    enum { UNREADABLE, CHANGE_CELL, CHANGE_COMMENT } kind;
    Cell *cell; // null for a comment
    Sheet *sheet;
    CellPos pos;
    const char *old_text, *new_text;
};

// What a replacement changes in a text, in bytes of the old one.
struct ReplacedPiece {
    size_t place, removed, added;
};

struct SearchReplace {
    std::string search_text;
    std::optional<std::string> replace_text;
    SearchReplaceScope scope = SRS_WORKBOOK;
    std::string range_text;      // for SRS_RANGE: ranges as in a formula, read on the current sheet
    Sheet *curr_sheet = nullptr; // where the user is
    bool is_regexp = false;      // else the text itself
    bool ignore_case = false;
    bool query = false; // ask before each replacement
    bool preserve_case = false;
    bool match_words = false; // whole ones alone
    bool search_strings = false;
    bool search_other_values = false;       // numbers, booleans, errors
    bool search_expressions = false;        // formulas as they were entered
    bool search_expression_results = false; // never replaced
    bool search_comments = false;
    SearchErrorBehaviour error_behaviour = SRE_FAIL;
    bool by_row = false; // else column by column
    // Negative: stop; 0: go ahead; else: leave this one.
    std::function<int(const SearchReplaceQuestion &question)> query_func;

    // Made by search_replace_verify.
    mutable OvRegexp comp_search; // says afterwards whether it gave up on some texts
    bool plain_replace = false;   // the new text has no groups and no backslashes
};

// What is wrong with the request, for the user; none when it can be used. `repl`: it will replace.
std::optional<std::string> search_replace_verify(SearchReplace &sr, bool repl);

// `is_number`: the text is that of a number, which is one word.
bool search_match_string(const SearchReplace &sr, const char *text, bool is_number = false);
std::optional<std::string> search_replace_string(const SearchReplace &sr, const char *text,
                                                 std::vector<ReplacedPiece> *pieces = nullptr,
                                                 bool is_number = false); // none: nothing matched

// Each position once, in the order in which to visit them: sheets by name, then as `by_row` says.
std::vector<EvalPos> search_collect_cells(const SearchReplace &sr, Sheet *sheet);
// The same without cells that can't match. One constant may fill a whole sheet: of such cells, only the first so many in each
// range are there.
std::vector<EvalPos> search_collect_candidates(const SearchReplace &sr, const Sheet *sheet, size_t most_filled);
uint64_t search_count_filled_matches(const SearchReplace &sr, const Sheet *sheet); // all of them

// What was looked at, and with `repl` what it becomes. The texts are there only when something was found.
struct SearchReplaceCellResult {
    Cell *cell = nullptr; // which a replacement makes; null for one of a filling that was only looked at
    std::string old_text; // as entered
    std::optional<std::string> new_text;
    std::vector<ReplacedPiece> pieces; // in order; of a text without its apostrophe
};
struct SearchReplaceCommentResult {
    QdlComment *comment = nullptr;
    std::string old_text;
    std::optional<std::string> new_text;
};
// True for a match, or a replacement.
bool search_replace_cell(const SearchReplace &sr, const EvalPos &ep, bool repl, SearchReplaceCellResult &res);
bool search_replace_comment(const SearchReplace &sr, const EvalPos &ep, bool repl, SearchReplaceCommentResult &res);
bool search_replace_value(const SearchReplace &sr, const EvalPos &ep); // the result of a formula

enum SearchLocus { SRL_CONTENTS, SRL_VALUE, SRL_COMMENT };
struct SearchFilterResult {
    EvalPos ep;
    Cell *cell;          // or null
    QdlComment *comment; // or null
    SearchLocus locus;
};
std::vector<SearchFilterResult> search_filter_matching(const SearchReplace &sr, const std::vector<EvalPos> &cells);
