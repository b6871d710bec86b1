#include "core/sheet/print_info.h"

#include "core/prefs/prefs.h"
#include "core/value/range_text.h"

#include <glib/gi18n-lib.h>

static PrintHF header_or_footer(const std::vector<std::string> &texts, const char *middle)
{
    const auto text = [&](size_t i) { return i < texts.size() ? texts[i] : std::string(); };
    return texts.empty() ? PrintHF{"", middle, ""} : PrintHF{text(0), text(1), text(2)};
}

static PrintRepeat repeat(const std::string &text)
{
    PrintRepeat result;
    result.use = parse_range(text.c_str(), &result.range);
    return result;
}

PrintInformation *print_info_new()
{
    const QdlAppPrefs &prefs = *qdl_app_prefs;
    auto *pi = new PrintInformation;
    pi->scaling.type = prefs.printsetup_scale_percentage ? PRINT_SCALE_PERCENTAGE : PRINT_SCALE_FIT_PAGES;
    pi->scaling.percentage = {prefs.printsetup_scale_percentage_value, prefs.printsetup_scale_percentage_value};
    pi->scaling.dim = {prefs.printsetup_scale_width, prefs.printsetup_scale_height};
    pi->margins.top = {prefs.printsetup_margin_top.points, PRINT_UNIT_CM};
    pi->margins.bottom = {prefs.printsetup_margin_bottom.points, PRINT_UNIT_CM};
    pi->repeat_top = repeat(prefs.printsetup_repeat_top);
    pi->repeat_left = repeat(prefs.printsetup_repeat_left);
    pi->center_vertically = prefs.printsetup_center_vertically;
    pi->center_horizontally = prefs.printsetup_center_horizontally;
    pi->print_grid_lines = prefs.printsetup_print_grid_lines;
    pi->print_even_if_only_styles = prefs.printsetup_print_even_if_only_styles;
    pi->print_black_and_white = prefs.printsetup_print_black_n_white;
    pi->print_titles = prefs.printsetup_print_titles;
    pi->print_order = prefs.printsetup_right_then_down ? PRINT_RIGHT_THEN_DOWN : PRINT_DOWN_THEN_RIGHT;
    pi->header = header_or_footer(prefs.printsetup_header, _("&[TAB]"));
    pi->footer = header_or_footer(prefs.printsetup_footer, _("Page &[PAGE]"));
    return pi;
}

PrintInformation *print_info_dup(const PrintInformation *pi)
{
    g_return_val_if_fail(pi != nullptr, nullptr);
    return new PrintInformation(*pi);
}

void print_info_free(PrintInformation *pi)
{
    delete pi;
}

// ---- Units

static const struct {
    const char *abbreviation, *abbreviations, *name, *names;
} units[] = {
    {"Pt", "Pts", "Point", "Points"},
    {"mm", "mms", "Millimeter", "Millimeters"},
    {"cm", "cms", "Centimeter", "Centimeters"},
    {"In", "Ins", "Inch", "Inches"},
};

std::optional<PrintUnitKind> unit_name_to_unit(const char *name)
{
    g_return_val_if_fail(name != nullptr, std::nullopt);
    for (const PrintUnitKind unit : {PRINT_UNIT_POINT, PRINT_UNIT_MM, PRINT_UNIT_CM, PRINT_UNIT_INCH}) {
        const auto &[abbreviation, abbreviations, full, plural] = units[unit];
        for (const char *known : {abbreviation, abbreviations, full, plural})
            if (!g_ascii_strcasecmp(name, known))
                return unit;
    }
    return std::nullopt;
}

const char *unit_name(PrintUnitKind unit)
{
    return units[unit].abbreviation;
}
