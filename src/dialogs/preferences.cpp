/*
 * Builds the preferences dialog from constant tables, in which a page is either one font or a list
 * of options named by their key in the configuration store. The type of an option's setter decides
 * which widget it gets and how its value is read and written. A choice in a widget goes through
 * the setter to the store, and a monitor on the key brings a stored change back to the widget; the
 * flag showing keeps the two from feeding each other. The tree and the notebook are tied by the
 * index in the page table, so both are filled in its order, before a row is selected.
 */
#include "base/text.h"
#include "core/prefs/bounds.h"
#include "core/prefs/prefs.h"
#include "core/prefs/prefs_store.h"
#include "core/prefs/screen_dpi.h"
#include "core/sheet/print_info.h"
#include "core/workbook/application.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/font_selector.h"
#include "widgets/stock_image.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <deque>
#include <span>
#include <variant>

namespace
{

// The parameter of the setter stands for the type of the option: a bool gets a check button, an
// int or a double a spin button. A key without a label of its own must also be in the table of all
// preferences.
struct Option {
    const char *key;
    std::variant<void (*)(bool), void (*)(int), void (*)(double)> set;
    double step = 1; // of a number
    int digits = 0;
    // The result is a double for a switch too: anything but 0 is on.
    double (*get)(const char *key) = nullptr; // null: as it is stored
    const char *label = nullptr;              // null: what the key's is
};

// The keys of a font, and how it is stored.
struct FontOption {
    // The folder is what is monitored, so that one monitor serves all four keys.
    const char *folder, *name, *size, *bold, *italic;
    void (*set)(const QdlStyle *change);
};

// A page with a font shows nothing else: its options would be passed over.
struct Page {
    const char *name, *icon;
    // A path of the tree, such as "3" for the fourth row at the top. The parent must stand earlier
    // in the table, as the rows are inserted in that order.
    const char *parent;      // its place in the tree, or null
    const char *description; // null: that of the font's name
    std::span<const Option> options = {};
    const FontOption *font = nullptr;
};

struct PreferencesDialog;

// What shows an option, or a font.
struct Field {
    // Either the option or the font is set, and the other is null. The signal handler and the
    // monitor keep the address of a field, so it must stay where it is.
    PreferencesDialog *dialog;
    GtkWidget *control;
    const Option *option;
    const FontOption *font;
    Connection changed = {};
};

// Every choice is stored at once. The fields follow the store, whoever changes it.
struct PreferencesDialog : WindowDialog {
    // A deque, since its elements stay in place when more are added at the end. In a vector the
    // addresses that were handed out would dangle once it grew.
    std::deque<Field> fields;
    // What ov_conf_add_monitor returned, for the destructor to give back.
    std::vector<unsigned> monitors;
    bool showing = false; // what is stored: nobody chose it

    ~PreferencesDialog() override;
    void follow_store(Field &field);
    void select(const char *path);
    void page_chosen();
};

// The order must be that of the types given to gtk_tree_store_new. PAGE holds an index into the
// page table.
enum Column { ICON, NAME, PAGE, COLUMN_COUNT };

} // namespace

// ---- The pages

static void set_default_font(const QdlStyle *change)
{
    // Each element is stored only if the change has it: a new size alone leaves the stored name,
    // weight and slant as they are.
    if (mstyle_is_element_set(change, MSTYLE_FONT_SIZE))
        qdl_gconf_set_default_font_size(mstyle_get_font_size(change));
    if (mstyle_is_element_set(change, MSTYLE_FONT_NAME))
        qdl_gconf_set_default_font_name(mstyle_get_font_name(change));
    if (mstyle_is_element_set(change, MSTYLE_FONT_BOLD))
        qdl_gconf_set_default_font_bold(mstyle_get_font_bold(change));
    if (mstyle_is_element_set(change, MSTYLE_FONT_ITALIC))
        qdl_gconf_set_default_font_italic(mstyle_get_font_italic(change));
}

// Literals are joined by the compiler, so the argument must be one: KEY("undo/size") is
// "/apps/quadrel/undo/size".
#define KEY(key) "/apps/quadrel/" key
static const FontOption default_font = {KEY("core/defaultfont"),        KEY("core/defaultfont/name"),
                                        KEY("core/defaultfont/size"),   KEY("core/defaultfont/bold"),
                                        KEY("core/defaultfont/italic"), set_default_font};
// The folder here holds more than the font. That does no harm, as show_font reads all four keys
// again, whichever of them changed.
static const FontOption header_font = {KEY("printsetup"),
                                       KEY("printsetup/hf-font-name"),
                                       KEY("printsetup/hf-font-size"),
                                       KEY("printsetup/hf-font-bold"),
                                       KEY("printsetup/hf-font-italic"),
                                       qdl_gconf_set_hf_font};

static const Option copying[] = {{KEY("cut-and-paste/prefer-clipboard"), qdl_gconf_set_prefer_clipboard}};
static const Option files[] = {{KEY("core/file/history/n"), qdl_gconf_set_file_history_number},
                               {KEY("core/xml/compression-level"), qdl_gconf_set_xml_compression},
                               {KEY("core/file/save/def-overwrite"), qdl_gconf_set_file_overwrite},
                               {KEY("core/file/save/single_sheet"), qdl_gconf_set_file_single_sheet_save},
                               {KEY("plugin/latex/use-utf8"), qdl_gconf_set_latex_use_utf8}};
static const Option tools[] = {{KEY("functionselector/num-of-recent"), qdl_gconf_set_num_recent_functions},
                               {KEY("core/gui/editing/autocomplete"), qdl_gconf_set_autocomplete},
                               {KEY("dialogs/rs/unfocused"), qdl_gconf_set_unfocused_rs}};
// The size goes by 100 at a click, the other numbers by the 1 that is the default.
static const Option undo[] = {{KEY("undo/max_descriptor_width"), qdl_gconf_set_max_descriptor_width},
                              {KEY("undo/size"), qdl_gconf_set_undo_size, 100},
                              {KEY("undo/maxnum"), qdl_gconf_set_undo_max_number},
                              {KEY("undo/show_sheet_name"), qdl_gconf_set_show_sheet_name}};
// Two digits, because a step of 0.05 couldn't be seen with none.
static const Option windows[] = {{KEY("core/gui/window/y"), qdl_gconf_set_gui_window_y, 0.05, 2},
                                 {KEY("core/gui/window/x"), qdl_gconf_set_gui_window_x, 0.05, 2},
                                 {KEY("core/gui/window/zoom"), qdl_gconf_set_gui_zoom, 0.05, 2},
                                 {KEY("core/workbook/n-sheet"), qdl_gconf_set_workbook_nsheets},
                                 {KEY("core/gui/editing/transitionkeys"), qdl_gconf_set_gui_transition_keys},
                                 {KEY("core/gui/editing/livescrolling"), qdl_gconf_set_gui_livescrolling}};
static const Option sorting[] = {{KEY("core/sort/dialog/max-initial-clauses"), qdl_gconf_set_sort_dialog_max_initial},
                                 {KEY("core/sort/default/retain-formats"), qdl_gconf_set_sort_retain_form},
                                 {KEY("core/sort/default/by-case"), qdl_gconf_set_sort_by_case},
                                 {KEY("core/sort/default/ascending"), qdl_gconf_set_sort_ascending}};

// Until a person sets them, the screen says what they are.
#define HORIZONTAL KEY("core/gui/screen/horizontaldpi")
#define VERTICAL KEY("core/gui/screen/verticaldpi")
// An unset key shows the resolution of the screen, which is not thereby stored.
static double resolution(const char *key)
{
    return ov_conf_is_set(key) ? ov_conf_get_double(key) : qdl_app_get_screen_dpi();
}
// On, as 1, while neither key is set; one of them is enough to turn it off. The key it is given
// doesn't matter.
static double follows_screen(const char *)
{
    return !ov_conf_is_set(HORIZONTAL) && !ov_conf_is_set(VERTICAL);
}
// The key of the third option is the folder of the other two. With a getter and a label of its
// own, it needs neither a stored value nor an entry in the table of preferences.
static const Option screen[] = {{HORIZONTAL, qdl_gconf_set_gui_resolution_h, 1, 1, resolution},
                                {VERTICAL, qdl_gconf_set_gui_resolution_v, 1, 1, resolution},
                                {KEY("core/gui/screen"), qdl_gconf_set_gui_resolution_of_screen, 1, 0, follows_screen,
                                 N_("Use the Screen's Own Resolution")}};

// clang-format off
static const Page pages[] = {
    {N_("Font"), "gtk-italic", nullptr, nullptr, {}, &default_font},
    {N_("Copy and Paste"), "gtk-paste", nullptr, N_("The items on this page are related to copying, cutting and pasting."), copying},
    {N_("Files"), "gtk-floppy", nullptr, N_("The items on this page are related to the saving and opening of files."), files},
    {N_("Tools"), "gtk-execute", nullptr,
     N_("The items on this page and its subpages are related to various quadrel tools."), tools},
    {N_("Undo"), "gtk-undo", nullptr, N_("The items on this page customize the behaviour of the undo/redo system."), undo},
    {N_("Windows"), "Quadrel_ObjectCombo", nullptr, N_("The items on this page customize the new default workbook."), windows},
    {N_("Header/Footer"), "gtk-italic", "0", nullptr, {}, &header_font},
    {N_("Sorting"), "gtk-sort-ascending", "3",
     N_("The items on this page customize the initial settings of the sort dialog and the behaviour of the sort toolbar "
        "buttons."),
     sorting},
    {N_("Screen"), "gtk-preferences", "5", N_("The items on this page are related to the screen layout and resolution."), screen},
};
// clang-format on

// ---- What the table of all preferences says of one

namespace
{
struct Preference {
    const char *key, *summary;
    PreferenceBounds bounds;
};
} // namespace

// Each entry of the included table becomes an element of the array. The arguments after the
// summary go to the constructor of the bounds; stage, type, field and initial value are dropped.
#define PREFERENCE(stage, type, name, field, initial, summary, ...) {KEY(name), summary, PreferenceBounds(__VA_ARGS__)},
#define STORED(type, name, initial, summary) {KEY(name), summary, {}},
static constexpr Preference preferences[] = {
#include "core/prefs/key_table.h"
};

// The key must be in the table, since the result of the search is dereferenced as it is. For a new
// option that means an entry in key_table.h, unless it is a switch with its own label.
static const Preference &preference(const char *key)
{
    return *std::ranges::find_if(preferences, [&](const Preference &known) { return !strcmp(known.key, key); });
}

// As the schema has it, if the schemas' texts are installed.
static std::string label_of(const Option &option)
{
    // The argument of value_or is evaluated even when the schema has a text, so the look-up in the
    // table takes place for each option without a label.
    return option.label ? _(option.label)
                        : ov_conf_get_short_desc(option.key).value_or(_(preference(option.key).summary));
}

// ---- Fields and the store

static void show_font(FontSelector *selector, const FontOption &font)
{
    // Without a stored name the selector keeps the one it has.
    if (const std::optional<std::string> name = ov_conf_load_string(font.name))
        font_selector_set_name(selector, name->c_str());
    font_selector_set_points(selector, ov_conf_get_double(font.size));
    font_selector_set_style(selector, ov_conf_get_bool(font.bold), ov_conf_get_bool(font.italic));
}

// What was stored beyond the bounds is shown as it is.
static void show_number(GtkSpinButton *spin, double number)
{
    // The range is widened first, because a spin button clamps what it is given: with bounds of 1
    // to 100, a stored 250 raises the upper one to 250 instead of being shown as 100. The range
    // isn't narrowed again while the dialog is open.
    GtkAdjustment *adjustment = gtk_spin_button_get_adjustment(spin);
    gtk_adjustment_set_lower(adjustment, std::min(gtk_adjustment_get_lower(adjustment), number));
    gtk_adjustment_set_upper(adjustment, std::max(gtk_adjustment_get_upper(adjustment), number));
    // A number that was just chosen here comes back through the monitor. It is equal then, and the
    // spin button is left alone.
    if (std::abs(gtk_spin_button_get_value(spin) - number) > 1e-10)
        gtk_spin_button_set_value(spin, number);
}

// Makes one type of all three, for field_show: a bool becomes 0 or 1, and an int fits into a
// double exactly.
static double value_of(const Option &option)
{
    // An option's own getter goes before the type of its setter.
    if (option.get)
        return option.get(option.key);
    if (std::holds_alternative<void (*)(bool)>(option.set))
        return ov_conf_get_bool(option.key);
    return std::holds_alternative<void (*)(int)>(option.set) ? ov_conf_get_int(option.key)
                                                             : ov_conf_get_double(option.key);
}

// Used for the first showing and by the monitor. Setting a widget emits its signal before the call
// returns, so the flag covers just that time. Without it, an unset resolution that was merely
// shown would be stored, and would count as set from then on.
static void field_show(const Field &field)
{
    field.dialog->showing = true;
    // The font must be tested first, as a font's field has no option to read.
    if (field.font)
        show_font(reinterpret_cast<FontSelector *>(field.control), *field.font);
    else if (GTK_IS_SPIN_BUTTON(field.control))
        show_number(GTK_SPIN_BUTTON(field.control), value_of(*field.option));
    else
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(field.control), value_of(*field.option) != 0);
    field.dialog->showing = false;
}

static void field_changed(GtkWidget *control, const Field *field)
{
    if (field->dialog->showing)
        return;
    // control_new chose the widget by the same alternative of the variant, which is why each cast
    // here fits.
    if (auto *set = std::get_if<void (*)(bool)>(&field->option->set))
        (*set)(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(control)));
    else if (auto *set = std::get_if<void (*)(int)>(&field->option->set))
        (*set)(gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(control)));
    else if (auto *set = std::get_if<void (*)(double)>(&field->option->set))
        (*set)(gtk_spin_button_get_value(GTK_SPIN_BUTTON(control)));
}

// The change is passed on as it came; which of its elements are set is for the font's setter to
// sort out.
static void font_changed(FontSelector *, const QdlStyle *change, const Field *field)
{
    if (!field->dialog->showing)
        field->font->set(change);
}

// The field must already be in its final place in fields, because its address is kept from here
// on. It is shown before its signal is connected, so the first showing has no handler to reach.
void PreferencesDialog::follow_store(Field &field)
{
    field_show(field);
    const char *key = field.font ? field.font->folder : field.option->key;
    monitors.push_back(ov_conf_add_monitor(key, [&field](const char *) { field_show(field); }));
    if (field.font)
        field.changed = Connection(field.control, "font_changed", G_CALLBACK(font_changed), &field);
    else
        field.changed = Connection(field.control, GTK_IS_SPIN_BUTTON(field.control) ? "value-changed" : "toggled",
                                   G_CALLBACK(field_changed), &field);
}

// The body of a destructor runs before the members go, so the monitors are removed while the
// fields they refer to still exist.
PreferencesDialog::~PreferencesDialog()
{
    for (const unsigned monitor : monitors)
        ov_conf_remove_monitor(monitor);
    // From now on dialog_preferences makes a new dialog instead of presenting this one.
    qdl_app_set_pref_dialog(nullptr);
    ov_conf_sync();
}

// ---- Pages

static GtkWidget *control_new(const Option &option)
{
    // A check button carries its own label. For a spin button, page_new puts one beside it.
    if (std::holds_alternative<void (*)(bool)>(option.set))
        return gtk_check_button_new_with_label(label_of(option).c_str());
    const PreferenceBounds &bounds = preference(option.key).bounds;
    GtkWidget *spin = gtk_spin_button_new_with_range(bounds.least_set, bounds.most_set, option.step);
    // The range constructor makes a page ten times the step, which would be 1000 for the size of
    // the undo list. Here Page Up moves as far as an arrow does.
    gtk_spin_button_set_increments(GTK_SPIN_BUTTON(spin), option.step, option.step);
    // The constructor derives the digits from the step, and a step of 1 would give none, where the
    // resolutions are to have one.
    gtk_spin_button_set_digits(GTK_SPIN_BUTTON(spin), option.digits);
    return spin;
}

// Returns the page's widget for the notebook, either a font selector or a grid with a row for each
// option. Each control is put in fields first and follows the store after that.
static GtkWidget *page_new(PreferencesDialog *dialog, const Page &page)
{
    if (page.font) {
        GtkWidget *selector = font_selector_new();
        dialog->follow_store(dialog->fields.emplace_back(dialog, selector, nullptr, page.font));
        return selector;
    }
    GtkWidget *grid = gtk_grid_new();
    int row = 0;
    for (const Option &option : page.options) {
        GtkWidget *control = control_new(option);
        const bool has_label = GTK_IS_SPIN_BUTTON(control);
        if (has_label) {
            GtkWidget *label = gtk_label_new(label_of(option).c_str());
            gtk_label_set_line_wrap(GTK_LABEL(label), true);
            gtk_grid_attach(GTK_GRID(grid), label, 0, row, 1, 1);
        }
        // The flag serves as the column: a spin button goes to column 1, beside its label in
        // column 0, while a check button starts at column 0 and takes both.
        gtk_grid_attach(GTK_GRID(grid), control, has_label, row++, has_label ? 1 : 2, 1);
        if (const std::optional<std::string> description = ov_conf_get_long_desc(option.key))
            gtk_widget_set_tooltip_text(control, description->c_str());
        // The option is an element of a static table, so its address outlives the dialog.
        dialog->follow_store(dialog->fields.emplace_back(dialog, control, &option, nullptr));
    }
    dialog_dress(grid);
    return grid;
}

// Answers a change of the tree's selection by turning the notebook and showing the page's
// description.
void PreferencesDialog::page_chosen()
{
    GtkTreeModel *model;
    GtkTreeIter row;
    // With nothing selected, the cursor is put on the first row. That changes the selection and
    // calls this method again, so there is nothing more to do here.
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(widget("itemlist"))), &model,
                                         &row)) {
        select("0");
        return;
    }
    int number;
    gtk_tree_model_get(model, &row, PAGE, &number, -1);
    gtk_notebook_set_current_page(GTK_NOTEBOOK(widget("notebook")), number);
    const Page &page = pages[number];
    // A page without a description must have a font, since the text is then that of the font's
    // name in the schema, or empty.
    const std::string description =
        page.description ? _(page.description) : ov_conf_get_long_desc(page.font->name).value_or("");
    gtk_label_set_text(GTK_LABEL(widget("description")), description.c_str());
}

// Takes a path such as "1" for the second row at the top or "5:0" for the first one below the
// sixth. Moving the cursor selects the row, and through the signal page_chosen does the rest.
void PreferencesDialog::select(const char *path)
{
    const Owned<GtkTreePath, gtk_tree_path_free> row(gtk_tree_path_new_from_string(path));
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(widget("itemlist")), row.get(), nullptr, false);
}

static void fill_list(GtkTreeView *list)
{
    const Ref store(gtk_tree_store_new(COLUMN_COUNT, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_INT));
    for (const Page &page : pages) {
        GtkTreeIter parent;
        // The parent is looked up in the store that is being filled. A path that leads to no row
        // yet puts the page at the top level.
        const bool has_parent =
            page.parent && gtk_tree_model_get_iter_from_string(GTK_TREE_MODEL(store.get()), &parent, page.parent);
        // The position of -1 appends. The loop runs over references, so the difference of the
        // addresses is the index: Sorting has 7 as its page, although its path in the tree is
        // "3:0".
        gtk_tree_store_insert_with_values(store.get(), nullptr, has_parent ? &parent : nullptr, -1, ICON,
                                          stock_icon_name(page.icon), NAME, _(page.name), PAGE, int(&page - pages), -1);
    }
    gtk_tree_view_set_model(list, GTK_TREE_MODEL(store.get()));
    gtk_tree_view_set_search_column(list, NAME); // what is typed goes to a row
    gtk_tree_view_insert_column_with_attributes(list, -1, nullptr, gtk_cell_renderer_pixbuf_new(), "icon-name", ICON,
                                                nullptr);
    gtk_tree_view_insert_column_with_attributes(list, -1, nullptr, gtk_cell_renderer_text_new(), "text", NAME, nullptr);
    // The arrows stand with the names in the second column, not with the icons.
    gtk_tree_view_set_expander_column(list, gtk_tree_view_get_column(list, 1));
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(list), GTK_SELECTION_BROWSE);
    gtk_tree_view_expand_all(list);
}

// There is one dialog for the whole application. If it is open it comes to the front as it is, and
// the page asked for isn't turned to.
void dialog_preferences(WorkbookControlGUI *wbcg, int page)
{
    if (GtkWidget *open = qdl_app_get_pref_dialog()) { // over whichever window
        gtk_window_present(GTK_WINDOW(open));
        return;
    }
    // Callers can ask for two of the pages. Any other number is warned of and replaced by copying.
    if (page != PREFERENCES_COPYING && page != PREFERENCES_FONTS) {
        g_warning("Selected page is %i but should be 0 or 1", page);
        page = PREFERENCES_COPYING;
    }
    auto *dialog = window_dialog_new<PreferencesDialog>(
        wbcg, {"preferences-dialog", "preferences.ui", "preferences", "sect-configuration-preferences", false});
    if (!dialog)
        return;
    qdl_app_set_pref_dialog(dialog->dialog);
    // The notebook must get its pages in the order of the table, as page_chosen uses one index for
    // both.
    for (const Page &each : pages)
        gtk_notebook_append_page(GTK_NOTEBOOK(dialog->widget("notebook")), page_new(dialog, each), nullptr);
    auto *list = GTK_TREE_VIEW(dialog->widget("itemlist"));
    fill_list(list);
    // Connected once the pages and the rows are there, since page_chosen needs both.
    dialog->on<&PreferencesDialog::page_chosen>(gtk_tree_view_get_selection(list), "changed");
    dialog->show();
    // Comes after the connection, so that the change of selection turns the notebook and fills in
    // the description.
    dialog->select(page == PREFERENCES_COPYING ? "1" : "0"); // as the menus have it
}
