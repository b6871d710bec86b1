/*
 * Lets a person set up a control on the sheet: its label, its numbers and the cells it is linked
 * to. dialog_control picks the layout by the control's type, load() fills the fields, and accept()
 * checks the entries before it writes them to the control. The label is the exception: it changes
 * on the control while it is typed, and the destructor puts back old_label, which accept()
 * replaces by the new one.
 */
#include "core/formula/eval_pos.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "objects/control_list.h"
#include "objects/control_number.h"
#include "objects/control_toggle.h"
#include "widgets/expr_entry.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

namespace
{

// What the layouts of the kinds have; null: nothing of that sort.
struct ControlLayout {
    // A function instead of the type itself, as GObject types are registered at run time and the
    // table is set up before that.
    GType (*type)();
    const char *file, *window;
    const char *label_entry;
    std::vector<const char *> links; // the labels of their entries, in the control's order
};

// Holds a reference to the control, so the control outlives the dialog's use of it, even in the
// destructor.
struct ControlDialog : WindowDialog {
    ~ControlDialog() override;

    void load(SheetObject *control, const ControlLayout &kind);
    void add_link(const char *label_id);
    void label_changed();
    void accept();

    bool is_number() const { return object_is_a(so.get(), sheet_widget_adjustment_get_type()); }
    bool is_radio() const { return object_is_a(so.get(), sheet_widget_radio_button_get_type()); }
    GtkSpinButton *spin(const char *id) const { return GTK_SPIN_BUTTON(widget(id)); }

    Ref<SheetObject> so;
    // The state at loading, against which accept() decides whether the workbook has changed.
    ControlAttributes before;
    const char *label_entry = nullptr;
    std::string old_label; // comes back unless the person accepts the new one
    std::vector<QdlExprEntry *> links;
};

} // namespace

// The first layout whose type fits is used, and derived types fit too: slider and spin button
// share the scrollbar's, and the combo box shares the list's. A new kind needs a label entry or at
// least one link, because dialog_control puts the focus on one of them.
static const ControlLayout layouts[] = {
    {sheet_widget_frame_get_type, "so-frame.ui", "so_frame", "entry", {}},
    {sheet_widget_adjustment_get_type, "so-scrollbar.ui", "SO-Scrollbar", nullptr, {"label_linkto"}},
    {sheet_widget_checkbox_get_type, "so-checkbox.ui", "SO-Checkbox", "label_entry", {"label_linkto"}},
    {sheet_widget_radio_button_get_type, "so-radio-button.ui", "SO-RadioButton", "label_entry", {"label_linkto"}},
    {sheet_widget_list_base_get_type, "so-list.ui", "SO-List", nullptr, {"label_content", "label_output"}},
};

ControlDialog::~ControlDialog()
{
    // Runs for every way of closing. The control is null if load() was never reached.
    if (so && label_entry)
        control_set_label(so.get(), old_label.c_str());
}

// ---- Its fields

// Leaving an entry shows how its text was understood.
static void focus_moves(GtkWindow *window, GtkWidget *, ControlDialog *dialog)
{
    // GTK calls this handler before the focus moves, so the window still names the widget that is
    // being left.
    GtkWidget *left = IS_SHEET(dialog->sheet) ? gtk_window_get_focus(window) : nullptr; // it closes with its sheet
    for (QdlExprEntry *entry : dialog->links)
        if (left && gtk_widget_is_ancestor(left, GTK_WIDGET(entry))) {
            ParsePos pos;
            // Parsing is done for its effect on the entry; the expression itself is freed at once.
            OwnedExpr(qdl_expr_entry_parse(entry, parse_pos_init_sheet(&pos, dialog->sheet), nullptr, false,
                                           QDL_EXPR_PARSE_DEFAULT));
        }
}

void ControlDialog::add_link(const char *label_id)
{
    GtkWidget *label = widget(label_id), *entry = qdl_expr_entry_new(wbcg, true);
    QdlExprEntry *gee = QDL_EXPR_ENTRY(entry);
    qdl_expr_entry_set_flags(gee, QDL_EE_SINGLE_RANGE | QDL_EE_ABS_COL | QDL_EE_ABS_ROW | QDL_EE_SHEET_OPTIONAL,
                             QDL_EE_MASK);
    // The number of entries made so far is the index of the control's link, so this has to come
    // before push_back, and the labels in the layout must follow the control's order.
    qdl_expr_entry_load_from_dep(gee, &control_of(so.get())->links[links.size()].dep);
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach_next_to(GTK_GRID(widget("table")), entry, label, GTK_POS_RIGHT, 1, 1);
    GtkWidget *text = GTK_WIDGET(qdl_expr_entry_get_entry(gee));
    gtk_label_set_mnemonic_widget(GTK_LABEL(label), text);
    qdl_setup_label_atk(label, text);
    quadrel_editable_enters(window(), text);
    links.push_back(gee);
}

void ControlDialog::load(SheetObject *control, const ControlLayout &kind)
{
    so = Ref<SheetObject>::share(control);
    // Taken before any field is connected, so that a label typed later shows up as a difference.
    before = control_attributes(control);
    old_label = control_of(control)->label;
    label_entry = kind.label_entry;
    for (const char *label : kind.links)
        add_link(label);
    // These share their layouts.
    if (object_is_a(control, sheet_widget_slider_get_type()))
        gtk_window_set_title(window(), _("Slider"));
    if (object_is_a(control, sheet_widget_spinbutton_get_type()))
        gtk_window_set_title(window(), _("Spin Button"));
    if (object_is_a(control, sheet_widget_combo_get_type()))
        gtk_window_set_title(window(), _("Combo Box"));
    if (is_number()) {
        const ControlNumbers numbers = control_numbers_get(control);
        gtk_spin_button_set_value(spin("spin_min"), numbers.min);
        gtk_spin_button_set_value(spin("spin_max"), numbers.max);
        gtk_spin_button_set_value(spin("spin_increment"), numbers.inc);
        gtk_spin_button_set_value(spin("spin_page"), numbers.page);
    }
    if (is_radio())
        gtk_spin_button_set_value(spin("spin_number"), control_radio_number_get(control));
    // The text is set before the handler is connected, so filling the field does not write to the
    // control.
    if (label_entry) {
        gtk_entry_set_text(GTK_ENTRY(widget(label_entry)), old_label.c_str());
        on<&ControlDialog::label_changed>(widget(label_entry), "changed");
    }
    g_signal_connect(dialog, "set-focus", G_CALLBACK(focus_moves), this);
    clicked<&ControlDialog::accept>("ok_button");
}

void ControlDialog::label_changed()
{
    // The control shows each keystroke at once; nothing is final until accept() has renewed
    // old_label.
    control_set_label(so.get(), text(label_entry));
}

// ---- OK

void ControlDialog::accept()
{
    // All links are parsed before the first one is written, so a refused entry leaves every link
    // as it was.
    std::vector<OwnedExpr> expressions;
    for (QdlExprEntry *entry : links) {
        ParsePos pos;
        expressions.emplace_back(
            qdl_expr_entry_parse(entry, parse_pos_init_sheet(&pos, sheet), nullptr, false, QDL_EXPR_PARSE_DEFAULT));
        // To keep the old link would look as if the new one had been taken.
        if (!expressions.back() && !qdl_expr_entry_is_blank(entry)) {
            field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(entry)),
                           _("This is no cell. Click on one, or write it like B2."));
            return;
        }
    }
    if (is_number()) {
        // The fields are read as whole numbers, though the control stores doubles.
        const auto number = [&](const char *id) { return double(gtk_spin_button_get_value_as_int(spin(id))); };
        // Equal limits are accepted. The check stands before the writing, so neither numbers nor
        // links change when it fails.
        if (number("spin_max") < number("spin_min")) { // nobody could move the control any more
            field_complain(widget("spin_max"), _("The maximum must not be less than the minimum."));
            return;
        }
        control_numbers_set(so.get(),
                            {number("spin_min"), number("spin_max"), number("spin_increment"), number("spin_page")});
    }
    // Gives no text for controls other than radio buttons, so for these the comparison further
    // down finds no difference.
    const auto link = [&] { return is_radio() ? control_link_as_text(&control_of(so.get())->links[0]) : std::nullopt; };
    const auto old_link = link();
    bool is_numbered = false; // by whoever fills the dialog
    if (is_radio()) {
        const int number = gtk_spin_button_get_value_as_int(spin("spin_number"));
        // Compared before the new number is written, as afterwards the two would be equal.
        is_numbered = number != control_radio_number_get(so.get());
        control_radio_number_set(so.get(), number);
    }
    // The expressions were collected in the order of the entries, which is that of the control's
    // links.
    for (size_t i = 0; i < expressions.size(); ++i)
        control_link_choose(&control_of(so.get())->links[i], expressions[i].get()); // null where the entry is empty
    // A radio button moved to another link, say from B2 to C2, may meet others there with its
    // number. A number that the person has just typed is kept as it is.
    if (so->sheet && !is_numbered && link() != old_link)
        control_radio_number_keep_apart(so.get());
    // From here on the destructor puts back the accepted label, so this must come before close().
    old_label = control_of(so.get())->label;
    // OK without any difference does not mark the workbook as changed, and a control that is on no
    // sheet has none to mark.
    if (so->sheet && control_attributes(so.get()) != before)
        workbook_set_dirty(so->sheet->workbook, true);
    close();
}

void dialog_control(WorkbookControlGUI *wbcg, SheetObject *so)
{
    for (const ControlLayout &kind : layouts) {
        // A control that fits no layout opens no dialog.
        if (!object_is_a(so, kind.type()))
            continue;
        auto *dialog = window_dialog_new<ControlDialog>(
            wbcg, {"sheet-object-config-dialog", kind.file, kind.window, "sect-graphics-drawings"});
        if (!dialog)
            return;
        dialog->ends_with(so->sheet);
        dialog->load(so, kind);
        dialog->show();
        dialog_guard_fields(dialog->window());
        // The kinds without a label entry have at least one link, so front() has something to
        // return.
        if (kind.label_entry)
            focus_on_entry(GTK_ENTRY(dialog->widget(kind.label_entry)));
        else
            qdl_expr_entry_grab_focus(dialog->links.front(), true);
        return;
    }
}
