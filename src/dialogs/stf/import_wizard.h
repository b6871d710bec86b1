// Reading a text from elsewhere, step by step: its encoding and lines, where it is divided, and what its columns are.
//
// Each page writes what is chosen into the parse options at once. All of them look at the same text.

#pragma once

#include "core/file/text_format.h"
#include "dialogs/stf/text_preview.h"

#include <array>
#include <memory>

struct StfDialogData;

// A page begins when the wizard is built, and is prepared whenever it is turned to.
struct StfPage {
    explicit StfPage(StfDialogData &data) : data(data) {}
    virtual ~StfPage() = default;
    virtual void prepare() = 0;
    virtual void take_focus() = 0;
    void leave() { preview->set_lines({}); }
    void show_rows(bool trims); // the chosen lines, as the options divide them

    StfDialogData &data;
    std::unique_ptr<TextPreview> preview;
};

struct StfDialogData {
    GtkWidget *widget(const char *id) const;
    bool is_active(const char *id) const { return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(widget(id))); }
    void set_active(const char *id, bool on) const { gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(widget(id)), on); }
    std::string_view imported() const { return std::string_view(utf8_data).substr(cur, cur_end - cur); }

    // Calls a page's function for a signal.
    template <auto function, class Page>
    void on(Page *page, void *object, const char *signal) const
    {
        g_signal_connect_data(object, signal, G_CALLBACK(+[](Page *page) { (page->*function)(); }), page, nullptr,
                              G_CONNECT_SWAPPED);
    }

    Ref<GtkBuilder> layout;
    GtkWindow *dialog = nullptr;
    std::string_view data; // as it came
    std::string encoding, source;
    StfOrigin origin = STF_FROM_TEXT;
    bool fixed_encoding = false, fixed_locale = false;
    std::string utf8_data;
    size_t cur = 0, cur_end = 0; // the lines that are read, in it
    int rowcount = 0;            // lines in all
    int longest_line = 0;        // in characters
    OwnedParseOptions parseoptions;
    bool separators_chosen = false;                // by the person; else they are guessed
    std::array<std::unique_ptr<StfPage>, 4> pages; // the text, separators, fixed widths, columns
};

std::unique_ptr<StfPage> stf_dialog_main_page_new(StfDialogData &data);
std::unique_ptr<StfPage> stf_dialog_csv_page_new(StfDialogData &data);
std::unique_ptr<StfPage> stf_dialog_fixed_page_new(StfDialogData &data);
std::unique_ptr<StfPage> stf_dialog_format_page_new(StfDialogData &data);

std::optional<StfImport> stf_dialog(QdlCmdContext *window, const char *encoding, bool fixed_encoding,
                                    const char *locale, const char *source, std::string_view data);
std::optional<StfImport> stf_dialog_columns(QdlCmdContext *window, const char *encoding, const char *source,
                                            std::string_view data); // begins with the columns that were found
std::optional<StfExportOptions> stf_export_dialog(QdlCmdContext *window, Workbook *wb);
