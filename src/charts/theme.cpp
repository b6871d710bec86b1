/*
 * Keeps the registered themes and finds in one of them the style for an object: first by its role
 * under its parent, then by its class and the classes above it. The style found is copied over the
 * object's or fills in its automatic parts, and then a palette hook may vary colours and marker by
 * index. Results of the search are remembered in the theme until an element is added.
 * ovg_themes_init has to run before a null theme or an unknown name can lead to a default.
 */
#include "charts/theme.h"

#include <glib/gi18n-lib.h>

#include <cstring>
#include <map>
#include <unordered_map>

namespace
{
// The style is the same for every index; the hook, which may be null, makes the difference between
// one series and the next.
struct ThemeEntry {
    Ref<OvgStyle> style;
    OvgPaletteHook palette_hook;
};

struct OvgThemeFields {
    std::string name;
    std::string theme_file; // that a module named; empty for the program's own
    std::map<std::pair<std::string, std::string>, ThemeEntry> by_role; // class of the parent, or "", and role
    std::map<std::string, ThemeEntry> by_class;
    Ref<OvgStyle> default_style;
    // What was found for a class or role; the entries stay as long as the theme.
    std::unordered_map<const void *, const ThemeEntry *> found;
};
struct OvgThemeClass : GObjectClass {};
} // namespace
struct OvgTheme : GObject, OvgThemeFields {};

// A reference of its own, besides the one in the list.
static Ref<OvgTheme> default_theme;
static std::vector<Ref<OvgTheme>> themes; // the newest first

// Classes that look like others.
static const std::map<std::string_view, const char *> aliases = {{"OvgSeriesElement", "OvgSeries"}};

GType ovg_theme_get_type()
{
    static const GType type =
        object_class_register<OvgTheme, OvgThemeFields, OvgThemeClass>("OvgTheme", G_TYPE_OBJECT, nullptr);
    return type;
}

// ---- The list of themes

OvgTheme *ovg_theme_create(const char *name)
{
    auto *theme = static_cast<OvgTheme *>(g_object_new(ovg_theme_get_type(), nullptr));
    theme->name = name;
    return theme;
}

void ovg_theme_add_element(OvgTheme *theme, OvgStyle *style, OvgPaletteHook hook, const char *class_name,
                           const char *role_id)
{
    // Takes the reference before the checks, so the style is released even when one of them ends
    // the call.
    const Ref taken(style);
    g_return_if_fail(IS_OVG_THEME(theme));
    g_return_if_fail(IS_OVG_STYLE(style));
    // A remembered miss, or a match with a class further up, could be wrong once there is a new
    // element.
    theme->found.clear();
    // A role wins when both are given, and the class name then means the parent's class. Without
    // one the key is {"", role}, which find_by_role tries for parents of every class.
    if (role_id)
        theme->by_role[{class_name ? class_name : "", role_id}] = {taken, hook};
    else if (class_name)
        theme->by_class[class_name] = {taken, hook};
    else
        theme->default_style = taken;
}

void ovg_theme_register(OvgTheme *theme, bool is_default)
{
    g_return_if_fail(IS_OVG_THEME(theme));
    // In front, so that among themes of the same name ovg_theme_lookup finds the one registered
    // last.
    themes.insert(themes.begin(), Ref(theme));
    if (is_default)
        default_theme = themes.front();
}

// No format for such files is known: the theme stays out of the list.
void ovg_theme_register_file(const char *name, const char *file)
{
    const Ref theme(ovg_theme_create(name));
    theme->theme_file = file;
}

OvgTheme *ovg_theme_lookup(const char *name)
{
    // Null gives the default quietly, an unknown name with a warning. Before ovg_themes_init and
    // after ovg_themes_shutdown the result can be null.
    if (name) {
        for (const Ref<OvgTheme> &theme : themes)
            if (theme->name == name)
                return theme.get();
        g_warning("No theme named '%s' found, using default", name);
    }
    return default_theme.get();
}

const char *ovg_theme_get_name(const OvgTheme *theme)
{
    g_return_val_if_fail(IS_OVG_THEME(theme), "");
    return theme->name.c_str();
}

// ---- An object's look

static const ThemeEntry *find_by_role(const OvgTheme *theme, const OvgObject *obj)
{
    // Needs both a parent and a role, which find_element checks. Only the parent's exact class
    // counts, not those above it. With the themes below, "MajorGrid" misses under the parent's
    // class name and is then found under "".
    for (const char *parent : {G_OBJECT_TYPE_NAME(obj->parent), ""})
        if (const auto found = theme->by_role.find({parent, obj->role->id}); found != theme->by_role.end())
            return &found->second;
    return nullptr;
}

static const ThemeEntry *find_by_class(const OvgTheme *theme, GType type)
{
    // From the object's class up to the root, whose parent type is 0. At each level the class's
    // own name goes before its alias: an OvgSeriesElement takes an entry of that name if there is
    // one, then that of OvgSeries, and only then that of its parent class.
    for (; type; type = g_type_parent(type)) {
        const char *name = g_type_name(type);
        const auto alias = aliases.find(name);
        for (const char *known : {name, alias == aliases.end() ? nullptr : alias->second})
            if (known)
                if (const auto found = theme->by_class.find(known); found != theme->by_class.end())
                    return &found->second;
    }
    return nullptr;
}

static const ThemeEntry *find_element(OvgTheme *theme, const OvgObject *obj)
{
    // The addresses of roles and classes share one table of results. Null is stored too, so that a
    // search without success isn't repeated; for a role it means going on to the class.
    if (obj->role && obj->parent) {
        const auto known = theme->found.find(obj->role);
        const ThemeEntry *entry = known != theme->found.end() ? known->second : find_by_role(theme, obj);
        theme->found[obj->role] = entry;
        if (entry)
            return entry;
    }
    const void *klass = object_class<GTypeClass>(obj);
    const auto known = theme->found.find(klass);
    // Here null is the final answer, and ovg_theme_fillin_style then leaves the style alone.
    return known != theme->found.end() ? known->second : theme->found[klass] = find_by_class(theme, G_OBJECT_TYPE(obj));
}

void ovg_theme_fillin_style(OvgTheme *theme, OvgStyle *style, const OvgObject *obj, int index, bool complete_overwrite)
{
    if (!theme)
        theme = default_theme.get();
    g_return_if_fail(IS_OVG_THEME(theme));
    g_return_if_fail(IS_OVG_STYLE(style));
    const ThemeEntry *entry = find_element(theme, obj);
    // No entry for the role, the class or a class above it: the style stays unchanged, and GLib
    // logs a critical message.
    g_return_if_fail(entry != nullptr);
    if (complete_overwrite)
        ovg_style_assign(style, entry->style.get());
    else
        ovg_style_apply_theme(style, entry->style.get());
    // After the theme's style, because the hook replaces colours that come from it and looks at
    // its fill type and automatic flags. Index 0 counts as a series; a negative one keeps the
    // plain look.
    if (index >= 0 && entry->palette_hook)
        entry->palette_hook(style, unsigned(index));
}

// ---- Colours and markers of one series after the other

static const OvColor default_palette[] = {
    0x9c9cffff, 0x9c3163ff, 0xffffceff, 0xceffffff, 0x630063ff, 0xff8080ff, 0x0063ceff, 0xceceffff,
    0x000080ff, 0xff00ffff, 0xffff00ff, 0x00ffffff, 0x800080ff, 0x800000ff, 0x008080ff, 0x0000ffff,
    0x00ceffff, 0xceffffff, 0xceffceff, 0xffff9cff, 0x9cceffff, 0xff9cceff, 0xce9cffff, 0xffce9cff,
    0x3163ffff, 0x31ceceff, 0x9cce00ff, 0xffce00ff, 0xff9c00ff, 0xff6300ff, 0x63639cff, 0x949494ff,
    0x003163ff, 0x319c63ff, 0x003100ff, 0x313100ff, 0x9c3100ff, 0x9c3163ff, 0x31319cff, 0x313131ff,
    0xffffffff, 0xff0000ff, 0x00ff00ff, 0x0000ffff, 0xffff00ff, 0xff00ffff, 0x00ffffff, 0x800000ff,
    0x008000ff, 0x000080ff, 0x808000ff, 0x800080ff, 0x008080ff, 0xc6c6c6ff, 0x808080ff};

static const OvColor sorrel_palette[] = {
    0xff3000ff, 0x80ff00ff, 0x00ffcfff, 0x2000ffff, 0xff008fff, 0xffbf00ff, 0x00ff10ff, 0x009fffff,
    0xaf00ffff, 0xff0000ff, 0xafff00ff, 0x00ff9fff, 0x0010ffff, 0xff00bfff, 0xff8f00ff, 0x20ff00ff,
    0x00cfffff, 0x8000ffff, 0xff0030ff, 0xdfff00ff, 0x00ff70ff, 0x0040ffff, 0xff00efff, 0xff6000ff,
    0x50ff00ff, 0x00ffffff, 0x5000ffff, 0xff0060ff, 0xffef00ff, 0x00ff40ff, 0x0070ffff, 0xdf00ffff};

// `filled` tells whether the inside takes the series' colour too.
static const struct {
    OvMarkerShape shape;
    bool filled;
} marker_palette[] = {{OV_MARKER_DIAMOND, true}, {OV_MARKER_SQUARE, true},    {OV_MARKER_TRIANGLE_UP, true},
                      {OV_MARKER_X, false},      {OV_MARKER_ASTERISK, false}, {OV_MARKER_CIRCLE, true},
                      {OV_MARKER_CROSS, false},  {OV_MARKER_HALF_BAR, true},  {OV_MARKER_BAR, true}};

static void map_marker_palette(OvgStyle *style, unsigned index, OvColor color)
{
    // Shapes repeat after nine: index 12 gives entry 3, the X, which isn't filled. Only what is
    // automatic changes, so a shape chosen by hand keeps its place while its colours still follow
    // the series.
    const auto &[shape, filled] = marker_palette[index % std::size(marker_palette)];
    OvMarker *marker = style->marker.marker_object.get();
    if (style->marker.auto_shape)
        ov_marker_set_shape(marker, shape);
    if (style->marker.auto_outline)
        ov_marker_set_outline_color(marker, color);
    // Shapes made of strokes get colour 0 inside, not the series' colour.
    if (style->marker.auto_fill)
        ov_marker_set_fill_color(marker, filled ? color : 0);
}

static void map_palette(OvgStyle *style, unsigned index, OvColor area, OvColor line)
{
    // The exempt parts below hold for line and marker only; for the fill the automatic flag alone
    // decides.
    if (style->fill.auto_back) {
        style->fill.pattern.back = area;
        // The brightness has to be applied again now that the back colour is another. A negative
        // one means the gradient doesn't go by brightness.
        if (style->fill.type == OVG_FILL_STYLE_GRADIENT && style->fill.brightness >= 0)
            ovg_style_set_fill_brightness(style, style->fill.brightness);
    }
    if (style->line.auto_color && !(style->palette_exempt_parts & OVG_STYLE_LINE))
        style->line.color = line;
    if (!(style->palette_exempt_parts & OVG_STYLE_MARKER))
        map_marker_palette(style, index, line);
}

// Lines take other colours than areas: the first ones of the palette are too pale for them.
static void map_series_default_palette(OvgStyle *style, unsigned index)
{
    // Both indices wrap at the 55 entries: series 0 has area entry 0 and line entry 8, series 47
    // has area entry 47 and line entry 0. Markers take the line's colour.
    const size_t n = std::size(default_palette);
    map_palette(style, index, default_palette[index % n], default_palette[(index + 8) % n]);
}

static void map_series_sorrel_palette(OvgStyle *style, unsigned index)
{
    // Area, line and marker share one colour. There are 32, so series 32 has the colour of series
    // 0 again, but marker entry 5 instead of 0.
    const OvColor color = sorrel_palette[index % std::size(sorrel_palette)];
    map_palette(style, index, color, color);
}

// ---- The program's own themes

namespace
{
// A row of a theme's table. `color` is put into the fill pattern even when the fill kind is none.
struct Element {
    const char *class_name, *role_id; // one of them
    OvgStyleLine outline, line;
    OvgFillKind fill;
    OvColor color;
    OvgPaletteHook palette_hook = nullptr;
};
} // namespace

static OvgStyleLine line_look(OvLineDashType dash, float width, OvColor color)
{
    // Members not named here keep their defaults, among them auto_color, which decides whether a
    // palette may replace this colour.
    return {.width = width, .dash = dash, .color = color};
}

static OvgTheme *theme_of(const char *name, const std::vector<Element> &elements)
{
    OvgTheme *theme = ovg_theme_create(name);
    for (const Element &element : elements) {
        // Each row needs a new style, as ovg_theme_add_element takes over the reference.
        OvgStyle *style = ovg_style_new();
        style->outline = element.outline;
        style->line = element.line;
        style->fill.type = element.fill;
        ov_pattern_set_solid(&style->fill.pattern, element.color);
        ovg_theme_add_element(theme, style, element.palette_hook, element.class_name, element.role_id);
    }
    return theme;
}

void ovg_themes_init()
{
    const OvgFillKind none = OVG_FILL_STYLE_NONE, pattern = OVG_FILL_STYLE_PATTERN;
    const OvColor black = OV_COLOR_BLACK, white = OV_COLOR_WHITE;
    // `usual` is a line with all its defaults, for the parts a row has no wishes about.
    const OvgStyleLine usual, framed = line_look(OV_LINE_SOLID, 0, black), bare = line_look(OV_LINE_NONE, 0, black);
    const auto stroke = [](float width, OvColor color) { return line_look(OV_LINE_SOLID, width, color); };

    ovg_theme_register(
        theme_of("Default", {{"OvgGraph", nullptr, bare, usual, none, white},
                             {"OvgChart", nullptr, framed, usual, pattern, white},
                             {"OvgLegend", nullptr, framed, usual, pattern, white},
                             {"OvgAxis", nullptr, usual, stroke(0, black), pattern, black},
                             {"OvgGrid", nullptr, stroke(1, 0x848284ff), usual, pattern, 0xd0d0d0ff},
                             {nullptr, "MajorGrid", usual, stroke(0.4f, black), pattern, black},
                             {nullptr, "MinorGrid", usual, stroke(0.2f, black), pattern, black},
                             {"OvgSeries", nullptr, framed, usual, pattern, black, map_series_default_palette},
                             {"OvgLabel", nullptr, bare, usual, none, white}}),
        true);

    OvgTheme *sorrel =
        theme_of("Sorrel", {{"OvgGraph", nullptr, bare, usual, OVG_FILL_STYLE_GRADIENT, black},
                            {"OvgChart", nullptr, framed, usual, none, white},
                            {"OvgLegend", nullptr, framed, usual, pattern, 0x202020ff},
                            {"OvgAxis", nullptr, usual, stroke(0, 0x202020ff), pattern, black},
                            {"OvgGrid", nullptr, bare, usual, pattern, 0xd0d0d0ff},
                            {nullptr, "MajorGrid", usual, stroke(0, 0x969696ff), pattern, black},
                            {nullptr, "MinorGrid", usual, stroke(0, 0xc0c0c0ff), pattern, black},
                            {"OvgSeries", nullptr, framed, usual, pattern, 0x202020ff, map_series_sorrel_palette},
                            {"OvgLabel", nullptr, bare, usual, none, white}});
    // The table gives one colour, and this gradient needs a second. The name must be one from the
    // table: for another, the brackets would add an entry without a style.
    sorrel->by_class["OvgGraph"].style->fill.pattern.fore = 0x0000ffff;
    // Comes to stand before "Default" in the list; which theme is the default depends on the flag,
    // not on the place.
    ovg_theme_register(sorrel, false);
}

void ovg_themes_shutdown()
{
    // Both references have to go before a theme can be freed; one that is still held elsewhere
    // lives on.
    default_theme = {};
    themes.clear();
}
