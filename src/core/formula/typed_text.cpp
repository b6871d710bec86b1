#include "core/formula/typed_text.h"

#include "core/format/recognise.h"
#include "core/format/typed_digits.h"
#include "core/formula/parser.h"

#include <cstdlib>
#include <cstring>

// "- ring back", but not "- 120 - 80", "- B2" or "- total*2".
static bool is_remark(const char *text)
{
    if (text[1] != ' ')
        return false;
    const char *word = text + strspn(text + 1, " ") + 1, *end = word;
    while (g_unichar_isalpha(g_utf8_get_char(end)))
        end = g_utf8_next_char(end);
    return end > word && (!*end || strchr(" ,.;:'", *end));
}

const char *qdl_expr_char_start_p(const char *text)
{
    if (*text == '=' || *text == '@')
        return text + 1;
    if (*text != '+' && *text != '-')
        return nullptr;
    if (text[1] == text[0] || is_remark(text) || is_telephone(text))
        return nullptr;
    if (text[1] == '$' && g_ascii_isdigit(text[2])) // dollars, where people have other money
        return nullptr;
    char *end;
    strtod(text, &end);
    if (end != text && !*end)
        return nullptr;
    return *text == '+' ? text + 1 : text;
}

TypedInput parse_text_value_or_expr(const ParsePos *pos, const char *text, StyleFormat *current_format,
                                    const QdlDateConventions *date_conv)
{
    if (Value *value = format_match(text, current_format, date_conv))
        return {value, nullptr};
    const char *start = qdl_expr_char_start_p(text);
    if (start && *start)
        if (QdlExpr *expr = qdl_expr_parse_str_simple(start, pos))
            return {nullptr, expr};
    return {value_new_string(text), nullptr};
}
