/*
 * Finds labels in a window that answer to the same underlined letter. It gathers the labels with
 * such a letter from the whole widget tree, then compares them in pairs. A pair is let off when a
 * notebook keeps the two on different pages.
 */
#include "support/dialog_keys.h"

#include <vector>

static void collect(GtkWidget *widget, std::vector<GtkWidget *> &labels)
{
    // Visibility takes in the parents, so labels in a hidden box drop out. VoidSymbol marks a
    // label without a key.
    if (GTK_IS_LABEL(widget) && gtk_widget_is_visible(widget) &&
        gtk_label_get_mnemonic_keyval(GTK_LABEL(widget)) != GDK_KEY_VoidSymbol)
        labels.push_back(widget);
    if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(
            GTK_CONTAINER(widget),
            [](GtkWidget *child, gpointer labels) { collect(child, *static_cast<std::vector<GtkWidget *> *>(labels)); },
            &labels);
}

static int page_in(GtkNotebook *notebook, GtkWidget *widget) // -1 for what stands on a tab
{
    while (gtk_widget_get_parent(widget) != GTK_WIDGET(notebook))
        widget = gtk_widget_get_parent(widget);
    return gtk_notebook_page_num(notebook, widget);
}

static bool are_on_two_pages(GtkWidget *a, GtkWidget *b)
{
    // Climbs from the inside out, so the innermost notebook that holds both decides.
    for (GtkWidget *parent = gtk_widget_get_parent(a); parent; parent = gtk_widget_get_parent(parent))
        if (GTK_IS_NOTEBOOK(parent) && gtk_widget_is_ancestor(b, parent)) {
            const int first = page_in(GTK_NOTEBOOK(parent), a), second = page_in(GTK_NOTEBOOK(parent), b);
            return first >= 0 && second >= 0 && first != second;
        }
    return false;
}

std::string labels_with_one_key(GtkWidget *window)
{
    std::vector<GtkWidget *> labels;
    collect(window, labels);
    const auto key_of = [](GtkWidget *label) { return gtk_label_get_mnemonic_keyval(GTK_LABEL(label)); };
    std::string pairs;
    // With k below i a pair comes up once; three labels with one key give three pairs.
    for (size_t i = 0; i < labels.size(); ++i)
        for (size_t k = 0; k < i; ++k)
            if (key_of(labels[i]) == key_of(labels[k]) && !are_on_two_pages(labels[i], labels[k]))
                pairs += std::string(gtk_label_get_label(GTK_LABEL(labels[k]))) + " = " +
                         gtk_label_get_label(GTK_LABEL(labels[i])) + "; ";
    return pairs;
}
