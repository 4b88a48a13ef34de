// Decodes a file of compressed sound by itself. Its class identifier says which format it takes. A file that would lose
// anything here, such as its cover picture, is refused.
#pragma once

#include "demux/splitter/SplitterPart.h"
#include "sources/engines/EngineSource.h"
#include "sources/engines/MP3Decoder.h"

constexpr Guid CLSID_AacSource = "{6180474E-2F05-4327-896A-B1FB46865FF5}"_guid; // only who names it gets it

class TMP3Source : public TEngineSource {
public:
    explicit TMP3Source(const Guid& classId);
    ~TMP3Source() override;
    Result Load(const QString& name, const MediaType* type = nullptr) override;

private:
    bool AcceptsInput(const MediaType& type) const override;
    Result CheckContents() override;
    void Close() override;
    std::vector<MediaType> TypesOfStream(int stream) const override;
    std::optional<Time> Seek(Time target, bool forward, std::vector<Packet>& earlier) override;
    Packet Read() override;
    bool LookForMore(Time lastEnd) override;
    void OpenParser();
    PacketPtr NextPacket();
    void SkipTo(Time start);
    Time Zero() const { return parser ? 0 : container->StartTime(); } // of the packets' times

    std::unique_ptr<TMP3Decoder> decoder;  // fixed while anything flows, as the next
    std::unique_ptr<TSplitterPart> parser; // reads MPEG audio in place of the container: it seeks much faster

    // The reading thread.
    std::deque<TMP3Decoder::TFrame> ready;
    bool hasEnded = false;
    bool isCutOff = false; // a read has failed, and the parser's next one would begin anew
    Time statedLength = 0; // by the parser, which may know it better later
};
