/*
 * Reads an entry as one range of cells, and can complain when that range is on another sheet than
 * the tool's.
 */
#include "tools/entry_range.h"

#include "base/text.h"
#include "core/sheet/sheet.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

std::optional<GlobalRange> entry_range(QdlExprEntry *entry, Sheet *sheet)
{
    const OwnedValue value(qdl_expr_entry_parse_as_value(entry, sheet));
    GlobalRange range;
    if (!value || !value_to_global_range(value.get(), &range))
        return {};
    // A range can be typed from any corner; callers get its start at the top left.
    range_normalize(&range.range);
    return range;
}

bool entry_is_elsewhere(QdlExprEntry *entry, Sheet *sheet)
{
    const std::optional<GlobalRange> range = entry_range(entry, sheet);
    // False also covers an entry without a range, so callers must check for that separately.
    if (!range || !range->sheet || range->sheet == sheet)
        return false;
    field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(entry)),
                   text_printf(_("Choose cells of the sheet %s."), sheet->name_unquoted.c_str()).c_str());
    return true;
}
