/*
 * Fills the protection page and applies its choices in two ways. The locked and hidden flags are
 * cell style and go to the result at once, while the switch for protection is kept in the state
 * until fmt_dialog_apply_protection writes it to the workbook view.
 */
#include "core/workbook/workbook_view.h"
#include "dialogs/cell_format.h"

// A flag of the cells.
template <bool (*get)(const QdlStyle *), void (*set)(QdlStyle *, bool)>
static void fill_flag(CellFormatState *state, const char *id, MStyleElementType element)
{
    // The lambda captures nothing, so the plus sign can make it the plain function pointer that
    // G_CALLBACK needs; get and set come in as template arguments.
    constexpr auto toggled = +[](GtkToggleButton *button, CellFormatState *state) {
        if (!state->enable_edit)
            return;
        set(state->result.get(), gtk_toggle_button_get_active(button));
        fmt_dialog_changed(state);
    };
    // Ticked before the handler is connected, so that showing the flag is not taken for a click.
    state->show_tick(id, element, get);
    g_signal_connect(state->widget(id), "toggled", G_CALLBACK(toggled), state);
}

static void sheet_protection_toggled(GtkToggleButton *button, CellFormatState *state)
{
    if (!state->enable_edit)
        return;
    state->protection = {true, bool(gtk_toggle_button_get_active(button))};
    fmt_dialog_changed(state);
}

void fmt_dialog_init_protection_page(CellFormatState *state)
{
    fill_flag<mstyle_get_content_locked, mstyle_set_content_locked>(state, "protection_locked", MSTYLE_CONTENT_LOCKED);
    fill_flag<mstyle_get_content_hidden, mstyle_set_content_hidden>(state, "protection_hidden", MSTYLE_CONTENT_HIDDEN);
    state->set_active("protection_sheet_protected", wb_view_is_protected(state->wbcg->wb_view, false));
    g_signal_connect(state->widget("protection_sheet_protected"), "toggled", G_CALLBACK(sheet_protection_toggled),
                     state);
}

// It belongs to the view, not to the document: it is no command.
void fmt_dialog_apply_protection(CellFormatState *state)
{
    // Taking the mark away while reading it makes a second call without a new click do nothing.
    if (!std::exchange(state->protection.is_pending, false))
        return;
    WorkbookView *wbv = state->wbcg->wb_view;
    wbv->is_protected = state->protection.is_protected;
    wb_view_prefs_update(wbv);
}
