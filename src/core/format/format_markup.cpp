/*
 * Turns Pango attributes into bracket groups such as "[bold=1:0:5]" and back. The parser cuts each
 * group into a name, a value and a byte range, has read_attribute() build the attribute and hands
 * it to the caller's list. The writer walks through a copy of the list's attributes and adds the
 * range to what attribute_text() gives. Both directions must agree on names and value forms, so a
 * new attribute needs a branch in read_attribute() and a case in attribute_text().
 */
#include "base/text.h"
#include "core/format/format_parts.h"

#include <glib.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

// The names of the attributes, which are also those of the groups.
static PangoAttribute *read_attribute(std::string_view name, const std::string &value)
{
    int number = 0;
    const bool is_number = sscanf(value.c_str(), "%d", &number) == 1;
    if (name == "family")
        return pango_attr_family_new(value.c_str());
    if (name == "color") {
        unsigned r, g, b;
        if (sscanf(value.c_str(), "%02xx%02xx%02x", &r, &g, &b) != 3)
            return nullptr;
        // Times 257 spreads eight bits over sixteen: 0xff becomes 0xffff and 0x80 becomes 0x8080.
        // The shift by 8 in attribute_text() gives the same byte back.
        return pango_attr_foreground_new(guint16(r * 257), guint16(g * 257), guint16(b * 257));
    }
    if (name == "underline") {
        if (value == "none")
            return pango_attr_underline_new(PANGO_UNDERLINE_NONE);
        if (value == "single")
            return pango_attr_underline_new(PANGO_UNDERLINE_SINGLE);
        return value == "double" ? pango_attr_underline_new(PANGO_UNDERLINE_DOUBLE) : nullptr;
    }
    if (!is_number)
        return nullptr;
    if (name == "size")
        return pango_attr_size_new(std::clamp(number, PANGO_SCALE, 1000 * PANGO_SCALE)); // larger ones blank the window
    if (name == "bold")
        return pango_attr_weight_new(number ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL);
    if (name == "italic")
        return pango_attr_style_new(number ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
    return name == "strikethrough" ? pango_attr_strikethrough_new(number != 0) : nullptr;
}

void qdl_format_parse_markup(PangoAttrList *list, const char *str)
{
    while (*str) {
        g_return_if_fail(*str == '[');
        const char *name = str + 1;
        const char *val = strchr(name, '=');
        g_return_if_fail(val != nullptr);
        const char *val_end = strchr(++val, ':');
        g_return_if_fail(val_end != nullptr);
        // The search starts behind the value, so a "]" within a family name doesn't end the group.
        const char *closer = strchr(val_end, ']');
        g_return_if_fail(closer != nullptr);
        // Moved on before the group is judged, so each `continue` below goes to the next group and
        // not round the same one for ever.
        str = closer + 1;

        unsigned start, end;
        char bracket = 0;
        // The third conversion must be the bracket itself: ":0:5]" passes, ":0:5x]" is skipped.
        if (sscanf(val_end, ":%u:%u%c", &start, &end, &bracket) != 3 || bracket != ']')
            continue;
        const std::string_view attribute_name(name, size_t(val - 1 - name));
        PangoAttribute *attribute = read_attribute(attribute_name, std::string(val, val_end));
        if (!attribute)
            continue;
        attribute->start_index = start;
        attribute->end_index = end;
        pango_attr_list_insert(list, attribute);
    }
}

// The group without its range and closing bracket; empty for what has no group, which the caller
// then leaves out.
static std::string attribute_text(const PangoAttribute *a)
{
    const int number = reinterpret_cast<const PangoAttrInt *>(a)->value;
    switch (a->klass->type) {
    case PANGO_ATTR_FAMILY:
        return std::string("[family=") + reinterpret_cast<const PangoAttrString *>(a)->value;
    case PANGO_ATTR_SIZE:
        return text_printf("[size=%d", reinterpret_cast<const PangoAttrSize *>(a)->size);
    case PANGO_ATTR_STYLE:
        return text_printf("[italic=%d", number == PANGO_STYLE_ITALIC);
    case PANGO_ATTR_WEIGHT:
        // Weights are reduced to two: 800 is written as 1 and read back as 700, while 600 is
        // written as 0.
        return text_printf("[bold=%d", number >= PANGO_WEIGHT_BOLD);
    case PANGO_ATTR_STRIKETHROUGH:
        return text_printf("[strikethrough=%d", number != 0);
    case PANGO_ATTR_FOREGROUND: {
        const PangoColor &c = reinterpret_cast<const PangoAttrColor *>(a)->color;
        return text_printf("[color=%02xx%02xx%02x", c.red >> 8, c.green >> 8, c.blue >> 8);
    }
    case PANGO_ATTR_UNDERLINE:
        return number == PANGO_UNDERLINE_NONE     ? "[underline=none"
               : number == PANGO_UNDERLINE_SINGLE ? "[underline=single"
               : number == PANGO_UNDERLINE_DOUBLE ? "[underline=double"
                                                  : "";
    default:
        return "";
    }
}

std::string format_markup_text(PangoAttrList *markup)
{
    std::string text;
    // These are copies, so both the list and its elements are freed below.
    GSList *attributes = pango_attr_list_get_attributes(markup);
    for (GSList *l = attributes; l; l = l->next) {
        const auto *a = static_cast<PangoAttribute *>(l->data);
        const std::string group = attribute_text(a);
        if (!group.empty())
            text += group + text_printf(":%u:%u]", a->start_index, a->end_index);
    }
    g_slist_free_full(attributes, GDestroyNotify(pango_attribute_destroy));
    return text;
}
