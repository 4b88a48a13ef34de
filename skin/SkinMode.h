#pragma once

struct TNowPlaying;

// What plays, as far as layouts differ by it. Stored settings hold the numbers.
enum class TSkinMode { Unknown = -1, Disc = 1, Television = 2, Sound = 3, Picture = 4, Idle = 5 };
TSkinMode SkinModeFor(const TNowPlaying& now);
