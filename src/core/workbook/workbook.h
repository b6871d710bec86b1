// The workbook: the document with its sheets, names, settings, and the commands that can be undone.
//
// Whoever makes a workbook holds its reference. The workbook owns its sheets, and one reference to each of its views.
// Telling "every control" means: the views from the last to the first, and in each view the controls likewise.

#pragma once

#include "base/object.h"
#include "core/sheet/cell_store.h"
#include "core/value/date.h"
#include "core/workbook/workbook_view.h"
#include "office/office.h"

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

struct QdlCommand;
struct QdlFileSaver;
struct QdlFunc;
struct QdlNamedExprCollection;
struct SummaryInfo;
struct SummaryItem;
struct WorkbookControl;

// How faithfully a file format keeps a workbook.
enum SaverFormatLevel : int {
    FILE_FL_NONE,
    FILE_FL_WRITE_ONLY,
    FILE_FL_NEW,
    FILE_FL_MANUAL,
    FILE_FL_MANUAL_REMEMBER,
    FILE_FL_AUTO
};

void summary_info_free(SummaryInfo *info);

struct WorkbookFields {
    std::vector<WorkbookView *> wb_views;                          // a reference each
    std::vector<Sheet *> sheets;                                   // in order; a sheet knows its place
    std::unordered_map<std::string, Sheet *> sheet_hash;           // by case-folded name
    std::unordered_set<Dependent *> order_dependents;              // whose expressions span sheets
    std::unordered_map<std::string, QdlFunc *> local_placeholders; // functions that nobody provides; owned
    bool modified = false;
    bool is_placeholder = false;
    std::optional<std::string> uri, basename;
    std::string file_stamp;       // of its file when it was last read or written here; empty when there is none
    std::string place_when_saved; // of the file that is being read, if it says so
    mutable std::unordered_map<std::string, std::string> linked_places; // the present one for each that this file names
    SaverFormatLevel file_format_level = FILE_FL_NEW;
    QdlFileSaver *file_saver = nullptr;                                    // last saved with; a weak reference
    std::vector<std::shared_ptr<QdlCommand>> undo_commands, redo_commands; // the newest first
    std::optional<int> steps_from_saved = 0; // undo leads back to what was saved; less than 0: redo; none: neither does
    bool can_undo_changes = false;           // those being made now: see UndoableChange
    QdlNamedExprCollection *names = nullptr; // null until there is one
    Owned<SummaryInfo, summary_info_free> summary_info;
    struct {
        bool enabled = true;
        int max_number = 100;
        double tolerance = 0.001;
    } iteration; // over circular references
    bool recalc_auto = true;
    QdlDateConventions date_conv = {};
    bool has_followed = false; // since it was saved, formulas have followed cells that moved in another workbook
    bool during_destruction = false;
    bool being_reordered = false;
    bool recursive_dirty_enabled = true; // off while a file is read: queueing marks one dependent alone
};
struct Workbook : OvDoc, WorkbookFields {};
struct WorkbookClass : OvDocClass {};

GType workbook_get_type();
inline bool IS_WORKBOOK(const void *object)
{
    return object_is_a(object, workbook_get_type());
}

// Every view, and every control of every view; the last first.
template <class Function>
void workbook_each_view(const Workbook *wb, Function &&function)
{
    const std::vector<WorkbookView *> views = wb->wb_views;
    for (size_t i = views.size(); i-- > 0;)
        function(views[i]);
}
template <class Function>
void workbook_each_control(const Workbook *wb, Function &&function)
{
    workbook_each_view(wb, [&](const WorkbookView *wbv) { wb_view_each_control(wbv, function); });
}

// Set once the files of the command line are open: from then on the program ends with its last workbook.
extern bool initial_workbook_open_complete;
// Quit was chosen before that: nothing more is opened.
extern bool quit_while_opening;

// Levels of debugging output, from the command line; 0 for none.
extern int quadrel_debugging, dependency_debugging, expression_sharing_debugging, print_debugging;

// What the names of new workbooks end with, or null; the file formats fill it in.
extern const char *(*workbook_default_extension)();

Workbook *workbook_new();
Workbook *workbook_new_with_sheets(int sheet_count);
void workbook_unref(Workbook *wb);

bool workbook_set_uri(Workbook *wb, const char *uri);
const char *workbook_get_uri(const Workbook *wb);
const char *workbook_get_basename(const Workbook *wb);
std::string workbook_shown_name(const Workbook *wb); // the same, with its folder while another one of that name is open
bool workbook_set_saveinfo(Workbook *wb, SaverFormatLevel level, QdlFileSaver *saver);
QdlFileSaver *workbook_get_file_saver(const Workbook *wb); // or null
// Whether others did something to its file since it was last read or written here. One without a file is as it was.
enum WorkbookFileState { WORKBOOK_FILE_SAME, WORKBOOK_FILE_CHANGED, WORKBOOK_FILE_GONE };
WorkbookFileState workbook_file_state(const Workbook *wb);
bool workbook_is_placeholder(const Workbook *wb);
void workbook_set_placeholder(Workbook *wb, bool is_placeholder);

void workbook_set_dirty(Workbook *wb, bool is_dirty);
bool workbook_is_dirty(const Workbook *wb);
void workbook_has_changed(Workbook *wb); // for what marks a part of it as dirty; null: it has closed since
bool workbook_is_pristine(const Workbook *wb);
bool workbook_enable_recursive_dirty(Workbook *wb, bool enable); // the setting before

SummaryInfo *workbook_metadata(const Workbook *wb);
void workbook_add_summary_info(Workbook *wb, SummaryItem *item); // takes it over

bool workbook_autorecalc(const Workbook *wb);
void workbook_autorecalc_enable(Workbook *wb, bool enable);
void workbook_iteration_enabled(Workbook *wb, bool enable);
void workbook_iteration_max_number(Workbook *wb, int max_number);
void workbook_iteration_tolerance(Workbook *wb, double tolerance);
const QdlDateConventions *workbook_date_conv(const Workbook *wb);
bool workbook_set_1904(Workbook *wb, bool use_1904); // the setting before

std::vector<EvalPos> workbook_cells(Workbook *wb, bool comments);
// Over all sheets that the range spans.
Value *workbook_foreach_cell_in_range(const EvalPos *pos, const Value *cell_range, CellWalkFlags flags,
                                      const CellWalkHandler &handler);

void workbook_attach_view(Workbook *wb, WorkbookView *wbv);
void workbook_detach_view(WorkbookView *wbv);
