#include "core/prefs/prefs_store.h"

#include <gio/gio.h>

void ov_conf_sync()
{
    g_settings_sync();
}
