/*
 * Shows the dialog in which ranges are listed and a function is chosen, and hands both to
 * tool_consolidate_engine. The list store is the one place where the ranges are kept, as plain
 * text: sources() reads it afresh for each question, and read_sources() parses it when the tool
 * runs. Each edit goes through keep_empty_rows(), which refills the blank rows and then has
 * follow_sources() watch the new texts, while obstacle() decides whether there is anything to run.
 * At opening, the store must exist before the sheet's selection is entered into it.
 */
#include "base/text.h"
#include "core/formula/range_text.h"
#include "core/workbook/selection.h"
#include "tools/consolidate.h"
#include "tools/tool_dialog.h"
#include "tools/tool_table.h"
#include "tools/tools.h"
#include "widgets/cell_renderers.h"
#include "widgets/dialog.h"
#include "widgets/followed_references.h"
#include "widgets/rolled_dialog.h"
#include "widgets/stock_image.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{

// In the order in which they are offered.
constexpr const char *functions[] = {"SUM",     "MIN",   "MAX",    "AVERAGE", "COUNT",
                                     "PRODUCT", "STDEV", "STDEVP", "VAR",     "VARP"};

struct ConsolidateDialog : ToolDialogState {
    // Weak, as the field lives only as long as the edit; once it is gone, obstacle() goes by the
    // rows alone.
    Weak<QdlExprEntry> edited; // the field in which a range is being typed or picked

    const char *obstacle() override;
    void run() override;
    void labels_changed();
    void source_selected();
    void remove();
    void clear();

    // The texts of the list's rows. It ends with two empty ones to type into.
    std::vector<std::string> sources() const;
    void add_source(int row, const char *text);
    void keep_empty_rows();
    void follow_sources(); // after every change of them
    // One for each row, blank ones included, so that the index here is the row's number in the
    // list.
    std::vector<std::unique_ptr<FollowedReferences>> references;
    std::optional<std::vector<GlobalRange>> read_sources();

    GtkTreeView *list() const { return GTK_TREE_VIEW(widget("source_treeview")); }
    GtkListStore *store() const { return GTK_LIST_STORE(gtk_tree_view_get_model(list())); }
};

} // namespace

// ---- The sources

std::vector<std::string> ConsolidateDialog::sources() const
{
    std::vector<std::string> texts;
    GtkTreeModel *rows = GTK_TREE_MODEL(store());
    GtkTreeIter iter;
    for (bool more = gtk_tree_model_get_iter_first(rows, &iter); more; more = gtk_tree_model_iter_next(rows, &iter)) {
        char *text;
        gtk_tree_model_get(rows, &iter, 0, &text, -1);
        // gtk_tree_model_get hands out a copy of the string, which OwnedText frees once the vector
        // has its own.
        texts.push_back(OwnedText(text).get());
    }
    return texts;
}

// Row 0 puts the text on top, -1 at the end. The new row isn't followed yet: callers finish with
// keep_empty_rows().
void ConsolidateDialog::add_source(int row, const char *text)
{
    gtk_list_store_insert_with_values(store(), nullptr, row, 0, text, -1);
}

// Blank rows are counted wherever they stand, and only added, not taken away. When one of the two
// has been filled, the count is 1 and one more is appended; after clear() it is 0 and two are.
void ConsolidateDialog::keep_empty_rows()
{
    for (auto empty = std::ranges::count(sources(), ""); empty < 2; ++empty)
        add_source(-1, "");
    // Called even if no row was added, since the caller has changed the texts or their order.
    follow_sources();
}

// Builds all followers anew instead of mending them: each callback holds a row number, which would
// point at another row after one above it was removed.
void ConsolidateDialog::follow_sources()
{
    references.clear();
    for (const std::string &source : sources()) {
        const int row = int(references.size());
        references.push_back(std::make_unique<FollowedReferences>());
        references.back()->read(source.c_str(), {}, sheet,
                                [this, row](const std::vector<FollowedReferences::Change> &changes) {
                                    // The text is read from the list again, not captured, so that
                                    // a second change builds on what the first one wrote.
                                    std::string text = sources()[size_t(row)];
                                    FollowedReferences::write(text, changes);
                                    GtkTreeIter iter;
                                    gtk_tree_model_iter_nth_child(GTK_TREE_MODEL(store()), &iter, nullptr, row);
                                    gtk_list_store_set(store(), &iter, 0, text.c_str(), -1);
                                });
    }
}

// GTK leaves it to this handler to store the text; without it the row would show its old content
// again. The blank rows come next, then the buttons, which depend on what the list holds now.
static void source_edited(GtkCellRenderer *, const char *path, const char *text, ConsolidateDialog *dialog)
{
    GtkTreeIter iter;
    if (gtk_tree_model_get_iter_from_string(GTK_TREE_MODEL(dialog->store()), &iter, path))
        gtk_list_store_set(dialog->store(), &iter, 0, text, -1);
    dialog->keep_empty_rows();
    dialog->update_sensitivity();
    field_complain(GTK_WIDGET(dialog->list()), nullptr);
}

// The text reaches the list only when the edit ends. Listening to the field itself lets obstacle()
// be asked again at each keystroke.
static void editing_started(GtkCellRenderer *, GtkCellEditable *field, const char *, ConsolidateDialog *dialog)
{
    dialog->edited = QDL_EXPR_ENTRY(field);
    dialog->on<&ConsolidateDialog::update_sensitivity>(field, "changed");
}

void ConsolidateDialog::source_selected()
{
    gtk_widget_set_sensitive(widget("delete"), tree_selection_get_row(gtk_tree_view_get_selection(list())) >= 0);
}

// Removing a blank row is harmless to the list's shape, as keep_empty_rows() puts another one at
// the end. The rows below move up, which is why the followers must be rebuilt there.
void ConsolidateDialog::remove()
{
    GtkTreeIter iter;
    if (gtk_tree_selection_get_selected(gtk_tree_view_get_selection(list()), nullptr, &iter))
        gtk_list_store_remove(store(), &iter);
    keep_empty_rows();
    update_sensitivity();
}

void ConsolidateDialog::clear()
{
    gtk_list_store_clear(store());
    keep_empty_rows();
    update_sensitivity();
}

// None, after saying which, when one isn't a range.
std::optional<std::vector<GlobalRange>> ConsolidateDialog::read_sources()
{
    std::vector<GlobalRange> ranges;
    for (const std::string &text : sources()) {
        // Blank rows are there to type into and don't count as mistakes.
        if (text.empty())
            continue;
        std::vector<OwnedValue> value;
        if (Value *range = global_range_parse(sheet, text.c_str()))
            value.emplace_back(range);
        // A text that can't be parsed leaves the vector empty, so it ends in the same complaint as
        // a value that yields no range. The first such row stops the reading, and the ranges found
        // before it are dropped.
        const std::vector<GlobalRange> found = tool_input(value, sheet);
        if (found.empty()) {
            field_complain(GTK_WIDGET(list()),
                           text_printf(_("Specification %s does not define a region"), text.c_str()).c_str());
            return {};
        }
        ranges.push_back(found.front());
    }
    return ranges;
}

// ---- Running

const char *ConsolidateDialog::obstacle()
{
    // What is being typed counts before it is in the list: with all rows blank and "A1:B5" in the
    // open field, the ranges are no obstacle any more.
    const bool is_typing = edited && !qdl_expr_entry_is_blank(edited.get());
    if (!is_typing && std::ranges::all_of(sources(), &std::string::empty))
        return _("Choose the ranges to combine.");
    return output_obstacle();
}

// Acts only when the first label box is switched on or the last one off. With the row box active,
// ticking the column box leaves has_labels true, and the user's own choice for copying the labels
// stays.
void ConsolidateDialog::labels_changed()
{
    const bool has_labels = is_active("labels_row") || is_active("labels_col");
    if (gtk_widget_get_sensitive(widget("labels_copy")) == int(has_labels))
        return;
    gtk_widget_set_sensitive(widget("labels_copy"), has_labels);
    set_active("labels_copy", has_labels); // figures without their names would say nothing
    // Rows that belong to a label are found once; after sorting, other ones stand where a formula looks.
    qdl_dao_set_put(gdao, true, !has_labels);
}

void ConsolidateDialog::run()
{
    std::optional<std::vector<GlobalRange>> sources = read_sources();
    if (!sources)
        return;
    // Asked before the engine starts, so that a refusal leaves the sheet untouched and the dialog
    // open. Only the first range with hidden rows is named.
    const auto filtered = std::ranges::find_if(*sources, tool_has_filtered_rows);
    if (filtered != sources->end() && // perhaps on a sheet that nobody sees now
        !quadrel_dialog_question_yes_no(window(),
                                        text_printf(_("A filter hides rows of \"%s\".  Combine the others alone?"),
                                                    filtered->sheet->name_unquoted.c_str())
                                            .c_str(),
                                        false))
        return;
    // Shared, because is_empty is read here after the engine has had the parameters.
    auto specs = std::make_shared<QdlConsolidate>();
    // The position in the combo box is the index into functions, so both must keep the same order:
    // position 3 is AVERAGE.
    specs->function = functions[gtk_combo_box_get_active(GTK_COMBO_BOX(widget("function")))];
    // The iterator filtered points into this vector, so the move has to come after its last use.
    specs->src = std::move(*sources);
    specs->left_labels = is_active("labels_col");
    specs->top_labels = is_active("labels_row");
    specs->copy_labels = is_active("labels_copy");
    if (refused(run_engine(specs, tool_consolidate_engine)) && specs->is_empty)
        field_complain(GTK_WIDGET(list()), _("Nothing that can be combined was found in these ranges."));
}

// ---- Opening

// The icon at the end of a row does what that of an entry does. What is pressed is edited, too.
static gboolean row_pressed(GtkTreeView *list, GdkEventButton *event)
{
    GtkTreeViewColumn *column = nullptr;
    // The position is relative to the window of the event, and gtk_tree_view_get_path_at_pos
    // expects that of the rows; a press elsewhere, as on a header, must not be looked up. Column 1
    // is the icon, by the order in build_list().
    if (event->window == gtk_tree_view_get_bin_window(list) &&
        gtk_tree_view_get_path_at_pos(list, int(event->x), int(event->y), nullptr, &column, nullptr, nullptr) &&
        column == gtk_tree_view_get_column(list, 1) && !dialog_unroll(GTK_WIDGET(list)))
        dialog_roll_up(GTK_WIDGET(list));
    // False lets the press go on to the tree view, which selects the row and starts the edit.
    return false;
}

static void build_list(ConsolidateDialog *dialog)
{
    GtkTreeView *list = dialog->list();
    // The view takes its own reference to the model, so this one may end with the function.
    const Ref store(gtk_list_store_new(1, G_TYPE_STRING));
    gtk_tree_view_set_model(list, GTK_TREE_MODEL(store.get()));
    GtkCellRenderer *renderer = quadrel_cell_renderer_expr_entry_new(dialog->wbcg);
    g_object_set(renderer, "editable", true, nullptr);
    g_signal_connect(renderer, "edited", G_CALLBACK(source_edited), dialog);
    g_signal_connect(renderer, "editing-started", G_CALLBACK(editing_started), dialog);
    GtkTreeViewColumn *text = gtk_tree_view_column_new_with_attributes(nullptr, renderer, "text", 0, nullptr);
    gtk_tree_view_column_set_expand(text, true);
    gtk_tree_view_append_column(list, text);
    g_signal_connect(list, "button-press-event", G_CALLBACK(row_pressed), nullptr);
    tree_view_edit_at_click(text);
    GtkCellRenderer *icon = gtk_cell_renderer_pixbuf_new();
    g_object_set(icon, "icon-name", stock_icon_name("Quadrel_ExprEntry"), nullptr);
    gtk_tree_view_append_column(list, gtk_tree_view_column_new_with_attributes(nullptr, icon, nullptr));
    dialog->on<&ConsolidateDialog::source_selected>(gtk_tree_view_get_selection(list), "changed");
}

static void list_selection(ConsolidateDialog *dialog)
{
    SheetView *sv = wb_control_cur_sheet_view(dialog->wbcg);
    // A lone cell is merely where the cursor stands, and is not taken for a source.
    if (const Range *first = selection_first_range(sv, nullptr, nullptr); first && !range_is_singleton(first))
        selection_foreach_range(sv, true, [&](SheetView *, const Range *r) {
            // Each range goes on top, so the list shows them in the reverse of the order in which
            // they are visited: A1:A5, then C1:C5 gives C1:C5 first.
            dialog->add_source(0, OwnedText(global_range_name(dialog->sheet, r)).get());
            return true;
        });
    dialog->keep_empty_rows();
}

void dialog_consolidate(WorkbookControlGUI *wbcg)
{
    auto *dialog = dialog_tool_new<ConsolidateDialog>(wbcg, wbcg_cur_sheet(wbcg),
                                                      {"consolidate-dialog", "consolidate.ui", "Consolidate", nullptr});
    if (!dialog)
        return;
    // Set here as well as in labels_changed(), which returns early if the copy box already suits
    // the label boxes.
    qdl_dao_set_put(dialog->gdao, true, true);
    build_list(dialog);
    list_selection(dialog);
    dialog->clicked<&ConsolidateDialog::remove>("delete");
    dialog->clicked<&ConsolidateDialog::clear>("clear");
    for (const char *id : {"labels_row", "labels_col"})
        dialog->on<&ConsolidateDialog::labels_changed>(dialog->widget(id), "toggled");
    // The handlers run once by hand, since no signal has told them of the state in which the
    // dialog opens.
    dialog->labels_changed();
    dialog->source_selected();
    dialog->update_sensitivity();
    dialog->show();
    gtk_widget_grab_focus(dialog->widget("function"));
}
