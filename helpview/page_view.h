// A page as a reader sees it, inside a scrolled window. Sends "link-clicked" with the link's address.

#pragma once

#include "helpview/html_canvas.h"

#include <memory>
#include <optional>

struct PageViewFields {
    std::unique_ptr<HtmlCanvas> canvas;
    litehtml::context styles;
    litehtml::document::ptr document; // null until a page is shown; goes before the canvas
    std::string text;                 // from which it was made
    std::string part;                 // where the page will be opened once it is laid out
};
struct PageView : GtkLayout, PageViewFields {};
struct PageViewClass : GtkLayoutClass {};

GType page_view_get_type();
GtkWidget *page_view_new();

// Shows a page, or another part of the one that is seen: its text in UTF-8, the file that it came from, and the name of the
// part to begin with, or "".
void page_view_show(PageView *view, const std::string &text, const std::string &file, const std::string &part);
