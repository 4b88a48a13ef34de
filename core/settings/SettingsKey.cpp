/*
 * Converts typed values to tagged entries and back, and carries out what one key of the tree is
 * asked for. A key object is just a pointer to the store and a path, so opening one reads nothing.
 * Typed access ends in ReadValue, ReadOptionValue or WriteValue, and these call the store's Read
 * and Write, which take its lock themselves. The remaining methods take the lock here, then use
 * the store's file directly or pass on a Change. The mutex isn't recursive, so code that holds it
 * mustn't call a method that locks.
 */
#include "core/settings/SettingsStore.h"

#include "platform/text/CodePage.h"

#include <bit>
#include <cstring>

namespace {

// Each tag has four characters, and ValueOf relies on that. Integer types other than int, such as
// qint64, end up in the default branch and are stored as text.
QString EntryOf(const QVariant& value)
{
    switch (value.typeId()) {
    case QMetaType::Bool:
    case QMetaType::Int:
        return "int:" + QString::number(value.toInt());
    case QMetaType::QByteArray:
        return "bin:" + HexFromBytes(value.toByteArray());
    case QMetaType::Double: {
        // The bytes are stored as they lie in memory, 1.0 as 00 00 00 00 00 00 F0 3F, so the
        // file's byte order is that of the machine.
        static_assert(std::endian::native == std::endian::little);
        const double number = value.toDouble();
        return "bin:" + HexFromBytes({ reinterpret_cast<const char*>(&number), sizeof number });
    }
    default:
        return "str:" + value.toString();
    }
}

// Bytes in place of a text are text in some code page.
QString TextOf(const QVariant& value)
{
    return value.typeId() == QMetaType::QByteArray ? TextFromBytes(value.toByteArray()) : value.toString();
}

QVariant ValueOf(const std::optional<QString>& entry)
{
    // An invalid QVariant stands for a missing value; it converts to 0 or an empty text.
    if (!entry)
        return {};
    const QString data = entry->mid(4);
    if (entry->startsWith(u"int:"))
        return data.toInt();
    if (entry->startsWith(u"bin:"))
        return BytesFromHex(data);
    return data;
}

} // namespace

// Dropping the last backslash lets an empty name mean the key itself: "\A" opened with "" gives
// "\A\" and then "\A". PathOf relies on this too.
TSettingsKey::TSettingsKey(TSettingsStore& store, const QString& path)
    : store(&store)
    , path(path.endsWith(u'\\') ? path.chopped(1) : path)
{
}

QString TSettingsKey::PathOf(const QString& name) const { return TSettingsKey(*store, path + '\\' + name).path; }

TSettingsKey TSettingsKey::Open(const QString& name) const { return TSettingsKey(*store, path + '\\' + name); }

bool TSettingsKey::ReadOptionBool(const QString& name, bool standard) const
{
    // The standard is passed as an int, so its entry is "int:1" or "int:0", just what WriteBool
    // stores, and the store can compare the two.
    return ReadOptionInteger(name, standard) != 0;
}

int TSettingsKey::ReadOptionInteger(const QString& name, int standard) const
{
    return ReadOptionValue(name, standard).toInt();
}

QString TSettingsKey::ReadOptionString(const QString& name, const QString& standard) const
{
    return TextOf(ReadOptionValue(name, standard));
}

int TSettingsKey::ReadInteger(const QString& name) const { return ReadValue(name).toInt(); }

QString TSettingsKey::ReadString(const QString& name) const { return TextOf(ReadValue(name)); }

double TSettingsKey::ReadFloat(const QString& name) const
{
    const QByteArray bytes = ReadBinaryData(name);
    double number = 0;
    // Data of another length isn't a double and reads as 0.
    if (bytes.size() == sizeof number)
        std::memcpy(&number, bytes.constData(), sizeof number);
    return number;
}

QByteArray TSettingsKey::ReadBinaryData(const QString& name) const
{
    const QVariant value = ReadValue(name);
    // Without the check, QVariant would turn a text or a number into bytes as well.
    return value.typeId() == QMetaType::QByteArray ? value.toByteArray() : QByteArray();
}

void TSettingsKey::WriteInteger(const QString& name, int value) const { WriteValue(name, value); }

void TSettingsKey::WriteString(const QString& name, const QString& value) const { WriteValue(name, value); }

void TSettingsKey::WriteFloat(const QString& name, double value) const { WriteValue(name, value); }

void TSettingsKey::WriteBinaryData(const QString& name, QByteArrayView value) const
{
    WriteValue(name, value.toByteArray());
}

QVariant TSettingsKey::ReadValue(const QString& name) const { return ValueOf(store->Read(path, name)); }

void TSettingsKey::WriteValue(const QString& name, const QVariant& value) const
{
    store->Write(path, name, EntryOf(value));
}

QVariant TSettingsKey::ReadOptionValue(const QString& name, const QVariant& standard) const
{
    // The store gets the standard too and remembers that this window works with it. The caller
    // gets the standard back in its own type, whereas a stored double comes as a QByteArray.
    const auto entry = store->Read(path, name, EntryOf(standard));
    return entry ? ValueOf(entry) : standard;
}

bool TSettingsKey::ValueExists(const QString& name) const
{
    std::lock_guard hold(store->lock);
    // The file is asked directly: the store's Read would lock again, and would also forget what
    // this window believes of the value.
    return store->file.Read(path, name).has_value();
}

bool TSettingsKey::DeleteValue(const QString& name) const
{
    std::lock_guard hold(store->lock);
    const bool there = store->file.Read(path, name).has_value();
    if (there)
        store->Change({ TSettingsStore::TChange::DeleteValue, path, name, {} });
    return there;
}

QStringList TSettingsKey::GetValueNames() const
{
    std::lock_guard hold(store->lock);
    return store->file.ValueNames(path);
}

bool TSettingsKey::KeyExists(const QString& name) const
{
    std::lock_guard hold(store->lock);
    return store->file.KeyExists(PathOf(name));
}

void TSettingsKey::DeleteKey(const QString& name) const
{
    std::lock_guard hold(store->lock);
    // Recorded even if nothing is there in memory, so it also removes what another window has put
    // under this key by the time of writing.
    store->Change({ TSettingsStore::TChange::DeleteKey, PathOf(name), {}, {} });
}

void TSettingsKey::MoveKey(const QString& oldName, const QString& newName, bool deleteOld) const
{
    const QString from = PathOf(oldName), to = PathOf(newName);
    if (from == to)
        return;
    // Held to the end, so that no thread sees half a move and Flush takes all its changes
    // together.
    std::lock_guard hold(store->lock);
    // The old tree is read whole before anything is written: the new one may lie inside it.
    std::vector<TSettingsStore::TChange> copies;
    for (const QString& key : store->file.Keys()) {
        if (!IsSameOrBelow(key, from))
            continue;
        QStringList names = store->file.ValueNames(key);
        names += QString();
        for (const QString& name : names) {
            // Moving "\A\B" to "\A\C" turns the key "\A\B\X" into "\A\C\X".
            if (const auto entry = store->file.Read(key, name))
                copies.push_back({ TSettingsStore::TChange::Write, to + key.sliced(from.size()), name, *entry });
        }
    }
    if (copies.empty())
        return;
    // Deleting comes before writing: where the new tree lies inside the old one, or its name
    // differs only in case, the copies would otherwise be deleted as well.
    if (deleteOld)
        store->Change({ TSettingsStore::TChange::DeleteKey, from, {}, {} });
    for (const auto& copy : copies)
        store->Change(copy);
}

QStringList TSettingsKey::GetKeyNames() const
{
    std::lock_guard hold(store->lock);
    return store->file.KeyNames(path);
}

void CopyRegistryTree(const TSettingsKey& source, const TSettingsKey& target)
{
    const QStringList keys = source.GetKeyNames(); // before writing: the target may lie inside the source
    QStringList names = source.GetValueNames();
    if (source.ValueExists(QString()))
        names += QString();
    // Values that only the target has stay there. The lock is taken anew for each call, so other
    // threads can come in between.
    for (const QString& name : names) {
        if (!name.contains(u"__"))
            target.WriteValue(name, source.ReadValue(name));
    }
    for (const QString& key : keys)
        CopyRegistryTree(source.Open(key), target.Open(key));
}
