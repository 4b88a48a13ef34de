// What the player's own filters get from the job that opens their item.
#pragma once

#include "core/settings/Option.h"
#include "platform/threads/Post.h"

#include <QCoreApplication>

class ISubtitleReceiver;
struct TServerAnswer;

struct TFilterContext {
    TSettingsStore* Settings = nullptr;                // outlives every filter
    std::shared_ptr<ISubtitleReceiver> Subtitles = {}; // takes those that lie inside the item; null: nobody
    QStringList JoinedParts = {};                      // played with the item as one timeline
    std::stop_token Stop = {};                         // the item is no longer wanted
    std::shared_ptr<const TServerAnswer> Server = {};  // of an address that was looked at; null: it wasn't

    template <class Group> Group& Options(const QString& suffix = {}) const
    {
        return Settings->Options().Get<Group>(suffix);
    }

    // Runs `question` on the interface thread and waits, never with a lock held. Nothing: the item was given up.
    template <class Question> auto Ask(Question question) const
    {
        return ::Ask(QCoreApplication::instance(), Stop, std::move(question));
    }
};
