// playlist/PlayList.h
// The entries that the player works through, and which comes next. No widgets: the window shows it.
#pragma once

#include <QString>

#include <functional>
#include <vector>

struct TPlayListEntry {
    QString FileName; // exactly as added
    QString Title;    // empty: the name shows
    bool Played = false;
    int LengthMs = 0; // 0: not read yet
};

class TPlayList {
public:
    int Count() const;
    const TPlayListEntry& At(int index) const;
    int IndexOfFile(const QString& fileName) const; // by an index, not by walking the list

    int AddEntry(TPlayListEntry entry); // where it stands now
    void AddFiles(const QStringList& names, bool addOnly);
    void RemoveEntry(int index);

    std::vector<int> Selected() const; // the window sets it, the rules read it
    void Select(std::vector<int> indexes);

    void PlayNext(); // queue first, then the album's own mode
    void PlayPrevious();

    std::function<void(const TPlayListEntry&)> Play; // how it asks for playback
    std::function<void()> Changed;
};
