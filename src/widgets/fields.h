// The fields of dialogs: what is typed into them as numbers, which one of a group is chosen, and how they belong together.

#pragma once

#include "core/format/format.h"
#include "core/value/date.h"

#include <gtk/gtk.h>

#include <string>
#include <vector>

// ---- Numbers in entries, as a person of this locale writes them. `update` writes the number back the way it is understood.
// These answer true when the text is NOT such a number; the result is 0 then.

// `format` may be null; `dates`: how a date that is typed becomes a number.
bool entry_to_float_with_format(GtkEntry *entry, double *number, bool update, StyleFormat *format,
                                const QdlDateConventions *dates = nullptr);
bool entry_to_float_with_format_default(GtkEntry *entry, double *number, bool update, StyleFormat *format,
                                        double instead_of_nothing);
bool entry_to_int(GtkEntry *entry, int *number, bool update);

// GTK would read "1,000" as 1. Dialogs that are dressed (dialog_layout.h) have all of them so.
void spin_reads_as_written(GtkSpinButton *spin);

void float_to_entry(GtkEntry *entry, double number);
void int_to_entry(GtkEntry *entry, int number);

// ---- Focus

// Enter in the field, or in whatever else sends "activate", does what the dialog is for. The entries of a layout do so by
// themselves.
void quadrel_editable_enters(GtkWindow *window, GtkWidget *editable);
void focus_on_entry(GtkEntry *entry);             // with its whole text selected; null: nothing
void entry_is_replaced(GtkWidget *entry);         // a first click chooses the whole text, as toolbars have it
void qdl_widget_disable_focus(GtkWidget *widget); // and of all that it contains

// Choosing the button leads to its entry, and typing into the entry chooses the button.
void qdl_link_button_and_entry(GtkToggleButton *button, GtkWidget *entry);

// What is being typed in a dialog counts now: a number, what is typed over a combo's choice, a cell of a list. Dialogs that are
// dressed (dialog_layout.h) do so by themselves when the focus goes elsewhere in them, and before any handler of a button runs.
void field_finish(GtkWindow *dialog);

// ---- Where the things that a field is for differ, it marks nothing. So whatever is chosen there is a change.

// Neither on nor off, until it is clicked, which turns it on.
void toggle_show_none(GtkToggleButton *button);
// An empty field, which may stay so. For numbers from 0 up.
void spin_show_none(GtkSpinButton *spin);
// GTK leaves a group of radio buttons without a choice only while one of them that is never seen is on: this one.
GtkToggleButton *radio_group_none(GtkWidget *button);

// ---- What is wrong

// Says below a field what to do about it, and leads there. The words go when the field is changed, or when another one of the
// same dialog is wrong. A null text takes them away.
void field_complain(GtkWidget *field, const char *text);

// For a number that may be left out: true, after saying so there, when the entry holds something else.
bool entry_is_no_number(GtkEntry *entry, StyleFormat *format, const QdlDateConventions *dates);

// ---- Groups, combos and texts

// Which button of a group is on, in the order in which they were made; 0 when none is.
int gtk_radio_group_get_selected(GSList *group);

// Gives a combo rows with an icon, which may be null, and a text.
struct ComboRow {
    const char *icon_name, *text;
};
void combo_fill(GtkComboBox *combo, const std::vector<ComboRow> &rows);

std::string quadrel_textview_get_text(GtkTextView *view);
void quadrel_textview_set_text(GtkTextView *view, const char *text);

// For people who can't see which label belongs to a control.
void qdl_setup_label_atk(GtkWidget *label, GtkWidget *target);

// Its width in pixels.
int qdl_measure_string(PangoContext *context, const PangoFontDescription *font, const char *text);
