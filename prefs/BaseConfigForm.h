// A page of the preferences: rows of a table, and whatever a page with a behaviour of its own puts between them.
// A change acts at once and is stored. Showing a page stores nothing.
#pragma once

#include "prefs/PageRow.h"

#include <QWidget>

#include <memory>

class QBoxLayout;
class QGridLayout;
class QLabel;
class QPushButton;
class TOptionRow;
class TRowControl;

class TBaseConfigForm : public QWidget {
public:
    TBaseConfigForm(TPlayer& player, TPageRows rows = {});
    ~TBaseConfigForm() override;

    virtual void Refresh();                  // shows what the options are now
    virtual void RestoreDefaults();          // those of a fresh profile
    virtual QStringList OptionNames() const; // all that can be changed here
    void ListAgain();                        // the choices that no table has

    std::function<void()> Delayed; // a change was made that waits for the next opening

protected:
    // From top to bottom.
    void AddRows(TPageRows rows);
    void AddField(const char* name, const QString& label, QBoxLayout& line); // its label is `name` and "Label"
    void AddWide(QLayout& line, bool takesRoom = false);
    QPushButton& AddButton(QBoxLayout& line, const char* name, const QString& text, std::function<void()> click);

    // Several groups may declare one name. Empty: the row is grey.
    virtual std::vector<TOptionRow*> OptionsNamed(const QString& name) const;
    virtual bool IsInUse(const TPageRow& row) const; // else it is grey
    QVariant ValueOf(const QString& name) const;
    void Store(const QString& name, const QVariant& value);
    void StoreDefault(const QString& name);

    void showEvent(QShowEvent* event) override;

    TPlayer& player;

private:
    struct TShownRow {
        TPageRow Row;
        std::unique_ptr<TRowControl> Control;
        QWidget* Label = nullptr;
        QVariant Shown;
    };
    struct TNeed {
        QString (*Hindrance)(TPlayer&);
        QLabel* Label;
    };
    void ShowHindrances();
    QVariant MeaningOf(const QString& name) const;
    void AddWords(const TPageRow& row);
    QWidget& AddControl(const TPageRow& row, QWidget* label);
    void Change(size_t index, const QVariant& value);
    void TakeEffect(const TPageRow& row);

    QGridLayout* grid;
    QGridLayout* checks = nullptr; // those that stand in columns below the latest heading
    int checkColumns = 1;
    std::vector<TShownRow> shownRows;
    std::vector<TNeed> needs;
    bool isRefreshing = false;
};
