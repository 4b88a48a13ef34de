#include "plugins/conversion/TrackConversions.h"

#include "filterbase/PlugInModule.h"
#include "platform/disc/DiscTrack.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/window/ForeignWindow.h"
#include "plugins/messages/PlugInMessages.h"
#include "widgets/MessageForm.h"

namespace {

// Null: it names a track.
const char* Objection(const QString& source)
{
    if (!source.contains(u"CDA://", Qt::CaseInsensitive))
        return IsDiscTrack(source) ? nullptr : "Convert function only support cd rip!!";
    return source.contains(u',') ? nullptr : "Cannot determine track number!!";
}

void TellFormats(const converterEnumFmtStruct& request)
{
    if (!request.enumProc)
        return;
    const auto tell = [&](const char* name, uint32_t type) {
        CallPlugIn([&] { request.enumProc(request.userData, name, type); });
    };
    tell(".Wav Output", FourCC("WAV "));
    for (const TEncoderData& encoder : LoadAudioEncoderPlugins(AudioEncoderFolder())) {
        const uint32_t type = encoder.Type == FourCC("MP3l") ? FourCC("MP3z") : encoder.Type;
        tell(encoder.Description.toUtf8().constData(), type);
    }
}

void OpenEncoderSettings(convertConfigStruct& request)
{
    constexpr QPoint place(5, 85); // below what asks for the format
    const TAudioEncoderArray encoders = LoadAudioEncoderPlugins(AudioEncoderFolder());
    const TEncoderData* encoder = FindAudioEncoder(encoders, request.format);
    request.hwndConfig = encoder ? encoder->MakeSettings(request.hwndParent) : 0;
    ShowForeignWindow(request.hwndConfig, place);
}

void CloseEncoderSettings(convertConfigStruct& request) { DestroyForeignWindow(std::exchange(request.hwndConfig, 0)); }

} // namespace

int TTrackConversions::StartTrackConversion(convertFileStruct& request)
{
    StopTrackConversion(request);
    request.killswitch = 0;
    request.error = nullptr;
    request.bytes_done = request.bytes_total = request.bytes_out = 0;
    const QString source = NameFromNative(request.sourcefile);
    if (const char* objection = Objection(source)) {
        request.error = objection;
        return 0;
    }
    const TAudioEncoderArray encoders = LoadAudioEncoderPlugins(AudioEncoderFolder());
    const TEncoderData* encoder = FindAudioEncoder(encoders, request.destformat[0]);
    auto thread =
        std::make_unique<TConversionThread>(request, source, encoder ? std::optional(*encoder) : std::nullopt);
    if (!thread->IsAccepted(std::chrono::milliseconds(500)))
        return 0;
    request.extra_data[0] = thread.get();
    running.push_back({ &request, std::move(thread) });
    return 1;
}

void TTrackConversions::StopTrackConversion(convertFileStruct& request)
{
    const auto found = std::ranges::find(running, &request, &TRunning::Request);
    if (found == running.end())
        return;
    request.killswitch = 1;
    const TRunning ended = std::move(*found);
    running.erase(found);
    request.extra_data[0] = nullptr;
}

void TTrackConversions::SetPriority(const convertSetPriority& request)
{
    if (const auto found = std::ranges::find(running, request.conversion, &TRunning::Request); found != running.end())
        found->Thread->SetPriority(request.priority);
}

void AddConversionRequests(TPlugInMessages& messages)
{
    const auto conversions = std::make_shared<TTrackConversions>();
    messages.AddRecord<convertFileStruct>(
        506, [=](convertFileStruct* request) { return conversions->StartTrackConversion(*request); });
    messages.AddRecord<convertFileStruct>(507, [=](convertFileStruct* request) {
        conversions->StopTrackConversion(*request);
        return 0;
    });
    messages.AddRecord<convertConfigStruct>(508, [](convertConfigStruct* request) {
        OpenEncoderSettings(*request);
        return 0;
    });
    messages.AddRecord<convertConfigStruct>(509, [](convertConfigStruct* request) {
        CloseEncoderSettings(*request);
        return 0;
    });
    messages.AddRecord<converterEnumFmtStruct>(510, [](converterEnumFmtStruct* request) {
        TellFormats(*request);
        return 0;
    });
    messages.Add(511, [](intptr_t) {
        WideMessageDlg("Sorry... Could not able CD Burn....", ErrorMessage);
        return 0;
    });
    messages.AddRecord<convertSetPriority>(512, [=](convertSetPriority* request) {
        conversions->SetPriority(*request);
        return 0;
    });
}
