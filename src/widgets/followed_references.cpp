/*
 * Keeps the references in a text that is being edited on their cells. `read` gives those it can
 * follow a FollowedRange, whose callback ends in `follow`. That asks `text_now` how each reads by
 * now, brings the records up to date and hands the differences to the owner's `Replace`, for which
 * `write` can apply them to a string. Positions are counted in characters, not bytes.
 */
#include "widgets/followed_references.h"

#include "core/formula/reference_text.h"
#include "core/sheet/sheet.h"

#include <ranges>

// Works from the last change to the first, because a replacement moves only what stands behind it.
// The pointers are found anew each time, since `replace` may move the string's memory.
void FollowedReferences::write(std::string &text, const std::vector<Change> &changes)
{
    for (const auto &[start, end, reference] : std::views::reverse(changes)) {
        const char *from = g_utf8_offset_to_pointer(text.c_str(), start);
        const char *to = g_utf8_offset_to_pointer(from, end - start);
        text.replace(size_t(from - text.c_str()), size_t(to - from), reference);
    }
}

void FollowedReferences::read(const char *text, QdlExprEntryFlags flags, Sheet *sheet, const Replace &replace)
{
    references.clear();
    for (const FoundReference &found : references_in(text, flags, sheet)) {
        const auto &[a, b] = found.ref;
        if (b.sheet && b.sheet != a.sheet) // cells that move on one of several sheets leave it as it is
            continue;
        Range cells = {{a.col, a.row}, {b.col, b.row}};
        range_normalize(&cells);
        // The callback knows its record by index: a pointer would dangle when the vector grows.
        const size_t index = references.size();
        references.push_back({found, std::make_unique<FollowedRange>(a.sheet ? a.sheet : sheet, cells,
                                                                     [=, this] { follow(index, sheet, replace); })});
    }
}

// As it reads where its cells are now. The record then refers to that place: its text has to follow.
std::string FollowedReferences::text_now(Followed &reference, Sheet *sheet)
{
    RangeRef &ref = reference.found.ref;
    const auto cells = IS_SHEET(sheet) ? reference.cells->get() : std::nullopt;
    const bool was_lost = std::exchange(reference.is_lost, !cells);
    if (!cells)
        return value_error_name(ERROR_REF, true);
    const Range before = {{ref.a.col, ref.a.row}, {ref.b.col, ref.b.row}};
    // An untouched reference keeps its text. One that was lost has the error as its text, so it is
    // written anew even if its place is the same.
    if (!was_lost && !ref.a.sheet && cells->sheet == sheet && cells->range == before)
        return reference.found.text;
    if (cells->sheet != (ref.a.sheet ? ref.a.sheet : sheet))
        ref.a.sheet = cells->sheet;
    ref.b.sheet = nullptr;
    ref.a.col = cells->range.start.col;
    ref.a.row = cells->range.start.row;
    ref.b.col = cells->range.end.col;
    ref.b.row = cells->range.end.row;
    ParsePos pp;
    std::string text;
    rangeref_as_string(text, qdl_expr_conventions_default, &ref, parse_pos_init_sheet(&pp, sheet));
    return text;
}

// Whichever is told first changes them all: each change of a long text takes its time.
void FollowedReferences::follow(size_t index, Sheet *sheet, const Replace &replace)
{
    const std::string own_text = text_now(references[index], sheet);
    if (own_text == references[index].found.text)
        return;
    std::vector<Change> changes;
    int longer = 0;
    for (Followed &reference : references) {
        FoundReference &found = reference.found;
        const int start = found.start, end = found.end;
        // In "A9+A9" with a row inserted above, the changes are 0 to 2 and 3 to 5; the records
        // move to 0 to 3 and 4 to 7.
        found.start += longer;
        // A second `text_now` for the same reference could return the old text, as the first has
        // already moved its record.
        std::string text = &reference == &references[index] ? own_text : text_now(reference, sheet);
        if (text != found.text) {
            longer += int(g_utf8_strlen(text.c_str(), -1)) - (end - start);
            found.text = text;
            changes.push_back({start, end, std::move(text)});
        }
        found.end = end + longer;
    }
    replace(changes);
}
