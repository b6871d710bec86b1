// A page as a reader sees it, inside a scrolled window. Sends "link-clicked" with the link's address.

#pragma once

#include "helpview/html_canvas.h"

#include <future>
#include <memory>
#include <optional>
#include <vector>

struct MadePage {
    std::unique_ptr<HtmlCanvas> canvas;
    litehtml::document::ptr document; // goes before the canvas
    int width = 0;                    // for which it is laid out
};

// A large page is made in a thread of its own, while the one before it can still be read.
struct PageViewFields {
    litehtml::context styles;
    MadePage page;                          // that is seen; none at first
    std::string text, file;                 // of the page that is seen or coming
    std::string part;                       // with which it begins, or ""
    std::optional<double> place;            // or where it was left before, as a part of its height
    double part_top = 0;                    // where the beginning was last put at the top
    std::future<MadePage> coming;           // the page that was asked for last, if it isn't there yet
    std::vector<std::future<MadePage>> old; // those that nobody waits for any more
    unsigned waiting = 0;                   // the timer that looks after them, or 0
};
struct PageView : GtkLayout, PageViewFields {};
struct PageViewClass : GtkLayoutClass {};

GType page_view_get_type();
GtkWidget *page_view_new();

// Shows a page, or another part of the one that is seen: its text in UTF-8, the file that it came from, and the name of the
// part to begin with, or "". Who has read it before goes on at the place where it was left.
void page_view_show(PageView *view, const std::string &text, const std::string &file, const std::string &part,
                    std::optional<double> place);
std::optional<double> page_view_place(PageView *view); // what is seen at the top, as a part of the page's height
