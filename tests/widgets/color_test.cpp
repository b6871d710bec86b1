// Colours: what a group remembers, and what choosing in a palette says.

#include "support/private_display.h"
#include "widgets/color_combo.h"

#include <gtest/gtest.h>

using OwnedList = Owned<GList, g_list_free>;

TEST(ColorGroup, RemembersTheLastEightColors)
{
    const Ref group(ov_color_group_fetch("mixed", nullptr));
    // Nine colours go into eight places, so 1, the oldest, is pushed out and the others move one
    // place towards the front.
    for (OvColor color = 1; color <= 9; ++color)
        ov_color_group_add_color(group.get(), color);
    EXPECT_EQ(group->history, (std::array<OvColor, 8>{2, 3, 4, 5, 6, 7, 8, 9}));
    // A colour that is already there moves to the end instead of being stored twice: 4 leaves its
    // place, 5 to 9 close the gap, and nothing is pushed out.
    ov_color_group_add_color(group.get(), 4);
    EXPECT_EQ(group->history, (std::array<OvColor, 8>{2, 3, 5, 6, 7, 8, 9, 4}));
}

TEST(ColorGroup, IsSharedByNameAndContext)
{
    // Serves as a context other than null by its address alone.
    int window;
    Ref group(ov_color_group_fetch("color_group_number_1", nullptr));
    EXPECT_EQ(group, Ref(ov_color_group_fetch("color_group_number_1", nullptr)));
    EXPECT_FALSE(group == Ref(ov_color_group_fetch("color_group_number_1", &window)));
    // Groups without a name take the next free number: 0 for the first, then 2, as the group above
    // already holds the name with 1.
    const Ref first(ov_color_group_fetch(nullptr, nullptr)), second(ov_color_group_fetch(nullptr, nullptr));
    EXPECT_EQ(first->name, "color_group_number_0");
    EXPECT_EQ(second->name, "color_group_number_2");
    // This was the last reference, as the temporaries above gave theirs back at the end of their
    // statements.
    group = {};
    EXPECT_EQ(ov_color_group_find("color_group_number_1", nullptr), nullptr);
}

TEST(ColorCombo, SaysWhatWasChosenAndByWhom)
{
    use_private_display();
    gtk_init(nullptr, nullptr);
    const Ref group(ov_color_group_fetch("combo", nullptr));
    const auto widget = Ref<GtkWidget>::sink(
        ov_combo_color_new(nullptr, "Automatic", 0x102030ff, ov_color_group_fetch("combo", nullptr)));
    auto *combo = reinterpret_cast<OvComboColor *>(widget.get());
    std::string heard;
    const auto hear =
        +[](void *, OvColor color, gboolean is_custom, gboolean by_user, gboolean is_default, std::string *heard) {
            char text[60];
            g_snprintf(text, sizeof text, "%08X%s%s%s", color, is_custom ? " custom" : "", by_user ? " user" : "",
                       is_default ? " default" : "");
            *heard = text;
        };
    g_signal_connect(combo, "color_changed", G_CALLBACK(hear), &heard);
    const auto click = [&](int column, int row) {
        const OwnedList children(gtk_container_get_children(GTK_CONTAINER(combo->palette)));
        gtk_button_clicked(GTK_BUTTON(gtk_grid_get_child_at(GTK_GRID(children->data), column, row)));
        return heard;
    };

    EXPECT_EQ(click(1, 2), "FF6600FF user");
    EXPECT_EQ(group->history[7], OV_COLOR_BLACK) << "only colours that aren't offered anyway are remembered";
    ov_combo_color_set_color(combo, 0x12345680);
    EXPECT_EQ(heard, "12345680 custom");
    // Column 7 belongs to the last of the eight places. The colour was set with an alpha of 80,
    // but the palette offers it as opaque, with FF.
    EXPECT_EQ(click(7, 6), "123456FF user") << "the newest one in the row of the group";
    EXPECT_EQ(click(0, 0), "102030FF user default");
    bool is_default;
    EXPECT_EQ(ov_combo_color_get_color(combo, &is_default), 0x102030ffu);
    EXPECT_TRUE(is_default);
    // Each part has 16 bits, so 0xffff becomes FF. GdkColor has no alpha, and the colour comes out
    // opaque.
    const GdkColor blue = {0, 0, 0, 0xffff};
    ov_combo_color_set_color_gdk(combo, &blue);
    EXPECT_EQ(heard, "0000FFFF");
    ov_combo_color_set_color_gdk(combo, nullptr);
    EXPECT_EQ(heard, "102030FF default");
    ov_combo_color_set_color(combo, 0);
    EXPECT_EQ(group->history[7], 0x102030ffu) << "no colour isn't one to be chosen again";
}
