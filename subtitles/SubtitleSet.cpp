#include "subtitles/SubtitleSet.h"

#include "subtitles/CaptionLanguage.h"
#include "subtitles/CaptionOptions.h"

#include <functional>

// Never destroyed: a worker that hangs may hold documents when the program has ended otherwise.
std::recursive_mutex& SubtitleLock()
{
    static auto* lock = new std::recursive_mutex;
    return *lock;
}

std::shared_ptr<TSubtitleTrack> NewSubtitleDocument(TSettingsStore& settings, int slot)
{
    const auto document = std::make_shared<TSubtitleTrack>(SubtitleLock());
    document->SetClassFilter(settings.Options().Get<TCaptionOptions>().DefLang2);
    document->CodePage = SlotOptions(settings, slot).CodePage();
    return document;
}

TSubtitleTrack* TSubtitleSet::Track(int number) const
{
    return number >= 0 && number < std::ssize(Tracks) ? Tracks[size_t(number)].get() : nullptr;
}

int TSubtitleSet::FileNumber() const { return Current().IsStream ? 0 : CurrentNumber(); }

int TSubtitleSet::Add(std::shared_ptr<TSubtitleTrack> track)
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
    for (int number = 0; number < std::ssize(Tracks); number++) {
        if (number != CurrentNumber() && !Track(number)->FileName.isEmpty()) {
            Slots[1].Source = number;
            return;
        }
    }
    if (Current().GetClassCount() >= 2)
        Slots[1].Source = firstClass + (Current().CurrentClass() == 1 ? 0 : 1);
}

// ---- languages ------------------------------------------------------------------------------------

namespace {

struct TOffer {
    int Track = 0, Class = -1; // -1: all of it
    QString Name;
    TrackFacts Facts;
};

TrackFacts FactsOfStream(const QString& name, TrackFlags flags) // "kor", "eng(Commentary)"
{
    return { name.section(u'(', 1), name.section(u'(', 0, 0), flags };
}

TrackFacts FactsOfFile(const QString& name) // "KRCC", "EN.FORCED"
{
    const TCaptionLanguage named(name);
    return { {}, QLocale::languageToCode(named.Language), { .isForced = named.IsForced } };
}

std::vector<TOffer> OffersOf(const TSubtitleDocuments& tracks)
{
    std::vector<TOffer> offers;
    for (int number = 0; number < std::ssize(tracks); number++) {
        const TSubtitleTrack& track = *tracks[size_t(number)];
        const int classes = track.GetClassCount();
        if (track.IsStream) {
            offers.push_back({ number, -1, track.FileName, FactsOfStream(track.FileName, track.StreamFlags) });
        } else if (classes == 1 && !track.FileClass.isEmpty()) {
            offers.push_back({ number, -1, track.FileClass, FactsOfFile(track.FileClass) });
        } else if (classes > 1 || track.NamesClasses) {
            for (int index = 0; index < classes; index++)
                offers.push_back({ number, index, track.GetClassName(index), FactsOfFile(track.GetClassName(index)) });
        }
    }
    return offers;
}

constexpr auto every = [](const TOffer&) { return true; };

// -1: none fits.
int Choose(const std::vector<TOffer>& offers, const QStringList& wishes,
    const std::function<bool(const TOffer&)>& isMeant = every)
{
    std::vector<TrackFacts> facts;
    std::vector<int> places;
    for (int place = 0; place < std::ssize(offers); place++) {
        if (isMeant(offers[size_t(place)])) {
            facts.push_back(offers[size_t(place)].Facts);
            places.push_back(place);
        }
    }
    const int best = ChooseTrack(facts, wishes);
    return best < 0 ? -1 : places[size_t(best)];
}

} // namespace

QString TSubtitleSet::ShownLanguage() const
{
    const TSubtitleTrack& track = Current();
    return track.IsStream            ? track.FileName
        : !track.FileClass.isEmpty() ? track.FileClass
        : track.NamesClasses         ? track.GetClassName(track.CurrentClass())
                                     : QString();
}

bool TSubtitleSet::HasNamelessFile() const
{
    const TSubtitleTrack& file = *Tracks[0];
    return !file.FileName.isEmpty() && !file.NamesClasses && file.FileClass.isEmpty();
}

void TSubtitleSet::ShowLanguage(const QString& name, int number)
{
    const std::vector<TOffer> offers = OffersOf(Tracks);
    const auto twin =
        std::ranges::find_if(offers, [&](const TOffer& offer) { return offer.Name == name && offer.Track == number; });
    const auto isNamed = [&](const TOffer& offer) { return offer.Name == name; };
    int chosen = twin == offers.end() ? Choose(offers, {}, isNamed) : int(twin - offers.begin());
    const QString language = FactsOfFile(FactsOfStream(name, {}).language).language;
    const auto isSameChinese = [isTraditional = TCaptionLanguage(name).IsTraditional](const TOffer& offer) {
        return TCaptionLanguage(offer.Name).IsTraditional == isTraditional;
    };
    if (chosen < 0 && !language.isEmpty())
        chosen = Choose(offers, { language }, isSameChinese);
    if (chosen < 0 && !language.isEmpty())
        chosen = Choose(offers, { language });
    if (chosen < 0)
        return;
    const TOffer& offer = offers[size_t(chosen)];
    Slots[0].Source = offer.Track;
    if (offer.Class >= 0)
        Current().SetClassIndex(offer.Class);
}

static int PreferredStream(const TSubtitleDocuments& tracks)
{
    std::vector<TOffer> streams = OffersOf(tracks);
    std::erase_if(streams, [&](const TOffer& offer) { return !tracks[size_t(offer.Track)]->IsStream; });
    const int fitting = Choose(streams, tracks[0]->ClassFilter());
    return streams[size_t(fitting >= 0 ? fitting : Choose(streams, {}))].Track;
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
