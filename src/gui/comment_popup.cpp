/*
 * Shows one comment at a time per sheet control, in a borderless window near the pointer. The
 * state is in the control's `comment` record: the current comment, a one-second timer and the
 * pop-up. Selecting sets the comment and starts the timer; when that fires, or when display is
 * called first, the pop-up is built from the current comment. Unselecting clears all three.
 */
#include "gui/comment_popup.h"

#include "base/seen_text.h"
#include "core/sheet/comment.h"
#include "widgets/pop_up.h"
#include "widgets/tooltip.h"

#include <algorithm>

static GtkWidget *comment_popup_new(const QdlComment *cc, GtkWidget *grid)
{
    std::string markup;
    // Author and text are escaped before they join the markup, so a `<` or `&` in them shows as
    // typed and can't break the label.
    if (const char *author = cell_comment_author_get(cc))
        markup = OwnedText(g_markup_printf_escaped("<b>%s</b>\n", author)).get();
    if (const char *contents = cell_comment_text_get(cc))
        if (const std::string_view seen = text_that_can_be_seen(contents); !seen.empty())
            markup += OwnedText(g_markup_escape_text(seen.data(), gssize(seen.size()))).get();

    constexpr int MARGIN = 6;
    GtkWidget *popup = gtk_window_new(GTK_WINDOW_POPUP), *text = gtk_label_new(nullptr);
    gtk_window_set_type_hint(GTK_WINDOW(popup), GDK_WINDOW_TYPE_HINT_TOOLTIP);
    gtk_style_context_add_class(gtk_widget_get_style_context(popup), "quadrel-comment");
    gtk_label_set_markup(GTK_LABEL(text), markup.c_str());
    g_object_set(text, "margin", MARGIN, "xalign", 0.0, nullptr);
    gtk_container_add(GTK_CONTAINER(popup), text);
    // The label must be visible before the measuring below, because GTK counts a hidden child as
    // taking no room.
    gtk_widget_show(text);

    int width, text_width;
    gtk_widget_get_preferred_width(popup, nullptr, &width);
    gtk_widget_get_preferred_width(text, nullptr, &text_width);
    if (const int excess = width - monitor_of(grid).width; excess > 0) {
        // Lines break only where the screen ends. The label counts its room in letters of this width; told in pixels, it would be
        // as high as for lines of one letter.
        PangoContext *context = gtk_widget_get_pango_context(text);
        const Owned<PangoFontMetrics, pango_font_metrics_unref> metrics(pango_context_get_metrics(
            context, pango_context_get_font_description(context), pango_context_get_language(context)));
        // Pango measures in 1/1024 pixel. With a label of 2012 pixels, margins included, an excess
        // of 92 and letters of 8192 units, 1908 pixels remain, which is 238 letters. The lower
        // limits of 1 prevent a division by zero and a width without letters.
        const int letter = std::max(pango_font_metrics_get_approximate_char_width(metrics.get()),
                                    pango_font_metrics_get_approximate_digit_width(metrics.get())),
                  letters = std::max(1, (text_width - excess - 2 * MARGIN) * PANGO_SCALE / std::max(letter, 1));
        g_object_set(text, "wrap", true, "wrap-mode", PANGO_WRAP_WORD_CHAR, "width-chars", letters, "max-width-chars",
                     letters, nullptr);
    }
    position_below_pointer(popup);
    return popup;
}

static void comment_popup_show(SheetControlGUI *scg)
{
    // When the pop-up is asked for early, this ends the wait, so that the timer doesn't fire
    // afterwards.
    scg->comment.timer.stop();
    if (!scg->comment.current || scg->comment.popup)
        return;
    scg->comment.popup = comment_popup_new(scg->comment.current, scg->outer_table);
    gtk_widget_show_all(scg->comment.popup);
}

void scg_comment_select(SheetControlGUI *scg, QdlComment *cc)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // A selection that still waits has to be shown or unselected before the next one; otherwise
    // the call is refused.
    g_return_if_fail(!scg->comment.timer);
    if (scg->comment.current)
        scg_comment_unselect(scg, scg->comment.current);
    scg->comment.current = cc;
    static constexpr auto rested = +[](void *data) -> gboolean {
        comment_popup_show(static_cast<SheetControlGUI *>(data));
        return false;
    };
    scg->comment.timer = Timer(1000, rested, scg);
}

void scg_comment_display(SheetControlGUI *scg, QdlComment *cc)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (!scg->comment.current)
        return;
    // A null `cc` means the current comment, whichever it is. Another one replaces it and takes
    // down its pop-up first.
    if (cc && cc != scg->comment.current) {
        scg_comment_unselect(scg, scg->comment.current);
        scg->comment.current = cc;
    }
    comment_popup_show(scg);
}

void scg_comment_unselect(SheetControlGUI *scg, QdlComment *cc)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // A call for a comment that has been replaced meanwhile leaves the newer one alone.
    if (cc != scg->comment.current)
        return;
    scg->comment.current = nullptr;
    scg->comment.timer.stop();
    if (GtkWidget *popup = std::exchange(scg->comment.popup, nullptr))
        gtk_widget_destroy(popup);
}
