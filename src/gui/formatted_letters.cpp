#include "gui/formatted_letters.h"

#include "core/style/style.h"

#include <algorithm>
#include <cstring>

guint FormattedLetters::byte_offset(int characters) const
{
    const char *text = gtk_entry_get_text(entry);
    return guint(g_utf8_offset_to_pointer(text, characters) - text);
}

// Copies of the attributes that hold at a place, as they are for a text of one byte.
static FormattedLetters::Attributes attributes_at(PangoAttrList *list, guint place)
{
    const Owned<PangoAttrIterator, pango_attr_iterator_destroy> run(pango_attr_list_get_iterator(list));
    do {
        int start, end;
        pango_attr_iterator_range(run.get(), &start, &end);
        if (guint(start) > place || place >= guint(end))
            continue;
        FormattedLetters::Attributes found(pango_attr_list_new());
        GSList *attributes = pango_attr_iterator_get_attrs(run.get());
        for (GSList *at = attributes; at; at = at->next) {
            auto *attribute = static_cast<PangoAttribute *>(at->data);
            attribute->start_index = 0;
            attribute->end_index = 1;
            pango_attr_list_insert(found.get(), attribute);
        }
        g_slist_free(attributes);
        return found;
    } while (pango_attr_iterator_next(run.get()));
    return nullptr;
}

// What is typed next looks like the selection's first letter, or like the letter before the cursor.
FormattedLetters::Attributes FormattedLetters::at_cursor() const
{
    int start, end;
    if (!gtk_editable_get_selection_bounds(GTK_EDITABLE(entry), &start, &end))
        start = std::max(gtk_editable_get_position(GTK_EDITABLE(entry)) - 1, 0);
    return attributes_at(shown(), byte_offset(start));
}

void FormattedLetters::moved(GObject *, GParamSpec *, FormattedLetters *me)
{
    Attributes format = me->at_cursor();
    if (!format)
        return;
    me->next = std::move(format);
    me->next_changed();
}

QdlStyle *FormattedLetters::next_style() const
{
    QdlStyle *style = mstyle_new();
    pango_attr_list_filter(
        next.get(),
        [](PangoAttribute *attribute, void *style) -> gboolean {
            mstyle_set_from_pango_attribute(static_cast<QdlStyle *>(style), attribute);
            return false;
        },
        style);
    return style;
}

void FormattedLetters::text_inserted(GtkEditable *, const char *text, int length, const int *position,
                                     FormattedLetters *me)
{
    const guint bytes = length < 0 ? guint(strlen(text)) : guint(length), place = me->byte_offset(*position);
    const Attributes format(pango_attr_list_copy(me->next.get()));
    pango_attr_list_filter(
        format.get(),
        [](PangoAttribute *attribute, void *bytes) -> gboolean {
            attribute->start_index = 0;
            attribute->end_index = GPOINTER_TO_UINT(bytes);
            return false;
        },
        GUINT_TO_POINTER(bytes));
    for (PangoAttrList *list : {me->shown(), me->own()})
        pango_attr_list_splice(list, format.get(), int(place), int(bytes));
}

void FormattedLetters::text_deleted(GtkEditable *, int start_char, int end_char, FormattedLetters *me)
{
    struct Span {
        guint start, end;
    } span = {me->byte_offset(start_char),
              end_char < 0 ? guint(strlen(gtk_entry_get_text(me->entry))) : me->byte_offset(end_char)};
    static constexpr auto shrink = +[](PangoAttribute *attribute, void *data) -> gboolean {
        const auto [start, end] = *static_cast<Span *>(data);
        const guint length = end - start;
        if (attribute->end_index <= start)
            return false;
        if (attribute->start_index >= start && attribute->end_index <= end)
            return true; // none of its letters is left
        const auto moved = [&](guint index) { return index >= end ? index - length : std::min(index, start); };
        attribute->start_index = moved(attribute->start_index);
        attribute->end_index = attribute->end_index == G_MAXUINT ? G_MAXUINT : moved(attribute->end_index);
        return false;
    };
    for (PangoAttrList *list : {me->shown(), me->own()})
        if (PangoAttrList *gone = pango_attr_list_filter(list, shrink, &span))
            pango_attr_list_unref(gone);
}

void FormattedLetters::begin(GtkEntry *new_entry, Attributes cell, Attributes own, std::function<void()> changed)
{
    g_return_if_fail(!*this);
    entry = new_entry;
    next_changed = std::move(changed);
    own_ = std::move(own);
    shown_ = std::move(cell);
    pango_attr_list_splice(shown(), this->own(), 0, 0);
    next = at_cursor();
    inserted = Connection(entry, "insert-text", G_CALLBACK(text_inserted), this);
    deleted = Connection(entry, "delete-text", G_CALLBACK(text_deleted), this);
    cursor_moved = Connection(entry, "notify::cursor-position", G_CALLBACK(moved), this);
    selection_moved = Connection(entry, "notify::selection-bound", G_CALLBACK(moved), this);
}

void FormattedLetters::end()
{
    for (Connection *connection : {&inserted, &deleted, &cursor_moved, &selection_moved})
        connection->disconnect();
    for (Attributes *list : {&own_, &shown_, &next})
        list->reset();
}

FormattedLetters::Attributes FormattedLetters::stored(const QdlStyle *cell) const
{
    if (!*this)
        return nullptr;
    Attributes letters(pango_attr_list_copy(own()));
    const Attributes looks(mstyle_generate_attrs_full(cell));
    const Owned<PangoAttrIterator, pango_attr_iterator_destroy> of_cell(pango_attr_list_get_iterator(looks.get()));
    static constexpr auto is_of_cell = +[](PangoAttribute *attribute, void *of_cell) -> gboolean {
        const PangoAttribute *same =
            pango_attr_iterator_get(static_cast<PangoAttrIterator *>(of_cell), attribute->klass->type);
        return same && pango_attribute_equal(attribute, same);
    };
    if (PangoAttrList *dropped = pango_attr_list_filter(letters.get(), is_of_cell, of_cell.get()))
        pango_attr_list_unref(dropped);
    return letters;
}

void FormattedLetters::format(PangoAttribute *attribute)
{
    int start, end;
    if (gtk_editable_get_selection_bounds(GTK_EDITABLE(entry), &start, &end)) {
        attribute->start_index = byte_offset(start);
        attribute->end_index = byte_offset(end);
        for (PangoAttrList *list : {shown(), own()})
            pango_attr_list_change(list, pango_attribute_copy(attribute));
    }
    attribute->start_index = 0;
    attribute->end_index = 1;
    pango_attr_list_change(next.get(), attribute);
}
