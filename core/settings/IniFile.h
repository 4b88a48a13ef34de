// An INI file in memory: read when made, written when asked. Sections and names ignore case and keep their order.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <unordered_map>
#include <vector>

class TIniFile {
public:
    // Without a name, or when there is no such file, it is empty.
    explicit TIniFile(const QString& fileName = {}, bool trimValues = false);

    QString ReadString(QStringView section, QStringView ident, const QString& standard = {}) const;
    int ReadInteger(QStringView section, QStringView ident, int standard) const; // "0x1F" is 31
    bool ReadBool(QStringView section, QStringView ident, bool standard) const;
    double ReadFloat(QStringView section, QStringView ident, double standard) const;
    QByteArray ReadBinary(QStringView section, QStringView ident) const; // two hexadecimal digits a byte

    // The file can't hold a line break inside a value: a blank is written in its place.
    void WriteString(QStringView section, QStringView ident, const QString& value);
    void WriteInteger(QStringView section, QStringView ident, int value);
    void WriteBool(QStringView section, QStringView ident, bool value);
    void WriteFloat(QStringView section, QStringView ident, double value);
    void WriteBinary(QStringView section, QStringView ident, QByteArrayView value);

    bool IsEmpty() const { return sections.empty(); }
    bool HasStrayLines() const { return hasStrayLines; } // before the first section: they aren't kept
    bool SectionExists(QStringView section) const;       // and has a line
    bool ValueExists(QStringView section, QStringView ident) const;
    QStringList ReadSections() const;
    QStringList ReadSection(QStringView section) const;       // names; empty for a line without "="
    QStringList ReadSectionValues(QStringView section) const; // what stands after "=", line by line
    void EraseSection(QStringView section);
    void DeleteKey(QStringView section, QStringView ident);
    void Clear();

    QStringList GetStrings() const; // the whole file, line by line
    void SetStrings(const QStringList& lines);
    bool LoadValues();                               // reads the file again; false: it is there, but can't be read
    bool UpdateFile(QString* error = nullptr) const; // UTF-16 with its mark, by a temporary file and a rename

private:
    // Finds a name in any case of letters without making a text for it.
    struct TFoldedHash {
        using is_transparent = void;
        size_t operator()(QStringView name) const;
    };
    struct TFoldedEqual {
        using is_transparent = void;
        bool operator()(QStringView first, QStringView second) const;
    };
    using TIndex = std::unordered_map<QString, size_t, TFoldedHash, TFoldedEqual>;

    struct TLine {
        QString Name;
        QString Value;
        bool HasValue = true; // false: a line without "=", kept in Value as it was
    };
    struct TSection {
        QString Name;
        std::vector<TLine> Lines;
        TIndex Index; // name to its last line

        void Add(const QString& name, const QString& value, bool hasValue);
    };
    const TSection* Find(QStringView section) const;
    const TLine* Find(QStringView section, QStringView ident) const;
    TSection& AddSection(const QString& name);
    void AddLine(QStringView line);

    QString fileName;
    bool trimValues;
    bool hasStrayLines = false;
    std::vector<TSection> sections;
    TIndex index; // name to its last section
};

// Two hexadecimal digits a byte. A pair that isn't hexadecimal is 0, an odd last digit is ignored.
QByteArray BytesFromHex(QStringView text);
QString HexFromBytes(QByteArrayView bytes);
