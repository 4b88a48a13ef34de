#include "engine/CurrentSubtitles.h"

#include "core/settings/TntRegistry.h"
#include "core/texts/MessageTable.h"
#include "engine/EngineHost.h"
#include "engine/Player.h"
#include "engine/UrlHistory.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"

namespace {

std::unique_ptr<TSmiAnalysis> NewDocument(const QString& languages)
{
    auto document = std::make_unique<TSmiAnalysis>(TCurrentSubtitles::Lock());
    document->SetClassFilter(languages);
    return document;
}

// Null: there is no such file, or it has no subtitles.
std::unique_ptr<TSmiAnalysis> LoadDocument(const QString& name, const QString& languages)
{
    auto document = NewDocument(languages);
    return document->LoadFromFile(name) ? std::move(document) : nullptr;
}

} // namespace

TCurrentSubtitles::TCurrentSubtitles(TPlayer& player, TTntRegistry& settings, IEngineHost& host)
    : Options(settings.Options().Get<TSubtitleFileOptions>())
    , player(player)
    , host(host)
{
    Clear();
}

// Never destroyed: a worker that hangs may hold documents when the program has ended otherwise.
std::recursive_mutex& TCurrentSubtitles::Lock()
{
    static auto* lock = new std::recursive_mutex;
    return *lock;
}

TSmiAnalysis* TCurrentSubtitles::GetSubtitleTrack(int number)
{
    return number >= 0 && size_t(number) < documents.size() ? documents[size_t(number)].get() : nullptr;
}

bool TCurrentSubtitles::HasSubtitles() const
{
    std::lock_guard hold(Lock());
    return !documents.front()->FileName.isEmpty();
}

void TCurrentSubtitles::Take(TSubtitleDocuments found)
{
    if (found.empty())
        found.push_back(NewDocument(Options.CaptionDefLang2));
    {
        std::lock_guard hold(Lock());
        documents.swap(found);
    }
    item = std::make_shared<int>();
    if (Changed)
        Changed();
}

TSubtitleDocuments TCurrentSubtitles::Release()
{
    TSubtitleDocuments released;
    std::lock_guard hold(Lock());
    released.swap(documents);
    documents.push_back(NewDocument(Options.CaptionDefLang2));
    return released;
}

void TCurrentSubtitles::Clear() { Take({}); }

void TCurrentSubtitles::TakeLyrics(const QString& text)
{
    if (HasSubtitles())
        return;
    std::lock_guard hold(Lock());
    TSmiAnalysis& document = *documents.front();
    document.EnsureClass();
    const QString start = QStringLiteral("<SYNC Start=%1><P Class=") + document.GetClassName(0) + '>';
    constexpr QChar emptyLine(0xF8F7);
    QString lines = text;
    lines.replace(QChar(0), u'\n').replace("\r\n", "\n").replace(u'\r', u'\n');
    int time = LyricsSyncBase;
    for (const QString& line : lines.split('\n'))
        document.Parser.InputLines +=
            start.arg(time++) + '\r' + (line.isEmpty() ? QString(emptyLine) : EscapeBrackets(line));
    document.FileName = "Lyric";
    document.Parser.Parse(true);
    document.ParseSami();
}

// ---- files ----------------------------------------------------------------------------------------

TSubtitleDocuments TCurrentSubtitles::DiscoverSubtitles(
    const QString& mediaName, const QString& chosen, const QStringList& extensions, const QString& languages)
{
    TSubtitleDocuments found;
    const auto add = [&](const QString& name) {
        if (auto document = LoadDocument(name, languages))
            found.push_back(std::move(document));
    };
    if (!chosen.isEmpty())
        add(chosen);
    if (IsWebAddress(mediaName))
        return found;
    for (const QString& extension : extensions) {
        const QString name = FindIgnoringCase(WithExtension(mediaName, extension));
        if (!name.isEmpty() && name != mediaName && name != chosen)
            add(name);
    }
    return found;
}

void TCurrentSubtitles::LoadSubtitleFile(const QString& name, TLoadMode mode)
{
    const auto loaded = std::make_shared<std::unique_ptr<TSmiAnalysis>>();
    RunInBackground(
        [loaded, name, languages = QString(Options.CaptionDefLang2)] { *loaded = LoadDocument(name, languages); },
        [this, loaded, name, mode, item = std::weak_ptr(item)] {
            if (!item.expired() && *loaded)
                Join(std::move(*loaded), name, mode);
        });
}

void TCurrentSubtitles::Join(std::unique_ptr<TSmiAnalysis> loaded, const QString& name, TLoadMode mode)
{
    {
        std::lock_guard hold(Lock());
        if (mode == ReplaceMain)
            documents.front().swap(loaded);
        else
            documents.push_back(std::move(loaded));
    }
    player.Listeners.Tell(&TPlayerListener::SubtitlesLoaded, name);
    host.ShowMessage(NameInFolder(name) + '\n' + Texts::LoadCaptionFile);
    if (Changed)
        Changed();
}
