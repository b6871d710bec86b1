// One resolution for columns, rows and the letters in them: the screen's, unless the preferences name another. Open windows
// follow both.

#pragma once

void screen_resolution_init(); // after GTK, and before the core, which measures its first fonts when it starts
