// Between what a preference that is a number lies. key_table.h has the figures.

#pragma once

struct PreferenceBounds {
    constexpr PreferenceBounds() = default; // of what is no number
    constexpr PreferenceBounds(double least, double most) : PreferenceBounds(least, most, least, most) {}
    constexpr PreferenceBounds(double least, double most, double least_set, double most_set)
        : least(least), most(most), least_set(least_set), most_set(most_set)
    {
    }

    double least = 0, most = 0;         // what is stored beyond them isn't read
    double least_set = 0, most_set = 0; // what is set beyond them becomes the nearest
};
