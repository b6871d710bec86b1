/*
 * Offers the installed locales in a menu grouped by region, next to an entry for the one the
 * program runs in. A fixed table of titles is the source: the locale names are cut out of it once,
 * checked against the system and kept in a map that menu, lookups and setter share. The widget is
 * a box around an option menu, whose "changed" it passes on as "locale_changed" with the name now
 * in force. When the menu gives no name, the name comes from the process's own locale.
 */
#include "widgets/locale_selector.h"

#include "base/text.h"
#include "core/format/locale_scope.h"
#include "widgets/grouped_menu.h"

#include <glib/gi18n-lib.h>

#include <clocale>
#include <unordered_map>

// ---- The locales

namespace
{
// The values are positions in region_groups, so both must keep the same order. A group added in
// one place only would put regions under the wrong heading.
enum RegionGroup {
    WESTERN_EUROPE,
    EASTERN_EUROPE,
    NORTH_AMERICA,
    SOUTH_CENTRAL_AMERICA,
    ASIA,
    AFRICA,
    AUSTRALIA,
    OTHER
};
} // namespace

// These are only marked for translation here; the widget translates them when it builds its menu.
static const char *const region_groups[] = {
    N_("Western Europe"), N_("Eastern Europe"), N_("North America"), N_("South & Central America"),
    N_("Asia"),           N_("Africa"),         N_("Australia"),     N_("Other")};

// The locale's name is cut out of the title, so a new entry must end with the name in round
// brackets and nothing after them. The table is static because the map keeps pointers to its
// entries.
static const struct Region {
    const char *title; // ends with the locale's name
    RegionGroup group;
} regions[] = {
    {N_("France/Breton (br_FR)"), WESTERN_EUROPE},
    {N_("Spain/Catalan (ca_ES)"), WESTERN_EUROPE},
    {N_("Great Britain/Welsh (cy_GB)"), WESTERN_EUROPE},
    {N_("Denmark (da_DK)"), WESTERN_EUROPE},
    {N_("Austria (de_AT)"), WESTERN_EUROPE},
    {N_("Belgium/German (de_BE)"), WESTERN_EUROPE},
    {N_("Switzerland/German (de_CH)"), WESTERN_EUROPE},
    {N_("Germany (de_DE)"), WESTERN_EUROPE},
    {N_("Luxembourg/German (de_LU)"), WESTERN_EUROPE},
    {N_("Greece (el_GR)"), WESTERN_EUROPE},
    {N_("Great Britain (en_GB)"), WESTERN_EUROPE},
    {N_("Ireland (en_IE)"), WESTERN_EUROPE},
    {N_("Spain (es_ES)"), WESTERN_EUROPE},
    {N_("Spain/Basque (eu_ES)"), WESTERN_EUROPE},
    {N_("Finland/Finnish (fi_FI)"), WESTERN_EUROPE},
    {N_("Faroe Islands (fo_FO)"), WESTERN_EUROPE},
    {N_("Belgium/French (fr_BE)"), WESTERN_EUROPE},
    {N_("Switzerland/French (fr_CH)"), WESTERN_EUROPE},
    {N_("France (fr_FR)"), WESTERN_EUROPE},
    {N_("Ireland/Gaelic (ga_IE)"), WESTERN_EUROPE},
    {N_("Great Britain/Scottish Gaelic (gd_GB)"), WESTERN_EUROPE},
    {N_("Spain/Galician (gl_ES)"), WESTERN_EUROPE},
    {N_("Great Britain/Manx Gaelic (gv_GB)"), WESTERN_EUROPE},
    {N_("Iceland (is_IS)"), WESTERN_EUROPE},
    {N_("Switzerland/Italian (it_CH)"), WESTERN_EUROPE},
    {N_("Italy (it_IT)"), WESTERN_EUROPE},
    {N_("Greenland (kl_GL)"), WESTERN_EUROPE},
    {N_("Great Britain/Cornish (kw_GB)"), WESTERN_EUROPE},
    {N_("Malta (mt_MT)"), WESTERN_EUROPE},
    {N_("Belgium/Flemish (nl_BE)"), WESTERN_EUROPE},
    {N_("The Netherlands (nl_NL)"), WESTERN_EUROPE},
    {N_("Norway/Nynorsk (nn_NO)"), WESTERN_EUROPE},
    {N_("Norway/Bokmal (no_NO)"), WESTERN_EUROPE},
    {N_("France/Occitan (oc_FR)"), WESTERN_EUROPE},
    {N_("Portugal (pt_PT)"), WESTERN_EUROPE},
    {N_("Norway/Saami (se_NO)"), WESTERN_EUROPE},
    {N_("Finland/Swedish (sv_FI)"), WESTERN_EUROPE},
    {N_("Sweden (sv_SE)"), WESTERN_EUROPE},
    {N_("Belgium/Walloon (wa_BE)"), WESTERN_EUROPE},
    {N_("Belarus (be_BY)"), EASTERN_EUROPE},
    {N_("Bulgaria (bg_BG)"), EASTERN_EUROPE},
    {N_("Bosnia and Herzegowina (bs_BA)"), EASTERN_EUROPE},
    {N_("Czech Republic (cs_CZ)"), EASTERN_EUROPE},
    {N_("Estonia (et_EE)"), EASTERN_EUROPE},
    {N_("Croatia (hr_HR)"), EASTERN_EUROPE},
    {N_("Hungary (hu_HU)"), EASTERN_EUROPE},
    {N_("Armenia (hy_AM)"), EASTERN_EUROPE},
    {N_("Georgia (ka_GE)"), EASTERN_EUROPE},
    {N_("Lithuania (lt_LT)"), EASTERN_EUROPE},
    {N_("Latvia (lv_LV)"), EASTERN_EUROPE},
    {N_("Macedonia (mk_MK)"), EASTERN_EUROPE},
    {N_("Poland (pl_PL)"), EASTERN_EUROPE},
    {N_("Romania (ro_RO)"), EASTERN_EUROPE},
    {N_("Russia (ru_RU)"), EASTERN_EUROPE},
    {N_("Ukraine/Russian (ru_UA)"), EASTERN_EUROPE},
    {N_("Slovakia (sk_SK)"), EASTERN_EUROPE},
    {N_("Slovenia (sl_SI)"), EASTERN_EUROPE},
    {N_("Albania (sq_AL)"), EASTERN_EUROPE},
    {N_("Yugoslavia (sr_YU)"), EASTERN_EUROPE},
    {N_("Russia/Tatar (tt_RU)"), EASTERN_EUROPE},
    {N_("Ukraine (uk_UA)"), EASTERN_EUROPE},
    {N_("United States/English (C)"), NORTH_AMERICA},
    {N_("Canada/English (en_CA)"), NORTH_AMERICA},
    {N_("United States/English (en_US)"), NORTH_AMERICA},
    {N_("United States/Spanish (es_US)"), NORTH_AMERICA},
    {N_("Canada/French (fr_CA)"), NORTH_AMERICA},
    {N_("United States/Yiddish (yi_US)"), NORTH_AMERICA},
    {N_("Argentina (es_AR)"), SOUTH_CENTRAL_AMERICA},
    {N_("Bolivia (es_BO)"), SOUTH_CENTRAL_AMERICA},
    {N_("Chile (es_CL)"), SOUTH_CENTRAL_AMERICA},
    {N_("Colombia (es_CO)"), SOUTH_CENTRAL_AMERICA},
    {N_("Costa Rica (es_CR)"), SOUTH_CENTRAL_AMERICA},
    {N_("Dominican Republic (es_DO)"), SOUTH_CENTRAL_AMERICA},
    {N_("Ecuador (es_EC)"), SOUTH_CENTRAL_AMERICA},
    {N_("Guatemala (es_GT)"), SOUTH_CENTRAL_AMERICA},
    {N_("Honduras (es_HN)"), SOUTH_CENTRAL_AMERICA},
    {N_("Mexico (es_MX)"), SOUTH_CENTRAL_AMERICA},
    {N_("Nicaragua (es_NI)"), SOUTH_CENTRAL_AMERICA},
    {N_("Panama (es_PA)"), SOUTH_CENTRAL_AMERICA},
    {N_("Peru (es_PE)"), SOUTH_CENTRAL_AMERICA},
    {N_("Puerto Rico (es_PR)"), SOUTH_CENTRAL_AMERICA},
    {N_("Paraguay (es_PY)"), SOUTH_CENTRAL_AMERICA},
    {N_("El Salvador (es_SV)"), SOUTH_CENTRAL_AMERICA},
    {N_("Uruguay (es_UY)"), SOUTH_CENTRAL_AMERICA},
    {N_("Venezuela (es_VE)"), SOUTH_CENTRAL_AMERICA},
    {N_("Brazil (pt_BR)"), SOUTH_CENTRAL_AMERICA},
    {N_("United Arab Emirates (ar_AE)"), ASIA},
    {N_("Bahrain (ar_BH)"), ASIA},
    {N_("India/Arabic (ar_IN)"), ASIA},
    {N_("Iraq (ar_IQ)"), ASIA},
    {N_("Jordan (ar_JO)"), ASIA},
    {N_("Kuwait (ar_KW)"), ASIA},
    {N_("Lebanon (ar_LB)"), ASIA},
    {N_("Oman (ar_OM)"), ASIA},
    {N_("Qatar (ar_QA)"), ASIA},
    {N_("Saudi Arabia (ar_SA)"), ASIA},
    {N_("Syria (ar_SY)"), ASIA},
    {N_("Yemen (ar_YE)"), ASIA},
    {N_("Azerbaijan (az_AZ)"), ASIA},
    {N_("Bangladesh (bn_BD)"), ASIA},
    {N_("India/Bengali (bn_IN)"), ASIA},
    {N_("Hong Kong/English (en_HK)"), ASIA},
    {N_("India/English (en_IN)"), ASIA},
    {N_("Philippines (en_PH)"), ASIA},
    {N_("Singapore/English (en_SG)"), ASIA},
    {N_("Iran (fa_IR)"), ASIA},
    {N_("India/Hindu (hi_IN)"), ASIA},
    {N_("Indonesia (id_ID)"), ASIA},
    {N_("Israel/Hebrew (iw_IL)"), ASIA},
    {N_("Japan (ja_JP)"), ASIA},
    {N_("Korea (ko_KR)"), ASIA},
    {N_("India/Marathi (mr_IN)"), ASIA},
    {N_("Malaysia (ms_MY)"), ASIA},
    {N_("India/Tamil (ta_IN)"), ASIA},
    {N_("India/Telugu (te_IN)"), ASIA},
    {N_("Tajikistan (tg_TJ)"), ASIA},
    {N_("Thailand (th_TH)"), ASIA},
    {N_("Philippines/Tagalog (tl_PH)"), ASIA},
    {N_("Turkey (tr_TR)"), ASIA},
    {N_("Pakistan (ur_PK)"), ASIA},
    {N_("Uzbekistan (uz_UZ)"), ASIA},
    {N_("Vietnam (vi_VN)"), ASIA},
    {N_("China (zh_CN)"), ASIA},
    {N_("Hong Kong/Chinese (zh_HK)"), ASIA},
    {N_("Singapore/Chinese (zh_SG)"), ASIA},
    {N_("Taiwan (zh_TW)"), ASIA},
    {N_("South Africa Afrikaans (af_ZA)"), AFRICA},
    {N_("Ethiopia/Amharic (am_ET)"), AFRICA},
    {N_("Algeria (ar_DZ)"), AFRICA},
    {N_("Egypt (ar_EG)"), AFRICA},
    {N_("Libya (ar_LY)"), AFRICA},
    {N_("Morocco (ar_MA)"), AFRICA},
    {N_("Sudan (ar_SD)"), AFRICA},
    {N_("Tunisia (ar_TN)"), AFRICA},
    {N_("Botswana (en_BW)"), AFRICA},
    {N_("South Africa/English (en_ZA)"), AFRICA},
    {N_("Zimbabwe (en_ZW)"), AFRICA},
    {N_("Eritrea (ti_ER)"), AFRICA},
    {N_("Ethiopia/Tigrinya (ti_ET)"), AFRICA},
    {N_("Australia (en_AU)"), AUSTRALIA},
    {N_("New Zealand (en_NZ)"), AUSTRALIA},
    {N_("New Zealand/Maori (mi_NZ)"), AUSTRALIA},
    {N_("Esperanto (eo_EO)"), OTHER},
    {N_("(i18n)"), OTHER},
    {N_("(iso14651_t1)"), OTHER},
};

namespace
{
// The name is the table's own spelling, which may differ from the key the entry is found under, as
// with "POSIX".
struct Locale {
    const Region *region;
    std::string name;
    bool is_installed;
};
} // namespace

using LocalesByName = std::unordered_map<std::string, Locale, AsciiCaseHash, AsciiCaseEqual>;

// Asks the system once for what it has.
static const LocalesByName &locales_by_name()
{
    // Built at the first call and kept until the program ends. A locale installed later isn't
    // noticed, and pointers to the names in here stay valid because nothing changes the map
    // afterwards.
    static const LocalesByName by_name = [] {
        LocalesByName by_name;
        for (const Region &region : regions) {
            const std::string_view title = region.title;
            // The last bracket counts, and the closing one is left off. In "Denmark (da_DK)" the
            // bracket is at 8, so the name begins at 9 and has 15 - 1 - 9 = 5 characters: "da_DK".
            // This works on the untranslated title, so a translation can't alter the name.
            const size_t begin = title.rfind('(') + 1;
            const std::string name(title.substr(begin, title.size() - 1 - begin));
            by_name[name] = {&region, name, locale_is_installed(name.c_str())};
        }
        // A second key for the same locale. The copied entry is still named "C", which lets the
        // menu leave it out and the setter choose "C" for it. The table must contain "C", or at()
        // throws.
        by_name["POSIX"] = by_name.at("C");
        return by_name;
    }();
    return by_name;
}

const char *locale_selector_get_locale_name(const char *locale)
{
    // The result is the translated title, which the caller must not free. A known locale gets one
    // even if it isn't installed.
    g_return_val_if_fail(locale != nullptr, nullptr);
    const auto found = locales_by_name().find(locale);
    return found == locales_by_name().end() ? nullptr : _(found->second.region->title);
}

static std::string own_title()
{
    // A null argument only asks for the setting and changes nothing.
    const char *messages = setlocale(LC_MESSAGES, nullptr);
    std::string name = messages ? messages : "C";
    // Encoding and modifier are cut off, since the table's names have neither: "de_DE.UTF-8" and
    // "de_DE@euro" both become "de_DE". If neither sign occurs, the search gives npos and the
    // minimum keeps the whole name.
    name.resize(std::min(name.size(), name.find_first_of(".@")));
    if (const char *title = locale_selector_get_locale_name(name.c_str()))
        return title;
    // Only a name that isn't in the table gets here. One of 54 bytes becomes 50 and three dots, 53
    // in all; one of 53 stays whole.
    return name.size() > 53 ? name.substr(0, 50) + "..." : name;
}

// ---- The widget

static void changed(LocaleSelector *ls)
{
    // The text belongs to a temporary string that lives until the emission returns. The signal
    // passes a bare pointer, so a handler that needs the name later must copy it.
    g_signal_emit_by_name(ls, "locale_changed", locale_selector_get_locale(ls).c_str());
}

// The box can't usefully take the focus itself, so a label's mnemonic is led on to the button
// inside. True tells GTK that it has been dealt with.
static gboolean mnemonic_activate(GtkWidget *widget, gboolean)
{
    gtk_widget_grab_focus(GTK_WIDGET(reinterpret_cast<LocaleSelector *>(widget)->locales));
    return true;
}

static void constructed(GObject *object)
{
    // The parent class finishes its own construction before children are packed into the box.
    object_parent_class<LocaleSelector, GObjectClass>()->constructed(object);
    auto *ls = reinterpret_cast<LocaleSelector *>(object);
    GtkWidget *option_menu = quadrel_option_menu_new();
    ls->locales = reinterpret_cast<QuadrelOptionMenu *>(option_menu);
    gtk_box_pack_start(GTK_BOX(ls), option_menu, true, true, 0);

    std::vector<const char *> groups;
    for (const char *group : region_groups)
        groups.push_back(_(group));
    std::vector<GroupedName> names;
    // Comparing key and name drops the "POSIX" entry, which would otherwise show "C" twice. The
    // map has no order of its own, so the names arrive here unsorted. Their pointers lead into the
    // static map and outlive the widget.
    for (const auto &[key, locale] : locales_by_name())
        if (locale.is_installed && key == locale.name)
            names.push_back({_(locale.region->title), locale.region->group, locale.name.c_str(), false});
    // Each name carries its group as a number, so the headings must be passed in the order of
    // region_groups. The extra entry shows the program's own locale by its title, or by its bare
    // name if the table lacks it.
    grouped_menu_fill(ls->locales, groups, names, _("Current Locale: ") + own_title());
    GtkWidget *name = ls->locales->label.get(); // some are long
    // With ellipsis and a natural width of at most one character, a long title no longer widens
    // the dialog; the request below then sets the least width. Calling
    // quadrel_option_menu_set_menu on this button later would replace that request.
    gtk_label_set_ellipsize(GTK_LABEL(name), PANGO_ELLIPSIZE_END);
    gtk_label_set_max_width_chars(GTK_LABEL(name), 1);
    gtk_widget_set_size_request(name, 208, -1);
    // Connected after the menu is filled, so a "changed" sent while filling doesn't reach users of
    // the selector as a choice.
    g_signal_connect_swapped(option_menu, "changed", G_CALLBACK(changed), ls);
    gtk_widget_show(option_menu);
}

GType locale_selector_get_type()
{
    static const GType type = object_class_register<LocaleSelector, LocaleSelectorFields, LocaleSelectorClass>(
        "LocaleSelector", GTK_TYPE_BOX, [](LocaleSelectorClass *klass) {
            G_OBJECT_CLASS(klass)->constructed = constructed;
            GTK_WIDGET_CLASS(klass)->mnemonic_activate = mnemonic_activate;
            // The argument is a plain pointer, so GLib neither copies nor frees the name.
            g_signal_new("locale_changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                         G_TYPE_NONE, 1, G_TYPE_POINTER);
        });
    return type;
}

GtkWidget *locale_selector_new()
{
    return static_cast<GtkWidget *>(g_object_new(locale_selector_get_type(), nullptr));
}

std::string locale_selector_get_locale(const LocaleSelector *ls)
{
    g_return_val_if_fail(IS_LOCALE_SELECTOR(ls), "");
    // A name from the menu wins; null means that the process's own locale is to be used.
    if (const char *name = grouped_menu_get_name(ls->locales))
        return name;
    // This also only asks. The answer is copied at once, because a later setlocale may overwrite
    // the C library's buffer.
    const char *all = setlocale(LC_ALL, nullptr);
    const std::string own = all ? all : "";
    // When the categories differ, glibc lists them separated by semicolons, such as
    // "LC_CTYPE=de_DE.UTF-8;LC_NUMERIC=C", and no single name fits. Otherwise the encoding goes:
    // "de_DE.UTF-8" gives "de_DE". A name without a dot stays whole.
    return own.find(';') != std::string::npos ? "" : own.substr(0, own.find('.'));
}

bool locale_selector_set_locale(LocaleSelector *ls, const char *locale)
{
    g_return_val_if_fail(IS_LOCALE_SELECTOR(ls), false);
    g_return_val_if_fail(locale != nullptr, false);
    // The menu is asked for the table's spelling and not the caller's, so "POSIX" chooses the
    // entry "C". A locale that is known but not installed was never put in the menu.
    const auto found = locales_by_name().find(locale);
    return found != locales_by_name().end() && grouped_menu_set_name(ls->locales, found->second.name.c_str());
}

void locale_selector_set_sensitive(LocaleSelector *ls, bool sensitive)
{
    g_return_if_fail(IS_LOCALE_SELECTOR(ls));
    // Only the button inside is switched; the sensitivity of the box itself stays as it is.
    gtk_widget_set_sensitive(GTK_WIDGET(ls->locales), sensitive);
}
