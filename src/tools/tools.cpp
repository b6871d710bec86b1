/*
 * Hands the filter view a callback for its condition dialog, which opens only where the sheet
 * control has a window.
 */
#include "tools/tools.h"

#include "gui/sheet_control_gui.h"
#include "objects/filter_view.h"

void tools_init()
{
    filter_view_ask = [](SheetControl *sc, QdlFilter *filter, int index, bool is_expr,
                         const QdlFilterCondition *current) {
        if (WorkbookControlGUI *wbcg = scg_get_wbcg(SHEET_CONTROL_GUI(sc)))
            dialog_auto_filter(wbcg, filter, index, is_expr, current);
    };
}
