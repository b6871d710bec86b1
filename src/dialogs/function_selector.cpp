/*
 * Lets a person pick a worksheet function from a list of groups, a list of functions and an entry
 * for typing a name. Control runs one way: the selected group decides what goes into listed,
 * listed fills the rows of functions, and the selected row decides the help text and whether OK
 * can be pressed. Row n of the functions stands for listed[n], so the two have to change together.
 * The choice waits in chosen and is passed on only when the dialog object is destroyed.
 */
#include "dialogs/function_selector.h"

#include "core/format/format.h"
#include "core/plugin/plugin.h"
#include "core/prefs/prefs.h"
#include "core/prefs/prefs_store.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/fields.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cstring>

// ---- What it shows

std::vector<QdlFunc *> recent_functions_add(std::vector<QdlFunc *> recent, QdlFunc *func, int most)
{
    // Erasing first keeps a function from standing twice: B added to A, B, C gives B, A, C.
    std::erase(recent, func);
    recent.insert(recent.begin(), func);
    // The smaller of the two sizes is taken because resize() would pad a short list with null
    // pointers. A negative limit counts as 0 and empties the list.
    recent.resize(std::min(recent.size(), size_t(std::max(most, 0))));
    return recent;
}

// "@value" and "#value" are arguments, and lines that begin with a star are notes. The syntax is shown as people type it here.
FunctionHelp function_help(const char *syntax, const char *description)
{
    FunctionHelp help = {syntax, {}};
    // Only the syntax is in the text so far, so the commas of the description stay as they are.
    std::ranges::replace(help.text, ',', format_get_arg_sep());
    help.text.append("\n\n").append(description);
    // The description begins after the syntax and two line breaks. A syntax of 6 characters gives
    // the offset 8 and the span 0 to 6.
    const int offset = int(g_utf8_strlen(syntax, -1)) + 2;
    help.spans.push_back({FunctionHelp::SYNTAX, 0, offset - 2});
    // The scan moves by bytes, but the spans count characters, as the offsets of a text buffer do.
    const auto place = [&](const char *at) { return offset + int(g_utf8_pointer_to_offset(description, at)); };
    for (const char *at = description; *at;) {
        if (*at == '@' || *at == '#') {
            // The mark itself stays in the text but outside the span, which runs up to the next
            // white space or the end.
            const char *end = ++at;
            while (*end && !g_unichar_isspace(g_utf8_get_char(end)))
                end = g_utf8_next_char(end);
            // A mark with nothing after it gives no span. The scan has already moved past it and
            // goes on.
            if (end > at)
                help.spans.push_back({FunctionHelp::ARGUMENT, place(at), place(end)});
            at = end;
        } else {
            // The line break before the star is part of the match, so a star that opens the
            // description is not a note. The scan then moves on by one character only, so
            // arguments inside a note are still found, and their spans overlap that of the note.
            if (!strncmp(at, "\n* ", 3)) {
                // The search starts behind the matched line break. The break that ends this note
                // is left for the scan, which may find the next note there.
                const char *end = strchr(at + 1, '\n');
                help.spans.push_back({FunctionHelp::NOTE_MARK, place(at + 1), place(at + 2)});
                help.spans.push_back({FunctionHelp::NOTE, place(at + 1), place(end ? end : at + strlen(at))});
            }
            at = g_utf8_next_char(at);
        }
    }
    return help;
}

// ---- The dialog

namespace
{

struct FunctionSelector : WindowDialog {
    std::vector<QdlFunc *> recent; // the last used first
    GtkTreeView *categories = nullptr, *functions = nullptr;
    // Zero until the hook is added; the destructor removes it only when it is set.
    gulong plugin_hook = 0;
    // In the order of the rows, which are used as indexes into it.
    std::vector<QdlFunc *> listed;
    // Stays null unless accept() finds a selected row.
    QdlFunc *chosen = nullptr;

    ~FunctionSelector() override;
    void list_groups();
    void follow_plugins();
    void category_changed();
    void function_changed();
    void name_typed();
    void accept();
};

// Rows of the list of groups. The group with index i stands in row i + FIRST_GROUP, so the first
// one is row 2.
enum { RECENT, ALL, FIRST_GROUP };

} // namespace

static int selected_row(GtkTreeView *view)
{
    return tree_selection_get_row(gtk_tree_view_get_selection(view));
}

// Gives an empty string when nothing is selected.
static std::string selected_text(GtkTreeView *view)
{
    GtkTreeIter iter;
    GtkTreeModel *model;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(view), &model, &iter))
        return "";
    char *text;
    // The model hands out its own copy of the string, which has to be freed once the result is
    // made from it.
    gtk_tree_model_get(model, &iter, 0, &text, -1);
    return OwnedText(text).get();
}

void FunctionSelector::list_groups()
{
    recent.clear();
    // The preferences keep the oldest name first, so inserting each at the front puts the last
    // used first. Names that no longer lead to a function are passed over.
    for (const std::string &name : qdl_app_prefs->functionselector_recentfunctions)
        if (QdlFunc *func = qdl_func_lookup(name.c_str(), nullptr))
            recent.insert(recent.begin(), func);
    std::vector<std::string> names = {_("Recently Used"), _("All Functions (long list)")};
    for (int i = 0; const QdlFuncGroup *group = qdl_func_group_get_nth(i); ++i)
        names.push_back(_(group->display_name.c_str()));
    // The selection is read before the rows are replaced and is found again by its text, because
    // row numbers shift when groups come and go. With no match, as when the dialog opens, the row
    // of all functions is taken.
    const auto chosen = std::ranges::find(names, selected_text(categories));
    const int row = chosen == names.end() ? ALL : int(chosen - names.begin());
    tree_view_set_texts(categories, names);
    tree_view_select_row(categories, row);
    // Called even if the same row stays selected, since the functions in that group may have
    // changed.
    category_changed();
}

// Functions come and go with their plugins.
void FunctionSelector::follow_plugins()
{
    // The name is kept, not the pointer, as the function may have gone with its plugin. It must be
    // read before list_groups() replaces the rows.
    const std::string function = selected_text(functions);
    list_groups();
    if (const auto chosen = std::ranges::find(listed, function, &QdlFunc::name); chosen != listed.end())
        tree_view_select_row(functions, int(chosen - listed.begin()));
}

void FunctionSelector::category_changed()
{
    const int category = selected_row(categories);
    // With no group selected the list stays empty.
    listed.clear();
    if (category == RECENT) {
        listed = recent;
    } else if (category >= ALL) {
        // ALL gathers each group in turn, while row 3 takes only the group with index 1. The
        // recent functions above keep their order of use; these are sorted by name.
        for (int i = 0; const QdlFuncGroup *group = qdl_func_group_get_nth(i); ++i)
            if (category == ALL || category == i + FIRST_GROUP)
                listed.insert(listed.end(), group->functions.begin(), group->functions.end());
        std::ranges::sort(listed, {}, &QdlFunc::name);
    }
    std::vector<std::string> names;
    for (const QdlFunc *func : listed)
        names.push_back(func->name);
    // By now listed is complete, so a selection signal raised while the rows are replaced finds
    // the new functions in it.
    tree_view_set_texts(functions, names);
    function_changed();
}

static void show_help(GtkTextBuffer *buffer, const FunctionHelp &help)
{
    // Indexed by FunctionHelp::Style, so the order must follow that enum. Each name must be a tag
    // that dialog_function_select() creates.
    static constexpr const char *tags[] = {"bold", "italic", "bold", "small"};
    gtk_text_buffer_set_text(buffer, help.text.c_str(), -1);
    // Spans may overlap and their tags add up: the star of a note is both bold and small.
    for (const auto &[style, start, end] : help.spans) {
        GtkTextIter from, to;
        gtk_text_buffer_get_iter_at_offset(buffer, &from, start);
        gtk_text_buffer_get_iter_at_offset(buffer, &to, end);
        gtk_text_buffer_apply_tag_by_name(buffer, tags[style], &from, &to);
    }
}

void FunctionSelector::function_changed()
{
    const int row = selected_row(functions);
    gtk_widget_set_sensitive(widget("ok_button"), row >= 0);
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(widget("description")));
    if (row < 0) {
        gtk_text_buffer_set_text(buffer, "", -1);
        return;
    }
    const TokenizedHelp help = tokenized_help_new(listed[size_t(row)]);
    show_help(buffer, function_help(tokenized_help_find(help, "SYNTAX"), tokenized_help_find(help, "DESCRIPTION")));
}

// Chooses the first function that begins so, of all of them if there is none among those listed.
void FunctionSelector::name_typed()
{
    const char *typed = text("name");
    const auto begins_so = [&](const QdlFunc *func) {
        // Only ASCII letters are compared without regard to case. An empty entry matches any name,
        // so clearing it selects the first row.
        return !g_ascii_strncasecmp(func->name.c_str(), typed, strlen(typed));
    };
    // Selecting this row runs category_changed() through its signal, which refills listed. The
    // search below therefore looks through all functions.
    if (std::ranges::none_of(listed, begins_so))
        tree_view_select_row(categories, ALL);
    if (const auto found = std::ranges::find_if(listed, begins_so); found != listed.end())
        tree_view_select_row(functions, int(found - listed.begin()));
    else
        gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(functions));
}

// The arrows go through the functions while a name can be typed.
static gboolean key_pressed(GtkWidget *, const GdkEventKey *event, FunctionSelector *selector)
{
    const int step = event->keyval == GDK_KEY_Down || event->keyval == GDK_KEY_KP_Down ? 1
                     : event->keyval == GDK_KEY_Up || event->keyval == GDK_KEY_KP_Up   ? -1
                                                                                       : 0;
    const int row = selected_row(selector->functions) + step;
    // At either end the selection stays put: in a list of 3, Down from row 2 would give row 3,
    // which is refused.
    if (step != 0 && row >= 0 && row < int(selector->listed.size()))
        tree_view_select_row(selector->functions, row);
    // The arrows are held back from the entry even when the selection could not move; other keys
    // reach it as usual.
    return step != 0;
}

void FunctionSelector::accept()
{
    const int row = selected_row(functions);
    if (row < 0)
        return;
    // Must be set before close(), because the destructor is what hands it on.
    chosen = listed[size_t(row)];
    std::vector<std::string> names; // the oldest first
    // Turned round for the preferences, and list_groups() turns it back. With A, B recent and C
    // chosen the order is C, A, B, stored as B, A, C.
    for (const QdlFunc *func : recent_functions_add(recent, chosen, qdl_app_prefs->functionselector_num_of_recent))
        names.insert(names.begin(), func->name);
    qdl_gconf_set_recent_funcs(names);
    ov_conf_sync();
    close();
}

FunctionSelector::~FunctionSelector()
{
    // The hook holds a bare pointer to this object and would otherwise be called with it after its
    // end.
    if (plugin_hook)
        g_signal_remove_emission_hook(g_signal_lookup("state_changed", qdl_plugin_get_type()), plugin_hook);
    // When the window closes without a choice, chosen is null and is passed on as such.
    if (dialog && wbcg_edit_get_guru(wbcg)) // the dialog that wanted the function
        dialog_formula_guru(wbcg, chosen);
}

// The headers are hidden, so the name is given to assistive technology instead.
static GtkTreeView *add_list(FunctionSelector *selector, const char *place, const char *name)
{
    GtkWidget *view = gtk_tree_view_new();
    atk_object_set_name(gtk_widget_get_accessible(view), name);
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(view), false);
    gtk_container_add(GTK_CONTAINER(selector->widget(place)), view);
    return GTK_TREE_VIEW(view);
}

void dialog_function_select(WorkbookControlGUI *wbcg)
{
    auto *selector = window_dialog_new<FunctionSelector>(
        wbcg, {"function-selector-dialog", "function-select.ui", "selection_dialog", "sect-data-entry", false});
    if (!selector)
        return;
    selector->categories = add_list(selector, "scrolled_tree", _("Groups of functions"));
    selector->functions = add_list(selector, "scrolled_list", _("Functions"));
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(selector->widget("description")));
    // The tags have to exist before the first help is shown, since show_help() finds them by name.
    gtk_text_buffer_create_tag(buffer, "bold", "weight", PANGO_WEIGHT_BOLD, nullptr);
    gtk_text_buffer_create_tag(buffer, "italic", "style", PANGO_STYLE_ITALIC, nullptr);
    gtk_text_buffer_create_tag(buffer, "small", "scale", 0.85, nullptr);

    selector->on<&FunctionSelector::category_changed>(gtk_tree_view_get_selection(selector->categories), "changed");
    selector->on<&FunctionSelector::function_changed>(gtk_tree_view_get_selection(selector->functions), "changed");
    selector->on<&FunctionSelector::accept>(selector->functions, "row-activated");
    selector->clicked<&FunctionSelector::accept>("ok_button");
    quadrel_editable_enters(selector->window(), selector->widget("name"));
    selector->on<&FunctionSelector::name_typed>(selector->widget("name"), "changed");
    g_signal_connect(selector->widget("name"), "key-press-event", G_CALLBACK(key_pressed), selector);
    // Comes after the handlers are connected and both lists exist, as it fills them and sets off
    // the first selection.
    selector->list_groups();
    // Runs for a state change of any plugin, not of one object. Returning true keeps the hook
    // installed.
    static constexpr auto changed = +[](GSignalInvocationHint *, guint, const GValue *, gpointer data) -> gboolean {
        static_cast<FunctionSelector *>(data)->follow_plugins();
        return true;
    };
    // Until the class has been made, g_signal_lookup() finds no such signal and returns 0.
    g_type_class_unref(g_type_class_ref(qdl_plugin_get_type())); // the signals come with the class
    selector->plugin_hook = g_signal_add_emission_hook(g_signal_lookup("state_changed", qdl_plugin_get_type()), 0,
                                                       changed, selector, nullptr);
    selector->show();
    gtk_widget_grab_focus(selector->widget("name"));
}
