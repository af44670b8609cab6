#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

// Listens at a free port of this machine, for servers that misbehave as no library would.
class LoopbackSocket {
public:
    explicit LoopbackSocket(int waiting) : m_socket(socket(AF_INET, SOCK_STREAM, 0)) {  // so many, until accepted
        m_address.sin_family = AF_INET;
        m_address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        bind(m_socket, Address(), sizeof m_address);
        listen(m_socket, waiting);
        socklen_t size = sizeof m_address;
        getsockname(m_socket, reinterpret_cast<sockaddr*>(&m_address), &size);
    }
    ~LoopbackSocket() { close(m_socket); }
    LoopbackSocket(const LoopbackSocket&) = delete;
    LoopbackSocket& operator=(const LoopbackSocket&) = delete;

    const sockaddr* Address() const { return reinterpret_cast<const sockaddr*>(&m_address); }
    int Port() const { return ntohs(m_address.sin_port); }
    int Accept() const { return accept(m_socket, nullptr, nullptr); }  // negative once it was stopped
    void Stop() const { shutdown(m_socket, SHUT_RDWR); }

private:
    sockaddr_in m_address{};
    int m_socket;
};
