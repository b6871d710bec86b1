// The built-in formats by family, the currencies, and formats built from what a person chose.

#pragma once

#include "core/format/format.h"

struct CurrencySymbol {
    const char *symbol;
    const char *description; // to be translated
    bool precedes, has_space;
};
extern const CurrencySymbol currency_symbols[]; // ends with a null symbol
// The row of a symbol that stands before or behind the number, or -1. One that stands on that side goes first.
int currency_row(const std::string &symbol, bool precedes);

// How the currency of a row is written: the country's own as people there do, "5 zł", though the table has only its code.
struct CurrencySign {
    std::string code; // in a number format: "$", "[$CHF]", "\"zł\""
    std::string shown;
    bool precedes, has_space;
};
CurrencySign currency_sign(int row);

// The built-in format texts of a family.
const std::vector<std::string> &cell_formats(FormatFamily family);
// How the country itself writes days and times, such as "dd.mm.yyyy" and "hh:mm". They stand in the lists too. Empty where the
// first entries of the lists are that form already, as in America, or where it isn't known.
struct HomeFormats {
    std::string date, time;
};
const HomeFormats &cell_formats_home();

void cell_formats_follow_locale(); // makes the lists anew; those who hold one have lost it

FormatFamily cell_format_classify(const StyleFormat *fmt, FormatCharacteristics *info);

// A new reference, or null when the family can't be built.
StyleFormat *style_format_build(FormatFamily family, const FormatCharacteristics *info);
StyleFormat *style_format_number(const FormatCharacteristics *info);
StyleFormat *style_format_account(const FormatCharacteristics *info);
StyleFormat *style_format_percent(const FormatCharacteristics *info);
StyleFormat *style_format_science(const FormatCharacteristics *info);
StyleFormat *style_format_fraction(const FormatCharacteristics *info);

// A new reference, or null when it doesn't apply.
StyleFormat *format_toggle_thousands(const StyleFormat *fmt);
StyleFormat *format_add_decimal(const StyleFormat *fmt);
StyleFormat *format_remove_decimal(const StyleFormat *fmt);

void currency_date_format_init();
void currency_date_format_shutdown();
