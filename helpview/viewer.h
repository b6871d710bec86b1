// The window of the help viewer: Back, Forward and Home over the page.

#pragma once

#include "helpview/history.h"
#include "helpview/page_view.h"

struct Viewer {
    GtkWidget *window;
    PageView *view;
    History history;
    std::string shown; // the file of the page that is seen
};

// The page that a command line asks for.
std::string first_page(int argc, char **argv);

// Builds the window and shows the first page in it. The viewer must outlive the window.
void viewer_open(Viewer &viewer, const std::string &page);
