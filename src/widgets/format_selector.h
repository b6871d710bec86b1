// Choosing a number format: a category, and below it what shapes a format of that category, or a list of ready ones.
//
// Showing a format changes nothing of it, and neither does walking through the controls: only what the user sets there
// makes another one. Enter in the entries does what the dialog is for.
//
// Signal: "number_format_changed" (const char *code), the canonical text of the new format.

#pragma once

#include "base/object.h"
#include "core/format/format_list.h"
#include "core/value/value.h"

#include <gtk/gtk.h>

#include <optional>

struct NumberFormatSelectorFields {
    Ref<GtkBuilder> gui;
    OwnedFormat spec;             // the format that is chosen; null: none
    FormatCharacteristics format; // what the controls say
    int current_type = -1;        // the shown category; -1: none
    OwnedValue value;             // for the preview
    const QdlDateConventions *date_conv = nullptr;
    std::optional<std::string> locale;
    bool updating = false; // the controls are being filled
};
struct NumberFormatSelector : GtkBox, NumberFormatSelectorFields {};
struct NumberFormatSelectorClass : GtkBoxClass {};
GType number_format_selector_get_type();
inline bool IS_NUMBER_FORMAT_SELECTOR(const void *object)
{
    return object_is_a(object, number_format_selector_get_type());
}

GtkWidget *number_format_selector_new();
void number_format_selector_set_style_format(NumberFormatSelector *nfs, StyleFormat *style_format);
// What it is for has several formats: none is marked, and any that is chosen is told.
void number_format_selector_show_none(NumberFormatSelector *nfs);
void number_format_selector_set_focus(NumberFormatSelector *nfs);

// What the preview shows: a copy of the value. There is none before.
void number_format_selector_set_value(NumberFormatSelector *nfs, const Value *value);
// The record stays the caller's.
void number_format_selector_set_date_conv(NumberFormatSelector *nfs, const QdlDateConventions *date_conv);

// In which locale format codes and samples are written, such as "de_DE"; the user's own to begin with.
void number_format_selector_set_locale(NumberFormatSelector *nfs, const char *locale);

// The category of a format, translated.
const char *number_format_selector_format_classification(const StyleFormat *style_format);
