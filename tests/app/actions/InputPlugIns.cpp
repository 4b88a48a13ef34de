#include "plugins/input/InputPlugIns.h"
#include "plugins/PlugIns.h"
#include "tests/app/actions/Actions.h"
#include "tests/plugins/Tone.h"

namespace {

void PlaysTone(TTrial& t)
{
    const QString folder = qEnvironmentVariable("HOME") + "/modules";
    QDir().mkpath(folder);
    QFile::copy(QCoreApplication::applicationDirPath() + "/../examples/in_tone.so", folder + "/in_tone.so");
    WinampMainWindow = t.Window.winId();
    t.Player.PlugIns->Input->LoadInputPlugIns(folder);
    t.Open(ToneFile("asked.tone", {}, QByteArray(44100 * 4 * 60, '\0')));
}

const TActions actions("InputPlugIns", [] {
    return TActions::TTable {
        { "N174", Idle, Says("no settings"), PlaysTone },
        { "N175", Idle, Says("an example"), PlaysTone },
        { "N176", Idle, Says("A tone in the dark"), PlaysTone },
    };
});

} // namespace
