// What reads the bytes of others besides the parsers. ./fuzz feeds it, and so do the files of found/.
#pragma once

#include <QByteArray>

#include <span>

struct TExercise {
    const char* Name;
    void (*Feed)(const QByteArray& bytes);
};
std::span<const TExercise> AllExercises();
