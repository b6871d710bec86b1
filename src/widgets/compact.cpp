#include "widgets/compact.h"

#include "base/own.h"

#include <map>
#include <string>

// The rules for widgets of one class alone.
static std::string rules_for_class(const char *rules, const std::string &name)
{
    std::string all;
    bool in_block = false;
    for (const char *p = rules; *p; ++p) {
        if (!in_block && (*p == ',' || *p == '{'))
            all.insert(all.find_last_not_of(' ') + 1, "." + name);
        in_block = *p == '{' || (in_block && *p != '}');
        all += *p;
    }
    return all;
}

// One style for the whole screen serves all widgets of the same rules. If each had a style of its own, every new one would take
// longer than the one before it.
void widget_add_css(GtkWidget *widget, const char *rules)
{
    static std::map<std::string, std::string> classes;
    std::string &name = classes[rules];
    if (name.empty()) {
        name = "compact-" + std::to_string(classes.size());
        const Ref provider(gtk_css_provider_new());
        gtk_css_provider_load_from_data(provider.get(), rules_for_class(rules, name).c_str(), -1, nullptr);
        gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(provider.get()),
                                                  GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    }
    gtk_style_context_add_class(gtk_widget_get_style_context(widget), name.c_str());
}
