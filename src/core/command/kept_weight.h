// What a command keeps weighs in the undo budget: a copied cell, a piece of a style, an entry of a list each count one, and ten
// of them as much as the command itself. One that keeps more than a few says so:
//
//     size_t kept() const override { return kept_weight(old_content, objects); }

#pragma once

#include "core/command/object_changes.h"
#include "core/formula/relocate.h"
#include "core/sheet/cell_region.h"
#include "core/workbook/undo_list.h"

inline size_t weight_of(const CellRegion *region) // which others may keep, too: then each bears a part of it
{
    return region ? cellregion_weight(region) / size_t(region->ref_count) : 0;
}
inline size_t weight_of(const OwnedRegion &region)
{
    return weight_of(region.get());
}
inline size_t weight_of(const ObjectChanges &objects)
{
    return (objects.before.size() + objects.after.size()) / 2; // a place is smaller than a cell
}
inline size_t weight_of(const OwnedRelocationUndo &references)
{
    return relocation_undo_weight(references.get());
}
inline size_t weight_of(const ColRowSizes &sizes)
{
    return sizes.states.size();
}
inline size_t weight_of(const std::shared_ptr<QdlCommand> &part)
{
    return part->kept();
}
inline size_t weight_of(const RangeSizes &sizes)
{
    return weight_of(sizes.cols) + weight_of(sizes.rows);
}
template <class T>
size_t weight_of(const std::vector<T> &list)
{
    if constexpr (requires(const T &entry) { weight_of(entry); }) {
        size_t weight = 0;
        for (const T &entry : list)
            weight += weight_of(entry);
        return weight;
    } else {
        return list.size();
    }
}

template <class... Kept>
size_t kept_weight(const Kept &...kept)
{
    return (weight_of(kept) + ...);
}
