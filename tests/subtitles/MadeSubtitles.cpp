/*
 * Makes up a subtitle file, of a kind and with contents that TChoices picks, together with a
 * record of which bytes hold which lines. MakeSubtitles picks the kind, the constructor of TMaker
 * picks encoding, sentence and row ends, and then one method for the format writes the captions
 * that Captions invents. All text goes through Text, which encodes it and appends it to the bytes;
 * Part also notes the piece and the starts of its lines. A format has to set its time unit before
 * it asks for captions, since their times are rounded to it.
 */
#include "tests/subtitles/MadeSubtitles.h"

#include "platform/text/CodePage.h"

#include <QStringEncoder>

namespace {

struct TCaption {
    int Start, End; // ms
    QString Words;  // rows end at a line feed
    QString Translation {};
};

// The encoding is either a name or the byte order mark itself. The mark isn't written here,
// because this runs for each piece of text and the mark belongs only at the front.
QByteArray Encoded(const QString& text, const QByteArray& encoding)
{
    if (encoding == "\xFF\xFE")
        return QStringEncoder(QStringEncoder::Utf16LE)(text);
    if (encoding == "\xFE\xFF")
        return QStringEncoder(QStringEncoder::Utf16BE)(text);
    return encoding == "UTF-8" || encoding == "\xEF\xBB\xBF" ? text.toUtf8() : BytesInCodePage(text, encoding);
}

// The format has to take four ints. 3'723'004 ms gives 1, 2, 3 and 4, so "%02d:%02d:%02d,%03d"
// makes 01:02:03,004.
QString Clock(int ms, const char* format) // of hours, minutes, seconds and ms
{
    return QString::asprintf(format, ms / 3'600'000, ms / 60'000 % 60, ms / 1000 % 60, ms % 1000);
}

class TMaker {
public:
    TMaker(TChoices& choices, TMadeSubtitles& made)
        : choices(choices)
        , made(made)
    {
        // Each encoding comes with a sentence whose letters it can hold, so that writing it loses
        // nothing.
        constexpr std::pair<const char*, const char*> encodings[] = {
            { "UTF-8", "서울에서 😀" },
            { "\xEF\xBB\xBF", "서울에서 😀" },
            { "\xFF\xFE", "서울에서 😀" },
            { "\xFE\xFF", "서울에서 😀" },
            { "CP949", "똠방각하가 오늘 저녁에 돌아온다고 합니다" },
            { "CP1251", "Где ты был вчера вечером? Я остался дома, на улице шёл дождь." },
            { "CP1252", "Où est-elle ? Je l’ai vue hier, à côté de la gare. Ça m’étonne…" },
        };
        const auto& [encoding, words] = choices.Of(encodings);
        made.Encoding = encoding;
        sentence = words;
        lineEnd = choices.Below(2) ? "\r\n" : "\n";
        // The marks have two or three bytes and the shortest name has five, so the size tells them
        // apart. A mark goes in before any text.
        if (made.Encoding.size() <= 3) // a mark
            made.Bytes = made.Encoding;
    }

    void SubRip()
    {
        int number = choices.Rarely() ? 7 : 1;
        for (const TCaption& caption : Captions()) {
            // The blank rows behind a caption are written by Text and belong to no part, so a part
            // ends with the caption's words.
            Part(QString::number(number++) + "\n" + Clock(caption.Start, "%02d:%02d:%02d,%03d") + " --> "
                    + Clock(caption.End, "%02d:%02d:%02d,%03d") + (choices.Rarely() ? "  X1:5 Y1:7" : "") + "\n"
                    + caption.Words,
                { caption.Start });
            Text(choices.Rarely() ? "\n\n\n" : "\n\n");
        }
    }

    void WebVtt()
    {
        Part("WEBVTT");
        Text("\n\n");
        for (const TCaption& caption : Captions()) {
            if (choices.Rarely()) {
                // Without a start the part has no lines, which marks it as something nobody edits.
                Part("NOTE of its maker");
                Text("\n\n");
            }
            Part((choices.Rarely() ? "name\n" : "") + Clock(caption.Start, "%02d:%02d:%02d.%03d") + " --> "
                    + Clock(caption.End, "%02d:%02d:%02d.%03d") + (choices.Rarely() ? " align:left" : "") + "\n"
                    + QString(caption.Words).replace("<3", "&lt;3"),
                { caption.Start });
            Text("\n\n");
        }
    }

    void Sami(bool hasPauses, bool saysEnds)
    {
        made.SaysEnds = saysEnds;
        Head();
        const std::vector<TCaption> captions = Captions();
        for (size_t i = 0; i < captions.size(); i++) {
            Sync(captions[i], "KRCC", saysEnds);
            // A pause is written only where nothing else is seen at the end of the caption. If the
            // next one begins at or before that end, a pause there would cut it off.
            if (hasPauses && (i + 1 == captions.size() || captions[i + 1].Start > captions[i].End))
                Pause(captions[i].End, "KRCC");
        }
        Text("</BODY>\n</SAMI>\n");
    }

    void TwoLanguages()
    {
        made.SaysEnds = false;
        Head();
        const std::vector<TCaption> captions = Captions();
        // When the languages are apart, the loop below writes Korean alone, and a second loop puts
        // the whole English text behind it, so the times in the file start over.
        const bool hasPauses = choices.Below(2), isApart = choices.Rarely();
        for (const TCaption& caption : captions) {
            Sync(caption, "KRCC", false);
            // The translation gets its own time 40 ms later, or shares the one just written, or is
            // now and then left out.
            if (const int later = choices.Rarely() ? 40 : 0; !isApart && later > 0)
                Sync({ caption.Start + later, caption.End, caption.Translation }, "ENCC", false);
            else if (!isApart && !choices.Rarely())
                Paragraph(caption.Start, "ENCC", caption.Translation);
            if (hasPauses) {
                Pause(caption.End, "KRCC");
                // Pause has just written the time, so this paragraph ends the English line at the
                // same moment.
                if (!isApart)
                    Text("<P Class=ENCC>&nbsp;\n");
            }
        }
        for (const TCaption& caption : captions) {
            if (isApart)
                Sync({ caption.Start, caption.End, caption.Translation }, "ENCC", false);
        }
        Text("</BODY>\n</SAMI>\n");
    }

    void Lyrics()
    {
        // Lyrics count hundredths of a second. The unit has to be set before Captions is called,
        // or the record would hold times that the file can't.
        made.Unit = 10;
        made.SaysEnds = made.HasStyles = false;
        if (choices.Below(2)) {
            Part("[ar:Singer]");
            Text("\n");
        }
        for (const TCaption& caption : Captions()) {
            const QString time = LyricsClock(caption.Start);
            for (const QString& row : caption.Words.split(u'\n')) {
                // A row that comes again stands once with two times before it, so its part has two
                // lines, a minute apart.
                if (choices.Rarely()) // it comes again
                    Part(time + LyricsClock(caption.Start + 60'000) + row, { caption.Start, caption.Start + 60'000 });
                else
                    Part(time + row, { caption.Start });
                Text("\n");
            }
            if (choices.Rarely()) {
                Text(LyricsClock(caption.End) + '\n');
            }
        }
    }

    void MicroDvd()
    {
        // A picture lasts 40 ms at 25 a second, the rate that the optional first row gives. As the
        // times are multiples of 40, the divisions below lose nothing.
        made.Unit = 40;
        made.HasStyles = false;
        if (choices.Below(2)) {
            Part("{1}{1}25");
            Text("\n");
        }
        for (const TCaption& caption : Captions()) {
            Part(QString("{%1}{%2}").arg(caption.Start / 40).arg(caption.End / 40) + (choices.Rarely() ? "{y:i}" : "")
                    + QString(caption.Words).replace(u'\n', u'|'),
                { caption.Start });
            Text("\n");
        }
    }

private:
    std::vector<TCaption> Captions()
    {
        // 0 lets captions follow each other directly, 1 leaves the smallest gap, and -400 lets the
        // next one begin before the last has ended.
        constexpr int gaps[] = { 0, 1, 700, 100, 400, 3000, 20'000, -400 };
        std::vector<TCaption> captions;
        // Rounds down to what the format can write: with a unit of 40, 1117 becomes 1080.
        const auto counted = [this](int ms) { return ms / made.Unit * made.Unit; };
        int at = 1000;
        for (int left = 1 + choices.Below(6); left > 0; left--) {
            const int start = counted(at), end = counted(start + 1000 + choices.Below(50) * 117);
            const int number = int(captions.size());
            captions.push_back(
                { start, end, Words(QChar(u'a' + number)), QString(QChar(u'A' + number)) + " in English" });
            // Each start is at least 40 ms after the one before. That is one whole unit even where
            // pictures are counted, so rounding can't make two starts equal.
            at = std::max(start + 40, end + choices.Of(gaps));
        }
        // Now and then the captions stand in the file out of the order of their times.
        if (choices.Rarely() && captions.size() > 2)
            std::swap(captions[1], captions[2]);
        return captions;
    }

    QString Words(QChar letter)
    {
        // The patterns without a letter let several captions say the same, so words alone don't
        // always tell them apart.
        constexpr const char* patterns[] = { "%1", "%1 %2", "%1 here", "%1\n%2", "<i>%1</i> there", "- %1\n- No", "Oh",
            "Q&A %1 <3", "1984", "<b>%1</b>", "%1 ", "~0000000~" };
        return QString(choices.Of(patterns)).replace("%1", letter).replace("%2", sentence);
    }

    static QString LyricsClock(int ms)
    {
        // Minutes aren't cut at 60, as there are no hours: 61'230 ms gives [01:01.23].
        return QString::asprintf("[%02d:%02d.%02d]", ms / 60'000, ms / 1000 % 60, ms % 1000 / 10);
    }

    void Head()
    {
        Part("<SAMI>\n<HEAD>\n<STYLE TYPE=\"text/css\">\n<!--\nP { color: white; }\n.KRCC { Name: Korean; lang: ko-KR; "
             "}\n.ENCC { Name: English; lang: en-US; }\n-->\n</STYLE>\n</HEAD>\n<BODY>");
        Text("\n");
    }

    void Sync(const TCaption& caption, const QString& name, bool saysEnd)
    {
        Part("<SYNC Start=" + QString::number(caption.Start)
                + (saysEnd ? " End=" + QString::number(caption.End) : QString()) + "><P Class=" + name + '>'
                + (choices.Below(2) ? "\n" : "") + QString(caption.Words).replace("\n", "<br>"),
            { caption.Start }, name);
        Text("\n");
    }

    void Paragraph(int start, const QString& name, const QString& words)
    {
        Part("<P Class=" + name + '>' + QString(words).replace("\n", "<br>"), { start }, name);
        Text("\n");
    }

    void Pause(int start, const QString& name)
    {
        Text("<SYNC Start=" + QString::number(start) + "><P Class=" + name + ">&nbsp;\n");
    }

    void Part(const QString& text, std::initializer_list<int> starts = {}, const QString& name = {})
    {
        // Keeps the bytes as they were written, after row ends and encoding, so a part is found
        // unchanged in the whole file.
        made.Parts.push_back({ Text(text), {} });
        for (const int start : starts)
            made.Parts.back().Lines.push_back({ name, start });
    }

    QByteArray Text(QString text)
    {
        // Each line feed becomes the chosen row end here, including those inside the words, so
        // callers write only line feeds.
        const QByteArray bytes = Encoded(text.replace("\n", lineEnd), made.Encoding);
        made.Bytes += bytes;
        return bytes;
    }

    TChoices& choices;
    TMadeSubtitles& made;
    QString sentence, lineEnd;
};

} // namespace

TMadeSubtitles MakeSubtitles(TChoices& choices)
{
    constexpr struct {
        const char *Kind, *Name;
        void (*Make)(TMaker& maker);
    } kinds[] = {
        { "SubRip", "/a.srt", [](TMaker& maker) { maker.SubRip(); } },
        { "WebVTT", "/a.vtt", [](TMaker& maker) { maker.WebVtt(); } },
        { "SAMI", "/a.smi", [](TMaker& maker) { maker.Sami(true, false); } },
        { "SAMI without pauses", "/a.smi", [](TMaker& maker) { maker.Sami(false, false); } },
        { "SAMI with ends", "/a.smi", [](TMaker& maker) { maker.Sami(false, true); } },
        { "SAMI with ends and pauses", "/a.smi", [](TMaker& maker) { maker.Sami(true, true); } },
        { "SAMI in two languages", "/a.smi", [](TMaker& maker) { maker.TwoLanguages(); } },
        { "LRC", "/a.lrc", [](TMaker& maker) { maker.Lyrics(); } },
        { "MicroDVD", "/a.sub", [](TMaker& maker) { maker.MicroDvd(); } },
    };
    const auto& kind = choices.Of(kinds);
    TMadeSubtitles made { .Kind = kind.Kind, .Name = kind.Name };
    // The maker fills the result through a reference. Its constructor has to run before Make,
    // because it puts the mark in front and sets the encoding and row ends that Text uses.
    TMaker maker(choices, made);
    kind.Make(maker);
    return made;
}
