// The filters that play the open item, the last first, and the streams between which they let one choose.
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/SoundTracks.h"
#include "engine/StreamFacts.h"
#include "menus/CaptionMenus.h"
#include "menus/GeneralMenus.h"
#include "menus/SpecialRows.h"
#include "skin/picture/PictureInfo.h"
#include "widgets/Captions.h"

namespace {

QString NameOf(const IAMStreamSelect::Stream& stream, int index)
{
    const QString name = stream.name.isEmpty() ? QStringLiteral("Unknown Stream %1").arg(index + 1) : stream.name;
    return stream.language.isEmpty() ? name : name + " [" + stream.language + ']';
}

// The item may have ended while the menu stood open.
void FilterStreamClick(TPlayer& player, const std::weak_ptr<IAMStreamSelect>& chooser, int index, const QString& name)
{
    const auto streams = chooser.lock();
    if (!streams || !player.Playback->Graph())
        return;
    const std::vector<TSoundTrack> tracks = player.Playback->SoundTracks();
    const auto track = std::ranges::find_if(tracks, [&](const TSoundTrack& each) {
        return (Query<IAMStreamSelect>(each.Splitter) == streams && each.Stream == index)
            || (Query<IAMStreamSelect>(each.Switcher) == streams && each.Input == index);
    });
    if (track != tracks.end()) { // it may need other decoders
        player.Playback->RememberedSoundTrack = int(track - tracks.begin());
        player.Playback->PlaySoundTrack(player.Playback->RememberedSoundTrack);
    } else if (Succeeded(streams->Enable(index))) {
        ReadStreamFacts(*player.Playback->Graph(), player.Now);
    } else {
        return;
    }
    player.Host->ShowMessage(Texts::StreamSelectMsg.With(name));
}

TMenuNode::TRows StreamRows(TPlayer& player, const std::shared_ptr<IAMStreamSelect>& streams)
{
    TMenuNode::TRows rows;
    int group = 0;
    for (int i = 0; i < streams->Count(); i++) {
        IAMStreamSelect::Stream stream;
        if (Failed(streams->Info(i, stream)))
            continue;
        if (std::exchange(group, stream.group) != stream.group && !rows.empty())
            rows.push_back(Line());
        const QString name = NameOf(stream, i);
        rows.push_back(DataItem({}, i, Literal(name), [&player, chooser = std::weak_ptr(streams), i, name] {
            FilterStreamClick(player, chooser, i, name);
        }).ChosenIf([isOn = stream.isEnabled] { return isOn; }));
    }
    return rows;
}

TMenuNode::TRows FilterRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    if (!player.Playback->Graph())
        return rows;
    for (const auto& filter : player.Playback->Graph()->Filters()) {
        const auto streams = Query<IAMStreamSelect>(filter);
        rows.push_back(
            DataMenu({}, Literal(filter->Name()), streams ? StreamRows(player, streams) : TMenuNode::TRows()));
    }
    if (TMenuNode::TRows subtitles = SubtitleStreamRows(player); !subtitles.empty()) {
        std::ranges::reverse(subtitles);
        rows.push_back(DataMenu({}, Texts::BuiltInCaption, std::move(subtitles)));
    }
    std::ranges::reverse(rows);
    return rows;
}

TMenuNode PlayInfoMenu(TPlayer& player)
{
    TOption<bool>& isOn = player.Options<TPlayInfoSwitch>().PlayInfoOnScreen;
    return Item("PlayInfoMenu", 0, "재생 정보(In Osc)", "Tab", [&isOn] {
        isOn.Use(!isOn);
    }).CheckedIf([&isOn] {
          return bool(isOn);
      }).EnabledIf([&player] { return player.Now.HasPicture; });
}

} // namespace

TMenuNode FilterSetMenu(TPlayer& player)
{
    return Menu("FilterSetMenu", "필터",
        { PlayInfoMenu(player), Line(), Listed([&player] { return FilterRows(player); }).OnlyShown() })
        .VisibleIf([&player] { return player.Playback->Graph() != nullptr; });
}
