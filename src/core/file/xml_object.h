// Sheet objects in the native format. Each class writes and reads its own part; the anchor is the same for all.
//
// An object of a class that this program doesn't have stays on the sheet unseen, and is written as it was read.

#pragma once

#include "core/file/xml_context.h"

struct SheetObject;

// Null for a class without a form in files, and when the class refused.
xmlNode *xml_write_sheet_object(const XmlParseContext *ctxt, const SheetObject *so);
// A new reference, or null. The object joins the current sheet, where there is one.
SheetObject *xml_read_sheet_object(const XmlParseContext *ctxt, const xmlNode *element);
