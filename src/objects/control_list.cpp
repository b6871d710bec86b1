/*
 * Lists and combos are two faces of one object: some texts, and the number of the one chosen. The
 * Content link fills the texts from a range and the Output link sets the number from a cell;
 * control_update then has show_list or show_combo bring the widgets in line. A choice by hand goes
 * the other way, through row_selected into the object, its widgets and the linked cell. The
 * widgets share one GtkListStore, which set_texts replaces instead of altering.
 */
#include "objects/control_list.h"

#include "core/format/format_render.h"
#include "core/formula/eval_pos.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell.h"
#include "core/sheet/cell_store.h"
#include "core/workbook/workbook.h"
#include "widgets/fields.h"
#include "widgets/text_combo.h"
#include "widgets/tree_rows.h"

namespace
{
// The texts and rows are replaced together in set_texts. The chosen number counts from 1 and may
// lie beyond the last text, since it is what the cell gives; both show functions test it.
struct SheetWidgetListBaseFields {
    std::vector<std::string> texts;
    Ref<GtkListStore> rows; // the same, for its widgets
    int chosen = 0;         // 0: none
};
struct SheetWidgetListBase : SheetObjectWidget, SheetWidgetListBaseFields {};
} // namespace

static SheetWidgetListBase *list_of(const SheetObject *so)
{
    return static_cast<SheetWidgetListBase *>(control_of(so));
}

// ---- What it offers

// A range of several rows offers its first column.
static std::vector<std::string> texts_in(const Value *value, const EvalPos &pos)
{
    std::vector<std::string> texts;
    Sheet *sheet, *last_sheet;
    Range range;
    if (value->type != VALUE_CELLRANGE)
        return texts;
    rangeref_normalize(value_get_rangeref(value), &pos, &sheet, &last_sheet, &range);
    if (!IS_SHEET(sheet))
        return texts;
    // B2:D4 offers B2, B3 and B4, while the single row B2:D2 offers B2, C2 and D2.
    const bool runs_down = range_height(&range) > 1;
    if (runs_down)
        range.end.col = range.start.col;
    sheet_each_record(sheet, range, cell_bring_up_to_date); // all first: values are replaced
    sheet_look_at_cells(sheet, range, [&](const Cell *cell) {
        if (cell_is_blank(cell))
            return;
        // A text's number follows from its cell's place, so a blank cell in between leaves an
        // empty text, and blanks at the end add none. A1:A5 with entries in A1 and A3 gives three
        // texts, the second empty.
        const size_t i = size_t(runs_down ? cell->pos.row - range.start.row : cell->pos.col - range.start.col);
        texts.resize(std::max(texts.size(), i + 1));
        texts[i] = format_value(cell_get_format(cell), cell->value, nullptr, -1, workbook_date_conv(sheet->workbook));
    });
    return texts;
}

static void set_texts(SheetWidgetListBase *list, std::vector<std::string> texts)
{
    // Equal texts keep the store, and with it the selection and scrolling of the widgets. A new
    // object has no texts either, but still needs a store, hence the test of rows.
    if (list->rows && texts == list->texts)
        return;
    list->texts = std::move(texts);
    // A new store is how the show functions notice the change: they compare it with the model they
    // have.
    list->rows = Ref(gtk_list_store_new(1, G_TYPE_STRING));
    for (const std::string &text : list->texts)
        gtk_list_store_insert_with_values(list->rows.get(), nullptr, -1, 0, text.c_str(), -1);
    control_update(list);
}

static void follow_content(SheetObject *so, const Value *value)
{
    EvalPos pos;
    eval_pos_init_dep(&pos, &control_of(so)->links[CONTROL_LIST_CONTENT].dep);
    set_texts(list_of(so), texts_in(value, pos));
}

// ---- What is chosen

static void follow_output(SheetObject *so, const Value *value)
{
    list_of(so)->chosen = value_get_as_int(value);
    control_update(so);
}

static void row_selected(GtkTreeSelection *selection, SheetObject *so)
{
    const int row = tree_selection_get_row(selection);
    // The flag is up while the control selects a row itself; without this test, showing the cell's
    // value would write it back.
    if (control_of(so)->being_updated || row < 0)
        return;
    // The first row is 0 here and 1 in the cell. The choice is stored before it is written, so it
    // holds without a linked cell too, and a refused write sets it back through follow_output.
    list_of(so)->chosen = row + 1;
    control_update(so);
    control_link_write(&control_of(so)->links[CONTROL_LIST_OUTPUT], OwnedValue(value_new_int(list_of(so)->chosen)));
}

// ---- The classes

static void constructed(GObject *object)
{
    object_parent_class<SheetWidgetListBase, GObjectClass>()->constructed(object);
    // Makes the empty store, so that the show functions have one before any content arrives.
    set_texts(reinterpret_cast<SheetWidgetListBase *>(object), {});
}

GType sheet_widget_list_base_get_type()
{
    // Static, as the class keeps only a span of them. Their order must match CONTROL_LIST_CONTENT
    // and CONTROL_LIST_OUTPUT, which index the links. Output alone can report a choice, which
    // control_link_choose needs to save it.
    static constexpr ControlLinkKind links[] = {
        {"Content", "ListContent", follow_content, true},
        {"Output", "ListOutput", follow_output, false,
         [](const SheetObject *so) { return value_new_int(list_of(so)->chosen); }}};
    static const GType type =
        object_class_register<SheetWidgetListBase, SheetWidgetListBaseFields, SheetObjectWidgetClass>(
            "SheetWidgetListBase", sheet_object_widget_get_type(),
            [](SheetObjectWidgetClass *klass) {
                klass->constructed = constructed;
                klass->links = links;
                klass->user_config = control_user_config;
            },
            nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

static GtkWidget *new_list(SheetObject *so, SheetControl *)
{
    GtkWidget *view = gtk_tree_view_new();
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(view), false);
    gtk_tree_view_set_enable_search(GTK_TREE_VIEW(view), false);
    gtk_tree_view_append_column(GTK_TREE_VIEW(view), gtk_tree_view_column_new_with_attributes(
                                                         nullptr, gtk_cell_renderer_text_new(), "text", 0, nullptr));
    g_signal_connect(gtk_tree_view_get_selection(GTK_TREE_VIEW(view)), "changed", G_CALLBACK(row_selected), so);
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    // A tree view scrolls by itself and needs no viewport, so it is the direct child, where
    // show_list looks for it.
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    qdl_widget_disable_focus(scrolled);
    return scrolled;
}

static void show_list(SheetObject *so, GtkWidget *scrolled)
{
    const SheetWidgetListBase *list = list_of(so);
    auto *view = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(scrolled)));
    // Setting a model drops the selection, so it is done only for another store.
    if (gtk_tree_view_get_model(view) != GTK_TREE_MODEL(list->rows.get()))
        gtk_tree_view_set_model(view, GTK_TREE_MODEL(list->rows.get()));
    GtkTreeSelection *selection = gtk_tree_view_get_selection(view);
    GtkTreeIter iter;
    if (list->chosen < 1 ||
        !gtk_tree_model_iter_nth_child(GTK_TREE_MODEL(list->rows.get()), &iter, nullptr, list->chosen - 1)) {
        gtk_tree_selection_unselect_all(selection);
        return;
    }
    // A row that is already selected isn't scrolled to again, so an update doesn't move a list
    // through which a person is looking.
    if (gtk_tree_selection_iter_is_selected(selection, &iter))
        return;
    gtk_tree_selection_select_iter(selection, &iter);
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_model_get_path(GTK_TREE_MODEL(list->rows.get()), &iter));
    gtk_tree_view_scroll_to_cell(view, path.get(), nullptr, false, 0, 0);
}

GType sheet_widget_list_get_type()
{
    static const GType type = object_class_derive<SheetWidgetListBase, SheetObjectWidgetClass>(
        "SheetWidgetList", sheet_widget_list_base_get_type(), [](SheetObjectWidgetClass *klass) {
            klass->create_widget = new_list;
            klass->show = show_list;
        });
    return type;
}

static GtkWidget *new_combo(SheetObject *so, SheetControl *)
{
    GtkWidget *combo = ov_combo_text_new(nullptr);
    // The combo passes itself first, so row_selected can't be connected directly.
    static constexpr auto selected = +[](OvComboText *, GtkTreeSelection *selection, SheetObject *so) -> gboolean {
        row_selected(selection, so);
        return false; // it is taken
    };
    g_signal_connect(combo, "selection_changed", G_CALLBACK(selected), so);
    GtkWidget *text = ov_combo_text_get_entry(reinterpret_cast<OvComboText *>(combo));
    // Lets the entry shrink, so that the combo can fit a narrow cell.
    gtk_entry_set_width_chars(GTK_ENTRY(text), 1);
    // Nothing is typed there: a press opens the list, as on the arrow.
    static constexpr auto pressed = +[](GtkWidget *, GdkEvent *event, OvComboBox *combo) -> gboolean {
        return gtk_widget_event(combo->arrow_button, event);
    };
    g_signal_connect(text, "button-press-event", G_CALLBACK(pressed), combo);
    qdl_widget_disable_focus(combo);
    return combo;
}

static void show_combo(SheetObject *so, GtkWidget *widget)
{
    const SheetWidgetListBase *list = list_of(so);
    auto *combo = reinterpret_cast<OvComboText *>(widget);
    if (gtk_tree_view_get_model(GTK_TREE_VIEW(combo->list)) != GTK_TREE_MODEL(list->rows.get()))
        ov_combo_text_set_items(combo, list->rows.get());
    // With four texts, 1 to 4 show theirs, while 0 and 5 show an empty one.
    const bool has_text = list->chosen >= 1 && size_t(list->chosen) <= list->texts.size();
    ov_combo_text_set_text(combo, has_text ? list->texts[size_t(list->chosen) - 1].c_str() : "",
                           OV_COMBO_TEXT_FROM_TOP);
}

GType sheet_widget_combo_get_type()
{
    static const GType type = object_class_derive<SheetWidgetListBase, SheetObjectWidgetClass>(
        "SheetWidgetCombo", sheet_widget_list_base_get_type(), [](SheetObjectWidgetClass *klass) {
            // The base class's constructed reads this and sets SO_FLAG_OF_ROW on each new combo.
            klass->is_of_row = true;
            klass->create_widget = new_combo;
            klass->show = show_combo;
        });
    return type;
}
