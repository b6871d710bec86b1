// The twins that set the size of the selected columns or rows, or of all that have none of their own.

#include "dialogs/colrow_size.h"

#include "base/text.h"
#include "core/command/cmd_colrow_size.h"
#include "core/prefs/prefs.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

namespace
{

// One dialog serves both twins and both purposes, chosen by is_cols and is_default_size, which
// must be set before load(). The tick and the number depend on each other: typing a size removes
// the tick, and setting the tick puts the default size in the field. The flag adjusting keeps
// these two from answering each other.
struct SizeDialog : WindowDialog {
    bool is_cols = true;
    bool is_default_size = false; // it edits the sheet's default size
    bool adjusting = false;       // the dialog fills in its own fields
    // What the fields showed after the last load(), for comparison in changes_something().
    SelectedSize loaded = {};

    GtkSpinButton *spin() const { return GTK_SPIN_BUTTON(widget("spin")); }
    void load();
    void typed();
    void default_chosen();
    bool changes_something() const;
    Outcome apply();
    void try_it() { (void)apply(); }
    void accept();
};

// Indexed by is_cols, so the rows must come first and the columns second.
const struct {
    WindowDialogKind dialog;
    const char *default_title, *selection_title;
} twins[] = {{{"row-height-dialog", "row-height.ui", "dialog", "sect-worksheets-colrow"},
              N_("Set standard/default row height"),
              N_("Set row height of selection on <span style='italic' weight='bold'>%s</span>")},
             {{"col-width-dialog", "col-width.ui", "dialog", "sect-worksheets-colrow"},
              N_("Set standard/default column width"),
              N_("Set column width of selection on <span style='italic' weight='bold'>%s</span>")}};

} // namespace

static double default_size(const Sheet *sheet, bool is_cols)
{
    return is_cols ? sheet_col_get_default_size_pts(sheet) : sheet_row_get_default_size_pts(sheet);
}

SelectedSize selected_size(SheetView *sv, bool is_cols)
{
    const Sheet *sheet = sv_sheet(sv);
    // Zero points mean that no column or row has been seen yet; both flags start as true and can
    // just be cleared.
    SelectedSize size = {0, true, true};
    selection_foreach_range(sv, true, [&](SheetView *, const Range *r) {
        const int first = is_cols ? r->start.col : r->start.row, last = is_cols ? r->end.col : r->end.row;
        // A run stands for neighbours with the same state, so a wide selection needs one step for
        // each run instead of one for each column.
        for (const ColRowStateRun &run : colrow_get_states(sheet, is_cols, first, last)) {
            if (size.points == 0)
                size.points = run.size_pts;
            // For the very first run this compares the size with itself. With runs of 48, 48 and
            // 60 points the third clears the flag, and points stays 48.
            size.is_common &= run.size_pts == size.points;
            // A size set by hand is not the default even if it has the same number of points.
            size.is_default &= !run.hard_size && run.size_pts == default_size(sheet, is_cols);
        }
        return true;
    });
    return size;
}

int size_in_pixels(double points, double zoom, double dpi)
{
    // Adding 0.5 before the cut rounds to the nearest pixel. At zoom 1 and 96 dpi, 10 points are
    // 13.33 and give 13, while 11 points are 14.67 and give 15.
    return int(points * zoom * dpi / 72 + 0.5);
}

void SizeDialog::load()
{
    // For the sheet's default size there is nothing to follow, so the tick is off and the size
    // counts as common.
    loaded = {default_size(sheet, is_cols), false, true};
    if (!is_default_size)
        loaded = selected_size(sheet_get_view(sheet, wb_control_view(wbcg)), is_cols);
    // Without this, setting the value would run typed() and remove the tick that has just been
    // set.
    adjusting = true;
    set_active("default_check", loaded.is_default);
    gtk_spin_button_set_value(spin(), loaded.points);
    // The field may round or limit the number. Comparing with the unrounded one would later report
    // a change that nobody made.
    loaded.points = gtk_spin_button_get_value(spin()); // as the field rounds it
    adjusting = false;
}

void SizeDialog::typed()
{
    if (!adjusting)
        set_active("default_check", false);
}

void SizeDialog::default_chosen()
{
    // Removing the tick, also when typed() does it, leaves the number in the field alone.
    if (adjusting || !is_active("default_check"))
        return;
    adjusting = true;
    gtk_spin_button_set_value(spin(), default_size(sheet, is_cols));
    adjusting = false;
}

// A size that is set again as it is would no longer follow what the cells hold.
bool SizeDialog::changes_something() const
{
    // With different sizes in the selection even an untouched number is a change, as it makes them
    // all equal.
    return !loaded.is_common || is_active("default_check") != loaded.is_default ||
           gtk_spin_button_get_value(spin()) != loaded.points;
}

Outcome SizeDialog::apply()
{
    const double points = gtk_spin_button_get_value(spin());
    // Refused before any command is run; accept() then leaves the dialog open with the complaint
    // at the field.
    if (points <= 0) {
        field_complain(widget("spin"), _("Choose a size above 0. What shall not be seen can be hidden."));
        return Outcome::REFUSED;
    }
    // The default size is set without a comparison. For a selection the size 0 is passed when the
    // tick is on, and otherwise the points are converted to pixels with the sheet's last zoom and
    // the resolution for that direction.
    if (is_default_size)
        (void)cmd_colrow_std_size(wbcg, sheet, is_cols, points);
    else if (changes_something())
        (void)workbook_cmd_resize_selected_colrow(
            wbcg, sheet, is_cols,
            is_active("default_check")
                ? 0
                : size_in_pixels(points, sheet->last_zoom_factor_used, qdl_app_display_dpi_get(is_cols)));
    // Reads the sheet again, so that a second click on Apply compares with the new state and does
    // not repeat the command.
    load();
    return Outcome::DONE;
}

void SizeDialog::accept()
{
    if (!refused(apply()))
        close();
}

static void open(WorkbookControlGUI *wbcg, bool is_cols, bool use_default)
{
    const auto &twin = twins[is_cols];
    auto *dialog = window_dialog_new<SizeDialog>(wbcg, twin.dialog);
    if (!dialog)
        return;
    dialog->is_cols = is_cols;
    dialog->is_default_size = use_default;
    dialog->ends_with(wbcg_cur_sheet(wbcg));
    const ColRowInfo *usual = sheet_colrow_get_default(dialog->sheet, is_cols);
    // The field cannot go below the two margins together, so margins of 2 and 3 give a lower limit
    // of 5.
    gtk_adjustment_set_lower(gtk_spin_button_get_adjustment(dialog->spin()), usual->margin_a + usual->margin_b);
    GtkLabel *description = GTK_LABEL(dialog->widget("description"));
    // The sheet's name goes into markup and is escaped for it; a name such as "A<B" would
    // otherwise break the label.
    if (use_default)
        gtk_label_set_text(description, _(twin.default_title));
    else
        gtk_label_set_markup(
            description,
            OwnedText(g_markup_printf_escaped(_(twin.selection_title), dialog->sheet->name_unquoted.c_str())).get());
    // Filled before the signals are connected, and after is_cols, is_default_size and the lower
    // limit are set, since it depends on them.
    dialog->load();
    dialog->on<&SizeDialog::typed>(dialog->spin(), "value-changed");
    dialog->clicked<&SizeDialog::default_chosen>("default_check");
    dialog->clicked<&SizeDialog::try_it>("apply_button");
    dialog->clicked<&SizeDialog::accept>("ok_button");
    // Must be set before the dialog is shown: gtk_widget_show_all then passes over the tick, which
    // has no meaning when the default itself is edited.
    gtk_widget_set_no_show_all(dialog->widget("default_check"), use_default);
    dialog->show();
    dialog_guard_fields(dialog->window());
    gtk_widget_grab_focus(dialog->widget("spin"));
}

void dialog_col_width(WorkbookControlGUI *wbcg, bool use_default)
{
    open(wbcg, true, use_default);
}
void dialog_row_height(WorkbookControlGUI *wbcg, bool use_default)
{
    open(wbcg, false, use_default);
}
