// What the core wants of the display, which only the windows' toolkit reaches. The floor of the windows fills it in; without
// a display all of it is null.

#pragma once

#include <pango/pango.h>

struct Display {
    PangoContext *(*font_context)() = nullptr; // a new reference: fonts as the display draws them
    void (*give_up_selections)() = nullptr;    // what was copied here can't be pasted any more
};
inline Display core_display;
