// Places as a person writes them.

#pragma once

#include "core/formula/reference_text.h"

#include <gtest/gtest.h>

// "B2" or "B2:C5".
inline Range area(const char *text)
{
    Range r;
    const char *rest = cellpos_parse(text, &r.start, false);
    r.end = r.start;
    if (rest && *rest == ':')
        rest = cellpos_parse(rest + 1, &r.end, false);
    EXPECT_TRUE(rest && !*rest) << text;
    return r;
}
