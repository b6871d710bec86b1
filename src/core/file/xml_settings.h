// What the native format keeps of a sheet beside its cells and styles: print settings, auto-filters, solver and
// scenarios.
//
// Constraints lie in each other, as scenarios do: each element is a child of the one before it.

#pragma once

#include "core/file/xml_context.h"

struct PrintInformation;

// The writers add one element to that of the sheet; the readers look for it there and fill the current sheet.
void xml_write_print_info(const XmlParseContext *ctxt, xmlNode *sheet_element, const PrintInformation *pi);
void xml_read_print_info(const XmlParseContext *ctxt, const xmlNode *sheet_element);
void xml_write_filters(const XmlParseContext *ctxt, xmlNode *sheet_element);
void xml_read_filters(const XmlParseContext *ctxt, const xmlNode *sheet_element);
void xml_write_solver(const XmlParseContext *ctxt, xmlNode *sheet_element);
void xml_read_solver(const XmlParseContext *ctxt, const xmlNode *sheet_element);
void xml_write_scenarios(const XmlParseContext *ctxt, xmlNode *sheet_element);
void xml_read_scenarios(const XmlParseContext *ctxt, const xmlNode *sheet_element);
