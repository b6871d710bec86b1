// The preferences of the user, read from the store into one record that everybody reads. Each field is named after its
// key; key_table.h has the keys with their defaults and bounds.

#pragma once

#include "office/print_unit.h"

#include <string>
#include <vector>

struct QdlAppPrefs {
    std::vector<std::string> autoformat_extra_dirs;
    std::string autoformat_sys_dir, autoformat_usr_dir; // whole paths
    std::string defaultfont_name;
    float defaultfont_size;
    bool defaultfont_bold, defaultfont_italic;
    int file_history_n;
    std::vector<std::string> file_history_files; // URIs, the most recent first
    int functionselector_num_of_recent;
    std::vector<std::string> functionselector_recentfunctions;
    std::vector<std::string> plugins_file_states, plugins_extra_dirs, plugins_active;
    bool plugins_activate_new;
    bool undo_show_sheet_name;
    int undo_max_descriptor_width;
    int undo_size;
    int undo_maxnum;
    int workbook_n_sheet;
    float gui_window_x, gui_window_y; // parts of the screen
    float gui_window_zoom;
    int xml_compression_level;
    bool file_save_def_overwrite, file_save_single_sheet;
    bool sort_default_by_case, sort_default_retain_formats, sort_default_ascending;
    int sort_dialog_max_initial_clauses;
    bool printsetup_all_sheets;
    std::string printsetup_printer_config;
    std::vector<std::string> printsetup_header, printsetup_footer; // left, middle and right; or empty
    std::vector<std::string> printsetup_hf_left, printsetup_hf_middle, printsetup_hf_right;
    std::string printsetup_hf_font_name; // of headers and footers, as is all of `hf`
    float printsetup_hf_font_size;
    bool printsetup_hf_font_bold, printsetup_hf_font_italic;
    bool printsetup_center_horizontally, printsetup_center_vertically;
    bool printsetup_print_grid_lines, printsetup_print_even_if_only_styles;
    bool printsetup_print_black_n_white, printsetup_print_titles;
    bool printsetup_right_then_down;
    bool printsetup_scale_percentage;
    float printsetup_scale_percentage_value;
    int printsetup_scale_width, printsetup_scale_height;
    std::string printsetup_repeat_top, printsetup_repeat_left;
    PrintUnit printsetup_margin_top, printsetup_margin_bottom;
    float gui_screen_horizontaldpi, gui_screen_verticaldpi;
    bool gui_editing_autocomplete, gui_editing_transitionkeys, gui_editing_livescrolling;
    int gui_editing_recalclag;
    bool dialogs_rs_unfocused;
    bool cut_and_paste_prefer_clipboard;
    bool plugin_latex_use_utf8;
};
extern const QdlAppPrefs *const qdl_app_prefs;

// `defer`: what isn't needed to show a window is read a second later, and has its defaults until then.
void qdl_conf_init(bool defer);
void qdl_conf_shutdown();

bool qdl_app_use_auto_complete();
bool qdl_app_live_scrolling();
int qdl_app_auto_expr_recalc_lag();
bool qdl_app_use_transition_keys();
void qdl_app_set_transition_keys(bool state); // for this run alone: the preference stays as it is
double qdl_app_display_dpi_get(bool horizontal);
double qdl_app_dpi_to_pixels(); // pixels in a point

// The setters change the record and the store. Numbers below the least that makes sense become that.

void qdl_gconf_set_default_font_name(const char *name);
void qdl_gconf_set_default_font_size(double points);
void qdl_gconf_set_default_font_bold(bool val);
void qdl_gconf_set_default_font_italic(bool val);

void qdl_gconf_set_plugin_file_states(const std::vector<std::string> &list);
void qdl_gconf_set_plugin_extra_dirs(const std::vector<std::string> &list);
void qdl_gconf_set_active_plugins(const std::vector<std::string> &list);
void qdl_gconf_set_activate_new_plugins(bool val);

void qdl_gconf_set_recent_funcs(const std::vector<std::string> &list);
void qdl_gconf_set_num_recent_functions(int val);
void qdl_gconf_set_file_history_files(const std::vector<std::string> &list);
void qdl_gconf_set_file_history_number(int val);

void qdl_gconf_set_undo_size(int val);
void qdl_gconf_set_undo_max_number(int val);
void qdl_gconf_set_max_descriptor_width(int val);
void qdl_gconf_set_show_sheet_name(bool val);

// These two name folders below the installed data and the user's own; the record has them after the next start.
void qdl_gconf_set_autoformat_sys_dirs(const char *dir);
void qdl_gconf_set_autoformat_usr_dirs(const char *dir);

void qdl_gconf_set_all_sheets(bool val);
void qdl_gconf_set_printer_config(const char *config);
void qdl_gconf_set_printer_header(const char *left, const char *middle, const char *right);
void qdl_gconf_set_printer_footer(const char *left, const char *middle, const char *right);
void qdl_gconf_set_print_header_formats(const std::vector<std::string> &left, const std::vector<std::string> &middle,
                                        const std::vector<std::string> &right);
void qdl_gconf_set_hf_font_name(const char *name);
void qdl_gconf_set_hf_font_size(double points);
void qdl_gconf_set_hf_font_bold(bool val);
void qdl_gconf_set_hf_font_italic(bool val);
void qdl_gconf_set_print_center_horizontally(bool val);
void qdl_gconf_set_print_center_vertically(bool val);
void qdl_gconf_set_print_grid_lines(bool val);
void qdl_gconf_set_print_even_if_only_styles(bool val);
void qdl_gconf_set_print_black_and_white(bool val);
void qdl_gconf_set_print_titles(bool val);
void qdl_gconf_set_print_order_right_then_down(bool val);
void qdl_gconf_set_print_scale_percentage(bool val);
void qdl_gconf_set_print_scale_percentage_value(double val);
void qdl_gconf_set_print_scale_width(int pages);
void qdl_gconf_set_print_scale_height(int pages);
void qdl_gconf_set_print_repeat_top(const char *rows); // a range, or empty
void qdl_gconf_set_print_repeat_left(const char *cols);
void qdl_gconf_set_print_tb_margins(const PrintUnit &top, const PrintUnit &bottom);

void qdl_gconf_set_gui_window_x(double val);
void qdl_gconf_set_gui_window_y(double val);
void qdl_gconf_set_gui_zoom(double val);
void qdl_gconf_set_gui_resolution_h(double dpi); // within 50 and 250
void qdl_gconf_set_gui_resolution_v(double dpi);
void qdl_gconf_set_gui_transition_keys(bool val);
void qdl_gconf_set_gui_livescrolling(bool val);
void qdl_gconf_set_autocomplete(bool val);
void qdl_gconf_set_unfocused_rs(bool val);
void qdl_gconf_set_prefer_clipboard(bool val);

void qdl_gconf_set_workbook_nsheets(int val);
void qdl_gconf_set_xml_compression(int val);
void qdl_gconf_set_file_overwrite(bool val);
void qdl_gconf_set_file_single_sheet_save(bool val);
void qdl_gconf_set_latex_use_utf8(bool val);
void qdl_gconf_set_sort_retain_form(bool val);
void qdl_gconf_set_sort_by_case(bool val);
void qdl_gconf_set_sort_ascending(bool val);
void qdl_gconf_set_sort_dialog_max_initial(int val);
