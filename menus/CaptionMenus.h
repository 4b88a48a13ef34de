// The menus of subtitles, and their rows in other menus.
#pragma once

#include "commands/MenuNode.h"
#include "engine/CurrentSubtitles.h"

TMenuNode CaptionControlMenu(TPlayer& player);
TMenuNode CaptionLangMenu(TPlayer& player);
TMenuNode::TRows SubtitleStreamRows(TPlayer& player); // those inside the open item
void SelectSubtitleClass(TPlayer& player, int index); // -1: by the preferred languages

// Files.
TMenuNode OpenCaptionRow(TPlayer& player, const QString& name, const QString& keys = {});
TMenuNode CaptionReadMenu(TPlayer& player);
TMenuNode CaptionSaveMenu(TPlayer& player);
void AskForSubtitles(TPlayer& player, TCurrentSubtitles::TLoadMode mode);

// Moving by lines.
TMenuNode CaptionJumpRow(TPlayer& player, int step); // -1 or 1
TMenuNode RepeatCaptionRow(TPlayer& player);
