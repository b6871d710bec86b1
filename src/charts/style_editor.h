// The widgets that edit a style. They work on a copy and hand the whole style to its object after each change.

#pragma once

#include "charts/styled_object.h"

typedef struct _GtkWindow GtkWindow;

G_BEGIN_DECLS

// Edits `style`; `default_style` is what "automatic" means. Each change goes to the "style" property of `object`, which may
// be null, and may end before the editor. With a notebook the pages go in front of its others, and it is the result;
// otherwise that is a widget. Null when the layout is missing.
GtkWidget *ovg_style_editor(OvgStyle *style, OvgStyle *default_style, QdlCmdContext *cc, GtkWidget *optional_notebook,
                            GObject *object);
GtkWidget *ovg_styled_object_editor(OvgStyledObject *obj, QdlCmdContext *cc, GtkWidget *optional_notebook);
// Opens a notebook on the page where a person was last, and remembers where they go.
void ovg_style_handle_notebook(GtkWidget *notebook, unsigned *page);

G_END_DECLS

// How an image is chosen: the URI of a file; none when the person thought better of it. `initial_uri`: the one in use, or
// null. The windows' floor fills it in.
extern std::optional<std::string> (*style_image_chooser)(GtkWindow *parent, const char *initial_uri);
