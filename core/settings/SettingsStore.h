// The settings of the program: a tree of keys with typed values, on every thread.
//
// A change is in the file within a second. What another running window of the program changed meanwhile stays:
// only this one's own changes are made in the file as it is then.
#pragma once

#include "core/settings/SettingsFile.h"
#include "platform/text/Files.h"

#include <QVariant>

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

class TOptionGroups;
class TSettingsStore;

// One key of the tree. It needs no closing, and the store must outlive it. A key exists while it, or one below it,
// holds a value. Names ignore case; the empty one is the key's own nameless value.
class TSettingsKey {
public:
    const QString& Path() const { return path; } // "\Software\Vantorel\VTL2.0"
    TSettingsKey Open(const QString& name) const;

    // The value, or `standard` where there is none.
    bool ReadOptionBool(const QString& name, bool standard) const;
    int ReadOptionInteger(const QString& name, int standard) const;
    QString ReadOptionString(const QString& name, const QString& standard) const;

    // Empty, or 0, where there is none.
    bool ReadBool(const QString& name) const { return ReadInteger(name) != 0; }
    int ReadInteger(const QString& name) const;
    QString ReadString(const QString& name) const;
    double ReadFloat(const QString& name) const;
    QByteArray ReadBinaryData(const QString& name) const;

    void WriteBool(const QString& name, bool value) const { WriteInteger(name, value); }
    void WriteInteger(const QString& name, int value) const;
    void WriteString(const QString& name, const QString& value) const;
    void WriteFloat(const QString& name, double value) const;
    void WriteBinaryData(const QString& name, QByteArrayView value) const;

    // The value may have any type: an int, a QString or a QByteArray. A bool is written as a number, a double as its
    // bytes.
    QVariant ReadValue(const QString& name) const;
    void WriteValue(const QString& name, const QVariant& value) const;
    QVariant ReadOptionValue(const QString& name, const QVariant& standard) const;

    bool ValueExists(const QString& name) const;
    bool DeleteValue(const QString& name) const;
    QStringList GetValueNames() const; // in the order of writing, without the nameless one

    bool KeyExists(const QString& name) const;
    void DeleteKey(const QString& name) const; // and all below it
    void MoveKey(const QString& oldName, const QString& newName, bool deleteOld) const;
    QStringList GetKeyNames() const;

private:
    friend class TSettingsStore;
    TSettingsKey(TSettingsStore& store, const QString& path);
    QString PathOf(const QString& name) const;

    TSettingsStore* store;
    QString path;
};

// All values of a key and of those below it, but for names with "__" inside, which belong to one place only.
void CopyRegistryTree(const TSettingsKey& source, const TSettingsKey& target);

class TSettingsStore {
public:
    // `onError` is told once that the file can't be read or written, `onDamage` where a damaged one has been copied to
    // before it is written anew. They are called on any thread and may only post.
    using TTell = std::function<void(const QString&)>;
    explicit TSettingsStore(const QString& fileName, TTell onError = {}, TTell onDamage = {});
    ~TSettingsStore(); // writes what is left

    TSettingsKey Open(const QString& path);

    // Where the settings live: lists that all identities of the program share, what belongs to this one, and its
    // options. These are "OptionArea", or "OptionList\NAME" when a profile is chosen.
    TSettingsKey OpenRoot();
    TSettingsKey OpenIdentity();
    TSettingsKey OpenArea();

    TOptionGroups& Options() { return *options; } // in memory; see Option.h

    void SetIdentity(const QString& registryKey, const QString& identfyKey);
    void SelectProfile(const QString& name); // "" or "_*_" for none

    bool Flush(); // now, before the machine goes down; false when the file can't be written

private:
    friend class TSettingsKey;

    struct TChange {
        enum TKind { Write, WriteIfMissing, DeleteValue, DeleteKey } Kind;
        QString Key, Name, Entry;

        void ApplyTo(TSettingsFile& file) const;
    };

    std::optional<QString> Read(const QString& key, const QString& name, const QString& standard = {});
    void Write(const QString& key, const QString& name, const QString& entry);
    void Change(const TChange& change);
    void Adopt(TSettingsFile fresh);
    void KeepWriting(std::stop_token stop);

    const QString fileName;
    const TTell onError, onDamage;
    const std::unique_ptr<TOptionGroups> options;

    std::mutex writing; // held while the file is written; taken before `lock`
    bool hasCleanedUp = false;
    bool reported = false;
    std::optional<FileEntry> lastWritten; // by this window

    std::mutex lock; // guards what follows
    QString registryKey = "\\Software\\Vantorel\\", identfyKey = "VTL2.0", area = "OptionArea";
    TSettingsFile file;           // as it was last read, with the changes since
    std::vector<TChange> changes; // of this window, not in the file yet
    // What this window takes a value for, where the file says something else: another window has changed it, or
    // there is none and the window uses a standard of its own. Empty: what the file says.
    TIniFile believed;
    std::condition_variable_any changed;

    std::jthread writer; // the last member: it uses all others
};

// The file of the settings, in the user's folder. With "VTLCfg.ini" beside the program it is that one, unless it
// says "ConfigUseIni" 0 in the chosen profile.
QString FindSettingsFile(const QString& registryKey = "\\Software\\Vantorel\\", const QString& identfyKey = "VTL2.0");
