/*
 * Turns a copied region of cells into the text of a ClipboardRange element and builds a region
 * from such a text. Writing makes a tree of sizes, styles, merges and objects; the cells are not
 * in it but come from a function stored in the context's `contents`, which runs while the tree is
 * put into text. Reading leaves the parsing to xml_document_read, which collects cells and style
 * regions apart from the tree, and then fills the region from both. Cells must be read in the
 * order in which they were written, because shared formulas and array formulas refer back to
 * earlier cells.
 */
#include "base/text.h"
#include "core/file/xml_cell.h"
#include "core/file/xml_format.h"
#include "core/file/xml_object.h"
#include "core/file/xml_sheet.h"
#include "core/file/xml_style.h"
#include "core/format/format.h"
#include "core/formula/parser.h"
#include "core/formula/typed_text.h"
#include "core/io/xml_node.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_object.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cstring>

// ---- Writing

static void write_cells(XmlParseContext *ctxt, const CellRegion *cr, XmlText &out, const std::string &indent)
{
    cellregion_each_copy(cr, [&](const CellCopy &copy) {
        // Offsets in the region become places on the sheet, since relative references are written
        // as seen from there: with a base column of 2 an offset of 3 gives column 5.
        // read_cell_copy parses from the same place.
        const ParsePos pp = {
            {cr->base.col + copy.col_offset, cr->base.row + copy.row_offset}, ctxt->style_sheet, ctxt->workbook};
        xml_write_cell_and_position(ctxt, copy.cell.get(), &pp, out.text, indent);
    });
}

// Of whole columns or rows, by their places in the region. Those of the sheet's own size are left out.
static void write_sizes(const XmlParseContext *ctxt, xmlNode *root, const ColRowSizes &sizes)
{
    // Without any runs there is no element at all, and read_sizes then returns an empty list as
    // well.
    if (sizes.states.empty())
        return;
    xmlNode *node = xml_element_new(ctxt, root, sizes.is_cols ? "Cols" : "Rows");
    int place = 0;
    for (const ColRowStateRun &run : sizes.states) {
        if (!run.is_default) {
            xmlNode *child = xml_element_new(ctxt, node, sizes.is_cols ? "ColInfo" : "RowInfo");
            xml_node_set_int(child, "No", place);
            xml_node_set_int(child, "Count", run.length);
            xml_node_set_double(child, "Unit", double(run.size_pts), 4);
            xml_node_set_int(child, "HardSize", run.hard_size);
        }
        // Runs of the default size advance the place too, though nothing is written for them. Two
        // default columns followed by three of another size give one ColInfo with No 2 and Count
        // 3.
        place += run.length;
    }
}

// Gives nothing when the region is null or one of its copies has no cell; otherwise the whole text
// is built in memory.
std::optional<std::string> xml_cellregion_write(QdlCmdContext *, const CellRegion *cr)
{
    g_return_val_if_fail(cr != nullptr, std::nullopt);
    g_return_val_if_fail(std::ranges::all_of(cr->content, [](const CellCopy &copy) { return copy.cell != nullptr; }),
                         std::nullopt);
    // The replacement, if there is one, has to live to the end of the function: `cr` points into
    // it, and the function that writes the cells uses `cr` as late as xml_document_write.
    const OwnedRegion for_others = cellregion_for_other_program(cr);
    if (for_others)
        cr = for_others.get();
    const FileLocale locale;
    // Declared before the context, which refers to the document without owning it, so that the
    // context goes first.
    const Owned<xmlDoc, xmlFreeDoc> document(xmlNewDoc(reinterpret_cast<const xmlChar *>("1.0")));
    const OwnedXmlContext ctxt(xml_parse_ctx_new(document.get(), nullptr, nullptr));
    ctxt->style_sheet = cr->origin_sheet;
    ctxt->workbook = IS_SHEET(cr->origin_sheet) ? cr->origin_sheet->workbook : nullptr; // a copy outlives it
    xmlNode *root = xml_element_new(ctxt.get(), nullptr, "ClipboardRange");
    xmlDocSetRootElement(document.get(), root);
    xml_node_set_int(root, "Cols", cr->cols);
    xml_node_set_int(root, "Rows", cr->rows);
    xml_node_set_int(root, "BaseCol", cr->base.col);
    xml_node_set_int(root, "BaseRow", cr->base.row);
    if (cr->not_as_content)
        xml_node_set_int(root, "NotAsContent", 1);
    // Left out for the other convention; the reader starts from 1900 when the attribute is absent.
    if (cr->date_conv && cr->date_conv->use_1904)
        xml_node_set_int(root, "DateConvention", 1904);

    write_sizes(ctxt.get(), root, cr->brought_sizes.cols);
    write_sizes(ctxt.get(), root, cr->brought_sizes.rows);
    // xml_write_styles takes the list over, while the region keeps its own, so the list gets a
    // reference of its own to each style.
    StyleList styles;
    for (const auto &[range, style] : cr->styles)
        styles.push_back({range, OwnedStyle(mstyle_ref(style.get()))});
    xml_write_styles(ctxt.get(), root, std::move(styles));
    xml_write_merges(ctxt.get(), root, cr->merged);
    if (cellregion_has_cells(cr)) {
        // A separate pass over all cells, because the first cell of a shared formula must already
        // carry its number when it is written, before the others are reached.
        SharedFormulas shared;
        for (const CellCopy &copy : cr->content)
            shared.see(ctxt.get(), copy.cell.get());
        // Stored under its node and called by xml_element_write in place of children. It captures
        // by reference, so the context and `cr` must still be there when the text is made.
        ctxt->contents[xml_element_new(ctxt.get(), root, "Cells")] = [&](XmlText &out, const std::string &indent) {
            write_cells(ctxt.get(), cr, out, indent);
        };
    }
    if (!cr->objects.empty()) {
        xmlNode *objects = xml_element_new(ctxt.get(), root, "Objects");
        for (const SheetObject *so : cr->objects) {
            const Ref copy = cellregion_object_for_other_program(cr, so);
            // An object for which no element is made is left out.
            if (xmlNode *object = xml_write_sheet_object(ctxt.get(), copy ? copy.get() : so))
                xmlAddChild(objects, object);
        }
    }
    // No target is set, so pass_on_full leaves everything here and the result is complete at the
    // end.
    XmlText text;
    xml_document_write(text, root, ctxt->contents);
    return std::move(text.text);
}

// ---- Reading

static QdlExpr *parse_formula(const XmlParseContext *ctxt, const ParsePos &pp, const char *text)
{
    // The text comes without its leading "=". The caller owns the result, which is null when the
    // text can't be parsed; no reason is asked for.
    return qdl_expr_parse_str(text, &pp, QDL_EXPR_PARSE_DEFAULT, ctxt->conventions, nullptr);
}

namespace
{
// An array formula whose corner was read; the elements of its other cells follow.
struct ReadArray {
    // In places on the sheet, not in offsets of the region.
    Range range;
    // Starts as the number of cells without the corner, 5 for an array of 3 by 2, and falls with
    // each element that finds its place in the range. What is left at the end shows that the array
    // was copied in part.
    int64_t missing;
};
} // namespace

// What the cell holds; nothing when the text of an array formula can't be read.
static TypedInput read_contents(const XmlParseContext *ctxt, const ParsePos &pp, const CellElement &element,
                                const char *content)
{
    TypedInput input;
    // The size is looked at first, then the type, and a text with neither is taken like something
    // typed by the user.
    if (element.rows > 0 && element.cols > 0) {
        if (element.rows > SHEET_MAX_ROWS || element.cols > SHEET_MAX_COLS)
            return input;
        QdlExpr *formula = content[0] == '=' ? parse_formula(ctxt, pp, content + 1) : nullptr;
        // The corner is place 0, 0 of the array and alone holds the formula; read_cell_copy makes
        // the other cells with null instead.
        if (formula)
            input.expr = qdl_expr_new_array(0, 0, element.cols, element.rows, formula);
    } else if (element.value_type) {
        // `input` holds plain pointers, so the value is released to it and the caller hands it on
        // to the cell. An unreadable text leaves null, and the cell stays empty.
        input.value = xml_read_value(element.value_type, element.format, content).release();
    } else {
        // A text that begins like a formula but has nothing after that, or doesn't parse, falls
        // through to the typed text below, so it isn't lost.
        const char *formula = qdl_expr_char_start_p(content);
        input.expr = formula && *formula ? parse_formula(ctxt, pp, formula) : nullptr;
        const OwnedFormat format(element.format ? style_format_new_XL(element.format, false) : nullptr);
        if (!input.expr)
            input = parse_text_value_or_expr(&pp, content, format.get(), nullptr);
    }
    return input;
}

// Adds one cell to the region. The shared formulas in the context and `arrays` grow from call to
// call, so a cell that refers to another must come after it.
static void read_cell_copy(XmlParseContext *ctxt, CellRegion *cr, Sheet *sheet, const CellElement &element,
                           std::vector<ReadArray> &arrays)
{
    CellCopy copy = {element.col - cr->base.col, element.row - cr->base.row, Owned<Cell, cell_destroy>(cell_new()), {}};
    Cell *cell = copy.cell.get();
    // The cell has its offset as its position, while `pp` keeps the place on the sheet for
    // parsing. With a base column of 2, an element in column 5 is stored at 3 but parsed at 5.
    cell->pos = {copy.col_offset, copy.row_offset};
    // The cell needs a value in any case: below it is replaced only when a constant was read, and
    // it may be copied into the shared list.
    cell_assign_value(cell, value_new_empty());
    ParsePos pp;
    parse_pos_init(&pp, nullptr, sheet, element.col, element.row);

    // Keeps the text of a Content child alive as long as `content` points to it. Such a child
    // takes precedence over the element's own text.
    std::optional<std::string> own_content;
    const char *content = element.content;
    if (element.element)
        if (const xmlNode *child = e_xml_get_child_by_name(element.element, "Content")) {
            own_content = xml_node_get_cstr(child, nullptr);
            content = own_content ? own_content->c_str() : nullptr;
        }
    // An empty string leaves no text in the element. Without this it would be taken for a cell
    // that refers to a shared or an array formula.
    if (!content && element.value_type == VALUE_STRING)
        content = "";

    // Numbers begin at 1, so with two formulas in the list 1 and 2 can be referred to and a new
    // one must be 3.
    const size_t shared_count = ctxt->shared_expr_list.size();
    if (content) {
        TypedInput input = read_contents(ctxt, pp, element, content);
        if (input.value)
            cell_assign_value(cell, input.value);
        cell->base.expression = input.expr;
        // The corner opens an array for the elements after it. At column 3, row 4, with 2 columns
        // and 3 rows, it reaches to column 4, row 6, and 5 cells are missing.
        if (input.expr && input.expr->oper == QDL_EXPR_OP_ARRAY)
            arrays.push_back({{{element.col, element.row},
                               {element.col + input.expr->array.cols - 1, element.row + input.expr->array.rows - 1}},
                              int64_t(input.expr->array.cols) * input.expr->array.rows - 1});
        // A number out of turn is reported and not stored. A numbered cell without an ordinary
        // formula still enters the list, as a constant with its value, so that the numbers after
        // it keep matching their places.
        if (element.expr_id && size_t(element.expr_id) != shared_count + 1)
            g_warning("XML-IO: Duplicate or invalid shared expression: %d", element.expr_id);
        else if (element.expr_id)
            ctxt->shared_expr_list.emplace_back(input.expr && input.expr->oper != QDL_EXPR_OP_ARRAY
                                                    ? qdl_expr_ref(input.expr)
                                                    : qdl_expr_new_constant(value_dup(cell->value)));
    } else if (element.expr_id > 0 && size_t(element.expr_id) <= shared_count) {
        cell->base.expression = qdl_expr_ref(ctxt->shared_expr_list[element.expr_id - 1].get());
    } else if (element.expr_id) {
        g_warning("XML-IO: Missing shared expression");
    } else {
        // Searched from the end, so where ranges overlap the corner read last wins.
        const auto array = std::find_if(arrays.rbegin(), arrays.rend(), [&](const ReadArray &a) {
            return range_contains(&a.range, element.col, element.row);
        });
        if (array != arrays.rend()) {
            const auto &[start, end] = array->range;
            // The place within the array, counted from its corner. In the array from column 3, row
            // 4, the cell at column 4, row 6 becomes 1, 2.
            cell->base.expression = qdl_expr_new_array(element.col - start.col, element.row - start.row,
                                                       end.col - start.col + 1, end.row - start.row + 1, nullptr);
            --array->missing;
        }
    }
    if (cell->base.expression)
        cell->base.flags |= CELL_EXPR_PENDING;
    cr->content.push_back(std::move(copy));
}

// Builds runs without gaps from the first place up to the last accepted element; what follows has
// no run. With a count of -1, as for objects alone, no element is accepted.
static ColRowSizes read_sizes(const xmlNode *root, bool is_cols, int count)
{
    constexpr double largest = 2000; // points
    ColRowSizes sizes = {is_cols, 0, {}};
    int place = 0;
    xml_each_child(e_xml_get_child_by_name(root, is_cols ? "Cols" : "Rows"), [&](const xmlNode *child) {
        int first = -1, length = 0, is_hard = 0;
        double size = 0;
        xml_node_get_int(child, "No", &first);
        xml_node_get_int(child, "Count", &length);
        xml_node_get_int(child, "HardSize", &is_hard);
        // Elements must go forward without overlap and end within the region; others are skipped.
        // Subtracting avoids an overflow of first + length: with 10 columns, No 7 and Count 4 fail
        // because 4 > 3. The negated comparison also refuses a size that is no number.
        if (first < place || length < 1 || length > count - first || !xml_node_get_double(child, "Unit", &size) ||
            !(size > 0 && size <= largest))
            return;
        if (first > place)
            sizes.states.push_back({.length = first - place, .is_default = true});
        sizes.states.push_back({.length = length, .size_pts = float(size), .hard_size = is_hard != 0});
        place = first + length;
    });
    return sizes;
}

static int clipboard_version(xmlNode *root)
{
    // A version below 9 makes the document reader treat cells as elements that may have children,
    // which read_cell_copy expects for Content.
    return xml_is_element(root, "ClipboardRange") ? 8 : XML_VERSION_UNKNOWN;
}

CellRegion *xml_cellregion_read(QdlCmdContext *cc, Sheet *sheet, std::string_view buffer)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    while (buffer.ends_with('\0')) // other programs may count it
        buffer.remove_suffix(1);
    // Hands over the whole buffer at the first call and an empty part at the second, which ends
    // the reading.
    const XmlDocument document = xml_document_read([&] { return std::exchange(buffer, {}); }, clipboard_version);
    if (!document.tree) {
        // Without a tree, an empty error means that the root had another name, as opposed to a
        // text that couldn't be parsed.
        const bool is_other_document = document.error.empty();
        qdl_cmd_context_error_import(cc, is_other_document ? _("Clipboard is in unknown format")
                                                           : _("Unparsable xml in clipboard"));
        return nullptr;
    }
    const FileLocale locale;
    const xmlNode *root = xmlDocGetRootElement(document.tree.get());
    const OwnedXmlContext ctxt(xml_parse_ctx_new(document.tree.get(), nullptr, nullptr));
    ctxt->style_sheet = sheet;
    ctxt->workbook = sheet->workbook;
    ctxt->read = &document;

    OwnedRegion cr(cellregion_new(nullptr));
    xml_node_get_int(root, "Cols", &cr->cols);
    xml_node_get_int(root, "Rows", &cr->rows);
    xml_node_get_int(root, "BaseCol", &cr->base.col);
    xml_node_get_int(root, "BaseRow", &cr->base.row);
    // A region that has objects and no cells gives -1 for both sizes, which would otherwise be
    // refused.
    const bool has_only_objects = cr->cols == -1 && cr->rows == -1 && e_xml_get_child_by_name(root, "Objects");
    if ((!has_only_objects && (cr->cols < 1 || cr->rows < 1)) || cr->cols > SHEET_MAX_COLS ||
        cr->rows > SHEET_MAX_ROWS || cr->base.col < 0 || cr->base.row < 0 || cr->base.col >= SHEET_MAX_COLS ||
        cr->base.row >= SHEET_MAX_ROWS) {
        qdl_cmd_context_error_import(cc, _("Clipboard is in unknown format"));
        return nullptr;
    }
    int ignored, first_year = 1900;
    xml_node_get_int(root, "DateConvention", &first_year);
    cr->date_conv = {first_year == 1904};
    // The presence of the attribute counts, not its number.
    cr->not_as_content = xml_node_get_int(root, "NotAsContent", &ignored);

    cr->brought_sizes = {read_sizes(root, true, cr->cols), read_sizes(root, false, cr->rows)};
    // The region takes a reference of its own, to keep the style beyond this call.
    xml_each_style_region(ctxt.get(), root, [&](const Range &range, QdlStyle *style) {
        cr->styles.push_back({range, OwnedStyle(mstyle_ref(style))});
    });
    cr->merged = xml_read_merges(root);
    // Outlives the loop over the cells, because whether an array is whole is known only after the
    // last of them.
    std::vector<ReadArray> arrays;
    for (const auto &[element, cells] : document.cells)
        cells.each([&](const CellElement &cell) { read_cell_copy(ctxt.get(), cr.get(), sheet, cell, arrays); });
    // Only whole array formulas can be pasted as such.
    cr->not_as_content |= std::ranges::any_of(arrays, [](const ReadArray &array) { return array.missing != 0; });
    xml_each_child(e_xml_get_child_by_name(root, "Objects"), [&](const xmlNode *child) {
        if (SheetObject *so = xml_read_sheet_object(ctxt.get(), child))
            cr->objects.push_back(so);
    });
    // The last of each comes first, as everywhere a region is filled one by one.
    std::ranges::reverse(cr->styles);
    std::ranges::reverse(cr->merged);
    return cr.release();
}
