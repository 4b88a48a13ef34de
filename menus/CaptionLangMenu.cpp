// Which languages, streams and files show, in the first slot and in the two others.
#include "commands/MenuTree.h"
#include "engine/EngineHost.h"
#include "engine/subtitles/SubtitleNames.h"
#include "menus/CaptionMenus.h"
#include "menus/DvdCtlMenu.h"
#include "menus/SpecialRows.h"
#include "subtitles/CaptionOptions.h"
#include "widgets/Captions.h"

namespace {

constexpr TMessage captionInVisible { "CaptionInVisible", "표시 안 함" };
// It follows a name: "영어 자막을 선택합니다."
constexpr TMessage selectCaptionLanguage { "SelectCaptionLanguage", " 자막을 선택합니다." };
constexpr TMessage autoSelectCaptionLanguage { "AutoSelectCaptionLanguage", "자막 언어를 자동으로 선택합니다." };
constexpr TMessageArray captionPutAllLangMsg { "CaptionPutAllLangMsg", "선택한 언어의 자막만 보여줍니다.",
    "모든 언어의 자막을 함께 보여줍니다." };
constexpr TMessageArray forcedOnlySays("ForcedOnlyMsg", "모든 자막을 표시합니다.", "강제 자막만 표시합니다.");

void SelectClassIn(TPlayer& player, TSubtitleSet& set, int index, int number)
{
    if (!set.Track(number))
        return;
    set.Slots[0].Source = number;
    set.Current().SetClassIndex(index);
    if (set.Current().GetClassCount() > 1)
        player.Options<TCaptionOptions>().PutAllLang.Set(false);
}

// The set as it is while rows are made. A row may be clicked when another item plays, so it checks its numbers then.
class TLanguageRows {
public:
    explicit TLanguageRows(TPlayer& player)
        : player(player)
        , set(player.Subtitles->Set())
    {
    }

    TSubtitleTrack& File() const { return *set.Track(set.FileNumber()); }
    bool ShowsAll() const { return !set.Current().Script && player.Options<TCaptionOptions>().PutAllLang; }
    bool ShowsFile() const { return !set.Current().IsStream; }

    // The classes of the file, then the streams; in grey those that nothing on this machine decodes.
    TMenuNode::TRows Languages() const
    {
        TMenuNode::TRows rows;
        for (int index = 0; index < File().GetClassCount(); index++) {
            const QString name = ClassName(File(), index);
            const bool isChosen =
                ShowsFile() && (File().GetClassCount() == 1 || (!ShowsAll() && File().SelectedClass == index));
            rows.push_back(MainRow("_SubLang2Menu", index, name, isChosen, name + selectCaptionLanguage,
                [&player = player, index](TSubtitleSet& set) { SelectClassIn(player, set, index, set.FileNumber()); }));
        }
        TMenuNode::TRows streams = Streams();
        for (const QString& name : player.Subtitles->UnreadableStreams()) {
            const int position = int(streams.size());
            streams.push_back(DataItem("_SubLang1Menu" + QString::number(position), Literal(StreamName(name)), {}));
        }
        if (!streams.empty() && !rows.empty())
            rows.push_back(Line());
        std::ranges::move(streams, std::back_inserter(rows));
        return rows;
    }

    TMenuNode::TRows Streams() const
    {
        TMenuNode::TRows rows;
        for (int number = 0; const TSubtitleTrack* track = set.Track(number); number++) {
            if (!track->IsStream)
                continue;
            if (track->Kind == TSubtitleTrack::TextLines && track->GetClassCount() > 1) {
                AddClassesOfStream(rows, number);
                continue;
            }
            const int position = int(rows.size());
            const QString name = TrackName(*track);
            rows.push_back(MainRow("_SubLang1Menu", position, name, number == set.CurrentNumber(),
                name + selectCaptionLanguage, Shows(0, number)));
        }
        return rows;
    }

    TMenuNode::TRows Files() const
    {
        TMenuNode::TRows rows;
        for (int number = 0; const TSubtitleTrack* track = set.Track(number); number++) {
            if (!track->IsStream && IsListed(number)) {
                rows.push_back(MainRow("_SubLang4Menu", number, TrackName(*track), number == set.CurrentNumber(),
                    TrackName(*track), Shows(0, number)));
            }
        }
        return rows;
    }

    TMenuNode::TRows FurtherSlots() const
    {
        TMenuNode::TRows menus { DataMenu(
            "_SubLang10Menu01", TMessage("2ndCaptionMenuName", "두 번째 자막"), SlotRows(1)) };
        if (set.Tracks.size() > 1)
            menus.push_back(DataMenu("_SubLang10Menu02", TMessage("3rdCaptionMenuName", "세 번째 자막"), SlotRows(2)));
        return menus;
    }

private:
    using TChange = std::function<void(TSubtitleSet&)>;

    static TChange Shows(int slot, int source)
    {
        return [slot, source](TSubtitleSet& set) {
            if (slot > 0 || set.Track(source))
                set.Slots[size_t(slot)].Source = source;
        };
    }

    // An empty primary track is no choice where there are others.
    bool IsListed(int number) const { return !set.Track(number)->FileName.isEmpty() || set.Tracks.size() == 1; }

    TMenuNode Action(const char* name, int number, const QString& caption, const QString& says, TChange change) const
    {
        return DataItem(name + QString::number(number), Literal(caption), [&player = player, says, change] {
            player.Subtitles->Change(change);
            player.Host->ShowMessage(says);
        });
    }

    TMenuNode Row(
        const char* name, int number, const QString& caption, bool isChosen, const QString& says, TChange change) const
    {
        return Action(name, number, caption, says, std::move(change)).Chosen(isChosen);
    }

    // What the first slot shows is kept for later films.
    TMenuNode MainRow(const char* name, int number, const QString& caption, bool isChosen, const QString& says,
        const TChange& change) const
    {
        return DataItem(name + QString::number(number), Literal(caption), [&player = player, says, change] {
            player.Subtitles->Change(change);
            player.Subtitles->RememberLanguage();
            player.Options<TCaptionOptions>().Visible.Set(true); // they were perhaps switched off for another film
            player.Host->ShowMessage(says);
        }).Chosen(isChosen);
    }

    TMenuNode::TRows SlotRows(int slot) const
    {
        const TSubtitleSet::TSlot shown = set.Slots[size_t(slot)];
        const auto mode = slot == 1 ? TCurrentSubtitles::SecondSlot : TCurrentSubtitles::ThirdSlot;
        TMenuNode::TRows rows { DataItem("_SubLang10Menu1" + QString::number(slot), player.Menus->Caption("N78"),
            [&player = player, mode] { AskForSubtitles(player, mode); }) };
        if (const TSubtitleTrack* track = set.Track(shown.Source))
            AddTrackRows(rows, slot, *track);

        const bool hasClasses = slot == 1 && set.Current().GetClassCount() > 1;
        if (!hasClasses && std::ssize(set.Tracks) <= slot)
            return rows;
        rows.push_back(Line());
        const int last = std::ssize(set.Tracks) > slot ? int(set.Tracks.size()) - 1 : TSubtitleSet::noTrack;
        for (int number = TSubtitleSet::noTrack; number <= last; number++) {
            const QString name = number < 0 ? captionInVisible : TrackName(*set.Track(number));
            if (number < 0 || IsListed(number)) {
                rows.push_back(Row("_SubLang5Menu", (slot - 1) * 2000 + number + 2, name, shown.Source == number, name,
                    Shows(slot, number)));
            }
        }
        for (int index = 0; hasClasses && index < set.Current().GetClassCount(); index++) {
            const QString name = "* " + ClassName(set.Current(), index);
            const int source = TSubtitleSet::firstClass + index;
            rows.push_back(Row("_SubLang6Menu", index + 2, name, shown.Source == source, name, Shows(slot, source)));
        }
        return rows;
    }

    // An AVI film may carry a file that has several languages.
    void AddClassesOfStream(TMenuNode::TRows& rows, int number) const
    {
        const TSubtitleTrack& track = *set.Track(number);
        for (int index = 0; index < track.GetClassCount(); index++) {
            const QString name = ClassName(track, index);
            const bool isChosen = number == set.CurrentNumber() && !ShowsAll() && track.CurrentClass() == index;
            rows.push_back(MainRow("_SubLang1Menu", int(rows.size()), name, isChosen, name + selectCaptionLanguage,
                [&player = player, index, number](TSubtitleSet& set) { SelectClassIn(player, set, index, number); }));
        }
    }

    // About the track that a further slot shows.
    void AddTrackRows(TMenuNode::TRows& rows, int slot, const TSubtitleTrack& track) const
    {
        const bool isScript = bool(track.Script), showsAll = set.Slots[size_t(slot)].AllClasses && !isScript;
        const auto close = [slot](TSubtitleSet& set) {
            const int number = std::exchange(set.Slots[size_t(slot)].Source, TSubtitleSet::noTrack);
            const TSubtitleTrack* track = set.Track(number);
            if (track && number > 0 && number != set.CurrentNumber() && !track->IsStream) // which stays on offer
                set.Close(number);
            if (slot == 1)
                std::swap(set.Slots[1], set.Slots[2]);
        };
        const auto toggleAll = [slot](TSubtitleSet& set) { set.Slots[size_t(slot)].AllClasses ^= true; };
        const QString closes = player.Menus->Caption("N473"), all = player.Menus->Caption("N354");
        rows.push_back(Action("_SubLang10Menu2", slot, closes, closes, close));
        rows.push_back(Line());
        rows.push_back(Action("_SubLang10Menu3", slot, all, all, toggleAll)
                           .CheckedIf([showsAll] { return showsAll; })
                           .EnabledIf([isScript] { return !isScript; }));
        rows.push_back(Line());
        for (int index = isScript ? 0 : -1; index < track.GetClassCount(); index++) {
            const QString name = index < 0 ? player.Menus->Caption("N184") : ClassName(track, index);
            const auto choose = [slot, index](TSubtitleSet& set) {
                if (TSubtitleTrack* shown = set.Track(set.Slots[size_t(slot)].Source))
                    shown->SetClassIndex(index);
                set.Slots[size_t(slot)].AllClasses = false;
            };
            rows.push_back(Row("_SubLang10Menu5", (slot - 1) * 1000 + index + 2, name,
                !showsAll && track.SelectedClass == index, name, choose));
        }
    }

    const std::lock_guard<std::recursive_mutex> hold { SubtitleLock() };
    TPlayer& player;
    const TSubtitleSet& set;
};

// Clicks the one behind the chosen one, or `first`. False, and no click: the chosen one is the last, and `wraps` is
// off.
bool ClickNext(TMenuNode::TRows rows, bool wraps = true, size_t first = 0)
{
    std::erase_if(rows, [](const TMenuNode& row) { return row.IsLine() || !row.IsEnabled(); });
    const auto chosen = std::ranges::find_if(rows, [](const TMenuNode& row) { return row.Checked(); });
    const size_t next = chosen == rows.end() ? first : size_t(chosen - rows.begin()) + 1;
    if (rows.empty() || (next == rows.size() && !wraps))
        return false;
    rows[next % rows.size()].Click();
    return true;
}

void NextFile(TPlayer& player)
{
    const TMenuNode::TRows files = TLanguageRows(player).Files();
    ClickNext(files);
}

// Each class, each stream, and then all classes together. Where there is but one, other languages have other files.
void NextLanguage(TPlayer& player)
{
    if (!player.Subtitles->HasSubtitles() && NextSubpictureOfDisc(player))
        return;
    const int count = TLanguageRows(player).File().GetClassCount();
    const bool hasSeveral = count > 1, isAutomatic = hasSeveral && !TLanguageRows(player).ShowsAll();
    // The one that was chosen automatically is seen already.
    const int first = isAutomatic ? (TLanguageRows(player).File().CurrentClass() + 1) % count : 0;
    const TMenuNode::TRows languages = TLanguageRows(player).Languages();
    if (languages.size() == 1 && TLanguageRows(player).Files().size() > 1) {
        NextFile(player);
        return;
    }
    if (ClickNext(languages, !hasSeveral, size_t(first)) || !hasSeveral)
        return;
    player.Subtitles->Change([](TSubtitleSet& set) { set.Slots[0].Source = set.FileNumber(); });
    player.Options<TCaptionOptions>().PutAllLang.Set(true);
    player.Options<TCaptionOptions>().Visible.Set(true);
    player.Host->ShowMessage(captionPutAllLangMsg[1]);
}

} // namespace

void SelectSubtitleClass(TPlayer& player, int index)
{
    player.Subtitles->Change([&](TSubtitleSet& set) { SelectClassIn(player, set, index, set.FileNumber()); });
    if (index < 0) // as the languages are preferred
        player.Options<TCaptionOptions>().ChosenLang.Set({});
    else
        player.Subtitles->RememberLanguage();
}

TMenuNode::TRows SubtitleStreamRows(TPlayer& player) { return TLanguageRows(player).Streams(); }

TMenuNode CaptionLangMenu(TPlayer& player)
{
    const auto listed = [&player](TMenuNode::TRows (TLanguageRows::*rows)() const) {
        return Listed([&player, rows] { return (TLanguageRows(player).*rows)(); });
    };
    const auto isPlainFile = [&player] {
        const TLanguageRows rows(player);
        return rows.ShowsFile() && !rows.File().Script;
    };
    const auto automatic = [&player] {
        SelectSubtitleClass(player, -1);
        player.Host->ShowMessage(autoSelectCaptionLanguage);
    };
    const auto isAutomatic = [&player] {
        const TLanguageRows rows(player);
        return !rows.ShowsAll() && rows.File().SelectedClass == -1 && rows.File().GetClassCount() != 1;
    };
    TOption<bool>& putAllLang = player.Options<TCaptionOptions>().PutAllLang;
    TOption<bool>& forcedOnly = player.Options<TCaptionOptions>().ForcedOnly;
    return Menu("CaptionLangMenu", "자막 선택",
        {
            Item("N85", "다음 언어 선택", "Ctrl+L", [&player] { NextLanguage(player); }),
            Toggle(player, "N354", "모든 언어를 함께 표시", {}, putAllLang, captionPutAllLangMsg)
                .CheckedIf([&player] { return TLanguageRows(player).ShowsAll(); })
                .EnabledIf([&player] { return !player.Subtitles->GetSubtitleTrack()->Script; }),
            Toggle(player, "ForcedOnly", "강제 자막만 표시", {}, forcedOnly, forcedOnlySays).EnabledIf([&player] {
                return player.Subtitles->GetSubtitleTrack()->Kind == TSubtitleTrack::Pictures;
            }),
            Line("N215"),
            Item("N184", "자동 선택", {}, automatic)
                .ChosenIf(isAutomatic)
                .VisibleIf(isPlainFile)
                .EnabledIf(isPlainFile),
            listed(&TLanguageRows::Languages),
            Line(),
            TextItem("_SubLang9Menu", TMessage("SelectNextCaption", "다음 자막 파일 선택"), "Shift+L",
                [&player] { NextFile(player); }),
            listed(&TLanguageRows::Files),
            Line(),
            listed(&TLanguageRows::FurtherSlots),
        });
}
