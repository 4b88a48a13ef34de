// The pictures of a stream, so small that those of a long film can be kept, and no more of them than of a disc's.
#pragma once

#include <QByteArray>
#include <QString>

#include <deque>
#include <optional>

struct ShownSubtitle;

QByteArray PackPictures(const ShownSubtitle& shown); // of one subtitle; empty: there are none
ShownSubtitle UnpackPictures(const QByteArray& packed);

class TPackedPictures {
public:
    QString Add(const QByteArray& packed); // a line's text

    // Empty: there were too many, and the oldest went. A seek back to their lines brings them again.
    QByteArray Find(const QString& reference) const;

    std::optional<int> OpenStart; // of a line whose end hasn't come

private:
    std::deque<QByteArray> kept;
    int64_t first = 0; // the number of the first that is kept
    qsizetype bytes = 0;
};
