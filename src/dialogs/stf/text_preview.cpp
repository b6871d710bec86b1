/*
 * Shows rows of cells in a tree view whose model holds no text but asks a callback, which reads it
 * from lines. So the model is told that it has no rows before lines is replaced, and gets its new
 * count only when lines and columns are ready. set_lines() also fits the number and width of the
 * columns to the text, and fit_headers() can widen them afterwards.
 */
#include "dialogs/stf/text_preview.h"

#include "base/seen_text.h"
#include "base/text.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// The model has this many columns from the start; fit_columns() only changes how many of them the
// view shows.
static constexpr int PREVIEW_COLUMNS = 1024;

static int letter_width(GtkWidget *widget)
{
    PangoContext *context = gtk_widget_get_pango_context(widget);
    const Owned<PangoFontDescription, pango_font_description_free> font(
        pango_font_description_copy(pango_context_get_font_description(context)));
    pango_font_description_set_family(font.get(), "monospace");
    // At least 1, so that a column's width still grows with its text.
    return std::max(1, qdl_measure_string(context, font.get(), "x"));
}

TextPreview::TextPreview(GtkContainer *container)
{
    const auto text_at = [this](int row, int column, GValue *value) {
        const StfRow &cells = lines[size_t(row)];
        // A row shorter than the others leaves the value unset, and its cell stays blank.
        if (column >= int(cells.size()))
            return;
        std::string text(text_that_can_be_seen(cells[size_t(column)]));
        // A tab would be wider than one letter, and a place in the column would no longer tell the
        // character.
        std::ranges::replace(text, '\t', ' ');
        g_value_set_string(value, text.c_str());
    };
    list = Ref(quadrel_lazy_list_new(text_at, {}));
    quadrel_lazy_list_add_column(list.get(), PREVIEW_COLUMNS, G_TYPE_STRING);
    view = GTK_TREE_VIEW(gtk_tree_view_new_with_model(GTK_TREE_MODEL(list.get())));
    letter = letter_width(GTK_WIDGET(view));
    gtk_tree_view_set_grid_lines(view, GTK_TREE_VIEW_GRID_LINES_BOTH);
    gtk_tree_view_set_enable_search(view, false);
    gtk_container_add(container, GTK_WIDGET(view));
    // Fixed height mode needs columns of fixed sizing, which is what fit_columns() makes.
    fit_columns(1);
    gtk_tree_view_set_fixed_height_mode(view, true);
    gtk_widget_show(GTK_WIDGET(view));
}

TextPreview::~TextPreview()
{
    // The view belongs to the container and can live longer than this object, which the callback
    // points to. Without rows there is no cell left to ask for.
    quadrel_lazy_list_set_rows(list.get(), 0);
}

void TextPreview::fit_columns(size_t count)
{
    // Columns go from the end, so those that stay keep their numbers in the model.
    while (columns.size() > count) {
        gtk_tree_view_remove_column(view, columns.back());
        columns.pop_back();
    }
    while (columns.size() < count) {
        GtkCellRenderer *text = gtk_cell_renderer_text_new();
        g_object_set(text, "single-paragraph-mode", true, "family", "monospace", nullptr);
        const int number = int(columns.size());
        GtkTreeViewColumn *column = gtk_tree_view_column_new_with_attributes(
            text_printf(_("Column %d"), number + 1).c_str(), text, "text", number, nullptr);
        gtk_tree_view_column_set_sizing(column, GTK_TREE_VIEW_COLUMN_FIXED);
        gtk_tree_view_append_column(view, column);
        columns.push_back(column);
    }
}

void TextPreview::set_lines(std::vector<StfRow> new_lines)
{
    quadrel_lazy_list_set_rows(list.get(), 0);
    lines = std::move(new_lines);
    // The columns stay as they are, so an emptied preview keeps its headers and widths.
    if (lines.empty())
        return;
    size_t count = 1;
    for (const StfRow &row : lines)
        count = std::max(count, row.size());
    fit_columns(std::min(count, size_t(PREVIEW_COLUMNS)));
    std::vector<long> longest(columns.size(), 0);
    // A row of one cell counts only when no row has more. With {"A long title"} and {"ab", "c"}
    // the widths are 2 and 1 letters, and the title is cut off.
    for (const StfRow &row : lines)
        for (size_t i = 0; (count == 1 || row.size() > 1) && i < std::min(row.size(), columns.size()); ++i)
            longest[i] = std::max(longest[i], g_utf8_strlen(row[i].c_str(), -1));
    // Two letters of 8 pixels with an offset of 3 give 2 * 8 + 2 * 3 + 1 = 23 pixels.
    for (size_t i = 0; i < columns.size(); ++i)
        gtk_tree_view_column_set_fixed_width(columns[i], int(std::clamp(longest[i], 1l, 2000l)) * letter +
                                                             2 * text_offset(int(i)) + 1);
    quadrel_lazy_list_set_rows(list.get(), int(std::min(lines.size(), size_t(PREVIEW_ROWS))));
}

void TextPreview::fit_headers()
{
    for (GtkTreeViewColumn *column : columns) {
        int needed = 0;
        gtk_widget_get_preferred_width(gtk_tree_view_column_get_button(column), nullptr, &needed);
        gtk_tree_view_column_set_fixed_width(column, std::max(needed, gtk_tree_view_column_get_fixed_width(column)));
    }
}

GtkCellRenderer *TextPreview::renderer(int n) const
{
    // GTK hands over the list but not the renderers in it, so only the list is freed. Each column
    // has a single renderer, the first.
    const Owned<GList, g_list_free> cells(gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(column(n))));
    return GTK_CELL_RENDERER(cells->data);
}

int TextPreview::text_offset(int n) const
{
    int x, y, separator;
    gtk_cell_renderer_get_padding(renderer(n), &x, &y);
    gtk_widget_style_get(GTK_WIDGET(view), "horizontal-separator", &separator, nullptr);
    // Half of the separator lies on each side of a cell: a padding of 2 and a separator of 2 give
    // 3.
    return x + separator / 2;
}
