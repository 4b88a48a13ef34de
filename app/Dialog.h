// app/Dialog.h
// The base of dialogs. Their controls are made in a few lines, each with a name by which language files find it:
//
//     TDialog* dialog = new TDialog("SkipForm", "건너뛰기", window);
//     dialog->Check("FromStart", "시작 부분을 건너뜁니다", options.SkipsStart);
//     dialog->Buttons({ { "OkButton", "확인", TDialog::Accept }, { "CancelButton", "취소", TDialog::Cancel } });
//     dialog->Show();
//
// A dialog is shown, never waited for, and frees itself when it closes.
#pragma once

#include "core/Option.h"

#include <QDialog>
#include <QGroupBox>

class QCheckBox;
class QHBoxLayout;
class QLabel;
class QPushButton;
class QVBoxLayout;

class TDialog : public QDialog {
public:
    TDialog(const char* name, const QString& caption, QWidget* owner);

    // Rows, from top to bottom.
    QLabel& Label(const char* name, const QString& text);
    QCheckBox& Check(const char* name, const QString& text, TOption<bool>& option); // stored when it is accepted
    enum TRole { Accept, Cancel, Stay };
    struct TButton {
        const char* Name;
        QString Text;
        TRole Role;
        std::function<void()> Click = {}; // before the dialog closes
    };
    void Buttons(const std::vector<TButton>& buttons); // the first is the default; Esc does what closing does

    void Show();

    QVBoxLayout& Rows() { return *rows; }

private:
    QVBoxLayout* rows;
};

// Items of which one is chosen.
class TRadioGroup : public QGroupBox {
public:
    TRadioGroup(const QString& caption, const QStringList& items, QWidget* parent = nullptr);

    void SetItems(const QStringList& items);
    int ItemIndex() const; // -1: none
    void SetItemIndex(int index);
};
