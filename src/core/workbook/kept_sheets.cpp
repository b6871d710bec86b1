/*
 * Takes sheets out of a workbook without destroying them, and puts the very same objects back. For
 * each sheet that goes, take_away makes an Away, whose constructor notes what leaving would lose
 * (index, panes, selections, stacking) and hands `unlink` to workbook_sheet_leave. bring_back
 * undoes this through `link`, and repairs references once all the sheets are attached. The sheet's
 * signature tells the two states apart. An Away that goes while it still has its sheet destroys
 * it.
 */
#include "core/workbook/kept_sheets.h"

#include "core/formula/name.h"
#include "core/formula/past_moves.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/kept_links.h"
#include "core/style/sheet_style.h"
#include "core/style/validation_relocate.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <ranges>

// ---- Where people were on it

namespace
{
struct Place {
    const WorkbookView *wbv; // may be gone
    std::vector<Range> selections;
    CellPos cursor, top_left;
};
} // namespace

static std::vector<Place> places_on(const Sheet *sheet)
{
    std::vector<Place> places;
    for (const SheetView *sv : sheet->sheet_views)
        places.push_back({sv->wbv, sv->selections, sv->edit_pos_real, sv->initial_top_left});
    return places;
}

// Views are matched by the address of their window, which is compared and not followed. A view
// that has no match keeps what it has.
static void return_to(const Sheet *sheet, const std::vector<Place> &places)
{
    for (SheetView *sv : sheet->sheet_views) {
        const auto place = std::ranges::find(places, sv->wbv, &Place::wbv);
        if (place == places.end())
            continue;
        sv_selection_reset(sv);
        // Each range is added in front of the others, so the last goes first: saved A, B, C are
        // added as C, B, A and stand as A, B, C again.
        for (const auto &[start, end] : std::views::reverse(place->selections))
            sv_selection_add_range(sv, start.col, start.row, start.col, start.row, end.col, end.row);
        // Each added range moved the cursor to its start, so the saved cursor can be set only now.
        sv_set_edit_pos(sv, &place->cursor);
        sv_set_initial_top_left(sv, place->top_left.col, place->top_left.row);
    }
}

// ---- One that is away

class KeptSheets::Away {
public:
    Away(Sheet *sheet, uint64_t &known_change); // 0 before it first goes
    ~Away();
    void bring_back();
    void repair_references(const Workbook *home) const { references_repair(change, home); }

    size_t weight() const { return size; }

private:
    void unlink();
    void link();
    void set_names_active(bool are_active) const;

    Sheet *sheet;    // null when it is back
    int place;       // in the workbook
    uint64_t change; // under which references to it are given back
    size_t size;
    FrozenPanesList panes;
    std::vector<Place> places;
    std::vector<Ref<SheetObject>> objects; // but for the buttons of filters, which belong to these
    std::vector<SheetObject *> stacking;   // with them
    std::vector<Dependent *> formulas;     // of its cells
    KeptLinks links;                       // of them
    std::vector<KeptValidation> rules;
};

KeptSheets::Away::Away(Sheet *sheet, uint64_t &known_change)
    : sheet(sheet), place(sheet->index_in_wb), panes(frozen_panes_save(sheet)), places(places_on(sheet)),
      stacking(sheet->sheet_objects)
{
    const size_t filled = sheet->cells.filled_pages * COLROW_SEGMENT_SIZE; // which hold no cells
    size = sheet->cells.count - filled + sheet_style_get_list(sheet, nullptr).size();
    // `known_change` refers to the entry in the map of KeptSheets. The number from the first
    // departure is thus handed in again at later ones, though each has an Away of its own.
    change = known_change = sheet_readers_leave(sheet, known_change);
    past_deletion_note(sheet, change);
    // The cast relies on a cell beginning with its Dependent, hence the test before it.
    for (Dependent *dep : sheet_dependents(sheet)) // before those that span sheets are unlinked
        if (dependent_is_cell(dep))
            links.add(reinterpret_cast<Cell *>(dep));
    workbook_sheet_leave(sheet, [this] { unlink(); });
    // The sheet's `workbook` is still read after it has left, here and in bring_back.
    workbook_set_dirty(sheet->workbook, true);
}

void KeptSheets::Away::unlink()
{
    // The predicate collects as well: formulas of cells are noted for `link` while they are taken
    // off the list, other dependents of the sheet are taken off without being noted.
    std::erase_if(sheet->workbook->order_dependents, [&](Dependent *dep) { // these are unlinked already
        if (dep->sheet == sheet && dependent_is_cell(dep))
            formulas.push_back(dep);
        return dep->sheet == sheet;
    });
    // The reference is taken before the object is detached, so that it outlives its time without a
    // sheet.
    for (SheetObject *so : stacking)
        if (!object_is_a(so, qdl_filter_field_get_type())) {
            objects.push_back(Ref<SheetObject>::share(so));
            (void)sheet_object_clear_sheet(so);
        }
    for (Dependent *dep : sheet_dependents(sheet)) {
        dependent_unlink(dep);
        if (dependent_is_cell(dep)) // others belong to a dialog or the clipboard, and may go before the sheet is back
            formulas.push_back(dep);
    }
    links.follow();
    rules = validations_leave(sheet);
    set_names_active(false);
    // Last, as from here on IS_SHEET no longer holds for it. `link` sets the signature first for
    // the same reason.
    sheet->signature = SHEET_AWAY;
}

void KeptSheets::Away::set_names_active(bool are_active) const
{
    if (sheet->names)
        for (const auto &[text, nexpr] : sheet->names->names)
            expr_name_set_active(nexpr, are_active);
}

void KeptSheets::Away::link()
{
    sheet->signature = SHEET_SIGNATURE;
    set_names_active(true);
    std::ranges::for_each(formulas, dependent_link);
    links.stop_following();
    links.restore();
    validations_come_back(std::move(rules));
    for (const Ref<SheetObject> &so : objects)
        (void)sheet_object_set_sheet(so.get(), sheet);
    // The saved list brings back the old stacking, whatever order the objects came back in. It
    // also has the filters' buttons, which never left.
    sheet->sheet_objects = stacking;
}

void KeptSheets::Away::bring_back()
{
    Workbook *wb = sheet->workbook;
    link();
    // Another sheet may have taken the name meanwhile. It is settled before attaching, so that no
    // two sheets in the workbook share one.
    if (workbook_sheet_by_name(wb, sheet->name_unquoted.c_str()))
        sheet_rename(sheet, workbook_sheet_get_free_name(wb, sheet->name_unquoted.c_str(), false, true).c_str());
    workbook_sheet_attach_at(wb, sheet, place);
    return_to(sheet, places);
    frozen_panes_restore(sheet, panes);
    sheet_region_queue_recalc(sheet, nullptr);
    workbook_set_dirty(wb, true);
    // The workbook has it again, so the destructor must leave it alone. repair_references still
    // works afterwards, as it needs just `change`.
    sheet = nullptr;
}

KeptSheets::Away::~Away()
{
    if (!sheet)
        return;
    sheet->signature = SHEET_SIGNATURE;
    set_names_active(true);
    sheet_destroy(sheet);
}

// ---- All of them

KeptSheets::KeptSheets() = default;
KeptSheets::~KeptSheets() = default;

void KeptSheets::take_away()
{
    std::vector<Sheet *> going = sheets;
    std::erase_if(going, [](const Sheet *sheet) { return !IS_SHEET(sheet); });
    // The highest index goes first, so each notes its original place: of sheets 1 and 3, sheet 3
    // leaves without moving sheet 1. Coming back in reverse, 1 is there before 3 is put at 3.
    std::ranges::sort(going, std::greater(), [](const Sheet *sheet) { return sheet->index_in_wb; });
    for (Sheet *sheet : going)
        away.push_back(std::make_unique<Away>(sheet, changes[sheet]));
}

// Sheets that are in the workbook already also give true; then there is nothing to attach or
// repair.
bool KeptSheets::bring_back()
{
    for (const auto &sheet : std::views::reverse(away))
        sheet->bring_back();
    for (; !away.empty(); away.pop_back()) // when all are there: they may refer to each other
        away.back()->repair_references(sheets.front()->workbook);
    if (!sheets.empty())
        workbook_links_follow(sheets.front()->workbook); // of those who were opened meanwhile
    return !sheets.empty();
}

size_t KeptSheets::weight() const
{
    size_t weight = 0;
    for (const auto &sheet : away)
        weight += sheet->weight();
    return weight;
}
