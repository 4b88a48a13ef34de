#include "plugins/PlugIns.h"

#include "core/texts/MessageTable.h"
#include "engine/Player.h"
#include "filterbase/PlugInModule.h"
#include "platform/text/FileName.h"
#include "platform/threads/Post.h"
#include "plugins/conversion/TrackConversions.h"
#include "plugins/desktop/DesktopPlayer.h"
#include "plugins/dsp/DspPlugIns.h"
#include "plugins/input/GeneralPlugIns.h"
#include "plugins/input/InputPlugIns.h"
#include "plugins/messages/InterfaceCalls.h"
#include "plugins/messages/OutsideDoor.h"
#include "plugins/messages/PlugInMessages.h"
#include "plugins/pictures/DScalerPlugIns.h"
#include "plugins/remote/RemoteControls.h"
#include "plugins/speech/Speech.h"
#include "plugins/visual/VisualPlugIns.h"
#include "plugins/windows/EmbedWindows.h"
#include "widgets/MessageForm.h"

static void TellOfCrashes()
{
    constexpr TMessage crashed { "PlugInsCrashedMsg", "프로그램이 비정상 종료되거나 멈춰서 사용하지 않는 항목: %s" };
    QStringList names;
    for (const QString& fileName : TakeNewCrashes())
        names += NameInFolder(fileName);
    if (!names.isEmpty())
        WideMessageDlg(ReadableNames(crashed.With(names.join(", "))), WarningMessage);
}

TPlugIns::TPlugIns(TPlayer& player)
{
    player.PlugIns = this;
    AnswerInterfaceCalls(true);
    Messages = std::make_shared<TPlugInMessages>(player);
    AddConversionRequests(*Messages);
    Windows = std::make_shared<TEmbedWindows>(player);
    Dsp = std::make_shared<TDspPlugIns>(player);
    DScaler = std::make_shared<TDScalerPlugIns>(player);
    Visuals = std::make_shared<TVisualPlugIns>(player);
    Input = std::make_shared<TInputPlugIns>(player);
    General = std::make_shared<TGeneralPlugIns>(player);
    Speech = std::make_shared<TSpeech>(player);
    Remotes = std::make_shared<TRemoteControls>(player);
    Door = std::make_shared<TOutsideDoor>(player);
    Desktop = std::make_shared<TDesktopPlayer>(player);
    if (player.Window)
        Post(player.Window, TellOfCrashes);
}

TPlugIns::~TPlugIns()
{
    TVisualPlugInThread::EndAll(); // while all that they may ask for is there
    AnswerInterfaceCalls(false);   // one that still plays ends on a thread of its own
    ForgetTrials();
}
