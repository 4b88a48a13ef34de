// The filters that play the open item, the last first, and the streams between which they let one choose.
#include "commands/ScreenMessages.h"
#include "core/texts/LanguageTexts.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/SoundTracks.h"
#include "engine/StreamChoice.h"
#include "engine/StreamFacts.h"
#include "filterbase/graph/GraphTools.h"
#include "filterbase/graph/MediaTypes.h"
#include "forms/information/Information.h"
#include "forms/information/PlayInfoText.h"
#include "forms/information/PropertyPageForm.h"
#include "menus/CaptionMenus.h"
#include "menus/GeneralMenus.h"
#include "menus/SpecialRows.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/graph/FilterTable.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "plugins/PlugIns.h"
#include "plugins/speech/Speech.h"
#include "skin/picture/PictureInfo.h"
#include "widgets/Captions.h"

namespace {

constexpr TMessage streamSelectMsg { "StreamSelectMsg", "선택: %s" };
constexpr TMessageArray filterDoesPicture { "FilterDoesPicture", "영상 디코딩", "영상 처리", "영상 출력" };
constexpr TMessageArray filterDoesSound { "FilterDoesSound", "소리 디코딩", "소리 처리", "소리 출력" };

QString NameOf(const IAMStreamSelect::Stream& stream, int index)
{
    const QString name = stream.name.isEmpty() ? QStringLiteral("Unknown Stream %1").arg(index + 1) : stream.name;
    const QString language = LanguageText(stream.language);
    return language.isEmpty() ? name : name + " [" + language + ']';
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
        if (!ChangeSoundTrack(player, int(track - tracks.begin())))
            return;
    } else if (const Result result = streams->Enable(index); Succeeded(result)) {
        ReadStreamFacts(*player.Playback->Graph(), player.Now);
    } else {
        if (result != E_FAIL) // else it plays already
            player.Playback->Graph()->Notify({ EC_STREAM_ERROR_STILLPLAYING });
        return;
    }
    player.Host->ShowMessage(streamSelectMsg.With(name));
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
        rows.push_back(DataItem({}, Literal(name), [&player, chooser = std::weak_ptr(streams), i, name] {
            FilterStreamClick(player, chooser, i, name);
        }).Chosen(stream.isEnabled));
    }
    return rows;
}

// In place of the names by which graphs are stored. Devices and other people's filters keep theirs.
QString TaskOf(Filter& filter)
{
    const RegisteredFilter* row = FilterTable::Machine().Find(filter.ClassId());
    const auto* input = FindConnectedPin<InputPin>(filter);
    if ((row && !row->fileName.isEmpty()) || (!input && !Query<IFileSourceFilter>(&filter)))
        return ReadableNames(filter.Name());
    if (!input)
        return TMessage("FilterReadsMsg", "파일 읽기");
    const MediaType type = input->Type();
    if (type.major == MEDIATYPE_Stream)
        return TMessage("FilterSplitsMsg", "스트림 분리");
    const bool isEnd = OutputsOf(filter).empty();
    if (type.major == MEDIATYPE_Video)
        return filterDoesPicture[isEnd ? 2 : IsUncompressedVideoType(type)];
    if (type.major == MEDIATYPE_Audio)
        return filterDoesSound[isEnd ? 2 : IsRawAudioType(type)];
    return TMessage("FilterSubtitlesMsg", "자막 읽기");
}

// A filter with neither settings nor streams is grey.
TMenuNode FilterRow(TPlayer& player, const std::shared_ptr<Filter>& filter)
{
    const QString caption = Literal(TaskOf(*filter));
    const auto streams = Query<IAMStreamSelect>(filter);
    TMenuNode::TRows rows = streams ? StreamRows(player, streams) : TMenuNode::TRows();
    if (FilterHasSettings(*filter)) {
        const auto show = [&player, own = std::weak_ptr(filter)] {
            player.Information->ShowFilterSettings(own.lock());
        };
        if (rows.empty())
            return DataItem({}, caption, show);
        rows.insert(rows.begin(), { TextItem({}, TMessage("StreamFilterSetName", "필터 설정..."), {}, show), Line() });
    }
    return DataMenu({}, caption, std::move(rows));
}

TMenuNode::TRows FilterRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    if (!player.Playback->Graph())
        return rows;
    for (const auto& filter : player.Playback->Graph()->Filters())
        rows.push_back(FilterRow(player, filter));
    if (TMenuNode::TRows subtitles = SubtitleStreamRows(player); !subtitles.empty()) {
        std::ranges::reverse(subtitles);
        rows.push_back(DataMenu({}, TMessage("BuiltInCaption", "내장 자막"), std::move(subtitles)));
    }
    std::ranges::reverse(rows);
    return rows;
}

// Without a picture to write on, the window tells it.
TMenuNode PlayInfoMenu(TPlayer& player)
{
    TOption<bool>& isOn = player.Options<TPlayInfoSwitch>().PlayInfoOnScreen;
    const auto flip = [&player, &isOn] {
        if (player.Now.HasPicture)
            isOn.Use(!isOn);
        else
            player.Information->TogglePlayInfo();
    };
    return Item("PlayInfoMenu", "재생 정보", "Tab", flip).OncePerPress().CheckedIf([&isOn] { return bool(isOn); });
}

} // namespace

TMenuNode FilterSetMenu(TPlayer& player)
{
    const auto hasItem = [&player] { return player.Information->HasItem(); };
    return Menu("FilterSetMenu", "필터",
        {
            PlayInfoMenu(player).EnabledIf(hasItem),
            Item("AdvPlayInfoMenu", "고급 재생 정보...", {}, [&player] { player.Information->TogglePlayInfo(); })
                .EnabledIf(hasItem),
            Item("SimplePlayInfoMenu", "간단 재생 정보", {},
                [&player] { player.Messages->ShowOsdMessage(BuildSimplePlayInfoText(player), true); })
                .EnabledIf(hasItem),
            Item("SimplePlayInfoTTSMenu", "제목 읽어 주기", {}, [&player] { player.PlugIns->Speech->SpeakTitle(); })
                .EnabledIf(hasItem),
            Line("N319"),
            Listed([&player] { return FilterRows(player); }).OnlyShown(),
            Line("N320"),
            Item("N321", "고급 필터 정보...", {}, [&player] { player.Information->ToggleFilterInfo(); })
                .EnabledIf(hasItem),
        })
        .VisibleIf([&player] { return player.Playback->Graph() != nullptr; });
}
