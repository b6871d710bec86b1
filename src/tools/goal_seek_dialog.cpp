/*
 * Looks for the number in one cell that makes the formula in another reach a target, by trying
 * numbers in the sheet itself. seek() checks the fields, saves the changing cell and gives
 * goal_seek() a function that writes x, recalculates and returns the distance from the target. A
 * solution stays in the sheet while the dialog is open, with the former content kept in
 * `replaced`. The destructor then makes it one undoable command or puts the former content back.
 */
#include "base/text.h"
#include "core/command/cmd_what_if.h"
#include "core/command/command.h"
#include "core/format/format.h"
#include "core/format/format_render.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/replaced_cells.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/value/cell_name.h"
#include "core/workbook/hidden_sheet.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "dialogs/window_dialog.h"
#include "tools/dao.h"
#include "tools/entry_range.h"
#include "tools/goal_seek.h"
#include "tools/tools.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

#include <cmath>

namespace
{

// Either cell may stand on any sheet of the workbook.
struct Place {
    Sheet *sheet;
    CellPos pos;

    // Null where the sheet has no cell, so callers test it; the same goes for value().
    Cell *cell() const { return sheet_cell_get(sheet, pos.col, pos.row); }
    const Value *value() const { return sheet_cell_get_value(sheet, pos.col, pos.row); }
    StyleFormat *format() const { return mstyle_get_format(sheet_style_get(sheet, pos.col, pos.row)); }
};

struct GoalSeekDialog : WindowDialog {
    QdlExprEntry *set_cell = nullptr, *changing_cell = nullptr;
    // Holds the changing cell's former content from the start of a search until it is put back or
    // the dialog ends. A failed search leaves it empty.
    std::optional<ReplacedCells> replaced; // by the search
    // Only cancel() clears this, so closing the dialog in another way keeps the solution.
    bool keeps_change = true;

    ~GoalSeekDialog() override;
    void seek();
    void cancel();

    std::optional<Place> read_cell(QdlExprEntry *entry, const char *complaint);
    // Empties `replaced` as it hands the content over, so it can't be put back twice.
    OwnedRegion take_replaced() { return replaced ? std::exchange(replaced, {})->take() : nullptr; }
    void put_back(OwnedRegion before);
    void show_result(const Place &set, const Place &changing, double target, bool found);
    double read_bound(const char *id, const Place &place, double otherwise);
};

} // namespace

// Recalculates at once, because the search reads the formula's value right after this.
static void set_number(const Place &place, Value *value)
{
    sheet_cell_set_value(sheet_cell_fetch(place.sheet, place.pos.col, place.pos.row), value);
    workbook_recalc(place.sheet->workbook);
}

void GoalSeekDialog::put_back(OwnedRegion before)
{
    // Nothing was replaced, for example before the first search, so there is nothing to do.
    if (!before)
        return;
    (void)cellregion_restore(before.get(), PASTE_CONTENT, QDL_CMD_CONTEXT(wbcg));
    workbook_recalc(before->origin_sheet->workbook);
    sheet_update(before->origin_sheet);
}

std::optional<Place> GoalSeekDialog::read_cell(QdlExprEntry *entry, const char *complaint)
{
    // Without a sheet in the text the dialog's own is meant. Of a larger range only the starting
    // corner counts: B2:C5 gives B2.
    if (const std::optional<GlobalRange> cells = entry_range(entry, sheet))
        return Place{cells->sheet ? cells->sheet : sheet, cells->range.start};
    field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(entry)), complaint);
    return {};
}

// Any field that can't be read gives `otherwise`. seek() has by then refused those that hold
// something other than a number.
double GoalSeekDialog::read_bound(const char *id, const Place &place, double otherwise)
{
    double number;
    return entry_to_float_with_format(GTK_ENTRY(widget(id)), &number, true, place.format(),
                                      workbook_date_conv(sheet->workbook))
               ? otherwise
               : number;
}

// With all digits that it surely has, 7 rather than 6.999999999999999, and still a date or a percentage if the cell shows one.
static std::string number_at(const Place &place)
{
    const QdlDateConventions *date_conv = workbook_date_conv(place.sheet->workbook);
    const Value *value = place.value();
    if (!value || !value_type_is_number(value->type))
        return value ? format_value(style_format_general(), value, nullptr, -1, date_conv) : "";
    char digits[G_ASCII_DTOSTR_BUF_SIZE];
    // The g_ascii functions write and read a decimal point in every locale; a decimal comma would
    // cut the number short on the way back.
    g_ascii_formatd(digits, sizeof digits, "%.15g", value_get_as_float(value));
    const OwnedValue number(value_new_float(g_ascii_strtod(digits, nullptr)));
    // If the cell has only the general format, the one that its value carries is used.
    const bool is_formatted = !style_format_is_general(place.format());
    value_set_fmt(number.get(), is_formatted ? place.format() : value->fmt);
    return number_get_entered_text(number.get(), place.format(), date_conv);
}

void GoalSeekDialog::show_result(const Place &set, const Place &changing, double target, bool found)
{
    const auto show = [&](const char *id, const std::string &text) {
        gtk_label_set_text(GTK_LABEL(widget(id)), text.c_str());
    };
    const char *name = cell_coord_name(set.pos.col, set.pos.row);
    show("result-label", text_printf(found ? _("Goal seeking with cell %s found a solution.")
                                           : _("Goal seeking with cell %s did not find a solution."),
                                     name));
    const Value *reached = set.value();
    // What is still lacking: a target of 10 and a reached value of 9.5 give 0.5.
    const OwnedValue distance(value_new_float(target - (reached ? value_get_as_float(reached) : 0)));
    show("target-value",
         found ? format_value(style_format_general(), distance.get(), nullptr, -1, workbook_date_conv(sheet->workbook))
               : "");
    show("current-value", found ? number_at(set) : "");
    show("solution", found ? number_at(changing) : "");
    set_shown("result-table", true);
}

void GoalSeekDialog::seek()
{
    const auto set = read_cell(set_cell, _("You should introduce a valid cell name in 'Set Cell:'!"));
    if (!set)
        return;
    const Cell *formula = set->cell();
    if (!formula || !cell_has_expr(formula)) {
        field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(set_cell)),
                       _("The cell named in 'Set Cell:' must contain a formula!"));
        return;
    }
    const auto changing = read_cell(changing_cell, _("You should introduce a valid cell name in 'By Changing Cell:'!"));
    if (!changing)
        return;
    // The search overwrites this cell, so a formula in it would be lost.
    if (const Cell *cell = changing->cell(); cell && cell_has_expr(cell)) {
        field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(changing_cell)),
                       _("The cell named in 'By changing cell' must not contain a formula."));
        return;
    }
    const Range changing_range = {changing->pos, changing->pos};
    // Tested before the first trial, as the search writes straight to the sheet and not through a
    // command.
    if (cmd_check_range_locked(changing->sheet, &changing_range, wbcg) ||
        !range_is_all_seen(wbcg, changing->sheet, changing_range))
        return;
    double target;
    if (entry_to_float_with_format(GTK_ENTRY(widget("to_value-entry")), &target, true, set->format(),
                                   workbook_date_conv(sheet->workbook))) {
        field_complain(widget("to_value-entry"), _("The value given in 'To Value:' is not valid."));
        return;
    }
    for (const char *id : {"at_least-entry", "at_most-entry"})
        if (entry_is_no_number(GTK_ENTRY(widget(id)), changing->format(), workbook_date_conv(sheet->workbook)))
            return;
    SeekData data;
    // Without bounds the search may go much further than the 1e10 that SeekData starts with.
    data.xmin = read_bound("at_least-entry", *changing, -1e24);
    data.xmax = read_bound("at_most-entry", *changing, 1e24);

    // An earlier solution is undone before the start is read, so each search begins from the
    // cell's former content and `replaced` never saves a trial number.
    put_back(take_replaced());
    const Value *start = changing->value();
    // A copy, as the trials overwrite the cell and each of them builds its number from this value.
    const OwnedValue before(start ? value_dup(start) : nullptr);
    replaced.emplace(OwnedRegion(cellregion_save(changing->sheet, &changing_range)));
    const SeekFunction f = [&](double x, double *y) {
        set_number(*changing, dao_number_instead_of(before.get(), x));
        const Value *value = set->value();
        // An error at this x doesn't end the search: goal_seek() treats it as a point without a
        // value and looks elsewhere.
        if (!value || value->type == VALUE_ERROR)
            return SEEK_ERROR;
        *y = value_get_as_float(value) - target;
        // Infinity and NaN are kept from the search, which would take a NaN for a root.
        return std::isfinite(*y) ? SEEK_OK : SEEK_ERROR;
    };
    // An empty cell or an error gives no place to begin, so NaN makes the search start in the
    // middle of the bounds.
    const bool has_start = start && start->type != VALUE_EMPTY && start->type != VALUE_ERROR;
    const bool found = goal_seek(f, &data, has_start ? value_get_as_float(start) : NAN) == SEEK_OK;
    // The last x tried is often a neighbour of the root and not the root itself, so the solution
    // has to be written once more.
    if (found)
        set_number(*changing, dao_number_instead_of(before.get(), data.root));
    else
        put_back(take_replaced());
    workbooks_recalc(); // others may read the cell
    sheet_update(sheet);
    if (changing->sheet != sheet)
        sheet_update(changing->sheet);
    // There is something to keep only after a solution.
    gtk_widget_set_sensitive(widget("close_button"), found);
    show_result(*set, *changing, target, found);
}

void GoalSeekDialog::cancel()
{
    // Set before close(), since the destructor reads it.
    keeps_change = false;
    close();
}

// What was found stays, as one step that can be undone.
GoalSeekDialog::~GoalSeekDialog()
{
    OwnedRegion before = take_replaced();
    if (!before)
        return;
    // Stays empty if the saved region holds no cell, so that undo can empty the cell again.
    OwnedValue old(value_new_empty());
    cellregion_each_copy(before.get(), [&](const CellCopy &copy) { old.reset(value_dup(copy.cell->value)); });
    const Cell *cell = sheet_cell_fetch(before->origin_sheet, before->base.col, before->base.row);
    // Noted before the command runs, so that the person returns to the same sheet at the end.
    Sheet *shown = wb_control_cur_sheet(wbcg);
    const bool is_accepted = keeps_change && IS_SHEET(sheet);
    // The number is already in the cell; the command gets the old value for undo. If the dialog
    // was cancelled the command isn't tried, and in that case, or if it is refused, the old
    // content returns.
    if (!is_accepted || refused(cmd_goal_seek(wbcg, cell, old.release(), nullptr)))
        put_back(std::move(before));
    workbooks_recalc();
    wb_control_sheet_focus(wbcg, shown); // the changed cell may be on another one
}

static QdlExprEntry *add_entry(GoalSeekDialog *dialog, int row, const Range *r)
{
    GtkWidget *entry = qdl_expr_entry_new(dialog->wbcg, true);
    qdl_expr_entry_set_flags(QDL_EXPR_ENTRY(entry),
                             QDL_EE_SINGLE_RANGE | QDL_EE_ABS_COL | QDL_EE_ABS_ROW | QDL_EE_SHEET_OPTIONAL |
                                 QDL_EE_OWN_WORKBOOK,
                             QDL_EE_MASK);
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach(GTK_GRID(dialog->widget("goal-table")), entry, 1, row, 1, 1);
    quadrel_editable_enters(dialog->window(), GTK_WIDGET(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(entry))));
    // Without a selection the field starts empty.
    if (r)
        qdl_expr_entry_load_from_range(QDL_EXPR_ENTRY(entry), dialog->sheet, r);
    return QDL_EXPR_ENTRY(entry);
}

void dialog_goal_seek(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = window_dialog_new<GoalSeekDialog>(
        wbcg, {"goal-seek-dialog", "goalseek.ui", "GoalSeek", "sect-advanced-analysis-goalseek"});
    if (!dialog)
        return;
    dialog->ends_with(sheet);
    const Range *selection = selection_first_range(wb_control_cur_sheet_view(wbcg), nullptr, nullptr);
    dialog->set_cell = add_entry(dialog, 0, selection);
    dialog->changing_cell = add_entry(dialog, 2, selection);
    // The button's handler that destroys the dialog has to go. Otherwise the dialog could end with
    // keeps_change still true, and cancelling would keep the solution.
    g_signal_handlers_disconnect_by_func(dialog->widget("cancel_button"), reinterpret_cast<void *>(gtk_widget_destroy),
                                         dialog->dialog);
    dialog->clicked<&GoalSeekDialog::cancel>("cancel_button");
    dialog->clicked<&GoalSeekDialog::seek>("ok_button");
    gtk_widget_set_sensitive(dialog->widget("close_button"), false);
    dialog->set_shown("result-table", false);
    dialog->show();
    qdl_expr_entry_grab_focus(dialog->set_cell, true);
}
