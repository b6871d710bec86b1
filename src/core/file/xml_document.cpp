/*
 * Reads XML in parts into a libxml2 tree and writes such a tree as text. The parser's callbacks
 * share one Reading: they pass most elements on to libxml2's own tree builder, but turn cells into
 * compact records and reduce repeated styles to one element as soon as an element ends, so the
 * tree stays small. The root decides through `version_of` whether reading goes on and how cells
 * are taken. The result has a tree or none; an error text tells a failed document from an unknown
 * one. Writing walks the tree without recursion and lets functions supply the contents of chosen
 * elements.
 */
#include "core/file/xml_document.h"

#include "base/memory.h"
#include "base/text.h"
#include "core/io/xml_node.h"
#include "core/value/cell_name.h"
#include "core/value/value.h"

#include <libxml/SAX2.h>
#include <libxml/parser.h>

#include <glib/gi18n-lib.h>

#include <array>
#include <cstring>

// ---- Cells in short

void CellRecords::add(const CellElement &cell)
{
    // Few cells need these fields, so they lie in a list of their own and the record just says
    // whether there is an entry.
    const bool has_rest = cell.expr_id || cell.rows || cell.cols || cell.element;
    records.push_back({uint16_t(cell.row), uint8_t(cell.col), uint8_t(cell.value_type), cell.content != nullptr,
                       cell.format != nullptr, has_rest});
    // Both texts go into one string with their closing zeros, format first. No position is stored,
    // so they can be found again only by going through the records in order.
    for (const char *text : {cell.format, cell.content})
        if (text)
            texts.append(text, strlen(text) + 1);
    if (has_rest)
        rests.push_back({cell.expr_id, cell.rows, cell.cols, cell.element});
}

// ---- Reading

// A tree this deep is no workbook: only constraints and scenarios lie in each other, as many as there are.
constexpr int DEEPEST = 1000;
constexpr size_t LONGEST_CELL = 16 * size_t(VALUE_LONGEST_TEXT); // somebody may have typed more than formulas give
constexpr size_t MUCH_TEXT = 32 << 20;                           // up to there nobody looks how much memory there is

namespace
{
struct Reading {
    XmlDocument result;
    // Belongs to the caller of xml_document_read and is used during that call.
    const std::function<int(xmlNode *root)> *version_of;
    int version = XML_VERSION_UNKNOWN;
    int depth = 0;
    int chain_depth = 0;    // of the innermost link of the chain in which the parser is
    size_t text_length = 0; // since the last mark
    std::string fatal;

    const xmlNode *styles_element = nullptr;                 // in which the parser is
    std::unordered_map<std::string, const xmlNode *> styles; // the first `Style` of each text

    const xmlNode *cells_element = nullptr; // in which the parser is
    CellRecords *cells = nullptr;
    // From version 9 on a cell is attributes and text alone, which are taken as the parser finds them.
    bool without_elements = false;
    // 0 outside a cell, 1 in its element, more in anything inside it. Stays 0 where cells are
    // built as elements.
    int depth_in_cells = 0;
    int cells_beyond = 0; // where no sheet has a place for them
    CellElement cell;
    // Own the texts to which `cell` points, until keep_cell has copied them.
    std::string format, content;
};
} // namespace

static Reading &reading(void *parser)
{
    return *static_cast<Reading *>(static_cast<xmlParserCtxt *>(parser)->_private);
}

static bool is_named(const xmlChar *name, const char *wanted)
{
    return strcmp(reinterpret_cast<const char *>(name), wanted) == 0;
}

static void give_up(void *parser, const char *reason)
{
    // Set before stopping, so that a message from the parser about the stop doesn't replace the
    // reason.
    reading(parser).fatal = reason;
    xmlStopParser(static_cast<xmlParserCtxt *>(parser));
}

// Attributes with other names are passed over. The value needn't end with a zero.
static void take_attribute(Reading &r, const char *name, std::string_view value)
{
    static constexpr struct {
        const char *name;
        int CellElement::*number;
    } numbers[] = {
        {"Col", &CellElement::col},        {"Row", &CellElement::row},   {"ValueType", &CellElement::value_type},
        {"ExprID", &CellElement::expr_id}, {"Rows", &CellElement::rows}, {"Cols", &CellElement::cols}};
    for (const auto &known : numbers)
        if (strcmp(name, known.name) == 0) {
            xml_text_as_int(value, &(r.cell.*known.number));
            return;
        }
    if (strcmp(name, "ValueFormat") == 0) {
        // Copied because `value` may point into the parser's buffer, while the cell needs a text
        // that ends with a zero.
        r.format = value;
        r.cell.format = r.format.c_str();
    }
}

static void keep_cell(Reading &r)
{
    static constexpr int known_types[] = {VALUE_EMPTY, VALUE_BOOLEAN, VALUE_INTEGER,
                                          VALUE_FLOAT, VALUE_ERROR,   VALUE_STRING};
    const CellElement &cell = r.cell;
    // Also catches an element without a position.
    if (cell.col < 0 || cell.row < 0)
        return;
    // Counted here and reported in a single warning at the end, not once for each cell.
    if (cell.col >= SHEET_MAX_COLS || cell.row >= SHEET_MAX_ROWS) {
        ++r.cells_beyond;
        return;
    }
    // 0 stands for no type, so the text is later read like typed text instead of being refused.
    if (std::find(std::begin(known_types), std::end(known_types), cell.value_type) == std::end(known_types))
        r.cell.value_type = 0;
    // Copies the texts, so the caller's may change or vanish afterwards.
    r.cells->add(cell);
}

static void invalid_cell(const char *name)
{
    fprintf(stderr, "xml_read_cell: invalid element type %s, 'Cell' expected`\n", name);
}

// Runs when the element has ended and its children are complete. Its node may be gone on return.
static void keep_cell_element(Reading &r, xmlNode *node)
{
    if (!is_named(node->name, "Cell"))
        return invalid_cell(reinterpret_cast<const char *>(node->name));
    r.cell = {};
    for (const xmlAttr *attribute = node->properties; attribute; attribute = attribute->next)
        if (attribute->children)
            take_attribute(r, reinterpret_cast<const char *>(attribute->name),
                           reinterpret_cast<const char *>(attribute->children->content));
    // Must live until keep_cell below, since the cell points into it.
    const auto text = xml_node_get_cstr(node, nullptr);
    r.cell.content = text ? text->c_str() : nullptr;
    // Only what a record can't hold, child elements or a Style attribute, keeps the element in the
    // tree, and the record then points to it.
    if (xmlFirstElementChild(node) || xmlHasProp(node, reinterpret_cast<const xmlChar *>("Style")))
        r.cell.element = node;
    keep_cell(r);
    // The record has everything, so the node is freed at once and a large sheet never stands in
    // the tree as a whole.
    if (!r.cell.element) {
        xmlUnlinkNode(node);
        xmlFreeNode(node);
    }
}

// Most regions have one of few styles.
static void keep_style_region(Reading &r, xmlNode *node)
{
    const xmlNode *style = e_xml_get_child_by_name(node, "Style");
    if (!is_named(node->name, "StyleRegion")) {
        fprintf(stderr, "xml_read_style_region_ex: invalid element type %s, 'StyleRegion' expected`\n",
                reinterpret_cast<const char *>(node->name));
    } else if (Range range; style && xml_node_get_range(node, &range)) {
        // The style written as text is its key: equal texts count as the same style.
        XmlText text;
        xml_element_write(text, style, "");
        // The first region with a style stays in the tree, because later ranges point to its Style
        // element. A hundred regions with one style leave a hundred ranges and one element.
        const auto [known, is_new] = r.styles.try_emplace(std::move(text.text), style);
        r.result.styles[node->parent].push_back({range, known->second});
        if (is_new)
            return;
    }
    // Reached by repeated styles and by elements that can't be used.
    xmlUnlinkNode(node);
    xmlFreeNode(node);
}

// Whether an element that lies so deep is a part of a sheet. Objects may hold anything, what looks like a sheet, too.
static bool belongs_to_sheet(const xmlNode *node, int depth)
{
    // The root has depth 1, so a part of a sheet in a workbook has 4 and a part of the clipboard's
    // root has 2.
    constexpr int depth_of_parts = 4; // Workbook, Sheets, Sheet
    if (!node->parent || depth > depth_of_parts)
        return false;
    return is_named(node->parent->name, "Sheet") || is_named(node->parent->name, "ClipboardRange");
}

// Whether the parser, which has reached an element of that name, follows one of the two chains that sheets have.
static bool is_link(const Reading &r, const xmlNode *parent, const xmlChar *name)
{
    if (!parent || r.cells)
        return false;
    // The chain goes on when the element lies directly in its innermost link and has the same
    // name. After a Constr at depth 5, a Constr at depth 6 continues it.
    if (r.chain_depth > 0 && r.chain_depth == r.depth - 1 && xmlStrEqual(parent->name, name))
        return true;
    // A chain can begin only directly in the Solver or Scenarios element of a sheet.
    return ((is_named(name, "Constr") && is_named(parent->name, "Solver")) ||
            (is_named(name, "Scenario") && is_named(parent->name, "Scenarios"))) &&
           belongs_to_sheet(parent, r.depth - 1);
}

static void start_element(void *parser, const xmlChar *name, const xmlChar *prefix, const xmlChar *uri,
                          int namespace_count, const xmlChar **namespaces, int attribute_count, int defaulted,
                          const xmlChar **attributes)
{
    Reading &r = reading(parser);
    r.text_length = 0;
    ++r.depth;
    // Links are exempt from the depth limit, which holds for other elements. The depth must
    // already count this element, as is_link compares it with its parent's.
    if (is_link(r, static_cast<xmlParserCtxt *>(parser)->node, name))
        r.chain_depth = r.depth;
    else if (r.depth > DEEPEST)
        return give_up(parser, _("Its elements lie too deep in each other."));
    // Nothing here enters the tree: the parser's node remains the Cells element until that one
    // ends.
    if (r.cells && r.without_elements) {
        // Elements inside a cell are counted, so that their ends match, and otherwise ignored.
        if (r.depth_in_cells++ > 0)
            return;
        r.cell = {};
        r.content.clear();
        if (!is_named(name, "Cell"))
            return invalid_cell(reinterpret_cast<const char *>(name)); // without a position it isn't kept
        for (int i = 0; i < attribute_count; ++i) {
            // libxml2 gives five pointers for an attribute: name, prefix, namespace, and the start
            // and end of the value, which has no closing zero.
            const auto *attribute = reinterpret_cast<const char **>(attributes + 5 * i);
            take_attribute(r, attribute[0], {attribute[3], size_t(attribute[4] - attribute[3])});
        }
        return;
    }
    xmlSAX2StartElementNs(parser, name, prefix, uri, namespace_count, namespaces, attribute_count, defaulted,
                          attributes);
    xmlNode *node = static_cast<xmlParserCtxt *>(parser)->node;
    if (!node)
        return;
    // The root's attributes are in the tree by now, so the version can be told. For an unknown
    // root the parser stops and `fatal` stays empty, which sets this case apart from a failure.
    if (r.depth == 1) {
        r.version = (*r.version_of)(node);
        r.result.is_known = r.version != XML_VERSION_UNKNOWN;
        r.without_elements = r.version >= 9;
        if (!r.result.is_known)
            xmlStopParser(static_cast<xmlParserCtxt *>(parser));
    } else if (!r.cells && is_named(name, "Cells") && belongs_to_sheet(node, r.depth)) {
        r.cells_element = node;
        r.cells = &r.result.cells[node];
    } else if (!r.cells && !r.styles_element && is_named(name, "Styles") && belongs_to_sheet(node, r.depth)) {
        r.styles_element = node;
    }
}

static void end_element(void *parser, const xmlChar *name, const xmlChar *prefix, const xmlChar *uri)
{
    Reading &r = reading(parser);
    // Must come before the depth falls and the node is popped. Leaving a Constr at depth 6 within
    // another sets the chain back to 5; leaving the first link sets it to 0.
    if (r.chain_depth == r.depth) {
        const xmlNode *link = static_cast<xmlParserCtxt *>(parser)->node;
        const bool is_first = !link || !link->parent || !xmlStrEqual(link->parent->name, name);
        r.chain_depth = is_first ? 0 : r.depth - 1;
    }
    --r.depth;
    r.text_length = 0;
    if (r.depth_in_cells > 0) {
        // The cell is complete when its own element ends. Having no text is kept as null, which
        // readers tell from an empty one.
        if (--r.depth_in_cells == 0) {
            r.cell.content = r.content.empty() ? nullptr : r.content.c_str();
            keep_cell(r);
        }
        return;
    }
    // Fetched first, because the next call makes the parent the current node.
    xmlNode *node = static_cast<xmlParserCtxt *>(parser)->node;
    xmlSAX2EndElementNs(parser, name, prefix, uri);
    if (!node)
        return;
    if (node == r.styles_element)
        r.styles_element = nullptr;
    else if (r.styles_element && node->parent == r.styles_element)
        return keep_style_region(r, node);
    if (!r.cells)
        return;
    if (node == r.cells_element)
        r.cells = nullptr;
    else if (node->parent == r.cells_element)
        keep_cell_element(r, node);
}

static void characters(void *parser, const xmlChar *text, int length)
{
    Reading &r = reading(parser);
    // The parser delivers a long text in pieces, so the length is summed up until the next start
    // or end of an element.
    r.text_length += size_t(length);
    if (r.cells && r.text_length > LONGEST_CELL)
        return give_up(parser, _("It has a text that is too long for a cell."));
    const xmlNode *node = static_cast<xmlParserCtxt *>(parser)->node;
    if (r.depth_in_cells > 0)
        r.content.append(reinterpret_cast<const char *>(text), length);
    else if (!(r.cells && node == r.cells_element) && !(r.styles_element && node == r.styles_element))
        xmlSAX2Characters(parser, text, length);
}

static void cdata_block(void *parser, const xmlChar *text, int length)
{
    // In cells and styles such a section counts as ordinary text, so the length limit holds for it
    // and a cell's content receives it.
    if (reading(parser).cells || reading(parser).styles_element)
        characters(parser, text, length);
    else
        xmlSAX2CDataBlock(parser, text, length);
}

static void refuse_document_type(void *parser, const xmlChar *, const xmlChar *, const xmlChar *)
{
    give_up(parser, _("It declares a document type, which this program doesn't read."));
}

static void note_message(void *parser, xmlError *message)
{
    Reading &r = reading(parser);
    std::string text = message->message ? message->message : "";
    while (!text.empty() && text.back() == '\n')
        text.pop_back();
    // Lesser messages are collected as warnings. Of the fatal ones the first is kept, since later
    // ones tend to follow from it.
    if (message->level != XML_ERR_FATAL)
        r.result.warnings.push_back(std::move(text));
    else if (r.fatal.empty())
        r.fatal = std::move(text);
}

static void free_parser(xmlParserCtxt *parser)
{
    // xmlFreeParserCtxt doesn't free the document. After a success the tree has been taken out and
    // this frees null, which is allowed.
    xmlFreeDoc(std::exchange(parser->myDoc, nullptr));
    xmlFreeParserCtxt(parser);
}

XmlDocument xml_document_read(const std::function<std::string_view()> &next_part,
                              const std::function<int(xmlNode *root)> &version_of)
{
    xmlSAXHandler handler = {};
    // Fills in libxml2's own callbacks first; those set below replace some of them and call them
    // where the tree is to be built.
    xmlSAXVersion(&handler, 2);
    handler.startElementNs = start_element;
    handler.endElementNs = end_element;
    handler.characters = handler.ignorableWhitespace = characters;
    handler.cdataBlock = cdata_block;
    handler.internalSubset = refuse_document_type;
    handler.serror = note_message;

    Reading r;
    r.version_of = &version_of;
    // Without user data the callbacks receive the parser itself, which reading() and libxml2's
    // tree functions need. It is declared after `r`, to which it points, and so is freed before
    // it.
    const Owned<xmlParserCtxt, free_parser> parser(xmlCreatePushParserCtxt(&handler, nullptr, nullptr, 0, nullptr));
    if (!parser)
        return std::move(r.result);
    // Has to be set before the first part is parsed, since the callbacks reach `r` through it.
    parser->_private = &r;
    // Chains of constraints and scenarios are deeper than the usual limit. Without a document type the only entities
    // are those that stand for markup, and attributes have them as they are meant.
    xmlCtxtUseOptions(parser.get(), XML_PARSE_HUGE | XML_PARSE_NONET | XML_PARSE_NOENT);
    bool goes_on = true;
    for (size_t size = 0; goes_on;) {
        const std::string_view part = next_part();
        size += part.size();
        if (size > MUCH_TEXT && !memory_suffices(MUCH_TEXT + 4 * r.text_length)) // a long text is moved as it grows
            r.fatal = _("There is not enough memory for it.");
        // Ends with an empty part, an error or a root that isn't known; at depth 0 the root may
        // not have been reached yet. The last call tells the parser that nothing follows, which is
        // what reveals an unfinished document.
        goes_on = !part.empty() && r.fatal.empty() && (r.depth == 0 || r.result.is_known);
        xmlParseChunk(parser.get(), part.data(), int(part.size()), !goes_on);
    }
    // A parser stopped at an unknown root isn't well-formed either, but that must leave the error
    // empty.
    if (!parser->wellFormed && r.fatal.empty() && r.result.is_known)
        r.fatal = _("It isn't well-formed.");
    if (r.fatal.empty() && r.result.is_known) {
        // Taken from the parser, which would free it otherwise.
        r.result.tree.reset(std::exchange(parser->myDoc, nullptr));
    } else {
        // Records and styles point to nodes of the tree, which goes with the parser, so they can't
        // remain without it.
        r.result.cells.clear();
        r.result.styles.clear();
    }
    if (const int count = r.cells_beyond)
        r.result.warnings.push_back(
            text_printf(ngettext("%d cell has no place on a sheet, which ends at %s, and is left out.",
                                 "%d cells have no place on a sheet, which ends at %s, and are left out.", count),
                        count, cell_coord_name(SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1)));
    r.result.error = std::move(r.fatal);
    return std::move(r.result);
}

// ---- Writing

constexpr size_t BLOCK = 512 * 1024;

void XmlText::pass_on_full()
{
    // Without a target the text just grows. Called between nodes, so a block may be longer than
    // BLOCK.
    if (!target || text.size() < BLOCK)
        return;
    target(std::exchange(text, {}));
    // Some room beyond the limit, so that going a little over it doesn't move the whole text.
    text.reserve(BLOCK + 4096);
}

namespace
{
enum CharKind : char { PLAIN, MARKUP, ATTRIBUTE_MARKUP, CONTROL, BEYOND_ASCII };
} // namespace

static constexpr std::array<CharKind, 256> char_kinds = [] {
    std::array<CharKind, 256> kinds = {};
    for (int c = 0; c < 256; ++c)
        kinds[c] = c < 0x20 ? CONTROL : c >= 0x80 ? BEYOND_ASCII : PLAIN;
    // After the loop, because tab, line feed and carriage return would otherwise count as control
    // characters and be dropped. A parser turns tabs and line feeds in attributes into spaces and
    // a bare carriage return into a line feed, so they survive only as references.
    kinds['\t'] = kinds['\n'] = kinds['"'] = ATTRIBUTE_MARKUP;
    kinds['\r'] = kinds['&'] = kinds['<'] = kinds['>'] = MARKUP;
    return kinds;
}();

static const char *reference(char c)
{
    switch (c) {
    case '&':
        return "&amp;";
    case '<':
        return "&lt;";
    case '>':
        return "&gt;";
    case '"':
        return "&quot;";
    case '\t':
        return "&#9;";
    case '\n':
        return "&#10;";
    // The carriage return, the one character left among those of the two markup kinds.
    default:
        return "&#13;";
    }
}

// Copies unchanged stretches in one go. For "a<b" it stops at 1, appends "a" and the reference,
// sets `done` to 2 and appends "b" at the end. Control characters and invalid UTF-8 are left out,
// as XML can't hold them.
void xml_append_escaped(std::string &out, std::string_view text, bool in_attribute)
{
    size_t done = 0; // up to there everything is in `out`
    for (size_t i = 0; i < text.size();) {
        const CharKind kind = char_kinds[uint8_t(text[i])];
        if (kind == PLAIN || (kind == ATTRIBUTE_MARKUP && !in_attribute)) {
            ++i;
            continue;
        }
        size_t length = 1;
        if (kind == BEYOND_ASCII) {
            const gunichar c = g_utf8_get_char_validated(text.data() + i, gssize(text.size() - i));
            // For bytes that are no valid character the function returns values above this range.
            // One byte is then skipped and the search goes on at the next.
            const bool is_valid = c < 0x110000;
            if (is_valid)
                length = g_utf8_skip[uint8_t(text[i])];
            // These two are valid UTF-8 but not allowed in XML, so all their bytes are dropped.
            if (is_valid && c != 0xfffe && c != 0xffff) {
                i += length;
                continue;
            }
        }
        out.append(text, done, i - done);
        if (kind == MARKUP || kind == ATTRIBUTE_MARKUP)
            out += reference(text[i]);
        done = i += length;
    }
    out.append(text, done);
}

static const char *text_of(const xmlChar *text)
{
    return reinterpret_cast<const char *>(text);
}

static void append_name(std::string &out, const xmlNs *ns, const xmlChar *name)
{
    if (ns && ns->prefix)
        out.append(text_of(ns->prefix)).append(":");
    out += text_of(name);
}

static void append_attribute_value(std::string &out, const char *value)
{
    out += "=\"";
    xml_append_escaped(out, value, true);
    out += '"';
}

static void append_start(std::string &out, const xmlNode *node)
{
    out += '<';
    append_name(out, node->ns, node->name);
    for (const xmlNs *ns = node->nsDef; ns; ns = ns->next) {
        out += " xmlns";
        if (ns->prefix)
            out.append(":").append(text_of(ns->prefix));
        append_attribute_value(out, text_of(ns->href));
    }
    for (const xmlAttr *attribute = node->properties; attribute; attribute = attribute->next) {
        out += ' ';
        append_name(out, attribute->ns, attribute->name);
        // The value with its references resolved, in memory of its own that has to be freed; it is
        // escaped anew below.
        const Owned<xmlChar, xml_text_free> value(xmlNodeGetContent(reinterpret_cast<const xmlNode *>(attribute)));
        append_attribute_value(out, text_of(value.get()));
    }
}

static bool is_text(const xmlNode *node)
{
    return node->type == XML_TEXT_NODE || node->type == XML_CDATA_SECTION_NODE;
}

static bool holds_text(const xmlNode *node)
{
    // Looks at direct children only; text deeper down is found when the walk gets there.
    for (const xmlNode *child = node->children; child; child = child->next)
        if (is_text(child))
            return true;
    return false;
}

void xml_document_write(XmlText &out, const xmlNode *root, const XmlContents &contents)
{
    out.text += "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    xml_element_write(out, root, "", contents);
}

// Loops instead of calling itself, because chains of constraints and scenarios may be deep enough
// to exhaust the stack. Going down writes start tags, climbing back writes end tags. Nodes other
// than elements and text leave nothing.
void xml_element_write(XmlText &out, const xmlNode *root, const std::string &indent, const XmlContents &contents)
{
    // The indent stops growing at 30 levels, or 60 spaces, so that deep chains don't consist
    // mostly of blanks.
    const auto indent_of = [&](int depth) { return indent + std::string(size_t(2 * std::min(depth, 30)), ' '); };
    std::string &text = out.text;
    const xmlNode *in_text = nullptr; // the outermost element around the parser that holds text: it isn't laid out
    const xmlNode *node = root;
    for (int depth = 0;;) {
        out.pass_on_full();
        if (is_text(node)) {
            xml_append_escaped(text, text_of(node->content), false);
        } else if (node->type == XML_ELEMENT_NODE) {
            if (!in_text)
                text += indent_of(depth);
            append_start(text, node);
            // A function in `contents` takes precedence over children. It gets the indent of one
            // level further in.
            const auto writer = contents.find(node);
            if (writer != contents.end()) {
                text += ">\n";
                writer->second(out, indent_of(depth + 1));
                text += indent_of(depth) + "</";
                append_name(text, node->ns, node->name);
                text += '>';
            } else if (node->children) {
                text += '>';
                // From here to this element's end no indents or line breaks are added, as they
                // would become part of its text.
                if (!in_text && holds_text(node))
                    in_text = node;
                if (!in_text)
                    text += '\n';
                node = node->children;
                ++depth;
                continue;
            } else {
                text += "/>";
            }
            if (!in_text)
                text += '\n';
        }
        // Closes each parent whose last child has just been written. The test for the root comes
        // first, because it may have siblings, as a Style within its region does, and these aren't
        // to be written.
        while (node != root && !node->next) {
            node = node->parent;
            --depth;
            if (!in_text)
                text += indent_of(depth);
            text += "</";
            append_name(text, node->ns, node->name);
            text += '>';
            // Cleared after the end tag, which must follow the text directly, but before the line
            // break, which is outside the element again.
            if (in_text == node)
                in_text = nullptr;
            if (!in_text)
                text += '\n';
        }
        if (node == root)
            return;
        node = node->next;
    }
}
