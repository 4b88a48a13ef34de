// A file of settings: a tree of keys with typed values, held in an INI file.
//
// A key is a section, named by its path ("\Software\Vantorel\VTL2.0"). A value is a line: its name, "=", and an
// entry of a tag and its data ("str:text", "int:-5", "bin:00FF"). The nameless value of a key is named "@".
// What a line can't hold, such as a name with "=" or a text with line breaks, is written as "esc:", with name and
// entry percent-encoded.
#pragma once

#include "core/settings/IniFile.h"

#include <optional>

class TSettingsFile {
public:
    explicit TSettingsFile(const QString& fileName);

    // Why the file, which is there, can't be read; empty when it can. Then it mustn't be replaced either.
    const QString& Problem() const { return problem; }
    bool DropDamage(); // lines that say nothing; false: there were none
    bool Save(QString* error) const { return ini.UpdateFile(error); }

    std::optional<QString> Read(const QString& key, const QString& name) const;
    void Write(const QString& key, const QString& name, const QString& entry);
    bool Delete(const QString& key, const QString& name);
    QStringList ValueNames(const QString& key) const; // in the order of writing, without the nameless one

    bool KeyExists(const QString& key) const; // or one below it
    void DeleteKey(const QString& key);       // and all below it
    QStringList KeyNames(const QString& key) const;
    QStringList Keys() const; // the paths of all that hold a value

private:
    TIniFile ini;
    QString problem;
};

// Sections of other files are named like keys. What has a line break, such as a file's name, survives there too.
QString SectionOf(const QString& key);
QString KeyOfSection(const QString& section);

bool IsSameOrBelow(const QString& key, const QString& parent);
