/*
 * Has the swatches of one kind drawn for the given colours at the screen's scale, and puts them
 * into a new pixmap combo with as many columns as their list asks for.
 */
#include "widgets/selectors.h"

#include "widgets/pixmap_combo.h"

// The pictures are as fine as the screen.
static int screen_scale()
{
    // The first monitor decides, whichever one the combo will be shown on.
    return gdk_monitor_get_scale_factor(gdk_display_get_monitor(gdk_display_get_default(), 0));
}

static GtkWidget *selector(const OvSwatchList &list)
{
    GtkWidget *combo = ov_combo_pixmaps_new(list.columns);
    // The list is a temporary of the caller and lets go of its pictures when it ends. The
    // reference taken here keeps a picture alive beyond that.
    for (const OvSwatch &swatch : list.swatches)
        ov_combo_pixmaps_add_element(reinterpret_cast<OvComboPixmaps *>(combo),
                                     GDK_PIXBUF(g_object_ref(swatch.picture.get())), swatch.id,
                                     swatch.tooltip ? swatch.tooltip->c_str() : nullptr, screen_scale());
    return combo;
}

GtkWidget *ov_pattern_selector(OvColor fore, OvColor back, OvPatternType automatic)
{
    return selector(ov_pattern_swatches(fore, back, automatic, screen_scale()));
}

GtkWidget *ov_gradient_selector(OvColor start, OvColor end)
{
    return selector(ov_gradient_swatches(start, end, screen_scale()));
}

GtkWidget *ov_line_dash_selector(OvLineDashType automatic)
{
    return selector(ov_line_dash_swatches(automatic, screen_scale()));
}

GtkWidget *ov_marker_selector(OvColor outline, OvColor fill, OvMarkerShape automatic)
{
    return selector(ov_marker_swatches(outline, fill, automatic, screen_scale()));
}
