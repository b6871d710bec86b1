/*
 * Offers the encodings that iconv can convert in one direction, grouped by language, and gives the
 * chosen one as a name for iconv. A static table holds titles, aliases and groups. The first
 * lookup tries the aliases with iconv, stores the first working one per direction in the table and
 * indexes the entries by alias. The widget fills its menu from the stored names, so a lookup has
 * to come before the filling. Setting an encoding leads from an alias to the stored name and on to
 * the menu; when the menu gives no name, the locale's charset counts.
 */
#include "widgets/charmap_selector.h"

#include "base/text.h"
#include "widgets/grouped_menu.h"

#include <glib/gi18n-lib.h>

#include <unordered_map>

// ---- The encodings

namespace
{
// The values are indices into language_groups, so both lists must keep the same order and length:
// CHINESE is 3, and language_groups[3] is "Chinese".
enum LanguageGroup {
    ARABIC,
    BALTIC,
    CENTRAL_EUROPEAN,
    CHINESE,
    CYRILLIC,
    GREEK,
    HEBREW,
    INDIAN,
    JAPANESE,
    KOREAN,
    TURKISH,
    UNICODE,
    VIETNAMESE,
    WESTERN,
    OTHER
};
} // namespace

// N_ only marks the titles for translation; charmap_selector_new translates them when it fills its
// menu.
static const char *const language_groups[] = {
    N_("Arabic"),  N_("Baltic"),  N_("Central European"), N_("Chinese"),  N_("Cyrillic"),
    N_("Greek"),   N_("Hebrew"),  N_("Indian"),           N_("Japanese"), N_("Korean"),
    N_("Turkish"), N_("Unicode"), N_("Vietnamese"),       N_("Western"),  N_("Other")};

namespace
{
// The pointers in name lead into the strings of aliases, and the index by name points at whole
// entries. So neither the aliases nor the table may grow or move once encodings_by_name has run.
struct Encoding {
    const char *title;
    std::vector<std::string> aliases; // names for iconv; the first one that it knows counts
    LanguageGroup group;
    bool is_important = false;
    // The two directions are tried separately and may settle on different aliases, or only one of
    // them may work.
    const char *name[2] = {}; // by direction; null when there is no conversion
};
} // namespace

// Not const, since encodings_by_name adds aliases and fills in the names, which are null until
// then. An entry needs at least one alias, and their order is the order of trial: "x-mac-ce" comes
// before "MAC-CENTRALEUROPE".
static std::vector<Encoding> encodings = {
    {N_("Arabic (IBM-864)"), {"IBM864"}, ARABIC},
    {N_("Arabic (IBM-864-I)"), {"IBM864i"}, ARABIC},
    {N_("Arabic (ISO-8859-6)"), {"ISO-8859-6"}, ARABIC},
    {N_("Arabic (ISO-8859-6-E)"), {"ISO-8859-6-E"}, ARABIC},
    {N_("Arabic (ISO-8859-6-I)"), {"ISO-8859-6-I"}, ARABIC},
    {N_("Arabic (MacArabic)"), {"x-mac-arabic"}, ARABIC},
    {N_("Arabic (Windows-1256)"), {"windows-1256"}, ARABIC},
    {N_("Armenian (ARMSCII-8)"), {"armscii-8"}, OTHER},
    {N_("Baltic (ISO-8859-13)"), {"ISO-8859-13"}, BALTIC},
    {N_("Baltic (ISO-8859-4)"), {"ISO-8859-4"}, BALTIC},
    {N_("Baltic (Windows-1257)"), {"windows-1257"}, BALTIC},
    {N_("Celtic (ISO-8859-14)"), {"ISO-8859-14"}, OTHER},
    {N_("Central European (IBM-852)"), {"IBM852"}, CENTRAL_EUROPEAN},
    {N_("Central European (ISO-8859-2)"), {"ISO-8859-2"}, CENTRAL_EUROPEAN},
    {N_("Central European (MacCE)"), {"x-mac-ce", "MAC-CENTRALEUROPE"}, CENTRAL_EUROPEAN},
    {N_("Central European (Windows-1250)"), {"windows-1250"}, CENTRAL_EUROPEAN},
    {N_("Chinese Simplified (GB18030)"), {"gb18030"}, CHINESE},
    {N_("Chinese Simplified (GB2312)"), {"GB2312"}, CHINESE},
    {N_("Chinese Simplified (GBK)"), {"x-gbk", "GBK"}, CHINESE},
    {N_("Chinese Simplified (HZ)"), {"HZ-GB-2312"}, CHINESE},
    {N_("Chinese Simplified (Windows-936)"), {"windows-936"}, CHINESE},
    {N_("Chinese Traditional (Big5)"), {"Big5"}, CHINESE},
    {N_("Chinese Traditional (Big5-HKSCS)"), {"Big5-HKSCS"}, CHINESE},
    {N_("Chinese Traditional (EUC-TW)"), {"x-euc-tw", "EUC-TW"}, CHINESE},
    {N_("Croatian (MacCroatian)"), {"x-mac-croatian"}, CENTRAL_EUROPEAN},
    {N_("Cyrillic (IBM-855)"), {"IBM855"}, CYRILLIC},
    {N_("Cyrillic (ISO-8859-5)"), {"ISO-8859-5"}, CYRILLIC},
    {N_("Cyrillic (ISO-IR-111)"), {"ISO-IR-111"}, CYRILLIC},
    {N_("Cyrillic (KOI8-R)"), {"KOI8-R"}, CYRILLIC},
    {N_("Cyrillic (MacCyrillic)"), {"x-mac-cyrillic", "MAC-CYRILLIC"}, CYRILLIC},
    {N_("Cyrillic (Windows-1251)"), {"windows-1251"}, CYRILLIC},
    {N_("Russian (CP-866)"), {"IBM866"}, CYRILLIC},
    {N_("Ukrainian (KOI8-U)"), {"KOI8-U"}, CYRILLIC},
    {N_("Ukrainian (MacUkrainian)"), {"x-mac-ukrainian", "MAC-UK"}, CYRILLIC},
    {N_("English (ASCII)"), {"ANSI_X3.4-1968", "ASCII"}, WESTERN, true},
    {N_("Farsi (MacFarsi)"), {"x-mac-farsi"}, OTHER},
    {N_("Georgian (GEOSTD8)"), {"geostd8"}, OTHER},
    {N_("Greek (ISO-8859-7)"), {"ISO-8859-7"}, GREEK},
    {N_("Greek (MacGreek)"), {"x-mac-greek"}, GREEK},
    {N_("Greek (Windows-1253)"), {"windows-1253"}, GREEK},
    {N_("Gujarati (MacGujarati)"), {"x-mac-gujarati"}, INDIAN},
    {N_("Gurmukhi (MacGurmukhi)"), {"x-mac-gurmukhi"}, INDIAN},
    {N_("Hebrew (IBM-862)"), {"IBM862"}, HEBREW},
    {N_("Hebrew (ISO-8859-8-E)"), {"ISO-8859-8-E"}, HEBREW},
    {N_("Hebrew (ISO-8859-8-I)"), {"ISO-8859-8-I"}, HEBREW},
    {N_("Hebrew (MacHebrew)"), {"x-mac-hebrew"}, HEBREW},
    {N_("Hebrew (Windows-1255)"), {"windows-1255"}, HEBREW},
    {N_("Hindi (MacDevanagari)"), {"x-mac-devanagari"}, INDIAN},
    {N_("Icelandic (MacIcelandic)"), {"x-mac-icelandic", "MAC-IS"}, OTHER},
    {N_("Japanese (EUC-JP)"), {"EUC-JP"}, JAPANESE},
    {N_("Japanese (ISO-2022-JP)"), {"ISO-2022-JP"}, JAPANESE},
    {N_("Japanese (Shift_JIS)"), {"Shift_JIS"}, JAPANESE},
    {N_("Korean (EUC-KR)"), {"EUC-KR"}, KOREAN},
    {N_("Korean (ISO-2022-KR)"), {"ISO-2022-KR"}, KOREAN},
    {N_("Korean (JOHAB)"), {"x-johab", "JOHAB"}, KOREAN},
    {N_("Korean (UHC)"), {"x-windows-949", "UHC"}, KOREAN},
    {N_("Nordic (ISO-8859-10)"), {"ISO-8859-10"}, OTHER},
    {N_("Romanian (MacRomanian)"), {"x-mac-romanian"}, OTHER},
    {N_("Romanian (ISO-8859-16)"), {"ISO-8859-16"}, OTHER},
    {N_("South European (ISO-8859-3)"), {"ISO-8859-3"}, OTHER},
    {N_("Thai (TIS-620)"), {"TIS-620"}, OTHER},
    {N_("Turkish (IBM-857)"), {"IBM857"}, TURKISH},
    {N_("Turkish (ISO-8859-9)"), {"ISO-8859-9"}, TURKISH},
    {N_("Turkish (MacTurkish)"), {"x-mac-turkish"}, TURKISH},
    {N_("Turkish (Windows-1254)"), {"windows-1254"}, TURKISH},
    {N_("Unicode (UTF-7)"), {"UTF-7"}, UNICODE},
    {N_("Unicode (UTF-8)"), {"UTF-8"}, UNICODE, true},
    {N_("Unicode (UTF-16BE)"), {"UTF-16BE"}, UNICODE},
    {N_("Unicode (UTF-16LE)"), {"UTF-16LE"}, UNICODE},
    {N_("Unicode (UTF-32BE)"), {"UTF-32BE"}, UNICODE},
    {N_("Unicode (UTF-32LE)"), {"UTF-32LE"}, UNICODE},
    {N_("User Defined"), {"x-user-defined"}, OTHER},
    {N_("Vietnamese (TCVN)"), {"x-viet-tcvn5712", "TCVN5712-1"}, VIETNAMESE},
    {N_("Vietnamese (VISCII)"), {"VISCII"}, VIETNAMESE},
    {N_("Vietnamese (VPS)"), {"x-viet-vps"}, VIETNAMESE},
    {N_("Vietnamese (Windows-1258)"), {"windows-1258"}, VIETNAMESE},
    {N_("Visual Hebrew (ISO-8859-8)"), {"ISO-8859-8"}, HEBREW},
    {N_("Western (IBM-850)"), {"IBM850"}, WESTERN},
    {N_("Western (ISO-8859-1)"), {"ISO-8859-1"}, WESTERN, true},
    {N_("Western (ISO-8859-15)"), {"ISO-8859-15"}, WESTERN},
    {N_("Western (MacRoman)"), {"x-mac-roman", "MACINTOSH"}, WESTERN},
    {N_("Western (Windows-1252)"), {"windows-1252"}, WESTERN},
    {N_("T61.8bit"), {"T61.8bit", "T.61-8BIT"}, OTHER},
    {N_("x-imap4-modified-utf7"), {"x-imap4-modified-utf7"}, UNICODE},
    {N_("x-u-escaped"), {"x-u-escaped"}, OTHER},
};

// Opens a converter only to learn whether iconv knows the pair. The target comes first, as in
// g_iconv_open.
static bool can_convert(const char *to, const char *from)
{
    const GIConv converter = g_iconv_open(to, from);
    // Failure is -1 cast to the pointer type, not null, and such a value must not be closed.
    if (converter == reinterpret_cast<GIConv>(-1))
        return false;
    g_iconv_close(converter);
    return true;
}

using EncodingsByName = std::unordered_map<std::string, const Encoding *, AsciiCaseHash, AsciiCaseEqual>;

// Asks the system once for what it can convert.
static const EncodingsByName &encodings_by_name()
{
    // The lambda runs at the first call only and changes the table on the way; later calls just
    // return the finished index.
    static const EncodingsByName by_name = [] {
        EncodingsByName by_name;
        for (Encoding &encoding : encodings) {
            // A lone name with "ISO-" gets two more spellings: "ISO-8859-6" is also entered as
            // "ISO8859-6" and "ISO_8859-6". The first name is copied because push_back may move
            // the strings while it is still needed.
            if (const std::string first = encoding.aliases[0];
                encoding.aliases.size() == 1 && first.starts_with("ISO-"))
                for (const char *iso : {"ISO", "ISO_"})
                    encoding.aliases.push_back(iso + first.substr(4));
            // Comes after the spellings were added, because the c_str() pointers kept below could
            // dangle after another push_back.
            for (const std::string &alias : encoding.aliases) {
                // A name that is already set is left alone, so the earliest alias that works wins.
                if (!encoding.name[CHARMAP_SELECTOR_TO_UTF8] && can_convert("UTF-8", alias.c_str()))
                    encoding.name[CHARMAP_SELECTOR_TO_UTF8] = alias.c_str();
                if (!encoding.name[CHARMAP_SELECTOR_FROM_UTF8] && can_convert(alias.c_str(), "UTF-8"))
                    encoding.name[CHARMAP_SELECTOR_FROM_UTF8] = alias.c_str();
                // Indexed even when iconv can't convert it: its title can still be looked up,
                // while its name stays null.
                by_name[alias] = &encoding;
            }
        }
        return by_name;
    }();
    return by_name;
}

// The name must not be null, since the lookup makes a string of it; both callers check that first.
static const Encoding *find_encoding(const char *name)
{
    const auto found = encodings_by_name().find(name);
    return found == encodings_by_name().end() ? nullptr : found->second;
}

const char *charmap_selector_get_encoding_name(const char *encoding)
{
    g_return_val_if_fail(encoding != nullptr, nullptr);
    const Encoding *found = find_encoding(encoding);
    return found ? _(found->title) : nullptr;
}

// The string belongs to GLib and must not be freed. The return value of g_get_charset, whether the
// charset is UTF-8, isn't needed.
static const char *locale_encoding()
{
    const char *charset;
    g_get_charset(&charset);
    return charset;
}

// ---- The widget

static void changed(CharmapSelector *cs)
{
    // Sends the encoding in effect, so that listeners get the locale's charset rather than null
    // when the menu gives no name.
    g_signal_emit_by_name(cs, "charmap_changed", charmap_selector_get_encoding(cs));
}

// Passes the focus on to the menu inside the box; true tells GTK that the mnemonic has been dealt
// with.
static gboolean mnemonic_activate(GtkWidget *widget, gboolean)
{
    gtk_widget_grab_focus(GTK_WIDGET(reinterpret_cast<CharmapSelector *>(widget)->encodings));
    return true;
}

GType charmap_selector_get_type()
{
    static const GType type = object_class_register<CharmapSelector, CharmapSelectorFields, CharmapSelectorClass>(
        "CharmapSelector", GTK_TYPE_BOX, [](CharmapSelectorClass *klass) {
            GTK_WIDGET_CLASS(klass)->mnemonic_activate = mnemonic_activate;
            // As a G_TYPE_POINTER argument the string is neither copied nor freed by the signal.
            g_signal_new("charmap_changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                         G_TYPE_NONE, 1, G_TYPE_POINTER);
        });
    return type;
}

GtkWidget *charmap_selector_new(CharmapDirection test)
{
    auto *cs = static_cast<CharmapSelector *>(g_object_new(charmap_selector_get_type(), nullptr));
    cs->test = test;
    GtkWidget *option_menu = quadrel_option_menu_new();
    cs->encodings = reinterpret_cast<QuadrelOptionMenu *>(option_menu);
    gtk_box_pack_start(GTK_BOX(cs), option_menu, true, true, 0);

    // This lookup also fills in the names that the loop below reads; without it the first selector
    // made would list no encodings. A locale with "ANSI_X3.4-1968" is shown under the title
    // "English (ASCII)", an unknown one under its raw name.
    const char *own = locale_encoding(), *own_title = charmap_selector_get_encoding_name(own);
    std::vector<const char *> groups;
    for (const char *group : language_groups)
        groups.push_back(_(group));
    std::vector<GroupedName> names;
    // Entries without a conversion in this direction are left out. The others carry their iconv
    // name, by which the selector later reads and sets the choice.
    for (const Encoding &encoding : encodings)
        if (const char *name = encoding.name[test])
            names.push_back({_(encoding.title), encoding.group, name, encoding.is_important});
    grouped_menu_fill(cs->encodings, groups, names, std::string(_("Locale: ")) + (own_title ? own_title : own));
    // Connected after the filling, so that building the menu doesn't send "charmap_changed".
    g_signal_connect_swapped(option_menu, "changed", G_CALLBACK(changed), cs);
    gtk_widget_show(option_menu);
    return GTK_WIDGET(cs);
}

const char *charmap_selector_get_encoding(const CharmapSelector *cs)
{
    g_return_val_if_fail(IS_CHARMAP_SELECTOR(cs), nullptr);
    const char *name = grouped_menu_get_name(cs->encodings);
    return name ? name : locale_encoding();
}

bool charmap_selector_set_encoding(CharmapSelector *cs, const char *encoding)
{
    g_return_val_if_fail(IS_CHARMAP_SELECTOR(cs), false);
    g_return_val_if_fail(encoding != nullptr, false);
    const Encoding *found = find_encoding(encoding);
    // The menu knows just the stored name, so an alias is translated first: "ISO_8859-1" finds the
    // entry for "ISO-8859-1", and that entry's name for this direction is sought in the menu. A
    // null name gives false before the menu is touched.
    return found && found->name[cs->test] && grouped_menu_set_name(cs->encodings, found->name[cs->test]);
}
