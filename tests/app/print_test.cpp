// What a person does while pages are drawn.

#include "app/app_window.h"
#include "print/print_progress.h"
#include "support/hands.h"

// Gives null until the window both exists and is active, since typed keys go to the active one.
static GtkWindow *small_window()
{
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (const GList *link = windows.get(); link; link = link->next)
        if (!g_strcmp0(gtk_window_get_title(GTK_WINDOW(link->data)), "Print") &&
            gtk_window_is_active(GTK_WINDOW(link->data)))
            return GTK_WINDOW(link->data);
    return nullptr;
}

// The first Delete is held back while the progress lives and empties A1 once it is gone.
TEST(Printing, TheSheetStaysAsItIsUntilAllPagesAreDrawn)
{
    Hands hands;
    AppWindow window("1 | 2");
    const Ref operation(gtk_print_operation_new());
    auto progress = std::make_unique<PrintProgress>(wbcg_toplevel(window.wbcg), operation.get());
    hands.key(GDK_KEY_Delete);
    EXPECT_EQ(window.book.value("A1"), "1");
    // Stops the test on failure, as the next keys would otherwise be meant for the wrong window.
    ASSERT_TRUE(hands.wait_for([] { return small_window() != nullptr; }));
    // Had these two keys reached the sheet, Tab would have gone on to B1 and Delete would have
    // emptied it.
    hands.key(GDK_KEY_Tab);
    hands.key(GDK_KEY_Delete);
    progress.reset();
    hands.settle();
    EXPECT_EQ(window.book.value("A1"), ""); // what was typed before the small window was there
    EXPECT_EQ(window.book.value("B1"), "2");
}
