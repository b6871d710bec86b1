#include "core/command/name_box.h"

#include "base/text.h"
#include "core/command/cmd_workbook.h"
#include "core/formula/expr.h"
#include "core/formula/name.h"
#include "core/formula/range_text.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/value/cell_name.h"
#include "core/workbook/hidden_sheet.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <span>

// Who writes "A70000" or "Sheet9!A1" wants to go there, not to name something. "UK10" can be defined in the dialog.
static std::optional<std::string> missing_place(const std::string &text)
{
    const size_t letters = text.find_first_of("0123456789"), digits = text.find_first_not_of("0123456789", letters);
    const bool is_cell =
        (letters == 1 || letters == 2) && digits == text.npos &&
        std::all_of(text.begin(), text.begin() + int(letters), [](char c) { return g_ascii_isalpha(c); });
    if (is_cell)
        return text_printf(_("There is no cell %s: the last one is %s."), text.c_str(),
                           cell_coord_name(SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1));
    if (text.find('!') != text.npos)
        return text_printf(_("There is no place '%s' in this workbook."), text.c_str());
    return {};
}

// The selection gets the typed name, which every sheet of the workbook knows.
static void define_name(WorkbookControl *wbc, const char *name)
{
    if (const auto complaint = missing_place(name)) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), *complaint);
        return;
    }
    Sheet *sheet = wb_control_cur_sheet(wbc);
    const Range *range = selection_first_range(wb_control_cur_sheet_view(wbc), QDL_CMD_CONTEXT(wbc), _("Define Name"));
    const ParsePos everywhere = {{0, 0}, nullptr, sheet->workbook};
    if (range)
        (void)cmd_define_name(wbc, name, &everywhere, qdl_expr_new_constant(value_new_cellrange_r(sheet, range)));
}

// "A3:A15;D3:D15": who works with a stylus has no Ctrl key for the second one. Empty unless all are cells of this sheet.
static std::vector<Range> areas_named(Sheet *sheet, const std::string &text)
{
    std::vector<Range> areas;
    for (size_t at = 0, end; at <= text.size(); at = end + 1) {
        end = std::min(text.find_first_of(";,", at), text.size());
        const OwnedValue place(global_range_parse(sheet, text.substr(at, end - at).c_str()));
        if (!place || (place->v_range.a.sheet && place->v_range.a.sheet != sheet))
            return {};
        const CellRef &a = place->v_range.a, &b = place->v_range.b;
        areas.push_back({{a.col, a.row}, {b.col, b.row}});
    }
    return areas;
}

// The first one is shown, and the cursor stands in the last one, as after clicking.
static bool select_areas(WorkbookControl *wbc, SheetView *sv, const std::vector<Range> &areas)
{
    if (!std::ranges::all_of(areas, [&](const Range &area) { return range_can_be_shown(wbc, sv->sheet, area); }))
        return false;
    sv_go_to(sv, areas.front());
    for (const auto &[start, end] : std::span(areas).subspan(1))
        sv_selection_add_range(sv, start.col, start.row, start.col, start.row, end.col, end.row);
    sv_update(sv);
    return true;
}

bool wb_control_parse_and_jump(WorkbookControl *wbc, const char *text)
{
    if (!text || !*text)
        return false;
    // Whoever speaks of cells is done with the drawings, also with one that waits for its place.
    sv_each_control(wb_control_cur_sheet_view(wbc), sc_mode_edit);
    Sheet *current = wb_control_cur_sheet(wbc);
    OwnedValue target(global_range_parse(current, text));
    if (const std::vector<Range> areas = target ? std::vector<Range>() : areas_named(current, text); !areas.empty())
        return select_areas(wbc, wb_control_cur_sheet_view(wbc), areas);
    if (!target) {
        ParsePos pp;
        parse_pos_init_sheet(&pp, current);
        const QdlNamedExpr *name = expr_name_lookup(&pp, text);
        if (!name || expr_name_is_placeholder(name)) {
            define_name(wbc, text);
            return false;
        }
        target.reset(qdl_expr_get_range(name->expr));
    }
    Sheet *sheet = target ? target->v_range.a.sheet : nullptr;
    if (target && !sheet)
        sheet = current;
    SheetView *sv = IS_SHEET(sheet) ? sheet_get_view(sheet, wb_control_view(wbc)) : nullptr;
    if (!sv) { // no range, or one of another workbook
        qdl_cmd_context_error_invalid(QDL_CMD_CONTEXT(wbc), _("Address"), text);
        return false;
    }
    const CellRef &a = target->v_range.a, &b = target->v_range.b;
    const Range cells = {{a.col, a.row}, {b.col, b.row}};
    if (!range_can_be_shown(wbc, sheet, cells)) // what is typed there would be seen in another row
        return false;
    sv_go_to(sv, cells); // nothing stays selected where nobody looks
    if (sheet != current)
        wb_view_sheet_focus(wb_control_view(wbc), sheet);
    return true;
}
