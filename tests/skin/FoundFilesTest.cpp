#include "tests/FoundFiles.h"

TEST(FoundFiles, HarmNoSkin) { FeedFoundFiles(SkinExercises(), TEST_FILES "/found"); }
