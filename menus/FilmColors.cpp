#include "menus/FilmColors.h"

#include "commands/Shortcuts.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "video/VideoOptions.h"
#include "video/presenters/PresenterOptions.h"
#include "video/transform/VideoFilterSettings.h"

namespace {

constexpr TMessage colorsBackMsg { "ColorsBackMsg", "%s\n%s: 원래대로" };

std::vector<TOptionRow*> ColorsOf(const TPlayer& player)
{
    auto& screen = player.Options<TOverlayColorOptions>();
    auto& filters = player.Options<TVideoFilterSettings>();
    std::vector<TOptionRow*> rows = screen.Rows();
    rows.insert(rows.end(),
        { &filters.PictureProperty, &filters.LumOffset, &filters.LumGain, &filters.Saturation, &filters.HUE,
            &filters.GammaCorrection, &filters.GammaCorrectionR, &filters.GammaCorrectionG, &filters.GammaCorrectionB,
            &filters.BrightnessAmp });
    return rows;
}

// Gives the colours the stored values back. False: they had them.
bool TakeKept(const TPlayer& player)
{
    const TSettingsKey area = player.Settings->OpenArea();
    bool hasChanged = false;
    for (TOptionRow* row : ColorsOf(player)) {
        const QVariant before = row->Value();
        if (!row->IsHeld())
            row->Take(area.ReadOptionValue(row->Name, row->Standard()));
        hasChanged |= row->Value() != before;
    }
    return hasChanged;
}

} // namespace

TFilmColors::TFilmColors(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    auto& options = player.Options<TVideoOptions>();
    options.OnChange(&listener, [&player, &options](const TOptionRow& row) {
        if (&row != &options.KeepKeyColors || !options.KeepKeyColors)
            return;
        for (TOptionRow* color : ColorsOf(player)) // also those that a person sees now
            color->Save();
    });
}

bool TFilmColors::AreKept(const TPlayer& player) { return player.Options<TVideoOptions>().KeepKeyColors; }

void TFilmColors::Reset(const TPlayer& player)
{
    if (TakeKept(player))
        return;
    for (TOptionRow* row : ColorsOf(player)) {
        row->Take(row->Standard());
        row->Save();
    }
}

void TFilmColors::Say(const TPlayer& player, const QString& text)
{
    const QString keys = player.Shortcuts->KeysOf(QString("N304"));
    player.Host->ShowMessage(keys.isEmpty() ? text : colorsBackMsg.With(text, keys));
}

void TFilmColors::ItemOpened()
{
    if (!player.Opening->WasReopened())
        TakeKept(player);
}

void TFilmColors::BecameIdle(bool) { TakeKept(player); }
