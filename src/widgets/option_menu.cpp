/*
 * A button that shows the chosen item of a menu and opens that menu over itself. Setting a menu
 * connects its items, fixes the button's width and takes over the active item. A click on an item
 * goes through item_activated to choose, which moves the check mark and copies the text; listeners
 * hear "changed" only once the menu has closed. Choices made from code go through choose as well,
 * but send "changed" at once. Submenus are followed to any depth, and an item that opens one can't
 * be chosen.
 */
#include "widgets/option_menu.h"

#include "base/property.h"
#include "widgets/entry_width.h"
#include "widgets/pop_up.h"

#include <algorithm>
#include <string>

static std::vector<GtkWidget *> items_of(GtkMenu *menu)
{
    // Only the list is freed; the widgets still belong to the menu. Callers walk over a copy, so
    // the order is that of the menu when it was asked.
    std::vector<GtkWidget *> items;
    const Owned<GList, g_list_free> children(gtk_container_get_children(GTK_CONTAINER(menu)));
    for (GList *child = children.get(); child; child = child->next)
        items.push_back(GTK_WIDGET(child->data));
    return items;
}

// Null for an item that opens nothing, which is how the code here tells a choice from a branch.
static GtkMenu *submenu_of(GtkWidget *item)
{
    return reinterpret_cast<GtkMenu *>(gtk_menu_item_get_submenu(GTK_MENU_ITEM(item)));
}

// ---- The chosen item

static void follow_item(QuadrelOptionMenu *option_menu)
{
    // The button's text is greyed with its item, while the button stays usable so that another
    // item can be chosen.
    gtk_widget_set_sensitive(option_menu->label.get(), gtk_widget_get_sensitive(option_menu->menu_item.get()));
}

static void forget_item(QuadrelOptionMenu *option_menu)
{
    if (option_menu->label)
        gtk_label_set_text(GTK_LABEL(option_menu->label.get()), nullptr);
}

// The flag keeps item_activated from calling choose again while a mark is set from code. Null and
// items without a check mark are accepted and left alone.
static void mark(QuadrelOptionMenu *option_menu, GtkWidget *item, bool active)
{
    option_menu->marking = true; // GTK says that the item was activated
    if (item && GTK_IS_CHECK_MENU_ITEM(item))
        gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(item), active);
    option_menu->marking = false;
}

static void choose(QuadrelOptionMenu *option_menu, GtkWidget *item)
{
    // A click on the item already chosen toggles its check mark off. It is then only marked again;
    // a different item has the former one cleared first, which must happen before menu_item is
    // overwritten.
    if (item != option_menu->menu_item.get())
        mark(option_menu, option_menu->menu_item.get(), false);
    mark(option_menu, item, true);
    option_menu->menu_item = item;
    option_menu->item_sensitive =
        Connection(item, "notify::sensitive", G_CALLBACK(follow_item), option_menu, G_CONNECT_SWAPPED);
    option_menu->item_destroyed = Connection(item, "destroy", G_CALLBACK(forget_item), option_menu, G_CONNECT_SWAPPED);

    // An item whose child isn't a plain label, such as a box with a picture, leaves the button
    // without text.
    GtkWidget *text = gtk_bin_get_child(GTK_BIN(item));
    auto *label = GTK_LABEL(option_menu->label.get());
    gtk_label_set_text(label, GTK_IS_LABEL(text) ? gtk_label_get_text(GTK_LABEL(text)) : nullptr);
    follow_item(option_menu);
}

static void item_activated(QuadrelOptionMenu *option_menu, GtkWidget *item)
{
    // No "changed" here: a user's choice is announced by menu_closed.
    if (!option_menu->marking)
        choose(option_menu, item);
}

static void menu_closed(QuadrelOptionMenu *option_menu)
{
    // Closing the menu is enough, so listeners may hear this with the same item still chosen.
    g_signal_emit_by_name(option_menu, "changed");
}

// ---- The menu

// Calls `act` (GtkWidget *item) for all that can be chosen.
template <class Act>
static void foreach_leaf(GtkMenu *menu, Act &&act)
{
    // An item with a submenu is replaced by what is in it and never passed on itself.
    for (GtkWidget *item : items_of(menu))
        if (GtkMenu *submenu = submenu_of(item))
            foreach_leaf(submenu, act);
        else
            act(item);
}

void quadrel_option_menu_set_menu(QuadrelOptionMenu *option_menu, GtkMenu *menu)
{
    g_return_if_fail(QUADREL_IS_OPTION_MENU(option_menu));
    g_return_if_fail(GTK_IS_MENU(menu));
    // Setting the same menu again must not connect its items twice. Items added to it afterwards
    // get no handler from here.
    if (option_menu->menu.get() == menu)
        return;
    if (option_menu->menu)
        gtk_menu_detach(option_menu->menu.get());
    // The reference is taken before attaching, so the button owns the menu however the caller
    // created it.
    option_menu->menu = Ref<GtkMenu>::sink(menu);
    gtk_menu_attach_to_widget(menu, GTK_WIDGET(option_menu), nullptr);
    option_menu->menu_closed =
        Connection(menu, "selection-done", G_CALLBACK(menu_closed), option_menu, G_CONNECT_SWAPPED);

    std::string texts; // the button is as wide as the longest, so that nothing moves when another one is chosen
    foreach_leaf(menu, [&](GtkWidget *item) {
        // The handler goes away with the button, even if the items live longer.
        g_signal_connect_object(item, "activate", G_CALLBACK(item_activated), option_menu, G_CONNECT_SWAPPED);
        if (const char *text = gtk_menu_item_get_label(GTK_MENU_ITEM(item)))
            texts += std::string(text) + "\n";
    });
    const int width = text_width(option_menu->label.get(), texts.c_str());
    // At most two fifths of the monitor: 768 of 1920 pixels. The label shortens longer texts with
    // an ellipsis.
    gtk_widget_set_size_request(option_menu->label.get(),
                                std::min(width, monitor_of(option_menu->label.get()).width * 2 / 5), -1);

    // If the active item only opens a submenu, nothing is chosen here and no "changed" is sent.
    if (GtkWidget *active = gtk_menu_get_active(menu); active && !submenu_of(active)) {
        choose(option_menu, active);
        g_signal_emit_by_name(option_menu, "changed");
    }
    g_object_notify(G_OBJECT(option_menu), "menu");
}

GtkMenu *quadrel_option_menu_get_menu(const QuadrelOptionMenu *option_menu)
{
    g_return_val_if_fail(QUADREL_IS_OPTION_MENU(option_menu), nullptr);
    return option_menu->menu.get();
}

void quadrel_option_menu_set_history(QuadrelOptionMenu *option_menu, const std::vector<int> &path)
{
    g_return_if_fail(QUADREL_IS_OPTION_MENU(option_menu));
    g_return_if_fail(!path.empty());
    GtkMenu *menu = option_menu->menu.get();
    GtkWidget *item = nullptr;
    // Each number is a position one level further down: {2, 0} is the first item in the submenu of
    // the third. A number out of range, or a path that goes on below a plain item, leaves the
    // choice as it was.
    for (const int index : path) {
        const std::vector<GtkWidget *> items = menu ? items_of(menu) : std::vector<GtkWidget *>();
        if (index < 0 || size_t(index) >= items.size())
            return;
        item = items[size_t(index)];
        menu = submenu_of(item);
    }
    // A path that stops at a submenu names no choice, and choosing the same item again sends no
    // signal.
    if (menu || item == option_menu->menu_item.get())
        return;
    choose(option_menu, item);
    g_signal_emit_by_name(option_menu, "changed");
}

GtkWidget *quadrel_option_menu_get_history(const QuadrelOptionMenu *option_menu)
{
    g_return_val_if_fail(QUADREL_IS_OPTION_MENU(option_menu), nullptr);
    return option_menu->menu_item.get();
}

// ---- The button

// The menu opens so that the chosen item, or the one that leads to it, lies over the button.
static void clicked(GtkButton *button)
{
    auto *option_menu = reinterpret_cast<QuadrelOptionMenu *>(button);
    GtkMenu *menu = option_menu->menu.get();
    if (!menu)
        return;
    GtkWidget *top = option_menu->menu_item.get();
    // From a chosen item deep in a submenu this climbs to the item that opens it, until it reaches
    // one that lies directly in the main menu.
    while (top && gtk_widget_get_parent(top) != GTK_WIDGET(menu))
        top = gtk_menu_get_attach_widget(GTK_MENU(gtk_widget_get_parent(top)));
    // Adds up the visible items before that one. With two of 30 pixels the menu is moved up by 60;
    // with nothing chosen it isn't moved.
    int above = 0;
    for (GtkWidget *item : items_of(menu)) {
        if (item == top)
            break;
        int height = 0;
        if (top && gtk_widget_get_visible(item))
            gtk_widget_get_preferred_height(item, nullptr, &height);
        above += height;
    }
    g_object_set(menu, "rect-anchor-dy", -above, nullptr);
    // The menu is at least as wide as the button it covers.
    gtk_widget_set_size_request(GTK_WIDGET(menu), gtk_widget_get_allocated_width(GTK_WIDGET(button)), -1);
    gtk_menu_popup_at_widget(menu, GTK_WIDGET(button), GDK_GRAVITY_NORTH_WEST, GDK_GRAVITY_NORTH_WEST, nullptr);
    // Done once the menu is open, so that the arrow keys start from the current choice.
    if (top)
        gtk_menu_shell_select_item(GTK_MENU_SHELL(menu), top);
}

static gboolean mnemonic_activate(GtkWidget *widget, gboolean)
{
    // A mnemonic only brings the focus here; it doesn't open the menu as a click would.
    gtk_widget_grab_focus(widget);
    return true;
}

static void constructed(GObject *object)
{
    object_parent_class<QuadrelOptionMenu, GObjectClass>()->constructed(object);
    auto *option_menu = reinterpret_cast<QuadrelOptionMenu *>(object);
    GtkWidget *box = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6), *label = gtk_label_new(nullptr);
    gtk_label_set_xalign(GTK_LABEL(label), 0);
    gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_END);
    gtk_box_pack_start(GTK_BOX(box), label, true, true, 0);
    gtk_box_pack_end(GTK_BOX(box), gtk_image_new_from_icon_name("pan-down-symbolic", GTK_ICON_SIZE_BUTTON), false,
                     false, 0);
    gtk_container_add(GTK_CONTAINER(option_menu), box);
    gtk_widget_show_all(box);
    // Kept because choose, follow_item and the width request all work on this label. It is empty
    // until something is chosen.
    option_menu->label = label;
}

GType quadrel_option_menu_get_type()
{
    static const GType type = object_class_register<QuadrelOptionMenu, QuadrelOptionMenuFields, QuadrelOptionMenuClass>(
        "QuadrelOptionMenu", GTK_TYPE_BUTTON, [](QuadrelOptionMenuClass *klass) {
            G_OBJECT_CLASS(klass)->constructed = constructed;
            GTK_WIDGET_CLASS(klass)->mnemonic_activate = mnemonic_activate;
            GTK_BUTTON_CLASS(klass)->clicked = clicked;
            g_signal_new("changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                         G_TYPE_NONE, 0);
            // Writing the property takes the same path as the setter, so items are connected and
            // the width is set either way.
            object_class_properties<QuadrelOptionMenu>(
                klass, {{property_object("menu", GTK_TYPE_MENU),
                         [](QuadrelOptionMenu *option_menu, const GValue *value) {
                             quadrel_option_menu_set_menu(option_menu, GTK_MENU(g_value_get_object(value)));
                         },
                         [](QuadrelOptionMenu *option_menu, GValue *value) {
                             g_value_set_object(value, option_menu->menu.get());
                         }}});
        });
    return type;
}

GtkWidget *quadrel_option_menu_new()
{
    return static_cast<GtkWidget *>(g_object_new(quadrel_option_menu_get_type(), nullptr));
}
