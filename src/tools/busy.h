// What a tool holds while it works for long: the windows are drawn and the status bar shows how far it is, but nobody can change
// or close anything.

#pragma once

#include "base/own.h"
#include "gui/workbook_control_gui.h"

class Busy {
public:
    explicit Busy(WorkbookControlGUI *wbcg);
    Busy(const Busy &) = delete;
    ~Busy();

    // `done`: from 0 to 1. May be called as often as one likes; in the first second it shows nothing.
    void operator()(double done);
    double seconds() const; // since it began

private:
    WorkbookControlGUI *wbcg;
    gint64 started, last;
    Ref<GtkWidget> grabber;
};
