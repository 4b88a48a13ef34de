#include "app/AllOptions.h"

#include "app/start/StartOptions.h"
#include "audio/AudioOptions.h"
#include "audio/VisualOptions.h"
#include "audio/output/FadingOptions.h"
#include "capture/CaptureOptions.h"
#include "codecs/DecoderOptions.h"
#include "commands/CommandOptions.h"
#include "commands/MessageOptions.h"
#include "engine/FileTypes.h"
#include "engine/History.h"
#include "engine/OpeningOptions.h"
#include "engine/PlaybackOptions.h"
#include "engine/SubtitleFileOptions.h"
#include "engine/builder/GraphOptions.h"
#include "engine/builder/SeamlessOptions.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/subtitles/SubtitleSite.h"
#include "forms/controlbox/ControlBoxOptions.h"
#include "forms/tools/VerCheckForm.h"
#include "playlist/PlayListOptions.h"
#include "skin/SkinOptions.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/MouseOptions.h"
#include "skin/window/WindowOptions.h"
#include "subtitles/CaptionOptions.h"
#include "video/VideoOptions.h"
#include "video/presenters/PresenterOptions.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"

void ListAllOptions(TTntRegistry& settings)
{
    TOptionGroups& groups = settings.Options();
    groups.Get<TAudioOptions>();
    groups.Get<TFadingOptions>();
    groups.Get<TVisualOptions>();
    groups.Get<TDecoderOptions>();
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
    groups.Get<TSeamlessOptions>();
    groups.Get<TFileTypeOptions>();
    groups.Get<THistoryOptions>();
    groups.Get<TOpeningOptions>();
    groups.Get<TPresetOptions>();
    groups.Get<TPlaybackOptions>();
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
