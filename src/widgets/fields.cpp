/*
 * Helps dialogs with their fields: reads and shows numbers through cell formats, moves the focus,
 * lets a field stand for nothing chosen, and puts a warning line under a field that is filled in
 * wrongly. The functions that read numbers from entries return true when the text can't be read,
 * and with `update` they also write the text anew. After a failed reading field_complain places
 * the line, marks the field, opens the page it is on and gives it the focus. The complaint hangs
 * on the toplevel, one at a time, until the text changes, another complaint replaces it or a null
 * text clears it. So a field must already stand in its dialog when it is complained about.
 */
#include "widgets/fields.h"

#include "base/toolkit_start.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "widgets/dialog.h"
#include "widgets/expr_entry.h"
#include "widgets/stock_image.h"
#include "widgets/text_combo.h"

#include <glib/gi18n-lib.h>

// ---- Numbers

enum { NUMBER_WIDTH = 16 };

static void show_value(GtkEntry *entry, const StyleFormat *format, const Value *value,
                       const QdlDateConventions *dates = nullptr)
{
    // A null format means the value's own, which may be null as well and then counts as general.
    if (!format)
        format = value->fmt;
    // The width shortens numbers. Formats for cells would fill it with blanks.
    const double width = !format || style_format_is_general(format) ? NUMBER_WIDTH : -1;
    // g_strstrip works in place, so it needs a copy of its own; the blanks that a cell format pads
    // with go here.
    const OwnedText text(g_strdup(format_value(format, value, nullptr, width, dates).c_str()));
    gtk_entry_set_text(entry, g_strstrip(text.get()));
}

// Returns true on failure, with `number` at 0. Booleans count as numbers, while other kinds of
// value, such as plain text, are refused.
bool entry_to_float_with_format(GtkEntry *entry, double *number, bool update, StyleFormat *format,
                                const QdlDateConventions *dates)
{
    *number = 0;
    // A copy, because show_value replaces the entry's text and the typed one may have to come
    // back.
    const std::string typed = gtk_entry_get_text(entry);
    const OwnedValue value(format_match_number(typed.c_str(), format, dates));
    if (!value || (value->type != VALUE_INTEGER && value->type != VALUE_FLOAT && value->type != VALUE_BOOLEAN))
        return true;
    *number = value_get_as_float(value.get());
    if (double shown; update) {
        show_value(entry, format, value.get(), dates);
        // The new text stays only if it reads back as the same number. With a format of whole
        // percents 7.5% is 0.075, but the "8%" shown for it reads as 0.08, so the typed text
        // returns. The inner call passes false for `update`, which ends the recursion after one
        // step.
        if (entry_to_float_with_format(entry, &shown, false, format, dates) || shown != *number) // "8%" for 7.5%
            gtk_entry_set_text(entry, typed.c_str());
    }
    return false;
}

// Like entry_to_float_with_format, but an empty or blank text stands for `instead_of_nothing` and
// is no failure.
bool entry_to_float_with_format_default(GtkEntry *entry, double *number, bool update, StyleFormat *format,
                                        double instead_of_nothing)
{
    const char *text = gtk_entry_get_text(entry);
    while (g_unichar_isspace(g_utf8_get_char(text)))
        text = g_utf8_next_char(text);
    if (!*text) {
        // Without `update` the entry must stay as it is, so the number is handed over directly.
        if (!update) {
            *number = instead_of_nothing;
            return false;
        }
        // With `update` the number is written into the entry and then read from there like typed
        // text, so `number` is what the shown text says and `format` applies to it, too.
        float_to_entry(entry, instead_of_nothing);
    }
    return entry_to_float_with_format(entry, number, update, format);
}

bool entry_to_int(GtkEntry *entry, int *number, bool update)
{
    *number = 0;
    const OwnedValue value(format_match_number(gtk_entry_get_text(entry), nullptr, nullptr));
    // Stricter than the reader of floats: booleans are refused, and so is a number that was
    // recognised as a float. True means failure, with `number` at 0.
    if (!value || value->type != VALUE_INTEGER)
        return true;
    *number = value_get_as_int(value.get());
    if (update)
        show_value(entry, nullptr, value.get());
    return false;
}

void spin_reads_as_written(GtkSpinButton *spin)
{
    // For GTK's "input", true means that `number` is set, and false leaves the reading to GTK.
    static constexpr auto read = +[](GtkEntry *entry, double *number) -> int {
        std::string typed = gtk_entry_get_text(entry);
        // Cuts everything after the last digit: "50%" becomes "50" and gives 50, not 0.5. Without
        // a digit, find_last_of gives npos, and npos + 1 is 0, so the text becomes empty.
        typed.resize(typed.find_last_of("0123456789") + 1); // "cm" or "%" says what the field asks for anyway
        const OwnedValue value(format_match_number(typed.c_str(), nullptr, nullptr));
        if (!value || (value->fmt && style_format_is_date_or_time(value->fmt)))
            return false; // GTK knows "12.5" in Germany, where that is a day
        *number = value_get_as_float(value.get());
        return true;
    };
    g_signal_connect(spin, "input", G_CALLBACK(read), nullptr);
    gtk_spin_button_set_numeric(spin, false); // it would leave out the mark of "12.5" in Germany
}

void float_to_entry(GtkEntry *entry, double number)
{
    // The temporary value lives until the end of the statement, long enough for show_value.
    show_value(entry, nullptr, OwnedValue(value_new_float(number)).get());
}

void int_to_entry(GtkEntry *entry, int number)
{
    show_value(entry, nullptr, OwnedValue(value_new_int(number)).get());
}

// ---- Focus

static void activate_default(GtkWindow *window)
{
    GtkWidget *button = gtk_window_get_default_widget(window);
    // An insensitive button is passed over, so Enter can't get round a dialog that isn't ready to
    // be accepted.
    if (button && gtk_widget_is_sensitive(button))
        gtk_widget_activate(button);
}

void quadrel_editable_enters(GtkWindow *window, GtkWidget *editable)
{
    g_return_if_fail(GTK_IS_WINDOW(window));
    // The expression entry is itself a box; the setting for Enter belongs to the text field
    // inside.
    if (IS_QDL_EXPR_ENTRY(editable))
        editable = QDL_EXPR_ENTRY(editable)->entry;
    if (GTK_IS_ENTRY(editable))
        gtk_entry_set_activates_default(GTK_ENTRY(editable), true);
    else
        g_signal_connect_object(editable, "activate", G_CALLBACK(activate_default), window, G_CONNECT_SWAPPED);
}

void focus_on_entry(GtkEntry *entry)
{
    if (!entry)
        return;
    // The focus comes first, because GTK may choose the text itself on getting it, with the cursor
    // at the end.
    gtk_widget_grab_focus(GTK_WIDGET(entry));
    // -1 stands for the end of the text, so all of it is chosen, and the second position, 0, is
    // where the cursor goes.
    gtk_editable_select_region(GTK_EDITABLE(entry), -1, 0); // the cursor stands at the beginning
}

// The first click into the entry chooses the whole text, so that typing replaces it. A single
// click once it has the focus goes on to GTK and places the cursor as usual.
void entry_is_replaced(GtkWidget *entry)
{
    // So does a double click, on the text or beside it. GTK must not see its second press: on chosen text that begins a drag.
    static constexpr auto pressed = +[](GtkWidget *entry, const GdkEventButton *event) -> gboolean {
        if (event->button != 1 || !(is_second_press(entry, event) || !gtk_widget_has_focus(entry)))
            return false;
        gtk_widget_grab_focus(entry);
        gtk_editable_select_region(GTK_EDITABLE(entry), 0, -1);
        return true;
    };
    static constexpr auto left = +[](GtkEditable *entry) -> gboolean {
        // Drops the selection and returns to the beginning of the text; false lets GTK's own
        // handling of the lost focus follow.
        gtk_editable_select_region(entry, 0, 0);
        return false;
    };
    g_signal_connect(entry, "button-press-event", G_CALLBACK(pressed), nullptr);
    g_signal_connect(entry, "focus-out-event", G_CALLBACK(left), nullptr);
}

// Goes down through the children that are there now; a child added later can still take the focus.
void qdl_widget_disable_focus(GtkWidget *widget)
{
    if (GTK_IS_CONTAINER(widget))
        gtk_container_foreach(
            GTK_CONTAINER(widget), [](GtkWidget *child, gpointer) { qdl_widget_disable_focus(child); }, nullptr);
    gtk_widget_set_can_focus(widget, false);
}

// Choosing the button leads into the entry, and entering the entry chooses the button. This
// doesn't go round in circles, since setting a button active that is active already emits nothing.
// Each connection ends when either widget does.
void qdl_link_button_and_entry(GtkToggleButton *button, GtkWidget *entry)
{
    const auto clicked = [](GtkToggleButton *button, GtkWidget *entry) {
        if (gtk_toggle_button_get_active(button))
            gtk_widget_grab_focus(entry);
    };
    const auto focused = [](GtkWidget *, GdkEvent *, GtkToggleButton *button) -> gboolean {
        gtk_toggle_button_set_active(button, true);
        return false;
    };
    g_signal_connect_object(button, "clicked", G_CALLBACK(+clicked), entry, GConnectFlags(0));
    g_signal_connect_object(entry, "focus-in-event", G_CALLBACK(+focused), button, GConnectFlags(0));
}

// To end it takes the focus away, which would end it again.
static void finish_cell(GtkCellEditable *editor)
{
    // The editor that is being ended, so that a call coming back for the same one returns at once.
    static const GtkCellEditable *ending;
    if (editor == ending)
        return;
    // Removing the widget lets the list drop it, so a reference keeps it alive until both calls
    // are through.
    const auto kept = Ref<GtkCellEditable>::share(editor);
    ending = editor;
    // First the editor reports its result, then it is taken away; the list needs them in this
    // order.
    gtk_cell_editable_editing_done(editor);
    gtk_cell_editable_remove_widget(editor);
    ending = nullptr;
}

void field_finish(GtkWindow *dialog)
{
    // Goes upwards from the focus, since that may be on a part inside the field, such as the entry
    // of a combo. Without a focus nothing happens.
    for (GtkWidget *part = gtk_window_get_focus(dialog); part; part = gtk_widget_get_parent(part)) {
        // Ordinary entries and spin buttons are cell editables, too, so the parent must be a list.
        // This comes before the test for spin buttons because one in a cell has to end as a cell.
        if (GTK_IS_CELL_EDITABLE(part) && GTK_IS_TREE_VIEW(gtk_widget_get_parent(part)))
            return finish_cell(GTK_CELL_EDITABLE(part));
        if (GTK_IS_SPIN_BUTTON(part))
            return gtk_spin_button_update(GTK_SPIN_BUTTON(part));
        if (IS_OV_COMBO_TEXT(part))
            return ov_combo_text_finish(reinterpret_cast<OvComboText *>(part));
    }
}

// ---- Nothing marked

void toggle_show_none(GtkToggleButton *button)
{
    // Set the button's state before this: any later change of it, also by the program, clears the
    // mark.
    gtk_toggle_button_set_inconsistent(button, true);
    static constexpr auto clicked = +[](GtkToggleButton *button) { gtk_toggle_button_set_inconsistent(button, false); };
    g_signal_connect(button, "toggled", G_CALLBACK(clicked), nullptr);
}

// Until a number is chosen, the range has one more, which stands for none.
void spin_show_none(GtkSpinButton *spin)
{
    // One below 0, where the range is to begin again once a number is chosen. So this suits fields
    // whose numbers start at 0.
    static constexpr double none = -1;
    static constexpr auto read = +[](GtkSpinButton *spin, double *number) -> int {
        // An empty text means none only while the value is still none. If a number was chosen and
        // then deleted, GTK reads the text as usual.
        if (*gtk_entry_get_text(GTK_ENTRY(spin)) || gtk_spin_button_get_value(spin) != none)
            return false;
        g_signal_stop_emission_by_name(spin, "input"); // others would read 0
        *number = none;
        return true;
    };
    static constexpr auto write = +[](GtkSpinButton *spin) -> gboolean {
        const bool is_none = gtk_spin_button_get_value(spin) == none;
        if (is_none)
            gtk_entry_set_text(GTK_ENTRY(spin), "");
        // True tells GTK that the text is already written; for a real number GTK writes it.
        return is_none;
    };
    static constexpr auto changed = +[](GtkSpinButton *spin) {
        // With the first number the range loses -1, and there is no way back to none by the
        // arrows.
        if (gtk_spin_button_get_value(spin) != none)
            gtk_adjustment_set_lower(gtk_spin_button_get_adjustment(spin), 0);
    };
    g_signal_connect(spin, "input", G_CALLBACK(read), nullptr);
    g_signal_connect(spin, "output", G_CALLBACK(write), nullptr);
    g_signal_connect(spin, "value-changed", G_CALLBACK(changed), nullptr);
    // The limit moves before the value, which would otherwise be held at the old limit. The
    // handlers are connected already, so the new value shows as an empty text.
    gtk_adjustment_set_lower(gtk_spin_button_get_adjustment(spin), none);
    gtk_spin_button_set_value(spin, none);
}

// Gives a further button of the same group that stands in no window. Making it active leaves the
// visible ones unmarked. It is kept on the button that was passed, so ask with the same one each
// time; another member of the group would get its own.
GtkToggleButton *radio_group_none(GtkWidget *button)
{
    static constexpr char key[] = "none-of-its-group";
    if (!g_object_get_data(G_OBJECT(button), key)) {
        GtkWidget *none = gtk_radio_button_new_from_widget(GTK_RADIO_BUTTON(button));
        // No container owns the new button, so the reference is taken here and given back when
        // `button` ends.
        g_object_set_data_full(G_OBJECT(button), key, g_object_ref_sink(none), g_object_unref);
    }
    return static_cast<GtkToggleButton *>(g_object_get_data(G_OBJECT(button), key));
}

// ---- What is wrong

namespace
{
// The warning and its marks, for as long as they last: deleting it removes the line and the red
// look. Both widgets are held weakly, because they may end before it when the dialog closes.
struct Complaint {
    Weak<GtkWidget> field, line;
    Connection changed;
    ~Complaint()
    {
        if (line)
            gtk_widget_destroy(line.get());
        if (field)
            gtk_style_context_remove_class(gtk_widget_get_style_context(field.get()), "error");
    }
};
} // namespace

static const char complaint_key[] = "field-complaint"; // on the dialog

// Opens what hides a widget.
static void show_page_of(GtkWidget *widget)
{
    // Goes on to the top, so that nested notebooks and expanders all open. At each step `widget`
    // is the direct child, which is what the notebook knows as its page.
    for (GtkWidget *parent; (parent = gtk_widget_get_parent(widget)); widget = parent)
        if (GTK_IS_NOTEBOOK(parent))
            gtk_notebook_set_current_page(GTK_NOTEBOOK(parent), gtk_notebook_page_num(GTK_NOTEBOOK(parent), widget));
        else if (GTK_IS_EXPANDER(parent))
            gtk_expander_set_expanded(GTK_EXPANDER(parent), true);
}

// The last column that a child of the grid reaches: one at 2 with a width of 3 gives 4. An empty
// grid gives 0.
static int last_column(GtkWidget *grid)
{
    int last = 0;
    const Owned<GList, g_list_free> children(gtk_container_get_children(GTK_CONTAINER(grid)));
    for (GList *child = children.get(); child; child = child->next) {
        int left, width;
        gtk_container_child_get(GTK_CONTAINER(grid), GTK_WIDGET(child->data), "left-attach", &left, "width", &width,
                                nullptr);
        last = std::max(last, left + width - 1);
    }
    return last;
}

// Into the nearest place that has rows. In a grid of narrow fields the words have the room of all that stand in the row.
static void put_below(GtkWidget *line, GtkWidget *widget)
{
    // `widget` climbs along with `parent`. For a field in a horizontal box the line thus goes
    // below the whole box.
    for (GtkWidget *parent; (parent = gtk_widget_get_parent(widget)); widget = parent) {
        if (GTK_IS_GRID(parent)) {
            int left, top, height;
            gtk_container_child_get(GTK_CONTAINER(parent), widget, "left-attach", &left, "top-attach", &top, "height",
                                    &height, nullptr);
            // A row of its own, with the rows below moving down. For a field at column 2, row 3,
            // height 1, in a grid whose last column is 4, the line gets row 4 and columns 1 to 4,
            // a width of 4 - 1 + 1 = 4.
            gtk_grid_insert_row(GTK_GRID(parent), top + height);
            const int first = std::min(left, 1); // the first column often holds labels
            gtk_grid_attach(GTK_GRID(parent), line, first, top + height, last_column(parent) - first + 1, 1);
            return;
        }
        if (GTK_IS_BOX(parent) && gtk_orientable_get_orientation(GTK_ORIENTABLE(parent)) == GTK_ORIENTATION_VERTICAL) {
            int position;
            gtk_container_child_get(GTK_CONTAINER(parent), widget, "position", &position, nullptr);
            gtk_box_pack_start(GTK_BOX(parent), line, false, false, 0);
            // Packing puts the line last among those at the start; this brings it directly after
            // the widget.
            gtk_box_reorder_child(GTK_BOX(parent), line, position + 1);
            return;
        }
    }
}

// Where the dialog scrolls, its focus only brings the field into sight.
static void keep_in_sight(GtkWidget *line, GdkRectangle *place, gpointer)
{
    for (GtkWidget *parent = gtk_widget_get_parent(line); parent; parent = gtk_widget_get_parent(parent)) {
        if (!GTK_IS_SCROLLED_WINDOW(parent))
            continue;
        // The scrolled window holds a viewport, and that the contents. Positions within the
        // contents are what the adjustment counts in.
        GtkWidget *contents = gtk_bin_get_child(GTK_BIN(gtk_bin_get_child(GTK_BIN(parent))));
        int top;
        if (gtk_widget_translate_coordinates(line, contents, 0, 0, nullptr, &top))
            gtk_adjustment_clamp_page(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(parent)), top,
                                      top + place->height);
        return;
    }
}

void field_complain(GtkWidget *field, const char *text)
{
    if (!text) {
        // Replacing the data by null deletes the Complaint, which cleans up after itself.
        g_object_set_data(G_OBJECT(gtk_widget_get_toplevel(field)), complaint_key, nullptr);
        return;
    }
    GtkWidget *line = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6);
    GtkWidget *image = stock_image_new("gtk-dialog-warning", GTK_ICON_SIZE_MENU);
    gtk_widget_set_valign(image, GTK_ALIGN_START);
    GtkWidget *label = gtk_label_new(text);
    gtk_label_set_line_wrap(GTK_LABEL(label), true);
    gtk_label_set_max_width_chars(GTK_LABEL(label), 30);
    gtk_label_set_xalign(GTK_LABEL(label), 0);
    gtk_container_add(GTK_CONTAINER(line), image);
    gtk_container_add(GTK_CONTAINER(line), label);
    gtk_widget_show_all(line);
    // Only when a size is allocated is the line's place known, so the scrolling waits for that.
    g_signal_connect_after(line, "size-allocate", G_CALLBACK(keep_in_sight), nullptr);
    put_below(line, field);

    // The line was put below the entry as a whole; the mark, the signal and the focus need the
    // text field in it.
    if (IS_QDL_EXPR_ENTRY(field))
        field = QDL_EXPR_ENTRY(field)->entry;
    GObject *dialog = G_OBJECT(gtk_widget_get_toplevel(field));
    g_object_set_data(dialog, complaint_key, nullptr);
    auto *complaint = new Complaint;
    complaint->field = field;
    complaint->line = line;
    // A field without this signal keeps its complaint until the next call of field_complain for
    // the dialog.
    if (g_signal_lookup("changed", G_OBJECT_TYPE(field)))
        complaint->changed =
            Connection(field, "changed", G_CALLBACK(+[](GtkWidget *field) {
                           // This deletes the Complaint that holds this very connection, so
                           // nothing of it may be used afterwards.
                           g_object_set_data(G_OBJECT(gtk_widget_get_toplevel(field)), complaint_key, nullptr);
                       }),
                       nullptr);
    g_object_set_data_full(dialog, complaint_key, complaint,
                           [](gpointer complaint) { delete static_cast<Complaint *>(complaint); });
    // Comes after the old complaint has gone: if that was about the same field, its end took this
    // class away.
    gtk_style_context_add_class(gtk_widget_get_style_context(field), "error");
    // Before the focus, so that the field is in sight when it gets it.
    show_page_of(field);
    if (GTK_IS_ENTRY(field))
        focus_on_entry(GTK_ENTRY(field));
    else
        gtk_widget_grab_focus(field);
}

// True when the text is wrong, and then the complaint is already shown. Spaces alone count as
// empty, which is allowed. The text itself isn't rewritten.
bool entry_is_no_number(GtkEntry *entry, StyleFormat *format, const QdlDateConventions *dates)
{
    double number;
    if (std::string_view(gtk_entry_get_text(entry)).find_first_not_of(' ') == std::string_view::npos ||
        !entry_to_float_with_format(entry, &number, false, format, dates))
        return false;
    field_complain(GTK_WIDGET(entry), _("Type a number, or leave this empty."));
    return true;
}

// ---- Groups and texts

int gtk_radio_group_get_selected(GSList *group)
{
    g_return_val_if_fail(group != nullptr, 0);
    // The list runs from the newest button to the oldest, so the index counts down: of three, the
    // head has 2 and the first one made has 0. A button from radio_group_none counts as well.
    int index = int(g_slist_length(group)) - 1; // the newest stands first
    for (const GSList *link = group; link; link = link->next, --index)
        if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(link->data)))
            return index;
    // No button is active; this can't be told from the first one being chosen.
    return 0;
}

// For a combo that has no renderers yet, since each call packs two more. The store copies the
// texts, so `rows` may end afterwards.
void combo_fill(GtkComboBox *combo, const std::vector<ComboRow> &rows)
{
    const Ref store(gtk_list_store_new(2, G_TYPE_STRING, G_TYPE_STRING));
    for (const auto &[icon_name, text] : rows)
        gtk_list_store_insert_with_values(store.get(), nullptr, -1, 0, icon_name, 1, text, -1);
    gtk_combo_box_set_model(combo, GTK_TREE_MODEL(store.get()));
    GtkCellRenderer *icon = gtk_cell_renderer_pixbuf_new(), *label = gtk_cell_renderer_text_new();
    gtk_cell_layout_pack_start(GTK_CELL_LAYOUT(combo), icon, false);
    gtk_cell_layout_pack_start(GTK_CELL_LAYOUT(combo), label, true);
    gtk_cell_layout_add_attribute(GTK_CELL_LAYOUT(combo), icon, "icon-name", 0);
    gtk_cell_layout_add_attribute(GTK_CELL_LAYOUT(combo), label, "text", 1);
}

std::string quadrel_textview_get_text(GtkTextView *view)
{
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(view);
    GtkTextIter start, end;
    gtk_text_buffer_get_bounds(buffer, &start, &end);
    // Hidden text is left out. The string is copied before the buffer's text is freed.
    return OwnedText(gtk_text_buffer_get_text(buffer, &start, &end, false)).get();
}

void quadrel_textview_set_text(GtkTextView *view, const char *text)
{
    gtk_text_buffer_set_text(gtk_text_view_get_buffer(view), text, -1);
}

void qdl_setup_label_atk(GtkWidget *label, GtkWidget *target)
{
    AtkObject *text = gtk_widget_get_accessible(label), *control = gtk_widget_get_accessible(target);
    const Ref own(atk_object_ref_relation_set(text)); // a radio button must name its group before it names others
    // Both directions are set, since ATK doesn't add the opposite one by itself.
    atk_object_add_relationship(text, ATK_RELATION_LABEL_FOR, control);
    atk_object_add_relationship(control, ATK_RELATION_LABELLED_BY, text);
}

// The width in pixels, not in Pango units; for several lines, that of the widest.
int qdl_measure_string(PangoContext *context, const PangoFontDescription *font, const char *text)
{
    const Ref layout(pango_layout_new(context));
    pango_layout_set_text(layout.get(), text, -1);
    pango_layout_set_font_description(layout.get(), font);
    int width;
    pango_layout_get_pixel_size(layout.get(), &width, nullptr);
    return width;
}
