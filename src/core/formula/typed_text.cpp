/*
 * Sorts typed text into a value, a formula or a plain string. The formats are asked first, and
 * only what they don't take is searched for the start of a formula. Text behind a sign is
 * doubtful, so it is sifted twice: by its shape before parsing, and by its unknown names
 * afterwards.
 */
#include "core/formula/typed_text.h"

#include "core/format/recognise.h"
#include "core/format/typed_digits.h"
#include "core/formula/expr.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

// Behind a sign and a blank only numbers, cells and functions are calculated, "- 120 - B2", also while more is to come. All else is
// a remark: "- ring back", "- 2 eggs", "- A4 paper", "- 10-12".
static bool is_remark(const char *text)
{
    if (text[1] != ' ')
        return false;
    const char *first = text + 1 + strspn(text + 1, " "), *sheet = strchr(first, '!');
    if (sheet && (g_ascii_isalpha(sheet[1]) || sheet[1] == '$')) // "+ Sheet2!B3"
        return false;
    const char *behind = first + strspn(first, "0123456789.,-/$"); // "10-12", "10-20 %"
    if (behind > first && !behind[strspn(behind, " %")] && !strchr("-/", behind[-1]) && strpbrk(first, "-/"))
        return true;
    // Each round takes an operand and the operator behind it. "120 - B2" runs to its end and is
    // calculated; in "2 eggs" the e is no operator, so it is a remark. Text that stops behind an
    // operator still counts as a calculation.
    for (const char *p = first; *(p += strspn(p, " (+-$"));) {
        const size_t letters = strcspn(p, " $(.,:;'\"-+*/^%!?0123456789");
        p += letters;
        if (letters > 0 && *p == '(')
            return false;
        p += *p == '$';
        const size_t digits = strspn(p, "0123456789.,");
        p += digits;
        if (digits == 0 || letters > 2)
            return true;
        p += strspn(p, " )%");
        if (*p && !strchr("+-*/^", *p))
            return true;
        p += *p != 0;
    }
    return false;
}

const char *qdl_expr_char_start_p(const char *text)
{
    if (*text == '=' || *text == '@')
        return text + 1;
    if (*text != '+' && *text != '-')
        return nullptr;
    const bool is_tolerance = (text[1] == '+' || text[1] == '-') && g_ascii_isdigit(text[2]); // "+-5"
    if (text[1] == text[0] || is_tolerance || is_remark(text) || is_telephone(text))
        return nullptr;
    if (text[1] == '$' && g_ascii_isdigit(text[2])) // dollars, where people have other money
        return nullptr;
    char *end;
    strtod(text, &end);
    // strtod gets farther in "-1e5*B2", the digits in "-1,234 kg" where the comma is no decimal
    // sign. Stopping at "e5" would feign a unit, stopping at the comma would hide one.
    const char *behind = std::max<const char *>(end, text + 1 + strspn(text + 1, "0123456789.,"));
    const bool has_two = *behind == ' ' && !behind[strspn(behind, " 0123456789.,")]; // "+44 20"
    behind += strspn(behind, " %");
    const bool has_unit = // "-15°C", "-10 % discount"
        g_ascii_isdigit(text[1]) && (has_two || g_ascii_isalpha(*behind) || guchar(*behind) >= 0x80);
    if (end != text && (!*end || has_unit))
        return nullptr;
    // A plus is dropped, but a minus is part of the expression: "-B2" negates.
    return *text == '+' ? text + 1 : text;
}

TypedInput parse_text_value_or_expr(const ParsePos *pos, const char *text, StyleFormat *current_format,
                                    const QdlDateConventions *date_conv)
{
    if (Value *value = format_match(text, current_format, date_conv))
        return {value, nullptr};
    const char *start = qdl_expr_char_start_p(text);
    OwnedExpr expr(start && *start ? qdl_expr_parse_str_simple(start, pos) : nullptr);
    const bool is_signed = *text == '+' || *text == '-'; // "-B2B" is a remark
    // Behind = or @ unknown names don't matter here. A lone = and what doesn't parse become
    // strings.
    if (expr && !(is_signed && expr_unknown_names(expr.get()) == UNKNOWN_ALL))
        return {nullptr, expr.release()};
    return {value_new_string(text), nullptr};
}
