// Pages on which an action is given a key by pressing it.
#pragma once

#include "commands/ShortCut.h"
#include "prefs/BaseConfigForm.h"

class QComboBox;
class QLabel;
class QLineEdit;
class QTreeWidget;
class QTreeWidgetItem;
class TIniFile;
class TMessage;
struct TMenuNode;

// All rows of the menu, each with its key.
class TKeyListForm : public TBaseConfigForm {
public:
    void Refresh() override;

protected:
    using TBaseConfigForm::TBaseConfigForm;
    void AddActions();

    using TKeys = std::vector<std::pair<QString, TShortCut>>; // by the names of rows; 0: it has none
    virtual TShortCut KeyOf(const TMenuNode& row) const = 0;
    virtual void StoreKeys(const TKeys& keys) = 0;
    virtual const TMessage* WhyNot(TShortCut) const { return nullptr; } // with the key's name in it

    const TMenuNode* Marked() const; // null: none is
    virtual void MarkChanged() { }
    QStringList CaptionsOf(const std::function<bool(const TMenuNode&)>& test) const;

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void AddItems(const TMenuNode& menu, QTreeWidgetItem& parent);
    void Listen(bool isOn);
    void Give(const TMenuNode& row, TShortCut key);

    std::vector<std::pair<QTreeWidgetItem*, const TMenuNode*>> items;
    QTreeWidget* tree;
    QPushButton* pressButton;
    QPushButton* clearButton;
    QLabel* prompt;
    bool isListening = false;
};

// The sets of keys in "VTLKey.ini", and of a remote control's buttons. While the page is shown, a button that is
// pressed there does nothing but write its name.
class TConfigKeyForm : public TKeyListForm {
public:
    TConfigKeyForm(TPlayer& player, TPageRows rows);

    void Refresh() override;
    void RestoreDefaults() override;
    QStringList OptionNames() const override { return { "CurrentKeyName" }; }

private:
    TShortCut KeyOf(const TMenuNode& row) const override;
    void StoreKeys(const TKeys& keys) override;
    const TMessage* WhyNot(TShortCut key) const override;
    void MarkChanged() override;
    void AddRemote();
    void GiveButton();
    void StoreButton(const QString& row, const QString& button);
    bool Edit(const std::function<void(TIniFile&, const QString& section)>& change);
    void MakeSet(const QString& name);
    void DeleteSet();

    QComboBox* sets;
    QPushButton* deleteButton;
    QLineEdit* Edit11;        // the button's name
    bool waitsForRow = false; // the button was pressed first
};

// Keys that work from any program's window.
class TConfigHotKeyForm : public TKeyListForm {
public:
    TConfigHotKeyForm(TPlayer& player, TPageRows rows);

    void RestoreDefaults() override;

private:
    TShortCut KeyOf(const TMenuNode& row) const override;
    void StoreKeys(const TKeys& keys) override;
    const TMessage* WhyNot(TShortCut key) const override;
};
