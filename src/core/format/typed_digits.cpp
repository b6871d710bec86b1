/*
 * Decides how long runs of digits survive as typed. Some are too long for a number and have to
 * stay text, some are numbers that need a format with noughts or a plus, and some are telephones
 * in groups. The formats are plain strings such as "00000", so the tests on formats compare text,
 * and each must keep accepting what digits_format and digits_format_of_results build. digits_text
 * goes the other way, from a number and its format back to the digits.
 */
#include "core/format/typed_digits.h"

#include "core/format/format_render.h"
#include "core/format/typed_number.h"

#include <algorithm>
#include <cmath>

static constexpr char TELEPHONE[] = "+0";
static constexpr std::string_view DECIMALS_OF_RESULTS = ".##", DECIMALS_OF_MARKS = ".######";
static constexpr size_t SURE_DIGITS = 15;       // that every number keeps
static constexpr size_t SHORTEST_TELEPHONE = 8; // "+3" is a difference

bool are_digits(std::string_view text)
{
    return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
}

bool exceeds_numbers(std::string_view text)
{
    // This is 2 to the power of 53. 9007199254740993 is read as 9007199254740992, so the
    // comparison has to include equality.
    constexpr double LARGEST = 9007199254740992; // below it there is a number for every whole one
    if (text.starts_with('-') || text.starts_with('+'))
        text.remove_prefix(1);
    if (text.size() <= SURE_DIGITS || !are_digits(text))
        return false;
    constexpr size_t SHOWN = 10; // besides an exponent: the earth weighs 5972000000000000000000000 kg
    // Counts from the front: in 5972 with 21 noughts the last other digit has index 3, so the
    // number passes. With a leading nought the length alone decides, since a text of noughts only
    // finds npos here.
    const bool is_round = text.find_last_not_of('0') < SHOWN;
    return text[0] == '0' || (!is_round && (text.size() > SURE_DIGITS + 1 ||
                                            g_ascii_strtod(std::string(text).c_str(), nullptr) >= LARGEST));
}

OwnedFormat digits_format(std::string_view text)
{
    if (text.starts_with('+') && text.size() > SHORTEST_TELEPHONE && are_digits(text.substr(1)))
        return OwnedFormat(style_format_new_XL(TELEPHONE, false));
    // Without a decimal separator the point lies at the end of the text, so that "01067" and
    // "005.1" go through the same test. "0" and "0.5" have just one digit before it and need no
    // format.
    const size_t point = std::min(text.find(format_get_decimal()), text.size());
    if (text.starts_with('0') && point > 1 && are_digits(text.substr(0, point))) {
        if (point == text.size())
            return OwnedFormat(style_format_new_XL(std::string(point, '0').c_str(), false));
        const std::string_view decimals = text.substr(point + format_get_decimal().size());
        if (!are_digits(decimals) || point + decimals.size() > SURE_DIGITS)
            return nullptr;
        // The format has '.' whatever the locale writes: "005,1" also gives "000.0".
        return OwnedFormat(
            style_format_new_XL((std::string(point, '0') + '.' + std::string(decimals.size(), '0')).c_str(), false));
    }
    if (text.size() == SURE_DIGITS + 1 && are_digits(text)) // without a format the last one is rounded
        return OwnedFormat(style_format_new_XL("0", false));
    return nullptr;
}

static bool are_noughts(std::string_view format)
{
    return !format.empty() && format.find_first_not_of('0') == std::string_view::npos;
}

bool is_digits_format(const StyleFormat *format)
{
    std::string_view text = format->format;
    if (text.ends_with(DECIMALS_OF_RESULTS))
        text.remove_suffix(DECIMALS_OF_RESULTS.size());
    // A single "0" is refused here, as it is an ordinary format for whole numbers; digits_text
    // accepts it nevertheless.
    return text == TELEPHONE || (text.size() > 1 && are_noughts(text));
}

bool is_shelf_mark_format(const StyleFormat *format)
{
    const std::string_view text = format->format;
    const size_t point = text.find('.');
    // Two noughts at least before the point, because "0.00" is a common format for numbers.
    if (point == text.npos || point < 2 || !are_noughts(text.substr(0, point)))
        return false;
    return are_noughts(text.substr(point + 1)) || text.substr(point) == DECIMALS_OF_MARKS;
}

// "000.0" becomes "000.######" and "00000" becomes "00000.##". Applied to its own result it
// changes nothing, so formulas that read other formulas don't lengthen the format.
OwnedFormat digits_format_of_results(const StyleFormat *format)
{
    std::string text = format->format;
    if (is_shelf_mark_format(format))
        text.replace(text.find('.'), text.npos, DECIMALS_OF_MARKS);
    else if (!text.ends_with(DECIMALS_OF_RESULTS))
        text += DECIMALS_OF_RESULTS;
    return OwnedFormat(style_format_new_XL(text.c_str(), false));
}

std::string digits_text(const StyleFormat *format, const Value *value)
{
    const double number = value_get_as_float(value);
    const bool is_mark = format && is_shelf_mark_format(format),
               shows_digits = format && (are_noughts(format->format) || is_digits_format(format));
    if (number < 0 || !(is_mark || (shows_digits && number == std::floor(number))))
        return "";
    const std::string text = format_value(format, value, nullptr, -1, nullptr);
    // A mark may have decimals, so it is read back and compared: 5.25 in "000.0" shows one
    // decimal, reads as another number and gives an empty text. The other formats take whole
    // numbers only, which were checked above.
    const OwnedValue read(is_mark ? read_plain_number(text) : nullptr);
    return !is_mark || (read && value_get_as_float(read.get()) == number) ? text : "";
}

// 1 and 7 stand alone, the others have two or three digits.
static bool is_country(std::string_view digits)
{
    return !digits.empty() && digits.size() <= 3 && (digits.size() == 1) == (digits[0] == '1' || digits[0] == '7');
}

bool is_telephone(std::string_view text)
{
    if (!text.starts_with('+'))
        return false;
    text.remove_prefix(1);
    // Digits without any gap, as in "+4930123456", fail here because the first group is too long
    // for a country; digits_format deals with those.
    if (!is_country(text.substr(0, text.find_first_not_of("0123456789"))))
        return false;
    size_t digits = 0;
    double country = 0, others = 0;
    size_t slashes = 0, last = 0; // how long the last group is
    bool has_gap = false;         // no formula has two numbers without a sign between them
    bool has_threes = true;       // "+20 500 000" is an amount, and "+250-300-400" a difference
    // Each round takes one group of digits and the signs behind it. Any other character leaves a
    // group of length 0, which ends the search.
    while (!text.empty()) {
        const size_t length = std::min(text.find_first_not_of("0123456789"), text.size());
        if (length == 0 || (digits += length) > SURE_DIGITS)
            return false;
        const double group = g_ascii_strtod(std::string(text.substr(0, length)).c_str(), nullptr);
        (digits == length ? country : others) += group;
        has_threes &= digits == length || length == 3;
        last = length;
        text.remove_prefix(length);
        const std::string_view between = text.substr(0, text.find_first_not_of(" -/()"));
        has_gap |= !between.empty() && between.find_first_of("-/") == std::string_view::npos;
        slashes += size_t(std::ranges::count(between, '/'));
        text.remove_prefix(between.size());
    }
    constexpr size_t SHORTEST_IN_THREES = 11; // "+48 123 456 789"
    constexpr size_t SURE_NUMBER = 5;         // "+43/664/12345": nobody divides by that
    // Without a gap or enough slashes the text might be a sum. "+500-120-80" has 500 against 120 +
    // 80 = 200 and stays a difference, while "+1-555-123-4567" has 1 against 5245, a result below
    // zero that hardly anyone would type with a plus.
    return digits >= (has_threes ? SHORTEST_IN_THREES : SHORTEST_TELEPHONE) &&
           (has_gap || (slashes > 1 && last >= SURE_NUMBER) || (slashes == 0 && country < others));
}
