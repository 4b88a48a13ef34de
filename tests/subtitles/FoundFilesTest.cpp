/*
 * Hands the subtitle exercises and the folder of found files to FeedFoundFiles.
 */
#include "tests/FoundFiles.h"

TEST(FoundFiles, HarmNoSubtitles) { FeedFoundFiles(SubtitleExercises(), TEST_FILES "/found"); }
