// Small helpers for texts. All texts are UTF-8 unless a function says otherwise.

#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// Appends `text` in double quotes, with a backslash before every double quote and backslash.
void qdl_strescape(std::string &target, std::string_view text);

// The reverse: `text` begins with the quote character. Appends what stands between the quotes and returns the place
// behind the closing one. When there is none, the target is left as it was and the result is null.
const char *qdl_strunescape(std::string &target, const char *text);

// The first letter of each word in upper case, the others in lower case.
std::string qdl_utf8_strcapital(std::string_view text);

// In which order a person expects two texts, the second one in any letter case. 0: they say the same. Two texts with one key are
// still to be compared: it may leave out the letters of other languages.
int qdl_utf8_collate(const char *a, const char *b);
int qdl_utf8_collate_casefold(const char *a, const char *b);
std::string qdl_utf8_collate_key(const char *text, bool case_sensitive);
bool text_has_dotless_i(); // the locale's language is Turkish or one like it

// What two texts that differ in letter case alone have in common.
std::string text_casefold(std::string_view text);

// Whether the character at a place is part of a word: a letter, a digit, or the accent or vowel sign of a letter before it.
bool text_is_in_word(const char *place);

// Byte by byte; a missing text comes after all others.
int qdl_str_compare(const char *a, const char *b);

bool qdl_ascii_strcase_equal(std::string_view a, std::string_view b);
size_t qdl_ascii_strcase_hash(std::string_view text);
struct AsciiCaseEqual {
    bool operator()(std::string_view a, std::string_view b) const { return qdl_ascii_strcase_equal(a, b); }
};
struct AsciiCaseHash {
    size_t operator()(std::string_view text) const { return qdl_ascii_strcase_hash(text); }
};

// The name of an encoding in which `raw` can be read, or null: UTF-16 by its mark, then `guess` (which may be null), the
// locale's, ASCII, the western ones and UTF-8. `utf8`, where given, receives the text, without such a mark and NUL bytes.
const char *qdl_guess_encoding(std::string_view raw, const char *guess, std::string *utf8);

// Wipes a text that was a secret. The caller still frees it.
void qdl_destroy_password(char *text);

// None for a null pointer.
inline std::optional<std::string> optional_text(const char *text)
{
    return text ? std::optional<std::string>(text) : std::nullopt;
}

// The text cut at the last whole character that ends at or before `bytes`.
std::string_view text_cut(std::string_view text, size_t bytes);

// A text that people know by how it begins and ends, such as a name: 40 of its characters at most, with "…" in the middle.
std::string text_shortened(const std::string &text);

// printf into a string.
std::string text_printf(const char *format, ...) __attribute__((format(printf, 1, 2)));
