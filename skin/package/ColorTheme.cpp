#include "skin/package/ColorTheme.h"

#include "core/settings/IniFile.h"
#include "filterbase/pictures/Pixels.h"
#include "video/filters/RgbColors.h"

#include <QRandomGenerator>

namespace {

int WrapHue(int degrees) { return ((degrees + 180) % 360 + 360) % 360 - 180; }

// "0, 64" is hue and saturation, "50,50,50" red, green and blue.
TColorTheme::TValues ParseTheme(const QString& text)
{
    const QStringList parts = text.split(',');
    const auto part = [&](int i, int standard) {
        bool isNumber;
        const int number = parts.value(i).trimmed().toInt(&isNumber);
        return isNumber ? number : standard;
    };
    TColorTheme::TValues values;
    values.UsesHue = parts.size() < 3;
    if (values.UsesHue) {
        values.Hue = WrapHue(part(0, 0));
        values.Saturation = part(1, 128);
    } else {
        values.Red = part(0, 0);
        values.Green = part(1, 0);
        values.Blue = part(2, 0);
    }
    return values;
}

} // namespace

TColorTheme::TList TColorTheme::ListIn(const TIniFile& file)
{
    constexpr qsizetype mostThemes = 500; // each is a row of a menu
    TList list;
    for (const QString& theme : file.ReadSection(u"ColorTheme").mid(0, mostThemes)) {
        if (!theme.isEmpty())
            list.emplace_back(theme, file.ReadString(u"ColorTheme", theme));
    }
    return list;
}

bool TColorTheme::TakeList(const TIniFile& file)
{
    themes = ListIn(file);
    return !themes.empty();
}

void TColorTheme::TakeOwnList(const TIniFile& file) { own = ListIn(file); }

QStringList TColorTheme::Names() const
{
    QStringList names;
    for (const TList* list : { &themes, &own }) {
        for (const auto& [theme, text] : *list) {
            if (!names.contains(theme, Qt::CaseInsensitive))
                names.append(theme);
        }
    }
    return names;
}

QString TColorTheme::TextOf(const QString& theme) const
{
    for (const TList* list : { &own, &themes }) {
        for (const auto& [listed, text] : *list) {
            if (listed.compare(theme, Qt::CaseInsensitive) == 0 && !text.isEmpty())
                return text;
        }
    }
    return {};
}

QString TColorTheme::ListText() const
{
    QString file = "[ColorTheme]\n; Name=hue,saturation\n; Name=red,green,blue\n";
    for (const auto& [theme, text] : themes)
        file += "; " + theme + '=' + text + '\n';
    return file;
}

bool TColorTheme::IsListed() const
{
    return name.isEmpty() || name == Random || name == OfUser || !TextOf(name).isEmpty();
}

void TColorTheme::Choose(const QString& newName)
{
    name = newName;
    if (name == OfUser)
        return;
    const bool usesHue = Values.UsesHue; // none and random keep the kind of theme
    if (name.isEmpty()) {
        Values = { .UsesHue = usesHue };
    } else if (name == Random) {
        QRandomGenerator& random = *QRandomGenerator::global();
        const auto offset = [&] { return random.bounded(-32, 32); };
        Values = { usesHue, random.bounded(-180, 180), random.bounded(120), offset(), offset(), offset() };
    } else if (const QString text = TextOf(name); !text.isEmpty()) {
        Values = ParseTheme(text);
    }
}

void TColorTheme::ChooseNext()
{
    const QStringList names = Names();
    if (names.isEmpty())
        Choose(Random);
    else
        Choose(names[(names.indexOf(name) + 1) % names.size()]);
}

void TColorTheme::Apply(TPixels& picture) const
{
    const std::span pixels(picture.Bits(), size_t(picture.Width()) * size_t(picture.Height()));
    if (Values.UsesHue)
        AdjustHueSaturationRGB32(pixels, WrapHue(Values.Hue), Values.Saturation);
    else
        AddRGB32ChannelOffsets(pixels, Values.Red, Values.Green, Values.Blue);
    picture.ApplyAlphaMask();
}
