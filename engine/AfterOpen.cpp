// Opening, once the graph stands: what an item needs before it runs, in this order.
#include "core/AppPaths.h"
#include "core/texts/MessageTable.h"
#include "engine/EngineHost.h"
#include "engine/GraphReport.h"
#include "engine/JoinedParts.h"
#include "engine/KeyFrames.h"
#include "engine/OpenJob.h"
#include "engine/Opening.h"
#include "engine/OpeningOptions.h"
#include "engine/OptionPresets.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/SoundTracks.h"
#include "engine/StreamChoice.h"
#include "engine/StreamFacts.h"
#include "engine/TagTitle.h"
#include "engine/renderers/RendererSetup.h"
#include "engine/subtitles/SubtitleDiscovery.h"
#include "engine/visual/Visualization.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/gpu/Screen.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Log.h"
#include "platform/threads/Background.h"
#include "playlist/MountedShares.h"
#include "playlist/PlayList.h"
#include "video/source/PictureFiles.h"
#include "video/source/VideoSource.h"

void TOpening::ChooseRenderers(const std::shared_ptr<TOpenJob>& built)
{
    player.Now.FileName = built->Request.FileName; // as it was found
    player.Now.IsDisc = built->IsDisc;
    player.Now.IsTelevision = built->IsTelevision;
    player.Now.Tags = built->Tags;
    ReadStreamFacts(*built->Graph, player.Now);
    ChoosePresetAfterOpen(); // before anything looks at the options below
    TakeSubtitles(*built);   // a rule for the picture's transform asks for them
    built->Renderers = player.Renderers->Choose();
}

static void LogItem(const TNowPlaying& now, const FilterGraph& graph)
{
    Log("Plays ", now.PictureSize, " ", now.VideoFourCC, " at ", now.FrameRate, " a second, through ", [&] {
        QStringList names;
        for (const auto& filter : graph.Filters())
            names += filter->Name();
        return names.join(u", ");
    });
}

void TOpening::Adopt(const std::shared_ptr<TOpenJob>& wired)
{
    TOpenJob& done = *wired;
    if (Failed(done.Built.Outcome)) {
        Fail(done);
        return;
    }
    TPlayback& playback = *player.Playback;
    const auto asker = std::exchange(answer, {});
    const std::shared_ptr<FilterGraph> graph = std::move(done.Graph);

    if (player.Renderers->PictureScreen) // else what stands there would take on the new one's shape
        player.Renderers->PictureScreen->StayUntilNext();
    player.Renderers->Take(*graph, done.Context, std::move(done.Transforms));
    ReadStreamFacts(*graph, player.Now); // the picture as the chosen renderer gets it
    isMusic = !player.Now.IsFilm;
    failures.NoteOpened();
    if (!player.Now.HasPicture && player.Renderers->PictureScreen)
        player.Renderers->PictureScreen->Clear(); // of the film before
    LogItem(player.Now, *graph);
    player.Now.IsOpening = false;
    wasReopened = done.Request.IsReopened;
    playback.Take(graph, std::move(done.Transport), done.Request.RangeStart, done.Request.RangeEnd);
    ChooseStreams(playback, StreamWishes());

    for (const TJoinedPart& part : player.Now.Parts)
        joinedParts += part.FileName;
    TJoinedParts::NoteInList(player, done.Request);
    ShowTitles(done);
    if (const Time start = StartOf(done.Request); start > 0 || done.Request.RangeStart > 0) {
        playback.SeekTo(start, { true, false });
        playback.WasSeen = !wasReopened && start > 0 && start >= playback.GetMediaDuration() - EndMargin;
    }
    NoteInList();
    if (player.Visuals)
        player.Visuals->StartAudioVisualization();
    player.Listeners.Tell(&TPlayerListener::ItemOpened);
    ShowListToPhotos();
    playback.ResumePlayback();
    placeTimer.start(NotesPlaceEvery);
    CollectKeyFrames(done.Request.FileName);
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
    if (asker)
        asker(true);
    if (done.Built.Outcome == VFW_S_PARTIAL_RENDER && !wasReopened)
        TellWhatIsMissing(done);
}

// Of a file, only what a person would look at or hear: another track may play, and a song needs no cover.
void TOpening::TellWhatIsMissing(const TOpenJob& done)
{
    const TNowPlaying& now = player.Now;
    const bool isPictureMissed = now.IsFilm && !now.HasPicture;
    const bool isSoundMissed = now.Sound.Channels == 0
        && std::ranges::any_of(done.Built.Unrendered,
            [](const TUnrenderedPin& pin) { return !pin.Types.empty() && pin.Types.front().major == MEDIATYPE_Audio; });
    const QString codecs = MissingCodecs(done.Built.Unrendered, isPictureMissed, isSoundMissed);
    if (!codecs.isEmpty())
        host.ShowMessage(codecs);
    else if ((isPictureMissed || isSoundMissed || done.IsTelevision)
        && !failures.TriesNext({ .IsAmongMusic = IsAmongMusic() }))
        host.ShowReport(ReportOf(done));
}

void TOpening::TakeSubtitles(TOpenJob& done)
{
    TCurrentSubtitles& subtitles = *player.Subtitles;
    const QString& chosen = done.Request.SubtitleFile;
    const bool isLoaded = done.Subtitles.Files && done.Subtitles.Files->Current().FileName == chosen;
    // Discs and devices look for none, of an archive a person says which, and of what nobody reads that is said.
    const bool isLeft = !chosen.isEmpty() && !isLoaded;
    if (isLoaded && !chosen.isEmpty())
        player.Listeners.Tell(&TPlayerListener::SubtitlesLoaded, chosen);
    if (done.Request.SearchSubtitles)
        discoveryOptions = DiscoveryOptions(settings);
    else
        done.Subtitles.Files = std::exchange(keptSubtitles, {});
    done.Subtitles.IsFileChosen = !chosen.isEmpty();
    subtitles.Take(std::move(done.Subtitles));
    if (isLeft)
        subtitles.LoadSubtitleFile(chosen);
    const bool isSearching = !done.Request.IsReopened && subtitles.SearchOnline && subtitles.SearchOnline();
    if (!isSearching && done.Tags && !done.Tags->Lyrics.isEmpty())
        subtitles.TakeLyrics(done.Tags->Lyrics);
}

void TOpening::ShowTitles(const TOpenJob& done)
{
    TPlayList& list = *player.PlayList;
    QString title = list.GetTitleOfFile(entryName);
    // The tags of a file that holds several entries are those of all of them.
    if (const QString tagged = done.Tags ? FormatTagTitle(player, entryName, *done.Tags) : QString(); !tagged.isEmpty()
        && !Options.CannotGetTitleInfo && done.Request.RangeStart == 0 && done.Request.RangeEnd == 0) {
        title = tagged;
        if (!player.Playback->IsStation()) // its tags are those of one song
            NameEntry(title);
    }
    ShowTitle(title.isEmpty() ? DisplayNameOfPath(done.Request.FileName) : title);
}

// A name that a list or a person gave it stays.
void TOpening::NameEntry(const QString& title)
{
    TPlayList& list = *player.PlayList;
    const int row = list.IndexOfFile(entryName);
    if (row < 0 || (list.At(row).HasOwnTitle() && list.GetEntryTitle(row) != givenTitle))
        return;
    list.SetEntryTitle(entryName, title);
    givenTitle = title;
}

void TOpening::SetTitle(const QString& title)
{
    if (title.isEmpty() || player.Now.FileName.isEmpty())
        return;
    if (!IsWebAddress(entryName)) // a station's titles are those of its songs
        NameEntry(title);
    ShowTitle(title);
}

void TOpening::GoOnTo(const QString& photo)
{
    if (job || player.Now.IsOpening)
        return;
    TPlayList& list = *player.PlayList;
    if (list.IndexOfFile(photo) >= 0) { // else the neighbours of the opened one come next
        const QStringList chosen = list.LastViewFiles;
        list.RememberPlayedFile(photo);
        list.LastViewFiles = chosen;
        if (!list.IsInUse || !list.IsInUse())
            list.ShowPlaying(); // else the list's commands would remove a photo of before
    }
    TakeName(photo);
}

void TOpening::FileWasRenamed(const QString& from, const QString& to)
{
    player.PlayList->FileWasRenamed(from, to);
    if (player.Now.FileName == from && !player.Now.IsOpening)
        TakeName(to);
    const TSettingsKey identity = settings.OpenIdentity(), positions = identity.Open("LastPosition");
    for (const char* last : { "LastDisc", "LastFileName" }) {
        if (identity.ReadString(last) == from)
            identity.WriteString(last, to);
    }
    const int place = positions.ReadInteger(LastingName(from));
    positions.DeleteValue(LastingName(from));
    positions.DeleteValue(LastingName(to)); // of another film that had this name
    if (place > 0)
        positions.WriteInteger(LastingName(to), place);
}

void TOpening::TakeName(const QString& file)
{
    const TPlayList& list = *player.PlayList;
    std::ranges::replace(joinedParts, player.Now.FileName, file);
    player.Now.FileName = file;
    if (list.IndexOfFile(file) >= 0)
        entryName = file;
    const QString title = list.GetTitleOfFile(file);
    ShowTitle(title.isEmpty() ? DisplayNameOfPath(file) : title);
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TOpening::ShowTitle(const QString& title)
{
    number = NumberInList();
    player.Now.Title = *number + Shortened(title);
    host.ShowTitle(player.Now.Title);
}

QString TOpening::NumberInList() const
{
    const TPlayList& list = *player.PlayList;
    const int row = list.IndexOfFile(entryName);
    return row >= 0 && list.Count() > 1 && Options.TitleShowPlaylistIndex
        ? QStringLiteral("[%1/%2] ").arg(row + 1).arg(list.Count())
        : QString();
}

// A part of a joined film, or a channel, has put a title of its own in the place of the item's.
void TOpening::RefreshNumber()
{
    TNowPlaying& now = player.Now;
    if (!number || now.IsTelevision || player.PlayList->IsPlayQueueShown() || !now.Title.startsWith(*number))
        return;
    const QString before = *std::exchange(number, NumberInList());
    if (*number == before)
        return;
    now.Title.replace(0, before.size(), *number);
    host.ShowTitle(now.Title);
}

// What a person adds to a slide show gets its turn. One photo and the neighbours that were looked at are no show.
void TOpening::ShowListToPhotos()
{
    const auto& graph = player.Playback->Graph();
    const auto slides = graph && !job ? FindFilterByInterface<TVideoSource>(*graph) : nullptr;
    if (!slides)
        return;
    const TEntryList& entries = player.PlayList->AlbumEntries();
    QStringList photos;
    for (int i = 0; i < entries.Count(); i++) {
        if (IsPictureName(entries.At(i).FileName))
            photos += entries.At(i).FileName;
    }
    if (player.PlayList->HasOnlyNeighbours())
        slides->SetList({ slides->FileName() }, false);
    else
        slides->SetList(photos, player.PlayList->PlayQueue().Count() > 0 || photos.size() < entries.Count());
}

// The number that a person has chosen has what he wanted. Behind the film's own sound in that language there may be a
// commentary.
static bool FitsChoice(const TPlayback& playback, const QString& language)
{
    const auto tracks = playback.SoundTracks();
    const int number = playback.RememberedSoundTrack;
    return number >= 0 && number < std::ssize(tracks) && tracks[size_t(number)].Language == language
        && PlaceInLanguage(tracks, number) == playback.RememberedPlace;
}

// Then the number of the chosen track is all there is to go by. Among languages it would bring any other one.
static bool TellsNoLanguage(const TPlayback& playback)
{
    const auto tracks = playback.SoundTracks();
    const int number = playback.RememberedSoundTrack;
    return number >= 0 && number < std::ssize(tracks) && tracks[size_t(number)].Language.isEmpty();
}

TStreamWishes TOpening::StreamWishes() const
{
    const bool fits = FitsChoice(*player.Playback, Options.AudioChosenLang);
    TStreamWishes wishes;
    if (player.Playback->RememberedSoundTrack < 0)
        wishes.AddedFiles = size_t(soundFiles.size());
    if (Options.AudioStreamUsingLang)
        wishes.AudioLangs = SplitNames(Options.AudioStreamLang);
    else if (!Options.AudioStreamUsingIndex && !fits)
        wishes.AudioLangs = SplitNames(Options.AudioChosenLang);
    if (Options.AudioStreamUsingIndex)
        wishes.AudioIndex = Options.AudioStreamIndex - 1;
    else if (fits || TellsNoLanguage(*player.Playback))
        wishes.AudioIndex = player.Playback->RememberedSoundTrack;
    // It may have been chosen in this very film. On servers it's perhaps only unread.
    wishes.MayBeginLater = wasReopened || IsWebAddress(player.Now.FileName);
    return wishes;
}

bool TOpening::IsResumed() const
{
    const TPlaybackOptions& playing = player.Playback->Options;
    return playing.SaveFilePosition && (!player.Playback->IsSound() || playing.SaveFilePositionWithAudio);
}

Time TOpening::PlaceLeftIn(const QString& fileName) const
{
    const TSettingsKey positions = settings.OpenIdentity().Open("LastPosition");
    return IsResumed() ? positions.ReadInteger(LastingName(AddressWithoutPassword(fileName))) * StoredUnit : 0;
}

// Where it was left, or behind the part that is skipped. Of an entry that is a part of a file no place is kept.
Time TOpening::StartOf(const TOpenRequest& request) const
{
    if (request.Start > 0 || request.IsReopened)
        return request.Start;
    const TPlayback& playback = *player.Playback;
    const Time left = playback.HasRange() ? 0 : PlaceLeftIn(request.FileName), length = playback.GetMediaDuration();
    const bool tellsLengthLater = // as some containers do that come from a server in their order
        length == 0 && !playback.IsStation() && FindFilterByInterface<IAMOpenProgress>(*playback.Graph());
    if (left > 0 && (left < length || tellsLengthLater)) // it may be another file now
        return left;
    return playback.PlayedStart();
}

void TOpening::NoteInList()
{
    TPlayList& list = *player.PlayList;
    if (const int row = list.GetCurrentIndex(); row >= 0) {
        list.SetEntryLength(row, int(player.Playback->GetMediaDuration() / millisecond));
        list.ShowPlaying(); // "play" after "stop" starts it again
    }
}

void TOpening::CollectKeyFrames(const QString& fileName)
{
    const TPlaybackOptions& playing = player.Playback->Options;
    if (IsWebAddress(fileName) || !player.Now.IsFilm || !(playing.UseAVIKeyFrame || playing.UseDirKeyFrame))
        return;
    const auto times = std::make_shared<std::vector<Time>>();
    const std::stop_token stop = itemEnds.get_token();
    const auto parts = player.Now.Parts.empty() ? std::vector<TJoinedPart> { { fileName } } : player.Now.Parts;
    RunInBackground([times, parts, stop] { *times = GetKeyFrames(parts, stop); },
        [this, times, stop] {
            if (!stop.stop_requested())
                player.Playback->SetKeyFrames(std::move(*times));
        });
}

// ---- options that are chosen by the item ----------------------------------------------------------

void TOpening::ChoosePresetAfterOpen()
{
    const TNowPlaying& now = player.Now;
    if (!now.IsFilm)
        return;
    constexpr int storedSize = 1; // the picture's ratio isn't corrected
    const bool usesStoredSize = settings.OpenArea().ReadInteger("PersistScreen") == storedSize;
    const QString preset = PresetAfterOpen(settings, now, usesStoredSize);
    if (!preset.isEmpty())
        SelectPresetOfItem(preset);
}

void TOpening::ReloadSettings()
{
    settings.Options().Reload();
    player.Playback->TakeOptions();
    player.Listeners.Tell(&TPlayerListener::SettingsReplaced);
}
