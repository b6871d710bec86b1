#include "charts/theme.h"

namespace
{
struct OvgThemeFields {
    std::string name;
};
} // namespace

struct OvgTheme : GObject, OvgThemeFields {};

namespace
{
struct OvgThemeClass : GObjectClass {};
} // namespace

static Ref<OvgTheme> default_theme;

GType ovg_theme_get_type()
{
    static const GType type =
        object_class_register<OvgTheme, OvgThemeFields, OvgThemeClass>("OvgTheme", G_TYPE_OBJECT, nullptr);
    return type;
}

OvgTheme *ovg_theme_create(const char *name)
{
    auto *theme = static_cast<OvgTheme *>(g_object_new(ovg_theme_get_type(), nullptr));
    theme->name = name;
    return theme;
}

OvgTheme *ovg_theme_lookup(const char *)
{
    return default_theme.get();
}

const char *ovg_theme_get_name(const OvgTheme *theme)
{
    g_return_val_if_fail(IS_OVG_THEME(theme), "");
    return theme->name.c_str();
}

void ovg_theme_fillin_style(OvgTheme *, OvgStyle *, const OvgObject *, int, bool) {}

void ovg_themes_init()
{
    default_theme = Ref(ovg_theme_create("Default"));
}

void ovg_themes_shutdown()
{
    default_theme = {};
}
