// The document of the native format: what belongs to the workbook as a whole, and its sheets.

#pragma once

#include "core/file/xml_context.h"

struct QdlNamedExprCollection;

// From 9, the newest, down to 0; XML_VERSION_UNKNOWN for another document.
int xml_workbook_version(xmlNode *root);

// Of the context's view; the root. `place` is the URI of the file, as far as it has one: whoever links to other workbooks keeps it.
xmlNode *xml_workbook_write(XmlParseContext *ctxt, const std::optional<std::string> &place);
// Into the context's workbook, which has no sheet yet.
void xml_workbook_read(XmlParseContext *ctxt, const xmlNode *root);

// Names of a sheet, or of the workbook where that is null.
void xml_write_names(const XmlParseContext *ctxt, xmlNode *parent, const QdlNamedExprCollection *names); // may be null
void xml_read_names(const XmlParseContext *ctxt, const xmlNode *parent, Sheet *sheet);
