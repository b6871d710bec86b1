/*
 * Decodes the raw text, finds where its lines begin and lets a person choose which of them to
 * import. The data runs one way: the encoding gives utf8_data, read_lines() derives the line
 * starts and counts from it, and set_range() turns two line numbers into the byte range cur to
 * cur_end. So whatever changes the text or its line ends has to call read_lines() and then
 * set_range(), or the range would rest on old offsets. The handlers for the range, line breaks and
 * encoding return at once while updating is set.
 */
#include "base/text.h"
#include "dialogs/stf/import_wizard.h"
#include "widgets/charmap_selector.h"
#include "widgets/dialog.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{
struct MainPage : StfPage {
    explicit MainPage(StfDialogData &data);
    void prepare() override;
    void take_focus() override { gtk_widget_grab_focus(data.widget("main_separated")); }

    bool try_encoding(const char *encoding);
    void read_lines();
    void set_range(int start, int stop);
    void range_changed();
    void type_changed();
    void breaks_changed();
    void encoding_changed();

    // Line numbers that count from 1, both included in the range.
    GtkSpinButton *first, *last;
    CharmapSelector *encodings;
    // Byte offsets into data.utf8_data: line n begins at starts[n - 1]. They hold only until the
    // text or the terminators change.
    std::vector<size_t> starts; // where each line begins in the text
    // True while the code itself sets the widgets. Without it set_range() would be called again
    // from inside itself, by way of range_changed().
    bool updating = false;
};

struct LineBreak {
    const char *button, *terminator;
};
} // namespace

static constexpr LineBreak line_breaks[] = {
    {"line_break_unix", "\n"}, {"line_break_windows", "\r\n"}, {"line_break_mac", "\r"}};

// False when the text can't be read in it.
bool MainPage::try_encoding(const char *encoding)
{
    // Decoded into a local string first, so that a refused encoding leaves the present text as it
    // is.
    std::string text;
    const char *found = qdl_guess_encoding(data.data, encoding, &text);
    // The guess may settle on another encoding than the one asked for; that counts as a failure
    // here, because the person chose this one.
    if (!found || strcmp(found, encoding) != 0 || !charmap_selector_set_encoding(encodings, encoding))
        return false;
    data.utf8_data = std::move(text);
    data.encoding = encoding;
    return true;
}

// All that follows from the text and from where its lines end.
void MainPage::read_lines()
{
    std::vector<StfRow> shown;
    starts.clear();
    data.longest_line = 0;
    // Each line is a view into utf8_data, so subtracting the pointers gives its byte offset:
    // "ab\ncd" gives 0 and 3. The length is counted in characters instead, so a letter of two
    // bytes counts once.
    stf_parse_each_line(data.parseoptions.get(), data.utf8_data, G_MAXINT, [&](std::string_view line) {
        starts.push_back(size_t(line.data() - data.utf8_data.data()));
        data.longest_line = std::max(data.longest_line, int(g_utf8_strlen(line.data(), gssize(line.size()))));
        // Every line is counted, but only the first PREVIEW_ROWS are kept for display. The line's
        // own start is already in the list, so its size is the line's number, from 1.
        if (shown.size() < PREVIEW_ROWS)
            shown.push_back({std::to_string(starts.size()), std::string(line)});
    });
    data.rowcount = int(starts.size());
    preview->set_lines(std::move(shown));
    // Has to follow set_lines(), which sets the column widths anew from the text.
    preview->fit_headers();
}

// The first line can't come after the last one, nor that after the text's.
void MainPage::set_range(int start, int stop)
{
    // A text without lines has the range 0 to 0. Otherwise stop is clamped first and start against
    // it: of 10 lines, 8 to 20 becomes 8 to 10, and 8 to 5 becomes 5 to 5.
    const int least = data.rowcount ? 1 : 0;
    stop = std::clamp(stop, least, data.rowcount);
    start = std::clamp(start, least, std::max(stop, least));
    updating = true;
    // Each button is bounded by the other's value. Setting a range can already move a value and
    // emit the signal, so updating is set before.
    gtk_spin_button_set_range(first, least, stop);
    gtk_spin_button_set_range(last, start, data.rowcount);
    gtk_spin_button_set_value(first, start);
    gtk_spin_button_set_value(last, stop);
    updating = false;
    data.cur = start ? starts[size_t(start - 1)] : 0;
    data.cur_end = stop < data.rowcount ? starts[size_t(stop)] : data.utf8_data.size();
    const int count = data.rowcount ? stop - start + 1 : 0;
    std::string text = text_printf(_("%d of %d lines to import"), count, data.rowcount);
    // This only tells the person; the range is not cut.
    if (count > SHEET_MAX_ROWS)
        text += "\n" + text_printf(_("A sheet has room for the first %d of them."), SHEET_MAX_ROWS);
    gtk_label_set_text(GTK_LABEL(data.widget("main_lines")), text.c_str());
}

void MainPage::range_changed()
{
    if (updating)
        return;
    data.parseoptions->titles = 0; // the lines are chosen now
    set_range(gtk_spin_button_get_value_as_int(first), gtk_spin_button_get_value_as_int(last));
}

void MainPage::type_changed()
{
    data.parseoptions->parsetype = data.is_active("main_separated") ? PARSE_TYPE_CSV : PARSE_TYPE_FIXED;
}

void MainPage::breaks_changed()
{
    if (updating)
        return;
    const int start = gtk_spin_button_get_value_as_int(first), stop = gtk_spin_button_get_value_as_int(last);
    // Read before the lines are counted anew. A range that reached the last line still does so
    // afterwards: 1 to 3 of 3 becomes 1 to 5 when the new line ends give 5 lines.
    const bool to_the_end = stop == data.rowcount;
    stf_parse_options_clear_line_terminator(data.parseoptions.get());
    for (const auto &[button, terminator] : line_breaks)
        if (data.is_active(button))
            stf_parse_options_add_line_terminator(data.parseoptions.get(), terminator);
    read_lines();
    set_range(start, to_the_end ? data.rowcount : stop);
}

void MainPage::encoding_changed()
{
    const char *chosen = charmap_selector_get_encoding(encodings);
    if (updating || !chosen || chosen == data.encoding)
        return;
    // Copies, so that both names stay valid while the selector is set and data.encoding replaced.
    const std::string before = data.encoding, wanted = chosen;
    const bool to_the_end = gtk_spin_button_get_value_as_int(last) == data.rowcount;
    // Both try_encoding() and the way back set the selector, which must not start this handler
    // again.
    updating = true;
    const bool accepted = try_encoding(wanted.c_str());
    if (!accepted)
        charmap_selector_set_encoding(encodings, before.c_str());
    updating = false;
    if (!accepted) {
        const char *name = charmap_selector_get_encoding_name(wanted.c_str());
        quadrel_notice(data.dialog, GTK_MESSAGE_ERROR,
                       text_printf(_("The data is not valid in encoding %s; please select another encoding."),
                                   name ? name : wanted.c_str())
                           .c_str());
        // Text, lines and range are still those of the earlier encoding, so there is nothing to
        // undo.
        return;
    }
    // Another encoding can show other separators, so they are guessed again unless the person
    // chose them. Only the separators and the handling of duplicates are taken over; the type, the
    // line ends and the locale stay.
    if (!data.separators_chosen) {
        const OwnedParseOptions guess(stf_parse_options_guess(data.utf8_data, data.origin));
        stf_parse_options_csv_set_separators(data.parseoptions.get(), guess->separator_chars.c_str(),
                                             guess->separator_strings);
        stf_parse_options_csv_set_duplicates(data.parseoptions.get(), guess->duplicates);
    }
    read_lines();
    set_range(gtk_spin_button_get_value_as_int(first),
              to_the_end ? data.rowcount : gtk_spin_button_get_value_as_int(last));
}

// The constructor has filled the preview for the first visit. Later ones find it emptied by
// leave(), and the lines are read again, while the chosen range stays.
void MainPage::prepare()
{
    type_changed();
    if (preview->lines.empty())
        read_lines();
}

MainPage::MainPage(StfDialogData &data)
    : StfPage(data), first(GTK_SPIN_BUTTON(data.widget("main_startrow"))),
      last(GTK_SPIN_BUTTON(data.widget("main_stoprow")))
{
    GtkWidget *selector = charmap_selector_new(CHARMAP_SELECTOR_TO_UTF8);
    encodings = reinterpret_cast<CharmapSelector *>(selector);
    gtk_box_pack_start(GTK_BOX(data.widget("encoding_hbox")), selector, false, false, 0);
    gtk_label_set_mnemonic_widget(GTK_LABEL(data.widget("encoding_label")), selector);
    gtk_widget_set_sensitive(selector, !data.fixed_encoding);
    // As files are opened without a question.
    const std::string preset = data.encoding.empty() ? "UTF-8" : data.encoding;
    // Here the preset is only a hint and whatever encoding is found is taken, unlike in
    // try_encoding().
    if (const char *found = qdl_guess_encoding(data.data, preset.c_str(), &data.utf8_data)) {
        data.encoding = found;
        charmap_selector_set_encoding(encodings, found);
    } else {
        g_warning("This is not good -- failed to find a valid encoding of data!");
    }

    // The guess needs the decoded text, and the buttons below are set from it.
    data.parseoptions.reset(stf_parse_options_guess(data.utf8_data, data.origin));
    data.set_active(data.parseoptions->parsetype == PARSE_TYPE_FIXED ? "main_fixed" : "main_separated", true);
    for (const auto &[button, terminator] : line_breaks)
        data.set_active(button, std::ranges::count(data.parseoptions->terminators, terminator));

    preview = std::make_unique<TextPreview>(GTK_CONTAINER(data.widget("main_data_container")));
    // One row of two empty cells makes the preview create its second column, which is given a
    // title and needs to exist before the lines are read.
    preview->set_lines({{"", ""}});
    gtk_tree_view_column_set_title(preview->column(0), _("Line"));
    g_object_set(preview->renderer(0), "xalign", 1.0, "style", PANGO_STYLE_ITALIC, "foreground", "gray", nullptr);
    gtk_tree_view_column_set_title(preview->column(1), _("Text"));
    read_lines();
    gtk_label_set_text(GTK_LABEL(data.widget("main_frame")),
                       text_printf(_("Data (from %s)"), data.source.c_str()).c_str());
    // When stf_separator_line() finds such a line, the range begins with the second line, so that
    // the first is not imported as data.
    set_range(stf_separator_line(data.utf8_data) ? 2 : 1, data.rowcount);

    // The signals are connected last, so that setting the widgets above calls no handler.
    data.on<&MainPage::range_changed>(this, first, "value-changed");
    data.on<&MainPage::range_changed>(this, last, "value-changed");
    data.on<&MainPage::type_changed>(this, data.widget("main_separated"), "toggled");
    for (const LineBreak &line_break : line_breaks)
        data.on<&MainPage::breaks_changed>(this, data.widget(line_break.button), "toggled");
    data.on<&MainPage::encoding_changed>(this, selector, "charmap_changed");
}

std::unique_ptr<StfPage> stf_dialog_main_page_new(StfDialogData &data)
{
    return std::make_unique<MainPage>(data);
}
