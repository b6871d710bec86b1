/*
 * Works out which parts of a workbook a given file format would drop, and puts them into words.
 * Each sheet is asked for its objects, values, formulas and formats, and the answers are gathered
 * as flags. Formats count only if reading the file again wouldn't bring them back, which is judged
 * against the sheet's default style.
 */
#include "core/file/lost_contents.h"

#include "core/format/quantity.h"
#include "core/format/typed_digits.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/style/sheet_style.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// Texts that are read give dates and digits such as "01067" their formats again.
static bool comes_back(const QdlStyle *style, const QdlStyle *usual)
{
    StyleFormat *format = mstyle_get_format(style);
    if (!style_format_is_general(format) && !style_format_is_date_or_time(format) && !is_digits_format(format))
        return false;
    // With the default's number format put in, the copy equals the default only if nothing else
    // was changed. A date in bold therefore doesn't come back.
    const OwnedStyle otherwise(mstyle_copy(style));
    mstyle_set_format(otherwise.get(), mstyle_get_format(usual));
    return mstyle_equal(otherwise.get(), usual);
}

// A word in bold, or a typed "8%" or "$5", of which the number is left.
static bool loses_look(const Cell *cell)
{
    StyleFormat *format = cell->value ? cell->value->fmt : nullptr;
    // No format at all gives false, markup gives true.
    if (!format || format->family == FMT_MARKUP)
        return format;
    const QuantityKind kind = quantity_of(format, nullptr).kind;
    return kind == QuantityKind::PERCENTAGE || kind == QuantityKind::AMOUNT;
}

static bool has_formats(Sheet *sheet)
{
    const OwnedStyle usual(sheet_style_default(sheet));
    // Merged cells count as formats, too. Then come the styles, and last the formats that hang on
    // single values.
    bool found = !sheet_merge_get_overlap(sheet, &whole_sheet).empty();
    sheet_style_foreach(sheet, [&](const QdlStyle *style) { found = found || !comes_back(style, usual.get()); });
    return found || sheet_find_record(sheet, whole_sheet, loses_look);
}

// What floats over the cells. The buttons of a filter belong to how a list is looked at.
static LostContents objects_of(const Sheet *sheet)
{
    LostContents found = LOST_NOTHING;
    for (const SheetObject *so : sheet->sheet_objects)
        if (IS_CELL_COMMENT(so))
            found |= LOST_COMMENTS;
        else if (!object_is_a(so, qdl_filter_field_get_type()))
            found |= LOST_OBJECTS;
    return found;
}

LostContents contents_lost_in_file(const WorkbookView *wbv, const QdlFileSaver *fs)
{
    // Formats above this level count as keeping everything, so the sheets needn't be searched.
    if (qdl_file_saver_get_format_level(fs) > FILE_FL_NEW)
        return LOST_NOTHING;
    LostContents lost = LOST_NOTHING;
    for (Sheet *sheet : wb_view_workbook(wbv)->sheets) {
        lost |= objects_of(sheet);
        if (sheet->cells.count > 0 && !fs->keeps_values)
            lost |= LOST_VALUES;
        // Other sheets that are empty don't count, though a style set on one still shows up under
        // formats.
        if (sheet != wb_view_cur_sheet(wbv) && (sheet->cells.count > 0 || !sheet->sheet_objects.empty()))
            lost |= LOST_SHEETS;
        if (sheet_find_record(sheet, whole_sheet, cell_has_expr))
            lost |= LOST_FORMULAS;
        if (has_formats(sheet))
            lost |= LOST_FORMATS;
    }
    return lost;
}

std::string lost_contents_named(LostContents lost)
{
    static constexpr struct {
        LostContents part;
        const char *name;
    } names[] = {{LOST_VALUES, N_("numbers and texts")},
                 {LOST_FORMULAS, N_("formulas")},
                 {LOST_FORMATS, N_("formats")},
                 {LOST_SHEETS, N_("all sheets but one")},
                 {LOST_OBJECTS, N_("charts and drawings")},
                 {LOST_COMMENTS, N_("comments")}};
    std::string text;
    // The order is that of the table, not of the flags: LOST_COMMENTS with LOST_FORMULAS gives
    // "formulas, comments", each translated here. No flags give an empty text.
    for (const auto &[part, name] : names)
        if (lost & part)
            text += (text.empty() ? "" : ", ") + std::string(_(name));
    return text;
}
