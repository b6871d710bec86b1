// A label whose text can be edited in place after a double click: the names of sheets on their tabs.
//
// It shows one line, and of a long text the beginning and the end: no window can be narrower than one of its tabs.
//
// Enter, a click elsewhere, which doesn't notice it, and whoever else gets the keyboard end the editing; Escape gives it up.
//
// Signal: "edit_finished" (const char *text) -> gboolean. The text is null when it is what it was before. A handler
// that answers true has refused it: the label goes on showing the old one.

#pragma once

#include "base/object.h"
#include "base/own.h"

#include <gtk/gtk.h>

#include <string>

struct EditableLabelFields {
    std::string text;
    Weak<GtkWidget> label, entry; // one of the two is shown; the entry comes with the first editing
    bool is_editing = false;
    Ref<GtkCssProvider> colors; // of the label, once it has any
};
struct EditableLabel : GtkEventBox, EditableLabelFields {};
struct EditableLabelClass : GtkEventBoxClass {};
GType editable_label_get_type();
inline bool IS_EDITABLE_LABEL(const void *object)
{
    return object_is_a(object, editable_label_get_type());
}

// The colours may be null: then they are the theme's.
GtkWidget *editable_label_new(const char *text, const GdkColor *base_color, const GdkColor *text_color);
void editable_label_set_color(EditableLabel *el, const GdkColor *base_color, const GdkColor *text_color);

void editable_label_set_text(EditableLabel *el, const char *text);
const char *editable_label_get_text(const EditableLabel *el); // not what is being typed

void editable_label_start_editing(EditableLabel *el);
bool editable_label_finish_editing(EditableLabel *el); // false when the text was refused
