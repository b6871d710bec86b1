// Numbers and texts of charts that come from cells. Each holds an expression, which is seen from A1 of its sheet, and tells
// the chart when what it reads has changed; values are read when the chart is drawn.
//
// A chart that is read from a file gives its data texts before there is a sheet. They wait until the data is attached to one.

#pragma once

#include "charts/graph.h"
#include "core/formula/expr.h"

// These take over the expression. The data doesn't follow its cells until it is attached.
OvData *qdl_ov_data_scalar_new_expr(Sheet *sheet, QdlExpr *expr);
OvData *qdl_ov_data_vector_new_expr(Sheet *sheet, QdlExpr *expr);
OvData *qdl_ov_data_matrix_new_expr(Sheet *sheet, QdlExpr *expr);

// Attaches the data, or with null takes it off; from one sheet to another it is taken off first. Data that isn't from cells
// is left alone.
void qdl_ov_data_set_sheet(OvData *data, Sheet *sheet);
Sheet *qdl_ov_data_get_sheet(const OvData *data);        // or null
const QdlExpr *qdl_ov_data_get_expr(const OvData *data); // or null
Dependent *qdl_ov_data_get_dependent(OvData *data);      // that holds the expression; null when it isn't from cells
// In place of the cells that it reads, the graph's data has from now on what they show.
void qdl_ov_data_keep_values(const OvgGraph *graph, OvData *data);

// Keeps all data of a chart attached to a sheet, also what the chart gets later, until this record ends.
class AttachedGraph {
public:
    AttachedGraph(OvgGraph *graph, Sheet *sheet);
    ~AttachedGraph();
    AttachedGraph(const AttachedGraph &) = delete;

private:
    const Ref<OvgGraph> graph;
    Connection add_data, remove_data;
};

G_BEGIN_DECLS
// Files name these classes.
GType qdl_ov_data_scalar_get_type();
GType qdl_ov_data_vector_get_type();
GType qdl_ov_data_matrix_get_type();
G_END_DECLS
