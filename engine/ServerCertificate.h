// A home server may have a certificate of its own, for which nobody vouches. A person says whether it plays all the
// same.
#pragma once

#include <QString>

#include <functional>
#include <stop_token>

class TServerCertificate {
public:
    // Puts the question, and answers later. Tests put something else here; empty: there is nobody to ask.
    using TPrompt = std::function<void(const QString& question, std::function<void(bool accepted)> then)>;
    static inline TPrompt Prompt;
    static inline std::chrono::seconds Patience { 30 }; // a list may be playing by itself: it goes on without the item

    // Hears of a Yes for which nobody waits any more. The server is as ServerTrust names it.
    static inline std::function<void(const QString& server)> AcceptedLate;

    // For a worker, which waits for the answer. Each certificate is asked about once, and silence is a No.
    static bool AskWhetherToPlay(const QString& place, std::stop_token stop);
    static bool IsAsked(const QString& place); // the question still stands
};
