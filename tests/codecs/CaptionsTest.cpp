// Closed captions become the text that a television shows.
#include "codecs/captions/CCDecoder.h"
#include "filterbase/SubtitleMessages.h"
#include "tests/Media.h"

#include <bit>

namespace {

struct Reader : ISubtitleReceiver {
    void Receive(const TSubtitleStreamInfoMsg&) override { }
    void Receive(const TSubtitleTextMsg& sample) override
    {
        Lines += QString::number(sample.StartMs) + ' '
            + QString(sample.WideText).replace('\r', '/').replace(QChar(QChar::Nbsp), '-');
    }
    void Receive(const TSubtitleBitmapMsg&) override { }
    void Receive(const TSubtitleFileMsg&) override { }
    QStringList Lines;
};

class Captions : public testing::Test {
protected:
    Captions() { settings.OpenArea().WriteInteger("CaptionCCToSub", TClosedCaptionOptions::AsSubtitles); }

    static uint8_t WithParity(int byte) { return uint8_t(std::popcount(unsigned(byte)) % 2 ? byte : byte | 0x80); }

    // Codes in hexadecimal, each sent twice, text between quotes, and "@500": a seek. Ten milliseconds for each pair.
    QString Read(const QString& script)
    {
        TCCDecoder decoder({ .Settings = &settings, .Subtitles = reader });
        reader->Lines.clear();
        int now = 0;
        const auto send = [&](int first, int second) {
            const uint8_t triplet[] = { 0xFC, WithParity(first), WithParity(second) };
            decoder.TakePairs(triplet, (now += 10) * millisecond);
        };
        for (const QString& word : script.split(' ')) {
            if (word.startsWith('@')) {
                decoder.Reset();
                now = word.mid(1).toInt();
                continue;
            }
            if (!word.startsWith('"')) {
                const int code = word.toInt(nullptr, 16);
                send(code >> 8, code & 0xFF);
                send(code >> 8, code & 0xFF);
                continue;
            }
            const QByteArray text = QString(word).remove('"').replace('_', ' ').toLatin1();
            for (qsizetype i = 0; i < text.size(); i += 2)
                send(text[i], i + 1 < text.size() ? text[i + 1] : 0);
        }
        return reader->Lines.join(' ');
    }

    QTemporaryDir folder;
    TSettingsStore settings { folder.path() + "/settings.ini" };
    const std::shared_ptr<Reader> reader = std::make_shared<Reader>();
};

} // namespace

TEST_F(Captions, AreShownWhenTheyAreWhole)
{
    const struct {
        const char* script;
        const char* shown;
    } cases[] = {
        // loaded, shown, and ended
        { "1420 142E 1340 \"HELLO\" 1440 \"you_there\" 142C 142F 142C", "190 HELLO/you there 210 -" },
        // the next one is loaded while one is seen, and isn't shown with the end of that
        { "1420 1440 \"one\" 142F 1440 \"two\" 142C 142F", "70 one 130 - 150 two" },
        // a note, a word in italics, and letters that ASCII hasn't
        { "1420 1440 1137 \"la\" 112E \"ni|o\" 142F", "120 ♪la ni÷o" },
        // letters of other languages take the place of the plain ones before them
        { "1420 1440 \"E\" 1221 \"te_a\" 1321 142F", "120 Éte ã" },
        // left by a jump: it ends there, until it is read further; a jump within it leaves it alone
        { "1420 1440 \"Hi\" 142F @500 0000", "60 Hi 71 -" },
        { "1420 1440 \"Hi\" 142F @500 0000 @0 1420 1440 \"Hi\" 142F 0000 142C", "60 Hi 71 - 60 Hi 71 Hi 100 -" },
        { "1420 1440 \"Hi\" 142F 0000 0000 @60 0000 142C", "60 Hi 90 -" },
        // live: two rows, word by word
        { "1425 142D 1440 \"Good\" 0000 \"day\" 142D 1440 \"all\" 0000", "90 Good 130 Goodday 190 Goodday/all" },
    };
    for (const auto& one : cases)
        EXPECT_EQ(Read(one.script).toStdString(), one.shown) << one.script;
}

TEST_F(Captions, OfDiscsStandInBlocks)
{
    TCCDecoder decoder({ .Settings = &settings, .Subtitles = reader });
    const auto block = [&](const char* pairs, const char* header) {
        QByteArray bytes = "CC" + QByteArray::fromHex(header);
        const QByteArray values = QByteArray::fromHex(pairs);
        for (qsizetype i = 0; i < values.size(); i += 2)
            bytes += QByteArray("\xFF", 1) + char(WithParity(values[i])) + char(WithParity(values[i + 1]))
                + QByteArray("\xFE\x80\x80", 3);
        decoder.ParsePacket({ reinterpret_cast<const uint8_t*>(bytes.data()), size_t(bytes.size()) }, second);
    };
    block("1420 1440 4869", "01F88A");
    block("142F", "01F80AFE8080"); // begins with the second field
    EXPECT_EQ(reader->Lines.join(' '), "1000 Hi");
}

TEST_F(Captions, ManyLinesAndWrongBytesDoNoHarm)
{
    EXPECT_EQ(Read("1420 " + QString("1440 \"x\" ").repeated(1000) + "142F").count('x'), 301);
    TCCDecoder decoder({ .Settings = &settings, .Subtitles = reader });
    for (int size = 0; size < 20; size++)
        decoder.ParsePacket(std::vector<uint8_t>(size_t(size), 0xFF), {});
    settings.Options().Get<TClosedCaptionOptions>().CaptionCCToSub.Set(TClosedCaptionOptions::Hidden);
    EXPECT_EQ(Read("1420 1440 \"Hi\" 142F"), "");
}
