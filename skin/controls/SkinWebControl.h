// A page of a skin, or a logo. No scripts run in it, and it fetches nothing from the web; a web address opens in
// the user's browser.
#pragma once

#include "skin/layout/Align.h"

#include <QTextBrowser>

class TSkinWebControl : public QTextBrowser, public TAligned {
public:
    using TFind = std::function<std::optional<QByteArray>(const QString& fileName)>;
    TSkinWebControl(QWidget& parent, TFind find);

    bool Open(const QString& address); // a file; a web address becomes a link. False: the page is beyond reason

    std::function<void(const QString&)> OnMediaLink; // what follows "vtl:"

private:
    QVariant loadResource(int type, const QUrl& name) override;
    void doSetSource(const QUrl& name, QTextDocument::ResourceType type) override;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override { event->ignore(); }
    bool IsOnLink(const QMouseEvent& event) const; // elsewhere the mouse is the panel's

    const TFind find;
    int64_t pixelsLeft = 0; // for pictures
};
