#include "forms/capture/RecordingForm.h"

#include "capture/CaptureFiles.h"
#include "capture/recording/Recorders.h"
#include "codecs/encoders/LibavcodecEncoder.h"
#include "core/AppPaths.h"
#include "core/texts/SharedTexts.h"
#include "core/texts/TimeTexts.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/Player.h"
#include "forms/capture/EncoderSettingsForm.h"
#include "forms/capture/TargetField.h"
#include "platform/text/FileName.h"
#include "platform/window/WindowManager.h"
#include "playlist/PlayList.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinPanel.h"
#include "skin/window/FreePlace.h"
#include "skin/window/SideWindow.h"
#include "widgets/MessageForm.h"
#include "widgets/StickyWindow.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QSpinBox>
#include <QStandardItemModel>
#include <QVBoxLayout>

namespace {

constexpr TMessage captureStartMsg { "CaptureStartMsg", "캡처 시작" };
constexpr TMessage captureStopMsg { "CaptureStopMsg", "캡처 중지" };
constexpr TMessage audioCaptureStopQueryMsg { "AudioCaptureStopQueryMsg",
    "소리를 녹음하고 있습니다. 녹음을 멈출까요?" };
constexpr TMessage videoCaptureStopQueryMsg { "VideoCaptureStopQueryMsg",
    "영상을 캡처하고 있습니다. 캡처를 멈출까요?" };
constexpr TMessage pictureCount { "CapturePictureCountMsg", "%d장" };
constexpr TMessage leftOutCount { "CaptureLeftOutMsg", "건너뛴 화면 %d장" };

constexpr int bitRates[] = { 32, 48, 64, 96, 128, 160, 192, 224, 256, 320 };
QStringList SoundCodecNames() { return { "WAV", "MP3", "Ogg Vorbis", "AAC", "AC-3" }; }

// A channel, or an entry of the list, which may be one of several songs in a file.
QString NameOfPart(const TPlayer& player)
{
    return player.Now.IsTelevision ? NameOfItem(player) : player.Opening->EntryName();
}

QString ProposedName(const TPlayer& player)
{
    const QString& name = player.Playback->HasRange() ? player.Opening->EntryName() : player.Now.FileName;
    const QString title = player.PlayList->GetTitleOfFile(name);
    const bool isJoined = !player.Now.Parts.empty(); // its title counts them
    const bool hasTitle = !title.isEmpty() && title != name && title != NameInFolder(name) && !isJoined;
    return hasTitle && !player.Now.IsTelevision ? SafeFileName(title) : NameOfItem(player);
}

// On the film it would hide what is recorded, and the button that lets it go on.
QRect PlaceBesideFilm(const TPlayer& player, const QRect& form)
{
    constexpr QMargins frame(2, 30, 2, 4); // isn't known before the window shows
    QList<QRect> others;
    for (const QWidget* other : QApplication::topLevelWidgets()) {
        if (other->isVisible() && dynamic_cast<const TSideWindow*>(other))
            others += FrameOf(*other);
    }
    const QWidget& stage = player.Skin->MainPanel();
    const QSize size = (form + frame).size();
    const QScreen& film = *player.Window->screen();
    QList<QRect> workAreas;
    for (const QScreen* monitor : QGuiApplication::screens()) {
        if (player.Window->isFullScreen() && !monitor->geometry().intersects(film.geometry()))
            workAreas += monitor->availableGeometry();
    }
    if (workAreas.isEmpty())
        workAreas += film.availableGeometry();
    const QPoint corner =
        FreePlace(size, FrameOf(*player.Window), { stage.mapToGlobal(QPoint()), stage.size() }, others, workAreas);
    return QRect(corner, size) - frame;
}

} // namespace

TRecordingForm::TRecordingForm(
    TPlayer& player, const char* name, const QString& caption, std::unique_ptr<TRecorder> ownRecorder)
    : TDialog(name, caption, player.Window)
    , TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TCaptureOptions>())
    , recorder(std::move(ownRecorder))
    , lastPart(NameOfPart(player))
{
    setAttribute(Qt::WA_DeleteOnClose, false);
    (new TStickyWindow(*this))->SetSlack(10);
}

TRecordingForm::~TRecordingForm() = default;

// ---- rows -----------------------------------------------------------------------------------------

void TRecordingForm::AddTarget(const QString& label, TOption<QString>& storedFolder)
{
    folder = &storedFolder;
    target = &AddTargetField(*this, "Target", label, [this] { Browse(); });
    connect(target, &QLineEdit::editingFinished, this, [this] { KeepFolder(); });
    choices << target << &Button("TargetButton");
    options.OnChange(this, [this](const TOptionRow& row) {
        if (&row == &options.CaptureFolder)
            ProposeTarget();
    });
}

QComboBox& TRecordingForm::StoredChoice(
    const char* name, const QString& label, const QStringList& items, TOption<int>& option)
{
    return StoredChoice(name, label, items, option, [&option](int index) { option.Set(index); });
}

QComboBox& TRecordingForm::StoredChoice(
    const char* name, const QString& label, const QStringList& items, int chosen, const std::function<void(int)>& store)
{
    QComboBox& choice = Choice(name, label, items, chosen);
    connect(&choice, &QComboBox::currentIndexChanged, this, [this, store](int index) {
        store(index);
        ChoiceChanged();
    });
    choices << &choice;
    return choice;
}

QComboBox& TRecordingForm::BitRateChoice(TOption<int>& option)
{
    auto* choice = new QComboBox(this);
    for (const int rate : bitRates)
        choice->addItem(QString::number(rate));
    choice->setCurrentIndex(int(std::ranges::lower_bound(bitRates, int(option)) - bitRates));
    connect(choice, &QComboBox::currentIndexChanged, this, [&option](int index) { option.Set(bitRates[index]); });
    AddField("BitRate", "비트레이트", *choice, "kbit/s");
    choices << choice;
    return *choice;
}

QSpinBox& TRecordingForm::Stored(QSpinBox& number, TOption<int>& option)
{
    connect(&number, &QSpinBox::valueChanged, this, [&option](int value) { option.Set(value); });
    choices << &number;
    return number;
}

QCheckBox& TRecordingForm::StoredCheck(const char* name, const QString& text, TOption<bool>& option)
{
    QCheckBox& box = Check(name, text, bool(option));
    connect(&box, &QCheckBox::toggled, this, [this, &option](bool isOn) {
        option.Set(isOn);
        ChoiceChanged();
    });
    choices << &box;
    return box;
}

void TRecordingForm::AddButtons(const char* startName, const TMessage& query)
{
    stopQuery = &query;
    Rows().addStretch();
    status = new QLabel(this);
    status->setProperty("IsData", true);
    AddField("Status", "진행", *status);
    Buttons(
        { { startName, {}, Stay, [this] { StartOrStop(); } }, { "CloseButton", "닫기", Stay, [this] { close(); } } });
    startButton = &Button(startName);
    ProposeTarget();
    EnableChoices();
    Refresh();
}

// ---- the target -----------------------------------------------------------------------------------

void TRecordingForm::ProposeTarget()
{
    if (IsRecording())
        return;
    proposedFor = NameOfPart(player);
    const QString stored = *folder;
    const QString place = stored.isEmpty() ? CaptureFolderOf(player) : StoredFolder(stored);
    target->setText(Extension().isEmpty() ? place : place + ProposedName(player) + Extension());
}

// Another channel has another name, and so has the next song of a CUE sheet.
void TRecordingForm::StatesChanged()
{
    const QString part = NameOfPart(player);
    const bool isOther = std::exchange(lastPart, part) != part;
    const bool isSong = player.Playback->HasRange() && !player.Now.IsOpening;
    if (isSong && isOther)
        SongBegins();
    if (proposedFor != part && (player.Now.IsTelevision || (isSong && !target->isModified()))) // what was typed stays
        ProposeTarget();
}

QString TRecordingForm::Target() const
{
    const QString name = TypedTarget(*target, player);
    if (name.isEmpty() || Extension().isEmpty())
        return name.isEmpty() || name.endsWith(u'/') ? name : name + '/';
    if (name.endsWith(u'/'))
        return {};
    return name.endsWith(Extension(), Qt::CaseInsensitive) ? name : name + Extension();
}

void TRecordingForm::KeepFolder()
{
    if (const QString place = FolderOfFile(Target()); !place.isEmpty())
        folder->Set(place == CaptureFolderOf(player) ? QString() : MakeAppRelativePath(place));
}

void TRecordingForm::Browse()
{
    const TFileQuestion question { Extension().isEmpty() ? TFileQuestion::Folder : TFileQuestion::NewFile, {},
        Extension().isEmpty() ? QString() : '*' + Extension() + "|*" + Extension(), Target(), false };
    AskForFiles(this, question, [this](const QStringList& names) {
        target->setText(names.front());
        target->setModified(WithExtension(NameInFolder(names.front()), u"") != ProposedName(player)); // as if typed
        KeepFolder();
    }); // a name that is taken gets a number
}

void TRecordingForm::ChoiceChanged()
{
    const bool isOwnName = target->isModified();
    if (!Extension().isEmpty())
        target->setText(WithExtension(target->text(), Extension()));
    target->setModified(isOwnName);
    EnableChoices();
}

// ---- recording ------------------------------------------------------------------------------------

bool TRecordingForm::IsRecording() const { return recorder->IsRecording(); }

void TRecordingForm::StartOrStop()
{
    if (IsRecording())
        return StopCapture();
    if (Target().isEmpty())
        return player.Host->ShowProblem(Texts::InvalidCaptureFile);
    KeepFolder();
    recorder->Start(Target());
    Refresh();
    if (IsRecording() && player.Now.IsPaused && isActiveWindow() && player.Window->isVisible())
        BringToFront(*player.Window); // Space lets the film go on there, and would end the recording here
}

void TRecordingForm::StopCapture()
{
    recorder->StopCapture();
    Refresh();
}

void TRecordingForm::reject()
{
    if (!IsRecording())
        return TDialog::reject();
    WideAsk(this, *stopQuery, [this] {
        StopCapture();
        close();
    });
}

void TRecordingForm::showEvent(QShowEvent* event)
{
    Refresh();
    if (!event->spontaneous()) {
        startButton->setFocus();
        if (!testAttribute(Qt::WA_Moved) && player.Window->isVisible()) { // else it stands where a person left it
            const bool hasSize = testAttribute(Qt::WA_Resized);
            setGeometry(PlaceBesideFilm(player, geometry()));
            setAttribute(Qt::WA_Resized, hasSize); // else it takes that of its content
        }
    }
    TDialog::showEvent(event);
}

void TRecordingForm::Heartbeat(bool)
{
    if (isVisible())
        Refresh();
}

void TRecordingForm::Refresh()
{
    startButton->setText(IsRecording() ? captureStopMsg : captureStartMsg);
    if (std::exchange(showsRecording, IsRecording()) != IsRecording()) {
        if (IsRecording())
            startButton->setFocus();
        for (QWidget* choice : choices)
            EnableField(*choice, !IsRecording());
        if (!IsRecording())
            EnableChoices();
    }

    const TRecordingProgress now = recorder->Progress();
    QStringList parts { Extension().isEmpty() ? pictureCount.With(qlonglong(now.Pictures))
                                              : FormatSecondsText(now.Length / second),
        MegabytesText(now.Bytes) };
    if (now.LeftOut > 0)
        parts += leftOutCount.With(qlonglong(now.LeftOut));
    status->setText(parts.join(" · "));
}

// ---- sound ----------------------------------------------------------------------------------------

TAudioCodecForm::TAudioCodecForm(TPlayer& player)
    : TRecordingForm(player, "AudioCodecForm", "오디오 캡처", std::make_unique<TSoundRecorder>(player))
    , encoders(LoadAudioEncoderPlugins(AudioEncoderFolder()))
{
    AddTarget("파일", options.SoundFolder);
    AddCodecs();
    bitRate = &BitRateChoice(options.SoundBitRate);
    StoredCheck("AfterProcessing", "소리 효과를 넣어 캡처", options.SoundAfterProcessing);
    StoredCheck("StartsWithItem", "재생을 시작할 때마다 자동으로 캡처", options.SoundStartsWithItem);
    AddButtons("Button3", audioCaptureStopQueryMsg);
}

// The player's own, and behind them those that others have written.
void TAudioCodecForm::AddCodecs()
{
    QStringList names = SoundCodecNames();
    const int own = int(names.size());
    for (const TEncoderData& encoder : encoders)
        names += encoder.Description;
    const int chosen = Encoder() ? own + int(Encoder() - encoders.data()) : int(options.SoundCodec);
    StoredChoice("Codec", "형식", names, chosen, [this, own](int index) {
        options.SoundEncoder.Set(index < own ? 0 : int(encoders.at(size_t(index - own)).Type));
        if (index < own)
            options.SoundCodec.Set(index);
    });
    if (std::ranges::none_of(encoders, &TEncoderData::HasSettings))
        return;
    settings = new QPushButton("설정...", this);
    settings->setAutoDefault(false);
    AddField("EncoderSettings", "인코더", *settings).addStretch();
    connect(settings, &QPushButton::clicked, this, [this] { (new TEncoderSettingsForm(this, *Encoder()))->Show(); });
}

const TEncoderData* TAudioCodecForm::Encoder() const
{
    return FindAudioEncoder(encoders, uint32_t(int(options.SoundEncoder)));
}

QString TAudioCodecForm::Extension() const
{
    if (const TEncoderData* encoder = Encoder())
        return encoder->Extension();
    constexpr const char* extensions[] = { ".wav", ".mp3", ".ogg", ".aac", ".ac3" };
    return extensions[options.SoundCodec];
}

void TAudioCodecForm::EnableChoices()
{
    EnableField(*bitRate, !Encoder() && options.SoundCodec != WavSound);
    if (settings)
        EnableField(*settings, Encoder() && Encoder()->HasSettings());
}

// The graph runs next, so nothing of the item is lost. One without sound is no reason to complain.
void TAudioCodecForm::ItemOpened()
{
    ProposeTarget();
    if (options.SoundStartsWithItem && !IsRecording() && player.Now.Sound.Channels > 0)
        StartOrStop();
}

void TAudioCodecForm::SongBegins()
{
    if (!options.SoundStartsWithItem)
        return;
    StopCapture(); // of the song before, if a person has left it
    ItemOpened();
}

// ---- clips ----------------------------------------------------------------------------------------

TClipCaptureForm::TClipCaptureForm(TPlayer& player)
    : TRecordingForm(player, "ClipCaptureForm", "동영상 파일로 캡처", std::make_unique<TClipRecorder>(player))
{
    AddTarget("파일", options.ClipFolder);
    container = &StoredChoice("Container", "파일 형식", { "Matroska", "AVI" }, options.ClipContainer);
    StoredChoice("Encoder", "영상 코덱", TLibavcodecEncoder::EncoderNames() << "인코딩하지 않음", options.ClipEncoder);
    quality = &Stored(Slider("Quality", "화질", options.ClipQuality, 0, 100), options.ClipQuality);
    soundCodec = &StoredChoice("Codec", "소리 코덱", SoundCodecNames() << "소리 없음", options.ClipSoundCodec);
    bitRate = &BitRateChoice(options.ClipBitRate);
    afterProcessing = &StoredCheck("AfterProcessing", "소리 효과를 넣어 캡처", options.ClipAfterProcessing);
    withSubtitles = &StoredCheck("WithSubtitles", "자막과 함께 캡처", options.ClipWithSubtitles);
    AddButtons("TntButton1", Texts::MovieCaptureStopQueryMsg);
}

QString TClipCaptureForm::Extension() const { return options.ClipContainer == AviClip ? ".avi" : ".mkv"; }

void TClipCaptureForm::EnableChoices()
{
    const bool isEncoded = options.ClipEncoder != NotEncoded;
    if (!isEncoded && options.ClipContainer != MatroskaClip)
        container->setCurrentIndex(MatroskaClip);
    EnableField(*container, isEncoded);
    withSubtitles->setEnabled(isEncoded);
    for (int codec = 0; codec < soundCodec->count(); codec++)
        static_cast<QStandardItemModel*>(soundCodec->model())
            ->item(codec)
            ->setEnabled(CanHold(options.ClipContainer, codec));
    if (!CanHold(options.ClipContainer, options.ClipSoundCodec))
        soundCodec->setCurrentIndex(Mp3Sound);
    const bool hasSound = options.ClipSoundCodec != NoSound;
    EnableField(*quality, TLibavcodecEncoder::HasQuality(options.ClipEncoder));
    EnableField(*bitRate, hasSound && options.ClipSoundCodec != WavSound);
    afterProcessing->setEnabled(hasSound);
}

// ---- series ---------------------------------------------------------------------------------------

TPictureSeriesForm::TPictureSeriesForm(TPlayer& player)
    : TRecordingForm(player, "PicGraberForm", "연속 화면 캡처", std::make_unique<TSeriesRecorder>(player))
{
    AddTarget("폴더", options.SeriesFolder);
    StoredChoice("Format", "형식", { "BMP", "JPEG", "PNG" }, options.SeriesFormat);
    StoredCheck("HasInterval", "모든 화면 대신 일정한 간격으로 캡처", options.SeriesHasInterval);
    interval = &Stored(Number("Interval", "간격", options.SeriesInterval, 1, 3'600'000, "ms"), options.SeriesInterval);
    StoredCheck("HasSize", "원본 크기 대신 지정한 크기로 저장", options.SeriesHasSize);
    ownWidth = &Stored(Number("Width", "가로", options.SeriesWidth, 16, 8192, "픽셀"), options.SeriesWidth);
    ownHeight = &Stored(Number("Height", "세로", options.SeriesHeight, 16, 8192, "픽셀"), options.SeriesHeight);
    StoredCheck("WithSubtitles", "자막과 함께 캡처", options.SeriesWithSubtitles);
    AddButtons("Button1", videoCaptureStopQueryMsg);
}

void TPictureSeriesForm::EnableChoices()
{
    EnableField(*interval, options.SeriesHasInterval);
    EnableField(*ownWidth, options.SeriesHasSize);
    EnableField(*ownHeight, options.SeriesHasSize);
}
