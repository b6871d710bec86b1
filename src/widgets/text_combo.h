// An entry with a list of texts that opens below it: font names, sizes, zoom factors.
//
// What is chosen in the list or typed and ended with Enter is offered to two signals before it counts. Both answer whether
// it may; without a handler it does.
//     "selection_changed" (GtkTreeSelection *) -> gboolean    false: the text is taken as it is, and "entry_changed" isn't asked
//     "entry_changed" (const char *text) -> gboolean          false: the entry, or the list, stays as it is

#pragma once

#include "widgets/combo_box.h"
#include "widgets/typed_row.h"

struct OvComboTextFields {
    bool (*cmp_func)(const char *row, const char *text) = nullptr; // whether a row is what a text means
    GtkWidget *entry = nullptr;
    GtkWidget *list = nullptr;
    GtkWidget *scroll = nullptr; // holds the list
    bool press_chose = false;    // the release that follows doesn't choose again
    TypedRow typed;              // into the open list
    std::string taken;           // what the entry said when it last counted
};
struct OvComboText : OvComboBox, OvComboTextFields {};
struct OvComboTextClass : OvComboBoxClass {
    gboolean (*selection_changed)(OvComboText *combo, GtkTreeSelection *selection);
    gboolean (*entry_changed)(OvComboText *combo, const char *text);
};
GType ov_combo_text_get_type();
inline bool IS_OV_COMBO_TEXT(const void *object)
{
    return object_is_a(object, ov_combo_text_get_type());
}

enum OvComboTextStart { OV_COMBO_TEXT_FROM_TOP, OV_COMBO_TEXT_CURRENT, OV_COMBO_TEXT_NEXT };

GtkWidget *ov_combo_text_new(bool (*cmp_func)(const char *row, const char *text)); // null: they must be equal
GtkWidget *ov_combo_text_glade_new();
GtkWidget *ov_combo_text_get_entry(OvComboText *combo);
void ov_combo_text_add_item(OvComboText *combo, const char *label);
// Its first column has the texts; it may be shared.
void ov_combo_text_set_items(OvComboText *combo, GtkListStore *items);
// Shows the first row that matches, from `start` on and then from the top; without one, the text as it is, and answers false.
bool ov_combo_text_set_text(OvComboText *combo, const char *text, OvComboTextStart start);
void ov_combo_text_finish(OvComboText *combo); // what was typed since is offered, as at Enter
