// A list of texts, each with a second text, a number and an object. It says when it changes, and sorts itself.
#pragma once

#include "platform/text/Compare.h"

#include <QObject>
#include <QString>
#include <QStringList>

#include <functional>
#include <vector>

class TTextList {
public:
    struct TItem {
        QString Text;
        QString Value;
        int Data = 0;
        QObject* Obj = nullptr; // never freed by the list
    };

    int GetCount() const { return int(items.size()); }
    QString Get(int index) const; // outside the list everything reads as empty
    QString GetValue(int index) const;
    int GetData(int index) const;
    QObject* GetObject(int index) const;
    void Put(int index, const QString& text); // outside the list nothing is written
    void PutValue(int index, const QString& value);
    void PutData(int index, int data); // says nothing
    void PutObject(int index, QObject* object);

    int Add(const QString& text);
    int AddWithData(const QString& text, int data); // says nothing
    void InsertWithData(int index, const QString& text, int data);
    void Delete(int index);
    void Clear();
    void SetCount(int count); // new places read as empty
    void Exchange(int first, int second);
    void Assign(const QStringList& texts);
    void Assign(const TTextList& source);                         // texts only
    void SetText(QStringView text);                               // items end at a carriage return
    void AddTexts(const QStringList& texts, bool unique = false); // unique: without those that IndexOfText finds

    int IndexOf(QStringView text) const;
    int IndexOfText(QStringView text) const; // ignores case
    int IndexOfValue(QStringView value) const;

    enum TSortMode { ByText, ByTextDown, ByValue, ByValueDown, ByFileName, ByFileNameDown, Shuffle };
    void Sort(TSortMode mode); // by CompareNatural; equal items keep their order
    void CustomSort(const std::function<int(const TItem&, const TItem&)>& compare);

    void BeginUpdate();
    void EndUpdate(); // the last one says that something may have changed
    std::function<void()> OnChange;

private:
    void SayChange();
    bool Has(int index) const { return index >= 0 && index < GetCount(); }

    std::vector<TItem> items;
    int updateCount = 0;
};
