/*
 * Fills in what a layout leaves open, such as gaps, alignment, bold headings, key letters and the
 * default button. Loaded and hand-built windows both go through dialog_dress, which hands their
 * contents to dress; that walks down the tree, children first, and then spaces each container and
 * ties its labels to their controls. Many settings are made only where the widget still has GTK's
 * default, so that a layout's own wish wins. A dialog also gets handlers that finish a half-typed
 * field and, once it is shown, name its controls for screen readers. The state shared by all
 * dialogs is one hook on button clicks.
 */
#include "widgets/dialog_layout.h"

#include "base/places.h"
#include "base/text.h"
#include "widgets/dialog.h"
#include "widgets/expr_entry.h"
#include "widgets/fields.h"
#include "widgets/screen_fit.h"
#include "widgets/text_combo.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Distances

enum { GAP = 6, LABEL_GAP = 12, BORDER = 12, GROUP_GAP = 18 };

// The vector is a copy of the pointers, so a caller may reorder or move children while it loops.
// It holds no references to them.
static std::vector<GtkWidget *> children_of(GtkWidget *container)
{
    std::vector<GtkWidget *> children;
    const Owned<GList, g_list_free> list(gtk_container_get_children(GTK_CONTAINER(container)));
    for (const GList *link = list.get(); link; link = link->next)
        children.push_back(GTK_WIDGET(link->data));
    return children;
}

// Themes have a size of their own for the class "heading", whatever the letters around it are. So dressing gives it another name.
static constexpr const char *heading_class = "heading", *dressed_heading_class = "group-heading";

// Looks for both class names, so the answer is the same before and after dress_label has renamed
// the class. turn_box asks before its children are dressed, dress_box afterwards.
static bool is_heading(GtkWidget *widget)
{
    GtkStyleContext *style = gtk_widget_get_style_context(widget);
    return GTK_IS_LABEL(widget) && (gtk_style_context_has_class(style, heading_class) ||
                                    gtk_style_context_has_class(style, dressed_heading_class));
}

// Compares the exact type, so a button box, which is also a GtkBox, doesn't count.
static bool is_vertical_box(GtkWidget *widget)
{
    return G_OBJECT_TYPE(widget) == GTK_TYPE_BOX &&
           gtk_orientable_get_orientation(GTK_ORIENTABLE(widget)) == GTK_ORIENTATION_VERTICAL;
}

static bool is_group(GtkWidget *widget)
{
    if (!is_vertical_box(widget))
        return false;
    // A group is known by its first child alone: a vertical box that begins with a heading. An
    // empty box is none, and front() mustn't be asked of it.
    const auto children = children_of(widget);
    return !children.empty() && is_heading(children.front());
}

// ---- Labels

static void dress_label(GtkLabel *label)
{
    // 0.5 is GTK's default, so it is read as "nothing was said". A layout that wants 1 keeps it,
    // but one that asks for exactly 0.5 can't be told apart and goes to the left.
    if (gtk_label_get_xalign(label) == 0.5f)
        gtk_label_set_xalign(label, 0);
    // Text with markup is left alone. In other labels a literal underscore has to be written
    // twice, as one alone marks the key.
    if (const char *text = gtk_label_get_label(label); !gtk_label_get_use_markup(label) && strchr(text, '_'))
        gtk_label_set_use_underline(label, true);
    if (GtkStyleContext *style = gtk_widget_get_style_context(GTK_WIDGET(label));
        gtk_style_context_has_class(style, heading_class)) {
        gtk_style_context_remove_class(style, heading_class);
        gtk_style_context_add_class(style, dressed_heading_class);
    }
    // Attributes from the layout are kept, and then the heading isn't made bold here. The label
    // takes its own reference to the list, so ours may go at the end of the block.
    if (is_heading(GTK_WIDGET(label)) && !gtk_label_get_attributes(label)) {
        const Owned<PangoAttrList, pango_attr_list_unref> attributes(pango_attr_list_new());
        pango_attr_list_insert(attributes.get(), pango_attr_weight_new(PANGO_WEIGHT_BOLD));
        gtk_label_set_attributes(label, attributes.get());
    }
}

// `control` may be null, as it is for an empty grid cell. A toggle button gets no more than the
// relation for screen readers, because its key has to switch the button itself; a plain label gets
// a mnemonic widget, to which its key moves the focus.
static void label_control(GtkWidget *label, GtkWidget *control)
{
    if (control && GTK_IS_TOGGLE_BUTTON(label)) { // a choice, with what is typed for it
        GtkWidget *field = IS_QDL_EXPR_ENTRY(control) ? QDL_EXPR_ENTRY(control)->entry : control;
        if (GTK_IS_ENTRY(field))
            qdl_setup_label_atk(label, field);
    }
    // A label before another label or before a button is taken as mere text. A mnemonic widget
    // that is already set stays, so running this again only fills in what was missing.
    if (GTK_IS_LABEL(label) && !is_heading(label) && control && !GTK_IS_LABEL(control) && !GTK_IS_BUTTON(control) &&
        !gtk_label_get_mnemonic_widget(GTK_LABEL(label)))
        gtk_label_set_mnemonic_widget(GTK_LABEL(label), control);
}

// ---- Buttons

// "ok_button", "okbutton" and "ok" are the same button.
static std::string role_of(GtkWidget *button)
{
    // Keeps the letters in lower case and cuts from the last "button" on: "ok_button" becomes
    // "okbutton", then "ok"; "help_button2" becomes "help". A button without an id gets an empty
    // role, which matches none of the usual ones.
    const char *id = gtk_buildable_get_name(GTK_BUILDABLE(button));
    std::string role;
    for (; id && *id; ++id)
        if (g_ascii_isalpha(*id))
            role += g_ascii_tolower(*id);
    if (const size_t at = role.rfind("button"); at != role.npos)
        role.resize(at);
    return role;
}

static bool is_help(GtkWidget *button)
{
    // The response is asked for as well, so that a help button added in code, without an id, is
    // found too.
    GtkWidget *dialog = gtk_widget_get_toplevel(button);
    return role_of(button) == "help" || (GTK_IS_DIALOG(dialog) && gtk_dialog_get_response_for_widget(
                                                                      GTK_DIALOG(dialog), button) == GTK_RESPONSE_HELP);
}

static void dress_button(GtkButton *button)
{
    // N_ only marks the texts for translation; _() looks them up below, when the button is
    // dressed. A table of translated texts would stay in the language of the first call.
    static const struct {
        const char *role, *text;
    } usual[] = {{"ok", N_("_OK")},
                 {"cancel", N_("_Cancel")},
                 {"close", N_("_Close")},
                 {"apply", N_("_Apply")},
                 {"help", N_("_Help")}};
    // A button with any child, be it text or a picture, keeps it. So "ok_button" with the label
    // "_Sort" still has the role "ok" but says Sort.
    if (!gtk_bin_get_child(GTK_BIN(button)))
        for (const auto &[role, text] : usual)
            if (role_of(GTK_WIDGET(button)) == role)
                gtk_button_set_label(button, _(text));
    gtk_button_set_use_underline(button, true);
}

static void dress_dialog_buttons(GtkWidget *window, GtkWidget *box)
{
    gtk_box_set_spacing(GTK_BOX(box), GAP);
    gtk_container_set_border_width(GTK_CONTAINER(box), 0);
    gtk_button_box_set_layout(GTK_BUTTON_BOX(box), GTK_BUTTONBOX_END);
    GtkWidget *purpose = nullptr;
    // The loop runs over a copy of the list, so moving Apply to the front doesn't disturb it. For
    // help, cancel, apply, ok the order becomes apply, help, cancel, ok; with help set apart,
    // Apply, Cancel and OK are left, and OK, the last one seen, is the purpose.
    for (GtkWidget *button : children_of(box)) {
        if (!GTK_IS_BUTTON(button))
            continue;
        dress_button(GTK_BUTTON(button));
        if (is_help(button)) {
            // In a box laid out at its end, secondary children go to the opposite side. Skipping
            // the rest also keeps Help from becoming the default button.
            gtk_button_box_set_child_secondary(GTK_BUTTON_BOX(box), button, true);
            continue;
        }
        // GTK wants this set on a button before the window can have it as its default.
        gtk_widget_set_can_default(button, true);
        if (role_of(button) == "apply") // Cancel stands beside the purpose
            gtk_box_reorder_child(GTK_BOX(box), button, 0);
        purpose = button;
    }
    // A default that the layout has chosen itself is kept.
    if (purpose && !gtk_window_get_default_widget(GTK_WINDOW(window)))
        gtk_window_set_default(GTK_WINDOW(window), purpose);
}

// ---- Boxes and grids

static void dress(GtkWidget *widget);

static void dress_box(GtkWidget *box, const std::vector<GtkWidget *> &children)
{
    // Written as i + 1 < size because size() - 1 would wrap round for an empty box. Each child is
    // paired with the one after it: a heading indents it by 12 unless it has a margin, anything
    // else is tried as its label.
    for (size_t i = 0; i + 1 < children.size(); ++i) {
        if (!is_heading(children[i]))
            label_control(children[i], children[i + 1]);
        else if (gtk_widget_get_margin_start(children[i + 1]) == 0)
            gtk_widget_set_margin_start(children[i + 1], BORDER);
    }
    // A gap that is already there stays, whether it comes from the layout or from turn_box, which
    // has run before.
    if (gtk_box_get_spacing(GTK_BOX(box)) != 0 || children.empty())
        return;
    // One group among the children is enough for 18; without any it is 6. A horizontal box that
    // begins with a label gets 12, another one 6.
    if (is_vertical_box(box))
        gtk_box_set_spacing(GTK_BOX(box), std::any_of(children.begin(), children.end(), is_group) ? GROUP_GAP : GAP);
    else
        gtk_box_set_spacing(GTK_BOX(box), GTK_IS_LABEL(children.front()) ? LABEL_GAP : GAP);
}

static void label_grid(GtkGrid *grid)
{
    for (GtkWidget *child : children_of(GTK_WIDGET(grid))) {
        int left, top, width;
        // The neighbour begins where the child ends: a label at column 0 with width 2 is tied to
        // what covers column 2 in the same row. An empty cell gives null, which label_control
        // accepts.
        gtk_container_child_get(GTK_CONTAINER(grid), child, "left-attach", &left, "top-attach", &top, "width", &width,
                                nullptr);
        label_control(child, gtk_grid_get_child_at(grid, left + width, top));
    }
}

static void dress_grid(GtkGrid *grid)
{
    if (gtk_grid_get_row_spacing(grid) == 0)
        gtk_grid_set_row_spacing(grid, GAP);
    if (gtk_grid_get_column_spacing(grid) == 0)
        gtk_grid_set_column_spacing(grid, LABEL_GAP);
    label_grid(grid);
}

// What scrolls takes the room that is left. Lists and texts have an edge; what only happens to be too large for the screen
// has none.
static void dress_list(GtkScrolledWindow *scrolled)
{
    GtkWidget *widget = GTK_WIDGET(scrolled);
    // The "set" flags tell whether expanding was decided at all, so a layout that says no
    // explicitly is obeyed.
    if (!gtk_widget_get_vexpand_set(widget))
        gtk_widget_set_vexpand(widget, true);
    if (!gtk_widget_get_hexpand_set(widget))
        gtk_widget_set_hexpand(widget, true);
    // GTK puts a viewport round a child that can't scroll by itself. Finding one therefore means
    // ordinary contents, which get no edge.
    if (!GTK_IS_VIEWPORT(gtk_bin_get_child(GTK_BIN(widget))) &&
        gtk_scrolled_window_get_shadow_type(scrolled) == GTK_SHADOW_NONE)
        gtk_scrolled_window_set_shadow_type(scrolled, GTK_SHADOW_IN);
}

// A box may say how it lies: along the longer side of the screen, or across.
static void turn_box(GtkWidget *box)
{
    GtkStyleContext *style = gtk_widget_get_style_context(box);
    const bool along = gtk_style_context_has_class(style, "along-screen");
    if (!along && !gtk_style_context_has_class(style, "across-screen"))
        return;
    // Equal answers give a horizontal box: "along" on a wide screen (true, true) and "across" on a
    // high one (false, false). The mixed pairs give a vertical one.
    const bool is_horizontal = along == screen_is_wide(box);
    gtk_orientable_set_orientation(GTK_ORIENTABLE(box),
                                   is_horizontal ? GTK_ORIENTATION_HORIZONTAL : GTK_ORIENTATION_VERTICAL);
    // The first child stands for all of them here, so a box of these classes needs at least one,
    // and so does a vertical box that comes first in it.
    GtkWidget *part = children_of(box).front(); // a group, or a column of them
    // Groups side by side are 24 apart, groups below each other 18. This replaces a gap from the
    // layout, since one number couldn't suit both directions.
    if (is_group(part) || (is_vertical_box(part) && is_group(children_of(part).front())))
        gtk_box_set_spacing(GTK_BOX(box), is_horizontal ? 2 * BORDER : GROUP_GAP);
}

static void dress_entry(GtkEntry *entry)
{
    // Lets Enter in the entry press the window's default button, which dress_dialog_buttons picks.
    gtk_entry_set_activates_default(entry, true);
    if (GTK_IS_SPIN_BUTTON(entry))
        spin_reads_as_written(GTK_SPIN_BUTTON(entry));
}

// What has children of its own that aren't the layout's, such as a combo, is left alone.
static void dress(GtkWidget *widget)
{
    // The exact type is compared where a derived widget must not be treated like its base. Colour
    // and font buttons fill themselves, so they are not given a text.
    const GType type = G_OBJECT_TYPE(widget);
    if (GTK_IS_LABEL(widget))
        dress_label(GTK_LABEL(widget));
    else if (GTK_IS_BUTTON(widget) && type != GTK_TYPE_COLOR_BUTTON && type != GTK_TYPE_FONT_BUTTON)
        dress_button(GTK_BUTTON(widget));
    else if (GTK_IS_ENTRY(widget))
        dress_entry(GTK_ENTRY(widget));
    else if (GTK_IS_COMBO_BOX(widget) && gtk_combo_box_get_has_entry(GTK_COMBO_BOX(widget)))
        gtk_entry_set_activates_default(GTK_ENTRY(gtk_bin_get_child(GTK_BIN(widget))), true);
    else if (GTK_IS_SCROLLED_WINDOW(widget))
        dress_list(GTK_SCROLLED_WINDOW(widget));

    // Only plain containers are entered. A widget derived from one of them fails the comparison,
    // and its inner parts stay as they are.
    if (type != GTK_TYPE_BOX && type != GTK_TYPE_GRID && type != GTK_TYPE_NOTEBOOK && type != GTK_TYPE_STACK &&
        type != GTK_TYPE_PANED && type != GTK_TYPE_FRAME && type != GTK_TYPE_EXPANDER && type != GTK_TYPE_VIEWPORT &&
        type != GTK_TYPE_SCROLLED_WINDOW && type != GTK_TYPE_BUTTON_BOX && type != GTK_TYPE_ALIGNMENT)
        return;
    const auto children = children_of(widget);
    // Turning comes before dress_box, which looks at the direction to choose the gap and leaves
    // alone the one that was set here.
    if (type == GTK_TYPE_BOX)
        turn_box(widget);
    for (GtkWidget *child : children)
        dress(child);
    if (type == GTK_TYPE_BOX)
        dress_box(widget, children);
    else if (type == GTK_TYPE_BUTTON_BOX)
        gtk_box_set_spacing(GTK_BOX(widget), GAP);
    else if (type == GTK_TYPE_GRID)
        dress_grid(GTK_GRID(widget));
    else if (type == GTK_TYPE_NOTEBOOK)
        for (GtkWidget *page : children) {
            if (gtk_notebook_get_show_tabs(GTK_NOTEBOOK(widget)) &&
                gtk_container_get_border_width(GTK_CONTAINER(page)) == 0)
                gtk_container_set_border_width(GTK_CONTAINER(page), BORDER);
            // A notebook doesn't list its tab labels among its children, so the loop above has
            // missed them.
            if (GtkWidget *tab = gtk_notebook_get_tab_label(GTK_NOTEBOOK(widget), page); GTK_IS_LABEL(tab))
                dress_label(GTK_LABEL(tab));
        }
}

// ---- What is still being typed

// Runs before any handler of a button, however it was pressed: a letter or Enter leaves the focus in the field.
static gboolean button_pressed(GSignalInvocationHint *, guint, const GValue *values, gpointer)
{
    GtkWidget *window = gtk_widget_get_toplevel(GTK_WIDGET(g_value_get_object(values)));
    if (GTK_IS_DIALOG(window))
        field_finish(GTK_WINDOW(window));
    return true; // for the next one, too
}

// Still with the focus where it was. A dialog that ends has none: whoever would hear of it may be gone. A formula in a list
// ends by itself when it is left (cell_renderers.h).
static void focus_moves(GtkWindow *window, GtkWidget *to)
{
    // The handler runs before GTK's own, which moves the focus, so this is still the field that is
    // being left.
    GtkWidget *left = gtk_window_get_focus(window);
    if (to && left && !IS_QDL_EXPR_ENTRY(gtk_widget_get_parent(left)))
        field_finish(window);
}

static void finish_what_is_typed(GtkWidget *window)
{
    // The static makes this happen once, at the first dialog. The hook hears the clicks of all
    // buttons in the program, hence the test for a dialog in button_pressed; one hook per dialog
    // would finish the field several times for one click.
    [[maybe_unused]] static const gulong hook =
        g_signal_add_emission_hook(g_signal_lookup("clicked", GTK_TYPE_BUTTON), 0, button_pressed, nullptr, nullptr);
    g_signal_connect(window, "set-focus", G_CALLBACK(focus_moves), nullptr);
}

// ---- For people who can't see: a control has the name of its label, else that of its tooltip

static bool takes_label(GtkWidget *widget)
{
    if (!gtk_widget_get_can_focus(widget) && !GTK_IS_TOGGLE_BUTTON(widget)) // such as the arrow of a combo
        return false;
    // A control that already has a label for screen readers is left with it.
    const Ref relations(atk_object_ref_relation_set(gtk_widget_get_accessible(widget)));
    return !atk_relation_set_contains(relations.get(), ATK_RELATION_LABELLED_BY);
}

// `label`: of what the widget is a part of, such as a combo; or null.
static void name_control(GtkWidget *widget, gpointer label)
{
    // Goes down the tree and hands on the label of the nearest labelled ancestor. For a label tied
    // to a combo with an entry, the combo finds it in its own list, and the entry inside then
    // receives it as `label`.
    AtkObject *control = gtk_widget_get_accessible(widget);
    const OwnedText tip(gtk_widget_get_tooltip_text(widget));
    if (G_OBJECT_TYPE(widget) == GTK_TYPE_GRID)
        label_grid(GTK_GRID(widget)); // with what was put beside the labels since it was dressed
    if (const Owned<GList, g_list_free> own(gtk_widget_list_mnemonic_labels(widget)); own)
        label = own->data;
    else if (GTK_IS_BUTTON(widget) && (tip || gtk_button_get_label(GTK_BUTTON(widget))))
        label = nullptr; // it says itself what it does
    else if (label && takes_label(widget))
        qdl_setup_label_atk(GTK_WIDGET(label), widget);
    const char *name = atk_object_get_name(control);
    // The tooltip is the last resort, used when there is neither a label nor a name.
    if (tip && !label && (!name || !*name))
        atk_object_set_name(control, tip.get());
    // forall also visits internal children, such as the parts of a combo, which children_of
    // wouldn't give.
    if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), name_control, label);
}

static void name_controls(GtkWidget *window)
{
    name_control(window, nullptr);
}

// Call it once for each dialog, as a second call would connect the handlers twice; those from
// qdl_glade_xml_new have been through it. A loose part is dressed without a border, and a window
// that isn't a dialog gets a border but no handlers.
void dialog_dress(GtkWidget *window)
{
    if (!GTK_IS_WINDOW(window)) {
        dress(window);
        return;
    }
    if (!GTK_IS_DIALOG(window)) {
        if (GtkWidget *contents = gtk_bin_get_child(GTK_BIN(window))) {
            dress(contents);
            gtk_container_set_border_width(GTK_CONTAINER(contents), BORDER);
        }
        return;
    }
    finish_what_is_typed(window);
    g_signal_connect(window, "show", G_CALLBACK(name_controls), nullptr); // when all is in it
    GtkWidget *contents = gtk_dialog_get_content_area(GTK_DIALOG(window));
    GtkWidget *buttons = gtk_dialog_get_action_area(GTK_DIALOG(window));
    dress(contents);
    gtk_container_set_border_width(GTK_CONTAINER(contents), BORDER);
    // Comes after dress, which would have chosen 6 for contents without groups.
    gtk_box_set_spacing(GTK_BOX(contents), GROUP_GAP);
    dress_dialog_buttons(window, buttons);
}

// ---- Layouts

Ref<GtkBuilder> qdl_glade_xml_new(QdlCmdContext *cc, const char *file, const char *root, const char *domain)
{
    g_return_val_if_fail(file != nullptr, Ref<GtkBuilder>());
    // The builder finds classes by name, so this one must be registered before a layout that
    // mentions it is read.
    g_type_ensure(ov_combo_text_get_type());

    const std::string path = g_path_is_absolute(file) ? file : qdl_sys_glade_dir() + G_DIR_SEPARATOR_S + file;
    Ref layout(gtk_builder_new());
    // Has to be set before loading, because texts are translated while the file is read.
    gtk_builder_set_translation_domain(layout.get(), domain ? domain : GETTEXT_PACKAGE);
    GError *error = nullptr;
    const char *ids[] = {root, nullptr};
    const bool loaded =
        root ? gtk_builder_add_objects_from_file(layout.get(), path.c_str(), const_cast<char **>(ids), &error)
             : gtk_builder_add_from_file(layout.get(), path.c_str(), &error);
    if (!loaded) {
        const OwnedGError reason(error);
        g_warning("%s", reason->message); // for whoever writes the layout
        if (cc)
            qdl_cmd_context_error_system(cc, text_printf(_("Unable to open file '%s'"), path.c_str()).c_str());
        return {};
    }
    const Owned<GSList, g_slist_free> objects(gtk_builder_get_objects(layout.get()));
    // Starts only at widgets without a parent. The others are reached from there, and starting at
    // them too would dress them twice.
    for (const GSList *link = objects.get(); link; link = link->next)
        if (GTK_IS_WIDGET(link->data) && !gtk_widget_get_parent(GTK_WIDGET(link->data)))
            dialog_dress(GTK_WIDGET(link->data));
    return layout;
}

GtkWidget *layout_widget(GtkBuilder *layout, const char *id)
{
    // An id that belongs to something else than a widget, such as an adjustment, gives null just
    // like an unknown one.
    GObject *object = gtk_builder_get_object(layout, id);
    return GTK_IS_WIDGET(object) ? GTK_WIDGET(object) : nullptr;
}

void layout_take(GtkBuilder *layout, const char *id, GtkBox *box)
{
    // The reference keeps the part alive between its old parent and `box`. The id must exist, and
    // the part must stand in a container.
    const auto part = Ref<GtkWidget>::share(layout_widget(layout, id));
    // Asked before the part is taken out, since afterwards it would be its own toplevel.
    GtkWidget *window = gtk_widget_get_toplevel(part.get());
    gtk_container_remove(GTK_CONTAINER(gtk_widget_get_parent(part.get())), part.get());
    // Takes back the border that dressing gives to the contents of a window.
    gtk_container_set_border_width(GTK_CONTAINER(part.get()), 0);
    gtk_widget_destroy(window);
    gtk_box_pack_start(box, part.get(), true, true, 0);
}

int quadrel_glade_group_value(GtkBuilder *layout, const std::vector<const char *> &ids)
{
    // The first active button in the caller's order wins: if only the second of three is on, the
    // answer is 1. Ids that are unknown or name no toggle button are passed over but still count
    // in the index.
    for (size_t i = 0; i < ids.size(); ++i) {
        GtkWidget *button = layout_widget(layout, ids[i]);
        if (GTK_IS_TOGGLE_BUTTON(button) && gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(button)))
            return int(i);
    }
    return -1;
}
