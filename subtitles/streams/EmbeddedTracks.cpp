#include "subtitles/streams/EmbeddedTracks.h"

#include "platform/text/CodePage.h"
#include "subtitles/CaptionOptions.h"
#include "subtitles/Converters.h"
#include "subtitles/SamiWriter.h"
#include "subtitles/StyledScript.h"

#include <QRegularExpression>

namespace {

// Whether a kind goes to the library for scripts is asked by this name.
QString EmbeddedSubtitleDummyName(TSubtitleKind kind)
{
    constexpr const char* names[] = { "a.txt", "a.txt", "a.ssa", "a.ass", "a.ass2", "a.usf", "a.ssf", "a.idx" };
    return names[size_t(kind)];
}

QString NameOf(ptrdiff_t place) { return QString::number(place + 1); }

bool IsSsa(TSubtitleKind kind) { return kind >= TSubtitleKind::Ssa && kind <= TSubtitleKind::Ass2; }

void InsertLine(TSubtitleTrack& document, TCaptionLine line)
{
    auto& lines = document.Classes[0].Lines;
    lines.insert(lines.begin() + (TSubtitleTrack::FindLine(line.Start, lines) + 1), std::move(line));
}

QStringList SamiOfSample(TSubtitleKind kind, QString text)
{
    static const QRegularExpression lineEnd("\r\n?|\n");
    if (IsSsa(kind)) {
        text = "Embded:0,1000," + text.remove(lineEnd);
        return ConvertSsaToSami(std::vector<QStringView> { text }, "KRCC", kind == TSubtitleKind::Ass2 ? 2 : 1);
    }
    TSamiWriter sami("KRCC");
    sami.AddOpenCaption(0, ConvertSsaOverrides(EscapeBrackets(text).replace(lineEnd, "<br>")), 0);
    return sami.Lines;
}

// Only its text and styles. A document of its own keeps the cost of a sample the same in a long film.
TCaptionLine ReadSample(TSubtitleKind kind, const QString& text, const QByteArray& codePage)
{
    TSubtitleTrack scratch(SubtitleLock());
    scratch.CodePage = codePage;
    scratch.Parser.InputLines = SamiOfSample(kind, text);
    scratch.Parser.Parse(true);
    scratch.ParseSami();
    return scratch.Classes.empty() ? TCaptionLine() : scratch.Classes[0].Lines.front();
}

} // namespace

TEmbeddedTracks::TEmbeddedTracks(TSettingsStore& settings)
    : settings(settings)
{
}

TEmbeddedTracks::TStream* TEmbeddedTracks::Find(TSubtitleOwner owner)
{
    const auto found = std::ranges::find(streams, owner, [](const TStream& stream) { return stream.Info.Owner; });
    return found == streams.end() ? nullptr : &*found;
}

TEmbeddedTracks::TStream* TEmbeddedTracks::FindForNew(TSubtitleOwner owner, int start, size_t hash)
{
    TStream* stream = Find(owner);
    if (!stream || stream->Held.contains({ start, hash }) || stream->Document->Classes.empty())
        return nullptr;
    stream->Held.insert({ start, hash });
    return stream;
}

// A short line alone doesn't tell its code page, and a damaged one may read like another.
QString TEmbeddedTracks::Decode(TStream& stream, const QByteArray& line)
{
    constexpr qsizetype enough = 4096;
    if (stream.Letters.size() < enough && std::ranges::any_of(line, [](char c) { return uchar(c) >= 0x80; }))
        stream.Letters += line.left(enough) + '\n';
    if (IsUtf8(line) && !IsKorean(stream.Letters))
        return QString::fromUtf8(line);
    return TextInEncoding(line, EncodingOfSubtitle(stream.Letters, stream.Document->CodePage));
}

void TEmbeddedTracks::Receive(const TSubtitleStreamInfoMsg& info)
{
    std::lock_guard hold(SubtitleLock());
    TStream* stream = Find(info.Owner);
    if (stream && stream->Info == info) { // after a seek
        stream->Document->EndOpenPicture();
        return;
    }
    if (info.Kind == TSubtitleKind::Unreadable) {
        if (std::ranges::count(unreadable, info) == 0)
            unreadable.push_back(info);
        return;
    }
    std::erase_if(unreadable, [&](const TSubtitleStreamInfoMsg& known) { return known.Owner == info.Owner; });
    if (!stream)
        stream = &streams.emplace_back(info, NewSubtitleDocument(settings));
    stream->Info = info;
    stream->Held.clear();
    stream->Letters.clear();

    TSubtitleTrack& document = *stream->Document;
    const QString name = info.TrackName.isEmpty() ? NameOf(stream - streams.data()) : info.TrackName;
    document.HeaderText = DecodeSubtitleText(info.Header, document.CodePage);
    const bool isScript = (info.Kind == TSubtitleKind::Ssa || info.Kind == TSubtitleKind::Ass)
        && settings.Options().Get<TCaptionOptions>().IsScriptName(EmbeddedSubtitleDummyName(info.Kind));
    if (info.Kind == TSubtitleKind::VobSub) {
        document.InitEmbeddedBitmapTrack(name, document.HeaderText);
    } else if (info.Kind == TSubtitleKind::Pictures) {
        document.InitPictureTrack(name);
    } else if (!isScript || !document.LoadByExternalDllFromMemory(document.HeaderText, name)) {
        document.Clear();
        document.EnsureClass();
        document.DefaultClass = 0;
    }
    document.FileName = name;
    document.IsStream = document.IsPart = true;
    document.StreamFlags = info.Flags;
}

void TEmbeddedTracks::Receive(const TSubtitleTextMsg& sample)
{
    std::lock_guard hold(SubtitleLock());
    TStream* stream = FindForNew(sample.Owner, sample.StartMs, qHashMulti(0, sample.WideText, sample.AnsiText));
    if (!stream)
        return;
    TSubtitleTrack& document = *stream->Document;
    const QString text = sample.WideText.isEmpty() ? Decode(*stream, sample.AnsiText) : sample.WideText;
    if (text.isEmpty() || document.Kind == TSubtitleTrack::Pictures)
        return;
    const int start = ScaledTime(sample.StartMs, document.TimeScale),
              stop = ScaledTime(sample.StopMs, document.TimeScale);
    if (document.Script) {
        InsertLine(document, document.Script->AddSubtitle(text, start, stop));
        return;
    }
    TCaptionLine line = ReadSample(stream->Info.Kind, text, document.CodePage);
    line.Start = start;
    line.Duration = int(std::clamp<int64_t>(int64_t(stop) - start, 0, INT32_MAX));
    // A caption in several layers is one caption. An empty one only counts where it ends another.
    const auto twins = std::ranges::equal_range(document.Classes[0].Lines, start, {}, &TCaptionLine::Start);
    if (std::ranges::count(twins, line.Text, &TCaptionLine::Text) == 0 && (!line.Text.isEmpty() || line.Duration == 0))
        InsertLine(document, std::move(line));
}

void TEmbeddedTracks::Receive(const TSubtitleBitmapMsg& sample)
{
    std::lock_guard hold(SubtitleLock());
    TStream* stream = Find(sample.Owner);
    if (!stream)
        return;
    TSubtitleTrack& document = *stream->Document;
    const int start = ScaledTime(sample.StartMs, document.TimeScale),
              stop = ScaledTime(sample.StopMs, document.TimeScale);
    if (stream->Info.Kind == TSubtitleKind::Pictures) {
        document.AddPictures(sample.Data, start, stop);
    } else if (FindForNew(sample.Owner, sample.StartMs, qHash(sample.Data))) {
        document.AddEmbeddedSample(sample.Data, start, stop);
        document.SortLines();
    }
}

void TEmbeddedTracks::Receive(const TSubtitleFileMsg& file)
{
    std::lock_guard hold(SubtitleLock());
    if (TStream* stream = FindForNew(file.Owner, -1, qHash(file.Data))) {
        TSubtitleTrack& document = *stream->Document;
        const QString name = file.TrackName.isEmpty() ? document.FileName : file.TrackName;
        const bool breakAtLineEnd = SlotOptions(settings, 0).AutoAddBR;
        document.LoadFromText(
            DecodeSubtitleText(file.Data, document.CodePage), {}, { .BreakAtLineEnd = breakAtLineEnd });
        document.FileName = name;
    }
}

QStringList TEmbeddedTracks::Unreadable() const
{
    std::lock_guard hold(SubtitleLock());
    QStringList names;
    for (const TSubtitleStreamInfoMsg& stream : unreadable)
        names << (stream.TrackName.isEmpty() ? NameOf(std::ssize(streams) + names.size()) : stream.TrackName);
    return names;
}

TSubtitleDocuments TEmbeddedTracks::TakeNew()
{
    std::lock_guard hold(SubtitleLock());
    TSubtitleDocuments fresh;
    for (; taken < streams.size(); taken++)
        fresh.push_back(streams[taken].Document);
    return fresh;
}
