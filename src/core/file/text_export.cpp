#include "core/file/text_export.h"

#include "base/own.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/sheet/cell_store.h"

#include <charconv>
#include <cmath>

namespace
{

std::string utf8(gunichar c)
{
    char text[6];
    return std::string(text, size_t(g_unichar_to_utf8(c, text)));
}

// Turns pieces of text into the wanted character set.
class Converter {
public:
    explicit Converter(const StfExportOptions &options)
    {
        if (!options.charset || *options.charset == "UTF-8")
            return;
        target = *options.charset + (options.transliterate_mode == TRANSLITERATE_ON ? "//TRANSLIT" : "");
        converter = g_iconv_open(target.c_str(), "UTF-8");
        // Some sets begin every text with a mark of their byte order. Only the first piece may have it.
        int error;
        const std::string one = convert("x", &error), two = convert("xx", &error);
        mark = one.size() - (two.size() - one.size());
    }
    ~Converter()
    {
        if (converter != none)
            g_iconv_close(converter);
    }
    Converter(const Converter &) = delete;

    std::string operator()(const std::string &text)
    {
        if (target.empty() || text.empty())
            return text;
        int error = 0;
        std::string converted = convert(text, &error);
        if (error) {
            g_warning("stf-export in %s charset : %s", target.c_str(), g_strerror(error));
            g_warning("the following cell will be exported as UTF-8 :\n%s", text.c_str());
            return text;
        }
        return std::exchange(is_first, false) ? converted : converted.substr(mark);
    }

private:
    // By hand, because GLib takes a character that was replaced by others for an error.
    std::string convert(std::string text, int *error) const
    {
        if (converter == none)
            return *error = EINVAL, "";
        std::string converted;
        char *rest = text.data(), piece[4096];
        gsize left = text.size();
        for (bool is_end = false; !is_end;) {
            is_end = left == 0; // then the set's own last bytes come
            char *out = piece;
            gsize room = sizeof piece;
            const bool failed = g_iconv(converter, is_end ? nullptr : &rest, &left, &out, &room) == gsize(-1);
            const int reason = errno;
            converted.append(piece, out);
            if (failed && reason != E2BIG) {
                g_iconv(converter, nullptr, nullptr, nullptr, nullptr); // it stopped in the middle
                *error = reason;
                return "";
            }
        }
        return converted;
    }

    const GIConv none = GIConv(-1);
    GIConv converter = none;
    std::string target;
    size_t mark = 0;
    bool is_first = true;
};

} // namespace

static std::string quoted(const StfExportOptions &options, const std::string &text, bool is_ambiguous)
{
    const std::string quote = utf8(options.quoting_char);
    const bool needed = is_ambiguous || text.find_first_of(" \t\r\n") != std::string::npos ||
                        text.find(quote) != std::string::npos ||
                        text.find(utf8(options.cell_separator)) != std::string::npos;
    if (options.quoting_mode != QUOTING_ALWAYS && (options.quoting_mode != QUOTING_WHEN_NEEDED || !needed))
        return text;
    std::string result = quote;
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
    static const auto make = [](const char *text) { return OwnedFormat(style_format_new_XL(text, false)); };
    static const OwnedFormat day = make("yyyy-mm-dd"), time = make("[h]:mm:ss"), exact_time = make("[h]:mm:ss.000"),
                             both = make("yyyy-mm-dd hh:mm:ss"), exact_both = make("yyyy-mm-dd hh:mm:ss.000");
    constexpr double LONGEST_TIME = 366,
                     SECOND = 1.0 / 86400; // a moment of which only the hour is shown has a date, too
    const double number = value_get_as_float(cell->value);
    const bool is_time =
        !style_format_is_date(format) && (number < LONGEST_TIME || format->format.find('[') != std::string::npos);
    const bool is_exact = format->format.find("s.0") != std::string::npos;
    const OwnedFormat &shown = is_time                        ? (is_exact ? exact_time : time)
                               : number == std::floor(number) ? day
                               : is_exact                     ? exact_both
                                                              : both;
    const QdlDateConventions *date_conv = cell_date_conv(cell);
    const std::string text = format_value(shown.get(), cell->value, nullptr, -1, date_conv);
    const OwnedValue back(format_match_number(text.c_str(), nullptr, date_conv));
    return back && std::fabs(value_get_as_float(back.get()) - number) < SECOND ? text : "";
}

// With as many digits as it takes to read the same number again.
static std::string number_text(double number)
{
    char digits[32];
    std::string text(digits, std::to_chars(digits, std::end(digits), number).ptr);
    if (const size_t point = text.find('.'); point != std::string::npos)
        text.replace(point, 1, format_get_decimal());
    return text;
}

static std::string text_of(const StfExportOptions &options, Cell *cell)
{
    if (!cell || !cell->value)
        return "";
    if (options.format_mode)
        return cell_get_rendered_text(cell);
    if (value_type_is_number(cell->value->type)) {
        if (std::string date = options.iso_dates ? date_text(cell) : ""; !date.empty())
            return date;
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

static bool stf_export_sheet(const StfExportOptions &options, Converter &convert, Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    const std::string separator = utf8(options.cell_separator), terminator = terminator_of(options);
    const Range area = sheet_get_extent(sheet, false);
    // Two whole numbers side by side would read as one number where numbers have a comma.
    const bool reads_as_decimal = separator == format_get_decimal() && area.end.col == area.start.col + 1;
    PassingCell passing;
    for (int row = area.start.row; row <= area.end.row; ++row)
        for (int col = area.start.col; col <= area.end.col; ++col) {
            Cell *cell = sheet_cell_look(sheet, col, row, passing);
            const bool is_ambiguous = reads_as_decimal && col == area.start.col && cell && cell->value &&
                                      value_type_is_number(cell->value->type);
            if (cell && !options.write_func(convert(quoted(options, text_of(options, cell), is_ambiguous))))
                return false;
            if (!options.write_func(convert(col < area.end.col ? separator : terminator)))
                return false;
        }
    return true;
}

bool stf_export(const StfExportOptions &export_options)
{
    g_return_val_if_fail(export_options.terminator_type != TERMINATOR_TYPE_UNKNOWN, false);
    g_return_val_if_fail(export_options.cell_separator != 0, false);
    g_return_val_if_fail(!export_options.sheet_list.empty(), false);
    g_return_val_if_fail(export_options.quoting_mode != QUOTING_MODE_UNKNOWN, false);
    g_return_val_if_fail(export_options.quoting_char != 0, false);
    g_return_val_if_fail(export_options.write_func != nullptr, false);
    Converter convert(export_options);
    for (Sheet *sheet : export_options.sheet_list)
        if (!stf_export_sheet(export_options, convert, sheet))
            return false;
    return true;
}

bool stf_export_can_transliterate()
{
    StfExportOptions options;
    options.charset = "ASCII";
    options.transliterate_mode = TRANSLITERATE_ON;
    return Converter(options)("G\u00fcnther") != "G\u00fcnther";
}
