#include "core/style/style.h"

#include "core/style/format.h"
#include "core/style/sheet_style.h"

#include <glib.h>

struct QdlStyle {
    int ref_count = 1;
    OwnedFormat format;
};

QdlStyle *mstyle_new()
{
    return new QdlStyle;
}

QdlStyle *mstyle_copy(const QdlStyle *style)
{
    QdlStyle *copy = mstyle_new();
    mstyle_set_format(copy, style->format.get());
    return copy;
}

QdlStyle *mstyle_ref(const QdlStyle *style)
{
    auto *shared = const_cast<QdlStyle *>(style);
    ++shared->ref_count;
    return shared;
}

void mstyle_unref(QdlStyle *style)
{
    g_return_if_fail(style->ref_count > 0);
    if (--style->ref_count == 0)
        delete style;
}

void mstyle_set_format(QdlStyle *style, StyleFormat *format)
{
    style->format.reset(format ? style_format_ref(format) : nullptr);
}

void mstyle_unset_element(QdlStyle *style, MStyleElementType element)
{
    if (element == MSTYLE_FORMAT)
        style->format.reset();
}

StyleFormat *mstyle_get_format(const QdlStyle *style)
{
    return style->format ? style->format.get() : style_format_general();
}

// Every cell still has the same style.
const QdlStyle *sheet_style_get(const Sheet *, int, int)
{
    static const QdlStyle plain;
    return &plain;
}
