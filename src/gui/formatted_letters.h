// Letters with a format of their own in a text that is being edited: they keep it while others are typed and deleted around them.
//
// Nothing is kept for texts without such letters; it begins with the first one.

#pragma once

#include "base/own.h"

#include <gtk/gtk.h>

#include <functional>

struct QdlStyle;

class FormattedLetters {
public:
    using Attributes = Owned<PangoAttrList, pango_attr_list_unref>;

    // `cell`: how the cell shows its text; `own`: what its letters have in place of that. `next_changed` is called when the
    // cursor goes where letters look otherwise.
    void begin(GtkEntry *entry, Attributes cell, Attributes own, std::function<void()> next_changed);
    void end();
    explicit operator bool() const { return bool(shown_); }

    void format(PangoAttribute *attribute); // the marked letters, and what is typed next; takes the attribute over

    PangoAttrList *own() const { return own_.get(); } // null when there is nothing
    // What a cell keeps of it, or null: letters that look like the cell change with it.
    Attributes stored(const QdlStyle *cell) const;
    PangoAttrList *shown() const
    {
        return shown_.get();
    }                             // with the cell's style; null when there is nothing of its own
    QdlStyle *next_style() const; // of what is typed next: a new one

private:
    GtkEntry *entry = nullptr;
    Attributes own_, shown_, next;
    std::function<void()> next_changed;
    Connection inserted, deleted, cursor_moved, selection_moved;

    guint byte_offset(int characters) const;
    Attributes at_cursor() const;
    static void text_inserted(GtkEditable *, const char *text, int length, const int *position, FormattedLetters *me);
    static void text_deleted(GtkEditable *, int start_char, int end_char, FormattedLetters *me);
    static void moved(GObject *, GParamSpec *, FormattedLetters *me);
};
