/*
 * Lists the pictures of a film with their sizes, bit rates and sounds, and chooses among them by
 * the measured speed of the connection. The constructor fills the list and sorts it, which Best
 * relies on, and the other methods look streams up in it by their index. Carriage does the
 * measuring: Begin sets the film's rate, Note adds up each read, and once enough has come the
 * estimate goes to a static value that all instances share and Best reads.
 */
#include "platform/filters/Qualities.h"

#include <algorithm>
#include <limits>

Qualities::Qualities(const AVFormatContext& film)
{
    const std::span streams(film.streams, film.nb_streams);
    for (const AVStream* stream : streams) {
        // Cover art is a video stream too, but no quality to choose.
        if (stream->codecpar->codec_type != AVMEDIA_TYPE_VIDEO || stream->disposition & AV_DISPOSITION_ATTACHED_PIC)
            continue;
        Quality& quality = qualities.emplace_back();
        quality.Picture = stream->index;
        quality.Size = { stream->codecpar->width, stream->codecpar->height };
        for (const AVProgram* program : std::span(film.programs, film.nb_programs)) {
            const std::span members(program->stream_index, program->nb_stream_indexes);
            if (std::ranges::find(members, unsigned(stream->index)) == members.end())
                continue;
            const auto* rate = av_dict_get(program->metadata, "variant_bitrate", nullptr, 0); // of all that it has
            rate = rate ? rate : av_dict_get(stream->metadata, "variant_bitrate", nullptr, 0);
            // A picture can belong to several programs, and the lowest known rate counts: of
            // 3,000,000 and 2,500,000 it keeps the latter. 0 stands for unknown and never replaces
            // a rate.
            if (const int64_t bits = rate ? atoll(rate->value) : 0;
                bits && (!quality.BitRate || bits < quality.BitRate))
                quality.BitRate = bits;
            for (const unsigned member : members) {
                if (streams[member]->codecpar->codec_type == AVMEDIA_TYPE_AUDIO)
                    quality.Sounds.push_back(int(member));
            }
        }
        // Programs may share sounds, so doubles go. SoundWith needs the order, as it compares
        // places in these lists.
        std::ranges::sort(quality.Sounds);
        quality.Sounds.erase(std::ranges::unique(quality.Sounds).begin(), quality.Sounds.end());
    }
    // By area, then by bit rate: 1280 × 720 comes before 960 × 540 whatever their rates. Equal
    // ones keep the film's order.
    std::ranges::stable_sort(qualities, [](const Quality& one, const Quality& other) {
        const auto rank = [](const Quality& each) {
            return std::pair(int64_t(each.Size.width()) * each.Size.height(), each.BitRate);
        };
        return rank(one) > rank(other);
    });
}

const Qualities::Quality* Qualities::Of(int picture) const
{
    const auto found = std::ranges::find(qualities, picture, &Quality::Picture);
    return found == qualities.end() ? nullptr : &*found;
}

// The first that fits is the best, as the list is sorted. An unknown rate is 0 and so fits. If
// none does, the last one has to do.
int Qualities::Best() const
{
    if (qualities.empty())
        return -1;
    const auto isCarried = [](const Quality& quality) { return double(quality.BitRate) <= Carriage::BitRate(); };
    const auto best = std::ranges::find_if(qualities, isCarried);
    return (best == qualities.end() ? qualities.back() : *best).Picture;
}

// The picture must be in the list. The rate is added only where it is known and another quality
// has the same size, as in ", 2.5 Mbit/s" for 2,500,000.
QString Qualities::NameOf(int picture) const
{
    const Quality& quality = *Of(picture);
    const QString size = QStringLiteral("%1 × %2").arg(quality.Size.width()).arg(quality.Size.height());
    if (std::ranges::count(qualities, quality.Size, &Quality::Size) == 1 || !quality.BitRate)
        return size;
    return size + QStringLiteral(", %1 Mbit/s").arg(double(quality.BitRate) / 1e6, 0, 'f', 1);
}

bool Qualities::IsHeardWith(int picture, int sound) const
{
    const Quality* const quality = Of(picture);
    return !quality || quality->Sounds.empty() || std::ranges::count(quality->Sounds, sound);
}

int Qualities::SoundWith(int picture, int sound) const
{
    if (IsHeardWith(picture, sound))
        return sound;
    // Not null and not empty here, or IsHeardWith would have said yes. If sound 5 is second in {4,
    // 5}, a picture with {7, 8} gets 8, and one with only {7} gets 7.
    const auto& sounds = Of(picture)->Sounds;
    for (const Quality& other : qualities) { // the languages stand in the same order everywhere
        if (const auto found = std::ranges::find(other.Sounds, sound); found != other.Sounds.end())
            return sounds[std::min(size_t(found - other.Sounds.begin()), sounds.size() - 1)];
    }
    return sound;
}

int64_t Qualities::BitRateOf(int picture) const
{
    const Quality* const quality = Of(picture);
    return quality ? quality->BitRate : 0;
}

// Until something has been measured, every rate fits.
std::atomic<double> Carriage::carried { std::numeric_limits<double>::infinity() };

void Carriage::Begin(int64_t rate, bool live)
{
    // Sums gathered at another rate can't be continued, while those at the same rate go on over a
    // jump. Forgetting `last` keeps the jump itself from counting as film that has come.
    if (std::exchange(bitRate, double(rate)) != double(rate))
        length = waitedFor = restedFor = 0;
    isLive = live;
    last.reset();
}

void Carriage::Note(std::optional<Time> media, Time waited)
{
    constexpr Time enoughMedia = 10 * second, enoughWaiting = 8 * second;
    constexpr Time longestWait = 3 * second; // else the server was away, which says nothing of the connection
    constexpr Time atOnce = millisecond / 5; // what was read when the film was opened
    const Time now = MachineTime();
    // The time since the last call, less what this read took. `lastNote` has to move on even if
    // the read isn't counted below.
    const Time rested = now - waited - std::exchange(lastNote, now);
    if (!bitRate || (!last && waited < atOnce))
        return;
    waitedFor += std::min(waited, longestWait);
    restedFor += last ? std::max<Time>(rested, 0) : 0;
    // The first place after Begin adds nothing, since there is none to subtract. An unknown one
    // leaves `last` alone, so the next known one covers the gap.
    if (media)
        length += *media - std::exchange(last, media).value_or(*media);
    if (length < enoughMedia && waitedFor < enoughWaiting)
        return;
    // What came while the reader rested cost no waiting, so the connection lies between these.
    const double bits = bitRate * double(std::max<Time>(length, 0));
    // 10 s of film at 4 Mbit/s, with 4 s waited and 4 s rested, give about 5 and 10 Mbit/s. An
    // estimate between them stays, 3 rises to 5, and infinity falls to 10. The 1 keeps the divisor
    // from being 0.
    const double least = bits / double(waitedFor + restedFor + 1), most = bits / double(waitedFor + 1);
    // Waiting for a live film says little about the connection, so keeping up only raises the
    // estimate, to at least 6 Mbit/s for a film of 4.
    if (isLive && most > 0.9 * bitRate) // it comes no faster than it plays
        carried = std::max<double>(carried, bitRate * 1.5);
    else
        carried = std::clamp<double>(carried, least, most);
    length = waitedFor = restedFor = 0;
}
