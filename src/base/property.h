// The properties of an object class as a table: each line describes one and says what writing and reading it do.
//
//     using P = Property<Marker>;
//     object_class_properties<Marker>(klass, {
//         P::field<&MarkerFields::size>(property_double("size")),
//         {property_string("label"), [](Marker *marker, const GValue *value) { ... }, nullptr}, // can only be written
//     });

#pragma once

#include <glib-object.h>

#include <type_traits>
#include <vector>

// What a value holds, and the reverse. Fractions are always double values, whole numbers those of an int.
template <class T>
T property_value(const GValue *value)
{
    if constexpr (std::is_same_v<T, bool>)
        return g_value_get_boolean(value);
    else if constexpr (std::is_floating_point_v<T>)
        return g_value_get_double(value);
    else if constexpr (std::is_enum_v<T>)
        return T(g_value_get_enum(value));
    else if constexpr (std::is_unsigned_v<T>)
        return g_value_get_uint(value);
    else
        return g_value_get_int(value);
}

template <class T>
void property_value_set(GValue *value, T content)
{
    if constexpr (std::is_same_v<T, bool>)
        g_value_set_boolean(value, content);
    else if constexpr (std::is_floating_point_v<T>)
        g_value_set_double(value, content);
    else if constexpr (std::is_enum_v<T>)
        g_value_set_enum(value, content);
    else if constexpr (std::is_unsigned_v<T>)
        g_value_set_uint(value, content);
    else
        g_value_set_int(value, content);
}

template <class Instance>
struct Property {
    GParamSpec *spec;
    void (*write)(Instance *object, const GValue *value); // null: can't be written
    void (*read)(Instance *object, GValue *value);        // null: can't be read
    void (*written)(Instance *object) = nullptr;          // follows each write

    // A property that is just a field.
    template <auto member>
    static Property field(GParamSpec *spec)
    {
        using T = std::remove_reference_t<decltype(std::declval<Instance &>().*member)>;
        static_assert(std::is_floating_point_v<T> || (!std::is_pointer_v<T> && sizeof(T) <= sizeof(int)));
        return {spec, [](Instance *object, const GValue *value) { object->*member = property_value<T>(value); },
                [](Instance *object, GValue *value) { property_value_set<T>(value, object->*member); }};
    }
};

// Gives a class its properties; may be called several times. `written`, where given, follows each write to one of
// these.
template <class Instance>
void object_class_properties(void *klass, const std::vector<Property<Instance>> &table,
                             void (*written)(Instance *) = nullptr)
{
    static std::vector<Property<Instance>> properties; // by number, from 1

    auto *object_class = static_cast<GObjectClass *>(klass);
    object_class->set_property = [](GObject *object, guint id, const GValue *value, GParamSpec *) {
        const Property<Instance> &property = properties[id - 1];
        property.write(reinterpret_cast<Instance *>(object), value);
        if (property.written)
            property.written(reinterpret_cast<Instance *>(object));
    };
    object_class->get_property = [](GObject *object, guint id, GValue *value, GParamSpec *) {
        properties[id - 1].read(reinterpret_cast<Instance *>(object), value);
    };
    for (const Property<Instance> &property : table) {
        properties.push_back(property);
        properties.back().written = written;
        property.spec->flags = GParamFlags(property.spec->flags | (property.write ? G_PARAM_WRITABLE : 0) |
                                           (property.read ? G_PARAM_READABLE : 0));
        g_object_class_install_property(object_class, properties.size(), property.spec);
    }
}

// Descriptions; the table adds whether a property can be written and read.
inline GParamSpec *property_boolean(const char *name, bool initial = false)
{
    return g_param_spec_boolean(name, nullptr, nullptr, initial, GParamFlags(0));
}
inline GParamSpec *property_int(const char *name, int least = -G_MAXINT, int most = G_MAXINT, int initial = 0)
{
    return g_param_spec_int(name, nullptr, nullptr, least, most, initial, GParamFlags(0));
}
inline GParamSpec *property_uint(const char *name, unsigned initial = 0)
{
    return g_param_spec_uint(name, nullptr, nullptr, 0, G_MAXUINT, initial, GParamFlags(0));
}
inline GParamSpec *property_double(const char *name, double least = -G_MAXDOUBLE, double most = G_MAXDOUBLE,
                                   double initial = 0)
{
    return g_param_spec_double(name, nullptr, nullptr, least, most, initial, GParamFlags(0));
}
inline GParamSpec *property_string(const char *name)
{
    return g_param_spec_string(name, nullptr, nullptr, nullptr, GParamFlags(0));
}
inline GParamSpec *property_enum(const char *name, GType type, int initial)
{
    return g_param_spec_enum(name, nullptr, nullptr, type, initial, GParamFlags(0));
}
inline GParamSpec *property_boxed(const char *name, GType type)
{
    return g_param_spec_boxed(name, nullptr, nullptr, type, GParamFlags(0));
}
inline GParamSpec *property_object(const char *name, GType type)
{
    return g_param_spec_object(name, nullptr, nullptr, type, GParamFlags(0));
}
