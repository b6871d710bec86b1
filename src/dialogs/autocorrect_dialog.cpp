/*
 * Edits the automatic corrections: four switches and two lists of words that are left alone. The
 * dialog works on copies of the lists, which ExceptionEditor keeps in step with what its view
 * shows, and nothing is stored before apply(). OK applies and closes, while Apply leaves the
 * dialog open.
 */
#include "core/command/autocorrect.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/tree_rows.h"
#include "widgets/unaccepted.h"

#include <algorithm>

namespace
{

// A list of words that a correction leaves alone. New words come first in what is stored, and last in the view.
struct ExceptionEditor {
    GtkEntry *entry = nullptr;
    GtkTreeView *view = nullptr;
    std::vector<std::string> words;
    // Set by add() and remove(); AutocorrectDialog::apply() stores only lists that have it.
    bool changed = false;

    void open(int list, const WindowDialog &dialog, const char *entry_id, const char *view_id);
    void add();
    void remove();
    GtkListStore *store() const { return GTK_LIST_STORE(gtk_tree_view_get_model(view)); }
};

// Read in both directions: dialog_autocorrect() sets the buttons from the features, and apply()
// sets the features from the buttons.
const struct {
    int feature;
    const char *button;
} features[] = {{AUTOCORRECT_INITIAL_CAPS, "init_caps"},
                {AUTOCORRECT_FIRST_LETTER, "first_letter"},
                {AUTOCORRECT_DAY_NAMES, "names_of_days"},
                {AUTOCORRECT_REPLACE, "replace_text"}};

struct AutocorrectDialog : WindowDialog {
    ExceptionEditor initial_caps, first_letter;

    void add_initial_caps() { initial_caps.add(); }
    void remove_initial_caps() { initial_caps.remove(); }
    void add_first_letter() { first_letter.add(); }
    void remove_first_letter() { first_letter.remove(); }
    void apply();
    void accept();
};

} // namespace

void ExceptionEditor::open(int list, const WindowDialog &dialog, const char *entry_id, const char *view_id)
{
    entry = GTK_ENTRY(dialog.widget(entry_id));
    view = GTK_TREE_VIEW(dialog.widget(view_id));
    words = autocorrect_get_exceptions(list);
    tree_view_set_texts(view, words);
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(view), GTK_SELECTION_BROWSE);
    // Enter in the entry adds the word, through the "activate" signal, and must not press the
    // default button as well.
    gtk_entry_set_activates_default(entry, false);
}

void ExceptionEditor::add()
{
    const std::string word = gtk_entry_get_text(entry);
    // An empty word or one that is listed already changes nothing, but the entry is cleared all
    // the same. apply() can therefore call this without looking at the entry first.
    if (!word.empty() && std::ranges::find(words, word) == words.end()) {
        gtk_list_store_insert_with_values(store(), nullptr, -1, 0, word.c_str(), -1);
        words.insert(words.begin(), word);
        changed = true;
    }
    gtk_entry_set_text(entry, "");
}

void ExceptionEditor::remove()
{
    GtkTreeIter iter;
    // Nothing is selected when the list is empty.
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(view), nullptr, &iter))
        return;
    char *word;
    gtk_tree_model_get(GTK_TREE_MODEL(store()), &iter, 0, &word, -1);
    // The word is removed by its text, not by its row, because the two lists run in different
    // orders. add() admits no duplicates, so one word goes for one row. OwnedText frees the copy
    // that the model handed out.
    std::erase(words, OwnedText(word).get());
    gtk_list_store_remove(store(), &iter);
    changed = true;
}

void AutocorrectDialog::apply()
{
    initial_caps.add(); // a word that was typed is meant, too
    first_letter.add();
    if (initial_caps.changed)
        autocorrect_set_exceptions(AUTOCORRECT_INITIAL_CAPS_EXCEPTIONS, initial_caps.words);
    if (first_letter.changed)
        autocorrect_set_exceptions(AUTOCORRECT_FIRST_LETTER_EXCEPTIONS, first_letter.words);
    for (const auto &[feature, button] : features)
        autocorrect_set_feature(feature, is_active(button));
    autocorrect_store_config();
    dialog_guard_fields(window());
}

void AutocorrectDialog::accept()
{
    // apply() comes first, since it still reads the entries and buttons of the window.
    apply();
    close();
}

void dialog_autocorrect(WorkbookControlGUI *wbcg)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    using Dialog = AutocorrectDialog;
    auto *dialog =
        window_dialog_new<Dialog>(wbcg, {"AutoCorrect", "autocorrect.ui", "AutoCorrect", "sect-data-entry", false});
    if (!dialog)
        return;
    // The switches and lists are filled before the dialog is shown, and the fields are guarded
    // only after that, with their initial contents in place.
    for (const auto &[feature, button] : features)
        dialog->set_active(button, autocorrect_get_feature(feature));
    dialog->initial_caps.open(AUTOCORRECT_INITIAL_CAPS_EXCEPTIONS, *dialog, "init_caps_entry", "init_caps_list");
    dialog->first_letter.open(AUTOCORRECT_FIRST_LETTER_EXCEPTIONS, *dialog, "first_letter_entry", "first_letter_list");
    dialog->clicked<&Dialog::add_initial_caps>("init_caps_add");
    dialog->clicked<&Dialog::remove_initial_caps>("init_caps_remove");
    dialog->on<&Dialog::add_initial_caps>(dialog->widget("init_caps_entry"), "activate");
    dialog->clicked<&Dialog::add_first_letter>("first_letter_add");
    dialog->clicked<&Dialog::remove_first_letter>("first_letter_remove");
    dialog->on<&Dialog::add_first_letter>(dialog->widget("first_letter_entry"), "activate");
    dialog->clicked<&Dialog::apply>("apply_button");
    dialog->clicked<&Dialog::accept>("ok_button");
    dialog->show();
    dialog_guard_fields(dialog->window());
}
