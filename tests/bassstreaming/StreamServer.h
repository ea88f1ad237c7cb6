#pragma once

#include <array>
#include <atomic>
#include <fstream>
#include <map>
#include <mutex>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "platform/net/Socket.h"

inline std::string ReadTone(const std::string& name) {
    std::ostringstream bytes;
    bytes << std::ifstream(TONES_FOLDER + name, std::ios::binary).rdbuf();
    return bytes.str();
}

// Answers requests such as "GET /a" from a table, and all others with 404.
class CStreamServer {
public:
    CStreamServer() {
        EXPECT_TRUE(listener_.Open(platform::CSocket::Kind::Tcp) && listener_.Bind({0x7F000001, 0}) &&
                    listener_.Listen());
        thread_ = std::thread([this] { Serve(); });
    }
    ~CStreamServer() {
        isStopping_ = true;
        thread_.join();
    }

    enum After { kHangUp, kStall };
    void Answer(const std::string& request, const std::string& reply, After after = kHangUp) {
        const std::lock_guard guard(mutex_);
        replies_[request] = {reply, after};
    }
    std::string Url(const std::string& path) const {
        return "http://127.0.0.1:" + std::to_string(listener_.GetLocalAddress().port) + path;
    }
    int GetRequestCount() const { return requestCount_; }
    uint32_t GetLastPeer() const { return lastPeer_; }

private:
    void Serve() {
        std::vector<platform::CSocket> stalled;
        while (!isStopping_) {
            if (!listener_.WaitReadable(10)) continue;
            platform::CSocket client = listener_.Accept();
            client.SetTimeouts(10000, 10000);
            lastPeer_ = client.GetPeerAddress().ip;
            const auto [reply, after] = FindReply(client);
            ++requestCount_;
            client.Send({reinterpret_cast<const uint8_t*>(reply.data()), reply.size()});
            if (after == kStall) stalled.push_back(std::move(client));
        }
    }
    std::pair<std::string, After> FindReply(platform::CSocket& client) {
        std::string request;
        for (std::array<uint8_t, 1> byte{}; !request.ends_with("\r\n\r\n") && client.Receive(byte) == 1;) {
            request += static_cast<char>(byte[0]);
        }
        const std::lock_guard guard(mutex_);
        const auto entry = replies_.find(request.substr(0, request.find(" HTTP/")));
        return entry != replies_.end() ? entry->second
                                       : std::pair(std::string("HTTP/1.0 404 Not Found\r\n\r\n"), kHangUp);
    }

    platform::CSocket listener_;
    std::mutex mutex_;
    std::map<std::string, std::pair<std::string, After>> replies_;
    std::atomic<int> requestCount_{0};
    std::atomic<uint32_t> lastPeer_{0};
    std::atomic<bool> isStopping_{false};
    std::thread thread_;
};

inline const std::string kOk = "HTTP/1.0 200 OK\r\n";
