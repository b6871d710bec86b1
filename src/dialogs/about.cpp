// The About box is a chart at work: what the free software that Quadrel stands on contributes, one after the other, and how
// it adds up.

#include "base/places.h"
#include "base/text.h"
#include "canvas/canvas.h"
#include "charts/axis.h"
#include "charts/chart.h"
#include "charts/control_canvas.h"
#include "charts/graph.h"
#include "charts/label.h"
#include "charts/plot_registry.h"
#include "charts/series.h"
#include "core/numeric/random.h"
#include "dialogs/dialogs.h"
#include "widgets/dialog.h"

#include <glib/gi18n-lib.h>

#include <array>

namespace
{

// The order is fixed: the category at index i belongs to bit i of Work, and AboutBox::tick relies
// on it. N_ only marks the names for translation.
const char *const categories[] = {N_("Core"),        N_("Features"), N_("Analytics"), N_("Import Export"),
                                  N_("Scripting"),   N_("UI"),       N_("Usability"), N_("Documentation"),
                                  N_("Translation"), N_("QA"),       N_("Art"),       N_("Packaging")};
constexpr size_t category_count = std::size(categories);

// One bit for each category, at the category's index. FILES is bit 3 and so stands for "Import
// Export". A new category needs its name and its bit at the same place.
enum Work : unsigned {
    CORE = 1 << 0,
    FEATURES = 1 << 1,
    ANALYTICS = 1 << 2,
    FILES = 1 << 3,
    SCRIPTING = 1 << 4,
    UI = 1 << 5,
    USABILITY = 1 << 6,
    DOCUMENTATION = 1 << 7,
    TRANSLATION = 1 << 8,
    QA = 1 << 9,
    ART = 1 << 10,
    PACKAGING = 1 << 11
};

// Shown in this order, from a random start. The work is a sum of bits: CORE, FILES and SCRIPTING
// make 1 + 8 + 16 = 25.
const struct Contributor {
    const char *name;
    unsigned work; // of Work
} contributors[] = {
    {N_("GLib"), CORE | FILES | SCRIPTING},
    {N_("GTK"), UI | USABILITY},
    {N_("cairo"), FEATURES | UI | ART},
    {N_("Pango"), UI | TRANSLATION},
    {N_("HarfBuzz"), TRANSLATION | ART},
    {N_("FreeType"), UI | ART},
    {N_("Fontconfig"), UI | USABILITY},
    {N_("GdkPixbuf"), FILES | ART},
    {N_("librsvg"), UI | ART},
    {N_("DejaVu Fonts"), TRANSLATION | ART},
    {N_("libgsf"), CORE | FILES},
    {N_("libxml2"), CORE | FILES},
    {N_("zlib"), FILES},
    {N_("libdeflate"), FILES},
    {N_("PCRE2"), FEATURES | USABILITY},
    {N_("GLPK"), ANALYTICS},
    {N_("lp_solve"), ANALYTICS},
    {N_("SuiteSparse"), ANALYTICS},
    {N_("GNU Bison"), CORE | ANALYTICS},
    {N_("dconf"), USABILITY},
    {N_("libSM"), UI | USABILITY},
    {N_("Xlib"), UI},
    {N_("litehtml"), DOCUMENTATION | UI},
    {N_("GNU gettext"), TRANSLATION},
    {N_("GNU C Library"), CORE | TRANSLATION},
    {N_("GNU Compiler Collection"), CORE | QA},
    {N_("Bash"), SCRIPTING | PACKAGING},
    {N_("CMake"), SCRIPTING | PACKAGING},
    {N_("Ninja"), PACKAGING},
    {N_("GoogleTest"), QA},
    {N_("Google Benchmark"), QA},
    {N_("Xvfb"), QA | UI},
    {N_("xdotool"), QA | SCRIPTING},
    {N_("Git"), QA | PACKAGING},
    {N_("Debian"), PACKAGING | QA | DOCUMENTATION},
};
// Signed, since it is compared with an index that can start at -1.
constexpr int contributor_count = std::size(contributors);
// The steps run from 0 to 10, which makes 11 ticks, so a name stays for 1.1 seconds.
constexpr int fade_steps = 10; // of 100 ms

// Ends with its dialog.
struct AboutBox {
    OvCanvas *canvas = nullptr;
    OvCanvasItem *chart = nullptr;
    // Keeps the graph alive, and with it the label and the data below, which are plain pointers.
    Ref<OvgGraph> graph;
    OvgLabel *name = nullptr; // these belong to the graph
    OvData *name_text = nullptr, *totals = nullptr, *current = nullptr;
    // The data vectors are made over these arrays, and tick() changes them in place. The box must
    // therefore stay where it is in memory as long as the graph can read them.
    std::array<double, category_count> counts = {}, highlights = {};
    // With 35 contributors a random 0.5 gives int(17.5) - 1 = 16, and the first tick shows number
    // 17. The smallest value, -1, leads to number 0.
    int contributor = int(random_01() * contributor_count) - 1; // the first tick takes the next one
    // Starting at the end of a fade makes the first tick move on to a contributor at once.
    int fade_step = fade_steps;
    bool shrinking = false;
    // Declared last and so destroyed first, before the graph that its ticks work on is let go.
    Timer timer;

    bool build();
    void tick();
    void resize(int width, int height);
};

} // namespace

static OvgStyle *style_of(void *object)
{
    // A cast from void* checks nothing: the caller has to pass a styled object.
    return ovg_styled_object_get_style(static_cast<OvgStyledObject *>(object));
}

static void set_font(void *object, const char *font)
{
    ovg_style_set_font(style_of(object), pango_font_description_from_string(font));
}

static void set_gradient(void *object, OvGradientDirection direction)
{
    OvgStyle *style = style_of(object);
    // A width of -1 means no line, as in hide_line(). AboutBox::build() sets the outline of the
    // graph again after this.
    style->outline.width = -1;
    style->outline.auto_color = false;
    style->fill.type = OVG_FILL_STYLE_GRADIENT;
    style->fill.gradient_dir = direction;
    ovg_style_set_fill_brightness(style, 70);
}

static OvgLabel *add_title(OvgObject *chart, OvgObjectPos position, const char *font, OvData *text)
{
    auto *label = static_cast<OvgLabel *>(ovg_object_add_by_name(chart, "Title", nullptr));
    ovg_object_set_pos(label, position);
    set_font(label, font);
    ovg_dataset_set_dim(OVG_DATASET(label), 0, text);
    return label;
}

// A bare chart with one plot, whose only series shows `values` for the categories. Null without the module of the
// plots.
static OvgObject *add_chart(OvgGraph *graph, const char *plot_type, OvGradientDirection gradient, OvData *values)
{
    // Takes over the caller's reference, so the data are released on the early return as well. On
    // success the series holds a reference of its own, which keeps the caller's plain pointer good
    // after this function.
    Ref<OvData> owned_values(values);
    // The plot is made before the chart, so that a missing module leaves no empty chart in the
    // graph.
    OvgPlot *plot = ovg_plot_new_by_name(plot_type);
    if (!plot)
        return nullptr;
    OvgObject *chart = ovg_object_add_by_name(graph, "Chart", nullptr);
    style_of(chart)->outline.width = -1;
    style_of(chart)->fill.type = OVG_FILL_STYLE_NONE;
    ovg_object_add_by_name(chart, "Plot", plot);
    OvgSeries *series = ovg_plot_new_series(plot);
    OvData *names = ov_data_vector_str_new(categories, category_count);
    // The table holds the names untranslated, and this has the vector translate them.
    ov_data_vector_str_set_translation_domain(names, nullptr);
    ovg_series_set_dim(series, 0, names);
    ovg_series_set_dim(series, 1, static_cast<OvData *>(g_object_ref(values)));
    set_gradient(series, gradient);
    return chart;
}

static void hide_line(OvgAxis *axis)
{
    style_of(axis)->line.width = -1;
}

// Puts two charts into one graph: bars for the categories of the current contributor and a pie of
// the running totals. False means that a plot could not be made; dialog_about() then drops the box
// before there is a window.
bool AboutBox::build()
{
    graph = Ref(ovg_graph_new());
    set_gradient(graph.get(), OV_GRADIENT_W_TO_E_MIRRORED);
    OvgStyle *style = style_of(graph.get());
    // set_gradient() has just removed the outline; the graph gets a black one back.
    style->outline.width = 0;
    style->outline.color = OV_COLOR_BLACK;
    style->fill.pattern.back = 0xFFFF99FF;
    style->fill.auto_back = false;
    ovg_style_set_fill_brightness(style, 70);

    // The bars read `highlights` and the pie reads `counts`; tick() writes both.
    current = ov_data_vector_val_new(highlights.data(), category_count);
    OvgObject *bars = add_chart(graph.get(), "OvgBarColPlot", OV_GRADIENT_N_TO_S_MIRRORED, current);
    if (!bars)
        return false;
    OvgChart *chart = static_cast<OvgChart *>(bars);
    g_object_set(ovg_chart_get_plots(chart).front(), "horizontal", TRUE, "vary-style-by-element", TRUE, nullptr);
    // Once the grid has no parent, the reference that the chart held is ours to drop.
    if (OvgGrid *grid = ovg_chart_get_grid(chart); grid && ovg_object_clear_parent(reinterpret_cast<OvgObject *>(grid)))
        g_object_unref(grid);
    // The bars lie on their side, so their length runs along X. It is only 0 or 1 and needs no
    // scale, while the Y axis keeps its labels, the names of the categories.
    for (OvgAxis *axis : ovg_chart_get_axis(chart, OVG_AXIS_X)) {
        g_object_set(axis, "major-tick-labeled", FALSE, "major-tick-out", FALSE, nullptr);
        hide_line(axis);
    }
    for (OvgAxis *axis : ovg_chart_get_axis(chart, OVG_AXIS_Y))
        set_font(axis, "Sans 10");
    // Empty until the first tick fills in a name.
    name_text = ov_data_scalar_str_new("");
    name = add_title(bars, OVG_POS_NORTH | OVG_POS_ALIGN_START, "Sans Bold 10", name_text);

    totals = ov_data_vector_val_new(counts.data(), category_count);
    OvgObject *pie = add_chart(graph.get(), "OvgPiePlot", OV_GRADIENT_NW_TO_SE, totals);
    if (!pie)
        return false;
    // Column 1, row 0, one cell wide and high: the pie stands to the right of the bars.
    ovg_chart_set_position(static_cast<OvgChart *>(pie), 1, 0, 1, 1);
    const std::string text =
        text_printf("Quadrel %s\n%s\n%s", QUADREL_VERSION, _("For small machines,"), _("by people who count."));
    add_title(pie, OVG_POS_SOUTH | OVG_POS_ALIGN_END, "Sans Bold 12", ov_data_scalar_str_new(text.c_str()));
    return true;
}

// Runs every 100 ms. The end of a fade brings the next contributor and new figures; in between
// only the strength of the name changes.
void AboutBox::tick()
{
    if (fade_step == fade_steps) {
        fade_step = 0;
        // After the last contributor the list starts again and the direction turns: one pass adds
        // to the totals, the next takes away.
        if (++contributor == contributor_count) {
            contributor = 0;
            shrinking = !shrinking;
        }
        for (size_t i = 0; i < category_count; i++) {
            // The shift binds tighter than the &, so this picks bit i. For work 25 it is 1 at i =
            // 0, 3 and 4, and 0 elsewhere.
            highlights[i] = contributors[contributor].work >> i & 1;
            // The first pass began somewhere in the middle: what it left out can't be taken back.
            counts[i] = std::max(counts[i] + (shrinking ? -highlights[i] : highlights[i]), 0.0);
        }
    } else {
        fade_step++;
    }
    // Runs from -1 at step 0 over 0 at step 5 to 1 at step 10. The square makes a smooth rise and
    // fall of the opacity: 0 at both ends, 255 in the middle, and 163 at step 8, where the
    // distance is 0.6.
    const double distance = (fade_step - 5) / 5.0; // from where the name is seen best
    OvColor &color = style_of(name)->font.color;
    // The lowest byte is the opacity; the mask keeps the colour in the other three.
    color = (color & 0xFFFFFF00) | unsigned(255 * (1 - distance * distance));
    ov_data_scalar_str_set_str(name_text, _(contributors[contributor].name));
    // The vectors can't notice that their arrays were written to, so they have to announce it.
    ov_data_emit_changed(totals);
    ov_data_emit_changed(current);
}

void AboutBox::resize(int width, int height)
{
    // A point is 1/72 inch and a pixel is taken as 1/96 inch: 450 by 400 pixels are 337.5 by 300
    // points.
    constexpr double points = 72.0 / 96;
    g_object_set(chart, "w", double(width), "h", double(height), "logical_width_pts", width * points,
                 "logical_height_pts", height * points, nullptr);
}

void dialog_about(WorkbookControlGUI *wbcg)
{
    // A window has one About box at a time; asking again raises the one that is open.
    if (quadrel_dialog_raise_if_exists(wbcg_toplevel(wbcg), "about-dialog"))
        return;
    // Owned here until the dialog takes it over, so a failed build() leaves nothing behind.
    auto box = std::make_unique<AboutBox>();
    if (!box->build())
        return;

    GtkWidget *dialog = gtk_dialog_new();
    gtk_window_set_title(GTK_WINDOW(dialog), _("About Quadrel"));
    quadrel_dialog_add_button(GTK_DIALOG(dialog), _("_OK"), "gtk-ok", GTK_RESPONSE_OK);
    g_signal_connect(dialog, "response", G_CALLBACK(gtk_widget_destroy), nullptr);

    GtkWidget *canvas = ov_canvas_new();
    box->canvas = reinterpret_cast<OvCanvas *>(canvas);
    gtk_widget_set_size_request(canvas, 450, 400);
    box->chart = ov_canvas_item_new(ov_canvas_root(box->canvas), ovg_control_canvas_get_type(), "model",
                                    box->graph.get(), nullptr);
    // The plain pointer stays good after release() below, which changes the owner but not the
    // address.
    g_signal_connect(canvas, "size-allocate", G_CALLBACK(+[](GtkWidget *, GtkAllocation *area, AboutBox *self) {
                         self->resize(area->width, area->height);
                     }),
                     box.get());
    gtk_box_pack_start(GTK_BOX(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), canvas, TRUE, TRUE, 0);
    gtk_widget_show_all(canvas);

    // The ticks come from the main loop, so none arrives before this function has returned.
    box->timer = Timer(
        100, [](void *self) -> gboolean { return static_cast<AboutBox *>(self)->tick(), G_SOURCE_CONTINUE; },
        box.get());
    // From here on the box belongs to the dialog: destroying the dialog deletes it, and that ends
    // the timer.
    g_object_set_data_full(G_OBJECT(dialog), "state", box.release(),
                           [](void *self) { delete static_cast<AboutBox *>(self); });
    quadrel_keyed_dialog(wbcg_toplevel(wbcg), GTK_WINDOW(dialog), "about-dialog");
    gtk_widget_show(dialog);
}
