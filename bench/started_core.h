// The core, which starts once in a program whatever is measured first.

#pragma once

#include "core/start.h"

inline void start_core()
{
    [[maybe_unused]] static const bool started = (qdl_common_init(false), true);
}
