// Where a skin's files come from: an archive "Name.vsf", a folder "*Name", or the skin that is built into the player.
// What a skin lacks comes from the built-in one, except layouts and cursors.
#pragma once

#include "core/streams/ZipArchive.h"

#include <QByteArray>
#include <QFile>
#include <QStringList>

#include <memory>
#include <optional>

class TColorTheme;
class TPixels;
class TIniFile;

class TSkinPackage {
public:
    explicit TSkinPackage(const TColorTheme& theme);
    std::unique_ptr<TSkinPackage> Twin() const; // reads the same files by itself, on another thread

    // Every skin that can be chosen, sorted.
    QStringList List() const;
    static QString CaptionOf(const QString& name); // for a person
    static QString PlaceOf(const QString& name);   // its archive or folder; empty: the built-in one, or there is none
    static QString DefaultFor(double scale);       // the default skin, as it was drawn for about that size; 1 is 100 %

    // Makes a skin the current one. A name that matches nothing stands for the built-in one.
    void Select(const QString& name);
    const QString& Name() const { return name; }
    const QString& Place() const { return place; } // as it was found then, for the user's folder may hang meanwhile

    // Copies an archive into the user's skins and returns its name; the reason when it can't.
    std::optional<QString> Install(const QString& fileName, QString& error);

    // An optional file isn't looked for elsewhere when a folder lacks it.
    std::optional<QByteArray> Find(const QString& fileName, bool isOptional = false) const;
    std::optional<TIniFile> LoadLayout(const QString& fileName, bool isOptional = false) const;
    std::optional<TIniFile> LoadBuiltInLayout(const QString& fileName) const;

    static constexpr int64_t MostPixels = 64 << 20; // of a layout's pictures: a few bytes may stand for any number

    // In the colours of the theme. Empty when it is missing or damaged; one that is wanted is then remembered below.
    enum TPictureUse { Wanted, Optional };
    void LoadDIB(const QString& fileName, TPixels& picture, TPictureUse use = Wanted, bool isRecoloured = true);

    void CallDamaged();
    QStringList TakeMissing(); // or damaged, since the last call

private:
    const TColorTheme& theme;
    QString name, place;
    TZipArchive archive; // empty: the skin is a folder or the built-in one
    QString archivePath;
    QFile builtInFile;
    TZipArchive builtIn;
    mutable QStringList missing;
};
