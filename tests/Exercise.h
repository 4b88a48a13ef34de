// What reads the bytes of others besides the parsers: rows of a room's Exercises.cpp. ./fuzz feeds them. What it has
// found is in the room's folder found/, each file with the name of its row, and FeedFoundFiles reads it again.
#pragma once

#include <QFile>

#include <span>

struct TExercise {
    const char* Name;
    void (*Feed)(const QByteArray& bytes);
};

// For readers that want a file. Nobody waits for the disk.
inline bool WriteQuickly(const QString& name, const QByteArray& bytes)
{
    QFile file(name);
    return file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size();
}

std::span<const TExercise> SourceExercises();
std::span<const TExercise> SubtitleExercises();
std::span<const TExercise> SkinExercises();
