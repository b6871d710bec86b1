// What is typed into an open list selects the first row that begins so. Arrows begin anew.

#pragma once

#include "base/own.h"

#include <gtk/gtk.h>

#include <string>

class TypedRow {
public:
    // Whether the key belongs to what is typed: a space does between two words. The texts are in the first column of the list's
    // model.
    bool takes(GtkTreeView *list, GdkEventKey *event);
    bool is_begun() const { return !typed.empty(); }
    const std::string &text() const { return typed; }
    void forget() { typed.clear(); }

private:
    std::string typed;
    Ref<GtkIMContext> accents; // puts them onto letters, where they have keys of their own
};
