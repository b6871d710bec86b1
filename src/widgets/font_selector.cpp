/*
 * Lets a person choose a font by family, style and size, and draws a sample in it. Choices in the
 * lists, typed sizes and the setters of font properties go through `change`, which merges the
 * modification into the kept style, redraws the sample and emits "font_changed". While a row or a
 * text is set just to show it, `updating` is on, so that the handlers don't take it for a choice.
 * `size_before_typing` is the size to which an unusable typed one falls back.
 */
#include "widgets/font_selector.h"

#include "base/text.h"
#include "core/format/format_render.h"
#include "core/style/style_font.h"
#include "core/value/date.h"
#include "widgets/dialog_layout.h"
#include "widgets/fields.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <functional>

// The upper limit itself is excluded: 127.5 is usable, 128 is not.
constexpr double LEAST_POINTS = 1, BEYOND_POINTS = 128;

// The order is that of the rows in the style list, and `style_chosen` uses the row as an index
// here. All four combinations have to stay, since `font_selector_set_style` doesn't check whether
// its search found one.
static const struct {
    const char *name;
    bool is_bold, is_italic;
} styles[] = {{N_("Normal"), false, false},
              {N_("Bold"), true, false},
              {N_("Bold italic"), true, true},
              {N_("Italic"), false, true}};

static GtkWidget *widget(const FontSelector *fs, const char *id)
{
    return layout_widget(fs->gui.get(), id);
}

// In the middle of a piece of the sheet.
static gboolean draw_preview(GtkWidget *area, cairo_t *cr, FontSelector *fs)
{
    static const QdlDateConventions usual = {};
    const QdlStyle *style = fs->mstyle.get();
    const std::string text = format_value(mstyle_get_format(style), fs->value.get(), nullptr, -1, &usual);
    const Ref layout(gtk_widget_create_pango_layout(area, text.c_str()));
    const Owned<PangoAttrList, pango_attr_list_unref> attributes(
        mstyle_get_pango_attrs(style, pango_layout_get_context(layout.get()), 1));
    pango_layout_set_attributes(layout.get(), attributes.get());
    int width, height;
    pango_layout_get_pixel_size(layout.get(), &width, &height);

    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_paint(cr);
    rgb16_set_source(mstyle_get_color(style, MSTYLE_COLOR_FORE)->color, cr);
    // A text wider than the area begins at the left edge: 300 pixels in an area of 200 would start
    // at -50, which becomes 0.
    cairo_move_to(cr, std::max((gtk_widget_get_allocated_width(area) - width) / 2, 0),
                  (gtk_widget_get_allocated_height(area) - height) / 2);
    pango_cairo_show_layout(cr, layout.get());
    return true;
}

static void show_preview(FontSelector *fs)
{
    gtk_widget_queue_draw(widget(fs, "font-preview"));
}

// The one way in which anything changes.
static void change(FontSelector *fs, const std::function<void(QdlStyle *)> &set)
{
    const auto kept = Ref<FontSelector>::share(fs); // whoever is told may destroy the selector
    // Holds nothing but what `set` puts in, and lives until the handlers have returned: one that
    // needs it longer has to copy it.
    const OwnedStyle modification(mstyle_new());
    set(modification.get());
    // Merged before the signal goes out, so a handler that asks the selector gets the new font.
    fs->mstyle.reset(mstyle_copy_merge(fs->mstyle.get(), modification.get()));
    show_preview(fs);
    g_signal_emit_by_name(fs, "font_changed", modification.get());
}

// ---- The lists

static GtkTreeView *list(const FontSelector *fs, const char *id)
{
    return GTK_TREE_VIEW(widget(fs, id));
}

static std::string size_text(double points)
{
    return text_printf("%g", points); // as a person writes it
}

// The row of a text, or -1.
static int find_row(GtkTreeView *view, const std::function<bool(const char *text)> &matches)
{
    GtkTreeModel *model = gtk_tree_view_get_model(view);
    GtkTreeIter iter;
    int row = 0;
    for (bool more = gtk_tree_model_get_iter_first(model, &iter); more;
         more = gtk_tree_model_iter_next(model, &iter), ++row) {
        char *text;
        gtk_tree_model_get(model, &iter, 0, &text, -1);
        if (matches(OwnedText(text).get()))
            return row;
    }
    return -1;
}

// Selects without choosing.
static void show_row(FontSelector *fs, const char *id, int row)
{
    // The former value is put back, not false, so that a call within another one doesn't end the
    // protection of the outer one.
    const bool before = std::exchange(fs->updating, true);
    tree_view_select_row(list(fs, id), row);
    fs->updating = before;
}

static void show_text(FontSelector *fs, const char *id, const char *text)
{
    const bool before = std::exchange(fs->updating, true);
    gtk_entry_set_text(GTK_ENTRY(widget(fs, id)), text);
    fs->updating = before;
}

static void name_chosen(GtkTreeSelection *selection, FontSelector *fs)
{
    const int row = tree_selection_get_row(selection);
    if (fs->updating || row < 0)
        return;
    // The list was filled from these families in this order, so the row is the index.
    const std::string &name = quadrel_font_families()[size_t(row)];
    show_text(fs, "font-name-entry", name.c_str());
    change(fs, [&](QdlStyle *style) { mstyle_set_font_name(style, name.c_str()); });
}

static void style_chosen(GtkTreeSelection *selection, FontSelector *fs)
{
    const int row = tree_selection_get_row(selection);
    if (!fs->updating && row >= 0)
        font_selector_set_style(fs, styles[row].is_bold, styles[row].is_italic);
}

static void size_chosen(GtkTreeSelection *selection, FontSelector *fs)
{
    const int row = tree_selection_get_row(selection);
    if (!fs->updating && row >= 0)
        font_selector_set_points(fs, quadrel_point_sizes[row]);
}

static void show_size_row(FontSelector *fs, double points)
{
    // A size such as 10.5 equals no row, and then none is marked.
    show_row(fs, "font-size-list",
             find_row(list(fs, "font-size-list"), [&](const char *text) { return atoi(text) == points; }));
}

// NaN, which g_strtod reads from "nan", fails both comparisons and so is unusable too.
static bool is_usable(double points)
{
    return points >= LEAST_POINTS && points < BEYOND_POINTS;
}

// An unusable size affects the list alone; the style keeps the size it has.
static void use_size(FontSelector *fs, double points)
{
    show_size_row(fs, points);
    if (is_usable(points))
        change(fs, [&](QdlStyle *style) { mstyle_set_font_size(style, points); });
}

// Runs after each edit of the entry, so a size is tried while it is still incomplete. Starting
// from 10, typing 200 sets 2, then 20; the last 0 makes it unusable, and the style goes back to
// 10. An emptied entry reads as 0 and does the same.
static void size_typed(GtkEntry *entry, FontSelector *fs)
{
    if (fs->updating)
        return;
    // Taken at the first edit only, as later ones would find a size that is itself half typed.
    // `font_selector_set_points` clears it.
    if (fs->size_before_typing == 0)
        fs->size_before_typing = mstyle_get_font_size(fs->mstyle.get());
    const double points = g_strtod(gtk_entry_get_text(entry), nullptr);
    use_size(fs, points);
    // 200 was 20 a moment ago, which nobody wants.
    if (!is_usable(points) && mstyle_get_font_size(fs->mstyle.get()) != fs->size_before_typing)
        change(fs, [&](QdlStyle *style) { mstyle_set_font_size(style, fs->size_before_typing); });
}

// ---- The widget

static void fill_list(FontSelector *fs, const char *id, const std::vector<std::string> &texts, GCallback chosen)
{
    GtkTreeView *view = list(fs, id);
    tree_view_set_texts(view, texts);
    // The selection is cleared before the handler is connected, so filling a list chooses nothing.
    tree_view_select_row(view, -1);
    tree_view_enters(view);
    g_signal_connect_object(gtk_tree_view_get_selection(view), "changed", chosen, fs, GConnectFlags(0));
}

static void constructed(GObject *object)
{
    object_parent_class<FontSelector, GObjectClass>()->constructed(object);
    auto *fs = reinterpret_cast<FontSelector *>(object);
    // The style is made before the layout is loaded, so `font_selector_get_pango` has something to
    // read even if that fails. The setters check `gui` and refuse then.
    fs->mstyle.reset(mstyle_new_default());
    mstyle_set_font_size(fs->mstyle.get(), 10);
    fs->gui = qdl_glade_xml_new(nullptr, "font-sel.ui", nullptr, nullptr);
    if (!fs->gui)
        return;
    layout_take(fs->gui.get(), "toplevel-table", GTK_BOX(fs));
    g_signal_connect_object(widget(fs, "font-preview"), "draw", G_CALLBACK(draw_preview), fs, GConnectFlags(0));

    std::vector<std::string> style_names, sizes;
    for (const auto &style : styles)
        style_names.push_back(_(style.name));
    for (const int *size = quadrel_point_sizes; *size; ++size)
        sizes.push_back(std::to_string(*size));
    fill_list(fs, "font-name-list", quadrel_font_families(), G_CALLBACK(name_chosen));
    fill_list(fs, "font-style-list", style_names, G_CALLBACK(style_chosen));
    fill_list(fs, "font-size-list", sizes, G_CALLBACK(size_chosen));
    g_signal_connect_object(widget(fs, "font-size-entry"), "changed", G_CALLBACK(size_typed), fs, GConnectFlags(0));
    font_selector_set_value(fs, nullptr);
}

GType font_selector_get_type()
{
    static const GType type = object_class_register<FontSelector, FontSelectorFields, FontSelectorClass>(
        "FontSelector", GTK_TYPE_BOX, [](FontSelectorClass *klass) {
            G_OBJECT_CLASS(klass)->constructed = constructed;
            g_signal_new("font_changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                         G_TYPE_NONE, 1, G_TYPE_POINTER);
        });
    return type;
}

GtkWidget *font_selector_new()
{
    return static_cast<GtkWidget *>(g_object_new(font_selector_get_type(), nullptr));
}

void font_selector_set_name(FontSelector *fs, const char *font_name)
{
    g_return_if_fail(IS_FONT_SELECTOR(fs) && fs->gui);
    g_return_if_fail(font_name != nullptr);
    GtkTreeView *names = list(fs, "font-name-list");
    const int row = find_row(names, [&](const char *text) { return !g_ascii_strcasecmp(text, font_name); });
    // Selected without `updating`, so that `name_chosen` writes the entry and makes the change. If
    // the row is selected already, nothing happens and no signal goes out.
    if (row >= 0 && row != tree_selection_get_row(gtk_tree_view_get_selection(names))) {
        tree_view_select_row(names, row);
    } else if (row < 0) {
        // A family that isn't installed has no row: the mark goes, and the entry and the style
        // take the name as given.
        show_row(fs, "font-name-list", -1);
        show_text(fs, "font-name-entry", font_name);
        if (strcmp(font_name, mstyle_get_font_name(fs->mstyle.get())))
            change(fs, [&](QdlStyle *style) { mstyle_set_font_name(style, font_name); });
    }
}

void font_selector_set_style(FontSelector *fs, bool is_bold, bool is_italic)
{
    g_return_if_fail(IS_FONT_SELECTOR(fs) && fs->gui);
    const auto style = std::ranges::find_if(
        styles, [&](const auto &style) { return style.is_bold == is_bold && style.is_italic == is_italic; });
    show_row(fs, "font-style-list", int(style - styles));
    show_text(fs, "font-style-entry", _(style->name));
    // Both properties go into one modification, so the owner gets a single signal.
    change(fs, [&](QdlStyle *style) {
        mstyle_set_font_bold(style, is_bold);
        mstyle_set_font_italic(style, is_italic);
    });
}

void font_selector_set_points(FontSelector *fs, double point_size)
{
    g_return_if_fail(IS_FONT_SELECTOR(fs) && fs->gui);
    show_text(fs, "font-size-entry", size_text(point_size).c_str());
    // This size counts as chosen, not typed: `font_selector_check` accepts it, and the next typing
    // remembers its own starting size.
    fs->size_before_typing = 0;
    use_size(fs, point_size);
}

void font_selector_set_underline(FontSelector *fs, StyleUnderlineType underline)
{
    g_return_if_fail(IS_FONT_SELECTOR(fs) && fs->gui);
    change(fs, [&](QdlStyle *style) { mstyle_set_font_uline(style, underline); });
}

void font_selector_set_strike(FontSelector *fs, bool strikethrough)
{
    g_return_if_fail(IS_FONT_SELECTOR(fs) && fs->gui);
    change(fs, [&](QdlStyle *style) { mstyle_set_font_strike(style, strikethrough); });
}

void font_selector_set_color(FontSelector *fs, StyleColor *color)
{
    g_return_if_fail(IS_FONT_SELECTOR(fs) && fs->gui);
    change(fs, [&](QdlStyle *style) { mstyle_set_color(style, MSTYLE_COLOR_FORE, color); });
}

// The three parts are set one by one, so up to three signals go out. A weight of 600 stays normal,
// as bold begins at 700, and oblique counts as italic. Pango counts 1024 units to a point: 12288
// is 12 points.
void font_selector_set_from_pango(FontSelector *fs, const PangoFontDescription *desc)
{
    g_return_if_fail(IS_FONT_SELECTOR(fs) && fs->gui);
    font_selector_set_name(fs, pango_font_description_get_family(desc));
    font_selector_set_style(fs, pango_font_description_get_weight(desc) >= PANGO_WEIGHT_BOLD,
                            pango_font_description_get_style(desc) != PANGO_STYLE_NORMAL);
    font_selector_set_points(fs, double(pango_font_description_get_size(desc)) / PANGO_SCALE);
}

// Sizes go back to Pango's units: 10.5 points become 10752. Underline, strikethrough and colour
// are not passed on.
void font_selector_get_pango(const FontSelector *fs, PangoFontDescription *desc)
{
    g_return_if_fail(IS_FONT_SELECTOR(fs));
    const QdlStyle *style = fs->mstyle.get();
    pango_font_description_set_family(desc, mstyle_get_font_name(style));
    pango_font_description_set_weight(desc, mstyle_get_font_bold(style) ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL);
    pango_font_description_set_style(desc, mstyle_get_font_italic(style) ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
    pango_font_description_set_size(desc, int(mstyle_get_font_size(style) * PANGO_SCALE));
}

// Changes the sample alone, so no signal goes out.
void font_selector_set_value(FontSelector *fs, const Value *value)
{
    g_return_if_fail(IS_FONT_SELECTOR(fs) && fs->gui);
    fs->value.reset(value ? value_dup(value) : value_new_string("AaBbCcDdEe12345"));
    show_preview(fs);
}

// An empty entry passes, because `size_typed` has put the earlier size back for it. A typed 200 is
// refused, although the style holds a usable size by then: what stands in the entry is not what
// would be used.
bool font_selector_check(FontSelector *fs)
{
    GtkWidget *entry = widget(fs, "font-size-entry");
    const char *text = gtk_entry_get_text(GTK_ENTRY(entry));
    const double points = g_strtod(text, nullptr);
    if (fs->size_before_typing == 0 || !*text || is_usable(points))
        return true;
    field_complain(entry, _("Type a size from 1 to 127."));
    return false;
}
