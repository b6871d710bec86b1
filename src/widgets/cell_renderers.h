// Renderers for the lists of dialogs: a text with a background and, where it can be edited, a frame; the same, edited as a
// formula for which ranges can be picked; and a picture that is switched on and off by a click.

#pragma once

#include "base/own.h"
#include "widgets/expr_entry.h"

// ---- Text

struct QuadrelCellRendererText : GtkCellRendererText {};
struct QuadrelCellRendererTextClass : GtkCellRendererTextClass {};
GType quadrel_cell_renderer_text_get_type();
GtkCellRenderer *quadrel_cell_renderer_text_new();

// ---- Formulas. What was typed counts when the person goes elsewhere in the dialog, but stays open while a range is picked
// in another window. Escape gives it up.

struct QuadrelCellRendererExprEntryFields {
    Weak<WorkbookControl> wbcg;
    Weak<QdlExprEntry> entry; // while a cell is edited
};
struct QuadrelCellRendererExprEntry : QuadrelCellRendererText, QuadrelCellRendererExprEntryFields {};
struct QuadrelCellRendererExprEntryClass : QuadrelCellRendererTextClass {};
GType quadrel_cell_renderer_expr_entry_get_type();
GtkCellRenderer *quadrel_cell_renderer_expr_entry_new(WorkbookControl *wbcg);
void quadrel_cell_renderer_expr_entry_editing_done(QdlExprEntry *entry, QuadrelCellRendererExprEntry *renderer);

// ---- A picture in place of a check box: the property "pixbuf". Without one nothing is shown.

struct QuadrelCellRendererToggleFields {
    Ref<GdkPixbuf> pixbuf; // or null
};
struct QuadrelCellRendererToggle : GtkCellRendererToggle, QuadrelCellRendererToggleFields {};
struct QuadrelCellRendererToggleClass : GtkCellRendererToggleClass {};
GType quadrel_cell_renderer_toggle_get_type();
GtkCellRenderer *quadrel_cell_renderer_toggle_new();
