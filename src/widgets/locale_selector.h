// Choosing in which locale numbers and dates are written: among those that are installed, or the user's own.
//
// Signal: "locale_changed" (const char *locale), as locale_selector_get_locale gives it.

#pragma once

#include "widgets/option_menu.h"

#include <string>

struct LocaleSelectorFields {
    QuadrelOptionMenu *locales = nullptr;
};
struct LocaleSelector : GtkBox, LocaleSelectorFields {};
struct LocaleSelectorClass : GtkBoxClass {};
GType locale_selector_get_type();
inline bool IS_LOCALE_SELECTOR(const void *object)
{
    return object_is_a(object, locale_selector_get_type());
}

GtkWidget *locale_selector_new();

// A name such as "de_DE", for LocaleScope. Empty: the user's own, when that is a mixture which has no name.
std::string locale_selector_get_locale(const LocaleSelector *ls);
bool locale_selector_set_locale(LocaleSelector *ls, const char *locale); // false: unknown, or not installed
void locale_selector_set_sensitive(LocaleSelector *ls, bool sensitive);

// Where a locale is spoken, or null when it isn't known.
const char *locale_selector_get_locale_name(const char *locale);
