// How a page looks where it says nothing about it: the usual look of HTML, in this program's colours.

#pragma once

extern const char *const default_style_sheet;
