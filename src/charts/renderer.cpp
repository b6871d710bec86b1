/*
 * Checks and prepares what views want drawn, then hands it to the operations of the renderer's
 * class. The tops of the style and clip stacks steer this: the style gives line widths and dashes,
 * the clip tells which part of a plain path is worth passing on. Text is fitted by measuring
 * shortened candidates in the current style, so a style must be pushed before measuring as well as
 * drawing. Setting a model makes its view and asks for an update, which is signalled once while
 * update_pending stands.
 */
#include "charts/renderer.h"

#include "base/property.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

static guint request_update_signal;

static OvgRendererClass *class_of(const OvgRenderer *renderer)
{
    return object_class<OvgRendererClass>(renderer);
}

static OvgStyle *current_style(const OvgRenderer *renderer)
{
    return renderer->style_stack.empty() ? nullptr : renderer->style_stack.back().get();
}

// ---- Styles and clips

static std::vector<double> dashes(const OvgRenderer *renderer, const OvgStyleLine &line)
{
    std::vector<double> lengths = line_dashes[line.dash].lengths;
    for (double &length : lengths)
        length *= ovg_renderer_line_size(renderer, line.width);
    return lengths;
}

// Runs after each push and pop, with the scale of that moment; changing the scale or the style
// later leaves the dashes as they are until the next push or pop.
static void update_dashes(OvgRenderer *renderer)
{
    const OvgStyle *style = current_style(renderer);
    renderer->line_dash = style ? dashes(renderer, style->line) : std::vector<double>();
    renderer->outline_dash = style ? dashes(renderer, style->outline) : std::vector<double>();
}

void ovg_renderer_push_style(OvgRenderer *renderer, OvgStyle *style)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    g_return_if_fail(IS_OVG_STYLE(style));
    renderer->style_stack.push_back(Ref<OvgStyle>::share(style));
    // The class finds the new style on top of the stack already, but line_dash and outline_dash
    // are still those of the style before.
    if (class_of(renderer)->push_style)
        class_of(renderer)->push_style(renderer, style);
    update_dashes(renderer);
}

void ovg_renderer_pop_style(OvgRenderer *renderer)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    g_return_if_fail(!renderer->style_stack.empty());
    renderer->style_stack.pop_back();
    // The style has left the stack by now and may be gone, so the class isn't given it.
    if (class_of(renderer)->pop_style)
        class_of(renderer)->pop_style(renderer);
    update_dashes(renderer);
}

void ovg_renderer_clip_push(OvgRenderer *renderer, const OvgViewAllocation *clip)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    renderer->clip_stack.push_back(*clip);
    class_of(renderer)->clip_push(renderer, clip);
}

void ovg_renderer_clip_pop(OvgRenderer *renderer)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    g_return_if_fail(!renderer->clip_stack.empty());
    // The class comes first here, so that it can still read the clip that ends; when pushing, the
    // clip is on the stack before the class is called.
    class_of(renderer)->clip_pop(renderer);
    renderer->clip_stack.pop_back();
}

// ---- Drawing

// An axis may show a hundredth of its data: the rest isn't worth a stroke.
static OvgPath visible_part(const OvgRenderer *renderer, const OvgPath &path, float line_width)
{
    if (renderer->clip_stack.empty())
        return path;
    const OvgViewAllocation &clip = renderer->clip_stack.back();
    // Keeps the cut ends and wide strokes from showing inside the clip. A line of 2 units gives a
    // margin of 9, so a clip from 10 to 110 keeps what lies between 1 and 119.
    const double margin = 1 + 4 * ovg_renderer_line_size(renderer, line_width);
    return path_within(path, {clip.x - margin, clip.y - margin, clip.x + clip.w + margin, clip.y + clip.h + margin});
}

void ovg_renderer_draw_path(OvgRenderer *renderer, const OvgPath &path, const OvgViewAllocation *bounds)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    const OvgStyle *style = current_style(renderer);
    g_return_if_fail(style != nullptr);
    class_of(renderer)->draw_path(renderer, visible_part(renderer, path, style->line.width), bounds);
}

// Works on its own copy, so the caller's path stays as it is. A class without sharp_path gets the
// points unmoved.
static OvgPath sharpened(OvgRenderer *renderer, OvgPath path, float line_width)
{
    if (class_of(renderer)->sharp_path)
        class_of(renderer)->sharp_path(renderer, &path, ovg_renderer_line_size(renderer, line_width));
    return path;
}

// Unlike the plain form, this passes on the whole path, however little of it the clip shows.
void ovg_renderer_draw_sharp_path(OvgRenderer *renderer, const OvgPath &path, const OvgViewAllocation *bounds)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    const OvgStyle *style = current_style(renderer);
    g_return_if_fail(style != nullptr);
    class_of(renderer)->draw_path(renderer, sharpened(renderer, path, style->line.width), bounds);
}

void ovg_renderer_draw_polygon(OvgRenderer *renderer, const OvgPath &path, bool narrow, const OvgViewAllocation *bounds)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    g_return_if_fail(current_style(renderer) != nullptr);
    class_of(renderer)->draw_polygon(renderer, path, narrow, bounds);
}

void ovg_renderer_draw_sharp_polygon(OvgRenderer *renderer, const OvgPath &path, bool narrow,
                                     const OvgViewAllocation *bounds)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    const OvgStyle *style = current_style(renderer);
    g_return_if_fail(style != nullptr);
    class_of(renderer)->draw_polygon(renderer, sharpened(renderer, path, style->outline.width), narrow, bounds);
}

// Measured in the renderer's units, not in points; a side of exactly 3 isn't narrow.
static bool is_narrow(const OvgViewAllocation &rect)
{
    return rect.w < 3 || rect.h < 3;
}

// The outline lies within the rectangle.
static OvgPath rectangle_path(const OvgRenderer *renderer, const OvgViewAllocation &rect, bool narrow)
{
    const OvgStyle *style = current_style(renderer);
    // Half the outline's width, since a stroke reaches to both sides of its path: from 0 to 10
    // with an outline of 2, the path runs from 1 to 9. A narrow shape isn't inset, as its edges
    // could change places. The style may be null because the callers check it only afterwards.
    const double inset = narrow || !style ? 0 : ovg_renderer_line_size(renderer, style->outline.width) / 2;
    const double x0 = rect.x + inset, y0 = rect.y + inset;
    const double x1 = rect.x + rect.w - inset, y1 = rect.y + rect.h - inset;
    return {{{x0, y0, true}, {x0, y1, false}, {x1, y1, false}, {x1, y0, false}, {x0, y0, false}}};
}

void ovg_renderer_draw_rectangle(OvgRenderer *renderer, const OvgViewAllocation *rect, const OvgViewAllocation *bounds)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    const bool narrow = is_narrow(*rect);
    ovg_renderer_draw_polygon(renderer, rectangle_path(renderer, *rect, narrow), narrow, bounds);
}

// Without an outline it fills whole pixels, and at least one: thin bars side by side leave no gaps, and none is lost.
static OvgViewAllocation whole_pixels(const OvgViewAllocation &rect)
{
    // Rounds the edges, not the width, so neighbours share an edge: a bar from 10.4 to 11.7 fills
    // 10 to 12, and the next begins at 12. One from 10.6 to 10.9 would round to nothing and gets
    // the pixel from 11 to 12.
    const double x = std::floor(rect.x + 0.5), y = std::floor(rect.y + 0.5);
    return {std::max(std::floor(rect.x + rect.w + 0.5) - x, 1.0), std::max(std::floor(rect.y + rect.h + 0.5) - y, 1.0),
            x, y};
}

void ovg_renderer_draw_sharp_rectangle(OvgRenderer *renderer, const OvgViewAllocation *rect,
                                       const OvgViewAllocation *bounds)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    const bool narrow = is_narrow(*rect);
    // Empty rectangles are kept out, since whole_pixels would make them a pixel wide. The edges
    // are whole already, so the plain form draws them without moving them again.
    if (narrow && rect->w > 0 && rect->h > 0 && class_of(renderer)->sharp_path)
        ovg_renderer_draw_polygon(renderer, rectangle_path(renderer, whole_pixels(*rect), narrow), narrow, bounds);
    else
        ovg_renderer_draw_sharp_polygon(renderer, rectangle_path(renderer, *rect, narrow), narrow, bounds);
}

void ovg_renderer_draw_text(OvgRenderer *renderer, const char *text, double x, double y, GtkAnchorType anchor,
                            OvgViewAllocation *result)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    g_return_if_fail(text != nullptr);
    g_return_if_fail(current_style(renderer) != nullptr);
    // Set beforehand, so that an empty text, which the class never sees, still yields a box
    // without size at (x, y).
    if (result)
        *result = {0, 0, x, y};
    if (*text)
        class_of(renderer)->draw_text(renderer, text, x, y, anchor, result);
}

OvgViewRequisition ovg_renderer_measure_text(OvgRenderer *renderer, const char *text)
{
    g_return_val_if_fail(IS_OVG_RENDERER(renderer), OvgViewRequisition());
    g_return_val_if_fail(text != nullptr, OvgViewRequisition());
    g_return_val_if_fail(current_style(renderer) != nullptr, OvgViewRequisition());
    const OvgViewRequisition size = *text ? class_of(renderer)->measure_text(renderer, text) : OvgViewRequisition{};
    return size.w == 0 || size.h == 0 ? OvgViewRequisition{} : size;
}

static std::string fit_line(OvgRenderer *renderer, const std::string &line, double width)
{
    const auto fits = [&](const std::string &text) {
        return ovg_renderer_measure_text(renderer, text.c_str()).w <= width;
    };
    if (fits(line))
        return line;
    // Behind a whole word, if that costs no more than half of it.
    const auto cut = [&line](long length) {
        // Lengths count letters, but the string is cut by bytes; the conversion keeps a letter of
        // several bytes whole.
        const size_t end = size_t(g_utf8_offset_to_pointer(line.c_str(), length) - line.c_str());
        std::string start = line.substr(0, end);
        // Ten letters of "Monthly sales" end amid a word, and the space at 7 lies beyond half of
        // 10, so "Monthly…" is left. Six letters of "A bicycle" keep "A bicy…", as the space at 1
        // comes too early.
        if (const size_t space = start.rfind(' '); space != std::string::npos && space > end / 2 && line[end] != ' ')
            start.erase(space);
        start.erase(start.find_last_not_of(' ') + 1);
        return start + "…";
    };
    long fitting = 0;
    // Halves the range between a length taken to fit and one known not to. If nothing fits,
    // fitting stays 0 and the dots come back alone, even if they are too wide.
    for (long longer = g_utf8_strlen(line.c_str(), -1); longer - fitting > 1;) {
        const long middle = (fitting + longer) / 2;
        (fits(cut(middle)) ? fitting : longer) = middle;
    }
    return cut(fitting);
}

std::string ovg_renderer_fit_text(OvgRenderer *renderer, const std::string &text, double width)
{
    std::string fitting;
    for (size_t start = 0;;) {
        const size_t end = std::min(text.find('\n', start), text.size());
        fitting += fit_line(renderer, text.substr(start, end - start), width);
        if (end == text.size())
            return fitting;
        fitting += '\n';
        start = end + 1;
    }
}

// Where the word begins in which the two differ; within it when it is the first.
static size_t common_beginning(const std::string &a, const std::string &b)
{
    // "Sales north" and "Sales south" differ at 6, behind the space at 5, so the result is 6.
    // "Region10" and "Region12" have no space and give 7.
    size_t end = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
    if (const size_t space = a.substr(0, end).rfind(' '); space != std::string::npos)
        return space + 1;
    while (end > 0 && (a[end] & 0xC0) == 0x80) // amid a letter
        --end;
    return end;
}

std::vector<std::string> ovg_renderer_fit_names(OvgRenderer *renderer, const std::vector<std::string> &names,
                                                double width)
{
    std::vector<std::string> fitting;
    std::map<std::string, std::set<std::string>> alike; // whole names by what is left of them
    for (const std::string &name : names) {
        fitting.push_back(ovg_renderer_fit_text(renderer, name, width));
        // A set, so that the same name given twice doesn't count as two that read alike.
        alike[fitting.back()].insert(name);
    }
    const auto width_of = [&](const std::string &text) { return ovg_renderer_measure_text(renderer, text.c_str()).w; };
    std::map<std::string, std::string> apart;
    for (const auto &[text, whole] : alike) {
        const std::vector<std::string> group(whole.begin(), whole.end()); // sorted: its ends differ most
        // What the first and last of the sorted names share, those between them share too.
        const size_t common = group.size() > 1 ? common_beginning(group.front(), group.back()) : 0;
        if (common == 0)
            continue;
        std::vector<std::string> ends;
        for (const std::string &name : group)
            ends.push_back(name.substr(common));
        // The ends may read alike again when shortened, so they go through the same steps. They
        // are shorter than the names, since common isn't 0, so this comes to an end.
        ends = ovg_renderer_fit_names(renderer, ends, width - width_of("…"));
        // The end takes its room first and the beginning gets the rest. With room for 11 letters
        // of equal width, "Sales of region north" and "Sales of region south" both read "Sales
        // of…" at first and become "Sales…north" and "Sales…south".
        for (size_t i = 0; i < group.size(); ++i)
            apart[group[i]] =
                ovg_renderer_fit_text(renderer, group[i].substr(0, common), width - width_of(ends[i])) + ends[i];
    }
    for (size_t i = 0; i < names.size(); ++i)
        if (const auto found = apart.find(names[i]); found != apart.end())
            fitting[i] = found->second;
    return fitting;
}

void ovg_renderer_draw_marker(OvgRenderer *renderer, double x, double y)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    g_return_if_fail(current_style(renderer) != nullptr);
    class_of(renderer)->draw_marker(renderer, x, y);
}

// ---- Lengths

// Of a line of no width.
static const double hairline_pts = 0.24;

double ovg_renderer_line_size(const OvgRenderer *renderer, double width)
{
    g_return_val_if_fail(IS_OVG_RENDERER(renderer), 0);
    if (class_of(renderer)->line_size)
        return class_of(renderer)->line_size(renderer, width);
    // At a scale of 2, a width of 1.5 gives 3 units, 0 gives 0.48 and a negative width 0.
    return width < 0 ? 0 : (width == 0 ? hairline_pts : width) * renderer->scale;
}

double ovg_renderer_pt2r_x(const OvgRenderer *renderer, double d)
{
    return d * renderer->scale_x;
}

double ovg_renderer_pt2r_y(const OvgRenderer *renderer, double d)
{
    return d * renderer->scale_y;
}

double ovg_renderer_pt2r(const OvgRenderer *renderer, double d)
{
    return d * renderer->scale;
}

// ---- Updates

void ovg_renderer_request_update(OvgRenderer *renderer)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    // The flag is set before the signal goes out, so a request made by a handler doesn't emit it
    // again.
    if (!std::exchange(renderer->update_pending, true))
        g_signal_emit(renderer, request_update_signal, 0);
}

void ovg_renderer_invalidate_size_requests(OvgRenderer *renderer)
{
    g_return_if_fail(IS_OVG_RENDERER(renderer));
    if (renderer->view)
        ovg_renderer_request_update(renderer);
}

static void set_model(OvgRenderer *renderer, const GValue *value)
{
    renderer->model = static_cast<OvgGraph *>(g_value_get_object(value));
    // The old view is let go before another is made. Without a model there is none, yet an update
    // is still asked for.
    renderer->view = {};
    if (renderer->model)
        renderer->view = Ref(static_cast<OvgView *>(
            g_object_new(ovg_graph_view_get_type(), "renderer", renderer, "model", renderer->model, nullptr)));
    ovg_renderer_request_update(renderer);
}

static void constructed(GObject *object)
{
    auto *renderer = static_cast<OvgRenderer *>(object);
    // The cache's callback holds a bare pointer to the renderer, so end() must unregister it
    // before the renderer is gone.
    renderer->font_watcher = ov_font_cache_register([renderer](const OvFont *font) {
        if (class_of(renderer)->font_removed)
            class_of(renderer)->font_removed(renderer, font);
    });
}

static void end(OvgRenderer *renderer)
{
    if (!renderer->clip_stack.empty())
        g_warning("Missing calls to ovg_renderer_pop_clip");
    if (!renderer->style_stack.empty())
        g_warning("Missing calls to ovg_renderer_style_pop left dangling style references");
    ov_font_cache_unregister(renderer->font_watcher);
}

static void fill_class(OvgRendererClass *klass)
{
    klass->constructed = constructed;
    request_update_signal =
        g_signal_new("request-update", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST,
                     offsetof(OvgRendererClass, request_update), nullptr, nullptr, nullptr, G_TYPE_NONE, 0);
    using P = Property<OvgRenderer>;
    // "view" has no setter, as it follows from the model. "zoom" is kept as a float, and setting
    // it asks for no update.
    object_class_properties<OvgRenderer>(
        klass, {{property_object("model", ovg_graph_get_type()), set_model,
                 [](OvgRenderer *renderer, GValue *value) { g_value_set_object(value, renderer->model); }},
                {property_object("view", ovg_view_get_type()), nullptr,
                 [](OvgRenderer *renderer, GValue *value) { g_value_set_object(value, renderer->view.get()); }},
                P::field<&OvgRendererFields::logical_width_pts>(property_double("logical_width_pts", 0)),
                P::field<&OvgRendererFields::logical_height_pts>(property_double("logical_height_pts", 0)),
                {property_double("zoom", 1, G_MAXDOUBLE, 1),
                 [](OvgRenderer *renderer, const GValue *value) { renderer->zoom = float(g_value_get_double(value)); },
                 [](OvgRenderer *renderer, GValue *value) { g_value_set_double(value, renderer->zoom); }}});
}

GType ovg_renderer_get_type()
{
    static const GType type = object_class_register<OvgRenderer, OvgRendererFields, OvgRendererClass>(
        "OvgRenderer", G_TYPE_OBJECT, fill_class, end);
    return type;
}
