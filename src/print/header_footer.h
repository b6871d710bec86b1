// Headers and footers: three texts each, with codes such as "&[PAGE]" or "&[DATE:yyyy-mm-dd]" that stand for something on
// every page, and the list of those from which a person chooses.
//
// A code is its name, in any letter case and also as translated, and perhaps ":" and an argument. One that isn't known
// stands for nothing.

#pragma once

#include "core/sheet/print_info.h"
#include "core/value/value.h"

#include <pango/pangocairo.h>

#include <deque>

// What the codes refer to. One record serves a whole job, so that all its pages show the same time.
struct HFRenderInfo {
    const Sheet *sheet = nullptr; // null for a sample
    int page = 0, pages = 0;
    OwnedValue date_time;
};

HFRenderInfo hf_render_info_new(); // at this moment
std::string hf_format_render(const char *format, const HFRenderInfo *hfi);
// The three texts beside each other from `x` on: none stands on another. `above`: how much of their height is above `y`, from 0 to 1.
void hf_draw(cairo_t *cr, PangoContext *context, const PangoFontDescription *font, const PrintHF &hf,
             const HFRenderInfo &info, double x, double width, double y, double above);

// The known ones: those that everybody has, then the user's own, the latest last.
const std::deque<PrintHF> &hf_formats();
const PrintHF *print_hf_register(const PrintHF &hf); // the known one that is equal, or the new entry
void store_user_hf_formats();                        // as preferences; of the user's own, the latest nine

// The program enters these for CORE_STAGE_PRINTING.
void print_init();
void print_shutdown();
