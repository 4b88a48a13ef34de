// The player's own decoder of sound. What it decodes goes to the speakers that a person has chosen for the family of
// the codec, as samples or as AC-3 for a receiver; AC-3 and DTS may also pass as they are.
//
// The options are followed while it plays: a page of the preferences only sets them.
#pragma once

#include "audio/output/EncodedVolume.h"
#include "codecs/filters/AudioCodecOptions.h"
#include "codecs/filters/AudioCodecOutput.h"
#include "codecs/filters/AudioCodecTable.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/filters/SoundTimeLine.h"
#include "platform/graph/TransformFilter.h"

struct TAudioOptions;

class TFFAudioCodec : public TransformFilter, public IEncodedVolume, private ISoundSink {
public:
    explicit TFFAudioCodec(const TBuiltInRequest& request); // with settings
    ~TFFAudioCodec() override;
    Guid ClassId() const override { return CLSID_FFAudioCodec; }

    // One of the modes of TAudioFamilyOptions. A stopped filter in a graph ignores it.
    void SetOutputMode(int mode);
    int GetOutputMode() const { return Family().OutMode; }

    // For a person to read, on any thread.
    QString GetDecoderText() const; // "(MP3 Audio-libmad)"
    QString GetFormatText() const;  // "(0x55) "

    void SetEncodedVolume(double share) override { output.EncodedVolume = share; }

protected:
    virtual TAudioCodecChoice Choose(const MediaType& type) const; // a question: changes nothing
    virtual TAudioOutputWishes Wishes() const;

    bool AcceptsInput(const MediaType& type) const override { return Choose(type).CodecId != 0; }
    std::vector<MediaType> OutputTypes() const override;
    Result SetInputType(const MediaType& type) override;
    Result CheckConnect(Pin& pin, Pin& other) override;
    void Disconnected(Pin& pin) override;
    Result StartStreaming() override;
    Result Receive(SampleRef sample) override;
    void EndOfStream() override;
    void Reset() override;

    TAudioCodecOptions& options;

private:
    TAudioFamilyOptions& Family() const { return *family; }
    bool MayPass() const { return choice.CodecId == audioAc3 || choice.CodecId == audioDts; }
    MediaType PassedType() const; // so far as it is known before the first frame
    bool BelowTakes(const MediaType& type) const;

    void FollowOptions();
    void DecodeFrame(const AVPacket& packet);
    void LeaveToLibavcodec();
    void NameDecoder();
    bool Pass(const AVPacket& packet);
    void TakeSound(
        const TSoundFormat& format, std::span<const std::byte> samples, std::optional<int64_t> time) override;

    TAudioFamilyOptions &ac3, &dts, &mpeg;
    const TAudioOptions& soundOptions;
    const bool isReserve;
    bool wasCompressed = false; // the plain sound that comes in; fixed while connected
    bool isTelevision = false;  // the same

    // Changed with the input's type only.
    MediaType type;
    TAudioCodecChoice choice;
    std::atomic<TAudioFamilyOptions*> family = &mpeg;
    bool mayBeCut = false;                  // nobody has said where its frames begin
    std::unique_ptr<TBaseAudioCodec> codec; // null: the samples are plain
    bool isOwnLibrary = false;              // the codec's, which may know less than libavcodec
    TSoundFormat expected;                  // until the first samples come
    AVCodecID frameCodec = AV_CODEC_ID_NONE;

    struct TTexts {
        QString Decoder, Format;
    };
    mutable std::mutex textLock;
    TTexts texts; // guarded by textLock

    // Streaming thread, or with the stream stopped.
    std::optional<unsigned> seenRevision; // none: the options are to be looked at
    bool passes = false;
    int patience = 0; // so many frames more may be refused, one after the other, before libavcodec takes over
    PacketTimes times;
    FrameFinder frames;
    SoundTimeLine line { *this };
    TAudioCodecOutput output;
    Result delivered = S_OK; // of the present sample
};

// The one whose output is `heard`, or the first of the graph. Null: another decoder plays.
std::shared_ptr<TFFAudioCodec> FindAudioDecoder(const FilterGraph& graph, const OutputPin* heard = nullptr);
