// A document made from text, as most tests need one.
#pragma once

#include "subtitles/SubtitleTrack.h"

#include <gtest/gtest.h>

inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }

struct TDocument {
    std::recursive_mutex Lock;
    TSubtitleTrack Track { Lock };

    explicit TDocument(const QString& text = {}, const TSubtitleLoading& how = {})
    {
        if (!text.isEmpty()) {
            EXPECT_TRUE(Track.LoadFromText(text, "a.smi", how));
        }
    }

    // "1000 text|2500 " for a class, lines separated by "|" and breaks shown as "/".
    QString Lines(int classIndex = 0) const
    {
        QStringList lines;
        for (const TCaptionLine& line : Track.Classes.at(size_t(classIndex)).Lines)
            lines << QString::number(line.Start) + " " + QString(line.Text).replace('\r', '/');
        return lines.join('|');
    }

    QString Names() const
    {
        QStringList names;
        for (const TCaptionClassList& list : Track.Classes)
            names << list.Name;
        return names.join(' ');
    }
};
