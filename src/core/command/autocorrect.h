// Small corrections of what a person types into a cell. Preferences say which; they are read when they are first
// needed, and again whenever they change.

#pragma once

#include <string>
#include <vector>

enum AutocorrectFeature {
    AUTOCORRECT_INITIAL_CAPS, // "THe" becomes "The"
    AUTOCORRECT_FIRST_LETTER, // this one and AUTOCORRECT_REPLACE are only kept for the dialog
    AUTOCORRECT_DAY_NAMES,    // "monday" becomes "Monday"
    AUTOCORRECT_REPLACE
};
enum AutocorrectExceptions { AUTOCORRECT_INITIAL_CAPS_EXCEPTIONS, AUTOCORRECT_FIRST_LETTER_EXCEPTIONS };

bool autocorrect_get_feature(int feature);
void autocorrect_set_feature(int feature, bool value); // until the preferences change
std::vector<std::string> autocorrect_get_exceptions(int list);
void autocorrect_set_exceptions(int list, const std::vector<std::string> &exceptions);
void autocorrect_store_config();

std::string autocorrect_tool(const char *text);
