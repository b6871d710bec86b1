// What the grid's parts call on each other and nobody has built yet. The real functions take the place of these.

#include "gui/closing.h"
#include "gui/file_dialogs.h"
#include "gui/status_area.h"

#define NOT_YET [[gnu::weak]]

NOT_YET void wbcg_set_status_text(WorkbookControlGUI *, const char *) {}
NOT_YET void wbcg_set_end_mode(WorkbookControlGUI *wbcg, bool flag) { wbcg->end_mode = flag; }
NOT_YET void wbcg_toggle_end_mode(WorkbookControlGUI *wbcg) { wbcg->end_mode = !wbcg->end_mode; }
NOT_YET bool gui_file_read(WorkbookControlGUI *, const char *, const QdlFileOpener *, const char *) { return false; }
NOT_YET ValidationStatus wbcg_validation_msg(WorkbookControl *, ValidationStyle, const char *, const char *)
{
    return VALIDATION_STATUS_INVALID_DISCARD;
}
