// Other programs as judges of our pictures.
#pragma once

#include "filterbase/pictures/Pixels.h"
#include "tests/Media.h"

#include <QBuffer>
#include <QByteArray>

#include <gtest/gtest.h>

#include <random>

// A portable pixmap ("P6") as the pixels 0x00RRGGBB; of 16-bit samples the upper half.
struct TPixmap {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;

    explicit TPixmap(const QByteArray& file)
    {
        int most = 0, length = 0;
        if (std::sscanf(file.constData(), "P6 %d %d %d%n", &width, &height, &most, &length) != 3)
            return;
        const int bytes = most > 255 ? 2 : 1;
        const auto* at = reinterpret_cast<const uint8_t*>(file.constData()) + length + 1;
        const auto sample = [&](int i) { return uint32_t(bytes == 2 ? at[i * 2] : at[i] * 255 / most); };
        for (int i = 0; i < width * height; i++, at += bytes * 3)
            pixels.push_back(sample(0) << 16 | sample(1) << 8 | sample(2));
    }
};

inline std::vector<uint32_t> Colors(const TPixels& picture)
{
    std::vector<uint32_t> colors;
    for (int i = 0; i < picture.Width() * picture.Height(); i++)
        colors.push_back(picture.Bits()[i] & 0xFFFFFF);
    return colors;
}

// The largest difference of one colour of one pixel.
inline int LargestDifference(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b)
{
    if (a.size() != b.size())
        return 256;
    int largest = 0;
    for (size_t i = 0; i < a.size(); i++)
        for (const int shift : { 0, 8, 16 })
            largest = std::max(largest, std::abs(int(a[i] >> shift & 255) - int(b[i] >> shift & 255)));
    return largest;
}

inline QByteArray Noise(qsizetype length, uint32_t seed = 1)
{
    std::mt19937 random(seed);
    QByteArray noise(length, 0);
    for (char& byte : noise)
        byte = char(random());
    return noise;
}

inline TPixels LoadPicture(QByteArray file)
{
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    TPixels picture;
    picture.LoadFromStream(stream);
    return picture;
}

// What loading the file complains about; empty when it doesn't.
inline std::string LoadError(const QByteArray& file)
{
    try {
        LoadPicture(file);
        return "";
    } catch (const EInvalidGraphic& error) {
        return error.what();
    }
}

// Loads files that make(random) invents; with DAMAGED_PICTURES=1000000 as many as that. Any end but a crash is fine.
template <class Make> void LoadDamaged(Make make)
{
    const int wanted = qEnvironmentVariableIntValue("DAMAGED_PICTURES");
    std::mt19937 random;
    for (int i = 0; i < (wanted > 0 ? wanted : 2000); i++) {
        QByteArray file = make(random);
        for (uint32_t flips = random() % 4; flips > 0; flips--)
            file[qsizetype(random() % size_t(file.size()))] = char(random());
        if (random() % 4 == 0)
            file.truncate(qsizetype(random() % size_t(file.size())));
        LoadError(file);
    }
}
