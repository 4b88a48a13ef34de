// A film that plays through the machine's decoder, the transform and the plain renderer onto a screen in memory.
#pragma once

#include "filterbase/graph/GraphTools.h"
#include "platform/filters/CodecTypes.h"
#include "platform/filters/MachineFilters.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/graph/Formats.h"
#include "tests/Media.h"
#include "video/transform/Overlays.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"
#include "video/transform/VideoTransform.h"

class ChoosyRenderer : public PictureRenderer {
public:
    Guid Only; // empty: any layout

protected:
    bool AcceptsInput(const MediaType& type) const override
    {
        return (Only == Guid {} || type.subtype == Only) && PictureRenderer::AcceptsInput(type);
    }
};

struct Rig {
    Rig()
    {
        Options.NoMarginCaption.Use(false);
        Options.DoubleSampling.Use(TTransformOptions::ResizeNever);
    }

    // It stands paused on its first picture.
    void Open(const QString& file, Guid only = {})
    {
        RegisterMachineFilters();
        Renderer->SetScreen(Shows);
        ASSERT_TRUE(Succeeded(Graph.Add(Renderer, "Renderer")) && Succeeded(RenderFile(Graph, file)));
        OutputPin& decoded = *Renderer->Input().Peer();
        Renderer->Only = only;
        ASSERT_TRUE(Succeeded(Graph.Disconnect(decoded)) && Succeeded(Graph.Add(Transform, "Transform"))
            && Succeeded(Graph.ConnectDirect(decoded, Transform->Input()))
            && Succeeded(Graph.ConnectDirect(Transform->Output(), Renderer->Input())));
        ASSERT_TRUE(Succeeded(Graph.Pause()) && Graph.Settle() && Until([&] { return Shown().plane[0]; }));
    }

    template <class Ready> static bool Until(Ready ready)
    {
        for (int i = 0; i < 10'000 && !ready(); i++)
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        return bool(ready());
    }

    Frame Shown() const { return Shows->Shown(); }

    // The decoder's picture that the screen holds; null: it holds a copy.
    const AVFrame* Decoded() const
    {
        const SampleRef sample = Renderer->ShownSample();
        const auto* source = sample && sample->Planes() ? sample->Planes()->source.get() : nullptr;
        const auto* decoded = dynamic_cast<const FrameSource*>(source);
        return decoded && Shown().plane[0] == decoded->frame->data[0] ? decoded->frame.get() : nullptr;
    }

    QByteArray Bytes() const // as ffmpeg writes raw video
    {
        const Frame frame = Shown();
        QByteArray bytes(av_image_get_buffer_size(frame.format, frame.size.width(), frame.size.height(), 1), 0);
        av_image_copy_to_buffer(reinterpret_cast<uint8_t*>(bytes.data()), int(bytes.size()), frame.plane, frame.pitch,
            frame.format, frame.size.width(), frame.size.height(), 1);
        return bytes;
    }

    QTemporaryDir SettingsFolder;
    TSettingsStore Settings { SettingsFolder.path() + "/settings.ini" };
    TTransformOptions& Options = Settings.Options().Get<TTransformOptions>();
    TVideoFilterSettings& Filters = Settings.Options().Get<TVideoFilterSettings>();
    std::shared_ptr<Screen> Shows = std::make_shared<Screen>(nullptr, QSize(320, 240));
    std::shared_ptr<ChoosyRenderer> Renderer = std::make_shared<ChoosyRenderer>();
    std::shared_ptr<TVideoTransform> Transform = std::make_shared<TVideoTransform>(TFilterContext { &Settings });
    FilterGraph Graph;
};

inline QString Pattern(const QString& size = "320x240", const QString& pixels = "yuv420p", const QString& more = "null")
{
    return Media(QStringLiteral("pattern-%1-%2-%3.mkv").arg(size, pixels).arg(qHash(more)),
        QStringLiteral("-f lavfi -i testsrc2=s=320x240:r=25:d=0.4 -vf scale=%1,setsar=1,%3 -pix_fmt %2 -c:v ffv1")
            .arg(size, pixels, more));
}

inline QByteArray FirstPicture(const QString& file, const QString& filters, const QString& pixels = "yuv420p")
{
    return Shell(QStringLiteral("ffmpeg -v error -i '%1' -vf %2 -frames:v 1 -pix_fmt %3 -f rawvideo -")
                     .arg(file, filters, pixels));
}
