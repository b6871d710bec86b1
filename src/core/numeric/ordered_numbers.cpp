/*
 * Holds sorted numbers as a row of short sorted vectors, so that an insertion or removal shifts
 * the numbers of one part only. Changes find their part by binary search over the last elements,
 * then the place within it; counts and places are found by walking the parts and adding up their
 * sizes.
 */
#include "core/numeric/ordered_numbers.h"

#include <algorithm>

constexpr size_t LONGEST_PART = 512;

OrderedNumbers::OrderedNumbers(std::span<const double> numbers)
{
    std::vector<double> sorted(numbers.begin(), numbers.end());
    std::sort(sorted.begin(), sorted.end());
    // Half-full parts leave room before the first split: 1000 numbers make parts of 256, 256, 256
    // and 232.
    for (size_t i = 0; i < sorted.size(); i += LONGEST_PART / 2)
        parts.emplace_back(sorted.begin() + i, sorted.begin() + std::min(i + LONGEST_PART / 2, sorted.size()));
}

// Reads the last element, hence remove() must drop a part that became empty.
static bool ends_below(const std::vector<double> &part, double x)
{
    return part.back() < x;
}

void OrderedNumbers::add(double x)
{
    auto part = std::lower_bound(parts.begin(), parts.end(), x, ends_below);
    // Larger than everything: it joins the last part.
    if (part == parts.end()) {
        if (parts.empty())
            parts.emplace_back();
        part = parts.end() - 1;
    }
    part->insert(std::lower_bound(part->begin(), part->end(), x), x);
    if (part->size() < LONGEST_PART)
        return;
    const auto middle = part->begin() + LONGEST_PART / 2;
    std::vector<double> upper(middle, part->end());
    part->erase(middle, part->end());
    // Comes last, since it invalidates `part`.
    parts.insert(part + 1, std::move(upper));
}

void OrderedNumbers::remove(double x)
{
    const auto part = std::lower_bound(parts.begin(), parts.end(), x, ends_below);
    part->erase(std::lower_bound(part->begin(), part->end(), x));
    if (part->empty())
        parts.erase(part);
}

int OrderedNumbers::count_below(double x) const
{
    size_t count = 0;
    for (const std::vector<double> &part : parts) {
        if (!ends_below(part, x))
            return int(count + size_t(std::lower_bound(part.begin(), part.end(), x) - part.begin()));
        count += part.size();
    }
    return int(count);
}

int OrderedNumbers::count_up_to(double x) const
{
    size_t count = 0;
    for (const std::vector<double> &part : parts) {
        // Strictly above, because numbers equal to x may run on into the next part.
        if (part.back() > x)
            return int(count + size_t(std::upper_bound(part.begin(), part.end(), x) - part.begin()));
        count += part.size();
    }
    return int(count);
}

double OrderedNumbers::at(int place) const
{
    size_t rest = size_t(place);
    for (const std::vector<double> &part : parts) {
        if (rest < part.size())
            return part[rest];
        rest -= part.size();
    }
    return parts.back().back();
}
