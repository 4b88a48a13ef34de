/*
 * Tells from the first packet of an Ogg stream which codec it holds, and gives back a mapping that
 * knows how this codec uses its packets. TakeHeader answers whether a packet is a header and keeps
 * what it says, AddTrack describes the track from that, and FrameOf turns a data packet into a
 * frame whose length counts in units of UnitTime. Streams that can't be handled end in EHandOver.
 * ApplyOggComments stands apart: it puts the names, language and chapters of a comment block into
 * a track.
 */
#include "demux/ogg/OggMappings.h"

#include "core/streams/BitStream.h"
#include "demux/ogg/OggLibraries.h"
#include "tags/TagText.h"

#include <QRegularExpression>

#include <bit>
#include <cmath>
#include <numeric>

#ifdef HAS_OGG

namespace {

constexpr int xiphPrefix = 7; // the type of a header, and the codec's name

ogg_packet PacketOf(QByteArrayView bytes, bool isFirst = false)
{
    // Borrows the bytes, which must outlive the packet. libvorbis accepts the first header only
    // with b_o_s set.
    ogg_packet packet {};
    packet.packet = reinterpret_cast<unsigned char*>(const_cast<char*>(bytes.data())); // it is only read
    packet.bytes = long(bytes.size());
    packet.b_o_s = isFirst;
    return packet;
}

TByteReader ReaderAt(QByteArrayView bytes, qsizetype offset)
{
    TByteReader reader(bytes);
    reader.SeekTo(offset);
    return reader;
}

bool HasAt(QByteArrayView bytes, qsizetype offset, QByteArrayView text)
{
    return bytes.size() >= offset && bytes.sliced(offset).startsWith(text);
}

double UnitTimeOf(double seconds)
{
    // Written as a negation so that NaN fails too; a rate of 0 arrives as infinity and fails as
    // well.
    if (!(seconds >= 1e-7 && seconds <= 3600))
        throw EHandOver("a stream has no usable rate");
    return seconds * second;
}

// ---- https://xiph.org/vorbis/doc/Vorbis_I_spec.html, appendix A -----------------------------------

class TVorbisMapping : public TOggMapping {
public:
    explicit TVorbisMapping(const TOggLibrary& library)
        : library(library)
    {
        TrimsStart = true;
        library.VorbisInfoInit(&info);
        library.VorbisCommentInit(&comment);
    }

    ~TVorbisMapping() override
    {
        library.VorbisCommentClear(&comment);
        library.VorbisInfoClear(&info);
    }

    bool TakeHeader(QByteArrayView bytes) override
    {
        // Vorbis has exactly three headers, so whatever follows them is sound.
        if (headers.size() == 3)
            return false;
        ogg_packet packet = PacketOf(bytes, headers.empty());
        if (library.VorbisHeaderIn(&info, &comment, &packet) != 0)
            throw EHandOver("a Vorbis header is damaged");
        headers.push_back(bytes.toByteArray());
        if (headers.size() == 2)
            Comments = headers[1].mid(xiphPrefix);
        UnitTime = UnitTimeOf(1.0 / double(info.rate));
        return true;
    }

    TDemuxTrack& AddTrack(TDemuxContext& context, int number) override
    {
        if (headers.size() != 3)
            throw EHandOver("a Vorbis header is missing");
        TDemuxAudioTrack& track = context.AudioTracks[number];
        track.SetVorbisFormat(info.channels, int(info.rate), std::span(headers).first<3>());
        return track;
    }

    // A packet brings the samples from the middle of the block before it to the middle of its own.
    std::optional<TOggFrame> FrameOf(QByteArrayView bytes) override
    {
        ogg_packet packet = PacketOf(bytes);
        // Block sizes are known only from the third header, so all headers must have been taken.
        // What is no sound packet gives an error and leaves lastBlock alone.
        const long block = bytes.isEmpty() ? 0 : library.VorbisBlockSize(&info, &packet);
        if (block <= 0)
            return {};
        const long before = std::exchange(lastBlock, block);
        // Blocks of 256 and then 2048 bring (256 + 2048) / 4 = 576 samples. The first one after
        // Restart has none before it, so it counts as its own predecessor, which gives 1024 for
        // 2048, and is marked by the last value.
        return TOggFrame { bytes, ((before ? before : block) + block) / 4, true, !before };
    }

    void Restart() override { lastBlock = 0; }

private:
    // The destructor calls into the library, so it must outlive the mapping.
    const TOggLibrary& library;
    vorbis_info info;
    vorbis_comment comment;
    std::vector<QByteArray> headers;
    long lastBlock = 0;
};

// ---- https://www.theora.org/doc/Theora.pdf, appendix A --------------------------------------------

class TTheoraMapping : public TOggMapping {
public:
    explicit TTheoraMapping(QByteArrayView first)
    {
        // Needed only for this one header, so it is made here and let go at the end; the plain
        // numbers in `said` stay valid after the clearing.
        const TTheoraLibrary library;
        theora_info info;
        theora_comment comment;
        library.InfoInit(&info);
        library.CommentInit(&comment);
        ogg_packet packet = PacketOf(first, true);
        const bool isSound = library.DecodeHeader(&info, &comment, &packet) == 0;
        const theora_info said = info;
        library.CommentClear(&comment);
        library.InfoClear(&info);
        if (!isSound || !said.fps_numerator)
            throw EHandOver("the Theora header is damaged");

        Kind = Pictures;
        // Denominator over numerator is the time of one frame: 1001 / 30000 gives 33.37 ms.
        UnitTime = UnitTimeOf(double(said.fps_denominator) / said.fps_numerator);
        size = QSize(int(said.frame_width), int(said.frame_height));
        // Pixels of 16:15 in a frame of 720 x 576 give 11520:8640, which AddTrack reduces to 4:3.
        aspect = { int64_t(said.aspect_numerator) * size.width(), int64_t(said.aspect_denominator) * size.height() };
        // With a key frame at least every 64 frames, the lower 6 bits of a granule count the
        // frames since the last one.
        keyShift = int(std::bit_width(said.keyframe_frequency_force - 1));
        countsFromZero = said.version_minor == 2 && said.version_subminor == 0;
        // The first packet is counted here as the first of the three headers, so it must not be
        // handed over again.
        TTheoraMapping::TakeHeader(first);
    }

    bool TakeHeader(QByteArrayView packet) override
    {
        if (!IsHeader(packet) || count == 3)
            return false;
        if (packet.size() > UINT16_MAX)
            throw EHandOver("a Theora header is too long");
        // The length goes before each packet in two bytes, the higher first, so 42 is written 00
        // 2A; hence the limit above.
        headers.append(char(packet.size() >> 8)).append(char(packet.size())).append(packet);
        if (++count == 2)
            Comments = packet.toByteArray().mid(xiphPrefix);
        return true;
    }

    TDemuxTrack& AddTrack(TDemuxContext& context, int number) override
    {
        if (count != 3)
            throw EHandOver("a Theora header is missing");
        TDemuxVideoTrack& track = context.VideoTracks[number];
        track.SetFormat(FourCC("theo"), size.width(), size.height(), headers);
        track.FrameDuration = std::llround(UnitTime);
        auto [x, y] = aspect;
        if (x > 0 && y > 0) {
            // The second divisor takes over where the reduced numbers still don't fit 32 bits:
            // 5000000000:3 is divided by 3 and gives 1666666666:1.
            const int64_t common = std::max(std::gcd(x, y), std::max(x, y) / INT32_MAX + 1);
            track.AspectX = int(x / common);
            track.AspectY = int(y / common);
        }
        return track;
    }

    std::optional<TOggFrame> FrameOf(QByteArrayView packet) override // an empty one repeats the picture
    {
        constexpr int betweenKeysFlag = 0x40;
        if (IsHeader(packet))
            return {};
        // A packet without bytes is still one frame, but never a key frame.
        return TOggFrame { packet, 1, !packet.isEmpty() && !(packet[0] & betweenKeysFlag) };
    }

    // The number of the last key frame, and of the frames since.
    int64_t UnitsOf(int64_t granule) const override
    {
        // With a shift of 6 a granule of 645 is key frame 10 and 5 more, which gives 15, or 16
        // where counting starts at zero. INT64_MAX gets no 1, since with a shift of 0 the sum
        // would overflow.
        return (granule >> keyShift) + (granule & ((int64_t(1) << keyShift) - 1))
            + (countsFromZero && granule < INT64_MAX);
    }

private:
    static bool IsHeader(QByteArrayView packet) { return !packet.isEmpty() && packet[0] & 0x80; }

    QSize size;
    std::pair<int64_t, int64_t> aspect;
    int keyShift = 0;
    bool countsFromZero = false;
    QByteArray headers; // each behind its length
    int count = 0;
};

// ---- https://www.speex.org/docs/manual/speex-manual/node8.html ------------------------------------

class TSpeexMapping : public TOggMapping {
public:
    explicit TSpeexMapping(QByteArrayView first)
        : header(first.toByteArray())
    {
        // Behind the name of 8 bytes, the version of 20 and two numbers. RecogniseOggStream has
        // made sure of 80 bytes, so every field read here exists.
        TByteReader fields = ReaderAt(first, 36);
        wave.wFormatTag = uint16_t(FourCC("spx "));
        wave.wBitsPerSample = 16;
        wave.nSamplesPerSec = fields.ReadLE32();
        fields.Skip(8); // the mode and its version
        wave.nChannels = uint16_t(fields.ReadLE32());
        // A negative bit rate means that it isn't known, and becomes 0.
        wave.nAvgBytesPerSec = uint32_t(std::max(int32_t(fields.ReadLE32()), 0) / 8);
        const auto frameSamples = uint16_t(fields.ReadLE32());
        fields.Skip(4); // whether the rate varies
        // Two frames of 320 samples make packets of 640; a count of 0 is taken as 1.
        packetSamples = int64_t(frameSamples) * std::max<uint16_t>(uint16_t(fields.ReadLE32()), 1);
        // One for the comments and then the extra ones; the first header was taken here.
        headersToCome = 1 + int64_t(fields.ReadLE32());
        UnitTime = UnitTimeOf(1.0 / std::max(wave.nSamplesPerSec, 1u));
    }

    bool TakeHeader(QByteArrayView packet) override
    {
        if (headersToCome > 0 && Comments.isEmpty())
            Comments = packet.toByteArray();
        return headersToCome-- > 0;
    }

    TDemuxTrack& AddTrack(TDemuxContext& context, int number) override
    {
        TDemuxAudioTrack& track = context.AudioTracks[number];
        track.CodecId = FourCC("spx ");
        track.SetFormat(wave, header);
        return track;
    }

    std::optional<TOggFrame> FrameOf(QByteArrayView packet) override
    {
        return packet.isEmpty() ? std::nullopt : std::optional(TOggFrame { packet, packetSamples });
    }

private:
    const QByteArray header;
    WaveFormat wave {};
    int64_t packetSamples = 0, headersToCome = 0;
};

// ---- https://www.rfc-editor.org/rfc/rfc9639, sections 8, 9.1 and 10.1 -----------------------------

class TFlacMapping : public TOggMapping {
public:
    // A byte of type, FLAC, the version, the number of headers, fLaC and a block header make 17
    // bytes; the 34 behind them are STREAMINFO, so 51 must be there.
    explicit TFlacMapping(QByteArrayView first)
        : streamInfo(first.sliced(17, 34).toByteArray())
    {
        TBitStream fields(streamInfo);
        fields.Skip(2 * 16 + 2 * 24); // the limits of blocks and frames
        wave.wFormatTag = uint16_t(FourCC("fLaC"));
        wave.nSamplesPerSec = uint32_t(fields.Number(20));
        wave.nChannels = uint16_t(fields.Number(3) + 1);
        // Stored less one, like the channels: 15 in the five bits means 16 bits a sample.
        wave.wBitsPerSample = uint16_t(fields.Number(5) + 1);
        UnitTime = UnitTimeOf(1.0 / std::max(wave.nSamplesPerSec, 1u));
    }

    bool TakeHeader(QByteArrayView packet) override
    {
        constexpr int commentBlock = 4, pictureBlock = 6, blockHeaderSize = 4;
        if (IsFrame(packet))
            return false;
        const int type = packet.isEmpty() ? 0 : packet[0] & 0x7F;
        if (type == pictureBlock)
            throw EHandOver("a cover picture");
        if (type == commentBlock)
            Comments = packet.toByteArray().mid(blockHeaderSize);
        return true;
    }

    TDemuxTrack& AddTrack(TDemuxContext& context, int number) override
    {
        TDemuxAudioTrack& track = context.AudioTracks[number];
        track.CodecId = FourCC("fLaC");
        track.SetFormat(wave, streamInfo);
        return track;
    }

    std::optional<TOggFrame> FrameOf(QByteArrayView packet) override
    {
        return IsFrame(packet) ? std::optional(TOggFrame { packet, BlockSizeOf(packet) }) : std::nullopt;
    }

private:
    // As a block header 0xFF would be type 127, which FLAC forbids, so the byte tells sound from
    // headers.
    static bool IsFrame(QByteArrayView packet) { return packet.startsWith('\xFF'); }

    static int BlockSizeOf(QByteArrayView frame)
    {
        TByteReader header = ReaderAt(frame, 2);
        const int code = header.ReadBE16() >> 12;
        // Code 1 is 192 samples, 2 to 5 are 576 to 4608 and 12 is 4096. For 6 and 7 the size less
        // one stands in one or two bytes behind the frame's number.
        if (code != 6 && code != 7)
            return code >= 8 ? 1 << code : code >= 2 ? 144 << code : code * 192;
        // The leading ones of the first byte tell how many follow: 0xE2 has three and so two bytes
        // more, while a byte below 0x80 has none.
        header.Skip(std::max(std::countl_one(header.ReadByte()) - 1, 0)); // the frame's number, coded like UTF-8
        return int(header.ReadBE(code - 5)) + 1;
    }

    const QByteArray streamInfo;
    WaveFormat wave {};
};

// ---- OGM, and the media types that came before it -------------------------------------------------

class TOgmMapping : public TOggMapping {
public:
    TOgmMapping()
    {
        GranuleIsStart = true;
        IsDecodingOrder = true;
    }

    // One of these two must run before the other methods, which depend on Kind, UnitTime and the
    // tracks.
    void ReadStreamHeader(QByteArrayView first);
    void ReadMediaType(QByteArrayView first);

    bool TakeHeader(QByteArrayView packet) override
    {
        if (packet.startsWith("\x03vorbis"))
            Comments = packet.sliced(xiphPrefix).toByteArray();
        return IsHeader(packet);
    }

    TDemuxTrack& AddTrack(TDemuxContext& context, int number) override
    {
        pictures.FrameDuration = std::llround(UnitTime);
        sound.IsFramed = sound.CodecId != mpegAudioCodec && sound.CodecId != mp3Codec && sound.CodecId != ac3Codec
            && sound.CodecId != dtsCodec;
        if (Kind == Pictures)
            return context.VideoTracks[number] = pictures;
        if (Kind == Sound)
            return context.AudioTracks[number] = sound;
        return context.SubtitleTracks[number];
    }

    std::optional<TOggFrame> FrameOf(QByteArrayView packet) override
    {
        constexpr int keyFlag = 0x08;
        if (packet.isEmpty() || IsHeader(packet))
            return {};
        TByteReader data(packet);
        const int flags = data.ReadByte();
        // The top two bits are the lower bits of the count, and bit 1 is its highest: flags of
        // 0x48 mean one byte of length and a key frame, 0x42 five bytes and none.
        const int lengthBytes = flags >> 6 | (flags & 2) << 1;
        const int64_t length = uint32_t(data.ReadLE(lengthBytes));
        TOggFrame frame { data.View(data.Left()), length, Kind != Pictures || flags & keyFlag };
        // An absent or zero length means one frame for a picture, but an unknown length for sound
        // and text.
        if (length == 0)
            frame.Units = Kind == Pictures ? std::optional(1) : std::nullopt;
        return frame;
    }

private:
    static bool IsHeader(QByteArrayView packet) { return !packet.isEmpty() && packet[0] & 1; }

    TDemuxVideoTrack pictures;
    TDemuxAudioTrack sound;
};

void TOgmMapping::ReadStreamHeader(QByteArrayView first)
{
    constexpr int plainSize = 56;
    TByteReader header = ReaderAt(first, 9);
    const QByteArray subtype = header.ReadBlock(4);
    // The header states its full size, so 61 leaves 5 bytes of extra data, and anything below 56
    // leaves none.
    const int64_t extraSize = std::max<int64_t>(int64_t(header.ReadLE32()) - plainSize, 0);
    const auto timeUnit = double(header.ReadLE64()), samplesPerUnit = double(header.ReadLE64());
    header.Skip(8); // the usual length of a packet, the size of buffers
    const auto bits = uint16_t(header.ReadLE32());
    QByteArrayView extra = ReaderAt(first, 1 + plainSize).View(extraSize);

    Kind = HasAt(first, 1, "video") ? Pictures : HasAt(first, 1, "audio") ? Sound : Text;
    // A unit is one sample for sound and one time unit otherwise, so Kind has to be known by now.
    UnitTime = UnitTimeOf(Kind == Sound ? 1 / std::max(samplesPerUnit, 1.0) : timeUnit / second);
    if (Kind == Pictures) {
        const auto width = int(header.ReadLE32()), height = int(header.ReadLE32());
        pictures.SetFormat(TByteReader(subtype).ReadLE32(), width, height, extra, bits ? bits : 24);
    } else if (Kind == Sound) {
        bool isNumber = false;
        // Sound names its tag as hexadecimal text: 0055 becomes 0x55. The text stops at a zero
        // byte, and what isn't a number gives the tag 16 below.
        const uint16_t tag = QByteArray(subtype.constData()).toUShort(&isNumber, 16);
        const uint16_t channels = header.ReadLE16(), blockAlign = header.ReadLE16();
        if (tag == aacCodec && extra.size() >= 4 + 2) // four bytes of padding before the configuration
            extra = extra.sliced(4);
        sound.SetFormat({ isNumber ? tag : uint16_t(16), channels, uint32_t(samplesPerUnit), header.ReadLE32(),
                            blockAlign, bits, 0 },
            extra);
    }
}

void TOgmMapping::ReadMediaType(QByteArrayView first)
{
    // Only the first 32 bits of the format's GUID are compared.
    const uint32_t formatType = ReaderAt(first, 96).ReadLE32();
    TByteReader block = ReaderAt(first, 124);
    if (formatType == FORMAT_VideoInfo.a && first.size() >= 184) {
        block.Skip(offsetof(VideoInfoHeader, AvgTimePerFrame));
        Kind = Pictures;
        UnitTime = UnitTimeOf(double(block.ReadLE64()) / second);
        block.Skip(4); // the size of the bitmap's header
        const auto width = int(block.ReadLE32()), height = int(block.ReadLE32());
        block.Skip(2); // planes
        const int bits = block.ReadLE16();
        pictures.SetFormat(ReaderAt(first, 68).ReadLE32(), width, height, {}, bits ? bits : 24);
    } else if (formatType == FORMAT_WaveFormatEx.a) {
        // Braces evaluate in order, as the fields stand in the stream. Kind keeps its default, as
        // in the mappings of Vorbis, Speex and FLAC.
        const WaveFormat wave { block.ReadLE16(), block.ReadLE16(), block.ReadLE32(), block.ReadLE32(),
            block.ReadLE16(), block.ReadLE16(), block.ReadLE16() };
        UnitTime = UnitTimeOf(1.0 / std::max(wave.nSamplesPerSec, 1u));
        sound.SetFormat(wave, block.View(wave.cbSize));
    } else {
        throw EHandOver("a media type is not known");
    }
}

} // namespace

std::unique_ptr<TOggMapping> RecogniseOggStream(QByteArrayView packet, const TOggLibrary& library)
{
    if (HasAt(packet, 1, "vorbis")) {
        // The constructor doesn't take the first packet, unlike those for Speex, Theora and FLAC,
        // so it is handed over here.
        auto vorbis = std::make_unique<TVorbisMapping>(library);
        vorbis->TakeHeader(packet);
        return vorbis;
    }
    if (packet.size() >= 80 && packet.startsWith("Speex"))
        return std::make_unique<TSpeexMapping>(packet);
    if (HasAt(packet, 1, "theora"))
        return std::make_unique<TTheoraMapping>(packet);
    if (packet.size() >= 51 && HasAt(packet, 1, "FLAC"))
        return std::make_unique<TFlacMapping>(packet);
    if (packet.startsWith("fishead")) // the skeleton only describes the others
        return nullptr;

    auto ogm = std::make_unique<TOgmMapping>();
    const bool isNamed = HasAt(packet, 1, "video") || HasAt(packet, 1, "audio") || HasAt(packet, 1, "text");
    // The format block starts at 124 and a wave format without extra data has 18 bytes, hence 142.
    if (packet.size() >= 142 && HasAt(packet, 1, "Direct Show Samples embedded in Ogg"))
        ogm->ReadMediaType(packet);
    else if (packet.size() > 56 && (packet[0] & 7) == 1 && isNamed)
        ogm->ReadStreamHeader(packet);
    else
        throw EHandOver("codec \""
            + QString::fromLatin1(packet.first(std::min<qsizetype>(packet.size(), 8)))
                  .remove(QRegularExpression("[^!-~]"))
            + "\" is not known");
    return ogm;
}

// https://xiph.org/vorbis/doc/v-comment.html, https://wiki.xiph.org/Chapter_Extension
void ApplyOggComments(QByteArrayView comments, TDemuxTrack& track, std::vector<TDemuxChapter>& chapters)
{
    // Sorted by number, whatever the order of the comments.
    std::map<int, TDemuxChapter> numbered;
    QString title;
    TByteReader block(comments);
    block.Skip(block.ReadLE32()); // the vendor
    for (uint32_t count = block.ReadLE32(); count > 0 && !block.HasRunOut(); count--) {
        const QByteArrayView comment = block.View(block.ReadLE32());
        const qsizetype sign = comment.indexOf('=');
        if (sign < 0)
            continue;
        const QByteArray key = comment.first(sign).toByteArray().toUpper();
        const auto value = [&] { return TagText(comment.sliced(sign + 1)); };
        if (key == "METADATA_BLOCK_PICTURE") {
            throw EHandOver("a cover picture");
        } else if (key == "LANGUAGE") {
            (value().size() == 3 ? track.Language : track.Name) = value();
        } else if (key == "TITLE") {
            title = value();
        } else if (key.startsWith("CHAPTER") && key.endsWith("NAME")) {
            // CHAPTER01NAME leaves 01, which is chapter 1. A name counts only if the chapter's
            // time came before it.
            if (const auto found = numbered.find(key.mid(7).chopped(4).toInt()); found != numbered.end())
                found->second.Name = value();
        } else if (const QStringList clock = key.startsWith("CHAPTER") ? value().split(':') : QStringList();
                   clock.size() == 3) {
            bool isNumber = false;
            const int number = key.mid(7).toInt(&isNumber);
            // CHAPTER02=00:01:30.500 makes chapter 2 start at 90.5 s, or 90500 ms.
            const double seconds = clock[0].toDouble() * 3600 + clock[1].toDouble() * 60 + clock[2].toDouble();
            if (isNumber && seconds >= 0 && seconds < 1e9)
                numbered[number].Start = std::llround(seconds * 1000) * millisecond;
        }
    }
    if (track.Name.isEmpty())
        track.Name = title;
    // Chapters already in the list give way only if this stream brings its own.
    if (!numbered.empty())
        chapters.clear();
    for (const auto& [number, chapter] : numbered)
        chapters.push_back(chapter);
}

#endif
