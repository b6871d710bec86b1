/*
 * Shows and changes the settings of a workbook and its view: the flags in view_flags, how it
 * recalculates and when iteration stops. dialog_workbook_attr fills the fields before it connects
 * their signals; read() takes them back, for Apply and OK alike. The numbers applied last are kept
 * in the record, so that a field that can't be read gets its old number again.
 */
#include "base/text.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

static int last_page = 0; // which was open when the dialog was closed

namespace
{

struct WorkbookAttributes : WindowDialog {
    int max_iterations = 0; // as applied last
    double tolerance = 0;

    ~WorkbookAttributes() override
    {
        // A record whose loading was refused has no layout, and widget() would end the program.
        if (dialog) // it was opened
            last_page = gtk_notebook_get_current_page(GTK_NOTEBOOK(widget("notebook")));
    }
    void iteration_toggled() { gtk_widget_set_sensitive(widget("iteration_table"), is_active("iteration_enabled")); }
    void apply() { (void)read(); }
    void accept();
    bool read();
};

const struct {
    const char *button;
    bool WorkbookViewFields::*flag;
} view_flags[] = {{"WorkbookView::show_horizontal_scrollbar", &WorkbookViewFields::show_horizontal_scrollbar},
                  {"WorkbookView::show_vertical_scrollbar", &WorkbookViewFields::show_vertical_scrollbar},
                  {"WorkbookView::show_notebook_tabs", &WorkbookViewFields::show_notebook_tabs},
                  {"WorkbookView::do_auto_completion", &WorkbookViewFields::do_auto_completion},
                  {"WorkbookView::workbook_protected", &WorkbookViewFields::is_protected}};

} // namespace

// False after saying which number couldn't be read. The one before it holds, and is shown again.
bool WorkbookAttributes::read()
{
    WorkbookView *wbv = wb_control_view(wbcg);
    Workbook *wb = wb_control_workbook(wbcg);
    bool view_changed = false;
    // The exchange stores the button's state and compares it with the old one, so the workbook
    // counts as changed only when a flag differs.
    for (const auto &[button, flag] : view_flags)
        if (const bool on = is_active(button); std::exchange(wbv->*flag, on) != on)
            view_changed = true;
    if (view_changed)
        workbook_set_dirty(wb, true); // files keep these, too
    wb_view_prefs_update(wbv);

    auto *iterations = GTK_ENTRY(widget("max_iterations")), *difference = GTK_ENTRY(widget("iteration_tolerance"));
    GtkEntry *wrong = nullptr;
    // entry_to_int returns true on failure. With 100 applied last, "abc" or -5 puts 100 back into
    // the field and into the workbook, and read() returns false.
    if (int number; !entry_to_int(iterations, &number, true) && number >= 0)
        max_iterations = number;
    else
        gtk_entry_set_text(wrong = iterations, std::to_string(max_iterations).c_str());
    // If both numbers are wrong, this one takes over wrong, and the complaint is about the
    // tolerance.
    if (double number; !entry_to_float_with_format(difference, &number, true, nullptr) && number >= 0)
        tolerance = number;
    else
        gtk_entry_set_text(wrong = difference, text_printf("%g", tolerance).c_str());
    workbook_iteration_enabled(wb, is_active("iteration_enabled"));
    workbook_iteration_max_number(wb, max_iterations);
    workbook_iteration_tolerance(wb, tolerance);
    // Last of the settings, so that the computing already uses the new limits.
    workbook_autorecalc_enable(wb, is_active("recalc_auto")); // which may compute at once
    dialog_guard_fields(window());
    if (wrong)
        field_complain(GTK_WIDGET(wrong), wrong == iterations ? _("Type a whole number, such as 100.")
                                                              : _("Type a number, such as 0.001."));
    return !wrong;
}

void WorkbookAttributes::accept()
{
    // Apply ignores the answer; OK leaves the dialog open until both numbers can be read.
    if (read())
        close();
}

void dialog_workbook_attr(WorkbookControlGUI *wbcg)
{
    auto *dialog = window_dialog_new<WorkbookAttributes>(
        wbcg, {"workbook-attribute-dialog", "workbook-attr.ui", "WorkbookAttr", "sect-workbooks"});
    if (!dialog)
        return;
    const WorkbookView *wbv = wb_control_view(wbcg);
    const Workbook *wb = wb_control_workbook(wbcg);
    for (const auto &[button, flag] : view_flags)
        dialog->set_active(button, wbv->*flag);
    dialog->set_active(workbook_autorecalc(wb) ? "recalc_auto" : "recalc_manual", true);
    dialog->set_active("iteration_enabled", wb->iteration.enabled);
    dialog->max_iterations = wb->iteration.max_number;
    dialog->tolerance = wb->iteration.tolerance;
    gtk_entry_set_text(GTK_ENTRY(dialog->widget("max_iterations")), std::to_string(dialog->max_iterations).c_str());
    gtk_entry_set_text(GTK_ENTRY(dialog->widget("iteration_tolerance")), text_printf("%g", dialog->tolerance).c_str());
    // The signal isn't connected yet, so the table's state is set by hand once.
    dialog->iteration_toggled();
    dialog->on<&WorkbookAttributes::iteration_toggled>(dialog->widget("iteration_enabled"), "toggled");
    dialog->clicked<&WorkbookAttributes::apply>("apply_button");
    dialog->clicked<&WorkbookAttributes::accept>("ok_button");
    dialog->show();
    dialog_guard_fields(dialog->window());
    // GtkNotebook doesn't turn to a page whose child is hidden, so this waits until after show().
    gtk_notebook_set_current_page(GTK_NOTEBOOK(dialog->widget("notebook")), last_page);
}
