// What "BookMark.ini" holds: a section for each file, the oldest first, with lines such as "00:02:30=150*The chase".
// Unlike other INI files it minds the case of a section's name, as the file system does.
#pragma once

#include <QStringList>

#include <map>
#include <vector>

class TBookmarkFile {
public:
    using TLines = std::map<QString, QString>; // "00:02:30" to "150*The chase"

    bool Load(const QString& path); // false: it is there, but can't be read
    bool Save(const QString& path) const;

    QStringList Files() const;
    TLines LinesOf(const QString& file) const;
    TLines& Section(const QString& file); // a new one is the youngest
    void MakeYoungest(const QString& file);

    void Erase(const QString& file, const QString& key); // a file goes with its last mark
    void Erase(const QString& file);
    void Clear() { sections.clear(); }

private:
    struct TSection {
        QString File;
        TLines Lines;
    };
    std::vector<TSection> sections;
};
