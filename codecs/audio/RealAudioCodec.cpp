/*
 * Decodes RealAudio by undoing its interleaving before libavcodec sees the data. Open finds the
 * Real header in the media type, picks the codec by its four letters and opens the base class with
 * what the header says. Decode gathers packets in rows until a block is full, has InOrder
 * rearrange it, and DecodeBlock cuts it into frames for the base class. Streams without
 * interleaving go there directly.
 */
#include "codecs/audio/RealAudioCodec.h"

#include "demux/real/RealInterleaving.h"

#include <algorithm>

namespace {

constexpr struct {
    uint32_t Name;
    AVCodecID Codec;
} codecs[] = {
    { FourCC("14_4"), AV_CODEC_ID_RA_144 },
    { FourCC("28_8"), AV_CODEC_ID_RA_288 },
    { FourCC("cook"), AV_CODEC_ID_COOK },
    { FourCC("sipr"), AV_CODEC_ID_SIPR },
    { FourCC("atrc"), AV_CODEC_ID_ATRAC3 },
    { FourCC("raac"), AV_CODEC_ID_AAC },
    { FourCC("racp"), AV_CODEC_ID_AAC },
}; // of AC-3 the splitter has a type of its own

constexpr int siproFrames[] = { 29, 19, 37, 20 }; // bytes, by flavour

int FrameSizeOf(const TRealAudioHeader& header)
{
    switch (header.Codec) {
    case FourCC("28_8"):
        // The limit keeps a huge size from turning negative as an int.
        return int(std::min<uint32_t>(header.CodedFrameSize, INT32_MAX));
    case FourCC("sipr"):
        // An unknown flavour gives 0, which Open refuses for an interleaved stream.
        return header.Flavour < std::ssize(siproFrames) ? siproFrames[header.Flavour] : 0;
    default:
        return header.SubPacketSize;
    }
}

} // namespace

bool TRealAudioCodec::Open(int codecId, const MediaType& type)
{
    const QByteArrayView block(type.format);
    // The search starts behind the WaveFormat, whose own bytes can't then be taken for the mark.
    const qsizetype begin = type.As<WaveFormat>() ? block.indexOf(".ra\xFD", sizeof(WaveFormat)) : -1;
    const auto found = begin < 0 ? std::nullopt : ReadRealAudioHeader(block.sliced(begin));
    if ((codecId != audioReal && codecId != audioCook) || !found)
        return false;
    header = *found;
    const auto codec = std::ranges::find_if(codecs, [&](const auto& one) { return one.Name == header.Codec; });
    const ParametersPtr track(avcodec_parameters_alloc());
    if (codec == std::end(codecs) || !track)
        return false;
    if (header.IsInterleaved()) {
        // "Int0" needs no rearranging, so it may do without a block size; each packet is then cut
        // up by itself.
        const bool isInOrder = header.Interleaver == FourCC("Int0");
        blockSize = InterleavedBlockSize(header);
        frameSize = FrameSizeOf(header);
        if (frameSize <= 0 || (blockSize <= 0 && !isInOrder))
            return false;
    }
    track->codec_type = AVMEDIA_TYPE_AUDIO;
    track->codec_id = codec->Codec;
    track->sample_rate = header.SampleRate;
    track->block_align = frameSize;
    av_channel_layout_default(&track->ch_layout, header.Channels);
    const QByteArray extra = header.IsAac() ? RealAacConfigurationOf(header, block.sliced(begin))
                                            : RealCodecDataOf(header, block.sliced(begin));
    // libavcodec may read past the extra data, so zeros follow it, which extradata_size doesn't
    // count. The track owns the memory.
    track->extradata = static_cast<uint8_t*>(av_mallocz(size_t(extra.size()) + AV_INPUT_BUFFER_PADDING_SIZE));
    if (!track->extradata)
        return false;
    std::ranges::copy(extra, track->extradata);
    track->extradata_size = int(extra.size());
    return OpenTrack(*track);
}

bool TRealAudioCodec::Decode(const AVPacket* packet, ISoundSink& sink)
{
    if (!packet || !frameSize)
        return TLibAVCodecAudio::Decode(packet, sink);
    if (packet->flags & AV_PKT_FLAG_KEY) // a block begins, whatever is missing of the last
        rows.clear();
    // The block's first packet is kept for its time, which DecodeBlock needs once the block is
    // full.
    if (rows.isEmpty())
        first.reset(av_packet_clone(packet));
    rows.append(reinterpret_cast<const char*>(packet->data), packet->size);
    if (rows.size() < blockSize)
        return true;
    const QByteArray block = std::exchange(rows, {});
    // A block that has grown too long can't be rearranged and is dropped; rows is already empty
    // for the next.
    return first && (!blockSize || block.size() == blockSize)
        && DecodeBlock(blockSize ? InOrder(header, block) : block, sink);
}

bool TRealAudioCodec::DecodeBlock(const QByteArray& block, ISoundSink& sink)
{
    bool isFine = true;
    // A rest shorter than a frame is left out: 100 bytes in frames of 29 give three, and 13
    // remain.
    for (qsizetype at = 0; at + frameSize <= block.size(); at += frameSize) {
        const PacketPtr frame(av_packet_alloc());
        if (!frame || av_new_packet(frame.get(), frameSize) < 0)
            return false;
        std::copy_n(block.constData() + at, frameSize, frame->data);
        frame->time_base = first->time_base;
        // The packet's time holds for the first frame alone; the others follow on without one.
        frame->pts = at ? AV_NOPTS_VALUE : first->pts;
        isFine &= TLibAVCodecAudio::Decode(frame.get(), sink);
    }
    return isFine;
}

void TRealAudioCodec::Flush()
{
    TLibAVCodecAudio::Flush();
    // The rows of the old place mustn't be completed with packets of the new one.
    rows.clear();
}
