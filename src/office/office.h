// The start of the office library, and the bases of all documents.
//
// The core calls `libovessa_init` once, before there is a document, and `libovessa_shutdown` last but few.

#pragma once

#include <glib-object.h>

// The charts stand above this library but start with it. They enter their calls here before it starts; an empty slot
// does nothing.
struct OvChartEngine {
    void (*plugin_services_init)();
    void (*register_classes)();
    void (*themes_init)();
    void (*themes_shutdown)();
    void (*plugin_services_shutdown)();
};
extern OvChartEngine ov_chart_engine;

void libovessa_init();
void libovessa_shutdown();

// The languages in which a person wants to read messages, best first. The list is GLib's and ends with a null.
const char *const *ov_locale_languages();

// What a document is, and what shows one. Both are there to be derived from.
struct OvDoc : GObject {};
struct OvDocClass : GObjectClass {};
GType ov_doc_get_type();

struct OvDocControl : GObject {};
struct OvDocControlClass : GObjectClass {};
GType ov_doc_control_get_type();
