/*
 * Turns the entries for inserting and drawing into functions that take the window's control.
 * Columns and rows go through commands on the first selected range, while date, time and sum only
 * prepare the edit line. Charts, pictures and drawn objects are made first and then handed, with a
 * reference, to scg_mode_create_object, which waits for a drag to place them. The two tables at
 * the end pair names, texts and keys with these functions or directly with dialogs.
 */
#include "app/actions.h"

#include "base/text.h"
#include "core/command/cmd_insert_delete.h"
#include "core/format/format_render.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/sheet_update.h"
#include "core/value/date.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "gui/chart_guru.h"
#include "gui/file_dialogs.h"
#include "gui/grid_objects.h"
#include "objects/control_list.h"
#include "objects/control_number.h"
#include "objects/control_toggle.h"
#include "objects/drawing.h"
#include "objects/graph_object.h"
#include "objects/image_object.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

// ---- Cells

static void insert_columns(WorkbookControlGUI *wbcg)
{
    // Without a range the action ends here. With one that starts at column 2 and is 3 wide, 3
    // columns are inserted at column 2.
    if (const Range *r = first_selected_range(wbcg, _("Insert columns")))
        (void)cmd_insert_cols(wbcg, wbcg_cur_sheet(wbcg), r->start.col, range_width(r));
}

static void insert_rows(WorkbookControlGUI *wbcg)
{
    // The same by rows: a range of 4 rows from row 7 on asks for 4 more at row 7.
    if (const Range *r = first_selected_range(wbcg, _("Insert rows")))
        (void)cmd_insert_rows_seen(wbcg, wbcg_cur_sheet(wbcg), r->start.row, range_height(r));
}

// ---- Now, as a text in the edit line that can still be changed

static void edit_now(WorkbookControlGUI *wbcg, StyleFormat *format, Value *(*now)(time_t, const QdlDateConventions *))
{
    // Asked before wbcg_edit_start, because an edit is running afterwards in either case.
    const bool is_new = !wbcg_is_editing(wbcg); // it is as if typed then: arrows lead to the next cell
    // The start can fail, and then the entry must stay untouched.
    if (!wbcg_edit_start(wbcg, is_new, is_new))
        return;
    // One and the same convention must make the serial number and write it out. If the two counted
    // days from different starts, the text would name another day.
    const QdlDateConventions *conv = workbook_date_conv(wb_control_workbook(wbcg));
    const OwnedValue value(now(time(nullptr), conv));
    GtkEntry *entry = wbcg_get_entry(wbcg);
    // Marked text is replaced, as it is when typing; the signal below would only add to it.
    gtk_editable_delete_selection(GTK_EDITABLE(entry));
    // Puts the text at the cursor and keeps the rest of the entry, so a date can also go into the
    // middle of a half-typed formula.
    g_signal_emit_by_name(entry, "insert-at-cursor", format_value(format, value.get(), nullptr, -1, conv).c_str());
}

static void insert_date(WorkbookControlGUI *wbcg)
{
    // Whole days only, hence an integer. The lambda captures nothing, which lets it pass as the
    // plain function pointer that edit_now takes.
    edit_now(wbcg, style_format_default_date(), [](time_t now, const QdlDateConventions *conv) {
        return value_new_int(datetime_timet_to_serial(now, conv));
    });
}

static void insert_time(WorkbookControlGUI *wbcg)
{
    edit_now(wbcg, style_format_default_time(), [](time_t now, const QdlDateConventions *) {
        // A time is a fraction of a day of 86400 seconds: 18:00 is 64800 seconds and gives 0.75.
        // No date enters into it, so the convention stays unused.
        return value_new_float(datetime_timet_to_seconds(now) / 86400.0);
    });
}

static void insert_date_time(WorkbookControlGUI *wbcg)
{
    edit_now(wbcg, style_format_default_date_time(), [](time_t now, const QdlDateConventions *conv) {
        // Day and time in one number: the whole part counts days and the fraction is the part of
        // the day gone by, so noon ends in .5.
        return value_new_float(datetime_timet_to_serial_raw(now, conv));
    });
}

// ---- Sums

static void auto_sum(WorkbookControlGUI *wbcg)
{
    // A running edit is left alone, since the text set below would replace what has been typed.
    if (wbcg_is_editing(wbcg))
        return;
    GtkEntry *entry = wbcg_get_entry(wbcg);
    // Read before the edit starts, because the answer decides how it starts: an existing sum is
    // kept for changing, anything else makes way for a new one.
    const bool is_sum = g_str_has_prefix(gtk_entry_get_text(entry), "=sum(");
    if (!wbcg_edit_start(wbcg, !is_sum, true))
        return;
    if (!is_sum)
        gtk_entry_set_text(entry, (wbcg->edit_line.unfilled = "=sum()").c_str());
    // The cursor goes before the last character, the closing bracket: "=sum()" has 6 characters,
    // which gives position 5, and "=sum(A1:A9)" has 11, which gives 10.
    gtk_editable_set_position(GTK_EDITABLE(entry), gtk_entry_get_text_length(entry) - 1);
}

// ---- Objects, which the next drag on the grid places

// With at most one property.
template <class... Property>
static ActionFunction draw(GType (*type)(), Property... property)
{
    // Captured by value, because the action runs long after draw has returned. type() is called
    // only then, so building the table registers no classes. A property is a name and a value,
    // passed on ahead of the closing null; the compiler can't check that the value has the type
    // which the property expects.
    return [=](WorkbookControlGUI *wbcg) {
        scg_mode_create_object(wbcg_cur_scg(wbcg),
                               static_cast<SheetObject *>(g_object_new(type(), property..., nullptr)));
        workbook_recalc(wb_control_workbook(wbcg));
        sheet_update(wbcg_cur_sheet(wbcg));
    };
}

// An empty or unreadable file leads to an image made from no bytes at all; telling people about it
// is left to the checks in insert_image.
static Ref<SheetObject> read_image(GsfInput *file)
{
    // libgsf answers -1 when the size isn't known, so the test below is for more than 0 and not
    // just for 0.
    const gsf_off_t size = gsf_input_size(file);
    // Given no buffer, libgsf hands out memory that belongs to the input. g_bytes_new copies it,
    // so the contents don't depend on the file staying open.
    const guint8 *bytes = size > 0 ? gsf_input_read(file, size_t(size), nullptr) : nullptr;
    const Owned<GBytes, g_bytes_unref> contents(g_bytes_new(bytes, bytes ? size_t(size) : 0));
    return Ref(sheet_object_image_new("", contents.get()));
}

static void insert_image(WorkbookControlGUI *wbcg)
{
    const std::optional<std::string> uri = gui_image_file_select(wbcg_toplevel(wbcg), nullptr);
    if (!uri)
        return;
    GError *err = nullptr;
    const Ref file(ov_file_open(uri->c_str(), &err));
    // Takes the error over after the call that may fill it in and before the first return that
    // follows, so each way out releases it.
    const OwnedGError error(err);
    if (!file)
        return qdl_cmd_context_error(QDL_CMD_CONTEXT(wbcg), error.get());
    const Ref image = read_image(file.get());
    // Without a basename the whole URI serves as the name. The quotes are part of it, so a message
    // says 'cat.png'.
    const std::string name = "'" + ov_basename_from_uri(uri->c_str()).value_or(*uri) + "'";
    // A refusal brings its own text and is asked for first. An image that passes but can't be
    // shown is turned away next, so that nothing invisible waits to be placed.
    if (const auto refusal = sheet_object_image_refusal(image.get(), name.c_str()))
        return qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbcg), *refusal);
    if (!sheet_object_image_is_shown(image.get()))
        return qdl_cmd_context_error_import(QDL_CMD_CONTEXT(wbcg),
                                            text_printf(_("There is no picture in %s."), name.c_str()).c_str());
    // The Ref gives up its own reference when this function ends, so the grid is given a further
    // one.
    scg_mode_create_object(wbcg_cur_scg(wbcg), static_cast<SheetObject *>(g_object_ref(image.get())));
}

// The chart that comes out of the guru waits for a place on the grid.
static void insert_chart(WorkbookControlGUI *wbcg)
{
    // The function runs when the guru delivers a graph. The current sheet is therefore looked up
    // then and not when the guru is opened.
    sheet_object_graph_guru(wbcg, nullptr, [wbcg](OvgGraph *graph) {
        SheetObject *chart = sheet_object_graph_new(graph);
        sheet_object_follow_cells(chart, wbcg_cur_sheet(wbcg));
        scg_mode_create_object(wbcg_cur_scg(wbcg), chart);
    });
}

// N_ only marks a text for the translators, so the table holds the untranslated strings.
ActionTable insert_actions()
{
    return {
        {
            {"InsertCells", nullptr, N_("C_ells..."), nullptr, N_("Insert cells and move the selected ones aside"),
             dialog_insert_cells},
            {"InsertColumns", "quadrel-column-add", N_("_Columns"), nullptr,
             N_("Insert as many columns as are selected"), insert_columns},
            {"InsertRows", "quadrel-row-add", N_("_Rows"), nullptr, N_("Insert as many rows as are selected"),
             insert_rows},
            {"InsertComment", "quadrel-comment-edit", N_("Co_mment..."), nullptr, N_("Write a comment on this cell"),
             [](WorkbookControlGUI *wbcg) {
                 // The comment goes to the edit position of the current view, however many cells
                 // are selected around it.
                 dialog_cell_comment(wbcg, wbcg_cur_sheet(wbcg), &wb_control_cur_sheet_view(wbcg)->edit_pos);
             }},
            {"EditNames", nullptr, N_("_Define..."), "<alt>3", N_("Edit sheet and workbook names"),
             dialog_define_names},

            {"ChartGuru", "quadrel-graph-guru", N_("C_hart..."), nullptr, N_("Insert a Chart"), insert_chart,
             ACTIONS_OBJECT},
            {"InsertImage", "insert-image", N_("_Image..."), nullptr, N_("Insert a picture from a file"), insert_image,
             ACTIONS_OBJECT},
            {"InsertHyperlink", "insert-link", N_("Hyper_link..."), "<control>K", N_("Insert a Hyperlink"),
             [](WorkbookControlGUI *wbcg) { dialog_hyperlink(wbcg, wbcg_cur_scg(wbcg)); }},

            {"InsertCurrentDate", nullptr, N_("Current _date"), "<control>semicolon",
             N_("Insert the current date into the selected cell(s)"), insert_date, ACTIONS_FONT},
            {"InsertCurrentTime", nullptr, N_("Current _time"), "<control>colon",
             N_("Insert the current time into the selected cell(s)"), insert_time, ACTIONS_FONT},
            {"InsertCurrentDateTime", nullptr, N_("Current d_ate and time"), "<control>period",
             N_("Insert the current date and time into the selected cell(s)"), insert_date_time, ACTIONS_FONT},
            {"AutoSum", "quadrel-auto-sum", N_("S_um"), nullptr, N_("Add up numbers in this cell"), auto_sum},
            {"InsertFormula", "quadrel-formula-guru", N_("_Function"), nullptr,
             N_("Choose a function and fill in what it needs"), with(dialog_formula_guru, nullptr)},
        },
        {}};
}

// Some kinds share a class and differ only in the property they are given: label, rectangle and
// ellipse are qdl_so_filled, line and arrow are qdl_so_line. The group is named once for the whole
// list, so a new entry needs no flag of its own.
ActionTable drawing_actions()
{
    // clang-format off
    return {of_group(ACTIONS_OBJECT, {
        {"CreateLabel", "quadrel-object-label", N_("La_bel"), nullptr, N_("Draw a label"), draw(qdl_so_filled_get_type, "text", "")},
        {"CreateFrame", "quadrel-object-frame", N_("_Frame"), nullptr, N_("Draw a frame"), draw(sheet_widget_frame_get_type)},
        {"CreateButton", "quadrel-object-button", N_("B_utton"), nullptr, N_("Draw a button"), draw(sheet_widget_button_get_type)},
        {"CreateRadioButton", "quadrel-object-radio-button", N_("Ra_dioButton"), nullptr, N_("Draw a radio button"),
         draw(sheet_widget_radio_button_get_type)},
        {"CreateCheckbox", "quadrel-object-checkbox", N_("_Checkbox"), nullptr, N_("Draw a checkbox"),
         draw(sheet_widget_checkbox_get_type)},
        {"CreateScrollbar", "quadrel-object-scrollbar", N_("_Scrollbar"), nullptr, N_("Draw a scrollbar"),
         draw(sheet_widget_scrollbar_get_type)},
        {"CreateSlider", "quadrel-object-slider", N_("Sl_ider"), nullptr, N_("Draw a slider"), draw(sheet_widget_slider_get_type)},
        {"CreateSpinButton", "quadrel-object-spin-button", N_("S_pinButton"), nullptr, N_("Draw a spin button"),
         draw(sheet_widget_spinbutton_get_type)},
        {"CreateList", "quadrel-object-list", N_("Lis_t"), nullptr, N_("Draw a list"), draw(sheet_widget_list_get_type)},
        {"CreateCombo", "quadrel-object-combo", N_("C_ombo Box"), nullptr, N_("Draw a combo box"), draw(sheet_widget_combo_get_type)},
        {"CreateLine", "quadrel-object-line", N_("_Line"), nullptr, N_("Draw a line"), draw(qdl_so_line_get_type)},
        {"CreateArrow", "quadrel-object-arrow", N_("_Arrow"), nullptr, N_("Draw an arrow"),
         draw(qdl_so_line_get_type, "is-arrow", true)},
        {"CreateRectangle", "quadrel-object-rectangle", N_("_Rectangle"), nullptr, N_("Draw a rectangle"),
         draw(qdl_so_filled_get_type)},
        {"CreateEllipse", "quadrel-object-ellipse", N_("_Ellipse"), nullptr, N_("Draw an ellipse"),
         draw(qdl_so_filled_get_type, "is-oval", true)},
    }), {}};
    // clang-format on
}
