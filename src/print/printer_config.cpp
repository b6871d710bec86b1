/*
 * Carries print settings between three forms: the fields of PrintInformation, the key file that it
 * keeps as text, and GTK's own objects. print_info_make_config lays the fields over the stored
 * text, and printer_config_to_gtk lets GTK read the result before the program's own group is laid
 * over that. The way back is printer_config_from_gtk, then print_info_load_config. Both directions
 * work on the key file that is already there, so entries that nothing here knows survive the trip.
 */
#include "print/printer_config.h"

#include "core/formula/range_text.h"
#include "core/prefs/prefs.h"
#include "print/header_footer.h"

#define OWN_GROUP PRINTER_CONFIG_GROUP
#define PAPER "Settings.Output.Media.PhysicalSize"
#define COPIES "Settings.Output.Job.NumCopies"
#define UNIT "Settings.Document.PreferedUnit"
#define MARGIN "Settings.Document.Page.Margins."

using Margins = decltype(PrintInformation::margins);
// Each row ties a key to a field and to GTK's functions for the same side, and the loops over
// margins all use it. The fields margins.top and margins.bottom have no row, so those loops leave
// them alone.
static constexpr struct {
    const char *key;
    double Margins::*margin;
    double (*get)(GtkPageSetup *page, GtkUnit unit);
    void (*set)(GtkPageSetup *page, double margin, GtkUnit unit);
} margins[] = {
    {MARGIN "Top", &Margins::header, gtk_page_setup_get_top_margin, gtk_page_setup_set_top_margin},
    {MARGIN "Bottom", &Margins::footer, gtk_page_setup_get_bottom_margin, gtk_page_setup_set_bottom_margin},
    {MARGIN "Left", &Margins::left, gtk_page_setup_get_left_margin, gtk_page_setup_set_left_margin},
    {MARGIN "Right", &Margins::right, gtk_page_setup_get_right_margin, gtk_page_setup_set_right_margin},
};

// Indexed by PrintOrientation, so the order must be that of the enum. printer_config_from_gtk also
// reads it backwards, where the position that is found becomes the enum's value.
static constexpr GtkPageOrientation orientations_of_gtk[] = {
    GTK_PAGE_ORIENTATION_LANDSCAPE, GTK_PAGE_ORIENTATION_PORTRAIT, GTK_PAGE_ORIENTATION_REVERSE_LANDSCAPE,
    GTK_PAGE_ORIENTATION_REVERSE_PORTRAIT};

static void set_orientation(GKeyFile *config, PrintOrientation orientation)
{
    g_key_file_set_string(config, OWN_GROUP, PRINTER_CONFIG_ORIENTATION, printer_config_orientations[orientation]);
}

static std::optional<std::string> text_of(GKeyFile *config, const char *key)
{
    const OwnedText text(g_key_file_get_string(config, OWN_GROUP, key, nullptr));
    return text ? std::optional<std::string>(text.get()) : std::nullopt;
}

static std::optional<double> number_of(GKeyFile *config, const char *key)
{
    GError *error = nullptr;
    // A failed read gives 0 as well, so only the error tells a missing or malformed number from a
    // real 0.
    const double number = g_key_file_get_double(config, OWN_GROUP, key, &error);
    return OwnedGError(error) ? std::nullopt : std::optional(number);
}

// ---- Paper

// What files call the papers, and what GTK does. The first name of a paper is the one that is written.
static constexpr struct {
    const char *name, *of_gtk;
} papers[] = {
    {"A4", GTK_PAPER_NAME_A4},         {"A3", GTK_PAPER_NAME_A3},           {"A5", GTK_PAPER_NAME_A5},
    {"B5", GTK_PAPER_NAME_B5},         {"USLetter", GTK_PAPER_NAME_LETTER}, {"Letter", GTK_PAPER_NAME_LETTER},
    {"USLegal", GTK_PAPER_NAME_LEGAL},
};

// A name that isn't in the table comes back as it is, since it may be one of GTK's already. The
// result can therefore be the argument itself, and lives no longer than that.
static const char *paper_to_gtk(const char *name)
{
    for (const auto &paper : papers)
        if (!g_ascii_strcasecmp(paper.name, name))
            return paper.of_gtk;
    return name;
}

static const char *paper_from_gtk(const char *name)
{
    for (const auto &paper : papers)
        if (!g_ascii_strcasecmp(paper.of_gtk, name))
            return paper.name;
    return name;
}

// Null for a paper that GTK has never heard of: it would take another one, and complain.
static GtkPaperSize *paper_new(const char *name)
{
    GList *known = gtk_paper_size_get_paper_sizes(true);
    GtkPaperSize *found = nullptr;
    // The list and its papers are freed below, so the one that is found has to be copied.
    for (const GList *l = known; l && !found; l = l->next)
        if (auto *paper = static_cast<GtkPaperSize *>(l->data); !strcmp(gtk_paper_size_get_name(paper), name))
            found = gtk_paper_size_copy(paper);
    g_list_free_full(known, [](void *paper) { gtk_paper_size_free(static_cast<GtkPaperSize *>(paper)); });
    return found;
}

std::vector<PaperName> printer_papers()
{
    std::vector<PaperName> names;
    // A second name for the same paper is left out: "Letter" leads to GTK's name and from there
    // back to "USLetter", which differs. So is a paper that GTK doesn't know.
    for (const auto &paper : papers)
        if (paper_from_gtk(paper.of_gtk) == std::string_view(paper.name))
            if (const Owned<GtkPaperSize, gtk_paper_size_free> size(paper_new(paper.of_gtk)); size)
                names.push_back({paper.name, gtk_paper_size_get_display_name(size.get())});
    return names;
}

// ---- GTK's form

PrinterSetup printer_config_to_gtk(GKeyFile *config)
{
    // GTK returns null when its groups are missing or can't be read, as in a configuration that
    // has only the program's own group. Fresh objects then take their place.
    PrinterSetup setup = {Ref(gtk_print_settings_new_from_key_file(config, nullptr, nullptr)),
                          Ref(gtk_page_setup_new_from_key_file(config, nullptr, nullptr))};
    if (!setup.settings)
        setup.settings = Ref(gtk_print_settings_new());
    if (!setup.page)
        setup.page = Ref(gtk_page_setup_new());
    GtkPageSetup *page = setup.page.get();

    if (const auto name = text_of(config, PAPER)) {
        const char *of_gtk = paper_to_gtk(name->c_str());
        // When the names agree, the page keeps the paper that GTK has read from its own group.
        if (strcmp(gtk_paper_size_get_name(gtk_page_setup_get_paper_size(page)), of_gtk) != 0)
            if (const Owned<GtkPaperSize, gtk_paper_size_free> paper(paper_new(of_gtk)); paper)
                gtk_page_setup_set_paper_size(page, paper.get());
    }
    if (const auto orientation = printer_config_orientation(config)) // which side a margin belongs to depends on it
        gtk_page_setup_set_orientation(page, orientations_of_gtk[*orientation]);
    for (const auto &margin : margins)
        if (const auto points = number_of(config, margin.key))
            margin.set(page, *points, GTK_UNIT_POINTS);
    if (const auto copies = number_of(config, COPIES))
        gtk_print_settings_set_n_copies(setup.settings.get(), int(*copies));
    return setup;
}

void printer_config_from_gtk(GKeyFile *config, GtkPrintSettings *settings, GtkPageSetup *page)
{
    gtk_print_settings_to_key_file(settings, config, nullptr);
    gtk_page_setup_to_key_file(page, config, nullptr);

    const char *paper = gtk_paper_size_get_name(gtk_page_setup_get_paper_size(page));
    // Written only when it means another paper. A stored "Letter" thus stays when the paper is
    // still the same, and doesn't turn into "USLetter".
    if (const auto old = text_of(config, PAPER); !old || strcmp(paper_to_gtk(old->c_str()), paper) != 0)
        g_key_file_set_string(config, OWN_GROUP, PAPER, paper_from_gtk(paper));
    // The table has all four orientations of GTK, so the search finds one.
    const auto *orientation = std::ranges::find(orientations_of_gtk, gtk_page_setup_get_orientation(page));
    set_orientation(config, PrintOrientation(orientation - orientations_of_gtk));
    for (const auto &margin : margins)
        g_key_file_set_double(config, OWN_GROUP, margin.key, margin.get(page, GTK_UNIT_POINTS));
    g_key_file_set_integer(config, OWN_GROUP, COPIES, gtk_print_settings_get_n_copies(settings));
}

// ---- The settings of a sheet

// An empty configuration when the text isn't one.
static PrinterConfig parse(const std::string &text)
{
    PrinterConfig config(g_key_file_new());
    // A failed load may leave part of the text behind, so a new key file replaces it.
    if (!g_key_file_load_from_data(config.get(), text.c_str(), text.size(), G_KEY_FILE_NONE, nullptr))
        config.reset(g_key_file_new());
    return config;
}

// A sheet without a configuration of its own starts from the one in the preferences.
static PrinterConfig base_config(const PrintInformation *pi)
{
    return parse(pi->printer_config ? *pi->printer_config : qdl_app_prefs->printsetup_printer_config);
}

PrinterConfig print_info_make_config(const PrintInformation *pi)
{
    g_return_val_if_fail(pi != nullptr, nullptr);
    PrinterConfig config = base_config(pi);
    // The fields win over the stored text. Without a paper in the fields, the one in the text
    // stays.
    if (pi->paper)
        g_key_file_set_string(config.get(), OWN_GROUP, PAPER, pi->paper->c_str());
    for (const auto &margin : margins)
        g_key_file_set_double(config.get(), OWN_GROUP, margin.key, pi->margins.*margin.margin);
    g_key_file_set_integer(config.get(), OWN_GROUP, COPIES, pi->n_copies);
    set_orientation(config.get(), pi->orientation);
    return config;
}

std::optional<PrintUnitKind> printer_config_unit(GKeyFile *config)
{
    const auto name = text_of(config, UNIT);
    return name ? unit_name_to_unit(name->c_str()) : std::nullopt;
}

void printer_config_set_unit(GKeyFile *config, PrintUnitKind unit)
{
    g_key_file_set_string(config, OWN_GROUP, UNIT, unit_name(unit));
}

void print_info_load_config(PrintInformation *pi, GKeyFile *config)
{
    g_return_if_fail(pi != nullptr);
    g_return_if_fail(config != nullptr);
    // The whole text is kept, with GTK's groups, and not just the values that have fields here.
    pi->printer_config = OwnedText(g_key_file_to_data(config, nullptr, nullptr)).get();
    for (const auto &margin : margins)
        pi->margins.*margin.margin = number_of(config, margin.key).value_or(pi->margins.*margin.margin);
    pi->n_copies = int(number_of(config, COPIES).value_or(1));
    pi->paper = text_of(config, PAPER);
    pi->orientation = printer_config_orientation(config).value_or(pi->orientation);
}

void print_info_take_usual_margins(PrintInformation *pi)
{
    // One margin that isn't 0 is enough to leave all four as they are.
    const auto has_none = [&] {
        return std::ranges::all_of(margins, [&](const auto &m) { return pi->margins.*m.margin == 0; });
    };
    const auto take = [&](GtkPageSetup *page) {
        for (const auto &margin : margins)
            pi->margins.*margin.margin = margin.get(page, GTK_UNIT_POINTS);
    };
    // This reads base_config, because print_info_make_config would write the four zeros over the
    // very margins that are looked for. If the configuration has only zeros too, those of GTK's
    // default page are taken.
    if (has_none())
        take(printer_config_to_gtk(base_config(pi).get()).page.get());
    if (has_none())
        take(Ref(gtk_page_setup_new()).get());
}

void print_info_save(const PrintInformation *pi)
{
    g_return_if_fail(pi != nullptr);
    qdl_gconf_set_print_scale_percentage(pi->scaling.type == PRINT_SCALE_PERCENTAGE);
    qdl_gconf_set_print_scale_percentage_value(pi->scaling.percentage.x);
    qdl_gconf_set_print_scale_width(pi->scaling.dim.cols);
    qdl_gconf_set_print_scale_height(pi->scaling.dim.rows);
    qdl_gconf_set_print_tb_margins(pi->margins.top, pi->margins.bottom);
    for (const PrintChoice &choice : print_choices)
        if (choice.prefer)
            choice.prefer(pi->*choice.choice);
    qdl_gconf_set_print_order_right_then_down(pi->print_order == PRINT_RIGHT_THEN_DOWN);
    const auto text_of_repeat = [](const PrintRepeat &repeat) {
        return repeat.use ? std::string(range_name(&repeat.range)) : std::string();
    };
    qdl_gconf_set_print_repeat_top(text_of_repeat(pi->repeat_top).c_str());
    qdl_gconf_set_print_repeat_left(text_of_repeat(pi->repeat_left).c_str());
    store_user_hf_formats();
    // Without a text of its own, the sheet leaves the preferred configuration as it was.
    if (pi->printer_config)
        qdl_gconf_set_printer_config(pi->printer_config->c_str());
    const PrintHF &header = pi->header, &footer = pi->footer;
    qdl_gconf_set_printer_header(header.left_format.c_str(), header.middle_format.c_str(), header.right_format.c_str());
    qdl_gconf_set_printer_footer(footer.left_format.c_str(), footer.middle_format.c_str(), footer.right_format.c_str());
}
