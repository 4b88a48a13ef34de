#include "capture/recording/ContainerFile.h"

#include "capture/CaptureFiles.h"
#include "platform/text/Files.h"

extern "C" {
#include <libavutil/opt.h>
}

namespace {

constexpr int bufferSize = 1 << 16;

// Without it, nothing of the file can be played.
bool HasIndexAtEnd(const AVOutputFormat& format)
{
    const std::string_view name = format.name;
    return name == "mp4" || name == "mov";
}

} // namespace

TContainerFile::TContainerFile(const QString& wanted, const char* format)
    : name(CreateNewFile(file, wanted))
{
    AVFormatContext* made = nullptr;
    CheckResult(avformat_alloc_output_context2(&made, nullptr, format, nullptr));
    context.reset(made);
    auto* buffer = static_cast<uint8_t*>(av_malloc(bufferSize));
    output.reset(buffer ? avio_alloc_context(buffer, bufferSize, 1, this, nullptr, WriteBytes, Seek) : nullptr);
    CheckResult(output ? 0 : AVERROR(ENOMEM));
    context->pb = output.get();
    if (context->oformat->priv_class)
        av_opt_set(context->priv_data, "rf64", "auto", 0); // a WAV past 4 GB
}

TContainerFile::~TContainerFile()
{
    if (!hasBegun)
        RemoveFile(name);
}

void TContainerFile::TFree::operator()(AVIOContext* output) const
{
    av_free(output->buffer);
    avio_context_free(&output);
}

bool TContainerFile::WantsGlobalHeader() const { return context->oformat->flags & AVFMT_GLOBALHEADER; }

AVStream& TContainerFile::AddStream(const ParametersPtr& parameters, AVRational timeBase)
{
    Check(parameters != nullptr);
    AVStream* stream = avformat_new_stream(context.get(), nullptr);
    CheckResult(stream ? avcodec_parameters_copy(stream->codecpar, parameters.get()) : AVERROR(ENOMEM));
    stream->time_base = timeBase;
    stream->sample_aspect_ratio = parameters->sample_aspect_ratio;
    if (parameters->codec_id != AV_CODEC_ID_MP3) // there, players skip the encoder's padding only if they know its name
        av_dict_set(&stream->metadata, "ENCODER", "Vantorel", 0);
    return *stream;
}

void TContainerFile::Begin()
{
    CheckResult(avformat_write_header(context.get(), nullptr));
    hasBegun = true;
}

void TContainerFile::Write(PacketPtr packet, const AVStream& stream)
{
    packet->stream_index = stream.index;
    CheckResult(av_interleaved_write_frame(context.get(), packet.get()));
}

void TContainerFile::Finish()
{
    if (hasBegun && !std::exchange(isOver, true))
        CheckResult(av_write_trailer(context.get()));
}

void TContainerFile::Check(bool isEncoded) const
{
    if (!isEncoded)
        throw ECaptureFailure::OfEncoder(name);
}

// What has got into a file before the disk was full can be played, once its head knows its length.
void TContainerFile::CheckResult(int result)
{
    if (!failure.isEmpty()) {
        hasBegun &= !HasIndexAtEnd(*context->oformat);
        if (!hasBegun)
            throw ECaptureFailure::OfFile(name, failure);
        if (!std::exchange(isOver, true))
            av_write_trailer(context.get());
        throw ECaptureFailure::OfRest(name, failure);
    }
    if (result >= 0)
        return;
    char text[AV_ERROR_MAX_STRING_SIZE];
    av_make_error_string(text, sizeof text, result);
    if (!hasBegun || std::exchange(isOver, true))
        throw ECaptureFailure::OfFile(name, text);
    av_write_trailer(context.get());
    throw ECaptureFailure::OfRest(name, text);
}

// libavformat never hears of a failure, or it wouldn't go back to the head. What would come behind it is dropped.
int TContainerFile::WriteBytes(void* self, WrittenByte* bytes, int count)
{
    auto& to = *static_cast<TContainerFile*>(self);
    if (!to.failure.isEmpty() && to.file.pos() >= to.size)
        return count;
    if (!WriteAll(to.file, { bytes, count }))
        to.failure = to.file.errorString();
    to.size = std::max<int64_t>(to.size, to.file.pos());
    return count;
}

int64_t TContainerFile::Seek(void* self, int64_t position, int whence)
{
    auto& in = *static_cast<TContainerFile*>(self);
    if (whence & AVSEEK_SIZE)
        return in.size;
    return whence == SEEK_SET && in.file.seek(position) ? position : AVERROR(EIO);
}
