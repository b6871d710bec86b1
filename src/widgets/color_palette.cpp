/*
 * Builds a box and a menu from the same table of colours, the history of a group and a dialog for
 * mixing. A swatch carries its colour as object data, and the handlers of clicks read it back from
 * the child of the button or menu item. In the palette every choice goes through set_color, which
 * may add to the group, stores the state and emits "color_changed"; the group's own signal then
 * repaints the swatches of the palettes connected to it. The menu goes through menu_choose, which
 * only stores the colour and emits. Both share mix_color and chooser_destroy, which are templates
 * over the chooser's type.
 */
#include "widgets/color_palette.h"

#include "base/text.h"
#include "widgets/choice_button.h"
#include "widgets/compact.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// Also the length of the row for the history: the loops over `swatches` and `history` run to
// COLUMNS, and both arrays have 8 places, so the three numbers must change together.
constexpr int COLUMNS = 8;

static const struct {
    OvColor color;
    const char *name;
} standard_colors[] = {
    {0x000000ff, N_("black")},        {0x993300ff, N_("light brown")},
    {0x333300ff, N_("brown gold")},   {0x003300ff, N_("dark green #2")},
    {0x003366ff, N_("navy")},         {0x000080ff, N_("dark blue")},
    {0x333399ff, N_("purple #2")},    {0x333333ff, N_("very dark gray")},
    {0x800000ff, N_("dark red")},     {0xff6600ff, N_("red-orange")},
    {0x808000ff, N_("gold")},         {0x008000ff, N_("dark green")},
    {0x008080ff, N_("dull blue")},    {0x0000ffff, N_("blue")},
    {0x666699ff, N_("dull purple")},  {0x808080ff, N_("dark gray")},
    {0xff0000ff, N_("red")},          {0xff9900ff, N_("orange")},
    {0x99cc00ff, N_("lime")},         {0x339966ff, N_("dull green")},
    {0x33ccccff, N_("dull blue #2")}, {0x3366ffff, N_("sky blue #2")},
    {0x800080ff, N_("purple")},       {0x969696ff, N_("gray")},
    {0xff00ffff, N_("magenta")},      {0xffcc00ff, N_("bright orange")},
    {0xffff00ff, N_("yellow")},       {0x00ff00ff, N_("green")},
    {0x00ffffff, N_("cyan")},         {0x00ccffff, N_("bright blue")},
    {0x993366ff, N_("red purple")},   {0xc0c0c0ff, N_("light gray")},
    {0xff99ccff, N_("pink")},         {0xffcc99ff, N_("light orange")},
    {0xffff99ff, N_("light yellow")}, {0xccffccff, N_("light green")},
    {0xccffffff, N_("light cyan")},   {0x99ccffff, N_("light blue")},
    {0xcc99ffff, N_("light purple")}, {0xffffffff, N_("white")},
};
// 40 colours in 8 columns give 5 rows. The division drops a remainder, so colours in a last row
// that isn't full would not be shown.
constexpr int ROWS = int(std::size(standard_colors)) / COLUMNS;

// Compares all four channels. A translucent black such as 0x00000080 is therefore not a standard
// colour, though 0x000000ff is.
static bool is_standard(OvColor color)
{
    return std::ranges::any_of(standard_colors, [&](const auto &standard) { return standard.color == color; });
}

// ---- Swatches

static const char color_key[] = "ov_color";

static gboolean draw_swatch(GtkWidget *swatch, cairo_t *cr, void *)
{
    const int width = gtk_widget_get_allocated_width(swatch), height = gtk_widget_get_allocated_height(swatch);
    ov_color_set_source(GPOINTER_TO_UINT(g_object_get_data(G_OBJECT(swatch), color_key)), cr);
    cairo_paint(cr);
    GdkRGBA edge; // so that it is seen on a background of its own colour
    gtk_style_context_get_color(gtk_widget_get_style_context(swatch), gtk_widget_get_state_flags(swatch), &edge);
    cairo_set_source_rgba(cr, edge.red, edge.green, edge.blue, 0.25);
    cairo_set_line_width(cr, 1);
    // A line of width 1 lies half to each side of its path, so the half pixel makes it cover whole
    // pixels: in a swatch 12 wide it runs from 0.5 to 11.5 and fills the first and the last
    // column.
    cairo_rectangle(cr, 0.5, 0.5, width - 1, height - 1);
    cairo_stroke(cr);
    return true;
}

static void swatch_set_color(GtkWidget *swatch, OvColor color)
{
    // The colour itself is stored in the pointer, so there is nothing to free. Changing the data
    // draws nothing, hence the call after it.
    g_object_set_data(G_OBJECT(swatch), color_key, GUINT_TO_POINTER(color));
    gtk_widget_queue_draw(swatch);
}

static GtkWidget *swatch_new(OvColor color)
{
    GtkWidget *swatch = gtk_drawing_area_new();
    // Without a window of its own the swatch draws into that of the widget around it.
    gtk_widget_set_has_window(swatch, false);
    gtk_widget_set_size_request(swatch, 12, 12);
    g_signal_connect(swatch, "draw", G_CALLBACK(draw_swatch), nullptr);
    swatch_set_color(swatch, color);
    return swatch;
}

// What the group remembers may be translucent; chosen there it is opaque.
static OvColor swatch_color(GtkWidget *around)
{
    // The swatch must be the direct child of the button or menu item. The last byte is alpha:
    // 0x33669980 becomes 0x336699ff.
    return GPOINTER_TO_UINT(g_object_get_data(G_OBJECT(gtk_bin_get_child(GTK_BIN(around))), color_key)) | 0xff;
}

// ---- Mixing a colour

static GdkRGBA to_rgba(OvColor color)
{
    return {ov_color_red(color) / 255.0, ov_color_green(color) / 255.0, ov_color_blue(color) / 255.0,
            ov_color_alpha(color) / 255.0};
}

static OvColor from_rgba(const GdkRGBA &color)
{
    // Adding a half rounds to the nearest byte, so that a colour survives the way through to_rgba
    // and back: 0x33 is 51, becomes 0.2, and 0.2 * 255 + 0.5 is cut to 51 again, even if the
    // product falls a little short. Channels must lie between 0 and 1, or they would spill into
    // their neighbours.
    const auto byte = [](double channel) { return OvColor(channel * 255 + 0.5); };
    return byte(color.red) << 24 | byte(color.green) << 16 | byte(color.blue) << 8 | byte(color.alpha);
}

// Walks down through the whole dialog and lets Enter in each entry give the default response. It
// uses forall and not foreach, because the entries of the colour editor sit among the internal
// children of GTK's own widgets.
static void let_entries_enter(GtkWidget *widget, gpointer)
{
    if (GTK_IS_ENTRY(widget))
        gtk_entry_set_activates_default(GTK_ENTRY(widget), true);
    else if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), let_entries_enter, nullptr);
}

// `choose` takes the colour.
template <class Chooser, void (*choose)(Chooser *, OvColor)>
static void mix_color(GtkWidget *, Chooser *chooser)
{
    // A chooser has one dialog at a time; while it is open, another click only brings it to the
    // front.
    if (chooser->dialog) {
        gtk_window_present(GTK_WINDOW(chooser->dialog.get()));
        return;
    }
    GtkWidget *dialog = gtk_color_chooser_dialog_new(chooser->title ? chooser->title->c_str() : nullptr, nullptr);
    chooser->dialog = dialog;
    // Without alpha the last byte is filled up: no colour, 0x00000000, starts the dialog at opaque
    // black, 0x000000ff. With alpha the current colour is passed as it is.
    const OvColor opaque = chooser->allow_alpha ? 0 : 0xff; // also when there was no colour before
    const GdkRGBA current = to_rgba(chooser->current_color | opaque);
    gtk_color_chooser_set_use_alpha(GTK_COLOR_CHOOSER(dialog), chooser->allow_alpha);
    gtk_color_chooser_set_rgba(GTK_COLOR_CHOOSER(dialog), &current);
    g_object_set(dialog, "show-editor", true, nullptr);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_OK);
    let_entries_enter(dialog, nullptr);
    // The order matters: the focus leaves first, the colour is read while the dialog still exists,
    // and `choose` comes last, since it emits a signal whose handlers may do anything, even
    // destroy the chooser. Any response but OK just closes the dialog. The plus makes a plain
    // function pointer of the lambda, which works because it captures nothing.
    const auto respond = +[](GtkWidget *dialog, int response, Chooser *chooser) {
        gtk_window_set_focus(GTK_WINDOW(dialog), nullptr); // a code that is typed counts when it is left
        GdkRGBA color;
        gtk_color_chooser_get_rgba(GTK_COLOR_CHOOSER(dialog), &color);
        gtk_widget_destroy(dialog);
        if (response == GTK_RESPONSE_OK)
            choose(chooser, from_rgba(color));
    };
    g_signal_connect(dialog, "response", G_CALLBACK(respond), chooser);
    g_signal_emit_by_name(chooser, "display-custom-dialog", dialog);
    gtk_widget_show(dialog);
}

template <class Chooser>
static void chooser_destroy(GtkWidget *widget)
{
    // The dialog's handler holds a bare pointer to the chooser, so the dialog must not outlive it.
    if (GtkWidget *dialog = reinterpret_cast<Chooser *>(widget)->dialog.get())
        gtk_widget_destroy(dialog);
    object_parent_class<Chooser, GtkWidgetClass>()->destroy(widget);
}

void color_chooser_signals(void *klass)
{
    // The values come in the order in which set_color and menu_choose pass them. Each bool is
    // widened to int on the way, which is what G_TYPE_BOOLEAN expects.
    g_signal_new("color_changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                 G_TYPE_NONE, 4, G_TYPE_UINT, G_TYPE_BOOLEAN, G_TYPE_BOOLEAN, G_TYPE_BOOLEAN);
    g_signal_new("display-custom-dialog", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                 G_TYPE_NONE, 1, G_TYPE_OBJECT);
}

// The two types must belong together: `destroy` casts the widget to Chooser and looks for its
// dialog there.
template <class Class, class Chooser>
static void fill_class(Class *klass)
{
    GTK_WIDGET_CLASS(klass)->destroy = chooser_destroy<Chooser>;
    color_chooser_signals(klass);
}

static GtkWidget *select_color_icon(GtkIconSize size)
{
    return gtk_image_new_from_icon_name("color-select-symbolic", size);
}

// ---- The palette

GType ov_color_palette_get_type()
{
    static const GType type = object_class_register<OvColorPalette, OvColorPaletteFields, OvColorPaletteClass>(
        "OvColorPalette", GTK_TYPE_BOX, fill_class<OvColorPaletteClass, OvColorPalette>);
    return type;
}

// Every change of the palette's colour after its creation ends here, whether by the user or by the
// program.
static void set_color(OvColorPalette *palette, OvColor color, bool is_custom, bool by_user, bool is_default)
{
    const bool is_seen = ov_color_alpha(color) > 0; // "no colour" isn't, and would be chosen again as an opaque one
    // Standard colours have swatches already, so only others are remembered: 0x123456ff goes into
    // the group, 0xff0000ff doesn't. The group emits "history-changed" at once, before the palette
    // has stored the new colour.
    if (!is_standard(color) && is_seen && palette->group)
        ov_color_group_add_color(palette->group.get(), color);
    palette->current_color = color;
    palette->current_is_custom = is_custom;
    palette->current_is_default = is_default;
    // Comes last, so that a handler that asks for the current colour gets the new one, and nothing
    // here touches the palette after the handlers have run.
    g_signal_emit_by_name(palette, "color_changed", color, is_custom, by_user, is_default);
}

static void color_mixed(OvColorPalette *palette, OvColor color)
{
    set_color(palette, color, true, true, false);
}

static void swatch_chosen(GtkWidget *button, OvColorPalette *palette)
{
    // A colour from the row of the history also counts as not custom here; only a freshly mixed
    // one is reported as custom. If the group holds it as translucent, the opaque form is added as
    // a further entry.
    set_color(palette, swatch_color(button), false, true, false);
}

static void default_chosen(GtkWidget *, OvColorPalette *palette)
{
    set_color(palette, palette->default_color, false, true, true);
}

// Returns the swatch and not the button, because the palette keeps the swatches of the history to
// recolour them later.
static GtkWidget *add_swatch(OvColorPalette *palette, GtkWidget *grid, OvColor color, const char *name, int column,
                             int row)
{
    GtkWidget *swatch = swatch_new(color), *button = choice_button_new(swatch, name);
    widget_add_css(button, "button { padding: 2px; min-width: 20px; min-height: 20px; }");
    g_signal_connect(button, "clicked", G_CALLBACK(swatch_chosen), palette);
    gtk_grid_attach(GTK_GRID(grid), button, column, row, 1, 1);
    return swatch;
}

GtkWidget *ov_color_palette_new(const char *no_color_label, OvColor default_color, OvColorGroup *group)
{
    auto *palette = static_cast<OvColorPalette *>(
        g_object_new(ov_color_palette_get_type(), "orientation", GTK_ORIENTATION_VERTICAL, nullptr));
    // Set directly and not through set_color: the default is no choice, so it emits nothing and
    // doesn't enter the history.
    palette->current_color = palette->default_color = default_color;

    GtkWidget *grid = gtk_grid_new();
    if (no_color_label) {
        GtkWidget *button = choice_button_new(gtk_label_new(no_color_label), nullptr);
        g_signal_connect(button, "clicked", G_CALLBACK(default_chosen), palette);
        gtk_grid_attach(GTK_GRID(grid), button, 0, 0, COLUMNS, 1);
    }
    // Row 0 belongs to the button for no colour, even when there is none. The colour with index 19
    // lands in column 3 and row 19 / 8 + 1 = 3; the history follows in row 6 and the button for
    // mixing in row 7.
    for (int i = 0; i < ROWS * COLUMNS; ++i)
        add_swatch(palette, grid, standard_colors[i].color, _(standard_colors[i].name), i % COLUMNS, i / COLUMNS + 1);
    // Black only holds the place until the group's history is shown at the end.
    for (int i = 0; i < COLUMNS; ++i)
        palette->swatches[size_t(i)] = add_swatch(palette, grid, OV_COLOR_BLACK, _("custom"), i, ROWS + 1);

    GtkWidget *mix = gtk_button_new_with_mnemonic(_("Custom Color..."));
    gtk_button_set_image(GTK_BUTTON(mix), select_color_icon(GTK_ICON_SIZE_BUTTON));
    gtk_button_set_always_show_image(GTK_BUTTON(mix), true);
    gtk_button_set_relief(GTK_BUTTON(mix), GTK_RELIEF_NONE);
    // Must follow the setting of the image, as GTK builds the child of the button anew there.
    gtk_widget_set_halign(gtk_bin_get_child(GTK_BIN(mix)), GTK_ALIGN_START);
    // The inner parentheses keep the comma between the template arguments from splitting the
    // argument of the macro.
    g_signal_connect(mix, "clicked", G_CALLBACK((mix_color<OvColorPalette, color_mixed>)), palette);
    gtk_grid_attach(GTK_GRID(grid), mix, 0, ROWS + 2, COLUMNS, 1);

    gtk_box_pack_start(GTK_BOX(palette), grid, false, false, 0);
    gtk_widget_show_all(grid);
    // Must come after the swatches are made, since showing the history writes to all of them.
    ov_color_palette_set_group(palette, group);
    return GTK_WIDGET(palette);
}

void ov_color_palette_set_title(OvColorPalette *palette, const char *title)
{
    g_return_if_fail(IS_OV_COLOR_PALETTE(palette));
    // Read when a dialog is made; one that is already open keeps its title.
    palette->title = optional_text(title);
}

static void show_history(OvColorGroup *group, OvColorPalette *palette)
{
    for (size_t i = 0; i < palette->swatches.size(); ++i)
        swatch_set_color(palette->swatches[i], group->history[i]);
}

void ov_color_palette_set_group(OvColorPalette *palette, OvColorGroup *group)
{
    g_return_if_fail(IS_OV_COLOR_PALETTE(palette));
    palette->group = Ref(group);
    palette->group_changed = {};
    // Without a group the swatches keep the colours they had, and set_color has nowhere to
    // remember a colour.
    if (!group)
        return;
    palette->group_changed = Connection(group, "history-changed", G_CALLBACK(show_history), palette);
    // The signal tells only of later changes, so what the group holds already is shown now.
    show_history(group, palette);
}

void ov_color_palette_set_allow_alpha(OvColorPalette *palette, bool allow_alpha)
{
    g_return_if_fail(IS_OV_COLOR_PALETTE(palette));
    // Concerns only the next dialog for mixing: a colour taken from a swatch is made opaque all
    // the same.
    palette->allow_alpha = allow_alpha;
}

void ov_color_palette_set_color_to_default(OvColorPalette *palette)
{
    g_return_if_fail(IS_OV_COLOR_PALETTE(palette));
    set_color(palette, palette->default_color, false, false, true);
}

void ov_color_palette_set_current_color(OvColorPalette *palette, OvColor color)
{
    g_return_if_fail(IS_OV_COLOR_PALETTE(palette));
    // Here custom means not in the table: 0xff0000ff is reported as standard, 0x123456ff as
    // custom, and the latter also enters the history.
    set_color(palette, color, !is_standard(color), false, false);
}

OvColor ov_color_palette_get_current_color(const OvColorPalette *palette, bool *is_default, bool *is_custom)
{
    // For anything but a palette the answer is black, and neither result is written.
    g_return_val_if_fail(IS_OV_COLOR_PALETTE(palette), OV_COLOR_BLACK);
    if (is_default)
        *is_default = palette->current_is_default;
    if (is_custom)
        *is_custom = palette->current_is_custom;
    return palette->current_color;
}

// ---- The menu

GType ov_menu_color_get_type()
{
    static const GType type = object_class_register<OvMenuColor, OvColorChooserFields, OvMenuColorClass>(
        "OvMenuColor", GTK_TYPE_MENU, fill_class<OvMenuColorClass, OvMenuColor>);
    return type;
}

// Unlike set_color this adds nothing to a group, as the menu keeps none; remembering is up to
// whoever handles the signal. `by_user` is always true, because only the items and the dialog lead
// here.
static void menu_choose(OvMenuColor *menu, OvColor color, bool is_custom, bool is_default)
{
    menu->current_color = color;
    g_signal_emit_by_name(menu, "color_changed", color, is_custom, true, is_default);
}

static void menu_color_mixed(OvMenuColor *menu, OvColor color)
{
    menu_choose(menu, color, true, false);
}

static void item_chosen(GtkWidget *item, OvMenuColor *menu)
{
    menu_choose(menu, swatch_color(item), false, false);
}

static void default_item_chosen(GtkWidget *, OvMenuColor *menu)
{
    menu_choose(menu, menu->default_color, false, true);
}

GtkWidget *ov_color_palette_make_menu(const char *no_color_label, OvColor default_color, const OvColorGroup *group,
                                      const char *title, OvColor current)
{
    auto *menu = static_cast<OvMenuColor *>(g_object_new(ov_menu_color_get_type(), nullptr));
    menu->current_color = current;
    menu->default_color = default_color;
    if (title)
        menu->title = title;

    // GTK wants the edges of the cell, not its size: an item over all 8 columns in row 7 is
    // attached from 0 to 8 and from 7 to 8.
    const auto attach = [&](GtkWidget *item, int column, int columns, int row) {
        gtk_menu_attach(GTK_MENU(menu), item, guint(column), guint(column + columns), guint(row), guint(row + 1));
        gtk_widget_show_all(item);
    };
    const auto add_color = [&](OvColor color, const char *name, int column, int row) {
        GtkWidget *item = choice_menu_item_new(swatch_new(color), name);
        g_signal_connect(item, "activate", G_CALLBACK(item_chosen), menu);
        attach(item, column, 1, row);
    };
    if (no_color_label) {
        GtkWidget *item = gtk_menu_item_new_with_label(no_color_label);
        g_signal_connect(item, "activate", G_CALLBACK(default_item_chosen), menu);
        attach(item, 0, COLUMNS, 0);
    }
    // With a label the standard colours fill rows 1 to 5 and the history row 6; without one both
    // move up by a row.
    const int first = no_color_label ? 1 : 0;
    for (int i = 0; i < ROWS * COLUMNS; ++i)
        add_color(standard_colors[i].color, _(standard_colors[i].name), i % COLUMNS, first + i / COLUMNS);
    // Without a group there is no such row at all.
    for (int i = 0; group && i < COLUMNS; ++i)
        add_color(group->history[size_t(i)], _("custom"), i, first + ROWS);

    GtkWidget *contents = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6);
    gtk_box_pack_start(GTK_BOX(contents), select_color_icon(GTK_ICON_SIZE_MENU), false, false, 0);
    gtk_box_pack_start(GTK_BOX(contents), gtk_label_new(_("Custom Color...")), false, false, 0);
    GtkWidget *mix = choice_menu_item_new(contents, nullptr);
    g_signal_connect(mix, "activate", G_CALLBACK((mix_color<OvMenuColor, menu_color_mixed>)), menu);
    // Row 7 lies below the history in both cases, so `first` isn't needed.
    attach(mix, 0, COLUMNS, ROWS + 2);
    return GTK_WIDGET(menu);
}
