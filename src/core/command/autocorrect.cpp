#include "core/command/autocorrect.h"

#include "base/text.h"
#include "core/formula/typed_text.h"
#include "core/prefs/prefs_store.h"

#include <glib.h>

#include <algorithm>
#include <clocale>
#include <cstring>
#include <iterator>
#include <string_view>

static constexpr char FOLDER[] = "/apps/quadrel/autocorrect";

static struct {
    const char *key;
    bool enabled;
} features[] = {
    {"/apps/quadrel/autocorrect/init-caps", true},
    {"/apps/quadrel/autocorrect/first-letter", true},
    {"/apps/quadrel/autocorrect/names-of-days", true},
    {"/apps/quadrel/autocorrect/replace", true},
};

static struct {
    const char *key;
    std::vector<std::string> words;
} exceptions[] = {
    {"/apps/quadrel/autocorrect/init-caps-list", {}},
    {"/apps/quadrel/autocorrect/first-letter-list", {}},
};

static void load()
{
    for (auto &feature : features)
        feature.enabled = ov_conf_load_bool(feature.key, true);
    for (auto &list : exceptions)
        list.words = ov_conf_load_str_list(list.key);
}

static void load_once()
{
    static unsigned monitor;
    if (monitor)
        return;
    load();
    monitor = ov_conf_add_monitor(FOLDER, [](const char *) { load(); });
}

template <class List>
static bool is_known(const List &list, int number)
{
    if (number >= 0 && number < int(std::size(list)))
        return true;
    g_warning("Invalid autocorrect feature %d.", number);
    return false;
}

bool autocorrect_get_feature(int feature)
{
    load_once();
    return !is_known(features, feature) || features[feature].enabled;
}

void autocorrect_set_feature(int feature, bool value)
{
    if (is_known(features, feature))
        features[feature].enabled = value;
}

std::vector<std::string> autocorrect_get_exceptions(int list)
{
    load_once();
    return is_known(exceptions, list) ? exceptions[list].words : std::vector<std::string>();
}

void autocorrect_set_exceptions(int list, const std::vector<std::string> &words)
{
    if (is_known(exceptions, list))
        exceptions[list].words = words;
}

void autocorrect_store_config()
{
    for (int i : {AUTOCORRECT_INITIAL_CAPS, AUTOCORRECT_FIRST_LETTER}) {
        ov_conf_set_bool(features[i].key, features[i].enabled);
        ov_conf_set_str_list(exceptions[i].key, exceptions[i].words);
    }
    for (int i : {AUTOCORRECT_DAY_NAMES, AUTOCORRECT_REPLACE})
        ov_conf_set_bool(features[i].key, features[i].enabled);
    ov_conf_sync();
}

// ---- Correcting

static bool is_exception(int list, std::string_view word)
{
    return std::ranges::find(exceptions[list].words, word) != exceptions[list].words.end();
}

// The letters that stand together at a place.
static std::string_view word_at(const std::string &text, size_t start)
{
    const char *end = text.c_str() + start;
    while (g_unichar_isalpha(g_utf8_get_char(end)))
        end = g_utf8_next_char(end);
    return std::string_view(text).substr(start, size_t(end - text.c_str()) - start);
}

// "XXe", "IInd", and the class VIb
static bool is_roman_number(std::string_view word)
{
    static constexpr const char *endings[] = {"es", "ème", "eme", "nd", "th"};
    return word.find_first_not_of("IVX") == 2 &&
           (word.size() == 3 || std::ranges::find(endings, word.substr(2)) != std::end(endings));
}

// "PCs", "MHz", "VSt" and "UStG" are written so: a word has a vowel, and no more capitals. Others have to be known. A short one
// with digits behind it is a code: "ABc12", but not "WEek12". In Dutch, IJ is one letter.
static bool has_two_capitals(const std::string &text, size_t start)
{
    constexpr size_t LONGEST_CODE = 3;
    const std::string_view word = word_at(text, start);
    static constexpr const char *known[] = {"IDs", "IPs", "ICs", "OPs", "AGs", "USt", "ESt", "NOx", "GBit", "MBit"};
    static constexpr const char *slips[] = {"MRs", "LTd", "STr"};                         // words without a vowel
    const auto is_vowel = [](char c) { return (c & 0x80) || strchr("aeiouyAEIOUY", c); }; // or perhaps one
    const auto is_capital = [](char c) { return g_ascii_isupper(c) != 0; };
    return (word.size() <= LONGEST_CODE && g_ascii_isdigit(text[start + word.size()])) ||
           (std::ranges::none_of(word, is_vowel) && std::ranges::find(slips, word) == std::end(slips)) ||
           std::ranges::count_if(word, is_capital) > 2 || is_roman_number(word) || word.starts_with("IJ") ||
           std::ranges::find(known, word) != std::end(known) || is_exception(AUTOCORRECT_INITIAL_CAPS_EXCEPTIONS, word);
}

// The second of two capitals at the start of a word was held too long, when a small letter follows.
static std::string correct_initial_caps(const std::string &text)
{
    enum { BEFORE_WORD, IN_WORD, ONE_CAPITAL, TWO_CAPITALS } state = BEFORE_WORD;
    std::string result;
    size_t last = 0; // where the last character begins in the result
    size_t word = 0; // and where the word begins in the text
    for (const char *p = text.c_str(); *p; p = g_utf8_next_char(p)) {
        const gunichar c = g_utf8_get_char(p);
        switch (state) {
        case BEFORE_WORD:
            state = g_unichar_isupper(c) ? ONE_CAPITAL : g_unichar_isalpha(c) ? IN_WORD : BEFORE_WORD;
            word = size_t(p - text.c_str());
            break;
        case IN_WORD:
            state = g_unichar_isspace(c) ? BEFORE_WORD : IN_WORD;
            break;
        case ONE_CAPITAL:
            state = g_unichar_isupper(c) ? TWO_CAPITALS : IN_WORD;
            break;
        case TWO_CAPITALS:
            if (g_unichar_islower(c) && !has_two_capitals(text, word)) {
                char small[6];
                const int length = g_unichar_to_utf8(g_unichar_tolower(g_utf8_get_char(result.c_str() + last)), small);
                result.replace(last, std::string::npos, small, size_t(length));
            }
            state = IN_WORD;
            break;
        }
        last = result.size();
        result.append(p, size_t(g_utf8_next_char(p) - p));
    }
    return result;
}

// Tables are full of them, and seldom have sentences. In English and German: elsewhere nobody can tell whether a point ends one.
static constexpr const char *abbreviations[] = {
    "acct", "approx", "asst", "bldg", "corp", "dept", "excl",  "govt",  "incl",
    "intl", "mgmt",   "misc", "prof", "resp", "temp", "univ",  "bspw",  "einschl",
    "evtl", "exkl",   "inkl", "insb", "bzgl", "zzgl", "abzgl", "jährl", "tägl",
};

// A word with its point. Short ones are taken for abbreviations, too, and numbers for dates.
static bool ends_sentence(std::string_view word)
{
    constexpr glong SHORTEST = 5;
    word.remove_suffix(1);
    const std::string letters(word);
    return g_utf8_strlen(letters.c_str(), -1) >= SHORTEST && word_at(letters, 0).size() == letters.size() &&
           std::ranges::none_of(abbreviations,
                                [&](const char *known) { return qdl_ascii_strcase_equal(letters, known); }) &&
           !is_exception(AUTOCORRECT_FIRST_LETTER_EXCEPTIONS, letters);
}

static bool knows_abbreviations()
{
    const std::string_view language = setlocale(LC_CTYPE, nullptr);
    return language.starts_with("en") || language.starts_with("de") || language.starts_with("C");
}

static void correct_first_letters(std::string &text)
{
    if (!knows_abbreviations())
        return;
    static constexpr char marks[] = ".!?", blanks[] = " \n";
    // Entries of lists have abbreviations that nobody knows: "Mineralw. medium". Whoever ends a sentence ends the last one, too.
    const std::string_view last_word = std::string_view(text).substr(text.find_last_of(blanks) + 1);
    const bool has_sentences =
        text.ends_with('!') || text.ends_with('?') || (text.ends_with('.') && ends_sentence(last_word));
    size_t sentence = 0;
    for (size_t mark = text.find_first_of(marks); mark != text.npos; mark = text.find_first_of(marks, mark + 1)) {
        const size_t next = text.find_first_not_of(blanks, mark + 1);
        if (next == text.npos || next == mark + 1)
            continue;
        const size_t start = text.find_last_of(blanks, mark) + 1; // 0 where there is none
        const std::string_view word = std::string_view(text).substr(start, mark + 1 - start);
        // A single word with a point is an abbreviation, in any language: "Hauptstr. links"
        if (is_exception(AUTOCORRECT_FIRST_LETTER_EXCEPTIONS, word) ||
            (text[mark] == '.' && (!has_sentences || start == sentence || !ends_sentence(word))))
            continue;
        sentence = next;
        const gunichar letter = g_utf8_get_char(&text[next]);
        char capital[6];
        const int length = g_unichar_to_utf8(g_unichar_toupper(letter), capital);
        text.replace(next, size_t(g_utf8_skip[guchar(text[next])]), capital, size_t(length));
    }
}

// Of the first word that begins with the day, or has it behind another one, as in "monday-friday". Addresses, file names and
// passwords are no words.
static void correct_day_name(std::string &text, std::string_view day)
{
    for (size_t start = 0, end; start < text.size(); start = end + 1) {
        end = std::min(text.find_first_of(" \n", start), text.size());
        const size_t first = text.find_first_not_of("(\"'", start);
        std::string_view word = std::string_view(text).substr(0, end).substr(std::min(first, end));
        word = word.substr(0, word.find_last_not_of(".,;:!?)\"'") + 1);
        const size_t found = word.find(day);
        const bool follows_day = found != word.npos && found > 3 && word.substr(found - 4, 3) == "day";
        if ((found == 0 || follows_day) && word.find_first_of("@\\_.:0123456789") == word.npos) {
            text[first + found] = g_ascii_toupper(text[first + found]);
            return;
        }
    }
}

std::string autocorrect_tool(const char *text)
{
    load_once();
    // Names, sheets, files and texts are meant as they stand in a formula.
    if (*text == '=' || qdl_expr_char_start_p(text))
        return text;
    std::string result = text;
    if (features[AUTOCORRECT_INITIAL_CAPS].enabled)
        result = correct_initial_caps(result);
    if (features[AUTOCORRECT_DAY_NAMES].enabled)
        for (const char *day : {"monday", "tuesday", "wednesday", "thursday", "friday", "saturday", "sunday"})
            correct_day_name(result, day);
    if (features[AUTOCORRECT_FIRST_LETTER].enabled)
        correct_first_letters(result);
    return result;
}
