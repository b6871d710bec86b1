/*
 * Lets a person edit the print settings of a sheet in a copy, and hands the result to a command
 * for one sheet or for all of them. dialog_printer_setup copies the sheet's record into pi, fill
 * shows it in the fields, and read gathers the fields back into pi. While the dialog is open, the
 * margins live in page, in points, and a change of paper, unit or margin ends in show_margins. OK
 * and Print go through apply, which compares pi with before to find out whether there is anything
 * to do. Preview only lends the settings to the sheet.
 */
#include "core/command/cmd_workbook.h"
#include "core/prefs/prefs.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/header_footer_choice.h"
#include "dialogs/page_margins.h"
#include "dialogs/window_dialog.h"
#include "print/printer_config.h"
#include "print/sheet_print.h"
#include "widgets/expr_entry.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{

struct PageSetupDialog : WindowDialog {
    PrintInformation pi;     // what is being changed; the sheet gets it with OK
    PrintInformation before; // the same, as it would be if nobody changed anything
    PageMargins page;
    PrintUnitKind unit = PRINT_UNIT_CM;
    bool showing = false; // the fields follow the record: nobody changed them
    std::vector<PaperName> papers;
    // Taken once, in fill. A sheet can be deleted while the dialog is open, so apply looks for the
    // pointer in the workbook before it uses it.
    std::vector<Sheet *> sheets; // as the choice of a sheet has them
    HeaderFooterChoice header, footer;
    QdlExprEntry *top_entry = nullptr, *left_entry = nullptr;

    GtkSpinButton *spin(const char *id) const { return GTK_SPIN_BUTTON(widget(id)); }
    int choice(const char *id) const { return gtk_combo_box_get_active(GTK_COMBO_BOX(widget(id))); }

    void fill();
    void fill_paper();
    void fill_margins();
    void fill_repeats();
    void show_margins();
    void paper_chosen();
    void unit_chosen();
    void margin_changed();
    void scale_toggled();
    void order_toggled();

    bool read();
    bool read_repeat(QdlExprEntry *entry, PrintRepeat *repeat, bool is_cols, const char *complaint);
    bool apply(bool to_print);
    void accept();
    void preview();
    void print();
};

// In the order of PageLine.
const char *const margin_spins[PAGE_LINES] = {"margin-left",   "margin-right", "margin-top",
                                              "margin-bottom", "spin-header",  "spin-footer"};

// In the order in which they are offered.
const PrintOrientation orientations[] = {PRINT_PORTRAIT, PRINT_LANDSCAPE, PRINT_PORTRAIT_REVERSED,
                                         PRINT_LANDSCAPE_REVERSED};

// Ties a check button to a flag of the record by a pointer to member. fill and read walk the same
// table, so a new option needs one row here and a button in the layout.
const struct {
    const char *button;
    bool PrintInformation::*flag;
} options[] = {{"center-vertically", &PrintInformation::center_vertically},
               {"center-horizontally", &PrintInformation::center_horizontally},
               {"check-grid-lines", &PrintInformation::print_grid_lines},
               {"check-only-styles", &PrintInformation::print_even_if_only_styles},
               {"check-black-white", &PrintInformation::print_black_and_white},
               {"check-print-titles", &PrintInformation::print_titles}};

} // namespace

// ---- Paper and margins

// Everything follows the record: the range and the steps of each field, and the picture.
void PageSetupDialog::show_margins()
{
    // Configuring an adjustment emits value-changed. Without this flag margin_changed would run in
    // the middle of the loop and read fields that do not follow the record yet.
    showing = true;
    // One unit in points decides the step. A point gives steps of 1, a centimetre with its 28.3
    // points gives 0.5, and an inch with 72 gives 0.25.
    const double points = unit_convert(1, unit, PRINT_UNIT_POINT), step = points <= 1 ? 1 : points <= 30 ? 0.5 : 0.25;
    for (int line = 0; line < PAGE_LINES; ++line) {
        const auto shown = [&](double length) { return unit_convert(length, PRINT_UNIT_POINT, unit); };
        GtkSpinButton *field = spin(margin_spins[line]);
        gtk_spin_button_set_digits(field, points <= 1 ? 1 : 2);
        // The upper limit of a line depends on the distances of the others, so all six fields are
        // configured again after a single change.
        gtk_adjustment_configure(gtk_spin_button_get_adjustment(field), shown(page.distances[line]), 0,
                                 shown(page_margin_most(page, PageLine(line))), step, step * 10, 0);
    }
    showing = false;
    gtk_widget_queue_draw(widget("container-margin-page"));
}

void PageSetupDialog::margin_changed()
{
    if (showing)
        return;
    for (int line = 0; line < PAGE_LINES; ++line) {
        // A field shows fewer digits than a margin has. Only what a person changed is read.
        const double now = gtk_spin_button_get_value(spin(margin_spins[line]));
        // In centimetres, a margin of 50 points is 1.7639 and its field says 1.76. The difference
        // of 0.0039 is below the limit, so the margin keeps its exact length.
        if (const double before = unit_convert(page.distances[line], PRINT_UNIT_POINT, unit);
            std::abs(now - before) > 0.006)
            page_margin_set(&page, PageLine(line), unit_convert(now, unit, PRINT_UNIT_POINT));
    }
    show_margins();
}

void PageSetupDialog::unit_chosen()
{
    // The entries of the list stand in the order of PrintUnitKind, so the index is the unit. The
    // distances stay in points and only their display changes.
    unit = PrintUnitKind(choice("margin-unit"));
    show_margins();
}

void PageSetupDialog::paper_chosen()
{
    // Without a chosen entry GTK gives -1, and the paper stays as it was.
    if (const int chosen = choice("paper-size"); chosen >= 0)
        pi.paper = papers[size_t(chosen)].name;
    pi.orientation = orientations[choice("paper-orientation")];
    const PrinterSetup setup = printer_config_to_gtk(print_info_make_config(&pi).get());
    // GTK takes the orientation into account here: A4 is about 595 by 842 points upright, and 842
    // by 595 in landscape. The limits and the picture therefore need no case for the orientation.
    page.width = gtk_page_setup_get_paper_width(setup.page.get(), GTK_UNIT_POINTS);
    page.height = gtk_page_setup_get_paper_height(setup.page.get(), GTK_UNIT_POINTS);
    show_margins();
}

static gboolean draw_margins(GtkWidget *, cairo_t *cr, const PageSetupDialog *dialog)
{
    const PageMargins &page = dialog->page;
    const auto [scale, x1, y1, x2, y2] = page_picture(page);
    cairo_set_source_rgb(cr, 0, 0, 0);
    // The shadow is the same rectangle as the black one below, moved by 2. The white one leaves a
    // black frame of one pixel around the page.
    cairo_rectangle(cr, x1 + 2, y1 + 2, x2 - x1 + 1, y2 - y1 + 1); // its shadow
    cairo_fill(cr);
    cairo_rectangle(cr, x1, y1, x2 - x1 + 1, y2 - y1 + 1);
    cairo_fill(cr);
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_rectangle(cr, x1 + 1, y1 + 1, x2 - x1 - 1, y2 - y1 - 1);
    // The path is kept so that it can serve as the clip: the margin lines then cannot paint over
    // the frame.
    cairo_fill_preserve(cr);
    cairo_clip(cr);
    cairo_set_line_width(cr, 1);
    for (int line = 0; line < PAGE_LINES; ++line) {
        // The line whose field has the focus is black, the others are grey. fill_margins has the
        // picture drawn again when the focus moves.
        const double shade = gtk_widget_has_focus(dialog->widget(margin_spins[line])) ? 0 : 0.7;
        cairo_set_source_rgb(cr, shade, shade, shade);
        // A cairo line of width 1 covers a whole pixel only when it runs through the pixel's
        // middle, hence the whole number plus a half.
        const double place = int(page_picture_place(page, PageLine(line))) + 0.5;
        const bool upright = line == LINE_LEFT || line == LINE_RIGHT;
        cairo_move_to(cr, upright ? place : x1, upright ? y1 : place);
        cairo_line_to(cr, upright ? place : x2, upright ? y2 : place);
        cairo_stroke(cr);
    }
    return false;
}

void PageSetupDialog::fill_paper()
{
    papers = printer_papers();
    // A sheet may name no paper. Taking its settings to GTK and back again gives the paper that is
    // used in that case, so that the list can show it as chosen.
    const PrinterSetup setup = printer_config_to_gtk(print_info_make_config(&pi).get());
    const PrinterConfig config(g_key_file_new());
    printer_config_from_gtk(config.get(), setup.settings.get(), setup.page.get());
    PrintInformation used; // with the paper's name, also where the sheet has none
    print_info_load_config(&used, config.get());
    // The names are compared as optionals, so a record without a name matches no paper and goes on
    // to the case below.
    auto own = std::ranges::find(papers, used.paper, [](const PaperName &paper) { return std::optional(paper.name); });
    if (own == papers.end()) {
        const char *title = gtk_paper_size_get_display_name(gtk_page_setup_get_paper_size(setup.page.get()));
        // own is the end of the list here, so the paper is added last. Inserting can move the
        // vector's elements, which is why own takes the iterator that insert returns.
        own = papers.insert(own, {used.paper.value_or(title), title});
    }
    for (const PaperName &paper : papers)
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(widget("paper-size")), paper.title.c_str());
    gtk_combo_box_set_active(GTK_COMBO_BOX(widget("paper-size")), int(own - papers.begin()));
    gtk_combo_box_set_active(GTK_COMBO_BOX(widget("paper-orientation")),
                             int(std::ranges::find(orientations, pi.orientation) - orientations));
    // Connected after the choices are set, so that paper_chosen does not run while page has no
    // distances yet. fill_margins calls it when they are there.
    on<&PageSetupDialog::paper_chosen>(widget("paper-size"), "changed");
    on<&PageSetupDialog::paper_chosen>(widget("paper-orientation"), "changed");
}

void PageSetupDialog::fill_margins()
{
    const auto &margins = pi.margins;
    // The record measures the cells from the paper's edge, the page from the header's or the
    // footer's line. A top of 72 with a header at 36 gives 36. A top of 20 with the same header
    // gives 0, and read then turns it into a top of 36.
    page.distances = {margins.left,
                      margins.right,
                      margins.header,
                      margins.footer,
                      std::max(margins.top.points - margins.header, 0.0),
                      std::max(margins.bottom.points - margins.footer, 0.0)};
    // A unit that the printer configuration names comes first; otherwise the unit in which the top
    // margin wants to be shown is used.
    unit = printer_config_unit(print_info_make_config(&pi).get()).value_or(margins.top.desired_display);
    gtk_combo_box_set_active(GTK_COMBO_BOX(widget("margin-unit")), unit);
    GtkWidget *picture = widget("container-margin-page");
    gtk_widget_set_size_request(picture, page_picture_size, page_picture_size);
    g_signal_connect(picture, "draw", G_CALLBACK(draw_margins), this);
    for (const char *id : margin_spins) {
        on<&PageSetupDialog::margin_changed>(widget(id), "value-changed");
        // The connection is swapped, so gtk_widget_queue_draw gets the picture and not the field.
        // Being bound to the picture, it ends when the picture does.
        g_signal_connect_object(widget(id), "notify::has-focus", G_CALLBACK(gtk_widget_queue_draw), picture,
                                G_CONNECT_SWAPPED);
    }
    on<&PageSetupDialog::unit_chosen>(widget("margin-unit"), "changed");
    // Must come last: it takes the size of the paper into page and then shows the distances in the
    // unit, both of which are set above.
    paper_chosen();
}

// ---- The other pages

void PageSetupDialog::scale_toggled()
{
    const bool by_percentage = is_active("scale-percent-radio");
    for (const char *id : {"scale-percent-spin", "scale-percent-label"})
        gtk_widget_set_sensitive(widget(id), by_percentage);
    for (const char *id : {"scale-width-spin", "scale-wide-label", "scale-height-spin", "scale-tall-label"})
        gtk_widget_set_sensitive(widget(id), !by_percentage);
}

void PageSetupDialog::order_toggled()
{
    gtk_image_set_from_icon_name(GTK_IMAGE(widget("page-order")),
                                 is_active("radio-order-right") ? "quadrel-right-down-symbolic"
                                                                : "quadrel-down-right-symbolic",
                                 GTK_ICON_SIZE_DND);
}

void PageSetupDialog::fill_repeats()
{
    const auto add = [this](const char *container, int row, QdlExprEntryFlags flags) {
        GtkWidget *entry = qdl_expr_entry_new(wbcg, true);
        gtk_widget_set_hexpand(entry, true);
        gtk_grid_attach(GTK_GRID(widget(container)), entry, 1, row, 1, 1);
        qdl_expr_entry_set_flags(QDL_EXPR_ENTRY(entry), flags, QDL_EE_MASK);
        quadrel_editable_enters(window(), GTK_WIDGET(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(entry))));
        return QDL_EXPR_ENTRY(entry);
    };
    // Settings know no print area: a selection is printed from the print dialog.
    GtkWidget *area = GTK_WIDGET(add("repeat-table", 0, QDL_EE_SHEET_OPTIONAL));
    gtk_widget_set_sensitive(area, false);
    gtk_widget_set_tooltip_text(area, _("To print a part of the sheet, select it, then choose Selection in Print."));
    // Rows are repeated at the top and columns at the left, so one entry takes full rows and the
    // other full columns. read_repeat parses them the same way.
    top_entry = add("repeat-table", 1, QDL_EE_SINGLE_RANGE | QDL_EE_FULL_ROW | QDL_EE_SHEET_OPTIONAL);
    left_entry = add("repeat-table", 2, QDL_EE_SINGLE_RANGE | QDL_EE_FULL_COL | QDL_EE_SHEET_OPTIONAL);
    if (pi.repeat_top.use)
        qdl_expr_entry_load_from_range(top_entry, wbcg_cur_sheet(wbcg), &pi.repeat_top.range);
    if (pi.repeat_left.use)
        qdl_expr_entry_load_from_range(left_entry, wbcg_cur_sheet(wbcg), &pi.repeat_left.range);
}

void PageSetupDialog::fill()
{
    // The paper comes before the margins, because fill_margins ends in paper_chosen, which uses
    // the chosen orientation as an index. With nothing chosen that index would be -1.
    fill_paper();
    fill_margins();
    fill_repeats();
    for (const auto &[button, flag] : options)
        set_active(button, pi.*flag);

    set_active(pi.scaling.type == PRINT_SCALE_PERCENTAGE ? "scale-percent-radio" : "scale-size-fit-radio", true);
    gtk_spin_button_set_value(spin("scale-percent-spin"), pi.scaling.percentage.x);
    gtk_spin_button_set_value(spin("scale-width-spin"), pi.scaling.dim.cols);
    gtk_spin_button_set_value(spin("scale-height-spin"), pi.scaling.dim.rows);
    on<&PageSetupDialog::scale_toggled>(widget("scale-percent-radio"), "toggled");
    // Called by hand, as the button was set before its signal was connected. The same goes for
    // order_toggled below.
    scale_toggled();

    set_active(pi.print_order == PRINT_RIGHT_THEN_DOWN ? "radio-order-right" : "radio-order-down", true);
    on<&PageSetupDialog::order_toggled>(widget("radio-order-right"), "toggled");
    order_toggled();

    // A copy in the order of the list's entries, so that apply can use the chosen index for it.
    // The index of the sheet in its workbook picks the first choice.
    sheets = sheet->workbook->sheets;
    for (const Sheet *each : sheets)
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(widget("sheet-selector")), each->name_unquoted.c_str());
    gtk_combo_box_set_active(GTK_COMBO_BOX(widget("sheet-selector")), sheet->index_in_wb);
    // The list belongs to the caller and is freed here, but the renderers in it still belong to
    // the combo box.
    const Owned<GList, g_list_free> cells(gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(widget("sheet-selector"))));
    g_object_set(cells->data, "ellipsize", PANGO_ELLIPSIZE_END, "width-chars", 10, nullptr); // names may be long
    set_active(qdl_app_prefs->printsetup_all_sheets ? "apply-to-all" : "apply-to-selected", true);
    g_object_bind_property(widget("apply-to-selected"), "active", widget("sheet-selector"), "sensitive",
                           G_BINDING_SYNC_CREATE);

    header.begin(pi.header, true, sheet, widget("option-menu-header"), widget("container-header-sample"));
    footer.begin(pi.footer, false, sheet, widget("option-menu-footer"), widget("container-footer-sample"));
    header.others_changed = [this] { footer.show_menu(); };
    footer.others_changed = [this] { header.show_menu(); };
}

// ---- What was chosen

bool PageSetupDialog::read_repeat(QdlExprEntry *entry, PrintRepeat *repeat, bool is_cols, const char *complaint)
{
    *repeat = {};
    // A blank entry is a valid answer: nothing is repeated, and the record has been cleared above.
    if (qdl_expr_entry_is_blank(entry))
        return true;
    const OwnedValue range(qdl_expr_entry_parse_as_colrows(entry, sheet, is_cols));
    if (!range) {
        field_complain(GTK_WIDGET(entry), complaint);
        return false;
    }
    Range cells;
    range_init_value(&cells, range.get());
    range_normalize(&cells);
    // Only one direction of the parsed range is kept: 1:2 gives the first two rows, whatever
    // columns the range has.
    repeat->range = is_cols ? colrow_range(true, cells.start.col, cells.end.col)
                            : colrow_range(false, cells.start.row, cells.end.row);
    repeat->use = true;
    return true;
}

// False after saying what is wrong.
bool PageSetupDialog::read()
{
    // Has to come first, since header.hf and footer.hf are copied below. The search starts again
    // after each editor, because the header and the footer can both have one open.
    while (GtkWindow *editor = dialog_with_changes(window())) // a header or a footer that is still being written
        dialog_accept(editor);
    pi.scaling.type = is_active("scale-percent-radio") ? PRINT_SCALE_PERCENTAGE : PRINT_SCALE_FIT_PAGES;
    pi.scaling.percentage.x = pi.scaling.percentage.y = gtk_spin_button_get_value(spin("scale-percent-spin"));
    pi.scaling.dim = {gtk_spin_button_get_value_as_int(spin("scale-width-spin")),
                      gtk_spin_button_get_value_as_int(spin("scale-height-spin"))};
    const auto &distances = page.distances;
    // Turns the bands back into distances from the paper's edge, the reverse of fill_margins: a
    // header at 36 and a band of 36 give a top of 72.
    pi.margins = {.top = {distances[LINE_HEADER] + distances[LINE_CELLS_TOP], unit},
                  .bottom = {distances[LINE_FOOTER] + distances[LINE_CELLS_BOTTOM], unit},
                  .left = distances[LINE_LEFT],
                  .right = distances[LINE_RIGHT],
                  .header = distances[LINE_HEADER],
                  .footer = distances[LINE_FOOTER]};
    for (const auto &[button, flag] : options)
        pi.*flag = is_active(button);
    pi.print_order = is_active("radio-order-right") ? PRINT_RIGHT_THEN_DOWN : PRINT_DOWN_THEN_RIGHT;
    pi.header = header.hf;
    pi.footer = footer.hf;
    // The record goes through a configuration and back, so that pi has the form in which such a
    // configuration is loaded. before has been through the same steps, which makes the two
    // comparable.
    const PrinterConfig config = print_info_make_config(&pi);
    printer_config_set_unit(config.get(), unit);
    print_info_load_config(&pi, config.get());
    // The repeats are read after the configuration is loaded, so that it cannot replace them. A
    // wrong entry for the rows ends the reading, so there is one complaint at a time. pi has the
    // other fields by then, but apply and preview go on only after a read that succeeded.
    return read_repeat(top_entry, &pi.repeat_top, false, _("Enter rows, such as 1:2.")) &&
           read_repeat(left_entry, &pi.repeat_left, true, _("Enter columns, such as A:B."));
}

bool PageSetupDialog::apply(bool to_print)
{
    if (!read())
        return false;
    const bool all = is_active("apply-to-all");
    // No target stands for all sheets.
    Sheet *target = all ? nullptr : sheets[size_t(choice("sheet-selector"))];
    if (target && !std::ranges::count(wb_control_workbook(wbcg)->sheets, target)) {
        field_complain(widget("sheet-selector"), _("This sheet was deleted. Choose another one."));
        return false;
    }
    if (is_active("is_default_check"))
        print_info_save(&pi);
    // What is changed goes to all sheets, and they keep the rest. Who only turns from one sheet to all of them wants them alike, unless
    // it is to print them.
    const bool only_changes = all && (to_print || qdl_app_prefs->printsetup_all_sheets || !(pi == before));
    // Printing all sheets without having changed anything does not count as a decision, so the
    // remembered choice stays as it is.
    if (!(to_print && all && pi == before))
        qdl_gconf_set_all_sheets(all);
    // An unchanged record can still be news to another sheet, so choosing one in the list runs the
    // command. It is also run for all sheets when the last choice was a single sheet and this is
    // not for printing.
    if (pi == before && (only_changes || target == sheet))
        return true; // the sheets have it already
    (void)(only_changes ? cmd_print_setup_changes(wbcg, &before, &pi) : cmd_print_setup(wbcg, target, &pi));
    before = pi;
    return true;
}

void PageSetupDialog::accept()
{
    if (apply(false))
        close();
}

void PageSetupDialog::print()
{
    if (!apply(true))
        return;
    // Both are copied first, so that nothing of the dialog is used after it is closed.
    WorkbookControlGUI *its_wbcg = wbcg;
    Sheet *its_sheet = sheet;
    close();
    sheet_print(wbcg_toplevel(its_wbcg), its_wbcg, its_sheet, false, PRINT_ACTIVE_SHEET);
}

// The sheet has the settings only while its pages are shown.
void PageSetupDialog::preview()
{
    if (!read())
        return;
    Sheet *its_sheet = sheet;
    // The sheet gets a copy of pi, and own holds the sheet's record meanwhile. The second swap
    // puts that record back, and the copy is freed when own goes. pi stays with the dialog for
    // further changes.
    Owned<PrintInformation, print_info_free> own(print_info_dup(&pi));
    its_sheet->print_info.swap(own);
    sheet_print(window(), wbcg, its_sheet, true, PRINT_ACTIVE_SHEET);
    if (IS_SHEET(its_sheet))
        its_sheet->print_info.swap(own);
}

void dialog_printer_setup(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    auto *dialog = window_dialog_new<PageSetupDialog>(
        wbcg, {"printer-setup-dialog", "print.ui", "print-setup", "sect-printing-setup"});
    if (!dialog)
        return;
    dialog->ends_with(sheet);
    dialog->pi = *sheet->print_info;
    // Has to happen before fill, which takes the margins from pi.
    print_info_take_usual_margins(&dialog->pi);
    dialog->fill();
    (void)dialog->read();
    // Taken after a first read, not straight from the sheet, because reading alone can alter the
    // record: a field rounds its number, and a top margin above the header's line is moved to it.
    // An untouched dialog then gives a record equal to this one.
    dialog->before = dialog->pi;
    dialog->clicked<&PageSetupDialog::accept>("ok");
    dialog->clicked<&PageSetupDialog::print>("print");
    dialog->clicked<&PageSetupDialog::preview>("preview");
    dialog->show();
    dialog_guard_fields(dialog->window());
}
