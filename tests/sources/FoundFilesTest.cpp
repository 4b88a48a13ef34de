/*
 * Feeds the files of the found folder to the source exercises.
 */
#include "tests/FoundFiles.h"
#include "tests/KeepMedia.h"

TEST(FoundFiles, HarmNoSource) { FeedFoundFiles(SourceExercises(), TEST_FILES "/found"); }
