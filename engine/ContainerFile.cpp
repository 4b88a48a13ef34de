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

TMediaTags ReadContainerTags(const QString& fileName, std::stop_token stop)
{
    const auto context = OpenContainerFile(fileName, stop);
    if (!context)
        return {};
    const auto text = [&](const char* key) {
        const AVDictionaryEntry* entry = av_dict_get(context->metadata, key, nullptr, 0);
        if (!entry && context->nb_streams > 0) // Ogg keeps them with the stream
            entry = av_dict_get(context->streams[0]->metadata, key, nullptr, 0);
        return entry ? QString::fromUtf8(entry->value) : QString();
    };
    TMediaTags tags;
    tags.Title = text("title");
    tags.Artist = text("artist");
    tags.Album = text("album");
    tags.TrackText = text("track");
    tags.TrackNumber = tags.TrackText.section(u'/', 0, 0);
    tags.Year = text("date");
    tags.Genre = text("genre");
    tags.Comment = text("comment");
    return tags;
}
