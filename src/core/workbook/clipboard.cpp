#include "core/workbook/clipboard.h"

#include "core/io/display.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/sheet.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook_control.h"

#include <algorithm>

static SheetView *source;           // weak; null when the clipboard is empty
static OwnedRegion copied_contents; // null for a cut
static std::optional<Range> cut_range;

static void tell_modified()
{
    g_signal_emit_by_name(qdl_app_get_app(), "clipboard_modified");
}

void qdl_app_clipboard_clear(bool drop_selection)
{
    copied_contents.reset();
    if (!source)
        return;
    sv_unant(source);
    tell_modified();
    sv_weak_unref(&source);
    if (drop_selection && core_display.give_up_selections)
        core_display.give_up_selections();
}

void qdl_app_clipboard_unant()
{
    if (source)
        sv_unant(source);
}

void qdl_app_clipboard_leave_view(SheetView *sv)
{
    if (source != sv)
        return;
    const std::vector<SheetView *> &views = sv_sheet(sv)->sheet_views;
    const auto other = std::ranges::find_if(views, [sv](const SheetView *view) { return view != sv; });
    if (other == views.end())
        return qdl_app_clipboard_clear(true);
    sv_weak_unref(&source);
    sv_weak_ref(*other, &source);
}

// Empties the clipboard and takes the selections; false when another program keeps them.
static bool claim(WorkbookControl *wbc)
{
    qdl_app_clipboard_clear(false);
    if (wb_control_claim_selection(wbc))
        return true;
    g_warning("Unable to set selection ?");
    return false;
}

void qdl_app_clipboard_cut_copy(WorkbookControl *wbc, bool is_cut, SheetView *sv, const Range *area,
                                bool animate_cursor)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(area != nullptr);
    if (!claim(wbc))
        return;
    const Range range = *area; // it may be the recorded one
    cut_range = range;
    sv_weak_ref(sv, &source);
    if (!is_cut)
        copied_contents.reset(clipboard_copy_range(sv_sheet(sv), &range));
    tell_modified();
    if (animate_cursor)
        sv_ant(sv, {range});
}

bool qdl_app_clipboard_take(WorkbookControl *wbc, SheetView *sv, CellRegion *contents)
{
    OwnedRegion taken(contents);
    g_return_val_if_fail(IS_SHEET_VIEW(sv), false);
    if (!claim(wbc))
        return false;
    copied_contents = std::move(taken);
    cut_range.reset();
    sv_weak_ref(sv, &source);
    tell_modified();
    return true;
}

bool qdl_app_clipboard_is_empty()
{
    return !source;
}

bool qdl_app_clipboard_is_cut()
{
    return source && !copied_contents;
}

Sheet *qdl_app_clipboard_sheet_get()
{
    return source ? sv_sheet(source) : nullptr;
}

SheetView *qdl_app_clipboard_sheet_view_get()
{
    return source;
}

CellRegion *qdl_app_clipboard_contents_get()
{
    return copied_contents.get();
}

const Range *qdl_app_clipboard_area_get()
{
    return source && cut_range ? &*cut_range : nullptr;
}
