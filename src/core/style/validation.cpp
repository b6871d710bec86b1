#include "core/style/validation.h"

Validation *validation_ref(Validation *v)
{
    g_return_val_if_fail(v != nullptr, nullptr);
    ++v->ref_count;
    return v;
}

void validation_unref(Validation *v)
{
    g_return_if_fail(v != nullptr);
    if (--v->ref_count == 0)
        delete v;
}
