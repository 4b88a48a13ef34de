// The search that begins by itself when a film opens without subtitles, and the notice of what it has found.
#pragma once

#include "platform/threads/Inquiry.h"
#include "widgets/Notices.h"

struct TPlayer;

class TCaptionFindThread {
public:
    enum TMode { Off, Tell, Use }; // "OnlineCaptionSearchMode"

    TCaptionFindThread(TPlayer& player, std::function<void()> showSearch);

    static bool IsWanted(const TPlayer& player); // for the item that is being opened
    void Start();
    void Stop() { job.Cancel(); } // the item closes: what is still to come is not for the next one

private:
    void OnlineCaptionFound(const QString& url);
    void SaveBesideFilm(const QString& url, const QByteArray& bytes);
    void Announce(const QString& title);

    TPlayer& player;
    TNotices notices;
    Inquiry job;
};
