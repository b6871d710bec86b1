#include "support/comma_locale.h"

#include "support/folders.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <unistd.h>

// The folder in which a country's locale stands alone. Compiling it takes long: it is kept with the build.
static std::string locale_folder(const std::string &country)
{
    const std::string kept = build_path("locales/" + country);
    if (!std::filesystem::exists(kept)) {
        const std::string fresh = kept + "." + std::to_string(getpid());
        std::filesystem::create_directories(fresh);
        const std::string compile = "localedef -i " + country + " -f UTF-8 '" + fresh + "/" + country + ".UTF-8'";
        std::error_code failed; // when another test was quicker
        if (system(compile.c_str()) == 0)
            std::filesystem::rename(fresh, kept, failed);
        std::filesystem::remove_all(fresh);
    }
    return kept;
}

CommaLocale::CommaLocale(int category, const std::string &country) : category(category)
{
    setenv("LOCPATH", locale_folder(country).c_str(), true);
    EXPECT_NE(qdl_setlocale(category, (country + ".UTF-8").c_str()), nullptr);
}

CommaLocale::~CommaLocale()
{
    unsetenv("LOCPATH");
    qdl_setlocale(category, "C");
}
