// core/MemWideIniFile.h
// An INI file in memory: read when made, written when asked. Sections and names ignore case and keep their order.
#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>
#include <QStringList>

#include <vector>

class TMemWideIniFile {
public:
    // Without a name, or when there is no such file, it is empty.
    explicit TMemWideIniFile(const QString& fileName = {}, bool trimValues = false);

    QString ReadString(QStringView section, QStringView ident, const QString& standard = {}) const;
    int ReadInteger(QStringView section, QStringView ident, int standard) const; // "0x1F" is 31
    bool ReadBool(QStringView section, QStringView ident, bool standard) const;
    double ReadFloat(QStringView section, QStringView ident, double standard) const;
    QByteArray ReadBinary(QStringView section, QStringView ident) const; // two hexadecimal digits a byte

    void WriteString(QStringView section, QStringView ident, const QString& value);
    void WriteInteger(QStringView section, QStringView ident, int value);
    void WriteBool(QStringView section, QStringView ident, bool value);
    void WriteFloat(QStringView section, QStringView ident, double value);
    void WriteBinary(QStringView section, QStringView ident, QByteArrayView value);

    bool IsEmpty() const { return sections.empty(); }
    bool SectionExists(QStringView section) const; // and has a line
    bool ValueExists(QStringView section, QStringView ident) const;
    QStringList ReadSections() const;
    QStringList ReadSection(QStringView section) const;       // names; empty for a line without "="
    QStringList ReadSectionValues(QStringView section) const; // what stands after "=", line by line
    void EraseSection(QStringView section);
    void DeleteKey(QStringView section, QStringView ident);
    void Clear();

    QStringList GetStrings() const; // the whole file, line by line
    void SetStrings(const QStringList& lines);
    void LoadValues();                               // reads the file again
    bool UpdateFile(QString* error = nullptr) const; // UTF-16 with its mark, by a temporary file and a rename

private:
    struct TSection;
    const TSection* Find(QStringView name) const;

    QString fileName;
    bool trimValues;
    struct TLine {
        QString Name;
        QString Value;
        bool HasValue = true; // false: a line without "=", kept as it was
    };
    struct TSection {
        QString Name;
        std::vector<TLine> Lines;
        QHash<QString, int> Index; // folded name to its last line
    };
    std::vector<TSection> sections;
    QHash<QString, int> sectionIndex; // folded name to its last section
};
