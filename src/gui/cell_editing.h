// Typing into cells: the edit line, from the first key to the command that stores the text.
//
// Editing begins with wbcg_edit_start and ends with wbcg_edit_finish, which may refuse: the text stays then, and so does
// whoever wanted to go on. Meanwhile the window's `editing_sheet` is the sheet with the text's page, and wbcg_edited_cell says
// what is edited.
// The in-cell editor (edit_item.h) shows the entry's text; the entry holds it.
//
// Another window may change the workbook meanwhile. The edit follows its cell; the text for one that is gone isn't stored
// anywhere else, and stays on the edit line until the person gives it up.
//
// A dialog that takes ranges attaches itself to the edit line (a guru): nothing is edited while it is open, and ranges that
// are picked on the grid go to the entry in it that has the focus.

#pragma once

#include "core/sheet/followed_range.h"
#include "gui/formatted_letters.h"
#include "widgets/expr_entry.h"
#include "widgets/waiting_events.h"

#include <string>

struct Complete;
struct WorkbookControlGUI;

struct CellEditing {
    QdlExprEntry *entry = nullptr;          // above the grid; belongs to the window
    QdlExprEntry *redirect_entry = nullptr; // of the attached dialog, which takes the ranges; or null
    GtkWidget *guru = nullptr;              // the attached dialog, or null
    Connection changed, deleting;           // of the entry, while editing
    std::unique_ptr<FollowedRange> cell;    // ask wbcg_edited_cell
    std::optional<CellPos> shown_at;        // where the grid was last told to show it
    GtkWidget *notice = nullptr;            // of a text that lost its sheet; or null
    Connection guru_focus;
    bool is_changed = false; // the text, in this edit
    std::string unfilled;    // "=" or "=sum()" from a button: as long as it stays so, it takes no contents' place
    // The last text was refused and given up, and nobody has typed on: the key that ended it leaves the cursor at its cell.
    bool is_given_up = false;

    FormattedLetters letters;

    // The keyboard (keyboard.h)
    bool has_keys = false; // the cell is typed into here, not on the grid
    bool points = false;   // F2 gave the arrows back to the grid, for another cell than the one at the cursor
    struct {
        int start = 0, end = 0;
    } marked;                         // letters that were marked when the keys went elsewhere
    std::string composed;             // by an input method; the entry shows it, and doesn't hold it yet
    bool word_is_refused = false;     // that is typed beside a dialog
    std::vector<OwnedEvent> typed_on; // keys for the next cells that came while a message refused the text

    Ref<Complete> auto_complete; // null when no text is proposed
    bool auto_completing = false;
    std::string completion_text;     // the last proposal; empty for none
    std::optional<bool> is_complete; // the text stands in the column as it is; none: nobody has looked yet
    size_t max_entry_len = 0;        // in bytes, in this edit
};

void wbcg_edit_ctor(WorkbookControlGUI *wbcg); // makes the edit line

// Begins to edit the current cell. `blanked`: with an empty text, as if it were typed over; `cursor`: the keys stay where
// they are, on the grid. True when the cell may be edited, or is already.
bool wbcg_edit_start(WorkbookControlGUI *wbcg, bool blanked, bool cursor);
// False when the text was refused and editing goes on. `showed_dialog` may be null.
bool wbcg_edit_finish(WorkbookControlGUI *wbcg, EditResult result, bool *showed_dialog = nullptr);
// The same, and the edited cell is in view afterwards, however far away ranges were picked.
bool wbcg_edit_finish_in_place(WorkbookControlGUI *wbcg, EditResult result);
// For what may hide the edited cell: stores the text, unless it is a formula for which a cell is pointed at. False: refused.
bool wbcg_edit_store_before_hiding(WorkbookControlGUI *wbcg);
// Ends the edit when its sheet goes away. What was typed is shown in a notice, from which it can be copied.
void wbcg_edit_lose_sheet(WorkbookControlGUI *wbcg);

// The cell that is edited, wherever it is by now: the cursor may have left it, in another window on the same view. None while
// it is gone, and when nothing is edited.
std::optional<GlobalRange> wbcg_edited_cell(const WorkbookControlGUI *wbcg);

GtkEntry *wbcg_get_entry(const WorkbookControlGUI *wbcg);             // of the edit line
QdlExprEntry *wbcg_get_entry_logical(const WorkbookControlGUI *wbcg); // the one that takes picked ranges
void wbcg_set_entry(WorkbookControlGUI *wbcg, QdlExprEntry *entry);   // null: the edit line
bool wbcg_edit_entry_redirect_p(const WorkbookControlGUI *wbcg);

GtkWidget *wbcg_edit_get_guru(const WorkbookControlGUI *wbcg);
// Why a cell can't be changed beside the dialog, where a click doesn't move the cursor.
std::string wbcg_edit_guru_refusal(const WorkbookControlGUI *wbcg);
bool wbcg_edit_guru_refuses(WorkbookControlGUI *wbcg); // says so, when there is one
void wbcg_edit_attach_guru(WorkbookControlGUI *wbcg, GtkWidget *guru);
// Ranges go to `entry` also while it hasn't the focus, where the person prefers that.
void wbcg_edit_attach_guru_with_unfocused_rs(WorkbookControlGUI *wbcg, GtkWidget *guru, QdlExprEntry *entry);
void wbcg_edit_detach_guru(WorkbookControlGUI *wbcg);

PangoAttrList *wbcg_edit_get_markup(const WorkbookControlGUI *wbcg, bool full); // or null
void wbcg_edit_add_markup(WorkbookControlGUI *wbcg, PangoAttribute *attribute); // takes it over
void wbcg_edit_show_format(WorkbookControlGUI *wbcg); // in the toolbar: of what is typed next, else of the cell

// What an input method is composing becomes part of the text, but for an accent that waits for its letter.
void wbcg_edit_end_composition(WorkbookControlGUI *wbcg);
void wbcg_edit_take_keys_back(WorkbookControlGUI *wbcg); // to the edit line; its marked letters are marked again

std::string wbcg_edit_get_display_text(WorkbookControlGUI *wbcg); // with what is proposed
bool wbcg_auto_completing(const WorkbookControlGUI *wbcg);
void wbcg_auto_complete_destroy(WorkbookControlGUI *wbcg);
