// The application object: the one place that knows the open workbooks, and through which windows hear of what they share.
//
// It sends "workbook_added", "workbook_removed", "window-list-changed" (100 ms after the first of several changes),
// "custom-ui-added", "custom-ui-removed" and "clipboard_modified".

#pragma once

#include "base/object.h"
#include "core/value/range.h"

#include <functional>
#include <vector>

typedef struct _GtkWidget GtkWidget;

struct QdlApp;
QdlApp *qdl_app_get_app(); // for its signals; null before the start and after the end

const std::vector<Workbook *> &qdl_app_workbook_list(); // the newest first
void qdl_app_workbook_list_add(Workbook *wb);
void qdl_app_workbook_list_remove(Workbook *wb);
bool qdl_app_workbook_foreach(const std::function<bool(Workbook *)> &func); // until it answers false
Workbook *qdl_app_workbook_get_by_name(const char *uri);                    // or null
Workbook *qdl_app_workbook_get_by_index(int i);                             // from 1
void _qdl_app_flag_windows_changed();

// The open preferences dialog, or null. The dialog enters itself and takes itself out when it closes.
GtkWidget *qdl_app_get_pref_dialog();
void qdl_app_set_pref_dialog(GtkWidget *dialog);
void qdl_app_release_pref_dialog(); // closes it

// Keeps what is left of a destroyed sheet until the program ends.
void qdl_app_keep_dead_sheet(Sheet *sheet);

void qdl_app_init();
void qdl_app_shutdown();
