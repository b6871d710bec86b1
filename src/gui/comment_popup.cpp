#include "gui/comment_popup.h"

#include "base/seen_text.h"
#include "core/sheet/comment.h"
#include "widgets/pop_up.h"
#include "widgets/tooltip.h"

static GtkWidget *comment_popup_new(const QdlComment *cc, GtkWidget *grid)
{
    std::string markup;
    if (const char *author = cell_comment_author_get(cc))
        markup = OwnedText(g_markup_printf_escaped("<b>%s</b>\n", author)).get();
    if (const char *contents = cell_comment_text_get(cc))
        if (const std::string_view seen = text_that_can_be_seen(contents); !seen.empty())
            markup += OwnedText(g_markup_escape_text(seen.data(), gssize(seen.size()))).get();

    GtkWidget *popup = gtk_window_new(GTK_WINDOW_POPUP), *text = gtk_label_new(nullptr);
    gtk_style_context_add_class(gtk_widget_get_style_context(popup), "quadrel-comment");
    gtk_label_set_markup(GTK_LABEL(text), markup.c_str());
    g_object_set(text, "margin", 6, "xalign", 0.0, nullptr);
    gtk_container_add(GTK_CONTAINER(popup), text);
    gtk_widget_show(text);

    int width, text_width;
    gtk_widget_get_preferred_width(popup, nullptr, &width);
    gtk_widget_get_preferred_width(text, nullptr, &text_width);
    if (const int excess = width - monitor_of(grid).width; excess > 0) {
        // Lines break only where the screen ends. Texts that may wrap keep room for being as narrow as one letter.
        g_object_set(text, "wrap", true, "wrap-mode", PANGO_WRAP_WORD_CHAR, nullptr);
        gtk_label_set_max_width_chars(GTK_LABEL(text), 1);
        gtk_widget_set_size_request(text, text_width - excess, -1);
    }
    position_below_pointer(popup);
    return popup;
}

static void comment_popup_show(SheetControlGUI *scg)
{
    scg->comment.timer.stop();
    if (!scg->comment.current || scg->comment.popup)
        return;
    scg->comment.popup = comment_popup_new(scg->comment.current, scg->outer_table);
    gtk_widget_show_all(scg->comment.popup);
}

void scg_comment_select(SheetControlGUI *scg, QdlComment *cc)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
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
    if (cc && cc != scg->comment.current) {
        scg_comment_unselect(scg, scg->comment.current);
        scg->comment.current = cc;
    }
    comment_popup_show(scg);
}

void scg_comment_unselect(SheetControlGUI *scg, QdlComment *cc)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (cc != scg->comment.current)
        return;
    scg->comment.current = nullptr;
    scg->comment.timer.stop();
    if (GtkWidget *popup = std::exchange(scg->comment.popup, nullptr))
        gtk_widget_destroy(popup);
}
