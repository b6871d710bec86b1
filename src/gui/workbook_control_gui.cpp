#include "gui/workbook_control_gui.h"

#include "core/base/text.h"
#include "core/command/cmd_cell.h"
#include "core/command/paste.h"
#include "core/io/open_save.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet_update.h"
#include "core/style/rendered_value.h"
#include "core/workbook/selection.h"
#include "core/workbook/session.h"
#include "gui/x_selection.h"
#include "office/uri.h"

#include <gdk/gdkkeysyms.h>
#include <glib/gi18n-lib.h>

#include <algorithm>

static WorkbookControlGUI *window_of(void *control)
{
    return static_cast<WorkbookControlGUI *>(static_cast<GObject *>(control));
}

static GtkWindow *toplevel_of(void *control)
{
    return GTK_WINDOW(window_of(control)->toplevel);
}

// ---- Pages

static SheetControlGUI *current_grid(WorkbookControlGUI *wbcg)
{
    const int page = gtk_notebook_get_current_page(GTK_NOTEBOOK(wbcg->pages));
    return page < 0 ? nullptr : wbcg->grids[size_t(page)].get();
}

static int page_of(const WorkbookControlGUI *wbcg, const Sheet *sheet)
{
    const auto found =
        std::find_if(wbcg->grids.begin(), wbcg->grids.end(), [&](const auto &g) { return g->sheet == sheet; });
    return found == wbcg->grids.end() ? -1 : int(found - wbcg->grids.begin());
}

static void sheet_add(WorkbookControl *wbc, SheetView *sv)
{
    WorkbookControlGUI *wbcg = window_of(wbc);
    const Ref grid(sheet_control_gui_new(sv, wbc));
    size_t page = 0; // hidden sheets have none
    while (page < wbcg->grids.size() && wbcg->grids[page]->sheet->index_in_wb < sv->sheet->index_in_wb)
        ++page;
    wbcg->grids.insert(wbcg->grids.begin() + ptrdiff_t(page), grid);
    gtk_widget_show_all(grid->toplevel.get());
    gtk_notebook_insert_page(GTK_NOTEBOOK(wbcg->pages), grid->toplevel.get(),
                             gtk_label_new(sv->sheet->name_unquoted.c_str()), int(page));
}

static void remove_page(WorkbookControlGUI *wbcg, int page)
{
    if (page < 0)
        return;
    const Ref grid = wbcg->grids[size_t(page)];
    wbcg->grids.erase(wbcg->grids.begin() + page);
    gtk_notebook_remove_page(GTK_NOTEBOOK(wbcg->pages), page);
}

static void sheet_focus(WorkbookControl *wbc, Sheet *sheet)
{
    if (const int page = page_of(window_of(wbc), sheet); page >= 0)
        gtk_notebook_set_current_page(GTK_NOTEBOOK(window_of(wbc)->pages), page);
}

static void sheet_rename(WorkbookControl *wbc, Sheet *sheet)
{
    WorkbookControlGUI *wbcg = window_of(wbc);
    if (const int page = page_of(wbcg, sheet); page >= 0)
        gtk_notebook_set_tab_label_text(GTK_NOTEBOOK(wbcg->pages), wbcg->grids[size_t(page)]->toplevel.get(),
                                        sheet->name_unquoted.c_str());
}

static void sheet_move(WorkbookControl *wbc, Sheet *sheet, int)
{
    WorkbookControlGUI *wbcg = window_of(wbc);
    const int from = page_of(wbcg, sheet);
    if (from < 0)
        return;
    const Ref grid = wbcg->grids[size_t(from)];
    std::stable_sort(wbcg->grids.begin(), wbcg->grids.end(),
                     [](const auto &a, const auto &b) { return a->sheet->index_in_wb < b->sheet->index_in_wb; });
    gtk_notebook_reorder_child(GTK_NOTEBOOK(wbcg->pages), grid->toplevel.get(), page_of(wbcg, sheet));
}

static void page_switched(GtkNotebook *, GtkWidget *, guint page, WorkbookControlGUI *wbcg)
{
    if (page < wbcg->grids.size())
        wb_view_sheet_focus(wbcg->wb_view, wbcg->grids[page]->sheet);
}

// ---- Messages

static void show_message(void *control, const char *text)
{
    GtkWidget *dialog = gtk_message_dialog_new(toplevel_of(control), GTK_DIALOG_MODAL, GTK_MESSAGE_ERROR,
                                               GTK_BUTTONS_CLOSE, "%s", text);
    gtk_dialog_run(GTK_DIALOG(dialog));
    gtk_widget_destroy(dialog);
}

static void append_error(const ErrorInfo *error, int depth, std::string &text)
{
    if (error->msg)
        text += (text.empty() ? "" : "\n") + std::string(size_t(depth) * 2, ' ') + *error->msg;
    for (const OwnedError &detail : error->details)
        append_error(detail.get(), depth + (error->msg ? 1 : 0), text);
}

// ---- The control

// The workbook ends and takes its windows along.
static void workbook_control_gui_end(WorkbookControlGUI *wbcg)
{
    if (!wbcg->toplevel)
        return;
    g_signal_handlers_disconnect_by_data(wbcg->toplevel, wbcg);
    g_signal_handlers_disconnect_by_data(wbcg->pages, wbcg);
    wbcg->grids.clear();
    gtk_widget_destroy(wbcg->toplevel);
}

static void workbook_control_gui_fill(WorkbookControlGUIClass *klass)
{
    klass->update_title = [](WorkbookControl *wbc, const char *title) {
        if (window_of(wbc)->toplevel)
            gtk_window_set_title(toplevel_of(wbc), title);
    };
    klass->edit_line_set = [](WorkbookControl *wbc, const char *text) {
        gtk_entry_set_text(GTK_ENTRY(window_of(wbc)->edit_line), text ? text : "");
        gtk_editable_select_region(GTK_EDITABLE(window_of(wbc)->edit_line), 0, -1);
    };
    klass->selection_descr_set = [](WorkbookControl *wbc, const char *text) {
        gtk_label_set_text(GTK_LABEL(window_of(wbc)->place), text);
    };
    klass->auto_expr_value = [](WorkbookControl *wbc) {
        gtk_label_set_text(GTK_LABEL(window_of(wbc)->sum),
                           wbc->wb_view->auto_expr_value_as_string.value_or("").c_str());
    };
    klass->claim_selection = [](WorkbookControl *wbc) { return x_claim_clipboard(window_of(wbc)); };
    klass->paste_from_selection = [](WorkbookControl *wbc, const PasteTarget *pt) {
        x_request_clipboard(window_of(wbc), pt);
    };
    klass->sheet_add = sheet_add;
    klass->sheet_remove = [](WorkbookControl *wbc, Sheet *sheet) {
        remove_page(window_of(wbc), page_of(window_of(wbc), sheet));
    };
    klass->sheet_remove_all = [](WorkbookControl *wbc) {
        while (!window_of(wbc)->grids.empty())
            remove_page(window_of(wbc), 0);
    };
    klass->sheet_focus = sheet_focus;
    klass->sheet_rename = sheet_rename;
    klass->sheet_move = sheet_move;
}

static GType workbook_control_gui_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<WorkbookControlGUI, WorkbookControlGUIFields, WorkbookControlGUIClass>(
            "WorkbookControlGUI", workbook_control_get_type(), workbook_control_gui_fill, workbook_control_gui_end);
        object_class_implement<QdlCmdContextIface>(made, qdl_cmd_context_get_type(), [](QdlCmdContextIface *iface) {
            iface->set_sensitive = [](QdlCmdContext *cc, bool sensitive) {
                gtk_widget_set_sensitive(window_of(cc)->toplevel, sensitive);
            };
            iface->error = [](QdlCmdContext *cc, const GError *err) { show_message(cc, err->message); };
            iface->error_info = [](QdlCmdContext *cc, const ErrorInfo *error) {
                std::string text;
                append_error(error, 0, text);
                show_message(cc, text.c_str());
            };
        });
        return made;
    }();
    return type;
}

// ---- Saving and closing

bool gui_file_save(WorkbookControlGUI *wbcg)
{
    WorkbookView *wbv = wbcg->wb_view;
    const Workbook *wb = wbv->wb;
    if (wb->file_format_level == FILE_FL_AUTO)
        return wb_view_save(wbv, QDL_CMD_CONTEXT(wbcg));
    GtkWidget *chooser =
        gtk_file_chooser_dialog_new(_("Save the workbook"), toplevel_of(wbcg), GTK_FILE_CHOOSER_ACTION_SAVE,
                                    _("_Cancel"), GTK_RESPONSE_CANCEL, _("_Save"), GTK_RESPONSE_ACCEPT, nullptr);
    gtk_file_chooser_set_do_overwrite_confirmation(GTK_FILE_CHOOSER(chooser), true);
    if (const auto name = ov_basename_from_uri(workbook_get_uri(wb)))
        gtk_file_chooser_set_current_name(GTK_FILE_CHOOSER(chooser), name->c_str());
    const bool accepted = gtk_dialog_run(GTK_DIALOG(chooser)) == GTK_RESPONSE_ACCEPT;
    const OwnedText uri(gtk_file_chooser_get_uri(GTK_FILE_CHOOSER(chooser)));
    gtk_widget_destroy(chooser);
    return accepted && uri && wb_view_save_as(wbv, qdl_file_saver_get_default(), uri.get(), QDL_CMD_CONTEXT(wbcg));
}

// Asks what to do with unsaved changes. `buttons` are texts with their responses, the default last.
static int ask(WorkbookControlGUI *wbcg, const char *question, const char *explanation,
               const std::vector<std::pair<const char *, int>> &buttons)
{
    GtkWidget *dialog =
        gtk_message_dialog_new(toplevel_of(wbcg), GtkDialogFlags(GTK_DIALOG_MODAL | GTK_DIALOG_DESTROY_WITH_PARENT),
                               GTK_MESSAGE_WARNING, GTK_BUTTONS_NONE, "%s", question);
    gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(dialog), "%s", explanation);
    for (const auto &[text, response] : buttons)
        gtk_dialog_add_button(GTK_DIALOG(dialog), text, response);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), buttons.back().second);
    const int answer = gtk_dialog_run(GTK_DIALOG(dialog));
    gtk_widget_destroy(dialog);
    return answer;
}

static gboolean close_requested(GtkWidget *, GdkEvent *, WorkbookControlGUI *wbcg)
{
    Workbook *wb = wbcg->wb_view->wb;
    if (!workbook_is_dirty(wb) || wb->wb_views.size() > 1 || wbcg->wb_view->controls.size() > 1)
        return false;
    const auto name = ov_basename_from_uri(workbook_get_uri(wb));
    const std::string question =
        text_printf(_("Save changes to workbook '%s' before closing?"), name ? name->c_str() : workbook_get_uri(wb));
    switch (ask(
        wbcg, question.c_str(), _("If you do not save, changes may be discarded."),
        {{_("Discard"), GTK_RESPONSE_NO}, {_("Don't close"), GTK_RESPONSE_CANCEL}, {_("_Save"), GTK_RESPONSE_YES}})) {
    case GTK_RESPONSE_YES:
        return !gui_file_save(wbcg);
    case GTK_RESPONSE_NO:
        return false;
    default:
        return true;
    }
}

static void closed(GtkWidget *, WorkbookControlGUI *wbcg)
{
    WorkbookView *wbv = wbcg->wb_view;
    g_signal_handlers_disconnect_by_data(wbcg->pages, wbcg);
    wbcg->grids.clear();
    wbcg->toplevel = nullptr;
    Workbook *wb = wbv->wb;
    const bool is_last = wb->wb_views.size() == 1 && wbv->controls.size() == 1;
    wb_view_detach_control(wbcg);
    g_object_unref(wbcg);
    if (is_last)
        workbook_unref(wb);
}

// ---- Keys

static void move_cursor(WorkbookControlGUI *wbcg, int cols, int rows)
{
    SheetControlGUI *grid = current_grid(wbcg);
    const CellPos pos = grid->view->edit_pos;
    scg_cursor_move_to(grid, pos.col + cols, pos.row + rows);
}

static void accept_text(WorkbookControlGUI *wbcg)
{
    const SheetControlGUI *grid = current_grid(wbcg);
    const CellPos pos = grid->view->edit_pos;
    cmd_set_text(wbcg, grid->sheet, &pos, gtk_entry_get_text(GTK_ENTRY(wbcg->edit_line)), nullptr);
    move_cursor(wbcg, 0, 1);
}

// Whether the edit line holds something else than the cell: then Copy and Paste are about its text.
static bool is_typing(WorkbookControlGUI *wbcg)
{
    const SheetControlGUI *grid = current_grid(wbcg);
    const CellPos pos = grid->view->edit_pos;
    const Cell *cell = sheet_cell_get(grid->sheet, pos.col, pos.row);
    return (cell ? cell_get_entered_text(cell) : "") != gtk_entry_get_text(GTK_ENTRY(wbcg->edit_line));
}

static gboolean key_pressed(GtkWidget *, GdkEventKey *event, WorkbookControlGUI *wbcg)
{
    if (event->state & GDK_CONTROL_MASK) {
        const Workbook *wb = wb_control_workbook(wbcg);
        switch (event->keyval) {
        case GDK_KEY_z:
            if (!wb->undo_commands.empty())
                command_undo(wbcg);
            return true;
        case GDK_KEY_y:
            if (!wb->redo_commands.empty())
                command_redo(wbcg);
            return true;
        case GDK_KEY_s:
            gui_file_save(wbcg);
            return true;
        case GDK_KEY_c:
            return !is_typing(wbcg) && sv_selection_copy(wb_control_cur_sheet_view(wbcg), wbcg);
        case GDK_KEY_x:
            return !is_typing(wbcg) && sv_selection_cut(wb_control_cur_sheet_view(wbcg), wbcg);
        case GDK_KEY_v:
            if (is_typing(wbcg))
                return false;
            cmd_paste_to_selection(wbcg, wb_control_cur_sheet_view(wbcg), PASTE_ALL);
            return true;
        case GDK_KEY_Page_Up:
            gtk_notebook_prev_page(GTK_NOTEBOOK(wbcg->pages));
            return true;
        case GDK_KEY_Page_Down:
            gtk_notebook_next_page(GTK_NOTEBOOK(wbcg->pages));
            return true;
        }
        return false;
    }
    switch (event->keyval) {
    case GDK_KEY_Up:
        move_cursor(wbcg, 0, -1);
        return true;
    case GDK_KEY_Down:
        move_cursor(wbcg, 0, 1);
        return true;
    case GDK_KEY_Tab:
        move_cursor(wbcg, 1, 0);
        return true;
    case GDK_KEY_ISO_Left_Tab:
        move_cursor(wbcg, -1, 0);
        return true;
    case GDK_KEY_Escape:
        wb_view_edit_line_set(wbcg->wb_view, wbcg);
        return true;
    }
    return false;
}

// ---- The window

std::string x_geometry;

WorkbookControlGUI *workbook_control_gui_new(WorkbookView *optional_view, Workbook *optional_wb)
{
    auto *wbcg = static_cast<WorkbookControlGUI *>(g_object_new(workbook_control_gui_get_type(), nullptr));
    wbcg->toplevel = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    wbcg->place = gtk_label_new(nullptr);
    wbcg->edit_line = gtk_entry_new();
    wbcg->pages = gtk_notebook_new();
    wbcg->sum = gtk_label_new(nullptr);
    gtk_window_set_default_size(toplevel_of(wbcg), 800, 500);
    gtk_label_set_width_chars(GTK_LABEL(wbcg->place), 12);
    gtk_widget_set_hexpand(wbcg->edit_line, true);
    gtk_widget_set_vexpand(wbcg->pages, true);
    gtk_widget_set_halign(wbcg->sum, GTK_ALIGN_END);
    gtk_notebook_set_tab_pos(GTK_NOTEBOOK(wbcg->pages), GTK_POS_BOTTOM);
    gtk_notebook_set_scrollable(GTK_NOTEBOOK(wbcg->pages), true);
    GtkWidget *grid = gtk_grid_new();
    gtk_grid_attach(GTK_GRID(grid), wbcg->place, 0, 0, 1, 1);
    gtk_grid_attach(GTK_GRID(grid), wbcg->edit_line, 1, 0, 1, 1);
    gtk_grid_attach(GTK_GRID(grid), wbcg->pages, 0, 1, 2, 1);
    gtk_grid_attach(GTK_GRID(grid), wbcg->sum, 0, 2, 2, 1);
    gtk_container_add(GTK_CONTAINER(wbcg->toplevel), grid);

    wb_control_set_view(wbcg, optional_view, optional_wb);
    Sheet *current = wb_control_cur_sheet(wbcg);
    wb_control_init_state(wbcg);
    g_signal_connect(wbcg->pages, "switch-page", G_CALLBACK(page_switched), wbcg);
    g_signal_connect_swapped(wbcg->edit_line, "activate", G_CALLBACK(accept_text), wbcg);
    g_signal_connect(wbcg->toplevel, "key-press-event", G_CALLBACK(key_pressed), wbcg);
    g_signal_connect(wbcg->toplevel, "delete-event", G_CALLBACK(close_requested), wbcg);
    g_signal_connect(wbcg->toplevel, "destroy", G_CALLBACK(closed), wbcg);
    gtk_widget_show_all(wbcg->toplevel);
    if (const std::string geometry = std::exchange(x_geometry, ""); !geometry.empty())
        gtk_window_parse_geometry(toplevel_of(wbcg), geometry.c_str());
    sheet_focus(wbcg, current);
    sheet_update(current);
    wb_view_edit_line_set(wbcg->wb_view, wbcg);
    gtk_widget_grab_focus(wbcg->edit_line);
    return wbcg;
}

// ---- The desktop's session

static SessionAnswer ask_at_logout(WorkbookControl *wbc, const char *question, const char *explanation, bool offer_none)
{
    std::vector<std::pair<const char *, int>> buttons = {{_("Do not save any"), SESSION_DO_NOT_SAVE_ANY},
                                                         {_("Do not save"), SESSION_DO_NOT_SAVE},
                                                         {_("Do not log out"), SESSION_DO_NOT_LOG_OUT},
                                                         {_("_Save"), SESSION_SAVE}};
    if (!offer_none)
        buttons.erase(buttons.begin());
    gtk_window_stick(toplevel_of(wbc)); // the question must be seen on every desktop
    const int answer = ask(window_of(wbc), question, explanation, buttons);
    gtk_window_unstick(toplevel_of(wbc));
    return answer < 0 ? SESSION_DO_NOT_LOG_OUT : SessionAnswer(answer);
}

void workbook_control_gui_init()
{
    qdl_session_set_windows({
        [](const WorkbookControl *wbc) { return object_is_a(wbc, workbook_control_gui_get_type()); },
        [](WorkbookControl *wbc) { wb_view_edit_line_set(wbc->wb_view, wbc); },
        ask_at_logout,
        [](WorkbookControl *wbc) { return gui_file_save(window_of(wbc)); },
    });
}
