// While it lives, numbers are written as in "1,5" and arguments parted as in "SUM(1;2)"; with LC_ALL, money and dates
// are German as well.

#pragma once

#include "core/format/recognise.h"
#include "support/scratch_folder.h"

#include <gtest/gtest.h>

#include <clocale>
#include <optional>

class CommaLocale {
public:
    explicit CommaLocale(int category = LC_NUMERIC, const std::string &country = "de_DE") : category(category)
    {
        const std::string name = country + ".UTF-8",
                          compile = "localedef -i " + country + " -f UTF-8 " + (folder / name.c_str());
        EXPECT_EQ(system(compile.c_str()), 0);
        setenv("LOCPATH", folder.path.c_str(), true);
        EXPECT_NE(qdl_setlocale(category, name.c_str()), nullptr);
    }
    ~CommaLocale()
    {
        unsetenv("LOCPATH");
        qdl_setlocale(category, "C");
    }
    CommaLocale(const CommaLocale &) = delete;

private:
    const int category;
    ScratchFolder folder;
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
