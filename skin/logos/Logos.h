// What a person has chosen for the stage while nothing plays: a picture, a movie, a page, or a list of the latter two.
// Without one, or with one that doesn't load, the skin's background shows, which may be a movie too.
#pragma once

#include "engine/Player.h"

class QTemporaryFile;
class TFlashMovie;
class TSkinWebControl;
struct TSkinOptions;

QImage ReadPictureFile(const QString& fileName); // on a worker; null: it is none

class TLogos : public QObject, TPlayerListener {
public:
    explicit TLogos(TPlayer& player);
    ~TLogos() override;

    void Start(); // when the skin is on

    static constexpr auto Mask = u"*.bmp;*.jpg;*.png;*.swf;*.htm;*.html;*.lsf;*.lhf";
    static QString OwnFolder(); // the person's; the player may ship others
    const QStringList& List() const { return list; }
    void RefreshLogoList(std::function<void()> then = {});

    void LoadLogo(const QString& fileName); // and remember it; empty: the skin's background
    QString Current() const;

private:
    void ItemOpened() override { Follow(); }
    void BecameIdle(bool) override { Follow(); }
    void SettingsReplaced() override;
    void Heartbeat(bool) override { Follow(); } // the skin may be another one
    bool eventFilter(QObject* watched, QEvent* event) override;

    struct TLoaded;
    void Show(const QString& fileName);
    void Take(const TLoaded& loaded);
    void Follow();
    QString SkinsMovie();
    void ShowFlashLogo(const QString& name);
    void ShowHtmlLogo(const QString& name);

    TPlayer& player;
    TSkinOptions& options;
    QStringList list;
    int looks = 0, newest = 0; // an earlier look at the folders may answer later

    QString shown; // the file that was asked for last
    int asked = 0; // an earlier answer is dropped
    bool hasOwn = false;
    QString movie, page; // the person's

    QString background; // skin and name of its movie, as it was unpacked
    std::unique_ptr<QTemporaryFile> unpacked;

    // What stands on the stage.
    QString flashName, htmlName;
    std::unique_ptr<TFlashMovie> flash;
    std::unique_ptr<TSkinWebControl> html;
};
