// What the pages and editors of the builder have in common: how they keep up with the description, and their widgets.
//
// Every window shows the current description and changes it at once. Whoever changes it marks it changed and refreshes
// the others. While the program itself refreshes a control, the handlers of that control rest, so that to look at a
// record never changes it.
//
// Texts of labels, titles and messages are translated here, and names from the description are made fit for showing.
// A row of a list stands for the record at the same place in the description.

#pragma once

#include "builder/model.h"

#include <gtk/gtk.h>

#include <functional>

// The refresh functions of everything that is open. An entry leaves with its widget.
void add_update(GtkWidget *widget, std::function<void()> refresh);
void remove_update(GtkWidget *widget);
void widget_update(GtkWidget *widget);
void update_all();
void update_all_except(GtkWidget *widget);

void mark_changed();

// Runs `run` when a person uses a control: at that signal of an object, except during a refresh.
void on(gpointer object, const char *signal, std::function<void()> run);

// Sets controls without running their handlers, outside a refresh.
void quietly(const std::function<void()> &set);

const char *translated(const char *text);
std::string shown_text(std::string_view text); // as UTF-8; old files may hold Latin-1

// Windows. The main window is null while there is none.
extern GtkWidget *main_window;
GtkWidget *window_new(const char *title);
int screen_width();

// The one editor window of a record. Null when it was open already; then it is raised.
GtkWidget *editor_new(RecordWindow &window, const char *what, const std::string &name);
void editor_rename(const RecordWindow &window, const char *what, const std::string &name); // where it is open

// Widgets in a column or a row, `spacing` pixels apart. Room that is left over goes to those that ask for it.
GtkWidget *column(int spacing, const std::vector<GtkWidget *> &widgets);
GtkWidget *row(int spacing, const std::vector<GtkWidget *> &widgets);
GtkWidget *even_row(int spacing, const std::vector<GtkWidget *> &widgets);
GtkWidget *grouped(const char *title, GtkWidget *inside); // below a heading, which may be null
GtkWidget *scrolled(GtkWidget *inside, int width, int height);

GtkWidget *label_new(const char *text);
void label_show(GtkWidget *label, std::string_view name);  // as it is, without a translation
GtkWidget *icon_label(const char *icon, const char *text); // either may be null; '_' marks the letter that is a key
GtkWidget *button_new(const char *icon, const char *text, std::function<void()> clicked);
GtkWidget *close_button_new(GtkWidget *window); // at the bottom of its column
GtkWidget *entry_new(const char *text);         // one line, also when several are pasted
void entry_show(GtkWidget *entry, std::string_view text);

// Several lines of text.
GtkWidget *text_new(bool editable);
void text_show(GtkWidget *view, std::string_view text);
std::string text_typed(GtkWidget *view);

// A list with a heading, beside its buttons.
GtkWidget *list_with_options(const char *title, GtkWidget *list, const std::vector<GtkWidget *> &buttons);

// A list in which one row is selected at a time. It sends "row-activated" for a double click on a row.
struct ListRow {
    std::vector<std::string> texts;
    bool marked = false; // in pale red
};
GtkWidget *list_new(const std::vector<const char *> &titles); // a single null: one column without a title
int list_selected(GtkWidget *list);                           // -1: none
void list_select(GtkWidget *list, int row);

// Shows these rows and selects one: the last when there are fewer, none for -1.
void list_fill(GtkWidget *list, const std::vector<ListRow> &rows, int selected);
void list_fill(GtkWidget *list, const std::vector<std::string> &names, int selected);

// A choice among texts, which shows the current one also when it is not among them. It sends "changed".
GtkWidget *choice_new();
std::string choice_text(GtkWidget *choice);
void choice_fill(GtkWidget *choice, const std::vector<std::string> &texts, const std::string &current);

template <class T>
std::vector<std::string> names_of(const Records<T> &records)
{
    std::vector<std::string> names;
    for (const auto &record : records)
        names.push_back(record->name);
    return names;
}

// The record that a list's selected row stands for, or null.
template <class T>
T *selected_record(GtkWidget *list, const Records<T> &records)
{
    const auto row = size_t(list_selected(list));
    return row < records.size() ? records[row].get() : nullptr;
}

// The pages of the main window.
GtkWidget *tables_page_new();
GtkWidget *subtables_page_new();
GtkWidget *locations_page_new();
GtkWidget *misc_page_new();
