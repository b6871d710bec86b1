/*
 * Draws a text that is kept as chart data, and sets up the class that holds it, its view and its
 * editor. The view asks for room in size_request and later draws in render; both take the text
 * from text_of and break it with text_in_lines, so that what is drawn has the lines that were
 * measured. Both push the label's style on the renderer first, as measuring and drawing go by the
 * style on top. The class is a dataset of one element, and a change of it makes the label announce
 * a change of size.
 */
#include "charts/label.h"

#include "base/property.h"
#include "charts/outlined_view.h"
#include "charts/persist.h"
#include "charts/renderer.h"
#include "charts/style_editor.h"
#include "charts/theme.h"

#include <glib/gi18n-lib.h>
#include <gtk/gtk.h>

static OvgLabel *label_of(const void *object)
{
    return static_cast<OvgLabel *>(const_cast<void *>(object));
}

// ---- The view

static const char *text_of(const OvgView *view)
{
    // Null unless the data is a scalar; size_request then adds nothing for the text, and render
    // draws nothing.
    OvData *data = label_of(view->model)->text.data.get();
    return IS_OV_DATA_SCALAR(data) ? ov_data_scalar_get_str(static_cast<OvDataScalar *>(data)) : nullptr;
}

// Beside the plot a title leaves that its room, and goes on in further lines. In the label's style.
static std::string text_in_lines(const OvgView *view, const std::string &text)
{
    constexpr double widest = 0.25; // of the chart
    OvgRenderer *renderer = view->renderer;
    if (!(view->model->position & (OVG_POS_EAST | OVG_POS_WEST)))
        return text;
    std::string lines;
    size_t line = 0; // where the last one begins
    for (size_t at = 0; at < text.size();) {
        // Lines are filled greedily. With a limit of 100, words of 40 and spaces of 5, the second
        // word makes 85 and stays; the third would make 130 and begins a new line. The last word
        // has no space behind it, hence the text's size as its end.
        const size_t end = std::min(text.find(' ', at), text.size());
        const std::string longer = lines.substr(line) + (lines.size() > line ? " " : "") + text.substr(at, end - at);
        // A line that is still empty takes its word at any width, so a word wider than the limit
        // is neither broken nor put behind an empty line.
        if (lines.size() > line && ovg_renderer_measure_text(renderer, longer.c_str()).w >
                                       widest * ovg_renderer_pt2r_x(renderer, renderer->logical_width_pts)) {
            lines += '\n';
            line = lines.size();
            lines += text.substr(at, end - at);
        } else {
            lines.replace(line, lines.npos, longer);
        }
        at = end + 1;
    }
    return lines;
}

static void size_request(OvgView *view, OvgViewRequisition *req)
{
    if (const char *text = text_of(view)) {
        ovg_renderer_push_style(view->renderer, label_of(view->model)->style.get());
        const OvgViewRequisition size = ovg_renderer_measure_text(view->renderer, text_in_lines(view, text).c_str());
        ovg_renderer_pop_style(view->renderer);
        // Added to what the request already holds, not put in its place.
        req->w += size.w;
        req->h += size.h;
    }
    outlined_view_size_request(view, req);
}

// The frame fits the text, however much room there is.
static void render(OvgView *view, const OvgViewAllocation *)
{
    const char *whole = text_of(view);
    if (!whole)
        return;
    OvgRenderer *renderer = view->renderer;
    const OvgLabel *label = label_of(view->model);
    OvgStyle *style = label->style.get();
    ovg_renderer_push_style(renderer, style);
    // Its width may have been rounded.
    const std::string shown = ovg_renderer_fit_text(renderer, text_in_lines(view, whole), view->residual.w + 1);
    const char *text = shown.c_str();
    const double outline = ovg_renderer_line_size(renderer, style->outline.width);
    // Without fill and outline there is no frame to draw. The frame starts at the corner of the
    // allocation, the text at that of the residual. At one unit to the point, a text of 50 by 10
    // with an outline of 1 and a pad of 4 gets a frame of 56 by 16.
    if (style->fill.type != OVG_FILL_STYLE_NONE || outline > 0) {
        const OvgViewRequisition size = ovg_renderer_measure_text(renderer, text);
        const double pad = ovg_outlined_object_get_pad(label);
        const OvgViewAllocation frame = {size.w + 2 * outline + ovg_renderer_pt2r_x(renderer, pad),
                                         size.h + 2 * outline + ovg_renderer_pt2r_y(renderer, pad), view->allocation.x,
                                         view->allocation.y};
        ovg_renderer_draw_sharp_rectangle(renderer, &frame);
    }
    ovg_renderer_draw_text(renderer, text, view->residual.x, view->residual.y, GTK_ANCHOR_NORTH_WEST);
    ovg_renderer_pop_style(renderer);
}

namespace
{
struct OvgLabelView : OvgOutlinedView {};
} // namespace

static GType view_get_type()
{
    static const GType type = object_class_derive<OvgLabelView, OvgOutlinedViewClass>(
        "OvgLabelView", ovg_outlined_view_get_type(), [](OvgOutlinedViewClass *klass) {
            klass->size_request = size_request;
            klass->render = render;
        });
    return type;
}

// ---- The class

static GtkWidget *editor(OvgObject *obj, OvgDataAllocator *dalloc, QdlCmdContext *cc)
{
    // Static, as its address is handed on and must stay good after this call; the editors of all
    // labels share it.
    static unsigned last_page;
    GtkWidget *notebook = gtk_notebook_new();
    GtkWidget *row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 12);
    GtkWidget *caption = gtk_label_new_with_mnemonic(_("_Text:"));
    GtkWidget *entry = ovg_data_allocator_editor(dalloc, OVG_DATASET(obj), 0, OVG_DATA_KIND_SCALAR);
    gtk_box_pack_start(GTK_BOX(row), caption, false, false, 0);
    // Without an entry the caption stands alone, and its mnemonic leads nowhere.
    if (entry) {
        gtk_box_pack_start(GTK_BOX(row), entry, true, true, 0);
        gtk_label_set_mnemonic_widget(GTK_LABEL(caption), entry);
    }
    gtk_widget_set_valign(row, GTK_ALIGN_START);
    gtk_container_set_border_width(GTK_CONTAINER(row), 12);
    gtk_widget_show_all(row);
    ovg_styled_object_editor(label_of(obj), cc, notebook);
    // First: a new title needs its text.
    gtk_notebook_prepend_page(GTK_NOTEBOOK(notebook), row, gtk_label_new(_("Data")));
    ovg_style_handle_notebook(notebook, &last_page);
    return notebook;
}

static void fill_class(OvgLabelClass *klass)
{
    klass->view_type = view_get_type();
    klass->editor = editor;
    klass->init_style = [](OvgStyledObject *obj, OvgStyle *style) {
        style->active_parts = OVG_STYLE_OUTLINE | OVG_STYLE_FILL | OVG_STYLE_FONT;
        ovg_theme_fillin_style(ovg_object_get_theme(obj), style, obj, 0, false);
    };
    // The default isn't what a new label has, so a file always says it.
    object_class_properties<OvgLabel>(klass,
                                      {Property<OvgLabel>::field<&OvgLabelFields::allow_markup>(
                                          persistent(property_boolean("allow-markup", true), OVG_PARAM_SAVE_ALWAYS))},
                                      [](OvgLabel *label) { ovg_object_emit_changed(label, false); });
}

GType ovg_label_get_type()
{
    // The interface is added inside the initializer, so no caller gets the type before it is a
    // dataset.
    static const GType type = [] {
        const GType made = object_class_register<OvgLabel, OvgLabelFields, OvgLabelClass>(
            "OvgLabel", ovg_outlined_object_get_type(), fill_class,
            [](OvgLabel *label) { ovg_dataset_finalize(OVG_DATASET(label)); });
        object_class_implement<OvgDatasetIface>(made, ovg_dataset_get_type(), [](OvgDatasetIface *iface) {
            iface->get_elem = [](const OvgDataset *set, int) { return &label_of(set)->text; };
            // Both ends are included: 0 to 0 is one dimension, and the loop in ovg_object_dup runs
            // once.
            iface->dims = [](const OvgDataset *, int *first, int *last) { *first = *last = 0; };
            iface->dim_changed = [](OvgDataset *set, int) { ovg_object_emit_changed(label_of(set), true); };
        });
        return made;
    }();
    return type;
}
