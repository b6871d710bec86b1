/*
 * Makes, names and closes workbooks, and keeps what belongs to the document as a whole: its file,
 * its dirty state, its calculation settings and its list of views. Whether a workbook is dirty is
 * gathered from the summary and the sheets, so setting that state writes to both, and the controls
 * get a new title when the answer flips. Changes that can't be undone also give up the count of
 * steps back to the saved state. Closing runs in a fixed order, because the clipboard, commands,
 * sheets and views refer to each other until each is taken apart.
 */
#include "core/workbook/workbook.h"

#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/application.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/recent_files.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/summary.h"
#include "core/workbook/undo_list.h"
#include "core/workbook/workbook_control.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

bool initial_workbook_open_complete = false;
bool quit_while_opening = false;
int quadrel_debugging, dependency_debugging, expression_sharing_debugging, print_debugging;

// ---- Life

// A workbook whose saver goes away forgets it.
static void saver_ended(gpointer wb, GObject *)
{
    static_cast<Workbook *>(wb)->file_saver = nullptr;
}

// The weak reference is registered with the workbook as its data, so the old one has to be
// withdrawn first. Otherwise the end of a replaced saver would clear the pointer to the new one,
// and a saver that outlives the workbook would write into freed memory.
static void set_saver(Workbook *wb, QdlFileSaver *saver)
{
    if (wb->file_saver)
        g_object_weak_unref(reinterpret_cast<GObject *>(wb->file_saver), saver_ended, wb);
    wb->file_saver = saver;
    if (saver)
        g_object_weak_ref(reinterpret_cast<GObject *>(saver), saver_ended, wb);
}

// Whatever points at sheets lets go of them first: clipboard, controls, views and commands. Only
// then are the dependencies and the sheets taken away, and after them the views. The workbook
// leaves the application's list before the recalculation that its absence calls for.
static void workbook_end(Workbook *wb)
{
    wb->during_destruction = true;
    qdl_app_clipboard_leave_workbook(wb);
    set_saver(wb, nullptr);
    workbook_each_control(wb, wb_control_sheet_remove_all);
    workbook_each_view(wb, [](WorkbookView *wbv) { // windows may still ask: the clipboard goes with its sheet
        wbv->current_sheet = nullptr;
        wbv->current_sheet_view = nullptr;
    });
    wb->summary_info.reset();
    workbook_forget_commands(wb, true);
    workbook_forget_commands(wb, false);
    if (quadrel_debugging > 0)
        for (const Sheet *sheet : wb->sheets)
            qdl_dep_container_dump(sheet->deps);
    {
        const ClosingWorkbook closing(wb);
        workbook_deps_destroy(wb);
        // Runs over a copy, so that detaching a sheet can change the workbook's own list during
        // the loop.
        for (Sheet *sheet : std::vector(wb->sheets))
            workbook_sheet_detach(wb, sheet, false);
    }
    // workbook_each_view walks a copy of the list, so each view can be erased from it on the way.
    // Detaching doesn't drop the workbook's reference to the view; the unref after it does.
    workbook_each_view(wb, [](WorkbookView *wbv) {
        workbook_detach_view(wbv);
        g_object_unref(wbv);
    });
    for (auto &[name, func] : wb->local_placeholders)
        qdl_func_free(func);
    qdl_app_workbook_list_remove(wb);
    workbooks_recalc(); // some may have read it
    qdl_app_history_add_workbook(wb);
}

GType workbook_get_type()
{
    static const GType type = object_class_register<Workbook, WorkbookFields, WorkbookClass>(
        "Workbook", ov_doc_get_type(),
        [](WorkbookClass *klass) {
            // The signals carry no arguments: a handler gets the workbook alone and has to ask it
            // for what is new.
            for (const char *name :
                 {"summary_changed", "filename_changed", "sheet_order_changed", "sheet_added", "sheet_deleted"})
                g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                             G_TYPE_NONE, 0);
        },
        workbook_end);
    return type;
}

const char *(*workbook_default_extension)();

// In whatever folder: people tell their windows apart by it.
static bool is_name_of_open_one(const std::string &name)
{
    // A workbook without a basename equals no name, so one that was just added to the list doesn't
    // stand in its own way.
    return std::ranges::any_of(qdl_app_workbook_list(), [&](const Workbook *wb) { return wb->basename == name; });
}

Workbook *workbook_new()
{
    static int count = 0; // a number is never used twice
    const char *extension = workbook_default_extension ? workbook_default_extension() : nullptr;
    if (!extension)
        extension = "quadrel";
    auto *wb = static_cast<Workbook *>(g_object_new(workbook_get_type(), nullptr));
    wb->summary_info.reset(summary_info_new());
    summary_info_default(wb->summary_info.get());
    // Filling in the defaults is no edit. With the flag set, workbook_is_dirty would call a new
    // workbook dirty.
    wb->summary_info->modified = false;
    qdl_app_workbook_list_add(wb);
    // Tries numbers until one yields a URI. If Book1.quadrel is open when the count is 0, number 1
    // is passed over and the workbook becomes Book2.quadrel. A name that can't be turned into a
    // URI uses up its number, too.
    for (std::optional<std::string> uri; !uri;) {
        const OwnedText name(g_strdup_printf(_("Book%d.%s"), ++count, extension));
        if (is_name_of_open_one(name.get()))
            continue;
        OwnedText encoded(g_filename_from_utf8(name.get(), -1, nullptr, nullptr, nullptr));
        if (!encoded) // the file system can't write the translated name
            encoded.reset(g_strdup_printf("Book%d.%s", count, extension));
        uri = ov_filename_to_uri(encoded.get());
        if (uri)
            workbook_set_uri(wb, uri->c_str());
    }
    return wb;
}

Workbook *workbook_new_with_sheets(int sheet_count)
{
    Workbook *wb = workbook_new();
    // A count of 0 or less leaves the workbook without sheets.
    for (int i = 0; i < sheet_count; ++i)
        workbook_sheet_add(wb, nullptr, false);
    return wb;
}

void workbook_unref(Workbook *wb)
{
    g_object_unref(wb);
}

// ---- Identity and saving

// What isn't UTF-8 in a file's name is marked there.
static std::string readable_name(const char *uri)
{
    if (const auto name = ov_basename_from_uri(uri))
        return *name;
    // Falls back from the base name to the file name, and from that to the URI itself when it
    // names no local file. The text is copied into the result before its owner frees it.
    return OwnedText(g_filename_display_basename(ov_filename_from_uri(uri).value_or(uri).c_str())).get();
}

bool workbook_set_uri(Workbook *wb, const char *uri)
{
    g_return_val_if_fail(wb != nullptr, false);
    g_return_val_if_fail(uri != nullptr, false);
    // Setting the same URI again counts as success, but tells nobody.
    if (wb->uri && uri == wb->uri->c_str())
        return true;
    // Both fields are in place before the controls hear of it, because their title is built from
    // them by workbook_shown_name.
    wb->uri = uri;
    wb->basename = readable_name(uri);
    workbook_each_control(wb, wb_control_update_title);
    g_signal_emit_by_name(wb, "filename_changed");
    _qdl_app_flag_windows_changed();
    return true;
}

const char *workbook_get_uri(const Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), nullptr);
    return wb->uri ? wb->uri->c_str() : nullptr;
}

const char *workbook_get_basename(const Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), nullptr);
    return wb->basename ? wb->basename->c_str() : nullptr;
}

std::string workbook_shown_name(const Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), "");
    std::vector<std::string> open;
    // Workbooks without a URI take part as empty texts.
    for (const Workbook *other : qdl_app_workbook_list())
        open.push_back(other->uri.value_or(""));
    return wb->basename.value_or("") + (wb->uri ? ov_folder_among(*wb->uri, open) : "");
}

bool workbook_set_saveinfo(Workbook *wb, SaverFormatLevel level, QdlFileSaver *saver)
{
    g_return_val_if_fail(wb != nullptr, false);
    g_return_val_if_fail(level > FILE_FL_NONE && level <= FILE_FL_AUTO, false);
    // Refused before anything is stored, so after an export to such a format the earlier level and
    // saver still hold.
    if (level == FILE_FL_WRITE_ONLY)
        return false;
    wb->file_format_level = level;
    set_saver(wb, saver);
    return true;
}

QdlFileSaver *workbook_get_file_saver(const Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), nullptr);
    return wb->file_saver;
}

WorkbookFileState workbook_file_state(const Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), WORKBOOK_FILE_SAME);
    // Without a URI or a stamp there is nothing to compare with, and the file counts as unchanged.
    if (!wb->uri || wb->file_stamp.empty())
        return WORKBOOK_FILE_SAME;
    const std::string stamp = ov_file_stamp(wb->uri->c_str());
    // An empty stamp now, where there was one before, means that the file is gone; this is asked
    // first, since it would also differ from the old stamp and pass for a change.
    return stamp.empty() ? WORKBOOK_FILE_GONE : stamp == wb->file_stamp ? WORKBOOK_FILE_SAME : WORKBOOK_FILE_CHANGED;
}

bool workbook_is_placeholder(const Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), false);
    return wb->is_placeholder;
}

void workbook_set_placeholder(Workbook *wb, bool is_placeholder)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    wb->is_placeholder = is_placeholder;
}

// ---- Dirty state

bool workbook_is_dirty(const Workbook *wb)
{
    g_return_val_if_fail(wb != nullptr, false);
    return (wb->summary_info && wb->summary_info->modified) ||
           std::any_of(wb->sheets.begin(), wb->sheets.end(), [](const Sheet *sheet) { return sheet->modified; });
}

void workbook_has_changed(Workbook *wb)
{
    // A change that can't be undone cuts the way back: neither undo nor redo leads to the saved
    // state any more, so the count becomes none, not 0.
    if (wb && !wb->can_undo_changes)
        wb->steps_from_saved.reset();
}

void workbook_set_dirty(Workbook *wb, bool is_dirty)
{
    g_return_if_fail(wb != nullptr);
    if (is_dirty)
        workbook_has_changed(wb);
    else {
        // What is there now is the saved state, so it lies 0 steps away.
        wb->steps_from_saved = 0;
        wb->has_followed = false;
    }
    // Has to be asked before the flags below are overwritten. The title shows the dirty state, so
    // it is redone only if that state differs from the one asked for.
    const bool was_dirty = workbook_is_dirty(wb);
    wb->modified = is_dirty;
    if (wb->summary_info)
        wb->summary_info->modified = is_dirty;
    for (Sheet *sheet : wb->sheets)
        sheet_set_dirty(sheet, is_dirty);
    if (is_dirty != was_dirty)
        workbook_each_control(wb, wb_control_update_title);
}

bool workbook_is_pristine(const Workbook *wb)
{
    g_return_val_if_fail(wb != nullptr, false);
    // Levels are compared by their order: FILE_FL_MANUAL and those after it lie above FILE_FL_NEW,
    // so a workbook with such a level isn't pristine even when nothing in it was touched.
    if (workbook_is_dirty(wb) || (wb->names && !wb->names->names.empty()) || wb->file_format_level > FILE_FL_NEW)
        return false;
    // Also true when there are no sheets at all.
    return std::all_of(wb->sheets.begin(), wb->sheets.end(), sheet_is_pristine);
}

bool workbook_enable_recursive_dirty(Workbook *wb, bool enable)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), false);
    // Hands back the former setting, so that a caller can restore it when done.
    return std::exchange(wb->recursive_dirty_enabled, enable);
}

// ---- Summary and calculation

SummaryInfo *workbook_metadata(const Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), nullptr);
    return wb->summary_info.get();
}

void workbook_add_summary_info(Workbook *wb, SummaryItem *item)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    // Asked before the item goes in, as the title needs its mark only if the workbook was clean
    // until then.
    const bool was_dirty = workbook_is_dirty(wb);
    if (!summary_info_add(wb->summary_info.get(), item))
        return;
    workbook_has_changed(wb);
    if (!was_dirty)
        workbook_each_control(wb, wb_control_update_title);
    g_signal_emit_by_name(wb, "summary_changed");
}

// Files keep these settings, so a change of one is to be saved.
template <class T>
static T change_setting(Workbook *wb, T &setting, T value)
{
    // Setting the value that is already there leaves the workbook clean. That matters beyond the
    // title, since marking it dirty may also give up the steps back to the saved state.
    const T before = std::exchange(setting, value);
    if (before != value)
        workbook_set_dirty(wb, true);
    return before;
}

bool workbook_autorecalc(const Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), false);
    return wb->recalc_auto;
}

void workbook_autorecalc_enable(Workbook *wb, bool enable)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    // Read before the setting is overwritten. Only going from off to on needs a recalculation
    // here; enabling what is already on has left nothing waiting.
    const bool has_waited = enable && !wb->recalc_auto;
    change_setting(wb, wb->recalc_auto, enable);
    if (has_waited)
        workbooks_recalc();
}

void workbook_iteration_enabled(Workbook *wb, bool enable)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    change_setting(wb, wb->iteration.enabled, enable);
}

void workbook_iteration_max_number(Workbook *wb, int max_number)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    g_return_if_fail(max_number >= 0);
    change_setting(wb, wb->iteration.max_number, max_number);
}

void workbook_iteration_tolerance(Workbook *wb, double tolerance)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    // NaN is dropped silently. It would fail the check below with a warning, and since it differs
    // even from itself, change_setting would take it for a change each time.
    if (std::isnan(tolerance))
        return;
    g_return_if_fail(tolerance >= 0);
    change_setting(wb, wb->iteration.tolerance, tolerance);
}

const QdlDateConventions *workbook_date_conv(const Workbook *wb)
{
    g_return_val_if_fail(wb != nullptr, nullptr);
    // Points into the workbook: it is valid as long as the workbook lives, and shows a later
    // workbook_set_1904.
    return &wb->date_conv;
}

bool workbook_set_1904(Workbook *wb, bool use_1904)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), false);
    return change_setting(wb, wb->date_conv.use_1904, use_1904);
}

// ---- Cells

std::vector<EvalPos> workbook_cells(Workbook *wb, bool comments)
{
    g_return_val_if_fail(wb != nullptr, std::vector<EvalPos>());
    std::vector<EvalPos> all;
    for (Sheet *sheet : wb->sheets) {
        const std::vector<EvalPos> cells = sheet_cells(sheet, 0, 0, SHEET_MAX_COLS, SHEET_MAX_ROWS, comments);
        all.insert(all.end(), cells.begin(), cells.end());
    }
    return all;
}

// Walks the sheets one after the other and stops at the first result of the handler that isn't
// null, which it returns. Null means that the walk went through to the end; value_terminate_err
// also stands for a range whose sheets can't be walked.
Value *workbook_foreach_cell_in_range(const EvalPos *pos, const Value *cell_range, CellWalkFlags flags,
                                      const CellWalkHandler &handler)
{
    g_return_val_if_fail(pos != nullptr, nullptr);
    g_return_val_if_fail(cell_range != nullptr, nullptr);
    g_return_val_if_fail(cell_range->type == VALUE_CELLRANGE, nullptr);
    Sheet *first, *last;
    Range range;
    // Resolves the reference as seen from `pos` into two sheets and one rectangle, which is then
    // applied to each sheet in between.
    rangeref_normalize(&cell_range->v_range, pos, &first, &last, &range);
    const auto walk = [&](Sheet *sheet) {
        return sheet_foreach_cell_in_range(sheet, flags, range.start.col, range.start.row, range.end.col, range.end.row,
                                           handler);
    };
    if (!IS_SHEET(first) || !IS_SHEET(last))
        return value_terminate_err;
    if (first == last)
        return walk(first);
    const Workbook *wb = first->workbook;
    g_return_val_if_fail(last->workbook == wb, value_terminate_err);
    // The reference may name its sheets in either order. With places 3 and 1, the walk still goes
    // over 1, 2 and 3, both ends included.
    const auto [from, to] = std::minmax(first->index_in_wb, last->index_in_wb);
    for (int i = from; i <= to; ++i)
        if (Value *result = walk(wb->sheets[i]))
            return result;
    return nullptr;
}

// ---- Views

void workbook_attach_view(Workbook *wb, WorkbookView *wbv)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    g_return_if_fail(wb_view_workbook(wbv) == nullptr);
    // Takes no reference of its own: the one that the workbook drops in workbook_end has to be
    // handed over by the caller.
    wb->wb_views.push_back(wbv);
    wbv->wb = wb;
}

// Removes the view's sheet views and cuts the links in both directions. The reference to the view
// itself is left for the caller to drop.
void workbook_detach_view(WorkbookView *wbv)
{
    g_return_if_fail(IS_WORKBOOK_VIEW(wbv));
    g_return_if_fail(IS_WORKBOOK(wbv->wb));
    for (Sheet *sheet : wbv->wb->sheets)
        if (SheetView *sv = sheet_get_view(sheet, wbv)) {
            qdl_app_clipboard_leave_view(sv);
            // The panes are saved before the sheet view goes and put back afterwards, so that its
            // removal doesn't change them for the sheet.
            const FrozenPanesList panes = frozen_panes_save(sheet);
            sheet_detach_view(sv);
            frozen_panes_restore(sheet, panes);
            g_object_unref(sv);
        }
    std::erase(wbv->wb->wb_views, wbv);
    // Comes after the loop and the erasing, since both reach the workbook through this pointer.
    wbv->wb = nullptr;
    wbv->current_sheet = nullptr;
    wbv->current_sheet_view = nullptr;
}
