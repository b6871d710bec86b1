// What people draw on a sheet: rectangles, ellipses, polygons, lines and arrows. All wear a style of the charts, which a
// dialog changes, and which is kept in files.
//
// A kind of drawing derives from SODrawing and fills what its class record adds to that of sheet objects.

#pragma once

#include "canvas/item.h"
#include "charts/style.h"
#include "objects/xml_object_out.h"

// Properties: "style".
struct SODrawingFields {
    Ref<OvgStyle> style; // never null
};
struct SODrawing : SheetObject, SODrawingFields {};
struct SODrawingClass : SheetObjectClass {
    OvgStylePart parts;       // of the style
    const char *dialog_title; // to be translated
    // Gives the item of a view the object's looks: a new one, and again whenever a property of the object changes.
    void (*dress)(const SheetObject *so, OvCanvasItem *item);
    // From the attributes by which old files tell it.
    void (*read_old_style)(OvgStyle *style, const xmlNode *tree);
};

GType so_drawing_get_type(); // abstract
GType qdl_so_filled_get_type();
GType qdl_so_polygon_get_type();
GType qdl_so_line_get_type();

// Opens the dialog for an object's style, and takes over the default one. The dialogs' floor fills it in.
extern void (*so_drawing_edit_style)(SheetObject *so, SheetControl *sc, OvgStyle *style, OvgStyle *default_style,
                                     const char *title);

// ---- For the kinds of drawings

SheetObjectView *so_drawing_view(SheetObject *so, void *container, OvCanvasItem *item);

Outcome so_drawing_read_style(SheetObject *so, xmlNode *tree);
void so_drawing_write_style(const SheetObject *so, OvgXmlOut &out);

// Lines without a width are as thin as can be seen.
void so_drawing_set_width(OvCanvasItem *item, const OvgStyleLine &line);
void so_drawing_stroke(cairo_t *cr, const OvgStyleLine &line);
