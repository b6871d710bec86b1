/*
 * Builds context menus from tables, opens them, and labels recent files in menus.
 * `quadrel_create_popup_menu` filters the table, makes an item for each remaining row and passes
 * the menu to `quadrel_popup_menu`, which holds a reference until the menu has closed. An idle
 * call then destroys the menu, so that the handler of the chosen item can still run.
 */
#include "widgets/popup_menu.h"

#include "base/own.h"
#include "base/text.h"
#include "office/uri.h"
#include "widgets/stock_image.h"

#include <glib/gi18n-lib.h>

static void kill_popup_menu(GtkWidget *menu)
{
    // Hiding and destroying both lead here, and the idle call below causes the latter itself.
    // Without the disconnection a second call would be queued and the one reference dropped twice.
    g_signal_handlers_disconnect_matched(menu, G_SIGNAL_MATCH_FUNC, 0, 0, nullptr,
                                         reinterpret_cast<gpointer>(kill_popup_menu), nullptr);
    // A menu closes before it does what was chosen.
    g_idle_add(
        [](gpointer menu) -> gboolean {
            gtk_widget_destroy(GTK_WIDGET(menu));
            g_object_unref(menu);
            return false;
        },
        menu);
}

void quadrel_popup_menu(GtkMenu *menu, const GdkEvent *event)
{
    g_return_if_fail(menu != nullptr);
    g_return_if_fail(GTK_IS_MENU(menu));
    // This reference keeps the object valid until the idle call, even if something else destroys
    // the menu first.
    g_object_ref_sink(menu);
    g_signal_connect(menu, "hide", G_CALLBACK(kill_popup_menu), nullptr);
    g_signal_connect(menu, "destroy", G_CALLBACK(kill_popup_menu), nullptr);
    GtkWidget *origin = gtk_menu_get_attach_widget(menu);
    if (event || !origin)
        gtk_menu_popup_at_pointer(menu, event);
    else
        gtk_menu_popup_at_widget(menu, origin, GDK_GRAVITY_SOUTH_WEST, GDK_GRAVITY_NORTH_WEST, nullptr);
}

// ---- From a table

using Handler = std::function<bool(const PopupMenuElement &)>;

namespace
{
// A copy for each item, deleted along with its signal connection. The strings in `element` are not
// copied, merely pointed to, so the table's texts must outlive the menu.
struct Choice {
    PopupMenuElement element;
    Handler handler;
};
} // namespace

static void chosen(GtkWidget *item, const Choice *choice)
{
    // Fetched before the handler runs, as the handler may change what the item belongs to.
    GtkWidget *menu = gtk_widget_get_parent(item);
    if (choice->handler(choice->element))
        gtk_widget_destroy(menu);
}

static GtkWidget *item_new(const PopupMenuElement &element, const Handler &handler, int sensitive_filter)
{
    if (!*element.name)
        return gtk_separator_menu_item_new();
    GtkWidget *item = gtk_image_menu_item_new_with_mnemonic(_(element.name));
    if (GtkWidget *image = element.pixmap ? stock_image_new(element.pixmap, GTK_ICON_SIZE_MENU) : nullptr) {
        gtk_image_menu_item_set_image(GTK_IMAGE_MENU_ITEM(item), image);
        gtk_image_menu_item_set_always_show_image(GTK_IMAGE_MENU_ITEM(item), true);
    }
    // A shared bit disables: a row with 6 is insensitive in a menu with 4, and sensitive in one
    // with 1.
    gtk_widget_set_sensitive(item, !(element.sensitive_filter & sensitive_filter));
    if (element.index)
        g_signal_connect_data(
            item, "activate", G_CALLBACK(chosen), new Choice{element, handler},
            [](gpointer choice, GClosure *) { delete static_cast<Choice *>(choice); }, GConnectFlags(0));
    return item;
}

void quadrel_create_popup_menu(const std::vector<PopupMenuElement> &elements, Handler handler, int display_filter,
                               int sensitive_filter, const GdkEvent *event)
{
    GtkWidget *menu = gtk_menu_new();
    // Here a shared bit is needed for the row to appear at all, unlike in the filter for
    // sensitivity, where it disables.
    for (const PopupMenuElement &element : elements)
        if (!element.display_filter || (element.display_filter & display_filter))
            gtk_menu_shell_append(GTK_MENU_SHELL(menu), item_new(element, handler, sensitive_filter));
    gtk_widget_show_all(menu);
    quadrel_popup_menu(GTK_MENU(menu), event);
}

// ---- Texts from outside in labels

std::string without_mnemonics(std::string_view text)
{
    std::string label;
    // Going byte by byte is enough for UTF-8, since an underscore never occurs inside a longer
    // character. "a_b" becomes "a__b".
    for (const char c : text)
        label.append(c == '_' ? 2 : 1, c);
    return label;
}

std::string file_name_in_menu(const std::string &name)
{
    // Shortening comes first: afterwards it could cut a doubled underscore in two, and the half
    // left over would be taken for a mnemonic.
    return without_mnemonics(text_shortened(name));
}

std::string history_item_label(const char *uri, int number, const std::vector<std::string> &files)
{
    std::string name = ov_basename_from_uri(uri).value_or(_("(invalid file name)"));
    constexpr std::string_view extension = ".quadrel";
    // A name that consists of nothing but the extension is kept, as the label would otherwise be
    // empty.
    if (name.size() > extension.size() && name.ends_with(extension))
        name.resize(name.size() - extension.size());
    // The mnemonic is a single digit: "_3 " for 3, and "1_0 " for 10, which uses the 0. From 11 on
    // there is none.
    return text_printf(number < 10    ? "_%d "
                       : number == 10 ? "1_0 "
                                      : "%d ",
                       number) +
           file_name_in_menu(name + ov_folder_among(uri, files));
}
