// An effect: rings that leave the middle as loudly as the music plays, in a colour that a person likes.
#include "vantorel/filters.h"

#include <QColorDialog>
#include <QPainter>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <deque>

VTL_FILTER_MODULE

namespace {

constexpr Guid classOfRings = "{2F7A1C64-93B5-4C0E-8E21-5D4B6A90F3C7}"_guid;

// It stays open while pictures are drawn, on another thread.
std::atomic<QRgb> colour = qRgb(255, 160, 40);

class TRings : public Filter, public IWMPEffects {
public:
    Guid ClassId() const override { return classOfRings; }
    std::vector<Pin*> Pins() override { return {}; }

    Result Render(const TimedLevel& levels, TPixels& target, const QRect& place) override
    {
        constexpr size_t most = 40;
        int loudest = 0;
        for (const uint8_t level : levels.Waveform[0])
            loudest = std::max(loudest, std::abs(level - 127));
        rings.push_front(loudest);
        if (rings.size() > most)
            rings.pop_back();

        QImage canvas(reinterpret_cast<uchar*>(target.Bits()), target.Width(), target.Height(), QImage::Format_RGB32);
        QPainter painter(&canvas);
        painter.fillRect(place, Qt::black);
        painter.setRenderHint(QPainter::Antialiasing);
        const double step = std::hypot(place.width(), place.height()) / 2 / most;
        for (size_t i = 0; i < rings.size(); i++) {
            painter.setPen(QPen(QColor(colour).darker(int(100 + 10 * i)), step * rings[i] / 127 + 0.1));
            painter.drawEllipse(QRectF(place).center(), step * double(i + 1), step * double(i + 1));
        }
        return S_OK;
    }

    Result MediaInfo(int, int, const QString&) override { return S_OK; }
    Result GetCapabilities(uint32_t& capabilities) override { return capabilities = HasPropertyPage, S_OK; }
    Result GetTitle(QString& title) override { return title = "Rings", S_OK; }
    Result GetPresetTitle(int, QString& title) override { return title = "Rings", S_OK; }
    Result GetPresetCount(int& count) override { return count = 1, S_OK; }
    Result SetCurrentPreset(int) override { return S_OK; }
    Result GetCurrentPreset(int& preset) override { return preset = 0, S_OK; }

    Result DisplayPropertyPage(QWidget* owner) override
    {
        auto* dialog = new QColorDialog(QColor(colour), owner);
        dialog->setAttribute(Qt::WA_DeleteOnClose);
        QObject::connect(dialog, &QColorDialog::currentColorChanged, [](const QColor& now) { colour = now.rgb(); });
        dialog->show();
        return S_OK;
    }

private:
    std::deque<int> rings; // how loud it was, the latest first
};

} // namespace

Result DllRegisterServer(FilterTable& table)
{
    RegisteredFilter effect;
    effect.classId = classOfRings;
    effect.category = CLSID_VisualEffectCategory;
    effect.name = QStringLiteral("Rings");
    effect.create = [] { return std::make_shared<TRings>(); };
    table.Register(std::move(effect));
    return S_OK;
}
