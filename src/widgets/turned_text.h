// A canvas text that is turned around the point at which it stands.
//
// Property: "angle", in degrees, against the clock.

#pragma once

#include "canvas/text.h"

struct TurnedTextFields {
    double angle = 0;
};
struct TurnedText : OvCanvasText, TurnedTextFields {};
struct TurnedTextClass : OvCanvasTextClass {};
GType turned_text_get_type();
