/*
 * Gathers the letters typed into a list and moves its cursor to the row they mean. Each key that
 * changes the text starts a new search from the top with all of it, regardless of case. A key that
 * is declined leaves the text as it was.
 */
#include "widgets/typed_row.h"

#include "base/text.h"

// The row that says just that comes before others that begin so. Without any, none is selected.
static void select_beginning(GtkTreeView *list, const std::string &typed)
{
    const std::string wanted = text_casefold(typed);
    GtkTreeModel *model = gtk_tree_view_get_model(list);
    GtkTreeIter iter, found;
    bool has_found = false, is_equal = false;
    for (bool has_row = gtk_tree_model_get_iter_first(model, &iter); has_row && !is_equal;
         has_row = gtk_tree_model_iter_next(model, &iter)) {
        char *shown;
        gtk_tree_model_get(model, &iter, 0, &shown, -1);
        const std::string text = text_casefold(OwnedText(shown).get());
        // With the rows 10, 11 and 1, typing "1" first finds 10, but the search goes on and ends
        // at 1.
        is_equal = text == wanted;
        if (is_equal || (!has_found && text.starts_with(wanted))) {
            found = iter;
            has_found = true;
        }
    }
    gtk_tree_view_set_hover_selection(list, false); // rows pass below the pointer as the list scrolls
    if (!has_found)
        return gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(list));
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_model_get_path(model, &found));
    gtk_tree_view_set_cursor(list, path.get(), nullptr, false);
}

bool TypedRow::takes(GtkTreeView *list, GdkEventKey *event)
{
    if (event->is_modifier)
        return true;
    if (event->state & (GDK_CONTROL_MASK | GDK_MOD1_MASK) || (event->keyval == GDK_KEY_space && typed.empty()))
        return false;
    if (!accents) {
        // The handler keeps the address of `typed`, so this object must not move while the context
        // lives.
        accents = Ref(gtk_im_context_simple_new());
        g_signal_connect(accents.get(), "commit",
                         G_CALLBACK(+[](GtkIMContext *, const char *letter, std::string *typed) { *typed += letter; }),
                         &typed);
    }
    if (event->keyval == GDK_KEY_BackSpace && !typed.empty())
        typed.erase(size_t(g_utf8_prev_char(typed.data() + typed.size()) - typed.data()));
    else if (!gtk_im_context_filter_keypress(accents.get(), event))
        return false;
    // After the last letter is erased, or a dead key alone, the selection stays.
    if (!typed.empty())
        select_beginning(list, typed);
    return true;
}
