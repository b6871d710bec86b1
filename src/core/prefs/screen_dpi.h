// What the screen says of its resolution, in dots an inch; 96 until it is asked. The user's preference goes before it: what
// then holds is qdl_app_display_dpi_get.

#pragma once

void qdl_app_set_screen_dpi(double dpi);
double qdl_app_get_screen_dpi();
// Forgets the preference, or makes it what holds now.
void qdl_gconf_set_gui_resolution_of_screen(bool follow);
