#include "core/prefs/prefs.h"

#include "core/base/places.h"
#include "core/prefs/prefs_store.h"

#include <algorithm>

#define ROOT "/apps/quadrel/"

static QdlAppPrefs prefs;
const QdlAppPrefs *const qdl_app_prefs = &prefs;

// ---- Reading: one form for each type of field. `stored`: the store is asked, else the field takes its default.

static void take(bool stored, const char *key, bool *field, bool initial)
{
    *field = stored ? ov_conf_load_bool(key, initial) : initial;
}

static void take(bool stored, const char *key, int *field, int initial, int least, int most)
{
    *field = stored ? ov_conf_load_int(key, least, most, initial) : initial;
}

static void take(bool stored, const char *key, float *field, double initial, double least, double most)
{
    *field = float(stored ? ov_conf_load_double(key, least, most, initial) : initial);
}

static void take(bool stored, const char *key, PrintUnit *field, double initial, double least, double most)
{
    *field = {stored ? ov_conf_load_double(key, least, most, initial) : initial, PRINT_UNIT_CM};
}

static void take(bool stored, const char *key, std::string *field, const char *initial)
{
    *field = stored ? ov_conf_load_string(key).value_or(initial) : initial;
}

static void take(bool stored, const char *key, std::vector<std::string> *field, const std::vector<std::string> &initial)
{
    *field = stored ? ov_conf_load_str_list(key) : initial;
}

static void read_stage(int wanted, bool stored)
{
#define PREFERENCE(stage, type, key, field, initial, summary, ...) \
    if (stage == wanted)                                           \
        take(stored, ROOT key, &prefs.field, initial __VA_OPT__(, ) __VA_ARGS__);
#define STORED(...)
#include "core/prefs/key_table.h"
#undef PREFERENCE
#undef STORED
}

static void read_second_stage(bool stored)
{
    read_stage(2, stored);
    prefs.autoformat_sys_dir = qdl_sys_data_dir(prefs.autoformat_sys_dir.c_str());
    prefs.autoformat_usr_dir = qdl_usr_dir(prefs.autoformat_usr_dir.c_str()).value_or("");
}

static guint second_stage; // its timer, or 0

void qdl_conf_init(bool defer)
{
    read_stage(1, true);
    read_second_stage(!defer);
    if (defer)
        second_stage = g_timeout_add(
            1000,
            [](gpointer) -> gboolean {
                second_stage = 0;
                read_second_stage(true);
                return G_SOURCE_REMOVE;
            },
            nullptr);
}

void qdl_conf_shutdown()
{
    if (second_stage)
        g_source_remove(std::exchange(second_stage, 0));
    ov_conf_shutdown();
}

// ---- Setting

// The key of a field.
template <auto field>
constexpr const char *key_of = nullptr;
#define PREFERENCE(stage, type, key, field, ...) \
    template <>                                  \
    constexpr const char *key_of<&QdlAppPrefs::field> = ROOT key;
#define STORED(...)
#include "core/prefs/key_table.h"

static void store(const char *key, bool val)
{
    ov_conf_set_bool(key, val);
}
static void store(const char *key, int val)
{
    ov_conf_set_int(key, val);
}
static void store(const char *key, double val)
{
    ov_conf_set_double(key, val);
}
static void store(const char *key, const PrintUnit &val)
{
    ov_conf_set_double(key, val.points);
}
static void store(const char *key, const std::string &val)
{
    ov_conf_set_string(key, val.c_str());
}
static void store(const char *key, const std::vector<std::string> &val)
{
    ov_conf_set_str_list(key, val);
}

using P = QdlAppPrefs;

template <auto field, class T>
static void set(const T &val)
{
    using Field = std::remove_reference_t<decltype(prefs.*field)>;
    prefs.*field = Field(val);
    store(key_of<field>, val);
}

void qdl_gconf_set_default_font_name(const char *name)
{
    g_return_if_fail(name != nullptr);
    set<&P::defaultfont_name>(std::string(name));
}

void qdl_gconf_set_default_font_size(double points)
{
    set<&P::defaultfont_size>(points);
}
void qdl_gconf_set_default_font_bold(bool val)
{
    set<&P::defaultfont_bold>(val);
}
void qdl_gconf_set_default_font_italic(bool val)
{
    set<&P::defaultfont_italic>(val);
}

void qdl_gconf_set_plugin_file_states(const std::vector<std::string> &list)
{
    set<&P::plugins_file_states>(list);
}
void qdl_gconf_set_plugin_extra_dirs(const std::vector<std::string> &list)
{
    set<&P::plugins_extra_dirs>(list);
}
void qdl_gconf_set_active_plugins(const std::vector<std::string> &list)
{
    set<&P::plugins_active>(list);
}
void qdl_gconf_set_activate_new_plugins(bool val)
{
    set<&P::plugins_activate_new>(val);
}

void qdl_gconf_set_recent_funcs(const std::vector<std::string> &list)
{
    set<&P::functionselector_recentfunctions>(list);
}
void qdl_gconf_set_num_recent_functions(int val)
{
    set<&P::functionselector_num_of_recent>(std::max(val, 0));
}
void qdl_gconf_set_file_history_files(const std::vector<std::string> &list)
{
    set<&P::file_history_files>(list);
}
void qdl_gconf_set_file_history_number(int val)
{
    set<&P::file_history_n>(std::max(val, 0));
}

void qdl_gconf_set_undo_size(int val)
{
    set<&P::undo_size>(std::max(val, 1));
}
void qdl_gconf_set_undo_max_number(int val)
{
    set<&P::undo_maxnum>(std::max(val, 1));
}
void qdl_gconf_set_max_descriptor_width(int val)
{
    set<&P::undo_max_descriptor_width>(std::max(val, 1));
}
void qdl_gconf_set_show_sheet_name(bool val)
{
    set<&P::undo_show_sheet_name>(val);
}

void qdl_gconf_set_autoformat_sys_dirs(const char *dir)
{
    ov_conf_set_string(key_of<&P::autoformat_sys_dir>, dir);
}
void qdl_gconf_set_autoformat_usr_dirs(const char *dir)
{
    ov_conf_set_string(key_of<&P::autoformat_usr_dir>, dir);
}

void qdl_gconf_set_all_sheets(bool val)
{
    set<&P::printsetup_all_sheets>(val);
}

void qdl_gconf_set_printer_config(const char *config)
{
    g_return_if_fail(config != nullptr);
    set<&P::printsetup_printer_config>(std::string(config));
}

void qdl_gconf_set_printer_header(const char *left, const char *middle, const char *right)
{
    set<&P::printsetup_header>(std::vector<std::string>{left, middle, right});
}

void qdl_gconf_set_printer_footer(const char *left, const char *middle, const char *right)
{
    set<&P::printsetup_footer>(std::vector<std::string>{left, middle, right});
}

void qdl_gconf_set_print_header_formats(const std::vector<std::string> &left, const std::vector<std::string> &middle,
                                        const std::vector<std::string> &right)
{
    set<&P::printsetup_hf_left>(left);
    set<&P::printsetup_hf_middle>(middle);
    set<&P::printsetup_hf_right>(right);
}

void qdl_gconf_set_hf_font_name(const char *name)
{
    set<&P::printsetup_hf_font_name>(std::string(name));
}
void qdl_gconf_set_hf_font_size(double points)
{
    set<&P::printsetup_hf_font_size>(points);
}
void qdl_gconf_set_hf_font_bold(bool val)
{
    set<&P::printsetup_hf_font_bold>(val);
}
void qdl_gconf_set_hf_font_italic(bool val)
{
    set<&P::printsetup_hf_font_italic>(val);
}
void qdl_gconf_set_print_center_horizontally(bool val)
{
    set<&P::printsetup_center_horizontally>(val);
}
void qdl_gconf_set_print_center_vertically(bool val)
{
    set<&P::printsetup_center_vertically>(val);
}
void qdl_gconf_set_print_grid_lines(bool val)
{
    set<&P::printsetup_print_grid_lines>(val);
}
void qdl_gconf_set_print_even_if_only_styles(bool val)
{
    set<&P::printsetup_print_even_if_only_styles>(val);
}
void qdl_gconf_set_print_black_and_white(bool val)
{
    set<&P::printsetup_print_black_n_white>(val);
}
void qdl_gconf_set_print_titles(bool val)
{
    set<&P::printsetup_print_titles>(val);
}
void qdl_gconf_set_print_order_right_then_down(bool val)
{
    set<&P::printsetup_right_then_down>(val);
}
void qdl_gconf_set_print_scale_percentage(bool val)
{
    set<&P::printsetup_scale_percentage>(val);
}
void qdl_gconf_set_print_scale_percentage_value(double val)
{
    set<&P::printsetup_scale_percentage_value>(val);
}
void qdl_gconf_set_print_scale_width(int pages)
{
    set<&P::printsetup_scale_width>(std::max(pages, 0));
}
void qdl_gconf_set_print_scale_height(int pages)
{
    set<&P::printsetup_scale_height>(std::max(pages, 0));
}
void qdl_gconf_set_print_repeat_top(const char *rows)
{
    set<&P::printsetup_repeat_top>(std::string(rows));
}
void qdl_gconf_set_print_repeat_left(const char *cols)
{
    set<&P::printsetup_repeat_left>(std::string(cols));
}

void qdl_gconf_set_print_tb_margins(const PrintUnit &top, const PrintUnit &bottom)
{
    set<&P::printsetup_margin_top>(top);
    set<&P::printsetup_margin_bottom>(bottom);
}

void qdl_gconf_set_gui_window_x(double val)
{
    set<&P::gui_window_x>(val);
}
void qdl_gconf_set_gui_window_y(double val)
{
    set<&P::gui_window_y>(val);
}
void qdl_gconf_set_gui_zoom(double val)
{
    set<&P::gui_window_zoom>(val);
}
void qdl_gconf_set_gui_resolution_h(double dpi)
{
    set<&P::gui_screen_horizontaldpi>(std::clamp(dpi, 50., 250.));
}
void qdl_gconf_set_gui_resolution_v(double dpi)
{
    set<&P::gui_screen_verticaldpi>(std::clamp(dpi, 50., 250.));
}
void qdl_gconf_set_gui_transition_keys(bool val)
{
    set<&P::gui_editing_transitionkeys>(val);
}
void qdl_gconf_set_gui_livescrolling(bool val)
{
    set<&P::gui_editing_livescrolling>(val);
}
void qdl_gconf_set_autocomplete(bool val)
{
    set<&P::gui_editing_autocomplete>(val);
}
void qdl_gconf_set_unfocused_rs(bool val)
{
    set<&P::dialogs_rs_unfocused>(val);
}
void qdl_gconf_set_prefer_clipboard(bool val)
{
    set<&P::cut_and_paste_prefer_clipboard>(val);
}

void qdl_gconf_set_workbook_nsheets(int val)
{
    set<&P::workbook_n_sheet>(std::max(val, 1));
}
void qdl_gconf_set_xml_compression(int val)
{
    set<&P::xml_compression_level>(std::max(val, 0));
}
void qdl_gconf_set_file_overwrite(bool val)
{
    set<&P::file_save_def_overwrite>(val);
}
void qdl_gconf_set_file_single_sheet_save(bool val)
{
    set<&P::file_save_single_sheet>(val);
}
void qdl_gconf_set_latex_use_utf8(bool val)
{
    set<&P::plugin_latex_use_utf8>(val);
}
void qdl_gconf_set_sort_retain_form(bool val)
{
    set<&P::sort_default_retain_formats>(val);
}
void qdl_gconf_set_sort_by_case(bool val)
{
    set<&P::sort_default_by_case>(val);
}
void qdl_gconf_set_sort_ascending(bool val)
{
    set<&P::sort_default_ascending>(val);
}
void qdl_gconf_set_sort_dialog_max_initial(int val)
{
    set<&P::sort_dialog_max_initial_clauses>(std::max(val, 1));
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
    return prefs.gui_editing_recalclag;
}

bool qdl_app_use_transition_keys()
{
    return transition_keys_set ? transition_keys : prefs.gui_editing_transitionkeys;
}

void qdl_app_set_transition_keys(bool state)
{
    transition_keys_set = true;
    transition_keys = state;
}

double qdl_app_display_dpi_get(bool horizontal)
{
    return horizontal ? prefs.gui_screen_horizontaldpi : prefs.gui_screen_verticaldpi;
}

double qdl_app_dpi_to_pixels()
{
    return std::min(qdl_app_display_dpi_get(true), qdl_app_display_dpi_get(false)) / 72;
}
