// Other people's modules and programs, and what the player does for them. A host stands here for as long as the main
// window's parts do; what it loads and connects to waits until it is needed.
#pragma once

#include <memory>

class TVisualPlugIns;
class TDesktopPlayer;
class TDScalerPlugIns;
class TDspPlugIns;
class TEmbedWindows;
class TGeneralPlugIns;
class TInputPlugIns;
class TOutsideDoor;
class TPlugInMessages;
class TRemoteControls;
class TSpeech;
struct TPlayer;

// In the order in which they start. They end the other way round.
struct TPlugIns {
    explicit TPlugIns(TPlayer& player);
    ~TPlugIns();

    std::shared_ptr<TPlugInMessages> Messages; // what all plug-ins may ask
    std::shared_ptr<TEmbedWindows> Windows;    // in the skin's frame
    std::shared_ptr<TDspPlugIns> Dsp;
    std::shared_ptr<TDScalerPlugIns> DScaler;
    std::shared_ptr<TVisualPlugIns> Visuals;
    std::shared_ptr<TInputPlugIns> Input;
    std::shared_ptr<TGeneralPlugIns> General;
    std::shared_ptr<TSpeech> Speech;
    std::shared_ptr<TRemoteControls> Remotes;
    std::shared_ptr<TOutsideDoor> Door;      // for other programs
    std::shared_ptr<TDesktopPlayer> Desktop; // and for the desktop
};
