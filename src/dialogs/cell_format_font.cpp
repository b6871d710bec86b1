/*
 * Fills the font page of the cell format dialog and carries what is chosen there into the pending
 * result style. The underline list, the strikethrough button and the colour picker's preview
 * callback hand their choice to the font selector, which stands in the middle. cb_font_changed
 * takes what the selector reports as changed and copies it to the result. Elements in which the
 * selected cells differ are left unset when the page is filled, so that no single cell's value is
 * shown for them all.
 */
#include "dialogs/cell_format.h"

#include "base/text.h"
#include "widgets/text_combo.h"

#include <glib/gi18n-lib.h>

static const struct {
    const char *name;
    StyleUnderlineType type;
} underlines[] = {{N_("None"), UNDERLINE_NONE}, {N_("Single"), UNDERLINE_SINGLE}, {N_("Double"), UNDERLINE_DOUBLE}};

// The preview has all elements; only what was changed there counts.
static void cb_font_changed(FontSelector *, const QdlStyle *change, CellFormatState *state)
{
    // A change that arrives while enable_edit is off leaves the result as it is.
    if (!state->enable_edit)
        return;
    bool changed = false;
    for (const MStyleElementType element : {MSTYLE_FONT_NAME, MSTYLE_FONT_SIZE, MSTYLE_FONT_BOLD, MSTYLE_FONT_ITALIC,
                                            MSTYLE_FONT_UNDERLINE, MSTYLE_FONT_STRIKETHROUGH, MSTYLE_COLOR_FORE})
        if (mstyle_is_element_set(change, element)) {
            // The change is the source and the result the destination; elements that the change
            // does not set keep what the result had.
            mstyle_replace_element(change, state->result.get(), element);
            changed = true;
        }
    // One call covers however many elements were copied, and a change without any of these
    // elements causes none.
    if (changed)
        fmt_dialog_changed(state);
}

static gboolean underline_changed(OvComboText *, const char *text, CellFormatState *state)
{
    if (!state->enable_edit || !*text)
        return false;
    // Text that equals none of the translated names counts as no underline. Case does not matter:
    // "double" finds "Double".
    StyleUnderlineType type = UNDERLINE_NONE;
    for (const auto &underline : underlines)
        if (!qdl_utf8_collate_casefold(text, _(underline.name)))
            type = underline.type;
    font_selector_set_underline(state->font, type);
    return true;
}

static void strike_toggled(GtkToggleButton *button, CellFormatState *state)
{
    if (state->enable_edit)
        font_selector_set_strike(state->font, gtk_toggle_button_get_active(button));
}

static void cb_font_preview_color(OvComboColor *, OvColor color, gboolean, gboolean, gboolean is_default,
                                  CellFormatState *state)
{
    // With is_default the colour passed in is ignored and the automatic font colour is used.
    if (state->enable_edit)
        font_selector_set_color(state->font, is_default ? style_color_auto_font() : style_color_new_ov(color));
}

static void show_font(CellFormatState *state)
{
    const QdlStyle *style = state->style.get();
    if (!state->is_mixed(MSTYLE_FONT_NAME))
        font_selector_set_name(state->font, mstyle_get_font_name(style));
    // One call sets both bold and italic, so both must be common: with bold common but italic
    // mixed, neither is shown.
    if (!state->is_mixed(MSTYLE_FONT_BOLD) && !state->is_mixed(MSTYLE_FONT_ITALIC))
        font_selector_set_style(state->font, mstyle_get_font_bold(style), mstyle_get_font_italic(style));
    if (!state->is_mixed(MSTYLE_FONT_SIZE))
        font_selector_set_points(state->font, mstyle_get_font_size(style));
    // The selector gets a reference of its own here, just as it gets a new colour in
    // cb_font_preview_color.
    if (!state->is_mixed(MSTYLE_COLOR_FORE))
        font_selector_set_color(state->font, style_color_ref(mstyle_get_color(style, MSTYLE_COLOR_FORE)));
}

void fmt_dialog_init_font_page(CellFormatState *state)
{
    const QdlStyle *style = state->style.get();
    GtkWidget *selector = font_selector_new();
    state->font = reinterpret_cast<FontSelector *>(selector);
    GtkWidget *page = state->widget("font_box");
    gtk_box_pack_start(GTK_BOX(page), selector, true, true, 0);
    gtk_box_reorder_child(GTK_BOX(page), selector, 0);
    if (state->value)
        font_selector_set_value(state->font, state->value);
    show_font(state);
    // Connected after show_font, so that the first filling cannot reach cb_font_changed. The
    // underline and strikethrough set below come later, and for them the check of enable_edit
    // decides.
    g_signal_connect(selector, "font_changed", G_CALLBACK(cb_font_changed), state);

    auto *combo = reinterpret_cast<OvComboText *>(state->widget("underline_combo"));
    gtk_entry_set_width_chars(GTK_ENTRY(ov_combo_text_get_entry(combo)), 10);
    for (const auto &[name, type] : underlines) {
        ov_combo_text_add_item(combo, _(name));
        // The name is in the list by now, so a mixed or different underline skips just the
        // selection, not the item.
        if (state->is_mixed(MSTYLE_FONT_UNDERLINE) || mstyle_get_font_uline(style) != type)
            continue;
        ov_combo_text_set_text(combo, _(name), OV_COMBO_TEXT_FROM_TOP);
        font_selector_set_underline(state->font, type);
    }
    g_signal_connect(combo, "entry_changed", G_CALLBACK(underline_changed), state);

    GtkWidget *strike = state->widget("strikethrough_button");
    state->show_tick("strikethrough_button", MSTYLE_FONT_STRIKETHROUGH, mstyle_get_font_strike);
    // The button has to be ticked first, because its state is what the selector is given.
    font_selector_set_strike(state->font, state->is_active("strikethrough_button"));
    g_signal_connect(strike, "toggled", G_CALLBACK(strike_toggled), state);

    fmt_color_picker_new(state, {"fore_color_group", "font_color_hbox", "font_color_label", N_("Automatic"),
                                 N_("Foreground"), MSTYLE_COLOR_FORE, cb_font_preview_color});
}
