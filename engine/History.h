// The lists of what was played and which subtitles were used lately. All identities of the program share them.
#pragma once

#include "engine/Player.h"

struct THistoryOptions : TOptionGroup {
    TOption<bool> KeepLastFile { *this, "KeepLastFile", false };
    TOption<bool> AutoDelLastFile { *this, "AutoDelLastFile", false }; // files that are gone leave the list
    TOption<bool> KeepLastCaption { *this, "KeepLastCaption", false };
    TOption<bool> AutoDelLastCaption { *this, "AutoDelLastCaption", false };
};

class THistory : TPlayerListener {
public:
    THistory(TPlayer& player, TSettingsStore& settings);

    void Load();
    void Store(); // after an item was opened, and when a person no longer wants them kept

    // The menu's commands say what holds from now on.
    QString ToggleKeepLastFile();
    QString ToggleKeepLastCaption();
    QString ToggleAutoDelLastFile();
    QString ToggleAutoDelLastCaption();
    QString ClearFiles();
    QString ClearSubtitles();

    // For menus, the oldest first; empty while they aren't kept.
    QStringList Files() const;
    std::vector<std::pair<QString, QString>> Subtitles() const; // each with its film
    void RemoveMissing(std::function<void()> then);             // where a person wants that; a worker looks

    // The last 30, with the film that each was used for: opened alone another time, subtitles find theirs.
    void AddSubtitleHistory(const QString& subtitle, const QString& film);
    void RecentSubtitleClick(const QString& subtitle); // onto what plays, else with its film

    THistoryOptions& Options;

private:
    void ItemOpened() override { Store(); }
    void SubtitlesLoaded(const QString& fileName) override { AddSubtitleHistory(fileName, player.Now.FileName); }

    TPlayer& player;
    TSettingsStore& settings;
};
