/*
 * Fills one static record with the user's preferences and writes changes back to the store. The
 * key table is expanded twice: into the reads, where the type of the field picks the overload of
 * take, and into constants by which the setters find a field's key and bounds. qdl_conf_init has
 * to run before the record is of use. Setters change record and store together, except for the
 * autoformat folders, whose fields wait for the next read. The resolution comes from the record if
 * the user chose one, otherwise from the figure set for the screen.
 */
#include "core/prefs/prefs.h"

#include "base/places.h"
#include "core/prefs/bounds.h"
#include "core/prefs/prefs_store.h"
#include "core/prefs/screen_dpi.h"

#include <algorithm>
#include <utility>

// A macro and not a constant, so that it joins with the key literals of the table at compile time.
#define ROOT "/apps/quadrel/"

// Written in this file alone; everybody else sees it through the const pointer below.
static QdlAppPrefs prefs;
const QdlAppPrefs *const qdl_app_prefs = &prefs;

// ---- Reading: one form for each type of field. `stored`: the store is asked, else the field takes its default.

static void take(bool stored, const char *key, bool *field, bool initial, const PreferenceBounds &)
{
    *field = stored ? ov_conf_load_bool(key, initial) : initial;
}

// The bounds are kept as double for all numbers and are cut to int here.
static void take(bool stored, const char *key, int *field, int initial, const PreferenceBounds &bounds)
{
    *field = stored ? ov_conf_load_int(key, int(bounds.least), int(bounds.most), initial) : initial;
}

static void take(bool stored, const char *key, float *field, double initial, const PreferenceBounds &bounds)
{
    *field = float(stored ? ov_conf_load_double(key, bounds.least, bounds.most, initial) : initial);
}

// The stored number is in points. The unit beside it isn't stored, so that after each start it is
// centimetres again, whatever the setter was given.
static void take(bool stored, const char *key, PrintUnit *field, double initial, const PreferenceBounds &bounds)
{
    *field = {stored ? ov_conf_load_double(key, bounds.least, bounds.most, initial) : initial, PRINT_UNIT_CM};
}

static void take(bool stored, const char *key, std::string *field, const char *initial, const PreferenceBounds &)
{
    *field = stored ? ov_conf_load_string(key).value_or(initial) : initial;
}

static void take(bool stored, const char *key, std::vector<std::string> *field, const std::vector<std::string> &initial,
                 const PreferenceBounds &)
{
    *field = stored ? ov_conf_load_str_list(key) : initial;
}

static void read_stage(int wanted, bool stored)
{
// A row without bounds leaves __VA_ARGS__ empty, which gives the default PreferenceBounds. The
// type column isn't used here: the field's own type decides which take is called, so the two must
// agree.
#define PREFERENCE(stage, type, key, field, initial, summary, ...) \
    if (stage == wanted)                                           \
        take(stored, ROOT key, &prefs.field, initial, PreferenceBounds(__VA_ARGS__));
#define STORED(...)
#include "core/prefs/key_table.h"
#undef PREFERENCE
#undef STORED
}

static void read_second_stage(bool stored)
{
    // The read has to come first: it puts the bare folder names into the fields, and the next
    // lines turn them into whole paths. As each call starts again from the bare name, a second
    // call doesn't lengthen a path twice.
    read_stage(2, stored);
    prefs.autoformat_sys_dir = qdl_sys_data_dir(prefs.autoformat_sys_dir.c_str());
    prefs.autoformat_usr_dir = qdl_usr_dir(prefs.autoformat_usr_dir.c_str()).value_or("");
}

static double screen_dpi = 96;
// Indexed with the same bool as qdl_app_display_dpi_get: false is vertical, true is horizontal.
static bool has_own_dpi[2]; // vertically and horizontally: the user chose one

static guint second_stage; // its timer, or 0

void qdl_conf_init(bool defer)
{
    read_stage(1, true);
    // The value alone can't tell a chosen 96 from the default 96, so the store is asked whether
    // the key is set.
    has_own_dpi[false] = ov_conf_is_set(ROOT "core/gui/screen/verticaldpi");
    has_own_dpi[true] = ov_conf_is_set(ROOT "core/gui/screen/horizontaldpi");
    // When deferred, this fills the second stage with defaults, so that no field is left without a
    // value before the timer runs. That later read overwrites the fields, so a setter called in
    // between relies on the store to give its value back.
    read_second_stage(!defer);
    if (defer)
        second_stage = g_timeout_add(
            1000,
            [](gpointer) -> gboolean {
                // The source ends with this call; a number left here would make qdl_conf_shutdown
                // remove a source that is gone.
                second_stage = 0;
                read_second_stage(true);
                return G_SOURCE_REMOVE;
            },
            nullptr);
}

void qdl_conf_shutdown()
{
    // A pending second stage must be dropped before the store closes, or the timer would read from
    // it afterwards.
    if (second_stage)
        g_source_remove(std::exchange(second_stage, 0));
    ov_conf_shutdown();
}

// ---- Setting

// What the table says of a field.
template <auto field>
constexpr const char *key_of = nullptr;
// Specialized below for each field of the table. The pointer to the member is the template
// argument, so a setter needs to name just the field and can't pair it with a wrong key.
template <auto field>
constexpr PreferenceBounds bounds_of;
#define PREFERENCE(stage, type, key, field, initial, summary, ...) \
    template <>                                                    \
    constexpr const char *key_of<&QdlAppPrefs::field> = ROOT key;  \
    template <>                                                    \
    constexpr PreferenceBounds bounds_of<&QdlAppPrefs::field> = {__VA_ARGS__};
#define STORED(...)
#include "core/prefs/key_table.h"

template <auto field>
static void set(bool val)
{
    ov_conf_set_bool(key_of<field>, prefs.*field = val);
}

template <auto field>
static void set(int val)
{
    // Setting may be stricter than reading: an undo_maxnum of 0 is accepted from the store, but a
    // 0 that is set becomes 1, and 20000 becomes 10000. Record and store get the same clamped
    // number.
    prefs.*field = std::clamp(val, int(bounds_of<field>.least_set), int(bounds_of<field>.most_set));
    ov_conf_set_int(key_of<field>, prefs.*field);
}

template <auto field>
static void set(double val)
{
    // The store gets the clamped double and the field its float. Storing the float instead would
    // write 0.6 as about 0.60000002.
    val = std::clamp(val, bounds_of<field>.least_set, bounds_of<field>.most_set);
    prefs.*field = float(val);
    ov_conf_set_double(key_of<field>, val);
}

template <auto field>
static void set(const char *val)
{
    // Assigning null to a std::string is undefined, so null is refused before the record or the
    // store is touched.
    g_return_if_fail(val != nullptr);
    prefs.*field = val;
    ov_conf_set_string(key_of<field>, val);
}

template <auto field>
static void set(const std::vector<std::string> &val)
{
    prefs.*field = val;
    ov_conf_set_str_list(key_of<field>, val);
}

// The type selects the overload of set, so that it has to suit the field as well as the
// declaration in prefs.h; another type would define a different function and leave the declared
// one without a body.
#define SETTER(name, type, field)       \
    void qdl_gconf_set_##name(type val) \
    {                                   \
        set<&QdlAppPrefs::field>(val);  \
    }
using List = const std::vector<std::string> &;

// clang-format off
SETTER(default_font_name, const char *, defaultfont_name)
SETTER(default_font_size, double, defaultfont_size)
SETTER(default_font_bold, bool, defaultfont_bold)
SETTER(default_font_italic, bool, defaultfont_italic)
SETTER(plugin_file_states, List, plugins_file_states)
SETTER(plugin_extra_dirs, List, plugins_extra_dirs)
SETTER(active_plugins, List, plugins_active)
SETTER(activate_new_plugins, bool, plugins_activate_new)
SETTER(recent_funcs, List, functionselector_recentfunctions)
SETTER(num_recent_functions, int, functionselector_num_of_recent)
SETTER(file_history_files, List, file_history_files)
SETTER(file_history_number, int, file_history_n)
SETTER(undo_size, int, undo_size)
SETTER(undo_max_number, int, undo_maxnum)
SETTER(max_descriptor_width, int, undo_max_descriptor_width)
SETTER(show_sheet_name, bool, undo_show_sheet_name)
SETTER(all_sheets, bool, printsetup_all_sheets)
SETTER(printer_config, const char *, printsetup_printer_config)
SETTER(hf_font_name, const char *, printsetup_hf_font_name)
SETTER(hf_font_size, double, printsetup_hf_font_size)
SETTER(hf_font_bold, bool, printsetup_hf_font_bold)
SETTER(hf_font_italic, bool, printsetup_hf_font_italic)
SETTER(print_center_horizontally, bool, printsetup_center_horizontally)
SETTER(print_center_vertically, bool, printsetup_center_vertically)
SETTER(print_grid_lines, bool, printsetup_print_grid_lines)
SETTER(print_even_if_only_styles, bool, printsetup_print_even_if_only_styles)
SETTER(print_black_and_white, bool, printsetup_print_black_n_white)
SETTER(print_titles, bool, printsetup_print_titles)
SETTER(print_order_right_then_down, bool, printsetup_right_then_down)
SETTER(print_scale_percentage, bool, printsetup_scale_percentage)
SETTER(print_scale_percentage_value, double, printsetup_scale_percentage_value)
SETTER(print_scale_width, int, printsetup_scale_width)
SETTER(print_scale_height, int, printsetup_scale_height)
SETTER(print_repeat_top, const char *, printsetup_repeat_top)
SETTER(print_repeat_left, const char *, printsetup_repeat_left)
SETTER(gui_window_x, double, gui_window_x)
SETTER(gui_window_y, double, gui_window_y)
SETTER(gui_zoom, double, gui_window_zoom)
SETTER(gui_transition_keys, bool, gui_editing_transitionkeys)
SETTER(gui_livescrolling, bool, gui_editing_livescrolling)
SETTER(autocomplete, bool, gui_editing_autocomplete)
SETTER(unfocused_rs, bool, dialogs_rs_unfocused)
SETTER(prefer_clipboard, bool, cut_and_paste_prefer_clipboard)
SETTER(workbook_nsheets, int, workbook_n_sheet)
SETTER(xml_compression, int, xml_compression_level)
SETTER(file_overwrite, bool, file_save_def_overwrite)
SETTER(file_single_sheet_save, bool, file_save_single_sheet)
SETTER(latex_use_utf8, bool, plugin_latex_use_utf8)
SETTER(sort_retain_form, bool, sort_default_retain_formats)
SETTER(sort_by_case, bool, sort_default_by_case)
SETTER(sort_ascending, bool, sort_default_ascending)
SETTER(sort_dialog_max_initial, int, sort_dialog_max_initial_clauses)
// clang-format on

void qdl_gconf_set_autoformat_sys_dirs(const char *dir)
{
    // Only the store is written, because the field holds a whole path and the argument is a bare
    // name that read_second_stage has yet to resolve.
    ov_conf_set_string(key_of<&QdlAppPrefs::autoformat_sys_dir>, dir);
}
void qdl_gconf_set_autoformat_usr_dirs(const char *dir)
{
    ov_conf_set_string(key_of<&QdlAppPrefs::autoformat_usr_dir>, dir);
}

void qdl_gconf_set_printer_header(const char *left, const char *middle, const char *right)
{
    // The braces make one list of three entries, in this fixed order. None of the three may be
    // null, since each becomes a std::string; an empty part is passed as "".
    set<&QdlAppPrefs::printsetup_header>({left, middle, right});
}
void qdl_gconf_set_printer_footer(const char *left, const char *middle, const char *right)
{
    set<&QdlAppPrefs::printsetup_footer>({left, middle, right});
}
void qdl_gconf_set_print_header_formats(const std::vector<std::string> &left, const std::vector<std::string> &middle,
                                        const std::vector<std::string> &right)
{
    set<&QdlAppPrefs::printsetup_hf_left>(left);
    set<&QdlAppPrefs::printsetup_hf_middle>(middle);
    set<&QdlAppPrefs::printsetup_hf_right>(right);
}

void qdl_gconf_set_gui_resolution_h(double dpi)
{
    // Clamped to 50 and 250, so that 300 becomes 250. The flag then makes qdl_app_display_dpi_get
    // use the field in place of the screen's figure.
    set<&QdlAppPrefs::gui_screen_horizontaldpi>(dpi);
    has_own_dpi[true] = true;
}

void qdl_gconf_set_gui_resolution_v(double dpi)
{
    set<&QdlAppPrefs::gui_screen_verticaldpi>(dpi);
    has_own_dpi[false] = true;
}

void qdl_gconf_set_gui_resolution_of_screen(bool follow)
{
    if (!follow) {
        // Freezes what is in effect now: with a screen of 96 and nothing chosen, 96 is stored for
        // both directions, and later changes of the screen's figure no longer count.
        qdl_gconf_set_gui_resolution_h(qdl_app_display_dpi_get(true));
        qdl_gconf_set_gui_resolution_v(qdl_app_display_dpi_get(false));
        return;
    }
    // Removing the keys lets the next start find them unset, and clearing the flags has the same
    // effect for this run. The fields keep their old numbers, which qdl_app_display_dpi_get then
    // passes over.
    ov_conf_reset(key_of<&QdlAppPrefs::gui_screen_horizontaldpi>);
    ov_conf_reset(key_of<&QdlAppPrefs::gui_screen_verticaldpi>);
    has_own_dpi[true] = has_own_dpi[false] = false;
}

void qdl_gconf_set_print_tb_margins(const PrintUnit &top, const PrintUnit &bottom)
{
    // The record keeps the unit along with the length, while the store gets the points alone.
    prefs.printsetup_margin_top = top;
    prefs.printsetup_margin_bottom = bottom;
    ov_conf_set_double(key_of<&QdlAppPrefs::printsetup_margin_top>, top.points);
    ov_conf_set_double(key_of<&QdlAppPrefs::printsetup_margin_bottom>, bottom.points);
}

// ---- What other modules ask for

static bool transition_keys_set, transition_keys;

bool qdl_app_use_auto_complete()
{
    return prefs.gui_editing_autocomplete;
}

bool qdl_app_live_scrolling()
{
    return prefs.gui_editing_livescrolling;
}

int qdl_app_auto_expr_recalc_lag()
{
    // May be negative, as the table allows -5000 to 5000, and is the default of 200 until the
    // second stage is read.
    return prefs.gui_editing_recalclag;
}

bool qdl_app_use_transition_keys()
{
    // Once a state was set for this run it wins, even over a preference that is changed later.
    return transition_keys_set ? transition_keys : prefs.gui_editing_transitionkeys;
}

void qdl_app_set_transition_keys(bool state)
{
    transition_keys_set = true;
    transition_keys = state;
}

double qdl_app_display_dpi_get(bool horizontal)
{
    if (!has_own_dpi[horizontal])
        return screen_dpi;
    return horizontal ? prefs.gui_screen_horizontaldpi : prefs.gui_screen_verticaldpi;
}

void qdl_app_set_screen_dpi(double dpi)
{
    screen_dpi = dpi;
}

double qdl_app_get_screen_dpi()
{
    return screen_dpi;
}

double qdl_app_dpi_to_pixels()
{
    // A point is 1/72 inch, so 96 dpi give 1.33 pixels. If the directions differ, the smaller
    // counts: 120 and 96 give 1.33 too.
    return std::min(qdl_app_display_dpi_get(true), qdl_app_display_dpi_get(false)) / 72;
}
