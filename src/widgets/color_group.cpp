/*
 * Keeps the groups in one table for the whole program, under context and name, so that whoever
 * asks for the same pair gets the same object. Fetching looks there first and enters a new group
 * only when nothing is found. Adding a colour reorders the history and then tells whoever is
 * connected.
 */
#include "widgets/color_group.h"

#include "base/text.h"

#include <algorithm>
#include <map>

static std::map<std::pair<const void *, std::string>, OvColorGroup *> groups; // not owned

GType ov_color_group_get_type()
{
    static const GType type = object_class_register<OvColorGroup, OvColorGroupFields, OvColorGroupClass>(
        "OvColorGroup", G_TYPE_OBJECT,
        [](OvColorGroupClass *klass) {
            g_signal_new("history-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                         G_TYPE_NONE, 0);
        },
        [](OvColorGroup *group) {
            // The key is built from the group's own fields, so neither may change once the group
            // is in the table.
            groups.erase({group->context, group->name});
        });
    return type;
}

OvColorGroup *ov_color_group_find(const char *name, const void *context)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    const auto found = groups.find({context, name});
    return found == groups.end() ? nullptr : found->second;
}

OvColorGroup *ov_color_group_fetch(const char *name, const void *context)
{
    static int unnamed = 0;
    std::string text = name ? name : "";
    // The counter serves all contexts; the loop passes over a number that is already taken as a
    // name in this one.
    if (!name)
        do
            text = text_printf("color_group_number_%i", unnamed++);
        while (ov_color_group_find(text.c_str(), context));
    else if (OvColorGroup *group = ov_color_group_find(name, context))
        return static_cast<OvColorGroup *>(g_object_ref(group));

    auto *group = static_cast<OvColorGroup *>(g_object_new(ov_color_group_get_type(), nullptr));
    group->name = text;
    group->context = context;
    group->history.fill(OV_COLOR_BLACK);
    return groups[{context, text}] = group;
}

void ov_color_group_add_color(OvColorGroup *group, OvColor color)
{
    g_return_if_fail(object_is_a(group, ov_color_group_get_type()));
    auto place = std::ranges::find(group->history, color);
    // A new colour replaces the oldest, a known one moves to the end. Shortened to four: a b c d
    // becomes b c d x with x, and a c d b with b.
    if (place == group->history.end())
        place = group->history.begin();
    std::rotate(place, place + 1, group->history.end());
    group->history.back() = color;
    g_signal_emit_by_name(group, "history-changed");
}
