// Numbers in charts are written as in cells: by the formats of the spreadsheet, under the names that charts use.

#pragma once

#include "core/format/format.h"
#include "core/value/date.h"

using OvFormat = StyleFormat;

G_BEGIN_DECLS

OvFormat *ov_format_new_from_XL(const char *str, bool delocalize); // a new reference
std::string ov_format_as_XL(const OvFormat *fmt, bool localized);
OvFormat *ov_format_ref(OvFormat *fmt);
void ov_format_unref(OvFormat *fmt);
bool ov_format_eq(const OvFormat *a, const OvFormat *b); // each may be null
std::string ov_format_value(const OvFormat *fmt, double val, const QdlDateConventions *date_conv = nullptr);

// Borrowed.
OvFormat *ov_format_general();
OvFormat *ov_format_default_date();
OvFormat *ov_format_default_time();
OvFormat *ov_format_default_percentage();
OvFormat *ov_format_default_money();

G_END_DECLS

using CountedFormat = Counted<OvFormat, ov_format_ref, ov_format_unref>;
