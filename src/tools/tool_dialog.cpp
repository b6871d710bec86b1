#include "tools/tool_dialog.h"

#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

static QdlExprEntry *add_entry(ToolDialogState *state, const char *label_id, QdlExprEntryFlags flags)
{
    GtkWidget *label = layout_widget(state->layout.get(), label_id);
    if (!label)
        return nullptr;
    GtkWidget *entry = qdl_expr_entry_new(state->wbcg, true);
    QdlExprEntry *gee = QDL_EXPR_ENTRY(entry);
    qdl_expr_entry_set_flags(gee, flags, QDL_EE_MASK);
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach_next_to(GTK_GRID(gtk_widget_get_parent(label)), entry, label, GTK_POS_RIGHT, 1, 1);
    GtkWidget *text = GTK_WIDGET(qdl_expr_entry_get_entry(gee));
    gtk_label_set_mnemonic_widget(GTK_LABEL(label), text);
    qdl_setup_label_atk(label, text);
    quadrel_editable_enters(state->window(), text);
    g_signal_connect_data(gee, "changed", G_CALLBACK(+[](ToolDialogState *state) { state->update_sensitivity(); }), state,
                          nullptr, GConnectFlags(G_CONNECT_AFTER | G_CONNECT_SWAPPED));
    return gee;
}

static QdlDao *add_output(ToolDialogState *state)
{
    GtkWidget *box = layout_widget(state->layout.get(), "dao");
    if (!box)
        return nullptr;
    GtkWidget *panel = qdl_dao_new(state->wbcg, nullptr);
    gtk_box_pack_start(GTK_BOX(box), panel, true, true, 0);
    g_signal_connect_data(panel, "readiness-changed", G_CALLBACK(+[](ToolDialogState *state) { state->update_sensitivity(); }),
                          state, nullptr, GConnectFlags(G_CONNECT_AFTER | G_CONNECT_SWAPPED));
    quadrel_editable_enters(state->window(), panel);
    return QDL_DAO(panel);
}

bool dialog_tool_init(ToolDialogState *state, WorkbookControlGUI *wbcg, Sheet *sheet, const WindowDialogKind &kind,
                      QdlExprEntryFlags flags)
{
    if (!window_dialog_load(state, wbcg, kind))
        return false;
    state->ends_with(sheet);
    state->input_entry = add_entry(state, "var1-label", flags);
    state->input_entry_2 = add_entry(state, "var2-label", QDL_EE_SINGLE_RANGE);
    state->gdao = add_output(state);
    state->clicked<&ToolDialogState::run>("ok_button");
    if (layout_widget(state->layout.get(), "apply_button"))
        state->clicked<&ToolDialogState::apply>("apply_button");
    return true;
}

// ---- What is missing

const char *ToolDialogState::input_obstacle() const
{
    return input().empty() ? _("The input range is invalid.") : nullptr;
}

const char *ToolDialogState::output_obstacle() const
{
    return gdao && !qdl_dao_is_ready(gdao) ? _("The output specification is invalid.") : nullptr;
}

const char *ToolDialogState::obstacle()
{
    const char *text = input_obstacle();
    return text ? text : output_obstacle();
}

void ToolDialogState::update_sensitivity()
{
    const char *text = obstacle();
    gtk_label_set_text(GTK_LABEL(widget("warnings")), text ? text : "");
    for (const char *id : {"ok_button", "apply_button"})
        if (GtkWidget *button = layout_widget(layout.get(), id))
            gtk_widget_set_sensitive(button, !text);
}

// ---- Reading and running

int ToolDialogState::grouped_by() const
{
    return quadrel_glade_group_value(layout.get(), {"grouped_by_row", "grouped_by_col", "grouped_by_area"});
}

std::shared_ptr<AnalysisOutput> ToolDialogState::parse_output() const
{
    auto dao = std::make_shared<AnalysisOutput>();
    if (gdao)
        qdl_dao_get_data(gdao, dao.get());
    if (dao->kind == DAO_IN_PLACE)
        if (const OwnedValue range{qdl_expr_entry_parse_as_value(input_entry, sheet)})
            dao_load_from_value(dao.get(), range.get());
    return dao;
}

bool ToolDialogState::run_engine(const std::shared_ptr<void> &specs, AnalysisEngine engine)
{
    const std::shared_ptr<AnalysisOutput> dao = parse_output();
    if (cmd_analysis_tool(wbcg, dao, specs, engine) && !dao->done)
        return true;
    if (!stays_open)
        close();
    return false;
}

void ToolDialogState::apply()
{
    stays_open = true;
    run();
    stays_open = false;
}

void ToolDialogState::error_in_entry(QdlExprEntry *entry, const char *text) const
{
    field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(entry)), text);
    qdl_expr_entry_grab_focus(entry, true);
}

// ---- What is selected

void ToolDialogState::tool_load_selection(bool allow_multiple)
{
    SheetView *sv = wb_control_cur_sheet_view(wbcg);
    if (const Range *first = selection_first_range(sv, nullptr, nullptr)) {
        if (allow_multiple)
            qdl_expr_entry_load_from_text(input_entry, selection_to_string(sv, true).c_str());
        else
            qdl_expr_entry_load_from_range(input_entry, sheet, first);
        if (gdao)
            qdl_dao_load_range(gdao, first);
    }
    update_sensitivity();
    show();
    qdl_expr_entry_grab_focus(input_entry, false);
}

void ToolDialogState::dialog_tool_preset_to_range()
{
    g_return_if_fail(gdao != nullptr);
    if (const Range *first = selection_first_range(wb_control_cur_sheet_view(wbcg), nullptr, nullptr))
        qdl_dao_load_range(gdao, first);
    qdl_dao_focus_output_range(gdao);
    if (GtkWidget *notebook = layout_widget(layout.get(), "notebook1"))
        gtk_notebook_set_current_page(GTK_NOTEBOOK(notebook), 0);
}
