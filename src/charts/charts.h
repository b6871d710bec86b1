// The charts start and end with the office library.

#pragma once

// Enters them there; before the core starts.
void charts_enter();
