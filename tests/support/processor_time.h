// Whether something gets slow on large input, found out without a clock on the wall: tests run on busy machines.

#pragma once

#include <algorithm>
#include <ctime>

// `step(size)` runs for a size and for twice that; false when the second run takes much longer than two of the first.
template <class Step>
bool time_grows_with_size(int size, Step &&step)
{
    const auto seconds = [&](int n) {
        double least = 1e9;
        for (int i = 0; i < 2; ++i) {
            const clock_t start = clock(); // of the processor
            step(n);
            least = std::min(least, double(clock() - start) / CLOCKS_PER_SEC);
        }
        return least;
    };
    const double once = seconds(size);
    return seconds(2 * size) < 3 * once + 0.05;
}
