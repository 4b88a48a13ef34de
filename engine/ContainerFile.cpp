#include "engine/ContainerFile.h"

#include "platform/filters/Ffmpeg.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

std::shared_ptr<AVFormatContext> OpenContainerFile(const QString& fileName, std::stop_token& stop)
{
    if (const auto file = LookAt(fileName); !file || file->Size == 0) // what is read from a pipe is lost to the film
        return {};
    AVFormatContext* opened = avformat_alloc_context();
    opened->interrupt_callback.opaque = &stop;
    opened->interrupt_callback.callback = [](void* opaque) {
        return int(static_cast<std::stop_token*>(opaque)->stop_requested());
    };
    const QByteArray name = "file:" + NativeName(fileName);
    if (avformat_open_input(&opened, name.constData(), nullptr, nullptr) < 0)
        return {};
    return { opened, [](AVFormatContext* context) { avformat_close_input(&context); } };
}

bool HoldsOnlySubtitles(const QString& fileName, std::stop_token stop)
{
    const auto file = OpenContainerFile(fileName, stop);
    const std::span<AVStream*> streams = file ? std::span(file->streams, file->nb_streams) : std::span<AVStream*>();
    return !streams.empty() && std::ranges::all_of(streams, [](const AVStream* stream) {
        return stream->codecpar->codec_type == AVMEDIA_TYPE_SUBTITLE;
    });
}
