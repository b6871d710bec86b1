/*
 * Makes, copies, merges and shifts the records of how a sheet is printed. A new record starts from
 * the preferences; the table of yes-or-no settings lets creation and merging walk the same
 * entries. Merging compares two records part by part and writes only what differs into a third, so
 * that one edit can go to a sheet whose other settings vary. The getters and setters at the end
 * report a null record through GLib and leave it at that.
 */
#include "core/sheet/print_info.h"

#include "base/text.h"
#include "core/formula/range_text.h"
#include "core/prefs/prefs.h"
#include "core/sheet/colrow_shift.h"
#include "core/style/style.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// The default middle text holds only while the list is empty. One stored text, even an empty one,
// replaces it: {"a"} gives "a" on the left and nothing in the middle or on the right.
static PrintHF header_or_footer(const std::vector<std::string> &texts, const char *middle)
{
    const auto text = [&](size_t i) { return i < texts.size() ? texts[i] : std::string(); };
    return texts.empty() ? PrintHF{"", middle, ""} : PrintHF{text(0), text(1), text(2)};
}

// `use` is whether the text could be parsed as a range, so an unreadable preference means that
// nothing repeats.
static PrintRepeat repeat(const std::string &text)
{
    PrintRepeat result;
    result.use = parse_range(text.c_str(), &result.range);
    return result;
}

using Info = PrintInformation;
using Prefs = QdlAppPrefs;
// Draft and comments have no preference, so whoever walks the table must test for null first. A
// new flag needs an entry here to be merged by print_info_take_changes, and a larger array size.
const std::array<PrintChoice, 8> print_choices = {{
    {"vcenter", &Info::center_vertically, &Prefs::printsetup_center_vertically, qdl_gconf_set_print_center_vertically},
    {"hcenter", &Info::center_horizontally, &Prefs::printsetup_center_horizontally,
     qdl_gconf_set_print_center_horizontally},
    {"grid", &Info::print_grid_lines, &Prefs::printsetup_print_grid_lines, qdl_gconf_set_print_grid_lines},
    {"even_if_only_styles", &Info::print_even_if_only_styles, &Prefs::printsetup_print_even_if_only_styles,
     qdl_gconf_set_print_even_if_only_styles},
    {"monochrome", &Info::print_black_and_white, &Prefs::printsetup_print_black_n_white,
     qdl_gconf_set_print_black_and_white},
    {"draft", &Info::print_as_draft, nullptr, nullptr},
    {"comments", &Info::print_comments, nullptr, nullptr},
    {"titles", &Info::print_titles, &Prefs::printsetup_print_titles, qdl_gconf_set_print_titles},
}};

// The names stand in the order of the enum, so the index that matches is the orientation: "R0" is
// at 1, which is PRINT_PORTRAIT. Without the key the name is null, which g_strcmp0 accepts and
// which equals none of them.
std::optional<PrintOrientation> printer_config_orientation(GKeyFile *config)
{
    const OwnedText name(g_key_file_get_string(config, PRINTER_CONFIG_GROUP, PRINTER_CONFIG_ORIENTATION, nullptr));
    for (int i = PRINT_LANDSCAPE; i <= PRINT_PORTRAIT_REVERSED; ++i)
        if (g_strcmp0(name.get(), printer_config_orientations[i]) == 0)
            return PrintOrientation(i);
    return std::nullopt;
}

static PrintOrientation preferred_orientation(const std::string &printer_config)
{
    const Owned<GKeyFile, g_key_file_unref> config(g_key_file_new());
    const bool is_known =
        !printer_config.empty() && g_key_file_load_from_data(config.get(), printer_config.c_str(),
                                                             printer_config.size(), G_KEY_FILE_NONE, nullptr);
    return is_known ? printer_config_orientation(config.get()).value_or(PRINT_PORTRAIT) : PRINT_PORTRAIT;
}

// The caller owns the record and hands it to print_info_free. The preferences must be there
// already. What isn't set here keeps the defaults of the struct, such as one copy and no paper. Of
// the preferred printer configuration only the orientation is taken, not the text.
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
    for (const PrintChoice &choice : print_choices)
        if (choice.preference)
            pi->*choice.choice = prefs.*choice.preference;
    pi->print_order = prefs.printsetup_right_then_down ? PRINT_RIGHT_THEN_DOWN : PRINT_DOWN_THEN_RIGHT;
    pi->header = header_or_footer(prefs.printsetup_header, _("&[TAB]"));
    pi->footer = header_or_footer(prefs.printsetup_footer, _("Page &[PAGE]"));
    pi->orientation = preferred_orientation(prefs.printsetup_printer_config);
    return pi;
}

// The texts are held by value, so the copy shares none of them and needs its own print_info_free.
PrintInformation *print_info_dup(const PrintInformation *pi)
{
    g_return_val_if_fail(pi != nullptr, nullptr);
    return new PrintInformation(*pi);
}

void print_info_free(PrintInformation *pi)
{
    delete pi;
}

// The configurations are lists of keys, of which each stands for itself.
static void take_changed_keys(std::optional<std::string> &config, const std::optional<std::string> &before,
                              const std::optional<std::string> &after)
{
    // No configuration counts as one without keys, so with no `before` each key in `after` is new.
    const auto keys_of = [](const std::optional<std::string> &text) {
        Owned<GKeyFile, g_key_file_unref> keys(g_key_file_new());
        if (text)
            g_key_file_load_from_data(keys.get(), text->data(), text->size(), G_KEY_FILE_NONE, nullptr);
        return keys;
    };
    const auto own = keys_of(config), old_keys = keys_of(before), new_keys = keys_of(after);
    bool has_changed = false;
    // Only the keys of `after` are visited; one that it lacks stays in `config`. With b=2 before
    // and b=3 after, a `config` of a=9 becomes a=9 and b=3.
    const Owned<char *, g_strfreev> groups(g_key_file_get_groups(new_keys.get(), nullptr));
    for (char **group = groups.get(); *group; ++group) {
        const Owned<char *, g_strfreev> keys(g_key_file_get_keys(new_keys.get(), *group, nullptr, nullptr));
        for (char **key = keys.get(); *key; ++key) {
            const OwnedText now(g_key_file_get_value(new_keys.get(), *group, *key, nullptr));
            if (!g_strcmp0(now.get(), OwnedText(g_key_file_get_value(old_keys.get(), *group, *key, nullptr)).get()))
                continue;
            g_key_file_set_value(own.get(), *group, *key, now.get());
            has_changed = true;
        }
    }
    // Without a change the text isn't written anew, which also keeps an absent configuration
    // absent.
    if (has_changed)
        config = OwnedText(g_key_file_to_data(own.get(), nullptr, nullptr)).get();
}

// `pi` may differ from `before`. If the copies go from 1 to 2, a `pi` with 5 gets 2; if they are 1
// in both, it keeps its 5.
void print_info_take_changes(PrintInformation *pi, const PrintInformation &before, const PrintInformation &after)
{
    const auto take = [&](auto &&part_of) {
        if (!(part_of(before) == part_of(after)))
            part_of(*pi) = part_of(after);
    };
// The lambda is generic because `pi` can be changed while the other two are const.
#define TAKE(part) take([](auto &info) -> auto & { return info.part; })
    TAKE(scaling.type);
    TAKE(scaling.percentage.x);
    TAKE(scaling.percentage.y);
    TAKE(scaling.dim.cols);
    TAKE(scaling.dim.rows);
    TAKE(margins.top.points);
    TAKE(margins.top.desired_display);
    TAKE(margins.bottom.points);
    TAKE(margins.bottom.desired_display);
    // A repeat goes with its switch and its range, and a header with its three texts, even if only
    // the left one was edited.
    TAKE(repeat_top);
    TAKE(repeat_left);
    TAKE(print_order);
    TAKE(header);
    TAKE(footer);
    TAKE(orientation);
    TAKE(n_copies);
    TAKE(paper);
#undef TAKE
    for (const PrintChoice &choice : print_choices)
        take([&](auto &info) -> auto & { return info.*choice.choice; });
    take_changed_keys(pi->printer_config, before.printer_config, after.printer_config);

    // As long as nobody has set one of these, all four are 0 and the printer's hold.
    using Margins = decltype(pi->margins);
    constexpr double Margins::*edges[] = {&Margins::left, &Margins::right, &Margins::header, &Margins::footer};
    const auto differs = [&](double Margins::*edge) { return before.margins.*edge != after.margins.*edge; };
    const bool has_none = std::ranges::all_of(edges, [&](double Margins::*edge) { return pi->margins.*edge == 0; });
    // Once one edge is set, a 0 in the others no longer means that none was chosen. So a `pi` with
    // four zeros takes all of them: if left goes from 20 to 30 and right is 20 in both, it gets 30
    // and 20, not 30 and 0.
    const bool takes_all = has_none && std::ranges::any_of(edges, differs);
    for (double Margins::*edge : edges)
        if (takes_all || differs(edge))
            pi->margins.*edge = after.margins.*edge;
}

void print_info_shift(PrintInformation *pi, const ColRowShift &shift)
{
    // These are references into the record, so the assignments below change it.
    auto &[use, range] = shift.is_cols ? pi->repeat_left : pi->repeat_top;
    range_normalize(&range);
    int &start = shift.is_cols ? range.start.col : range.start.row,
        &end = shift.is_cols ? range.end.col : range.end.row;
    const auto run = shift.follow({start, end});
    // Without a resulting run the repeat is switched off and its old range stays. A repeat that
    // was off isn't switched on, though its range still moves.
    use = use && run;
    if (run) {
        start = run->first;
        end = run->last;
    }
}

void qdl_gconf_set_hf_font(const QdlStyle *style)
{
    g_return_if_fail(style != nullptr);
    if (mstyle_is_element_set(style, MSTYLE_FONT_NAME))
        qdl_gconf_set_hf_font_name(mstyle_get_font_name(style));
    if (mstyle_is_element_set(style, MSTYLE_FONT_SIZE))
        qdl_gconf_set_hf_font_size(mstyle_get_font_size(style));
    if (mstyle_is_element_set(style, MSTYLE_FONT_BOLD))
        qdl_gconf_set_hf_font_bold(mstyle_get_font_bold(style));
    if (mstyle_is_element_set(style, MSTYLE_FONT_ITALIC))
        qdl_gconf_set_hf_font_italic(mstyle_get_font_italic(style));
}

// ---- Single settings

void print_info_get_margins(const PrintInformation *pi, double *header, double *footer, double *left, double *right)
{
    // With a null record the results aren't written, so the caller has to give them a value first.
    g_return_if_fail(pi != nullptr);
    for (const auto &[result, points] : {std::pair(header, pi->margins.header),
                                         {footer, pi->margins.footer},
                                         {left, pi->margins.left},
                                         {right, pi->margins.right}})
        if (result)
            *result = points;
}

// All four are doubles, in the order header, footer, left, right: the compiler won't notice a
// swap.
void print_info_set_margins(PrintInformation *pi, double header, double footer, double left, double right)
{
    print_info_set_margin_header(pi, header);
    print_info_set_margin_footer(pi, footer);
    print_info_set_margin_left(pi, left);
    print_info_set_margin_right(pi, right);
}

void print_info_set_margin_header(PrintInformation *pi, double points)
{
    g_return_if_fail(pi != nullptr);
    pi->margins.header = points;
}

void print_info_set_margin_footer(PrintInformation *pi, double points)
{
    g_return_if_fail(pi != nullptr);
    pi->margins.footer = points;
}

void print_info_set_margin_left(PrintInformation *pi, double points)
{
    g_return_if_fail(pi != nullptr);
    pi->margins.left = points;
}

void print_info_set_margin_right(PrintInformation *pi, double points)
{
    g_return_if_fail(pi != nullptr);
    pi->margins.right = points;
}

int print_info_get_n_copies(const PrintInformation *pi)
{
    g_return_val_if_fail(pi != nullptr, 1);
    return pi->n_copies;
}

void print_info_set_n_copies(PrintInformation *pi, int copies)
{
    g_return_if_fail(pi != nullptr);
    pi->n_copies = copies;
}

// The text belongs to the record and holds until its paper is set again or the record is freed.
const char *print_info_get_paper(const PrintInformation *pi)
{
    g_return_val_if_fail(pi != nullptr, "A4");
    return pi->paper ? pi->paper->c_str() : nullptr;
}

void print_info_set_paper(PrintInformation *pi, const char *paper)
{
    g_return_if_fail(pi != nullptr);
    pi->paper = optional_text(paper);
}

PrintOrientation print_info_get_orientation(const PrintInformation *pi)
{
    g_return_val_if_fail(pi != nullptr, PRINT_PORTRAIT);
    return pi->orientation;
}

// The printer configuration isn't touched, so an orientation named in there stays the same.
void print_info_set_orientation(PrintInformation *pi, PrintOrientation orientation)
{
    g_return_if_fail(pi != nullptr);
    pi->orientation = orientation;
}
