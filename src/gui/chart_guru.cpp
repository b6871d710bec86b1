#include "gui/chart_guru.h"

#include "charts/axis.h"
#include "charts/persist.h"
#include "core/command/cmd_chart.h"
#include "core/formula/parser.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/workbook/workbook.h"
#include "gui/sheet_tabs.h"
#include "gui/workbook_control_gui.h"
#include "objects/chart_data.h"
#include "objects/graph_object.h"
#include "objects/plot_selection.h"
#include "widgets/fields.h"

#include <algorithm>

// ---- The fields in which data is picked

namespace
{
struct DimensionEditor {
    QdlExprEntry *entry;
    Weak<GObject> dataset; // the chart may lose it while its page is open
    int dim_i;
    OvgDataKind kind;
    std::string read;     // the text that the dimension holds, or that was refused
    bool refused = false; // then it holds what it held before
};
} // namespace

// "Q1" is a quarter, unless that cell has something to show. Who points at a cell gets "$Q$1".
static bool is_word(const char *text, const CellRef &cell)
{
    return !strpbrk(text, "$!") && sheet_is_cell_empty(cell.sheet, cell.col, cell.row);
}

// A title, a name, or a bound of an axis. Words stay words, whatever they would mean in a formula: "2020-2024", "km/h". A
// reference, a text in quotes and what begins with "=" are expressions; a bound is read as a cell reads it.
static OwnedExpr read_scalar(const OvgDataset *set, int dim_i, const char *text, Sheet *sheet)
{
    const bool is_formula = *text == '=', is_bound = IS_OVG_AXIS(set);
    if (is_bound && !is_formula)
        if (const auto bound = axis_entry_read(reinterpret_cast<const OvgAxis *>(set), OvgAxisElem(dim_i), text))
            return OwnedExpr(qdl_expr_new_constant(value_new_float(*bound)));
    ParsePos pos;
    OwnedExpr expr(qdl_expr_parse_str(text + is_formula, parse_pos_init_sheet(&pos, sheet),
                                      QDL_EXPR_PARSE_ABS_COLS | QDL_EXPR_PARSE_ABS_ROWS | QDL_EXPR_PARSE_NEED_SHEET |
                                          QDL_EXPR_PARSE_NAMES_AS_STRINGS,
                                      qdl_expr_conventions_default, nullptr));
    const bool refers = expr && (expr->oper == QDL_EXPR_OP_CELLREF ? !is_word(text, expr->ref)
                                                                   : bool(OwnedValue(qdl_expr_get_range(expr.get()))));
    const bool is_quoted = expr && *text == '"' && expr->oper == QDL_EXPR_OP_CONSTANT;
    if (!expr || !(is_formula || is_bound || refers || is_quoted))
        expr.reset(qdl_expr_new_constant(value_new_string(text)));
    return expr;
}

// What a person would type for it.
static std::string written(const OvgDataset *set, int dim_i, const OvData *data)
{
    const std::string text = ov_data_as_str(data);
    Sheet *sheet = object_is_a(data, qdl_ov_data_scalar_get_type()) ? qdl_ov_data_get_sheet(data) : nullptr;
    const QdlExpr *expr = sheet ? qdl_ov_data_get_expr(data) : nullptr;
    if (!expr)
        return text;
    const Value *constant = expr->oper == QDL_EXPR_OP_CONSTANT ? expr->constant : nullptr;
    const bool is_bound = IS_OVG_AXIS(set) && constant && value_type_is_number(constant->type);
    const std::string plain = is_bound ? axis_entry_text(reinterpret_cast<const OvgAxis *>(set), OvgAxisElem(dim_i),
                                                         value_get_as_float(constant))
                              : constant && constant->type == VALUE_STRING ? value_peek_string(constant)
                                                                           : text;
    // A bound that was typed is a fraction to the program, and a whole number once it comes from a file.
    const OwnedExpr bound(is_bound ? qdl_expr_new_constant(value_new_float(value_get_as_float(constant))) : nullptr);
    for (const std::string &way : {plain, text})
        if (qdl_expr_equal(read_scalar(set, dim_i, way.c_str(), sheet).get(), bound ? bound.get() : expr))
            return way;
    return "=" + text;
}

// False, with the reason, when the text can't be read.
static bool read_expression(const DimensionEditor &editor, Sheet *sheet, OwnedExpr &expr, std::string &problem,
                            bool select_fault)
{
    if (qdl_expr_entry_is_blank(editor.entry))
        return true;
    if (editor.kind == OVG_DATA_KIND_SCALAR) {
        expr =
            read_scalar(OVG_DATASET(editor.dataset.get()), editor.dim_i, qdl_expr_entry_get_text(editor.entry), sheet);
        return true;
    }
    ParsePos pos;
    ParseError error;
    expr.reset(qdl_expr_entry_parse(editor.entry, parse_pos_init_sheet(&pos, sheet), &error, select_fault,
                                    QDL_EXPR_PARSE_NAMES_AS_STRINGS));
    if (expr)
        return true;
    g_return_val_if_fail(!error.message.empty(), false);
    problem = error.shown_fault().text;
    return false;
}

// Gives why the text can't be read; an empty text when the dimension has it now.
static std::string take_text(DimensionEditor *editor, bool will_tell)
{
    if (!gtk_widget_is_sensitive(GTK_WIDGET(editor->entry)) || !editor->dataset || !editor->entry->scg)
        return {};
    Sheet *sheet = editor->entry->scg->sheet;
    OwnedExpr expr;
    std::string problem;
    if (!read_expression(*editor, sheet, expr, problem, will_tell)) {
        if (will_tell) {
            editor->read = qdl_expr_entry_get_text(editor->entry);
            editor->refused = true;
        }
        return problem;
    }
    editor->read = qdl_expr_entry_get_text(editor->entry);
    editor->refused = false;
    static constexpr decltype(&qdl_ov_data_scalar_new_expr) makers[] = {
        qdl_ov_data_scalar_new_expr, qdl_ov_data_vector_new_expr, qdl_ov_data_matrix_new_expr};
    ovg_dataset_set_dim(OVG_DATASET(editor->dataset.get()), editor->dim_i,
                        expr ? makers[editor->kind](sheet, expr.release()) : nullptr);
    return {};
}

static bool has_new_text(const DimensionEditor *editor)
{
    return editor->read != qdl_expr_entry_get_text(editor->entry);
}

static void update_dimension(DimensionEditor *editor)
{
    if (const std::string problem = take_text(editor, true); !problem.empty())
        wb_control_validation_msg(editor->entry->scg->wbc, VALIDATION_STYLE_PARSE_ERROR, nullptr, problem.c_str());
}

// The chart shows what was typed as soon as another field or button is used. Who goes to the grid is still picking, and
// nobody is told of a fault on the way to Cancel.
static gboolean field_left(DimensionEditor *editor)
{
    if (gtk_window_has_toplevel_focus(GTK_WINDOW(gtk_widget_get_toplevel(GTK_WIDGET(editor->entry)))) &&
        has_new_text(editor))
        (void)take_text(editor, false);
    return false;
}

// What was typed also counts when the page is left, but not when the whole window goes: that was accepted before, or
// cancelled.
static void page_left(DimensionEditor *editor)
{
    if (gtk_widget_get_visible(gtk_widget_get_toplevel(GTK_WIDGET(editor->entry))) && has_new_text(editor))
        update_dimension(editor);
}

// A chart isn't accepted while a field says something else than it has.
static bool finish_page(OvgDataAllocator *dalloc, GtkWidget *part)
{
    if (IS_QDL_EXPR_ENTRY(part)) {
        auto *editor = static_cast<DimensionEditor *>(g_object_get_data(G_OBJECT(part), "editor"));
        if (!editor || !(editor->refused || has_new_text(editor)))
            return true;
        const std::string problem = take_text(editor, true);
        if (!problem.empty())
            field_complain(part, problem.c_str());
        return problem.empty();
    }
    if (!GTK_IS_CONTAINER(part))
        return true;
    const Owned<GList, g_list_free> children(gtk_container_get_children(GTK_CONTAINER(part)));
    for (GList *child = children.get(); child; child = child->next)
        if (!finish_page(dalloc, GTK_WIDGET(child->data)))
            return false;
    return true;
}

static GtkWidget *editor_new(OvgDataAllocator *dalloc, OvgDataset *set, int dim_i, OvgDataKind kind)
{
    GtkWidget *widget = qdl_expr_entry_new(WORKBOOK_CONTROL_GUI(dalloc), true);
    QdlExprEntry *entry = QDL_EXPR_ENTRY(widget);
    auto *editor = new DimensionEditor{entry, Weak<GObject>(reinterpret_cast<GObject *>(set)), dim_i, kind};
    g_object_set_data_full(G_OBJECT(widget), "editor", editor,
                           [](void *data) { delete static_cast<DimensionEditor *>(data); });
    qdl_expr_entry_set_update_policy(entry, QDL_UPDATE_DISCONTINUOUS);
    gtk_entry_set_width_chars(qdl_expr_entry_get_entry(entry), 12); // the guru is narrow
    if (const OvData *data = ovg_dataset_get_dim(set, dim_i))
        qdl_expr_entry_load_from_text(
            entry, (kind == OVG_DATA_KIND_SCALAR ? written(set, dim_i, data) : ov_data_as_str(data)).c_str());
    editor->read = qdl_expr_entry_get_text(entry);
    qdl_expr_entry_set_flags(entry, QDL_EE_ABS_COL | QDL_EE_ABS_ROW, QDL_EE_MASK);
    g_signal_connect_swapped(widget, "update", G_CALLBACK(update_dimension), editor);
    g_signal_connect_swapped(entry->entry, "focus-out-event", G_CALLBACK(field_left), editor);
    for (const char *signal : {"unmap", "unrealize"})
        g_signal_connect_swapped(widget, signal, G_CALLBACK(page_left), editor);
    return widget;
}

void chart_data_allocator_fill(OvgDataAllocatorIface *iface)
{
    iface->allocate = [](OvgDataAllocator *dalloc, OvgPlot *plot) {
        sv_selection_to_plot(wb_control_cur_sheet_view(WORKBOOK_CONTROL_GUI(dalloc)), plot);
    };
    iface->editor = editor_new;
    iface->finish = finish_page;
}

// ---- The guru

namespace
{
// The cells that an open guru reads. Another window may move them meanwhile, or delete their sheet, with which the guru ends.
struct GuruCells {
    GuruCells(GtkWidget *guru, Sheet *sheet) : guru(guru), sheet(sheet), data(ovg_guru_get_graph(guru), sheet)
    {
        // Commands that take sheets away tell of the new order alone.
        for (const char *signal : {"sheet_deleted", "sheet_order_changed"})
            watch.emplace_back(sheet->workbook, signal, G_CALLBACK(sheets_changed), this);
    }
    static void sheets_changed(Workbook *wb, GuruCells *self)
    {
        if (std::ranges::find(wb->sheets, self->sheet) == wb->sheets.end())
            gtk_widget_destroy(self->guru); // and this record with it
    }

    GtkWidget *guru;
    Sheet *sheet;
    AttachedGraph data;
    std::vector<Connection> watch;
};
} // namespace

static void guru_closed(GtkWidget *, WorkbookControlGUI *wbcg)
{
    wbcg_edit_detach_guru(wbcg);
    wbcg_edit_finish(wbcg, WBC_EDIT_REJECT);
    wbcg_stay_on_page(wbcg); // where cells were picked last
}

void sheet_object_graph_guru(WorkbookControlGUI *wbcg, OvgGraph *graph, std::function<void(OvgGraph *graph)> done)
{
    if (GtkWidget *open = wbcg_edit_get_guru(wbcg)) { // one dialog picks ranges at a time
        gtk_window_present(GTK_WINDOW(open));
        return;
    }
    GtkWidget *guru =
        ovg_guru(graph, OVG_DATA_ALLOCATOR(wbcg), QDL_CMD_CONTEXT(wbcg), wbcg_toplevel(wbcg), std::move(done));
    if (!guru)
        return;
    wbcg_edit_attach_guru(wbcg, guru);
    auto *cells = new GuruCells(guru, wbcg_cur_sheet(wbcg));
    g_signal_connect_data(guru, "destroy", G_CALLBACK(+[](GtkWidget *, GuruCells *cells) { delete cells; }), cells,
                          nullptr, GConnectFlags(0));
    ovg_guru_guard(guru);
    g_signal_connect(guru, "destroy", G_CALLBACK(guru_closed), wbcg);
}

static bool are_alike(OvgGraph *edited, const SheetObject *so, const OvgGraph *before)
{
    const AttachedGraph data(edited, so->sheet);
    return ovg_object_as_text(edited) == ovg_object_as_text(before);
}

void chart_guru_init()
{
    sheet_object_graph_edit = [](SheetObject *so, SheetControl *sc) {
        OvgGraph *before = sheet_object_graph_get_ovg(so);
        sheet_object_graph_guru(
            WORKBOOK_CONTROL_GUI(sc->wbc), before,
            [wbc = sc->wbc, object = Ref<SheetObject>::share(so), old = Ref<OvgGraph>::share(before)](OvgGraph *graph) {
                // It may have been deleted meanwhile, or only looked at.
                if (object->sheet && !are_alike(graph, object.get(), old.get()))
                    (void)cmd_so_graph_config(wbc, object.get(), G_OBJECT(graph), G_OBJECT(old.get()));
            });
    };
}
