#include "sources/midi/MIDISource.h"
#include "sources/midi/MIDIScore.h"
#include "tests/sources/engines/SoundOf.h"

#include <QFile>

namespace {

QByteArray Chunk(const QByteArray& name, const QByteArray& body)
{
    QByteArray size(4, '\0');
    for (int i = 0; i < 4; i++)
        size[i] = char(body.size() >> (24 - 8 * i));
    return name + size + body;
}

// A flute from 0 to 1 s. There the beat slows down to a half, and it plays again from 3 to 4 s.
QByteArray Score()
{
    const QByteArray beat = QByteArray::fromHex("00FF510307A120"
                                                "8740FF51030F4240"
                                                "00FF2F00");
    const QByteArray flute = QByteArray::fromHex("00C049"
                                                 "00904564"
                                                 "87404500" // ends without strength, as if struck again
                                                 "87404564"
                                                 "8360804540"
                                                 "00FF2F00");
    return Chunk("MThd", QByteArray::fromHex("0001000201E0")) + Chunk("MTrk", beat) + Chunk("MTrk", flute);
}

float Loudest(const QByteArray& sound, double from, double to)
{
    constexpr int channels = 2, rate = 48000;
    const auto* samples = reinterpret_cast<const float*>(sound.constData());
    const auto place = [&](double seconds) {
        return samples + std::min<qsizetype>(qsizetype(seconds * rate) * channels, sound.size() / 4);
    };
    return place(to) > place(from) ? *std::max_element(place(from), place(to)) : 0;
}

} // namespace

TEST(MidiSource, PlaysEachNoteAtItsTimeAlsoAfterASeek)
{
    const QByteArray inside = "RIFF1234RMIDdata1234" + Score();
    for (const auto& [name, bytes] : { std::pair("score.mid", Score()), std::pair("score.rmi", inside) }) {
        SCOPED_TRACE(name);
        const QString path = Folder() + '/' + name;
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        file.close();
        TSoundOf sound(CLSID_MIDISource, path);
        ASSERT_EQ(sound.Opened, S_OK);
        EXPECT_EQ(sound.Graph.Duration(), 5 * second); // the last note dies away
        const QByteArray all = sound.From(0);
        EXPECT_EQ(all.size(), 5 * 48000 * 8);
        const float note = Loudest(all, 0.2, 0.9);
        EXPECT_GT(note, 0.01);
        EXPECT_LT(Loudest(all, 2, 2.99), note / 10);
        EXPECT_NEAR(Loudest(all, 3.2, 3.9) / note, 1, 0.2);
        EXPECT_LT(Loudest(all, 4.8, 5), note / 5);

        const QByteArray rest = sound.From(3 * second + second / 2); // in the middle of a note
        EXPECT_EQ(rest.size(), all.size() * 3 / 10);
        EXPECT_NEAR(Loudest(rest, 0.2, 0.45) / note, 1, 0.2);
    }
}

TEST(MidiSource, ABrokenFileEndsWhereItBreaks)
{
    const QByteArray whole = Score();
    for (qsizetype length = 0; length < whole.size(); length++) {
        const auto score = ReadMIDIScore(whole.first(length));
        EXPECT_LE(score ? score->Length : 0, 4 * second) << length;
    }
    QByteArray endless = whole;
    endless.replace(QByteArray::fromHex("01E0"), QByteArray::fromHex("0000")); // a beat of no ticks
    EXPECT_FALSE(ReadMIDIScore(endless));
}
