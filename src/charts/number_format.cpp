/*
 * Gives charts the number formats of cells by passing calls on to the style_format functions, and
 * writes plain numbers with them.
 */
#include "charts/number_format.h"

#include "core/format/format_render.h"

OvFormat *ov_format_new_from_XL(const char *str, bool delocalize)
{
    return style_format_new_XL(str, delocalize);
}

std::string ov_format_as_XL(const OvFormat *fmt, bool localized)
{
    return style_format_as_XL(fmt, localized);
}

OvFormat *ov_format_ref(OvFormat *fmt)
{
    style_format_ref(fmt);
    return fmt;
}

void ov_format_unref(OvFormat *fmt)
{
    style_format_unref(fmt);
}

bool ov_format_eq(const OvFormat *a, const OvFormat *b)
{
    // Two nulls are equal, a null and a format are not; only two formats are really compared.
    return a && b ? style_format_equal(a, b) : a == b;
}

OvFormat *ov_format_general()
{
    return style_format_general();
}

OvFormat *ov_format_default_date()
{
    return style_format_default_date();
}

OvFormat *ov_format_default_time()
{
    return style_format_default_time();
}

OvFormat *ov_format_default_percentage()
{
    return style_format_default_percentage();
}

OvFormat *ov_format_default_money()
{
    return style_format_default_money();
}

std::string ov_format_value(const OvFormat *fmt, double val, const QdlDateConventions *date_conv)
{
    // For callers that give no conventions: dates then count from 1900, not 1904.
    static const QdlDateConventions usual = {.use_1904 = false};
    const OwnedValue value(value_new_float(val));
    return format_value(fmt, value.get(), nullptr, -1, date_conv ? date_conv : &usual);
}
