/*
 * Asks which input cells to vary, between which bounds and in what steps, and which formula cell
 * to watch, then runs do_tabulation as a command. Opening makes four input rows and the result
 * entry and connects OK to accept. Accepting reads the mode, the rows and the result in that
 * order; the first fault found gets a complaint at its field, and an empty optional travels back
 * up so that nothing runs. Once the specs are complete and no input cell is locked, the command
 * starts, and accept closes the window unless the command was refused.
 */
#include "base/text.h"
#include "core/command/cmd_what_if.h"
#include "core/command/command.h"
#include "core/sheet/cell_store.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "dialogs/window_dialog.h"
#include "tools/busy.h"
#include "tools/tabulate.h"
#include "tools/tools.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{

// Bounds the third input of a visual table: a count of 256 passes, 257 is refused. The message in
// read_inputs spells the number out, so the two have to change together.
constexpr int MAX_SHEETS = 256;

// One input's fields.
struct InputRow {
    // Borrowed, like the other three: the grid that add_input_row attaches them to holds the
    // widgets.
    QdlExprEntry *cell;
    GtkEntry *minimum, *maximum, *step;
};

struct TabulateDialog : WindowDialog {
    // In the order on screen, which becomes the order of the inputs.
    std::vector<InputRow> rows;
    QdlExprEntry *result = nullptr;

    void accept();
    std::optional<std::vector<TabulatedInput>> read_inputs(TabulationMode mode) const;
    std::optional<TabulatedInput> read_input(const InputRow &row) const;
    std::optional<EvalPos> read_cell(QdlExprEntry *entry, const char *complaint) const;
};

} // namespace

// ---- Reading the fields. What is wrong with one is said beside it.

static void complain(QdlExprEntry *entry, const char *text)
{
    field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(entry)), text);
}

// Takes a reference to exactly one cell: B3 passes, B3:B4 doesn't. A text that can't be parsed, a
// value that is no range and a range of several cells all end in the same complaint and an empty
// answer.
std::optional<EvalPos> TabulateDialog::read_cell(QdlExprEntry *entry, const char *complaint) const
{
    const OwnedValue value(qdl_expr_entry_parse_as_value(entry, sheet));
    GlobalRange range;
    // A reference that names no sheet leaves range.sheet null and then means the dialog's own
    // sheet.
    if (value && value_to_global_range(value.get(), &range) && range_is_singleton(&range.range))
        return EvalPos{range.range.start, range.sheet ? range.sheet : sheet};
    complain(entry, complaint);
    return {};
}

static bool has_formula(const EvalPos &pos)
{
    const Cell *cell = sheet_cell_get(pos.sheet, pos.eval.col, pos.eval.row);
    return cell && cell_has_expr(cell);
}

// Checks one row from left to right and stops at the first fault, so a row gets one complaint at a
// time.
std::optional<TabulatedInput> TabulateDialog::read_input(const InputRow &row) const
{
    const auto cell = read_cell(row.cell, _("You should introduce a single valid cell as dependency cell"));
    if (!cell)
        return {};
    if (has_formula(*cell)) {
        complain(row.cell, _("The dependency cells should not contain an expression"));
        return {};
    }
    TabulatedInput input = {*cell, 0, 0, 1};
    // The bounds are read with the format of the input cell and the date conventions of its
    // workbook, so that they can be typed the way the cell shows its values. The step is an
    // amount, not a value of the cell, and gets no format.
    StyleFormat *format = cell_get_format(sheet_cell_fetch(cell->sheet, cell->eval.col, cell->eval.row));
    const QdlDateConventions *dates = workbook_date_conv(cell->sheet->workbook);
    GtkEntry *wrong = nullptr;
    const char *complaint = nullptr;
    // The conversions answer true when they fail, so each branch here is a fault. They also fill
    // `input` on the way: the comparison of the bounds needs both to have been read. Equal bounds
    // pass, and 1 is handed over as the step's default.
    if (entry_to_float_with_format(row.minimum, &input.minimum, true, format, dates)) {
        wrong = row.minimum;
        complaint = _("You should introduce a valid number as minimum");
    } else if (entry_to_float_with_format(row.maximum, &input.maximum, true, format, dates)) {
        wrong = row.maximum;
        complaint = _("You should introduce a valid number as maximum");
    } else if (input.maximum < input.minimum) {
        wrong = row.maximum;
        complaint = _("The maximum value should be bigger than the minimum");
    } else if (entry_to_float_with_format_default(row.step, &input.step, true, nullptr, 1)) {
        wrong = row.step;
        complaint = _("You should introduce a valid number as step size");
    } else if (input.step <= 0) {
        wrong = row.step;
        complaint = _("The step size should be positive");
    }
    if (!wrong)
        return input;
    field_complain(GTK_WIDGET(wrong), complaint);
    return {};
}

// Blank rows are passed over wherever they stand: with the first, second and fourth filled, the
// fourth row is the third input. One faulty row empties the whole answer, and so does a window
// with no row filled.
std::optional<std::vector<TabulatedInput>> TabulateDialog::read_inputs(TabulationMode mode) const
{
    std::vector<TabulatedInput> inputs;
    for (const InputRow &row : rows) {
        if (qdl_expr_entry_is_blank(row.cell))
            continue;
        const std::optional<TabulatedInput> input = read_input(row);
        if (!input)
            return {};
        inputs.push_back(*input);
        // Asked after the push, so a size of 3 means that this row is the third input.
        if (mode == TABULATION_VISUAL && inputs.size() == 3 && tabulation_count(*input) > MAX_SHEETS) {
            field_complain(GTK_WIDGET(row.step),
                           _("Each value of the third cell gets a sheet. Choose at most 256 values."));
            return {};
        }
    }
    if (!inputs.empty())
        return inputs;
    complain(rows.front().cell, _("You should introduce one or more dependency cells"));
    return {};
}

void TabulateDialog::accept()
{
    TabulationSpecs specs;
    // Read before the rows, because read_inputs limits the third input for the visual mode alone.
    specs.mode = is_active("mode_visual") ? TABULATION_VISUAL : TABULATION_COORDINATES;
    std::optional<std::vector<TabulatedInput>> inputs = read_inputs(specs.mode);
    if (!inputs)
        return;
    specs.inputs = std::move(*inputs);
    const auto cell = read_cell(result, _("You should introduce a single valid cell as result cell"));
    if (!cell)
        return;
    if (!has_formula(*cell)) {
        complain(result, _("The target cell should contain an expression"));
        return;
    }
    specs.result = *cell;
    // The tabulation puts its values into the input cells, so a locked one ends it before the
    // command starts.
    for (const TabulatedInput &input : specs.inputs)
        if (const Range range = {input.cell.eval, input.cell.eval};
            cmd_check_range_locked(input.cell.sheet, &range, wbcg))
            return;
    // The function holds its own copy of the specs. `busy` lives as long as the tabulation, and
    // std::ref passes this very object on as the progress function instead of a copy.
    const bool failed = refused(cmd_tabulate(wbcg, [specs](WorkbookControl *wbc) {
        Busy busy(WORKBOOK_CONTROL_GUI(wbc));
        return do_tabulation(wbc, specs, std::ref(busy));
    }));
    if (!failed)
        close();
}

// ---- Opening

static QdlExprEntry *cell_entry(TabulateDialog *dialog)
{
    GtkWidget *entry = qdl_expr_entry_new(dialog->wbcg, true);
    // The flags still let a range of several cells through; read_cell narrows it to one.
    qdl_expr_entry_set_flags(QDL_EXPR_ENTRY(entry), QDL_EE_SINGLE_RANGE | QDL_EE_SHEET_OPTIONAL, QDL_EE_MASK);
    gtk_widget_set_hexpand(entry, true);
    gtk_entry_set_width_chars(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(entry)), 10);
    quadrel_editable_enters(dialog->window(), GTK_WIDGET(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(entry))));
    return QDL_EXPR_ENTRY(entry);
}

static void add_input_row(TabulateDialog *dialog, int row)
{
    auto *table = GTK_GRID(dialog->widget("source_table"));
    InputRow input = {cell_entry(dialog)};
    gtk_grid_attach(table, GTK_WIDGET(input.cell), 0, row, 1, 1);
    int col = 1;
    // Goes through the addresses of the members, so each new widget lands in `input`, in grid
    // columns 1 to 3 beside the cell's entry in column 0. The push below copies the row and has to
    // come after.
    for (GtkEntry **field : {&input.minimum, &input.maximum, &input.step}) {
        *field = GTK_ENTRY(gtk_entry_new());
        gtk_entry_set_width_chars(*field, 7);
        quadrel_editable_enters(dialog->window(), GTK_WIDGET(*field));
        gtk_grid_attach(table, GTK_WIDGET(*field), col++, row, 1, 1);
    }
    dialog->rows.push_back(input);
}

void dialog_tabulate(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = window_dialog_new<TabulateDialog>(
        wbcg, {"tabulate-dialog", "tabulate.ui", "tabulate_dialog", "sect-data-generate"});
    if (!dialog)
        return;
    dialog->ends_with(sheet);
    // These are rows of the grid too; row 0 is left to the layout.
    for (int row = 1; row <= 4; ++row)
        add_input_row(dialog, row);
    dialog->result = cell_entry(dialog);
    gtk_box_pack_start(GTK_BOX(dialog->widget("result_hbox")), GTK_WIDGET(dialog->result), true, true, 0);
    // The entry is made here and not in the layout, so the label's mnemonic has to be tied to it
    // by hand.
    gtk_label_set_mnemonic_widget(GTK_LABEL(dialog->widget("result_label")),
                                  GTK_WIDGET(qdl_expr_entry_get_entry(dialog->result)));
    dialog->clicked<&TabulateDialog::accept>("ok_button");
    dialog->show();
    qdl_expr_entry_grab_focus(dialog->rows.front().cell, false);
}
