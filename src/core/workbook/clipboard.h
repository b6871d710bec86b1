// The application clipboard, one for all workbooks. A cut keeps only the place, a copy also the contents. The place goes where
// its cells go. When their sheet or workbook goes, a cut ends and a copy stays. Each change sends the application's signal
// "clipboard_modified".

#pragma once

#include "core/value/range.h"

struct CellRegion;
struct QdlExprRelocateInfo;
struct SheetView;
struct WorkbookControl;

void qdl_app_clipboard_clear(bool drop_selection);
void qdl_app_clipboard_unant();
void qdl_app_clipboard_leave_workbook(const Workbook *wb); // before it closes
// A cut means the rows that were seen. When a filter shows others in its place, it ends.
void qdl_app_clipboard_filter_changed(const Sheet *sheet);
// Formulas that are hidden were copied as results. Whoever may see them now copies them anew, and so does who mustn't any more.
void qdl_app_clipboard_protection_changed(const Workbook *wb);
// Cells of this range have changed places. Some rows of it that were cut aren't together any more.
void qdl_app_clipboard_rearranged(const Sheet *sheet, const Range &range);
// Before a block of cells moves. When only some of those that were cut go along, or others come in their place, the cut ends.
void qdl_app_clipboard_moving(const QdlExprRelocateInfo &move);
// Before a sheet loses its views, or one of them.
void qdl_app_clipboard_leave_sheet(const Sheet *sheet);
void qdl_app_clipboard_leave_view(SheetView *sv);
void qdl_app_clipboard_cut_copy(WorkbookControl *wbc, bool is_cut, SheetView *sv, const Range *area,
                                bool animate_cursor);
// Copied from the view otherwise; takes the contents over. False when another program keeps the selection.
bool qdl_app_clipboard_take(WorkbookControl *wbc, SheetView *sv, CellRegion *contents);
bool qdl_app_clipboard_is_empty();
bool qdl_app_clipboard_is_cut();
Sheet *qdl_app_clipboard_sheet_get(); // these two: or null
SheetView *qdl_app_clipboard_sheet_view_get();
CellRegion *qdl_app_clipboard_contents_get(); // or null
const Range *qdl_app_clipboard_area_get();    // or null
