// Sets of options, skins, languages, filters, and the program's own matters.
#include "core/texts/MessageTable.h"
#include "platform/gpu/Screen.h"
#include "platform/text/FileName.h"
#include "skin/controls/SkinPanel.h"
#include "skin/package/ColorTheme.h"
#include "tests/app/actions/Steps.h"

#include <QLabel>
#include <QSpinBox>
#include <QTreeWidget>

namespace {

// Compares pictures of the whole window, so a change of skin, size or colour anywhere in it is
// enough.
const TDemand looksDifferent = Changes([](TTrial& t) { return t.Window.grab().toImage(); });

// Makes the sub-folder first, since names such as Language/Dutch.ini need one. A failed
// ASSERT_TRUE leaves only this function; the caller carries on with its next step.
void WriteOwn(const QString& name, const QByteArray& text)
{
    MakeFolders(FolderOfFile(UserFolder() + name));
    ASSERT_TRUE(WriteFile(UserFolder() + name, text));
}

// Hands two themes to the skin from memory and chooses Loud. The second, Other, gives the cycling
// command and ColorThemeMenu/Other somewhere to go.
TPreparation HasTheme(const QString& text)
{
    return [text](TTrial& t) {
        TIniFile themes;
        themes.WriteString(u"ColorTheme", u"Loud", text);
        themes.WriteString(u"ColorTheme", u"Other", "0,0,90");
        t.Player.Skin->Theme().TakeList(themes);
        t.Player.Skin->ChooseTheme("Loud");
    };
}

// Uses the caption of N23 as a probe, because each language here has its own word for it: Usual in
// Default.ini, Afsluiten in Dutch.ini and 끝내기 built in.
TDemand Speaks(const QString& word)
{
    return Becomes([word](TTrial& t) { return t.Player.Menus->Caption("N23") == word; });
}

// The language is the process's, so it goes with the window.
TPreparation HasLanguage(const QString& chosen, const QByteArray& laterWord = {})
{
    return [chosen, laterWord](TTrial& t) {
        WriteOwn("Language/Default.ini", "[MainForm]\nN23.Caption=Usual\n");
        WriteOwn("Language/Dutch.ini", "[MainForm]\nN23.Caption=Afsluiten\n");
        t.Player.Translator->ChooseLanguage(chosen);
        // Rewrites the file after the language was chosen, so the player still shows Afsluiten.
        // Only reading the file again can give the later word that LanguageReloadMenu demands.
        if (!laterWord.isEmpty())
            WriteOwn("Language/Dutch.ini", "[MainForm]\nN23.Caption=" + laterWord);
        // The handler holds the settings themselves and so needs nothing from the trial while the
        // window is being destroyed. The built-in name must be written before the new translator
        // loads what the settings say.
        QObject::connect(&t.Window, &QObject::destroyed, [settings = t.Player.Settings] {
            settings->OpenArea().WriteString("LanguageIniName", TTranslator::BuiltIn);
            TTranslator(*settings).LoadLanguage();
        });
    };
}

// Tones of 440 and 1000 Hz make a switch of track audible. The title goes to stream 1, the second
// one, and gives the row its name, FilterSetMenu/Commentary.
void HasTwoTracks(TTrial& t)
{
    t.Open(Media("tracks/two.mka",
        "-f lavfi -i sine=f=440:r=48000:d=60 -f lavfi -i sine=f=1000:r=48000:d=60 -map 0 -map 1 -c:a flac "
        "-metadata:s:1 title=Commentary"));
}

// The second has a line to show, and the first, which is chosen, none yet.
void HasTwoSubtitles(TTrial& t)
{
    // Packs one subtitle line into a data address, so ffmpeg needs no extra file. Base64 keeps the
    // line breaks and the arrow of the srt text out of the command line.
    const auto input = [](const QByteArray& times) {
        return QString(
            " -f srt -i 'data:text/plain;base64," + QByteArray("1\n" + times + "\nWords\n").toBase64() + "'");
    };
    // The first subtitle track speaks only from second 58 to 59, the second from 0 to 59. Near the
    // start, choosing Signs therefore brings words into a picture that had none. Stream 0 is the
    // video, so s:2 titles the second subtitle track.
    t.Open(Media("tracks/subtitled.mkv",
        "-f lavfi -i color=s=320x240:r=5:d=60" + input("00:00:58,000 --> 00:00:59,000")
            + input("00:00:00,000 --> 00:00:59,000")
            + " -map 0 -map 1 -map 2 -c:v mjpeg -c:s srt -metadata:s:2 title=Signs"));
    // Waits for the first picture, which would otherwise itself pass for the change that the row
    // has to cause.
    EXPECT_TRUE(Until([&] { return t.Player.Renderers->PictureScreen->GetStats().shown > 0; }));
}

void Served(TTrial& t) { Serve(t); }

} // namespace

static const TActions skins("SkinSelectMenu", [] {
    // Measures the room the window has beyond the main panel, so showing or hiding other parts
    // counts even if the main panel stays as it is.
    const TDemand stageChanges = Changes([](TTrial& t) { return t.Window.size() - t.Player.Skin->MainPanel().size(); });
    const auto turnsHue = [](TTrial& t) { ControlOf<QSpinBox>(t, "SpinEdit2").setValue(0); };
    return TActions::TTable {
        { "N287 OSC1", Film, stageChanges },
        { "N20 N21", Film, stageChanges, After("OSC1") },
        { "SkinSelectMenu/200%", Idle, looksDifferent },
        { "N257", Idle, Changes([](TTrial& t) { return t.Player.Skin->Theme().Names(); }), HasTheme("90,0,0") },
        { "N285", Idle, CallsOutside("user/Skins") },
        { "N318", Idle, CallsOutside("/skins/"), Served },

        { "N328 N329 ColorThemeCycleCmd ColorThemeMenu/Other YUV1", Idle, looksDifferent, HasTheme("90,0,0") },
        { "RGB1", Idle, looksDifferent, HasTheme("90,128") },
        { "N332", Idle, Then(turnsHue, Both(looksDifferent, Stores("ColorThemeSat"))), After("N328") },
        { "N330", Idle, CallsOutside("user/ColorTheme.ini") },
        { "N331", Idle, looksDifferent,
            [](TTrial& t) {
                // Loud is 90,0,0 in memory and 0,90,0 in the file written next, so the look
                // changes only if N331 reads the file.
                HasTheme("90,0,0")(t);
                WriteOwn("ColorTheme.ini", "[ColorTheme]\nLoud=0,90,0\n");
            } },
    };
});

static const TActions options("OptionsMenu", [] {
    // Stores a volume of 30 under the name Quiet; the row of that name must then change the sound
    // that is playing.
    const auto hasPreset = [](TTrial& t) {
        t.Player.Settings->OpenIdentity().Open("OptionList\\Quiet").WriteInteger("VolumeLevel", 30);
    };
    const auto hasKeyMap = [](TTrial& t) {
        WriteOwn("VTLKey.ini", "[*Mine]\nN23=F12\n");
        // The file must be written before this call, which makes the player take up its key maps.
        t.Player.Shortcuts->ApplyKeyMap();
    };
    const auto hasNewer = [](TTrial& t) {
        // The version file has to be in the folder before the check asks for it; 99.0 is high
        // enough to count as newer.
        WriteFile(Folder() + "/version.txt", "99.0\n");
        Serve(t);
    };
    const auto saysNewer = [](TTrial& t) {
        // Shown comes first, so the label is not looked for until its window is there. The same
        // order is kept in knowsLibraries.
        return t.Shown("VerCheckForm") && ControlOf<QLabel>(t, "Status").text().contains("새 버전이 있습니다");
    };
    const auto knowsLibraries = [](TTrial& t) {
        // Columns count from 0, so this reads the fourth one of the first row.
        return t.Shown("EssFileMagForm") && ControlOf<QTreeWidget>(t, "List").topLevelItem(0)->text(3) == "있음";
    };
    // HelpMenu stands here twice: with a served folder it must go to the local server, and with a
    // help text in the user folder it must open Help.html instead.
    return TActions::TTable {
        { "ConfigSelListMenu/Quiet", Music, SoundChanges(), hasPreset },
        { "FilterSetMenu/Commentary", Idle, SoundChanges(), HasTwoTracks },
        { "FilterSetMenu/Signs", Idle, PictureChanges(), HasTwoSubtitles },

        { "LanguageAutoMenu", Idle, Speaks("Usual"), HasLanguage("Dutch.ini") },
        { "LanguageBuiltInMenu", Idle, Speaks("끝내기"), HasLanguage("Dutch.ini") },
        { "LanguageSelectMenu/Dutch", Idle, Speaks("Afsluiten"), HasLanguage(TTranslator::BuiltIn) },
        { "LanguageReloadMenu", Idle, Speaks("Einde"), HasLanguage("Dutch.ini", "Einde") },
        { "N494", Idle, CallsOutside("/languages/"), Served },

        { "ShortCutSelectMenu/Mine", Idle,
            Becomes([](TTrial& t) { return t.Player.Shortcuts->KeysOf("N23") == "F12"; }), hasKeyMap },
        { "ConfigMenu", Idle, Becomes([](TTrial& t) { return bool(t.Shown("ConfigForm")); }) },
        { "AdvancedMenu", Idle,
            Becomes([](TTrial& t) { return !t.Player.Menus->Find("SkinSelectMenu")->IsVisible(); }) },
        { "MsgShowMenu", Film, Both(Says("상태 메시지를 감춥니다."), Stores("VisibleMessage")) },
        { "ShowMainWindowMenu", Idle, WindowChanges() },
        { "ESSFileMagMenu", Idle, Becomes(knowsLibraries) },
        { "N432", Idle, Becomes([](TTrial& t) {
             return t.Shown("FilterMagForm") && ControlOf<QTreeWidget>(t, "TVFilters").topLevelItemCount() > 1;
         }) },
        { "UpdateCheckMenu", Idle, Becomes(saysNewer), hasNewer },
        { "HelpMenu", Idle, CallsOutside("http://127.0.0.1"), Served },
        { "HelpMenu", Idle, CallsOutside("Help.html"), [](TTrial&) { WriteOwn("Help/using.ko.md", "# Keys"); } },
    };
});
