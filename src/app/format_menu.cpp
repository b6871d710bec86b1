/*
 * Changes how the selection looks: fonts, alignment, number formats, borders, indentation, merged
 * cells, and the size and visibility of columns and rows. A handler usually builds a style holding
 * only what is to change and passes it to a command for the whole selection; what to change is
 * often decided from the style at the cursor. Toggle buttons also fire when the window sets them
 * to match the current cell, so their handlers must do nothing while updating_ui is set. The
 * actions for decimals first turn the format into one that spells out what is seen, then change
 * that.
 */
#include "app/format_menu.h"

#include "app/actions.h"
#include "base/text.h"
#include "core/command/cmd_colrow_size.h"
#include "core/command/cmd_format.h"
#include "core/command/cmd_hide.h"
#include "core/command/cmd_merge.h"
#include "core/format/format_list.h"
#include "core/format/format_render.h"
#include "core/format/quantity.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rows_seen.h"
#include "core/style/style.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"

#include <glib/gi18n-lib.h>

// The pointer is borrowed from the view, which keeps the style. Callers read it and must not
// release it.
static const QdlStyle *current_style(const WorkbookControlGUI *wbcg)
{
    return wb_control_view(wbcg)->current_format.get();
}

// ---- Columns and rows

template <bool is_cols>
static void fit(WorkbookControlGUI *wbcg)
{
    (void)workbook_cmd_resize_selected_colrow(wbcg, wbcg_cur_sheet(wbcg), is_cols, -1);
}

// Both choices are template arguments, so that a handler needs only the control: show<true, false>
// hides columns and show<false, true> brings rows back.
template <bool is_cols, bool visible>
static void show(WorkbookControlGUI *wbcg)
{
    (void)cmd_selection_colrow_hide(wbcg, is_cols, visible);
}

// ---- Merged cells

template <bool center>
static void merge(WorkbookControlGUI *wbcg)
{
    (void)cmd_merge_cells(wbcg, wbcg_cur_sheet(wbcg), selection_get_ranges(wb_control_cur_sheet_view(wbcg), false),
                          center);
}

// Serves the Split action as well as the release of the MergeAndCenter button, and hands all
// selected ranges to one command.
static void unmerge(WorkbookControlGUI *wbcg)
{
    (void)cmd_unmerge_cells(wbcg, wbcg_cur_sheet(wbcg), selection_get_ranges(wb_control_cur_sheet_view(wbcg), false));
}

// ---- Alignment

void wbcg_set_selection_halign(WorkbookControlGUI *wbcg, StyleHAlignFlags align)
{
    // Without this, moving to a cell with another alignment would set the button, fire its action
    // and format the selection.
    if (wbcg->updating_ui)
        return;
    QdlStyle *style = mstyle_new();
    // Asking for the alignment that is already there takes it back: left on a left-aligned cell
    // gives the general alignment, left on a centered one gives left. The current style decides,
    // and the result goes to the whole selection.
    mstyle_set_align_h(style, mstyle_get_align_h(current_style(wbcg)) == align ? HALIGN_GENERAL : align);
    (void)cmd_selection_format(wbcg, style, nullptr, _("Set Horizontal Alignment"));
}

void wbcg_set_selection_valign(WorkbookControlGUI *wbcg, StyleVAlignFlags align)
{
    if (wbcg->updating_ui)
        return;
    // Vertically, bottom is what an alignment falls back to: top on a cell that is at the top
    // gives bottom.
    if (mstyle_get_align_v(current_style(wbcg)) == align) {
        // Bottom is itself the fallback, so asking for it again leaves nothing to switch to, and
        // no command is issued.
        if (align == VALIGN_BOTTOM)
            return;
        align = VALIGN_BOTTOM;
    }
    QdlStyle *style = mstyle_new();
    mstyle_set_align_v(style, align);
    (void)cmd_selection_format(wbcg, style, nullptr, _("Set Vertical Alignment"));
}

// The state of the button is not read, since the setters compare with the current style
// themselves. The type of the constant picks the setter at compile time, so one template serves
// both directions as long as their enums stay distinct types.
template <auto align>
static void align_selection(WorkbookControlGUI *wbcg, GtkToggleAction *)
{
    if constexpr (std::is_same_v<decltype(align), StyleHAlignFlags>)
        wbcg_set_selection_halign(wbcg, align);
    else
        wbcg_set_selection_valign(wbcg, align);
}

// ---- Fonts: of the letters that are marked or typed next while a cell is edited, else of the selected cells

static void set_font(WorkbookControlGUI *wbcg, PangoAttribute *attribute, QdlStyle *style)
{
    // The caller hands over both the attribute and the style and must not use them afterwards.
    // Just one of them is needed: the edited text takes the attribute and the style is released,
    // and for cells it is the other way round.
    if (wbcg_is_editing(wbcg)) {
        mstyle_unref(style);
        wbcg_edit_add_markup(wbcg, attribute);
    } else {
        pango_attribute_destroy(attribute);
        (void)cmd_selection_format(wbcg, style, nullptr, _("Set Font Style"));
    }
}

// Unlike the alignments, fonts follow the button: its new state says whether the property is
// switched on or off, whatever the current cell has.
template <void (*apply)(WorkbookControlGUI *wbcg, bool on)>
static void toggle_font(WorkbookControlGUI *wbcg, GtkToggleAction *action)
{
    if (!wbcg->updating_ui)
        apply(wbcg, gtk_toggle_action_get_active(action));
}

// Off is written as the normal weight and not left out, since only a value that is set can replace
// the bold that is there. The other font setters do the same.
static void set_bold(WorkbookControlGUI *wbcg, bool on)
{
    QdlStyle *style = mstyle_new();
    mstyle_set_font_bold(style, on);
    set_font(wbcg, pango_attr_weight_new(on ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL), style);
}

static void set_italic(WorkbookControlGUI *wbcg, bool on)
{
    QdlStyle *style = mstyle_new();
    mstyle_set_font_italic(style, on);
    set_font(wbcg, pango_attr_style_new(on ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL), style);
}

// Pango takes the switch itself as the value of this attribute, so no pair of constants is needed.
static void set_strike_through(WorkbookControlGUI *wbcg, bool on)
{
    QdlStyle *style = mstyle_new();
    mstyle_set_font_strike(style, on);
    set_font(wbcg, pango_attr_strikethrough_new(on), style);
}

// Single and double underlining share one property, so switching one on replaces the other, and
// switching either off leaves none. The kind is given twice because the style and Pango have enums
// of their own.
template <StyleUnderlineType kind, PangoUnderline pango_kind>
static void set_underline(WorkbookControlGUI *wbcg, bool on)
{
    QdlStyle *style = mstyle_new();
    mstyle_set_font_uline(style, on ? kind : UNDERLINE_NONE);
    set_font(wbcg, pango_attr_underline_new(on ? pango_kind : PANGO_UNDERLINE_NONE), style);
}

// ---- Number formats

static void set_format(WorkbookControlGUI *wbcg, StyleFormat *format, const char *command_name)
{
    (void)cmd_selection_format(wbcg, mstyle_new_with_format(format), nullptr, command_name);
}

// Takes the format at the place `which` in the list of the family. The place is not checked here,
// so it must lie within that list.
static void set_format(WorkbookControlGUI *wbcg, FormatFamily family, size_t which, const char *command_name)
{
    // The temporary owner lives until the inner call has returned and then gives up its reference,
    // so the new format is not leaked.
    set_format(wbcg, OwnedFormat(style_format_new_XL(cell_formats(family)[which].c_str(), false)).get(), command_name);
}

// How many decimals a cell shows.
static int seen_decimals(const std::string &text)
{
    // The last decimal point counts, and then the digits that follow it directly: "17.5%" has 1,
    // "1.25e+10" has 2. The point comes from the locale and may be longer than one byte, so its
    // size is added and not 1.
    const std::string &point = format_get_decimal();
    const size_t place = text.rfind(point);
    // Without a point, counting starts at the end of the text, which gives 0 for "42".
    const size_t first = place == std::string::npos ? text.size() : place + point.size();
    // The search finds nothing when the digits run to the end, and the minimum turns that into the
    // length: in "3.25" counting starts at 2, the end is 4, and the result is 2.
    return int(std::min(text.find_first_not_of("0123456789", first), text.size()) - first);
}

// That at the cursor, or else the first one selected: columns begin with a heading. Null when there is none.
static Cell *selected_number(const WorkbookControlGUI *wbcg)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbcg);
    Sheet *sheet = sv_sheet(sv);
    // There may be no cell at the cursor, so the pointer is tested before its contents. A number
    // here settles the matter without a search.
    if (Cell *cell = sheet_cell_get(sheet, sv->edit_pos.col, sv->edit_pos.row); cell && cell_is_number(cell))
        return cell;
    // With a heading at the cursor in A1 and numbers below it in the selection, the answer comes
    // from one of those numbers.
    for (const Range &range : sheet_ranges_seen(sheet, sv->selections))
        if (Cell *cell = sheet_find_cell(sheet, range, cell_is_number))
            return cell;
    // Callers must expect this for a selection of empty cells or texts.
    return nullptr;
}

static StyleFormat *selected_format(const WorkbookControlGUI *wbcg)
{
    const Cell *number = selected_number(wbcg);
    // Without a number, the style at the cursor provides the format. In both cases the pointer is
    // borrowed, so a caller that keeps it has to take a reference.
    StyleFormat *seen = number ? cell_get_format(number) : mstyle_get_format(current_style(wbcg));
    // The plain format is reported as the general one, so that callers have a single case to test
    // for.
    return seen == style_format_plain() ? style_format_general() : seen;
}

// The format with the decimals that a selected number shows: "0.##%" may show 17.5%, and a number without a format has as many as
// there is room for.
static OwnedFormat format_as_seen(const WorkbookControlGUI *wbcg)
{
    Cell *cell = selected_number(wbcg);
    StyleFormat *now = selected_format(wbcg);
    // Starts from the format in which optional decimals have become fixed ones; the loop below
    // takes away those that are not seen.
    OwnedFormat seen(format_with_all_decimals(now));
    const bool is_general = style_format_is_general(now);
    // Nothing has to be worked out when no number is there to look at, or when the format comes
    // back as the same object because its decimals were fixed already. The extra reference is
    // needed because the result owns what it holds.
    if (!cell || (!is_general && seen.get() == now))
        return OwnedFormat(style_format_ref(now));
    // The text as the cell shows it, so for the general format the room in the cell has its say in
    // the number of decimals.
    const std::string text = cell_get_rendered_text(cell);
    const int decimals = seen_decimals(text);
    // The general format has no decimals to add to or take from, so one is written from the text:
    // "3.142" gives "0.000", "12" gives "0", and "1.25e+10" gives "0.00E+00".
    if (is_general) {
        const char *exponent = text.find('e') == std::string::npos ? "" : "E+00";
        const std::string digits = decimals > 0 ? "0." + std::string(size_t(decimals), '0') : "0";
        return OwnedFormat(style_format_new_XL((digits + exponent).c_str(), false));
    }
    // Decimals are removed until no more are left than the cell shows. For 0.175 in "0.##%", the
    // fixed form "0.00%" gives 17.50% with 2 decimals against the 1 seen; "0.0%" then gives 17.5%,
    // and the loop ends.
    while (seen_decimals(format_value(seen.get(), cell->value, nullptr, -1, nullptr)) > decimals) {
        StyleFormat *shorter = format_remove_decimal(seen.get());
        // Null says that no decimal can be removed. The last good format is kept, as the next
        // round could not render with a null one.
        if (!shorter)
            break;
        // The shorter format was made from the one held so far, which is given up only now.
        seen.reset(shorter);
    }
    return seen;
}

// False where no other format comes out.
static bool change_format(WorkbookControlGUI *wbcg, const OwnedFormat &now, StyleFormat *(*change)(const StyleFormat *),
                          const char *command_name)
{
    // Both formats stay owned here while the command works with them. A null result of the change
    // skips the command, so true means that it was carried out, and callers rely on that before
    // they register a repeat.
    const OwnedFormat changed(change(now.get()));
    return changed && !refused(cmd_selection_change_format(wbcg, now.get(), changed.get(), command_name));
}

static void increase_precision(WorkbookControlGUI *wbcg)
{
    // Starting from what is seen makes the first step visible: a general cell that shows 3.14 goes
    // from "0.00" to "0.000".
    if (change_format(wbcg, format_as_seen(wbcg), format_add_decimal, _("Increase precision")))
        repeat_by<increase_precision>(wbcg);
}

static void decrease_precision(WorkbookControlGUI *wbcg)
{
    // When the format has no decimal left, as with "0%", no command is issued and no repeat is
    // registered.
    if (change_format(wbcg, format_as_seen(wbcg), format_remove_decimal, _("Decrease precision")))
        repeat_by<decrease_precision>(wbcg);
}

// ---- Borders and indentation

static void set_outer_borders(WorkbookControlGUI *wbcg, StyleBorderType type, const char *command_name)
{
    // Indexed by edge. Only the four outer ones are filled in below, and the others stay null.
    StyleBorder *borders[STYLE_BORDER_EDGE_MAX] = {};
    // Removing the borders takes the same way with STYLE_BORDER_NONE: the four edges then get an
    // explicit border of that type and not a null entry.
    for (const auto edge : {STYLE_BORDER_TOP, STYLE_BORDER_BOTTOM, STYLE_BORDER_LEFT, STYLE_BORDER_RIGHT})
        borders[edge] = style_border_fetch(type, style_color_black(), style_border_get_orientation(edge));
    (void)cmd_selection_format(wbcg, nullptr, borders, command_name);
}

static void increase_indent(WorkbookControlGUI *wbcg)
{
    // At this depth the action does nothing, and no repeat is registered either.
    constexpr int largest = 20;
    // The value at the cursor stands for the whole selection: with 2 there and 5 in another
    // selected cell, both end up with 3.
    const int indent = mstyle_get_indent(current_style(wbcg));
    if (indent >= largest)
        return;
    QdlStyle *style = mstyle_new();
    mstyle_set_indent(style, indent + 1);
    // Indenting also aligns to the left, so a centered or right-aligned cell changes sides in the
    // same command. A cell that is on the left already needs only the new depth.
    if (mstyle_get_align_h(current_style(wbcg)) != HALIGN_LEFT)
        mstyle_set_align_h(style, HALIGN_LEFT);
    if (!refused(cmd_selection_format(wbcg, style, nullptr, _("Increase Indent"))))
        repeat_by<increase_indent>(wbcg);
}

static void decrease_indent(WorkbookControlGUI *wbcg)
{
    const int indent = mstyle_get_indent(current_style(wbcg));
    // Keeps the depth from going below zero.
    if (indent < 1)
        return;
    // The alignment is left alone, so a cell that was aligned to the left by indenting stays there
    // when its depth is back at 0.
    QdlStyle *style = mstyle_new();
    mstyle_set_indent(style, indent - 1);
    if (!refused(cmd_selection_format(wbcg, style, nullptr, _("Decrease Indent"))))
        repeat_by<decrease_indent>(wbcg);
}

// The first list has plain actions, the second toggles, whose handlers also receive the action and
// so can read the state of the button. ACTIONS_FONT marks the toggles that go through set_font()
// and therefore also work on letters while a cell is edited. The number formats name a family and
// a place in its list, which is 0 except for accounting, where it is 2.
ActionTable format_actions()
{
    return {
        {
            {"FormatCells", nullptr, N_("_Cells..."), "<control>1", N_("Modify the formatting of the selected cells"),
             with(dialog_cell_format, PAGE_SEEN_LAST)},
            {"FormatWorkbook", nullptr, N_("_Workbook Preferences..."), nullptr,
             N_("Change what holds for this workbook alone"), dialog_workbook_attr},
            {"FormatQuadrel", "preferences-system", N_("_Quadrel..."), nullptr,
             N_("Change how Quadrel looks and works"), with(dialog_preferences, PREFERENCES_FONTS)},
            {"FormatAuto", nullptr, N_("_Autoformat..."), nullptr,
             N_("Dress the selected table in one of several styles"), dialog_autoformat},

            {"ColumnSize", "quadrel-column-size", N_("_Width..."), nullptr,
             N_("Choose the width of the selected columns"), with(dialog_col_width, false)},
            {"ColumnAutoSize", nullptr, N_("_Auto fit selection"), nullptr,
             N_("Make the selected columns as wide as what they show"), fit<true>},
            {"ColumnHide", "quadrel-column-hide", N_("_Hide"), "<control>0", N_("Hide the selected columns"),
             show<true, false>},
            {"ColumnUnhide", "quadrel-column-unhide", N_("_Unhide"), "<control>parenright",
             N_("Make any hidden columns in the selection visible"), show<true, true>},
            {"ColumnDefaultSize", nullptr, N_("_Standard Width"), nullptr,
             N_("Choose the width of columns that have none of their own"), with(dialog_col_width, true)},
            {"RowSize", "quadrel-row-size", N_("H_eight..."), nullptr, N_("Choose the height of the selected rows"),
             with(dialog_row_height, false)},
            {"RowAutoSize", nullptr, N_("_Auto fit selection"), nullptr,
             N_("Make the selected rows as high as what they show"), fit<false>},
            {"RowHide", "quadrel-row-hide", N_("_Hide"), "<control>9", N_("Hide the selected rows"),
             show<false, false>},
            {"RowUnhide", "quadrel-row-unhide", N_("_Unhide"), "<control>parenleft",
             N_("Make any hidden rows in the selection visible"), show<false, true>},
            {"RowDefaultSize", nullptr, N_("_Standard Height"), nullptr,
             N_("Choose the height of rows that have none of their own"), with(dialog_row_height, true)},

            {"FormatMergeCells", "quadrel-merge-cells", N_("Merge"), nullptr, N_("Make one cell of the selected ones"),
             merge<false>},
            {"FormatUnmergeCells", "quadrel-split-cells", N_("Split"), nullptr, N_("Split merged cells"), unmerge},

            {"FormatAsNumber", nullptr, N_("Number"), "<control>asciitilde", N_("Format the selection as numbers"),
             [](WorkbookControlGUI *wbcg) { set_format(wbcg, FMT_NUMBER, 0, _("Format as Number")); }},
            {"FormatAsCurrency", nullptr, N_("Currency"), "<control>dollar", N_("Format the selection as currency"),
             [](WorkbookControlGUI *wbcg) { set_format(wbcg, FMT_CURRENCY, 0, _("Format as Currency")); }},
            {"FormatAsAccounting", "quadrel-format-as-accounting", N_("Accounting"), "<control>exclam",
             N_("Format the selection as accounting"),
             [](WorkbookControlGUI *wbcg) { set_format(wbcg, FMT_ACCOUNTING, 2, _("Format as Accounting")); }},
            {"FormatAsPercentage", "quadrel-format-as-percentage", N_("Percentage"), "<control>percent",
             N_("Format the selection as percentage"),
             [](WorkbookControlGUI *wbcg) { set_format(wbcg, FMT_PERCENTAGE, 0, _("Format as Percentage")); }},
            {"FormatAsScientific", nullptr, N_("Scientific"), "<control>asciicircum",
             N_("Format the selection as scientific"),
             [](WorkbookControlGUI *wbcg) { set_format(wbcg, FMT_SCIENTIFIC, 0, _("Format as Scientific")); }},
            {"FormatAsDate", nullptr, N_("Date"), "<control>numbersign", N_("Format the selection as date"),
             [](WorkbookControlGUI *wbcg) { set_format(wbcg, style_format_default_date(), _("Format as Date")); }},
            {"FormatAsTime", nullptr, N_("Time"), "<control>at", N_("Format the selection as time"),
             [](WorkbookControlGUI *wbcg) { set_format(wbcg, style_format_default_time(), _("Format as Time")); }},
            {"FormatWithThousands", "quadrel-format-thousand-separator", N_("Thousands Separator"), nullptr,
             N_("Show or hide thousands separators"),
             [](WorkbookControlGUI *wbcg) {
                 // Here the format with all its decimals is used as it is, without looking at how
                 // many the cell shows.
                 const OwnedFormat now(format_with_all_decimals(selected_format(wbcg)));
                 // The result is not used: unlike the actions for decimals, this one does not
                 // register itself for repeating.
                 change_format(wbcg, now, format_toggle_thousands, _("Toggle thousands separator"));
             }},
            {"FormatIncreasePrecision", "quadrel-format-add-precision", N_("Increase Precision"), nullptr,
             N_("Show one more decimal"), increase_precision},
            {"FormatDecreasePrecision", "quadrel-format-remove-precision", N_("Decrease Precision"), nullptr,
             N_("Show one decimal less"), decrease_precision},

            {"FormatAddBorders", nullptr, N_("AddBorders"), "<control>ampersand", N_("Add a border to the selection"),
             [](WorkbookControlGUI *wbcg) { set_outer_borders(wbcg, STYLE_BORDER_THIN, _("Add Borders")); }},
            {"FormatClearBorders", nullptr, N_("ClearBorders"), "<control>underscore",
             N_("Clear the border around the selection"),
             [](WorkbookControlGUI *wbcg) { set_outer_borders(wbcg, STYLE_BORDER_NONE, _("Remove borders")); }},
            {"FormatDecreaseIndent", "format-indent-less", N_("Decrease Indent"), nullptr,
             N_("Move the contents towards the left edge"), decrease_indent},
            {"FormatIncreaseIndent", "format-indent-more", N_("Increase Indent"), nullptr,
             N_("Move the contents away from the left edge"), increase_indent},
        },
        {
            {"AlignLeft", "format-justify-left", N_("_Left Align"), nullptr, N_("Align left"),
             align_selection<HALIGN_LEFT>},
            {"AlignCenter", "format-justify-center", N_("_Center"), nullptr, N_("Center horizontally"),
             align_selection<HALIGN_CENTER>},
            {"AlignRight", "format-justify-right", N_("_Right Align"), nullptr, N_("Align right"),
             align_selection<HALIGN_RIGHT>},
            {"CenterAcrossSelection", "quadrel-align-across", N_("_Center Across Selection"), nullptr,
             N_("Center horizontally across the selection"), align_selection<HALIGN_CENTER_ACROSS_SELECTION>},
            {"MergeAndCenter", "quadrel-merge-center", N_("_Merge and Center"), nullptr,
             N_("Merge the selection into 1 cell, and center horizontally."),
             [](WorkbookControlGUI *wbcg, GtkToggleAction *action) {
                 // Here the state of the button does count: pressed merges and centers, released
                 // splits the selected ranges again. The test keeps a mere display of the current
                 // cell's state from doing either.
                 if (!wbcg->updating_ui)
                     gtk_toggle_action_get_active(action) ? merge<true>(wbcg) : unmerge(wbcg);
             }},
            {"AlignTop", "quadrel-align-top", N_("Align _Top"), nullptr, N_("Align Top"), align_selection<VALIGN_TOP>},
            {"AlignVCenter", "quadrel-align-middle", N_("_Vertically Center"), nullptr, N_("Vertically Center"),
             align_selection<VALIGN_CENTER>},
            {"AlignBottom", "quadrel-align-bottom", N_("Align _Bottom"), nullptr, N_("Align Bottom"),
             align_selection<VALIGN_BOTTOM>},

            {"FontBold", "format-text-bold", N_("_Bold"), "<control>B", N_("Bold"), toggle_font<set_bold>, false,
             ACTIONS_FONT},
            {"FontItalic", "format-text-italic", N_("_Italic"), "<control>i", N_("Italic"), toggle_font<set_italic>,
             false, ACTIONS_FONT},
            {"FontUnderline", "format-text-underline", N_("_Underline"), "<control>u", N_("Underline"),
             toggle_font<set_underline<UNDERLINE_SINGLE, PANGO_UNDERLINE_SINGLE>>, false, ACTIONS_FONT},
            {"FontStrikeThrough", "format-text-strikethrough", N_("_Strike Through"), "<control>5",
             N_("Strike Through"), toggle_font<set_strike_through>, false, ACTIONS_FONT},
            {"FontDoubleUnderline", "quadrel-double-underline", N_("_Double Underline"), "<control><shift>d",
             N_("Double Underline"), toggle_font<set_underline<UNDERLINE_DOUBLE, PANGO_UNDERLINE_DOUBLE>>, false,
             ACTIONS_FONT},
        }};
}
