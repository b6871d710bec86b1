/*
 * Lets a person choose a number format by category and settings, from a list or as a code, and
 * previews it on a value. `current_type` is the category shown, `format` holds the settings that
 * the controls edit, and `spec` is the chosen format, null when the cells differ. The handlers end
 * in `choose`, which keeps the new format and emits "number_format_changed"; calls from the owner
 * set `spec` directly and send no signal. Controls are filled under a `Filling`, since GTK reports
 * such changes like those of a person.
 */
#include "widgets/format_selector.h"

#include "base/text.h"
#include "core/format/format_render.h"
#include "core/format/locale_scope.h"
#include "core/value/date.h"
#include "widgets/compact.h"
#include "widgets/dialog_layout.h"
#include "widgets/text_combo.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <array>

// ---- Categories, by the format families, and which controls they have

namespace
{
// Bits, so that a category can have several: DECIMALS | SEPARATOR | NEGATIVES is 1 + 4 + 8 = 13.
enum Control { DECIMALS = 1, SYMBOL = 2, SEPARATOR = 4, NEGATIVES = 8, CODE = 16, LIST = 32 };
}

static const struct {
    Control control;
    std::vector<const char *> widgets;
} controls[] = {
    {DECIMALS, {"format_decimal_label", "format_number_decimals"}},
    {SYMBOL, {"format_symbol_label", "format_symbol_select"}},
    {SEPARATOR, {"format_separator"}},
    {NEGATIVES, {"format_negatives_box"}},
    {CODE, {"format_code_label", "format_entry"}},
    {LIST, {"format_list_box"}},
};

namespace
{
struct Category {
    const char *name;
    int controls;
    const char *explanation;
};
} // namespace
// Custom comes right after the last family, so that one number serves as format family, index of
// `categories` and row of the menu. -1 is no row.
constexpr int CUSTOM = FMT_SPECIAL + 1, NO_CATEGORY = -1;

// Each entry is placed by its family's number, so the order of these lines doesn't matter. A new
// family needs a line here, or its place holds no valid texts.
static const std::array<Category, CUSTOM + 1> categories = [] {
    std::array<Category, CUSTOM + 1> list;
    list[FMT_GENERAL] = {N_("General"), 0,
                         N_("Numbers show as many digits as there is room for. Texts and dates show as they "
                            "were typed, and results like what they are made of.")};
    list[FMT_NUMBER] = {N_("Number"), DECIMALS | SEPARATOR | NEGATIVES, N_("Numbers with a fixed count of decimals.")};
    list[FMT_CURRENCY] = {N_("Currency"), DECIMALS | SEPARATOR | SYMBOL | NEGATIVES,
                          N_("Amounts of money, with the symbol next to the number.")};
    list[FMT_ACCOUNTING] = {N_("Accounting"), DECIMALS | SYMBOL,
                            N_("Amounts of money for columns: their decimal points stand below each other.")};
    list[FMT_DATE] = {N_("Date"), LIST, N_("Days, and days with a time.")};
    list[FMT_TIME] = {N_("Time"), LIST, N_("Times of day, and durations.")};
    list[FMT_PERCENTAGE] = {N_("Percentage"), DECIMALS, N_("The number times 100, with a percent sign.")};
    list[FMT_FRACTION] = {N_("Fraction"), LIST, N_("The number as a whole and a fraction.")};
    list[FMT_SCIENTIFIC] = {N_("Scientific"), DECIMALS, N_("The number as a power of ten.")};
    list[FMT_TEXT] = {N_("Text"), 0, N_("What is typed stays a text, also when it is a number.")};
    list[FMT_SPECIAL] = {N_("Special"), 0, N_("Formats for special purposes. There are none yet.")};
    list[CUSTOM] = {N_("Custom"), CODE | LIST, N_("Any format, written as a code. The list has codes to begin with.")};
    return list;
}();
// Used for NO_CATEGORY. Without control bits there is nothing to set until a category is chosen.
// It isn't a row of the menu.
static const Category no_category = {nullptr, 0,
                                     N_("The cells have different formats. What you choose is for all of them.")};
constexpr int MOST_DECIMALS = 30;

static const Category &category_shown(const NumberFormatSelector *nfs)
{
    return nfs->current_type == NO_CATEGORY ? no_category : categories[size_t(nfs->current_type)];
}

// A family outside the table counts as Custom, so the result is a valid index of `categories`.
static int category_of(const StyleFormat *format)
{
    return format->family < 0 || format->family >= CUSTOM ? CUSTOM : format->family;
}

const char *number_format_selector_format_classification(const StyleFormat *style_format)
{
    return _(categories[category_of(style_format)].name);
}

// ---- What the functions below share

static GtkWidget *widget(const NumberFormatSelector *nfs, const char *id)
{
    return layout_widget(nfs->gui.get(), id);
}

static GtkTreeView *list(const NumberFormatSelector *nfs, const char *id)
{
    return GTK_TREE_VIEW(widget(nfs, id));
}

namespace
{
// While this lives, the program fills the controls; nobody chooses.
class Filling {
public:
    // The former value is kept and put back, so one Filling may live within another.
    explicit Filling(NumberFormatSelector *nfs) : nfs(nfs), before(std::exchange(nfs->updating, true)) {}
    ~Filling() { nfs->updating = before; }

private:
    NumberFormatSelector *nfs;
    const bool before;
};

// While this lives, separators and the lists of formats are those of the selector's locale; texts stay in the user's
// language.
class SelectorLocale {
public:
    // Does nothing when the selector has no locale of its own. Otherwise `cell_formats` follows
    // that locale for now, so what is read from it has to be used or copied before this object
    // goes.
    explicit SelectorLocale(const NumberFormatSelector *nfs)
    {
        if (!nfs->locale)
            return;
        scope.emplace(nfs->locale->c_str(), LC_CTYPE_MASK | LC_NUMERIC_MASK | LC_MONETARY_MASK | LC_TIME_MASK);
        cell_formats_follow_locale();
    }
    ~SelectorLocale()
    {
        if (!scope)
            return;
        // The user's locale has to be back before the lists follow it; the other way round they
        // would stay with the selector's.
        scope.reset();
        cell_formats_follow_locale();
    }

private:
    std::optional<LocaleScope> scope;
};
} // namespace

// ---- Showing

static const StyleFormat *seen_format(const NumberFormatSelector *nfs)
{
    // General shows a value in the format that the value brings along, if it has one, so that
    // format is what a person sees. Without a `spec` General is taken. The result is borrowed: it
    // may belong to `spec` or to the value.
    const StyleFormat *chosen = nfs->spec ? nfs->spec.get() : style_format_general();
    return style_format_is_general(chosen) && nfs->value && nfs->value->fmt ? nfs->value->fmt : chosen;
}

static void show_preview(NumberFormatSelector *nfs)
{
    auto *preview = GTK_LABEL(widget(nfs, "preview"));
    if (!nfs->value || !nfs->spec) {
        gtk_label_set_text(preview, "");
        return;
    }
    const StyleFormat *format = seen_format(nfs);
    static const QdlDateConventions usual = {};
    StyleColor *section_color = nullptr;
    std::string text =
        format_value(format, nfs->value.get(), &section_color, -1, nfs->date_conv ? nfs->date_conv : &usual);
    const OwnedColor color(section_color);
    // Counted in characters, not bytes, so none is cut in two: of 26 the first 20 stay, followed
    // by " ...".
    if (g_utf8_strlen(text.c_str(), -1) > 25)
        text = text.substr(0, size_t(g_utf8_offset_to_pointer(text.c_str(), 20) - text.c_str())) + " ...";

    // Black is set expressly, or the label would keep the colour of the text before.
    const RGB16 rgb = color ? color->color : gs_black;
    const Owned<PangoAttrList, pango_attr_list_unref> attributes(pango_attr_list_new());
    pango_attr_list_insert(attributes.get(), pango_attr_foreground_new(rgb.red, rgb.green, rgb.blue));
    gtk_label_set_attributes(preview, attributes.get());
    gtk_label_set_text(preview, text.c_str());
}

static void show_code(NumberFormatSelector *nfs)
{
    // Keeps `code_typed` from taking this for typing. The code is written as the selector's locale
    // has it, and `code_typed` turns it back.
    const Filling filling(nfs);
    const SelectorLocale locale(nfs);
    gtk_entry_set_text(GTK_ENTRY(widget(nfs, "format_entry")),
                       nfs->spec ? style_format_as_XL(nfs->spec.get(), true).c_str() : "");
}

enum { LIST_TEXT, LIST_CODE };

// Lists the codes of the shown family, or for Custom those from General to Scientific in a row.
// LIST_TEXT is the code as the locale writes it; LIST_CODE is the stored one, by which the current
// format is found and a row is chosen. This has to run within the Filling of `show_category`, so
// that clearing the list and marking a row choose nothing.
static void fill_formats(NumberFormatSelector *nfs)
{
    const SelectorLocale locale(nfs);
    auto *rows = GTK_LIST_STORE(gtk_tree_view_get_model(list(nfs, "format_list")));
    gtk_list_store_clear(rows);
    const bool all = nfs->current_type == CUSTOM;
    int row = 0, match = -1;
    for (int family = all ? FMT_GENERAL : nfs->current_type; family <= (all ? FMT_SCIENTIFIC : nfs->current_type);
         ++family)
        for (const std::string &code : cell_formats(FormatFamily(family))) {
            gtk_list_store_insert_with_values(rows, nullptr, -1, LIST_TEXT,
                                              style_format_str_as_XL(code.c_str(), true).c_str(), LIST_CODE,
                                              code.c_str(), -1);
            if (nfs->spec && code == nfs->spec->format)
                match = row;
            ++row;
        }
    tree_view_select_row(list(nfs, "format_list"), match);
}

// "3210" with the decimals, in the four ways of showing that it is below zero.
static void fill_negatives(NumberFormatSelector *nfs)
{
    // The place of a line here is both its row in the list and the value of `negative_fmt`.
    static const struct {
        const char *before, *after, *color;
    } styles[] = {{"-", "", nullptr}, {"", "", "red"}, {"(", ")", nullptr}, {"(", ")", "red"}};
    const int decimals = nfs->format.num_decimals;
    std::string number;
    {
        // The locale counts for the separators alone: it ends with this block, before the
        // currency's sign is added.
        const SelectorLocale locale(nfs);
        number = "3" + (nfs->format.thousands_sep ? format_get_thousand() : "") + "210";
        // Takes as many digits from the end as there are decimals: for 2 it starts at 28 and gets
        // "21", which makes "3,210.21" with a comma and a point as separators. More than
        // MOST_DECIMALS would wrap the unsigned difference and make `substr` throw, so
        // `take_characteristics` limits the count.
        if (decimals > 0)
            number += format_get_decimal() +
                      std::string("098765432109876543210987654321").substr(size_t(MOST_DECIMALS - decimals));
    }
    if (nfs->current_type == FMT_CURRENCY) {
        const CurrencySign currency = currency_sign(nfs->format.currency_symbol_index);
        const char *space = currency.has_space ? " " : "";
        number = currency.precedes ? currency.shown + space + number : number + space + currency.shown;
    }
    auto *rows = GTK_LIST_STORE(gtk_tree_view_get_model(list(nfs, "format_negatives")));
    gtk_list_store_clear(rows);
    for (const auto &style : styles)
        gtk_list_store_insert_with_values(rows, nullptr, -1, 0, (style.before + number + style.after).c_str(), 1,
                                          style.color, -1);
    tree_view_select_row(list(nfs, "format_negatives"), nfs->format.negative_fmt);
}

// Brings the controls in line with a category and with the settings in `format`, which have to be
// there before the call; it chooses nothing. `current_type` is set first, because
// `category_shown`, `fill_negatives` and `fill_formats` read it.
static void show_category(NumberFormatSelector *nfs, int type)
{
    const Filling filling(nfs);
    nfs->current_type = type;
    tree_view_select_row(list(nfs, "format_menu"), type);
    const Category &category = category_shown(nfs);
    gtk_label_set_text(GTK_LABEL(widget(nfs, "format_explanation")), _(category.explanation));
    for (const auto &[control, ids] : controls)
        for (const char *id : ids)
            gtk_widget_set_visible(widget(nfs, id), category.controls & control);

    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(widget(nfs, "format_separator")), nfs->format.thousands_sep);
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(widget(nfs, "format_number_decimals")), nfs->format.num_decimals);
    ov_combo_text_set_text(reinterpret_cast<OvComboText *>(widget(nfs, "format_symbol_select")),
                           _(currency_symbols[nfs->format.currency_symbol_index].description), OV_COMBO_TEXT_FROM_TOP);
    if (category.controls & NEGATIVES)
        fill_negatives(nfs);
    if (category.controls & LIST)
        fill_formats(nfs);
}

// As much room as the category that needs most, so that the dialog stays as it is when another one is chosen.
static void reserve_room(NumberFormatSelector *nfs)
{
    GtkTreeView *negatives = list(nfs, "format_negatives");
    const int type = nfs->current_type;
    show_category(nfs, FMT_CURRENCY);
    gtk_widget_set_size_request(GTK_WIDGET(negatives), -1, 4 * tree_view_row_height(negatives));
    GtkWidget *box = widget(nfs, "number_box");
    GtkRequisition least, size;
    // An earlier request has to go first: it would be measured along, and the room could never
    // shrink.
    gtk_widget_set_size_request(box, -1, -1);
    gtk_widget_get_preferred_size(box, &least, &size);
    gtk_widget_set_size_request(box, size.width, least.height); // on a small screen the lists scroll
    show_category(nfs, type);
}

// ---- Choosing

static void choose(NumberFormatSelector *nfs, OwnedFormat format, bool typed = false)
{
    // A code that makes no format, or the format that is chosen already, changes nothing and sends
    // no signal. After `number_format_selector_show_none` there is no chosen one, so any format is
    // a change.
    if (!format || (nfs->spec && style_format_equal(format.get(), nfs->spec.get())))
        return;
    const auto kept = Ref<NumberFormatSelector>::share(nfs); // whoever is told may destroy the selector
    nfs->spec = std::move(format);
    // Typed code is left alone: writing it back would disturb the cursor and change what is still
    // being written.
    if (!typed)
        show_code(nfs);
    show_preview(nfs);
    // A copy, because a handler may set another format and so release the one in `spec`.
    const std::string code = nfs->spec->format;
    g_signal_emit_by_name(nfs, "number_format_changed", code.c_str());
}

// Of the family in whose list the selector's locale has the code.
static OwnedFormat format_there(const NumberFormatSelector *nfs, const char *code)
{
    // Expects the stored spelling of the code, not that of the locale, hence the column LIST_CODE
    // and the conversion in `code_typed`.
    const SelectorLocale locale(nfs);
    return OwnedFormat(style_format_new_XL(code, false));
}

// The currency of the first amount in the user's own list. An index of 0 becomes 1.
static int home_currency()
{
    const OwnedFormat amount(style_format_new_XL(cell_formats(FMT_CURRENCY)[0].c_str(), false));
    return std::max(amount->family_info.currency_symbol_index, 1);
}

// A category that is chosen next begins with them: an amount in francs keeps its francs.
static void take_characteristics(NumberFormatSelector *nfs)
{
    // Reads `spec` and the value, so both have to be set before. A percentage with 1 decimal hands
    // on that 1, and an amount chosen next gets the home currency.
    const StyleFormat *format = seen_format(nfs);
    nfs->format = format->family_info;
    nfs->format.num_decimals = std::min(nfs->format.num_decimals, MOST_DECIMALS); // a fraction may have more digits
    if (format->family != FMT_CURRENCY && format->family != FMT_ACCOUNTING)
        nfs->format.currency_symbol_index = home_currency();
}

// Needs a category that is a format family. Custom and NO_CATEGORY have none of the controls that
// lead here, and `category_chosen` sends Custom another way.
static void choose_by_controls(NumberFormatSelector *nfs)
{
    choose(nfs, OwnedFormat(style_format_build(FormatFamily(nfs->current_type), &nfs->format)));
}

static void format_row_chosen(GtkTreeSelection *selection, NumberFormatSelector *nfs)
{
    GtkTreeModel *model;
    GtkTreeIter iter;
    if (nfs->updating || !gtk_tree_selection_get_selected(selection, &model, &iter))
        return;
    char *code;
    gtk_tree_model_get(model, &iter, LIST_CODE, &code, -1);
    choose(nfs, format_there(nfs, OwnedText(code).get()));
}

// With which format a category begins: the one that is seen, else days and times as the country itself writes them.
static int first_choice(const NumberFormatSelector *nfs, int type)
{
    const std::string seen = seen_format(nfs)->format;
    const SelectorLocale locale(nfs);
    const HomeFormats &home = cell_formats_home();
    const std::vector<std::string> &list = cell_formats(FormatFamily(type));
    for (const std::string &wanted : {seen, type == FMT_DATE ? home.date : type == FMT_TIME ? home.time : ""})
        if (const auto place = std::ranges::find(list, wanted); place != list.end())
            return int(place - list.begin());
    // Neither was in the list, so its first row it is.
    return 0;
}

// Categories without a list get a format built from the settings. In those with a list the current
// format may be marked already, and then it stays. Otherwise a row is selected here, after the
// Filling of `show_category` has ended, so that `format_row_chosen` runs and makes the choice.
// Custom chooses nothing: it begins with the code of the format that is there.
static void category_chosen(GtkTreeSelection *selection, NumberFormatSelector *nfs)
{
    const int type = tree_selection_get_row(selection);
    if (nfs->updating || type < 0 || type == nfs->current_type)
        return;
    if ((type == FMT_CURRENCY || type == FMT_ACCOUNTING) && nfs->format.currency_symbol_index == 0)
        nfs->format.currency_symbol_index = home_currency();
    show_category(nfs, type);
    if (!(categories[type].controls & LIST)) {
        choose_by_controls(nfs);
    } else if (GtkTreeView *formats = list(nfs, "format_list");
               type != CUSTOM && tree_selection_get_row(gtk_tree_view_get_selection(formats)) < 0) {
        tree_view_select_row(formats, first_choice(nfs, type));
    }
}

static void separator_toggled(GtkToggleButton *button, NumberFormatSelector *nfs)
{
    if (nfs->updating)
        return;
    nfs->format.thousands_sep = gtk_toggle_button_get_active(button);
    // The examples of negative numbers contain the separator, so they are written anew. This sets
    // the button again, but under a Filling, so the handler passes over it.
    show_category(nfs, nfs->current_type);
    choose_by_controls(nfs);
}

static void decimals_changed(GtkSpinButton *spin, NumberFormatSelector *nfs)
{
    if (nfs->updating)
        return;
    nfs->format.num_decimals = gtk_spin_button_get_value_as_int(spin);
    show_category(nfs, nfs->current_type);
    choose_by_controls(nfs);
}

static void negative_chosen(GtkTreeSelection *selection, NumberFormatSelector *nfs)
{
    const int row = tree_selection_get_row(selection);
    if (nfs->updating || row < 0)
        return;
    // The examples don't depend on which of them is chosen, so nothing has to be filled again.
    nfs->format.negative_fmt = row;
    choose_by_controls(nfs);
}

// As the list calls it; who types may write its sign or its code: "zł" or "PLN".
static std::optional<int> currency_called(const char *text)
{
    // A description that fits exactly wins at once, even if an earlier row has matched by its sign
    // or code; among those the first stays. "pln" and "PLN" both fold to "[$pln]", which is
    // compared with the folded symbols.
    std::optional<int> found;
    const std::string typed = text_casefold(text), code = text_casefold("[$" + std::string(text) + "]");
    for (int row = 0; currency_symbols[row].symbol; ++row)
        if (!strcmp(_(currency_symbols[row].description), text))
            return row;
        else if (!found && (text_casefold(currency_sign(row).shown) == typed ||
                            text_casefold(currency_symbols[row].symbol) == code))
            found = row;
    return found;
}

static gboolean symbol_chosen(GtkWidget *, const char *text, NumberFormatSelector *nfs)
{
    if (nfs->updating || !*text)
        return false;
    // An unknown text leaves the currency as it was, and `show_category` writes its description
    // back into the combo.
    nfs->format.currency_symbol_index = currency_called(text).value_or(nfs->format.currency_symbol_index);
    show_category(nfs, nfs->current_type);
    choose_by_controls(nfs);
    return true;
}

static void code_typed(GtkEntry *entry, NumberFormatSelector *nfs)
{
    if (nfs->updating)
        return;
    std::string code;
    {
        const SelectorLocale locale(nfs);
        code = style_format_delocalize(gtk_entry_get_text(entry));
    }
    // While a code makes no format, `choose` passes over it and the last one that did stays
    // chosen. The category and its list are left as they are during typing.
    choose(nfs, format_there(nfs, code.c_str()), true);
}

// ---- The widget

static void make_list(GtkTreeView *view, GtkListStore *store, int color_column)
{
    // Gives up the reference from the store's creation at the end; the view holds its own.
    const Ref rows(store);
    gtk_tree_view_set_model(view, GTK_TREE_MODEL(store));
    GtkCellRenderer *renderer = gtk_cell_renderer_text_new();
    GtkTreeViewColumn *column = gtk_tree_view_column_new_with_attributes(nullptr, renderer, "text", 0, nullptr);
    if (color_column >= 0)
        gtk_tree_view_column_add_attribute(column, renderer, "foreground", color_column);
    gtk_tree_view_append_column(view, column);
    tree_view_enters(view);
}

// Those that people know by their sign come first.
static bool comes_first(const std::string &description)
{
    return g_utf8_strlen(description.c_str(), -1) == 1 || description.starts_with("€");
}

static void fill_symbols(OvComboText *combo)
{
    std::vector<std::string> descriptions;
    for (const CurrencySymbol *currency = currency_symbols; currency->symbol; ++currency)
        descriptions.push_back(_(currency->description));
    // Sorting parts the rows of the combo from the indices of `currency_symbols`. So a choice
    // comes back as a text, which `currency_called` looks up.
    std::ranges::sort(descriptions, [](const std::string &a, const std::string &b) {
        return comes_first(a) != comes_first(b) ? comes_first(a) : a < b;
    });
    for (const std::string &description : descriptions)
        ov_combo_text_add_item(combo, description.c_str());
    gtk_entry_set_width_chars(GTK_ENTRY(ov_combo_text_get_entry(combo)), 10);
}

static void constructed(GObject *object)
{
    object_parent_class<NumberFormatSelector, GObjectClass>()->constructed(object);
    auto *nfs = reinterpret_cast<NumberFormatSelector *>(object);
    // The format and its settings are set before the layout is loaded, so they are valid even if
    // that fails; the setters refuse to run then.
    nfs->spec.reset(style_format_ref(style_format_general()));
    take_characteristics(nfs);
    nfs->gui = qdl_glade_xml_new(nullptr, "format-selector.ui", nullptr, nullptr);
    if (!nfs->gui)
        return;
    layout_take(nfs->gui.get(), "number_box", GTK_BOX(nfs));

    make_list(list(nfs, "format_menu"), gtk_list_store_new(1, G_TYPE_STRING), -1);
    make_list(list(nfs, "format_negatives"), gtk_list_store_new(2, G_TYPE_STRING, G_TYPE_STRING), 1);
    make_list(list(nfs, "format_list"), gtk_list_store_new(2, G_TYPE_STRING, G_TYPE_STRING), -1);
    auto *menu = GTK_LIST_STORE(gtk_tree_view_get_model(list(nfs, "format_menu")));
    for (const auto &category : categories)
        gtk_list_store_insert_with_values(menu, nullptr, -1, 0, _(category.name), -1);
    fill_symbols(reinterpret_cast<OvComboText *>(widget(nfs, "format_symbol_select")));
    widget_add_css(widget(nfs, "preview"), "label { background: white; padding: 6px; }"); // as in the sheet
    // Left to `number_format_selector_set_value` to show, once there is a value to preview.
    gtk_widget_set_no_show_all(widget(nfs, "preview_box"), true);
    for (const auto &[control, ids] : controls) // whoever shows a dialog shows all that is in it
        for (const char *id : ids)
            gtk_widget_set_no_show_all(widget(nfs, id), true);
    // Filled and measured before the handlers are connected, so creating a selector chooses
    // nothing.
    show_category(nfs, category_of(nfs->spec.get()));
    show_code(nfs);
    reserve_room(nfs);

    // A list reports a choice through its selection, not through the view. The connections end
    // with the selector.
    const auto connect = [&](const char *id, const char *signal, GCallback handler) {
        GtkWidget *source = widget(nfs, id);
        void *object =
            GTK_IS_TREE_VIEW(source) ? static_cast<void *>(gtk_tree_view_get_selection(GTK_TREE_VIEW(source))) : source;
        g_signal_connect_object(object, signal, handler, nfs, GConnectFlags(0));
    };
    connect("format_menu", "changed", G_CALLBACK(category_chosen));
    connect("format_list", "changed", G_CALLBACK(format_row_chosen));
    connect("format_negatives", "changed", G_CALLBACK(negative_chosen));
    connect("format_number_decimals", "value-changed", G_CALLBACK(decimals_changed));
    connect("format_separator", "toggled", G_CALLBACK(separator_toggled));
    connect("format_symbol_select", "entry_changed", G_CALLBACK(symbol_chosen));
    connect("format_entry", "changed", G_CALLBACK(code_typed));
}

GType number_format_selector_get_type()
{
    static const GType type =
        object_class_register<NumberFormatSelector, NumberFormatSelectorFields, NumberFormatSelectorClass>(
            "NumberFormatSelector", GTK_TYPE_BOX, [](NumberFormatSelectorClass *klass) {
                G_OBJECT_CLASS(klass)->constructed = constructed;
                // The argument is the format's code, a bare pointer to a string of `choose`: it is
                // valid while the handlers run, and who needs it longer copies it.
                g_signal_new("number_format_changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                             nullptr, G_TYPE_NONE, 1, G_TYPE_POINTER);
            });
    return type;
}

GtkWidget *number_format_selector_new()
{
    return static_cast<GtkWidget *>(g_object_new(number_format_selector_get_type(), nullptr));
}

void number_format_selector_set_style_format(NumberFormatSelector *nfs, StyleFormat *style_format)
{
    g_return_if_fail(IS_NUMBER_FORMAT_SELECTOR(nfs) && nfs->gui);
    g_return_if_fail(style_format != nullptr);
    // Takes a reference of its own and goes past `choose`, so no signal is sent. The order counts:
    // the settings come from `spec`, and `show_category` shows them.
    nfs->spec.reset(style_format_ref(style_format));
    take_characteristics(nfs);
    show_category(nfs, category_of(style_format));
    show_code(nfs);
    show_preview(nfs);
}

void number_format_selector_show_none(NumberFormatSelector *nfs)
{
    g_return_if_fail(IS_NUMBER_FORMAT_SELECTOR(nfs) && nfs->gui);
    // The settings still come from General or from the value's own format, so a category that is
    // chosen next has something to begin with.
    nfs->spec = nullptr;
    take_characteristics(nfs);
    show_category(nfs, NO_CATEGORY);
    show_code(nfs);
    show_preview(nfs);
}

void number_format_selector_set_focus(NumberFormatSelector *nfs)
{
    g_return_if_fail(IS_NUMBER_FORMAT_SELECTOR(nfs) && nfs->gui);
    gtk_widget_grab_focus(widget(nfs, "format_menu"));
}

void number_format_selector_set_value(NumberFormatSelector *nfs, const Value *value)
{
    g_return_if_fail(IS_NUMBER_FORMAT_SELECTOR(nfs) && nfs->gui);
    g_return_if_fail(value != nullptr);
    nfs->value.reset(value_dup(value));
    // With General chosen, the settings depend on the value's own format, so they are taken anew.
    // The box has to be visible before `reserve_room`, or its height wouldn't be counted.
    take_characteristics(nfs);
    gtk_widget_show(widget(nfs, "preview_box"));
    reserve_room(nfs);
    show_preview(nfs);
}

void number_format_selector_set_date_conv(NumberFormatSelector *nfs, const QdlDateConventions *date_conv)
{
    g_return_if_fail(IS_NUMBER_FORMAT_SELECTOR(nfs) && nfs->gui);
    g_return_if_fail(date_conv != nullptr);
    // Kept as a pointer, not copied: the conventions have to live as long as the selector uses
    // them.
    nfs->date_conv = date_conv;
    show_preview(nfs);
}

void number_format_selector_set_locale(NumberFormatSelector *nfs, const char *locale)
{
    g_return_if_fail(IS_NUMBER_FORMAT_SELECTOR(nfs) && nfs->gui);
    // Null and an empty text both mean the user's own locale. The chosen format stays; what
    // differs is how separators, lists and its code are written, so these are filled again.
    nfs->locale = locale && *locale ? std::optional<std::string>(locale) : std::nullopt;
    show_category(nfs, nfs->current_type);
    show_code(nfs);
}
