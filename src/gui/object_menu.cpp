/*
 * Builds the context menu of an object from the actions its class lists, and runs the one chosen.
 * object_menu hangs the function of an action on its item, and menu_chosen takes it from there and
 * calls it with the object and the sheet control.
 */
#include "gui/object_menu.h"

#include "core/sheet/sheet_object.h"
#include "gui/grid_objects.h"
#include "widgets/popup_menu.h"
#include "widgets/stock_image.h"

static void menu_chosen(GtkWidget *item, const std::pair<Ref<SheetObject>, Ref<SheetControlGUI>> *target)
{
    const auto func = reinterpret_cast<decltype(SheetObjectAction::func)>(g_object_get_data(G_OBJECT(item), "action"));
    // The references keep both alive, but the object may have left its sheet, or the control its
    // workbook, while the menu was open.
    if (func && target->first->sheet && target->second->wbc)
        func(target->first.get(), target->second.get());
}

static GtkWidget *menu_item_new(const SheetObjectAction &action)
{
    if (!action.icon && !action.label)
        return gtk_separator_menu_item_new();
    GtkStockItem stock = {};
    if (!action.label)
        gtk_stock_lookup(action.icon, &stock);
    // An icon that isn't in stock leaves the stock item empty, and its name is shown.
    const char *label = action.label ? g_dgettext(action.msg_domain ? action.msg_domain : GETTEXT_PACKAGE, action.label)
                        : stock.label ? g_dgettext(stock.translation_domain, stock.label)
                                      : action.icon;
    GtkWidget *item = gtk_image_menu_item_new_with_mnemonic(label);
    if (GtkWidget *image = action.icon ? stock_image_new(action.icon, GTK_ICON_SIZE_MENU) : nullptr) {
        gtk_image_menu_item_set_image(GTK_IMAGE_MENU_ITEM(item), image);
        gtk_image_menu_item_set_always_show_image(GTK_IMAGE_MENU_ITEM(item), true);
    }
    return item;
}

void object_menu(SheetControlGUI *scg, SheetObject *so, const GdkEvent *event)
{
    if (!scg->selected_objects.contains(so))
        scg_object_select(scg, so);
    std::vector<SheetObjectAction> actions;
    object_class<SheetObjectClass>(so)->populate_menu(so, actions);
    if (actions.empty())
        return;
    using Target = std::pair<Ref<SheetObject>, Ref<SheetControlGUI>>;
    // The last one is being filled. A positive submenu opens another below its item, a negative
    // one closes it and makes no item: with 0, 1, 0, -1, 0 the third entry goes into the submenu
    // and the fifth into the first menu.
    std::vector<GtkWidget *> menus = {gtk_menu_new()};
    if (!actions.front().icon && !actions.front().label) // nothing above it to part from
        actions.erase(actions.begin());
    for (const SheetObjectAction &action : actions) {
        if (action.submenu < 0) {
            if (menus.size() > 1)
                menus.pop_back();
            continue;
        }
        GtkWidget *item = menu_item_new(action);
        gtk_menu_shell_append(GTK_MENU_SHELL(menus.back()), item);
        if (action.submenu > 0) {
            menus.push_back(gtk_menu_new());
            gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), menus.back());
        } else if (action.func) {
            g_object_set_data(G_OBJECT(item), "action", reinterpret_cast<void *>(action.func));
            // The connection owns the Target and deletes it when it ends.
            g_signal_connect_data(
                item, "activate", G_CALLBACK(menu_chosen),
                new Target(Ref<SheetObject>::share(so), Ref<SheetControlGUI>::share(scg)),
                [](void *target, GClosure *) { delete static_cast<Target *>(target); }, GConnectFlags(0));
        }
    }
    gtk_widget_show_all(menus.front());
    quadrel_popup_menu(GTK_MENU(menus.front()), event);
}
