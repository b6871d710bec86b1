#include "core/format/quantity.h"

#include "base/text.h"
#include "core/format/format_list.h"
#include "core/format/format_parts.h"
#include "core/format/format_reader.h"
#include "core/format/typed_date.h"
#include "core/format/typed_digits.h"
#include "core/value/value.h"

#include <algorithm>
#include <cfloat>
#include <clocale>
#include <cmath>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

using enum QuantityKind;
using enum QuantityOperation;

// ---- What people know

namespace
{
using Kinds = unsigned; // a set of them

constexpr Kinds only(QuantityKind kind)
{
    return 1u << unsigned(kind);
}

constexpr Kinds ANY = ~0u, NUMBERS = only(NUMBER), PERCENTAGES = only(PERCENTAGE), AMOUNTS = only(AMOUNT),
                MOMENTS = only(MOMENT), DAYS = only(DAY) | MOMENTS, CLOCKS = only(CLOCK),
                TIMES = only(TIME) | CLOCKS | only(DURATION),
                COUNTS = NUMBERS | PERCENTAGES | only(FRACTION) | only(OTHER); // "4 1/2" and "5 days"

struct Rule {
    QuantityOperation operation; // sums and products in either order
    Kinds left, right;
    QuantityKind result;
};

// The first that fits holds. Where none does, a total is like an addition, a plain number leaves it to the other operand, and else
// the left one decides.
constexpr Rule rules[] = {
    {ALIKE, TIMES, only(DURATION), DURATION}, // the largest of 9:30 and 28:15 isn't 4:15
    {ALIKE, PERCENTAGES, AMOUNTS, AMOUNT},    // a selected row with a share and a price
    {TOTAL, PERCENTAGES, AMOUNTS, AMOUNT},
    {TOTAL, NUMBERS | TIMES, TIMES, DURATION},
    {ADD, only(DURATION), CLOCKS, DURATION}, // "1-A1+B1", from late in the evening until the morning
    {ADD, CLOCKS, CLOCKS, DURATION},
    {ADD, CLOCKS, TIMES, CLOCK}, // 2:30 PM and 45 minutes are 3:15 PM
    {ADD, only(TIME), CLOCKS, CLOCK},
    {ADD, TIMES, TIMES, DURATION},
    {ADD, DAYS, TIMES, MOMENT},
    {ADD, only(DAY), COUNTS, DAY},
    {ADD, MOMENTS, COUNTS, MOMENT},
    {SUBTRACT, NUMBERS | TIMES, TIMES, DURATION}, // also "-A1" and "1-A1", the rest of the day
    {SUBTRACT, MOMENTS, MOMENTS, DURATION},
    {SUBTRACT, NUMBERS | DAYS, DAYS, NUMBER},
    {SUBTRACT, DAYS, TIMES, MOMENT},
    {MULTIPLY, AMOUNTS, ANY, AMOUNT},
    {MULTIPLY, DAYS, ANY, NUMBER},            // twice the 2nd of January isn't "1/5"
    {MULTIPLY, PERCENTAGES, NUMBERS, NUMBER}, // 20% of 150 people are 30
    {MULTIPLY, PERCENTAGES, only(OTHER), OTHER},
    {MULTIPLY, TIMES, COUNTS, DURATION},
    {DIVIDE, TIMES, COUNTS, DURATION},
    {DIVIDE, TIMES, TIMES | AMOUNTS, NUMBER}, // a ratio has no unit
    {DIVIDE, DAYS, DAYS, NUMBER},
    {DIVIDE, AMOUNTS, AMOUNTS, NUMBER},
    {DIVIDE, PERCENTAGES, PERCENTAGES, NUMBER},
    {DIVIDE, NUMBERS, ANY, NUMBER},
};
} // namespace

static const Rule *rule_for(QuantityOperation operation, QuantityKind left, QuantityKind right)
{
    const auto *rule = std::ranges::find_if(
        rules, [&](const Rule &r) { return r.operation == operation && r.left & only(left) && r.right & only(right); });
    return rule == std::end(rules) ? nullptr : rule;
}

// A fraction would round a number that has decimals: 5 1/2 and 7.1 are 12.6.
static bool is_fraction_beside_decimals(const Quantity &one, const Quantity &other)
{
    return one.kind == FRACTION && other.kind == NUMBER && other.most > 0;
}

// 310 nights and an occupancy of 51% are no 31051%.
static bool is_share_beside_count(const Quantity &one, const Quantity &other)
{
    return one.kind == PERCENTAGE && other.kind == NUMBER && other.has_count;
}

// A rate is doubled, or paid each month; "80*15%" is a part of 80.
static bool is_rate_several_times(const Quantity &one, const Quantity &other)
{
    return one.kind == PERCENTAGE && other.kind == NUMBER && other.written != 0 && std::fabs(other.written) <= 12;
}

static bool is_part_of_day(double written)
{
    return written == 24 || written == 24 * 60 || written == 24 * 60 * 60;
}

static int parts_of_day(const Quantity &factor)
{
    return factor.written ? is_part_of_day(factor.written) : factor.parts_of_day;
}

static int parts_of_day_of_result(QuantityOperation operation, const Quantity &left, const Quantity &right)
{
    if (TIMES & (only(left.kind) | only(right.kind)))
        return 0;
    if (operation == DIVIDE && left.written && right.written) // "1440/60" and "1/24", but "24/60" is a share
        return is_part_of_day(left.written / right.written) - is_part_of_day(right.written / left.written);
    return operation == MULTIPLY ? parts_of_day(left) + parts_of_day(right)
           : operation == DIVIDE ? parts_of_day(left) - parts_of_day(right)
                                 : 0;
}

// "(B1-A1)*24" and "(B1-A1)/(1/24)" ask for hours: 8.75, which is no time of day.
static bool counts_parts_of_day(QuantityOperation operation, const Quantity &time, const Quantity &factor)
{
    return TIMES & only(time.kind) && !(TIMES & only(factor.kind)) &&
           ((operation == MULTIPLY && parts_of_day(factor) > 0) || (operation == DIVIDE && parts_of_day(factor) < 0));
}

// The last one of the invoices is 00417, and the next one 00418.
static StyleFormat *code_of_result(QuantityOperation operation, const Quantity &left, const Quantity &right)
{
    const auto is_bare = [](const Quantity &q) { return q.kind == NUMBER && !q.format; }; // unlike "1,250.50"
    if (!is_bare(left) || !is_bare(right))
        return nullptr;
    if (operation == ALIKE)
        return left.code ? left.code : right.code;
    return (operation == ADD || operation == SUBTRACT) && right.written ? left.code : nullptr;
}

// How people write currencies by hand, in small or large letters and with or without a full stop.
static const std::unordered_map<std::string, std::string, AsciiCaseHash, AsciiCaseEqual> currency_names = {
    {"EUR", "\u20ac"},      {"Euro", "\u20ac"},   {"Euros", "\u20ac"}, {"\u20ac", "\u20ac"}, {"Fr", "CHF"},
    {"SFr", "CHF"},         {"CHF", "CHF"},       {"kr", "kr"},        {":-", ":-"},         {"zl", "z\u0142"},
    {"z\u0142", "z\u0142"}, {"\u00a3", "\u00a3"}, {"$", "$"},          {"US$", "US$"},       {"A$", "A$"},
    {"C$", "C$"},           {"HK$", "HK$"},       {"NZ$", "NZ$"},      {"R$", "R$"},         {"S$", "S$"}};

// What may stand behind a currency and says nothing of an amount's size, unlike "each", "MM" and "Cent": taxes, and words beside them.
using Words = std::unordered_set<std::string, AsciiCaseHash, AsciiCaseEqual>;
static const Words taxes = {"VAT", "GST", "tax", "MwSt", "USt", "TVA", "IVA", "btw", "moms", "mva", "DPH", "alv"},
                   tax_words = {"net", "nett", "netto", "neto", "gross", "brutto", "bruto", "brut", "lordo",
                                "HT",  "TTC",  "incl",  "inkl", "inc",   "excl",   "exkl",  "ex",   "zzgl"};

static std::string currency_named(std::string unit) // the unit itself where it is none of these
{
    std::erase(unit, ' ');
    if (!unit.empty() && unit == format_currency_code())
        unit = format_get_currency(nullptr, nullptr);
    const auto known = currency_names.find(unit.substr(0, unit.size() - unit.ends_with('.')));
    return known == currency_names.end() ? unit : known->second;
}

// What is shown around a number, such as "kg". Of an amount, its currency, however that is written.
static std::string unit_of(const Quantity &quantity)
{
    return quantity.kind == AMOUNT || quantity.kind == OTHER ? quantity_of(quantity.format, nullptr).unit : "";
}

// The country's own, or one that a person can choose: "AUD", but not "PCS".
static bool is_currency(const std::string &unit)
{
    return currency_row(unit, false) > 0 || unit == currency_named(format_get_currency(nullptr, nullptr));
}

// "km/h", "€ each", "k€": some of them may be something else, such as euros.
static bool is_rate(const Quantity &quantity)
{
    const std::string unit = unit_of(quantity);
    const auto is_in_unit = [&](const auto &name) { return unit.find(name.first) != std::string::npos; };
    return quantity.kind == OTHER && (unit.find('/') != unit.npos || std::ranges::any_of(currency_names, is_in_unit));
}

// Whether so many decimals show all of a number.
static bool is_shown_whole(double number, int decimals)
{
    const double digits = number * std::pow(10, decimals);
    return std::fabs(digits - std::round(digits)) <= 1e-9 * std::max(1., std::fabs(digits));
}

// Whether a tax's name begins or ends a word: "£ exVAT", "€ I.V.A. esclusa" and "€ zzgl.MwSt.", unlike "customers".
static bool speaks_of_tax(std::string text)
{
    std::erase(text, '.');
    const auto is_letter = [&](size_t at) { return at < text.size() && g_ascii_isalpha(text[at]); };
    const auto begins_at = [&](size_t at) {
        return std::ranges::any_of(taxes, [&](const std::string &tax) {
            return g_ascii_strncasecmp(text.c_str() + at, tax.c_str(), tax.size()) == 0 &&
                   !(is_letter(at - 1) && is_letter(at + tax.size()));
        });
    };
    return std::ranges::any_of(std::views::iota(size_t(0), text.size()), begins_at);
}

// A unit that was written by hand stays where the result surely has it, too: beside a percentage, also one such as "A1*1.05", and of the
// double and the half. Other factors may make another unit of it: 14 days are 2 weeks, 40 hours some wages, and 120% of a price "exc VAT"
// the one with it.
static bool loses_unit(QuantityOperation operation, const Quantity &own, const Quantity &factor)
{
    if (own.kind != OTHER) // eight hours at 15 €/h are no time, € 100 at 1.08 $/€ no euros, and € 500 of 12 k€ a share
        return is_rate(factor) && unit_of(factor).find(unit_of(own)) != std::string::npos;
    const double size = std::fabs(factor.written);
    if (factor.kind == PERCENTAGE || (std::fabs(size - 1) <= 0.25 && is_shown_whole(size, 2))) // a yard has 0.9144 m
        return quantity_of(own.format, nullptr).speaks_of_tax;
    return (size != 2 && size != 0.5) || // 2 kg at 5 €/kg have a price
           (operation == MULTIPLY && unit_of(own).find('/') != std::string::npos);
}

// "0 kg", "0.0 m" and "#,##0;[Red]-#,##0": half of 5 kg are 2.5. Other formats may show digits in places of their own, or thousands.
static bool has_usual_digits(const StyleFormat *format)
{
    using enum FormatPieceKind;
    FormatReader reader(format->format.c_str());
    do {
        int numbers = 0;
        FormatPieceKind before = END;
        for (FormatPiece piece; (piece = reader.next()).kind != END; before = piece.kind) {
            if (piece.kind == DIGITS)
                numbers += before != COMMAS && before != POINT;
            else if (before == COMMAS || piece.kind == EXPONENT || piece.kind == SLASH || piece.kind == GENERAL ||
                     piece.kind == CONDITION)
                return false;
        }
        if (numbers > 1 || before == COMMAS)
            return false;
    } while (reader.next_section());
    return true;
}

// What becomes something else loses its unit, and an amount what is said of its taxes.
static void drop_unit(Quantity &quantity, bool is_something_else)
{
    StyleFormat *bare = quantity_of(quantity.format, nullptr).bare;
    if (is_something_else || (quantity.kind == AMOUNT && bare))
        quantity.format = is_something_else && quantity.kind != OTHER ? nullptr : bare;
    if (is_something_else)
        quantity.kind = NUMBER;
}

static bool has_no_unit(const Quantity &left, const Quantity &right) // of a sum
{
    if (left.has_no_unit || right.has_no_unit || left.format == right.format)
        return left.has_no_unit || right.has_no_unit;
    const std::string one = unit_of(left), other = unit_of(right);
    if (!one.empty() && !other.empty())
        return one != other;
    // What the formula itself adds to "5 days" are days, too, and a day goes on by them.
    const Quantity &own = one.empty() ? right : left, &bare = one.empty() ? left : right;
    return own.kind == OTHER && !(DAYS & only(bare.kind)) && (bare.kind != NUMBER || (bare.most >= 0 && !bare.written));
}

static QuantityKind result_kind(QuantityOperation operation, const Quantity &left, const Quantity &right)
{
    if (is_fraction_beside_decimals(left, right) || is_fraction_beside_decimals(right, left))
        return NUMBER;
    const bool stand_together = operation == ALIKE || operation == TOTAL;
    if (stand_together && (is_share_beside_count(left, right) || is_share_beside_count(right, left)))
        return NUMBER;
    const bool are_amounts = left.kind == AMOUNT && right.kind == AMOUNT;
    if (operation == DIVIDE && left.kind == AMOUNT && right.has_no_unit)
        return NUMBER;
    if (operation == MULTIPLY && are_amounts && has_no_unit(left, right)) // € 553 at "24.35 Kč" are no euros
        return NUMBER;
    if (operation == MULTIPLY && (is_rate_several_times(left, right) || is_rate_several_times(right, left)))
        return PERCENTAGE;
    if (counts_parts_of_day(operation, left, right))
        return result_kind(operation, {}, right);
    if (operation == MULTIPLY && counts_parts_of_day(operation, right, left))
        return result_kind(operation, left, {});
    const Rule *rule = rule_for(operation, left.kind, right.kind);
    if (!rule && (operation == ADD || operation == TOTAL || operation == MULTIPLY))
        rule = rule_for(operation, right.kind, left.kind);
    if (!rule && operation == TOTAL)
        return result_kind(ADD, left, right);
    return rule ? rule->result : left.kind == NUMBER ? right.kind : left.kind;
}

// ---- From operands to their result

static bool counts_seconds(QuantityKind kind)
{
    return TIMES & only(kind) || kind == MOMENT;
}

static void take_over(Quantity &result, const Quantity &operand)
{
    const bool is_alike = operand.kind == result.kind;
    if (!is_alike && !(counts_seconds(operand.kind) && counts_seconds(result.kind)))
        return;
    const bool is_finer = (counts_seconds(result.kind) || result.kind == FRACTION) && operand.most > result.most;
    if (is_alike && operand.format && (!result.format || is_finer)) {
        result.format = operand.format;
        result.time = operand.time;
    }
    result.least = std::min(result.least, operand.least);
    result.most = std::max(result.most, operand.most);
}

// A share of a thousandth needs all its decimals, and so do millimetres that become metres: 3.50 are 0.0035.
static bool is_other_scale(QuantityOperation operation, double left, double right)
{
    constexpr double LARGE = 100;
    const auto is_small = [](double factor) { return factor != 0 && std::fabs(factor) <= 1 / LARGE; };
    return (operation == DIVIDE && (right == 0 || std::fabs(right) >= LARGE)) ||
           (operation == MULTIPLY && (is_small(left) || is_small(right)));
}

// Of a time: a list may have longer ones, and days may have been added. But whatever list is added to a clock time, it is one.
static bool may_have_days(QuantityOperation operation, const Quantity &left, const Quantity &right, QuantityKind kind)
{
    if (!(TIMES & only(kind)))
        return false;
    if (operation == ALIKE || operation == TOTAL)
        return true;
    const auto brings_days = [&](const Quantity &operand) {
        const bool is_counted = operand.may_count_days && (operation == ADD || operation == SUBTRACT);
        return is_counted || (operand.may_have_days && (kind != CLOCK || operand.kind == CLOCK));
    };
    return brings_days(left) || brings_days(right);
}

Quantity quantity_result(QuantityOperation operation, Quantity left, Quantity right)
{
    const bool is_product = operation == MULTIPLY || operation == DIVIDE;
    const bool has_rate = operation == MULTIPLY && (is_rate(left) || is_rate(right));
    const bool is_left_bare = is_product && loses_unit(operation, left, right),
               is_right_bare = is_product && loses_unit(operation, right, left);
    if (is_product || (left.kind == right.kind && left.format != right.format)) {
        drop_unit(left, is_left_bare);
        drop_unit(right, is_right_bare);
    }
    Quantity result;
    result.is_result = true;
    result.is_other_size = operation != ALIKE || left.is_other_size || right.is_other_size;
    result.has_count = (operation == ALIKE || operation == TOTAL) && (left.has_count || right.has_count);
    result.has_no_unit = !is_product && has_no_unit(left, right);
    const bool has_day = DAYS & only(left.kind), adds_day = DAYS & only(right.kind);
    result.are_days = operation == TOTAL && (left.are_days || right.are_days || (has_day && adds_day));
    result.parts_of_day = parts_of_day_of_result(operation, left, right);
    result.takes_day = left.takes_day || right.takes_day || (operation == SUBTRACT && adds_day);
    result.kind = result.has_no_unit || result.are_days ? NUMBER : result_kind(operation, left, right);
    result.has_no_unit |= has_rate && result.kind == NUMBER; // 85 persons at 12.50 $/person may be dollars
    result.may_count_days = result.takes_day && result.kind == NUMBER;
    result.may_have_days = may_have_days(operation, left, right, result.kind);
    result.code = code_of_result(operation, left, right);
    if (left.kind == NUMBER && right.kind == NUMBER && is_other_scale(operation, left.written, right.written))
        return result;
    take_over(result, left);
    if (operation != DIVIDE)
        take_over(result, right);
    if (result.kind == MOMENT && !result.format)
        for (const Quantity *operand : {&left, &right})
            (operand->kind == DAY ? result.format : result.time) = operand->format;
    return result;
}

// ---- From formats to quantities

// The decimals that a plain number has, if somebody may have typed them: a third has none.
static int typed_decimals(const Value *value)
{
    constexpr int MOST = 6;
    if (!value || value->type != VALUE_FLOAT)
        return 0;
    double number = std::fabs(value->v_float);
    for (int decimals = 0; decimals <= MOST; ++decimals, number *= 10)
        if (std::fabs(number - std::round(number)) <= 1e-9 * std::max(1., number))
            return decimals;
    return 0;
}

namespace
{
struct Decimals {
    int needed, all; // "0.00#": two and three
};
} // namespace

static Decimals decimals_of(const std::string &format)
{
    Decimals decimals = {0, 0};
    bool point_seen = false;
    FormatReader reader(format.c_str());
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;)
        if (piece.kind == FormatPieceKind::DIGITS && point_seen) {
            decimals.needed += int(std::ranges::count(piece.all, '0'));
            decimals.all += int(piece.all.size());
        } else {
            point_seen = piece.kind == FormatPieceKind::POINT;
        }
    return decimals;
}

// The same decimals in each section, of which the first ones are always shown and the others only where there are any.
static OwnedFormat with_needed_decimals(const std::string &format, int needed)
{
    std::string text = format;
    FormatReader reader(format.c_str());
    do {
        bool point_seen = false;
        for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;) {
            const auto place = size_t(piece.all.data() - format.data());
            if (piece.kind == FormatPieceKind::DIGITS && point_seen)
                for (size_t i = 0; i < piece.all.size(); ++i)
                    if (char &digit = text[place + i]; digit != '?')
                        digit = int(i) < needed ? '0' : '#';
            point_seen = piece.kind == FormatPieceKind::POINT;
        }
    } while (reader.next_section());
    return OwnedFormat(style_format_new_XL(text.c_str(), false));
}

StyleFormat *format_with_all_decimals(const StyleFormat *format)
{
    return with_needed_decimals(format->format, INT_MAX).release();
}

static void read_time(Quantity &quantity)
{
    const FormatSection &section = quantity.format->sections.front();
    quantity.kind = !section.has_date ? TIME : section.has_time ? MOMENT : DAY;
    FormatReader reader(quantity.format->format.c_str());
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;) {
        if (piece.elapsed)
            quantity.kind = DURATION;
        if (piece.kind == FormatPieceKind::HALF_OF_DAY && quantity.kind == TIME)
            quantity.kind = CLOCK;
        if (piece.kind == FormatPieceKind::SECOND)
            quantity.most = std::max(quantity.most, piece.decimals);
    }
}

static std::string without_taxes(const std::string &text) // "€" of "€ netto" and "€ (inkl. MwSt.)"
{
    const size_t begin = text.find_last_of(" (+") + 1;
    const std::string word = text.substr(begin, text.find(')', begin) - begin);
    std::string letters = word;
    std::erase(letters, '.'); // "H.T."
    const auto is_known = [](const std::string &word) { return taxes.contains(word) || tax_words.contains(word); };
    if (!is_known(letters) && !is_known(word.substr(0, word.find('.')))) // "inkl.MwSt."
        return text;
    return without_taxes(text.substr(0, text.substr(0, begin).find_last_not_of(" (+") + 1));
}

static QuantityKind read_unit(Quantity &quantity)
{
    using enum FormatPieceKind;
    std::string before, digits, behind, code;
    FormatReader reader(quantity.format->format.c_str());
    for (FormatPiece piece; (piece = reader.next()).kind != END;) {
        const bool is_sign = piece.inside != " " && piece.inside.find_first_not_of(" ()+-") == std::string_view::npos;
        if (piece.kind <= COMMAS)
            digits += piece.all;
        if ((piece.kind == TEXT || piece.kind == CURRENCY) && !is_sign)
            (digits.empty() ? before : behind) += piece.inside;
        if (piece.kind == CURRENCY)
            code = piece.inside; // "Ft" in "[$Ft-40E]", and nothing in "[$-409]"
    }
    const std::string kept = without_taxes(behind), unit = currency_named(before + behind),
                      currency = currency_named(before + kept);
    if (unit.empty())
        return NUMBER;
    quantity.unit = g_intern_string(unit.c_str());
    quantity.speaks_of_tax = ::speaks_of_tax(before + ' ' + behind);
    const bool is_amount = is_currency(currency) || currency_names.contains(currency) ||
                           (!code.empty() && currency == currency_named(code));
    if (is_amount)
        digits = '"' + before + '"' + digits + '"' + kept + '"';
    if ((is_amount ? kept != behind : digits.find(',') != std::string::npos) && has_usual_digits(quantity.format))
        quantity.bare = quantity_of(OwnedFormat(style_format_new_XL(digits.c_str(), false)).get(), nullptr).format;
    return is_amount ? AMOUNT : OTHER;
}

bool value_is_above_one(const Value *value)
{
    return value && value_type_is_number(value->type) && std::fabs(value_get_as_float(value)) > 1;
}

static Quantity read_format(StyleFormat *format)
{
    Quantity quantity;
    if (format->family == FMT_TEXT || format == style_format_plain()) {
        quantity.has_no_unit = format == style_format_plain();
        return quantity;
    }
    if (is_digits_format(format) || is_shelf_mark_format(format)) {
        quantity.code = format;
        return quantity;
    }
    quantity.format = format;
    if (style_format_is_date_or_time(format)) {
        read_time(quantity);
        return quantity;
    }
    // The family of "0.##%" is that of "0.00%", and of "0%;[Red]-0%" that of "0%".
    const OwnedFormat usual = with_needed_decimals(format->sections.front().format, INT_MAX);
    if (usual->family == FMT_FRACTION) {
        const FormatCharacteristics &info = usual->family_info;
        quantity.kind = FRACTION;
        quantity.least = 0;
        quantity.most = info.fraction_denominator > 1 ? info.fraction_denominator
                                                      : int(std::pow(10, std::clamp(info.num_decimals, 1, 9))) - 1;
        return quantity;
    }
    quantity.kind = usual->family == FMT_PERCENTAGE ? PERCENTAGE : read_unit(quantity);
    const Decimals decimals = decimals_of(format->format);
    quantity.least = decimals.needed;
    quantity.most = decimals.all;
    return quantity;
}

// What each format says, read once: every result of a formula asks. Which amounts are those of the country depends on the locale.
static std::unordered_map<StyleFormat *, std::pair<OwnedFormat, Quantity>> read_formats;
static const StyleFormat *home_money; // of the locale under which they were read
static OwnedFormat plain;

StyleFormat *style_format_plain()
{
    if (!plain)
        plain.reset(style_format_new_XL("General;-General", false));
    return plain.get();
}

void quantity_shutdown()
{
    read_formats.clear();
    home_money = nullptr;
    plain.reset();
}

Quantity quantity_of(StyleFormat *format, const Value *value)
{
    Quantity quantity;
    if (format && !format->sections.empty()) {
        if (home_money != style_format_default_money()) {
            read_formats.clear();
            home_money = style_format_default_money();
        }
        auto place = read_formats.find(format);
        if (place == read_formats.end()) // reading one may read others
            place = read_formats.emplace(format, std::pair(style_format_ref(format), read_format(format))).first;
        quantity = place->second.second;
    }
    const bool is_number = quantity.kind == NUMBER;
    quantity.has_count = is_number && value_is_above_one(value);
    if (is_number && value && value_type_is_number(value->type)) {
        const double number = value_get_as_float(value);
        if (!quantity.format && number != 0) // a nought tells nothing
            quantity.most = typed_decimals(value);
        quantity.may_count_days = number >= 1 && number == std::floor(number);
    }
    return quantity;
}

// ---- From quantities to formats

// Some currencies have no cents.
static int cents_of(const StyleFormat *format)
{
    static constexpr const char *whole[] = {"[$JPY]", "\u00a5", "[$KRW]", "[$ISK]", "[$VND]",
                                            "[$CLP]", "[$PYG]", "[$XAF]", "[$XOF]", "[$XPF]"};
    const bool is_home = std::ranges::count(cell_formats(FMT_CURRENCY), format->format) > 0;
    if (const int digits = localeconv()->frac_digits; is_home && digits >= 0 && digits <= 3)
        return digits;
    return std::ranges::any_of(whole,
                               [&](const char *symbol) { return format->format.find(symbol) != std::string::npos; })
               ? 0
               : 2;
}

static StyleFormat *with_decimals(StyleFormat *seen, int least, int most)
{
    OwnedFormat format(style_format_ref(seen));
    for (int decimals = decimals_of(seen->format).all; decimals < most; ++decimals)
        if (StyleFormat *longer = format_add_decimal(format.get()))
            format.reset(longer);
    return with_needed_decimals(format->format, least).release();
}

static StyleFormat *duration_format(const Quantity &quantity)
{
    if (quantity.format && quantity_of(quantity.format, nullptr).most >= quantity.most)
        return style_format_ref(quantity.format);
    std::string text = "[h]:mm";
    if (quantity.most >= 0)
        text += ":ss";
    if (quantity.most > 0)
        text += "." + std::string(size_t(quantity.most), '0');
    return style_format_new_XL(text.c_str(), false);
}

static StyleFormat *moment_format(const Quantity &quantity)
{
    if (!quantity.format || quantity.format->sections.size() > 1)
        return style_format_ref(style_format_default_date_time());
    if (quantity_of(quantity.format, nullptr).kind == MOMENT)
        return style_format_ref(quantity.format);
    const QuantityKind kind = quantity.time ? quantity_of(quantity.time, nullptr).kind : DURATION;
    const StyleFormat *time = kind == TIME || kind == CLOCK ? quantity.time : style_format_default_time();
    constexpr double HOUR = 1. / 24;
    const OwnedFormat with_hours = format_with_hours(time, HOUR);
    return style_format_new_XL((quantity.format->format + " " + (with_hours ? with_hours.get() : time)->format).c_str(),
                               false);
}

// A third and a quarter are 7/12, and two halves need no room for that.
static StyleFormat *fraction_format(const Quantity &quantity)
{
    const FormatCharacteristics &info = quantity.format->family_info;
    const bool has_one_digit = info.fraction_denominator < 2 && info.num_decimals < 2;
    return quantity.is_result && has_one_digit ? style_format_new_XL("# ?/??", false)
                                               : style_format_ref(quantity.format);
}

static StyleFormat *format_of_kind(const Quantity &quantity)
{
    constexpr int USUAL = 2; // what is whole today may have a fraction tomorrow
    const auto seen_or = [&](StyleFormat *usual) {
        return style_format_ref(quantity.format ? quantity.format : usual);
    };
    if (quantity.code)
        return digits_format_of_results(quantity.code).release();
    switch (quantity.kind) {
    case NUMBER:
    case PERCENTAGE:
    case AMOUNT:
    case OTHER: {
        if (!quantity.format)
            return quantity.kind == PERCENTAGE ? style_format_ref(style_format_default_percentage())
                   : quantity.kind == AMOUNT   ? style_format_ref(style_format_default_money())
                                               : nullptr;
        const std::string unit = unit_of(quantity);
        const bool has_cents = is_currency(unit); // unlike "25:-"
        if ((!unit.empty() && !has_cents && !quantity.is_result) || !has_usual_digits(quantity.format))
            return style_format_ref(quantity.format);
        const int most = std::max(quantity.most, has_cents ? cents_of(quantity.format) : USUAL);
        return with_decimals(quantity.format, has_cents ? most : quantity.least, most);
    }
    case DAY:
        return seen_or(style_format_default_date());
    case MOMENT:
        return moment_format(quantity);
    case TIME:
        return seen_or(style_format_default_time());
    case CLOCK: // has no room for seconds where only the other operand had some
    case DURATION:
        return duration_format(quantity);
    case FRACTION:
        return fraction_format(quantity);
    }
    g_return_val_if_reached(nullptr);
}

// A word, or nothing, stands in place of digits. A dash is how people write a nought.
static bool hides_number(const FormatSection &section)
{
    using enum FormatPieceKind;
    std::string text;
    FormatReader reader(section.format.c_str());
    for (FormatPiece piece; (piece = reader.next()).kind != END;)
        if (piece.kind == DIGITS || piece.kind == GENERAL || piece.kind == VALUE || piece.kind >= YEAR)
            return false;
        else if (piece.kind == TEXT)
            text += piece.inside;
    return text.empty() || text.find_first_not_of(" -\u2013") != text.npos;
}

// Colours that depend on a size, as in "[Red][<6]0.0;0.0", are for the values that they judge. Of "0;-0;;@", a result has "0;-0".
static StyleFormat *format_for_result(StyleFormat *format, bool is_other_size)
{
    const bool judges = is_other_size && std::ranges::any_of(format->sections, [](const auto &s) {
                            return s.has_condition && s.restriction_value != 0;
                        });
    if (!judges && std::ranges::none_of(format->sections, hides_number))
        return style_format_ref(format);
    std::string text;
    FormatReader reader(format->format.c_str());
    for (const FormatSection &section : format->sections) {
        if (hides_number(section))
            break;
        text += reader.next_section() ? ";" : "";
        const size_t begin = text.size();
        for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;)
            if (piece.kind != FormatPieceKind::COLOR || !judges)
                text += piece.all;
        if (text.size() == begin)
            text += section.format; // "General", of a colour alone
    }
    return text.empty() ? nullptr : style_format_new_XL(text.c_str(), false);
}

StyleFormat *quantity_format(const Quantity &quantity)
{
    if (quantity.has_no_unit)
        return style_format_ref(style_format_plain());
    OwnedFormat format(format_of_kind(quantity));
    return format && quantity.is_result ? format_for_result(format.get(), quantity.is_other_size) : format.release();
}

bool quantity_is_same(StyleFormat *one, StyleFormat *other)
{
    if (one == other)
        return true;
    const Quantity first = quantity_of(one, nullptr), second = quantity_of(other, nullptr);
    const auto kind = [](const Quantity &quantity) { return quantity.kind == CLOCK ? TIME : quantity.kind; };
    return kind(first) == kind(second) && !first.code == !second.code && unit_of(first) == unit_of(second) &&
           (one->family == FMT_TEXT) == (other->family == FMT_TEXT);
}

StyleFormat *format_follow_neighbour(StyleFormat *own, StyleFormat *before, StyleFormat *after)
{
    if (own == style_format_plain())
        return style_format_ref(style_format_general());
    const Quantity quantity = quantity_of(own, nullptr);
    if (quantity.code || style_format_is_general(own) || style_format_is_date_or_time(own))
        return style_format_ref(own); // numbers without a format show all their digits
    OwnedFormat format(format_with_all_decimals(own));
    const auto change = [&](StyleFormat *changed) {
        if (changed)
            format.reset(changed);
        return changed != nullptr;
    };
    // Amounts stand below each other with as many decimals, whatever their currency.
    const bool are_amounts = quantity.kind == AMOUNT && quantity_of(after, nullptr).kind == AMOUNT;
    const StyleFormat *shorter = are_amounts ? format.get() : style_format_is_general(before) ? after : before;
    int more = decimals_of(after->format).all - decimals_of(shorter->format).all;
    while (more > 0 && change(format_add_decimal(format.get())))
        --more;
    while (more < 0 && change(format_remove_decimal(format.get())))
        ++more;
    const bool has_groups = after->family_info.thousands_sep;
    if (has_groups != before->family_info.thousands_sep && has_groups != format->family_info.thousands_sep)
        change(format_toggle_thousands(format.get()));
    return format.release();
}

StyleFormat *format_of_typed_look(StyleFormat *typed)
{
    const Quantity quantity = quantity_of(typed, nullptr);
    const bool has_decimals = quantity.kind == AMOUNT || quantity.kind == PERCENTAGE || quantity.kind == NUMBER;
    return has_decimals && quantity.format && !quantity.code ? quantity_format(quantity) : style_format_ref(typed);
}

void value_take_place(Value *number, const Value *before)
{
    if (!before || !before->fmt || !value_type_is_number(number->type))
        return;
    const Quantity quantity = quantity_of(before->fmt, before);
    const int decimals = quantity.most + (quantity.kind == PERCENTAGE ? 2 : 0);
    value_set_fmt(number, is_shown_whole(value_get_as_float(number), decimals)
                              ? before->fmt
                              : OwnedFormat(format_of_typed_look(before->fmt)).get());
}

void value_look_alike(Value *typed, const Value *before)
{
    if (!before || !before->fmt || (typed->type != VALUE_INTEGER && typed->type != VALUE_FLOAT))
        return;
    const Quantity there = quantity_of(before->fmt, before), here = quantity_of(typed->fmt, typed);
    // "1,300.00" says how it is written, and nothing of what it is.
    if (typed->fmt && (there.kind != AMOUNT || here.kind != NUMBER || here.code))
        return;
    const bool has_decimals = typed->type == VALUE_FLOAT;
    if (there.kind == AMOUNT)
        value_set_fmt(typed, has_decimals ? OwnedFormat(quantity_format(there)).get() : before->fmt);
    else if (there.kind == NUMBER && there.format && is_shown_whole(value_get_as_float(typed), there.most))
        value_set_fmt(typed, before->fmt);
}
