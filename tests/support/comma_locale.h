// While it lives, numbers are written as in "1,5" and arguments parted as in "SUM(1;2)"; with LC_ALL, money and dates
// are German as well.

#pragma once

#include "core/format/recognise.h"

#include <clocale>
#include <optional>
#include <string>

class CommaLocale {
public:
    explicit CommaLocale(int category = LC_NUMERIC, const std::string &country = "de_DE");
    ~CommaLocale();
    CommaLocale(const CommaLocale &) = delete;

private:
    const int category;
};

// All that depends on the country, as if the program had been started there: also the built-in formats. The core runs already.
//
//     const SessionIn session("fr_FR");
class SessionIn {
public:
    explicit SessionIn(const char *country) : locale(std::in_place, LC_ALL, country) { restart(); }
    ~SessionIn()
    {
        locale.reset();
        restart();
    }
    SessionIn(const SessionIn &) = delete;

private:
    static void restart()
    {
        format_match_finish();
        format_match_init();
    }
    std::optional<CommaLocale> locale;
};
