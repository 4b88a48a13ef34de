// Albums as the settings hold them: a key for each under "WideAlbum". Its nameless value names the list file, and
// entries that stand in no file are its other values: TITLE = FILE*LENGTH*PLAYED.
#pragma once

#include "core/settings/SettingsStore.h"
#include "playlist/EntryList.h"

struct TAlbum {
    static inline const QString DefaultName = QStringLiteral("(Default Album)");

    QString Name;
    QString File = {}; // empty: it has none
    int PlayMode = 0;  // TPlayList::TAlbumPlayMode

    bool IsDefault() const { return Name == DefaultName; }
    bool IsOfLibrary() const { return Name.startsWith(u'*'); }
};

class TAlbumStore {
public:
    explicit TAlbumStore(TSettingsStore& settings);

    QStringList Names() const;           // the default one first, if it was ever stored; then in the order of names
    bool Has(const QString& name) const; // names ignore case
    TAlbum Read(const QString& name) const;
    std::vector<TPlayListEntry> ReadEntries(const QString& name) const;

    void Write(const TAlbum& album, const std::vector<TPlayListEntry>& entries = {}) const;
    void WritePlayMode(const TAlbum& album) const;
    void Delete(const QString& name) const;

private:
    const TSettingsKey albums;
};

QString PlayListFolder(); // the user's, with its "/": a list file in it is an album

// The lists of the media library, by its settings file. It may block.
std::vector<TAlbum> ReadLibraryAlbums();
