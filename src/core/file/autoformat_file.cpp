/*
 * Loads autoformat templates from XML files and finds the category folders that hold them. The
 * folders named in the preferences are searched for subfolders with a readable ".category" file,
 * and those with equal names are joined into groups. A group is then turned into templates by
 * reading the XML files in each of its folders. Each template is checked for its root and
 * namespace, then read member by member, and one bad member rejects the whole file. The templates
 * point back into the group that they came from.
 */
#include "core/file/autoformat_file.h"

#include "core/file/xml_style.h"
#include "core/io/cmd_context.h"
#include "core/io/xml_node.h"
#include "core/prefs/prefs.h"

#include <glib/gi18n-lib.h>
#include <libxml/parser.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <tuple>

static const char *const template_namespace = "http://quadrel.example/autoformat-template/v1";
static const char *const category_namespace = "http://quadrel.example/autoformat-category/v1";

using Document = Owned<xmlDoc, xmlFreeDoc>;

// The parser stays off the network and prints no messages of its own, so a null document is the
// only sign of a file that can't be read or parsed.
static Document read_document(const std::string &filename)
{
    return Document(xmlReadFile(filename.c_str(), nullptr, XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING));
}

// The root, if it has that name and declares that namespace.
static xmlNode *root_of(xmlDoc *document, const char *name, const char *name_space)
{
    xmlNode *root = xmlDocGetRootElement(document);
    // The namespace is looked up by its address, so the file may bind it to whatever prefix it
    // likes.
    const bool is_right = root && xml_is_element(root, name) &&
                          xmlSearchNsByHref(document, root, reinterpret_cast<const xmlChar *>(name_space));
    return is_right ? root : nullptr;
}

// An attribute in the user's language.
static std::string translated(const xmlNode *node, const char *attribute)
{
    // Empty text must not go to gettext, which answers it with the header of the message
    // catalogue.
    const std::string text = xml_node_get_cstr(node, attribute).value_or("");
    return text.empty() ? text : _(text.c_str());
}

// When one of the two elements is missing, a warning is given and the other is still used. The
// limits below are applied in either case.
static void read_placement(const xmlNode *node, FormatColRowInfo *info)
{
    const xmlNode *placement = e_xml_get_child_by_name(node, "Placement");
    const xmlNode *dimensions = e_xml_get_child_by_name(node, "Dimensions");
    if (!placement || !dimensions)
        g_warning("%s needs both a Placement and Dimensions", reinterpret_cast<const char *>(node->name));
    if (placement) {
        xml_node_get_int(placement, "offset", &info->offset);
        xml_node_get_int(placement, "offset_gravity", &info->offset_gravity);
    }
    if (dimensions)
        xml_node_get_int(dimensions, "size", &info->size);
    // Nothing is further away than a sheet is long, and sums of these numbers stay small.
    info->offset = std::clamp(info->offset, -SHEET_MAX_ROWS, SHEET_MAX_ROWS);
    info->size = std::clamp(info->size, -SHEET_MAX_ROWS, SHEET_MAX_ROWS);
}

// A number that isn't allowed is left out.
static void read_frequency(const xmlNode *node, TemplateMember *member)
{
    // The field's own type is deduced, so that one reader serves the enum and the integers. The
    // range is checked before the cast, so `direction` never gets a number outside its enum. With
    // a "skip" of -1 there is a warning and the field keeps what it had.
    const auto read = [&](const char *name, int least, int most, auto *field) {
        int number;
        if (!xml_node_get_int(node, name, &number))
            return;
        if (number >= least && number <= most)
            *field = std::remove_pointer_t<decltype(field)>(number);
        else
            g_warning("%s can't be %d", name, number);
    };
    read("direction", FREQ_DIRECTION_NONE, FREQ_DIRECTION_VERTICAL, &member->direction);
    read("repeat", -1, G_MAXINT, &member->repeat);
    read("skip", 0, SHEET_MAX_ROWS, &member->skip);
    read("edge", 0, SHEET_MAX_ROWS, &member->edge);
}

// A member needs both a Frequency and a Style, while Row and Col may be absent and unknown
// elements are passed over. Repeated elements only cause a warning.
static bool read_member(const XmlParseContext *ctxt, const xmlNode *node, TemplateMember *member)
{
    bool has_frequency = false;
    xml_each_child(node, [&](const xmlNode *child) {
        if (xml_is_element(child, "Row"))
            read_placement(child, &member->row);
        else if (xml_is_element(child, "Col"))
            read_placement(child, &member->col);
        else if (xml_is_element(child, "Frequency")) {
            // The second one is still read over the first, so the valid numbers that it gives win.
            if (has_frequency)
                g_warning("Multiple Frequency specs");
            read_frequency(child, member);
            has_frequency = true;
        } else if (xml_is_element(child, "Style")) {
            if (member->mstyle)
                g_warning("Multiple Styles");
            member->mstyle = StyleRef(xml_read_style(ctxt, child));
        }
    });
    if (has_frequency && member->mstyle)
        return true;
    // When both are missing, only Frequency is named.
    g_warning("Invalid Member, missing %s", has_frequency ? "Style" : "Frequency");
    return false;
}

// On false the template may be partly filled, so the caller has to drop it.
static bool read_template(FormatTemplate *ft, xmlDoc *document, const xmlNode *root)
{
    const xmlNode *information = e_xml_get_child_by_name_by_lang(root, "Information");
    const xmlNode *members = e_xml_get_child_by_name(root, "Members");
    if (!information || !members)
        return false;
    ft->author = translated(information, "author");
    ft->name = translated(information, "name");
    ft->description = translated(information, "description");

    const OwnedXmlContext ctxt(xml_parse_ctx_new(document, root->ns, nullptr));
    ctxt->file_version = 4; // its styles set what they name, and leave the rest of a cell's style alone
    bool is_good = true;
    // Once a child has failed, `is_good` stops the later ones from being read. A child that isn't
    // a Member fails the template too.
    xml_each_child(members, [&](const xmlNode *node) {
        TemplateMember member;
        is_good = is_good && xml_is_element(node, "Member") && read_member(ctxt.get(), node, &member);
        if (is_good)
            ft->members.push_back(std::move(member));
    });
    return is_good;
}

FormatTemplate *format_template_new_from_file(const char *filename, QdlCmdContext *cc)
{
    g_return_val_if_fail(filename != nullptr, nullptr);
    // The overload with an error code doesn't throw. A path that can't be examined counts as
    // absent, and null is returned without a message.
    if (std::error_code error; !std::filesystem::exists(filename, error))
        return nullptr;
    const auto fail = [&](const char *message) {
        qdl_cmd_context_error_import(cc, message);
        return nullptr;
    };
    const Document document = read_document(filename);
    if (!document)
        return fail(_("Error while trying to load autoformat template"));
    // This is asked separately because `root_of` returns null both for an empty tree and for a
    // wrong root, and the two get different messages.
    if (!xmlDocGetRootElement(document.get()))
        return fail(_("Invalid xml file. Tree is empty?"));
    const xmlNode *root = root_of(document.get(), "FormatTemplate", template_namespace);
    if (!root)
        return fail(_("Is not an autoformat template file"));
    // Owned until the release at the end, so that a failed read frees the half-built template.
    OwnedTemplate ft(format_template_new());
    if (!read_template(ft.get(), document.get(), root))
        return fail(_("Error while trying to build tree from autoformat template file"));
    ft->filename = filename;
    return ft.release();
}

// ---- Categories

static std::optional<FormatTemplateCategory> quadrel_xml_read_format_template_category(const std::string &directory)
{
    // A folder without a readable ".category" file, or whose file has no name in it, isn't a
    // category and gives an empty result. A missing description is accepted and becomes empty
    // text.
    const Document document = read_document(directory + "/.category");
    const xmlNode *root = document ? root_of(document.get(), "FormatTemplateCategory", category_namespace) : nullptr;
    const xmlNode *information = root ? e_xml_get_child_by_name(root, "Information") : nullptr;
    const auto name = information ? xml_node_get_cstr(information, "name") : std::nullopt;
    if (!name)
        return {};
    return FormatTemplateCategory{directory, access(directory.c_str(), W_OK) == 0, *name,
                                  xml_node_get_cstr(information, "description").value_or("")};
}

// What is in a folder that can be read; nothing in another.
static std::vector<std::filesystem::path> entries(const std::string &directory)
{
    std::vector<std::filesystem::path> result;
    std::error_code error;
    // An error ends the loop instead of throwing, and the entries found until then are kept.
    for (std::filesystem::directory_iterator it(directory, error), end; !error && it != end; it.increment(error))
        result.push_back(it->path());
    return result;
}

std::vector<FormatTemplateCategoryGroup> category_group_list_get()
{
    std::vector<std::string> directories = {qdl_app_prefs->autoformat_sys_dir, qdl_app_prefs->autoformat_usr_dir};
    const auto &extra = qdl_app_prefs->autoformat_extra_dirs;
    directories.insert(directories.end(), extra.begin(), extra.end());

    std::vector<FormatTemplateCategory> categories;
    for (const std::string &directory : directories)
        for (const auto &entry : entries(directory))
            if (std::error_code error;
                !entry.filename().string().starts_with('.') && std::filesystem::is_directory(entry, error))
                if (auto category = quadrel_xml_read_format_template_category(entry))
                    categories.push_back(std::move(*category));
    // Sorts downwards by name, then by folder, which puts equal names side by side as the grouping
    // below needs. For example, A in /a, B in /x and A in /b become B /x, A /b, A /a. Group A then
    // ends with the description from /a.
    std::sort(categories.begin(), categories.end(), [](const auto &a, const auto &b) {
        return std::tie(a.name, a.directory) > std::tie(b.name, b.directory);
    });

    std::vector<FormatTemplateCategoryGroup> groups;
    for (FormatTemplateCategory &category : categories) {
        if (groups.empty() || groups.back().name != category.name)
            groups.push_back({{}, category.name, {}});
        // This copy has to come before the category is moved away in the next statement.
        groups.back().description = category.description; // in the end that of the first folder
        groups.back().categories.push_back(std::move(category));
    }
    return groups;
}

// Each template keeps a pointer to an element of `group.categories`, so that vector must not be
// changed either while the templates are in use.
std::vector<OwnedTemplate> category_group_get_templates_list(const FormatTemplateCategoryGroup &group,
                                                             QdlCmdContext *cc)
{
    std::vector<OwnedTemplate> templates;
    for (const FormatTemplateCategory &category : group.categories)
        for (const auto &entry : entries(category.directory)) {
            const std::string name = entry.filename();
            // Five characters are the least for a name before the extension, so a file called just
            // ".xml" is skipped.
            if (name.size() < 5 || !name.ends_with(".xml"))
                continue;
            // A file that fails is reported and left out, and the remaining ones are still read.
            if (OwnedTemplate ft{format_template_new_from_file(entry.c_str(), cc)}) {
                ft->category = &category;
                templates.push_back(std::move(ft));
            } else
                g_warning(_("Invalid template file: %s"), entry.c_str());
        }
    // Compares by the rules of the user's locale. Being stable, the sort keeps templates of equal
    // names in the order of their categories.
    std::stable_sort(templates.begin(), templates.end(), [](const OwnedTemplate &a, const OwnedTemplate &b) {
        return g_utf8_collate(a->name.c_str(), b->name.c_str()) < 0;
    });
    return templates;
}
