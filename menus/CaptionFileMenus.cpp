// Subtitle files: reading, closing and saving. Workers touch the files.
#include "engine/Playback.h"
#include "engine/SubtitleFileOptions.h"
#include "engine/subtitles/SubtitleNames.h"
#include "forms/subtitles/TrackSaving.h"
#include "forms/tools/FileQuestion.h"
#include "menus/CaptionMenus.h"
#include "platform/text/FileName.h"
#include "subtitles/CaptionOptions.h"
#include "widgets/MessageForm.h"

namespace {

constexpr TMessage reloadQuestion { "CaptionReloadQuestion",
    "%s\n편집한 자막이 저장되지 않았습니다. 버리고 파일을 다시 읽을까요?" };

QString TrackFile(const TPlayer& player)
{
    std::lock_guard hold(SubtitleLock());
    return FileOfTrack(*player.Subtitles->GetSubtitleTrack());
}

void CloseTrack(TPlayer& player)
{
    if (const QString file = TrackFile(player); !file.isEmpty()) // or the next opening would find it again
        player.Settings->OpenRoot().Open("LastCaptionKey").DeleteValue(file);
    player.Subtitles->Change([](TSubtitleSet& set) {
        if (set.Current().IsStream) { // it stays on offer
            set.Slots[0].Source = 0;
            return;
        }
        if (set.Current().IsChanged()) // these lines are still to be saved
            set.Tracks[size_t(set.CurrentNumber())] = std::make_shared<TSubtitleTrack>(set.Current());
        set.Close(set.CurrentNumber());
    });
}

void Reload(TPlayer& player)
{
    const QString file = TrackFile(player);
    const auto track = player.Subtitles->Set().Tracks[size_t(player.Subtitles->Set().CurrentNumber())];
    const auto reload = [&player, file] { player.Subtitles->LoadSubtitleFile(file, TCurrentSubtitles::Reload); };
    if (!track->IsChanged())
        return reload();
    const auto discard = [&player, track, reload] {
        if (std::ranges::count(player.Subtitles->Set().Tracks, track) == 0) // another film plays by now
            return;
        player.Subtitles->Change([&](TSubtitleSet&) { track->SavedState = track->State; });
        reload();
    };
    WideAsk(player.Window, reloadQuestion.With(ReadableNames(file)), discard, NoButton);
}

} // namespace

void AskForSubtitles(TPlayer& player, TCurrentSubtitles::TLoadMode mode)
{
    QString start = player.Subtitles->Options.InitCaptionFolder;
    if (start.isEmpty())
        start = TrackFile(player).isEmpty() ? FolderOfFile(FileOfFilm(player)) : TrackFile(player);
    else if (!start.endsWith(u'/'))
        start += u'/';
    const bool takesSeveral = mode == TCurrentSubtitles::ReplaceMain || mode == TCurrentSubtitles::AddTrack;
    AskForFiles(player.Window,
        { takesSeveral ? TFileQuestion::Files : TFileQuestion::OneFile, {}, SubtitleOpenFilter(player), start },
        [&player, mode](const QStringList& names) {
            player.Options<TCaptionOptions>().Visible.Set(true);
            player.Subtitles->LoadSubtitleFiles(names, mode);
        });
}

static TMenuNode ReadRow(TPlayer& player, const QString& name, TCurrentSubtitles::TLoadMode mode, const char* caption,
    const QString& keys = {})
{
    return Item(name, caption, keys, [&player, mode] { AskForSubtitles(player, mode); }).EnabledIf([&player] {
        return player.Playback->Graph() != nullptr;
    });
}

TMenuNode OpenCaptionRow(TPlayer& player, const QString& name, const QString& keys)
{
    return ReadRow(player, name, TCurrentSubtitles::ReplaceMain, "자막 파일 열기...", keys);
}

TMenuNode CaptionReadMenu(TPlayer& player)
{
    return Menu("CaptionReadMenu", "자막 읽기",
        {
            Item("N100", "자막 다시 읽기", {}, [&player] { Reload(player); }).EnabledIf([&player] {
                return !TrackFile(player).isEmpty();
            }),
            ReadRow(player, "N385", TCurrentSubtitles::Append, "자막 이어서 읽기..."),
            ReadRow(player, "N387", TCurrentSubtitles::OverlayClasses, "자막 겹쳐서 읽기 (같은 언어로)..."),
            ReadRow(player, "N398", TCurrentSubtitles::OverlayOneClass, "자막 겹쳐서 읽기 (다른 언어로)..."),
            ReadRow(player, "N472", TCurrentSubtitles::AddTrack, "다중 자막 추가..."),
            Line(),
            Item("N473", "자막 닫기", {}, [&player] { CloseTrack(player); }).EnabledIf([&player] {
                return player.Subtitles->HasSubtitles();
            }),
        });
}

TMenuNode CaptionSaveMenu(TPlayer& player)
{
    enum TNeeds { Words = 1, Film = 2 };
    const auto row = [&player](const char* name, const char* caption, int needs) {
        return Item(name, caption, {}, [&player, name] {
            TTrackSaving(player).DoAs(name);
        }).EnabledIf([&player, needs] {
            std::lock_guard hold(SubtitleLock());
            const bool hasWords = player.Subtitles->GetSubtitleTrack()->Kind != TSubtitleTrack::Pictures;
            const bool canCopy = !(needs & Words) && !TrackFile(player).isEmpty();
            return player.Subtitles->HasSubtitles() && (hasWords || canCopy)
                && (!FileOfFilm(player).isEmpty() || !(needs & Film));
        });
    };
    return Menu("CaptionSaveMenu", "자막 저장",
        {
            row("N124", "자막을 원본 파일에 저장", Words),
            row("N370", "자막을 다른 이름으로 저장...", Words),
            row("N379", "자막을 재구성해서 저장...", Words),
            row("N457", "원본 자막을 동영상 이름으로 저장", Film),
            row("N463", "자막을 재구성해서 동영상 이름으로 저장", Words | Film),
        });
}
