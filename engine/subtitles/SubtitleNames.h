// What menus and windows call tracks, their classes and their files.
#pragma once

#include "core/texts/MessageTable.h"

class TSubtitleTrack;
struct TPlayer;

QString TrackName(const TSubtitleTrack& track);
QString StreamName(const QString& name); // of "eng(Commentary)", as tracks inside a film are called
QString ClassName(const TSubtitleTrack& track, int index);
QString SubtitleOpenFilter(const TPlayer& player); // of a file dialog

inline constexpr TMessage CaptionSaveFailed { "CaptionSaveFailed", "%s\n자막을 저장하지 못했습니다: %s" };
