/*
 * Writes a tree of chart objects as XML and builds it again from XML. One recursive writer serves
 * both a libxml tree and a gsf stream through a common output interface; the reader creates each
 * object inside its parent first and then fills in its data, properties and children. Child
 * elements that can't be turned into objects are kept as copies in their parent, with their data
 * registered with the graph, and are written back among its children. A shared list of the objects
 * that hold such copies lets ovg_read_again try them once more.
 */
#include "charts/persist.h"

#include "charts/chart.h"
#include "charts/dataset.h"
#include "charts/graph.h"
#include "charts/plot_registry.h"
#include "charts/xml_out.h"
#include "core/io/xml_node.h"

#include <cstring>

// ---- Objects that write and read themselves

GType ovg_persist_get_type()
{
    // The static local registers the type once, at the first call; registering the same name twice
    // would fail.
    static const GType type = g_type_register_static_simple(G_TYPE_INTERFACE, "OvgPersist", sizeof(OvgPersistIface),
                                                            nullptr, 0, nullptr, GTypeFlags(0));
    return type;
}

static const OvgPersistIface *operations(const OvgPersist *gp)
{
    // Looks the table up in the object's class without a check of its own, so callers must have
    // made sure that the object implements the interface.
    return static_cast<const OvgPersistIface *>(
        g_type_interface_peek(object_class<GTypeClass>(gp), ovg_persist_get_type()));
}

bool ovg_persist_dom_load(OvgPersist *gp, xmlNode *node)
{
    g_return_val_if_fail(IS_OVG_PERSIST(gp), false);
    return operations(gp)->dom_load(gp, node);
}

void ovg_persist_dom_save(const OvgPersist *gp, xmlNode *node)
{
    g_return_if_fail(IS_OVG_PERSIST(gp));
    operations(gp)->dom_save(gp, node);
}

void ovg_persist_sax_save(const OvgPersist *gp, GsfXMLOut *output)
{
    g_return_if_fail(IS_OVG_PERSIST(gp));
    operations(gp)->sax_save(gp, output);
}

GObject *ovg_instance_of(const char *type_name, GType base)
{
    // The name may come from a file, so it is tried before anything is made: it must be registered
    // by now, derive from `base` and not be abstract. The caller owns the result.
    const GType type = type_name ? g_type_from_name(type_name) : 0;
    if (type == 0 || !g_type_is_a(type, base) || G_TYPE_IS_ABSTRACT(type))
        return nullptr;
    return static_cast<GObject *>(g_object_new(type, nullptr));
}

void ov_xml_out_add_color(GsfXMLOut *output, const char *id, OvColor color)
{
    // Written without escaping, so the text of a colour must hold no character that is special in
    // XML.
    gsf_xml_out_add_cstr_unchecked(output, id, ov_color_as_str(color).c_str());
}

// ---- Writing

void OvgXmlTree::start(const char *name)
{
    // The new element goes below the open one and becomes the open one itself. The first has no
    // parent and isn't linked to the document; that is left to whoever takes it.
    xmlNode *element = xmlNewDocNode(node ? node->doc : doc, nullptr, reinterpret_cast<const xmlChar *>(name), nullptr);
    if (node)
        xmlAddChild(node, element);
    node = element;
}

void OvgXmlTree::end()
{
    // The outermost element stays open, so that `node` is the finished root after the last end().
    if (node->parent)
        node = node->parent;
}

void OvgXmlTree::attribute(const char *name, const char *value)
{
    xml_node_set_cstr(node, name, value);
}

void OvgXmlTree::content(const char *text)
{
    // This call takes raw text and escapes it, whereas xmlNodeSetContent would read "&" as the
    // start of an entity.
    xmlNodeAddContent(node, reinterpret_cast<const xmlChar *>(text));
}

void OvgXmlStream::start(const char *name)
{
    gsf_xml_out_start_element(output, name);
}

void OvgXmlStream::end()
{
    gsf_xml_out_end_element(output);
}

void OvgXmlStream::attribute(const char *name, const char *value)
{
    gsf_xml_out_add_cstr(output, name, value);
}

void OvgXmlStream::content(const char *text)
{
    // Without a name, gsf writes the text as content of the open element.
    gsf_xml_out_add_cstr(output, nullptr, text);
}

static void copy_element(OvgXmlOut &out, const xmlNode *element)
{
    // Works on either kind of output by going through the interface. Attributes come before
    // children because a stream can't add them once content has begun.
    out.start(reinterpret_cast<const char *>(element->name));
    for (const xmlAttr *attr = element->properties; attr; attr = attr->next) {
        const auto *name = reinterpret_cast<const char *>(attr->name);
        out.attribute(name, xml_node_get_cstr(element, name).value_or("").c_str());
    }
    for (xmlNode *child = element->children; child; child = child->next)
        if (child->type == XML_ELEMENT_NODE)
            copy_element(out, child);
        else if (xmlNodeIsText(child) && !xmlIsBlankNode(child))
            out.content(reinterpret_cast<const char *>(child->content));
    out.end();
}

static std::optional<std::string> value_text(const GValue *value)
{
    // Null stands for a null string or a type that has no text form here; write_property then
    // leaves such a value out, unless it is an object.
    switch (G_TYPE_FUNDAMENTAL(G_VALUE_TYPE(value))) {
    case G_TYPE_BOOLEAN:
        return g_value_get_boolean(value) ? "TRUE" : "FALSE";
    case G_TYPE_CHAR:
        return number_as_text(int(g_value_get_schar(value)));
    case G_TYPE_UCHAR:
        return number_as_text(unsigned(g_value_get_uchar(value)));
    case G_TYPE_INT:
        return number_as_text(g_value_get_int(value));
    case G_TYPE_UINT:
        return number_as_text(g_value_get_uint(value));
    case G_TYPE_LONG:
        return number_as_text(g_value_get_long(value));
    case G_TYPE_ULONG:
        return number_as_text(g_value_get_ulong(value));
    case G_TYPE_FLOAT:
        return number_as_text(g_value_get_float(value));
    case G_TYPE_DOUBLE:
        return number_as_text(g_value_get_double(value));
    case G_TYPE_STRING:
        if (const char *text = g_value_get_string(value))
            return text;
        return std::nullopt;
    default:
        return std::nullopt;
    }
}

static void write_property(OvgXmlOut &out, const OvgObject *obj, GParamSpec *spec)
{
    GValue value = G_VALUE_INIT;
    g_value_init(&value, spec->value_type);
    g_object_get_property(G_OBJECT(const_cast<OvgObject *>(obj)), spec->name, &value);
    const bool is_object = G_TYPE_IS_OBJECT(spec->value_type);
    const std::optional<std::string> text = value_text(&value);
    // A value at its default is left out, as a newly made object has it anyway, unless the
    // property asks to be saved always. A null object isn't written either.
    if ((spec->flags & OVG_PARAM_SAVE_ALWAYS || !g_param_value_defaults(spec, &value)) &&
        (is_object ? g_value_get_object(&value) != nullptr : text.has_value())) {
        out.start("property");
        out.attribute("name", spec->name);
        if (!is_object)
            out.content(text->c_str());
        else if (IS_OVG_PERSIST(g_value_get_object(&value)))
            out.persist(OVG_PERSIST(g_value_get_object(&value)));
        else
            g_warning("How are we supposed to persist this ??");
        out.end();
    }
    g_value_unset(&value);
}

static void write_data(OvgXmlOut &out, const OvgDataset *set)
{
    int first, last;
    ovg_dataset_dims(set, &first, &last);
    out.start("data");
    // Both ends count. Empty dimensions are skipped, which is why each one carries its id.
    for (int dim = first; dim <= last; ++dim) {
        const OvData *data = ovg_dataset_get_dim(set, dim);
        if (!data)
            continue;
        out.start("dimension");
        out.attribute("id", std::to_string(dim).c_str());
        out.attribute("type", G_OBJECT_TYPE_NAME(data));
        out.content(ov_data_as_str(data).c_str());
        out.end();
    }
    out.end();
}

// The element with the places at which its data are now.
static xmlNode *up_to_date(const OvgUnreadElement &unread)
{
    for (const auto &[node, data] : unread.data) {
        // The data may have moved since the element was read, so their text is replaced. It is
        // emptied first and then added as raw text, since names of sheets may contain "&". The
        // result belongs to the document in `unread`.
        xmlNodeSetContent(node, nullptr);
        xmlNodeAddContent(node, reinterpret_cast<const xmlChar *>(ov_data_as_str(data.get()).c_str()));
    }
    return xmlDocGetRootElement(unread.content.get());
}

static void write_object(OvgXmlOut &out, const OvgObject *obj)
{
    out.start("OvgObject");
    if (obj->role)
        out.attribute("role", obj->role->id);
    // With a role that chose the class, the role alone is enough to make the object again. A root,
    // or an object whose class was chosen by the caller, must name it.
    if (!obj->role || obj->caller_typed)
        out.attribute("type", G_OBJECT_TYPE_NAME(obj));

    guint n = 0;
    const Owned<GParamSpec *, g_free> specs(g_object_class_list_properties(object_class<GObjectClass>(obj), &n));
    while (n-- > 0)
        if (specs.get()[n]->flags & OVG_PARAM_PERSISTENT)
            write_property(out, obj, specs.get()[n]);

    if (IS_OVG_PERSIST(obj))
        out.persist(reinterpret_cast<const OvgPersist *>(obj));
    if (IS_OVG_DATASET(obj))
        write_data(out, OVG_DATASET_CONST(obj));

    auto unread = obj->unread.begin();
    // `followers` counts the children still to be written. With three children, an element with
    // two followers waits while it is 3, and is written at 2, between the first child and the
    // second. One with more followers than there are children now comes before them all; at 0
    // whatever is left is written.
    for (size_t followers = obj->children.size();; --followers) {
        for (; unread != obj->unread.end() && (unread->followers >= followers || followers == 0); ++unread)
            copy_element(out, up_to_date(*unread));
        // Must come before the loop counts down, as an unsigned 0 would wrap around.
        if (followers == 0)
            break;
        write_object(out, obj->children[obj->children.size() - followers]);
    }
    out.end();
}

xmlNode *ovg_object_write_xml(const OvgObject *obj, xmlDoc *doc)
{
    g_return_val_if_fail(IS_OVG_OBJECT(obj), nullptr);
    OvgXmlTree out(doc);
    write_object(out, obj);
    // The element belongs to the document but isn't linked into it: the caller has to do that, or
    // free it.
    return out.node;
}

void ovg_object_write_xml_sax(const OvgObject *obj, GsfXMLOut *output)
{
    g_return_if_fail(IS_OVG_OBJECT(obj));
    OvgXmlStream out(output);
    write_object(out, obj);
}

static void free_text(xmlChar *text)
{
    // xmlFree is a variable that holds a function, not a function, and so can't be a template
    // argument itself.
    xmlFree(text);
}

std::string ovg_object_as_text(const OvgObject *obj)
{
    const Owned<xmlDoc, xmlFreeDoc> doc(xmlNewDoc(nullptr));
    // From here the document owns the elements and frees them with itself.
    xmlDocSetRootElement(doc.get(), ovg_object_write_xml(obj, doc.get()));
    xmlChar *written;
    int length;
    xmlDocDumpMemory(doc.get(), &written, &length);
    const Owned<xmlChar, free_text> owned(written);
    return std::string(reinterpret_cast<const char *>(written), size_t(length));
}

// ---- Reading

// A number, a name or a nick; of flags several, joined by "|".
static bool read_enum(const char *text, GValue *value)
{
    // Base 0 also takes hexadecimal, so "0x10" is 16. The whole text must be used up, or it counts
    // as a name.
    char *end;
    const long number = strtol(text, &end, 0);
    const bool is_number = end != text && !*end;
    if (G_VALUE_HOLDS_ENUM(value)) {
        // Peeking takes no reference. The class is there because the description of an enum or
        // flags property holds it.
        auto *klass = static_cast<GEnumClass *>(g_type_class_peek(G_VALUE_TYPE(value)));
        // A number must be one of the values of the enum; for flags below, a number is taken as it
        // is.
        const GEnumValue *found =
            is_number ? g_enum_get_value(klass, int(number)) : g_enum_get_value_by_name(klass, text);
        if (!found)
            found = g_enum_get_value_by_nick(klass, text);
        if (found)
            g_value_set_enum(value, found->value);
        return found;
    }
    unsigned flags = is_number ? unsigned(number) : 0;
    auto *klass = static_cast<GFlagsClass *>(g_type_class_peek(G_VALUE_TYPE(value)));
    const Owned<char *, g_strfreev> names(is_number ? nullptr : g_strsplit(text, "|", -1));
    // One unknown name spoils the whole, and the value stays unset. An empty text has no names and
    // gives 0.
    for (char **name = names.get(); name && *name; ++name) {
        g_strstrip(*name);
        const GFlagsValue *found = g_flags_get_value_by_name(klass, *name);
        if (!found)
            found = g_flags_get_value_by_nick(klass, *name);
        if (!found)
            return false;
        flags |= found->value;
    }
    g_value_set_flags(value, flags);
    return true;
}

bool boolean_from_text(const char *text)
{
    const char first = g_ascii_tolower(*text);
    // An empty text is true, and so is a property named without a value. "TRUE", "yes" and "2" are
    // true; "FALSE", "no" and "0" begin with neither letter and read as 0.
    return !*text || first == 't' || first == 'y' || strtol(text, nullptr, 0) != 0;
}

static bool read_value(const char *text, GValue *value)
{
    char *end = nullptr;
    const auto number = [&](auto read) {
        // Must run before the comparison, since reading is what moves `end`. If it hasn't moved,
        // there was no number; what follows a number is ignored.
        const auto result = read();
        return std::pair(end != text, result);
    };
    const auto integer = [&](gint64 least, gint64 most) {
        // Numbers out of range become the nearest limit: 3000000000 for an int gives 2147483647.
        return number([&] { return std::clamp(gint64(g_ascii_strtoll(text, &end, 0)), least, most); });
    };
    const auto natural = [&](guint64 most) {
        return number([&] { return std::min(guint64(g_ascii_strtoull(text, &end, 0)), most); });
    };
    const auto real = [&] { return number([&] { return g_ascii_strtod(text, &end); }); };
    const auto set = [&](auto setter, auto read) {
        // Without a number the value is left alone, and the answer makes set_property warn.
        if (read.first)
            setter(value, read.second);
        return read.first;
    };
    switch (G_TYPE_FUNDAMENTAL(G_VALUE_TYPE(value))) {
    case G_TYPE_CHAR:
        g_value_set_schar(value, gint8(*text));
        return true;
    case G_TYPE_UCHAR:
        g_value_set_uchar(value, guchar(*text));
        return true;
    case G_TYPE_BOOLEAN:
        g_value_set_boolean(value, boolean_from_text(text));
        return true;
    case G_TYPE_INT:
        return set(g_value_set_int, integer(G_MININT, G_MAXINT));
    case G_TYPE_LONG:
        return set(g_value_set_long, integer(G_MINLONG, G_MAXLONG));
    case G_TYPE_UINT:
        return set(g_value_set_uint, natural(G_MAXUINT));
    case G_TYPE_ULONG:
        return set(g_value_set_ulong, natural(G_MAXULONG));
    case G_TYPE_FLOAT:
        return set(g_value_set_float, real());
    case G_TYPE_DOUBLE:
        return set(g_value_set_double, real());
    case G_TYPE_ENUM:
    case G_TYPE_FLAGS:
        return read_enum(text, value);
    case G_TYPE_STRING:
        g_value_set_string(value, text);
        return true;
    default:
        return false;
    }
}

// `node`: the element, for a value that is an object.
static void set_property(OvgObject *obj, const char *name, const char *text, xmlNode *node)
{
    const GParamSpec *spec = g_object_class_find_property(object_class<GObjectClass>(obj), name);
    if (!spec) {
        g_warning("unknown property `%s' for class `%s'", name, G_OBJECT_TYPE_NAME(obj));
        return;
    }
    // Just a boolean can do without a text.
    if (!text && G_TYPE_FUNDAMENTAL(spec->value_type) != G_TYPE_BOOLEAN) {
        g_warning("could not convert NULL to type `%s' for property `%s'", g_type_name(spec->value_type), name);
        return;
    }
    GValue value = G_VALUE_INIT;
    g_value_init(&value, spec->value_type);
    bool read;
    // An object is made from the "type" of the element and then loads itself from that element. It
    // must derive from the type of the property and be able to persist; otherwise the property
    // keeps its value.
    if (node && G_TYPE_IS_OBJECT(spec->value_type)) {
        const std::optional<std::string> type = xml_node_get_cstr(node, "type");
        const Ref object(ovg_instance_of(type ? type->c_str() : nullptr, spec->value_type));
        read = IS_OVG_PERSIST(object.get()) && ovg_persist_dom_load(OVG_PERSIST(object.get()), node);
        // The value takes a reference of its own, and `object` drops the first one at the end of
        // the block.
        if (read)
            g_value_set_object(&value, object.get());
    } else
        read = read_value(text ? text : "", &value);
    if (read)
        g_object_set_property(G_OBJECT(obj), name, &value);
    else
        g_warning("could not convert string to type `%s' for property `%s'", g_type_name(spec->value_type), name);
    g_value_unset(&value);
}

void ovg_object_set_arg(const char *name, const char *value, OvgObject *obj)
{
    g_return_if_fail(IS_OVG_OBJECT(obj));
    g_return_if_fail(name != nullptr);
    // There is no element here, so a property that holds an object can't be set this way and ends
    // in a warning.
    set_property(obj, name, value, nullptr);
}

static bool is_element(const xmlNode *node, const char *name)
{
    return node->type == XML_ELEMENT_NODE && strcmp(reinterpret_cast<const char *>(node->name), name) == 0;
}

// What a "dimension" holds, or null.
static Ref<OvData> read_dimension(const xmlNode *node)
{
    const std::optional<std::string> type = xml_node_get_cstr(node, "type");
    Ref data(reinterpret_cast<OvData *>(ovg_instance_of(type ? type->c_str() : nullptr, ov_data_get_type())));
    // An unknown type, one that is no OvData, or a text that the data don't accept all end in
    // null.
    if (data && !ov_data_from_str(data.get(), xml_node_get_cstr(node, nullptr).value_or("").c_str()))
        data = {};
    return data;
}

static void read_data(OvgDataset *set, const xmlNode *node)
{
    int first, last;
    ovg_dataset_dims(set, &first, &last);
    const xmlNode *data_node = e_xml_get_child_by_name(node, "data");
    for (const xmlNode *child = data_node ? data_node->children : nullptr; child; child = child->next) {
        const std::optional<std::string> id =
            is_element(child, "dimension") ? xml_node_get_cstr(child, "id") : std::nullopt;
        // strtoul takes a minus sign, too, and the conversion to int brings "-1" back as -1, so
        // dimensions below 0 work. Ids outside the range of the set are skipped.
        const int dim = id ? int(strtoul(id->c_str(), nullptr, 0)) : 0;
        if (!id || dim < first || dim > last)
            continue;
        if (const Ref<OvData> data = read_dimension(child))
            ovg_dataset_set_dim(set, dim, static_cast<OvData *>(g_object_ref(data.get())));
    }
}

// ---- What must wait for a module

static std::vector<Weak<OvgObject>> incomplete; // objects with something unread

static OvgUnreadElement keep(const xmlNode *node, size_t followers)
{
    // A deep copy in a document of its own, so that it outlives the tree that is being read.
    std::shared_ptr<xmlDoc> doc(xmlNewDoc(nullptr), xmlFreeDoc);
    xmlDocSetRootElement(doc.get(), xmlDocCopyNode(const_cast<xmlNode *>(node), doc.get(), 1));
    OvgUnreadElement unread = {followers, std::move(doc), {}};
    // Walks the copy and not `node`, because the pointers it collects must live as long as
    // `content`. Moving the OvgUnreadElement later doesn't move the document. A dimension that
    // can't be read stays as mere text.
    const auto find_data = [&](const auto &self, xmlNode *element) -> void {
        if (is_element(element, "dimension")) {
            if (Ref<OvData> data = read_dimension(element))
                unread.data.emplace_back(element, std::move(data));
            return;
        }
        for (xmlNode *child = element->children; child; child = child->next)
            self(self, child);
    };
    find_data(find_data, xmlDocGetRootElement(unread.content.get()));
    return unread;
}

// Data that a graph knows is on the graph's sheet.
void ovg_object_unread_parent_changed(OvgObject *obj, bool was_set)
{
    // The graph is found through the parents, so this must run while the object hangs in the tree.
    // Outside a graph there is nothing to register with.
    OvgGraph *graph = obj->unread.empty() ? nullptr : ovg_object_get_graph(obj);
    if (!graph)
        return;
    for (OvgUnreadElement &unread : obj->unread)
        for (auto &[node, data] : unread.data)
            if (was_set)
                data = Ref(ovg_graph_ref_data(graph, data.get()));
            else
                ovg_graph_unref_data(graph, static_cast<OvData *>(g_object_ref(data.get())));
}

static void keep_unread(OvgObject *obj, std::vector<OvgUnreadElement> unread)
{
    // What stood there before is replaced without being taken from the graph, so callers must have
    // done that. The object is already under its parent when it is read, hence data are registered
    // here and not when it was linked.
    obj->unread = std::move(unread);
    if (obj->unread.empty())
        return;
    incomplete.emplace_back(obj);
    ovg_object_unread_parent_changed(obj, true);
}

void ovg_object_copy_unread(OvgObject *copy, const OvgObject *src)
{
    std::vector<OvgUnreadElement> copies;
    for (const OvgUnreadElement &unread : src->unread) {
        // The text is brought up to date first, since keep() reads the data of the copy from it.
        // These are then replaced by duplicates of the source's own data, paired by their order;
        // the shorter list sets the limit.
        copies.push_back(keep(up_to_date(unread), unread.followers));
        auto &data = copies.back().data;
        for (size_t i = 0; i < std::min(data.size(), unread.data.size()); ++i)
            data[i].second = Ref(ov_data_dup(unread.data[i].second.get()));
    }
    keep_unread(copy, std::move(copies));
}

static OvgObject *create(OvgObject *parent, const xmlNode *node)
{
    Ref<OvgObject> obj;
    if (const std::optional<std::string> type = xml_node_get_cstr(node, "type")) {
        obj = Ref(reinterpret_cast<OvgObject *>(ovg_instance_of(type->c_str(), ovg_object_get_type())));
        // The plot registry is asked just for names that GObject doesn't know. A known class that
        // is no chart object, or is abstract, fails at once.
        if (!obj && g_type_from_name(type->c_str()) == 0)
            obj = Ref<OvgObject>(ovg_plot_new_by_name(type->c_str()));
        if (!obj)
            return nullptr;
    }
    // Gives away a reference besides the one in `obj`, which is dropped on every way out. Null
    // tells the role to make the object.
    const auto released = [&obj] { return obj ? static_cast<OvgObject *>(g_object_ref(obj.get())) : nullptr; };
    const std::optional<std::string> role_id = xml_node_get_cstr(node, "role");
    // Just a root may lack a role; it then needs a type, or the answer is null.
    if (!role_id) {
        if (!parent)
            return released();
        g_warning("an object of a chart has no role");
        return nullptr;
    }
    const OvgObjectRole *role = parent ? ovg_object_find_role_by_name(parent, role_id->c_str()) : nullptr;
    const GType child_type = role ? g_type_from_name(role->child_type) : 0;
    // A given object must fit the class that the role demands. Without one, the role must have a
    // way to make it: its own hook, or a class that isn't abstract.
    if (!role || (obj ? !object_is_a(obj.get(), child_type) : !role->allocate && G_TYPE_IS_ABSTRACT(child_type)))
        return nullptr;
    return ovg_object_restore_by_role(parent, role, released());
}

OvgObject *ovg_object_new_from_xml(OvgObject *parent, xmlNode *node)
{
    // The object joins its parent before anything is read into it, so what follows can already
    // find the graph. Failure here is the one case that answers null; trouble further down is kept
    // in `unread` or warned about.
    OvgObject *obj = create(parent, node);
    if (!obj)
        return nullptr;
    if (IS_OVG_PERSIST(obj))
        ovg_persist_dom_load(OVG_PERSIST(obj), node);
    if (IS_OVG_DATASET(obj))
        read_data(OVG_DATASET(obj), node);

    // Whether the file has a grid for this object. If it has none, the one that plots may have
    // brought is dropped at the end.
    bool has_grid = false;
    for (xmlNode *child = node->children; child; child = child->next) {
        if (is_element(child, "property")) {
            if (const std::optional<std::string> name = xml_node_get_cstr(child, "name"))
                set_property(obj, name->c_str(), xml_node_get_cstr(child, nullptr).value_or("").c_str(), child);
            else
                g_warning("missing name for property entry");
        } else if (is_element(child, "OvgObject")) {
            const bool is_grid = xml_node_get_cstr(child, "role") == "Grid", is_second = is_grid && has_grid;
            if (is_grid && !std::exchange(has_grid, true) && IS_OVG_CHART(obj))
                ovg_chart_drop_grid(static_cast<OvgChart *>(obj)); // the plots before it brought one
            // A second grid isn't even tried. For now the element notes how many children stand
            // before it, as the final number isn't known yet.
            if (is_second || !ovg_object_new_from_xml(obj, child))
                obj->unread.push_back(keep(child, obj->children.size()));
        }
    }
    // Turns the number before into the number after: with three children in the end, an element
    // noted at 1 has 2 followers. This must precede keep_unread and any writing.
    for (OvgUnreadElement &element : obj->unread)
        element.followers = obj->children.size() - element.followers;
    keep_unread(obj, std::move(obj->unread));
    if (IS_OVG_CHART(obj) && !has_grid)
        ovg_chart_drop_grid(static_cast<OvgChart *>(obj));
    return obj;
}

void ovg_read_again()
{
    // The list is emptied first, because keep_unread and the objects read below add to it during
    // the loop.
    for (const Weak<OvgObject> &known : std::exchange(incomplete, {})) {
        const Ref<OvgObject> obj = Ref<OvgObject>::share(known.get());
        if (!obj)
            continue;
        OvgChart *chart = IS_OVG_CHART(obj.get()) ? static_cast<OvgChart *>(obj.get()) : nullptr;
        // Noted before reading, as new plots may bring a grid that the chart didn't have; it is
        // dropped again below.
        const bool had_grid = chart && chart->grid;
        // The new objects are read from the text, so it must have the present places before the
        // data leave the graph.
        std::ranges::for_each(obj->unread, up_to_date);
        // What is read now holds data of its own, and keep_unread registers the rest anew; without
        // this step those would be registered twice.
        ovg_object_unread_parent_changed(obj.get(), false);
        std::vector<OvgUnreadElement> still_unread;
        // `unread` is taken out of the object while its children are added. What fails again goes
        // back with its old place.
        for (OvgUnreadElement &unread : std::exchange(obj->unread, {}))
            if (!ovg_object_new_from_xml(obj.get(), xmlDocGetRootElement(unread.content.get())))
                still_unread.push_back(std::move(unread));
        keep_unread(obj.get(), std::move(still_unread));
        if (chart && !had_grid)
            ovg_chart_drop_grid(chart);
    }
}
