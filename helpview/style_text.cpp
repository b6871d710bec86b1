/*
 * Filters the CSS of a page: declarations with a value that the renderer can't take are left out,
 * the others are copied unchanged. readable_styles cuts the text at braces and semicolons, and
 * is_readable judges the pieces that don't stand before an opening brace, first by the functions
 * they call, then by the colour name.
 */
#include "helpview/style_text.h"

#include "base/text.h"

#include <glib.h>
#include <litehtml/litehtml.h>

#include <algorithm>

static std::string_view trimmed(std::string_view text)
{
    // Blank text has to be caught, since substr throws when it starts at npos.
    const size_t start = text.find_first_not_of(" \t\r\n\f");
    return start == std::string_view::npos ? std::string_view()
                                           : text.substr(start, text.find_last_not_of(" \t\r\n\f") - start + 1);
}

static bool calls_unknown_function(std::string_view value)
{
    // The name is the run of letters, digits and hyphens before the bracket, so linear-gradient is
    // seen whole. A bracket without a name counts as unknown too.
    for (size_t bracket = value.find('('); bracket != std::string_view::npos; bracket = value.find('(', bracket + 1)) {
        size_t start = bracket;
        while (start > 0 && (g_ascii_isalnum(value[start - 1]) || value[start - 1] == '-'))
            --start;
        const std::string_view name = value.substr(start, bracket - start);
        if (qdl_ascii_strcase_equal(name, "url"))
            bracket = std::min(value.find(')', bracket), value.size() - 1); // an address may hold anything
        else if (!qdl_ascii_strcase_equal(name, "rgb") && !qdl_ascii_strcase_equal(name, "rgba"))
            return true;
    }
    return false;
}

static bool is_readable(std::string_view declaration)
{
    // A piece without a colon is no declaration, such as the blank before a closing brace, and is
    // kept.
    const size_t colon = declaration.find(':');
    if (colon == std::string_view::npos)
        return true;
    const std::string_view property = trimmed(declaration.substr(0, colon));
    std::string_view value = declaration.substr(colon + 1);
    if (calls_unknown_function(value))
        return false;
    if (!qdl_ascii_strcase_equal(property, "color") && !qdl_ascii_strcase_equal(property, "background-color"))
        return true;
    const std::string name(trimmed(value.substr(0, value.find('!'))));
    // Only a value of letters alone is looked up as a name; #fff passes, and "red !important" is
    // looked up as "red".
    return !std::ranges::all_of(name, [](char c) { return g_ascii_isalpha(c); }) ||
           qdl_ascii_strcase_equal(name, "inherit") ||
           !litehtml::web_color::resolve_name(name.c_str(), nullptr).empty();
}

std::string readable_styles(std::string_view css)
{
    std::string result;
    size_t start = 0; // of a declaration, or of what stands before a '{'
    int brackets = 0;
    for (size_t i = 0; i <= css.size(); ++i) {
        // The step past the end acts as a semicolon, so that a last declaration without one is
        // judged too.
        const char c = i < css.size() ? css[i] : ';';
        if (i < css.size() && css.substr(i, 2) == "/*") {
            i = std::min(css.find("*/", i + 2), css.size() - 1);
            i += css[i] == '*';
        } else if (c == '"' || c == '\'') {
            i = std::min(css.find(c, i + 1), css.size() - 1);
        } else if (c == '(' || c == ')') {
            // A semicolon in brackets, as in url(data:image/png;base64,...), doesn't end the
            // declaration.
            brackets = c == '(' ? brackets + 1 : std::max(brackets - 1, 0);
        } else if (c == '{' || c == '}' || (c == ';' && brackets == 0)) {
            const std::string_view piece = css.substr(start, i - start);
            // A selector such as a:not(.b) looks like a declaration with an unknown function, so
            // what stands before a brace isn't judged.
            if (c == '{' || is_readable(piece))
                result += piece;
            // The separator stays even when its declaration goes: "color: red; color: hsl(0, 50%,
            // 50%); margin: 0" becomes "color: red;; margin: 0".
            if (i < css.size())
                result += c;
            start = i + 1;
            brackets = 0;
        }
    }
    return result;
}
