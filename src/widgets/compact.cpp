#include "widgets/compact.h"

#include "core/base/own.h"

#include <map>
#include <string>

void widget_add_css(GtkWidget *widget, const char *rules)
{
    static std::map<std::string, Ref<GtkCssProvider>> providers;
    Ref<GtkCssProvider> &provider = providers[rules];
    if (!provider) {
        provider = Ref(gtk_css_provider_new());
        gtk_css_provider_load_from_data(provider.get(), rules, -1, nullptr);
    }
    gtk_style_context_add_provider(gtk_widget_get_style_context(widget), GTK_STYLE_PROVIDER(provider.get()),
                                   GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
}
