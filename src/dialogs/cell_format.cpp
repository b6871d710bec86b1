/*
 * Runs the dialog that formats the selected cells. The selection is first read into one common
 * style, with its borders and a mask of its shape; the pages are filled from that, while choices
 * collect in a separate result style. Until the pages are filled enable_edit is off, so that
 * signals from the filling do not count as edits. From then on the sensitivity of the Apply button
 * is the record of unapplied changes: apply() checks the pages, sends the result as a command and
 * starts a new, empty one.
 */
#include "dialogs/cell_format.h"

#include "canvas/canvas.h"
#include "core/command/cmd_format.h"
#include "core/sheet/cell.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/style/style_row.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"
#include "widgets/format_selector.h"
#include "widgets/pictures.h"
#include "widgets/screen_fit.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

static int last_page = PAGE_NUMBER; // that was looked at in any of these dialogs

// While enable_edit is off this does nothing; otherwise a dialog just opened could offer to apply
// changes that nobody made.
void fmt_dialog_changed(CellFormatState *state)
{
    if (state->enable_edit)
        gtk_widget_set_sensitive(state->widget("applybutton"), true);
}

// ---- What the pages share

void CellFormatState::show_tick(const char *id, MStyleElementType element, bool (*get)(const QdlStyle *))
{
    // A mixed element has no value that holds for the whole selection, so get() is not asked and
    // the box shows neither on nor off.
    if (is_mixed(element))
        toggle_show_none(GTK_TOGGLE_BUTTON(widget(id)));
    else
        set_active(id, get(style.get()));
}

void fmt_button_add_picture(GtkWidget *button)
{
    if (gtk_bin_get_child(GTK_BIN(button)))
        return;
    const int scale = gtk_widget_get_scale_factor(button);
    // The surface carries the scale: at 2, a pixbuf 48 pixels wide takes up 24 units. The image
    // holds a reference of its own, so this one may go at the end.
    const Owned<cairo_surface_t, cairo_surface_destroy> picture(gdk_cairo_surface_create_from_pixbuf(
        qdl_app_get_pixbuf(gtk_buildable_get_name(GTK_BUILDABLE(button)), scale), scale, nullptr));
    gtk_container_add(GTK_CONTAINER(button), gtk_image_new_from_surface(picture.get()));
}

// The pressed button stays pressed until another one is.
static void group_toggled(GtkToggleButton *button, ButtonGroup *group)
{
    const bool is_current = button == group->current;
    // Setting a button below runs this handler again, and this test ends that. With A current and
    // B pressed, B gets past it; A is then released, is no longer current, and returns here.
    if (gtk_toggle_button_get_active(button) == is_current)
        return;
    if (is_current) {
        gtk_toggle_button_set_active(button, true);
        return;
    }
    // `current` has to change before the old button is released: if it were still current, it
    // would press itself again.
    if (GtkToggleButton *before = std::exchange(group->current, button))
        gtk_toggle_button_set_active(before, false);
    group->current_index = GPOINTER_TO_INT(g_object_get_data(G_OBJECT(button), "index"));
    if (group->changed)
        group->changed(group->state);
}

// `buttons` must not be empty. If no index equals `selected`, none is pressed and current_index
// stays that of the first. The signals hold `group` by its address, so it must stay in place as
// long as they can fire.
void fmt_group_fill(ButtonGroup *group, std::span<const GroupButton> buttons, int selected)
{
    group->current_index = buttons.front().index;
    for (const auto &[id, index] : buttons) {
        GtkWidget *button = layout_widget(group->state->layout.get(), id);
        if (!button) {
            g_warning("CellFormat : Unexpected missing glade widget");
            continue;
        }
        fmt_button_add_picture(button);
        gtk_button_set_relief(GTK_BUTTON(button), GTK_RELIEF_NONE);
        // The index has to be there before set_active below, whose signal makes group_toggled read
        // it.
        g_object_set_data(G_OBJECT(button), "index", GINT_TO_POINTER(index));
        g_signal_connect(button, "toggled", G_CALLBACK(group_toggled), group);
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(button), index == selected);
    }
}

static OwnedColor automatic_color(const Sheet *sheet, MStyleElementType element)
{
    switch (element) {
    case MSTYLE_ELEMENT_UNSET:
    case MSTYLE_COLOR_PATTERN:
        return OwnedColor(sheet_style_get_auto_pattern_color(sheet));
    case MSTYLE_COLOR_BACK:
        return OwnedColor(style_color_auto_back());
    case MSTYLE_COLOR_FORE:
        return OwnedColor(style_color_auto_font());
    default:
        g_warning("Unhandled mstyle element!");
        return {};
    }
}

OvComboColor *fmt_color_picker_new(CellFormatState *state, const FormatColorPicker &picker)
{
    const OwnedColor automatic = automatic_color(state->sheet, picker.element);
    GtkWidget *widget = ov_combo_color_new(nullptr, _(picker.default_label),
                                           automatic ? style_color_as_ov(automatic.get()) : OV_COLOR_BLACK,
                                           ov_color_group_fetch(picker.group, state->wbcg->wb_view));
    auto *combo = reinterpret_cast<OvComboColor *>(widget);
    ov_combo_box_set_title(combo, _(picker.title));
    g_signal_connect(combo, "color_changed", G_CALLBACK(picker.changed), state);

    // MSTYLE_ELEMENT_UNSET names no colour in the style and must not be looked up. Such a picker,
    // a mixed colour and an automatic one all start at the default.
    const bool has_color = picker.element != MSTYLE_ELEMENT_UNSET && !state->is_mixed(picker.element);
    const StyleColor *color = has_color ? mstyle_get_color(state->style.get(), picker.element) : nullptr;
    if (color && !color->is_auto)
        ov_combo_color_set_color(combo, style_color_as_ov(color));
    else
        ov_combo_color_set_color_to_default(combo);
    gtk_box_pack_start(GTK_BOX(state->widget(picker.box)), widget, false, false, 0);
    gtk_label_set_mnemonic_widget(GTK_LABEL(state->widget(picker.label)), widget);
    return combo;
}

// ---- The selection

static void read_selection(CellFormatState *state)
{
    // Bit 1 tells that some range is wider than one column, bit 0 that some range is taller than
    // one row; a merged area selected by itself counts as one cell. B2:D2 gives 2 and so mask 4,
    // B2:D2 with F1:F4 gives 3 and mask 8, a single cell gives 0 and mask 1.
    int bits = 0;
    QdlStyle *style = nullptr;
    std::array<StyleBorder *, STYLE_BORDER_EDGE_MAX> borders = {};
    selection_foreach_range(state->sv, true, [&](SheetView *, const Range *range) {
        const std::vector<Range> merged = sheet_merge_get_overlap(state->sheet, range);
        if (merged.size() != 1 || !range_equal(&merged[0], range))
            bits |= (range_width(range) > 1) << 1 | (range_height(range) > 1);
        // The same style and borders go in again with each range, so they gather over the whole
        // selection; the state takes them over below.
        sheet_style_get_uniform(state->sheet, range, &style, borders.data());
        return true;
    });
    state->selection_mask = 1 << bits;
    state->style.reset(style);
    for (size_t i = 0; i < borders.size(); ++i)
        state->borders[i].reset(borders[i]);
}

// ---- Numbers

static void cb_number_format_changed(NumberFormatSelector *, const char *code, CellFormatState *state)
{
    if (!state->enable_edit || !code)
        return;
    mstyle_set_format_text(state->result.get(), code);
    fmt_dialog_changed(state);
}

static NumberFormatSelector *fmt_dialog_init_format_page(CellFormatState *state)
{
    GtkWidget *widget = number_format_selector_new();
    auto *selector = reinterpret_cast<NumberFormatSelector *>(widget);
    // The position has to be PAGE_NUMBER, as the notebook's own page numbers are used as PAGE_
    // values later.
    gtk_notebook_insert_page(GTK_NOTEBOOK(state->widget("notebook")), widget, gtk_label_new(_("Number")), PAGE_NUMBER);
    if (state->is_mixed(MSTYLE_FORMAT))
        number_format_selector_show_none(selector);
    else
        number_format_selector_set_style_format(selector, mstyle_get_format(state->style.get()));
    if (state->value)
        number_format_selector_set_value(selector, state->value);
    number_format_selector_set_date_conv(selector, workbook_date_conv(state->sheet->workbook));
    g_signal_connect(selector, "number_format_changed", G_CALLBACK(cb_number_format_changed), state);
    return selector;
}

// ---- Applying

// False when the person wants to mend the validation first.
static bool check_validation(CellFormatState *state)
{
    // Edits not yet taken in have to be rebuilt first, or `wrong` would speak of the criteria as
    // they were before.
    if (state->validation.has_unsaved_edits)
        validation_rebuild(state);
    if (!state->validation.wrong)
        return true;
    if (quadrel_dialog_question_yes_no(state->window(), _("The validation criteria are unusable. Disable validation?"),
                                       false)) {
        gtk_combo_box_set_active(GTK_COMBO_BOX(state->widget("validation_constraint_type")), VALIDATION_TYPE_ANY);
        return true;
    }
    field_complain(GTK_WIDGET(state->validation.wrong), state->validation.reason.c_str());
    return false;
}

// False when nothing was applied: all that was chosen is still there then.
static bool apply(CellFormatState *state)
{
    if (!font_selector_check(state->font) || !check_validation(state))
        return false;
    // Comes after the checks, since those take in pending validation edits. Returning true lets OK
    // close a dialog without changes.
    if (!gtk_widget_get_sensitive(state->widget("applybutton"))) // nothing is left to do
        return true;
    state->return_to_sheet();
    if (!state->protection.is_protected) // which frees the cells for the new format
        fmt_dialog_apply_protection(state);
    // The command is handed a reference of its own, so after a refusal `result` still holds the
    // choices for another try.
    if (refused(cmd_selection_format(state->wbcg, mstyle_ref(state->result.get()), fmt_dialog_borders(state).data(),
                                     nullptr)))
        return false;
    // Protection that is switched on has to come last: applied earlier, it could lock the cells
    // against the format command.
    fmt_dialog_apply_protection(state);
    // A later Apply then sends only what was chosen after this one.
    state->result.reset(mstyle_new());
    gtk_widget_set_sensitive(state->widget("applybutton"), false);
    return true;
}

// ---- The dialog

// Leads to the first thing in it that takes the focus.
static void give_focus(GtkWidget *widget)
{
    if (gtk_widget_get_can_focus(widget))
        gtk_widget_grab_focus(widget);
    else
        gtk_widget_child_focus(widget, GTK_DIR_TAB_FORWARD);
}

static void give_first_focus(CellFormatState *state, NumberFormatSelector *format, int page)
{
    switch (page) {
    case PAGE_NUMBER:
        number_format_selector_set_focus(format);
        break;
    case PAGE_ALIGNMENT:
        give_focus(state->widget("halign_left"));
        break;
    case PAGE_FONT:
        give_focus(GTK_WIDGET(state->font));
        break;
    case PAGE_BORDER:
        give_focus(state->widget("outline_border"));
        break;
    case PAGE_BACKGROUND:
        give_focus(state->widget("back_color_hbox"));
        break;
    case PAGE_PROTECTION:
        give_focus(state->widget("protection_locked"));
        break;
    }
}

static void fmt_dialog_impl(CellFormatState *state, int page)
{
    NumberFormatSelector *format = fmt_dialog_init_format_page(state);
    fmt_dialog_init_align_page(state);
    fmt_dialog_init_font_page(state);
    fmt_dialog_init_border_page(state);
    fmt_dialog_init_background_page(state);
    fmt_dialog_init_protection_page(state);
    fmt_dialog_init_validation_page(state);
    // Both are borrowed and serve only the filling of the pages. The cell can change while the
    // dialog is open, so handlers that run later find null here.
    state->sv = nullptr;
    state->value = nullptr;

    GtkWidget *notebook = state->widget("notebook");
    dialog_dress(notebook);
    if (screen_is_wide(notebook)) // there the height is what lacks
        gtk_notebook_set_tab_pos(GTK_NOTEBOOK(notebook), GTK_POS_LEFT);
    gtk_notebook_set_scrollable(GTK_NOTEBOOK(notebook), true);
    gtk_widget_show_all(notebook); // it turns to no page that is hidden
    gtk_notebook_set_current_page(GTK_NOTEBOOK(notebook), page == PAGE_SEEN_LAST ? last_page : page);
    constexpr auto switched = +[](GtkNotebook *, GtkWidget *, guint page, void *) { last_page = int(page); };
    // Connected after the first page is set, so opening at a page the caller asked for leaves
    // last_page as it was.
    state->page_switched = Connection(notebook, "switch-page", G_CALLBACK(switched), nullptr);

    quadrel_init_help_button(state->widget("helpbutton"), "sect-data-format");
    gtk_widget_set_sensitive(state->widget("applybutton"), false);
    constexpr auto apply_only = +[](CellFormatState *state) { apply(state); };
    constexpr auto apply_and_close = +[](CellFormatState *state) {
        if (apply(state))
            state->close();
    };
    g_signal_connect_swapped(state->widget("applybutton"), "clicked", G_CALLBACK(apply_only), state);
    g_signal_connect_swapped(state->widget("okbutton"), "clicked", G_CALLBACK(apply_and_close), state);
    g_signal_connect_swapped(state->widget("cancelbutton"), "clicked", G_CALLBACK(gtk_widget_destroy), state->dialog);

    // From here on, changes in the widgets count as edits; all the filling has to be done before.
    state->enable_edit = true;
    constexpr auto focus_moved = +[](GtkWindow *, GtkWidget *, CellFormatState *state) {
        if (state->validation.has_unsaved_edits)
            validation_rebuild(state);
    };
    state->focus_moved = Connection(state->dialog, "set-focus", G_CALLBACK(focus_moved), state);
    // Validation edits are taken in when the focus moves or on applying, so pending ones have to
    // be asked for besides the Apply button.
    dialog_guard(state->window(), [state] {
        return gtk_widget_get_sensitive(state->widget("applybutton")) || state->validation.has_unsaved_edits;
    });
    state->show();
    // The page is read back from the notebook, since `page` may be PAGE_SEEN_LAST, which has no
    // widgets to focus.
    give_first_focus(state, format, gtk_notebook_get_current_page(GTK_NOTEBOOK(notebook)));
}

void dialog_cell_format(WorkbookControlGUI *wbcg, int page)
{
    g_return_if_fail(wbcg != nullptr);
    // GtkBuilder looks classes up by name, so the canvas type has to be registered before
    // window_dialog_new loads the layout.
    g_type_ensure(ov_canvas_get_type()); // the layout has some
    auto *state = window_dialog_new<CellFormatState>(wbcg, {nullptr, "cell-format.ui", "CellFormat", nullptr});
    if (!state)
        return;
    state->sv = wb_control_cur_sheet_view(wbcg);
    state->ends_with(sv_sheet(state->sv));
    // Where there is no cell at the edit position, `value` is not set here, and the number page
    // passes one on only if it is not null.
    if (const Cell *cell = sheet_cell_get(state->sheet, state->sv->edit_pos.col, state->sv->edit_pos.row))
        state->value = cell->value;
    read_selection(state);
    fmt_dialog_impl(state, page);
}
