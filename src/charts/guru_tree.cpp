/*
 * Mirrors the graph's objects as rows of a GtkTreeStore and lets a person edit them one at a time.
 * guru_tree_fill sets everything up, and from then on the graph's own signals add, rename and
 * remove rows, so the menu handlers change the graph and leave those rows to follow. Clicks in the
 * sample, new objects and deletions go through select, which moves the tree's cursor; the
 * selection's "changed" signal then brings object_chosen, which swaps the editor, the menus and
 * the chart and plot in the shared state. guru_tree_show needs guru_tree_fill to have run before
 * it, whereas guru_tree_apply may come earlier.
 */
#include "charts/guru_tree.h"

#include "charts/axis.h"
#include "charts/label.h"
#include "charts/series.h"
#include "widgets/dialog_layout.h"
#include "widgets/pop_up.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// OBJECT is a bare pointer column, so the store holds no reference: a row has to go when its
// object leaves the graph.
enum { OBJECT_NAME, OBJECT };

// The object is only a key here and isn't followed, so a pointer to one that has gone may be asked
// for. The result stays valid while other rows are added, as an unordered_map doesn't move its
// elements; erasing that row ends it.
static GuruTree::Row *row_of(GuruTree *tree, const OvgObject *obj)
{
    const auto found = tree->rows.find(obj);
    return found == tree->rows.end() ? nullptr : &found->second;
}

static void select(GuruTree *tree, const OvgObject *obj)
{
    // Null and objects without a row leave the selection as it is.
    GuruTree::Row *row = row_of(tree, obj);
    if (!row)
        return;
    const Owned<GtkTreePath, gtk_tree_path_free> path(
        gtk_tree_model_get_path(GTK_TREE_MODEL(tree->model), &row->place));
    // A row below a collapsed parent can't take the cursor, so its ancestors are opened first.
    gtk_tree_view_expand_to_path(tree->view, path.get());
    // This makes the selection emit "changed", so object_chosen has usually run by the time select
    // returns, and callers may find another tree->chosen.
    gtk_tree_view_set_cursor(tree->view, path.get(), nullptr, false); // the keys go on from there
}

// Its pending changes are applied when it goes.
static void drop_editor(GuruTree *tree)
{
    // An empty place is fine, so callers needn't know whether an editor is open.
    if (GtkWidget *editor = gtk_bin_get_child(GTK_BIN(tree->editor_place)))
        gtk_container_remove(GTK_CONTAINER(tree->editor_place), editor);
}

void guru_tree_show(GuruState *state)
{
    // Taking newest also clears it, so that showing the step again later leaves the person's own
    // choice alone. If the object has gone meanwhile, select finds no row for it.
    select(state->tree.get(), std::exchange(state->tree->newest, nullptr));
}

bool guru_tree_apply(GuruState *state)
{
    // Before the second step is first shown nothing can have been typed there.
    if (!state->tree)
        return true;
    // This comes before the editor is dropped: when something can't be read, the editor stays open
    // with the text still in it to be corrected.
    if (!ovg_data_allocator_finish(state->dalloc, state->tree->editor_place))
        return false;
    drop_editor(state->tree.get());
    return true;
}

// ---- Following the graph

static void add_row(GuruTree *tree, OvgObject *obj);

static void name_changed(OvgObject *obj, GuruTree *tree)
{
    if (GuruTree::Row *row = row_of(tree, obj))
        gtk_tree_store_set(tree->model, &row->place, OBJECT_NAME, ovg_object_get_name(obj), -1);
}

static void child_added(OvgObject *, OvgObject *child, GuruTree *tree)
{
    // The child comes with its whole subtree, since what lies below it was added before anyone
    // listened to it.
    add_row(tree, child);
    // Unseen, only the last of many is worth an editor.
    tree->newest = child;
    // While this step is shown the new object is chosen at once, which also clears newest again.
    // On another page newest waits for guru_tree_show.
    if (tree->state->current_page == 1)
        guru_tree_show(tree->state);
}

// Ends the bookkeeping for an object and all below it, while the objects still exist, as it reads
// their children. The model's rows are left to the caller.
static void forget(GuruTree *tree, const OvgObject *obj)
{
    tree->rows.erase(obj);
    for (const OvgObject *child : obj->children)
        forget(tree, child);
    // The recursion makes this check for each descendant too: removing a plot whose series is
    // chosen must also clear chosen and close the series' editor.
    if (tree->chosen == obj) {
        tree->chosen = nullptr;
        drop_editor(tree);
    }
}

static void child_removed(OvgObject *, OvgObject *child, GuruTree *tree)
{
    GuruTree::Row *row = row_of(tree, child);
    if (!row)
        return;
    GuruState *state = tree->state;
    // A copy, because forget erases the Row that holds the original, and the model's row is
    // removed only after that.
    GtkTreeIter place = row->place;
    forget(tree, child);
    // The store drops the rows below this one as well, which is why forget has to go through the
    // descendants but this call is made once.
    gtk_tree_store_remove(tree->model, &place);
    // Compared after the row has gone: removing it can move the selection, and object_chosen then
    // sets chart and plot anew. The pointers aren't owned, so one that still names the removed
    // object must be cleared. A chart takes its plot along, and without a chart the type selector
    // has nowhere to put one.
    if (child == state->chart) {
        state->chart = nullptr;
        state->plot = nullptr;
        gtk_widget_set_sensitive(state->button_navigate, false);
    } else if (child == state->plot)
        state->plot = nullptr;
}

// Adds a row for the object and, by recursion, for all below it. The parent's row must exist
// already; without one the object lands at the top level, as the graph itself does.
static void add_row(GuruTree *tree, OvgObject *obj)
{
    GuruTree::Row &row = tree->rows[obj];
    GuruTree::Row *parent = obj->parent ? row_of(tree, obj->parent) : nullptr;
    // GTK reads -1 as the end of the level.
    int index = -1;
    if (parent) {
        const auto &siblings = obj->parent->children;
        // Keeps the rows in the order of the graph's children: the last of three gets index 2, and
        // one put in front of them gets 0.
        index = int(std::find(siblings.begin(), siblings.end(), obj) - siblings.begin());
    }
    gtk_tree_store_insert_with_values(tree->model, &row.place, parent ? &parent->place : nullptr, index, OBJECT_NAME,
                                      ovg_object_get_name(obj), OBJECT, obj, -1);
    // Each object is listened to separately, so something added deep in the graph is reported by
    // its direct parent. The connections live in the Row and go with it.
    row.name_changed = Connection(obj, "name-changed", G_CALLBACK(name_changed), tree);
    row.child_added = Connection(obj, "child-added", G_CALLBACK(child_added), tree);
    row.child_removed = Connection(obj, "child-removed", G_CALLBACK(child_removed), tree);
    for (OvgObject *child : obj->children)
        add_row(tree, child);
}

// ---- What may be added to the chosen object

static GtkWidget *menu_item(const char *label, const std::string &image_file)
{
    GtkWidget *item = gtk_menu_item_new();
    GtkWidget *row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6);
    // The image takes its own reference to the surface, so this one may end with the function.
    // With no picture the surface is null and the item shows just its label.
    const auto image = guru_sample_surface(image_file, gtk_widget_get_scale_factor(item));
    gtk_container_add(GTK_CONTAINER(row), gtk_image_new_from_surface(image.get()));
    gtk_container_add(GTK_CONTAINER(row), gtk_label_new(label));
    gtk_container_add(GTK_CONTAINER(item), row);
    return item;
}

static void add_plot(GtkWidget *item, GuruTree *tree)
{
    const auto *type = static_cast<const OvgPlotType *>(g_object_get_data(G_OBJECT(item), "plot_type"));
    OvgPlot *plot = ovg_plot_new_by_type(type);
    g_return_if_fail(plot != nullptr);
    // Adding the plot can run child_added, which moves tree->chosen to the new plot. The series is
    // therefore added to plot by name, and only if the chosen object accepted the plot.
    if (ovg_object_add_by_name(tree->chosen, "Plot", plot))
        ovg_object_add_by_name(plot, "Series", nullptr);
}

static void add_child(GtkWidget *item, GuruTree *tree)
{
    const auto *role = static_cast<const OvgObjectRole *>(g_object_get_data(G_OBJECT(item), "role"));
    const OvgObject *added = ovg_object_add_by_role(tree->chosen, role, nullptr);
    // chosen was the parent when the call began. If child_added has selected the new object, it is
    // chosen now, and only then does the open editor belong to it. Anything but a label needs no
    // further help.
    if (!added || added != tree->chosen || !IS_OVG_LABEL(added))
        return;
    // The cast relies on editor_of, which returns a notebook whatever the object's own editor is.
    auto *pages = GTK_NOTEBOOK(gtk_bin_get_child(GTK_BIN(tree->editor_place))); // a title waits for its text
    gtk_notebook_set_current_page(pages, 0); // it would open where the last one was left
    gtk_widget_child_focus(gtk_notebook_get_nth_page(pages, 0), GTK_DIR_TAB_FORWARD);
}

// Builds one submenu for each family, with the types that can be made now. Returns null when there
// are none, so that the caller can leave out the whole entry.
static GtkWidget *plot_menu(GuruTree *tree)
{
    GtkWidget *menu = nullptr;
    for (const auto &family : ovg_plot_families()) {
        std::vector<const OvgPlotType *> types;
        for (const auto &[name, type] : family->types)
            if (ovg_plot_can_be_made(type->engine.c_str()))
                types.push_back(type.get());
        if (types.empty())
            continue;
        // The types are keyed by name, but the menu follows their places in the picture table, row
        // by row: row 1, column 3 comes before row 2, column 1.
        std::sort(types.begin(), types.end(), [](const OvgPlotType *a, const OvgPlotType *b) {
            return std::pair(a->row, a->col) < std::pair(b->row, b->col);
        });
        GtkWidget *submenu = gtk_menu_new();
        for (const OvgPlotType *type : types) {
            GtkWidget *item = menu_item(_(type->name.c_str()), type->sample_image_file);
            g_object_set_data(G_OBJECT(item), "plot_type", const_cast<OvgPlotType *>(type));
            g_signal_connect(item, "activate", G_CALLBACK(add_plot), tree);
            gtk_menu_shell_append(GTK_MENU_SHELL(submenu), item);
        }
        GtkWidget *item = menu_item(_(family->name.c_str()), family->sample_image_file);
        gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), submenu);
        // Made only when a first family has something to offer, so null means that nothing can be
        // made.
        if (!menu)
            menu = gtk_menu_new();
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
    }
    return menu;
}

// Builds the menu afresh for the chosen object, which must not be null. What may be added depends
// on what is there already, so it has to run again after a deletion too.
static void fill_add_menu(GuruTree *tree)
{
    const std::vector<const OvgObjectRole *> additions = ovg_object_possible_additions(tree->chosen);
    GtkWidget *menu = gtk_menu_new();
    for (const OvgObjectRole *role : additions) {
        const bool is_plot = g_str_equal(role->id, "Plot");
        GtkWidget *submenu = is_plot ? plot_menu(tree) : nullptr;
        if (is_plot && !submenu)
            continue;
        GtkWidget *item = gtk_menu_item_new_with_label(_(role->id));
        // Plot opens the submenu, whose items have add_plot as their handler. Other roles are
        // added straight from this item.
        if (submenu)
            gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), submenu);
        else {
            g_object_set_data(G_OBJECT(item), "role", const_cast<OvgObjectRole *>(role));
            g_signal_connect(item, "activate", G_CALLBACK(add_child), tree);
        }
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
    }
    gtk_widget_show_all(menu);
    // This replaces the menu of the object chosen before.
    gtk_menu_item_set_submenu(GTK_MENU_ITEM(tree->add_menu), menu);
    gtk_widget_set_sensitive(tree->add_menu, !additions.empty());
}

// ---- The chosen object

static void update_order_menu(GuruTree *tree)
{
    bool to_front = false, to_back = false;
    if (tree->chosen)
        ovg_object_can_reorder(tree->chosen, &to_front, &to_back);
    // The flag is the index into both arrays: false is the single step, true all the way. What can
    // move one step can move all the way, so both share one answer. With nothing chosen both
    // answers stay false and the whole menu is off.
    for (const bool all_the_way : {false, true}) {
        gtk_widget_set_sensitive(tree->to_front[all_the_way], to_front);
        gtk_widget_set_sensitive(tree->to_back[all_the_way], to_back);
    }
    gtk_widget_set_sensitive(tree->order_menu, to_front || to_back);
}

// The plot that choosing another type replaces is the chosen one, or the only one there is.
static void find_plot(GuruState *state, const OvgObject *chosen)
{
    state->chart = static_cast<OvgChart *>(ovg_object_get_parent_typed(chosen, ovg_chart_get_type()));
    state->plot = static_cast<OvgPlot *>(ovg_object_get_parent_typed(chosen, ovg_plot_get_type()));
    const auto only_child = [](OvgObject *parent, const char *role) {
        return ovg_object_get_child_by_role(parent, ovg_object_find_role_by_name(parent, role));
    };
    // Reached when the chosen object belongs to no chart, as the graph itself does: the graph's
    // chart is looked up by its role.
    if (!state->plot && !state->chart)
        state->chart = static_cast<OvgChart *>(only_child(state->graph.get(), "Chart"));
    // An axis has a chart above it but no plot, so it needs just this step; the graph goes through
    // both.
    if (!state->plot && state->chart)
        state->plot = static_cast<OvgPlot *>(only_child(state->chart, "Plot"));
    gtk_widget_set_sensitive(state->button_navigate, state->chart != nullptr);
}

// Wraps the object's editor so that the result is a notebook in each case, which add_child relies
// on. An object without an editor gets an empty page.
static GtkWidget *editor_of(GuruTree *tree)
{
    GtkWidget *editor = ovg_object_get_editor(tree->chosen, tree->state->dalloc, tree->state->cc);
    if (GTK_IS_NOTEBOOK(editor))
        return editor;
    GtkWidget *notebook = gtk_notebook_new();
    if (!editor)
        editor = gtk_label_new(nullptr);
    else if (GTK_IS_CONTAINER(editor))
        gtk_container_set_border_width(GTK_CONTAINER(editor), 12);
    // A notebook doesn't show a page whose child is hidden, and object_chosen shows only the
    // notebook around it.
    gtk_widget_show(editor);
    gtk_notebook_set_show_tabs(GTK_NOTEBOOK(notebook), false);
    gtk_notebook_set_show_border(GTK_NOTEBOOK(notebook), false);
    gtk_notebook_append_page(GTK_NOTEBOOK(notebook), editor, nullptr);
    return notebook;
}

// Grows the dialog to what an editor needs, where the screen has room.
static void make_room(GuruTree *tree)
{
    GtkWindow *dialog = GTK_WINDOW(tree->state->dialog);
    int width, height, wanted;
    gtk_window_get_size(dialog, &width, &height);
    // The last argument receives the natural height at the present width, with the new editor
    // already in place.
    gtk_widget_get_preferred_height_for_width(GTK_WIDGET(dialog), width, nullptr, &wanted);
    constexpr int frame = 32; // the window manager's
    // Only grows. With a work area 768 high the limit is 768 - 32 = 736: a dialog of 500 that
    // wants 900 becomes 736, and one that wants 450 stays at 500.
    if (wanted = std::min(wanted, work_area_of(GTK_WIDGET(dialog)).height - frame); wanted > height)
        gtk_window_resize(dialog, width, wanted);
}

static void object_chosen(GtkTreeSelection *selection, GuruTree *tree)
{
    OvgObject *obj = nullptr;
    GtkTreeIter place;
    if (gtk_tree_selection_get_selected(selection, nullptr, &place))
        gtk_tree_model_get(GTK_TREE_MODEL(tree->model), &place, OBJECT, &obj, -1);
    // GTK may emit "changed" though the selection is the same. Going on would rebuild the editor
    // while someone is typing in it.
    if (obj == tree->chosen)
        return;
    // Dropped while chosen is still the object that it edits, as its pending changes are applied
    // on the way out.
    drop_editor(tree);
    tree->chosen = obj;
    update_order_menu(tree);
    gtk_widget_set_sensitive(tree->delete_button, obj && ovg_object_is_deletable(obj));
    // With nothing chosen the editor place stays empty, and the state keeps its last chart and
    // plot.
    if (!obj) {
        gtk_widget_set_sensitive(tree->add_menu, false);
        return;
    }
    fill_add_menu(tree);
    find_plot(tree->state, obj);
    GtkWidget *editor = editor_of(tree);
    gtk_widget_show(editor);
    gtk_container_add(GTK_CONTAINER(tree->editor_place), editor);
    // Its tabs are at the top.
    gtk_adjustment_set_value(gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(tree->editor_place)), 0);
    make_room(tree);
}

static void delete_chosen(GtkWidget *, GuruTree *tree)
{
    OvgObject *obj = tree->chosen;
    // The graph has no parent and can't be deleted.
    if (!obj || !obj->parent)
        return;
    const OvgObject *parent = obj->parent;
    // The parent is chosen first, so that the editor of obj closes, and applies its changes, while
    // obj is still in the graph.
    select(tree, parent);
    // When this succeeds, a reference to the object is left for the caller to drop.
    if (ovg_object_clear_parent(obj))
        g_object_unref(obj);
    select(tree, parent); // still: another first plot may have brought axes
    // With the parent still chosen, object_chosen returned early and didn't refill the menu.
    if (tree->chosen)
        fill_add_menu(tree); // what was deleted may be added again
}

static void reorder(GuruTree *tree, bool toward_front, bool past_equals)
{
    OvgObject *obj = tree->chosen;
    g_return_if_fail(obj != nullptr);
    // The result is the sibling that obj now follows, or null when it has become the first.
    const OvgObject *before = ovg_object_reorder(obj, toward_front, past_equals);
    select(tree, obj); // still: another first plot may have brought axes
    // Looked up only now, since the calls above can add and remove rows.
    GuruTree::Row *row = row_of(tree, obj), *after = before ? row_of(tree, before) : nullptr;
    // None of the signal handlers here moves a row, so it is done by hand. With a null position
    // GTK moves the row to the start of its level.
    gtk_tree_store_move_after(tree->model, &row->place, after ? &after->place : nullptr);
    update_order_menu(tree);
}

// ---- The sample

static gboolean sample_pressed(GtkWidget *widget, GdkEventButton *event, GuruTree *tree)
{
    g_return_val_if_fail(OV_IS_CANVAS(widget), false);
    auto *canvas = reinterpret_cast<OvCanvas *>(widget);
    // Without an item under the pointer, or before the sample has been drawn, there is nothing to
    // look up.
    if (!canvas->pointer_item || !tree->sample->renderer)
        return false;
    // The chart is laid out in the pixels of its drawing.
    const OvgRendererPixbuf *renderer = tree->sample->renderer.get();
    double x, y;
    ov_canvas_window_to_world(canvas, event->x, event->y, &x, &y);
    // From canvas units to pixels of the drawing: if that is 800 pixels wide for a sample of 400
    // units, the factor is 2, and a press at 100 is looked up at 200.
    x *= renderer->w / tree->sample->w;
    y *= renderer->h / tree->sample->h;
    OvgObject *found = nullptr;
    if (!ovg_view_info_at_point(renderer->view.get(), x, y, tree->chosen, &found, nullptr) || !found)
        return false;
    select(tree, found);
    return true;
}

// ---- Setting up

// The tree would take Enter for itself; it accepts the chart.
static gboolean enter_pressed(GtkWidget *view, GdkEventKey *event)
{
    // Claims the key only if a default button was really activated; otherwise the tree still gets
    // it.
    return (event->keyval == GDK_KEY_Return || event->keyval == GDK_KEY_KP_Enter) &&
           gtk_window_activate_default(GTK_WINDOW(gtk_widget_get_toplevel(view)));
}

// The dialog has room for the largest pages at once: growing later, it would move below the pointer.
static void show_largest(GuruTree *tree)
{
    const std::vector<OvgChart *> &charts = tree->state->graph->charts;
    if (charts.empty())
        return;
    const OvgChart *chart = charts[0];
    // Choosing an object builds its editor, and make_room grows the dialog for it. As make_room
    // never shrinks it, the size remains when guru_tree_fill goes back to the graph.
    if (!chart->axes.empty())
        select(tree, chart->axes[0]);
    else if (!chart->plots.empty() && !chart->plots[0]->series.empty())
        select(tree, chart->plots[0]->series[0]);
}

// Needs the graph, gui, dialog and button_navigate of the state, because the selections at its end
// already run object_chosen with all that it calls.
void guru_tree_fill(GuruState *state)
{
    state->tree = std::make_unique<GuruTree>();
    GuruTree *tree = state->tree.get();
    tree->state = state;
    const auto widget = [state](const char *id) { return layout_widget(state->gui.get(), id); };
    const auto connect = [tree](void *object, const char *signal, auto handler,
                                GConnectFlags flags = GConnectFlags(0)) {
        // The handlers get the tree as their data, so their connections are kept in it and go when
        // it goes.
        tree->connections.emplace_back(object, signal, G_CALLBACK(handler), tree, flags);
    };
    tree->add_menu = widget("add_menu");
    tree->delete_button = widget("delete");
    tree->order_menu = widget("precedence_menu");
    tree->editor_place = widget("prop_alignment");
    tree->to_front[false] = widget("inc_precedence");
    tree->to_front[true] = widget("first_precedence");
    tree->to_back[false] = widget("dec_precedence");
    tree->to_back[true] = widget("last_precedence");
    connect(tree->delete_button, "clicked", delete_chosen);
    // The plus turns the lambda into a plain function pointer, which G_CALLBACK can cast.
    connect(
        tree->to_front[false], "activate", +[](GtkWidget *, GuruTree *tree) { reorder(tree, true, false); });
    connect(
        tree->to_front[true], "activate", +[](GtkWidget *, GuruTree *tree) { reorder(tree, true, true); });
    connect(
        tree->to_back[false], "activate", +[](GtkWidget *, GuruTree *tree) { reorder(tree, false, false); });
    connect(
        tree->to_back[true], "activate", +[](GtkWidget *, GuruTree *tree) { reorder(tree, false, true); });

    GtkWidget *canvas = widget("sample_canvas");
    ov_canvas_set_pixels_per_unit(reinterpret_cast<OvCanvas *>(canvas), 0.5);
    tree->sample = guru_sample_new(ov_canvas_root(reinterpret_cast<OvCanvas *>(canvas)), state->graph.get());
    GtkAllocation size;
    gtk_widget_get_allocation(canvas, &size);
    // Fits the sample to the size known now; the handler below follows each later allocation.
    guru_sample_fit(tree->sample, &size);
    connect(
        canvas, "size_allocate",
        +[](GtkWidget *, GtkAllocation *size, GuruTree *tree) { guru_sample_fit(tree->sample, size); });
    connect(canvas, "button_press_event", sample_pressed, G_CONNECT_AFTER);
    gtk_widget_show(canvas);

    tree->model = gtk_tree_store_new(2, G_TYPE_STRING, G_TYPE_POINTER);
    GtkWidget *view = gtk_tree_view_new_with_model(GTK_TREE_MODEL(tree->model));
    // The view holds its own reference, so tree->model is valid for as long as the view.
    g_object_unref(tree->model);
    tree->view = GTK_TREE_VIEW(view);
    tree->selection = gtk_tree_view_get_selection(tree->view);
    gtk_tree_selection_set_mode(tree->selection, GTK_SELECTION_BROWSE);
    gtk_tree_view_insert_column_with_attributes(tree->view, -1, _("Name"), gtk_cell_renderer_text_new(), "text",
                                                OBJECT_NAME, nullptr);
    gtk_tree_view_set_headers_visible(tree->view, false);
    gtk_tree_view_set_enable_search(tree->view, false); // which leaves nothing chosen when it finds nothing
    g_signal_connect(view, "key-press-event", G_CALLBACK(enter_pressed), nullptr);
    // Connected before the first selection is made, so that show_largest and the last select get
    // their editors.
    connect(tree->selection, "changed", object_chosen);
    add_row(tree, state->graph.get());
    gtk_tree_view_expand_all(tree->view);
    gtk_container_add(GTK_CONTAINER(widget("attr_window")), view);
    gtk_widget_show(view);
    show_largest(tree);
    select(tree, state->graph.get());
}
