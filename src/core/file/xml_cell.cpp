/*
 * Turns cells into XML elements and such elements back into cells of a sheet. What both directions
 * remember from cell to cell stands in the XmlParseContext. Before writing, SharedFormulas::see
 * has to meet the cells, for only formulas that it has entered get a number when
 * xml_write_cell_and_position comes to them. In reading, xml_read_cells passes the records one by
 * one to read_cell, which chooses between array, typed value, formula and text. Formulas with a
 * number are collected on the way, so the record with a formula's text has to come before those
 * that only name its number.
 */
#include "core/file/xml_cell.h"

#include "core/file/xml_style.h"
#include "core/format/format.h"
#include "core/formula/parser.h"
#include "core/formula/typed_text.h"
#include "core/io/xml_node.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <unordered_map>

// ---- Writing

void SharedFormulas::see(XmlParseContext *ctxt, const Cell *cell)
{
    // The parts of an array formula can't be shared, and most formulas have one holder.
    const QdlExpr *expr = cell->base.expression;
    // The first meeting only puts the expression into `met`; the second one gets past this line.
    // Cells share a formula when they hold the same expression object, not when their texts are
    // equal.
    if (!expr || !qdl_expr_is_shared(expr) || cell_is_array(cell) || met.insert(expr).second)
        return;
    // 0 means that the formula is shared but has no number yet. A third holder changes nothing
    // here.
    ctxt->shared_expr_ids.try_emplace(expr, 0);
}

static void append_attribute(std::string &out, const char *name, int value)
{
    // The longest int, "-2147483648", has 11 characters. std::to_chars writes no NUL, so the text
    // ends at the pointer that it returns.
    char digits[16];
    out.append(" ").append(name).append("=\"").append(digits, std::to_chars(digits, std::end(digits), value).ptr);
    out += '"';
}

// With as many digits as it takes to read the same number again, which is 15 for nearly all.
static void append_number(std::string &out, double number)
{
    // The longest results have 24 characters, such as "-1.2345678901234567e-308". Zero is tested
    // by itself below, as it would otherwise count as tiny and become "0e+00"; 0.25 stays "0.25",
    // and 1e15 becomes "1e+15".
    char text[40];
    const double size = std::fabs(number);
    // Here the shortest form is what 15 digits give, unless it is longer.
    if (number == 0 || (size >= 1e-4 && size < 1e15))
        out.append(text, std::to_chars(text, std::end(text), number, std::chars_format::fixed).ptr);
    else
        out.append(text, std::to_chars(text, std::end(text), number, std::chars_format::scientific).ptr);
}

// Numbers need no escaping and have a form of their own, which doesn't depend on the conventions;
// values other than numbers and strings are written by them.
static void append_value(XmlParseContext *ctxt, std::string &out, const Value *v)
{
    if (v->type == VALUE_FLOAT)
        return append_number(out, v->v_float);
    if (v->type == VALUE_STRING)
        return xml_append_escaped(out, v->v_str->str, false);
    std::string text;
    value_get_as_gstring(v, text, ctxt->conventions);
    xml_append_escaped(out, text, false);
}

// The number of a shared formula, or 0; `is_first` when its text belongs to this cell.
static int shared_number(XmlParseContext *ctxt, const Cell *cell, bool *is_first)
{
    *is_first = true;
    // A formula that isn't found here is not shared: the answer is 0 and `is_first` stays true, so
    // the caller writes its text.
    const auto found = ctxt->shared_expr_ids.find(cell->base.expression);
    if (found == ctxt->shared_expr_ids.end())
        return 0;
    *is_first = found->second == 0;
    // Numbers are given while writing, not in SharedFormulas::see, so that they rise in the order
    // in which the texts appear. note_shared_formula accepts no other order.
    if (*is_first)
        found->second = ++ctxt->last_shared_expr_id;
    return found->second;
}

static OwnedExpr parse_formula(const XmlParseContext *ctxt, const ParsePos *pp, const char *text)
{
    return OwnedExpr(qdl_expr_parse_str(text, pp, QDL_EXPR_PARSE_DEFAULT, ctxt->conventions, nullptr));
}

// A formula's first holder gets ExprID="3" and the text, a later one ExprID="3" and nothing else.
// Only cells without a formula have a ValueType, and these need a value.
void xml_write_cell_and_position(XmlParseContext *ctxt, const Cell *cell, const ParsePos *pp, std::string &out,
                                 const std::string &indent)
{
    const char *prefix = ctxt->name_space ? reinterpret_cast<const char *>(ctxt->name_space->prefix) : nullptr;
    const auto append_name = [&] {
        if (prefix)
            out.append(prefix).append(":");
        out += "Cell";
    };
    const auto end = [&] {
        out += "</";
        append_name();
        out += ">\n";
    };
    out.append(indent).append("<");
    append_name();
    append_attribute(out, "Col", pp->eval.col);
    append_attribute(out, "Row", pp->eval.row);

    const QdlExpr *array = cell_is_array(cell);
    // Only the corner, where x and y are 0, carries the formula and its size. The other parts
    // still need an element: xml_read_cells allows arrays only as many cells as there are records,
    // so an array of 3 by 2 needs six.
    if (array && (array->array.x || array->array.y)) {
        out += "/>\n";
        return;
    }
    if (const QdlExpr *expr = cell->base.expression) {
        bool is_first;
        if (const int number = shared_number(ctxt, cell, &is_first))
            append_attribute(out, "ExprID", number);
        if (!is_first) {
            out += "/>\n";
            return;
        }
        if (array) {
            append_attribute(out, "Rows", array->array.rows);
            append_attribute(out, "Cols", array->array.cols);
        }
        // The bracket ends the start tag, while the equals sign belongs to the contents: read_cell
        // demands it of an array formula and skips it before parsing.
        out += ">=";
        xml_append_escaped(out, qdl_expr_as_string(expr, pp, ctxt->conventions), false);
        return end();
    }
    g_return_if_fail(cell->value != nullptr);
    // The type keeps a text such as "=A1" a text: read_cell then goes to xml_read_value and never
    // tries it as a formula.
    append_attribute(out, "ValueType", cell->value->type);
    if (cell->value->fmt) {
        out += " ValueFormat=\"";
        xml_append_escaped(out, style_format_as_XL(cell->value->fmt, false), true);
        out += '"';
    }
    out += '>';
    append_value(ctxt, out, cell->value);
    end();
}

// ---- Reading

// The cell holds the formula's text.
static void note_unread(XmlParseContext *ctxt, const Cell *cell)
{
    // All are counted, but only the first is kept with its place and text. The callers have to set
    // the cell's value before, since it is read here.
    if (ctxt->unread_formulas++ == 0)
        ctxt->first_unread =
            cell->base.sheet->name_quoted + "!" + cell_name(cell) + ": " + value_peek_string(cell->value);
}

// Answers false, and leaves the cell as it was, when the size is impossible or the block meets
// another array. When only the formula can't be parsed, the cell gets its text.
bool xml_cell_set_array_expr(XmlParseContext *ctxt, Cell *cell, const char *text, int rows, int cols)
{
    const auto [col, row] = cell->pos;
    // The sizes are compared with what is left of the sheet, because row + rows could overflow
    // with a huge number from the file. Only after this are the sums for `block` within range. The
    // product is taken in 64 bits for the same reason.
    if (rows < 1 || cols < 1 || rows > SHEET_MAX_ROWS - row || cols > SHEET_MAX_COLS - col ||
        int64_t(rows) * cols > ctxt->array_cells_left)
        return false;
    const Range block = {cell->pos, {col + cols - 1, row + rows - 1}};
    // A block that touches any part of an existing array is refused, so arrays never overlap.
    if (sheet_find_record(cell->base.sheet, block, cell_is_partial_array))
        return false;
    ParsePos pp;
    parse_pos_init_cell(&pp, cell);
    OwnedExpr expr = parse_formula(ctxt, &pp, text);
    if (!expr) {
        cell_set_value(cell, value_new_string(("{=" + std::string(text) + "}").c_str()));
        note_unread(ctxt, cell);
        return false;
    }
    // All arrays of one reading draw on the same number: with 10 records, an array of 2 by 3
    // leaves 4, and one of 5 by 1 is then refused.
    ctxt->array_cells_left -= rows * cols;
    cell_set_array_formula(cell->base.sheet, col, row, block.end.col, block.end.row, expr.release());
    return true;
}

namespace
{
// "={" formula "}(" rows "," cols ")[" x "][" y "]", as versions 0 and 1 wrote it in every cell of the array.
struct OldArray {
    // Without the braces and the equals sign, ready for parsing.
    std::string formula;
    int rows, cols, x, y;
};
} // namespace

static std::optional<OldArray> parse_old_array(const char *content)
{
    // The last brace counts, as the formula may have braces of its own: "={SUM({1,2})}(2,3)[0][1]"
    // gives "SUM({1,2})", 2 rows, 3 columns, x 0 and y 1.
    const char *end = strrchr(content, '}');
    if (strncmp(content, "={", 2) != 0 || !end)
        return std::nullopt;
    OldArray array = {std::string(content + 2, end), 0, 0, 0, 0};
    const char *p = end + 1, *stop = p + strlen(p);
    // Each entry pairs the marks that must come next with the place for the number behind them.
    // Negative numbers get through here; xml_cell_set_array_expr refuses them as sizes.
    const struct {
        const char *before;
        int *number;
    } parts[] = {{"(", &array.rows}, {",", &array.cols}, {")[", &array.x}, {"][", &array.y}};
    for (const auto &part : parts) {
        if (strncmp(p, part.before, strlen(part.before)) != 0)
            return std::nullopt;
        const auto [next, error] = std::from_chars(p + strlen(part.before), stop, *part.number);
        if (error != std::errc())
            return std::nullopt;
        p = next;
    }
    // Anything behind the last bracket means that this is no array, and the contents are then
    // taken as a formula or text.
    return strcmp(p, "]") == 0 ? std::optional(std::move(array)) : std::nullopt;
}

// The text of the cell itself, not that of its children or the blanks that indent them.
static std::optional<std::string> own_text(const CellElement &element)
{
    std::string text;
    bool has_children = false;
    for (const xmlNode *child = element.element->children; child; child = child->next)
        if (child->type == XML_TEXT_NODE)
            text += reinterpret_cast<const char *>(child->content);
        else
            has_children = true;
    // Blanks alone are a text only where the element has no children: there nothing needed
    // indenting. XML comments and CDATA sections count as children, too.
    return text.empty() || (has_children && text.find_first_not_of(" \t\r\n") == text.npos) ? std::nullopt
                                                                                            : std::optional(text);
}

// What children of the element say about the cell, in versions before 9. Returns the contents.
static std::optional<std::string> read_cell_children(XmlParseContext *ctxt, const CellElement &element, int *rows,
                                                     int *cols)
{
    Sheet *sheet = ctxt->current_sheet;
    std::optional<std::string> content;
    bool has_style = false, has_content = false;
    // Before version 2, a known style number wins, and a Style child is then passed over.
    if (int number; ctxt->file_version < 2 && xml_node_get_int(element.element, "Style", &number))
        if (const auto style = ctxt->numbered_styles.find(number); style != ctxt->numbered_styles.end()) {
            sheet_style_set_pos(sheet, element.col, element.row, mstyle_ref(style->second.get()));
            has_style = true;
        }
    xml_each_child(element.element, [&](const xmlNode *child) {
        if (xml_is_element(child, "Style") && !has_style) {
            const Range here = {{element.col, element.row}, {element.col, element.row}};
            QdlStyle *style = xml_read_style(ctxt, child);
            if (ctxt->file_version >= 2 && ctxt->file_version <= 4)
                sheet_style_apply_range(sheet, &here, style);
            else
                sheet_style_set_range(sheet, &here, style);
        } else if (xml_is_element(child, "Content")) {
            has_content = true;
            content = xml_node_get_cstr(child, nullptr);
            // Only in version 2 is the size read from the contents' element, and one number
            // without the other counts as none. For other versions the caller's numbers stay as
            // they are.
            if (ctxt->file_version == 2 &&
                !(xml_node_get_int(child, "Rows", rows) && xml_node_get_int(child, "Cols", cols)))
                *rows = *cols = 0;
        } else if (xml_is_element(child, "Comment")) {
            const CellPos pos = {element.col, element.row};
            if (const auto text = xml_node_get_cstr(child, nullptr))
                cell_set_comment(sheet, &pos, nullptr, text->c_str());
        }
    });
    // A Content child decides even when it is empty; the element's own text is asked only where
    // there is none.
    if (!has_content)
        content = own_text(element);
    return content;
}

OwnedValue xml_read_value(int type, const char *format, const char *content)
{
    // The short way for plain numbers. Text that it can't read goes on to the general conversion
    // below, which may answer null.
    if (double number; type == VALUE_FLOAT && !format && xml_text_as_double(content, &number))
        return OwnedValue(value_new_float(number));
    const OwnedFormat fmt(format ? style_format_new_XL(format, false) : nullptr);
    OwnedValue value(value_new_from_string(ValueType(type), content, fmt.get(), false));
    if (!value && type == VALUE_INTEGER) // it is too large for one, or has decimals
        value.reset(value_new_from_string(VALUE_FLOAT, content, fmt.get(), false));
    return value;
}

// A formula where the text is one; otherwise what the same text would mean if it were typed.
static void set_formula_or_text(XmlParseContext *ctxt, Cell *cell, const char *content)
{
    // An equals sign with nothing behind it is no formula and is set as text.
    const char *formula = qdl_expr_char_start_p(content);
    if (formula && *formula) {
        ParsePos pp;
        parse_pos_init_cell(&pp, cell);
        // The cell is given the expression without release(), so this function still drops its own
        // reference at the end.
        if (const OwnedExpr expr = parse_formula(ctxt, &pp, formula))
            return cell_set_expr(cell, expr.get());
    }
    cell_set_text(cell, content);
    if (content[0] == '=' && !cell_has_expr(cell) && ctxt->file_version >= 3) // before, texts had no type either
        note_unread(ctxt, cell);
}

static void note_shared_formula(XmlParseContext *ctxt, Cell *cell, int number, const char *content)
{
    // Number n has to land at index n - 1, so only the next one is accepted: with three formulas
    // in the list, 4 is entered, while another 3 or a 5 is ignored.
    if (number != int(ctxt->shared_expr_list.size()) + 1) {
        g_warning("XML-IO: Duplicate or invalid shared expression: %d", number);
        return;
    }
    // It is only a warning, since the number must take its place all the same; otherwise those
    // after it would be refused.
    if (!cell_has_expr(cell))
        g_warning("XML-IO: Shared expression with no expession? id = %d\ncontent ='%s'", number, content);
    // An array formula and a text keep their number, but no other cell can hold them.
    ctxt->shared_expr_list.emplace_back(cell_has_expr(cell) && !cell_is_array(cell)
                                            ? qdl_expr_ref(cell->base.expression)
                                            : qdl_expr_new_constant(value_dup(cell->value)));
}

static void read_cell(XmlParseContext *ctxt, const CellElement &element)
{
    Sheet *sheet = ctxt->current_sheet;
    Cell *cell = sheet_cell_get(sheet, element.col, element.row);
    // Both are asked before a cell is made: `is_new` later allows a value to be assigned directly.
    const bool is_new = !cell, has_corner = cell && cell_is_partial_array(cell); // which has made its contents
    if (is_new)
        cell = sheet_cell_new(sheet, element.col, element.row);

    const int version = ctxt->file_version;
    // Attributes that a version didn't have yet count as 0, even if the record has them. In
    // version 2 the children may still fill in the array's size.
    int rows = version >= 3 ? element.rows : 0, cols = version >= 3 ? element.cols : 0;
    const int type = version >= 3 ? element.value_type : 0, number = version >= 2 ? element.expr_id : 0;
    std::optional<std::string> own_content;
    const char *content = element.content;
    if (element.element) {
        // `content` points into `own_content`, which therefore has to live until the function
        // ends.
        own_content = read_cell_children(ctxt, element, &rows, &cols);
        content = own_content ? own_content->c_str() : nullptr;
    }
    // Not earlier, as the children read above may bring a style or comment for this part of the
    // array. Going on would write into the array itself.
    if (has_corner)
        return;
    // In version 0, contents end at the first line break. The shorter copy is complete before it
    // replaces the string into which `content` may point.
    if (content && version == 0) {
        own_content = std::string(content, strcspn(content, "\n"));
        content = own_content->c_str();
    }
    const bool is_array = rows && cols;
    if (!content && type == VALUE_STRING)
        content = ""; // an empty text is a text

    // Without contents, a number refers to a formula that has been read before: 3 means index 2.
    // Without a number, the cell is made but stays empty.
    if (!content) {
        if (number > 0 && size_t(number) <= ctxt->shared_expr_list.size())
            cell_set_expr(cell, ctxt->shared_expr_list[number - 1].get());
        else if (number)
            g_warning("XML-IO: Missing shared expression");
        return;
    }
    if (is_array) {
        if (content[0] != '=' || !xml_cell_set_array_expr(ctxt, cell, content + 1, rows, cols))
            g_warning("XML-IO: An array formula can't be read: '%s'", content);
    } else if (type) {
        // Nobody has seen a new cell yet, so its value needs no further steps.
        if (OwnedValue value = xml_read_value(type, element.format, content))
            is_new ? cell_assign_value(cell, value.release()) : cell_set_value(cell, value.release());
    } else if (const auto array = version < 2 ? parse_old_array(content) : std::nullopt) {
        // Each part repeats the whole text, but the corner alone sets the array, for all of them.
        // The others do nothing here.
        if (array->x == 0 && array->y == 0)
            xml_cell_set_array_expr(ctxt, cell, array->formula.c_str(), array->rows, array->cols);
    } else {
        set_formula_or_text(ctxt, cell, content);
    }
    // This has to follow the branches above, as it takes the expression or value from the finished
    // cell.
    if (number)
        note_shared_formula(ctxt, cell, number, content);
}

// Counts the records that lie outside of filled pages, a page being one segment of rows in one
// column. Were a segment 128 rows, 300 equal numbers from the top of a column down would fill two
// pages and leave 44.
size_t xml_count_unfilled(const CellRecords &cells)
{
    struct Page {
        CellElement first;
        int alike = 0; // to the first one
    };
    // Two missing texts are the same, but a missing one and an empty one are not.
    const auto is_same = [](const char *a, const char *b) { return a == b || (a && b && strcmp(a, b) == 0); };
    std::unordered_map<int, Page> pages;
    cells.each([&](const CellElement &cell) { // their texts stay where they are
        // No two pages get the same number, because a column is always less than SHEET_MAX_COLS.
        const int number = colrow_segment(cell.row) * SHEET_MAX_COLS + cell.col;
        Page &page = pages.try_emplace(number, Page{cell}).first->second;
        // The first record is compared with itself and so counts, too. One without a type, with a
        // formula number, an array size or children never does, which keeps its page from being
        // full.
        page.alike += cell.value_type && cell.value_type != VALUE_ERROR && !cell.expr_id && !cell.rows &&
                      !cell.element && cell.value_type == page.first.value_type &&
                      is_same(cell.format, page.first.format) && is_same(cell.content, page.first.content);
    });
    const auto filled =
        std::ranges::count_if(pages, [](const auto &numbered) { return numbered.second.alike == COLROW_SEGMENT_SIZE; });
    return cells.size() - size_t(filled) * COLROW_SEGMENT_SIZE;
}

void xml_read_cells(XmlParseContext *ctxt, const CellRecords &cells)
{
    // Each cell of an array formula has an element of its own: a formula that claims more cells than there are is
    // wrong.
    ctxt->array_cells_left = int64_t(cells.size());
    // The records' order matters here, and the allowance for arrays has to be set before the first
    // of them is read.
    cells.each([&](const CellElement &element) {
        read_cell(ctxt, element);
        sheet_gather_filling(ctxt->current_sheet, element.col, element.row);
        xml_count_progress(ctxt);
    });
}
