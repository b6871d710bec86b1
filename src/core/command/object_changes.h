// What floats over a sheet, before and after a command.
//
// Clearing, pasting, moving and deleting cells takes objects and comments away, moves them and brings new ones. Undo must
// bring back the very same objects: older commands hold references to them. So a command looks at the sheet before and
// after its change, and exchanges the difference:
//
//     objects.before = object_places(sheet);
//     ... the change ...
//     objects.after = object_places(sheet);
//
// and in its undo, after it has put the cells back, object_places_change(sheet, objects.after, objects.before).
// The buttons of auto-filters belong to their filters and are left out.

#pragma once

#include "base/own.h"
#include "core/sheet/sheet_object.h"

struct ObjectPlace {
    Ref<SheetObject> so;
    SheetObjectAnchor anchor;
};
using ObjectPlaces = std::vector<ObjectPlace>; // the topmost first

ObjectPlaces object_places(const Sheet *sheet);

// Does to the sheet what leads from one state to the other. Objects that are alike in both aren't touched.
void object_places_change(Sheet *sheet, const ObjectPlaces &from, const ObjectPlaces &to);

struct ObjectChanges {
    ObjectPlaces before, after;
};

// Commands hold the objects that they speak of.
std::vector<Ref<SheetObject>> objects_share(const std::vector<SheetObject *> &objects);
