// While it lives, numbers are written as in "1,5" and arguments parted as in "SUM(1;2)"; with LC_ALL, money and dates
// are German as well.

#pragma once

#include "core/format/format.h"
#include "support/scratch_folder.h"

#include <gtest/gtest.h>

#include <clocale>

class CommaLocale {
public:
    explicit CommaLocale(int category = LC_NUMERIC) : category(category)
    {
        const std::string compile = "localedef -i de_DE -f UTF-8 " + (folder / "de_DE.UTF-8");
        EXPECT_EQ(system(compile.c_str()), 0);
        setenv("LOCPATH", folder.path.c_str(), true);
        EXPECT_NE(qdl_setlocale(category, "de_DE.UTF-8"), nullptr);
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
