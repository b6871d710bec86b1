/*
 * Rewrites a page's text in one pass from front to back before the renderer sees it.
 * page_with_attributes goes from '<' to '<', lets read_tag take opening tags apart, and asks the
 * small functions what should change. Their answers become either rules, gathered in a set and put
 * before the page, or replacements, which are appended to the result together with the untouched
 * text before them. Replacements must therefore come in the order of their places in the text.
 * Counts of open tables and nested elements run along to limit the depth.
 */
#include "helpview/page_attributes.h"

#include "base/own.h"
#include "base/text.h"
#include "helpview/page.h"
#include "helpview/picture.h"
#include "helpview/style_text.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>
#include <vector>

namespace
{
struct Tag {
    std::string name;
    // The values point into the page's text, so a tag must not outlive that text;
    // page_with_attributes also works out places in the text from them.
    std::map<std::string, std::string_view> attributes; // names in lower case, values as they stand in the page
    size_t end;                                         // behind its '>'
};

constexpr int MOST_TABLES = 8; // within each other
// Of these elements, which may stand in each other at any depth, those that are deeper only have their contents.
constexpr int MOST_NESTED = 200;
constexpr const char *nesting[] = {"div", "span", "font", "center", "blockquote", "ul", "ol", "dl", "b", "i", "u"};

// One attribute may have several rows, as hspace sets the margin on both sides.
const struct {
    const char *element, *attribute;
    const char *property;
    const char *inside = ""; // where the rule applies, within the element
} told_by_value[] = {
    {"body", "bgcolor", "background-color"}, {"body", "text", "color"},          {"body", "link", "color", " a:link"},
    {"tr", "bgcolor", "background-color"},   {"hr", "width", "width"},           {"hr", "size", "height"},
    {"hr", "color", "background-color"},     {"img", "hspace", "margin-left"},   {"img", "hspace", "margin-right"},
    {"img", "vspace", "margin-top"},         {"img", "vspace", "margin-bottom"},
};
} // namespace

static std::string lower(std::string_view text)
{
    std::string result(text);
    std::ranges::transform(result, result.begin(), [](char c) { return g_ascii_tolower(c); });
    return result;
}

// The tag that opens at a '<'.
static Tag read_tag(const std::string &text, size_t at)
{
    const char *p = text.c_str() + at + 1;
    const auto take = [&p](const char *stop) {
        const size_t length = strcspn(p, stop);
        return std::string_view(std::exchange(p, p + length), length);
    };
    Tag tag{lower(take(" \t\r\n/>")), {}, 0};
    while (*p && *p != '>') {
        if (strchr(" \t\r\n/", *p)) {
            ++p;
            continue;
        }
        const std::string name = lower(take(" \t\r\n/=>"));
        p += strspn(p, " \t\r\n");
        std::string_view value;
        if (*p == '=') {
            p += 1 + strspn(p + 1, " \t\r\n");
            const char quote[] = {*p, 0};
            if (*p == '"' || *p == '\'') {
                ++p;
                value = take(quote);
                p += *p != 0;
            } else {
                // Without quotes a '/' belongs to the value, as in src=a/b.png.
                value = take(" \t\r\n>");
            }
        } else if (name.empty()) {
            ++p;
        }
        // Of attributes with the same name the first stays, since emplace doesn't overwrite.
        tag.attributes.emplace(name, value);
    }
    // A tag that never closes ends at the end of the text.
    tag.end = size_t(p - text.c_str()) + (*p == '>');
    return tag;
}

// Whether it can stand in a rule as it is: a colour's name or number, or a measure.
static bool is_plain(std::string_view value)
{
    // Quotes, blanks, ';' and braces are refused, so a value can't end the selector or the rule it
    // is put into.
    return !value.empty() && std::ranges::all_of(value, [](char c) { return g_ascii_isalnum(c) || strchr("#%.", c); });
}

static void add_rules(const Tag &tag, std::set<std::string> &rules)
{
    for (const auto &[element, attribute, property, inside] : told_by_value) {
        const auto found = tag.attributes.find(attribute);
        if (tag.name != element || found == tag.attributes.end() || !is_plain(found->second))
            continue;
        const std::string value(found->second);
        // A bare number is a measure in pixels, unless it is for a colour: width 50 on an hr gives
        // hr[width="50"] { width: 50px }, while 50% stays as it is.
        const bool is_number = std::ranges::all_of(value, [](char c) { return g_ascii_isdigit(c); });
        const bool is_colour = strstr(property, "color");
        rules.insert(text_printf("%s[%s=\"%s\"]%s { %s: %s%s }\n", element, attribute, value.c_str(), inside, property,
                                 value.c_str(), is_number && !is_colour ? "px" : ""));
    }
}

// Empty when the picture can be shown, or has no description.
static std::string description_of_missing(const Tag &tag, const std::string &file)
{
    const auto source = tag.attributes.find("src"), description = tag.attributes.find("alt");
    if (tag.name != "img" || source == tag.attributes.end() || description == tag.attributes.end() ||
        Picture(page_find(page_path(std::string(source->second)), file).file).width > 0)
        return "";
    return std::string(description->second);
}

// The numbers of lists: selectors don't tell "a" from "A".
static const char *list_style(const Tag &tag)
{
    static constexpr std::pair<const char *, const char *> styles[] = {
        {"a", "lower-alpha"}, {"A", "upper-alpha"}, {"i", "lower-roman"}, {"I", "upper-roman"}};
    const auto type = tag.attributes.find("type");
    if (type != tag.attributes.end() && (tag.name == "ol" || tag.name == "li"))
        for (const auto &[name, style] : styles)
            if (type->second == name)
                return style;
    return nullptr;
}

// The renderer makes a place for each column that a cell spans.
static std::string readable_span(std::string_view columns)
{
    constexpr gint64 most = 1000;
    // Text that is no number reads as 0 and becomes 1; 5000 becomes 1000.
    return std::to_string(std::clamp<gint64>(g_ascii_strtoll(std::string(columns).c_str(), nullptr, 10), 1, most));
}

// Values that the renderer can't read as they are, with what takes their place, in the order in which they stand.
static std::vector<std::pair<std::string_view, std::string>> made_readable(const Tag &tag)
{
    static constexpr std::pair<const char *, std::string (*)(std::string_view)> readers[] = {
        {"colspan", readable_span}, {"style", readable_styles}};
    std::vector<std::pair<std::string_view, std::string>> values;
    for (const auto &[name, readable] : readers)
        if (const auto found = tag.attributes.find(name); found != tag.attributes.end() && !found->second.empty())
            values.emplace_back(found->second, readable(found->second));
    std::ranges::sort(values, {}, [](const auto &value) { return value.first.data(); });
    return values;
}

std::string page_with_attributes(const std::string &text, const std::string &file)
{
    std::set<std::string> rules;
    std::string result;
    size_t copied = 0;
    // Copies what lies between the last replacement and this one, then adds the new text. from
    // must not be less than copied, or the length would wrap around. With from equal to to, it
    // only inserts.
    const auto replace = [&](size_t from, size_t to, const std::string &by) {
        result.append(text, copied, from - copied).append(by);
        copied = to;
    };
    int tables = 0, nested = 0;
    const auto nests = [](const std::string &name) { return std::ranges::find(nesting, name) != std::end(nesting); };
    for (size_t at = text.find('<'); at != std::string::npos; at = text.find('<', at + 1)) {
        // With 200 open, one more brings nested to 201 and loses its tag; the next closing tag
        // finds 201, is dropped too, and leaves 200, so the tags that stay still match.
        if (text[at + 1] == '/' && nested > 0)
            if (const Tag closing = read_tag(text, at + 1); nests(closing.name) && nested-- > MOST_NESTED)
                replace(at, closing.end, "");
        if (tables > 0 && g_ascii_strncasecmp(text.c_str() + at, "</table", 7) == 0)
            --tables;
        if (!g_ascii_isalpha(text[at + 1]))
            continue;
        Tag tag = read_tag(text, at);
        if (nests(tag.name) && ++nested > MOST_NESTED) {
            replace(at, tag.end, "");
            at = tag.end - 1;
            continue;
        }
        add_rules(tag, rules);
        if (tag.name == "table" && ++tables > MOST_TABLES) {
            // The ninth table closes the eighth first and so stands beside it; the count goes back
            // to 8.
            replace(at, at, "</table>");
            --tables;
        }
        if (const std::string description = description_of_missing(tag, file); !description.empty())
            replace(at, tag.end, description); // still with its entities
        // Both names have two letters, so at + 3 is just behind them: ol type="A" becomes ol
        // numbers=upper-alpha type="A".
        if (const char *style = list_style(tag))
            replace(at + 3, at + 3, std::string(" numbers=") + style);
        // The values of a tag that gave way to its description lie before copied and are passed
        // over.
        for (const auto &[value, readable] : made_readable(tag))
            if (const size_t start = size_t(value.data() - text.data()); start >= copied)
                replace(start, start + value.size(), readable);
        if (tag.name == "style") {
            // The contents of a style element go up to the next closing tag, or to the end of the
            // text when there is none.
            const size_t end = std::min(text.find("</", tag.end), text.size());
            replace(tag.end, end, readable_styles(std::string_view(text).substr(tag.end, end - tag.end)));
            tag.end = end;
        }
        // The search goes on behind the tag, so a '<' inside a quoted value doesn't begin another.
        at = std::max(at, tag.end - 1);
    }
    result.append(text, copied);
    std::string sheet;
    for (const std::string &rule : rules)
        sheet += rule;
    return sheet.empty() ? result : "<style>\n" + sheet + "</style>\n" + result;
}
