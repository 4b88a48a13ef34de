// Subtitle files as people have them. Bytes decide what is in them.
#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

// Behind the end of the bytes each choice is the first.
class TChoices {
public:
    explicit TChoices(const QByteArray& bytes)
        : bytes(bytes)
    {
    }

    int Below(int count) { return at < bytes.size() ? uint8_t(bytes[at++]) % count : 0; }
    bool Rarely() { return Below(8) == 7; }
    template <class Item, size_t count> const Item& Of(const Item (&items)[count]) { return items[Below(int(count))]; }
    bool AreOver() const { return at >= bytes.size(); }

private:
    const QByteArray bytes;
    qsizetype at = 0;
};

struct TMadeSubtitles {
    struct TLine {
        QString Class; // of SAMI
        int Start;
    };
    struct TPart {
        QByteArray Bytes;
        std::vector<TLine> Lines; // that stand there; none: something else that nobody edits
    };

    const char* Kind = nullptr;
    QString Name {};
    QByteArray Encoding {};
    QByteArray Bytes {};
    std::vector<TPart> Parts {};
    int Unit = 1; // ms that its times count
    bool SaysEnds = true, HasStyles = true;
};

TMadeSubtitles MakeSubtitles(TChoices& choices);
