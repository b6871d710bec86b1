/*
 * Offers the ways to paste and turns the chosen buttons into flags for cmd_paste_to_selection. Two
 * tables tie the buttons to their flags, and both the handlers and accept walk them.
 * choices_changed keeps the operations and the link button in step with the choices, while accept
 * and link close the dialog before they paste.
 */
#include "core/command/cmd_paste.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"

namespace
{

struct PasteSpecialDialog : WindowDialog {
    void choices_changed();
    void accept();
    void link();
};

// In the order of the buttons.
const struct {
    const char *button;
    PasteFlags flags;
    bool allows_operation;
} types[] = {{"type_all", PASTE_ALL, true},
             {"type_content", PASTE_CONTENT, true},
             {"type_value", PASTE_AS_VALUE, true},
             {"type_formats", PASTE_FORMATS, false},
             {"type_comments", PASTE_COMMENTS, false}};
// These can be combined with a type, unlike the types themselves, of which chosen_type takes one.
const struct {
    const char *button;
    PasteFlags flags;
} others[] = {{"oper_add", PASTE_OPER_ADD},           {"oper_subtract", PASTE_OPER_SUBTRACT},
              {"oper_multiply", PASTE_OPER_MULTIPLY}, {"oper_divide", PASTE_OPER_DIVIDE},
              {"transpose", PASTE_TRANSPOSE},         {"skip_blanks", PASTE_SKIP_BLANKS}};

} // namespace

// Returns a row of the table itself and not a copy, so that choices_changed can compare addresses
// to see whether it is the first row.
static const auto &chosen_type(const PasteSpecialDialog &dialog)
{
    for (const auto &type : types)
        if (dialog.is_active(type.button))
            return type;
    return types[0];
}

// A link is a formula for each cell: it has no operation and no other choice.
void PasteSpecialDialog::choices_changed()
{
    const auto &type = chosen_type(*this);
    gtk_widget_set_sensitive(widget("operations"), type.allows_operation);
    gtk_widget_set_sensitive(widget("link_button"), &type == types && is_active("oper_none") &&
                                                        !is_active("transpose") && !is_active("skip_blanks"));
}

void PasteSpecialDialog::accept()
{
    const auto &type = chosen_type(*this);
    PasteFlags flags = type.flags;
    // An operation can still be active after its buttons were made insensitive. With formats
    // chosen and oper_add left active, the operation is dropped, but transpose still counts.
    for (const auto &[button, flag] : others)
        if (is_active(button) && (type.allows_operation || !(flag & PASTE_OPER_MASK)))
            flags |= flag;
    // Copied because the paste comes after close, when the dialog's own fields should no longer be
    // used.
    WorkbookControlGUI *window = wbcg;
    return_to_sheet();
    close();
    cmd_paste_to_selection(window, wb_control_cur_sheet_view(window), flags);
}

void PasteSpecialDialog::link()
{
    WorkbookControlGUI *window = wbcg;
    return_to_sheet();
    close();
    cmd_paste_to_selection(window, wb_control_cur_sheet_view(window), PASTE_LINK);
}

void dialog_paste_special(WorkbookControlGUI *wbcg)
{
    auto *dialog = window_dialog_new<PasteSpecialDialog>(
        wbcg, {"qdl-paste-special", "paste-special.ui", "paste_special", nullptr});
    if (!dialog)
        return;
    dialog->ends_with(wbcg_cur_sheet(wbcg));
    for (const auto &type : types)
        dialog->on<&PasteSpecialDialog::choices_changed>(dialog->widget(type.button), "toggled");
    for (const auto &other : others)
        dialog->on<&PasteSpecialDialog::choices_changed>(dialog->widget(other.button), "toggled");
    dialog->clicked<&PasteSpecialDialog::link>("link_button");
    dialog->clicked<&PasteSpecialDialog::accept>("ok_button");
    dialog->show();
    gtk_widget_grab_focus(dialog->widget("type_all"));
}
