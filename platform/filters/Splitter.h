// The machine's splitter: an output pin for each stream that libavformat finds.
#pragma once

#include "platform/filters/Container.h"
#include "platform/filters/Qualities.h"
#include "platform/filters/SplitterBase.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/filters/SubtitlePackets.h"

inline constexpr Guid CLSID_MachineSplitter = "{7C4E4F5B-52A0-4D3B-8A34-0C2B1F6D9E10}"_guid;

// In a Matroska file libavformat mixes the chapters of all editions and languages, cuts "pt-BR" down to "por", and
// drops the names of codecs that it doesn't know and how long subtitles last. Who reads them whole says so before the
// first film is opened.
struct MatroskaNames {
    QStringList languages; // of the tracks in their order; empty: unknown
    QList<QByteArray> codecs;
    std::vector<Chapter> chapters;
    LongSubtitlesReader longSubtitles;
};
using MatroskaNamesReader = MatroskaNames (*)(std::shared_ptr<IAsyncReader> reader);
void ReadMatroskaNamesWith(MatroskaNamesReader read);

// In an MP4 song libavformat plays the padding of the last frame, and with a cover the encoder's delay too.
struct SongEnds {
    Time firstStart = 0;     // media time of its first packet
    int64_t lastPacket = -1; // where it lies in the file; -1: unknown
    Time padding = 0;        // of that one
};
using SongEndsReader = SongEnds (*)(std::shared_ptr<IAsyncReader> reader);
void ReadSongEndsWith(SongEndsReader read);

class Splitter : public SplitterBase, public IAttachedFonts, public IStreamTitle, public IContainerTags {
public:
    ~Splitter() override;
    Guid ClassId() const override { return CLSID_MachineSplitter; }
    std::vector<AttachedFont> Fonts() const override;
    QString StreamTitle() const override;
    QString Tag(const char* name) const override;
    Result SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags) override;
    Result Info(int index, Stream& stream) override;
    Result Enable(int index) override;

protected:
    // `name` helps where the bytes alone leave two formats open. For a source that opens a file by itself.
    Result Open(std::shared_ptr<IAsyncReader> reader, const QString& name);
    virtual QString PinName(int group) const;

    Result Open(std::shared_ptr<IAsyncReader> reader) override;
    void Close() override;
    std::vector<MediaType> TypesOfStream(int stream) const override;
    Orientation OrientationOfStream(int stream) const override;
    bool CanSeek() const override { return container && container->CanSeek(); }
    IAsyncReader* Reader() const override { return reader.get(); }
    Packet CoverOf(int stream) const override;
    void Select(const std::vector<int>& streams) override;
    std::optional<Time> Seek(Time target, bool forward, std::vector<Packet>& earlier) override;
    Time Earliest() const override { return container->IsInPieces() ? std::numeric_limits<Time>::min() / 2 : 0; }
    bool HasCome() const override { return container->HasCome(); }
    std::optional<std::vector<Packet>> ReadEarlier() override;
    Packet Read() override;
    bool LookForMore(Time lastEnd) override;
    bool IsLive() const override { return container->IsLive(); }
    Time ReadsAhead() const override;
    bool HasFailed() const override { return container->HasLostServer(); }
    void InterruptReading(bool interrupted) override;

    std::vector<Chapter> ReadNames();
    QString NameOf(const AVStream& stream) const;
    void NameSounds(std::vector<Track>& tracks) const;
    const Track* AddPins(const std::vector<Track>& tracks, int group, const Track* picture = nullptr);
    Packet Stamped(PacketPtr packet) const;
    void NoteTitle();

    // Fixed while anything flows.
    std::shared_ptr<IAsyncReader> reader;
    std::unique_ptr<Container> container;
    EarlierSubtitles earlierSubtitles;
    Time keyFrame = 0; // of the last seek
    SongEnds song;
    Qualities qualities;
    std::atomic<bool> isQualityChosen { false }; // by a person
    struct PlayedSound {
        int Known = 0; // to its pin: a stream of the quality that was shown first
        std::shared_ptr<const std::vector<MediaType>> Types;
    };
    std::map<int, PlayedSound> playedSounds; // by their streams, where the qualities have sound of their own

    // Until then nothing is to be wired to a sound that was only announced, unless there is no other.
    std::atomic<bool> hasBegun { false };

    mutable std::mutex titleLock;
    QString title; // guarded by titleLock

    // The reading thread.
    Carriage carriage;
    int64_t lengthAtStart = 0; // in bytes, when the duration was worked out
    Time durationAtStart = 0;
    Time statedDuration = 0; // by the container
};
