/*
 * Keeps groups, slots and the overflow list in step while launchers and windows come and go. A new
 * group gets the first empty slot or goes to the overflow list, and deleting a window may remove
 * its group and move others up. The lists of groups and windows own their records; slots, overflow
 * list and groups hold plain pointers to them, which have to go before the record does.
 */
#include "panel/slots.h"

#include "panel/tvl/launch.h"

#include <algorithm>

static bool give_empty_slot(Slots &slots, ButtonGroup *group)
{
    // With the Other button the last slot is not for groups: of 7 slots, 0 to 5 are searched.
    const int usable = slots.other ? slots.last() : slots.count;
    auto empty = std::find(slots.class_slot.begin(), slots.class_slot.begin() + usable, nullptr);
    if (empty == slots.class_slot.begin() + usable)
        return false;
    *empty = group;
    group->slot = empty - slots.class_slot.begin();
    return true;
}

static void overflow(Slots &slots, ButtonGroup *group)
{
    slots.overflow.push_back(group);
    if (slots.other)
        return;
    // Without an Other button this is reached when the slots are full, so the last one does hold a
    // group.
    ButtonGroup *displaced = std::exchange(slots.class_slot[slots.last()], nullptr);
    displaced->slot = -1;
    displaced->button.reset();
    slots.overflow.push_back(displaced);
    slots.other = true;
}

ButtonGroup *slots_add_launcher(Slots &slots, ButtonGroup launcher)
{
    if (slots.groups.size() >= Slots::most)
        return nullptr;
    ButtonGroup *group = slots.groups.emplace_back(std::make_unique<ButtonGroup>(std::move(launcher))).get();
    group->launcher = true;
    // The screen may have fewer slots than the limit above: with 5, the sixth launcher pushes the
    // fifth out of slot 4, and both overflow.
    if (!give_empty_slot(slots, group)) // on an upright screen
        overflow(slots, group);
    return group;
}

static ButtonGroup *group_for(Slots &slots, const WindowRecord &window)
{
    for (const auto &group : slots.groups)
        if (group->wm_class == window.wm_class)
            return group.get();
    for (const auto &group : slots.groups)
        if (tvl_launch_is_run_of(window.program, group->exec))
            return group.get();
    // The new window is not in this list yet, so it can't match itself here.
    for (const auto &other : slots.windows)
        if (other->leader == window.leader)
            return other->group;
    auto group = std::make_unique<ButtonGroup>();
    group->wm_class = window.wm_class;
    group->exec = window.program;
    return slots.groups.emplace_back(std::move(group)).get();
}

void slots_add_window(Slots &slots, WindowRecord window)
{
    // The group is looked up before the record is moved into the list, while `window` still has
    // its contents.
    ButtonGroup *group = group_for(slots, window);
    WindowRecord *record = slots.windows.emplace_back(std::make_unique<WindowRecord>(std::move(window))).get();
    record->group = group;
    group->windows.push_back(record);

    // A launcher that lost its place is in the overflow list already when its first window comes.
    const bool placed = group->slot >= 0 || std::ranges::count(slots.overflow, group);
    if (!placed && !give_empty_slot(slots, group))
        overflow(slots, group);
}

// Takes a group out of its slot; the groups behind it move up.
static void close_gap(Slots &slots, int slot)
{
    // With the Other button the last entry is null and moves up too: closing slot 2 of 7 leaves
    // slot 5 empty for a group from the overflow list.
    for (; slot < slots.last(); slot++) {
        slots.class_slot[slot] = slots.class_slot[slot + 1];
        if (slots.class_slot[slot])
            slots.class_slot[slot]->slot = slot;
    }
    slots.class_slot[slots.last()] = nullptr;
}

static void place_first_of_overflow(Slots &slots)
{
    ButtonGroup *group = slots.overflow.front();
    slots.overflow.erase(slots.overflow.begin());
    give_empty_slot(slots, group);
}

static void hide_other_button(Slots &slots)
{
    // Cleared first, so that the last slot counts as usable for the remaining group.
    slots.other = false;
    place_first_of_overflow(slots);
}

void delete_window_record(Slots &slots, gulong xid)
{
    auto found = std::ranges::find(slots.windows, xid, [](const auto &window) { return window->xid; });
    if (found == slots.windows.end())
        return;
    ButtonGroup *group = (*found)->group;
    std::erase(group->windows, found->get());
    slots.windows.erase(found);

    if (group->windows.empty() && !group->launcher) {
        // Kept aside because the group is freed before the slot number is needed again.
        const int slot = group->slot;
        if (slot < 0)
            std::erase(slots.overflow, group);
        else
            close_gap(slots, slot);
        std::erase_if(slots.groups, [&](const auto &other) { return other.get() == group; });
        if (slot >= 0 && !slots.overflow.empty())
            place_first_of_overflow(slots);
    }
    if (slots.overflow.size() == 1)
        hide_other_button(slots);
}

// The group must have a window. With windows 11, 12 and 13, active 12 gives 13, while 13 or a
// stranger gives 11.
gulong group_next_window(const ButtonGroup &group, gulong active)
{
    auto found = std::ranges::find(group.windows, active, [](const WindowRecord *window) { return window->xid; });
    if (found == group.windows.end() || ++found == group.windows.end())
        found = group.windows.begin();
    return (*found)->xid;
}
