// subtitles/SubtitleArchive.h
// A ZIP or RAR archive that was downloaded. Sizes are bounded, whatever it announces. For a worker.
#pragma once

#include <QByteArray>
#include <QStringList>

#include <optional>

class TSubtitleArchive {
public:
    explicit TSubtitleArchive(QByteArray bytes);

    const QStringList& Names() const { return names; }            // of its files; none: it is empty or damaged
    std::optional<QByteArray> Extract(const QString& name) const; // blind to case; none: missing, damaged or too large

private:
    bool IsZip() const { return bytes.startsWith("PK"); }

    QByteArray bytes;
    QStringList names;
};
