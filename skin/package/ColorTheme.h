// Recolours the skin's pictures as they are loaded: turns and stretches their colours, or shifts the three channels.
#pragma once

#include <QString>
#include <QStringList>

#include <utility>
#include <vector>

class TPixels;
class TIniFile;

class TColorTheme {
public:
    inline static const QString Random = "__RandomColorTheme__"; // new colours for every layout and every item
    inline static const QString OfUser = "__UserDefineTheme__";

    struct TValues {
        bool UsesHue = true;              // else the offsets
        int Hue = 0;                      // degrees, -180 to 180
        int Saturation = 64;              // 0 to 128; 64 leaves the colours as they are
        int Red = 0, Green = 0, Blue = 0; // -127 to 127

        bool operator==(const TValues&) const = default;
    };
    TValues Values; // to be set by hand when the theme is the user's own

    // The themes that the skin brings, from a section "ColorTheme". False: it has none.
    bool TakeList(const TIniFile& file);
    void TakeOwnList(const TIniFile& file); // a person's, whatever the skin: of one name, this one counts
    QStringList Names() const;
    QString ListText() const; // a file to begin with: such a section, with the skin's themes as comments

    // An empty name is no theme. A name that isn't in the lists keeps the colours. Nothing is recoloured by this.
    void Choose(const QString& name);
    bool IsListed() const; // or one that needs no list
    void ChooseNext();     // of the list; a random one when it is empty
    const QString& Name() const { return name; }

    void Apply(TPixels& picture) const; // also puts its transparency in force

private:
    using TList = std::vector<std::pair<QString, QString>>;
    static TList ListIn(const TIniFile& file);
    QString TextOf(const QString& theme) const;

    TList themes, own;
    QString name;
};
