/*
 * Writes the objects of sheets as XML elements and makes objects from such elements again. Each
 * class handles its own contents through write_xml_dom and read_xml_dom, while the anchor is
 * written and read here, as attributes of the same element. An element whose name leads to no
 * usable class becomes an UnknownObject, which keeps a copy of the element and writes it out again
 * on saving.
 */
#include "core/file/xml_object.h"

#include "base/text.h"
#include "core/formula/range_text.h"
#include "core/io/xml_node.h"
#include "core/sheet/comment.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstring>

// ---- Objects of classes that this program doesn't have

namespace
{
struct UnknownObjectFields {
    Owned<xmlNode, xmlFreeNode> element; // as it was read
};
struct UnknownObject : SheetObject, UnknownObjectFields {};
struct UnknownObjectClass : SheetObjectClass {};
} // namespace

// Builds the children anew with xml_element_new, so that they are made for the context being
// written and not for the document they came from. Blank text between elements is dropped.
static void copy_contents(const XmlParseContext *ctxt, const xmlNode *from, xmlNode *to)
{
    for (const xmlAttr *a = from->properties; a; a = a->next)
        xmlNewProp(to, a->name, Owned<xmlChar, xml_text_free>(xmlGetProp(from, a->name)).get());
    for (const xmlNode *child = from->children; child; child = child->next)
        if (child->type == XML_ELEMENT_NODE)
            copy_contents(ctxt, child, xml_element_new(ctxt, to, reinterpret_cast<const char *>(child->name)));
        else if (child->content && !xmlIsBlankNode(child))
            xmlNodeAddContent(to, child->content);
}

static Outcome write_unknown(const SheetObject *so, const XmlParseContext *ctxt, xmlNode *tree)
{
    const xmlNode *kept = static_cast<const UnknownObject *>(so)->element.get();
    if (!kept)
        return Outcome::REFUSED;
    xmlNodeSetName(tree, kept->name);
    copy_contents(ctxt, kept, tree);
    return Outcome::DONE;
}

static Outcome read_unknown(SheetObject *so, const char *, const XmlParseContext *, xmlNode *tree)
{
    // A deep copy of its own, because the tree belongs to the document being read and goes with
    // it.
    static_cast<UnknownObject *>(so)->element.reset(xmlCopyNode(tree, 1));
    return Outcome::DONE;
}

static void copy_unknown(SheetObject *dst, const SheetObject *src)
{
    if (const auto &element = static_cast<const UnknownObject *>(src)->element)
        static_cast<UnknownObject *>(dst)->element.reset(xmlCopyNode(element.get(), 1));
}

static GType unknown_object_get_type()
{
    static const GType type = object_class_register<UnknownObject, UnknownObjectFields, UnknownObjectClass>(
        "QdlUnknownObject", sheet_object_get_type(), [](UnknownObjectClass *klass) {
            klass->write_xml_dom = write_unknown;
            klass->read_xml_dom = read_unknown;
            klass->copy = copy_unknown;
        });
    return type;
}

// ---- Writing

xmlNode *xml_write_sheet_object(const XmlParseContext *ctxt, const SheetObject *so)
{
    const auto *klass = object_class<SheetObjectClass>(so);
    if (!klass->write_xml_dom)
        return nullptr;
    xmlNode *node =
        xml_element_new(ctxt, nullptr, klass->xml_export_name ? klass->xml_export_name : G_OBJECT_TYPE_NAME(so));
    // A class may refuse, as write_unknown does when it holds no element. The node has no parent
    // yet, so it must be freed here.
    if (refused(klass->write_xml_dom(so, ctxt, node))) {
        xmlFreeNode(node);
        return nullptr;
    }
    const SheetObjectAnchor &anchor = so->anchor;
    std::string offsets, types;
    for (int i = 0; i < 4; ++i) {
        const char *gap = i ? " " : "";
        char number[32];
        // to_chars writes a decimal point in any locale and sets no zero byte at the end, so the
        // string is built from the range it filled. Offsets of 0, 0.5, 1 and 0.25 give "0 0.5 1
        // 0.25".
        offsets +=
            gap +
            std::string(
                number,
                std::to_chars(number, std::end(number), double(anchor.offset[i]), std::chars_format::general, 15).ptr);
        types += gap + std::to_string(anchor.type[i]);
    }
    xml_node_set_cstr(node, "ObjectBound", range_name(&anchor.cell_bound));
    xml_node_set_cstr(node, "ObjectOffset", offsets.c_str());
    xml_node_set_cstr(node, "ObjectAnchorType", types.c_str());
    xml_node_set_int(node, "Direction", anchor.direction);
    return node;
}

// ---- Reading

// The names in files that aren't those of classes.
static constexpr struct {
    const char *element, *type, *flag; // a property with which it is made; or null
} kinds[] = {
    {"Rectangle", "QdlSOFilled", nullptr},
    {"Ellipse", "QdlSOFilled", "is-oval"},
    {"Line", "QdlSOLine", "is-arrow"}, // old files have these two exchanged
    {"Arrow", "QdlSOLine", nullptr},
    {"QdlGraph", "SheetObjectGraph", nullptr},
    {"SheetObjectGraphic", "QdlSOLine", nullptr},
    {"SheetObjectFilled", "QdlSOFilled", nullptr},
    {"SheetObjectText", "QdlSOFilled", nullptr},
    {"SheetObjectPolygon", "QdlSOPolygon", nullptr},
};

static SheetObject *make_object(const XmlParseContext *ctxt, const char *name)
{
    const char *type_name = name, *flag = nullptr;
    for (const auto &kind : kinds)
        if (strcmp(kind.element, name) == 0) {
            type_name = kind.type;
            flag = kind.flag;
        }
    // g_type_from_name finds only types that are already registered; the call for comments
    // registers theirs if need be.
    const GType type = strcmp(name, "CellComment") == 0 ? cell_comment_get_type() : g_type_from_name(type_name);
    // The name comes from the file and could be that of any registered type, so it must be a sheet
    // object that can be instantiated.
    if (type && g_type_is_a(type, sheet_object_get_type()) && !G_TYPE_IS_ABSTRACT(type)) {
        // A null `flag` ends the list of properties at once, and `true` is then not looked at.
        auto *so = static_cast<SheetObject *>(g_object_new(type, flag, true, nullptr));
        // xml_read_sheet_object calls this method without a test, so a class that lacks it is
        // replaced too.
        if (object_class<SheetObjectClass>(so)->read_xml_dom)
            return so;
        g_object_unref(so);
    }
    if (ctxt->io)
        qdl_io_warning_unsupported_feature(ctxt->io, text_printf(_("Unsupported object type '%s'"), name).c_str());
    return static_cast<SheetObject *>(g_object_new(unknown_object_get_type(), nullptr));
}

// Four numbers with blanks between them; all or none.
template <class T>
static bool read_four(const xmlNode *node, const char *name, double least, double most, T *numbers)
{
    const auto text = xml_node_get_cstr(node, name);
    double read[4];
    const char *p = text ? text->c_str() : "";
    for (double &number : read) {
        while (*p == ' ')
            ++p;
        // from_chars skips no blanks, hence the loop before it. A missing attribute or a fourth
        // number that isn't there, as in "0 0.5 1", gives an error here.
        const auto [next, error] = std::from_chars(p, p + strlen(p), number);
        // Put as a negation so that "nan", which from_chars accepts, is refused as well.
        if (error != std::errc() || !(number >= least && number <= most))
            return false;
        p = next;
    }
    // Copied only now, so that after a failure the caller's numbers are untouched.
    std::copy(std::begin(read), std::end(read), numbers);
    return true;
}

SheetObject *xml_read_sheet_object(const XmlParseContext *ctxt, const xmlNode *element)
{
    const char *name = reinterpret_cast<const char *>(element->name);
    Ref<SheetObject> so(make_object(ctxt, name));
    const auto read = object_class<SheetObjectClass>(so.get())->read_xml_dom;
    if (refused(read(so.get(), name, ctxt, const_cast<xmlNode *>(element))))
        return nullptr;
    // Starts from the object's own anchor: a bound or offsets that are missing or invalid leave
    // its values in place.
    SheetObjectAnchor anchor = so->anchor;
    if (const auto bound = xml_node_get_cstr(element, "ObjectBound"))
        if (Range range; parse_range(bound->c_str(), &range) && range_valid(&range))
            anchor.cell_bound = range;
    read_four(element, "ObjectOffset", -1e6, 1e6, anchor.offset);
    int types[4];
    // The limits keep the conversion to int defined. A type other than SO_ANCHOR_FROM_END counts
    // as SO_ANCHOR_FROM_START.
    if (read_four(element, "ObjectAnchorType", INT_MIN, INT_MAX, types))
        std::ranges::transform(types, anchor.type, [](int type) {
            return type == SO_ANCHOR_FROM_END ? SO_ANCHOR_FROM_END : SO_ANCHOR_FROM_START;
        });
    anchor.direction = SO_DIR_UNTRACKED;
    xml_node_get_int(element, "Direction", &anchor.direction);
    sheet_object_set_anchor(so.get(), &anchor);
    if (ctxt->current_sheet)
        (void)sheet_object_set_sheet(so.get(), ctxt->current_sheet);
    // `so` gives up its reference on return, so the caller gets one of its own to release.
    return static_cast<SheetObject *>(g_object_ref(so.get()));
}
