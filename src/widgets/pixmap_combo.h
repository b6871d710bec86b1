// Choosing among pictures: a combo that shows the chosen one and opens a grid of all, and the same grid as a menu.
//
// Elements have numbers of their own, their ids. "changed" (int id) says which one the user chose: in the grid, or again by
// a click on the shown one. Choosing by a call says nothing.

#pragma once

#include "widgets/combo_box.h"

#include <vector>

struct OvComboPixmapsElement {
    Ref<GdkPixbuf> pixbuf; // null: an icon
    std::string icon;
    int id;
    int scale = 1; // pixels of the picture in the place of one
};
struct OvComboPixmapsFields {
    std::vector<OvComboPixmapsElement> elements;
    int selected_index = 0; // less than 0: none
    int cols = 1;
    GtkWidget *grid = nullptr, *preview_button = nullptr, *preview_image = nullptr;
};
struct OvComboPixmaps : OvComboBox, OvComboPixmapsFields {};
struct OvComboPixmapsClass : OvComboBoxClass {
    void (*changed)(OvComboPixmaps *combo, int id);
};
GType ov_combo_pixmaps_get_type();
inline bool IS_OV_COMBO_PIXMAPS(const void *object)
{
    return object_is_a(object, ov_combo_pixmaps_get_type());
}

GtkWidget *ov_combo_pixmaps_new(int ncols);
// Takes over the caller's reference to the picture, which is made for a screen of that scale. The tooltip may be null.
void ov_combo_pixmaps_add_element(OvComboPixmaps *combo, GdkPixbuf *pixbuf, int id, const char *tooltip, int scale = 1);
void ov_combo_pixmaps_add_icon(OvComboPixmaps *combo, const char *icon_name, int id, const char *tooltip);
// False when there is no such element; the chosen one stays.
bool ov_combo_pixmaps_select_index(OvComboPixmaps *combo, int index);
bool ov_combo_pixmaps_select_id(OvComboPixmaps *combo, int id);
void ov_combo_pixmaps_select_none(OvComboPixmaps *combo); // shows no picture; a click on it opens the grid
int ov_combo_pixmaps_get_selected(const OvComboPixmaps *combo, int *index); // its id; `index` may be null
GtkWidget *ov_combo_pixmaps_get_preview(const OvComboPixmaps *combo);

struct OvMenuPixmapsFields {
    int cols = 1;
    int n = 0; // elements so far
};
struct OvMenuPixmaps : GtkMenu, OvMenuPixmapsFields {};
struct OvMenuPixmapsClass : GtkMenuClass {
    void (*changed)(OvMenuPixmaps *menu, int id);
};
GType ov_menu_pixmaps_get_type();
GtkWidget *ov_menu_pixmaps_new(int ncols);
void ov_menu_pixmaps_add_element(OvMenuPixmaps *menu, GdkPixbuf *pixbuf, int id); // takes over the reference
void ov_menu_pixmaps_add_icon(OvMenuPixmaps *menu, const char *icon_name, int id, const char *tooltip);
