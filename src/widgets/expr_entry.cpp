/*
 * Puts a text field and an optional button into a box for typing formulas and ranges, and keeps a
 * reference in the text in step with what is picked on the grid. The shared state is rangesel,
 * which holds that reference and its place in characters: typing and cursor moves look it up, a
 * pick changes it, and write_reference puts it into the text. Text that the code writes itself
 * passes through the same handlers as typed text, so ignore_changes and is_following tell them
 * apart. Owners hear "changed" with the text and "update" by policy, after freezes have ended.
 */
#include "widgets/expr_entry.h"

#include "base/property.h"
#include "core/format/format.h"
#include "core/formula/dependent.h"
#include "core/formula/expr.h"
#include "core/formula/range_text.h"
#include "core/formula/typed_text.h"
#include "core/sheet/colrow.h"
#include "core/sheet/sheet.h"
#include "core/value/cell_name.h"
#include "widgets/rolled_dialog.h"

#include <gdk/gdkkeysyms.h>
#include <glib/gi18n-lib.h>

#include <algorithm>

// Whatever concerns the window and its grids is asked through this. It has to be ready before the
// first entry is made, since qdl_expr_entry_new uses it.
ExprEntryWindow expr_entry_window;

static guint update_signal, changed_signal, activate_signal;

// The sheet meant by references that name none. When it is null, nothing can be picked and no
// reference is written.
static Sheet *sheet_of(const QdlExprEntry *gee)
{
    return gee->scg && IS_SHEET(gee->scg->sheet) ? gee->scg->sheet : nullptr;
}

static GtkEditable *field_of(const QdlExprEntry *gee)
{
    return GTK_EDITABLE(gee->entry);
}

static void stop_picking(QdlExprEntry *gee)
{
    if (gee->scg)
        expr_entry_window.scg_rangesel_stop(gee->scg.get(), false);
}

// ---- The reference in the text

// In a dialog, where a text may become a reference. (What is typed into a cell stays a formula.)
static bool is_selected_whole(const QdlExprEntry *gee)
{
    int start, end;
    // An empty text has no selection bounds, so it doesn't count as selected whole.
    return gee->wbcg && expr_entry_window.wbcg_edit_get_guru(gee->wbcg.get()) &&
           gtk_editable_get_selection_bounds(field_of(gee), &start, &end) && start == 0 &&
           end == gtk_entry_get_text_length(GTK_ENTRY(gee->entry));
}

// The marked part of a formula, where a reference may stand in place of it.
static bool get_marked_part(const QdlExprEntry *gee, int *start, int *end)
{
    const char *text = qdl_expr_entry_get_text(gee), *formula = qdl_expr_char_start_p(text);
    if (!formula || !gtk_editable_get_selection_bounds(field_of(gee), start, end) || *start < formula - text)
        return false;
    // At the end of the text this is the closing zero, which passes. In "=A1+B2" with only "A"
    // marked it is "1", which doesn't: a reference put there would run into the rest of the name.
    const gunichar next = g_utf8_get_char(g_utf8_offset_to_pointer(text, *end));
    return reference_may_follow(text, *start) && !g_unichar_isalnum(next) && next != '$';
}

static void find_reference(QdlExprEntry *gee)
{
    reference_span_find(&gee->rangesel, qdl_expr_entry_get_text(gee), gtk_editable_get_position(field_of(gee)),
                        gee->flags, sheet_of(gee));
}

// Decides what the next pick will overwrite. The reference at the cursor is looked up first; a
// suitable selection then changes only the place in the text and leaves the rest of rangesel,
// is_valid included, as it was found.
void qdl_expr_expr_find_range(QdlExprEntry *gee)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    const char *text = qdl_expr_entry_get_text(gee);
    find_reference(gee);
    if (is_selected_whole(gee)) {
        const char *formula = qdl_expr_char_start_p(text);
        // What opens a formula stays, so that the text remains one after the pick.
        gee->rangesel.text_start = formula ? int(formula - text) : 0;
        gee->rangesel.text_end = gtk_entry_get_text_length(GTK_ENTRY(gee->entry));
    } else if (int start, end;
               get_marked_part(gee, &start, &end)) { // what is picked replaces it, as what is typed does
        gee->rangesel.text_start = start;
        gee->rangesel.text_end = end;
    }
}

// Which part of the text the reference takes: what stood there before it, or the cursor's place.
static void place_reference(QdlExprEntry *gee)
{
    ReferenceSpan &span = gee->rangesel;
    const char *text = qdl_expr_entry_get_text(gee);
    // Such a field holds nothing but the reference, so a pick takes the place of all its text.
    if (gee->flags & QDL_EE_SINGLE_RANGE) {
        span.text_start = 0;
        span.text_end = int(g_utf8_strlen(text, -1));
    } else if (span.text_end <= span.text_start) {
        // Without a span the reference is inserted, not exchanged. A cursor in front of the
        // formula's beginning is moved there first.
        const char *formula = qdl_expr_char_start_p(text);
        span.text_start = span.text_end =
            std::max(gtk_editable_get_position(field_of(gee)), formula ? int(formula - text) : 0);
    }
}

// The owner and whoever watches the entry hear of the new text alone, never of one without the part; the entry itself of none.
static void replace_part(QdlExprEntry *gee, int start, int end, const std::string &text, int cursor)
{
    // Nested calls can't work: the inner one would reset the flag while the outer one still needs
    // it.
    g_return_if_fail(!gee->ignore_changes);
    gee->ignore_changes = true;
    // A part that already reads like this causes no signals; only the cursor is set.
    if (text != OwnedText(gtk_editable_get_chars(field_of(gee), start, end)).get()) {
        // GtkEntry reports the deletion and the insertion separately. With the handler blocked for
        // the first, entry_changed runs only once the new text is in.
        gee->entry_changed.block();
        gtk_editable_delete_text(field_of(gee), start, end);
        gee->entry_changed.unblock();
        gtk_editable_insert_text(field_of(gee), text.c_str(), -1, &start);
    }
    // Still under ignore_changes, or cursor_moved could stop the very picking that led here.
    gtk_editable_set_position(field_of(gee), cursor);
    gee->ignore_changes = false;
}

// Puts rangesel into the text and remembers where it went, so that the next pick replaces it. If
// the cursor is at 5 in "=SUM(" and the reference reads "B2:C3", the text becomes "=SUM(B2:C3"
// with the span 5 to 10; a pick that follows exchanges those five characters.
static void write_reference(QdlExprEntry *gee)
{
    place_reference(gee);
    const std::string reference = reference_span_text(&gee->rangesel, gee->flags, sheet_of(gee));
    ReferenceSpan written = gee->rangesel; // whoever hears of the new text may look around the cursor
    written.text_end = written.text_start + int(g_utf8_strlen(reference.c_str(), -1));
    replace_part(gee, gee->rangesel.text_start, gee->rangesel.text_end, reference, written.text_end);
    // Handlers that ran during the replacement may have looked up another reference, so the
    // prepared copy has the last word.
    gee->rangesel = written;
}

void qdl_expr_entry_cycle_reference(QdlExprEntry *gee)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    // A known span is kept, so pressing the key repeatedly goes on with the same reference. Only
    // without one, or with a selection, is the text searched anew.
    if (gee->rangesel.text_start >= gee->rangesel.text_end ||
        gtk_editable_get_selection_bounds(field_of(gee), nullptr, nullptr))
        find_reference(gee);
    if (gee->rangesel.is_valid && gee->rangesel.text_start < gee->rangesel.text_end && sheet_of(gee) &&
        reference_span_cycle(&gee->rangesel, gee->flags))
        write_reference(gee);
}

// The edit line shows what is in the cell while nobody types: that follows by itself.
static bool is_typed_into(const QdlExprEntry *gee)
{
    // An entry without a window counts as typed into, and so does one that isn't the window's edit
    // line. The edit line itself counts only while editing_sheet is set.
    WorkbookControl *wbcg = gee->wbcg.get();
    return !wbcg || wbcg->editing_sheet ||
           expr_entry_window.wbcg_get_entry(wbcg) != reinterpret_cast<GtkEntry *>(gee->entry);
}

// Writes new texts for references in a single replacement, from the start of the first change to
// the end of the last, so that listeners hear of it once. The changes may not be empty and must
// come in the order of the text without overlapping; their places count characters of the old
// text.
static void replace_references(QdlExprEntry *gee, const std::vector<FollowedReferences::Change> &changes)
{
    if (!is_typed_into(gee))
        return;
    // Stopping and replacing both run handlers of others, and one of them may let go of the entry.
    const auto kept = Ref<QdlExprEntry>::share(gee);
    stop_picking(gee);
    const int first = changes.front().start, last = changes.back().end;
    const int cursor = gtk_editable_get_position(field_of(gee));
    const OwnedText before(gtk_editable_get_chars(field_of(gee), first, last));
    std::string text;
    const char *copied = before.get();
    int place = first, longer = 0, new_cursor = cursor;
    // With "=A1+B1", the cursor at 6 and the changes 1 to 3 "A10" and 4 to 6 "B10", the first
    // round appends "A10" and makes longer 1. The second copies the "+" between them, appends
    // "B10", gets new_end 4 + 1 + 3 = 8 and makes longer 2. The cursor ends at 8, behind
    // "=A10+B10".
    for (const auto &[start, end, reference] : changes) {
        const char *begin = g_utf8_offset_to_pointer(copied, start - place);
        text.append(copied, begin).append(reference);
        copied = g_utf8_offset_to_pointer(begin, end - start);
        place = end;
        const int new_end = start + longer + int(g_utf8_strlen(reference.c_str(), -1));
        longer = new_end - end;
        // A cursor behind the change moves along with the text. One inside it keeps its place, or
        // goes to the end of a new reference too short for that; new_cursor already contains the
        // shift from earlier changes.
        if (cursor >= end)
            new_cursor = cursor + longer;
        else if (cursor > start)
            new_cursor = std::min(new_cursor, new_end);
    }

    // This runs in a call from gee->references, so entry_changed must not have them read again
    // meanwhile.
    gee->is_following = true;
    replace_part(gee, first, last, text, new_cursor);
    gee->is_following = false;
    // The span counted places in the old text.
    reference_span_clear(&gee->rangesel, gee->flags);
}

// Has the references of the present text followed, with replace_references as the answer to
// changes. It is needed again whenever the text or the sheet behind it changes. The callback takes
// gee without owning it: a reference stored there would keep the entry alive.
void qdl_expr_entry_read_references(QdlExprEntry *gee)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    gee->references.read(
        qdl_expr_entry_get_text(gee), gee->flags, sheet_of(gee),
        [gee](const std::vector<FollowedReferences::Change> &changes) { replace_references(gee, changes); });
}

// ---- Picking ranges

bool qdl_expr_entry_can_rangesel(QdlExprEntry *gee)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), false);
    const bool guru = gee->wbcg && expr_entry_window.wbcg_edit_get_guru(gee->wbcg.get());
    // While a guru is set, the window's own edit line takes no picks.
    if (guru && gee->entry == reinterpret_cast<GtkWidget *>(expr_entry_window.wbcg_get_entry(gee->wbcg.get())))
        return false;
    const char *text = qdl_expr_entry_get_text(gee);
    // A field of a guru may start from any text; elsewhere only a formula can take a reference.
    if ((!guru && !qdl_expr_char_start_p(text)) || !sheet_of(gee))
        return false;
    // More than a question: this sets rangesel, and with it the part that a pick would replace.
    // The handlers of typing and of cursor moves count on that.
    qdl_expr_expr_find_range(gee);
    int start, end;
    return gee->rangesel.is_valid || is_selected_whole(gee) || get_marked_part(gee, &start, &end) ||
           reference_may_follow(text, gtk_editable_get_position(field_of(gee)));
}

// Takes over a range picked on the grid. During a freeze only rangesel changes, and the text waits
// for the last thaw. The answer is about the range, not about success: true means that the flags
// ask for full columns or rows and this range isn't that.
bool qdl_expr_entry_load_from_range(QdlExprEntry *gee, Sheet *sheet, const Range *range)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), false);
    g_return_val_if_fail(IS_SHEET(sheet), false);
    g_return_val_if_fail(range != nullptr, false);
    if (!sheet_of(gee))
        return false;
    if (reference_span_pick(&gee->rangesel, sheet, range, gee->flags, sheet_of(gee)) && !gee->freeze_count)
        write_reference(gee);
    return ((gee->flags & QDL_EE_FULL_COL) && !range_is_full(range, false)) ||
           ((gee->flags & QDL_EE_FULL_ROW) && !range_is_full(range, true));
}

// Gives the cells of the current reference, resolved against the entry's own sheet; of a reference
// through several sheets it names the first. Both results may be null when they aren't wanted.
// They are filled in even when the answer is false, except without a sheet, when they stay
// untouched.
bool qdl_expr_entry_get_rangesel(const QdlExprEntry *gee, Range *range, Sheet **sheet)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), false);
    Sheet *own_sheet = sheet_of(gee);
    if (!own_sheet)
        return false;
    const RangeRef ref = reference_span_written(&gee->rangesel, gee->flags, own_sheet);
    EvalPos ep;
    eval_pos_init_sheet(&ep, own_sheet);
    Sheet *first, *last;
    Range cells;
    rangeref_normalize(&ref, &ep, &first, &last, &cells);
    if (range)
        *range = cells;
    if (sheet)
        *sheet = first;
    return gee->rangesel.is_valid;
}

// Forgets the reference at the end of picking and, if asked, deletes it from the text. A field for
// a single range keeps it unless the text goes too.
void qdl_expr_entry_rangesel_stop(QdlExprEntry *gee, bool clear_string)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    if (clear_string && gee->rangesel.text_end > gee->rangesel.text_start)
        gtk_editable_delete_text(field_of(gee), gee->rangesel.text_start, gee->rangesel.text_end);
    // The deletion above runs entry_changed, which may look up a reference again, so the clearing
    // comes after it.
    if (clear_string || !(gee->flags & QDL_EE_SINGLE_RANGE))
        reference_span_clear(&gee->rangesel, gee->flags);
}

// ---- Telling the owner

void qdl_expr_entry_signal_update(QdlExprEntry *gee, bool user_requested)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    // Read only when the timer fires, so the latest call decides what a waiting signal will say.
    gee->user_requested = user_requested;
    const auto update = [](gpointer data) -> gboolean {
        auto *gee = static_cast<QdlExprEntry *>(data);
        // Before the emission, because a handler may ask for another update, whose timer would be
        // stopped here otherwise. Afterwards gee isn't touched any more: it may be gone.
        gee->update_timeout.stop();
        g_signal_emit(gee, update_signal, 0, gee->user_requested);
        return false;
    };
    gee->update_timeout = Timer(300, update, gee);
}

void qdl_expr_entry_set_update_policy(QdlExprEntry *gee, QdlUpdatePolicy policy)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    if (gee->update_policy == policy)
        return;
    gee->update_policy = policy;
    g_object_notify(G_OBJECT(gee), "update_policy");
}

// Freezes nest, and each needs its thaw. Until the last one, picks don't reach the text and
// loading is refused.
void qdl_expr_entry_freeze(QdlExprEntry *gee)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    ++gee->freeze_count;
}

// The last thaw writes a valid reference into the text and then tells the owner; a thaw without a
// freeze does nothing.
void qdl_expr_entry_thaw(QdlExprEntry *gee)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    if (gee->freeze_count == 0 || --gee->freeze_count > 0)
        return;
    const auto kept = Ref<QdlExprEntry>::share(gee); // whoever is told may destroy the entry
    if (gee->rangesel.is_valid && sheet_of(gee))
        write_reference(gee);
    // Continuous reports at every last thaw, dragging or not. Discontinuous is silent during a
    // drag, and delayed leaves it to the timer.
    const bool dragging = gee->scg && expr_entry_window.scg_rangesel_active(gee->scg.get());
    if (gee->update_policy == QDL_UPDATE_DELAYED)
        qdl_expr_entry_signal_update(gee, false);
    else if (gee->update_policy == QDL_UPDATE_CONTINUOUS || !dragging)
        g_signal_emit(gee, update_signal, 0, false);
}

// ---- Loading

static void show_text(QdlExprEntry *gee, const char *text)
{
    gtk_entry_set_text(GTK_ENTRY(gee->entry), text);
    // Comes second because setting the text runs the handlers, which look for a reference in it.
    reference_span_clear(&gee->rangesel, gee->flags);
}

// The text may not be null. No "update" follows: whoever wants one asks for it, as the "text"
// property does.
void qdl_expr_entry_load_from_text(QdlExprEntry *gee, const char *text)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    g_return_if_fail(gee->freeze_count == 0);
    show_text(gee, text);
}

// Without an expression the entry becomes empty, and pp isn't looked at.
void qdl_expr_entry_load_from_expr(QdlExprEntry *gee, const QdlExpr *expr, const ParsePos *pp)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    g_return_if_fail(gee->freeze_count == 0);
    show_text(gee, expr ? qdl_expr_as_string(expr, pp, qdl_expr_conventions_default).c_str() : "");
    // Stretches the cleared span to the end of the text, so that a pick that follows at once
    // replaces the expression instead of adding to it.
    gee->rangesel.text_end = int(g_utf8_strlen(qdl_expr_entry_get_text(gee), -1));
}

void qdl_expr_entry_load_from_dep(QdlExprEntry *gee, const Dependent *dep)
{
    g_return_if_fail(dep != nullptr);
    ParsePos pp;
    // The position is that of the dependent, since relative references read differently from each
    // cell.
    qdl_expr_entry_load_from_expr(gee, dep->expression, dep->expression ? parse_pos_init_dep(&pp, dep) : nullptr);
}

// ---- Reading

GtkEntry *qdl_expr_entry_get_entry(const QdlExprEntry *gee)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), nullptr);
    return GTK_ENTRY(gee->entry);
}

// The string belongs to the GtkEntry and lasts until its text changes. Copy it before calling
// anything that may set the text.
const char *qdl_expr_entry_get_text(const QdlExprEntry *gee)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), nullptr);
    return gtk_entry_get_text(GTK_ENTRY(gee->entry));
}

// The grid picks the faulty reference again. False when it isn't the one that is shown.
static bool pick_again(const QdlExprEntry *gee)
{
    SheetControl *shown = gee->wbcg ? expr_entry_window.wbcg_cur_scg(gee->wbcg.get()) : nullptr;
    const RangeRef &ref = gee->rangesel.ref;
    // A reference that names no sheet means the entry's own.
    if (!shown || !gee->rangesel.is_valid || shown->sheet != (ref.a.sheet ? ref.a.sheet : sheet_of(gee)))
        return false;
    expr_entry_window.scg_rangesel_bound(shown, ref.a.col, ref.a.row, ref.b.col, ref.b.row);
    return true;
}

// Gives an expression that the caller owns, or null. Null comes from an empty text, with perr left
// as it was, from a text that can't be parsed, and from anything but a range where the flags ask
// for a single one. On success the text may be rewritten as the expression prints.
QdlExpr *qdl_expr_entry_parse(QdlExprEntry *gee, const ParsePos *pp, ParseError *perr, bool start_sel,
                              QdlExprParseFlags flags)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), nullptr);
    // A copy, because the entry's own string wouldn't survive setting the text below.
    const std::string text = qdl_expr_entry_get_text(gee);
    if (text.empty())
        return nullptr;
    if (gee->flags & QDL_EE_ABS_COL)
        flags |= QDL_EXPR_PARSE_ABS_COLS;
    if (gee->flags & QDL_EE_ABS_ROW)
        flags |= QDL_EXPR_PARSE_ABS_ROWS;
    if (!(gee->flags & QDL_EE_SHEET_OPTIONAL))
        flags |= QDL_EXPR_PARSE_NEED_SHEET;
    const int skipped = text[0] == '=';
    OwnedExpr expr(qdl_expr_parse_str(text.c_str() + skipped, pp, flags, qdl_expr_conventions_default, perr));
    if (!expr) {
        // The parser didn't see the leading "=", so its places are one short: an error it reports
        // at 2 to 4 is at 3 to 5 in the entry. An end of 0 carries no place and stays 0.
        if (perr && perr->end_char > 0) {
            perr->begin_char += skipped;
            perr->end_char += skipped;
        }
        return nullptr;
    }
    // Only whether there is a range matters; the value is freed at once.
    if ((gee->flags & QDL_EE_SINGLE_RANGE) && !OwnedValue(qdl_expr_get_range(expr.get()))) {
        if (perr)
            *perr = {PERR_SINGLE_RANGE, _("Expecting a single range")};
        return nullptr;
    }
    const std::string printed = qdl_expr_as_string(expr.get(), pp, qdl_expr_conventions_default);
    // The grid is asked only when the printed form differs from the typed one. If it picks the
    // reference again, the text stays as typed.
    if (printed != text && !(start_sel && pick_again(gee)))
        gtk_entry_set_text(GTK_ENTRY(gee->entry), printed.c_str());
    return expr.release();
}

static bool can_take(const QdlExprEntry *gee, const OwnedValue &range, const Sheet *sheet)
{
    return !(gee->flags & QDL_EE_OWN_WORKBOOK) || !range_is_elsewhere(range.get(), sheet);
}

// The caller owns the value. Null stands both for a text that is no range and for a range of
// another workbook where the flags forbid it. Unlike qdl_expr_entry_parse, this reports no reason
// and leaves the text alone.
Value *qdl_expr_entry_parse_as_value(QdlExprEntry *gee, Sheet *sheet)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), nullptr);
    OwnedValue range(global_range_parse(sheet, qdl_expr_entry_get_text(gee)));
    return range && can_take(gee, range, sheet) ? range.release() : nullptr;
}

// Also accepts a lone column or row, such as "C" with is_cols, and makes a range of that line. It
// is tried only after the text has failed as an ordinary range.
Value *qdl_expr_entry_parse_as_colrows(QdlExprEntry *gee, Sheet *sheet, bool is_cols)
{
    if (Value *range = qdl_expr_entry_parse_as_value(gee, sheet))
        return range;
    // Stripping works in place, so it needs a copy.
    const OwnedText text(g_strstrip(g_strdup(qdl_expr_entry_get_text(gee))));
    int index;
    bool relative;
    const char *end = (is_cols ? col_parse : row_parse)(text.get(), &index, &relative);
    // Something left behind the name, as in "C x", makes it no column.
    if (!end || *end)
        return nullptr;
    const Range line = colrow_range(is_cols, index, index);
    return value_new_cellrange_r(sheet, &line);
}

// All or nothing: one range that can't be taken empties the list, which then looks like a text
// without ranges.
std::vector<OwnedValue> qdl_expr_entry_parse_as_list(QdlExprEntry *gee, Sheet *sheet)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), std::vector<OwnedValue>());
    std::vector<OwnedValue> ranges = global_range_list_parse(sheet, qdl_expr_entry_get_text(gee));
    if (!std::ranges::all_of(ranges, [&](const OwnedValue &range) { return can_take(gee, range, sheet); }))
        ranges.clear();
    return ranges;
}

bool qdl_expr_entry_is_cell_ref(QdlExprEntry *gee, Sheet *sheet, bool allow_multiple_cell)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), false);
    const OwnedValue value(qdl_expr_entry_parse_as_value(gee, sheet));
    if (!value)
        return false;
    // "A1:A1" is still one cell, "A1:B1" isn't, as the columns differ. An end without a sheet
    // shares that of the beginning, so only one that names another sheet makes it several cells.
    const CellRef &a = value->v_range.a, &b = value->v_range.b;
    return allow_multiple_cell || (a.col == b.col && a.row == b.row && (!b.sheet || a.sheet == b.sheet));
}

bool qdl_expr_entry_is_blank(const QdlExprEntry *gee)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), false);
    const char *text = qdl_expr_entry_get_text(gee);
    // The closing zero is no space, so the loop ends there at the latest, and an empty text is
    // blank.
    while (g_unichar_isspace(g_utf8_get_char(text)))
        text = g_utf8_next_char(text);
    return !*text;
}

// Nothing when the entry doesn't hold an acceptable range. Within the same workbook the name is
// what the value prints, which may differ from what was typed.
std::optional<std::string> qdl_expr_entry_global_range_name(QdlExprEntry *gee, Sheet *sheet)
{
    const OwnedValue value(qdl_expr_entry_parse_as_value(gee, sheet));
    if (!value)
        return std::nullopt;
    if (range_is_elsewhere(value.get(), sheet)) // a value doesn't name its workbook
        return qdl_expr_entry_get_text(gee);
    return OwnedText(value_get_as_string(value.get())).get();
}

// ---- Settings

void qdl_expr_entry_set_flags(QdlExprEntry *gee, QdlExprEntryFlags flags, QdlExprEntryFlags mask)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    // Only bits in the mask change: 0101 with the mask 0011 and the new flags 0010 becomes 0110.
    gee->flags = (gee->flags & ~mask) | (flags & mask);
    // The reference at hand has to follow, but the text keeps its old form until the reference is
    // written again.
    if (mask & (QDL_EE_ABS_COL | QDL_EE_ABS_ROW))
        reference_span_flags_changed(&gee->rangesel, gee->flags);
}

void qdl_expr_entry_set_absolute(QdlExprEntry *gee)
{
    constexpr QdlExprEntryFlags absolute = QDL_EE_ABS_COL | QDL_EE_ABS_ROW;
    qdl_expr_entry_set_flags(gee, absolute, absolute);
}

// Ties the entry to another grid, or to none. The reference goes with the old grid; a field for a
// single range loses it even when the grid stays the same.
void qdl_expr_entry_set_scg(QdlExprEntry *gee, SheetControl *scg)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    g_return_if_fail(!scg || IS_SHEET_CONTROL(scg));
    if ((gee->flags & QDL_EE_SINGLE_RANGE) || scg != gee->scg.get())
        reference_span_clear(&gee->rangesel, gee->flags);
    const Sheet *before = sheet_of(gee);
    gee->scg = scg;
    // Without a grid the old window is kept, since is_typed_into and the parsing still ask it.
    if (scg)
        gee->wbcg = scg->wbc;
    // The same text may now mean cells of another sheet, so its references are read again.
    if (sheet_of(gee) != before)
        qdl_expr_entry_read_references(gee);
}

void qdl_expr_entry_grab_focus(QdlExprEntry *gee, bool select_all)
{
    g_return_if_fail(IS_QDL_EXPR_ENTRY(gee));
    gtk_widget_grab_focus(gee->entry);
    if (select_all)
        gtk_editable_select_region(field_of(gee), -1, 0); // the cursor stands at the beginning
}

// Works as a switch: only when there is nothing to unroll does the dialog roll up around this
// entry. Either way the typing can go on at once.
static void icon_clicked(GtkWidget *, QdlExprEntry *gee)
{
    if (!dialog_unroll(GTK_WIDGET(gee)))
        dialog_roll_up(GTK_WIDGET(gee));
    qdl_expr_entry_grab_focus(gee, true);
}

// Setter of "with_icon". Asking for the state that is already there does nothing, so no second
// button appears.
static void set_icon(QdlExprEntry *gee, const GValue *value)
{
    const bool wanted = g_value_get_boolean(value);
    if (wanted && !gee->icon) {
        gee->icon = gtk_button_new_from_icon_name("quadrel-pick-range-symbolic", GTK_ICON_SIZE_BUTTON);
        gtk_widget_set_size_request(gee->icon, 30, -1); // for a finger
        gtk_widget_set_can_focus(gee->icon, false);     // it is for the pointer: Tab goes on to the next field
        gtk_widget_set_tooltip_text(gee->icon, _("Make room for picking cells on the sheet"));
        g_signal_connect(gee->icon, "clicked", G_CALLBACK(icon_clicked), gee);
        gtk_box_pack_end(GTK_BOX(gee), gee->icon, false, false, 0);
        gtk_widget_show_all(gee->icon);
    } else if (!wanted && gee->icon) {
        // The field is null before the destruction begins; the getter of "with_icon" judges by it.
        gtk_widget_destroy(std::exchange(gee->icon, nullptr));
    }
}

// ---- Keys

static void insert_line_feed(QdlExprEntry *gee)
{
    int position = gtk_editable_get_position(field_of(gee));
    gtk_editable_insert_text(field_of(gee), "\n", 1, &position);
    // The insertion has moved position behind the new line feed, and the cursor is to stand there.
    gtk_editable_set_position(field_of(gee), position);
}

// A list takes the focus back from an editor that has it. This one has given it to its text field.
static void leave_cell(QdlExprEntry *gee)
{
    // Either signal may make the list drop its entry while this function still works with it.
    const auto kept = Ref<QdlExprEntry>::share(gee);
    // Asked beforehand, because removal takes the parent away. It is weak, because a handler may
    // destroy the list as well.
    const Weak<GtkWidget> list(gtk_widget_get_parent(GTK_WIDGET(gee)));
    // GTK's order: the text is fetched on the first signal, and the second takes the widget out of
    // the list.
    gtk_cell_editable_editing_done(GTK_CELL_EDITABLE(gee));
    gtk_cell_editable_remove_widget(GTK_CELL_EDITABLE(gee));
    if (list && !gtk_widget_in_destruction(list.get()))
        gtk_widget_grab_focus(list.get());
}

// Enter, Escape, Tab and the arrows may belong to a letter that an input method is composing. It sees other keys anyway.
static bool input_method_takes(const QdlExprEntry *gee, GdkEventKey *event)
{
    return !g_unichar_isprint(gdk_keyval_to_unicode(event->keyval)) && gtk_widget_is_focus(gee->entry) &&
           gtk_entry_im_context_filter_keypress(GTK_ENTRY(gee->entry), event);
}

// Up and Down lead from line to line in a text that has several.
static void change_line(GtkEditable *entry, bool up, bool extends_selection)
{
    const std::string text = gtk_entry_get_text(GTK_ENTRY(entry));
    const int cursor = gtk_editable_get_position(entry);
    const auto place = size_t(g_utf8_offset_to_pointer(text.c_str(), cursor) - text.c_str());
    // Finds the line feed before a place and goes one further. When there is none, npos + 1 wraps
    // to 0, the start of the text; place 0 has nothing to search.
    const auto start_of_line = [&](size_t in_line) { return in_line ? text.rfind('\n', in_line - 1) + 1 : 0; };
    const size_t start = start_of_line(place), end = text.find('\n', place);
    // There is no line in that direction, so cursor and selection stay.
    if (up ? start == 0 : end == std::string::npos)
        return;
    // The place start - 1 is the line feed that ends the line above, so it leads to the beginning
    // of that line.
    const size_t other = up ? start_of_line(start - 1) : end + 1;
    const auto characters = [&](size_t from, size_t to) { return g_utf8_strlen(&text[from], gssize(to - from)); };
    // A shorter line stops the cursor at its end. Going down from place 4 in "abcd\nxy", the
    // column is the smaller of 4 and 2, and the new place is 5 + 2 = 7, the end of the text.
    const long column =
        std::min(characters(start, place), characters(other, std::min(text.find('\n', other), text.size())));
    const int there = int(characters(0, other) + column);
    int first = cursor, last = cursor;
    gtk_editable_get_selection_bounds(entry, &first, &last);
    // The cursor is one end of the selection, so first + last - cursor is the other, which has to
    // stay. With 3 to 8 marked and the cursor at 8 that gives 3; with nothing marked it is the
    // cursor's old place.
    gtk_editable_select_region(entry, extends_selection ? first + last - cursor : there, there);
}

// True keeps a key from the text field and everything behind it, false lets it go on. The input
// method comes first, so that Escape or Enter can end a composition without ending the editing.
static gboolean key_pressed(GtkWidget *, GdkEventKey *event, QdlExprEntry *gee)
{
    if (input_method_takes(gee, event))
        return true;
    const unsigned modifiers = event->state & (GDK_SHIFT_MASK | GDK_CONTROL_MASK | GDK_MOD1_MASK);
    switch (event->keyval) {
    case GDK_KEY_Up:
    case GDK_KEY_Down:
    case GDK_KEY_KP_Up:
    case GDK_KEY_KP_Down:
        // In a list these keys are left to GTK.
        if (gee->is_cell_renderer)
            return false;
        // With Ctrl or Alt nothing moves, but the key is used up all the same.
        if (!(modifiers & ~GDK_SHIFT_MASK))
            change_line(GTK_EDITABLE(gee->entry), event->keyval == GDK_KEY_Up || event->keyval == GDK_KEY_KP_Up,
                        modifiers);
        return true; // they would move the focus
    case GDK_KEY_F4:
        qdl_expr_entry_cycle_reference(gee);
        return true;
    case GDK_KEY_semicolon:
    case GDK_KEY_period:
        if (!(modifiers & GDK_CONTROL_MASK))
            return false;
        // The window's action, such as the date. GTK would open a choice of smileys.
        gtk_window_activate_key(GTK_WINDOW(gtk_widget_get_toplevel(gee->entry)), event);
        return true;
    case GDK_KEY_Escape:
        // A key that has unrolled a dialog has done its work. In a list it goes on to end the
        // editing too.
        if (dialog_unroll(GTK_WIDGET(gee)) && !gee->is_cell_renderer)
            return true;
        if (gee->is_cell_renderer) {
            // Set before leaving, because whoever handles the end of the editing reads it to tell
            // whether to take the text.
            gee->editing_canceled = true;
            leave_cell(gee);
            return true;
        }
        return false;
    case GDK_KEY_Return:
    case GDK_KEY_KP_Enter:
        if (dialog_unroll(GTK_WIDGET(gee)) && !gee->is_cell_renderer)
            return true;
        // Plain Enter goes on to the text field, which sends "activate" for it. Alt and Enter,
        // with no other modifier, makes a new line, but not in a list.
        if (gee->is_cell_renderer || modifiers != GDK_MOD1_MASK)
            return false;
        insert_line_feed(gee);
        return true;
    }
    return false;
}

// ---- Other events of the text field

static void entry_activated(GtkEntry *, QdlExprEntry *gee)
{
    const auto kept = Ref<QdlExprEntry>::share(gee);
    g_signal_emit(gee, activate_signal, 0);
    // A handler may have closed the dialog. Its destruction has stopped the timer already, and a
    // new one must not start after that.
    if (!gtk_widget_in_destruction(GTK_WIDGET(gee)))
        qdl_expr_entry_signal_update(gee, true);
}

// Runs for typed text and for text written by the code, other than the deletion in replace_part.
// Reading the references and judging the picking each have their own flag to skip them; "changed"
// goes out regardless.
static void entry_changed(GtkEntry *, QdlExprEntry *gee)
{
    if (!gee->is_following && is_typed_into(gee))
        qdl_expr_entry_read_references(gee);
    // Asked even when nobody is picking, because the answer also brings rangesel up to date.
    if (!gee->ignore_changes && !gee->is_cell_renderer && !qdl_expr_entry_can_rangesel(gee))
        stop_picking(gee);
    g_signal_emit(gee, changed_signal, 0);
}

// Also decides for what was just typed: the text changes before the cursor moves behind it.
static void cursor_moved(GObject *, GParamSpec *, QdlExprEntry *gee)
{
    if (!gee->ignore_changes && !qdl_expr_entry_can_rangesel(gee))
        stop_picking(gee);
}

// Whoever copied whole columns means what is in them. The empty rows and tabs after it would be a very long line here.
static void paste(GtkWidget *field, void *)
{
    // Otherwise GtkEntry's own handler would run after this one and paste the text a second time.
    g_signal_stop_emission_by_name(field, "paste-clipboard");
    const auto arrived = [](GtkClipboard *, const char *text, void *data) {
        // Takes over the reference made for the request, which kept the field alive until the
        // clipboard answered, and releases it on every way out.
        const Ref field(static_cast<GtkWidget *>(data));
        if (!text || !gtk_editable_get_editable(GTK_EDITABLE(field.get())))
            return;
        const std::string_view all = text;
        // Of "a\t\n\n" the "a" is left. When there are only tabs and line ends, npos + 1 wraps to
        // 0 and nothing remains.
        const std::string filled(all.substr(0, all.find_last_not_of("\t\r\n") + 1));
        gtk_editable_delete_selection(GTK_EDITABLE(field.get()));
        // Inserts as typing does, with the cursor behind the text.
        g_signal_emit_by_name(field.get(), "insert-at-cursor", filled.c_str());
    };
    gtk_clipboard_request_text(gtk_widget_get_clipboard(field, GDK_SELECTION_CLIPBOARD), arrived, g_object_ref(field));
}

// Who reads the window aloud finds the label at the text field.
static void pass_label_on(GtkWidget *widget)
{
    GtkWidget *field = QDL_EXPR_ENTRY(widget)->entry;
    const Owned<GList, g_list_free> labels(gtk_widget_list_mnemonic_labels(widget)),
        passed(gtk_widget_list_mnemonic_labels(field));
    // The widget may be mapped many times, so labels that the field already has are passed over.
    for (const GList *label = labels.get(); label; label = label->next)
        if (!g_list_find(passed.get(), label->data))
            gtk_widget_add_mnemonic_label(field, static_cast<GtkWidget *>(label->data));
}

// The number at a place, with its point, and its thousands' marks unless it stands in a formula. Empty where there is none, but
// part of a name.
static std::string_view number_at(std::string_view text, size_t place, bool in_formula)
{
    // Using the point for both switches the groups off: mark_at and mark_before try the point
    // first, and is_group then finds nothing else. In a formula such a mark could be the sign
    // between two arguments.
    const std::string &point = format_get_decimal(), &group = in_formula ? point : format_get_thousand();
    // At the beginning, at - 1 wraps to a huge number and fails the comparison with the size. The
    // loops below rely on that to stop there.
    const auto is_digit = [&](size_t at) { return at < text.size() && g_ascii_isdigit(text[at]); };
    const auto is_mark = [&](size_t at, const std::string &mark) {
        return !mark.empty() && at < text.size() && text.substr(at).starts_with(mark) && is_digit(at - 1) &&
               is_digit(at + mark.size());
    };
    // Exactly three digits must follow. With "," as the mark, both count in "1,234,567", but
    // neither "1,23" nor "1,2345" has a group.
    const auto is_group = [&](size_t at) {
        const size_t digits = at + group.size();
        return is_mark(at, group) && is_digit(digits + 1) && is_digit(digits + 2) && !is_digit(digits + 3);
    };
    const auto mark_at = [&](size_t at) { return is_mark(at, point) ? point.size() : is_group(at) ? group.size() : 0; };
    const auto mark_before = [&](size_t at) {
        return is_mark(at - point.size(), point) ? point.size() : is_group(at - group.size()) ? group.size() : 0;
    };
    size_t begin = place, end = place;
    // Grows in both directions from the place, over digits and the marks between them. In
    // "=1.19*A1" a start at either part of the number gives "1.19", as the "=" and the "*" stop
    // it.
    while (const size_t size = is_digit(begin - 1) ? 1 : mark_before(begin))
        begin -= size;
    while (const size_t size = is_digit(end) ? 1 : mark_at(end))
        end += size;
    const bool in_name = begin > 0 && (g_ascii_isalpha(text[begin - 1]) || strchr("$_", text[begin - 1]));
    return in_name ? "" : text.substr(begin, end - begin);
}

// To GTK, signs beside a number belong to it, and its point doesn't: a double click on the first part of "=A1+A2" would mark
// "A1+", and one on "=1.19*A1" or "€ 19.50" leave the decimals.
static void mark_word(QdlExprEntry *gee)
{
    const char *text = qdl_expr_entry_get_text(gee);
    const bool in_formula = qdl_expr_char_start_p(text);
    int start, end;
    if (!gtk_editable_get_selection_bounds(field_of(gee), &start, &end))
        return;
    const auto letter = [text](int at) { return g_utf8_get_char(g_utf8_offset_to_pointer(text, at)); };
    // GTK may have marked signs in front of the word. They are skipped, and a marking of signs
    // alone stays as it is.
    const int marked = start;
    while (start < end && !g_unichar_isalnum(letter(start)))
        ++start;
    if (start == end)
        return;
    const char *place = g_utf8_offset_to_pointer(text, start);
    // In ordinary text the signs touching the word come back, though no further than GTK had
    // marked.
    while (!in_formula && start > marked && !g_unichar_isspace(letter(start - 1))) // "-12.5"
        --start;
    ReferenceSpan word;
    if (in_formula) {
        reference_span_find(&word, text, start + 1, gee->flags, sheet_of(gee)); // behind what stands before it
        if (!word.is_valid)
            reference_span_find(&word, text, start, gee->flags, sheet_of(gee));
        start = word.text_start;
        end = word.text_end;
        place = g_utf8_offset_to_pointer(text, start);
    }
    // Digits inside a reference are no number of their own, so a valid one settles it.
    const std::string_view number = word.is_valid ? "" : number_at(text, size_t(place - text), in_formula);
    if (!number.empty()) {
        // The view points into the text itself, so its address gives its place there.
        const int first = int(g_utf8_pointer_to_offset(text, number.data())),
                  behind = first + int(g_utf8_strlen(number.data(), gssize(number.size())));
        // Only ever widens. For "-12.5" the sign keeps start at 0, while the number, from 1 to 5,
        // brings the end to 5.
        start = std::min(start, first);
        end = std::max(end, behind);
    }
    gtk_editable_select_region(field_of(gee), start, end);
}

static gboolean button_pressed(GtkWidget *, GdkEvent *event, QdlExprEntry *gee)
{
    if (gdk_event_get_event_type(event) == GDK_2BUTTON_PRESS)
        mark_word(gee);
    // A click into the text ends picking. "changed" is sent although the text is the same, so that
    // listeners look at rangesel again.
    if (gee->scg) {
        stop_picking(gee);
        qdl_expr_expr_find_range(gee);
        g_signal_emit(gee, changed_signal, 0);
    }
    // GtkEntry still has to handle the click itself.
    return false;
}

// A wrong object counts as canceled, so that nobody takes a text from it.
bool qdl_expr_entry_editing_canceled(const QdlExprEntry *gee)
{
    g_return_val_if_fail(IS_QDL_EXPR_ENTRY(gee), true);
    return gee->editing_canceled;
}

// ---- The class

static constexpr auto parent_class = object_parent_class<QdlExprEntry, GtkWidgetClass>;

// GObject sets properties that aren't construct ones after this, so their setters find the text
// field made.
static void constructed(GObject *object)
{
    G_OBJECT_CLASS(parent_class())->constructed(object);
    QdlExprEntry *gee = QDL_EXPR_ENTRY(object);
    gtk_style_context_add_class(gtk_widget_get_style_context(GTK_WIDGET(gee)), GTK_STYLE_CLASS_LINKED);
    reference_span_clear(&gee->rangesel, gee->flags);
    gee->entry = gtk_entry_new();
    gtk_entry_set_input_hints(GTK_ENTRY(gee->entry), GTK_INPUT_HINT_NO_EMOJI);
    // The only connection that is kept, because replace_part has to block it.
    gee->entry_changed = Connection(gee->entry, "changed", G_CALLBACK(entry_changed), gee);
    g_signal_connect(gee->entry, "activate", G_CALLBACK(entry_activated), gee);
    g_signal_connect(gee->entry, "notify::cursor-position", G_CALLBACK(cursor_moved), gee);
    g_signal_connect(gee->entry, "key-press-event", G_CALLBACK(key_pressed), gee);
    g_signal_connect(gee->entry, "button-press-event", G_CALLBACK(button_pressed), gee);
    g_signal_connect(gee->entry, "paste-clipboard", G_CALLBACK(paste), nullptr);
    gtk_box_pack_start(GTK_BOX(gee), gee->entry, true, true, 0);
    gtk_widget_show(gee->entry);
}

// GTK may call this more than once, and each step bears repeating. The timer must not fire for a
// dying entry, and without a grid the handlers that still run neither pick nor stop anything.
static void destroy(GtkWidget *widget)
{
    QdlExprEntry *gee = QDL_EXPR_ENTRY(widget);
    gee->update_timeout.stop();
    gee->scg = nullptr;
    parent_class()->destroy(widget);
}

static void start_editing(GtkCellEditable *editable, GdkEvent *)
{
    QdlExprEntry *gee = QDL_EXPR_ENTRY(editable);
    // From now on Escape cancels the cell, and Enter, Up and Down are left to GTK.
    gee->is_cell_renderer = true;
    const auto done = [](GtkEntry *, QdlExprEntry *gee) { leave_cell(gee); };
    // Connected after entry_activated and so run after it: the owner hears "activate" before the
    // cell is left. The plus makes the lambda a plain function pointer, which the macro can cast.
    g_signal_connect(gee->entry, "activate", G_CALLBACK(+done), gee);
    gtk_widget_grab_focus(gee->entry);
}

static GType update_policy_type()
{
    static const GEnumValue values[] = {{QDL_UPDATE_CONTINUOUS, "QDL_UPDATE_CONTINUOUS", "continuous"},
                                        {QDL_UPDATE_DISCONTINUOUS, "QDL_UPDATE_DISCONTINUOUS", "discontinuous"},
                                        {QDL_UPDATE_DELAYED, "QDL_UPDATE_DELAYED", "delayed"},
                                        {}};
    // A type name can be registered only once, hence the static. The empty entry ends the table.
    static const GType type = g_enum_register_static("QdlUpdatePolicy", values);
    return type;
}

static void fill(QdlExprEntryClass *klass)
{
    using P = Property<QdlExprEntry>;
    G_OBJECT_CLASS(klass)->constructed = constructed;
    GTK_WIDGET_CLASS(klass)->destroy = destroy;
    // On mapping rather than on construction, since a label is usually attached to the finished
    // widget.
    GTK_WIDGET_CLASS(klass)->map = [](GtkWidget *widget) {
        pass_label_on(widget);
        parent_class()->map(widget);
    };
    // The box has no use for the focus itself; mnemonic_activate takes this way too.
    GTK_WIDGET_CLASS(klass)->grab_focus = [](GtkWidget *widget) {
        gtk_widget_grab_focus(QDL_EXPR_ENTRY(widget)->entry);
    };
    GTK_WIDGET_CLASS(klass)->mnemonic_activate = [](GtkWidget *widget, gboolean) -> gboolean {
        gtk_widget_grab_focus(widget);
        return true;
    };
    // G_TYPE_NONE stands for a signal without an argument: the comparison yields the number of
    // arguments, 0 or 1.
    const auto signal = [&](const char *name, GSignalFlags flags, size_t slot, GType argument) {
        return g_signal_new(name, G_TYPE_FROM_CLASS(klass), flags, guint(slot), nullptr, nullptr, nullptr, G_TYPE_NONE,
                            argument != G_TYPE_NONE, argument);
    };
    update_signal = signal("update", G_SIGNAL_RUN_LAST, offsetof(QdlExprEntryClass, update), G_TYPE_BOOLEAN);
    changed_signal = signal("changed", G_SIGNAL_RUN_LAST, offsetof(QdlExprEntryClass, changed), G_TYPE_NONE);
    activate_signal = signal("activate", GSignalFlags(G_SIGNAL_RUN_LAST | G_SIGNAL_ACTION),
                             offsetof(QdlExprEntryClass, activate), G_TYPE_NONE);
    object_class_properties<QdlExprEntry>(
        klass,
        {
            P::field<&QdlExprEntryFields::update_policy>(
                property_enum("update_policy", update_policy_type(), QDL_UPDATE_CONTINUOUS)),
            P::field<&QdlExprEntryFields::editing_canceled>(property_boolean("editing-canceled")), // of GtkCellEditable
            {property_boolean("with_icon", true), set_icon,
             [](QdlExprEntry *gee, GValue *value) { g_value_set_boolean(value, gee->icon != nullptr); }},
            {property_string("text"),
             [](QdlExprEntry *gee, const GValue *value) {
                 qdl_expr_entry_load_from_text(gee, g_value_get_string(value) ? g_value_get_string(value) : "");
                 qdl_expr_entry_signal_update(gee, false);
             },
             [](QdlExprEntry *gee, GValue *value) { g_value_set_string(value, qdl_expr_entry_get_text(gee)); }},
            {property_object("scg", sheet_control_get_type()),
             [](QdlExprEntry *gee, const GValue *value) {
                 qdl_expr_entry_set_scg(gee, static_cast<SheetControl *>(g_value_get_object(value)));
             },
             [](QdlExprEntry *gee, GValue *value) { g_value_set_object(value, gee->scg.get()); }},
            {property_object("wbcg", workbook_control_get_type()),
             [](QdlExprEntry *gee, const GValue *value) {
                 // The window can be given once; after that only qdl_expr_entry_set_scg exchanges
                 // it.
                 g_return_if_fail(!gee->wbcg);
                 gee->wbcg = static_cast<WorkbookControl *>(g_value_get_object(value));
             },
             [](QdlExprEntry *gee, GValue *value) { g_value_set_object(value, gee->wbcg.get()); }},
        });
}

GType qdl_expr_entry_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<QdlExprEntry, QdlExprEntryFields, QdlExprEntryClass>(
            "QdlExprEntry", GTK_TYPE_BOX, fill);
        // Added right after the registration, before an entry can exist, so that each one can
        // serve as an editor in a list.
        object_class_implement<GtkCellEditableIface>(
            made, GTK_TYPE_CELL_EDITABLE, [](GtkCellEditableIface *iface) { iface->start_editing = start_editing; });
        return made;
    }();
    return type;
}

GtkWidget *qdl_expr_entry_new(WorkbookControl *wbcg, bool with_icon)
{
    // The window comes before the grid: setting the grid fills in wbcg as well, and the setter of
    // "wbcg" would then refuse.
    return GTK_WIDGET(g_object_new(qdl_expr_entry_get_type(), "wbcg", wbcg, "scg", expr_entry_window.wbcg_cur_scg(wbcg),
                                   "with_icon", gboolean(with_icon), nullptr));
}
