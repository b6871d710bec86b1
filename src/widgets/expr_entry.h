// The entry in which formulas and references are typed: the edit line, the range fields of dialogs, and cells of lists.
//
// While a formula is typed, or while a dialog has attached itself to the edit line, a range picked on a grid is written into
// the text: it replaces the reference at the cursor, or is inserted there. The grid drives that with freeze, load_from_range,
// get_rangesel and thaw. Which part of the text changes, and how, is decided in reference_span.h.
//
// A dialog makes its entries with qdl_expr_entry_new, gives them flags, and lets Enter press its button with
// quadrel_editable_enters. On a small screen the dialog covers the sheet; a press on the entry's icon leaves nothing of it but
// the entry, until Enter, Escape or a second press. The entry sends
//     "changed"             after every change of the text, and a click into it
//     "activate"            for Enter
//     "update" (gboolean)   when its owner should read it again: after Enter (true), and as the policy says after a range was
//                           picked (false)
//
// When cells move while a text stands here, its references follow them (followed_references.h).
//
// An entry belongs to the grid `scg`, on whose sheet its references stand; the grid may end before it. Without a grid it is a
// plain entry: nothing can be picked for it.

#pragma once

#include "base/own.h"
#include "core/formula/parser.h"
#include "core/value/value.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/workbook_control.h"
#include "widgets/followed_references.h"

#include <gtk/gtk.h>

#include <optional>

struct QdlExprEntry;

// The text isn't the single range that the entry wants.
inline constexpr ParseErrorCode PERR_SINGLE_RANGE = ParseErrorCode(12);

// How editing a cell ends.
enum EditResult {
    WBC_EDIT_REJECT,       // as if nothing had been typed
    WBC_EDIT_ACCEPT,       // into the cell
    WBC_EDIT_ACCEPT_RANGE, // into every selected cell
    WBC_EDIT_ACCEPT_ARRAY  // as one array formula over the selection
};

// What entries need of the windows. The window's floor fills this in at start-up with its functions of these names; without
// them nothing is picked and no cell is edited.
struct ExprEntryWindow {
    SheetControl *(*wbcg_cur_scg)(WorkbookControl *wbcg) = [](WorkbookControl *) -> SheetControl * { return nullptr; };
    GtkEntry *(*wbcg_get_entry)(WorkbookControl *wbcg) = [](WorkbookControl *) -> GtkEntry * { return nullptr; };
    GtkWidget *(*wbcg_edit_get_guru)(WorkbookControl *wbcg) = [](WorkbookControl *) -> GtkWidget * { return nullptr; };
    bool (*wbcg_edit_finish)(WorkbookControl *wbcg, EditResult result) = [](WorkbookControl *, EditResult) {
        return false;
    };
    // Ranges go to this entry; null: to the edit line.
    void (*wbcg_set_entry)(WorkbookControl *wbcg, QdlExprEntry *entry) = [](WorkbookControl *, QdlExprEntry *) {};
    void (*scg_rangesel_bound)(SheetControl *scg, int base_col, int base_row, int move_col,
                               int move_row) = [](SheetControl *, int, int, int, int) {};
    void (*scg_rangesel_stop)(SheetControl *scg, bool clear_text) = [](SheetControl *, bool) {};
    bool (*scg_rangesel_active)(const SheetControl *scg) = [](const SheetControl *) { return false; };
};
extern ExprEntryWindow expr_entry_window;

// When "update" follows a picked range.
enum QdlUpdatePolicy {
    QDL_UPDATE_CONTINUOUS,    // at once
    QDL_UPDATE_DISCONTINUOUS, // when the mouse button is released
    QDL_UPDATE_DELAYED        // a moment after the last change
};

struct QdlExprEntryFields {
    GtkWidget *entry = nullptr; // the text field
    GtkWidget *icon = nullptr;  // or null
    Connection entry_changed;
    Weak<SheetControl> scg;
    Weak<WorkbookControl> wbcg;
    ReferenceSpan rangesel;
    FollowedReferences references;
    QdlExprEntryFlags flags = QdlExprEntryFlags(0);
    int freeze_count = 0;
    QdlUpdatePolicy update_policy = QDL_UPDATE_CONTINUOUS;
    Timer update_timeout;
    bool user_requested = false; // what that update will say
    bool is_cell_renderer = false;
    bool editing_canceled = false;
    bool ignore_changes = false; // while the entry writes its own text
    bool is_following = false;   // the same for a reference whose cells have moved
};
struct QdlExprEntry : GtkBox, QdlExprEntryFields {};
struct QdlExprEntryClass : GtkBoxClass {
    void (*update)(QdlExprEntry *gee, gboolean user_requested);
    void (*changed)(QdlExprEntry *gee);
    void (*activate)(QdlExprEntry *gee);
};

GType qdl_expr_entry_get_type();
inline bool IS_QDL_EXPR_ENTRY(const void *object)
{
    return object_is_a(object, qdl_expr_entry_get_type());
}
inline QdlExprEntry *QDL_EXPR_ENTRY(void *widget)
{
    return static_cast<QdlExprEntry *>(static_cast<GtkBox *>(widget));
}

// For the window's current grid.
GtkWidget *qdl_expr_entry_new(WorkbookControl *wbcg, bool with_icon);

GtkEntry *qdl_expr_entry_get_entry(const QdlExprEntry *gee);
const char *qdl_expr_entry_get_text(const QdlExprEntry *gee);
void qdl_expr_entry_set_update_policy(QdlExprEntry *gee, QdlUpdatePolicy policy);
void qdl_expr_entry_set_flags(QdlExprEntry *gee, QdlExprEntryFlags flags, QdlExprEntryFlags mask);
void qdl_expr_entry_set_absolute(QdlExprEntry *gee);
void qdl_expr_entry_set_scg(QdlExprEntry *gee, SheetControl *scg); // or null
void qdl_expr_entry_grab_focus(QdlExprEntry *gee, bool select_all);

// ---- Filling it; not while it is frozen.

void qdl_expr_entry_load_from_text(QdlExprEntry *gee, const char *text);
void qdl_expr_entry_load_from_dep(QdlExprEntry *gee, const Dependent *dep);
void qdl_expr_entry_read_references(QdlExprEntry *gee); // by whoever begins to edit what the edit line shows already
void qdl_expr_entry_load_from_expr(QdlExprEntry *gee, const QdlExpr *expr, const ParsePos *pp); // null: an empty text

// ---- Reading it

// A new expression, or null: for an empty text, leaving `perr` as it was, and for a wrong one. A leading "=" is no fault. The
// text becomes what the expression prints as; with `start_sel`, the grid picks its reference again instead, when that stands
// on the sheet that is shown.
QdlExpr *qdl_expr_entry_parse(QdlExprEntry *gee, const ParsePos *pp, ParseError *perr, bool start_sel,
                              QdlExprParseFlags flags);
Value *qdl_expr_entry_parse_as_value(QdlExprEntry *gee, Sheet *sheet); // a new range, or null
// The same where whole columns or rows are meant: "B" is one, too, or "2".
Value *qdl_expr_entry_parse_as_colrows(QdlExprEntry *gee, Sheet *sheet, bool is_cols);
// Of ranges; empty for a wrong text.
std::vector<OwnedValue> qdl_expr_entry_parse_as_list(QdlExprEntry *gee, Sheet *sheet);
bool qdl_expr_entry_is_cell_ref(QdlExprEntry *gee, Sheet *sheet, bool allow_multiple_cell);
bool qdl_expr_entry_is_blank(const QdlExprEntry *gee);
// None when it is no range.
std::optional<std::string> qdl_expr_entry_global_range_name(QdlExprEntry *gee, Sheet *sheet);

// ---- Picking ranges

bool qdl_expr_entry_can_rangesel(QdlExprEntry *gee); // whether a range that is picked now has a place in the text
void qdl_expr_expr_find_range(QdlExprEntry *gee);    // the reference at the cursor is the one to replace

// Puts a range into the text. True when the entry makes more of it, as its flags say: ask get_rangesel then.
bool qdl_expr_entry_load_from_range(QdlExprEntry *gee, Sheet *sheet, const Range *range);
// The reference as it is written. False when there is none. Both results may be null.
bool qdl_expr_entry_get_rangesel(const QdlExprEntry *gee, Range *range, Sheet **sheet);
void qdl_expr_entry_rangesel_stop(QdlExprEntry *gee, bool clear_string); // `clear_string`: the reference goes, too

// Between these the text stays, and "update" waits. They nest.
void qdl_expr_entry_freeze(QdlExprEntry *gee);
void qdl_expr_entry_thaw(QdlExprEntry *gee);
void qdl_expr_entry_signal_update(QdlExprEntry *gee, bool user_requested); // 300 ms after the last of several calls

void qdl_expr_entry_cycle_reference(QdlExprEntry *gee); // what F4 does: A1, $A$1, A$1, $A1

bool qdl_expr_entry_editing_canceled(const QdlExprEntry *gee); // a cell of a list, with Escape
