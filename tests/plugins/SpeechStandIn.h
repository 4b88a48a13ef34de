// Speaks the protocol of the speech server, and notes what it is told: "CANCEL", or a text in quotes.
#pragma once

#include "tests/plugins/LocalServer.h"

#include <QStringList>
#include <QTemporaryDir>

#include <mutex>
#include <thread>
#include <unistd.h>
#include <vector>

class TSpeechStandIn {
public:
    TSpeechStandIn()
    {
        const QString path = folder.path() + "/speech";
        qputenv("SPEECHD_ADDRESS", "unix_socket:" + path.toUtf8());
        listener = ListenAt(path);
        acceptor = std::jthread([this] {
            for (int client = 0; (client = accept(listener, nullptr, nullptr)) >= 0;) {
                const std::lock_guard hold(lock);
                clients.push_back(client);
                talks.emplace_back([this, client] { Talk(client); });
            }
        });
    }
    ~TSpeechStandIn()
    {
        shutdown(listener, SHUT_RDWR);
        acceptor.join();
        HangUp();
        talks.clear();
        for (const int client : clients)
            close(client);
        close(listener);
        qunsetenv("SPEECHD_ADDRESS");
    }
    void HangUp()
    {
        const std::lock_guard hold(lock);
        for (const int client : clients)
            shutdown(client, SHUT_RDWR);
    }
    QString Heard()
    {
        const std::lock_guard hold(lock);
        return heard.join(' ');
    }

private:
    void Talk(int client)
    {
        const auto answer = [client](QByteArrayView text) {
            (void)send(client, text.data(), size_t(text.size()), MSG_NOSIGNAL);
        };
        // After the answer: who hangs up as soon as something is heard doesn't cut it off.
        const auto note = [this](const QByteArray& what) {
            const std::lock_guard hold(lock);
            heard += what;
        };
        QByteArray line, text;
        bool isText = false;
        for (char each = 0; read(client, &each, 1) == 1;) {
            if (each != '\n') {
                line += each;
                continue;
            }
            const QByteArray command = std::exchange(line, {}).trimmed();
            if (isText && command != ".") {
                text += '"' + command + '"';
            } else if (isText) {
                isText = false;
                answer("225-1\r\n225 OK MESSAGE QUEUED\r\n");
                note(std::exchange(text, {}));
            } else if (command.toUpper() == "SPEAK") {
                isText = true;
                answer("230 OK RECEIVING DATA\r\n");
            } else {
                answer("200 OK\r\n");
                if (command.toUpper().startsWith("CANCEL"))
                    note("CANCEL");
            }
        }
    }

    const QTemporaryDir folder;
    int listener;
    std::mutex lock; // guards what follows
    QStringList heard;
    std::vector<int> clients;
    std::vector<std::jthread> talks;
    std::jthread acceptor;
};
