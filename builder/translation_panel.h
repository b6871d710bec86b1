// The translated texts of a record, as a list with buttons that add, edit and delete.

#pragma once

#include "builder/ui.h"

enum TranslatedTexts { TRANSLATED_NAMES, DESCRIPTIONS };

// `pairs` must live as long as the panel.
GtkWidget *translation_panel_new(TranslatedTexts kind, std::vector<TextPair> &pairs);
