#pragma once

#include <QFile>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

/// Takes whoever connects. Until the test answers they wait, as for a program that hangs; if it is full,
/// there is no room to wait either.
class ListeningSocket
{
public:
    explicit ListeningSocket(const QString &path, bool isFull = false)
    {
        sockaddr_un address{AF_UNIX, {}};
        path.toUtf8().toStdString().copy(address.sun_path, sizeof(address.sun_path) - 1);
        QFile::remove(path);
        ::bind(socket_, reinterpret_cast<sockaddr *>(&address), sizeof(address));
        ::listen(socket_, isFull ? 0 : SOMAXCONN);
        if (isFull)
            ::connect(firstClient_, reinterpret_cast<sockaddr *>(&address), sizeof(address));
    }
    ~ListeningSocket()
    {
        ::close(firstClient_);
        ::close(socket_);
    }
    ListeningSocket(const ListeningSocket &) = delete;

    int accept() const { return ::accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC); }

private:
    const int socket_ = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int firstClient_ = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
};
