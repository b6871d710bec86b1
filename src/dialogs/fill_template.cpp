// Fills copies of a template: each row of the data makes a sheet like the merge zone, with its values in the fields.

#include "base/text.h"
#include "core/command/cmd_fill_template.h"
#include "core/formula/range_text.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_view.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{

// Both columns hold the text of a range, never a parsed one. COLUMN_COUNT must stay last, as it
// gives the store its number of columns.
enum Column { DATA, FIELD, COLUMN_COUNT };

// The rows of `pairs` are what counts; the two entries below them only edit a row. Ranges stay
// text until make_sheets parses them, which is why a range can have gone stale by then.
struct TemplateDialog : WindowDialog {
    QdlExprEntry *zone = nullptr, *data = nullptr, *field = nullptr;
    // Borrowed: the tree view holds the reference, so this is valid only as long as the view keeps
    // its model.
    GtkListStore *pairs = nullptr; // the list's
    GtkWidget *notice = nullptr;

    // The notice is a window of its own and would outlive the dialog. When none was shown the
    // pointer is null and nothing is destroyed.
    ~TemplateDialog() override { g_clear_pointer(&notice, gtk_widget_destroy); }
    void update_buttons();
    void select_pair();
    void add();
    void change();
    void remove();
    bool take_typed();
    void make_sheets();

    GtkTreeSelection *selection() const { return gtk_tree_view_get_selection(GTK_TREE_VIEW(widget("pairs"))); }
    bool is_range(QdlExprEntry *entry) const { return qdl_expr_entry_is_cell_ref(entry, sheet, true); }
    QdlExprEntry *add_entry(const char *grid, const char *label, int column, int row);
    void fill(GtkTreeIter *pair);
    OwnedValue read_range(GtkTreeIter *pair, Column column);
};

} // namespace

void TemplateDialog::update_buttons()
{
    // A pair needs both ranges. Changing needs a row to write to as well, while removing needs
    // only the row, whatever the entries hold.
    const bool has_pair = is_range(data) && is_range(field);
    const bool has_row = gtk_tree_selection_get_selected(selection(), nullptr, nullptr);
    gtk_widget_set_sensitive(widget("add_button"), has_pair);
    gtk_widget_set_sensitive(widget("change_button"), has_pair && has_row);
    gtk_widget_set_sensitive(widget("remove_button"), has_row);
    gtk_widget_set_sensitive(widget("merge_button"),
                             gtk_tree_model_iter_n_children(GTK_TREE_MODEL(pairs), nullptr) > 0 && is_range(zone));
}

// Runs whenever the selection changes, and brings the row's pair into the entries, so that they
// show what "change" would overwrite.
void TemplateDialog::select_pair()
{
    GtkTreeIter pair;
    if (gtk_tree_selection_get_selected(selection(), nullptr, &pair)) {
        // The model hands out copies of its strings; the two owners below free them on every way
        // out.
        char *data_text, *field_text;
        gtk_tree_model_get(GTK_TREE_MODEL(pairs), &pair, DATA, &data_text, FIELD, &field_text, -1);
        const OwnedText first(data_text), second(field_text);
        if (first && second) { // a new row has none yet
            qdl_expr_entry_load_from_text(data, first.get());
            qdl_expr_entry_load_from_text(field, second.get());
        }
    }
    update_buttons();
}

// Writes the entries' pair into a row. Both entries must hold ranges: the buttons and take_typed
// see to that before they come here.
void TemplateDialog::fill(GtkTreeIter *pair)
{
    const auto data_name = qdl_expr_entry_global_range_name(data, sheet);
    const auto field_name = qdl_expr_entry_global_range_name(field, sheet);
    g_return_if_fail(data_name && field_name);
    // The texts go in before the row is selected, because selecting it may run select_pair, which
    // loads the row back into the entries. In the other order it would find a new row empty. If
    // the row was selected already no signal comes, hence the call of update_buttons at the end.
    gtk_list_store_set(pairs, pair, DATA, data_name->c_str(), FIELD, field_name->c_str(), -1);
    gtk_tree_selection_select_iter(selection(), pair);
    update_buttons();
}

void TemplateDialog::add()
{
    GtkTreeIter selected, added;
    const bool has_row = gtk_tree_selection_get_selected(selection(), nullptr, &selected);
    // The new row goes before the selected one. With null for the neighbour, GTK puts it at the
    // end.
    gtk_list_store_insert_before(pairs, &added, has_row ? &selected : nullptr);
    fill(&added);
}

void TemplateDialog::change()
{
    GtkTreeIter pair;
    if (gtk_tree_selection_get_selected(selection(), nullptr, &pair))
        fill(&pair);
}

void TemplateDialog::remove()
{
    GtkTreeIter pair;
    if (gtk_tree_selection_get_selected(selection(), nullptr, &pair)) {
        // Clearing comes before the removal: if that moves the selection to a neighbour,
        // select_pair loads the neighbour's pair, which clearing afterwards would wipe out.
        qdl_expr_entry_load_from_text(data, ""); // else the pair would count as typed
        qdl_expr_entry_load_from_text(field, "");
        gtk_list_store_remove(pairs, &pair);
    }
    update_buttons();
}

// A pair that was typed and not added counts, too. For a field that is listed already, it says what else to fill it with.
// False after saying what it lacks.
bool TemplateDialog::take_typed()
{
    if (qdl_expr_entry_is_blank(data) && qdl_expr_entry_is_blank(field))
        return true;
    // One field filled and the other blank ends here as well. Only the first field at fault gets
    // the complaint, and the data comes before the field.
    for (QdlExprEntry *entry : {data, field})
        if (!is_range(entry)) {
            field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(entry)), _("Choose cells here, or clear both fields."));
            return false;
        }
    // The rows were written with the same function, so equal ranges have equal texts. After a row
    // was selected, the entries still hold its pair; it then matches its own row and is written
    // again in place, not added twice. With C2 listed for A1:A5, typing B1:B5 and C2 turns that
    // row into B1:B5.
    const auto typed = qdl_expr_entry_global_range_name(field, sheet);
    GtkTreeIter pair;
    for (bool more = gtk_tree_model_get_iter_first(GTK_TREE_MODEL(pairs), &pair); more;
         more = gtk_tree_model_iter_next(GTK_TREE_MODEL(pairs), &pair)) {
        char *listed;
        gtk_tree_model_get(GTK_TREE_MODEL(pairs), &pair, FIELD, &listed, -1);
        if (typed == OwnedText(listed).get()) {
            fill(&pair);
            return true;
        }
    }
    add();
    return true;
}

// A sheet may have been renamed since the pair was written: then its row and what is wrong are shown.
OwnedValue TemplateDialog::read_range(GtkTreeIter *pair, Column column)
{
    char *text;
    gtk_tree_model_get(GTK_TREE_MODEL(pairs), pair, column, &text, -1);
    // Parsing also frees the text. Null means that the text no longer names a range; the row is
    // then selected, and the entry of the same column gets the complaint.
    OwnedValue range(global_range_parse(sheet, OwnedText(text).get()));
    if (!range) {
        gtk_tree_selection_select_iter(selection(), pair);
        field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(column == DATA ? data : field)),
                       _("This range is no longer there."));
    }
    return range;
}

// Gives only the rows and columns; the sheet of the range is lost, so callers that need it read it
// from the value.
static Range area_of(const OwnedValue &value)
{
    Range area;
    range_init_value(&area, value.get());
    return area;
}

static void set_area(OwnedValue &value, Sheet *sheet, const Range &area)
{
    // The sheet is read before the reset, which frees the value it stands in. A range without a
    // sheet of its own gets the dialog's.
    Sheet *own = value_get_rangeref(value.get())->a.sheet;
    value.reset(value_new_cellrange_r(own ? own : sheet, &area));
}

// Whole columns end together, where the last of them does: each row makes a sheet, and the template itself may reach further down.
// False when there is nothing in them.
static bool end_whole_columns(std::vector<OwnedValue> &data, Sheet *sheet)
{
    std::vector<OwnedValue *> whole;
    // Stays -1 when all whole columns are empty. As no range starts above row 0, the test in the
    // second loop then fails for the first of them.
    int last = -1;
    for (OwnedValue &range : data) {
        Range area = area_of(range);
        // Rows count from 0, so a range that ends in either of the last two rows is taken for a
        // whole column. Shorter ranges keep the end they were given.
        if (area.end.row < SHEET_MAX_ROWS - 2)
            continue;
        whole.push_back(&range);
        const Sheet *own = value_get_rangeref(range.get())->a.sheet;
        // A column for which range_trim returns true adds nothing to `last`. If one column is
        // filled down to row 9 and another to row 6, both will end at row 9.
        if (!range_trim(own ? own : sheet, &area, false))
            last = std::max(last, area.end.row);
    }
    // A second pass is needed, since the common end is known only after all the columns were
    // looked at. It also fails for a column that starts below that end, such as one from row 5
    // when the last filled row is 3.
    for (OwnedValue *range : whole) {
        const Range area = area_of(*range);
        if (last < area.start.row)
            return false;
        set_area(*range, sheet, {area.start, {area.end.col, last}});
    }
    return true;
}

void TemplateDialog::make_sheets()
{
    OwnedValue zone_range(qdl_expr_entry_parse_as_value(zone, sheet));
    g_return_if_fail(zone_range != nullptr);
    // Before the list is read, so that a pair which was only typed is among its rows.
    if (!take_typed())
        return;
    std::vector<OwnedValue> data_ranges, field_ranges;
    // The starting values lie beyond what the columns can give, so the first column replaces both.
    int outside = 0, shortest = SHEET_MAX_ROWS, longest = 0;
    GtkTreeIter pair;
    for (bool more = gtk_tree_model_get_iter_first(GTK_TREE_MODEL(pairs), &pair); more;
         more = gtk_tree_model_iter_next(GTK_TREE_MODEL(pairs), &pair)) {
        // The field is read only when the data could be, so that one row brings one complaint and
        // not two.
        OwnedValue data_range = read_range(&pair, DATA), field_range = data_range ? read_range(&pair, FIELD) : nullptr;
        if (!data_range || !field_range)
            return;
        outside += !global_range_contained(sheet, field_range.get(), zone_range.get());
        data_ranges.push_back(std::move(data_range));
        field_ranges.push_back(std::move(field_range));
    }
    // This rewrites the ends of the ranges, so it must come before their rows are counted.
    const bool has_cells = end_whole_columns(data_ranges, sheet);
    const std::vector<std::vector<int>> rows = merge_data_rows(sheet, data_ranges);
    for (const std::vector<int> &column : rows) {
        shortest = std::min(shortest, int(column.size()));
        longest = std::max(longest, int(column.size()));
    }
    if (!has_cells || shortest == 0) {
        field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(data)), _("There is nothing in this range."));
        return;
    }
    if (outside > 0) {
        quadrel_notice_nonmodal(window(), &notice, GTK_MESSAGE_ERROR,
                                outside == 1
                                    ? _("One field is not part of the merge zone!")
                                    : text_printf(_("%i fields are not part of the merge zone!"), outside).c_str());
        return;
    }
    // Columns of unequal length can't be paired row by row, so they are cut to the shortest, or
    // nothing is made when the answer is no.
    if (shortest < longest) {
        const std::string question = text_printf(
            _("The data columns range in length from %i to %i. Shall we trim the lengths to %i and proceed?"), shortest,
            longest, shortest);
        if (!quadrel_dialog_question_yes_no(window(), question.c_str(), true))
            return;
        for (size_t i = 0; i < rows.size(); ++i) {
            const CellPos start = area_of(data_ranges[i]).start;
            // The end is looked up, not computed from the start, as the rows listed for a column
            // need not follow each other. With a shortest length of 3, a column with the rows 1,
            // 2, 4, 5, 6 ends at row 4.
            set_area(data_ranges[i], sheet, {start, {start.col, rows[i][size_t(shortest) - 1]}});
        }
    }
    // The command takes over the ranges, so they can't be used after it. A refusal leaves the
    // dialog open with its list as it was.
    if (!refused(cmd_merge_data(wbcg, sheet, std::move(zone_range), std::move(field_ranges), std::move(data_ranges))))
        close();
}

QdlExprEntry *TemplateDialog::add_entry(const char *grid, const char *label, int column, int row)
{
    GtkWidget *entry = qdl_expr_entry_new(wbcg, true);
    qdl_expr_entry_set_flags(QDL_EXPR_ENTRY(entry), QDL_EE_SINGLE_RANGE, QDL_EE_MASK);
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach(GTK_GRID(widget(grid)), entry, column, row, 1, 1);
    // The label's shortcut key and the Enter key have to reach the text field inside, not the
    // widget around it.
    GtkWidget *field = GTK_WIDGET(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(entry)));
    gtk_label_set_mnemonic_widget(GTK_LABEL(widget(label)), field);
    qdl_setup_label_atk(widget(label), field);
    quadrel_editable_enters(window(), field);
    on<&TemplateDialog::update_buttons>(entry, "changed");
    return QDL_EXPR_ENTRY(entry);
}

void dialog_merge(WorkbookControlGUI *wbcg)
{
    auto *dialog =
        window_dialog_new<TemplateDialog>(wbcg, {"merge-dialog", "fill-template.ui", "Merge", "sect-data-generate"});
    if (!dialog)
        return;
    dialog->ends_with(wbcg_cur_sheet(wbcg));
    const Ref store(gtk_list_store_new(COLUMN_COUNT, G_TYPE_STRING, G_TYPE_STRING));
    dialog->pairs = store.get();
    auto *list = GTK_TREE_VIEW(dialog->widget("pairs"));
    // The view takes its own reference here; the local one goes when this function returns.
    gtk_tree_view_set_model(list, GTK_TREE_MODEL(store.get()));
    gtk_tree_selection_set_mode(dialog->selection(), GTK_SELECTION_BROWSE);
    gtk_tree_view_column_set_min_width(tree_view_add_text_column(list, _("Input Data"), DATA), 150);
    gtk_tree_view_column_set_min_width(tree_view_add_text_column(list, _("Merge Field"), FIELD), 100);

    // The store and all three entries must exist before the zone is loaded below: its "changed"
    // signal runs update_buttons, which looks at every one of them.
    dialog->zone = dialog->add_entry("main_table", "var1-label", 1, 0);
    dialog->data = dialog->add_entry("pair_table", "data-label", 0, 1);
    dialog->field = dialog->add_entry("pair_table", "field-label", 1, 1);
    // The first selected area is offered as the merge zone. With nothing selected the zone starts
    // blank.
    if (const auto &selections = wb_control_cur_sheet_view(wbcg)->selections; !selections.empty())
        qdl_expr_entry_load_from_range(dialog->zone, dialog->sheet, &selections.front());

    dialog->on<&TemplateDialog::select_pair>(dialog->selection(), "changed");
    dialog->clicked<&TemplateDialog::add>("add_button");
    dialog->clicked<&TemplateDialog::change>("change_button");
    dialog->clicked<&TemplateDialog::remove>("remove_button");
    dialog->clicked<&TemplateDialog::make_sheets>("merge_button");
    dialog->update_buttons();
    dialog->show();
    qdl_expr_entry_grab_focus(dialog->zone, true);
}
