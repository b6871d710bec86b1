// Numbers in ascending order, among which some come and go: in thousands of them that takes as long as in a few.

#pragma once

#include <span>
#include <vector>

class OrderedNumbers {
public:
    explicit OrderedNumbers(std::span<const double> numbers); // none is a NaN

    void add(double x);
    void remove(double x); // which is there

    int count_below(double x) const;
    int count_up_to(double x) const; // with those equal to it
    double at(int place) const;      // from 0, the smallest

private:
    std::vector<std::vector<double>> parts; // each in order and before the next one; none is empty
};
