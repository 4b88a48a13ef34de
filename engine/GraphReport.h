// Why an item, or a part of it, doesn't play: for a person, and as a text that can be passed on.
#pragma once

#include "core/texts/MessageTable.h"
#include "engine/GraphSetup.h"

struct TOpenJob;

inline constexpr TMessage cannotDecode { "ErrorMessage3", "이 파일을 재생할 코덱이 없거나 파일이 손상되었습니다." };

struct TGraphReport {
    QString FileName;
    QString Container; // what the file is by its first bytes; empty: unknown
    QString Sentence;  // what is wrong
    QString ErrorText; // what the graph said, with its number
    std::vector<TUnrenderedPin> Unrendered;

    QString Text() const; // all of it
};

TGraphReport ReportOf(const TOpenJob& job);

// A sentence for the picture and one for the sound, if it is missed and nobody can decode it. Empty: the codecs aren't
// to blame.
QString MissingCodecs(
    const std::vector<TUnrenderedPin>& unrendered, bool isPictureMissed = true, bool isSoundMissed = true);
