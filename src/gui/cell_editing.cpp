/*
 * Edits a cell's text in the window's edit line, from the first key until it is stored or thrown
 * away. wbcg_edit_start loads the entry, follows the cell and listens for changes; entry_changed
 * and the proposals work from there; wbcg_edit_finish checks, stores and cleans up, or leaves the
 * edit going when store() returns false. They share the state in wbcg->edit_line. A dialog, here
 * called a guru, can borrow the same line to pick ranges; while it is attached no edit begins, and
 * redirect_entry says which of its fields gets them.
 */
#include "gui/cell_editing.h"

#include "base/text.h"
#include "core/command/cmd_cell.h"
#include "core/command/command.h"
#include "core/format/recognise.h"
#include "core/formula/expr.h"
#include "core/formula/owned_expr.h"
#include "core/formula/range_text.h"
#include "core/formula/typed_text.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"
#include "core/value/cell_name.h"
#include "core/workbook/application.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/protection.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "gui/completion.h"
#include "gui/edit_item.h"
#include "gui/grid_objects.h"
#include "gui/input_method.h"
#include "gui/keyboard.h"
#include "gui/range_selection.h"
#include "gui/scrolling.h"
#include "gui/sheet_tabs.h"
#include "gui/status_area.h"
#include "gui/workbook_control_gui.h"
#include "widgets/dialog.h"
#include "widgets/keys_ahead.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// Groups of menu items that a dialog on the edit line switches off.
static constexpr WbcMenuState GURU_ITEMS =
    WBC_MENU_PAGE_SETUP | WBC_MENU_REPLACE | WBC_MENU_DEFINE_NAMES | WBC_MENU_CONSOLIDATE;

// ---- The entries

static void connect_entries()
{
    // The table is shared by all windows, and each new window fills it with the same functions
    // again. They only turn the general control types into the GUI ones and pass the call on.
    expr_entry_window = {
        .wbcg_cur_scg = [](WorkbookControl *wbc) -> SheetControl * { return wbcg_cur_scg(WORKBOOK_CONTROL_GUI(wbc)); },
        .wbcg_get_entry = [](WorkbookControl *wbc) { return wbcg_get_entry(WORKBOOK_CONTROL_GUI(wbc)); },
        .wbcg_edit_get_guru = [](WorkbookControl *wbc) { return wbcg_edit_get_guru(WORKBOOK_CONTROL_GUI(wbc)); },
        .wbcg_edit_finish = [](WorkbookControl *wbc,
                               EditResult result) { return wbcg_edit_finish(WORKBOOK_CONTROL_GUI(wbc), result); },
        .wbcg_set_entry = [](WorkbookControl *wbc,
                             QdlExprEntry *entry) { wbcg_set_entry(WORKBOOK_CONTROL_GUI(wbc), entry); },
        .scg_rangesel_bound =
            [](SheetControl *sc, int base_col, int base_row, int move_col, int move_row) {
                scg_rangesel_bound(SHEET_CONTROL_GUI(sc), base_col, base_row, move_col, move_row);
            },
        .scg_rangesel_stop = [](SheetControl *sc,
                                bool clear_text) { scg_rangesel_stop(SHEET_CONTROL_GUI(sc), clear_text); },
        .scg_rangesel_active =
            [](const SheetControl *sc) { return static_cast<const SheetControlGUI *>(sc)->rangesel.active; },
    };
}

// Whoever marks something elsewhere takes the marks of the edit line away: there is one marked text on a display.
static void remember_marks(WorkbookControlGUI *wbcg)
{
    int start, end;
    if (gtk_editable_get_selection_bounds(GTK_EDITABLE(wbcg_get_entry(wbcg)), &start, &end))
        wbcg->edit_line.marked = {start, end};
}

static void mark_again(WorkbookControlGUI *wbcg)
{
    GtkEditable *entry = GTK_EDITABLE(wbcg_get_entry(wbcg));
    // The exchange empties the memory, so marks come back once. Marks that the entry has already
    // are left alone.
    const auto [start, end] = std::exchange(wbcg->edit_line.marked, {});
    if (start != end && !gtk_editable_get_selection_bounds(entry, nullptr, nullptr))
        gtk_editable_select_region(entry, start, end);
}

// To find the next letter on the screen, Pango compares the places of all letters, and measures the text anew for each of them:
// in a long text that takes minutes. There the text's own order decides, and its direction as a whole: were it that of the next
// letter, the cursor would go back and forth before a number in a text that runs left.
static void cursor_moves(GtkEntry *entry, GtkMovementStep step, int count, gboolean extends_selection, void *)
{
    if (step != GTK_MOVEMENT_VISUAL_POSITIONS || gtk_entry_get_text_length(entry) < 1000)
        return;
    // The emission is stopped before the same signal is sent anew with logical steps. That one
    // comes back into this function, but leaves at the first test, so it ends there.
    g_signal_stop_emission_by_name(entry, "move-cursor");
    const bool runs_left =
        pango_layout_get_line_readonly(gtk_entry_get_layout(entry), 0)->resolved_dir == PANGO_DIRECTION_RTL;
    // In a text that runs left, one step to the right is one letter back: a count of 1 becomes -1.
    g_signal_emit_by_name(entry, "move-cursor", GTK_MOVEMENT_LOGICAL_POSITIONS, runs_left ? -count : count,
                          extends_selection);
}

void wbcg_edit_ctor(WorkbookControlGUI *wbcg)
{
    g_assert(IS_WORKBOOK_CONTROL_GUI(wbcg));
    g_assert(!wbcg->edit_line.entry);
    connect_entries();
    wbcg->edit_line.entry = QDL_EXPR_ENTRY(qdl_expr_entry_new(wbcg, false));
    // GtkEntry's text lacks what an input method is still composing, so it is kept here for
    // wbcg_edit_end_composition.
    static constexpr auto composed =
        +[](GtkEntry *, const char *text, WorkbookControlGUI *wbcg) { wbcg->edit_line.composed = text; };
    static constexpr auto left = +[](GtkWidget *, GdkEvent *, WorkbookControlGUI *wbcg) -> gboolean {
        remember_marks(wbcg);
        return false;
    };
    // Marks remembered for a dialog outlast the focus, since wbcg_edit_detach_guru puts them back.
    // Without a dialog, whoever returns to the entry sets new ones.
    static constexpr auto entered = +[](GtkWidget *, GdkEvent *, WorkbookControlGUI *wbcg) -> gboolean {
        if (!wbcg->edit_line.guru)
            wbcg->edit_line.marked = {};
        return false;
    };
    static constexpr auto key_pressed = +[](GtkWidget *, GdkEventKey *event, WorkbookControlGUI *wbcg) -> gboolean {
        return wbcg_take_end_key(wbcg, event);
    };
    GtkEntry *entry = wbcg_get_entry(wbcg);
    g_signal_connect_object(entry, "key-press-event", G_CALLBACK(key_pressed), wbcg, GConnectFlags(0));
    g_signal_connect_object(entry, "preedit-changed", G_CALLBACK(composed), wbcg, GConnectFlags(0));
    g_signal_connect_object(entry, "focus-out-event", G_CALLBACK(left), wbcg, GConnectFlags(0));
    g_signal_connect_object(entry, "focus-in-event", G_CALLBACK(entered), wbcg, GConnectFlags(0));
    g_signal_connect(entry, "move-cursor", G_CALLBACK(cursor_moves), nullptr);
}

GtkEntry *wbcg_get_entry(const WorkbookControlGUI *wbcg)
{
    g_return_val_if_fail(wbcg != nullptr, nullptr);
    return qdl_expr_entry_get_entry(wbcg->edit_line.entry);
}

// The entry that picked ranges go to: a dialog's field when one is set, or else the edit line's
// own.
QdlExprEntry *wbcg_get_entry_logical(const WorkbookControlGUI *wbcg)
{
    g_return_val_if_fail(wbcg != nullptr, nullptr);
    return wbcg->edit_line.redirect_entry ? wbcg->edit_line.redirect_entry : wbcg->edit_line.entry;
}

void wbcg_set_entry(WorkbookControlGUI *wbcg, QdlExprEntry *entry)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    if (entry == wbcg->edit_line.redirect_entry)
        return;
    // Picking ends first, while the old entry is still the one in use. False lets the picked text
    // stay there.
    if (wbcg->rangesel)
        scg_rangesel_stop(wbcg->rangesel, false);
    wbcg->edit_line.redirect_entry = entry;
}

bool wbcg_edit_entry_redirect_p(const WorkbookControlGUI *wbcg)
{
    return wbcg->edit_line.redirect_entry;
}

bool wbcg_rangesel_possible(const WorkbookControlGUI *wbcg)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg), false);
    if (wbcg->rangesel)
        return true;
    return (wbcg_is_editing(wbcg) || wbcg_edit_entry_redirect_p(wbcg)) &&
           qdl_expr_entry_can_rangesel(wbcg_get_entry_logical(wbcg));
}

static const char *text_of(const WorkbookControlGUI *wbcg)
{
    return gtk_entry_get_text(wbcg_get_entry(wbcg));
}

void wbcg_edit_take_keys_back(WorkbookControlGUI *wbcg)
{
    GtkEntry *entry = wbcg_get_entry(wbcg);
    // Taking the focus can call the handler in wbcg_edit_ctor that empties marked, so the marks
    // are copied before and put back after.
    const auto marked = wbcg->edit_line.marked;
    if (!gtk_widget_is_focus(GTK_WIDGET(entry)))
        gtk_entry_grab_focus_without_selecting(entry);
    wbcg->edit_line.marked = marked;
    mark_again(wbcg);
}

// ---- What is edited

std::optional<GlobalRange> wbcg_edited_cell(const WorkbookControlGUI *wbcg)
{
    // Empty when nothing is edited, when the followed cell is gone, and when its sheet now belongs
    // to another workbook than this window's.
    const auto cell = wbcg->edit_line.cell ? wbcg->edit_line.cell->get() : std::nullopt;
    return cell && cell->sheet->workbook == wb_control_workbook(wbcg) ? cell : std::nullopt;
}

// ---- Formatted letters

static void letters_begin(WorkbookControlGUI *wbcg, FormattedLetters::Attributes own)
{
    const Owned<QdlStyle, mstyle_unref> usual(mstyle_new_default());
    const auto cell = wbcg_edited_cell(wbcg);
    const QdlStyle *style =
        cell ? sheet_style_get(cell->sheet, cell->range.start.col, cell->range.start.row) : usual.get();
    wbcg->edit_line.letters.begin(wbcg_get_entry(wbcg), FormattedLetters::Attributes(mstyle_generate_attrs_full(style)),
                                  std::move(own), [=] { wbcg_edit_show_format(wbcg); });
}

PangoAttrList *wbcg_edit_get_markup(const WorkbookControlGUI *wbcg, bool full)
{
    const FormattedLetters &letters = wbcg->edit_line.letters;
    return full ? letters.shown() : letters.own();
}

void wbcg_edit_add_markup(WorkbookControlGUI *wbcg, PangoAttribute *attribute)
{
    // A click elsewhere may have taken the marks away, and the format is meant for the marked
    // letters, so they come back first.
    mark_again(wbcg);
    if (!wbcg->edit_line.letters)
        letters_begin(wbcg, FormattedLetters::Attributes(pango_attr_list_new()));
    wbcg->edit_line.letters.format(attribute);
    g_signal_emit_by_name(wbcg, "markup-changed");
}

void wbcg_edit_show_format(WorkbookControlGUI *wbcg)
{
    const FormattedLetters &letters = wbcg->edit_line.letters;
    const Owned<QdlStyle, mstyle_unref> style(letters ? letters.next_style() : nullptr);
    wb_control_style_feedback(wbcg, style.get());
}

// ---- Proposals

bool wbcg_auto_completing(const WorkbookControlGUI *wbcg)
{
    return wbcg->edit_line.auto_completing;
}

// This ends listening to the entry, too, so is_changed no longer follows what is typed. To drop
// only the proposal, clearing auto_completing is enough, as delete_pressed does.
void wbcg_auto_complete_destroy(WorkbookControlGUI *wbcg)
{
    wbcg->edit_line.completion_text.clear();
    wbcg->edit_line.changed.disconnect();
    wbcg->edit_line.deleting.disconnect();
    wbcg->edit_line.auto_complete = {};
    wbcg->edit_line.auto_completing = false;
}

static void update_editors(WorkbookControlGUI *wbcg)
{
    // A proposal changes nothing in the entry, so the panes' editors have to be asked to draw
    // again.
    if (SheetControlGUI *scg = wbcg_cur_scg(wbcg))
        scg_each_pane(scg, [](QdlPane *pane) {
            if (pane->editor)
                ov_canvas_item_request_update(reinterpret_cast<OvCanvasItem *>(pane->editor));
        });
}

static void proposed(const char *text, void *data)
{
    auto *wbcg = static_cast<WorkbookControlGUI *>(data);
    wbcg->edit_line.completion_text = text;
    update_editors(wbcg);
}

static bool begins_with_letter(const char *text)
{
    // An empty text yields the character 0, which is no letter.
    return g_unichar_isalpha(g_utf8_get_char(text));
}

// Whoever deletes something doesn't want it proposed again. The Delete key at the end of the text deletes the proposal.
static void delete_pressed(GtkEntry *, GtkDeleteType, int, WorkbookControlGUI *wbcg)
{
    wbcg->edit_line.auto_completing = false;
    update_editors(wbcg);
}

static bool completes(const WorkbookControlGUI *wbcg)
{
    return qdl_app_use_auto_complete() && wbcg->wb_view->do_auto_completion;
}

static void entry_changed(GtkEditable *, WorkbookControlGUI *wbcg)
{
    CellEditing &edit = wbcg->edit_line;
    const char *text = text_of(wbcg);
    const size_t length = strlen(text);
    // Places in the old text mean nothing in the new one.
    edit.marked = {};
    edit.is_changed = true;
    edit.points = false;
    edit.is_complete.reset();
    // The longest text so far is remembered, in bytes. After "Ro" and "Roo", going back to "Ro" is
    // shorter than 3, so something was deleted and proposals stop; typing on doesn't bring them
    // back during this edit.
    edit.max_entry_len = std::max(edit.max_entry_len, length);
    if (length < edit.max_entry_len || !begins_with_letter(text))
        edit.auto_completing = false;
    if (completes(wbcg) && edit.auto_completing)
        complete_start(edit.auto_complete.get(), text);
}

// Whether the text stands in the column as it is: then it isn't the beginning of a longer one.
static bool is_complete(const WorkbookControlGUI *wbcg, const std::string &text)
{
    const auto cell = wbcg_edited_cell(wbcg);
    if (!cell)
        return false;
    const int col = cell->range.start.col;
    // With "North" and "Northwest" in the column, a typed "North" stays as it is.
    return sheet_has_cell(cell->sheet, {{col, 0}, {col, SHEET_MAX_ROWS - 1}}, [&](const Cell *other) {
        return other->value && other->value->type == VALUE_STRING && value_peek_string(other->value) == text;
    });
}

// The typed text, or the proposal that continues it; store() enters what this returns. Asking can
// also end the proposals, so it isn't a mere reading.
std::string wbcg_edit_get_display_text(WorkbookControlGUI *wbcg)
{
    CellEditing &edit = wbcg->edit_line;
    const std::string text = text_of(wbcg);
    // A click, say, that moves the cursor away from the end turns the proposal down; keys are left
    // to entry_changed and delete_pressed.
    const Owned<GdkEvent, gdk_event_free> event(gtk_get_current_event());
    if (event && event->type != GDK_KEY_PRESS &&
        gtk_editable_get_position(GTK_EDITABLE(wbcg_get_entry(wbcg))) != g_utf8_strlen(text.c_str(), -1))
        edit.auto_completing = false;
    // A proposal may belong to an earlier text. One for "Ro" that reads "Room" no longer fits once
    // "Rot" is typed.
    if (!edit.auto_completing || !edit.completion_text.starts_with(text))
        return text;
    if (!text.empty() && g_ascii_isdigit(text.back())) // neither "Room 12" nor "Room 1A" is meant by "Room 1"
        return text;
    // The search goes through a whole column, so its answer is kept until entry_changed clears it.
    if (!edit.is_complete)
        edit.is_complete = is_complete(wbcg, text);
    return *edit.is_complete ? text : edit.completion_text;
}

static void propose_for(WorkbookControlGUI *wbcg, Sheet *sheet, const CellPos &pos)
{
    wbcg->edit_line.auto_complete = Ref(complete_sheet_new(sheet, pos.col, pos.row, proposed, wbcg));
}

// ---- A cell that moves

// What was selected with the cell is still meant, when the text is for all of it.
static void select_moved(SheetView *sv, const CellPos &from, const CellPos &to)
{
    // The ranges are moved in a copy: from B3 to B5, a selected B3:C4 becomes B5:C6. If one of
    // them can't be moved, the selection stays as it is, rather than half moved.
    std::vector<Range> selected = sv->selections;
    for (Range &range : selected)
        if (range_translate(&range, to.col - from.col, to.row - from.row))
            return;
    sv_selection_restore(sv, selected, to);
}

// Called when something happens to the followed cell. It takes the editor from the old place,
// brings the view to the new one and starts the editor there; the typed text isn't touched.
static void follow_cell(WorkbookControlGUI *wbcg)
{
    CellEditing &edit = wbcg->edit_line;
    const auto cell = wbcg_edited_cell(wbcg);
    if (cell && cell->sheet == wbcg->editing_sheet && edit.shown_at == cell->range.start)
        return;
    SheetControlGUI *scg;
    if (wbcg_sheet_to_page_index(wbcg, wbcg->editing_sheet, &scg) >= 0)
        scg_edit_stop(scg);
    // A lost cell leaves shown_at empty and the edit open but without an editor, so that the text
    // survives; store() then refuses to enter it. Should the followed range have a cell again, the
    // test above lets it through and the editor returns.
    const auto from = std::exchange(edit.shown_at, cell ? std::optional(cell->range.start) : std::nullopt);
    if (!cell)
        return;
    const CellPos to = cell->range.start;
    SheetView *sv = sheet_get_view(cell->sheet, wbcg->wb_view);
    // On another sheet the old selection has no meaning, so the cell alone is selected. On the
    // same sheet the selection moves along only if it still stood at the old cell.
    if (std::exchange(wbcg->editing_sheet, cell->sheet) != cell->sheet) {
        wb_view_sheet_focus(wbcg->wb_view, cell->sheet);
        sv_selection_reset(sv);
        sv_selection_add_pos(sv, to.col, to.row);
    } else if (from == sv->edit_pos) {
        select_moved(sv, *from, to);
    }
    if (wbcg_sheet_to_page_index(wbcg, cell->sheet, &scg) >= 0)
        scg_edit_start(scg);
    if (edit.auto_complete)
        propose_for(wbcg, cell->sheet, to);
}

// ---- Beginning

// GTK's entry would cut it off, and Enter would store what is left. Its room is counted in bytes, with the 0 at the end.
static bool is_too_long_to_edit(WorkbookControlGUI *wbcg, const SheetView *sv)
{
    const Cell *cell = sheet_cell_get(sv->sheet, sv->edit_pos.col, sv->edit_pos.row);
    // The closing 0 takes one byte, so a text of exactly GTK_ENTRY_BUFFER_MAX_SIZE bytes is
    // refused and one that is a byte shorter is accepted.
    if (!cell || cell_get_entered_text(cell).size() < GTK_ENTRY_BUFFER_MAX_SIZE)
        return false;
    qdl_cmd_context_error_info(QDL_CMD_CONTEXT(wbcg),
                               error_info_new_str(_("This text is too long to be edited in its cell.")).get());
    return true;
}

// True doesn't always mean that this call began an edit: it is also the answer when one runs or
// begins already, or when a dialog holds the edit line. With blanked the text starts empty; with
// cursor the focus and the cursor stay where the caller has put them.
bool wbcg_edit_start(WorkbookControlGUI *wbcg, bool blanked, bool cursor)
{
    static bool starting;
    g_return_val_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg), false);
    if (wbcg_is_editing(wbcg) || starting || wbcg_edit_get_guru(wbcg))
        return true;
    SheetView *sv = wb_control_cur_sheet_view(wbcg);
    SheetControlGUI *scg = wbcg_cur_scg(wbcg);
    if (!sv || !scg)
        return false;
    // Messages and signals below can lead back into this function, where the flag stops a second
    // start. Every way out from here must clear it, or no cell could be edited again in any
    // window.
    starting = true;
    std::vector<OwnedEvent> refused; // with the cell
    const KeptKeys kept(refused);
    // The length matters only when the old text is loaded, so a blanked edit skips that test.
    if (const Range cell = {sv->edit_pos, sv->edit_pos};
        cmd_check_range_locked(sv->sheet, &cell, wbcg) || (!blanked && is_too_long_to_edit(wbcg, sv))) {
        starting = false;
        return false;
    }
    scg_run_queued_movement(scg);
    qdl_app_clipboard_unant();
    if (!scg->selected_objects.empty()) // the next keys are for cells; a new object still waits for its place
        scg_leave_objects(scg);

    CellEditing &edit = wbcg->edit_line;
    const CellPos pos = sv->edit_pos;
    edit.shown_at = pos;
    edit.cell = std::make_unique<FollowedRange>(sv->sheet, Range{pos, pos}, [=] { follow_cell(wbcg); });
    Cell *cell = sheet_cell_get(sv->sheet, pos.col, pos.row);
    GtkEntry *entry = wbcg_get_entry(wbcg);
    std::string text;
    if (blanked) {
        gtk_entry_set_text(entry, "");
    } else if (cell) {
        text = cell_get_entered_text(cell);
        // The edit line shows an array formula in braces, and others as they were when it was last told.
        if (text != gtk_entry_get_text(entry))
            gtk_entry_set_text(entry, text.c_str());
        // The formats of single letters are copied, since the edit changes its own list while the
        // cell keeps what is stored.
        if (const StyleFormat *fmt = cell->value ? cell->value->fmt : nullptr; fmt && fmt->markup)
            letters_begin(wbcg, FormattedLetters::Attributes(pango_attr_list_copy(fmt->markup)));
    }
    qdl_expr_entry_set_scg(edit.entry, scg);
    qdl_expr_entry_set_flags(edit.entry, QDL_EE_SHEET_OPTIONAL | QDL_EE_FORMULA_ONLY,
                             QDL_EE_SINGLE_RANGE | QDL_EE_SHEET_OPTIONAL | QDL_EE_FORMULA_ONLY);
    qdl_expr_entry_read_references(edit.entry);
    scg_make_cell_visible(scg, pos.col, pos.row, false, false); // an on-screen keyboard may have taken its place
    scg_edit_start(scg);
    sheet_redraw_region(sv->sheet, pos.col, pos.row, pos.col, pos.row);

    const bool has_letters = begins_with_letter(text.c_str());
    edit.is_changed = edit.points = false;
    // For "Total" the longest length starts at 5, so deleting a letter ends the proposals at once.
    // An empty cell starts at 0. A text such as "12" or "=A1" gets no proposals at all.
    edit.max_entry_len = has_letters ? text.size() : 0;
    if (completes(wbcg) && (text.empty() || has_letters)) {
        propose_for(wbcg, sv->sheet, pos);
        edit.auto_completing = true;
    }
    // Before the toolbar shows the last letter's format: it would give the keys to the grid.
    wbcg->editing_sheet = sv->sheet;
    gtk_entry_set_overwrite_mode(wbcg_get_entry(wbcg), false); // the Insert key holds for one text
    if (!cursor) {
        // Taking the focus usually marks the whole text, which the next key would replace; moving
        // the cursor to the end undoes that.
        gtk_widget_grab_focus(GTK_WIDGET(entry));
        gtk_editable_set_position(GTK_EDITABLE(entry), -1);
    }
    // Only now, because the texts set above would otherwise count as typed and set is_changed.
    edit.changed = Connection(entry, "changed", G_CALLBACK(entry_changed), wbcg);
    edit.deleting = Connection(entry, "delete-from-cursor", G_CALLBACK(delete_pressed), wbcg);
    wb_control_update_action_sensitivity(wbcg);
    starting = false;
    return true;
}

// ---- Dialogs on the edit line

static void guru_attach(WorkbookControlGUI *wbcg, GtkWidget *guru)
{
    qdl_app_clipboard_unant();
    wbcg_set_end_mode(wbcg, false);
    remember_marks(wbcg);
    wbcg->edit_line.guru = guru;
    gtk_editable_set_editable(GTK_EDITABLE(wbcg_get_entry(wbcg)), false);
    wb_control_update_action_sensitivity(wbcg);
    wb_control_menu_state_update(wbcg, GURU_ITEMS);
}

// Ranges go to the entry of the dialog that has the focus.
static void guru_focus_moved(GtkWindow *, GtkWidget *focus, WorkbookControlGUI *wbcg)
{
    // The focus is on the inner GtkEntry, whose parent is the QdlExprEntry. With the focus on a
    // button or nowhere, no field of the dialog is meant, and null makes the edit line the target
    // again.
    GtkWidget *parent = focus ? gtk_widget_get_parent(focus) : nullptr;
    wbcg_set_entry(wbcg, IS_QDL_EXPR_ENTRY(parent) ? QDL_EXPR_ENTRY(parent) : nullptr);
}

static void guru_follow_focus(WorkbookControlGUI *wbcg, GtkWidget *guru)
{
    wbcg->edit_line.guru_focus = Connection(guru, "set-focus", G_CALLBACK(guru_focus_moved), wbcg);
}

GtkWidget *wbcg_edit_get_guru(const WorkbookControlGUI *wbcg)
{
    return wbcg->edit_line.guru;
}

std::string wbcg_edit_guru_refusal(const WorkbookControlGUI *wbcg)
{
    return text_printf(_("Close \"%s\" first. While it is open, cells aren't changed from here."),
                       gtk_window_get_title(GTK_WINDOW(wbcg->edit_line.guru)));
}

bool wbcg_edit_guru_refuses(WorkbookControlGUI *wbcg)
{
    if (!wbcg_edit_get_guru(wbcg))
        return false;
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbcg), wbcg_edit_guru_refusal(wbcg));
    return true;
}

void wbcg_edit_attach_guru(WorkbookControlGUI *wbcg, GtkWidget *guru)
{
    g_return_if_fail(guru != nullptr);
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    g_return_if_fail(wbcg->edit_line.guru == nullptr);
    guru_attach(wbcg, guru);
    guru_follow_focus(wbcg, guru);
}

void wbcg_edit_attach_guru_with_unfocused_rs(WorkbookControlGUI *wbcg, GtkWidget *guru, QdlExprEntry *entry)
{
    g_return_if_fail(guru != nullptr);
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    g_return_if_fail(wbcg->edit_line.guru == nullptr);
    guru_attach(wbcg, guru);
    // With this preference the given entry takes the ranges wherever the focus is; otherwise this
    // is the same as wbcg_edit_attach_guru.
    if (!qdl_app_prefs->dialogs_rs_unfocused)
        guru_follow_focus(wbcg, guru);
    else if (entry)
        wbcg_set_entry(wbcg, entry);
}

void wbcg_edit_detach_guru(WorkbookControlGUI *wbcg)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    wbcg_set_end_mode(wbcg, false);
    // Without a dialog only the end mode is reset, so a call too many does nothing else.
    if (!wbcg->edit_line.guru)
        return;
    // Stops picking and lets go of the dialog's field before the dialog can be destroyed.
    wbcg_set_entry(wbcg, nullptr);
    wbcg->edit_line.guru_focus.disconnect();
    wbcg->edit_line.guru = nullptr;
    gtk_editable_set_editable(GTK_EDITABLE(wbcg_get_entry(wbcg)), true);
    if (wbcg_is_editing(wbcg))
        mark_again(wbcg);
    wb_control_update_action_sensitivity(wbcg);
    wb_control_menu_state_update(wbcg, GURU_ITEMS);
}

static void guru_close(WorkbookControlGUI *wbcg)
{
    GtkWidget *guru = wbcg->edit_line.guru;
    if (!guru)
        return;
    // Detached before it is destroyed: the destructor of WindowDialog compares its window with the
    // attached one, finds none and leaves the page alone.
    wbcg_edit_detach_guru(wbcg);
    gtk_widget_destroy(guru);
}

// ---- Ending

static QdlExpr *parse(const std::string &text, const SheetView *sv, const CellPos &pos, ParseError *error)
{
    ParsePos pp;
    parse_pos_init(&pp, nullptr, sv->sheet, pos.col, pos.row);
    return qdl_expr_parse_str(text.c_str(), &pp, QDL_EXPR_PARSE_DEFAULT, qdl_expr_conventions_default, error);
}

static void select_fault(WorkbookControlGUI *wbcg, const std::string &text, const char *expression,
                         const ParseFault &fault)
{
    GtkEditable *entry = GTK_EDITABLE(wbcg_get_entry(wbcg));
    gtk_window_set_focus(wbcg_toplevel(wbcg), GTK_WIDGET(entry));
    if (fault.begin_char == fault.end_char) {
        gtk_editable_set_position(entry, -1);
        return;
    }
    // Faults are counted from where the expression begins, and in letters, not bytes. If that is
    // one letter into the text, as behind "=", a fault from 0 to 3 is marked from 1 to 4.
    const int offset = int(g_utf8_pointer_to_offset(text.c_str(), expression));
    gtk_editable_select_region(entry, offset + fault.begin_char, offset + fault.end_char);
}

namespace
{
enum Reading {
    UNDERSTOOD,
    KEPT_AS_TEXT, // it would be a formula, but for its fault
    TO_BE_MENDED
};
} // namespace

// What becomes of the text. A formula that only lacks its last bracket gets it.
static Reading check_formula(WorkbookControlGUI *wbcg, const SheetView *sv, const CellPos &pos, std::string &text,
                             bool *showed_dialog)
{
    const QdlStyle *style = sheet_style_get(sv->sheet, pos.col, pos.row);
    // What reads as a value isn't tried as a formula: "-5" is a number, though a formula may begin
    // with a sign, too.
    if (const OwnedValue value(
            format_match(text.c_str(), mstyle_get_format(style), workbook_date_conv(sv->sheet->workbook)));
        value)
        return UNDERSTOOD;
    const char *expression = qdl_expr_char_start_p(text.c_str());
    // No expression means an ordinary text. A start with nothing behind it, or a lone "-", counts
    // as one, too.
    if (!expression || !*expression || !strcmp(expression, "-"))
        return UNDERSTOOD;
    ParseError error;
    if (const OwnedExpr expr(parse(expression, sv, pos, &error)); expr)
        return UNDERSTOOD;
    if (!wbcg->edit_line.is_changed) // it was kept before
        return KEPT_AS_TEXT;
    if (error.code == PERR_MISSING_PAREN_CLOSE) {
        // "=(1+2" can be read with one more bracket and gets it. "=((1+2" still lacks one then,
        // and the first error is told.
        ParseError still;
        if (const OwnedExpr expr(parse(std::string(expression) + ')', sv, pos, &still)); expr) {
            text += ')';
            return UNDERSTOOD;
        }
        // Something else may be wrong, too, in what stands there.
        if (still.code != PERR_MISSING_PAREN_CLOSE && still.shown_fault().end_char <= g_utf8_strlen(expression, -1))
            error = std::move(still);
    }
    const ParseFault fault = error.shown_fault();
    select_fault(wbcg, text, expression, fault);
    if (showed_dialog)
        *showed_dialog = true;
    const bool is_signed = text[0] == '+' || text[0] == '-'; // such as a telephone number
    const std::string reason =
        is_signed ? _("This is no formula. If you accept it, it is kept as a text.") : fault.text;
    if (wb_control_validation_msg(wbcg, VALIDATION_STYLE_PARSE_ERROR, nullptr, reason.c_str()) ==
        VALIDATION_STATUS_INVALID_EDIT)
        return TO_BE_MENDED;
    // select_fault has moved the focus into the entry; the text is accepted now, so the focus goes
    // back to the grid.
    wbcg_focus_cur_scg(wbcg);
    return KEPT_AS_TEXT;
}

// An empty cell that stays empty, or a number: its text may say less than the number does, and isn't read again when nothing was
// typed. Other contents are, since they may mean something else by now.
static bool is_as_it_was(const CellEditing &edit, const Cell *cell, const std::string &text)
{
    // Formulas and formatted letters are entered again each time. True spares store() the command,
    // and so a step to undo.
    if (edit.letters || (cell && cell_has_expr(cell)))
        return false;
    if (cell_is_empty(cell))
        return text.empty();
    return cell_is_number(cell) && mstyle_get_format(cell_get_mstyle(cell))->family != FMT_TEXT && !edit.is_changed;
}

// At the end of the text, none of which the next letter replaces.
static void go_on_editing(WorkbookControlGUI *wbcg)
{
    wbcg_edit_take_keys_back(wbcg);
    gtk_editable_set_position(GTK_EDITABLE(wbcg_get_entry(wbcg)), -1);
}

static void refuse_lost_cell(WorkbookControlGUI *wbcg, bool *showed_dialog)
{
    if (showed_dialog)
        *showed_dialog = true;
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbcg),
                           _("The cell into which you are typing was deleted, overwritten or moved away in another "
                             "window.\n\n"
                             "Undo that to get it back, or copy the text and press Escape."));
    go_on_editing(wbcg);
}

// Some want it so, and others wonder why a sum that goes one row too far is wrong. The next change takes the text away.
static void tell_of_circle(WorkbookControlGUI *wbcg, Sheet *sheet, const CellPos &pos)
{
    const std::string cell = cell_coord_name(pos.col, pos.row);
    // "=SUM(A1:A3)" typed into A3 is such a formula. It is stored nevertheless, and only the
    // status line tells of it.
    if (cell_reads_all_of(sheet_cell_get(sheet, pos.col, pos.row), {pos, pos}))
        wbcg_set_status_text(wbcg,
                             text_printf(_("The formula in %s reads %s itself"), cell.c_str(), cell.c_str()).c_str());
}

// False when the person goes on editing.
static bool store(WorkbookControlGUI *wbcg, SheetView *sv, EditResult result, bool *showed_dialog)
{
    const CellEditing &edit = wbcg->edit_line;
    const auto cell = wbcg_edited_cell(wbcg);
    if (!cell) {
        // Without changes there is nothing to lose with the cell, and the edit may end.
        if (!edit.is_changed)
            return true;
        refuse_lost_cell(wbcg, showed_dialog);
        return false;
    }
    Sheet *sheet = sv->sheet;
    const CellPos pos = cell->range.start;
    std::string text = wbcg_edit_get_display_text(wbcg);
    const Cell *stored = sheet_cell_get(sheet, pos.col, pos.row);
    if (text.empty() && stored && cell_hides_formula(stored)) // it wasn't there to be deleted
        return true;
    // The other ways of accepting may write to more than this cell, so they go on even with an
    // unchanged text.
    if (result == WBC_EDIT_ACCEPT && is_as_it_was(edit, stored, text))
        return true;
    if (!edit.letters)
        text = validation_listed_text(sheet, pos, text);
    const Reading reading = check_formula(wbcg, sv, pos, text, showed_dialog);
    // go_on_editing isn't called here, as it would undo the marks that select_fault has just set
    // on the fault.
    if (reading == TO_BE_MENDED)
        return false;
    // What is kept as a text is entered in the one cell, not as an array over the selection.
    if (reading == KEPT_AS_TEXT && result == WBC_EDIT_ACCEPT_ARRAY)
        result = WBC_EDIT_ACCEPT;
    const bool failed = result == WBC_EDIT_ACCEPT
                            ? refused(cmd_set_text(wbcg, sheet, &pos, text.c_str(),
                                                   edit.letters.stored(sheet_style_get(sheet, pos.col, pos.row)).get()))
                            : refused(cmd_area_set_text(wbcg, sv, text.c_str(), result == WBC_EDIT_ACCEPT_ARRAY));
    // The cell's validation is tested after storing, on what the cell then holds, and a breach
    // takes the command back. INVALID_EDIT returns to typing; any other breach ends the edit with
    // the old contents, which is_given_up records.
    if (!failed) {
        tell_of_circle(wbcg, sheet, pos);
        const ValidationStatus status =
            validation_eval(wbcg, sheet_style_get(sheet, pos.col, pos.row), sheet, &pos, showed_dialog);
        if (status == VALIDATION_STATUS_VALID)
            return true;
        command_take_back(wbcg);
        wbcg->edit_line.is_given_up = status != VALIDATION_STATUS_INVALID_EDIT;
        if (wbcg->edit_line.is_given_up)
            return true;
    }
    go_on_editing(wbcg);
    return false;
}

static void discard(WorkbookControlGUI *wbcg, SheetView *sv)
{
    if (const auto cell = wbcg_edited_cell(wbcg); cell && sv == wb_control_cur_sheet_view(wbcg)) {
        Range cells = cell->range;
        sheet_range_bounding_box(sv->sheet, &cells);
        sv_redraw_range(sv, &cells);
    }
}

// ---- Input methods

static QdlCanvas *composing_grid(const WorkbookControlGUI *wbcg)
{
    const SheetControlGUI *shown = wbcg_shown_scg(wbcg);
    QdlCanvas *gcanvas = shown ? shown->pane[0].gcanvas : nullptr;
    return gcanvas && gcanvas->preedit_chars > 0 ? gcanvas : nullptr;
}

void wbcg_edit_end_composition(WorkbookControlGUI *wbcg)
{
    if (QdlCanvas *gcanvas = composing_grid(wbcg))
        grid_composition_end(gcanvas);
    // Taken out first, since resetting the input method can send preedit-changed, whose handler
    // writes the same field.
    if (const std::string composed = std::exchange(wbcg->edit_line.composed, ""); !composed.empty())
        entry_composition_end(wbcg_get_entry(wbcg), composed,
                              [=] { gtk_entry_reset_im_context(wbcg_get_entry(wbcg)); });
}

// Whether the key that is at work leads from the text to the next cell. One in a dialog ends it in its place.
static bool key_leads_on(const WorkbookControlGUI *wbcg)
{
    const OwnedEvent event(gtk_get_current_event());
    GtkWidget *at = event ? gtk_get_event_widget(event.get()) : nullptr;
    if (!at || event->type != GDK_KEY_PRESS || gtk_widget_get_toplevel(at) != wbcg->toplevel)
        return false;
    static constexpr guint keys[] = {GDK_KEY_Return, GDK_KEY_Tab,  GDK_KEY_Up,
                                     GDK_KEY_Down,   GDK_KEY_Left, GDK_KEY_Right};
    return std::ranges::find(keys, plain_key(event->key.keyval)) != std::end(keys);
}

// What is being typed into a row of the attached dialog's list counts, as after Enter.
static void finish_row(const QdlExprEntry *field)
{
    if (field && field->is_cell_renderer)
        gtk_widget_activate(GTK_WIDGET(qdl_expr_entry_get_entry(field)));
}

// Ends the edit and returns true, or returns false when the person has to go on with the text. It
// also ends picking and closes an attached dialog when no cell is being edited, and may turn an
// acceptance into WBC_EDIT_REJECT when nothing was typed. The order matters: composed letters go
// into the entry before its text is read, and the text is read before the edit line is set anew.
bool wbcg_edit_finish(WorkbookControlGUI *wbcg, EditResult result, bool *showed_dialog)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg), false);
    wbcg->edit_line.is_given_up = false;
    if (result != WBC_EDIT_REJECT)
        finish_row(wbcg->edit_line.redirect_entry);
    if (wbcg_is_editing(wbcg) && wbcg->edit_line.guru && !wbcg->edit_line.is_changed)
        result = WBC_EDIT_REJECT; // the text is the dialog's, and nobody has typed anything there yet
    // unfilled counts for one finish. If the text still equals it, nothing was filled in and
    // nothing is stored.
    if (const std::string unfilled = std::exchange(wbcg->edit_line.unfilled, "");
        wbcg_is_editing(wbcg) && !unfilled.empty() && text_of(wbcg) == unfilled)
        result = WBC_EDIT_REJECT;
    if (wbcg_is_editing(wbcg) && result != WBC_EDIT_REJECT)
        wbcg_edit_end_composition(wbcg);
    else if (QdlCanvas *gcanvas = composing_grid(wbcg))
        grid_composition_cancel(gcanvas);
    wbcg_focus_cur_scg(wbcg);
    if (showed_dialog)
        *showed_dialog = false;
    if (wbcg->rangesel)
        scg_rangesel_stop(wbcg->rangesel, result == WBC_EDIT_REJECT);
    if (!wbcg_is_editing(wbcg)) {
        if (wbcg->edit_line.guru) {
            guru_close(wbcg);
            wbcg_stay_on_page(wbcg); // it may have been turned to for picking
        }
        return true;
    }
    g_return_val_if_fail(IS_SHEET(wbcg->editing_sheet), true);
    Sheet *sheet = wbcg->editing_sheet;
    SheetView *sv = sheet_get_view(sheet, wbcg->wb_view);
    const std::string text = text_of(wbcg);
    // Keys in typed_on are left from an earlier attempt that store() refused, so this is the
    // corrected text.
    const bool is_corrected = !wbcg->edit_line.typed_on.empty();
    if (result != WBC_EDIT_REJECT) {
        // Keys pressed while store() shows a message gather in typed_on, and are kept for the next
        // cell when the edit was to lead there.
        const KeptKeys kept(wbcg->edit_line.typed_on);
        if (!store(wbcg, sv, result, showed_dialog)) {
            if (!key_leads_on(wbcg)) // what was typed behind a click is for the cell that was clicked
                wbcg->edit_line.typed_on.clear();
            return false;
        }
    } else {
        discard(wbcg, sv);
    }

    wbcg->edit_line.marked = {};
    // From here the edit is over. The followed cell goes, too, before the view and the entry
    // change, so follow_cell isn't called in between.
    wbcg->editing_sheet = nullptr;
    wbcg->edit_line.cell.reset();
    guru_close(wbcg);
    wbcg->edit_line.letters.end();
    wb_view_edit_line_set(wbcg->wb_view, wbcg);
    gtk_editable_set_position(GTK_EDITABLE(wbcg_get_entry(wbcg)), 0);
    wb_control_update_action_sensitivity(wbcg);
    wb_control_sheet_focus(wbcg, sheet);
    wbcg_stay_on_page(wbcg); // the view may have turned to another sheet meanwhile
    SheetControlGUI *scg;
    if (wbcg_sheet_to_page_index(wbcg, sheet, &scg) >= 0)
        scg_edit_stop(scg);
    wbcg_auto_complete_destroy(wbcg);
    wb_control_style_feedback(wbcg, nullptr);
    std::vector<OwnedEvent> typed_on = std::exchange(wbcg->edit_line.typed_on, {});
    if (is_corrected)
        drop_kept_word(typed_on, text);
    // Kept keys go on only behind a plain acceptance by a key that leads to the next cell;
    // otherwise they end with this list.
    if (result == WBC_EDIT_ACCEPT && key_leads_on(wbcg) && bring_kept_keys(wbcg_toplevel(wbcg), typed_on))
        wbcg->edit_line.is_given_up = false;
    return true;
}

bool wbcg_edit_finish_in_place(WorkbookControlGUI *wbcg, EditResult result)
{
    // Read now, because wbcg_edit_finish lets go of the cell.
    const auto cell = wbcg_edited_cell(wbcg);
    if (!wbcg_edit_finish(wbcg, result))
        return false;
    if (cell)
        sv_make_cell_visible(wb_control_cur_sheet_view(wbcg), cell->range.start.col, cell->range.start.row, false);
    return true;
}

bool wbcg_edit_store_before_hiding(WorkbookControlGUI *wbcg)
{
    // An edit that has a dialog or can take a range stays open, since the other sheet may be
    // wanted for picking.
    return !wbcg_is_editing(wbcg) || wbcg_edit_get_guru(wbcg) || wbcg_rangesel_possible(wbcg) ||
           wbcg_edit_finish(wbcg, WBC_EDIT_ACCEPT);
}

void wbcg_edit_lose_sheet(WorkbookControlGUI *wbcg)
{
    CellEditing &edit = wbcg->edit_line;
    // The notice must come before the rejection, after which the entry no longer holds the typed
    // text. That text is stored nowhere else.
    if (wbcg_is_editing(wbcg) && edit.is_changed)
        quadrel_notice_nonmodal(
            wbcg_toplevel(wbcg), &edit.notice, GTK_MESSAGE_WARNING,
            text_printf(_("The sheet into which you were typing is no longer shown. This was the text:\n\n%s"),
                        text_of(wbcg))
                .c_str());
    wbcg_edit_finish(wbcg, WBC_EDIT_REJECT);
}
