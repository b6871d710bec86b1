/*
 * Ties a form control to a cell or a range in both directions. When what the link reads changes,
 * show_value hands the new value to the kind's follow; a choice made in the control goes through
 * control_link_write into the cell, and a recalculation follows. A link from a file is only text
 * until control_link_set_sheet parses it, and one that leaves its sheet is kept in away until it
 * joins another. Before all this, control_link_init must have run.
 */
#include "objects/control_link.h"

#include "core/command/command.h"
#include "core/format/quantity.h"
#include "core/formula/eval.h"
#include "core/formula/eval_pos.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"
#include "core/workbook/protection.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_view.h"

#include <gtk/gtk.h>

#include <algorithm>

static void show_value(ControlLink *link)
{
    if (!link->dep.expression || !IS_SHEET(link->dep.sheet))
        return;
    OwnedValue value;
    // A reference is read straight from its first cell, and a cell that holds nothing becomes an
    // empty value, so follow gets no null. The value is copied, as the cell may replace its own
    // meanwhile. Other expressions are evaluated.
    if (!link->kind->wants_range && control_link_get_ref(link, true)) {
        const Value *held = control_link_get_value(link);
        value.reset(held ? value_dup(held) : value_new_empty());
    } else {
        EvalPos pos;
        eval_pos_init_dep(&pos, &link->dep);
        value.reset(qdl_expr_eval(link->dep.expression, &pos,
                                  link->kind->wants_range ? QDL_EXPR_EVAL_ALLOW_AREA : QDL_EXPR_EVAL_SCALAR));
    }
    if (value)
        link->kind->follow(link->so, value.get());
}

void control_link_init(ControlLink *link, SheetObject *so, const ControlLinkKind *kind)
{
    // The casts work because dep is the first member of ControlLink. The operations are registered
    // once for all links, and the flags carry their number, so this must run before the link gets
    // an expression.
    static const DependentClass operations = {
        [](Dependent *dep) { show_value(reinterpret_cast<ControlLink *>(dep)); }, nullptr,
        [](const Dependent *dep, FILE *out) {
            fprintf(out, "%s%p", reinterpret_cast<const ControlLink *>(dep)->kind->name,
                    static_cast<const void *>(dep));
        }};
    static const int number = dependent_type_register(&operations);
    link->dep.flags = DependentFlags(number);
    link->so = so;
    link->kind = kind;
}

ControlLink::~ControlLink()
{
    dependent_set_expr(&dep, nullptr);
}

void control_link_set_sheet(ControlLink *link, Sheet *sheet)
{
    if (dependent_is_linked(&link->dep))
        link->away.reset(dependent_leave_sheet(&link->dep));
    link->dep.sheet = nullptr;
    if (!sheet)
        return;
    // Moving it out empties away, while followed keeps the cell alive until its expression has
    // been handed over.
    if (const auto followed = std::move(link->away))
        dependent_set_expr(&link->dep, followed->base.expression);
    if (!link->dep.expression && !link->text.empty()) {
        ParsePos pos;
        link->dep.expression = qdl_expr_parse_str_simple(link->text.c_str(), parse_pos_init_sheet(&pos, sheet));
    }
    link->text.clear();
    dependent_set_sheet(&link->dep, sheet);
}

void control_link_set_expr(ControlLink *link, QdlExpr *expr)
{
    // An old text must not come back: with a null expr, control_link_set_sheet would otherwise
    // parse it later.
    link->text.clear();
    dependent_set_expr(&link->dep, expr);
    // Without a sheet there is nothing to read yet, and control_link_set_sheet does the rest. On a
    // sheet the value is shown here. A null expr empties a link to a range and leaves the other
    // kinds with their last value.
    if (!link->dep.sheet)
        return;
    if (expr) {
        dependent_link(&link->dep);
        show_value(link);
    } else if (link->kind->wants_range) {
        link->kind->follow(link->so, OwnedValue(value_new_empty()).get());
    }
}

std::optional<std::string> control_link_as_text(const ControlLink *link)
{
    if (!link->dep.expression)
        return link->text.empty() ? std::nullopt : std::optional(link->text);
    ParsePos pos = {};
    if (link->dep.sheet)
        parse_pos_init_sheet(&pos, link->dep.sheet);
    else if (const auto ref = control_link_get_ref(link, false);
             ref && IS_SHEET(ref->sheet)) // a copy that stands nowhere yet
        pos.wb = ref->sheet->workbook;
    return qdl_expr_as_string(link->dep.expression, &pos, qdl_expr_conventions_default);
}

// A copy reads the cells of the sheet to which it is taken, where the control reads those of its own.
void control_link_copy(ControlLink *link, const ControlLink *from)
{
    link->text = from->text;
    if (!from->dep.expression)
        return;
    const Sheet *own = from->so->sheet;
    // On Sheet1, a link to Sheet1!B2 is copied as B2 and reads B2 of the sheet it joins, while one
    // to Sheet3!B2 stays. A null result means that the original expression serves.
    const OwnedExpr unnamed(qdl_expr_replace_references(from->dep.expression, [own](RangeRef ref) {
        const bool is_named = own && ref.a.sheet == own && (!ref.b.sheet || ref.b.sheet == own);
        ref.a.sheet = ref.b.sheet = nullptr;
        return is_named ? std::optional(ref) : std::nullopt;
    }));
    QdlExpr *read = unnamed ? unnamed.get() : from->dep.expression;
    if (link->kind->wants_range)
        return dependent_set_expr(&link->dep, read);
    // For a link to one cell, A1:A3 becomes A1, and an expression that names no cells isn't taken
    // over.
    if (const OwnedValue range(qdl_expr_get_range(read)); range) // of several cells, the first
        dependent_set_expr(&link->dep, OwnedExpr(qdl_expr_new_cellref(&value_get_rangeref(range.get())->a)).get());
}

// ---- The linked cell

std::optional<CellRef> control_link_get_ref(const ControlLink *link, bool resolve_sheet)
{
    const OwnedValue range(link->dep.expression ? qdl_expr_get_range(link->dep.expression) : nullptr);
    if (!range)
        return std::nullopt;
    // The reference comes as it was written; a relative one still needs a position, which
    // linked_cell supplies.
    CellRef ref = value_get_rangeref(range.get())->a;
    if (resolve_sheet && !ref.sheet)
        ref.sheet = link->so->sheet;
    return ref;
}

namespace
{
struct LinkedCell {
    Sheet *sheet = nullptr; // null: none
    CellPos pos = {};
};
} // namespace

static LinkedCell linked_cell(const ControlLink *link)
{
    const auto ref = control_link_get_ref(link, true);
    if (!ref || !IS_SHEET(ref->sheet))
        return {};
    LinkedCell cell = {ref->sheet};
    const CellPos seen_from = dependent_pos(&link->dep);
    cellref_get_abs_pos(&*ref, &seen_from, &cell.pos);
    return cell;
}

const Value *control_link_get_value(const ControlLink *link)
{
    const LinkedCell place = linked_cell(link);
    Cell *cell = place.sheet ? sheet_cell_get(place.sheet, place.pos.col, place.pos.row) : nullptr;
    if (!cell)
        return nullptr;
    // Comes before the value is read, since recalculating may replace it. What is returned still
    // belongs to the cell.
    cell_bring_up_to_date(cell);
    return cell->value;
}

static bool is_locked(const LinkedCell &cell)
{
    return sheet_is_protected(cell.sheet) &&
           mstyle_get_content_locked(sheet_style_get(cell.sheet, cell.pos.col, cell.pos.row));
}

void control_link_choose(ControlLink *link, QdlExpr *expr)
{
    // The choice is read first, because setting the expression makes the control follow the cell
    // and perhaps lose it. If a list's 3 turns to 0 as it follows an empty cell, 3 is written
    // there. Were 2 in the cell, the list would show 2 and the cell would stay.
    const bool is_first = !link->dep.expression && link->kind->chosen;
    OwnedValue chosen(is_first ? link->kind->chosen(link->so) : nullptr);
    control_link_set_expr(link, expr);
    const Value *held = control_link_get_value(link);
    const bool is_lost = chosen && !value_equal(chosen.get(), OwnedValue(link->kind->chosen(link->so)).get());
    if (is_lost && (!held || held->type == VALUE_EMPTY))
        control_link_write(link, std::move(chosen));
}

namespace
{
// The reference keeps the control alive until the message is told. The sheet isn't held, and is
// tested again then.
struct Refusal {
    Ref<SheetObject> so;
    LinkedCell cell;
};
} // namespace

// True while no message is waiting. All links share it, so a burst of refusals is told once.
static bool is_refusal_told = true;

static bool is_button_held()
{
    GdkDevice *pointer = gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default()));
    GdkModifierType state;
    gdk_device_get_state(pointer, gdk_get_default_root_window(), nullptr, &state);
    return state & (GDK_BUTTON1_MASK | GDK_BUTTON2_MASK | GDK_BUTTON3_MASK);
}

// In a window that shows the control, and when the button is let go: otherwise the message would have the release, and the
// control would keep the pointer.
static gboolean tell_refusal(void *data)
{
    if (is_button_held() || gdk_events_pending()) // the release is among them
        return G_SOURCE_CONTINUE;
    const auto &[so, cell] = *static_cast<const Refusal *>(data);
    Ref<WorkbookControl> wbc;
    for (const SheetView *sv : so->sheet ? so->sheet->sheet_views : std::vector<SheetView *>())
        sv_each_control(sv, [&](const SheetControl *sc) { wbc = Ref<WorkbookControl>::share(sc_wbc(sc)); });
    const Range place = {cell.pos, cell.pos};
    if (wbc && IS_SHEET(cell.sheet) && !cmd_check_range_locked(cell.sheet, &place, wbc.get()))
        (void)sheet_range_splits_array(cell.sheet, &place, nullptr, QDL_CMD_CONTEXT(wbc.get()));
    is_refusal_told = true;
    return G_SOURCE_REMOVE;
}

bool control_link_write(ControlLink *link, OwnedValue value)
{
    const LinkedCell place = linked_cell(link);
    if (!place.sheet)
        return false;
    const Cell *old = sheet_cell_get(place.sheet, place.pos.col, place.pos.row);
    if (is_locked(place) || (old && cell_is_partial_array(old))) {
        // Puts the control back to the cell's value, as its widgets may already show the refused
        // one.
        show_value(link);
        if (std::exchange(is_refusal_told, false)) // a slider goes on asking
            g_timeout_add_full(G_PRIORITY_DEFAULT, 20, tell_refusal,
                               new Refusal{Ref<SheetObject>::share(link->so), place},
                               [](void *refusal) { delete static_cast<Refusal *>(refusal); });
        return true;
    }
    // A price stays one, and a day. A time has no whole numbers.
    const StyleFormat *look = old && old->value ? old->value->fmt : nullptr;
    // Lets dates and formats that have nothing to do with time through, and stops those of time
    // alone.
    if (look && value->type == VALUE_INTEGER && (style_format_is_date(look) || !style_format_is_date_or_time(look)))
        value_take_place(value.get(), old->value);
    workbook_set_dirty(place.sheet->workbook, true); // first: the cell says nothing to the windows' titles
    // sheet_cell_fetch makes the cell if there is none, and the cell takes over the value. The old
    // value must not be used after this.
    sheet_cell_set_value(sheet_cell_fetch(place.sheet, place.pos.col, place.pos.row), value.release());
    workbook_recalc(place.sheet->workbook); // also where that is left to a person
    sheet_update(place.sheet);
    workbooks_recalc(); // others may read the cell
    return true;
}
