#include "gui/grid_keys.h"

#include "core/sheet/sheet_update.h"
#include "gui/cell_editing.h"
#include "gui/scrolling.h"

#include <gdk/gdkkeysyms.h>

static gboolean key_press(GtkWidget *widget, GdkEventKey *event)
{
    SheetControlGUI *scg = reinterpret_cast<QdlCanvas *>(widget)->scg;
    const auto move = [&](int count, bool horizontal) {
        scg_cursor_move(scg, count, false, horizontal);
        sheet_update(scg->sheet);
        return true;
    };
    switch (event->keyval) {
    case GDK_KEY_Left:
        return move(-1, true);
    case GDK_KEY_Right:
    case GDK_KEY_Tab:
        return move(1, true);
    case GDK_KEY_Up:
        return move(-1, false);
    case GDK_KEY_Down:
    case GDK_KEY_Return:
        return move(1, false);
    case GDK_KEY_Escape:
        return wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_REJECT);
    }
    if (gdk_keyval_to_unicode(event->keyval) == 0 || event->state & GDK_CONTROL_MASK)
        return GTK_WIDGET_CLASS(g_type_class_peek(qdl_simple_canvas_get_type()))->key_press_event(widget, event);
    return wbcg_edit_start(scg_get_wbcg(scg), true, true) &&
           gtk_widget_event(GTK_WIDGET(wbcg_get_entry(scg_get_wbcg(scg))), reinterpret_cast<GdkEvent *>(event));
}

void grid_keys_fill(QdlCanvasClass *klass)
{
    GTK_WIDGET_CLASS(klass)->key_press_event = key_press;
}
