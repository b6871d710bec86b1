/*
 * Keeps the styles of a sheet's cells: a table holds one record for each distinct style, and a
 * tree of bands says where each applies. Writes clip their range, let a Replacement turn old
 * styles into new ones through sheet_style_find, and run apply, which cuts bands at the range's
 * edges and joins them where they become alike. Reads walk the same tree by cell or by piece.
 * style_list joins pieces into regions relative to the range's corner, and moves write these back
 * elsewhere. sheet_style_init has to come first and sheet_style_shutdown last.
 */
#include "core/style/sheet_style.h"

#include "base/record_pool.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/sheet.h"
#include "core/style/hyperlink.h"
#include "core/style/validation.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

// The styles hang on a tree. A tile is a rectangle of the sheet cut into 4 bands of columns or into 16 bands of rows,
// and each band holds a style or is cut again. The bands of a tile never all hold the same style, so that uniform areas
// are a single band of the tree, however they came about. Four cuts of columns and four of rows lead down to one cell.
// A whole column or row is then a handful of tiles, and the dearest sheet, in which no two neighbours are alike, takes
// eleven bytes a cell.

namespace
{

struct Tile;

// A band: a style with one link, or a tile. Pointers to records are even, which leaves their lowest bits to say what
// they lead to.
class Band {
public:
    // The value sits in the two lowest bits of the pointer. STYLE is 0, so a plain style pointer
    // is already a valid band, while tiles have to lie at multiples of 4.
    enum Kind : uintptr_t { STYLE, COLS, ROWS };

    Band() = default;
    Band(QdlStyle *style) : bits(reinterpret_cast<uintptr_t>(style)) {}
    Band(Kind kind, Band *bands) : bits(reinterpret_cast<uintptr_t>(bands) | kind) {}

    Kind kind() const { return Kind(bits & 3); }
    // Null for a tile, which tells the walks below to go deeper. A band of zero bits gives null
    // too, so the root needs a style before anything walks it.
    QdlStyle *style() const { return kind() == STYLE ? reinterpret_cast<QdlStyle *>(bits) : nullptr; }
    Band *bands() const { return reinterpret_cast<Band *>(bits & ~uintptr_t(3)); }
    int count() const { return kind() == COLS ? 4 : 16; }
    bool operator==(const Band &) const = default;

private:
    uintptr_t bits = 0;
};

// The rectangle of a band: 4^col_cuts columns by 16^row_cuts rows.
struct Place {
    // The defaults describe the root: 1 << 8 = 256 columns by 1 << 16 = 65536 rows.
    int col = 0, row = 0;
    int col_cuts = 4, row_cuts = 4;

    int width() const { return 1 << 2 * col_cuts; }
    int height() const { return 1 << 4 * row_cuts; }
    // The number of cuts goes down first, so that the offset counts in inner bands: from the root,
    // band 2 of COLS starts at column 2 << 6 = 128 and is 64 wide.
    Place band(Band::Kind kind, int i) const
    {
        Place place = *this;
        if (kind == Band::COLS)
            place.col += i << 2 * --place.col_cuts;
        else
            place.row += i << 4 * --place.row_cuts;
        return place;
    }
};

// Hash and equality go by content, so a record must not change in what they look at while it is in
// the table.
struct StyleHash {
    size_t operator()(const QdlStyle *style) const { return mstyle_hash(style); }
};
struct StyleEqual {
    bool operator()(const QdlStyle *a, const QdlStyle *b) const { return mstyle_equal(a, b); }
};

} // namespace

struct SheetStyleData {
    std::unordered_set<QdlStyle *, StyleHash, StyleEqual> styles; // one record for each distinct one; no link
    Band root;
    QdlStyle *default_style; // with a link
    OwnedColor auto_pattern_color;
};

// The part of a range that lies on the sheet; not valid when there is none. Null means the whole sheet.
static Range on_sheet(const Range *range)
{
    if (!range)
        return whole_sheet;
    return {{std::max(range->start.col, 0), std::max(range->start.row, 0)},
            {std::min(range->end.col, SHEET_MAX_COLS - 1), std::min(range->end.row, SHEET_MAX_ROWS - 1)}};
}

// Shared by all sheets, while there are any.
static int live_storages;
static QdlMemChunk *col_tiles, *row_tiles;

// ---- The tree

static QdlMemChunk *tile_pool(Band::Kind kind)
{
    return kind == Band::COLS ? col_tiles : row_tiles;
}

// Cuts a uniform band; the pieces take its style.
static void cut(Band &band, Band::Kind kind)
{
    QdlStyle *style = band.style();
    auto *bands = static_cast<Band *>(qdl_mem_chunk_alloc(tile_pool(kind)));
    band = Band(kind, bands);
    std::fill_n(bands, band.count(), Band(style));
    // The link of the former band serves one piece, so 4 pieces need 3 more and 16 need 15.
    mstyle_link_multiple(style, band.count() - 1);
}

static void release(Band band)
{
    // Unlinks the styles below the band, then frees its tile, which has to last until its bands
    // have been read. The caller's own band still leads there afterwards and must be overwritten
    // or dropped.
    if (QdlStyle *style = band.style()) {
        mstyle_unlink(style);
        return;
    }
    std::for_each_n(band.bands(), band.count(), release);
    qdl_mem_chunk_free(tile_pool(band.kind()), band.bands());
}

static void set_style(Band &band, QdlStyle *style)
{
    const Band old = band;
    // Linked before the old band goes: when apply joins a tile, the links of `style` may all be in
    // that tile.
    mstyle_link(style);
    band = style;
    release(old);
}

static QdlStyle *style_at(Band band, int col, int row)
{
    // Each step takes the next two bits of the column or the next four of the row, the highest
    // first. Column 27 is 00 01 10 11 in binary, so its column cuts lead through bands 0, 1, 2 and
    // 3.
    for (Place place; !band.style();)
        band = band.bands()[band.kind() == Band::COLS ? col >> 2 * --place.col_cuts & 3
                                                      : row >> 4 * --place.row_cuts & 15];
    return band.style();
}

// Calls `func` with the index and the place of each band that a range meets, from the left and from the top.
template <class Func>
static void each_band(Band::Kind kind, const Place &place, const Range &range, Func func)
{
    const Place first = place.band(kind, 0);
    const bool cols = kind == Band::COLS;
    const int size = cols ? first.width() : first.height(), corner = cols ? place.col : place.row;
    // Both ends are relative to the tile, and the loop clips them to its bands. At the root,
    // columns 70 to 130 with a size of 64 give bands 1 and 2. The range must meet the tile:
    // division rounds towards zero, so an end slightly before the tile would still give band 0.
    const int from = (cols ? range.start.col : range.start.row) - corner;
    const int to = (cols ? range.end.col : range.end.row) - corner;
    for (int i = std::max(0, from / size); i <= std::min(cols ? 3 : 15, to / size); ++i)
        func(i, place.band(kind, i));
}

// Calls `func` with each style that the range meets and the whole rectangle that it fills.
template <class Func>
static void each_piece(Band band, const Place &place, const Range &range, const Func &func)
{
    // The rectangle isn't clipped and may reach beyond the range; callers that care intersect it
    // themselves.
    if (QdlStyle *style = band.style())
        func(style, Range{{place.col, place.row}, {place.col + place.width() - 1, place.row + place.height() - 1}});
    else
        each_band(band.kind(), place, range,
                  [&](int i, const Place &inner) { each_piece(band.bands()[i], inner, range, func); });
}

// What one operation does to the styles that it meets.
namespace
{
class Replacement {
public:
    // Either every style becomes `style`, or `pstyle` is merged over each. Takes over the reference.
    Replacement(Sheet *sheet, QdlStyle *style, QdlStyle *pstyle)
        : sheet(sheet), complete(style ? sheet_style_find(sheet, style) : nullptr), partial(pstyle)
    {
    }
    ~Replacement()
    {
        if (complete)
            mstyle_unlink(complete);
        for (const auto &[old, merged] : merged_styles) {
            mstyle_unlink(old);
            mstyle_unlink(merged);
        }
    }
    Replacement(const Replacement &) = delete;

    // Only in this case may of() be called with null, as apply does for a whole tile.
    bool is_complete() const { return complete; }
    QdlStyle *of(QdlStyle *old)
    {
        if (complete)
            return complete;
        // Each distinct style is merged once, however many bands hold it, and later calls get the
        // same record.
        QdlStyle *&merged = merged_styles[old];
        if (!merged) {
            merged = sheet_style_find(sheet, mstyle_copy_merge(old, partial.get()));
            // The link keeps `old` alive as a key while apply releases bands. Otherwise its memory
            // could go to another style, which would then find the wrong entry here.
            mstyle_link(old);
        }
        return merged;
    }

private:
    Sheet *sheet;
    QdlStyle *complete; // with a link
    OwnedStyle partial;
    std::unordered_map<QdlStyle *, QdlStyle *> merged_styles; // with a link on both
};
} // namespace

// The range meets the band's place.
static void apply(Band &band, const Place &place, const Range &range, Replacement &replacement)
{
    // A band one column wide that the range meets is always covered in that direction, likewise
    // one a single row high. So nothing is cut below one cell.
    const bool all_cols = range.start.col <= place.col && range.end.col >= place.col + place.width() - 1;
    const bool all_rows = range.start.row <= place.row && range.end.row >= place.row + place.height() - 1;
    if (QdlStyle *old = band.style()) {
        // Nothing is cut where the style stays the same, so writing a style over itself leaves the
        // tree as it is.
        QdlStyle *style = replacement.of(old);
        if (style == old)
            return;
        if (all_cols && all_rows)
            return set_style(band, style);
        // Columns are cut first unless the range covers them all. A whole column thus takes four
        // cuts, 256 to 64, 16, 4 and 1, and none of rows; a single cell in a uniform sheet takes
        // four of each.
        cut(band, all_cols ? Band::ROWS : Band::COLS);
    } else if (all_cols && all_rows && replacement.is_complete())
        return set_style(band, replacement.of(nullptr));

    // A tile that is already there keeps its direction, whichever suits the range. With a partial
    // style even a wholly covered tile is walked, because its styles merge to different results.
    Band *bands = band.bands();
    each_band(band.kind(), place, range,
              [&](int i, const Place &inner) { apply(bands[i], inner, range, replacement); });
    // Keeps the rule that a tile never holds one style throughout. The inner calls have already
    // joined their own tiles, so a change that makes a large area uniform folds up level by level.
    if (bands->style() && std::all_of(bands + 1, bands + band.count(), [&](Band other) { return other == *bands; }))
        set_style(band, bands->style());
}

// ---- Beginning and end

void sheet_style_init(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    if (live_storages++ == 0) {
        col_tiles = qdl_mem_chunk_new("column tile pool", 4 * sizeof(Band), 16256);
        row_tiles = qdl_mem_chunk_new("row tile pool", 16 * sizeof(Band), 16256);
    }
    const OwnedColor automatic(style_color_auto_pattern());
    // The sheet gets a copy of the shared colour, because sheet_style_set_auto_pattern_color
    // writes into the record. The copy takes over the count of the original too, hence the 1
    // below.
    sheet->style_data = new SheetStyleData{{}, {}, nullptr, OwnedColor(new StyleColor(*automatic))};
    sheet->style_data->auto_pattern_color->ref_count = 1;
    // Needs style_data in place, since sheet_style_find looks in its table. The link that comes
    // back belongs to default_style; the root takes a second one.
    sheet->style_data->default_style = sheet_style_find(sheet, mstyle_new_default());
    mstyle_link(sheet->style_data->default_style);
    sheet->style_data->root = sheet->style_data->default_style;
}

void sheet_style_shutdown(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(sheet->style_data != nullptr);
    // The links of the tree and of default_style go while the table still exists, because
    // sheet_style_unlink erases from it. What is left in it then is linked from elsewhere.
    release(sheet->style_data->root);
    mstyle_unlink(sheet->style_data->default_style);
    if (const size_t left = sheet->style_data->styles.size())
        g_warning("%zu styles are still linked to a sheet that goes away.", left);
    delete std::exchange(sheet->style_data, nullptr);
    if (--live_storages == 0) {
        qdl_mem_chunk_destroy(std::exchange(col_tiles, nullptr), false);
        qdl_mem_chunk_destroy(std::exchange(row_tiles, nullptr), false);
    }
}

// ---- The table of styles

QdlStyle *sheet_style_find(Sheet *sheet, QdlStyle *style)
{
    // Takes over the caller's reference and returns a record with a new link. The colours are
    // fitted to the sheet before the search, as they can decide which record is equal.
    style = mstyle_with_sheet_colors(style, sheet);
    auto &styles = sheet->style_data->styles;
    if (const auto found = styles.find(style); found != styles.end()) {
        mstyle_link(*found);
        // An equal record is there already, so the caller's is dropped and must not be used after
        // the call; only the returned one counts.
        mstyle_unref(style);
        return *found;
    }
    return *styles.insert(mstyle_link_sheet(style, sheet)).first;
}

void sheet_style_unlink(Sheet *sheet, QdlStyle *style)
{
    // The search goes by content, so the style must still be whole when this is called.
    sheet->style_data->styles.erase(style);
}

void sheet_style_foreach(const Sheet *sheet, const std::function<void(QdlStyle *)> &func)
{
    // `func` must not add or remove styles, as that can invalidate the loop's iterator.
    for (QdlStyle *style : sheet->style_data->styles)
        func(style);
}

QdlStyle *sheet_style_default(const Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    // The caller owns this reference and can hand it straight to sheet_style_set_range, which
    // takes it over.
    return mstyle_ref(sheet->style_data->default_style);
}

// ---- Reading and writing

const QdlStyle *sheet_style_get(const Sheet *sheet, int col, int row)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(col >= 0 && col < SHEET_MAX_COLS, nullptr);
    g_return_val_if_fail(row >= 0 && row < SHEET_MAX_ROWS, nullptr);
    // No reference is added: the pointer is good only as long as the style stays linked or
    // referenced elsewhere, so take one before writing to the sheet.
    return style_at(sheet->style_data->root, col, row);
}

void sheet_style_each_piece(const Sheet *sheet, const Range *range,
                            const std::function<void(const QdlStyle *, const Range &)> &func)
{
    g_return_if_fail(IS_SHEET(sheet));
    // `func` must not write styles to this sheet, because apply can free the tiles that the walk
    // is in.
    if (const Range r = on_sheet(range); range_valid(&r))
        each_piece(sheet->style_data->root, {}, r, func);
}

static void replace(Sheet *sheet, const Range *range, Replacement &&replacement)
{
    const Range r = on_sheet(range);
    if (!range_valid(&r))
        return;
    bool has_new_formats = false; // results look like what they are made of
    // Looks at the old styles before apply overwrites them. The results of of() are kept, so apply
    // doesn't merge again.
    each_piece(sheet->style_data->root, {}, r, [&](QdlStyle *old, const Range &) {
        has_new_formats = has_new_formats || mstyle_get_format(old) != mstyle_get_format(replacement.of(old));
    });
    apply(sheet->style_data->root, {}, r, replacement);
    // Comes after apply, so that the readers find the new formats.
    if (has_new_formats)
        sheet_readers_look_again(sheet, r);
}

void sheet_style_set_pos(Sheet *sheet, int col, int row, QdlStyle *style)
{
    // Owns the caller's reference, so that the early returns drop it too; release() then passes it
    // to the Replacement.
    OwnedStyle own(style);
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(col >= 0 && col < SHEET_MAX_COLS);
    g_return_if_fail(row >= 0 && row < SHEET_MAX_ROWS);
    const Range here = {{col, row}, {col, row}};
    replace(sheet, &here, {sheet, own.release(), nullptr});
}

void sheet_style_set_range(Sheet *sheet, const Range *range, QdlStyle *style)
{
    OwnedStyle own(style);
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(range != nullptr);
    replace(sheet, range, {sheet, own.release(), nullptr});
}

void sheet_style_apply_range(Sheet *sheet, const Range *range, QdlStyle *pstyle)
{
    OwnedStyle own(pstyle);
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(range != nullptr);
    // An empty style would change nothing, so the walk is spared and `own` drops it.
    if (!mstyle_empty(own.get()))
        replace(sheet, range, {sheet, nullptr, own.release()});
}

void sheet_style_apply_border(Sheet *sheet, const Range *range, StyleBorder *const *borders)
{
    g_return_if_fail(range != nullptr);
    if (!borders)
        return;
    const auto [sc, sr] = range->start;
    const auto [ec, er] = range->end;
    // Two cells share the line between them: where one gets it, the other's side becomes empty.
    const struct {
        // For rows 2 to 5, STYLE_BORDER_HORIZ sets the top of rows 3 to 5 and empties the bottom
        // of rows 2 to 4. The outer lines empty the facing side of cells just outside the range.
        // Diagonals have no neighbour.
        StyleBorderLocation line;
        MStyleElementType side;
        Range cells;
        MStyleElementType opposite;
        Range neighbours;
    } lines[] = {
        {STYLE_BORDER_TOP, MSTYLE_BORDER_TOP, {{sc, sr}, {ec, sr}}, MSTYLE_BORDER_BOTTOM, {{sc, sr - 1}, {ec, sr - 1}}},
        {STYLE_BORDER_BOTTOM,
         MSTYLE_BORDER_BOTTOM,
         {{sc, er}, {ec, er}},
         MSTYLE_BORDER_TOP,
         {{sc, er + 1}, {ec, er + 1}}},
        {STYLE_BORDER_LEFT,
         MSTYLE_BORDER_LEFT,
         {{sc, sr}, {sc, er}},
         MSTYLE_BORDER_RIGHT,
         {{sc - 1, sr}, {sc - 1, er}}},
        {STYLE_BORDER_RIGHT,
         MSTYLE_BORDER_RIGHT,
         {{ec, sr}, {ec, er}},
         MSTYLE_BORDER_LEFT,
         {{ec + 1, sr}, {ec + 1, er}}},
        {STYLE_BORDER_HORIZ,
         MSTYLE_BORDER_TOP,
         {{sc, sr + 1}, {ec, er}},
         MSTYLE_BORDER_BOTTOM,
         {{sc, sr}, {ec, er - 1}}},
        {STYLE_BORDER_VERT,
         MSTYLE_BORDER_LEFT,
         {{sc + 1, sr}, {ec, er}},
         MSTYLE_BORDER_RIGHT,
         {{sc, sr}, {ec - 1, er}}},
        {STYLE_BORDER_DIAG, MSTYLE_BORDER_DIAGONAL, *range, MSTYLE_ELEMENT_UNSET, {}},
        {STYLE_BORDER_REV_DIAG, MSTYLE_BORDER_REV_DIAGONAL, *range, MSTYLE_ELEMENT_UNSET, {}},
    };
    const auto set = [&](const Range &cells, MStyleElementType side, StyleBorder *border) {
        // The style holds this one side, so merging it leaves the rest of each cell alone. Ranges
        // that don't exist drop out in replace: above row 0 the neighbours clip to rows 0 to -1,
        // and a single row has no inner horizontal line.
        QdlStyle *pstyle = mstyle_new();
        mstyle_set_border(pstyle, side, style_border_ref(border));
        sheet_style_apply_range(sheet, &cells, pstyle);
    };
    for (const auto &line : lines) {
        // A null entry leaves that line as it is; to remove a line the caller passes
        // style_border_none().
        if (!borders[line.line])
            continue;
        set(line.cells, line.side, borders[line.line]);
        if (line.opposite != MSTYLE_ELEMENT_UNSET)
            set(line.neighbours, line.opposite, style_border_none());
    }
}

// ---- Lists of regions

// The pieces that `wanted` accepts, joined where `alike` says so: first downwards, then to the right.
template <class Wanted, class Alike>
static StyleList style_list(const Sheet *sheet, const Range *range, Wanted wanted, Alike alike)
{
    StyleList list;
    // Maps the corner of each region to its index in the list. Positions are relative to the start
    // of the range, as in the result.
    std::unordered_map<int, size_t> by_corner; // the lower right one
    const auto corner = [](int col, int row) { return row * SHEET_MAX_COLS + col; };
    const Range whole = on_sheet(range);

    sheet_style_each_piece(sheet, range, [&](const QdlStyle *style, const Range &piece) {
        if (!wanted(style))
            return;
        Range r;
        range_intersection(&r, &piece, &whole);
        range_translate(&r, -whole.start.col, -whole.start.row);
        // The piece above has always been visited, since a cut of rows is walked from the top, so
        // one pass joins downwards. It must end in the same column, which the key ensures, and
        // start in the same one, which is checked next.
        const auto above = r.start.row ? by_corner.find(corner(r.end.col, r.start.row - 1)) : by_corner.end();
        size_t index = list.size();
        if (above != by_corner.end() && list[above->second].range.start.col == r.start.col &&
            alike(list[above->second].style.get(), style)) {
            index = above->second;
            // The region now ends lower, so its old corner goes and the new one is entered below.
            by_corner.erase(above);
            list[index].range.end.row = r.end.row;
        } else
            list.push_back({r, OwnedStyle(mstyle_ref(style))});
        by_corner[corner(r.end.col, r.end.row)] = index;
    });

    // Runs after all joins downwards, when the heights are final. A region grows to the left, so
    // its own lower right corner stays valid, and it goes on until no neighbour of the same height
    // fits.
    for (StyleRegion &region : list)
        while (region.style && region.range.start.col > 0) {
            const auto left = by_corner.find(corner(region.range.start.col - 1, region.range.end.row));
            if (left == by_corner.end())
                break;
            StyleRegion &neighbour = list[left->second];
            if (neighbour.range.start.row != region.range.start.row ||
                !alike(neighbour.style.get(), region.style.get()))
                break;
            region.range.start.col = neighbour.range.start.col;
            // Marks the neighbour as swallowed. Erasing it at once would shift the indices in
            // by_corner.
            neighbour.style.reset();
            by_corner.erase(left);
        }
    std::erase_if(list, [](const StyleRegion &region) { return !region.style; });
    return list;
}

StyleList sheet_style_get_list(const Sheet *sheet, const Range *range)
{
    g_return_val_if_fail(IS_SHEET(sheet), StyleList());
    // Comparing pointers is enough, because equal styles of a sheet share one record in its table.
    return style_list(
        sheet, range, [](const QdlStyle *) { return true; },
        [](const QdlStyle *a, const QdlStyle *b) { return a == b; });
}

StyleList sheet_style_get_validation_list(const Sheet *sheet, const Range *range)
{
    g_return_val_if_fail(IS_SHEET(sheet), StyleList());
    // Joined regions keep the style of one of their pieces, so only its validation and input
    // message hold for the whole region.
    return style_list(
        sheet, range, [](const QdlStyle *style) { return mstyle_get_validation(style) || mstyle_get_input_msg(style); },
        [](const QdlStyle *a, const QdlStyle *b) {
            return mstyle_get_validation(a) == mstyle_get_validation(b) &&
                   mstyle_get_input_msg(a) == mstyle_get_input_msg(b);
        });
}

SpanUpdateFlags sheet_style_set_list(Sheet *sheet, const CellPos *corner, bool transpose, const StyleList &list)
{
    g_return_val_if_fail(IS_SHEET(sheet), SPAN_UPDATE_NONE);
    g_return_val_if_fail(corner != nullptr, SPAN_UPDATE_NONE);
    SpanUpdateFlags updates = SPAN_UPDATE_NONE;
    for (const StyleRegion &region : list) {
        // The regions count from the corner of the range they were read from, so moving them by
        // `corner` puts them in place.
        Range r = region.range;
        range_translate(&r, corner->col, corner->row);
        if (transpose)
            range_transpose(&r, corner);
        // sheet_style_set_range takes over a reference, and the list keeps its own, so it can be
        // written again elsewhere.
        sheet_style_set_range(sheet, &r, mstyle_ref(region.style.get()));
        updates |= required_updates_for_style(region.style.get());
    }
    return updates;
}

const QdlStyle *style_list_get_style(const StyleList &list, const CellPos *pos)
{
    g_return_val_if_fail(pos != nullptr, nullptr);
    // `pos` is relative to the list's corner, like the regions. The result is borrowed from the
    // list, and null where no region lies.
    const auto found = std::find_if(list.begin(), list.end(), [&](const StyleRegion &region) {
        return range_contains(&region.range, pos->col, pos->row);
    });
    return found == list.end() ? nullptr : found->style.get();
}

// ---- Moves

void sheet_style_relocate(const QdlExprRelocateInfo *rinfo)
{
    g_return_if_fail(rinfo != nullptr);
    // Origin and target may overlap, so the styles are read first, the origin is reset next and
    // the target written last. The list's references keep the styles alive in between.
    const StyleList styles = sheet_style_get_list(rinfo->origin_sheet, &rinfo->origin);
    sheet_style_set_range(rinfo->origin_sheet, &rinfo->origin, sheet_style_default(rinfo->origin_sheet));
    const CellPos corner = {rinfo->origin.start.col + rinfo->col_offset, rinfo->origin.start.row + rinfo->row_offset};
    sheet_style_set_list(rinfo->target_sheet, &corner, false, styles);
}

void sheet_style_shift(Sheet *sheet, const ColRowShift &shift)
{
    Range moved = shift.concerned();
    int &first = shift.is_cols ? moved.start.col : moved.start.row;
    first = std::max(first - 1, 0); // what comes in looks like the column or row before it
    const StyleList styles = sheet_style_get_list(sheet, &moved);
    sheet_style_set_range(sheet, &moved, sheet_style_default(sheet));
    for (const StyleRegion &region : styles) {
        Range r = region.range;
        range_translate(&r, moved.start.col, moved.start.row);
        int &start = shift.is_cols ? r.start.col : r.start.row, &end = shift.is_cols ? r.end.col : r.end.row;
        // Start and end land separately, the end by way of the column or row after it, so a gap
        // that opens goes to the region before it. If 4 lands on 4 and 5 on 7, a region of column
        // 4 then fills 4 to 6.
        start = start == 0 ? 0 : shift.landing(start); // the first one looks like what stood there
        end = std::min(shift.landing(end + 1), colrow_count(shift.is_cols)) - 1;
        // A region whose start and following position land on the same place has nothing left, for
        // its end is then one before its start.
        if (start <= end)
            sheet_style_set_range(sheet, &r, mstyle_ref(region.style.get()));
    }
    // Comes after the styles are written, because what came in took the link of its neighbour
    // along with the look.
    shift.each_run([&](int start, int count) {
        const int end = start + count - 1;
        if (count > 0)
            sheet_links_remove(sheet, shift.is_cols ? Range{{start, 0}, {end, SHEET_MAX_ROWS - 1}}
                                                    : Range{{0, start}, {SHEET_MAX_COLS - 1, end}});
    });
}

// ---- The sheet's automatic colour

StyleColor *sheet_style_get_auto_pattern_color(const Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), style_color_black());
    g_return_val_if_fail(sheet->style_data != nullptr, style_color_black());
    // The caller gets a reference to the live record, so it sees later changes of the sheet's
    // colour.
    return style_color_ref(sheet->style_data->auto_pattern_color.get());
}

void sheet_style_set_auto_pattern_color(Sheet *sheet, StyleColor *pattern_color)
{
    // Takes over the caller's reference; only the two colours are copied, and the reference is
    // dropped on return.
    const OwnedColor own(pattern_color);
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(sheet->style_data != nullptr);
    g_return_if_fail(pattern_color != nullptr);
    // The record stays, so that every style and border that uses it follows.
    sheet->style_data->auto_pattern_color->color = pattern_color->color;
    sheet->style_data->auto_pattern_color->selected_color = pattern_color->selected_color;
}

void sheet_style_update_grid_color(const Sheet *sheet)
{
    const OwnedColor standard(style_color_auto_pattern()), own(sheet_style_get_auto_pattern_color(sheet));
    // A sheet that still has the standard colour gets the grid's own colour, another one its
    // pattern colour. style_border_none() is not tied to a sheet, so this has to run again before
    // another sheet's grid is drawn.
    OwnedColor grid(style_color_equal(standard.get(), own.get()) ? style_color_grid() : style_color_ref(own.get()));
    if (grid.get() != style_border_none()->color)
        style_border_none_set_color(grid.release());
}
