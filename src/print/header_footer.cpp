/*
 * Turns header and footer formats into text, draws them in three parts and keeps the list of known
 * formats. `hf_format_render` copies plain text and passes what stands in brackets to
 * `render_code`, which looks it up in `hf_codes`; `hf_draw` does this for the left, middle and
 * right format and fits the results into the line. The functions at the end share the `formats`
 * list: `print_init` puts the built-in entries first, and `store_user_hf_formats` relies on that
 * order to tell which ones to save.
 */
#include "print/header_footer.h"

#include "base/seen_text.h"
#include "base/text.h"
#include "core/format/format.h"
#include "core/format/format_render.h"
#include "core/prefs/prefs.h"
#include "core/sheet/sheet.h"
#include "core/value/date.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <array>
#include <ctime>
#include <string_view>

// ---- What the codes stand for

static std::string date_time_text(const HFRenderInfo *hfi, const char *format)
{
    const OwnedFormat parsed(style_format_new_XL(format, false));
    return format_value(parsed.get(), hfi->date_time.get(), nullptr, -1, nullptr);
}

static const char *uri_of(const HFRenderInfo *hfi)
{
    return hfi->sheet && hfi->sheet->workbook ? workbook_get_uri(hfi->sheet->workbook) : nullptr;
}

// The names are only marked for translation here; `render_code` translates them when it runs, as
// static data is set up before the program can choose its language.
static const struct {
    const char *name;
    std::string (*render)(const HFRenderInfo *hfi, const char *argument); // null without a ":"
} hf_codes[] = {
    {N_("tab"),
     [](const HFRenderInfo *hfi, const char *) { return hfi->sheet ? hfi->sheet->name_unquoted : _("Sheet"); }},
    {N_("page"), [](const HFRenderInfo *hfi, const char *) { return std::to_string(hfi->page); }},
    {N_("pages"), [](const HFRenderInfo *hfi, const char *) { return std::to_string(hfi->pages); }},
    {N_("date"),
     [](const HFRenderInfo *hfi, const char *format) { return date_time_text(hfi, format ? format : "dd-mmm-yyyy"); }},
    {N_("time"),
     [](const HFRenderInfo *hfi, const char *format) { return date_time_text(hfi, format ? format : "hh:mm"); }},
    {N_("file"),
     [](const HFRenderInfo *hfi, const char *) {
         const char *uri = uri_of(hfi);
         return uri ? ov_basename_from_uri(uri).value_or("") : _("File Name");
     }},
    {N_("path"),
     [](const HFRenderInfo *hfi, const char *) {
         const char *uri = uri_of(hfi);
         return uri ? ov_dirname_from_uri(uri, true).value_or("") : _("Path ");
     }},
};

// `code` is what stands between the brackets.
static std::string render_code(const std::string &code, const HFRenderInfo *hfi)
{
    // Translations are looked up once and kept, so a later change of language isn't noticed.
    static std::string translated[std::size(hf_codes)];
    const size_t colon = code.find(':'); // an argument may hold others
    const std::string name = code.substr(0, colon);
    std::string text;
    for (size_t i = 0; i < std::size(hf_codes); ++i) {
        if (translated[i].empty())
            translated[i] = text_casefold(_(hf_codes[i].name));
        // The English name and the translated one both count, in any letter case; an unknown code
        // gives nothing. For TIME:hh:mm:ss the argument is hh:mm:ss, while DATE: passes an empty
        // argument and not null, so the default format isn't used.
        if (!g_ascii_strcasecmp(name.c_str(), hf_codes[i].name) ||
            !g_utf8_collate(translated[i].c_str(), text_casefold(name).c_str()))
            text += hf_codes[i].render(hfi, colon == std::string::npos ? nullptr : code.c_str() + colon + 1);
    }
    return text;
}

HFRenderInfo hf_render_info_new()
{
    HFRenderInfo hfi;
    // The moment is taken once, so whatever is rendered with this record shows the same date and
    // time.
    hfi.date_time.reset(value_new_float(datetime_timet_to_serial_raw(time(nullptr), nullptr)));
    return hfi;
}

std::string hf_format_render(const char *format, const HFRenderInfo *hfi)
{
    g_return_val_if_fail(format != nullptr, "");
    g_return_val_if_fail(hfi != nullptr, "");
    std::string text;
    std::string_view rest = format;
    // Only the format is searched, not the text that a code gave, so a sheet named &[PAGE] appears
    // just so. On page 2 of 5, "Page &[PAGE] of &[PAGES]" becomes "Page 2 of 5".
    for (size_t start; (start = rest.find("&[")) != rest.npos;) {
        text += rest.substr(0, start);
        rest.remove_prefix(start + 2);
        const size_t end = rest.find(']');
        if (end == rest.npos) // what was begun and isn't finished says nothing
            return text;
        text += render_code(std::string(rest.substr(0, end)), hfi);
        rest.remove_prefix(end + 1);
    }
    return text.append(rest);
}

// ---- Drawing

// How wide the left, the middle and the right text may be, so that none stands on another. Where one is short, the others have
// more room.
static std::array<double, 3> shares(const std::array<double, 3> &widths, double whole)
{
    constexpr double gap = 6;
    const auto [left, middle, right] = widths;
    if (middle > 0) {
        // The middle text stays centred, so the wider side is reserved twice, but a third is open
        // to the middle in any case. With 300 in all and widths 50, 200 and 20 it gets 300 - 2 *
        // 56 = 188, and each side (300 - 188) / 2 - 6 = 50.
        const double own = std::min(middle, std::max(whole / 3, whole - 2 * (std::max(left, right) + gap)));
        return {(whole - own) / 2 - gap, own, (whole - own) / 2 - gap};
    }
    // Without a middle text each side may take what the other leaves, or half if that is more. Of
    // 300, widths 250 and 20 get 280 - 3 = 277 and 150 - 3 = 147.
    const auto beside = [&](double other) { return other > 0 ? std::max(whole / 2, whole - other) - gap / 2 : whole; };
    return {beside(right), 0, beside(left)};
}

void hf_draw(cairo_t *cr, PangoContext *context, const PangoFontDescription *font, const PrintHF &hf,
             const HFRenderInfo &info, double x, double width, double y, double above)
{
    std::array<Ref<PangoLayout>, 3> layouts; // from the left
    std::array<double, 3> widths = {};
    const auto size_of = [](PangoLayout *layout) {
        int text_width, text_height;
        pango_layout_get_size(layout, &text_width, &text_height);
        return std::pair(double(text_width) / PANGO_SCALE, double(text_height) / PANGO_SCALE);
    };
    for (int i = 0; i < 3; ++i) {
        const std::string &format = i == 0 ? hf.left_format : i == 1 ? hf.middle_format : hf.right_format;
        const std::string whole_text = hf_format_render(format.c_str(), &info);
        const std::string_view text = text_that_can_be_seen(whole_text);
        // An empty text keeps a null layout and the width 0, which leaves its room to the others.
        if (text.empty())
            continue;
        layouts[i] = Ref(pango_layout_new(context));
        pango_layout_set_font_description(layouts[i].get(), font);
        pango_layout_set_text(layouts[i].get(), text.data(), int(text.size()));
        widths[i] = size_of(layouts[i].get()).first;
    }
    const std::array<double, 3> room = shares(widths, width);
    for (int i = 0; i < 3; ++i) {
        PangoLayout *layout = layouts[i].get();
        if (!layout)
            continue;
        if (widths[i] > room[i]) {
            // In a very narrow line the room comes out negative, which Pango would take as no
            // limit.
            pango_layout_set_width(layout, int(std::max(room[i], 0.0) * PANGO_SCALE));
            pango_layout_set_ellipsize(layout, PANGO_ELLIPSIZE_END);
        }
        // Measured again, as shortening changes the width. With i from 0 to 2 the text goes to the
        // left edge, the centre or the right edge; an `above` of 0 hangs it below `y`, and 1
        // stands it on `y`.
        const auto [text_width, text_height] = size_of(layout);
        cairo_move_to(cr, x + (width - text_width) * i / 2, y - text_height * above);
        pango_cairo_show_layout(cr, layout);
    }
}

// ---- The known ones

static constexpr struct {
    const char *left, *middle, *right;
} base_formats[] = {
    {"", "", ""},
    {"", N_("Page &[PAGE]"), ""},
    {"", N_("Page &[PAGE] of &[PAGES]"), ""},
    {"", N_("&[TAB]"), ""},
    {N_("Page &[PAGE]"), N_("&[TAB]"), ""},
    {N_("Page &[PAGE]"), N_("&[TAB]"), N_("&[DATE]")},
    {"", N_("&[DATE]"), ""},
    {N_("&[TAB]"), N_("Page &[PAGE] of &[PAGES]"), N_("&[DATE]")},
};
static constexpr size_t most_stored = 9;

static std::deque<PrintHF> formats; // entries stay where they are

const std::deque<PrintHF> &hf_formats()
{
    return formats;
}

const PrintHF *print_hf_register(const PrintHF &hf)
{
    // Equal formats share one entry, and its pointer holds until `print_shutdown` clears the list.
    const auto known = std::find(formats.begin(), formats.end(), hf);
    return known != formats.end() ? &*known : &formats.emplace_back(hf);
}

void store_user_hf_formats()
{
    std::vector<std::string> left, middle, right;
    // At most the newest nine are saved, and none of the eight built-in ones: 20 entries start at
    // max(8, 11) = 11, and 10 entries at max(8, 1) = 8.
    const size_t last = formats.size(), latest = last - std::min(last, most_stored);
    for (size_t i = std::max(std::size(base_formats), latest); i < last; ++i) {
        left.push_back(formats[i].left_format);
        middle.push_back(formats[i].middle_format);
        right.push_back(formats[i].right_format);
    }
    qdl_gconf_set_print_header_formats(left, middle, right);
}

void print_init()
{
    const auto translated = [](const char *text) { return *text ? _(text) : ""; }; // "" has the catalogue's description
    for (const auto &[left, middle, right] : base_formats)
        formats.push_back({translated(left), translated(middle), translated(right)});
    const QdlAppPrefs &prefs = *qdl_app_prefs;
    // Should the saved lists differ in length, only complete triples are taken.
    const size_t count = std::min(
        {prefs.printsetup_hf_left.size(), prefs.printsetup_hf_middle.size(), prefs.printsetup_hf_right.size()});
    for (size_t i = 0; i < count; ++i)
        formats.push_back({prefs.printsetup_hf_left[i], prefs.printsetup_hf_middle[i], prefs.printsetup_hf_right[i]});
}

void print_shutdown()
{
    // Has to come before the clearing, or empty lists would replace the saved ones.
    store_user_hf_formats();
    formats.clear();
}
