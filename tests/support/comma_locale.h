// While it lives, numbers are written as in "1,5" and arguments parted as in "SUM(1;2)".

#pragma once

#include "core/style/format.h"
#include "support/scratch_folder.h"

#include <clocale>

class CommaLocale {
public:
    CommaLocale()
    {
        const std::string compile = "localedef -i de_DE -f UTF-8 " + (folder / "de_DE.UTF-8");
        EXPECT_EQ(system(compile.c_str()), 0);
        setenv("LOCPATH", folder.path.c_str(), true);
        EXPECT_NE(qdl_setlocale(LC_NUMERIC, "de_DE.UTF-8"), nullptr);
    }
    ~CommaLocale()
    {
        unsetenv("LOCPATH");
        qdl_setlocale(LC_NUMERIC, "C");
    }
    CommaLocale(const CommaLocale &) = delete;

private:
    ScratchFolder folder;
};
