#pragma once

#include <array>
#include <chrono>
#include <string>
#include <string_view>
#include <thread>

#include <gtest/gtest.h>

#include "platform/net/Socket.h"
#include "support/WaitUntil.h"

inline constexpr uint32_t kLoopback = 0x7F000001;
inline constexpr uint32_t kForeign = 0x7F000002;  // also this machine, but no address that servers trust
inline constexpr uint32_t kPatienceMs = 20000;    // with what a busy machine does at last

inline std::span<const uint8_t> BytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// A plain socket as the other end of what is tested.
class CRawPeer {
public:
    explicit CRawPeer(int port, uint32_t from = kLoopback) {
        EXPECT_TRUE(socket.Open(platform::CSocket::Kind::Tcp) && socket.Bind({from, 0}));
        isConnected = socket.Connect({kLoopback, static_cast<uint16_t>(port)}, kPatienceMs);
    }
    explicit CRawPeer(platform::CSocket accepted) : socket(std::move(accepted)) {}

    void Send(std::string_view data) { EXPECT_EQ(socket.Send(BytesOf(data)), static_cast<int>(data.size())); }

    // Until this many bytes have come, the other end closes or nothing more comes for the time.
    std::string Receive(size_t count = std::string::npos, uint32_t waitMs = kPatienceMs) {
        std::string text;
        std::array<uint8_t, 4096> buffer;
        while (text.size() < count && socket.WaitReadable(waitMs)) {
            const int got = socket.Receive(std::span(buffer).first(std::min(buffer.size(), count - text.size())));
            if (got <= 0) break;
            text.append(buffer.begin(), buffer.begin() + got);
        }
        return text;
    }

    std::string ReceiveUntil(std::string_view end) {
        std::string text;
        while (!text.ends_with(end)) {
            const std::string next = Receive(1);
            if (next.empty()) break;
            text += next;
        }
        return text;
    }

    bool IsClosedByPeer(uint32_t waitMs = kPatienceMs) {
        std::array<uint8_t, 1> buffer;
        return socket.WaitReadable(waitMs) && socket.Receive(buffer) <= 0;
    }

    platform::CSocket socket;
    bool isConnected = true;
};
