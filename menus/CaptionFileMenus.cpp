// Subtitle files: reading, closing and saving. Workers touch the files.
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/subtitles/SubtitleNames.h"
#include "forms/tools/FileQuestion.h"
#include "menus/CaptionMenus.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/PlayList.h"
#include "subtitles/SubtitleSaving.h"
#include "widgets/MessageForm.h"

#include <QFileDialog>

namespace {

constexpr TMessage noSource { "CaptionHasNoSource",
    "이 자막은 원본 그대로 저장할 수 없습니다. 재구성해서 저장하세요." };
constexpr TMessage replaceQuestion { "CaptionReplaceQuestion", "%s\n파일이 이미 있습니다. 덮어쓸까요?" };
constexpr TMessage isThereAlready { "CaptionHasThatName", "자막이 이미 동영상 이름으로 되어 있습니다." };

QString LocalName(const QString& name) { return name.startsWith(u'/') ? name : QString(); }
QString MediaName(const TPlayer& player) { return LocalName(player.Now.FileName); }

// Empty for a stream, an address and lyrics.
QString TrackFile(const TPlayer& player)
{
    std::lock_guard hold(SubtitleLock());
    const TSmiAnalysis& track = *player.Subtitles->GetSubtitleTrack();
    return track.IsStream ? QString() : LocalName(track.FileName);
}

void CloseTrack(TPlayer& player)
{
    if (const QString file = TrackFile(player); !file.isEmpty()) // or the next opening would find it again
        player.Settings->OpenRoot().Open("LastCaptionKey").DeleteValue(file);
    player.Subtitles->Change([](TSubtitleSet& set) { set.Close(set.CurrentNumber()); });
}

// ---- saving ---------------------------------------------------------------------------------------

// What the current track is at the moment of the click; the item may be another when a dialog is answered.
struct TSaved {
    explicit TSaved(const TPlayer& player)
    {
        std::lock_guard hold(SubtitleLock());
        Track = std::make_shared<const TSmiAnalysis>(*player.Subtitles->GetSubtitleTrack());
        Shift = player.Subtitles->Set().SyncOffset;
    }

    enum TForm { Source, Rebuilt };
    QByteArray Bytes(const QString& name, TForm form) const
    {
        if (IsSubtitleExtension(".TXT", name))
            return SubtitleAsTextList(*Track);
        return form == Source ? SubtitleSource(*Track, Shift) : SubtitleAsSami(*Track, Shift);
    }

    std::shared_ptr<const TSmiAnalysis> Track;
    int Shift = 0;
};

// `write` answers why it failed, or nothing.
void Write(TPlayer& player, const QString& name, std::function<QString()> write)
{
    const auto error = std::make_shared<QString>();
    player.PlayList->InBackground([error, write] { *error = write(); },
        [&player, name, error] {
            if (error->isEmpty())
                player.Host->ShowMessage(NameInFolder(name) + Texts::SaveCaptionMsg);
            else
                player.Host->ShowProblem(CaptionSaveFailed.With(name, *error));
        });
}

QString WriteBytes(const QString& name, QByteArrayView bytes)
{
    QString error;
    return WriteFile(name, bytes, &error) ? QString() : error.isEmpty() ? qt_error_string() : error;
}

void Save(TPlayer& player, const TSaved& saved, const QString& name, TSaved::TForm form)
{
    Write(player, name, [=] { return WriteBytes(name, saved.Bytes(name, form)); });
}

// `then` gets the name as the file has it that is there.
void UnlessItDestroys(TPlayer& player, const QString& name, std::function<void(const QString&)> then)
{
    const auto existing = std::make_shared<QString>();
    player.PlayList->InBackground([existing, name] { *existing = FindIgnoringCase(name); },
        [existing, name, then] {
            if (existing->isEmpty())
                return then(name);
            WideMessageDlg(
                replaceQuestion.With(*existing), ConfirmMessage, YesButton | NoButton, [=](TMessageButton answer) {
                    if (answer == YesButton)
                        then(*existing);
                });
        });
}

void AskAndSave(TPlayer& player, const TSaved& saved, const QString& proposed, TSaved::TForm form)
{
    const TFileQuestion question { TFileQuestion::NewFile, {}, Texts::SaveAsCaptionFilter, proposed };
    const auto filter = std::make_shared<QString>();
    QFileDialog& dialog = AskForFiles(player.Window, question, [=, &player](const QStringList& names) {
        const QString chosen = names.value(0);
        const auto save = [=, &player](const QString& name) { Save(player, saved, name, form); };
        if (filter->contains("*.txt", Qt::CaseInsensitive) && !IsSubtitleExtension(".TXT", chosen))
            UnlessItDestroys(player, chosen + ".TXT", save);
        else if (ExtensionOfFile(chosen).isEmpty())
            UnlessItDestroys(player, chosen + ".SMI", save);
        else
            save(chosen);
    });
    QObject::connect(&dialog, &QFileDialog::filterSelected, [filter](const QString& chosen) { *filter = chosen; });
}

bool CheckSource(TPlayer& player, const TSaved& saved)
{
    if (!HasSubtitleSource(*saved.Track))
        player.Host->ShowMessage(noSource);
    return HasSubtitleSource(*saved.Track);
}

// "" where neither the film nor the track is a file.
QString AsSami(const QString& name, const QString& otherwise = {})
{
    const QString& base = name.isEmpty() ? otherwise : name;
    return base.isEmpty() ? base : WithExtension(base, u".smi");
}

void SaveSubtitleSourceAs(TPlayer& player)
{
    if (const TSaved saved(player); CheckSource(player, saved))
        AskAndSave(player, saved, AsSami(MediaName(player), TrackFile(player)), TSaved::Source);
}

// What is written is SAMI, so only SAMI is written over.
void SaveSubtitleWithSync(TPlayer& player)
{
    const QString file = TrackFile(player);
    if (!IsSubtitleExtension(".SMI .SAMI", file))
        SaveSubtitleSourceAs(player);
    else if (const TSaved saved(player); CheckSource(player, saved))
        Save(player, saved, file, TSaved::Source);
}

void SaveSubtitleCopyAs(TPlayer& player)
{
    const QString name = AsSami(TrackFile(player), MediaName(player));
    const QString copy = name.isEmpty() ? name : FolderOfFile(name) + "Copy of " + NameInFolder(name);
    AskAndSave(player, TSaved(player), copy, TSaved::Rebuilt);
}

void SaveAsMedia(TPlayer& player, TSaved::TForm form)
{
    if (const TSaved saved(player); form == TSaved::Rebuilt || CheckSource(player, saved))
        UnlessItDestroys(
            player, AsSami(MediaName(player)), [=, &player](const QString& name) { Save(player, saved, name, form); });
}

QString CopyFile(const QString& from, const QString& to)
{
    constexpr int64_t largest = 512 << 20;
    const auto bytes = ReadFile(from, largest);
    return bytes ? WriteBytes(to, *bytes) : qt_error_string();
}

void CopyAsMedia(TPlayer& player)
{
    const QString file = TrackFile(player);
    if (file.isEmpty())
        return SaveAsMedia(player, TSaved::Source);
    const QString wanted = WithExtension(MediaName(player), ExtensionOfFile(file));
    if (wanted == file)
        return player.Host->ShowMessage(isThereAlready);
    UnlessItDestroys(player, wanted, [=, &player](const QString& name) {
        Write(player, name, [=] {
            const bool isPair = IsSubtitleExtension(".IDX", file); // an index is nothing without its pictures
            const QString error = isPair ? WriteBytes(WithExtension(name, u".sub"), ReadSubFile(file)) : QString();
            return error.isEmpty() ? CopyFile(file, name) : error;
        });
    });
}

} // namespace

void AskForSubtitles(TPlayer& player, TCurrentSubtitles::TLoadMode mode)
{
    QString start = player.Subtitles->Options.InitCaptionFolder;
    if (start.isEmpty())
        start = TrackFile(player).isEmpty() ? FolderOfFile(MediaName(player)) : TrackFile(player);
    else if (!start.endsWith(u'/'))
        start += u'/';
    const bool takesSeveral = mode == TCurrentSubtitles::ReplaceMain || mode == TCurrentSubtitles::AddTrack;
    AskForFiles(player.Window,
        { takesSeveral ? TFileQuestion::Files : TFileQuestion::OneFile, {}, SubtitleOpenFilter(player), start },
        [&player, mode](const QStringList& names) { player.Subtitles->LoadSubtitleFiles(names, mode); });
}

static TMenuNode ReadRow(TPlayer& player, const QString& name, TCurrentSubtitles::TLoadMode mode, const char* caption,
    const QString& keys = {})
{
    return Item(name, mode, caption, keys, [&player, mode] { AskForSubtitles(player, mode); }).EnabledIf([&player] {
        return player.Playback->Graph() != nullptr;
    });
}

TMenuNode OpenCaptionRow(TPlayer& player, const QString& name, const QString& keys)
{
    return ReadRow(player, name, TCurrentSubtitles::ReplaceMain, "자막 파일 열기...", keys);
}

TMenuNode CaptionReadMenu(TPlayer& player)
{
    const auto reload = [&player] { player.Subtitles->LoadSubtitleFile(TrackFile(player), TCurrentSubtitles::Reload); };
    return Menu("CaptionReadMenu", "자막 읽기",
        {
            Item("N100", 80, "자막 다시 읽기", {}, reload).EnabledIf([&player] {
                return !TrackFile(player).isEmpty();
            }),
            ReadRow(player, "N385", TCurrentSubtitles::Append, "자막 이어서 읽기..."),
            ReadRow(player, "N387", TCurrentSubtitles::OverlayClasses, "자막 겹쳐서 읽기(클래스 유지)..."),
            ReadRow(player, "N398", TCurrentSubtitles::OverlayOneClass, "자막 켭쳐서 읽기(클래스 단일)..."),
            ReadRow(player, "N472", TCurrentSubtitles::AddTrack, "다중 자막 추가..."),
            Line(),
            Item("N473", 86, "자막 닫기", {}, [&player] { CloseTrack(player); }).EnabledIf([&player] {
                return player.Subtitles->HasSubtitles();
            }),
        });
}

TMenuNode CaptionSaveMenu(TPlayer& player)
{
    enum TNeeds { Lines = 0, Words = 1, Film = 2 };
    const auto row = [&player](const char* name, int tag, const char* caption, int needs, void (*save)(TPlayer&)) {
        return Item(name, tag, caption, {}, [&player, save] { save(player); }).EnabledIf([&player, needs] {
            std::lock_guard hold(SubtitleLock());
            const bool hasWords = player.Subtitles->GetSubtitleTrack()->Kind != TSmiAnalysis::Pictures;
            return player.Subtitles->HasSubtitles() && (hasWords || !(needs & Words))
                && (!MediaName(player).isEmpty() || !(needs & Film));
        });
    };
    return Menu("CaptionSaveMenu", "자막 저장",
        {
            row("N124", 700, "자막 싱크를 원본 파일에 반영", Lines, SaveSubtitleWithSync),
            row("N370", 701, "원본 자막을 다른 이름으로 저장...", Lines, SaveSubtitleSourceAs),
            row("N379", 702, "자막을 재구성해서(모든 싱크 반영) 저장...", Words, SaveSubtitleCopyAs),
            row("N457", 703, "원본 자막을 동영상 이름으로 맟추어서 저장", Film, CopyAsMedia),
            row("N463", 704, "자막을 재구성해서 동영상 이름으로 맞추어서 저장", Words | Film,
                [](TPlayer& player) { SaveAsMedia(player, TSaved::Rebuilt); }),
        });
}
