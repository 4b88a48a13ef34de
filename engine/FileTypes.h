// The types of files that the player offers to open, as a person has chosen them.
#pragma once

#include "core/settings/Option.h"

#include <QStringList>

#include <array>

struct TFileTypeOptions : TOptionGroup {
    static constexpr auto Home = &TSettingsStore::OpenIdentity;

    // "AVI;MKV", and whether the group takes part.
    struct TGroup {
        TGroup(TOptionGroup& group, const char* name, const char* extensions, bool isUsed);

        TOption<QString> Extensions;
        TOption<bool> IsUsed;
    };
    TGroup Video, Audio, Image, PlayList, Subtitle, DiscImage, Other;

    TFileTypeOptions();

    QString GetMediaFileMask() const;       // "*.AVI;*.MKV": everything that takes part
    QString OpenDialogFilter() const;       // "all that can be opened|*.AVI;...|video files|*.AVI;...|all files|*.*"
    QStringList SubtitleExtensions() const; // ".smi", in the order in which they are tried; without ".idx"
    bool IsSubtitleFileName(const QString& name) const;
    bool IsMusicFileName(const QString& name) const;
    bool MayBeMusic(const QString& name) const; // an address needn't say what it is

private:
    std::array<const TGroup*, 7> Groups() const
    {
        return { &Video, &Audio, &Image, &PlayList, &Subtitle, &DiscImage, &Other };
    }
};

QStringList SplitNames(const QString& list);                    // at blanks, commas and semicolons
bool IsOfTypes(const QString& name, const QString& extensions); // of a file or an address; "MP3;OGG"
