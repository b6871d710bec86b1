// Form controls: sheet objects that are live widgets on the grid. They take the mouse themselves, except for the button that
// opens the object's menu, and aren't printed.
//
// An object holds what its widgets show; every pane has a widget of its own. Changing the object shows it in all of them:
// control_update. A kind of control says in its class which label, links and values it has; joining a sheet, files, copies
// and views are the same for all and stand here. The kinds are in control_number.h, control_toggle.h and control_list.h, and
// frames and buttons, which have no value, at the end of this file.

#pragma once

#include "objects/control_link.h"

#include <gtk/gtk.h>

#include <span>
#include <vector>

// What a control's element in a file says, in this order.
using ControlAttributes = std::vector<std::pair<std::string, std::string>>;

struct SheetObjectWidgetFields {
    std::string label;              // in kinds that have none, empty
    std::vector<ControlLink> links; // those of its class, in that order; never moved
    bool being_updated = false;     // by the control itself: its widgets' signals mean nothing
};
struct SheetObjectWidget : SheetObject, SheetObjectWidgetFields {};

struct SheetObjectWidgetClass : SheetObjectClass {
    GtkWidget *(*create_widget)(SheetObject *so, SheetControl *sc); // for the pane of that grid
    void (*show)(SheetObject *so, GtkWidget *widget); // the control's values and place have changed; may be null
    std::span<const ControlLinkKind> links;
    bool is_of_row;        // lists have one in each row; others may cover many
    const char *new_label; // of a new one, to be translated; null: this kind has no label
    const char
        *label_missing; // what the log says when a file has none and the control isn't read; null: it may lack it
    // The values besides label and links. These may be null.
    void (*write)(const SheetObject *so, ControlAttributes &attributes);
    void (*read)(SheetObject *so, const xmlNode *element);
    void (*copy_values)(SheetObject *dst, const SheetObject *src);
};

GType sheet_object_widget_get_type(); // abstract
inline SheetObjectWidget *control_of(const SheetObject *so)
{
    return static_cast<SheetObjectWidget *>(const_cast<SheetObject *>(so));
}

void control_update(SheetObject *so); // shows the control's values in each of its widgets
void control_set_label(SheetObject *so, const char *text);
ControlAttributes control_attributes(const SheetObject *so); // all that a person has set

// The dialog for a control's label, links and values, which the dialogs' floor fills in; and the class operation that opens it.
extern void (*control_settings)(SheetObject *so, SheetControl *sc);
void control_user_config(SheetObject *so, SheetControl *sc);

void sheet_object_widget_register(); // makes the types, so that files can name them

// ---- Without a value

GType sheet_widget_frame_get_type();
GType sheet_widget_button_get_type(); // "text" and "markup", a list of Pango attributes, are properties
inline void sheet_widget_button_set_label(SheetObject *so, const char *text)
{
    control_set_label(so, text);
}
void sheet_widget_button_set_markup(SheetObject *so, PangoAttrList *markup); // null: none
