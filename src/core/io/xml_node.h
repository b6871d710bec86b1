// Values as attributes and contents of XML elements. A null name means the element's content. Nothing here depends on
// the locale.

#pragma once

#include "core/format/style_color.h"
#include "core/value/range.h"

#include <gsf/gsf-libxml.h>
#include <libxml/tree.h>

#include <optional>
#include <string>
#include <string_view>

inline void xml_text_free(xmlChar *text)
{
    xmlFree(text);
}

// Numbers as attributes hold them: what follows one is ignored. False, and `val` left alone, when there is none or it
// is out of range.
bool xml_text_as_int(std::string_view text, int *val);
bool xml_text_as_double(std::string_view text, double *val);
std::string xml_double_as_text(double val, int precision); // negative: all digits
std::string xml_ovcolor_as_text(uint32_t val);

std::optional<std::string> xml_node_get_cstr(const xmlNode *node, const char *name);
std::optional<std::string> xml_child_text(const xmlNode *node, const char *name); // what stands in the child element
void xml_node_set_cstr(xmlNode *node, const char *name, const char *val);         // a null text isn't written
// These answer whether the value was there; otherwise the result is left alone.
bool xml_node_get_bool(const xmlNode *node, const char *name, bool *val);
void xml_node_set_bool(xmlNode *node, const char *name, bool val);
bool xml_node_get_int(const xmlNode *node, const char *name, int *val);
void xml_node_set_int(xmlNode *node, const char *name, int val);
bool xml_node_get_double(const xmlNode *node, const char *name, double *val);
void xml_node_set_double(xmlNode *node, const char *name, double val, int precision); // negative: all digits
StyleColor *xml_node_get_color(const xmlNode *node, const char *name);                // with a reference, or null
void xml_node_set_color(xmlNode *node, const char *name, const StyleColor *val);
bool xml_node_get_ovcolor(const xmlNode *node, const char *name, uint32_t *res);
void xml_node_set_ovcolor(xmlNode *node, const char *name, uint32_t val);
bool xml_node_get_cellpos(const xmlNode *node, const char *name, CellPos *val);
void xml_node_set_cellpos(xmlNode *node, const char *name, const CellPos *val);
bool xml_node_get_range(const xmlNode *node, Range *res); // from four attributes
void xml_node_set_range(xmlNode *node, const Range *r);

// The first child element of that name, or null.
xmlNode *e_xml_get_child_by_name(const xmlNode *parent, const char *child_name);
xmlNode *e_xml_get_child_by_name_no_lang(const xmlNode *parent, const char *name);
xmlNode *e_xml_get_child_by_name_by_lang(const xmlNode *parent, const char *name); // in the user's language

// The same forms in a stream of elements.
void qdl_xml_out_add_ovcolor(GsfXMLOut *output, const char *id, uint32_t color);
void qdl_xml_out_add_color(GsfXMLOut *output, const char *id, const StyleColor *color);
void qdl_xml_out_add_cellpos(GsfXMLOut *output, const char *id, const CellPos *pos);
