// The files of found/ once brought one of these down or kept it for ever.
#pragma once

#include "platform/text/Files.h"
#include "tests/Exercise.h"

#include <QDir>

#include <gtest/gtest.h>

inline void FeedFoundFiles(std::span<const TExercise> exercises, const QString& folder)
{
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files)) {
        for (const TExercise& exercise : exercises) {
            if (file.fileName().startsWith(QLatin1String(exercise.Name))) {
                EXPECT_NO_THROW(exercise.Feed(ReadFile(file.filePath()).value())) << file.fileName().toStdString();
            }
        }
    }
}
