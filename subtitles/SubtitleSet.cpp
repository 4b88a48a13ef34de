#include "subtitles/SubtitleSet.h"

#include "subtitles/CaptionOptions.h"

// Never destroyed: a worker that hangs may hold documents when the program has ended otherwise.
std::recursive_mutex& SubtitleLock()
{
    static auto* lock = new std::recursive_mutex;
    return *lock;
}

std::shared_ptr<TSmiAnalysis> NewSubtitleDocument(TTntRegistry& settings, int slot)
{
    const auto document = std::make_shared<TSmiAnalysis>(SubtitleLock());
    document->SetClassFilter(settings.Options().Get<TCaptionOptions>().DefLang2);
    document->CodePage = SlotOptions(settings, slot).CodePage();
    return document;
}

TSmiAnalysis* TSubtitleSet::Track(int number) const
{
    return number >= 0 && number < std::ssize(Tracks) ? Tracks[size_t(number)].get() : nullptr;
}

int TSubtitleSet::FileNumber() const { return Current().IsStream ? 0 : CurrentNumber(); }

int TSubtitleSet::Add(std::shared_ptr<TSmiAnalysis> track)
{
    Tracks.push_back(std::move(track));
    return int(Tracks.size()) - 1;
}

void TSubtitleSet::Close(int number)
{
    if (!Track(number))
        return;
    if (number == CurrentNumber() && Slots[1].Source >= firstClass)
        Slots[1].Source = noTrack;
    if (number == 0)
        Tracks[0]->Clear();
    else
        Tracks.erase(Tracks.begin() + number);
    for (TSlot& slot : Slots) {
        if (slot.Source == number)
            slot.Source = noTrack;
        else if (number > 0 && slot.Source > number && slot.Source < firstClass)
            slot.Source--;
    }
    Slots[0].Source = std::max(Slots[0].Source, 0);
}

void TSubtitleSet::SelectSecondSubtitle()
{
    for (int number = 1; number < std::ssize(Tracks); number++) {
        if (number != CurrentNumber()) {
            Slots[1].Source = number;
            return;
        }
    }
    if (Current().GetClassCount() >= 2)
        Slots[1].Source = firstClass + (Current().CurrentClass() == 1 ? 0 : 1);
}

static int PreferredStream(const TSubtitleDocuments& tracks)
{
    std::vector<TrackFacts> streams;
    std::vector<int> numbers;
    for (int number = 0; number < std::ssize(tracks); number++) {
        const TSmiAnalysis& track = *tracks[size_t(number)];
        if (!track.IsStream)
            continue;
        const QString& name = track.FileName; // "kor", "eng(Commentary)"
        streams.push_back({ name.section(u'(', 1), name.section(u'(', 0, 0), track.StreamFlags });
        numbers.push_back(number);
    }
    const int fitting = ChooseTrack(streams, tracks[0]->ClassFilter());
    return numbers[size_t(fitting >= 0 ? fitting : ChooseTrack(streams))];
}

void TSubtitleSet::TakeStreams(const TSubtitleDocuments& streams)
{
    auto next = streams.begin();
    for (int number = 1; number < std::ssize(Tracks);) {
        if (Track(number)->IsStream && next == streams.end())
            Close(number);
        else if (Track(number++)->IsStream)
            Tracks[size_t(number - 1)] = *next++;
    }
    Tracks.insert(Tracks.end(), next, streams.end());
    if (!streams.empty() && Current().FileName.isEmpty())
        Slots[0].Source = PreferredStream(Tracks);
}
