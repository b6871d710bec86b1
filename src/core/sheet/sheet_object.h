// Sheet objects: what floats over the cells. Comments, drawings, charts, pictures and form controls derive from this.
//
// A sheet holds one reference to each of its objects, in the order in which they cover each other, and an object is anchored
// to cells, which it follows. Each pane of each window that shows the sheet has a view of the object, a canvas item;
// here it is known by its interface alone.

#pragma once

#include "core/base/flags.h"
#include "core/base/object.h"
#include "core/value/range.h"

#include <cairo.h>
#include <libxml/tree.h>

#include <vector>

struct QdlExprRelocateInfo;
struct SheetControl;
struct XmlParseContext;

enum SheetObjectFlags {
    SO_FLAG_VISIBLE = 0x1,
    SO_FLAG_PRINTABLE = 0x2,
    SO_FLAG_FORM_CONTROL = 0x4,
    SO_FLAG_MOVES_WITH_CELLS = 0x10000
};
FLAG_OPERATORS(SheetObjectFlags)

enum SheetObjectAnchorType { SO_ANCHOR_FROM_START = 16, SO_ANCHOR_FROM_END = 17 };
enum SheetObjectDirection { SO_DIR_UP_LEFT = 0x00, SO_DIR_RIGHT = 0x01, SO_DIR_DOWN = 0x10, SO_DIR_DOWN_RIGHT = 0x11, SO_DIR_UNTRACKED = 0xff };

struct SheetObjectAnchor {
    Range cell_bound = {{0, 0}, {1, 1}};
    // Left, top, right and bottom edge, as fractions of the column or row in which each lies; measured from where the
    // type says.
    float offset[4] = {};
    int type[4] = {SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_START};
    int direction = SO_DIR_UNTRACKED; // where the second point lies, seen from the first
};

struct SheetObjectView; // an interface of canvas items

// A row of an object's context menu.
struct SheetObjectAction {
    const char *icon;
    const char *label;
    int submenu; // 1 opens one, -1 closes it
    void (*func)(struct SheetObject *so, SheetControl *sc);
};

struct SheetObjectFields {
    Sheet *sheet = nullptr;                // null while it is on none
    std::vector<SheetObjectView *> views;  // not owned; one for each pane
    SheetObjectAnchor anchor;
    SheetObjectFlags flags = SO_FLAG_VISIBLE | SO_FLAG_PRINTABLE | SO_FLAG_MOVES_WITH_CELLS;
};
struct SheetObject : GObject, SheetObjectFields {};
struct SheetObjectClass : GObjectClass {
    // The class's part of joining and leaving a sheet; true refuses.
    bool (*set_sheet)(SheetObject *so, Sheet *sheet);
    bool (*clear_sheet)(SheetObject *so);
    SheetObjectView *(*new_view)(SheetObject *so, void *container);
    void (*populate_menu)(SheetObject *so, std::vector<SheetObjectAction> &actions);
    void (*user_config)(SheetObject *so, SheetControl *sc); // opens its dialog; null when it has none
    bool (*read_xml_dom)(SheetObject *so, const char *type_name, const XmlParseContext *ctxt, xmlNode *tree); // true: failed
    bool (*write_xml_dom)(const SheetObject *so, const XmlParseContext *ctxt, xmlNode *tree);                 // true: failed
    void (*print)(const SheetObject *so, cairo_t *cr, double width, double height); // in points, from its top left
    void (*copy)(SheetObject *dst, const SheetObject *src); // null: it can't be duplicated
    void (*default_size)(const SheetObject *so, double *width, double *height);     // in points
    bool rubber_band_directly;   // its own view follows the mouse
    const char *xml_export_name; // null: the type's name
};

GType sheet_object_get_type(); // abstract
inline bool IS_SHEET_OBJECT(const void *object) { return object_is_a(object, sheet_object_get_type()); }

struct SheetObjectViewIface : GTypeInterface {
    void (*destroy)(SheetObjectView *view);
    void (*set_bounds)(SheetObjectView *view, const double coords[4], bool visible); // in canvas pixels
};
GType sheet_object_view_get_type();

// Joining takes a reference. Both answer true when they failed.
bool sheet_object_set_sheet(SheetObject *so, Sheet *sheet);
bool sheet_object_clear_sheet(SheetObject *so);
Sheet *sheet_object_get_sheet(const SheetObject *so);

// Those of exactly that type (G_TYPE_NONE: all) that lie wholly in the range (null: everywhere).
std::vector<SheetObject *> sheet_objects_get(const Sheet *sheet, const Range *r, GType t);
void sheet_objects_clear(const Sheet *sheet, const Range *r, GType t);
void sheet_object_clone_sheet(const Sheet *src, Sheet *dst, const Range *range);
void sheet_objects_relocate(const QdlExprRelocateInfo *rinfo, bool update);
SheetObject *sheet_object_dup(const SheetObject *so); // a new one on no sheet, or null

void sheet_object_anchor_init(SheetObjectAnchor *anchor, const Range *cell_bound, const float offsets[4],
                              const int types[4], int direction); // null: the default
const SheetObjectAnchor *sheet_object_get_anchor(const SheetObject *so);
Range *sheet_object_get_range(SheetObject *so); // of its anchor
void sheet_object_set_anchor(SheetObject *so, const SheetObjectAnchor *anchor);
void sheet_object_anchor_to_pts(const SheetObjectAnchor *anchor, const Sheet *sheet, double coords[4]);
void sheet_object_position_pts_get(const SheetObject *so, double coords[4]);
void sheet_object_direction_set(SheetObject *so, const double coords[4]);
void sheet_object_default_size(const SheetObject *so, double *width, double *height);
void sheet_object_update_bounds(SheetObject *so, const CellPos *pos); // null: always

void sheet_object_new_view(SheetObject *so, void *container);
SheetObjectView *sheet_object_get_view(const SheetObject *so, const void *container); // or null
SheetObject *sheet_object_view_get_so(const SheetObjectView *view);
void sheet_object_view_set_bounds(SheetObjectView *view, const double coords[4], bool visible);
void sheet_object_view_destroy(SheetObjectView *view);
// Over (or under) so many others; the answer is how far it went.
int sheet_object_adjust_stacking(SheetObject *so, int positions);
bool sheet_object_rubber_band_directly(const SheetObject *so);

bool sheet_object_can_print(const SheetObject *so);
void sheet_object_print(const SheetObject *so, cairo_t *cr, double width, double height);

void sheet_objects_init();
