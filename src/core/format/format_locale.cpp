#include "base/text.h"
#include "core/format/calendar_names.h"
#include "core/format/format.h"
#include "core/format/format_parts.h"
#include "core/format/format_reader.h"
#include "core/format/locale_scope.h"

#include <glib/gi18n-lib.h>

#include <array>
#include <clocale>
#include <cstring>
#include <langinfo.h>

// ---- What the locale says, read when it is first asked for

static struct {
    bool loaded;
    std::string decimal, thousand, thousand_besides, currency;
    bool currency_precedes, currency_space;
} info;

static std::optional<bool> month_first;
static const char *boolean_texts[2];
static unsigned generation;

static std::string converted(const char *text, const char *what, const char *otherwise)
{
    if (!text || !*text)
        return otherwise;
    const OwnedText utf8(g_locale_to_utf8(text, -1, nullptr, nullptr, nullptr));
    if (utf8)
        return utf8.get();
    g_warning("Failed to convert locale's %s \"%s\" to UTF-8.", what, text);
    return otherwise;
}

static void load()
{
    if (info.loaded)
        return;
    info.loaded = true;
    const lconv *locale = localeconv();

    info.decimal = converted(locale->decimal_point, "decimal separator", ".");
    if (g_utf8_strlen(info.decimal.c_str(), -1) != 1)
        g_warning("Decimal separator is not a single character.");

    const char *usual = info.decimal[0] == ',' ? "." : ",";
    info.thousand = converted(locale->mon_thousands_sep, "monetary thousands separator", usual);
    if (g_utf8_strlen(info.thousand.c_str(), -1) != 1)
        g_warning("Monetary thousands separator is not a single character.");
    if (info.thousand == info.decimal) {
        info.thousand = usual;
        g_warning("Monetary thousands separator is the same as the decimal separator; converting '%s' to '%s'",
                  info.decimal.c_str(), info.thousand.c_str());
    }

    // Of the countries with a language, by its Monday, and a currency. The C library gives Portugal the point that many write
    // there, and Austria the blank that few do.
    static constexpr struct {
        const char *monday, *currency, *thousand;
    } others[] = {{"segunda", "EUR", " "}, {"Montag", "EUR", "."}};
    info.thousand_besides.clear();
    for (const auto &[monday, currency, thousand] : others)
        if (!strcmp(nl_langinfo(DAY_2), monday) && format_currency_code() == currency && info.decimal == ",")
            info.thousand_besides = thousand;

    info.currency = converted(locale->currency_symbol, "currency symbol", "$");
    info.currency_precedes = locale->p_cs_precedes != 0;
    const char last = info.currency.size() > 1 ? info.currency.back() : '$'; // "kr1 250" is written nowhere
    info.currency_space =
        locale->p_sep_by_space == 1 || (info.currency_precedes && (last == '.' || g_ascii_isalpha(last)));
}

const std::string &format_get_decimal()
{
    load();
    return info.decimal;
}

const std::string &format_get_thousand()
{
    load();
    return info.thousand;
}

const std::string &format_get_thousand_besides()
{
    load();
    return info.thousand_besides;
}

const std::string &format_get_currency(bool *precedes, bool *space_sep)
{
    load();
    if (precedes)
        *precedes = info.currency_precedes;
    if (space_sep)
        *space_sep = info.currency_space;
    return info.currency;
}

std::string format_currency_code()
{
    return std::string(localeconv()->int_curr_symbol).substr(0, 3); // the fourth character parts it from the number
}

char format_get_arg_sep()
{
    return format_get_decimal()[0] == ',' ? ';' : ',';
}

char format_get_col_sep()
{
    return format_get_decimal()[0] == ',' ? '\\' : ',';
}

const char *format_home_date()
{
    // People write 24.12.2026 wherever German is spoken, also where the C library says otherwise, as for Austria.
    const char *date = nl_langinfo(D_FMT);
    return date && !strcmp(date, "%Y-%m-%d") && !strcmp(nl_langinfo(DAY_1), "Sonntag") ? "%d.%m.%Y" : date;
}

// The first of these letters that strftime would replace by a part of the date, or 0.
static char first_code(const char *format, const char *codes)
{
    while ((format = strchr(format, '%'))) {
        format += 1 + strspn(format + 1, "-_0EO"); // how it is filled up
        if (!*format || strchr(codes, *format))
            return *format;
    }
    return 0;
}

bool format_month_before_day()
{
    if (!month_first) {
        // Where the year comes first, the day or the month does in "3/4": as in dates with names. Canadians with an American
        // clock have American days, too.
        const char *date = format_home_date(), *with_names = nl_langinfo(D_T_FMT);
        const bool has_year_first = strchr("yYF", first_code(date, "yYFdembBh"));
        const char first = first_code(has_year_first && !strstr(with_names, "%r") ? with_names : date, "dembBh");
        month_first = first != 'd' && first != 'e';
    }
    return *month_first;
}

const char *format_boolean(bool b)
{
    if (!boolean_texts[0]) {
        boolean_texts[0] = _("FALSE");
        boolean_texts[1] = _("TRUE");
    }
    return boolean_texts[b];
}

void qdl_set_untranslated_bools()
{
    boolean_texts[0] = "FALSE";
    boolean_texts[1] = "TRUE";
}

// The short names carry a star, which tells translators what they are and isn't shown.
static const struct {
    const char *english[12];
    nl_item first;
} calendar[] = {
    {{N_("Sunday"), N_("Monday"), N_("Tuesday"), N_("Wednesday"), N_("Thursday"), N_("Friday"), N_("Saturday")}, DAY_1},
    {{N_("*Sun"), N_("*Mon"), N_("*Tue"), N_("*Wed"), N_("*Thu"), N_("*Fri"), N_("*Sat")}, ABDAY_1},
    {{N_("January"), N_("February"), N_("March"), N_("April"), N_("May"), N_("June"), N_("July"), N_("August"),
      N_("September"), N_("October"), N_("November"), N_("December")},
     MON_1},
    {{N_("*Jan"), N_("*Feb"), N_("*Mar"), N_("*Apr"), N_("*May"), N_("*Jun"), N_("*Jul"), N_("*Aug"), N_("*Sep"),
      N_("*Oct"), N_("*Nov"), N_("*Dec")},
     ABMON_1}};

static std::string names[SHORT_MONTH_NAMES_ALONE + 1][12];

static const char *without_star(const char *name)
{
    return *name == '*' ? name + 1 : name;
}

const char *calendar_name_in_english(CalendarNames kind, int which)
{
    if (kind >= MONTH_NAMES_ALONE)
        kind = CalendarNames(kind - MONTH_NAMES_ALONE + MONTH_NAMES);
    return without_star(calendar[kind].english[which]);
}

const char *short_month_in_use(int which)
{
    const std::string &name = calendar_name(MONTH_NAMES, which);
    return which == 8 ? "Sept" : name == "März" ? "Mrz" : name == "février" ? "fév" : name == "avril" ? "avr" : "";
}

// In small letters where the language writes months so, though its calendars begin with a capital.
static std::string month_alone(CalendarNames kind, int which)
{
    const std::string &behind_day = calendar_name(CalendarNames(kind - MONTH_NAMES_ALONE + MONTH_NAMES), which);
    const nl_item first = kind == MONTH_NAMES_ALONE ? ALTMON_1 : _NL_ABALTMON_1;
    const std::string name = converted(nl_langinfo(first + which), "calendar", behind_day.c_str());
    return g_unichar_islower(g_utf8_get_char(behind_day.c_str())) ? OwnedText(g_utf8_strdown(name.c_str(), -1)).get()
                                                                  : name;
}

// Not the "nie" of Poland's calendars: it is also "no".
static constexpr struct {
    const char *sunday;
    std::array<const char *, 7> in_use, besides; // as people write them, and what the system's calendars have
} short_weekdays[] = {{"niedziela",
                       {"niedz.", "pon.", "wt.", "\u015br.", "czw.", "pt.", "sob."},
                       {"nd", "pn", "wto", "\u015bro", "", "pi\u0105", ""}},
                      {"s\u00f6ndag",
                       {"s\u00f6n", "m\u00e5n", "tis", "ons", "tors", "fre", "l\u00f6r"},
                       {"", "", "", "", "tor", "", ""}}};

const char *short_weekday_besides(int which)
{
    for (const auto &weekdays : short_weekdays)
        if (calendar_name(WEEKDAY_NAMES, 0) == weekdays.sunday)
            return weekdays.besides[size_t(which)];
    return which == 2 ? "Tues" : which == 4 ? "Thurs" : "";
}

const char *weekday_besides(int which)
{
    static constexpr struct {
        const char *monday;
        std::array<const char *, 7> names;
    } others[] = {
        {"segunda",
         {"domingo", "segunda-feira", "terça-feira", "quarta-feira", "quinta-feira", "sexta-feira", "sábado"}},
        {"Montag", {"Sonntag", "Montag", "Dienstag", "Mittwoch", "Donnerstag", "Freitag", "Sonnabend"}}};
    for (const auto &[monday, names] : others)
        if (calendar_name(WEEKDAY_NAMES, 1) == monday)
            return names[size_t(which)];
    return calendar_name(WEEKDAY_NAMES, which).c_str();
}

const std::string &calendar_name(CalendarNames kind, int which)
{
    if (std::string &alone = names[kind][which]; kind >= MONTH_NAMES_ALONE)
        return alone.empty() ? alone = month_alone(kind, which) : alone;
    std::string &name = names[kind][which];
    if (name.empty()) {
        const char *english = calendar[kind].english[which], *translated = _(english);
        name = translated != english
                   ? without_star(translated)
                   : converted(nl_langinfo(calendar[kind].first + which), "calendar", without_star(english));
        name.erase(0, name.find_first_not_of(' ')); // some are filled up to a width
        for (const auto &weekdays : short_weekdays)
            if (kind == SHORT_WEEKDAY_NAMES && calendar_name(WEEKDAY_NAMES, 0) == weekdays.sunday)
                name = weekdays.in_use[size_t(which)];
    }
    return name;
}

static void forget()
{
    for (auto &list : names)
        for (std::string &name : list)
            name.clear();
    boolean_texts[0] = boolean_texts[1] = nullptr;
    month_first.reset();
    info.loaded = false;
    ++generation;
}

const char *qdl_setlocale(int category, const char *locale)
{
    forget();
    return setlocale(category, locale);
}

unsigned format_locale_generation()
{
    return generation;
}

// ---- Another locale for a while

// Many systems have a locale only under its longer name.
static locale_t open_locale(const char *name, int mask)
{
    const locale_t rest = mask == LC_ALL_MASK ? nullptr : duplocale(LC_GLOBAL_LOCALE);
    locale_t locale = newlocale(mask, name, rest);
    if (!locale)
        locale = newlocale(mask, (std::string(name) + ".UTF-8").c_str(), rest);
    if (!locale && rest)
        freelocale(rest);
    return locale;
}

bool locale_is_installed(const char *name)
{
    const locale_t locale = open_locale(name, LC_ALL_MASK);
    if (locale)
        freelocale(locale);
    return locale;
}

LocaleScope::LocaleScope(const char *name, int mask)
{
    if (!name || !(locale = open_locale(name, mask)))
        return;
    before = uselocale(locale);
    forget();
}

LocaleScope::~LocaleScope()
{
    if (!locale)
        return;
    uselocale(before);
    freelocale(locale);
    forget();
}

// ---- Format texts as a person sees and types them

static FormatSeparators local_separators()
{
    const std::string_view thousand = format_get_thousand(); // a plain space would also part numbers from "kg"
    return {format_get_decimal(), thousand == " " ? "\u00a0" : thousand};
}

// The text with other separators, and with colours in the other language. A character that would be taken for one of the
// separators gets a backslash where people write it so; "." and "," have theirs in the canonical text.
static std::string convert(const char *text, bool to_localized)
{
    const FormatSeparators canonical, local = local_separators();
    const FormatSeparators &from = to_localized ? canonical : local, &to = to_localized ? local : canonical;
    const auto is_local_alone = [&](std::string_view character) {
        return character != "." && character != "," &&
               (character.starts_with(local.decimal) || character.starts_with(local.thousand));
    };
    std::string result;
    const auto with_decimal = [&](std::string_view part) {
        const size_t point = part.find(from.decimal);
        result += part.substr(0, point);
        if (point != std::string_view::npos)
            (result += to.decimal) += part.substr(point + from.decimal.size());
    };
    // Keyboards don't have the spaces that some countries write between thousands: "# ##0,00" means the same there. But the
    // blank in "000 00" is one: behind thousands there are groups of three alone. Where they mostly have points, "000 000 000"
    // shows telephones.
    const bool has_spaces = g_unichar_isspace(g_utf8_get_char(local.thousand.data()));
    const auto is_thousand = [&](const FormatPiece &before, const FormatPiece &piece, FormatReader ahead) {
        const bool is_typed = (has_spaces && piece.all == " ") ||
                              (piece.all == format_get_thousand_besides() && before.all.starts_with('#'));
        if (to_localized || !is_typed || before.kind != FormatPieceKind::DIGITS)
            return false;
        for (;;) {
            if (const FormatPiece group = ahead.next(); group.kind != FormatPieceKind::DIGITS || group.all.size() != 3)
                return false;
            const FormatPiece behind = ahead.next();
            if (behind.all != piece.all || ahead.peek().kind != FormatPieceKind::DIGITS)
                return behind.kind != FormatPieceKind::SLASH;
        }
    };
    FormatReader reader(text, from);
    for (FormatPiece before, piece;; before = piece) {
        piece = reader.next();
        if (is_thousand(before, piece, reader)) {
            result += to.thousand;
            continue;
        }
        switch (piece.kind) {
        case FormatPieceKind::END:
            if (!reader.next_section())
                return result;
            result += ';';
            break;
        case FormatPieceKind::POINT:
        case FormatPieceKind::CONDITION:
        case FormatPieceKind::SECOND:
            with_decimal(piece.all);
            break;
        case FormatPieceKind::COMMAS:
            for (size_t i = 0; i < piece.all.size(); i += from.thousand.size())
                result += to.thousand;
            break;
        case FormatPieceKind::COLOR:
            if (const char *color = format_color_translate(piece.inside, to_localized))
                result.append("[").append(color).append("]");
            else
                result += piece.all;
            break;
        case FormatPieceKind::TEXT:
        case FormatPieceKind::UNKNOWN:
            if (to_localized && is_local_alone(piece.all))
                result += '\\';
            result += !to_localized && piece.all[0] == '\\' && is_local_alone(piece.inside) ? piece.inside : piece.all;
            break;
        default:
            result += piece.all;
        }
    }
}

// ---- Words that a person typed without quotes

// Where days, years and hours have other letters than "d", "y" and "h": by the name of Sunday, for all countries that speak so.
static const struct {
    const char *sunday, *day, *year, *hour;
} date_letters[] = {{"Sonntag", "t", "j", "h"}, {"dimanche", "j", "a", "h"}, {"domenica", "g", "a", "h"},
                    {"domingo", "d", "a", "h"}, {"zondag", "d", "j", "u"},   {"niedziela", "d", "r", "g"},
                    {"söndag", "d", "å", "t"}};

// "TT" or "JJJJ" as "dd" or "yyyy"; nothing for other words.
static std::optional<std::string> date_word(std::string_view word)
{
    const auto local = std::ranges::find_if(
        date_letters, [](const auto &letters) { return !strcmp(letters.sunday, nl_langinfo(DAY_1)); });
    if (local == std::end(date_letters))
        return {};
    std::string result;
    const OwnedText small(g_utf8_strdown(word.data(), gssize(word.size())));
    for (const char *p = small.get(); *p; p = g_utf8_next_char(p))
        if (g_str_has_prefix(p, local->day))
            result += 'd';
        else if (g_str_has_prefix(p, local->year))
            result += 'y';
        else if (g_str_has_prefix(p, local->hour))
            result += 'h';
        else if (strchr("mhs", *p))
            result += *p;
        else
            return {};
    if (result == "y" || result == "ym") // "a" and "AM" are half of a day, and "2026 r." a text
        return {};
    return result;
}

// Behind a number's digits, "E+00" is its exponent; elsewhere an E is a letter, as in "RE-0000".
static bool is_letter(const FormatPiece &piece, bool behind_digits)
{
    return piece.kind == FormatPieceKind::UNKNOWN || (piece.kind >= FormatPieceKind::YEAR && !piece.elapsed) ||
           (piece.kind == FormatPieceKind::EXPONENT && (piece.all.size() == 1 || !behind_digits));
}

static bool shows_number(FormatReader section)
{
    for (;;)
        switch (section.next().kind) {
        case FormatPieceKind::END:
            return false;
        case FormatPieceKind::DIGITS:
        case FormatPieceKind::GENERAL:
        case FormatPieceKind::VALUE:
            return true;
        default:
            break;
        }
}

// The next word, read to its end. Beside a number all of it is meant as a text, "kWh", "l/100" and the 20 of "0 of 20", though
// an h is an hour elsewhere. In a date or time "Uhr" is one, but "ddThh" has a T between the day and the hour, and "m月d日"
// isn't one word.
static std::string typed_word(FormatReader &reader, bool beside_number, bool behind_digits)
{
    const char *begin = reader.place();
    bool has_text = false, has_unit = false, has_single_unit = false, has_ideograph = false;
    std::string piecewise;
    const auto goes_on = [&](const FormatPiece &piece) {
        const bool has_begun = reader.place() > begin;
        return is_letter(piece, behind_digits && !has_begun) ||
               (beside_number && piece.kind == FormatPieceKind::SLASH) ||
               (behind_digits && has_begun && piece.kind == FormatPieceKind::DIGITS &&
                g_ascii_isdigit(reader.place()[-1]));
    };
    for (FormatPiece piece; piece = reader.peek(), goes_on(piece);) {
        if (piece.kind == FormatPieceKind::EXPONENT)
            reader.skip(piece.all = piece.all.substr(0, 1));
        else
            reader.next();
        if (piece.kind == FormatPieceKind::SLASH)
            reader.skip(piece.inside);
        const bool is_unit = piece.kind >= FormatPieceKind::YEAR;
        has_text |= !is_unit;
        has_ideograph |= !is_unit && g_unichar_iswide(g_utf8_get_char(piece.all.data()));
        has_unit |= is_unit;
        has_single_unit |= is_unit && piece.inside.size() == 1;
        const char *quote = is_unit ? "" : "\"";
        piecewise.append(quote).append(piece.all).append(quote);
    }
    const std::string_view word(begin, size_t(reader.place() - begin));
    for (const std::string_view general : {"General", "Standard"}) // as Germans, Swedes and others know it
        if (word.size() == general.size() && !g_ascii_strncasecmp(word.data(), general.data(), word.size()))
            return "General";
    if (!beside_number) {
        if (const auto date = date_word(word))
            return *date;
        if (!has_text || has_ideograph || (has_unit && !has_single_unit))
            return piecewise;
    }
    if (*reader.place() == '.' && !g_ascii_isdigit(word.back())) // that of "Nr.000" parts no digits
        reader.skip(".");
    return '"' + std::string(begin, reader.place()) + '"';
}

static std::string with_quoted_words(const char *text)
{
    std::string result;
    FormatReader reader(text, local_separators());
    bool behind_digits = false;
    for (bool is_number = shows_number(reader);;) {
        // Behind "?" a slash parts a fraction; "0/20" is a mark and "€/100 g" a price.
        const FormatPiece ahead = reader.peek();
        const bool is_per = is_number && ahead.kind == FormatPieceKind::SLASH && !ahead.inside.empty() &&
                            !result.ends_with('?') && !result.ends_with('#');
        if (is_per || is_letter(ahead, behind_digits)) {
            result += typed_word(reader, is_number, behind_digits);
            continue;
        }
        const FormatPiece piece = reader.next();
        const auto hours = piece.kind == FormatPieceKind::COLOR ? date_word(piece.inside) : std::nullopt; // "[uu]:mm"
        if (hours && hours->find_first_not_of('h') == std::string::npos)
            result += '[' + *hours + ']';
        else
            result += piece.all;
        behind_digits |= piece.kind == FormatPieceKind::DIGITS;
        if (piece.kind == FormatPieceKind::SLASH) {
            result += piece.inside;
            reader.skip(piece.inside);
        } else if (piece.kind == FormatPieceKind::END) {
            if (!reader.next_section())
                return result;
            result += ';';
            is_number = shows_number(reader);
            behind_digits = false;
        }
    }
}

std::string style_format_str_as_XL(const char *text, bool localized)
{
    g_return_val_if_fail(text != nullptr, localized ? _("General") : "General");
    if (!localized)
        return text;
    return strcmp(text, "General") ? convert(text, true) : _("General");
}

std::string style_format_as_XL(const StyleFormat *fmt, bool localized)
{
    g_return_val_if_fail(fmt != nullptr, localized ? _("General") : "General");
    return style_format_str_as_XL(fmt->format.c_str(), localized);
}

std::string style_format_delocalize(const char *descriptor_string)
{
    g_return_val_if_fail(descriptor_string != nullptr, "");
    return strcmp(descriptor_string, _("General")) ? convert(with_quoted_words(descriptor_string).c_str(), false)
                                                   : "General";
}
