// Choosing how a text file is encoded: among the encodings that this system can convert, or as the user's locale has
// it.
//
// Signal: "charmap_changed" (const char *encoding), as charmap_selector_get_encoding gives it.

#pragma once

#include "widgets/option_menu.h"

enum CharmapDirection { CHARMAP_SELECTOR_TO_UTF8, CHARMAP_SELECTOR_FROM_UTF8 }; // for reading and for writing files

struct CharmapSelectorFields {
    QuadrelOptionMenu *encodings = nullptr;
    CharmapDirection test = CHARMAP_SELECTOR_TO_UTF8;
};
struct CharmapSelector : GtkBox, CharmapSelectorFields {};
struct CharmapSelectorClass : GtkBoxClass {};
GType charmap_selector_get_type();
inline bool IS_CHARMAP_SELECTOR(const void *object)
{
    return object_is_a(object, charmap_selector_get_type());
}

GtkWidget *charmap_selector_new(CharmapDirection test);

const char *charmap_selector_get_encoding(const CharmapSelector *cs); // a name for iconv
// False when it is unknown or can't be converted.
bool charmap_selector_set_encoding(CharmapSelector *cs, const char *encoding);

// What people call an encoding, or null when it isn't known. All spellings of its name will do.
const char *charmap_selector_get_encoding_name(const char *encoding);
