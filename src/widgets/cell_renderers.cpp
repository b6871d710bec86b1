/*
 * Three cell renderers for GTK lists: text that keeps its own colours in selected rows, formulas
 * typed in an expression entry, and a toggle drawn as a picture. Each replaces a few functions of
 * a GTK class and leaves the rest to its parent. The formula renderer derives from the text one
 * and remembers its entry from start_editing() until the typing is done, when it emits "edited"
 * unless that was cancelled. In both, typing survives a switch to another window.
 */
#include "widgets/cell_renderers.h"

#include "base/property.h"

#include <algorithm>

static GtkCellRendererClass *class_of(GType type)
{
    // Peeking adds no reference; the parent's class exists as long as a renderer derived from it
    // does.
    return GTK_CELL_RENDERER_CLASS(g_type_class_peek(type));
}

// ---- Text

// Black or white: what can be read on a cell's own background, in every theme.
static GdkRGBA readable_on(GtkCellRenderer *cell)
{
    GdkRGBA *background;
    g_object_get(cell, "background-rgba", &background, nullptr);
    // The weights add up to 1, with green counting most: yellow gives 0.89 and so black ink, pure
    // blue 0.11 and white.
    const double light = 0.3 * background->red + 0.59 * background->green + 0.11 * background->blue;
    gdk_rgba_free(background);
    const double ink = light > 0.5 ? 0 : 1;
    return {ink, ink, ink, 1};
}

// Adds a frame and the colours around the parent's render. The frame is stroked before the clip is
// set, so the padding kept free in a coloured cell doesn't cut it.
static void render_text(GtkCellRenderer *cell, cairo_t *cr, GtkWidget *widget, const GdkRectangle *background_area,
                        const GdkRectangle *cell_area, GtkCellRendererState flags)
{
    gboolean has_background, has_foreground, editable;
    int padding;
    g_object_get(cell, "background-set", &has_background, "foreground-set", &has_foreground, "editable", &editable,
                 nullptr);
    gtk_cell_renderer_get_padding(cell, nullptr, &padding);
    GtkStyleContext *style = gtk_widget_get_style_context(widget);

    cairo_save(cr);
    if (editable) {
        GdkRGBA frame;
        gtk_style_context_get_color(style, gtk_style_context_get_state(style), &frame);
        frame.alpha *= 0.25;
        gdk_cairo_set_source_rgba(cr, &frame);
        cairo_set_line_width(cr, 1);
        cairo_rectangle(cr, background_area->x + 0.5, background_area->y + 0.5, background_area->width - 1,
                        background_area->height - 1);
        cairo_stroke(cr);
    }
    if (has_background) {
        // A cell's own colours are seen also in a selected row. They leave the padding free, so that those of two rows
        // don't touch.
        cairo_rectangle(cr, background_area->x, background_area->y + padding, background_area->width,
                        background_area->height - 2 * padding);
        cairo_clip(cr);
        flags = GtkCellRendererState(flags & ~GTK_CELL_RENDERER_SELECTED);
        if (!has_foreground) {
            const GdkRGBA ink = readable_on(cell);
            g_object_set(cell, "foreground-rgba", &ink, nullptr);
        }
    }
    class_of(GTK_TYPE_CELL_RENDERER_TEXT)->render(cell, cr, widget, background_area, cell_area, flags);
    // Setting foreground-rgba has switched foreground-set on as well. One renderer draws many
    // rows, so ink left on would pass for the next row's own colour.
    if (has_background && !has_foreground)
        g_object_set(cell, "foreground-set", false, nullptr);
    cairo_restore(cr);
}

// Whether only another window became active, perhaps to pick a range: that isn't the end of what is being typed.
static bool keeps_focus(GtkWidget *field)
{
    GtkWidget *dialog = gtk_widget_get_toplevel(field);
    return GTK_IS_WINDOW(dialog) && gtk_window_get_focus(GTK_WINDOW(dialog)) == field;
}

// When just the window loses the focus, returning true stops the emission before the parent's
// handler that would end the typing. That also skips the field's class handler, so it is called by
// hand first.
static gboolean text_left(GtkWidget *field, GdkEvent *event, void *)
{
    if (!keeps_focus(field))
        return false;
    GTK_WIDGET_GET_CLASS(field)->focus_out_event(field, &event->focus_change);
    return true;
}

static GtkCellEditable *start_typing(GtkCellRenderer *cell, GdkEvent *event, GtkWidget *widget, const char *path,
                                     const GdkRectangle *background_area, const GdkRectangle *cell_area,
                                     GtkCellRendererState flags)
{
    GtkCellEditable *field = class_of(GTK_TYPE_CELL_RENDERER_TEXT)
                                 ->start_editing(cell, event, widget, path, background_area, cell_area, flags);
    if (field)
        g_signal_connect(field, "focus-out-event", G_CALLBACK(text_left), nullptr);
    return field;
}

GType quadrel_cell_renderer_text_get_type()
{
    static const GType type = [] {
        GTypeInfo info = {};
        info.class_size = sizeof(QuadrelCellRendererTextClass);
        info.instance_size = sizeof(QuadrelCellRendererText);
        info.class_init = [](void *klass, void *) {
            GTK_CELL_RENDERER_CLASS(klass)->render = render_text;
            GTK_CELL_RENDERER_CLASS(klass)->start_editing = start_typing;
        };
        return g_type_register_static(GTK_TYPE_CELL_RENDERER_TEXT, "QuadrelCellRendererText", &info, GTypeFlags(0));
    }();
    return type;
}

GtkCellRenderer *quadrel_cell_renderer_text_new()
{
    return GTK_CELL_RENDERER(g_object_new(quadrel_cell_renderer_text_get_type(), nullptr));
}

// ---- Formulas

static const char path_key[] = "quadrel-cell-renderer-expr-entry-path";

static QuadrelCellRendererExprEntry *expr_entry_renderer_of(GtkCellRenderer *cell)
{
    return static_cast<QuadrelCellRendererExprEntry *>(reinterpret_cast<GtkCellRendererText *>(cell));
}

// Ends the typing once, however often it is called: the entry is forgotten first, so that a call
// caused by the next steps returns at the top. The new text goes out by "edited", with the path
// stored at the start; a cancelled entry stays silent.
void quadrel_cell_renderer_expr_entry_editing_done(QdlExprEntry *entry, QuadrelCellRendererExprEntry *renderer)
{
    if (renderer->entry.get() != entry)
        return; // that was the end already
    renderer->entry = nullptr;
    if (renderer->wbcg)
        expr_entry_window.wbcg_set_entry(renderer->wbcg.get(), nullptr);
    if (!qdl_expr_entry_editing_canceled(entry))
        g_signal_emit_by_name(renderer, "edited", g_object_get_data(G_OBJECT(entry), path_key),
                              qdl_expr_entry_get_text(entry));
}

// The list drops its editor without a word when its cursor goes to another row.
static gboolean focus_left(GtkWidget *field, GdkEvent *, QdlExprEntry *entry)
{
    if (keeps_focus(field))
        return false;
    // Holds the entry through both calls, as the first may lead others to drop their references.
    // The text is delivered before the list removes the editor.
    const auto kept = Ref<QdlExprEntry>::share(entry);
    gtk_cell_editable_editing_done(GTK_CELL_EDITABLE(entry));
    gtk_cell_editable_remove_widget(GTK_CELL_EDITABLE(entry));
    return false;
}

// Returns null, and so starts nothing, for a cell that isn't editable or a renderer without a
// wbcg.
static GtkCellEditable *start_editing(GtkCellRenderer *cell, GdkEvent *, GtkWidget *, const char *path,
                                      const GdkRectangle *, const GdkRectangle *, GtkCellRendererState)
{
    QuadrelCellRendererExprEntry *renderer = expr_entry_renderer_of(cell);
    gboolean editable;
    char *text;
    g_object_get(cell, "editable", &editable, "text", &text, nullptr);
    const OwnedText owned(text);
    if (!editable || !renderer->wbcg)
        return nullptr;

    GtkWidget *widget = qdl_expr_entry_new(renderer->wbcg.get(), false);
    QdlExprEntry *entry = QDL_EXPR_ENTRY(widget);
    renderer->entry = entry;
    // What goes into a formula needs no sheet where the formula stands. Elsewhere nobody knows what it would mean.
    if (entry->scg && entry->scg->sheet == renderer->wbcg->editing_sheet)
        qdl_expr_entry_set_flags(entry, QDL_EE_SHEET_OPTIONAL, QDL_EE_SHEET_OPTIONAL);
    GtkEntry *field = qdl_expr_entry_get_entry(entry);
    gtk_entry_set_has_frame(field, false);
    gtk_entry_set_text(field, text ? text : "");
    gtk_editable_select_region(GTK_EDITABLE(field), 0, -1);
    // The path is copied, since the caller's string need not outlive this call; the copy is freed
    // with the entry.
    g_object_set_data_full(G_OBJECT(entry), path_key, g_strdup(path), g_free);
    // Tied to the renderer too, so the handler isn't called once the renderer is gone.
    g_signal_connect_object(entry, "editing-done", G_CALLBACK(quadrel_cell_renderer_expr_entry_editing_done), renderer,
                            GConnectFlags(0));
    // The focus is lost by the inner field, while the end of typing is announced by the entry
    // around it.
    g_signal_connect(field, "focus-out-event", G_CALLBACK(focus_left), entry);
    gtk_widget_show(widget);
    expr_entry_window.wbcg_set_entry(renderer->wbcg.get(), entry);
    return GTK_CELL_EDITABLE(entry);
}

// The frame and colours of the text renderer are inherited; just the editor is replaced.
GType quadrel_cell_renderer_expr_entry_get_type()
{
    static const GType type = object_class_register<QuadrelCellRendererExprEntry, QuadrelCellRendererExprEntryFields,
                                                    QuadrelCellRendererExprEntryClass>(
        "QuadrelCellRendererExprEntry", quadrel_cell_renderer_text_get_type(),
        [](QuadrelCellRendererExprEntryClass *klass) {
            GTK_CELL_RENDERER_CLASS(klass)->start_editing = start_editing;
        });
    return type;
}

GtkCellRenderer *quadrel_cell_renderer_expr_entry_new(WorkbookControl *wbcg)
{
    auto *renderer = static_cast<QuadrelCellRendererExprEntry *>(
        static_cast<GtkCellRendererText *>(g_object_new(quadrel_cell_renderer_expr_entry_get_type(), nullptr)));
    // Until this is set, start_editing() refuses to start.
    renderer->wbcg = wbcg;
    return GTK_CELL_RENDERER(renderer);
}

// ---- Pictures

static QuadrelCellRendererToggle *toggle_of(GtkCellRenderer *cell)
{
    return static_cast<QuadrelCellRendererToggle *>(reinterpret_cast<GtkCellRendererToggle *>(cell));
}

// A picture of 16 by 16 with a padding of 2 takes 20 by 20; without a picture the padding alone
// counts.
static GtkRequisition toggle_size(GtkCellRenderer *cell)
{
    const GdkPixbuf *picture = toggle_of(cell)->pixbuf.get();
    int xpad, ypad;
    gtk_cell_renderer_get_padding(cell, &xpad, &ypad);
    return {(picture ? gdk_pixbuf_get_width(picture) : 0) + 2 * xpad,
            (picture ? gdk_pixbuf_get_height(picture) : 0) + 2 * ypad};
}

static void toggle_get_size(GtkCellRenderer *cell, GtkWidget *, const GdkRectangle *cell_area, int *x_offset,
                            int *y_offset, int *width, int *height)
{
    const GtkRequisition size = toggle_size(cell);
    GdkPoint offset = {0, 0};
    if (cell_area && toggle_of(cell)->pixbuf) {
        int xpad, ypad;
        float xalign, yalign;
        gtk_cell_renderer_get_padding(cell, &xpad, &ypad);
        gtk_cell_renderer_get_alignment(cell, &xalign, &yalign);
        // When the cell is smaller than the picture needs, the offset falls back to the padding,
        // and render_toggle() cuts off what is too much.
        offset.x = std::max(int(xalign * float(cell_area->width - size.width - 2 * xpad)), 0) + xpad;
        offset.y = std::max(int(yalign * float(cell_area->height - size.height - 2 * ypad)), 0) + ypad;
    }
    // A caller may pass null for what it doesn't want, as render_toggle() does for the size.
    for (const auto &[result, value] :
         {std::pair{x_offset, offset.x}, {y_offset, offset.y}, {width, size.width}, {height, size.height}})
        if (result)
            *result = value;
}

// Takes the place of the parent's check mark, so the state of the toggle shows just in the picture
// that is set. Without a picture nothing is drawn.
static void render_toggle(GtkCellRenderer *cell, cairo_t *cr, GtkWidget *widget, const GdkRectangle *,
                          const GdkRectangle *cell_area, GtkCellRendererState)
{
    const GdkPixbuf *picture = toggle_of(cell)->pixbuf.get();
    if (!picture)
        return;
    GdkPoint offset;
    toggle_get_size(cell, widget, cell_area, &offset.x, &offset.y, nullptr, nullptr);
    cairo_save(cr);
    gdk_cairo_rectangle(cr, cell_area);
    cairo_clip(cr);
    gdk_cairo_set_source_pixbuf(cr, picture, cell_area->x + offset.x, cell_area->y + offset.y);
    cairo_paint(cr);
    cairo_restore(cr);
}

// Clicks are still handled by the parent, as its activate function is not replaced. Minimum and
// natural size are the same, both from toggle_size(), so layout and get_size agree.
static void fill_toggle(QuadrelCellRendererToggleClass *klass)
{
    GtkCellRendererClass *renderer = GTK_CELL_RENDERER_CLASS(klass);
    renderer->get_size = toggle_get_size;
    renderer->get_preferred_width = [](GtkCellRenderer *cell, GtkWidget *, int *minimum, int *natural) {
        for (int *result : {minimum, natural})
            if (result)
                *result = toggle_size(cell).width;
    };
    renderer->get_preferred_height = [](GtkCellRenderer *cell, GtkWidget *, int *minimum, int *natural) {
        for (int *result : {minimum, natural})
            if (result)
                *result = toggle_size(cell).height;
    };
    renderer->render = render_toggle;
    object_class_properties<QuadrelCellRendererToggle>(
        klass,
        {{property_object("pixbuf", GDK_TYPE_PIXBUF),
          [](QuadrelCellRendererToggle *toggle, const GValue *value) {
              // g_value_dup_object returns a reference of its own for the Ref to keep, or null,
              // which clears the picture.
              toggle->pixbuf = Ref(static_cast<GdkPixbuf *>(g_value_dup_object(value)));
          },
          [](QuadrelCellRendererToggle *toggle, GValue *value) { g_value_set_object(value, toggle->pixbuf.get()); }}});
}

GType quadrel_cell_renderer_toggle_get_type()
{
    static const GType type = object_class_register<QuadrelCellRendererToggle, QuadrelCellRendererToggleFields,
                                                    QuadrelCellRendererToggleClass>(
        "QuadrelCellRendererToggle", GTK_TYPE_CELL_RENDERER_TOGGLE, fill_toggle);
    return type;
}

GtkCellRenderer *quadrel_cell_renderer_toggle_new()
{
    return GTK_CELL_RENDERER(g_object_new(quadrel_cell_renderer_toggle_get_type(), nullptr));
}
