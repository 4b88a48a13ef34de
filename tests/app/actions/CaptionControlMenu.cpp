#include "core/texts/SharedTexts.h"
#include "forms/tools/FileDialog.h"
#include "prefs/Preferences.h"
#include "subtitles/CaptionOptions.h"
#include "tests/app/actions/Steps.h"

#include <QLineEdit>

namespace {

const QByteArray twoLanguages =
    "<SAMI>\n"
    "<SYNC Start=12000><P Class=KRCC>before\n"
    "<SYNC Start=19950 End=20400><P Class=KRCC><font color=red>one</font> line<br>and a longer\n"
    "<P Class=ENCC>other\n"
    "<SYNC Start=40000><P Class=KRCC>after\n";

QString Written(const QString& name, const QByteArray& bytes)
{
    QFile file(qEnvironmentVariable("HOME") + "/" + name);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    return file.fileName();
}

QString Another() { return Written("another.srt", "1\n00:00:00,000 --> 00:01:00,000\nanother file\n"); }

void Load(TTrial& t, const QString& file, TCurrentSubtitles::TLoadMode mode)
{
    const TCheck isSaid = Says(Texts::LoadCaptionFile)(t);
    t.Player.Subtitles->LoadSubtitleFile(file, mode);
    EXPECT_TRUE(Until(isSaid));
}

// Both languages show, and then these rows are clicked.
TPreparation Subtitled(const QString& names = {})
{
    return [names](TTrial& t) {
        t.Player.Playback->SeekTo(20 * second, { true, false });
        Load(t, Written("lines.smi", twoLanguages), TCurrentSubtitles::ReplaceMain);
        t.Fire(names);
    };
}

void Styled(TTrial& t)
{
    t.Player.Options<TCaptionOptions>().UseExternalExt.Use(true);
    Load(t,
        Written("styled.ass",
            "[Script Info]\nScriptType: v4.00+\n[V4+ Styles]\nFormat: Name, Fontname\nStyle: Default,Sans\n[Events]\n"
            "Format: Layer, Start, End, Style, Text\nDialogue: 0,0:00:00.00,0:01:00.00,Default,styled\n"),
        TCurrentSubtitles::ReplaceMain);
}

void StyledAsChosen(TTrial& t)
{
    t.Player.Options<TCaptionOptions>().ExternalForceStyle.Use(true);
    Styled(t);
}

void AfterALine(TTrial& t)
{
    Subtitled()(t);
    t.Player.Playback->SeekTo(25 * second, { true, false });
}

void TwoFiles(TTrial& t)
{
    Subtitled()(t);
    Load(t, Another(), TCurrentSubtitles::AddTrack);
}

void AFileForEachLanguage(TTrial& t)
{
    Load(t, Written("one.de.srt", "1\n00:00:00,000 --> 00:01:00,000\neins\n"), TCurrentSubtitles::ReplaceMain);
    Load(t, Another(), TCurrentSubtitles::AddTrack);
}

void Pictures(TTrial& t)
{
    const QByteArray square = QByteArray::fromHex("001e0006"
                                                  "f1f1"
                                                  "00000006"
                                                  "033210"
                                                  "04fff0"
                                                  "05064066064065"
                                                  "0600040005"
                                                  "01ff");
    t.Player.Subtitles->Change([&](TSubtitleSet& set) {
        set.Current().InitEmbeddedBitmapTrack("eng", "size: 320x240");
        set.Current().AddEmbeddedSample(square, 0, 60'000);
    });
}

// The film's own, in the first slot and in the second.
void TwoStreams(TTrial& t)
{
    t.Player.Subtitles->Change([&](TSubtitleSet& set) {
        for (TSubtitleSet::TSlot& slot : std::span(set.Slots).first(2)) {
            const auto stream = NewSubtitleDocument(*t.Player.Settings);
            stream->LoadFromText("1\n00:00:00,000 --> 00:01:00,000\nline\n", "eng");
            stream->IsStream = true;
            slot.Source = set.Add(stream);
        }
    });
}

// As AVI films carry it.
void AFileInAStream(TTrial& t)
{
    t.Player.Options<TCaptionOptions>().PutAllLang.Use(false);
    t.Player.Subtitles->Change([&](TSubtitleSet& set) {
        const auto stream = NewSubtitleDocument(*t.Player.Settings);
        stream->LoadFromText(twoLanguages, "eng");
        stream->IsStream = true;
        set.Slots[0].Source = set.Add(stream);
    });
}

TDemand Choosing(std::function<QString()> name, TDemand demand)
{
    const auto choose = [name](TTrial& t) {
        auto* dialog = dynamic_cast<TFileDialog*>(t.Shown({}));
        ASSERT_TRUE(dialog);
        dialog->findChild<QLineEdit*>("fileNameEdit")->setText(name());
        dialog->accept();
    };
    return Then(choose, std::move(demand));
}

TDemand Holds(std::function<QString()> name, const QString& part)
{
    return Becomes([name, part](TTrial&) {
        QFile file(name());
        return file.open(QIODevice::ReadOnly) && DecodeSubtitleText(file.readAll(), {}).contains(part);
    });
}

auto AtHome(const char* name)
{
    return [name] { return qEnvironmentVariable("HOME") + "/" + name; };
}

QString BesideFilm() { return Folder() + "/films/b.smi"; }

// The film is every trial's, and later ones would find the file.
TDemand SavesBesideFilm(const QString& part)
{
    return [part](TTrial& t) -> TCheck {
        return [holds = Holds(BesideFilm, part)(t)] { return holds() && QFile::remove(BesideFilm()); };
    };
}

} // namespace

static const TActions actions("CaptionControlMenu", [] {
    const auto plainly = [](TTrial& t) {
        t.Player.Options<TCaptionOptions>().RenderMode.Use(0);
        Subtitled()(t);
    };
    const auto largely = [](TTrial& t) { // on so small a film the standard is the smallest size
        SlotOptions(*t.Player.Settings, 0).LineNum.Use(20);
        Subtitled()(t);
    };
    const auto startsLarge = [largely](TTrial& t) {
        largely(t);
        t.Player.Preferences->FreshValues = [] { return QVariantHash { { "CaptionLineNum", 30 } }; };
    };
    const auto isAsAtStart = [](TTrial& t) { return SlotOptions(*t.Player.Settings, 0).LineNum == 30; };
    const auto oneLanguage = [](TTrial& t) {
        t.Player.Options<TCaptionOptions>().DefLang2.Use("KRCC");
        Subtitled()(t);
        t.Player.Options<TCaptionOptions>().PutAllLang.Use(false);
    };
    const auto language = Changes([](TTrial& t) { return t.Player.Subtitles->GetSubtitleTrack()->CurrentClass(); });
    const auto changedFile = [](TTrial& t) {
        Subtitled()(t);
        Written("lines.smi", "<SAMI>\n<SYNC Start=19000><P Class=KRCC>changed\n");
    };
    const auto unsaved = [](TTrial& t) {
        Subtitled()(t);
        t.Player.Subtitles->Change([](TSubtitleSet& set) { set.Current().HasChanged(); });
    };
    const auto agreesTooLate = [](TTrial& t) { // as when the next film has come
        Load(t, Another(), TCurrentSubtitles::ReplaceMain);
        Agree(t);
    };
    const auto keepsChanges = [](TTrial& t) -> TCheck {
        const TSubtitleSet& set = t.Player.Subtitles->Set();
        return [&t, changed = set.Tracks[size_t(set.CurrentNumber())]] {
            return changed->IsChanged() && t.Player.Subtitles->GetSubtitleTrack() != changed.get();
        };
    };
    const auto drawMode = Changes([](TTrial& t) { return int(t.Player.Options<TCaptionOptions>().DrawMode); });
    const auto lineCount = [](TTrial& t) {
        double count = 0;
        for (const TCaptionClassList& list : t.Player.Subtitles->GetSubtitleTrack()->Classes)
            count += double(list.Lines.size());
        return count;
    };
    const auto repeatsLastLine = [](TTrial& t) {
        const TNowPlaying& now = t.Player.Now;
        return now.RepeatStart == 19'950 * millisecond && now.RepeatEnd / (100 * millisecond) == 206;
    };
    const auto hidesOneStream = Becomes([](TTrial& t) {
        const TSubtitleSet& set = t.Player.Subtitles->Set();
        const auto isShown = [](const TSubtitleSet::TSlot& slot) { return slot.Source > 0; };
        return std::ranges::count_if(set.Slots, isShown) == 1 && set.Tracks.size() == 3;
    });
    const auto noShift = Becomes([](TTrial& t) { return t.Player.Subtitles->Set().SyncOffset == 0; });
    return TActions::TTable {
        { "N78 N366 N472", Film, Choosing(Another, PictureChanges()) },
        { "N385 N387 N398", Film, Choosing(Another, Rises(lineCount)), Subtitled() },
        { "N85", Film, language, oneLanguage },
        { "N85", Film, language, AFileInAStream },
        { "N100", Film, PictureChanges(), changedFile },
        { "N100", Film, Then(agreesTooLate, keepsChanges), unsaved },
        { "N79 N473 N85 N354 N184 CaptionLangMenu/ENCC CaptionLangMenu/_SubLang6Menu3", Film, PictureChanges(),
            Subtitled() },
        { "N85 CaptionLangMenu/ENCC", Film, PictureChanges(), Subtitled("CaptionLangMenu/ENCC N79") },
        { "N473 CaptionLangMenu/_SubLang10Menu21", Film, hidesOneStream, TwoStreams },
        { "N85", Film, PictureChanges(), AFileForEachLanguage },
        { "_SubLang9Menu CaptionLangMenu/another CaptionLangMenu/_SubLang5Menu3", Film, PictureChanges(), TwoFiles },
        { "N051 N052 N514 N515 FPSConvMenu/_CaptionCustomFPSAdjMenu0", Film, PictureChanges(), Subtitled() },

        { "N93 N94 N96 Fade1 N416 N97 N98 N99 N95 N216", Film, PictureChanges(), Subtitled() },
        { "N91", Film, PictureChanges(), plainly },
        { "N101 N93 N104 N86", Film, Says("제 모양으로"), Styled },
        { "N101 N104", Film, PictureChanges(), StyledAsChosen },
        { "Fade1 N99 N524", Film, Says("그대로입니다"), StyledAsChosen },
        { "N101 N93", Film, Says("제 모양으로"), Pictures },
        { "N104 N86", Film, Says("제자리에"), Pictures },
        { "N101 N102", Film, PictureChanges(), largely },
        { "N92", Film, Both(PictureChanges(), Becomes(isAsAtStart)), startsLarge },
        { "N103 N104 N417 N82 N83 N86 N87 N299 N367 N368", Film, PictureChanges(), Subtitled() },
        { "N84 N397", Film, PictureChanges(), Subtitled("N82") },
        { "N213 N214", Film, PictureChanges(), Subtitled("N82 N397") },
        { "N88 CaptionPosition8", Film, PictureChanges(), Subtitled("N86") },
        { "N369 CaptionRotate1", Film, PictureChanges(), Subtitled("N299") },
        { "CaptionPosition1 CaptionPosition2 CaptionPosition3 CaptionPosition4 CaptionPosition5 CaptionPosition6 "
          "CaptionPosition7 CaptionPosition9 CaptionRotate2 CaptionRotate3 CaptionRotate4",
            Film, PictureChanges(), Subtitled() },
        { "IdxSub1 ForcedOnly", Film, PictureChanges(), Pictures },

        { "N376 N512 N1510 N1511 N2010 N251 N302", Film, PictureChanges(), Subtitled() },
        { "N218", Film, PictureChanges(), Subtitled("N302") },
        { "N306", Film, PictureChanges(), After("N302") },
        { "N525", Film, PictureChanges(), Subtitled("N211 N302") },
        { "N524 N526", Film, PictureChanges(), Subtitled("N211 N302 N525") },
        { "N210 VMR1", Film, Both(drawMode, PictureChanges()), Subtitled("N211") },
        { "N211", Film, Both(drawMode, PictureChanges()), Subtitled("VMR1") },

        { "N124", Film, Both(Holds(AtHome("lines.smi"), "Start=20450 End=20900"), noShift), Subtitled("N052") },
        { "N370", Film, Choosing(AtHome("saved.srt"), Holds(AtHome("saved.srt"), "00:00:20,450 --> ")),
            Subtitled("N052") },
        { "N370 N379", Film, Choosing(AtHome("saved.smi"), Holds(AtHome("saved.smi"), "Start=20450")),
            Subtitled("N052") },
        { "N457", Film, SavesBesideFilm("Start=19950"), Subtitled("N052") },
        { "N463", Film, SavesBesideFilm("Start=20450"), Subtitled("N052") },

        { "N125", Film, Becomes([](TTrial& t) { return Position(t) == 12; }), Subtitled() },
        { "N126", Film, Becomes([](TTrial& t) { return Position(t) == 40; }), Subtitled() },
        { "N355", Film, Becomes(repeatsLastLine), AfterALine },
    };
});
