// Places as a person writes them.

#pragma once

#include "core/formula/range_text.h"

#include <gtest/gtest.h>

// "B2" or "B2:C5".
inline Range area(const char *text)
{
    Range r = {};
    EXPECT_TRUE(parse_range(text, &r)) << text;
    return r;
}
