/*
 * Edits one function call as a tree of arguments, while the window's edit line shows the whole
 * formula. The call tree and the text around the call are the source; show_calls writes the list
 * and the edit line from them after each change. The dialog is attached to the window as its guru,
 * so a function chosen in the selector finds its way back through dialog_formula_guru to
 * come_back. Accepting ends the cell's editing, and destroying the dialog rejects whatever was not
 * accepted. Steps that must wait for the list run from idle timers.
 */
#include "base/text.h"
#include "core/format/recognise.h"
#include "core/formula/expr.h"
#include "core/formula/parser.h"
#include "core/formula/print.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/entered_text.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "dialogs/call_tree.h"
#include "dialogs/dialogs.h"
#include "dialogs/function_selector.h"
#include "dialogs/window_dialog.h"
#include "widgets/cell_renderers.h"
#include "widgets/dialog.h"
#include "widgets/followed_references.h"
#include "widgets/screen_fit.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <ranges>

namespace
{

// Serves twice: as the dialog's key in the window, and as the name under which the dialog widget
// carries its FormulaGuru.
constexpr char KEY[] = "formula-guru-dialog";

struct FormulaGuru : WindowDialog {
    // Null until the first function is chosen, unless the cell had a call to begin with.
    std::unique_ptr<CallNode> root;
    // For "=2*SUM(A1)+1" these are "=2*" and "+1". A new formula has only the equals sign.
    std::string prefix = "=", suffix; // of the formula, around the call
    std::string stored;               // the cell's whole formula; empty: it has none with a call
    bool is_array = false;
    std::vector<int> active; // the argument for which a function is being chosen; empty: the whole call
    GtkTreeView *view = nullptr;
    // Refilling the list moves its selection, and selection_changed must not act on a list that is
    // half built.
    bool updating = false;     // the dialog itself changes its fields
    int width = 0, height = 0; // of the whole window, while it is compact
    Timer going_on;            // to another argument, once the list has put away the editor of this one
    int step = 0;              // that many rows further
    std::vector<std::unique_ptr<FollowedReferences>> references; // in what was typed, and around the call
    Timer rereading;                                             // of the rows, once all of them have followed

    ~FormulaGuru() override;
    void selection_changed();
    void choose_nested();
    void clear();
    void compact_toggled();
    void keep_in_view(); // the selected row
    void accept();

    void show_calls(const CallNode *edited);
    void follow_references();
    void edit_argument(const CallNode *node);
    void edit_fault();
    CallNode *node_at(const std::vector<int> &path) const; // null when there is none
    CallNode *selected() const;
    void come_back(QdlFunc *func);
};

// IS_ARGUMENT makes a row editable. The order must match the types with which build_list makes the
// store.
enum Column { TEXT, IS_ARGUMENT, NAME, TYPE, COLUMN_COUNT };

using Path = Owned<GtkTreePath, gtk_tree_path_free>;

} // namespace

// ---- The tree

// The first number is the call's own row.
static std::vector<int> indices(GtkTreePath *path)
{
    int depth;
    // The array belongs to the path, so its numbers are copied before the path is freed.
    const int *all = gtk_tree_path_get_indices_with_depth(path, &depth);
    return {all, all + depth};
}

// Climbs from the node to the root and puts each position in front. The second argument of a call
// that is itself the first argument gives 0, 0, 1. node_at goes the other way.
static std::vector<int> path_of(const CallNode *node)
{
    std::vector<int> path;
    for (; node->parent; node = node->parent) {
        const auto &siblings = node->parent->args;
        path.insert(path.begin(),
                    int(std::ranges::find(siblings, node, &std::unique_ptr<CallNode>::get) - siblings.begin()));
    }
    path.insert(path.begin(), 0);
    return path;
}

CallNode *FormulaGuru::node_at(const std::vector<int> &path) const
{
    // The first number is skipped, as there is only one top row. A step before the first argument
    // makes a -1, which turns into a huge number in the cast and so gives null, just like a step
    // past the last.
    CallNode *node = path.empty() ? nullptr : root.get();
    for (size_t i = 1; node && i < path.size(); ++i)
        node = size_t(path[i]) < node->args.size() ? node->args[size_t(path[i])].get() : nullptr;
    return node;
}

CallNode *FormulaGuru::selected() const
{
    GtkTreeIter iter;
    GtkTreeModel *model;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(view), &model, &iter))
        return nullptr;
    return node_at(indices(Path(gtk_tree_model_get_path(model, &iter)).get()));
}

static void add_rows(GtkTreeStore *store, GtkTreeIter *parent, const CallNode *node)
{
    GtkTreeIter iter;
    // A node with a function is shown as a call and can't be typed over; the others can. Position
    // -1 appends, so rows keep the order of the arguments, on which the paths rely.
    gtk_tree_store_insert_with_values(store, &iter, parent, -1, TEXT, node->text.c_str(), IS_ARGUMENT, !node->func,
                                      NAME, node->name.c_str(), TYPE, node->type.c_str(), -1);
    for (const auto &argument : node->args)
        add_rows(store, &iter, argument.get());
}

// Visits the nodes without a function, at any depth, including those that are still empty.
static void each_typed(CallNode *node, const std::function<void(CallNode *argument)> &function)
{
    if (!node->func)
        function(node);
    for (const auto &argument : node->args)
        each_typed(argument.get(), function);
}

// Shows the calls, and the whole formula with the edited part selected in the edit line.
void FormulaGuru::show_calls(const CallNode *edited)
{
    const CallText call = call_text(root.get(), edited);
    GtkEntry *entry = wbcg_get_entry(wbcg);
    gtk_entry_set_text(entry, (prefix + call.text + suffix).c_str());
    // GTK counts characters, not bytes. The prefix of ="é"&SUM(A1) has 5 characters but 6 bytes,
    // and its size would put the selection one place too far right.
    const int start = int(g_utf8_strlen(prefix.c_str(), -1)) + call.start;
    gtk_editable_select_region(GTK_EDITABLE(entry), start, start + call.length);
    // Until something is typed, going elsewhere leaves the cell as it is.
    bool is_typed = !stored.empty();
    each_typed(root.get(), [&](const CallNode *argument) { is_typed |= !argument->text.empty(); });
    wbcg->edit_line.is_changed = is_typed && stored != gtk_entry_get_text(entry);

    updating = true;
    // Taken from the tree, not from the list, whose rows are about to go.
    const std::vector<int> path = path_of(edited ? edited : root.get());
    auto *store = GTK_TREE_STORE(gtk_tree_view_get_model(view));
    gtk_tree_store_clear(store);
    add_rows(store, nullptr, root.get());
    gtk_tree_view_expand_all(view);
    const Path cursor(gtk_tree_path_new_from_indicesv(const_cast<int *>(path.data()), path.size()));
    gtk_tree_view_set_cursor(view, cursor.get(), nullptr, false);
    updating = false;
    // Called by hand, since the signals were ignored while the list was filled.
    selection_changed();
    follow_references();
}

// Runs once after a batch of changes and replaces only the texts, so the rows themselves and the
// selection stay.
static gboolean show_texts_anew(void *data)
{
    auto *guru = static_cast<FormulaGuru *>(data);
    // The returned text is dropped; the call is made for the texts of the nodes, from which the
    // rows are then written.
    call_text(guru->root.get(), nullptr);
    const auto show = [](GtkTreeModel *store, GtkTreePath *path, GtkTreeIter *row, void *guru) -> gboolean {
        if (const CallNode *node = static_cast<FormulaGuru *>(guru)->node_at(indices(path)))
            gtk_tree_store_set(GTK_TREE_STORE(store), row, TEXT, node->text.c_str(), -1);
        // False lets the walk go on to the next row; the false at the end of the function keeps
        // the timer from running again.
        return false;
    };
    gtk_tree_model_foreach(gtk_tree_view_get_model(guru->view), show, guru);
    return false;
}

// The edit line's references follow their cells by themselves. The texts from which it is written must say the same.
void FormulaGuru::follow_references()
{
    // The callbacks below hold references to strings inside the nodes. They must be made anew
    // whenever the tree has changed, which show_calls does at its end.
    references.clear();
    const auto follow = [this](std::string &text) {
        references.push_back(std::make_unique<FollowedReferences>());
        references.back()->read(text.c_str(), {}, wbcg->editing_sheet,
                                [this, &text](const std::vector<FollowedReferences::Change> &changes) {
                                    FollowedReferences::write(text, changes);
                                    rereading = Timer::idle(show_texts_anew, this);
                                });
    };
    follow(prefix);
    follow(suffix);
    // Only what was typed is followed. The texts of calls are put together from these.
    each_typed(root.get(), [&](CallNode *argument) { follow(argument->text); });
}

void FormulaGuru::edit_argument(const CallNode *node)
{
    const std::vector<int> path = path_of(node);
    const Path row(gtk_tree_path_new_from_indicesv(const_cast<int *>(path.data()), path.size()));
    gtk_widget_grab_focus(GTK_WIDGET(view));
    // Column 2 is the last one that build_list appends, the one with the editable text; a new
    // column before it would change this number. The last argument opens its editor at once.
    gtk_tree_view_set_cursor(view, row.get(), gtk_tree_view_get_column(view, 2), true);
}

void FormulaGuru::selection_changed()
{
    if (updating)
        return;
    const CallNode *node = selected();
    gtk_widget_set_sensitive(widget("select_func"), node != nullptr);
    // The outermost call has no parent and can't be emptied, only replaced by another function.
    gtk_widget_set_sensitive(widget("trash"), node && node->parent);
    if (!node)
        return;
    // Marks the row's part of the formula. In "=SUM(A1,B2)" the second argument starts 7
    // characters into the call, and the prefix adds 1, so the selection starts at 8.
    const CallText call = call_text(root.get(), node);
    const int start = int(g_utf8_strlen(prefix.c_str(), -1)) + call.start;
    gtk_editable_select_region(GTK_EDITABLE(wbcg_get_entry(wbcg)), start, start + call.length);
}

// ---- What can be done

void FormulaGuru::choose_nested()
{
    const CallNode *node = selected();
    if (!node)
        return;
    // A path is kept, not the pointer, so that come_back can look the node up again and notice
    // when it isn't there.
    active = path_of(node);
    // Only hidden: the dialog and the cell's editing go on while the selector is open.
    gtk_widget_hide(dialog);
    dialog_function_select(wbcg);
}

void FormulaGuru::clear()
{
    CallNode *node = selected();
    if (!node || !node->parent)
        return;
    call_node_set_text(node, "");
    show_calls(node);
}

// Starts from the selected row, which show_calls has set to the argument just edited. It moves
// only among the arguments of the same call and stops at a nested call or at either end. A step of
// 0 opens the same argument again.
static gboolean go_on(void *data)
{
    auto *guru = static_cast<FormulaGuru *>(data);
    const CallNode *edited = guru->selected();
    if (!edited)
        return false;
    std::vector<int> next = path_of(edited);
    next.back() += guru->step;
    if (const CallNode *node = guru->node_at(next); node && !node->func)
        guru->edit_argument(node);
    return false;
}

// What is left hides less of the sheet.
void FormulaGuru::compact_toggled()
{
    const bool compact = is_active("zoom");
    // The size is read before anything is hidden, as it is the one to go back to.
    if (compact)
        gtk_window_get_size(window(), &width, &height);
    set_shown("dialog-action_area2", !compact);
    gtk_tree_view_set_headers_visible(view, !compact);
    gtk_scrolled_window_set_min_content_height(GTK_SCROLLED_WINDOW(widget("scrolled")), compact ? 50 : 180);
    if (compact) { // off the cells, over the menus and buttons
        int needed, left, top;
        // Asked for after the parts were hidden, so that it is the height of what is left.
        gtk_widget_get_preferred_height_for_width(GTK_WIDGET(window()), width, nullptr, &needed);
        // The dialog keeps its own left edge, but takes its top from the main window.
        gtk_window_get_position(window(), &left, nullptr);
        gtk_window_get_position(wbcg_toplevel(wbcg), nullptr, &top);
        window_resize_and_move(window(), width, needed, left, top);
    } else {
        gtk_window_resize(window(), width, height);
    }
    if (const CallNode *node = selected(); node && !node->func) { // cells that are picked go on into it
        step = 0;
        going_on = Timer::idle(go_on, this); // when the list has its new size
    }
}

void FormulaGuru::keep_in_view()
{
    GtkTreeIter iter;
    GtkTreeModel *rows;
    // Runs when the visible height of the list changes. Without alignment GTK scrolls as little as
    // it can, and not at all for a row in full view.
    if (gtk_tree_selection_get_selected(gtk_tree_view_get_selection(view), &rows, &iter))
        gtk_tree_view_scroll_to_cell(view, Path(gtk_tree_model_get_path(rows, &iter)).get(), nullptr, false, 0, 0);
}

// It is marked in the edit line.
void FormulaGuru::edit_fault()
{
    int fault = 0;
    // A refused formula has its fault at the start of the edit line's selection. Less the prefix,
    // that is a place within the call's text.
    gtk_editable_get_selection_bounds(GTK_EDITABLE(wbcg_get_entry(wbcg)), &fault, nullptr);
    fault -= int(g_utf8_strlen(prefix.c_str(), -1));
    const CallNode *faulty = nullptr;
    each_typed(root.get(), [&](const CallNode *argument) {
        const CallText call = call_text(root.get(), argument);
        // The end is exclusive, so an empty argument never matches. A fault in the text around the
        // call matches none, and then the window is only brought to the front.
        if (call.start <= fault && fault < call.start + call.length)
            faulty = argument;
    });
    gtk_window_present(window());
    if (faulty)
        edit_argument(faulty);
}

void FormulaGuru::accept()
{
    // Compared anew, because show_calls reports no change for a new call without typed arguments.
    // A function such as NOW() would otherwise never reach the cell.
    wbcg->edit_line.is_changed = stored != gtk_entry_get_text(wbcg_get_entry(wbcg));
    // After a success this object is gone, so nothing may follow that touches a member.
    if (!wbcg_edit_finish(wbcg, is_array ? WBC_EDIT_ACCEPT_ARRAY : WBC_EDIT_ACCEPT))
        edit_fault(); // otherwise this dialog has ended
}

// Enter leads from argument to argument, until one is left empty. Tab passes over empty ones, too.
static int pressed_step(bool is_empty)
{
    // Stays 0 when no key press led here, such as after a click elsewhere; then no other argument
    // is opened.
    guint key = 0;
    if (const Owned<GdkEvent, gdk_event_free> event(gtk_get_current_event()); event)
        gdk_event_get_keyval(event.get(), &key);
    switch (key) {
    case GDK_KEY_Return:
    case GDK_KEY_KP_Enter:
        return is_empty ? 0 : 1;
    case GDK_KEY_Tab:
    case GDK_KEY_KP_Tab:
        return 1;
    // Shift with Tab arrives as a key of its own and leads back.
    case GDK_KEY_ISO_Left_Tab:
        return -1;
    default:
        return 0;
    }
}

// "1,250.50" is one argument, though in a formula it would be two. `sheet`: null once the formula is given up.
static std::string one_argument(const char *text, Sheet *sheet)
{
    // Without a sheet there is no number, and the text is returned before the sheet or `pos` is
    // used.
    const OwnedValue number(sheet ? format_match_number(text, nullptr, workbook_date_conv(sheet->workbook)) : nullptr);
    ParsePos pos;
    // Text that parses as a formula stays as typed, and so do dates and times. Only a number that
    // is no valid expression goes on, and by then the last test has filled `pos`, which the
    // printing below needs.
    if (!number || (number->fmt && style_format_is_date_or_time(number->fmt)) ||
        OwnedExpr(qdl_expr_parse_str_simple(text, parse_pos_init_sheet(&pos, sheet))))
        return text;
    // Without its format the number is written plainly: "1,250.50" becomes 1250.5. The constant
    // gets a copy, as `number` still frees its own value.
    value_set_fmt(number.get(), nullptr);
    const OwnedExpr constant(qdl_expr_new_constant(value_dup(number.get())));
    return qdl_expr_as_string(constant.get(), &pos, qdl_expr_conventions_default);
}

static void argument_edited(GtkCellRenderer *, const char *path, const char *text, FormulaGuru *guru)
{
    if (CallNode *node = guru->node_at(indices(Path(gtk_tree_path_new_from_string(path)).get())); node && !node->func) {
        call_node_set_text(node, one_argument(text, guru->wbcg->editing_sheet).c_str());
        // Rebuilds the whole list, so the next argument can't be opened from its old row; go_on
        // looks for it later from the new selection.
        guru->show_calls(node);
        guru->step = pressed_step(!*text);
        if (guru->step != 0) // before the next key, which may have been typed already
            guru->going_on = Timer::idle(go_on, guru, G_PRIORITY_HIGH);
    }
}

// ---- Coming and going

FormulaGuru::~FormulaGuru()
{
    // Without a dialog there was nothing attached, and no editing to end.
    if (!dialog)
        return;
    // Comes first, so that the window no longer has this dialog as its guru while the rest is
    // taken down.
    wbcg_edit_detach_guru(wbcg);
    // A selector left open would have no dialog to bring its choice to.
    if (GtkWindow *selector = quadrel_dialog_raise_if_exists(wbcg_toplevel(wbcg), "function-selector-dialog"))
        gtk_widget_destroy(GTK_WIDGET(selector));
    wbcg_edit_finish(wbcg, WBC_EDIT_REJECT); // unless it was accepted
}

// The selector has closed. A function without arguments is complete.
void FormulaGuru::come_back(QdlFunc *func)
{
    // Null for `func` means that the choice was given up. The dialog then comes back as it was, or
    // closes if it never had a call.
    CallNode *node = func ? node_at(active) : nullptr;
    active.clear();
    if (!func && !root) {
        close();
        return;
    }
    if (func) {
        // An empty path means the whole call: a new tree replaces the old one, while the text
        // around it stays.
        if (!node) {
            root = std::make_unique<CallNode>();
            node = root.get();
        }
        call_node_set_function(node, func);
        show_calls(node);
    }
    // This looks at the outermost call, so a nested function without arguments doesn't end the
    // dialog.
    if (root->args.empty()) {
        accept();
        return;
    }
    gtk_widget_show_all(dialog);
    // Typing goes on in the first argument of the new function.
    if (node && !node->args.empty())
        edit_argument(node->args.front().get());
}

static void add_column(FormulaGuru *guru, const char *title, int column)
{
    gtk_tree_view_append_column(guru->view, gtk_tree_view_column_new_with_attributes(
                                                title, quadrel_cell_renderer_text_new(), "text", column, nullptr));
}

static void build_list(FormulaGuru *guru)
{
    // The types follow the order of the Column values.
    const Ref store(gtk_tree_store_new(COLUMN_COUNT, G_TYPE_STRING, G_TYPE_BOOLEAN, G_TYPE_STRING, G_TYPE_STRING));
    GtkWidget *view = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store.get()));
    atk_object_set_name(gtk_widget_get_accessible(view), _("Arguments"));
    guru->view = GTK_TREE_VIEW(view);
    gtk_container_add(GTK_CONTAINER(guru->widget("scrolled")), view);
    add_column(guru, _("Name"), NAME);
    add_column(guru, _("Type"), TYPE);
    GtkCellRenderer *renderer = quadrel_cell_renderer_expr_entry_new(guru->wbcg);
    GtkTreeViewColumn *edited_column = gtk_tree_view_column_new_with_attributes(
        _("Function/Argument"), renderer, "text", TEXT, "editable", IS_ARGUMENT, nullptr);
    gtk_tree_view_append_column(guru->view, edited_column);
    g_signal_connect(renderer, "edited", G_CALLBACK(argument_edited), guru);
    tree_view_edit_at_click(edited_column);
    guru->on<&FormulaGuru::selection_changed>(gtk_tree_view_get_selection(guru->view), "changed");
    // The page size changes with the height of the list, as when the dialog turns compact.
    guru->on<&FormulaGuru::keep_in_view>(gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(view)), "notify::page-size");
}

// A quoted text may read like the call.
static size_t position_of(const std::string &call, const std::string &formula)
{
    std::string quoted;
    // Quoted parts are skipped as a whole. In ="SUM(A1)"&SUM(A1) the first match lies inside the
    // quotes, and the result is 11, the place of the real call. A quote that can't be read ends
    // the search.
    for (const char *at = formula.c_str(); at && *at;)
        if (*at == '"' || *at == '\'')
            at = qdl_strunescape(quoted, at);
        else if (g_str_has_prefix(at, call.c_str()))
            return size_t(at - formula.c_str());
        else
            ++at;
    return formula.npos;
}

// The first call of the cell's formula, with what stands around it.
static bool load_cell(FormulaGuru *guru)
{
    const SheetView *sv = wb_control_cur_sheet_view(guru->wbcg);
    const Cell *cell = sheet_cell_get(sv->sheet, sv->edit_pos.col, sv->edit_pos.row);
    // A cell that is missing, holds a plain value or has a formula without a function gives null,
    // and the dialog starts with a new call.
    const QdlExpr *call = cell && cell_has_expr(cell) ? qdl_expr_first_func(cell->base.expression) : nullptr;
    if (!call)
        return false;
    ParsePos pp;
    parse_pos_init_cell(&pp, cell);
    const std::string text = qdl_expr_as_string(call, &pp, qdl_expr_conventions_default),
                      formula = cell_get_entered_text(cell);
    const size_t at = position_of(text, formula);
    // The call is printed anew, so its text may differ from what the cell shows. Without an exact
    // match the formula can't be split around it.
    if (at == formula.npos)
        return false;
    guru->stored = formula;
    guru->is_array = cell_is_array(cell);
    // The three pieces must add up to the cell's text, or show_calls would report a change when
    // nothing was touched.
    guru->prefix = formula.substr(0, at);
    guru->suffix = formula.substr(at + text.size());
    guru->root = std::make_unique<CallNode>();
    call_node_set_expr(guru->root.get(), call, &pp);
    return true;
}

void dialog_formula_guru(WorkbookControlGUI *wbcg, const QdlFunc *function)
{
    auto *func = const_cast<QdlFunc *>(function);
    // A window has one guru at a time. If it is this dialog, the call is the selector's answer; if
    // it is another one, nothing happens.
    if (wbcg_edit_get_guru(wbcg)) {
        auto *open = static_cast<FormulaGuru *>(g_object_get_data(G_OBJECT(wbcg_edit_get_guru(wbcg)), KEY));
        if (open)
            open->come_back(func);
        return;
    }
    auto *guru = window_dialog_new<FormulaGuru>(wbcg, {KEY, "formula-guru.ui", "formula_guru", "sect-data-entry"});
    if (!guru)
        return;
    // Comes before the editing starts, which depends on whether the cell has a call.
    const bool has_call = load_cell(guru);
    if (!wbcg_edit_start(wbcg, !has_call, true)) {
        guru->close();
        return;
    }
    build_list(guru);
    guru->clicked<&FormulaGuru::choose_nested>("select_func");
    guru->clicked<&FormulaGuru::clear>("trash");
    guru->on<&FormulaGuru::compact_toggled>(guru->widget("zoom"), "toggled");
    guru->clicked<&FormulaGuru::accept>("ok_button");
    // Must be in place before the selector opens, since its answer looks the dialog up by this
    // key.
    g_object_set_data(G_OBJECT(guru->dialog), KEY, guru);
    wbcg_edit_attach_guru(wbcg, guru->dialog);
    if (has_call) {
        guru->show_calls(nullptr);
        gtk_widget_show_all(guru->dialog);
    } else if (func) {
        guru->come_back(func);
    } else {
        // The dialog isn't shown yet; come_back shows it once a function is chosen.
        dialog_function_select(wbcg);
    }
}
