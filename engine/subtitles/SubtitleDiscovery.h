// Finds the subtitles that belong to an item. It looks at files, so it is a worker's.
#pragma once

#include "engine/Player.h"
#include "platform/graph/AttachedFonts.h"
#include "subtitles/SubtitleSet.h"

#include <future>

class FilterGraph;

struct TSubtitleSearch {
    QString MediaName;
    QString Chosen = {};    // by a person; it goes before all that is found
    int PlayListIndex = -1; // of the item
    std::vector<TJoinedPart> Parts = {};
    bool OnlyBeside = false; // other folders aren't touched
};

TSubtitleSet DiscoverSubtitles(TSettingsStore& settings, const TSubtitleSearch& search);
std::future<TSubtitleSet> DiscoverInBackground(TSettingsStore& settings, const TSubtitleSearch& search);
QVariantList DiscoveryOptions(TSettingsStore& settings); // what it goes by; others may find or read other files

QString LastSubtitleOf(TSettingsStore& settings, const QString& media); // that a person loaded; may be an address

// Has the streams of a graph that was just built described to their receiver. The answer is the item's own fonts.
std::shared_ptr<const std::vector<AttachedFont>> CollectSubtitleStreams(const FilterGraph& graph);

// One file, as a styled script where the options say so. False: it holds no subtitles.
bool LoadSubtitleInto(
    TSubtitleTrack& document, TSettingsStore& settings, const QString& name, TSubtitleLoading how = {});

// Many programs keep an LRC file's lines in the song's tag. False: most of these have no times, and nothing changes.
bool LoadTimedLyrics(TSubtitleTrack& document, const QString& lyrics);

QString NormalizeSubtitleName(QString name); // without blanks, "-", "_" and "="
