/*
 * Reads a date that stands behind a weekday's name. The text is cut at its first space, full stop
 * or comma: the front must be a weekday's name, no matter which, and the rest goes to read_date,
 * whose resulting format shows whether a day and a year were given.
 */
#include "core/format/named_day.h"

#include "base/text.h"
#include "core/format/calendar_names.h"
#include "core/format/typed_date.h"

#include <string_view>

static bool is_name(std::string_view word, std::string_view name)
{
    if (name.ends_with('.')) // "lun." is also written "lun"
        name.remove_suffix(1);
    return word.size() == name.size() && text_casefold(word) == text_casefold(name);
}

static bool is_weekday(std::string_view word)
{
    for (int weekday = 0; weekday < 7; ++weekday) {
        if (is_name(word, short_weekday_besides(weekday)) || is_name(word, weekday_besides(weekday)))
            return true;
        for (const CalendarNames names : {WEEKDAY_NAMES, SHORT_WEEKDAY_NAMES})
            if (is_name(word, calendar_name(names, weekday)) || is_name(word, calendar_name_in_english(names, weekday)))
                return true;
    }
    return false;
}

Value *named_day_read(const char *text, const QdlDateConventions *date_conv)
{
    const std::string_view all = text;
    const size_t behind = all.find_first_of(" .,"), begin = all.find_first_not_of(" .,", behind);
    // In "lun. 2/1/27", `behind` is 3 and `begin` 5. Without a separator both are npos, which must
    // be ruled out before substr, as that throws beyond the end.
    if (behind == 0 || begin == all.npos || all.substr(behind, begin - behind).find(' ') == all.npos ||
        all.find_first_of("0123456789", begin) == all.npos || !is_weekday(all.substr(0, behind)))
        return nullptr;
    OwnedValue day(read_date(text + begin, date_conv));
    const auto has = [&](char part) { return day->fmt->format.find(part) != std::string::npos; };
    // `has` reads through `day`, so null is tested first. The caller owns the released value.
    return day && style_format_is_date(day->fmt) && has('d') && has('y') ? day.release() : nullptr;
}
