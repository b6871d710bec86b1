/*
 * Runs the commands of the main window on the one open description, current_file. Commands that
 * would discard it go through ask_save_first(), which hands on the rest of the work as a Then: by
 * way of save(), over_own_file() or save_as() it reaches save_to(), which runs it only after a
 * successful write. The answers of a person arrive as callbacks, so this chain stands in for code
 * that waits. Opening and starting anew both replace the description, refresh the widgets with
 * update_all() and only then clear the changed flag.
 */
#include "builder/main_window.h"

#include "base/file_successor.h"
#include "base/own.h"
#include "base/text.h"
#include "builder/desc_file.h"
#include "builder/dialogs.h"

#include <cstring>
#include <unistd.h>
#include <utility>

using Then = std::function<void()>; // what goes on after a save; may be empty

static void save(const Then &then);

// Takes the place of the current description, whose windows close.
static void put_new_file()
{
    // The pointer is replaced before the old description is deleted, so a handler that runs while
    // the old windows close already finds the new one in current_file.
    current_file = std::make_unique<file_s>();
}

static void commit_actions()
{
    if (!current_file->typed_actions)
        return;
    // exchange() empties typed_actions in the same step, so a second call finds nothing and marks
    // no change.
    current_file->actions = *std::exchange(current_file->typed_actions, std::nullopt);
    mark_changed();
}

static void ask_save_first(const char *question, const Then &then)
{
    // Copies `then`, so it can still run after this function has returned.
    const auto save_all = [=] {
        commit_actions(); // what was typed would go away with the description
        save(then);
    };
    // Typing on the Actions page doesn't mark a change by itself, so uncommitted text is tested
    // separately. The three answers save and go on, go on without saving, or do nothing.
    if (current_file->changed || current_file->typed_actions)
        question_box(question, "Warning !", save_all, then, [] {});
    else
        then();
}

static std::string base_name(const std::string &path)
{
    // /home/a/my.books gives my.books. Without a slash rfind() gives npos, and npos + 1 wraps to
    // 0, so the whole text is returned.
    return path.substr(path.rfind('/') + 1);
}

static std::string stamp_of(const std::string &path)
{
    // Stamps are only compared with one another, and over_own_file() takes an empty one for a file
    // that is gone.
    return file_stamp(Ref<GFile>(g_file_new_for_path(path.c_str())).get());
}

// Opening

void open_file(const char *path)
{
    const std::string name = path; // it may belong to the description that goes away
    put_new_file();
    // Taken before the file is read: when another program writes during the read, the stamps
    // differ later and over_own_file() asks. A stamp taken afterwards would hide a change that
    // isn't in what was read.
    const std::string stamp = stamp_of(name);
    std::string reports;
    switch (read_desc(name.c_str(), *current_file, reports)) {
    case DESC_READ:
        // Only this case notes the name and the stamp, even when there are reports. After the
        // other two, Save asks for a path and doesn't write over a file that couldn't be read as a
        // description.
        current_file->name = name;
        current_file->stamp = stamp;
        if (!reports.empty())
            report_box("There where errors reading the desc file", reports);
        break;
    case DESC_UNREADABLE:
        message_box("Cannot read the file, please check for \nread permissions", "Error");
        break;
    case DESC_OTHER_FILE:
        message_box("This file does not describe a database.", "Error");
        break;
    }
    update_all();
    // Comes last, so that a mark left while the widgets are refilled doesn't count as a change by
    // a person.
    current_file->changed = false;
}

// A file selection that runs `chosen` with the path when one was chosen. It begins at `path`, or where descriptions
// usually are.
static void select_file(const char *title, GtkFileChooserAction action, const std::optional<std::string> &path,
                        const std::function<void(const std::string &)> &chosen)
{
    GtkWidget *dialog =
        gtk_file_chooser_dialog_new(translated(title), GTK_WINDOW(main_window), action, translated("_Cancel"),
                                    GTK_RESPONSE_CANCEL, translated("_OK"), GTK_RESPONSE_OK, nullptr);
    // waits_for_an_answer() looks for this flag, so a drop is ignored while the selection is open.
    gtk_window_set_modal(GTK_WINDOW(dialog), true);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_OK);
    GtkFileChooser *chooser = GTK_FILE_CHOOSER(dialog);
    if (path)
        gtk_file_chooser_set_filename(chooser, path->c_str());
    else
        gtk_file_chooser_set_current_folder(chooser, (std::string(g_get_home_dir()) + "/.dabri").c_str());
    using Chosen = std::function<void(const std::string &)>;
    const auto respond = +[](GtkWidget *dialog, int response, Chosen *chosen) {
        // Has to be read while the dialog exists; it is null when nothing is chosen.
        const OwnedText path(gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(dialog)));
        // `chosen` belongs to the signal connection, which ends with the dialog, so a copy is what
        // runs after the destroy.
        const Chosen use = *chosen;
        // The dialog goes away first, since `use` may open another one, such as the overwrite
        // question of save_as().
        gtk_widget_destroy(dialog);
        if (response == GTK_RESPONSE_OK && path)
            use(path.get());
    };
    g_signal_connect_data(
        dialog, "response", G_CALLBACK(respond), new Chosen(chosen),
        [](void *chosen, GClosure *) { delete static_cast<Chosen *>(chosen); }, GConnectFlags(0));
    gtk_widget_show(dialog);
}

static void choose_file_to_open()
{
    // The question comes before the file selection, but only open_file() replaces the description,
    // so a person who cancels the selection still has it.
    ask_save_first("The file has changed. Save before\nopening the new file ?", [] {
        select_file("Open", GTK_FILE_CHOOSER_ACTION_OPEN, std::nullopt,
                    [](const std::string &path) { open_file(path.c_str()); });
    });
}

void open_dropped(const char *text)
{
    if (!text || !*text) {
        puts("Error did not receive any name.");
        return;
    }
    if (!g_str_has_prefix(text, "file:")) {
        message_box("Cannot open non-local files", "Error");
        return;
    }
    // A dropped list has one address on each line; only the first is used.
    const std::string address(text, strcspn(text, "\r\n"));
    std::string path = address.substr(strlen("file:"));
    // The text is tried as it stands first, so a file whose name really holds %20 is found. If
    // unescaping fails as well, the path goes on unaltered, and open_file() does the reporting.
    if (!g_file_test(path.c_str(), G_FILE_TEST_EXISTS))
        // File managers write blanks and letters beyond ASCII as %20 and the like.
        if (const OwnedText unescaped{g_filename_from_uri(address.c_str(), nullptr, nullptr)})
            path = unescaped.get();
    ask_save_first("The file has changed. Save before\nopening the new file ?", [path] { open_file(path.c_str()); });
}

static void new_file()
{
    ask_save_first("The file has changed. Save before\ncreating a new one ?", [] {
        put_new_file();
        update_all();
        current_file->changed = false;
    });
}

// Saving

static void name_preview()
{
    // Runs when the preview opens and after each successful save, as a save can give the
    // description another name.
    editor_rename(current_file->preview, current_file->name ? "Preview: " : "Preview",
                  base_name(current_file->name.value_or("")));
}

static void save_to(const std::string &path, const Then &then)
{
    GError *err = nullptr;
    // A failed write returns before the name, the stamp and the changed flag are touched, and
    // without running `then`, so nothing goes on that would throw the description away.
    if (!save_desc(path.c_str(), *current_file, &err)) {
        // Frees the error at the return; `err` stays valid for the test below.
        const OwnedGError error(err);
        message_box(g_error_matches(err, G_FILE_ERROR, G_FILE_ERROR_NOSPC)
                        ? "Cannot save the file, the disk is full.\nMake room on it, and save again."
                        : "Cannot save the file, please check for \nwrite permissions",
                    "Error");
        return;
    }
    current_file->name = path;
    // The stamp of what was just written, or the next save would take this one for a change by
    // others.
    current_file->stamp = stamp_of(path);
    name_preview();
    current_file->changed = false;
    // Plain Save and Save as pass an empty function, and calling that would throw.
    if (then)
        then();
}

static void save_as(const Then &then)
{
    select_file("Save", GTK_FILE_CHOOSER_ACTION_SAVE, current_file->name, [then](const std::string &path) {
        // A path that can't be looked up counts as new; if it can't be written either, save_to()
        // says so.
        if (access(path.c_str(), F_OK) != 0) {
            save_to(path, then);
            return;
        }
        const std::string question = text_printf(translated("File %s exists, overwrite ?"), shown_text(path).c_str());
        // The answers overwrite, return to the file selection with the same `then`, or give up, in
        // which case `then` never runs.
        question_box(
            question.c_str(), "Warning !", [=] { save_to(path, then); }, [=] { save_as(then); }, [] {}, ANSWER_CANCEL);
    });
}

// Goes on with one of both, for what others did to the file isn't to be lost. A card that was taken out leaves its folder, and what
// is written there is hidden when the card is back.
static void over_own_file(const Then &save_there, const Then &save_elsewhere)
{
    // Needs a description with a name; save() and save_and_run() both test for it before they call
    // this.
    const std::string now = stamp_of(*current_file->name);
    if (now == current_file->stamp)
        save_there();
    else
        question_box(
            now.empty() ? "The file is no longer there. If it is on a card,\nput that back first. Save now ?"
                        : "The file has changed since it was opened.\nSave over what was changed there ?",
            "Warning !", save_there, save_elsewhere, [] {}, ANSWER_CANCEL);
}

static void save(const Then &then)
{
    // The name is passed as a copy, so the path in save_to() doesn't depend on the member it
    // assigns to.
    if (current_file->name)
        over_own_file([=] { save_to(std::string(*current_file->name), then); }, [=] { save_as(then); });
    else
        save_as(then);
}

static void run_program()
{
    // There is a name by now: save_and_run() tests for it, and after save_as() this runs only once
    // save_to() has set it.
    const std::string name = base_name(*current_file->name);
    std::string suffix = name.substr(name.rfind('.') + 1); // the whole name when it has none
    // For my.books the suffix is books, 5 of 8 characters. It is empty for `my.`, and as long as
    // the name for `books`, where nothing was cut off; both are refused.
    if (suffix.empty() || suffix.size() == name.size()) {
        message_box("dabri finds a description by the ending of its file name.\n"
                    "Save it under a name with an ending, like my.books.",
                    "Warning");
        return;
    }
    // The argument vector takes pointers to non-const char, which string literals don't convert
    // to, and ends with a null pointer.
    char program[] = "dabri", option[] = "--as";
    char *arguments[] = {program, option, suffix.data(), nullptr};
    // Returns without waiting for the program to end; GLib reaps the child itself as no flag asks
    // it not to.
    if (!g_spawn_async(nullptr, arguments, nullptr, G_SPAWN_SEARCH_PATH, nullptr, nullptr, nullptr, nullptr))
        message_box("Cannot start dabri, please check that it is installed.", "Error");
}

static void save_and_run()
{
    if (current_file->subtables.empty()) {
        message_box("You must define at least one subtable\nbefore you can use dabri.", "Warning");
        return;
    }
    if (!current_file->name) {
        message_box("Save the description file before running dabri.", "Warning");
        return;
    }
    // run_program() is called directly here, since as a `then` it would be left out after a failed
    // write.
    const auto save_here = [] {
        save_to(std::string(*current_file->name), {});
        run_program(); // also when the file can't be written: it may lie on a card that is locked
    };
    // Elsewhere it is passed as `then`: dabri starts only when the new file was written.
    over_own_file(save_here, [] { save_as(run_program); });
}

// Showing

static void preview()
{
    GtkWidget *window = editor_new(current_file->preview, "", "");
    if (!window)
        return;
    name_preview();
    GtkWidget *text = text_new(false);
    // Shows the description as it is in memory, unsaved changes included. It runs once now and
    // again at a press of Update, not by itself after a change.
    const auto update = [text] { text_show(text, write_desc(*current_file)); };
    update();
    gtk_container_add(GTK_CONTAINER(window),
                      column(5, {scrolled(text, 300, 100), button_new("view-refresh", "Update", update)}));
    gtk_window_set_default_size(GTK_WINDOW(window), 400, 400);
    gtk_widget_show_all(window);
}

static void about()
{
    const std::string text =
        text_printf(translated("Dabri Description File builder version %s"), "1.0 (for Dabri 2.0.3pre)") + "\n\n" +
        translated("Part of Quadrel, the software of the palmtop.");
    message_box(text.c_str(), "About");
}

static void exit_program()
{
    ask_save_first("File has changed. Save ?", [] {
        // Closes the windows of the description while the main window still exists, because
        // closing a view editor runs update_all() over the pages.
        put_new_file();
        gtk_widget_destroy(main_window);
        gtk_main_quit();
    });
}

static GtkWidget *actions_page_new()
{
    GtkWidget *text = text_new(true);
    // A refresh would otherwise wipe out text that isn't committed yet.
    add_update(text, [text] {
        if (!current_file->typed_actions) // else they are what the area shows
            text_show(text, current_file->actions);
    });
    // Keeps what is typed apart from the description until it is committed. Once the text equals
    // the stored actions again, nothing is left to commit, so taking back an edit by hand also
    // takes back the question about saving.
    on(gtk_text_view_get_buffer(GTK_TEXT_VIEW(text)), "changed", [text] {
        current_file->typed_actions = text_typed(text);
        if (current_file->typed_actions == shown_text(current_file->actions))
            current_file->typed_actions.reset();
    });
    GtkWidget *commit = button_new("object-select", "Commit changes", [text] {
        // Set here too, as the handler above empties it when the text is unchanged;
        // commit_actions() then has a text to move in either case.
        current_file->typed_actions = text_typed(text);
        commit_actions();
    });
    GtkWidget *hint = label_new("This is a unfinished part of MOKAR\nfor now you must edit in this window.");
    return grouped(nullptr, column(5, {hint, scrolled(text, 300, 100), commit}));
}

// The main window itself

static GtkWidget *menu_bar_new(GtkAccelGroup *keys)
{
    // Entries of one menu have to stand together, since a new menu begins wherever the name
    // differs from that of the entry before.
    static const struct {
        const char *menu, *item;
        void (*action)();
        // clang-format off
    } items[] = {
        {"_File", "_New", new_file},
        {"_File", "_Open", choose_file_to_open},
        {"_File", "_Save", [] { save({}); }},
        {"_File", "Save _as", [] { save_as({}); }},
        {"_File", "_Preview", preview},
        {"_File", "Save & _Run dabri", save_and_run},
        {"_File", "E_xit", exit_program},
        {"_Help", "A_bout", about},
    };
    // clang-format on
    GtkWidget *bar = gtk_menu_bar_new(), *menu = nullptr;
    // Differs from the first name, so `menu` is made before an item is appended to it.
    const char *title = "";
    for (const auto &entry : items) {
        if (strcmp(title, entry.menu) != 0) {
            title = entry.menu;
            menu = gtk_menu_new();
            GtkWidget *item = gtk_menu_item_new_with_mnemonic(translated(title));
            gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), menu);
            g_object_set(item, "right-justified", strcmp(title, "_Help") == 0, nullptr);
            gtk_menu_shell_append(GTK_MENU_SHELL(bar), item);
        }
        const char *label = translated(entry.item);
        GtkWidget *item = gtk_menu_item_new_with_mnemonic(label);
        on(item, "activate", entry.action);
        // The letter after the underscore also works with Alt while the menus are closed: `Save
        // _as` gives Alt+A, `E_xit` Alt+X. It is taken from the translated label and read as
        // UTF-8, as it may be longer than a byte.
        if (const char *letter = strchr(label, '_')) {
            const guint key = gdk_keyval_to_lower(gdk_unicode_to_keyval(g_utf8_get_char(letter + 1)));
            gtk_widget_add_accelerator(item, "activate", keys, key, GDK_MOD1_MASK, GTK_ACCEL_VISIBLE);
        }
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
    }
    return bar;
}

static bool waits_for_an_answer()
{
    // Only the list is freed; the windows in it belong to GTK.
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (GList *at = windows.get(); at; at = at->next)
        if (gtk_window_get_modal(GTK_WINDOW(at->data)) && gtk_widget_get_visible(GTK_WIDGET(at->data)))
            return true;
    return false;
}

static void accept_drops(GtkWidget *window)
{
    // With these defaults GTK asks for the data and finishes the drag itself, so the handler only
    // has to read what arrived.
    gtk_drag_dest_set(window, GTK_DEST_DEFAULT_ALL, nullptr, 0, GDK_ACTION_COPY);
    gtk_drag_dest_add_uri_targets(window);
    gtk_drag_dest_add_text_targets(window);
    const auto received = +[](GtkWidget *, GdkDragContext *, int, int, GtkSelectionData *data) {
        // A drop arrives also while a dialog holds all other input, and would take the description from under it.
        if (waits_for_an_answer())
            return;
        const auto *bytes = reinterpret_cast<const char *>(gtk_selection_data_get_data(data));
        // Negative when the transfer failed; open_dropped() then gets null and reports it.
        // Otherwise the string adds the closing zero and lives until the call returns.
        const int length = gtk_selection_data_get_length(data);
        open_dropped(length > 0 ? std::string(bytes, length).c_str() : nullptr);
    };
    g_signal_connect(window, "drag-data-received", G_CALLBACK(received), nullptr);
}

GtkWidget *main_window_new()
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    main_window = window;
    // Sets main_window to null when the window is destroyed, so no pointer to it is left behind.
    g_signal_connect(window, "destroy", G_CALLBACK(gtk_widget_destroyed), &main_window);
    // Returning true keeps GTK from destroying the window at once. exit_program() does that after
    // the answer, or not at all.
    const auto close_requested = +[]() -> gboolean {
        exit_program();
        return true;
    };
    g_signal_connect(window, "delete-event", G_CALLBACK(close_requested), nullptr);
    gtk_window_set_title(GTK_WINDOW(window), translated("MOKAR - Dabri Databases Builder"));
    accept_drops(window);
    // Has to come before the pages: their handlers and updates use current_file without testing
    // it.
    put_new_file();

    const struct {
        const char *icon, *title;
        GtkWidget *page;
    } pages[] = {
        {"x-office-spreadsheet", "Tables", tables_page_new()}, {"view-list", "Subtables", subtables_page_new()},
        {"drive-harddisk", "Locations", locations_page_new()}, {"view-dual", "Misc", misc_page_new()},
        {"system-run", "Actions", actions_page_new()},
    };
    GtkWidget *notebook = gtk_notebook_new();
    for (const auto &page : pages) {
        gtk_container_set_border_width(GTK_CONTAINER(page.page), 12);
        gtk_notebook_append_page(GTK_NOTEBOOK(notebook), page.page, icon_label(page.icon, page.title));
    }
    gtk_widget_set_vexpand(notebook, true);
    gtk_container_set_border_width(GTK_CONTAINER(notebook), 2);
    // The width is measured with everything shown, as hidden widgets take no room, and before the
    // notebook is made scrollable, as it then asks for less than all its tabs need.
    gtk_widget_show_all(notebook);
    int tabs_width; // all tabs side by side; an upright screen is narrower
    gtk_widget_get_preferred_width(notebook, nullptr, &tabs_width);
    gtk_notebook_set_scrollable(GTK_NOTEBOOK(notebook), true);
    gtk_window_set_default_size(GTK_WINDOW(window), std::min(tabs_width, screen_width()), -1);

    // The window takes a reference of its own, so this one may end with the function.
    const Ref keys(gtk_accel_group_new());
    gtk_window_add_accel_group(GTK_WINDOW(window), keys.get());
    gtk_container_add(GTK_CONTAINER(window), column(5, {menu_bar_new(keys.get()), notebook}));
    update_all();
    current_file->changed = false;
    return window;
}
