#include "gui/workbook_control_gui.h"

#include "core/io/cmd_context.h"
#include "core/io/error_info.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "gui/closing.h"
#include "gui/sheet_control_gui.h"
#include "gui/sheet_tabs.h"
#include "gui/status_area.h"
#include "gui/x_selection.h"

#include <glib/gi18n-lib.h>

GType (*wbcg_window_type)();
std::string x_geometry;
WindowDialogs window_dialogs;

GtkWindow *wbcg_toplevel(const WorkbookControlGUI *wbcg)
{
    return reinterpret_cast<GtkWindow *>(wbcg->toplevel);
}

Sheet *wbcg_cur_sheet(const WorkbookControlGUI *wbcg)
{
    return wb_control_cur_sheet(wbcg);
}

SheetControlGUI *wbcg_cur_scg(const WorkbookControlGUI *wbcg)
{
    SheetControlGUI *scg = nullptr;
    if (wbcg->wb_view)
        wbcg_sheet_to_page_index(wbcg, wbcg_cur_sheet(wbcg), &scg);
    return scg;
}

Sheet *wbcg_focus_cur_scg(WorkbookControlGUI *wbcg)
{
    if (!wbcg->notebook)
        return nullptr;
    SheetControlGUI *scg = wbcg_page_scg(wbcg, gtk_notebook_get_current_page(GTK_NOTEBOOK(wbcg->notebook)));
    g_return_val_if_fail(scg != nullptr, nullptr);
    scg_take_focus(scg);
    return scg->sheet;
}

bool wbcg_ui_update_begin(WorkbookControlGUI *wbcg)
{
    return !std::exchange(wbcg->updating_ui, true);
}

void wbcg_ui_update_end(WorkbookControlGUI *wbcg)
{
    g_return_if_fail(wbcg->updating_ui);
    wbcg->updating_ui = false;
}

// ---- Messages

static void show_message(void *control, const char *text)
{
    GtkWidget *dialog = gtk_message_dialog_new(wbcg_toplevel(WORKBOOK_CONTROL_GUI(control)), GTK_DIALOG_MODAL, GTK_MESSAGE_ERROR,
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

// ---- The class

// The workbook ends and takes its windows along.
static void workbook_control_gui_end(WorkbookControlGUI *wbcg)
{
    if (!wbcg->toplevel)
        return;
    g_signal_handlers_disconnect_by_data(wbcg->toplevel, wbcg);
    g_signal_handlers_disconnect_by_data(wbcg->notebook, wbcg);
    gtk_widget_destroy(wbcg->toplevel);
}

static void workbook_control_gui_fill(WorkbookControlGUIClass *klass)
{
    klass->update_title = [](WorkbookControl *wbc, const char *title) {
        gtk_window_set_title(wbcg_toplevel(WORKBOOK_CONTROL_GUI(wbc)), title);
    };
    klass->edit_line_set = [](WorkbookControl *wbc, const char *text) {
        if (!wbc->editing) // what is being typed stays, whatever happens in other windows
            gtk_entry_set_text(wbcg_get_entry(WORKBOOK_CONTROL_GUI(wbc)), text ? text : "");
    };
    klass->selection_descr_set = [](WorkbookControl *wbc, const char *text) {
        gtk_entry_set_text(GTK_ENTRY(WORKBOOK_CONTROL_GUI(wbc)->selection_descriptor), text);
    };
    klass->auto_expr_value = wbcg_auto_expr_value;
    klass->claim_selection = [](WorkbookControl *wbc) { return x_claim_clipboard(WORKBOOK_CONTROL_GUI(wbc)); };
    klass->paste_from_selection = [](WorkbookControl *wbc, const PasteTarget *pt) {
        x_request_clipboard(WORKBOOK_CONTROL_GUI(wbc), pt);
    };
    sheet_tabs_fill(klass);
}

GType workbook_control_gui_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<WorkbookControlGUI, WorkbookControlGUIFields, WorkbookControlGUIClass>(
            "WorkbookControlGUI", workbook_control_get_type(), workbook_control_gui_fill, workbook_control_gui_end);
        object_class_implement<QdlCmdContextIface>(made, qdl_cmd_context_get_type(), [](QdlCmdContextIface *iface) {
            iface->set_sensitive = [](QdlCmdContext *cc, bool sensitive) {
                gtk_widget_set_sensitive(WORKBOOK_CONTROL_GUI(cc)->toplevel, sensitive);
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

// ---- The window

static void window_destroyed(GtkWidget *, WorkbookControlGUI *wbcg)
{
    WorkbookView *wbv = wbcg->wb_view;
    wbcg->toplevel = wbcg->notebook = nullptr;
    Workbook *wb = wbv->wb;
    const bool is_last = wb->wb_views.size() == 1 && wbv->controls.size() == 1;
    wb_view_detach_control(wbcg);
    g_object_unref(wbcg);
    if (is_last)
        workbook_unref(wb);
}

void wbcg_set_toplevel(WorkbookControlGUI *wbcg, GtkWidget *window)
{
    g_return_if_fail(wbcg->toplevel == nullptr);
    wbcg->toplevel = window;
    static constexpr auto close = +[](GtkWidget *, GdkEvent *, WorkbookControlGUI *wbcg) -> gboolean {
        return wbcg_close_control(wbcg);
    };
    g_signal_connect_after(window, "delete-event", G_CALLBACK(close), wbcg);
    g_signal_connect(window, "destroy", G_CALLBACK(window_destroyed), wbcg);
}

WorkbookControlGUI *workbook_control_gui_new(WorkbookView *optional_view, Workbook *optional_wb)
{
    const GType type = wbcg_window_type ? wbcg_window_type() : workbook_control_gui_get_type();
    auto *wbcg = static_cast<WorkbookControlGUI *>(g_object_new(type, nullptr));
    if (!wbcg->toplevel) // no class made one
        wbcg_set_toplevel(wbcg, gtk_window_new(GTK_WINDOW_TOPLEVEL));
    wbcg->table = gtk_grid_new();
    wbcg->selection_descriptor = gtk_entry_new();
    wbcg_edit_ctor(wbcg);
    GtkWidget *edit_area = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
    gtk_box_pack_start(GTK_BOX(edit_area), wbcg->selection_descriptor, false, false, 0);
    gtk_box_pack_start(GTK_BOX(edit_area), GTK_WIDGET(static_cast<GtkBox *>(wbcg->edit_line.entry)), true, true, 0);
    gtk_grid_attach(GTK_GRID(wbcg->table), edit_area, 0, 0, 1, 1);
    wbcg_create_status_area(wbcg);
    gtk_grid_attach(GTK_GRID(wbcg->table), wbcg->auto_expr_label, 0, 2, 1, 1);
    gtk_container_add(GTK_CONTAINER(wbcg->toplevel), wbcg->table);

    wb_control_set_view(wbcg, optional_view, optional_wb);
    Sheet *current = wb_control_cur_sheet(wbcg);
    wb_control_init_state(wbcg);
    gtk_window_set_default_size(wbcg_toplevel(wbcg), 800, 500);
    gtk_widget_show_all(wbcg->toplevel);
    if (const std::string geometry = std::exchange(x_geometry, ""); !geometry.empty())
        gtk_window_parse_geometry(wbcg_toplevel(wbcg), geometry.c_str());
    wb_control_sheet_focus(wbcg, current);
    sheet_update(current);
    wb_view_edit_line_set(wbcg->wb_view, wbcg);
    wbcg_focus_cur_scg(wbcg);
    return wbcg;
}
