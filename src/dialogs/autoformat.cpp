// Dresses the selected table in a template, which is chosen among samples of a small table.

#include "canvas/canvas.h"
#include "canvas/shape.h"
#include "core/command/cmd_format.h"
#include "core/file/autoformat_file.h"
#include "core/io/cmd_context.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/dialog.h"
#include "widgets/pop_up.h"
#include "widgets/preview_grid.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <array>
#include <cmath>

// ---- One sample

enum { SAMPLE_SIZE = 5, EDGE = 7 }; // cells each way; pixels around them

// The last row and column are what the others add up to.
static const char *const sample[SAMPLE_SIZE][SAMPLE_SIZE] = {{" ", N_("Jan"), N_("Feb"), N_("Mar"), N_("Total")},
                                                             {N_("North"), "6", "13", "20", "39"},
                                                             {N_("South"), "12", "4", "17", "33"},
                                                             {N_("West"), "8", "2", "0", "10"},
                                                             {N_("Total"), "26", "19", "37", "82"}};

namespace
{
struct AutoFormatGridFields {
    FormatTemplate *ft = nullptr; // not owned; null while there is none to show
};
struct AutoFormatGrid : PreviewGrid, AutoFormatGridFields {};
struct AutoFormatGridClass : PreviewGridClass {};
} // namespace

// The grid asks by column and row, the template by row and column. Null, outside the sample or
// without a template, means that there is no style to give.
static QdlStyle *sample_style(PreviewGrid *pg, int col, int row)
{
    FormatTemplate *ft = static_cast<AutoFormatGrid *>(pg)->ft;
    const bool inside = ft && col < SAMPLE_SIZE && row < SAMPLE_SIZE;
    return inside ? const_cast<QdlStyle *>(format_template_get_style(ft, row, col)) : nullptr;
}

static Value *sample_value(PreviewGrid *, int col, int row)
{
    if (col >= SAMPLE_SIZE || row >= SAMPLE_SIZE)
        return nullptr;
    const char *text = _(sample[row][col]);
    // Only a text that is a number from end to end becomes one. "13" is read whole, "Jan" and " "
    // not at all, so those stay strings. The numbers must be real values for the number formats of
    // a template to show.
    char *end;
    const double number = g_strtod(text, &end);
    return end != text && !*end ? value_new_float(number) : value_new_string(text);
}

static GType autoformat_grid_get_type()
{
    // Only the two hooks for style and value are replaced; the rest is the preview grid's own.
    static const GType type = object_class_register<AutoFormatGrid, AutoFormatGridFields, AutoFormatGridClass>(
        "AutoFormatGrid", preview_grid_get_type(), [](AutoFormatGridClass *klass) {
            klass->get_style = sample_style;
            klass->get_value = sample_value;
        });
    return type;
}

// ---- The dialog

namespace
{

// Ties a check item of the menu to the part of a template that it switches. parts_changed() reads
// the table, and dialog_autoformat() connects the items by it.
const struct {
    const char *item;
    bool FormatTemplate::*part;
} parts[] = {{"format_number", &FormatTemplate::number},
             {"format_border", &FormatTemplate::border},
             {"format_font", &FormatTemplate::font},
             {"format_patterns", &FormatTemplate::patterns},
             {"format_alignment", &FormatTemplate::alignment},
             {"format_edges_left", &FormatTemplate::edge_left},
             {"format_edges_right", &FormatTemplate::edge_right},
             {"format_edges_top", &FormatTemplate::edge_top},
             {"format_edges_bottom", &FormatTemplate::edge_bottom}};

struct Preview {
    GtkWidget *frame = nullptr, *canvas = nullptr;
    AutoFormatGrid *grid = nullptr;
    OvCanvasItem *mark = nullptr; // around the one that is selected
};

struct AutoformatDialog : WindowDialog {
    // In the order of the combo box, whose active index is used directly as an index here.
    std::vector<FormatTemplateCategoryGroup> groups;
    // The grids of the previews point into these without owning them, so they have to be cleared
    // before the list is replaced.
    std::vector<OwnedTemplate> templates; // of the current group, to which they refer
    std::array<Preview, 6> previews;      // in two columns
    // An even number, since scrolling goes by rows of two.
    size_t first = 0;                     // the template that the first preview shows
    // An index into `templates`, not into the previews, so it holds while scrolling; -1 means
    // none.
    int selected = -1;
    double scale = 1; // of the samples

    void make_previews();
    void fill_groups();
    void group_changed();
    void parts_changed();
    void show_previews();
    void select(int index);
    void accept();

    bool is_checked(const char *id) const { return gtk_check_menu_item_get_active(GTK_CHECK_MENU_ITEM(widget(id))); }
    void say(const char *id, const std::string &text) const { gtk_label_set_text(GTK_LABEL(widget(id)), text.c_str()); }
};

} // namespace

static void redraw(const Preview &preview)
{
    // The area is far larger than a sample, so the whole canvas is drawn again, margin included.
    ov_canvas_request_redraw(reinterpret_cast<OvCanvas *>(preview.canvas), -2, -2, G_MAXINT / 2, G_MAXINT / 2);
}

// Brings the six previews in line with the scrollbar, the selection and the gridlines item. It
// changes neither the templates nor the selection, so any of these may call it again.
void AutoformatDialog::show_previews()
{
    // The scrollbar counts rows and may stand between two of them: 1.6 is rounded to row 2, which
    // begins with template 4.
    first = 2 * size_t(std::lround(gtk_range_get_value(GTK_RANGE(widget("format_scroll")))));
    for (size_t i = 0; i < previews.size(); ++i) {
        const Preview &preview = previews[i];
        if (scale < 1) // the theme sets it anew
            pango_cairo_context_set_resolution(gtk_widget_get_pango_context(preview.canvas),
                                               scale * gdk_screen_get_resolution(gtk_widget_get_screen(dialog)));
        // Past the end of the list, the preview loses its template and its canvas is hidden, while
        // the frame keeps its place without a border.
        const size_t index = first + i;
        const bool is_used = index < templates.size(), is_selected = is_used && int(index) == selected;
        preview.grid->ft = is_used ? templates[index].get() : nullptr;
        gtk_widget_set_visible(preview.canvas, is_used);
        gtk_frame_set_shadow_type(GTK_FRAME(preview.frame), is_selected ? GTK_SHADOW_IN
                                                            : is_used   ? GTK_SHADOW_ETCHED_IN
                                                                        : GTK_SHADOW_NONE);
        gtk_widget_set_tooltip_text(preview.canvas, is_used ? templates[index]->name.c_str() : nullptr);
        is_selected ? ov_canvas_item_show(preview.mark) : ov_canvas_item_hide(preview.mark);
        ov_canvas_item_set(preview.grid, "render-gridlines", is_checked("format_gridlines"), nullptr);
        redraw(preview);
    }
}

void AutoformatDialog::select(int index)
{
    // An index past the end selects nothing: in an empty group select(0) gives -1. The texts are
    // then cleared, too.
    selected = index < int(templates.size()) ? index : -1;
    const FormatTemplate *ft = selected < 0 ? nullptr : templates[selected].get();
    say("format_info_name", ft ? ft->name : "");
    say("format_info_author", ft ? ft->author : "");
    say("format_info_descr", ft ? ft->description : "");
    say("format_info_cat", ft && ft->category ? _(ft->category->name.c_str()) : "");
    show_previews();
}

// Copies the checked items into the templates of the group. Since accept() clones one of these,
// the choice holds for the table as well as for the samples.
void AutoformatDialog::parts_changed()
{
    for (const OwnedTemplate &ft : templates) {
        for (const auto &[item, part] : parts)
            ft.get()->*part = is_checked(item);
        // What a template has worked out from the former parts no longer holds.
        ft->invalidate_hash = true;
    }
    // The previews keep their templates, so drawing them again is enough.
    for (const Preview &preview : previews)
        redraw(preview);
}

void AutoformatDialog::group_changed()
{
    const int active = gtk_combo_box_get_active(GTK_COMBO_BOX(widget("format_category")));
    if (active < 0)
        return;
    const FormatTemplateCategoryGroup &group = groups[active];
    // The assignment below destroys the old templates, and the grids must not point to them any
    // longer.
    for (const Preview &preview : previews)
        preview.grid->ft = nullptr;
    templates = category_group_get_templates_list(group, QDL_CMD_CONTEXT(wbcg));
    // Fits the template to the sample, rows and columns 0 to 4, so that its last row and column
    // fall on the totals.
    for (const OwnedTemplate &ft : templates)
        range_init(&ft->dimension, 0, 0, SAMPLE_SIZE - 1, SAMPLE_SIZE - 1);
    // The new templates don't know yet what is checked in the menu.
    parts_changed();

    // Rounded up, so that a single last template gets a row, too: 7 templates make 4 rows. With 3
    // rows to a page the scrollbar then ends at 1, where the previews begin with template 2.
    const size_t rows = (templates.size() + 1) / 2;
    gtk_adjustment_configure(gtk_range_get_adjustment(GTK_RANGE(widget("format_scroll"))), 0, 0, double(rows), 1, 3, 3);
    set_shown("format_scroll", templates.size() > previews.size());
    gtk_widget_set_tooltip_text(widget("format_category"),
                                _((group.description.empty() ? group.name : group.description).c_str()));
    // Also fills the previews, which have had no template since the loop above.
    select(0);
}

void AutoformatDialog::accept()
{
    // The template is cloned and the window noted before close(), since both are members of the
    // dialog or belong to it. After that nothing of the dialog is used.
    FormatTemplate *chosen = selected < 0 ? nullptr : format_template_clone(templates[selected].get());
    WorkbookControlGUI *window = wbcg;
    return_to_sheet();
    close();
    // Without a selection the dialog just closes.
    if (chosen)
        (void)cmd_selection_autoformat(window, chosen);
}

void AutoformatDialog::make_previews()
{
    // Two of them and the scrollbar stand beside each other on the smallest screen, too, and three below each other.
    const GdkRectangle screen = work_area_of(GTK_WIDGET(wbcg_toplevel(wbcg)));
    if (screen.width < 620 || screen.height < 570)
        scale = 0.765;
    // At full size a cell is 52 by 17 pixels and a sample 260 by 85. At 0.765 the fractions are
    // cut off: 39 by 13, and 195 by 65.
    const int col_width = int(scale * 52), row_height = int(scale * 17);
    const int width = SAMPLE_SIZE * col_width, height = SAMPLE_SIZE * row_height;
    for (size_t i = 0; i < previews.size(); ++i) {
        Preview &preview = previews[i];
        preview.frame = widget(("format_frame" + std::to_string(i + 1)).c_str());
        preview.canvas = ov_canvas_new();
        auto *canvas = reinterpret_cast<OvCanvas *>(preview.canvas);
        preview.grid = static_cast<AutoFormatGrid *>(ov_canvas_item_new(
            ov_canvas_root(canvas), autoformat_grid_get_type(), "default-col-width", unsigned(col_width),
            "default-row-height", unsigned(row_height), "x", 0.0, "y", 0.0, nullptr));
        // The frame lies 5 pixels outside the sample. Its line of 3 pixels reaches 1.5 further, to
        // 6.5, and so still fits into the margin of EDGE.
        preview.mark =
            ov_canvas_item_new(ov_canvas_root(canvas), ov_canvas_rect_get_type(), "x1", -5.0, "y1", -5.0, "x2",
                               width + 5.0, "y2", height + 5.0, "outline_color", "red", "width_pixels", 3u, nullptr);
        // Starts at -EDGE because the sample itself begins at 0, which puts the margin on all four
        // sides.
        ov_canvas_set_scroll_region(canvas, -EDGE, -EDGE, width + EDGE, height + EDGE);
        gtk_widget_set_size_request(preview.canvas, width + 2 * EDGE, height + 2 * EDGE);
        gtk_widget_set_size_request(preview.frame, width + 2 * EDGE + 2, height + 2 * EDGE + 2); // also without one
        gtk_widget_set_can_focus(preview.canvas, true);
        gtk_container_add(GTK_CONTAINER(preview.frame), preview.canvas);

        // Turns a canvas into the index of its template: with `first` at 4, the third preview
        // selects template 6. The canvas is found for certain, as only those of the previews are
        // connected.
        static constexpr auto choose = +[](AutoformatDialog *self, GtkWidget *canvas) {
            const auto found = std::ranges::find(self->previews, canvas, &Preview::canvas);
            self->select(int(self->first + (found - self->previews.begin())));
        };
        g_signal_connect(preview.canvas, "button-press-event",
                         G_CALLBACK(+[](GtkWidget *canvas, GdkEvent *, AutoformatDialog *self) -> gboolean {
                             gtk_widget_grab_focus(canvas);
                             choose(self, canvas);
                             return true;
                         }),
                         this);
        // Reaching a sample with the keyboard selects it. If the canvas has the focus already,
        // false lets the focus move on to the next widget instead of being held here.
        g_signal_connect(preview.canvas, "focus",
                         G_CALLBACK(+[](GtkWidget *canvas, GtkDirectionType, AutoformatDialog *self) -> gboolean {
                             if (gtk_widget_has_focus(canvas))
                                 return false;
                             gtk_widget_grab_focus(canvas);
                             choose(self, canvas);
                             return true;
                         }),
                         this);
    }
}

void AutoformatDialog::fill_groups()
{
    groups = category_group_list_get();
    // Sorted by the translated names, as the user reads them. This must precede filling the combo
    // box, so that both share one order.
    std::ranges::stable_sort(
        groups, [](const auto &a, const auto &b) { return g_utf8_collate(_(a.name.c_str()), _(b.name.c_str())) < 0; });
    auto *combo = GTK_COMBO_BOX_TEXT(widget("format_category"));
    for (const FormatTemplateCategoryGroup &group : groups)
        gtk_combo_box_text_append_text(combo, _(group.name.c_str()));
    // Connected before an entry is made active below, because that very change loads the first
    // group of templates.
    on<&AutoformatDialog::group_changed>(combo, "changed");
    // Compared untranslated, so it is found in any language; without it the first group is taken.
    const auto general = std::ranges::find(groups, "General", &FormatTemplateCategoryGroup::name);
    if (!groups.empty())
        gtk_combo_box_set_active(GTK_COMBO_BOX(combo), general == groups.end() ? 0 : int(general - groups.begin()));
}

void dialog_autoformat(WorkbookControlGUI *wbcg)
{
    auto *dialog =
        window_dialog_new<AutoformatDialog>(wbcg, {"autoformat-dialog", "autoformat.ui", "dialog", "sect-data-entry"});
    if (!dialog)
        return;
    dialog->ends_with(wbcg_cur_sheet(wbcg));
    // The handlers connected below work on the previews, so these have to exist first.
    dialog->make_previews();
    for (const auto &[item, part] : parts)
        dialog->on<&AutoformatDialog::parts_changed>(dialog->widget(item), "toggled");
    dialog->on<&AutoformatDialog::show_previews>(dialog->widget("format_gridlines"), "toggled");
    dialog->on<&AutoformatDialog::show_previews>(gtk_range_get_adjustment(GTK_RANGE(dialog->widget("format_scroll"))),
                                                 "value-changed");
    dialog->clicked<&AutoformatDialog::accept>("format_ok");
    dialog->show();
    dialog->fill_groups();
    // Without groups no entry became active and group_changed() has not run, so the texts and
    // samples are cleared here.
    if (dialog->groups.empty()) {
        dialog->select(-1);
        quadrel_notice(dialog->window(), GTK_MESSAGE_WARNING, _("An error occurred while reading the category list"));
    } else {
        gtk_widget_grab_focus(dialog->previews.front().canvas); // Enter applies what is marked
    }
}
