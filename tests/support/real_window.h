// A main window as a person uses it: keys and the mouse go in, cells are read afterwards.
//
//     RealWindow window("1 | 2");
//     window.type("=A1+B1\n");
//     EXPECT_EQ(window.book.value("A1"), ...);
//
// The cursor begins at A1 of the first sheet. The events are made up, unless the test has hands: see support/hands.h.

#pragma once

#include "gui/workbook_control_gui.h"
#include "support/test_book.h"

#include <gdk/gdkkeysyms.h>

struct RealWindow {
    explicit RealWindow(const char *text = "");
    ~RealWindow();

    void key(guint keyval, unsigned state = 0);
    void type(const char *text); // "\n" is Enter, "\t" Tab

    // Over a cell that is in view, "B2": how far from its left and from its upper edge to the opposite ones.
    void point(const char *cell, double across = 0.5, double down = 0.5);

    // On the middle of such a cell.
    void press(const char *cell, unsigned state = 0, int button = 1);
    void move(const char *cell, unsigned state = GDK_BUTTON1_MASK);
    void release(const char *cell, unsigned state = GDK_BUTTON1_MASK, int button = 1);
    void click(const char *cell, unsigned state = 0, int button = 1);
    void drag(const char *from, const char *to, unsigned state = 0);
    void drag_handle(const char *from, const char *to); // the small square at the corner of a selection that ends there

    void settle(); // runs what is pending, until all is painted
    SheetView *view() const { return wb_control_cur_sheet_view(wbcg); }
    std::string selection() const; // "$A$1:$B$2"
    std::string edit_line() const;

    TestBook book;
    WorkbookControlGUI *wbcg;
};
