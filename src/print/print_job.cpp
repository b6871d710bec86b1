/*
 * Turns sheets into the pages of a job, and draws one page at a time with cairo. print_job_add
 * appends the pages of the layout, each with the form it was laid out for; print_one_page hands
 * one to a PagePrinter made for that page alone. That draws the header, the footer and the body,
 * which is up to four blocks: the repeated rows and columns and the page's own cells, with objects
 * over the cells. The page count given to headers is the job's at that moment, so add every sheet
 * before printing the first page.
 */
#include "print/print_job.h"

#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet_object.h"
#include "core/style/style_font.h"
#include "core/workbook/workbook.h"
#include "print/print_cells.h"

#include <algorithm>
#include <cairo-pdf.h>
#include <glib/gi18n-lib.h>

// What the margins leave for the cells.
static double printable_width(const PrintForm &form)
{
    return form.width - form.pi.margins.left - form.pi.margins.right;
}

// The cells keep clear of the body's margin and of the header's or footer's, whichever reaches
// further in. With a height of 842, a top of 72, a header of 36, a bottom of 50 and a footer of
// 60, 842 - 72 - 60 = 710 is left.
static double printable_height(const PrintForm &form)
{
    const auto &margins = form.pi.margins;
    return form.height - std::max(margins.top.points, margins.header) - std::max(margins.bottom.points, margins.footer);
}

void print_job_add(SheetPrintJob *job, Sheet *sheet, const Range *range, const std::shared_ptr<const PrintForm> &form)
{
    // The layout gets its room from the same two functions that body() centres and clips with. If
    // they differed, pages would be cut or stand off centre.
    for (const PrintPage &page :
         print_lay_out_sheet(sheet, range, form->pi, printable_width(*form), printable_height(*form)))
        job->pages.push_back({page, form});
}

namespace
{

class PagePrinter {
public:
    PagePrinter(cairo_t *cr, const SheetPrintJob *job, size_t index)
        : cr(cr), page(job->pages[index]), form(*page.form), pi(form.pi),
          sheet(page.sheet), render_info{sheet, int(index) + 1, int(job->pages.size()),
                                         OwnedValue(value_dup(job->date_time.get()))}
    {
    }
    void print();

private:
    void band(const PrintHF &hf, bool is_header);
    void body();
    std::optional<RepeatedColumns> repeated_columns() const;
    void block(const Range &range, double x, double y, int col_before, int row_before);
    void objects(const Range &range, double x, double y);
    bool shows(const SheetObject *so, const Range &range) const;
    void outline(double x, double y, double width, double height, const std::vector<double> &dashes = {});

    cairo_t *const cr;
    // References into the job: its list of pages must not grow while the printer lives. The
    // constructor takes form from page and pi from form, so the fields have to stay in this order.
    const PrintJobPage &page;
    const PrintForm &form;
    const PrintInformation &pi;
    Sheet *const sheet;
    const HFRenderInfo render_info;
};

// Of what a page shows; `part` is the page's.
double width_of(const Sheet *sheet, const Range &range, const PrintPart &part = {})
{
    // The end column is part of the range, hence the + 1: columns 2 to 4 are measured from the
    // start of 2 to the start of 5. A part with a size stands for the range's only column, of
    // which the page shows just that much.
    return part.size > 0 ? part.size : sheet_col_get_distance_pts(sheet, range.start.col, range.end.col + 1);
}

double height_of(const Sheet *sheet, const Range &range, const PrintPart &part = {})
{
    return part.size > 0 ? part.size : sheet_row_get_distance_pts(sheet, range.start.row, range.end.row + 1);
}

} // namespace

// For whoever looks for a fault in the layout.
void PagePrinter::outline(double x, double y, double width, double height, const std::vector<double> &dashes)
{
    if (print_debugging <= 0)
        return;
    cairo_save(cr);
    cairo_set_source_rgb(cr, 0, 0, 0);
    cairo_set_line_width(cr, 0.25);
    cairo_set_dash(cr, dashes.data(), int(dashes.size()), 0);
    cairo_rectangle(cr, x, y, width, height);
    cairo_stroke(cr);
    cairo_restore(cr);
}

// ---- Headers and footers

// The texts stand in the band between their own margin and that of the cells.
void PagePrinter::band(const PrintHF &hf, bool is_header)
{
    const auto &margins = pi.margins;
    const double edge = is_header ? margins.header : margins.footer;
    const double body = is_header ? margins.top.points : margins.bottom.points;
    // Distances from the paper's edge, with a point to spare on both sides. A header at 36 over
    // cells at 72 gives 35 to 73, a band 38 high; with both at 72 it would be 2 high, and nothing
    // is drawn.
    const double near = std::min(edge, body) - 1, far = std::max(edge, body) + 1;
    const double left = margins.left - 1, width = form.width - margins.right - left;
    if (far - near < 8 || width < 6)
        return;

    cairo_save(cr);
    const double top = is_header ? near : form.height - far;
    // Comes before the clip, which would cut off the outer half of the line.
    outline(left, top, width, far - near, {1, 2, 3, 4, 5, 6});
    cairo_rectangle(cr, left, top, width, far - near);
    cairo_clip(cr);
    cairo_set_source_rgb(cr, 0, 0, 0);
    const QdlAppPrefs &prefs = *qdl_app_prefs;
    const OwnedFont font(style_font_new(sheet->context.get(), prefs.printsetup_hf_font_name.c_str(),
                                        prefs.printsetup_hf_font_size, 1, prefs.printsetup_hf_font_bold,
                                        prefs.printsetup_hf_font_italic));
    const Ref<PangoContext> context = print_pango_context(cr, 1);
    hf_draw(cr, context.get(), font->font_descr, hf, render_info, margins.left, printable_width(form),
            is_header ? edge : form.height - edge, is_header ? 0 : 1);
    cairo_restore(cr);
}

// ---- The sheet

// What repeats apart from the cells beside it shows an object whole or not at all: a slice of it would cover the headings.
bool PagePrinter::shows(const SheetObject *so, const Range &range) const
{
    const Range &place = *sheet_object_get_range(so), &own = page.range;
    // Measured, not counted: rows without height in between don't set the two apart. With rows 0
    // and 1 repeated and a page from row 10, an object on rows 1 to 3 is left out of the repeated
    // block. On a page from row 2 it is drawn in both blocks, each clipped to its share, and the
    // pieces meet.
    const bool rows_apart = sheet_row_get_distance_pts(sheet, range.end.row + 1, own.start.row) > 0;
    const bool cols_apart = sheet_col_get_distance_pts(sheet, range.end.col + 1, own.start.col) > 0;
    return range_overlap(&place, &range) &&
           (!rows_apart || (range.start.row <= place.start.row && place.end.row <= range.end.row)) &&
           (!cols_apart || (range.start.col <= place.start.col && place.end.col <= range.end.col));
}

// In the order in which they cover each other.
void PagePrinter::objects(const Range &range, double x, double y)
{
    const auto &objects = sheet->sheet_objects;
    // The first in the list is drawn last and so ends up on top.
    for (size_t i = objects.size(); i-- > 0;) {
        const SheetObject *so = objects[i];
        if (!sheet_object_can_print(so) || !shows(so, range))
            continue;
        double coords[4];
        sheet_object_position_pts_get(so, coords);
        cairo_save(cr);
        // The corners can come in either order, hence the minimum here and the absolute sizes
        // below. They count from the sheet's origin: an object at 300, in a range that starts at
        // 250 and is drawn at x = 40, comes to 90.
        cairo_translate(cr, x + std::min(coords[0], coords[2]) - sheet_col_get_distance_pts(sheet, 0, range.start.col),
                        y + std::min(coords[1], coords[3]) - sheet_row_get_distance_pts(sheet, 0, range.start.row));
        sheet_object_print(so, cr, std::abs(coords[2] - coords[0]), std::abs(coords[3] - coords[1]));
        cairo_restore(cr);
    }
}

// None where they stand right before the page's own, as on the sheet.
std::optional<RepeatedColumns> PagePrinter::repeated_columns() const
{
    const int first = pi.repeat_left.range.start.col, last = pi.repeat_left.range.end.col, own = page.range.start.col;
    if (!page.repeat_cols || sheet_col_get_distance_pts(sheet, last + 1, own) <= 0)
        return {};
    return RepeatedColumns{first, last, own, page.cols_go_on};
}

void PagePrinter::block(const Range &range, double x, double y, int col_before, int row_before)
{
    // A part belongs to the page's own column or row. The repeated ones beside it are drawn whole,
    // so they get an empty part.
    const bool has_own_cols = range.start.col == page.range.start.col,
               has_own_rows = range.start.row == page.range.start.row;
    const PrintPart across = has_own_cols ? page.across : PrintPart(), down = has_own_rows ? page.down : PrintPart();
    const double width = width_of(sheet, range, across), height = height_of(sheet, range, down);
    cairo_save(cr);
    if (!has_own_rows) { // no line of a text goes on over the page's own cells
        cairo_rectangle(cr, x - 1, y - 1, width + 3, height + 3);
        cairo_clip(cr);
    }
    print_cell_range(
        cr, sheet, range, x, y,
        {!pi.print_grid_lines, pi.print_black_and_white, col_before, row_before, repeated_columns(), across, down});
    cairo_restore(cr);
    cairo_save(cr);
    outline(x, y, width, height);
    cairo_rectangle(cr, x, y, width, height);
    cairo_clip(cr);
    // Moved back by what earlier pages showed of a split column or row, so that an object goes on
    // where it was cut.
    objects(range, x - across.from, y - down.from);
    cairo_restore(cr);
}

void PagePrinter::body()
{
    const Range &own = page.range, &rows = pi.repeat_top.range, &cols = pi.repeat_left.range;
    const double repeat_height = page.repeat_rows ? height_of(sheet, rows) : 0;
    const double repeat_width = page.repeat_cols ? width_of(sheet, cols) : 0;
    // Size on paper, for centring only. The repeat sizes stay unscaled, as they serve as offsets
    // below, after cairo_scale.
    const double width = (width_of(sheet, own, page.across) + repeat_width) * page.scale_x;
    const double height = (height_of(sheet, own, page.down) + repeat_height) * page.scale_y;
    const double title_width = pi.print_titles ? sheet_col_get_default_size_pts(sheet) : 0;
    const double title_height = pi.print_titles ? sheet_row_get_default_size_pts(sheet) : 0;

    double x = pi.margins.left, y = std::max(pi.margins.top.points, pi.margins.header);
    if (pi.center_horizontally)
        x += (printable_width(form) - title_width - width) / 2;
    if (pi.center_vertically)
        y += (printable_height(form) - title_height - height) / 2;
    if (pi.print_grid_lines) {
        x += 1;
        y += 1;
    } else {
        x -= sheet_colrow_get_default(sheet, true)->margin_a;
        y -= sheet_colrow_get_default(sheet, false)->margin_a;
    }
    x += title_width; // the room for the headings stays empty, and isn't scaled
    y += title_height;

    cairo_save(cr);
    outline(x - 1, y - 1, printable_width(form) + 2, printable_height(form) + 2);
    constexpr double last_line = 24; // of a text that goes on on the next page
    // Set before the scale, so the extra room is in points of paper whatever the page's scale.
    cairo_rectangle(cr, x - 1, y - 1, printable_width(form) + 2, printable_height(form) + 2 + last_line);
    cairo_clip(cr);
    cairo_translate(cr, x, y);
    cairo_scale(cr, page.scale_x, page.scale_y);
    const int last_col = page.repeat_cols ? cols.end.col : -1, last_row = page.repeat_rows ? rows.end.row : -1;
    if (page.repeat_rows && page.repeat_cols)
        block({{cols.start.col, rows.start.row}, {cols.end.col, rows.end.row}}, 0, 0, -1, -1);
    if (page.repeat_rows)
        block({{own.start.col, rows.start.row}, {own.end.col, rows.end.row}}, repeat_width, 0, last_col, -1);
    if (page.repeat_cols)
        block({{cols.start.col, own.start.row}, {cols.end.col, own.end.row}}, 0, repeat_height, -1, last_row);
    // Last, so that the page's own cells lie over whatever the repeated blocks let spill.
    block(own, repeat_width, repeat_height, last_col, last_row);
    cairo_restore(cr);
}

void PagePrinter::print()
{
    cairo_surface_t *surface = cairo_get_target(cr);
    // Other kinds of surface take no label: the call would put them into an error state. The label
    // goes to the current page, so it is set while that page is being drawn.
    if (cairo_surface_get_type(surface) == CAIRO_SURFACE_TYPE_PDF)
        cairo_pdf_surface_set_page_label(surface, hf_format_render(_("&[PAGE]"), &render_info).c_str());
    band(pi.header, true);
    band(pi.footer, false);
    body();
}

// The index counts from 0, while the page number in headers is one more. The checks come first
// because the constructor already reads the page; when one fails, nothing is drawn.
void print_one_page(const SheetPrintJob *job, cairo_t *cr, size_t index)
{
    g_return_if_fail(job != nullptr);
    g_return_if_fail(cr != nullptr);
    g_return_if_fail(index < job->pages.size());
    g_return_if_fail(IS_SHEET(job->pages[index].sheet));
    PagePrinter(cr, job, index).print();
}
