#include "skin/package/ColorTheme.h"

#include "core/settings/MemWideIniFile.h"
#include "filterbase/pictures/FastDIB.h"

#include <QRandomGenerator>

#include <cmath>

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

int Byte(int value) { return std::clamp(value, 0, 255); }

template <class Change> void ForEachPixel(TFastDIB& picture, Change change)
{
    uint32_t* pixels = picture.Bits();
    const size_t count = size_t(picture.Width()) * size_t(picture.Height());
    for (size_t i = 0; i < count; ++i) {
        int red = pixels[i] >> 16 & 255, green = pixels[i] >> 8 & 255, blue = pixels[i] & 255;
        change(red, green, blue);
        pixels[i] = (pixels[i] & 0xFF000000) | uint32_t(Byte(red) << 16 | Byte(green) << 8 | Byte(blue));
    }
}

} // namespace

bool TColorTheme::TakeList(const TMemWideIniFile& file)
{
    const QStringList names = file.ReadSection(u"ColorTheme");
    if (names.isEmpty())
        return false;
    themes.clear();
    for (const QString& theme : names)
        if (!theme.isEmpty())
            themes.emplace_back(theme, file.ReadString(u"ColorTheme", theme));
    return true;
}

QStringList TColorTheme::Names() const
{
    QStringList names;
    for (const auto& [theme, text] : themes)
        names.append(theme);
    return names;
}

QString TColorTheme::ListText() const
{
    QString file = "[ColorTheme]\n; Name=hue,saturation\n; Name=red,green,blue\n";
    for (const auto& [theme, text] : themes)
        file += theme + '=' + text + '\n';
    return file;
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
    } else {
        for (const auto& [theme, text] : themes)
            if (theme.compare(name, Qt::CaseInsensitive) == 0 && !text.isEmpty())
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

void TColorTheme::Apply(TFastDIB& picture) const
{
    if (!Values.UsesHue) {
        ForEachPixel(picture, [this](int& red, int& green, int& blue) {
            red += Values.Red;
            green += Values.Green;
            blue += Values.Blue;
        });
    } else if (Values.Hue != 0 || Values.Saturation != 64) {
        const double angle = WrapHue(Values.Hue) * 3.1415926 / 180;
        const int sine = int(std::lrint(std::sin(angle) * 128)), cosine = int(std::lrint(std::cos(angle) * 128));
        const int saturation = Values.Saturation;
        ForEachPixel(picture, [=](int& red, int& green, int& blue) {
            const int light = (299 * red + 587 * green + 114 * blue) / 1000;
            const int blueness = (blue - light) * 565 / 1000, redness = (red - light) * 713 / 1000;
            const int turnedBlue = blueness * cosine / 128 + redness * sine / 128;
            const int turnedRed = redness * cosine / 128 - blueness * sine / 128;
            const int u = Byte(turnedBlue * saturation / 64 + 128) - 128;
            const int v = Byte(turnedRed * saturation / 64 + 128) - 128;
            const int bright = 1164 * (light - 16);
            red = (bright + 1596 * v) / 1000;
            green = (bright - 813 * v - 391 * u) / 1000;
            blue = (bright + 2018 * u) / 1000;
        });
    }
    picture.ApplyAlphaMask();
}
