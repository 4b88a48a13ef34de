// What a file with tags is called.
#pragma once

#include "engine/TitleFormat.h"

struct TMediaTags;
struct TPlayer;

// Formats a title by "AdvTitleFormat" (engine/TitleFormat.h); without one "Artist - Title(Album)", as far as the tags
// say it. Empty where a song without a title would leave nothing but "Artist - ": its file's name says more.
QString FormatTagTitle(const TPlayer& player, const QString& fileName, const TMediaTags& tags);
QString FormatTagTitle(const TPlayer& player, const QString& fileName, const TMediaTags& tags, const QString& format,
    const TTitleFields& first = {});

QString WithoutNumber(const QString& title); // "Song" for "[2/12] Song", as the window shows an entry of a list
