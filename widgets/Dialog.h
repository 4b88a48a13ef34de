// The base of dialogs. Their controls are made in a few lines, each with a name by which language files find it:
//
//     TDialog* dialog = new TDialog("SkipForm", "건너뛰기", window);
//     dialog->Check("FromStart", "시작 부분을 건너뜁니다", options.SkipsStart);
//     dialog->Buttons({ { "OkButton", "확인", TDialog::Accept }, { "CancelButton", "취소", TDialog::Cancel } });
//     dialog->Show();
//
// A dialog is shown, never waited for, and frees itself when it closes.
#pragma once

#include "core/settings/Option.h"

#include <QDialog>
#include <QGroupBox>
#include <QPointer>

#include <optional>

class QAbstractButton;
class QBoxLayout;
class QCheckBox;
class QComboBox;
class QGridLayout;
class QLabel;
class QLineEdit;
class QPushButton;
class QSpinBox;
class QVBoxLayout;

class TDialog : public QDialog {
public:
    TDialog(const char* name, const QString& caption, QWidget* owner);

    // Rows, from top to bottom.
    QLabel& Label(const char* name, const QString& text);
    QCheckBox& Check(const char* name, const QString& text, TOption<bool>& option); // stored when it is accepted
    QCheckBox& Check(const char* name, const QString& text, bool isOn);

    // Fields have their labels in one column. Language files know the label and the unit of a
    // field "Width" as "WidthLabel" and "WidthUnit".
    QLineEdit& Edit(const char* name, const QString& label, const QString& text);
    QSpinBox& Number(const char* name, const QString& label, int value, int least, int most, const QString& unit);
    QComboBox& Choice(const char* name, const QString& label, const QStringList& items, int chosen);
    QSpinBox& Slider(const char* name, const QString& label, int value, int least, int most, const QString& unit = {});
    QBoxLayout& AddField(
        const char* name, const QString& label, QWidget& control, const QString& unit = {}); // its line
    void EnableField(QWidget& control, bool isOn);
    void HangOn(QAbstractButton& button, QWidget& control); // its row is grey while the button is off

    enum TRole { Accept, Cancel, Stay };
    struct TButton {
        const char* Name;
        QString Text;
        TRole Role;
        std::function<void()> Click = {}; // before the dialog closes
    };
    void Buttons(const std::vector<TButton>& buttons); // the first is the default; Esc does what closing does
    QPushButton& Button(const char* name) const;

    void Show();                            // its owner takes no input meanwhile
    void ShowBeside(bool takesKeys = true); // a tool window: the player goes on taking keys and clicks

    QVBoxLayout& Rows() { return *rows; }

protected:
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void GoBack();

    QVBoxLayout* rows;
    QGridLayout* fields = nullptr; // the latest
    QPointer<QWidget> cameFrom;    // who had the keys when it was shown beside the player
};

// The window of this kind that stands open for an owner, or null.
template <class Form> Form* OpenForm(const QWidget& owner)
{
    for (QObject* child : owner.children()) {
        if (auto* form = dynamic_cast<Form*>(child); form && !form->isHidden())
            return form;
    }
    return nullptr;
}

// Asks for one line of text. `then` hears nothing of a question that was cancelled. Who types at once replaces the
// value, or so many of its first characters.
void InputQueryWide(QWidget* owner, const QString& caption, const QString& prompt, const QString& value,
    std::function<void(const QString&)> then, std::optional<qsizetype> marked = {});

// Items of which one is chosen.
class TRadioGroup : public QGroupBox {
public:
    TRadioGroup(const QString& caption, const QStringList& items, QWidget* parent = nullptr);

    void SetItems(const QStringList& items);
    int ItemIndex() const; // -1: none
    void SetItemIndex(int index);
};
