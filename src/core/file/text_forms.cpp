/*
 * Lets numbers go back into a text in the writing that fields had before. TextForms keeps such
 * writings under their value and format, and of moments just the formats. SheetAsText goes over
 * the cells of a sheet once, when it is constructed, and learns which forms each column uses;
 * text() then picks a writing, or gives an empty string where none applies. Without TextForms in
 * the sheet `columns` stays empty, so text() returns before it would use the null `file`.
 */
#include "core/file/text_forms.h"

#include "core/file/text_field.h"
#include "core/format/format_parts.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/format/typed_date.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet.h"

#include <cmath>

// A number is one in any writing.
static bool is_plain(const StyleFormat *format)
{
    // "#,##0.00" is plain, "0%" and "0.00E+00" are not. A missing format counts as plain, and so
    // `fmt` can be used unchecked wherever is_kept() is true.
    return !format || style_format_is_general(format) || format->format.find_first_not_of("#0,. ") == std::string::npos;
}

static bool is_moment(const Value *value)
{
    return value_type_is_number(value->type) && value->fmt && style_format_is_date(value->fmt) &&
           value->fmt->sections.front().has_time;
}

// Loggers have a moment for each row: those are written as they are shown.
static bool is_kept(const Value *value)
{
    return value_type_is_number(value->type) && !is_plain(value->fmt) && !is_moment(value);
}

void TextForms::add(const Value *value, const std::string &text)
{
    // The first text for a value and format stays; a later field with both the same but written
    // otherwise does not replace it.
    if (is_kept(value))
        texts.try_emplace({value_get_as_float(value), value->fmt->format}, text);
    else if (is_moment(value))
        moments.insert(value->fmt->format);
}

bool TextForms::has_moments_like(const Value *value) const
{
    return is_moment(value) && moments.contains(value->fmt->format);
}

void TextForms::add_of_other_country(const Value *value)
{
    of_other_country.emplace(value_get_as_float(value), value->fmt->format);
}

bool TextForms::is_of_other_country(const Value *value) const
{
    return !of_other_country.empty() && value_type_is_number(value->type) && value->fmt &&
           of_other_country.contains({value_get_as_float(value), value->fmt->format});
}

const std::string *TextForms::find(const Value *value) const
{
    // Number and format must match exactly, so a cell whose number has changed finds nothing,
    // unless the new number was added in that format too.
    const auto found = is_kept(value) ? texts.find({value_get_as_float(value), value->fmt->format}) : texts.end();
    return found == texts.end() ? nullptr : &found->second;
}

static char mark_of(const StyleFormat *form)
{
    // The form d"/"m gives '/' and d"-"m gives '-'; 0 means neither.
    const size_t mark = form->format.find_first_of("/-");
    return mark == std::string::npos ? 0 : form->format[mark];
}

static DateKind kind_of_date(const StyleFormat *format)
{
    if (!style_format_is_date(format))
        return style_format_is_date_or_time(format) ? DateKind::TIME : DateKind::NONE;
    // A month without a day, such as "mmm yyyy", must not take the form of the full days in its
    // column.
    if (style_format_lacks_day(format))
        return DateKind::NONE;
    return format->sections.front().has_time ? DateKind::MOMENT : DateKind::DAY;
}

// Empty where that reads as another number: a format may have no seconds, or two digits for 1948.
static std::string text_in(const StyleFormat *format, const Value *value, const QdlDateConventions *date_conv)
{
    const std::string text(without_spaces_around(format_value(format, value, nullptr, -1, date_conv)));
    const OwnedValue back(format_match_number(text.c_str(), nullptr, date_conv));
    constexpr double MILLISECOND = 1. / 86400000;
    // A millisecond is about 1.16e-8 of a day. 10:30:15 in h:mm gives "10:30", which is 15 seconds
    // off, so the result is empty. Other numbers must come back exactly: 0.333 in 0% reads back as
    // 0.33 and is refused.
    const double most = style_format_is_date_or_time(format) ? MILLISECOND : 0;
    return back && std::abs(value_get_as_float(back.get()) - value_get_as_float(value)) <= most ? text : "";
}

// The first such field of a column gives the form, and any "09:02" two digits for its hours.
static void take_form(OwnedFormat &form, StyleFormat *format, const std::string *text)
{
    if (!form)
        form.reset(style_format_ref(format));
    // "9:02" sets h:mm, and a later "09:02" widens it to hh:mm. That no longer starts with "h:",
    // so it happens once. `text` is null where no writing was kept, as for moments.
    if (text && (*text)[0] == '0' && g_ascii_isdigit((*text)[1]) && form->format.starts_with("h:"))
        form.reset(style_format_new_XL(("h" + form->format).c_str(), false));
}

// "(250)" is a number only where its column has others.
static bool is_in_brackets(const std::string &text)
{
    // In "(250)" the first character after the bracket that is no digit is at 4, the last place;
    // in "(12.5)" it is at 3, not 5, which gives false.
    return text.starts_with('(') && text.find_first_not_of("0123456789", 1) == text.size() - 1;
}

// A day without its year is of the year that the others of its column are in, "(250)" below 0 where these are numbers, "12:02" in
// minutes where these are, and "3/4" no day beside other fractions.
static bool is_read_here(const std::string &text, const Cell *cell)
{
    if (style_format_lacks_year(cell->value->fmt) || is_in_brackets(text) ||
        format_begins_with_minutes(cell->value->fmt) || cell->value->fmt->family == FMT_FRACTION)
        return true;
    // "03/04/2005" is 3 April in one country and 4 March in another. If the conventions here give
    // another number than the cell has, the old text would be misread.
    const OwnedValue value(stf_field_value(text, nullptr, cell_date_conv(cell)));
    return value_type_is_number(value->type) && value_get_as_float(value.get()) == value_get_as_float(cell->value);
}

SheetAsText::SheetAsText(Sheet *sheet) : file(sheet->text_forms.get())
{
    std::set<int> of_other_country;
    if (file)
        sheet_look_at_cells(sheet, sheet_get_extent_of_cells(sheet), [&](const Cell *cell) {
            if (!cell->value)
                return;
            // Formulas count here, as they are left out only further down. "(250)" does not, so a
            // column with nothing else stays out of `with_numbers`.
            if (!with_numbers.contains(cell->pos.col) && cell_is_number(cell) &&
                !style_format_is_date_or_time(cell_get_format(cell)))
                if (const std::string *text = field(cell); !text || !is_in_brackets(*text))
                    with_numbers.insert(cell->pos.col);
            // A result sets no form, though text() may write it in the form of its column.
            if (cell_has_expr(cell))
                return;
            OwnedFormat pair = stf_pair_form(cell->value);
            const std::string *text = file->find(cell->value);
            if (pair || text || is_moment(cell->value))
                columns.insert(cell->pos.col);
            // One such cell is enough for the whole column. Looking the column up first spares its
            // other cells a second reading.
            if (!of_other_country.contains(cell->pos.col) &&
                (file->is_of_other_country(cell->value) || (text && !is_read_here(*text, cell))))
                of_other_country.insert(cell->pos.col);
            // Pairs are kept apart by their mark, so a column can have both d/m and d-m; the first
            // of each stays.
            if (pair)
                pairs.try_emplace({cell->pos.col, mark_of(pair.get())}, std::move(pair));
            else if (StyleFormat *format = cell->value->fmt; format && columns.contains(cell->pos.col))
                if (const DateKind kind = kind_of_date(format);
                    kind != DateKind::NONE && !style_format_lacks_year(format) &&
                    (kind != DateKind::MOMENT || file->has_moments_like(cell->value)))
                    take_form(dates[{cell->pos.col, kind}], format, text);
        });
    // Only after the scan, since the telling cell may come last. text() then gives nothing for any
    // cell of these columns.
    std::erase_if(columns, [&](int col) { return of_other_country.contains(col); });
}

const std::string *SheetAsText::field(const Cell *number) const
{
    // Once a cell has been given another format than its value carries, the old text no longer
    // applies. `file` must not be null here, which holds whenever `columns` has an entry.
    return cell_get_format(number) == number->value->fmt ? file->find(number->value) : nullptr;
}

std::string SheetAsText::text(const Cell *number) const
{
    const Value *value = number->value;
    const StyleFormat *format = cell_get_format(number);
    if (!columns.contains(number->pos.col) || is_plain(format))
        return "";
    if (const std::string *text = field(number))
        return is_in_brackets(*text) && !with_numbers.contains(number->pos.col) ? "" : *text;
    const QdlDateConventions *date_conv = cell_date_conv(number);
    if (const DateKind kind = kind_of_date(format);
        kind != DateKind::NONE && format == value->fmt) { // nobody has chosen another look
        const bool lacks_year = style_format_lacks_year(format);
        // Returned even if empty: a pair that reads back as a day of another year is not tried in
        // other formats.
        if (const auto pair = pairs.find({number->pos.col, mark_of(format)}); lacks_year && pair != pairs.end())
            return text_in(pair->second.get(), value, date_conv);
        // If the column has hh:mm, 10:30:15 does not read back from it and falls through to its
        // own format, say h:mm:ss, which keeps the seconds.
        if (const auto date = dates.find({number->pos.col, kind}); date != dates.end())
            if (std::string text = text_in(date->second.get(), value, date_conv); !text.empty())
                return text;
        if (lacks_year) // next year it would be another day
            format = style_format_default_date();
    }
    // A look that somebody chose in the sheet comes straight here, past the forms of the column.
    return text_in(format, value, date_conv);
}
