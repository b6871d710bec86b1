/*
 * Lets the person say how separators and quotes divide the imported text, and shows the outcome at
 * once in a preview. prepare() carries the parse options into the widgets; after that a change of
 * a widget runs the other way, through separators_changed() into divide(), which writes the
 * separators back and draws the rows again. The flag updating keeps the two directions apart, so
 * that filling in the widgets does not pass for a choice of the person.
 */
#include "dialogs/stf/import_wizard.h"
#include "widgets/fields.h"

#include <cstring>

namespace
{
struct Separator {
    const char *button;
    char character;
};

struct CsvPage : StfPage {
    explicit CsvPage(StfDialogData &data);
    void prepare() override;
    void take_focus() override { gtk_widget_grab_focus(data.widget("csv_space")); }

    void divide();
    void separators_changed();
    void custom_toggled();
    void quotes_changed();

    GtkEntry *custom;
    bool updating = false;
};
} // namespace

static constexpr Separator separators[] = {{"csv_tab", '\t'},  {"csv_colon", ':'},     {"csv_comma", ','},
                                           {"csv_space", ' '}, {"csv_semicolon", ';'}, {"csv_pipe", '|'},
                                           {"csv_slash", '/'}, {"csv_hyphen", '-'},    {"csv_bang", '!'}};

void CsvPage::divide()
{
    std::string characters;
    for (const auto &[button, character] : separators)
        if (data.is_active(button))
            characters += character;
    std::vector<std::string> strings;
    // The text counts as one separator however long it is: "ab" is a single string, not an a and a
    // b. An empty entry adds none.
    if (const char *text = gtk_entry_get_text(custom); data.is_active("csv_custom") && *text)
        strings.emplace_back(text);
    stf_parse_options_csv_set_separators(data.parseoptions.get(), characters.c_str(), strings);
    stf_parse_options_csv_set_duplicates(data.parseoptions.get(), data.is_active("csv_duplicates"));
    show_rows(false);
    preview->fit_headers();
}

void CsvPage::separators_changed()
{
    if (updating)
        return;
    // Not reached while prepare() fills in the widgets, so a guess is not recorded as chosen.
    data.separators_chosen = true;
    divide();
}

void CsvPage::custom_toggled()
{
    const bool is_custom = data.is_active("csv_custom");
    gtk_widget_set_sensitive(GTK_WIDGET(custom), is_custom);
    if (is_custom && !updating)
        focus_on_entry(custom);
    separators_changed();
}

void CsvPage::quotes_changed()
{
    // An emptied entry yields 0, and the quote character set before stays in force.
    if (const gunichar quote = g_utf8_get_char(gtk_entry_get_text(GTK_ENTRY(data.widget("csv_textfield")))))
        stf_parse_options_csv_set_stringindicator(data.parseoptions.get(), quote);
    stf_parse_options_csv_set_indicator_2x_is_single(data.parseoptions.get(), data.is_active("csv_2x_indicator"));
    separators_changed();
}

// A separator without a button of its own, which was guessed, goes into the entry.
void CsvPage::prepare()
{
    updating = true;
    std::string others = data.parseoptions->separator_chars;
    // Characters with a button are taken out of the string, the rest is left for the entry: of
    // ",;#" the comma and semicolon buttons go on and "#" remains.
    for (const auto &[button, character] : separators) {
        data.set_active(button, others.find(character) != std::string::npos);
        std::erase(others, character);
    }
    for (const std::string &text : data.parseoptions->separator_strings)
        others = text;
    if (!others.empty())
        gtk_entry_set_text(custom, others.c_str());
    data.set_active("csv_custom", !others.empty());
    data.set_active("csv_duplicates", data.parseoptions->duplicates);
    // Called directly, because a button that keeps its state emits no "toggled" and the entry's
    // sensitivity would not be set.
    custom_toggled();
    updating = false;
    divide();
}

CsvPage::CsvPage(StfDialogData &data) : StfPage(data), custom(GTK_ENTRY(data.widget("csv_customseparator")))
{
    preview = std::make_unique<TextPreview>(GTK_CONTAINER(data.widget("csv_data_container")));
    // Set before the signals are connected; afterwards it would reach separators_changed() and
    // count as a choice.
    data.set_active("csv_2x_indicator", data.parseoptions->indicator_2x_is_single);
    for (const Separator &separator : separators)
        data.on<&CsvPage::separators_changed>(this, data.widget(separator.button), "toggled");
    data.on<&CsvPage::separators_changed>(this, data.widget("csv_duplicates"), "toggled");
    data.on<&CsvPage::separators_changed>(this, custom, "changed");
    data.on<&CsvPage::custom_toggled>(this, data.widget("csv_custom"), "toggled");
    data.on<&CsvPage::quotes_changed>(this, data.widget("csv_textfield"), "changed");
    data.on<&CsvPage::quotes_changed>(this, data.widget("csv_2x_indicator"), "toggled");
}

std::unique_ptr<StfPage> stf_dialog_csv_page_new(StfDialogData &data)
{
    return std::make_unique<CsvPage>(data);
}
