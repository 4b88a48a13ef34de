// A ZIP or RAR archive, read whole. Sizes are bounded, whatever it announces. For a worker.
#pragma once

#include <QByteArray>
#include <QStringList>

#include <optional>

class TSubtitleArchive {
public:
    explicit TSubtitleArchive(QByteArray bytes);

    const QStringList& Names() const { return names; } // of its files; none: it is empty or damaged
    bool Has(const QString& name) const { return names.contains(name, Qt::CaseInsensitive); }
    std::optional<QByteArray> Extract(const QString& name) const; // blind to case; none: missing, damaged or too large

private:
    QByteArray bytes;
    QStringList names;
};

// Old archives don't name their code page, and their names were read in ours. Korean ones are known as subtitles are.
QString RecognizedName(const QString& nameInArchive);
