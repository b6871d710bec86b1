// What it costs to show a number and to understand what was typed.

#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "started_core.h"

#include <benchmark/benchmark.h>

// Starts the core before it makes the format, so callers need no start of their own. The caller
// owns the result.
static OwnedFormat format_of(const char *text)
{
    start_core();
    return OwnedFormat(style_format_new_XL(text, false));
}

static void show(benchmark::State &state, const char *format, double number)
{
    const OwnedFormat fmt = format_of(format);
    const OwnedValue value(value_new_float(number));
    std::string text;
    for (auto _ : state) {
        // Clearing keeps the memory of the string, so later rounds measure the formatting and
        // hardly its allocation.
        text.clear();
        format_value_gstring(text, fmt.get(), value.get(), nullptr, 12, nullptr);
        benchmark::DoNotOptimize(text.data());
    }
}
BENCHMARK_CAPTURE(show, money, "#,##0.00", 1234567.891);
BENCHMARK_CAPTURE(show, general, "General", 1234567.891);
// The half is a time of day, for which this format has no place.
BENCHMARK_CAPTURE(show, date, "yyyy-mm-dd", 40000.5);

static void understand(benchmark::State &state, const char *text)
{
    const OwnedFormat general = format_of("General");
    // The value is released within the same statement, so its release is part of the time.
    for (auto _ : state)
        benchmark::DoNotOptimize(OwnedValue(format_match(text, general.get(), nullptr)));
}
BENCHMARK_CAPTURE(understand, a_word, "Amsterdam");
BENCHMARK_CAPTURE(understand, a_house_number, "Main Street 12");
BENCHMARK_CAPTURE(understand, a_number, "1234.5");
BENCHMARK_CAPTURE(understand, an_amount, "1,234.50");
BENCHMARK_CAPTURE(understand, a_date, "2005-03-04");
