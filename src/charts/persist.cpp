#include "charts/persist.h"

GType ovg_persist_get_type()
{
    static const GType type = g_type_register_static_simple(G_TYPE_INTERFACE, "OvgPersist", sizeof(OvgPersistIface),
                                                            nullptr, 0, nullptr, GTypeFlags(0));
    return type;
}
