// The machine's decoders make of the parsers' types and packets what they make of the file by themselves.
#include "demux/TrackTypes.h"
#include "demux/amr/AmrParser.h"
#include "demux/flv/FlvParser.h"
#include "demux/ogg/OggParser.h"
#include "demux/real/RealParsers.h"
#include "platform/filters/CodecTypes.h"
#include "tests/demux/AgainstFfprobe.h"

namespace {

// As a pin would be connected.
CodecPtr Connect(const std::vector<MediaType>& types, TDemuxContext& file)
{
    // The order of the types decides: the first that ParametersOf can translate is taken, even if
    // its decoder then fails to open.
    for (const MediaType& type : types) {
        if (const auto track = ParametersOf(type)) {
            // The tag is set here, and the test connects before it reads packets, so the parser
            // can know the chosen type when it makes them.
            file.ConnectedFormatTag = WaveTagOf(type);
            return OpenDecoder(*track);
        }
    }
    return nullptr;
}

// The first plane of all frames.
QByteArray Decoded(AVCodecContext& codec, const std::vector<TDemuxPacket>& packets)
{
    QByteArray all;
    const FramePtr frame(av_frame_alloc());
    for (const TDemuxPacket& each : packets) {
        const PacketPtr packet(av_packet_alloc());
        // This also allocates the padding behind the data that FFmpeg's decoders may read into.
        av_new_packet(packet.get(), int(each.Data.size()));
        std::ranges::copy(each.Data, packet->data);
        EXPECT_EQ(avcodec_send_packet(&codec, packet.get()), 0);
        // One packet may give several frames or none. All are fetched before the next packet, as a
        // decoder with a full output refuses more input.
        while (avcodec_receive_frame(&codec, frame.get()) == 0) {
            const auto* plane = reinterpret_cast<const char*>(frame->data[0]);
            // Rows can be longer in memory than the picture is wide, so only the width of each is
            // copied.
            for (int row = 0; row < frame->height; row++)
                all.append(plane + row * frame->linesize[0], frame->width);
            // A picture has no samples and sound has no height, so for either kind one of the two
            // steps adds nothing. One plane is enough for the sound, as it is mono.
            all.append(plane, frame->nb_samples * av_get_bytes_per_sample(codec.sample_fmt));
        }
    }
    return all;
}

} // namespace

TEST(PrivateTypes, DecodeToWhatFfmpegDecodes)
{
    const QString pictures = "-f lavfi -i testsrc2=s=160x128:d=0.4 ", sound = "-f lavfi -i anoisesrc=d=0.4:r=8000 ";
    // 20 frames of 13 bytes, a header and 12 of data. The literal is split because the digits
    // behind \x04 would otherwise be read as part of that number.
    const QString amr = FileOfBytes("made.amr",
        "#!AMR\n"
            + QByteArray("\x04"
                         "0123456789ab")
                  .repeated(20));
    // An empty raw also marks the films whose pictures are tested instead of sound.
    const struct {
        QString file;
        TParserProbe parser;
        QString raw; // the layout in which the decoder gives it
    } cases[] = {
        { Media("theora.ogv", pictures + "-vf crop=150:110 -c:v libtheora"), ProbeOggParser, "" },
        { Media("rv10.rm", pictures + "-c:v rv10"), ProbeRealMediaParser, "" },
        { Media("rv20.rm", pictures + "-c:v rv20"), ProbeRealMediaParser, "" },
        { Media("sorenson.flv", pictures + "-c:v flv"), ProbeFlvParser, "" },
        { Media("v.ogg", sound + "-c:a libvorbis"), ProbeOggParser, "f32le" },
        { Media("s.spx", sound + "-c:a libspeex"), ProbeOggParser, "f32le" },
        { Media("f.oga", sound + "-c:a flac -sample_fmt s16"), ProbeOggParser, "s16le" },
        { Media("dnet.rm", sound + "-c:a ac3 -ar 32000"), ProbeRealMediaParser, "f32le" },
        { Media("lpcj.rm", sound + "-c:a real_144"), ProbeRealMediaParser, "s16le" },
        { Media("swf.flv", sound + "-c:a adpcm_swf -ar 11025"), ProbeFlvParser, "s16le" },
        { Media("nelly.flv", sound + "-c:a nellymoser"), ProbeFlvParser, "f32le" },
        { amr, InstallAmrParser, "f32le" },
    };
    for (const auto& [name, parser, raw] : cases) {
        SCOPED_TRACE(name.toStdString());
        const auto file = Opened(BytesOfFile(name), parser);
        // This has to come before the packets are read, since it tells the file which type was
        // connected.
        const CodecPtr codec = Connect(raw.isEmpty() ? TypesOf(*file->Video()) : TypesOf(*file->Audio()), *file);
        ASSERT_TRUE(codec);
        const TAllPackets packets = ReadAllPackets(*file);
        // extractplanes=y leaves the brightness alone, which is the first plane that Decoded
        // collects. An empty output would be the beginning of anything, so it is ruled out below.
        const QByteArray theirs = Shell("ffmpeg -v error -i " + name
            + (raw.isEmpty() ? " -vf extractplanes=y -f rawvideo -" : " -f " + raw + " -"));
        // The padding at the end is cut by the filter, not here.
        EXPECT_TRUE(
            !theirs.isEmpty() && Decoded(*codec, raw.isEmpty() ? packets.Pictures : packets.Sound).startsWith(theirs));
    }
}
