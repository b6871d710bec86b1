// The application object: the one place that knows the open workbooks, the application clipboard, the recent files, and
// what plugins add to every window; and the order in which the core starts and stops.
//
// It sends "workbook_added", "workbook_removed", "window-list-changed" (100 ms after the first of several changes),
// "custom-ui-added", "custom-ui-removed" and "clipboard_modified".

#pragma once

#include "core/base/object.h"
#include "core/value/range.h"

#include <functional>
#include <string>
#include <vector>

struct CellRegion;
struct SheetObject;
struct WorkbookControl;
typedef struct _GtkWidget GtkWidget;

struct QdlApp;
QdlApp *qdl_app_get_app(); // for its signals; null before the start and after the end

const std::vector<Workbook *> &qdl_app_workbook_list(); // the newest first
void qdl_app_workbook_list_add(Workbook *wb);
void qdl_app_workbook_list_remove(Workbook *wb);
bool qdl_app_workbook_foreach(const std::function<bool(Workbook *)> &func); // until it answers false
Workbook *qdl_app_workbook_get_by_name(const char *uri); // or null
Workbook *qdl_app_workbook_get_by_index(int i);          // from 1
void _qdl_app_flag_windows_changed();

// The application clipboard. A cut keeps only the place, a copy also the contents.
void qdl_app_clipboard_clear(bool drop_selection);
void qdl_app_clipboard_unant();
void qdl_app_clipboard_cut_copy(WorkbookControl *wbc, bool is_cut, SheetView *sv, const Range *area,
                                bool animate_cursor);
void qdl_app_clipboard_cut_copy_obj(WorkbookControl *wbc, bool is_cut, SheetView *sv,
                                    const std::vector<SheetObject *> &objects);
bool qdl_app_clipboard_is_empty();
bool qdl_app_clipboard_is_cut();
Sheet *qdl_app_clipboard_sheet_get();
SheetView *qdl_app_clipboard_sheet_view_get();
CellRegion *qdl_app_clipboard_contents_get(); // or null
const Range *qdl_app_clipboard_area_get();    // or null

const std::vector<std::string> &qdl_app_history_get_list(bool force_reload);
void qdl_app_history_add(const char *uri);

bool qdl_app_use_auto_complete();
bool qdl_app_live_scrolling();
int qdl_app_auto_expr_recalc_lag();
bool qdl_app_use_transition_keys();
void qdl_app_set_transition_keys(bool state);
double qdl_app_display_dpi_get(bool horizontal);
double qdl_app_dpi_to_pixels(); // pixels in a point

// The open preferences dialog, or null. The dialog enters itself and takes itself out when it closes.
GtkWidget *qdl_app_get_pref_dialog();
void qdl_app_set_pref_dialog(GtkWidget *dialog);
void qdl_app_release_pref_dialog(); // closes it

// An action that a plugin offers in every window.
struct QdlAction {
    std::string name, label, icon;
    bool always_available;
    std::function<void(const QdlAction &action, WorkbookControl *wbc)> handler;
};
struct ExtraUI {
    std::vector<QdlAction> actions;
    std::string layout; // for GtkUIManager
    void *user_data;
};
ExtraUI *qdl_app_add_extra_ui(std::vector<QdlAction> actions, const char *layout, void *user_data);
void qdl_app_remove_extra_ui(ExtraUI *extra_ui);
void qdl_app_foreach_extra_ui(const std::function<void(ExtraUI *)> &func);

// Keeps what is left of a destroyed sheet until the program ends.
void qdl_app_keep_dead_sheet(Sheet *sheet);

void qdl_pre_parse_init(const char *program_name);
void qdl_common_init(bool fast);
int qdl_dump_func_defs(const char *filename, int dump_type); // the exit status
void qdl_shutdown();

// Modules of the floors above the core start after it and stop before it. They are entered before qdl_common_init.
enum CoreStage { CORE_STAGE_PRINTING, CORE_STAGE_SHEET_OBJECTS, CORE_STAGE_DIALOGS, CORE_STAGE_COUNT };
void qdl_core_stage_set(CoreStage stage, void (*init)(), void (*shutdown)());
