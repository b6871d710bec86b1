// The base of all combos: a widget that shows the current choice, and beside it an arrow that opens a window with more.
//
// The contents of that window can be torn off, by a strip above them, into a window of their own that stays open. The
// arrow still brings them below the combo then; they go back when something was chosen. Escape closes both windows.
//
// A class that derives from this one makes its widgets in `constructed`, after its parent's, and hands them to
// ov_combo_box_construct. It calls ov_combo_box_popup_hide whenever the user has chosen. A toggle button that shows the
// choice goes down and up with the arrow: its "clicked" means nothing while _ov_combo_is_updating.
//
// Signal: "pop_down_done" (GtkWidget *contents) -> gboolean, when the contents were closed. A handler that answers true
// has taken them over: the combo lets them go and opens no more.

#pragma once

#include "base/object.h"
#include "base/own.h"

#include <gtk/gtk.h>

#include <optional>
#include <string>

struct OvComboBoxFields {
    GtkWidget *display_widget = nullptr; // these stand in the box
    GtkWidget *arrow_button = nullptr;
    Ref<GtkWidget> toplevel;                // the window below the combo; null once the combo is destroyed
    Ref<GtkWidget> tearoff_window;          // null until the contents are torn off for the first time
    GtkWidget *popup = nullptr;             // holds the strip and the contents, and moves between the two windows
    GtkWidget *tearable = nullptr;          // the strip
    GtkWidget *popdown_container = nullptr; // the contents
    bool torn_off = false;
    bool updating_buttons = false;
    std::optional<GdkPoint> opening_press; // where the arrow was pressed, until that mouse button is released
    std::optional<std::string> title;
};
struct OvComboBox : GtkBox, OvComboBoxFields {};
struct OvComboBoxClass : GtkBoxClass {
    void (*set_title)(OvComboBox *combo, const char *title); // tells the contents; may be null
    // Sizes the contents before they are shown below the combo, on a monitor of that size; may be null.
    void (*fit_contents)(OvComboBox *combo, const GdkRectangle *monitor);
};

GType ov_combo_box_get_type();
inline bool IS_OV_COMBO_BOX(const void *object)
{
    return object_is_a(object, ov_combo_box_get_type());
}

// Both widgets go over to the combo. The contents can be torn off until ov_combo_box_set_tearable says otherwise.
void ov_combo_box_construct(OvComboBox *combo, GtkWidget *display_widget, GtkWidget *popdown_container);
void ov_combo_box_set_display(OvComboBox *combo, GtkWidget *display_widget);

void ov_combo_box_popup_display(OvComboBox *combo);
void ov_combo_box_popup_hide(OvComboBox *combo); // contents that are torn off stay open, in their own window

// Whether a mouse button that is released over the contents chooses there. It doesn't when it only ends the press that
// opened them: near the bottom of the screen they cover the arrow. To be asked once for each release.
bool ov_combo_box_release_chooses(OvComboBox *combo, const GdkEventButton *release);

OvComboBox *ov_combo_box_around(GtkWidget *widget); // among whose contents the widget is, or null

// Where on the screen the contents open: below the combo, but not beyond the right and the bottom edge.
GdkPoint ov_combo_box_get_pos(OvComboBox *combo);

void ov_combo_box_set_tearable(OvComboBox *combo, bool tearable);
void ov_combo_box_set_relief(OvComboBox *combo, GtkReliefStyle relief);
void ov_combo_box_set_tooltip(OvComboBox *combo, const char *text);

// The title of the window of torn-off contents, which takes it when it is made.
void ov_combo_box_set_title(OvComboBox *combo, const char *title);
const char *ov_combo_box_get_title(const OvComboBox *combo); // null when there is none

bool _ov_combo_is_updating(const OvComboBox *combo);
