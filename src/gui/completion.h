// Proposals while a text is typed: the search for it runs whenever the program has nothing else to do.
//
// A completer belongs to one edit. It is given the text after every change and tells a function what it finds. The one for
// sheets looks through the column of the edited cell, outwards from it.

#pragma once

#include "base/object.h"
#include "base/own.h"
#include "core/value/position.h"

#include <string>

using CompleteMatchNotify = void (*)(const char *text, void *data);

struct CompleteFields {
    CompleteMatchNotify proposal_fn = nullptr;
    void *proposal_data = nullptr;
    std::string text;
    Timer search;
};
struct Complete : GObject, CompleteFields {};
struct CompleteClass : GObjectClass {
    bool (*search_step)(Complete *complete); // true: there is more to search
};

GType complete_get_type(); // abstract
void complete_start(Complete *complete, const char *text);

Complete *complete_sheet_new(Sheet *sheet, int col, int row, CompleteMatchNotify function, void *data);
