/*
 * Finds cell references in a text that is being typed, changes one and writes it out again.
 * `reference_span_find` fills a span from the text at the cursor; `reference_span_pick` and
 * `reference_span_cycle` then change the reference but leave the place in the text alone, and
 * `reference_span_text` gives what belongs there. Places are handed out in characters, while the
 * scanning works on byte pointers. The flags say which parts are held absolute, whether a sheet
 * must be named, and whether whole rows or columns are meant, so one set of flags should go with a
 * span through all these steps.
 */
#include "widgets/reference_span.h"

#include "base/text.h"
#include "core/format/format.h"
#include "core/formula/reference_text.h"
#include "core/formula/typed_text.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet.h"

#include <algorithm>

enum { LAST_COL = SHEET_MAX_COLS - 1, LAST_ROW = SHEET_MAX_ROWS - 1 };

// ---- The span

void reference_span_flags_changed(ReferenceSpan *span, QdlExprEntryFlags flags)
{
    // Both corners get the same setting: a part is relative unless its flag asks for an absolute
    // one.
    span->ref.a.col_relative = span->ref.b.col_relative = !(flags & QDL_EE_ABS_COL);
    span->ref.a.row_relative = span->ref.b.row_relative = !(flags & QDL_EE_ABS_ROW);
}

void reference_span_clear(ReferenceSpan *span, QdlExprEntryFlags flags)
{
    *span = {};
    reference_span_flags_changed(span, flags);
}

// ---- Finding a reference

// The place behind a quoted text. A backslash takes the next character along.
static const char *skip_quoted(const char *p)
{
    // `p` must stand on the opening quote. A text that isn't closed ends at the terminating zero,
    // so the result can be read without a further check.
    const char quote = *p++;
    while (*p && *p != quote) {
        if (*p == '\\' && p[1])
            p = g_utf8_next_char(p + 1);
        if (*p)
            p = g_utf8_next_char(p);
    }
    return *p ? p + 1 : p;
}

// Calls `found(begin, end, reference)` for one reference after the other, until it answers false.
template <class Function>
static void each_reference(const char *start, Sheet *sheet, Function &&found)
{
    ParsePos pp;
    parse_pos_init_sheet(&pp, sheet);
    for (const char *p = start; *p;) {
        RangeRef ref;
        // A result equal to `p` means that no reference begins here. Parsing is tried first at
        // each stop, so a quote is skipped as text just when it doesn't begin a reference.
        if (const char *end = rangeref_parse(&ref, p, &pp); end != p) {
            if (!found(p, end, ref))
                return;
            p = end;
        } else if (*p == '"' || *p == '\'') {
            p = skip_quoted(p);
        } else if (text_is_in_word(p)) { // the name of a function isn't searched
            // The whole word is passed at once, since its later letters could look like a
            // reference of their own.
            while (*p && text_is_in_word(p))
                p = g_utf8_next_char(p);
        } else {
            p = g_utf8_next_char(p);
        }
    }
}

// A reference that contains the cursor or ends there; null when there is none.
static const char *reference_at(RangeRef *ref, const char *start, const char *cursor, const char **end, Sheet *sheet)
{
    const char *begin = nullptr;
    each_reference(start, sheet, [&](const char *from, const char *to, const RangeRef &found) {
        // Both ends count as inside. In "A1+B2" the cursor at 2 finds A1 and the cursor at 3 finds
        // B2. If two references met at the cursor, the earlier would win, as the search stops
        // there.
        if (from <= cursor && to >= cursor) {
            begin = from;
            *end = to;
            *ref = found;
        }
        // Goes on while references end before the cursor; later ones can't contain it once one has
        // reached it.
        return to < cursor;
    });
    return begin;
}

// Where references may stand in a text; null: nowhere.
static const char *searched_part(const char *text, QdlExprEntryFlags flags, const Sheet *sheet)
{
    // `formula` is null for a text that isn't a formula. Such a text is searched from its
    // beginning, unless the flags allow formulas alone.
    const char *formula = qdl_expr_char_start_p(text);
    return !IS_SHEET(sheet) || (!formula && (flags & QDL_EE_FORMULA_ONLY)) ? nullptr : formula ? formula : text;
}

std::vector<FoundReference> references_in(const char *text, QdlExprEntryFlags flags, Sheet *sheet)
{
    std::vector<FoundReference> all;
    int characters = 0; // before `text`
    // Counts on from the last place instead of from the beginning, which keeps a long text cheap.
    // It moves `text` along, so places must be asked for in ascending order.
    const auto place_of = [&](const char *p) {
        characters += int(g_utf8_pointer_to_offset(text, p));
        text = p;
        return characters;
    };
    if (const char *start = searched_part(text, flags, sheet))
        each_reference(start, sheet, [&](const char *from, const char *to, const RangeRef &ref) {
            // `begin` has to be computed before `end`. In "é+A1" the reference starts at byte 3
            // but gets the places 2 and 4, since é has two bytes.
            const int begin = place_of(from), end = place_of(to);
            all.push_back({begin, end, ref, std::string(from, to)});
            return true;
        });
    return all;
}

// Whole columns say nothing about rows, nor whole rows about columns: there the reference is as a new one would be.
static void adopt_flags(RangeRef *ref, QdlExprEntryFlags flags)
{
    // A reference such as A:A arrives with absolute rows from 0 to the last. If they stayed
    // absolute, picking a single cell next would write A$1, because `reference_span_pick` keeps
    // these settings.
    const bool whole_cols = ref->a.row == 0 && ref->b.row == LAST_ROW && !ref->a.row_relative && !ref->b.row_relative;
    const bool whole_rows = ref->a.col == 0 && ref->b.col == LAST_COL && !ref->a.col_relative && !ref->b.col_relative;
    if (whole_cols || (flags & QDL_EE_ABS_ROW))
        ref->a.row_relative = ref->b.row_relative = !(flags & QDL_EE_ABS_ROW);
    if (whole_rows || (flags & QDL_EE_ABS_COL))
        ref->a.col_relative = ref->b.col_relative = !(flags & QDL_EE_ABS_COL);
}

void reference_span_find(ReferenceSpan *span, const char *text, int cursor_position, QdlExprEntryFlags flags,
                         Sheet *sheet)
{
    // Reset before the search, so that an early return leaves an invalid span with the settings of
    // a new reference. Its places in the text keep their former values then.
    reference_span_flags_changed(span, flags);
    span->ref.a.sheet = span->ref.b.sheet = nullptr;
    span->is_valid = false;
    const char *start = searched_part(text, flags, sheet);
    if (!start)
        return;

    // Nothing before the formula's beginning belongs to it.
    const char *cursor = std::max<const char *>(g_utf8_offset_to_pointer(text, cursor_position), start);
    RangeRef found;
    const char *end;
    const char *begin = reference_at(&found, start, cursor, &end, sheet);
    if (begin) {
        adopt_flags(&found, flags);
        span->ref = found;
        span->is_valid = true;
    } else {
        begin = end = cursor;
        // Looks backwards only if a word goes on behind the cursor. In "foo" the cursor at 1
        // covers the whole word, from 0 to 3, while at 3 it gives an empty span there, and a
        // picked reference is inserted rather than replacing the word.
        if (*cursor && text_is_in_word(cursor))
            while (begin > start && text_is_in_word(g_utf8_prev_char(begin)))
                begin = g_utf8_prev_char(begin);
        while (*end && text_is_in_word(end))
            end = g_utf8_next_char(end);
    }
    // The field holds a single range, so whatever is picked replaces the entire text, including
    // anything before the formula's beginning.
    if (flags & QDL_EE_SINGLE_RANGE) {
        begin = text;
        end = text + strlen(text);
    }
    span->text_start = int(g_utf8_pointer_to_offset(text, begin));
    span->text_end = span->text_start + int(g_utf8_pointer_to_offset(begin, end));
}

static bool is_quoted(const char *text, const char *place)
{
    while (text < place) {
        const bool is_quote = *text == '"' || *text == '\'';
        text = is_quote ? skip_quoted(text) : g_utf8_next_char(text);
        // The skip went from before the place to it or past it, so the place lies in the quoted
        // text. The place right behind the closing quote counts as quoted too.
        if (is_quote && text >= place)
            return true;
    }
    return false;
}

bool reference_may_follow(const char *text, int cursor)
{
    if (cursor == 0)
        return true;
    const char *place = g_utf8_offset_to_pointer(text, cursor);
    const char before = *g_utf8_prev_char(place);
    // A zero byte must be ruled out first, because strchr also finds the terminating zero. In
    // "=A1+" a reference may follow at 4, behind the plus, but in "=A1" not at 3, behind the
    // digit.
    return before &&
           (strchr(" \n!&(*+-/:<=>^", before) || before == format_get_arg_sep() || before == format_get_col_sep()) &&
           !is_quoted(text, place);
}

bool reference_is_missing(const char *text, int cursor)
{
    const char *place = g_utf8_offset_to_pointer(text, cursor), *next = place + strspn(place, " \n");
    // Blanks before the cursor are passed over to judge by what stands in front of them. They have
    // one byte each, so the character count can fall in step with the pointer.
    for (; place > text && strchr(" \n", place[-1]); --place)
        --cursor;
    // Something is missing when no operand follows either. "=SUM( " at 6 goes back to the
    // parenthesis and finds nothing behind: true. "=+B1" at 2 has a word next: false.
    return reference_may_follow(text, cursor) && !text_is_in_word(next) && (!*next || !strchr("$\"'({#", *next));
}

// ---- Changing it

bool reference_span_pick(ReferenceSpan *span, Sheet *picked_sheet, const Range *range, QdlExprEntryFlags flags,
                         Sheet *sheet)
{
    RangeRef &ref = span->ref;
    // A corner without a sheet stands on the one given as `without`: for the first corner that is
    // the sheet of the formula, for the second the sheet of the first.
    const auto stands_on = [&](const CellRef &corner, Sheet *without) { return corner.sheet ? corner.sheet : without; };
    // The same cells on the same sheet count as no change, so the caller can leave the text as the
    // user wrote it.
    if (span->is_valid && ref.a.col == range->start.col && ref.a.row == range->start.row &&
        ref.b.col == range->end.col && ref.b.row == range->end.row && stands_on(ref.a, sheet) == picked_sheet &&
        stands_on(ref.b, picked_sheet) == picked_sheet)
        return false;
    ref.a.col = range->start.col;
    ref.a.row = range->start.row;
    ref.b.col = range->end.col;
    ref.b.row = range->end.row;
    // The sheet is left out just when it is the formula's own and the flags permit that. The
    // second corner then follows the first.
    ref.a.sheet = picked_sheet == sheet && (flags & QDL_EE_SHEET_OPTIONAL) ? nullptr : picked_sheet;
    ref.b.sheet = nullptr;
    span->is_valid = true;
    return true;
}

bool reference_span_cycle(ReferenceSpan *span, QdlExprEntryFlags flags)
{
    CellRef &a = span->ref.a, &b = span->ref.b;
    // Taken before anything is written: the new row setting depends on the old column setting. The
    // second corner is given the same as the first, even if they differed before.
    const bool col = a.col_relative, row = a.row_relative;
    const bool fixed_col = flags & QDL_EE_ABS_COL, fixed_row = flags & QDL_EE_ABS_ROW;
    if (fixed_col && fixed_row)
        return false;
    if (!fixed_col)
        a.col_relative = b.col_relative = !col;
    // With both parts free, the four forms come round in turn: A1, $A$1, A$1, $A1 and A1 again.
    // From $A$1, the column becomes relative and the row stays absolute, as both were equal. With
    // the column fixed, the row simply alternates.
    if (!fixed_row)
        a.row_relative = b.row_relative = fixed_col ? !row : row != col;
    return true;
}

// ---- Writing it

RangeRef reference_span_written(const ReferenceSpan *span, QdlExprEntryFlags flags, Sheet *sheet)
{
    // Works on a copy, so the span keeps the cells that were picked and can be written again under
    // other flags.
    RangeRef ref = span->ref;
    if (flags & QDL_EE_FULL_ROW) {
        ref.a.col = 0;
        ref.b.col = LAST_COL;
    }
    if (flags & QDL_EE_FULL_COL) {
        ref.a.row = 0;
        ref.b.row = LAST_ROW;
    }
    const Sheet *on = ref.a.sheet ? ref.a.sheet : sheet;
    if (!(flags & (QDL_EE_FULL_ROW | QDL_EE_FULL_COL)) && IS_SHEET(on)) {
        // The corners may be in either order, but a merged area is looked up by its top left cell.
        const CellPos corner = {std::min(ref.a.col, ref.b.col), std::min(ref.a.row, ref.b.row)};
        const CellPos end = {std::max(ref.a.col, ref.b.col), std::max(ref.a.row, ref.b.row)};
        // A range that is exactly one merged area is written as its corner: if B2:C3 is merged, it
        // becomes B2. A larger range that merely starts with such an area stays whole.
        if (const Range *merged = sheet_merge_is_corner(on, &corner); merged && merged->end == end) {
            ref.a.col = ref.b.col = corner.col;
            ref.a.row = ref.b.row = corner.row;
        }
    }
    // Where the flags don't make the sheet optional, a reference to the formula's own sheet names
    // it as well.
    if (!ref.a.sheet && !(flags & QDL_EE_SHEET_OPTIONAL))
        ref.a.sheet = sheet;
    return ref;
}

std::string reference_span_text(const ReferenceSpan *span, QdlExprEntryFlags flags, Sheet *sheet)
{
    const RangeRef ref = reference_span_written(span, flags, sheet);
    ParsePos pp;
    parse_pos_init_sheet(&pp, sheet);
    std::string text;
    rangeref_as_string(text, qdl_expr_conventions_default, &ref, &pp);
    return text;
}
