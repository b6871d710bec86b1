// Sheet objects: what floats over the cells. Comments, drawings, charts, pictures and form controls derive from this.
//
// A sheet holds one reference to each of its objects, in the order in which they cover each other, and an object is
// anchored to cells, which it follows. Each pane of each window that shows the sheet has a view of the object, a canvas
// item; here it is known by its interface alone. The order of the sheet's list is the one that holds, on screen, in print
// and in files: views are brought into it.
//
// Signals: "bounds-changed", upon which each pane places its view of the object anew, and "unrealized", when an object
// that leaves its sheet has lost its views.

#pragma once

#include "base/flags.h"
#include "base/object.h"
#include "base/outcome.h"
#include "core/value/range.h"

#include <cairo.h>
#include <libxml/tree.h>

#include <vector>

struct QdlExprRelocateInfo;
struct SheetControl;
struct XmlParseContext;
typedef struct _GsfXMLOut GsfXMLOut;

enum SheetObjectFlags {
    SO_FLAG_VISIBLE = 0x1,
    SO_FLAG_PRINTABLE = 0x2,
    SO_FLAG_FORM_CONTROL = 0x4,
    SO_FLAG_PICTURE = 0x8,
    SO_FLAG_OF_ROW = 0x10, // the check box of a task goes with its row, however tall it is
    SO_FLAG_MOVES_WITH_CELLS = 0x10000
};
FLAG_OPERATORS(SheetObjectFlags)

enum SheetObjectAnchorType { SO_ANCHOR_FROM_START = 16, SO_ANCHOR_FROM_END = 17 };
enum SheetObjectDirection {
    SO_DIR_UP_LEFT = 0x00,
    SO_DIR_RIGHT = 0x01,
    SO_DIR_DOWN = 0x10,
    SO_DIR_DOWN_RIGHT = 0x11,
    SO_DIR_UNTRACKED = 0xff
};

struct SheetObjectAnchor {
    Range cell_bound = {{0, 0}, {1, 1}};
    // Left, top, right and bottom edge, as fractions of the column or row in which each lies; measured from where the
    // type says.
    float offset[4] = {};
    int type[4] = {SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_START};
    int direction = SO_DIR_UNTRACKED; // where the second point lies, seen from the first
};

struct SheetObjectView; // an interface of canvas items

// A row of an object's context menu; without icon and label it parts two groups.
struct SheetObjectAction {
    const char *icon;  // a stock item, whose label is used when there is none here
    const char *label; // to be translated
    int submenu;       // 1 opens one, -1 closes it
    void (*func)(struct SheetObject *so, SheetControl *sc);
    const char *msg_domain = nullptr; // of the module whose translations have the label; null: the program's own
};

struct SheetObjectFields {
    Sheet *sheet = nullptr;               // null while it is on none
    std::vector<SheetObjectView *> views; // not owned; one for each pane
    SheetObjectAnchor anchor;
    // "Visible" says whether any of its columns and rows is shown.
    SheetObjectFlags flags = SO_FLAG_VISIBLE | SO_FLAG_PRINTABLE | SO_FLAG_MOVES_WITH_CELLS;
};
struct SheetObject : GObject, SheetObjectFields {};
struct SheetObjectClass : GObjectClass {
    void (*bounds_changed)(SheetObject *so); // of the signals
    void (*unrealized)(SheetObject *so);
    // The class's part of joining and leaving a sheet. An object that waits joins twice, without leaving before.
    Outcome (*set_sheet)(SheetObject *so, Sheet *sheet);
    Outcome (*clear_sheet)(SheetObject *so);
    void (*placed)(SheetObject *so); // a person has just put it on its sheet, new or copied by itself; may be null
    SheetObjectView *(*new_view)(SheetObject *so, void *container);
    void (*populate_menu)(SheetObject *so, std::vector<SheetObjectAction> &actions);
    void (*user_config)(SheetObject *so, SheetControl *sc); // opens its dialog; null when it has none
    Outcome (*read_xml_dom)(SheetObject *so, const char *type_name, const XmlParseContext *ctxt, xmlNode *tree);
    Outcome (*write_xml_dom)(const SheetObject *so, const XmlParseContext *ctxt, xmlNode *tree);
    // For modules that write the native format as a stream: adds to the object's element, which is open.
    void (*write_xml_sax)(const SheetObject *so, GsfXMLOut *output);
    void (*print)(const SheetObject *so, cairo_t *cr, double width, double height); // in points, from its top left
    void (*copy)(SheetObject *dst, const SheetObject *src);                         // null: it can't be duplicated
    void (*default_size)(const SheetObject *so, double *width, double *height);     // in points
    bool rubber_band_directly;                                                      // its own view follows the mouse
    const char *xml_export_name;                                                    // null: the type's name
};

GType sheet_object_get_type(); // abstract
inline bool IS_SHEET_OBJECT(const void *object)
{
    return object_is_a(object, sheet_object_get_type());
}

struct SheetObjectViewIface : GTypeInterface {
    void (*destroy)(SheetObjectView *view);
    void (*set_bounds)(SheetObjectView *view, const double coords[4], bool visible); // in the canvas's world
    // Puts the view directly below another one, or on top when that is null. False when the two lie in different layers.
    bool (*put_below)(SheetObjectView *view, SheetObjectView *above);
};
GType sheet_object_view_get_type();

// Joining takes a reference.
Outcome sheet_object_set_sheet(SheetObject *so, Sheet *sheet);
Outcome sheet_object_clear_sheet(SheetObject *so);
void sheet_object_placed(SheetObject *so); // tells its class
// For one that is on no sheet yet, but waits for its place or on the clipboard: what it reads goes where its cells go meanwhile.
// References without a sheet mean this one.
void sheet_object_follow_cells(SheetObject *so, Sheet *sheet);
Sheet *sheet_object_get_sheet(const SheetObject *so);

// Those of exactly that type (G_TYPE_NONE: all) that lie wholly in the range (null: everywhere). A comment lies where its
// cell is, also when that is merged with others.
std::vector<SheetObject *> sheet_objects_get(const Sheet *sheet, const Range *r, GType t);
void sheet_objects_clear(const Sheet *sheet, const Range *r, GType t);
// Onto a sheet without objects, as the last step of copying a sheet, or a range of it: from here on the copies, and formulas
// that came before, read `dst` where they named what was copied.
void sheet_object_clone_sheet(const Sheet *src, Sheet *dst, const Range *range);
// Objects follow the cells in which they start. Where cells are deleted, comments and form controls that start in them leave the
// sheet, and others only when they lie wholly there. Where other cells arrive, comments leave with theirs, and form controls only
// when one of the same kind arrives in the same cell, as that of a task which is moved onto another. `update`: a block of cells
// moves. Otherwise columns or rows came or went, and the sheet's next update places the objects. When a block returns, its
// command puts each object where it was.
void sheet_objects_relocate(const QdlExprRelocateInfo *rinfo, bool update);
// Before others move to where cells were deleted. Whole columns and rows see to their objects by themselves.
void sheet_objects_leave(Sheet *sheet, const Range &deleted);
SheetObject *sheet_object_dup(const SheetObject *so); // a new one on no sheet, or null

void sheet_object_anchor_init(SheetObjectAnchor *anchor, const Range *cell_bound, const float offsets[4],
                              const int types[4], int direction); // null: the default
const SheetObjectAnchor *sheet_object_get_anchor(const SheetObject *so);
const Range *sheet_object_get_range(const SheetObject *so); // of its anchor
void sheet_object_set_anchor(SheetObject *so, const SheetObjectAnchor *anchor);
// Where it lies, without rows and a last column at its edges that it hardly touches. It begins in the column where it is seen to.
Range sheet_object_cells(const SheetObject *so);
// Left, top, right and bottom edge.
void sheet_object_anchor_to_pts(const SheetObjectAnchor *anchor, const Sheet *sheet, double coords[4]);
void sheet_object_position_pts_get(const SheetObject *so, double coords[4]);
// Moves and sizes an anchor, so that its edges lie there.
void sheet_object_anchor_from_pts(SheetObjectAnchor *anchor, const Sheet *sheet, const double coords[4]);
// The direction from the first point to the second, where the anchor tracks it.
void sheet_object_direction_set(SheetObject *so, const double coords[4]);
void sheet_object_default_size(const SheetObject *so, double *width, double *height);
// After columns from `pos->col` on and rows from `pos->row` on changed; null: always.
void sheet_object_update_bounds(SheetObject *so, const CellPos *pos);

// The view in a pane, which its class makes, unless there is one. A new pane asks for the views of all objects, from the
// end of the sheet's list.
void sheet_object_new_view(SheetObject *so, void *container);
SheetObjectView *sheet_object_get_view(const SheetObject *so, const void *container); // or null
SheetObject *sheet_object_view_get_so(const SheetObjectView *view);
void *sheet_object_view_get_container(const SheetObjectView *view);
void sheet_object_view_set_bounds(SheetObjectView *view, const double coords[4], bool visible);
void sheet_object_view_destroy(SheetObjectView *view);
// Over (or under) so many others of the sheet's list; the answer is how far it went.
int sheet_object_adjust_stacking(SheetObject *so, int positions);
bool sheet_object_rubber_band_directly(const SheetObject *so);

// What every kind's context menu offers; a class puts its own rows between these.
void sheet_object_populate_menu(SheetObject *so, std::vector<SheetObjectAction> &actions);
extern std::vector<SheetObjectAction> sheet_object_common_actions; // the commands among them, which fill this at start

bool sheet_object_can_print(const SheetObject *so);
void sheet_object_print(const SheetObject *so, cairo_t *cr, double width, double height);

void sheet_objects_init();
