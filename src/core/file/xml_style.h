// Styles in the native format: one element `Style` for the elements of a style that are set.

#pragma once

#include "core/file/xml_context.h"
#include "core/style/sheet_style.h"

xmlNode *xml_write_style(const XmlParseContext *ctxt, const QdlStyle *style);
QdlStyle *xml_read_style(const XmlParseContext *ctxt, const xmlNode *element); // a new one

// The child element `Styles`.
// In the order of their corners; with how the results of a sheet look, for other programs.
void xml_write_styles(XmlParseContext *ctxt, xmlNode *parent, StyleList regions, const Sheet *opt_sheet = nullptr);
void xml_each_style_region(const XmlParseContext *ctxt, const xmlNode *parent,
                           const std::function<void(const Range &range, QdlStyle *style)> &handler); // lent

void xml_read_styles(XmlParseContext *ctxt, const xmlNode *sheet_element);
void xml_read_numbered_styles(XmlParseContext *ctxt, const xmlNode *sheet_element); // of versions 0 and 1

// Older files have the looks of results as if people had chosen them, and don't say which they are.
bool xml_styles_tell_results(const xmlNode *sheet_element);
// Once all is evaluated: what a result looks like by itself isn't kept as a choice.
void forget_stored_looks(Sheet *sheet);
