#pragma once

// Loads what plays films, which takes longer than showing the window. On any thread, as often as wanted: it returns
// when everything is there.
void LoadMediaLibraries();
