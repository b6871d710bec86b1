// The toolbar's combos: undo and redo, colours, fonts, zoom, borders and alignments. They and the toggles for fonts and
// alignments show the looks of the cell under the cursor.

#pragma once

#include "app/actions.h"
#include "base/own.h"
#include "widgets/color_action.h"
#include "widgets/pixmap_action.h"
#include "widgets/stack_action.h"
#include "widgets/text_action.h"

#include <memory>

struct QdlStyle;

struct ToolbarActions {
    Ref<OvActionComboStack> undo, redo;
    Ref<OvActionComboColor> fore_color, back_color;
    Ref<OvActionComboText> font_name, font_size, zoom;
    Ref<OvActionComboPixmaps> borders, halign, valign;
    GtkActionGroup *actions, *font_actions; // with the toggles; they belong to the window

    OvActionComboStack *history(bool is_undo) const { return (is_undo ? undo : redo).get(); }
};

// Adds them to the window's groups, where the other actions are already.
std::unique_ptr<ToolbarActions> toolbar_actions_new(WorkbookControlGUI *wbcg,
                                                    GtkActionGroup *const groups[ACTION_GROUPS]);

// Shows what is set in the style; null: the looks of the cell under the cursor.
void toolbar_show_style(WorkbookControlGUI *wbcg, const ToolbarActions &toolbar, const QdlStyle *style);
