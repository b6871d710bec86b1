// One sheet in the native format.

#pragma once

#include "core/file/xml_context.h"

struct ColRowCollection;

void xml_write_sheet(XmlParseContext *ctxt, xmlNode *parent, Sheet *sheet);
// Fills a new sheet, which stands in its workbook, has a view there and knows its names.
void xml_sheet_read(XmlParseContext *ctxt, const xmlNode *element, Sheet *sheet);

void xml_write_merges(const XmlParseContext *ctxt, xmlNode *parent, const std::vector<Range> &merged);
std::vector<Range> xml_read_merges(const xmlNode *parent);
