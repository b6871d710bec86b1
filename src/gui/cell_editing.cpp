#include "gui/cell_editing.h"

#include "base/text.h"
#include "core/command/cmd_cell.h"
#include "core/format/recognise.h"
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
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "gui/completion.h"
#include "gui/edit_item.h"
#include "gui/grid_keys.h"
#include "gui/range_selection.h"
#include "gui/scrolling.h"
#include "gui/sheet_tabs.h"
#include "gui/status_area.h"
#include "gui/workbook_control_gui.h"
#include "widgets/dialog.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

using OwnedAttrs = Owned<PangoAttrList, pango_attr_list_unref>;

// Groups of menu items that a dialog on the edit line switches off.
static constexpr WbcMenuState GURU_ITEMS =
    WBC_MENU_PAGE_SETUP | WBC_MENU_REPLACE | WBC_MENU_DEFINE_NAMES | WBC_MENU_CONSOLIDATE;

// ---- The entries

static guint byte_offset(const char *text, int characters)
{
    return guint(g_utf8_offset_to_pointer(text, characters) - text);
}

static void connect_entries()
{
    expr_entry_window = {
        [](WorkbookControl *wbc) -> SheetControl * { return wbcg_cur_scg(WORKBOOK_CONTROL_GUI(wbc)); },
        [](WorkbookControl *wbc) { return wbcg_get_entry(WORKBOOK_CONTROL_GUI(wbc)); },
        [](WorkbookControl *wbc) { return wbcg_edit_get_guru(WORKBOOK_CONTROL_GUI(wbc)); },
        [](WorkbookControl *wbc, EditResult result) { return wbcg_edit_finish(WORKBOOK_CONTROL_GUI(wbc), result); },
        [](WorkbookControl *wbc, QdlExprEntry *entry) { wbcg_set_entry(WORKBOOK_CONTROL_GUI(wbc), entry); },
        [](SheetControl *sc, int base_col, int base_row, int move_col, int move_row) {
            scg_rangesel_bound(SHEET_CONTROL_GUI(sc), base_col, base_row, move_col, move_row);
        },
        [](SheetControl *sc, bool clear_text) { scg_rangesel_stop(SHEET_CONTROL_GUI(sc), clear_text); },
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
    g_signal_stop_emission_by_name(entry, "move-cursor");
    const bool runs_left =
        pango_layout_get_line_readonly(gtk_entry_get_layout(entry), 0)->resolved_dir == PANGO_DIRECTION_RTL;
    g_signal_emit_by_name(entry, "move-cursor", GTK_MOVEMENT_LOGICAL_POSITIONS, runs_left ? -count : count,
                          extends_selection);
}

void wbcg_edit_ctor(WorkbookControlGUI *wbcg)
{
    g_assert(IS_WORKBOOK_CONTROL_GUI(wbcg));
    g_assert(!wbcg->edit_line.entry);
    connect_entries();
    wbcg->edit_line.entry = QDL_EXPR_ENTRY(qdl_expr_entry_new(wbcg, false));
    static constexpr auto composed =
        +[](GtkEntry *, const char *text, WorkbookControlGUI *wbcg) { wbcg->edit_line.composed = text; };
    static constexpr auto left = +[](GtkWidget *, GdkEvent *, WorkbookControlGUI *wbcg) -> gboolean {
        remember_marks(wbcg);
        return false;
    };
    static constexpr auto entered = +[](GtkWidget *, GdkEvent *, WorkbookControlGUI *wbcg) -> gboolean {
        if (!wbcg->edit_line.guru)
            wbcg->edit_line.marked = {};
        return false;
    };
    GtkEntry *entry = wbcg_get_entry(wbcg);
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

// ---- Formatted letters

static guint byte_offset(const WorkbookControlGUI *wbcg, int characters)
{
    return byte_offset(text_of(wbcg), characters);
}

// Copies of the attributes that hold at a place, as they are for a text of one byte.
static OwnedAttrs attributes_at(PangoAttrList *list, guint place)
{
    const Owned<PangoAttrIterator, pango_attr_iterator_destroy> run(pango_attr_list_get_iterator(list));
    do {
        int start, end;
        pango_attr_iterator_range(run.get(), &start, &end);
        if (guint(start) > place || place >= guint(end))
            continue;
        OwnedAttrs found(pango_attr_list_new());
        GSList *attributes = pango_attr_iterator_get_attrs(run.get());
        for (GSList *at = attributes; at; at = at->next) {
            auto *attribute = static_cast<PangoAttribute *>(at->data);
            attribute->start_index = 0;
            attribute->end_index = 1;
            pango_attr_list_insert(found.get(), attribute);
        }
        g_slist_free(attributes);
        return found;
    } while (pango_attr_iterator_next(run.get()));
    return nullptr;
}

// What is typed next looks like the selection's first letter, or like the letter before the cursor.
static OwnedAttrs format_at_cursor(const WorkbookControlGUI *wbcg)
{
    GtkEditable *entry = GTK_EDITABLE(wbcg_get_entry(wbcg));
    int start, end;
    if (!gtk_editable_get_selection_bounds(entry, &start, &end))
        start = std::max(gtk_editable_get_position(entry) - 1, 0);
    return attributes_at(wbcg->edit_line.full_content.get(), byte_offset(wbcg, start));
}

static void cursor_format_update(WorkbookControlGUI *wbcg)
{
    OwnedAttrs format = format_at_cursor(wbcg);
    if (!format)
        return;
    wbcg->edit_line.cursor_format = std::move(format);
    wbcg_edit_show_format(wbcg);
}

void wbcg_edit_show_format(WorkbookControlGUI *wbcg)
{
    if (!wbcg->edit_line.cursor_format)
        return wb_control_style_feedback(wbcg, nullptr);
    const Owned<QdlStyle, mstyle_unref> style(mstyle_new());
    pango_attr_list_filter(
        wbcg->edit_line.cursor_format.get(),
        [](PangoAttribute *attribute, void *style) -> gboolean {
            mstyle_set_from_pango_attribute(static_cast<QdlStyle *>(style), attribute);
            return false;
        },
        style.get());
    wb_control_style_feedback(wbcg, style.get());
}

static void text_inserted(GtkEditable *, const char *text, int length, const int *position, WorkbookControlGUI *wbcg)
{
    CellEditing &edit = wbcg->edit_line;
    const guint bytes = length < 0 ? guint(strlen(text)) : guint(length), place = byte_offset(wbcg, *position);
    const OwnedAttrs format(pango_attr_list_copy(edit.cursor_format.get()));
    pango_attr_list_filter(
        format.get(),
        [](PangoAttribute *attribute, void *bytes) -> gboolean {
            attribute->start_index = 0;
            attribute->end_index = GPOINTER_TO_UINT(bytes);
            return false;
        },
        GUINT_TO_POINTER(bytes));
    for (PangoAttrList *list : {edit.full_content.get(), edit.user_markup.get()})
        pango_attr_list_splice(list, format.get(), int(place), int(bytes));
}

static void text_deleted(GtkEditable *, int start_char, int end_char, WorkbookControlGUI *wbcg)
{
    struct Span {
        guint start, end;
    } span = {byte_offset(wbcg, start_char), end_char < 0 ? guint(strlen(text_of(wbcg))) : byte_offset(wbcg, end_char)};
    static constexpr auto shrink = +[](PangoAttribute *attribute, void *data) -> gboolean {
        const auto [start, end] = *static_cast<Span *>(data);
        const guint length = end - start;
        if (attribute->end_index <= start)
            return false;
        if (attribute->start_index >= start && attribute->end_index <= end)
            return true; // none of its letters is left
        const auto moved = [&](guint index) { return index >= end ? index - length : std::min(index, start); };
        attribute->start_index = moved(attribute->start_index);
        attribute->end_index = attribute->end_index == G_MAXUINT ? G_MAXUINT : moved(attribute->end_index);
        return false;
    };
    for (PangoAttrList *list : {wbcg->edit_line.full_content.get(), wbcg->edit_line.user_markup.get()})
        if (PangoAttrList *gone = pango_attr_list_filter(list, shrink, &span))
            pango_attr_list_unref(gone);
}

static void markup_end(CellEditing &edit)
{
    for (Connection *connection : {&edit.inserted, &edit.deleted, &edit.cursor_moved, &edit.selection_moved})
        connection->disconnect();
    edit.full_content.reset();
    edit.user_markup.reset();
    edit.cursor_format.reset();
}

// Takes over the list.
static void markup_begin(WorkbookControlGUI *wbcg, PangoAttrList *markup)
{
    CellEditing &edit = wbcg->edit_line;
    g_return_if_fail(!edit.full_content);
    const SheetView *sv = wb_control_cur_sheet_view(wbcg);
    edit.user_markup.reset(markup);
    edit.full_content.reset(mstyle_generate_attrs_full(sheet_style_get(sv->sheet, sv->edit_pos.col, sv->edit_pos.row)));
    pango_attr_list_splice(edit.full_content.get(), markup, 0, 0);
    edit.cursor_format = format_at_cursor(wbcg);

    GtkEntry *entry = wbcg_get_entry(wbcg);
    static constexpr auto moved =
        +[](GObject *, GParamSpec *, WorkbookControlGUI *wbcg) { cursor_format_update(wbcg); };
    edit.inserted = Connection(entry, "insert-text", G_CALLBACK(text_inserted), wbcg);
    edit.deleted = Connection(entry, "delete-text", G_CALLBACK(text_deleted), wbcg);
    edit.cursor_moved = Connection(entry, "notify::cursor-position", G_CALLBACK(moved), wbcg);
    edit.selection_moved = Connection(entry, "notify::selection-bound", G_CALLBACK(moved), wbcg);
}

PangoAttrList *wbcg_edit_get_markup(const WorkbookControlGUI *wbcg, bool full)
{
    return full ? wbcg->edit_line.full_content.get() : wbcg->edit_line.user_markup.get();
}

void wbcg_edit_take_keys_back(WorkbookControlGUI *wbcg)
{
    GtkEntry *entry = wbcg_get_entry(wbcg);
    const auto marked = wbcg->edit_line.marked;
    if (!gtk_widget_is_focus(GTK_WIDGET(entry)))
        gtk_entry_grab_focus_without_selecting(entry);
    wbcg->edit_line.marked = marked;
    mark_again(wbcg);
}

void wbcg_edit_add_markup(WorkbookControlGUI *wbcg, PangoAttribute *attribute)
{
    CellEditing &edit = wbcg->edit_line;
    mark_again(wbcg);
    if (!edit.full_content)
        markup_begin(wbcg, pango_attr_list_new());
    int start, end;
    if (gtk_editable_get_selection_bounds(GTK_EDITABLE(wbcg_get_entry(wbcg)), &start, &end)) {
        attribute->start_index = byte_offset(wbcg, start);
        attribute->end_index = byte_offset(wbcg, end);
        for (PangoAttrList *list : {edit.full_content.get(), edit.user_markup.get()})
            pango_attr_list_change(list, pango_attribute_copy(attribute));
    }
    attribute->start_index = 0;
    attribute->end_index = 1;
    pango_attr_list_change(edit.cursor_format.get(), attribute);
    g_signal_emit_by_name(wbcg, "markup-changed");
}

// ---- Proposals

bool wbcg_auto_completing(const WorkbookControlGUI *wbcg)
{
    return wbcg->edit_line.auto_completing;
}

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
    return g_unichar_isalpha(g_utf8_get_char(text));
}

// Whoever deletes something doesn't want it proposed again. The Delete key at the end of the text deletes the proposal.
static void delete_pressed(GtkEntry *, GtkDeleteType, int, WorkbookControlGUI *wbcg)
{
    wbcg->edit_line.auto_completing = false;
    update_editors(wbcg);
}

static void entry_changed(GtkEditable *, WorkbookControlGUI *wbcg)
{
    CellEditing &edit = wbcg->edit_line;
    const char *text = text_of(wbcg);
    const size_t length = strlen(text);
    edit.marked = {};
    edit.is_changed = true;
    edit.max_entry_len = std::max(edit.max_entry_len, length);
    if (length < edit.max_entry_len || !begins_with_letter(text))
        edit.auto_completing = false;
    if (wbcg->wb_view->do_auto_completion && edit.auto_completing)
        complete_start(edit.auto_complete.get(), text);
}

std::string wbcg_edit_get_display_text(WorkbookControlGUI *wbcg)
{
    CellEditing &edit = wbcg->edit_line;
    const std::string text = text_of(wbcg);
    const Owned<GdkEvent, gdk_event_free> event(gtk_get_current_event());
    if (event && event->type != GDK_KEY_PRESS &&
        gtk_editable_get_position(GTK_EDITABLE(wbcg_get_entry(wbcg))) != g_utf8_strlen(text.c_str(), -1))
        edit.auto_completing = false;
    return edit.auto_completing && edit.completion_text.starts_with(text) ? edit.completion_text : text;
}

static void propose_for(WorkbookControlGUI *wbcg, Sheet *sheet, const CellPos &pos)
{
    wbcg->edit_line.auto_complete = Ref(complete_sheet_new(sheet, pos.col, pos.row, proposed, wbcg));
}

// ---- A cell that moves

// What was selected with the cell is still meant, when the text is for all of it.
static void select_moved(SheetView *sv, const CellPos &from, const CellPos &to)
{
    std::vector<Range> selected = sv->selections;
    for (Range &range : selected)
        if (range_translate(&range, to.col - from.col, to.row - from.row))
            return;
    sv_selection_reset(sv);
    for (size_t i = selected.size(); i-- > 0;) {
        const auto &[start, end] = selected[i];
        const CellPos &edit = i == 0 ? to : start;
        sv_selection_add_range(sv, edit.col, edit.row, start.col, start.row, end.col, end.row);
    }
}

// Where the edited cell is; nowhere for this window when it was moved into another workbook.
static std::optional<GlobalRange> edited_cell(const WorkbookControlGUI *wbcg)
{
    const auto cell = wbcg->edit_line.cell->get();
    return cell && cell->sheet->workbook == wb_control_workbook(wbcg) ? cell : std::nullopt;
}

static void follow_cell(WorkbookControlGUI *wbcg)
{
    CellEditing &edit = wbcg->edit_line;
    const auto cell = edited_cell(wbcg);
    if (cell && cell->sheet == wbcg->editing_sheet && cell->range.start == edit.pos)
        return;
    SheetControlGUI *scg;
    if (wbcg_sheet_to_page_index(wbcg, wbcg->editing_sheet, &scg) >= 0)
        scg_edit_stop(scg);
    const CellPos from = std::exchange(edit.pos, cell ? cell->range.start : CellPos{-1, -1});
    if (!cell)
        return;
    SheetView *sv = sheet_get_view(cell->sheet, wbcg->wb_view);
    if (std::exchange(wbcg->editing_sheet, cell->sheet) != cell->sheet) {
        wb_view_sheet_focus(wbcg->wb_view, cell->sheet);
        sv_selection_reset(sv);
        sv_selection_add_pos(sv, edit.pos.col, edit.pos.row);
    } else if (sv->edit_pos == from) {
        select_moved(sv, from, edit.pos);
    }
    if (wbcg_sheet_to_page_index(wbcg, cell->sheet, &scg) >= 0)
        scg_edit_start(scg);
    if (edit.auto_complete)
        propose_for(wbcg, cell->sheet, edit.pos);
}

// ---- Beginning

// GTK's entry would cut it off, and Enter would store what is left.
static bool is_too_long_to_edit(WorkbookControlGUI *wbcg, const SheetView *sv)
{
    const Cell *cell = sheet_cell_get(sv->sheet, sv->edit_pos.col, sv->edit_pos.row);
    if (!cell || g_utf8_strlen(cell_get_entered_text(cell).c_str(), -1) <= GTK_ENTRY_BUFFER_MAX_SIZE)
        return false;
    qdl_cmd_context_error_info(QDL_CMD_CONTEXT(wbcg),
                               error_info_new_str(_("This text is too long to be edited in its cell.")).get());
    return true;
}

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
    starting = true;
    if (const Range cell = {sv->edit_pos, sv->edit_pos};
        cmd_check_range_locked(sv->sheet, &cell, wbcg, _("Set Text")) || (!blanked && is_too_long_to_edit(wbcg, sv))) {
        starting = false;
        return false;
    }
    scg_run_queued_movement(scg);
    qdl_app_clipboard_unant();

    CellEditing &edit = wbcg->edit_line;
    const CellPos pos = edit.pos = sv->edit_pos;
    Cell *cell = sheet_cell_get(sv->sheet, pos.col, pos.row);
    GtkEntry *entry = wbcg_get_entry(wbcg);
    std::string text;
    if (blanked) {
        gtk_entry_set_text(entry, "");
    } else if (cell) {
        text = cell_get_entered_text(cell);
        if (cell_is_array(cell)) // the edit line shows it in braces
            gtk_entry_set_text(entry, text.c_str());
        if (const StyleFormat *fmt = cell->value ? cell->value->fmt : nullptr; fmt && fmt->markup)
            markup_begin(wbcg, pango_attr_list_copy(fmt->markup));
    }
    qdl_expr_entry_set_scg(edit.entry, scg);
    qdl_expr_entry_set_flags(edit.entry, QDL_EE_SHEET_OPTIONAL | QDL_EE_FORMULA_ONLY,
                             QDL_EE_SINGLE_RANGE | QDL_EE_SHEET_OPTIONAL | QDL_EE_FORMULA_ONLY);
    qdl_expr_entry_read_references(edit.entry);
    scg_edit_start(scg);
    sheet_redraw_region(sv->sheet, pos.col, pos.row, pos.col, pos.row);

    const bool has_letters = begins_with_letter(text.c_str());
    edit.is_changed = false;
    edit.max_entry_len = has_letters ? text.size() : 0;
    if (wbcg->wb_view->do_auto_completion && (text.empty() || has_letters)) {
        propose_for(wbcg, sv->sheet, pos);
        edit.auto_completing = true;
    }
    if (!cursor) {
        gtk_widget_grab_focus(GTK_WIDGET(entry));
        gtk_editable_set_position(GTK_EDITABLE(entry), -1);
    }
    wbcg->editing = true;
    wbcg->editing_sheet = sv->sheet;
    edit.cell = std::make_unique<FollowedRange>(sv->sheet, Range{pos, pos}, [=] { follow_cell(wbcg); });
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
    if (!qdl_app_prefs->dialogs_rs_unfocused)
        guru_follow_focus(wbcg, guru);
    else if (entry)
        wbcg_set_entry(wbcg, entry);
}

void wbcg_edit_detach_guru(WorkbookControlGUI *wbcg)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    wbcg_set_end_mode(wbcg, false);
    if (!wbcg->edit_line.guru)
        return;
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
    const int offset = int(g_utf8_pointer_to_offset(text.c_str(), expression));
    gtk_editable_select_region(entry, offset + fault.begin_char, offset + fault.end_char);
}

// Whether the text may be stored. A formula that only lacks its last bracket gets it.
static bool check_formula(WorkbookControlGUI *wbcg, const SheetView *sv, std::string &text, bool *showed_dialog)
{
    const CellPos pos = wbcg->edit_line.pos;
    const QdlStyle *style = sheet_style_get(sv->sheet, pos.col, pos.row);
    if (const OwnedValue value(
            format_match(text.c_str(), mstyle_get_format(style), workbook_date_conv(sv->sheet->workbook)));
        value)
        return true;
    const char *expression = qdl_expr_char_start_p(text.c_str());
    if (!expression || !*expression || !strcmp(expression, "-"))
        return true;
    using OwnedExpr = Owned<QdlExpr, qdl_expr_unref>;
    ParseError error;
    if (const OwnedExpr expr(parse(expression, sv, pos, &error)); expr)
        return true;
    if (error.code == PERR_MISSING_PAREN_CLOSE) {
        ParseError still;
        if (const OwnedExpr expr(parse(std::string(expression) + ')', sv, pos, &still)); expr) {
            text += ')';
            return true;
        }
        // Something else may be wrong, too, in what stands there.
        if (still.code != PERR_MISSING_PAREN_CLOSE && still.told().end_char <= g_utf8_strlen(expression, -1))
            error = std::move(still);
    }
    const ParseFault fault = error.told();
    select_fault(wbcg, text, expression, fault);
    if (showed_dialog)
        *showed_dialog = true;
    if (wb_control_validation_msg(wbcg, VALIDATION_STYLE_PARSE_ERROR, nullptr, fault.text.c_str()) ==
        VALIDATION_STATUS_INVALID_EDIT)
        return false;
    wbcg_focus_cur_scg(wbcg);
    return true;
}

// An empty cell that stays empty, or a number: its text may say less than the number does, and isn't read again when nothing was
// typed. Other contents are, since they may mean something else by now.
static bool is_as_it_was(const WorkbookControlGUI *wbcg, const SheetView *sv, const std::string &text)
{
    const CellEditing &edit = wbcg->edit_line;
    const Cell *cell = sheet_cell_get(sv->sheet, edit.pos.col, edit.pos.row);
    if (edit.user_markup || (cell && cell_has_expr(cell)))
        return false;
    if (cell_is_empty(cell))
        return text.empty();
    return cell_is_number(cell) && cell_get_format(cell)->family != FMT_TEXT && !edit.is_changed;
}

static void refuse_lost_cell(WorkbookControlGUI *wbcg, bool *showed_dialog)
{
    if (showed_dialog)
        *showed_dialog = true;
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbcg),
                           _("The cell into which you are typing was deleted, overwritten or moved away in another "
                             "window.\n\n"
                             "Undo that to get it back, or copy the text and press Escape."));
    gtk_window_set_focus(wbcg_toplevel(wbcg), GTK_WIDGET(wbcg_get_entry(wbcg)));
}

// False when the person goes on editing.
static bool store(WorkbookControlGUI *wbcg, SheetView *sv, EditResult result, bool *showed_dialog)
{
    if (!edited_cell(wbcg)) {
        if (!wbcg->edit_line.is_changed)
            return true;
        refuse_lost_cell(wbcg, showed_dialog);
        return false;
    }
    std::string text = wbcg_edit_get_display_text(wbcg);
    if (result == WBC_EDIT_ACCEPT && is_as_it_was(wbcg, sv, text))
        return true;
    if (!check_formula(wbcg, sv, text, showed_dialog))
        return false;
    const CellPos pos = wbcg->edit_line.pos;
    Sheet *sheet = sv->sheet;
    const bool failed = result == WBC_EDIT_ACCEPT
                            ? refused(cmd_set_text(wbcg, sheet, &pos, text.c_str(), wbcg->edit_line.user_markup.get()))
                            : refused(cmd_area_set_text(wbcg, sv, text.c_str(), result == WBC_EDIT_ACCEPT_ARRAY));
    if (failed)
        return true;
    const ValidationStatus status =
        validation_eval(wbcg, sheet_style_get(sheet, pos.col, pos.row), sheet, &pos, showed_dialog);
    if (status == VALIDATION_STATUS_VALID)
        return true;
    command_take_back(wbcg);
    if (status != VALIDATION_STATUS_INVALID_EDIT)
        return true;
    gtk_window_set_focus(wbcg_toplevel(wbcg), GTK_WIDGET(wbcg_get_entry(wbcg)));
    return false;
}

static void discard(WorkbookControlGUI *wbcg, SheetView *sv)
{
    if (sv == wb_control_cur_sheet_view(wbcg) && edited_cell(wbcg)) {
        Range cells = {wbcg->edit_line.pos, wbcg->edit_line.pos};
        sheet_range_bounding_box(sv->sheet, &cells);
        sv_redraw_range(sv, &cells);
    }
}

// ---- Input methods

static QdlCanvas *composing_grid(const WorkbookControlGUI *wbcg)
{
    const SheetControlGUI *shown =
        wbcg->notebook ? wbcg_page_scg(wbcg, gtk_notebook_get_current_page(GTK_NOTEBOOK(wbcg->notebook))) : nullptr;
    QdlCanvas *gcanvas = shown ? shown->pane[0].gcanvas : nullptr;
    return gcanvas && gcanvas->preedit_chars > 0 ? gcanvas : nullptr;
}

void wbcg_edit_end_composition(WorkbookControlGUI *wbcg)
{
    if (QdlCanvas *gcanvas = composing_grid(wbcg))
        grid_composition_end(gcanvas);
    if (const std::string composed = std::exchange(wbcg->edit_line.composed, ""); !composed.empty())
        entry_composition_end(wbcg_get_entry(wbcg), composed,
                              [=] { gtk_entry_reset_im_context(wbcg_get_entry(wbcg)); });
}

bool wbcg_edit_finish(WorkbookControlGUI *wbcg, EditResult result, bool *showed_dialog)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg), false);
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
    if (result != WBC_EDIT_REJECT) {
        if (!store(wbcg, sv, result, showed_dialog))
            return false;
    } else {
        discard(wbcg, sv);
    }

    wbcg->editing = false;
    wbcg->edit_line.marked = {};
    wbcg->editing_sheet = nullptr;
    wbcg->edit_line.cell.reset();
    guru_close(wbcg);
    markup_end(wbcg->edit_line);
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
    return true;
}

void wbcg_edit_finish_in_place(WorkbookControlGUI *wbcg, EditResult result)
{
    const bool was_editing = wbcg_is_editing(wbcg);
    const CellPos &pos = wbcg->edit_line.pos;
    if (wbcg_edit_finish(wbcg, result) && was_editing && pos.row >= 0)
        sv_make_cell_visible(wb_control_cur_sheet_view(wbcg), pos.col, pos.row, false);
}

void wbcg_edit_lose_sheet(WorkbookControlGUI *wbcg)
{
    CellEditing &edit = wbcg->edit_line;
    if (wbcg_is_editing(wbcg) && edit.is_changed)
        quadrel_notice_nonmodal(
            wbcg_toplevel(wbcg), &edit.notice, GTK_MESSAGE_WARNING,
            text_printf(_("The sheet into which you were typing was deleted. This was the text:\n\n%s"), text_of(wbcg))
                .c_str());
    wbcg_edit_finish(wbcg, WBC_EDIT_REJECT);
}
