#include "core/sheet/entered_text.h"

#include "core/base/text.h"
#include "core/format/format_list.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/formula/print.h"
#include "core/formula/typed_text.h"
#include "core/sheet/cell.h"
#include "core/style/style.h"
#include "core/workbook/workbook.h"

static const QdlDateConventions *date_conv_of(const Cell *cell)
{
    return cell->base.sheet ? workbook_date_conv(cell->base.sheet->workbook) : nullptr;
}

// Whether typing the text into the cell gives its value again.
static bool reads_back(const Cell *cell, const char *text)
{
    const OwnedValue typed(format_match(text, mstyle_get_format(cell_get_mstyle(cell)), date_conv_of(cell)));
    return typed && value_compare(typed.get(), cell->value, true) == VALUE_COMPARE_EQUAL;
}

// The shortest way to write a number that keeps all of it; a date stays one.
static std::string entered_number(const Cell *cell)
{
    const Value *value = cell->value;
    const std::string own = format_value(value->fmt, value, nullptr, -1, date_conv_of(cell));
    if (reads_back(cell, own.c_str()))
        return own;
    if (value->fmt && (value->fmt->family == FMT_DATE || value->fmt->family == FMT_TIME)) {
        const std::string &date = cell_formats(FMT_DATE)[1];
        for (const std::string &text : {date, date + " h:mm"}) {
            const OwnedFormat format(style_format_new_XL(text.c_str(), false));
            const std::string written = format_value(format.get(), value, nullptr, -1, date_conv_of(cell));
            if (reads_back(cell, written.c_str()))
                return written;
        }
    }
    std::string plain;
    for (int digits = 15; digits <= 17; ++digits)
        if (plain = text_printf("%.*g", digits, value_get_as_float(value)); reads_back(cell, plain.c_str()))
            break;
    return plain;
}

std::string cell_get_entered_text(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, "");
    if (cell_has_expr(cell)) {
        ParsePos pos;
        parse_pos_init_cell(&pos, cell);
        return "=" + qdl_expr_as_string(cell->base.expression, &pos, qdl_expr_conventions_default);
    }
    const Value *value = cell->value;
    if (!value) {
        g_warning("A cell with no expression, and no value ??");
        return "<ERROR>";
    }
    if (value->type == VALUE_INTEGER || value->type == VALUE_FLOAT)
        return entered_number(cell);
    if (value->type != VALUE_STRING)
        return format_value(value->fmt, value, nullptr, -1, date_conv_of(cell));

    const char *text = value->v_str->str;
    if (*text == '\'' || qdl_expr_char_start_p(text))
        return std::string("'") + text;
    const OwnedValue typed(format_match(text, mstyle_get_format(cell_get_mstyle(cell)), date_conv_of(cell)));
    return typed && typed->type != VALUE_STRING && *text ? std::string("'") + text : text;
}
