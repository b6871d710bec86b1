/*
 * Registers the comment object as a kind of sheet object and gives it its storage, anchoring and
 * access functions. A comment is created through cell_set_comment, which fills in the texts and
 * the anchor before handing the object to the sheet. From then on the class hooks set in
 * fill_class do the work: one follows merged cells, the others read, write, print and copy. Author
 * and text are optional strings, so "not set" travels as a null pointer through the getters and as
 * a missing attribute in the SAX output.
 */
#include "core/sheet/comment.h"

#include "base/property.h"
#include "base/text.h"
#include "core/io/xml_node.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet.h"

#include <gsf/gsf-libxml.h>

#include <utility>

static const char *text_or_null(const std::optional<std::string> &text)
{
    return text ? text->c_str() : nullptr;
}

// The comment hangs at the right edge of whatever its cell is merged with.
static void fit_to_merged_cells(SheetObject *so)
{
    // Works on a copy, so that the object's own anchor changes only through
    // sheet_object_set_anchor.
    SheetObjectAnchor anchor = so->anchor;
    const Range *merged = sheet_merge_is_corner(so->sheet, &anchor.cell_bound.start);
    const int end = merged ? merged->end.col : anchor.cell_bound.start.col;
    // The new end column goes into the copy, and the old one is compared with it. A comment in B2
    // whose cell becomes the corner of B2:D2 goes from end column 1 to 3; when the merge is undone
    // it goes back to 1. With nothing changed the anchor isn't set again.
    if (std::exchange(anchor.cell_bound.end.col, end) != end)
        sheet_object_set_anchor(so, &anchor);
}

// An attribute that is missing leaves its field as it was, so a new object keeps it unset.
static Outcome read_xml_dom(SheetObject *so, const char *, const XmlParseContext *, xmlNode *tree)
{
    auto *cc = static_cast<QdlComment *>(so);
    if (const auto author = xml_node_get_cstr(tree, "Author"))
        cell_comment_author_set(cc, author->c_str());
    if (const auto text = xml_node_get_cstr(tree, "Text"))
        cell_comment_text_set(cc, text->c_str());
    return Outcome::DONE;
}

static Outcome write_xml_dom(const SheetObject *so, const XmlParseContext *, xmlNode *tree)
{
    const auto *cc = static_cast<const QdlComment *>(so);
    xml_node_set_cstr(tree, "Author", cell_comment_author_get(cc));
    xml_node_set_cstr(tree, "Text", cell_comment_text_get(cc));
    return Outcome::DONE;
}

static void write_xml_sax(const SheetObject *so, GsfXMLOut *output)
{
    const auto *cc = static_cast<const QdlComment *>(so);
    if (cc->author)
        gsf_xml_out_add_cstr(output, "Author", cc->author->c_str());
    if (cc->text)
        gsf_xml_out_add_cstr(output, "Text", cc->text->c_str());
}

static void fill_class(QdlCommentClass *klass)
{
    klass->bounds_changed = fit_to_merged_cells;
    klass->read_xml_dom = read_xml_dom;
    klass->write_xml_dom = write_xml_dom;
    klass->write_xml_sax = write_xml_sax;
    klass->print = [](const SheetObject *, cairo_t *, double, double) {}; // the marker is for the screen alone
    // Runs on an existing destination and replaces its texts; both objects then hold strings of
    // their own.
    klass->copy = [](SheetObject *dst, const SheetObject *src) {
        auto *copy = static_cast<QdlComment *>(dst);
        const auto *cc = static_cast<const QdlComment *>(src);
        copy->author = cc->author;
        copy->text = cc->text;
    };
    klass->xml_export_name = "CellComment";

    object_class_properties<QdlComment>(
        klass, {{property_string("text"),
                 [](QdlComment *cc, const GValue *value) { cc->text = optional_text(g_value_get_string(value)); },
                 [](QdlComment *cc, GValue *value) { g_value_set_string(value, text_or_null(cc->text)); }},
                {property_boxed("markup", PANGO_TYPE_ATTR_LIST),
                 [](QdlComment *cc, const GValue *value) {
                     cc->markup.reset(static_cast<PangoAttrList *>(g_value_dup_boxed(value)));
                 },
                 [](QdlComment *cc, GValue *value) { g_value_set_boxed(value, cc->markup.get()); }}});
}

GType cell_comment_get_type()
{
    // The type is registered on the first call only; later calls return the same id.
    static const GType type = object_class_register<QdlComment, QdlCommentFields, QdlCommentClass>(
        "QdlComment", sheet_object_get_type(), fill_class);
    return type;
}

// The returned pointer is borrowed: the local reference ends with the function, and the sheet's
// ownership keeps the comment alive.
QdlComment *cell_set_comment(Sheet *sheet, const CellPos *pos, const char *author, const char *text)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(pos != nullptr, nullptr);
    const Ref cc(static_cast<QdlComment *>(g_object_new(cell_comment_get_type(), nullptr)));
    cc->author = optional_text(author);
    cc->text = optional_text(text);
    cell_comment_set_cell(cc.get(), pos);
    (void)sheet_object_set_sheet(cc.get(), sheet);
    return cc.get();
}

void cell_comment_set_cell(QdlComment *cc, const CellPos *pos)
{
    g_return_if_fail(IS_CELL_COMMENT(cc));
    g_return_if_fail(pos != nullptr);
    // Both corners of the anchor are measured from the cell's right edge and its top, so the
    // comment starts at one point. Only the end column of this one-cell range is moved later, by
    // fit_to_merged_cells.
    static constexpr int top_right_corner[] = {SO_ANCHOR_FROM_END, SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_END,
                                               SO_ANCHOR_FROM_START};
    const Range cell = {*pos, *pos};
    SheetObjectAnchor anchor;
    sheet_object_anchor_init(&anchor, &cell, nullptr, top_right_corner, SO_DIR_DOWN_RIGHT);
    sheet_object_set_anchor(cc, &anchor);
}

// The string belongs to the comment and is good only until the author is set again or the comment
// goes.
const char *cell_comment_author_get(const QdlComment *cc)
{
    g_return_val_if_fail(IS_CELL_COMMENT(cc), nullptr);
    return text_or_null(cc->author);
}

const char *cell_comment_text_get(const QdlComment *cc)
{
    g_return_val_if_fail(IS_CELL_COMMENT(cc), nullptr);
    return text_or_null(cc->text);
}

void cell_comment_author_set(QdlComment *cc, const char *author)
{
    g_return_if_fail(IS_CELL_COMMENT(cc));
    cc->author = optional_text(author);
}

void cell_comment_text_set(QdlComment *cc, const char *text)
{
    g_return_if_fail(IS_CELL_COMMENT(cc));
    cc->text = optional_text(text);
}
