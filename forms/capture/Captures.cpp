#include "forms/capture/Captures.h"

#include "capture/CaptureFiles.h"
#include "capture/CaptureOptions.h"
#include "capture/CapturedPicture.h"
#include "capture/snapshots/Snapshots.h"
#include "core/AppPaths.h"
#include "core/Browser.h"
#include "core/archives/ArchiveEntry.h"
#include "core/texts/SharedTexts.h"
#include "engine/ArchiveList.h"
#include "engine/EngineHost.h"
#include "engine/JoinedParts.h"
#include "engine/Opening.h"
#include "engine/Player.h"
#include "engine/renderers/TransformSetup.h"
#include "forms/capture/RecordingForm.h"
#include "forms/capture/SaveAsForm.h"
#include "forms/capture/SnapShotForm.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "playlist/PlayList.h"

#include <future>

namespace {

constexpr TMessage needsSeeking { "SnapShotNoSeekMsg", "이동할 수 없는 영상으로는 스냅샷을 만들 수 없습니다." };

// However long it is, its extension stays.
QString SafeNameOf(const QString& file) { return SafeFileName(WithExtension(file, u"")) + ExtensionOfFile(file); }

QString NameInArchive(const QString& source)
{
    const auto entries = EntriesOfListOrArchive(ParseArchiveEntry(source)->Archive, "*.*");
    const auto found = std::ranges::find(entries, source, &TPlayListEntry::FileName);
    return found == entries.end() ? QString() : SafeNameOf(found->Title);
}

// Only the archive knows what it is called there. Nobody waits for a slow disk to say so: empty.
QString NameFoundAtOnce(const QString& source)
{
    constexpr std::chrono::milliseconds patience(300);
    const auto name = std::make_shared<std::promise<QString>>();
    RunInBackground([name, source] { name->set_value(NameInArchive(source)); });
    auto found = name->get_future();
    return found.wait_for(patience) == std::future_status::ready ? found.get() : QString();
}

QString NameForCopy(const TPlayer& player, const QString& source)
{
    // What follows in an address is the server's, but for "get.php?file=song.mp3".
    const QString onServer = IsWebAddress(source) ? NameInFolder(source.section(u'?', 0, 0)) : QString();
    const bool isNamed = MatchesMask(onServer, player.Opening->FileTypes.GetMediaFileMask());
    const QString name = isNamed ? SafeNameOf(WithoutCodes(onServer)) : ReadableNames(NameInFolder(source));
    if (MatchesMask(name, u"*.cda"))
        return WithExtension(name, u".WAV");
    if (MatchesMask(name, u"*.ifo"))
        return WithExtension(name, u".VOB");
    if (source.contains(u"bugs://", Qt::CaseInsensitive))
        return SafeFileName(player.PlayList->GetTitleOfFile(source)) + ".ogg";
    return name;
}

void AskInCaptureFolder(const TPlayer& player, TFileQuestion question, std::function<void(const QString&)> then)
{
    question.MakesFolder = true; // a dialog can only begin in one that is there
    AskForFiles(player.Window, question, [then](const QStringList& names) { then(names.front()); });
}

} // namespace

TCaptures::TCaptures(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    player.Captures = this;
}

TCaptures::~TCaptures()
{
    for (const QPointer<QDialog>& form : forms)
        delete form.data();
    player.Captures = nullptr;
}

// The window starts the recording. One that is made here hears of the item next.
void TCaptures::ItemOpened()
{
    if (player.Options<TCaptureOptions>().SoundStartsWithItem)
        AudioCodecForm();
}

template <class Form> Form& TCaptures::Own(Form* form)
{
    std::erase(forms, nullptr);
    forms.emplace_back(form);
    return *form;
}

TSnapshots& TCaptures::Snapshots()
{
    if (!snapshots)
        snapshots = std::make_unique<TSnapshots>(player);
    return *snapshots;
}

void TCaptures::SaveSnapshotAs(bool scaleToWindow)
{
    const QString proposed = Snapshots().MakeSnapshotFileName(Snapshots().Extension(), true);
    Snapshots().SaveAs(scaleToWindow, [this, proposed](const TSnapshots::TSave& save) {
        AskInCaptureFolder(player, { TFileQuestion::NewFile, {}, Texts::CaptureFileFilter, proposed }, save);
    });
}

void TCaptures::MakeSnapshotSheet()
{
    if (OpenForm<TSnapShotForm>(*player.Window))
        return;
    if (!TSnapshotSheet::IsPossible(player))
        return player.Host->ShowProblem(GetVideoTransform(player) ? needsSeeking : WhyNoPicture(player));
    Own(new TSnapShotForm(player, Snapshots().MakeSnapshotFileName(Snapshots().Extension(), false))).Show();
}

TRecordingForm& TCaptures::AudioCodecForm() { return sound ? *sound : Own(sound = new TAudioCodecForm(player)); }
TRecordingForm& TCaptures::ClipCaptureForm() { return clip ? *clip : Own(clip = new TClipCaptureForm(player)); }
TRecordingForm& TCaptures::PicGraberForm() { return series ? *series : Own(series = new TPictureSeriesForm(player)); }

void TCaptures::SaveMediaAs()
{
    const QString source = PlayingFile(player);
    const auto ask = [this, source](const QString& name) {
        const TFileQuestion question { .Kind = TFileQuestion::NewFile,
            .Filter = Texts::AllFileFilter,
            .Start = CaptureFolderOf(player) + (name.isEmpty() ? NameForCopy(player, source) : name),
            .ProposesFree = true };
        AskInCaptureFolder(player, question,
            [this, source](const QString& target) { Own(new TSaveAsForm(player)).SaveSourceToFile(source, target); });
    };
    if (IsInArchive(source))
        RunInBackground(
            player.Window, [source] { return NameFoundAtOnce(source); }, ask);
    else
        ask({});
}

void TCaptures::ChooseFolder()
{
    constexpr TMessage caption { "CaptureFolderCaption", "캡처 폴더 선택" };
    AskInCaptureFolder(player, { TFileQuestion::Folder, caption, {}, CaptureFolderOf(player) },
        [&options = player.Options<TCaptureOptions>()](const QString& folder) { options.CaptureFolder.Set(folder); });
}

void TCaptures::OpenFolder()
{
    const QString folder = CaptureFolderOf(player);
    RunInBackground([folder] { MakeFolders(folder); }, [folder] { OpenOnDesktop(folder); });
}
