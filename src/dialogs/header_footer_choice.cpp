/*
 * Lets a person choose a page header or footer from a menu, see it drawn on a piece of paper, and
 * write one in a separate window. The chosen format in hf is what the parts share: the menu and
 * the editor write it, and the sample and the menu's active row are made from it. begin() has to
 * come first, as it supplies the widgets. Applying an edit registers the format and rebuilds this
 * menu, then calls others_changed so that the other choice can follow.
 */
#include "dialogs/header_footer_choice.h"

#include "widgets/dialog.h"
#include "widgets/dialog_layout.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

// The size of the paper. The widget asks for 2 pixels more each way, which leaves room for the
// shadow.
static constexpr int sample_width = 350, sample_height = 50;

std::string header_footer_title(const PrintHF &hf, const HFRenderInfo &sample)
{
    std::string title;
    // The rendered text decides, not the format: parts that come out empty are left out with their
    // comma. A left A and a right B with nothing between give "A, B".
    for (const std::string *format : {&hf.left_format, &hf.middle_format, &hf.right_format})
        if (const std::string text = hf_format_render(format->c_str(), &sample); !text.empty())
            title += (title.empty() ? "" : ", ") + text;
    return title;
}

// ---- The sample

static gboolean draw_sample(GtkWidget *area, cairo_t *cr, const HeaderFooterChoice *choice)
{
    // Centres the paper: a widget 452 wide moves it by 50.
    cairo_translate(cr, (gtk_widget_get_allocated_width(area) - sample_width - 2) / 2, 0);
    // The edge of the paper, with its shadow.
    cairo_set_source_rgb(cr, 0, 0, 0);
    // Three rectangles lie on one another, black for the shadow, grey for the edge and white for
    // the paper. A header shows the grey edge along the top, a footer along the bottom.
    cairo_rectangle(cr, 2, choice->is_header ? 2 : 0, sample_width, sample_height);
    cairo_fill(cr);
    cairo_set_source_rgb(cr, 0.7, 0.7, 0.7);
    cairo_rectangle(cr, 0, 0, sample_width, sample_height);
    cairo_fill(cr);
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_rectangle(cr, 1, choice->is_header ? 1 : 0, sample_width - 2, sample_height - 1);
    // The path is kept for the clip, which stops long text from running over the edge.
    cairo_fill_preserve(cr);
    cairo_clip(cr);
    cairo_set_source_rgb(cr, 0, 0, 0);

    HFRenderInfo info = hf_render_info_new();
    info.sheet = choice->sheet;
    info.page = 1;
    info.pages = 99;
    const Owned<PangoFontDescription, pango_font_description_free> font(pango_font_description_from_string("Albany 8"));
    hf_draw(cr, gtk_widget_get_pango_context(area), font.get(), choice->hf, info, 5, sample_width - 10,
            choice->is_header ? 15 : 35, 0.5);
    return false;
}

static gboolean sample_pressed(GtkWidget *, const GdkEventButton *event, HeaderFooterChoice *choice)
{
    if (event->type == GDK_2BUTTON_PRESS && event->button == 1)
        choice->edit();
    return false;
}

// ---- The menu

static void menu_chosen(GtkComboBox *menu, HeaderFooterChoice *choice)
{
    const size_t index = size_t(gtk_combo_box_get_active(menu));
    // Row n stands for the format n, and the row after the last one opens the editor: with 3
    // formats, that is row 3.
    if (index < hf_formats().size()) {
        choice->hf = hf_formats()[index];
        gtk_widget_queue_draw(choice->sample);
    } else {
        choice->edit();
    }
}

void HeaderFooterChoice::show_menu()
{
    // Emptying the menu and setting its active row both raise "changed". If menu_chosen() were
    // still connected, it could replace hf or open the editor, so it is connected again only at
    // the end.
    chosen.disconnect();
    gtk_combo_box_text_remove_all(menu);
    HFRenderInfo info = hf_render_info_new();
    info.page = info.pages = 1;
    int active = -1, index = 0; // a file may have one that nobody here knows
    for (const PrintHF &known : hf_formats()) {
        gtk_combo_box_text_append_text(menu, header_footer_title(known, info).c_str());
        if (known == hf)
            active = index;
        ++index;
    }
    gtk_combo_box_text_append_text(menu, is_header ? _("Customize header") : _("Customize footer"));
    gtk_combo_box_set_active(GTK_COMBO_BOX(menu), active);
    chosen = Connection(menu, "changed", G_CALLBACK(menu_chosen), this);
}

void HeaderFooterChoice::begin(const PrintHF &format, bool header, const Sheet *its_sheet, GtkWidget *its_menu,
                               GtkWidget *area)
{
    hf = format;
    is_header = header;
    sheet = its_sheet;
    menu = GTK_COMBO_BOX_TEXT(its_menu);
    sample = area;
    // Only the list is freed; the renderers belong to the menu.
    const Owned<GList, g_list_free> cells(gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(menu)));
    g_object_set(cells->data, "ellipsize", PANGO_ELLIPSIZE_END,
                 nullptr); // what people write may be longer than the screen
    gtk_widget_set_size_request(sample, sample_width + 2, sample_height + 2);
    // A drawing area gets no button presses unless it asks for them.
    gtk_widget_add_events(sample, GDK_BUTTON_PRESS_MASK);
    // This handler and the next keep the address of this object, which must stay valid as long as
    // the sample can raise signals.
    g_signal_connect(sample, "draw", G_CALLBACK(draw_sample), this);
    g_signal_connect(sample, "button-press-event", G_CALLBACK(sample_pressed), this);
    show_menu();
}

// ---- Writing one

namespace
{

// Belongs to the editor window: edit() makes it, and closed() deletes it when the window is
// destroyed.
struct Editor {
    HeaderFooterChoice *choice;
    Ref<GtkBuilder> layout;

    GtkWidget *widget(const char *id) const { return layout_widget(layout.get(), id); }
    const char *text(const char *id) const { return gtk_entry_get_text(GTK_ENTRY(widget(id))); }
};

} // namespace

// The state of these buttons is also the record of whether there is text not yet applied; the
// guard in edit() reads it from the OK button.
static void set_changed(const Editor *editor, bool changed)
{
    gtk_widget_set_sensitive(editor->widget("apply_button"), changed);
    gtk_widget_set_sensitive(editor->widget("ok_button"), changed);
}

static void apply(const Editor *editor)
{
    HeaderFooterChoice *choice = editor->choice;
    choice->hf = {editor->text("left-format"), editor->text("middle-format"), editor->text("right-format")};
    // Registered before the menu is rebuilt, as the menu lists only what hf_formats() holds.
    print_hf_register(choice->hf);
    choice->show_menu();
    // Has to be set before anything can be applied, since calling an empty std::function throws.
    choice->others_changed();
    gtk_widget_queue_draw(choice->sample);
    set_changed(editor, false);
}

static void accept(const Editor *editor)
{
    apply(editor);
    // This runs closed(), which deletes the editor, so nothing may use it afterwards.
    gtk_widget_destroy(editor->choice->editor.get());
}

// The menu stands on "Customize", which could not be chosen again.
static void closed(Editor *editor)
{
    editor->choice->show_menu();
    delete editor;
}

void HeaderFooterChoice::edit()
{
    // There is one window at a time; a second request brings the open one to the front.
    if (editor) {
        gtk_window_present(GTK_WINDOW(editor.get()));
        return;
    }
    Ref<GtkBuilder> layout = qdl_glade_xml_new(nullptr, "hf-config.ui", nullptr, nullptr);
    if (!layout)
        return;
    auto *writing = new Editor{this, std::move(layout)};
    editor = writing->widget("hf-config");
    GtkWindow *window = GTK_WINDOW(editor.get());
    gtk_window_set_title(window, is_header ? _("Custom header configuration") : _("Custom footer configuration"));
    const std::pair<const char *, const std::string &> texts[] = {
        {"left-format", hf.left_format}, {"middle-format", hf.middle_format}, {"right-format", hf.right_format}};
    for (const auto &[entry, format] : texts) {
        // Filled before its handler is connected, so the first text does not count as a change.
        gtk_entry_set_text(GTK_ENTRY(writing->widget(entry)), format.c_str());
        g_signal_connect_swapped(writing->widget(entry), "changed",
                                 G_CALLBACK(+[](const Editor *changed) { set_changed(changed, true); }), writing);
    }
    set_changed(writing, false);
    g_signal_connect_swapped(writing->widget("apply_button"), "clicked", G_CALLBACK(apply), writing);
    g_signal_connect_swapped(writing->widget("ok_button"), "clicked", G_CALLBACK(accept), writing);
    // Cancelling only destroys the window, so hf keeps what was last applied.
    g_signal_connect_swapped(writing->widget("cancel_button"), "clicked", G_CALLBACK(gtk_widget_destroy), window);
    g_signal_connect_swapped(window, "destroy", G_CALLBACK(closed), writing);
    quadrel_init_help_button(writing->widget("help_button"), "sect-printing-setup");
    dialog_guard(window, [writing] { return bool(gtk_widget_get_sensitive(writing->widget("ok_button"))); });
    quadrel_non_modal_dialog(GTK_WINDOW(gtk_widget_get_toplevel(sample)), window);
    gtk_widget_show_all(editor.get());
    gtk_widget_grab_focus(writing->widget("left-format"));
}

HeaderFooterChoice::~HeaderFooterChoice()
{
    // The window must not outlive this object, as its Editor points here. Destroying it frees the
    // Editor too, through closed().
    if (editor)
        gtk_widget_destroy(editor.get());
}
