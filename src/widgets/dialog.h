// Showing dialogs and messages. How a dialog is written stands in dialog_layout.h.
//
//     modal, an answer is needed:          quadrel_dialog_run (parent, dialog)
//     beside the window, one of its kind:  if (quadrel_dialog_raise_if_exists (parent, "sort-dialog"))
//                                              return;
//                                          ... load it, fill it, connect it ...
//                                          quadrel_keyed_dialog (parent, dialog, "sort-dialog");
//                                          gtk_widget_show (dialog);
//     beside another dialog:               quadrel_non_modal_dialog (parent, dialog)
//
// Each of them puts the dialog over its parent, makes it fit the screen (screen_fit.h), gives it what is typed from then on
// (keys_ahead.h), closes it with the parent, and lets Escape cancel or close it. So whatever a dialog owns is given back when it is
// destroyed, however that came about. `parent` is a main window's toplevel or a dialog.
//
// Texts of messages are shown as they are, whatever they contain.

#pragma once

#include "core/io/error_info.h"

#include <gtk/gtk.h>

// ---- Running

// Answers with the first negative response, and destroys the dialog. Other responses are for the dialog's own handlers.
// Escape gives GTK_RESPONSE_CANCEL. `parent` may be null.
int quadrel_dialog_run(GtkWindow *parent, GtkDialog *dialog);

// Whether the person chose a file. The chooser is left to the caller, who reads the file's name and destroys it.
bool quadrel_dialog_file_selection(GtkWindow *parent, GtkFileChooser *chooser); // `parent` may be null

void quadrel_set_transient(GtkWindow *toplevel, GtkWindow *window); // centred over it, also when it isn't shown yet
void quadrel_non_modal_dialog(GtkWindow *toplevel, GtkWindow *dialog);

// In the window, the keypad's decimal key writes what numbers have there, a comma in many countries, whatever the keyboard says.
// What is put over another window has it already.
void keypad_writes_decimals(GtkWindow *window);

// One dialog for each key and parent. Raising answers with the dialog, or null when there is none.
void quadrel_keyed_dialog(GtkWindow *parent, GtkWindow *dialog, const char *key);
GtkWindow *quadrel_dialog_raise_if_exists(GtkWindow *parent, const char *key);

// ---- Messages. `parent` may be null. What is wrong with one field is said beside it: field_complain, in fields.h.

void quadrel_notice(GtkWindow *parent, GtkMessageType type, const char *text);
bool quadrel_dialog_question_yes_no(GtkWindow *parent, const char *text, bool default_yes);

// Doesn't wait. The notice in `slot`, if any, goes; the new one takes its place and clears it when it ends. Whoever owns the
// slot destroys the notice first: g_clear_pointer (&slot, gtk_widget_destroy).
void quadrel_notice_nonmodal(GtkWindow *parent, GtkWidget **slot, GtkMessageType type, const char *text);

// Without buttons yet. `primary` is bold; either text may be null.
GtkWidget *quadrel_message_dialog_new(GtkWindow *parent, GtkDialogFlags flags, GtkMessageType type, const char *primary,
                                      const char *secondary);

// The icon may be null; so may that of a button which is made alone. The last button added is the one at the right.
GtkWidget *quadrel_button_new_with_stock_image(const char *text, const char *stock_id);
GtkWidget *quadrel_dialog_add_button(GtkDialog *dialog, const char *text, const char *stock_id, int response);

GtkWidget *quadrel_error_info_dialog_new(const ErrorInfo *error);
void quadrel_error_info_dialog_show(GtkWindow *parent, const ErrorInfo *error);

// ---- Help. `link` is a section of the program's handbook (data/help/quadrel.html), such as "sect-data-entry".

// Opens the help viewer there; false, with the error where it is wanted, when it can't be started. An empty link: its start.
bool quadrel_help_display(const char *link, GError **error = nullptr);
void quadrel_init_help_button(GtkWidget *button, const char *link);
void quadrel_pbox_init_help(GtkWidget *dialog, const char *link); // for one that sends "help"
