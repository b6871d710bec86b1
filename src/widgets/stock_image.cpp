/*
 * Finds a picture for a stock id in three steps: a fixed table of symbolic icon names, then the
 * icon theme under the id itself, then GTK's icon factory. The table alone serves callers that
 * need a name instead of a widget.
 */
#include "widgets/stock_image.h"

#include <string_view>

// Compares contents, not pointers, so the id must not be null. The name is a literal that nobody
// frees. Ids may share a picture: "gtk-ok" and "gtk-apply" both give "object-select-symbolic".
const char *stock_icon_name(const char *stock_id)
{
    static const struct {
        std::string_view id;
        const char *name;
    } icons[] = {
        {"gtk-add", "list-add-symbolic"},
        {"gtk-apply", "object-select-symbolic"},
        {"gtk-cancel", "process-stop-symbolic"},
        {"gtk-clear", "edit-clear-symbolic"},
        {"gtk-close", "window-close-symbolic"},
        {"gtk-copy", "edit-copy-symbolic"},
        {"gtk-cut", "edit-cut-symbolic"},
        {"gtk-delete", "edit-delete-symbolic"},
        {"gtk-dialog-error", "dialog-error-symbolic"},
        {"gtk-dialog-info", "dialog-information-symbolic"},
        {"gtk-dialog-question", "dialog-question-symbolic"},
        {"gtk-dialog-warning", "dialog-warning-symbolic"},
        {"gtk-execute", "system-run-symbolic"},
        {"gtk-find", "edit-find-symbolic"},
        {"gtk-floppy", "media-floppy-symbolic"},
        {"gtk-go-back", "go-previous-symbolic"},
        {"gtk-go-forward", "go-next-symbolic"},
        {"gtk-help", "help-browser-symbolic"},
        {"gtk-italic", "format-text-italic-symbolic"},
        {"gtk-new", "document-new-symbolic"},
        {"gtk-ok", "object-select-symbolic"},
        {"gtk-open", "document-open-symbolic"},
        {"gtk-paste", "edit-paste-symbolic"},
        {"gtk-preferences", "preferences-system-symbolic"},
        {"gtk-properties", "document-properties-symbolic"},
        {"gtk-redo", "edit-redo-symbolic"},
        {"gtk-remove", "list-remove-symbolic"},
        {"gtk-save", "document-save-symbolic"},
        {"gtk-save-as", "document-save-as-symbolic"},
        {"gtk-sort-ascending", "view-sort-ascending-symbolic"},
        {"gtk-sort-descending", "view-sort-descending-symbolic"},
        {"gtk-stop", "process-stop-symbolic"},
        {"gtk-undo", "edit-undo-symbolic"},
    };
    for (const auto &[id, name] : icons)
        if (id == stock_id)
            return name;
    return nullptr;
}

GtkWidget *stock_image_new(const char *stock_id, GtkIconSize size)
{
    const char *name = stock_icon_name(stock_id);
    // A name from the table is used without asking the theme. Another id has to be known there,
    // because GTK makes an image for an unknown name too, and shows its picture for missing icons.
    if (name || gtk_icon_theme_has_icon(gtk_icon_theme_get_default(), stock_id))
        return gtk_image_new_from_icon_name(name ? name : stock_id, size);
    // What the factory doesn't know either gives null, so the caller can do without an image.
    return gtk_icon_factory_lookup_default(stock_id) ? gtk_image_new_from_stock(stock_id, size) : nullptr;
}
