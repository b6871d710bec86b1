#include "core/format/typed_number.h"

#include "base/text.h"
#include "core/format/captured_date.h"
#include "core/format/format_list.h"
#include "core/format/format_parts.h"
#include "core/format/format_reader.h"
#include "core/format/format_render.h"
#include "core/format/typed_digits.h"

#include <algorithm>
#include <climits>
#include <clocale>
#include <cmath>
#include <cstring>

std::string_view without_spaces_around(std::string_view text)
{
    const auto take = [&](std::string_view space) {
        const bool is_first = text.starts_with(space), is_last = !is_first && text.ends_with(space);
        text.remove_prefix(is_first ? space.size() : 0);
        text.remove_suffix(is_last ? space.size() : 0);
        return is_first || is_last;
    };
    while (std::ranges::any_of(SPACES, take))
        ;
    return text;
}

// Between groups of digits. Keyboards have neither the narrow spaces nor the apostrophe that some locales write there.
static std::string_view thousand_separator_at(std::string_view text, std::string_view own)
{
    static constexpr std::string_view APOSTROPHES[] = {"'", "\u2019"};
    if (text.empty())
        return "";
    const std::string_view first = text.substr(0, size_t(g_utf8_skip[guchar(text[0])]));
    const auto are_alike = [&](auto &these) {
        return std::ranges::count(these, own) && std::ranges::count(these, first);
    };
    return first == own || are_alike(SPACES) || are_alike(APOSTROPHES) ? first : "";
}

// "12,34,567" in India: only the last group has three digits.
static bool parts_by_pairs()
{
    const char *grouping = localeconv()->mon_grouping;
    return grouping[0] == 3 && grouping[1] == 2;
}

namespace
{

// How the digits of a number are written, or shown by a format.
struct Look {
    bool has_point = false, has_groups = false, is_percent = false, is_fraction = false;
    bool operator==(const Look &) const = default;
};

// What a cell's format shows around its value.
struct Surroundings {
    std::string before, behind; // without blanks around them
    bool has_number = false, has_text = false;
    Look look;

    bool has_unit() const { return !before.empty() || !behind.empty(); }
};

class NumberReader {
public:
    NumberReader(std::string_view text, const Surroundings &cell) : rest(text), cell(cell) {}

    std::optional<double> read();
    bool take_unit();

    std::string_view rest; // what hasn't been read yet
    Look look;
    bool has_unit = false, is_money = false, is_in_brackets = false, has_whole = false;
    size_t denominator_digits = 0;

private:
    bool take(std::string_view part, bool at_begin);
    bool take_shown(std::string_view unit, bool at_begin);
    bool take_mark();
    bool take_currency_on_other_side();
    bool take_home_money(bool at_begin);
    bool is_named_by_letters() const;
    std::string_view take_digits();
    bool may_be_telephone(std::string_view digits) const;
    std::optional<double> decimal();
    std::optional<double> fraction();

    const Surroundings &cell;
    char sign = 0;
};

} // namespace

// Nothing is known of dates. Where the cell shows another number than it holds, such as thousands, its unit isn't typed.
static Surroundings surroundings_of(const StyleFormat *format)
{
    if (!format || style_format_is_general(format) || style_format_is_date_or_time(format))
        return {};
    Surroundings around;
    FormatReader reader(format->format.c_str());
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;) {
        switch (piece.kind) {
        case FormatPieceKind::COMMAS:
            around.look.has_groups = true;
            if (reader.peek().kind != FormatPieceKind::DIGITS)
                return {.has_number = true};
            break;
        case FormatPieceKind::DIGITS:
        case FormatPieceKind::POINT:
        case FormatPieceKind::GENERAL:
            if (!without_spaces_around(around.behind).empty()) // two numbers
                return {};
            around.has_number = true;
            around.look.has_point |= piece.kind == FormatPieceKind::POINT;
            break;
        case FormatPieceKind::VALUE:
            around.has_text = true;
            break;
        case FormatPieceKind::TEXT:
        case FormatPieceKind::CURRENCY:
            (around.has_number || around.has_text ? around.behind : around.before) += piece.inside;
            break;
        case FormatPieceKind::PERCENT:
            around.look.is_percent = true;
            break;
        case FormatPieceKind::SLASH:
            reader.skip(piece.inside);
            around.look.is_fraction = true;
            break;
        default:
            break;
        }
    }
    around.before = without_spaces_around(around.before);
    around.behind = without_spaces_around(around.behind);
    return around;
}

// ---- What stands around the digits

static bool has_zero_before(std::string_view digits) // "012", but not "0,12"
{
    return digits.size() > 1 && digits[0] == '0' && g_ascii_isdigit(digits[1]);
}

bool NumberReader::take(std::string_view part, bool at_begin)
{
    if (part.empty() || rest.size() <= part.size())
        return false;
    const size_t length = part.size(), behind = rest.size() - length;
    const std::string_view there = rest.substr(at_begin ? 0 : behind, length);
    if (there != part &&
        (!g_utf8_validate(there.data(), gssize(length), nullptr) || text_casefold(there) != text_casefold(part)))
        return false;
    rest = rest.substr(at_begin ? length : 0, behind);
    return true;
}

// "\u20ac 12" and "1.234,56 EUR" where people write "12 \u20ac". On the unusual side letters need a blank: "2R" is
// no two rand, and "kr12" and "012KR" may be names. But "45kr" is money.
bool NumberReader::take_home_money(bool at_begin)
{
    bool precedes;
    const std::string &symbol = format_get_currency(&precedes, nullptr);
    const std::string_view before = rest;
    if (take(symbol, at_begin)) {
        const bool is_clear =
            !g_ascii_isalpha(symbol[0]) || (!at_begin && g_ascii_isalpha(symbol[1]) && !has_zero_before(rest));
        if (is_clear || at_begin == precedes || without_spaces_around(rest) != rest)
            return true;
        rest = before;
    }
    if (take(format_currency_code(), at_begin) && !(at_begin && is_named_by_letters()))
        return true;
    rest = before;
    return false;
}

// What stands behind a currency's letters: "SEK 012" is a car, and "EUR1" a pallet.
bool NumberReader::is_named_by_letters() const
{
    return has_zero_before(without_spaces_around(rest)) || (!cell.has_number && rest.size() == 1);
}

// What the cell shows. The euro has two names.
bool NumberReader::take_shown(std::string_view unit, bool at_begin)
{
    return take(unit, at_begin) || (unit == "EUR" && take("\u20ac", at_begin)) ||
           (unit == "\u20ac" && take("EUR", at_begin));
}

// "5 kg" in a cell that shows "5.00 kg".
bool NumberReader::take_unit()
{
    const std::string_view before = rest;
    if (cell.has_unit() && (cell.before.empty() || take_shown(cell.before, true)) &&
        (cell.behind.empty() || take_shown(cell.behind, false)))
        return true;
    rest = before;
    return false;
}

// "\u20ac 12" in a cell that shows "12 \u20ac". But "2R" is no two rand, "SEK 012" a car, and "kg 5" nothing that people write.
bool NumberReader::take_currency_on_other_side()
{
    const std::string_view before = rest;
    const bool precedes = cell.behind.empty();
    const std::string &unit = precedes ? cell.before : cell.behind;
    const bool is_letter = unit.size() == 1 && g_ascii_isalpha(unit[0]);
    if (cell.has_number && (precedes || cell.before.empty()) && !is_letter && take_shown(unit, !precedes) &&
        currency_row(unit, precedes) > 0 && !has_zero_before(without_spaces_around(rest)))
        return true;
    rest = before;
    return false;
}

// "1.234,50-", as book-keeping programs and mainframes write amounts. "4711-" may be a code, and "4.5+" a mark.
static bool has_sign_behind(std::string_view text)
{
    constexpr size_t FEWEST_DECIMALS = 2;
    const std::string &decimal = format_get_decimal();
    const size_t point = text.rfind(decimal), digits = point + decimal.size();
    return point != text.npos && text.size() > digits + FEWEST_DECIMALS && strchr("+-", text.back()) &&
           g_ascii_isdigit(text[0]) && are_digits(text.substr(digits, text.size() - 1 - digits));
}

// One thing that belongs to a number, at either end; each may stand there once.
bool NumberReader::take_mark()
{
    const std::string_view inside = without_spaces_around(rest);
    if (inside.size() < rest.size()) {
        rest = inside;
        return true;
    }
    if (!has_unit && !is_money && take_unit())
        return has_unit = true;
    if (rest.empty() || (g_ascii_isdigit(rest.front()) && g_ascii_isdigit(rest.back())))
        return false;
    if (constexpr std::string_view minus = "\u2212"; !sign && rest.starts_with(minus)) { // web pages have it
        sign = '-';
        rest.remove_prefix(minus.size());
        return true;
    }
    if (const char first = rest.front();
        !sign && (first == '-' || first == '+' || (first == '(' && rest.back() == ')'))) {
        is_in_brackets = first == '(';
        sign = first == '+' ? '+' : '-';
        rest = rest.substr(1, rest.size() - (is_in_brackets ? 2 : 1));
        return true;
    }
    if (!sign && has_sign_behind(rest)) {
        sign = rest.back();
        rest.remove_suffix(1);
        return true;
    }
    if (!look.is_percent && take("%", false))
        return look.is_percent = true;
    if (has_unit || is_money)
        return false;
    is_money = take_home_money(true) || take_home_money(false);
    return is_money || (has_unit = take_currency_on_other_side()); // the "$" of "45 R$" is no dollar
}

// ---- The digits

std::string_view NumberReader::take_digits()
{
    const std::string_view digits = rest.substr(0, rest.find_first_not_of("0123456789"));
    rest.remove_prefix(digits.size());
    return digits;
}

// "912 345 678", where thousands mostly have points. But "250 000 000" is a sum.
bool NumberReader::may_be_telephone(std::string_view digits) const
{
    constexpr size_t SHORTEST = 9;
    const bool is_amount = sign == '-' || is_money || has_unit || look.is_percent || look.has_point || cell.has_number;
    return !is_amount && digits.size() >= SHORTEST && digits.size() % 3 == 0 && !digits.ends_with("000000");
}

std::optional<double> NumberReader::decimal()
{
    std::string text(take_digits());
    // "0,125" and "1234,567" have decimals, in another country's writing.
    const bool may_have_groups = !text.empty() && text.size() <= 3 && text[0] != '0';
    const bool is_usual = !thousand_separator_at(rest, format_get_thousand()).empty();
    const std::string &mark = is_usual ? format_get_thousand() : format_get_thousand_besides();
    for (std::string_view separator; may_have_groups && !(separator = thousand_separator_at(rest, mark)).empty();
         look.has_groups = true) {
        rest.remove_prefix(separator.size());
        const std::string_view group = take_digits();
        const bool is_pair = group.size() == 2 && parts_by_pairs() && !thousand_separator_at(rest, mark).empty();
        if (group.size() != 3 && !is_pair)
            return {};
        text += group;
    }
    if (const std::string &point = format_get_decimal(); point == "," && rest == ":-") { // as Swedes write "12,-"
        rest = {};
        look.has_point = true;
    } else if (rest.starts_with(point)) {
        rest.remove_prefix(point.size());
        (text += '.') += take_digits();
        look.has_point = true;
        if (point == "," && text.back() == '.') // "12,-" is a price without cents
            for (const std::string_view dash : {"--", "-", "\u2013"})
                if (rest == dash)
                    rest = {};
    }
    if (text.empty() || text == ".")
        return {};
    if (look.has_groups && !is_usual && mark == " " && may_be_telephone(text))
        return {};
    int exponent = 0;
    if (rest.starts_with('e') || rest.starts_with('E')) {
        rest.remove_prefix(1);
        const bool is_small = rest.starts_with('-'), has_sign = is_small || rest.starts_with('+');
        rest.remove_prefix(has_sign);
        const std::string_view digits = take_digits();
        // "25E09" is a batch of pills and "0E105" a car, but not in a cell that is formatted for numbers.
        const bool is_code =
            !has_sign && !look.has_point && !cell.has_number && (text[0] == '0' || digits.starts_with('0'));
        if (digits.empty() || is_code)
            return {};
        exponent = int(std::min(strtol(std::string(digits).c_str(), nullptr, 10), 9999L)) * (is_small ? -1 : 1);
    }
    // Read as one text, per cent and all: 35 times 0.01 isn't the number nearest to 0.35.
    if (exponent -= look.is_percent ? 2 : 0; exponent != 0)
        (text += 'e') += std::to_string(exponent);
    return g_ascii_strtod(text.c_str(), nullptr);
}

// "1 1/2", and "1/2" where the cell shows numbers.
std::optional<double> NumberReader::fraction()
{
    const auto number = [&] { return g_ascii_strtod(std::string(take_digits()).c_str(), nullptr); };
    if (!g_ascii_isdigit(rest[0]))
        return {};
    const bool begins_with_0 = has_zero_before(rest);
    double whole = 0, numerator = number();
    if (const std::string_view behind = without_spaces_around(rest); behind.size() < rest.size()) {
        rest = behind;
        has_whole = true;
        if (!g_ascii_isdigit(rest[0])) // "130 /80"
            return {};
        whole = std::exchange(numerator, number());
    }
    if (!rest.starts_with('/'))
        return {};
    rest.remove_prefix(1);
    denominator_digits = rest.size();
    const double denominator = number();
    denominator_digits -= rest.size();
    // "0221 478/4000" and "221 470/1" are telephones.
    if (denominator == 0 || (has_whole && (begins_with_0 || numerator > denominator)))
        return {};
    look.is_fraction = true;
    return (whole + numerator / denominator) / (look.is_percent ? 100 : 1);
}

std::optional<double> NumberReader::read()
{
    while (take_mark())
        ;
    const std::optional<double> number = rest.find('/') == std::string_view::npos ? decimal() : fraction();
    if (!number || !rest.empty() || !std::isfinite(*number))
        return {};
    return sign == '-' ? -*number : *number;
}

// ---- What a number was written as

// The format that shows it so; null for a plain number.
static OwnedFormat format_as_written(const NumberReader &number, const Surroundings &cell, StyleFormat *cell_format)
{
    const bool is_bare = !number.has_unit && !number.is_money && !number.is_in_brackets;
    const int digits = cell_format && cell_format->family == FMT_FRACTION ? cell_format->family_info.num_decimals : 0;
    // 13/16 and 1/2% take more room than a half.
    const bool is_finer = digits > 0 && (number.denominator_digits > size_t(digits) || number.look.is_percent);
    const bool is_alike = !cell.has_unit() && is_bare && number.look == cell.look;
    if (number.has_unit || (cell.has_number && !is_finer && (number.look.is_fraction || is_alike)))
        return OwnedFormat(style_format_ref(cell_format));
    const auto [has_point, has_groups, is_percent, is_fraction] = number.look;
    if (is_bare && !has_groups && !is_percent && !is_fraction)
        return nullptr;
    const char *decimals = is_fraction ? ".00#" : has_point ? ".00" : ""; // 8 3/8% are 8.375%
    std::string format = is_percent        ? text_printf("%s0%s%%", has_groups ? "#,##" : "", decimals)
                         : is_fraction     ? "# ?/" + std::string(std::min<size_t>(number.denominator_digits, 3), '?')
                         : number.is_money ? cell_formats(FMT_CURRENCY)[has_point ? 3 : 0]
                                           : text_printf("#,##0%s", has_point ? ".00" : "");
    if (number.is_in_brackets && !is_percent)
        format = format + "_);(" + format + ")";
    return OwnedFormat(style_format_new_XL(format.c_str(), false));
}

Value *read_number(std::string_view text, StyleFormat *cell_format)
{
    const Surroundings cell = surroundings_of(cell_format);
    NumberReader reader(text, cell);
    const std::optional<double> number = reader.read();
    // "120/80" and "13/14" are no numbers, and "(7)" may number a paragraph, but not in a cell that is formatted for numbers.
    const bool is_doubtful = (reader.look.is_fraction && !reader.has_whole) ||
                             (reader.is_in_brackets && !reader.is_money && reader.look == Look());
    if (!number || (is_doubtful && !cell.has_number))
        return nullptr;
    const OwnedFormat format = format_as_written(reader, cell, cell_format);
    const bool is_integer = std::fabs(*number) <= INT_MAX && *number == std::floor(*number) && !reader.look.has_point;
    Value *value = is_integer ? value_new_int(int(*number)) : value_new_float(*number);
    value_set_fmt(value, format.get());
    return value;
}

bool is_currency_with_year(std::string_view text)
{
    constexpr size_t CODE = 3, YEAR = 4;
    constexpr int NEAR = 10;
    const std::string_view year = text.substr(std::min(text.size(), CODE + 1));
    return text.starts_with(format_currency_code() + ' ') && year.size() == YEAR && are_digits(year) &&
           std::abs(atoi(year.data()) - present_year()) <= NEAR;
}

Value *read_plain_number(std::string_view text)
{
    OwnedValue value(read_number(text, nullptr));
    return value && !value->fmt ? value.release() : nullptr;
}

Value *read_text_in_format(std::string_view text, StyleFormat *cell_format)
{
    const Surroundings cell = surroundings_of(cell_format);
    NumberReader reader(text, cell);
    if (!cell.has_text || !reader.take_unit())
        return nullptr;
    Value *value = value_new_string(std::string(without_spaces_around(reader.rest)).c_str());
    value_set_fmt(value, cell_format);
    return value;
}
