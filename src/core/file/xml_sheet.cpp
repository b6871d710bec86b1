/*
 * Writes a whole sheet as an element, and fills a sheet from one. Both directions first make the
 * sheet the current one in the context, since the helpers here and those for styles, settings and
 * objects find it there. Reading keeps a fixed order, because later steps use earlier ones: hidden
 * rows are sorted out after the filters, selections need the merged regions, and cells come after
 * the styles. The text of the cells isn't built with the tree but by a function left in the
 * context. A view is optional both ways, and what belongs to it is then skipped.
 */
#include "core/file/xml_sheet.h"

#include "base/text.h"
#include "core/file/xml_cell.h"
#include "core/file/xml_object.h"
#include "core/file/xml_settings.h"
#include "core/file/xml_style.h"
#include "core/file/xml_workbook.h"
#include "core/formula/range_text.h"
#include "core/io/xml_node.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet_object.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/selection.h"

#include <algorithm>

// The writer puts down every flag, so the last column matters only for files that lack the
// attribute.
static constexpr struct {
    const char *name;
    bool SheetFields::*flag;
    bool otherwise; // where the file doesn't say
} sheet_flags[] = {
    {"DisplayFormulas", &SheetFields::display_formulas, false},
    {"HideZero", &SheetFields::hide_zero, false},
    {"HideGrid", &SheetFields::hide_grid, false},
    {"HideColHeader", &SheetFields::hide_col_header, false},
    {"HideRowHeader", &SheetFields::hide_row_header, false},
    {"DisplayOutlines", &SheetFields::display_outlines, true},
    {"OutlineSymbolsBelow", &SheetFields::outline_symbols_below, true},
    {"OutlineSymbolsRight", &SheetFields::outline_symbols_right, true},
};

// ---- Columns and rows: a run of equal records is one element

// "Hidden" is 1 for a row that the filter of its list hides, 2 for one that a person hides there, and 3 for both. Elsewhere it is
// 1, and files that are older have no other number. Auto-filters know their rows; those of an advanced one are marked.
static bool is_in_advanced_filter(const Sheet *sheet, const ColRowInfo *cri)
{
    return sheet->has_filtered_rows && cri->in_filter;
}

// Writes what the first record says and how many follow with the same content. The caller must
// have made sure that the records are equal and adjoin each other.
static void write_run(const XmlParseContext *ctxt, xmlNode *parent, bool is_cols, const ColRowInfo *first, int count)
{
    xmlNode *node = xml_element_new(ctxt, parent, is_cols ? "ColInfo" : "RowInfo");
    xml_node_set_int(node, "No", first->pos);
    xml_node_set_double(node, "Unit", first->size_pts, 4);
    xml_node_set_int(node, "MarginA", first->margin_a);
    xml_node_set_int(node, "MarginB", first->margin_b);
    if (first->hard_size)
        xml_node_set_int(node, "HardSize", 1);
    // In a filter, a row hidden only by hand gives 0 + 2 * 1 = 2, and one hidden both ways gives 1
    // + 2 * 1 = 3.
    if (!first->is_seen())
        xml_node_set_int(node, "Hidden", first->in_filter ? first->filtered + 2 * first->hidden : 1);
    if (first->is_collapsed)
        xml_node_set_int(node, "Collapsed", 1);
    if (first->outline_level > 0)
        xml_node_set_int(node, "OutlineLevel", first->outline_level);
    if (is_in_advanced_filter(ctxt->current_sheet, first))
        xml_node_set_int(node, "InFilter", 1);
    // The reader takes a run without a count as a single record.
    if (count > 1)
        xml_node_set_int(node, "Count", count);
}

// Goes through the records once and keeps the start and length of the run that is still open. A
// run is written when a record comes that can't join it.
static void write_colrows(const XmlParseContext *ctxt, xmlNode *parent, bool is_cols)
{
    const ColRowCollection &infos = is_cols ? ctxt->current_sheet->cols : ctxt->current_sheet->rows;
    xmlNode *node = xml_element_new(ctxt, parent, is_cols ? "Cols" : "Rows");
    xml_node_set_double(node, "DefaultSizePts", infos.default_info.size_pts, 4);
    const ColRowInfo *first = nullptr;
    int count = 0;
    colrow_foreach(infos, 0, infos.max_used, [&](const ColRowInfo *cri) {
        // The position is compared too, as positions without a record are skipped: a run that
        // starts at 3 with 2 members can only go on at 5.
        if (first && cri->pos == first->pos + count && colrow_equal(first, cri)) {
            ++count;
            return false;
        }
        if (first)
            write_run(ctxt, node, is_cols, first, count);
        first = cri;
        count = 1;
        return false;
    });
    // The last run has no record after it to close it. With no records at all there is nothing to
    // write.
    if (first)
        write_run(ctxt, node, is_cols, first, count);
}

// The collection's own number may be higher, after a deletion for example.
static int last_used(const ColRowCollection &infos)
{
    // Stays at -1 when no column or row has a record, and goes into the file like that.
    int last = -1;
    colrow_foreach(infos, 0, infos.max_used, [&](const ColRowInfo *cri) {
        last = cri->pos;
        return false;
    });
    return last;
}

// A sheet full of such rows can still be measured in pixels, at every zoom. Some may be larger: together, by as much again.
constexpr double LARGE = 2000;

// Reads one run into the sheet. The room is shared by all runs of the same direction, and each
// takes from it what it has above the large size, so the order in the file decides which runs may
// be larger.
static void read_run(Sheet *sheet, const xmlNode *node, bool is_cols, double *room)
{
    const int limit = colrow_count(is_cols);
    int first, number, count = 1;
    double size;
    // The test is written as !(size > 0) so that it also refuses a size that is not a number. A
    // run that starts off the sheet is dropped whole.
    if (!xml_node_get_int(node, "No", &first) || first < 0 || first >= limit ||
        !xml_node_get_double(node, "Unit", &size) || !(size > 0))
        return;
    xml_node_get_int(node, "Count", &count);
    // Cuts the run at the edge of the sheet and turns a count of 0 or less into 1.
    count = std::clamp(count, 1, limit - first);
    size = std::min(size, 1e5);
    // Ten rows of 3000 take (3000 - 2000) * 10 = 10000 from the room. If less is left they get
    // 2000 each and take nothing. Sizes below 2000 make the product negative, and they give
    // nothing back.
    if (const double more = (size - LARGE) * count; more > *room)
        size = LARGE;
    else
        *room -= std::max(more, 0.0);
    ColRowInfo *cri = sheet_colrow_fetch(sheet, first, is_cols);
    if (xml_node_get_int(node, "MarginA", &number))
        cri->margin_a = number & 7;
    if (xml_node_get_int(node, "MarginB", &number))
        cri->margin_b = number & 7;
    if (xml_node_get_int(node, "Hidden", &number) && number) {
        // For a column any number but 0 hides it. For a row the two bits are kept apart for now;
        // find_hidden_by_hand settles them once the filters are known.
        cri->hidden = is_cols || number & 2;
        cri->filtered = !is_cols && number & 1;
    }
    if (xml_node_get_int(node, "Collapsed", &number) && number)
        cri->is_collapsed = true;
    // Only the low four bits are kept, so a level is never above 15.
    if (xml_node_get_int(node, "OutlineLevel", &number) && number > 0)
        cri->outline_level = number & 15;
    cri->in_filter = !is_cols && xml_node_get_int(node, "InFilter", &number) && number;
    sheet->has_filtered_rows |= cri->in_filter;
    const bool is_hard = xml_node_get_int(node, "HardSize", &number) && number & 1;
    (is_cols ? sheet_col_set_size_pts : sheet_row_set_size_pts)(sheet, first, size, is_hard);
    // The first record must be complete by now, with its size, since all others of the run are
    // made from it.
    for (int i = first + 1; i - first < count; ++i)
        colrow_copy(sheet_colrow_fetch(sheet, i, is_cols), cri);
}

static void read_colrows(Sheet *sheet, const xmlNode *sheet_element, bool is_cols)
{
    const xmlNode *node = e_xml_get_child_by_name(sheet_element, is_cols ? "Cols" : "Rows");
    if (!node)
        return;
    if (double size; xml_node_get_double(node, "DefaultSizePts", &size) && size > 0)
        (is_cols ? sheet_col_set_default_size_pts : sheet_row_set_default_size_pts)(sheet, std::min(size, LARGE));
    // One budget for all the runs below. It is counted with the number of rows for columns as
    // well.
    double room = LARGE * SHEET_MAX_ROWS;
    xml_each_child(node, [&](const xmlNode *child) { read_run(sheet, child, is_cols, &room); });

    // The depth is taken from the finished records, after the levels have been cut to their range,
    // and the gutter is set up only if there is an outline.
    int deepest = 0;
    const ColRowCollection &infos = is_cols ? sheet->cols : sheet->rows;
    colrow_foreach(infos, 0, infos.max_used, [&](const ColRowInfo *cri) {
        deepest = std::max(deepest, int(cri->outline_level));
        return false;
    });
    if (deepest)
        sheet_colrow_gutter(sheet, is_cols, deepest);
}

// Where no filter is, a person has hidden the rows.
static void find_hidden_by_hand(Sheet *sheet)
{
    // Must run after the filters are read and before anything relies on the two flags. A row
    // outside any filter with "Hidden" at 1 arrives as filtered, and leaves as hidden and not
    // filtered; rows in a filter stay as they are.
    colrow_foreach(sheet->rows, 0, sheet->rows.max_used, [](ColRowInfo *ri) {
        // This line needs the old value of filtered, which the next one clears.
        ri->hidden |= ri->filtered && !ri->in_filter;
        ri->filtered &= ri->in_filter;
        return false;
    });
}

// ---- Merged regions

void xml_write_merges(const XmlParseContext *ctxt, xmlNode *parent, const std::vector<Range> &merged)
{
    if (merged.empty())
        return;
    xmlNode *node = xml_element_new(ctxt, parent, "MergedRegions");
    for (const Range &range : merged)
        xml_element_new(ctxt, node, "Merge", range_name(&range));
}

// Returns only regions that can be read and are valid. Whether they overlap is for the caller to
// check.
std::vector<Range> xml_read_merges(const xmlNode *parent)
{
    std::vector<Range> merged;
    xml_each_child(e_xml_get_child_by_name(parent, "MergedRegions"), [&](const xmlNode *child) {
        const auto text = xml_node_get_cstr(child, nullptr);
        if (Range range; text && parse_range(text->c_str(), &range) && range_valid(&range))
            merged.push_back(range);
    });
    return merged;
}

// ---- How a view shows the sheet

static void write_selections(const XmlParseContext *ctxt, xmlNode *parent, const SheetView *sv)
{
    // The element is written without a view too, and then stays bare.
    xmlNode *node = xml_element_new(ctxt, parent, "Selections");
    if (!sv)
        return;
    // Goes from the back of the list to the front, so the range with the cursor comes last in the
    // file. The reader turns the order round again.
    for (size_t i = sv->selections.size(); i-- > 0;)
        xml_node_set_range(xml_element_new(ctxt, node, "Selection"), &sv->selections[i]);
    xml_node_set_int(node, "CursorCol", sv->edit_pos_real.col);
    xml_node_set_int(node, "CursorRow", sv->edit_pos_real.row);
}

static void read_selections(const xmlNode *sheet_element, SheetView *sv)
{
    const xmlNode *node = e_xml_get_child_by_name(sheet_element, "Selections");
    std::vector<Range> ranges;
    xml_each_child(node, [&](const xmlNode *child) {
        if (Range range; xml_node_get_range(child, &range))
            ranges.push_back(range);
    });
    // A file without selections leaves the view as it is, so the view always keeps at least what
    // it had.
    if (ranges.empty())
        return;
    sv_selection_reset(sv);
    // The last range in the file is the active one and is added by the regular call. For A, B, C
    // in the file, the list below becomes B, A, and C is added after that.
    const Range last = ranges.back();
    ranges.pop_back();
    // These are put into the list directly, so they have to be fitted to the merged regions here.
    // That needs the merges to be on the sheet already.
    for (Range &range : ranges)
        sheet_merge_find_container(sv->sheet, &range);
    sv->selections.assign(ranges.rbegin(), ranges.rend()); // there may be very many, and the cursor lies in the last
    sv_selection_add_range(sv, last.start.col, last.start.row, last.start.col, last.start.row, last.end.col,
                           last.end.row);
    // The cursor is moved only if it lies in the active range. Otherwise it stays where adding
    // that range put it.
    CellPos cursor;
    if (xml_node_get_int(node, "CursorCol", &cursor.col) && xml_node_get_int(node, "CursorRow", &cursor.row) &&
        range_contains(&sv->selections.front(), cursor.col, cursor.row))
        sv_set_edit_pos(sv, &cursor);
}

// The position and the panes always come from the same view: if this one isn't frozen but another
// of the sheet is, both are taken from that one.
static void write_layout(const XmlParseContext *ctxt, xmlNode *parent, const SheetView *sv)
{
    if (!sv)
        return;
    if (!sv_is_frozen(sv)) { // a further window begins without the panes of the first one
        const std::vector<SheetView *> &views = sv->sheet->sheet_views;
        if (const auto frozen = std::ranges::find_if(views, sv_is_frozen); frozen != views.end())
            sv = *frozen;
    }
    xmlNode *node = xml_element_new(ctxt, parent, "SheetLayout");
    xml_node_set_cellpos(node, "TopLeft", &sv->initial_top_left);
    if (!sv_is_frozen(sv))
        return;
    xmlNode *panes = xml_element_new(ctxt, node, "FreezePanes");
    xml_node_set_cellpos(panes, "FrozenTopLeft", &sv->frozen_top_left);
    xml_node_set_cellpos(panes, "UnfrozenTopLeft", &sv->unfrozen_top_left);
}

static void read_layout(const xmlNode *sheet_element, SheetView *sv)
{
    const xmlNode *node = e_xml_get_child_by_name(sheet_element, "SheetLayout");
    if (!node)
        return;
    if (CellPos pos; xml_node_get_cellpos(node, "TopLeft", &pos))
        sv_set_initial_top_left(sv, pos.col, pos.row);
    const xmlNode *panes = e_xml_get_child_by_name(node, "FreezePanes");
    // The second corner may not lie left of or above the first, and the two must differ. From A1
    // to B3 freezes a column and two rows; from A1 to A1 there would be nothing to freeze.
    if (CellPos frozen, unfrozen; panes && xml_node_get_cellpos(panes, "FrozenTopLeft", &frozen) &&
                                  xml_node_get_cellpos(panes, "UnfrozenTopLeft", &unfrozen) &&
                                  unfrozen.col >= frozen.col && unfrozen.row >= frozen.row && !(frozen == unfrozen))
        sv_freeze_panes(sv, &frozen, &unfrozen);
}

// ---- Objects

static void write_objects(const XmlParseContext *ctxt, xmlNode *parent)
{
    const Sheet *sheet = ctxt->current_sheet;
    // The element is made when the first object has something to write. Objects of a class without
    // a form in files therefore leave no empty element behind.
    xmlNode *node = nullptr;
    for (const SheetObject *so : sheet->sheet_objects)
        if (xmlNode *object = xml_write_sheet_object(ctxt, so)) {
            if (!node)
                node = xml_element_new(ctxt, parent, "Objects");
            xmlAddChild(node, object);
        }
}

static void read_objects(const XmlParseContext *ctxt, const xmlNode *sheet_element)
{
    // Each goes on top of those before it, but the file names the topmost first. They are put aside now and then, as there may
    // be very many.
    constexpr size_t MANY = 1000;
    auto &objects = ctxt->current_sheet->sheet_objects;
    // Objects that were on the sheet before are taken out, so that only new ones are in the list
    // while it is turned round. They go back at the end, below all the others.
    const std::vector<SheetObject *> lowest = std::exchange(objects, {});
    std::vector<SheetObject *> all;
    // New objects stand at the front, so a batch is in the reverse order of the file. A and B from
    // the file stand as B, A, and are put aside as A, B.
    const auto put_aside = [&] {
        all.insert(all.end(), objects.rbegin(), objects.rend());
        objects.clear();
    };
    xml_each_child(e_xml_get_child_by_name(sheet_element, "Objects"), [&](const xmlNode *child) {
        // Reading gives a new reference, which this holds and drops at the end of the step; the
        // sheet has its own. The value may be null, and then nothing was added.
        Ref<SheetObject> so(xml_read_sheet_object(ctxt, child));
        // Keeps the list short while objects are put at its front, where each one has to move
        // those behind it.
        if (objects.size() >= MANY)
            put_aside();
    });
    put_aside();
    all.insert(all.end(), lowest.begin(), lowest.end());
    objects = std::move(all);
}

// ---- The sheet

void xml_write_sheet(XmlParseContext *ctxt, xmlNode *parent, Sheet *sheet)
{
    ctxt->current_sheet = ctxt->style_sheet = sheet;
    // Null when the file is written without a workbook view. Selections and layout allow for that.
    const SheetView *sv = ctxt->workbook_view ? sheet_get_view(sheet, ctxt->workbook_view) : nullptr;
    xmlNode *node = xml_element_new(ctxt, parent, "Sheet");
    for (const auto &[name, flag, otherwise] : sheet_flags)
        xml_node_set_bool(node, name, sheet->*flag);
    if (sheet->tab_color)
        xml_node_set_color(node, "TabColor", sheet->tab_color.get());
    if (sheet->tab_text_color)
        xml_node_set_color(node, "TabTextColor", sheet->tab_text_color.get());
    // This and the protection are written only when they differ from the usual state.
    if (!sheet->visibility)
        xml_node_set_bool(node, "Visible", false);
    if (sheet->is_protected)
        xml_node_set_bool(node, "Protected", true);

    xml_element_new(ctxt, node, "Name", sheet->name_unquoted.c_str());
    xml_element_new(ctxt, node, "MaxCol", std::to_string(last_used(sheet->cols)).c_str());
    xml_element_new(ctxt, node, "MaxRow", std::to_string(last_used(sheet->rows)).c_str());
    xml_element_new(ctxt, node, "Zoom", text_printf("%f", sheet->last_zoom_factor_used).c_str());
    xml_write_names(ctxt, node, sheet->names);
    if (sheet->print_info)
        xml_write_print_info(ctxt, node, sheet->print_info.get());
    xml_write_styles(ctxt, node, sheet_style_get_list(sheet, nullptr), sheet);
    write_colrows(ctxt, node, true);
    write_colrows(ctxt, node, false);
    write_selections(ctxt, node, sv);
    write_objects(ctxt, node);
    // Leaves a function that writes the cells when the text of this element is wanted, so they
    // never stand in the tree. It keeps the pointers to the sheet and the context, and both must
    // live until it has run.
    ctxt->contents[xml_element_new(ctxt, node, "Cells")] = [=](XmlText &out, const std::string &indent) {
        sheet_look_at_cells(sheet, whole_sheet, [&](const Cell *cell) {
            // A cell with neither a formula nor a value has nothing to say here; its style is
            // written with the styles.
            if (!cell_has_expr(cell) && cell_is_empty(cell))
                return;
            const ParsePos pp = {cell->pos, sheet, sheet->workbook};
            xml_write_cell_and_position(ctxt, cell, &pp, out.text, indent);
            // Lets text go on its way while the cells are still being written, so that a large
            // sheet needn't be held as one string.
            out.pass_on_full();
        });
    };
    xml_write_merges(ctxt, node, sheet_merge_get_all(sheet));
    write_layout(ctxt, node, sv);
    xml_write_filters(ctxt, node);
    xml_write_solver(ctxt, node);
    xml_write_scenarios(ctxt, node);
}

static void read_flags(const xmlNode *element, Sheet *sheet)
{
    for (const auto &[name, flag, otherwise] : sheet_flags) {
        // Sets the default first, so that a sheet that had other flags doesn't keep them when the
        // file is silent.
        sheet->*flag = otherwise;
        xml_node_get_bool(element, name, &(sheet->*flag));
    }
    xml_node_get_bool(element, "Protected", &sheet->is_protected);
    // One colour is enough to set the tab, and the other is then passed as null.
    StyleColor *tab = xml_node_get_color(element, "TabColor"), *text = xml_node_get_color(element, "TabTextColor");
    if (tab || text)
        sheet_set_tab_color(sheet, tab, text);
}

// Fills a sheet that the caller has made. The order of the steps below is part of how it works.
void xml_sheet_read(XmlParseContext *ctxt, const xmlNode *element, Sheet *sheet)
{
    ctxt->current_sheet = ctxt->style_sheet = sheet;
    SheetView *sv = sheet_get_view(sheet, ctxt->workbook_view);
    read_flags(element, sheet);
    if (sheet->print_info)
        xml_read_print_info(ctxt, element);
    xml_read_styles(ctxt, element);
    if (!xml_styles_tell_results(element))
        ctxt->sheets_with_stored_looks.push_back(ctxt->current_sheet);
    xml_read_numbered_styles(ctxt, element);
    read_colrows(sheet, element, true);
    read_colrows(sheet, element, false);
    // Regions are added one at a time, so the check sees those before it: of two that overlap, the
    // first in the file wins. A region of one cell is no merge and is left out.
    for (const Range &range : xml_read_merges(element))
        if (sheet_merge_get_overlap(sheet, &range).empty() && !range_is_singleton(&range))
            (void)sheet_merge_add(sheet, &range, false, QDL_CMD_CONTEXT(ctxt->io));
    xml_read_filters(ctxt, element);
    find_hidden_by_hand(sheet);
    if (sv)
        read_selections(element, sv);
    read_objects(ctxt, element);
    // The cells were collected apart from the tree, under the address of their element. An element
    // that isn't in that table brings none.
    if (const xmlNode *cells = e_xml_get_child_by_name(element, "Cells"))
        if (const auto found = ctxt->read->cells.find(cells); found != ctxt->read->cells.end())
            xml_read_cells(ctxt, found->second);
    sheet_filters_find_next_below(sheet);
    xml_read_solver(ctxt, element);
    xml_read_scenarios(ctxt, element);
    if (sv)
        read_layout(element, sv);
    // The numbers belong to this sheet's element alone, so they are dropped once the cells have
    // used them, before another sheet is read.
    ctxt->numbered_styles.clear();
    sheet_flag_recompute_spans(sheet);

    // The zoom is set in any case, and is 1 for a file without the element.
    double zoom = 1;
    if (const xmlNode *node = e_xml_get_child_by_name(element, "Zoom"))
        xml_node_get_double(node, nullptr, &zoom);
    sheet_set_zoom_factor(sheet, zoom, false, false);
}
