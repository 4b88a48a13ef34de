// The files of found/ once brought one of these down or kept it for ever. ./fuzz puts them there, each with its name.

#include "platform/text/Files.h"
#include "tests/KeepMedia.h"
#include "tests/sources/Exercises.h"

TEST(FoundFiles, HarmNoSource)
{
    for (const QFileInfo& file : QDir(TEST_FILES "/found").entryInfoList(QDir::Files)) {
        for (const TExercise& exercise : AllExercises()) {
            if (file.fileName().startsWith(QLatin1String(exercise.Name))) {
                EXPECT_NO_THROW(exercise.Feed(ReadFile(file.filePath()).value())) << file.fileName().toStdString();
            }
        }
    }
}
