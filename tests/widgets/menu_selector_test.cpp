// The menus of encodings and locales, and lists that ask for their rows.

#include "support/private_display.h"
#include "widgets/charmap_selector.h"
#include "widgets/lazy_list.h"
#include "widgets/locale_selector.h"

#include <gtest/gtest.h>

// Fixture for both menus and lists. A test hands its widget to keep() and works with the typed
// pointer that comes back, while the fixture holds the reference.
class MenuSelector : public testing::Test {
protected:
    MenuSelector()
    {
        // gtk_init opens the display, so the private one must be asked for before it.
        use_private_display();
        gtk_init(nullptr, nullptr);
    }
    // Sinks the floating reference of a new widget. The cast is unchecked, so T must be the
    // widget's real type, and the pointer is only good while kept holds the widget.
    template <class T>
    T *keep(GtkWidget *widget)
    {
        kept = Ref<GtkWidget>::sink(widget);
        return reinterpret_cast<T *>(widget);
    }

    Ref<GtkWidget> kept;
};

TEST_F(MenuSelector, OfEncodingsKnowsThemByAllTheirNames)
{
    for (const char *name : {"iso-8859-15", "ISO8859-15", "ISO_8859-15"})
        EXPECT_STREQ(charmap_selector_get_encoding_name(name), "Western (ISO-8859-15)");
    EXPECT_EQ(charmap_selector_get_encoding_name("Klingon"), nullptr);

    auto *cs = keep<CharmapSelector>(charmap_selector_new(CHARMAP_SELECTOR_TO_UTF8));
    // The string belongs to GLib and must not be freed. A new selector starts at the charset of
    // the running locale.
    const char *own;
    g_get_charset(&own);
    EXPECT_STREQ(charmap_selector_get_encoding(cs), own);
    quadrel_option_menu_set_history(cs->encodings, {10, 0});
    EXPECT_STREQ(charmap_selector_get_encoding(cs), "UTF-8");
    EXPECT_TRUE(charmap_selector_set_encoding(cs, "iso8859-1"));
    EXPECT_STREQ(charmap_selector_get_encoding(cs), "ISO-8859-1");
    // A refused name returns false and leaves the earlier choice, ISO-8859-1, in place.
    EXPECT_FALSE(charmap_selector_set_encoding(cs, "x-u-escaped"));
    EXPECT_STREQ(charmap_selector_get_encoding(cs), "ISO-8859-1");
}

TEST_F(MenuSelector, OfLocalesOffersWhatIsInstalled)
{
    // Copied into a string, because a later setlocale call may overwrite the buffer it returns.
    const std::string before = setlocale(LC_ALL, nullptr);
    auto *ls = keep<LocaleSelector>(locale_selector_new());
    // POSIX is another name for the C locale, and the selector reports it as "C".
    EXPECT_TRUE(locale_selector_set_locale(ls, "POSIX"));
    EXPECT_EQ(locale_selector_get_locale(ls), "C");
    EXPECT_FALSE(locale_selector_set_locale(ls, "iso14651_t1"));
    EXPECT_STREQ(locale_selector_get_locale_name("de_DE"), "Germany (de_DE)");
    EXPECT_EQ(setlocale(LC_ALL, nullptr), before);
}

// ---- Lists without rows of their own

TEST_F(MenuSelector, ListsAskForCellsAndTellOfRows)
{
    // Cells are worked out when asked for: row 2, column 1 gives 2 * 10 + 1 = 21.
    const Ref rows(
        quadrel_lazy_list_new([](int row, int column, GValue *value) { g_value_set_int(value, row * 10 + column); },
                              {G_TYPE_INT, G_TYPE_INT}));
    GtkTreeModel *model = GTK_TREE_MODEL(rows.get());
    std::string told;
    // Each handler notes the row and how many rows the model counts at that moment, so "+1/2"
    // means that row 1 came and made two.
    g_signal_connect(model, "row-inserted",
                     G_CALLBACK(+[](GtkTreeModel *model, GtkTreePath *path, GtkTreeIter *, std::string *told) {
                         *told += "+" + std::to_string(gtk_tree_path_get_indices(path)[0]) + "/" +
                                  std::to_string(gtk_tree_model_iter_n_children(model, nullptr)) + " ";
                     }),
                     &told);
    g_signal_connect(model, "row-deleted", G_CALLBACK(+[](GtkTreeModel *model, GtkTreePath *path, std::string *told) {
                         *told += "-" + std::to_string(gtk_tree_path_get_indices(path)[0]) + "/" +
                                  std::to_string(gtk_tree_model_iter_n_children(model, nullptr)) + " ";
                     }),
                     &told);
    quadrel_lazy_list_set_rows(rows.get(), 3);
    quadrel_lazy_list_set_rows(rows.get(), 1);
    // Rows come from the first on and go from the last back, one signal each, with the count
    // already up to date. Going from 3 rows to 1 removes row 2, then row 1.
    EXPECT_EQ(told, "+0/1 +1/2 +2/3 -2/2 -1/1 ");
    quadrel_lazy_list_set_rows(rows.get(), 3);
    GtkTreeIter iter;
    ASSERT_TRUE(gtk_tree_model_iter_nth_child(model, &iter, nullptr, 2));
    int number;
    gtk_tree_model_get(model, &iter, 1, &number, -1);
    EXPECT_EQ(number, 21);
    // Row 2 is the last of three, so there is nowhere to go on to.
    EXPECT_FALSE(gtk_tree_model_iter_next(model, &iter));
}
