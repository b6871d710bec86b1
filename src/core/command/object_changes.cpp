/*
 * Records which objects lie on a sheet and where, and leads the sheet from one such record to
 * another. Both records are turned into maps from object to rank, by which it is decided who
 * leaves, who moves and who joins. Newcomers are then sorted into the stack, while those that
 * stayed keep their place in it.
 */
#include "core/command/object_changes.h"

#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"

#include <cstring>
#include <unordered_map>

ObjectPlaces object_places(const Sheet *sheet)
{
    ObjectPlaces places;
    // The shared reference keeps an object alive after it has left the sheet, so that undo can put
    // back the same one.
    for (SheetObject *so : sheet->sheet_objects)
        if (!object_is_a(so, qdl_filter_field_get_type()))
            places.push_back({Ref<SheetObject>::share(so), *sheet_object_get_anchor(so)});
    return places;
}

// Where each object stands in the list.
using Order = std::unordered_map<const SheetObject *, size_t>;

static Order order_of(const ObjectPlaces &places)
{
    Order order;
    for (size_t i = 0; i < places.size(); ++i)
        order[places[i].so.get()] = i;
    return order;
}

static bool is_same(const SheetObjectAnchor &a, const SheetObjectAnchor &b)
{
    return a.cell_bound == b.cell_bound && !memcmp(a.offset, b.offset, sizeof a.offset) &&
           !memcmp(a.type, b.type, sizeof a.type) && a.direction == b.direction;
}

// An object joins a sheet above all others. It goes to where it lay among those that are known.
static void restack(const Sheet *sheet, SheetObject *so, const Order &order)
{
    // Both positions count only the other objects, from the top. If B returns to A, C, the sheet
    // holds B, A, C: `above` is 0, `wanted` is 1, and the offset -1 lowers B by one.
    int above = -1, wanted = -1, others = 0;
    for (const SheetObject *other : sheet->sheet_objects) {
        if (above >= 0 && wanted >= 0) // at once, as a rule: thousands may come back together
            break;
        if (other == so) {
            above = others;
            continue;
        }
        const auto known = order.find(other);
        // Objects missing from the record are counted but don't decide the place.
        if (wanted < 0 && known != order.end() && known->second > order.at(so))
            wanted = others;
        ++others;
    }
    // Nothing known belongs below it, so it goes to the very bottom.
    if (wanted < 0)
        wanted = others;
    if (above != wanted)
        sheet_object_adjust_stacking(so, above - wanted);
}

void object_places_change(Sheet *sheet, const ObjectPlaces &from, const ObjectPlaces &to)
{
    if (from.empty() && to.empty())
        return;
    const Order before = order_of(from), after = order_of(to);
    for (const ObjectPlace &place : from)
        if (place.so->sheet == sheet && !after.contains(place.so.get()))
            (void)sheet_object_clear_sheet(place.so.get());

    // A newcomer stops above the first known object that ranks below it, so the lower ones must be
    // there already.
    for (size_t i = to.size(); i-- > 0;) { // from the lowest up
        SheetObject *so = to[i].so.get();
        const auto was = before.find(so);
        const bool stayed = was != before.end() && so->sheet == sheet;
        // An object that now lies on another sheet is left there.
        if ((so->sheet && so->sheet != sheet) || (stayed && is_same(from[was->second].anchor, to[i].anchor)))
            continue;
        sheet_object_set_anchor(so, &to[i].anchor);
        if (!so->sheet)
            (void)sheet_object_set_sheet(so, sheet);
        if (!stayed)
            restack(sheet, so, after);
    }
}

std::vector<Ref<SheetObject>> objects_share(const std::vector<SheetObject *> &objects)
{
    std::vector<Ref<SheetObject>> shared;
    for (SheetObject *so : objects)
        shared.push_back(Ref<SheetObject>::share(so));
    return shared;
}
