/*
 * Builds the combos of the toolbar, turns what is chosen in them into commands on the workbook,
 * and shows a cell's style in them and in the toggles beside them. toolbar_actions_new makes the
 * combos, connects the "activate" of each to a choose function or to take_back, and puts it into
 * an action group. A choice becomes a style or borders for the selection, a zoom or, for fonts and
 * text colour during editing, markup for letters. The way back is toolbar_show_style, which
 * brackets its changes with wbcg_ui_update_begin and wbcg_ui_update_end. Fields with input that
 * can't be used go back to the present value.
 */
#include "app/toolbar.h"

#include "app/format_menu.h"
#include "base/text.h"
#include "core/command/cmd_format.h"
#include "core/command/cmd_workbook.h"
#include "core/command/command.h"
#include "core/sheet/merge.h"
#include "core/style/border.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/style/style_font.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

// Makes an action of one of the combo classes' types.
template <class Action>
static Ref<Action> make(GType type, const char *name, const char *label, const char *tooltip, const char *icon)
{
    // The type must be that of Action, as static_cast checks nothing. The icon may be null, as it
    // is for the fonts and the zoom. The null at the end closes the list of properties.
    return Ref(static_cast<Action *>(g_object_new(type, "name", name, "label", label, "tooltip", tooltip, "icon-name",
                                                  icon, "always-show-image", true, nullptr)));
}

// ---- Undo and redo

static void take_back(GtkAction *action, WorkbookControlGUI *wbcg)
{
    // Undo and Redo share this handler, so the action's name tells which of the two lists is
    // meant.
    const bool is_undo = strcmp(gtk_action_get_name(action), "Undo") == 0;
    // The row picked in the drop-down list carries its command as key; workbook_find_command turns
    // that into a number of steps.
    auto *chosen =
        static_cast<const QdlCommand *>(ov_action_combo_stack_selection(static_cast<OvActionComboStack *>(action)));
    Workbook *wb = wb_control_workbook(wbcg);
    // A reference, not a copy: each step changes the workbook's list, and the loop has to see its
    // new front.
    const CommandList &list = is_undo ? wb->undo_commands : wb->redo_commands;
    // The steps are taken one by one from the front, as a later command can only be taken back on
    // top of the state the earlier ones left. With n at 3 the first three commands go, or fewer if
    // the list runs empty.
    for (int n = workbook_find_command(wb, is_undo, chosen); n > 0 && !list.empty(); --n) {
        // Holding the command keeps its address from being used again, so that the comparison
        // after the step can't mistake a new command for this one.
        const std::shared_ptr<QdlCommand> next = list.front();
        is_undo ? command_undo(wbcg) : command_redo(wbcg);
        if (!list.empty() && list.front() == next)
            return; // refused, and those before it with it
    }
}

// What can be undone can be repeated, and only then has Repeat its key.
static void follow_undo(GtkAction *undo, GParamSpec *, GtkAction *repeat)
{
    // Runs as a "notify::sensitive" handler of Undo, and once by hand from toolbar_actions_new to
    // set the first state.
    const bool sensitive = gtk_action_get_sensitive(undo);
    // GTK counts how often an accelerator is connected, so connecting and disconnecting must
    // alternate. Without this return, a second notification with the same state would upset the
    // count, and the key would stay when it should go.
    if (gtk_action_get_sensitive(repeat) == sensitive)
        return;
    // The accelerator changes together with the sensitivity, since the comparison above takes the
    // one as the sign of the other.
    sensitive ? gtk_action_connect_accelerator(repeat) : gtk_action_disconnect_accelerator(repeat);
    gtk_action_set_sensitive(repeat, sensitive);
}

// ---- Fonts and colours. While a cell is edited they are those of its marked letters.

static void format_selection(WorkbookControlGUI *wbcg, QdlStyle *style, const char *command_name)
{
    (void)cmd_selection_format(wbcg, style, nullptr, command_name);
}

// Text colour has two targets: the marked letters while a cell is edited, else the style of the
// whole selection.
static void choose_font_color(GtkAction *action, WorkbookControlGUI *wbcg)
{
    // While the window updates its own controls, a change in the combo is no choice of the user
    // and must not become a command.
    if (wbcg->updating_ui)
        return;
    bool is_default;
    const OvColor color = ov_action_combo_color_get_color(static_cast<OvActionComboColor *>(action), &is_default);
    // Pango has no automatic colour for letters, so markup gets plain black in its place. A cell's
    // style below can keep the automatic colour as such.
    if (wbcg_is_editing(wbcg))
        return wbcg_edit_add_markup(wbcg, ov_color_to_pango(is_default ? OV_COLOR_BLACK : color, true));
    QdlStyle *style = mstyle_new();
    mstyle_set_color(style, MSTYLE_COLOR_FORE, is_default ? style_color_auto_font() : style_color_new_ov(color));
    format_selection(wbcg, style, _("Set Foreground Color"));
}

// Unlike the text colour this has no branch for editing: a background belongs to cells, so it goes
// to the selection even then.
static void choose_background(GtkAction *action, WorkbookControlGUI *wbcg)
{
    if (wbcg->updating_ui)
        return;
    bool is_default;
    const OvColor color = ov_action_combo_color_get_color(static_cast<OvActionComboColor *>(action), &is_default);
    QdlStyle *style = mstyle_new();
    // Clear Background sets pattern 0 and leaves the back colour out of the style. A chosen colour
    // comes with pattern 1, else a cell that had pattern 0 would get the colour without the
    // pattern to go with it.
    mstyle_set_pattern(style, is_default ? 0 : 1);
    if (!is_default)
        mstyle_set_color(style, MSTYLE_COLOR_BACK, style_color_new_ov(color));
    format_selection(wbcg, style, _("Set Background Color"));
}

// Runs when one of the two colour combos opens its dialog for mixing a colour.
static void mixing_colors(GtkAction *, GtkWidget *dialog, WorkbookControlGUI *wbcg)
{
    // The dialog counts as the window's guru while it is open. Its "destroy" undoes that, with the
    // arguments swapped so that wbcg_edit_detach_guru gets the window's control and not the
    // dialog.
    wbcg_edit_attach_guru(wbcg, dialog);
    wbcg_set_transient(wbcg, GTK_WINDOW(dialog));
    g_signal_connect_object(dialog, "destroy", G_CALLBACK(wbcg_edit_detach_guru), wbcg, G_CONNECT_SWAPPED);
}

// Takes the name as typed, without asking whether there is such a font.
static void choose_font_name(GtkAction *action, WorkbookControlGUI *wbcg)
{
    const char *name = ov_action_combo_text_get_entry(static_cast<OvActionComboText *>(action));
    // Only blanks in front are dropped; those behind the name stay part of it.
    while (g_ascii_isspace(*name))
        ++name;
    // An empty field is no font. Feedback without a style makes toolbar_show_style fall back to
    // the current format, which brings the cell's font name back into the field.
    if (!*name)
        return wb_control_style_feedback(wbcg, nullptr);
    if (wbcg_is_editing(wbcg))
        return wbcg_edit_add_markup(wbcg, pango_attr_family_new(name));
    QdlStyle *style = mstyle_new();
    mstyle_set_font_name(style, name);
    format_selection(wbcg, style, text_printf(_("Font Name %s"), name).c_str());
}

static void choose_font_size(GtkAction *action, WorkbookControlGUI *wbcg)
{
    // The entry is free text, so it may hold sizes that aren't in the list, or no number.
    const char *text = ov_action_combo_text_get_entry(static_cast<OvActionComboText *>(action));
    char *end;
    errno = 0;
    // Sizes are rounded to twentieths of a point: 10.52 gives floor(210.4 + 0.5) / 20 = 10.5, and
    // 10.53 gives floor(210.6 + 0.5) / 20 = 10.55. Text behind the number is ignored, so "12pt" is
    // 12.
    const double typed = strtod(text, &end), size = std::floor(typed * 20 + 0.5) / 20;
    // The limits hold for the rounded size, so 0.98 still passes as 1. The comparison is written
    // as a negated range because a NaN fails every comparison and is turned away that way.
    if (end == text || errno == ERANGE || !(size >= 1 && size <= 400)) // also what isn't a number at all
        return wb_control_style_feedback(wbcg, nullptr);
    // Pango counts sizes in units of 1/1024 point, so 10.5 becomes 10752.
    if (wbcg_is_editing(wbcg))
        return wbcg_edit_add_markup(wbcg, pango_attr_size_new(int(size * PANGO_SCALE)));
    QdlStyle *style = mstyle_new();
    mstyle_set_font_size(style, size);
    format_selection(wbcg, style, text_printf(_("Font Size %g"), size).c_str());
}

// ---- Zoom

static void choose_zoom(GtkAction *action, WorkbookControlGUI *wbcg)
{
    // The zoom belongs to the sheet and not to the selection, so without a sheet there is nothing
    // to do.
    Sheet *sheet = wbcg_cur_sheet(wbcg);
    if (!sheet || wbcg->updating_ui)
        return;
    const char *text = ov_action_combo_text_get_entry(static_cast<OvActionComboText *>(action));
    char *end;
    errno = 0;
    // strtol stops at the first character that isn't a digit, so "150%" and "150" both give 150,
    // which becomes the factor 1.5.
    const long percentage = strtol(text, &end, 10);
    // The last condition turns away numbers that fit a long but not an int. Whatever fails here
    // leaves the zoom alone, and the feedback below puts the old value back into the field.
    if (end != text && errno != ERANGE && percentage == int(percentage))
        (void)cmd_zoom(wbcg, {sheet}, percentage / 100.0);
    wb_control_zoom_feedback(wbcg); // the field shows what came of it
}

// ---- Borders and alignments

namespace
{
// What the selection gets around it and inside; what has no line stays as it is.
struct BorderPreset {
    // The label is only marked for translation here, as the table is constant. `inside` stands for
    // the horizontal and the vertical lines between the cells alike.
    const char *label, *icon;
    struct {
        StyleBorderType top, bottom, left, right, inside;
    } lines;
};
} // namespace

// STAYS is the border type for no line, used here as the sign that an edge isn't touched. The
// empty braces of Clear Borders give zeros, so this value has to be 0 for them to read as STAYS
// everywhere.
static constexpr StyleBorderType STAYS = STYLE_BORDER_NONE, THIN = STYLE_BORDER_THIN, DOUBLE = STYLE_BORDER_DOUBLE,
                                 THICK = STYLE_BORDER_THICK;
// A preset's position is also its id: border_elements hands it out and choose_borders uses it as
// index. Moving a row is therefore fine as long as both go on reading this one table.
static constexpr BorderPreset border_presets[] = {
    {N_("Left"), "quadrel-border-left-symbolic", {STAYS, STAYS, THIN, STAYS, STAYS}},
    {N_("Clear Borders"), "quadrel-border-none-symbolic", {}}, // without any line, all go
    {N_("Right"), "quadrel-border-right-symbolic", {STAYS, STAYS, STAYS, THIN, STAYS}},
    {N_("All Borders"), "quadrel-border-all-symbolic", {THIN, THIN, THIN, THIN, THIN}},
    {N_("Outside Borders"), "quadrel-border-outside-symbolic", {THIN, THIN, THIN, THIN, STAYS}},
    {N_("Thick Outside Borders"), "quadrel-border-thick-outside-symbolic", {THICK, THICK, THICK, THICK, STAYS}},
    {N_("Bottom"), "quadrel-border-bottom-symbolic", {STAYS, THIN, STAYS, STAYS, STAYS}},
    {N_("Double Bottom"), "quadrel-border-double-bottom-symbolic", {STAYS, DOUBLE, STAYS, STAYS, STAYS}},
    {N_("Thick Bottom"), "quadrel-border-thick-bottom-symbolic", {STAYS, THICK, STAYS, STAYS, STAYS}},
    {N_("Top and Bottom"), "quadrel-border-top-bottom-symbolic", {THIN, THIN, STAYS, STAYS, STAYS}},
    {N_("Top and Double Bottom"), "quadrel-border-top-double-bottom-symbolic", {THIN, DOUBLE, STAYS, STAYS, STAYS}},
    {N_("Top and Thick Bottom"), "quadrel-border-top-thick-bottom-symbolic", {THIN, THICK, STAYS, STAYS, STAYS}},
};

static void choose_borders(GtkAction *action, WorkbookControlGUI *wbcg)
{
    // The id is the index into border_presets that border_elements gave this picture.
    const int chosen = ov_action_combo_pixmaps_get_selected(static_cast<OvActionComboPixmaps *>(action));
    g_return_if_fail(chosen >= 0 && chosen < int(std::size(border_presets)));
    const auto &[top, bottom, left, right, inside] = border_presets[chosen].lines;
    // Starts with no line at any edge, and the preset then fills in six of them. The diagonals
    // have no field in a preset and so stay empty.
    StyleBorderType lines[STYLE_BORDER_EDGE_MAX] = {}; // diagonals are only ever taken away
    lines[STYLE_BORDER_TOP] = top;
    lines[STYLE_BORDER_BOTTOM] = bottom;
    lines[STYLE_BORDER_LEFT] = left;
    lines[STYLE_BORDER_RIGHT] = right;
    lines[STYLE_BORDER_HORIZ] = lines[STYLE_BORDER_VERT] = inside;
    // No line at all can't mean that everything stays, as the choice would then do nothing. It
    // means that all borders go.
    const bool clears = std::ranges::all_of(lines, [](StyleBorderType line) { return line == STAYS; });
    StyleBorder *borders[STYLE_BORDER_EDGE_MAX] = {};
    // A null entry leaves that edge of the cells as it is. For "Top and Double Bottom" only the
    // top (thin) and the bottom (double) get a border, and the others stay null. For "Clear
    // Borders" every place gets the border without a line, diagonals included.
    for (int place = 0; place < STYLE_BORDER_EDGE_MAX; ++place)
        if (clears)
            borders[place] = style_border_ref(style_border_none());
        else if (lines[place] != STAYS)
            borders[place] = style_border_fetch(lines[place], sheet_style_get_auto_pattern_color(wbcg_cur_sheet(wbcg)),
                                                style_border_get_orientation(StyleBorderLocation(place)));
    (void)cmd_selection_format(wbcg, nullptr, borders, _("Set Borders"));
}

// Turns the presets into rows for the combo, whose ids are their positions in the table.
static std::vector<OvActionComboPixmapsElement> border_elements()
{
    std::vector<OvActionComboPixmapsElement> elements;
    // The size is read before the element is added, so the ids run from 0 upwards and match the
    // indices.
    for (const BorderPreset &preset : border_presets)
        elements.push_back({preset.label, preset.icon, int(elements.size())});
    return elements;
}

static void choose_halign(GtkAction *action, WorkbookControlGUI *wbcg)
{
    // The ids in halign_elements are the alignment flags themselves, so the chosen id needs no
    // table to become one.
    wbcg_set_selection_halign(
        wbcg, StyleHAlignFlags(ov_action_combo_pixmaps_get_selected(static_cast<OvActionComboPixmaps *>(action))));
}

static void choose_valign(GtkAction *action, WorkbookControlGUI *wbcg)
{
    // As for the horizontal alignment, the id is the flag.
    wbcg_set_selection_valign(
        wbcg, StyleVAlignFlags(ov_action_combo_pixmaps_get_selected(static_cast<OvActionComboPixmaps *>(action))));
}

// The ids are enum values and not positions, so the rows can be reordered freely.
// toolbar_show_style relies on this too when it selects the row by the style's alignment.
static const std::vector<OvActionComboPixmapsElement> halign_elements = {
    {N_("Align left"), "format-justify-left-symbolic", HALIGN_LEFT},
    {N_("Center horizontally"), "format-justify-center-symbolic", HALIGN_CENTER},
    {N_("Align right"), "format-justify-right-symbolic", HALIGN_RIGHT},
    {N_("Fill Horizontally"), "quadrel-align-fill-symbolic", HALIGN_FILL},
    {N_("Justify Horizontally"), "format-justify-fill-symbolic", HALIGN_JUSTIFY},
    {N_("Center horizontally across the selection"), "quadrel-align-across-symbolic", HALIGN_CENTER_ACROSS_SELECTION},
    {N_("Align numbers right, and text left"), "quadrel-align-general-symbolic", HALIGN_GENERAL},
};
// Ids are enum values here as well, for choose_valign and toolbar_show_style.
static const std::vector<OvActionComboPixmapsElement> valign_elements = {
    {N_("Align Top"), "quadrel-align-top-symbolic", VALIGN_TOP},
    {N_("Center Vertically"), "quadrel-align-middle-symbolic", VALIGN_CENTER},
    {N_("Align Bottom"), "quadrel-align-bottom-symbolic", VALIGN_BOTTOM},
};

// ---- Making them

// The same list in all windows: it is long.
static GtkListStore *font_names()
{
    // Filled on the first call and kept until the program ends; later calls return the same store.
    // A font that is installed meanwhile doesn't appear in it.
    static GtkListStore *const names = [] {
        GtkListStore *made = gtk_list_store_new(1, G_TYPE_STRING);
        // An empty name is left out, since choose_font_name would take it for no choice. Position
        // -1 appends, which keeps the order of the families.
        for (const std::string &family : quadrel_font_families())
            if (!family.empty())
                gtk_list_store_insert_with_values(made, nullptr, -1, 0, family.c_str(), -1);
        return made;
    }();
    return names;
}

static void label(GtkAction *action, const char *text)
{
    // For the colour and picture combos, which get their name and icon when they are made but no
    // label. One text serves as label and as tooltip.
    g_object_set(action, "label", text, "tooltip", text, "always-show-image", true, nullptr);
}

// The groups must already hold the other actions, "Repeat" above all, as it is tied to Undo here.
// The result keeps plain pointers to two of the groups and so must not be used after they are
// gone.
std::unique_ptr<ToolbarActions> toolbar_actions_new(WorkbookControlGUI *wbcg,
                                                    GtkActionGroup *const groups[ACTION_GROUPS])
{
    auto made = std::make_unique<ToolbarActions>();
    made->actions = groups[ACTIONS_ORDINARY];
    made->font_actions = groups[ACTIONS_FONT];
    // Connects the handler and adds the action to its group, which decides when it can be chosen.
    // The connection is bound to wbcg, so it ends with it. Without an accelerator given the action
    // has no key of its own.
    const auto add = [&](GtkAction *action, ActionGroup group, void (*chosen)(GtkAction *, WorkbookControlGUI *),
                         const char *accelerator = nullptr) {
        g_signal_connect_object(action, "activate", G_CALLBACK(chosen), wbcg, GConnectFlags(0));
        gtk_action_group_add_action_with_accel(groups[group], action, accelerator);
    };

    const GType stack = ov_action_combo_stack_get_type(), text = ov_action_combo_text_get_type();
    made->undo = make<OvActionComboStack>(stack, "Undo", _("_Undo"), _("Undo the last action"), "edit-undo-symbolic");
    made->redo = make<OvActionComboStack>(stack, "Redo", _("_Redo"), _("Redo the undone action"), "edit-redo-symbolic");
    GtkAction *repeat = gtk_action_group_get_action(groups[ACTIONS_PERMANENT], "Repeat");
    // The connection is bound to the Repeat action, so Undo never calls for one that no longer
    // exists.
    g_signal_connect_object(made->undo.get(), "notify::sensitive", G_CALLBACK(follow_undo), repeat, GConnectFlags(0));
    // A notification comes only with a change, so the first state has to be copied by hand.
    follow_undo(made->undo.get(), nullptr, repeat);
    add(made->undo.get(), ACTIONS_OBJECT, take_back, "<control>z");
    add(made->redo.get(), ACTIONS_OBJECT, take_back, "<control>y");

    // The combo shows this colour for its "Automatic" entry; the reference taken here is given
    // back at the end of the function.
    const OwnedColor automatic(style_color_auto_font());
    made->fore_color = Ref(ov_action_combo_color_new("ColorFore", "quadrel-font-color-symbolic", _("Automatic"),
                                                     style_color_as_ov(automatic.get()), nullptr));
    label(made->fore_color.get(), _("Foreground"));
    add(made->fore_color.get(), ACTIONS_FONT, choose_font_color);
    made->back_color =
        Ref(ov_action_combo_color_new("ColorBack", "quadrel-fill-color-symbolic", _("Clear Background"), 0, nullptr));
    label(made->back_color.get(), _("Background"));
    add(made->back_color.get(), ACTIONS_ORDINARY, choose_background);
    // Both colour combos open their dialog for other colours in the same way.
    for (const auto &color : {made->fore_color, made->back_color})
        g_signal_connect_object(color.get(), "display-custom-dialog", G_CALLBACK(mixing_colors), wbcg,
                                GConnectFlags(0));

    made->font_name = make<OvActionComboText>(text, "FontName", _("Font"), _("Font"), nullptr);
    ov_action_combo_text_set_items(made->font_name.get(), font_names());
    ov_action_combo_text_set_width(made->font_name.get(), "Liberation Serif");
    add(made->font_name.get(), ACTIONS_FONT, choose_font_name);
    made->font_size = make<OvActionComboText>(text, "FontSize", _("Font Size"), _("Font Size"), nullptr);
    // The table of sizes ends with a 0.
    for (const int *size = quadrel_point_sizes; *size; ++size)
        ov_action_combo_text_add_item(made->font_size.get(), std::to_string(*size).c_str());
    // A sample as wide as the largest size that choose_font_size takes, 400.
    ov_action_combo_text_set_width(made->font_size.get(), "888");
    add(made->font_size.get(), ACTIONS_FONT, choose_font_size);

    made->zoom = make<OvActionComboText>(text, "Zoom", _("_Zoom"), _("Zoom"), nullptr);
    // Only suggestions: choose_zoom also takes other whole numbers typed into the field.
    for (const char *zoom : {"200%", "150%", "100%", "75%", "50%", "25%"})
        ov_action_combo_text_add_item(made->zoom.get(), zoom);
    ov_action_combo_text_set_width(made->zoom.get(), "10000%");
    add(made->zoom.get(), ACTIONS_ORDINARY, choose_zoom);

    made->borders = Ref(ov_action_combo_pixmaps_new("BorderSelector", border_elements(), 3));
    label(made->borders.get(), _("Borders"));
    add(made->borders.get(), ACTIONS_ORDINARY, choose_borders);
    made->halign = Ref(ov_action_combo_pixmaps_new("HAlignmentSelector", halign_elements, 3));
    label(made->halign.get(), _("Horzontal Alignment"));
    add(made->halign.get(), ACTIONS_ORDINARY, choose_halign);
    made->valign = Ref(ov_action_combo_pixmaps_new("VAlignmentSelector", valign_elements, 1));
    label(made->valign.get(), _("Vertical Alignment"));
    add(made->valign.get(), ACTIONS_ORDINARY, choose_valign);
    return made;
}

// ---- Showing a style

void toolbar_show_style(WorkbookControlGUI *wbcg, const ToolbarActions &toolbar, const QdlStyle *style)
{
    const WorkbookView *wbv = wb_control_view(wbcg);
    g_return_if_fail(wbv != nullptr);
    // Callers that know of no particular change pass null and get the whole format of the current
    // cell.
    if (!style)
        style = wbv->current_format.get();
    // From here on the window is in an update until wbcg_ui_update_end, so nothing in between may
    // return early. If the update can't begin, the controls stay as they are.
    if (!style || !wbcg_ui_update_begin(wbcg))
        return;
    // The name must be that of a toggle in the given group, as the result of the lookup is used
    // unchecked.
    const auto toggle = [](GtkActionGroup *group, const char *name, bool active) {
        gtk_toggle_action_set_active(GTK_TOGGLE_ACTION(gtk_action_group_get_action(group, name)), active);
    };
    // Only elements that are set in the style are shown. A style that holds nothing but a new
    // size, say, leaves the toggles for bold and the rest untouched.
    if (mstyle_is_element_set(style, MSTYLE_FONT_BOLD))
        toggle(toolbar.font_actions, "FontBold", mstyle_get_font_bold(style));
    if (mstyle_is_element_set(style, MSTYLE_FONT_ITALIC))
        toggle(toolbar.font_actions, "FontItalic", mstyle_get_font_italic(style));
    // One value drives two toggles, so at most one of them is on. Any other kind of underline
    // turns both off.
    if (mstyle_is_element_set(style, MSTYLE_FONT_UNDERLINE)) {
        toggle(toolbar.font_actions, "FontUnderline", mstyle_get_font_uline(style) == UNDERLINE_SINGLE);
        toggle(toolbar.font_actions, "FontDoubleUnderline", mstyle_get_font_uline(style) == UNDERLINE_DOUBLE);
    }
    if (mstyle_is_element_set(style, MSTYLE_FONT_STRIKETHROUGH))
        toggle(toolbar.font_actions, "FontStrikeThrough", mstyle_get_font_strike(style));
    // The toggles cover four of the alignments, and the others, such as fill or general, turn them
    // all off. The list in the combo has those too.
    if (mstyle_is_element_set(style, MSTYLE_ALIGN_H)) {
        const StyleHAlignFlags align = mstyle_get_align_h(style);
        toggle(toolbar.actions, "AlignLeft", align == HALIGN_LEFT);
        toggle(toolbar.actions, "AlignCenter", align == HALIGN_CENTER);
        toggle(toolbar.actions, "AlignRight", align == HALIGN_RIGHT);
        toggle(toolbar.actions, "CenterAcrossSelection", align == HALIGN_CENTER_ACROSS_SELECTION);
        // There may be no sheet view, and then the cell counts as not merged.
        const SheetView *sv = wb_control_cur_sheet_view(wbcg);
        // Merging isn't part of the style, so it is looked up at the cursor's cell. For a centred
        // merged cell this toggle and AlignCenter are both on.
        toggle(toolbar.actions, "MergeAndCenter",
               align == HALIGN_CENTER && sv && sheet_merge_contains_pos(sv->sheet, &sv->edit_pos));
        ov_action_combo_pixmaps_select_id(toolbar.halign.get(), align);
    }
    // An alignment other than these three turns all three toggles off.
    if (mstyle_is_element_set(style, MSTYLE_ALIGN_V)) {
        const StyleVAlignFlags align = mstyle_get_align_v(style);
        toggle(toolbar.actions, "AlignTop", align == VALIGN_TOP);
        toggle(toolbar.actions, "AlignVCenter", align == VALIGN_CENTER);
        toggle(toolbar.actions, "AlignBottom", align == VALIGN_BOTTOM);
        ov_action_combo_pixmaps_select_id(toolbar.valign.get(), align);
    }
    // "%g" writes no needless zeros: 12 and not 12.000000, but 10.5 where there is a fraction.
    if (mstyle_is_element_set(style, MSTYLE_FONT_SIZE))
        ov_action_combo_text_set_entry(toolbar.font_size.get(), text_printf("%g", mstyle_get_font_size(style)).c_str(),
                                       OV_COMBO_TEXT_FROM_TOP);
    if (mstyle_is_element_set(style, MSTYLE_FONT_NAME))
        ov_action_combo_text_set_entry(toolbar.font_name.get(), mstyle_get_font_name(style), OV_COMBO_TEXT_FROM_TOP);
    // Ends the update begun above; without it the colour and zoom handlers could go on taking
    // choices for updates.
    wbcg_ui_update_end(wbcg);
}
