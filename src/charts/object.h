// The tree of a chart. All that a chart consists of is an OvgObject: the graph at its root, the charts in it, and their
// axes, plots, series, legends and titles.
//
// A child hangs in its parent under a role, which says what kind of object it is, where it may stand, how it is named
// and what else happens when it comes or goes. The parent holds one reference to each child. Children stand in the order
// of their roles: titles and legends first, then grid, axes and plots; those of one role in the order in which they came.
//
// Nothing is computed at once. Whoever changes an object requests an update; the graph then updates all that asked in one
// pass at idle time, children before their parents. "changed" tells the views to lay out or to draw again.
//
// Signals: "changed" (gboolean: it may need another size), "name-changed", "child-added" (OvgObject *),
// "child-removed" (OvgObject *), "child-name-changed" (OvgObject *: the object or anything below it), "children-reordered".
//
// The headers of this floor also serve the modules that draw plots. These are written in C++, and find the functions by
// their plain names.

#pragma once

#include "base/flags.h"
#include "base/object.h"
#include "base/own.h"

#include <libxml/tree.h>

#include <map>
#include <optional>
#include <string>
#include <vector>

struct OvData;
struct OvgDataAllocator;
struct OvgGraph;
struct OvgObject;
struct OvgTheme;
struct OvgView;
struct QdlCmdContext;
typedef struct _GtkWidget GtkWidget;

// Where a child stands: on one side of its parent's area and there aligned, or wherever the parent itself puts it.
enum OvgObjectPos : unsigned {
    OVG_POS_NORTH = 0x01,
    OVG_POS_SOUTH = 0x02,
    OVG_POS_EAST = 0x04,
    OVG_POS_WEST = 0x08,
    OVG_POS_COMPASS = 0x0f,
    OVG_POS_ALIGN_FILL = 0x00,
    OVG_POS_ALIGN_START = 0x10,
    OVG_POS_ALIGN_END = 0x20,
    OVG_POS_ALIGN_CENTER = 0x30,
    OVG_POS_ALIGN = 0x30,
    OVG_POS_SPECIAL = 0x40, // by the parent
    OVG_POS_MANUAL = 0x80,  // not supported
    OVG_POS_PLACES = 0xf8f  // what a role restricts
};
FLAG_OPERATORS(OvgObjectPos)

enum OvgObjectNaming { OVG_NAMING_MANUAL, OVG_NAMING_BY_ROLE, OVG_NAMING_BY_TYPE };

// The hooks may be null.
struct OvgObjectRole {
    const char *id;         // also its name in files
    const char *child_type; // the name of the class
    unsigned priority;
    OvgObjectPos allowed_positions, initial_position;
    OvgObjectNaming naming_rule;
    bool (*may_add)(const OvgObject *parent);   // null: always
    bool (*may_remove)(const OvgObject *child); // null: always
    OvgObject *(*allocate)(OvgObject *parent);  // null: a plain new one
    void (*post_add)(OvgObject *parent, OvgObject *child);
    void (*begin)(OvgObject *parent, OvgObject *child); // after that, for one that comes from no file and no other tree
    void (*pre_remove)(OvgObject *parent, OvgObject *child);
    void (*post_remove)(OvgObject *parent, OvgObject *child);
    int user; // for the hooks
};

// An element of a file that this program can't read, for want of a module. It is written back where it stood. What it reads
// from cells follows them meanwhile.
struct OvgUnreadElement {
    size_t followers; // the number of children after it
    std::shared_ptr<xmlDoc> content;
    std::vector<std::pair<xmlNode *, Ref<OvData>>> data; // of its elements that hold some; registered with the graph
};

struct OvgObjectFields {
    std::optional<std::string> given_name; // by a person
    std::optional<std::string> generated_name;
    const OvgObjectRole *role = nullptr;
    OvgObject *parent = nullptr;       // not owned
    std::vector<OvgObject *> children; // a reference each
    OvgObjectPos position = OVG_POS_SPECIAL;
    bool update_pending = false;
    bool being_updated = false;
    bool caller_typed = false; // the role didn't choose its class: files must name it
    std::vector<OvgUnreadElement> unread;
    std::map<std::string, unsigned> highest_names; // the last "Series12" among the children; none: to be looked for
};
struct OvgObject : GObject, OvgObjectFields {};

struct OvgObjectRoles; // by their ids

struct OvgObjectClass : GObjectClass {
    const OvgObjectRoles *roles;
    GType view_type;        // what draws it, or 0
    bool notify_via_parent; // its parent sends "changed" for it

    // All may be null. A class that replaces parent_changed calls its parent class's, too.
    void (*update)(OvgObject *obj); // computes what follows from its data. No update may be requested for it in here
    void (*parent_changed)(OvgObject *obj, bool was_set); // after it got its parent, or before it loses it
    const char *(*type_name)(const OvgObject *obj);
    GtkWidget *(*editor)(OvgObject *obj, OvgDataAllocator *dalloc, QdlCmdContext *cc);

    void (*changed)(OvgObject *obj, gboolean size); // of the signals
    void (*name_changed)(OvgObject *obj);
    void (*child_added)(OvgObject *parent, OvgObject *child);
    void (*child_removed)(OvgObject *parent, OvgObject *child);
    void (*child_name_changed)(OvgObject *obj, OvgObject *child);
    void (*children_reordered)(OvgObject *obj);
};

G_BEGIN_DECLS

GType ovg_object_get_type(); // abstract
inline bool IS_OVG_OBJECT(const void *object)
{
    return object_is_a(object, ovg_object_get_type());
}

// For class records: adds roles from a table that stays. A class has those of its parent class, too.
void ovg_object_register_roles(OvgObjectClass *klass, const OvgObjectRole *roles, size_t n_roles);
const OvgObjectRole *ovg_object_find_role_by_name(const OvgObject *obj, const char *name); // or null
// What may be added now, in the order in which it is offered.
std::vector<const OvgObjectRole *> ovg_object_possible_additions(const OvgObject *parent);

// These take over the caller's reference to `child`, or have the role make one when it is null. They answer with the
// child, which its parent now owns, or null when the role refused it.
OvgObject *ovg_object_add_by_role(OvgObject *parent, const OvgObjectRole *role, OvgObject *child);
OvgObject *ovg_object_add_by_name(OvgObject *parent, const char *role_id, OvgObject *child);
// The same for what has been there before, in a file or another tree: the role isn't asked whether it may.
OvgObject *ovg_object_restore_by_role(OvgObject *parent, const OvgObjectRole *role, OvgObject *child);
// The step by which they link the two; the parent takes over the reference. A null name is made from the role.
bool ovg_object_set_parent(OvgObject *child, OvgObject *parent, const OvgObjectRole *role, const char *name);
// Takes an object out of its tree, with all below it. The caller gets the parent's reference. False: it stays.
bool ovg_object_clear_parent(OvgObject *obj);
bool ovg_object_is_deletable(const OvgObject *obj);

OvgObject *ovg_object_get_parent(const OvgObject *obj);
OvgObject *ovg_object_get_parent_typed(const OvgObject *obj, GType type); // itself or the nearest above it, or null
OvgGraph *ovg_object_get_graph(const OvgObject *obj);                     // or null
OvgTheme *ovg_object_get_theme(const OvgObject *obj);                     // of its graph, or null
// Without a role: all.
std::vector<OvgObject *> ovg_object_get_children(const OvgObject *obj, const OvgObjectRole *role = nullptr);
// Null unless there is just one.
OvgObject *ovg_object_get_child_by_role(const OvgObject *obj, const OvgObjectRole *role);

const char *ovg_object_get_name(const OvgObject *obj); // null when it has none
void ovg_object_set_name(OvgObject *obj, const char *name);
void ovg_object_emit_names_changed(OvgObject *obj); // also of what it shows, which a legend lists
OvgObjectPos ovg_object_get_pos(const OvgObject *obj);
bool ovg_object_set_pos(OvgObject *obj, OvgObjectPos pos); // false: its role doesn't allow it

// Among siblings of like roles. `toward_front`: to be drawn earlier.
void ovg_object_can_reorder(const OvgObject *obj, bool *toward_front, bool *toward_back);
// One place on, or past all. The answer is the sibling that then stands before it, or null.
OvgObject *ovg_object_reorder(OvgObject *obj, bool toward_front, bool past_equals);

void ovg_object_emit_changed(OvgObject *obj, bool size);
bool ovg_object_request_update(OvgObject *obj); // whether it is newly due
void ovg_object_update(OvgObject *obj);         // for the graph: the pass itself

// A new object with all below it, with names of their own. Under a new parent, which then owns it; the caller owns one
// without a parent. Null when there is nothing to copy.
OvgObject *ovg_object_dup(const OvgObject *src, OvgObject *new_parent);

OvgView *ovg_object_new_view(OvgObject *obj, OvgView *parent_view); // which owns it; null when the object is not drawn
GtkWidget *ovg_object_get_editor(OvgObject *obj, OvgDataAllocator *dalloc, QdlCmdContext *cc); // floating, or null

G_END_DECLS
