// What the screen says of its resolution, in dots an inch; 96 until it is asked. The user's preference goes before it: what
// then holds is qdl_app_display_dpi_get.

#pragma once

void qdl_app_set_screen_dpi(double dpi);
