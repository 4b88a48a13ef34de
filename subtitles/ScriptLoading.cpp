// A styled script as a document: its lines only mirror the events, for menus, labels and the queries.
#include "subtitles/SubtitleTrack.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "subtitles/StyledScript.h"

constexpr int64_t largestScript = 128 << 20; // signs that are drawn frame by frame take much

bool TSubtitleTrack::LoadByExternalDll(const QString& name)
{
    const auto bytes = IsWebAddress(name) ? std::nullopt : ReadFile(name, largestScript);
    std::vector<TCaptionLine> lines;
    auto script = bytes ? TStyledScript::OpenSubtitleByFile(DecodeSubtitleText(*bytes, CodePage), lines) : nullptr;
    if (!script)
        return false;
    std::scoped_lock guard(lock);
    TakeScript(std::move(script), NameInFolder(name));
    Classes[0].Lines = std::move(lines);
    SortLines();
    FileName = name;
    Encoding = EncodingOfSubtitle(*bytes, CodePage);
    return true;
}

bool TSubtitleTrack::LoadByExternalDllFromMemory(const QString& header, const QString& name)
{
    auto script = TStyledScript::OpenSubtitleByMem(header);
    if (!script)
        return false;
    std::scoped_lock guard(lock);
    TakeScript(std::move(script), name);
    return true;
}

void TSubtitleTrack::TakeScript(std::shared_ptr<TStyledScript> script, const QString& className)
{
    Clear();
    Script = std::move(script);
    Classes.push_back({ .Name = className });
    DefaultClass = SelectedClass = 0;
    Kind = StyledScript;
    Loaded = true;
}

// Any number of events may overlap, and one may last through the whole film.
TShownCaptions TSubtitleTrack::GetScriptCaptionsAt(int64_t time) const
{
    const auto& [name, lines, offset, order] = Classes[0];
    const int64_t ms = time / 10'000 - offset;
    const int last = FindLine(ms, lines);
    TShownCaptions shown { .Text = {}, .ShownPositions = { -1 }, .Positions = { last }, .Owner = this };
    int64_t from = INT32_MIN, to = last + 1 < std::ssize(lines) ? lines[size_t(last + 1)].Start : INT32_MAX;
    QStringList texts;
    for (int i = 0; i <= last; i++) {
        const TCaptionLine& line = lines[size_t(i)];
        const int64_t end = int64_t(line.Start) + line.Duration;
        from = std::max<int64_t>(from, end <= ms ? end : line.Start);
        if (end <= ms)
            continue;
        to = std::min(to, end);
        shown.ShownPositions[0] = i;
        if (constexpr int mostTexts = 8; !line.Text.isEmpty() && texts.size() < mostTexts && !texts.contains(line.Text))
            texts << line.Text;
    }
    if (shown.ShownPositions[0] >= 0) {
        shown.Text = texts.isEmpty() ? " " : texts.join(u'\r');
        shown.Middle = int((from + to) / 2);
    }
    return shown;
}

// A script's lines only mirror its events; read as text, the file gives them the styles that other formats know.
void TSubtitleTrack::ReadScriptAsText()
{
    const auto bytes = Script && !IsStream && FileExists(FileName) ? ReadFile(FileName, largestScript) : std::nullopt;
    std::recursive_mutex own;
    TSubtitleTrack text(own);
    text.CodePage = CodePage;
    text.SetClassFilter(classFilterText);
    if (!bytes || !text.LoadFromText(DecodeSubtitleText(*bytes, CodePage), FileName))
        return;
    text.ScaleTimes(TimeScale);
    text.Classes[0].Offset = Classes[0].Offset;
    Classes = std::move(text.Classes);
    Moved.reset();
}

// Times were made for a film that runs faster or slower than this one. Numbers of pictures fit that film already; where
// they don't, they were counted at another rate than the film's, by which they were read.
void TSubtitleTrack::ConvertFrameRate(double madeFor, double filmHas)
{
    ScaleTimes(CountsPictures ? filmHas / madeFor : madeFor / filmHas);
}

void TSubtitleTrack::ScaleTimes(double factor)
{
    std::scoped_lock guard(lock);
    for (TCaptionClassList& list : Classes) {
        for (TCaptionLine& line : list.Lines) {
            if (line.Start >= LyricsSyncBase)
                continue;
            line.Start = ScaledTime(line.Start, factor);
            line.Duration = ScaledTime(line.Duration, factor);
        }
    }
    if (Script)
        Script->ScaleTimes(factor);
    TimeScale *= factor;
}

int ScaledTime(int64_t ms, double factor) { return int(std::lrint(std::clamp(double(ms) * factor, -1e9, 1.5e9))); }
