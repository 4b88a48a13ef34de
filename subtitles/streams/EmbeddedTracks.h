// The streams of subtitles inside one item, each as a document that grows while the item plays. Lines stay through
// seeks, and a sample that comes again is dropped.
#pragma once

#include "filterbase/SubtitleMessages.h"
#include "subtitles/SubtitleSet.h"

#include <QSet>

class TEmbeddedTracks : public ISubtitleReceiver {
public:
    explicit TEmbeddedTracks(TSettingsStore& settings);

    void Receive(const TSubtitleStreamInfoMsg& stream) override;
    void Receive(const TSubtitleTextMsg& sample) override;
    void Receive(const TSubtitleBitmapMsg& sample) override;
    void Receive(const TSubtitleFileMsg& file) override;

    TSubtitleDocuments TakeNew();   // of the streams that were described since the last call
    QStringList Unreadable() const; // the names of those that nothing here decodes

private:
    struct TStream {
        TSubtitleStreamInfoMsg Info;
        std::shared_ptr<TSubtitleTrack> Document;
        QSet<std::pair<int, size_t>> Held = {}; // samples, by their start and a hash
        QByteArray Letters = {};                // lines that have any, by which its encoding is known
    };
    TStream* Find(TSubtitleOwner owner);
    TStream* FindForNew(TSubtitleOwner owner, int start, size_t hash); // null: that sample is held
    static QString Decode(TStream& stream, const QByteArray& line);

    TSettingsStore& settings;

    // Guarded by SubtitleLock.
    std::vector<TStream> streams;
    size_t taken = 0;
    std::vector<TSubtitleStreamInfoMsg> unreadable;
};
