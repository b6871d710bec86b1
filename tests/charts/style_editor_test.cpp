/*
 * Drives the style editor through its widgets, as a person would, and looks at what arrives in the
 * chart's style. OpenEditor holds the chart and the notebook that the editor fills; open() has to
 * run before a widget is looked up by its id.
 */
#include "charts/style_editor.h"

#include "base/places.h"
#include "support/folders.h"
#include "support/stub_renderer.h"
#include "support/widget_by_id.h"

#include <gtest/gtest.h>

namespace
{
// A chart with the editor of its style in a notebook.
struct OpenEditor : StubChart {
    // GTK has to be started before the notebook is made. The data folder is a global: data_dir has
    // taken its old value before this body runs, and the destructor puts it back.
    OpenEditor()
    {
        gtk_init(nullptr, nullptr);
        quadrel_data_dir = source_path("data");
        notebook = Ref<GtkWidget>::sink(gtk_notebook_new());
    }
    ~OpenEditor() { quadrel_data_dir = data_dir; }
    void open() { ovg_styled_object_editor(chart, nullptr, notebook.get()); }

    GtkWidget *widget(const char *id) const { return widget_by_id(notebook.get(), id); }
    void choose(const char *id, int row) const { gtk_combo_box_set_active(GTK_COMBO_BOX(widget(id)), row); }

    Ref<GtkWidget> notebook;
    const std::string data_dir = quadrel_data_dir;
};
} // namespace

TEST(StyleEditor, ChangesNothingWhenNothingIsTouched)
{
    OpenEditor e;
    int changes = 0;
    // Connected before the editor opens, so that signals caused by filling in the widgets would be
    // counted, as would those from closing it.
    const Connection notice(e.chart, "style-changed", G_CALLBACK(+[](OvgObject *, OvgStyle *, int *n) { ++*n; }),
                            &changes);
    e.open();
    e.notebook = {};
    EXPECT_EQ(changes, 0);
}

TEST(StyleEditor, HandsEachChangeToTheObject)
{
    OpenEditor e;
    e.open();
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(e.widget("outline_size_spin")), 2.5);
    EXPECT_EQ(e.chart->style->outline.width, 2.5f);

    // Gradient type 1 is one colour with a brightness, and 100 turns the other end black. Type 0
    // has two free colours, which a brightness of -1 stands for.
    e.choose("fill_type_menu", OVG_FILL_STYLE_GRADIENT);
    e.choose("fill_gradient_type", 1);
    gtk_range_set_value(GTK_RANGE(e.widget("fill_gradient_brightness")), 100);
    EXPECT_EQ(e.chart->style->fill.type, OVG_FILL_STYLE_GRADIENT);
    EXPECT_EQ(e.chart->style->fill.brightness, 100);
    EXPECT_EQ(e.chart->style->fill.pattern.fore, OV_COLOR_BLACK);
    e.choose("fill_gradient_type", 0);
    EXPECT_EQ(e.chart->style->fill.brightness, -1); // two colours: both are kept

    // A gradient that is given up leaves nothing that another editor wouldn't show.
    e.choose("fill_gradient_type", 1);
    e.choose("fill_type_menu", OVG_FILL_STYLE_PATTERN);
    e.notebook = Ref<GtkWidget>::sink(gtk_notebook_new());
    e.open();
    e.choose("fill_type_menu", OVG_FILL_STYLE_GRADIENT);
    EXPECT_EQ(gtk_combo_box_get_active(GTK_COMBO_BOX(e.widget("fill_gradient_type"))), 0);
    EXPECT_EQ(e.chart->style->fill.brightness, -1);

    // The chart may be gone before its editor.
    e.graph = {};
    // The widget still sends its signal, so the handler runs without a chart. Nothing may read
    // e.chart from here on.
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(e.widget("outline_size_spin")), 1);
}
