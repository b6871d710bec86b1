#include "core/style/table_lines.h"

#include "core/style/border.h"

#include <algorithm>
#include <array>

static constexpr std::array sides = {MSTYLE_BORDER_TOP, MSTYLE_BORDER_BOTTOM, MSTYLE_BORDER_LEFT, MSTYLE_BORDER_RIGHT};

static bool has_line(const QdlStyle *style, MStyleElementType side)
{
    const StyleBorder *line = mstyle_get_border(style, side);
    return line && line != style_border_none();
}

bool style_is_framed(const QdlStyle *style)
{
    return std::ranges::any_of(sides, [&](MStyleElementType side) { return has_line(style, side); });
}

// Changes the parts of a range whose style is such a one.
static void change_where(Sheet *sheet, const Range &range, const OwnedStyle &change, auto &&is_meant)
{
    std::vector<Range> parts;
    sheet_style_each_piece(sheet, &range, [&](const QdlStyle *style, const Range &piece) {
        if (Range part; is_meant(style) && range_intersection(&part, &piece, &range))
            parts.push_back(part);
    });
    for (const Range &part : parts)
        sheet_style_apply_range(sheet, &part, mstyle_ref(change.get()));
}

EdgeLines::EdgeLines(Sheet *sheet, const Range &target) : sheet(sheet)
{
    const auto &[start, end] = target;
    const Range edges[] = {{start, {end.col, start.row}},
                           {{start.col, end.row}, end},
                           {start, {start.col, end.row}},
                           {{end.col, start.row}, end}}; // in the order of the sides
    for (size_t i = 0; i < sides.size(); ++i)
        sheet_style_each_piece(sheet, &edges[i], [&](const QdlStyle *style, const Range &piece) {
            if (!has_line(style, sides[i]))
                return;
            lines.push_back({piece, sides[i], OwnedStyle(mstyle_new())});
            range_intersection(&lines.back().cells, &piece, &edges[i]);
            mstyle_set_border(lines.back().style.get(), sides[i], style_border_ref(mstyle_get_border(style, sides[i])));
        });
}

void EdgeLines::keep() const
{
    for (const Line &line : lines)
        change_where(sheet, line.cells, line.style,
                     [&](const QdlStyle *style) { return style_is_framed(style) && !has_line(style, line.side); });
}

StyleList sheet_framed_parts(Sheet *sheet, const Range &range)
{
    StyleList parts = sheet_style_get_list(sheet, &range);
    std::erase_if(parts, [](const StyleRegion &part) { return !style_is_framed(part.style.get()); });
    return parts;
}

void sheet_lines_restore(Sheet *sheet, const Range &range, const StyleList &before)
{
    for (const auto &[cells, style] : before) {
        Range place = cells;
        range_translate(&place, range.start.col, range.start.row);
        const OwnedStyle lines(mstyle_new());
        for (const MStyleElementType side : sides)
            mstyle_set_border(lines.get(), side, style_border_ref(mstyle_get_border(style.get(), side)));
        change_where(sheet, place, lines, [&](const QdlStyle *now) {
            return std::ranges::any_of(sides, [&](MStyleElementType side) {
                return mstyle_get_border(now, side) != mstyle_get_border(style.get(), side);
            });
        });
    }
}
