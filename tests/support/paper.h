// What is printed, without a printer: it is drawn into a script, in which texts and places can be read.

#pragma once

#include <cairo.h>

#include <functional>
#include <string>

std::string script_of(const std::function<void(cairo_t *)> &draw);

// The texts in their order, each with its left edge and baseline in whole points: "one@24,131 two@72,131".
std::string texts(const std::string &script);
