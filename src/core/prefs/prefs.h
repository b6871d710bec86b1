// The preferences of the user, read once into one record. Each field is named after its key.

#pragma once

#include "core/sheet/print_info.h"
#include "core/style/style.h"

#include <string>
#include <vector>

struct QdlAppPrefs {
    std::vector<std::string> autoformat_extra_dirs;
    std::string autoformat_sys_dir, autoformat_usr_dir;
    std::string defaultfont_name = "Sans";
    float defaultfont_size = 10;
    bool defaultfont_bold = false, defaultfont_italic = false;
    int file_history_n = 4;
    std::vector<std::string> file_history_files;
    int functionselector_num_of_recent = 12;
    std::vector<std::string> functionselector_recentfunctions;
    std::vector<std::string> plugins_file_states, plugins_extra_dirs, plugins_active;
    bool plugins_activate_new = true;
    bool undo_show_sheet_name = true;
    int undo_max_descriptor_width = 15;
    int undo_size = 100000;
    int undo_maxnum = 100;
    int workbook_n_sheet = 3;
    float gui_window_x = 0.75f, gui_window_y = 0.75f, gui_window_zoom = 1;
    int xml_compression_level = 9;
    bool file_save_def_overwrite = false, file_save_single_sheet = true;
    bool sort_default_by_case = false, sort_default_retain_formats = true, sort_default_ascending = true;
    int sort_dialog_max_initial_clauses = 10;
    bool printsetup_all_sheets = false;
    std::string printsetup_printer_config;
    std::vector<std::string> printsetup_header, printsetup_footer;
    std::vector<std::string> printsetup_hf_left, printsetup_hf_middle, printsetup_hf_right;
    OwnedStyle printsetup_hf_font; // with the font elements set
    bool printsetup_center_horizontally = false, printsetup_center_vertically = false;
    bool printsetup_print_grid_lines = false, printsetup_print_even_if_only_styles = false;
    bool printsetup_print_black_n_white = false, printsetup_print_titles = false;
    bool printsetup_right_then_down = false;
    bool printsetup_scale_percentage = true;
    float printsetup_scale_percentage_value = 100;
    int printsetup_scale_width = 1, printsetup_scale_height = 1;
    std::string printsetup_repeat_top, printsetup_repeat_left;
    PrintUnit printsetup_margin_top = {120}, printsetup_margin_bottom = {120};
    float gui_screen_horizontaldpi = 96, gui_screen_verticaldpi = 96;
    bool gui_editing_autocomplete = true, gui_editing_transitionkeys = false, gui_editing_livescrolling = true;
    int gui_editing_recalclag = 200;
    bool dialogs_rs_unfocused = false;
    bool cut_and_paste_prefer_clipboard = true;
    bool plugin_latex_use_utf8 = true;
};
extern const QdlAppPrefs *const qdl_app_prefs;

// `defer`: what isn't needed to show a window is read a second later.
void qdl_conf_init(bool defer);
void qdl_conf_shutdown();

// Setters change the record and the store.
void qdl_gconf_set_file_history_files(const std::vector<std::string> &files);
