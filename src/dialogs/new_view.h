// What the dialog for a new window calls the screens on which it can open.

#pragma once

#include <string>

std::string screen_label(int screen, int own_screen, int screen_count); // counted from 0
