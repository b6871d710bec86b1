// What the pages of the text import show: how a text divides into rows and columns, in fixed letters.
//
// At most 500 rows and 1024 columns are shown. Each column is as wide as its longest text, so that a place in it tells a
// character; titles and letters, which stand alone in their rows, are cut off.

#pragma once

#include "base/own.h"
#include "core/file/text_parse.h"
#include "widgets/lazy_list.h"

#include <gtk/gtk.h>

constexpr int PREVIEW_ROWS = 500;

class TextPreview {
public:
    explicit TextPreview(GtkContainer *container);
    ~TextPreview();
    TextPreview(const TextPreview &) = delete;

    void set_lines(std::vector<StfRow> lines);
    void fit_headers(); // then no column is narrower than its header
    int column_count() const { return int(columns.size()); }
    GtkTreeViewColumn *column(int n) const { return columns[size_t(n)]; }
    GtkCellRenderer *renderer(int n) const;
    int character_width() const { return letter; }
    int text_offset(int n) const; // from a column's left edge to its first letter

    GtkTreeView *view; // belongs to the container
    std::vector<StfRow> lines;

private:
    void fit_columns(size_t count);

    Ref<QuadrelLazyList> list;                // outlives the view
    std::vector<GtkTreeViewColumn *> columns; // those that are shown
    int letter;
};
