#include "tests/app/actions/Actions.h"

#include "engine/Playback.h"
#include "filterbase/graph/GraphTools.h"

namespace {

double Volume(TTrial& trial) { return FindFilterByInterface<IBasicAudio>(*trial.Player.Playback->Graph())->Volume(); }

void OpenTwoTracks(TTrial& trial)
{
    trial.Open(Media("two tracks.mka",
        "-f lavfi -i sine=d=60:r=44100 -f lavfi -i sine=d=60:r=32000 -map 0 -map 1 -c:a flac -metadata:s:1 "
        "title=Other"));
}

} // namespace

static const TActions actions("AudioControlMenu", [] {
    return TActions::TTable {
        { "N374 AudioSelectMenu/Other", Idle, Becomes([](TTrial& t) { return t.Player.Now.Sound.SampleRate == 32000; }),
            OpenTwoTracks },
        { "AudioRenSelMenu/풀기", Music, Becomes([](TTrial& t) {
             return t.Player.Now.IsRunning && !FindFilterByInterface<IBasicAudio>(*t.Player.Playback->Graph());
         }) },
        { "N135 N137", Music, Both(SoundChanges(), Falls(Volume)) },
        { "N136", Music, Both(SoundChanges(), Rises(Volume)), After("N137") },
    };
});
