// An action that chooses one of several icons, for borders or alignments.

#pragma once

#include "widgets/combo_action.h"

#include <vector>

struct OvActionComboPixmapsElement {
    const char *tooltip; // untranslated
    const char *icon_name;
    int id;
};
struct OvActionComboPixmapsFields {
    std::vector<OvActionComboPixmapsElement> elements;
    int ncols = 1;
    int selected_id = 0;
};
struct OvActionComboPixmaps : GtkAction, OvActionComboPixmapsFields {};
struct OvActionComboPixmapsClass : GtkActionClass {};
GType ov_action_combo_pixmaps_get_type();
inline bool IS_OV_ACTION_COMBO_PIXMAPS(const void *object)
{
    return object_is_a(object, ov_action_combo_pixmaps_get_type());
}

// The first element is the chosen one to begin with. The texts must live as long as the program.
OvActionComboPixmaps *ov_action_combo_pixmaps_new(const char *name,
                                                  const std::vector<OvActionComboPixmapsElement> &elements, int ncols);

int ov_action_combo_pixmaps_get_selected(const OvActionComboPixmaps *action); // its id
// Doesn't activate the action. An id that isn't offered shows that none is chosen.
void ov_action_combo_pixmaps_select_id(OvActionComboPixmaps *action, int id);
