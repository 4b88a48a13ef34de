// The other text formats, written as lines of SAMI. Each converter knows its own format and gives nothing for any
// other, so a loader tries them in turn.
#pragma once

#include "subtitles/SamiWriter.h"
#include "subtitles/SubtitleTrack.h"

#include <span>

struct TTextLines : std::span<const QStringView> {
    TTextLines(const std::vector<QStringView>& lines, double frameRate = SubtitleFrameRate)
        : span(lines)
        , FrameRate(frameRate)
    {
    }
    double FrameRate; // of the film, by which its pictures are counted
};

TSamiLines ConvertSsfToSami(TTextLines source, const QString& className);
// Also events of a stream inside the media, "Embded:" and their times in front; those of version 2 have a field more.
TSamiLines ConvertSsaToSami(TTextLines source, const QString& className, int streamVersion = 1);
TSamiLines ConvertSubViewerToSami(TTextLines source, const QString& className);
TSamiLines ConvertWebVttToSami(TTextLines source, const QString& className);
TSamiLines ConvertSubRipToSami(TTextLines source, const QString& className);
TSamiLines ConvertTimeCodeToSami(TTextLines source, const QString& className); // "{0:00:01}{0:00:03}text"
TSamiLines ConvertSetTimeToSami(TTextLines source, const QString& className);  // ";Set.Time.Start=1000"
TSamiLines ConvertMicroDvdToSami(TTextLines source, const QString& className);
bool CountsPicturesOfFilm(TTextLines microDvd); // some have times, or name a rate of their own
TSamiLines ConvertTmPlayerToSami(TTextLines source, const QString& className);
TSamiLines ConvertLrcToSami(TTextLines source, const QString& className);

// "{\i1}text\Nmore" is "<i>text<br>more", or "text<br>more" without tags. "{\an8}", at the top, is "<an 8>".
enum class TOverrides { ToTags, Strip };
QString ConvertSsaOverrides(QStringView text, TOverrides how = TOverrides::ToTags);
