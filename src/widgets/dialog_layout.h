// How a dialog is written, so that all of them look and answer alike.
//
// A layout, data/glade/NAME.ui, is a GtkBuilder file that says what stands where, and no distances. Loading it dresses its
// windows and loose parts. What is built in code is dressed by its maker, once everything is in it: dialog_dress.
//
//     <object class="GtkDialog" id="sort">
//       <property name="title" translatable="yes">Sort</property>
//       <child internal-child="vbox"><object class="GtkBox">
//         <child><object class="GtkBox">                                        a group
//           <property name="orientation">vertical</property>
//           <child><object class="GtkLabel">                                    its heading
//             <property name="label" translatable="yes">Range</property><style><class name="heading"/></style></object></child>
//           <child><object class="GtkGrid"> ... </object></child>               its contents, 12 further in
//         </object></child>
//         <child internal-child="action_area"><object class="GtkButtonBox">     help first, the dialog's purpose last
//           <child><object class="GtkButton" id="help_button"/></child>
//           <child><object class="GtkButton" id="cancel_button"/></child>
//           <child><object class="GtkButton" id="ok_button">
//             <property name="label" translatable="yes">_Sort</property></object></child>
//         </object></child>
//       </object></child>
//     </object>
//
// What dressing does, where the layout says nothing else:
// - 12 around the contents and the pages of a notebook with tabs, 18 between groups, 6 between rows, 12 from a label to its control.
// - Labels begin at the left, headings are bold. An underscore in a label marks its key, also in buttons; a label right
//   before a control in its grid or box is that control's label, for the key and for people who can't see.
// - Boxes of the style class "along-screen" are horizontal on a screen that is wider than high, and vertical on others; those of
//   "across-screen" the other way round. So dialogs with much in them fit both.
// - Lists and texts that scroll take the room that is left, and have an edge.
// - Buttons named for OK, Cancel, Close, Apply or Help need no text. Help stands apart at the left. The last one is what Enter
//   does, in every entry.
// - Spin buttons read numbers as they are written in the country.
// - What is still being typed when the focus goes elsewhere, or when a button is pressed, counts first: field_finish, in fields.h.
// Then show it with one of the ways in dialog.h, which see to Escape and to the place on the screen.

#pragma once

#include "base/own.h"
#include "core/io/cmd_context.h"

#include <gtk/gtk.h>

// Loads a layout: a file's name, absolute or in the program's folder of layouts. `root`: only this object and what is in it;
// null for all. `domain`: whose translations; null for the program's. When the file can't be read, tells `cc`, which may be
// null, and gives none.
//
// A layout holds its widgets until it is given back; windows live on until they are destroyed.
Ref<GtkBuilder> qdl_glade_xml_new(QdlCmdContext *cc, const char *file, const char *root, const char *domain);

// A widget of a layout by its id, or null.
GtkWidget *layout_widget(GtkBuilder *layout, const char *id);

// Moves a part of a layout into a widget that is made of it. The window in which it stood goes.
void layout_take(GtkBuilder *layout, const char *id, GtkBox *box);

// Which one of these toggle buttons is on: its index, or -1.
int quadrel_glade_group_value(GtkBuilder *layout, const std::vector<const char *> &ids);

void dialog_dress(GtkWidget *window); // or a part of one
