// A filter that inverts the picture, as strongly as a person likes.
#include "vantorel/filters.h"

#include <QFormLayout>
#include <QSettings>
#include <QSlider>

#include <algorithm>
#include <array>
#include <atomic>

VTL_FILTER_MODULE

namespace {

constexpr Guid classOfInverter = "{5B0C9F3E-2A47-4E61-9C0D-7F1E83B4A6D2}"_guid;

// Pictures with eight bits for each value, whatever their layout.
constexpr Guid layouts[] = { MEDIASUBTYPE_IYUV, MEDIASUBTYPE_I420, MEDIASUBTYPE_YV12, MEDIASUBTYPE_NV12,
    MEDIASUBTYPE_YUY2 };

// In percent. All filters of the module share it, and it is kept.
class TStrength {
public:
    operator int() const { return strength; }
    void Set(int wanted)
    {
        strength = wanted;
        QSettings("vantorel-examples", "invert").setValue("strength", wanted);
    }

private:
    std::atomic<int> strength = QSettings("vantorel-examples", "invert").value("strength", 100).toInt();
};

TStrength& Strength()
{
    static TStrength strength;
    return strength;
}

class TInverterPage : public TPropertyPage {
public:
    TInverterPage()
        : slider(new QSlider(Qt::Horizontal))
    {
        slider->setObjectName("Strength");
        slider->setRange(0, 100);
        slider->setValue(Strength());
        (new QFormLayout(this))->addRow("Strength", slider);
        connect(slider, &QSlider::valueChanged, this, [this] { OnStatusChange(); });
    }
    QString Title() const override { return "Invert"; }
    void Apply() override { Strength().Set(slider->value()); }

private:
    QSlider* slider;
};

class TInverter : public TransformFilter, public ISpecifyPropertyPages {
public:
    Guid ClassId() const override { return classOfInverter; }

    std::vector<std::unique_ptr<TPropertyPage>> GetPages() override
    {
        std::vector<std::unique_ptr<TPropertyPage>> pages;
        pages.push_back(std::make_unique<TInverterPage>());
        return pages;
    }

protected:
    bool AcceptsInput(const MediaType& type) const override
    {
        return type.major == MEDIATYPE_Video && std::ranges::count(layouts, type.subtype);
    }
    std::vector<MediaType> OutputTypes() const override { return { Input().Type() }; }

    // In place: the sample goes on with everything that it says of itself.
    Result Receive(SampleRef picture) override
    {
        const int part = Strength();
        std::array<uint8_t, 256> inverted;
        for (int value = 0; value < 256; value++)
            inverted[size_t(value)] = uint8_t((value * (100 - part) + (255 - value) * part + 50) / 100);
        for (std::byte& value : picture->Data())
            value = std::byte(inverted[size_t(value)]);
        return Output().Deliver(std::move(picture));
    }
};

} // namespace

Result DllRegisterServer(FilterTable& table)
{
    RegisteredFilter filter;
    filter.classId = classOfInverter;
    filter.name = QStringLiteral("Invert the picture");
    filter.merit = MERIT_NORMAL;
    RegisteredFilter::PinTypes pictures;
    for (const Guid& layout : layouts)
        pictures.types.push_back({ MEDIATYPE_Video, layout });
    filter.pins = { pictures, { true, pictures.types } };
    filter.create = [] { return std::make_shared<TInverter>(); };
    table.Register(std::move(filter));
    return S_OK;
}

Result DllUnregisterServer(FilterTable& table)
{
    QSettings("vantorel-examples", "invert").clear();
    return table.Unregister(classOfInverter) ? S_OK : S_FALSE;
}
