/*
 * Manages the objects that lie on a sheet, from joining it to leaving it, and keeps their anchors,
 * stacking, views and printing in step with the cells. An object on a sheet is recorded in its own
 * sheet pointer, in the sheet's list, whose first element is the topmost, and in an index by start
 * cell. sheet_object_set_sheet makes these records and takes a reference; detach undoes them and
 * gives it back. The sheet also keeps the furthest cell that objects reach, which detach leaves to
 * its callers, so that many can go at the price of one walk. What differs between types goes
 * through function slots of their class.
 */
#include "core/sheet/sheet_object.h"

#include "core/formula/dep_container.h"
#include "core/formula/relocate.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/copied_reads.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/sheet_view.h"

#include <algorithm>
#include <climits>
#include <ranges>
#include <utility>

// What a view knows, as data of the canvas item.
static constexpr char object_key[] = "SheetObject", container_key[] = "SheetObjectViewContainer";

namespace
{
// These index `signals`, and SIGNAL_COUNT must stay last because it gives the array its size.
enum { BOUNDS_CHANGED, UNREALIZED, SIGNAL_COUNT };
} // namespace

static guint signals[SIGNAL_COUNT];

static void dispose(GObject *object)
{
    auto *so = static_cast<SheetObject *>(object);
    // GObject may run dispose more than once; when the sheet has been cleared, a further run skips
    // this part.
    if (so->sheet) {
        g_object_ref(so); // the one that the sheet gives back was already taken
        (void)sheet_object_clear_sheet(so);
    }
    object_parent_class<SheetObject, GObjectClass>()->dispose(object);
}

static void fill_class(SheetObjectClass *klass)
{
    klass->dispose = dispose;
    klass->populate_menu = sheet_object_populate_menu;
    // The fallback for types that set no size of their own. Because of it
    // sheet_object_default_size can call the slot without looking for null.
    klass->default_size = [](const SheetObject *, double *width, double *height) { *width = *height = 72; };
    const auto make = [&](const char *name, guint slot) {
        // The slot in the class structure becomes the default handler of the signal. With
        // G_SIGNAL_RUN_LAST it runs after the handlers that were connected the ordinary way.
        return g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, slot, nullptr, nullptr, nullptr,
                            G_TYPE_NONE, 0);
    };
    signals[BOUNDS_CHANGED] = make("bounds-changed", G_STRUCT_OFFSET(SheetObjectClass, bounds_changed));
    signals[UNREALIZED] = make("unrealized", G_STRUCT_OFFSET(SheetObjectClass, unrealized));
}

GType sheet_object_get_type()
{
    // The static makes the registration happen once, on the first call. The type is abstract, so
    // only types derived from it can have instances.
    static const GType type = object_class_register<SheetObject, SheetObjectFields, SheetObjectClass>(
        "SheetObject", G_TYPE_OBJECT, fill_class, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

GType sheet_object_view_get_type()
{
    static const GType type = g_type_register_static_simple(
        G_TYPE_INTERFACE, "SheetObjectView", sizeof(SheetObjectViewIface), nullptr, 0, nullptr, GTypeFlags(0));
    return type;
}

void sheet_objects_init()
{
    cell_comment_get_type(); // files name it before anybody makes one
}

// ---- The sheet's records of its objects

static void set_extent(Sheet *sheet, const CellPos &extent)
{
    // An unchanged extent is left alone, which spares the scrollbars a new configuration.
    if (sheet->max_object_extent == extent)
        return;
    sheet->max_object_extent = extent;
    sheet_scrollbar_config(sheet);
}

static void raise_extent(Sheet *sheet, const CellPos &end)
{
    // Only ever grows, and each direction by itself: an extent of column 5, row 10 and an end at
    // column 3, row 12 give column 5, row 12.
    set_extent(sheet,
               {std::max(sheet->max_object_extent.col, end.col), std::max(sheet->max_object_extent.row, end.row)});
}

static void compute_extent(Sheet *sheet)
{
    // Goes through all objects, which is needed when one that reached the extent may have left or
    // shrunk. A sheet without objects gets 0, 0.
    CellPos extent = {0, 0};
    for (const SheetObject *so : sheet->sheet_objects) {
        extent.col = std::max(extent.col, so->anchor.cell_bound.end.col);
        extent.row = std::max(extent.row, so->anchor.cell_bound.end.row);
    }
    set_extent(sheet, extent);
}

static void forget_cell(const SheetObject *so)
{
    // Must run while the anchor still has the cell under which the object was entered. Several
    // objects may start in one cell, so the entry is told by its pointer. A missing entry is fine:
    // sheet_objects_clear empties the index beforehand.
    auto &by_cell = so->sheet->objects_by_cell;
    const auto [first, last] = by_cell.equal_range(so->anchor.cell_bound.start);
    if (const auto found = std::find_if(first, last, [&](const auto &entry) { return entry.second == so; });
        found != last)
        by_cell.erase(found);
}

static void remember_cell(SheetObject *so)
{
    so->sheet->objects_by_cell.emplace(so->anchor.cell_bound.start, so);
}

static void move_anchor(SheetObject *so, const SheetObjectAnchor &anchor)
{
    // The index is keyed by the start cell, so the entry has to leave under the old anchor and
    // come back under the new one. Writing the anchor of an object on a sheet directly would leave
    // an entry that is never found again.
    if (so->sheet)
        forget_cell(so);
    so->anchor = anchor;
    if (so->sheet)
        remember_cell(so);
}

// ---- Joining and leaving a sheet

Outcome sheet_object_set_sheet(SheetObject *so, Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    g_return_val_if_fail(so->sheet == nullptr, Outcome::REFUSED);
    // Set before the type's own hook runs, so that the hook finds the object with its sheet, and
    // taken back if it refuses. Until then no record and no reference has been made.
    so->sheet = sheet;
    const auto set_sheet = object_class<SheetObjectClass>(so)->set_sheet;
    if (set_sheet && refused(set_sheet(so, sheet))) {
        so->sheet = nullptr;
        return Outcome::REFUSED;
    }
    // This reference belongs to the sheet; detach gives it back.
    g_object_ref(so);
    // The front of the list is the top, so a newcomer lies above all others.
    sheet->sheet_objects.insert(sheet->sheet_objects.begin(), so);
    remember_cell(so);
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        sv_each_control(sv, [&](SheetControl *sc) { sc_object_create_view(sc, so); });
    sheet_object_update_bounds(so, nullptr);
    // Joining can't make the extent smaller, so it is enough to raise it.
    raise_extent(sheet, so->anchor.cell_bound.end);
    return Outcome::DONE;
}

void sheet_object_follow_cells(SheetObject *so, Sheet *sheet)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    g_return_if_fail(!so->sheet && IS_SHEET(sheet));
    // Only the type's hook hears of the sheet. The object gets no entry, no reference and no sheet
    // pointer, and a refusal has no effect.
    if (const auto set_sheet = object_class<SheetObjectClass>(so)->set_sheet)
        (void)set_sheet(so, sheet);
}

static void view_is_gone(void *object, GObject *view)
{
    // The view is already being disposed of here, so its address is only compared and never used.
    std::erase(static_cast<SheetObject *>(object)->views, reinterpret_cast<SheetObjectView *>(view));
}

// Everything but the sheet's extent.
static Outcome detach(SheetObject *so)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(so->sheet), Outcome::REFUSED);
    // The list is emptied and each weak reference dropped before the view is destroyed. Otherwise
    // view_is_gone would change the list in the middle of the loop.
    for (SheetObjectView *view : std::exchange(so->views, {})) {
        g_object_weak_unref(reinterpret_cast<GObject *>(view), view_is_gone, so);
        sheet_object_view_destroy(view);
    }
    // Sent while the object still has its sheet, so that handlers can ask for it.
    g_signal_emit(so, signals[UNREALIZED], 0);
    const auto clear_sheet = object_class<SheetObjectClass>(so)->clear_sheet;
    // On a refusal the object stays in the list and the index and keeps its sheet, though its
    // views have gone by now.
    if (clear_sheet && refused(clear_sheet(so)))
        return Outcome::REFUSED;
    forget_cell(so);
    std::vector<SheetObject *> &objects = so->sheet->sheet_objects;
    // Searches from the back, where sheet_objects_clear takes its objects from. A reverse
    // iterator's base is one place further on, so next() is needed to erase the object itself. The
    // object must be in the list.
    objects.erase(std::next(std::find(objects.rbegin(), objects.rend(), so)).base());
    so->sheet = nullptr;
    // This may have been the last reference, so nothing may touch the object afterwards unless the
    // caller holds one.
    g_object_unref(so);
    return Outcome::DONE;
}

Outcome sheet_object_clear_sheet(SheetObject *so)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), Outcome::REFUSED);
    // Sheet and end are noted beforehand, because detach clears the pointer and may free the
    // object.
    Sheet *sheet = so->sheet;
    const CellPos end = so->anchor.cell_bound.end;
    if (refused(detach(so)))
        return Outcome::REFUSED;
    // With an extent of column 9, row 20, an object that ended at column 4, row 12 held neither of
    // the two, and the walk over all objects is saved.
    if (end.col == sheet->max_object_extent.col || end.row == sheet->max_object_extent.row)
        compute_extent(sheet);
    return Outcome::DONE;
}

void sheet_object_placed(SheetObject *so)
{
    if (const auto placed = object_class<SheetObjectClass>(so)->placed)
        placed(so);
}

Sheet *sheet_object_get_sheet(const SheetObject *so)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), nullptr);
    return so->sheet;
}

// ---- The objects of a sheet

static bool lies_in(const SheetObject *so, const Range &r)
{
    const Range &bound = so->anchor.cell_bound;
    // A comment counts by the cell to which it belongs; any other object must lie in the range
    // with all of its cells.
    return IS_CELL_COMMENT(so) ? range_contains(&r, bound.start.col, bound.start.row) : range_contained(&bound, &r);
}

std::vector<SheetObject *> sheet_objects_get(const Sheet *sheet, const Range *r, GType t)
{
    std::vector<SheetObject *> found;
    g_return_val_if_fail(IS_SHEET(sheet), found);
    const auto wanted = [&](const SheetObject *so) {
        // The type must be exactly the same: asking for a base type doesn't find objects of types
        // derived from it.
        return (t == G_TYPE_NONE || t == G_OBJECT_TYPE(so)) && (!r || lies_in(so, *r));
    };
    // What lies in a single cell also starts there, so the index can answer: no entry means no
    // object, and one entry is simply tested. With several, the walk over the whole list below
    // gives them in their stacking order.
    if (r && range_is_singleton(r)) {
        const auto first = sheet->objects_by_cell.find(r->start), end = sheet->objects_by_cell.end();
        if (first == end)
            return found;
        if (const auto next = std::next(first); next == end || !(next->first == r->start)) {
            if (wanted(first->second))
                found.push_back(first->second);
            return found;
        }
    }
    std::ranges::copy_if(sheet->sheet_objects, std::back_inserter(found), wanted);
    return found;
}

void sheet_objects_clear(const Sheet *sheet, const Range *r, GType t)
{
    auto *changed = const_cast<Sheet *>(sheet);
    const std::vector<SheetObject *> objects = sheet_objects_get(sheet, r, t);
    // When everything goes, the index is emptied at once instead of being searched for each
    // object. An object that refuses to leave is entered again.
    const bool all = objects.size() == sheet->sheet_objects.size();
    if (all)
        changed->objects_by_cell.clear();                // a cell may have very many
    for (SheetObject *so : std::views::reverse(objects)) // the last of a list leaves it quickly
        if (refused(detach(so)) && all)
            remember_cell(so);
    // The extent is worked out once for all of them, which is why detach is used here and not
    // sheet_object_clear_sheet.
    if (!objects.empty())
        compute_extent(changed);
}

SheetObject *sheet_object_dup(const SheetObject *so)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), nullptr);
    const auto copy = object_class<SheetObjectClass>(so)->copy;
    // A type without a copy function can't be duplicated, and callers must expect null.
    if (!copy)
        return nullptr;
    // The duplicate is on no sheet yet, and its one reference belongs to the caller.
    auto *duplicate = static_cast<SheetObject *>(g_object_new(G_OBJECT_TYPE(so), nullptr));
    copy(duplicate, so);
    duplicate->flags = so->flags;
    duplicate->anchor = so->anchor;
    return duplicate;
}

void sheet_object_clone_sheet(const Sheet *src, Sheet *dst, const Range *range)
{
    g_return_if_fail(IS_SHEET(src));
    g_return_if_fail(IS_SHEET(dst));
    g_return_if_fail(dst->sheet_objects.empty());
    // Joining puts each object at the front, so the list is gone through from the back: with A, B,
    // C the copies come in as C, B, A and end up as A, B, C. Types that can't be copied are left
    // out.
    for (const SheetObject *so : std::views::reverse(src->sheet_objects))
        if (!range || range_overlap(range, &so->anchor.cell_bound))
            if (const Ref copy(sheet_object_dup(so)); copy)
                (void)sheet_object_set_sheet(copy.get(), dst);
    dependents_follow_copy(const_cast<Sheet *>(src), range ? *range : whole_sheet, dst);
}

// ---- Following the cells

Range sheet_object_cells(const SheetObject *so)
{
    constexpr float TOUCHED = 0.5F; // of the row: undo asks again where it may have another height
    const SheetObjectAnchor &anchor = so->anchor;
    Range cells = anchor.cell_bound;
    const auto part_before = [&](int edge) { // of its cell
        return anchor.type[edge] == SO_ANCHOR_FROM_END ? 1 - anchor.offset[edge] : anchor.offset[edge];
    };
    // The last column counts only if at least half of it is covered. An object over columns 2 to 4
    // that ends 0.3 into column 4 is taken to end in 3; at 0.6 it keeps 4. An offset of 0.7 from
    // the end also means 0.3.
    cells.end.col -= cells.end.col > cells.start.col && part_before(2) < TOUCHED;
    cells.end.row -= cells.end.row > cells.start.row && part_before(3) < TOUCHED;
    // The first row is dropped if more than half of it lies above the object. This looks at the
    // end as already shortened, so at least one row always remains.
    cells.start.row += cells.end.row > cells.start.row && part_before(1) > 1 - TOUCHED;
    return cells;
}

static bool starts_in(const SheetObject *so, const Range &r)
{
    const CellPos &start = so->anchor.cell_bound.start;
    return range_contains(&r, start.col, start.row);
}

static bool has_own_cell(const SheetObject *so)
{
    return IS_CELL_COMMENT(so) || so->flags & SO_FLAG_FORM_CONTROL; // a check box in a list of tasks
}

// The cells with which it is deleted. Others may cover many rows, and lose one of them.
static Range cells_of(const SheetObject *so)
{
    const CellPos &start = so->anchor.cell_bound.start;
    if (IS_CELL_COMMENT(so) || so->flags & SO_FLAG_OF_ROW)
        return {start, start};
    // Form controls go by the cells they cover for the greater part, so a slight overlap into the
    // next row doesn't count. All others go by their full anchor.
    return so->flags & SO_FLAG_FORM_CONTROL ? sheet_object_cells(so) : so->anchor.cell_bound;
}

static CellPos offset_of(const SheetObject *so, const QdlExprRelocateInfo &move)
{
    const auto &[start, end] = cells_of(so);
    const ColRowShift *shift = move.shift;
    // With an insertion or a plain move the whole object goes as far as its start cell does.
    if (!shift || shift->is_insert)
        return relocation_offset(move, so->anchor.cell_bound.start);
    const int first = shift->is_cols ? start.col : start.row, last = shift->is_cols ? end.col : end.row;
    // Where the shift leaves none of its cells, the relocation of the first of them decides;
    // follow() then detaches an object that this takes off the sheet.
    if (!shift->follow({first, last}))
        return relocation_offset(move, start);
    const CellPos &corner = so->anchor.cell_bound.start; // may be above the first of them, on the sheet's first row
    const int place = shift->is_cols ? corner.col : corner.row;
    // When rows 3 and 4 are deleted, an object from 3 to 8 stays at 3, where row 5 arrives, so its
    // offset is 0. One that starts in row 6 lands on 4 and moves by -2.
    const int offset = shift->landing(place) - place; // to what closes the gap, where it started in it
    return shift->is_cols ? CellPos{offset, 0} : CellPos{0, offset};
}

static void follow(SheetObject *so, const QdlExprRelocateInfo &move, bool update)
{
    SheetObjectAnchor anchor = so->anchor;
    const CellPos offset = offset_of(so, move);
    // The new place isn't on the sheet, so the object leaves it. The extent is left to
    // sheet_objects_relocate, which computes it after all objects have moved.
    if (range_translate(&anchor.cell_bound, offset.col, offset.row)) {
        (void)detach(so);
        return;
    }
    if (move.origin_sheet == move.target_sheet) {
        move_anchor(so, anchor);
        if (update)
            sheet_object_update_bounds(so, nullptr);
        return;
    }
    // The sheet's reference may be the only one. This one keeps the object alive between leaving
    // the old sheet and joining the new one.
    const Ref held = Ref<SheetObject>::share(so);
    sheet_object_name_sheet(so, move.origin_sheet);
    if (refused(detach(so)))
        return;
    // Between two sheets there is no index entry, so the anchor may be written directly. It has to
    // be in place before joining, which enters the object under its start cell.
    so->anchor = anchor;
    (void)sheet_object_set_sheet(so, move.target_sheet);
}

void sheet_objects_leave(Sheet *sheet, const Range &deleted)
{
    // Goes through a copy, because detach erases from the list. An object stays if any of its
    // cells lies outside the deleted range, or if it doesn't move with cells.
    for (SheetObject *so : std::vector(sheet->sheet_objects))
        if (const Range cells = cells_of(so); so->flags & SO_FLAG_MOVES_WITH_CELLS && range_contained(&cells, &deleted))
            (void)detach(so);
    compute_extent(sheet);
}

void sheet_objects_relocate(const QdlExprRelocateInfo *rinfo, bool update)
{
    g_return_if_fail(rinfo != nullptr);
    g_return_if_fail(IS_SHEET(rinfo->origin_sheet));
    g_return_if_fail(IS_SHEET(rinfo->target_sheet));
    // On a return the objects aren't moved from here at all.
    if (rinfo->is_return)
        return;
    Range replaced = rinfo->origin;
    range_translate(&replaced, rinfo->col_offset, rinfo->row_offset);
    // Only with `update` may an object stay behind for lack of SO_FLAG_MOVES_WITH_CELLS; without
    // it all that start in the range follow.
    const auto stays_put = [&](const SheetObject *so) { return update && !(so->flags & SO_FLAG_MOVES_WITH_CELLS); };
    const bool is_on_same_sheet = rinfo->target_sheet == rinfo->origin_sheet;
    const auto is_replaced = [&](const SheetObject *so) {
        // Only an object bound to one cell can be replaced, and not one that is itself among those
        // moving on this sheet.
        if (!has_own_cell(so) || !starts_in(so, replaced) || (is_on_same_sheet && starts_in(so, rinfo->origin)))
            return false;
        // Looks at the cell from which the new contents come: after a move by 3 rows, a control in
        // row 8 is compared with what starts in row 5, and goes only if that has an object of the
        // same type. A comment in the destination goes in any case.
        const CellPos &start = so->anchor.cell_bound.start;
        const auto [first, last] = rinfo->origin_sheet->objects_by_cell.equal_range(
            {start.col - rinfo->col_offset, start.row - rinfo->row_offset});
        const auto is_alike = [&](const auto &entry) { return G_OBJECT_TYPE(entry.second) == G_OBJECT_TYPE(so); };
        return IS_CELL_COMMENT(so) || std::any_of(first, last, is_alike);
    };

    // Must be done before anything moves, or the arriving objects would be taken for those to be
    // replaced. A shift has no replaced cells in this sense.
    if (!rinfo->shift)
        for (SheetObject *so : std::vector(rinfo->target_sheet->sheet_objects))
            if (is_replaced(so))
                (void)detach(so);
    // A copy again, as follow() may take objects out of this list.
    const std::vector<SheetObject *> objects = rinfo->origin_sheet->sheet_objects;
    for (SheetObject *so : std::views::reverse(objects)) // those that change sheets keep their order
        if (starts_in(so, rinfo->origin) && !stays_put(so))
            follow(so, *rinfo, update);
    // Neither detach nor follow() keeps the extent up to date, so it is computed here, for both
    // sheets if there are two.
    compute_extent(rinfo->origin_sheet);
    if (rinfo->target_sheet != rinfo->origin_sheet)
        compute_extent(rinfo->target_sheet);
}

// ---- Anchors

void sheet_object_anchor_init(SheetObjectAnchor *anchor, const Range *cell_bound, const float offsets[4],
                              const int types[4], int direction)
{
    // A null for the cells, offsets or types is allowed and leaves that part as it is in a fresh
    // anchor.
    g_return_if_fail(anchor != nullptr);
    *anchor = {};
    if (cell_bound)
        anchor->cell_bound = *cell_bound;
    if (offsets)
        std::copy_n(offsets, 4, anchor->offset);
    if (types)
        std::copy_n(types, 4, anchor->type);
    anchor->direction = direction;
}

const SheetObjectAnchor *sheet_object_get_anchor(const SheetObject *so)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), nullptr);
    return &so->anchor;
}

const Range *sheet_object_get_range(const SheetObject *so)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), nullptr);
    return &so->anchor.cell_bound;
}

void sheet_object_set_anchor(SheetObject *so, const SheetObjectAnchor *anchor)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    g_return_if_fail(anchor != nullptr);
    const CellPos old_end = so->anchor.cell_bound.end;
    move_anchor(so, *anchor);
    // Off a sheet there are no bounds and no extent to keep, and the new anchor is all there is to
    // change.
    if (!so->sheet)
        return;
    const CellPos &end = so->anchor.cell_bound.end, &extent = so->sheet->max_object_extent;
    // If the end that held the extent moves inwards, another object may now reach furthest, and
    // only a walk over all can tell. With an extent of column 9 and an end going from 9 to 7, one
    // at 8 might decide. Otherwise raising is enough.
    if ((end.col < old_end.col && old_end.col == extent.col) || (end.row < old_end.row && old_end.row == extent.row))
        compute_extent(so->sheet);
    else
        raise_extent(so->sheet, end);
    sheet_object_update_bounds(so, nullptr);
}

void sheet_object_anchor_to_pts(const SheetObjectAnchor *anchor, const Sheet *sheet, double coords[4])
{
    g_return_if_fail(coords != nullptr);
    g_return_if_fail(IS_SHEET(sheet));
    const auto &[start, end] = anchor->cell_bound;
    coords[0] = sheet_col_get_distance_pts(sheet, 0, start.col);
    coords[1] = sheet_row_get_distance_pts(sheet, 0, start.row);
    // The order is left, top, right, bottom. The far edges are derived from the near ones before
    // any offset is added, so the offset of the start doesn't get into the end.
    coords[2] = coords[0] + sheet_col_get_distance_pts(sheet, start.col, end.col);
    coords[3] = coords[1] + sheet_row_get_distance_pts(sheet, start.row, end.row);

    const ColRowInfo *const edges[] = {sheet_col_get_info(sheet, start.col), sheet_row_get_info(sheet, start.row),
                                       sheet_col_get_info(sheet, end.col), sheet_row_get_info(sheet, end.row)};
    for (int i = 0; i < 4; ++i) {
        const double offset = anchor->offset[i];
        // An offset is a fraction of the cell in which the edge lies. In a column that starts at
        // 100 and is 48 wide, 0.25 gives 112; counted from the end it gives 100 + 48 * 0.75 = 136.
        coords[i] += edges[i]->size_pts * (anchor->type[i] == SO_ANCHOR_FROM_END ? 1 - offset : offset);
    }
}

void sheet_object_anchor_from_pts(SheetObjectAnchor *anchor, const Sheet *sheet, const double coords[4])
{
    g_return_if_fail(anchor != nullptr);
    g_return_if_fail(IS_SHEET(sheet));
    int cells[4];
    for (int i = 0; i < 4; ++i) {
        const bool is_col = i % 2 == 0;
        // With columns 50 wide, the position 100 as a start is column 2 with offset 0, but as an
        // end it is column 1 with offset 1, so an object that just fills a cell doesn't reach into
        // the next.
        const bool is_end = i >= 2; // on a border, it ends with the cell before
        const auto distance = is_col ? sheet_col_get_distance_pts : sheet_row_get_distance_pts;
        // The cell lies between them.
        int first = is_end ? cells[i - 2] : 0, behind = is_col ? SHEET_MAX_COLS : SHEET_MAX_ROWS;
        // Halves the candidates until one is left, instead of adding up all sizes. The search for
        // an end begins at the start cell found before, so the end can't come out ahead of it.
        while (behind - first > 1) {
            const int middle = (first + behind) / 2;
            const double start = distance(sheet, 0, middle);
            ((is_end ? start < coords[i] : start <= coords[i]) ? first : behind) = middle;
        }
        cells[i] = first;
        const double size = distance(sheet, first, first + 1);
        // A cell without size would mean a division by zero and gets offset 0. Positions outside
        // the cell, such as those beyond the sheet, are held to its border.
        const double offset = size > 0 ? std::clamp((coords[i] - distance(sheet, 0, first)) / size, 0.0, 1.0) : 0;
        // The types are read and not set, so they must be in the anchor before this is called; an
        // edge counted from the end stores the rest of the fraction.
        anchor->offset[i] = float(anchor->type[i] == SO_ANCHOR_FROM_END ? 1 - offset : offset);
    }
    anchor->cell_bound = {{cells[0], cells[1]}, {cells[2], cells[3]}};
}

void sheet_object_position_pts_get(const SheetObject *so, double coords[4])
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    sheet_object_anchor_to_pts(&so->anchor, so->sheet, coords);
}

void sheet_object_direction_set(SheetObject *so, const double coords[4])
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    // The corners come as they were drawn, not sorted. From 10, 50 to 40, 20 the line goes right
    // but not down, so only SO_DIR_RIGHT is set. Equal coordinates set neither flag.
    if (so->anchor.direction != SO_DIR_UNTRACKED)
        so->anchor.direction = (coords[1] < coords[3] ? SO_DIR_DOWN : 0) | (coords[0] < coords[2] ? SO_DIR_RIGHT : 0);
}

void sheet_object_default_size(const SheetObject *so, double *width, double *height)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    g_return_if_fail(width != nullptr);
    g_return_if_fail(height != nullptr);
    object_class<SheetObjectClass>(so)->default_size(so, width, height);
}

static bool is_any_shown(const Sheet *sheet, const Range &r)
{
    // Skips hidden columns or rows from the start and tells whether any was left. One shown column
    // and one shown row are needed, as otherwise no cell of the range can be seen.
    const auto shown = [&](auto is_hidden, int first, int last) {
        while (first <= last && is_hidden(sheet, first))
            ++first;
        return first <= last;
    };
    return shown(sheet_col_is_hidden, r.start.col, r.end.col) && shown(sheet_row_is_hidden, r.start.row, r.end.row);
}

void sheet_object_update_bounds(SheetObject *so, const CellPos *pos)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    g_return_if_fail(IS_SHEET(so->sheet));
    const Range &bound = so->anchor.cell_bound;
    // An object is passed over only if it ends before the position in both directions. With a
    // change from column 5 on, one that ends in column 3 but far enough down is still updated.
    if (pos && bound.end.col < pos->col && bound.end.row < pos->row)
        return;
    if (is_any_shown(so->sheet, bound))
        so->flags |= SO_FLAG_VISIBLE;
    else
        so->flags &= ~SO_FLAG_VISIBLE;
    // Sent even if the visibility is the same as before, since place or size may have changed.
    g_signal_emit(so, signals[BOUNDS_CHANGED], 0);
}

// ---- Views

static SheetObjectViewIface *operations(SheetObjectView *view)
{
    return G_TYPE_INSTANCE_GET_INTERFACE(view, sheet_object_view_get_type(), SheetObjectViewIface);
}

void sheet_object_new_view(SheetObject *so, void *container)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    g_return_if_fail(IS_SHEET(so->sheet));
    g_return_if_fail(container != nullptr);
    const auto new_view = object_class<SheetObjectClass>(so)->new_view;
    // An object has at most one view in a container, and types without this function have none.
    if (!new_view || sheet_object_get_view(so, container))
        return;
    SheetObjectView *view = new_view(so, container);
    g_return_if_fail(object_is_a(view, sheet_object_view_get_type()));
    auto *item = reinterpret_cast<GObject *>(view);
    // These two are what sheet_object_view_get_so and sheet_object_view_get_container read back.
    // They must be set before the view joins the list, which is searched by container.
    g_object_set_data(item, object_key, so);
    g_object_set_data(item, container_key, container);
    // Takes the view off the list if something else destroys it first; detach drops this link
    // before it destroys the view itself.
    g_object_weak_ref(item, view_is_gone, so);
    so->views.insert(so->views.begin(), view);
    // The signal lets the new view take its place, as it has no bounds yet.
    sheet_object_update_bounds(so, nullptr);
}

SheetObjectView *sheet_object_get_view(const SheetObject *so, const void *container)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), nullptr);
    // Compares the container stored with each view, so views need no order and no key in the list.
    const auto found = std::ranges::find(so->views, container, sheet_object_view_get_container);
    return found == so->views.end() ? nullptr : *found;
}

static void *view_data(const SheetObjectView *view, const char *key)
{
    return g_object_get_data(reinterpret_cast<GObject *>(const_cast<SheetObjectView *>(view)), key);
}

SheetObject *sheet_object_view_get_so(const SheetObjectView *view)
{
    return static_cast<SheetObject *>(view_data(view, object_key));
}

void *sheet_object_view_get_container(const SheetObjectView *view)
{
    return view_data(view, container_key);
}

void sheet_object_view_set_bounds(SheetObjectView *view, const double coords[4], bool visible)
{
    g_return_if_fail(object_is_a(view, sheet_object_view_get_type()));
    // Called without a test for null, so every type of view must provide it, as it must put_below;
    // destroy may be missing.
    operations(view)->set_bounds(view, coords, visible);
}

void sheet_object_view_destroy(SheetObjectView *view)
{
    g_return_if_fail(object_is_a(view, sheet_object_view_get_type()));
    if (const auto destroy = operations(view)->destroy)
        destroy(view);
}

// Puts each view of an object below that of the next object above it that lies in the same layer of the pane.
static void restack_views(SheetObject *so, int place)
{
    for (SheetObjectView *view : so->views) {
        const auto put_below = operations(view)->put_below;
        const void *container = sheet_object_view_get_container(view);
        const auto lies_below = [&](const SheetObject *above) {
            SheetObjectView *other = sheet_object_get_view(above, container);
            // Says no if this object has no view in the container, or if put_below can't do it for
            // these two; then the next one further up is tried.
            return other && put_below(view, other);
        };
        // The object must already stand at `place`, so that the elements before it are those above
        // it. Reversed, the nearest comes first, and the search ends with the first success.
        const auto higher = std::views::reverse(std::views::take(so->sheet->sheet_objects, place));
        // Nothing above it shares its layer, so the view is put below none.
        if (std::ranges::none_of(higher, lies_below))
            put_below(view, nullptr);
    }
}

int sheet_object_adjust_stacking(SheetObject *so, int positions)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), 0);
    if (!so->sheet)
        return positions;
    std::vector<SheetObject *> &objects = so->sheet->sheet_objects;
    const auto here = std::ranges::find(objects, so);
    const int old_place = int(here - objects.begin());
    // Positive steps lead to the front, which is up. In a list of five, an object at 3 moved by 2
    // arrives at 1; moved by 10 it stops at 0.
    const int place = int(std::clamp(old_place - long(positions), 0L, long(objects.size()) - 1));
    // Turning the stretch between the old and the new place moves this one element and keeps the
    // order of the others. Going down from 1 to 3, A B C D becomes A C D B.
    if (place < old_place)
        std::rotate(objects.begin() + place, here, here + 1);
    else
        std::rotate(here, here + 1, objects.begin() + place + 1);
    if (place != old_place)
        restack_views(so, place);
    // Gives the steps really made, 3 instead of 10 in a move from 3 that stops at 0, so that the
    // same number negated leads back.
    return old_place - place;
}

bool sheet_object_rubber_band_directly(const SheetObject *so)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), false);
    return object_class<SheetObjectClass>(so)->rubber_band_directly;
}

// ---- Printing

bool sheet_object_can_print(const SheetObject *so)
{
    g_return_val_if_fail(IS_SHEET_OBJECT(so), false);
    // The visible flag is kept by sheet_object_update_bounds, so an object whose columns or rows
    // are all hidden isn't printed.
    return so->flags & SO_FLAG_VISIBLE && so->flags & SO_FLAG_PRINTABLE && object_class<SheetObjectClass>(so)->print;
}

void sheet_object_print(const SheetObject *so, cairo_t *cr, double width, double height)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    if (const auto print = object_class<SheetObjectClass>(so)->print)
        print(so, cr, width, height);
}

// ---- The context menu

std::vector<SheetObjectAction> sheet_object_common_actions;

static const SheetObjectAction properties = {"gtk-properties", nullptr, 0, [](SheetObject *so, SheetControl *sc) {
                                                 // Called without a test for null, because
                                                 // sheet_object_populate_menu offers this action only
                                                 // for types that have a user_config.
                                                 object_class<SheetObjectClass>(so)->user_config(so, sc);
                                             }};

void sheet_object_populate_menu(SheetObject *so, std::vector<SheetObjectAction> &actions)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    if (object_class<SheetObjectClass>(so)->user_config)
        actions.push_back(properties);
    // The common actions are read whenever a menu is made, so those added later appear in the next
    // one.
    actions.insert(actions.end(), sheet_object_common_actions.begin(), sheet_object_common_actions.end());
}
