/*
 * Lets the person choose which columns are imported, in which format, and how blanks are trimmed.
 * The columns in the parse options are the data; headers, strikethrough and labels mirror them.
 * show_columns() first brings their number in line with the preview and then builds missing
 * headers, which the other methods rely on. One column is active: activate() loads its format into
 * the selector, and format_changed() writes the selector's choice back to it. Changes to the
 * import go through the check buttons to toggled(), whether made by hand or from the menu.
 */
#include "base/text.h"
#include "dialogs/stf/import_wizard.h"
#include "widgets/dialog.h"
#include "widgets/format_selector.h"
#include "widgets/locale_selector.h"
#include "widgets/popup_menu.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{
struct FormatPage : StfPage {
    explicit FormatPage(StfDialogData &data);
    void prepare() override;
    void take_focus() override { number_format_selector_set_focus(selector); }

    std::vector<StfColumn> &columns() const { return data.parseoptions->columns; } // as many as are shown
    int count() const { return int(std::ranges::count(columns(), true, &StfColumn::is_imported)); }

    void show_columns();
    void build_header(int column);
    void show_count() const;
    void activate(int column);
    void toggled(int column);
    void import_run(int from, int to, bool import);
    void open_menu(int column, const GdkEvent *event);
    void set_format(int column, StyleFormat *format);
    void format_changed(const char *code);
    void trim_changed();

    NumberFormatSelector *selector;
    LocaleSelector *locales;
    // The column the selector works on; -1 until one has been activated.
    int active = -1;
    // Set while activate() loads the selector, so that format_changed() ignores what this sets
    // off.
    bool updating = false;
};

// What a row of the menu does, compared with its index in open_menu().
enum { IGNORE_RIGHT = 1, IGNORE_LEFT, IMPORT_RIGHT, IMPORT_LEFT, COPY_RIGHT };
enum { IS_LAST = 1, IS_FIRST = 2 }; // what makes rows of the menu insensitive
} // namespace

// Finds a widget that build_header() stored with the column. Null means that the header has not
// been built, which show_columns() uses as its test.
static GtkWidget *part_of(GtkTreeViewColumn *column, const char *name)
{
    return GTK_WIDGET(g_object_get_data(G_OBJECT(column), name));
}

void FormatPage::show_count() const
{
    const int chosen = count(), ignored = int(columns().size()) - chosen;
    const std::string text = ignored ? text_printf(_("Importing %i columns and ignoring %i."), chosen, ignored)
                                     : text_printf(_("Importing %i columns and ignoring none."), chosen);
    gtk_label_set_text(GTK_LABEL(data.widget("column_selection_label")), text.c_str());
}

// ---- Headers: a check button for the import, and the kind of the column's format

static int index_of(GtkWidget *widget)
{
    return GPOINTER_TO_INT(g_object_get_data(G_OBJECT(widget), "column"));
}

// The header's button takes all presses, also those on the check button in it.
static gboolean header_pressed(GtkWidget *button, const GdkEventButton *event, FormatPage *page)
{
    if (event->type != GDK_BUTTON_PRESS)
        return false;
    const int column = index_of(button);
    // Any button activates the column first, so the selector shows the column that the click or
    // the menu is about.
    page->activate(column);
    GtkWidget *check = part_of(page->preview->column(column), "checkbox");
    int x = 0, y = 0;
    // The event is relative to the whole header, the check button lies somewhere inside it. Only
    // its right and lower edges are compared, so the margin to the left and above counts as well.
    gtk_widget_translate_coordinates(button, check, int(event->x), int(event->y), &x, &y);
    const bool is_on_check = x <= gtk_widget_get_allocated_width(check) && y <= gtk_widget_get_allocated_height(check);
    if (event->button == 1 && is_on_check)
        gtk_button_clicked(GTK_BUTTON(check));
    else if (event->button == 3)
        page->open_menu(column, reinterpret_cast<const GdkEvent *>(event));
    // The press is used up, so the header's button does not act on it a second time.
    return true;
}

void FormatPage::build_header(int n)
{
    GtkTreeViewColumn *column = preview->column(n);
    GtkWidget *box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 5), *row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 5);
    GtkWidget *check = gtk_check_button_new(), *title = gtk_label_new(text_printf(_("Column %d"), n + 1).c_str());
    // Reads the column's entry, so columns() must already be as long as the preview is wide.
    GtkWidget *format = gtk_label_new(number_format_selector_format_classification(columns()[size_t(n)].format.get()));
    // Set before "toggled" is connected, since the first state is no change by the person.
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(check), columns()[size_t(n)].is_imported);
    gtk_widget_set_tooltip_text(check, _("If this checkbox is selected, the column will be imported into Quadrel."));
    for (GtkWidget *label : {title, format})
        gtk_label_set_xalign(GTK_LABEL(label), 0);
    gtk_box_pack_start(GTK_BOX(row), check, false, false, 0);
    gtk_box_pack_start(GTK_BOX(row), title, true, true, 0);
    gtk_container_add(GTK_CONTAINER(box), row);
    gtk_container_add(GTK_CONTAINER(box), format);
    gtk_widget_show_all(box);
    gtk_tree_view_column_set_widget(column, box);
    gtk_tree_view_column_set_clickable(column, true);
    g_object_set_data(G_OBJECT(column), "checkbox", check);
    g_object_set_data(G_OBJECT(column), "formatlabel", format);
    GtkWidget *button = gtk_tree_view_column_get_button(column);
    // Both carry the number, because toggled() is reached from the check button and
    // header_pressed() from the header's button.
    for (GtkWidget *widget : {check, button})
        g_object_set_data(G_OBJECT(widget), "column", GINT_TO_POINTER(n));
    g_signal_connect(check, "toggled",
                     G_CALLBACK(+[](GtkWidget *check, FormatPage *page) { page->toggled(index_of(check)); }), this);
    g_signal_connect(button, "button-press-event", G_CALLBACK(header_pressed), this);
}

// ---- Which columns are read

void FormatPage::toggled(int n)
{
    g_return_if_fail(n < int(columns().size()));
    bool &is_imported = columns()[size_t(n)].is_imported;
    auto *check = GTK_TOGGLE_BUTTON(part_of(preview->column(n), "checkbox"));
    const bool wanted = gtk_toggle_button_get_active(check);
    // Also ends the nested call when the limit below turns the check off again: wanted is then
    // false, as is_imported still is.
    if (wanted == is_imported)
        return;
    // This column isn't counted yet, so at the limit there is no room for it.
    if (wanted && count() >= SHEET_MAX_COLS) {
        gtk_toggle_button_set_active(check, false);
        quadrel_notice(data.dialog, GTK_MESSAGE_WARNING,
                       text_printf(_("A maximum of %d columns can be imported."), SHEET_MAX_COLS).c_str());
        return;
    }
    is_imported = wanted;
    g_object_set(preview->renderer(n), "strikethrough", !wanted, nullptr);
    gtk_widget_queue_draw(GTK_WIDGET(preview->view));
    show_count();
}

void FormatPage::import_run(int from, int to, bool import)
{
    // Both ends are included, and nothing happens when from lies after to.
    for (int n = from; n <= to; ++n) {
        if (columns()[size_t(n)].is_imported == import)
            continue;
        // Stops quietly at the limit; going on would bring up the notice of toggled() for every
        // further column.
        if (import && count() >= SHEET_MAX_COLS)
            return;
        // Only the button is set here. Its signal runs toggled(), which changes the column, the
        // strikethrough and the count.
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(part_of(preview->column(n), "checkbox")), import);
    }
}

void FormatPage::open_menu(int n, const GdkEvent *event)
{
    // The fourth value says at which end the row makes no sense, the last one what it does.
    static const std::vector<PopupMenuElement> rows = {
        {N_("Ignore all columns on right"), nullptr, 0, IS_LAST, IGNORE_RIGHT},
        {N_("Ignore all columns on left"), nullptr, 0, IS_FIRST, IGNORE_LEFT},
        {N_("Import all columns on right"), nullptr, 0, IS_LAST, IMPORT_RIGHT},
        {N_("Import all columns on left"), nullptr, 0, IS_FIRST, IMPORT_LEFT},
        {N_("Copy format to right"), nullptr, 0, IS_LAST, COPY_RIGHT}};
    const int last = preview->column_count() - 1;
    const auto run = [this, n, last](const PopupMenuElement &row) {
        if (row.index == COPY_RIGHT)
            for (int i = n + 1; i <= last; ++i)
                set_format(i, style_format_ref(columns()[size_t(n)].format.get()));
        else if (row.index == IGNORE_RIGHT || row.index == IMPORT_RIGHT)
            import_run(n + 1, last, row.index == IMPORT_RIGHT);
        else
            import_run(0, n - 1, row.index == IMPORT_LEFT);
        return true;
    };
    // With a single column both bits are set and the whole menu is insensitive.
    quadrel_create_popup_menu(rows, run, 0, (n == last ? IS_LAST : 0) | (n == 0 ? IS_FIRST : 0), event);
}

// ---- Formats

void FormatPage::set_format(int n, StyleFormat *format)
{
    // Takes over the caller's reference and gives up the column's former format. The label can
    // still read the new one, which the column now holds.
    columns()[size_t(n)].format.reset(format);
    gtk_label_set_text(GTK_LABEL(part_of(preview->column(n), "formatlabel")),
                       number_format_selector_format_classification(format));
}

void FormatPage::activate(int n)
{
    // The preview may have fewer columns than when this one was activated, in which case there is
    // no tint to take away.
    if (active >= 0 && active < preview->column_count())
        g_object_set(preview->renderer(active), "cell-background-set", false, nullptr);
    active = n;
    const GdkRGBA tint = {0.5, 0.5, 0.5, 0.25}; // on any theme
    g_object_set(preview->renderer(n), "cell-background-rgba", &tint, nullptr);
    gtk_widget_queue_draw(GTK_WIDGET(preview->view));
    // Without the flag, showing a format could come back through format_changed() and replace it
    // with one made anew from its code.
    updating = true;
    number_format_selector_set_style_format(selector, columns()[size_t(n)].format.get());
    updating = false;
}

void FormatPage::format_changed(const char *code)
{
    if (!updating && active >= 0)
        set_format(active, style_format_new_XL(code, false));
}

static gboolean rows_pressed(GtkTreeView *view, const GdkEventButton *event, FormatPage *page)
{
    GtkTreeViewColumn *column;
    // The position is only valid for the window with the rows. A press below the last row finds no
    // path and leaves the active column as it is.
    if (event->window == gtk_tree_view_get_bin_window(view) &&
        gtk_tree_view_get_path_at_pos(view, int(event->x), int(event->y), nullptr, &column, nullptr, nullptr))
        page->activate(index_of(gtk_tree_view_column_get_button(column)));
    // The press goes on to the view in either case, which handles it as usual.
    return false;
}

void FormatPage::trim_changed()
{
    // In the order of the combo's entries: both sides, never, leading, trailing.
    static constexpr int kinds[] = {STF_TRIM_LEADING | STF_TRIM_TRAILING, STF_TRIM_NEVER, STF_TRIM_LEADING,
                                    STF_TRIM_TRAILING};
    const int chosen = gtk_combo_box_get_active(GTK_COMBO_BOX(data.widget("format_trim")));
    // A combo without a choice gives -1, which the clamp turns into 0, trimming on both sides.
    data.parseoptions->trim_spaces = kinds[std::clamp(chosen, 0, 3)];
    show_columns();
}

// ---- The page

void FormatPage::show_columns()
{
    show_rows(true);
    const size_t shown = size_t(preview->column_count());
    // Settings of columns that are still shown survive; surplus ones are dropped. With three
    // settings and five columns shown, two with the General format are added.
    columns().resize(std::min(shown, columns().size()));
    // New columns are imported until the sheet is full, the rest start out ignored. The count
    // includes those just added.
    while (columns().size() < shown)
        columns().emplace_back(count() < SHEET_MAX_COLS, OwnedFormat(style_format_new_XL("General", false)));
    for (int n = 0; n < int(shown); ++n) {
        if (!part_of(preview->column(n), "checkbox"))
            build_header(n);
        // Done for headers that exist already too, as only new ones pass through build_header().
        g_object_set(preview->renderer(n), "strikethrough", !columns()[size_t(n)].is_imported, nullptr);
    }
    preview->fit_headers();
    show_count();
}

void FormatPage::prepare()
{
    // Comes first because it also shows the columns: activate() needs the first column, its
    // renderer and its entry to exist.
    trim_changed();
    activate(0);
}

FormatPage::FormatPage(StfDialogData &data) : StfPage(data)
{
    GtkWidget *formats_box = number_format_selector_new(), *locale_box = locale_selector_new();
    selector = reinterpret_cast<NumberFormatSelector *>(formats_box);
    locales = reinterpret_cast<LocaleSelector *>(locale_box);
    gtk_box_pack_end(GTK_BOX(data.widget("format_hbox")), formats_box, true, true, 0);
    gtk_widget_set_hexpand(locale_box, true);
    gtk_grid_attach(GTK_GRID(data.widget("locale_table")), locale_box, 0, 1, 1, 1);
    gtk_label_set_mnemonic_widget(GTK_LABEL(data.widget("locale_label")), locale_box);
    // A locale that was fixed beforehand can be seen but not changed.
    locale_selector_set_sensitive(locales, !data.fixed_locale);
    // Done before "locale_changed" is connected, so the options' own locale is not written back to
    // them.
    if (data.parseoptions->locale)
        locale_selector_set_locale(locales, data.parseoptions->locale->c_str());
    preview = std::make_unique<TextPreview>(GTK_CONTAINER(data.widget("format_data_container")));
    g_signal_connect(preview->view, "button-press-event", G_CALLBACK(rows_pressed), this);
    // The signal is connected further down, so this does not draw the preview before prepare()
    // asks for it.
    gtk_combo_box_set_active(GTK_COMBO_BOX(data.widget("format_trim")), 0);

    g_signal_connect(
        selector, "number_format_changed",
        G_CALLBACK(+[](NumberFormatSelector *, const char *code, FormatPage *page) { page->format_changed(code); }),
        this);
    static constexpr auto locale_changed = +[](LocaleSelector *, const char *locale, FormatPage *page) {
        // Kept for the import and passed to the selector as well, so both go by the same locale.
        page->data.parseoptions->locale = locale;
        number_format_selector_set_locale(page->selector, locale);
    };
    g_signal_connect(locales, "locale_changed", G_CALLBACK(locale_changed), this);
    data.on<&FormatPage::trim_changed>(this, data.widget("format_trim"), "changed");
}

std::unique_ptr<StfPage> stf_dialog_format_page_new(StfDialogData &data)
{
    return std::make_unique<FormatPage>(data);
}
