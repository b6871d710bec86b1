// Chart objects that hold data, in numbered dimensions: labels, axes, series. And where a window helps to choose data.
//
// While the object is in a graph, its data is registered there: equal data of several objects is then one object, and its
// "changed" reaches all of them. Outside a graph the object just keeps it.

#pragma once

#include "charts/data.h"
#include "charts/object.h"

struct OvgDataset; // any OvgObject that implements the interface
struct OvgPlot;

// One dimension, in the record of its object. It doesn't move as long as it holds data.
struct OvgDatasetElement {
    Ref<OvData> data;
    OvgDataset *set = nullptr;
    int dim_i = 0;
    Connection changed; // while the object is in a graph
};

struct OvgDatasetIface : GTypeInterface {
    OvgDatasetElement *(*get_elem)(const OvgDataset *set, int dim_i);
    void (*set_dim)(OvgDataset *set, int dim_i, OvData *data);  // after other data was stored; may be null
    void (*dims)(const OvgDataset *set, int *first, int *last); // may begin below 0
    void (*dim_changed)(OvgDataset *set, int dim_i);            // other data was stored, or it changed; may be null
};

G_BEGIN_DECLS

GType ovg_dataset_get_type();
inline bool IS_OVG_DATASET(const void *object)
{
    return object_is_a(object, ovg_dataset_get_type());
}
inline OvgDataset *OVG_DATASET(void *object)
{
    return static_cast<OvgDataset *>(object);
}
inline const OvgDataset *OVG_DATASET_CONST(const void *object)
{
    return static_cast<const OvgDataset *>(object);
}

void ovg_dataset_dims(const OvgDataset *set, int *first, int *last);
OvgDatasetElement *ovg_dataset_get_elem(const OvgDataset *set, int dim_i); // or null
OvData *ovg_dataset_get_dim(const OvgDataset *set, int dim_i);             // borrowed, or null
void ovg_dataset_set_dim(OvgDataset *set, int dim_i, OvData *data);        // takes over the reference; null: none
// For the classes themselves.
void ovg_dataset_set_dim_internal(OvgDataset *set, int dim_i, OvData *data, OvgGraph *graph); // without their hooks
void ovg_dataset_finalize(OvgDataset *set); // in their ending functions
void ovg_dataset_parent_changed(OvgDataset *set, bool was_set);

G_END_DECLS

// ---- The window in which a chart is made implements this

enum OvgDataKind { OVG_DATA_KIND_SCALAR, OVG_DATA_KIND_VECTOR, OVG_DATA_KIND_MATRIX };

struct OvgDataAllocator; // any object that implements the interface
struct OvgDataAllocatorIface : GTypeInterface {
    void (*allocate)(OvgDataAllocator *dalloc, OvgPlot *plot); // fills it with series from the selection
    GtkWidget *(*editor)(OvgDataAllocator *dalloc, OvgDataset *set, int dim_i, OvgDataKind kind);
    bool (*finish)(OvgDataAllocator *dalloc, GtkWidget *page); // may be null
};

G_BEGIN_DECLS

GType ovg_data_allocator_get_type();
inline bool IS_OVG_DATA_ALLOCATOR(const void *object)
{
    return object_is_a(object, ovg_data_allocator_get_type());
}
inline OvgDataAllocator *OVG_DATA_ALLOCATOR(void *object)
{
    return static_cast<OvgDataAllocator *>(object);
}
void ovg_data_allocator_allocate(OvgDataAllocator *dalloc, OvgPlot *plot);
GtkWidget *ovg_data_allocator_editor(OvgDataAllocator *dalloc, OvgDataset *set, int dim_i, OvgDataKind kind); // or null
// What is typed in the editors on a page counts now. False when one of them can't be read: it says why.
bool ovg_data_allocator_finish(OvgDataAllocator *dalloc, GtkWidget *page);

G_END_DECLS
