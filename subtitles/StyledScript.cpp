/*
 * Draws SSA and ASS scripts through libass and returns each frame as a few premultiplied images,
 * along with plain-text lines of the events. Once a script is open, new events, fonts and time
 * changes only join a queue under one lock. Drawing takes the queue over, runs it in order on the
 * renderer and then renders, all under a second lock, so one thread at a time touches the
 * library's objects. The masks of a frame are gathered into boxes that don't overlap and blended
 * into one image per box, and boxes that match the frame before reuse its images. Built without
 * the headers of libass, stubs take over that open no script.
 */
#include "subtitles/StyledScript.h"

#if __has_include(<ass/ass.h>)
#include "filterbase/CodecModule.h"
#include "filterbase/Vectorised.h"
#include "subtitles/Converters.h"
#include "subtitles/SubtitleTrack.h"
#include "subtitles/draw/CaptionLayout.h"
#include "subtitles/draw/Rasterizer.h"

#include <QFontMetricsF>
#include <QRegularExpression>

#include <ass/ass.h>

namespace {

// Members are initialized in the order they stand in, so Module and IsComplete must stay above the
// entries, whose initializers use both.
struct TLibass {
    const TCodecModule Module = LoadLibraryFromAppFolder("libass.so.9");
    bool IsComplete = true;

    // A single entry that fails to bind clears IsComplete for good, so callers check that flag
    // before they call through any pointer here.
    template <class Function> Function* Bind(const char* name)
    {
        Function* entry = nullptr;
        IsComplete &= Module.Bind(entry, name);
        return entry;
    }
// ENTRY(add_font) declares a pointer add_font with the type of ass_add_font from the header, bound
// to the symbol "ass_add_font".
#define ENTRY(name) decltype(&ass_##name) name = Bind<decltype(ass_##name)>("ass_" #name)
    ENTRY(library_init);
    ENTRY(library_done);
    ENTRY(set_message_cb);
    ENTRY(set_extract_fonts);
    ENTRY(add_font);
    ENTRY(read_memory);
    ENTRY(new_track);
    ENTRY(free_track);
    ENTRY(process_codec_private);
    ENTRY(set_check_readorder);
    ENTRY(process_chunk);
    ENTRY(renderer_init);
    ENTRY(renderer_done);
    ENTRY(set_fonts);
    ENTRY(set_frame_size);
    ENTRY(set_storage_size);
    ENTRY(set_margins);
    ENTRY(set_use_margins);
    ENTRY(set_selective_style_override_enabled);
    ENTRY(set_selective_style_override);
    ENTRY(render_frame);
#undef ENTRY
};

// Never unloaded: a worker may still hold a script when the program ends.
const TLibass& Ass()
{
    static const auto* library = new TLibass;
    return *library;
}

TCaptionLine PlainLine(const QString& text, int64_t start, int64_t duration)
{
    static const QRegularExpression drawing(R"(\\p[1-9])");
    // A drawing such as {\p1}m 0 0 l 9 9 would show its coordinates as words, so such an event
    // gets empty text but keeps its times. The digit keeps \pos and \p0 from matching.
    QString words = text.contains(drawing) ? QString() : ConvertSsaOverrides(text, TOverrides::Strip);
    words.replace("<br>", "\r");
    // Even the sum of a start and a duration at this limit, 2,000,000,000, still fits an int.
    const auto ms = [](int64_t time) { return int(std::clamp<int64_t>(time, -1'000'000'000, 1'000'000'000)); };
    return { words, ms(start), ms(duration), TCaptionStyleList(size_t(words.size())) };
}

// ---- the library's masks become pieces ------------------------------------------------------------

struct TMask {
    // Borrowed from the library. It is read only while its own frame is blended; later only the
    // address is compared.
    const uchar* Bytes;
    int Pitch;
    QRect Place;
    uint32_t Color; // 0xRRGGBBTT, the last byte transparency

    bool operator==(const TMask&) const = default;
};

// Masks that touch each other, in the order of drawing and relative to the piece.
struct TGroup {
    std::vector<TMask> Masks;
    TCaptionPiece Piece;
};

// Rectangles that don't overlap, and together hold all masks.
std::vector<QRect> BoxesAround(const std::vector<TMask>& masks)
{
    constexpr size_t mostBoxes = 32;
    std::vector<QRect> boxes;
    for (const TMask& mask : masks) {
        // With 32 boxes in place, the mask is joined with the last one. The union then swallows
        // that box below, so the count can't grow further.
        QRect box = boxes.size() < mostBoxes ? mask.Place : mask.Place | boxes.back();
        // A box that grew may reach one it has already passed. With boxes x 0-9, y 0-9 and x
        // 20-29, y 0-29, a mask at x 5-24, y 20-29 misses the first, joins the second, and only
        // then, at x 5-29, y 0-29, meets the first in the next round.
        for (bool grew = true; grew;) {
            grew = std::erase_if(boxes, [&](const QRect& other) {
                const bool touches = other.intersects(box);
                box |= touches ? other : QRect();
                return touches;
            });
        }
        boxes.push_back(box);
    }
    return boxes;
}

// The mask must lie within the picture, which holds premultiplied 32-bit pixels. Masks are blended
// in the library's order, as later ones cover earlier ones.
VECTORISED void BlendMask(QImage& picture, const TMask& mask)
{
    // Transparency becomes alpha: 0xFF000040 turns into 0xBFFF0000, and premultiplied into
    // 0xBFBF0000.
    const QRgb color = qPremultiply(mask.Color >> 8 | ~mask.Color << 24);
    const int width = mask.Place.width();
    for (int y = 0; y < mask.Place.height(); y++) {
        const uchar* cover = mask.Bytes + ptrdiff_t(y) * mask.Pitch;
        QRgb* row = reinterpret_cast<QRgb*>(picture.scanLine(mask.Place.y() + y)) + mask.Place.x();
        for (int x = 0; x < width; x++) {
            const QRgb paint = ScalePixel(color, cover[x]);
            // What lies below keeps the share that the paint leaves: under a paint with alpha 191,
            // 64 parts of 255.
            row[x] = paint + ScalePixel(row[x], 255 - (paint >> 24));
        }
    }
}

// The library keeps the masks of the frame before alive, so equal addresses are equal masks.
std::vector<TGroup> GroupsOf(const ASS_Image* images, const std::vector<TGroup>& before)
{
    std::vector<TMask> masks;
    for (const ASS_Image* image = images; image; image = image->next) {
        if (image->w > 0 && image->h > 0 && (image->color & 255) != 255)
            masks.push_back(
                { image->bitmap, image->stride, { image->dst_x, image->dst_y, image->w, image->h }, image->color });
    }
    std::vector<TGroup> groups;
    for (const QRect& box : BoxesAround(masks)) {
        TGroup group { {}, { {}, box.topLeft() } };
        for (const TMask& mask : masks) {
            // Boxes don't overlap, so a mask goes into exactly one group. Places count from the
            // box's corner, so a group that only moved still equals its former self.
            if (box.contains(mask.Place))
                group.Masks.push_back({ mask.Bytes, mask.Pitch, mask.Place.translated(-box.topLeft()), mask.Color });
        }
        QImage& picture = group.Piece.Image;
        // Equal masks span an equal box, so the old image fits; the piece keeps its new position.
        if (const auto same = std::ranges::find(before, group.Masks, &TGroup::Masks); same != before.end()) {
            picture = same->Piece.Image;
        } else {
            picture = QImage(box.size(), QImage::Format_ARGB32_Premultiplied);
            // Without memory for it, this piece is left out and the others still show. As the
            // group isn't kept, the next frame tries again.
            if (picture.isNull())
                continue;
            picture.fill(0u);
            for (const TMask& mask : group.Masks)
                BlendMask(picture, mask);
        }
        groups.push_back(std::move(group));
    }
    return groups;
}

} // namespace

// Owns the library handle, the track and the renderer. The functions that open a script set Track;
// Events and Render need it to be there.
class TStyledScript::TRenderer {
public:
    TRenderer()
        : Library(Ass().library_init())
    {
        if (!Library)
            throw std::bad_alloc();
        Ass().set_message_cb(
            Library, [](int, const char*, va_list, void*) {}, nullptr);
        // Must precede the reading of a script, because fonts embedded in it are extracted while
        // it is parsed.
        Ass().set_extract_fonts(Library, true);
    }
    // The library handle goes last, since the track and the renderer belong to it.
    ~TRenderer()
    {
        if (renderer)
            Ass().renderer_done(renderer);
        if (Track)
            Ass().free_track(Track);
        Ass().library_done(Library);
    }

    // Adding an event may move the array, so don't keep the span across that.
    std::span<ASS_Event> Events() const { return { Track->events, size_t(Track->n_events) }; }

    TCaptionPicture Render(int64_t ms, const TScriptView& wanted)
    {
        if (!renderer) { // looks at all fonts of the machine, so only for a script that is shown
            if (!(renderer = Ass().renderer_init(Library)))
                return {};
            Ass().set_fonts(renderer, nullptr, "sans-serif", ASS_FONTPROVIDER_AUTODETECT, nullptr, true);
        }
        if (view != wanted) {
            view = wanted;
            // After a new setup the library may free old masks and reuse their addresses, so a
            // match with these groups would prove nothing.
            groups.clear();
            SetArea();
            ApplyExternalStyle();
        }
        groups = GroupsOf(Ass().render_frame(renderer, Track, ms, nullptr), groups);
        TCaptionPicture pieces;
        for (const TGroup& group : groups)
            pieces.push_back(group.Piece);
        return pieces;
    }

    ASS_Library* const Library;
    ASS_Track* Track = nullptr;

private:
    void SetArea()
    {
        const QSize size = view.Area.Size;
        const QRect video = view.Area.Video;
        Ass().set_frame_size(renderer, 0, 0); // only a new size makes it forget where lines that show were put
        Ass().set_frame_size(renderer, size.width(), size.height());
        // An unset QSize is -1 by -1; it becomes 0 by 0, which means unknown to the library.
        Ass().set_storage_size(renderer, std::max(0, view.StoredSize.width()), std::max(0, view.StoredSize.height()));
        // bottom() and right() name the last pixel inside, hence the -1: in a height of 1080, a
        // video in rows 140 to 939 leaves 1080 - 1 - 939 = 140 below.
        Ass().set_margins(
            renderer, video.top(), size.height() - 1 - video.bottom(), video.left(), size.width() - 1 - video.right());
        Ass().set_use_margins(renderer, view.UsesBars);
    }

    void ApplyExternalStyle()
    {
        constexpr int everything = ASS_OVERRIDE_BIT_STYLE | ASS_OVERRIDE_BIT_ALIGNMENT | ASS_OVERRIDE_BIT_MARGINS;
        const int taken = view.TakesPlaceAlone ? int(ASS_OVERRIDE_BIT_ALIGNMENT) : everything;
        // Without a look this also ends an override that an earlier view had switched on.
        Ass().set_selective_style_override_enabled(renderer, view.Look ? taken : ASS_OVERRIDE_DEFAULT);
        if (!view.Look)
            return;
        const TCaptionLook& look = *view.Look;
        // Laid out with no lines, just to learn the font size for a video of this size.
        const int points = LayoutCaptionLines({}, look, view.Area.Video.size()).FontSize;
        const QFont font = CaptionFont(look.FontName, points, look.Bold);
        // The style points into these two arrays, so they must live until it is handed over.
        QByteArray name = "Default", face = font.families().first().toUtf8();
        // In a video 1080 high, 54 pixels become 14.4. The height can't be zero, as the caller
        // returns early for an empty video.
        const double unit = 288.0 / view.Area.Video.height(); // an overriding style counts in a frame of this height
        const auto color = [](uint32_t rgb, int transparency) { return SwapRB(rgb, 0) << 8 | uint32_t(transparency); };
        constexpr int rows[] = { VALIGN_TOP, VALIGN_CENTER, VALIGN_SUB };

        ASS_Style style {};
        style.Name = name.data();
        style.FontName = face.data();
        // The library takes a font size as ascent plus descent, so the height is passed rather
        // than the points.
        style.FontSize = QFontMetricsF(font).height() * unit;
        style.PrimaryColour = style.SecondaryColour = color(look.PrimColor, look.PrimTrans);
        style.OutlineColour = color(look.OutlineColor, look.OutlineTrans);
        style.BackColour = color(look.ShadowColor, look.ShadowTrans);
        style.Bold = look.Bold;
        style.Italic = look.Italic;
        style.Underline = look.Underline;
        style.ScaleX = look.ScaleX / 100.0;
        style.ScaleY = look.ScaleY / 100.0;
        style.Spacing = look.ChWidth * unit;
        style.BorderStyle = 1;
        style.Outline = look.Outline ? look.OutlineDepth / 4.0 * unit : 0;
        style.Shadow = look.Shadow ? look.ShadowDepth / 2.0 * unit : 0;
        // Position 2 with Align 1 gives bottom center. Position is clamped, but Align must be 0 to
        // 2.
        style.Alignment = rows[std::clamp(look.Position, 0, 2)] | (HALIGN_LEFT + look.Align);
        // Counted in 64 bits so that the product can't overflow; a width of 384 at 5 percent gives
        // 19.
        style.MarginL = style.MarginR = int(int64_t(Track->PlayResX) * look.LRPercent / 100); // these in the script's
        style.MarginV = int(int64_t(Track->PlayResY) * look.Percent / 100);
        Ass().set_selective_style_override(renderer, &style);
    }

    ASS_Renderer* renderer = nullptr;
    TScriptView view;
    std::vector<TGroup> groups; // of the last frame
};

TStyledScript::TStyledScript()
    : renderer(std::make_unique<TRenderer>())
{
}

// Defined here because the unique_ptr needs the complete TRenderer to delete it.
TStyledScript::~TStyledScript() = default;

std::shared_ptr<TStyledScript> TStyledScript::OpenSubtitleByFile(const QString& text, std::vector<TCaptionLine>& lines)
{
    // Must come before the script is made, since the constructor of TRenderer already calls the
    // library.
    if (!Ass().IsComplete)
        return nullptr;
    std::shared_ptr<TStyledScript> script(new TStyledScript);
    TRenderer& made = *script->renderer;
    QByteArray bytes = text.toUtf8();
    made.Track = Ass().read_memory(made.Library, bytes.data(), size_t(bytes.size()), nullptr);
    // The script frees what was made when it goes out of scope, and the caller's lines stay
    // untouched.
    if (!made.Track || made.Events().empty())
        return nullptr;
    for (const ASS_Event& event : made.Events())
        lines.push_back(PlainLine(QString::fromUtf8(event.Text), event.Start, event.Duration));
    return script;
}

std::shared_ptr<TStyledScript> TStyledScript::OpenSubtitleByMem(const QString& header)
{
    if (!Ass().IsComplete)
        return nullptr;
    std::shared_ptr<TStyledScript> script(new TStyledScript);
    TRenderer& made = *script->renderer;
    if (!(made.Track = Ass().new_track(made.Library)))
        return nullptr;
    QByteArray bytes = header.toUtf8();
    Ass().process_codec_private(made.Track, bytes.data(), int(bytes.size()));
    Ass().set_check_readorder(made.Track, false); // no event comes twice, and some files number all alike
    return script;
}

// Changes run in the order they were queued, so a shift moves the events added before it and not
// those added after.
void TStyledScript::Later(std::function<void(TRenderer&)> change)
{
    std::lock_guard hold(changeLock);
    changes.push_back(std::move(change));
}

TCaptionLine TStyledScript::AddSubtitle(const QString& event, int start, int stop)
{
    // Text is the ninth field and may hold commas: "3,0,Default,,0,0,0,,Hello, you" gives "Hello,
    // you".
    constexpr int fieldsBeforeText = 8;
    // A stop before the start, such as -1, gives ten seconds; equal times give a duration of 0.
    const int64_t duration = start > stop ? 10'000 : int64_t(stop) - start;
    Later([bytes = event.toUtf8(), start, duration](TRenderer& to) mutable {
        Ass().process_chunk(to.Track, bytes.data(), int(bytes.size()), start, duration);
    });
    return PlainLine(event.section(u',', fieldsBeforeText), start, duration);
}

void TStyledScript::AddFonts(const std::vector<AttachedFont>& fonts)
{
    // The fonts are copied, as the caller's may be gone when this runs.
    Later([fonts](TRenderer& to) {
        for (const auto& [name, bytes] : fonts)
            Ass().add_font(to.Library, name.constData(), bytes.constData(), int(bytes.size()));
    });
}

void TStyledScript::ScaleTimes(double factor)
{
    Later([factor](TRenderer& to) {
        for (ASS_Event& event : to.Events()) {
            event.Start = ScaledTime(event.Start, factor);
            event.Duration = ScaledTime(event.Duration, factor);
        }
    });
}

void TStyledScript::ShiftTimes(int64_t ms)
{
    Later([ms](TRenderer& to) {
        // The start stops at 0 and the duration stays: an event at 2000 shifted by -5000 starts at
        // 0 with its full length.
        for (ASS_Event& event : to.Events())
            event.Start = std::max<long long>(0, event.Start + ms);
    });
}

TCaptionPicture TStyledScript::Render(int64_t ms, const TScriptView& view)
{
    // Taken before the queue is emptied; otherwise two threads could apply their batches in the
    // wrong order.
    std::lock_guard hold(drawLock);
    std::unique_lock holdChanges(changeLock);
    const auto due = std::exchange(changes, {});
    // Released before the changes run, so that threads adding events don't wait for them or for
    // the drawing.
    holdChanges.unlock();
    for (const auto& change : due)
        change(*renderer);
    // Changes have been made even if there is nothing to draw on, so the queue doesn't pile up.
    return view.Area.Video.isEmpty() || view.Area.Size.isEmpty() ? TCaptionPicture() : renderer->Render(ms, view);
}

#else // the library was missing when the player was built

#include "subtitles/SubtitleTrack.h"

// Empty but complete, as the unique_ptr in the header requires.
class TStyledScript::TRenderer { };

TStyledScript::TStyledScript() = default;
TStyledScript::~TStyledScript() = default;
std::shared_ptr<TStyledScript> TStyledScript::OpenSubtitleByFile(const QString&, std::vector<TCaptionLine>&)
{
    return {};
}
std::shared_ptr<TStyledScript> TStyledScript::OpenSubtitleByMem(const QString&) { return {}; }
// Not reached, because both ways to open a script return null; these bodies only let callers link.
TCaptionLine TStyledScript::AddSubtitle(const QString&, int, int) { return {}; }
void TStyledScript::AddFonts(const std::vector<AttachedFont>&) { }
void TStyledScript::ScaleTimes(double) { }
void TStyledScript::ShiftTimes(int64_t) { }
TCaptionPicture TStyledScript::Render(int64_t, const TScriptView&) { return {}; }

#endif
