#include "menus/Queries.h"

#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "commands/QueryCodes.h"
#include "core/EqualizerBands.h"
#include "core/texts/CopyText.h"
#include "engine/CurrentSubtitles.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/StreamFacts.h"
#include "menus/CaptionMenus.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/graph/Roles.h"
#include "platform/text/CodePage.h"
#include "subtitles/CaptionOptions.h"

#include <QtEndian>

#include <cstring>

namespace {

// ---- numbers --------------------------------------------------------------------------------------

int QueryMediaStateCode(const TNowPlaying& now)
{
    return now.IsOpening ? 1 : now.IsDisc ? 2 : now.FileName.isEmpty() ? 0 : now.IsFilm ? 4 : 3;
}

int SubtitleClass(TPlayer& player, int which)
{
    const std::lock_guard hold(SubtitleLock());
    const TSubtitleTrack& track = *player.Subtitles->GetSubtitleTrack();
    if (which >= 0 || track.GetClassCount() == 0)
        return 0;
    if (which != -2)
        return track.GetClassCount();
    const bool showsAll = track.Kind == TSubtitleTrack::TextLines && player.Options<TCaptionOptions>().PutAllLang;
    return showsAll ? -1 : track.CurrentClass();
}

void ChooseOwnDecoders(TPlayer& player, bool on)
{
    for (const char* name :
        { "UseVideoCodecDVD", "UseAudioCodecDVD", "CodecMPEG1", "CodecMPEG2", "CodecA52", "CodecDTS", "CodecMPG2" }) {
        player.Settings->OpenArea().WriteBool(name, on);
        if (TOptionRow* option = player.Settings->Options().Find(QString(name)))
            option->Take(int(on));
    }
}

void AddNumberQueries(TPlayer& player)
{
    TDispatcher& commands = *player.Commands;
    TPlayback& playback = *player.Playback;
    const auto action = [&](TQueryCode code, std::function<void(int)> run) {
        commands.AddQuery(code, [run](int argument) {
            run(argument);
            return 0;
        });
    };
    const auto rate = [](int percent) { return std::clamp(percent, 1, 300) * 10; };

    commands.AddQuery(MediaStateQuery, [&](int) { return QueryMediaStateCode(player.Now); });
    commands.AddQuery(MenuOpenQuery, [&](int) { return player.Menus->IsMenuOpen(); });
    commands.AddQuery(GraphStateQuery, [&](int) {
        return !playback.Graph() ? 0 : player.Now.IsRunning ? 3 : player.Now.IsPaused ? 2 : 1;
    });
    commands.AddQuery(VolumeQuery, [&](int level) {
        if (level >= 0 && level <= 100)
            playback.SetVolume(level);
        return int(playback.Options.VolumeLevel);
    });
    commands.AddQuery(RateQuery, [&](int isStored) {
        return (isStored ? int(playback.Options.AudioPitch) : playback.Graph() ? player.Now.Rate : 0) / 10;
    });
    action(SetGraphRateQuery, [&, rate](int percent) {
        const int stored = playback.Options.AudioPitch;
        playback.Options.AudioPitch.Use(rate(percent));
        playback.ApplyRate();
        playback.Options.AudioPitch.Use(stored);
    });
    action(SetStoredRateQuery, [&, rate](int percent) { playback.Options.AudioPitch.Use(rate(percent)); });
    commands.AddQuery(SubtitleClassQuery, [&](int which) { return SubtitleClass(player, which); });
    action(SelectSubtitleClassQuery, [&](int index) { SelectSubtitleClass(player, index); });
    commands.AddQuery(SubtitleOffsetQuery, [&](int ms) {
        player.Subtitles->Change([&](TSubtitleSet& set) { set.SyncOffset = ms; });
        return ms;
    });
    action(OwnDecodersQuery, [&](int choice) {
        if (choice > 0)
            ChooseOwnDecoders(player, choice == 1);
    });
    action(ReloadSettingsQuery, [&](int) { player.Opening->ReloadSettings(); });
}

// ---- records --------------------------------------------------------------------------------------

struct TField {
    const char* Option;
    size_t TextSize = 0; // 0: a number
};
using TFields = std::span<const TField>;

constexpr TField pictureFields[] = { { "LumGain" }, { "LumOffset" }, { "GammaCorrection" }, { "Hue" },
    { "Saturation" } };

constexpr TField subtitleStyleFields[] = { { "CaptionDrawMode" }, { "CaptionRenderMode" },
    { "CaptionFontNameMain", 100 }, { "CaptionFontNameSub", 100 }, { "CaptionLineNum" }, { "CaptionCharset" },
    { "CaptionChWidth" }, { "CaptionChHeight" }, { "CaptionPrimColor" }, { "CaptionPrimTrans" }, { "CaptionBkgnd" },
    { "CaptionBakColor" }, { "CaptionBakTrans" }, { "CaptionOutline" }, { "CaptionOutlineColor" },
    { "CaptionOutlineTrans" }, { "CaptionOutlineDepth" }, { "CaptionShadow" }, { "CaptionShadowColor" },
    { "CaptionShadowTrans" }, { "CaptionShadowDepth" }, { "CaptionBold" }, { "CaptionUnderline" },
    { "CaptionItalian" } };

constexpr TField equalizerFields[] = { { "UseEqulizer" }, { "EqFreq80" }, { "EqFreq170" }, { "EqFreq310" },
    { "EqFreq600" }, { "EqFreq1000" }, { "EqFreq3000" }, { "EqFreq6000" }, { "EqFreq12000" }, { "EqFreq14000" },
    { "EqFreq16000" } };

constexpr size_t SizeOf(const TField& field) { return field.TextSize ? field.TextSize : sizeof(int32_t); }

constexpr size_t SizeOf(TFields fields)
{
    size_t size = 0;
    for (const TField& field : fields)
        size += SizeOf(field);
    return size;
}
static_assert(SizeOf(pictureFields) == pictureRecordSize && SizeOf(subtitleStyleFields) == subtitleStyleRecordSize
    && SizeOf(equalizerFields) == equalizerRecordSize);

void FillRecord(TPlayer& player, TFields fields, std::span<char> record)
{
    std::ranges::fill(record, 0);
    for (const TField& field : fields) {
        const TOptionRow* option = player.Settings->Options().Find(QString(field.Option));
        if (option && field.TextSize)
            CopyText(option->Value().toString().toUtf8(), record.first(field.TextSize));
        else if (option)
            qToLittleEndian<int32_t>(option->Value().toInt(), record.data());
        record = record.subspan(SizeOf(field));
    }
}

void Store(TPlayer& player, const char* name, const QVariant& value)
{
    if (TOptionRow* option = player.Settings->Options().Find(QString(name))) {
        option->Take(value);
        option->Save();
    }
}

void TakeRecord(TPlayer& player, TFields fields, std::span<const char> record)
{
    for (const TField& field : fields) {
        if (field.TextSize)
            Store(
                player, field.Option, TextFromFile(QByteArray(record.data(), qstrnlen(record.data(), field.TextSize))));
        else
            Store(player, field.Option, qFromLittleEndian<int32_t>(record.data()));
        record = record.subspan(SizeOf(field));
    }
}

MediaType StoredType(const FilterGraph& graph, const Guid& major)
{
    for (const auto& filter : graph.Filters()) {
        if (!Query<IRenderer>(filter))
            continue;
        if (const auto types = TypesUpwards(*filter, major); !types.empty())
            return types.back();
    }
    return {};
}

// The headers of picture and sound as the file has them, and the short name of the sound's coding.
void FillMediaFormat(const TPlayer& player, std::span<char> record)
{
    constexpr size_t soundAt = sizeof(BitmapInfoHeader), nameAt = soundAt + sizeof(WaveFormat);
    static_assert(soundAt == 40 && nameAt == 58);
    std::ranges::fill(record, 0);
    const auto& graph = player.Playback->Graph();
    if (!graph)
        return;

    const MediaType picture = StoredType(*graph, MEDIATYPE_Video), sound = StoredType(*graph, MEDIATYPE_Audio);
    if (const BitmapInfoHeader* stored = BitmapOf(picture)) {
        BitmapInfoHeader header = *stored;
        if (picture.formatType == FORMAT_MPEGVideo)
            header.biCompression = FourCC("MPG1");
        else if (picture.subtype == MEDIASUBTYPE_MPEG2_VIDEO) // newer codings borrow its format block
            header.biCompression = FourCC("MPG2");
        std::memcpy(record.data(), &header, sizeof header);
    }
    if (const auto* stored = sound.As<WaveFormat>()) {
        WaveFormat header = *stored;
        if (const auto& file = player.Now.Tags; file && file->BitRate > 0)
            header.nAvgBytesPerSec = uint32_t(file->BitRate) * 1000 / 8;
        if (const auto& file = player.Now.Tags; file && file->Channels > 0)
            header.nChannels = uint16_t(file->Channels);
        std::memcpy(&record[soundAt], &header, sizeof header);
    }
    CopyText(player.Now.Sound.Type.toUtf8(), record.subspan(nameAt));
}

void AddRecordQueries(TPlayer& player)
{
    TDispatcher& commands = *player.Commands;
    const auto both = [&](TRecordCode get, TRecordCode set, TFields fields, std::function<void()> then) {
        commands.AddRecord(get, SizeOf(fields), [&player, fields](auto record) { FillRecord(player, fields, record); });
        commands.AddRecord(set, SizeOf(fields), [&player, fields, then](auto record) {
            TakeRecord(player, fields, record);
            then();
        });
    };
    both(GetPictureRecord, SetPictureRecord, pictureFields, [&player] { Store(player, "PictureProperty", 1); });
    both(GetSubtitleStyleRecord, SetSubtitleStyleRecord, subtitleStyleFields, [] {});
    both(GetEqualizerRecord, SetEqualizerRecord, equalizerFields, [&player] {
        TEqualizerBands bands;
        std::ranges::transform(player.Playback->Options.Equalizer, bands.begin(), [](int band) { return float(band); });
        ApplyEqualizerBands(bands);
    });
    commands.AddRecord(
        GetMediaFormatRecord, mediaFormatRecordSize, [&player](auto record) { FillMediaFormat(player, record); });
}

} // namespace

void AddQueries(TPlayer& player)
{
    AddNumberQueries(player);
    AddRecordQueries(player);
}
