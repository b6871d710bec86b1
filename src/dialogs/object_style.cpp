// The looks of what is drawn on a sheet, and what a label says. The object shows each change at once; unless they are
// accepted, all of them go again.

#include "charts/style_editor.h"
#include "core/command/cmd_object_format.h"
#include "core/sheet/sheet_object.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

namespace
{

struct ObjectStyleDialog : WindowDialog {
    Ref<SheetObject> so;
    Ref<OvgStyle> orig_style; // as it was at first; null once the change is accepted
    OwnedText orig_text;      // null for all but labels
    Connection object_left;   // its sheet
    Connection object_changed;
    bool has_changes = false;

    ~ObjectStyleDialog() override;
    void show_text();
    // The object tells of its new text through "notify", which also marks the dialog as changed.
    void text_changed() { g_object_set(so.get(), "text", quadrel_textview_get_text(text_view()).c_str(), nullptr); }
    GtkTextView *text_view() const { return GTK_TEXT_VIEW(widget("text")); }
    void accept();
};

} // namespace

// Runs however the dialog ends. If `orig_style` is still there, nothing was accepted, and the
// object gets back its old style and, for a label, its old text.
ObjectStyleDialog::~ObjectStyleDialog()
{
    if (!orig_style)
        return;
    g_object_set(so.get(), "style", orig_style.get(), nullptr);
    if (orig_text)
        g_object_set(so.get(), "text", orig_text.get(), nullptr);
}

void ObjectStyleDialog::show_text()
{
    // Not every class of object has this property. Those without it leave `orig_text` null, and
    // the text group stays hidden.
    if (g_object_class_find_property(G_OBJECT_GET_CLASS(so.get()), "text")) {
        char *text;
        g_object_get(so.get(), "text", &text, nullptr);
        // g_object_get() hands out a copy, which is owned from here on.
        orig_text.reset(text);
    }
    set_shown("text_group", orig_text != nullptr);
    if (!orig_text)
        return;
    // The text is set before the signal is connected, so showing it doesn't count as typing.
    quadrel_textview_set_text(text_view(), orig_text.get());
    on<&ObjectStyleDialog::text_changed>(gtk_text_view_get_buffer(text_view()), "changed");
    gtk_widget_grab_focus(widget("text"));
}

void ObjectStyleDialog::accept()
{
    // The object already wears its new look, so the command is given the old one. After a refusal
    // `orig_style` stays, and closing puts the old look back.
    if (!refused(cmd_object_format(wbcg, so.get(), G_OBJECT(orig_style.get()), orig_text.get())))
        orig_style = {};
    close();
}

void dialog_so_styled(WorkbookControlGUI *wbcg, SheetObject *so, OvgStyle *style, OvgStyle *default_style,
                      const char *title)
{
    // Takes over the caller's reference, so it is released on every way out, the early ones
    // included.
    const Ref automatic(default_style);
    g_return_if_fail(IS_SHEET_OBJECT(so) && so->sheet);
    auto *dialog = window_dialog_new<ObjectStyleDialog>(
        wbcg, {"qdl-so-styled-key", "object-style.ui", "object_style", "sect-graphics-drawings"});
    if (!dialog)
        return;
    dialog->ends_with(so->sheet);
    // A share in the object keeps it alive for the destructor, even after it has left its sheet.
    dialog->so = Ref<SheetObject>::share(so);
    // A duplicate, so that changes made to the object's style don't reach the one kept for going
    // back.
    dialog->orig_style = Ref(ovg_style_dup(style));
    dialog->object_left = Connection(so, "unrealized", G_CALLBACK(+[](WindowDialog *dialog) { dialog->close(); }),
                                     dialog, G_CONNECT_SWAPPED);
    gtk_window_set_title(dialog->window(), title);
    GtkWidget *editor = ovg_style_editor(style, automatic.get(), QDL_CMD_CONTEXT(wbcg), nullptr, G_OBJECT(so));
    if (!editor) { // it said why
        dialog->close();
        return;
    }
    gtk_widget_set_no_show_all(editor, true); // it knows which of its parts apply
    gtk_widget_show(editor);
    gtk_box_pack_start(GTK_BOX(dialog->widget("editor")), editor, true, true, 0);
    dialog->show_text();
    dialog->clicked<&ObjectStyleDialog::accept>("ok_button");
    dialog->show();
    // Connected last, so what setting up the dialog does to the object isn't taken for a change by
    // the user.
    dialog->object_changed =
        Connection(so, "notify", G_CALLBACK(+[](ObjectStyleDialog *dialog) { dialog->has_changes = true; }), dialog,
                   G_CONNECT_SWAPPED);
    dialog_guard(dialog->window(), [dialog] { return dialog->has_changes; });
}
