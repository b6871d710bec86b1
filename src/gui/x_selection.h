// The selections of the display: what is copied here can be pasted into other programs, and the other way round.
//
// That somebody reads the clipboard is no paste: clipboard managers do it at any time. Cells that were cut stay until whoever
// pasted them asks for the target "DELETE", as another program of ours does.

#pragma once

#include "gui/workbook_control_gui.h"

struct CellRegion;
struct PasteTarget;

// Gives the core what it wants of the display.
void x_display_init();

bool x_claim_clipboard(WorkbookControlGUI *wbcg);
// Asks the owner of the selection; the paste happens when it has answered.
void x_request_clipboard(WorkbookControlGUI *wbcg, const PasteTarget *pt);

// Text from another program as cells for a target; null when it can't be read or the person gave up. `fixed_encoding`: it
// is certain.
CellRegion *text_to_cell_region(WorkbookControlGUI *wbcg, const PasteTarget &pt, std::string_view data,
                                const char *encoding, bool fixed_encoding);
