// The sheet: 256 columns by 65,536 rows of a workbook, with everything that belongs to it.
//
// A sheet belongs to its workbook from sheet_new to sheet_destroy. What is left of it then is this record, emptied, which
// the application keeps until the program ends: whoever still holds a reference to the sheet finds out with IS_SHEET and
// treats it as #REF!.
//
// Changes flag what must follow from them (`priv`); whoever finishes a change calls sheet_update, which does the work once.

#pragma once

#include "base/object.h"
#include "base/own.h"
#include "core/format/style_color.h"
#include "core/sheet/cell_pages.h"
#include "core/value/value.h"

#include <pango/pango.h>

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

struct MergedRegions;
struct PrintInformation;
struct QdlDepContainer;
struct QdlFilter;
struct QdlNamedExprCollection;
struct Scenario;
struct SheetObject;
struct SheetStyleData;
struct SolverParameters;
class TextForms;
typedef struct WorkbookView WorkbookView;

void merged_regions_free(MergedRegions *merged);
void print_info_free(PrintInformation *pi);
void solver_param_destroy(SolverParameters *params);

struct CellPosHash {
    size_t operator()(const CellPos &pos) const { return cellpos_hash(&pos); }
};

struct CellStore {
    CellPages<Cell *> segments;
    // What the cells of a filled page hold, by segment and column; null for all other pages. Filled ones have no cells of their
    // own: see filling.h.
    std::vector<std::vector<const Value *>> fillings;
    std::vector<OwnedValue> constants;
    size_t filled_pages = 0;
    size_t count = 0; // with those of fillings

    const CellPage<Cell *> *page(size_t segment, size_t col) const // or null
    {
        return segment < segments.size() && col < segments[segment].size() ? segments[segment][col].get() : nullptr;
    }
    const Value *filling(size_t segment, size_t col) const // or null
    {
        return segment < fillings.size() && col < fillings[segment].size() ? fillings[segment][col] : nullptr;
    }
};

enum SheetKind { SHEET_DATA, SHEET_OBJECT, SHEET_XLM };

// What sheet_update still has to do.
struct SheetPrivate {
    bool enable_showhide_detail = true;
    bool recompute_visibility = true;
    bool recompute_spans = true;
    bool recompute_max_col_group = false;
    bool recompute_max_row_group = false;
    bool resize_scrollbar = false;
    bool resize = false;
    bool filters_changed = false;
    CellPos reposition_objects = {SHEET_MAX_COLS, SHEET_MAX_ROWS}; // from there on
};

struct SheetFields {
    guint32 signature = 0;
    int index_in_wb = -1; // -1 while it isn't in the workbook's list
    Workbook *workbook = nullptr;
    std::vector<SheetView *> sheet_views;
    std::string name_quoted, name_unquoted, name_unquoted_collate_key, name_case_insensitive;
    SheetStyleData *style_data = nullptr;
    ColRowCollection cols{SHEET_MAX_COLS}, rows{SHEET_MAX_ROWS};
    CellStore cells;
    QdlNamedExprCollection *names = nullptr; // null until there is one
    double last_zoom_factor_used = 1;
    std::vector<SheetObject *> sheet_objects;                                     // a reference each; the topmost first
    std::unordered_multimap<CellPos, SheetObject *, CellPosHash> objects_by_cell; // the same, by the cell they start in
    CellPos max_object_extent = {0, 0};

    bool pristine = true; // never changed since it was made
    bool modified = false;
    bool display_formulas = false;
    bool hide_zero = false;
    bool hide_grid = false;
    bool hide_col_header = false;
    bool hide_row_header = false;
    bool is_protected = false;
    bool visibility = true;
    bool display_outlines = true;
    bool outline_symbols_below = true;
    bool outline_symbols_right = true;
    bool has_filtered_rows = false; // by the advanced filter
    int simulation_round = 0;       // while a risk simulation runs: formulas may give other values in each round

    Owned<SolverParameters, solver_param_destroy> solver_parameters;
    std::vector<Scenario *> scenarios; // owned
    QdlDepContainer *deps = nullptr;   // gone before the cells go
    std::vector<QdlFilter *> filters;  // owned, newest first
    Owned<MergedRegions, merged_regions_free> merged;
    std::unordered_map<const Cell *, OwnedValue> array_results; // of the corners of array formulas
    SheetPrivate priv;
    Owned<PrintInformation, print_info_free> print_info;
    OwnedColor tab_color, tab_text_color; // or null
    SheetKind sheet_type = SHEET_DATA;
    Ref<PangoContext> context;                   // for the texts of its cells
    std::shared_ptr<const TextForms> text_forms; // of the text file that it was read from, or null
};
struct Sheet : GObject, SheetFields {};
struct SheetClass : GObjectClass {};

constexpr guint32 SHEET_SIGNATURE = 0x12349876;
inline bool IS_SHEET(const Sheet *sheet)
{
    return sheet && sheet->signature == SHEET_SIGNATURE;
}

// Not yet in the workbook's list: workbook_sheet_attach puts it there.
Sheet *sheet_new(Workbook *wb, const char *name);
Sheet *sheet_new_with_type(Workbook *wb, const char *name, SheetKind type);
void sheet_destroy(Sheet *sheet);

std::string sheet_name_quote(const char *name); // as formulas write it
void sheet_rename(Sheet *sheet, const char *new_name);
void sheet_set_dirty(Sheet *sheet, bool is_dirty);
bool sheet_is_pristine(const Sheet *sheet);
void sheet_set_zoom_factor(Sheet *sheet, double factor, bool force, bool update);
void sheet_set_visibility(Sheet *sheet, bool visible);
void sheet_set_tab_color(Sheet *sheet, StyleColor *tab_color, StyleColor *text_color); // takes over the references
// After the display flags were changed.
void sheet_adjust_preferences(const Sheet *sheet, bool redraw, bool resize);
void sheet_toggle_hide_zeros(Sheet *sheet);
void sheet_toggle_show_formula(Sheet *sheet);

void sheet_attach_view(Sheet *sheet, SheetView *sv);
void sheet_detach_view(SheetView *sv);
SheetView *sheet_get_view(const Sheet *sheet, const WorkbookView *wbv); // or null
