#include "codecs/filters/FFAudioCodec.h"

#include "audio/AudioOptions.h"
#include "audio/switchers/SoundSwitcher.h"
#include "audio/transform/AudioTransform.h"
#include "codecs/audio/LibAVCodecAudio.h"
#include "filterbase/formats/AudioFrameHeader.h"
#include "filterbase/formats/Lpcm.h"
#include "filterbase/graph/GraphTools.h"
#include "filterbase/graph/MediaTypes.h"
#include "platform/devices/StreamDemultiplexer.h"
#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

namespace {

QByteArrayView BytesOf(const AVPacket& packet) { return { reinterpret_cast<const char*>(packet.data), packet.size }; }

// What a disc wraps its sound in, and some sources leave there; another packet may follow, to fill up the pack.
// https://en.wikipedia.org/wiki/MPEG_program_stream, https://dvd.sourceforge.net/dvdinfo/pes-hdr.html
QByteArrayView WithoutHeaders(QByteArrayView bytes, const Guid& subtype)
{
    constexpr qsizetype oldHeader = 13, header = 9, lengthEnd = 6;
    const struct {
        Guid Subtype;
        qsizetype OfSubStream; // that many bytes say more about it
    } wrapped[] = { { MEDIASUBTYPE_MPEG1Packet, 0 }, { MEDIASUBTYPE_MPEG2_AUDIO, 0 },
        { MEDIASUBTYPE_DVD_LPCM_AUDIO, 7 }, { MEDIASUBTYPE_DOLBY_AC3, 4 }, { MEDIASUBTYPE_DTS, 4 },
        { SubtypeOf(0x2000), 4 }, { SubtypeOf(0x2001), 4 } };
    const auto* const kind = std::ranges::find(wrapped, subtype, [](const auto& one) { return one.Subtype; });
    if (kind == std::end(wrapped))
        return bytes;

    const auto byte = [&](qsizetype at) { return at < bytes.size() ? uint8_t(bytes[at]) : uint8_t(0); };
    const auto begins = [&](int first, int last) {
        return bytes.startsWith(QByteArrayView("\0\0\1", 3)) && byte(3) >= first && byte(3) <= last;
    };
    const auto skip = [&](qsizetype count) { bytes = bytes.sliced(std::min(count, bytes.size())); };
    const auto length = [&] { return lengthEnd + (byte(4) << 8 | byte(5)); };
    if (begins(0xBA, 0xBA))
        skip(14 + (byte(13) & 7));
    if (begins(0xBB, 0xBB))
        skip(length());
    if (begins(0xBD, 0xBD) || begins(0xC0, 0xDF)) {
        bytes = bytes.first(std::min<qsizetype>(length(), bytes.size()));
        skip(subtype == MEDIASUBTYPE_MPEG1Packet ? oldHeader : header + byte(8) + kind->OfSubStream);
    }
    return bytes;
}

// The library that only knows the core would leave out channels, or half of the rate.
bool HasMoreThanCore(QByteArrayView frame)
{
    const auto core = ParseDTSHeader(frame);
    return core && (core->HasExtension || core->Length + 4 < frame.size());
}

// Sound that was decoded above: from something that a receiver would have decoded as well.
bool ComesOfReceiversKind(Filter& above)
{
    for (Filter* filter = &above; filter; filter = GetUpstreamFilter(*filter)) {
        const auto* input = GetPinByIndex<InputPin>(*filter, 0);
        if (!input || !input->IsConnected())
            return false;
        if (IsRawAudioTypeStdDepth(input->Type()))
            continue;
        const TAudioCodec codec = GetAudioCodecInfo(input->Type()).Code;
        return codec == TAudioCodec::Ac3 || codec == TAudioCodec::Dts || codec == TAudioCodec::Lpcm
            || codec == TAudioCodec::Aac;
    }
    return false;
}

// Sources and discs send pieces of these codecs that end anywhere.
bool MayBeCut(const MediaType& offered, int codecId)
{
    return codecId == audioAc3 || codecId == audioDts || offered.major != MEDIATYPE_Audio
        || offered.subtype == MEDIASUBTYPE_MPEG2_AUDIO || offered.subtype == MEDIASUBTYPE_MPEG1Packet;
}

TSoundFormat FormatExpectedOf(const MediaType& type)
{
    if (const auto plain = SoundFormatOf(type))
        return *plain;
    TSoundFormat format;
    if (const ParametersPtr track = ParametersOf(type); track && track->sample_rate > 0) {
        format.Rate = track->sample_rate;
        format.Channels = std::max(track->ch_layout.nb_channels, 1);
    }
    return format;
}

} // namespace

TFFAudioCodec::TFFAudioCodec(const TBuiltInRequest& request)
    : TransformFilter("Input", "Output")
    , options(request.Context.Options<TAudioCodecOptions>())
    , ac3(request.Context.Options<TAudioFamilyOptions>("AC3"))
    , dts(request.Context.Options<TAudioFamilyOptions>("DTS"))
    , mpeg(request.Context.Options<TAudioFamilyOptions>("MPEG"))
    , soundOptions(request.Context.Options<TAudioOptions>())
    , isReserve(request.IsReserve)
    , output(Output(), times)
{
}

TFFAudioCodec::~TFFAudioCodec() = default;

void TFFAudioCodec::SetOutputMode(int mode)
{
    if (!Graph() || GetState() != State::Stopped)
        Family().OutMode.Set(mode);
}

QString TFFAudioCodec::GetDecoderText() const
{
    std::lock_guard hold(textLock);
    return texts.Decoder;
}

QString TFFAudioCodec::GetFormatText() const
{
    std::lock_guard hold(textLock);
    return texts.Format;
}

// ---- types ----------------------------------------------------------------------------------------

TAudioCodecChoice TFFAudioCodec::Choose(const MediaType& asked) const
{
    return ChooseAudioCodec(asked,
        { .Options = options,
            .IsReserve = isReserve,
            .IsLive = Input().IsConnected(),
            .IsNextChannel = isTelevision && Input().IsConnected(),
            .PassesDts = dts.OutMode == TAudioFamilyOptions::PassThrough,
            .RefusesPlain =
                wasCompressed && options.AudioOutputMode == TAudioCodecOptions::DiscPcm && options.AudioAC3DTSPCMNot });
}

TAudioOutputWishes TFFAudioCodec::Wishes() const
{
    static constexpr int rates[] = { 0, 44100, 48000, 96000, 22050, 24000, 11025, 12000, 8000 };
    const TAudioFamilyOptions& family = Family();
    TAudioOutputWishes wishes;
    wishes.Mode = family.OutMode;
    wishes.Mixing = { family.CentreLevel, family.SurroundLevel, family.LfeLevel, family.AutoGainCtl, family.Boost,
        family.MatrixNorm, family.ExpStereo, family.VoiceCtrl };
    if (const int bits = options.AudioOutputBits; bits >= 0 && bits <= TAudioCodecOptions::Float32)
        wishes.Depth = TBitRate(br16BitInteger + bits);
    wishes.KeepsDeep = codec || choice.CodecId == audioLpcm;
    if (const int rate = options.ACResampleRate; size_t(rate) < std::size(rates))
        wishes.Rate = rates[rate];
    wishes.Quality = options.ACResampleMode;
    if (options.ACResampleUseLimit)
        wishes.RateOnlyBelow = options.ACResampleLimit;
    wishes.HeadphoneDim = soundOptions.AudioHeadphoneDim;
    wishes.SurroundDelay = soundOptions.AudioDolbyDecVal;
    if (soundOptions.AudioLFEUse)
        wishes.Bass = { soundOptions.AudioLFEfreq, soundOptions.AudioLFEgain, soundOptions.AudioLFEcutLR };
    wishes.IsDiscPcm = options.AudioOutputMode == TAudioCodecOptions::DiscPcm
        && !(wishes.Mode == TAudioFamilyOptions::PassThrough && MayPass());
    if (Output().IsConnected()) // chosen since then, it waits for the next opening: a device would make noise of it
        wishes.IsDiscPcm = Output().Type().subtype == MEDIASUBTYPE_DVD_LPCM_AUDIO;
    if (options.AudioOutputMode == TAudioCodecOptions::Ac3ForReceiver)
        wishes.EncodedBitRateIndex = options.AudioAC3Encodebps;
    return wishes;
}

std::vector<MediaType> TFFAudioCodec::OutputTypes() const
{
    if (!choice.CodecId)
        return {};
    // Samples come first, since a filter between takes bursts that its device refuses. The first frame tries them.
    TAudioOutputWishes wishes = Wishes();
    const bool encodes = wishes.EncodedBitRateIndex.has_value();
    wishes.EncodedBitRateIndex.reset();
    std::vector types { wishes.TypeFor(wishes.ChoiceFor(expected).Output()) };
    if (wishes.Mode == TAudioFamilyOptions::PassThrough && MayPass())
        types.push_back(PassedType());
    else if (encodes)
        types.push_back(BurstTypeOf(TReceiverEncoder::Rate, Ac3Data));
    return types;
}

Result TFFAudioCodec::SetInputType(const MediaType& offered)
{
    const TAudioCodecChoice newChoice = Choose(offered);
    const MediaType newType = Unwrapped(offered);
    std::unique_ptr<TBaseAudioCodec> opened = newChoice.IsRaw() ? nullptr : OpenAudioCodec(newChoice, newType);
    if (!newChoice.CodecId || (!opened && !newChoice.IsRaw()))
        return VFW_E_TYPE_NOT_ACCEPTED;
    if (choice.CodecId && GetState() != State::Stopped)
        EndOfStream(); // what the old one still holds comes first
    type = newType;
    choice = newChoice;
    family = choice.CodecId == audioAc3 ? &ac3 : choice.CodecId == audioDts ? &dts : &mpeg;
    mayBeCut = MayBeCut(offered, choice.CodecId);
    codec = std::move(opened);
    expected = FormatExpectedOf(type);
    const ParametersPtr track = ParametersOf(type);
    frameCodec = track ? track->codec_id : AV_CODEC_ID_NONE;
    frames.Reset();
    seenRevision.reset();
    isOwnLibrary = codec && codec->LibraryName() != TLibAVCodecAudio().LibraryName();
    patience = 0;
    NameDecoder();
    return S_OK;
}

void TFFAudioCodec::NameDecoder()
{
    std::lock_guard hold(textLock);
    texts.Decoder = codec ? "(" + choice.Name + "-" + codec->LibraryName() + ")" : QString("+(" + choice.Name + ")");
    texts.Format = "(0x" + GetAudioCodecInfo(type).TagText + ") ";
}

Result TFFAudioCodec::CheckConnect(Pin& pin, Pin& other)
{
    if (&pin == &Input()) {
        isTelevision = false;
        for (Filter* above = &other.filter; above; above = GetUpstreamFilter(*above)) {
            if (above->ClassId() == ClassId())
                return E_FAIL;
            isTelevision |= above->ClassId() == CLSID_MPEG2Demultiplexer;
        }
        wasCompressed = ComesOfReceiversKind(other.filter);
        Filter* decoder = &other.filter;
        while (decoder && Query<TSoundSwitcher>(decoder)) // which goes where there is only one track
            decoder = GetUpstreamFilter(*decoder);
        return decoder && decoder->ClassId() == CLSID_FFAudioCodec ? VFW_E_CANNOT_CONNECT : S_OK;
    }
    // Only an encoder knows what to do with a disc's samples; a device would make noise of them.
    const bool isHeard = Query<IBasicAudio>(&other.filter) || other.filter.ClassId() == CLSID_AudioTransform;
    return isHeard && Wishes().IsDiscPcm ? VFW_E_CANNOT_CONNECT : S_OK;
}

void TFFAudioCodec::Disconnected(Pin& pin)
{
    if (&pin != &Input())
        return;
    codec.reset();
    choice = {};
    family = &mpeg;
}

// ---- the stream -----------------------------------------------------------------------------------

Result TFFAudioCodec::StartStreaming()
{
    std::shared_ptr<TAudioTransform> transform;
    for (Filter* below = GetDownstreamFilter(*this); below && !transform; below = GetDownstreamFilter(*below))
        transform = Query<TAudioTransform>(below);
    output.Start(transform.get()); // the connection keeps it alive
    seenRevision.reset();
    return S_OK;
}

MediaType TFFAudioCodec::PassedType() const
{
    return BurstTypeOf(expected.Rate, choice.CodecId == audioAc3 ? Ac3Data : Dts512Data);
}

bool TFFAudioCodec::BelowTakes(const MediaType& asked) const
{
    return Output().Type() == asked || (Output().Peer() && Output().Peer()->Accepts(asked));
}

void TFFAudioCodec::FollowOptions()
{
    const unsigned revision = options.Revision() + Family().Revision() + soundOptions.Revision(); // all only grow
    if (std::exchange(seenRevision, revision) == revision)
        return;
    TAudioOutputWishes wishes = Wishes();
    const bool wantsToPass = wishes.Mode == TAudioFamilyOptions::PassThrough && MayPass();
    const bool passed = std::exchange(passes, wantsToPass && BelowTakes(PassedType()));
    if (wantsToPass && !passes)
        wishes.Mode = TAudioFamilyOptions::AsDecoded;
    if (wishes.EncodedBitRateIndex && !BelowTakes(BurstTypeOf(TReceiverEncoder::Rate, Ac3Data)))
        wishes.EncodedBitRateIndex.reset();
    if (passed && !passes && codec)
        codec->Flush(); // it missed what passed
    output.Follow(wishes);
}

Result TFFAudioCodec::Receive(SampleRef sample)
{
    if (!choice.CodecId)
        return VFW_E_NOT_CONNECTED;
    FollowOptions();
    output.Marks.preroll = sample->preroll;
    output.Marks.discontinuity |= sample->discontinuity;
    const bool isPacket = sample->Planes(); // of a splitter, and says by itself whether it is framed
    const PacketPtr packet = times.Take(std::move(sample), Input().Rate());
    if (!isPacket) {
        const QByteArrayView sound = WithoutHeaders(BytesOf(*packet), type.subtype);
        packet->data += sound.data() - BytesOf(*packet).data();
        packet->size = int(sound.size());
    }
    packet->time_base = times.Base();
    delivered = S_OK;
    if (!packet->size)
        return S_OK;
    line.Expect(times.StartOf(packet->pts));
    if (times.IsFramed() && (isPacket || !mayBeCut) && !FrameFinder::IsNeededFor(frameCodec)) {
        DecodeFrame(*packet);
    } else {
        for (const PacketPtr& frame : frames.Add(frameCodec, packet.get()))
            DecodeFrame(*frame);
    }
    return delivered;
}

void TFFAudioCodec::DecodeFrame(const AVPacket& packet)
{
    if (delivered != S_OK || (passes && Pass(packet)))
        return;
    const std::optional<int64_t> time =
        packet.pts == AV_NOPTS_VALUE ? std::nullopt : std::optional<int64_t>(packet.pts);
    if (choice.CodecId == audioLpcm) {
        const TLpcmFormat lpcm = *LpcmFormatOf(type);
        const QByteArray plain = UnpackLpcm(BytesOf(packet), lpcm.StoredBits, lpcm.Unpacked.Channels);
        TakeSound(lpcm.Unpacked, std::as_bytes(std::span(plain)), time);
    } else if (!codec) {
        TakeSound(expected, std::as_bytes(std::span(packet.data, size_t(packet.size))), time);
    } else {
        if (isOwnLibrary && choice.CodecId == audioDts && HasMoreThanCore(BytesOf(packet)))
            LeaveToLibavcodec();
        if (codec->Decode(&packet, *this) || !isOwnLibrary || patience-- > 0) // what is broken is passed over
            return;
        LeaveToLibavcodec(); // this isn't broken, but more than it can do: mono MP2 at a high rate, say
        (void)codec->Decode(&packet, *this);
    }
}

void TFFAudioCodec::LeaveToLibavcodec()
{
    isOwnLibrary = false;
    auto other = std::make_unique<TLibAVCodecAudio>();
    if (!other->Open(choice.CodecId == audioMpeg ? int(audioMpegLibrary) : choice.CodecId, type))
        return;
    codec = std::move(other);
    NameDecoder();
}

// False: it is to be decoded, now and from now on.
bool TFFAudioCodec::Pass(const AVPacket& packet)
{
    const auto burst = BurstOf(choice.CodecId, BytesOf(packet));
    if (!burst)
        return true;
    const Time start = line.Place(times.StartOf(packet.pts), burst->Samples, burst->SampleRate);
    if (start < 0) // it can't be cut
        return true;
    delivered = output.SendBurst(*burst, start);
    if (delivered != VFW_E_TYPE_NOT_ACCEPTED)
        return true;
    delivered = S_OK;
    passes = false;
    TAudioOutputWishes wishes = Wishes();
    wishes.Mode = TAudioFamilyOptions::AsDecoded;
    output.Follow(wishes);
    return false;
}

void TFFAudioCodec::TakeSound(
    const TSoundFormat& format, std::span<const std::byte> samples, std::optional<int64_t> time)
{
    const auto count = int(samples.size() / format.FrameBytes());
    if (delivered != S_OK || !count || format.Rate <= 0)
        return;
    patience = 10; // it can do it, until the stream changes
    const Time start = line.Place(time ? times.StartOf(*time) : std::nullopt, count, format.Rate);
    const int skip = FramesBeforeZero(start, count, format.Rate);
    if (skip == count)
        return;
    const auto wanted = samples.subspan(size_t(skip) * format.FrameBytes());
    delivered = output.SendSound(format, wanted, std::max<Time>(start, 0));
    if (delivered != VFW_E_TYPE_NOT_ACCEPTED || !output.Encodes())
        return;
    TAudioOutputWishes wishes = Wishes(); // the device takes no bursts any more
    wishes.EncodedBitRateIndex.reset();
    output.Follow(wishes);
    delivered = output.SendSound(format, wanted, std::max<Time>(start, 0));
}

void TFFAudioCodec::EndOfStream()
{
    delivered = S_OK;
    for (const PacketPtr& frame : frames.Add(frameCodec, nullptr))
        DecodeFrame(*frame);
    if (codec && !passes) {
        (void)codec->Decode(nullptr, *this);
        codec->Flush();
    }
    if (delivered == S_OK)
        (void)output.PushOut();
}

void TFFAudioCodec::Reset()
{
    if (codec)
        codec->Flush();
    frames.Reset();
    line = SoundTimeLine(*this);
    output.Reset();
}

std::shared_ptr<TFFAudioCodec> FindAudioDecoder(const FilterGraph& graph, const OutputPin* heard)
{
    return heard ? Query<TFFAudioCodec>(&heard->filter) : FindFilterByInterface<TFFAudioCodec>(graph);
}
