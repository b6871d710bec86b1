/*
 * Stores the data of an object's numbered dimensions and keeps the graph's register in step with
 * it. A change from outside goes through ovg_dataset_set_dim, which stores the data by the
 * internal function and then runs the class's hooks; ending an object or moving it into or out of
 * a graph stores without set_dim hooks. A live `changed` connection in an element also marks its
 * data as registered, so connection and registration have to begin and end together. The last part
 * passes requests on to the window's allocator, where a missing window is an ordinary case for
 * editing and finishing.
 */
#include "charts/dataset.h"

#include "charts/graph.h"
#include "charts/plot.h"

GType ovg_dataset_get_type()
{
    static const GType type = [] {
        const GType made = g_type_register_static_simple(G_TYPE_INTERFACE, "OvgDataset", sizeof(OvgDatasetIface),
                                                         nullptr, 0, nullptr, GTypeFlags(0));
        // Only an OvgObject may implement the interface; object_of relies on this for its cast.
        g_type_interface_add_prerequisite(made, ovg_object_get_type());
        return made;
    }();
    return type;
}

template <class Iface>
static const Iface *operations(const void *object, GType interface)
{
    // The table comes from the object's actual class. It is null for a class without the
    // interface, so the public functions check the type before they use it.
    return static_cast<const Iface *>(g_type_interface_peek(object_class<GTypeClass>(object), interface));
}

static const OvgDatasetIface *operations(const OvgDataset *set)
{
    return operations<OvgDatasetIface>(set, ovg_dataset_get_type());
}

static OvgObject *object_of(const OvgDataset *set)
{
    return reinterpret_cast<OvgObject *>(const_cast<OvgDataset *>(set));
}

void ovg_dataset_dims(const OvgDataset *set, int *first, int *last)
{
    g_return_if_fail(IS_OVG_DATASET(set));
    g_return_if_fail(first && last);
    operations(set)->dims(set, first, last);
}

OvgDatasetElement *ovg_dataset_get_elem(const OvgDataset *set, int dim_i)
{
    g_return_val_if_fail(IS_OVG_DATASET(set), nullptr);
    return operations(set)->get_elem(set, dim_i);
}

OvData *ovg_dataset_get_dim(const OvgDataset *set, int dim_i)
{
    // A dimension that doesn't exist is reported as a mistake, while an existing one without data
    // quietly gives null.
    const OvgDatasetElement *elem = ovg_dataset_get_elem(set, dim_i);
    g_return_val_if_fail(elem != nullptr, nullptr);
    return elem->data.get();
}

static void dim_changed(OvgDataset *set, int dim_i)
{
    if (operations(set)->dim_changed)
        operations(set)->dim_changed(set, dim_i);
}

void ovg_dataset_set_dim(OvgDataset *set, int dim_i, OvData *data)
{
    // Takes over the caller's reference before any check, so each early return gives it back. It
    // also keeps `data` alive for the hook below, even if the graph answers with an equal object
    // and the element holds that one instead.
    const Ref held(data);
    g_return_if_fail(IS_OVG_DATASET(set));
    g_return_if_fail(!data || IS_OV_DATA(data));
    const OvgDatasetElement *elem = ovg_dataset_get_elem(set, dim_i);
    g_return_if_fail(elem != nullptr);
    if (elem->data == held)
        return;
    // The order matters: the hooks run when the element already holds its new data, first set_dim,
    // then dim_changed.
    ovg_dataset_set_dim_internal(set, dim_i, data, ovg_object_get_graph(object_of(set)));
    if (operations(set)->set_dim)
        operations(set)->set_dim(set, dim_i, data);
    dim_changed(set, dim_i);
}

void ovg_dataset_set_dim_internal(OvgDataset *set, int dim_i, OvData *data, OvgGraph *graph)
{
    OvgDatasetElement *elem = ovg_dataset_get_elem(set, dim_i);
    g_return_if_fail(elem != nullptr);
    if (elem->data.get() == data)
        return;
    // The signal handler gets nothing but the element, and finds its object and dimension through
    // these two.
    elem->set = set;
    elem->dim_i = dim_i;
    if (graph) {
        // The new data is registered before the old is given up, so data that both have in common
        // doesn't drop out of the register in between. The graph may return another, equal object.
        Ref<OvData> registered(ovg_graph_ref_data(graph, data));
        // Only registered data is watched. An element that wasn't in a graph just gives its own reference back.
        const bool was_registered = bool(elem->changed);
        elem->changed.disconnect();
        // From here on `registered` holds the old data and releases the element's reference at the
        // end of the block. The graph is therefore handed an additional reference.
        std::swap(elem->data, registered);
        if (registered && was_registered)
            ovg_graph_unref_data(graph, static_cast<OvData *>(g_object_ref(registered.get())));
        if (elem->data)
            elem->changed = Connection(
                elem->data.get(), "changed",
                G_CALLBACK(+[](OvData *, OvgDatasetElement *elem) { dim_changed(elem->set, elem->dim_i); }), elem);
    } else {
        elem->changed.disconnect();
        elem->data = Ref<OvData>::share(data);
    }
    OvgObject *obj = object_of(set);
    // An object that stores data in the course of its own update doesn't ask for another one.
    if (!obj->being_updated)
        ovg_object_request_update(obj);
}

void ovg_dataset_finalize(OvgDataset *set)
{
    g_return_if_fail(IS_OVG_DATASET(set));
    int first, last;
    ovg_dataset_dims(set, &first, &last);
    // `last` is included: dimensions -1 to 2 are four rounds. Storing null cuts the connection
    // and, in a graph, gives up the registration, so no signal can reach the element afterwards.
    for (int dim = first; dim <= last; ++dim)
        ovg_dataset_set_dim_internal(set, dim, nullptr, ovg_object_get_graph(object_of(set)));
}

void ovg_dataset_parent_changed(OvgDataset *set, bool was_set)
{
    g_return_if_fail(IS_OVG_DATASET(set));
    OvgGraph *graph = ovg_object_get_graph(object_of(set));
    // On leaving, this must be called while the graph can still be reached; otherwise the data
    // would stay registered there.
    if (!graph)
        return;
    int first, last;
    ovg_dataset_dims(set, &first, &last);
    for (int dim = first; dim <= last; ++dim) {
        OvgDatasetElement *elem = ovg_dataset_get_elem(set, dim);
        const Ref<OvData> data = elem->data;
        // On entering, data that is already connected is already registered, and a second
        // registration would have no matching release.
        if (!data || (was_set && elem->changed))
            continue;
        if (was_set) { // from its own keeping into the graph's
            // The element is emptied first because the internal function returns at once when it
            // finds the same pointer. The local reference keeps the data alive meanwhile.
            elem->data = {};
            ovg_dataset_set_dim_internal(set, dim, data.get(), graph);
        } else {
            ovg_dataset_set_dim_internal(set, dim, nullptr, graph);
            // Put back directly, without graph or connection, so that the object keeps its data
            // outside and can register it again later.
            elem->data = data;
        }
    }
    if (was_set)
        ovg_object_request_update(object_of(set));
}

// ---- The window's part

GType ovg_data_allocator_get_type()
{
    static const GType type = g_type_register_static_simple(
        G_TYPE_INTERFACE, "OvgDataAllocator", sizeof(OvgDataAllocatorIface), nullptr, 0, nullptr, GTypeFlags(0));
    return type;
}

static const OvgDataAllocatorIface *operations(const OvgDataAllocator *dalloc)
{
    return operations<OvgDataAllocatorIface>(dalloc, ovg_data_allocator_get_type());
}

void ovg_data_allocator_allocate(OvgDataAllocator *dalloc, OvgPlot *plot)
{
    g_return_if_fail(IS_OVG_DATA_ALLOCATOR(dalloc));
    if (operations(dalloc)->allocate)
        operations(dalloc)->allocate(dalloc, plot);
}

GtkWidget *ovg_data_allocator_editor(OvgDataAllocator *dalloc, OvgDataset *set, int dim_i, OvgDataKind kind)
{
    if (!dalloc) // a chart may be edited without a window that has data
        return nullptr;
    g_return_val_if_fail(IS_OVG_DATA_ALLOCATOR(dalloc), nullptr);
    return operations(dalloc)->editor ? operations(dalloc)->editor(dalloc, set, dim_i, kind) : nullptr;
}

bool ovg_data_allocator_finish(OvgDataAllocator *dalloc, GtkWidget *page)
{
    if (!dalloc)
        return true;
    g_return_val_if_fail(IS_OVG_DATA_ALLOCATOR(dalloc), true);
    // A window without a `finish` operation has nothing that could fail to be read, so it counts
    // as success.
    return !operations(dalloc)->finish || operations(dalloc)->finish(dalloc, page);
}
