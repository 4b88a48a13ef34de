#include "widgets/URLDragDrop.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QUrl>
#include <QWidget>
#include <gtest/gtest.h>

TEST(URLDragDrop, ADropOpensOnceAndIsNeverAMove)
{
    QWidget window;
    QList<QStringList> opened;
    (new TURLDragDrop(window))->OnDrop = [&](const QStringList& names, Qt::KeyboardModifiers) { opened += names; };
    const auto drop = [&](const QMimeData& data, Qt::DropActions possible) {
        QDragEnterEvent enter({}, possible, &data, Qt::LeftButton, Qt::ShiftModifier); // Shift proposes a move
        QApplication::sendEvent(&window, &enter);
        QDropEvent event({}, possible, &data, Qt::LeftButton, Qt::ShiftModifier);
        QApplication::sendEvent(&window, &event);
        return event.isAccepted() ? event.dropAction() : Qt::IgnoreAction;
    };
    QMimeData files, link;
    files.setText("/films/a b.mkv");
    files.setUrls({ QUrl::fromLocalFile("/films/a b.mkv"), QUrl::fromLocalFile("/films/c.mkv") });
    link.setText("http://host/film.mp4\r\nIts title");

    EXPECT_EQ(drop(files, Qt::MoveAction), Qt::IgnoreAction);
    EXPECT_EQ(drop(files, Qt::CopyAction | Qt::MoveAction), Qt::CopyAction);
    EXPECT_EQ(drop(link, Qt::LinkAction), Qt::LinkAction);
    EXPECT_EQ(opened, QList<QStringList>({ { "/films/a b.mkv", "/films/c.mkv" }, { "http://host/film.mp4" } }));
}
