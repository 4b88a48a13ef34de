#include "forms/subtitles/TrackSaving.h"

#include "core/texts/SharedTexts.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "engine/subtitles/SubtitleNames.h"
#include "forms/playlist/EntryFiles.h"
#include "forms/subtitles/SubtitleTools.h"
#include "forms/tools/FileDialog.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/PlayList.h"
#include "subtitles/LineEditing.h"
#include "subtitles/ReadingBack.h"
#include "subtitles/SubtitlePatching.h"
#include "widgets/MessageForm.h"

#include <QApplication>
#include <QComboBox>

#include <unistd.h>

namespace {

constexpr TMessage saveAsCaptionFilter { "SaveAsCaptionFilter",
    "SubRip(*.srt)|*.srt|SAMI(*.smi)|*.smi|Text 파일(*.txt)|*.txt" };
constexpr TMessage changedQuestion { "CaptionChangedQuestion",
    "%s\n다른 프로그램이 이 파일을 바꾸었습니다. 덮어쓸까요?" };
constexpr TMessage partQuestion { "CaptionPartQuestion",
    "%s\n지금까지 재생한 부분의 자막만 저장되며, 다음부터 영상 안의 자막 대신 이 파일이 나옵니다. 저장할까요?" };
constexpr TMessage isPart { "CaptionIsPart", "지금까지 재생한 부분의 자막만 들어 있습니다." };
constexpr TMessage arePictures { "CaptionArePictures", "그림 자막은 글자로 저장할 수 없습니다." };
constexpr TMessage noPictures { "CaptionNoPictures", "그림이 들어 있는 .sub 파일이 없습니다." };
constexpr TMessage isLossy { "CaptionIsLossy", "이 파일에는 읽을 수 없는 글자가 있어 덮어쓰지 않습니다." };
constexpr TMessage isThereAlready { "CaptionHasThatName", "자막이 이미 동영상 이름으로 되어 있습니다." };

QString LocalName(const QString& name) { return name.startsWith(u'/') ? name : QString(); }

QString WriteBytes(const QString& name, QByteArrayView bytes)
{
    if (access(NativeName(name).constData(), W_OK) != 0 && errno != ENOENT) // its folder may let it be replaced
        return qt_error_string();
    return WriteFile(name, bytes) ? QString() : qt_error_string();
}

QString CopyFile(const QString& from, const QString& to)
{
    constexpr int64_t largest = 512 << 20;
    const auto bytes = ReadFile(from, largest);
    return bytes ? WriteBytes(to, *bytes) : qt_error_string();
}

// `write` answers why it failed, or nothing.
void WriteInBackground(
    TPlayer& player, const QString& name, std::function<QString()> write, std::function<void()> then = {})
{
    const auto error = std::make_shared<QString>();
    player.PlayList->InBackground([error, write] { *error = write(); },
        [&player, name, error, then] {
            if (!error->isEmpty())
                return player.Host->ShowLoss(CaptionSaveFailed.With(ReadableNames(name), *error));
            player.Host->ShowMessage(ReadableNames(NameInFolder(name)) + Texts::SaveCaptionMsg);
            if (then)
                then();
        });
}

// "film.ass" becomes "film.srt", and "film.v2" "film.v2.srt".
QString WithWritableExtension(const TPlayer& player, const QString& name, const QString& extension)
{
    if (FormatOfName(name) != TSubtitleFormat::ReadOnly)
        return name;
    const bool isOther = player.Options<TFileTypeOptions>().IsSubtitleFileName(name);
    return isOther ? WithExtension(name, extension) : name + extension;
}

} // namespace

QString FileOfTrack(const TSubtitleTrack& track) { return track.IsPart ? QString() : LocalName(track.FileName); }
QString FileOfFilm(const TPlayer& player) { return LocalName(player.Now.FileName); }

TTrackSaving::TTrackSaving(TPlayer& player)
    : TTrackSaving(player, player.Subtitles->Set().Tracks[size_t(player.Subtitles->Set().CurrentNumber())],
        FileOfFilm(player), player.Subtitles->Set().SyncOffset)
{
}

TTrackSaving::TTrackSaving(TPlayer& player, std::shared_ptr<TSubtitleTrack> savedTrack, const QString& film, int shift)
    : player(player)
    , track(std::move(savedTrack))
    , film(LocalName(film))
    , shift(shift)
{
    std::lock_guard hold(SubtitleLock());
    content = CopyToSave(*track);
    file = FileOfTrack(*track);
    state = track->State;
}

void TTrackSaving::DoAs(const QString& row) const
{
    const bool hasWords = content->Kind != TSubtitleTrack::Pictures && !content->Classes.empty();
    if (row == u"N457" && (hasWords || !file.isEmpty())) // of pictures only a file can be copied
        CopyUnderFilmsName();
    else if (content->Kind == TSubtitleTrack::Pictures) // the explorer may list them while others show
        player.Host->ShowMessage(arePictures);
    else if (hasWords && row == u"N124")
        IntoItsFile();
    else if (hasWords && row == u"N463")
        UnderFilmsName(TSubtitleText::Rebuilt);
    else if (hasWords)
        AskForName(row == u"N379" ? TSubtitleText::Rebuilt : TSubtitleText::AsRead);
}

// Only what has changed is written. Where the file's format can't say it, nothing is.
void TTrackSaving::IntoItsFile() const
{
    if (file.isEmpty() || content->Kind == TSubtitleTrack::Pictures
        || (content->Source.isEmpty() && !content->Before && !content->Script))
        return AskForName(TSubtitleText::AsRead);
    struct TFound {
        std::optional<QString> Text {}; // of the file, where the lines were read from another
        std::optional<TWritten> Changed {};
    };
    const auto found = std::make_shared<TFound>();
    const auto change = [found, name = file, content = content, shift = shift - content->FileOffset] {
        auto bytes = ReadFile(name);
        content->ReadScriptAsText();
        if (!content->Script) {
            const QString text = bytes ? DecodeSubtitleText(*bytes, content->CodePage) : content->Source;
            if (text != content->Source)
                found->Text = text;
            if (!bytes || text != content->Source)
                bytes = TextAsFile(content->Source, content->Encoding);
        }
        if (const auto changed = bytes ? PatchedSubtitles(*content, *bytes, shift) : std::nullopt)
            found->Changed = { *changed, CaptionsIn(*content, *changed, shift), *bytes };
    };
    player.PlayList->InBackground(change, [saving = *this, found] {
        if (!found->Changed)
            return saving.AskForName(TSubtitleText::AsRead);
        const auto write = [saving, written = *found->Changed] {
            WriteInBackground(
                saving.player, saving.file, [=] { return WriteBytes(saving.file, written.Bytes); },
                [=] {
                    saving.HasWritten(saving.file, written);
                    saving.Then();
                });
        };
        const bool isOther = found->Text && *found->Text != saving.track->Source; // of another program
        isOther ? WideAsk(qApp, changedQuestion.With(ReadableNames(saving.file)), write, NoButton, saving.IfKept)
                : write();
    });
}

// The name keeps what a person has written, and its extension says what is in the file.
void TTrackSaving::AskForName(TSubtitleText text) const
{
    const bool isOfFile = text == TSubtitleText::Rebuilt && !file.isEmpty();
    const QString base = isOfFile || film.isEmpty() ? file : film, own = ExtensionOfFile(file);
    const QString extension = HoldsAll(FormatOfName(file), *content) ? own
        : content->GetClassCount() > 1                               ? ".smi"
                                                                     : ".srt";
    QString proposed = base.isEmpty() ? base : WithExtension(base, extension);
    const bool isCopy = isOfFile || (content->IsPart && !base.isEmpty());
    if (isCopy) // a part must not show in place of the whole stream
        proposed = FolderOfFile(proposed) + "Copy of " + NameInFolder(proposed);

    const bool isOfNoFile = content->IsTyped || content->Encoding.isEmpty();
    const TFileQuestion question { .Kind = TFileQuestion::NewFile,
        .Filter = saveAsCaptionFilter,
        .Start = proposed,
        .ProposesFree = isCopy || isOfNoFile };
    TFileDialog& dialog = AskForFiles(player.Window, question, {});
    QComboBox& types = dialog.Types();
    const auto extensionOfType = [&types] { return types.currentData().toString().sliced(1); };
    types.setCurrentIndex(std::max(types.findData('*' + extension.toLower()), 0));
    QObject::connect(&types, &QComboBox::currentIndexChanged, &dialog, [&dialog, extensionOfType] {
        if (const QString name = dialog.Chosen().value(0); FormatOfName(name) != TSubtitleFormat::ReadOnly)
            dialog.Propose(WithExtension(name, extensionOfType()));
    });
    dialog.OnChosen = [saving = *this, text, extensionOfType](const QStringList& names) {
        const QString chosen = names.first(), name = WithWritableExtension(saving.player, chosen, extensionOfType());
        if (name == chosen) // the dialog has asked whether it may be replaced
            return saving.Write(name, text);
        UnlessKept(
            saving.player, name, [saving, text](const QString& free) { saving.Write(free, text); },
            [saving, text] { saving.AskForName(text); });
    };
}

void TTrackSaving::UnderFilmsName(TSubtitleText text) const
{
    const QString name = WithExtension(film, u".smi");
    const auto save = [saving = *this, text, name] {
        UnlessKept(saving.player, name, [saving, text](const QString& free) { saving.Write(free, text); });
    };
    if (!content->IsPart)
        return save();
    WideAsk(qApp, partQuestion.With(NameInFolder(name)), save);
}

void TTrackSaving::CopyUnderFilmsName() const
{
    if (file.isEmpty())
        return UnderFilmsName(TSubtitleText::AsRead);
    const QString wanted = WithExtension(film, ExtensionOfFile(file));
    if (wanted == file)
        return player.Host->ShowMessage(isThereAlready);
    if (!IsSubtitleExtension(".IDX", file)) {
        return UnlessKept(player, wanted, [&player = player, file = file](const QString& name) {
            WriteInBackground(player, name, [=] { return CopyFile(file, name); });
        });
    }
    // An index is nothing without its pictures.
    UnlessKept(player, wanted, [&player = player, file = file](const QString& index) {
        UnlessKept(player, WithExtension(index, u".sub"), [&player, file, index](const QString& pictures) {
            WriteInBackground(player, index, [=] {
                const QByteArray bytes = ReadSubFile(file);
                const QString error = bytes.isEmpty() ? noPictures.Text() : WriteBytes(pictures, bytes);
                return error.isEmpty() ? CopyFile(file, index) : error;
            });
        });
    });
}

void TTrackSaving::Write(const QString& name, TSubtitleText text) const
{
    const auto written = std::make_shared<TWritten>();
    const int origin = name == file ? content->FileOffset : 0; // of a later part's own file
    const auto write = [name, text, written, isOwn = name == file, content = content, shift = shift - origin] {
        if (isOwn && content->Source.contains(QChar::ReplacementCharacter))
            return isLossy.Text();
        content->ReadScriptAsText();
        written->Bytes = SubtitleFile(*content, FormatOfName(name), shift, text);
        written->Captions = CaptionsIn(*content, written->Bytes, shift);
        return WriteBytes(name, written->Bytes);
    };
    WriteInBackground(player, name, write, [saving = *this, name, written] {
        if (saving.content->IsPart)
            saving.player.Host->ShowMessage(
                ReadableNames(NameInFolder(name)) + Texts::SaveCaptionMsg + u'\n' + isPart.Text());
        if (HoldsAll(FormatOfName(name), *saving.content))
            saving.HasWritten(name, *written);
        saving.Then();
    });
}

// Other tracks stay where they are seen.
void TTrackSaving::HasWritten(const QString& name, const TWritten& written) const
{
    const bool isOther = name != file;
    bool isShown = false;
    player.Subtitles->Change([&](TSubtitleSet& set) {
        if (track->Source != content->Source) // written meanwhile: a person was quick
            return;
        track->SavedState = state;
        if (content->IsStream) // it goes on
            return;
        isShown = std::ranges::count(set.Tracks, track) > 0;
        for (const auto& other : set.Tracks) {
            for (TCaptionClassList& list : other->Classes)
                list.Offset += isShown && other != track ? shift : 0;
        }
        set.SyncOffset -= isShown ? shift : 0;
        if (player.SubtitleTools)
            player.SubtitleTools->History.HasShifted(track, shift);
        TakeWritten(*track, name, written.Bytes, shift, written.Captions, written.Before);
    });
    if (isOther && track.get() == player.Subtitles->GetSubtitleTrack())
        player.Listeners.Tell(&TPlayerListener::SubtitlesLoaded, name);
}
