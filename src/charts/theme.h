// How chart objects look until a person changes them: a style for each kind of object, by its class or its role, and
// colours and markers for one series after the other.

#pragma once

#include "charts/object.h"
#include "charts/style.h"

using OvgPaletteHook = void (*)(OvgStyle *style, unsigned index);

G_BEGIN_DECLS

GType ovg_theme_get_type();
inline bool IS_OVG_THEME(const void *object)
{
    return object_is_a(object, ovg_theme_get_type());
}

OvgTheme *ovg_theme_create(const char *name); // the caller owns it
// The theme takes over the style. Class, role and hook may be null.
void ovg_theme_add_element(OvgTheme *theme, OvgStyle *style, OvgPaletteHook hook, const char *class_name,
                           const char *role_id);
void ovg_theme_register(OvgTheme *theme, bool is_default); // takes over the reference
void ovg_theme_register_file(const char *name, const char *file);
OvgTheme *ovg_theme_lookup(const char *name); // borrowed; null: the default one
const char *ovg_theme_get_name(const OvgTheme *theme);

// Fills in a style for an object: all of it, or only what is automatic. `index`: which series or point; negative: neither.
// A null theme means the default one.
void ovg_theme_fillin_style(OvgTheme *theme, OvgStyle *style, const OvgObject *obj, int index, bool complete_overwrite);

void ovg_themes_init();
void ovg_themes_shutdown();

G_END_DECLS
