/*
 * Offers pictures in a grid, as a combo that remembers a choice and as a menu that doesn't. An
 * added element becomes a button or a menu item with a number attached as object data; a click
 * reads that number back and ends in "changed" with the element's id. In the combo the number is
 * an index into `elements`, and a click in the grid continues through the handler of the shown
 * button. The menu keeps no list but a count, so its items carry the id itself. The column count
 * has to be set before elements are added, because their cells are computed from it once.
 */
#include "widgets/pixmap_combo.h"

#include "widgets/choice_button.h"

#include <algorithm>

// `slot` is the byte offset of the `changed` member in the class struct, so a derived class can
// handle the signal by filling that member. With G_SIGNAL_RUN_LAST it runs after the handlers that
// were connected in the ordinary way.
template <class Class>
static guint signal_changed(Class *klass, guint slot)
{
    return g_signal_new("changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, slot, nullptr, nullptr, nullptr,
                        G_TYPE_NONE, 1, G_TYPE_INT);
}

// ---- The combo

static const char index_key[] = "ItemIndex";

// Runs for a click on the shown button and, called by `choose`, for a click in the grid. The
// announcement is therefore made in one place, for whatever element is selected at that moment.
static void preview_clicked(GtkWidget *, OvComboPixmaps *combo)
{
    if (_ov_combo_is_updating(combo) || combo->elements.empty())
        return;
    // With nothing chosen there is no id to announce, and the 0 that would be sent could be the id
    // of an element. The grid opens instead.
    if (combo->selected_index < 0)
        return ov_combo_box_popup_display(combo);
    const auto kept = Ref<OvComboPixmaps>::share(combo); // whoever is told may destroy the combo
    g_signal_emit_by_name(combo, "changed", ov_combo_pixmaps_get_selected(combo, nullptr));
    ov_combo_box_popup_hide(combo);
}

static void choose(GtkWidget *button, OvComboPixmaps *combo)
{
    // The index must be stored first, since `preview_clicked` announces the stored one. During an
    // update the choice still changes here, but the call below stays silent.
    ov_combo_pixmaps_select_index(combo, GPOINTER_TO_INT(g_object_get_data(G_OBJECT(button), index_key)));
    preview_clicked(combo->preview_button, combo);
}

// The widgets are made during construction, so they exist as soon as g_object_new returns; adding
// an element needs the grid, and selecting one needs the image.
static void constructed(GObject *object)
{
    object_parent_class<OvComboPixmaps, GObjectClass>()->constructed(object);
    auto *combo = reinterpret_cast<OvComboPixmaps *>(object);
    combo->grid = gtk_grid_new();
    combo->preview_button = gtk_toggle_button_new();
    combo->preview_image = gtk_image_new();
    gtk_container_add(GTK_CONTAINER(combo->preview_button), combo->preview_image);
    g_signal_connect(combo->preview_button, "clicked", G_CALLBACK(preview_clicked), combo);
    gtk_widget_show_all(combo->preview_button);
    ov_combo_box_construct(combo, combo->preview_button, combo->grid);
}

GType ov_combo_pixmaps_get_type()
{
    static const GType type = object_class_register<OvComboPixmaps, OvComboPixmapsFields, OvComboPixmapsClass>(
        "OvComboPixmaps", ov_combo_box_get_type(), [](OvComboPixmapsClass *klass) {
            G_OBJECT_CLASS(klass)->constructed = constructed;
            signal_changed(klass, G_STRUCT_OFFSET(OvComboPixmapsClass, changed));
        });
    return type;
}

GtkWidget *ov_combo_pixmaps_new(int ncols)
{
    // Zero columns would make `add_element` divide by zero.
    g_return_val_if_fail(ncols > 0, nullptr);
    auto *combo = static_cast<OvComboPixmaps *>(g_object_new(ov_combo_pixmaps_get_type(), nullptr));
    combo->cols = ncols;
    return GTK_WIDGET(combo);
}

// The index is the size of the list before the push, and so the place of the new element. It stays
// right because elements are appended and not removed or reordered here.
static void add_element(OvComboPixmaps *combo, OvComboPixmapsElement element, GtkWidget *image, const char *tooltip)
{
    const int index = int(combo->elements.size());
    combo->elements.push_back(std::move(element));
    g_object_set(image, "margin", 2, nullptr);
    GtkWidget *button = choice_button_new(image, tooltip);
    g_object_set_data(G_OBJECT(button), index_key, GINT_TO_POINTER(index));
    g_signal_connect(button, "clicked", G_CALLBACK(choose), combo);
    // Cells fill row by row, beginning in row 1. With 3 columns, index 4 goes to column 4 % 3 = 1
    // and row 4 / 3 + 1 = 2.
    gtk_grid_attach(GTK_GRID(combo->grid), button, index % combo->cols, index / combo->cols + 1, 1, 1);
    gtk_widget_show_all(button);
}

// With a scale of 2, a picture 48 pixels wide takes up 24 units of the layout. The image holds a
// reference of its own to the surface, so ours can go at the end.
static void show_picture(GtkWidget *image, const OvComboPixmapsElement &element)
{
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        gdk_cairo_surface_create_from_pixbuf(element.pixbuf.get(), element.scale, nullptr));
    gtk_image_set_from_surface(GTK_IMAGE(image), surface.get());
}

void ov_combo_pixmaps_add_element(OvComboPixmaps *combo, GdkPixbuf *pixbuf, int id, const char *tooltip, int scale)
{
    g_return_if_fail(IS_OV_COMBO_PIXMAPS(combo));
    OvComboPixmapsElement element = {Ref(pixbuf), {}, id, scale};
    GtkWidget *image = gtk_image_new();
    // The picture has to be shown before `element` is moved into the list, for the move empties
    // its pixbuf.
    show_picture(image, element);
    add_element(combo, std::move(element), image, tooltip);
}

void ov_combo_pixmaps_add_icon(OvComboPixmaps *combo, const char *icon_name, int id, const char *tooltip)
{
    g_return_if_fail(IS_OV_COMBO_PIXMAPS(combo));
    // The empty pixbuf is what marks the element as an icon when it is selected later. `icon_name`
    // must not be null, because a std::string is made from it.
    add_element(combo, {{}, icon_name, id}, gtk_image_new_from_icon_name(icon_name, GTK_ICON_SIZE_BUTTON), tooltip);
}

bool ov_combo_pixmaps_select_index(OvComboPixmaps *combo, int index)
{
    g_return_val_if_fail(IS_OV_COMBO_PIXMAPS(combo), false);
    g_return_val_if_fail(0 <= index, false);
    g_return_val_if_fail(index < int(combo->elements.size()), false);
    combo->selected_index = index;
    const OvComboPixmapsElement &element = combo->elements[size_t(index)];
    if (element.pixbuf)
        show_picture(combo->preview_image, element);
    else
        g_object_set(combo->preview_image, "icon-name", element.icon.c_str(), nullptr); // the size stays
    // Makes the image visible again after `ov_combo_pixmaps_select_none`.
    gtk_widget_set_opacity(combo->preview_image, 1);
    return true;
}

void ov_combo_pixmaps_select_none(OvComboPixmaps *combo)
{
    g_return_if_fail(IS_OV_COMBO_PIXMAPS(combo));
    // The image keeps its last picture and is merely transparent, so whoever wants to know whether
    // something is chosen must look at the index.
    combo->selected_index = -1;
    gtk_widget_set_opacity(combo->preview_image, 0); // it keeps its room
}

// Ids needn't be unique: the first match wins. With ids 5, 9, 9, asking for 9 selects index 1. An
// unknown id logs a critical message.
bool ov_combo_pixmaps_select_id(OvComboPixmaps *combo, int id)
{
    g_return_val_if_fail(IS_OV_COMBO_PIXMAPS(combo), false);
    const auto found = std::ranges::find(combo->elements, id, &OvComboPixmapsElement::id);
    g_return_val_if_fail(found != combo->elements.end(), false);
    return ov_combo_pixmaps_select_index(combo, int(found - combo->elements.begin()));
}

int ov_combo_pixmaps_get_selected(const OvComboPixmaps *combo, int *index)
{
    g_return_val_if_fail(IS_OV_COMBO_PIXMAPS(combo), 0);
    // Stored before the check for an empty combo, so the caller gets the index even when that
    // check fails.
    if (index)
        *index = combo->selected_index;
    g_return_val_if_fail(!combo->elements.empty(), 0);
    // 0 also stands for no choice. An element may have the id 0 too, and then the index tells the
    // two apart.
    return combo->selected_index < 0 ? 0 : combo->elements[size_t(combo->selected_index)].id;
}

GtkWidget *ov_combo_pixmaps_get_preview(const OvComboPixmaps *combo)
{
    g_return_val_if_fail(IS_OV_COMBO_PIXMAPS(combo), nullptr);
    return combo->preview_button;
}

// ---- The menu

static const char id_key[] = "ItemID";

GType ov_menu_pixmaps_get_type()
{
    static const GType type = object_class_register<OvMenuPixmaps, OvMenuPixmapsFields, OvMenuPixmapsClass>(
        "OvMenuPixmaps", GTK_TYPE_MENU,
        [](OvMenuPixmapsClass *klass) { signal_changed(klass, G_STRUCT_OFFSET(OvMenuPixmapsClass, changed)); });
    return type;
}

GtkWidget *ov_menu_pixmaps_new(int ncols)
{
    g_return_val_if_fail(ncols > 0, nullptr);
    auto *menu = static_cast<OvMenuPixmaps *>(g_object_new(ov_menu_pixmaps_get_type(), nullptr));
    menu->cols = ncols;
    return GTK_WIDGET(menu);
}

static void item_activated(GtkWidget *item, OvMenuPixmaps *menu)
{
    g_signal_emit_by_name(menu, "changed", GPOINTER_TO_INT(g_object_get_data(G_OBJECT(item), id_key)));
}

static void add_item(OvMenuPixmaps *menu, GtkWidget *image, int id, const char *tooltip)
{
    GtkWidget *item = choice_menu_item_new(image, tooltip);
    g_object_set_data(G_OBJECT(item), id_key, GINT_TO_POINTER(id));
    g_signal_connect(item, "activate", G_CALLBACK(item_activated), menu);
    gtk_widget_show_all(item);
    // The same layout as in the combo, but GtkMenu wants the edges of a cell: with 3 columns, the
    // item after five others lies between columns 2 and 3 and rows 2 and 3.
    const guint col = guint(menu->n % menu->cols), row = guint(menu->n / menu->cols) + 1;
    ++menu->n;
    gtk_menu_attach(GTK_MENU(menu), item, col, col + 1, row, row + 1);
}

void ov_menu_pixmaps_add_element(OvMenuPixmaps *menu, GdkPixbuf *pixbuf, int id)
{
    g_return_if_fail(object_is_a(menu, ov_menu_pixmaps_get_type()));
    // Holds the caller's reference until the end of the function and then drops it; the image has
    // taken its own by then.
    const Ref picture(pixbuf);
    add_item(menu, gtk_image_new_from_pixbuf(pixbuf), id, nullptr);
}

void ov_menu_pixmaps_add_icon(OvMenuPixmaps *menu, const char *icon_name, int id, const char *tooltip)
{
    g_return_if_fail(object_is_a(menu, ov_menu_pixmaps_get_type()));
    add_item(menu, gtk_image_new_from_icon_name(icon_name, GTK_ICON_SIZE_MENU), id, tooltip);
}
