/*
 * Checks how charts become paths, pixels and SVG documents. The path tests call the cutting and
 * thinning functions directly, the image tests ask when a pixbuf renderer draws anew and at which
 * size, and the export tests search the written SVG or render it again and look at its pixels. The
 * image and export tests take their graph from a StubChart. Styles are changed on a copy and
 * handed back through the "style" property; the next settled window or export then shows the
 * effect.
 */
#include "base/text.h"
#include "charts/axis.h"
#include "charts/control_canvas.h"
#include "charts/renderer_print.h"
#include "charts/renderer_svg.h"
#include "charts/series.h"
#include "support/canvas_window.h"
#include "support/comma_locale.h"
#include "support/stub_renderer.h"

#include <gmock/gmock.h>
#include <gsf/gsf-output-memory.h>

using testing::HasSubstr;
using testing::Not;

// ---- Paths

static std::string text_of(const OvgPath &path)
{
    // A start at 10,100 with a line to 20,50 gives "M10,100 20,50 ". The M marks each point that
    // begins a new piece, so a comparison shows breaks as well as coordinates, and %g rounds to
    // six significant digits.
    std::string text;
    for (const OvgPathPoint &point : path.points)
        text += text_printf("%s%g,%g ", point.is_start ? "M" : "", point.x, point.y);
    return text;
}

TEST(ChartPath, IsCutOffFarOutsideThePage)
{
    OvgPath path;
    path.move_to(10, 100);
    path.line_to(20, -9e6); // up and away, and back
    path.line_to(30, 100);
    path.line_to(std::nan(""), 5);
    path.line_to(40, 50);
    path.line_to(50, 50);
    EXPECT_EQ(text_of(path_near(path)), "M10,100 10.1112,-100000 M29.8888,-100000 30,100 M40,50 50,50 ");

    // A closed area has to stay in one piece. Its far points are therefore moved to the limit,
    // from DBL_MAX to 100000, and all four corners remain behind a single start.
    OvgPath area;
    area.move_to(0, 0);
    area.line_to(0, DBL_MAX);
    area.line_to(10, DBL_MAX);
    area.line_to(10, 0);
    EXPECT_EQ(text_of(path_near_closed(area)), "M0,0 0,100000 10,100000 10,0 ");
}

// Thinning must not lose a lone spike: the values run from 0 to 6 except for one -50 at point
// 30000, and both extremes have to survive. A width of 300 in steps of 0.5 makes 600 columns, so
// the bound allows 2400 points, four for each column. The last point stays so that the line ends
// where its data ends.
TEST(ChartPath, OfManyPointsKeepsItsExtremes)
{
    OvgPath path;
    for (int i = 0; i < 65536; ++i)
        path.points.push_back({i * 300.0 / 65536, i == 30000 ? -50.0 : i % 7, i == 0});
    const OvgPath thinned = path_thinned(path, 0.5);
    EXPECT_LT(thinned.points.size(), 2401u);
    EXPECT_EQ(path_box(thinned).y0, -50);
    EXPECT_EQ(path_box(thinned).y1, 6);
    EXPECT_EQ(thinned.points.back().x, path.points.back().x);
}

// ---- Images

TEST(PixbufRenderer, PutsLinesOnWholePixels)
{
    // An odd width is centred on the middle of a pixel and an even one on a pixel's edge, so that
    // the borders fall between pixels: width 1 at 10.5 covers 10 to 11, width 2 at 10 covers 9 to
    // 11. The 10.7 goes down to 10.5 in the first case and up to 11 in the second.
    StubChart c;
    const Ref renderer(ovg_renderer_pixbuf_new(c.graph.get()));
    const OvgRendererClass *operations = object_class<OvgRendererClass>(renderer.get());
    const auto sharpened = [&](double width) {
        OvgPath path;
        path.move_to(10.2, 10.7);
        operations->sharp_path(renderer.get(), &path, width);
        return text_of(path);
    };
    EXPECT_EQ(sharpened(1), "M10.5,10.5 ");
    EXPECT_EQ(sharpened(2), "M10,11 ");
    EXPECT_EQ(sharpened(3), "M10.5,10.5 ");
}

// An update tells whether it drew. It does so the first time and after a change in the graph, here
// of a title's text, but not when size and content are as before.
TEST(PixbufRenderer, DrawsOnlyWhatIsNew)
{
    StubChart c;
    OvgObject *title = c.add_title("one");
    const Ref renderer(ovg_renderer_pixbuf_new(c.graph.get()));
    EXPECT_EQ(ovg_renderer_pixbuf_get(renderer.get()), nullptr);
    EXPECT_TRUE(ovg_renderer_pixbuf_update(renderer.get(), 200, 100, 1));
    EXPECT_FALSE(ovg_renderer_pixbuf_update(renderer.get(), 200, 100, 1));
    ov_data_scalar_str_set_str(ovg_dataset_get_dim(OVG_DATASET(title), 0), "two");
    EXPECT_TRUE(ovg_renderer_pixbuf_update(renderer.get(), 200, 100, 1));
    EXPECT_EQ(gdk_pixbuf_get_width(ovg_renderer_pixbuf_get(renderer.get())), 200);
    // Zero is no size for a picture, and 40000 is more than the 32767 pixels that a cairo image
    // can have on a side. After such a request the earlier picture is gone, too.
    EXPECT_FALSE(ovg_renderer_pixbuf_update(renderer.get(), 0, 0, 1));
    EXPECT_FALSE(ovg_renderer_pixbuf_update(renderer.get(), 40000, 10, 1));
    EXPECT_EQ(ovg_renderer_pixbuf_get(renderer.get()), nullptr);
}

// Two items of 100 by 50 share one renderer, the second one 100 units further down. The renderer
// counts its drawings, which shows whether the picture is reused or made once for each item.
TEST(ChartItem, DrawsAtTheSizeOnTheScreen)
{
    StubChart c;
    CanvasWindow window;
    const auto add = [&] {
        return static_cast<OvgControlCanvas *>(
            ov_canvas_item_new(window.root, ovg_control_canvas_get_type(), "w", 100.0, "h", 50.0, nullptr));
    };
    OvgControlCanvas *item = add(), *twin = add();
    const Ref renderer(ovg_renderer_pixbuf_new(c.graph.get()));
    ov_canvas_item_set(item, "renderer", renderer.get(), nullptr);
    ov_canvas_item_set(twin, "renderer", renderer.get(), "y", 100.0, nullptr);
    window.settle();
    EXPECT_EQ(box_of(item), "0,0,100,50");
    EXPECT_EQ(std::pair(renderer->w, renderer->h), std::pair(100, 50));
    EXPECT_EQ(window.colour(50, 25), 0xffffffu);
    EXPECT_EQ(renderer->drawings, 1u);

    // One drawing serves both, and both show it.
    const Ref style(ovg_style_dup(c.chart->style.get()));
    // The fill must not stay automatic, or the theme could choose its colour again. The pixels at
    // 50,25 and 50,125 are the middles of the two items.
    ov_pattern_set_solid(&style->fill.pattern, 0xff0000ff);
    style->fill.auto_back = false;
    g_object_set(c.chart, "style", style.get(), nullptr);
    window.settle();
    EXPECT_EQ(renderer->drawings, 2u);
    EXPECT_EQ(window.colour(50, 25), 0xff0000u);
    EXPECT_EQ(window.colour(50, 125), 0xff0000u);

    ov_canvas_set_pixels_per_unit(window.canvas, 2);
    window.settle();
    EXPECT_EQ(std::pair(renderer->w, renderer->h), std::pair(200, 100));
    EXPECT_EQ(renderer->zoom, 2);

    ov_canvas_item_set(item, "x", 60.0, "y", 60.0, "w", 0.0, nullptr); // in columns without a width
    window.settle();
    // Scaling by a width of zero would put the cairo context into an error state, and that state
    // lasts and stops all further drawing on it. The status after the whole canvas is drawn shows
    // that the empty item did no such thing.
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        cairo_image_surface_create(CAIRO_FORMAT_RGB24, 100, 100));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    gtk_widget_draw(GTK_WIDGET(window.canvas), cr.get());
    EXPECT_EQ(cairo_status(cr.get()), CAIRO_STATUS_SUCCESS);
}

// ---- Documents

static std::string svg_of(OvgGraph *graph)
{
    // The length comes from the output's size, not from a zero at the end of the bytes, and the
    // string copies them before the output is released.
    const Ref output(gsf_output_memory_new());
    EXPECT_TRUE(ovg_graph_export_to_svg(graph, output.get(), 300, 200, 1));
    return {reinterpret_cast<const char *>(gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(output.get()))),
            size_t(gsf_output_size(output.get()))};
}

// The automatic flags of fill and outline are cleared before the callback runs, since a colour
// that is marked automatic is the theme's to choose. A callback can still set them again, and the
// flags of other parts stay as they were.
static void dress(OvgObject *obj, const std::function<void(OvgStyle *)> &change)
{
    const Ref style(ovg_style_dup(static_cast<OvgStyledObject *>(obj)->style.get()));
    style->fill.auto_back = style->fill.auto_fore = style->outline.auto_color = false;
    change(style.get());
    g_object_set(obj, "style", style.get(), nullptr);
}

TEST(SvgExport, SaysWhatTheScreenShows)
{
    StubChart c;
    const CommaLocale locale;
    c.add_series(c.add_plot(), {0.25, 8});
    const std::string plain = svg_of(c.graph.get()); // complete, although nothing was updated yet
    EXPECT_THAT(plain, HasSubstr(">8</text>"));
    EXPECT_THAT(plain, Not(HasSubstr("##")));
    EXPECT_THAT(plain, HasSubstr("<clipPath id=\"clip1\">"));
    EXPECT_THAT(plain, HasSubstr("clip-path=\"url(#clip1)\""));

    dress(c.graph.get(), [](OvgStyle *style) {
        style->fill.type = OVG_FILL_STYLE_GRADIENT;
        // The colours are fore and then back, and the gradient starts at back. Each is RRGGBBAA,
        // so the 0x80 of the red becomes an opacity of 128 / 255 = 0.501961, with a decimal point
        // in spite of the locale. The opaque blue gets no opacity attribute.
        style->fill.pattern = {0xff000080, 0x0000ffff, OV_PATTERN_SOLID}; // from blue to red
    });
    dress(c.chart, [](OvgStyle *style) {
        style->fill.pattern = {0x123456ff, 0xfedcbaff, OV_PATTERN_BRICKS};
        style->outline.dash = OV_LINE_DASH;
        style->outline.width = 2;
    });
    const std::string dressed = svg_of(c.graph.get());
    EXPECT_THAT(dressed, HasSubstr("<stop offset=\"0\" stop-color=\"#0000ff\"/>"));
    EXPECT_THAT(dressed, HasSubstr("<stop offset=\"1\" stop-color=\"#ff0000\" stop-opacity=\"0.501961\"/>"));
    EXPECT_THAT(dressed, HasSubstr("fill=\"url(#grad0)\""));
    EXPECT_THAT(dressed, HasSubstr("fill=\"url(#pattern0)\""));
    EXPECT_THAT(dressed, HasSubstr("stroke-dasharray=\"36 12\""));
}

TEST(SvgExport, HasThePicturesOfItsAreas)
{
    StubChart c;
    // Without a fill of its own the chart lets the picture of the graph behind it show through.
    dress(c.chart, [](OvgStyle *style) { style->fill.type = OVG_FILL_STYLE_NONE; });
    // Red and blue beside each other, on a page of 300 by 200.
    const Ref picture(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 100, 80));
    gdk_pixbuf_fill(picture.get(), 0xff0000ff);
    // A sub-pixbuf shares the pixels of its parent, so this paints the right half of the picture
    // itself.
    gdk_pixbuf_fill(Ref(gdk_pixbuf_new_subpixbuf(picture.get(), 50, 0, 50, 80)).get(), 0x0000ffff);
    // Stretched to 300, the picture turns blue at 150. Tiles of 100 are red in their first 50
    // pixels, so 125 and 225 are red and 175 and 290 blue. Centred, it covers 100 to 200 with its
    // change at 150, and the page stays empty on both sides.
    const struct {
        OvgImageFit fit;
        const char *colors; // at 10, 75, 125, 175, 225 and 290 in the middle line
    } cases[] = {{OVG_IMAGE_STRETCHED, "rrrbbb"}, {OVG_IMAGE_TILED, "rbrbrb"}, {OVG_IMAGE_CENTRED, "--rb--"}};
    for (const auto &[fit, colors] : cases) {
        dress(c.graph.get(), [&](OvgStyle *style) {
            style->fill.type = OVG_FILL_STYLE_IMAGE;
            style->fill.image = picture;
            style->fill.image_width = 100;
            style->fill.image_height = 80;
            style->fill.image_fit = fit;
        });
        const std::string svg = svg_of(c.graph.get());
        const Ref loader(gdk_pixbuf_loader_new_with_type("svg", nullptr));
        ASSERT_TRUE(
            gdk_pixbuf_loader_write(loader.get(), reinterpret_cast<const guchar *>(svg.data()), svg.size(), nullptr));
        // Closing tells the loader that the document is complete; only then is the picture
        // finished. The loader keeps owning it, so the pixels are read while the loader lives.
        ASSERT_TRUE(gdk_pixbuf_loader_close(loader.get(), nullptr));
        const GdkPixbuf *shown = gdk_pixbuf_loader_get_pixbuf(loader.get());
        const guint8 *line = gdk_pixbuf_read_pixels(shown) + 100 * gdk_pixbuf_get_rowstride(shown);
        std::string seen;
        for (const int x : {10, 75, 125, 175, 225, 290}) {
            const guint8 *pixel = line + x * gdk_pixbuf_get_n_channels(shown);
            seen += pixel[3] == 0 ? '-' : pixel[0] > pixel[2] ? 'r' : 'b';
        }
        EXPECT_EQ(seen, colors) << svg;
    }
}

// A line break in the title makes two text elements, and the characters that mean something in XML
// are written as entities.
TEST(SvgExport, EscapesTextsAndNamesTheirFont)
{
    StubChart c;
    dress(c.add_title("A & B\n<2>"), [](OvgStyle *style) {
        ovg_style_set_font(style, pango_font_description_from_string("Serif Bold Italic 10"));
        style->font.color = OV_COLOR_WHITE;
    });
    const std::string svg = svg_of(c.graph.get());
    EXPECT_THAT(svg, HasSubstr("font-family=\"Serif\" font-size=\"10\" font-weight=\"bold\" font-style=\"italic\" "
                               "fill=\"#ffffff\">A &amp; B</text>"));
    EXPECT_THAT(svg, HasSubstr(">&lt;2&gt;</text>"));
}
