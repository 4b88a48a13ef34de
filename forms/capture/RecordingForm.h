// What the three recording windows share: a target, choices that are stored as they are made, a line that says how far
// it is, and one button for start and stop. They are kept when they are closed.
#pragma once

#include "codecs/encoders/EncoderPlugIns.h"
#include "core/texts/MessageTable.h"
#include "engine/Listeners.h"
#include "widgets/Dialog.h"

class TRecorder;
struct TCaptureOptions;
struct TPlayer;

class TRecordingForm : public TDialog, protected TPlayerListener {
public:
    ~TRecordingForm() override;

    bool IsRecording() const;
    void StartOrStop();
    void StopCapture();

    void reject() override; // while it records, it asks first

protected:
    TRecordingForm(TPlayer& player, const char* name, const QString& caption, std::unique_ptr<TRecorder> recorder);

    // Rows. The target comes first, and is a folder where there is no extension.
    void AddTarget(const QString& label, TOption<QString>& folder);
    QComboBox& StoredChoice(const char* name, const QString& label, const QStringList& items, TOption<int>& option);
    QComboBox& StoredChoice(const char* name, const QString& label, const QStringList& items, int chosen,
        const std::function<void(int)>& store);
    QComboBox& BitRateChoice(TOption<int>& option);
    QSpinBox& Stored(QSpinBox& number, TOption<int>& option);
    QCheckBox& StoredCheck(const char* name, const QString& text, TOption<bool>& option);
    void AddButtons(const char* startName, const TMessage& stopQuery);

    virtual QString Extension() const { return {}; } // ".wav"
    virtual void EnableChoices() { }                 // greys those that the others make pointless
    void ProposeTarget();                            // after the item's title

    void ItemOpened() override { ProposeTarget(); }
    virtual void SongBegins() { } // another one of the same file

    TPlayer& player;
    TCaptureOptions& options;
    const std::unique_ptr<TRecorder> recorder;

private:
    void showEvent(QShowEvent* event) override;
    void Heartbeat(bool isSlow) override;
    void LanguageChanged() override { Refresh(); }
    void StatesChanged() override;
    void Browse();
    QString Target() const; // empty: what was typed is no name
    void KeepFolder();
    void ChoiceChanged();
    void Refresh();

    QLineEdit* target = nullptr;
    QString proposedFor, lastPart; // NameOfPart: for which the target was proposed, and as it was last heard
    TOption<QString>* folder = nullptr;
    QLabel* status = nullptr;
    QPushButton* startButton = nullptr;
    const TMessage* stopQuery = nullptr;
    QList<QWidget*> choices; // grey while it records
    bool showsRecording = false;
};

class TAudioCodecForm : public TRecordingForm {
public:
    explicit TAudioCodecForm(TPlayer& player);

private:
    QString Extension() const override;
    void EnableChoices() override;
    void ItemOpened() override;
    void SongBegins() override;
    const TEncoderData* Encoder() const; // somebody else's; null: one of the player's own
    void AddCodecs();

    const TAudioEncoderArray encoders;
    QPushButton* settings = nullptr; // of such an encoder; null: none has any
    QComboBox* bitRate;
};

class TClipCaptureForm : public TRecordingForm {
public:
    explicit TClipCaptureForm(TPlayer& player);

private:
    QString Extension() const override;
    void EnableChoices() override;

    QComboBox* container;
    QSpinBox* quality;
    QComboBox *soundCodec, *bitRate;
    QCheckBox *afterProcessing, *withSubtitles;
};

class TPictureSeriesForm : public TRecordingForm {
public:
    explicit TPictureSeriesForm(TPlayer& player);

private:
    void EnableChoices() override;

    QSpinBox *interval, *ownWidth, *ownHeight;
};
