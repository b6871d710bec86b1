/*
 * Keeps a picture on a sheet as the encoded bytes it came with, and decodes them only when pixels
 * are wanted and no larger than needed. Views, printing and export ask picture_of, which reuses
 * the kept picture or runs decode; during that, the loader calls choose_size, which learns the
 * whole size and picks the reduction or refuses. The result is cropped before it is kept. Format,
 * whole size and orientation may be known only after a decoding, so code that reads them has to
 * ask for the picture first. Workbooks get the bytes unchanged.
 */
#include "objects/image_object.h"

#include "base/picture_limits.h"
#include "base/property.h"
#include "base/text.h"
#include "canvas/canvas.h"
#include "canvas/pixbuf.h"
#include "core/file/xml_context.h"
#include "core/io/io_context.h"
#include "core/io/xml_node.h"
#include "core/sheet/sheet.h"
#include "objects/object_view.h"
#include "objects/save_image.h"
#include "objects/xml_object_out.h"
#include "widgets/images.h"
#include "widgets/pictures.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace
{

// Divisors for each axis: 1 is full size, and 4 leaves a quarter of the pixels along that side.
struct Shrink {
    int x = 1, y = 1;
};

// Copying an object assigns this struct as a whole, so a field added here is copied too and must
// bear being shared or duplicated that way.
struct SheetObjectImageFields {
    std::string type; // empty: not known yet
    Counted<GBytes, g_bytes_ref, g_bytes_unref> bytes{g_bytes_new(nullptr, 0)};
    // The share that is cut off at each side: a `left` of 0.25 hides the left quarter.
    struct {
        double left = 0, top = 0, right = 0, bottom = 0; // from 0 to 1
    } crop;
    int whole_width = 0, whole_height = 0; // in pixels, as it is seen; known once it was decoded
    bool is_turned = false;                // the camera was held upright: its width is stored as the height
    Shrink shrink;                         // how much smaller `picture` was decoded
    std::optional<Ref<GdkPixbuf>> picture; // no larger than it was needed so far; null when that failed
};
struct SheetObjectImage : SheetObject, SheetObjectImageFields {};

struct SOImageCanvasViewFields {
    double tiled_width = 0, tiled_height = 0; // what the tiles cover that stand for a picture that can't be shown
};
struct SOImageCanvasView : OvCanvasPixbuf, SOImageCanvasViewFields {};

} // namespace

// Drops const because even printing a const object may decode and keep a picture. The class isn't
// checked.
static SheetObjectImage *image_of(const SheetObject *so)
{
    return static_cast<SheetObjectImage *>(const_cast<SheetObject *>(so));
}

// ---- The picture

static constexpr double ANY_SIZE = G_MAXINT;

// What is seen of a picture of that size.
static GdkRectangle part_of(const SheetObjectImage *image, int whole_width, int whole_height)
{
    // Both the offset and the size are rounded, so together they could pass the edge. With a width
    // of 3 and a left crop of 0.5, x is 2 and the width would be 2 as well; std::min cuts it to 1.
    const auto &crop = image->crop;
    const int x = int(std::rint(whole_width * crop.left)), y = int(std::rint(whole_height * crop.top));
    const int width = std::min(int(std::rint(whole_width * (1 - crop.left - crop.right))), whole_width - x);
    const int height = std::min(int(std::rint(whole_height * (1 - crop.top - crop.bottom))), whole_height - y);
    // Crops that leave nothing, such as 0.6 on the left and 0.5 on the right, count as no crop at
    // all.
    return width > 0 && height > 0 ? GdkRectangle{x, y, width, height} : GdkRectangle{0, 0, whole_width, whole_height};
}

// By how much a side can be decoded smaller, a power of two, and still have so many pixels.
static int shrink_for(int whole, int seen, double needed)
{
    constexpr int longest = 32767;    // no surface is larger
    needed = std::max(needed, 500.0); // or it would be decoded again and again while a person draws it larger
    int shrink = 1;
    // With 8000 pixels whole and seen, and 600 needed, this goes through 2 and 4 to 8, which
    // leaves 1000; 16 would leave 500, too few. The limit on the longest side comes first: a side
    // of 40000 is halved even for ANY_SIZE.
    while (shrink < 1 << 16 && (whole / shrink > longest || seen >= 2 * shrink * needed))
        shrink *= 2;
    return shrink;
}

static Shrink shrink_for(const SheetObjectImage *image, double width, double height)
{
    // Before the first decoding the whole size is 0 by 0, and both divisors come out as 1. That
    // does no harm, since choose_size asks again once it knows the real size.
    const GdkRectangle seen = part_of(image, image->whole_width, image->whole_height);
    return {shrink_for(image->whole_width, seen.width, width), shrink_for(image->whole_height, seen.height, height)};
}

namespace
{
// Carries the request into choose_size and its verdict back. The signal handler gets a bare
// pointer to it, so it has to outlive the loader.
struct Decoding {
    SheetObjectImage *image;
    double width, height; // what is needed
    bool only_measures = false;
    Shrink shrink = {};
    bool is_refused = false;
};
} // namespace

// Runs from within the loader's write or close, once the picture's size is known but before its
// pixels are decoded. That is the moment to ask for fewer pixels or none.
static void choose_size(GdkPixbufLoader *loader, int width, int height, Decoding *decoding)
{
    SheetObjectImage *image = decoding->image;
    // The loader speaks of the sides as they are stored, while the crop, the whole size and the
    // needs are meant as seen. The sides are swapped here and swapped back before the loader gets
    // its answer.
    if (image->is_turned)
        std::swap(width, height);
    image->whole_width = width;
    image->whole_height = height;
    decoding->shrink = shrink_for(image, decoding->width, decoding->height);
    // Rounds up, so that no pixels are lost at the edge: 1001 by 4 gives 251.
    width = std::max((width + decoding->shrink.x - 1) / decoding->shrink.x, 1);
    height = std::max((height + decoding->shrink.y - 1) / decoding->shrink.y, 1);
    // The products are taken as doubles, because the pixel count of a huge picture would overflow
    // an int.
    decoding->is_refused =
        !picture_may_be_decoded(gdk_pixbuf_loader_get_format(loader), g_bytes_get_size(image->bytes.get()),
                                double(image->whole_width) * image->whole_height, double(width) * height);
    if (decoding->is_refused || decoding->only_measures)
        width = height = 0; // which ends it
    if (image->is_turned)
        std::swap(width, height);
    gdk_pixbuf_loader_set_size(loader, width, height);
}

// Returns the whole picture, upright but not yet cropped, or null. Null alone doesn't tell why:
// `is_refused` marks a picture that is too large, and a decoding that only measures has no picture
// to give.
static Ref<GdkPixbuf> decode(Decoding *decoding)
{
    SheetObjectImage *image = decoding->image;
    if (g_bytes_get_size(image->bytes.get()) == 0) { // the library takes that for a fault of the program
        g_warning("Unable to display image");
        return {};
    }
    // A type name that the library doesn't know gives no loader, so the format is then found from
    // the bytes, as for an empty type.
    GdkPixbufLoader *named =
        image->type.empty() ? nullptr : gdk_pixbuf_loader_new_with_type(image->type.c_str(), nullptr);
    const Ref loader(named ? named : gdk_pixbuf_loader_new()); // which finds out the format
    g_signal_connect(loader.get(), "size-prepared", G_CALLBACK(choose_size), decoding);
    GError *err = nullptr;
    const bool is_read = gdk_pixbuf_loader_write_bytes(loader.get(), image->bytes.get(), &err);
    // A loader must be closed even when writing failed. The error is asked for only after a good
    // write, since a GError that is already set must not be set again.
    const bool is_whole = gdk_pixbuf_loader_close(loader.get(), is_read ? &err : nullptr);
    const OwnedGError error(err);
    // The loader owns this pixbuf. It stays valid only because `loader` lives to the end of the
    // function, and the last line returns a reference of its own.
    GdkPixbuf *picture =
        is_read && is_whole && !decoding->is_refused ? gdk_pixbuf_loader_get_pixbuf(loader.get()) : nullptr;
    if (!picture) {
        // A refusal is reported by the callers, and measuring ends without a picture on purpose,
        // so neither is warned about here.
        if (!decoding->is_refused && !decoding->only_measures)
            g_warning("%s", error ? error->message : "Unable to display image");
        return {};
    }
    // What the loader found out is remembered: later decodings start with the right loader, and
    // saving and the workbook can name the format.
    if (image->type.empty())
        image->type = OwnedText(gdk_pixbuf_format_get_name(gdk_pixbuf_loader_get_format(loader.get()))).get();
    // Only the decoded picture tells how the camera was held.
    const char *orientation = gdk_pixbuf_get_option(picture, "orientation");
    // Orientations from 5 on exchange the sides. On the first decoding choose_size didn't know
    // that, so what it stored is put right here: 4000 by 3000 becomes 3000 by 4000, and the
    // divisors change places too. Later decodings start with the right `is_turned`, and nothing is
    // swapped twice.
    if (const bool is_turned = orientation && atoi(orientation) >= 5; is_turned != image->is_turned) {
        image->is_turned = is_turned;
        std::swap(image->whole_width, image->whole_height);
        std::swap(decoding->shrink.x, decoding->shrink.y);
    }
    return Ref(gdk_pixbuf_apply_embedded_orientation(picture));
}

// The crop is worked out anew from the decoded size, which may be smaller than the whole. The
// result shares the pixels of `picture` and keeps them alive, so nothing is copied.
static Ref<GdkPixbuf> cropped(const Ref<GdkPixbuf> &picture, const SheetObjectImage *image)
{
    const GdkRectangle seen = part_of(image, gdk_pixbuf_get_width(picture.get()), gdk_pixbuf_get_height(picture.get()));
    return Ref(gdk_pixbuf_new_subpixbuf(picture.get(), seen.x, seen.y, seen.width, seen.height));
}

// The picture with at least so many pixels, as far as it has them and there is memory for them; whoever wants ANY_SIZE gets all
// or nothing. Null when the bytes are nothing that can be shown. What is needed only for a moment isn't kept.
static Ref<GdkPixbuf> picture_of(const SheetObject *so, double width, double height, bool is_kept)
{
    SheetObjectImage *image = image_of(so);
    const Shrink possible = shrink_for(image, width, height);
    // A kept null means that decoding failed before, and it isn't tried again. A kept picture
    // serves if neither side was reduced more than is allowed now: one decoded at 2 will do where
    // 4 is possible, but not where 1 is needed.
    if (image->picture && (!*image->picture || (image->shrink.x <= possible.x && image->shrink.y <= possible.y)))
        return *image->picture;
    Decoding decoding = {image, width, height, false};
    Ref<GdkPixbuf> picture = decode(&decoding);
    // Whoever wants all the pixels gets none rather than fewer. The kept picture is left alone, so
    // the views go on showing theirs.
    if (decoding.is_refused && width == ANY_SIZE)
        return {};
    // Falls back to the smallest decoding, which shrink_for still gives about 500 pixels a side,
    // or to a kept picture if there is one. With a width of 1 this branch isn't taken again, so
    // the recursion ends.
    if (decoding.is_refused && width > 1)
        return picture_of(so, 1, 1, true);
    if (decoding.is_refused)
        g_warning("An image is too large to be displayed");
    if (picture)
        picture = cropped(picture, image);
    // A failure is kept even for a passing use, or bad bytes would be decoded and warned about at
    // each drawing. `shrink` must change together with `picture`, since the test above compares
    // it.
    if (is_kept || !picture) {
        image->picture = picture;
        image->shrink = decoding.shrink;
    }
    return picture;
}

bool sheet_object_image_is_shown(SheetObject *so)
{
    return picture_of(so, 1, 1, true).get();
}

// Only measures, so no pixels are decoded and nothing is kept. Bytes that are empty or can't be
// read aren't a refusal and give no message.
std::optional<std::string> sheet_object_image_refusal(SheetObject *so, const char *subject)
{
    SheetObjectImage *image = image_of(so);
    Decoding decoding = {image, 1, 1, true};
    if (g_bytes_get_size(image->bytes.get()) > 0)
        decode(&decoding);
    if (!decoding.is_refused)
        return {};
    // choose_size stored the whole size before it refused, so it can be named here: 20000 by 15000
    // is 300 million. A picture below the limit can only have been refused for want of memory.
    const double millions = double(image->whole_width) * image->whole_height / 1e6;
    return millions > most_millions_decoded
               ? text_printf(_("%s has %.0f million pixels, and no more than %d million can be shown."), subject,
                             millions, most_millions_decoded)
               : text_printf(_("%s needs more memory than there is."), subject);
}

// ---- Its views

static void place(SheetObjectView *view, const double coords[4], bool visible)
{
    auto *item = reinterpret_cast<SOImageCanvasView *>(view);
    if (!visible) {
        ov_canvas_item_hide(item);
        return;
    }
    const double width = std::fabs(coords[2] - coords[0]), height = std::fabs(coords[3] - coords[1]);
    ov_canvas_item_set(item, "x", std::min(coords[0], coords[2]), "y", std::min(coords[1], coords[3]), "width", width,
                       "width_set", width > 0, "height", height, "height_set", height > 0, nullptr);
    // Turns canvas units into pixels of the screen: 200 units at 1.5 pixels per unit and a scale
    // factor of 2 need 600 pixels. Zooming in may therefore decode the picture again, larger.
    const double density = item->canvas->pixels_per_unit * gtk_widget_get_scale_factor(GTK_WIDGET(item->canvas));
    if (const Ref picture = picture_of(sheet_object_view_get_so(view), width * density, height * density, true)) {
        // picture_of mostly returns the kept picture, so the item is touched only when there is
        // another one.
        if (picture.get() != item->pixbuf.get())
            ov_canvas_item_set(item, "pixbuf", picture.get(), nullptr);
    } else if (std::fabs(width - item->tiled_width) > 0.5 || std::fabs(height - item->tiled_height) > 0.5) {
        // Tiles are made again only when the size has changed by more than half a unit. The fields
        // start at 0, so the first placing of an object of ordinary size makes them.
        item->tiled_width = width;
        item->tiled_height = height;
        const auto pixels = [](double size) {
            return int(std::clamp(size, 1.0, 2000.0));
        }; // an object may be very large
        ov_canvas_item_set(item, "pixbuf",
                           qdl_pixbuf_tile(qdl_app_get_pixbuf("unknown_image"), pixels(width), pixels(height)).get(),
                           nullptr);
    }
    ov_canvas_item_show(item);
}

static SheetObjectView *new_view(SheetObject *so, void *container)
{
    static const GType type =
        object_view_class<place>(object_class_register<SOImageCanvasView, SOImageCanvasViewFields, OvCanvasPixbufClass>(
            "SOImageCanvasView", ov_canvas_pixbuf_get_type(), nullptr));
    auto *pane = static_cast<ObjectPane *>(container);
    // The item starts without a picture; `place` sets one when it knows how large it will be
    // shown.
    OvCanvasItem *item = ov_canvas_item_new(pane->object_group, type, "x", 0.0, nullptr);
    pane->make_selectable(so, item, nullptr);
    return object_view_follow(item, so);
}

static void print(const SheetObject *so, cairo_t *cr, double width, double height)
{
    // Scaling by zero would put the cairo context into an error state, and nothing drawn after it
    // would appear.
    if (width <= 0 || height <= 0)
        return;
    double pixels_across = width, pixels_down = height;
    // Takes the context's own scaling into account, so a page drawn at half size asks for half the
    // pixels. An axis may be flipped, hence the fabs below.
    cairo_user_to_device_distance(cr, &pixels_across, &pixels_down);
    cairo_surface_t *target = cairo_get_target(cr);
    const cairo_surface_type_t surface = cairo_surface_get_type(target);
    const bool on_screen = surface == CAIRO_SURFACE_TYPE_IMAGE || surface == CAIRO_SURFACE_TYPE_XLIB;
    double density;
    cairo_surface_get_device_scale(target, &density, &density);
    // Paper gets 300 dots to the inch: 72 points across need 300 pixels. Such a picture may be far
    // larger than a view needs, so it is kept only when drawn on screen.
    const double dots = on_screen ? density : 300 / 72.0; // paper is measured in points
    const Ref owned = picture_of(so, std::fabs(pixels_across) * dots, std::fabs(pixels_down) * dots, on_screen);
    GdkPixbuf *picture = owned.get();
    if (!picture)
        return;
    cairo_save(cr);
    // The rectangle is laid down before scaling, while a unit is still one of the object's.
    // Afterwards a unit is one pixel of the picture, which is what the source needs.
    cairo_rectangle(cr, 0, 0, width, height);
    cairo_scale(cr, width / gdk_pixbuf_get_width(picture), height / gdk_pixbuf_get_height(picture));
    gdk_cairo_set_source_pixbuf(cr, picture, 0, 0);
    cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_PAD); // its edges stay sharp
    cairo_fill(cr);
    cairo_restore(cr);
}

// ---- Saving it as a file

// A workbook may come from anybody: its word is an extension only when it can't be the rest of a path.
static std::string extension_of(const std::string &type)
{
    // "png" passes, while "svg+xml" and "../x" give no extension at all.
    return std::ranges::all_of(type, [](char c) { return g_ascii_isalnum(c); }) ? type : "";
}

// Describes the format of the stored bytes, even one that the table of formats lacks. Its
// `has_pixbuf_saver` is then false, which does no harm, because save_as_image writes these bytes
// as they are.
static ImageFormat own_format(const std::string &type)
{
    if (const ImageFormat *known = image_format_find(type.c_str()))
        return *known;
    ImageFormat format = {type, OwnedText(g_utf8_strup(type.c_str(), -1)).get(), extension_of(type), false};
    if (type.empty())
        format.description = _("As it was inserted");
    // Only the list is ours to free; the formats in it belong to the library. The names and
    // extensions are copies and are freed on each round.
    const Owned<GSList, g_slist_free> formats(gdk_pixbuf_get_formats());
    for (const GSList *l = formats.get(); l; l = l->next) {
        auto *loaded = static_cast<GdkPixbufFormat *>(l->data);
        const Owned<char *, g_strfreev> extensions(gdk_pixbuf_format_get_extensions(loaded));
        if (type == OwnedText(gdk_pixbuf_format_get_name(loaded)).get() && *extensions)
            format.extension = *extensions;
    }
    return format;
}

static void save_as_image(SheetObject *so, SheetControl *sc)
{
    // This has to come before own_format, because decoding may be what finds out an empty type.
    // Without a picture at full size, only the object's own format is offered.
    const Ref picture = picture_of(so, ANY_SIZE, ANY_SIZE, false);
    const SheetObjectImage *image = image_of(so);
    std::vector<ImageFormat> formats = {own_format(image->type)};
    for (const ImageFormat &format : image_formats())
        if (picture && format.has_pixbuf_saver && format.name != image->type)
            formats.push_back(format);
    image_save(sc, formats, [&](const ImageFormat &format, GsfOutput *output, GError **error) -> bool {
        // The own format is recognised by its name and gets the stored bytes, with the crop left
        // out. The others are encoded from the decoded, cropped picture.
        if (format.name != image->type)
            return image_save_pixbuf(picture.get(), format, output, error);
        gsize size;
        const void *bytes = g_bytes_get_data(image->bytes.get(), &size);
        return gsf_output_write(output, size, static_cast<const guint8 *>(bytes));
    });
}

// ---- Workbooks

static const char *const crop_names[] = {"crop-top", "crop-bottom", "crop-left", "crop-right"};

static void write(const SheetObject *so, OvgXmlOut &out)
{
    const SheetObjectImage *image = image_of(so);
    // The order must be that of `crop_names`, here and in `read`.
    const double cut[] = {image->crop.top, image->crop.bottom, image->crop.left, image->crop.right};
    for (size_t i = 0; i < std::size(cut); ++i)
        out.attribute(crop_names[i], xml_double_as_text(cut[i], 3).c_str());
    gsize size;
    const auto *bytes = static_cast<const guchar *>(g_bytes_get_data(image->bytes.get(), &size));
    out.start("Content");
    out.attribute("image-type", image->type.c_str());
    // `read` doesn't use this number: the size comes from decoding the text.
    out.attribute("size-bytes", std::to_string(size).c_str());
    out.content(OwnedText(g_base64_encode(bytes, size)).get());
    out.end();
}

static Outcome read(SheetObject *so, const char *, const XmlParseContext *ctxt, xmlNode *tree)
{
    SheetObjectImage *image = image_of(so);
    double cut[std::size(crop_names)] = {};
    // A missing attribute leaves its 0, which means no crop on that side.
    for (size_t i = 0; i < std::size(cut); ++i)
        xml_node_get_double(tree, crop_names[i], &cut[i]);
    // The names run top, bottom, left, right, but the function takes left, top, right, bottom,
    // hence these indices.
    sheet_object_image_set_crop(so, cut[2], cut[0], cut[3], cut[1]);
    const xmlNode *element = e_xml_get_child_by_name(tree, "Content");
    if (const auto text = element ? xml_node_get_cstr(element, nullptr) : std::nullopt) {
        gsize size;
        guchar *bytes = g_base64_decode(text->c_str(), &size);
        // The GBytes takes over the decoded buffer, so it must not be freed here.
        image->bytes = Counted<GBytes, g_bytes_ref, g_bytes_unref>(g_bytes_new_take(bytes, size));
        image->type = xml_node_get_cstr(element, "image-type").value_or("");
    }
    // The warning needs somewhere to go and a sheet to name, so reading without these stays
    // silent. A refused picture keeps its bytes and is written out again whole.
    if (ctxt && ctxt->io && ctxt->current_sheet) {
        const std::string subject = text_printf(_("A picture on '%s'"), ctxt->current_sheet->name_unquoted.c_str());
        if (const auto refusal = sheet_object_image_refusal(so, subject.c_str()))
            qdl_io_warning(ctxt->io, _("%s It stays in the workbook."), refusal->c_str());
    }
    return Outcome::DONE;
}

// ---- The class

static void fill_class(SheetObjectClass *klass)
{
    klass->constructed = [](GObject *object) {
        object_parent_class<SheetObjectImage, GObjectClass>()->constructed(object);
        auto *image = reinterpret_cast<SheetObjectImage *>(object);
        image->flags |= SO_FLAG_PICTURE;
        image->anchor.direction = SO_DIR_DOWN_RIGHT;
    };
    klass->new_view = new_view;
    klass->populate_menu = [](SheetObject *so, std::vector<SheetObjectAction> &actions) {
        sheet_object_populate_menu(so, actions);
        image_save_add_row(actions, save_as_image);
    };
    klass->read_xml_dom = read;
    sheet_object_write_with<write>(klass);
    klass->print = print;
    klass->copy = [](SheetObject *dst, const SheetObject *src) {
        // The cast limits the assignment to the picture's own fields; assigning whole objects
        // would overwrite the GObject header and the place on the sheet. The bytes and the kept
        // picture are shared, not duplicated.
        static_cast<SheetObjectImageFields &>(*image_of(dst)) = *image_of(src);
    };
    klass->default_size = [](const SheetObject *so, double *width, double *height) {
        // Asking for the picture is what makes the whole size known, so it comes first. The size
        // is that of the full picture, not of the reduced one: 4000 by 3000 with a quarter cut off
        // at the left gives 3000 by 3000.
        if (picture_of(so, 1, 1, true)) {
            const SheetObjectImage *image = image_of(so);
            const GdkRectangle seen = part_of(image, image->whole_width, image->whole_height);
            *width = seen.width;
            *height = seen.height;
        } else
            object_parent_class<SheetObjectImage, SheetObjectClass>()->default_size(so, width, height);
    };
    klass->rubber_band_directly = true;
    object_class_properties<SheetObjectImage>(
        klass, {{property_string("image-type"), nullptr,
                 [](SheetObjectImage *image, GValue *value) { g_value_set_string(value, image->type.c_str()); }},
                {g_param_spec_pointer("image-data", nullptr, nullptr, GParamFlags(0)), nullptr,
                 [](SheetObjectImage *image, GValue *value) {
                     // Lends the object's own bytes without a length or a reference, so the
                     // pointer is good only while the object keeps them.
                     g_value_set_pointer(value, const_cast<void *>(g_bytes_get_data(image->bytes.get(), nullptr)));
                 }},
                {property_object("pixbuf", GDK_TYPE_PIXBUF), nullptr, [](SheetObjectImage *image, GValue *value) {
                     // The value takes its own reference before the temporary one goes. It is null
                     // when the picture can't be had at full size.
                     g_value_set_object(value, picture_of(image, ANY_SIZE, ANY_SIZE, false).get());
                 }}});
}

GType sheet_object_image_get_type()
{
    static const GType type = object_class_register<SheetObjectImage, SheetObjectImageFields, SheetObjectClass>(
        "SheetObjectImage", sheet_object_get_type(), fill_class);
    return type;
}

// Nothing is decoded here, so bytes that can't be shown are noticed only when a picture is asked
// for. A null type is left to be found by the loader.
SheetObject *sheet_object_image_new(const char *type, GBytes *bytes)
{
    auto *image = static_cast<SheetObjectImage *>(g_object_new(sheet_object_image_get_type(), nullptr));
    image->type = type ? type : "";
    image->bytes = Counted<GBytes, g_bytes_ref, g_bytes_unref>::share(bytes);
    return image;
}

void sheet_object_image_set_crop(SheetObject *so, double left, double top, double right, double bottom)
{
    g_return_if_fail(IS_SHEET_OBJECT_IMAGE(so));
    // Anything outside 0 to 1 becomes no crop; so does NaN, which fails both comparisons.
    const auto fraction = [](double part) { return part > 0 && part <= 1 ? part : 0; };
    image_of(so)->crop = {fraction(left), fraction(top), fraction(right), fraction(bottom)};
    // The kept picture was cropped the old way, so it can't be used any more. This also forgets an
    // earlier failure, and the next request decodes again.
    image_of(so)->picture.reset();
    if (so->sheet)
        sheet_object_update_bounds(so, nullptr);
}
