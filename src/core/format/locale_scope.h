// Numbers, dates and amounts as another locale writes them, for a while. Other threads don't notice.

#pragma once

#include <clocale>
#include <locale.h>

bool locale_is_installed(const char *name);

class LocaleScope {
public:
    // "de_DE" will do for "de_DE.UTF-8". Null, and a locale that isn't installed: nothing changes. `mask`: what is
    // taken from the locale, such as LC_NUMERIC_MASK; the rest stays the user's.
    explicit LocaleScope(const char *name, int mask = LC_ALL_MASK);
    ~LocaleScope();
    LocaleScope(const LocaleScope &) = delete;

private:
    locale_t locale = nullptr, before = nullptr;
};
