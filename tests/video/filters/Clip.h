// Raw 4:2:0 pictures in a row, as ffmpeg reads and writes them, and their way through the filters.
#pragma once

#include "video/filters/PixelPlane.h"
#include "video/transform/FilterPasses.h"
#include "video/transform/Planes.h"
#include "video/transform/VideoFilterSettings.h"

// "DeInterlace=7 TomsMoVertF": a name alone is switched on.
inline TFilterChoice ChoiceOf(const QString& values, bool postProcessesAfterResize = false)
{
    TVideoFilterSettings settings;
    for (const QString& word : values.split(' ', Qt::SkipEmptyParts)) {
        const auto row = std::ranges::find(settings.Rows(), word.section('=', 0, 0), &TOptionRow::Name);
        if (row == settings.Rows().end())
            qFatal("No such setting: %s", qPrintable(word));
        (*row)->Take(word.contains('=') ? word.section('=', 1).toInt() : 1);
    }
    return { settings, postProcessesAfterResize };
}

struct TClip {
    QSize Size;
    QByteArray Bytes;

    qsizetype PictureBytes() const
    {
        return Size.width() * Size.height() + 2 * ((Size.width() + 1) / 2) * ((Size.height() + 1) / 2);
    }
    int Count() const { return int(Bytes.size() / PictureBytes()); }
    QString AsInput() const
    {
        return QString("-f rawvideo -pix_fmt yuv420p -s %1x%2").arg(Size.width()).arg(Size.height());
    }

    void Read(int index, TPlanarImage& picture) const
    {
        const char* from = Bytes.constData() + index * PictureBytes();
        for (const TPixelPlane& plane : PlanesOf(picture)) {
            for (int y = 0; y < plane.Height; y++, from += plane.Width)
                std::memcpy(plane.Row(y), from, size_t(plane.Width));
        }
    }
    void Add(const TPlanarImage& picture)
    {
        for (const TPixelPlane& plane : PlanesOf(picture)) {
            for (int y = 0; y < plane.Height; y++)
                Bytes.append(reinterpret_cast<const char*>(plane.Row(y)), plane.Width);
        }
    }

    TClip Through(TFilterPasses& passes, const TFilterChoice& choice) const
    {
        TClip result { Size, {} };
        const auto picture = MakePlanar(Size);
        for (int i = 0; i < Count(); i++) {
            Read(i, *picture);
            passes.RunFiltersAfterResize(*picture, choice);
            result.Add(*picture);
        }
        return result;
    }
    TClip With(const QString& values) const
    {
        TFilterPasses passes;
        return Through(passes, ChoiceOf(values));
    }
};
