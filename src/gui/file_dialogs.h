// Opening and saving from the window: the choosers of files, formats and pictures, and what is asked before a file is
// written over.

#pragma once

#include "gui/workbook_control_gui.h"
#include "objects/save_image.h"

struct QdlFileOpener;

// The window that has the file comes forward. False when there is none, or somebody else has written the file since.
bool gui_show_open_file(const char *uri);
// Reads a file and shows it, in this window when nothing was done in it yet. One that is open already is shown where it is. A null
// opener: whichever knows the file. A null encoding: guessed.
bool gui_file_read(WorkbookControlGUI *wbcg, const char *uri, QdlFileOpener *opener, const char *encoding);
void gui_wb_view_show(WorkbookControlGUI *wbcg, WorkbookView *wbv);
void gui_file_open(WorkbookControlGUI *wbcg, const char *opener_id); // null: any

bool gui_file_has_place(const Workbook *wb); // otherwise saving asks for a name
enum SaveOccasion {
    SAVE_CHOSEN,
    SAVE_AUTOMATIC,     // doesn't ask whether it may take long: the question would come while somebody types
    SAVE_BEFORE_CLOSING // asks before it writes a file that lacks something: nothing else will be left
};
// False when it failed or the person gave up.
bool gui_file_save(WorkbookControlGUI *wbcg, WorkbookView *wbv, SaveOccasion occasion = SAVE_CHOSEN);
bool gui_file_save_as(WorkbookControlGUI *wbcg, WorkbookView *wbv);
// With the ending of the chosen format, which may be null, in place of the one that the file has.
std::string proposed_file_name(const std::string &basename, const char *extension);

// Asks where to write a picture, and in which of the formats; `format` is the index of the one chosen, and may be null.
std::optional<std::string> gui_get_image_save_info(GtkWindow *parent, const std::vector<ImageFormat> &formats,
                                                   int *format);
std::optional<std::string> gui_image_file_select(GtkWindow *parent, const char *initial_uri); // null: none
