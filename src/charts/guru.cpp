/*
 * Runs the chart dialog from its opening to the handing over of the result. ovg_guru builds a
 * GuruState around a copy of the graph, or around a new graph with one chart, and loads the
 * layout; set_page then switches between choosing a type (page 0) and customizing (page 1). The
 * "destroy" handler of the dialog owns the state, so cancelling and accepting both end by
 * destroying the dialog. The sample functions supply cached images and canvas items that show a
 * graph.
 */
#include "charts/guru_state.h"
#include "charts/guru_tree.h"
#include "charts/guru_types.h"
#include "charts/persist.h"
#include "widgets/dialog.h"
#include "widgets/dialog_layout.h"
#include "widgets/images.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

#include <map>

GuruState::GuruState() = default;
GuruState::~GuruState() = default;

// ---- Samples

GdkPixbuf *guru_sample_image(const std::string &file, int scale)
{
    // Kept for the life of the program, so callers only borrow the image. A load that gives null
    // stays in the map as null and is not tried again.
    static std::map<std::pair<std::string, int>, Ref<GdkPixbuf>> images;
    const auto [place, is_new] = images.try_emplace({file, scale});
    if (is_new)
        place->second = quadrel_load_pixbuf(file.c_str(), scale);
    return place->second.get();
}

Owned<cairo_surface_t, cairo_surface_destroy> guru_sample_surface(const std::string &file, int scale)
{
    const GdkPixbuf *image = guru_sample_image(file, scale);
    // The surface takes the scale along: an image of 64 pixels at scale 2 covers 32 units.
    return Owned<cairo_surface_t, cairo_surface_destroy>(
        image ? gdk_cairo_surface_create_from_pixbuf(image, scale, nullptr) : nullptr);
}

// How much smaller samples are than on the page.
static const double sample_zoom = 0.5;

OvgControlCanvas *guru_sample_new(OvCanvasGroup *parent, OvgGraph *graph)
{
    return reinterpret_cast<OvgControlCanvas *>(
        ov_canvas_item_new(parent, ovg_control_canvas_get_type(), "model", graph, nullptr));
}

void guru_sample_fit(OvgControlCanvas *sample, const GtkAllocation *canvas)
{
    // A canvas 400 pixels wide gives w = 800, or 600 points at 96 units and 72 points to the inch.
    // The values must be doubles, as variable arguments are not converted to the property's type.
    const double w = canvas->width / sample_zoom, h = canvas->height / sample_zoom;
    ov_canvas_item_set(sample, "w", w, "h", h, "logical_width_pts", w * 72 / 96, "logical_height_pts", h * 72 / 96,
                       nullptr);
}

// ---- Pages

static void set_page(GuruState *state, int page)
{
    // A new state must hold neither 0 nor 1 here, or the first call would set up nothing.
    if (page == state->current_page)
        return;
    const char *title, *direction;
    bool can_navigate;
    if (page == 0) {
        title = _("Step 1 of 2: Select Chart Type");
        direction = _("_Forward");
        can_navigate = state->plot;
    } else {
        title = state->editing ? _("Customize Chart") : _("Step 2 of 2: Customize Chart");
        direction = _("_Back");
        can_navigate = state->chart;
        // The tree is filled on the first visit and only shown again on later ones.
        if (!state->tree)
            guru_tree_fill(state);
        else
            guru_tree_show(state);
    }
    gtk_widget_set_visible(state->button_navigate, !state->editing);
    gtk_widget_set_sensitive(state->button_navigate, can_navigate);
    gtk_button_set_label(GTK_BUTTON(state->button_navigate), direction);
    state->current_page = page;
    // When editing, the notebook lacks the page of types, so page 1 is at its index 0.
    gtk_notebook_set_current_page(GTK_NOTEBOOK(state->steps), page - state->editing);
    gtk_window_set_title(GTK_WINDOW(state->dialog), title);
}

static void navigate(GtkWidget *, GuruState *state)
{
    set_page(state, (state->current_page + 1) % 2);
}

static void cancel(GtkWidget *, GuruState *state)
{
    // The "destroy" handler deletes the state during this call, so nothing may use it afterwards.
    gtk_widget_destroy(state->dialog);
}

static void accept(GtkWidget *, GuruState *state)
{
    if (!guru_tree_apply(state))
        return;
    // Both are taken out first, because destroying the dialog deletes the state. This reference
    // ends when the function returns, so whoever keeps the graph needs another.
    const auto done = std::move(state->done);
    const Ref<OvgGraph> graph = state->graph;
    gtk_widget_destroy(state->dialog); // and the state with it
    if (done)
        done(graph.get());
}

GtkWidget *ovg_guru(OvgGraph *graph, OvgDataAllocator *dalloc, QdlCmdContext *cc, GtkWindow *toplevel,
                    std::function<void(OvgGraph *)> done)
{
    g_return_val_if_fail(!graph || IS_OVG_GRAPH(graph), nullptr);
    // Owns the state until the "destroy" handler takes it over, so that the early returns free it.
    auto state = std::make_unique<GuruState>();
    state->cc = cc;
    state->dalloc = dalloc;
    state->done = std::move(done);
    state->editing = graph;
    state->graph = Ref(graph ? ovg_graph_dup(graph) : ovg_graph_new());
    if (!state->graph)
        return nullptr;
    if (!graph)
        state->chart = static_cast<OvgChart *>(ovg_object_add_by_name(state->graph.get(), "Chart", nullptr));

    // GtkBuilder looks types up by name, so the canvas type has to be registered before the layout
    // is loaded.
    g_type_ensure(ov_canvas_get_type());
    state->gui = qdl_glade_xml_new(cc, "ovg-guru.ui", nullptr, nullptr);
    if (!state->gui)
        return nullptr;
    const auto widget = [&](const char *id) { return layout_widget(state->gui.get(), id); };
    state->dialog = widget("GraphGuru");
    state->steps = widget("notebook");
    state->button_navigate = widget("button_navigate");
    quadrel_init_help_button(widget("help_button"), "sect-graphics-plots");
    g_signal_connect(state->button_navigate, "clicked", G_CALLBACK(navigate), state.get());
    g_signal_connect(widget("button_cancel"), "clicked", G_CALLBACK(cancel), state.get());
    GtkWidget *ok = widget("button_ok");
    g_signal_connect(ok, "clicked", G_CALLBACK(accept), state.get());
    gtk_widget_set_can_default(ok, true);
    gtk_window_set_default(GTK_WINDOW(state->dialog), ok);
    // The page of types goes in front before set_page is called, which counts on finding it at
    // index 0.
    if (!graph)
        if (GtkWidget *page = guru_types_new(state.get()))
            gtk_notebook_insert_page(GTK_NOTEBOOK(state->steps), page, nullptr, 0);
    set_page(state.get(), graph ? 1 : 0);

    // Copied, because the state pointer is empty after the release() below.
    GtkWidget *dialog = state->dialog;
    g_object_set_data(G_OBJECT(dialog), "state", state.get());
    // The layout holds the dialog, so that the state must go before its last reference can.
    g_signal_connect(dialog, "destroy", G_CALLBACK(+[](GtkWidget *dialog, GuruState *state) {
                         g_object_set_data(G_OBJECT(dialog), "state", nullptr);
                         delete state;
                     }),
                     state.release());
    quadrel_non_modal_dialog(toplevel, GTK_WINDOW(dialog));
    gtk_widget_show(dialog);
    return dialog;
}

OvgGraph *ovg_guru_get_graph(GtkWidget *guru)
{
    return static_cast<GuruState *>(g_object_get_data(G_OBJECT(guru), "state"))->graph.get();
}

void ovg_guru_guard(GtkWidget *guru)
{
    auto *state = static_cast<GuruState *>(g_object_get_data(G_OBJECT(guru), "state"));
    // The text is taken now and compared later, so a change that was undone counts as none. If the
    // allocator cannot finish at the editor's place, that alone counts as something to lose.
    dialog_guard(GTK_WINDOW(guru), [state, before = ovg_object_as_text(state->graph.get())] {
        return (state->tree && !ovg_data_allocator_finish(state->dalloc, state->tree->editor_place)) ||
               ovg_object_as_text(state->graph.get()) != before;
    });
}
