/*
 * Starts and stops the library and registers the two abstract base types for documents. Fonts, the
 * number checks and libgsf are up before the chart hooks are called; at shutdown the chart themes
 * go before the fonts, and the plugin services go last.
 */
#include "office/office.h"

#include "office/font.h"
#include "office/maths.h"

#include <gsf/gsf.h>

OvChartEngine ov_chart_engine;

static void call(void (*step)())
{
    if (step)
        step();
}

void libovessa_init()
{
    ov_font_init();
    ov_math_init();
    gsf_init();
    call(ov_chart_engine.plugin_services_init);
    call(ov_chart_engine.register_classes);
    call(ov_chart_engine.themes_init);
}

void libovessa_shutdown()
{
    call(ov_chart_engine.themes_shutdown);
    ov_font_shutdown();
    call(ov_chart_engine.plugin_services_shutdown);
}

const char *const *ov_locale_languages()
{
    return g_get_language_names();
}

template <class Instance, class Class>
static GType base_type(const char *name)
{
    // Abstract, so GObject refuses to create an instance of the type itself; a derived type is
    // needed.
    return g_type_register_static_simple(G_TYPE_OBJECT, name, sizeof(Class), nullptr, sizeof(Instance), nullptr,
                                         G_TYPE_FLAG_ABSTRACT);
}

GType ov_doc_get_type()
{
    static const GType type = base_type<OvDoc, OvDocClass>("OvDoc");
    return type;
}

GType ov_doc_control_get_type()
{
    static const GType type = base_type<OvDocControl, OvDocControlClass>("OvDocControl");
    return type;
}
