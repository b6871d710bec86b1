// The text of a number format, piece by piece: "[Red]#,##0.0\" kg\";@". Whoever reads such a text reads it with this, be it to
// show a value, to know one again that was typed, to change the format or to write it as another country does.

#pragma once

#include <cstdint>
#include <string_view>

enum class FormatPieceKind : uint8_t {
    END,    // of a section: a semicolon or the end of the text
    DIGITS, // "0", "#" and "?"
    POINT,  // beside digits; elsewhere it is a text, as in "dd.mm.yyyy"
    COMMAS, // likewise
    PERCENT,
    EXPONENT,  // "E+00"
    SLASH,     // `inside`: the denominator behind it, "?" or "16", which hasn't been read yet
    GENERAL,   // the number as it is shown without a format
    VALUE,     // "@"
    TEXT,      // `inside` is shown: what stands between quotes or behind a backslash, or a character that needs neither
    BLANK,     // "_)": as much room as the character takes
    FILL,      // "*-": the character fills the cell up
    CURRENCY,  // "[$€-407]"; `inside`: "€"
    CONDITION, // "[<=5]"
    COLOR,     // any other group in brackets
    UNKNOWN,   // a character that shows nothing
    // From here on, the parts of a date or time: `inside` has their letters
    YEAR,
    MONTH, // an m that doesn't mean minutes
    DAY,
    HOUR,
    MINUTE,
    SECOND,     // with the zeros of its decimals, "ss.00"
    HALF_OF_DAY // "AM/" and "PM", "a/" and "p"; `inside`: without the slash
};

struct FormatPiece {
    FormatPieceKind kind = FormatPieceKind::END;
    std::string_view all;    // as it stands in the format's text
    std::string_view inside; // without quotes, backslash or brackets; of a date or time, its letters
    int decimals = 0;        // of a second
    bool elapsed = false;    // "[hh]": the time may run on past the day
};

struct FormatSeparators {
    std::string_view decimal = ".", thousand = ","; // as the canonical text has them
};

class FormatReader {
public:
    // The texts must outlive the reader. A copy goes on from the same place by itself.
    explicit FormatReader(const char *text, FormatSeparators separators = {}) : p(text), separators(separators) {}

    FormatPiece next();  // at the end of a section, END again and again
    bool next_section(); // whether there is another one behind the END
    FormatPiece peek() const { return FormatReader(*this).next(); }
    const char *place() const { return p; }
    void skip(std::string_view text) { p += text.size(); } // of a denominator

private:
    FormatPiece read();
    FormatPiece bracket();
    FormatPiece date_or_time(FormatPieceKind kind, const char *letters, const char *letters_end);
    FormatPiece taken(FormatPieceKind kind, size_t before = 0, size_t behind = 0) const;
    bool is_separator(std::string_view separator) const;
    bool seconds_follow() const;

    const char *p;
    const char *begin = nullptr; // of the piece that is being read
    FormatSeparators separators;
    bool among_digits = false;
    FormatPieceKind last_unit = FormatPieceKind::END; // of a date or time
};
