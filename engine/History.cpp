#include "engine/History.h"

#include "core/texts/MessageTable.h"
#include "engine/CurrentSubtitles.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "engine/UrlHistory.h"
#include "playlist/PlayList.h"
#include "subtitles/CaptionOptions.h"

namespace {

constexpr TMessage clearHistoryListMsg { "ClearHistoryListMsg", "최근 목록을 지웠습니다." };
constexpr TMessageArray keepHistoryListMsg { "KeepHistoryListMsg", "최근 목록을 남기지 않습니다.",
    "최근 목록을 남깁니다." };
constexpr TMessageArray missingFilesMsg { "CheckLastFileMsg", "없는 파일을 목록에 남겨 둡니다.",
    "없는 파일을 목록에서 뺍니다." };

constexpr auto filesKey = "LastViewFile";
constexpr auto subtitlesKey = "LastCaptionKey";
constexpr int mostSubtitles = 30;

QString Toggle(TOption<bool>& option, const TMessageArray<2>& messages)
{
    option.Set(!option);
    return messages[option];
}

} // namespace

THistory::THistory(TPlayer& player, TSettingsStore& settings)
    : TPlayerListener(player.Listeners)
    , Options(settings.Options().Get<THistoryOptions>())
    , player(player)
    , settings(settings)
{
}

void THistory::Load() { player.PlayList->LastViewFiles = settings.OpenRoot().Open(filesKey).GetValueNames(); }

void THistory::Store()
{
    const TSettingsKey root = settings.OpenRoot();
    root.DeleteKey(filesKey);
    if (!Options.KeepLastFile)
        return;
    const TSettingsKey files = root.Open(filesKey);
    for (const QString& name : player.PlayList->LastViewFiles)
        files.WriteString(AddressWithoutPassword(name), {});
}

QString THistory::ToggleKeepLastFile()
{
    const QString message = Toggle(Options.KeepLastFile, keepHistoryListMsg);
    Store();
    return message;
}

QString THistory::ToggleKeepLastCaption() { return Toggle(Options.KeepLastCaption, keepHistoryListMsg); }
QString THistory::ToggleAutoDelLastFile() { return Toggle(Options.AutoDelLastFile, missingFilesMsg); }
QString THistory::ToggleAutoDelLastCaption() { return Toggle(Options.AutoDelLastCaption, missingFilesMsg); }

QString THistory::ClearFiles()
{
    player.PlayList->LastViewFiles.clear();
    settings.OpenRoot().DeleteKey(filesKey);
    return clearHistoryListMsg;
}

QString THistory::ClearSubtitles()
{
    settings.OpenRoot().DeleteKey(subtitlesKey);
    return clearHistoryListMsg;
}

QStringList THistory::Files() const
{
    return Options.KeepLastFile ? settings.OpenRoot().Open(filesKey).GetValueNames() : QStringList();
}

std::vector<std::pair<QString, QString>> THistory::Subtitles() const
{
    std::vector<std::pair<QString, QString>> pairs;
    const TSettingsKey key = settings.OpenRoot().Open(subtitlesKey);
    for (const QString& subtitle : Options.KeepLastCaption ? key.GetValueNames() : QStringList())
        pairs.emplace_back(subtitle, key.ReadString(subtitle));
    return pairs;
}

void THistory::RemoveMissing(std::function<void()> then)
{
    std::vector<TSettingsKey> lists;
    if (Options.AutoDelLastFile)
        lists.push_back(settings.OpenRoot().Open(filesKey));
    if (Options.AutoDelLastCaption)
        lists.push_back(settings.OpenRoot().Open(subtitlesKey));
    for (const TSettingsKey& list : lists) {
        FindMissing(player, list.GetValueNames(), [this, list, then](const QStringList& missing) {
            for (const QString& name : missing) {
                list.DeleteValue(name);
                player.PlayList->LastViewFiles.removeAll(name);
            }
            if (!missing.isEmpty())
                then();
        });
    }
}

void THistory::AddSubtitleHistory(const QString& subtitle, const QString& film)
{
    const TSettingsKey root = settings.OpenRoot();
    if (!Options.KeepLastCaption) {
        root.DeleteKey(subtitlesKey);
        return;
    }
    if (subtitle.isEmpty() || film.isEmpty())
        return;
    const TSettingsKey key = root.Open(subtitlesKey);
    const QString name = AddressWithoutPassword(subtitle);
    key.DeleteValue(name); // so that it becomes the newest
    key.WriteString(name, AddressWithoutPassword(film));
    const QStringList stored = key.GetValueNames();
    for (qsizetype i = 0; i < stored.size() - mostSubtitles; i++)
        key.DeleteValue(stored[i]);
}

void THistory::RecentSubtitleClick(const QString& subtitle)
{
    TOpenRequest request;
    request.FileName = settings.OpenRoot().Open(subtitlesKey).ReadString(subtitle);
    request.SubtitleFile = subtitle;
    player.Options<TCaptionOptions>().Visible.Set(true); // they were perhaps switched off for another film
    if (player.Now.FileName.isEmpty() && !request.FileName.isEmpty())
        player.Opening->Open(std::move(request));
    else
        player.Subtitles->LoadSubtitleFile(subtitle);
}
