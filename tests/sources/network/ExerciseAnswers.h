#pragma once

#include <QByteArray>

// Reads any bytes as the answer of a server: "http", "icy", "mms", "asfchunks", "vtl2"; or as "mp3frames" or "address".
void ExerciseAnswer(const QByteArray& kind, const QByteArray& bytes);
