/*
 * Follows every changed subtitle track from the moment the player reports it until its lines are
 * saved or dropped. Reports of changed tracks fill the list `all`, and the slow heartbeat writes a
 * draft of each, a settings key plus a .smi file, once editing pauses. When a film opens, its
 * tracks are put back from memory or else from those drafts. When a film has gone or the player is
 * to end, the unsettled tracks go into one question, and the answer saves or drops them. The
 * track's State, compared with the states noted in its entry, decides what is still to be done.
 */
#include "forms/subtitles/EditedTracks.h"

#include "core/AppPaths.h"
#include "core/texts/MessageTable.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/Player.h"
#include "engine/UrlHistory.h"
#include "engine/subtitles/SubtitleNames.h"
#include "forms/subtitles/TrackSaving.h"
#include "forms/tools/PowerOff.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "platform/window/WindowManager.h"
#include "playlist/PlayList.h"
#include "subtitles/LineEditing.h"
#include "subtitles/ReadingBack.h"

#include <QApplication>
#include <QCryptographicHash>
#include <QMultiHash>

namespace {

constexpr auto listKey = "EditedSubtitles"; // one key for each track; its text is a file
constexpr int beatsUntilKept = 6;           // 3 s after the last change, should the player be killed,
constexpr int mostBeatsUntilKept = 16;      // and 8 s after the first

constexpr TMessage saveQuestion { "EditedSubtitlesQuestion",
    "%s\n편집한 자막이 저장되지 않았습니다. 저장할까요?\n\"아니요\"를 누르면 버립니다." };
constexpr TMessage otherFileQuestion { "EditedSubtitlesOtherFile",
    "%s\n이 파일이 바뀌었습니다. 저장하지 않은 이전 편집 내용을 대신 쓸까요?\n\"아니요\"를 누르면 버립니다." };
constexpr TMessage areBack { "EditedSubtitlesBack", "%s\n저장하지 않은 편집 내용을 불러왔습니다." };

// Keep stores this text and ItemOpened compares it with the stored one, so both must get the name
// of the film from here.
QString OpenFilm(const TPlayer& player) { return AddressWithoutPassword(player.Now.FileName); }

QString IdOf(const QString& film, const QString& file)
{
    // The line break keeps the two names apart: without it "ab" with "c" and "a" with "bc" would
    // share an id. The hex digits serve both as the name of a settings key and as that of a file.
    return QCryptographicHash::hash(NativeName(film) + '\n' + NativeName(file), QCryptographicHash::Sha1).toHex();
}

QByteArray SumOf(const QString& text)
{
    // An empty sum stands for "no text to compare with", and BringBack relies on that, so empty
    // text must not get a hash of its own.
    return text.isEmpty() ? QByteArray() : QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha1);
}

QString DraftOf(const QString& id) { return UserFolder() + "EditedSubtitles/" + id + ".smi"; }

// Lines that only name pictures say nothing in a file of text. They stay moved until the player ends.
bool CanBeSaved(const TSubtitleTrack& track) { return track.Kind != TSubtitleTrack::Pictures; }

} // namespace

// A draft of version 1.1.0 doesn't say which captions its lines are from. Most begin where they did, or say the same.
static void FindCaptions(TSubtitleTrack& draft)
{
    // Stands before the track that is given it, so that it is destroyed after the track.
    std::recursive_mutex own;
    TSubtitleTrack file(own);
    if (draft.GetClassCount() == 1) // the name of the file may have given it to all lines
        draft.FileClass = draft.Classes[0].Name;
    // The source is read again into a scratch track, only to learn the caption numbers. FileClass
    // matters for this reading alone and is cleared right after.
    ReadAs(draft, draft.Source, file);
    draft.FileClass.clear();
    // One pass over what is still unmatched. A number that is handed over becomes 0 in the scratch
    // track and is taken out of the hash, so no caption goes to two lines, and later passes skip
    // both sides.
    const auto find = [&](const auto& inFile, const auto& inDraft) {
        QMultiHash<std::pair<QString, QString>, int*> captions; // the latest comes first
        for (TCaptionClassList& list : file.Classes) {
            // Goes from the last line to the first because take() returns the latest insertion: of
            // several lines with the same key, the first in the file is then matched first.
            for (size_t i = list.Lines.size(); i-- > 0;) {
                if (list.Lines[i].Caption != 0)
                    captions.insert({ list.Name, inFile(list.Lines[i]) }, &list.Lines[i].Caption);
            }
        }
        for (TCaptionClassList& list : draft.Classes) {
            for (TCaptionLine& line : list.Lines) {
                if (int* found = line.Caption == 0 ? captions.take({ list.Name, inDraft(line) }) : nullptr)
                    line.Caption = std::exchange(*found, 0);
            }
        }
    };
    const auto start = [](const TCaptionLine& line) { return QString::number(line.Start); };
    const auto words = [](const TCaptionLine& line) { return line.Text; };
    // The passes go from the surest match to the loosest. A line at 5000 in the draft first looks
    // for 5000 in the file; if it stays without a caption it looks for 4999, and in the end for a
    // line with the same words.
    find(start, start);
    // Of two that begin at once, the draft has one 1 ms later.
    find(start, [](const TCaptionLine& line) { return QString::number(line.Start - 1); });
    find(words, words);
}

// What the background jobs share with this class. Each job holds it by a shared_ptr, so it stays
// valid for a job that ends late. Callbacks hold a weak_ptr to it and do nothing once it has
// expired.
struct TEditedTracks::TKeeper {
    int Last = 0; // interface thread only

    // Guarded by Lock.
    std::mutex Lock;
    // For each id, the number of the latest job that has run.
    QHash<QString, int> Done;
    QString Problem; // why the last one couldn't be written
};

TEditedTracks::TEditedTracks(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , keeper(std::make_shared<TKeeper>())
{
}

// The pointer goes into the vector, so it holds only until an entry is added or erased. Callbacks
// therefore keep the track and look it up again.
TEditedTracks::TEdited* TEditedTracks::Find(const std::shared_ptr<TSubtitleTrack>& track)
{
    const auto found = std::ranges::find(all, track, &TEdited::Track);
    return found == all.end() ? nullptr : &*found;
}

// A track that has gone is nobody's but ours.
void TEditedTracks::SubtitlesChanged()
{
    const TSubtitleSet& set = player.Subtitles->Set();
    const QString film = OpenFilm(player);
    for (const auto& track : set.Tracks) {
        if (!track->IsChanged() || Find(track))
            continue;
        QString id = IdOf(film, track->FileName);
        const auto isOfAnother = [&](const TEdited& other) { // it had gone before, or stands beside this one
            return other.Id == id && (!other.IsShown || std::ranges::count(set.Tracks, other.Track) > 0);
        };
        const auto isOfAnotherWindow = [&] {
            return !std::ranges::count(all, id, &TEdited::Id) && FileExists(DraftOf(id));
        };
        // A taken id is hashed again in place of the file name until a free one comes up. That
        // loses nothing, since drafts are found by their stored "Film", not by working out the id.
        // An entry that counted as shown but has just left the set doesn't block its id: the new
        // track carries it on, and the old entry is erased below.
        while (std::ranges::any_of(all, isOfAnother) || isOfAnotherWindow())
            id = IdOf(film, id);
        all.push_back({ .Track = track, .Film = film, .Id = id });
    }
    QStringList shown;
    for (TEdited& edited : all) {
        const bool wasShown = std::exchange(edited.IsShown, std::ranges::count(set.Tracks, edited.Track) > 0);
        // The lines were saved, dropped or changed back, so the draft has no use any more. The
        // entry itself goes after the loop.
        if (!edited.Track->IsChanged()) {
            Forget(edited);
        } else if (edited.IsShown) {
            // Noted while the track is shown, because later the set may hold the offset of another
            // film. PutBack needs the old one.
            edited.Shift = set.SyncOffset;
            shown << edited.Id;
        } else if (wasShown) {
            // Written at once when the track leaves the screen, without waiting for the beats.
            Keep(edited);
        }
    }
    std::erase_if(all, [&](const TEdited& edited) { // a track to which a file is appended goes on in a new one
        return !edited.Track->IsChanged() || (!edited.IsShown && shown.contains(edited.Id));
    });
}

// A file that is opened again comes with what was changed in it.
void TEditedTracks::SubtitlesLoaded(const QString& name)
{
    // Goes over a copy: putting a track back changes the set, and SubtitlesChanged, which follows
    // such changes, adds to and erases from the list.
    for (const TEdited& edited : std::vector(all)) {
        if (!edited.IsShown && !name.isEmpty() && edited.Film == OpenFilm(player) && FileOfTrack(*edited.Track) == name)
            PutBack(edited);
    }
}

void TEditedTracks::Heartbeat(bool isSlow)
{
    if (!isSlow)
        return;
    // The flag is tested last, so it is cleared only when the question can really come. Behind a
    // modal window or near a shutdown it stays set for a later beat.
    if (!QApplication::activeModalWidget() && !IsShutdownNear() && std::exchange(asksSoon, false))
        Ask();
    // If a job holds the lock, its problem stays in the keeper and is fetched at a later beat.
    std::unique_lock hold(keeper->Lock, std::try_to_lock); // never waits for a disk
    const QString problem = hold ? std::exchange(keeper->Problem, {}) : QString();
    if (hold)
        hold.unlock();
    if (!problem.isEmpty() && !std::exchange(hasReported, true))
        player.Host->ShowLoss(problem);
    for (TEdited& edited : all) {
        const bool isNew = std::exchange(edited.Seen, edited.Track->State) != edited.Track->State;
        // A change seen at this beat sets BeatsSince to 0 and BeatsUnkept to 1. With no further
        // change BeatsSince reaches 6 six beats later and the draft is written. If every beat
        // brings a change, BeatsSince stays 0 and BeatsUnkept forces the writing at its 16th beat.
        // Testing for equality means that a track Keep turns away isn't tried again at each beat.
        edited.BeatsSince = isNew ? 0 : edited.BeatsSince + 1;
        edited.BeatsUnkept = edited.Kept == edited.Seen ? 0 : edited.BeatsUnkept + 1;
        if (edited.BeatsUnkept > 0 && (edited.BeatsSince == beatsUntilKept || edited.BeatsUnkept == mostBeatsUntilKept))
            Keep(edited);
    }
}

// ---- on the disk ----------------------------------------------------------------------------------

// Jobs may overtake each other: an earlier one must not undo a later.
void TEditedTracks::InOrder(const QString& id, std::function<void()> work)
{
    // Numbers are drawn on the interface thread, in the order of the calls. If Keep got 7 and
    // Forget 8 for one id and 8 runs first, Done is 8 and job 7 does nothing, so a removed draft
    // doesn't come back. The lock is held during the work, which also keeps the jobs from running
    // side by side.
    RunInBackground([keeper = keeper, id, work = std::move(work), number = ++keeper->Last] {
        std::lock_guard hold(keeper->Lock);
        if (int& done = keeper->Done[id]; done < number) {
            done = number;
            work();
        }
    });
}

void TEditedTracks::Keep(TEdited& edited)
{
    // Without a film's name nothing could find the draft again.
    if (edited.Film.isEmpty() || !CanBeSaved(*edited.Track))
        return;
    // Noted when the job is queued, not when it has succeeded: after a failure the next attempt
    // comes with the next change.
    edited.Kept = edited.Track->State;
    // The lock covers only the copying. The slow writing works on the copy, while the track can be
    // edited further.
    std::unique_lock hold(SubtitleLock());
    const auto copy = CopyToSave(*edited.Track);
    hold.unlock();
    const TSettingsKey key = player.Settings->OpenRoot().Open(listKey).Open(edited.Id);
    key.WriteString("Film", edited.Film);
    key.WriteString("File", copy->FileName);
    key.WriteBinaryData("Encoding", copy->Encoding);
    key.WriteBinaryData("Source", SumOf(copy->Source));
    key.WriteBool("CountsPictures", copy->CountsPictures);
    key.WriteFloat("FrameRate", copy->FrameRate);
    key.WriteBool("IsPart", copy->IsPart);
    key.WriteBool("IsTyped", copy->IsTyped);
    key.WriteInteger("Shift", edited.Shift);
    // The number of a state means nothing to the next run, so only the fact is stored that the
    // question was about just these lines.
    key.WriteBool("Asked", edited.Asked == edited.Kept);
    // The reference to Problem stays valid because the job made by InOrder owns the keeper, and it
    // is written under the keeper's lock.
    InOrder(edited.Id, [copy, name = DraftOf(edited.Id), &problem = keeper->Problem] {
        MakeFolders(FolderOfFile(name));
        if (!WriteFile(name, TextAsFile(SubtitleAsSami(*copy, 0, true), "\xEF\xBB\xBF")))
            problem = CaptionSaveFailed.With(name, qt_error_string());
    });
}

void TEditedTracks::Forget(const TEdited& edited)
{
    const TSettingsKey list = player.Settings->OpenRoot().Open(listKey);
    // Keep writes the key before it queues the file, so without a key there is no draft to remove.
    if (!list.KeyExists(edited.Id))
        return;
    list.DeleteKey(edited.Id);
    // Goes through InOrder too, or a write still waiting could create the file anew after its
    // removal.
    InOrder(edited.Id, [name = DraftOf(edited.Id)] { RemoveFile(name); });
}

void TEditedTracks::BringBack(const QString& id, const QString& film)
{
    const TSettingsKey key = player.Settings->OpenRoot().Open(listKey).Open(id);
    const auto track = NewSubtitleDocument(*player.Settings);
    // Carries the result from the background part to the part that follows it.
    const auto isOutdated = std::make_shared<bool>();
    const QString file = key.ReadString("File"); // no path: it is no file of its own
    // A draft whose lines count pictures needs the rate it was edited with; others take the
    // present one.
    const double rate = key.ReadBool("CountsPictures") ? key.ReadFloat("FrameRate") : SubtitleFrameRate.load();
    const auto read = [track, isOutdated, rate, name = DraftOf(id), file,
                          source = file.startsWith(u'/') ? key.ReadBinaryData("Source") : QByteArray()] {
        if (const auto bytes = ReadFile(name))
            track->LoadFromText(DecodeSubtitleText(*bytes, {}), name, { .FrameRate = rate, .IsDraft = true });
        const auto bytes = source.isEmpty() ? std::nullopt : ReadFile(file);
        // With a sum stored, a file that is gone or can't be read gives empty text and an empty
        // sum, which differs, so it counts as outdated. With no sum stored both sides are empty
        // and it doesn't.
        const QString text = bytes ? DecodeSubtitleText(*bytes, track->CodePage) : QString();
        *isOutdated = SumOf(text) != source; // another program has changed it
        track->Source = *isOutdated ? QString() : text;
        const auto hasCaption = [](const TCaptionLine& line) { return line.Caption > 0; };
        // One caption number is enough to show that the draft brought its own.
        if (std::ranges::none_of(
                track->Classes, [&](const auto& list) { return std::ranges::any_of(list.Lines, hasCaption); }))
            FindCaptions(*track);
    };
    player.PlayList->InBackground(read, [=, this] {
        // Another film may have been opened during the reading. The draft then stays on the disk
        // until its own film is opened again.
        if (track->Classes.empty() || OpenFilm(player) != film)
            return;
        track->FileName = file;
        track->Encoding = key.ReadBinaryData("Encoding");
        track->CountsPictures = key.ReadBool("CountsPictures");
        track->IsPart = key.ReadBool("IsPart");
        track->IsTyped = key.ReadBool("IsTyped");
        // Must come before the entry is made, which takes the State for Asked and Kept from the
        // track as it is then.
        track->HasChanged();
        PutBack({ .Track = track,
            .Film = film,
            .Id = id,
            .IsShown = false,
            .Shift = key.ReadInteger("Shift"),
            .Asked = key.ReadBool("Asked") ? track->State : 0,
            .Kept = track->State,
            .IsOutdated = *isOutdated });
    });
}

// ---- with their film ------------------------------------------------------------------------------

void TEditedTracks::ItemOpened()
{
    const QString film = OpenFilm(player);
    QStringList known;
    for (const TEdited& edited : std::vector(all)) {
        if (edited.Film != film)
            continue;
        // What is in memory goes before its draft, so these ids are passed over below, also those
        // already shown.
        known << edited.Id;
        if (!edited.IsShown)
            PutBack(edited);
    }
    const TSettingsKey list = player.Settings->OpenRoot().Open(listKey);
    for (const QString& id : list.GetKeyNames()) {
        if (!known.contains(id) && list.Open(id).ReadString("Film") == film)
            BringBack(id, film);
    }
    // Now that the new film is the open one, entries of the film before it count as gone.
    Ask();
}

// In place of its file's track, or of the lyrics in the song's tag. What a stream has given so far stands beside the
// stream.
void TEditedTracks::PutBack(const TEdited& edited, bool isWanted)
{
    // Entries from the list are there already; only one that BringBack has read from the disk is
    // new.
    if (!Find(edited.Track))
        all.push_back(edited);
    const auto isItsFile = [&](const auto& other) {
        const TSubtitleTrack& track = *edited.Track;
        const bool hasPlace = !FileOfTrack(track).isEmpty() || track.FileName == "Lyric";
        return !other->IsStream && hasPlace && other->FileName == track.FileName;
    };
    const TSubtitleSet& shown = player.Subtitles->Set();
    const auto file = std::ranges::find_if(shown.Tracks, isItsFile);
    // The loaded file no longer has the text the edits were based on, so a person decides. After a
    // yes, isWanted skips this.
    if (!isWanted && file != shown.Tracks.end()
        && (edited.IsOutdated || (!edited.Track->Source.isEmpty() && (*file)->Source != edited.Track->Source)))
        return Offer(edited);
    player.Subtitles->Change([&](TSubtitleSet& set) {
        TSubtitleTrack& track = *edited.Track;
        track.IsStream = false;
        for (TCaptionClassList& list : track.Classes)
            list.Offset += edited.Shift - set.SyncOffset;
        const auto place = std::ranges::find_if(set.Tracks, isItsFile);
        if (place != set.Tracks.end()) {
            // Taken from the track that leaves, before its place is overwritten.
            track.FileOffset = (*place)->FileOffset;
            track.FileClass = (*place)->FileClass;
            *place = edited.Track;
        } else if (!track.IsPart && set.Tracks[0]->FileName.isEmpty()) {
            // A first track without a name gives up its place, except to a part, which is added
            // beside it. The set must hold at least one track here.
            set.Tracks[0] = edited.Track;
        } else {
            set.Add(edited.Track);
        }
    });
    player.Host->ShowMessage(areBack.With(TrackName(*edited.Track)));
}

// The file is another one by now, which may well be better.
void TEditedTracks::Offer(const TEdited& edited)
{
    WideAskBeside(player.Window, otherFileQuestion.With(TrackName(*edited.Track)), YesButton | NoButton | CancelButton,
        YesButton, [this, track = edited.Track, alive = std::weak_ptr(keeper)](TMessageButton answer) {
            // The answer may come much later, when the entry has gone, is shown again or belongs
            // to a film no longer open. After Cancel, or a yes for another film, the entry just
            // stays as it was.
            const TEdited* found = alive.expired() ? nullptr : Find(track);
            if (!found || found->IsShown)
                return;
            if (answer == YesButton && found->Film == OpenFilm(player))
                PutBack(TEdited(*found), true);
            else if (answer == NoButton)
                Drop(track);
        });
}

bool TEditedTracks::AsksBeforeEnd()
{
    if (!question)
        Ask(true);
    if (question)
        BringToFront(*question);
    // A question that already stood there is used for the end as well: its answer will now also
    // close the window. False means nothing is left to ask, and the player can end at once.
    return endsThen = question;
}

// About those whose film has gone, or before the end about all.
void TEditedTracks::Ask(bool isEnd)
{
    // The question before the end covers all tracks, so no other comes beside it, nor while its
    // answer is being carried out.
    if ((question && endsThen) || (!isEnd && !savedForEnd.expired()))
        return;
    const TSettingsKey list = player.Settings->OpenRoot().Open(listKey);
    QStringList names;
    std::vector<std::shared_ptr<TSubtitleTrack>> tracks;
    for (TEdited& edited : all) {
        const bool hasGone = !edited.IsShown && edited.Film != OpenFilm(player);
        const int answered = edited.IsShown ? edited.Saved : edited.Asked; // who opens its film again goes on with it
        if (!(hasGone || isEnd) || answered == edited.Track->State || !CanBeSaved(*edited.Track))
            continue;
        const QString file = FileOfTrack(*edited.Track);
        if (!file.isEmpty()
            && std::ranges::any_of(tracks, [&](const auto& other) { return FileOfTrack(*other) == file; }))
            continue; // of two windows: one would replace the other unasked, so its turn comes with the next film
        if (!isEnd) { // who doesn't end it after all is asked again
            edited.Asked = edited.Track->State;
            // Tested first, so that no key comes into being for a track without a draft.
            if (list.KeyExists(edited.Id))
                list.Open(edited.Id).WriteBool("Asked", true);
        }
        names << (file.isEmpty() ? DisplayNameOfPath(edited.Film) : TrackName(*edited.Track));
        tracks.push_back(edited.Track);
    }
    if (tracks.empty())
        return;
    const QString text = saveQuestion.With(names.join(u'\n'));
    constexpr int buttons = YesButton | NoButton | CancelButton;
    const auto then = [this, tracks, alive = std::weak_ptr(keeper)](TMessageButton answer) {
        if (!alive.expired())
            Answer(tracks, answer);
    };
    if (isEnd) {
        WideMessageDlg(text, ConfirmMessage, buttons, then);
        question = QApplication::activeModalWidget();
    } else {
        question = &WideAskBeside(player.Window, text, buttons, YesButton, then);
    }
}

void TEditedTracks::Answer(const TSubtitleDocuments& tracks, TMessageButton answer)
{
    question = nullptr;
    const bool ends = std::exchange(endsThen, false);
    asksSoon &= !ends; // that was about all
    // Shared by the callbacks below. savedForEnd only watches it, so when the last callback has
    // gone without being called, such as after Cancel, it expires and questions can come again.
    const auto left = std::make_shared<size_t>(tracks.size());
    if (ends)
        savedForEnd = left;
    for (const auto& track : tracks) {
        TEdited* edited = Find(track);
        if (edited && ends) // who stays after all is asked again
            edited->Asked = 0;
        if (answer == CancelButton)
            continue;
        const auto hasSettled = [=, this, alive = std::weak_ptr(keeper)] {
            if (alive.expired())
                return;
            if (TEdited* edited = Find(track)) // the chosen format doesn't hold all of it
                edited->Asked = edited->Saved = track->State;
            // The last track to settle asks once more, for lines changed meanwhile or held back as
            // a second edit of the same file. Only when nothing is left does the window close.
            if (--*left == 0 && ends && !AsksBeforeEnd())
                player.Window->close();
        };
        if (edited && answer == YesButton) {
            TTrackSaving saving(player, track, edited->Film, edited->Shift);
            saving.Then = hasSettled;
            saving.IfKept = [saving] { saving.AskForName(TSubtitleText::Rebuilt); };
            saving.IntoItsFile();
        } else {
            // An entry that has gone in the meantime counts as settled, or the count would never
            // reach 0.
            if (edited)
                Drop(track);
            hasSettled();
        }
    }
}

// Forgets what was changed. The track's film may be open again, and then shows the file's lines.
void TEditedTracks::Drop(const std::shared_ptr<TSubtitleTrack>& track)
{
    // The track must still be in the list. This is read first because the change below can make
    // SubtitlesChanged erase the entry.
    const bool isShown = Find(track)->IsShown;
    player.Subtitles->Change([&](TSubtitleSet& set) {
        // With the saved state equal to the present one the track no longer counts as changed,
        // which lets SubtitlesChanged forget its draft.
        track->SavedState = track->State;
        if (track->IsPart && !track->IsStream) // the stream is there as well
            set.Close(int(std::ranges::find(set.Tracks, track) - set.Tracks.begin()));
    });
    if (const QString file = FileOfTrack(*track); isShown && !file.isEmpty())
        player.Subtitles->LoadSubtitleFile(file, TCurrentSubtitles::Reload);
}
