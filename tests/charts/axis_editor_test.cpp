/*
 * Tests the editor of an axis through its own widgets: the row for the major step has a check
 * button for "automatic" and an entry for the value. Toggling the button must write the step to
 * the axis or remove it, and an editor opened afterwards must show the same state. The test runs
 * in a locale with decimal commas, to tell text for people from text that is stored.
 */
#include "charts/axis.h"

#include "base/places.h"
#include "support/comma_locale.h"
#include "support/folders.h"
#include "support/stub_renderer.h"

#include <gtest/gtest.h>
#include <gtk/gtk.h>

// A window whose editors are plain entries.
static OvgDataAllocator *entries()
{
    // A static, since a type name can be registered just once in a process.
    static const GType type = [] {
        const GType made = g_type_register_static_simple(G_TYPE_OBJECT, "EntryAllocator", sizeof(GObjectClass), nullptr,
                                                         sizeof(GObject), nullptr, GTypeFlags(0));
        object_class_implement<OvgDataAllocatorIface>(
            made, ovg_data_allocator_get_type(), [](OvgDataAllocatorIface *iface) {
                iface->editor = [](OvgDataAllocator *, OvgDataset *, int, OvgDataKind) { return gtk_entry_new(); };
            });
        return made;
    }();
    static const Ref allocator(static_cast<GObject *>(g_object_new(type, nullptr)));
    return OVG_DATA_ALLOCATOR(allocator.get());
}

// The page with that title.
static GtkWidget *page(GtkWidget *notebook, const char *title)
{
    // Returns null when no tab has the title.
    for (int i = 0; i < gtk_notebook_get_n_pages(GTK_NOTEBOOK(notebook)); ++i) {
        GtkWidget *page = gtk_notebook_get_nth_page(GTK_NOTEBOOK(notebook), i);
        if (g_str_equal(gtk_notebook_get_tab_label_text(GTK_NOTEBOOK(notebook), page), title))
            return page;
    }
    return nullptr;
}

TEST(AxisEditor, AutomaticStepsBecomeFixedOnesAndBack)
{
    gtk_init(nullptr, nullptr);
    StubChart c;
    const CommaLocale locale;
    // The editor finds its files through this global, so it points into the source tree for the
    // test and the old value is kept to be put back.
    const std::string data_dir = std::exchange(quadrel_data_dir, source_path("data"));
    c.add_series(c.add_plot(), {100, 101});
    OvgAxis *y = c.axis(OVG_AXIS_Y);
    const auto open = [&] { return Ref<GtkWidget>::sink(ovg_object_get_editor(y, entries(), nullptr)); };
    Ref editor = open();
    ASSERT_TRUE(editor);
    GtkWidget *bounds = page(editor.get(), "Bounds");
    // Column 0 has the check button and column 1 the entry, with one row above the first element.
    // bounds is captured by reference, so after the editor is reopened this finds the new widgets.
    const auto widget = [&](int column) {
        return gtk_grid_get_child_at(GTK_GRID(bounds), column, 1 + AXIS_ELEM_MAJOR_TICK);
    };
    // The automatic step for 100 to 101 is shown with a decimal comma, but can't be edited.
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(widget(1))), "0,2");
    EXPECT_FALSE(gtk_widget_get_sensitive(widget(1)));

    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(widget(0)), false);
    // Turning "automatic" off fixes the step at the value shown. It is stored with a point,
    // whatever the locale.
    EXPECT_EQ(ov_data_as_str(ovg_dataset_get_dim(OVG_DATASET(y), AXIS_ELEM_MAJOR_TICK)), "0.2");
    editor = open();
    bounds = page(editor.get(), "Bounds");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(widget(1))), "0,2");
    EXPECT_TRUE(gtk_widget_get_sensitive(widget(1)));

    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(widget(0)), true);
    // Turning it on again removes the stored step, instead of storing the automatic one.
    EXPECT_EQ(ovg_dataset_get_dim(OVG_DATASET(y), AXIS_ELEM_MAJOR_TICK), nullptr);
    quadrel_data_dir = data_dir;
}
