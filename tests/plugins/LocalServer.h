// A local socket that waits for whoever speaks to a server.
#pragma once

#include <QString>

#include <gtest/gtest.h>

#include <sys/socket.h>
#include <sys/un.h>

inline int ListenAt(const QString& path)
{
    sockaddr_un name {};
    name.sun_family = AF_UNIX;
    strncpy(name.sun_path, path.toUtf8().constData(), sizeof name.sun_path - 1);
    const int listener = socket(AF_UNIX, SOCK_STREAM, 0);
    EXPECT_EQ(bind(listener, reinterpret_cast<const sockaddr*>(&name), sizeof name), 0);
    EXPECT_EQ(listen(listener, 8), 0);
    return listener;
}
