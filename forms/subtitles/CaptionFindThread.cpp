/*
 * Finds subtitles online for a film that has none, in a chain of background jobs: search for an
 * address, download and read the track, then perhaps save it beside the film. The answer handler
 * of one job starts the next, and all of them go through the same `job`, which is what Stop
 * cancels. Work on the network and disk stays in the first function given to Ask, while the second
 * changes the player or shows a notice.
 */
#include "forms/subtitles/CaptionFindThread.h"

#include "core/texts/MessageTable.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/Player.h"
#include "engine/SubtitleFileOptions.h"
#include "engine/subtitles/SubtitleNames.h"
#include "engine/subtitles/SubtitleSite.h"
#include "platform/text/FileName.h"

#include <QUuid>

namespace {

constexpr TMessage subwebOnlineCaptionUse { "SubwebOnlineCaptionUse", "온라인 자막을 찾아 적용했습니다." };
constexpr TMessage existOnSubweb { "ExistOnSubweb", "온라인에 이 영상의 자막이 있습니다." };
constexpr TMessage openOnlineCaptionExplorer { "OpenOnlineCaptionExplorer", "누르면 온라인 자막 검색을 엽니다." };

// Goes by the track's file name, not by its lines: a track without a file counts as lacking.
bool LacksSubtitles(const TPlayer& player)
{
    std::lock_guard hold(SubtitleLock());
    return player.Subtitles->GetSubtitleTrack()->FileName.isEmpty();
}

// Never over a file that is there. The answer is why it failed, or nothing.
QString WriteNewFile(const QString& name, const QByteArray& bytes)
{
    // The case is ignored, so "Film.SMI" also stops "film.smi" from being written.
    if (!FindIgnoringCase(name).isEmpty())
        return qt_error_string(EEXIST);
    // Written under a random name in the same folder and then renamed, so a half-written file
    // never bears the final name.
    const QString draft = FolderOfFile(name) + u'.' + QUuid::createUuid().toString(QUuid::Id128);
    if (WriteFile(draft, bytes) && RenameFile(draft, name))
        return {};
    // Read before RemoveFile, which could replace the system's last error with its own.
    const QString error = qt_error_string();
    RemoveFile(draft);
    return error;
}

} // namespace

TCaptionFindThread::TCaptionFindThread(TPlayer& player, std::function<void()> showSearch)
    : player(player)
{
    notices.Width = 360;
    notices.Height = 84;
    notices.AutoOpenURL = false;
    notices.TextCursor = Qt::PointingHandCursor;
    notices.OnURLClick = [showSearch](const QString&) { showSearch(); };
}

// Only a name that begins with a slash will do, since a result may later be saved in the film's
// folder.
bool TCaptionFindThread::IsWanted(const TPlayer& player)
{
    return player.Subtitles->Options.OnlineCaptionSearchMode > Off && player.Now.IsFilm
        && player.Now.FileName.startsWith(u'/') && LacksSubtitles(player)
        && TSubtitleSite(player.Options<TSubtitleSiteOptions>()).IsSet();
}

void TCaptionFindThread::Start()
{
    // The site and the word are copied into the job, so the search itself needn't read the player.
    const TSubtitleSite site(player.Options<TSubtitleSiteOptions>());
    const QString word = FindSearchWord(player.Now.FileName);
    job.Ask([site, word](std::stop_token stop) { return site.FindFirstSmiUrl(word, stop); },
        [this](const QString& url) { OnlineCaptionFound(url); });
}

void TCaptionFindThread::OnlineCaptionFound(const QString& url)
{
    // An empty address counts as Off, so a search without a result ends silently. The mode is read
    // now, not at Start: a change made during the search still counts.
    const int mode = url.isEmpty() ? Off : int(player.Subtitles->Options.OnlineCaptionSearchMode);
    if (mode == Tell)
        Announce(existOnSubweb);
    if (mode != Use)
        return;

    // The raw bytes travel with the parsed track so that the file can be saved just as it was
    // downloaded.
    struct TFetched {
        QByteArray Bytes;
        TReadTrack Track;
    };
    // The settings are captured by reference and must outlive the job.
    job.Ask(
        [url, &settings = *player.Settings](std::stop_token stop) -> TFetched {
            const auto file = DownloadSubtitle(url, stop);
            if (!file.Problem.isEmpty() || stop.stop_requested())
                return { {}, { .Problem = file.Problem } };
            return { file.Value, ReadDownloadedTrack(settings, FileNameOfUrl(url), file.Value) };
        },
        [this, url](const TFetched& fetched) {
            if (!LacksSubtitles(player)) // a person was quicker
                return;
            if (!fetched.Track.Value)
                return player.Host->ShowMessage(FileNameOfUrl(url) + u'\n' + fetched.Track.Problem);
            player.Subtitles->Adopt(fetched.Track.Value);
            // The track is already in use here, so a failed save costs only the file and is
            // reported by its own message.
            if (player.Subtitles->Options.OnlineCaptionAutoSave)
                SaveBesideFilm(url, fetched.Bytes);
            Announce(subwebOnlineCaptionUse);
        });
}

void TCaptionFindThread::SaveBesideFilm(const QString& url, const QByteArray& bytes)
{
    const QString name = WithExtension(player.Now.FileName, ExtensionOfFile(url));
    job.Ask([name, bytes](std::stop_token) { return WriteNewFile(name, bytes); },
        [this, name](const QString& error) {
            if (!error.isEmpty())
                player.Host->ShowMessage(CaptionSaveFailed.With(NameInFolder(name), error));
        });
}

void TCaptionFindThread::Announce(const QString& title)
{
    notices.Title = title;
    notices.Text = openOnlineCaptionExplorer;
    // Asked for each time, since the window may have moved to another screen.
    notices.DefaultMonitor = player.Window->screen();
    notices.ShowPopUp();
}
