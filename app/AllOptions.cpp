#include "app/AllOptions.h"

#include "app/start/StartOptions.h"
#include "audio/AudioOptions.h"
#include "audio/VisualOptions.h"
#include "audio/output/FadingOptions.h"
#include "capture/CaptureOptions.h"
#include "capture/television/DeviceChoice.h"
#include "codecs/DecoderOptions.h"
#include "codecs/captions/CaptionChoice.h"
#include "codecs/filters/AudioCodecOptions.h"
#include "codecs/filters/VideoCodecOptions.h"
#include "commands/CommandOptions.h"
#include "commands/MessageOptions.h"
#include "engine/FileTypes.h"
#include "engine/History.h"
#include "engine/OpeningOptions.h"
#include "engine/PlaybackOptions.h"
#include "engine/SubtitleFileOptions.h"
#include "engine/builder/GraphOptions.h"
#include "engine/builder/SeamlessOptions.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "engine/discs/DvdOptions.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/subtitles/SubtitleSite.h"
#include "filterbase/pictures/OutputLayouts.h"
#include "forms/controlbox/ControlBoxOptions.h"
#include "forms/tools/VerCheckForm.h"
#include "playlist/PlayListOptions.h"
#include "skin/SkinOptions.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/MouseOptions.h"
#include "skin/window/WindowOptions.h"
#include "sources/avi/AviSourceOptions.h"
#include "sources/network/NetworkOptions.h"
#include "subtitles/CaptionOptions.h"
#include "video/VideoOptions.h"
#include "video/presenters/PresenterOptions.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"

void ListAllOptions(TSettingsStore& settings)
{
    TOptionGroups& groups = settings.Options();
    groups.Get<TAudioOptions>();
    groups.Get<TFadingOptions>();
    groups.Get<TVisualOptions>();
    groups.Get<TDecoderOptions>();
    groups.Get<TAudioCodecOptions>();
    for (const char* family : { "AC3", "DTS", "MPEG" })
        groups.Get<TAudioFamilyOptions>(family);
    groups.Get<TVideoCodecOptions>();
    groups.Get<TClosedCaptionOptions>();
    groups.Get<TOutputOptions>();
    groups.Get<TCaptionOptions>();
    for (int slot = 0; slot <= messageSlot; slot++)
        SlotOptions(settings, slot);
    groups.Get<TVideoOptions>();
    groups.Get<TPresenterOptions>();
    groups.Get<TOverlayColorOptions>();
    groups.Get<TTransformOptions>();
    groups.Get<TVideoFilterSettings>();
    groups.Get<TPlayListOptions>();
    groups.Get<TGraphOptions>();
    groups.Get<TSoundDeviceOptions>();
    groups.Get<TSeamlessOptions>();
    groups.Get<TNetworkOptions>();
    groups.Get<TAviSourceOptions>();
    groups.Get<TFileTypeOptions>();
    groups.Get<THistoryOptions>();
    groups.Get<TOpeningOptions>();
    groups.Get<TEngineOptions>();
    groups.Get<TPresetOptions>();
    groups.Get<TPlaybackOptions>();
    groups.Get<TDvdOptions>();
    groups.Get<TDeviceChoice>();
    groups.Get<TRendererOptions>();
    groups.Get<TSubtitleFileOptions>();
    groups.Get<TSubtitleSiteOptions>();
    groups.Get<TCommandOptions>();
    groups.Get<TMessageOptions>();
    groups.Get<TSkinOptions>();
    groups.Get<TGeometryOptions>();
    groups.Get<TMouseOptions>();
    groups.Get<TWindowOptions>();
    groups.Get<TCaptureOptions>();
    groups.Get<TControlBoxOptions>();
    groups.Get<TUpdateOptions>();
    groups.Get<TStartOptions>();
    groups.Get<TSharedStartOptions>();
}
