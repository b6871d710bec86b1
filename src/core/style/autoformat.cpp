/*
 * Lays the styles of a template over a table of cells, either in a sheet or in a small table kept
 * for lookups. Both ways go through calculate: members_in_use drops the edges that are switched
 * off, member_range turns each remaining member into rows and columns, and the callback receives
 * each style with its place. Later members cover earlier ones, so their order matters. filtered
 * then strips what the template's switches exclude. Tables that are too small can be found
 * beforehand with format_template_check_valid; applying doesn't test for it.
 */
#include "core/style/autoformat.h"

#include "base/places.h"
#include "base/text.h"
#include "core/io/cmd_context.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_update.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <functional>

FormatTemplate *format_template_new()
{
    auto *ft = new FormatTemplate;
    ft->author = qdl_get_real_name();
    ft->name = _("Name");
    return ft;
}

FormatTemplate *format_template_clone(const FormatTemplate *ft)
{
    g_return_val_if_fail(ft != nullptr, nullptr);
    auto *clone = new FormatTemplate(*ft);
    // The copied lookup table isn't relied on: the clone's first format_template_get_style
    // computes it anew.
    clone->invalidate_hash = true;
    return clone;
}

void format_template_free(FormatTemplate *ft)
{
    delete ft;
}

// ---- Where the members go

using Axis = FormatColRowInfo TemplateMember::*;

namespace
{
// First and last row, or column.
struct Extent {
    int first, last;
};
} // namespace

// The offset counts from the first line where the gravity is above 0, otherwise from the last. A
// size above 0 is a number of lines; 0 or less stretches the member to the other end and leaves
// that many lines free there. In a table of 0 to 9, offset 1 and size -1 give 1 to 8 with either
// gravity. In a table that is too small, first comes out behind last, which shortfall makes use
// of.
static Extent extent_of(const FormatColRowInfo &info, const Extent &table)
{
    if (info.offset_gravity > 0) {
        const int first = table.first + info.offset;
        return {first, info.size > 0 ? first + info.size - 1 : table.last + info.size};
    }
    const int last = table.last - info.offset;
    return {info.size > 0 ? last - info.size + 1 : table.first - info.size, last};
}

static Range member_range(const TemplateMember &member, const Range &table)
{
    const Extent rows = extent_of(member.row, {table.start.row, table.end.row});
    const Extent cols = extent_of(member.col, {table.start.col, table.end.col});
    return {{cols.first, rows.first}, {cols.last, rows.last}};
}

// Others take the room of an edge that is left out. `at_start`: the first row or column of the table.
static void close_up(std::vector<TemplateMember> &members, const FormatColRowInfo &edge, Axis axis, bool at_start)
{
    // A body with offset 1 and size -1 covers rows 1 to 8 of 0 to 9. Without the top edge its
    // offset becomes 0 and it covers 0 to 8; without the bottom edge too, its size becomes 0 and
    // it reaches 9.
    for (TemplateMember &other : members) {
        FormatColRowInfo &info = other.*axis;
        const bool repeats = other.direction != FREQ_DIRECTION_NONE;
        if (at_start && info.offset_gravity == edge.offset_gravity) {
            if (repeats) {
                other.edge = 0;
                --info.offset;
            } else if (info.offset == 1)
                info.offset = 0;
        } else if (!at_start && info.offset_gravity == -edge.offset_gravity) {
            if (info.size == -edge.size)
                info.size = 0;
            else if (repeats)
                other.edge = 0;
        }
    }
}

// The members without the edges that the template shall not apply.
static std::vector<TemplateMember> members_in_use(const FormatTemplate *ft)
{
    std::vector<TemplateMember> members = ft->members;
    const struct {
        bool in_use;
        Axis axis;
        bool at_start;
    } edges[] = {
        {ft->edge_left, &TemplateMember::col, true},
        {ft->edge_right, &TemplateMember::col, false},
        {ft->edge_top, &TemplateMember::row, true},
        {ft->edge_bottom, &TemplateMember::row, false},
    };
    for (size_t i = 0; i < members.size();) {
        // A copy, because close_up goes over all members in the vector, this one among them, while
        // the edge is still being read.
        const TemplateMember member = members[i];
        bool is_dropped = false;
        for (const auto &edge : edges) {
            const FormatColRowInfo &info = member.*edge.axis;
            // An edge is a member that doesn't repeat, is exactly one line thick and is placed
            // from that side. A corner can be an edge on both axes; then the others close up along
            // each, and it is erased once, after the loop.
            if (edge.in_use || member.direction != FREQ_DIRECTION_NONE || info.size != 1 ||
                (edge.at_start ? info.offset_gravity <= 0 : info.offset_gravity >= 0))
                continue;
            close_up(members, info, edge.axis, edge.at_start);
            is_dropped = true;
        }
        if (is_dropped)
            members.erase(members.begin() + i);
        else
            ++i;
    }
    return members;
}

// Calls `place` with each style and where it goes, in the order in which they cover each other.
static void calculate(const FormatTemplate *ft, const Range &table,
                      const std::function<void(const Range &, const QdlStyle *)> &place)
{
    const auto place_inside = [&](const TemplateMember &member, const Range &r) {
        Range inside;
        // A repeated member may run past the end of the table, and a table that is too small gives
        // ranges that are turned round. Only what lies inside is placed.
        if (range_valid(&r) && range_overlap(&r, &table) && range_intersection(&inside, &r, &table))
            place(inside, member.mstyle.get());
    };
    for (const TemplateMember &member : members_in_use(ft)) {
        Range r = member_range(member, table);
        if (member.direction == FREQ_DIRECTION_NONE) {
            place_inside(member, r);
            continue;
        }
        const bool down = member.direction == FREQ_DIRECTION_VERTICAL;
        const int step = (down ? member.row : member.col).size + member.skip;
        const int end = (down ? table.end.row : table.end.col) - member.edge;
        // A negative repeat goes on until the table ends. With rows 0 to 9, a first row of 1, size
        // 1, skip 1 and edge 1, the step is 2 and the end 8: rows 1, 3, 5 and 7 are placed, and 9
        // is too far. A step below 1 would never get there, so such a member is placed once.
        for (int i = 0; i != member.repeat; ++i) {
            place_inside(member, r);
            range_translate(&r, down ? 0 : step, down ? step : 0);
            if (step < 1 || (down ? r.start.row : r.start.col) > end)
                break;
        }
    }
}

// ---- What is applied

// A style without what the template's switches exclude.
static QdlStyle *filtered(const FormatTemplate *ft, const QdlStyle *mstyle)
{
    const struct {
        bool in_use;
        std::vector<MStyleElementType> elements;
    } groups[] = {
        {ft->number, {MSTYLE_FORMAT}},
        {ft->border,
         {MSTYLE_BORDER_TOP, MSTYLE_BORDER_BOTTOM, MSTYLE_BORDER_LEFT, MSTYLE_BORDER_RIGHT, MSTYLE_BORDER_DIAGONAL,
          MSTYLE_BORDER_REV_DIAGONAL}},
        {ft->font,
         {MSTYLE_FONT_NAME, MSTYLE_FONT_BOLD, MSTYLE_FONT_ITALIC, MSTYLE_FONT_UNDERLINE, MSTYLE_FONT_STRIKETHROUGH,
          MSTYLE_FONT_SIZE, MSTYLE_COLOR_FORE}},
        {ft->patterns, {MSTYLE_COLOR_BACK, MSTYLE_COLOR_PATTERN, MSTYLE_PATTERN}},
        {ft->alignment, {MSTYLE_ALIGN_V, MSTYLE_ALIGN_H}},
    };
    // The template keeps its own style whole, so a switch that is turned on again brings its
    // elements back.
    QdlStyle *result = mstyle_copy(mstyle);
    for (const auto &group : groups)
        if (!group.in_use)
            for (const MStyleElementType t : group.elements)
                mstyle_unset_element(result, t);
    return result;
}

// How much room is missing, or -1.
static CellPos shortfall(const FormatTemplate *ft, const Range &table)
{
    CellPos missing = {-1, -1};
    // Only stretched members can come out turned round. With offset 1 and size -1, a table of one
    // row gives 1 to -1, so 2 rows are missing and 3 are needed. All members count here, so the
    // least size is the same whichever edges are switched off.
    for (const TemplateMember &member : ft->members) {
        const Range r = member_range(member, table);
        missing.row = std::max(missing.row, r.start.row - r.end.row);
        missing.col = std::max(missing.col, r.start.col - r.end.col);
    }
    return {missing.col > 0 ? missing.col : -1, missing.row > 0 ? missing.row : -1};
}

const QdlStyle *format_template_get_style(FormatTemplate *ft, int row, int col)
{
    g_return_val_if_fail(ft != nullptr, nullptr);
    // Whoever changes the template has to set this flag, or the old styles are still returned. If
    // the template is too large for its dimension, the table stays empty, and each lookup gives
    // null until the flag is set again.
    if (ft->invalidate_hash) {
        ft->invalidate_hash = false;
        ft->table.clear();
        const CellPos missing = shortfall(ft, ft->dimension);
        if (missing.row > 0 || missing.col > 0)
            g_warning("Template %s is too large, hash can't be calculated", ft->name.c_str());
        else {
            const StyleRef standard(mstyle_new_default());
            calculate(ft, ft->dimension, [&](const Range &r, const QdlStyle *mstyle) {
                const OwnedStyle own(filtered(ft, mstyle));
                for (int in_row = r.start.row; in_row <= r.end.row; ++in_row)
                    for (int in_col = r.start.col; in_col <= r.end.col; ++in_col) {
                        // The first member to reach a cell starts from the standard style. For
                        // later ones try_emplace leaves the entry as it is, so they merge onto
                        // what is there.
                        StyleRef &style =
                            ft->table.try_emplace(in_row * SHEET_MAX_COLS + in_col, standard).first->second;
                        style = StyleRef(mstyle_copy_merge(style.get(), own.get()));
                    }
            });
        }
    }
    // The style belongs to the table and may go when that is computed anew. A cell that no member
    // covers has none.
    const auto found = ft->table.find(row * SHEET_MAX_COLS + col);
    return found == ft->table.end() ? nullptr : found->second.get();
}

bool format_template_check_valid(const FormatTemplate *ft, const std::vector<Range> &regions, QdlCmdContext *cc)
{
    g_return_val_if_fail(cc != nullptr, false);
    // The first region that is too small ends the check, so at most one error is reported.
    for (const Range &region : regions) {
        const CellPos missing = shortfall(ft, region);
        const int rows = range_height(&region) + missing.row, cols = range_width(&region) + missing.col;
        std::string error;
        if (missing.row > 0 && missing.col > 0)
            error = text_printf(_("The target region is too small.  It should be at least %d rows by %d columns"), rows,
                                cols);
        else if (missing.col > 0)
            error = text_printf(_("The target region is too small.  It should be at least %d columns wide"), cols);
        else if (missing.row > 0)
            error = text_printf(_("The target region is too small.  It should be at least %d rows high"), rows);
        else
            continue;
        qdl_cmd_context_error_system(cc, error.c_str());
        return false;
    }
    return true;
}

void format_template_apply_to_rows(const FormatTemplate *ft, Sheet *sheet, int first_col, int last_col,
                                   const ColRowIndexList &rows)
{
    g_return_if_fail(ft != nullptr);
    const Range table = {{first_col, 0}, {last_col, rows_count(rows) - 1}};
    calculate(ft, table, [&](const Range &r, const QdlStyle *mstyle) {
        // The table's rows are counted through the list, whatever gaps it has, so that stripes
        // alternate evenly over the listed rows. With sheet rows 2 to 4 and 8 to 9, the table has
        // rows 0 to 4, and its rows 2 and 3 are the sheet's 4 and 8, styled as two parts.
        for (const auto &[first, last] : rows_slice(rows, r.start.row, range_height(&r))) {
            const Range part = {{r.start.col, first}, {r.end.col, last}};
            sheet_apply_style(sheet, &part, filtered(ft, mstyle));
        }
    });
}

void format_template_apply_to_sheet_regions(const FormatTemplate *ft, Sheet *sheet, const std::vector<Range> &regions)
{
    // Each region is a table of its own, with its own edges and stripes.
    for (const auto &[start, end] : regions)
        format_template_apply_to_rows(ft, sheet, start.col, end.col, {{start.row, end.row}});
}
