// Sets of flags: an enum whose values join with | and keep their type.
//
//     enum PasteFlags { PASTE_CONTENT = 1 << 0, PASTE_FORMATS = 1 << 2 };
//     FLAG_OPERATORS(PasteFlags)

#pragma once

// Gives an enum the operators |, &, ~, |= and &=, each worked out on unsigned values and cast
// back, so that a joined set keeps the enum's type without a cast by the caller. Values 1 and 4
// join to 5, and 5 & ~1 leaves 4. The complement sets all other bits, named or not, so it serves
// as a mask for &.
#define FLAG_OPERATORS(Flags)                      \
    constexpr Flags operator|(Flags a, Flags b)    \
    {                                              \
        return Flags(unsigned(a) | unsigned(b));   \
    }                                              \
    constexpr Flags operator&(Flags a, Flags b)    \
    {                                              \
        return Flags(unsigned(a) & unsigned(b));   \
    }                                              \
    constexpr Flags operator~(Flags a)             \
    {                                              \
        return Flags(~unsigned(a));                \
    }                                              \
    constexpr Flags &operator|=(Flags &a, Flags b) \
    {                                              \
        return a = a | b;                          \
    }                                              \
    constexpr Flags &operator&=(Flags &a, Flags b) \
    {                                              \
        return a = a & b;                          \
    }
