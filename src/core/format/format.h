// Number formats: one record for each distinct format text, counted by its holders; and the locale's way of writing.
//
// The canonical text is the same in every locale; a person sees and types the localized one.

#pragma once

#include "base/own.h"
#include "core/format/style_color.h"

#include <pango/pango.h>

#include <memory>
#include <string>
#include <vector>

typedef struct StyleFormat StyleFormat;
typedef struct Value Value;

enum FormatFamily {
    FMT_UNKNOWN = -1,
    FMT_GENERAL,
    FMT_NUMBER,
    FMT_CURRENCY,
    FMT_ACCOUNTING,
    FMT_DATE,
    FMT_TIME,
    FMT_PERCENTAGE,
    FMT_FRACTION,
    FMT_SCIENTIFIC,
    FMT_TEXT,
    FMT_SPECIAL,
    FMT_MARKUP
};

// What a format selector shows of a format.
struct FormatCharacteristics {
    bool thousands_sep = false;
    int num_decimals = 2;
    int negative_fmt = 0; // plain, red, in parentheses, both
    int currency_symbol_index = 1;
    int list_element = 0; // its place in the family's list
    bool date_has_days = false, date_has_months = false;
    int fraction_denominator = 0; // 0: as many digits as `num_decimals`
};

enum FormatRestriction {
    RESTRICT_NONE,
    RESTRICT_LT,
    RESTRICT_GT,
    RESTRICT_EQ,
    RESTRICT_LTE,
    RESTRICT_GTE,
    RESTRICT_NE,
    RESTRICT_TEXT
};

// A part of the text between semicolons.
struct FormatSection {
    std::string format;
    bool want_am_pm = false, has_fraction = false, suppress_minus = false, elapsed_time = false;
    bool has_date = false, has_time = false;
    int second_decimals = 0; // "ss.00"
    FormatRestriction restriction_type = RESTRICT_NONE;
    double restriction_value = 0;
    bool has_condition = false; // it was written, not implied by the section's place
    OwnedColor color;           // or null
};

struct FormatPattern; // how typed text of this format is recognised
void format_pattern_free(FormatPattern *pattern);

struct StyleFormat {
    int ref_count = 1;
    std::string format; // canonical
    std::vector<FormatSection> sections;
    FormatFamily family = FMT_UNKNOWN;
    FormatCharacteristics family_info;
    Owned<FormatPattern, format_pattern_free> pattern; // built when it is first asked for
    PangoAttrList *markup = nullptr;                   // rich text, for FMT_MARKUP
};

// A reference to the format of a text; `delocalize`: as a person typed it.
StyleFormat *style_format_new_XL(const char *descriptor, bool delocalize);
StyleFormat *style_format_new_markup(PangoAttrList *markup, bool add_ref);
StyleFormat *style_format_ref(StyleFormat *fmt);
void style_format_unref(StyleFormat *fmt);
bool style_format_equal(const StyleFormat *a, const StyleFormat *b);
using OwnedFormat = Owned<StyleFormat, style_format_unref>;

std::string style_format_as_XL(const StyleFormat *fmt, bool localized);
std::string style_format_str_as_XL(const char *text, bool localized);
std::string style_format_delocalize(const char *text);

// Borrowed.
StyleFormat *style_format_general();
StyleFormat *style_format_default_date();
StyleFormat *style_format_default_time();
StyleFormat *style_format_default_date_time();
StyleFormat *style_format_default_percentage();
StyleFormat *style_format_default_money();
inline bool style_format_is_general(const StyleFormat *fmt)
{
    return fmt->family == FMT_GENERAL;
}
// Whether it shows a number as a day; as a day, a time or both. Any locale's dates count, whatever their family.
bool style_format_is_date(const StyleFormat *fmt);
bool style_format_is_date_or_time(const StyleFormat *fmt);
bool style_format_lacks_year(const StyleFormat *fmt); // a date such as "3/5", of which nobody sees the year
bool style_format_lacks_day(const StyleFormat *fmt);  // such as "Jan 2027"
// The value that a cell with this format gets in a workbook whose dates count from another day: see datetime_serial_shift.
Value *value_shift_date(const Value *value, const StyleFormat *fmt, int days);

// The locale's way of writing, read once after each qdl_setlocale.
const std::string &format_get_decimal();
const std::string &format_get_thousand();
const std::string &format_get_thousand_besides(); // which people there write as well; mostly empty
const std::string &format_get_currency(bool *precedes, bool *space_sep); // either may be null
bool format_month_before_day();
char format_get_arg_sep();
char format_get_col_sep();
const char *format_boolean(bool b);
void qdl_set_untranslated_bools();
const char *qdl_setlocale(int category, const char *locale);
unsigned format_locale_generation(); // another number after each change of the locale

void number_format_init();
void number_format_shutdown();
void format_color_init();
void format_color_shutdown();
