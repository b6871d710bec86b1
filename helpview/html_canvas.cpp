/*
 * Lends litehtml fonts, text widths and drawing by way of Pango and Cairo, and fetches the
 * pictures and style sheets that a page names. Font handles are pointers to Font: create_font
 * makes them, text_width and draw_text use them, delete_font ends them. Measuring and drawing
 * share one layout for a font, so both set its text before they rely on it. set_clip saves the
 * state of the context and del_clip brings it back, so the two must come in pairs.
 */
#include "helpview/html_canvas.h"

#include "base/text.h"
#include "helpview/page.h"
#include "helpview/style_text.h"

#include <cmath>
#include <unordered_map>

using litehtml::position;
using litehtml::uint_ptr;

namespace
{
struct Font {
    Ref<PangoLayout> layout; // set in this font; its text changes with each use
    int ascent;
    int height;
    std::unordered_map<std::string, int> widths; // of the texts that were measured: pages repeat their words
};
} // namespace

static Font *font_of(uint_ptr font)
{
    return reinterpret_cast<Font *>(font);
}

static cairo_t *cairo_of(uint_ptr cr)
{
    return reinterpret_cast<cairo_t *>(cr);
}

static void set_colour(cairo_t *cr, litehtml::web_color colour)
{
    cairo_set_source_rgba(cr, colour.red / 255., colour.green / 255., colour.blue / 255., colour.alpha / 255.);
}

// Pages have somewhat larger letters than windows, for whoever wants them small or large.
static int usual_letters(PangoContext *windows)
{
    const PangoFontDescription *font = pango_context_get_font_description(windows);
    double pixels = pango_font_description_get_size(font) / double(PANGO_SCALE);
    // Points become pixels through the resolution: 10 points at 96 dots per inch are 13.3 pixels,
    // and the page gets 15.
    if (!pango_font_description_get_size_is_absolute(font))
        pixels *= pango_cairo_context_get_resolution(windows) / 72;
    return std::max(int(std::lround(pixels * 1.125)), 1);
}

HtmlCanvas::HtmlCanvas(GtkWidget *widget, const std::string &page) : page(page)
{
    PangoContext *shown = gtk_widget_get_pango_context(widget);
    // The context is built on a font map of its own, so the widget's settings have to be copied
    // one by one. It keeps the map alive after our reference goes.
    const Ref fonts(pango_cairo_font_map_new());
    context = Ref(pango_font_map_create_context(fonts.get()));
    pango_cairo_context_set_resolution(context.get(), pango_cairo_context_get_resolution(shown));
    pango_cairo_context_set_font_options(context.get(), pango_cairo_context_get_font_options(shown));
    pango_context_set_language(context.get(), pango_context_get_language(shown));
    pango_context_set_base_dir(context.get(), pango_context_get_base_dir(shown));
    letters = usual_letters(shown);
}

uint_ptr HtmlCanvas::create_font(const char *face, int size, int weight, litehtml::font_style style,
                                 unsigned decoration, litehtml::font_metrics *metrics)
{
    const Owned<PangoFontDescription, pango_font_description_free> description(pango_font_description_new());
    std::string families = face; // a list, of which some names may stand in quotes
    // Pango splits the list at commas but would take quotes as part of a name.
    std::erase_if(families, [](char c) { return c == '"' || c == '\''; });
    pango_font_description_set_family(description.get(), families.c_str());
    // Absolute, because litehtml gives pixels; a plain size would be points and depend on the
    // resolution.
    pango_font_description_set_absolute_size(description.get(), std::max(size, 0) * PANGO_SCALE);
    pango_font_description_set_weight(description.get(), PangoWeight(weight));
    pango_font_description_set_style(description.get(),
                                     style == litehtml::fontStyleItalic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);

    auto *font = new Font{Ref(pango_layout_new(context.get())), 0, 0, {}};
    // The ink of an x gives the x-height. The attributes are set later, so that no underline is
    // measured with it.
    pango_layout_set_text(font->layout.get(), "x", -1);
    pango_layout_set_font_description(font->layout.get(), description.get());
    PangoRectangle x;
    pango_layout_get_pixel_extents(font->layout.get(), &x, nullptr);

    const Owned<PangoAttrList, pango_attr_list_unref> lines(pango_attr_list_new());
    if (decoration & litehtml::font_decoration_underline)
        pango_attr_list_insert(lines.get(), pango_attr_underline_new(PANGO_UNDERLINE_SINGLE));
    if (decoration & litehtml::font_decoration_linethrough)
        pango_attr_list_insert(lines.get(), pango_attr_strikethrough_new(true));
    if (decoration & litehtml::font_decoration_overline)
        pango_attr_list_insert(lines.get(), pango_attr_overline_new(PANGO_OVERLINE_SINGLE));
    pango_layout_set_attributes(font->layout.get(), lines.get());

    const Owned<PangoFontMetrics, pango_font_metrics_unref> measures(
        pango_context_get_metrics(context.get(), description.get(), nullptr));
    // Rounded up one by one, and the height is their sum: 12.3 and 3.1 give 13 and 4, so 17.
    metrics->ascent = font->ascent = PANGO_PIXELS_CEIL(pango_font_metrics_get_ascent(measures.get()));
    metrics->descent = PANGO_PIXELS_CEIL(pango_font_metrics_get_descent(measures.get()));
    metrics->height = font->height = metrics->ascent + metrics->descent;
    metrics->x_height = x.height;
    // Spaces need drawing when a line runs through them from word to word.
    metrics->draw_spaces = decoration != litehtml::font_decoration_none;
    return reinterpret_cast<uint_ptr>(font);
}

void HtmlCanvas::delete_font(uint_ptr font)
{
    delete font_of(font);
}

int HtmlCanvas::text_width(const char *text, uint_ptr font)
{
    // A new text is entered with width 0, which is then filled in through the iterator; a known
    // one leaves the layout untouched.
    const auto [known, is_new] = font_of(font)->widths.try_emplace(text);
    if (is_new) {
        pango_layout_set_text(font_of(font)->layout.get(), text, -1);
        pango_layout_get_pixel_size(font_of(font)->layout.get(), &known->second, nullptr);
    }
    return known->second;
}

void HtmlCanvas::draw_text(uint_ptr cr, const char *text, uint_ptr font, litehtml::web_color colour,
                           const position &place)
{
    PangoLayout *layout = font_of(font)->layout.get();
    pango_layout_set_text(layout, text, -1);
    set_colour(cairo_of(cr), colour);
    // By the baseline: a letter that another font lends may make the text higher. Only the numbers of lists have a
    // place that is higher than their font, and stand in its middle.
    const int top = place.y + (place.height - font_of(font)->height) / 2;
    const int baseline = PANGO_PIXELS(pango_layout_get_baseline(layout));
    // Pango draws from the top of the layout, so its baseline is subtracted: with ascent 13 and
    // baseline 15 the text starts 2 higher.
    cairo_move_to(cairo_of(cr), place.x, top + font_of(font)->ascent - baseline);
    pango_cairo_show_layout(cairo_of(cr), layout);
}

int HtmlCanvas::pt_to_px(int points) const
{
    // An inch has 96 CSS pixels and 72 points, so 12 points are 16 pixels.
    return std::lround(points * 96 / 72.);
}

const char *HtmlCanvas::get_default_font_name() const
{
    return "Sans";
}

// Keeps one Picture for each address as the page spells it. An address that leads to no picture is
// entered too, and so looked up once.
Picture &HtmlCanvas::picture(const std::string &url)
{
    const auto found = pictures.find(url);
    return found != pictures.end() ? found->second
                                   : pictures.emplace(url, page_find(page_path(url), page).file).first->second;
}

// As large as `width` by `height`, with its corner at the origin. False when there is no such picture.
static bool set_picture(cairo_t *cr, Picture &picture, int width, int height)
{
    // Decoding aims at device pixels: at a scale of 2 a picture 100 wide is asked for at 200, and
    // cairo_scale below then halves it. That scaling stays in the context, so callers save and
    // restore around this.
    double scale = 1;
    cairo_surface_get_device_scale(cairo_get_target(cr), &scale, &scale);
    GdkPixbuf *pixels = width > 0 && height > 0 ? picture.decoded(width * scale, height * scale) : nullptr;
    if (!pixels)
        return false;
    cairo_scale(cr, double(width) / gdk_pixbuf_get_width(pixels), double(height) / gdk_pixbuf_get_height(pixels));
    gdk_cairo_set_source_pixbuf(cr, pixels, 0, 0);
    return true;
}

void HtmlCanvas::get_image_size(const char *url, const char *, litehtml::size &size)
{
    const Picture &image = picture(url);
    size.width = image.width;
    size.height = image.height;
}

void HtmlCanvas::draw_list_marker(uint_ptr target, const litehtml::list_marker &marker)
{
    cairo_t *cr = cairo_of(target);
    const position &place = marker.pos;
    if (!marker.image.empty()) {
        Picture &image = picture(marker.image);
        cairo_save(cr);
        cairo_translate(cr, place.x, place.y);
        // A picture that cannot be shown falls through to the drawn marker, for which the context
        // must be back in its old state.
        const bool is_there = set_picture(cr, image, image.width, image.height);
        if (is_there)
            cairo_paint(cr);
        cairo_restore(cr);
        if (is_there)
            return;
    }
    set_colour(cr, marker.color);
    const double size = std::min(place.width, place.height);
    if (marker.marker_type == litehtml::list_style_type_square) {
        cairo_rectangle(cr, place.x, place.y, size, size);
        cairo_fill(cr);
    } else if (marker.marker_type != litehtml::list_style_type_none) {
        const bool circle = marker.marker_type == litehtml::list_style_type_circle;
        cairo_new_path(cr);
        // Half a pixel less for the circle, so that its line of 1 stays inside: with size 10 the
        // radius is 4.5 and the stroke reaches 5.
        cairo_arc(cr, place.x + size / 2, place.y + size / 2, size / 2 - (circle ? 0.5 : 0), 0, 2 * M_PI);
        cairo_set_line_width(cr, 1);
        circle ? cairo_stroke(cr) : cairo_fill(cr);
    }
}

static void add_corner(cairo_t *cr, double x, double y, double width, double height, double from)
{
    // Scaling by 0 would put the context into an error state, so a corner without a radius is a
    // plain point.
    if (width <= 0 || height <= 0) {
        cairo_line_to(cr, x, y);
        return;
    }
    // The saved state does not include the path, so the arc outlives the restore while the scaling
    // goes.
    cairo_save(cr);
    cairo_translate(cr, x, y);
    cairo_scale(cr, width, height);
    cairo_arc(cr, 0, 0, 1, from, from + M_PI / 2);
    cairo_restore(cr);
}

static void add_rounded_box(cairo_t *cr, const position &box, const litehtml::border_radiuses &r)
{
    // Starts apart from any earlier path, so that draw_borders can put one box inside another. The
    // corners follow clockwise, and Cairo draws the straight sides between them.
    cairo_new_sub_path(cr);
    add_corner(cr, box.left() + r.top_left_x, box.top() + r.top_left_y, r.top_left_x, r.top_left_y, M_PI);
    add_corner(cr, box.right() - r.top_right_x, box.top() + r.top_right_y, r.top_right_x, r.top_right_y, -M_PI / 2);
    add_corner(cr, box.right() - r.bottom_right_x, box.bottom() - r.bottom_right_y, r.bottom_right_x, r.bottom_right_y,
               0);
    add_corner(cr, box.left() + r.bottom_left_x, box.bottom() - r.bottom_left_y, r.bottom_left_x, r.bottom_left_y,
               M_PI / 2);
    cairo_close_path(cr);
}

void HtmlCanvas::draw_background(uint_ptr target, const litehtml::background_paint &background)
{
    cairo_t *cr = cairo_of(target);
    const position &box = background.clip_box;
    cairo_save(cr);
    add_rounded_box(cr, background.border_box, background.border_radius);
    cairo_clip(cr);
    cairo_rectangle(cr, box.x, box.y, box.width, box.height);
    cairo_clip(cr);
    set_colour(cr, background.color);
    cairo_paint(cr);

    if (const litehtml::size &size = background.image_size; !background.image.empty()) {
        const bool across = background.repeat == litehtml::background_repeat_repeat ||
                            background.repeat == litehtml::background_repeat_repeat_x;
        const bool down = background.repeat == litehtml::background_repeat_repeat ||
                          background.repeat == litehtml::background_repeat_repeat_y;
        // In a direction that repeats, the picture may fill the box, otherwise just its own
        // length: repeated across, it is a strip as wide as the box and as high as the picture.
        cairo_rectangle(cr, across ? box.x : background.position_x, down ? box.y : background.position_y,
                        across ? box.width : size.width, down ? box.height : size.height);
        cairo_clip(cr);
        cairo_translate(cr, background.position_x, background.position_y);
        if (set_picture(cr, picture(background.image), size.width, size.height)) {
            // Without repeating, the edge pixels are extended, so that a scaled picture does not
            // fade at its rim.
            cairo_pattern_set_extend(cairo_get_source(cr), across || down ? CAIRO_EXTEND_REPEAT : CAIRO_EXTEND_PAD);
            cairo_paint(cr);
        }
    }
    cairo_restore(cr);
}

void HtmlCanvas::draw_borders(uint_ptr target, const litehtml::borders &borders, const position &place, bool)
{
    cairo_t *cr = cairo_of(target);
    const double left = place.left(), top = place.top(), right = place.right(), bottom = place.bottom();
    const double x1 = left + borders.left.width, y1 = top + borders.top.width, x2 = right - borders.right.width,
                 y2 = bottom - borders.bottom.width;

    // Each side is the part of the frame between its two corners.
    const struct {
        const litehtml::border &border;
        // Outer runs clockwise and inner runs back, so that the four points make a trapezoid and
        // neighbours meet on a slant.
        double outer[4], inner[4];
    } sides[] = {
        {borders.top, {left, top, right, top}, {x2, y1, x1, y1}},
        {borders.right, {right, top, right, bottom}, {x2, y2, x2, y1}},
        {borders.bottom, {right, bottom, left, bottom}, {x1, y2, x2, y2}},
        {borders.left, {left, bottom, left, top}, {x1, y1, x1, y2}},
    };
    litehtml::margins widths;
    widths.left = borders.left.width;
    widths.top = borders.top.width;
    widths.right = borders.right.width;
    widths.bottom = borders.bottom.width;
    position inside = place;
    inside -= widths;
    // The inner corners shrink with the borders: a radius of 10 behind a width of 4 leaves 6.
    litehtml::border_radiuses inner_radius = borders.radius;
    inner_radius -= widths;

    for (const auto &side : sides) {
        // Relies on the order of litehtml's styles, in which none and hidden come first.
        if (side.border.width <= 0 || side.border.style <= litehtml::border_style_hidden)
            continue;
        cairo_save(cr);
        cairo_move_to(cr, side.outer[0], side.outer[1]);
        cairo_line_to(cr, side.outer[2], side.outer[3]);
        cairo_line_to(cr, side.inner[0], side.inner[1]);
        cairo_line_to(cr, side.inner[2], side.inner[3]);
        cairo_clip(cr);
        set_colour(cr, side.border.color);
        if (side.border.style == litehtml::border_style_dotted || side.border.style == litehtml::border_style_dashed) {
            const double width = side.border.width;
            // One number serves for dash and gap alike: a dashed border of 2 has 6 drawn and 6
            // free, a dotted one 2 and 2.
            const double dash = side.border.style == litehtml::border_style_dashed ? 3 * width : width;
            cairo_set_dash(cr, &dash, 1, 0);
            cairo_set_line_width(cr, width);
            // Halfway between the outer and the inner edge. The inner points run the other way, so
            // the first outer point pairs with the second inner one.
            cairo_move_to(cr, (side.outer[0] + side.inner[2]) / 2, (side.outer[1] + side.inner[3]) / 2);
            cairo_line_to(cr, (side.outer[2] + side.inner[0]) / 2, (side.outer[3] + side.inner[1]) / 2);
            cairo_stroke(cr);
        } else {
            // Both boxes run clockwise, so the usual rule would fill the middle too; even-odd
            // leaves the ring, and the clip leaves this side of it.
            cairo_set_fill_rule(cr, CAIRO_FILL_RULE_EVEN_ODD);
            add_rounded_box(cr, place, borders.radius);
            add_rounded_box(cr, inside, inner_radius);
            cairo_fill(cr);
        }
        cairo_restore(cr);
    }
}

void HtmlCanvas::transform_text(std::string &text, litehtml::text_transform transform)
{
    switch (transform) {
    case litehtml::text_transform_capitalize:
        text = qdl_utf8_strcapital(text);
        break;
    case litehtml::text_transform_uppercase:
        text = OwnedText(g_utf8_strup(text.c_str(), -1)).get();
        break;
    case litehtml::text_transform_lowercase:
        text = OwnedText(g_utf8_strdown(text.c_str(), -1)).get();
        break;
    default:
        break;
    }
}

void HtmlCanvas::import_css(std::string &text, const std::string &url, std::string &)
{
    const std::string file = page_find(page_path(url), page).file;
    // A sheet gives its text once and then nothing, so that sheets which import each other come to
    // an end. A file that cannot be read counts as empty.
    text = sheets.insert(file).second ? readable_styles(page_read(file).value_or("")) : "";
}

void HtmlCanvas::set_clip(const position &place, const litehtml::border_radiuses &radius, bool, bool)
{
    cairo_save(cr);
    add_rounded_box(cr, place, radius);
    cairo_clip(cr);
}

void HtmlCanvas::del_clip()
{
    cairo_restore(cr);
}

void HtmlCanvas::get_media_features(litehtml::media_features &media) const
{
    media.type = litehtml::media_type_screen;
    // Media queries are answered from view, so it has to be current before they are asked.
    media.width = media.device_width = view.width;
    media.height = media.device_height = view.height;
    media.color = 8;
    media.resolution = 96;
}

void HtmlCanvas::get_language(std::string &language, std::string &culture) const
{
    language = "en";
    culture.clear();
}
