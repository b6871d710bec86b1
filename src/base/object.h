// Object classes with C++ members.
//
// An instance is its parent's record followed by a struct of the class's own fields. The fields are constructed when
// an instance begins and destroyed when it ends, so no class writes an initialiser or frees a member by hand.
//
//     struct SheetViewFields { Sheet *sheet = nullptr; };
//     struct SheetView : GObject, SheetViewFields {};
//     struct SheetViewClass : GObjectClass {};

#pragma once

#include <glib-object.h>

#include <new>
#include <type_traits>

// The class above an instance's own. What replaces one of its operations may call it:
//     object_parent_class<GridCanvas, GtkWidgetClass>()->destroy(widget);
template <class Instance>
inline void *object_parent_record;

template <class Instance, class ParentClass>
ParentClass *object_parent_class()
{
    return static_cast<ParentClass *>(object_parent_record<Instance>);
}

// Registers the class `name`. `fill` sets its virtual operations and makes its signals; it may be null. `end` runs when
// the last reference is gone, before the fields are destroyed: for the steps that must happen in a fixed order.
template <class Instance, class Fields, class Class>
GType object_class_register(const char *name, GType parent, void (*fill)(Class *), void (*end)(Instance *) = nullptr,
                            GTypeFlags flags = GTypeFlags(0))
{
    static_assert(!std::is_polymorphic_v<Fields>, "the parent's record must stay first");
    static void (*ending)(Instance *);
    ending = end;

    GTypeInfo info = {};
    info.class_size = sizeof(Class);
    info.instance_size = sizeof(Instance);
    info.class_data = reinterpret_cast<const void *>(fill);
    info.instance_init = [](GTypeInstance *instance, void *) {
        new (static_cast<Fields *>(reinterpret_cast<Instance *>(instance))) Fields;
    };
    info.class_init = [](void *record, void *data) {
        auto *klass = static_cast<Class *>(record);
        object_parent_record<Instance> = g_type_class_peek_parent(klass);
        G_OBJECT_CLASS(klass)->finalize = [](GObject *object) {
            auto *instance = reinterpret_cast<Instance *>(object);
            if (ending)
                ending(instance);
            static_cast<Fields *>(instance)->~Fields();
            object_parent_class<Instance, GObjectClass>()->finalize(object);
        };
        if (data)
            reinterpret_cast<void (*)(Class *)>(data)(klass);
    };
    return g_type_register_static(parent, name, &info, flags);
}

// The same for a class that adds no fields to its parent's.
template <class Instance, class Class>
GType object_class_derive(const char *name, GType parent, void (*fill)(Class *), GTypeFlags flags = GTypeFlags(0))
{
    GTypeInfo info = {};
    info.class_size = sizeof(Class);
    info.instance_size = sizeof(Instance);
    info.class_data = reinterpret_cast<const void *>(fill);
    info.class_init = [](void *record, void *data) {
        if (data)
            reinterpret_cast<void (*)(Class *)>(data)(static_cast<Class *>(record));
    };
    return g_type_register_static(parent, name, &info, flags);
}

// Gives a class an interface; `fill` sets the operations of the interface's record.
template <class Interface>
void object_class_implement(GType type, GType interface, void (*fill)(Interface *))
{
    GInterfaceInfo info = {};
    info.interface_data = reinterpret_cast<void *>(fill);
    info.interface_init = [](void *record, void *data) {
        reinterpret_cast<void (*)(Interface *)>(data)(static_cast<Interface *>(record));
    };
    g_type_add_interface_static(type, interface, &info);
}

// Whether an object, which may be null, is of a class or implements an interface.
inline bool object_is_a(const void *object, GType type)
{
    return object && g_type_check_instance_is_a(static_cast<GTypeInstance *>(const_cast<void *>(object)), type);
}

// The class record of an instance, where its virtual operations stand.
template <class Class>
Class *object_class(const void *object)
{
    return reinterpret_cast<Class *>(static_cast<const GTypeInstance *>(object)->g_class);
}
