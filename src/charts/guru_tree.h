// The second step of the chart guru: all objects of the graph in a tree, the editor of the chosen one, a sample that can be
// clicked, and menus to add, delete and move.

#pragma once

#include "canvas/canvas.h"
#include "charts/guru_state.h"

#include <unordered_map>

struct GuruTree {
    struct Row {
        GtkTreeIter place;
        Connection name_changed, child_added, child_removed;
    };

    GuruState *state;
    GtkTreeStore *model = nullptr; // owned by its view
    GtkTreeView *view = nullptr;
    GtkTreeSelection *selection = nullptr;
    std::unordered_map<const OvgObject *, Row> rows;
    OvgObject *chosen = nullptr;       // not owned; null once it has gone
    const OvgObject *newest = nullptr; // to be chosen when the step is shown; it may have gone
    OvgControlCanvas *sample = nullptr;
    GtkWidget *editor_place = nullptr, *add_menu = nullptr, *delete_button = nullptr;
    GtkWidget *order_menu = nullptr, *to_front[2] = {}, *to_back[2] = {}; // all the way, and one step
    std::vector<Connection> connections;
};
