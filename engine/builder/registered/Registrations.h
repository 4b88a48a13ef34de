// The filters that a person has registered, and the merits that he has given: both live in the settings, and come from
// there into the machine's table. A filter that the program brings along can be ranked, but not removed.
#pragma once

#include "core/settings/SettingsStore.h"
#include "platform/graph/FilterTable.h"

// What another window of the player has registered or ranked comes along too. Quick enough for every item that is
// opened.
void LoadRegistrations(TSettingsStore& settings);

// All filters of a module. What it may have done before it failed stays.
Result RegisterDllFile(TSettingsStore& settings, const QString& path);
Result UnregisterDllFile(TSettingsStore& settings, const QString& path);
bool RemoveFilterInstanceKeys(TSettingsStore& settings, const Guid& classId); // one, without asking its module

bool ChangeFilterMerit(TSettingsStore& settings, const Guid& classId, uint32_t merit); // false: there is no such filter
bool ResetFilterMerit(TSettingsStore& settings, const Guid& classId); // to what the program gives its own filter
