#include "capture/television/filters/TransportDetectFilter.h"

#include "platform/devices/LivePin.h"
#include "platform/graph/Formats.h"

#include <algorithm>

namespace {

// Every programme says within a second what it consists of. Who doesn't until then isn't waited for.
constexpr size_t enoughToKnow = 4 << 20;

constexpr std::byte firstOfPacket { 0x47 };

bool Belongs(const TProgramme& programme, int pid)
{
    return pid == programme.MapPid || std::ranges::count(programme.Pids, pid) > 0;
}

} // namespace

TTransportDetectFilter::TTransportDetectFilter()
    : TransformFilter("Transport Stream", "Programme")
{
}

bool TTransportDetectFilter::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Stream && type.subtype == MEDIASUBTYPE_MPEG2_TRANSPORT;
}

Result TTransportDetectFilter::Receive(SampleRef sample)
{
    if (sample->discontinuity)
        LookAgain();
    bool isAnew = false;
    const auto chosen = Choose(BytesOf(*sample), isAnew);
    if (chosen.empty())
        return S_OK;
    SampleRef made = Output().GetBuffer(chosen.size());
    if (!made)
        return S_FALSE;
    std::ranges::copy(chosen, made->Buffer().begin());
    made->SetLength(chosen.size());
    made->discontinuity = isAnew;
    return Output().Deliver(std::move(made));
}

// ---- choosing -------------------------------------------------------------------------------------

std::vector<std::byte> TTransportDetectFilter::Choose(std::span<const std::byte> bytes, bool& isAnew)
{
    constexpr size_t size = TTransportTables::PacketSize;
    std::lock_guard hold(lock);
    rest.insert(rest.end(), bytes.begin(), bytes.end());
    std::vector<std::byte> chosen;
    chosen.reserve(rest.size());
    const bool hadBegun = hasBegun;
    size_t at = 0;
    while (at + size <= rest.size()) {
        if (rest[at] != firstOfPacket) {
            at++;
            continue;
        }
        TakePacket(std::span(rest).subspan(at, size), chosen);
        at += size;
    }
    rest.erase(rest.begin(), rest.begin() + ptrdiff_t(at));
    isAnew = hasBegun && !hadBegun;
    return chosen;
}

void TTransportDetectFilter::TakePacket(std::span<const std::byte> packet, std::vector<std::byte>& chosen)
{
    tables.Read(packet);
    looked += packet.size();
    const auto& programmes = tables.Programmes();
    auto programme = std::ranges::find(programmes, number, &TProgramme::Number);
    if (programme == programmes.end() || programme->Pids.empty()) {
        const TProgramme* first = number && looked < enoughToKnow ? nullptr : FirstToWatch();
        if (!first)
            return;
        number = first->Number;
        programme = programmes.begin() + (first - programmes.data());
    }
    const int pid = PidOf(packet);
    const bool isList = pid == 0 && (int(packet[1]) & 0x40);
    if (isList || !hasBegun) { // the others aren't named in it
        hasBegun = true;
        const auto list = TableOfOne(*programme, tablesSent++);
        chosen.insert(chosen.end(), list.begin(), list.end());
    }
    if (pid != 0 && Belongs(*programme, pid))
        chosen.insert(chosen.end(), packet.begin(), packet.end());
}

// Null: not known yet.
const TProgramme* TTransportDetectFilter::FirstToWatch() const
{
    const auto& programmes = tables.Programmes();
    const auto isKnown = [](const TProgramme& one) { return !one.Pids.empty(); };
    const auto isFirst = [&](const TProgramme& one) {
        return (one.HasPicture && !one.IsEncrypted) || (!isKnown(one) && looked < enoughToKnow);
    };
    auto found = std::ranges::find_if(programmes, isFirst);
    if (found == programmes.end())
        found = std::ranges::find_if(programmes, &TProgramme::HasPicture);
    if (found == programmes.end()) // only radio
        found = std::ranges::find_if(programmes, isKnown);
    return found != programmes.end() && isKnown(*found) ? &*found : nullptr;
}

void TTransportDetectFilter::LookAgain()
{
    std::lock_guard hold(lock);
    tables = {};
    rest.clear();
    number = 0;
    looked = 0;
    hasBegun = false;
}

// ---- the others -----------------------------------------------------------------------------------

int TTransportDetectFilter::Count()
{
    std::lock_guard hold(lock);
    return int(tables.Programmes().size());
}

Result TTransportDetectFilter::Info(int index, Stream& stream)
{
    std::lock_guard hold(lock);
    const auto& programmes = tables.Programmes();
    if (index < 0 || index >= int(programmes.size()))
        return S_FALSE;
    const TProgramme& one = programmes[size_t(index)];
    stream = { Input().Type(), one.Number == number, 0, one.Name.isEmpty() ? QString::number(one.Number) : one.Name,
        {} };
    return S_OK;
}

Result TTransportDetectFilter::Enable(int index)
{
    std::lock_guard hold(lock);
    const auto& programmes = tables.Programmes();
    if (index < 0 || index >= int(programmes.size()))
        return E_INVALIDARG;
    if (programmes[size_t(index)].Number != number)
        hasBegun = false;
    number = programmes[size_t(index)].Number;
    looked = 0;
    return S_OK;
}
