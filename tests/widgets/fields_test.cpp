/*
 * Checks the helpers that put numbers, images and complaints into dialogs. Numbers go from text
 * through a parser and, on request, back into the entry in tidy form; spin buttons do the same
 * under the number rules of several countries. Images are judged by their pixels and sizes, and
 * complaints by where they land in a grid. The tests share no fixture, so each starts what it
 * needs. Widgets without a window are held by a sunk Ref because a new widget's reference is
 * floating.
 */
#include "support/comma_locale.h"
#include "support/test_book.h"
#include "widgets/dialog_layout.h"
#include "widgets/fields.h"
#include "widgets/images.h"

#include <gtest/gtest.h>

TEST(NumberEntry, ReadsAndShowsNumbers)
{
    core_start();
    gtk_init(nullptr, nullptr);
    const Ref held = Ref<GtkWidget>::sink(gtk_entry_new());
    GtkEntry *entry = GTK_ENTRY(held.get());
    // Packs the outcome into one string: "no " if the call returned true, which means failure,
    // then the number times 100, then the text left in the entry. A number left untouched would
    // show as -100.
    const auto read = [&](const char *text, bool update) {
        double number = -1;
        gtk_entry_set_text(entry, text);
        const bool failed = entry_to_float_with_format_default(entry, &number, update, nullptr, 7);
        return std::string(failed ? "no " : "") + std::to_string(int(number * 100)) + " " + gtk_entry_get_text(entry);
    };
    EXPECT_EQ(read("1.5", false), "150 1.5");
    EXPECT_EQ(read(" 1.50 ", true), "150 1.5");
    // A text that is no number gives 0 and stays as typed, even with update set.
    EXPECT_EQ(read("many", true), "no 0 many");
    // A blank text takes the default, 7, and so reads as 700. It is written into the entry only
    // with update set.
    EXPECT_EQ(read("  ", false), "700   ");
    EXPECT_EQ(read("", true), "700 7");
    const OwnedFormat money(style_format_new_XL("_($* #,##0.00_)", false));
    double amount;
    gtk_entry_set_text(entry, "500");
    EXPECT_FALSE(entry_to_float_with_format(entry, &amount, true, money.get()));
    EXPECT_STREQ(gtk_entry_get_text(entry), "$500.00"); // without the blanks that fill a cell

    int number = -1;
    gtk_entry_set_text(entry, "1.5");
    // 1.5 is not rounded to an int: the call fails and sets the number to 0.
    EXPECT_TRUE(entry_to_int(entry, &number, true));
    EXPECT_EQ(number, 0);
    int_to_entry(entry, -12);
    EXPECT_FALSE(entry_to_int(entry, &number, false));
    EXPECT_EQ(number, -12);
}

TEST(NumberEntry, SpinButtonsTakeNumbersAsTheyAreWrittenThere)
{
    core_start();
    gtk_init(nullptr, nullptr);
    // In German "10.000" has three digits after the point and is ten thousand, while the point in
    // "12.5" and "2.54" is a decimal one. What follows the number is ignored, so "12,5 %" is 12.5
    // and not 0.125.
    const struct {
        const char *country, *typed;
        double number;
    } cases[] = {{"de_DE", "10.000", 10000}, {"de_DE", "1.250,5", 1250.5}, {"de_DE", "12,5 %", 12.5},
                 {"de_DE", "12.5", 12.5},    {"de_DE", "2,5 cm", 2.5},     {"de_DE", "2.54", 2.54},
                 {"fr_FR", "10 000", 10000}, {"fr_FR", "0.5", 0.5},        {"en_GB", "10,000", 10000}};
    for (const auto &[country, typed, number] : cases) {
        // Declared before the widgets, so they are made, read and released under the same country.
        const SessionIn session(country);
        const Ref held = Ref<GtkWidget>::sink(gtk_grid_new());
        GtkWidget *spin = gtk_spin_button_new_with_range(-100, 99999, 1);
        gtk_spin_button_set_digits(GTK_SPIN_BUTTON(spin), 2);
        gtk_container_add(GTK_CONTAINER(held.get()), spin);
        // Only the grid is passed, so the spin button must be in it by now.
        dialog_dress(held.get());
        gtk_entry_set_text(GTK_ENTRY(spin), typed);
        // Makes the button read its text now; setting the text alone does not change the value.
        gtk_spin_button_update(GTK_SPIN_BUTTON(spin));
        EXPECT_EQ(gtk_spin_button_get_value(GTK_SPIN_BUTTON(spin)), number) << country << " " << typed;
    }
}

TEST(Images, AreTiledAroundTheMiddleAndKeepTheirShape)
{
    const Ref tile(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 10, 10));
    // The red byte of each pixel holds its column, so the digits read later tell which tile column
    // landed where. Without alpha a pixel takes three bytes.
    for (int y = 0; y < 10; ++y)
        for (int x = 0; x < 10; ++x)
            gdk_pixbuf_get_pixels(tile.get())[y * gdk_pixbuf_get_rowstride(tile.get()) + x * 3] = guint8(x);
    const auto tiled = qdl_pixbuf_tile(tile.get(), 25, 10);
    std::string columns;
    for (int x = 0; x < 25; ++x)
        columns += std::to_string(gdk_pixbuf_get_pixels(tiled.get())[x * 3]);
    // Tiles begin at pixels 3, 13 and 23, so a seam lies next to the middle pixel, 12, and the
    // left edge starts with tile column 7.
    EXPECT_EQ(columns, "7890123456789012345678901");

    const auto scaled = [](int width, int height) {
        const Ref picture(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, width, height));
        const auto made = qdl_pixbuf_intelligent_scale(picture.get(), 150, 150);
        return std::to_string(gdk_pixbuf_get_width(made.get())) + "x" +
               std::to_string(gdk_pixbuf_get_height(made.get()));
    };
    // Both sides shrink by the same factor, here 150/300, so 100 becomes 50. For 5x2000 the width
    // would be 0.375 and is held at 1. A picture that already fits is not enlarged.
    EXPECT_EQ(scaled(300, 100), "150x50");
    EXPECT_EQ(scaled(5, 2000), "1x150");
    EXPECT_EQ(scaled(100, 100), "100x100");
}

TEST(Fields, SayBelowThemWhatIsWrong)
{
    gtk_init(nullptr, nullptr);
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *pages = gtk_notebook_new(), *grid = gtk_grid_new();
    GtkWidget *first = gtk_entry_new(), *second = gtk_entry_new();
    gtk_container_add(GTK_CONTAINER(window), pages);
    // An empty page comes first, so the complaint has to turn to the page with the field.
    gtk_notebook_append_page(GTK_NOTEBOOK(pages), gtk_label_new(nullptr), nullptr);
    gtk_notebook_append_page(GTK_NOTEBOOK(pages), grid, nullptr);
    gtk_grid_attach(GTK_GRID(grid), first, 1, 0, 1, 1);
    gtk_grid_attach(GTK_GRID(grid), second, 1, 1, 1, 1);
    gtk_widget_show_all(window);

    field_complain(first, "Type a number");
    EXPECT_EQ(gtk_notebook_get_current_page(GTK_NOTEBOOK(pages)), 1);
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), first);
    // The message takes row 1 in a row of its own, which moves the second field from row 1 to row
    // 2.
    EXPECT_TRUE(GTK_IS_BOX(gtk_grid_get_child_at(GTK_GRID(grid), 1, 1)));
    field_complain(second, "Type a name");
    // A new complaint removes the earlier one, but its row stays empty. The second field is still
    // in row 2 and its message is in row 3.
    EXPECT_FALSE(gtk_grid_get_child_at(GTK_GRID(grid), 1, 1));
    EXPECT_TRUE(gtk_grid_get_child_at(GTK_GRID(grid), 1, 3));
    // Changing the text of the field takes its message away.
    gtk_entry_set_text(GTK_ENTRY(second), "x");
    EXPECT_FALSE(gtk_grid_get_child_at(GTK_GRID(grid), 1, 3));
    // Leaves a message standing while the window is destroyed.
    field_complain(second, "Type another name");
    gtk_widget_destroy(window);
}
