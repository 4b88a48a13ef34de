// One setting, kept in memory. The member that holds it is also its row in a table of settings:
// loading, saving and the preference pages walk the rows.
//
//     struct TSubtitleOptions : TOptionGroup {
//         using TOptionGroup::TOptionGroup;
//         TOption<bool> Bold { *this, "CaptionBold", false };
//         TOption<int> LineNumber { *this, "CaptionLineNum", 45, 10, 100 };
//     };
//     auto& options = settings.Options().Get<TSubtitleOptions>();
//     options.Bold.Set(!options.Bold);
#pragma once

#include "core/settings/SettingsStore.h"

#include <QPointer>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <deque>
#include <type_traits>
#include <typeindex>

class TOptionGroup;

class TOptionRow {
public:
    TOptionRow(TOptionGroup& group, const QString& name); // the group's suffix is added
    virtual ~TOptionRow() = default;
    TOptionRow(const TOptionRow&) = delete;
    TOptionRow& operator=(const TOptionRow&) = delete;

    const QString Name;

    virtual void Take(const QVariant& stored) = 0; // for now only; what makes no sense leaves the standard
    virtual QVariant Value() const = 0;
    virtual QVariant Standard() const = 0;
    void Save(); // where the group was loaded from

    // What it is now holds through every later loading, until it is set.
    void Hold() { isHeld = true; }
    bool IsHeld() const { return isHeld; }

protected:
    void TellChange();

private:
    TOptionGroup& group;
    std::atomic<bool> isHeld = false;
};

// The rows that live under one key of the store. The same struct can be held several times, each
// with its own suffix: the subtitle options exist for every slot.
class TOptionGroup {
public:
    static constexpr auto Home = &TSettingsStore::OpenArea; // a group that all profiles share says OpenIdentity

    explicit TOptionGroup(const QString& suffix = {});
    virtual ~TOptionGroup() = default;
    TOptionGroup(const TOptionGroup&) = delete;
    TOptionGroup& operator=(const TOptionGroup&) = delete;

    void Load(const TSettingsKey& key); // the standards where nothing is stored; changes go there from now on
    const std::vector<TOptionRow*>& Rows() const { return rows; }

    // `tell` hears of each row that takes another value, on the thread of `listener`, for as long as that lives.
    void OnChange(QObject* listener, std::function<void(const TOptionRow&)> tell);
    // Goes up with every change: a streaming thread keeps its snapshot while this stays.
    unsigned Revision() const { return revision; }

private:
    friend class TOptionRow;

    const QString suffix;
    std::vector<TOptionRow*> rows;
    std::atomic<unsigned> revision = 0;

    struct TListener {
        QPointer<QObject> Object;
        std::function<void(const TOptionRow&)> Tell;
    };
    std::mutex lock; // guards what follows
    std::optional<TSettingsKey> key;
    std::vector<TListener> listeners;
};

// The one list of groups; the store owns it. On any thread.
class TOptionGroups {
public:
    explicit TOptionGroups(TSettingsStore& store)
        : store(store)
    {
    }

    // Made and loaded when it is first asked for. It lives as long as the store.
    template <class Group> Group& Get(const QString& suffix = {})
    {
        return static_cast<Group&>(Get(typeid(Group), suffix, Group::Home, [&] {
            if constexpr (std::is_constructible_v<Group, QString>)
                return std::make_unique<Group>(suffix);
            else
                return std::make_unique<Group>();
        }));
    }

    std::vector<TOptionGroup*> All();
    TOptionRow* Find(QStringView name); // blind to case; null: no group that was made has it
    void Reload();                      // after the store was changed, or another profile chosen

private:
    using THome = TSettingsKey (TSettingsStore::*)();
    struct TEntry {
        std::type_index Type;
        QString Suffix;
        THome Home;
        std::unique_ptr<TOptionGroup> Group;
    };
    TOptionGroup& Get(std::type_index type, const QString& suffix, THome home,
        const std::function<std::unique_ptr<TOptionGroup>()>& make);

    TSettingsStore& store;
    std::recursive_mutex lock;
    std::deque<TEntry> entries; // guarded by lock
};

// A number, a truth, an enumeration, a text or bytes.
template <class T> class TOption : public TOptionRow {
    static constexpr bool isSmall = std::is_arithmetic_v<T> || std::is_enum_v<T>;
    static_assert(!std::is_integral_v<T> || sizeof(T) <= sizeof(int), "the store keeps 32 bits");

public:
    TOption(TOptionGroup& group, const QString& name, T standard)
        : TOptionRow(group, name)
        , standard(standard)
        , value(standard)
    {
    }
    TOption(TOptionGroup& group, const QString& name, T standard, T least, T most)
        : TOption(group, name, standard)
    {
        range = { least, most };
    }

    operator T() const // on any thread
    {
        if constexpr (isSmall) {
            return value.load(std::memory_order_relaxed);
        } else {
            std::lock_guard hold(lock);
            return value;
        }
    }
    void Set(T newValue) // and store it
    {
        Use(newValue);
        Save();
    }
    void Use(T newValue) // for now only
    {
        if (Exchange(std::move(newValue)))
            TellChange();
    }

    void Take(const QVariant& stored) override { Use(FromStored(stored).value_or(standard)); }
    QVariant Value() const override { return ToStored(*this); }
    QVariant Standard() const override { return ToStored(standard); }

private:
    bool Exchange(T newValue) // false: it is that already
    {
        if constexpr (isSmall) {
            const T allowed = range ? std::clamp(newValue, range->first, range->second) : newValue;
            return value.exchange(allowed) != allowed;
        } else {
            std::lock_guard hold(lock);
            return std::exchange(value, newValue) != newValue;
        }
    }
    static QVariant ToStored(const T& value)
    {
        if constexpr (std::is_floating_point_v<T>)
            return double(value);
        else if constexpr (isSmall)
            return int(value);
        else
            return value;
    }
    static std::optional<T> FromStored(const QVariant& stored)
    {
        bool ok = stored.isValid();
        if constexpr (std::is_same_v<T, bool>) {
            const int number = stored.toInt(&ok);
            return ok ? std::optional(number != 0) : std::nullopt;
        } else if constexpr (std::is_floating_point_v<T>) {
            double number = 0;
            const QByteArray bytes = stored.toByteArray();
            if (stored.typeId() == QMetaType::QByteArray && bytes.size() == sizeof number)
                std::memcpy(&number, bytes.constData(), sizeof number);
            else
                number = stored.toDouble(&ok);
            return ok ? std::optional(T(number)) : std::nullopt;
        } else if constexpr (isSmall) {
            const int number = stored.toInt(&ok);
            return ok ? std::optional(T(number)) : std::nullopt;
        } else {
            return ok ? std::optional(stored.value<T>()) : std::nullopt;
        }
    }

    const T standard;
    std::optional<std::pair<T, T>> range;
    mutable std::mutex lock; // of a text
    std::conditional_t<isSmall, std::atomic<T>, T> value;
};

// Settings whose names differ by a number at the end: "InverseWheel1" to "InverseWheel7".
template <class T> class TOptionList {
public:
    TOptionList(TOptionGroup& group, const QString& name, int first, int last, T standard)
        : first(first)
    {
        for (int number = first; number <= last; number++)
            options.emplace_back(group, name + QString::number(number), standard);
    }
    TOption<T>& operator[](int number) { return options.at(size_t(number - first)); }
    const TOption<T>& operator[](int number) const { return options.at(size_t(number - first)); }

private:
    const int first;
    std::deque<TOption<T>> options;
};
