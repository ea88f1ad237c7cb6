#pragma once

#include <cstdio>
#include <string>

#include <gtest/gtest.h>
#include <sys/socket.h>

#include "platform/net/Socket.h"

// Just enough of a client. It speaks from any address of the loopback network.
class CFtpTestClient {
public:
    static constexpr uint32_t kLocalhost = 0x7F000001;

    explicit CFtpTestClient(uint16_t port, uint32_t from = kLocalhost) : control_(Connect(port, from)) { ReadReply(); }

    static platform::CSocket Connect(uint16_t port, uint32_t from = kLocalhost) {
        platform::CSocket socket;
        if (!socket.Open(platform::CSocket::Kind::Tcp) || !socket.Bind({from, 0}) ||
            !socket.Connect({kLocalhost, port}))
            return {};
        socket.SetTimeouts(30000, 30000);
        return socket;
    }
    static void Send(platform::CSocket& socket, std::string_view text) {
        for (int sent = 1; !text.empty() && sent > 0; text.remove_prefix(static_cast<size_t>(std::max(sent, 0)))) {
            sent = socket.Send({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
        }
    }
    static std::string ReceiveAll(platform::CSocket& socket) {
        std::string all;
        uint8_t bytes[4096];
        for (int got; (got = socket.Receive(bytes)) > 0;) all.append(bytes, bytes + got);
        return all;
    }

    // The code of the reply; 0 when the connection has ended.
    int ReadReply() {
        reply_.clear();
        size_t lineStart = 0;
        for (uint8_t byte; control_.Receive({&byte, 1}) == 1;) {
            reply_ += static_cast<char>(byte);
            if (byte != '\n') continue;
            if (reply_.compare(lineStart, 4, reply_.substr(0, 3) + " ") == 0) return std::stoi(reply_);
            lineStart = reply_.size();
        }
        return 0;
    }
    void SendLine(const std::string& line) { Send(control_, line + "\r\n"); }
    // As classic clients do: telnet's interrupt is urgent, so that the server reads it apart from what follows.
    void SendAbort() {
        EXPECT_EQ(send(control_.GetDescriptor(), "\377\364\377", 3, MSG_OOB), 3);
        SendLine("\362ABOR");
    }
    int Say(const std::string& line) {
        SendLine(line);
        return ReadReply();
    }
    const std::string& GetReply() const { return reply_; }

    int LogIn(const std::string& user, const std::string& password) {
        Say("USER " + user);
        return Say("PASS " + password);
    }
    uint16_t Passive() {
        unsigned high = 0, low = 0;
        EXPECT_EQ(Say("PASV"), 227);
        std::sscanf(reply_.c_str(), "%*[^(](127,0,0,1,%u,%u)", &high, &low);
        return static_cast<uint16_t>(high << 8 | low);
    }
    int Put(const std::string& command, const std::string& content) {
        platform::CSocket data = Connect(Passive());
        if (const int code = Say(command); code != 150) return code;
        Send(data, content);
        data.Close();
        return ReadReply();
    }
    std::string Get(const std::string& command) {  // or the code of the refusal
        platform::CSocket data = Connect(Passive());
        if (const int code = Say(command); code != 150) return std::to_string(code);
        const std::string content = ReceiveAll(data);
        EXPECT_EQ(ReadReply(), 226);
        return content;
    }

private:
    platform::CSocket control_;
    std::string reply_;
};
