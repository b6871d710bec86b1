/*
 * Keeps the text being composed in the entry as ordinary characters, and remembers on the canvas
 * where that stretch starts and how long it is. Each change takes the old stretch out and puts the
 * new one in; a commit takes it out and inserts the final text. Both first ask can_type, which may
 * begin an edit. The handlers are connected when the canvas is first realized.
 */
#include "gui/input_method.h"

#include "gui/range_selection.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"

#include <cstring>

static GtkEntry *entry_of(const QdlCanvas *gcanvas)
{
    return qdl_expr_entry_get_entry(wbcg_get_entry_logical(scg_get_wbcg(gcanvas->scg)));
}

static GtkEditable *editable_of(const QdlCanvas *gcanvas)
{
    return GTK_EDITABLE(entry_of(gcanvas));
}

// Queued movement runs first, so that an edit begins in the cell where the cursor ends up. Beside
// a dialog no edit is started: text is taken only while the entry is redirected.
static bool can_type(QdlCanvas *gcanvas)
{
    WorkbookControlGUI *wbcg = scg_get_wbcg(gcanvas->scg);
    scg_run_queued_movement(gcanvas->scg);
    if (wbcg && wbcg_edit_get_guru(wbcg))
        return wbcg_edit_entry_redirect_p(wbcg);
    return wbcg && (wbcg_is_editing(wbcg) || wbcg_edit_start(wbcg, true, true));
}

static void remove_composition(QdlCanvas *gcanvas)
{
    // The count is zero before the deletion, so a handler that the deletion sets off can't remove
    // the stretch twice.
    if (const int length = std::exchange(gcanvas->preedit_chars, 0); length > 0)
        gtk_editable_delete_text(editable_of(gcanvas), gcanvas->preedit_start, gcanvas->preedit_start + length);
    gcanvas->preedit_attributes.reset();
}

// The reset may report an empty composition. The count is zero by then, so composed() returns
// early and starts no edit.
void grid_composition_cancel(QdlCanvas *gcanvas)
{
    remove_composition(gcanvas);
    gtk_im_context_reset(gcanvas->input_method.get());
}

void entry_composition_end(GtkEntry *entry, const std::string &composed, const std::function<void()> &reset)
{
    const std::string before = gtk_entry_get_text(entry);
    reset(); // some methods hand their text over by themselves
    bool has_letters = false;
    for (const char *c = composed.c_str(); *c; c = g_utf8_next_char(c))
        has_letters |= g_unichar_isalnum(g_utf8_get_char(c));
    // A lone "´" has no letter or digit and is dropped, while "ni" is kept. If the reset changed
    // the text, inserting here would double it.
    if (!has_letters || before != gtk_entry_get_text(entry))
        return;
    gtk_editable_delete_selection(GTK_EDITABLE(entry));
    int position = gtk_editable_get_position(GTK_EDITABLE(entry));
    gtk_editable_insert_text(GTK_EDITABLE(entry), composed.c_str(), int(composed.size()), &position);
    gtk_editable_set_position(GTK_EDITABLE(entry), position);
}

void grid_composition_end(QdlCanvas *gcanvas)
{
    const int start = gcanvas->preedit_start;
    // Read before the removal, which forgets the length. Without a composition it is empty, and
    // only the reset is left to do.
    const OwnedText composed(gtk_editable_get_chars(editable_of(gcanvas), start, start + gcanvas->preedit_chars));
    remove_composition(gcanvas);
    entry_composition_end(entry_of(gcanvas), composed.get(),
                          [=] { gtk_im_context_reset(gcanvas->input_method.get()); });
}

static void committed(GtkIMContext *, const char *text, QdlCanvas *gcanvas)
{
    if (!can_type(gcanvas))
        return;
    scg_rangesel_stop(gcanvas->scg, false);
    GtkEditable *entry = editable_of(gcanvas);
    remove_composition(gcanvas);
    int position = gtk_editable_get_position(entry);
    if (gtk_editable_get_selection_bounds(entry, nullptr, nullptr)) {
        gtk_editable_delete_selection(entry);
        position = gtk_editable_get_position(entry);
    } else if (gtk_entry_get_overwrite_mode(GTK_ENTRY(entry))) {
        // With "abc", the cursor at 1 and "x" committed, "b" goes and "axc" results. A selection
        // is replaced instead, and nothing behind it is overwritten.
        gtk_editable_delete_text(entry, position, position + 1);
    }
    gtk_editable_insert_text(entry, text, int(strlen(text)), &position);
    gtk_editable_set_position(entry, position);
}

static void composed(GtkIMContext *context, QdlCanvas *gcanvas)
{
    char *text;
    PangoAttrList *attributes;
    gtk_im_context_get_preedit_string(context, &text, &attributes, nullptr);
    const OwnedText owned(text);
    Owned<PangoAttrList, pango_attr_list_unref> owned_attributes(attributes);
    if (!*text && gcanvas->preedit_chars == 0)
        return;
    if (!can_type(gcanvas)) {
        gtk_im_context_reset(context);
        gcanvas->preedit_chars = 0;
        gcanvas->preedit_attributes.reset();
        return;
    }
    scg_rangesel_stop(gcanvas->scg, false);
    GtkEditable *entry = editable_of(gcanvas);
    // Only the first change sets the start; later ones reuse it until the count is zero again.
    if (gcanvas->preedit_chars == 0)
        gcanvas->preedit_start = gtk_editable_get_position(entry);
    remove_composition(gcanvas);
    // This must follow the removal, which clears the attributes.
    gcanvas->preedit_attributes = std::move(owned_attributes);
    // Positions in the entry count characters, but the insertion below takes bytes: "né" is 2 here
    // and 3 there.
    gcanvas->preedit_chars = int(g_utf8_strlen(text, -1));
    int position = gcanvas->preedit_start;
    if (*text)
        gtk_editable_insert_text(entry, text, int(strlen(text)), &position);
    gtk_editable_set_position(entry, gcanvas->preedit_start);
}

static gboolean surrounding_wanted(GtkIMContext *context, QdlCanvas *gcanvas)
{
    const char *text = gtk_entry_get_text(entry_of(gcanvas));
    const int position = gtk_editable_get_position(editable_of(gcanvas));
    // The cursor is passed as a byte index: behind the "é" of "éa" the position is 1 and the index
    // 2.
    gtk_im_context_set_surrounding(context, text, int(strlen(text)),
                                   int(g_utf8_offset_to_pointer(text, position) - text));
    return true;
}

static gboolean surrounding_deleted(GtkIMContext *, int offset, int count, QdlCanvas *gcanvas)
{
    // The offset counts characters from the cursor and may be negative: at 5, an offset of -2 and
    // a count of 2 delete from 3 up to 5.
    const int position = gtk_editable_get_position(editable_of(gcanvas)) + offset;
    gtk_editable_delete_text(editable_of(gcanvas), position, position + count);
    return true;
}

static void input_method_new(QdlCanvas *gcanvas)
{
    gcanvas->input_method = Ref(gtk_im_multicontext_new());
    GtkIMContext *context = gcanvas->input_method.get();
    g_signal_connect(context, "commit", G_CALLBACK(committed), gcanvas);
    g_signal_connect(context, "preedit-changed", G_CALLBACK(composed), gcanvas);
    g_signal_connect(context, "retrieve-surrounding", G_CALLBACK(surrounding_wanted), gcanvas);
    g_signal_connect(context, "delete-surrounding", G_CALLBACK(surrounding_deleted), gcanvas);
}

static void realize(GtkWidget *widget)
{
    object_parent_class<QdlCanvas, GtkWidgetClass>()->realize(widget);
    auto *gcanvas = reinterpret_cast<QdlCanvas *>(widget);
    // The context outlives unrealize, so it is made once, but its window must be set at each
    // realize.
    if (!gcanvas->input_method)
        input_method_new(gcanvas);
    gtk_im_context_set_client_window(gcanvas->input_method.get(),
                                     gtk_widget_get_window(gtk_widget_get_toplevel(widget)));
}

static void unrealize(GtkWidget *widget)
{
    // The context lets go of the window before the parent class tears down the widget's own.
    gtk_im_context_set_client_window(reinterpret_cast<QdlCanvas *>(widget)->input_method.get(), nullptr);
    object_parent_class<QdlCanvas, GtkWidgetClass>()->unrealize(widget);
}

void input_method_fill(QdlCanvasClass *klass)
{
    GTK_WIDGET_CLASS(klass)->realize = realize;
    GTK_WIDGET_CLASS(klass)->unrealize = unrealize;
}
