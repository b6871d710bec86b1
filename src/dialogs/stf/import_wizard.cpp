/*
 * Leads a person through the four pages of the text import and returns the chosen text with its
 * parse options, or nothing when it was given up. Both entry points fill a StfDialogData, which
 * run() and all pages share. The main page has to be built first, since it decodes the raw text
 * and makes the options that the later steps write to. From then on the forward and back buttons
 * go through turn_to(), and the result is put together only after the dialog has answered OK.
 */
#include "dialogs/stf/import_wizard.h"

#include "gui/workbook_control_gui.h"
#include "widgets/dialog.h"
#include "widgets/dialog_layout.h"

#include <glib/gi18n-lib.h>

// These values index both StfDialogData::pages and the pages of the notebook, so the layout has to
// keep the same order.
enum { PAGE_MAIN, PAGE_CSV, PAGE_FIXED, PAGE_FORMAT };

// Callers use the result without a check: g_error() ends the program when the layout lacks the
// widget.
GtkWidget *StfDialogData::widget(const char *id) const
{
    GtkWidget *found = layout_widget(layout.get(), id);
    if (!found)
        g_error("The text import lacks \"%s\".", id);
    return found;
}

// With trims false, trimming is off for this one parse, so that spaces keep their places in the
// preview. The old setting has to come back, because the same options go into the result.
void StfPage::show_rows(bool trims)
{
    const int trim = data.parseoptions->trim_spaces;
    if (!trims)
        data.parseoptions->trim_spaces = STF_TRIM_NEVER;
    preview->set_lines(stf_parse_general(data.parseoptions.get(), data.imported(), PREVIEW_ROWS));
    data.parseoptions->trim_spaces = trim;
}

// ---- From page to page

static GtkNotebook *notebook_of(const StfDialogData &data)
{
    return GTK_NOTEBOOK(data.widget("stf_notebook"));
}
static int current_page(const StfDialogData &data)
{
    return gtk_notebook_get_current_page(notebook_of(data));
}

static void show_buttons(const StfDialogData &data)
{
    const int page = current_page(data);
    const bool is_last = page == PAGE_FORMAT;
    gtk_widget_set_visible(data.widget("finish_button"), is_last);
    gtk_widget_set_visible(data.widget("forward_button"), !is_last);
    gtk_widget_set_sensitive(data.widget("back_button"), page != PAGE_MAIN);
    GtkWidget *usual = data.widget(is_last ? "finish_button" : "forward_button");
    gtk_widget_set_can_default(usual, true);
    gtk_window_set_default(data.dialog, usual);
}

// The order matters: leave() must reach the old page, so it comes before the notebook moves, and
// show_buttons() reads the current page, so it comes after. Focus is given last, once the new page
// has its rows.
static void turn_to(StfDialogData *data, int page)
{
    data->pages[size_t(current_page(*data))]->leave();
    gtk_notebook_set_current_page(notebook_of(*data), page);
    data->pages[size_t(page)]->prepare();
    show_buttons(*data);
    data->pages[size_t(page)]->take_focus();
}

static int columns_page(const StfDialogData &data)
{
    return data.is_active("main_separated") ? PAGE_CSV : PAGE_FIXED;
}

// Only the main page has a choice of where to go; both column pages lead to the format page. That
// one hides the forward button.
static void next_clicked(StfDialogData *data)
{
    turn_to(data, current_page(*data) == PAGE_MAIN ? columns_page(*data) : PAGE_FORMAT);
}

// From the format page the way back follows parsetype: with PARSE_TYPE_CSV it is PAGE_CSV,
// otherwise PAGE_FIXED. The other pages go back to the main page.
static void back_clicked(StfDialogData *data)
{
    turn_to(data, current_page(*data) != PAGE_FORMAT                ? PAGE_MAIN
                  : data->parseoptions->parsetype == PARSE_TYPE_CSV ? PAGE_CSV
                                                                    : PAGE_FIXED);
}

static void cancel_clicked(StfDialogData *data)
{
    if (quadrel_dialog_question_yes_no(data->dialog, _("Are you sure you want to cancel?"), false))
        gtk_dialog_response(GTK_DIALOG(data->dialog), GTK_RESPONSE_CANCEL);
}

static void finish_clicked(StfDialogData *data)
{
    gtk_dialog_response(GTK_DIALOG(data->dialog), GTK_RESPONSE_OK);
}

// None: the person gave up, or there is no layout.
static std::optional<StfImport> run(StfDialogData &data, QdlCmdContext *window, const char *locale, bool shows_columns)
{
    data.layout = qdl_glade_xml_new(window, "dialog-stf.ui", nullptr, nullptr);
    if (!data.layout)
        return std::nullopt;
    data.dialog = GTK_WINDOW(data.widget("stf_dialog"));
    // The comparison is with the translated words, so a caller has to pass its source translated
    // in the same way.
    const bool is_column = data.source == _("Text to Columns"); // others bring text from elsewhere
    if (is_column)
        gtk_window_set_title(data.dialog, data.source.c_str());
    data.pages[PAGE_MAIN] = stf_dialog_main_page_new(data); // reads the text and makes the options
    data.parseoptions->quotes_end_with_line = is_column;
    // A given locale replaces the guessed one before the other three pages are built, so they
    // start with it.
    if (locale)
        data.parseoptions->locale = locale;
    data.pages[PAGE_CSV] = stf_dialog_csv_page_new(data);
    data.pages[PAGE_FIXED] = stf_dialog_fixed_page_new(data);
    data.pages[PAGE_FORMAT] = stf_dialog_format_page_new(data);
    static constexpr struct {
        const char *id;
        void (*function)(StfDialogData *data);
    } buttons[] = {{"forward_button", next_clicked},
                   {"back_button", back_clicked},
                   {"cancel_button", cancel_clicked},
                   {"finish_button", finish_clicked}};
    for (const auto &[id, function] : buttons)
        g_signal_connect_swapped(data.widget(id), "clicked", G_CALLBACK(function), &data);
    quadrel_init_help_button(data.widget("help_button"), "sect-file-text");
    gtk_widget_show_all(gtk_dialog_get_content_area(GTK_DIALOG(data.dialog)));
    // The first page is not reached through turn_to(), as there is no page to leave yet and
    // leaving would empty the preview its constructor has just filled.
    data.pages[PAGE_MAIN]->prepare();
    show_buttons(data);
    data.pages[PAGE_MAIN]->take_focus();
    if (shows_columns) {
        turn_to(&data, columns_page(data));
        // Comes after turn_to(), which gives the focus to the page itself.
        gtk_widget_grab_focus(data.widget("forward_button"));
    }

    const Ref dialog = Ref<GtkWindow>::share(data.dialog);
    GtkWindow *parent = IS_WORKBOOK_CONTROL_GUI(window) ? wbcg_toplevel(WORKBOOK_CONTROL_GUI(window)) : nullptr;
    const bool finished = quadrel_dialog_run(parent, GTK_DIALOG(data.dialog)) == GTK_RESPONSE_OK;
    data.pages = {}; // before the options go
    if (!finished)
        return std::nullopt;
    // Counts the newlines ahead of the first imported line: for "a\nb\nc" with cur at 4 it is 2.
    const int lines_before = int(std::count(data.utf8_data.begin(), data.utf8_data.begin() + long(data.cur), '\n'));
    // The text is copied, because imported() only looks into utf8_data, which goes with the
    // caller's StfDialogData.
    return StfImport{std::string(data.imported()), data.rowcount, std::move(data.parseoptions), lines_before};
}

std::optional<StfImport> stf_dialog(QdlCmdContext *window, const char *encoding, bool fixed_encoding,
                                    const char *locale, const char *source, std::string_view raw)
{
    g_return_val_if_fail(!fixed_encoding || encoding, std::nullopt);
    g_return_val_if_fail(source != nullptr, std::nullopt);
    if (!IS_WORKBOOK_CONTROL_GUI(window))
        return std::nullopt;
    StfDialogData data;
    // Only a view is kept, so the raw text has to outlive the call; the main page decodes it again
    // whenever another encoding is tried.
    data.data = raw;
    data.encoding = encoding ? encoding : "";
    data.fixed_encoding = fixed_encoding;
    data.fixed_locale = locale != nullptr;
    data.source = source;
    if (data.source == _("clipboard"))
        data.origin = STF_FROM_CLIPBOARD;
    return run(data, window, locale, false);
}

// Opens at the separators or the fixed widths, whichever the guess has chosen, though the person
// can still go back to the main page. Any window will do here; one that is no workbook window just
// gives the dialog no parent.
std::optional<StfImport> stf_dialog_columns(QdlCmdContext *window, const char *encoding, const char *source,
                                            std::string_view raw)
{
    StfDialogData data;
    data.data = raw;
    data.encoding = encoding ? encoding : "";
    data.source = source;
    return run(data, window, nullptr, true);
}
