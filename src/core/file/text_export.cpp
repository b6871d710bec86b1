/*
 * Writes sheets as delimited text through the caller's write_func. stf_export checks the options
 * and sets up one Converter, which goes from sheet to sheet. For each place in a sheet's extent
 * the cell's text is chosen, quoted if need be, converted and written, and the separator or the
 * line end follows. Unless the text is wanted as the cell shows it, forms that can be read again
 * as the same value are preferred. The first write that fails ends the export, and what was
 * written before it isn't taken back.
 */
#include "core/file/text_export.h"

#include "base/own.h"
#include "core/file/text_field.h"
#include "core/file/text_forms.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/format/typed_digits.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/rendered_value.h"

#include <charconv>
#include <cmath>

namespace
{

std::string utf8(gunichar c)
{
    // g_unichar_to_utf8 writes up to 6 bytes and no closing null, so the length must come from its
    // result.
    char text[6];
    return std::string(text, size_t(g_unichar_to_utf8(c, text)));
}

// Turns pieces of text into one character set. Letters that it lacks become similar ones or '?'; the text never changes
// over to another set in between.
class Converter {
public:
    explicit Converter(const StfExportOptions &options)
    {
        // Here exact stays none, and every piece passes through unchanged.
        if (!options.charset || *options.charset == "UTF-8")
            return;
        exact = g_iconv_open(options.charset->c_str(), "UTF-8");
        is_known = exact != none;
        if (!is_known)
            return;
        if (options.transliterate_mode == TRANSLITERATE_ON)
            similar = g_iconv_open((*options.charset + "//TRANSLIT").c_str(), "UTF-8");
        // Some sets begin every text with a mark of their byte order. Only the first piece may have it.
        const std::string one = convert("x"), two = convert("xx");
        // mark is still 0 while the samples are made, so nothing is cut from them. In UTF-16 with
        // such a mark "x" takes 4 bytes and "xx" 6, which gives 4 - (6 - 4) = 2.
        mark = one.size() - (two.size() - one.size());
        // Made by the same way as all pieces, so it has the mark in front where the set has one,
        // and can be compared with the results of run and cut like them.
        unknown = convert("?");
    }
    ~Converter()
    {
        for (const GIConv converter : {exact, similar})
            if (converter != none)
                g_iconv_close(converter);
    }
    // The destructor closes both converters, so a copy would close them a second time.
    Converter(const Converter &) = delete;

    std::string operator()(const std::string &text)
    {
        // An empty piece returns before is_first is used up, so an empty first cell doesn't take
        // the mark of the byte order with it.
        if (exact == none || text.empty())
            return text;
        std::string converted = convert(text);
        return std::exchange(is_first, false) ? converted : converted.substr(mark);
    }
    bool knows_set() const { return is_known; }
    bool knows_similar() const { return similar != none; }
    int lost_letters() const { return lost; }

private:
    // By hand, because GLib takes a character that was replaced by others for an error.
    std::string convert(std::string text)
    {
        std::string converted;
        // Each run begins afresh and may bring a mark of its own. Only the one at the front of the
        // text is kept.
        const auto add = [&](const std::string &piece) {
            converted += piece.substr(converted.empty() ? 0 : std::min(mark, piece.size()));
        };
        char *rest = text.data();
        gsize left = text.size();
        for (;;) {
            // run moves rest and left along, so they tell where it stopped. After the replacement
            // the loop goes on behind that letter.
            add(run(exact, &rest, &left));
            if (left == 0)
                return converted;
            // It has stopped at a letter that the set lacks.
            const size_t length = std::min(left, size_t(g_utf8_skip[guchar(*rest)]));
            add(replacement(std::string(rest, length)));
            rest += length;
            left -= length;
        }
    }

    std::string replacement(std::string letter)
    {
        char *rest = letter.data();
        gsize left = letter.size();
        // Without a converter for similar letters left stays above 0, and the letter counts as
        // lost. So does one that came back as '?', since that equals unknown.
        std::string text = similar == none ? unknown : run(similar, &rest, &left);
        if (left == 0 && text != unknown)
            return text;
        ++lost;
        return unknown;
    }

    // As far as it comes, and with the set's own last bytes.
    static std::string run(GIConv converter, char **rest, gsize *left)
    {
        std::string converted;
        // Repeats while the piece is full. Then one more call without input writes the bytes that
        // some sets need at the end and resets the converter for the next run. A letter that the
        // set lacks leads there just as the end of the input does.
        for (bool is_end = false;;) {
            char piece[4096], *out = piece;
            gsize room = sizeof piece;
            const bool failed =
                g_iconv(converter, is_end ? nullptr : rest, is_end ? nullptr : left, &out, &room) == gsize(-1);
            // errno must be read before append, which might change it.
            const bool is_full = failed && errno == E2BIG;
            converted.append(piece, out);
            if (!is_full && std::exchange(is_end, true))
                return converted;
        }
    }

    // Has to be declared before exact and similar, which start with its value.
    const GIConv none = GIConv(-1);
    GIConv exact = none, similar = none;
    std::string unknown;
    size_t mark = 0;
    int lost = 0;
    bool is_known = true, is_first = true;
};

} // namespace

static std::string quoted(const StfExportOptions &options, const std::string &text, bool is_ambiguous)
{
    const std::string quote = utf8(options.quoting_char);
    const bool needed = is_ambiguous || text.find_first_of(" \t\r\n") != std::string::npos ||
                        text.find(quote) != std::string::npos ||
                        text.find(utf8(options.cell_separator)) != std::string::npos;
    // Modes other than these two add no quotes, whatever the text holds.
    if (options.quoting_mode != QUOTING_ALWAYS && (options.quoting_mode != QUOTING_WHEN_NEEDED || !needed))
        return text;
    std::string result = quote;
    // Copies up to each quote and doubles it, so that a"b becomes "a""b". After the last one next
    // is the end of the text, which also ends the loop.
    for (size_t at = 0; at < text.size();) {
        const size_t next = std::min(text.find(quote, at), text.size());
        result.append(text, at, next - at);
        if (next < text.size())
            result += quote + quote;
        at = next + quote.size();
    }
    return result + quote;
}

// In the form that every program reads. Empty when the cell shows neither a date nor a time, or one that wouldn't come back,
// such as a day before 1900.
static std::string date_text(const Cell *cell)
{
    StyleFormat *format = cell_get_format(cell);
    if (!format || !style_format_is_date_or_time(format))
        return "";
    // Such a format is written as it is shown, without the test of reading it back.
    if (stf_is_timestamp_format(format))
        return format_value(format, cell->value, nullptr, -1, cell_date_conv(cell));
    constexpr double SECOND = 1.0 / 86400;
    const double number = value_get_as_float(cell->value);
    // A format without a day counts as a time below LONGEST_TIME. From there on it needs a '[', or
    // the value is written with its day.
    const bool is_time =
        !style_format_is_date(format) && (number < LONGEST_TIME || format->format.find('[') != std::string::npos);
    const bool is_exact = format->format.find("s.0") != std::string::npos;
    const bool is_day = number == std::floor(number) && !format->sections.front().has_time; // else it is midnight
    // A song of 3:29 minutes, typed as such, isn't one of 3:29:00 for the program that reads it.
    const double minutes = number * 24 * 60;
    // 3:29 minutes are 3.483 in this unit, far from a whole number, so "0:03:29" is written. 3:29
    // hours are 209 whole minutes and give "3:29". The small tolerance takes up errors of
    // rounding.
    const bool has_seconds =
        format->format.find('s') != std::string::npos || std::fabs(minutes - std::round(minutes)) > 1e-6;
    const char *form = is_time    ? (is_exact      ? "[h]:mm:ss.000"
                                     : has_seconds ? "[h]:mm:ss"
                                                   : "[h]:mm")
                       : is_day   ? "yyyy-mm-dd"
                       : is_exact ? "yyyy-mm-dd hh:mm:ss.000"
                                  : "yyyy-mm-dd hh:mm:ss";
    const OwnedFormat shown(style_format_new_XL(form, false));
    const QdlDateConventions *date_conv = cell_date_conv(cell);
    const std::string text = format_value(shown.get(), cell->value, nullptr, -1, date_conv);
    // Reads the new text again. If that fails or is a second or more away, the empty result sends
    // text_of on to its next form.
    const OwnedValue back(format_match_number(text.c_str(), nullptr, date_conv));
    return back && std::fabs(value_get_as_float(back.get()) - number) < SECOND ? text : "";
}

// With as many digits as it takes to read the same number again. Ordinary sizes have no exponent, which a person would have
// to work out.
static std::string number_text(double number)
{
    constexpr double SMALLEST = 1e-9, LARGEST = 9007199254740992; // beyond, digits would be made up
    const double size = std::fabs(number);
    const bool is_ordinary = size == 0 || (size >= SMALLEST && size <= LARGEST);
    // Enough because is_ordinary bounds the fixed form: at 1e300 that would take 301 digits. A
    // wider range needs a larger buffer.
    char digits[64];
    const std::chars_format form = is_ordinary ? std::chars_format::fixed : std::chars_format::scientific;
    // Without a precision to_chars gives the shortest digits that read back as the same number, so
    // 0.1 stays "0.1". It writes a point in every locale, which is then exchanged for the
    // country's mark.
    std::string text(digits, std::to_chars(digits, std::end(digits), number, form).ptr);
    if (const size_t point = text.find('.'); point != std::string::npos)
        text.replace(point, 1, format_get_decimal());
    return text;
}

static std::string text_of(const StfExportOptions &options, Cell *cell, const SheetAsText &forms)
{
    if (!cell || !cell->value)
        return "";
    if (options.format_mode) {
        cell_bring_up_to_date(cell);
        return cell_get_text_for_others(cell, cell_get_mstyle(cell));
    }
    // Each step gives an empty text where it doesn't apply, and the next is tried. Days are
    // numbers too, so date_text must come before the plain digits, or a day could be written as
    // its serial number.
    if (value_type_is_number(cell->value->type)) {
        if (std::string text = forms.text(cell); !text.empty())
            return text;
        if (std::string date = date_text(cell); !date.empty())
            return date;
        if (std::string digits = digits_text(cell_get_format(cell), cell->value); !digits.empty())
            return digits;
        if (cell->value->type == VALUE_FLOAT)
            return number_text(cell->value->v_float);
    }
    return OwnedText(value_get_as_string(cell->value)).get();
}

static const char *terminator_of(const StfExportOptions &options)
{
    switch (options.terminator_type) {
    case TERMINATOR_LF:
        return "\n";
    case TERMINATOR_CR:
        return "\r";
    case TERMINATOR_CRLF:
        return "\r\n";
    default:
        g_warning("Unknown line terminator, defaulting to \\n");
        return "\n";
    }
}

static bool stf_export_sheet(const StfExportOptions &options, Converter &convert, Sheet *sheet, int *lossy_cells)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    const std::string separator = utf8(options.cell_separator), terminator = terminator_of(options);
    const Range area = sheet_get_extent_of_cells(sheet);
    // Where numbers have a comma, what ends with a digit would read as one number with what stands beside it: "2025,15", "EUR1,12".
    const bool reads_as_decimal = separator == format_get_decimal() && area.end.col == area.start.col + 1;
    const SheetAsText forms(sheet);
    PassingCell passing;
    for (int row = area.start.row; row <= area.end.row; ++row)
        for (int col = area.start.col; col <= area.end.col; ++col) {
            Cell *cell = sheet_cell_look(sheet, col, row, passing);
            const std::string text = text_of(options, cell, forms);
            const bool is_ambiguous =
                reads_as_decimal && col == area.start.col && !text.empty() && g_ascii_isdigit(text.back());
            // Compared before the separator is converted, so a cell counts once however many
            // letters it loses, and separators don't count.
            const int lost = convert.lost_letters();
            // Where there is no cell no field is written, not even a pair of quotes, but the
            // separator below still follows and keeps the columns in place.
            if (cell && !options.write_func(convert(quoted(options, text, is_ambiguous))))
                return false;
            *lossy_cells += convert.lost_letters() > lost;
            if (!options.write_func(convert(col < area.end.col ? separator : terminator)))
                return false;
        }
    return true;
}

bool stf_export(const StfExportOptions &export_options, int *lossy_cells)
{
    int lossy = 0;
    g_return_val_if_fail(export_options.terminator_type != TERMINATOR_TYPE_UNKNOWN, false);
    g_return_val_if_fail(export_options.cell_separator != 0, false);
    g_return_val_if_fail(!export_options.sheet_list.empty(), false);
    g_return_val_if_fail(export_options.quoting_mode != QUOTING_MODE_UNKNOWN, false);
    g_return_val_if_fail(export_options.quoting_char != 0, false);
    g_return_val_if_fail(export_options.write_func != nullptr, false);
    // One for all sheets, so that a mark of the byte order comes once, at the very start of the
    // output.
    Converter convert(export_options);
    if (!convert.knows_set())
        return false;
    for (Sheet *sheet : export_options.sheet_list)
        if (!stf_export_sheet(export_options, convert, sheet, &lossy))
            return false;
    // Set only when everything was written. After a failure the caller's number is as it was
    // before.
    if (lossy_cells)
        *lossy_cells = lossy;
    return true;
}

// Finds out by trying: it opens a converter to ASCII with "//TRANSLIT" and tells whether the
// library accepted that.
bool stf_export_can_transliterate()
{
    StfExportOptions options;
    options.charset = "ASCII";
    options.transliterate_mode = TRANSLITERATE_ON;
    return Converter(options).knows_similar();
}
