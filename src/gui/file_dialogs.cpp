/*
 * Runs the dialogs that open and save workbooks and that pick or save pictures, with the questions
 * asked before a file is written over. To open, a URI goes from the chooser to gui_file_read,
 * which raises the window that already shows the file, or reads it and hands the view to
 * gui_wb_view_show. Both save dialogs loop over one chooser, and a refused check leads back to it.
 * Combo boxes and lists of endings run parallel to the vectors of formats, so an index into one
 * serves for the others. Choosers are destroyed by hand, after their values have been read.
 */
#include "gui/file_dialogs.h"

#include "base/picture_limits.h"
#include "base/text.h"
#include "core/file/lost_contents.h"
#include "core/file/open_save.h"
#include "core/prefs/prefs.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "gui/closing.h"
#include "gui/file_ending.h"
#include "gui/keyboard.h"
#include "objects/image_object.h"
#include "office/uri.h"
#include "widgets/charmap_selector.h"
#include "widgets/dialog.h"
#include "widgets/dialog_layout.h"
#include "widgets/pictures.h"
#include "widgets/screen_fit.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>
#include <glib/gstdio.h>

#include <algorithm>
#include <unistd.h>

// ---- Reading and showing

void gui_wb_view_show(WorkbookControlGUI *wbcg, WorkbookView *wbv)
{
    Workbook *old = wb_control_workbook(wbcg);
    // What is being typed counts as done, and what a dialog holds isn't lost.
    if (wbcg_finish_typing(wbcg) && workbook_is_pristine(old) && !dialog_with_changes(wbcg_toplevel(wbcg)) &&
        wbcg_edit_finish(wbcg, WBC_EDIT_ACCEPT)) {
        // Taken before the old workbook is released, so that the window has a reference of its own
        // when that workbook goes.
        g_object_ref(wbcg); // the new view's
        workbook_unref(old);
        wbcg->current_saver = nullptr;
        wb_control_set_view(wbcg, wbv, nullptr);
        wb_control_init_state(wbcg);
        wbcg_show_state(wbcg);
    } else {
        // The old workbook is still needed, so the view gets a window of its own, with the same
        // toolbars showing as here.
        wbcg_copy_toolbar_visibility(workbook_control_gui_new(wbv, nullptr), wbcg);
    }
    sheet_update(wb_view_cur_sheet(wbv));
}

// The workbook that was read from a file or saved there, whichever of its names that was; or null.
static const Workbook *open_workbook_of(const char *uri)
{
    // The lookup by name comes first. A workbook without a file stamp doesn't count, even if its
    // name fits: it was neither read from that file nor saved there.
    const Workbook *named = qdl_app_workbook_get_by_name(uri);
    if (named && !named->file_stamp.empty())
        return named;
    // The same file can be reached by another URI, so the open workbooks are also compared by file
    // and not just by text.
    const auto &open = qdl_app_workbook_list();
    const auto found = std::ranges::find_if(open, [&](const Workbook *wb) {
        return wb->uri && !wb->file_stamp.empty() && ov_is_same_file(wb->uri->c_str(), uri);
    });
    return found == open.end() ? nullptr : *found;
}

// Raises the window of a file that is already open. False tells the caller to read the file: it
// isn't open, it has changed on disk since, or its workbook has no window. A file that is gone
// from the disk still counts as open.
bool gui_show_open_file(const char *uri)
{
    const Workbook *open = open_workbook_of(uri);
    if (!open || workbook_file_state(open) == WORKBOOK_FILE_CHANGED)
        return false;
    GtkWindow *window = nullptr;
    // With several windows on one workbook, the last one visited is raised.
    workbook_each_control(open, [&](WorkbookControl *control) {
        if (IS_WORKBOOK_CONTROL_GUI(control))
            window = wbcg_toplevel(WORKBOOK_CONTROL_GUI(control));
    });
    if (window)
        gtk_window_present(window);
    return window;
}

// Its file has been written elsewhere since. Where it was only looked at, it makes room for what was read anew.
static void close_outdated(const Workbook *wb)
{
    // The pointer may be stale, as gui_wb_view_show can have released this very workbook. So it is
    // only compared with the list first, and the tests that look into it run only if it is found
    // there. Unsaved changes, or anything to undo or redo, keep the workbook open.
    if (std::ranges::find(qdl_app_workbook_list(), wb) == qdl_app_workbook_list().end() || workbook_is_dirty(wb) ||
        !wb->undo_commands.empty() || !wb->redo_commands.empty())
        return;
    // Gathered before the first is closed, since closing a window can change the controls that are
    // being walked.
    std::vector<WorkbookControlGUI *> windows;
    workbook_each_control(wb, [&](WorkbookControl *control) {
        if (IS_WORKBOOK_CONTROL_GUI(control))
            windows.push_back(WORKBOOK_CONTROL_GUI(control));
    });
    for (WorkbookControlGUI *window : windows)
        if (!refused(wbcg_close_control(window)))
            gtk_widget_destroy(window->toplevel);
}

// Returns true if the file is now on show, whether it was read or only raised. Naming an opener
// forces a fresh read even of a file that is open.
bool gui_file_read(WorkbookControlGUI *wbcg, const char *uri, QdlFileOpener *opener, const char *encoding)
{
    if (!opener && gui_show_open_file(uri)) // else it is to be read in a certain way
        return true;
    // Looked up before the read: afterwards the new workbook goes by the same URI and could be
    // found instead of the old one.
    const Workbook *open = open_workbook_of(uri);
    const Workbook *outdated = open && workbook_file_state(open) == WORKBOOK_FILE_CHANGED ? open : nullptr;
    QdlCmdContext *context = QDL_CMD_CONTEXT(wbcg);
    // The window takes no input while the file is read. It has to be made sensitive again on every
    // way out, also when no view came back.
    qdl_cmd_context_set_sensitive(context, false);
    Ref ioc(quadrel_io_context_new(context));
    WorkbookView *wbv = wb_view_new_from_uri(uri, opener, ioc.get(), encoding);
    // A warning may come along with a view that can be used, so showing messages doesn't decide
    // whether the read succeeded; `wbv` does.
    if (quadrel_io_error_occurred(ioc.get()) || quadrel_io_warning_occurred(ioc.get()))
        quadrel_io_error_display(ioc.get());
    ioc = {};
    qdl_cmd_context_set_sensitive(context, true);
    if (wbv)
        gui_wb_view_show(wbcg, wbv);
    // Comes after the new view is shown, and only if there is one: a failed read leaves the old
    // window as it was.
    if (wbv && outdated)
        close_outdated(outdated);
    return wbv;
}

// ---- What choosers have in common

static Ref<GtkFileChooser> chooser_new(GtkFileChooserAction action, const char *title)
{
    // GTK holds a reference of its own to a toplevel window, so the one shared here only keeps the
    // pointer valid. Letting go of it doesn't close the chooser; that takes destroy().
    GtkWidget *chooser = gtk_file_chooser_dialog_new(title, nullptr, action, _("_Cancel"), GTK_RESPONSE_CANCEL,
                                                     action == GTK_FILE_CHOOSER_ACTION_SAVE ? _("_Save") : _("_Open"),
                                                     GTK_RESPONSE_OK, nullptr);
    gtk_dialog_set_default_response(GTK_DIALOG(chooser), GTK_RESPONSE_OK);
    // Places that aren't on a local disk can be chosen too, which is why URIs and not file names
    // are passed around.
    gtk_file_chooser_set_local_only(GTK_FILE_CHOOSER(chooser), false);
    return Ref<GtkFileChooser>::share(GTK_FILE_CHOOSER(chooser));
}

// Takes the combo boxes and other controls inside the chooser with it, so what they hold must be
// read before.
static void destroy(const Ref<GtkFileChooser> &chooser)
{
    gtk_widget_destroy(GTK_WIDGET(chooser.get()));
}

// Until the window is seen as it was before the chooser lay on it: what comes now may take long. Keys wait, and while somebody
// keeps the window, nobody closes it.
static void wait_for_window(WorkbookControlGUI *wbcg)
{
    // The events handled below could otherwise drop the last reference to the window while it is
    // still in use here.
    const auto kept = Ref<WorkbookControlGUI>::share(wbcg);
    wbcg_set_at_work(wbcg, true);
    // Handles what is pending without blocking, and stops as soon as nothing is left.
    while (g_main_context_iteration(nullptr, false))
        ;
    wbcg_set_at_work(wbcg, false);
}

static std::string uri_of(const Ref<GtkFileChooser> &chooser)
{
    return OwnedText(gtk_file_chooser_get_uri(chooser.get())).get();
}

// The chooser takes over the new filter. Callers may go on adding patterns to the returned pointer
// while the chooser lives.
static GtkFileFilter *add_filter(const Ref<GtkFileChooser> &chooser, const char *name)
{
    GtkFileFilter *filter = gtk_file_filter_new();
    gtk_file_filter_set_name(filter, name);
    gtk_file_chooser_add_filter(chooser.get(), filter);
    return filter;
}

// In any letter case.
static void add_extension(GtkFileFilter *filter, const char *extension)
{
    // File patterns heed letter case, so each letter becomes a set of both its forms: "csv" gives
    // "*.[cC][sS][vV]". Other characters are taken as they are, so the 3 of "mp3" stays a 3.
    std::string pattern = "*.";
    for (const char *c = extension; *c; ++c)
        pattern +=
            g_ascii_isalpha(*c) ? std::string{'[', g_ascii_tolower(*c), g_ascii_toupper(*c), ']'} : std::string{*c};
    gtk_file_filter_add_pattern(filter, pattern.c_str());
}

// All files, or those that some format can hold.
static void add_spreadsheet_filters(const Ref<GtkFileChooser> &chooser, const std::vector<QdlFileSaver *> &savers)
{
    gtk_file_filter_add_pattern(add_filter(chooser, _("All Files")), "*");
    // Built from the savers even when opening. A format that can be read but not written is found
    // under "All Files", unless a type or ending added here happens to cover it.
    GtkFileFilter *spreadsheets = add_filter(chooser, _("Spreadsheets"));
    for (const QdlFileSaver *saver : savers) {
        if (const char *type = qdl_file_saver_get_mime_type(saver))
            gtk_file_filter_add_mime_type(spreadsheets, type);
        if (const char *extension = qdl_file_saver_get_extension(saver))
            add_extension(spreadsheets, extension);
    }
    for (const char *extension : {"csv", "tsv"})
        add_extension(spreadsheets, extension);
    gtk_file_chooser_set_filter(chooser.get(), spreadsheets);
}

static void open_folder_of(const Ref<GtkFileChooser> &chooser, const char *uri)
{
    const OwnedText folder(g_path_get_dirname(uri));
    gtk_file_chooser_set_current_folder_uri(chooser.get(), folder.get());
}

// A row of choices below the files: a label with its control.
static void add_choice(GtkGrid *grid, int row, const char *text, GtkWidget *control)
{
    GtkWidget *label = gtk_label_new_with_mnemonic(text);
    gtk_label_set_mnemonic_widget(GTK_LABEL(label), control);
    gtk_grid_attach(grid, label, 0, row, 1, 1);
    gtk_grid_attach(grid, control, 1, row, 1, 1);
}

// A chooser has room for one extra widget. A second call, or a preview put in the same place,
// would replace this grid.
static GtkGrid *add_choices(const Ref<GtkFileChooser> &chooser)
{
    GtkWidget *grid = gtk_grid_new();
    gtk_file_chooser_set_extra_widget(chooser.get(), grid);
    return GTK_GRID(grid);
}

// Called once the rows are in, since showing reaches only the widgets that are already attached.
static void show_choices(GtkGrid *grid)
{
    dialog_dress(GTK_WIDGET(grid));
    gtk_widget_show_all(GTK_WIDGET(grid));
}

// Entry number n is formats[n]. Callers turn the active entry back into a format by that index, so
// the vector must be in its final order before this is called and must stay so while the combo is
// in use.
template <class Formats, class Describe>
static GtkComboBox *format_combo_new(const Formats &formats, Describe &&describe)
{
    GtkWidget *combo = gtk_combo_box_text_new();
    for (const auto &format : formats)
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(combo), describe(format));
    // The list has to be freed, but not the cell renderer in it, which belongs to the combo. A
    // text combo has just one renderer, so the first is the right one.
    const Owned<GList, g_list_free> cells(gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(combo)));
    g_object_set(cells->data, "ellipsize", PANGO_ELLIPSIZE_END, nullptr); // on a small screen
    return GTK_COMBO_BOX(combo);
}

// Sorts the way the user's language does. Formats with equal descriptions keep the order they came
// in. A null format would reach `describe`, so none may be in the vector yet.
template <class Format, class Describe>
static void sort_by_description(std::vector<Format *> &formats, Describe &&describe)
{
    std::ranges::stable_sort(formats,
                             [&](Format *a, Format *b) { return g_utf8_collate(describe(a), describe(b)) < 0; });
}

// ---- The name of a new file

std::string proposed_file_name(const std::string &basename, const char *extension)
{
    // Only the last ending is replaced: "Budget.xls" with "ods" gives "Budget.ods", and "a.tar.gz"
    // gives "a.tar.ods". A dot at the very start is no ending, so ".notes" becomes ".notes.ods".
    // With a null or empty extension the bare stem is returned.
    const size_t dot = basename.rfind('.');
    const std::string stem = dot == std::string::npos || dot == 0 ? basename : basename.substr(0, dot);
    return extension && *extension ? stem + "." + extension : stem;
}

namespace
{
// Lives as long as its chooser.
struct NameProposal {
    // Not owned. Signal handlers get a pointer to this struct, which is a local of the function
    // that runs the chooser, so that function must destroy the chooser before it returns.
    GtkFileChooser *chooser;
    // Parallel to the entries of the type combo: one element for each type, in the same order.
    FileEndings endings;
    // The last name that the program put in the field. While the field still holds exactly this,
    // nobody has typed a name.
    std::string proposed;

    void propose(const std::string &name)
    {
        proposed = name;
        gtk_file_chooser_set_current_name(chooser, name.c_str());
    }
    // A name left as proposed is used as the chooser gives it. Only one that somebody has altered
    // goes through file_name_as_typed.
    std::string uri() const
    {
        const std::string uri = OwnedText(gtk_file_chooser_get_uri(chooser)).get();
        return current_name() == proposed ? uri : file_name_as_typed(endings, uri);
    }
    std::string current_name() const { return OwnedText(gtk_file_chooser_get_current_name(chooser)).get(); }
};
} // namespace

// Refits the name when another type is picked. The result is recorded as proposed, so uri() takes
// it as it stands until it is edited again. An empty field stays empty, and so does the name when
// no type is active.
static void type_chosen(GtkComboBox *types, NameProposal *name)
{
    const int type = gtk_combo_box_get_active(types);
    if (const std::string now = name->current_name(); type >= 0 && !now.empty())
        name->propose(file_name_of_type(name->endings, now, type));
}

// ---- Opening

void gui_file_open(WorkbookControlGUI *wbcg, const char *opener_id)
{
    std::vector<QdlFileOpener *> openers = get_file_openers();
    sort_by_description(openers, qdl_file_opener_get_description);
    // Put in after sorting, since the sort asks each opener for its description. It makes entry 0
    // the automatic choice, and the other openers start at 1.
    openers.insert(openers.begin(), nullptr); // whichever knows the file
    const auto wanted = std::ranges::find_if(openers, [&](const QdlFileOpener *opener) {
        return opener && opener_id && g_strcmp0(qdl_file_opener_get_id(opener), opener_id) == 0;
    });

    const auto chooser = chooser_new(GTK_FILE_CHOOSER_ACTION_OPEN, _("Select a file"));
    open_folder_of(chooser, workbook_get_uri(wb_control_workbook(wbcg)));
    add_spreadsheet_filters(chooser, get_file_savers());

    GtkGrid *choices = add_choices(chooser);
    GtkComboBox *types = format_combo_new(openers, [](const QdlFileOpener *opener) {
        return opener ? qdl_file_opener_get_description(opener) : _("Automatically detected");
    });
    // Without a wanted opener, or with an id that none has, detection is chosen and the type can
    // be changed. An opener that was asked for by id is fixed instead.
    gtk_combo_box_set_active(types, wanted == openers.end() ? 0 : int(wanted - openers.begin()));
    gtk_widget_set_sensitive(GTK_WIDGET(types), wanted == openers.end());
    gtk_widget_set_hexpand(GTK_WIDGET(types), true);
    GtkWidget *charmaps = charmap_selector_new(CHARMAP_SELECTOR_TO_UTF8);
    add_choice(choices, 0, _("File _type:"), GTK_WIDGET(types));
    add_choice(choices, 1, _("Character _encoding:"), charmaps);
    show_choices(choices);

    // Holds what the handler needs; row[0] is the label in the grid's second row and row[1] the
    // selector next to it. It lives on this stack frame, which is enough because the chooser is
    // destroyed before the function returns.
    struct EncodingChoice {
        const std::vector<QdlFileOpener *> &openers;
        GtkWidget *row[2];
    } encoding = {openers, {gtk_grid_get_child_at(choices, 0, 1), charmaps}};
    // The plus turns the lambda into a plain function pointer, which G_CALLBACK can cast. The
    // encoding row is usable only for an opener that depends on it; entry 0 is null and so
    // disables it.
    static constexpr auto type_changed = +[](GtkComboBox *types, const EncodingChoice *encoding) {
        const QdlFileOpener *opener = encoding->openers[size_t(gtk_combo_box_get_active(types))];
        for (GtkWidget *widget : encoding->row)
            gtk_widget_set_sensitive(widget, opener && qdl_file_opener_is_encoding_dependent(opener));
    };
    g_signal_connect(types, "changed", G_CALLBACK(type_changed), &encoding);
    // The active entry was set before the signal was connected, so the first state has to be set
    // by hand.
    type_changed(types, &encoding);

    // Copied out of the chooser before it is destroyed. After a cancel `uri` stays empty, and
    // nothing is read.
    std::string uri, charmap;
    QdlFileOpener *opener = nullptr;
    if (quadrel_dialog_file_selection(wbcg_toplevel(wbcg), chooser.get())) {
        uri = uri_of(chooser);
        charmap = charmap_selector_get_encoding(reinterpret_cast<CharmapSelector *>(charmaps));
        opener = openers[size_t(gtk_combo_box_get_active(types))];
    }
    destroy(chooser);
    if (uri.empty())
        return;
    wait_for_window(wbcg);
    gui_file_read(wbcg, uri.c_str(), opener, charmap.c_str());
}

// ---- Questions before a file is written

// The last answer is what the question is about.
static bool ask_to_write(GtkWindow *parent, const char *primary, const char *secondary, const char *leave,
                         const char *write, bool default_write)
{
    // Only the button that writes counts as yes. Closing the dialog in another way is taken as a
    // refusal.
    GtkDialog *dialog = GTK_DIALOG(
        quadrel_message_dialog_new(parent, GTK_DIALOG_DESTROY_WITH_PARENT, GTK_MESSAGE_WARNING, primary, secondary));
    gtk_dialog_add_buttons(dialog, leave, GTK_RESPONSE_CANCEL, write, GTK_RESPONSE_OK, nullptr);
    gtk_dialog_set_default_response(dialog, default_write ? GTK_RESPONSE_OK : GTK_RESPONSE_CANCEL);
    return quadrel_dialog_run(parent, dialog) == GTK_RESPONSE_OK;
}

// Over its own file, which others may have changed. It may also be on a card that somebody has taken out: what is written to the
// folder that stays is hidden when the card is back.
static bool confirm_own_file(GtkWindow *parent, const Workbook *wb)
{
    // A file that is as the workbook left it needs no question here. In the other two cases the
    // default is not to save, so a hasty Enter writes nothing.
    switch (workbook_file_state(wb)) {
    case WORKBOOK_FILE_SAME:
        break;
    case WORKBOOK_FILE_CHANGED:
        return ask_to_write(
            parent, text_printf(_("%s has changed since it was opened."), workbook_get_basename(wb)).c_str(),
            _("If you save, what was changed there is lost."), _("_Don't save"), _("Save _anyway"), false);
    case WORKBOOK_FILE_GONE:
        return ask_to_write(
            parent, text_printf(_("%s is no longer there."), ov_uri_shown(workbook_get_uri(wb)).c_str()).c_str(),
            _("If it is on a card, put that back before you save."), _("_Don't save"), _("Save _anyway"), false);
    }
    return true;
}

static bool confirm_loss(GtkWindow *parent, LostContents lost)
{
    const std::string missing = text_printf(_("Lost will be: %s."), lost_contents_named(lost).c_str());
    return ask_to_write(parent, _("A file of this type can't hold all of the workbook."), missing.c_str(),
                        _("_Don't save"), _("Save _anyway"), false);
}

// Filling a whole sheet takes a moment, but its file has every cell. Who means it is asked once for a workbook.
static bool confirm_size(GtkWindow *parent, const Workbook *wb)
{
    // Counts the cells of all sheets together: two sheets of 2,500,000 make 5 million and are
    // asked about, while 3,999,999 are not. The number shown is rounded down, so 4,700,000 reads
    // as 4 million.
    constexpr size_t million = 1'000'000, much = 4 * million;
    static constexpr char confirmed[] = "size-confirmed";
    size_t cells = 0;
    for (const Sheet *sheet : wb->sheets)
        cells += sheet->cells.count;
    if (cells < much || g_object_get_data(G_OBJECT(wb), confirmed))
        return true;
    const std::string primary =
        text_printf(_("%s has %d million cells."), workbook_get_basename(wb), int(cells / million));
    if (!ask_to_write(parent, primary.c_str(),
                      _("Saving so many takes long, and so does opening the file. If whole columns were filled, clear "
                        "what you don't need of them first."),
                      _("_Don't save"), _("Save _anyway"), true))
        return false;
    // Stored with the workbook itself, so it lasts as long as that is open. A refusal isn't
    // stored, and the next save asks again.
    g_object_set_data(G_OBJECT(wb), confirmed, GINT_TO_POINTER(true));
    return true;
}

// `saved` is the workbook that is to be written there, null for a picture.
static bool confirm_overwrite(GtkWindow *parent, const std::string &uri, const Workbook *saved = nullptr)
{
    // Everything below needs a local file name. A URI that has none passes without a question.
    const auto file = ov_filename_from_uri(uri.c_str());
    if (!file)
        return true;
    // `reason` must hold exactly one %s, for the place. It returns false so that a caller can show
    // the message and refuse in one statement.
    const auto refuse = [&](const char *reason) {
        quadrel_notice(parent, GTK_MESSAGE_ERROR, text_printf(reason, ov_uri_shown(uri.c_str()).c_str()).c_str());
        return false;
    };
    if (file->ends_with('/') || g_file_test(file->c_str(), G_FILE_TEST_IS_DIR))
        return refuse(_("%s\nis the name of a folder"));
    // Two workbooks of one name would write over each other, and links to one would lead to the other.
    const bool is_own = saved && saved->uri == uri;
    // The same file can be found under another of its names; `open != saved` lets a workbook go
    // back there. For a picture `saved` is null, so a workbook open at that place always refuses
    // it.
    if (const Workbook *open = is_own ? nullptr : open_workbook_of(uri.c_str()); open && open != saved)
        return refuse(_("%s\nis open in another window. Close it first, or choose another name."));
    // ENOENT only means that the file is still to be made, which is no reason to refuse.
    if (g_access(file->c_str(), W_OK) != 0 && errno != ENOENT)
        return refuse(_("You do not have permission to save to\n%s"));
    if (!g_file_test(file->c_str(), G_FILE_TEST_EXISTS))
        return true;
    const std::string name = ov_basename_from_uri(uri.c_str()).value_or(uri);
    const std::string folder = ov_dirname_from_uri(uri.c_str(), true).value_or("");
    return ask_to_write(
        parent, text_printf(_("A file called %s already exists in %s."), name.c_str(), folder.c_str()).c_str(),
        _("Do you want to save over it?"), _("_Cancel"), _("_OK"), qdl_app_prefs->file_save_def_overwrite);
}

// Adds the type's extension to a name without one. None when the name has another one that the person wants to correct.
static std::optional<std::string> with_extension(GtkWindow *parent, const FileEndings &endings, int type,
                                                 const std::string &uri)
{
    // `type` must be an index into of_types, as `at` throws for any other. With "ods", a URI
    // ending in "/Budget" gets "/Budget.ods".
    const std::string &extension = endings.of_types.at(size_t(type));
    if (!extension.empty() && !file_has_ending(uri))
        return uri + "." + extension;
    std::string complete = uri;
    // The tests run in this order and stop at the first that holds, so the question comes up only
    // when the ending fits neither way. `complete` starts as the URI itself, because
    // qdl_vrfy_uri_ext may replace it.
    if (file_is_of_type(endings, uri, type) || qdl_vrfy_uri_ext(extension.c_str(), uri.c_str(), &complete) ||
        quadrel_dialog_question_yes_no(parent,
                                       _("The given file extension does not match the chosen file type. Do you want to "
                                         "use this name anyway?"),
                                       true))
        return complete;
    return std::nullopt;
}

// ---- Saving

// The window will open as large as it is now.
static void keep_size(const WorkbookControlGUI *wbcg, WorkbookView *wbv)
{
    if (wbcg->notebook && wbcg->wb_view == wbv) // it may be asked about another one's
        wb_view_preferred_size(wbv, gtk_widget_get_allocated_width(wbcg->notebook),
                               gtk_widget_get_allocated_height(wbcg->notebook));
}

// Tells whether a plain save may write to the workbook's URI. If not, gui_file_save asks for a
// place through save_as.
bool gui_file_has_place(const Workbook *wb)
{
    return wb->file_format_level >= FILE_FL_AUTO;
}

static bool confirm_one_sheet(GtkWindow *parent)
{
    return quadrel_dialog_question_yes_no(
        parent,
        _("Selected file format doesn't support saving multiple sheets in one file.\n"
          "If you want to save all sheets, save them in separate files or select different file format.\n"
          "Do you want to save only current sheet?"),
        true);
}

// The chooser has noted the name as it was typed, without its ending.
static void note_as_recent(const std::string &saved, const std::string &typed)
{
    GtkRecentManager *recent = gtk_recent_manager_get_default();
    // If "Budget" was typed and "Budget.ods" written, the entry for "Budget" leads nowhere and
    // goes. It stays if a file of that name does exist, and also if the place isn't local, where
    // that can't be tested.
    if (const auto file = ov_filename_from_uri(typed.c_str()); file && !g_file_test(file->c_str(), G_FILE_TEST_EXISTS))
        gtk_recent_manager_remove_item(recent, typed.c_str(), nullptr);
    gtk_recent_manager_add_item(recent, saved.c_str());
}

static std::vector<QdlFileSaver *> workbook_savers()
{
    // Savers that write just a range are left out, as they can't stand for the workbook.
    std::vector<QdlFileSaver *> savers = get_file_savers();
    std::erase_if(savers,
                  [](const QdlFileSaver *saver) { return qdl_file_saver_get_save_scope(saver) == FILE_SAVE_RANGE; });
    sort_by_description(savers, qdl_file_saver_get_description);
    return savers;
}

// The place of the type that was used last. It may belong to a module that is gone, or lack some of the workbook, as it was an
// export: then the program's own.
static int proposed_type(const std::vector<QdlFileSaver *> &savers, const WorkbookControlGUI *wbcg,
                         const WorkbookView *wbv)
{
    // The window's last saver goes before the one the workbook has. If neither it nor the default
    // is in the list, the result is -1, which leaves the combo without an active entry.
    const QdlFileSaver *last =
        wbcg->current_saver ? wbcg->current_saver : workbook_get_file_saver(wb_view_workbook(wbv));
    auto found = std::ranges::find(savers, last);
    if (found == savers.end() || contents_lost_in_file(wbv, *found))
        found = std::ranges::find(savers, qdl_file_saver_get_default());
    return found == savers.end() ? -1 : int(found - savers.begin());
}

// True only if the file was written. Cancelling, a type that can't be told and a failed write all
// give false, so a caller that is about to close can tell that the workbook isn't saved.
static bool save_as(WorkbookControlGUI *wbcg, WorkbookView *wbv, SaveOccasion occasion)
{
    const Workbook *wb = wb_view_workbook(wbv);
    if (!confirm_size(wbcg_toplevel(wbcg), wb))
        return false;
    const std::vector<QdlFileSaver *> savers = workbook_savers();
    const auto chooser = chooser_new(GTK_FILE_CHOOSER_ACTION_SAVE, _("Select a file"));
    add_spreadsheet_filters(chooser, savers);
    GtkComboBox *types = format_combo_new(savers, qdl_file_saver_get_description);
    const int proposed = proposed_type(savers, wbcg, wbv);
    gtk_combo_box_set_active(types, proposed);
    GtkGrid *choices = add_choices(chooser);
    add_choice(choices, 0, _("File _type:"), GTK_WIDGET(types));
    show_choices(choices);
    NameProposal name = {chooser.get(), {}, {}};
    // Both lists get one element for each saver, even an empty one. Skipping a saver would shift
    // the indices against the combo and `savers`.
    for (const QdlFileSaver *saver : savers) {
        const std::string ending = optional_text(qdl_file_saver_get_extension(saver)).value_or("");
        name.endings.of_types.push_back(ending);
        name.endings.others.push_back(ending == "txt" ? "csv"
                                                      : ""); // whose separators somebody sets is still called CSV
    }
    if (const char *uri = workbook_get_uri(wb)) {
        open_folder_of(chooser, uri);
        const char *extension = proposed < 0 ? nullptr : qdl_file_saver_get_extension(savers[size_t(proposed)]);
        name.propose(proposed_file_name(workbook_get_basename(wb), extension));
    }
    // Connected only now, so that setting the proposed type above doesn't run the handler before
    // `name` has its endings.
    g_signal_connect(types, "changed", G_CALLBACK(type_chosen), &name);

    // Questions belong to the chooser rather than the main window, so they lie over it and lead
    // back to it.
    GtkWindow *const dialog = GTK_WINDOW(chooser.get());
    bool saved = false;
    while (quadrel_dialog_file_selection(wbcg_toplevel(wbcg), chooser.get())) {
        const std::string typed = name.uri();
        // The name takes part in choosing the type, so the result can differ from the combo's
        // entry. From here on `index` counts, not the combo.
        const int index = file_type_of_name(name.endings, typed, gtk_combo_box_get_active(types));
        if (index < 0)
            break;
        QdlFileSaver *saver = savers[size_t(index)];
        const auto uri = with_extension(dialog, name.endings, index, typed);
        if (!uri)
            continue;
        // One question at most comes from this step. The workbook's own file, if changed or gone,
        // gets the question about that; if unchanged, it gets the usual one about saving over a
        // file.
        const bool is_own = workbook_get_uri(wb) && *uri == workbook_get_uri(wb);
        if (is_own && workbook_file_state(wb) != WORKBOOK_FILE_SAME ? !confirm_own_file(dialog, wb)
                                                                    : !confirm_overwrite(dialog, *uri, wb))
            continue;
        keep_size(wbcg, wbv);
        const LostContents lost = contents_lost_in_file(wbv, saver);
        // Needs all three: sheets would be lost, the saver writes a single sheet, and the
        // preference asks for this question.
        const bool asks_for_sheet = lost & LOST_SHEETS && qdl_file_saver_get_save_scope(saver) == FILE_SAVE_SHEET &&
                                    qdl_app_prefs->file_save_single_sheet;
        // Before closing, the question about sheets is enough only if sheets are all that is lost.
        // If something else is lost too, confirm_loss names everything instead. When the person
        // chose to save and the workbook stays open, other losses raise no question.
        if (asks_for_sheet && (occasion != SAVE_BEFORE_CLOSING || lost == LOST_SHEETS)) {
            if (!confirm_one_sheet(dialog)) {
                gtk_combo_box_set_active(types, index); // what its name chose, and another one can be chosen
                continue;
            }
        } else if (occasion == SAVE_BEFORE_CLOSING && lost && !confirm_loss(dialog, lost)) {
            continue;
        }
        // Hidden rather than destroyed, as its URI is read once more after the file has been
        // written.
        gtk_widget_hide(GTK_WIDGET(dialog));
        wait_for_window(wbcg);
        saved = wb_view_save_as(wbv, saver, uri->c_str(), QDL_CMD_CONTEXT(wbcg));
        if (saved) {
            // Makes proposed_type offer this type the next time.
            wbcg->current_saver = saver;
            note_as_recent(*uri, uri_of(chooser));
        }
        // A failed write ends the loop too; the chooser doesn't come back.
        break;
    }
    destroy(chooser);
    return saved;
}

// For a save that somebody asked for while the workbook stays open, so a lossy type isn't
// questioned as it is before closing.
bool gui_file_save_as(WorkbookControlGUI *wbcg, WorkbookView *wbv)
{
    g_return_val_if_fail(wbcg != nullptr, false);
    return save_as(wbcg, wbv, SAVE_CHOSEN);
}

// Writes to the workbook's own file, or asks for a place if it has none yet. An automatic save
// skips the question about size, but not the one about a file that was changed or is gone.
bool gui_file_save(WorkbookControlGUI *wbcg, WorkbookView *wbv, SaveOccasion occasion)
{
    keep_size(wbcg, wbv);
    const Workbook *wb = wb_view_workbook(wbv);
    if (!gui_file_has_place(wb))
        return save_as(wbcg, wbv, occasion);
    GtkWindow *const window = wbcg_toplevel(wbcg);
    return confirm_own_file(window, wb) && (occasion == SAVE_AUTOMATIC || confirm_size(window, wb)) &&
           wb_view_save(wbv, QDL_CMD_CONTEXT(wbcg));
}

// ---- Pictures

// A small screen has room for it only below the files.
static int preview_size(GtkWidget *widget)
{
    // Sets both the room in the chooser and the bounds a picture is read to, so the two always
    // agree.
    return screen_is_small(widget) ? 56 : 150;
}

// Runs whenever the selection changes, and once from add_preview. With nothing selected, or a
// folder, there is no preview.
static void update_preview(GtkFileChooser *chooser, GtkWidget *preview)
{
    const OwnedText file(gtk_file_chooser_get_preview_filename(chooser));
    const bool has_preview = file && !g_file_test(file.get(), G_FILE_TEST_IS_DIR);
    gtk_file_chooser_set_preview_widget_active(chooser, has_preview);
    gtk_widget_set_opacity(preview, has_preview); // the files stay where they are
    if (!has_preview)
        return;
    const int size = preview_size(preview);
    int width = 0, height = 0;
    Ref<GdkPixbuf> picture;
    // Reads the size without decoding the picture, so the file can be judged first. The label
    // shows this full size even when the picture is reduced.
    GdkPixbufFormat *format = gdk_pixbuf_get_file_info(file.get(), &width, &height);
    GStatBuf facts;
    // The pixel count is taken as a double, because 50,000 x 50,000 doesn't fit into an int. At a
    // size of 150, a picture of 4000 x 2000 is read as 150 x 75; one that already fits is not
    // enlarged.
    if (format && g_stat(file.get(), &facts) == 0 &&
        picture_may_be_decoded(format, size_t(facts.st_size), double(width) * height, double(size) * size))
        // A photograph is read no larger than it is shown.
        picture = Ref(width > size || height > size ? gdk_pixbuf_new_from_file_at_size(file.get(), size, size, nullptr)
                                                    : gdk_pixbuf_new_from_file(file.get(), nullptr));
    if (picture) // of a camera that was held upright
        picture = Ref(gdk_pixbuf_apply_embedded_orientation(picture.get()));
    // Relies on the order in which add_preview packs the box: first the image, then the label.
    const Owned<GList, g_list_free> parts(gtk_container_get_children(GTK_CONTAINER(preview)));
    // A file that can't be read, or that is too much to decode, gets the placeholder and no size.
    gtk_image_set_from_pixbuf(GTK_IMAGE(parts->data), picture ? picture.get() : qdl_app_get_pixbuf("unknown_image"));
    gtk_label_set_text(GTK_LABEL(parts->next->data), picture ? text_printf(_("%d x %d"), width, height).c_str() : "");
}

// The workbook of a main window, or of the one that a dialog belongs to; null when there is none.
static const Workbook *workbook_of(GtkWindow *window)
{
    // Climbs from dialog to parent until a window has none. A null window ends the loop at once
    // and matches nothing below.
    while (GtkWindow *parent = window ? gtk_window_get_transient_for(window) : nullptr)
        window = parent;
    for (const Workbook *wb : qdl_app_workbook_list())
        for (const WorkbookView *wbv : wb->wb_views)
            for (WorkbookControl *wbc : wbv->controls)
                if (window && wbcg_toplevel(WORKBOOK_CONTROL_GUI(wbc)) == window)
                    return wb;
    return nullptr;
}

static void add_preview(const Ref<GtkFileChooser> &chooser)
{
    const int size = preview_size(GTK_WIDGET(chooser.get()));
    const bool is_below = screen_is_small(GTK_WIDGET(chooser.get()));
    // Beside the files the parts are stacked, at full width and whatever height they need. Below
    // them they stand side by side in a low strip.
    GtkWidget *preview =
        gtk_box_new(is_below ? GTK_ORIENTATION_HORIZONTAL : GTK_ORIENTATION_VERTICAL, is_below ? 12 : 2);
    gtk_widget_set_size_request(preview, size, is_below ? size : -1);
    gtk_box_pack_start(GTK_BOX(preview), gtk_image_new(), false, false, 0);
    gtk_box_pack_start(GTK_BOX(preview), gtk_label_new(nullptr), false, false, 0);
    gtk_widget_show_all(preview);
    is_below ? gtk_file_chooser_set_extra_widget(chooser.get(), preview)
             : gtk_file_chooser_set_preview_widget(chooser.get(), preview);
    // The box has its own label for the size, so GTK's label with the file name is turned off.
    gtk_file_chooser_set_use_preview_label(chooser.get(), false);
    g_signal_connect(chooser.get(), "update-preview", G_CALLBACK(update_preview), preview);
    // No signal has come yet, so this puts the preview in its empty state before the chooser is
    // seen.
    update_preview(chooser.get(), preview);
}

static Ref<GtkFileChooser> image_chooser_new(GtkWindow *parent, GtkFileChooserAction action, const char *title)
{
    const auto chooser = chooser_new(action, title);
    // Starts in the folder of the workbook that the picture is for, if that has a URI.
    if (const Workbook *wb = workbook_of(parent); wb && workbook_get_uri(wb))
        open_folder_of(chooser, workbook_get_uri(wb));
    gtk_file_filter_add_pattern(add_filter(chooser, _("All Files")), "*");
    GtkFileFilter *images = add_filter(chooser, _("Images"));
    // Goes by the type and not the ending, so any image type is listed. The type can be missing,
    // hence the test for null.
    static constexpr auto is_image = +[](const GtkFileFilterInfo *info, void *) -> gboolean {
        return info->mime_type && g_str_has_prefix(info->mime_type, "image/");
    };
    gtk_file_filter_add_custom(images, GTK_FILE_FILTER_MIME_TYPE, is_image, nullptr, nullptr);
    gtk_file_chooser_set_filter(chooser.get(), images);
    if (action == GTK_FILE_CHOOSER_ACTION_OPEN || !screen_is_small(GTK_WIDGET(chooser.get()))) // the types stand there
        add_preview(chooser);
    return chooser;
}

std::optional<std::string> gui_image_file_select(GtkWindow *parent, const char *initial_uri)
{
    const auto chooser = image_chooser_new(parent, GTK_FILE_CHOOSER_ACTION_OPEN, _("Select an Image"));
    // Comes after the folder was set, so a picture that is already in use decides where the
    // chooser opens.
    if (initial_uri)
        gtk_file_chooser_set_uri(chooser.get(), initial_uri);
    std::optional<std::string> uri;
    if (quadrel_dialog_file_selection(parent, chooser.get()))
        uri = uri_of(chooser);
    destroy(chooser);
    return uri;
}

// `format` goes both ways: it brings the index to propose, with 0 used if it is out of range, and
// takes the chosen one, but only when a name is accepted. After a cancel it is unchanged and the
// result is empty.
std::optional<std::string> gui_get_image_save_info(GtkWindow *parent, const std::vector<ImageFormat> &formats,
                                                   int *format)
{
    const auto chooser = image_chooser_new(parent, GTK_FILE_CHOOSER_ACTION_SAVE, _("Save as"));
    GtkComboBox *types = nullptr;
    // Without formats, or without a place for the answer, there is no choice of type, and the name
    // is used without any check of its ending.
    if (!formats.empty() && format) {
        types = format_combo_new(formats, [](const ImageFormat &image) { return image.description.c_str(); });
        gtk_combo_box_set_active(types, *format >= 0 && *format < int(formats.size()) ? *format : 0);
        GtkGrid *choices = add_choices(chooser);
        add_choice(choices, 0, _("File _type:"), GTK_WIDGET(types));
        show_choices(choices);
    }
    NameProposal name = {chooser.get(), {}, {}};
    for (const ImageFormat &image : formats) {
        name.endings.of_types.push_back(image.extension);
        name.endings.others.push_back(image.name); // also "chart.jpeg"
    }
    name.propose(types ? file_name_of_type(name.endings, _("Picture"), gtk_combo_box_get_active(types)) : _("Picture"));
    if (types)
        g_signal_connect(types, "changed", G_CALLBACK(type_chosen), &name);
    GtkWindow *const dialog = GTK_WINDOW(chooser.get());
    std::optional<std::string> uri;
    while (quadrel_dialog_file_selection(parent, chooser.get())) {
        const std::string typed = name.uri();
        const int chosen = types ? file_type_of_name(name.endings, typed, gtk_combo_box_get_active(types)) : -1;
        uri = types ? with_extension(dialog, name.endings, chosen, typed) : typed;
        if (!uri || !confirm_overwrite(dialog, *uri)) {
            // The variable outlives the round, so a refused name must be cleared. Otherwise
            // cancelling in the next round would return it as if it had been accepted.
            uri.reset();
            continue;
        }
        if (types)
            *format = chosen;
        break;
    }
    destroy(chooser);
    return uri;
}
