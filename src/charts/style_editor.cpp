/*
 * Builds the widgets that edit a style, from a layout plus selectors and colour combos made in
 * code, and writes each choice straight into the style it was given. All handlers share one state
 * object: a handler changes the style, remakes any selector whose samples show the changed
 * colours, and then push() hands the whole style to the edited object, if there is one. Widgets
 * get their first values before the state leaves its set-up phase, so opening an editor changes
 * nothing in that object. The state is freed when the root widget is destroyed, so no handler may
 * use it after that.
 */
#include "charts/style_editor.h"

#include "base/text.h"
#include "office/uri.h"
#include "widgets/color_combo.h"
#include "widgets/dialog_layout.h"
#include "widgets/font_selector.h"
#include "widgets/images.h"
#include "widgets/pixmap_combo.h"
#include "widgets/selectors.h"

#include <glib/gi18n-lib.h>

// Null until other code sets it; while it is null, the button that selects a picture does nothing.
// The result is empty when no picture was chosen.
std::optional<std::string> (*style_image_chooser)(GtkWindow *parent, const char *initial_uri);

namespace
{
// Of one editor; it ends with the editor's root widget.
struct StyleEditorState {
    // Kept for as long as the state, because handlers look up widgets by their id long after the
    // set-up.
    Ref<GtkBuilder> gui;
    // `style` is edited in place. `default_style` is only read here: it gives the colours, dash,
    // pattern and marker shape that are offered as the automatic ones.
    Ref<OvgStyle> style, default_style;
    // Weak, because the editor may outlive the object; push() then finds null and only the style
    // goes on changing.
    Weak<GObject> object; // which gets each change, or null
    // These three are null until first made, and are replaced by a new widget whenever their
    // colours change, so don't keep a copy of the pointers.
    GtkWidget *pattern_selector = nullptr, *gradient_selector = nullptr, *marker_selector = nullptr;
    OvComboColor *pattern_fore = nullptr, *pattern_back = nullptr, *gradient_start = nullptr, *gradient_end = nullptr;
    Timer preview_timer;
    // True from construction until ovg_style_editor() is done, and again for a moment in
    // show_shared_colors(). The colour handlers return at once while it is set, and push() sends
    // nothing.
    bool updating = true; // the widgets are being set up: nothing is a change

    GtkWidget *widget(const char *id) const { return layout_widget(gui.get(), id); }
};

using ColorSetter = void (*)(StyleEditorState *state, OvColor color, bool by_user, bool is_default);
using KindSetter = void (*)(StyleEditorState *state, int kind, bool is_automatic);
} // namespace

// The direction that was chosen last in any editor, for those that begin without one.
static int last_gradient_dir = OV_GRADIENT_N_TO_S;

// Called after the style has been changed, never before: the object gets the style as it stands
// now, all parts of it, not just the one that was edited.
static void push(const StyleEditorState *state)
{
    if (!state->updating && state->object)
        g_object_set(state->object.get(), "style", state->style.get(), nullptr);
}

// ---- Building blocks

static void attach(const StyleEditorState *state, const char *table, GtkWidget *widget, int column, int row,
                   int width = 1)
{
    // A widget made in code starts out hidden, so it has to be shown here. That matters most for
    // selectors that are remade while the dialog is already on the screen.
    gtk_widget_set_halign(widget, GTK_ALIGN_START);
    gtk_widget_show(widget);
    gtk_grid_attach(GTK_GRID(state->widget(table)), widget, column, row, width, 1);
}

// Makes the caption's mnemonic lead to the widget. A remade selector needs this anew, since the
// caption pointed to the one that was destroyed. A layout without that caption is accepted.
static void set_label(const StyleEditorState *state, const char *label, GtkWidget *widget)
{
    if (GtkWidget *caption = state->widget(label))
        gtk_label_set_mnemonic_widget(GTK_LABEL(caption), widget);
}

// The combo shows `color`, while `automatic` is what its "Automatic" entry stands for. The colour
// is set before the signal is connected, so it doesn't count as a choice.
static OvComboColor *add_color(StyleEditorState *state, const char *table, int column, int row, const char *label,
                               const char *group, OvColor color, OvColor automatic, ColorSetter set)
{
    GtkWidget *combo = ov_combo_color_new(nullptr, _("Automatic"), automatic, ov_color_group_fetch(group, nullptr));
    auto *colors = reinterpret_cast<OvComboColor *>(combo);
    ov_combo_color_set_instant_apply(colors, false);
    ov_combo_color_set_allow_alpha(colors, true);
    ov_combo_color_set_color(colors, color);
    attach(state, table, combo, column, row);
    set_label(state, label, combo);
    // One callback serves all colour combos, and its only user data is the state, so the setter of
    // each combo travels with the widget. That is why setters are plain functions or lambdas
    // without captures.
    g_object_set_data(G_OBJECT(combo), "set", reinterpret_cast<void *>(set));
    g_signal_connect(combo, "color_changed",
                     G_CALLBACK(+[](GObject *combo, OvColor color, gboolean, gboolean by_user, gboolean is_default,
                                    StyleEditorState *state) {
                         // show_shared_colors() sets colours that the style already has. Without
                         // this test the setters would run for them, and would overwrite the
                         // automatic flags and remake selectors in the middle of the update.
                         if (state->updating)
                             return;
                         reinterpret_cast<ColorSetter>(g_object_get_data(combo, "set"))(state, color, by_user,
                                                                                        is_default);
                         push(state);
                     }),
                     state);
    return colors;
}

// In the first row of a table. The automatic entry of a selector has the negative of the kind that it stands for.
static GtkWidget *add_selector(StyleEditorState *state, GtkWidget *selector, const char *table, int width,
                               const char *label, int kind, bool is_automatic, KindSetter set)
{
    auto *kinds = reinterpret_cast<OvComboPixmaps *>(selector);
    // With kind 3 and an automatic style, entry -3 is tried first; a selector without such an
    // entry falls back to 3. This comes before the signal is connected, so the first selection
    // isn't taken for a change.
    if (!is_automatic || !ov_combo_pixmaps_select_id(kinds, -kind))
        ov_combo_pixmaps_select_id(kinds, kind);
    attach(state, table, selector, 1, 0, width);
    set_label(state, label, selector);
    g_object_set_data(G_OBJECT(selector), "set", reinterpret_cast<void *>(set));
    g_signal_connect(selector, "changed", G_CALLBACK(+[](GObject *selector, int id, StyleEditorState *state) {
                         // Undoes the sign: id -3 gives kind 3 with is_automatic true, id 3 gives
                         // kind 3 with it false. The setter gets the real kind either way, so the
                         // style holds a usable value even when it is automatic.
                         reinterpret_cast<KindSetter>(g_object_get_data(selector, "set"))(state, std::abs(id), id < 0);
                         push(state);
                     }),
                     state);
    return selector;
}

// A widget of the layout that says how it is changed.
static void follow(StyleEditorState *state, const char *id, const char *signal,
                   void (*handler)(GtkWidget *, StyleEditorState *))
{
    // Connect only after the widget has its first value. These handlers don't look at `updating`
    // themselves, so an earlier connection would let the set-up write into the style.
    g_signal_connect(state->widget(id), signal, G_CALLBACK(handler), state);
}

// ---- Outline and line

template <OvgStyleLine OvgStyleFields::*line>
static void fill_line(StyleEditorState *state, const std::string &name)
{
    // The member is a template argument, not a parameter, because the lambdas below must become
    // plain function pointers and so can't capture which line they edit.
    const OvgStyleLine &current = state->style.get()->*line, &automatic = state->default_style.get()->*line;
    // The layout names both groups of widgets alike: "outline" leads to "outline_table" and
    // "outline_size_spin", "line" to "line_table" and "line_size_spin". Renaming an id in the
    // layout breaks this without a compile error.
    const std::string table = name + "_table", spin = name + "_size_spin";
    add_selector(state, ov_line_dash_selector(automatic.dash), table.c_str(), 2, (name + "_dash_label").c_str(),
                 current.dash, current.auto_dash, [](StyleEditorState *state, int kind, bool is_automatic) {
                     (state->style.get()->*line).dash = OvLineDashType(kind);
                     (state->style.get()->*line).auto_dash = is_automatic;
                 });
    add_color(state, table.c_str(), 1, 1, (name + "_color_label").c_str(), (name + "_color").c_str(), current.color,
              automatic.color, [](StyleEditorState *state, OvColor color, bool, bool is_default) {
                  (state->style.get()->*line).color = color;
                  (state->style.get()->*line).auto_color = is_default;
              });
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(state->widget(spin.c_str())), current.width);
    follow(state, spin.c_str(), "value_changed", [](GtkWidget *spin, StyleEditorState *state) {
        (state->style.get()->*line).width = float(gtk_spin_button_get_value(GTK_SPIN_BUTTON(spin)));
        push(state);
    });
}

// ---- Pattern fills

static void make_pattern_selector(StyleEditorState *state)
{
    // A selector draws its samples in the colours it was made with, so a change of colour means a
    // new widget in the same cell. This is called from handlers of other widgets, not from the
    // selector's own "changed", which would destroy it while it is still emitting.
    const OvgStyleFill &fill = state->style->fill;
    if (state->pattern_selector)
        gtk_widget_destroy(state->pattern_selector);
    state->pattern_selector = add_selector(
        state, ov_pattern_selector(fill.pattern.fore, fill.pattern.back, state->default_style->fill.pattern.pattern),
        "fill_pattern_table", 1, "fill_pattern_type_label",
        fill.type == OVG_FILL_STYLE_PATTERN ? fill.pattern.pattern : OV_PATTERN_SOLID, false,
        [](StyleEditorState *state, int kind, bool) { state->style->fill.pattern.pattern = OvPatternType(kind); });
}

// Serves both colours of a pattern: one argument names the colour, the other the flag that goes
// with it, and the two must match. The selector is remade last, because it reads the new colour
// from the style. The caller's handler does the push.
template <OvColor OvPattern::*color, bool OvgStyleFill::*automatic>
static void pattern_color_chosen(StyleEditorState *state, OvColor chosen, bool, bool is_default)
{
    OvgStyleFill &fill = state->style->fill;
    // The pattern page is hidden for other kinds of fill, and show_shared_colors() sets these
    // combos only under `updating`, so a choice should arrive here only for a pattern.
    g_return_if_fail(OVG_FILL_STYLE_PATTERN == fill.type);
    fill.pattern.*color = chosen;
    fill.*automatic = is_default;
    make_pattern_selector(state);
}

static void fill_pattern(StyleEditorState *state)
{
    const OvPattern &current = state->style->fill.pattern, &automatic = state->default_style->fill.pattern;
    // The combos are kept because show_shared_colors() has to set them when the kind of fill
    // changes.
    state->pattern_fore =
        add_color(state, "fill_pattern_table", 1, 1, "fill_pattern_foreground_label", "pattern_foreground",
                  current.fore, automatic.fore, pattern_color_chosen<&OvPattern::fore, &OvgStyleFill::auto_fore>);
    state->pattern_back =
        add_color(state, "fill_pattern_table", 1, 2, "fill_pattern_background_label", "pattern_background",
                  current.back, automatic.back, pattern_color_chosen<&OvPattern::back, &OvgStyleFill::auto_back>);
    make_pattern_selector(state);
}

// ---- Gradients

static void make_gradient_selector(StyleEditorState *state)
{
    // The samples run from `back` to `fore`, so the start colour is passed first, the other way
    // round than for patterns.
    const OvgStyleFill &fill = state->style->fill;
    if (state->gradient_selector)
        gtk_widget_destroy(state->gradient_selector);
    state->gradient_selector = add_selector(state, ov_gradient_selector(fill.pattern.back, fill.pattern.fore),
                                            "fill_gradient_table", 1, "fill_gradient_direction_label",
                                            fill.gradient_dir, false, [](StyleEditorState *state, int kind, bool) {
                                                state->style->fill.gradient_dir = OvGradientDirection(kind);
                                                // Remembered across editors: the next one that opens
                                                // on a fill that isn't a gradient begins with this
                                                // direction.
                                                last_gradient_dir = kind;
                                            });
}

// One colour with a brightness, or two colours.
static void show_gradient_kind(const StyleEditorState *state, bool one_color)
{
    // The end colour and the brightness exclude each other: with one colour the end is derived, so
    // its combo is hidden and the slider takes its place.
    gtk_widget_set_visible(state->widget("fill_gradient_brightness_box"), one_color);
    gtk_widget_set_visible(GTK_WIDGET(state->gradient_end), !one_color);
    gtk_widget_set_visible(state->widget("fill_gradient_end_label"), !one_color);
}

// Takes the brightness from the slider and lets the style work out the end colour from its start,
// then shows that colour in the end combo. The start colour must already be in the style, or the
// end would follow from the old one.
static void apply_brightness(StyleEditorState *state)
{
    const GtkRange *range = GTK_RANGE(state->widget("fill_gradient_brightness"));
    ovg_style_set_fill_brightness(state->style.get(), float(gtk_range_get_value(const_cast<GtkRange *>(range))));
    ov_combo_color_set_color(state->gradient_end, state->style->fill.pattern.fore);
}

static void gradient_type_changed(GtkWidget *combo, StyleEditorState *state)
{
    // Entry 0 means two colours, any other one colour; fill_gradient() selects by the same
    // numbers. Going back to two colours sets the brightness to -1 and leaves the derived end
    // colour in `fore`, where it can now be chosen freely.
    const bool one_color = gtk_combo_box_get_active(GTK_COMBO_BOX(combo)) != 0;
    if (one_color)
        apply_brightness(state);
    else
        state->style->fill.brightness = -1;
    show_gradient_kind(state, one_color);
    push(state);
}

static void fill_gradient(StyleEditorState *state)
{
    OvgStyleFill &fill = state->style->fill;
    const OvPattern &automatic = state->default_style->fill.pattern;
    // The style is changed here without a push, so the object learns of it only with the next real
    // change. A brightness left at, say, 40 would disagree with the page, which shows two colours
    // for any fill that isn't a gradient yet.
    if (fill.type != OVG_FILL_STYLE_GRADIENT) { // should it become one, it is as the page shows it
        fill.brightness = -1;
        fill.gradient_dir = OvGradientDirection(last_gradient_dir);
    }
    state->gradient_start =
        add_color(state, "fill_gradient_table", 1, 2, "fill_gradient_start_label", "gradient_start", fill.pattern.back,
                  automatic.back, [](StyleEditorState *state, OvColor color, bool, bool is_default) {
                      state->style->fill.pattern.back = color;
                      state->style->fill.auto_back = is_default;
                      // With one colour, a new start moves the end too. With two colours the
                      // brightness is negative and the end stays as it was chosen.
                      if (state->style->fill.type == OVG_FILL_STYLE_GRADIENT && state->style->fill.brightness >= 0)
                          apply_brightness(state);
                      make_gradient_selector(state);
                  });
    state->gradient_end =
        add_color(state, "fill_gradient_table", 3, 2, "fill_gradient_end_label", "gradient_end", fill.pattern.fore,
                  automatic.fore, [](StyleEditorState *state, OvColor color, bool by_user, bool is_default) {
                      state->style->fill.pattern.fore = color;
                      state->style->fill.auto_fore = is_default;
                      // A choice by the user remakes the selector at once. A colour set by
                      // apply_brightness() isn't one, and goes through the timer instead.
                      if (by_user)
                          make_gradient_selector(state);
                      else // many may follow while a brightness is being dragged
                          state->preview_timer = Timer(
                              100,
                              [](void *state) -> gboolean {
                                  // Reads the colours from the style when it runs, 100 ms later,
                                  // and so shows the latest ones, not those that started the
                                  // timer.
                                  make_gradient_selector(static_cast<StyleEditorState *>(state));
                                  return G_SOURCE_REMOVE;
                              },
                              state);
                  });
    make_gradient_selector(state);

    // As a number this is also the entry to select: 1 for one colour, 0 for two. For two colours
    // the slider keeps the layout's value, which is what apply_brightness() reads if the user
    // later switches to one colour.
    const bool one_color = fill.type == OVG_FILL_STYLE_GRADIENT && fill.brightness >= 0;
    gtk_combo_box_set_active(GTK_COMBO_BOX(state->widget("fill_gradient_type")), one_color);
    if (one_color)
        gtk_range_set_value(GTK_RANGE(state->widget("fill_gradient_brightness")), fill.brightness);
    show_gradient_kind(state, one_color);
    // Connected after both widgets have been set. Otherwise selecting the entry would already run
    // gradient_type_changed(), which could recompute the end colour before the slider holds the
    // stored brightness.
    follow(state, "fill_gradient_type", "changed", gradient_type_changed);
    follow(state, "fill_gradient_brightness", "value_changed", [](GtkWidget *, StyleEditorState *state) {
        apply_brightness(state);
        push(state);
    });
}

// ---- Images

static void show_image(const StyleEditorState *state)
{
    // Without a picture, the sample and the size label are both emptied. The size comes from the
    // style and not from the pixbuf, which may be a reduced copy.
    GdkPixbuf *image = state->style->fill.image.get();
    const Ref<GdkPixbuf> sample = image ? qdl_pixbuf_intelligent_scale(image, 100, 120) : Ref<GdkPixbuf>();
    gtk_image_set_from_pixbuf(GTK_IMAGE(state->widget("fill_image_sample")), sample.get());
    const std::string size =
        image ? text_printf(_("%d x %d"), state->style->fill.image_width, state->style->fill.image_height) : "";
    gtk_label_set_text(GTK_LABEL(state->widget("image-size-label")), size.c_str());
}

static void choose_image(GtkWidget *button, StyleEditorState *state)
{
    const OvgStyleFill &fill = state->style->fill;
    g_return_if_fail(OVG_FILL_STYLE_IMAGE == fill.type);
    if (!style_image_chooser)
        return;
    // The chooser works with URIs and the style with file names, so the name is converted on the
    // way in and back again on the way out. With no file stored, the chooser gets null as its
    // starting point.
    const std::optional<std::string> current =
        fill.image_file ? ov_filename_to_uri(fill.image_file->c_str()) : std::nullopt;
    const std::optional<std::string> uri =
        style_image_chooser(GTK_WINDOW(gtk_widget_get_toplevel(button)), current ? current->c_str() : nullptr);
    if (!uri)
        return;
    const std::optional<std::string> file = ov_filename_from_uri(uri->c_str());
    // Only URIs that name a local file can be used. For others the style keeps the picture it had,
    // and nothing is pushed.
    if (!file) {
        g_warning("Sorry -- cannot handle URIs here right now.");
        return;
    }
    // The picture goes into the style first, because show_image() reads the picture and its size
    // from there.
    ovg_style_set_fill_image_filename(state->style.get(), file->c_str());
    show_image(state);
    push(state);
}

static void fill_image(StyleEditorState *state)
{
    const OvgStyleFill &fill = state->style->fill;
    const bool is_image = fill.type == OVG_FILL_STYLE_IMAGE;
    // A fill of another kind shows entry 0, stretched. The entries of the combo must have the
    // order of OvgImageFit, as the index is cast to it below.
    gtk_combo_box_set_active(GTK_COMBO_BOX(state->widget("fill_image_fit")), is_image ? fill.image_fit : 0);
    if (is_image)
        show_image(state);
    follow(state, "fill_image_select_picture", "clicked", choose_image);
    follow(state, "fill_image_fit", "changed", [](GtkWidget *combo, StyleEditorState *state) {
        g_return_if_fail(OVG_FILL_STYLE_IMAGE == state->style->fill.type);
        // GTK gives -1 when no entry is active; that counts as 0, stretched.
        state->style->fill.image_fit = OvgImageFit(std::max(gtk_combo_box_get_active(GTK_COMBO_BOX(combo)), 0));
        push(state);
    });
}

// Patterns and gradients share two colours, which may have been changed on the other's page.
static void show_shared_colors(StyleEditorState *state)
{
    // For a gradient of one colour, the start may have been changed as the background on the
    // pattern page. Its end is therefore derived anew before either colour is shown.
    if (state->style->fill.type == OVG_FILL_STYLE_GRADIENT && state->style->fill.brightness >= 0)
        ovg_style_set_fill_brightness(state->style.get(), state->style->fill.brightness);
    const OvPattern &colors = state->style->fill.pattern;
    // The combos only catch up with the style here, so their handlers must stay quiet. Clearing
    // the flag afterwards is right only because this runs from a signal handler, when the set-up
    // is over; don't call it during set-up.
    state->updating = true;
    for (OvComboColor *combo : {state->pattern_fore, state->gradient_end})
        ov_combo_color_set_color(combo, colors.fore);
    for (OvComboColor *combo : {state->pattern_back, state->gradient_start})
        ov_combo_color_set_color(combo, colors.back);
    state->updating = false;
    // The muted handlers didn't remake the selectors, so both are made here with the colours as
    // they are now.
    make_pattern_selector(state);
    make_gradient_selector(state);
}

// A notebook is as high as the highest page that isn't hidden.
static void show_fill_page(const StyleEditorState *state, int type)
{
    auto *notebook = GTK_NOTEBOOK(state->widget("fill_notebook"));
    // The order matters: GTK won't switch to a hidden page, so the new one is shown first. The
    // others are hidden only after the switch, since hiding the current page would make the
    // notebook move to another by itself.
    gtk_widget_show(gtk_notebook_get_nth_page(notebook, type));
    gtk_notebook_set_current_page(notebook, type);
    for (int i = 0; i < gtk_notebook_get_n_pages(notebook); ++i)
        gtk_widget_set_visible(gtk_notebook_get_nth_page(notebook, i), i == type);
}

static void fill_type_changed(GtkWidget *combo, StyleEditorState *state)
{
    // One number is the combo's entry, the OvgFillKind and the notebook page: 0 none, 1 pattern, 2
    // gradient, 3 image. A new kind needs an entry and a page at the same position in the layout.
    const int type = std::max(gtk_combo_box_get_active(GTK_COMBO_BOX(combo)), 0);
    state->style->fill.type = OvgFillKind(type);
    // Needs the new kind in the style already, because it derives the end colour only for
    // gradients.
    show_shared_colors(state);
    show_fill_page(state, type);
    push(state);
}

// ---- Markers

static void make_marker_selector(StyleEditorState *state)
{
    // The samples have the style's current colours, while the automatic entry stands for the
    // default style's shape.
    const OvgStyleMarker &marker = state->style->marker;
    const OvMarker *look = marker.marker_object.get();
    if (state->marker_selector)
        gtk_widget_destroy(state->marker_selector);
    state->marker_selector =
        add_selector(state,
                     ov_marker_selector(ov_marker_get_outline_color(look), ov_marker_get_fill_color(look),
                                        ov_marker_get_shape(state->default_style->marker.marker_object.get())),
                     "marker_table", 1, "marker_shape_label", ov_marker_get_shape(look), marker.auto_shape,
                     [](StyleEditorState *state, int kind, bool is_automatic) {
                         // The marker is changed in place, which doesn't reach other styles, since
                         // no two share a marker object.
                         ov_marker_set_shape(state->style->marker.marker_object.get(), OvMarkerShape(kind));
                         state->style->marker.auto_shape = is_automatic;
                     });
}

static void fill_marker(StyleEditorState *state)
{
    const OvMarker *current = state->style->marker.marker_object.get();
    const OvMarker *automatic = state->default_style->marker.marker_object.get();
    add_color(state, "marker_table", 1, 1, "marker_fill_label", "pattern_foreground", ov_marker_get_fill_color(current),
              ov_marker_get_fill_color(automatic), [](StyleEditorState *state, OvColor color, bool, bool is_default) {
                  // Looked up again in the handler, because a lambda without captures can't use
                  // the variable of the same name outside. For the automatic entry the marker gets
                  // the default style's colour, whatever colour the combo reports.
                  const OvMarker *automatic = state->default_style->marker.marker_object.get();
                  ov_marker_set_fill_color(state->style->marker.marker_object.get(),
                                           is_default ? ov_marker_get_fill_color(automatic) : color);
                  state->style->marker.auto_fill = is_default;
                  make_marker_selector(state);
              });
    add_color(state, "marker_table", 1, 2, "marker_outline_label", "pattern_foreground",
              ov_marker_get_outline_color(current), ov_marker_get_outline_color(automatic),
              [](StyleEditorState *state, OvColor color, bool, bool is_default) {
                  const OvMarker *automatic = state->default_style->marker.marker_object.get();
                  ov_marker_set_outline_color(state->style->marker.marker_object.get(),
                                              is_default ? ov_marker_get_outline_color(automatic) : color);
                  state->style->marker.auto_outline = is_default;
                  make_marker_selector(state);
              });
    // Comes after the colour combos, but for later changes each of them remakes the selector
    // itself. Its first call finds no old selector to destroy.
    make_marker_selector(state);
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(state->widget("marker_size_spin")), ov_marker_get_size(current));
    follow(state, "marker_size_spin", "value_changed", [](GtkWidget *spin, StyleEditorState *state) {
        ov_marker_set_size(state->style->marker.marker_object.get(),
                           int(gtk_spin_button_get_value(GTK_SPIN_BUTTON(spin))));
        push(state);
    });
}

// ---- Fonts

static void font_changed(FontSelector *selector, const QdlStyle *, StyleEditorState *state)
{
    // A copy, so that the font in use stays untouched while the selector writes its choice.
    // ovg_style_set_font() then takes the copy over, so it must not be freed here.
    PangoFontDescription *desc = pango_font_description_copy(state->style->font.font->desc.get());
    font_selector_get_pango(selector, desc);
    ovg_style_set_font(state->style.get(), desc);
    push(state);
}

static void add_font_page(StyleEditorState *state, GtkWidget *notebook)
{
    GtkWidget *selector = font_selector_new();
    font_selector_set_from_pango(reinterpret_cast<FontSelector *>(selector), state->style->font.font->desc.get());
    g_signal_connect(selector, "font_changed", G_CALLBACK(font_changed), state);
    gtk_widget_show(selector);
    GtkWidget *page = gtk_box_new(GTK_ORIENTATION_VERTICAL, 5);
    gtk_container_set_border_width(GTK_CONTAINER(page), 12);
    gtk_box_pack_end(GTK_BOX(page), selector, true, true, 0);
    gtk_widget_show(page);
    gtk_notebook_prepend_page(GTK_NOTEBOOK(notebook), page, gtk_label_new(_("Font")));
    // The page may outlive the one that holds the state, or the other way round.
    g_signal_connect_object(state->widget("ovg_style_prefs"), "destroy", G_CALLBACK(+[](GtkWidget *selector) {
                                // font_changed() was connected with the bare state pointer, which
                                // is freed when the root is destroyed, so a surviving font page
                                // must stop calling it. If the selector goes first,
                                // g_signal_connect_object() drops this connection. It is made
                                // before the one that deletes the state, and so runs before it.
                                g_signal_handlers_disconnect_matched(selector, G_SIGNAL_MATCH_FUNC, 0, 0, nullptr,
                                                                     reinterpret_cast<void *>(font_changed), nullptr);
                            }),
                            selector, G_CONNECT_SWAPPED);
}

// ---- The whole

GtkWidget *ovg_style_editor(OvgStyle *style, OvgStyle *default_style, QdlCmdContext *cc, GtkWidget *optional_notebook,
                            GObject *object)
{
    // Both styles are shared, not copied: the caller sees the edits in `style`. With a notebook,
    // the pages are added to it and it is returned; without one, the caller gets the root widget
    // and places it itself, and there is no font page.
    g_return_val_if_fail(style != nullptr, nullptr);
    g_return_val_if_fail(default_style != nullptr, nullptr);
    Ref<GtkBuilder> gui = qdl_glade_xml_new(cc, "ovg-style-prefs.ui", nullptr, nullptr);
    // Without the layout nothing has been made yet, so there is nothing to free and the notebook
    // is unchanged.
    if (!gui)
        return nullptr;
    auto *state = new StyleEditorState;
    state->gui = gui;
    state->style = Ref<OvgStyle>::share(style);
    state->default_style = Ref<OvgStyle>::share(default_style);
    state->object = object;
    GtkWidget *root = state->widget("ovg_style_prefs");

    const struct {
        OvgStylePart part;
        const char *box;
        void (*fill)(StyleEditorState *state);
    } parts[] = {
        {OVG_STYLE_OUTLINE, "outline_box",
         [](StyleEditorState *state) { fill_line<&OvgStyleFields::outline>(state, "outline"); }},
        {OVG_STYLE_LINE, "line_box", [](StyleEditorState *state) { fill_line<&OvgStyleFields::line>(state, "line"); }},
        {OVG_STYLE_FILL, "fill_box",
         [](StyleEditorState *state) {
             // All combos and selectors must exist before the kind of fill is followed, because
             // fill_type_changed() uses those of the pattern and gradient pages together. The menu
             // is set before it is connected, for the usual reason.
             fill_pattern(state);
             fill_gradient(state);
             fill_image(state);
             const int type = state->style->fill.type;
             show_fill_page(state, type);
             gtk_combo_box_set_active(GTK_COMBO_BOX(state->widget("fill_type_menu")), type);
             follow(state, "fill_type_menu", "changed", fill_type_changed);
         }},
        {OVG_STYLE_MARKER, "marker_box", fill_marker},
    };
    for (const auto &[part, box, fill] : parts) {
        // A part that doesn't apply is hidden and never filled, so its widgets have no handlers
        // and its selectors stay null.
        const bool is_active = style->active_parts & part;
        gtk_widget_set_visible(state->widget(box), is_active);
        if (is_active)
            fill(state);
    }
    if (optional_notebook) {
        if (style->active_parts & OVG_STYLE_FONT)
            add_font_page(state, optional_notebook);
        // Prepended after the font page, so "Style" ends up in front of "Font".
        gtk_container_set_border_width(GTK_CONTAINER(root), 12);
        gtk_notebook_prepend_page(GTK_NOTEBOOK(optional_notebook), root, gtk_label_new(_("Style")));
    }
    g_signal_connect(root, "destroy", G_CALLBACK(+[](GtkWidget *, StyleEditorState *state) { delete state; }), state);
    // Last of all: from here on, changes reach the object.
    state->updating = false;
    return optional_notebook ? optional_notebook : root;
}

// Edits a duplicate of the object's style, so the object changes only through its "style"
// property. The two local references end with this function; the editor holds its own.
GtkWidget *ovg_styled_object_editor(OvgStyledObject *obj, QdlCmdContext *cc, GtkWidget *optional_notebook)
{
    g_return_val_if_fail(IS_OVG_STYLED_OBJECT(obj), nullptr);
    const Ref style(ovg_style_dup(obj->style.get())), default_style(ovg_styled_object_get_auto_style(obj));
    return ovg_style_editor(style.get(), default_style.get(), cc, optional_notebook, G_OBJECT(obj));
}

void ovg_style_handle_notebook(GtkWidget *notebook, unsigned *page)
{
    // The stored page is selected before the signal is connected, and later switches are written
    // back through `page`. The pointer is kept, not the value, so the variable must live at least
    // as long as the notebook.
    gtk_notebook_set_current_page(GTK_NOTEBOOK(notebook), int(*page));
    g_signal_connect(notebook, "switch_page",
                     G_CALLBACK(+[](GtkNotebook *, GtkWidget *, unsigned chosen, unsigned *page) { *page = chosen; }),
                     page);
}
