/*
 * Turns a cell's content back into text that gives the same content when typed into the cell
 * again. Candidates for a number are written in one format after another, and each is run through
 * the recogniser to see whether it yields the number; the first that does wins. Texts are marked
 * with an apostrophe where they would otherwise be taken for something else, and formulas are
 * printed from their expression. The smaller functions at the end use the same check, or the same
 * plain digits, for callers who want only a number and return an empty string when there is none.
 */
#include "core/sheet/entered_text.h"

#include "base/text.h"
#include "core/format/format_list.h"
#include "core/format/format_parts.h"
#include "core/format/format_render.h"
#include "core/format/quantity.h"
#include "core/format/recognise.h"
#include "core/formula/owned_expr.h"
#include "core/formula/parser.h"
#include "core/formula/print.h"
#include "core/formula/typed_text.h"
#include "core/sheet/cell.h"
#include "core/style/style.h"
#include "core/workbook/protection.h"
#include "core/workbook/workbook.h"

// Whether typing the text over the value, where `shown` is the format, gives it again; `to_15_digits`: as near as a person can
// tell.
static bool reads_back(const Value *value, const std::string &text, StyleFormat *shown,
                       const QdlDateConventions *date_conv, bool to_15_digits)
{
    // The text is recognised in the format that typing it over this value would use, not simply in
    // the shown one.
    const OwnedValue typed(
        format_match(text.c_str(), format_for_text(text.c_str(), shown, value->fmt, date_conv), date_conv));
    if (!typed || (typed->type != VALUE_INTEGER && typed->type != VALUE_FLOAT))
        return false;
    const double a = value_get_as_float(typed.get()), b = value_get_as_float(value);
    // A sum such as 0.1 + 0.2 differs from 0.3 in its last bits, yet both print as 0.3 with 15
    // digits.
    return a == b || (to_15_digits && text_printf("%.15g", a) == text_printf("%.15g", b));
}

// The shortest way to write a number that keeps all of it.
static std::string plain_number(double number)
{
    std::string plain;
    // 17 digits bring back any finite double. 0.1 is done at 15, while 0.1 + 0.2 needs all 17 and
    // becomes 0.30000000000000004.
    for (int digits = 15; digits <= 17; ++digits)
        if (plain = text_printf("%.*g", digits, number); strtod(plain.c_str(), nullptr) == number)
            break;
    return plain;
}

// The order of the attempts matters: the value's own format, the same with more decimals, plain
// digits, the cell's format, then dates and times from short to full. Plain digits are also the
// last resort, even where they don't read back.
std::string number_get_entered_text(const Value *value, StyleFormat *shown, const QdlDateConventions *date_conv)
{
    const auto written = [&](const StyleFormat *format) {
        return std::string(without_spaces_around(format_value(format, value, nullptr, -1, date_conv)));
    };
    const auto reads_back = [&](const std::string &text, bool to_15_digits) {
        return ::reads_back(value, text, shown, date_conv, to_15_digits);
    };
    const StyleFormat *own = value->fmt;
    // "0.125%" is shown as "0.13%", and stays a percentage.
    const auto with_all_decimals = [&]() -> std::string {
        constexpr int MOST = 15;
        OwnedFormat longer(own && !style_format_is_date_or_time(own) ? format_add_decimal(own) : nullptr);
        // Stops at the first format that gives the number exactly, or when no decimal can be
        // added. 0.00125 in "0.00%" fails as "0.13%" and succeeds one step later as "0.125%".
        for (int i = 0; longer && i < MOST; ++i, longer.reset(format_add_decimal(longer.get())))
            if (const std::string text = written(longer.get()); reads_back(text, false))
                return text;
        return "";
    };
    const std::string as_typed = written(own), plain = plain_number(value_get_as_float(value));
    // Fifteen digits are enough only if the value has a format of its own that isn't General;
    // otherwise the text must give the number exactly.
    if (reads_back(as_typed, own && !style_format_is_general(own)))
        return as_typed;
    if (const std::string text = with_all_decimals(); !text.empty())
        return text;
    if (reads_back(plain, false))
        if (!style_format_is_date_or_time(own ? own : shown))
            return plain;
    if (!style_format_is_general(shown))
        if (const std::string text = written(shown); reads_back(text, true))
            return text;
    if (const StyleFormat *meant = own ? own : shown; style_format_is_date_or_time(meant)) {
        const std::string &home = cell_formats_home().date, &date = home.empty() ? cell_formats(FMT_DATE)[1] : home;
        const bool is_length = !style_format_is_date(meant) && value_get_as_float(value) < LONGEST_TIME; // "48:00"
        // Hours beyond a day must be counted on: 2.0 is "48:00" with brackets, but would be "0:00"
        // without.
        const std::string hours = is_length ? "[h]:mm" : "h:mm";
        // Sorted from short to full, so that nothing needless is shown. Half past ten stops at
        // "10:30"; with 15 seconds more that fails to read back, and "10:30:15" follows. A day
        // with a time fails on the bare hours and on the bare date before both are joined.
        for (const std::string &text : {hours, hours + ":ss", date, date + " h:mm", date + " h:mm:ss",
                                        std::string("h:mm:ss.000"), std::string("yyyy-mm-dd hh:mm:ss.000")}) {
            const OwnedFormat format(style_format_new_XL(text.c_str(), false));
            if (const std::string day = written(format.get()); reads_back(day, true))
                return day;
        }
    }
    return plain;
}

std::string text_get_entered_text(const std::string &text, StyleFormat *shown, const QdlDateConventions *date_conv)
{
    const OwnedValue typed(text.empty() ? nullptr : format_match(text.c_str(), shown, date_conv));
    // An apostrophe keeps the text 12 from becoming a number. A text that begins with one gets a
    // second, since the first would be taken as the mark.
    const bool means_more =
        text.starts_with('\'') || qdl_expr_char_start_p(text.c_str()) || (typed && typed->type != VALUE_STRING);
    return means_more ? "'" + text : text;
}

// Somebody accepted it as a text. Once its fault is mended, it is to calculate.
static bool is_faulty_formula(const Cell *cell, const char *text)
{
    ParsePos pos;
    // A lone "=" doesn't count as a formula. The parsed expression serves only as a test and is
    // released at once.
    return *text == '=' && text[1] &&
           !OwnedExpr(qdl_expr_parse_str(text + 1, parse_pos_init_cell(&pos, cell), QDL_EXPR_PARSE_DEFAULT,
                                         qdl_expr_conventions_default, nullptr));
}

std::string cell_get_entered_text(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, "");
    // Comes before everything else, so that a hidden formula doesn't show through its expression
    // or its value.
    if (cell_hides_formula(cell))
        return "";
    if (cell_has_expr(cell)) {
        ParsePos pos;
        parse_pos_init_cell(&pos, cell);
        return "=" + qdl_expr_as_string(cell->base.expression, &pos, qdl_expr_conventions_default);
    }
    const Value *value = cell->value;
    if (!value) {
        g_warning("A cell with no expression, and no value ??");
        return "<ERROR>";
    }
    if (value_type_is_number(value->type)) {
        StyleFormat *shown = mstyle_get_format(cell_get_mstyle(cell));
        // In a text format the number's digits would be recognised as a text and never read back,
        // so General stands in for it.
        const bool was_typed_before = shown->family == FMT_TEXT;
        return number_get_entered_text(value, was_typed_before ? style_format_general() : shown, cell_date_conv(cell));
    }
    if (value->type != VALUE_STRING)
        return format_value(value->fmt, value, nullptr, -1, cell_date_conv(cell));

    const char *text = value->v_str->str;
    // Returned without an apostrophe, which would keep it a text even after the mending.
    if (is_faulty_formula(cell, text))
        return text;
    return text_get_entered_text(text, mstyle_get_format(cell_get_mstyle(cell)), cell_date_conv(cell));
}

std::string cell_get_shown_number(const Cell *cell)
{
    StyleFormat *shown = mstyle_get_format(cell_get_mstyle(cell));
    if (cell_has_expr(cell) || !cell->value || !value_type_is_number(cell->value->type) ||
        style_format_is_general(shown))
        return "";
    const QdlDateConventions *date_conv = cell_date_conv(cell);
    const std::string text(without_spaces_around(format_value(shown, cell->value, nullptr, -1, date_conv)));
    // 1234.5 shown as "1,235" doesn't read back and gives nothing; shown as "1,234.50" it does.
    return reads_back(cell->value, text, shown, date_conv, true) ? text : "";
}

std::string cell_get_bare_number(const Cell *cell)
{
    if (cell_has_expr(cell) || !cell_is_number(cell) || cell->value->type == VALUE_BOOLEAN)
        return "";
    const Quantity quantity = quantity_of(cell_get_format(cell), cell->value);
    // A number with a code is refused, while an amount passes whatever its code; other kinds, and
    // booleans above, give nothing.
    const bool is_bare =
        (quantity.kind == QuantityKind::NUMBER && !quantity.code) || quantity.kind == QuantityKind::AMOUNT;
    return is_bare ? plain_number(value_get_as_float(cell->value)) : "";
}

// The cell must have a value, for its format is read without a check. A text that is recognised as
// a number still fails when it is a date or time and `is_day` is false, or the other way round.
bool cell_reads_as_number(const Cell *cell, const std::string &text, bool is_day)
{
    const QdlDateConventions *date_conv = cell_date_conv(cell);
    StyleFormat *format =
        format_for_text(text.c_str(), mstyle_get_format(cell_get_mstyle(cell)), cell->value->fmt, date_conv);
    const OwnedValue typed(format_match(text.c_str(), format, date_conv));
    return typed && value_type_is_number(typed->type) &&
           is_day == (typed->fmt && style_format_is_date_or_time(typed->fmt));
}
