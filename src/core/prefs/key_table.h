// The table of all preference keys. Whoever includes it defines both macros first; it may be included several times.
//
//     PREFERENCE(stage, type, key, field, initial, summary [, least, most [, least_set, most_set]])
//         is read into the field of QdlAppPrefs, in the first stage of the start or in the second, a second later; a
//         number has the bounds of bounds.h
//     STORED(type, key, initial, summary)
//         is read by somebody else
//
// Keys stand below /apps/quadrel/. Types are those of the settings library: b, i, d, s and as; a list begins empty. The
// preferences dialog labels its options with the summaries; a second line is the long description.

PREFERENCE(1, "s", "core/defaultfont/name", defaultfont_name, "Albany",
           "Default Font\nThe font in which the cells of new workbooks are written.")
PREFERENCE(1, "d", "core/defaultfont/size", defaultfont_size, 10, "Default Font Size", 1, 100)
PREFERENCE(1, "b", "core/defaultfont/bold", defaultfont_bold, false, "Default Font is Bold")
PREFERENCE(1, "b", "core/defaultfont/italic", defaultfont_italic, false, "Default Font is Italic")
PREFERENCE(1, "i", "core/file/history/n", file_history_n, 4, "Length of File History", 0, 20)
PREFERENCE(1, "as", "core/file/history/files", file_history_files, {}, "Recently Used Files")
PREFERENCE(1, "as", "plugins/file-states", plugins_file_states, {}, "State of the Plugins' Description Files")
PREFERENCE(1, "as", "plugins/extra-dirs", plugins_extra_dirs, {}, "Further Folders With Plugins")
PREFERENCE(1, "as", "plugins/active", plugins_active, {}, "Active Plugins")
PREFERENCE(1, "b", "plugins/activate-new", plugins_activate_new, true, "Activate New Plugins")
PREFERENCE(1, "d", "core/gui/screen/horizontaldpi", gui_screen_horizontaldpi, 96, "Horizontal DPI", 10, 1000, 50, 250)
PREFERENCE(1, "d", "core/gui/screen/verticaldpi", gui_screen_verticaldpi, 96, "Vertical DPI", 10, 1000, 50, 250)
PREFERENCE(1, "i", "core/workbook/n-sheet", workbook_n_sheet, 3, "Default Number of Sheets", 1, 64)
PREFERENCE(1, "d", "core/gui/window/x", gui_window_x, 0.6, "Default Horizontal Window Size", 0.1, 1)
PREFERENCE(1, "d", "core/gui/window/y", gui_window_y, 0.6, "Default Vertical Window Size", 0.1, 1)
PREFERENCE(1, "d", "core/gui/window/zoom", gui_window_zoom, 1, "Default Zoom Factor", 0.1, 5)
PREFERENCE(1, "s", "printsetup/printer-config", printsetup_printer_config, "", "Printer Configuration")
PREFERENCE(1, "b", "printsetup/center-horizontally", printsetup_center_horizontally, false, "Center Horizontally")
PREFERENCE(1, "b", "printsetup/center-vertically", printsetup_center_vertically, false, "Center Vertically")
PREFERENCE(1, "b", "printsetup/print-grid-lines", printsetup_print_grid_lines, false, "Print Grid Lines")
PREFERENCE(1, "b", "printsetup/print-even-if-only-styles", printsetup_print_even_if_only_styles, false,
           "Print Cells That Have Only a Style")
PREFERENCE(1, "b", "printsetup/print-black-n-white", printsetup_print_black_n_white, false, "Print in Black and White")
PREFERENCE(1, "b", "printsetup/print-titles", printsetup_print_titles, false, "Print Column and Row Headers")
PREFERENCE(1, "b", "printsetup/right-then-down", printsetup_right_then_down, false, "Print Right, Then Down")
PREFERENCE(1, "b", "printsetup/scale-percentage", printsetup_scale_percentage, true, "Scale by Percentage")
PREFERENCE(1, "d", "printsetup/scale-percentage-value", printsetup_scale_percentage_value, 100, "Percentage of Scaling",
           1, 500)
PREFERENCE(1, "i", "printsetup/scale-width", printsetup_scale_width, 1, "Width to Fit, in Pages", 0, 100)
PREFERENCE(1, "i", "printsetup/scale-height", printsetup_scale_height, 1, "Height to Fit, in Pages", 0, 100)
PREFERENCE(1, "s", "printsetup/repeat-top", printsetup_repeat_top, "", "Rows to Repeat on Every Page")
PREFERENCE(1, "s", "printsetup/repeat-left", printsetup_repeat_left, "", "Columns to Repeat on Every Page")
PREFERENCE(1, "d", "printsetup/margin-top", printsetup_margin_top, 120, "Top Margin in Points", 0, 10000)
PREFERENCE(1, "d", "printsetup/margin-bottom", printsetup_margin_bottom, 120, "Bottom Margin in Points", 0, 10000)
PREFERENCE(1, "b", "printsetup/all-sheets", printsetup_all_sheets, true, "Apply Print Settings to All Sheets")
PREFERENCE(1, "as", "printsetup/header", printsetup_header, {}, "Page Header: Left, Middle and Right")
PREFERENCE(1, "as", "printsetup/footer", printsetup_footer, {}, "Page Footer: Left, Middle and Right")
PREFERENCE(1, "as", "printsetup/hf-left", printsetup_hf_left, {}, "Left Parts of the User's Headers and Footers")
PREFERENCE(1, "as", "printsetup/hf-middle", printsetup_hf_middle, {}, "Middle Parts of the User's Headers and Footers")
PREFERENCE(1, "as", "printsetup/hf-right", printsetup_hf_right, {}, "Right Parts of the User's Headers and Footers")
PREFERENCE(1, "b", "core/gui/editing/autocomplete", gui_editing_autocomplete, true, "Autocomplete")
PREFERENCE(1, "b", "core/gui/editing/livescrolling", gui_editing_livescrolling, true, "Live Scrolling")

PREFERENCE(2, "i", "functionselector/num-of-recent", functionselector_num_of_recent, 10,
           "Maximum Length of Recently Used Functions List", 0, 40)
PREFERENCE(2, "as", "functionselector/recentfunctions", functionselector_recentfunctions, {}, "Recently Used Functions")
PREFERENCE(2, "b", "core/gui/editing/transitionkeys", gui_editing_transitionkeys, false, "Transition Keys")
PREFERENCE(2, "i", "core/gui/editing/recalclag", gui_editing_recalclag, 200,
           "Delay of the Status Line's Result in Milliseconds", -5000, 5000)
PREFERENCE(2, "b", "undo/show_sheet_name", undo_show_sheet_name, true, "Show Sheet Name in Undo List")
PREFERENCE(2, "i", "undo/max_descriptor_width", undo_max_descriptor_width, 15, "Length of Undo Descriptors", 5, 256)
PREFERENCE(2, "i", "undo/size", undo_size, 100000, "Maximal Undo Size", 1, 1000000)
PREFERENCE(2, "i", "undo/maxnum", undo_maxnum, 100, "Number of Undo Items", 0, 10000, 1, 10000)
PREFERENCE(2, "as", "autoformat/extra-dirs", autoformat_extra_dirs, {}, "Further Folders With Autoformat Templates")
PREFERENCE(2, "s", "autoformat/sys-dir", autoformat_sys_dir, "autoformat-templates",
           "Installed Folder With Autoformat Templates")
PREFERENCE(2, "s", "autoformat/usr-dir", autoformat_usr_dir, "autoformat-templates",
           "User's Folder With Autoformat Templates")
PREFERENCE(2, "i", "core/xml/compression-level", xml_compression_level, 9,
           "Default Compression Level For Quadrel Files", 0, 9)
PREFERENCE(2, "b", "core/file/save/def-overwrite", file_save_def_overwrite, false, "Default To Overwriting Files")
PREFERENCE(2, "b", "core/file/save/single_sheet", file_save_single_sheet, true,
           "Warn When Exporting Into Single Sheet Format")
PREFERENCE(2, "b", "core/sort/default/by-case", sort_default_by_case, false, "Sorting is Case-Sensitive")
PREFERENCE(2, "b", "core/sort/default/retain-formats", sort_default_retain_formats, false, "Sorting Preserves Formats")
PREFERENCE(2, "b", "core/sort/default/ascending", sort_default_ascending, true, "Sort Ascending")
PREFERENCE(2, "i", "core/sort/dialog/max-initial-clauses", sort_dialog_max_initial_clauses, 10,
           "Number of Automatic Clauses", 0, 256, 1, 256)
PREFERENCE(2, "b", "dialogs/rs/unfocused", dialogs_rs_unfocused, true, "Allow Unfocused Range Selections")
PREFERENCE(2, "b", "cut-and-paste/prefer-clipboard", cut_and_paste_prefer_clipboard, true,
           "Prefer CLIPBOARD over PRIMARY selection")
PREFERENCE(2, "b", "plugin/latex/use-utf8", plugin_latex_use_utf8, true, "Use UTF-8 in LaTeX Export")

PREFERENCE(2, "s", "printsetup/hf-font-name", printsetup_hf_font_name, "Albany",
           "Header and Footer Font\nThe font in which headers and footers are printed.")
PREFERENCE(2, "d", "printsetup/hf-font-size", printsetup_hf_font_size, 10, "Header and Footer Font Size", 1, 100)
PREFERENCE(2, "b", "printsetup/hf-font-bold", printsetup_hf_font_bold, false, "Header and Footer Font is Bold")
PREFERENCE(2, "b", "printsetup/hf-font-italic", printsetup_hf_font_italic, false, "Header and Footer Font is Italic")

STORED("b", "autocorrect/init-caps", true, "Correct Two Initial Capitals")
STORED("as", "autocorrect/init-caps-list", {}, "Words That May Begin With Two Capitals")
STORED("b", "autocorrect/first-letter", true, "Capitalize the First Letter of a Sentence")
STORED("as", "autocorrect/first-letter-list", {}, "Abbreviations That Don't End a Sentence")
STORED("b", "autocorrect/names-of-days", true, "Capitalize the Names of Days")
STORED("b", "autocorrect/replace", true, "Replace Text While Typing")
