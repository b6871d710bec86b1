// The fonts in use: one record for each distinct description, with a small number as its index.
//
// A font lives until its last holder gives it back; its index is then free for the next new one. Whoever keeps
// something for a font asks to be told when it goes. Index 0 is "Sans 8", which stays as long as the library runs.

#pragma once

#include "base/own.h"

#include <pango/pango.h>

#include <functional>
#include <string>

struct OvFont {
    Owned<PangoFontDescription, pango_font_description_free> desc;
    int ref_count; // one of them is the registry's own
    int font_index;
};

void ov_font_init();
void ov_font_shutdown();

// Each gives the caller a reference. The first takes over the description, and completes it from "Sans 8"; the last gives
// null when nothing has that index.
OvFont *ov_font_new_by_desc(PangoFontDescription *desc);
OvFont *ov_font_new_by_name(const char *name); // as Pango writes them: "Sans Bold 8"
OvFont *ov_font_new_by_index(int index);

OvFont *ov_font_ref(OvFont *font);
void ov_font_unref(OvFont *font);

// The description as a text, which `ov_font_new_by_name` reads back.
std::string ov_font_as_str(const OvFont *font);
bool ov_font_eq(const OvFont *a, const OvFont *b);

// Calls `watcher` with each font that goes, the latest watcher first, until the number returned here is unregistered.
int ov_font_cache_register(std::function<void(const OvFont *)> watcher);
void ov_font_cache_unregister(int watcher);

// Makes a font map forget the fonts that it has loaded.
void ov_pango_fc_font_map_cache_clear(PangoFontMap *font_map);
