/*
 * Quotes, folds, orders, decodes and shortens texts with the help of GLib. An order without regard
 * to case comes about in layers: letters are folded by the locale's rules, then collated, and
 * bytes decide where the locale sees no difference. Foreign bytes become UTF-8 by trying one
 * encoding after the other. No function keeps state, but several read the process's locale, so
 * setlocale has to come before them.
 */
#include "base/text.h"

#include "base/own.h"

#include <glib.h>

#include <algorithm>
#include <clocale>
#include <cstdarg>
#include <cstdint>
#include <cstring>
#include <cwctype>

void qdl_strescape(std::string &target, std::string_view text)
{
    target += '"';
    for (char c : text) {
        if (c == '"' || c == '\\')
            target += '\\';
        target += c;
    }
    target += '"';
}

const char *qdl_strunescape(std::string &target, const char *text)
{
    // A failure goes back to this length, as the target grows before the closing quote is found.
    // An empty text fails too: its quote is NUL, and the loop isn't entered.
    const size_t before = target.size();
    const char quote = *text;
    for (const char *p = text + 1; quote && *p; ++p) {
        if (*p == quote)
            return p + 1;
        if (*p == '\\' && !*++p)
            break;
        target += *p;
    }
    target.resize(before);
    return nullptr;
}

std::string qdl_utf8_strcapital(std::string_view text)
{
    std::string capital;
    bool word_start = true;
    for (const char *p = text.data(), *end = p + text.size(); p < end; p = g_utf8_next_char(p)) {
        const gunichar c = g_utf8_get_char(p);
        const auto length = std::min<ptrdiff_t>(g_utf8_next_char(p) - p, end - p);
        if (!g_unichar_isalpha(c)) {
            capital.append(p, length);
            word_start = true;
            continue;
        }
        // A capital sigma that starts a word is copied here, so the next branch meets only those
        // within one. The last of "ΣΑΣ" has no letter after it and goes to g_utf8_strdown, which
        // makes it "ς".
        if (word_start ? g_unichar_isupper(c) : g_unichar_islower(c))
            capital.append(p, length);
        else if (c == 0x3a3 && p + length < end && g_unichar_isalpha(g_utf8_get_char(p + length)))
            capital += "σ"; // seen alone, a sigma would become the one that ends a word
        else
            capital += OwnedText(word_start ? g_utf8_strup(p, length) : g_utf8_strdown(p, length)).get();
        word_start = false;
    }
    return capital;
}

std::string text_casefold(std::string_view text)
{
    return OwnedText(g_utf8_casefold(text.data(), gssize(text.size()))).get();
}

bool text_has_dotless_i()
{
    return towlower(L'I') == L'ı';
}

// In Turkish, I is a capital ı, and İ a capital i.
static std::string casefold_in_language(const char *text)
{
    if (!text_has_dotless_i())
        return text_casefold(text);
    std::string small;
    for (const char *p = text; *p; p = g_utf8_next_char(p))
        if (const gunichar c = g_utf8_get_char(p); c == 'I' || c == 0x130)
            small += c == 'I' ? "ı" : "i";
        else
            small.append(p, size_t(g_utf8_next_char(p) - p));
    return text_casefold(small);
}

int qdl_utf8_collate(const char *a, const char *b)
{
    if (!strcmp(a, b))
        return 0;
    if (const int order = g_utf8_collate(a, b))
        return order;
    // To a language's order, letters of other ones may be nothing. But accents may be written in two ways.
    const OwnedText x(g_utf8_normalize(a, -1, G_NORMALIZE_DEFAULT)), y(g_utf8_normalize(b, -1, G_NORMALIZE_DEFAULT));
    // Normalized, "é" as one character and as e with an accent are the same bytes, which gives 0.
    // Normalizing fails on invalid UTF-8; then the raw bytes decide, and they are known to differ.
    return x && y ? strcmp(x.get(), y.get()) : strcmp(a, b);
}

int qdl_utf8_collate_casefold(const char *a, const char *b)
{
    return strcmp(a, b) ? qdl_utf8_collate(casefold_in_language(a).c_str(), casefold_in_language(b).c_str()) : 0;
}

std::string qdl_utf8_collate_key(const char *text, bool case_sensitive)
{
    const std::string all = case_sensitive ? text : casefold_in_language(text);
    // "1987.1.25" belongs to "1987.1", though to a language points are nothing.
    const auto parts_numbers = [&](size_t at) {
        return strchr(".-/", all[at]) && g_ascii_isdigit(all[at - 1]) && g_ascii_isdigit(all[at + 1]);
    };
    std::string key;
    size_t start = 0;
    // Cuts "1987.1.25" into "1987", "1" and "25", each collated alone and closed by a NUL. The key
    // of "1987.1" is thus the beginning of that of "1987.1.25" and sorts before it. As keys hold
    // NULs, strcmp would see only their first part. The end is tested first because parts_numbers
    // reads one byte further.
    for (size_t at = 1; at <= all.size(); ++at)
        if (at == all.size() || parts_numbers(at)) {
            key += OwnedText(g_utf8_collate_key(all.c_str() + start, gssize(at - start))).get();
            key += '\0';
            start = at + 1;
        }
    return key;
}

bool text_is_in_word(const char *place)
{
    const gunichar c = g_utf8_get_char(place);
    return g_unichar_isalnum(c) || g_unichar_ismark(c);
}

int qdl_str_compare(const char *a, const char *b)
{
    if (a && b)
        return strcmp(a, b);
    return a ? -1 : b ? 1 : 0;
}

bool qdl_ascii_strcase_equal(std::string_view a, std::string_view b)
{
    return a.size() == b.size() && g_ascii_strncasecmp(a.data(), b.data(), a.size()) == 0;
}

size_t qdl_ascii_strcase_hash(std::string_view text)
{
    // Has to fold letters as qdl_ascii_strcase_equal does, or equal texts would get different
    // hashes.
    uint64_t hash = 14695981039346656037u;
    for (char c : text)
        hash = (hash ^ guchar(g_ascii_tolower(c))) * 1099511628211u;
    return size_t(hash);
}

// The converters let characters pass that UTF-8 doesn't have. Nulls are the caller's affair.
static bool is_utf8(const char *text, size_t length)
{
    const char *stop = text, *const end = text + length;
    // With a length given, g_utf8_validate stops at a NUL as at an error. A NUL is stepped over
    // and the check goes on behind it; another byte means failure.
    while (!g_utf8_validate(stop, end - stop, &stop) && stop < end)
        if (*stop++)
            return false;
    return true;
}

// Some programs shorten texts within a character. The others still tell that it is UTF-8.
static bool is_mostly_utf8(std::string_view raw)
{
    // ASCII counts for neither side, so a text of it alone gives false. Broken characters count by
    // the byte: "…" cut after two of its three bytes counts twice, and takes three whole
    // characters to outweigh.
    size_t whole = 0, broken = 0;
    while (!raw.empty()) {
        size_t length = 1;
        if (guchar(raw[0]) >= 0x80) {
            const gunichar c = g_utf8_get_char_validated(raw.data(), gssize(raw.size()));
            const bool is_whole = c != gunichar(-1) && c != gunichar(-2);
            length = is_whole ? size_t(g_utf8_skip[guchar(raw[0])]) : 1;
            ++(is_whole ? whole : broken);
        }
        raw.remove_prefix(length);
    }
    return whole > broken;
}

// In which older programs write the language of the user, or null where that is a western one.
static const char *older_encoding()
{
    static constexpr std::pair<std::string_view, const char *> languages[] = {
        {"bs cs hr hu pl ro sk sl sq", "WINDOWS-1250"},
        {"be bg mk ru sr uk", "WINDOWS-1251"},
        {"el", "WINDOWS-1253"},
        {"tr", "WINDOWS-1254"},
        {"et lt lv", "WINDOWS-1257"}};
    const std::string language = std::string(setlocale(LC_CTYPE, nullptr)).substr(0, 3);
    // Only a two-letter code before "_" can match: "pl_PL.UTF-8" gives WINDOWS-1250, "C" and
    // "fil_PH" give null.
    for (const auto &[among, encoding] : languages)
        if (language.ends_with('_') && among.find(language.substr(0, 2)) != among.npos)
            return encoding;
    return nullptr;
}

const char *qdl_guess_encoding(std::string_view raw, const char *guess, std::string *utf8)
{
    constexpr std::string_view mark = "\ufeff"; // that some programs begin a text with
    const char *marked = raw.starts_with("\xff\xfe") ? "UTF-16LE" : raw.starts_with("\xfe\xff") ? "UTF-16BE" : nullptr;
    // Where ISO-8859-1 has no letters, texts that are said to be in it have those of Windows.
    const bool is_windows = std::ranges::any_of(raw, [](char c) { return guchar(c) >= 0x80 && guchar(c) < 0xa0; });
    const bool has_euro = raw.find('\xa4') != raw.npos; // there ISO-8859-1 has a sign that nobody writes
    const char *locale = nullptr;
    g_get_charset(&locale);
    // The first encoding that converts the whole text wins. WINDOWS-1252 and ISO-8859-15 stand
    // before ISO-8859-1 because that accepts their bytes too. The result may be `guess` itself,
    // and then lives no longer than it.
    for (const char *encoding :
         {marked, guess, locale, "ASCII", older_encoding(), is_windows ? "WINDOWS-1252" : nullptr,
          has_euro ? "ISO-8859-15" : nullptr, "ISO-8859-1", "UTF-8"}) {
        if (!encoding)
            continue;
        gsize length;
        OwnedText text(g_convert(raw.data(), gssize(raw.size()), "UTF-8", encoding, nullptr, &length, nullptr));
        // Damaged text that is still mostly UTF-8 gets its bad bytes replaced here, as a later
        // encoding would garble the good ones. NULs are replaced too, so strlen finds the whole
        // length.
        if (!text && !strcmp(encoding, "UTF-8") && is_mostly_utf8(raw)) {
            text.reset(g_utf8_make_valid(raw.data(), gssize(raw.size())));
            length = strlen(text.get());
        }
        if (!text || !is_utf8(text.get(), length))
            continue;
        if (utf8) {
            utf8->assign(text.get(), length);
            if (utf8->starts_with(mark))
                utf8->erase(0, mark.size());
            std::erase(*utf8, '\0'); // at the first of which the text would end
        }
        return encoding;
    }
    return nullptr;
}

void qdl_destroy_password(char *text)
{
    // A memset right before a free may be optimized away, explicit_bzero not. It wipes up to the
    // first NUL.
    explicit_bzero(text, strlen(text));
}

std::string_view text_cut(std::string_view text, size_t bytes)
{
    if (text.size() <= bytes)
        return text;
    // text[bytes] is the first byte to go. While it continues a character the cut moves back: "aé"
    // cut at 2 would split the é, so "a" stays.
    while (bytes && (text[bytes] & 0xc0) == 0x80)
        --bytes;
    return text.substr(0, bytes);
}

std::string text_shortened(const std::string &text)
{
    constexpr glong LONGEST = 40, END = 15;
    const glong length = g_utf8_strlen(text.c_str(), -1);
    if (length <= LONGEST)
        return text;
    // 24 characters, "…" and 15 more make 40: of 50 characters, 0 to 23 and 35 to 49 stay.
    const char *first = g_utf8_offset_to_pointer(text.c_str(), LONGEST - END - 1),
               *last = g_utf8_offset_to_pointer(text.c_str(), length - END);
    return std::string(text.c_str(), first) + "…" + last;
}

std::string text_printf(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    OwnedText text(g_strdup_vprintf(format, arguments));
    va_end(arguments);
    return text.get();
}
