#include "forms/television/BroadcastForm.h"

#include "capture/television/StreamRecorder.h"
#include "capture/television/StreamTap.h"
#include "capture/television/Television.h"
#include "core/texts/SharedTexts.h"

TBroadcastForm::TBroadcastForm(TPlayer& player)
    : TRecordingForm(player, "TPWriteForm", "TP/PS 스트림 저장", std::make_unique<TStreamRecorder>(player))
{
    AddTarget("파일", player.Options<TDeviceChoice>().RecordFolder);
    AddButtons("TntButton1", Texts::MovieCaptureStopQueryMsg);
}

QString TBroadcastForm::Extension() const
{
    const auto tap = player.Television->Find<IStreamTap>();
    return tap ? tap->Extension() : ".ts";
}
