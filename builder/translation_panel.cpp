/*
 * Shows a vector of text pairs as a list of two columns and lets a person add, edit or delete
 * them. Row n stands for pair n, so the selected row is used directly as an index. A change goes
 * into the vector first, then the list is filled again from it, and last the description is marked
 * changed. The handlers hold a reference to the caller's vector, not a copy.
 */
#include "builder/translation_panel.h"

#include "base/own.h"
#include "builder/dialogs.h"

// Indexed by TranslatedTexts, so the entries must keep the order of that enum.
static const struct {
    const char *title, *column, *add_prompt, *edit_prompt;
} panels[] = {
    {"I18N name", "Name", "Enter Name field in other language", "Enter Name field in other language"},
    {"I18N Description", "Description", "Enter description", "Enter description"},
};

static void refresh(GtkWidget *list, const std::vector<TextPair> &pairs, int selected)
{
    std::vector<ListRow> rows;
    for (const TextPair &pair : pairs)
        rows.push_back({{pair.value, pair.key}});
    list_fill(list, rows, selected);
}

// Brings a row to the top of the list, unless it is seen together with the one after it.
static void reveal(GtkWidget *list, int row)
{
    using Path = Owned<GtkTreePath, gtk_tree_path_free>;
    const Path path(gtk_tree_path_new_from_indices(row, -1)), next(gtk_tree_path_new_from_indices(row + 1, -1));
    GdkRectangle cell, visible;
    gtk_tree_view_get_cell_area(GTK_TREE_VIEW(list), next.get(), nullptr, &cell);
    gtk_tree_view_get_visible_rect(GTK_TREE_VIEW(list), &visible);
    // A height of 0 means that there is no next row to show. Otherwise the next row must fit: at y
    // 90 with height 20 it ends at 110, too low for a view of 100.
    if (cell.height == 0 || cell.y + cell.height > visible.height)
        gtk_tree_view_scroll_to_cell(GTK_TREE_VIEW(list), path.get(), nullptr, true, 0, 0);
}

static void add_pair(GtkWidget *list, const char *prompt, std::vector<TextPair> &pairs)
{
    locale_dialog(list, "Question", prompt, {}, [=, &pairs](const TextPair &typed) {
        const TextPair pair{std::string(trimmed(typed.value)), std::string(trimmed(typed.key))};
        // A refused name leaves the vector, the list and the changed mark as they were.
        if (check_name(pair.value) != 0)
            return;
        pairs.push_back(pair);
        refresh(list, pairs, int(pairs.size()) - 1);
        mark_changed();
    });
}

static void edit_pair(GtkWidget *list, const char *prompt, std::vector<TextPair> &pairs)
{
    const int row = list_selected(list);
    if (row < 0)
        return;
    locale_dialog(list, "Question", prompt, pairs[row], [=, &pairs](const TextPair &typed) {
        pairs[row] = typed;
        refresh(list, pairs, row);
        reveal(list, row);
        mark_changed();
    });
}

static void delete_pair(GtkWidget *list, std::vector<TextPair> &pairs)
{
    const int row = list_selected(list);
    if (row < 0)
        return;
    pairs.erase(pairs.begin() + row);
    // The same number now means the row that moved up. After the last row it is too high, and
    // list_fill lowers it, say from 2 to 1.
    refresh(list, pairs, row);
    mark_changed();
}

GtkWidget *translation_panel_new(TranslatedTexts kind, std::vector<TextPair> &pairs)
{
    const auto &texts = panels[kind];
    GtkWidget *list = list_new({texts.column, "Locale"});
    const auto edit = [=, &pairs] { edit_pair(list, texts.edit_prompt, pairs); };
    on(list, "row-activated", edit);
    refresh(list, pairs, 0);
    // clang-format off
    GtkWidget *buttons = even_row(5, {
        button_new(nullptr, "Add", [=, &pairs] { add_pair(list, texts.add_prompt, pairs); }),
        button_new(nullptr, "Edit", edit),
        button_new(nullptr, "Delete", [=, &pairs] { delete_pair(list, pairs); }),
    });
    // clang-format on
    return grouped(texts.title, column(5, {scrolled(list, 200, 100), buttons}));
}
