#include "core/style/style.h"

#include <glib.h>

struct QdlStyle {
    int ref_count = 1;
};

QdlStyle *mstyle_new()
{
    return new QdlStyle;
}

void mstyle_unref(QdlStyle *style)
{
    g_return_if_fail(style->ref_count > 0);
    if (--style->ref_count == 0)
        delete style;
}
