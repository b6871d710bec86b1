/*
 * Shows text through a Pango layout that is kept between uses and filled again only when it is
 * marked as outdated. Writing one of the layout properties marks it and requests an update;
 * layout_of then rebuilds it for whoever asks first, be it an update, a paint or a property being
 * read. text_update turns the anchor point, the offsets and the layout's size into the pixel
 * corner cx, cy and the clip rectangle. Drawing and hit testing rely on these, so an update has to
 * come before them.
 */
#include "canvas/text.h"

#include "base/seen_text.h"
#include "base/text.h"
#include "canvas/canvas.h"
#include "canvas/look.h"

static constexpr auto parent_class = object_parent_class<OvCanvasText, OvCanvasItemClass>;

static OvCanvasText *as_text(OvCanvasItem *item)
{
    return static_cast<OvCanvasText *>(item);
}

// The layout

static PangoLayout *layout_of(OvCanvasText *text)
{
    if (!text->layout)
        text->layout = Ref(gtk_widget_create_pango_layout(GTK_WIDGET(text->canvas), nullptr));
    PangoLayout *layout = text->layout.get();
    // Reading the flag also clears it, so further calls return at once until something sets it
    // again. Code that changes what the rest of this function reads has to set it, or the old
    // layout stays.
    if (!std::exchange(text->layout_outdated, false))
        return layout;

    // A null text is laid out as an empty one. The length is passed because a view need not end in
    // a zero, and Pango copies the characters, so the view can go afterwards.
    const std::string_view seen = text_that_can_be_seen(text->text ? std::string_view(*text->text) : "");
    pango_layout_set_text(layout, seen.data(), int(seen.size()));
    // The widget's own font is the base, copied because the context still owns the original. The
    // merge replaces the fields that the item's font has set: one with only a size keeps the
    // widget's family, style and weight.
    Owned<PangoFontDescription, pango_font_description_free> font(
        pango_font_description_copy(pango_context_get_font_description(pango_layout_get_context(layout))));
    pango_font_description_merge(font.get(), text->font.get(), TRUE);
    pango_layout_set_font_description(layout, font.get());

    // The switches below add to a copy. Added to the item's own list, they would pile up at each
    // rebuild and show when "attributes" is read.
    Owned<PangoAttrList, pango_attr_list_unref> list(text->attributes ? pango_attr_list_copy(text->attributes.get())
                                                                      : pango_attr_list_new());
    // A new attribute covers the whole text unless it is given a range, and the list takes
    // ownership of it.
    if (text->underline.set)
        pango_attr_list_insert(list.get(), pango_attr_underline_new(text->underline.value));
    if (text->strikethrough.set)
        pango_attr_list_insert(list.get(), pango_attr_strikethrough_new(text->strikethrough.value));
    if (text->rise.set)
        pango_attr_list_insert(list.get(), pango_attr_rise_new(text->rise.value));
    // Unlike the three above, the scale goes in front of the attributes that start at the same
    // place, not behind them.
    if (text->scale.set)
        pango_attr_list_insert_before(list.get(), pango_attr_scale_new(text->scale.value));
    pango_layout_set_attributes(layout, list.get());

    // GTK_JUSTIFY_FILL has no case of its own and ends up on the left.
    pango_layout_set_alignment(layout, text->justification == GTK_JUSTIFY_RIGHT    ? PANGO_ALIGN_RIGHT
                                       : text->justification == GTK_JUSTIFY_CENTER ? PANGO_ALIGN_CENTER
                                                                                   : PANGO_ALIGN_LEFT);
    const double wrap_width = text->wrap_width * text->canvas->pixels_per_unit;
    // Pango counts in 1/PANGO_SCALE of a pixel, which is 1/1024: a wrap width of 100 units at a
    // zoom of 2 is 200 pixels or 204800. A width of -1 means no wrapping.
    pango_layout_set_width(layout, wrap_width > 0 ? pixel_cut(wrap_width * PANGO_SCALE) : -1);
    return layout;
}

namespace
{
struct Size {
    int width, height;
};
} // namespace

// The room that the lines take, in pixels and not in units. It brings the layout up to date first.
static Size size_of(OvCanvasText *text)
{
    Size size;
    pango_layout_get_pixel_size(layout_of(text), &size.width, &size.height);
    return size;
}

// Geometry

// Slanted letters reach beyond the room that the text takes.
static void cover_ink(OvCanvasText *text, const Size &size)
{
    // The ink is measured from the layout's corner, so its x is negative when a letter starts
    // further left. A text 50 wide with ink from -2 and 55 wide reaches from cx - 2 to cx + 53.
    // The union with the text's room also keeps blank margins in the box.
    PangoRectangle ink;
    pango_layout_get_pixel_extents(layout_of(text), &ink, nullptr);
    ov_canvas_update_bbox(text, text->cx + std::min(0, ink.x), text->cy + std::min(0, ink.y),
                          text->cx + std::max(size.width, ink.x + ink.width),
                          text->cy + std::max(size.height, ink.y + ink.height));
}

static void text_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    OvCanvasText *text = as_text(item);
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    // Only a wrapped layout depends on the zoom, through the width it was given in pixels. The
    // mark has to be set before size_of, which would otherwise measure the old line breaks.
    if (text->wrap_width > 0 && (flags & OV_CANVAS_UPDATE_DEEP))
        text->layout_outdated = true;
    const Size size = size_of(text);
    const double zoom = text->canvas->pixels_per_unit;
    // The conversion overwrites its arguments, so it works on copies and leaves the item's
    // position alone.
    double x = text->x, y = text->y;
    ov_canvas_item_i2w(item, &x, &y);

    // The offsets move the text but not the clip rectangle, which is placed from x and y alone
    // below. An x_offset of -20 thus slides the text 20 units to the left behind a clip that stays
    // put.
    ov_canvas_w2c(text->canvas, x + text->x_offset, y + text->y_offset, &text->cx, &text->cy);
    // The anchor is applied in pixels, after the conversion, since the text's size is known in
    // pixels. cx and cy are the layout's top left corner from here on.
    text->cx -= anchor_from_left(text->anchor, size.width);
    text->cy -= anchor_from_top(text->anchor, size.height);

    GdkRectangle &clip = text->clip_place;
    ov_canvas_w2c(text->canvas, x, y, &clip.x, &clip.y);
    clip.width = pixel_cut(text->clip_width * zoom);
    clip.height = pixel_cut(text->clip_height * zoom);
    clip.x -= anchor_from_left(text->anchor, clip.width);
    clip.y -= anchor_from_top(text->anchor, clip.height);

    // Clipped text can't paint outside the rectangle, so its ink needn't be measured.
    if (text->clip)
        ov_canvas_update_bbox(item, clip.x, clip.y, clip.x + clip.width, clip.y + clip.height);
    else
        cover_ink(text, size);
}

static void text_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    OvCanvasText *text = as_text(item);
    if (!text->text)
        return;
    if (text->clip) {
        gdk_cairo_rectangle(cr, &text->clip_place);
        cairo_clip(cr);
    }
    paint_set_source(cr, text->fill);
    // Pango puts the layout's top left corner at the current point, which is why the anchor had to
    // be taken off cx and cy beforehand.
    cairo_move_to(cr, text->cx, text->cy);
    pango_cairo_show_layout(cr, layout_of(text));
}

static void text_bounds(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2)
{
    OvCanvasText *text = as_text(item);
    double width = text->clip_width, height = text->clip_height;
    // The clip's size is in units already, while the layout's is in pixels and has to be divided
    // by the zoom: 100 pixels at a zoom of 2 are 50 units.
    if (!text->clip) {
        const Size size = size_of(text);
        width = size.width / text->canvas->pixels_per_unit;
        height = size.height / text->canvas->pixels_per_unit;
    }
    *x1 = text->x - anchor_from_left(text->anchor, width);
    *y1 = text->y - anchor_from_top(text->anchor, height);
    *x2 = *x1 + width;
    *y2 = *y1 + height;
}

// The distance to the nearest of the text's lines.
static double text_point(OvCanvasItem *item, double, double, int cx, int cy, OvCanvasItem **actual_item)
{
    OvCanvasText *text = as_text(item);
    *actual_item = item;
    // How many pixels a position is from a span whose last pixel is begin + size - 1. For a begin
    // of 10 and a size of 5, 14 gives 0, 15 gives 1 and 7 gives 3.
    const auto away = [](int position, int begin, int size) {
        return position < begin ? begin - position : std::max(0, position - (begin + size) + 1);
    };
    // This stays as it is when the clip hides all the lines, which puts the item out of the
    // pointer's reach.
    double best = 1e36;
    Owned<PangoLayoutIter, pango_layout_iter_free> line(pango_layout_get_iter(layout_of(text)));
    do {
        PangoRectangle extents;
        pango_layout_iter_get_line_extents(line.get(), nullptr, &extents);
        // As the first argument, the rectangle is rounded outwards, so that partly covered pixels
        // count as part of the line.
        pango_extents_to_pixels(&extents, nullptr);
        GdkRectangle place = {text->cx + extents.x, text->cy + extents.y, extents.width, extents.height};
        // The line is cut down to what the clip shows, and skipped if nothing is left. In a do
        // loop `continue` goes on to the condition, so the iterator still moves to the next line.
        if (text->clip && !gdk_rectangle_intersect(&place, &text->clip_place, &place))
            continue;
        best = std::min(best, std::hypot(away(cx, place.x, place.width), away(cy, place.y, place.height)));
    } while (best > 0 && pango_layout_iter_next_line(line.get()));
    return best / text->canvas->pixels_per_unit;
}

// Properties

static void write_markup(OvCanvasText *text, const GValue *value)
{
    // Both are cleared first, so null or faulty markup leaves no text rather than the former one.
    text->text.reset();
    text->attributes.reset();
    const char *markup = g_value_get_string(value);
    if (!markup)
        return;
    PangoAttrList *attributes = nullptr;
    char *parsed = nullptr;
    GError *error = nullptr;
    if (pango_parse_markup(markup, -1, 0, &attributes, &parsed, nullptr, &error)) {
        // The parsed string is copied into the item and freed at the end of this statement, while
        // the attribute list is handed over without a copy.
        text->text = OwnedText(parsed).get();
        text->attributes.reset(attributes);
    } else {
        g_warning("Failed to set cell text from markup due to error parsing markup: %s", error->message);
        g_error_free(error);
    }
}

// Takes ownership of the font. Null becomes an empty description, so that the font properties have
// something to read and write, and layout_of then takes each field from the widget's font.
static void set_font(OvCanvasText *text, PangoFontDescription *font)
{
    text->font.reset(font ? font : pango_font_description_new());
}

using P = Property<OvCanvasText>;
using F = OvCanvasTextFields;

// A field of the font description. Held is the type of the property.
template <auto get, auto set, class Held = decltype(get(nullptr))>
static P font_property(GParamSpec *spec)
{
    using Field = decltype(get(nullptr));
    // Setting a field also marks it as set in the description; that mark is what the matching
    // "_set" property reads. The casts let "weight" be an int property although Pango has an enum
    // for it.
    return {spec,
            [](OvCanvasText *text, const GValue *value) { set(text->font.get(), Field(property_value<Held>(value))); },
            [](OvCanvasText *text, GValue *value) { property_value_set<Held>(value, Held(get(text->font.get()))); }};
}

template <PangoFontMask field>
static P font_set_property(const char *name)
{
    return {property_boolean(name),
            [](OvCanvasText *text, const GValue *value) {
                // Writing false drops the field, which then comes from the widget's font again.
                // Writing true does nothing, as only a value can set a field.
                if (!g_value_get_boolean(value))
                    pango_font_description_unset_fields(text->font.get(), field);
            },
            [](OvCanvasText *text, GValue *value) {
                g_value_set_boolean(value, bool(pango_font_description_get_set_fields(text->font.get()) & field));
            }};
}

// An attribute of the whole text: writing it switches it on.
template <auto attribute>
static P attribute_property(GParamSpec *spec)
{
    using T = decltype((std::declval<OvCanvasText &>().*attribute).value);
    return {spec,
            [](OvCanvasText *text, const GValue *value) {
                text->*attribute = {property_value<T>(value), true};
            },
            [](OvCanvasText *text, GValue *value) { property_value_set<T>(value, (text->*attribute).value); }};
}

// Switching an attribute off keeps its value: after a rise of 3000, writing false and then true to
// "rise_set" brings the 3000 back.
template <auto attribute>
static P attribute_set_property(const char *name)
{
    return {property_boolean(name),
            [](OvCanvasText *text, const GValue *value) { (text->*attribute).set = g_value_get_boolean(value); },
            [](OvCanvasText *text, GValue *value) { g_value_set_boolean(value, (text->*attribute).set); }};
}

template <auto length>
static P length_property(const char *name)
{
    P property = P::field<length>(property_double(name));
    // Only the writing is replaced; the field is still read as it is. The sign is dropped, so -80
    // is stored as 80 and these lengths don't become negative.
    property.write = [](OvCanvasText *text, const GValue *value) {
        text->*length = std::abs(g_value_get_double(value));
    };
    return property;
}

// What changes the letters or the line breaks belongs in this list, because text_class_fill marks
// the layout as outdated for it. In the other list it would go unseen until the next rebuild.
static std::vector<P> layout_properties()
{
    return {
        {property_string("text"),
         [](OvCanvasText *text, const GValue *value) {
             const char *content = g_value_get_string(value);
             text->text = optional_text(content);
         },
         [](OvCanvasText *text, GValue *value) {
             g_value_set_string(value, text->text ? text->text->c_str() : nullptr);
         }},
        {property_string("markup"), write_markup, nullptr},
        {property_boxed("attributes", PANGO_TYPE_ATTR_LIST),
         [](OvCanvasText *text, const GValue *value) {
             // The duplicate belongs to the item, so the caller may free its own list. Null takes
             // the attributes away.
             text->attributes.reset(static_cast<PangoAttrList *>(g_value_dup_boxed(value)));
         },
         [](OvCanvasText *text, GValue *value) { g_value_set_boxed(value, text->attributes.get()); }},

        {property_string("font"),
         [](OvCanvasText *text, const GValue *value) {
             const char *font = g_value_get_string(value);
             set_font(text, font ? pango_font_description_from_string(font) : nullptr);
         },
         [](OvCanvasText *text, GValue *value) {
             g_value_take_string(value, pango_font_description_to_string(text->font.get()));
         }},
        {property_boxed("font_desc", PANGO_TYPE_FONT_DESCRIPTION),
         [](OvCanvasText *text, const GValue *value) {
             set_font(text, static_cast<PangoFontDescription *>(g_value_dup_boxed(value)));
         },
         [](OvCanvasText *text, GValue *value) { g_value_set_boxed(value, text->font.get()); }},
        {property_string("family"),
         [](OvCanvasText *text, const GValue *value) {
             pango_font_description_set_family(text->font.get(), g_value_get_string(value));
         },
         [](OvCanvasText *text, GValue *value) {
             g_value_set_string(value, pango_font_description_get_family(text->font.get()));
         }},
        font_property<pango_font_description_get_style, pango_font_description_set_style>(
            property_enum("style", PANGO_TYPE_STYLE, PANGO_STYLE_NORMAL)),
        font_property<pango_font_description_get_variant, pango_font_description_set_variant>(
            property_enum("variant", PANGO_TYPE_VARIANT, PANGO_VARIANT_NORMAL)),
        font_property<pango_font_description_get_weight, pango_font_description_set_weight, int>(
            property_int("weight", 0, G_MAXINT, PANGO_WEIGHT_NORMAL)),
        font_property<pango_font_description_get_stretch, pango_font_description_set_stretch>(
            property_enum("stretch", PANGO_TYPE_STRETCH, PANGO_STRETCH_NORMAL)),
        font_property<pango_font_description_get_size, pango_font_description_set_size>(
            property_int("size", 0, G_MAXINT)),
        {property_double("size_points", 0),
         [](OvCanvasText *text, const GValue *value) {
             // Points are stored in Pango's units, so 12.5 becomes 12800. "size" reads and writes
             // the same field in those units directly.
             pango_font_description_set_size(text->font.get(), pixel_cut(g_value_get_double(value) * PANGO_SCALE));
         },
         [](OvCanvasText *text, GValue *value) {
             g_value_set_double(value, double(pango_font_description_get_size(text->font.get())) / PANGO_SCALE);
         }},
        font_set_property<PANGO_FONT_MASK_FAMILY>("family_set"),
        font_set_property<PANGO_FONT_MASK_STYLE>("style_set"),
        font_set_property<PANGO_FONT_MASK_VARIANT>("variant_set"),
        font_set_property<PANGO_FONT_MASK_WEIGHT>("weight_set"),
        font_set_property<PANGO_FONT_MASK_STRETCH>("stretch_set"),
        font_set_property<PANGO_FONT_MASK_SIZE>("size_set"),

        attribute_property<&F::underline>(property_enum("underline", PANGO_TYPE_UNDERLINE, PANGO_UNDERLINE_NONE)),
        attribute_property<&F::strikethrough>(property_boolean("strikethrough")),
        attribute_property<&F::rise>(property_int("rise")),
        attribute_property<&F::scale>(property_double("scale", 0, G_MAXDOUBLE, 1)),
        attribute_set_property<&F::underline>("underline_set"),
        attribute_set_property<&F::strikethrough>("strikethrough_set"),
        attribute_set_property<&F::rise>("rise_set"),
        attribute_set_property<&F::scale>("scale_set"),

        P::field<&F::justification>(property_enum("justification", GTK_TYPE_JUSTIFICATION, GTK_JUSTIFY_LEFT)),
        length_property<&F::wrap_width>("wrap_width"),
    };
}

// These move the text or its clip without changing the layout, so writing them doesn't cost a
// rebuild.
static std::vector<P> place_properties()
{
    return {
        P::field<&F::x>(property_double("x")),
        P::field<&F::y>(property_double("y")),
        P::field<&F::x_offset>(property_double("x_offset")),
        P::field<&F::y_offset>(property_double("y_offset")),
        P::field<&F::anchor>(property_enum("anchor", gtk_anchor_type_get_type(), GTK_ANCHOR_CENTER)),
        length_property<&F::clip_width>("clip_width"),
        length_property<&F::clip_height>("clip_height"),
        P::field<&F::clip>(property_boolean("clip")),
        {property_double("text_width", 0), nullptr,
         [](OvCanvasText *text, GValue *value) {
             // An outdated layout is rebuilt here, so the width is right as soon as the text has
             // been written, without waiting for an update. It is in units: 200 pixels at a zoom
             // of 2 read as 100.
             g_value_set_double(value, size_of(text).width / text->canvas->pixels_per_unit);
         }},
        {property_double("text_height", 0), nullptr,
         [](OvCanvasText *text, GValue *value) {
             g_value_set_double(value, size_of(text).height / text->canvas->pixels_per_unit);
         }},
    };
}

static void text_class_fill(OvCanvasTextClass *klass)
{
    klass->update = text_update;
    klass->draw = text_draw;
    klass->point = text_point;
    klass->translate = [](OvCanvasItem *item, double dx, double dy) {
        // Only the anchor point moves; cx, cy and the clip rectangle follow at the next update.
        as_text(item)->x += dx;
        as_text(item)->y += dy;
    };
    klass->bounds = text_bounds;

    // The update is requested as well because a new size moves the corner that the anchor gives.
    object_class_properties<OvCanvasText>(klass, layout_properties(), [](OvCanvasText *text) {
        text->layout_outdated = true;
        ov_canvas_item_request_update(text);
    });
    object_class_properties<OvCanvasText>(klass, place_properties(), item_changed<OvCanvasText>);
    std::vector<P> colours = brush_properties<OvCanvasText, &F::fill>("fill");
    // This relies on brush_properties putting the colour's name first in its list. With another
    // order there, the wrong property would get this function.
    colours[0].write = [](OvCanvasText *text, const GValue *value) { // "fill_color": without a name, it stays as it is
        if (const char *name = g_value_get_string(value))
            brush_set_name(text->fill, name);
    };
    object_class_properties(klass, colours, item_changed<OvCanvasText>);
}

GType ov_canvas_text_get_type()
{
    static const GType type = object_class_register<OvCanvasText, OvCanvasTextFields, OvCanvasTextClass>(
        "OvCanvasText", ov_canvas_item_get_type(), text_class_fill);
    return type;
}
