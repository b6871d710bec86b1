/*
 * Keeps the objects of a graph in a tree, where parents own their children and order them by role.
 * Adding, restoring and setting a parent all end in join, which places, names and announces the
 * child; ovg_object_clear_parent takes it out again. News goes up the tree as signals and down it
 * through the class handler parent_changed. Updates are asked for first and done later: a request
 * marks the object and tells the graph, and ovg_object_update works through the marked ones,
 * children before parents.
 */
#include "charts/object.h"

#include "base/text.h"
#include "charts/chart.h"
#include "charts/dataset.h"
#include "charts/graph.h"
#include "charts/persist.h"
#include "charts/view.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cstring>

static guint changed_signal, name_changed_signal, child_added_signal, child_removed_signal, child_name_changed_signal,
    children_reordered_signal;

static OvgObjectClass *class_of(const OvgObject *obj)
{
    return object_class<OvgObjectClass>(obj);
}

// ---- Roles

struct OvgObjectRoles {
    GType owner; // a class whose parent class has roles begins with a copy of them
    std::map<std::string_view, const OvgObjectRole *> by_id;
};

void ovg_object_register_roles(OvgObjectClass *klass, const OvgObjectRole *roles, size_t n_roles)
{
    // A class record begins as a copy of its parent class's, so `roles` may still point to the
    // parent's table. The owner tells, and the class then gets a table of its own before anything
    // is added. The table keeps pointers to the roles and views of their ids, so both must outlast
    // it. An id that is already there, inherited or not, ends the registering with a warning.
    const GType owner = G_TYPE_FROM_CLASS(klass);
    if (!klass->roles || klass->roles->owner != owner)
        klass->roles = new OvgObjectRoles{owner, klass->roles ? klass->roles->by_id : decltype(klass->roles->by_id)()};
    for (const OvgObjectRole *role = roles; role != roles + n_roles; ++role)
        g_return_if_fail(const_cast<OvgObjectRoles *>(klass->roles)->by_id.emplace(role->id, role).second);
}

const OvgObjectRole *ovg_object_find_role_by_name(const OvgObject *obj, const char *name)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), nullptr);
    g_return_val_if_fail(name, nullptr);
    const OvgObjectRoles *roles = class_of(obj)->roles;
    if (!roles)
        return nullptr;
    const auto found = roles->by_id.find(name);
    return found == roles->by_id.end() ? nullptr : found->second;
}

// Roles at the sides come before those that their parent places.
static int role_rank(const OvgObjectRole *role)
{
    if (role->allowed_positions & OVG_POS_COMPASS)
        return 0;
    return role->allowed_positions == OVG_POS_SPECIAL ? 2 : 1;
}

// Positive: `a` stands before `b`. Siblings whose roles compare equal may change places.
static int role_cmp(const OvgObjectRole *a, const OvgObjectRole *b)
{
    if (role_rank(a) != role_rank(b))
        return role_rank(a) < role_rank(b) ? 1 : -1;
    // The lower number stands before: priorities of 1 and 3 give 2, so `a` comes first.
    return int(b->priority) - int(a->priority);
}

static int role_cmp_full(const OvgObjectRole *a, const OvgObjectRole *b)
{
    const int by_priority = role_cmp(a, b);
    // At equal priorities the id that collates later stands before.
    return by_priority ? by_priority : g_utf8_collate(a->id, b->id);
}

std::vector<const OvgObjectRole *> ovg_object_possible_additions(const OvgObject *parent)
{
    g_return_val_if_fail(IS_OVG_OBJECT(parent), std::vector<const OvgObjectRole *>());
    std::vector<const OvgObjectRole *> additions;
    if (const OvgObjectRoles *roles = class_of(parent)->roles)
        for (const auto &[id, role] : roles->by_id)
            if (!role->may_add || role->may_add(parent))
                additions.push_back(role);
    // The opposite of the order among siblings: later ranks and higher priorities come first, and
    // equal ones by rising id.
    std::sort(additions.begin(), additions.end(),
              [](const OvgObjectRole *a, const OvgObjectRole *b) { return role_cmp_full(a, b) < 0; });
    return additions;
}

// ---- Coming and going

// "Chart3": one more than the highest number among the siblings.
static std::optional<std::string> generate_name(const OvgObject *obj, OvgObject *parent)
{
    const char *base = obj->role->id;
    if (obj->role->naming_rule == OVG_NAMING_MANUAL)
        g_warning("Role %s should not be autogenerating names", obj->role->id);
    if (obj->role->naming_rule == OVG_NAMING_BY_TYPE) {
        g_return_val_if_fail(class_of(obj)->type_name != nullptr, std::nullopt);
        base = class_of(obj)->type_name(obj);
        g_return_val_if_fail(base != nullptr, std::nullopt);
    }
    const std::string name = _(base);
    // The highest number is remembered for each name, so the siblings are searched once and not
    // again until the records are cleared. With Chart1 and Chart3 there, 3 is found and Chart4
    // made. A rest that doesn't begin with a number, as in ChartArea2, counts as 0.
    const auto [highest, is_unknown] = parent->highest_names.try_emplace(name);
    if (is_unknown)
        for (const OvgObject *sibling : parent->children)
            if (sibling->generated_name && sibling->generated_name->starts_with(name))
                highest->second = std::max(
                    highest->second, unsigned(strtol(sibling->generated_name->c_str() + name.size(), nullptr, 10)));
    return name + std::to_string(++highest->second);
}

static bool join(OvgObject *child, OvgObject *parent, const OvgObjectRole *role, const char *name, bool is_new)
{
    g_return_val_if_fail(IS_OVG_OBJECT(child), false);
    g_return_val_if_fail(IS_OVG_OBJECT(parent), false);
    g_return_val_if_fail(child->parent == nullptr, false);
    g_return_val_if_fail(role != nullptr, false);

    child->parent = parent;
    child->role = role;
    child->position = role->initial_position;
    // Searched from the back: the child goes right behind the last sibling that has its role or
    // stands before it by role_cmp_full, and to the very front if there is none. A sibling of the
    // same role is known by its pointer, without collating.
    auto &siblings = parent->children;
    // Behind those of its own role, of which there may be thousands.
    siblings.insert(std::find_if(siblings.rbegin(), siblings.rend(),
                                 [&](const OvgObject *sibling) {
                                     return sibling->role == role || role_cmp_full(sibling->role, role) >= 0;
                                 })
                        .base(),
                    child);

    // The child is already among the siblings, so an old name must go before generate_name looks
    // through them.
    child->given_name = child->generated_name = std::nullopt;
    // A name that is handed in may have a higher number than the one remembered, such as Chart7
    // after 3.
    if (name)
        parent->highest_names.clear();
    child->generated_name = name ? std::optional<std::string>(name) : generate_name(child, parent);
    if (!child->generated_name)
        child->generated_name = "BROKEN";

    // The hooks find the child with its parent, place and name set. `begin` is for new objects,
    // not for restored ones. The class handler runs before the signal, so listeners meet a child
    // that has settled in.
    if (role->post_add)
        role->post_add(parent, child);
    if (is_new && role->begin)
        role->begin(parent, child);
    class_of(child)->parent_changed(child, true);
    g_signal_emit(parent, child_added_signal, 0, child);
    return true;
}

bool ovg_object_set_parent(OvgObject *child, OvgObject *parent, const OvgObjectRole *role, const char *name)
{
    // No reference is taken: the caller's becomes the parent's, which drops it in dispose.
    return join(child, parent, role, name, false);
}

static OvgObject *add(OvgObject *parent, const OvgObjectRole *role, OvgObject *child, bool is_new)
{
    // Takes over the caller's reference to `child`, so each early return drops it. At the end one
    // more is taken and this one released; what remains belongs to the parent, and the caller only
    // borrows the result.
    Ref<OvgObject> owned(child);
    g_return_val_if_fail(role != nullptr, nullptr);
    g_return_val_if_fail(IS_OVG_OBJECT(parent), nullptr);
    // Asked for new objects only: a restored one goes in even where `may_add` would refuse.
    if (is_new && role->may_add && !role->may_add(parent))
        return nullptr;
    const GType is_a = g_type_from_name(role->child_type);
    g_return_val_if_fail(is_a != 0, nullptr);
    g_return_val_if_fail(child || role->allocate || !G_TYPE_IS_ABSTRACT(is_a), nullptr); // a plot must be chosen
    if (!child)
        owned = Ref(role->allocate ? role->allocate(parent) : static_cast<OvgObject *>(g_object_new(is_a, nullptr)));
    g_return_val_if_fail(object_is_a(owned.get(), is_a), nullptr);
    // Tells ovg_object_dup to make an object of the same type itself, as the role alone doesn't
    // say which one the caller chose.
    owned->caller_typed = child != nullptr;
    if (!join(owned.get(), parent, role, nullptr, is_new))
        return nullptr;
    return static_cast<OvgObject *>(g_object_ref(owned.get()));
}

OvgObject *ovg_object_add_by_role(OvgObject *parent, const OvgObjectRole *role, OvgObject *child)
{
    return add(parent, role, child, true);
}

OvgObject *ovg_object_restore_by_role(OvgObject *parent, const OvgObjectRole *role, OvgObject *child)
{
    return add(parent, role, child, false);
}

OvgObject *ovg_object_add_by_name(OvgObject *parent, const char *role_id, OvgObject *child)
{
    return add(parent, ovg_object_find_role_by_name(parent, role_id), child, true);
}

static void forget_updates(OvgObject *obj)
{
    // With its mark still set, an object that moves to another graph would have its next request
    // taken for a repeat, and that graph wouldn't be told.
    obj->update_pending = false;
    for (OvgObject *child : obj->children)
        forget_updates(child);
}

bool ovg_object_clear_parent(OvgObject *obj)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), false);
    g_return_val_if_fail(obj->parent != nullptr, false);
    g_return_val_if_fail(ovg_object_is_deletable(obj), false);

    OvgObject *parent = obj->parent;
    const OvgObjectRole *role = obj->role;
    // The signal, the class handler and `pre_remove` come while the object still has its parent,
    // so they can look up the tree. `post_remove` comes when that link is gone but the role is
    // still set. The parent's reference isn't dropped here: it passes to the caller.
    g_signal_emit(parent, child_removed_signal, 0, obj);
    class_of(obj)->parent_changed(obj, false);
    if (role->pre_remove)
        role->pre_remove(parent, obj);
    std::erase(parent->children, obj);
    // The highest number may have left with the object: when Chart3 goes and Chart1 stays, the
    // next is Chart2.
    parent->highest_names.clear();
    obj->parent = nullptr;
    forget_updates(obj);
    if (role->post_remove)
        role->post_remove(parent, obj);
    obj->role = nullptr;
    return true;
}

bool ovg_object_is_deletable(const OvgObject *obj)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), false);
    if (IS_OVG_GRAPH(obj))
        return false;
    return !obj->role || !obj->role->may_remove || obj->role->may_remove(obj);
}

// ---- Around an object

OvgObject *ovg_object_get_parent(const OvgObject *obj)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), nullptr);
    return obj->parent;
}

OvgObject *ovg_object_get_parent_typed(const OvgObject *obj, GType type)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), nullptr);
    // Starts with the object itself, so a graph is its own graph; null if nothing up to the root
    // matches.
    while (obj && !object_is_a(obj, type))
        obj = obj->parent;
    return const_cast<OvgObject *>(obj);
}

OvgGraph *ovg_object_get_graph(const OvgObject *obj)
{
    return static_cast<OvgGraph *>(ovg_object_get_parent_typed(obj, ovg_graph_get_type()));
}

OvgTheme *ovg_object_get_theme(const OvgObject *obj)
{
    const OvgGraph *graph = ovg_object_get_graph(obj);
    return graph ? ovg_graph_get_theme(graph) : nullptr;
}

std::vector<OvgObject *> ovg_object_get_children(const OvgObject *obj, const OvgObjectRole *role)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), std::vector<OvgObject *>());
    std::vector<OvgObject *> children;
    for (OvgObject *child : obj->children)
        if (!role || child->role == role)
            children.push_back(child);
    return children;
}

OvgObject *ovg_object_get_child_by_role(const OvgObject *obj, const OvgObjectRole *role)
{
    const std::vector<OvgObject *> children = ovg_object_get_children(obj, role);
    return children.size() == 1 ? children[0] : nullptr;
}

const char *ovg_object_get_name(const OvgObject *obj)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), nullptr);
    // An empty given name counts as none. The text belongs to the object and lasts only until the
    // name changes.
    if (obj->given_name && !obj->given_name->empty())
        return obj->given_name->c_str();
    return obj->generated_name ? obj->generated_name->c_str() : nullptr;
}

void ovg_object_set_name(OvgObject *obj, const char *name)
{
    g_return_if_fail(IS_OVG_OBJECT(obj));
    const std::optional<std::string> given = optional_text(name);
    if (obj->given_name == given)
        return;
    obj->given_name = given;
    g_signal_emit(obj, name_changed_signal, 0);
    ovg_object_emit_names_changed(obj);
}

void ovg_object_emit_names_changed(OvgObject *obj)
{
    // From the object itself up to the root, so a legend's one connection to its chart hears of
    // names changed at any depth below it.
    for (OvgObject *above = obj; above; above = above->parent)
        g_signal_emit(above, child_name_changed_signal, 0, obj);
}

OvgObjectPos ovg_object_get_pos(const OvgObject *obj)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), OVG_POS_SPECIAL);
    return obj->position;
}

bool ovg_object_set_pos(OvgObject *obj, OvgObjectPos pos)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), false);
    g_return_val_if_fail(obj->role != nullptr, false);
    if (obj->position == pos)
        return true;
    // Each place asked for must be allowed: if the places are the bits 0101 and 0011 is allowed,
    // only 0001 remains, and the position is refused. Bits outside the places aren't checked.
    if ((pos & OVG_POS_PLACES) != (pos & obj->role->allowed_positions & OVG_POS_PLACES))
        return false;
    obj->position = pos;
    ovg_object_emit_changed(obj, true);
    return true;
}

// ---- Order

void ovg_object_can_reorder(const OvgObject *obj, bool *toward_front, bool *toward_back)
{
    g_return_if_fail(IS_OVG_OBJECT(obj));
    // By role_cmp, not the full comparison, so different roles of one rank and priority may change
    // places.
    const auto alike = [obj](const OvgObject *sibling) { return role_cmp(sibling->role, obj->role) == 0; };
    bool front = false, back = false;
    if (obj->parent && ovg_object_get_graph(obj)) {
        const auto &siblings = obj->parent->children;
        const auto place = std::find(siblings.begin(), siblings.end(), obj);
        if (place != siblings.end()) {
            front = place != siblings.begin() && alike(place[-1]);
            back = place + 1 != siblings.end() && alike(place[1]);
        }
    }
    if (toward_front)
        *toward_front = front;
    if (toward_back)
        *toward_back = back;
}

OvgObject *ovg_object_reorder(OvgObject *obj, bool toward_front, bool past_equals)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), nullptr);
    if (!obj->parent || !ovg_object_get_graph(obj))
        return nullptr;
    OvgObject *parent = obj->parent;
    const auto move = [&](auto place, auto end) {
        // Serves both ways: toward the front it gets reverse iterators, and `place + 1` is then
        // the sibling before. The first swap is made whatever the neighbour's role, further ones
        // only past equals. In a, b, c, d of equal roles, moving c toward the front gives a, c, b,
        // d, and with `past_equals` c, a, b, d.
        g_return_val_if_fail(place + 1 != end, false);
        do {
            std::iter_swap(place, place + 1);
            ++place;
        } while (past_equals && place + 1 != end && role_cmp(place[1]->role, obj->role) == 0);
        return true;
    };
    auto &siblings = parent->children;
    if (toward_front ? !move(std::find(siblings.rbegin(), siblings.rend(), obj), siblings.rend())
                     : !move(std::find(siblings.begin(), siblings.end(), obj), siblings.end()))
        return nullptr;
    g_signal_emit(parent, children_reordered_signal, 0);
    ovg_object_emit_changed(parent, true);
    // The result is the sibling that now stands before the object. Null means that the object is
    // first, or that nothing was moved.
    const auto place = std::find(siblings.begin(), siblings.end(), obj);
    return place == siblings.begin() ? nullptr : place[-1];
}

// ---- Changes

void ovg_object_emit_changed(OvgObject *obj, bool size)
{
    g_return_if_fail(IS_OVG_OBJECT(obj));
    // Some classes speak through their parent: the signal comes from the nearest object above that
    // speaks for itself, and is dropped if there is none.
    while (class_of(obj)->notify_via_parent) {
        obj = obj->parent;
        if (!obj)
            return;
    }
    g_signal_emit(obj, changed_signal, 0, gboolean(size));
}

bool ovg_object_request_update(OvgObject *obj)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), false);
    g_return_val_if_fail(!obj->being_updated, false);
    if (obj->update_pending)
        return false;
    OvgGraph *graph = ovg_object_get_graph(obj);
    // Without a graph no mark is set, so a later request made inside one still gets through.
    if (!graph)
        return false;
    ovg_graph_request_update(graph);
    obj->update_pending = true;
    return true;
}

void ovg_object_update(OvgObject *obj)
{
    g_return_if_fail(IS_OVG_OBJECT(obj));
    // Goes through a copy of the list, as updates may change the tree; a child that no longer
    // belongs to this parent is passed over.
    for (OvgObject *child : ovg_object_get_children(obj))
        if (child->parent == obj)
            ovg_object_update(child);
    // Tested after the children, so a request that one of them makes for its parent is met in the
    // same pass.
    if (!obj->update_pending)
        return;
    obj->update_pending = false;
    obj->being_updated = true;
    if (class_of(obj)->update)
        class_of(obj)->update(obj);
    obj->being_updated = false;
}

// ---- Copies, views, editors

static void copy_properties(const OvgObject *src, OvgObject *dst)
{
    guint n = 0;
    const Owned<GParamSpec *, g_free> specs(g_object_class_list_properties(class_of(src), &n));
    while (n-- > 0) {
        const GParamSpec *spec = specs.get()[n];
        if (!(spec->flags & OVG_PARAM_PERSISTENT))
            continue;
        GValue value = G_VALUE_INIT;
        g_value_init(&value, spec->value_type);
        g_object_get_property(const_cast<OvgObject *>(src), spec->name, &value);
        g_object_set_property(dst, spec->name, &value);
        g_value_unset(&value);
    }
}

OvgObject *ovg_object_dup(const OvgObject *src, OvgObject *new_parent)
{
    if (!src)
        return nullptr;
    g_return_val_if_fail(IS_OVG_OBJECT(src), nullptr);
    OvgObject *copy = nullptr;
    // In other cases the role makes the copy, while it is restored below.
    if (!src->role || src->caller_typed)
        copy = static_cast<OvgObject *>(g_object_new(G_OBJECT_TYPE(src), nullptr));
    if (new_parent)
        copy = ovg_object_restore_by_role(new_parent, src->role, copy);
    g_return_val_if_fail(copy != nullptr, nullptr);

    // Set after the joining, which gave the copy the role's initial position, and directly, so no
    // signal goes out.
    copy->position = src->position;
    copy_properties(src, copy);
    if (IS_OVG_DATASET(src)) {
        int first, last;
        ovg_dataset_dims(OVG_DATASET_CONST(src), &first, &last);
        for (int dim = first; dim <= last; ++dim)
            ovg_dataset_set_dim(OVG_DATASET(copy), dim, ov_data_dup(ovg_dataset_get_dim(OVG_DATASET_CONST(src), dim)));
    }
    for (const OvgObject *child : src->children)
        ovg_object_dup(child, copy);
    ovg_object_copy_unread(copy, src);
    // The copy may have got a grid when it was made; if the source has none, it must go.
    if (IS_OVG_CHART(src) && !static_cast<const OvgChart *>(src)->grid)
        ovg_chart_drop_grid(static_cast<OvgChart *>(copy));
    return copy;
}

OvgView *ovg_object_new_view(OvgObject *obj, OvgView *parent_view)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), nullptr);
    const GType type = class_of(obj)->view_type;
    return type ? static_cast<OvgView *>(g_object_new(type, "model", obj, "parent", parent_view, nullptr)) : nullptr;
}

GtkWidget *ovg_object_get_editor(OvgObject *obj, OvgDataAllocator *dalloc, QdlCmdContext *cc)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), nullptr);
    if (!class_of(obj)->editor)
        return nullptr;
    // Done first, so that the editor doesn't open on values that a pending update would still
    // change.
    if (OvgGraph *graph = ovg_object_get_graph(obj))
        ovg_graph_force_update(graph);
    return class_of(obj)->editor(obj, dalloc, cc);
}

// ---- The class

// Children leave while the records of all classes are still whole: on their way out they look at what is above them.
static void dispose(GObject *object)
{
    auto *obj = static_cast<OvgObject *>(object);
    // Each child leaves the list before its reference is dropped, and a second dispose, which
    // GObject allows, finds the list empty. Unlike in ovg_object_clear_parent, no signals, role
    // hooks or parent_changed handlers run here.
    while (!obj->children.empty()) {
        OvgObject *child = obj->children.back();
        obj->children.pop_back();
        child->parent = nullptr;
        g_object_unref(child);
    }
    object_parent_class<OvgObject, GObjectClass>()->dispose(object);
}

static void parent_changed(OvgObject *obj, bool was_set)
{
    // A whole branch moves at once, and this is how a legend hears that its chart has joined a
    // graph. A class with a handler of its own must call this one too, or the news stops there.
    for (OvgObject *child : ovg_object_get_children(obj))
        class_of(child)->parent_changed(child, was_set);
    if (IS_OVG_DATASET(obj))
        ovg_dataset_parent_changed(OVG_DATASET(obj), was_set);
    ovg_object_unread_parent_changed(obj, was_set);
}

static void fill_class(OvgObjectClass *klass)
{
    klass->dispose = dispose;
    klass->parent_changed = parent_changed;
    const GType type = G_TYPE_FROM_CLASS(klass);
    const auto signal = [type](const char *name, size_t slot, GType argument) {
        // The class's own handler, found by its offset in the class record, runs after those
        // connected in the usual way. G_TYPE_NONE as the argument stands for a signal that carries
        // none.
        return g_signal_new(name, type, G_SIGNAL_RUN_LAST, guint(slot), nullptr, nullptr, nullptr, G_TYPE_NONE,
                            argument == G_TYPE_NONE ? 0 : 1, argument);
    };
    changed_signal = signal("changed", offsetof(OvgObjectClass, changed), G_TYPE_BOOLEAN);
    name_changed_signal = signal("name-changed", offsetof(OvgObjectClass, name_changed), G_TYPE_NONE);
    child_added_signal = signal("child-added", offsetof(OvgObjectClass, child_added), type);
    child_removed_signal = signal("child-removed", offsetof(OvgObjectClass, child_removed), type);
    child_name_changed_signal = signal("child-name-changed", offsetof(OvgObjectClass, child_name_changed), type);
    children_reordered_signal = signal("children-reordered", offsetof(OvgObjectClass, children_reordered), G_TYPE_NONE);
}

GType ovg_object_get_type()
{
    static const GType type = object_class_register<OvgObject, OvgObjectFields, OvgObjectClass>(
        "OvgObject", G_TYPE_OBJECT, fill_class, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}
