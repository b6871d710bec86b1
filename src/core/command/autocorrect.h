// Small corrections of what a person types into a cell. Preferences say which; they are read when they are first
// needed, and again whenever they change.

#pragma once

#include <string>
#include <vector>

enum AutocorrectFeature {
    AUTOCORRECT_INITIAL_CAPS, // "THe" becomes "The"
    AUTOCORRECT_FIRST_LETTER, // "It rains. we stay." becomes "It rains. We stay."
    AUTOCORRECT_DAY_NAMES,    // "monday" becomes "Monday"
    AUTOCORRECT_REPLACE       // is only kept
};
// Words that the first correction leaves alone, and words after whose point no sentence begins.
enum AutocorrectExceptions { AUTOCORRECT_INITIAL_CAPS_EXCEPTIONS, AUTOCORRECT_FIRST_LETTER_EXCEPTIONS };

bool autocorrect_get_feature(int feature);
void autocorrect_set_feature(int feature, bool value); // until the preferences change
std::vector<std::string> autocorrect_get_exceptions(int list);
void autocorrect_set_exceptions(int list, const std::vector<std::string> &exceptions);
void autocorrect_store_config();

std::string autocorrect_tool(const char *text); // formulas stay as they are
