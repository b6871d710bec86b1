/*
 * Turns numbers, booleans, colours, cell positions and ranges into text for libxml2 nodes, and
 * back. The typed getters take their text from xml_node_get_cstr and the typed setters hand theirs
 * to xml_node_set_cstr, directly or through the integer forms, so the choice between attribute and
 * content is made in those two. Colours go through one formatter, which the stream writers at the
 * end share, so they look alike in a tree and in a stream. The lookups by child name share one
 * walk, find_child, and differ only in the predicate they pass.
 */
#include "core/io/xml_node.h"

#include "base/text.h"
#include "core/value/cell_name.h"
#include "office/color.h"

#include <charconv>
#include <cmath>
#include <cstring>

using XmlOwnedText = Owned<xmlChar, xml_text_free>;

// xmlChar is an unsigned char, so only the pointer's type changes; nothing is copied or converted.
static const xmlChar *xml(const char *text)
{
    return reinterpret_cast<const xmlChar *>(text);
}

// ---- Numbers

// Blanks and a plus sign may stand in front.
static std::string_view number_start(std::string_view text)
{
    // std::from_chars skips no blanks and takes no plus sign, so both are removed here.
    while (!text.empty() && g_ascii_isspace(text.front()))
        text.remove_prefix(1);
    // In "+-5" the plus stays, so that the parse fails instead of giving -5.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text.remove_prefix(1);
    return text;
}

bool xml_text_as_int(std::string_view text, int *val)
{
    text = number_start(text);
    // Only the error code is looked at, not where the parse stopped: "12.7" gives 12. On failure
    // from_chars leaves *val as it was.
    return std::from_chars(text.data(), text.data() + text.size(), *val).ec == std::errc();
}

bool xml_text_as_double(std::string_view text, double *val)
{
    text = number_start(text);
    double read;
    // from_chars also accepts "inf" and "nan", which are refused here. Reading into a local first
    // keeps *val untouched in that case.
    if (std::from_chars(text.data(), text.data() + text.size(), read).ec != std::errc() || !std::isfinite(read))
        return false;
    *val = read;
    return true;
}

std::string xml_double_as_text(double val, int precision)
{
    char text[400]; // the largest number has 309 digits before the point
    if (precision < 0 || precision > 15)
        precision = 15;
    const auto general = [&] {
        return std::string(text, std::to_chars(text, std::end(text), val, std::chars_format::general, precision).ptr);
    };
    const double size = std::fabs(val);
    // Numbers of ordinary size get up to `precision` significant digits, so 0.5 becomes "0.5". The
    // rest, 0 among them, are tried with six fixed decimals first: 1e9 becomes
    // "1000000000.000000".
    if (size > 1e-5 && size < 1e9)
        return general();
    const std::string fixed(text, std::to_chars(text, std::end(text), val, std::chars_format::fixed, 6).ptr);
    double again = 0;
    // Below 1, six decimals may cut digits off, so the text is read back and compared. 1e-7 would
    // become "0.000000", which reads as 0, and is written as "1e-07" instead; 0 itself survives
    // the check.
    const bool loses_digits = size < 1 && (!xml_text_as_double(fixed, &again) || again != val);
    // With the point and six decimals, 114 characters leave room for 107 digits in front; 1e200 is
    // longer and gets an exponent.
    return loses_digits || fixed.size() > 114 ? general() : fixed;
}

// ---- Values of an element

std::optional<std::string> xml_node_get_cstr(const xmlNode *node, const char *name)
{
    g_return_val_if_fail(node != nullptr, std::nullopt);
    // An element without children counts as having no value, whereas an attribute that is there
    // but empty gives an empty string.
    if (!name && !node->children)
        return std::nullopt;
    // Both calls return an allocated copy, which the owner frees once the string has been made
    // from it.
    const XmlOwnedText text(name ? xmlGetProp(node, xml(name)) : xmlNodeGetContent(node));
    return text ? std::optional<std::string>(reinterpret_cast<char *>(text.get())) : std::nullopt;
}

std::optional<std::string> xml_child_text(const xmlNode *node, const char *name)
{
    const xmlNode *child = e_xml_get_child_by_name(node, name);
    return child ? xml_node_get_cstr(child, nullptr) : std::nullopt;
}

void xml_node_set_cstr(xmlNode *node, const char *name, const char *val)
{
    g_return_if_fail(node != nullptr);
    if (!val)
        return;
    if (name) {
        // Replaces the attribute if the element has it already.
        xmlSetProp(node, xml(name), xml(val));
        return;
    }
    // Setting null also removes the old children, which the next call would otherwise add to.
    xmlNodeSetContent(node, nullptr); // with a text it would look for references in it
    xmlNodeAddContent(node, xml(val));
}

bool xml_node_get_bool(const xmlNode *node, const char *name, bool *val)
{
    const auto text = xml_node_get_cstr(node, name);
    // Any other text, "yes" included, is a value that is present and false.
    if (text)
        *val = *text == "1" || qdl_ascii_strcase_equal(*text, "true");
    return text.has_value();
}

void xml_node_set_bool(xmlNode *node, const char *name, bool val)
{
    xml_node_set_cstr(node, name, val ? "true" : "false");
}

bool xml_node_get_int(const xmlNode *node, const char *name, int *val)
{
    const auto text = xml_node_get_cstr(node, name);
    return text && xml_text_as_int(*text, val);
}

void xml_node_set_int(xmlNode *node, const char *name, int val)
{
    xml_node_set_cstr(node, name, std::to_string(val).c_str());
}

bool xml_node_get_double(const xmlNode *node, const char *name, double *val)
{
    const auto text = xml_node_get_cstr(node, name);
    return text && xml_text_as_double(*text, val);
}

void xml_node_set_double(xmlNode *node, const char *name, double val, int precision)
{
    xml_node_set_cstr(node, name, xml_double_as_text(val, precision).c_str());
}

// ---- Colours: three hexadecimal numbers of 16 bits

static std::string color_as_text(const RGB16 &color)
{
    // Leading zeros are left out: full red is FFFF:0:0.
    return text_printf("%X:%X:%X", color.red, color.green, color.blue);
}

static RGB16 rgb_of(OvColor color)
{
    // Multiplying by 257 repeats the byte, 0x80 giving 0x8080 and 0xFF giving 0xFFFF, so the full
    // range is covered and a shift by 8 brings the same byte back. The alpha channel is dropped.
    const auto wide = [](uint8_t channel) { return uint16_t(channel * 257); };
    return {wide(ov_color_red(color)), wide(ov_color_green(color)), wide(ov_color_blue(color))};
}

std::string xml_ovcolor_as_text(uint32_t val)
{
    return color_as_text(rgb_of(val));
}

static std::optional<RGB16> get_rgb(const xmlNode *node, const char *name)
{
    const auto text = xml_node_get_cstr(node, name);
    RGB16 color = {};
    // A missing value becomes an empty text, on which the first number fails, so it needs no case
    // of its own.
    const char *p = text ? text->c_str() : "", *end = p + strlen(p);
    for (uint16_t *channel : {&color.red, &color.green, &color.blue}) {
        // At the end of the text this reads the closing zero, which is no colon, and returns
        // before `p` is used again.
        if (channel != &color.red && *p++ != ':')
            return std::nullopt;
        // The 16-bit type sets the limit: 10000 in hexadecimal is out of range and refuses the
        // whole colour.
        const auto [next, error] = std::from_chars(p, end, *channel, 16);
        if (error != std::errc())
            return std::nullopt;
        p = next;
    }
    return color;
}

StyleColor *xml_node_get_color(const xmlNode *node, const char *name)
{
    const auto color = get_rgb(node, name);
    return color ? style_color_new(color->red, color->green, color->blue) : nullptr;
}

void xml_node_set_color(xmlNode *node, const char *name, const StyleColor *val)
{
    g_return_if_fail(val != nullptr);
    xml_node_set_cstr(node, name, color_as_text(val->color).c_str());
}

bool xml_node_get_ovcolor(const xmlNode *node, const char *name, uint32_t *res)
{
    const auto color = get_rgb(node, name);
    // The text holds no alpha, so the colour comes back opaque: 8080:0:FFFF gives 0x8000FFFF.
    if (color)
        *res =
            OvColor(color->red >> 8) << 24 | OvColor(color->green >> 8) << 16 | OvColor(color->blue >> 8) << 8 | 0xff;
    return color.has_value();
}

void xml_node_set_ovcolor(xmlNode *node, const char *name, uint32_t val)
{
    xml_node_set_cstr(node, name, xml_ovcolor_as_text(val).c_str());
}

// ---- Places

bool xml_node_get_cellpos(const xmlNode *node, const char *name, CellPos *val)
{
    const auto text = xml_node_get_cstr(node, name);
    return text && cellpos_parse(text->c_str(), val, true);
}

void xml_node_set_cellpos(xmlNode *node, const char *name, const CellPos *val)
{
    xml_node_set_cstr(node, name, cellpos_as_string(val));
}

bool xml_node_get_range(const xmlNode *node, Range *res)
{
    // A local range, so that *res stays untouched when an attribute is missing or the check below
    // fails.
    Range r;
    if (!xml_node_get_int(node, "startCol", &r.start.col) || !xml_node_get_int(node, "startRow", &r.start.row) ||
        !xml_node_get_int(node, "endCol", &r.end.col) || !xml_node_get_int(node, "endRow", &r.end.row))
        return false;
    range_ensure_sanity(&r);
    if (!range_valid(&r)) // it lies beyond the sheet, or its corners are exchanged
        return false;
    *res = r;
    return true;
}

void xml_node_set_range(xmlNode *node, const Range *r)
{
    g_return_if_fail(range_is_sane(r));
    xml_node_set_int(node, "startCol", r->start.col);
    xml_node_set_int(node, "startRow", r->start.row);
    xml_node_set_int(node, "endCol", r->end.col);
    xml_node_set_int(node, "endRow", r->end.row);
}

// ---- Children

template <class Predicate>
static xmlNode *find_child(const xmlNode *parent, const char *name, Predicate &&wanted)
{
    g_return_val_if_fail(parent != nullptr, nullptr);
    g_return_val_if_fail(name != nullptr, nullptr);
    // Looks at direct children only, in document order, and passes over text and comments. The
    // predicate is asked only about elements of the right name; one that returns false keeps the
    // walk going, which lets a caller compare several candidates.
    for (xmlNode *child = parent->children; child; child = child->next)
        if (child->type == XML_ELEMENT_NODE && xmlStrEqual(child->name, xml(name)) && wanted(child))
            return child;
    return nullptr;
}

static XmlOwnedText language_of(const xmlNode *node)
{
    // Asks this element alone: a language set on an ancestor isn't seen, and without the attribute
    // the result is null.
    return XmlOwnedText(xmlGetNsProp(node, xml("lang"), XML_XML_NAMESPACE));
}

xmlNode *e_xml_get_child_by_name(const xmlNode *parent, const char *child_name)
{
    return find_child(parent, child_name, [](xmlNode *) { return true; });
}

xmlNode *e_xml_get_child_by_name_no_lang(const xmlNode *parent, const char *name)
{
    return find_child(parent, name, [](xmlNode *child) { return !language_of(child); });
}

xmlNode *e_xml_get_child_by_name_by_lang(const xmlNode *parent, const char *name)
{
    const char *const *languages = g_get_language_names(); // the preferred one first
    xmlNode *best = nullptr;
    size_t best_place = SIZE_MAX;
    // The predicate notes the best candidate in `best` and serves as a stop signal, so
    // find_child's own result is ignored. With the languages de_DE, de and children marked
    // nothing, de, de_DE in that order, each in turn replaces the one before.
    find_child(parent, name, [&](xmlNode *child) {
        const XmlOwnedText language = language_of(child);
        // A child without a language is a fallback, taken only while nothing else is found. It
        // leaves best_place alone, so any match of a language still replaces it.
        if (!language && !best)
            best = child;
        // Only places before best_place are tried, so of two children in the same language the
        // first one stays.
        for (size_t i = 0; language && languages[i] && i < best_place; ++i)
            if (xmlStrEqual(language.get(), xml(languages[i]))) {
                best = child;
                best_place = i;
            }
        // Nothing can beat the most preferred language, so the walk ends there.
        return best_place == 0;
    });
    return best;
}

// ---- Streams

void qdl_xml_out_add_ovcolor(GsfXMLOut *output, const char *id, uint32_t color)
{
    // The text consists of hexadecimal digits and colons, so there is nothing to escape.
    gsf_xml_out_add_cstr_unchecked(output, id, xml_ovcolor_as_text(color).c_str());
}

void qdl_xml_out_add_color(GsfXMLOut *output, const char *id, const StyleColor *color)
{
    g_return_if_fail(color != nullptr);
    gsf_xml_out_add_cstr_unchecked(output, id, color_as_text(color->color).c_str());
}

void qdl_xml_out_add_cellpos(GsfXMLOut *output, const char *id, const CellPos *pos)
{
    g_return_if_fail(pos != nullptr);
    gsf_xml_out_add_cstr_unchecked(output, id, cellpos_as_string(pos));
}
