#include "tags/CDTrackInfo.h"

#include "platform/disc/DiscTrack.h"
#include "platform/disc/RawDisc.h"

std::optional<TCDTrackInfo> GetCDTrackInfo(const QString& fileName)
{
    const auto asked = FindDiscTrack(fileName);
    const auto disc = asked && asked->Number > 0 ? RawDisc::Open(asked->Drive) : nullptr;
    const CDTrack* track = disc ? disc->FindSound(asked->Number) : nullptr;
    if (!track)
        return {};
    const CDText text = disc->Text(track->Number);
    return TCDTrackInfo { text.Title, text.Performer, QString::number(asked->Number) };
}
