/*
 * Holds how a part of a chart is drawn, its outline, line, fill, marker and font, and reads and
 * writes this as XML. Flags marked as automatic decide what a theme may replace:
 * ovg_style_apply_theme touches only those, and the file keeps the flags beside the values. Saving
 * writes the active parts alone, while loading takes whatever parts it finds and leaves the rest
 * as it was. Pictures for fills go through set_image, whether they come from a file on disk or
 * from the XML, so the same limits of size hold for both.
 */
#include "charts/style.h"

#include "base/picture_limits.h"
#include "charts/xml_out.h"
#include "core/io/xml_node.h"

#include <cmath>
#include <cstdlib>
#include <cstring>

// ---- Making and copying

OvgStyle *ovg_style_new()
{
    return static_cast<OvgStyle *>(g_object_new(ovg_style_get_type(), nullptr));
}

OvgStyle *ovg_style_dup(const OvgStyle *src)
{
    g_return_val_if_fail(IS_OVG_STYLE(src), nullptr);
    OvgStyle *style = ovg_style_new();
    ovg_style_assign(style, src);
    return style;
}

// Copies all the fields, and then gives the copy a marker of its own.
void ovg_style_assign(OvgStyle *dst, const OvgStyle *src)
{
    g_return_if_fail(IS_OVG_STYLE(dst));
    g_return_if_fail(IS_OVG_STYLE(src));
    if (dst == src)
        return;
    static_cast<OvgStyleFields &>(*dst) = *src;
    // The line above made both styles refer to one marker. Markers are changed in place, by a
    // theme or while loading, so without a copy a change to one style would show in the other.
    // Fonts and pictures are replaced as a whole, so they may stay shared.
    dst->marker.marker_object = Ref(ov_marker_dup(src->marker.marker_object.get()));
}

// Takes from the theme only what is flagged as automatic, which leaves a person's choices alone.
// Widths, dashes, the marker's size and the font are not taken over.
void ovg_style_apply_theme(OvgStyle *dst, const OvgStyle *src)
{
    g_return_if_fail(IS_OVG_STYLE(dst));
    g_return_if_fail(IS_OVG_STYLE(src));
    if (dst == src)
        return;
    if (dst->outline.auto_color)
        dst->outline.color = src->outline.color;
    if (dst->fill.auto_fore)
        dst->fill.pattern.fore = src->fill.pattern.fore;
    if (dst->fill.auto_back)
        dst->fill.pattern.back = src->fill.pattern.back;
    if (dst->line.auto_color)
        dst->line.color = src->line.color;
    // The marker is changed in place, so it must belong to this style alone, which
    // ovg_style_assign sees to.
    OvMarker *marker = dst->marker.marker_object.get();
    const OvMarker *themed = src->marker.marker_object.get();
    if (dst->marker.auto_shape)
        ov_marker_set_shape(marker, ov_marker_get_shape(themed));
    if (dst->marker.auto_outline)
        ov_marker_set_outline_color(marker, ov_marker_get_outline_color(themed));
    if (dst->marker.auto_fill)
        ov_marker_set_fill_color(marker, ov_marker_get_fill_color(themed));
}

void ovg_style_force_auto(OvgStyle *style)
{
    g_return_if_fail(IS_OVG_STYLE(style));
    style->marker = {};
    style->font.auto_scale = true;
    // Only the flags change here: the old colours stay until ovg_style_apply_theme next replaces
    // them.
    style->fill.auto_back = style->fill.auto_fore = true;
    style->line.auto_color = style->outline.auto_color = true;
}

// ---- Changing

void ovg_style_set_marker(OvgStyle *style, OvMarker *marker)
{
    // Takes over the reference before the checks, so it is released even when one of them fails.
    const Ref taken(marker);
    g_return_if_fail(IS_OVG_STYLE(style));
    g_return_if_fail(IS_OV_MARKER(marker));
    style->marker.marker_object = taken;
}

void ovg_style_set_font(OvgStyle *style, PangoFontDescription *desc)
{
    g_return_if_fail(IS_OVG_STYLE(style));
    // When no font can be made of the description, the style keeps the one it has.
    if (OvFont *font = ov_font_new_by_desc(desc))
        style->font.font = Counted<OvFont, ov_font_ref, ov_font_unref>(font);
}

// From white at 0 over the colour itself at 50 to black at 100.
static OvColor shade(OvColor color, float brightness)
{
    const bool darker = brightness >= 50;
    // The distance from the colour itself, 0 to 1. At 75 it is 0.5 on the way to black, so a
    // channel of 200 becomes 100; at 25 it is 0.5 on the way to white, and 200 becomes 228.
    const double fading = darker ? brightness / 50 - 1 : 1 - brightness / 50;
    const auto channel = [&](uint8_t value, bool is_alpha) {
        // Alpha goes to 255 on both sides, so the colour grows more opaque towards black as well
        // as towards white.
        const double end = darker && !is_alpha ? 0 : 255;
        return OvColor(std::rint(value * (1 - fading) + end * fading));
    };
    // Red is in the highest byte and alpha in the lowest.
    return channel(ov_color_red(color), false) << 24 | channel(ov_color_green(color), false) << 16 |
           channel(ov_color_blue(color), false) << 8 | channel(ov_color_alpha(color), true);
}

void ovg_style_set_fill_brightness(OvgStyle *style, float brightness)
{
    g_return_if_fail(IS_OVG_STYLE(style));
    // The type must be set to a gradient first; read_fill does so before it comes to the
    // brightness.
    g_return_if_fail(style->fill.type == OVG_FILL_STYLE_GRADIENT);
    // A negative value is stored as it is, and write_fill then saves the end colour instead of a
    // brightness. The end colour is still computed here, as for 0.
    style->fill.brightness = std::min(brightness, 100.0f);
    style->fill.pattern.fore = shade(style->fill.pattern.back, std::clamp(brightness, 0.0f, 100.0f));
}

// Called by the loader once it knows the picture's size and before it decodes the pixels, which is
// the time to make it smaller or to refuse it.
static void choose_size(GdkPixbufLoader *loader, int width, int height, OvgStyleFill *fill)
{
    constexpr double most_pixels = 1.5e6; // there may be many of them, and hardly one is seen larger than this
    constexpr double longest = 10000; // a drawing that asks for more than cairo can scale stays empty, or ends there
    // Multiplied as doubles, because the product of two large sides can exceed an int.
    const double pixels = double(width) * height;
    // The larger of two needs, and never below 1, so small pictures aren't enlarged. A picture of
    // 6000 by 4000 has 24 million pixels, 16 times the limit, so both sides are divided by 4, to
    // 1500 by 1000. One of 30000 by 10 has few pixels but is too long, and becomes 10000 by 3.
    const double shrink = std::max({std::sqrt(pixels / most_pixels), std::max(width, height) / longest, 1.0});
    // Both sides shrink, so the number of pixels falls by the square: 24 million at a shrink of 4
    // leaves 1.5 million.
    const bool fits =
        picture_may_be_decoded(gdk_pixbuf_loader_get_format(loader), g_bytes_get_size(fill->image_contents.get()),
                               pixels, pixels / shrink / shrink);
    // Keeps the size from before shrinking, so the picture's natural size is still known when
    // fewer pixels are held.
    fill->image_width = width;
    fill->image_height = height;
    // A side that would round down to 0 is kept at 1, because 0 is the sign for refusing.
    if (!fits || shrink > 1)
        gdk_pixbuf_loader_set_size(loader, fits ? std::max(int(width / shrink), 1) : 0, // which ends it
                                   fits ? std::max(int(height / shrink), 1) : 0);
}

// Without a picture when that is none, or too large.
static void set_image(OvgStyleFill &fill, GBytes *contents)
{
    // Must be set before the loader runs, because choose_size asks for its length. It also stays
    // when decoding fails, so saving writes the same bytes again.
    fill.image_contents = Counted<GBytes, g_bytes_ref, g_bytes_unref>(contents);
    // The old picture goes first, so that each early return below leaves the fill without one.
    fill.image = {};
    if (g_bytes_get_size(contents) == 0) // the library takes that for a fault of the program
        return;
    const Ref loader(gdk_pixbuf_loader_new());
    g_signal_connect(loader.get(), "size-prepared", G_CALLBACK(choose_size), &fill);
    const bool is_read = gdk_pixbuf_loader_write_bytes(loader.get(), contents, nullptr);
    // Closed even after a failed write, because the library wants a loader closed before it is
    // released. Closing also tells whether the data were complete.
    const bool is_whole = gdk_pixbuf_loader_close(loader.get(), nullptr);
    GdkPixbuf *picture = is_read && is_whole ? gdk_pixbuf_loader_get_pixbuf(loader.get()) : nullptr;
    if (!picture)
        return;
    // The loader owns `picture`, while the turned one is a reference of its own that outlasts the
    // loader.
    fill.image = Ref(gdk_pixbuf_apply_embedded_orientation(picture));
    const char *orientation = gdk_pixbuf_get_option(picture, "orientation");
    // Orientations 5 to 8 swap the sides, but choose_size noted them as stored. A picture kept as
    // 4000 by 3000 with orientation 6 is shown as 3000 by 4000.
    if (orientation && atoi(orientation) >= 5) // of a camera that was held upright
        std::swap(fill.image_width, fill.image_height);
}

void ovg_style_set_fill_image_filename(OvgStyle *style, const char *filename)
{
    g_return_if_fail(IS_OVG_STYLE(style));
    g_return_if_fail(filename != nullptr);
    // The fit is reset only when the fill becomes an image; changing one picture for another keeps
    // the fit that was chosen.
    if (style->fill.type != OVG_FILL_STYLE_IMAGE) {
        style->fill.type = OVG_FILL_STYLE_IMAGE;
        style->fill.image_fit = OVG_IMAGE_CENTRED;
    }
    char *contents = nullptr;
    gsize size = 0;
    (void)g_file_get_contents(filename, &contents, &size, nullptr);
    // If the file can't be read, the contents are still null and the size 0, so the fill ends up
    // without a picture but keeps its type and the file name.
    set_image(style->fill, g_bytes_new_take(contents, size));
    style->fill.image_file = filename;
}

// ---- Asking

bool ovg_style_is_different_size(const OvgStyle *a, const OvgStyle *b)
{
    // A missing style counts as different. Colours aren't compared, so a change of colour alone
    // gives false.
    return !a || !b || a->outline.dash != b->outline.dash || a->outline.width != b->outline.width ||
           a->line.width != b->line.width || a->fill.type != b->fill.type ||
           !ov_font_eq(a->font.font.get(), b->font.font.get());
}

// A marker is seen only if markers are among the active parts and its shape isn't "none".
bool ovg_style_is_marker_visible(const OvgStyle *style)
{
    g_return_val_if_fail(IS_OVG_STYLE(style), false);
    return style->active_parts & OVG_STYLE_MARKER &&
           ov_marker_get_shape(style->marker.marker_object.get()) != OV_MARKER_NONE;
}

// A width of 0 still counts as visible; a negative one doesn't. The active parts are not asked
// here, unlike for markers.
static bool is_visible(const OvgStyleLine &line)
{
    return line.width >= 0 && ov_color_alpha(line.color) != 0 && line.dash != OV_LINE_NONE;
}

bool ovg_style_is_outline_visible(const OvgStyle *style)
{
    g_return_val_if_fail(IS_OVG_STYLE(style), false);
    return is_visible(style->outline);
}

bool ovg_style_is_line_visible(const OvgStyle *style)
{
    g_return_val_if_fail(IS_OVG_STYLE(style), false);
    return is_visible(style->line);
}

// ---- Files

static const char *const fill_names[] = {"none", "pattern", "gradient", "image"};
// Both tables are indexed by their enum when saving and searched when loading, so their order must
// follow the enums. The words are part of the file format, and changing one would make older files
// read differently.
static const char *const fit_names[] = {"stretched", "tiled", "centered"};

static void write_color(OvgXmlOut &out, const char *name, OvColor color)
{
    out.attribute(name, ov_color_as_str(color).c_str());
}

static void write_flag(OvgXmlOut &out, const char *name, bool flag)
{
    out.attribute(name, flag ? "true" : "false");
}

static void write_line(OvgXmlOut &out, const char *name, const OvgStyleLine &line)
{
    out.start(name);
    out.attribute("dash", ov_line_dash_as_str(line.dash));
    write_flag(out, "auto-dash", line.auto_dash);
    out.attribute("width", number_as_text(line.width).c_str());
    write_color(out, "color", line.color);
    write_flag(out, "auto-color", line.auto_color);
    out.end();
}

static void write_fill(OvgXmlOut &out, const OvgStyleFill &fill)
{
    out.start("fill");
    out.attribute("type", fill_names[fill.type]);
    // The attribute "is-auto" stands for the back colour only; the fore colour has its own flag.
    write_flag(out, "is-auto", fill.auto_back);
    write_flag(out, "auto-fore", fill.auto_fore);
    if (fill.type == OVG_FILL_STYLE_PATTERN) {
        out.start("pattern");
        out.attribute("type", ov_pattern_as_str(fill.pattern.pattern));
        write_color(out, "fore", fill.pattern.fore);
        write_color(out, "back", fill.pattern.back);
        out.end();
    } else if (fill.type == OVG_FILL_STYLE_GRADIENT) {
        out.start("gradient");
        out.attribute("direction", ov_gradient_dir_as_str(fill.gradient_dir));
        write_color(out, "start-color", fill.pattern.back);
        // Either the brightness or the end colour is written, since the brightness alone is enough
        // to compute that colour again from the start colour.
        if (fill.brightness >= 0)
            out.attribute("brightness", number_as_text(fill.brightness).c_str());
        else
            write_color(out, "end-color", fill.pattern.fore);
        out.end();
    } else if (fill.type == OVG_FILL_STYLE_IMAGE && fill.image_contents) {
        // The original bytes are written, not the decoded and perhaps smaller picture, so nothing
        // is lost by saving again and again. The file name isn't written.
        gsize size;
        const auto *bytes = static_cast<const guchar *>(g_bytes_get_data(fill.image_contents.get(), &size));
        out.start("image");
        out.attribute("fit", fit_names[fill.image_fit]);
        out.content(OwnedText(g_base64_encode(bytes, size)).get());
        out.end();
    }
    out.end();
}

static void write_marker(OvgXmlOut &out, const OvgStyleMarker &marker)
{
    const OvMarker *look = marker.marker_object.get();
    out.start("marker");
    write_flag(out, "auto-shape", marker.auto_shape);
    out.attribute("shape", ov_marker_shape_as_str(ov_marker_get_shape(look)));
    write_flag(out, "auto-outline", marker.auto_outline);
    write_color(out, "outline-color", ov_marker_get_outline_color(look));
    write_flag(out, "auto-fill", marker.auto_fill);
    write_color(out, "fill-color", ov_marker_get_fill_color(look));
    out.attribute("size", std::to_string(ov_marker_get_size(look)).c_str());
    out.end();
}

// Parts that aren't active are left out, so their values don't survive saving and loading.
static void save(const OvgPersist *gp, OvgXmlOut &out)
{
    const auto *style = reinterpret_cast<const OvgStyle *>(gp);
    out.attribute("type", G_OBJECT_TYPE_NAME(style));
    if (style->active_parts & OVG_STYLE_OUTLINE)
        write_line(out, "outline", style->outline);
    if (style->active_parts & OVG_STYLE_LINE)
        write_line(out, "line", style->line);
    if (style->active_parts & OVG_STYLE_FILL)
        write_fill(out, style->fill);
    if (style->active_parts & OVG_STYLE_MARKER)
        write_marker(out, style->marker);
    if (style->active_parts & OVG_STYLE_FONT) {
        out.start("font");
        write_color(out, "color", style->font.color);
        out.attribute("font", ov_font_as_str(style->font.font.get()).c_str());
        write_flag(out, "auto-scale", style->font.auto_scale);
        out.end();
    }
}

// Calls `read` with the attribute's text, if there is one.
template <class Read>
static void with(const xmlNode *node, const char *name, Read read)
{
    // A missing attribute leaves the field as it was, so defaults set beforehand hold. A null name
    // asks for the text of the element itself, as read_image does.
    if (const std::optional<std::string> text = xml_node_get_cstr(node, name))
        read(text->c_str());
}

static void read_flag(const xmlNode *node, const char *name, bool *flag)
{
    // An empty text means false and isn't passed on to be parsed.
    with(node, name, [flag](const char *text) { *flag = *text && boolean_from_text(text); });
}

static void read_color(const xmlNode *node, const char *name, OvColor *color)
{
    with(node, name, [color](const char *text) { *color = ov_color_from_str(text); });
}

static void read_line(const xmlNode *node, OvgStyleLine *line)
{
    with(node, "dash", [line](const char *text) { line->dash = ov_line_dash_from_str(text); });
    read_flag(node, "auto-dash", &line->auto_dash);
    // Read after the dash, because a bad width must have the last word: in the other order the
    // file's dash would make the line visible again.
    with(node, "width", [line](const char *text) {
        line->width = float(g_ascii_strtod(text, nullptr));
        // Written as a negation so that it catches "nan" as well as negative numbers. A width of
        // -1 becomes 0 with no dash, which is_visible takes for invisible.
        if (!(line->width >= 0)) {
            line->width = 0;
            line->dash = OV_LINE_NONE;
        }
    });
    read_color(node, "color", &line->color);
    read_flag(node, "auto-color", &line->auto_color);
}

static void read_gradient(const xmlNode *node, OvgStyle *style)
{
    OvgStyleFill &fill = style->fill;
    with(node, "direction", [&](const char *text) { fill.gradient_dir = ov_gradient_dir_from_str(text); });
    // The start colour has to be read before the brightness, because the end colour is computed
    // from it.
    read_color(node, "start-color", &fill.pattern.back);
    if (const std::optional<std::string> brightness = xml_node_get_cstr(node, "brightness"))
        ovg_style_set_fill_brightness(style, float(g_ascii_strtod(brightness->c_str(), nullptr)));
    else {
        // Marks the end colour as chosen on its own, so that write_fill saves it.
        fill.brightness = -1;
        read_color(node, "end-color", &fill.pattern.fore);
    }
}

static void read_image(const xmlNode *node, OvgStyleFill &fill)
{
    // An unknown word leaves the fit as it is.
    with(node, "fit", [&](const char *text) {
        if (const auto *found = std::find(fit_names, std::end(fit_names), std::string_view(text));
            found != std::end(fit_names))
            fill.image_fit = OvgImageFit(found - fit_names);
    });
    with(node, nullptr, [&](const char *text) {
        gsize size;
        guchar *bytes = g_base64_decode(text, &size);
        // The bytes take over the decoded buffer, so it isn't freed here.
        set_image(fill, g_bytes_new_take(bytes, size));
    });
}

static void read_fill(const xmlNode *node, OvgStyle *style)
{
    OvgStyleFill &fill = style->fill;
    const std::optional<std::string> type = xml_node_get_cstr(node, "type");
    // Without a type nothing else of the fill is read, neither its flags nor its children.
    if (!type)
        return;
    const auto *const found = std::find(fill_names, std::end(fill_names), *type);
    // The place in the table is the enum's value: "gradient" is found at 2. An unknown word falls
    // back to a pattern.
    fill.type = found == std::end(fill_names) ? OVG_FILL_STYLE_PATTERN : OvgFillKind(found - fill_names);
    read_flag(node, "is-auto", &fill.auto_back);
    read_flag(node, "auto-fore", &fill.auto_fore);
    // Only a child that fits the type is read, so a stray gradient inside a pattern fill has no
    // effect.
    for (const xmlNode *child = node->children; child; child = child->next) {
        const char *name = child->name ? reinterpret_cast<const char *>(child->name) : "";
        if (fill.type == OVG_FILL_STYLE_PATTERN && strcmp(name, "pattern") == 0) {
            with(child, "type", [&](const char *text) { fill.pattern.pattern = ov_pattern_from_str(text); });
            read_color(child, "fore", &fill.pattern.fore);
            read_color(child, "back", &fill.pattern.back);
        } else if (fill.type == OVG_FILL_STYLE_GRADIENT && strcmp(name, "gradient") == 0)
            read_gradient(child, style);
        else if (fill.type == OVG_FILL_STYLE_IMAGE && strcmp(name, "image") == 0)
            read_image(child, fill);
    }
}

// What a file says of a marker is a person's choice only where it isn't automatic.
static void read_marker(const xmlNode *node, OvgStyleMarker *marker)
{
    OvMarker *look = marker->marker_object.get();
    const auto choice = [node](const char *name, const char *auto_name, bool *automatic, auto set) {
        with(node, name, [&](const char *text) {
            *automatic = true;
            // Replaces the assumed true only if the file has the flag. A shape without
            // "auto-shape" thus counts as automatic, and the next theme may replace it; with
            // "false" it stays. If the value itself is missing, its flag isn't read either.
            read_flag(node, auto_name, automatic);
            set(text);
        });
    };
    choice("shape", "auto-shape", &marker->auto_shape,
           [look](const char *text) { ov_marker_set_shape(look, ov_marker_shape_from_str(text)); });
    choice("outline-color", "auto-outline", &marker->auto_outline,
           [look](const char *text) { ov_marker_set_outline_color(look, ov_color_from_str(text)); });
    choice("fill-color", "auto-fill", &marker->auto_fill,
           [look](const char *text) { ov_marker_set_fill_color(look, ov_color_from_str(text)); });
    with(node, "size", [look](const char *text) {
        // Limited before the cast, since turning a double beyond the range of int into one is
        // undefined. A size of 5000 becomes 1000, and -3 becomes 0.
        ov_marker_set_size(look, int(std::clamp(g_ascii_strtod(text, nullptr), 0.0, 1000.0)));
    });
}

static void read_font(const xmlNode *node, OvgStyle *style)
{
    read_color(node, "color", &style->font.color);
    with(node, "font", [style](const char *text) {
        PangoFontDescription *desc = pango_font_description_from_string(text);
        if (!desc)
            return;
        // Only a size that the text names is limited, to between 1 and 1000 points; Pango counts
        // in units of PANGO_SCALE to the point. A description without a size stays without one.
        if (pango_font_description_get_set_fields(desc) & PANGO_FONT_MASK_SIZE)
            pango_font_description_set_size(
                desc, std::clamp(pango_font_description_get_size(desc), PANGO_SCALE, 1000 * PANGO_SCALE));
        ovg_style_set_font(style, desc);
    });
    read_flag(node, "auto-scale", &style->font.auto_scale);
}

// Elements with other names are skipped, and so are the text nodes between elements, so unknown
// content doesn't make loading fail.
static bool load(OvgPersist *gp, xmlNode *node)
{
    auto *style = reinterpret_cast<OvgStyle *>(gp);
    for (const xmlNode *child = node->children; child; child = child->next) {
        const char *name = child->name ? reinterpret_cast<const char *>(child->name) : "";
        if (strcmp(name, "outline") == 0)
            read_line(child, &style->outline);
        else if (strcmp(name, "line") == 0)
            read_line(child, &style->line);
        else if (strcmp(name, "fill") == 0)
            read_fill(child, style);
        else if (strcmp(name, "marker") == 0)
            read_marker(child, &style->marker);
        else if (strcmp(name, "font") == 0)
            read_font(child, style);
    }
    return true;
}

GType ovg_style_get_type()
{
    static const GType type = [] {
        const GType made =
            object_class_register<OvgStyle, OvgStyleFields, OvgStyleClass>("OvgStyle", G_TYPE_OBJECT, nullptr);
        // The interface joins the type before it is first returned, so every style can be saved
        // and loaded from the start.
        object_class_implement<OvgPersistIface>(made, ovg_persist_get_type(), [](OvgPersistIface *iface) {
            iface->dom_load = load;
            persist_save_with<save>(iface);
        });
        return made;
    }();
    return type;
}
