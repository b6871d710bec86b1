/*
 * Offers the plot types as a list of families beside a canvas with the pictures of the chosen
 * family's types. guru_types_new makes one hidden canvas group for each family that has something
 * to offer. Choosing a family shows its group and takes its first type; clicks and arrow keys find
 * a picture by its position. All of these end in choose, which moves the selector rectangle and
 * lets make_plot replace the plot in the shared state, so the graph follows each choice at once.
 * While the sample button is held down, that same graph takes the place of the pictures.
 */
#include "charts/guru_types.h"

#include "canvas/shape.h"
#include "widgets/dialog_layout.h"
#include "widgets/pictures.h"

#include <cairo-gobject.h>
#include <glib/gi18n-lib.h>

#include <algorithm>

// FAMILY_ITEM holds the family's canvas group as a bare pointer, without a reference.
enum { FAMILY_IMAGE, FAMILY_NAME, FAMILY_ITEM };

// The cells of the pictures' table, and the pictures in them, in pixels.
static const int cell_w = 69, cell_h = 65, image_w = 64, image_h = 60, border = 5;

// Null for no item and for items that carry no type, such as the selector rectangle, so callers
// can pass on whatever they find on the canvas.
static const OvgPlotType *type_of(OvCanvasItem *item)
{
    return item ? static_cast<const OvgPlotType *>(g_object_get_data(G_OBJECT(item), "plot_type")) : nullptr;
}

// ---- Choosing a type

static void take_out(OvgObject *obj)
{
    // When this succeeds, a reference to the object is left for the caller to drop.
    if (ovg_object_clear_parent(obj))
        g_object_unref(obj);
}

// Where colours tell slices or series apart, a legend says which is which. One that a person has added stays.
static void provide_legend(GuruTypeSelector *types)
{
    OvgChart *chart = types->state->chart;
    const OvgObjectRole *role = ovg_object_find_role_by_name(chart, "Legend");
    OvgObject *legend = ovg_object_get_child_by_role(chart, role);
    ovg_object_update(ovg_object_get_graph(chart)); // counts them
    unsigned named;
    ovg_chart_get_cardinality(chart, nullptr, &named);
    // With 4 names and no legend one is added and remembered; if the next type leaves 1 name, that
    // same legend goes again. own_legend is only compared with the legend now in the chart and
    // never followed, so it does no harm when its object has gone.
    if (named > 1 && !legend)
        types->own_legend = ovg_object_add_by_role(chart, role, nullptr);
    else if (named <= 1 && legend && legend == types->own_legend)
        take_out(legend);
}

// Puts a new plot of the type into state->chart, which must be set, in place of the one there.
// Whatever was edited in the old plot goes with it.
static void make_plot(GuruTypeSelector *types, const OvgPlotType *type)
{
    GuruState *state = types->state;
    OvgPlot *plot = ovg_plot_new_by_type(type);
    g_return_if_fail(plot != nullptr);
    // state->plot is cleared before the old plot is taken out, so that handlers running during the
    // removal don't find it there.
    if (OvgPlot *old = std::exchange(state->plot, nullptr))
        take_out(old);
    // If the chart doesn't take the plot, state->plot is null and the steps below allow for that.
    state->plot = static_cast<OvgPlot *>(ovg_object_add_by_name(state->chart, "Plot", plot));
    if (state->dalloc && state->plot)
        ovg_data_allocator_allocate(state->dalloc, state->plot);
    // Comes after the data has been given out, since the number of names depends on it.
    provide_legend(types);
    // Only the first step ties the button to the plot. While the dialog is being set up
    // current_page is -1, and the button is left alone.
    if (state->current_page == 0)
        gtk_widget_set_sensitive(state->button_navigate, state->plot != nullptr);
}

static void choose(GuruTypeSelector *types, OvCanvasItem *item)
{
    // Making the same type again would replace a plot that may have been edited, so a second click
    // on its picture does nothing.
    if (item == types->current_item && types->state->plot) // which may have been deleted in the second step
        return;
    const OvgPlotType *type = type_of(item);
    g_return_if_fail(type != nullptr);
    types->current_type = type;
    types->current_item = item;
    double x1, y1, x2, y2;
    ov_canvas_item_get_bounds(item, &x1, &y1, &x2, &y2);
    // The rectangle lies one unit outside the picture: around one that spans 5 to 69 it goes from
    // 4 to 70.
    ov_canvas_item_set(types->selector, "x1", x1 - 1, "y1", y1 - 1, "x2", x2 + 1, "y2", y2 + 1, nullptr);
    gtk_label_set_text(GTK_LABEL(types->description), _(type->description.c_str()));
    gtk_widget_set_sensitive(types->sample_button, true);
    make_plot(types, type);
}

static void family_chosen(GtkTreeSelection *selection, GuruTypeSelector *types)
{
    if (types->current_family)
        ov_canvas_item_hide(types->current_family);
    // Stays null if no row is selected, which show_sample and hide_sample check before they touch
    // the pictures.
    types->current_family = nullptr;
    GtkTreeIter row;
    if (!gtk_tree_selection_get_selected(selection, nullptr, &row))
        return;
    gtk_tree_model_get(GTK_TREE_MODEL(types->list_model), &row, FAMILY_ITEM, &types->current_family, -1);
    ov_canvas_item_show(types->current_family);
    // Hidden until choose has moved it, so that it isn't seen around a place of the family before.
    ov_canvas_item_hide(types->selector);
    // The first type is taken at once, so that a family never stands chosen without a plot to go
    // with it.
    if (void *first = g_object_get_data(G_OBJECT(types->current_family), "first_minor_type"))
        choose(types, static_cast<OvCanvasItem *>(first));
    ov_canvas_item_show(types->selector);
}

// The type whose picture lies there is chosen, and has the keys.
static void choose_at(GuruTypeSelector *types, double x, double y)
{
    OvCanvasItem *item = ov_canvas_get_item_at(types->canvas, x, y);
    // Between the pictures and beyond the edge of the table there is no type, and the choice stays
    // as it was.
    if (!type_of(item))
        return;
    choose(types, item);
    // With the focus on the picture, the next arrow key arrives at key_pressed.
    ov_canvas_item_grab_focus(item);
}

static gboolean button_pressed(GtkWidget *, GdkEventButton *event, GuruTypeSelector *types)
{
    if (event->button != 1)
        return false;
    double x, y;
    ov_canvas_window_to_world(types->canvas, event->x, event->y, &x, &y);
    choose_at(types, x, y);
    // The press isn't claimed, so the canvas can go on with its own handling.
    return false;
}

static gboolean key_pressed(GtkWidget *, GdkEventKey *event, GuruTypeSelector *types)
{
    // The arrows move from the current picture, so without one there is nowhere to start.
    const OvgPlotType *type = type_of(types->current_item);
    g_return_val_if_fail(type != nullptr, false);
    int col = type->col, row = type->row;
    switch (event->keyval) {
    case GDK_KEY_Left:
    case GDK_KEY_KP_Left:
        --col;
        break;
    case GDK_KEY_Right:
    case GDK_KEY_KP_Right:
        ++col;
        break;
    case GDK_KEY_Up:
    case GDK_KEY_KP_Up:
        --row;
        break;
    case GDK_KEY_Down:
    case GDK_KEY_KP_Down:
        ++row;
        break;
    default:
        return false;
    }
    // The top left corner of the neighbour's picture, with cells counted from 1. Right from column
    // 1 in row 1 gives x = (2 - 1) * 69 + 5 = 74 and y = 5. Left from column 1 gives x = -64,
    // outside the table, and choose_at ignores it.
    choose_at(types, (col - 1) * cell_w + border, (row - 1) * cell_h + border);
    // Claimed even if nothing moved, so that an arrow at the edge doesn't carry the focus out of
    // the canvas.
    return true;
}

// As the theme shows what is chosen, with or without the keys.
static gboolean colour_selector(GtkWidget *canvas, GdkEvent *, GuruTypeSelector *types)
{
    // This grey remains if the theme doesn't define the colour asked for.
    GdkRGBA colour = {0.5, 0.5, 0.5, 1};
    gtk_style_context_lookup_color(
        gtk_widget_get_style_context(canvas),
        gtk_widget_has_focus(canvas) ? "theme_selected_bg_color" : "theme_unfocused_selected_bg_color", &colour);
    // Rounds to the nearest value: 0.5 gives 127.5 + 0.5 = 128.
    const auto byte = [](double part) { return guint(part * 255 + 0.5); };
    // Packed as red, green, blue and alpha from the highest byte down, so the grey becomes
    // 0x80808040. An alpha of 0x40 is about a quarter, which lets the picture show through.
    ov_canvas_item_set(types->selector, "fill_color_rgba",
                       byte(colour.red) << 24 | byte(colour.green) << 16 | byte(colour.blue) << 8 | 0x40, nullptr);
    return false;
}

// ---- The sample, while its button is held down

static void show_sample(GtkWidget *, GuruTypeSelector *types)
{
    if (!types->current_family)
        return;
    ov_canvas_set_pixels_per_unit(types->canvas, 0.5);
    // Made when the button is first pressed and kept from then on. canvas_resized had nothing to
    // fit until now, so the present size is applied here.
    if (!types->sample) {
        types->sample = guru_sample_new(types->sample_group, types->state->graph.get());
        g_return_if_fail(types->sample != nullptr);
        GtkAllocation size;
        gtk_widget_get_allocation(GTK_WIDGET(types->canvas), &size);
        guru_sample_fit(types->sample, &size);
    }
    ov_canvas_item_hide(types->current_family);
    ov_canvas_item_hide(types->selector);
    ov_canvas_item_show(types->sample_group);
}

// Undoes show_sample step by step, under the same condition. The scale has to return to 1, as the
// cells of the pictures are reckoned in pixels.
static void hide_sample(GtkWidget *, GuruTypeSelector *types)
{
    if (!types->current_family)
        return;
    ov_canvas_set_pixels_per_unit(types->canvas, 1);
    ov_canvas_item_hide(types->sample_group);
    ov_canvas_item_show(types->current_family);
    ov_canvas_item_show(types->selector);
}

static void canvas_resized(GtkWidget *, GtkAllocation *size, GuruTypeSelector *types)
{
    if (types->sample)
        guru_sample_fit(types->sample, size);
}

// ---- Filling

static void add_family(GuruTypeSelector *types, const OvgPlotFamily *family)
{
    const auto can_be_made = [](const auto &entry) { return ovg_plot_can_be_made(entry.second->engine.c_str()); };
    // A family of which nothing can be made gets neither a row nor a group.
    if (std::ranges::none_of(family->types, can_be_made))
        return;
    auto *group = reinterpret_cast<OvCanvasGroup *>(
        ov_canvas_item_new(ov_canvas_root(types->canvas), ov_canvas_group_get_type(), "x", 0.0, "y", 0.0, nullptr));
    // The groups all lie at the same origin and would cover one another; family_chosen shows one
    // at a time.
    ov_canvas_item_hide(group);
    const int scale = gtk_widget_get_scale_factor(GTK_WIDGET(types->canvas));
    const OvgPlotType *first = nullptr;
    for (const auto &[name, type] : family->types) {
        if (!ovg_plot_can_be_made(type->engine.c_str()))
            continue;
        GdkPixbuf *image = guru_sample_image(type->sample_image_file, scale);
        if (!image) {
            g_warning("There is no picture '%s' of the plot type '%s'.", type->sample_image_file.c_str(), name.c_str());
            // A missing picture is replaced, so that the type can still be chosen.
            image = qdl_app_get_pixbuf("unknown_image");
        }
        // Column 2, row 3 lies at x = 69 + 5 = 74 and y = 2 * 65 + 5 = 135. Sizes are divided by
        // the screen's scale and capped: a picture 128 pixels wide at scale 2 takes 64, one of 200
        // at scale 1 is cut down to 64, and one of 48 keeps its size.
        OvCanvasItem *item = ov_canvas_item_new(
            group, ov_canvas_pixbuf_get_type(), "pixbuf", image, "x", double((type->col - 1) * cell_w + border), "y",
            double((type->row - 1) * cell_h + border), "width",
            double(std::min(gdk_pixbuf_get_width(image) / scale, image_w)), "width_set", TRUE, "height",
            double(std::min(gdk_pixbuf_get_height(image) / scale, image_h)), "height_set", TRUE, "point_ignores_alpha",
            TRUE, nullptr);
        g_object_set_data(G_OBJECT(item), "plot_type", type.get());
        // The types are visited in the order of their container, so the first by place has to be
        // searched for: the lowest row, then the lowest column. Row 1, column 2 wins over row 2,
        // column 1.
        if (!first || std::pair(type->row, type->col) < std::pair(first->row, first->col)) {
            first = type.get();
            g_object_set_data(G_OBJECT(group), "first_minor_type", item);
        }
    }
    // The store takes its own reference to the surface, so the temporary may go at the end of the
    // statement.
    gtk_list_store_insert_with_values(types->list_model, nullptr, -1, FAMILY_IMAGE,
                                      guru_sample_surface(family->sample_image_file, scale).get(), FAMILY_NAME,
                                      _(family->name.c_str()), FAMILY_ITEM, group, -1);
}

static void fill_list_view(GuruTypeSelector *types, GtkWidget *view)
{
    types->list_model = gtk_list_store_new(3, CAIRO_GOBJECT_TYPE_SURFACE, G_TYPE_STRING, G_TYPE_POINTER);
    gtk_tree_view_set_model(GTK_TREE_VIEW(view), GTK_TREE_MODEL(types->list_model));
    // The view holds its own reference, so types->list_model is valid for as long as the view
    // shows it.
    g_object_unref(types->list_model);
    gtk_tree_view_insert_column_with_attributes(GTK_TREE_VIEW(view), -1, "", gtk_cell_renderer_pixbuf_new(), "surface",
                                                FAMILY_IMAGE, nullptr);
    gtk_tree_view_insert_column_with_attributes(GTK_TREE_VIEW(view), -1, "", gtk_cell_renderer_text_new(), "text",
                                                FAMILY_NAME, nullptr);
    // The label takes the place of the column's plain title, so that its mnemonic can move the
    // focus to the list.
    GtkWidget *title = gtk_label_new_with_mnemonic(_("_Plot Type"));
    gtk_label_set_mnemonic_widget(GTK_LABEL(title), view);
    gtk_widget_show(title);
    gtk_tree_view_column_set_widget(gtk_tree_view_get_column(GTK_TREE_VIEW(view), 1), title);
}

// Builds the page and fills it from the plot registry. If the interface description can't be
// loaded it returns null and leaves state->types unset.
GtkWidget *guru_types_new(GuruState *state)
{
    const Ref<GtkBuilder> gui = qdl_glade_xml_new(state->cc, "ovg-guru-type-selector.ui", "type_selector", nullptr);
    if (!gui)
        return nullptr;
    const auto widget = [&](const char *id) { return layout_widget(gui.get(), id); };
    state->types = std::make_unique<GuruTypeSelector>();
    GuruTypeSelector *types = state->types.get();
    types->state = state;
    // Keeps the builder, and with it the widgets it made, beyond the end of this function.
    types->gui = gui;
    types->description = widget("description_label");
    types->sample_button = widget("sample_button");
    const auto connect = [types](void *object, const char *signal, auto handler,
                                 GConnectFlags flags = GConnectFlags(0)) {
        types->connections.emplace_back(object, signal, G_CALLBACK(handler), types, flags);
    };

    GtkWidget *canvas = ov_canvas_new();
    types->canvas = reinterpret_cast<OvCanvas *>(canvas);
    // Room for three by three cells with a border on either side: 3 * 69 + 2 * 5 = 217 and 3 * 65
    // + 2 * 5 = 205.
    gtk_widget_set_size_request(canvas, 217, 205);
    ov_canvas_scroll_to(types->canvas, 0, 0);
    types->sample_group = reinterpret_cast<OvCanvasGroup *>(
        ov_canvas_item_new(ov_canvas_root(types->canvas), ov_canvas_group_get_type(), "x", 0.0, "y", 0.0, nullptr));
    connect(canvas, "size_allocate", canvas_resized);
    connect(canvas, "key_press_event", key_pressed, G_CONNECT_AFTER);
    connect(canvas, "button_press_event", button_pressed);
    connect(canvas, "focus_in_event", colour_selector, G_CONNECT_AFTER);
    connect(canvas, "focus_out_event", colour_selector, G_CONNECT_AFTER);
    gtk_container_add(GTK_CONTAINER(widget("canvas_container")), canvas);
    gtk_widget_show(canvas);

    GtkWidget *view = widget("type_treeview");
    fill_list_view(types, view);
    for (const auto &family : ovg_plot_families())
        add_family(types, family.get());
    // No family had a type that can be made: the description says so, and the dialog can't be
    // accepted.
    if (!gtk_tree_model_iter_n_children(GTK_TREE_MODEL(types->list_model), nullptr)) {
        gtk_label_set_text(
            GTK_LABEL(types->description),
            _("What draws charts is switched off. Switch the plot types on again under Tools, Plug-ins."));
        gtk_widget_set_sensitive(layout_widget(state->gui.get(), "button_ok"), false);
    }
    types->selector = ov_canvas_item_new(ov_canvas_root(types->canvas), ov_canvas_rect_get_type(), "outline_color_rgba",
                                         0x000000ffu, "width_pixels", 1, nullptr);
    // Called by hand for the first colour, as no focus event has come yet.
    colour_selector(canvas, nullptr, types);
    connect(types->sample_button, "pressed", show_sample);
    connect(types->sample_button, "released", hide_sample);

    GtkTreeSelection *selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(view));
    gtk_tree_selection_set_mode(selection, GTK_SELECTION_BROWSE);
    // Connected after the groups and the selector exist, because family_chosen uses both.
    connect(selection, "changed", family_chosen);
    // Enter and a double click, which the list takes for itself, accept what is chosen.
    g_signal_connect(view, "row-activated", G_CALLBACK(+[](GtkWidget *view) {
                         gtk_window_activate_default(GTK_WINDOW(gtk_widget_get_toplevel(view)));
                     }),
                     nullptr);
    return widget("type_selector");
}
