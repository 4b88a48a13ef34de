#include "forms/television/TelevisionDeviceForm.h"

#include "capture/television/Connectors.h"
#include "engine/Player.h"
#include "engine/builder/CodecCategories.h"
#include "engine/builder/UserFilters.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QPushButton>

namespace {

constexpr TMessage wdmDeviceNotUseMsg { "WDMDeviceNotUseMsg", "장치를 사용하지 않음" };
constexpr TMessage looking { "WDMLookingMsg", "장치를 찾는 중입니다..." };
constexpr TMessage asItIs { "WDMStandardAsItIs", "장치가 정한 대로" };
constexpr TMessage asForFilms { "WDMDecoderAsForFilms", "다른 영상과 같게" };
constexpr int networkCount = 4;
constexpr int codesPerTuner = 1000;
constexpr int countries[] = { 1, 49 }; // one that stands for each plan of channels

// An item that is gone by now leaves the first.
void Choose(QComboBox& list, const QVariant& data) { list.setCurrentIndex(std::max(list.findData(data), 0)); }

} // namespace

struct TTelevisionDeviceForm::TFound {
    const std::vector<TCaptureDevice> Cameras = VideoDevices(), Sounds = SoundSources();
    const std::vector<TDigitalTuner> Tuners = DigitalTuners();
    std::vector<QString> Spaces[networkCount];

    TFound()
    {
        for (int network = 0; network < networkCount; network++)
            Spaces[network] = TuningSpaces(TDigitalTuner::TNetwork(network));
    }
};

TTelevisionDeviceForm::TTelevisionDeviceForm(TPlayer& player, std::function<void()> then)
    : TDialog("WDMSetForm", "TV와 캡처 장치", player.Window)
    , player(player)
    , choice(player.Options<TDeviceChoice>())
    , device(AddList("Device", "장치"))
    , sound(AddList("Sound", "소리"))
    , input(AddList("Input", "입력"))
    , standard(AddList("Standard", "방송 방식"))
    , plan(AddList("Country", "채널 배치"))
    , space(AddList("Space", "주파수 표"))
    , videoDecoder(AddDecoders("VideoDecoder", "영상 디코더", Mpeg2Video, choice.VideoDecoder))
    , audioDecoder(AddDecoders("AudioDecoder", "소리 디코더", Mpeg2Audio, choice.AudioDecoder))
{
    device->setPlaceholderText(looking);
    plan->setProperty("IsData", false);
    plan->addItems({ "북아메리카와 한국", "서유럽" });
    plan->setCurrentIndex(choice.Country == countries[1]);
    Check("FullScreen", "전체 화면으로 봄", choice.FullScreen);
    Buttons({
        { "OkButton", "확인", Accept, [this] { Store(); } },
        { "BrowseButton", "주파수 파일...", Stay, [this] { Browse(); } },
        { "CancelButton", "취소", Cancel },
    });
    DeviceChosen();
    connect(device, &QComboBox::currentIndexChanged, this, &TTelevisionDeviceForm::DeviceChosen);
    connect(sound, &QComboBox::currentIndexChanged, this, &TTelevisionDeviceForm::EnableRows);
    connect(this, &QDialog::accepted, this, std::move(then));

    using TDevices = std::shared_ptr<const TFound>;
    RunInBackground(
        this, []() -> TDevices { return std::make_shared<TFound>(); },
        [this](const TDevices& devices) { Fill(devices); });
}

QComboBox* TTelevisionDeviceForm::AddList(const char* name, const QString& label)
{
    constexpr int width = 32; // letters
    QComboBox& list = Choice(name, label, {}, -1);
    list.setProperty("IsData", true);
    list.setMinimumContentsLength(width);
    return &list;
}

// Those that the person has listed for this kind of stream.
QComboBox* TTelevisionDeviceForm::AddDecoders(const char* name, const QString& label, int category, int chosen)
{
    QStringList names { asForFilms };
    for (const TUserFilter& codec : ReadUserFilters(ExtCodecList(*player.Settings))) {
        if (codec.Merit & 1 << category)
            names += codec.name;
    }
    if (names.size() < 2)
        return nullptr;
    QComboBox* const list = AddList(name, label);
    list->addItems(names);
    list->setCurrentIndex(chosen < names.size() ? chosen : 0);
    return list;
}

// ---- what there is --------------------------------------------------------------------------------

void TTelevisionDeviceForm::Fill(std::shared_ptr<const TFound> devices)
{
    found = std::move(devices);
    sound->addItem(wdmDeviceNotUseMsg, QString());
    for (const TCaptureDevice& each : found->Sounds)
        sound->addItem(each.Name, each.Path);
    Choose(*sound, QString(choice.AudioDevice));

    const QSignalBlocker quiet(device);
    for (const TCaptureDevice& each : found->Cameras)
        device->addItem(each.Name, each.Path);
    constexpr const char* networks[] = { "ATSC", "DVB-C", "DVB-S", "DVB-T" };
    for (size_t tuner = 0; tuner < found->Tuners.size(); tuner++) {
        for (const TDigitalTuner::TNetwork network : found->Tuners[tuner].Networks)
            device->addItem(
                found->Tuners[tuner].Name + " (" + networks[network] + ')', int(tuner) * codesPerTuner + int(network));
    }
    device->addItem(device->count() > 0 ? wdmDeviceNotUseMsg : noWatchedDevice, QString());
    Choose(*device, choice.IsDigital ? QVariant(int(choice.DeviceCode)) : QVariant(QString(choice.VideoDevice)));
    if (!choice.IsDigital && QString(choice.VideoDevice).isEmpty() && QString(choice.AudioDevice).isEmpty())
        device->setCurrentIndex(0); // nobody has chosen yet
    DeviceChosen();
    device->setFocus(); // it was grey until now
}

const TCaptureDevice* TTelevisionDeviceForm::Camera() const
{
    const size_t row = size_t(device->currentIndex());
    return found && row < found->Cameras.size() ? &found->Cameras[row] : nullptr;
}

int TTelevisionDeviceForm::DeviceCode() const
{
    const QVariant data = device->currentData();
    return data.typeId() == QMetaType::Int ? data.toInt() : -1;
}

void TTelevisionDeviceForm::DeviceChosen()
{
    const TCaptureDevice* camera = Camera();
    input->clear();
    standard->clear();
    space->clear();
    if (camera) {
        for (const int kind : camera->Inputs)
            input->addItem(PhysicalConnectorName(kind));
        input->setCurrentIndex(choice.VideoInput < input->count() ? int(choice.VideoInput) : 0);
        standard->addItem(asItIs, -1);
        for (int bit = 0; bit < int(AnalogStandardNames().size()); bit++) {
            if (camera->Standards & 1 << bit)
                standard->addItem(AnalogStandardNames()[size_t(bit)], bit);
        }
        Choose(*standard, int(choice.TVFormat));
    }
    if (const int code = DeviceCode(); code >= 0) {
        for (const QString& table : found->Spaces[code % codesPerTuner])
            space->addItem(NameInFolder(table), table);
        const QString stored = choice.TuningSpace;
        if (choice.DeviceCode == code && !stored.isEmpty() && space->findData(stored) < 0)
            space->addItem(NameInFolder(stored), stored); // a file of the person's own
        Choose(*space, stored);
    }
    EnableRows();
}

void TTelevisionDeviceForm::EnableRows()
{
    const bool isDigital = DeviceCode() >= 0;
    EnableField(*device, found != nullptr);
    EnableField(*sound, found && !isDigital);
    EnableField(*input, input->count() > 1);
    EnableField(*standard, standard->count() > 1);
    EnableField(*plan, Camera() && Camera()->HasTuner);
    EnableField(*space, isDigital);
    Button("BrowseButton").setEnabled(isDigital);
    Button("OkButton")
        .setEnabled(isDigital ? space->count() > 0 : Camera() || !sound->currentData().toString().isEmpty());
}

void TTelevisionDeviceForm::Browse()
{
    AskForFiles(this, { .Start = space->currentData().toString() }, [this](const QStringList& names) {
        if (space->findData(names.front()) < 0)
            space->addItem(NameInFolder(names.front()), names.front());
        Choose(*space, names.front());
        EnableRows();
    });
}

// What a device lacks stays as it was chosen for another.
void TTelevisionDeviceForm::Store()
{
    const int code = DeviceCode();
    choice.IsDigital.Set(code >= 0);
    if (videoDecoder)
        choice.VideoDecoder.Set(videoDecoder->currentIndex());
    if (audioDecoder)
        choice.AudioDecoder.Set(audioDecoder->currentIndex());
    if (code >= 0) {
        choice.DeviceCode.Set(code);
        choice.TuningSpace.Set(space->currentData().toString());
        return;
    }
    choice.VideoDevice.Set(device->currentData().toString());
    choice.AudioDevice.Set(sound->currentData().toString());
    if (input->count() > 0)
        choice.VideoInput.Set(input->currentIndex());
    if (standard->count() > 0)
        choice.TVFormat.Set(standard->currentData().toInt());
    if (plan->isEnabled())
        choice.Country.Set(countries[plan->currentIndex()]);
}
